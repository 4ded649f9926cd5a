// Streamed events whose members are single letters: aster, binance, bingx, hashkey and toobit.
import { NetworkError } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, OHLCV, Order, Position, Str, Ticker, Trade } from '../../base/records.ts';
import type { Stream } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';

// "e" names the event, "s" its market and "E" its time. Those of an account come on a connection whose address holds a
// listen key.

export function parseMarkPriceEvent(exchange: Exchange, raw: Dict, { symbol }: Market): Ticker {
  return exchange.safeTicker({
    symbol,
    timestamp: exchange.safeInteger(raw, 'E'),
    markPrice: exchange.safeString(raw, 'p'),
    indexPrice: exchange.safeString(raw, 'i'),
    info: raw,
  });
}

/** The members of a ticker that tell of a period's trades. */
export function periodOfTicker(exchange: Exchange, raw: Dict): Dict {
  return {
    high: exchange.safeString(raw, 'h'),
    low: exchange.safeString(raw, 'l'),
    vwap: exchange.safeString(raw, 'w'),
    open: exchange.safeString(raw, 'o'),
    last: exchange.safeString2(raw, 'c', 'price'),
    change: exchange.safeString(raw, 'p'),
    percentage: exchange.safeString(raw, 'P'),
    baseVolume: exchange.safeString(raw, 'v'),
    quoteVolume: exchange.safeString(raw, 'q'),
  };
}

export function parseCandleEvent(exchange: Exchange, raw: Dict, timeKey = 't'): OHLCV {
  const values = ['o', 'h', 'l', 'c', 'v'].map((key) => exchange.safeNumber(raw, key));
  return [exchange.safeInteger(raw, timeKey), ...values] as OHLCV;
}

/** A public trade, or the fill in an order's event, where "p" and "q" are those of the whole order. */
export function parseTradeEvent(exchange: Exchange, raw: Dict, market: Market): Trade {
  const isMaker = exchange.safeBool(raw, 'm');
  const fee = exchange.safeText(raw, 'n');
  const trade = {
    info: raw,
    id: exchange.safeString2(raw, 't', 'a'),
    order: exchange.safeString(raw, 'i'),
    timestamp: exchange.safeInteger(raw, 'T'),
    symbol: market.symbol,
    type: exchange.safeStringLower(raw, 'o'),
    side:
      exchange.safeStringLower(raw, 'S') ?? (isMaker === undefined ? undefined : isMaker ? 'sell' : 'buy'),
    takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
    price: exchange.safeString2(raw, 'L', 'p'),
    // In an aggregated public trade, "l" is the id of its last part.
    amount: exchange.safeStringN(raw, raw.x === 'TRADE' ? ['l', 'q'] : ['q']),
    cost: exchange.safeString(raw, 'Y'),
    fee: fee && { cost: fee, currency: exchange.safeCurrencyCode(exchange.safeString(raw, 'N')) },
  };
  return exchange.safeTrade(trade, market);
}

/** Each exchange has its own words for an order's type and status, and may tell its trigger price otherwise. */
export function parseOrderEvent(
  exchange: Exchange,
  raw: Dict,
  market: Market,
  terms: { type: Str; status: Str; triggerPrice?: Str },
): Order {
  const time = exchange.safeInteger(raw, 'T');
  const isTimeOfOrder = ['NEW', 'AMENDMENT', 'CANCELED'].includes(raw.x);
  const fee = exchange.safeText(raw, 'n');
  const order = {
    info: raw,
    id: exchange.safeString2(raw, 'i', 'aid'),
    // Of a cancellation, "c" is the client id of the request, and "C" that of the order.
    clientOrderId: exchange.safeString2(raw, 'C', 'caid') || exchange.safeString(raw, 'c'),
    timestamp: exchange.safeInteger(raw, 'O') ?? (isTimeOfOrder ? time : undefined),
    lastTradeTimestamp: raw.x === 'TRADE' ? time : undefined,
    lastUpdateTimestamp: time,
    symbol: market.symbol,
    timeInForce: raw.f === 'GTX' ? 'PO' : exchange.safeString(raw, 'f'),
    reduceOnly: exchange.safeBool(raw, 'R'),
    side: exchange.safeStringLower(raw, 'S'),
    price: exchange.safeString(raw, 'p'),
    triggerPrice: exchange.omitZero(exchange.safeStringN(raw, ['P', 'sp', 'tp'])),
    amount: exchange.safeString(raw, 'q'),
    cost: exchange.safeString(raw, 'Z'),
    average: exchange.safeString(raw, 'ap'),
    filled: exchange.safeString2(raw, 'z', 'aq'),
    fee: Precise.stringGt(fee, '0')
      ? { cost: fee, currency: exchange.safeCurrencyCode(exchange.safeString(raw, 'N')) }
      : undefined,
    ...terms,
  };
  return exchange.safeOrder(order, market);
}

