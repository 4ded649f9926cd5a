/*
 * Turns the unified order call into a signed request, and the exchange's order records back into
 * unified ones. An order passes through a fixed chain: the request is built first, then signed
 * with values taken from it, then posted, and the answer goes through the same parser as other
 * order records. The two tables above the class reduce the exchange's statuses and types to the
 * few unified words.
 */
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { ApexOrderRequests, ownTimesInForce } from './orderRequests.ts';

/**
 * UNTRIGGERED counts as open, since such an order still waits, and CANCELING already reads as
 * canceled.
 */
const orderStatuses = {
  PENDING: 'open',
  OPEN: 'open',
  UNTRIGGERED: 'open',
  FILLED: 'closed',
  CANCELING: 'canceled',
  CANCELED: 'canceled',
  EXPIRED: 'expired',
};

/**
 * Trigger kinds fold into what they become: a STOP_MARKET with the trigger price 95 reads as type
 * "market", and only `triggerPrice` still tells that it waits for 95.
 */
const orderTypes = {
  LIMIT: 'limit',
  STOP_LIMIT: 'limit',
  TAKE_PROFIT_LIMIT: 'limit',
  MARKET: 'market',
  STOP_MARKET: 'market',
  TAKE_PROFIT_MARKET: 'market',
};

/** Places orders, and reads what the exchange tells of them. */
export class ApexOrders extends ApexOrderRequests {
  /**
   * A market order needs a `price` too, the worst that it may get, beyond its trigger if it has one. With `triggerPrice`
   * goes `triggerDirection`.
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
    const market = this.market(symbol);
    // The caller's id is taken out of `params` here, so that it is not sent a second time inside
    // the request.
    const [givenId, query] = this.handleClientIdAndParams(params);
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    const accountId = await this.getAccountId();
    // A generated id is derived from the account id, so the account must be known by now.
    const clientId = givenId ?? this.generateRandomClientIdOmni(accountId);
    // The signature takes size, price, side and trigger price from the finished request, not from
    // the arguments, so that what is signed equals what is sent. The client id serves as both slot
    // and nonce, and must therefore be the one posted below.
    const signature = await this.getZKContractSignatureObj(this.remove0xPrefix(this.getSeeds()), {
      accountId,
      slotId: clientId,
      nonce: clientId,
      pairId: market.quoteId,
      size: request.size,
      price: request.price,
      direction: request.side,
      makerFeeRate: this.feeRate('maker'),
      takerFeeRate: this.feeRate('taker'),
      triggerPrice: request.triggerPrice,
    });
    const response = await this.privatePostV3Order({ clientId, signature, ...request });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market));
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // The record's own symbol is resolved with the given market as a help; the result also
    // supplies the currency of the fee.
    const own = this.safeNamedMarket(this.safeString(raw, 'symbol'), market);
    const timeInForce = this.parseTimeInForce(this.safeString(raw, 'timeInForce'));
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString2(raw, 'clientId', 'clientOrderId'),
        timestamp: this.safeInteger(raw, 'createdAt'),
        lastUpdateTimestamp: this.safeInteger(raw, 'updatedTime'),
        symbol: own.symbol,
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        type: this.parseOrderType(this.safeString(raw, 'type')),
        timeInForce,
        postOnly: timeInForce === ownTimesInForce.PO || this.safeBool(raw, 'postOnly'),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'triggerPrice'),
        amount: this.safeString(raw, 'size'),
        filled: this.safeText(raw, 'cumSuccessFillSize'),
        remaining: this.omitZero(this.safeString(raw, 'remainingSize')),
        cost: this.safeString(raw, 'cumSuccessFillValue'),
        fee: { cost: this.safeString2(raw, 'fee', 'cumSuccessFillFee'), currency: own.settleId },
        info: raw,
      },
      own,
    );
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  /** Keeps the exchange's own words. */
  parseTimeInForce(timeInForce: Str): Str {
    // A word outside the table gives undefined, not the raw word, so `postOnly` can be compared
    // with the table's own value.
    return Object.values(ownTimesInForce).find((own) => own === timeInForce);
  }
}
