/*
 * Cancels orders singly, in lists, for a whole market or after a delay, on spot, linear and
 * inverse markets. Each method settles the market type first, then whether the order is
 * conditional, and from both picks the endpoint and the form of the request. Answers differ by
 * market: a single cancel demands proof of success, while lists go through parseCancelOrders(),
 * which reports canceled and refused orders together. Linear conditional orders have no request
 * that clears them all, so they are read and passed back through cancelOrders().
 */
import { ArgumentsRequired, NotSupported, OrderNotFound } from '../../base/errors.ts';
import type { Dict, Market, Order, Str } from '../../base/records.ts';
import { checkCancelCounts, readCancelResults } from '../../protocols/htx/spot.ts';
import { sendCancels } from '../../protocols/records/manyCancels.ts';
import { idParameters } from './core.ts';
import { HtxOrders } from './orders.ts';

/**
 * Stop-loss and take-profit orders share one endpoint, so three conditions fall together as
 * 'tpsl'. The values must be keys of the endpoint tables below.
 */
const inverseCancelConditions = {
  stopLossTakeProfit: 'tpsl',
  stopLoss: 'tpsl',
  takeProfit: 'tpsl',
  trailing: 'track',
};

/**
 * First by kind of contract, then by condition; 'ordinary' stands for an order without one.
 */
const inverseCancelEndpoints = {
  swap: {
    ordinary: 'contractPrivatePostSwapApiV1SwapCancel',
    trigger: 'contractPrivatePostSwapApiV1SwapTriggerCancel',
    tpsl: 'contractPrivatePostSwapApiV1SwapTpslCancel',
    track: 'contractPrivatePostSwapApiV1SwapTrackCancel',
  },
  future: {
    ordinary: 'contractPrivatePostApiV1ContractCancel',
    trigger: 'contractPrivatePostApiV1ContractTriggerCancel',
    tpsl: 'contractPrivatePostApiV1ContractTpslCancel',
    track: 'contractPrivatePostApiV1ContractTrackCancel',
  },
} as const;

/**
 * Has the same keys as the table for single orders, which lets askToCancelInverse() work with
 * either.
 */
const inverseCancelAllEndpoints = {
  swap: {
    ordinary: 'contractPrivatePostSwapApiV1SwapCancelall',
    trigger: 'contractPrivatePostSwapApiV1SwapTriggerCancelall',
    tpsl: 'contractPrivatePostSwapApiV1SwapTpslCancelall',
    track: 'contractPrivatePostSwapApiV1SwapTrackCancelall',
  },
  future: {
    ordinary: 'contractPrivatePostApiV1ContractCancelall',
    trigger: 'contractPrivatePostApiV1ContractTriggerCancelall',
    tpsl: 'contractPrivatePostApiV1ContractTpslCancelall',
    track: 'contractPrivatePostApiV1ContractTrackCancelall',
  },
} as const;

/**
 * Taken from the swap branch; the future branch has the same four keys.
 */
type InverseCondition = keyof typeof inverseCancelEndpoints.swap;

/** States of an order that was no longer there to cancel: unknown, long closed, filled. */
const goneStates = ['0', '-1', '6'];

