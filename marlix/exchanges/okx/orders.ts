/*
 * Sends new orders, batches and edits to the exchange and turns its answers into unified orders.
 * The three paths run alike: load the markets, build the request with an inherited builder, post
 * it, and hand the answer to parseOrder. Markets must be loaded first, because both the request
 * and the answer are resolved through them. Algo types have endpoints of their own, so a single
 * order or an edit is routed by type, while a batch refuses them. Results pass through
 * requireOrderId or requireOrderIds before the caller gets them.
 */
import { ExchangeError, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { withoutMarks } from '../../base/support/index.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import { OkxOrderRequests } from './orderRequests.ts';

/**
 * The method is looked up on the instance by a name that comes from the options, so createOrder
 * accepts no name outside this list.
 */
const creationMethods = ['privatePostTradeBatchOrders', 'privatePostTradeOrder', 'privatePostTradeOrderAlgo'];

/**
 * A partly filled order still counts as open, while a partly failed one counts as canceled. The
 * state "effective" reads as closed here, but parseOrder gives it a last step of its own.
 */
const orderStates = {
  canceled: 'canceled',
  mmp_canceled: 'canceled',
  order_failed: 'canceled',
  partially_failed: 'canceled',
  live: 'open',
  pause: 'open',
  partially_filled: 'open',
  partially_effective: 'open',
  filled: 'closed',
  effective: 'closed',
};

/** Order types of the exchange that are limit orders on a condition. */
const limitTypes = {
  post_only: { type: 'limit', postOnly: true },
  fok: { type: 'limit', timeInForce: 'FOK' },
  ioc: { type: 'limit', timeInForce: 'IOC' },
};

/** Places and changes orders, and reads what the exchange tells of them. */
export class OkxOrders extends OkxOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const usualMethod = this.safeString(this.options, 'createOrder', 'privatePostTradeBatchOrders');
    // An algo type in either the built request or the caller's argument is enough, and it
    // overrides the method set in the options.
    const isAlgo = this.isAlgoType(request.ordType) || this.isAlgoType(type);
    const method = isAlgo ? 'privatePostTradeOrderAlgo' : usualMethod;
    // This runs before anything is posted, so a misspelled option places no order.
    if (!creationMethods.includes(method)) {
      throw new ExchangeError(
        `${this.id} createOrder() this.options["createOrder"] must be either ${creationMethods.join(' or ')}`,
      );
    }
    // The batch endpoint takes a list, so a single order travels as a list of one. The other two
    // take the bare request.
    const isBatch = method === 'privatePostTradeBatchOrders';
    const response = await (this as Dict)[method](isBatch ? [request] : request);
    const order = this.parseOrder(this.firstOf(response), this.market(symbol));
    // The caller's type and side are spread last and replace whatever was parsed from the answer.
    return { ...this.requireOrderId(order), type, side };
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const shared = givenParameters(params);
    // Shared parameters are spread after an order's own and win: an own tdMode of "cross" with a
    // shared "isolated" is sent as "isolated".
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, { ...own, ...shared }),
    );
    // One algo order stops the whole batch before it is posted, so none of the others is placed
    // either. The message names the first such type.
    const waiting = requests.find(({ ordType }) => this.isAlgoType(ordType));
    if (waiting) {
      throw new NotSupported(`${this.id} createOrders() does not support ${waiting.ordType} orders`);
    }
    return this.requireOrderIds(
      this.parseResults(await this.privatePostTradeBatchOrders(requests), requests),
    );
  }

  /** Parses the answers to a batch, each with the market of the request that it belongs to. */
  protected parseResults(response: Dict, requests: Dict[], params: Dict = {}): Order[] {
    const idKeys = ['ordId', 'algoId', 'clOrdId', 'algoClOrdId'];
    return this.dataOf(response).map((raw, index) => {
      // Missing identifiers are skipped, or two absent values would count as a match. With a
      // clOrdId of "b" in the second request and in the first answer, that answer gets the second
      // request's market.
      const isMeant = (request: Dict) => idKeys.some((key) => request[key] && request[key] === raw[key]);
      // Without a shared identifier, the position in the list decides. If there is no request at
      // that position either, parseOrder works without a market.
      const request = requests.find(isMeant) ?? requests[index];
      return { ...this.parseOrder(raw, request && this.market(request.instId)), ...withoutMarks(params) };
    });
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
  }

  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const isUnitOpen = this.isUnitOpen(this.market(symbol), type, side, amount, params);
    // The extra lookup of the waiting order is made just where the unit is open, and it must
    // finish before the request is built, since the builder reads tdMode from these terms.
    const terms = isUnitOpen ? await this.withTradeMode(id, symbol, params) : params;
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, terms);
    // The endpoint follows the type that the caller names, not the type of the order found under
    // the id.
    const response = this.isAlgoType(type)
      ? await this.privatePostTradeAmendAlgos(request)
      : await this.privatePostTradeAmendOrder(request);
    const order = this.parseOrder(this.firstOf(response), this.market(symbol));
    return { ...this.requireOrderId(order, 'editOrder'), type, side };
  }

  /** The parameters of an edit, with the mode that the waiting order has. */
  private async withTradeMode(id: string, symbol: string, params: Dict): Promise<Dict> {
    const { clOrdId, clientOrderId, algoId, algoClOrdId } = params;
    // The lookup gets the same names that the edit was given, so that an order known by a client
    // or algo id can be found by it.
    const names = givenParameters({ clOrdId, clientOrderId, algoId, algoClOrdId });
    const { info } = await this.fetchOrder(id, symbol, { ...names, trigger: true });
    // In accounts that margin all currencies together, plain spot orders are "cross", too, and may count coins.
    return info.tgtCcy === 'base_ccy' ? params : { ...params, tdMode: info.tdMode };
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStates, state);
  }

  /** Of a purchase, where the exchange does not tell in what it is counted. */
  private usualUnitOfPurchase(raw: Dict): Str {
    // Only parseOrder asks, for a buy without tgtCcy. On margin, a purchase at the market counts
    // quote currency, and so does an algo order that will go at the market. For a spot purchase at
    // the market the createOrder option decides. In other cases the unit stays unknown, and sz is
    // read as the amount.
    const isAtMarket = raw.ordType === 'market';
    if (raw.instType === 'MARGIN') {
      const isCost = isAtMarket || (this.isAlgoType(raw.ordType) && this.willGoAtMarket(raw));
      return isCost ? 'quote_ccy' : undefined;
    }
    return isAtMarket && raw.instType === 'SPOT' ? this.handleOption('createOrder', 'tgtCcy') : undefined;
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const ordType = this.textOf(raw, 'ordType');
    // An answer may hold both ids, and the first one found wins. With algoId 7 and ordId 9, an
    // algo order gets the id 7 and a plain one 9.
    const ids = this.isAlgoType(ordType) ? ['algoId', 'ordId'] : ['ordId', 'algoId'];
    const id = this.textOf(raw, ...ids);
    const clientOrderId = this.textOf(raw, 'clOrdId', 'algoClOrdId');
    // An order without sCode counts as accepted. Any other code ends here, before the fields of a
    // working order are read.
    const refusal = this.textOf(raw, 'sCode') ?? '0';
    if (refusal !== '0') return this.rejectedOrder(raw, market, id, clientOrderId);
    const own = this.safeMarket(this.textOf(raw, 'instId'), market, '-');
    const side = this.textOf(raw, 'side');
    // A type such as "post_only" becomes a limit order with postOnly set. Types outside the table
    // keep their own name.
    const terms = this.safeDict(limitTypes, ordType ?? '', { type: ordType });
    const unit = this.textOf(raw, 'tgtCcy') ?? (side === 'buy' ? this.usualUnitOfPurchase(raw) : undefined);
    // The first key that is present decides: a price of -1 there gives undefined without a look at
    // the next key.
    const priceOf = (...keys: string[]) => {
      const price = this.textOf(raw, ...keys);
      // Orders at the market have the price -1.
      return price === '-1' ? undefined : price;
    };
    const fee = this.textOf(raw, 'fee');
    const state = this.textOf(raw, 'state');
    // Where the unit is the quote currency, sz is a cost: a purchase of "100" with tgtCcy
    // "quote_ccy" spends 100, so the amount is left undefined. The fee changes its sign, so
    // "-0.08" from the exchange becomes a cost of 0.08, and a positive fee becomes a negative
    // cost.
    const order = this.safeOrder(
      {
        id,
        clientOrderId,
        timestamp: this.safeInteger(raw, 'cTime'),
        lastTradeTimestamp: this.safeInteger(raw, 'fillTime'),
        lastUpdateTimestamp: this.safeInteger(raw, 'uTime'),
        symbol: own.symbol,
        ...terms,
        side,
        price: priceOf('px', 'ordPx'),
        triggerPrice: priceOf('triggerPx', 'moveTriggerPx'),
        stopLossPrice: priceOf('slTriggerPx', 'slOrdPx'),
        takeProfitPrice: priceOf('tpTriggerPx', 'tpOrdPx'),
        average: this.textOf(raw, 'avgPx'),
        amount: unit === 'quote_ccy' ? undefined : this.textOf(raw, 'sz'),
        filled: this.textOf(raw, 'accFillSz'),
        status: this.parseOrderStatus(state),
        fee: fee && {
          cost: Precise.stringNeg(fee),
          currency: this.safeCurrencyCode(this.textOf(raw, 'feeCcy')),
        },
        reduceOnly: this.safeString(raw, 'reduceOnly') === 'true',
        info: raw,
      },
      own,
    );
    return state === 'effective' ? this.withoutFill(order) : this.withKnownCost(order);
  }
}
