/*
 * Puts the dashboard together from the connections and balances that its parent hands in. Quotes
 * come from useQuotes, are joined with the balances into valued assets in the chosen currency, and
 * total and distributions are derived from those assets. The children receive finished figures,
 * and the currency chosen in the portfolio panel flows back here, so that all amounts in the
 * portfolio change together.
 */
import { useEffect, useMemo, useState } from 'react';
import type { BalanceSnapshot, ConnectionRecord } from '../../engine/records.ts';
import {
  exchangeColors,
  exchangeDisplayNames,
  walletTypeColors,
  walletTypeLabels,
} from '../../engine/labels.ts';
import { distribution, totalValue, valueAssets } from '../../engine/valuation.ts';
import { recallCurrency, rememberCurrency } from '../../engine/viewMemory.ts';
import { AllocationDonut } from './AllocationDonut.tsx';
import { AssetList } from './AssetList.tsx';
import { CardTile } from './CardTile.tsx';
import { DistributionCard } from './DistributionCard.tsx';
import { PortfolioPanel } from './PortfolioPanel.tsx';
import { SignInBox } from './SignInBox.tsx';
import { useQuotes } from './useQuotes.ts';
import { Warnings } from './Warnings.tsx';

interface Props {
  connections: ConnectionRecord[];
  balances: BalanceSnapshot[];
  loading: boolean;
  isSyncOn: boolean;
  onRefresh: () => Promise<void>;
  onRestored: () => Promise<void>;
}

export function Dashboard({ connections, balances, loading, isSyncOn, onRefresh, onRestored }: Props) {
  // The function itself is passed, so React calls it for the first render only.
  const [currency, setCurrency] = useState(recallCurrency);
  useEffect(() => rememberCurrency(currency), [currency]);
  const { quotes, failure, withoutPair, unpriced, isPending } = useQuotes(balances);
  // Memoized because the distributions below depend on the identity of this array and would
  // otherwise be worked out on every render.
  const assets = useMemo(() => valueAssets(balances, quotes, currency), [balances, quotes, currency]);
  // Where nothing could be read, nobody knows whether nothing is held.
  const isAnythingRead = balances.some(
    ({ unread, balances: rows }) => !unread || unread === 'kept' || rows.length > 0,
  );
  // Undefined means unknown, which is not the same as 0. A single snapshot that is unread, not
  // 'kept' and without rows leads here, and the panel then shows neither a sum nor a change.
  const total = isAnythingRead ? totalValue(assets) : undefined;
  // The shares are taken of the total, with 0 in place of an unknown one.
  const [exchanges, wallets] = useMemo(
    () => [distribution(assets, 'byExchange', total ?? 0), distribution(assets, 'byWallet', total ?? 0)],
    [assets, total],
  );

  // The keys let React recognise both elements when the first connection arrives and the layout
  // below switches. The card moves from second to third place and keeps its reading, and the
  // sign-in box keeps its message.
  const signIn = <SignInBox key="sign-in" isSyncOn={isSyncOn} onRestored={onRestored} />;
  const cardTile = <CardTile key="card" balances={balances} />;
  if (!connections.length) {
    return (
      <div className="dashboard">
        {signIn}
        {cardTile}
        <section className="card empty">
          <h2>Noch keine Verbindungen</h2>
          <p>
            Wechsle in den Tab <strong>Verbindungen</strong> und füge eine Exchange hinzu — zum Lesen genügt
            ein Schlüssel, der nur lesen darf.
          </p>
        </section>
      </div>
    );
  }
  // The placeholder needs more than isPending: with no balances at all useQuotes stays pending, so
  // once loading has ended without any, the charts and the list take over instead of an endless
  // placeholder.
  return (
    <div className="dashboard">
      {signIn}
      <PortfolioPanel
        {...{ assets, balances, total, currency, loading, onRefresh }}
        onCurrency={setCurrency}
      />
      {cardTile}
      <Warnings
        connections={connections}
        balances={balances}
        quoteFailure={failure}
        withoutPair={withoutPair}
        unpriced={unpriced}
      />
      {isPending && (loading || balances.length > 0) ? (
        <div className="card placeholder" />
      ) : (
        <>
          <div className="charts">
            <DistributionCard
              title="Exchange-Verteilung"
              entries={exchanges}
              labels={exchangeDisplayNames}
              colors={exchangeColors}
              currency={currency}
            />
            <DistributionCard
              title="Wallet-Verteilung"
              entries={wallets}
              labels={walletTypeLabels}
              colors={walletTypeColors}
              currency={currency}
            />
            {total !== undefined && total > 0 && <AllocationDonut assets={assets} total={total} />}
          </div>
          <AssetList assets={assets} currency={currency} loading={loading} />
        </>
      )}
    </div>
  );
}
