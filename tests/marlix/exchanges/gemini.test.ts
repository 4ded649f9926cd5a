/*
 * Runs the gemini adapter against scripted replies and checks what it sends, returns or throws. A
 * case pairs a call with a dialogue, which maps requests to their replies. Where a case makes
 * several requests, the headers and body beside the dialogue describe the last one. The first
 * suite starts without markets, so its dialogues also answer the requests that load them; the
 * second is handed BTC/USD and goes straight to the call. An empty dialogue means that the adapter
 * has to refuse before it sends anything.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { gemini } from '../../../marlix/exchanges/gemini/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The helper below repeats both values as literals, so a change here has to be made there too.
 */
const credentials = { apiKey: 'account-key', secret: 'hush-hush' };
const markets = [{ id: 'btcusd', symbol: 'BTC/USD', baseId: 'btc', quoteId: 'usd' }];

/**
 * Builds the expected authentication headers. The HMAC covers the base64 text, not the JSON, and
 * JSON.stringify keeps insertion order, so callers must list the fields in the order in which the
 * adapter sends them.
 */
function signed(fields: object) {
  const payload = Buffer.from(JSON.stringify(fields)).toString('base64');
  return {
    'x-gemini-apikey': 'account-key',
    'x-gemini-payload': payload,
    'x-gemini-signature': createHmac('sha384', 'hush-hush').update(payload).digest('hex'),
  };
}

/**
 * Rows are read by position. The 6 of USDC becomes the precision 0.000001, and its last entry
 * names the network; the USD row has none. In the trading pair, 1 and 4 are decimals: a price step
 * of 0.1 and an amount step of 0.0001.
 */
const currencyData = {
  currencies: [
    ['USDC', 'USD Coin', 0, 0, 0, 6, 0, '', 0, 'ethereum'],
    ['USD', 'US Dollar', 0, 0, 0, 2, 0, '$'],
  ],
  tradingPairs: [['BTCGUSDPERP', 1, 4, '0.001']],
};
/**
 * The adapter has to find the JSON inside the script element of an HTML page.
 */
const webApplication = {
  'GET https://exchange.gemini.com/': `<script id="currencyData">${JSON.stringify(currencyData)}</script>`,
};
/**
 * With this option the dialogue needs no reply for the web page.
 */
const withoutWebApplication = { fetchCurrencies: { webApiEnable: false } };
/**
 * The cells are id, minimum, amount step and price step. The asterisk must be dropped to give the
 * id ethbtc.
 */
const documentation = `<h1 id="symbols-and-minimums">Symbols and minimums</h1><tbody>
<tr>
<td>ethbtc*</td>
<td>0.001 ETH (1e-3)</td>
<td>0.000001 ETH (1e-6)</td>
<td>0.00001 BTC (1e-5)</td>
</tr>
</tbody>`;
/**
 * The calls pass 100.126 as the price, so this also checks rounding to the two decimals of 100.13.
 */
const order = { client_order_id: String(now), symbol: 'btcusd', amount: '2', price: '100.13', side: 'buy' };

