/*
 * Lists the stored connections with their latest test result, and lets the user test or remove
 * each one. Both actions go through engine functions that change the store, not the props; the
 * rows change when the parent reloads and passes a new list. For each row, snapshotOf looks up the
 * balance snapshot that belongs to it, and latestTestOf derives the test result from both.
 */
import { latestTestOf, retestConnection } from '../../engine/connectionChanges.ts';
import { connectionStore } from '../../engine/connectionStore.ts';
import { snapshotOf } from '../../engine/doubleConnections.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../../engine/records.ts';
import { europeanHint } from '../../engine/snapshots.ts';
import { OutcomeText, useAction } from '../useAction.tsx';

interface Props {
  connections: ConnectionRecord[];
  balances: BalanceSnapshot[];
  isSyncOn: boolean;
  /** The stored list is another one. */
  onChange: () => Promise<void>;
  /** The same, and other devices are to hear of it. */
  onChanged: () => void;
}

const shownMessageLength = 200;

export function ConnectionList({ connections, balances, isSyncOn, onChange, onChanged }: Props) {
  const { outcome, run } = useAction();

  const retest = (connection: ConnectionRecord) =>
    run('Speichern fehlgeschlagen', async () => {
      // The callback lets the engine have the list redrawn while the test is still under way;
      // onChanged follows only when it has ended.
      await retestConnection(connection, () => void onChange());
      onChanged();
    });

  async function remove({ id }: ConnectionRecord) {
    // With sync on, a removal does not reach the other devices at once, so the question says so
    // beforehand.
    const consequence = isSyncOn
      ? ' Auf anderen angemeldeten Geräten verschwindet sie erst, wenn die App dort neu geladen wird.'
      : '';
    if (!window.confirm(`Verbindung wirklich entfernen?${consequence}`)) return;
    await run('Speichern fehlgeschlagen', async () => {
      // onChanged must come after the removal, since it reloads the list from the store and shares
      // it. If the removal throws, nothing is announced.
      await connectionStore.remove(id);
      onChanged();
    });
  }

  return (
    <section className="card">
      <h2>Verbindungen ({connections.length})</h2>
      {connections.length === 0 && <p className="muted">Noch keine Verbindungen angelegt.</p>}
      <ul className="connection-rows">
        {connections.map((connection) => (
          <li key={connection.id}>
            <ConnectionSummary
              connection={connection}
              snapshot={snapshotOf(connection, balances, connections)}
            />
            <div className="actions">
              <button type="button" onClick={() => void retest(connection)}>
                Erneut testen
              </button>
              <button type="button" className="danger" onClick={() => void remove(connection)}>
                Entfernen
              </button>
            </div>
          </li>
        ))}
      </ul>
      <OutcomeText outcome={outcome} />
    </section>
  );
}

/** What the exchange said may be cut, but not the way out: a phone shows no tooltip. */
function shorten(message: string): string {
  // The hint counts as separate only at the very end of the message; otherwise the whole text is
  // treated as the exchange's answer.
  const hint = message.endsWith(europeanHint) ? europeanHint : '';
  const answer = message.slice(0, message.length - hint.length);
  // Only the answer is measured, not the hint. An answer of 260 characters keeps its first 200,
  // then come the ellipsis and the full hint; one of exactly 200 stays whole. Without a hint, trim
  // removes the space left at the end.
  return answer.length > shownMessageLength
    ? `${answer.slice(0, shownMessageLength)}… ${hint}`.trim()
    : message;
}

interface SummaryProps {
  connection: ConnectionRecord;
  snapshot: BalanceSnapshot | undefined;
}

function ConnectionSummary({ connection, snapshot }: SummaryProps) {
  // A damaged record must be shown, too: it can be removed only here.
  const known: Partial<ConnectionRecord> = connection;
  // Partial makes the compiler expect missing fields. Without the default, slice would throw on a
  // record that lacks its key, and the list with its remove button could not be drawn.
  const { label, exchange, apiKey = '' } = known;
  const { lastTestStatus, lastTestMessage } = latestTestOf(connection, snapshot);
  // The row shows the shortened text, while the title attribute keeps the full one.
  const message = shorten(lastTestMessage ?? '');
  return (
    <div>
      <strong>{label}</strong>
      <p className="muted">
        {exchange} · {apiKey.slice(0, 6)}…{apiKey.slice(-4)}
      </p>
      <p className="test-result">
        {lastTestStatus === 'ok' && <span className="chip ok">✓ verbunden</span>}
        {lastTestStatus === 'error' && <span className="chip failed">✗ Fehler</span>}
        {!lastTestStatus && <span className="chip">… nicht getestet</span>}
        {message && (
          <span className="muted" title={lastTestMessage}>
            {' — '}
            {message}
          </span>
        )}
      </p>
    </div>
  );
}
