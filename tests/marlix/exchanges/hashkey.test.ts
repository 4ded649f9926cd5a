/*
 * Runs the hashkey adapter through scripted dialogues: an entry makes its calls, gives the answers
 * to the requests and states the headers, body, result or error it expects. The first group builds
 * its markets from an exchange answer, while the second is handed two ready ones and goes straight
 * to the call under test. Expected signatures are computed here from the same secret and the
 * harness's clock, so a field that moves or changes breaks the match. Where the dialogue is empty,
 * the adapter has to refuse before it sends a request.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  InvalidNonce,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { hashkey } from '../../../marlix/exchanges/hashkey/index.ts';
import { now, outcomeOf, reply, testAdapter } from '../harness.ts';

/**
 * The secret must equal the one written into signatureOf, or no expected signature fits.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
const day = 86_400_000;
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
const markets = [
  { id: 'BTCUSDT', symbol: spot },
  { id: 'BTCUSDT-PERPETUAL', symbol: swap },
];

/**
 * The exact text is signed, so the order of the fields matters: the same fields in another order
 * give another signature.
 */
const signatureOf = (text: string) => createHmac('sha256', 'secret').update(text).digest('hex');
const signed = (text: string) => `${text}&signature=${signatureOf(text)}`;
/**
 * The timestamp stands first and the signature last, covering all that comes before it. The same
 * text serves as a query or as a form body.
 */
const form = (fields: string) => signed(`timestamp=${now}&${fields}`);
/**
 * Keys are unified network codes and ids are the exchange's chain names: coinWith('BTC', { BTC:
 * 'Bitcoin' }) has networks { BTC: { id: 'Bitcoin' } }.
 */
const coinWith = (code: string, chains: { [network: string]: string }) => ({
  id: code,
  code,
  networks: Object.fromEntries(Object.entries(chains).map(([network, id]) => [network, { id }])),
});
const limitBuy = { symbol: spot, type: 'limit', side: 'buy', amount: 1, price: 100 };

testAdapter(hashkey, credentials, undefined, {
  'a swap counts its limits in contracts, and a coin names its chains by unified codes': {
    // The currency is read after the awaited load, which fills it. One contract is 0.001 BTC, so
    // the step 0.001 becomes 1 contract and the maximum 10 becomes 10000. Leverage is the inverse
    // of the initial margin: 1 / 0.01 gives 100, and 1 / 0.3 = 3.33 is cut to 3. A maximum
    // withdrawal of '0' means no limit and comes out undefined.
    call: async (exchange) => ({ ...(await exchange.loadMarkets()), USDT: exchange.currency('USDT') }),
    dialogue: {
      'GET /api/v1/exchangeInfo': {
        coins: [
          { coinId: 'USDT', chainTypes: [{ chainType: 'Tron', withdrawFee: '1', maxWithdrawQuantity: '0' }] },
        ],
        symbols: [
          {
            symbol: 'BTCUSDT',
            baseAsset: 'BTC',
            quoteAsset: 'USDT',
            status: 'TRADING',
            filters: [{ filterType: 'LOT_SIZE', stepSize: '0.00001' }],
          },
        ],
        contracts: [
          {
            symbol: 'BTCUSDT-PERPETUAL',
            baseAsset: 'BTCUSDT-PERPETUAL',
            underlying: 'BTC',
            quoteAsset: 'USDT',
            marginToken: 'USDT',
            inverse: false,
            contractMultiplier: '0.001',
            filters: [{ filterType: 'LOT_SIZE', stepSize: '0.001', maxQty: '10' }],
            riskLimits: [{ initialMargin: '0.01' }, { initialMargin: '0.3' }],
          },
        ],
      },
    },
    returns: {
      [spot]: { spot: true, swap: false, active: true, taker: 0.0012, precision: { amount: 0.00001 } },
      [swap]: {
        linear: true,
        taker: 0.0006,
        precision: { amount: 1 },
        limits: { amount: { max: 10000 }, leverage: { min: 3, max: 100 } },
      },
      USDT: { networks: { TRC20: { id: 'Tron', fee: 1, limits: { withdraw: { max: undefined } } } } },
    },
  },
});

