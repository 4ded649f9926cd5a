/*
 * Turns raw order records into unified orders, whichever of the exchange's three layouts they come
 * in: spot, contract or unified account. parseOrder recognises the layout by its fields and its
 * market, lets the matching parser build the order, and finally replaces the status if the entry
 * is a refusal from a batch. Amounts and prices mostly stay strings, to keep their exact digits.
 * Each status comes from flags or codes that may be absent, and then it is left undefined instead
 * of guessed.
 */
import { Precise } from '../../base/precise.ts';
import { ROUND } from '../../base/precision.ts';
import type { Dict, Market, Order, Str } from '../../base/records.ts';
import { KucoinAccounts } from './accounts.ts';

/**
 * Keys of an object are strings, so a code read with safeString finds its row: '5' gives
 * 'canceled'. Several codes share one unified status, so the exact one can only be read from info.
 */
const utaStatuses = {
  0: 'open',
  1: 'open',
  2: 'open',
  3: 'closed',
  4: 'open',
  5: 'canceled',
  6: 'closed',
};
const timesInForce = { GTC: 'GTC', IOC: 'IOC', FOK: 'FOK', GTT: 'GTD' };
/**
 * Trade types that mark a record as one of a unified account. The classic words, such as 'TRADE'
 * or 'MARGIN_TRADE', must stay out of this set, or their records would be read with the wrong
 * field names.
 */
const utaTradeTypes = new Set<Str>(['SPOT', 'MARGIN', 'CROSS', 'ISOLATED', 'FUTURES']);

/** Reads orders in the three forms in which the exchange writes them. */
export class KucoinOrderRecords extends KucoinAccounts {
  /**
   * The unified layout is tested first, because it covers spot and contracts alike and the market
   * alone could not tell it. Only then does the market, found by the record's own symbol or else
   * the given one, choose between the two classic parsers.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const isOfUta =
      this.safeValue(raw, 'sizeUnit') !== undefined || utaTradeTypes.has(this.safeString(raw, 'tradeType'));
    const ownMarket = this.safeMarket(this.safeString(raw, 'symbol'), market, '-');
    const order = isOfUta
      ? this.parseUtaOrder(raw, market)
      : ownMarket.contract
        ? this.parseContractOrder(raw, market)
        : this.parseSpotOrder(raw, market);
    // A refused entry may lack the flags from which a status is read, so its status is derived
    // from the refusal. The other fields remain as parsed.
    return this.isRefused(raw) ? { ...order, status: this.statusOfRefusal(raw, ownMarket) } : order;
  }

  /** In the answer to a batch every entry tells whether it was accepted. */
  protected isRefused(raw: Dict): boolean {
    const code = this.safeString(raw, 'code', '200');
    const isAccepted = code === '200' || code === '200000';
    const isFailure = this.safeBool(raw, 'success') === false || this.safeString(raw, 'status') === 'fail';
    return isFailure || !isAccepted;
  }

  parseSpotOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given, '-');
    // Answers to placing, looking up and cancelling name the id differently. If none of these keys
    // is there, the first of cancelledOrderIds is taken: { cancelledOrderIds: ['7'] } gives the id
    // '7'.
    const ids = ['id', 'orderId', 'newOrderId', 'cancelledOrderId'];
    return this.safeOrder(
      {
        id: this.safeStringN(raw, ids, this.safeString(this.safeList(raw, 'cancelledOrderIds'), 0)),
        clientOrderId: this.safeString(raw, 'clientOid'),
        symbol: market.symbol,
        type: this.safeString(raw, 'type'),
        timeInForce: this.safeString(raw, 'timeInForce'),
        postOnly: this.safeBool(raw, 'postOnly'),
        side: this.safeString(raw, 'side'),
        amount: this.safeString(raw, 'size'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeNumber(raw, 'stopPrice'),
        cost: this.safeString(raw, 'dealFunds'),
        filled: this.safeString(raw, 'dealSize'),
        average: this.safeString(raw, 'avgDealPrice'),
        timestamp: this.safeInteger(raw, 'createdAt'),
        fee: {
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')),
          cost: this.safeNumber(raw, 'fee'),
        },
        status: this.statusOfSpotOrder(raw),
        info: raw,
      },
      market,
    );
  }

  /**
   * The order of the checks matters: the active flag comes before cancelExist, and both come
   * before the trigger. A stop order without flags is 'open' while its status is 'NEW'. Once
   * 'TRIGGERED' it passes the trigger check and, still without an active flag, ends as undefined.
   * One that was never triggered and is not 'NEW' counts as canceled.
   */
  private statusOfSpotOrder(raw: Dict): Str {
    const status = this.safeString(raw, 'status');
    const isActive = this.safeBool2(raw, 'isActive', 'active');
    // An open order may have been cancelled in part.
    if (isActive) return 'open';
    if (this.safeBool(raw, 'cancelExist')) return 'canceled';
    if (this.safeString(raw, 'stop')) {
      if (status === 'NEW') return 'open';
      const isTriggered = this.safeBool(raw, 'stopTriggered', status === 'TRIGGERED');
      if (!isTriggered) return 'canceled';
    }
    return isActive === undefined ? undefined : 'closed';
  }

  parseContractOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const feeCost = this.safeNumber(raw, 'fee');
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'id', 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOid'),
        symbol: market.symbol,
        type: this.safeString(raw, 'type'),
        timeInForce: this.safeString(raw, 'timeInForce'),
        postOnly: this.safeBool(raw, 'postOnly'),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        side: this.safeString(raw, 'side'),
        amount: this.safeString(raw, 'size'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeNumber(raw, 'stopPrice'),
        cost: this.safeString(raw, 'filledValue'),
        filled: this.safeString(raw, 'filledSize'),
        average: this.safeString(raw, 'avgDealPrice'),
        timestamp: this.safeInteger(raw, 'createdAt'),
        lastUpdateTimestamp: this.safeInteger(raw, 'updatedAt'),
        fee:
          feeCost === undefined
            ? undefined
            : { currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')), cost: feeCost },
        status: this.statusOfContractOrder(raw),
        info: raw,
      },
      market,
    );
  }

  private statusOfContractOrder(raw: Dict): Str {
    const isActive = this.safeBool2(raw, 'isActive', 'active');
    if (isActive) return 'open';
    if (this.safeBool(raw, 'cancelExist')) return 'canceled';
    // Answers that bring only an id have no active flag, so their status stays unknown instead of
    // becoming 'closed'.
    return isActive === undefined ? undefined : 'closed';
  }

  parseUtaOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const average = this.safeString(raw, 'avgPrice');
    const filledSize = this.safeString(raw, 'filledSize');
    // Sizes are either in units or in the quote currency. In the latter case filledSize is what
    // was spent, so it becomes the cost, and the filled amount is worked out from the average
    // price: '50' at '20000' gives 0.0025. The raw size is then not reported as amount, since it
    // is no quantity of the base currency.
    const isInQuote = this.safeString(raw, 'sizeUnit', 'UNIT') === 'QUOTECCY';
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderId'),
        clientOrderId: this.safeString(raw, 'clientOid'),
        symbol: market.symbol,
        type: this.safeStringLower(raw, 'orderType'),
        timeInForce: this.parseOrderTimeInForce(this.safeString(raw, 'timeInForce')),
        postOnly: this.safeBool(raw, 'postOnly'),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        side: this.safeStringLower(raw, 'side'),
        ...(isInQuote
          ? { cost: filledSize, filled: this.amountFor(filledSize, average, market) }
          : { amount: this.safeString(raw, 'size'), filled: filledSize }),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString2(raw, 'stopPrice', 'triggerPrice'),
        stopLossPrice: this.safeString(raw, 'slTriggerPrice'),
        takeProfitPrice: this.safeString(raw, 'tpTriggerPrice'),
        average,
        timestamp: this.timeOf(raw, 'orderTime', 'ts'),
        lastUpdateTimestamp: this.timeOf(raw, 'updatedTime'),
        fee: {
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')),
          cost: this.safeString(raw, 'fee'),
        },
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        info: raw,
      },
      market,
    );
  }

  /** What was bought for the cost. Only rounding gives the step back that the division missed. */
  private amountFor(cost: Str, price: Str, market: Market): Str {
    // A zero or missing cost is returned as it is, which also avoids dividing by the average price
    // of an order that has not been filled.
    if (this.omitZero(cost) === undefined) return cost;
    const amount = Precise.stringDiv(cost, price);
    const step = market.precision.amount;
    // The average price is itself rounded, so the quotient may fall just short: 1 divided by
    // 3.3334 is about 0.299994, which rounds to 0.3 with a step of 0.001, whereas truncating would
    // give 0.299. Without a known step the plain quotient is returned.
    return amount && step ? this.decimalToPrecision(amount, ROUND, step, this.precisionMode) : amount;
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(utaStatuses, status);
  }

  parseOrderTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }
}
