/*
 * Connects the common exchange interface to the v3 REST service of BTC Markets: market data,
 * orders, trades, balances and transfers. The methods turn symbols and codes into the exchange's
 * ids, with `loadMarkets` awaited first where they need them, and translate words such as "Bid" by
 * the tables imported here. Every request is laid out by `sign`, which adds a signature for the
 * private group. The account's lists of orders, trades and transfers go through `requestPage`,
 * which settles the direction of paging. Raw rows end in the parse methods, where a row's own
 * `marketId` helps to find its market.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import { listCallOf } from '../../base/exchange/transport/listCalls.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  Fee,
  Int,
  Market,
  Num,
  OHLCV,
  OrderSide,
  OrderType,
  Str,
  Transaction,
} from '../../base/records.ts';
import {
  api,
  errorCodes,
  features,
  listRules,
  orderStatuses,
  orderTypes,
  pricedOrderTypes,
  sides,
  transactionStatuses,
  transactionTypes,
  waitingOrderTypes,
} from './tables.ts';

/**
 * Serves `fetchOHLCV` both as the default and as the upper limit of a range of candles.
 */
const MOST_CANDLES = 1000;

/** The lists of the account. */
type ListMethod = `privateGet${'Orders' | 'Trades' | 'Deposits' | 'Withdrawals' | 'Transfers'}`;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BtcmarketsApi extends Endpoints<typeof api> {}
export class BtcmarketsApi extends Exchange {}

/** BTC Markets: Australian spot markets; fees are charged in AUD where that is the quote, else in the base. */
export class btcmarkets extends BtcmarketsApi {
  /**
   * The general fees below hold for markets whose quote has no entry in `options.fees`;
   * `parseMarket` makes that choice. The negative maker rate is a rebate, so a fee worked out from
   * it comes out below zero.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'btcmarkets',
      name: 'BTC Markets',
      countries: ['AU'],
      version: 'v3',
      rateLimit: 1000,
      orderRules: { types: 'any' },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder cancelOrders createOrder createTriggerOrder fetchBalance fetchDeposits
          fetchDepositsWithdrawals fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook
          fetchOrders fetchTicker fetchTime fetchTrades fetchWithdrawals withdraw`),
        ...emulates('fetchClosedOrders', 'fetchTransactions'),
        ...lacks(`
          createDepositAddress createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs
          createPostOnlyOrder fetchCurrencies fetchDepositAddress fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchVolatilityHistory repayMargin`),
      },
      timeframes: { '1m': '1m', '1h': '1h', '1d': '1d' },
      urls: {
        api: { public: 'https://api.btcmarkets.net', private: 'https://api.btcmarkets.net' },
        www: 'https://btcmarkets.net',
        doc: 'https://api.btcmarkets.net/doc/v3',
      },
      api,
      fees: { percentage: true, tierBased: true, maker: -0.0005, taker: 0.002 },
      options: { fees: { AUD: { maker: 0.0085, taker: 0.0085 } } },
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override async fetchTime(params: Dict = {}) {
    // The exchange gives its time as ISO text, which is turned into milliseconds here.
    return this.parse8601(this.safeString(await this.publicGetTime(params), 'timestamp'));
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetMarkets(params));
  }

  override parseMarket(raw: Dict): Market {
    const quoteId = this.safeString(raw, 'quoteAssetName');
    const quote = this.safeCurrencyCode(quoteId);
    // A market quoted in AUD gets 0.0085 for both roles from the options. Any other quote falls
    // back to the general fees, a taker rate of 0.002 and a maker rate of -0.0005.
    const { taker, maker } = this.safeDict(this.options.fees, quote, this.fees);
    // The number of decimals becomes a step, so 2 gives 0.01. For AUD markets this step is also
    // the lowest price; for other quotes no lowest price is set.
    const priceStep = this.safeTickSize(raw, 'priceDecimals');
    return this.buildMarket({
      id: this.safeString(raw, 'marketId'),
      baseId: this.safeString(raw, 'baseAssetName'),
      quoteId,
      active: this.safeString(raw, 'status') === 'Online',
      taker,
      maker,
      precision: { amount: this.safeTickSize(raw, 'amountDecimals'), price: priceStep },
      limits: {
        amount: { min: this.safeNumber(raw, 'minOrderAmount'), max: this.safeNumber(raw, 'maxOrderAmount') },
        price: { min: quote === 'AUD' ? priceStep : undefined },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketsMarketIdTicker({ marketId: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  /**
   * Another name for `fetchTicker`, with the same result.
   */
  async fetchTicker2(symbol: string, params: Dict = {}) {
    return this.fetchTicker(symbol, params);
  }

