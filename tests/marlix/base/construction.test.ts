import { describe, expect, test } from 'vitest';
import { AuthenticationError, ExchangeError, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';

class venue extends Exchange {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      rateLimit: 50,
      has: { fetchTickers: 'emulated', fetchOrders: false },
      urls: { api: { rest: 'https://api.test' }, test: { rest: 'https://sandbox.test' } },
      api: {
        public: { get: [' v5/market/tickers '] },
        private: {
          v1: { Post: { 'order/{id}': { cost: 5, extra: 1 } } },
          get: { 'v5/account/wallet-balance': 2 },
        },
      },
      options: { fetchMarkets: { types: ['spot'], limit: 5 }, networks: { TRC20: 'TRX' } },
    });
  }

  override async fetchBalance(): Promise<any> {
    return 'own';
  }

  override async request(...values: unknown[]): Promise<unknown> {
    return values;
  }
}

class subvenue extends venue {
  override describe(): Dict {
    return this.deepExtend(super.describe(), { id: 'subvenue', api: { public: { get: ['time'] } } });
  }
}

describe('settings', () => {
  test('dictionaries are merged, other values replace, absent ones are ignored', () => {
    const exchange = new venue({
      timeout: 45000,
      rateLimit: 0,
      enableRateLimit: false,
      password: undefined,
      origin: null,
      options: { fetchMarkets: { types: ['linear'] }, networks: { ERC20: 'ETH' } },
    });
    expect(exchange).toMatchObject({
      timeout: 45000,
      rateLimit: 0,
      enableRateLimit: false,
      origin: '*',
      options: {
        fetchMarkets: { types: ['linear'], limit: 5 },
        networksById: { TRX: 'TRC20', ETH: 'ERC20' },
      },
    });
    expect(new venue({ options: { fetchMarkets: ['spot'] } }).options.fetchMarkets).toEqual(['spot']);
    expect(new venue({ options: { networks: { TRON: 'TRX' } } }).options.networksById.TRX).toBe('TRON');
  });

  test('what one instance changes, no other sees', () => {
    const first = new venue({ options: { networks: { X: 'x' } } });
    first.urls.api.rest = '/proxy/venue';
    first.options.fetchMarkets.types.push('swap');
    first.has.fetchTicker = false;
    first.commonCurrencies.XBT = 'XBT';
    const second = new venue();
    expect([
      second.urls.api.rest,
      second.options.fetchMarkets.types,
      second.options.networks,
      second.has.fetchTicker,
      second.commonCurrencies.XBT,
    ]).toEqual(['https://api.test', ['spot'], { TRC20: 'TRX' }, true, 'BTC']);
  });

  test('a missing rate limit is refused', () => {
    expect(() => new venue({ rateLimit: -1 })).toThrow(
      new ExchangeError('venue.rateLimit property is not configured'),
    );
  });
});

test('members have a second name; that of a value keeps the default, that of an operation the own form', async () => {
  const exchange: Dict = new subvenue();
  expect([exchange.rateLimit, exchange.rate_limit, await exchange.fetch_balance()]).toEqual([
    50,
    2000,
    'own',
  ]);
  expect([
    exchange.hasFetchTickers,
    exchange.hasFetchOrders,
    exchange.hasPublicAPI,
    exchange.hasWithdraw,
  ]).toEqual([true, false, true, false]);
});

test('endpoint operations tell path, group, method and cost', async () => {
  const exchange: Dict = new venue();
  const nothing = [undefined, undefined];
  expect(await exchange.publicGetV5MarketTickers({ a: 1 })).toEqual([
    'v5/market/tickers',
    'public',
    'GET',
    { a: 1 },
    ...nothing,
    {},
    {},
  ]);
  expect(await exchange.private_v1_post_order_id([1], { b: 2 })).toEqual([
    'order/{id}',
    ['private', 'v1'],
    'POST',
    [1],
    ...nothing,
    { cost: 5, extra: 1 },
    { b: 2 },
  ]);
  expect(await exchange.privateGetV5AccountWalletBalance()).toEqual([
    'v5/account/wallet-balance',
    'private',
    'GET',
    {},
    ...nothing,
    { cost: 2 },
    {},
  ]);
  expect([exchange.publicGetTime, typeof (new subvenue() as Dict).publicGetTime]).toEqual([
    undefined,
    'function',
  ]);
  expect(() => new venue({ api: { public: { get: { time: 'yes' } } } })).toThrow(
    new NotSupported(
      'venue defineRestApi() API format is not supported, API leafs must strings, objects or numbers',
    ),
  );
});

