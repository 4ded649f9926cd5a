/*
 * Asks the exchange's public V5 endpoints for prices, candles, funding rates, trades and book
 * depth, and turns the answers into unified records. A fetch method loads the markets, resolves
 * the symbol to a market and a category, builds the request and hands the raw list to a parser.
 * The parsers of tickers and trades can also work without a known market, and then tell spot from
 * contracts by the fields of the record. Tickers and current funding rates come from the same
 * endpoint, so both depend on its record format.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  Str,
  Strings,
  Ticker,
  Tickers,
  Trade,
} from '../../base/records.ts';
import { BybitBalance } from './balance.ts';

/**
 * Applied in fetchTrades after the caller's params are merged: a limit of 100 goes out as 60 on
 * spot and stays 100 on contracts.
 */
const MOST_SPOT_TRADES = 60;

/**
 * UNKNOWN is listed with an undefined value on purpose: takerOrMakerOf reads an indicator that is
 * absent here as "taker", so removing the entry would turn unknown liquidity into taker trades.
 */
const liquidity: { [indicator: string]: Str } = {
  UNKNOWN: undefined,
  MAKER: 'maker',
  AddedLiquidity: 'maker',
};

/** Tickers, candles, funding rates, trades and order books. */
export class BybitMarketData extends BybitBalance {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    const [market, request] = await this.requestForSymbol('fetchTicker', symbol, params);
    const response = await this.publicGetV5MarketTickers(request);
    return this.parseTicker(this.safeList(response.result, 'list', [])[0], market);
  }

  /** Loads the markets and names one of them, with its category, in the request. */
  protected async requestForSymbol(operation: string, symbol: Str, params: Dict): Promise<[Market, Dict]> {
    // The market has to be resolved first, because its type helps to decide the category. What
    // getBybitType leaves of the params is spread last, so an entry there replaces a derived one
    // of the same name.
    const market = await this.requiredMarket(operation, symbol);
    const [category, query] = this.getBybitType(operation, market, params);
    return [market, { symbol: market.id, category, ...query }];
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // `code` and `currency` are names of this library for the base coin and must not reach the
    // exchange, whereas `baseCoin` is a request parameter and stays in `others`.
    const { code, currency, ...others } = params;
    const [type] = this.handleMarketTypeAndParams('fetchTickers', undefined, others);
    // A name with a slash is a unified symbol and is looked up directly. Another one is taken as
    // an exchange id, which may stand for both a spot market and a contract, so the type settles
    // which is meant.
    const markets = symbols?.map((symbol) =>
      symbol.includes('/') ? this.market(symbol) : this.safeMarket(symbol, undefined, undefined, type),
    );
    // Without symbols, or with an empty list, `first` is undefined, neither check below can throw,
    // and the category comes from the params and defaults.
    const [first] = markets ?? [];
    if (markets?.some((market) => market.type !== first!.type)) {
      throw new BadRequest(`${this.id} fetchTickers can only accept a list of symbols of the same type`);
    }
    // An explicit coin wins over the symbols: ETH options alone give "ETH", but together with
    // `code: 'BTC'` they fail the next check. "BTC" is the last resort, used when nothing names a
    // coin.
    const baseCoin = code ?? currency ?? others.baseCoin ?? (first?.option ? first.base : 'BTC');
    if (first?.option && markets!.some(({ base }) => base !== baseCoin)) {
      throw new BadRequest(
        `${this.id} fetchTickers the base currency must be the same for all symbols, this endpoint only supports one base currency at a time. Read more about it here: https://bybit-exchange.github.io/docs/v5/market/tickers`,
      );
    }
    // One request covers one category, which is why mixed types were refused above; after that
    // check the last market has the same type as the others.
    const [category, query] = this.getBybitType('fetchTickers', markets?.at(-1), others);
    const request = { category, ...(category === 'option' && { baseCoin }), ...query };
    const response = await this.publicGetV5MarketTickers(request);
    // Taken from the resolved markets and not from `symbols`, since the caller may have passed
    // exchange ids.
    const wanted = markets?.map((market) => market.symbol);
    return this.parseTickers(this.safeList(response.result, 'list'), wanted);
  }

  /**
   * The ticker records already carry the best bid and ask with their sizes, so no other endpoint
   * is needed.
   */
  override fetchBidsAsks(symbols?: Strings, params: Dict = {}): Promise<Tickers> {
    return this.fetchTickers(symbols, params);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // An id such as BTCUSDT can name a spot market and a contract alike. A record with
    // `openInterestValue` is looked up among contracts, one without it on spot.
    const marketType = this.safeString(raw, 'openInterestValue') === undefined ? 'spot' : 'contract';
    const ofTicker = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, marketType);
    // Inverse contracts are counted in the quote currency.
    const volume = this.safeString(raw, 'volume24h');
    // Volume and turnover trade places for inverse contracts: a volume of 50000 and a turnover of
    // 1.25 become a quoteVolume of 50000 and a baseVolume of 1.25.
    const turnover = this.safeString(raw, 'turnover24h');
    // The numbers stay strings here, and Precise multiplies them without floating-point error. The
    // exchange gives the change as a fraction: "0.0068" becomes 0.68 percent.
    const ticker = {
      symbol: ofTicker.symbol,
      timestamp: this.safeInteger(raw, 'time'),
      high: this.safeString(raw, 'highPrice24h'),
      low: this.safeString(raw, 'lowPrice24h'),
      // Streamed tickers of options have names of their own.
      bid: this.safeString2(raw, 'bid1Price', 'bidPrice'),
      bidVolume: this.safeString2(raw, 'bidSize', 'bid1Size'),
      ask: this.safeString2(raw, 'ask1Price', 'askPrice'),
      askVolume: this.safeString2(raw, 'askSize', 'ask1Size'),
      open: this.safeString(raw, 'prevPrice24h'),
      last: this.safeString(raw, 'lastPrice'),
      percentage: Precise.stringMul(this.safeString(raw, 'price24hPcnt'), '100'),
      baseVolume: ofTicker.inverse ? turnover : volume,
      quoteVolume: ofTicker.inverse ? volume : turnover,
      markPrice: this.safeString(raw, 'markPrice'),
      indexPrice: this.safeString(raw, 'indexPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, ofTicker);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchOHLCV', symbol, 'symbol');
    await this.loadMarkets();
    // A paged call is cut into requests of up to 1000 candles. It has to branch off before the
    // window is computed, because `isOneOfPages` below treats a single page differently from a
    // plain call.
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
    // Options carry the linear and inverse flags too, so without this check one would pass as a
    // contract in the category below.
    if (market.option) {
      throw new NotSupported(`${this.id} fetchOHLCV() is not supported for option markets`);
    }
    const { end, until, query } = this.candleWindow(timeframe, since, limit, params, {
      defaultLimit: 200,
      endsInLastCandle: this.valueIsDefined(since),
      // Of a longer one the newest candles would come.
      cutsLongRange: true,
    });
    // For contracts `price` picks the endpoint and is not a request parameter, so it is taken out.
    // Spot has one kind of candles; there the params go out unchanged.
    const { price, ...ofContract } = query;
    const request = {
      symbol: market.id,
      category: market.spot ? 'spot' : market.linear ? 'linear' : 'inverse',
      start: since,
      limit: limit ?? 200,
      // Nothing tells which candles come of a start alone, where there are more than fit.
      end: this.isOneOfPages(params) ? end : until && end,
      interval: this.translate(this.timeframes, timeframe),
      ...(market.spot ? query : ofContract),
    };
    const response = await this.askCandles(market.spot ? undefined : price, request);
    return this.parseOHLCVs(this.safeList(response.result, 'list', []), market, timeframe, since, limit);
  }

  /**
   * A value other than these three, undefined included, gives the candles of traded prices; an
   * unknown name raises no error.
   */
  private askCandles(price: Str, request: Dict): Promise<Dict> {
    if (price === 'mark') return this.publicGetV5MarketMarkPriceKline(request);
    if (price === 'index') return this.publicGetV5MarketIndexPriceKline(request);
    if (price === 'premiumIndex') return this.publicGetV5MarketPremiumIndexPriceKline(request);
    return this.publicGetV5MarketKline(request);
  }

  /** Inverse contracts are counted in the quote currency; their volume in the base currency comes last. */
  override parseOHLCV(raw: any, market?: Market): OHLCV {
    // Without a market the row counts as not inverse, and the volume is read from column 5.
    return [
      this.safeInteger(raw, 0),
      this.safeNumber(raw, 1),
      this.safeNumber(raw, 2),
      this.safeNumber(raw, 3),
      this.safeNumber(raw, 4),
      this.safeNumber(raw, market?.inverse ? 6 : 5),
    ];
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const market = this.getMarketFromSymbols(wanted);
    const [type, others] = this.handleMarketTypeAndParams('fetchFundingRates', market, params);
    if (type !== 'swap') {
      throw new NotSupported(`${this.id} fetchFundingRates() does not support ${type} markets`);
    }
    // Linear is assumed when neither the market nor the params name a kind, so inverse rates have
    // to be asked for.
    const [category, query] = this.handleSubTypeAndParams('fetchFundingRates', market, others, 'linear');
    // The endpoint takes one symbol or none. For two or more the whole category is fetched, and
    // `wanted` tells the parser which of the rates were asked for.
    const symbol = wanted?.length === 1 ? market!.id : undefined;
    const response = await this.publicGetV5MarketTickers({ symbol, category, ...query });
    // The time stands once on the response, not on its tickers. Each ticker is copied with it
    // added, so that parseFundingRate, which sees one record at a time, can read it.
    const timestamp = this.safeInteger(response, 'time');
    const tickers = this.safeList(response.result, 'list', []).map((raw) => ({ ...raw, timestamp }));
    return this.parseFundingRates(tickers, wanted);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // Takes out the timestamp that fetchFundingRates added, so that `info` holds the exchange's
    // own fields.
    const { timestamp, ...info } = raw;
    const ofRate = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'swap');
    // The ticker's interval is read from the loaded market, in minutes: 480 gives "8h". Parts of
    // an hour are cut off, and a missing interval stays undefined.
    const intervalMinutes = this.safeInteger(ofRate.info, 'fundingInterval');
    return this.withDatetimes({
      info,
      symbol: ofRate.symbol,
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      timestamp,
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      interval: intervalMinutes === undefined ? undefined : `${Math.trunc(intervalMinutes / 60)}h`,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDynamic('fetchFundingRateHistory', symbol, since, limit, params, 200);
    }
    const market = this.market(symbol);
    const [category, others] = this.getBybitType('fetchFundingRateHistory', market, params);
    if (category === 'spot' || category === 'option') {
      throw new NotSupported(`${this.id} fetchFundingRateHistory() only support linear and inverse market`);
    }
    // Funding times are handled like candles one funding interval long, which lets candleWindow
    // work out the end of the span. With the fallback of 480 minutes, 200 rates cover 1600 hours.
    const interval = `${this.safeInteger(market.info, 'fundingInterval', 480)}m`;
    const terms = { defaultLimit: 200, endsInLastCandle: true, cutsLongRange: true };
    const { end, count, until, query } = this.candleWindow(interval, since, limit, others, terms);
    const request = {
      limit: count,
      symbol: market.id,
      category,
      startTime: since,
      // The exchange refuses a start without an end, and gives the newest rates of a long span.
      endTime: this.valueIsDefined(since) ? end : until,
    };
    const response = await this.publicGetV5MarketFundingHistory({ ...request, ...query });
    return this.parseFundingRateHistories(this.safeList(response.result, 'list', []), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingRateTimestamp'),
    });
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    // The limit travels inside the params, so that it comes back as part of the request; a limit
    // in the caller's own params replaces it.
    const [market, request] = await this.requestForSymbol('fetchTrades', symbol, { limit, ...params });
    // An undefined limit compares as false and stays undefined, which leaves the number to the
    // exchange.
    if (market.spot && request.limit > MOST_SPOT_TRADES) request.limit = MOST_SPOT_TRADES;
    const response = await this.publicGetV5MarketRecentTrade(request);
    // The request carries no start time, so `since` can only be applied to the recent trades that
    // came back; older ones are out of reach here.
    return this.parseTrades(this.safeList(response.result, 'list', []), market, since, limit);
  }

  /** Reads a public trade or one of the user's own executions. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // Where the record names no category, the mere presence of `createType` marks it as a
    // contract's. A market passed by the caller outweighs both.
    const category = this.safeString(raw, 'category', 'createType' in raw ? 'contract' : 'spot');
    const marketType = market?.type ?? (category === 'spot' ? 'spot' : 'contract');
    const ofTrade = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, marketType);
    const type = this.safeStringLower(raw, 'orderType');
    const side = this.safeStringLower(raw, 'side') ?? this.sideOfBuyer(raw);
    const cost = this.safeString(raw, 'execFee');
    const feeCoin = this.safeString2(raw, 'feeCoin', 'feeCurrency');
    // A missing `execFee` leaves the fee undefined, while "0" is a non-empty string and gives a
    // fee of zero. The currency is worked out from side and sign when the record names none.
    const fee = cost && {
      cost,
      currency: feeCoin ? this.safeCurrencyCode(feeCoin) : feeCurrency(ofTrade, side, cost),
      rate: this.safeString(raw, 'feeRate'),
    };
    const taxes = this.taxesOf(raw);
    // The order of the keys matters: an execution can hold both `execPrice` and `orderPrice`, and
    // the price and quantity of the fill must win. `fees` is set only where there are taxes, and
    // then includes the ordinary fee if there is one.
    return this.safeTrade(
      {
        id: this.safeStringN(raw, ['execId', 'id', 'tradeId']),
        info: raw,
        timestamp: this.safeIntegerN(raw, ['time', 'execTime', 'tradeTime']),
        symbol: ofTrade.symbol,
        order: this.safeString(raw, 'orderId'),
        type: type === 'unknown' ? undefined : type,
        side,
        takerOrMaker: this.takerOrMakerOf(raw),
        price: this.safeStringN(raw, ['execPrice', 'orderPrice', 'price']),
        amount: this.safeStringN(raw, ['execQty', 'orderQty', 'size']),
        cost: this.safeString(raw, 'execValue'),
        fee,
        fees: taxes.length > 0 ? [fee, ...taxes].filter(Boolean) : undefined,
      },
      ofTrade,
    );
  }

  /** They come on top of the fee: as a list in streams, and as its text over REST. Few users have any. */
  private taxesOf({ extraFees }: Dict): Dict[] {
    // Parsed text and streamed lists end up in the same form; wrapping and flattening also accepts
    // a single entry outside a list.
    const entries = typeof extraFees === 'string' ? this.parseJson(extraFees) : extraFees;
    return this.recordsOf([entries].flat()).map((raw) => ({
      cost: this.safeString(raw, 'fee'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'feeCoin')),
      rate: this.safeString(raw, 'feeRate'),
    }));
  }

  /**
   * 1 means "buy" and 0 means "sell"; a missing flag must stay undefined and not be read as a
   * sale.
   */
  private sideOfBuyer(raw: Dict): Str {
    const isBuyer = this.safeInteger(raw, 'isBuyer');
    return isBuyer === undefined ? undefined : isBuyer ? 'buy' : 'sell';
  }

  /**
   * The explicit flag decides if present. Otherwise the indicator does: "AddedLiquidity" gives
   * "maker", "UNKNOWN" gives undefined, and an unlisted one gives "taker".
   */
  private takerOrMakerOf(raw: Dict): Str {
    const isMaker = this.safeBool(raw, 'isMaker');
    if (isMaker !== undefined) return isMaker ? 'maker' : 'taker';
    const indicator = this.safeString(raw, 'lastLiquidityInd');
    if (indicator === undefined) return undefined;
    return Object.hasOwn(liquidity, indicator) ? liquidity[indicator] : 'taker';
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchOrderBook', symbol, 'symbol');
    await this.loadMarkets();
    // In the category below, `option` is tested before `linear`, because an option can be linear
    // as well and would otherwise be asked for as a contract.
    const { id, spot, option, linear } = this.market(symbol);
    const request = {
      symbol: id,
      category: spot ? 'spot' : option ? 'option' : linear ? 'linear' : 'inverse',
      limit: limit ?? (spot ? 50 : 25),
    };
    const response = await this.publicGetV5MarketOrderbook({ ...request, ...params });
    // Here the time is inside the result, unlike the tickers, whose time is on the response
    // itself.
    const timestamp = this.safeInteger(response.result, 'ts');
    return this.parseOrderBook(response.result, symbol, timestamp, 'b', 'a');
  }
}

/** Spot fees are taken from what the trade brings in, rebates come in what it costs. */
function feeCurrency({ spot, inverse, base, quote, settle }: Market, side: Str, fee: string): Str {
  // Contract fees do not depend on the side: an inverse contract charges its base coin, another
  // one the coin it settles in.
  if (!spot) return inverse ? base : settle;
  // For BTC/USDT, a buy with fee "0.001" is charged in BTC and a sell in USDT. With a rebate of
  // "-0.001" the two swap: the buy is credited in USDT, the sell in BTC.
  return (side === 'buy') === Precise.stringGt(fee, '0') ? base : quote;
}
