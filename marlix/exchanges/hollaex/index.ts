/*
 * Translates between a unified trading interface and the HollaEx v2 REST endpoints. Most calls
 * load the markets first, send a request through an endpoint method typed from the api table, then
 * hand the raw records to a parse method that builds the unified structure. Markets, currencies
 * and withdrawal fees all come from one constants answer and are read without loading markets.
 * Order, trade, deposit and withdrawal histories share the range fields built by rangeOf(). sign()
 * puts the parameters into a query or a body and adds expiring signature headers to private
 * requests, while checkResponse() turns error statuses into exceptions.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, OrderNotFound } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  Order,
  OrderBook,
  OrderBooks,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Tickers,
  Trade,
  Transaction,
} from '../../base/records.ts';
import { bodyOf, expiringHeaders } from '../../protocols/signatures/expiring.ts';
import { splitTaggedAddress, taggedAddress } from '../../protocols/records/taggedAddress.ts';
import {
  api,
  errorStatuses,
  errorTexts,
  features,
  networks,
  networksById,
  orderStatuses,
  transactionFlags,
} from './tables.ts';

/**
 * Serves both as the page size of paged candle calls and as the default window of a single call,
 * so the two stay in step.
 */
const CANDLES_PER_REQUEST = 500;

/**
 * Shared by five list rules, two of them through ofOrders, so a change here reaches orders,
 * trades, deposits and withdrawals alike.
 */
const byTime = { most: 100, days: Infinity, turns: { page: 'page' } };
/** No document tells whether orders are chosen by their start or by their last change. */
const ofOrders = { ...byTime, ofChanges: true };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface HollaexApi extends Endpoints<typeof api> {}
/**
 * Declaration merging joins this empty class to the interface of the same name, which lets
 * subclasses call methods such as publicGetTicker() with types. The compiler does not check that
 * the methods exist at run time.
 */
export class HollaexApi extends Exchange {}