testAdapter(gemini, credentials, undefined, {
  'the web application tells currencies and precisions; ids without a row are left out': {
    // The elements are evaluated from left to right, so symbols and currencies are read after the
    // markets have loaded. The id ethusd has no row in tradingPairs and therefore gives no symbol.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.symbols, exchange.currencies],
    dialogue: { ...webApplication, 'GET https://api.gemini.com/v1/symbols': ['btcgusdperp', 'ethusd'] },
    returns: [
      { 'BTC/GUSD:GUSD': { linear: true, contractSize: 1, precision: { price: 0.1, amount: 0.0001 } } },
      ['BTC/GUSD:GUSD'],
      { USD: { type: 'fiat' }, USDC: { precision: 0.000001, networks: { ERC20: { id: 'ethereum' } } } },
    ],
  },
  'bare ids are split by their ending; broken ones and unknown quotes give no market': {
    settings: { options: withoutWebApplication },
    // Endings overlap, so neither the longest nor the shortest match is right for all ids:
    // btcrlusd is BTC and RLUSD, while paxgusd is PAXG and USD, not PAX and GUSD. The last two
    // ids, eurusd and btcjpy, must vanish without an error.
    call: (exchange) => exchange.fetchMarkets(),
    dialogue: {
      'GET /v1/symbols': ['ethusdt', 'paxgusd', 'btcrlusd', 'usdgusd', 'moodengusd', 'eurusd', 'btcjpy'],
    },
    returns: [
      { symbol: 'ETH/USDT' },
      { symbol: 'PAXG/USD' },
      { symbol: 'BTC/RLUSD' },
      { symbol: 'USDG/USD' },
      { symbol: 'MOODENG/USD' },
    ],
  },
  'the table of the documentation is joined by the markets in USDT': {
    settings: { options: { fetchMarketsMethod: 'fetch_markets_from_web', fetchUsdtMarkets: ['btcusdt'] } },
    // The table needs one request for its markets, whereas btcusdt is asked for by its own details
    // request and comes last. Its status closed turns into active: false.
    call: (exchange) => exchange.fetchMarkets(),
    dialogue: {
      'GET https://docs.gemini.com/rest-api': documentation,
      'GET /v1/symbols/details/btcusdt': {
        symbol: 'BTCUSDT',
        base_currency: 'BTC',
        quote_currency: 'USDT',
        contract_price_currency: 'USDT',
        product_type: 'spot',
        status: 'closed',
      },
    },
    returns: [
      {
        id: 'ethbtc',
        symbol: 'ETH/BTC',
        precision: { amount: 0.000001, price: 0.00001 },
        limits: { amount: { min: 0.001 } },
      },
      { id: 'btcusdt', symbol: 'BTC/USDT', active: false },
    ],
  },
  "a withdrawal may name the currency's own network; its hash stands in for an id": {
    // ERC20 matches the network ethereum that the web page gives for USDC, so the call is
    // accepted, yet no network is sent. The reply names no currency for its fee, so that is taken
    // from the withdrawal.
    call: (exchange) => exchange.withdraw('USDC', 5, '0xabc', '77', { network: 'ERC20' }),
    dialogue: {
      ...webApplication,
      'GET /v1/symbols': [],
      'POST /v1/withdraw/usdc': { txHash: '0xf1', fee: '2' },
    },
    headers: signed({
      request: '/v1/withdraw/usdc',
      nonce: String(now),
      amount: '5',
      address: '0xabc',
      memo: '77',
    }),
    returns: { id: '0xf1', currency: 'USDC', fee: { cost: 2, currency: 'USDC' } },
  },
  "a new deposit address is on the currency's own network, and cannot be on another": {
    // The first call names no network and must arrive at ethereum by itself, the only path with a
    // reply. The second asks for SOL, which is not the network of USDC, and has to throw.
    call: async (exchange) => {
      await exchange.createDepositAddress('USDC');
      await exchange.createDepositAddress('USDC', { network: 'SOL' });
    },
    dialogue: {
      ...webApplication,
      'GET /v1/symbols': [],
      'POST /v1/deposit/ethereum/newAddress': { address: '0xabc' },
    },
    throws: new NotSupported(),
  },
});

