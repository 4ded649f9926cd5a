/*
 * Draws the head of the dashboard: the currency choice, the total, its change over 24 hours, the
 * time of the figures and the refresh button. It keeps no state of its own; clicks go up through
 * onCurrency and onRefresh, and the new values come back as props.
 */
import {
  type DisplayCurrency,
  displayCurrencies,
  formatMoney,
  formatPercent,
  formatTime,
} from '../../engine/formats.ts';
import type { BalanceSnapshot } from '../../engine/records.ts';
import { totalChange, type ValuedAsset } from '../../engine/valuation.ts';
import { Button } from '../Button.tsx';
import { Sign } from '../Sign.tsx';

interface Props {
  assets: ValuedAsset[];
  balances: BalanceSnapshot[];
  /** Absent when it is not known. */
  total: number | undefined;
  currency: DisplayCurrency;
  /**
   * Disables the button while a refresh runs, so a second click cannot start another one.
   */
  loading: boolean;
  onCurrency: (currency: DisplayCurrency) => void;
  onRefresh: () => Promise<void>;
}

export function PortfolioPanel(props: Props) {
  const { assets, balances, total, currency, loading, onCurrency, onRefresh } = props;
  // An unknown total is passed on as undefined, and totalChange is not called for it, so the
  // change is shown as a dash and not as a made-up number.
  return (
    <section className="card portfolio">
      <div className="portfolio-head">
        <h2>Portfolio</h2>
        <fieldset className="segments" aria-label="Währung">
          {displayCurrencies.map((choice) => (
            <button
              key={choice}
              type="button"
              aria-pressed={choice === currency}
              onClick={() => onCurrency(choice)}
            >
              {choice}
            </button>
          ))}
        </fieldset>
      </div>
      <p className={total === undefined ? 'total muted' : 'total'}>{formatMoney(total, currency)}</p>
      <div className="portfolio-state">
        <div>
          <Change change={total === undefined ? undefined : totalChange(assets, total)} />
          <span className="muted">·</span>
          <span className="muted">
            {loading ? 'wird aktualisiert…' : `Aktualisiert ${updateTime(balances)}`}
          </span>
        </div>
        <Button
          className={loading ? 'plain refresh turning' : 'plain refresh'}
          title="Jetzt aktualisieren"
          aria-label="Jetzt aktualisieren"
          disabled={loading}
          onClick={() => void onRefresh()}
        >
          <Sign emoji={loading ? '⟳' : '↻'} />
        </Button>
      </div>
    </section>
  );
}

function Change({ change }: { change: number | undefined }) {
  if (change === undefined) return <span className="muted">— 24h</span>;
  // A change of exactly 0 counts as good and gets the upward arrow.
  return (
    <span className={change >= 0 ? 'good' : 'bad'}>
      {change >= 0 ? '↑' : '↓'} {formatPercent(change)} 24h
    </span>
  );
}

/** What could not be read at all has no time. */
function updateTime(balances: BalanceSnapshot[]): string {
  // A snapshot read without trouble comes first, wherever it stands in the list, and a 'kept' one
  // serves only if there is none. Within each kind the first in the list wins, not the newest: for
  // a kept and then two freshly read ones, the time is that of the second entry.
  const shown = balances.find(({ unread }) => !unread) ?? balances.find(({ unread }) => unread === 'kept');
  return shown ? formatTime(shown.fetchedAt) : '—';
}