/** An event tells only the fee of its own fill: the order gets the sums, at the precision of their currencies. */
export function orderWithFees(exchange: Exchange, order: Order, fill: Trade | undefined): Order {
  if (!fill) {
    const hasFees = exchange.heldOrder(order.id, order.symbol)?.fees?.length;
    return hasFees ? { ...order, fee: undefined, fees: [] } : order;
  }
  const filled = exchange.orderWithFill(order, fill);
  for (const fee of filled.fees ?? []) {
    const isSum = filled.trades.filter((trade) => trade.fee?.currency === fee.currency).length > 1;
    if (isSum && fee.currency)
      fee.cost = exchange.parseNumber(exchange.currencyToPrecision(fee.currency, fee.cost));
  }
  return filled;
}

/** Spot tells what is free and what is locked; futures tell only totals, of which the option `wallet` names one. */
export function parseBalanceEvent(exchange: Exchange, message: Dict): Dict {
  const totalKey = exchange.safeString(exchange.options, 'wallet', 'wb');
  const balance = { info: message, timestamp: exchange.safeInteger(message, 'E') };
  for (const raw of exchange.safeRecords(exchange.safeDict(message, 'a', message), 'B')) {
    exchange.addBalanceEntry(balance, exchange.safeCurrencyCode(exchange.safeString(raw, 'a')), {
      free: exchange.safeString(raw, 'f'),
      used: exchange.safeString(raw, 'l'),
      total: exchange.safeString(raw, totalKey),
    });
  }
  return balance;
}

/** Outside hedge mode the side is "both", and the sign of the amount tells which is meant. */
export function parsePositionEntry(exchange: Exchange, raw: Dict, market?: Market): Position {
  const amount = exchange.safeText(raw, 'pa');
  const side = exchange.safeStringLower(raw, 'ps');
  const hedged = side !== 'both';
  const sign = hedged ? 0 : Number(amount);
  const own = exchange.safeMarket(exchange.safeString(raw, 's'), market, undefined, 'swap');
  return exchange.safePosition({
    info: raw,
    symbol: exchange.symbolOfPosition(own),
    side: sign > 0 ? 'long' : sign < 0 ? 'short' : side,
    hedged,
    contracts: exchange.parseNumber(Precise.stringAbs(amount)),
    entryPrice: exchange.safeNumber(raw, 'ep'),
    unrealizedPnl: exchange.safeNumber(raw, 'up'),
    marginMode: exchange.safeString(raw, 'mt'),
  });
}

/** The positions of an "ACCOUNT_UPDATE". Beside hedged ones, an empty entry for "both" sides closes nothing. */
export function positionsOfEvent(exchange: Exchange, message: Dict, parse: (raw: Dict) => Position) {
  const timestamp = exchange.safeInteger(message, 'E');
  const positions = exchange.safeRecords(message.a, 'P').map(parse);
  const hedgedSymbols = new Set(positions.filter(({ hedged }) => hedged).map(({ symbol }) => symbol));
  return positions
    .filter(({ symbol, side }) => side !== 'both' || !hedgedSymbols.has(symbol))
    .map((position): Position => ({ ...position, timestamp, datetime: exchange.iso8601(timestamp) }));
}

/** The open positions, asked for once the connection stands: no change falls between the two. */
export async function loadOpenPositions(exchange: Exchange, url: string, params: Dict = {}) {
  await exchange.client(url).connect();
  return exchange.loadOpenPositions(params);
}

/** The same for the balance. */
export async function loadBalance(exchange: Exchange, url: string, params: Dict) {
  await exchange.client(url).connect();
  return exchange.fetchBalance(params);
}

/** Opens an account's connection. What an earlier one has told of the balance is out of date. */
export function connectAccount(exchange: Exchange, url: string, account: string): void {
  if (url in exchange.clients) return;
  delete (exchange.balance as Dict)[account];
  void exchange.client(url).connect();
}

/** After "listenKeyExpired" the connection stays open, but silent. */
export function endExpiredKey(exchange: Exchange, client: StreamClient): void {
  exchange.dropStreamKey(client, new NetworkError(`${exchange.id} the listen key has expired`));
}

/** Where the balance of a kind of account is kept. */
export const balanceStream = (account: string): Stream<'balance'> => `balance/${account}`;
