/*
 * Connects the library's common exchange methods to the REST interface of Coinbase Exchange. A
 * typical call loads the markets, turns a symbol or code into the exchange's id, calls an endpoint
 * operation named after the `api` table, and hands the raw answer to a parse method. On the way
 * out, sign places the parameters in the query or the body and adds credentials to private calls;
 * on the way back, request turns an answer with a `message` into an error. Linked Coinbase
 * accounts are kept in `options` after their first use, and transfers depend on the list of
 * accounts being loaded first.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import {
  ArgumentsRequired,
  BadResponse,
  ExchangeError,
  InvalidAddress,
  NotSupported,
} from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Account,
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Market,
  Num,
  OHLCV,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
  Transaction,
} from '../../base/records.ts';
import { passphraseRequest } from '../../protocols/signatures/passphrase.ts';
import {
  api,
  exceptions,
  features,
  fees,
  ledgerTypes,
  listRules,
  networks,
  orderStatuses,
} from './tables.ts';

/**
 * Serves twice: as the limit of a single candle window, and as the page size when fetchOHLCV reads
 * several pages.
 */
const MOST_CANDLES = 300;
/** Longer windows are refused. */
const candleTerms = {
  defaultLimit: MOST_CANDLES,
  maxLimit: MOST_CANDLES,
  endsInLastCandle: true,
  cutsLongRange: true,
};
const PAGE_SIZE = 100;
/** Without a start the ledger covers one day only. */
const LEDGER_START = Date.UTC(1970, 0, 2);

/**
 * The endpoints between which fetchTicker can be switched. They name the last price differently,
 * which is why parseTicker looks for `price` and then for `last`.
 */
const tickerEndpoints = ['publicGetProductsIdTicker', 'publicGetProductsIdStats'] as const;
/**
 * The spellings under which a caller may give a trigger price. createOrderRequest reads the price
 * through this list and also removes these names from the other parameters, so a new spelling
 * belongs here.
 */
const triggerNames = ['stopPrice', 'stop_price', 'triggerPrice'];

/** Whether a withdrawal goes to its address, and not to an account that the parameters name. */
const isOnChain = ({ payment_method_id, coinbase_account_id }: Dict) =>
  !payment_method_id && !coinbase_account_id;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinbaseexchangeApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name above. The two names must stay
 * equal, or calls such as this.publicGetTime lose their types.
 */
export class CoinbaseexchangeApi extends Exchange {}

