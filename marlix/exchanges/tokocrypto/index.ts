/*
 * Adapts an exchange whose public market data comes from two places to the common methods of
 * `Exchange`. Methods that take a symbol load the markets first, because `isOnBinance` and the ids
 * used in requests are worked out from the loaded market. Private calls go to the exchange's own
 * host. Answers are unwrapped from their `data` envelope where there is one, then handed to a
 * `parse` method that turns codes into common words through the tables of `tables.ts`. `sign`
 * builds the request for an endpoint from its group and path, and `handleErrors` examines what
 * comes back.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Tickers,
  Trade,
  Transaction,
} from '../../base/records.ts';
import { checkCodeAndMessage, checkStatusAndFilters } from '../../protocols/binance/refusals.ts';
import { parseMarketRules } from '../../protocols/records/marketFilters.ts';
import { signedQueryRequest, streamKeyRequest, withTimeWindow } from '../../protocols/binance/signature.ts';
import {
  api,
  codesOfTimesInForce,
  exceptions,
  features,
  options,
  orderStatuses,
  orderTypes,
  rateLimit,
  sidesByCode,
  timeframes,
  timesInForce,
  transactionStatuses,
  triggeredTypes,
  typesByCode,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface TokocryptoApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so calls such as `this.binanceGetDepth` type-check
 * although no body for them is written in this class.
 */
export class TokocryptoApi extends Exchange {}

/**
 * In milliseconds, like the timestamps it is added to.
 */
const HOUR = 3_600_000;
/**
 * 7,776,000,000 milliseconds. `fetchTransactionHistory` adds this to `since` to limit how far one
 * request reaches.
 */
const LONGEST_HISTORY = 90 * 24 * HOUR;

/** The `type` of a market decides, 1 or 3; without one of these its quote does. */
const isOnBinance = ({ info, quote }: Market) =>
  String(info?.type) === '1' || (String(info?.type) !== '3' && quote === 'USDT');
/**
 * Joins the ids without a separator, so BTC and USDT give `BTCUSDT`. Orders join the same ids with
 * an underscore instead, and `market.id` is the exchange's own spelling, so the three are not
 * interchangeable.
 */
const binanceIdOf = (market: Market) => market.baseId + market.quoteId;

