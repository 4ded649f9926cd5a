/*
 * Places orders on the registered exchange classes with `request` replaced, and compares what
 * would be sent. `requestOf` captures the order with and without a wish; if both are the same, or
 * the wish still travels under our name, it was lost, while a raised error counts as an open
 * refusal. A last test answers success without an id and demands `BadResponse`.
 */
import { isDeepStrictEqual } from 'node:util';
import { describe, expect, test } from 'vitest';
import { BadResponse } from '../../marlix/base/errors.ts';
import type { Exchange } from '../../marlix/base/exchange.ts';
import type { Dict } from '../../marlix/base/records.ts';
import { exchangeClassesById } from '../../marlix/registry.ts';
import { completeMarket, outcomeOf } from './harness.ts';

/** What decides when an order is filled and what it leaves behind, and what it is tried on top of. */
const wishes: [wish: Dict, beside?: Dict][] = [
  [{ triggerPrice: 90.5 }],
  [{ triggerPrice: 90.5 }, { triggerDirection: 'ascending' }],
  [{ stopPrice: 90.5 }],
  [{ stopLossPrice: 90.5 }],
  [{ takeProfitPrice: 90.5 }],
  [{ stopLoss: { triggerPrice: 90.5 } }],
  [{ takeProfit: { triggerPrice: 90.5 } }],
  [{ stopLoss: { triggerPrice: 80.5 } }, { triggerPrice: 90.5, triggerDirection: 'ascending' }],
  [{ stopLoss: { triggerPrice: 80.5 } }, { trailingPercent: 5.5 }],
  [{ trailingAmount: 5.5 }],
  [{ trailingPercent: 5.5 }],
  [{ trailingTriggerPrice: 95.5 }, { trailingPercent: 5.5 }],
  [{ postOnly: true }],
  [{ postOnly: true }, { triggerPrice: 90.5 }],
  [{ timeInForce: 'FOK' }],
  [{ timeInForce: 'FOK' }, { stopLossPrice: 90.5 }],
  [{ clientOrderId: '123' }],
  [{ cost: 50.5 }],
  [{ test: true }],
];
/** Terms that change nothing about such an order. */
const idleWishes: { [type: string]: string[] } = { market: ['timeInForce'], limit: ['cost'] };

/** The request that places the order, or why there is none. */
async function requestOf(exchange: Exchange, symbol: string, type: string, params: Dict): Promise<unknown> {
  let placed: unknown;
  // Inherits from the exchange, so the replacements below stay on the probe and the shared
  // exchange keeps its own methods.
  const probe: Dict = Object.create(exchange);
  // Random ids would make any two requests differ, and a lost wish would then look like one that
  // was sent.
  probe.uuid = probe.uuid16 = () => 'random';
  probe.request = async (path: string, _api: string, method: string, request: unknown) => {
    if (method === 'GET') return {};
    // The JSON round trip drops fields that are undefined, so they cannot pass for a difference.
    placed = [path, JSON.parse(JSON.stringify(request))];
    // Ends `createOrder` before it reads an answer; `placed` is set by then and wins over this
    // error.
    throw new Error('placed');
  };
  const { error } = await outcomeOf(() => probe.createOrder(symbol, type, 'buy', 2, 100, params));
  return placed ?? error;
}

/** Whether a value travels under a name that only we know: what an exchange reads under the same name is text. */
const isLeftOver = (request: unknown, wish: Dict): boolean =>
  typeof request === 'object' &&
  request !== null &&
  Object.entries(request).some(
    ([name, value]) =>
      (name in wish && name !== 'postOnly' && typeof value !== 'string') || isLeftOver(value, wish),
  );

describe.each(Object.entries(exchangeClassesById))('an order on %s', (_id, ExchangeClass) => {
  const exchange: Exchange = new ExchangeClass({ accounts: [{ id: '1', type: 'spot' }] });
  const symbols = [exchange.has.spot && 'BTC/USDT', exchange.has.swap && 'BTC/USDT:USDT'].filter(
    Boolean,
  ) as string[];
  exchange.setMarkets(symbols.map((symbol) => completeMarket({ id: symbol, symbol, info: {} }, exchange)));

  test.each(symbols)('never loses silently what decides its fate: %s', async (symbol) => {
    const lost = [];
    for (const type of ['limit', 'market']) {
      // If the bare order failed too, each wish could be skipped as refused and the test would
      // pass without comparing anything.
      expect(await requestOf(exchange, symbol, type, {})).toBeInstanceOf(Array);
      for (const [wish, beside = {}] of wishes) {
        if (idleWishes[type]!.some((name) => name in wish)) continue;
        // The baseline keeps `beside`, so a difference comes from the wish alone: a stop loss is
        // compared with the same order trailing by 5.5.
        const without = await requestOf(exchange, symbol, type, beside);
        const request = await requestOf(exchange, symbol, type, { ...beside, ...wish });
        if (request instanceof Error) continue;
        // `cost: 50.5` sent on as a number under `cost` is lost; as the text '50.5' it is not.
        if (isDeepStrictEqual(request, without) || isLeftOver(request, wish)) lost.push([type, wish, beside]);
      }
    }
    expect(lost).toEqual([]);
  });

  test.each(symbols)('is not reported as placed without an id: %s', async (symbol) => {
    const probe: Dict = Object.create(exchange);
    probe.request = async () => ({ success: true, data: {}, result: {} });
    await expect(probe.createOrder(symbol, 'limit', 'buy', 2, 100)).rejects.toThrow(BadResponse);
  });
});
