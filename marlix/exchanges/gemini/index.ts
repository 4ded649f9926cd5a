/*
 * Implements the unified calls for prices, trades, orders, balances and transfers. A typical
 * method loads the markets, turns unified arguments into the exchange's fields, calls an endpoint
 * method and hands the answer to a `parse...` method, which picks out the fields and lets a
 * `safe...` helper of the base complete the record. `params` is usually spread last into the
 * request, so a caller can replace a field that was filled in here. Order creation is stricter and
 * sorts its parameters first. The one state kept here is the last client order id.
 */
import { ArgumentsRequired, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositAddresses,
  Dict,
  Int,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Tickers,
  Transaction,
} from '../../base/records.ts';
import { GeminiMarkets } from './markets.ts';
import { limitTypes, orderTypes, stopLimitTypes, timesInForce, transactionStatuses } from './tables.ts';

/** Where other exchanges have one address under a network, this one has a list. */
type AddressLists = DepositAddresses & { [network: string]: DepositAddress[] };

/** Gemini: spot markets and linear perpetuals, limit orders only; the key must be that of an account. */
export class gemini extends GeminiMarkets {
  /**
   * `declare` makes this a type only, with no field set up at construction. It is undefined until
   * the first `newClientId`, which counts that as 0.
   */
  declare private lastClientId?: number;

