/*
 * Fetches currencies, instruments, prices, trades, candles and funding rates, and shapes them into
 * the library's common records. A typical call loads the markets, finds the instrument id, posts a
 * request and hands the result to a parser. Histories build their request with `historyRequest`;
 * candles and funding rates first work out a window, because the end of the range decides which
 * records come back. `parseTrade` serves private fills as well as public trades, so a change to it
 * affects both.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  Str,
  Ticker,
  Trade,
} from '../../base/records.ts';
import { GrvtSession } from './session.ts';

/**
 * The order must stay ascending, since the first depth that is large enough gets picked.
 */
const depths = [10, 50, 100, 500];
/** A window ends with the limit, for the exchange gives the newest records in it. */
const windowTerms = { defaultLimit: 500, cutsLongRange: true, endsInLastCandle: true };
/**
 * A `priceType` outside these three finds no entry here, so it names no candle type.
 */
const candleTypes = { last: 'TRADE', mark: 'MARK', index: 'INDEX' };

/** Currencies, markets and what is public of them. */
export class GrvtMarketData extends GrvtSession {
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.publicMarketPostFullV1Currency({ '': '' });
    return this.parseCurrencies(response.result);
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      numericId: this.safeInteger(raw, 'id'),
      precision: this.safeTickSize(raw, 'balance_decimals'),
      type: 'crypto',
      limits: { amount: { min: undefined, max: undefined } },
      info: raw,
    });
  }

  /**
   * Signing in runs beside the market request when an API key or private key is set. If either
   * fails the whole call fails, so a refused login also stops the markets from loading.
   */
  override async fetchMarkets(params: Dict = {}) {
    const [response] = await Promise.all([
      this.publicMarketPostFullV1AllInstruments(params),
      this.apiKey || this.privateKey ? this.signIn() : undefined,
    ]);
    // An instrument of another kind has the symbol of the perpetual.
    return this.withoutSpotLookalikes(this.parseMarkets(response.result), (market) => market.swap);
  }

  /**
   * Contracts settle in the quote currency and have size 1, so amounts are in units of the base.
   * The smallest order size doubles as the step between amounts.
   */
  override parseMarket(raw: Dict): Market {
    const quoteId = this.safeString(raw, 'quote');
    const market = this.buildMarket({
      id: this.safeString(raw, 'instrument'),
      baseId: this.safeString(raw, 'base'),
      quoteId,
      settleId: quoteId,
      contractSize: 1,
      precision: {
        amount: this.safeNumber(raw, 'min_size'),
        price: this.safeNumber(raw, 'tick_size'),
        base: this.safeTickSize(raw, 'base_decimals'),
        quote: this.safeTickSize(raw, 'quote_decimals'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'min_size'), max: this.safeNumber(raw, 'max_position_size') },
        cost: { min: this.safeNumber(raw, 'min_notional') },
      },
      created: this.timeOf(raw, 'create_time'),
      info: raw,
    });
    if (this.safeString(raw, 'kind') === 'PERPETUAL') return market;
    // Any other kind of instrument loses its swap and contract marks here. `fetchMarkets` relies
    // on this, as it tells the perpetual from instruments with the same symbol by `swap`.
    return {
      ...market,
      type: undefined!,
      swap: false,
      contract: false,
      linear: undefined,
      inverse: undefined,
    };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicMarketPostFullV1Ticker({ instrument: market.id, ...params });
    return this.parseTicker(this.recordOf(response.result), market);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The exchange splits the day's volume by side, so each total is a sum, once in base and once
    // in quote units: 1.5 bought and 2.5 sold give 4. Adding strings avoids the rounding errors of
    // floating point.
    const [baseVolume, quoteVolume] = ['b', 'q'].map((unit) =>
      Precise.stringAdd(
        this.safeString(raw, `buy_volume_24h_${unit}`),
        this.safeString(raw, `sell_volume_24h_${unit}`, '0'),
      ),
    );
    return this.safeTicker({
      symbol: this.safeSymbol(this.safeString(raw, 'instrument'), market),
      open: this.safeString(raw, 'open_price'),
      high: this.safeString(raw, 'high_price'),
      low: this.safeString(raw, 'low_price'),
      last: this.safeString(raw, 'last_price'),
      bid: this.safeString(raw, 'best_bid_price'),
      bidVolume: this.safeString(raw, 'best_bid_size'),
      ask: this.safeString(raw, 'best_ask_price'),
      askVolume: this.safeString(raw, 'best_ask_size'),
      baseVolume,
      quoteVolume,
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    });
  }

  override async fetchOrderBook(symbol: string, limit: Int = 100, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The limit is rounded up to the next depth: 30 asks for 50, and 100 asks for 100. Above 500
    // nothing is found and the depth is undefined.
    const request = { instrument: market.id, depth: depths.find((depth) => depth >= limit) };
    const { result } = await this.publicMarketPostFullV1Book({ ...request, ...params });
    const own = this.safeSymbol(this.safeString(result, 'instrument'), market);
    return this.parseOrderBook(
      result,
      own,
      this.timeOf(result, 'event_time'),
      'bids',
      'asks',
      'price',
      'size',
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Both `since` and `limit` go into the request and are given to the parser again afterwards.
    const request = this.historyRequest({ instrument: market.id }, since, limit, params);
    const response = await this.publicMarketPostFullV1TradeHistory(request);
    return this.parseTrades(response.result, market, since, limit);
  }

  /** A public trade is told from the side of its taker, an own fill from ours. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'instrument'), market);
    // Public trades carry this field and own fills do not, so whether it is defined decides how
    // side and role are read below.
    const isTakerBuyer = this.safeBool(raw, 'is_taker_buyer');
    const fee = this.safeText(raw, 'fee');
    // The fallback to `is_buyer` happens when `is_taker_buyer` is absent, not when it is false: a
    // false value has to give "sell". A public trade is always marked "taker", because its side is
    // the taker's. A fee of "0" is non-empty text and is still reported, in the quote currency.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.timeOf(raw, 'event_time'),
        symbol: own.symbol,
        side: (isTakerBuyer ?? this.safeBool(raw, 'is_buyer')) ? 'buy' : 'sell',
        takerOrMaker: isTakerBuyer !== undefined || this.safeBool(raw, 'is_taker') ? 'taker' : 'maker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        fee: fee && { cost: fee, currency: own.quote, rate: this.safeString(raw, 'fee_rate') },
        info: raw,
      },
      own,
    );
  }

  /** The parameter `priceType` is "last", "mark" or "index". */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paging comes before the window is worked out, since each page has its own start.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const [priceType, rest] = this.handleParamString(params, 'priceType', 'last');
    // With a `since`, the window's computed end is sent, so the newest records within it are the
    // ones that follow the start. Without it, just the caller's own `until` applies, if there is
    // one.
    const { end, until, query } = this.candleWindow(timeframe, since, limit, rest, windowTerms);
    const filter = {
      instrument: market.id,
      interval: this.translate(this.timeframes, timeframe),
      type: this.safeString(candleTypes, priceType),
    };
    // Without an end the newest candles would come.
    const range = { ...query, until: since === undefined ? until : end };
    const response = await this.publicMarketPostFullV1Kline(this.historyRequest(filter, since, limit, range));
    return this.parseOHLCVs(response.result, market, timeframe, since, limit);
  }

  /**
   * The opening time is converted to milliseconds, and the volume is the one in base units.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.timeOf(raw, 'open_time'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume_b'),
    ];
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const operation = 'fetchFundingRateHistory';
    const market = await this.requiredMarket(operation, symbol);
    // The market's own funding interval acts as the candle length: 4 hours gives "4h", and a
    // market that names none counts as "8h". Paging and the window below both step by it, so a
    // wrong interval would misplace their ends.
    const interval = `${this.safeInteger(market.info, 'funding_interval_hours', 8)}h`;
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallDeterministic(operation, symbol, since, limit, interval, params);
    }
    // The choice of an end follows the same rule as for candles: the computed one when `since` is
    // given, otherwise the caller's.
    const { end, until, query } = this.candleWindow(interval, since, limit, params, windowTerms);
    const range = { ...query, until: since === undefined ? until : end };
    const request = this.historyRequest({ instrument: market.id }, since, limit, range);
    const response = await this.publicMarketPostFullV1Funding(request);
    return this.parseFundingRateHistories(response.result, market);
  }

  /** Here alone a rate is told in percent. */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    // Dividing by 100 turns the percentage into a plain fraction: "0.01" becomes 0.0001.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument'), market),
      fundingRate: this.parseNumber(Precise.stringDiv(this.safeString(raw, 'funding_rate'), '100')),
      timestamp: this.timeOf(raw, 'funding_time'),
    });
  }
}
