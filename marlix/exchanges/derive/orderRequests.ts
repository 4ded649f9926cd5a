import { ArgumentsRequired, InvalidOrder } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { DeriveMarketData } from './marketData.ts';

type OrderTerms = [symbol: string, type: OrderType, side: OrderSide, amount: Num, price: Num];

const chains = {
  live: {
    domainSeparator: 'd96e5f90797da7ec8dc4e276260c7f3f87fedf68775fbe1ef116e996fc60441b',
    tradeModule: '0xB8D20c2B7a1Ad2EE33Bc50eF10876eD3035b5e7b',
  },
  demo: {
    domainSeparator: '9bcf4dc06df5d8bf23af818d5716491b995020f377d3b7b64c29ed14e3dd1105',
    tradeModule: '0x87F2863866D85E3192a35A73b388BD625D83f2be',
  },
};
const ACTION_TYPE_HASH = '4d7a9f27c403ff9c0f19bce61d76d82f9aa29f8d6d4b0c5474607d9770d1af17';
const actionTypes = ['bytes32', 'uint256', 'uint256', 'address', 'bytes32', 'uint256', 'address', 'address'];
const tradeTypes = ['address', 'uint', 'int', 'int', 'uint', 'uint', 'bool'];

const NINETY_DAYS = 7_776_000;

export const timesInForce = { gtc: 'GTC', ioc: 'IOC', fok: 'FOK', post_only: 'PO' };

/** Builds and signs orders, without asking anybody. */
export class DeriveOrderRequests extends DeriveMarketData {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    this.checkRequiredArgument('createOrder', price, 'price');
    const {
      stopLossPrice,
      takeProfitPrice,
      trigger_price,
      triggerPriceType = 'mark',
      trigger_price_type = triggerPriceType,
      ...rest
    } = params;
    this.refuseUnreadParameters('createOrder', { triggerPrice: trigger_price });
    this.refuseSeveralTriggers('createOrder', params);
    const [exit] = this.entriesOf({ stoploss: stopLossPrice, takeprofit: takeProfitPrice }).filter(
      ([, waitsFor]) => waitsFor !== false,
    );
    return this.signedOrderRequest('createOrder', [symbol, type, side, amount, price], {
      referral_code: this.safeText(this.options, 'id'),
      ...(exit && { trigger_price: this.numberToString(exit[1]), trigger_type: exit[0], trigger_price_type }),
      ...rest,
    });
  }

  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    this.checkRequiredArgument('editOrder', id || undefined, 'id');
    return this.signedOrderRequest('editOrder', [symbol, type, side, amount, price], {
      order_id_to_cancel: id,
      ...params,
    });
  }

  private signedOrderRequest(methodName: string, terms: OrderTerms, params: Dict): Dict {
    const [symbol, type, side, amount, price] = terms;
    const market = this.market(symbol);
    for (const [name, value] of Object.entries({ type, side, amount, price })) {
      this.checkRequiredArgument(methodName, value, name);
    }
    const [subaccountId, afterSubaccount] = this.handleDeriveSubaccountId(methodName, params);
    const [owner, afterOwner] = this.handleDeriveWalletAddress(methodName, afterSubaccount);
    const [reduceOnly, afterReduce] = this.handleParamBool2(afterOwner, 'reduceOnly', 'reduce_only');
    const [timeInForce, afterTime] = this.handleTimeInForceAndParams(methodName, type, afterReduce);
    if (reduceOnly && timeInForce === 'post_only') {
      throw new InvalidOrder(`${this.id} cannot use reduce only with post only time in force`);
    }
    const [maxFee, afterFee] = this.handleOptionAndParams(afterTime, 'createOrder', 'max_fee');
    if (maxFee === undefined) {
      throw new ArgumentsRequired(`${this.id} ${methodName}() requires a max_fee argument in params`);
    }
    const [label, rest] = this.handleParamString(afterFee, 'clientOrderId');
    const expiry = Math.floor((market.expiry ?? Infinity) / 1000);
    const validUntil = Math.min(this.seconds() + NINETY_DAYS, expiry);
    const request = {
      instrument_name: market.id,
      direction: side.toLowerCase(),
      order_type: type.toLowerCase(),
      nonce: this.nextNonce(),
      amount: this.amountToPrecision(symbol, amount),
      limit_price: this.numberToString(price),
      max_fee: this.numberToString(maxFee),
      subaccount_id: subaccountId,
      signer: this.walletAddress,
      reduce_only: reduceOnly,
      time_in_force: timeInForce,
      label,
      ...this.refuseUnreadParameters(methodName, rest),
      signature_expiry_sec: this.safeInteger(rest, 'signature_expiry_sec', validUntil),
    };
    if (request.order_type === 'market') {
      this.checkWorstPrice(methodName, side, request.limit_price, this.safeText(request, 'trigger_price'));
    }
    return { ...request, signature: this.signOrder(this.actionOf(request, market, owner), this.privateKey) };
  }

  /** Takes the unified words and the exchange's own. */
  private handleTimeInForceAndParams(methodName: string, type: OrderType, params: Dict): [Str, Dict] {
    const given = this.safeStringLower2(params, 'timeInForce', 'time_in_force');
    const timeInForce = this.translate(timesInForce, given)?.toUpperCase();
    const query = { ...this.omit(params, 'time_in_force'), timeInForce };
    const [isPostOnly, rest] = this.handlePostOnly(type === 'market', false, query);
    const own = Object.entries(timesInForce).find(([, unified]) => unified === timeInForce)?.[0];
    if (own === undefined) this.refuseUnreadParameters(methodName, { timeInForce });
    return [isPostOnly ? 'post_only' : own, this.omit(rest, 'timeInForce')];
  }

  /** The values to sign, taken from the finished request so that the two cannot differ. */
  private actionOf(request: Dict, { info }: Market, owner: string): unknown[] {
    this.checkRequiredCredentials();
    const trade = this.ethAbiEncode(tradeTypes, [
      this.safeString(info, 'base_asset_address'),
      this.safeString(info, 'base_asset_sub_id'),
      ...['limit_price', 'amount', 'max_fee'].map((name) => this.parseUnits(this.safeString(request, name))),
      request.subaccount_id,
      request.direction === 'buy',
    ]);
    return [
      ACTION_TYPE_HASH,
      request.subaccount_id,
      request.nonce,
      this.chain().tradeModule,
      this.ethHash(trade),
      request.signature_expiry_sec,
      owner,
      request.signer,
    ];
  }

  parseUnits(value: Str, scale = '1000000000000000000'): Str {
    return Precise.stringMul(value, scale);
  }

  /** The EIP-712 digest of an action, without "0x". */
  hashOrderMessage(action: unknown[]): string {
    const structHash = this.hash(this.ethAbiEncode(actionTypes, action), this.keccak256);
    return this.hash(this.base16ToBinary(`1901${this.chain().domainSeparator}${structHash}`), this.keccak256);
  }

  signOrder(action: unknown[], privateKey: Str): string {
    return this.signHash(this.hashOrderMessage(action), privateKey);
  }

  private chain() {
    return this.options.sandboxMode === true ? chains.demo : chains.live;
  }
}
