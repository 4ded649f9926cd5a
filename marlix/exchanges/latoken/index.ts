/*
 * Describes the exchange Latoken and translates between its records and the common structures. The
 * fetch and create methods load the markets, send currency ids instead of symbols and hand the
 * answer to a parse method. Each request passes through sign, and checkResponse looks for errors
 * in the answers. Orders with a trigger price live under separate endpoints, so the methods that
 * cancel or list orders must be told which kind is meant.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currencies,
  Currency,
  Dict,
  Int,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  Strings,
  TradingFee,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import {
  api,
  commonCurrencies,
  cryptoTypes,
  exceptions,
  features,
  options,
  orderStatuses,
  orderTypes,
  statusWords,
  timesInForce,
  tradeSides,
  transactionStatuses,
  transactionTypes,
  transferStatuses,
} from './tables.ts';

/**
 * The length of a UUID written with its hyphens. kindOfRecipient uses it to tell a user id from a
 * phone number.
 */
const USER_ID_LENGTH = 36;

/** Unless it is asked for other pages, the exchange gives the newest records. */
const payments = { most: 20, picks: 'since until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface LatokenApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name, which is why calls such as
 * this[method] below are type-checked.
 */
export class LatokenApi extends Exchange {}

/** Latoken: spot markets, named by the ids of their two currencies. Trigger orders have endpoints of their own. */
export class latoken extends LatokenApi {
  /**
   * Lays this exchange's description over the base one. The listRules have to agree with what the
   * methods send: the fetch methods below do not put since or until into a request themselves.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'latoken',
      name: 'Latoken',
      countries: ['KY'],
      version: 'v2',
      rateLimit: 1000,
      orderRules: { types: 'any', cancelsTriggersApart: true },
      listRules: {
        fetchDepositsWithdrawals: payments,
        fetchMyTrades: { most: 1000, picks: 'since until' },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchOrders: { most: 1000, picks: 'since until' },
        fetchTrades: { most: 100, picks: 'since until' },
        fetchTransfers: payments,
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder createOrder createStopLimitOrder createStopOrder fetchBalance fetchCurrencies
          fetchDepositsWithdrawals fetchMarkets fetchMyTrades fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee fetchTransfers transfer`),
        ...emulates('fetchTransactions'),
        ...lacks(`
          createPostOnlyOrder createStopMarketOrder fetchAllGreeks fetchDepositAddress fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchDepositWithdrawFees fetchMarkPrice fetchTradingFees fetchTransfer
          fetchUnderlyingAssets fetchVolatilityHistory`),
      },
      urls: {
        api: { rest: 'https://api.latoken.com' },
        www: 'https://latoken.com',
        doc: 'https://api.latoken.com',
        fees: 'https://latoken.com/fees',
      },
      api,
      fees: { trading: { feeSide: 'get', tierBased: false, percentage: true, maker: 0.0049, taker: 0.0049 } },
      commonCurrencies,
      options,
      features,
      exceptions,
    });
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetTime(params), 'serverTime');
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetCurrency(params));
  }

  /**
   * The id is what pairs and orders refer to, and the tag is what people read, so the common code
   * comes from the tag. Any status other than the active one makes the currency inactive.
   */
  override parseCurrency(raw: Dict): Currency {
    return this.safeCurrencyStructure({
      id: this.safeString(raw, 'id'),
      code: this.safeCurrencyCode(this.safeString(raw, 'tag')),
      name: this.safeString(raw, 'name'),
      type: cryptoTypes.includes(raw.type) ? 'crypto' : 'other',
      active: raw.status === 'CURRENCY_STATUS_ACTIVE',
      fee: this.safeNumber(raw, 'fee'),
      precision: this.safeTickSize(raw, 'decimals'),
      limits: { amount: { min: this.safeNumber(raw, 'minTransferAmount'), max: undefined } },
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // Pairs name their currencies by id alone, so the currencies must be known first. A cached set
    // saves the extra request, and the caller's params go to the pair request only.
    const currencies: Currencies = this.options.cachedCurrencies ?? (await this.fetchCurrencies());
    const currenciesById = this.indexBy(currencies, 'id');
    return this.parseMarkets(await this.publicGetPair(params), (raw) => this.parsePair(raw, currenciesById));
  }

  /**
   * Joins one pair with its two currencies. The codes come from there, as the record of the pair
   * holds only ids.
   */
  private parsePair(raw: Dict, currenciesById: Currencies): Market | undefined {
    const base = this.safeDict(currenciesById, this.safeString(raw, 'baseCurrency', ''));
    const quote = this.safeDict(currenciesById, this.safeString(raw, 'quoteCurrency', ''));
    // A pair with an unknown currency cannot be given a symbol, so it yields no market instead of
    // a broken one.
    if (base === undefined || quote === undefined) return undefined;
    // The cost limits sit in fields named after the quote currency. For USDT this gives "Usdt",
    // and so minOrderCostUsdt and maxOrderCostUsdt. Where a quote has no such field, the limit
    // stays undefined.
    const inQuote = this.capitalize(quote.code.toLowerCase());
    return this.buildMarket({
      id: this.safeString(raw, 'id'),
      base: base.code,
      quote: quote.code,
      baseId: base.id,
      quoteId: quote.id,
      active: raw.status === 'PAIR_STATUS_ACTIVE',
      precision: { amount: this.safeNumber(raw, 'quantityTick'), price: this.safeNumber(raw, 'priceTick') },
      limits: {
        amount: { min: this.safeNumber(raw, 'minOrderQuantity') },
        cost: {
          min: this.safeNumber(raw, `minOrderCost${inQuote}`),
          max: this.safeNumber(raw, `maxOrderCost${inQuote}`),
        },
      },
      created: this.safeInteger(raw, 'created'),
      info: raw,
    });
  }

  /**
   * Both ids are undefined without a market, so methods with an optional symbol can spread the
   * result in either case.
   */
  private pairOf(market?: Market) {
    return { currency: market?.baseId, quote: market?.quoteId };
  }

  /** The symbol of the two currencies that a record names. */
  private symbolOf(raw: Dict): Str {
    // If either currency is missing the result is not a symbol, and parseTrade then falls back on
    // the market it was given.
    const base = this.safeCurrencyCode(this.safeString(raw, 'baseCurrency'));
    const quote = this.safeCurrencyCode(this.safeString(raw, 'quoteCurrency'));
    return base && quote && `${base}/${quote}`;
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // This endpoint calls the first currency base, not currency, so pairOf does not fit here.
    const response = await this.publicGetTickerBaseQuote({
      base: market.baseId,
      quote: market.quoteId,
      ...params,
    });
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The endpoint returns the tickers of all markets; the symbols only narrow the result
    // afterwards.
    return this.parseTickers(await this.publicGetTicker(params), symbols);
  }

  /** A ticker names its market by the two tags, of which some stand for another coin elsewhere. */
  override parseTicker(raw: Dict, market?: Market) {
    // A known market settles the symbol. Otherwise it is worked out from the two tags around the
    // slash. An update time of zero means that there is none, so it is not shown as a date in
    // 1970.
    const ticker = {
      symbol: market?.symbol ?? this.safeSymbol(this.safeString(raw, 'symbol'), undefined, '/'),
      timestamp: this.safeIntegerOmitZero(raw, 'updateTimestamp'),
      bid: this.safeString(raw, 'bestBid'),
      bidVolume: this.safeString(raw, 'bestBidQuantity'),
      ask: this.safeString(raw, 'bestAsk'),
      askVolume: this.safeString(raw, 'bestAskQuantity'),
      last: this.safeString(raw, 'lastPrice'),
      percentage: this.safeString(raw, 'change24h'),
      baseVolume: this.safeString(raw, 'amount24h'),
      quoteVolume: this.safeString(raw, 'volume24h'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetBookCurrencyQuote({ ...this.pairOf(market), limit, ...params });
    // The names tell the parser where this exchange keeps the two sides and, within each entry,
    // price and quantity. The book comes without a time, hence the undefined.
    return this.parseOrderBook(response, market.symbol, undefined, 'bid', 'ask', 'price', 'quantity');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Only the limit is sent. since is applied by parseTrades to the trades that came back.
    const request = { ...this.pairOf(market), limit };
    const response = await this.publicGetTradeHistoryCurrencyQuote({ ...request, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // With a symbol the endpoint for one pair is asked, without one the endpoint for all trades of
    // the account. The pair fields are then undefined.
    const method = market ? 'privateGetAuthTradePairCurrencyQuote' : 'privateGetAuthTrade';
    const response = await this[method]({ ...this.pairOf(market), limit, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  /**
   * Reads both public trades and the account's own. The side is that of the record's direction if
   * it has one, otherwise that of the taker.
   */
  override parseTrade(raw: Dict, market?: Market) {
    const isBuyerMaker = this.safeBool(raw, 'makerBuyer');
    // If the buyer was the maker, the taker sold, so the trade counts as a sell. Without
    // makerBuyer and direction the side falls to buy.
    const side =
      this.translate(tradeSides, this.safeString(raw, 'direction')) ?? (isBuyerMaker ? 'sell' : 'buy');
    // The account was the maker if its side is the maker's side: makerBuyer true with a direction
    // that means buy gives maker. A trade without a direction has the taker's side, so it comes
    // out as taker.
    const isMaker = (isBuyerMaker === true && side === 'buy') || (isBuyerMaker === false && side === 'sell');
    const fee = this.safeString(raw, 'fee');
    // The fee is counted in the quote currency for buys and sells alike. A record without a fee
    // gets none, not a fee of zero.
    const trade = {
      id: this.safeString(raw, 'id'),
      order: this.safeString(raw, 'order'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      symbol: this.symbolOf(raw) ?? market?.symbol,
      side,
      takerOrMaker: isMaker ? 'maker' : 'taker',
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'quantity'),
      cost: this.safeString(raw, 'cost'),
      fee: fee && {
        cost: fee,
        currency: this.safeCurrencyCode(this.safeString(raw, 'quoteCurrency')) ?? market?.quote,
      },
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** The parameter `type` is "spot", or "wallet" (also "funding"). */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    const response = await this.privateGetAuthAccount(query);
    // The answer lists the entries of every account type together, so the wanted type is picked
    // here. Otherwise a currency held in two accounts would be added under the same code twice.
    const entries = this.filterBy(this.recordsOf(response), 'type', this.translate(this.options.types, type));
    // Entries without a time vanish here, because flatMap flattens the empty list away.
    const times = entries.flatMap((raw) => this.safeInteger(raw, 'timestamp') ?? []);
    // The balance is as old as its newest entry. The length is tested because Math.max of nothing
    // is -Infinity.
    const balance = { info: response, timestamp: times.length > 0 ? Math.max(...times) : undefined };
    for (const raw of entries) {
      // Only the free and the blocked part are passed on; the total is left to safeBalance.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'blocked'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    // The two names are methods of this class, and the chosen one is called by name below.
    // Renaming either method means changing it here as well.
    const sources = ['fetchPrivateTradingFee', 'fetchPublicTradingFee'] as const;
    const [method, query] = this.handleMethodAndParams(params, 'fetchTradingFee', sources, {
      refusal: 'not support this method',
    });
    return this[method](symbol, query);
  }

  async fetchPublicTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTradeFeeCurrencyQuote({ ...this.pairOf(market), ...params });
    return this.parseTradingFee(this.recordOf(response), market);
  }

  /**
   * The signed counterpart of fetchPublicTradingFee. Both answers have the same fields, so one
   * parser serves them.
   */
  async fetchPrivateTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetAuthTradeFeeCurrencyQuote({ ...this.pairOf(market), ...params });
    return this.parseTradingFee(this.recordOf(response), market);
  }

  parseTradingFee(raw: Dict, market: Market): TradingFee {
    return {
      symbol: market.symbol,
      maker: this.safeNumber(raw, 'makerFee'),
      taker: this.safeNumber(raw, 'takerFee'),
      percentage: undefined,
      tierBased: undefined,
      info: raw,
    };
  }

  /** How long an order stands is told by the exchange's own parameter `condition`, not by `timeInForce`. */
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
    // A stopPrice in the finished request sends the order to the endpoint for trigger orders,
    // StopOrderPlace, and any other order goes to OrderPlace. The decision rests on the request,
    // not on the params, so both names of the trigger price count.
    const response = await this[`privatePostAuth${request.stopPrice ? 'StopOrder' : 'Order'}Place`](request);
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  /**
   * Builds the body without sending it. The market must already be loaded, as the two currency ids
   * are taken from it.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // triggerPrice and stopPrice are two names for one value, with the first preferred. These keys
    // are taken out because they are sent in another form; the rest is passed on.
    const { triggerPrice, stopPrice, clientOrderId, ...rest } = params;
    this.checkRequiredArgument('createOrder', amount, 'amount');
    // A limit order needs a price. On any other type a given price is refused, because it would
    // not be sent and the caller might count on it.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    const trigger = this.priceToPrecision(symbol, (triggerPrice ?? stopPrice) as Num);
    // GTC is only the default: a condition among the caller's params is spread last and replaces
    // it. The timestamp is in seconds here, although the records of the exchange are read in
    // milliseconds.
    return {
      baseCurrency: market.baseId,
      quoteCurrency: market.quoteId,
      side: side.toUpperCase(),
      condition: 'GTC',
      type: type.toUpperCase(),
      clientOrderId: clientOrderId ?? this.uuid(),
      quantity: this.amountToPrecision(symbol, amount),
      timestamp: this.seconds(),
      price: type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      stopPrice: trigger,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** The word that tells the endpoints for trigger orders from the others. */
  private handleOrderKind(params: Dict): [kind: 'StopOrder' | 'Order', query: Dict] {
    // The exchange does not look in both places for an id, so the caller has to say that a trigger
    // order is meant. The flag is removed before the query is sent.
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    return [isTrigger ? 'StopOrder' : 'Order', query];
  }

  /**
   * The id alone names the order, so the symbol is not used. Without the trigger flag in params
   * the order is looked for among the plain ones.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [kind, query] = this.handleOrderKind(params);
    const order = this.parseOrder(await this[`privatePostAuth${kind}Cancel`]({ id, ...query }));
    // An answer may carry no id and tell the result only in its message, which parseOrder turns
    // into a status. Either one counts as proof; with neither the call fails.
    this.requireOrderProof(order.id || order.status === 'canceled', 'cancelOrder');
    return order;
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [kind, query] = this.handleOrderKind(params);
    // Two choices make four endpoints. With a symbol and the trigger flag the name is
    // privatePostAuthStopOrderCancelAllCurrencyQuote; without both it is
    // privatePostAuthOrderCancelAll.
    const method = `privatePostAuth${kind}CancelAll${market ? 'CurrencyQuote' : ''}` as const;
    const response = await this[method]({ ...this.pairOf(market), ...query });
    this.requireOrderProof(!this.isEmpty(this.recordOf(response)), 'cancelAllOrders');
    // The answer does not list the orders, so a single entry with only the raw answer in info is
    // returned.
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [kind, query] = this.handleOrderKind(params);
    return this.parseFoundOrder(await this[`privateGetAuth${kind}GetOrderId`]({ id, ...query }));
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The endpoint for active orders is addressed by a pair, so unlike fetchOrders this needs a
    // symbol.
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    const [kind, query] = this.handleOrderKind(params);
    const method = `privateGetAuth${kind}PairCurrencyQuoteActive` as const;
    // Neither since nor limit is sent; parseOrders applies both to the full list of open orders.
    return this.parseOrders(await this[method]({ ...this.pairOf(market), ...query }), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [kind, query] = this.handleOrderKind(params);
    // As with trades, a symbol adds the pair to the name of the endpoint. The limit is sent, while
    // since is applied to the result.
    const method = `privateGetAuth${kind}${market ? 'PairCurrencyQuote' : ''}` as const;
    const response = await this[method]({ ...this.pairOf(market), limit, ...query });
    return this.parseOrders(response, market, since, limit);
  }

  /**
   * Reads full order records and also the short answers to placing and cancelling, in which many
   * fields are missing and so stay undefined.
   */
  override parseOrder(raw: Dict, market?: Market) {
    // Short answers tell the outcome in words. If the message contains a known phrase, it decides
    // the status before the status field is looked at.
    const statusWord = this.findBroadlyMatchedKey(statusWords, this.safeString(raw, 'message'));
    const type = this.parseOrderType(this.safeString(raw, 'type'));
    const amount = this.safeString(raw, 'quantity');
    const filled = this.safeString(raw, 'filled');
    // That of a limit order is the worth of its whole amount.
    const isCost = type === 'market' || !Precise.stringLt(filled, amount);
    // The side may stand alone or at the end of a longer word. ORDER_SIDE_BUY is lowered and split
    // at the underscores, and its last part gives "buy".
    const order = {
      id: this.safeString(raw, 'id'),
      clientOrderId: this.safeString(raw, 'clientOrderId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      status:
        this.translate(statusWords, statusWord) ?? this.parseOrderStatus(this.safeString(raw, 'status')),
      symbol: this.symbolOf(raw),
      type,
      timeInForce: this.parseTimeInForce(this.safeString(raw, 'condition')),
      side: this.safeStringLower(raw, 'side')?.split('_').at(-1),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.safeString(raw, 'stopPrice'),
      amount,
      filled,
      cost: isCost ? this.safeString(raw, 'cost') : undefined,
      info: raw,
    };
    return this.safeOrder(order, market);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  parseTimeInForce(condition: Str): Str {
    return this.translate(timesInForce, condition);
  }

  /**
   * Deposits and withdrawals come from one endpoint, mixed. The currency and since are not sent
   * but applied by parseTransactions to the page received, so a page may shrink to few records or
   * none.
   */
  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const { content } = this.recordOf(await this.privateGetAuthTransaction(params));
    return this.parseTransactions(content, currency, since);
  }

  /**
   * The recipient's address and memo serve both as the general address and tag and as those of the
   * receiving side. The currency passed in stands in if the record names none.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const address = this.safeString(raw, 'recipientAddress');
    const tag = this.safeString(raw, 'memo');
    const fee = this.safeNumber(raw, 'transactionFee');
    // The fee names a currency only if there is a fee, so an unknown fee is not taken for a free
    // transfer.
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'transactionHash'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      type: this.parseTransactionType(this.safeString(raw, 'type')),
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      address,
      addressTo: address,
      addressFrom: this.safeString(raw, 'senderAddress'),
      tag,
      tagTo: tag,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { currency: fee === undefined ? undefined : code, cost: fee, rate: undefined },
      info: raw,
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  parseTransactionType(type: Str): Str {
    return this.translate(transactionTypes, type);
  }

  /** Pays another user: `toAccount` is an e-mail address, a user id or a phone number. `fromAccount` is not read. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Checked before the request, as the recipient also chooses the endpoint below.
    this.checkRequiredArgument('transfer', toAccount, 'toAccount');
    const request = {
      currency: currency.id,
      recipient: toAccount,
      value: this.currencyToPrecision(currency.code, amount),
    };
    // Each way of naming a user has its own endpoint, so the form of toAccount completes the
    // method name: Email, Id or Phone.
    const response = await this[`privatePostAuthTransfer${kindOfRecipient(toAccount)}`]({
      ...request,
      ...params,
    });
    // Without an id in the answer the transfer is not reported as made.
    return this.requireTransferId(this.parseTransfer(response));
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Works like fetchDepositsWithdrawals: the filters act on the received page, not in the
    // request.
    const { content } = this.recordOf(await this.privateGetAuthTransfer(params));
    return this.parseTransfers(content, currency, since);
  }

  /**
   * Serves the list and the answer to a new transfer alike. The accounts are those named in the
   * record, not the arguments of transfer.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'transferringFunds'),
      fromAccount: this.safeString(raw, 'fromAccount'),
      toAccount: this.safeString(raw, 'toAccount'),
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
      info: raw,
    });
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  /**
   * Builds the URL and, for private endpoints, the signature headers. Path, query and body come
   * from the same set of fields, so what is signed is also what is sent.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // Values that belong in the path are filled in there, and only the remaining fields go into
    // the query or the body.
    const [filledPath, fields] = this.resolvePath(path, params);
    const endpoint = `/${this.version}/${filledPath}`;
    // Only GET carries its fields in the URL. Those of a POST go into the body below.
    const url = this.withQuery(this.urls.api.rest + endpoint, method === 'GET' ? fields : {});
    if (group === 'public') return { url, method };

    // Stands after the public return, so market data can be read without keys.
    this.checkRequiredCredentials();
    // The signed text is method, path and fields joined without separators, and the host is left
    // out. A GET of /v2/x with limit=5 signs "GET/v2/xlimit=5". The version is part of the path,
    // so it must be in the signed text too.
    const headers = {
      'X-LA-APIKEY': this.apiKey,
      // The fields of a JSON body are signed as a query too.
      'X-LA-SIGNATURE': this.hmac(method + endpoint + this.urlencode(fields), this.secret!, this.sha512),
      'X-LA-DIGEST': 'HMAC-SHA512',
    };
    // Other methods have no body, so they go without a content type.
    if (method !== 'POST') return { url, method, headers };
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  /** A success has a `message` too. */
  override checkResponse(response: Dict, message: string) {
    const text = this.safeString(response, 'message');
    // The null makes a message that matches nothing pass without an exception. This is needed
    // because successful answers come through here as well.
    this.throwMatchedException(message, { exact: text, broad: text }, null);
    // From here on only real failures remain: those with an error field or the status FAILURE.
    if (!response.error && response.status !== 'FAILURE') return;
    // No null this time, so the failure is not passed over as an unmatched message was above. The
    // error word is matched exactly, the full text by its parts.
    this.throwMatchedException(message, { exact: this.safeString(response, 'error'), broad: message });
  }
}

/**
 * The @ is tested first, so an e-mail address that happens to be 36 characters long is still an
 * e-mail address. Whatever is neither that nor as long as an id is taken for a phone number,
 * without a check of its digits.
 */
function kindOfRecipient(recipient: string) {
  if (recipient.includes('@')) return 'Email';
  return recipient.length === USER_ID_LENGTH ? 'Id' : 'Phone';
}
