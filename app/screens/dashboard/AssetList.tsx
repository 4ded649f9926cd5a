/*
 * Lists the portfolio's assets with amount, price, value and the wallets that hold them. The sort
 * order and the dust filter are local state; listedAssets applies both, and the heading counts
 * what is left after that. Rows come only from this derived list, so the assets passed in stay as
 * they are. While loading, an empty list shows no message, since balances may still arrive.
 */
import { useMemo, useState } from 'react';
import {
  type DisplayCurrency,
  formatAmount,
  formatMoney,
  formatPercent,
  formatPrice,
} from '../../engine/formats.ts';
import { walletTypeColors, walletTypeLabels } from '../../engine/labels.ts';
import { listedAssets, type SortKey, type ValuedAsset } from '../../engine/valuation.ts';
import { tint } from '../tint.ts';

/**
 * Only decides which rows get the FIAT chip; it has no effect on prices or sorting.
 */
const fiatCodes = ['EUR', 'USD', 'GBP', 'CHF'];

interface Props {
  assets: ValuedAsset[];
  currency: DisplayCurrency;
  loading: boolean;
}

export function AssetList({ assets, currency, loading }: Props) {
  const [sortKey, setSortKey] = useState<SortKey>('value');
  const [hidesDust, setHidesDust] = useState(true);
  // Worked out again only when the assets, the order or the filter change, not on each render,
  // such as one caused by a new currency alone.
  const listed = useMemo(() => listedAssets(assets, sortKey, hidesDust), [assets, sortKey, hidesDust]);
  return (
    <section className="card assets">
      <div className="assets-head">
        <h2>Assets ({listed.length})</h2>
        <select
          aria-label="Sortierung"
          value={sortKey}
          onChange={({ target }) => setSortKey(target.value as SortKey)}
        >
          <option value="value">Sortiert: Wert</option>
          <option value="name">Sortiert: Name</option>
          <option value="change">Sortiert: 24h-Veränderung</option>
        </select>
        <label className="check">
          <input
            type="checkbox"
            checked={hidesDust}
            onChange={({ target }) => setHidesDust(target.checked)}
          />
          Dust verbergen (&lt; 1)
        </label>
      </div>
      {listed.length > 0 && (
        <ul className="asset-rows">
          {listed.map((asset) => (
            <AssetRow key={asset.asset} asset={asset} currency={currency} />
          ))}
        </ul>
      )}
      {listed.length === 0 && !loading && <p className="muted">Keine Balances gefunden.</p>}
    </section>
  );
}

function AssetRow({ asset: row, currency }: { asset: ValuedAsset; currency: DisplayCurrency }) {
  // A price of 0 stands for an unknown one: price and value then show a dash, while the amount is
  // still shown. The change is tested against undefined, because 0 is a real result and is drawn
  // as good.
  const { asset, total, price, value, changePct24h: change } = row;
  // Going through the label table gives the chips the same order in each row and leaves out
  // wallets that have no label. With amounts of 2, 0 and none in three labelled wallets, only the
  // first gets a chip.
  const wallets = Object.keys(walletTypeLabels).filter((wallet) => (row.byWallet[wallet] ?? 0) > 0);
  return (
    <li>
      <div>
        <strong>{asset}</strong> {fiatCodes.includes(asset) && <span className="chip">FIAT</span>}
        <div className="muted figure">{formatAmount(total)}</div>
      </div>
      <div className="figure">
        {price > 0 ? `${formatPrice(price, currency)} / Stk` : '—'}
        {change !== undefined && (
          <div className={change >= 0 ? 'good' : 'bad'}>{formatPercent(change)} 24h</div>
        )}
      </div>
      <div className="figure">
        <strong>{price > 0 ? formatMoney(value, currency) : '—'}</strong>
        <div className="chips">
          {wallets.map((wallet) => (
            <span key={wallet} className="chip" style={tint(walletTypeColors[wallet])}>
              {walletTypeLabels[wallet]}
            </span>
          ))}
        </div>
      </div>
    </li>
  );
}
