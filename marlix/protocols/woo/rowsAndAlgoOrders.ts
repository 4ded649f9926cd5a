// Answers with `data.rows`, and algo orders, which wait or bring exits: woo, modetrade and woofipro.
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, ExchangeStatus, Int, Market, Str, TradingFees } from '../../base/records.ts';
import {
  isDictionary,
  omit,
  safeInteger,
  safeRecords,
  safeString,
  safeStringN,
  safeText,
  safeTimestamp,
} from '../../base/support/index.ts';

export const timeframes = {
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1h',
  '4h': '4h',
  '12h': '12h',
  '1d': '1d',
  '1w': '1w',
  '1M': '1mon',
  '1y': '1y',
};

export const clientIdNames = ['clOrdID', 'clientOrderId', 'client_order_id'];

/** An edit has one trigger, under any of these names. */
export const editedTriggerNames = ['triggerPrice', 'stopPrice', 'takeProfitPrice', 'stopLossPrice'];

export const rowsOf = (response: Dict): Dict[] => safeRecords(response.data, 'rows');

export const isSuccess = (response: Dict): boolean => response.success === true;

/** A time with a fraction is in seconds, one without in milliseconds. */
export const timeOf = (raw: Dict, key: string): Int =>
  safeString(raw, key)?.includes('.') ? safeTimestamp(raw, key) : safeInteger(raw, key);

/** The client id under any of its names, and the parameters without them. */
export const takeClientId = (params: Dict): [clientOrderId: Str, params: Dict] => [
  safeStringN(params, clientIdNames),
  omit(params, clientIdNames),
];

/** "PERP_BTC_USDC", and behind it the name of a builder whose market it is: "PERP_BTC_USDC_woofi_pro" */
export function partsOfMarketId(id: Str): { kind: Str; baseId: Str; quoteId: Str; builder: Str } {
  const [kind, baseId, quoteId, ...name] = id?.split('_') ?? [];
  return { kind, baseId, quoteId, builder: name.join('_') || undefined };
}

export function readSystemStatus(response: Dict): ExchangeStatus {
  const code = safeText(response.data, 'status');
  const status = code === undefined ? 'error' : code === '0' ? 'ok' : 'maintenance';
  return { status, updated: undefined, eta: undefined, url: undefined, info: response };
}

/** The account has two rates for all markets, told in basis points. */
export function readAccountFees(
  exchange: Exchange,
  response: Dict,
  makerKey: string,
  takerKey: string,
): TradingFees {
  const [maker, taker] = [makerKey, takerKey].map((key) =>
    exchange.parseNumber(Precise.stringDiv(safeString(response.data, key), '10000')),
  );
  return exchange.tradingFeesOfMarkets(() => ({
    info: response,
    maker,
    taker,
    percentage: true,
    tierBased: true,
  }));
}

/**
 * The type to send, and the parameters without post-only and time in force: these are types of their own, which only
 * a limit order that is no algo order can take.
 */
export function takeOrderType(
  exchange: Exchange,
  methodName: string,
  type: string,
  isAlgo: boolean,
  params: Dict,
): [type: string, params: Dict] {
  const given = type.toUpperCase();
  const isPostOnly = exchange.isPostOnly(given === 'MARKET', undefined, params);
  const { postOnly, post_only, timeInForce, ...query } = params;
  const named = exchange.safeStringUpper(params, 'timeInForce', '');
  const wanted = isPostOnly ? 'POST_ONLY' : named;
  const hasOwnType = isPostOnly || wanted === 'IOC' || wanted === 'FOK';
  if (hasOwnType && !isAlgo && (given === 'LIMIT' || given === wanted)) {
    if (isPostOnly && named !== 'PO') {
      exchange.refuseUnreadParameters(methodName, { timeInForce });
    }
    return [wanted, query];
  }
  const isImmediateAnyway = given === 'MARKET' && wanted === 'IOC' && !isAlgo;
  if (!isImmediateAnyway) exchange.refuseUnreadParameters(methodName, { timeInForce, postOnly: isPostOnly });
  return [given, query];
}

/** A limit order needs its price, also where its type is its time in force. */
export function checkLimitPrice(exchange: Exchange, orderType: string, price: unknown): void {
  const isLimit = ['LIMIT', 'POST_ONLY', 'IOC', 'FOK'].includes(orderType);
  if (isLimit) exchange.checkRequiredArgument('createOrder', price, 'price');
}

interface Exit {
  kind: 'STOP_LOSS' | 'TAKE_PROFIT';
  side: 'BUY' | 'SELL';
  triggerPrice: string;
}

/**
 * The attached exits, the stop loss first. Each closes the whole position at its trigger, which may be the value
 * itself: nothing else of it can be sent.
 */
export function exitsOf(exchange: Exchange, market: Market, side: string, params: Dict): Exit[] {
  const kinds = [
    ['stopLoss', 'STOP_LOSS'],
    ['takeProfit', 'TAKE_PROFIT'],
  ] as const;
  return kinds
    .filter(([name]) => params[name])
    .map(([name, kind]) => {
      const exit: Dict = isDictionary(params[name]) ? params[name] : { triggerPrice: params[name] };
      const trigger = safeText(exit, 'triggerPrice');
      if (!trigger) {
        throw new ArgumentsRequired(`${exchange.id} createOrder() requires a triggerPrice in ${name}`);
      }
      const lost = ['price', 'amount', 'priceType'].find((detail) => exit[detail]);
      if (lost) throw new NotSupported(`${exchange.id} createOrder() does not support a ${lost} in ${name}`);
      return {
        kind,
        side: side.toUpperCase() === 'BUY' ? 'SELL' : 'BUY',
        triggerPrice: exchange.priceToPrecision(market.symbol, trigger),
      };
    });
}

/**
 * The order in the answer to its request, with the time of that answer. A list may begin with its exits: it is the
 * entry of the type that was asked for, or else the first.
 */
export function placedOrderOf(response: Dict, idKeys: string[], algoType?: Str): Dict {
  const { data, timestamp } = response;
  const rows = rowsOf(response);
  const entry = rows.find((row) => row.algoType === algoType) ?? rows[0];
  const raw = safeStringN(data, idKeys) === undefined ? (entry ?? data) : data;
  return { ...(isDictionary(raw) && raw), timestamp };
}
