/*
 * Turns the unified calls of the base class into HTTP requests to one spot exchange and reads the
 * answers back as unified records. A typical fetch loads the markets, resolves the symbol, calls
 * an operation derived from the `api` table, and hands the `result` of the answer to a parser.
 * sign() builds the URL and login of a request, and handleErrors() turns a refused one into a
 * typed error. Some endpoints take the text id of a market such as "btc_usdt" and others its
 * number, so parseMarket() keeps both. The markets must be loaded before a symbol can be resolved.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, BadSymbol, OrderNotFound } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import {
  api,
  apiFolder,
  exceptions,
  features,
  fieldsOfRoles,
  options,
  orderStatuses,
  orderTypes,
  transactionStatuses,
  transactionTypes,
} from './tables.ts';

/** No list can begin or end at a time. */
const byTime = { most: 100, picks: 'since until' };
/**
 * For candles and public trades, whose requests carry neither `since` nor `limit`; both go to the
 * parser of the answer instead.
 */
const ofAnyLength = { most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitteamApi extends Endpoints<typeof api> {}
/**
 * The interface and the class share a name, so TypeScript merges them, and a call such as
 * publicGetTradeApiMarlixPairs() type-checks without a body here. Renaming one without the other
 * breaks that.
 */
export class BitteamApi extends Exchange {}

/** BIT.TEAM: spot markets; key and secret are a plain login, and many requests name a market by its number. */
export class bitteam extends BitteamApi {
  /**
   * The keys of `urls.api` must match the groups of the `api` table, because sign() looks up the
   * host by group. In `has`, a later spread wins over an earlier one for the same name. The fees
   * are fractions: 0.002 of a trade worth 1000 is 2.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitteam',
      name: 'BIT.TEAM',
      countries: ['UK'],
      version: 'v2.0.6',
      rateLimit: 1,
      orderRules: { types: 'any' },
      listRules: {
        fetchCanceledOrders: byTime,
        fetchClosedOrders: byTime,
        fetchDepositsWithdrawals: byTime,
        fetchMyTrades: byTime,
        fetchOHLCV: ofAnyLength,
        fetchOpenOrders: byTime,
        fetchOrders: byTime,
        fetchTrades: ofAnyLength,
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder createOrder fetchBalance fetchCanceledOrders fetchClosedOrders
          fetchCurrencies fetchDepositsWithdrawals fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrders fetchTicker fetchTickers fetchTrades fetchTransactions`),
        ...lacks(`
          cancelOrders createDepositAddress createOrderWithTakeProfitAndStopLoss
          createOrderWithTakeProfitAndStopLossWs createPostOnlyOrder createStopLimitOrder createStopMarketOrder
          createStopOrder deposit editOrder fetchAccounts fetchBidsAsks fetchClosedOrder fetchDeposit
          fetchDepositAddress fetchDepositAddresses fetchDepositAddressesByNetwork fetchDeposits
          fetchDepositWithdrawFee fetchDepositWithdrawFees fetchL3OrderBook fetchLedger fetchOpenOrder
          fetchOrderBooks fetchOrderTrades fetchStatus fetchTime fetchTradingFee fetchTradingFees
          fetchTradingLimits fetchTransactionFee fetchTransactionFees fetchTransfers fetchVolatilityHistory
          fetchWithdrawal fetchWithdrawals fetchWithdrawalWhitelist repayMargin signIn transfer withdraw ws`),
      },
      timeframes: { '1m': '1', '5m': '5', '15m': '15', '1h': '60', '1d': '1D' },
      urls: {
        api: { history: 'https://history.bit.team', public: 'https://bit.team', private: 'https://bit.team' },
        www: 'https://bit.team',
        doc: 'https://bit.team/trade/api/documentation',
      },
      api,
      fees: { trading: { feeSide: 'get', tierBased: false, percentage: true, maker: 0.002, taker: 0.002 } },
      options,
      features,
      exceptions,
    });
  }

  /**
   * Needs no loaded markets, unlike the calls that take a symbol: the entries of `result.pairs`
   * are what the markets are built from.
   */
  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetTradeApiMarlixPairs(params);
    return this.parseMarkets(this.safeList(response.result, 'pairs'));
  }

  /**
   * The name "btc_usdt" is split into the base id "btc" and the quote id "usdt"; without a name
   * both stay undefined. `numericId` must be kept, since creating an order, cancelling by market
   * and listing own trades send that number and not the name.
   */
  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'name');
    const [baseId, quoteId] = id?.split('_') ?? [];
    // For a pair quoted in USDT the table gives true, and `limit_usd` becomes the least cost. For
    // a pair quoted in BTC nothing is found and the minimum stays undefined, because a sum in
    // dollars would be misread as one in BTC.
    const isInUsd = this.safeBool(this.options.currenciesValuedInUsd, this.safeCurrencyCode(quoteId));
    return this.buildMarket({
      id,
      numericId: this.safeInteger(raw, 'id'),
      baseId,
      quoteId,
      active: this.safeBool(raw, 'active'),
      precision: { amount: this.safeTickSize(raw, 'baseStep'), price: this.safeTickSize(raw, 'quoteStep') },
      limits: { cost: { min: isInUsd ? this.safeNumber(raw.settings, 'limit_usd') : undefined } },
      created: this.parse8601(this.safeString(raw, 'timeStart')),
      info: raw,
    });
  }

  /**
   * Joins two lists: the currencies themselves and a second one that tells whether deposits and
   * withdrawals are open. The caller's `params` go to the first request.
   */
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.publicGetTradeApiCurrencies(params);
    // Indexed by the same number that a currency carries as `id`, so that the entry of a currency
    // is found by key in the step below.
    const statuses = this.indexBy(
      this.recordsOf(await this.publicGetTradeApiCmcAssets()),
      'unified_cryptoasset_id',
    );
    // A currency with no entry in the second list still gets parsed, with its deposit and withdraw
    // states left unknown.
    const currencies = this.safeRecords(response.result, 'currencies').map((raw) =>
      this.parseCurrency(raw, this.safeDict(statuses, this.safeString(raw, 'id', ''))),
    );
    return this.indexBy(currencies, 'code');
  }

  /** Whether the currency can come and go stands in its entry of another list. */
  override parseCurrency(raw: Dict, status?: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    const { txLimits } = raw;
    // Shared by the currency and its networks, which are spread from it below. The spread is
    // shallow, so the nested `limits` is one object for them, and changing it for one network
    // would change it for the others. `active` falls back to false, while the deposit and withdraw
    // flags have no fallback, so unknown stays distinct from closed.
    const terms = {
      active: this.safeBool(raw, 'active', false),
      deposit: this.safeBool(status, 'depositStatus'),
      withdraw: this.safeBool(status, 'withdrawStatus'),
      limits: {
        amount: { min: undefined, max: undefined },
        withdraw: {
          min: this.safeNumber(txLimits, 'minWithdraw'),
          max: this.safeNumber(txLimits, 'maxWithdraw'),
        },
        deposit: { min: this.safeNumber(txLimits, 'minDeposit'), max: undefined },
      },
      info: raw,
    };
    // The fee of a currency with one chain is a number; else there is one for each chain.
    const chain = this.safeText(raw, 'blockChain');
    const fees = this.safeValue(txLimits, 'withdrawCommissionFixed');
    // Both forms become one map from chain to fee. With `blockChain` "Tron" and a fee of 5 it is {
    // Tron: 5 }; without a `blockChain`, a map such as { Ethereum: 10, Tron: 1 } is taken as it
    // stands. If there is neither, the map is empty and the currency has no networks.
    const feesByChain = chain ? { [chain]: fees } : this.safeDict(txLimits, 'withdrawCommissionFixed', {});
    // The key of the map is the exchange's own name of a chain; it stays as `id`, and its unified
    // code becomes `network`, by which the networks are indexed below.
    const networks = Object.entries(feesByChain).map(([networkId, fee]) =>
      this.safeNetwork({
        ...terms,
        id: networkId,
        network: this.networkIdToCode(networkId, code),
        fee,
        precision: this.safeTickSize(raw, 'decimals'),
      }),
    );
    // The step of the currency comes from `precision`, while that of its networks comes from
    // `decimals`; the two fields may differ.
    return this.safeCurrencyStructure({
      ...terms,
      id,
      numericId: this.safeInteger(raw, 'id'),
      code,
      name: code,
      type: this.safeString(raw, 'type'),
      precision: this.safeTickSize(raw, 'precision'),
      networks: this.indexBy(networks, 'network'),
    });
  }

  /**
   * The market id fills {name} in the path. `params` is spread last, so a caller's own `name`
   * would win.
   */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTradeApiPairName({ name: market.id, ...params });
    return this.parseTicker(this.safeDict(response.result, 'pair', {}), market);
  }

  /**
   * The summary is a bare list with no `result` around it. A dictionary in its place gives no
   * tickers instead of being read as a list.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetTradeApiCmcSummary();
    return this.parseTickers(this.isDictionary(response) ? [] : response, symbols);
  }

  /** Reads a market with its book, or a line of the summary. */
  override parseTicker(raw: Dict, market?: Market) {
    // The summary names its market in `trading_pairs`, which is lowered before the lookup, so
    // "BTC_USDT" finds "btc_usdt". The answer for a single market relies on the market passed in.
    const own = this.safeMarket(this.safeStringLower(raw, 'trading_pairs'), market);
    const hasBook = this.isArray(raw.bids) && this.isArray(raw.asks);
    // With a book, its first bid and first ask give price and quantity. A line of the summary has
    // prices alone, so both volumes stay undefined. An empty side of the book gives an undefined
    // entry, and its price and volume are then missing too.
    const [bid, ask] = hasBook
      ? [raw.bids[0], raw.asks[0]]
      : [{ price: raw.highest_bid }, { price: raw.lowest_ask }];
    // Where two keys are given, the first belongs to the answer for one market and the second to
    // the summary.
    const ticker = {
      symbol: own.symbol,
      high: this.safeString2(raw, 'highPrice24', 'highest_price_24h'),
      low: this.safeString2(raw, 'lowPrice24', 'lowest_price_24h'),
      bid: this.safeString(bid, 'price'),
      bidVolume: this.safeString(bid, 'quantity'),
      ask: this.safeString(ask, 'price'),
      askVolume: this.safeString(ask, 'quantity'),
      close: this.safeString2(raw, 'lastPrice', 'last_price'),
      percentage: this.safeString2(raw, 'change24', 'price_change_percent_24h'),
      baseVolume: this.safeString2(raw, 'volume24', 'base_volume'),
      quoteVolume: this.safeString2(raw, 'quoteVolume24', 'quote_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /**
   * The answer is the book itself, not wrapped in `result`, and its `timestamp` is passed on
   * unchanged.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTradeApiCmcOrderbookPair({ pair: market.id, ...params });
    return this.parseOrderBook(response, market.symbol, this.safeInteger(response, 'timestamp'));
  }

  /**
   * Candles come from the `history` group, which has a host of its own. The timeframe is
   * translated first: "1h" is sent as "60" and "1d" as "1D". The request asks for no range, so
   * `since` and `limit` are applied while the answer is parsed.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { pairName: market.id, resolution: this.translate(this.timeframes, timeframe) };
    const response = await this.historyGetApiTwHistoryPairNameResolution({ ...request, ...params });
    return this.parseOHLCVs(this.safeList(response.result, 'data'), market, timeframe, since, limit);
  }

  /**
   * `t` counts seconds and a unified candle starts with milliseconds: 1700000000 becomes
   * 1700000000000.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeTimestamp(raw, 't'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }

  /**
   * The list of trades is the whole answer here, whereas the user's own trades lie under
   * `result.trades`.
   */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTradeApiCmcTradesPair({ pair: market.id, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  /**
   * The market is named by its number; without a symbol `pairId` is undefined. `since` is not
   * sent, so it sifts the trades that came back and cannot reach further into the past.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetTradeApiMarlixTradesOfUser({
      pairId: market?.numericId,
      limit,
      ...params,
    });
    return this.parseTrades(this.safeList(response.result, 'trades'), market, since, limit);
  }

  /** An own trade names the user's role, counts in seconds, and has the side of its taker. */
  override parseTrade(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    // The role tells the two kinds of trade apart. A public trade has none, and so it gets no
    // order id and no fee.
    const role = this.safeText(raw, 'isCurrentSide');
    const fields = this.safeDict(fieldsOfRoles, role ?? '');
    const side = this.safeString2(raw, 'side', 'type');
    // For a maker this reads `feeMaker`, for a taker `feeTaker`. The guard is needed because
    // `fields` is undefined for a trade without a known role.
    const fee = fields && this.safeDict(raw, fields.fee);
    // An own trade with role "maker", side "buy" and timestamp 1700000000 comes out as a "sell" at
    // 1700000000000: the taker bought, so the user sold. With role "taker" the side stays "buy".
    // The timestamp of a public trade is already in milliseconds and is left as it is.
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'trade_id'),
        order: fields && this.safeString(raw, fields.order),
        timestamp: role ? this.safeTimestamp(raw, 'timestamp') : this.safeInteger(raw, 'timestamp'),
        symbol: own.symbol,
        side: role === 'maker' ? this.translate({ buy: 'sell', sell: 'buy' }, side) : side,
        takerOrMaker: role,
        price: this.safeString(raw, 'price'),
        amount: this.safeString2(raw, 'quantity', 'base_volume'),
        cost: this.safeString(raw, 'quote_volume'),
        fee: this.feeOf(fee),
        info: raw,
      },
      own,
    );
  }

  /**
   * Serves trades and orders alike. A missing fee passes through as undefined, so it stays
   * distinct from a fee of zero; the cost stays a string to keep its digits.
   */
  private feeOf(raw: Dict | undefined): Dict | undefined {
    return (
      raw && {
        cost: this.safeString(raw, 'amount'),
        currency: this.safeCurrencyCode(this.safeString(raw, 'symbol')),
      }
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetTradeApiMarlixBalance(params));
  }

  override parseBalance(response: Dict) {
    // The time is that of the local clock at parsing, not one told by the exchange.
    const balance = { info: response, timestamp: this.milliseconds() };
    // `result` is keyed by currency, but `free`, `used` and `total` can stand beside those keys.
    // They are dropped first, or they would be read as three more currencies.
    for (const [id, raw] of this.entriesOf(this.omit(response.result, 'free', 'used', 'total'))) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id.toLowerCase()), {
        free: this.safeString(raw, 'free'),
        used: this.safeString(raw, 'used'),
        total: this.safeString(raw, 'total'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * The checks come before the request, so a bad parameter, a missing price or a market without a
   * number throws before anything is ordered. What is left of `params` is spread over the request
   * and wins over the fields built here.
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
    const query = this.refuseUnreadParameters('createOrder', this.withoutMarketType(params));
    const isLimit = type === 'limit';
    // A price for another type than "limit" would be left out of the request below, so it is
    // refused and not silently dropped.
    if (!isLimit) this.refuseUnsentPrice('createOrder', type, price);
    else if (!this.valueIsDefined(price)) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price argument for a limit order`);
    }
    // Amount and price are rounded to the steps of the market, so the order may differ slightly
    // from what the caller passed.
    const request = {
      pairId: this.pairIdOf(market),
      type,
      side,
      amount: this.amountToPrecision(symbol, amount),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
    };
    const response = await this.privatePostTradeApiMarlixOrdercreate({ ...request, ...query });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.result), market));
  }

  /** A cancel of all orders that lost this number might hit every market. */
  private pairIdOf(market: Market): string {
    const pairId = this.safeString(market, 'numericId');
    // Throwing is the point: an undefined `pairId` would vanish from the request, and the exchange
    // would have to decide what was meant.
    if (pairId === undefined) throw new BadSymbol(`${this.id} does not know the number of ${market.symbol}`);
    return pairId;
  }

  /**
   * The id alone names the order, so `symbol` is not needed.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { result } = await this.privatePostTradeApiMarlixCancelorder({ id, ...params });
    // Comes before the parsing, so that a cancel the answer does not confirm is not handed back as
    // an order.
    this.requireOrderProof(result, 'cancelOrder');
    return this.parseOrder(this.recordOf(result));
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // "0" asks for the orders of every market and is sent when the caller gave no symbol. A symbol
    // whose number is unknown throws in pairIdOf() and does not fall back to "0".
    const pairId = market ? this.pairIdOf(market) : '0';
    const response = await this.privatePostTradeApiMarlixCancelAllOrder({ pairId, ...params });
    // One order is returned for the whole cancel, however many orders it hit; the answer is kept
    // in its `info`.
    return [this.parseOrder(this.recordOf(response.result), market)];
  }

  /**
   * A 404 from this path is turned into OrderNotFound by handleErrors(), which reads the id back
   * out of the URL.
   */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetTradeApiMarlixOrderId({ id, ...params });
    return this.parseFoundOrder(response.result, market);
  }

  /**
   * Also does the work of the three calls below: they pass a `type` in `params`, which replaces
   * "all" because `params` is spread last. This endpoint takes the text id of the market, not its
   * number.
   */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = { type: 'all', pair: market?.id, limit };
    const response = await this.privateGetTradeApiMarlixOrdersOfUser({
      ...request,
      ...this.withoutMarketType(params),
    });
    return this.parseOrders(this.safeList(response.result, 'orders'), market, since, limit);
  }

  /**
   * A market type in `params` is removed before the spread, as it would overwrite "active" under
   * the same key `type`. fetchOrders() filters once more, so the words sent from here must not be
   * names of market types.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { type: 'active', ...this.withoutMarketType(params) });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { type: 'closed', ...this.withoutMarketType(params) });
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { type: 'cancelled', ...this.withoutMarketType(params) });
  }

  /**
   * Several words share one meaning: "accepted", "created" and "executing" are all "open".
   */
  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  /**
   * Reads the answers to creating, cancelling and fetching alike. `createdAt` is a date text and
   * is preferred; without it `timestamp` is read as seconds. `timeInForce` and `postOnly` are
   * fixed values and are not read from the answer.
   */
  override parseOrder(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'orderCid'),
        timestamp: this.parse8601(this.safeString(raw, 'createdAt')) ?? this.safeTimestamp(raw, 'timestamp'),
        lastUpdateTimestamp: this.parse8601(this.safeString(raw, 'updatedAt')),
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(raw, 'type')),
        side: this.safeString(raw, 'side'),
        timeInForce: 'GTC',
        postOnly: false,
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'stopPrice'),
        amount: this.safeString(raw, 'quantity'),
        filled: this.safeString(raw, 'executed'),
        fee: this.feeOf(this.safeDict(raw, 'fee')),
        info: raw,
      },
      own,
    );
  }

  /**
   * The currency is sent by its number. As `since` is not sent, it is applied to the transactions
   * that came back.
   */
  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetTradeApiTransactionsOfUser({
      currency: currency?.numericId,
      limit,
      ...params,
    });
    return this.parseTransactions(this.safeList(response.result, 'transactions'), currency, since, limit);
  }

  parseTransactionType(type: Str): Str {
    return this.translate(transactionTypes, type);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /** An amount that counts the smallest units, as one of whole coins: 12345 with 2 decimals is "123.45". */
  parseValueToPricision(container: Dict, key: string, precisionContainer: Dict, precisionKey: string): Str {
    // The count of decimals becomes a unit, "2" giving "0.01", and the amount is multiplied by it
    // as a string. A float product could lose digits of a large count of small units.
    const unit = this.parsePrecision(this.safeText(precisionContainer, precisionKey));
    return Precise.stringMul(this.safeString(container, key), unit);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const rawCurrency = this.safeDict(raw, 'currency', {});
    const code = this.safeCurrencyCode(this.safeString(rawCurrency, 'symbol'), currency);
    // The first link of the currency serves as a fallback for the chain when the transaction
    // itself names none.
    const [link] = this.safeRecords(rawCurrency, 'links');
    const chain = this.safeText(raw, 'blockChain') ?? this.safeString(link, 'blockChain');
    // Unlike the timestamps of own trades, this one is taken as milliseconds. The amount counts
    // smallest units, so it has to pass through the currency's `decimals` before it becomes a
    // number.
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw.params, 'tx_id'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      type: this.parseTransactionType(this.safeString(raw, 'type')),
      currency: code,
      network: this.networkIdToCode(chain, code),
      amount: this.parseNumber(this.parseValueToPricision(raw, 'amount', rawCurrency, 'decimals')),
      addressFrom: this.safeString(raw, 'sender'),
      addressTo: this.safeString(raw, 'recipient'),
      tag: this.safeString(raw, 'message'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      comment: this.safeString(raw, 'description'),
      internal: false,
      info: raw,
    });
  }

  /**
   * The operations keep the names of the table even if the option sends them to another folder,
   * because the folder is swapped here. The replacement is a function so that a "$" in the option
   * is taken literally. A path without the folder stays as it is.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    const ownPath = path.replace(apiFolder, () => this.options.apiFolder);
    // The placeholders such as {id} are filled from `params`; the fields left over go to the query
    // or the body.
    const [filledPath, fields] = this.resolvePath(ownPath, params);
    const url = `${this.urls.api[group]}/${filledPath}`;
    if (group !== 'private') return { url: this.withQuery(url, fields), method };
    this.checkRequiredCredentials();
    // Basic login is the key and secret joined by a colon in Base64. That can be decoded by
    // anyone, so the encoded text has to be kept as secret as its parts.
    const login = this.keepSecret(this.stringToBase64(`${this.apiKey}:${this.secret}`));
    const headers = { Authorization: `Basic ${login}`, 'Content-Type': 'application/json' };
    // A POST carries its fields as JSON in the body, while a private GET has them in the query.
    if (method === 'POST') return { url, method, headers, body: this.json(fields) };
    return { url: this.withQuery(url, fields), method, headers };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: Dict | undefined,
  ) {
    if (!response || httpCode === 200) return;
    // A 404 is told apart by its URL before the message is looked at. A path ending in
    // "/order/123" gives the order id "123"; if the marker is absent, split() leaves one part and
    // the id is undefined. The folder must be the one sign() put into the URL. Other 404s go on to
    // the tables below.
    if (httpCode === 404) {
      const [, orderId] = url.split(`/${this.options.apiFolder}/order/`);
      const [, pair] = url.split('/cmc/orderbook/');
      if (orderId && method === 'GET') throw new OrderNotFound(`${this.id} order ${orderId} not found`);
      if (pair) throw new BadSymbol(`${this.id} symbolId ${pair} not found`);
    }
    // `message` is matched by fragments and `code` by its full value.
    const keys = { broad: this.safeString(response, 'message'), exact: this.safeString(response, 'code') };
    this.throwMatchedException(`${this.id} ${body}`, keys);
  }
}
