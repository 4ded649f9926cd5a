// Leverage, margin type and isolated margin of futures that tell a `positionSide`: binance, aster and bitrue.
import { BadRequest } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, Leverage, MarginModification, Market, Str } from '../../base/records.ts';
import { withDatetimes } from '../../base/support/completion.ts';
import { safeInteger, safeString, safeStringLower, safeText } from '../../base/support/index.ts';

export const ADD = 1;
export const REDUCE = 2;
export type MarginChange = typeof ADD | typeof REDUCE;

const marginTypes = { CROSS: 'CROSSED', CROSSED: 'CROSSED', ISOLATED: 'ISOLATED' };

export function checkLeverage(exchange: Exchange, leverage: number): void {
  if (leverage >= 1 && leverage <= 125) return;
  throw new BadRequest(`${exchange.id} leverage should be between 1 and 125`);
}

export function marginTypeOf(exchange: Exchange, marginMode: string): string {
  const marginType = safeString(marginTypes, marginMode.toUpperCase());
  if (marginType !== undefined) return marginType;
  throw new BadRequest(`${exchange.id} marginMode must be either isolated or cross`);
}

/** In hedged mode an entry tells the leverage of its own side only. */
export function leverageBySide(raw: Dict): Pick<Leverage, 'longLeverage' | 'shortLeverage'> {
  const side = safeStringLower(raw, 'positionSide') || 'both';
  const leverage = safeInteger(raw, 'leverage');
  return {
    longLeverage: side === 'both' || side === 'long' ? leverage : undefined,
    shortLeverage: side === 'both' || side === 'short' ? leverage : undefined,
  };
}

/** What the history is asked for: "add", "reduce", or without a type both. */
export const marginChangeOf = (type: Str) => (type ? (type === 'add' ? ADD : REDUCE) : undefined);

/** The answer to a change has no id: its code or its amount shows that it was made. */
export function requireMarginChange(exchange: Exchange, kind: MarginChange, response: Dict): void {
  const operation = kind === ADD ? 'addMargin' : 'reduceMargin';
  exchange.requireProof(operation, exchange.safeString2(response, 'code', 'amount'));
}

/** Reads that answer, or an entry of the history. */
export function parseMarginChange(exchange: Exchange, raw: Dict, market: Market): MarginModification {
  return withDatetimes({
    info: raw,
    symbol: market.symbol,
    type: safeInteger(raw, 'type') === ADD ? 'add' : 'reduce',
    marginMode: 'isolated',
    amount: exchange.safeNumber(raw, 'amount'),
    code: safeString(raw, 'asset'),
    total: undefined,
    status: (safeText(raw, 'code') ?? '200') === '200' ? 'ok' : 'failed',
    timestamp: safeInteger(raw, 'time'),
  }) as MarginModification;
}
