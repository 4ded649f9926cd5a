/*
 * Turns what went wrong with quotes and connections into notices above the charts. Each kind has
 * its own condition, so several can show at once and none leaves the place empty.
 */
import { connectionNotices } from '../../engine/notices.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../../engine/records.ts';
import { Sign } from '../Sign.tsx';

interface Props {
  connections: ConnectionRecord[];
  balances: BalanceSnapshot[];
  /**
   * An empty text means that no failure is to be reported.
   */
  quoteFailure: string;
  /**
   * Assets whose amount is listed without a value. useQuotes keeps them out of unpriced, so no
   * asset is named in both notices.
   */
  withoutPair: string[];
  /** Assets that the total lacks because their prices failed. */
  unpriced: string[];
}

/** What is missing from the figures, and why. */
export function Warnings({ connections, balances, quoteFailure, withoutPair, unpriced }: Props) {
  // The notices use connectionId as their React key, so there must be no more than one for each
  // connection.
  const notices = connectionNotices(balances, connections);
  return (
    <>
      {quoteFailure && (
        <p className="notice">
          <Sign emoji="⚠️" /> Kurse nicht abrufbar — {quoteFailure}. Es gelten die letzten bekannten Kurse.
        </p>
      )}
      {unpriced.length > 0 && (
        <p className="notice">
          <Sign emoji="⚠️" /> Ohne Kurs und deshalb nicht in der Summe: <strong>{unpriced.join(', ')}</strong>
        </p>
      )}
      {withoutPair.length > 0 && (
        <p className="notice">
          <Sign emoji="ℹ️" /> Ohne handelbares Paar auf deinen Börsen:{' '}
          <strong>{withoutPair.join(', ')}</strong>. Menge wird angezeigt, ein Wert bewusst nicht — für diese
          Coins gibt es dort keinen Kurs, zu dem du verkaufen könntest.
        </p>
      )}
      {notices.length > 0 && (
        <div className="notice">
          {notices.map(({ connectionId, text }) => (
            <p key={connectionId}>
              <Sign emoji="⚠️" /> {text}
            </p>
          ))}
        </div>
      )}
    </>
  );
}
