import type { BalanceSnapshot } from '../../engine/records.ts';
import { Sign } from '../Sign.tsx';

interface Props {
  balances: BalanceSnapshot[];
  quoteFailure: string;
  withoutPair: string[];
}

/** What is missing from the figures, and why. */
export function Warnings({ balances, quoteFailure, withoutPair }: Props) {
  const errors = balances.flatMap((snapshot) =>
    (snapshot.errors ?? []).map((text) => ({ id: `${snapshot.connectionId} ${text}`, text })),
  );
  return (
    <>
      {quoteFailure && (
        <p className="notice">
          <Sign emoji="⚠️" /> Kurse nicht abrufbar — {quoteFailure}. Betroffene Bestände bleiben unbewertet.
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
        </div>
      )}
    </>
  );
}
