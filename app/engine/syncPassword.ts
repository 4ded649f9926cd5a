export interface PasswordCheck {
  ok: boolean;
  /** The hint under the password field. */
  hinweis: string;
}

const minimumLength = 12;

const commonPasswords = [
  'passwort',
  'password',
  'willkommen',
  'sonnenschein',
  'iloveyou',
  'hallohallo',
  'qwertzuiop',
  'qwertyuiop',
  '12345678',
];

/** Whether a password may protect a new sync state, which anyone may try to guess. */
export function checkSyncPassword(input: string): PasswordCheck {
  const password = input.trim();
  const missing = minimumLength - password.length;
  const objections: [applies: boolean, hinweis: string][] = [
    [!password, 'Nimm vier Woerter, die nur du zusammenbringst — z. B. Mulde-Fichtena-Dienstag-4.'],
    [
      missing > 0,
      `Noch ${missing} Zeichen. Laenge schuetzt hier mehr als Sonderzeichen — vier Woerter sind leichter zu merken und schwerer zu raten.`,
    ],
    [
      commonPasswords.some((common) => password.toLowerCase().includes(common)),
      'Dieses Passwort steht in jeder Rateliste. Nimm vier eigene Woerter.',
    ],
    [
      new Set(password).size === 1,
      'Immer dasselbe Zeichen zaehlt wie ein einziges. Nimm vier eigene Woerter.',
    ],
    [/^\d+$/.test(password), 'Nur Ziffern sind schnell durchprobiert. Nimm vier eigene Woerter.'],
  ];
  const objection = objections.find(([applies]) => applies);
  if (objection) return { ok: false, hinweis: objection[1] };
  return { ok: true, hinweis: 'Gut — dieses Passwort haelt einem Durchprobieren stand.' };
}
