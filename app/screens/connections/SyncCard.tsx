/*
 * Turns device sync on and off for this browser and starts a sync by hand. The parent's isSyncOn
 * decides which half is shown: the password field, or the buttons for an active sync. Each action
 * calls deviceSync first and then awaits the parent's reload, because a sync can replace the local
 * connections with those of another device. Whether the last sync failed is read from deviceSync
 * itself, not from the props.
 */
import { useState, useSyncExternalStore } from 'react';
import { deviceSync, nothingFound } from '../../engine/deviceSync.ts';
import { checkSyncPassword } from '../../engine/syncPassword.ts';
import { Button } from '../Button.tsx';
import { onEnter } from '../onEnter.ts';
import { SecretField } from '../SecretField.tsx';
import { Sign } from '../Sign.tsx';
import { OutcomeText, useAction } from '../useAction.tsx';

interface Props {
  isSyncOn: boolean;
  onChange: () => Promise<void>;
}

const askBeforeEnd =
  'Geräte-Sync auf DIESEM Gerät deaktivieren? Die verschlüsselten Daten am Server bleiben erhalten; nur das Sync-Passwort wird hier gelöscht.';

export function SyncCard({ isSyncOn, onChange }: Props) {
  const [password, setPassword] = useState('');
  const { isBusy, outcome, run } = useAction();
  // Subscribed, not read once, so that the warning also appears or goes when a sync that was not
  // started here ends.
  const hasFailed = useSyncExternalStore(deviceSync.subscribe, deviceSync.hasFailed);

  const enable = () =>
    run('Fehler beim Aktivieren.', async () => {
      const result = await deviceSync.enable(password);
      // deviceSync reports a failure as a result, not as an exception. Thrown here, it skips the
      // reload and keeps the typed password.
      if (result.status === 'error') throw new Error(result.message);
      // Awaited, so that the success text is returned only when the parent has the new lists.
      await onChange();
      setPassword('');
      // "adopted" means that the other device's connections were taken over; otherwise this
      // device's own state was uploaded.
      return result.status === 'adopted'
        ? 'Verbindungen vom anderen Gerät übernommen.'
        : `Sync aktiv — aktueller Stand hochgeladen. ${nothingFound}`;
    });

  // Spaces at the ends do not count: five letters between two spaces are still too short.
  // PasswordHint only advises, it does not take part in this decision.
  const canEnable = !isBusy && password.trim().length >= 6;

  const syncNow = () =>
    run('Sync fehlgeschlagen.', async () => {
      // Needs no password from the field, which is not even shown while sync is on.
      const result = await deviceSync.syncNow();
      if (result.status === 'error') throw new Error(result.message);
      await onChange();
      return result.status === 'adopted'
        ? 'Aktualisiert — neuerer Stand vom anderen Gerät übernommen.'
        : 'Synchronisiert — Stand hochgeladen.';
    });

  async function disable() {
    // Declining leaves everything as it was, since nothing has been called yet.
    if (!window.confirm(askBeforeEnd)) return;
    await run('Sync fehlgeschlagen.', async () => {
      await deviceSync.disable();
      // The reload also lets the parent learn that sync is off, which brings the password field
      // back.
      await onChange();
      return 'Sync auf diesem Gerät deaktiviert.';
    });
  }

  return (
    <section className="card half">
      <h2>
        <Sign emoji="🔐" /> Sicherung &amp; Geräte-Sync (Desktop ↔ Handy)
      </h2>
      <p className="muted">
        <strong>Das ist zugleich deine einzige Sicherung.</strong> Ohne Passwort gehen alle Verbindungen
        verloren, sobald du die Browserdaten löschst. Mit Passwort liegen sie{' '}
        <strong>Ende-zu-Ende-verschlüsselt</strong> auf dem Server — deine API-Schlüssel sieht dort niemand.
        Auf allen Geräten <strong>dasselbe Passwort</strong> verwenden.
      </p>
      {isSyncOn ? (
        <>
          <p className="good">✓ Sync auf diesem Gerät aktiv</p>
          {hasFailed && (
            <p className="warn">
              Der letzte Sync ist fehlgeschlagen. Neue Änderungen liegen nur in diesem Browser, bis „Jetzt
              synchronisieren“ gelingt.
            </p>
          )}
          <div className="actions">
            <Button className="primary" disabled={isBusy} onClick={() => void syncNow()}>
              {isBusy ? 'Synchronisiere…' : 'Jetzt synchronisieren'}
            </Button>
            <Button className="danger" disabled={isBusy} onClick={() => void disable()}>
              Sync deaktivieren
            </Button>
          </div>
        </>
      ) : (
        <>
          <SecretField
            aria-label="Sync-Passwort"
            placeholder="Sync-Passwort — vier eigene Wörter, überall gleich"
            toggleLabel="Passwort anzeigen oder verbergen"
            value={password}
            onKeyDown={onEnter(() => {
              // Enter bypasses the button, so the same condition is checked here again; it also
              // stops a second start while one is running.
              if (canEnable) void enable();
            })}
            onChange={setPassword}
          />
          {password && <PasswordHint password={password} />}
          <p className="muted">
            Dieses eine Passwort entschlüsselt deine Börsenschlüssel auf allen Geräten. Wir können es nicht
            zurücksetzen — auf dem Server liegt nur Chiffretext.
          </p>
          <div className="actions">
            <Button className="primary" disabled={!canEnable} onClick={() => void enable()}>
              {isBusy ? 'Aktiviere…' : 'Sync aktivieren'}
            </Button>
          </div>
        </>
      )}
      <OutcomeText outcome={outcome} />
    </section>
  );
}

function PasswordHint({ password }: { password: string }) {
  // The hint is rated anew with each typed character, and the check mark appears only when the
  // password passes.
  const { ok, hinweis } = checkSyncPassword(password);
  return <p className={ok ? 'good' : 'warn'}>{ok ? `✓ ${hinweis}` : hinweis}</p>;
}
