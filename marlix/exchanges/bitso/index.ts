/*
 * Connects the unified trading methods to one exchange's REST interface. A typical call loads the
 * markets, translates the symbol into a book id, calls an endpoint method and passes the reply's
 * `payload` to the matching parser. Requests are addressed and signed in `sign`, and
 * `checkResponse` turns refusals into exceptions. The tables for endpoints, statuses and options
 * come from a neighbouring module and are laid over the base settings in `describe`.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError, NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFees,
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
  Trade,
  TradingFees,
  Transaction,
} from '../../base/records.ts';
import {
  api,
  errorCodes,
  features,
  ledgerDirections,
  ledgerTypes,
  listRules,
  options,
  orderStatuses,
  timeframes,
  transactionStatuses,
  withdrawalMethods,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitsoApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface above, which works just as long as both bear the same name. Without
 * the merge, calls such as `this.publicGetTicker` would have no type.
 */
export class BitsoApi extends Exchange {}

/** Bitso: Mexican spot markets, which it calls books. Histories are paged by a `marker`, not by time. */
export class bitso extends BitsoApi {
  /**
   * Laid over the base description, so nested settings that are not named here keep their
   * inherited values. Within `has`, later spreads win: a method listed under `lacks` is off even
   * if `spotOnly` had set it.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitso',
      name: 'Bitso',
      countries: ['MX'],
      version: 'v3',
      rateLimit: 2000,
      // Public requests are counted by address, others by user.
      rateLimits: [{ of: /^GET public /, apart: true }],
      orderRules: { types: 'any' },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder cancelOrders createOrder fetchBalance fetchDeposit fetchDepositAddress
          fetchDeposits fetchDepositWithdrawFees fetchLedger fetchMarkets fetchMyTrades fetchOHLCV
          fetchOpenOrders fetchOrder fetchOrderBook fetchOrderTrades fetchTicker fetchTrades fetchTradingFees
          fetchTransactionFees withdraw`),
        ...emulates('fetchDepositWithdrawFee'),
        ...lacks(`
          createDepositAddress createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs
          fetchAccounts fetchCurrencies fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchDepositsWithdrawals fetchTickers fetchTime fetchTradingFee fetchTransactionFee fetchTransactions
          fetchTransfer fetchTransfers fetchVolatilityHistory transfer`),
      },
      timeframes,
      urls: {
        api: { rest: 'https://bitso.com/api' },
        test: { rest: 'https://stage.bitso.com/api' },
        www: 'https://bitso.com',
        doc: 'https://docs.bitso.com',
        fees: 'https://bitso.com/fees',
      },
      api,
      options,
      features,
      exceptions: { exact: errorCodes },
      statusesOfRefusals: [500],
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // One reply lists all books, so there is no paging.
    return this.parseMarkets((await this.publicGetAvailableBooks(params)).payload);
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'book');
    // "btc_mxn" gives the base "btc" and the quote "mxn". A record without an id leaves both
    // undefined.
    const [baseId, quoteId] = id?.split('_') ?? [];
    // Gives the step of a currency from the table in the options, looked up by unified code, or
    // the default step for a currency that is not in it.
    const stepOf = (currencyId: Str) =>
      this.safeNumber(
        this.options.precision,
        this.safeCurrencyCode(currencyId),
        this.options.defaultPrecision,
      );
    // `rangeOf('value')` reads `minimum_value` and `maximum_value`, which become the limits of the
    // cost.
    const rangeOf = (name: string) => ({
      min: this.safeNumber(raw, `minimum_${name}`),
      max: this.safeNumber(raw, `maximum_${name}`),
    });
    // The flat rates are percentages, those of the tiers fractions.
    const tiers = this.safeRecords(raw.fees, 'structure');
    // Takes the rate of the first tier and falls back on the flat one, where 0.65 becomes 0.0065.
    const rateOf = (role: string) =>
      this.safeNumber(tiers[0], role) ?? this.safeFraction(this.safeDict(raw.fees, 'flat_rate'), role);
    // Makes pairs of volume and rate, such as [0, 0.0065], in the order in which the exchange
    // lists the tiers.
    const tiersOf = (role: string) =>
      tiers.map((tier) => [this.safeNumber(tier, 'volume'), this.safeNumber(tier, role)]);
    // The book's own `tick_size` decides the price step; the step of the quote currency is the
    // fallback. The amount step comes from the base currency alone.
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      taker: rateOf('taker'),
      maker: rateOf('maker'),
      percentage: true,
      tierBased: true,
      tiers: { taker: tiersOf('taker'), maker: tiersOf('maker') },
      precision: { amount: stepOf(baseId), price: this.safeNumber(raw, 'tick_size') ?? stepOf(quoteId) },
      limits: { amount: rangeOf('amount'), price: rangeOf('price'), cost: rangeOf('value') },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Extra parameters stand last here, as in the other requests, so they can replace the book.
    const response = await this.publicGetTicker({ book: market.id, ...params });
    return this.parseTicker(this.recordOf(response.payload), market);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const vwap = this.safeString(raw, 'vwap');
    const baseVolume = this.safeString(raw, 'volume');
    // The turnover in quote currency is derived: a volume of 2 at an average price of 500000 gives
    // 1000000. The figures stay strings so that this product is exact.
    const ticker = {
      symbol: market?.symbol,
      timestamp: this.parse8601(raw.created_at),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'last'),
      vwap,
      baseVolume,
      quoteVolume: Precise.stringMul(baseVolume, vwap),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { payload } = await this.publicGetOrderBook({ book: market.id, ...params });
    const timestamp = this.parse8601(this.safeString(payload, 'updated_at'));
    // The levels are objects and not pairs, so the keys for price and amount are named.
    return this.parseOrderBook(payload, market.symbol, timestamp, 'bids', 'asks', 'price', 'amount');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not sent; it goes to `parseTrades` and so applies to the trades of this one
    // answer.
    const response = await this.publicGetTrades({ book: market.id, limit, ...params });
    return this.parseTrades(response.payload, market, since, limit);
  }

  /** Only own trades have a side: that of a public one is the taker's. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const ownSide = this.safeText(raw, 'side');
    // The sign is dropped here and from the amount and the cost below, as the direction of a trade
    // is told by `side`.
    const fee = Precise.stringAbs(this.safeText(raw, 'fees_amount'));
    // A public trade with the maker side "buy" is reported as "sell". An own trade with side "buy"
    // and maker side "buy" was made as maker, and with maker side "sell" as taker. For public
    // trades `takerOrMaker` stays undefined. Amounts are read from `amount` or else from `major`.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tid'),
        order: this.safeString(raw, 'oid'),
        timestamp: this.parse8601(raw.created_at),
        symbol: this.safeSymbol(this.safeString(raw, 'book'), market, '_'),
        side: ownSide ?? (raw.maker_side === 'buy' ? 'sell' : 'buy'),
        takerOrMaker: ownSide && (ownSide === raw.maker_side ? 'maker' : 'taker'),
        price: this.safeString(raw, 'price'),
        amount: Precise.stringAbs(this.safeString2(raw, 'amount', 'major')),
        cost: Precise.stringAbs(this.safeString(raw, 'minor')),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fees_currency')) },
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Either name works, and both are taken out of `query`, so they are not sent beside `end`.
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // The default of 300 matters when `until` comes without a limit. A long range may be cut just
    // where the caller has set a limit.
    const terms = { defaultLimit: 300, cutsLongRange: limit !== undefined };
    // With neither a limit nor an end, no window is computed: `since` is sent as the start and the
    // end is left open. A limit of 0 counts as given, since `??` passes over null and undefined
    // alone.
    const { start, end } =
      (limit ?? until) === undefined
        ? { start: since, end: undefined }
        : this.candleWindow(timeframe, since, limit, { until }, terms);
    // `translate` turns the unified timeframe into the exchange's value from the table in
    // `describe`.
    const request = { book: market.id, time_bucket: this.translate(this.timeframes, timeframe), start, end };
    const response = await this.publicGetOhlc({ ...request, ...query });
    return this.parseOHLCVs(response.payload, market, timeframe, since, limit);
  }

  /**
   * The order is fixed by the unified format: start time, open, high, low, close, volume. The
   * first and last rates of the bucket serve as open and close.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 'bucket_start_time'),
      this.safeNumber(raw, 'first_rate'),
      this.safeNumber(raw, 'max_rate'),
      this.safeNumber(raw, 'min_rate'),
      this.safeNumber(raw, 'last_rate'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetBalance(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    // Currencies are entered one by one under their unified code, with the amounts as strings,
    // before `safeBalance` completes the structure.
    for (const raw of this.safeRecords(response.payload, 'balances')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'locked'),
        total: this.safeString(raw, 'total'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.privateGetFees(params);
    // Reads the decimal fields, which are fractions already, so no conversion is needed as for the
    // flat rates in `parseMarket`.
    const fees = this.safeRecords(response.payload, 'fees').map((raw) => ({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'book'), undefined, '_'),
      maker: this.safeNumber(raw, 'maker_fee_decimal'),
      taker: this.safeNumber(raw, 'taker_fee_decimal'),
      percentage: true,
      tierBased: true,
    }));
    return this.indexBy(fees, 'symbol');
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
    const response = await this.privatePostOrders(request);
    // The id is the one thing read from the answer, and the order has no status or amounts. An
    // answer without an id is an error.
    return this.requireOrderId(
      this.safeOrder({ info: response, id: this.safeString(response.payload, 'oid') }, this.market(symbol)),
    );
  }

  /**
   * Needs loaded markets, because the book id and the rounding of amount and price depend on the
   * market.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // A limit order must have a price. For other types none is sent, so one that is given is
    // refused and not ignored.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    // The client id is taken out because it travels as `origin_id`; what is left goes through the
    // check for unread parameters.
    const { clientOrderId, ...query } = params;
    return {
      book: this.marketId(symbol),
      side,
      type,
      major: this.amountToPrecision(symbol, amount),
      price: type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      origin_id: clientOrderId,
      ...this.refuseUnreadParameters('createOrder', query),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // The id fills a place in the request path, so the word is stopped in any mix of capitals and
    // before anything is sent.
    if (/^all$/i.test(id)) {
      throw new ArgumentsRequired(
        `${this.id} cancelOrder() requires the id of one order, "all" would cancel every order`,
      );
    }
    await this.loadMarkets();
    const response = await this.privateDeleteOrdersOid({ oid: id, ...params });
    // The answer is a list of the cancelled ids. An empty one means that nothing was cancelled,
    // and the call fails with `OrderNotFound`.
    const cancelledId = this.safeText(response.payload, 0);
    if (cancelledId === undefined) throw this.orderNotFound(id);
    return this.safeOrder({ info: response, id: cancelledId });
  }

  /** Gives those that were cancelled. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    // The markets are needed just to resolve a symbol; the request itself works by ids, so without
    // a symbol the loading is skipped.
    if (symbol !== undefined) await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The ids travel as one field: ["a1", "b2"] is sent as "a1,b2". Ids missing from the answer
    // raise no error here, so callers have to compare.
    const response = await this.privateDeleteOrders({ oids: ids.join(','), ...params });
    return this.parseOrders(response.payload, market);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // A symbol is refused and not ignored, because ignoring it would also cancel the orders of the
    // other books.
    if (this.valueIsDefined(symbol)) {
      throw new NotSupported(
        `${this.id} cancelAllOrders() deletes all orders for user, it does not support filtering by symbol.`,
      );
    }
    return this.parseOrders((await this.privateDeleteOrdersAll(params)).payload);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { clientOrderId } = params;
    // The exchange's id goes first: the client id is used just when `id` is empty, and then
    // through the endpoint that takes lists of them.
    const response =
      clientOrderId && !id
        ? await this.privateGetOrders({ origin_ids: clientOrderId })
        : await this.privateGetOrdersOid({ oid: id });
    const orders = this.safeList(response, 'payload', []);
    // Exactly one order must come back. An empty list, a missing payload and several matches all
    // end in the same error.
    if (orders.length !== 1) throw this.orderNotFound(id || clientOrderId);
    return this.parseFoundOrder(orders[0]);
  }

  /**
   * Returns the error and leaves the throwing to the caller, so that `throw` stays visible where
   * the method ends.
   */
  private orderNotFound(id: string): OrderNotFound {
    return new OrderNotFound(`${this.id}: The order ${id} not found.`);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Runs before the request, so `since` without a marker fails without reaching the exchange.
    const query = this.withMarker('fetchOpenOrders', 'orders', since, params);
    const response = await this.privateGetOpenOrders({ book: market.id, limit, ...query });
    return this.parseOrders(response.payload, market, since, limit);
  }

