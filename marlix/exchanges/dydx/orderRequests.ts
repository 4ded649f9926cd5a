/*
 * Turns the arguments of an order into the chain's message and works out the id that the indexer
 * will give it. Parameters pass through a chain of handlers, each taking what it knows and handing
 * on the rest, so their order in `createOrderRequest` matters. Condition and time in force
 * together select the order's term, which in turn selects the flags and the kind of expiry.
 * Decimal prices and amounts are scaled to integers by exponents from the market's own record.
 * Since nothing is fetched here, the latest block height must arrive as a parameter.
 */
import type { CosmosMessage } from '../../base/chains/cosmos.ts';
import { ArgumentsRequired, BadRequest, InvalidOrder } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { DydxTransactions } from './transactions.ts';

/** A short-term order lasts until a block, the others until a time. */
export const orderFlags = { shortTerm: 0, conditional: 32, longTerm: 64 };
/**
 * The numbers the chain's message uses. The table has no GTC, which is sent as GTT.
 */
const ownTimesInForce = { GTT: 0, IOC: 1, PO: 2 };
const conditionTypes = { none: 0, stopLoss: 1, takeProfit: 2 };

const SHORT_TERM_BLOCKS = 20;
const THIRTY_DAYS = 2_592_000;

/** Builds the messages of orders, without asking anybody. */
export class DydxOrderRequests extends DydxTransactions {
  /** The id under which the indexer will list the order, and its message. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): [id: string, message: CosmosMessage] {
    const market = this.market(symbol);
    const isMarketOrder = type.toUpperCase() === 'MARKET';
    if (!isMarketOrder && type.toUpperCase() !== 'LIMIT') {
      throw new InvalidOrder(`${this.id} createOrder() supports limit and market orders only`);
    }
    this.checkRequiredArgument('createOrder', amount, 'amount');
    // Market orders need a price as well, since the message has a `subticks` field to fill for
    // each order.
    this.checkRequiredArgument('createOrder', price, 'price');
    this.refuseSeveralTriggers('createOrder', params);
    const [number, afterSubaccount] = this.handleSubaccountAndParams('createOrder', params);
    const [reduceOnly, afterReduce] = this.handleParamBool2(
      afterSubaccount,
      'reduceOnly',
      'reduce_only',
      false,
    );
    const [timeInForce, afterTime] = this.handleTimeInForceAndParams(isMarketOrder, afterReduce);
    const [condition, triggerPrice, rest] = this.handleConditionAndParams(symbol, side, afterTime);
    this.refuseUnreadParameters('createOrder', rest);

    // A condition outranks the time in force. An IOC order is short-term with flags 0, but with a
    // stop loss it becomes conditional with flags 32, and then expires at a time and not at a
    // block.
    const term = condition !== 'none' ? 'conditional' : timeInForce === 'IOC' ? 'shortTerm' : 'longTerm';
    const owner = this.getWalletAddress();
    // `??` keeps a client id of 0; only a missing one is replaced by a random number.
    const clientId = this.safeUint32(rest, ['clientOrderId']) ?? this.randNumber(9);
    const clobPairId = this.clobPairIdOf(market);
    const limitPrice = this.priceToPrecision(symbol, price);
    if (isMarketOrder) this.checkWorstPrice('createOrder', side, limitPrice, triggerPrice);
    // The message has no field for the order type. A market order is an IOC order with its worst
    // price as the limit, and `clientMetadata` 1 is all that sets it apart from an IOC limit
    // order. A trigger of 0 goes with the condition type 0, for none.
    const order = {
      orderId: { subaccountId: { owner, number }, clientId, orderFlags: orderFlags[term], clobPairId },
      side: side.toUpperCase() === 'BUY' ? 1 : 2,
      quantums: this.quantumsOf(market, this.amountToPrecision(symbol, amount)),
      subticks: this.subticksOf(market, limitPrice),
      ...this.expiryOfOrder(term === 'shortTerm', rest),
      timeInForce: ownTimesInForce[timeInForce],
      reduceOnly,
      clientMetadata: isMarketOrder ? 1 : 0,
      conditionType: conditionTypes[condition],
      conditionalOrderTriggerSubticks: this.subticksOf(market, triggerPrice ?? '0'),
      orderRouterAddress: this.safeText(this.options, 'routerAddress'),
    };
    // The id is made of the same owner, subaccount, client id, flags and pair that stand in
    // `orderId`. If the two differed, the returned id would find no order.
    return [
      this.createOrderIdFromParts(owner, number, clientId, orderFlags[term], clobPairId),
      { typeUrl: '/dydxprotocol.clob.MsgPlaceOrder', value: { order } },
    ];
  }

  /** Whether the order waits as a stop loss or to take a profit, and for which price. */
  private handleConditionAndParams(
    symbol: string,
    side: OrderSide,
    params: Dict,
  ): [condition: keyof typeof conditionTypes, triggerPrice: Str, params: Dict] {
    const [trigger, stopLoss, takeProfit, rest] = this.handleTriggerPricesAndParams(symbol, params);
    // An explicit stop loss or take profit settles the condition by itself; only a plain trigger
    // price needs a direction.
    if (stopLoss) return ['stopLoss', stopLoss, rest];
    if (takeProfit) return ['takeProfit', takeProfit, rest];
    if (!trigger) return ['none', undefined, rest];
    const [direction, query] = this.handleTriggerDirectionAndParams(rest);
    // A stop follows the price: buying as it rises or selling as it falls. A sell with an
    // ascending trigger compares false with true, so it takes a profit.
    const isStop = (side.toLowerCase() === 'buy') === (direction === 'ascending');
    return [isStop ? 'stopLoss' : 'takeProfit', trigger, query];
  }