/** Tokocrypto: spot markets whose tickers, and all public data of most quoted in USDT, are read from Binance. */
export class tokocrypto extends TokocryptoApi {
  /**
   * The keys under `urls.api.rest` must match the groups of `api`, since `sign` looks up the base
   * URL by group. `public` and `private` share a host and differ in whether `sign` adds a
   * signature.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'tokocrypto',
      name: 'Tokocrypto',
      countries: ['ID'],
      version: 'v1',
      rateLimit,
      orderRules: { types: 'any' },
      listRules: {
        fetchClosedOrders: { most: 1000, picks: 'until' },
        fetchDeposits: { days: 89 },
        fetchMyTrades: { most: 1000 },
        fetchOpenOrders: { most: 1000, picks: 'until' },
        fetchOrders: { most: 1000, picks: 'until' },
        fetchTrades: { most: 1000, picks: 'since until' },
        fetchWithdrawals: { days: 89 },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          margin cancelOrder createMarketBuyOrderWithCost createOrder createStopLimitOrder createStopMarketOrder
          createStopOrder fetchBalance fetchBidsAsks fetchDepositAddress fetchDeposits fetchMarkets fetchMyTrades
          fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchTicker fetchTickers fetchTime
          fetchTrades fetchWithdrawals withdraw`),
        ...emulates('fetchClosedOrders'),
        ...lacks(`
          cancelAllOrders createDepositAddress createMarketOrderWithCost createMarketSellOrderWithCost
          createStopLossOrder createTakeProfitOrder fetchAccounts fetchAllGreeks fetchCanceledOrders
          fetchClosedOrder fetchCurrencies fetchDeposit fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchDepositsWithdrawals fetchL3OrderBook fetchMarkPrice fetchOpenOrder fetchOrderBooks fetchOrderTrades
          fetchStatus fetchTradingFee fetchTradingFees fetchTradingLimits fetchTransactionFee fetchTransactionFees
          fetchTransactions fetchTransfers fetchUnderlyingAssets fetchVolatilityHistory fetchWithdrawal
          fetchWithdrawalWhitelist signIn transfer`),
      },
      timeframes,
      urls: {
        api: {
          rest: {
            public: 'https://www.tokocrypto.com',
            private: 'https://www.tokocrypto.com',
            binance: 'https://api.binance.com/api/v3',
            own: 'https://cloudme-toko.2meta.app/api/v1',
          },
        },
        www: 'https://www.tokocrypto.com',
        doc: 'https://www.tokocrypto.com/apidocs/',
      },
      api,
      fees: { trading: { tierBased: true, percentage: true, taker: 0.0075, maker: 0.0075 } },
      options,
      features,
      exceptions,
    });
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetOpenV1CommonTime(params), 'timestamp');
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(this.listOf(await this.publicGetOpenV1CommonSymbols(params)));
  }

  /**
   * Keeps the raw entry as `info`, which later code depends on: `isOnBinance` reads `type` from it
   * and `orderTypeOf` reads `orderTypes`.
   */
  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    // A market with this permission is reported as inactive even when its spot trading flag is 1.
    // A missing list counts as empty, so it restricts nothing.
    const isRestricted = this.safeList(raw, 'permissions', []).includes('TRD_GRP_003');
    return this.buildMarket({
      id,
      lowercaseId: id?.toLowerCase(),
      type: 'spot',
      baseId: this.safeString(raw, 'baseAsset'),
      quoteId: this.safeString(raw, 'quoteAsset'),
      settleId: this.safeText(raw, 'marginAsset'),
      margin: raw.isMarginTradingAllowed === true,
      delivery: false,
      active: this.safeString(raw, 'spotTradingEnable') === '1' && !isRestricted,
      ...parseMarketRules(this, raw),
      info: raw,
    });
  }

  /** What the market is called where its book, trades and candles are read. */
  getMarketIdByType(market: Market): string {
    // A USDT market without a deciding `type` gives `BTCUSDT`; one of `type` 3 gives its own
    // `market.id`, even when quoted in USDT. The id must go to the endpoint chosen by the same
    // `isOnBinance` test.
    return isOnBinance(market) ? binanceIdOf(market) : market.id;
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Endpoint and symbol spelling depend on the same test, so they have to change together.
    const endpoint = isOnBinance(market) ? 'binanceGetDepth' : 'ownGetDepth';
    const response = await this[endpoint]({ symbol: this.getMarketIdByType(market), limit, ...params });
    // One source wraps the book in `data`, the other sends it bare; falling back to the response
    // itself covers both.
    const raw = this.safeDict(response, 'data', response);
    // The time is read from the outer response, while `lastUpdateId` below comes from the
    // unwrapped book.
    const book = this.parseOrderBook(raw, market.symbol, this.safeInteger2(response, 'T', 'timestamp'));
    return { ...book, nonce: this.safeInteger(raw, 'lastUpdateId') };
  }

  /** The latest ones; with the option `fetchTradesMethod` "binanceGetAggTrades", those of the hour from `since` on. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: this.getMarketIdByType(market), limit };
    let trades;
    // Markets that are not on Binance leave by this branch, so the option `fetchTradesMethod` has
    // no effect on them. Their answer has to be unwrapped by `listOf`, unlike the two Binance
    // ones.
    if (!isOnBinance(market)) {
      trades = this.listOf(await this.publicGetOpenV1MarketTrades({ ...request, ...params }));
    } else if (since !== undefined && this.options.fetchTradesMethod === 'binanceGetAggTrades') {
      // With `since` 1,700,000,000,000 the window ends at 1,700,003,600,000. As `params` are
      // spread last, a caller can replace either bound.
      trades = await this.binanceGetAggTrades({
        ...request,
        startTime: since,
        endTime: since + HOUR,
        ...params,
      });
    } else {
      // `since` is not part of this request, nor of the one for the exchange's own markets. It is
      // only passed on to `parseTrades` below, so an old `since` does not bring older trades.
      trades = await this.binanceGetTrades({ ...request, ...params });
    }
    return this.parseTrades(trades, market, since, limit);
  }

  /** Reads public, aggregated and own trades. A public one is seen from its taker. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The presence of this flag, not its value, marks a trade as public. That is why `flagOf` has
    // to keep a missing flag apart from a false one.
    const isBuyerMaker = this.flagOf(raw, 'm', 'isBuyerMaker');
    const isPublic = isBuyerMaker !== undefined;
    // If the buyer was the maker, the taker sold: `m: true` gives side `sell`, and `m: false`
    // gives `buy`. An own trade states directly whether it was a buy.
    const isBuy = isPublic ? !isBuyerMaker : this.flagOf(raw, 'isBuyer');
    // An explicit maker flag wins. Without one a public trade counts as the taker's, and an own
    // trade stays undecided.
    const isMaker = this.flagOf(raw, 'maker', 'isMaker') ?? (isPublic ? false : undefined);
    // Ignored for public trades, whose side follows from the maker flag. For own trades a side
    // found here takes precedence over `isBuyer`.
    const namedSide = isPublic ? undefined : this.translate(sidesByCode, this.safeStringLower(raw, 'side'));
    // Kept as text. When there is no commission the `&&` below leaves `fee` without a cost or
    // currency object.
    const commission = this.safeText(raw, 'commission');
    const trade = {
      id: this.safeStringN(raw, ['id', 'tradeId', 't', 'a']),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger2(raw, 'T', 'time'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      type: undefined,
      side: namedSide ?? (isBuy === undefined ? undefined : isBuy ? 'buy' : 'sell'),
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
      price: this.safeString2(raw, 'p', 'price'),
      amount: this.safeString2(raw, 'q', 'qty'),
      cost: this.safeString2(raw, 'quoteQty', 'baseQty'),
      fee: commission && {
        cost: commission,
        currency: this.safeCurrencyCode(this.safeString(raw, 'commissionAsset')),
      },
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** Takes a boolean, or 1 and 0. */
  private flagOf(raw: Dict, ...keys: string[]): boolean | undefined {
    // Reading the value as text lets true and 1 match alike, and 0 or false become false. Only a
    // value missing under all the keys gives undefined.
    const flag = this.safeStringN(raw, keys);
    return flag === undefined ? undefined : flag === 'true' || flag === '1';
  }

  /** Reads `params.until`. */
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    // Paged calls leave here with `params` whole, before `until` is taken out and the limit is
    // capped.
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
    // `until` is sent under the name `endTime`, so it is removed from what is spread into the
    // request.
    const { until, ...rest } = params;
    // No limit gives 500, a limit of 200 stays 200, and 2000 is cut to 1500. The same count goes
    // to `parseOHLCVs`, so request and result agree.
    const count = Math.min(limit ?? 500, 1500);
    const response = await this[isOnBinance(market) ? 'binanceGetKlines' : 'ownGetKlines']({
      interval: this.translate(this.timeframes, timeframe),
      limit: count,
      symbol: this.getMarketIdByType(market),
      startTime: since,
      endTime: until,
      ...rest,
    });
    // Binance answers with a bare array of rows, which is used as it is; an object has its rows
    // taken out by `listOf`.
    const rows = this.isDictionary(response) ? this.listOf(response) : response;
    return this.parseOHLCVs(rows, market, timeframe, since, count);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Asks Binance whatever `isOnBinance` says, so the id is built by `binanceIdOf`.
    // `getMarketIdByType` would give the exchange's own spelling for some markets.
    const response = await this.binanceGetTicker24hr({ symbol: binanceIdOf(market), ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // `symbols` are not sent but applied to the answer, so naming a single symbol still requests
    // the full list and its higher `noSymbol` cost. `fetchTicker` is the cheaper way to get one.
    return this.parseBinanceTickers(await this.binanceGetTicker24hr(params), symbols);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // These entries carry little beyond the best bid and ask, so the other fields that
    // `parseTicker` looks for are not found.
    return this.parseBinanceTickers(await this.binanceGetTickerBookTicker(params), symbols);
  }

  /** Leaves out those of markets that are not traded here. */
  private parseBinanceTickers(response: unknown, symbols: Strings): Tickers {
    // Keyed by the joined spelling because that is how the answer names its symbols; keys made
    // from `market.id` might not match. The map is built anew on each call, so it follows a reload
    // of the markets.
    const markets = new Map(
      this.toArray<Market>(this.markets).map((market) => [binanceIdOf(market), market]),
    );
    // An entry without a match yields an empty array, which `flatMap` drops. Otherwise a pair
    // known only to Binance would show up as a market of this exchange.
    const tickers = this.recordsOf(response).flatMap((raw) => {
      const market = markets.get(raw.symbol);
      return market ? [this.parseTicker(raw, market)] : [];
    });
    return this.filterByArrayTickers(tickers, 'symbol', this.marketSymbols(symbols));
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The meaning of `volume` depends on its neighbour. With `baseVolume: 2, volume: 100` the 100
    // is the quote volume; with `volume: 2, quoteVolume: 100` the 2 is the base volume. Both give
    // base 2 and quote 100.
    const hasBaseVolume = raw.baseVolume !== undefined;
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'closeTime'),
      last: this.safeString(raw, 'lastPrice'),
      high: this.safeString(raw, 'highPrice'),
      low: this.safeString(raw, 'lowPrice'),
      bid: this.safeString(raw, 'bidPrice'),
      bidVolume: this.safeString(raw, 'bidQty'),
      ask: this.safeString(raw, 'askPrice'),
      askVolume: this.safeString(raw, 'askQty'),
      vwap: this.safeString(raw, 'weightedAvgPrice'),
      open: this.safeString(raw, 'openPrice'),
      previousClose: this.safeString(raw, 'prevClosePrice'),
      change: this.safeString(raw, 'priceChange'),
      percentage: this.safeString(raw, 'priceChangePercent'),
      baseVolume: this.safeString(raw, hasBaseVolume ? 'baseVolume' : 'volume'),
      quoteVolume: this.safeString(raw, hasBaseVolume ? 'volume' : 'quoteVolume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalanceCustom(await this.privateGetOpenV1AccountSpot(params));
  }

  parseBalanceCustom(response: Dict) {
    // `updateTime` lies beside `data` in the answer, while the assets lie inside it.
    // `addBalanceEntry` then fills this object in place, so `safeBalance` has to come after the
    // loop.
    const balance = { info: response, timestamp: this.safeInteger(response, 'updateTime') };
    for (const raw of this.safeRecords(response.data, 'accountAssets')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString(raw, 'free'),
        used: this.safeString(raw, 'locked'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * Reads `triggerPrice`, `postOnly`, `timeInForce` and `clientOrderId`. A market buy is sized by `cost`, else by
   * amount times price.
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
    // Built before anything is sent, so an order refused by the checks in `createOrderRequest`
    // never reaches the exchange.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOpenV1Orders(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), this.market(symbol)));
  }

  /** The parameters that are not read are laid over it. The markets must be loaded. */
  createOrderRequest(
    symbol: string,
    givenType: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // Each step returns the parameters without the ones it read, and the next step takes that
    // remainder. Passing an earlier one on would let a handled parameter reach the request a
    // second time.
    const [clientId, afterId] = this.handleParamString2(params, 'clientOrderId', 'clientId');
    const [triggerPrice, afterTrigger] = this.handleParamString2(afterId, 'triggerPrice', 'stopPrice');
    const [isPostOnly, others] = this.handlePostOnly(givenType === 'market', false, afterTrigger);
    // Post-only turns the order into `LIMIT_MAKER`, which has no trigger, so a trigger price or a
    // type other than limit is refused instead of being dropped silently.
    if (isPostOnly && (triggerPrice || !/^limit(_maker)?$/i.test(givenType))) {
      throw new NotSupported(`${this.id} createOrder() supports post-only for plain limit orders only`);
    }
    const type = isPostOnly ? 'LIMIT_MAKER' : givenType;
    const { code, hasPrice, hasTrigger } = this.orderTypeOf(symbol, type, triggerPrice !== undefined);
    // Builds the error without throwing it; the `throw` stays at each check, which also lets the
    // compiler see that the flow ends there.
    const lack = (what: string) =>
      new InvalidOrder(`${this.id} createOrder() requires a ${what} for a ${type} order`);
    if (hasPrice && !this.valueIsDefined(price)) throw lack('price argument');
    // A price given for a type that does not send one goes through this check, because the request
    // below leaves it out.
    if (!hasPrice) this.refuseUnsentPrice('createOrder', type, price);
    // Applies when the caller names a triggered type such as `STOP_LOSS` directly without giving a
    // trigger price.
    if (hasTrigger && triggerPrice === undefined) throw lack('triggerPrice extra param');
    // Only a plain market buy is sized in the quote currency. A market buy with a trigger becomes
    // a stop loss and is sized by `amount`, like the remaining orders.
    const isByCost = type === 'market' && side === 'buy' && !hasTrigger;
    if (!isByCost) this.checkRequiredArgument('createOrder', amount, 'amount');
    const terms = {
      costKeys: ['cost', 'quoteOrderQty'],
      costPlace: '(quote quantity) in the amount argument',
    };
    // For an amount of 2 at a price of 30 the cost is 60, sent as `quoteOrderQty` while `quantity`
    // stays undefined. In the other case the option about the price has no role and is removed, so
    // that it is not sent along.
    const [cost, rest] = isByCost
      ? this.marketBuyCost(amount, price, others, terms)
      : [undefined, this.omit(others, 'createMarketBuyOrderRequiresPrice')];
    // Taken out of `query` because it travels as a number: `ioc` becomes 2. Left in, the word
    // would overwrite that number when `query` is spread last.
    const { timeInForce, ...query } = rest;
    // Serves only as the prefix of a generated client id. A caller's own id wins, and without
    // either the field stays undefined.
    const brokerId = this.safeText(this.options.broker, 'marketType');
    // The underscored symbol is used for every market here, including those whose public data is
    // read from Binance. `query` comes last, so a remaining parameter can replace a field set
    // above it.
    return {
      symbol: `${market.baseId}_${market.quoteId}`,
      type: code,
      side: side === 'buy' ? 0 : 1,
      clientId: clientId ?? (brokerId && brokerId + this.uuid22()),
      quoteOrderQty: this.costToPrecision(symbol, cost),
      quantity: isByCost ? undefined : this.amountToPrecision(symbol, amount),
      price: hasPrice ? this.priceToPrecision(symbol, price) : undefined,
      stopPrice: this.priceToPrecision(symbol, triggerPrice),
      timeInForce: this.translate(codesOfTimesInForce, this.safeStringUpper(rest, 'timeInForce')),
      ...this.refuseUnreadParameters('createOrder', query),
    };
  }

  /** A trigger makes a stop loss of a market or limit order. The market must list the type that results. */
  private orderTypeOf(symbol: string, type: OrderType, isTriggered: boolean) {
    // With a trigger, `limit` becomes `STOP_LOSS_LIMIT`, which travels as code 4; without one it
    // stays `LIMIT`, code 1.
    const name = isTriggered ? this.translate(triggeredTypes, type.toUpperCase()) : type.toUpperCase();
    const ownType = orderTypes.get(name);
    // The comparison with false matters: a market that lists no order types gives undefined and is
    // not refused, while a list lacking the name is.
    if (
      ownType === undefined ||
      this.safeList(this.market(symbol).info, 'orderTypes')?.includes(name) === false
    ) {
      // If the name is still the caller's own, the type is to blame; if the trigger changed it,
      // the message blames `triggerPrice`.
      throw new InvalidOrder(
        name === type.toUpperCase()
          ? `${this.id} ${type} is not a valid order type for the ${symbol} market`
          : `${this.id} triggerPrice parameter is not allowed for ${symbol} ${type} orders`,
      );
    }
    // Reaching the throw means that the type exists and the market allows it, but that it has no
    // trigger, such as `LIMIT_MAKER`.
    if (!isTriggered || ownType.hasTrigger) return ownType;
    throw new NotSupported(`${this.id} createOrder() does not support a trigger for a ${type} order`);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The id alone identifies the order. `symbol` is not used, so the market of the result has to
    // come from the answer.
    const response = await this.privatePostOpenV1OrdersCancel({ orderId: id, ...params });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data)), 'cancelOrder');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // An empty id is treated as none, which leaves `params` to say which order is meant.
    const response = await this.privateGetOpenV1OrdersDetail({ orderId: id || undefined, ...params });
    return this.parseFoundOrder(this.recordOf(response).data);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    // Uses `market.id`, not the underscored form built for new orders. `params` are spread last
    // and can replace these fields.
    const response = await this.privateGetOpenV1Orders({
      symbol: market.id,
      startTime: since,
      limit,
      ...this.withoutMarketType(params),
    });
    return this.parseOrders(this.listOf(response), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Here `type` selects open orders, not a kind of market. A market type left in `params` would
    // overwrite the 1, hence the removal before the spread.
    return this.fetchOrders(symbol, since, limit, { type: 1, ...this.withoutMarketType(params) });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The same request as for open orders, with 2 selecting the finished ones.
    return this.fetchOrders(symbol, since, limit, { type: 2, ...this.withoutMarketType(params) });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    // Accepts either name and sends the value as `endTime`; taking it out keeps `until` from being
    // sent as well.
    const [endTime, query] = this.handleParamInteger2(params, 'until', 'endTime');
    const request = { symbol: market.id, startTime: since, endTime, limit, ...query };
    return this.parseTrades(
      this.listOf(await this.privateGetOpenV1OrdersTrades(request)),
      market,
      since,
      limit,
    );
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(typesByCode, type);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // The symbol in the answer is looked up with the given market as a fallback, which is what
    // lets `cancelOrder` parse without one.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // The raw code is kept because `parseOrderType` reduces both 1 and 7 to `limit`, and only 7
    // means post-only.
    const type = this.safeStringLower(raw, 'type');
    // Both the code 4 and the word `GTX` become `PO`, so the single comparison for `postOnly`
    // below covers them.
    const timeInForce = this.translate(timesInForce, this.safeString(raw, 'timeInForce'));
    // A `stopPrice` of zero means no trigger and is left out. A missing `executedQty` is taken as
    // nothing filled, and `executedPrice` stands in when there is no `price`.
    const order = {
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString2(raw, 'clientOrderId', 'clientId'),
      timestamp: this.safeInteger(raw, 'createTime'),
      symbol: own.symbol,
      status: this.parseOrderStatus(this.safeString(raw, 'status')),
      type: this.parseOrderType(type),
      side: this.translate(sidesByCode, this.safeStringLower(raw, 'side')),
      timeInForce,
      postOnly: type === '7' || type === 'limit_maker' || timeInForce === 'PO',
      reduceOnly: this.safeBool(raw, 'reduceOnly'),
      price: this.safeString2(raw, 'price', 'executedPrice'),
      triggerPrice: this.omitZero(this.safeString(raw, 'stopPrice')),
      amount: this.safeString(raw, 'origQty'),
      filled: this.safeText(raw, 'executedQty') ?? '0',
      cost: this.safeStringN(raw, ['cummulativeQuoteQty', 'cumQuote', 'executedQuoteQty', 'cumBase']),
      average: this.safeString(raw, 'avgPrice'),
      trades: this.safeRecords(raw, 'fills'),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // The common network name is turned into the exchange's own, so `erc20` is sent as `ETH`.
    const request = {
      asset: currency.id,
      network: this.translate(this.options.networks, network?.toUpperCase()),
    };
    const response = await this.privateGetOpenV1DepositsAddress({ ...request, ...query });
    const address = {
      currency: currency.code,
      network: this.safeText(response.data, 'network'),
      address: this.checkAddress(this.safeText(response.data, 'address')),
      tag: this.safeText(response.data, 'addressTag'),
      info: response,
    };
    // Compares with the network the caller asked for, in its common name, not with the translated
    // id that was sent.
    return this.checkDepositNetwork(address, network);
  }

  /** With `since`, of 90 days at most. Reads `params.until`. */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('privateGetOpenV1Deposits', code, since, limit, params);
  }

  /** With `since`, of 90 days at most. Reads `params.until`. */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('privateGetOpenV1Withdraws', code, since, limit, params);
  }

  private async fetchTransactionHistory(
    endpoint: `privateGetOpenV1${'Deposits' | 'Withdraws'}`,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [until, query] = this.handleParamInteger(params, 'until');
    // With `since` 1,700,000,000,000 and no `until` the end is 1,707,776,000,000; an earlier
    // `until` wins. `Infinity` stands for a missing `until`, so that it never is the smaller one.
    // Without `since` there is nothing to count from and `until` passes unchanged.
    const endTime = since === undefined ? until : Math.min(since + LONGEST_HISTORY, until ?? Infinity);
    const response = await this[endpoint]({
      asset: currency?.id,
      startTime: since,
      endTime,
      limit,
      ...query,
    });
    return this.parseTransactions(this.listOf(response), currency, since, limit);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // Tells `prepareWithdrawal` that this request has fields for both a tag and a network.
    const sends = { tag: true, network: true };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // The network is translated only when one was given. The amount is turned into text by
    // `numberToString`, so that it does not depend on how JavaScript prints very small numbers.
    const response = await this.privatePostOpenV1Withdraws({
      asset: currency.id,
      address,
      amount: this.numberToString(amount),
      addressTag: memo,
      network: network && this.networkCodeToId(network.toUpperCase(), currency.code).toUpperCase(),
      ...query,
    });
    // The whole answer is parsed, not just its `data`: `parseTransaction` finds the id inside
    // `data` but the time beside it.
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response), currency));
  }

  parseTransactionStatusByType(status: Str, type?: Str): Str {
    // The type is needed because the codes overlap: 1 is `ok` for a deposit but `canceled` for a
    // withdrawal. Without a type no table is found.
    return this.translate(this.safeDict(transactionStatuses, type ?? ''), status);
  }

  /** Reads an entry of a history, or the whole answer to a withdrawal. The name of its time tells which way it went. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const arrived = this.safeInteger(raw, 'insertTime');
    const created = this.safeInteger2(raw, 'createTime', 'timestamp');
    // `insertTime` alone means a deposit, `createTime` or `timestamp` alone a withdrawal. With
    // both or neither the time decides nothing.
    const typeByTime =
      arrived && created ? undefined : arrived ? 'deposit' : created ? 'withdrawal' : undefined;
    const withdrawalId = this.safeText(raw.data, 'withdrawId');
    // A withdrawal id inside `data` is the strongest sign, then a stated `type`, and the time is
    // the last resort. The result also selects the table for the status.
    const type = withdrawalId ? 'withdrawal' : (this.safeText(raw, 'type') ?? typeByTime);
    const code = this.safeCurrencyCode(this.safeStringN(raw, ['asset', 'coin', 'fiatCurrency']), currency);
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'addressTag');
    const fee = this.safeNumberN(raw, ['transactionFee', 'totalFee', 'fee']);
    // A `txId` of "Internal transfer 123" is reduced to "123". The fee is taken to be in the
    // transaction's own currency, which is named only when there is a fee.
    return this.withDatetimes({
      id: this.safeText(raw, 'id') ?? withdrawalId,
      txid: this.safeString(raw, 'txId')?.replace('Internal transfer ', ''),
      timestamp: arrived ?? created,
      updated: this.safeInteger2(raw, 'successTime', 'updateTime'),
      network: this.safeString(raw, 'network'),
      address,
      addressTo: address,
      addressFrom: undefined,
      tag,
      tagTo: tag,
      tagFrom: undefined,
      type,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatusByType(this.safeString(raw, 'status'), type),
      internal: this.safeInteger(raw, 'transferType') !== undefined,
      comment: undefined,
      fee: { currency: fee === undefined ? undefined : code, cost: fee, rate: undefined },
      info: raw,
    });
  }

  /** The exchange's own lists come as `{ data: { list } }`, or as `{ data }`. */
  private listOf(response: unknown): Dict[] {
    // Binance's bare arrays are not passed through here, since the rows are looked for under
    // `data` only.
    const { data } = this.recordOf(response);
    return this.itemsOf(Array.isArray(data) ? data : this.safeList(data, 'list'));
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const baseUrl = this.safeString(this.urls.api.rest, group);
    if (baseUrl === undefined) {
      throw new NotSupported(`${this.id} does not have a testnet/sandbox URL for ${group} endpoints`);
    }
    const url = `${baseUrl}/${path}`;
    // Has to precede the test for `private`: the stream paths belong to the group `binance` and
    // would otherwise be sent as plain public requests.
    if (path === 'userDataStream' || path === 'listenKey') return streamKeyRequest(this, url, method, params);
    if (group !== 'private') return { url: this.withQuery(url, params), method };
    this.checkRequiredCredentials();
    // The time window is added before encoding, so that it is part of the query text handed over
    // for signing.
    return signedQueryRequest(this, url, method, this.urlencode(withTimeWindow(this, params)));
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    body: string,
    response: any,
  ): undefined {
    // The status and the raw body come first, so a refusal found there decides the error before
    // the code in the parsed answer is examined.
    checkStatusAndFilters(this, httpCode, reason, body);
    checkCodeAndMessage(this, response, body);
  }
}
