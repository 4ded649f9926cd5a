import { createHmac } from 'node:crypto';
import { AuthenticationError, BadRequest, BadResponse, NotSupported } from '../../../marlix/base/errors.ts';
import { coinbaseinternational } from '../../../marlix/exchanges/coinbaseinternational/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const login = { apiKey: 'key', secret: btoa('secret'), password: 'phrase' };
const symbol = 'BTC/USDC:USDC';
const markets = [
  { id: 'BTC-PERP', symbol },
  { id: 'ETH-PERP', symbol: 'ETH/USDC:USDC' },
];
const address = '0x52908400098527886E0F7030069857D2E4169EE7';

const second = Math.floor(now / 1000);
const signatureOf = (text: string) =>
  createHmac('sha256', 'secret').update(`${second}${text}`).digest('base64');

const instrument = { base_asset_name: 'BTC', quote_asset_name: 'USDC', trading_state: 'TRADING' };
const networks = {
  'GET /api/v1/assets/USDC/networks': [
    { asset_name: 'USDC', network_name: 'ethereum', network_arn_id: 'arn/eth' },
    { asset_name: 'USDC', network_name: 'solana', network_arn_id: 'arn/sol', is_default: true },
  ],
};
const withdrawal = { portfolio: 'p1', type: 'send', asset: 'USDC', currency: 'USDC', address, amount: 5 };
const fill = (fill_id: string, market: string) => ({
  fill_id,
  symbol: market,
  event_time: '2025-01-01T00:00:00Z',
});

testAdapter(coinbaseinternational, login, undefined, {
  'what is not spot is a swap': {
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /api/v1/assets': [{ asset_name: 'BTC', status: 'ACTIVE' }],
      'GET /api/v1/instruments': [
        { ...instrument, symbol: 'BTC-USDC', type: 'SPOT' },
        { ...instrument, symbol: 'BTC-PERP', type: 'PERP', position_limit_qty: '20', quote_increment: '0.1' },
      ],
    },
    headers: { 'cb-version': '2018-05-30' },
    returns: {
      'BTC/USDC': { spot: true, active: true },
      [symbol]: { linear: true, contractSize: 1, precision: { cost: 0.1 }, limits: { amount: { max: 20 } } },
    },
  },
});

testAdapter(coinbaseinternational, login, markets, {
  'the default portfolio is remembered; a parameter holds for its call only': {
    call: async (exchange) => {
      await exchange.fetchBalance();
      await exchange.fetchBalance({ portfolio: 'p0' });
      return [exchange.options.portfolio, await exchange.fetchBalance()];
    },
    dialogue: {
      'GET /api/v1/portfolios': [{ portfolio_id: 'p0' }, { portfolio_id: 'p1', is_default: true }],
      'GET /api/v1/portfolios/p0/balances': [],
      'GET /api/v1/portfolios/p1/balances': [{ asset_name: 'USDC', quantity: '10', hold: '3' }],
    },
    returns: ['p1', { USDC: { free: 7, used: 3, total: 10 } }],
  },
});

