/*
 * Checks the coinmate adapter against scripted requests and replies: each case makes a call and
 * states the requests it leads to and the result or error that must come out. The first block
 * gives no markets, so the adapter reads them from a scripted reply; the second starts from three
 * given EUR markets. Expected bodies are built with `form`, which signs independently of the
 * adapter, and successful replies are wrapped by `ok`. Cases with an empty dialogue expect a
 * refusal before any request goes out.
 */
import { createHmac } from 'node:crypto';
import { ExchangeError, InvalidOrder, NotSupported, OrderNotFound } from '../../../marlix/base/errors.ts';
import { coinmate } from '../../../marlix/exchanges/coinmate/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret', uid: '42' };
/**
 * ETH and DAI are needed beside BTC: ETH for a foreign open order and a chain withdrawal, DAI as a
 * known coin that cannot be withdrawn.
 */
const markets = ['BTC', 'ETH', 'DAI'].map((code) => ({ id: `${code}_EUR`, symbol: `${code}/EUR` }));
const ok = (data: unknown) => ({ error: false, errorMessage: null, data });

/**
 * Builds the exact text of a private request body. The signature covers only the nonce, client id
 * and public key, in that order and without separators, so the order's own fields follow it
 * unsigned. Field order counts, because the body is compared as text. Pass a nonce when the
 * request is not the first of its case.
 */
function form(fields: string, nonce = now) {
  const signature = createHmac('sha256', 'secret').update(`${nonce}42key`).digest('hex').toUpperCase();
  return `clientId=42&nonce=${nonce}&publicKey=key&signature=${signature}&${fields}`;
}

testAdapter(coinmate, credentials, undefined, {
  'markets and a balance': {
    // The balance comes first because that call loads the markets; read earlier,
    // `exchange.markets` would not hold them yet. Decimal counts become step sizes: 8 gives 1e-8
    // and 2 gives 0.01.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets],
    dialogue: {
      'GET https://coinmate.io/api/tradingPairs': ok([
        {
          name: 'BTC_EUR',
          firstCurrency: 'BTC',
          secondCurrency: 'EUR',
          lotDecimals: 8,
          priceDecimals: 2,
          minAmount: 0.0002,
        },
      ]),
      'POST /api/balances': ok({ BTC: { available: 2, reserved: 1, balance: 3 } }),
    },
    returns: [
      { BTC: { free: 2, used: 1, total: 3 } },
      { 'BTC/EUR': { precision: { amount: 1e-8, price: 0.01 }, limits: { amount: { min: 0.0002 } } } },
    ],
  },
});

