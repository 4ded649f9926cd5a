/*
 * Cancels orders through signed actions and looks them up through public info requests. Cancels
 * first await `prepareTrading`, then name the market by its asset number, which is why they need a
 * symbol. Queries go by the user's address instead; the lists share `listOrders`, and closed,
 * canceled and rejected orders are picked from what `fetchOrders` returns.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { harmlessParams } from '../../base/exchange/transport/retries.ts';
import type { CancellationRequest, Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { HyperliquidOrders } from './orders.ts';

/** "0x" and 32 hexadecimal digits. */
const CLIENT_ID_LENGTH = 34;

/** Cancels orders and asks for them. */
export class HyperliquidOrderQueries extends HyperliquidOrders {
  /** The parameter `twap: true` means a TWAP order. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const { twap, ...query } = params;
    // A TWAP order has its own action with its own number, so it leaves before the ordinary path,
    // and the flag itself is not passed on.
    if (twap) return this.cancelTwapOrder(id, symbol, query);
    this.checkRequiredArgument('cancelOrders', symbol, 'symbol');
    await this.prepareTrading();
    return this.sendOne('cancelOrder', this.cancelOrdersRequest([id], symbol, query));
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    // The cancel action holds an asset number, and that can only be found from the symbol. One
    // symbol therefore covers all the ids.
    this.checkRequiredArgument('cancelOrders', symbol, 'symbol');
    await this.prepareTrading();
    return this.sendBatch('cancelOrders', this.cancelOrdersRequest(ids, symbol, params));
  }

  async cancelTwapOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const market = await this.requiredMarket('cancelTwapOrder', symbol);
    const action = {
      type: 'twapCancel',
      a: this.assetOf(market),
      t: this.orderIdAsNumber('cancelTwapOrder', id),
    };
    const word = await this.sendTwapAction('cancelTwapOrder', action, params);
    // The order is built from the word in the answer, and its status must pass the proof check
    // before the caller gets it.
    const order = this.parseCancellation(word, market, id);
    this.requireOrderProof(order.status, 'cancelTwapOrder');
    return order;
  }

  override async cancelOrdersForSymbols(orders: CancellationRequest[], params: Dict = {}) {
    await this.prepareTrading();
    // One client id makes the whole batch a cancel by client id, because an action has a single
    // type for all its entries. In such a batch an entry with an order id is refused, so ids 5 and
    // "0x…" together throw before anything is signed.
    const isByClientId = orders.some(({ clientOrderId }) => clientOrderId);
    const cancels = orders.map(({ id, symbol, clientOrderId }) => {
      if (!symbol) {
        throw new ArgumentsRequired(
          `${this.id} cancelOrdersForSymbols() requires a symbol argument in each order`,
        );
      }
      const asset = this.assetOf(this.market(symbol));
      if (!isByClientId) return { a: asset, o: this.orderIdAsNumber('cancelOrdersForSymbols', id) };
      if (id === undefined) return { asset, cloid: clientOrderId };
      throw new BadRequest(
        `${this.id} cancelOrdersForSymbols() all orders must have either id or clientOrderId`,
      );
    });
    const action = { type: isByClientId ? 'cancelByCloid' : 'cancel', cancels };
    const terms = this.termsOfAction('cancelOrdersForSymbols', params);
    const request = { ...this.l1Request(action, terms), ...harmlessParams() };
    return this.sendBatch('cancelOrdersForSymbols', request);
  }

  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    // Written as a negation so that NaN is refused as well as negative numbers.
    if (!(timeoutMs >= 0)) {
      throw new BadRequest(`${this.id} cancelAllOrdersAfter() requires a timeout of 0 or more`);
    }
    await this.prepareTrading();
    // The nonce is taken here, not left to the signing, because the deadline is counted from it:
    // nonce 1700000000000 with a timeout of 30000 gives 1700000030000.
    const nonce = this.nextNonce();
    // Without a time the action ends the countdown.
    const time = timeoutMs > 0 ? nonce + this.parseToInt(timeoutMs) : undefined;
    const action = { type: 'scheduleCancel', time };
    const terms = this.termsOfAction('cancelAllOrdersAfter', params);
    const response = await this.privatePostExchange(this.l1Request(action, { nonce, ...terms }));
    this.requireOrderProof(this.isConfirmed(response), 'cancelAllOrdersAfter');
    return response;
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const [user, rest] = this.handlePublicAddress('fetchOrder', params);
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [clientOrderId, query] = this.handleParamString(rest, 'clientOrderId');
    // A client id in the parameters goes before `id`. An `id` of 34 characters or more is taken
    // for a client id and stays text; a shorter one has to be an order number.
    const oid =
      clientOrderId || (id?.length >= CLIENT_ID_LENGTH ? id : this.orderIdAsNumber('fetchOrder', id));
    const response = await this.publicPostInfo({ type: 'orderStatus', user, oid, ...query });
    return this.parseFoundOrder(response.order, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [type, query] = this.handleOptionAndParams(
      params,
      'fetchOpenOrders',
      'method',
      'frontendOpenOrders',
    );
    const [entries, market] = await this.listOrders('fetchOpenOrders', type, symbol, query);
    // The status goes in under a key of its own, so the fields of the exchange stay as they came.
    const marked = entries.map((raw) => ({ ...raw, marlixStatus: 'open' }));
    return this.parseOrders(marked, market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [entries, market] = await this.listOrders('fetchOrders', 'historicalOrders', symbol, params);
    // The history has an entry for each status that an order has had.
    const timeOf = (raw: Dict) => this.safeInteger(raw, 'statusTimestamp', -1);
    // Keeps the newest entry of each order. If order 7 has entries at 100 and 200, the one at 200
    // stays, whatever their order in the answer; at equal times the first stays, and one without a
    // time counts as -1 and gives way to a dated one.
    const latest = new Map<string, Dict>();
    for (const raw of entries) {
      const id = this.safeText(raw.order, 'oid') ?? this.safeText(raw, 'oid');
      if (id === undefined) continue;
      const kept = latest.get(id);
      if (kept === undefined || timeOf(raw) > timeOf(kept)) latest.set(id, raw);
    }
    return this.parseOrders([...latest.values()], market, since, limit);
  }

  private async listOrders(
    methodName: string,
    type: string,
    symbol: Str,
    params: Dict,
  ): Promise<[Dict[], Market | undefined]> {
    const [user, query] = this.handlePublicAddress(methodName, params);
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The DEX comes from the market's coin, so without a symbol, or for a coin of the main DEX,
    // none is named. The caller's own parameters come last and can set it.
    const response = await this.publicPostInfo({
      type,
      user,
      dex: this.getDexFromHip3Symbol(market),
      ...query,
    });
    return [this.recordsOf(response), market];
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersOf(['closed'], symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersOf(['canceled'], symbol, since, limit, params);
  }

  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersOf(['canceled', 'closed', 'rejected'], symbol, since, limit, params);
  }

  private async fetchOrdersOf(statuses: string[], symbol: Str, since: Int, limit: Int, params: Dict) {
    // `since` and `limit` are held back here and applied after the choice by status. Passed on, a
    // limit of 10 could be used up by orders of other statuses and leave too few or none.
    const orders = await this.fetchOrders(symbol, undefined, undefined, params);
    return this.filterBySinceLimit(this.filterByArray(orders, 'status', statuses, false), since, limit);
  }
}
