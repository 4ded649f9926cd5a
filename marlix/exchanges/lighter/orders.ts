/*
 * Sends new and changed orders to the exchange and translates its order records into the library's
 * form. Both createOrder and editOrder check their input, resolve the key and account, load a
 * signer, take a nonce, then sign, send and check for acceptance before they parse the reply. The
 * integrator's fee links the steps: its approval runs while the signer is loaded and may switch
 * the option builderFee off, so its fields are stripped again just before signing. parseOrder
 * reads both listed orders and the record that createOrder has just sent, which is why it copes
 * with words and with codes.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Bool, Dict, Int, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { LighterOrderRequests } from './orderRequests.ts';
import type { KeyIndices } from './session.ts';
import { orderStatuses, orderTypeNames, orderTypes, timeInForceNames, timesInForce } from './tables.ts';

/**
 * The keys that integratorFields() returns; a field added there must be added here, or it stays in
 * the request after the fee is switched off.
 */
const integratorNames = ['integrator_account_index', 'integrator_taker_fee', 'integrator_maker_fee'];

/** Places and changes orders, and reads what the exchange tells of them. */
export class LighterOrders extends LighterOrderRequests {
  /** The result has no `id`, which the exchange gives later: go on with its `clientOrderId`. */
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
    // The indices are resolved here and put back into the parameters below, because
    // createOrderRequest is synchronous and cannot wait for a lookup of the account.
    const [indices, terms] = await this.indicesOf('createOrder', params);
    // Taken out even for a single order, which makes no use of it, so that it does not count as an
    // unread parameter.
    const [groupingType, query] = this.handleOptionAndParams(terms, 'createOrder', 'groupingType', 3);
    const [first, ...exits] = this.createOrderRequest(symbol, type, side, amount, price, {
      ...query,
      ...indices,
    });
    // The signer comes before the nonce: loading it may register a key or approve the fee, and
    // those transactions take nonces of their own.
    const signer = await this.loadTradingSigner(indices, query);
    const nonce = first.nonce ?? (await this.fetchNonce(indices.account_index, indices.api_key_index, query));
    const order = this.withoutStoppedFee({ ...first, nonce });
    // A group carries the main order twice: its fields at the top level, and again as the first
    // entry of orders, ahead of the exits.
    const response = await this.sendTransaction(
      exits.length === 0
        ? this.lighterSignCreateOrder(signer, order)
        : this.lighterSignCreateGroupedOrders(signer, {
            ...order,
            grouping_type: groupingType,
            orders: [order, ...exits],
          }),
    );
    // This has to come before the result is built: the sent record is merged into the reply, so
    // even a refused order would look like a complete one.
    this.requireOrderProof(this.isAccepted(response), 'createOrder');
    // Undoes the scaling of the trigger, the one scaled field that parseOrder reads: with 2 price
    // decimals, 9550 becomes 95.5 again. The integers in base_amount and avg_execution_price have
    // names that parseOrder does not look at, so they cannot show up as amount or price.
    const scale = this.pow('10', this.decimalsOf(market, 'price_decimals'));
    const triggerPrice = Precise.stringDiv(this.safeString(order, 'trigger_price'), scale);
    return this.parseOrder({ ...response, ...order, trigger_price: triggerPrice }, market);
  }

  /** Type and side stay as they are. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    // The arguments are checked ahead of the first await, so a call without an amount fails before
    // anything is requested.
    const index = this.orderIdAsNumber('editOrder', id);
    if (amount === undefined)
      throw new ArgumentsRequired(`${this.id} editOrder() requires an amount argument`);
    this.checkRequiredArgument('editOrder', price, 'price');
    this.refuseSeveralTriggers('editOrder', params);
    await this.loadMarkets();
    const market = this.market(symbol);
    const [triggerPrice, stopLossPrice, takeProfitPrice, rest] = this.handleTriggerPricesAndParams(
      symbol,
      params,
    );
    const terms = this.refuseUnreadParameters('editOrder', rest);
    // Without any of the three, scaledTerms gives the trigger 0; the order's present trigger is
    // not looked up.
    const waitsFor = triggerPrice ?? stopLossPrice ?? takeProfitPrice;
    const { size, limit, trigger } = this.scaledTerms(market, amount, price, waitsFor);
    // The type and side are not part of the request; they serve this check of the price alone.
    if (type === 'market') {
      this.checkWorstPrice('editOrder', side, this.priceToPrecision(symbol, price), waitsFor);
    }
    const [indices, query] = await this.indicesOf('editOrder', terms);
    const signer = await this.loadTradingSigner(indices, query);
    // The fee fields are stripped from the finished record, after the wait for the nonce, since
    // the option may change during that wait. The nonce stands last so that the whole number from
    // fetchNonce replaces a raw one in query.
    const request = this.withoutStoppedFee({
      market_index: this.wholeNumber(market.id),
      index,
      base_amount: size,
      price: limit,
      trigger_price: trigger,
      ...indices,
      ...this.integratorFields(),
      ...query,
      nonce: await this.fetchNonce(indices.account_index, indices.api_key_index, query),
    });
    const response = await this.sendTransaction(this.lighterSignModifyOrder(signer, request));
    this.requireOrderProof(this.isAccepted(response), 'editOrder');
    // Unlike in createOrder, the request is not merged in: the result tells what the reply holds,
    // and its id is not filled from the argument.
    return this.parseOrder(response, market);
  }

  /** An order waits until the integrator's fee is approved or given up. Only the wallet's key can approve it. */
  private async loadTradingSigner(indices: KeyIndices, params: Dict) {
    const signer = await this.requireSigner(indices, params);
    if (this.privateKey) await this.handleBuilderFeeApproval(indices.account_index, indices.api_key_index);
    return signer;
  }

  /** The approval may have failed since the record was built. */
  private withoutStoppedFee(request: Dict): Dict {
    return this.options.builderFee === false ? this.omit(request, integratorNames) : request;
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(name: Str): Str {
    return this.translate(orderTypes, name);
  }

  /**
   * The reverse of the indexOf() in createOrderRequest, so the order of the table's entries is
   * part of the protocol. A code beyond the table gives undefined.
   */
  parseOrderTypeInteger(code: Int): Str {
    return code === undefined ? undefined : orderTypeNames[code];
  }

  parseOrderTimeInForce(name: Str): Str {
    return name === 'Unknown' ? undefined : this.translate(timesInForce, name);
  }

  parseOrderTimeInForceInteger(code: Int): Str {
    return code === undefined ? undefined : timeInForceNames[code];
  }

  /** Lists of orders have words and booleans where a transaction has codes. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'market_index'), market);
    const isAsk = this.flagOf(raw, 'is_ask');
    const typeName =
      this.safeText(raw, 'type') ?? this.parseOrderTypeInteger(this.safeInteger(raw, 'order_type'));
    // The same key holds a code or a word. Code 0 is a valid position in the table, hence the
    // comparison with undefined.
    const timeCode = this.safeInteger(raw, 'time_in_force');
    const timeName =
      timeCode === undefined
        ? this.safeText(raw, 'time_in_force')
        : this.parseOrderTimeInForceInteger(timeCode);
    // Zero stands for no trigger, as scaledTerms sends it.
    const triggerPrice = this.safeNumberOmitZero(raw, 'trigger_price');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'order_id'),
        clientOrderId: this.omitZero(this.safeString2(raw, 'client_order_id', 'client_order_index')),
        timestamp: this.safeTimestamp(raw, 'timestamp'),
        lastUpdateTimestamp: this.safeTimestamp(raw, 'updated_at'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: this.parseOrderType(typeName),
        side: isAsk === undefined ? undefined : isAsk ? 'sell' : 'buy',
        timeInForce: this.parseOrderTimeInForce(timeName),
        postOnly: timeName === 'post-only',
        reduceOnly: this.flagOf(raw, 'reduce_only'),
        price: this.safeString(raw, 'price'),
        triggerPrice,
        stopLossPrice: typeName?.includes('stop-loss') ? triggerPrice : undefined,
        takeProfitPrice: typeName?.includes('take-profit') ? triggerPrice : undefined,
        amount: this.safeString(raw, 'initial_base_amount'),
        filled: this.safeString(raw, 'filled_base_amount'),
        remaining: this.safeString(raw, 'remaining_base_amount'),
        cost: this.safeString(raw, 'filled_quote_amount'),
        info: raw,
      },
      own,
    );
  }

  /**
   * A missing flag must stay apart from a false one: parseOrder leaves the side undefined then,
   * where a plain false would make it "buy".
   */
  private flagOf(raw: Dict, key: string): Bool {
    const code = this.safeInteger(raw, key);
    return code === undefined ? this.safeBool(raw, key) : code === 1;
  }
}