testAdapter(coinmate, credentials, markets, {
  "a market buy's amount is the sum to spend; each order has a nonce of its own": {
    // The first body is checked inside its reply, the second by the case's own `body`, which
    // describes the last request. The amount 100 is sent as `total=100`, and the price 100.126 as
    // 100.13. The second nonce is `now + 1`, so two requests at the same instant still differ.
    call: async (exchange) => [
      await exchange.createOrder('BTC/EUR', 'market', 'buy', 100),
      await exchange.createOrder('BTC/EUR', 'limit', 'sell', 2, 100.126),
    ],
    dialogue: {
      'POST /api/buyInstant': reply({
        expects: { body: form('currencyPair=BTC_EUR&total=100') },
        body: ok(7),
      }),
      'POST /api/sellLimit': ok(8),
    },
    body: form('currencyPair=BTC_EUR&amount=2&price=100.13', now + 1),
    returns: [{ id: '7' }, { id: '8' }],
  },
  'so a price beside it would buy another amount than was meant': {
    // With a price of 0.4, an amount of 1000 could mean 1000 BTC for 400 EUR, yet it would be sent
    // as 1000 EUR to spend. The adapter refuses rather than choose.
    call: (exchange) => exchange.createOrder('BTC/EUR', 'market', 'buy', 1000, 0.4),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a history begins with the oldest trades from a time on': {
    // `sort=ASC` goes along with the start time, so that the limit of 3 counts from time 5 upwards
    // and not back from the newest trade.
    call: (exchange) => exchange.fetchMyTrades('BTC/EUR', 5, 3, { until: 9 }),
    dialogue: { 'POST /api/tradeHistory': ok([]) },
    body: form('limit=3&currencyPair=BTC_EUR&timestampFrom=5&sort=ASC&timestampTo=9'),
  },
  'the flags of a limit order are numbers, whoever names them': {
    // Of the seven orders, four reach the exchange, matching the four replies given in turn. The
    // pattern ends right after the flag, so `postOnly: 0` beside IOC must vanish from the body.
    // FOK and the text 'now' are unsupported, while both flags at once contradict each other and
    // make the order invalid.
    call: async (exchange) => {
      const sent = [];
      for (const params of [
        { postOnly: true },
        { timeInForce: 'PO' },
        { timeInForce: 'IOC', postOnly: 0 },
        { immediateOrCancel: true },
        { timeInForce: 'FOK' },
        { immediateOrCancel: 'now' },
        { immediateOrCancel: 1, postOnly: true },
      ]) {
        const order = exchange.createOrder('BTC/EUR', 'limit', 'buy', 2, 100, params);
        // A refusal becomes its error class in the list, so the loop goes on and each outcome
        // stays at the position of its parameters.
        sent.push(await order.then(({ id }) => id).catch((error) => error.constructor));
      }
      return sent;
    },
    dialogue: {
      'POST /api/buyLimit': inTurn(
        ...['postOnly=1', 'postOnly=1', 'immediateOrCancel=1', 'immediateOrCancel=1'].map((flag) =>
          reply({ expects: { body: new RegExp(`&price=100&${flag}$`) }, body: ok(7) }),
        ),
      ),
    },
    returns: ['7', '7', '7', '7', NotSupported, NotSupported, InvalidOrder],
  },
  'a trigger is refused': {
    call: (exchange) => exchange.createOrder('BTC/EUR', 'limit', 'sell', 2, 100, { stopPrice: 99 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'open orders of other markets, known or not, are left out': {
    // ETH_EUR is a known market and NEW_EUR is not; neither may leak into the result or raise an
    // error.
    call: (exchange) => exchange.fetchOpenOrders('BTC/EUR'),
    dialogue: {
      'POST /api/openOrders': ok([
        { id: 1, currencyPair: 'ETH_EUR' },
        { id: 2, currencyPair: 'NEW_EUR' },
        { id: 3, currencyPair: 'BTC_EUR', type: 'SELL', orderTradeType: 'LIMIT', amount: 2 },
      ]),
    },
    returns: [{ id: '3', status: 'open', side: 'sell', type: 'limit', remaining: 2 }],
  },
  'a cancel without success has found no order': {
    // The envelope itself reports no error here, so the inner `success` flag has to be examined.
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'POST /api/cancelOrderWithInfo': ok({ success: false, remainingAmount: 0 }) },
    throws: new OrderNotFound(),
  },
  'fees are given in percent': {
    // Percent is divided by 100: 0.12 becomes the fraction 0.0012.
    call: (exchange) => exchange.fetchTradingFee('BTC/EUR'),
    dialogue: { 'POST /api/traderFees': ok({ maker: 0.12, taker: 0.25 }) },
    returns: { maker: 0.0012, taker: 0.0025 },
  },
  'a new market does not cost the tickers of the others': {
    // NEW_EUR has no loaded market and is skipped instead of failing the whole call. Ticker times
    // are in seconds, so 7 becomes 7000.
    call: (exchange) => exchange.fetchTickers(),
    dialogue: { 'GET /api/tickerAll': ok({ NEW_EUR: { last: 1 }, BTC_EUR: { last: 5, timestamp: 7 } }) },
    returns: { 'BTC/EUR': { last: 5, timestamp: 7000 } },
  },
  "a withdrawal may name the coin's own chain, and is answered by a bare id": {
    // ERC20 is accepted for ETH but not sent, since the endpoint already fixes the coin. The reply
    // holds just the number 9, so the other fields of the result come from the arguments.
    call: (exchange) => exchange.withdraw('ETH', 2, '0xabc', '77', { network: 'ERC20' }),
    dialogue: { 'POST /api/ethereumWithdrawal': ok(9) },
    body: form('amount=2&address=0xabc&destinationTag=77'),
    returns: {
      id: '9',
      amount: 2,
      currency: 'ETH',
      address: '0xabc',
      tag: '77',
      type: 'withdrawal',
      status: 'pending',
    },
  },
  'more orders than were asked for come whole': {
    // The 1000 is a start time, not a limit. The reply holds 1200 orders, newest first, and paging
    // must not cut them down.
    call: async (exchange) =>
      (await exchange.fetchOrders('BTC/EUR', 1000, undefined, { paginate: true })).length,
    dialogue: {
      'POST /api/orderHistory': ok(Array.from({ length: 1200 }, (_, id) => ({ id, timestamp: now - id }))),
    },
    returns: 1200,
  },
  'a transfer can have failed': {
    call: (exchange) => exchange.fetchDepositsWithdrawals(),
    dialogue: { 'POST /api/transferHistory': ok([{ id: 1, transferStatus: 'ERROR' }]) },
    returns: [{ id: '1', status: 'failed' }],
  },
  'another chain is refused': {
    call: (exchange) => exchange.withdraw('BTC', 2, '0xabc', undefined, { network: 'ERC20' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'so is a coin without an endpoint': {
    call: (exchange) => exchange.withdraw('DAI', 2, '0xabc'),
    dialogue: {},
    throws: new ExchangeError(
      'coinmate withdraw() only allows withdrawing the following currencies: BTC, LTC, BCH, ETH, XRP, DASH, ADA, SOL',
    ),
  },
  'an error is known by a part of its text': {
    // The message carries an amount and a coin that vary, so only a fragment of it can be matched.
    call: (exchange) => exchange.createOrder('BTC/EUR', 'market', 'sell', 1),
    dialogue: { 'POST /api/sellInstant': { error: true, errorMessage: 'Minimum Order Size 2 BTC' } },
    throws: new InvalidOrder(),
  },
});
