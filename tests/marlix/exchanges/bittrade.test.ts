/*
 * Checks the bittrade adapter against canned HTTP dialogues: a case makes a call, its dialogue
 * maps expected requests to answers, and the case states the returned value or the thrown error.
 * The first testAdapter block starts without markets, so that loading them is itself under test;
 * the second hands in two ready markets. Cases that need an account id spread `accounts` into
 * their dialogue, because the adapter looks up the spot account first. Where the exact signed
 * address matters, signed() computes it independently of the adapter.
 */
import { createHmac } from 'node:crypto';
import { ExchangeError, InvalidOrder, NotSupported, OnMaintenance } from '../../../marlix/base/errors.ts';
import { bittrade } from '../../../marlix/exchanges/bittrade/index.ts';
import { inTurn, now, outcomeOf, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'btcjpy', symbol: 'BTC/JPY', baseId: 'btc', quoteId: 'jpy', precision: { amount: 0.01, price: 1 } },
  { id: 'usdtjpy', symbol: 'USDT/JPY', baseId: 'usdt', quoteId: 'jpy' },
];
const ok = (data: unknown) => ({ status: 'ok', data });
const day = 86_400_000;
/**
 * The margin account stands first on purpose of the checks below: code that took the first entry
 * would use id 1, while the requests expect id 2.
 */
const accounts = {
  'GET /v1/account/accounts?*': ok([
    { id: 1, type: 'margin' },
    { id: 2, type: 'spot' },
  ]),
};
const place = 'POST /v1/order/orders/place?*';

/**
 * The signed text is method, host, path and query, joined by line feeds, so a change in any of
 * them changes the signature. `fields` is appended as it stands and must already be URL-encoded,
 * in the order in which the adapter sends it. The digest is base64 and may hold `+`, `/` or `=`,
 * hence the encoding before it joins the address.
 */
function signed(method: string, path: string, fields = '') {
  const query = `AccessKeyId=key&SignatureMethod=HmacSHA256&SignatureVersion=2&Timestamp=2025-01-02T03%3A04%3A05${fields}`;
  const payload = `${method}\napi-cloud.bittrade.co.jp\n${path}\n${query}`;
  const signature = createHmac('sha256', 'secret').update(payload).digest('base64');
  return `${method} ${path}?${query}&Signature=${encodeURIComponent(signature)}`;
}

testAdapter(bittrade, credentials, undefined, {
  'markets tell their leverage, and a currency is active only while it can come and go': {
    // A withdraw-precision of 8 becomes the step 1e-8, and a value-precision of 2 the cost step
    // 0.01. JPY is online and takes deposits, but its disabled withdrawals alone make it inactive.
    // The symbol entry carries no id, so `omgjpy` is put together from the two currencies.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: {
      'GET /v1/settings/currencys?language=en-US': ok([
        {
          name: 'omg',
          visible: true,
          state: 'online',
          'deposit-enabled': true,
          'withdraw-enabled': true,
          'withdraw-precision': 8,
        },
        { name: 'jpy', visible: true, state: 'online', 'deposit-enabled': true, 'withdraw-enabled': false },
      ]),
      'GET /v1/common/symbols': ok([
        {
          'base-currency': 'omg',
          'quote-currency': 'jpy',
          state: 'online',
          'value-precision': 2,
          'super-margin-leverage-ratio': 3,
        },
      ]),
    },
    returns: [
      {
        'OMG/JPY': {
          id: 'omgjpy',
          margin: true,
          taker: 0,
          precision: { cost: 0.01 },
          limits: { leverage: { max: 1, superMax: 3 } },
        },
      },
      { OMG: { active: true, precision: 1e-8 }, JPY: { active: false } },
    ],
  },
});

