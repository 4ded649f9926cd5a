/**
 * Judges a password by its trimmed text and picks the hint to show. The objections stand in order
 * of precedence and the first that applies wins, so a short password hears about its length before
 * its content.
 */
export interface PasswordCheck {
  ok: boolean;
  /** The hint under the password field. */
  hinweis: string;
}

const minimumLength = 12;

/**
 * Looked for anywhere in the lower-cased password, so entries must be lower case: `Passwort2024!`
 * is long enough with 13 characters but fails here.
 */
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
  // Zero or negative once the length suffices: 9 characters leave 3, 13 leave -1.
  const missing = minimumLength - password.length;
  const objections: [applies: boolean, hinweis: string][] = [
    [!password, 'Nimm vier Wörter, die nur du zusammenbringst — z. B. Mulde-Fichtena-Dienstag-4.'],
    [
      missing > 0,
      `Noch ${missing} Zeichen. Länge schützt hier mehr als Sonderzeichen — vier Wörter sind leichter zu merken und schwerer zu raten.`,
    ],
    [
      commonPasswords.some((common) => password.toLowerCase().includes(common)),
      'Dieses Passwort steht in jeder Rateliste. Nimm vier eigene Wörter.',
    ],
    [new Set(password).size === 1, 'Immer dasselbe Zeichen zählt wie ein einziges. Nimm vier eigene Wörter.'],
    [/^\d+$/.test(password), 'Nur Ziffern sind schnell durchprobiert. Nimm vier eigene Wörter.'],
  ];
  const objection = objections.find(([applies]) => applies);
  if (objection) return { ok: false, hinweis: objection[1] };
  return { ok: true, hinweis: 'Gut — dieses Passwort hält einem Durchprobieren stand.' };
}