  /**
   * The option `fetchTickerMethod` picks the endpoint. A name that is neither of the two known
   * ones leads to both requests and a joined ticker.
   */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    const method = this.safeString(this.options, 'fetchTickerMethod', 'fetchTickerV1');
    if (method === 'fetchTickerV1') return this.fetchTickerV1(symbol, params);
    if (method === 'fetchTickerV2') return this.fetchTickerV2(symbol, params);
    return this.fetchTickerV1AndV2(symbol, params);
  }

  async fetchTickerV1(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetV1PubtickerSymbol({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  async fetchTickerV2(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetV2TickerSymbol({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  /** The first version knows time and volumes, the second the course of the day. */
  async fetchTickerV1AndV2(symbol: string, params: Dict = {}): Promise<Ticker> {
    // Both requests run at once, and if either fails the whole call fails.
    const [ticker, { open, high, low, change, percentage, average, info }] = await Promise.all([
      this.fetchTickerV1(symbol, params),
      this.fetchTickerV2(symbol, params),
    ]);
    // Values of the second version replace those of the first even where they are undefined. Bid,
    // ask, last price, time and volumes stay those of the first, while `info` is the raw answer of
    // the second.
    return { ...ticker, open, high, low, change, percentage, average, info };
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}): Promise<Tickers> {
    await this.loadMarkets();
    const tickers = this.parseTickers(await this.publicGetV1Pricefeed(params), symbols);
    return this.omit(tickers, this.options.brokenPairs);
  }

  /**
   * Serves both ticker versions and the price feed, whose fields differ, so a value missing from
   * one answer simply stays undefined. The last price goes by three names, listed as `last`,
   * `close` and `price`.
   */
  override parseTicker(raw: Dict, market?: Market) {
    // Market ids are kept in lower case, so a `pair` of "BTCUSD" has to become "btcusd" before the
    // lookup.
    const own = this.safeMarket(this.safeStringLower(raw, 'pair'), market);
    // The volumes stand in one record under upper-case currency ids, next to their timestamp. For
    // btcusd the base volume is `volume.BTC` and the quote volume `volume.USD`. An unknown
    // currency id gives undefined.
    const volumeOf = (id: Str) => id && this.safeString(raw.volume, id.toUpperCase());
    const ticker = {
      timestamp: this.safeInteger(raw.volume, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      open: this.safeString(raw, 'open'),
      last: this.safeStringN(raw, ['last', 'close', 'price']),
      percentage: this.safeString(raw, 'percentChange24h'),
      baseVolume: volumeOf(own.baseId),
      quoteVolume: volumeOf(own.quoteId),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // One `limit` is sent for both sides, so a limit of 10 asks for ten bids and ten asks.
    const request = { symbol: market.id, limit_bids: limit, limit_asks: limit };
    const response = await this.publicGetV1BookSymbol({ ...request, ...params });
    // The levels are records and not pairs, hence the names of their price and amount fields. No
    // timestamp is handed over.
    return this.parseOrderBook(response, market.symbol, undefined, 'bids', 'asks', 'price', 'amount');
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Changes "1h" to "1hr", for example. `since` and `limit` are not sent. They are handed to
    // `parseOHLCVs` along with the whole answer.
    const request = { timeframe: this.translate(this.timeframes, timeframe), symbol: market.id };
    const response = await this.publicGetV2CandlesSymbolTimeframe({ ...request, ...params });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetV1RiskstatsSymbol({ symbol: market.id, ...params });
    return this.parseOpenInterest(this.recordOf(response), market);
  }

  override parseOpenInterest(raw: Dict, market?: Market) {
    const interest = {
      openInterestAmount: this.safeString(raw, 'open_interest'),
      openInterestValue: this.safeString(raw, 'open_interest_notional'),
      info: raw,
    };
    return this.safeOpenInterest(interest, market);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Here `since` goes out in milliseconds as it came, unlike in `fetchMyTrades`, which sends
    // whole seconds.
    const request = { symbol: market.id, limit_trades: limit, timestamp: since };
    const response = await this.publicGetV1TradesSymbol({ ...request, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    // Seconds are rounded down, so 1700000000999 is sent as 1700000000 and no trade of that second
    // is lost. The answer may then begin slightly too early, which is why the exact `since` goes
    // to `parseTrades` as well. An undefined `since` stays undefined.
    const request = { symbol: market.id, limit_trades: limit, timestamp: since && Math.floor(since / 1000) };
    const response = await this.privatePostV1Mytrades({ ...request, ...params });
    // The exchange has undone these wholly; those that are broken by hand are made good by other bookings.
    const valid = this.recordsOf(response).filter((raw) => raw.break !== 'full');
    return this.parseTrades(valid, market, since, limit);
  }

  /**
   * Reads public trades and the account's own. The symbol is taken from the market that is passed
   * in, not from the raw record, so a call without a market leaves it undefined. The side is the
   * raw `type` in lower case.
   */
  override parseTrade(raw: Dict, market?: Market) {
    const trade = {
      id: this.safeString(raw, 'tid'),
      order: this.safeString(raw, 'order_id'),
      timestamp: this.safeInteger(raw, 'timestampms'),
      symbol: market?.symbol,
      side: this.safeStringLower(raw, 'type'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'amount'),
      fee: {
        cost: this.safeString(raw, 'fee_amount'),
        currency: this.safeCurrencyCode(this.safeString(raw, 'fee_currency')),
      },
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostV1Balances(params));
  }

  /**
   * Adds one entry for each currency of the answer. Just the free and total amounts are set here,
   * and what is in use is left to `safeBalance`.
   */
  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        total: this.safeString(raw, 'amount'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * One answer describes the whole account, so the same fee record is given to each market.
   */
  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = this.recordOf(await this.privatePostV1Notionalvolume(params));
    // The exchange states rates in basis points: 35 divided by 10000 is 0.0035. The division works
    // on decimal strings, so no binary rounding creeps in before the final number.
    const rateOf = (key: string) =>
      this.parseNumber(Precise.stringDiv(this.safeString(response, key), '10000'));
    const fee = {
      info: response,
      maker: rateOf('api_maker_fee_bps'),
      taker: rateOf('api_taker_fee_bps'),
      percentage: true,
      tierBased: true,
    };
    return this.tradingFeesOfMarkets(() => fee);
  }

  /** An order with a `triggerPrice` has no time in force, and cannot be post-only. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Must come first, because building the request needs the market's id and its precisions.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    return this.requireOrderId(this.parseOrder(await this.privatePostV1OrderNew(request)));
  }

  /**
   * Checks the arguments and builds the request without sending it. It is synchronous and needs
   * the markets to be loaded already. The kind of order sent depends on whether there is a trigger
   * price, not on the wording of `type`.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // Takes out the parameters that get handling of their own, each under its various names, so
    // that `rest` holds those still to be dealt with. A `type` among the parameters refines the
    // argument `type`, which is the default.
    const {
      clientOrderId,
      client_order_id,
      type: kind = type,
      triggerPrice,
      stop_price,
      stopPrice,
      ...rest
    } = params;
    // The argument `type` must be "limit" even for a stop order. The finer kind comes in the
    // parameters, as in `{ type: 'stopLimit', triggerPrice: 100 }`.
    const isStop = stopLimitTypes.includes(kind);
    if (type !== 'limit' || !(isStop || limitTypes.includes(kind))) {
      throw new ExchangeError(`${this.id} createOrder() allows limit orders only`);
    }
    this.checkRequiredArgument('createOrder', amount, 'amount');
    this.checkRequiredArgument('createOrder', price, 'price');
    // The first of the three names that is neither null nor undefined wins, in the order
    // `triggerPrice`, `stop_price`, `stopPrice`.
    const trigger = this.priceToPrecision(symbol, (triggerPrice ?? stop_price ?? stopPrice) as Num);
    // A stop kind without a trigger would otherwise go out as a plain limit order and could be
    // filled at once.
    if (isStop && trigger === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a triggerPrice parameter or a stop_price parameter for ${kind} orders`,
      );
    }
    // A trigger turns even a plain "limit" into "exchange stop limit". The time in force is
    // translated just for orders without one. What the last line yields is spread at the end, so
    // it can replace the fields above.
    return {
      client_order_id: clientOrderId ?? client_order_id ?? this.newClientId(),
      symbol: this.marketId(symbol),
      amount: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      side,
      type: trigger ? 'exchange stop limit' : 'exchange limit',
      stop_price: trigger,
      ...this.refuseUnreadParameters('createOrder', trigger ? rest : this.withExecutionOption(rest)),
    };
  }

  /** The time, or the number after the last id, so that orders of the same millisecond have their own. */
  private newClientId(): string {
    // The second operand keeps the ids growing even if the clock steps back: after 1005, a clock
    // at 1002 gives 1006. The count belongs to this instance, and ids given by callers do not move
    // it.
    this.lastClientId = Math.max(this.milliseconds(), (this.lastClientId ?? 0) + 1);
    return String(this.lastClientId);
  }

  /** The parameters with the time in force as one of `options`, unless the caller has given those. */
  private withExecutionOption(params: Dict): Dict {
    // The caller may use the exchange's own word, so "fill-or-kill" becomes "FOK". Upper case lets
    // a name like "ioc" match the values of the table.
    const asked = this.translate(timesInForce, this.safeString(params, 'timeInForce'))?.toUpperCase();
    const [isPostOnly, query] = this.handlePostOnly(false, false, { ...params, timeInForce: asked });
    // Being post-only outweighs the time in force that was asked for, as one order gets one option
    // here.
    const wanted = isPostOnly ? 'PO' : asked;
    // Searches the table backwards, from unified name to exchange word: "PO" finds
    // "maker-or-cancel". A name the table lacks, such as "GTC", or none at all finds nothing and
    // leaves `option` undefined.
    const [option] = Object.entries(timesInForce).find(([, unified]) => unified === wanted) ?? [];
    const options = params.options ?? option;
    // Once a time in force has been turned into an option, the parameter itself is dropped so that
    // it is not stated twice. One without an option stays in the query for `createOrderRequest` to
    // pass on. A single string from the caller becomes a list of one, since the exchange takes a
    // list.
    return {
      ...(option && !isPostOnly ? this.omit(query, 'timeInForce') : query),
      options: this.isString(options) ? [options] : options,
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostV1OrderCancel({ order_id: id, ...params });
    return this.requireOrderId(this.parseOrder(response), 'cancelOrder');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { clientOrderId, ...query } = params;
    // The client's id is used just when `id` is empty: `fetchOrder('', undefined, { clientOrderId:
    // 'a1' })` asks by "a1". With an `id` present, `clientOrderId` is dropped and not sent.
    const name = clientOrderId && !id ? { client_order_id: clientOrderId } : { order_id: id };
    return this.parseFoundOrder(await this.privatePostV1OrderStatus({ ...name, ...query }));
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The symbol is not part of the request. It goes to `parseOrders` with `since` and `limit`, to
    // be applied to the answer.
    const market = this.marketOrNull(symbol);
    return this.parseOrders(await this.privatePostV1Orders(params), market, since, limit);
  }

  /**
   * Reads the answers for new, cancelled, single and listed orders alike. The time in force comes
   * from the first entry of `options`: "immediate-or-cancel" gives "IOC", while an order without
   * options, or with one that the table lacks, gives "GTC".
   */
  override parseOrder(raw: Dict, market?: Market) {
    const own = this.safeNamedMarket(this.safeStringLower(raw, 'symbol'), market);
    // Cancellation is tested first below, so a cancelled order is "canceled" whatever `is_live`
    // says. One that is neither live nor cancelled counts as closed.
    const unlessCanceled = this.safeBool(raw, 'is_live') ? 'open' : 'closed';
    const order = {
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw, 'client_order_id'),
      timestamp: this.safeInteger(raw, 'timestampms'),
      status: this.safeBool(raw, 'is_cancelled') ? 'canceled' : unlessCanceled,
      symbol: own.symbol,
      type: this.translate(orderTypes, this.safeString(raw, 'type')),
      timeInForce: this.safeString(
        timesInForce,
        this.safeString(this.safeList(raw, 'options'), 0, ''),
        'GTC',
      ),
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString(raw, 'price'),
      average: this.safeString(raw, 'avg_execution_price'),
      triggerPrice: this.safeString(raw, 'stop_price'),
      amount: this.safeString(raw, 'original_amount'),
      filled: this.safeString(raw, 'executed_amount'),
      remaining: this.safeString(raw, 'remaining_amount'),
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: 'sole',
      tag: true,
    });
    // The currency fills the `{currency}` of the path and is written in lower case there, so an id
    // of "BTC" leads to v1/withdraw/btc.
    const response = await this.privatePostV1WithdrawCurrency({
      currency: currency.id.toLowerCase(),
      amount: this.numberToString(amount),
      address,
      memo,
      ...query,
    });
    const withdrawal = this.parseTransaction(response, currency);
    // The answer may lack an id of its own, and then the transaction hash stands in for it. The
    // check for an id has to come after that.
    return this.requireWithdrawalId({ ...withdrawal, id: withdrawal.id ?? withdrawal.txid });
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Without a `limit`, 50 are asked for, the same number that `listRules` gives as the most for
    // this call. `since` is sent in milliseconds. Without a `code`, the currency field is
    // undefined.
    const request = { currency: currency?.id, limit_transfers: limit ?? 50, timestamp: since };
    return this.parseTransactions(await this.privatePostV2Transfers({ ...request, ...params }), currency);
  }

  /**
   * Reads listed transfers as well as the answer to a withdrawal, which explains the two names for
   * the id and for the fee.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    // The fee has no currency of its own in the record, so it is given that of the transfer. The
    // test below is for undefined, so a fee of 0 is still reported.
    const fee = this.safeNumber2(raw, 'feeAmount', 'fee');
    return this.withDatetimes({
      id: this.safeText(raw, 'eid') ?? this.safeString(raw, 'withdrawalId'),
      txid: this.safeString(raw, 'txHash'),
      timestamp: this.safeInteger(raw, 'timestampms'),
      type: this.safeStringLower(raw, 'type'),
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      address: this.safeString(raw, 'destination'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      comment: this.safeString(raw, 'message'),
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
      info: raw,
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /** The last of the addresses on the `network`, a parameter that is required. */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    // The record holds a list under its network, and `flat` turns that into one plain list.
    const addresses = Object.values(await this.fetchDepositAddressesByNetwork(code, params)).flat();
    // Cuts the list to its last entry, or leaves it empty when there is no address, and
    // `pickDepositAddress` gets the result.
    return this.pickDepositAddress(addresses.slice(-1), code);
  }

  /** Under the `network`, a parameter that is required, stands the list of all its addresses. */
  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.requiredNetwork('fetchDepositAddresses', params);
    // The unified code is turned into the exchange's name for the path, as "ERC20" into
    // "ethereum".
    const request = { network: this.networkCodeToId(network, currency.code) };
    const response = await this.privatePostV1AddressesNetwork({ ...request, ...query });
    // `parseDepositAddress` leaves the network undefined, so it is supplied here for each entry.
    const addresses = this.parseEach(response, (raw) => this.parseDepositAddress(raw, currency), { network });
    // Entries without an address are left out, so the list may be empty. The key is the unified
    // network code and not the exchange's name.
    return { [network]: addresses.filter(({ address }) => address) } as AddressLists;
  }

  /**
   * Gives the network code together with the other parameters. It throws before a request is made,
   * since the network is part of the path and nothing could stand in for it.
   */
  private requiredNetwork(methodName: string, params: Dict): [network: string, params: Dict] {
    const [network, query] = this.handleNetworkCodeAndParams(params);
    if (network) return [network, query];
    throw new ArgumentsRequired(`${this.id} ${methodName}() requires a network parameter`);
  }

  /** On the currency's own network. Where the exchange does not tell that, the parameter `network` is required. */
  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // `parseCurrency` gives a currency one network at most, so the first key is its own network.
    // The list is empty when the web page named none, and then the caller has to say.
    const [own] = Object.keys(currency.networks ?? {});
    const [network, query] = own
      ? [own, this.withoutNetwork('createDepositAddress', currency, params, 'sole')]
      : this.requiredNetwork('createDepositAddress', params);
    const request = { network: this.networkCodeToId(network, currency.code) };
    const response = await this.privatePostV1DepositNetworkNewAddress({ ...request, ...query });
    const created = this.parseDepositAddress(response, currency);
    // The address is checked before it is handed out, so that nobody is told to send funds to an
    // unusable one.
    this.checkAddress(created.address);
    return created;
  }

  /**
   * The raw record is not asked for currency or network: the first comes from the argument, and
   * the second is for the caller to fill in.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.safeText(raw, 'address')!,
      tag: this.safeText(raw, 'memo'),
      info: raw,
    };
  }
}