/** HollaEx: spot markets; a tag stands behind its address and a colon. */
export class hollaex extends HollaexApi {
  /**
   * Lays this exchange's settings over those of the base class; deepExtend() merges nested
   * records, so only differences need to stand here. The api-expires option is worked out from the
   * timeout at the moment of this call, in whole seconds: 10000 ms gives 10. A later change of the
   * timeout leaves the value already computed as it is.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'hollaex',
      name: 'HollaEx',
      countries: ['KR'],
      version: 'v2',
      rateLimit: 250,
      pro: true,
      orderRules: { types: 'any' },
      listRules: {
        fetchClosedOrders: ofOrders,
        fetchDeposits: byTime,
        fetchMyTrades: byTime,
        fetchOpenOrders: { most: 100 },
        fetchOrders: ofOrders,
        fetchTrades: { most: Infinity, picks: 'until' },
        fetchWithdrawals: byTime,
      },
      has: {
        ...supports(`
          spot cancelAllOrders cancelOrder createLimitBuyOrder createLimitSellOrder createMarketBuyOrder
          createMarketSellOrder createOrder createPostOnlyOrder createStopLimitOrder createStopMarketOrder
          createStopOrder fetchBalance fetchClosedOrders fetchCurrencies fetchDepositAddresses fetchDeposits
          fetchDepositWithdrawFees fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrder fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrderBooks fetchOrders fetchTicker fetchTickers fetchTrades fetchTradingFees
          fetchWithdrawal fetchWithdrawals sandbox withdraw`),
        ...emulates('fetchDepositAddress'),
        ...lacks(`
          swap future option addMargin createReduceOnlyOrder fetchBorrowRateHistories fetchBorrowRateHistory
          fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddressesByNetwork fetchFundingHistory
          fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV fetchIsolatedBorrowRate
          fetchIsolatedBorrowRates fetchLeverage fetchMarginMode fetchMarkOHLCV fetchOpenInterestHistory
          fetchPosition fetchPositionMode fetchPositions fetchPositionsRisk fetchPremiumIndexOHLCV fetchTradingFee
          fetchTransactions fetchTransfer fetchTransfers reduceMargin setLeverage setMarginMode setPositionMode
          transfer`),
      },
      timeframes: { '1m': '1m', '5m': '5m', '15m': '15m', '1h': '1h', '4h': '4h', '1d': '1d', '1w': '1w' },
      urls: {
        api: { rest: 'https://api.hollaex.com' },
        test: { rest: 'https://api.sandbox.hollaex.com' },
        www: 'https://hollaex.com',
        doc: 'https://apidocs.hollaex.com',
      },
      api,
      fees: { trading: { tierBased: true, percentage: true, taker: 0.001, maker: 0.001 } },
      options: { 'api-expires': Math.trunc(this.timeout / 1000), networks, networksById },
      features,
      exceptions: { exact: errorStatuses, broad: errorTexts },
    });
  }

  /**
   * Does not call loadMarkets(), unlike the methods that need a market id for their request.
   */
  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetConstants(params);
    // The same answer also holds the coins, which fetchCurrencies() reads with a request of its
    // own.
    return this.parseMarkets(response.pairs);
  }

  /**
   * Precision is taken from the exchange's increments, so it is a step such as 0.01 and not a
   * count of decimals. The name becomes the market id, which later requests send as their symbol
   * and by which order books and trades are keyed in the answers.
   */
  override parseMarket(raw: Dict): Market {
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      baseId: this.safeString(raw, 'pair_base'),
      quoteId: this.safeString(raw, 'pair_2'),
      active: this.safeBool(raw, 'active'),
      precision: {
        amount: this.safeNumber(raw, 'increment_size'),
        price: this.safeNumber(raw, 'increment_price'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'min_size'), max: this.safeNumber(raw, 'max_size') },
        price: { min: this.safeNumber(raw, 'min_price'), max: this.safeNumber(raw, 'max_price') },
      },
      created: this.parse8601(raw.created_at),
      info: raw,
    });
  }

  /**
   * Like fetchMarkets(), this works before any market is loaded.
   */
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.publicGetConstants(params);
    return this.parseCurrencies(response.coins);
  }

  /**
   * Builds the networks from withdrawal_fees alone, so a chain without an entry there is not
   * listed for the currency.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    // The keys are network ids and the values describe the chain. The currency code goes along to
    // networkIdToCode(), since the code of a network may depend on the currency.
    const chains = this.entriesOf(raw.withdrawal_fees).map(([networkId, chain]) =>
      this.safeNetwork({
        id: networkId,
        network: this.networkIdToCode(networkId, code),
        active: this.safeBool(chain, 'active'),
        fee: this.withdrawalFeeOf(chain),
        info: chain,
      }),
    );
    // Any raw type but 'blockchain' becomes 'other'. The upper withdrawal limit is the entry under
    // key 0 of withdrawal_limits, and no lower one is given. Networks are keyed by unified code,
    // so ids that translate to the same code, such as 'eth' and 'ETH', would share one key.
    return this.safeCurrencyStructure({
      id,
      code,
      numericId: this.safeInteger(raw, 'id'),
      name: this.safeString(raw, 'fullname'),
      type: raw.type === 'blockchain' ? 'crypto' : 'other',
      active: this.safeBool(raw, 'active'),
      deposit: this.safeBool(raw, 'allow_deposit'),
      withdraw: this.safeBool(raw, 'allow_withdrawal'),
      fee: this.safeNumber(raw, 'withdrawal_fee'),
      precision: this.safeNumber(raw, 'increment_unit'),
      limits: {
        amount: { min: this.safeNumber(raw, 'min'), max: this.safeNumber(raw, 'max') },
        withdraw: { min: undefined, max: this.safeNumber(raw.withdrawal_limits, 0) },
      },
      networks: this.indexBy(chains, 'network'),
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The caller's params are spread last and so win over the fields set here; the other requests
    // of this class mostly follow the same order.
    const response = await this.publicGetTicker({ symbol: market.id, ...params });
    // The market goes along so that the ticker can be assigned to it even if the record carries no
    // symbol.
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The wanted symbols are settled before the request. They are not sent: the answer is filtered
    // afterwards in parseTickers().
    const wanted = this.marketSymbols(symbols);
    return this.parseTickers(await this.publicGetTickers(params), wanted);
  }

  /**
   * Expects a record keyed by market id, not a list, and so takes the entries apart before
   * parsing. The filter runs on unified symbols, after each ticker has received its own.
   */
  override parseTickers(response: Dict, symbols?: Strings, params: Dict = {}): Tickers {
    // The key identifies the market; '-' is the separator between base and quote in an id such as
    // 'btc-usdt'.
    const parse = ([id, raw]: [string, Dict]) => this.parseTicker(raw, this.safeMarket(id, undefined, '-'));
    return this.filterByArrayTickers(
      this.parseEach(this.entriesOf(response), parse, params),
      'symbol',
      symbols,
    );
  }

  /**
   * Takes the time from either 'time' or 'timestamp', as raw tickers may carry it under one name
   * or the other.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '-');
    // Prices and volume stay strings up to safeTicker(), which keeps their decimals from being
    // rounded as floating point numbers on the way.
    const ticker = {
      symbol: own.symbol,
      timestamp: this.parse8601(this.safeString2(raw, 'time', 'timestamp')),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      open: this.safeString(raw, 'open'),
      close: this.safeString(raw, 'close'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'volume'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetOrderbook({ symbol: market.id, ...params });
    // The answer is keyed by market id even for a single market, so the book has to be picked out
    // first. Without such a key, undefined is passed on, which parseTimedOrderBook() accepts.
    return this.parseTimedOrderBook(this.safeDict(response, market.id), market.symbol);
  }

  override async fetchOrderBooks(symbols?: Strings, limit?: Int, params: Dict = {}): Promise<OrderBooks> {
    await this.loadMarkets();
    // The symbol comes from the key of each entry, since the book is parsed without looking for a
    // market in it.
    const books = this.entriesOf(await this.publicGetOrderbooks(params)).map(([id, raw]) =>
      this.parseTimedOrderBook(raw, this.safeSymbol(id, undefined, '-')),
    );
    return this.indexBy(books, 'symbol');
  }

  /**
   * Shared by the single and the many-book request, so both read the date text of the book in the
   * same way.
   */
  private parseTimedOrderBook(raw: Dict | undefined, symbol: string): OrderBook {
    return this.parseOrderBook(raw, symbol, this.parse8601(this.safeString(raw, 'timestamp')));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTrades({ symbol: market.id, ...params });
    // Neither since nor limit is sent with the request; both take effect only here, on the trades
    // that came back under the market's id.
    return this.parseTrades(this.safeList(response, market.id), market, since, limit);
  }

  /**
   * Reads public trades as well as the account's own. Order id and fee are simply left undefined
   * where the raw trade has none.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '-');
    const datetime = this.safeText(raw, 'timestamp');
    const fee = this.safeText(raw, 'fee');
    // The fee record is made only if there is a fee text. Zero as text, '0', is truthy in
    // JavaScript, so a trade that cost nothing still keeps its fee and currency.
    return this.safeTrade(
      {
        timestamp: this.parse8601(datetime),
        datetime,
        symbol: own.symbol,
        order: this.safeString(raw, 'order_id'),
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fee_coin')) },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Paged calls leave here, before a window is computed, and hand over the caller's since, limit
    // and params untouched.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        CANDLES_PER_REQUEST,
      );
    }
    // The limit is passed as undefined on purpose of the window: it is sized by the default of 500
    // candles, which at '1h' stands for 1800000 seconds. The caller's limit is applied later, by
    // parseOHLCVs().
    const { start, until, query } = this.candleWindow(timeframe, since, undefined, params, {
      defaultLimit: CANDLES_PER_REQUEST,
      inSeconds: true,
    });
    // Both ends are in seconds, and the end falls back to the present second, so the request has a
    // closed range even if the caller gives no until.
    const request = {
      symbol: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      from: start,
      to: until ?? this.seconds(),
    };
    // The window may hold more candles than were asked for; since and limit cut the parsed list
    // down.
    return this.parseOHLCVs(
      await this.publicGetChart({ ...request, ...query }),
      market,
      timeframe,
      since,
      limit,
    );
  }

  /**
   * The position in the array carries the meaning: time, open, high, low, close, volume. The raw
   * time is a date text and becomes milliseconds.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.parse8601(raw.time),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  /**
   * Reads the fees of tier '1' and applies them to all loaded markets; the tier of the account is
   * not looked up.
   */
  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetTiers(params);
    // The empty default keeps the reads of fees.maker and fees.taker below from throwing if the
    // tier or its fees are absent.
    const fees = this.safeDict(this.safeDict(response, '1'), 'fees', {});
    // Maker and taker are records keyed by market id. Each market's result carries the whole fee
    // record of the tier as its info.
    return this.tradingFeesOfMarkets((market) => ({
      info: fees,
      maker: this.safeFraction(fees.maker, market.id),
      taker: this.safeFraction(fees.taker, market.id),
      percentage: true,
      tierBased: true,
    }));
  }

  override async fetchBalance(params: Dict = {}) {
    // parseBalance() walks the currencies by id, so they have to be loaded before it runs.
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetUserBalance(params));
  }

  /**
   * The answer is flat, with the currency id inside the field names: for 'btc' the code reads
   * btc_available and btc_balance. It therefore goes through the known currencies instead of the
   * answer, and an amount in a currency that is not loaded does not appear in the result.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response, timestamp: this.parse8601(response.updated_at) };
    for (const id of this.keys(this.currencies_by_id)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(response, `${id}_available`),
        total: this.safeString(response, `${id}_balance`),
      });
    }
    return this.safeBalance(balance);
  }

  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOrder(request);
    // The market of the call fills in where the answer names no symbol. An order must come out
    // with an id, or requireOrderId() steps in.
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  /**
   * Builds the body of an order without sending it. Market id and precision are looked up by
   * symbol, so markets must be loaded first.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // These names are taken out here so that they do not stay in rest, which would carry them on
    // to refuseUnreadParameters(). A parameter that is newly supported has to be removed in the
    // same way.
    const { triggerPrice, stopPrice, stop, meta, post_only, ...rest } = params;
    const isMarket = type === 'market';
    // The flag may stand in meta or beside it. With || a false in meta does not hide a true
    // post_only at the top level.
    const [isPostOnly, query] = this.handlePostOnly(
      isMarket,
      this.safeBool(meta, 'post_only') || post_only,
      rest,
    );
    // Of the types, only 'limit' demands a price; a market order drops its price below even if the
    // caller gave one.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    // The first trigger name that is set wins: { stopPrice: 90, stop: 80 } sends 90. For a
    // post-only order meta is copied before the flag is added, so the caller's other meta fields
    // are kept and the caller's object is not changed.
    return {
      symbol: this.marketId(symbol),
      side,
      size: this.parseNumber(this.amountToPrecision(symbol, amount)),
      type,
      price: isMarket ? undefined : this.parseNumber(this.priceToPrecision(symbol, price)),
      stop: this.parseNumber(this.priceToPrecision(symbol, triggerPrice ?? stopPrice ?? stop)),
      meta: isPostOnly ? { ...meta, post_only: true } : meta,
      ...this.refuseUnreadParameters('createOrder', query),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateDeleteOrder({ order_id: id, ...params });
    // No market is passed, so the symbol of the result rests on what the answer names.
    return this.requireOrderId(this.parseOrder(response), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // One request clears one market, and its id is read right below, so a symbol is required. This
    // call stands in for loadMarkets() here.
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    return this.parseOrders(await this.privateDeleteOrderAll({ symbol: market.id, ...params }), market);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetOrder({ order_id: id, ...params });
    const order = this.parseOrder(this.recordOf(response));
    // An empty answer still parses into an order, only without an id. That is the sign of an
    // unknown order, and it becomes an exception here instead of a hollow result.
    if (order.id) return order;
    throw new OrderNotFound(`${this.id} fetchOrder() could not find order id ${id}`);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.fetchOrder(id, symbol, params);
  }

  /**
   * Open and closed orders come through here too; they differ only in the open field that they put
   * into params.
   */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the field is undefined and the request is not narrowed to a market.
    const request = { symbol: market?.id, ...this.rangeOf(since, limit, params) };
    const response = await this.privateGetOrders(request);
    // The start for the local filter comes from startOfCaller(), not straight from since as in
    // fetchMyTrades(), because it is unknown which time of an order the exchange compares.
    return this.parseOrders(response.data, market, this.startOfCaller(params, since), limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The open field stands before params, so a caller's own value for it would win; the same
    // holds for closed orders.
    return this.fetchOrders(symbol, since, limit, { open: true, ...params });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { open: false, ...params });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = { symbol: market?.id, ...this.rangeOf(since, limit, params) };
    const response = await this.privateGetUserTrades(request);
    // The range was already sent, and since and limit are applied once more to the parsed trades.
    return this.parseTrades(response.data, market, since, limit);
  }

  /** The part of a list that is wanted, with the caller's other parameters. */
  private rangeOf(since: Int, limit: Int, params: Dict): Dict {
    // Takes until, or its other name till, out of params, so that it is sent only as end_date.
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // With a start, the oldest entries are asked for first, so that a limit keeps those next to
    // since and a caller can move forward from there. Only undefined is tested, so a since of 0
    // also sets 'asc'. Without a start, the order is left to the exchange.
    return {
      limit,
      order: since === undefined ? undefined : 'asc',
      start_date: this.iso8601(since),
      end_date: this.iso8601(until),
      ...query,
    };
  }

  /**
   * A partly filled order, 'pfilled', comes out as 'open', because the rest of it can still trade.
   */
  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * Reads answers to creating, canceling and fetching alike, so the market is optional. Without
   * the flag in meta, postOnly is false and not undefined.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '-');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        timestamp: this.parse8601(raw.created_at),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        postOnly: this.safeBool(raw.meta, 'post_only', false),
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'stop'),
        amount: this.safeString(raw, 'size'),
        filled: this.safeString(raw, 'filled'),
        info: raw,
      },
      own,
    );
  }

  override async fetchDepositAddresses(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Network is taken out of params here, since the request knows no such filter and the choice
    // is made locally.
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // Without a network each one passes. Entries without an address are dropped before parsing, so
    // they do not reach checkAddress() and spoil the whole list. An empty codes list is truthy and
    // matches nothing; only an absent one means all currencies.
    const isWanted = (raw: Dict) => {
      const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
      const isOnNetwork = !network || this.isSameNetwork(this.safeString(raw, 'network'), network, code);
      return isOnNetwork && this.safeText(raw, 'address') && (!codes || codes.includes(code));
    };
    const response = await this.privateGetUser(query);
    return this.parseDepositAddresses(this.safeRecords(response, 'wallet').filter(isWanted));
  }

  /**
   * Splits the tag off the address: 'abc:123' gives address 'abc' and tag '123'. The network stays
   * the exchange's own id and is not translated.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const [address, tag] = splitTaggedAddress(this.safeString(raw, 'address'));
    return {
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      network: this.safeText(raw, 'network'),
      address: this.checkAddress(address),
      tag,
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('privateGetUserDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('privateGetUserWithdrawals', code, since, limit, params);
  }

  /**
   * Deposits and withdrawals differ only in their endpoint. The narrow type of that argument keeps
   * this[endpoint] a typed call.
   */
  private async fetchTransactionHistory(
    endpoint: 'privateGetUserDeposits' | 'privateGetUserWithdrawals',
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Without a code no currency is sent, and the history covers all of them.
    const response = await this[endpoint]({ currency: currency?.id, ...this.rangeOf(since, limit, params) });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  /** By the id of its transaction, or by its own among the newest 100; without a status if there is none. */
  override async fetchWithdrawal(id: string | number, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // First attempt: the id is taken for the transaction's id, and the exchange does the search.
    const response = await this.privateGetUserWithdrawals({
      transaction_id: id,
      currency: currency?.id,
      ...params,
    });
    const raw = this.recordOf(response.data);
    if (!this.isEmpty(raw)) return this.parseTransaction(raw, currency);
    // Second attempt: no start is given, so rangeOf() sets no ascending order, and the list can be
    // searched for the withdrawal's own id.
    const newest = await this.fetchWithdrawals(code, undefined, 100, params);
    // Parsed ids are strings while the caller may give a number, so 42 has to be compared as '42'.
    const found = newest.find((withdrawal) => withdrawal.id === String(id));
    // An empty record has no flags and would parse as 'pending', which would claim a withdrawal
    // that nobody found. The status is therefore overwritten.
    return found ?? { ...this.parseTransaction(raw, currency), status: undefined };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // Checked before anything is sent, as the network goes into the request as a required part.
    if (networkId === undefined)
      throw new ArgumentsRequired(`${this.id} withdraw() requires a network parameter`);
    // There is no field for a tag: it is joined to the address here, the reverse of what
    // splitTaggedAddress() does when reading.
    const request = {
      currency: currency.id,
      amount,
      address: taggedAddress(address, memo),
      network: networkId,
    };
    const response = await this.privatePostUserWithdrawal({ ...request, ...query });
    const withdrawal = this.parseTransaction(response, currency);
    // If the answer has no id of its own, the transaction's id takes its place before the check.
    // fetchWithdrawal() accepts either kind.
    return this.requireWithdrawalId({ ...withdrawal, id: withdrawal.id ?? withdrawal.txid });
  }

  /**
   * The flags are tried in the order of the table, and only a strict true counts: { status: false,
   * dismissed: true } gives 'canceled'. With none set the transaction is 'pending'. A fee of 0 is
   * kept, because the test is for undefined and not for a falsy value.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const own = this.safeCurrency(this.safeString(raw, 'currency'), currency);
    const [address, tag] = splitTaggedAddress(this.safeString(raw, 'address'));
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'transaction_id'),
      timestamp: this.parse8601(raw.created_at),
      updated: this.parse8601(raw.updated_at),
      type: this.safeString(raw, 'type'),
      amount: this.safeNumber(raw, 'amount'),
      currency: own.code,
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      status: transactionFlags.find(([flag]) => raw[flag] === true)?.[1] ?? 'pending',
      comment: this.safeString(raw, 'message'),
      fee:
        fee === undefined
          ? undefined
          : { currency: this.safeCurrencyCode(this.safeString(raw, 'fee_coin'), own), cost: fee },
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    const response = await this.publicGetConstants(params);
    // 'symbol' names the field of a raw coin that holds its currency id.
    return this.parseDepositWithdrawFees(this.recordsOf(response.coins), codes, 'symbol');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    // A chain may name a currency of its own in 'symbol'; the entry's currency is the fallback for
    // translating the network id.
    const chains = this.entriesOf(raw.withdrawal_fees).map(([id, chain]) => ({
      network: this.networkIdToCode(
        id,
        this.safeCurrencyCode(this.safeString(chain, 'symbol'), currency),
      )?.toUpperCase(),
      fee: this.withdrawalFeeOf(chain),
    }));
    // A fee is reported only where withdrawals are explicitly allowed, so a missing flag counts
    // the same as false.
    const withdraw =
      raw.allow_withdrawal === true
        ? { fee: this.safeNumber(raw, 'withdrawal_fee'), percentage: false }
        : { fee: undefined, percentage: undefined };
    // The order matters: withdraw comes after the spread and replaces whatever feesOfChains() put
    // there.
    return { ...this.feesOfChains(raw, chains), withdraw };
  }

  /** The fee on one chain may stand for the whole entry. */
  private withdrawalFeeOf(chain: unknown): Num {
    // A chain is either a record such as { value: 0.001 } or the bare fee 0.001; both give the
    // same number.
    return this.isDictionary(chain) ? this.safeNumber(chain, 'value') : this.parseNumber(chain);
  }

  /**
   * Fields that do not fill the path travel in the body for POST and in the query for GET and
   * DELETE. The signature covers the path with its query, without the host, and so the same
   * address string must serve for the URL and for signing.
   */
  override sign(path: string, group: string, method: string, params: Dict): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const isPost = method === 'POST';
    const address = this.withQuery(`/${this.version}/${filledPath}`, isPost ? {} : fields);
    const url = this.urls.api.rest + address;
    // Public requests end here, so they work without any credentials.
    if (group === 'public') return { url, method };
    this.checkRequiredCredentials();
    // The option api-expires goes before expires, and the timeout in seconds is the last resort.
    const lifetime =
      this.safeInteger(this.options, 'api-expires') ?? this.safeInteger(this.options, 'expires');
    // A moment in seconds, not a duration: at 1700000000 with a lifetime of 10 it is 1700000010.
    const expires = this.seconds() + (lifetime ?? Math.trunc(this.timeout / 1000));
    // The text is made once, then both signed and sent; encoding the fields a second time could
    // yield a text that no longer fits the signature.
    const body = isPost ? bodyOf(fields) : undefined;
    const headers = expiringHeaders(this.apiKey!, this.secret!, { method, address, expires, body });
    return {
      url,
      method,
      body,
      headers: { ...headers, ...(isPost && { 'Content-type': 'application/json' }) },
    };
  }

  override checkResponse(response: Dict, message: string, httpCode: number) {
    // Statuses outside 400 to 503 are left alone here, both ends of the range being included in
    // the check.
    if (httpCode < 400 || httpCode > 503) return;
    // The message text is matched by its parts against the broad table, the status as a whole
    // against the exact one.
    this.throwMatchedException(
      message,
      { broad: this.safeString(response, 'message'), exact: String(httpCode) },
      null,
    );
  }
}
