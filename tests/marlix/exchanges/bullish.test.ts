import { createHash, createHmac } from 'node:crypto';
import { vi } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadSymbol,
  InvalidAddress,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { bullish } from '../../../marlix/exchanges/bullish/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const DAY = 86_400_000;
const keys = { apiKey: 'key', secret: 'secret' };
const signedIn = {
  ...keys,
  token: 't0',
  options: { tokenExpires: now + DAY, tradingAccountId: '1', authorizer: 'a1' },
};
const markets = [{ id: 'BTCUSDC', symbol: 'BTC/USDC' }];

const signatureOf = (text: string) => createHmac('sha256', 'secret').update(text).digest('hex');
const stamp = `${now}${now * 1000}`;
const pair = { baseSymbol: 'BTC', quoteSymbol: 'USDC', settlementAssetSymbol: 'USDC' };
const instructions = [
  { network: 'EOS', address: 'eos-address', memo: '7' },
  { network: 'ETH', address: '0xabc' },
];
const tradeOfMoment = (id: number) => ({
  tradeId: String(id),
  createdAtTimestamp: now - 90 * DAY + 60_000,
});
const fullPage = {
  data: [1, 2, 3, 4, 5].map(tradeOfMoment),
  links: { next: '/trading-api/v1/trades?_pageSize=5&_nextPage=a%3D' },
};
const cancel = '{"commandType":"V3CancelOrder","symbol":"BTCUSDC","orderId":"5","tradingAccountId":"1"}';

testAdapter(bullish, keys, undefined, {
  'markets of four kinds; one of an unknown kind gives way to the spot market': {
    call: async (exchange) => Object.values(await exchange.loadMarkets()),
    dialogue: {
      'GET /trading-api/v1/assets': [],
      'GET /trading-api/v1/markets': [
        { ...pair, symbol: 'BTCUSDC', marketType: 'SPOT', quantityPrecision: 4, minCostLimit: '5' },
        { ...pair, symbol: 'BTC-USDC-NEW', marketType: 'NEW' },
        { ...pair, symbol: 'BTC-USDC-PERP', marketType: 'PERPETUAL', settlementAssetSymbol: 'BTC' },
        {
          ...pair,
          symbol: 'BTC-USDC-20250328',
          marketType: 'DATED_FUTURE',
          expiryDatetime: '2025-03-28T08:00:00Z',
        },
        {
          ...pair,
          symbol: 'BTC-USDC-20250328-60000-P',
          marketType: 'OPTION',
          optionType: 'PUT',
          optionStrikePrice: '60000.0',
        },
      ],
    },
    returns: [
      { symbol: 'BTC/USDC', id: 'BTCUSDC', precision: { amount: 0.0001 }, limits: { cost: { min: 5 } } },
      { symbol: 'BTC/USDC:BTC', swap: true, inverse: true },
      { symbol: 'BTC/USDC:USDC-250328', future: true, linear: true, expiry: Date.UTC(2025, 2, 28, 8) },
      { symbol: 'BTC/USDC:USDC-250328-60000-P', optionType: 'put', strike: 60000 },
    ],
  },
  "the first login waits for the exchange's time": {
    call: (exchange) => exchange.fetchAccounts(),
    settings: { options: { adjustForTimeDifference: true } },
    dialogue: {
      'GET /trading-api/v1/time': { timestamp: now - 9000 },
      'GET /trading-api/v1/assets': [],
      'GET /trading-api/v1/markets': [],
      'GET /trading-api/v1/users/hmac/login': reply({
        expects: { headers: { 'bx-timestamp': `${now - 9000}` } },
        body: { token: 't1' },
      }),
      'GET /trading-api/v1/accounts/trading-accounts': [],
    },
  },
});

