/*
 * Lists the places of one distribution, each with its colour, label, amount, share and a bar. The
 * caller decides through labels and colors whether the ids are exchanges or wallets.
 */
import { type DisplayCurrency, formatMoney, formatShare } from '../../engine/formats.ts';
import type { DistributionEntry } from '../../engine/valuation.ts';
import { tint } from '../tint.ts';

interface Props {
  title: string;
  entries: DistributionEntry[];
  labels: Record<string, string>;
  colors: Record<string, string>;
  currency: DisplayCurrency;
}

/** How the portfolio spreads; nothing where there is only one place. */
export function DistributionCard({ title, entries, labels, colors, currency }: Props) {
  // A single entry would only repeat the total.
  if (entries.length < 2) return null;
  // An id without a label is shown as it is. The bar's width is held between 0 and 100, so a share
  // of 104 fills it exactly, while the text beside it still gives the real figure.
  return (
    <section className="card">
      <h2>{title}</h2>
      <ul className="distribution">
        {entries.map(({ id, value, sharePct }) => (
          <li key={id} style={tint(colors[id])}>
            <span className="dot" />
            <span>{labels[id] ?? id}</span>
            <span className="figure">{formatMoney(value, currency)}</span>
            <span className="figure share">{formatShare(sharePct)}</span>
            <span className="bar">
              <span style={{ width: `${Math.min(Math.max(sharePct, 0), 100)}%` }} />
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}
