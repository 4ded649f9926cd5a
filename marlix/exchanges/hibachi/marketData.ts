/*
 * Fetches the exchange's clock, markets, prices, books, trades, candles, open interest and funding
 * rates, and turns the raw answers into the common records. Calls about one market first load the
 * markets, then send the market's own id and give the answer to a parser along with the market.
 * The market keeps its raw record as info, from which order signing later reads the decimals. The
 * trade parser also serves the account's own trades, which another class fetches.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  Str,
  Ticker,
  Trade,
} from '../../base/records.ts';
import { HibachiCore } from './core.ts';
import { COIN } from './tables.ts';

/** Markets and what is public of them. */
export class HibachiMarketData extends HibachiCore {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetExchangeUtcTimestamp(params), 'timestampMs');
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetMarketExchangeInfo(params);
    // The answer has one fee setting for the whole exchange, so the same two rates are laid over
    // each market. Order signing prefers them to its default rates.
    const fees = {
      maker: this.safeNumber(response.feeConfig, 'tradeMakerFeeRate'),
      taker: this.safeNumber(response.feeConfig, 'tradeTakerFeeRate'),
    };
    return this.parseMarkets(response.futureContracts, (raw) => ({ ...this.parseMarket(raw), ...fees }));
  }

  override parseMarket(raw: Dict): Market {
    const settleId = this.safeString(raw, 'settlementSymbol');
    // This first granularity matters only when the record has no tick size.
    const granularity = this.safeString(raw.orderbookGranularities, 0);
    // Quote and settlement are the same symbol, and one contract is one unit of the base. The
    // "live" flag decides whether a market is active, and the status is used only when that flag
    // is absent. Without a tick size, the price step is the first granularity divided by 10000, so
    // "100" gives 0.01.
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      numericId: this.safeInteger(raw, 'id'),
      baseId: this.safeString(raw, 'underlyingSymbol'),
      quoteId: settleId,
      settleId,
      contractSize: 1,
      active: this.safeBool(raw, 'live', this.safeString(raw, 'status') === 'LIVE'),
      precision: {
        amount: this.safeTickSize(raw, 'underlyingDecimals'),
        price: this.safeNumber(raw, 'tickSize') ?? this.parseNumber(Precise.stringDiv(granularity, '10000')),
      },
      limits: { cost: { min: this.safeNumber(raw, 'minNotional') } },
      created: this.safeTimestamp(raw, 'marketCreationTimestamp'),
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    // Prices and daily figures come from two endpoints, asked at once with the same parameters; if
    // one fails, there is no ticker.
    const [prices, stats] = await Promise.all([
      this.publicGetMarketDataPrices(request),
      this.publicGetMarketDataStats(request),
    ]);
    return this.parseTicker({ prices, stats }, market);
  }

  /**
   * Expects the pair built by fetchTicker, with each answer under its own key, and not a single
   * raw answer.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      bid: this.safeString(raw.prices, 'bidPrice'),
      ask: this.safeString(raw.prices, 'askPrice'),
      last: this.safeString(raw.prices, 'tradePrice'),
      high: this.safeString(raw.stats, 'high24h'),
      low: this.safeString(raw.stats, 'low24h'),
      quoteVolume: this.safeString(raw.stats, 'volume24h'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketDataOrderbook({ symbol: market.id, ...params });
    const sides = {
      bids: this.safeList(response.bid, 'levels'),
      asks: this.safeList(response.ask, 'levels'),
    };
    // The time of the book is the local clock on receipt, as none is read from the answer. The
    // last two names tell the parser where each level keeps its price and size.
    return this.parseOrderBook(
      sides,
      market.symbol,
      this.milliseconds(),
      'bids',
      'asks',
      'price',
      'quantity',
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketDataTrades({ symbol: market.id, ...params });
    // The start and the limit are not part of the request; they are applied to the answer here.
    return this.parseTrades(response.trades, market, since, limit);
  }

  /** Only own trades have an id. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // Own trades can be fetched without a symbol, so the passed market may be missing and the
    // record's own symbol is looked up first.
    const own = this.safeNamedMarket(this.safeString(raw, 'symbol'), market);
    const id = this.safeText(raw, 'id');
    // Without an id the trade is public and its side is the taker's. Lower case is needed for the
    // comparison with "buy" below.
    const side = this.safeStringLower(raw, id === undefined ? 'takerSide' : 'side');
    // An own trade carries the order ids of both sides, and its side tells which one is the
    // account's: a buy takes bidOrderId, a sell askOrderId.
    const details =
      id === undefined
        ? { takerOrMaker: 'taker' }
        : {
            order: this.safeString(raw, side === 'buy' ? 'bidOrderId' : 'askOrderId'),
            type: this.safeStringLower(raw, 'orderType'),
            fee: { cost: this.safeString(raw, 'fee'), currency: COIN },
          };
    const trade = {
      id,
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      symbol: own.symbol,
      side,
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'quantity'),
      ...details,
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /** The volume of a candle is in the quote currency. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The end is taken out of the parameters and sent under the exchange's name for it. Both ends
    // of the range stay in milliseconds here, unlike the funding history, which is asked for in
    // seconds.
    const [toMs, query] = this.handleOptionAndParams(params, 'fetchOHLCV', 'until');
    const request = {
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      fromMs: since,
      toMs,
    };
    const response = await this.publicGetMarketDataKlines({ ...request, ...query });
    // A part of a history is chosen by its range alone.
    const most = this.isPartOfHistory(params) ? undefined : limit;
    return this.parseOHLCVs(response.klines, market, timeframe, since, most);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // Readers take these values by position: time, open, high, low, close, volume. The order must
    // not change.
    return [
      this.safeTimestamp(raw, 'timestamp'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volumeNotional'),
    ];
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketDataOpenInterest({ symbol: market.id, ...params });
    const openInterestAmount = this.safeString(response, 'totalQuantity');
    return this.safeOpenInterest(
      { info: response, openInterestAmount, timestamp: this.milliseconds() },
      market,
    );
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}): Promise<FundingRate> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketDataPrices({ symbol: market.id, ...params });
    // The empty default lets an answer without an estimate give an undefined rate instead of an
    // exception.
    const estimate = this.safeDict(response, 'fundingRateEstimation', {});
    // The rate is the estimate for the next funding, not one already paid. The interest rate and
    // the interval are constants here and are not read from the answer.
    return this.withDatetimes({
      info: estimate,
      symbol: market.symbol,
      timestamp: this.milliseconds(),
      interestRate: 0,
      fundingRate: this.safeNumber(estimate, 'estimatedFundingRate'),
      fundingTimestamp: this.safeTimestamp(estimate, 'nextFundingTimestamp'),
      interval: '8h',
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // The exchange takes seconds, so 1700000000999 is sent as 1700000000. Rounding down keeps the
    // request from starting after the time asked for. An undefined start stays undefined.
    const terms = { symbol: market.id, startTime: since && Math.floor(since / 1000), limit };
    // The factor 0.001 turns the end from milliseconds into seconds.
    const [request, query] = this.handleUntilOption('endTime', terms, params, 0.001);
    const response = await this.publicGetMarketDataFundingRates({ ...request, ...query });
    // The start is passed again in milliseconds, because the rounded request can return entries
    // from up to a second too early.
    return this.parseFundingRateHistories(response.data, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    // The symbol is taken from the market alone, so the caller has to pass it.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeTimestamp(raw, 'fundingTimestamp'),
    });
  }
}