/** Cancellation of orders. */
export class HtxCancel extends HtxOrders {
  /**
   * Cancels one order and throws unless the answer proves that it worked. A client order id in
   * params takes the place of the id argument in the request, yet the result still carries the id
   * that was passed in.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('cancelOrder', market, params);
    const clientOrderId = this.safeStringN(afterType, idParameters.cancelOrder);
    const query = this.omit(afterType, idParameters.cancelOrder);
    if (type === 'spot') {
      // Only the cleaned params are of use here: spot picks no endpoint by condition, but the
      // condition must not be sent along.
      const [, rest] = this.handleConditionAndParams(true, query);
      const response = await this.askToCancelSpotOrder(id, clientOrderId, rest);
      // The check comes before the result is built, since the status 'canceled' below is set by
      // hand and not read from the answer.
      this.requireOrderProof(this.safeString(response, 'data'), 'cancelOrder');
      return { ...this.parseOrder(response, market), id, status: 'canceled' };
    }
    this.checkRequiredArgument('cancelOrder', market, 'symbol');
    if (!market.contract) throw new NotSupported(`${this.id} cancelOrder() does not support ${type} markets`);
    const response = await this.askToCancelContractOrder(id, clientOrderId, market, query);
    // Brings three forms together: the first entry of a list, the data record of a linear answer,
    // or the whole inverse answer. The empty record at the end keeps the reads below from failing.
    const raw = this.safeList(response, 'data')?.[0] ?? (market.linear ? response.data : response) ?? {};
    const refusal = this.refusalCodeOf(raw);
    // An answer can arrive normally and still refuse the cancel. A known reason throws its own
    // exception; if none matches, the call returns and the general refusal is thrown.
    if (refusal !== undefined) {
      const message = `${this.id} ${this.json(response)}`;
      this.throwMatchedException(message, this.reasonsOf(raw), null);
      throw this.refusalError(message);
    }
    const order = this.parseOrder(raw, market);
    // A linear answer proves success by naming the order. For inverse contracts raw is the whole
    // answer, and its list of successes has to name it.
    const proof = market.linear ? (order.id ?? order.clientOrderId) : this.safeString(raw.data, 'successes');
    this.requireOrderProof(proof, 'cancelOrder');
    return { ...order, id, status: 'canceled' };
  }

  /**
   * With an order id the id is part of the path; a client order id goes to a separate endpoint
   * whose answer needs a closer look.
   */
  private async askToCancelSpotOrder(id: string, clientOrderId: Str, query: Dict): Promise<Dict> {
    if (clientOrderId === undefined) {
      return this.spotPrivatePostV1OrderOrdersOrderIdSubmitcancel({ 'order-id': id, ...query });
    }
    const request = { 'client-order-id': clientOrderId, ...query };
    const response = await this.spotPrivatePostV1OrderOrdersSubmitCancelClientOrder(request);
    // Here the exchange answers "ok" with the state of the order, whatever that is.
    if (goneStates.includes(this.safeString(response, 'data', ''))) {
      throw new OrderNotFound(`${this.id} ${this.json(response)}`);
    }
    return response;
  }

  /**
   * Three ways lead out: linear conditional orders, other linear orders, and inverse orders with
   * or without a condition.
   */
  private askToCancelContractOrder(
    id: string,
    clientOrderId: Str,
    market: Market,
    params: Dict,
  ): Promise<Dict> {
    const { linear } = market;
    const [condition, query] = this.handleConditionAndParams(
      Boolean(linear),
      params,
      inverseCancelConditions,
    );
    if (linear && condition) return this.askToCancelConditions([id], clientOrderId, market, query);
    // Just one of the two ids is sent, the client's if there is one. The contract's own fields
    // come first, so params can override them.
    const request = {
      ...this.contractField(market),
      ...(clientOrderId === undefined ? { order_id: id } : { client_order_id: clientOrderId }),
      ...query,
    };
    if (linear) return this.contractPrivatePostV5TradeCancelOrder(request);
    return this.askToCancelInverse(inverseCancelEndpoints, market, condition, request);
  }

  /** The exchange takes one list of linear conditional orders, each with its contract. */
  private askToCancelConditions(
    ids: string[],
    clientOrderIds: Str | string[],
    market: Market,
    params: Dict,
  ): Promise<Dict> {
    // A single client id and a list are treated alike: 'a' becomes ['a'] and then [{
    // algo_client_order_id: 'a' }].
    const named =
      clientOrderIds === undefined
        ? ids.map((id) => ({ algo_id: id }))
        : [clientOrderIds].flat().map((id) => ({ algo_client_order_id: id }));
    // The body is a bare list with no place for shared fields, so contract and extra params are
    // repeated in each entry.
    return this.contractPrivatePostV5AlgoCancelOrders(
      named.map((name) => ({ contract_code: market.id, ...name, ...params })),
    );
  }

  /**
   * Looks up the endpoint method by name in the given table. The cast hides a wrong condition from
   * the compiler, so new conditions need a key in both tables.
   */
  private askToCancelInverse(
    endpoints: typeof inverseCancelEndpoints | typeof inverseCancelAllEndpoints,
    market: Market,
    condition: Str,
    request: Dict,
  ): Promise<Dict> {
    const ofMarket = endpoints[market.future ? 'future' : 'swap'];
    return this[ofMarket[(condition ?? 'ordinary') as InverseCondition]](request);
  }

