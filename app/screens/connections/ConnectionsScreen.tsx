/*
 * Arranges the cards for sync, backup file, new connection and connection list, and passes the
 * parent's reload on to them. Changes made in the form or the list go through publish, which also
 * shares them; the sync and backup cards only ask for a reload.
 */
import { shareLocalChange } from '../../engine/connectionChanges.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../../engine/records.ts';
import { syncConfigured } from '../../engine/settings.ts';
import { Sign } from '../Sign.tsx';
import { BackupCard } from './BackupCard.tsx';
import { ConnectionForm } from './ConnectionForm.tsx';
import { ConnectionList } from './ConnectionList.tsx';
import { SyncCard } from './SyncCard.tsx';

interface Props {
  connections: ConnectionRecord[];
  balances: BalanceSnapshot[];
  isSyncOn: boolean;
  onChange: () => Promise<void>;
}

export function ConnectionsScreen({ connections, balances, isSyncOn, onChange }: Props) {
  /** Shows a change that was made here, and hands it to the other devices. */
  function publish() {
    // Reloads at once, so that the change is visible here however long the sharing takes.
    void onChange();
    // Sharing can itself bring a different list to this device, and only then is a second reload
    // needed.
    void shareLocalChange().then((isListNew) => {
      if (isListNew) void onChange();
    });
  }

  return (
    <div className="connections">
      {syncConfigured && !isSyncOn && connections.length > 0 && (
        <p className="notice">
          <Sign emoji="⚠️" /> <strong>Keine Sicherung aktiv.</strong> Deine Verbindungen liegen nur in diesem
          Browser. Wenn du die Browserdaten löschst, sind sie unwiederbringlich weg — samt API-Schlüsseln.
          Vergib unten ein Sicherungs-Passwort.
        </p>
      )}
      {syncConfigured && <SyncCard isSyncOn={isSyncOn} onChange={onChange} />}
      <BackupCard connectionCount={connections.length} onChange={onChange} />
      <ConnectionForm onSaved={publish} />
      <ConnectionList {...{ connections, balances, isSyncOn, onChange }} onChanged={publish} />
    </div>
  );
}