testAdapter(gemini, credentials, markets, {
  'a balance; the second nonce of a millisecond is higher': {
    // The clock stands still, so the second request must count up to now + 1 instead of repeating
    // the nonce. Fees come in basis points: 10 / 10000 is 0.001 and 35 / 10000 is 0.0035. The used
    // amount is 3 - 2 = 1.
    call: async (exchange) => [await exchange.fetchTradingFees(), await exchange.fetchBalance()],
    dialogue: {
      'POST /v1/notionalvolume': { api_maker_fee_bps: 10, api_taker_fee_bps: 35 },
      'POST /v1/balances': [{ currency: 'BTC', amount: '3', available: '2' }],
    },
    body: '{}',
    headers: signed({ request: '/v1/balances', nonce: String(now + 1) }),
    returns: [{ 'BTC/USD': { maker: 0.001, taker: 0.0035 } }, { BTC: { free: 2, used: 1, total: 3 } }],
  },
  'a time-based nonce stays with the clock': {
    settings: { options: { nonce: 'seconds' } },
    // Here the nonce is a number of seconds with a fraction, not a string of milliseconds. The
    // second call moves on by one millisecond, not by a whole second, which would run ahead of the
    // clock.
    call: async (exchange) => [await exchange.fetchBalance(), await exchange.fetchBalance()],
    dialogue: { 'POST /v1/balances': inTurn([], []) },
    headers: signed({ request: '/v1/balances', nonce: (now + 1) / 1000 }),
  },
  'a master key is refused': {
    settings: { apiKey: 'master-abc123' },
    // The prefix of the key decides, before any request is made.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {},
    throws: new AuthenticationError('gemini sign() requires an account-key, master-keys are not-supported'),
  },
  'time in force and post-only become the one option of an order': {
    // The first reply is both live and cancelled, and cancelled must win. Its option fill-or-kill
    // is passed on as given and read back as FOK, while postOnly is sent as maker-or-cancel and
    // read back as true.
    call: async (exchange) => [
      await exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 100.126, { timeInForce: 'fill-or-kill' }),
      await exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 100.126, { postOnly: true }),
    ],
    dialogue: {
      'POST /v1/order/new': inTurn(
        reply({
          expects: { body: { ...order, type: 'exchange limit', options: ['fill-or-kill'] } },
          body: { order_id: '1', is_live: true, is_cancelled: true, options: ['fill-or-kill'] },
        }),
        {
          order_id: '2',
          symbol: 'btcusd',
          is_live: true,
          type: 'exchange limit',
          options: ['maker-or-cancel'],
        },
      ),
    },
    // Orders of the same millisecond have ids of their own.
    body: {
      ...order,
      client_order_id: String(now + 1),
      type: 'exchange limit',
      options: ['maker-or-cancel'],
    },
    returns: [
      { status: 'canceled', timeInForce: 'FOK', postOnly: false },
      { symbol: 'BTC/USD', type: 'limit', status: 'open', postOnly: true },
    ],
  },
  "an order is found by the caller's own id; beside an id, that is not sent": {
    // Both calls know c1, but the first also has the id 1 and must send that alone. The second has
    // nothing else to send, and takes the id 2 from the reply.
    call: async (exchange) => [
      await exchange.fetchOrder('1', 'BTC/USD', { clientOrderId: 'c1' }),
      await exchange.fetchOrderWithClientOrderId('c1', 'BTC/USD'),
    ],
    dialogue: {
      'POST /v1/order/status': inTurn(
        reply({ expects: { body: { order_id: '1' } }, body: { order_id: '1' } }),
        reply({ expects: { body: { client_order_id: 'c1' } }, body: { order_id: '2' } }),
      ),
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'post-only does not silently replace IOC': {
    // An order carries a single option, so the two wishes cannot both be sent; dropping either
    // would place an order that the caller did not ask for.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 100, { postOnly: true, timeInForce: 'IOC' }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a trigger makes a stop limit order': {
    // The trigger is rounded like the price, from 99.004 to 99, and changes the type although the
    // call says limit.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 100.126, { stopPrice: 99.004 }),
    dialogue: { 'POST /v1/order/new': { order_id: '1' } },
    body: { ...order, type: 'exchange stop limit', stop_price: '99' },
  },
  'a stop limit order needs its trigger': {
    // The type in the parameters outweighs the limit argument, and the message repeats it as the
    // caller wrote it.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 100, { type: 'stopLimit' }),
    dialogue: {},
    throws: new ArgumentsRequired(
      'gemini createOrder() requires a triggerPrice parameter or a stop_price parameter for stopLimit orders',
    ),
  },
  'the parameter type cannot ask for a market order': {
    // The check has to look at the type after the parameters are applied, or a market order would
    // slip past the limit argument.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 100, { type: 'market' }),
    dialogue: {},
    throws: new ExchangeError('gemini createOrder() allows limit orders only'),
  },
  'open orders of other markets, known or not, are left out': {
    // The reply covers all markets. An id that is not loaded, newusd, must be skipped without an
    // error, and BTCUSD must match btcusd despite its case.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USD'),
    dialogue: {
      'POST /v1/orders': [
        { order_id: '1', symbol: 'newusd' },
        { order_id: '2', symbol: 'BTCUSD', type: 'stop-limit', stop_price: '99' },
      ],
    },
    returns: [{ id: '2', type: 'limit', triggerPrice: 99 }],
  },
  'own trades start at a second, without those that the exchange has undone': {
    // The start is sent in whole seconds, rounded down: 1999 ms becomes 1, as 2 would miss a trade
    // at 1999. Of the breaks only full removes a trade; the manual one stays. The reply is newest
    // first, the result oldest first.
    call: (exchange) => exchange.fetchMyTrades('BTC/USD', 1999),
    dialogue: {
      'POST /v1/mytrades': [
        { timestampms: 4000, type: 'Buy', break: 'full' },
        { timestampms: 3000, type: 'Buy', break: 'manual' },
        { timestampms: 2000, type: 'Sell', fee_amount: '0.1', fee_currency: 'USD' },
      ],
    },
    body: { symbol: 'btcusd', limit_trades: 500, timestamp: 1 },
    returns: [{ side: 'sell', fee: { cost: 0.1, currency: 'USD' } }, { side: 'buy' }],
  },
  'a range is picked out of all candles that there are': {
    // The request has no range, so the adapter cuts the reply itself. Until drops the candle at
    // 180000 but keeps the one that starts at exactly 120000; the limit of 1 then prefers that to
    // the older one at 60000.
    call: (exchange) => exchange.fetchOHLCV('BTC/USD', '1m', undefined, 1, { until: 120_000 }),
    dialogue: {
      'GET /v2/candles/btcusd/1m': [3, 2, 1].map((minute) => [minute * 60_000, 1, 4, 1, 2, 9]),
    },
    returns: [[120_000, 1, 4, 1, 2, 9]],
  },
  'the two versions of a ticker can be joined': {
    settings: { options: { fetchTickerMethod: 'both' } },
    // The last price is the 11 of the first version, but the percentage compares open and close of
    // the second: (12 - 10) / 10 is 20 percent. Volumes are looked up by currency code, with the
    // timestamp among them.
    call: (exchange) => exchange.fetchTicker('BTC/USD'),
    dialogue: {
      'GET /v1/pubticker/btcusd': { last: '11', volume: { BTC: '2', USD: '21', timestamp: 7 } },
      'GET /v2/ticker/btcusd': { open: '10', close: '12' },
    },
    returns: { last: 11, baseVolume: 2, quoteVolume: 21, timestamp: 7, open: 10, percentage: 20 },
  },
  'a new deposit address needs a network where the currency has none': {
    // The first call shows that BTC translates to the path bitcoin. The second names no network,
    // and these currencies bring none to fall back on, unlike USDC in the suite above.
    call: async (exchange) => {
      await exchange.createDepositAddress('BTC', { network: 'BTC' });
      await exchange.createDepositAddress('BTC');
    },
    dialogue: { 'POST /v1/deposit/bitcoin/newAddress': { address: 'bc1new' } },
    throws: new ArgumentsRequired(),
  },
  'the last address of the network is the deposit address': {
    // Taking the first entry would return bc1old. The memo of the chosen entry becomes its tag.
    call: (exchange) => exchange.fetchDepositAddress('BTC', { network: 'BTC' }),
    dialogue: { 'POST /v1/addresses/bitcoin': [{ address: 'bc1old' }, { address: 'bc1new', memo: '7' }] },
    returns: { currency: 'BTC', network: 'BTC', address: 'bc1new', tag: '7' },
  },
  'a transfer under way is pending; fifty come at most': {
    // The limit of 60 is lowered to 50 in the request instead of being refused, and the numeric
    // eid becomes a string id.
    call: (exchange) => exchange.fetchDepositsWithdrawals('BTC', undefined, 60),
    dialogue: { 'POST /v2/transfers': [{ eid: 5, type: 'Deposit', status: 'Pending' }] },
    body: { currency: 'btc', limit_transfers: 50 },
    returns: [{ id: '5', type: 'deposit', status: 'pending' }],
  },
  'an error is known by its reason': {
    // The reason selects the class, while the message supplies the text after the exchange name.
    call: (exchange) => exchange.cancelOrder('1'),
    dialogue: {
      'POST /v1/order/cancel': reply({
        status: 400,
        body: { result: 'error', reason: 'InsufficientFunds', message: 'No' },
      }),
    },
    throws: new InsufficientFunds('gemini No'),
  },
  'an error page is known by its text': {
    // The body is HTML, so there is no reason to read and the class must come from the words in
    // the page.
    call: (exchange) => exchange.fetchOrderBook('BTC/USD'),
    dialogue: { 'GET /v1/book/btcusd': reply({ status: 500, body: '<h1>Internal Server Error</h1>' }) },
    throws: new ExchangeNotAvailable(),
  },
});