testAdapter(coinbaseinternational, { ...login, options: { portfolio: 'p1' } }, markets, {
  'the query is not signed, and since only filters open orders': {
    call: (exchange) => exchange.fetchOpenOrders(symbol, Date.UTC(2025, 0, 1)),
    dialogue: {
      'GET /api/v1/orders?portfolio=p1&result_offset=0&instrument=BTC-PERP&result_limit=100': {
        results: [
          { order_id: 1, submit_time: '2024-12-31T00:00:00Z' },
          { order_id: 2, submit_time: '2025-01-02T00:00:00Z' },
        ],
      },
    },
    headers: {
      'cb-access-key': 'key',
      'cb-access-passphrase': 'phrase',
      'cb-access-sign': signatureOf('GET/api/v1/orders'),
    },
    returns: [{ id: '2' }],
  },
  'a cancel carries its fields in the query and in the signed body': {
    call: (exchange) => exchange.cancelOrder('1'),
    dialogue: { 'DELETE /api/v1/orders/1?portfolio=p1': { order_id: 1, order_status: 'CANCELED' } },
    body: '{"portfolio":"p1"}',
    headers: { 'cb-access-sign': signatureOf('DELETE/api/v1/orders/1{"portfolio":"p1"}') },
    returns: { id: '1', status: 'canceled' },
  },
  'a market order with a trigger is a lasting stop order, and reads as a market order': {
    call: (exchange) => exchange.createStopMarketOrder(symbol, 'sell', 1, 95.004),
    dialogue: { 'POST /api/v1/orders': { order_id: 1, type: 'STOP', stop_price: '95.004' } },
    body: /^{"portfolio":"p1","client_order_id":"nfqkvdjp-\w{8}","side":"SELL","instrument":"BTC-PERP","size":"1","type":"STOP","stop_price":95.004,"tif":"GTC"}$/,
    returns: { id: '1', type: 'market', triggerPrice: 95.004 },
  },
  '"PO" is a flag beside the default time in force': {
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { timeInForce: 'PO' }),
    dialogue: { 'POST /api/v1/orders': { order_id: 1 } },
    body: /"type":"LIMIT","price":100,"post_only":true,"tif":"GTC"}$/,
  },
  'a change names the client id as the exchange calls it': {
    call: (exchange) =>
      exchange.editOrder('1', symbol, 'limit', 'buy', 2, undefined, { clientOrderId: 'c1' }),
    dialogue: { 'PUT /api/v1/orders/1': { order_id: 1 } },
    body: { portfolio: 'p1', client_order_id: 'c1', size: '2' },
  },
  'paging steps by the size of its pages, and goes on past a page of other markets': {
    call: (exchange) =>
      exchange.fetchMyTrades(symbol, undefined, undefined, { paginate: true, maxEntriesPerRequest: 1 }),
    dialogue: {
      'GET /api/v1/portfolios/fills?result_offset=0&result_limit=1': { results: [fill('1', 'ETH-PERP')] },
      'GET /api/v1/portfolios/fills?result_offset=1&result_limit=1': { results: [fill('2', 'BTC-PERP')] },
      'GET /api/v1/portfolios/fills?result_offset=2&result_limit=1': { results: [] },
    },
    returns: [{ id: '2' }],
  },
  'a withdrawal takes the default network, or the named one under either code; only its nonce grows': {
    call: async (exchange) => {
      await exchange.withdraw('USDC', 5, address);
      return exchange.withdraw('USDC', 5, address, undefined, { network: 'ETH' });
    },
    dialogue: {
      ...networks,
      'POST /api/v1/transfers/withdraw': inTurn(
        reply({
          expects: { body: { ...withdrawal, network_arn_id: 'arn/sol', nonce: second } },
          body: { idem: 'w1' },
        }),
        { idem: 'w2' },
      ),
    },
    body: { ...withdrawal, network_arn_id: 'arn/eth', nonce: second + 1 },
    headers: { 'cb-access-timestamp': `${second}` },
    returns: { id: 'w2', type: 'withdrawal', currency: 'USDC' },
  },
  'a network that the currency does not list is not sent': {
    call: (exchange) => exchange.createDepositAddress('USDC', { network: 'TRC20' }),
    dialogue: networks,
    throws: new NotSupported(),
  },
  'nor is one that contradicts the given id': {
    call: (exchange) =>
      exchange.withdraw('USDC', 5, address, undefined, { network: 'SOL', network_arn_id: 'arn/eth' }),
    dialogue: networks,
    throws: new BadRequest(),
  },
  'deposits are those of the currency that was asked for': {
    call: (exchange) => exchange.fetchDeposits('USDC', undefined, 500),
    dialogue: {
      'GET /api/v1/transfers?result_offset=0&result_limit=100&type=DEPOSIT': {
        results: [
          { transfer_uuid: 't1', asset: 'BTC' },
          {
            transfer_uuid: 't2',
            asset: 'USDC',
            status: 'FAILED',
            network_name: 'ethereum',
            to_portfolio: { id: 'p1' },
          },
        ],
      },
    },
    returns: [{ id: 't2', type: 'deposit', status: 'canceled', network: 'ERC20', addressTo: 'p1' }],
  },
  'a page of funding payments is not the last before the deposits': {
    call: (exchange) =>
      exchange.fetchDepositsWithdrawals(undefined, undefined, undefined, {
        paginate: true,
        maxEntriesPerRequest: 1,
      }),
    dialogue: {
      'GET /api/v1/transfers?result_offset=0&result_limit=1': {
        results: [{ transfer_uuid: 't2', transfer_type: 'FUNDING' }],
      },
      'GET /api/v1/transfers?result_offset=1&result_limit=1': {
        results: [{ transfer_uuid: 't1', transfer_type: 'WITHDRAW', txn_hash: '0x1' }],
      },
      'GET /api/v1/transfers?result_offset=2&result_limit=1': { results: [] },
    },
    returns: [{ id: 't1', type: 'withdrawal', txid: '0x1' }],
  },
  'a funding payment belongs to its own market': {
    call: (exchange) => exchange.fetchFundingHistory(symbol, undefined, 1),
    dialogue: {
      'GET /api/v1/transfers?type=FUNDING&result_limit=100': {
        results: [
          { transfer_uuid: 't1', instrument_symbol: 'BTC-PERP' },
          { transfer_uuid: 't2', instrument_symbol: 'ETH-PERP' },
        ],
      },
    },
    returns: [{ id: 't1', symbol }],
  },
  'transfers are chosen by their last change, but a history by the first': {
    call: (exchange) =>
      exchange.fetchTransfers('USDC', 1700000000000, undefined, { paginate: true, until: 1700000009000 }),
    dialogue: {
      'GET /api/v1/transfers?time_from=2023-11-14T22%3A13%3A19.999Z&time_to=2025-01-02T03%3A04%3A05.678Z&type=INTERNAL&result_limit=100':
        {
          results: [
            { transfer_uuid: 't2', asset: 'USDC', created_at: '2023-11-14T22:13:22Z' },
            { transfer_uuid: 't1', asset: 'USDC', created_at: '2023-11-14T22:13:18Z' },
          ],
        },
    },
    returns: [{ id: 't2' }],
  },
  'a transfer is done or has failed, as the answer says': {
    call: async (exchange) => [
      await exchange.transfer('USDC', 5, 'p1', 'p2'),
      await exchange.transfer('USDC', 5, 'p1', 'p2'),
    ],
    dialogue: { 'POST /api/v1/portfolios/transfer': inTurn({ success: true }, { success: false }) },
    body: { asset: 'USDC', amount: 5, from: 'p1', to: 'p2' },
    returns: [{ status: 'ok' }, { status: 'failed' }],
  },
  'an answer that says neither is no proof': {
    call: (exchange) => exchange.transfer('USDC', 5, 'p1', 'p2'),
    dialogue: { 'POST /api/v1/portfolios/transfer': {} },
    throws: new BadResponse(),
  },
  'a title is an error, whatever the status': {
    call: (exchange) => exchange.fetchPositions(),
    dialogue: { 'GET /api/v1/portfolios/p1/positions': { title: 'ip not allowed' } },
    throws: new AuthenticationError('coinbaseinternational {"title":"ip not allowed"}'),
  },
});
