import type { Exchange } from '../../marlix/base/exchange.ts';
import type { Balance, Dict } from '../../marlix/base/records.ts';
import { lockedPart, ownAmounts } from './balanceParts.ts';
import { walletTypeByExchange } from './exchangeCatalogue.ts';
import type { AssetBalance, WalletType } from './records.ts';

/** What an adapter's balance holds of each coin. */
export function readAdapterRows(
  exchange: string,
  adapter: Exchange,
  balance: Balance,
  usualWallet: WalletType = walletTypeByExchange(exchange),
): AssetBalance[] {
  const equities = readEquities(exchange, adapter, balance.info);
  return Object.keys(balance.total ?? {}).flatMap((code) => {
    const free = Number(balance.free?.[code]) || 0;
    const used = Number(balance.used?.[code]);
    const held = Number(balance.total[code]) || 0;
    const equity = equities.get(code);
    const amounts =
      equity === undefined
        ? { free, locked: Number.isFinite(used) ? used : lockedPart(held, free), total: held }
        : ownAmounts(equity, free);
    if (amounts.total === 0) return [];
    const earning = exchange === 'kraken' ? coinThatEarns(adapter, code) : undefined;
    const walletType = earning ? 'earn' : usualWallet;
    // Kraken writes "EUR.HOLD" for euros that it does not pay out yet.
    return [{ asset: earning ?? code.replace(/\.HOLD$/, ''), ...amounts, walletType }];
  });
}

/** The records of the coins in accounts that can borrow. By the app's exchange id. */
const rawCoins: Record<string, (info: any) => [coinId: string, raw: Dict][]> = {
  bybit: (info) =>
    (info?.result?.list ?? []).flatMap(({ coin = [] }: Dict) => coin.map((raw: Dict) => [raw.coin, raw])),
  gateio: (info) => Object.entries(info?.balances ?? {}),
};

/** What is the user's own of each coin; an adapter's total includes what he has borrowed. */
function readEquities(exchange: string, adapter: Exchange, info: unknown): Map<string, number> {
  const equities = new Map<string, number>();
  for (const [coinId, raw] of rawCoins[exchange]?.(info) ?? []) {
    const equity = adapter.safeNumber(raw, 'equity');
    if (equity === undefined) continue;
    const code = adapter.safeCurrencyCode(coinId);
    // Gate.io counts isolated margin apart.
    const own = equity + adapter.safeNumber(raw, 'iso_balance', 0);
    equities.set(code, (equities.get(code) ?? 0) + own);
  }
  return equities;
}

/** "BTC" for "BTC.F". Other endings of kraken's codes, as of money on hold, do not stand for earnings. */
function coinThatEarns(adapter: Exchange, code: string): string | undefined {
  const [, coin] = /^(.+)\.[BFMS]$/.exec(code) ?? [];
  const [, stakedId] = /^(.+?)\d+\.S$/.exec(code) ?? [];
  // "DOT28.S" is staked for 28 days, but the names of some coins end in digits.
  const isWholeName = !stakedId || Object.values(adapter.markets ?? {}).some(({ base }) => base === coin);
  return isWholeName ? coin : adapter.safeCurrencyCode(stakedId);
}
