import { expect, test } from 'vitest';
import { hostPicker } from '../../server/upstreams.ts';

const spot = 'https://spot.test';
const futures = 'https://futures.test';
const web = 'https://web.test';

test('the hosts of one exchange are told apart by the endpoints of its adapter', () => {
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
  expect(Object.fromEntries(picked)).toEqual(hosts);
});

test('an adapter with one address for all its groups has one upstream', () => {
  const pickHost = hostPicker({
    urls: { api: { rest: 'https://{hostname}' } },
    hostname: 'one.test',
    api: { private: { post: ['order'] } },
  });
  expect(pickHost('POST', '/api/v5/order').href).toBe('https://one.test/');
});
