/*
 * Checks which upstream host a request is sent to when an exchange spreads its API over several.
 * Two tests feed `hostPicker` small made-up adapter descriptions, so each rule of choice shows by
 * itself. The last one asks `createUpstreams` about requests to real exchanges. Only the chosen
 * address is compared; the tests send none of these requests themselves.
 */
import { expect, test } from 'vitest';
import { createUpstreams, hostPicker } from '../../server/upstreams.ts';

const spot = 'https://spot.test';
const futures = 'https://futures.test';
const web = 'https://web.test';

test('the hosts of one exchange are told apart by the endpoints of its adapter', () => {
  // Groups overlap on purpose: `market/allTickers` stands under both `public` and `web`, and
  // `orders/{id}` under both `public` and `futures`. Endpoints are given both as lists and as
  // objects with the path as key, and both forms must be read.
  const pickHost = hostPicker({
    hostname: 'spot.test',
    urls: {
      api: {
        public: 'https://{hostname}',
        futures: { private: futures },
        contract: 'https://{hostname}',
        web: `${web}/open/api/v2`,
      },
      hostnames: { contract: { linear: 'contract.test' } },
    },
    api: {
      public: { get: { 'market/allTickers': 1, 'orders/{id}': 1, 'book/level{level}_{limit}': 1 } },
      futures: {
        private: {
          get: ['allTickers', 'orders/{id}', 'orders/open', 'contracts/active'],
          post: ['orders/{id}'],
        },
      },
      contract: { public: { linear: { get: ['v5/summary.json'] } } },
      web: { get: { 'market/allTickers': 1 } },
    },
  });
  // A fixed path beats a placeholder: `orders/open` goes to futures although `orders/{id}` of the
  // spot host would fit it. The last entry shows that the dot in `summary.json` stands for itself,
  // so `summaryXjson` falls to the spot host.
  const hosts = {
    'GET /api/v1/market/allTickers': spot,
    'GET /api/v1/allTickers': futures,
    'GET /open/api/v2/market/allTickers': web,
    'GET /api/v3/book/level2_100': spot,
    'GET /api/v1/contracts/active': futures,
    // Both hosts know this one, and the first in the description takes it.
    'GET /api/v1/orders/7': spot,
    'GET /api/v1/orders/open': futures,
    'POST /api/v1/orders/7': futures,
    'GET /v5/summary.json': 'https://contract.test',
    'GET /v5/summaryXjson': spot,
  };
  const picked = Object.keys(hosts).map((request) => {
    const [method = '', path = ''] = request.split(' ');
    return [request, pickHost(method, path).origin];
  });
  // Comparing the whole table at once lets a failure show every wrong host together.
  expect(Object.fromEntries(picked)).toEqual(hosts);
});

test('an adapter with one address for all its groups has one upstream', () => {
  const pickHost = hostPicker({
    urls: { api: { rest: 'https://{hostname}' } },
    hostname: 'one.test',
    api: { private: { post: ['order'] } },
  });
  // The group is called `private` here and the address `rest`, yet the single address is found.
  expect(pickHost('POST', '/api/v5/order').href).toBe('https://one.test/');
});

test('what the app asks of exchanges with several hosts reaches the right one', async () => {
  const hosts = {
    'kucoin GET /api/ua/v2/account/mode': 'https://api.kucoin.com',
    'kucoin GET /api/v2/symbols': 'https://api.kucoin.com',
    'kucoin GET /api/v1/contracts/active': 'https://api-futures.kucoin.com',
    'kucoin GET /api/v1/market/allTickers': 'https://api.kucoin.com',
    'kucoin GET /api/v1/accounts': 'https://api.kucoin.com',
    'mexc GET /api/v3/capital/config/getall': 'https://api.mexc.com',
    'mexc GET /api/v1/contract/detail': 'https://api.mexc.com',
    'mexc GET /api/v3/ticker/24hr': 'https://api.mexc.com',
    'htx GET /v2/reference/currencies': 'https://api.huobi.pro',
    'htx GET /linear-swap-api/v1/swap_contract_info': 'https://api.hbdm.com',
    'htx GET /api/v1/contract_contract_info': 'https://api.hbdm.com',
    'htx GET /market/tickers': 'https://api.huobi.pro',
    'htx GET /v1/account/accounts/2/balance': 'https://api.huobi.pro',
    'cryptocom GET /exchange/v1/public/get-tickers': 'https://api.crypto.com',
    'cryptocom POST /exchange/v1/private/user-balance': 'https://api.crypto.com',
  };
  const findUpstream = createUpstreams();
  for (const [request, host] of Object.entries(hosts)) {
    const [exchange, method, path] = request.split(' ') as [string, string, string];
    // The request stands on both sides so that a failure names it. An exchange without an upstream
    // gives undefined here and fails the comparison instead of throwing.
    expect([request, (await findUpstream(exchange, method, path))?.origin]).toEqual([request, host]);
  }
});