testAdapter(bullish, keys, markets, {
  'the first balance signs in and finds the primary account; what is locked comes on top': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /trading-api/v1/users/hmac/login': reply({
        expects: {
          headers: {
            'bx-public-key': 'key',
            'bx-signature': signatureOf(`${stamp}GET/trading-api/v1/users/hmac/login`),
          },
        },
        body: { token: 't1' },
      }),
      'GET /trading-api/v1/accounts/trading-accounts': [
        { tradingAccountId: '8', tradingAccountName: 'Other' },
        { tradingAccountId: '9', tradingAccountName: 'Primary Account' },
      ],
      'GET /trading-api/v1/accounts/asset?tradingAccountId=9': [
        { assetSymbol: 'BTC', availableQuantity: '10', lockedQuantity: '2', borrowedQuantity: '3' },
      ],
    },
    headers: { authorization: 'Bearer t1', 'bx-nonce': `${now * 1000 + 2}` },
    returns: { BTC: { free: 10, used: 2, total: 12, debt: 3 } },
  },
  'a primary account may have a name of its own': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /trading-api/v1/users/hmac/login': { token: 't1' },
      'GET /trading-api/v1/accounts/trading-accounts': [
        { tradingAccountId: '8', tradingAccountName: 'Grid', isPrimaryAccount: 'false' },
        { tradingAccountId: '9', tradingAccountName: 'Savings', isPrimaryAccount: 'true' },
      ],
      'GET /trading-api/v1/accounts/asset?tradingAccountId=9': [],
    },
  },
  'an only account needs no mark': {
    call: (exchange) => exchange.loadAccount(),
    settings: { token: 't0' },
    dialogue: { 'GET /trading-api/v1/accounts/trading-accounts': [{ tradingAccountId: '8' }] },
    returns: '8',
  },
  'of several accounts without a mark, the caller chooses one': {
    call: (exchange) => exchange.loadAccount(),
    settings: { token: 't0' },
    dialogue: {
      'GET /trading-api/v1/accounts/trading-accounts': [{ tradingAccountId: '8' }, { tradingAccountId: '9' }],
    },
    throws: new ArgumentsRequired(),
  },
  'a login without a token is a failed one': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /trading-api/v1/users/hmac/login': {} },
    throws: new AuthenticationError(),
  },
});