  override parseTicker(raw: Dict, market?: Market) {
    // The market is looked up by the id in the row, with "-" between base and quote, and with the
    // caller's market to fall back on.
    const own = this.safeMarket(this.safeString(raw, 'marketId'), market, '-');
    const ticker = {
      timestamp: this.parse8601(this.safeString(raw, 'timestamp')),
      high: this.safeString(raw, 'high24h'),
      low: this.safeString(raw, 'low24h'),
      bid: this.safeString(raw, 'bestBid'),
      ask: this.safeString(raw, 'bestAsk'),
      last: this.safeString(raw, 'lastPrice'),
      change: this.safeString(raw, 'price24h'),
      percentage: this.safeString(raw, 'pricePct24h'),
      baseVolume: this.safeString(raw, 'volume24h'),
      quoteVolume: this.safeString(raw, 'volumeQte24h'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The book is asked for by market id alone; `limit` takes no part in the request.
    const response = await this.publicGetMarketsMarketIdOrderbook({ marketId: market.id, ...params });
    // The id of a snapshot is its time in microseconds.
    const book = this.parseOrderBook(
      response,
      market.symbol,
      this.safeIntegerProduct(response, 'snapshotId', 0.001),
    );
    // The time loses the last three digits of the id, as 5000123 microseconds become 5000
    // milliseconds. The nonce keeps the whole id, so that two snapshots within one millisecond can
    // still be told apart. It stands after the spread to replace the book's own nonce.
    return { ...book, nonce: this.safeInteger(response, 'snapshotId') };
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // A call that wants pages leaves here, before the window is worked out, because each page has
    // a range of its own.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const terms = {
      defaultLimit: MOST_CANDLES,
      maxLimit: MOST_CANDLES,
      endsInLastCandle: true,
      stopsAtNow: true,
      cutsLongRange: true,
    };
    // The window turns `since`, `limit` and an end time in the params into a start and an end.
    // `query` holds what is left of the params, so the end time is not sent a second time under
    // another name.
    const { start, end, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // A range is sent if the caller gives an end, or both a start and a limit. With `since` alone
    // or `limit` alone there is no end to work out, and the page form is used.
    const hasEnd = until !== undefined || (since !== undefined && limit);
    // With "1h" and an end of 10:59:59 the range is sent up to 10:00, the opening of the last
    // candle. In the page form a limit of 500 is cut to 200, and a missing limit stays undefined,
    // which leaves the page size to the exchange.
    const request = {
      marketId: market.id,
      timeWindow: this.translate(this.timeframes, timeframe),
      from: this.iso8601(hasEnd ? start : since),
      // The exchange takes a page size or a range up to the last candle's opening, not both.
      ...(hasEnd
        ? { to: this.iso8601(this.roundTimeframe(timeframe, end)) }
        : { limit: limit && Math.min(limit, 200) }),
    };
    const response = await this.publicGetMarketsMarketIdCandles({ ...request, ...query });
    // `since` and `limit` are applied again to the parsed candles, as the page form may bring
    // others than those asked for.
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: unknown[], market?: Market): OHLCV {
    // A candle is a plain list: the opening time as ISO text at index 0, then open, high, low,
    // close and volume at 1 to 5. The order already fits the common form, so only the types
    // change.
    const values = [1, 2, 3, 4, 5].map((index) => this.safeNumber(raw, index));
    return [this.parse8601(this.safeString(raw, 0)), ...values] as OHLCV;
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` and `limit` are not sent; they cut the list while it is parsed.
    const response = await this.publicGetMarketsMarketIdTrades({ marketId: market.id, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol `marketId` is undefined and the trades of all markets are asked for. The
    // params may carry `before`, which `requestPage` looks at.
    const request = { marketId: market?.id, limit, ...params };
    return this.parseTrades(await this.requestPage('privateGetTrades', request), market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market) {
    // A list over several markets comes without a market from the caller, so the id in the row has
    // to name it.
    const own = this.safeMarket(this.safeString(raw, 'marketId'), market, '-');
    const fee = this.safeString(raw, 'fee');
    // The fee is in AUD for a market such as BTC/AUD and in ETH, the base, for ETH/BTC. A row
    // without a fee gets no fee entry rather than one with a cost of zero.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.parse8601(this.safeString(raw, 'timestamp')),
        symbol: own.symbol,
        side: this.translate(sides, this.safeString(raw, 'side')),
        takerOrMaker: this.safeStringLower(raw, 'liquidityType'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        fee: fee && { cost: fee, currency: own.quote === 'AUD' ? own.quote : own.base },
        info: raw,
      },
      own,
    );
  }

  override calculateFee(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    takerOrMaker = 'taker',
    params: Dict = {},
  ): Fee {
    // The market has to be loaded already, since this method is not async and cannot load it.
    const market = this.market(symbol);
    const isInAud = market.quote === 'AUD';
    // The fee is charged on the cost for AUD markets and on the amount for the others. Buying 0.5
    // at 60000 AUD gives a value of 30000, and at a rate of 0.0085 a fee of 255 AUD. For 2 ETH
    // against BTC at 0.002 the fee is 0.004 ETH, and the price plays no part.
    const value = isInAud
      ? this.costToPrecision(
          symbol,
          Precise.stringMul(this.numberToString(amount), this.numberToString(price)),
        )
      : this.amountToPrecision(symbol, amount);
    // `takerOrMaker` doubles as the name of the market's field, so it has to be "taker" or
    // "maker". The rate is the one `parseMarket` stored.
    const rate = this.safeString(market, takerOrMaker);
    return {
      type: takerOrMaker,
      currency: isInAud ? market.quote : market.base,
      rate: this.parseNumber(rate),
      cost: this.parseNumber(this.feeToPrecision(symbol, Precise.stringMul(rate, value))),
    };
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetAccountsMeBalances(params));
  }

  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    // The exchange gives the total and the locked part. The free part is not set here and is left
    // to `safeBalance`: a total of 10 with 3 locked leaves 7.
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'assetName')), {
        used: this.safeString(raw, 'locked'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  /** A `triggerPrice` goes with the types "stop", "stop limit" and "take profit" only. */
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
    // The answer is parsed as an order and has to carry an id; without one the order is not
    // reported as placed.
    return this.requireOrderId(this.parseOrder(await this.privatePostOrders(request), this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The tables are searched in lower case, so "Limit" and "limit" count as the same type. The
    // text as the caller wrote it is kept as the fallback for a type the table does not hold.
    const lowerType = type.toLowerCase();
    const hasPrice = pricedOrderTypes.includes(lowerType);
    const isWaiting = waitingOrderTypes.includes(lowerType);
    // `postOnly` is taken out of the params first, because what remains is checked for unknown
    // names further down.
    const [postOnly, afterPostOnly] = this.handlePostOnly(type === 'market', false, params);
    // For a type that does not wait, a `triggerPrice` stays among the remaining params. It then
    // reaches `refuseUnreadParameters`, where `timeInForce` is the one name let through, and so it
    // is not silently dropped.
    const [triggerPrice, rest] = isWaiting
      ? this.handleParamString(afterPostOnly, 'triggerPrice')
      : [undefined, afterPostOnly];
    const query = this.refuseUnreadParameters('createOrder', rest, 'timeInForce');
    // The price is tested for being defined, not for being true, so the reason given to the caller
    // is a missing argument and nothing else.
    if (hasPrice && !this.valueIsDefined(price)) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price argument for a ${type}order`);
    }
    // A waiting order has nothing to wait for without this price, so it is refused before any
    // request.
    if (isWaiting && !triggerPrice) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a triggerPrice parameter for a ${type}order`,
      );
    }
    // A price given with such a type would be left out of the request below, and the caller would
    // believe in a limit that does not exist.
    if (!hasPrice) this.refuseUnsentPrice('createOrder', type, price);
    // Sides become "Bid" and "Ask". Users can replace the table of types through
    // `options.orderTypes`; a type missing from the table in use goes out unchanged. A `postOnly`
    // of false turns into undefined, so the flag is set only when it is wanted.
    return {
      marketId: this.marketId(symbol),
      amount: this.amountToPrecision(symbol, amount),
      side: side === 'buy' ? 'Bid' : 'Ask',
      type: this.safeString(this.safeDict(this.options, 'orderTypes', orderTypes), lowerType, type),
      price: hasPrice ? this.priceToPrecision(symbol, price) : undefined,
      triggerPrice: this.priceToPrecision(symbol, triggerPrice),
      postOnly: postOnly || undefined,
      ...query,
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    return this.requireOrderId(
      this.parseOrder(await this.privateDeleteOrdersId({ id, ...params })),
      'cancelOrder',
    );
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateDeleteBatchordersIds({ ids: ids.join(','), ...params });
    // The answer has two lists. A request that was not processed becomes a rejected order instead
    // of vanishing, under its `orderId` or, where that is absent, its `requestId`.
    const refused = this.safeRecords(response, 'unprocessedRequests').map((raw) =>
      this.rejectedOrder(
        raw,
        undefined,
        this.safeString2(raw, 'orderId', 'requestId'),
        this.safeString(raw, 'clientOrderId'),
      ),
    );
    // The cancelled orders come first and the refused ones after them, so the result need not
    // follow the order of `ids`. Callers should match by id, not by position.
    return this.requireOrderIds(
      [...this.parseOrders(this.safeRecords(response, 'cancelOrders')), ...refused],
      'cancelOrders',
    );
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFoundOrder(await this.privateGetOrdersId({ id, ...params }));
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The status "all" stands before the params so that they can replace it. `fetchOpenOrders`
    // relies on this: moving the spread to the front would make it return closed orders too.
    const request = { status: 'all', marketId: market?.id, limit, ...params };
    return this.parseOrders(await this.requestPage('privateGetOrders', request), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // "open" in turn stands before the caller's params, so a status given there wins over it.
    return this.fetchOrders(symbol, since, limit, { status: 'open', ...params });
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market) {
    // Cancelling and fetching by id pass no market, and lists without a symbol mix several, so the
    // id in the row is what names the market.
    const own = this.safeMarket(this.safeString(raw, 'marketId'), market, '-');
    // `openAmount` is the part not yet filled. The filled part is left to `safeOrder`: an amount
    // of 5 with 2 still open means 3 filled.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.parse8601(this.safeString(raw, 'creationTime')),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'type'),
        side: this.translate(sides, this.safeString(raw, 'side')),
        timeInForce: this.safeString(raw, 'timeInForce'),
        postOnly: this.safeBool(raw, 'postOnly'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'triggerPrice'),
        amount: this.safeString(raw, 'amount'),
        remaining: this.safeString(raw, 'openAmount'),
        info: raw,
      },
      own,
    );
  }

  /** AUD goes to the bank account that `params` name, and needs no address. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The code decides how the rest is checked: an address is required for a coin, but not for
    // AUD.
    const isCoin = code !== 'AUD';
    const sends = { address: isCoin, tag: true };
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, sends);
    const plainAddress = isCoin ? address : undefined;
    // A tag travels inside the address: "abc" with the tag "77" goes out as "abc?dt=77", the form
    // that `parseTransaction` takes apart again. Without a tag a coin sends its plain address, and
    // AUD sends none.
    const request = {
      assetName: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      toAddress: memo ? `${this.checkAddress(address)}?dt=${memo}` : plainAddress,
    };
    const response = await this.privatePostWithdrawals({ ...request, ...query });
    // The answer has to carry an id, since a withdrawal without one could not be followed up.
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsWithMethod('privateGetDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsWithMethod('privateGetWithdrawals', code, since, limit, params);
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // This endpoint brings deposits and withdrawals in one list; the type in each row tells them
    // apart.
    return this.fetchTransactionsWithMethod('privateGetTransfers', code, since, limit, params);
  }

  private async fetchTransactionsWithMethod(
    method: ListMethod,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The request names neither currency nor start; both are applied to the answer. So `limit`
    // counts rows of every currency, and a page of 10 rows with 4 in the wanted one gives 4.
    const response = await this.requestPage(method, { limit, ...params });
    return this.parseTransactions(response, currency, since, limit);
  }

  /**
   * `before` and `after` take the id of a record, and the exchange's texts contradict each other on which of them leads to
   * older ones. So a page of a history that brings newer records than that id is asked for again.
   */
  private async requestPage(method: ListMethod, request: Dict) {
    // The first try takes the caller's params as they are; most calls end with this answer.
    const response = await this[method](request);
    const { before, ...others } = request;
    // Ids are compared as numbers in text form, since plain text would put "9" after "10". Rows of
    // orders carry `orderId` where the others have `id`.
    const isNewer = (raw: Dict) => Precise.stringGt(this.safeString2(raw, 'id', 'orderId'), String(before));
    // The answer stands if no `before` was given, if the call is not part of a history, or if no
    // row is newer than the id. A single newer row is enough to show that the page went the wrong
    // way.
    if (!before || !this.isPartOfHistory(request) || !this.recordsOf(response).some(isNewer)) return response;
    // Its length says nothing of the right page.
    listCallOf([request])!.answers = [];
    // The same id is sent as `after`, with the other fields kept: if `before` 500 brought row 501,
    // `after` 500 is asked for. This second answer is returned unchecked, so there is no loop
    // between the two directions.
    return this[method]({ ...others, after: before });
  }

  parseTransactionType(type: Str): Str {
    return this.translate(transactionTypes, type);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /** The exchange's amount includes the fee. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // Lower case first and a capital later give one spelling for the table, so "DEPOSIT" and
    // "deposit" are both looked up as "Deposit". The result is put in lower case again.
    const type = this.safeStringLower(raw, 'type');
    const code = this.safeCurrencyCode(this.safeString(raw, 'assetName'));
    // "abc?dt=77" gives the address "abc" and the tag "77"; an address without that mark leaves
    // the tag undefined. With no address at all, as can be the case for AUD, both are undefined.
    const [address, tag] = this.safeString(raw.paymentDetail, 'address')?.split('?dt=') ?? [];
    // An amount of 10 with a fee of 0.5 is reported as 9.5. A missing fee takes nothing off, while
    // the fee's cost is still parsed from the missing value and is not set to zero.
    const fee = this.safeText(raw, 'fee');
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw.paymentDetail, 'txId'),
      timestamp: this.parse8601(this.safeString(raw, 'creationTime')),
      updated: this.parse8601(this.safeString(raw, 'lastUpdate')),
      type: type && this.parseTransactionType(this.capitalize(type))?.toLowerCase(),
      currency: code,
      amount: this.parseNumber(Precise.stringSub(this.safeString(raw, 'amount'), fee ?? '0')),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      comment: this.safeString(raw, 'description'),
      fee: { currency: code, cost: this.parseNumber(fee), rate: undefined },
      info: raw,
    });
  }

  override nonce(): number {
    // `sign` sends this number as its timestamp, so it has to stay a clock in milliseconds and
    // cannot become a mere counter.
    return this.milliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    // Values that the path names, such as `marketId` or `ids`, are put into it and taken out of
    // the params; the rest goes into the query or the body.
    const [filledPath, unsorted] = this.resolvePath(path, params, ',');
    const fields = this.keysort(unsorted);
    // The signature covers this path with the version but without the host, so it is kept apart
    // from the full address.
    const endpoint = `/${this.version}/${filledPath}`;
    // GET and DELETE carry their fields in the query and have no body; for other methods the
    // fields go into the body and the query stays empty.
    const hasQuery = method === 'GET' || method === 'DELETE';
    const url = this.withQuery(this.urls.api[group] + endpoint, hasQuery ? fields : {});
    if (group === 'public') return { url, method };

    this.checkRequiredCredentials();
    // The body is made once, and this same text is signed and sent. Making it again for sending
    // could change it and break the signature.
    const body = hasQuery ? undefined : this.json(fields);
    // Read once and kept, because the header and the signed text have to hold the same time; a
    // second call to `nonce` could give a later one.
    const timestamp = String(this.nonce());
    // The secret is stored as base64 text, and the signature needs the bytes behind it.
    const key = this.signWithKey(() => this.base64ToBinary(this.secret!));
    // The signed text is method, path, time and body with nothing between them: "POST/v3/orders",
    // then the timestamp, then the JSON. For GET and DELETE it ends with the timestamp.
    const headers = {
      Accept: 'application/json',
      'Accept-Charset': 'UTF-8',
      'Content-Type': 'application/json',
      'BM-AUTH-APIKEY': this.apiKey,
      'BM-AUTH-TIMESTAMP': timestamp,
      // The query is not signed.
      'BM-AUTH-SIGNATURE': this.hmac(
        method + endpoint + timestamp + (body ?? ''),
        key,
        this.sha512,
        'base64',
      ),
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeString(response, 'code');
    const text = this.safeString(response, 'message');
    // An answer without a `code` passes, even if it has a message. Otherwise both message and code
    // are offered for an exact match, and the message also for a partial one.
    if (code !== undefined) this.throwMatchedException(message, { exact: [text, code], broad: text });
  }
}