test('the option sandboxMode and the addresses go together', () => {
  const exchange = new venue({ options: { sandboxMode: true, sandbox: false } });
  expect([exchange.urls.api.rest, exchange.options.sandboxMode]).toEqual(['https://sandbox.test', true]);
  exchange.setSandboxMode(false);
  expect([exchange.urls.api.rest, exchange.options.sandboxMode]).toEqual(['https://api.test', false]);
});

test('what a file of settings says of the sandbox must not lead to production', () => {
  const slips: Dict[] = [{ sandbox: 'true' }, { testnet: 1 }, { options: { sandboxMode: 'false' } }];
  for (const settings of slips) {
    expect(() => new venue(settings)).toThrow('must be true or false');
  }
  expect(new venue({ sandboxMode: true }).isSandboxModeEnabled).toBe(true);
  for (const settings of [{ sandbox: '', options: null }, { options: { testnet: null } }] as Dict[]) {
    expect(new venue(settings).isSandboxModeEnabled).toBe(false);
  }
});

test('the sandbox, switched on twice, still leads back to production', () => {
  const exchange = new venue({ sandbox: true, options: { testnet: true } });
  expect([exchange.urls.api.rest, exchange.isSandboxModeEnabled]).toEqual(['https://sandbox.test', true]);
  expect(() => exchange.enableDemoTrading(true)).toThrow(NotSupported);
  exchange.setSandboxMode(false);
  expect([exchange.urls.api.rest, exchange.isSandboxModeEnabled]).toEqual(['https://api.test', false]);
  expect(() => new Exchange({ sandbox: true })).toThrow(
    new NotSupported('Exchange does not have a sandbox URL'),
  );
});

test('demo trading needs an address of its own', () => {
  const exchange = new venue();
  expect(() => exchange.enableDemoTrading(true)).toThrow(NotSupported);
  expect([exchange.urls.api.rest, exchange.options.enableDemoTrading]).toEqual([
    'https://api.test',
    undefined,
  ]);
  exchange.urls.demo = 'https://demo.test';
  exchange.enableDemoTrading(true);
  exchange.enableDemoTrading(true);
  expect(exchange.urls.api).toBe('https://demo.test');
  exchange.enableDemoTrading(false);
  expect(exchange.urls.api.rest).toBe('https://api.test');
  const wish = { enableDemoTrading: true };
  for (const settings of [wish, { options: wish }]) {
    expect(() => new venue(settings)).toThrow(NotSupported);
    expect(new venue({ urls: { demo: 'https://demo.test' }, ...settings }).urls.api).toBe(
      'https://demo.test',
    );
  }
});

test('the first missing credential is named', () => {
  const exchange = new venue({ apiKey: 'key' });
  expect(() => exchange.checkRequiredCredentials()).toThrow(
    new AuthenticationError('venue requires "secret" credential'),
  );
  expect(exchange.checkRequiredCredentials(false)).toBe(false);
});

test('the small services', () => {
  const exchange = new venue({ hostname: 'host.test' });
  expect(
    ['4.5.59', '4.4.99', '3.9.0', '4.5.60', '5.0.0'].map((version) =>
      exchange.checkRequiredVersion(version, false),
    ),
  ).toEqual([true, true, true, false, false]);
  expect(exchange.implodeHostname('https://api.{hostname}/{hostname}')).toBe(
    'https://api.host.test/host.test',
  );
  // The example of the Python manual.
  expect(exchange.uuid5('6ba7b810-9dad-11d1-80b4-00c04fd430c8', 'python.org')).toBe(
    '886313e1-3b8a-5372-9b90-0c9aee199e5d',
  );
});