testAdapter(bullish, signedIn, markets, {
  'a token is renewed once it has expired': {
    call: async (exchange) => {
      const first = await exchange.handleToken();
      vi.setSystemTime(now + DAY + 1);
      return [first, await exchange.handleToken()];
    },
    dialogue: { 'GET /trading-api/v1/users/hmac/login': { token: 't1' } },
    returns: ['t0', 't1'],
  },
  'once a token was refused, calls that start together log in once; a late refusal of it ends nothing': {
    call: async (exchange) => {
      const refusal = await exchange.fetchBalance().catch((error) => error.constructor);
      await Promise.all([exchange.fetchBalance(), exchange.fetchBalance()]);
      exchange.handleErrors(401, '', '', 'GET', {}, '', undefined, { Authorization: 'Bearer t0' });
      return [refusal, await exchange.handleToken()];
    },
    dialogue: {
      'GET /trading-api/v1/accounts/asset?tradingAccountId=1': inTurn(
        reply({ status: 401 }),
        reply({ expects: { headers: { authorization: 'Bearer t1' } }, body: [] }),
        [],
      ),
      // A second login would have another nonce.
      'GET /trading-api/v1/users/hmac/login': reply({
        expects: { headers: { 'bx-nonce': `${now * 1000 + 1}` } },
        body: { token: 't1' },
      }),
    },
    returns: [AuthenticationError, 't1'],
  },
  'a path is signed with its placeholders': {
    call: (exchange) => exchange.fetchOrder('5'),
    dialogue: {
      'GET /trading-api/v2/orders/5?tradingAccountId=1': {
        orderId: '5',
        symbol: 'BTCUSDC',
        type: 'POST_ONLY',
        status: 'CLOSED',
        statusReason: 'User cancelled',
      },
    },
    headers: { 'bx-signature': signatureOf(`${stamp}GET/trading-api/v2/orders/{orderId}`) },
    returns: { symbol: 'BTC/USDC', type: 'limit', postOnly: true, status: 'canceled' },
  },
  'of a command the digest is signed': {
    call: (exchange) => exchange.cancelOrder('5', 'BTC/USDC', { rateLimitToken: 'r' }),
    dialogue: { 'POST /trading-api/v2/command': { orderId: '5' } },
    body: cancel,
    headers: {
      'bx-ratelimit-token': 'r',
      'bx-signature': signatureOf(
        createHash('sha256').update(`${stamp}POST/trading-api/v2/command${cancel}`).digest('hex'),
      ),
    },
  },
  'a limit order has a price, also while it waits': {
    call: (exchange) => exchange.createOrder('BTC/USDC', 'limit', 'sell', 1, undefined, { triggerPrice: 95 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a look at another account does not send later orders there': {
    call: async (exchange) => {
      await exchange.fetchBalance({ tradingAccountId: '2', code: 'BTC' });
      return exchange.createOrder('BTC/USDC', 'limit', 'sell', 1, 90, {
        triggerPrice: 95.004,
        timeInForce: 'ioc',
      });
    },
    dialogue: {
      'GET /trading-api/v1/accounts/asset/BTC?tradingAccountId=2': {},
      'POST /trading-api/v2/orders': { orderId: '5' },
    },
    body: {
      commandType: 'V3CreateOrder',
      tradingAccountId: '1',
      symbol: 'BTCUSDC',
      type: 'STOP_LIMIT',
      side: 'SELL',
      quantity: '1',
      price: '90',
      stopPrice: '95',
      timeInForce: 'IOC',
    },
  },
  'a market order cannot wait for a trigger': {
    call: (exchange) => exchange.createOrder('BTC/USDC', 'market', 'buy', 1, undefined, { triggerPrice: 95 }),
    dialogue: {},
    throws: new NotSupported('bullish createOrder() does not support market trigger orders'),
  },
  'a change by client id names no other order': {
    call: (exchange) =>
      exchange.editOrder('5', 'BTC/USDC', 'limit', 'buy', undefined, 90, {
        clientOrderId: '7',
        postOnly: true,
      }),
    dialogue: { 'POST /trading-api/v2/command': { clientOrderId: '7' } },
    body: {
      commandType: 'V1AmendOrder',
      tradingAccountId: '1',
      symbol: 'BTCUSDC',
      type: 'POST_ONLY',
      price: '90',
      clientOrderId: '7',
    },
  },
  'orders that ended more than a day ago are in the history; their fee is told as a rate': {
    call: async (exchange) => [
      await exchange.fetchClosedOrders(undefined, now - DAY),
      await exchange.fetchCanceledOrders(undefined, now - DAY - 1),
      await exchange.fetchClosedOrders(undefined, now - 2 * DAY, undefined, { method: 'privateGetV2Orders' }),
    ],
    dialogue: {
      'GET /trading-api/v2/orders?_pageSize=100&tradingAccountId=1&status=CLOSED&*': [],
      'GET /trading-api/v2/history/orders?_pageSize=100&tradingAccountId=1&status=CANCELLED&*': [
        { orderId: '5', symbol: 'BTCUSDC', createdAtTimestamp: now, quoteAmount: '50000', quoteFee: '0.001' },
      ],
    },
    returns: [[], [{ fee: { rate: 0.001, cost: undefined, currency: 'USDC' } }], []],
  },
  'so are those that ended at any time': {
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDC'),
    dialogue: {
      'GET /trading-api/v2/history/orders?symbol=BTCUSDC&tradingAccountId=1&status=CLOSED': [
        { orderId: '4', createdAtTimestamp: now - 7 * DAY, status: 'CLOSED' },
      ],
    },
    returns: [{ id: '4' }],
  },
  'orders that have ended are two lists': {
    call: (exchange) => exchange.fetchCanceledAndClosedOrders('BTC/USDC', undefined, 2),
    dialogue: {
      'GET /trading-api/v2/history/orders?*&status=CLOSED': [
        { orderId: '4', createdAtTimestamp: now, status: 'CLOSED' },
        { orderId: '1', createdAtTimestamp: now - 3, status: 'CLOSED' },
      ],
      'GET /trading-api/v2/history/orders?*&status=CANCELLED': [
        { orderId: '3', createdAtTimestamp: now - 1, status: 'CANCELLED' },
        { orderId: '2', createdAtTimestamp: now - 2, status: 'CANCELLED' },
      ],
    },
    returns: [
      { id: '3', status: 'canceled' },
      { id: '4', status: 'closed' },
    ],
  },
  'a history since a time begins with the oldest record, and candles end with the page': {
    call: async (exchange) => [
      await exchange.fetchMyTrades(undefined, now - DAY, 1),
      await exchange.fetchOHLCV('BTC/USDC', '1m', now - DAY, 1, { until: now }),
    ],
    dialogue: {
      'GET /trading-api/v1/history/trades?_pageSize=100&tradingAccountId=1&*': [
        { tradeId: '2', createdAtTimestamp: now - 1 },
        { tradeId: '1', createdAtTimestamp: now - 2 },
      ],
      'GET /trading-api/v1/markets/BTCUSDC/candle?timeBucket=1m&_pageSize=100&*=2025-01-01T03%3A04%3A05.678Z&*=2025-01-01T04%3A44%3A05.678Z':
        [],
    },
    returns: [[{ id: '1' }], []],
  },
  'pages walk back a week at a time, in the account that was asked for': {
    call: (exchange) =>
      exchange.fetchMyTrades(undefined, undefined, undefined, { paginate: true, tradingAccountId: '2' }),
    dialogue: {
      'GET /trading-api/v1/history/trades?_pageSize=100&tradingAccountId=2&*=2024-12-26T03%3A04%3A05.678Z&*=2025-01-02T03%3A04%3A05.678Z':
        [{ tradeId: '1', createdAtTimestamp: Date.UTC(2025, 0, 1) }],
      'GET /trading-api/v1/history/trades?_pageSize=100&tradingAccountId=2&*=2024-12-24T23%3A59%3A59.999Z&*=2024-12-31T23%3A59%3A59.999Z':
        [],
    },
    returns: [{ id: '1' }],
  },
  'a history begins 90 days ago at the earliest, and a moment longer than a page is read by its cursor': {
    call: (exchange) =>
      exchange.fetchTrades('BTC/USDC', now - 91 * DAY, undefined, {
        paginate: true,
        until: now - 90 * DAY + 60_000,
        maxEntriesPerRequest: 5,
      }),
    dialogue: {
      'GET /trading-api/v1/history/markets/BTCUSDC/trades?_pageSize=5&_metaData=true&_nextPage=a%3D&*': {
        data: [tradeOfMoment(6)],
        links: { previous: '/trading-api/v1/trades?_previousPage=b' },
      },
      'GET /trading-api/v1/history/markets/BTCUSDC/trades?_pageSize=5&_metaData=true&*=2024-10-04T03%3A05%3A05.677Z&*=2024-10-04T03%3A05%3A05.679Z':
        inTurn(fullPage, fullPage),
    },
    returns: ['1', '2', '3', '4', '5', '6'].map((id) => ({ id })),
  },
  'a deposit address is that of the network asked for, else of the default one': {
    call: async (exchange) => [
      await exchange.fetchDepositAddress('USDC', { network: 'EOS' }),
      await exchange.fetchDepositAddress('USDC'),
    ],
    dialogue: { 'GET /trading-api/v1/wallets/deposit-instructions/crypto/USDC': instructions },
    returns: [
      { address: 'eos-address', tag: '7' },
      { address: '0xabc', network: 'ERC20' },
    ],
  },
  'and never that of another': {
    call: (exchange) => exchange.fetchDepositAddress('USDC', { network: 'SOL' }),
    dialogue: { 'GET /trading-api/v1/wallets/deposit-instructions/crypto/USDC': instructions },
    throws: new InvalidAddress(),
  },
  'a withdrawal repeats in its body when and by whom it was signed': {
    call: (exchange) => exchange.withdraw('USDC', 5, 'destination', undefined, { network: 'ERC20' }),
    dialogue: { 'POST /trading-api/v1/wallets/withdrawal': { custodyTransactionId: 'w1' } },
    body: {
      command: {
        commandType: 'V1Withdrawal',
        destinationId: 'destination',
        symbol: 'USDC',
        network: 'ETH',
        quantity: '5',
      },
      timestamp: `${now}`,
      nonce: `${now * 1000}`,
      authorizer: 'a1',
    },
    headers: { 'bx-timestamp': `${now}`, 'bx-nonce': `${now * 1000}` },
    returns: { id: 'w1', currency: 'USDC' },
  },
  'a withdrawal that had to wait is as old as its signature': {
    call: (exchange) => {
      exchange.throttle = async () => void vi.setSystemTime(now + 60_000);
      return exchange.withdraw('USDC', 5, 'destination', undefined, { network: 'ERC20' });
    },
    settings: { ...signedIn, enableRateLimit: true },
    dialogue: { 'POST /trading-api/v1/wallets/withdrawal': { custodyTransactionId: 'w1' } },
    body: new RegExp(`"timestamp":"${now + 60_000}","nonce":"${(now + 60_000) * 1000}"`),
    headers: { 'bx-timestamp': `${now + 60_000}` },
  },
  'deposits and withdrawals may come as a bare list': {
    call: (exchange) => exchange.fetchDepositsWithdrawals(),
    dialogue: {
      'GET /trading-api/v1/wallets/transactions': [{ custodyTransactionId: 'd1', direction: 'DEPOSIT' }],
    },
    returns: [{ id: 'd1', type: 'deposit' }],
  },
  'a transfer is told by its acknowledgement': {
    call: (exchange) => exchange.transfer('USDC', 5, '1', '2'),
    dialogue: {
      'POST /trading-api/v2/command': { message: 'Command acknowledged - TransferAsset' },
    },
    returns: { status: 'pending', amount: 5, fromAccount: '1', toAccount: '2' },
  },
  'the name of an error counts before its code': {
    call: (exchange) => exchange.fetchOrder('5'),
    dialogue: { 'GET /trading-api/v2/orders/5*': { errorCode: 2001, errorCodeName: 'AN_INVALID_SYMBOL' } },
    throws: new BadSymbol(),
  },
  'a code alone is enough': {
    call: (exchange) => exchange.cancelOrder('5', 'BTC/USDC'),
    dialogue: { 'POST /trading-api/v2/command': reply({ status: 404, body: { errorCode: 3002 } }) },
    throws: new OrderNotFound(),
  },
});