testAdapter(bittrade, credentials, markets, {
  'the balance is that of the spot account, wherever it stands in the list': {
    // `trade` counts as free and `frozen` as used, which gives 1.5 + 0.5 = 2. The loan of 9 must
    // stay out of the total.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...accounts,
      [signed('GET', '/v1/account/accounts/2/balance')]: ok({
        list: [
          { currency: 'btc', type: 'trade', balance: '1.5' },
          { currency: 'btc', type: 'frozen', balance: '0.5' },
          { currency: 'btc', type: 'loan', balance: '9' },
        ],
      }),
    },
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 } },
  },
  'without an account nothing is ordered': {
    // The dialogue holds no order request: the empty account list has to stop the call before
    // anything is placed.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'limit', 'buy', 1, 100),
    dialogue: { 'GET /v1/account/accounts?*': ok([]) },
    throws: new ExchangeError('bittrade could not find a spot account'),
  },
  'the fields of a query are signed; a market buy does not report its cost as its amount': {
    // For a market buy the exchange's `amount` of 600 is money to spend, not a quantity of BTC, so
    // it is reported as undefined. The average comes from the fills, 300 / 2 = 150, and the fee is
    // in BTC, the currency bought. The commas between the states are signed in their encoded form,
    // `%2C`.
    call: (exchange) => exchange.fetchOpenOrders('BTC/JPY'),
    dialogue: {
      [signed('GET', '/v1/order/orders', '&states=pre-submitted%2Csubmitted%2Cpartial-filled&symbol=btcjpy')]:
        ok([
          {
            id: 5,
            symbol: 'btcjpy',
            type: 'buy-market',
            state: 'partial-filled',
            amount: '600',
            'field-amount': '2',
            'field-cash-amount': '300',
            'field-fees': '0.004',
          },
        ]),
    },
    returns: [
      {
        side: 'buy',
        type: 'market',
        status: 'open',
        amount: undefined,
        filled: 2,
        average: 150,
        fee: { cost: 0.004, currency: 'BTC' },
      },
    ],
  },
  'a market buy sends what it spends, and reports an amount only where one was given': {
    // The first order sends 2 × 3 = 6 as its cost. The second has no price and switches the price
    // requirement off, so its 40 is taken as the cost itself; the third names its cost of 50
    // outright. The answers are handed out in turn, so the awaits must keep this order. The outer
    // `body` belongs to the last order and leaves the generated client id open but for its prefix,
    // length and characters.
    call: async (exchange) => [
      await exchange.createOrder('BTC/JPY', 'market', 'buy', 2, 3, { clientOrderId: 'c1' }),
      await exchange.createOrder('BTC/JPY', 'market', 'buy', 40, undefined, {
        createMarketBuyOrderRequiresPrice: false,
      }),
      await exchange.createMarketBuyOrderWithCost('BTC/JPY', 50),
    ],
    dialogue: {
      ...accounts,
      [signed('POST', '/v1/order/orders/place')]: inTurn(
        reply({
          expects: {
            body: {
              'account-id': '2',
              symbol: 'btcjpy',
              type: 'buy-market',
              'client-order-id': 'c1',
              amount: '6',
            },
          },
          body: ok('1'),
        }),
        reply({ expects: { body: /"amount":"40"}$/ }, body: ok('2') }),
        ok('3'),
      ),
    },
    body: /"client-order-id":"CD84884dce[\da-f-]{36}","amount":"50"}$/,
    returns: [
      { id: '1', amount: 2 },
      { id: '2', amount: undefined },
      { id: '3', amount: undefined },
    ],
  },
  'an own type does not lose its price, and its refusal costs no old order': {
    // An edit here would cancel first and place anew. The empty dialogue shows that the refusal
    // comes before any cancel goes out, so the old order stays.
    call: (exchange) => exchange.editOrder('1', 'BTC/JPY', 'limit-fok', 'buy', 1, 100),
    dialogue: {},
    throws: new NotSupported('bittrade createOrder() cannot send a price with a limit-fok order'),
  },
  'an option cannot name just any method': {
    // The option names a withdrawal endpoint. It must be turned down before a request is made, or
    // a mere balance query would call it.
    call: (exchange) => exchange.fetchBalance(),
    settings: { options: { fetchBalanceMethod: 'privatePostDwWithdrawApiCreate' } },
    dialogue: {},
    throws: new NotSupported(),
  },
  'a cancelled list tells the fate of each order': {
    // Successes arrive as bare ids and failures as objects with an `order-id`; both have to end up
    // as orders with a status.
    call: (exchange) => exchange.cancelOrders(['1', '2']),
    dialogue: {
      'POST /v1/order/orders/batchcancel?*': ok({ success: ['1'], failed: [{ 'order-id': '2' }] }),
    },
    body: { 'order-ids': ['1', '2'] },
    returns: [
      { id: '1', status: 'canceled' },
      { id: '2', status: 'failed' },
    ],
  },
  'a trade without a fee was paid for with points': {
    // The cost is 3 × 2 = 6. As `filled-fees` is zero, the fee is read from `filled-points`
    // instead, in the currency named by `fee-deduct-currency`, put in upper case.
    call: (exchange) => exchange.fetchMyTrades(),
    dialogue: {
      'GET /v1/order/matchresults?*': ok([
        {
          id: 1,
          symbol: 'btcjpy',
          type: 'sell-limit',
          price: '3',
          'filled-amount': '2',
          'filled-fees': '0',
          'filled-points': '1.5',
          'fee-deduct-currency': 'ht',
        },
      ]),
    },
    returns: [{ symbol: 'BTC/JPY', side: 'sell', cost: 6, fee: { cost: 1.5, currency: 'HT' } }],
  },
  'a history of own trades is read two days at a time': {
    // Three days need two requests. The first starts one millisecond before the requested start
    // and spans exactly two days; the second starts one millisecond before that end and runs to
    // now. The small overlap keeps a trade on the boundary from being lost.
    call: (exchange) => exchange.fetchMyTrades('BTC/JPY', now - 3 * day, undefined, { paginate: true }),
    dialogue: {
      [`GET /v1/order/matchresults?*&end-time=${now - day - 1}&size=100&start-time=${now - 3 * day - 1}&*`]:
        ok([{ id: 1, symbol: 'btcjpy', 'created-at': now - 2 * day }]),
      [`GET /v1/order/matchresults?*&end-time=${now}&size=100&start-time=${now - day - 2}&*`]: ok([
        { id: 2, symbol: 'btcjpy', 'created-at': now - 1 },
      ]),
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  ...Object.fromEntries(
    Object.entries({ eth: 'usdterc20', ERC20: 'usdterc20', TRC20: 'trc20usdt', SOL: 'solusdt' }).map(
      ([network, chain]) => [
        `a withdrawal over ${network} names the chain ${chain}`,
        {
          // The chain names follow no single pattern: the currency stands in front in `usdterc20`
          // but behind in `trc20usdt`. `eth` in lower case and `ERC20` must reach the same chain.
          call: (exchange: bittrade) => exchange.withdraw('USDT', 5, 'wallet', '7', { network }),
          dialogue: { 'POST /v1/dw/withdraw/api/create?*': ok(9) },
          body: { address: 'wallet', amount: 5, currency: 'usdt', 'addr-tag': '7', chain },
          returns: { id: '9' },
        },
      ],
    ),
  ),
  'a refusal raises the class of its code': {
    // The class is chosen by `err-code`, and the message is the exchange's name followed by the
    // raw answer.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'limit', 'sell', 1, 100),
    dialogue: { ...accounts, [place]: { status: 'error', 'err-code': 'invalid-amount' } },
    throws: new InvalidOrder('bittrade {"status":"error","err-code":"invalid-amount"}'),
  },
  'all orders of the account that trades, or of another that is named': {
    // Without a parameter the spot account 2 is used; an explicit `account-id` replaces it. The
    // two replies expect these ids in this order.
    call: async (exchange) => {
      await exchange.cancelAllOrders('BTC/JPY');
      return exchange.cancelAllOrders('BTC/JPY', { 'account-id': '1' });
    },
    dialogue: {
      ...accounts,
      'POST /v1/order/orders/batchCancelOpenOrders?*': inTurn(
        ...['2', '1'].map((id) =>
          reply({ expects: { body: { symbol: 'btcjpy', 'account-id': id } }, body: ok({}) }),
        ),
      ),
    },
  },
  'a cancel of all orders that gets none of them': {
    // A partial success (2 cancelled, 1 failed) returns, while 0 cancelled with 1 failed raises.
    // outcomeOf turns the raised error into a value, so both results can be compared in one list.
    // The counts sent as numbers come back as strings in `info`.
    call: async (exchange) => [
      await exchange.cancelAllOrders(),
      await outcomeOf(() => exchange.cancelAllOrders()),
    ],
    dialogue: {
      ...accounts,
      'POST /v1/order/orders/batchCancelOpenOrders?*': inTurn(
        ok({ 'success-count': 2, 'failed-count': 1 }),
        ok({ 'success-count': 0, 'failed-count': 1 }),
      ),
    },
    returns: [
      [{ info: { 'success-count': '2', 'failed-count': '1' } }],
      { error: { message: 'bittrade cancelAllOrders() could not cancel the orders that are still open' } },
    ],
  },
  'a word of maintenance counts before the code': {
    // By its code alone this would be a bad request; the wording of `err-msg` has to be looked at
    // first, so that a caller can tell an outage from its own mistake.
    call: (exchange) => exchange.fetchTime(),
    dialogue: {
      'GET /v1/common/timestamp': { status: 'error', 'err-code': 'bad-request', 'err-msg': 'we maintain' },
    },
    throws: new OnMaintenance(),
  },
});
