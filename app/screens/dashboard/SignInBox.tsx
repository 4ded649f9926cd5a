/*
 * Lets the user switch on device sync with a password. The form runs deviceSync.enable through
 * useAction, which keeps the busy state and the message, and then has the parent reload through
 * onRestored. When the parent reports that sync is on, the box turns into a confirmation.
 */
import { type FormEvent, useState } from 'react';
import { deviceSync, nothingFound } from '../../engine/deviceSync.ts';
import { syncConfigured } from '../../engine/settings.ts';
import { Button } from '../Button.tsx';
import { SecretField } from '../SecretField.tsx';
import { Sign } from '../Sign.tsx';
import { OutcomeText, useAction } from '../useAction.tsx';

interface Props {
  isSyncOn: boolean;
  onRestored: () => Promise<void>;
}

/**
 * Defined outside the component so that it stays the same function between renders. React calls a
 * ref again when it changes, so an inline one could pull the focus back with every keystroke. On
 * unmounting it gets null.
 */
const focus = (field: HTMLInputElement | null) => field?.focus();

/** Offers device sync as long as it is off here, then confirms that it is on. */
export function SignInBox({ isSyncOn, onRestored }: Props) {
  const [isOpen, setIsOpen] = useState(false);
  const [password, setPassword] = useState('');
  const { isBusy, outcome, run } = useAction();

  function signIn(event: FormEvent) {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault();
    void run('Anmeldung fehlgeschlagen.', async () => {
      const result = await deviceSync.enable(password);
      // Thrown so that run shows it as an error; if the message is empty, run falls back to the
      // text given above.
      if (result.status === 'error') throw new Error(result.message);
      // Awaited before the form is cleared. If it fails, the form stays open with the password
      // still in it, and the error appears below.
      await onRestored();
      setIsOpen(false);
      setPassword('');
      return result.status === 'adopted'
        ? 'Angemeldet — Verbindungen wurden übernommen.'
        : `Angemeldet — dieser Stand ist jetzt gesichert. ${nothingFound}`;
    });
  }

  // Spaces at either end do not count: " abc12 " has seven characters but only five that matter,
  // so the button stays disabled.
  const isTooShort = password.trim().length < 6;

  if (!syncConfigured) return null;
  if (isSyncOn) {
    // The outcome lives only as long as this component. Whoever opens the app with sync already on
    // therefore sees nothing, and the confirmation is gone after a reload.
    if (!outcome) return null;
    return (
      <section className="notice confirmation">
        <strong>✓ Angemeldet</strong>
        <OutcomeText outcome={outcome} />
      </section>
    );
  }
  return (
    <section className="notice sign-in">
      <h2>
        <Sign emoji="🔓" /> Nicht angemeldet
      </h2>
      <p>
        Verbindungen liegen <strong>nur in diesem Browser</strong>. Wenn du die Browserdaten löschst, sind sie
        weg. Melde dich an — dann liegen sie Ende-zu-Ende-verschlüsselt auf dem Server und kommen auf jedem
        Gerät zurück.
      </p>
      {isOpen ? (
        <form onSubmit={signIn}>
          <div className="field-row">
            <SecretField
              ref={focus}
              autoComplete="current-password"
              aria-label="Passwort"
              placeholder="Passwort (mind. 6 Zeichen)"
              toggleLabel="Eingabe anzeigen oder verbergen"
              value={password}
              onChange={setPassword}
            />
            <Button type="submit" className="primary" disabled={isBusy || isTooShort}>
              {isBusy ? 'Prüfe…' : 'Anmelden'}
            </Button>
          </div>
          {password && isTooShort && <p className="warn">Das Passwort braucht mindestens 6 Zeichen.</p>}
          <p className="muted">
            Neu hier? Sobald du eine Börse verbunden hast, legt dasselbe Feld das Konto an. Merke dir das
            Passwort gut — ohne es kommen wir an deine verschlüsselten Daten nicht heran.
          </p>
        </form>
      ) : (
        <button type="button" className="primary" onClick={() => setIsOpen(true)}>
          Anmelden oder Konto anlegen
        </button>
      )}
      <OutcomeText outcome={outcome} />
    </section>
  );
}
