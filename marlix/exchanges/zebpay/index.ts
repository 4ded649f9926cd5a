/*
 * Serves Zebpay's spot and swap markets through one set of methods. The market's type, or the type
 * in the parameters where there is no market, picks the endpoint, and `sign` picks the host by the
 * same split. Raw answers go through shared `parse…` methods, which accept the field names of both
 * sides. Orders are built by `orderRequest` for spot and `swapOrderRequest` for swaps, and
 * `checkNewOrder` uses the same two. Methods that act on a swap position share `withPositionId` to
 * find out which one is meant. `handleErrors` sees the answers and raises those that are refusals.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  ExchangeStatus,
  Int,
  Leverage,
  MarginModification,
  Market,
  Num,
  OHLCV,
  Order,
  OrderSide,
  OrderType,
  Position,
  Str,
  Strings,
  Ticker,
  Trade,
  TradingFee,
} from '../../base/records.ts';
import {
  api,
  errorCodes,
  errorMessages,
  listRules,
  orderStatuses,
  orderTypes,
  positionSides,
  timeframes,
} from './tables.ts';

/** So many candles of swaps a request may ask for. */
const [FEWEST_CANDLES, MOST_CANDLES] = [5, 500];
/**
 * In epoch milliseconds. `fetchSwapCandles` raises an earlier start to this, so a `since` of 0
 * goes out as 1000000000000.
 */
const EARLIEST_START = 1e12;
/** By so much our clock may be ahead of the exchange's. */
const CLOCK_DIFFERENCE_MS = 10_000;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface ZebpayApi extends Endpoints<typeof api> {}
/**
 * Needs no body: the interface of the same name merges with it, and `zebpay` inherits the base
 * class and the typed operations together.
 */
export class ZebpayApi extends Exchange {}

/** Zebpay: spot and linear swaps on two hosts. Spot takes numbers as text, swaps take them as numbers. */
export class zebpay extends ZebpayApi {
  /**
   * The keys `spot` and `swap` under `urls` must match the second part of the endpoint groups in
   * `api`, because `sign` uses that part to look up the host. In `exceptions.exact`, a message
   * with the same key as a code would win, being spread later. The default type "spot" applies to
   * calls that name neither a market nor a type.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'zebpay',
      name: 'Zebpay',
      countries: ['IN'],
      version: 'v1',
      rateLimit: 50,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId'] } },
      listRules,
      has: {
        ...supports(`
          spot swap addMargin cancelAllOrders cancelOrder closePosition createOrder fetchBalance fetchCurrencies
          fetchLeverage fetchLeverages fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrderTrades fetchPositions fetchStatus fetchTicker fetchTickers fetchTime
          fetchTrades fetchTradingFee fetchTradingFees reduceMargin setLeverage`),
        ...lacks(`
          margin future borrowCrossMargin borrowIsolatedMargin borrowMargin cancelOrders fetchBorrowInterest
          fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
          fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates fetchIsolatedBorrowRate
          fetchIsolatedBorrowRates repayCrossMargin repayIsolatedMargin`),
      },
      timeframes,
      urls: {
        api: { spot: 'https://api.zebpay.com', swap: 'https://futuresbe.zebpay.com' },
        test: { spot: 'https://www.zebstage.com', swap: 'https://dev-futuresbe.zebstage.com' },
        www: 'https://www.zebpay.com',
        doc: 'https://github.com/zebpay/zebpay-api-references',
        fees: 'https://zebpay.com/in/features/pricing',
      },
      api,
      options: { fetchMarkets: { types: ['spot', 'swap'] }, defaultType: 'spot' },
      features: { default: { fetchOHLCV: { limit: 100 } } },
      exceptions: { exact: { ...errorCodes, ...errorMessages }, broad: { InvalidOrder } },
    });
  }

  /**
   * The two hosts wrap their answers differently: spot has the status at the top level, swaps have
   * it inside `data`. `systemStatus` is tried before `status`.
   */
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const [type, query] = this.handleMarketTypeAndParams('fetchStatus', undefined, params);
    const isSpot = type === 'spot';
    const response = await (isSpot
      ? this.publicSpotGetV2SystemStatus(query)
      : this.publicSwapGetV1SystemStatus(query));
    const status = this.safeString2(isSpot ? response : response.data, 'systemStatus', 'status');
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  /**
   * As in `fetchStatus`, the spot answer is read directly and the swap answer through `data`.
   */
  override async fetchTime(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchTime', undefined, params);
    const isSpot = type === 'spot';
    const response = await (isSpot
      ? this.publicSpotGetV2SystemTime(query)
      : this.publicSwapGetV1SystemTime(query));
    return this.safeInteger2(isSpot ? response : response.data, 'timestamp', 'time');
  }

