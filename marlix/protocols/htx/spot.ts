// The spot protocol, signed in the query, with answers as { status, data }: htx and bittrade.
import { errorTable } from '../../base/errorTable.ts';
import { BadSymbol, CancelPending, ExchangeError, OnMaintenance, OrderNotFound } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type { BalanceEntry, Dict, Market, OHLCV, Order, OrderBook, Str } from '../../base/records.ts';
import {
  safeDict,
  safeInteger,
  safeList,
  safeRecords,
  safeString,
  safeString2,
} from '../../base/support/index.ts';

export const timeframes = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '60min',
  '4h': '4hour',
  '1d': '1day',
  '1w': '1week',
  '1M': '1mon',
  '1y': '1year',
};

/** By error code, or by the message where the exchange gives no telling code. */
export const spotErrorCodes = errorTable({
  AuthenticationError: 'api-signature-check-failed api-signature-not-valid login-required',
  BadSymbol: [
    'base-symbol-trade-disabled',
    'base-symbol-error',
    'invalid symbol',
    'symbol trade not open now',
  ],
  OrderNotFound: 'order-orderstate-error order-queryorder-invalid base-record-invalid',
  InvalidOrder: `
    invalid-amount order-limitorder-amount-min-error order-limitorder-amount-max-error
    order-marketorder-amount-min-error order-limitorder-price-min-error order-limitorder-price-max-error
    order-holding-limit-failed order-orderprice-precision-error order-etp-nav-price-max-error`,
  DuplicateOrderId: 'invalid-client-order-id',
  InsufficientFunds: `
    account-frozen-balance-insufficient-error account-transfer-balance-insufficient-error
    order-accountbalance-error dw-insufficient-balance`,
  BadRequest: 'bad-request base-date-limit-error invalid-address base-currency-chain-error',
  PermissionDenied: 'api-not-support-temp-addr',
  RateLimitExceeded: 'frequent-invoke',
  ExchangeNotAvailable: 'base-system-error gateway-internal-error order-update-error',
  OnMaintenance: 'system-maintenance',
});

/** Texts anywhere in the answer; the first one found counts. */
export const spotErrorTexts = {
  'contract is restricted of closing positions on API.  Please contact customer service': OnMaintenance,
  maintain: OnMaintenance,
};

export const allOrderStates = 'pre-submitted,submitted,partial-filled,filled,partial-canceled,canceled';

export const spotOrderStatuses = {
  'partial-filled': 'open',
  'partial-canceled': 'canceled',
  filled: 'closed',
  canceled: 'canceled',
  submitted: 'open',
};

export const transactionStatuses = {
  // Of a deposit: it has not arrived yet.
  unknown: 'pending',
  confirming: 'pending',
  confirmed: 'ok',
  safe: 'ok',
  orphan: 'failed',
  submitted: 'pending',
  canceled: 'canceled',
  reexamine: 'pending',
  reject: 'failed',
  pass: 'pending',
  'wallet-reject': 'failed',
  'confirm-error': 'failed',
  repealed: 'failed',
  'wallet-transfer': 'pending',
  'pre-transfer': 'pending',
};

const missingRecords = ['not-found', 'base-not-found'];
const CANCELLING = '10';

interface PrivateRequest {
  method: string;
  /** The whole address without a query. */
  url: string;
  /** The exchange checks its own host, also where the request goes through a relay. */
  host: string;
  path: string;
  fields: any;
  timestamp: number;
}

/** The fields of a POST travel as its body and are not signed. */
export function signInQuery(exchange: Exchange, request: PrivateRequest): SignedRequest {
  const { method, url, host, path, fields, timestamp } = request;
  exchange.checkRequiredCredentials();
  const isPost = method === 'POST';
  const query = exchange.urlencode(
    exchange.keysort({
      ...(!isPost && fields),
      AccessKeyId: exchange.apiKey,
      SignatureMethod: 'HmacSHA256',
      SignatureVersion: '2',
      Timestamp: exchange.ymdhms(timestamp, 'T'),
    }),
  );
  const payload = [method, host, path, query].join('\n');
  const signature = exchange.hmac(payload, exchange.secret!, exchange.sha256, 'base64');
  return {
    url: `${url}?${query}&${exchange.urlencode({ Signature: signature })}`,
    method,
    headers: { 'Content-Type': isPost ? 'application/json' : 'application/x-www-form-urlencoded' },
    ...(isPost && { body: exchange.json(fields) }),
  };
}

