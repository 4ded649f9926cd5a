/*
 * Supplies quotes for the held assets and tells what is missing from them. It starts with the
 * remembered prices, collects new ones for each new balances list, fills gaps with the last known
 * quotes and remembers the result for the next start. A run order decides which of several
 * overlapping collections may still change the state.
 */
import { useEffect, useRef, useState } from 'react';
import { exchangeDisplayNames } from '../../engine/labels.ts';
import { type AssetQuote, collectQuotes, withLastQuotes } from '../../engine/quotes.ts';
import type { BalanceSnapshot } from '../../engine/records.ts';
import { createRunOrder } from '../../engine/runOrder.ts';
import { assetsWithoutPair } from '../../engine/valuation.ts';
import {
  recallQuotes,
  recallWithoutPair,
  rememberQuotes,
  rememberWithoutPair,
} from '../../engine/viewMemory.ts';

interface Prices {
  quotes: AssetQuote[];
  /** Whose prices could not be read, or what else went wrong. */
  failure: string;
  withoutPair: string[];
  /** Assets whose prices failed, and were never known here. */
  unpriced: string[];
  /** No price is known yet, but one may come any moment. */
  isPending: boolean;
}

/**
 * How long the view may wait for first prices. After that only isPending ends; the collection goes
 * on and can still deliver.
 */
const patienceMs = 10_000;

function lastPrices(): Prices {
  const quotes = recallQuotes();
  const isPending = quotes.length === 0;
  return { quotes, failure: '', withoutPair: recallWithoutPair(), unpriced: [], isPending };
}

/** The prices of everything held: the last known ones at once, new ones whenever the balances change. */
export function useQuotes(balances: BalanceSnapshot[]): Prices {
  const [prices, setPrices] = useState(lastPrices);
  const [runs] = useState(createRunOrder);
  // A ref, not a dependency of the effect: each result changes the quotes, and depending on them
  // would start the next collection at once.
  const lastQuotes = useRef(prices.quotes);
  const isAnythingHeld = balances.some((snapshot) => snapshot.balances.length > 0);

  useEffect(() => {
    if (!isAnythingHeld) return;
    const run = runs.start();

    async function collect() {
      const found = await collectQuotes(balances);
      // Results of a run that is refused here are dropped before they touch the ref, the memory or
      // the state.
      if (!runs.deliver(run)) return;
      const known = withLastQuotes(found, lastQuotes.current, balances);
      const { quotes, failed } = known;
      lastQuotes.current = quotes;
      const withoutPair = assetsWithoutPair(known, balances);
      // With A and B unpriced and B without a pair, only A remains, because B is reported on its
      // own.
      const unpriced = known.unpriced.filter((asset) => !withoutPair.includes(asset));
      rememberQuotes(quotes);
      rememberWithoutPair(withoutPair);
      const failure = failed.map(({ exchange }) => exchangeDisplayNames[exchange] ?? exchange).join(', ');
      setPrices({ quotes, failure, withoutPair, unpriced, isPending: false });
    }

    function fail(error: unknown) {
      const failure = error instanceof Error ? error.message : 'Kursabruf fehlgeschlagen';
      // The last prices stay in place; only the message and the end of waiting are new.
      if (runs.deliver(run)) setPrices((last) => ({ ...last, failure, isPending: false }));
    }

    collect().catch(fail);
    const stopWaiting = () => setPrices((last) => ({ ...last, isPending: false }));
    const patience = setTimeout(stopWaiting, patienceMs);
    // Stops only the timer. A collection already under way is not cancelled, and the run order
    // deals with its answer.
    return () => clearTimeout(patience);
  }, [balances, isAnythingHeld, runs]);

  if (isAnythingHeld) return prices;
  // With nothing held there is nothing to warn of. An empty list counts as pending, since balances
  // may still arrive, but snapshots without holdings do not.
  return { ...prices, withoutPair: [], unpriced: [], isPending: balances.length === 0 };
}