  /**
   * Client order ids in params replace the ids argument altogether; the two are not mixed in one
   * request.
   */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('cancelOrders', market, params);
    const isSpot = type === 'spot';
    if (!isSpot && market === undefined) {
      throw new ArgumentsRequired(`${this.id} cancelOrders() requires a symbol argument`);
    }
    if (!isSpot && !market!.contract) {
      throw new NotSupported(`${this.id} cancelOrders() does not support ${type} markets`);
    }
    // Spot counts as linear here only to keep the inverse condition names out of play.
    const isLinear = isSpot || Boolean(market!.linear);
    const [condition, afterCondition] = this.handleConditionAndParams(
      isLinear,
      afterType,
      inverseCancelConditions,
    );
    const given: string | string[] | undefined = this.safeValueN(afterCondition, idParameters.cancelOrders);
    // A text such as 'a,b' is accepted as well as a list, and becomes ['a', 'b'] so that the code
    // below has one form to deal with.
    const clientOrderIds = typeof given === 'string' ? given.split(',') : given;
    const query = this.omit(afterCondition, idParameters.cancelOrders);
    if (isSpot) {
      const request = clientOrderIds ? { 'client-order-ids': clientOrderIds } : { 'order-ids': ids };
      const response = await this.spotPrivatePostV1OrderOrdersBatchcancel({ ...request, ...query });
      // The inner data record is passed on, since spot and inverse answers wrap their results one
      // level deeper than parseCancelOrders() expects.
      return this.parseCancelOrders(this.safeDict(response, 'data', {}));
    }
    if (isLinear && condition) {
      return this.parseCancelOrders(await this.askToCancelConditions(ids, clientOrderIds, market!, query));
    }
    const list = clientOrderIds ?? ids;
    // Linear contracts take the ids as a list, inverse ones as a single text, so ['1', '2'] is
    // sent there as '1,2'.
    const request = {
      ...this.contractField(market!),
      [clientOrderIds ? 'client_order_id' : 'order_id']: isLinear ? list : list.join(','),
      ...query,
    };
    if (isLinear)
      return this.parseCancelOrders(await this.contractPrivatePostV5TradeCancelBatchOrders(request));
    const response = await this.askToCancelInverse(inverseCancelEndpoints, market!, condition, request);
    return this.parseCancelOrders(this.safeDict(response, 'data', {}));
  }

  /**
   * A symbol is required for contracts but optional for spot, which is why the spot branch leaves
   * before that check.
   */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('cancelAllOrders', market, params);
    if (type === 'spot') return this.cancelAllSpotOrders(symbol, afterType);
    this.checkRequiredArgument('cancelAllOrders', market, 'symbol');
    if (!market.contract) {
      throw new NotSupported(`${this.id} cancelAllOrders() does not support ${type} markets`);
    }
    const [condition, query] = this.handleConditionAndParams(
      Boolean(market.linear),
      afterType,
      inverseCancelConditions,
    );
    // Passes the original params and not query: the condition was already taken out of query, and
    // the methods called next have to read it again.
    if (market.linear && condition) return this.cancelAllConditions(market.symbol, params);
    // The contract_code is set after contractField(), so the market's own id wins over a value
    // from there.
    const request = { ...this.contractField(market), contract_code: market.id, ...query };
    if (market.linear) {
      return this.parseCancelOrders(await this.contractPrivatePostV5TradeCancelAllOrders(request));
    }
    const response = await this.askToCancelInverse(inverseCancelAllEndpoints, market, condition, request);
    return this.parseCancelOrders(this.safeDict(response, 'data', {}));
  }

  override async cancelAllSpotOrders(symbol?: Str, params: Dict = {}) {
    // Runs before anything is loaded or sent, so a refused call has no effect.
    this.refuseCancelOfTriggers('cancelAllOrders', params);
    await this.loadMarkets();
    const [marginMode, query] = this.handleMarginModeAndParams('cancelAllOrders', params);
    // Asks params, not query, because the margin mode is already gone from query. It tells a mode
    // named in this call from one set in the options.
    const isOfCall = this.safeValue2(params, 'marginMode', 'defaultMarginMode') !== undefined;
    // Without a margin mode there is one round with no account id.
    const accountIds = marginMode
      ? await this.accountIdsToCancel(marginMode, symbol, query, isOfCall)
      : [undefined];
    const marketId = this.marketOrNull(symbol)?.id;
    // The calls start at once for all accounts, and the results are awaited together below.
    const cancels = accountIds.map((id) =>
      this.cancelOpenSpotOrders({ symbol: marketId, 'account-id': id, ...query }),
    );
    // Even "not found" may speak of the account, not of its orders.
    return (await sendCancels(cancels, () => false)).flat();
  }

  /**
   * Where the orders of a margin mode rest. On isolated margin, each market has an account of its own. Options may mean
   * contracts with their mode: if there is no account for it, the orders are plain ones.
   */
  private async accountIdsToCancel(
    marginMode: string,
    symbol: Str,
    params: Dict,
    isOfCall: boolean,
  ): Promise<Str[]> {
    const accounts = await this.loadAccounts();
    const ofMarkets = accounts.filter(({ type }) => type === 'margin').map(({ id }) => id);
    // A symbol or an account id narrows the cancel to one account, so the list of all isolated
    // accounts is not used then.
    const isNamed = Boolean(symbol ?? this.safeString2(params, 'accountId', 'account-id'));
    if (marginMode === 'isolated' && !isNamed && ofMarkets.length > 0) return ofMarkets;
    // The accounts are known, so this fails only if there is none.
    const found = this.fetchAccountIdByType('spot', marginMode, symbol, params);
    // A mode named in the call must have its account, and the error goes through. A mode from the
    // options is only a default, so a failed search gives undefined and the cancel goes on without
    // an account.
    return [await (isOfCall ? found : found.catch(() => undefined))];
  }

  /** The exchange cancels a hundred orders at a time and names the next one that is left. */
  private async cancelOpenSpotOrders(request: Dict): Promise<Order[]> {
    const results: Order[] = [];
    let hasMore = true;
    while (hasMore) {
      // The request is the same each round; progress comes from the orders that the round before
      // has removed.
      const { data } = await this.spotPrivatePostV1OrderOrdersBatchCancelOpenOrders(request);
      checkCancelCounts(this, data);
      results.push(this.safeOrder({ info: data }));
      // Both conditions are needed. A missing next-id reads as -1 and ends the loop. A next order
      // with a success count of 0 ends it too, as the same request would otherwise repeat without
      // getting anywhere.
      hasMore = this.safeInteger(data, 'next-id', -1) > 0 && this.safeInteger(data, 'success-count', 0) > 0;
    }
    return results;
  }

  /** There is no request for all linear conditional orders: reads them, then cancels them in small lists. */
  private async cancelAllConditions(symbol: string, params: Dict): Promise<Order[]> {
    const ids = (await this.fetchOpenOrders(symbol, undefined, undefined, params)).map(({ id }) => id);
    const canceled: Order[] = [];
    // splice() takes the ids off the list, which is what ends the loop: 23 ids go out as 10, 10
    // and 3. The lists are sent one after another.
    while (ids.length > 0) canceled.push(...(await this.cancelOrders(ids.splice(0, 10), symbol, params)));
    return canceled;
  }

  /** Covers the orders on spot alone. */
  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('cancelAllOrdersAfter', undefined, params);
    if (type !== 'spot') {
      throw new NotSupported(`${this.id} cancelAllOrdersAfter() does not support ${type} markets`);
    }
    // Milliseconds become whole seconds, rounded up so that a short delay does not turn into 0: 1
    // gives 1 and 1500 gives 2. Negative values count as 0.
    const timeout = Math.ceil(Math.max(timeoutMs, 0) / 1000);
    return this.v2PrivatePostAlgoOrdersCancelAllAfter({ timeout, ...query });
  }

  /** What was canceled, then what was not. */
  parseCancelOrders(response: Dict): Order[] {
    const listed: Dict[] = this.safeList(response, 'data', []);
    // Linear answers hold their entries in a list under 'data', and each is judged by its own
    // refusal code. A refused entry is 'failed' only if statusOfRefusal() gives a truthy value;
    // otherwise that value itself is the status. Results in the other form are added by
    // readCancelResults() from the same record.
    return [
      ...listed.map((raw) =>
        this.safeOrder({
          info: raw,
          id: this.safeString2(raw, 'order_id', 'algo_id'),
          clientOrderId: this.safeString2(raw, 'client_order_id', 'algo_client_order_id'),
          status: this.refusalCodeOf(raw) === undefined ? 'canceled' : this.statusOfRefusal(raw) && 'failed',
        }),
      ),
      ...readCancelResults(this, response),
    ];
  }
}