/** What the code of a refusal leaves open about an order. */
export function checkOrderOfRefusal(url: string, response: unknown, message: string): void {
  // A record that is missing is an order where the address names one.
  const isMissing = missingRecords.includes(safeString(response, 'err-code', ''));
  if (isMissing && url.includes('/order/orders/')) throw new OrderNotFound(message);
  if (safeString(response, 'order-state') === CANCELLING) throw new CancelPending(message);
}

export function checkEnvelope(exchange: Exchange, response: Dict, message: string): void {
  if (safeString(response, 'status') !== 'error') return;
  const exact = ['code', 'msg'].map((name) => safeString2(response, `err-${name}`, `err_${name}`));
  exchange.throwMatchedException(message, { broad: message, exact });
}

export function spotMarketTerms(exchange: Exchange, raw: Dict) {
  const baseId = safeString(raw, 'base-currency');
  const quoteId = safeString(raw, 'quote-currency');
  return {
    id: `${baseId}${quoteId}`,
    baseId,
    quoteId,
    active: safeString(raw, 'state') === 'online',
    maker: 0.002,
    taker: 0.002,
    precision: {
      price: exchange.safeTickSize(raw, 'price-precision'),
      amount: exchange.safeTickSize(raw, 'amount-precision'),
      cost: exchange.safeTickSize(raw, 'value-precision'),
    },
    limits: {
      amount: {
        min: exchange.safeNumber(raw, 'min-order-amt'),
        max: exchange.safeNumber(raw, 'max-order-amt'),
      },
      cost: { min: exchange.safeNumber(raw, 'min-order-value') },
    },
  };
}

export function readTradingLimits(exchange: Exchange, raw: Dict): Dict {
  const min = exchange.safeNumber(raw, 'limit-order-must-greater-than');
  const max = exchange.safeNumber(raw, 'limit-order-must-less-than');
  return { info: raw, limits: { amount: { min, max } } };
}

/** All of a ticker but its symbol and time. The best prices come alone, or in a list with their sizes. */
export function tickerTerms(raw: Dict): Dict {
  const [bid, bidVolume] = safeList(raw, 'bid', [raw.bid, raw.bidSize]);
  const [ask, askVolume] = safeList(raw, 'ask', [raw.ask, raw.askSize]);
  return {
    high: safeString(raw, 'high'),
    low: safeString(raw, 'low'),
    bid,
    bidVolume,
    ask,
    askVolume,
    open: safeString(raw, 'open'),
    close: safeString(raw, 'close'),
    baseVolume: safeString(raw, 'amount'),
    quoteVolume: safeString(raw, 'vol'),
    info: raw,
  };
}

export function readOrderBook(exchange: Exchange, response: Dict, market: Market): OrderBook {
  const { tick } = response;
  if (tick === undefined) {
    throw new ExchangeError(
      `${exchange.id} fetchOrderBook() returned unrecognized response: ${exchange.json(response)}`,
    );
  }
  if (!tick) {
    throw new BadSymbol(
      `${exchange.id} fetchOrderBook() returned empty response: ${exchange.json(response)}`,
    );
  }
  const timestamp = exchange.safeInteger(tick, 'ts') ?? exchange.safeInteger(response, 'ts');
  const book = exchange.parseOrderBook(tick, market.symbol, timestamp);
  return { ...book, nonce: exchange.safeInteger(tick, 'version') };
}

export const readCandle = (exchange: Exchange, raw: Dict): OHLCV => [
  exchange.safeTimestamp(raw, 'id'),
  exchange.safeNumber(raw, 'open'),
  exchange.safeNumber(raw, 'high'),
  exchange.safeNumber(raw, 'low'),
  exchange.safeNumber(raw, 'close'),
  exchange.safeNumber(raw, 'amount'),
];