  private handleTimeInForceAndParams(
    isMarketOrder: boolean,
    params: Dict,
  ): [keyof typeof ownTimesInForce, Dict] {
    const [isPostOnly, rest] = this.handlePostOnly(isMarketOrder, params.post_only === true, params);
    const wanted = this.safeStringUpper(rest, 'timeInForce') || 'GTT';
    if (wanted === 'FOK') throw new InvalidOrder(`${this.id} timeInForce fok has been deprecated`);
    if (!['GTT', 'GTC', 'IOC'].includes(wanted)) throw new InvalidOrder('unexpected code path: timeInForce');
    // Market orders become IOC whatever time in force was asked for.
    const isImmediate = isMarketOrder || wanted === 'IOC';
    return [isImmediate ? 'IOC' : isPostOnly ? 'PO' : 'GTT', this.omit(rest, 'timeInForce')];
  }

  private expiryOfOrder(isShortTerm: boolean, params: Dict): Dict {
    // For a short-term order the caller's block wins over the computed one, which needs
    // `latestBlockHeight` among the parameters.
    const goodTilBlock = this.safeInteger(params, 'goodTillBlock');
    if (isShortTerm) {
      return {
        goodTilBlock: goodTilBlock ?? this.lastShortTermBlock(this.safeInteger(params, 'latestBlockHeight')),
      };
    }
    const goodTilBlockTime = this.expiryTime('createOrder', params);
    if (goodTilBlockTime === undefined)
      throw new ArgumentsRequired('goodTillBlockTimeInSeconds is required.');
    return { goodTilBlock, goodTilBlockTime };
  }

  protected lastShortTermBlock(latestHeight: Int): number {
    if (latestHeight !== undefined) return latestHeight + SHORT_TERM_BLOCKS;
    throw new ArgumentsRequired(`${this.id} requires a goodTillBlock parameter: the latest block is unknown`);
  }

  /** In Unix seconds; none if the setting is no number. */
  protected expiryTime(methodName: string, params: Dict): Int {
    // The setting is a duration, not a moment. With the default of 2,592,000 seconds, an order
    // placed at 1,700,000,000 lasts until 1,702,592,000.
    const [setting] = this.handleOptionAndParams(
      params,
      methodName,
      'goodTillBlockTimeInSeconds',
      THIRTY_DAYS,
    );
    const seconds = this.asInteger(setting);
    return Number.isNaN(seconds) ? undefined : this.seconds() + seconds;
  }

  /** A missing one raises: the chain would take it for the market 0. */
  protected clobPairIdOf(market: Market): number {
    return Number(this.integerWithin(this.safeString(market.info, 'clobPairId'), 32));
  }

  private quantumsOf({ info }: Market, amount: string): bigint {
    // The resolution is an exponent of ten, negated to scale up: with -10, an amount of 0.01
    // becomes 100000000 quantums.
    return this.scaledLong(amount, Precise.stringNeg(this.safeString(info, 'atomicResolution')));
  }

  private subticksOf({ info }: Market, price: string): bigint {
    const resolution = this.safeString(info, 'atomicResolution');
    // The 6 stands for the decimals of USDC. With a resolution of -10 and a conversion exponent of
    // -9, the sum is -10 + 9 + 6 = 5, so a price of 50000 becomes 5000000000 subticks.
    const exponent = Precise.stringSub(resolution, this.safeString(info, 'quantumConversionExponent'));
    return this.scaledLong(price, Precise.stringAdd(exponent, '6'));
  }

  /** The value times ten to the power of the exponent, which may be negative. */
  private scaledLong(value: string, exponent: Str): bigint {
    // `pow` refuses negative exponents, so the absolute value is used and the sign decides between
    // dividing and multiplying. The factor is at least 1, so the division never meets a zero.
    const factor = this.pow('10', Precise.stringAbs(exponent));
    const isSmaller = Precise.stringLt(exponent, '0');
    return this.toDydxLong(isSmaller ? Precise.stringDiv(value, factor)! : Precise.stringMul(value, factor));
  }

  pow(base: string, exponent: Str | number): string {
    const count = this.asInteger(exponent);
    // Written as a negation so that NaN, for which every comparison is false, is refused too.
    if (!(count >= 0)) throw new BadRequest(`${this.id} pow() requires m > 0.`);
    let power = '1';
    for (let factor = 0; factor < count; factor++) power = Precise.stringMul(power, base);
    return power;
  }

  createOrderIdFromParts(
    address: string,
    subaccountNumber: number,
    clientId: number,
    flags: number,
    clobPairId: number,
  ): string {
    // A UUID within a UUID: the subaccount's id is hashed first and becomes part of the order's.
    // The text must keep its exact order, with the pair before the flags, although the parameters
    // come the other way round.
    const subaccount = this.uuid5(this.options.namespace, `${address}-${subaccountNumber}`);
    return this.uuid5(this.options.namespace, `${subaccount}-${clientId}-${clobPairId}-${flags}`);
  }
}
