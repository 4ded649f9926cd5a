/*
 * Writes the connections to a password-protected file and reads such a file back. One password
 * field serves both directions, and both run through the same useAction, so they share the busy
 * state and the outcome text. After a restore the parent reloads its lists; a download changes
 * nothing there.
 */
import { type ChangeEvent, useRef, useState } from 'react';
import { exportBackup, importBackup } from '../../engine/backup.ts';
import { Button } from '../Button.tsx';
import { Sign } from '../Sign.tsx';
import { OutcomeText, useAction } from '../useAction.tsx';

interface Props {
  connectionCount: number;
  onChange: () => Promise<void>;
}

/**
 * Begins with a space because it is appended to the sentence about the restored connections.
 */
const otherCard = ' Die Kartenadresse ist jetzt die aus der Datei. Prüfe sie im Tab „Karte“.';

export function BackupCard({ connectionCount, onChange }: Props) {
  const [password, setPassword] = useState('');
  const picker = useRef<HTMLInputElement>(null);
  const { isBusy, outcome, run } = useAction();

  const download = () =>
    run('Sicherung fehlgeschlagen.', async () => {
      // When the export throws, the next lines are skipped: no file is offered and the typed
      // password stays for another try.
      offerFile(await exportBackup(password));
      setPassword('');
      return `Datei erstellt (${connectionCount} Verbindungen). Bewahre sie sicher auf.`;
    });

  async function restore({ target }: ChangeEvent<HTMLInputElement>) {
    // The file is taken out before the value is reset, because the reset also empties the input's
    // file list.
    const [file] = target.files ?? [];
    // So that the same file can be picked again.
    target.value = '';
    // Nothing was picked, so an earlier outcome stays on screen.
    if (!file) return;
    await run('Einlesen fehlgeschlagen.', async () => {
      // The button for reading is never disabled, unlike the one for downloading, so a missing
      // password is caught here, before the file is read.
      if (!password.trim()) throw new Error('Bitte zuerst das Passwort der Datei eingeben.');
      const { count, isOtherCard } = await importBackup(await file.text(), password);
      setPassword('');
      // Not awaited: the count comes from importBackup, so the message need not wait for the lists
      // to reload.
      void onChange();
      return `${count} Verbindungen wiederhergestellt.${isOtherCard ? otherCard : ''}`;
    });
  }

  return (
    <section className="card half">
      <h2>
        <Sign emoji="💾" /> Sicherungsdatei
      </h2>
      <p className="muted">
        Eine Datei, die du selbst aufbewahrst — zusätzlich zur Anmeldung. Sie ist mit deinem Passwort{' '}
        <strong>verschlüsselt</strong>; ohne das Passwort ist sie wertlos.
      </p>
      <input
        type="password"
        autoComplete="off"
        aria-label="Passwort für die Datei"
        placeholder="Passwort für die Datei (mind. 6 Zeichen)"
        value={password}
        onChange={({ target }) => setPassword(target.value)}
      />
      <div className="actions">
        <Button
          className="primary"
          disabled={isBusy || password.trim().length < 6 || connectionCount === 0}
          onClick={() => void download()}
        >
          {isBusy ? 'Arbeite…' : 'Sicherung herunterladen'}
        </Button>
        <button type="button" onClick={() => picker.current?.click()}>
          Sicherung einlesen
        </button>
        <input
          ref={picker}
          type="file"
          hidden
          accept="application/json,.json"
          onChange={(event) => void restore(event)}
        />
      </div>
      {connectionCount === 0 && (
        <p className="muted">
          Zum Herunterladen braucht es mindestens eine Verbindung — Einlesen geht immer.
        </p>
      )}
      <OutcomeText outcome={outcome} />
    </section>
  );
}

/**
 * Browsers offer no direct call for saving a text, so a link that is never added to the page is
 * clicked by code. Its download attribute makes the browser save the content instead of opening
 * it.
 */
function offerFile(text: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([text], { type: 'application/json' }));
  // The first ten characters of the ISO time are the date, in UTC: 2031-04-05T23:30:00.000Z gives
  // 2031-04-05.
  link.download = `tallora-sicherung-${new Date().toISOString().slice(0, 10)}.json`;
  link.click();
  // Not at once: the browser reads the address after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 2000);
}
