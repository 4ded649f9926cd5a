/*
 * Lists past top-up messages, each with its age and its date and time, and offers to clear them.
 * Entries keep the order of the log passed in, and gut picks their class. Time and text together
 * form the React key, so entries have to differ in at least one of the two.
 */
import { cardStore, type TopUpLogEntry } from './cardStore.ts';
import { formatAge } from './age.ts';

const moment = new Intl.DateTimeFormat('de-DE', { dateStyle: 'short', timeStyle: 'short' });

export function LogCard({ log }: { log: TopUpLogEntry[] }) {
  // An empty log shows no card at all, not even the heading or the clear button.
  if (log.length === 0) return null;
  return (
    <section className="card">
      <div className="log-head">
        <h2>Verlauf</h2>
        <button type="button" onClick={() => cardStore.clearLog()}>
          Verlauf leeren
        </button>
      </div>
      <p className="muted">
        Vergangene Meldungen. Sie verschwinden nicht von selbst, wenn du bei der Börse etwas änderst — sie
        zeigen, was <em>damals</em> passiert ist.
      </p>
      <ul className="log">
        {log.map(({ ts, text, gut }) => (
          <li key={`${ts} ${text}`} className={gut ? 'good' : 'warn'}>
            <span className="muted">
              {formatAge(ts)} · {moment.format(ts)}
            </span>{' '}
            {text}
          </li>
        ))}
      </ul>
    </section>
  );
}
