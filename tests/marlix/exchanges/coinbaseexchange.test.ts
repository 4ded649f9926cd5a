import { createHmac } from 'node:crypto';
import {
  AuthenticationError,
  ExchangeError,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { coinbaseexchange } from '../../../marlix/exchanges/coinbaseexchange/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: btoa('secret'), password: 'phrase' };
const symbol = 'BTC/USD';
const markets = [{ id: 'BTC-USD', symbol }];
const address = '0x52908400098527886E0F7030069857D2E4169EE7';

const second = Math.floor(now / 1000);
const signatureOf = (text: string) =>
  createHmac('sha256', 'secret').update(`${second}${text}`).digest('base64');
const accounts = [{ id: 'a1', currency: 'USD', available: '7', hold: '3', balance: '10' }];

const catalogue = {
  'GET /currencies': [
    { id: 'CGLD', status: 'online', supported_networks: [{ id: 'celo', status: 'online' }] },
    { id: 'USDC', supported_networks: [{ id: 'ethereum', contract_address: '0xa0' }, { id: 'solana' }] },
  ],
  'GET /products': [{ id: 'CGLD-USDC', status: 'online', base_increment: '0.1', quote_increment: '0.001' }],
};

testAdapter(coinbaseexchange, credentials, undefined, {
  'markets are named by their ids, networks by their unified codes': {
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: catalogue,
    returns: [
      { 'CELO/USDC': { active: true, taker: 0.006, precision: { amount: 0.1, price: 0.001 } } },
      { USDC: { networks: { ERC20: { id: 'ethereum', contract: '0xa0' }, SOL: { id: 'solana' } } } },
    ],
  },
  'a withdrawal goes out on the network that it names': {
    call: (exchange) => exchange.withdraw('USDC', 5, address, '77', { network: 'ERC20' }),
    dialogue: { ...catalogue, 'POST /withdrawals/crypto': { id: 'w1', amount: '5', currency: 'USDC' } },
    body: {
      currency: 'USDC',
      amount: 5,
      crypto_address: address,
      destination_tag: '77',
      network: 'ethereum',
    },
    returns: { id: 'w1', currency: 'USDC', amount: 5 },
  },
  'but never on one that its currency lacks': {
    call: (exchange) => exchange.withdraw('CELO', 5, address, undefined, { network: 'ERC20' }),
    dialogue: catalogue,
    throws: new NotSupported(),
  },
  'nor can it choose one on the way to an own account': {
    call: (exchange) =>
      exchange.withdraw('USDC', 5, address, undefined, { network: 'SOL', coinbase_account_id: 'a1' }),
    dialogue: catalogue,
    throws: new NotSupported(),
  },
  'a deposit address cannot be had on one of several networks': {
    call: (exchange) => exchange.createDepositAddress('USDC', { network: 'SOL' }),
    dialogue: catalogue,
    throws: new NotSupported(),
  },
});

testAdapter(coinbaseexchange, credentials, markets, {
  'the timestamp stays the second of the clock, however many requests it sees': {
    call: async (exchange) => (await exchange.fetchBalance()) && exchange.fetchBalance(),
    dialogue: { 'GET /accounts': accounts },
    headers: {
      'cb-access-key': 'key',
      'cb-access-passphrase': 'phrase',
      'cb-access-timestamp': `${second}`,
      'cb-access-sign': signatureOf('GET/accounts'),
    },
    returns: { USD: { free: 7, used: 3, total: 10 } },
  },
  'a new address has its tag and network': {
    call: (exchange) => exchange.createDepositAddress('USD'),
    dialogue: {
      'GET /coinbase-accounts': [{ id: 'c1', currency: 'USD' }],
      'POST /coinbase-accounts/c1/addresses': {
        address: 'rShared',
        address_info: { address: 'rShared', destination_tag: '77' },
        network: 'ripple',
      },
    },
    returns: { address: 'rShared', tag: '77', network: 'XRP' },
  },
  'the whole history of deposits is read back from an end': {
    call: (exchange) => exchange.fetchDeposits('USD', now - 1000, undefined, { paginate: true }),
    dialogue: {
      'GET /accounts': accounts,
      [`GET /accounts/a1/transfers?limit=100&after=${encodeURIComponent(new Date(now).toISOString())}&type=deposit`]:
        [{ id: 't1', type: 'deposit', created_at: new Date(now - 1).toISOString() }],
    },
    returns: [{ id: 't1', currency: 'USD' }],
  },
  'a query is signed; a fill keeps its side': {
    call: (exchange) => exchange.fetchMyTrades(symbol, undefined, 5, { until: 1000 }),
    dialogue: {
      'GET /fills?*': [
        { trade_id: 1, order_id: 'o1', side: 'buy', liquidity: 'M', fee: '0.4', usd_value: '99' },
      ],
    },
    headers: {
      'cb-access-sign': signatureOf(
        'GET/fills?product_id=BTC-USD&limit=5&end_date=1970-01-01T00%3A00%3A01.000Z',
      ),
    },
    returns: [
      { side: 'buy', takerOrMaker: 'maker', cost: 99, fee: { cost: 0.4, currency: 'USD', rate: 0.004 } },
    ],
  },
  'a public trade names the side of the maker': {
    call: (exchange) => exchange.fetchTrades(symbol),
    dialogue: { 'GET /products/BTC-USD/trades': [{ trade_id: 1, side: 'buy', price: '100', size: '2' }] },
    returns: [{ side: 'sell', cost: 200 }],
  },
  'a cancel carries its market in a signed body': {
    call: (exchange) => exchange.cancelOrderWithClientOrderId('c/1', symbol),
    dialogue: { 'DELETE /orders/client:c%2F1': '"o1"' },
    body: '{"product_id":"BTC-USD"}',
    headers: { 'cb-access-sign': signatureOf('DELETE/orders/client:c%2F1{"product_id":"BTC-USD"}') },
  },
  'a cancel of all orders names its market in the signed query': {
    call: (exchange) => exchange.cancelAllOrders(symbol),
    dialogue: { 'DELETE /orders?product_id=BTC-USD': ['o1'] },
    body: '',
    headers: { 'cb-access-sign': signatureOf('DELETE/orders?product_id=BTC-USD') },
  },
  'a secret that is no Base64 is a wrong login': {
    call: (exchange) => exchange.fetchBalance(),
    settings: { secret: '%%%' },
    dialogue: {},
    throws: new AuthenticationError('coinbaseexchange sign() invalid base64 secret'),
  },
  'no window is longer than 300 candles, and the end alone is one': {
    call: async (exchange) => [
      ...(await exchange.fetchOHLCV(symbol, '1m', 60_000, 500, { until: 86_400_000 })),
      ...(await exchange.fetchOHLCV(symbol, '1m', undefined, 2, { until: 180_000 })),
    ],
    dialogue: {
      'GET /products/BTC-USD/candles?granularity=60&start=1970-01-01T00%3A01%3A00.000Z&end=1970-01-01T05%3A00%3A59.999Z':
        [[60, 1, 4, 2, 3, 9]],
      'GET /products/BTC-USD/candles?granularity=60&start=1970-01-01T00%3A01%3A00.000Z&end=1970-01-01T00%3A02%3A59.999Z':
        [[120, 1, 4, 2, 3, 9]],
    },
    returns: [
      [60_000, 2, 4, 1, 3, 9],
      [120_000, 2, 4, 1, 3, 9],
    ],
  },
  '"PO" is no time in force but a flag': {
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { timeInForce: 'PO', triggerPrice: 95.004 }),
    dialogue: { 'POST /orders': { id: 'o1', status: 'done', done_reason: 'canceled' } },
    body: {
      type: 'limit',
      side: 'buy',
      product_id: 'BTC-USD',
      stop: 'entry',
      stop_price: '95',
      post_only: true,
      price: '100',
      size: '1',
    },
    returns: { id: 'o1', status: 'canceled' },
  },
  'a market buy with a price goes by its cost': {
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 0.07, 100),
    dialogue: { 'POST /orders': { id: 'o1' } },
    body: { type: 'market', side: 'buy', product_id: 'BTC-USD', funds: '7' },
  },
  'a sale by its amount': {
    call: (exchange) => exchange.createOrder(symbol, 'market', 'sell', 0.07, 100),
    dialogue: { 'POST /orders': { id: 'o1' } },
    body: { type: 'market', side: 'sell', product_id: 'BTC-USD', size: '0.07' },
  },
  'a market order that should wait is not placed at once': {
    call: (exchange) => exchange.createOrder(symbol, 'market', 'sell', 1, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'orders that are done, but not settled, are not open, and take no place among them': {
    call: (exchange) => exchange.fetchOpenOrders(symbol, undefined, 1),
    dialogue: {
      'GET /orders?product_id=BTC-USD&limit=100': [
        { id: 'o1', status: 'done' },
        { id: 'o2', status: 'open' },
      ],
    },
    returns: [{ id: 'o2' }],
  },
  'the ledger is that of the account of the currency': {
    call: (exchange) => exchange.fetchLedger('USD'),
    dialogue: {
      'GET /accounts': accounts,
      'GET /accounts/a1/ledger?start_date=1970-01-02T00%3A00%3A00.000Z': [
        { id: 1, amount: '-5', balance: '10', type: 'match', details: { order_id: 'o1' } },
      ],
    },
    returns: [{ direction: 'out', amount: 5, before: 15, after: 10, type: 'trade', referenceId: 'o1' }],
  },
  'a withdrawal takes its currency from its account, and is told without its fee': {
    call: (exchange) => exchange.fetchWithdrawals(),
    dialogue: {
      'GET /accounts': accounts,
      'GET /transfers?type=withdraw': [
        {
          id: 'w1',
          account_id: 'a1',
          type: 'withdraw',
          amount: '0.3',
          completed_at: 'then',
          details: { fee: '0.1' },
        },
      ],
    },
    returns: [
      { type: 'withdrawal', currency: 'USD', amount: 0.2, status: 'ok', fee: { cost: 0.1, currency: 'USD' } },
    ],
  },
  ...Object.fromEntries(
    (
      [
        [404, { message: 'NotFound' }, new OrderNotFound('coinbaseexchange NotFound')],
        [400, { message: 'size is too small. Minimum size is 1' }, new InvalidOrder()],
        [400, 'no', new ExchangeError('coinbaseexchange no')],
        [401, { message: 'no' }, new AuthenticationError()],
        [200, { message: 'no' }, new ExchangeError('coinbaseexchange {"message":"no"}')],
      ] as const
    ).map(([status, body, throws]) => [
      `${status} ${JSON.stringify(body)} raises ${throws.name}`,
      {
        call: (exchange: coinbaseexchange) => exchange.fetchOrder('o1'),
        dialogue: { 'GET /orders/o1': reply({ status, body }) },
        throws,
      },
    ]),
  ),
});
