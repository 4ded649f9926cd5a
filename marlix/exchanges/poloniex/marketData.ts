/*
 * Fetches and parses public market data for spot markets and contracts. Each fetch method loads
 * the markets first, because the kind of market decides which endpoint is called. Contract answers
 * wrap their content in `data`, while spot answers are used directly. The parsers for tickers and
 * trades serve both families by trying the field names of each, and candles are told apart by the
 * length of the row.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import { PoloniexMarkets } from './markets.ts';

/**
 * Kept in ascending order, as the search for the next depth up relies on it.
 */
const contractBookDepths = [5, 10, 20, 100, 150];
const spotOnlyTimeframes = new Set(['10m', '1M']);

/** Tickers, order books, trades and candles. Each field has one name on spot markets and another on contracts. */
export class PoloniexMarketData extends PoloniexMarkets {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetTimestamp(params), 'serverTime');
  }

  override async fetchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Only the spot family is asked for a single ticker here; contracts are left to the inherited
    // method.
    if (market.contract) return super.fetchTicker(symbol, params);
    const response = await this.publicGetMarketsSymbolTicker24h({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true);
    const market = this.getMarketFromSymbols(wanted);
    const [type, query] = this.handleMarketTypeAndParams('fetchTickers', market, params);
    if (!this.isContractType(type))
      return this.parseTickers(await this.publicGetMarketsTicker24h(query), wanted);
    // The contract endpoint is given a symbol only when exactly one is wanted. For several, or for
    // none named, it is asked without one, and `wanted` goes to the parser to choose from the
    // answer.
    const request = { symbol: wanted?.length === 1 ? market?.id : undefined };
    const response = await this.swapPublicGetV3MarketTickers({ ...request, ...query });
    return this.parseTickers(response.data, wanted);
  }

  /** A ticker belongs to the market that it names, whichever was asked for. */
  override parseTicker(raw: Dict, market?: Market) {
    const id = this.safeString2(raw, 'symbol', 's');
    const own = this.safeNamedMarket(id, market);
    // In each pair of names the first is the spot field and the second the contract field. The
    // daily change arrives as a fraction, so 0.05 becomes a `percentage` of 5.
    const ticker = {
      id,
      symbol: own.symbol,
      timestamp: this.safeInteger2(raw, 'ts', 'cT'),
      high: this.safeString2(raw, 'high', 'h'),
      low: this.safeString2(raw, 'low', 'l'),
      bid: this.safeString2(raw, 'bid', 'bPx'),
      bidVolume: this.safeString2(raw, 'bidQuantity', 'bSz'),
      ask: this.safeString2(raw, 'ask', 'aPx'),
      askVolume: this.safeString2(raw, 'askQuantity', 'aSz'),
      open: this.safeString2(raw, 'open', 'o'),
      close: this.safeString2(raw, 'close', 'c'),
      percentage: Precise.stringMul(this.safeString2(raw, 'dailyChange', 'dc'), '100'),
      baseVolume: this.safeString2(raw, 'quantity', 'qty'),
      quoteVolume: this.safeString2(raw, 'amount', 'amt'),
      markPrice: this.safeString2(raw, 'markPrice', 'mPx'),
      indexPrice: this.safeString(raw, 'iPx'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.contract) {
      // A depth that is not offered is raised to the next one that is: 30 becomes 100. The caller
      // may therefore get more levels than asked for. Without a limit the field stays undefined.
      const request = {
        symbol: market.id,
        limit: limit && this.findNearestCeiling(contractBookDepths, limit),
      };
      const { data } = await this.swapPublicGetV3MarketOrderBook({ ...request, ...params });
      return this.parseOrderBook(data, market.symbol, this.safeInteger(data, 'ts'));
    }
    const response = await this.publicGetMarketsSymbolOrderBook({ symbol: market.id, limit, ...params });
    // Spot sides have to be paired before parsing: 10, 1, 9, 2 becomes [10, 1] and [9, 2]. A
    // missing side becomes an empty one. Contract books go to the parser as they come.
    const book = {
      bids: inPairs(this.safeList(response, 'bids', [])),
      asks: inPairs(this.safeList(response, 'asks', [])),
    };
    return this.parseOrderBook(book, market.symbol, this.safeInteger(response, 'time'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Both families take the same request, so only the endpoint and the place of the list in the
    // answer differ.
    const request = { symbol: market.id, limit, ...params };
    const trades = market.contract
      ? (await this.swapPublicGetV3MarketTrades(request)).data
      : await this.publicGetMarketsSymbolTrades(request);
    return this.parseTrades(trades, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '_');
    // Stays undefined for trades that name no fee, and then no fee object is built at all, rather
    // than one without a cost.
    const fee = this.safeString2(raw, 'feeAmount', 'feeAmt');
    return this.safeTrade(
      {
        id: this.safeStringN(raw, ['id', 'tradeID', 'trdId']),
        order: this.safeString2(raw, 'orderId', 'ordId'),
        timestamp: this.safeIntegerN(raw, ['ts', 'createTime', 'cT', 'cTime']),
        symbol: own.symbol,
        type: this.safeStringLower2(raw, 'ordType', 'type'),
        side: this.safeStringLower2(raw, 'side', 'takerSide'),
        takerOrMaker: this.safeStringLower2(raw, 'matchRole', 'role'),
        price: this.safeString2(raw, 'price', 'px'),
        amount: this.safeString2(raw, 'quantity', 'qty'),
        cost: this.safeString2(raw, 'amount', 'amt'),
        fee: fee && {
          cost: fee,
          currency: this.safeCurrencyCode(this.safeString2(raw, 'feeCurrency', 'feeCcy')),
        },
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
    // Refused here, since contracts have no candles of ten minutes or one month. The check stands
    // before the paging, so it covers paged requests too.
    if (market.contract && spotOnlyTimeframes.has(timeframe)) {
      throw new NotSupported(`${this.id} ${timeframe} ${market.type} fetchOHLCV is not supported`);
    }
    if (this.wantsPages('fetchOHLCV', params)) {
      // Pages hold 500 candles, the same number that `listRules` gives as the most for one
      // request.
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params, 500);
    }
    // `historyRequest` also returns the caller's remaining parameters. Being spread last, they can
    // replace `symbol` or `interval`.
    const request = {
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      ...this.historyRequest(market.contract, since, limit, params),
    };
    const candles = market.contract
      ? (await this.swapPublicGetV3MarketCandles(request)).data
      : await this.publicGetMarketsSymbolCandles(request);
    return this.parseOHLCVs(candles, market, timeframe, since, limit);
  }

  /** The range of a history in the words of its family, with the parameters that are left. */
  protected historyRequest(isContract: boolean, since: Int, limit: Int, params: Dict): Dict {
    // With `since` 1000 and `until` 2000, contracts get `sTime` 1000 and `eTime` 2000, and spot
    // markets get `startTime` and `endTime` with the same values.
    const start = { [isContract ? 'sTime' : 'startTime']: since, limit };
    const [range, query] = this.handleUntilOption(isContract ? 'eTime' : 'endTime', start, params);
    return { ...range, ...query };
  }

  /** The rows of contracts have nine fields. */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    // Rows begin with low, high, open and close, so the indices are reordered into open, high, low
    // and close, followed by the volume from index 5. The time is at index 7 in a row of nine
    // fields and at index 12 otherwise. A change in the length of contract rows would make this
    // read the wrong field as the time.
    const at = (index: number) => this.safeNumber(row, index);
    return [this.safeInteger(row, row.length === 9 ? 7 : 12), at(2), at(1), at(0), at(3), at(5)];
  }
}

/** A side of a spot book is one flat list: price, amount, price, amount. */
const inPairs = (values: unknown[]) =>
  values.flatMap((price, index) => (index % 2 === 0 ? [[price, values[index + 1]]] : []));
