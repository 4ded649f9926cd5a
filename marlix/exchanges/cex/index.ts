/*
 * Connects the CEX.IO spot exchange to the common exchange interface, turning calls into JSON
 * requests and answers into common records. A typical call loads the markets, resolves a symbol or
 * currency to an id, sends the request and unwraps the answer with `dataOf` before a parser sees
 * it. `sign` prepares the requests, and `handleErrors` raises refusals, including those of a new
 * order that come without an `error` field. Orders and deposit addresses need a sub-account, found
 * by `subAccountAndParams`. Open and closed orders, listed or looked up singly, go through
 * `fetchOrdersByStatus`, and transfers through `sendTransfer`.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError, NullResponse, OrderNotFound } from '../../base/errors.ts';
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
  TradingFee,
  TradingFees,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import {
  api,
  errorTexts,
  features,
  ledgerTypes,
  networks,
  orderStatuses,
  orderTypes,
  transactionStatuses,
  waitingTypes,
} from './tables.ts';

/** How far closed orders are looked for without `since`. */
const ARCHIVE_MS = 364 * 24 * 60 * 60 * 1000;

const host = 'https://trade.cex.io/api/spot';
const timeframes = ['1m', '5m', '15m', '30m', '1h', '2h', '4h', '1d'];
const balanceEndpoints = ['privatePostGetMyWalletBalance', 'privatePostGetMyAccountStatusV3'] as const;

/** The newest records come first, unless the list begins somewhere. */
const orderFrom = (since: Int) => (since === undefined ? undefined : 'ASC');

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CexApi extends Endpoints<typeof api> {}
export class CexApi extends Exchange {}