/** Public trades come in batches, one for each order that took them. */
export const tradesOfBatches = (response: Dict): Dict[] =>
  safeRecords(response, 'data').flatMap((batch) => safeRecords(batch, 'data'));

/** The exchange often writes both into one word: "buy-limit". */
export function sideAndType(raw: Dict): { side: Str; type: Str } {
  const type = safeString(raw, 'type');
  if (type?.includes('-')) {
    const [side, ownType] = type.split('-');
    return { side, type: ownType };
  }
  return { side: safeString2(raw, 'direction', 'side'), type };
}

/** A trade whose fee is zero may have been paid for with points. */
export function feeOfTrade(exchange: Exchange, raw: Dict, cost: Str, currencyId: Str): Dict | undefined {
  const points = exchange.safeText(raw, 'filled-points');
  const pointsId = safeString(raw, 'fee-deduct-currency');
  if (points !== undefined && pointsId && exchange.omitZero(cost) === undefined) {
    return { cost: points, currency: exchange.safeCurrencyCode(pointsId) };
  }
  return cost === undefined ? undefined : { cost, currency: exchange.safeCurrencyCode(currencyId) };
}

/** What has been carried out of a spot order; some endpoints spell "filled" as "field". */
export const fillOfOrder = (raw: Dict) => ({
  filled: safeString2(raw, 'filled-amount', 'field-amount'),
  cost: safeString2(raw, 'filled-cash-amount', 'field-cash-amount'),
  feeCost: safeString2(raw, 'filled-fees', 'field-fees'),
});

/** The orders of a cancelled list: first those that are gone, then those that were refused or may be gone, too. */
export function readCancelResults(exchange: Exchange, lists: Dict): Order[] {
  const ids = safeString(lists, 'successes')?.split(',') ?? safeList(lists, 'success');
  return [
    ...exchange.itemsOf(ids).map((id) => exchange.safeOrder({ info: id, id, status: 'canceled' })),
    ...exchange.recordsOf(exchange.safeList2(lists, 'errors', 'failed')).map((raw) =>
      exchange.safeOrder({
        info: raw,
        id: safeString2(raw, 'order-id', 'order_id'),
        clientOrderId: safeString(raw, 'client-order-id'),
        status: exchange.statusOfRefusal(raw) && 'failed',
      }),
    ),
  ];
}

/** A cancel of all open orders is answered with counts alone. Where none of them got through, the orders stay open. */
export function checkCancelCounts(exchange: Exchange, counts: Dict): void {
  if (safeInteger(counts, 'success-count', 0) > 0 || safeInteger(counts, 'failed-count', 0) === 0) return;
  throw new ExchangeError(`${exchange.id} cancelAllOrders() could not cancel the orders that are still open`);
}

/** The currency's entry with what the raw one adds. Loans and interest stand below zero. */
export function withBalancePart(raw: Dict, currencyId: string, entries: Dict): BalanceEntry {
  const entry: Dict = safeDict(entries, currencyId, {});
  const type = safeString(raw, 'type');
  if (type === 'trade') entry.free = safeString(raw, 'balance');
  if (type === 'frozen') entry.used = safeString(raw, 'balance');
  if (type === 'loan' || type === 'interest') {
    entry.debt = Precise.stringAdd(entry.debt ?? '0', Precise.stringAbs(safeString(raw, 'balance')));
  }
  return entry;
}

/** The entries of an account by code: what is free and what is frozen stands in parts of their own. */
export function foldBalanceParts(exchange: Exchange, account: unknown, fold = withBalancePart): Dict {
  const entriesById: Dict = {};
  for (const raw of safeRecords(account, 'list')) {
    const id = safeString(raw, 'currency', '');
    entriesById[id] = fold(raw, id, entriesById);
  }
  const balance: Dict = {};
  for (const [id, entry] of Object.entries(entriesById)) {
    exchange.addBalanceEntry(balance, exchange.safeCurrencyCode(id), entry);
  }
  return balance;
}
