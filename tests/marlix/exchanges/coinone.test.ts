/*
 * Checks the coinone adapter against scripted requests and replies, first reading the markets from
 * tickers and then with three given KRW markets. Private requests of version 2 carry a base64
 * payload, which `signed` rebuilds on its own so that body and headers can be compared exactly.
 * Version 2.1 uses a random nonce, so its case verifies the signature from the headers really
 * sent. The other cases follow how loosely shaped replies are read: times in two units, currencies
 * in either order and errors with or without a code.
 */
import { createHmac } from 'node:crypto';
import { ArgumentsRequired, ExchangeError, OrderNotFound } from '../../../marlix/base/errors.ts';
import { coinone } from '../../../marlix/exchanges/coinone/index.ts';
import { now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = ['BTC', 'ETH', 'XRP'].map((code) => ({ id: code.toLowerCase(), symbol: `${code}/KRW` }));
const ok = (fields: object) => ({ result: 'success', errorCode: '0', ...fields });
/**
 * Version 2 nonces start from the clock in whole seconds, not milliseconds.
 */
const second = Math.floor(now / 1000);

/**
 * Returns the `body` and `headers` of a case, ready to be spread into it. The order of the fields
 * matters: they are serialised as given after token and nonce, and another order would change both
 * the base64 text and the signature.
 */
function signed(fields: object, nonce = second) {
  const body = Buffer.from(JSON.stringify({ access_token: 'key', nonce: String(nonce), ...fields })).toString(
    'base64',
  );
  // The signature is made over the base64 text, not over the JSON inside it.
  const signature = createHmac('sha512', 'SECRET').update(body).digest('hex');
  return { body, headers: { 'x-coinone-payload': body, 'x-coinone-signature': signature } };
}

/**
 * The id is the same for each coin, so it cannot tell markets apart; the market id comes from the
 * coin's own name, as 'soc' in the next case.
 */
const ticker = (coin: string) => ({ id: '17', target_currency: coin, quote_currency: 'krw' });

testAdapter(coinone, credentials, undefined, {
  "markets are read from the tickers; a renamed coin is asked for by the exchange's name": {
    call: async (exchange) => {
      // This call must come first, since it loads the markets that `exchange.market` then looks
      // up. The unified name is turned back into SOC for the request, the first bid counts as the
      // best, and an empty ask side gives undefined.
      const renamed = await exchange.fetchTicker('Soda Coin/KRW');
      return [exchange.market('Soda Coin/KRW'), renamed];
    },
    dialogue: {
      'GET https://api.coinone.co.kr/public/v2/currencies': { currencies: [{ symbol: 'SOC' }] },
      'GET /public/v2/ticker_new/KRW': { tickers: [ticker('soc')] },
      'GET /public/v2/ticker_new/KRW/SOC': {
        tickers: [{ ...ticker('soc'), best_bids: [{ price: '9', qty: '2' }, { price: '8' }], best_asks: [] }],
      },
    },
    returns: [{ id: 'soc' }, { symbol: 'Soda Coin/KRW', bid: 9, bidVolume: 2, ask: undefined }],
  },
});

testAdapter(coinone, credentials, markets, {
  'the payload is signed with the secret in upper case; nonces grow within a second': {
    // Both requests fall into the same second, so the order carries `second + 1`. The used balance
    // is the total less what is available, 3 - 2 = 1, and `normalWallets` is not taken for a coin.
    call: async (exchange) => [
      await exchange.fetchBalance(),
      await exchange.createOrder('BTC/KRW', 'limit', 'sell', 0.00001, 100.5),
    ],
    dialogue: {
      'POST /v2/account/balance': ok({ normalWallets: [], btc: { avail: '2', balance: '3' } }),
      'POST /v2/order/limit_sell': ok({ orderId: 'o1' }),
    },
    ...signed({ price: 100.5, currency: 'btc', qty: 0.00001 }, second + 1),
    returns: [{ BTC: { free: 2, used: 1, total: 3 } }, { id: 'o1', symbol: 'BTC/KRW' }],
  },
  'version 2.1 takes a UUID, and the secret as it is': {
    call: async (exchange) => {
      await exchange.v2_1PrivatePostAccountBalanceAll();
      const headers = exchange.last_request_headers!;
      // The nonce differs on each run, so the expected signature is computed from the payload that
      // was sent. A UUID in text form has 36 characters.
      const payload = headers['X-COINONE-PAYLOAD'];
      const { nonce } = JSON.parse(Buffer.from(payload, 'base64').toString());
      const signature = createHmac('sha512', 'secret').update(payload).digest('hex');
      return [nonce.length, headers['X-COINONE-SIGNATURE'] === signature];
    },
    dialogue: { 'POST /v2.1/account/balance/all': { result: 'success', error_code: '0' } },
    returns: [36, true],
  },
  'a cancel repeats the terms of its order': {
    // The terms arrive in another order than they are signed in, so the adapter has to fix the
    // order itself. `is_ask: 0` is a real value and must not be taken for a missing one.
    call: (exchange) => exchange.cancelOrder('o1', 'BTC/KRW', { is_ask: 0, qty: 2, price: 100 }),
    dialogue: { 'POST /v2/order/cancel': ok({}) },
    ...signed({ order_id: 'o1', price: 100, qty: 2, is_ask: 0, currency: 'btc' }),
  },
  'it needs all of them': {
    // Here `is_ask` is absent, and the cancel is refused before a request is made.
    call: (exchange) => exchange.cancelOrder('o1', 'BTC/KRW', { qty: 2, price: 100 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a partly filled live order is open; its currencies come in either order': {
    // The first order has 2 - 1 = 1 filled. The second names its currencies the other way round
    // and still belongs to BTC/KRW. A partially cancelled order stays open while something
    // remains; with a remainder of 0 it is canceled, and what was not executed counts as
    // remaining, 2 - 0.5 = 1.5.
    call: (exchange) => exchange.fetchOpenOrders('BTC/KRW'),
    dialogue: {
      'POST /v2/order/limit_orders': ok({
        limitOrders: [
          {
            timestamp: 7,
            status: 'live',
            type: 'ask',
            targetCurrency: 'BTC',
            baseCurrency: 'KRW',
            originalQty: '2',
            remainQty: '1',
            fee: '5',
          },
          { timestamp: 8, side: 'bid', targetCurrency: 'KRW', baseCurrency: 'BTC', fee: '0.1' },
          {
            timestamp: 9,
            status: 'partially_canceled',
            originalQty: '2',
            executedQty: '0.5',
            remainQty: '1',
          },
          {
            timestamp: 10,
            status: 'partially_canceled',
            originalQty: '2',
            executedQty: '0.5',
            remainQty: '0',
          },
        ],
      }),
    },
    returns: [
      {
        timestamp: 7000,
        symbol: 'BTC/KRW',
        status: 'open',
        side: 'sell',
        filled: 1,
        fee: { currency: 'KRW' },
      },
      { symbol: 'BTC/KRW', side: 'buy', fee: { currency: 'BTC' } },
      { status: 'open', remaining: 1 },
      { status: 'canceled', remaining: 1.5 },
    ],
  },
  'an own trade tells its side and its time as orders do': {
    // One time is in seconds, the other in milliseconds. Read without scaling, the first would lie
    // long before the start time and be filtered out. The fee of a sale is in KRW, that of a
    // purchase in BTC.
    call: (exchange) => exchange.fetchMyTrades('BTC/KRW', now - 60_000),
    dialogue: {
      'POST /v2/order/complete_orders': ok({
        completeOrders: [
          { timestamp: String(second), type: 'ask', price: '2', qty: '3', fee: '0.1', orderId: 'o1' },
          { timestamp: String(now), type: 'bid', price: '2', qty: '3', fee: '0.1', orderId: 'o2' },
        ],
      }),
    },
    returns: [
      { order: 'o1', timestamp: second * 1000, side: 'sell', fee: { currency: 'KRW' } },
      { order: 'o2', timestamp: now, side: 'buy', fee: { currency: 'BTC' } },
    ],
  },
  'several tickers come from the whole list': {
    // One request fetches all tickers, and ETH is dropped afterwards because it was not asked for.
    call: async (exchange) => Object.keys(await exchange.fetchTickers(['BTC/KRW', 'XRP/KRW'])),
    dialogue: { 'GET /public/v2/ticker_new/KRW': { tickers: ['btc', 'eth', 'xrp'].map(ticker) } },
    returns: ['BTC/KRW', 'XRP/KRW'],
  },
  'a tag never becomes the address': {
    // The XRP tag stands before its address, so the result may not depend on key order. For EOS
    // the value '-1' is no address, and a memo alone yields no entry.
    call: async (exchange) => Object.values(await exchange.fetchDepositAddresses()),
    dialogue: {
      'POST /v2/account/deposit_address': ok({
        walletAddress: { xrp_tag: '12345', xrp: 'rabc', eos: '-1', eos_memo: '678' },
      }),
    },
    returns: [{ currency: 'XRP', address: 'rabc', tag: '12345' }],
  },
  'an error is known by its code': {
    // This reply has no `result` field, so the code alone must raise the error.
    call: (exchange) => exchange.fetchOrder('o1', 'BTC/KRW'),
    dialogue: { 'POST /v2/order/query_order': { errorCode: '104', orderId: 'o1' } },
    throws: new OrderNotFound('coinone {"errorCode":"104","orderId":"o1"}'),
  },
  'one without a code is no empty balance': {
    // Parsed as a success, this reply would look like an account that holds nothing.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /v2/account/balance': { result: 'error' } },
    throws: new ExchangeError(),
  },
});
