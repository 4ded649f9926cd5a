/*
 * Checks the exchange classes of both registries against what they say of themselves: order, ids,
 * `has` flags, page sizes and error tables. For the flags, `brokenClaims` picks the names that are
 * operations, and `refuses` finds out whether each has a working body, running only those left to
 * the base class. The REST test skips streamed operations and the test of the streams takes them
 * up.
 */
import { describe, expect, test } from 'vitest';
import { BaseError, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { isRefusal, unwrapped } from '../../../marlix/base/wrapping.ts';
import { entriesOf, probesOf } from '../registries.ts';

/** Flags that name a property of the exchange, not an operation. */
const properties = new Set(
  'publicAPI privateAPI CORS sandbox spot margin swap future option postOnly ws'.split(' '),
);
const isStreamed = (operation: string) => /^(un)?watch|Ws$/i.test(operation);

/**
 * Compared without its wrapper; an override is a different function, even if it only calls the
 * base.
 */
const isOfBase = (exchange: Dict, operation: string) =>
  unwrapped(exchange[operation]) === (Exchange.prototype as Dict)[operation];

/**
 * A plain `Error`, so that `refuses` can tell a call that got as far as another operation from a
 * `NotSupported`.
 */
const reached = () => Promise.reject(new Error('handed on'));

/** Whether the operation ends in a plain refusal, also where the base would hand it to others that are missing. */
async function refuses(exchange: Exchange, operation: string): Promise<boolean> {
  const body = (exchange as Dict)[operation];
  if (typeof body !== 'function' || isRefusal(body)) return true;
  // A body of the adapter's own counts as working without being called.
  if (!isOfBase(exchange, operation)) return false;
  const probe: Dict = Object.create(exchange);
  for (const other of ['loadMarkets', ...Object.keys(exchange.has)]) {
    // Operations that are not offered keep their bodies, so a base method that hands on to one of
    // them can still end in `NotSupported`.
    if (other !== operation && exchange.offers(other)) probe[other] = reached;
  }
  // Set whatever `has` says, so a body that loads the markets first stops here and counts as
  // working.
  probe.loadMarkets = reached;
  try {
    await probe[operation]('BTC/USDT', 'limit', 'buy', 1, 1);
    return false;
  } catch (error) {
    // Other errors, such as one over these arguments, mean that there is a body.
    return error instanceof NotSupported;
  }
}

function errorClassesIn(table: unknown): unknown[] {
  // An entry may be a class with its message.
  if (Array.isArray(table) && typeof table[1] === 'string') return [table[0]];
  // Nested tables are flattened: { a: X, b: { c: [Y, 'text'] } } gives [X, Y]. A missing table
  // gives [undefined], which the test reports.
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

test.each(['exchanges', 'pro'] as const)('the registry of %s is in alphabetical order', (registry) => {
  const ids = entriesOf(registry).map(([id]) => id);
  // An empty registry would pass the comparison of the order.
  expect(ids).not.toEqual([]);
  expect(ids).toEqual(ids.toSorted());
});

const streamingIds = new Set(entriesOf('pro').map(([id]) => id));

describe.each(await probesOf('exchanges'))('%s', (id, { ExchangeClass }) => {
  const exchange = new ExchangeClass();

  test('carries its id, and tells whether it has streams', () => {
    expect(
      [exchange.id, ExchangeClass.name, exchange.pro],
      'the class and `id` are named like the file; `pro: true` stands in the REST description if there are streams',
    ).toEqual([id, id, streamingIds.has(id)]);
  });

  test('has a working body for every operation that it claims', async () => {
    const broken = await brokenClaims(exchange, (name) => !isStreamed(name));
    expect(
      broken,
      'claimed in `has`, but only refused: write the operation, or take the claim back with lacks()',
    ).toEqual([]);
  });

  const picksOrders = ['fetchOpenOrders', 'fetchClosedOrders'].some(
    (name) => exchange.offers(name) && isOfBase(exchange, name),
  );
  test.runIf(picksOrders)('tells how many orders a page holds, out of which the base picks some', () => {
    const { most, usual } = exchange.listRules.fetchOrders ?? {};
    expect(most ?? usual ?? 0, 'listRules.fetchOrders needs `most`, or `usual`').toBeGreaterThan(0);
  });

  test('maps its error codes to classes of the tree', () => {
    // `BaseError` itself is a stranger too, as its prototype is no instance of itself.
    const strangers = errorClassesIn([exchange.exceptions, exchange.httpExceptions]).filter(
      (entry) => !(typeof entry === 'function' && entry.prototype instanceof BaseError),
    );
    expect(strangers, 'the error tables map to classes of base/errors.ts').toEqual([]);
  });
});

describe.each(await probesOf('pro'))('%s streams', (id, { ExchangeClass: StreamingClass }) => {
  const exchange = new StreamingClass();

  test('carry the id of their exchange', () => {
    expect(
      [exchange.id, StreamingClass.name, exchange.has.ws],
      'the class is named like the file, and extends the REST adapter; `has` of the streams names `ws`',
    ).toEqual([id, id, true]);
  });

  test('have a working body for everything that they claim', async () => {
    const base = new Exchange();
    // What a plain `Exchange` offers is left out, so only claims that the adapter's classes add
    // are tried.
    const broken = await brokenClaims(exchange, (name) => isStreamed(name) && !base.offers(name));
    expect(
      broken,
      'claimed in `has`, but only refused: write the operation, or take the claim back with lacks()',
    ).toEqual([]);
  });
});
