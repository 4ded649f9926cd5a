/*
 * Reads the public market data: server time, status, order books, trades, candles, tickers and
 * last prices. Calls for one market resolve its symbol to the exchange's id after loading the
 * markets, and hand the market on to the parser. Calls for many fetch the whole list and narrow it
 * to the wanted symbols while parsing. `parseTrade` goes beyond public data, as it also
 * understands the account's own trades.
 */
import type {
  Dict,
  ExchangeStatus,
  Int,
  LastPrice,
  Market,
  OHLCV,
  Strings,
  Ticker,
  Trade,
} from '../../base/records.ts';
import { tickerTerms } from '../../protocols/toobit/records.ts';
import { HashkeyMarkets } from './markets.ts';

/** Time, books, trades, candles and tickers. */
export class HashkeyMarketData extends HashkeyMarkets {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetApiV1Time(params), 'serverTime');
  }

  /**
   * The status is fixed because a failed ping throws before this record is built.
   */
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicGetApiV1Ping(params);
    return { status: 'ok', updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetQuoteV1Depth({ symbol: market.id, limit, ...params });
    // The bids are under "b", the asks under "a" and the time of the book under "t".
    return this.parseOrderBook(response, market.symbol, this.safeInteger(response, 't'), 'b', 'a');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetQuoteV1Trades({ symbol: market.id, limit, ...params });
    // The request carries no start, so `since` takes effect only here, on the trades that came
    // back.
    return this.parseTrades(response, market, since, limit);
  }

  /** Reads public trades, and own ones of spot and swap markets. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Only public trades have this flag, and its presence, not its value, tells them from own
    // trades.
    const isBuyerMaker = this.safeBool(raw, 'ibm');
    const isPublic = isBuyerMaker !== undefined;
    // The side is that of the taker. When the buyer was the maker the taker sold, so a true `ibm`
    // gives "sell".
    const isBuy = isPublic ? !isBuyerMaker : this.safeBool(raw, 'isBuyer');
    // Used only where no flag tells the side. A combined value such as "BUY_OPEN" is cut to "buy".
    const namedSide = this.safeStringLower(raw, 'side')?.split('_')[0];
    // The exchange has both spellings.
    const isMaker = isPublic ? false : this.safeBool2(raw, 'isMaker', 'isMarker');
    // Some records hold the fee as an object, others spread it over two commission fields, which
    // are put into the same shape here.
    const fee = this.safeDict(raw, 'fee', { fee: raw.commission, feeCoinId: raw.commissionAsset });
    // Kept as text, so that a fee of "0" is truthy and still reported; a missing one leaves the
    // trade without a fee.
    const feeCost = this.safeText(fee, 'fee');
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'tradeId'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger2(raw, 't', 'time'),
        symbol: own.symbol,
        side: isBuy === undefined ? namedSide : isBuy ? 'buy' : 'sell',
        takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
        price: this.safeString2(raw, 'p', 'price'),
        amount: this.safeStringN(raw, ['q', 'qty', 'quantity']),
        fee: feeCost && { cost: feeCost, currency: this.safeCurrencyCode(this.safeString(fee, 'feeCoinId')) },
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
    // A paginated call is split into requests of 1000 candles, the most that `listRules` allows
    // for one.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        1000,
      );
    }
    const market = this.market(symbol);
    const [range, query] = this.historyRange('fetchOHLCV', since, limit, params);
    const request = { symbol: market.id, interval: this.translate(this.timeframes, timeframe), ...range };
    // Times and limit come from `range`, and the parameters without `until` follow, so a caller's
    // raw fields win.
    const response = await this.publicGetQuoteV1Klines({ ...request, ...query });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetQuoteV1Ticker24hr({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The request names no symbols; the filter works on the full answer.
    return this.parseTickers(await this.publicGetQuoteV1Ticker24hr(params), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const best = { bid: this.safeString(raw, 'b'), ask: this.safeString(raw, 'a') };
    // The best bid and ask are spread last, so they replace whatever the shared ticker terms hold
    // under those names.
    return this.safeTicker({ ...tickerTerms(this, raw, own), ...best }, own);
  }

  override async fetchLastPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseLastPrices(await this.publicGetQuoteV1TickerPrice(params), symbols);
  }

  /**
   * These records give a price alone, so time and side are set to undefined and not guessed.
   */
  override parseLastPrice(raw: Dict, market?: Market): LastPrice {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 's'), market),
      timestamp: undefined,
      price: this.safeNumber(raw, 'p'),
      side: undefined,
      info: raw,
    });
  }
}
