import { Precise } from '../../precise.ts';
import type { Dict, Int, Market, Num, OrderSide, Str, Trade } from '../../records.ts';
import { withDatetimes } from '../../support/completion.ts';
import { FeesLink } from './fees.ts';
import type { Items } from './parsing.ts';

/** Completes trades. */
export class TradesLink extends FeesLink {
  /** Fills what the exchange left out and turns the amounts into numbers, in place. */
  safeTrade(trade: Dict, market?: Market): Trade {
    const amount = this.safeDecimal(trade, 'amount');
    const price = this.safeDecimal(trade, 'price');
    const cost = this.safeDecimal(trade, 'cost') ?? this.worthOf(amount, price, market);
    const [fee, fees] = this.parsedFeeAndFees(trade);
    trade.fee = fee;
    trade.fees = fees;
    trade.price = this.parseNumber(price);
    trade.amount = this.parseNumber(amount);
    trade.cost = this.parseNumber(cost);
    return withDatetimes(trade) as Trade;
  }

  parseTrades(trades: Items, market?: Market, since?: Int, limit?: Int, params: Dict = {}): Trade[] {
    return this.parseTradesHelper(false, trades, market, since, limit, params);
  }

  parseWsTrades(trades: Items, market?: Market, since?: Int, limit?: Int, params: Dict = {}): Trade[] {
    return this.parseTradesHelper(true, trades, market, since, limit, params);
  }

  parseTradesHelper(
    isWs: boolean,
    trades: Items,
    market?: Market,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Trade[] {
    const parse = (raw: any) => (isWs ? this.parseWsTrade(raw, market) : this.parseTrade(raw, market));
    const sorted = this.sortBy2(this.parseEach(trades, parse, params), 'timestamp', 'id');
    return this.filterBySymbolSinceLimit(sorted, market?.symbol, since, limit);
  }

  /** Keeps the first of trades that are the same; without id and time nothing tells them apart. */
  removeRepeatedTradesFromArray(trades: readonly Trade[]): Trade[] {
    const seen = new Set<string>();
    return trades.filter(({ id, timestamp, side, price, amount }) => {
      if (id === undefined && timestamp === undefined) return true;
      const key = id ?? `t_${timestamp}_${side}_${price}_${amount}`;
      return !seen.has(key) && seen.add(key);
    });
  }

  /** An id for trades of exchanges that give none. */
  createMarlixTradeId(
    timestamp: Int,
    side?: OrderSide,
    amount?: Num | string,
    price?: Num | string,
    takerOrMaker?: Str,
  ): Str {
    if (timestamp === undefined) return undefined;
    const parts = [timestamp, side, amount, price, takerOrMaker];
    return parts
      .filter((part) => part !== undefined)
      .map((part) => this.numberToString(part))
      .join('-');
  }

  /** Adds up one amount of the trades, exactly; nothing when no trade has it. */
  protected sumOfTrades(trades: readonly Dict[], key: 'amount' | 'cost'): Str {
    let total: Str;
    for (const trade of trades) {
      const value = this.safeDecimal(trade, key);
      total = total === undefined ? value : (Precise.stringAdd(total, value) ?? total);
    }
    return total;
  }
}
