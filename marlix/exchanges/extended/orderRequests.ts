/*
 * Turns the arguments of an order into the request the exchange expects, with its signatures.
 * createExtendedOrderRequest() first builds the unsigned order, which refuses bad input, then
 * loads the account and the Starknet code, gathers what all signatures have in common, and has the
 * order and its stop loss or take profit legs signed. Signing is the last step because it covers
 * the rounded quantity and price, the fees, the nonce and the expiry; changing one of these
 * afterwards would leave a signature that no longer fits.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { ExtendedAccount } from './account.ts';

/**
 * Added to the current time when the call gives no expiryEpochMillis.
 */
const TWENTY_EIGHT_DAYS_MS = 2_419_200_000;
/** A settlement outlives its order by 14 days. */
const SETTLEMENT_SECONDS = 1_209_600;

const orderTypes = ['LIMIT', 'MARKET', 'CONDITIONAL', 'TPSL'];
const timesInForce = ['GTT', 'IOC'];
/**
 * These serve both as parameter names and as field names of the order, so legsOf() and
 * withSettlements() can walk the same list.
 */
const legNames = ['stopLoss', 'takeProfit'];
/**
 * The asset ids and resolutions that every order settlement needs; an order is refused if the
 * market's l2Config lacks one of them.
 */
const starkTerms = ['syntheticId', 'collateralId', 'syntheticResolution', 'collateralResolution'];
/**
 * Read by builderOf(). They are listed so that they can be taken out before the remaining
 * parameters are checked and sent.
 */
const builderNames = [
  'builderFee',
  'builderFeeRate',
  'defaultBuilderFeeRate',
  'builderId',
  'defaultBuilderId',
];

const directions = { ASCENDING: 'UP', DESCENDING: 'DOWN' };

/** What does not travel under its own name. */
const unsentNames = `
  clientOrderId client_id timeInForce postOnly post_only reduceOnly reduce_only fee nonce expiryEpochMillis
  settlementExpiration cancelId previousOrderId brokerId referralCode triggerPrice stopPrice triggerDirection
  stopLossPrice takeProfitPrice stopLoss takeProfit`
  .trim()
  .split(/\s+/);