  /**
   * The types come from the options. Duplicates are removed, so a type listed twice is not fetched
   * twice, and an unknown one is refused before a request goes out.
   */
  override async fetchMarkets(params: Dict = {}) {
    const types = this.unique<string>(this.safeList(this.options.fetchMarkets, 'types', ['spot', 'swap']));
    const unknown = types.find((type) => type !== 'spot' && type !== 'swap');
    if (unknown !== undefined) {
      throw new ExchangeError(
        `${this.id} fetchMarkets() this.options fetchMarkets "${unknown}" is not a supported market type`,
      );
    }
    // The loads run side by side, but the result keeps the order of `types`. If one of them fails
    // the whole call fails, so a list with just half of the markets is never returned.
    const loads = types.map((type) =>
      type === 'spot' ? this.fetchSpotMarkets(params) : this.fetchSwapMarkets(params),
    );
    return (await Promise.all(loads)).flat();
  }

  /**
   * The shared terms are enough for spot, so the market is built from `marketTerms` without
   * additions.
   */
  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const { data } = await this.publicSpotGetV2ExExchangeInfo(params);
    return this.parseMarkets(this.safeRecords(data, 'symbols'), (raw) =>
      this.buildMarket(this.marketTerms(raw)),
    );
  }

  /**
   * The fields after the spread replace the shared ones: the steps come from the precision fields
   * first, and from `lotSz` and `tickSz` if those are missing. Settling in the quote currency
   * makes the swaps linear. A contract size of 1 means that amounts count units of the base
   * currency. Any status but "Open", or none, makes the market inactive.
   */
  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    const { data } = await this.publicSwapGetV1MarketMarkets(params);
    return this.parseMarkets(this.safeRecords(data, 'symbols'), (raw) =>
      this.buildMarket({
        ...this.marketTerms(raw),
        settleId: this.safeString(raw, 'quoteAsset'),
        active: this.safeString(raw, 'status') === 'Open',
        contractSize: 1,
        precision: {
          amount: this.safeTickSize(raw, 'quantityPrecision') ?? this.safeNumber(raw, 'lotSz'),
          price: this.safeTickSize(raw, 'pricePrecision') ?? this.safeNumber(raw, 'tickSz'),
        },
        limits: {
          leverage: { min: this.safeNumber(raw, 'minLeverage'), max: this.safeNumber(raw, 'maxLeverage') },
        },
      }),
    );
  }

  /**
   * What spot and swap records have in common. It is a plain description, not a finished market:
   * the callers add to it and pass it to `buildMarket`.
   */
  private marketTerms(raw: Dict) {
    return {
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseAsset'),
      quoteId: this.safeString(raw, 'quoteAsset'),
      taker: this.safeFraction(raw, 'takerFee'),
      maker: this.safeFraction(raw, 'makerFee'),
      precision: { amount: this.safeNumber(raw, 'lotSz'), price: this.safeNumber(raw, 'tickSz') },
      info: raw,
    };
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies((await this.publicSpotGetV2ExCurrencies(params)).data);
  }

  /**
   * A currency's state is gathered from its chains, while its precision is copied onto each chain.
   * The chain flags are compared as text, and a missing flag counts as disabled.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    const code = this.safeCurrencyCode(id);
    const precision = this.safeTickSize(raw, 'precision');
    const networks = this.safeRecords(raw, 'chains').map((chain) =>
      this.safeNetwork({
        id: this.safeString(chain, 'chainId'),
        network: this.networkIdToCode(this.safeString(chain, 'chainId'), code),
        deposit: this.safeString(chain, 'isDepositEnabled') === 'true',
        withdraw: this.safeString(chain, 'isWithdrawEnabled') === 'true',
        fee: this.safeNumber(chain, 'withdrawalFee'),
        precision,
        limits: {
          withdraw: { min: this.safeNumber(chain, 'withdrawalMinSize') },
          deposit: { min: this.safeNumber(chain, 'depositMinSize') },
        },
        info: chain,
      }),
    );
    // One open chain is enough for either direction. If one chain takes deposits alone and another
    // withdrawals alone, the currency is still active, although no single chain does both. A
    // currency without chains is inactive.
    const deposit = networks.some((network) => network.deposit);
    const withdraw = networks.some((network) => network.withdraw);
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      precision,
      active: deposit && withdraw,
      deposit,
      withdraw,
      networks: this.indexBy(networks, 'network'),
      limits: { amount: { min: undefined, max: undefined } },
      info: raw,
    });
  }

  /**
   * The spot rate of a single market comes from a private endpoint and so needs credentials; the
   * swap rate is public.
   */
  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    const { data } = market.spot
      ? await this.privateSpotGetV2ExTradefee(request)
      : await this.publicSwapGetV1ExchangeTradefee(request);
    return this.parseTradingFee(this.recordOf(data), market);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchTradingFees', undefined, params);
    const isSpot = type === 'spot';
    const { data } = await (isSpot
      ? this.publicSpotGetV2ExTradefees(query)
      : this.publicSwapGetV1ExchangeTradefees(query));
    // A record names its market by id alone, so the type that was asked for is passed along to
    // look that id up among markets of the right kind.
    const fees = this.parseEach(data, (raw) =>
      this.parseTradingFee(
        raw,
        this.safeMarket(this.safeString(raw, 'symbol'), undefined, undefined, isSpot ? 'spot' : 'swap'),
      ),
    );
    return this.indexBy(fees, 'symbol');
  }

  /** Spot may tell its rates in percent; those of swaps are fractions. */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    // A rate of "0.25" flagged as a percentage becomes 0.0025. For a swap the flag is not
    // considered, so its rate is never divided. Without a market the record is treated as spot.
    const isInPercent = !market?.swap && this.safeString(raw, 'percentage') === 'true';
    // Prefers `makerFeeRate` over `makerFee`, and likewise for the taker. The division is done on
    // text, so it adds no floating-point error.
    const rateOf = (role: 'maker' | 'taker') => {
      const rate = this.safeString2(raw, `${role}FeeRate`, `${role}Fee`);
      return this.parseNumber(isInPercent ? Precise.stringDiv(rate, '100') : rate);
    };
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: rateOf('maker'),
      taker: rateOf('taker'),
      percentage: undefined,
      tierBased: undefined,
    };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    const { data } = market.spot
      ? await this.publicSpotGetV2MarketTicker(request)
      : await this.publicSwapGetV1MarketTicker24Hr(request);
    return this.parseTicker(this.recordOf(data), market);
  }

  /**
   * The type is checked before the markets are loaded, so asking for swaps fails without a
   * request.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    const query = this.spotOnlyQuery('fetchTickers', undefined, params);
    await this.loadMarkets();
    return this.parseTickers((await this.publicSpotGetV2MarketAllTickers(query)).data, symbols);
  }

  /**
   * Returns the parameters without the market type, ready to be sent. The type follows from the
   * market if there is one, and otherwise from `params` or the default.
   */
  private spotOnlyQuery(methodName: string, market: Market | undefined, params: Dict): Dict {
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params);
    if (type === 'spot') return query;
    throw new NotSupported(`${this.id} ${methodName}() does not support ${type} markets`);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The record's own symbol decides the market; the one passed in lends just its type.
    // `fetchTickers` passes none, and since it serves spot alone, "spot" is the right fallback
    // there.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), undefined, undefined, market?.type ?? 'spot');
    return this.safeTicker(
      {
        symbol: own.symbol,
        timestamp: this.safeInteger2(raw, 'timestamp', 'ts'),
        high: this.safeString(raw, 'high'),
        low: this.safeString(raw, 'low'),
        bid: this.safeString(raw, 'bid'),
        bidVolume: this.safeString(raw, 'bidVolume'),
        ask: this.safeString(raw, 'ask'),
        askVolume: this.safeString(raw, 'askVolume'),
        close: this.safeString(raw, 'close'),
        last: this.safeString(raw, 'last'),
        previousClose: this.safeString(raw, 'previousClose'),
        change: this.safeString(raw, 'change'),
        percentage: this.safeString(raw, 'percentage'),
        average: this.safeString(raw, 'average'),
        baseVolume: this.safeString(raw, 'baseVolume'),
        quoteVolume: this.safeString(raw, 'quoteVolume'),
        info: raw,
      },
      own,
    );
  }

  /**
   * `limit` is sent for spot but not for swaps. The `nonce` is added afterwards from the raw
   * answer.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = market.spot
      ? await this.publicSpotGetV2MarketOrderbook({ symbol: market.id, limit, ...params })
      : await this.publicSwapGetV1MarketOrderBook({ symbol: market.id, ...params });
    return { ...this.parseOrderBook(data, market.symbol), nonce: this.safeInteger(data, 'nonce') };
  }

  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. Spot needs both `since` and
   * the parameter `until`. Without a limit there are 100.
   */
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit: Int = 100,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The end is taken out of `params` under either name, so that it is not sent a second time
    // under the caller's spelling. Swaps get it back as `until`.
    const [endTime, query] = this.handleParamInteger2(params, 'until', 'endtime');
    if (!market.spot) {
      return this.fetchSwapCandles(market, timeframe, since, limit, { ...query, until: endTime });
    }
    if (since === undefined || endTime === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchOHLCV() requires a both a since and until/endtime parameter for spot markets`,
      );
    }
    // Spot has its own names for the timeframes, while `fetchSwapCandles` sends the timeframe as
    // given. The spot request has no limit in it: that is applied when the candles are parsed.
    const interval = this.translate(this.timeframes, timeframe);
    const request = { symbol: market.id, interval, startTime: since, endTime, ...query };
    const { data } = await this.publicSpotGetV2MarketKlines(request);
    return this.parseOHLCVs(data, market, timeframe, since, limit);
  }

  /** The exchange refuses very early times, those that its clock has yet to reach, and an end without a start. */
  private async fetchSwapCandles(
    market: Market,
    timeframe: string,
    since: Int,
    limit: number,
    params: Dict,
  ): Promise<OHLCV[]> {
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // Out-of-range limits are moved to the nearest bound instead of being refused: 1 becomes 5 and
    // 1000 becomes 500.
    const count = Math.min(Math.max(limit, FEWEST_CANDLES), MOST_CANDLES);
    // The newest time that may be sent. Staying ten seconds behind our clock keeps it in the
    // exchange's past even if our clock runs ahead by that much.
    const latest = this.milliseconds() - CLOCK_DIFFERENCE_MS;
    // An end at or after `latest` is left out of the request. Candles up to the present are then
    // asked for, and the filter at the end still holds them to `until`.
    const end = until !== undefined && until < latest ? until : undefined;
    // With an end but no `since`, the start is counted back from the end. Five candles of one
    // minute start at `end` - 299999: if a candle opens exactly at `end`, those from `end` -
    // 240000 on are five. Without the 1 a sixth would fit, at `end` - 300000. With neither, the
    // start stays undefined.
    const start = since ?? (end && end + 1 - count * this.parseTimeframe(timeframe) * 1000);
    const terms = {
      symbol: market.id,
      timeframe,
      limit: count,
      since: start === undefined ? undefined : Math.min(Math.max(start, EARLIEST_START), latest),
    };
    // Uses `end`, not the caller's `until`, because the latter may be a time that the exchange
    // refuses.
    const [request, rest] = this.handleUntilOption('until', terms, { ...query, until: end });
    // A public endpoint that is nevertheless posted to, so `sign` sends the terms as JSON without
    // a signature. If `until` is undefined the comparison below is false for each candle, and the
    // filter keeps them all.
    const { data } = await this.publicSwapPostV1MarketKlines({ ...request, ...rest });
    // Of an end that was left out, later candles may come.
    return this.parseOHLCVs(data, market, timeframe, since).filter((candle) => !(candle[0]! > until!));
  }

  /** Spot may count in seconds. */
  override parseOHLCV(raw: any, market?: Market): OHLCV {
    const candle = super.parseOHLCV(raw, market);
    // Up to ten digits are taken as seconds, so 1700000000 becomes 1700000000000; a time with
    // thirteen digits is left alone. Swap candles skip the test and are passed on as they came.
    const isInSeconds = market?.spot && /^\d{1,10}$/.test(this.safeString(candle, 0, ''));
    if (isInSeconds) candle[0] = this.safeTimestamp(candle, 0);
    return candle;
  }

  /**
   * `limit` is sent for spot alone. `parseTrades` applies `since` and `limit` to both kinds, so
   * swap trades are cut here too.
   */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = market.spot
      ? await this.publicSpotGetV2MarketTrades({ symbol: market.id, limit, ...params })
      : await this.publicSwapGetV1MarketAggTrade({ symbol: market.id, ...params });
    return this.parseTrades(data, market, since, limit);
  }

  /**
   * Reads public trades, own trades and the fills of an order, which is why several fields have
   * alternative names.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '_');
    // Has three outcomes: a record without the flag leaves `takerOrMaker` undefined, so a public
    // trade is not mistaken for a taker's.
    const isMaker = this.safeBool(raw, 'isMaker');
    // Kept as text, so that a fee of "0" is still truthy below and is reported as a cost. With no
    // `totalFees`, or an empty one, the record's `fee` object is used instead.
    const fee = this.safeString(raw, 'totalFees');
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'aggregateTradeId'),
        order: this.safeString(raw, 'order'),
        timestamp: this.safeIntegerN(raw, ['timestamp', 'tradeTime', 'createdAt']),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'type'),
        side: this.safeStringLower(raw, 'side'),
        takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString2(raw, 'amount', 'quantity'),
        cost: this.safeString(raw, 'cost'),
        fee: fee
          ? { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')) }
          : this.safeDict(raw, 'fee'),
        info: raw,
      },
      own,
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    return this.parseBalance(
      await (type === 'spot'
        ? this.privateSpotGetV2AccountBalance(query)
        : this.privateSwapGetV1WalletBalance(query)),
    );
  }

  /**
   * Spot and swap balances have the same form, so one parser serves both. The free, used and total
   * amounts are the exchange's own figures; none is worked out here.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const [id, raw] of this.itemsWithIds(response.data, 'currency')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(raw, 'free'),
        used: this.safeString(raw, 'used'),
        total: this.safeString(raw, 'total'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * A spot market order is sized by the parameter `cost` alone, on both sides. Further parameters on spot:
   * `clientOrderId`, `stopLossPrice`. On swaps: `marginAsset` ("INR" unless given), `formType`; with
   * `stopLossPrice` or `takeProfitPrice` the order is an exit, and its `type` and `price` are not sent. An exit needs the
   * parameter `positionId` unless the market has exactly one open position.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Both kinds of order need these two fields. The side goes out in capitals.
    const head = { symbol: market.id, side: side.toUpperCase() };
    let response;
    if (market.spot) {
      const [request, query] = this.orderRequest(symbol, type, amount, head, price, params);
      response = await this.privateSpotPostV2ExOrders({ ...request, ...query });
    } else {
      // Built before `withPositionId` runs, because that may have to fetch the positions: an order
      // with faulty terms fails before such a request is made.
      const request = { ...head, ...this.swapOrderRequest(symbol, type, amount, price, params) };
      response = this.hasExits(params)
        ? await this.privateSwapPostV1TradeOrderAddTPSL(
            await this.withPositionId('createOrder', market, request),
          )
        : await this.privateSwapPostV1TradeOrder(request);
    }
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market));
  }

  /**
   * Runs the builders of `createOrder` and drops their results, so bad arguments raise the same
   * errors without an order being sent. The side is skipped because neither builder reads it.
   * Whether an exit can find its position is not tested here.
   */
  protected override async checkNewOrder(
    ...[symbol, type, , amount, price, params]: Parameters<zebpay['createOrder']>
  ) {
    await this.loadMarkets();
    if (this.market(symbol).spot) this.orderRequest(symbol, type, amount, {}, price, params);
    else this.swapOrderRequest(symbol, type, amount, price, params);
  }

  /** The request for a spot order, and the parameters that are left. */
  orderRequest(
    symbol: string,
    type: OrderType,
    amount: number,
    request: Dict,
    price?: Num,
    params: Dict = {},
  ): [request: Dict, params: Dict] {
    // `quoteOrderQty` is accepted as another name for `cost`. Both are removed from the remaining
    // parameters.
    const [cost, others] = this.handleParamString2(params, 'quoteOrderQty', 'cost');
    // `marginAsset` has a meaning for swaps alone. It is taken out here and dropped, so it neither
    // reaches the spot request nor counts as an unread parameter.
    const { clientOrderId, marginAsset, ...rest } = others;
    // An empty client id is replaced as well as a missing one. The generated id is new on each
    // call, so two calls with the same arguments send different ids.
    const common = { clientOrderId: clientOrderId || this.uuid(), timeInForce: 'GTC' };
    // `amount` is not used in this branch; the order's size is the cost, rounded for the market.
    // `stopLossPrice` is still among the remaining parameters at this point, so on a market order
    // it goes to `refuseUnreadParameters`.
    if (type === 'market') {
      const query = this.refuseUnreadParameters('createOrder', rest);
      if (cost === undefined) throw new ExchangeError(`${this.id} spot market orders require cost in params`);
      const quoteOrderAmount = this.costToPrecision(symbol, cost);
      return [{ ...request, type: 'MARKET', ...common, quoteOrderAmount }, query];
    }
    if (cost !== undefined) {
      throw new NotSupported(`${this.id} createOrder() supports the parameter cost for market orders only`);
    }
    // Taken out first so that it does not count as unread: past the market branch it is a term of
    // the order.
    const { stopLossPrice, ...unread } = rest;
    const query = this.refuseUnreadParameters('createOrder', unread);
    if (type === 'limit') this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    // The stop price changes the type of a limit order: "limit" with a stop goes out as
    // "STOP_LIMIT", without one as "LIMIT". Any other type is sent in capitals as it is.
    const stop = this.priceToPrecision(symbol, stopLossPrice);
    const terms = {
      type: stop && type === 'limit' ? 'STOP_LIMIT' : type.toUpperCase(),
      ...common,
      stopLossPrice: stop,
      amount: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
    };
    return [{ ...request, ...terms }, query];
  }

  /** All of the request but its market and side. */
  swapOrderRequest(symbol: string, type: OrderType, amount: number, price?: Num, params: Dict = {}): Dict {
    // The four named parameters are handled here. Whatever is left goes to
    // `refuseUnreadParameters` at the end.
    const { formType, marginAsset, takeProfitPrice, stopLossPrice, ...rest } = params;
    const hasExits = this.hasExits(params);
    const isLimit = type === 'limit';
    // An exit's type is not sent, so a type other than limit or market would be lost without
    // notice. It is refused instead.
    if (hasExits && !isLimit && type !== 'market') {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders as exits`);
    }
    // A price on an order that is not a limit order would not be sent either, so it is checked
    // here. A limit order needs its price unless it is an exit, whose prices are in
    // `takeProfitPrice` and `stopLossPrice`.
    if (!isLimit) this.refuseUnsentPrice('createOrder', type, price);
    if (isLimit && !hasExits && !this.valueIsDefined(price)) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price argument for limit orders`);
    }
    // Rounding gives text, but swaps take numbers, so the text is turned back. An exit price that
    // was not given stays undefined.
    const rounded = (value: Num) => numberOf(this.priceToPrecision(symbol, value));
    return {
      formType: this.safeStringUpper(params, 'formType', 'ORDER_FORM'),
      amount: numberOf(this.amountToPrecision(symbol, amount)),
      marginAsset: marginAsset ?? 'INR',
      ...(hasExits
        ? { takeProfitPrice: rounded(takeProfitPrice), stopLossPrice: rounded(stopLossPrice) }
        : { type: type.toUpperCase(), price: isLimit ? rounded(price) : undefined }),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /**
   * One of the two prices is enough. `createOrder` uses this to choose the endpoint and
   * `swapOrderRequest` to choose the fields; both must agree, or an exit's fields would go to the
   * endpoint for plain orders.
   */
  private hasExits(params: Dict): boolean {
    return this.safeString2(params, 'takeProfitPrice', 'stopLossPrice') !== undefined;
  }

  /** The `symbol` is required. The id of a swap order is its client id. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // An empty id is allowed for swaps because a `clientOrderId` in `params` is spread later and
    // takes its place.
    if (market.spot && !id)
      throw new ArgumentsRequired(`${this.id} cancelOrder() requires an id argument for spot orders`);
    // Spot finds the order by its id alone; swaps also need the market's id.
    const { data } = market.spot
      ? await this.privateSpotDeleteV2ExOrder({ orderId: id, ...params })
      : await this.privateSwapDeleteV1TradeOrder({ clientOrderId: id, symbol: market.id, ...params });
    return this.requireOrderId(this.parseOrder(this.recordOf(data), market), 'cancelOrder');
  }

  /** All spot orders: with a `symbol` it raises `NotSupported`. */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // Both refusals come before the request. A symbol must not be ignored here: the endpoint gets
    // no market, so orders in other markets would be cancelled as well.
    const query = this.spotOnlyQuery('cancelAllOrders', undefined, params);
    this.refuseCancelBySymbol('cancelAllOrders', symbol);
    await this.loadMarkets();
    const response = await this.privateSpotDeleteV2ExOrdersCancelAll(query);
    // The answer may hold no orders, so any one of these three fields is accepted as proof that
    // the exchange answered.
    const isAnswered = this.safeValueN(response, ['data', 'code', 'statusCode']) !== undefined;
    this.requireOrderProof(isAnswered, 'cancelAllOrders');
    // `data` may be a single record or a list; wrapping and flattening turns both into a list.
    return this.parseOrders([response.data].flat());
  }

  /**
   * The symbol is needed even though just the id is sent: it decides which host is asked.
   */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = market.spot
      ? await this.privateSpotGetV2ExOrder({ orderId: id, ...params })
      : await this.privateSwapGetV1TradeOrder({ id, ...params });
    return this.parseFoundOrder(data, market);
  }

  /**
   * Spot is paged, and the first page alone is fetched unless `params` names another
   * `currentPage`; `limit` is the size of the page. `since` is sent for swaps and is not applied
   * to the parsed orders.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = market.spot
      ? await this.privateSpotGetV2ExOrders({ symbol: market.id, currentPage: 1, pageSize: limit, ...params })
      : await this.privateSwapGetV1TradeOrderOpenOrders({ symbol: market.id, since, limit, ...params });
    // The list is looked for under `items` first and then under `data`.
    return this.parseOrders(this.safeList2(data, 'items', 'data'), market, undefined, limit);
  }

  /**
   * `clientOrderId` is the last choice for the id, so an answer that has nothing else still yields
   * an order with an id. Status, type and side are put in lower case before use, as the lookups in
   * `orderStatuses` and `orderTypes` go by lower-case keys.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, market?.type ?? 'spot');
    return this.safeOrder(
      {
        id: this.safeStringN(raw, ['orderId', 'id', 'clientOrderId']),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        status: this.translate(orderStatuses, this.safeStringLower(raw, 'status')),
        symbol: own.symbol,
        type: this.translate(orderTypes, this.safeStringLower(raw, 'type')),
        timeInForce: this.safeText(raw, 'timeInForce'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        // What remains follows from this: the exchange's own `remaining` can be 0 on a new order.
        filled: this.safeString(raw, 'filled'),
        average: this.safeString2(raw, 'avgExecutedPrice', 'average'),
        info: raw,
      },
      own,
    );
  }

  /** Of swaps only. `since` is in epoch milliseconds. */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The market decides the type if a symbol is given. Without one the default is spot, which is
    // refused on the next line, so such a call needs the parameter `type` set to "swap".
    const [type, query] = this.handleMarketTypeAndParams('fetchMyTrades', market, params);
    if (type === 'spot') throw new NotSupported(`${this.id} fetchMyTrades() does not support spot markets`);
    // `since` is not part of the request; it is applied to the trades of the page that comes back.
    const { data } = await this.privateSwapGetV1TradeHistory({ pageSize: limit, ...query });
    const page = this.limitOfAnswer('fetchMyTrades', params, limit);
    return this.parseTrades(this.safeRecords(data, 'items'), market, since, page);
  }

  /** Of spot orders only; `since` and `limit` have no effect. */
  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const query = this.spotOnlyQuery('fetchOrderTrades', market, params);
    const { data } = await this.privateSpotGetV2ExOrderFills({ orderId: id, ...query });
    // The answer has two forms. A list holds complete trades. An object holds them under `fills`
    // and names the order, symbol and side once at the top.
    if (!this.isDictionary(data)) return this.parseTrades(data, market);
    // Copied onto each fill, because `parseTrade` sees one fill at a time and could not tell its
    // market or side otherwise. The id that was asked for stands in if the answer does not repeat
    // it.
    const ofOrder = { order: data.orderId ?? id, symbol: data.symbol, side: data.side };
    return this.parseTrades(
      this.safeRecords(data, 'fills').map((fill) => ({ ...fill, ...ofOrder })),
      market,
    );
  }

  /** Needs the parameter `positionId` unless the market has exactly one open position. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` is part of the request, so a `positionId` given there is found by `withPositionId`,
    // which then leaves the request as it is.
    const request = await this.withPositionId('closePosition', market, { symbol: market.id, ...params });
    const { data } = await this.privateSwapPostV1TradePositionClose(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(data), market), 'closePosition');
  }

  /** The request with the id of the market's one open position, unless it names a position itself. */
  private async withPositionId(methodName: string, market: Market, request: Dict): Promise<Dict> {
    // A position named by the caller is used as it is and saves the request for the list.
    if (request.positionId) return request;
    const positions = await this.fetchPositions();
    // `fetchPositions` without a status has already dropped closed and liquidated positions, so
    // what is counted here is open.
    const open = positions.filter(({ symbol }) => symbol === market.symbol);
    // With two open positions in the market, such as a long and a short, there is no telling which
    // is meant, so no id is chosen and the error below is raised. The same happens with none, or
    // if the one position has no id.
    const positionId = open.length === 1 ? this.safeText(open[0]!.info, 'id') : undefined;
    if (positionId !== undefined) return { ...request, positionId };
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a positionId parameter unless ${market.symbol} has exactly one open position`,
    );
  }

  /** Those that are held, or have the exchange's `params.status`: "OPEN", "CLOSED" or "LIQUIDATED". */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const { data } = await this.privateSwapGetV1TradePositions({
      symbols: this.marketIds(symbols),
      ...params,
    });
    const positions = this.parsePositions(data, symbols);
    // With a status in the request the selection is left to the exchange. Filtering again would
    // empty the answer to "CLOSED".
    if (params.status) return positions;
    // Tests the raw record, since the parsed position has no status. A record without one is kept
    // as held.
    return positions.filter(({ info }) => !['CLOSED', 'LIQUIDATED'].includes(info.status));
  }

  /**
   * The time arrives as text and is parsed into milliseconds. The contract size comes from the
   * market, not the record. `marginType` is fixed to "isolated" whatever the record says.
   */
  override parsePosition(raw: Dict, market?: Market): Position & { marginType: string } {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'swap');
    const datetime = this.safeText(raw, 'datetime');
    return this.withDatetimes({
      info: raw,
      symbol: own.symbol,
      timestamp: this.parse8601(datetime),
      datetime,
      side: this.translate(positionSides, this.safeStringLower(raw, 'side')),
      contracts: this.safeNumber(raw, 'contracts'),
      contractSize: own.contractSize,
      notional: this.safeNumber(raw, 'notional'),
      entryPrice: this.safeNumber(raw, 'entryPrice'),
      liquidationPrice: this.safeNumber(raw, 'liquidationPrice'),
      initialMargin: this.safeNumber(raw, 'initialMargin'),
      leverage: this.safeNumber(raw, 'leverage'),
      marginType: 'isolated',
    });
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const { data } = await this.privateSwapGetV1TradeUserLeverages(params);
    return this.parseLeverages(data, this.marketSymbols(symbols), 'symbol');
  }

  /**
   * The id is sent in capitals here. `parseLeverage` falls back on the market for the symbol if
   * the answer does not name one.
   */
  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = await this.privateSwapGetV1TradeUserLeverage({
      symbol: market.id.toUpperCase(),
      ...params,
    });
    return this.parseLeverage(this.recordOf(data), market);
  }

  /**
   * A record that already carries its raw form under `info` keeps that one, so it is not wrapped
   * twice.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    return {
      info: raw.info ?? raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      marginMode: this.safeText(raw, 'marginMode'),
      longLeverage: this.safeInteger(raw, 'longLeverage'),
      shortLeverage: this.safeInteger(raw, 'shortLeverage'),
    };
  }

  /**
   * The shared signature lets the symbol be left out, but leverage is set per market, so a missing
   * one is refused before the markets load. The exchange's answer is returned unparsed.
   */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    return this.privateSwapPostV1TradeUpdateUserLeverage({
      leverage,
      symbol: this.marketId(symbol),
      ...params,
    });
  }

  /** Needs the parameter `positionId` unless the market has exactly one open position. */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.changeMargin('in', symbol, amount, params);
  }

  /** Needs the parameter `positionId` unless the market has exactly one open position. */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.changeMargin('out', symbol, amount, params);
  }

  /**
   * The direction picks the endpoint, the amount keeps its sign: taking out 5 sends 5 to the
   * reducing endpoint, not -5. It also picks the method name that errors mention.
   */
  private async changeMargin(direction: 'in' | 'out', symbol: string, amount: number, params: Dict) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const methodName = direction === 'in' ? 'addMargin' : 'reduceMargin';
    const request = await this.withPositionId(methodName, market, { symbol: market.id, amount, ...params });
    const { data } =
      direction === 'in'
        ? await this.privateSwapPostV1TradeAddMargin(request)
        : await this.privateSwapPostV1TradeReduceMargin(request);
    // An answer without a record is no proof that the margin changed, so it raises an error. This
    // must come before the parsing, which reads fields of `data`.
    this.requireProof(methodName, this.isDictionary(data));
    // The amount asked for and the direction are spread last and replace what the answer says of
    // them.
    return { ...this.parseMarginModification(data, market), amount, direction };
  }

  /**
   * The timestamp is that of our clock at parsing, not a time reported by the exchange, and the
   * symbol is that of the market passed in.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      amount: this.safeNumber(raw, 'amount'),
      code: this.safeString(raw, 'code'),
      status: this.safeString(raw, 'status'),
      timestamp: this.milliseconds(),
    });
  }

  /**
   * The group comes in two parts: the first decides whether the request is signed, the second
   * which host it goes to. Fields that fill placeholders in the path are used up there; the others
   * go into the query or the body.
   */
  override sign(path: string, [access, family]: string[], method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, this.omit(params, 'defaultType'));
    const url = `${this.urls.api[family!]}/api/${filledPath}`;
    const headers = { Referrer: 'marlix', 'Content-Type': 'application/json' };
    if (access === 'public') {
      if (method === 'POST') return { url, method, headers, body: this.json(fields) };
      return { url: this.withQuery(url, fields), method };
    }
    this.checkRequiredCredentials();
    // A `timestamp` from the caller is dropped in favour of the current time, so a signed request
    // always carries the moment at which it was built.
    const stamped = { ...this.omit(fields, 'timestamp'), timestamp: String(this.milliseconds()) };
    // A deletion on the swap host has its fields in the body, one on the spot host has them in the
    // address, like a GET.
    const hasBody = method === 'POST' || (method === 'DELETE' && family === 'swap');
    // The signature is made over this very text, so the same string must be sent, as the body or
    // after the question mark. Encoding the fields a second time could change their order or form
    // and break the match.
    const payload = hasBody ? this.json(stamped) : this.urlencode(stamped);
    return {
      url: hasBody ? url : `${url}?${payload}`,
      method,
      body: hasBody ? payload : undefined,
      headers: {
        ...headers,
        'X-AUTH-APIKEY': this.apiKey,
        'X-AUTH-SIGNATURE': this.hmac(payload, this.secret!, this.sha256),
      },
    };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    responseBody: string,
    response: Dict | undefined,
  ) {
    // Without a parsed answer there is the raw text alone to search for known phrases. If none
    // matches, nothing is raised here.
    if (!response) return this.throwMatchedException(responseBody, { broad: responseBody }, null);
    // Codes and texts have different names in different answers, so the first one found is used.
    // If there is no text, the whole body goes into the error message.
    const code = this.safeString2(response, 'code', 'statusCode');
    const text = this.safeStringN(response, ['msg', 'statusDescription', 'message']);
    const message = `${this.id} ${text ?? responseBody}`;
    // Known codes and texts are tried before the status is looked at, so a specific error wins
    // over a general one. If nothing matches, the method goes on: status 200 with code 200 returns
    // quietly, while status 200 with code 500 and empty `data` is still a failure.
    this.throwMatchedException(message, { broad: text, exact: [text, code] }, null);
    // Answers that succeed have codes and messages too.
    if (httpCode < 400 && !(Number(code) >= 400 && this.isEmpty(response.data))) return;
    // With a text of its own, 400 is a refusal like any other.
    if (httpCode !== 400) this.handleHttpStatusCode(httpCode, reason, url, method, responseBody);
    // Reached when neither the tables nor the HTTP status gave a more specific error, so a failure
    // cannot pass as a result.
    throw new ExchangeError(message);
  }
}

/**
 * Undefined is passed through because `Number(undefined)` is NaN, which would go into a request as
 * a value instead of counting as absent.
 */
const numberOf = (text: Str): Num => (text === undefined ? undefined : Number(text));
