/*
 * Connects to NovaDAX: builds its requests, signs the private ones and turns the answers into the
 * library's common records. A typical method loads the markets, replaces the symbol by the
 * market's id, sends the request and hands the `data` part of the answer to a parser. Outgoing
 * calls are shaped by `sign`, and `checkResponse` looks at the code in each answer. Open and
 * closed orders are `fetchOrders` with a preset status, and deposits and withdrawals are one
 * history call with a preset type.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError, InvalidOrder } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type {
  Account,
  Currency,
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
  Trade,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import {
  api,
  errorCodes,
  features,
  listRules,
  operators,
  orderStatuses,
  timeframes,
  transactionStatuses,
  transactionTypes,
  waitingTypes,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface NovadaxApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so calls such as `publicGetMarketTicker` type-check
 * on the class. The body is empty, so at run time the functions have to come from `Exchange`.
 */
export class NovadaxApi extends Exchange {}

/** NovaDAX: Brazilian spot markets, with sub-accounts. */
export class novadax extends NovadaxApi {
  /**
   * Some settings here steer methods below: `options.fetchOHLCV.volume` names the field that
   * `parseOHLCV` reads as volume, and `version` becomes part of the signed path. The broad error
   * table is empty, so errors are told apart by their codes.
   */
  override describe(): Dict {
    // Merged over the base description, so just the differences are listed. Fees are fractions: a
    // trade worth 1000 costs 5 as taker (0.005) and 2.5 as maker (0.0025).
    return this.deepExtend(super.describe(), {
      id: 'novadax',
      name: 'NovaDAX',
      countries: ['BR'],
      version: 'v1',
      rateLimit: 10,
      orderRules: { types: ['limit', 'market', 'stop_limit', 'stop_market'] },
      listPlaces: ['start'],
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createMarketBuyOrderWithCost createOrder createStopLimitOrder createStopMarketOrder
          createStopOrder fetchAccounts fetchBalance fetchClosedOrders fetchDeposits fetchDepositsWithdrawals
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchOrderTrades fetchTicker fetchTickers fetchTime fetchTrades fetchWithdrawals transfer withdraw`),
        ...emulates('fetchTransactions'),
        ...lacks(`
          createMarketOrderWithCost createMarketSellOrderWithCost fetchAllGreeks fetchCurrencies
          fetchDepositAddress fetchDepositAddresses fetchDepositAddressesByNetwork fetchMarkPrice fetchTradingFee
          fetchTradingFees fetchUnderlyingAssets fetchVolatilityHistory`),
      },
      timeframes,
      urls: {
        api: { public: 'https://api.novadax.com', private: 'https://api.novadax.com' },
        www: 'https://www.novadax.com.br',
        doc: 'https://doc.novadax.com/pt-BR/',
        fees: 'https://www.novadax.com.br/fees-and-limits',
      },
      api,
      fees: { trading: { tierBased: false, percentage: true, taker: 0.005, maker: 0.0025 } },
      options: { fetchOHLCV: { volume: 'amount' }, transfer: { fillResponseFromRequest: true } },
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override async fetchTime(params: Dict = {}) {
    // Here `data` is the time itself and not a record.
    return this.safeInteger(await this.publicGetCommonTimestamp(params), 'data');
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetCommonSymbols(params);
    return this.parseMarkets(response.data);
  }

  /**
   * Any status but 'ONLINE', a missing one included, makes the market inactive. Base and quote are
   * given by id alone. Besides amount and price, the cost has a precision of its own, which
   * `costToPrecision` needs for market buys.
   */
  override parseMarket(raw: Dict): Market {
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCurrency'),
      quoteId: this.safeString(raw, 'quoteCurrency'),
      active: this.safeString(raw, 'status') === 'ONLINE',
      precision: {
        amount: this.safeTickSize(raw, 'amountPrecision'),
        price: this.safeTickSize(raw, 'pricePrecision'),
        cost: this.safeTickSize(raw, 'valuePrecision'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'minOrderAmount') },
        cost: { min: this.safeNumber(raw, 'minOrderValue') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketTicker({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  /**
   * The request names no symbols, so the answer covers the whole exchange and the wanted ones are
   * picked while parsing.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parseTickers(this.safeList(await this.publicGetMarketTickers(params), 'data'), wanted);
  }

  /**
   * The '_' is the separator in ids such as BTC_BRL, from which a symbol can be read when no
   * market is passed.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '_'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      high: this.safeString(raw, 'high24h'),
      low: this.safeString(raw, 'low24h'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      open: this.safeString(raw, 'open24h'),
      last: this.safeString(raw, 'lastPrice'),
      baseVolume: this.safeString(raw, 'baseVolume24h'),
      quoteVolume: this.safeString(raw, 'quoteVolume24h'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = await this.publicGetMarketDepth({ symbol: market.id, limit, ...params });
    // The time stands inside `data` beside the levels, so it is read here and handed over
    // separately.
    return this.parseOrderBook(data, market.symbol, this.safeInteger(data, 'timestamp'));
  }

  /**
   * `since` has no place in the request; it is applied to the trades that come back.
   */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketTrades({ symbol: market.id, limit, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  /**
   * Reads public trades, the user's own trades and the fills of an order; a field that one of them
   * lacks stays undefined. The raw `fee` merely decides whether there is a fee record, whose
   * figures come from `feeAmount` and `feeCurrency`.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '_'),
        side: this.safeStringLower(raw, 'side'),
        takerOrMaker: this.safeStringLower(raw, 'role'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        fee: this.safeText(raw, 'fee') && {
          cost: this.safeString(raw, 'feeAmount'),
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')),
        },
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Paging needs a start to count from, so without `since` a single request is made even when
    // pages are wanted. Each page covers up to 3000 candles, which is 50 hours at '1m'.
    if (since !== undefined && this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        3000,
      );
    }
    // The endpoint takes its range in seconds, unlike the millisecond times of the order history.
    // The default of 3000 equals the page size above; keep the two equal.
    const terms = { defaultLimit: 3000, inSeconds: true };
    // `count` is the number of candles the window was made for, and it goes to the parser in place
    // of `limit`. `query` keeps the parameters that the window did not use.
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, params, terms);
    const request = {
      symbol: market.id,
      unit: this.translate(this.timeframes, timeframe),
      from: start,
      to: end,
    };
    const response = await this.publicGetMarketKlineHistory({ ...request, ...query });
    return this.parseOHLCVs(response.data, market, timeframe, since, count);
  }

  /**
   * `score` is the candle's start in seconds and becomes milliseconds: 1700000000 gives
   * 1700000000000. The volume field can be changed by an option, with 'amount' as the default.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeTimestamp(raw, 'score'),
      this.safeNumber(raw, 'openPrice'),
      this.safeNumber(raw, 'highPrice'),
      this.safeNumber(raw, 'lowPrice'),
      this.safeNumber(raw, 'closePrice'),
      this.safeNumber(raw, this.handleOption('fetchOHLCV', 'volume', 'amount')),
    ];
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetAccountGetBalance(params));
  }

  /**
   * Free, used and total are all taken from the answer, and none is worked out here. They stay
   * text until `safeBalance`, so no digits are lost on the way.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'data')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'hold'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * `amount` is in the base currency. A market buy spends amount times `price`, or the parameter `cost`. A
   * `triggerPrice` needs `triggerDirection`: "ascending" where the order waits for the price to rise, else "descending".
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
    // The whole request is built before the POST, so wrong or missing arguments throw while
    // nothing has been placed.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOrdersCreate(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), this.market(symbol)));
  }

  /**
   * Needs loaded markets, since it is synchronous. A limit order sends `price` and `amount`. A
   * market buy of 2 at price 100 sends `value` 200 and neither of those two. A market sell sends
   * `amount` alone.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const marketId = this.marketId(symbol);
    // `condition` is undefined without a trigger, and spreading undefined into the request below
    // adds nothing.
    const [condition, afterCondition] = this.handleConditionAndParams(symbol, params);
    const givenType = type.toUpperCase();
    // Catches a stop type that comes without a trigger, which would otherwise go out with no stop
    // price.
    if (!condition && givenType.startsWith('STOP')) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a stopPrice parameter for ${givenType} orders`,
      );
    }
    // Matches 'LIMIT' and 'STOP_LIMIT' alike, so a waiting limit order needs its price too.
    const isLimit = givenType.endsWith('LIMIT');
    const costTerms = { costKeys: ['cost', 'value'], costPlace: '(quote quantity) in the amount argument' };
    // Just buys that are not limit orders are paid by cost, stop-market buys included. For the
    // others the switch `createMarketBuyOrderRequiresPrice` means nothing; it is dropped so that
    // it does not remain among the unread parameters.
    const [cost, rest] =
      !isLimit && side === 'buy'
        ? this.marketBuyCost(amount, price, afterCondition, costTerms)
        : [undefined, this.omit(afterCondition, 'createMarketBuyOrderRequiresPrice')];
    // A buy by cost can do without an amount, so the amount is demanded when there is no cost.
    if (cost === undefined) this.checkRequiredArgument('createOrder', amount, 'amount');
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    // `amount` is left undefined as soon as a cost is known, so the two ways of sizing an order
    // are not mixed. With a trigger, a plain type such as 'LIMIT' is looked up in the table of
    // waiting types.
    return {
      symbol: marketId,
      side: side.toUpperCase(),
      ...condition,
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      amount: cost === undefined ? this.amountToPrecision(symbol, amount) : undefined,
      value: this.costToPrecision(symbol, cost),
      type: condition ? this.translate(waitingTypes, givenType) : givenType,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** The fields that make an order wait, if it has a trigger. */
  private handleConditionAndParams(symbol: string, params: Dict): [Dict | undefined, Dict] {
    const [trigger, others] = this.handleParamString2(params, 'triggerPrice', 'stopPrice');
    // Gives back the untouched `params`, so a `triggerDirection` without a trigger stays among the
    // parameters instead of vanishing silently.
    if (trigger === undefined) return [undefined, params];
    const { triggerDirection, operator, ...rest } = others;
    // The direction is the common name and `operator` the exchange's own; a caller may give
    // either, or both if they agree.
    const directed = triggerDirection ? this.safeString(operators, triggerDirection) : undefined;
    // Refuses an unknown direction and a contradiction. "ascending" alone gives GTE, and with the
    // operator GTE it passes, but with LTE it throws. An operator without a direction is not
    // examined here.
    if (triggerDirection && (directed === undefined || (operator && operator !== directed))) {
      throw new InvalidOrder(
        `${this.id} createOrder() triggerDirection must be "ascending" (the operator GTE) or "descending" (LTE)`,
      );
    }
    // No default is chosen: the trigger price alone does not tell whether the market has to rise
    // or fall to reach it.
    if (!operator && !directed) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires the parameter triggerDirection with a trigger: "ascending" or "descending"`,
      );
    }
    // If both were given they are equal by now, so it does not matter which one is taken.
    const condition = {
      operator: operator || directed,
      stopPrice: this.priceToPrecision(symbol, trigger),
    };
    return [condition, rest];
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostOrdersCancel({ id, ...params });
    const data = this.recordOf(response.data);
    // A refusal can arrive inside an answer whose code means success, where `checkResponse` lets
    // it pass. The comparison is strict, so an answer without `result` is not taken for a refusal.
    if (data.result === false) throw this.refusalError(`${this.id} ${this.json(response)}`);
    return this.parseOrder(data);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetOrdersGet({ id, ...params });
    // `symbol` is not used; the market is read from the record's own symbol.
    return this.parseFoundOrder(response.data);
  }

  /**
   * Also carries `fetchOpenOrders` and `fetchClosedOrders`, which put their `status` among the
   * parameters; without it the request names no status.
   */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOrdersList(this.historyRequest(market, since, limit, params));
    return this.parseOrders(this.safeList(response, 'data'), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // An order in CANCELING still counts as open. The list stands before `params`, so a caller's
    // own `status` replaces it.
    const status = 'SUBMITTED,PROCESSING,PARTIAL_FILLED,CANCELING';
    return this.fetchOrders(symbol, since, limit, { status, ...params });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Closed means finished in whatever way, so cancelled and rejected orders are included,
    // whether partly filled or not.
    const status = 'FILLED,CANCELED,REJECTED,PARTIAL_CANCELED,PARTIAL_REJECTED';
    return this.fetchOrders(symbol, since, limit, { status, ...params });
  }

  /**
   * The request carries the order's id alone; `since` and `limit` are applied to the fills that
   * come back.
   */
  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOrdersFill({ id, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOrdersFills(this.historyRequest(market, since, limit, params));
    return this.parseTrades(response.data, market, since, limit);
  }

  /**
   * Shared by orders and own trades. `since` goes out unchanged in milliseconds, and a common
   * `until` is moved to `toTimestamp`. Without a market the symbol is undefined. Remaining
   * parameters come last and override the range.
   */
  private historyRequest(market: Market | undefined, since: Int, limit: Int, params: Dict): Dict {
    const range = { symbol: market?.id, limit, fromTimestamp: since };
    const [request, query] = this.handleUntilOption('toTimestamp', range, params);
    return { ...request, ...query };
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * `cost` prefers `filledValue` and uses `value` where that is missing. The fee arrives without a
   * currency, so its currency is left undefined; a fee of '0' is a non-empty text and is kept.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const fee = this.safeText(raw, 'filledFee');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '_'),
        type: this.safeStringLower(raw, 'type'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'stopPrice'),
        average: this.safeString(raw, 'averagePrice'),
        amount: this.safeString(raw, 'amount'),
        filled: this.safeString(raw, 'filledAmount'),
        cost: this.safeString2(raw, 'filledValue', 'value'),
        fee: fee && { cost: fee, currency: undefined },
        info: raw,
      },
      market,
    );
  }

  /** The sub-accounts. */
  override async fetchAccounts(params: Dict = {}) {
    const response = await this.privateGetAccountSubs(params);
    return this.parseAccounts(response.data);
  }

  /**
   * The `subId` given here as the account's id is what `transfer` expects as one of its two
   * accounts.
   */
  override parseAccount(raw: Dict): Account {
    return { id: this.safeString(raw, 'subId'), type: this.safeString(raw, 'subAccount'), info: raw };
  }

  /** One account is "main", the other the id of a sub-account. General retry settings never repeat it. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const isFromMain = fromAccount === 'main';
    // If the money does not come from "main" it must go there, because the request has room for a
    // single sub-account.
    if (!isFromMain && toAccount !== 'main') {
      throw new ExchangeError(
        `${this.id} transfer() supports transfers between main account and subaccounts only`,
      );
    }
    // `subId` names the sub-account and the type tells the direction as seen from the main
    // account. From "main" to "77" sends subId "77" with 'master-transfer-out'; from "77" to
    // "main" sends the same subId with 'master-transfer-in'.
    const response = await this.privatePostAccountSubsTransfer({
      transferAmount: this.numberToString(amount),
      currency: currency.id,
      subId: isFromMain ? toAccount : fromAccount,
      transferType: isFromMain ? 'master-transfer-out' : 'master-transfer-in',
      ...params,
    });
    const transfer = this.requireTransferId(this.parseTransfer(response, currency));
    // The answer holds no more than a code and an id, so the amount and the accounts are supplied
    // from the arguments. The option `fillResponseFromRequest` in `describe` belongs to this step.
    return this.fillFromRequest('transfer', transfer, { amount, fromAccount, toAccount });
  }

  /**
   * A missing code counts as 'failed', like every other code but A10000.
   */
  parseTransferStatus(code: Str): string {
    return code === 'A10000' ? 'ok' : 'failed';
  }

  /**
   * Takes the whole answer and not its `data`, because the status is derived from `code`, which
   * stands beside the id.
   */
  override parseTransfer(response: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      info: response,
      id: this.safeString(response, 'data'),
      timestamp: undefined,
      currency: currency?.code,
      amount: undefined,
      fromAccount: undefined,
      toAccount: undefined,
      status: this.parseTransferStatus(this.safeString(response, 'code')),
    });
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // Tells `prepareWithdrawal` that this endpoint has fields for a tag and a network; they go out
    // below as `tag` and `chainAlias`.
    const sends = { tag: true, network: true };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // The field `code` takes the exchange's id of the currency, not the common code that the
    // caller passed.
    const request = {
      code: currency.id,
      amount: this.numberToString(amount),
      wallet: address,
      tag: memo,
      chainAlias: network,
    };
    const response = await this.privatePostAccountWithdrawCoin({ ...request, ...query });
    // Passes the whole answer, since `parseTransaction` finds the new id in `data`. The currency
    // comes from the request because the answer does not name it.
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  /**
   * One endpoint tells both directions; without a `type` parameter none is singled out. The order
   * is newest first, so `size` keeps the latest entries. `since` is not sent and is applied while
   * parsing.
   */
  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const request = { currency: currency?.id, size: limit, direct: 'desc' };
    const response = await this.privateGetWalletQueryDepositWithdraw({ ...request, ...params });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  /**
   * The type stands before `params`, so a caller can override it; `fetchWithdrawals` works the
   * same way with 'coin_out'.
   */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsWithdrawals(code, since, limit, { type: 'coin_in', ...params });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsWithdrawals(code, since, limit, { type: 'coin_out', ...params });
  }

  /** A state may have a count before it, as in "1/12 confirming". */
  parseTransactionStatus(state: Str): Str {
    // Splitting "1/12 confirming" at the space gives "confirming" as the second part. A state of
    // one word has no second part and is used whole, and an undefined state stays undefined.
    return this.translate(transactionStatuses, state?.split(' ')[1] ?? state);
  }

  /** Reads an entry of the history, or the whole answer to a withdrawal, whose `data` is its id. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // The exchange tells a single address and tag. Both are reported as the destination too, and
    // no sender is given.
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'addressTag');
    // For the answer to a withdrawal `id` is missing, so `data` serves as the id, and the fields
    // of a history entry stay undefined. No fee is told in either case.
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'id', 'data'),
      txid: this.safeString(raw, 'txHash'),
      type: this.translate(transactionTypes, this.safeString(raw, 'type')),
      timestamp: this.safeInteger(raw, 'createdAt'),
      updated: this.safeInteger(raw, 'updatedAt'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      network: this.safeString(raw, 'chain'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'state')),
      fee: { currency: undefined, cost: undefined, rate: undefined },
    });
  }

  /**
   * Signs four lines joined by line breaks: method, path without the host, digest of the
   * parameters, and time. A GET for order 5 signs "GET", "/v1/orders/get", "id=5" and the time in
   * milliseconds. Their order is part of the signature and must not change.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const endpoint = `/${this.version}/${path}`;
    const address = this.urls.api[group] + endpoint;
    // Returns before the credentials are required, so market data can be read without keys.
    if (group === 'public') return { url: this.withQuery(address, params), method };

    this.checkRequiredCredentials();
    // Taken once, because the time in the signed text and the time in the header have to be
    // identical.
    const timestamp = String(this.milliseconds());
    const body = method === 'POST' ? this.json(params) : undefined;
    // A GET signs its parameters sorted by name, so `symbol` and `id` give "id=…&symbol=…". A POST
    // signs the MD5 hash of its body. That hash covers the very text that is sent, so the body
    // must not be serialised a second time.
    const digest = body === undefined ? this.urlencode(this.keysort(params)) : this.hash(body, this.md5);
    const payload = [method, endpoint, digest, timestamp].join('\n');
    // Parameters travel in the address for a GET and in the body for a POST. The content type is
    // added just where there is a body.
    return {
      url: body === undefined ? this.withQuery(address, params) : address,
      method,
      body,
      headers: {
        'X-Nova-Access-Key': this.apiKey,
        'X-Nova-Timestamp': timestamp,
        ...(body && { 'Content-Type': 'application/json' }),
        'X-Nova-Signature': this.hmac(payload, this.secret!, this.sha256),
      },
    };
  }

  /**
   * A10000 is the code for success, the same one that `parseTransferStatus` tests. An answer
   * without a code does not pass as a success. Since the broad table in `describe` is empty, the
   * code and not the message picks the error class.
   */
  override checkResponse(response: Dict, message: string) {
    const code = this.safeString(response, 'code');
    if (code === 'A10000') return;
    this.throwMatchedException(message, { exact: code, broad: this.safeString(response, 'message') });
  }
}
