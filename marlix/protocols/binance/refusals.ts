// Refusals of the form { code, msg }, which name the market's rule that an order breaks: binance, bitrue, tokocrypto.
import { DDoSProtection, ExchangeError, InvalidOrder, MarginModeAlreadySet } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { Dict } from '../../base/records.ts';
import { noteOpenOutcome, wasTurnedAway } from '../../base/refusals.ts';

/** The key is unknown, or not allowed from this address. */
const REJECTED_KEY = '-2015';

interface Dialect {
  /** Asked before the adapter's own `exceptions`. */
  ownTables?: { exact?: Dict; broad?: Dict };
  /** What stands before the body when a key that has worked is rejected. */
  banWords?: string;
}

/** The first step of `handleErrors`: what status and text tell, whether the body is JSON or not. */
export function checkStatusAndFilters(
  exchange: Exchange,
  httpCode: number,
  reason: string,
  body: string,
  invalidValue = 'invalid value',
): void {
  if (httpCode === 418 || httpCode === 429) {
    throw new DDoSProtection(`${exchange.id} ${httpCode} ${reason} ${body}`);
  }
  if (httpCode < 400) return;
  const explanations: Dict = {
    'Price * QTY is zero or less': 'order cost = amount * price is zero or less',
    LOT_SIZE: 'order amount should be evenly divisible by lot size',
    PRICE_FILTER: `order price is invalid, i.e. exceeds allowed price precision, exceeds min price or max price limits or is ${invalidValue} in general, use this.priceToPrecision (symbol, amount)`,
  };
  const filter = exchange.findBroadlyMatchedKey(explanations, body);
  if (filter) throw new InvalidOrder(`${exchange.id} ${explanations[filter]} ${body}`);
}

/**
 * The second step: raises by the message, else by the code. Success has the code 200 or 0, or none: with that and a
 * failure, an order or a payment may have been carried out.
 */
export function checkCodeAndMessage(
  exchange: Exchange,
  response: unknown,
  body: string,
  { ownTables = {}, banWords = '' }: Dialect = {},
): void {
  const { id, exceptions } = exchange;
  const isSuccess = exchange.safeBool(response, 'success', true);
  // A refusal may be wrapped in another, as JSON text.
  const refusal =
    (isSuccess ? undefined : exchange.parseJson(exchange.safeString(response, 'msg'))) ?? response;
  const text = exchange.safeText(refusal, 'msg');
  const code = exchange.safeText(refusal, 'code');
  const tables = [ownTables, exceptions];
  const saysDone = code === undefined ? isSuccess : code === '200' || Number(code) === 0;
  try {
    for (const { exact } of tables) exchange.throwExactlyMatchedException(exact, text, `${id} ${text}`);
    for (const { broad } of tables) exchange.throwBroadlyMatchedException(broad, text, `${id} ${text}`);
  } catch (failure) {
    if (saysDone && !wasTurnedAway(failure)) noteOpenOutcome(failure as object);
    throw failure;
  }
  if (saysDone) return;

  if (code === REJECTED_KEY && exchange.options.hasAlreadyAuthenticatedSuccessfully) {
    throw new DDoSProtection(`${id} ${banWords}${body}`);
  }
  const message = `${id} ${body}`;
  if (text === 'No need to change margin type.') throw new MarginModeAlreadySet(message);
  for (const { exact } of tables) exchange.throwExactlyMatchedException(exact, code, message);
  throw new ExchangeError(message);
}