  /**
   * The limit of 25 is sent even if the caller names none, and it also bounds the parsed list.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit: Int = 25, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const query = this.withMarker('fetchMyTrades', 'trades', since, params);
    const response = await this.privateGetUserTrades({ book: market.id, limit, ...query });
    return this.parseTrades(response.payload, market, since, limit);
  }

  /**
   * Shared by the histories that are paged by ids. `since` may be given together with a marker:
   * the marker then picks the page, and the callers still pass `since` to their parser.
   */
  private withMarker(methodName: string, records: string, since: Int, params: Dict): Dict {
    const marker = this.safeText(params, 'marker');
    if (since !== undefined && marker === undefined) {
      throw new ExchangeError(
        `${this.id} ${methodName}() does not support fetching ${records} starting from a timestamp with the \`since\` argument, use the \`marker\` extra param to filter starting from an integer trade id`,
      );
    }
    // Keeps the leading digits of a marker: "12345-abc" becomes "12345". One that does not start
    // with a digit is sent unchanged, and a missing one stays undefined.
    return { ...params, marker: marker?.match(/^\d+/)?.[0] ?? marker };
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetOrderTradesOid({ oid: id, ...params });
    return this.parseTrades(response.payload, market);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** Cancels answer with bare ids. */
  override parseOrder(raw: Dict | string, market?: Market): Order {
    // A bare id has none of the keys read here, so the id is all it yields, with the symbol coming
    // from the given market. Full records tell the unfilled part, which is passed on as
    // `remaining`; the filled part is not set here.
    return this.safeOrder(
      {
        id: typeof raw === 'string' ? raw : this.safeString(raw, 'oid'),
        clientOrderId: this.safeString2(raw, 'origin_id', 'client_id'),
        timestamp: this.parse8601(this.safeString(raw, 'created_at')),
        symbol: this.safeSymbol(this.safeString(raw, 'book'), market, '_'),
        type: this.safeString(raw, 'type'),
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'stop'),
        amount: this.safeString(raw, 'original_amount'),
        remaining: this.safeString(raw, 'unfilled_amount'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        info: raw,
      },
      market,
    );
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const response = await this.privateGetLedger({ limit, ...params });
    // An item tells of each balance that it has changed.
    const changes = this.recordsOf(response.payload).flatMap((raw) =>
      this.safeRecords(raw, 'balance_updates').map((update) => ({ ...raw, balance_updates: [update] })),
    );
    // The code is not part of the request; it is given to the parser as the wanted currency.
    return this.parseLedger(changes, code ? this.safeCurrency(code) : undefined, since, limit);
  }

  parseLedgerEntryType(operation: Str): Str {
    return this.translate(ledgerTypes, operation);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const operation = this.safeString(raw, 'operation', '');
    // Takes the first update alone, so it relies on `fetchLedger` having split the item. An
    // unsplit record would lose its other balances.
    const [update] = this.safeRecords(raw, 'balance_updates');
    const own = this.safeCurrency(this.safeString(update, 'currency'), currency);
    const amount = this.safeString(update, 'amount');
    // Fallback for operations without a fixed direction. Just a positive amount settles it as
    // incoming; for others it stays undefined.
    const cameIn = Precise.stringGt(amount, '0') ? 'in' : undefined;
    // The table of directions is asked first and the sign of the amount second. For a "fee" item
    // the amount is itself the fee, so "-0.5" gives a cost of "0.5". The reference is the first id
    // found among those of a funding, a withdrawal and a trade.
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'eid'),
        timestamp: this.parse8601(raw.created_at),
        direction: this.safeString(ledgerDirections, operation, cameIn),
        referenceId: this.safeStringN(raw.details, ['fid', 'wid', 'tid']),
        type: this.parseLedgerEntryType(operation),
        amount,
        status: 'ok',
        fee: operation === 'fee' ? { cost: Precise.stringAbs(amount), currency: own.code } : undefined,
      },
      own,
    );
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetFundingsFid({ fid: id, ...params });
    // No currency is passed, so the code has to come from the record itself.
    return this.parseTransaction(this.recordOf(response.payload));
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Does not narrow the request: the currency and `since` are applied when the answer is parsed,
    // after the exchange has used the limit.
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetFundings({ limit, ...params });
    return this.parseTransactions(response.payload, currency, since, limit);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const query = this.withoutNetwork('fetchDepositAddress', currency, params);
    const response = await this.privateGetFundingDestination({ fund_currency: currency.id, ...query });
    // An identifier may carry the tag in itself: "rExample?dt=123" gives the address "rExample"
    // and the tag "123". Without "?dt=" the whole text is the address and the tag is undefined.
    const [address, tag] = this.safeString(response.payload, 'account_identifier')?.split('?dt=') ?? [];
    return {
      info: response,
      currency: code,
      network: undefined,
      address: this.checkAddress(address),
      tag: tag || undefined,
    };
  }

  /**
   * Reads the same reply as `fetchDepositWithdrawFees` but returns a plain pair of numbers for
   * each currency.
   */
  override async fetchTransactionFees(codes?: Strings, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const response = await this.privateGetFees(params);
    // `withdraw` is a number already, while `deposit` is a record whose fee has still to be read.
    // A currency with no deposit record gets undefined there.
    const fees = this.feesByCode(response.payload, codes).map(([code, { deposit, withdraw }]) => [
      code,
      { deposit: this.safeNumber(deposit, 'fee'), withdraw, info: { deposit, withdraw } },
    ]);
    return Object.fromEntries(fees);
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees((await this.privateGetFees(params)).payload, codes);
  }

  override parseDepositWithdrawFees(payload: Dict, codes?: Strings): DepositWithdrawFees {
    const fees: DepositWithdrawFees = {};
    for (const [code, { deposit, withdraw }] of this.feesByCode(payload, codes)) {
      // The deposit record and the bare withdrawal fee are merged into one object, the fee under
      // the currency's code, such as { currency: 'btc', BTC: 0.0001 }. The spread of false adds
      // nothing when there is no withdrawal fee.
      const entry = this.depositWithdrawFee({
        ...deposit,
        ...(withdraw !== undefined && { [code]: withdraw }),
      });
      // The fee counts as a percentage unless `is_fixed` is exactly true, so a missing flag means
      // a percentage as well.
      if (deposit)
        entry.deposit = { fee: this.safeNumber(deposit, 'fee'), percentage: deposit.is_fixed !== true };
      entry.withdraw.fee = withdraw;
      fees[code] = entry;
    }
    return fees;
  }

  /** Deposits have a list of records, withdrawals a bare fee for each currency. */
  private feesByCode(payload: Dict, codes: Strings) {
    // Collects both lists under the unified code, so a currency that occurs in one of them still
    // gets an entry, with the other side undefined.
    const fees: { [code: string]: { deposit?: Dict; withdraw?: Num } } = {};
    for (const deposit of this.safeRecords(payload, 'deposit_fees')) {
      const code = this.safeCurrencyCode(this.safeString(deposit, 'currency'));
      // Records without a currency are skipped. If a code occurs twice, the later record replaces
      // the earlier one.
      if (code) fees[code] = { deposit };
    }
    for (const [id, fee] of this.entriesOf(this.safeDict(payload, 'withdrawal_fees'))) {
      const code = this.safeCurrencyCode(id);
      // The spread keeps the deposit record entered above, which is why the deposits have to be
      // read first.
      if (code) fees[code] = { ...fees[code], withdraw: this.parseNumber(fee) };
    }
    // Without `codes` all currencies are given; an empty list gives none.
    return Object.entries(fees).filter(([code]) => codes === undefined || codes.includes(code));
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // Settles the currency and the tag, which may come as an argument or within the parameters,
    // before an endpoint is chosen.
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, { tag: true });
    // Each coin has its own withdrawal endpoint, chosen by unified code. A coin that is not in the
    // table fails on the next line, before any money can move.
    const method = withdrawalMethods[currency.code as keyof typeof withdrawalMethods];
    if (method === undefined) throw new ExchangeError(`${this.id} not valid withdraw coin: ${code}`);
    const response = await this[method]({ amount, address, destination_tag: memo, ...query });
    // An answer without a withdrawal id is refused, as the caller could not follow the transfer.
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.payload), currency));
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString2(raw, 'currency', 'asset'), currency);
    // Its presence is what tells a withdrawal from a deposit: it decides `type` below, and without
    // it `id` falls back on the funding's `fid`.
    const withdrawalId = this.safeText(raw, 'wid');
    const address = this.safeString2(raw.details, 'withdrawal_address', 'receiving_address');
    // The network comes from `network` or else from `method`, resolved together with the coin and
    // put in capitals. The single address found is given both as `address` and as `addressTo`.
    return {
      info: raw,
      id: withdrawalId ?? this.safeText(raw, 'fid'),
      txid: this.safeText(raw.details, 'tx_hash'),
      timestamp: this.parse8601(raw.created_at),
      datetime: this.safeText(raw, 'created_at'),
      network: this.networkIdToCode(this.safeString2(raw, 'network', 'method'), code)?.toUpperCase(),
      address,
      addressTo: address,
      amount: this.safeNumber(raw, 'amount'),
      type: withdrawalId === undefined ? 'deposit' : 'withdrawal',
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
    };
  }

  /** The exchange wants more digits than milliseconds have. */
  override nonce(): number {
    // 1700000000000 becomes 1700000000000000, which is still below the largest exact integer of
    // about 9007199254740991.
    return this.milliseconds() * 1000;
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}, headers?: Dict) {
    // Places in the path such as the order id are filled from `params`, and `fields` holds what is
    // left, so a value is not sent twice.
    const [filledPath, fields] = this.resolvePath(path, params);
    const hasQuery = method === 'GET' || method === 'DELETE';
    // The query belongs to the endpoint from here on, because the signature below has to cover it.
    const endpoint = this.withQuery(`/${this.version}/${filledPath}`, hasQuery ? fields : {});
    const url = this.urls.api.rest + endpoint;
    // Public calls leave before the credentials are checked, so they work without keys.
    if (group === 'public') return { url, method, headers };
    this.checkRequiredCredentials();
    // GET and DELETE have their fields in the query, other methods in a JSON body. Without fields
    // there is no body at all, and the signature counts it as empty text.
    const body = hasQuery || this.isEmpty(fields) ? undefined : this.json(fields);
    // Taken once and used both in the signed text and in the header; two different values would
    // make the signature invalid.
    const nonce = this.nextNonce();
    // The signed text is nonce, method, path and body without separators. "/api" is added because
    // it is part of the base address and so is missing from `endpoint`. The body must be the very
    // string that is sent, so it is serialised once above.
    const signature = this.hmac(`${nonce}${method}/api${endpoint}${body ?? ''}`, this.secret!, this.sha256);
    return { url, method, body, headers: { Authorization: `Bitso ${this.apiKey}:${nonce}:${signature}` } };
  }

  override checkResponse(response: Dict) {
    // A reply without `success` passes, as do true, "true", 1 and "1". Other values, false and
    // null among them, are treated as a refusal.
    if (response.success === undefined || ['true', '1'].includes(String(response.success))) return;
    const exact = this.safeString(response.error, 'code');
    // The code is looked up among the exact `exceptions` from `describe`, and the message carries
    // the whole reply.
    this.throwMatchedException(`${this.id} ${this.json(response)}`, { exact });
  }
}
