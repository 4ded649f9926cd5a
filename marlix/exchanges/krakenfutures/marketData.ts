/*
 * Answers questions about the public market: a method loads the markets, asks the exchange and
 * hands the raw records to a parser. Candles and trades can also be collected over several pages,
 * which is decided before anything in the parameters is taken apart. The parser of trades serves
 * more than the public lists: the classes built on this one pass it own fills and the executions
 * found among an order's events, so a change to it also alters the filled amounts and averages of
 * orders.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings, Ticker, Trade } from '../../base/records.ts';
import { KrakenfuturesMarkets } from './markets.ts';

/**
 * Page size and single window use the same number, so a page is never planned longer than one
 * request may be.
 */
const MOST_CANDLES = 2000;

/**
 * An "ioc" counts as a market order but a "fok" as a limit order. The reading of orders builds on
 * this: it reports "ioc" as the time in force of whatever is "market" here, and tells "fok" apart
 * by the raw word.
 */
const orderTypes = { lmt: 'limit', mkt: 'market', post: 'limit', ioc: 'market', fok: 'limit' };

/** Books, tickers, candles and trades. */
export class KrakenfuturesMarketData extends KrakenfuturesMarkets {
  /**
   * The depth is the one the exchange answers with, for the limit takes no part in the request.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetOrderbook({ symbol: market.id, ...params });
    // The time stands beside the book in the answer, not within it.
    return this.parseOrderBook(response.orderBook, market.symbol, this.timeOf(response, 'serverTime'));
  }

  /**
   * The request names no symbols. They go to the parser together with the whole list.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTickers(this.safeRecords(await this.publicGetTickers(params), 'tickers'), symbols);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const own = this.marketOf(this.safeString(raw, 'symbol'), market);
    const open = this.safeString(raw, 'open24h');
    const last = this.safeString(raw, 'last');
    // It is counted in contracts, and an inverse one is worth so many dollars.
    const volume = this.safeString(raw, 'vol24h');
    // One volume feeds one side: the base volume of a linear market or the quote volume of an
    // inverse one, while the other stays undefined. The average is the middle of open and last:
    // 100 and 110 give 210 / 2 = 105.
    return this.safeTicker(
      {
        symbol: own.symbol,
        timestamp: this.timeOf(raw, 'lastTime'),
        high: this.safeString(raw, 'high24h'),
        low: this.safeString(raw, 'low24h'),
        open,
        last,
        average: Precise.stringDiv(Precise.stringAdd(open, last), '2'),
        bid: this.safeString(raw, 'bid'),
        bidVolume: this.safeString(raw, 'bidSize'),
        ask: this.safeString(raw, 'ask'),
        askVolume: this.safeString(raw, 'askSize'),
        baseVolume: own.linear ? volume : undefined,
        quoteVolume: own.inverse ? volume : undefined,
        markPrice: this.safeString(raw, 'markPrice'),
        indexPrice: this.safeString(raw, 'indexPrice'),
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The parameters go on whole, so that a price type among them still reaches the pages.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_CANDLES,
      );
    }
    // The price type is part of the path, so it is taken out here and does not go on into the
    // query.
    const { price = 'trade', ...rest } = params;
    // The bounds come in seconds, as the request needs them. The start is rounded up only when
    // this call stands alone, not when it is one page of a longer range.
    const { start, end, count, until, query } = this.candleWindow(timeframe, since, limit, rest, {
      defaultLimit: MOST_CANDLES,
      maxLimit: MOST_CANDLES,
      inSeconds: true,
      roundsStartUp: !this.isOneOfPages(params),
      cutsLongRange: true,
      endsInLastCandle: since !== undefined,
      stopsAtNow: true,
    });
    // Without since, limit and until, the computed window is dropped: no bounds are sent and the
    // answer is not cut. With a limit of 10 alone, both bounds go out and the window's count caps
    // the result.
    const isBounded = since !== undefined || limit !== undefined || until !== undefined;
    const response = await this.chartsGetPriceTypeSymbolInterval({
      symbol: market.id,
      price_type: price,
      interval: this.translate(this.timeframes, timeframe),
      ...(isBounded && { from: start, to: end }),
      ...query,
    });
    const candles = this.safeRecords(response, 'candles');
    return this.parseOHLCVs(candles, market, timeframe, since, isBounded ? count : undefined);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The place in the list gives each value its meaning, so the order must stay. The time is
    // taken as it comes, although the bounds of the request are in seconds.
    return [
      this.safeInteger(raw, 'time'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchTrades', symbol, since, limit, params);
    }
    const sources = ['historyGetMarketSymbolExecutions', 'publicGetHistory'] as const;
    const [method, rest] = this.handleMethodAndParams(params, 'fetchTrades', sources, {
      otherwise: 'publicGetHistory',
    });
    const [until, query] = this.handleParamInteger2(rest, 'until', 'till');
    // This source is told only where to end. Start and limit work afterwards, on the trades that
    // came, so few or none may be left of an early start.
    if (method === 'publicGetHistory') {
      const response = await this.publicGetHistory({ symbol: market.id, lastTime: until, ...query });
      return this.parseTrades(this.safeRecords(response, 'history'), market, since, limit);
    }
    // With a start, the count has to run forward from it: since 1000 with limit 100 means the
    // first 100 executions after that time. Without one, the order is left to the exchange.
    const sort = since === undefined ? undefined : 'asc';
    const request = { symbol: market.id, before: until, since, sort, count: limit, ...query };
    const elements = this.safeRecords(await this.historyGetMarketSymbolExecutions(request), 'elements');
    // Each execution lies two levels deep in its event. One that is missing becomes an empty
    // record, so that the parser can still read from it.
    const executions = elements.map(({ event }) =>
      this.safeDict(this.safeDict(event, 'Execution'), 'execution', {}),
    );
    return this.parseTrades(executions.toReversed(), market, since, limit);
  }

  /** Reads public trades in both forms, own fills, and the executions among an order's events. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // Only an execution among an order's events carries the order itself. Symbol, side, type and
    // order id are then read from there, not from the event around it.
    const order = this.safeDict2(raw, 'orderPriorExecution', 'orderPriorEdit');
    // Its presence marks a public execution: the side is then the taker's direction, the role is
    // taker, and the time is already an integer instead of a text.
    const takerOrder = this.safeDict(raw, 'takerOrder');
    const own = this.marketOf(this.safeString(order ?? raw, 'symbol'), market);
    const price = this.safeText(raw, 'price');
    const amount = this.safeStringN(raw, ['size', 'amount', 'quantity'], '0');
    const cost = this.worthOf(amount, price, own);
    const takerOrMaker = takerOrder ? 'taker' : this.parseRole(this.safeString(raw, 'fillType'));
    // The exchange tells no fee: it is estimated from the market's rate.
    const rate = takerOrMaker && this.safeString(own, takerOrMaker);
    // The fee needs role, rate and cost, and is left out if one is missing. A cost of 20000 at a
    // rate of 0.0005 gives 10, in the currency that the market settles in.
    return this.safeTrade(
      {
        id: this.safeStringN(raw, ['uid', 'fill_id', 'executionId']),
        order: order ? this.safeString(order, 'orderId') : this.safeString(raw, 'order_id'),
        timestamp: takerOrder ? this.safeInteger(raw, 'timestamp') : this.timeOf(raw, 'time', 'fillTime'),
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(order, 'type')),
        side: takerOrder
          ? this.safeStringLower(takerOrder, 'direction')
          : this.safeString(order ?? raw, 'side'),
        takerOrMaker,
        price,
        amount,
        cost,
        fee: rate && cost && { cost: Precise.stringMul(cost, rate), currency: own.settle, rate },
        info: raw,
      },
      own,
    );
  }

  /** Some fills have neither: those of a liquidation, for instance. "takerAfterEdit" is a taker. */
  protected parseRole(fillType: Str): Str {
    // A fill without a type matches neither word and gets no role, and so no estimated fee.
    return ['taker', 'maker'].find((role) => fillType?.startsWith(role));
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }
}
