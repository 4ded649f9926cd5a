import { formatMoment } from '../../engine/formats.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../../engine/records.ts';
import { Sign } from '../Sign.tsx';

interface Props {
  connections: ConnectionRecord[];
  balances: BalanceSnapshot[];
  quoteFailure: string;
  withoutPair: string[];
}

/** What is missing from the figures, and why. */
export function Warnings({ connections, balances, quoteFailure, withoutPair }: Props) {
  const errors = balances.flatMap((snapshot) =>
    (snapshot.errors ?? []).map((text) => ({ id: `${snapshot.connectionId} ${text}`, text })),
  );
  const kept = balances
    .filter(({ unread }) => unread === 'kept')
    .map(({ connectionId, fetchedAt }) => {
      const label = connections.find(({ id }) => id === connectionId)?.label;
      return { id: connectionId, text: `${label}: angezeigt wird der Stand ${formatMoment(fetchedAt)}.` };
    });
  return (
    <>
      {quoteFailure && (
        <p className="notice">
          <Sign emoji="⚠️" /> Kurse nicht abrufbar — {quoteFailure}. Es gelten die letzten bekannten Kurse.
        </p>
      )}
      {withoutPair.length > 0 && (
        <p className="notice">
          <Sign emoji="ℹ️" /> Ohne handelbares Paar auf deinen Börsen:{' '}
          <strong>{withoutPair.join(', ')}</strong>. Menge wird angezeigt, ein Wert bewusst nicht — für diese
          Coins gibt es dort keinen Kurs, zu dem du verkaufen könntest.
        </p>
      )}
      {errors.length > 0 && (
        <div className="notice">
          {errors.map(({ id, text }) => (
            <p key={id}>
              <Sign emoji="⚠️" /> {text}
            </p>
          ))}
          {kept.map(({ id, text }) => (
            <p key={id}>
              <Sign emoji="ℹ️" /> {text}
            </p>
          ))}
        </div>
      )}
    </>
  );
}
