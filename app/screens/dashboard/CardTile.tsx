/*
 * Shows how much money is on the payment card. An effect looks up the card's addresses whenever
 * the balances list changes, has the card read through readAndNoteArrivals and keeps the result
 * together with the list it was read for. While a new reading runs, the earlier amounts stay on
 * screen beside a hint.
 */
import { useEffect, useState } from 'react';
import { browserBookings } from '../../card/bookings.ts';
import { readAndNoteArrivals } from '../../card/cardReading.ts';
import { cardStore } from '../../card/cardStore.ts';
import { readCardAddresses } from '../../engine/cardAddresses.ts';
import { type CardBalance, readCardTokens } from '../../engine/cardBalance.ts';
import type { BalanceSnapshot, CardAddresses } from '../../engine/records.ts';
import { Sign } from '../Sign.tsx';

const euros = new Intl.NumberFormat('de-AT', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
/**
 * With no minimum of digits, 5 stays "5" here, while the euro format makes it "5,00".
 */
const dollars = new Intl.NumberFormat('de-AT', { maximumFractionDigits: 2 });

const surroundings = { store: cardStore, bookings: browserBookings, readCard: readCardTokens, now: Date.now };

/** The payment card's balance, read again with every refresh. There only when its addresses are known. */
export function CardTile({ balances }: { balances: BalanceSnapshot[] }) {
  // Holds the very array the reading was started for. Comparing it by identity with the current
  // one tells whether the amounts are still being read, so no separate flag is needed.
  const [reading, setReading] = useState<{ after: BalanceSnapshot[]; balance: CardBalance }>();

  useEffect(() => {
    let isCurrent = true;
    async function read(addresses: CardAddresses) {
      const balance = await readAndNoteArrivals(surroundings, addresses);
      if (isCurrent) setReading({ after: balances, balance });
    }
    const addresses = readCardAddresses();
    if (addresses) void read(addresses);
    // Runs before the next effect and on unmounting, so a slow answer for older balances cannot
    // replace a newer one.
    return () => {
      isCurrent = false;
    };
  }, [balances]);

  // This return has to stay below the hooks, which React needs in the same order on every render.
  if (!readCardAddresses()) return null;
  return (
    <section className="card card-tile">
      <div className="card-tile-head">
        <h2>
          <Sign emoji="💳" /> Kartenguthaben
        </h2>
        {reading?.after !== balances && <span className="muted">wird gelesen…</span>}
      </div>
      <Amounts balance={reading?.balance} />
    </section>
  );
}

function Amounts({ balance }: { balance: CardBalance | undefined }) {
  const [firstError] = balance?.fehler ?? [];
  // An error replaces the amounts only if no euros came with it; with 12.5 euros read, the amount
  // is shown.
  if (balance && firstError && balance.eure === 0) {
    return <p className="warn">Konnte nicht gelesen werden: {firstError}</p>;
  }
  return (
    <>
      <p className="card-euros">{balance && `${euros.format(balance.eure)}\u00a0€`}</p>
      <p className="muted">
        {balance && balance.usdc > 0 && (
          <>
            <span className="warn">
              <Sign emoji="⚠️" /> {dollars.format(balance.usdc)} noch umzuwandeln — nicht ausgebbar
            </span>
            {' · '}
          </>
        )}
        nicht im Portfolio oben enthalten
      </p>
    </>
  );
}