testAdapter(hashkey, credentials, markets, {
  'a query is signed with its time window, and the swap balance holds every margin currency': {
    // For USDT, used is positionMargin plus orderMargin, 3 + 1 = 4, which leaves 10 - 4 = 6 free.
    // The broker_sign header repeats the signature of the query, so it must cover recvWindow too.
    call: (exchange) => exchange.fetchBalance({ type: 'swap' }),
    settings: { options: { recvWindow: 7000 } },
    dialogue: {
      [`GET /api/v1/futures/balance?${form('recvWindow=7000')}`]: [
        { asset: 'USDT', balance: '10', positionMargin: '3', orderMargin: '1' },
        { asset: 'BTC', balance: '2', positionMargin: '0', orderMargin: '0' },
      ],
    },
    headers: {
      'x-hk-apikey': 'key',
      'input-source': '10000700011',
      broker_sign: signatureOf(`timestamp=${now}&recvWindow=7000`),
    },
    returns: { USDT: { free: 6, used: 4, total: 10 }, BTC: { total: 2 } },
  },
  'ids are signed with plain commas, and an order that is gone does not hide the cancelled ones': {
    // The outer code '0000' only speaks for the request. Each order has its own code, so '0211'
    // makes order 2 rejected without raising an error.
    call: (exchange) => exchange.cancelOrders(['1', '2'], spot),
    dialogue: {
      'DELETE /api/v1/spot/cancelOrderByIds': {
        code: '0000',
        result: [
          { orderId: '1', code: '0000' },
          { orderId: '2', code: '0211' },
        ],
      },
    },
    body: form('ids=1,2'),
    returns: [
      { id: '1', status: 'canceled' },
      { id: '2', status: 'rejected' },
    ],
  },
  'a cancel is not done without the order in return': {
    // An empty answer proves nothing about the order, so it raises instead of reporting a cancel.
    // The trigger flag selects type=STOP.
    call: (exchange) => exchange.cancelOrder('1', swap, { trigger: true }),
    dialogue: { 'DELETE /api/v1/futures/order': {} },
    body: form('orderId=1&type=STOP&symbol=BTCUSDT-PERPETUAL'),
    throws: new BadResponse(),
  },
  'an error code counts under HTTP 200 too': {
    // The code in the body decides here, not the HTTP status: -1021 becomes InvalidNonce.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /api/v1/account?*': { code: -1021 } },
    throws: new InvalidNonce('hashkey {"code":-1021}'),
  },
  'a market buy goes to the endpoint that reads its quantity as it is meant': {
    // The same field, quantity, holds an amount of BTC at v1.1 and a cost in USDT at v1, so a
    // swapped path would spend the wrong sum. The cost 100.129 is cut to 100.12, not rounded up to
    // 100.13. The first body is checked by its reply, the second by the entry's own body.
    call: async (exchange) => {
      await exchange.createMarketBuyOrder(spot, 2);
      await exchange.createMarketBuyOrderWithCost(spot, 100.129);
    },
    dialogue: {
      'POST /api/v1.1/spot/order': reply({
        expects: { body: form('symbol=BTCUSDT&side=BUY&type=MARKET&quantity=2') },
        body: { orderId: '1' },
      }),
      'POST /api/v1/spot/order': { orderId: '2' },
    },
    body: form('symbol=BTCUSDT&side=BUY&type=MARKET&quantity=100.12'),
  },
  'a post-only stop order that closes a position': {
    // The price is 90 and the trigger 95.004, which is sent as 95. Post-only goes out as
    // LIMIT_MAKER but returns as MAKER, and both stand for PO. SELL_CLOSE splits into the side
    // sell and reduceOnly, and STOP with an input price is reported as a limit order.
    call: (exchange) =>
      exchange.createStopLimitOrder(swap, 'sell', 2, 90, 95.004, {
        reduceOnly: true,
        timeInForce: 'PO',
        clientOrderId: 'c1',
      }),
    dialogue: {
      'POST /api/v1/futures/order': {
        orderId: '1',
        type: 'STOP',
        side: 'SELL_CLOSE',
        price: '90',
        stopPrice: '95',
        timeInForce: 'MAKER',
        status: 'ORDER_NEW',
      },
    },
    body: form(
      'symbol=BTCUSDT-PERPETUAL&type=STOP&quantity=2&price=90&priceType=INPUT&side=SELL_CLOSE&timeInForce=LIMIT_MAKER&clientOrderId=c1&stopPrice=95',
    ),
    returns: {
      type: 'limit',
      side: 'sell',
      reduceOnly: true,
      timeInForce: 'PO',
      triggerPrice: 95,
      status: 'open',
    },
  },
  'post-only does not push an immediate time in force aside': {
    // IOC and post-only contradict each other, so the order is refused rather than one of them
    // being dropped.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 2, 90, { postOnly: true, timeInForce: 'IOC' }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a waiting limit order without a price does not become a market order': {
    // A trigger price does not stand in for the missing limit price.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'sell', 2, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a market order on a swap does not become a limit order by its price': {
    call: (exchange) => exchange.createOrder(swap, 'market', 'sell', 2, 90),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a batch travels as JSON, and its refused order stays beside the placed one': {
    // Only the timestamp in the query is signed; the JSON body is not. The refused order comes
    // back as a bare code, so its symbol and client id c2 must be taken from the request at the
    // same position. An order without a client id is given one.
    call: (exchange) => exchange.createOrders([limitBuy, { ...limitBuy, params: { clientOrderId: 'c2' } }]),
    dialogue: {
      [`POST /api/v1/spot/batchOrders?${signed(`timestamp=${now}`)}`]: {
        code: 0,
        result: [{ code: '0000', order: { orderId: '1', symbol: 'BTCUSDT' } }, { code: '-1141' }],
      },
    },
    headers: { 'content-type': 'application/json' },
    body: [
      expect.objectContaining({ symbol: 'BTCUSDT', quantity: '1', clientOrderId: expect.any(String) }),
      expect.objectContaining({ newClientOrderId: 'c2' }),
    ],
    returns: [{ id: '1' }, { status: 'rejected', symbol: spot, clientOrderId: 'c2' }],
  },
  'a batch does not mix spot and swap orders': {
    call: (exchange) => exchange.createOrders([limitBuy, { ...limitBuy, symbol: swap }]),
    dialogue: {},
    throws: new BadRequest(),
  },
  'a batch would spend the amount of a market buy': {
    // A market buy by amount is refused in a batch, where the quantity would be read as a cost.
    call: (exchange) => exchange.createOrders([{ symbol: spot, type: 'market', side: 'buy', amount: 1 }]),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the open orders of a sub-account are cut to the market': {
    // The signed query carries no symbol, so the adapter filters the answer itself. GONEUSDT is
    // not among the known markets and must not break the parsing.
    call: (exchange) => exchange.fetchOpenOrders(spot, undefined, undefined, { accountId: '7' }),
    dialogue: {
      [`GET /api/v1/spot/subAccount/openOrders?${form('subAccountId=7')}`]: [
        { orderId: '1', symbol: 'GONEUSDT' },
        { orderId: '2', symbol: 'BTCUSDT' },
      ],
    },
    returns: [{ id: '2' }],
  },
  'the whole history of own trades on spot comes by ranges of 30 days': {
    // The first range runs from now - 40 days - 1 ms to now - 10 days - 1 ms, exactly 30 days. The
    // second starts one millisecond before that end and stops at now, since only about ten days
    // are left. Both answers are joined, oldest first.
    call: (exchange) => exchange.fetchMyTrades(spot, now - 40 * day, undefined, { paginate: true }),
    dialogue: {
      [`GET /api/v1/account/trades?*&startTime=${now - 40 * day - 1}&limit=1000&endTime=${now - 10 * day - 1}&*`]:
        [{ id: 't1', time: now - 20 * day }],
      [`GET /api/v1/account/trades?*&startTime=${now - 10 * day - 2}&limit=1000&endTime=${now}&*`]: [
        { id: 't2', time: now - 1 },
      ],
    },
    returns: [{ id: 't1' }, { id: 't2' }],
  },
  'a status means one thing for a deposit and another for a withdrawal': {
    call: async (exchange) => [...(await exchange.fetchDeposits()), ...(await exchange.fetchWithdrawals())],
    dialogue: {
      'GET /api/v1/account/depositOrders?*': [{ depositOrderId: 'd1', status: '6' }],
      'GET /api/v1/account/withdrawOrders?*': [{ id: 'w1', status: '6' }],
    },
    returns: [
      { id: 'd1', type: 'deposit', status: 'canceled' },
      { id: 'w1', type: 'withdrawal', status: 'ok' },
    ],
  },
  'a deposit address is labelled with the chain that was really asked for': {
    // The caller gives the exchange's own chain name, and the result still carries the unified
    // code TRC20.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { chainType: 'Tron' }),
    dialogue: {
      [`GET /api/v1/account/deposit/address?${form('coin=USDT&chainType=Tron')}`]: { address: 'T123' },
    },
    returns: { address: 'T123', network: 'TRC20' },
  },
  'without a choice, an address is on the usual network, or else on that of the coin': {
    // BTC has a single network of its own name. ETH prefers its own chain to Arbitrum and is
    // labelled ERC20. USDC offers only Solana and Arbitrum, neither of which is taken by default,
    // so the third call fails and outcomeOf turns the error into a value.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('BTC'),
      await exchange.fetchDepositAddress('ETH'),
      await outcomeOf(() => exchange.fetchDepositAddress('USDC')),
    ],
    settings: {
      currencies: {
        BTC: coinWith('BTC', { BTC: 'Bitcoin' }),
        ETH: coinWith('ETH', { ARB: 'Arbitrum', ETH: 'ETH' }),
        USDC: coinWith('USDC', { SOL: 'Solana', ARB: 'Arbitrum' }),
      },
    },
    dialogue: {
      'GET /api/v1/account/deposit/address?*&coin=BTC&chainType=Bitcoin&*': { address: 'bc1q23' },
      'GET /api/v1/account/deposit/address?*&coin=ETH&chainType=ETH&*': { address: '0x123' },
    },
    returns: [{ network: 'BTC' }, { network: 'ERC20' }, { error: expect.any(NotSupported) }],
  },
  'a ledger entry that went out has no sign': {
    // The change of -5 becomes the direction out and the amount 5. The balance before is 20 + 5 =
    // 25. The BTC row is dropped because USDT was asked for.
    call: (exchange) => exchange.fetchLedger('USDT', 1, undefined, { until: 9, flowType: 'transfer' }),
    dialogue: {
      [`GET /api/v1/account/balanceFlow?${form('startTime=1&limit=1000&endTime=9&flowType=51')}`]: [
        { coin: 'USDT', change: '-5', total: '20', created: 2, flowTypeValue: 51 },
        { coin: 'BTC', change: '1', created: 3 },
      ],
    },
    returns: [{ direction: 'out', amount: 5, before: 25, after: 20, type: 'transfer' }],
  },
});
