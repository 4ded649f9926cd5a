import { isDeepStrictEqual } from 'node:util';
import { describe, expect, test } from 'vitest';
import { BadResponse, BaseError, NotSupported } from '../../marlix/base/errors.ts';
import { Exchange } from '../../marlix/base/exchange.ts';
import { isRefusal } from '../../marlix/base/exchange/markets/operations.ts';
import type { Dict } from '../../marlix/base/records.ts';
import { exchangeClassesById, pro } from '../../marlix/registry.ts';
import { completeMarket, outcomeOf } from './harness.ts';

/** Flags that name a property of the exchange, not an operation. */
const properties = new Set('publicAPI privateAPI CORS sandbox spot margin swap future option ws'.split(' '));
const isStreamed = (operation: string) => /^(un)?watch|Ws$/i.test(operation);

/** Claims of an exchange that its operations do not keep. */
const knownExceptions: { [id: string]: string[] } = { htx: ['fetchPositionHistory'] };

const reached = () => Promise.reject(new Error('handed on'));

/** Whether the operation ends in a plain refusal, also where the base would hand it to others that are missing. */
async function refuses(exchange: Exchange, operation: string): Promise<boolean> {
  const body = (exchange as Dict)[operation];
  if (typeof body !== 'function' || isRefusal(body)) return true;
  if (body !== (Exchange.prototype as Dict)[operation]) return false;
  const probe: Dict = Object.create(exchange);
  for (const other of ['loadMarkets', ...Object.keys(exchange.has)]) {
    if (other !== operation && exchange.offers(other)) probe[other] = reached;
  }
  probe.loadMarkets = reached;
  try {
    await probe[operation]('BTC/USDT', 'limit', 'buy', 1, 1);
    return false;
  } catch (error) {
    return error instanceof NotSupported;
  }
}

function errorClassesIn(table: unknown): unknown[] {
  return typeof table === 'object' && table !== null ? Object.values(table).flatMap(errorClassesIn) : [table];
}

async function brokenClaims(exchange: Exchange, isMeant: (operation: string) => boolean): Promise<string[]> {
  const claims = Object.keys(exchange.has).filter(
    (name) => exchange.offers(name) && !properties.has(name) && isMeant(name),
  );
  const broken = [];
  for (const claim of claims) if (await refuses(exchange, claim)) broken.push(claim);
  return broken;
}

test.each([Object.keys(exchangeClassesById), pro.exchanges])(
  'a registry is in alphabetical order',
  (...ids) => {
    expect(ids).toEqual(ids.toSorted());
  },
);

describe.each(Object.entries(exchangeClassesById))('%s', (id, ExchangeClass) => {
  const exchange: Exchange = new ExchangeClass();

  test('carries its id', () => {
    expect([exchange.id, ExchangeClass.name]).toEqual([id, id]);
  });

  test('has a working body for every operation that it claims', async () => {
    const broken = await brokenClaims(exchange, (name) => !isStreamed(name));
    expect(broken).toEqual(knownExceptions[id] ?? []);
  });

  test('maps its error codes to classes of the tree', () => {
    const strangers = errorClassesIn([exchange.exceptions, exchange.httpExceptions]).filter(
      (entry) => !(typeof entry === 'function' && entry.prototype instanceof BaseError),
    );
    expect(strangers).toEqual([]);
  });
});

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
  const probe: Dict = Object.create(exchange);
  probe.uuid = probe.uuid16 = () => 'random';
  probe.request = async (path: string, _api: string, method: string, request: unknown) => {
    if (method === 'GET') return {};
    placed = [path, JSON.parse(JSON.stringify(request))];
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
      expect(await requestOf(exchange, symbol, type, {})).toBeInstanceOf(Array);
      for (const [wish, beside = {}] of wishes) {
        if (idleWishes[type]!.some((name) => name in wish)) continue;
        const without = await requestOf(exchange, symbol, type, beside);
        const request = await requestOf(exchange, symbol, type, { ...beside, ...wish });
        if (request instanceof Error) continue;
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

describe.each(pro.exchanges)('%s streams', (id) => {
  const StreamingClass: typeof Exchange = (pro as Dict)[id];
  const exchange = new StreamingClass();

  test('carry the id of their exchange', () => {
    expect([exchange.id, StreamingClass.name, exchange.has.ws]).toEqual([id, id, true]);
  });

  test('have a working body for everything that they claim', async () => {
    const base = new Exchange();
    expect(await brokenClaims(exchange, (name) => isStreamed(name) && !base.offers(name))).toEqual([]);
  });
});