/** Builds orders and signs their settlements. */
export class ExtendedOrderRequests extends ExtendedAccount {
  /** Every order needs a price: that of a market order is the worst one that it may get, beyond its trigger if any. */
  async createExtendedOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const timestamp = this.milliseconds();
    // Done before the account is fetched, so an order with wrong arguments fails without that
    // request. The timestamp is shared by the default expiry and the returned result.
    const order = this.unsignedOrder(
      market,
      type.toUpperCase(),
      side.toUpperCase(),
      amount,
      price,
      params,
      timestamp,
    );
    const config = this.safeDict(market.info, 'l2Config', {});
    if (!starkTerms.every((name) => this.safeText(config, name))) {
      throw new BadRequest(`${this.id} createOrder() requires l2Config in market info`);
    }
    // Signing below is synchronous, so both have to be ready here; they do not depend on each
    // other and run side by side.
    const [account] = await Promise.all([this.fetchExtendedAccount(), this.loadStarknet()]);
    // The signed fee is the sum of both rates: "0.0005" and a builder fee of "0.0001" give
    // "0.0006". Nonce and expiry are taken from the order itself, so that what is signed agrees
    // with what is sent.
    const inputs = {
      ...config,
      totalFee: Precise.stringAdd(order.fee, order.builderFee ?? '0'),
      starkKey: this.safeText(account, 'l2Key'),
      collateralPosition: this.safeText(account, 'l2Vault'),
      settlementExpiration:
        params.settlementExpiration ?? this.expirationAfter(order.expiryEpochMillis, SETTLEMENT_SECONDS),
      nonce: order.nonce,
    };
    if (!inputs.starkKey || !inputs.collateralPosition) {
      throw new BadRequest(`${this.id} createOrder() requires account l2Vault and account l2Key`);
    }
    const request = this.withSettlements(order, inputs);
    // Price and amount are handed back as they stand in the order, after rounding, and not as the
    // caller passed them.
    return { request, market, timestamp, clientOrderId: order.id, price: order.price, amount: order.qty };
  }

  private unsignedOrder(
    market: Market,
    type: string,
    side: string,
    amount: number,
    price: Num,
    params: Dict,
    timestamp: number,
  ): Dict {
    if (market.spot && type !== 'LIMIT') {
      throw new BadRequest(`${this.id} createOrder() supports limit orders for spot markets only`);
    }
    if (!orderTypes.includes(type)) {
      throw new BadRequest(
        `${this.id} createOrder() supports limit, market, conditional and tpsl orders only`,
      );
    }
    this.checkRequiredArgument('createOrder', price, 'price');
    this.checkRequiredArgument('createOrder', amount, 'amount');
    const query = this.refuseUnreadParameters('createOrder', this.omit(params, unsentNames, builderNames));
    // A leg closes what the order opens, so a BUY gets SELL legs and a SELL gets BUY legs.
    const legs = this.legsOf(market, side === 'BUY' ? 'SELL' : 'BUY', params);
    // A trigger turns the order's type into CONDITIONAL further down, while the local `type` keeps
    // what the caller asked for. The later steps rely on that: a MARKET order with a trigger still
    // gets IOC and still has its price checked.
    const trigger = this.triggerOf(market, side, params);
    if (trigger && (type === 'TPSL' || legs)) {
      throw new NotSupported(
        `${this.id} createOrder() cannot send a trigger together with a stop loss or take profit`,
      );
    }
    // Undefined fields mark things the call did not ask for. The remaining parameters are spread
    // last, so one with the name of a field above replaces it.
    const order: Dict = {
      id: this.safeString2(params, 'clientOrderId', 'client_id') ?? this.uuid(),
      market: market.id,
      type: trigger ? 'CONDITIONAL' : type,
      side,
      qty: this.amountToPrecision(market.symbol, amount),
      price: this.priceToPrecision(market.symbol, price),
      timeInForce: this.timeInForceOf(type, params),
      expiryEpochMillis: this.safeInteger(params, 'expiryEpochMillis', timestamp + TWENTY_EIGHT_DAYS_MS),
      fee: this.safeText(params, 'fee') ?? '0.0005',
      nonce: String(this.nextNonce()),
      postOnly: this.isPostOnly(type === 'MARKET', undefined, params),
      reduceOnly: Boolean(params.reduceOnly ?? params.reduce_only),
      selfTradeProtectionLevel: 'ACCOUNT',
      ...this.builderOf(params),
      cancelId: this.safeString2(params, 'cancelId', 'previousOrderId'),
      // Holds its place until the order is signed.
      settlement: undefined,
      ...(legs && { tpSlType: 'ORDER', ...legs }),
      trigger,
      ...query,
    };
    // The caller may have named the exchange's own trigger, which tells how the order is filled then.
    if (type === 'MARKET' || order.trigger?.executionPriceType === 'MARKET') {
      // The limit is measured against the trigger price when there is one, since the order cannot
      // be filled before the price gets there.
      this.checkWorstPrice('createOrder', side, order.price, this.safeText(order.trigger, 'triggerPrice'));
    }
    return order;
  }

  /** Post-only has a field of its own. */
  private timeInForceOf(type: string, params: Dict): string {
    const timeInForce = this.safeStringUpper(params, 'timeInForce') || 'GTC';
    // The exchange's own values go through unchanged, after the change to upper case: "ioc" gives
    // "IOC".
    if (timesInForce.includes(timeInForce)) return timeInForce;
    if (timeInForce !== 'PO') this.refuseUnreadParameters('createOrder', { timeInForce });
    // "PO" ends here as GTT, the post-only wish being carried by the postOnly field; a market
    // order gets IOC.
    return type === 'MARKET' ? 'IOC' : 'GTT';
  }

  /** The options' builder is one of the main net: in the sandbox only the call can name one. */
  private builderOf(params: Dict): { builderFee?: Str; builderId?: Str } {
    // False in either the options or the call switches the builder off, and no builder fields are
    // added. The signed fee is then the order's own fee alone.
    if (this.options.builderFee === false || params.builderFee === false) return {};
    // In the sandbox neither the options nor the fallback are read: the value comes from the
    // parameter or from its "default" form, as in builderFeeRate and defaultBuilderFeeRate, or
    // stays undefined.
    const setting = (name: string, fallback?: string) =>
      this.isSandboxModeEnabled
        ? this.safeValue2(params, name, `default${this.capitalize(name)}`)
        : this.handleOptionAndParams(params, 'createOrder', name, fallback)[0];
    // The exchange's own name for the rate; it has to be signed like ours.
    const rate = params.builderFee === true ? undefined : this.safeText(params, 'builderFee');
    // builderFee can be a switch or a rate. True takes the rate from the settings, while a value
    // such as "0.0002" is used directly and goes into the signed total as well.
    return {
      builderFee: rate ?? this.numberToString(setting('builderFeeRate', '0.0001')),
      builderId: this.numberToString(setting('builderId')),
    };
  }

  private legsOf(market: Market, side: string, params: Dict): Dict | undefined {
    // A leg that is undefined, null or otherwise falsy is taken as not given.
    const given = legNames.filter((name) => params[name]);
    if (given.length === 0) return undefined;
    return Object.fromEntries(given.map((name) => [name, this.legOf(market, side, name, params[name])]));
  }

  private legOf(market: Market, side: string, name: string, leg: Dict): Dict {
    // A leg needs both prices: the one that sets it off and the one it is signed with. The first
    // that is missing stops the order, with its name in the message.
    const [triggerPrice, price] = ['triggerPrice', 'price'].map((key) => {
      const value = this.priceToPrecision(market.symbol, this.safeString(leg, key));
      if (value !== undefined) return value;
      throw new ArgumentsRequired(`${this.id} createOrder() requires a ${key} in params["${name}"]`);
    });
    // `side` is already the closing side here, so the worst price of a market leg is checked in
    // the direction in which the leg trades.
    if (this.safeStringUpper(leg, 'type') === 'MARKET') {
      this.checkWorstPrice('createOrder', side, price, triggerPrice);
    }
    return {
      triggerPrice,
      price,
      settlement: undefined,
      triggerPriceType: leg.triggerPriceType,
      priceType: leg.type,
    };
  }

  private triggerOf(market: Market, side: string, params: Dict): Dict | undefined {
    // Comes first because the code below takes the first price it finds and would pass over a
    // second one silently.
    this.refuseSeveralTriggers('createOrder', params);
    const [triggerPrice, stopLossPrice, takeProfitPrice] = this.handleTriggerPricesAndParams(
      market.symbol,
      params,
    );
    const direction = this.translate(directions, this.safeStringUpper(params, 'triggerDirection'));
    // A plain trigger price does not tell from which side it will be reached, so the caller has to
    // give the direction.
    if (triggerPrice !== undefined) {
      if (direction) return { triggerPrice, direction };
      throw new ArgumentsRequired(`${this.id} createOrder() requires triggerDirection for trigger order`);
    }
    // For a stop loss or take profit the direction follows from the side, so one named by the
    // caller is handed over for refusal and not silently dropped.
    this.refuseUnreadParameters('createOrder', { triggerDirection: direction });
    const exitPrice = stopLossPrice ?? takeProfitPrice;
    // A stop loss waits for a loss and a take profit for a gain, seen from the position being
    // closed. A SELL with stopLossPrice gives false === true, so DOWN; a SELL with takeProfitPrice
    // gives false === false, so UP. For a BUY both are reversed.
    const waitsForRise = (side === 'BUY') === (stopLossPrice !== undefined);
    return exitPrice === undefined
      ? undefined
      : { triggerPrice: exitPrice, direction: waitsForRise ? 'UP' : 'DOWN' };
  }

  /** Signs the order as it will be sent, and its legs for the opposite side. */
  private withSettlements(order: Dict, inputs: Dict): Dict {
    const isBuy = order.side === 'BUY';
    // Signs one set of terms with the order's quantity and the terms' own price, so a leg covers
    // the full quantity. Only the signature, key and position are put on the request; the other
    // signed values stay behind.
    const settled = (terms: Dict, buys: boolean) => {
      const { r, s, starkKey, collateralPosition } = this.createOrderSettlementData(
        buys,
        this.numberToString(order.qty),
        this.numberToString(terms.price),
        inputs,
      );
      return { ...terms, settlement: { signature: { r, s }, starkKey, collateralPosition } };
    };
    const legs = legNames.filter((name) => order[name]).map((name) => [name, settled(order[name], !isBuy)]);
    // The legs come last to replace the unsigned ones copied from the order. The order passed in
    // is not changed.
    return { ...settled(order, isBuy), ...Object.fromEntries(legs) };
  }

  /** What the position gains and, below zero, gives. A purchase rounds both amounts up, a sale down. */
  createOrderSettlementData(isBuy: boolean, qty: string, price: string, inputs: Dict): Dict {
    // Quantity times price, from which the quote amount and the fee are both derived: "0.5" at
    // "3000" is "1500", and a total fee of "0.0006" then makes "0.9".
    const collateral = Precise.stringMul(qty, price);
    const baseAmount = this.getExtendedStarkAmount(qty, inputs.syntheticResolution, isBuy);
    const quoteAmount = this.getExtendedStarkAmount(collateral, inputs.collateralResolution, isBuy);
    const fee = Precise.stringMul(this.numberToString(inputs.totalFee), collateral);
    // The signs tell the direction: a purchase has a positive base and a negative quote amount, a
    // sale the reverse. The fee is positive on both sides and is rounded up even for a sale.
    const settlement = {
      starkKey: inputs.starkKey,
      collateralPosition: inputs.collateralPosition,
      baseAssetId: inputs.syntheticId,
      baseAmount: isBuy ? baseAmount : Precise.stringNeg(baseAmount),
      quoteAssetId: inputs.collateralId,
      quoteAmount: isBuy ? Precise.stringNeg(quoteAmount) : quoteAmount,
      feeAssetId: inputs.collateralId,
      feeAmount: this.getExtendedStarkAmount(fee, inputs.collateralResolution, true),
      expiration: this.numberToString(inputs.settlementExpiration),
      salt: this.parseToInt(inputs.nonce),
    };
    return { ...settlement, ...this.signatureOf(this.getExtendedOrderMsgHash(settlement)) };
  }
}