/** CEX.IO: spot markets, traded from named sub-accounts; "" names the main account. Every request is a POST. */
export class cex extends CexApi {
  /**
   * These values are merged over those of the base class, so one given here replaces an inherited
   * one. Within `has`, later spreads win, which lets `supports` and `lacks` correct what
   * `spotOnly` sets.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'cex',
      name: 'CEX.IO',
      countries: ['GB', 'EU', 'CY', 'RU'],
      rateLimit: 300,
      pro: true,
      orderRules: { types: 'any' },
      emptyArguments: ['fromAccount', 'toAccount'],
      moneyOperations: ['transferBetweenSubAccounts', 'transferBetweenMainAndSubAccount'],
      listRules: {
        fetchClosedOrders: { most: 1000, days: 365, turns: { page: 'pageNumber', first: 0 } },
        // Chosen by their creation; a record tells its last change.
        fetchDepositsWithdrawals: { most: 100, picks: 'code since', turns: { page: 'pageNumber' } },
        fetchLedger: { most: 100, days: Infinity, turns: { page: 'pageNumber' } },
        fetchOpenOrders: { most: 1000 },
        fetchOrdersByStatus: { most: 1000 },
        fetchTrades: { most: 10000, page: 10000, picks: 'until', days: Infinity },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder createOrder createStopOrder createTriggerOrder fetchAccounts
          fetchBalance fetchClosedOrder fetchClosedOrders fetchCurrencies fetchDepositAddress
          fetchDepositsWithdrawals fetchLedger fetchMarkets fetchOHLCV fetchOpenOrder fetchOpenOrders
          fetchOrderBook fetchOrdersByStatus fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFees
          transfer`),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs createPostOnlyOrder
          fetchVolatilityHistory repayMargin`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: { public: `${host}/rest-public`, private: `${host}/rest` },
        www: 'https://cex.io',
        doc: 'https://trade.cex.io/docs/',
        fees: ['https://cex.io/fee-schedule', 'https://cex.io/limits-commissions'],
      },
      api,
      options: { networks },
      features,
      exceptions: { exact: {}, broad: errorTexts },
    });
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(this.dataOf(await this.publicPostGetServerTime(params)), 'timestamp');
  }

  override async fetchCurrencies(params: Dict = {}) {
    // The two requests do not depend on each other and run side by side; if either fails, the
    // whole call does. The first answer is a list, so it is keyed by currency before the second,
    // already keyed that way, can be merged into it.
    const [currencies, processing] = await Promise.all([
      this.publicPostGetCurrenciesInfo(params),
      this.publicPostGetProcessingInfo(params),
    ]);
    const byId = this.indexBy(this.recordsOf(this.dataOf(currencies)), 'currency');
    return this.parseCurrencies(this.deepExtend(byId, this.dataOf(processing)));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    const code = this.safeCurrencyCode(id);
    const precision = this.safeTickSize(raw, 'precision');
    // Each entry of `blockchains` becomes a network. Any flag other than 'enabled', a missing one
    // included, counts as switched off, and the networks share the one precision of the currency.
    // `active` is set after the spread so that it stays undefined whatever `safeNetwork` returns.
    const chains = this.entriesOf(raw.blockchains).map(([chainId, chain]) => ({
      ...this.safeNetwork({
        id: chainId,
        network: this.networkIdToCode(chainId, code),
        deposit: chain.deposit === 'enabled',
        withdraw: chain.withdrawal === 'enabled',
        fee: chain.withdrawalFee,
        precision,
        limits: { deposit: { min: chain.minDeposit }, withdraw: { min: chain.minWithdrawal } },
        info: chain,
      }),
      active: undefined,
    }));
    return this.safeCurrencyStructure({
      id,
      code,
      type: raw.fiat === true ? 'fiat' : 'crypto',
      deposit: this.safeBool(raw, 'walletDeposit'),
      withdraw: this.safeBool(raw, 'walletWithdrawal'),
      precision,
      networks: this.indexBy(chains, 'network'),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(this.dataOf(await this.publicPostGetPairsInfo(params)));
  }

  override parseMarket(raw: Dict): Market {
    const baseId = this.safeString(raw, 'base');
    const quoteId = this.safeString(raw, 'quote');
    const range = (min: string, max: string) => ({
      min: this.safeNumber(raw, min),
      max: this.safeNumber(raw, max),
    });
    // The id is put together from the two currency codes, BTC and USD giving BTC-USD. `parseOrder`
    // builds the same form from an order's two currencies, so both places have to agree. The steps
    // for amount and cost are lot sizes, while the step for the price comes from a precision.
    return this.buildMarket({
      id: `${this.safeCurrencyCode(baseId)}-${this.safeCurrencyCode(quoteId)}`,
      baseId,
      quoteId,
      precision: {
        amount: this.safeNumber(raw, 'baseLotSize'),
        price: this.safeTickSize(raw, 'pricePrecision'),
        cost: this.safeNumber(raw, 'quoteLotSize'),
        base: this.safeTickSize(raw, 'basePrecision'),
        quote: this.safeTickSize(raw, 'quotePrecision'),
      },
      limits: {
        amount: range('baseMin', 'baseMax'),
        price: range('minPrice', 'maxPrice'),
        cost: range('quoteMin', 'quoteMax'),
      },
      info: raw,
    });
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicPostGetTicker({ pairs: this.marketIds(symbols), ...params });
    return this.parseTickers(this.dataOf(response), symbols);
  }

  /** An empty record where the exchange has no ticker of the market. */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    const tickers = await this.fetchTickers([symbol], params);
    // The tickers are keyed by the market's own symbol, so the argument goes through `symbol`
    // before the lookup.
    return tickers[this.symbol(symbol)] ?? ({} as Ticker);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'id'), market),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bestBid'),
      ask: this.safeString(raw, 'bestAsk'),
      close: this.safeString(raw, 'last'),
      change: this.safeString(raw, 'priceChange'),
      percentage: this.safeString(raw, 'priceChangePercentage'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'quoteVolume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The exchange takes an end only beside a start. Without one, later trades are cut here.
    const [until, query] =
      since === undefined ? [undefined, params] : this.handleParamInteger2(params, 'until', 'till');
    const response = await this.publicPostGetTradeHistory({
      pair: market.id,
      fromDateISO: this.iso8601(since),
      toDateISO: this.iso8601(until),
      pageSize: limit,
      ...query,
    });
    return this.parseTrades(this.safeList(this.dataOf(response), 'trades'), market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const trade = {
      id: this.safeString(raw, 'tradeId'),
      timestamp: this.parse8601(raw.dateISO),
      symbol: market?.symbol,
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'amount'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const book = this.dataOf(await this.publicPostGetOrderBook({ pair: market.id, ...params }));
    return this.parseOrderBook(book, market.symbol, this.safeInteger(book, 'timestamp'));
  }

  /**
   * Needs the setting `dataType`: "bestBid" or "bestAsk". With a limit it takes either `since` or the parameter
   * `until`, in epoch milliseconds.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The checks of the arguments come before `loadMarkets`, so a call that is refused costs no
    // request.
    const [dataType, rest] = this.handleOptionAndParams(params, 'fetchOHLCV', 'dataType');
    const [until, query] = this.handleParamInteger2(rest, 'until', 'till');
    // Counts how many ends of the range are given. With none, a limit is optional; with one, it is
    // required; two are refused.
    const ends = [since, until].filter((time) => time !== undefined).length;
    const refusal = (text: string) => new ArgumentsRequired(`${this.id} fetchOHLCV ${text}`);
    if (!dataType) throw refusal('requires a parameter "dataType" to be either "bestBid" or "bestAsk"');
    if (ends > 0 && limit === undefined) {
      throw refusal('requires a limit parameter when fetching candles with since or until');
    }
    if (ends > 1) throw refusal('does not support fetching candles with both a limit and since/until');
    await this.loadMarkets();
    const market = this.market(symbol);
    // With neither end given, `toISO` is the present. With `since` alone it stays undefined and
    // the limit bounds the range: a limit of 60 on '1m' asks for 60 candles, about an hour from
    // `since`.
    const response = await this.publicPostGetCandles({
      pair: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      dataType,
      fromISO: this.iso8601(since),
      toISO: this.iso8601(ends === 0 ? this.milliseconds() : until),
      limit,
      ...query,
    });
    const data = this.dataOf(response);
    // A single candle comes without a list.
    const candles = this.safeText(data, 'open') === undefined ? data : [data];
    return this.parseOHLCVs(candles, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // Callers read a candle by position, so the order of these six values is fixed.
    return [
      this.safeInteger(raw, 'timestamp'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchAccounts(params: Dict = {}): Promise<Account[]> {
    await this.loadMarkets();
    const status = this.dataOf(await this.privatePostGetMyAccountStatusV3(params));
    const accounts = this.entriesOf(this.safeDict(status, 'balancesPerAccounts'));
    // The name of an account is the key of its entry, not a field inside it. `id` therefore
    // follows the parsed account, whose own undefined id would otherwise replace it.
    return accounts.map(([id, raw]) => ({ ...this.parseAccount(raw), id, ...params }));
  }

  override parseAccount(raw: Dict): Account {
    return { id: undefined, type: undefined, code: undefined, info: raw };
  }

  /** The balance of the wallet, or of the sub-account that the parameter `account` names. */
  override async fetchBalance(params: Dict = {}) {
    // `account` is taken out and not sent. It serves to choose the endpoint and, later, to pick
    // one entry from the answer.
    const { account = '', ...rest } = params;
    const [method, query] = this.handleMethodAndParams(rest, 'fetchBalance', balanceEndpoints, {
      usual: account ? 'privatePostGetMyAccountStatusV3' : 'privatePostGetMyWalletBalance',
      otherwise: 'privatePostGetMyWalletBalance',
    });
    const data = this.dataOf(await this[method](query));
    // The wallet answer is already a map by currency, while the status answer nests such maps
    // under the names of accounts. A name that is not among them gives an empty balance and no
    // error.
    if (method === 'privatePostGetMyWalletBalance') return this.parseBalance(data ?? {});
    return this.parseBalance(this.safeDict(this.safeDict(data, 'balancesPerAccounts'), account, {}));
  }

  override parseBalance(byCurrency: Dict) {
    const balance = { info: byCurrency };
    for (const [id, raw] of this.entriesOf(byCurrency)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        used: this.safeString(raw, 'balanceOnHold'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const data = this.dataOf(await this.privatePostGetMyCurrentFee(params));
    return this.parseTradingFees(this.safeDict(data, 'tradingFee', {}), true);
  }

  /** A market without an entry of its own has the fee that stands beside the entries. */
  parseTradingFees(fees: Dict, isKeyedByMarket = false): TradingFees {
    const listed = this.entriesOf(fees)
      .filter(([, raw]) => this.isDictionary(raw))
      .map(([id, raw]) => this.parseTradingFee(raw, isKeyedByMarket ? this.safeMarket(id) : undefined));
    // Each market first gets the general fee and the listed ones then replace it, so the order of
    // the spreads matters. With `percent` '0.25' at the top and '0.1' under BTC-USD, that one
    // market gets the rate of 0.1 percent and the others that of 0.25 percent.
    return {
      ...this.tradingFeesOfMarkets((market) => this.parseTradingFee(fees, market)),
      ...this.indexBy(listed, 'symbol'),
    };
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    const rate = this.safeFraction(raw, 'percent');
    return { info: raw, symbol: this.safeSymbol(undefined, market), maker: rate, taker: rate };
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
    const response = await this.privatePostDoMyNewOrder(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(this.dataOf(response)), this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const [accountId, query] = this.subAccountAndParams(
      params,
      'createOrder() : API trading is now allowed from main account',
    );
    const market = this.market(symbol);
    const isLimit = type === 'limit';
    // A limit order cannot go without a price, and only limit orders send one. A price given with
    // another type is therefore put to a check and does not vanish unnoticed.
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    const [timeInForce, afterTime] = this.handleOptionAndParams(query, 'createOrder', 'timeInForce', 'GTC');
    // Only a limit order carries its time in force; a market order is immediate anyway.
    const asked = this.safeStringUpper(params, 'timeInForce');
    // A limit order may ask for anything but PO. A market order may ask for IOC, which describes
    // what it does in any case; FOK there goes to the check below, because it would not be sent.
    const isKept = isLimit ? asked !== 'PO' : type === 'market' && asked === 'IOC';
    if (!isKept) this.refuseUnreadParameters('createOrder', { timeInForce: asked });
    const [trigger, afterTrigger] = this.handleParamString2(afterTime, 'triggerPrice', 'stopPrice');
    const [clientOrderId, rest] = this.handleParamString(afterTrigger, 'clientOrderId');
    // A cost can stand in for the amount only in a market buy without a trigger. There a `cost` of
    // 50 on BTC/USD goes out as `amountCcy2`, and `amount` is not sent at all. For a sell, a limit
    // order or an order with a trigger, `cost` stays undefined here.
    const takesCost = type === 'market' && side === 'buy' && !trigger;
    const cost = takesCost ? this.costToPrecision(symbol, this.safeNumber(rest, 'cost')) : undefined;
    const isByCost = Precise.stringGt(cost, '0');
    // The parameter `cost` is removed from the rest only when it was really used. In the other
    // cases it is still there and is put to the check for unread parameters.
    const others = this.refuseUnreadParameters('createOrder', this.omit(rest, isByCost ? 'cost' : []));
    // An empty cost is none.
    if (rest.cost === '') this.checkRequiredArgument('createOrder', amount, 'amount');
    // `others` stands behind the computed fields, so the exchange's own field names given by the
    // caller win over them. `clientOrderId` comes after that and is filled with a new id if the
    // caller gave none. With a trigger, a type listed in `waitingTypes` takes its name from there;
    // otherwise 'limit' is sent as 'Limit'.
    return {
      accountId,
      currency1: market.baseId,
      currency2: market.quoteId,
      orderType: (trigger && this.safeString(waitingTypes, type)) || this.capitalize(type.toLowerCase()),
      side: side.toUpperCase(),
      timestamp: this.milliseconds(),
      ...(isByCost ? { amountCcy2: cost } : { amountCcy1: this.amountToPrecision(symbol, amount) }),
      ...(isLimit && { price: this.priceToPrecision(symbol, price), timeInForce }),
      stopPrice: trigger,
      ...others,
      clientOrderId: clientOrderId || this.uuid(),
    };
  }

  /** Orders and deposit addresses belong to a sub-account: the setting `accountId` of `createOrder`. */
  private subAccountAndParams(params: Dict, refusal: string): [accountId: string, params: Dict] {
    // Both methods that need an account read the one setting under 'createOrder', so changing it
    // moves deposit addresses as well as orders. Only an undefined value counts as missing.
    const [accountId, query] = this.handleOptionAndParams(params, 'createOrder', 'accountId');
    if (accountId !== undefined) return [accountId, this.omit(query, 'accountId')];
    throw new ArgumentsRequired(
      `${this.id} ${refusal}, set params["accountId"] or .options["createOrder"]["accountId"] to the name of your sub-account`,
    );
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // Taken once, so that the request id and the timestamp agree: 1700000000000 gives
    // c_1700000000000.
    const timestamp = this.milliseconds();
    const response = await this.privatePostDoCancelMyOrder({
      orderId: this.orderIdAsNumber('cancelOrder', id),
      cancelRequestId: `c_${timestamp}`,
      timestamp,
      ...params,
    });
    return this.parseOrder(this.recordOf(this.dataOf(response)));
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // The request below names no pair, so a symbol has to be refused: ignoring it would cancel
    // orders in markets the caller did not mean.
    this.refuseCancelBySymbol('cancelAllOrders', symbol);
    await this.loadMarkets();
    const data = this.dataOf(await this.privatePostDoCancelAllOrders(params));
    const ids = this.itemsOf(this.safeList(data, 'clientOrderIds'));
    // Only client ids are taken from the answer, so the orders returned carry no exchange id,
    // status or amounts.
    return this.parseOrders(ids.map((clientOrderId) => ({ clientOrderId })));
  }

  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // 'closed' is the one value that changes the request: it asks for archived orders and gives
    // them a start. Any other status leaves `archived` undefined instead of false.
    const isClosed = status === 'closed';
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // Archived orders get a start even without `since`, namely 364 days before `until` or, failing
    // that, before now. With `until` at day 1000 the search begins at day 636. For other orders
    // the start stays undefined.
    const response = await this.privatePostGetMyOrders({
      archived: isClosed || undefined,
      pair: market?.id,
      pageSize: limit,
      serverCreateTimestampFrom:
        since ?? (isClosed ? (until ?? this.milliseconds()) - ARCHIVE_MS : undefined),
      serverCreateTimestampTo: until,
      sortOrder: orderFrom(since),
      ...query,
    });
    return this.parseOrders(this.recordsOf(this.dataOf(response)), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('open', symbol, since, limit, params);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('closed', symbol, since, limit, params);
  }

  override async fetchOpenOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder('fetchOpenOrder', 'open', id, symbol, params);
  }

  override async fetchClosedOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.findOrder('fetchClosedOrder', 'closed', id, symbol, params);
  }

  private async findOrder(
    methodName: string,
    status: string,
    id: string,
    symbol: Str,
    params: Dict,
  ): Promise<Order> {
    // The lookup is a list read with `orderId` as a further parameter. No `since` is passed, so
    // the usual window of 364 days applies to a closed order, and an older one is found only if
    // the parameters move that window, for example with `until`.
    const request = { orderId: this.orderIdAsNumber(methodName, id), ...params };
    const [order] = await this.fetchOrdersByStatus(status, symbol, undefined, undefined, request);
    // A record without an id counts as not found, just like an empty list.
    if (order?.id) return order;
    throw new OrderNotFound(`${this.id} ${methodName}() could not find the order ${id}`);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // The record names its two currencies and not a market. An id such as BTC-USD is built only
    // when both are there; otherwise only the market passed in can tell the symbol.
    const base = this.safeText(raw, 'currency1');
    const quote = this.safeText(raw, 'currency2');
    const own = this.safeMarket(base && quote && `${base}-${quote}`, market);
    // The fee is kept as text, so '0' is still truthy and is reported as a cost; a missing fee
    // gives an empty object.
    const fee = this.safeString(raw, 'feeAmount');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeInteger(raw, 'serverCreateTimestamp'),
        lastUpdateTimestamp: this.safeInteger(raw, 'lastUpdateTimestamp'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: this.translate(orderTypes, this.safeStringLower(raw, 'orderType')),
        timeInForce: this.safeText(raw, 'timeInForce'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeText(raw, 'stopPrice'),
        amount: this.safeString(raw, 'requestedAmountCcy1'),
        filled: this.safeString(raw, 'executedAmountCcy1'),
        cost: this.safeString(raw, 'executedAmountCcy2'),
        average: this.safeString(raw, 'averagePrice'),
        fee: fee ? { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')) } : {},
        info: raw,
      },
      own,
    );
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // With `since` the oldest entries come first, so that a page cut by `limit` begins at the
    // start and not at the newest end. `sortOrder` stands before the range, so one given in
    // `params` wins.
    const request = { sortOrder: orderFrom(since), ...this.rangeOf(currency, since, limit, params) };
    const response = await this.privatePostGetMyTransactionHistory(request);
    return this.parseLedger(this.dataOf(response), currency, since, limit);
  }

  /** The part of a history that is wanted, with the caller's other parameters. */
  private rangeOf(currency: Currency | undefined, since: Int, limit: Int, params: Dict): Dict {
    // `until` is taken out of the parameters because the request carries it as `dateTo`; left in,
    // it would be sent under both names.
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    return { currency: currency?.id, dateFrom: since, pageSize: limit, dateTo: until, ...query };
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // The sign carries the direction and is then removed: '-5' becomes 5 going out, and '5'
    // becomes 5 coming in. Zero counts as going out.
    const amount = this.safeString(raw, 'amount');
    const entry = {
      id: this.safeString(raw, 'transactionId'),
      timestamp: this.parse8601(raw.timestamp),
      account: this.safeString(raw, 'accountId'),
      type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
      direction: Precise.stringLe(amount, '0') ? 'out' : 'in',
      amount: Precise.stringAbs(amount),
      info: raw,
    };
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeString(raw, 'currency'), currency));
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const request = this.rangeOf(currency, since, limit, params);
    const response = await this.privatePostGetMyFundingHistory(request);
    return this.parseTransactions(this.dataOf(response), currency, since, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    // The time is that of the last update, not of the creation. Any direction other than
    // 'withdraw' reads as a deposit, and the commission counts in the currency of the transaction
    // itself.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'txId'),
      timestamp: this.parse8601(raw.updatedAt),
      type: raw.direction === 'withdraw' ? 'withdrawal' : 'deposit',
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { currency: code, cost: this.safeNumber(raw, 'commissionAmount') },
    });
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    const [accountId, rest] = this.subAccountAndParams(
      params,
      'fetchDepositAddress() : main account is not allowed to fetch deposit address from api',
    );
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(rest);
    const blockchain = this.networkCodeToId(network, currency.code);
    const response = await this.privatePostGetDepositAddress({
      accountId,
      currency: currency.id,
      blockchain,
      ...query,
    });
    // An address is of use only on its own network, so the parsed record goes through a check
    // together with the network that was asked for.
    return this.checkDepositNetwork(
      this.parseDepositAddress(this.recordOf(this.dataOf(response)), currency),
      network,
    );
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'blockchain'), code),
      address: this.checkAddress(this.safeString2(raw, 'address', 'destination')),
      tag: this.safeText(raw, 'memo'),
    };
  }

  /**
   * The accounts are the ids of sub-accounts, or "" for the main account. `amount` is in the currency `code`. General
   * retry settings never repeat it.
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    // The choice below tells only empty names from filled ones, so an account left out would look
    // like the main account. These checks therefore have to come first.
    this.checkRequiredArgument('transfer', fromAccount, 'fromAccount');
    this.checkRequiredArgument('transfer', toAccount, 'toAccount');
    const transfer =
      fromAccount && toAccount
        ? await this.transferBetweenSubAccounts(code, amount, fromAccount, toAccount, params)
        : await this.transferBetweenMainAndSubAccount(code, amount, fromAccount, toAccount, params);
    // `parseTransfer` does not read the accounts from the answer, so they are filled in from the
    // arguments.
    return this.fillFromRequest('transfer', transfer, { fromAccount, toAccount });
  }

  async transferBetweenSubAccounts(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    const request = { fromAccountId: fromAccount, toAccountId: toAccount, ...params };
    return this.sendTransfer('privatePostDoMyInternalTransfer', code, amount, request);
  }

  /** From the main account where `fromAccount` is empty, else to it. The parameter `guid` is an id of your own. */
  async transferBetweenMainAndSubAccount(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    // `guid` is sent as `clientTxId` and so must not stay among the other parameters. Passing the
    // same one again keeps the id the same over several attempts; without it each call makes a new
    // id.
    const { guid, ...query } = params;
    const request = { accountId: fromAccount || toAccount, clientTxId: guid || this.uuid(), ...query };
    // The request holds a single `accountId`, so the endpoint alone tells the direction. From a
    // sub-account to the main one it is a withdrawal to the wallet, and the other way round a
    // deposit from it.
    const endpoint = fromAccount
      ? 'privatePostDoWithdrawalFundsToWallet'
      : 'privatePostDoDepositFundsFromWallet';
    return this.sendTransfer(endpoint, code, amount, request);
  }

  private async sendTransfer(
    endpoint: keyof Endpoints<typeof api>,
    code: string,
    amount: number,
    request: Dict,
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this[endpoint]({
      currency: currency.id,
      amount: this.currencyToPrecision(code, amount),
      ...request,
    });
    return this.requireTransferId(this.parseTransfer(this.recordOf(this.dataOf(response)), currency));
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return {
      info: raw,
      id: this.safeString2(raw, 'transactionId', 'clientTxId'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
    };
  }

  /** The `data` of an answer, which may come as JSON text. */
  private dataOf({ data }: Dict): any {
    // Text is parsed and anything else is returned as it came. A missing `data` gives undefined,
    // which the callers have to cope with.
    return typeof data === 'string' ? this.parseJson(data) : data;
  }

  override sign(path: string, group: string, method: string, params: Dict): SignedRequest {
    const url = `${this.urls.api[group]}/${path}`;
    if (group === 'public' && method === 'GET') return { url: this.withQuery(url, params), method };
    // The body is turned into text once, here. The signature below covers this very string, so
    // building it again with other spacing or key order would no longer match what is sent.
    const request = { url, method, body: this.json(params), headers: { 'Content-Type': 'application/json' } };
    if (group === 'public') return request;
    this.checkRequiredCredentials();
    const timestamp = String(this.seconds());
    // The signed text is the path without its host, then the seconds, then the body, with nothing
    // between them. `do_my_new_order` at 1700000000 with the body {} gives
    // do_my_new_order1700000000{}. The time in the header has to be the one that was signed.
    const headers = {
      ...request.headers,
      'X-AGGR-KEY': this.apiKey,
      'X-AGGR-TIMESTAMP': timestamp,
      'X-AGGR-SIGNATURE': this.hmac(path + timestamp + request.body, this.secret!, this.sha256, 'base64'),
    };
    return { ...request, headers };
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
    // An answer that could not be parsed and one without a body both arrive here with no
    // `response`; the body tells which of the two it was.
    if (!response) {
      throw new NullResponse(`${this.id} returned ${body ? `unparsed response: ${body}` : 'empty response'}`);
    }
    if (response.error) {
      const error = this.safeString(response, 'error');
      this.throwMatchedException(`${this.id} ${body}`, { exact: error, broad: error });
    }
    // A refused order can come back without `error`, its reason standing inside `data`. The reason
    // is looked for only on the endpoint that places orders, so other answers are not examined for
    // it.
    const rejection = url.includes('do_my_new_order') && this.safeText(this.dataOf(response), 'rejectReason');
    if (!rejection) return;
    // A reason that matches the table raises the error listed there. The null leaves an unlisted
    // one to the next line, which raises a general error naming `createOrder`.
    this.throwMatchedException(rejection, { broad: rejection }, null);
    throw new ExchangeError(`${this.id} createOrder() ${rejection}`);
  }
}
