/*
 * Trades and reads the account: balances, ledger, fills, orders and margin collateral.
 * `createOrderRequest` turns side, amount and price into a sold and a bought quantity, and
 * `parseOrder` turns such a pair back into side, amount and price. Each method that sends a
 * request loads the markets first, because currencies and pairs are looked up there in both
 * directions. Methods that place, cancel or close an order then insist on an order id in the
 * answer, since a successful status alone does not prove that the order was taken.
 */
import { ArgumentsRequired, BadRequest, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  Int,
  MarginLoan,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { CoinmetroMarketData } from './marketData.ts';
import { ledgerEntryTypes, ownTimesInForce, timesInForce } from './tables.ts';

/**
 * Coinmetro: spot and margin; `uid` is the device id and `token` the bearer token. An order names what it sells and
 * what it buys; its price is the ratio of the two quantities.
 */
export class coinmetro extends CoinmetroMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const response = this.recordOf(await this.privateGetUsersWallets(params));
    return this.parseBalance(this.safeRecords(response, 'list'));
  }

  /**
   * Only the reserved part and the total are handed over; the free part is left to `safeBalance`.
   */
  override parseBalance(wallets: Dict[]) {
    const balance = { info: wallets };
    for (const raw of wallets) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        used: this.safeString(raw, 'reserved'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Without `since` the start is dropped from the path when the request is signed.
    const response = await this.privateGetUsersWalletsHistorySince({ since: since ?? '', ...params });
    // The history is nested by wallet. Each item gets its wallet's currency as `currencyId`, which
    // `parseLedgerEntry` needs to find the currency and then leaves out of `info`.
    const items = this.safeRecords(this.recordOf(response), 'list').flatMap((wallet) =>
      this.safeRecords(wallet, 'balanceHistory').map((item) => ({ ...item, currencyId: wallet.currency })),
    );
    return this.parseLedger(items, currency, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency) {
    const [type, referenceId] = this.parseLedgerEntryDescription(this.safeString(raw, 'description', ''));
    // The side stands for the direction: 'buy' becomes 'in', the other side 'out', and a missing
    // side leaves the direction undefined.
    const [side, amount] = this.sideAndSize(this.safeString(raw, 'amount'));
    const entry = {
      timestamp: this.parse8601(this.safeString(raw, 'timestamp')),
      direction: side && (side === 'buy' ? 'in' : 'out'),
      type,
      referenceId,
      amount,
      fee: { cost: this.safeString(raw.JSONdata, 'fees'), currency: undefined },
      info: this.omit(raw, 'currencyId'),
    };
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeString(raw, 'currencyId'), currency));
  }

  /** Reads "Order 65a1 SeqNum 7" and "Deposit - 65a2". */
  parseLedgerEntryDescription(description: string): [type: Str, referenceId: Str] {
    // "Order 65a1 SeqNum 7" gives 'Order' and '65a1'. In "Deposit - 65a2" the second word is the
    // dash, so the reference is the third.
    const [first, second, third] = description.split(' ');
    // A description of one word, or an empty one, yields neither type nor reference.
    if (second === undefined) return [undefined, undefined];
    return [this.parseLedgerEntryType(first), second === '-' ? third : second];
  }

  parseLedgerEntryType(word: Str): Str {
    return this.translate(ledgerEntryTypes, word);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The start falls back to 0, not to an empty text, so this path keeps its last part.
    const response = await this.privateGetExchangeFillsSince({ since: since ?? 0, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  /**
   * A limit order takes a price or a `cost`. Only a margin order, with the parameter `margin` true, has attached exits;
   * they have a `triggerPrice` and nothing else.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Has to come before the request is built: `createOrderRequest` is synchronous and reads the
    // loaded market.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    return this.requireOrderId(this.parseOrder(await this.privatePostExchangeOrdersCreate(request)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The request is built in stages, each taking its own parameters out: margin mode, then
    // `userData`, then cost, time in force and trigger. What is left over is checked and sent
    // along with the order.
    const { baseId, quoteId } = this.market(symbol);
    const [marginMode, terms] = this.handleMarginModeAndParams('createOrder', params);
    // Margin is asked for with `margin: true`, which stays among the parameters; a named mode has
    // no place in the request.
    if (marginMode) throw new NotSupported(`${this.id} createOrder() does not support a marginMode`);
    const [userData, { cost, timeInForce, triggerPrice, stopPrice, ...rest }] = this.handleUserData(
      symbol,
      terms,
    );
    const query = this.refuseUnreadParameters('createOrder', rest);
    // Post-only is refused in any letter case, because `encodeOrderTimeInForce` would pass an
    // unlisted word on unchanged. An undefined value is tested as the text 'undefined' and does
    // not match.
    if (/^PO$/i.test(timeInForce)) this.refuseUnreadParameters('createOrder', { timeInForce });
    const [baseQty, quoteQty] = this.orderQuantities(symbol, type, side, amount, price, cost ?? undefined);
    // For 2 units at a price of 100, a sale sells 2 of the base and buys 200 of the quote; a
    // purchase sells 200 of the quote and buys 2 of the base. `query` is spread last, so a
    // caller's raw field replaces a computed one.
    return {
      orderType: type,
      ...(side === 'sell'
        ? { sellingCurrency: baseId, buyingCurrency: quoteId, sellingQty: baseQty, buyingQty: quoteQty }
        : { sellingCurrency: quoteId, buyingCurrency: baseId, sellingQty: quoteQty, buyingQty: baseQty }),
      timeInForce: this.encodeOrderTimeInForce(timeInForce),
      stopPrice: this.priceToPrecision(symbol, triggerPrice ?? stopPrice),
      // A limit sale ends when its amount is sold, not when its worth is earned.
      fillStyle: type === 'limit' && side === 'sell' ? 'sell' : undefined,
      userData,
      ...query,
    };
  }

  /** A limit order names both quantities, a market order only one. */
  private orderQuantities(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price: Num,
    cost: Num,
  ): [base: Str, quote: Str] {
    // Runs before the branches, so a cost that rounds to 0 is refused whatever the order type.
    const givenCost = this.quoteQuantity(symbol, cost);
    // With a cost, a market order ignores `amount` and does not even require it: a cost of 50
    // sends 50 of the quote and no base quantity.
    if (type === 'market' && givenCost) return [undefined, givenCost];
    this.checkRequiredArgument('createOrder', amount, 'amount');
    const quantity = this.amountToPrecision(symbol, amount);
    if (type !== 'limit') {
      this.refuseUnsentPrice('createOrder', type, price);
      return [quantity, givenCost];
    }
    // Price and cost would both fix the quote quantity, so a cost beside a price is refused.
    // Without a price, the cost itself becomes that quantity.
    if (this.valueIsDefined(price)) {
      this.refuseUnreadParameters('createOrder', { cost });
      return [quantity, this.quoteQuantityAt(symbol, side, quantity, this.numberToString(price))];
    }
    if (givenCost) return [quantity, givenCost];
    throw new ArgumentsRequired(
      `${this.id} createOrder() requires a price or params.cost argument for a ${type} order`,
    );
  }

  /** A sale is rounded up: the two quantities make the price, and it must not fall below the one asked for. */
  private quoteQuantityAt(symbol: string, side: OrderSide, quantity: Str, price: Str): Str {
    // Selling 0.333 at 10.01 is worth 3.33333. Cut to steps of 0.01 that is 3.33, a price of 10.00
    // and so too low; one step more, 3.34, gives about 10.03. A purchase keeps 3.33, which stays
    // under its limit.
    const worth = Precise.stringMul(quantity, price);
    const cut = this.quoteQuantity(symbol, worth);
    if (side !== 'sell' || Precise.stringEq(cut, worth)) return cut;
    // Adds one step of the price precision, so this relies on `costToPrecision` cutting to that
    // same step.
    return Precise.stringAdd(cut, this.numberToString(this.market(symbol).precision.price));
  }

  private quoteQuantity(symbol: string, cost: Num | Str): Str {
    const quantity = this.costToPrecision(symbol, cost);
    // A missing cost passes through as undefined. A cost of 0.004 in steps of 0.01 would become 0
    // and throws instead.
    if (quantity === undefined || Number(quantity) !== 0) return quantity;
    throw new InvalidOrder(`${this.id} the cost of this order on ${symbol} would be rounded to 0`);
  }

  /** The client's id and the attached exits travel in `userData`, beside what the caller has put there. */
  private handleUserData(symbol: string, params: Dict): [userData: Dict | undefined, params: Dict] {
    const { userData, clientOrderId, comment, stopLoss, takeProfit, ...rest } = params;
    if (userData && !this.isDictionary(userData)) {
      throw new BadRequest(`${this.id} createOrder() requires userData to be a dictionary`);
    }
    // `clientOrderId` wins over `comment`. Undefined values are filtered out, because in the
    // spread below they would wipe out what the caller's own `userData` holds under the same name.
    const added = Object.entries({
      comment: clientOrderId ?? comment,
      stopLoss: this.exitPrice(symbol, 'stopLoss', stopLoss),
      takeProfit: this.exitPrice(symbol, 'takeProfit', takeProfit),
    }).filter(([, value]) => this.valueIsDefined(value));
    const joined: Dict = { ...userData, ...Object.fromEntries(added) };
    // The exits are read from the joined data, so those written straight into `userData` are held
    // to the same margin rule.
    const exits = { stopLoss: joined.stopLoss, takeProfit: joined.takeProfit };
    if (params.margin !== true) this.refuseUnreadParameters('createOrder', exits);
    // Empty data becomes undefined, so that no empty dictionary goes out with the order.
    return [this.isEmpty(joined) ? undefined : joined, rest];
  }

  private exitPrice(symbol: string, name: string, exit?: Dict): Str {
    if (!exit) return undefined;
    // Refuses instead of dropping the value: an exit sent without its limit price or amount would
    // act differently from what was asked.
    const unsent = ['price', 'amount'].find((key) => this.valueIsDefined(exit[key]));
    if (unsent) throw new NotSupported(`${this.id} createOrder() cannot send the ${unsent} of a ${name}`);
    const triggerPrice = this.safeText(exit, 'triggerPrice');
    this.checkRequiredArgument('createOrder', triggerPrice, `${name}.triggerPrice`);
    return this.priceToPrecision(symbol, triggerPrice);
  }

  encodeOrderTimeInForce(timeInForce: Str): Str | number {
    // A missing value is looked up as 'UNDEFINED', finds nothing and comes back undefined. An
    // unlisted value, such as a code in the exchange's own form, is returned as given.
    return this.safeInteger(ownTimesInForce, String(timeInForce).toUpperCase()) ?? timeInForce;
  }

  /** With the parameter `margin` true, or a `marginMode`, it closes the margin order. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // `margin` is taken out here because it only picks the endpoint and is not sent.
    const [marginMode, { margin, ...query }] = this.handleMarginModeAndParams('cancelOrder', params);
    const request = { orderID: id, ...query };
    const response =
      margin === true || marginMode
        ? await this.privatePostExchangeOrdersCloseOrderID(request)
        : await this.privatePutExchangeOrdersCancelOrderID(request);
    return this.requireOrderId(this.parseOrder(response), 'cancelOrder');
  }

  /** The parameter `orderId` names the margin order; symbol and side are not read. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const { orderId, ...query } = params;
    // A symbol cannot stand in for the id, as the endpoint closes one order; `cancelOrder` uses
    // the same one for margin orders.
    if (!orderId) throw new ArgumentsRequired(`${this.id} closePosition() requires a orderId parameter`);
    const response = await this.privatePostExchangeOrdersCloseOrderID({ orderID: orderId, ...query });
    return this.requireOrderId(this.parseOrder(response), 'closePosition');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetExchangeOrdersStatusOrderID({ orderID: id, ...params });
    return this.parseFoundOrder(this.recordOf(response));
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Symbol, start and limit are not sent; they are applied to the answer by `parseOrders`.
    const response = await this.privateGetExchangeOrdersActive(params);
    return this.parseOrders(response, market, since, limit, { status: 'open' });
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetExchangeOrdersHistorySince({ since: since ?? 0, ...params });
    return this.parseOrders(response, market, since, limit);
  }

  override parseOrder(raw: Dict, market?: Market) {
    const [own, side] = this.marketAndSide(raw, market);
    // Take a sale of 2 for 200, half done: the sold leg is 2 ordered and 1 done, the bought leg
    // 200 and 100. As base and quote these give amount 2, filled 1, cost 100 and price 200 / 2 =
    // 100.
    const bought = this.parseLeg(raw, 'buyingQty', 'boughtQty');
    const sold = this.parseLeg(raw, 'sellingQty', 'soldQty');
    const [base, quote] = side === 'sell' ? [sold, bought] : [bought, sold];
    const created = this.safeInteger(raw, 'creationTime');
    const isCanceled = this.safeBool(raw, 'canceled');
    // An order that was refused never got a time of creation.
    const endedAs = created === undefined ? 'rejected' : 'canceled';
    const fee = this.safeString(raw, 'fees');
    // The margin flag is compared as text, so both `true` and 'true' count.
    const isMargin = raw.orderPlatform === 'margin' || String(raw.margin) === 'true';
    // The fee is counted in the base for a spot purchase, otherwise in the quote.
    const feeCurrency = side === 'buy' && !isMargin ? own?.base : own?.quote;
    // For the status, the canceled flag comes first, then a status in the record, then the
    // progress of the quantities. Price, filled, cost and fee need a known side and stay undefined
    // without one.
    const order = {
      id: this.safeString(raw, 'orderID'),
      clientOrderId: this.safeString(raw.userData, 'comment'),
      timestamp: created ?? (isCanceled ? this.safeInteger(raw, 'completionTime') : undefined),
      lastTradeTimestamp: this.safeInteger(raw, 'lastFillTime'),
      status: isCanceled ? endedAs : (this.safeString(raw, 'status') ?? this.statusByProgress(raw)),
      symbol: own?.symbol,
      type: this.safeString(raw, 'orderType'),
      timeInForce: this.parseOrderTimeInForce(this.safeString(raw, 'timeInForce')),
      side,
      price: side && Precise.stringDiv(quote.ordered, base.ordered),
      triggerPrice: this.safeString(raw, 'stopPrice'),
      takeProfitPrice: this.safeString(raw.userData, 'takeProfit'),
      stopLossPrice: this.safeString(raw.userData, 'stopLoss'),
      amount: base.ordered,
      filled: side && base.done,
      cost: side && quote.done,
      fee: side && fee && { currency: feeCurrency, cost: fee, rate: undefined },
      trades: this.safeRecords(raw, 'fills'),
      info: isCanceled ? raw : this.omit(raw, 'status'),
    };
    return this.safeOrder(order, own);
  }

  private statusByProgress(raw: Dict): Str {
    // Without a completion time the order is open if it has a creation time; with neither, nothing
    // is claimed about it.
    if (!raw.completionTime) return raw.creationTime ? 'open' : undefined;
    const hasReached = (doneKey: string, orderedKey: string) =>
      Precise.stringGe(this.safeText(raw, doneKey), this.safeText(raw, orderedKey));
    // One full leg is enough. A purchase of 2 for at most 200 that got its 2 for 198 never reaches
    // 200 sold, yet it is filled. A completed order with neither leg full counts as canceled.
    const isFilled = hasReached('boughtQty', 'buyingQty') || hasReached('soldQty', 'sellingQty');
    return isFilled ? 'closed' : 'canceled';
  }

  /** An order of an unknown pair has neither: it must not pass for one of the given market. */
  private marketAndSide(raw: Dict, market?: Market): [market: Market | undefined, side?: OrderSide] {
    const buying = this.safeString(raw, 'buyingCurrency', '');
    const selling = this.safeString(raw, 'sellingCurrency', '');
    const loaded = (id: string): Market | undefined => this.safeList(this.markets_by_id, id)?.[0];
    // The id of a market is base then quote, so the order of the two currencies reveals the side:
    // buying BTC with EUR matches BTCEUR as a purchase, and the reverse is tried next for a sale.
    const ofPurchase = loaded(buying + selling);
    if (ofPurchase) return [ofPurchase, 'buy'];
    const ofSale = loaded(selling + buying);
    if (ofSale) return [ofSale, 'sell'];
    // The given market is used only when the record names no currency at all, and the side then
    // stays unknown.
    return [buying || selling ? undefined : market];
  }

  /** A market order names one quantity; the other is what has come of it. */
  private parseLeg(raw: Dict, orderedKey: string, doneKey: string) {
    const done = this.safeText(raw, doneKey);
    const ordered =
      this.safeText(raw, orderedKey) ?? (raw.orderType === 'market' ? this.omitZero(done) : undefined);
    return { ordered, done };
  }

  parseOrderTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }

  /** Allocates the amount as collateral. */
  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The currency id is itself the field name, with the rounded amount as its value.
    const request = { [currency.id]: this.currencyToPrecision(currency.code, amount) };
    const response = await this.privatePutUsersMarginCollateral({ ...request, ...params });
    // There is no id: a refusal is told by the HTTP status alone.
    this.requireProof('borrowCrossMargin', response === 'OK' || !this.isEmpty(this.recordOf(response)));
    // The parsed loan has no amount, so the caller's own figure is put in, before rounding.
    return { ...this.parseMarginLoan(this.recordOf(response.result), currency), amount };
  }

  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    return {
      id: undefined,
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      amount: undefined,
      symbol: undefined,
      timestamp: undefined,
      datetime: undefined,
      info: raw,
    };
  }
}