/** Coinbase Exchange: spot markets, with one account for each currency. */
export class coinbaseexchange extends CoinbaseexchangeApi {
  override describe(): Dict {
    // The placeholder is filled from `hostname` when sign builds the address. The sandbox host has
    // no placeholder and so does not follow that setting.
    const host = 'https://api.{hostname}';
    const sandboxHost = 'https://api-public.sandbox.exchange.coinbase.com';
    // The timeframes are in seconds because fetchOHLCV sends them as the granularity: '1h' goes
    // out as 3600. `fees` is spread into markets by parseMarket, and `options` also holds what
    // createDepositAddress remembers.
    return this.deepExtend(super.describe(), {
      id: 'coinbaseexchange',
      name: 'Coinbase Exchange',
      countries: ['US'],
      rateLimit: 100,
      hostname: 'exchange.coinbase.com',
      userAgent: this.userAgents.chrome,
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId', 'client_oid'] } },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          CORS cancelAllOrders cancelOrder createDepositAddress createOrder createStopLimitOrder
          createStopOrder fetchAccounts fetchBalance fetchClosedOrders fetchCurrencies fetchDeposits
          fetchDepositsWithdrawals fetchLedger fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrders fetchOrderTrades fetchPaymentMethods fetchTicker fetchTickers
          fetchTime fetchTrades fetchTradingFees fetchWithdrawals withdraw`),
        ...emulates('fetchTransactions'),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs createPostOnlyOrder
          createStopMarketOrder fetchDepositAddress fetchTradingFee fetchVolatilityHistory repayMargin`),
      },
      timeframes: { '1m': 60, '5m': 300, '15m': 900, '1h': 3600, '6h': 21600, '1d': 86400 },
      urls: {
        api: { public: host, private: host },
        test: { public: sandboxHost, private: sandboxHost },
        www: 'https://exchange.coinbase.com',
        doc: 'https://docs.cdp.coinbase.com/exchange/docs/welcome',
        fees: 'https://exchange.coinbase.com/fees',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      fees,
      commonCurrencies: { CGLD: 'CELO' },
      options: { networks },
      features,
      exceptions,
    });
  }

  override async fetchTime(params: Dict = {}) {
    // `epoch` counts seconds, while the library works in milliseconds, so 1700000000 becomes
    // 1700000000000.
    return this.safeTimestamp(await this.publicGetTime(params), 'epoch');
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetCurrencies(params));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'id');
    const code = this.safeCurrencyCode(id);
    // The same two field names occur in the details of a currency and in each of its networks, so
    // one reader serves both levels.
    const withdrawalLimits = (terms: Dict) => ({
      min: this.safeNumber(terms, 'min_withdrawal_amount'),
      max: this.safeNumber(terms, 'max_withdrawal_amount'),
    });
    // `contract` is added after safeNetwork has run, so it is in the result whatever that method
    // does with fields it does not know.
    const chains = this.safeRecords(raw, 'supported_networks').map((chain) => ({
      ...this.safeNetwork({
        id: chain.id,
        name: chain.name,
        network: this.networkIdToCode(this.safeString(chain, 'id'), code),
        active: chain.status === 'online',
        limits: { withdraw: withdrawalLimits(chain) },
        info: chain,
      }),
      contract: this.safeText(chain, 'contract_address'),
    }));
    // The networks are keyed by their common code, not by the exchange's id. listedNetworkId
    // relies on this when it searches the keys for the network of a withdrawal.
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: this.safeString(raw.details, 'type'),
      active: raw.status === 'online',
      precision: this.safeNumber(raw, 'max_precision'),
      limits: {
        amount: { min: this.safeNumber(raw.details, 'min_size'), max: undefined },
        withdraw: withdrawalLimits(raw.details),
      },
      networks: this.indexBy(chains, 'network'),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetProducts(params));
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'id');
    // The id holds both currencies: 'BTC-USD' gives the base 'BTC' and the quote 'USD'. Without an
    // id both stay undefined, and the destructuring still works thanks to the empty list.
    const [baseId, quoteId] = id?.split('-') ?? [];
    // The general trading fees come first in the literal, so fields of the market itself win over
    // equal names.
    return this.buildMarket({
      ...this.fees.trading,
      id,
      baseId,
      quoteId,
      margin: this.safeBool(raw, 'margin_enabled'),
      active: raw.status === 'online',
      precision: {
        amount: this.safeNumber(raw, 'base_increment'),
        price: this.safeNumber(raw, 'quote_increment'),
      },
      limits: { cost: { min: this.safeNumber(raw, 'min_market_funds') } },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The endpoint comes from the parameters or from the option `fetchTickerMethod`, and the
    // choice is kept out of the query that is sent.
    const [method, query] = this.handleMethodAndParams(params, 'fetchTicker', tickerEndpoints, {
      usual: this.options.fetchTickerMethod,
    });
    return this.parseTicker(this.recordOf(await this[method]({ id: market.id, ...query })), market);
  }

  /** Only the last prices: they are those of each market's newest candle. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The answer maps a market id to its candles, newest first. The first candle is an array,
    // which sends parseTicker down its branch for arrays; a market without candles passes an empty
    // array and gets no last price.
    const tickers = this.entriesOf(await this.publicGetProductsSparkLines(params)).map(([id, candles]) =>
      this.parseTicker(this.safeList(candles, 0, []), this.safeMarket(id, undefined, '-')),
    );
    return this.filterByArrayTickers(tickers, 'symbol', wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // An array is a candle from fetchTickers, not a ticker record. Index 4 is its closing price,
    // and the time is that of parsing, since the candle's own time marks its period and not the
    // quote.
    if (Array.isArray(raw)) {
      return this.safeTicker(
        { timestamp: this.milliseconds(), last: this.safeString(raw, 4), info: raw },
        market,
      );
    }
    const ticker = {
      timestamp: this.parse8601(raw.time),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      open: this.safeString(raw, 'open'),
      last: this.safeString2(raw, 'price', 'last'),
      baseVolume: this.safeString(raw, 'volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The level stands before the parameters, so a caller can ask for another depth of the book by
    // passing `level`.
    const response = await this.publicGetProductsIdBook({ id: market.id, level: 2, ...params });
    return { ...this.parseOrderBook(response, market.symbol), nonce: this.safeInteger(response, 'sequence') };
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not part of the request. It is applied in parseTrades, to the trades that this
    // one answer contains.
    const response = await this.publicGetProductsIdTrades({ id: market.id, limit, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'product_id'), market, '-');
    const liquidity = this.safeText(raw, 'liquidity');
    // A missing liquidity leaves this empty, and with it the fee rate below, which is read from
    // the market under the name 'taker' or 'maker'.
    const takerOrMaker = liquidity && (liquidity === 'T' ? 'taker' : 'maker');
    // A public trade names the side of the maker.
    const isOwnSide = Boolean(raw.order_id || (raw.maker_order_id && raw.taker_order_id));
    // The comparison below keeps the side of an own trade and turns that of a public one. A public
    // 'buy' gives true === false and so becomes 'sell'; a public 'sell' gives false === false and
    // becomes 'buy'. An own 'buy' stays 'buy'.
    const side = this.safeText(raw, 'side');
    // The cost is found under a key built from the quote currency: for 'USD' it is `usd_value`. A
    // market without a known quote gets no cost from the record.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.parse8601(this.safeString2(raw, 'time', 'created_at')),
        symbol: own.symbol,
        side: side && ((side === 'buy') === isOwnSide ? 'buy' : 'sell'),
        takerOrMaker,
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        cost: own.quoteId && this.safeString(raw, `${own.quoteId.toLowerCase()}_value`),
        fee: {
          cost: this.safeString2(raw, 'fill_fees', 'fee'),
          currency: own.quote,
          rate: takerOrMaker && this.safeString(own, takerOrMaker),
        },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paging is settled before anything else is read from the parameters, since the paged call
    // needs them whole, `until` included.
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
    const market = this.market(symbol);
    // Both spellings of the end are taken out here. `query` is spread last into the request, so an
    // `end` left in it would replace the end of the computed window.
    const [until, query] = this.handleParamInteger2(params, 'until', 'end');
    // Without a window the newest candles come.
    const isOpen = (since ?? until) === undefined;
    const window = isOpen ? undefined : this.candleWindow(timeframe, since, limit, { until }, candleTerms);
    // A timeframe missing from the table is sent as it was given, so a caller can pass a
    // granularity directly.
    const response = await this.publicGetProductsIdCandles({
      id: market.id,
      granularity: this.safeInteger(this.timeframes, timeframe) ?? timeframe,
      start: this.iso8601(window?.start),
      end: this.iso8601(window?.end),
      ...query,
    });
    // Where a window was computed, its own count of candles limits the result; the caller's limit
    // applies only to a request without a window.
    return this.parseOHLCVs(response, market, timeframe, since, window?.count ?? limit);
  }

  /** The exchange's order is time, low, high, open, close, volume. */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    // The columns are put into the library's order of time, open, high, low, close, volume. A row
    // [60, 1, 4, 2, 3, 9] becomes [60000, 2, 4, 1, 3, 9]: the open comes from index 3 and the low
    // from index 1.
    return [
      this.safeTimestamp(row, 0),
      this.safeNumber(row, 3),
      this.safeNumber(row, 2),
      this.safeNumber(row, 1),
      this.safeNumber(row, 4),
      this.safeNumber(row, 5),
    ];
  }

  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseAccounts(await this.privateGetAccounts(params), params);
  }

  override parseAccount(raw: Dict): Account {
    return {
      id: this.safeString(raw, 'id'),
      type: undefined,
      code: this.safeCurrencyCode(this.safeString(raw, 'currency')),
      info: raw,
    };
  }

  /**
   * Finds the account of a currency for endpoints that take an account id. If several accounts
   * share the code, the last one listed is used. No match raises an error, so callers can rely on
   * getting an id.
   */
  private async accountIdOf(methodName: string, { code }: Currency): Promise<string> {
    const id = (await this.loadAccounts()).findLast((account) => account.code === code)?.id;
    if (id === undefined)
      throw new ExchangeError(`${this.id} ${methodName}() could not find account id for ${code}`);
    return id;
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetAccounts(params));
  }

  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    // Accounts and balances come from the same endpoint: each account is one currency, and its
    // `available`, `hold` and `balance` become free, used and total.
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'hold'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetFees(params);
    // The account has one pair of rates, which goes to every market. The callback builds a new
    // record at each call, so markets do not share the record, though `info` is the same answer in
    // all of them.
    return this.tradingFeesOfMarkets(() => ({
      info: response,
      maker: this.safeNumber(response, 'maker_fee_rate'),
      taker: this.safeNumber(response, 'taker_fee_rate'),
      percentage: true,
      tierBased: true,
    }));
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
    const response = await this.privatePostOrders(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    return this.requireOrderId(this.parseOrder(this.recordOf(response), this.market(symbol)));
  }

  /**
   * Builds the order without sending it. Each step takes the parameters it knows out of the
   * remainder and passes the rest on; what is left at the end goes to refuseUnreadParameters. A
   * newly supported parameter must therefore be taken out along the way.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The trigger names are dropped from the remainder here, but the price itself is read further
    // down from the untouched `params`.
    const { postOnly, post_only, marginMode, ...afterFlags } = this.omit(params, triggerNames);
    if (marginMode)
      throw new NotSupported(`${this.id} createOrder() does not support the parameter marginMode`);
    const [clientOrderId, afterId] = this.handleParamString2(afterFlags, 'clientOrderId', 'client_oid');
    const [timeInForce, afterTime] = this.handleParamString2(afterId, 'timeInForce', 'time_in_force');
    // Post-only can be asked for by either flag or through the time in force, so this has to come
    // after `timeInForce` has been read.
    const isPostOnly = this.isPostOnly(type === 'market', postOnly || post_only, { timeInForce });
    const [quantities, rest] = this.quantitiesOfOrder(symbol, type, side, amount, price, afterTime);
    const stopPrice = this.priceToPrecision(symbol, this.safeStringN(params, triggerNames));
    // A trigger is accepted with a limit order, but not with a market order, and the call fails
    // before anything is sent.
    if (stopPrice && type === 'market') {
      throw new NotSupported(`${this.id} createOrder() only stop limit orders are supported`);
    }
    // With a trigger price, a buy is marked 'entry' and a sell 'loss'; without one, both stop
    // fields stay empty. 'PO' is the library's own time in force, so it is not sent as such and
    // `post_only` carries the wish. That flag is either true or left out, not false.
    return {
      type,
      side,
      product_id: this.marketId(symbol),
      client_oid: clientOrderId,
      stop: stopPrice && (side === 'buy' ? 'entry' : 'loss'),
      stop_price: stopPrice,
      time_in_force: timeInForce?.toUpperCase() === 'PO' ? undefined : timeInForce,
      post_only: isPostOnly || undefined,
      ...quantities,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** A market order goes by its cost as soon as that is known. Other types bring their own fields. */
  private quantitiesOfOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price: Num,
    params: Dict,
  ): [Dict, Dict] {
    // A limit order needs both numbers, so a missing price is refused before any rounding to the
    // market's precision.
    if (type === 'limit') {
      this.checkRequiredArgument('createOrder', price, 'price');
      return [
        { price: this.priceToPrecision(symbol, price), size: this.amountToPrecision(symbol, amount) },
        params,
      ];
    }
    this.refuseUnsentPrice('createOrder', type, price);
    if (type !== 'market') return [{}, params];
    // A market order is sent with either `funds` or `size`, not both. With a cost of 50 the
    // request holds funds of 50 and the amount is left out; if no cost can be determined, the
    // amount goes out as the size.
    const [givenCost, query] = this.handleParamString2(params, 'cost', 'funds');
    const cost = this.marketOrderCost(side, amount, price, givenCost);
    if (cost === undefined) return [{ size: this.amountToPrecision(symbol, amount) }, query];
    return [{ funds: this.costToPrecision(symbol, cost) }, query];
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // A client order id takes the place of `id`, which is then not sent at all. The symbol is
    // optional and merely adds the product to the request.
    const [clientOrderId, query] = this.handleParamString2(params, 'clientOrderId', 'client_oid');
    const request = { product_id: this.marketOrNull(symbol)?.id, ...query };
    const response = clientOrderId
      ? await this.privateDeleteOrdersClientClientOid({ client_oid: clientOrderId, ...request })
      : await this.privateDeleteOrdersId({ id, ...request });
    return this.safeOrder({ info: response });
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // Without a symbol the request names no product. The answer is not split into orders: one
    // order record carries it whole in `info`.
    const response = await this.privateDeleteOrders({ product_id: this.marketOrNull(symbol)?.id, ...params });
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // As in cancelOrder, a client order id decides the endpoint and `id` is then ignored.
    const [clientOrderId, query] = this.handleParamString2(params, 'clientOrderId', 'client_oid');
    const response = clientOrderId
      ? await this.privateGetOrdersClientClientOid({ client_oid: clientOrderId, ...query })
      : await this.privateGetOrdersId({ id, ...query });
    return this.parseFoundOrder(response);
  }

  /**
   * Also does the work of fetchOrders and fetchClosedOrders, which differ only in the `status`
   * they pass. A change to the filter or the paging here reaches all three.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOpenOrders', params)) {
      return this.fetchPaginatedCallDynamic('fetchOpenOrders', symbol, since, limit, params, PAGE_SIZE);
    }
    const market = this.marketOrNull(symbol);
    // The status is read but not removed, so rangeOf still passes it on to the exchange.
    const { status } = params;
    const response = await this.privateGetOrders({
      product_id: market?.id,
      ...this.rangeOf(since, limit, params),
    });
    // Unless it is asked for a status, the exchange also lists orders that are done, but not settled.
    const isWanted = (raw: Dict) => status || this.parseOrderStatus(raw.status ?? 'open') === 'open';
    const start = this.startOfCaller(params, since);
    // A given status lets every record through the filter, even 'all'. Without one, only records
    // whose translated status is open remain, and a record with no status counts as open.
    return this.parseOrders(this.recordsOf(response).filter(isWanted), market, start, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The default comes before the caller's parameters, so a `status` given by the caller wins.
    return this.fetchOpenOrders(symbol, since, limit, { status: 'all', ...params });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOpenOrders(symbol, since, limit, { status: 'done', ...params });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before the markets are loaded, so a call without a symbol fails without a request.
    this.checkRequiredArgument('fetchMyTrades', symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, params, PAGE_SIZE);
    }
    const market = this.market(symbol);
    const response = await this.privateGetFills({
      product_id: market.id,
      ...this.rangeOf(since, limit, params),
    });
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // An order's fills are requested by its id alone; `since` and `limit` are applied to the
    // answer.
    return this.parseTrades(await this.privateGetFills({ order_id: id, ...params }), market, since, limit);
  }

  /** The part of a history that is wanted, with the caller's other parameters. */
  private rangeOf(since: Int, limit: Int, params: Dict): Dict {
    const [until, query] = this.handleParamInteger2(params, 'until', 'end_date');
    // The caller's remaining parameters come last, so a `start_date` among them replaces the one
    // made from `since`.
    return { limit, start_date: this.iso8601(since), end_date: this.iso8601(until), ...query };
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'product_id'), market, '-');
    const status = this.parseOrderStatus(this.safeString(raw, 'status'));
    const fee = this.safeString(raw, 'fill_fees');
    // An order that ended by cancellation is reported by the exchange as done, so `done_reason` is
    // needed to tell it from a filled one. The amount falls back on the filled size, which matters
    // for orders placed by `funds`, where no size was sent. Without `fill_fees` there is no fee
    // record.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'client_oid'),
        timestamp: this.parse8601(raw.created_at),
        status: status === 'closed' && raw.done_reason === 'canceled' ? 'canceled' : status,
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side: this.safeString(raw, 'side'),
        timeInForce: this.safeText(raw, 'time_in_force'),
        postOnly: this.safeBool(raw, 'post_only'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'stop_price'),
        amount: this.safeString2(raw, 'size', 'filled_size'),
        filled: this.safeString(raw, 'filled_size'),
        cost: this.safeString(raw, 'executed_value'),
        fee: fee && { cost: fee, currency: own.quote },
        info: raw,
      },
      own,
    );
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    if (code === undefined) throw new ArgumentsRequired(`${this.id} fetchLedger() requires a code param`);
    await this.loadMarkets();
    const currency = this.currency(code);
    const id = await this.accountIdOf('fetchLedger', currency);
    // The fixed start fills in for a missing `since` in the request only. parseLedger below still
    // gets the caller's own value, so no filter is added that the caller did not ask for.
    const range = this.rangeOf(since ?? LEDGER_START, limit, params);
    const response = await this.privateGetAccountsIdLedger({ id, ...range });
    // The entries are labelled with the currency whose account was queried, so that each one
    // carries its code when it is parsed.
    const entries = this.recordsOf(response).map((raw) => ({ ...raw, currency: currency.code }));
    return this.parseLedger(entries, currency, since, limit);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const [side, amount] = this.sideAndSize(this.safeString(raw, 'amount'));
    const type = this.parseLedgerEntryType(this.safeString(raw, 'type'));
    // Transfers and other entries keep different details. A transfer fills both accounts and
    // refers to a `profile_transfer_id`; for other types this is undefined, which leaves the
    // accounts empty and makes `order_id` the reference.
    const transfer = type === 'transfer' ? raw.details : undefined;
    return this.safeLedgerEntry(
      {
        id: this.safeString(raw, 'id'),
        timestamp: this.parse8601(raw.created_at),
        type,
        direction: side === 'sell' ? 'out' : 'in',
        account: this.safeString(transfer, 'from'),
        referenceAccount: this.safeString(transfer, 'to'),
        referenceId: this.safeString(raw.details, transfer ? 'profile_transfer_id' : 'order_id'),
        amount,
        after: this.safeString(raw, 'balance'),
        status: 'ok',
        info: raw,
      },
      currency,
    );
  }

  override async fetchPaymentMethods(params: Dict = {}): Promise<Dict[]> {
    return this.privateGetPaymentMethods(params);
  }

  /** The parameter `id` names an account in place of the code. `since` is in epoch milliseconds. */
  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Has to come before the transfers are parsed, because their currency is looked up in
    // `accountsById`, also when no single account is requested.
    await this.loadAccounts();
    const [givenId, others] = this.handleParamString(params, 'id');
    const query = this.withEndOfTransfers(others);
    // A given account id outranks the code: no currency is resolved then, and the id is used as it
    // is. With neither, the transfers of all accounts are requested.
    const currency = givenId ? undefined : this.currencyOrNull(code);
    const id = currency ? await this.accountIdOf('fetchDepositsWithdrawals', currency) : givenId;
    const response = id
      ? await this.privateGetAccountsIdTransfers({ id, limit, ...query })
      : await this.privateGetTransfers({ limit, ...query });
    // Only its account tells the currency of a transfer.
    const transfers = this.recordsOf(response).map((raw) => {
      const account = this.safeDict(this.accountsById, id || raw.account_id);
      // The account's code comes first, and the caller's code is used where the account is not in
      // the list.
      return { ...raw, currency: account?.code ?? code };
    });
    return this.parseTransactions(transfers, currency, since, limit);
  }

  /** The exchange knows only the end of a range, which it leaves out. It is told where a whole history is read. */
  private withEndOfTransfers(params: Dict): Dict {
    // A request outside such a history keeps its parameters as they are.
    if (!this.isPartOfHistory(params)) return params;
    const [until, query] = this.handleParamInteger(params, 'until');
    return { after: this.iso8601(until), ...query };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The type is a default that comes before the caller's parameters, as it is in
    // fetchWithdrawals.
    return this.fetchDepositsWithdrawals(code, since, limit, { type: 'deposit', ...params });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsWithdrawals(code, since, limit, { type: 'withdraw', ...params });
  }

  /** The address belongs to the linked Coinbase account of the currency. No `network` can be chosen. */
  override async createDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const query = this.withoutNetwork('createDepositAddress', currency, params, 'sole');
    // Both the list and its index are requested or built once and then reused from `options`. To
    // read the accounts anew, both entries must be cleared; clearing the list alone would leave
    // the old index in use.
    this.options.coinbaseAccounts ??= this.recordsOf(await this.privateGetCoinbaseAccounts());
    this.options.coinbaseAccountsByCurrencyId ??= this.indexBy(this.options.coinbaseAccounts, 'currency');
    // The index uses the exchange's own ids, not the common codes. The currency known as CELO, for
    // instance, is looked up here as CGLD.
    const account = this.safeDict(this.options.coinbaseAccountsByCurrencyId, currency.id);
    if (account === undefined) {
      throw new InvalidAddress(
        `${this.id} createDepositAddress() could not find currency code ${code} with id = ${currency.id} in this.options['coinbaseAccountsByCurrencyId']`,
      );
    }
    const response = await this.privatePostCoinbaseAccountsIdAddresses({ id: account.id, ...query });
    return {
      info: response,
      currency: currency.code,
      network: this.networkIdToCode(this.safeString(response, 'network'), currency.code),
      address: this.checkAddress(this.safeString(response, 'address')),
      tag:
        this.safeText(response.address_info, 'destination_tag') ?? this.safeText(response, 'destination_tag'),
    };
  }

  /**
   * `amount` is in the currency `code`. With the parameter `payment_method_id` or `coinbase_account_id` the money goes
   * there, and not to the address; no `network` can be chosen then. General retry settings never repeat it.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // Whether a network may be chosen depends on the destination, so isOnChain looks at the raw
    // parameters before they are taken apart.
    const { currency, memo, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: isOnChain(params) || 'sole',
    });
    const response = await this.sendWithdrawal(address, memo, {
      currency: currency.id,
      amount,
      network: network && this.listedNetworkId(currency, network),
      ...query,
    });
    // An empty answer is refused here, since it would hold no withdrawal to parse.
    if (!response || this.isEmpty(response)) {
      throw new BadResponse(`${this.id} withdraw() error: ${this.json(response)}`);
    }
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response), currency));
  }

  private listedNetworkId(currency: Currency, wanted: string): Str {
    const { code } = currency;
    // The wanted network is compared with the common codes of the currency's networks, and the
    // exchange's own id of the match is returned. A network that is not listed raises an error, so
    // the withdrawal is not sent.
    const listed = Object.keys(currency.networks).find((own) => this.isSameNetwork(own, wanted, code));
    if (listed) return currency.networks[listed]!.id;
    throw new NotSupported(`${this.id} withdraw() cannot choose the network ${wanted} for ${code}`);
  }

  private async sendWithdrawal(address: string, memo: Str, request: Dict): Promise<unknown> {
    // The request still contains the caller's destination parameters, so the same test as in
    // withdraw leads to the same decision.
    if (isOnChain(request)) {
      return this.privatePostWithdrawalsCrypto({
        crypto_address: address,
        destination_tag: memo,
        ...request,
      });
    }
    // The address and the tag are not part of the two requests below. A tag would be lost without
    // notice, so it is refused. If both destinations are given, the payment method is used.
    if (memo) throw new NotSupported(`${this.id} withdraw() can send a tag to a crypto address only`);
    return request.payment_method_id
      ? this.privatePostWithdrawalsPaymentMethod(request)
      : this.privatePostWithdrawalsCoinbaseAccount(request);
  }

  parseTransactionStatus(raw: Dict): string {
    // The order of the tests matters, since a transfer can carry several of these times.
    // Cancellation outranks completion, and a transfer that was processed without being completed
    // counts as failed. With none of the three it is pending.
    if (raw.canceled_at) return 'canceled';
    if (raw.completed_at) return 'ok';
    return raw.processed_at ? 'failed' : 'pending';
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const { details } = raw;
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const isWithdrawal = raw.type === 'withdraw';
    // Fee and `sent_to_address` are read for withdrawals only. A deposit therefore has no fee, and
    // its address comes from the record or from `crypto_address` in the details.
    const ofWithdrawal = (key: string) => (isWithdrawal ? this.safeText(details, key) : undefined);
    const addressTo = this.safeText(details, 'crypto_address');
    const fee = ofWithdrawal('fee');
    // A withdrawal of '1.01' with a fee of '0.01' is reported as an amount of 1 and a fee of 0.01.
    // Subtracting as strings avoids binary rounding errors. Without a fee, '0' is subtracted and
    // the fee's currency stays empty.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(details, 'crypto_transaction_hash'),
      timestamp: this.parse8601(raw.created_at),
      updated: this.parse8601(raw.processed_at),
      type: isWithdrawal ? 'withdrawal' : this.safeString(raw, 'type'),
      currency: code,
      network: this.networkIdToCode(this.safeString(details, 'network'), code),
      // The exchange's amount of a withdrawal includes the fee.
      amount: this.parseNumber(Precise.stringSub(this.safeString(raw, 'amount'), fee ?? '0')),
      address: ofWithdrawal('sent_to_address') ?? this.safeText(raw, 'crypto_address') ?? addressTo,
      addressTo,
      tag: this.safeString(details, 'destination_tag'),
      status: this.parseTransactionStatus(raw),
      fee: { currency: fee && code, cost: this.parseNumber(fee), rate: undefined },
      internal: false,
    });
  }

  override sign(path: string, group: string, method: string, params: Dict): SignedRequest {
    // Parameters that fill placeholders in the path are used up here; `fields` holds the others,
    // which go into either the query or the body.
    const [filledPath, fields] = this.resolvePath(path, params);
    // Orders that are cancelled together are chosen by the query; a DELETE of one order has a body.
    const hasQuery = method === 'GET' || (method === 'DELETE' && path === 'orders');
    const address = this.withQuery(`/${filledPath}`, hasQuery ? fields : {});
    const url = this.implodeHostname(this.urls.api[group]) + address;
    if (group === 'public') return { url, method };
    // The signature covers the address with its query, but without the host, and the body. Both
    // must go out exactly as they were signed, so the same `address` is used in the url and the
    // returned body is sent unchanged.
    const { body, headers } = passphraseRequest(this, method, address, hasQuery ? {} : fields);
    return { url, method, body, headers: { ...headers, 'Content-Type': 'application/json' } };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: Dict | undefined,
  ): void {
    // Only the statuses 400 and 404 are matched against the exchange's messages here; for others
    // this method returns without raising.
    if (httpCode !== 400 && httpCode !== 404) return;
    const text = this.safeText(response, 'message');
    // The message is tried both as an exact key and for a broad match in the exception tables. If
    // the answer has no message, the raw body stands in the error text.
    this.throwMatchedException(`${this.id} ${text ?? body}`, { exact: text, broad: text });
  }

  /** An answer with a `message` is a refusal, also where its HTTP status has not raised. */
  override async request(...call: Parameters<Exchange['request']>): Promise<any> {
    // The inherited request runs first, so errors it raises itself take precedence over this
    // check. An answer without a `message` is returned untouched.
    const response = await super.request(...call);
    if (this.safeValue(response, 'message') === undefined) return response;
    throw this.refusalError(this.redact(`${this.id} ${this.json(response)}`));
  }
}
