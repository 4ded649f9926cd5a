/*
 * Checks the exmo adapter against scripted answers: a case makes a call, `dialogue` maps the
 * expected requests to replies, and `body`, `headers`, `returns` or `throws` state the outcome.
 * The first suite has no prepared markets, so they are built from the scripted lists; the second
 * gets two markets ready-made and needs no such requests. Bodies are compared as form text, so the
 * order of the fields counts, and the nonce is the `now` of the harness. Where `dialogue` is
 * empty, the adapter has to refuse the call before it asks for anything.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { exmo } from '../../../marlix/exchanges/exmo/index.ts';
import { inTurn, now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'BTC_USD', symbol: 'BTC/USD' },
  { id: 'XRP_USD', symbol: 'XRP/USD' },
];
/**
 * The nonce leads the form, and the fields must be written in the order in which the adapter sends
 * them, because the signature covers this exact text.
 */
const form = (fields: string) => `nonce=${now}&${fields}`;
/**
 * Margin orders need both entries: the mode chooses the margin endpoint, and without the leverage
 * the call is refused. Just the leverage reaches the form.
 */
const margin = { marginMode: 'isolated', leverage: 2 };
const placed = { result: true, error: '', order_id: 7 };
/**
 * Price 10.126 is rounded to 10.13, and `PO` becomes `exec_type=post_only`. The text is shared by
 * the body and the signature check, so both refer to the same bytes.
 */
const orderBody = form('pair=BTC_USD&quantity=2&client_id=55&price=10.13&type=buy&exec_type=post_only');
/**
 * One network takes two rows, one for each direction. The network code comes from the brackets in
 * the name, and the withdrawal fee 1.5 from the text `1.5 USD`.
 */
const providers = {
  USD: [
    { type: 'deposit', name: 'USD (TRC20)', enabled: false, min: '1', commission_desc: '0%' },
    { type: 'withdraw', name: 'USD (TRC20)', enabled: true, min: '10', commission_desc: '1.5 USD' },
  ],
};
/** They fit trades, orders and payments alike. */
const many = Array.from({ length: 150 }, (_, index) => ({
  order_id: `${index}`,
  pair: 'BTC_USD',
  currency: 'BTC',
  date: 1_700_000_000 + index,
  created: 1_700_000_000 + index,
}));

// Passing `undefined` for the markets makes the adapter load them through the dialogue below.
testAdapter(exmo, credentials, undefined, {
  'markets have unified symbols, and users are told which trade on margin': {
    // The balance has to come first: awaiting it loads the markets and currencies that the next
    // two lines read. The margin list's maximum of 9 wins over the 5 of the pair settings, and 0.4
    // percent becomes the rate 0.004. USD counts as crypto because it has providers, EUR as fiat
    // because it has none.
    call: async (exchange) => ({
      balance: await exchange.fetchBalance(),
      ...exchange.markets,
      ...exchange.currencies,
    }),
    dialogue: {
      'GET https://api.exmo.com/v1.1/currency/list/extended': [{ name: 'USD' }, { name: 'EUR' }],
      'GET /v1.1/payments/providers/crypto/list': providers,
      'GET /v1.1/pair_settings': {
        BTC_USD: { max_quantity: '5', min_amount: '1', price_precision: 2, commission_taker_percent: '0.4' },
        GMT_USD: { max_quantity: '5' },
      },
      'POST /v1.1/margin/pair/list': { pairs: [{ name: 'BTC_USD', max_order_quantity: '9' }] },
      'POST /v1.1/user_info': { balances: { BTC: '2' }, reserved: { BTC: '1' } },
    },
    returns: {
      'BTC/USD': {
        margin: true,
        taker: 0.004,
        precision: { amount: 1e-8, price: 0.01 },
        limits: { amount: { max: 9 }, cost: { min: 1 } },
      },
      'GMT Token/USD': { margin: false, limits: { amount: { max: undefined } } },
      USD: { type: 'crypto', networks: { TRC20: { deposit: false, limits: { withdraw: { min: 10 } } } } },
      EUR: { type: 'fiat' },
      balance: { BTC: { free: 2, used: 1, total: 3 } },
    },
  },
});

// With the markets given, the dialogues below hold just the requests of the call itself.
testAdapter(exmo, credentials, markets, {
  'the form of an order is signed': {
    // The HMAC-SHA512 is taken over the whole form including the nonce, and the numeric order id 7
    // comes back as the string `7`.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 10.126, { timeInForce: 'PO', clientOrderId: '55' }),
    dialogue: { 'POST /v1.1/order_create': placed },
    body: orderBody,
    headers: { key: 'key', sign: createHmac('sha512', 'secret').update(orderBody).digest('hex') },
    returns: { id: '7', symbol: 'BTC/USD' },
  },
  'a cost takes the place of the quantity under a type of its own': {
    // The cost 50.129 is cut to 50.12, not rounded up as a price would be. It travels in the
    // `quantity` field, so the `_total` type is what marks it as money, and the price is sent as
    // 0.
    call: (exchange) => exchange.createMarketOrderWithCost('BTC/USD', 'sell', 50.129),
    dialogue: { 'POST /v1.1/order_create': placed },
    body: form('pair=BTC_USD&quantity=50.12&price=0&type=market_sell_total'),
  },
  'a spot stop order has an endpoint of its own': {
    // This answer carries `parent_order_id` where others have `order_id`, so the unified id must
    // be read from there too.
    call: (exchange) => exchange.createStopMarketOrder('BTC/USD', 'sell', 2, 9),
    dialogue: { 'POST /v1.1/stop_market_order_create': { parent_order_id: 8 } },
    body: form('pair=BTC_USD&quantity=2&type=sell&trigger_price=9'),
    returns: { id: '8' },
  },
  'it cannot have a limit': {
    // Here 8 is the limit price and 9 the trigger. The spot stop form has room for the trigger
    // alone, so the limit would be lost if the call went through.
    call: (exchange) => exchange.createStopLimitOrder('BTC/USD', 'sell', 2, 8, 9),
    dialogue: {},
    throws: new BadRequest(),
  },
  'nor a cost, which would go out as its quantity': {
    // If it were sent, 50 USD would be read as 50 BTC.
    call: (exchange) => exchange.createMarketBuyOrderWithCost('BTC/USD', 50, { triggerPrice: 9 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a margin order has its side and its trigger in its type': {
    // The type is put together from the trigger, the kind and the side: `stop_` + `limit` +
    // `_sell`. There is no separate field for the side, so a wrong type would turn the order
    // round.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'limit', 'sell', 2, 8, { ...margin, triggerPrice: 9 }),
    dialogue: { 'POST /v1.1/margin/user/order/create': { order_id: 9 } },
    body: form('pair=BTC_USD&quantity=2&price=8&stop_price=9&type=stop_limit_sell&leverage=2'),
  },
  'an own type must not contradict the side': {
    // `limit_buy` already holds a side. Following either it or the argument `sell` would be a
    // guess about the direction of the trade, so the call fails.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit_buy', 'sell', 2, 8, margin),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a margin order needs a leverage': {
    // This is the shared `margin` setting without its leverage.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 8, { marginMode: 'isolated' }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'margin goes to a position, which the pair does not name': {
    // The call succeeds with a `position_id` in the params; the symbol cannot stand in for it.
    call: (exchange) => exchange.addMargin('BTC/USD', 5),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a stop order is cancelled as a parent': {
    // `trigger: true` switches both the endpoint and the name of the id field. Without it the id
    // would go to the plain cancel as in the last case. No symbol is needed.
    call: (exchange) => exchange.cancelOrder('8', undefined, { trigger: true }),
    dialogue: { 'POST /v1.1/stop_market_order_cancel': {} },
    body: form('parent_order_id=8'),
  },
  'an order is told by what came in and what went out': {
    // The answer names no pair. For a sale, what went out is the base and what came in is the
    // quote: 2 BTC out and 20 USD in give BTC/USD, amount 2 and cost 20. The word `sell` is a side
    // and tells no order type, hence `undefined`. A commission of 0.2 percent is the rate 0.002.
    call: (exchange) => exchange.fetchOrder('7'),
    dialogue: {
      'POST /v1.1/order_trades': {
        type: 'sell',
        in_currency: 'USD',
        in_amount: '20',
        out_currency: 'BTC',
        out_amount: '2',
        trades: [
          { quantity: '2', price: '10', amount: '20', commission_amount: '0.04', commission_percent: '0.2' },
        ],
      },
    },
    returns: {
      id: '7',
      symbol: 'BTC/USD',
      side: 'sell',
      type: undefined,
      amount: 2,
      cost: 20,
      trades: [{ fee: { cost: 0.04, rate: 0.002 } }],
    },
  },
  'open orders are only those of the symbol': {
    // The answer is grouped by pair and covers all of them, so the adapter has to pick the group
    // itself. A stop price of `0` means no trigger and must not appear as a price of zero.
    call: (exchange) => exchange.fetchOpenOrders('XRP/USD'),
    dialogue: {
      'POST /v1.1/user_open_orders': {
        BTC_USD: [{ order_id: '1', pair: 'BTC_USD' }],
        XRP_USD: [{ order_id: '2', pair: 'XRP_USD', stop_price: '0' }],
      },
    },
    returns: [{ id: '2', status: 'open', triggerPrice: undefined }],
  },
  'fewer trades than were asked for are all': {
    // 50 trades do not fill the page of 100, so paging ends after the request with offset 0.
    call: async (exchange) =>
      (await exchange.fetchMyTrades('BTC/USD', 1000, undefined, { paginate: true })).length,
    dialogue: {
      'POST /v1.1/user_trades': {
        BTC_USD: Array.from({ length: 50 }, (_, index) => ({ trade_id: index, date: 1_700_000_000 + index })),
      },
    },
    body: form('pair=BTC_USD&limit=100&offset=0'),
    returns: 50,
  },
  'more than were asked for come whole': {
    // 150 entries exceed the page size of 100, and none may be cut off. Deposits and withdrawals
    // share one endpoint.
    call: async (exchange) => {
      // `as const` keeps this a tuple, which TypeScript needs to spread it into fixed parameters.
      const all = [1000, undefined, { paginate: true }] as const;
      const lists = [
        await exchange.fetchMyTrades('BTC/USD', ...all),
        await exchange.fetchCanceledOrders('BTC/USD', ...all),
        await exchange.fetchDeposits('BTC', ...all),
        await exchange.fetchWithdrawals('BTC', ...all),
      ];
      return lists.map(({ length }) => length);
    },
    dialogue: {
      'POST /v1.1/user_trades': { BTC_USD: many },
      'POST /v1.1/user_cancelled_orders': many,
      'POST /v1.1/wallet_operations': { items: many },
    },
    returns: [150, 150, 150, 150],
  },
  'cancelled orders start at the first page, also from a time': {
    // The time is not part of the form, which keeps offset 0. `created: 2` is in seconds, so the
    // order lies at 2000 ms, after the requested 1000.
    call: (exchange) => exchange.fetchCanceledOrders(undefined, 1000),
    dialogue: { 'POST /v1.1/user_cancelled_orders': [{ order_id: '1', pair: 'BTC_USD', created: 2 }] },
    body: form('limit=100&offset=0'),
    returns: [{ id: '1', status: 'canceled' }],
  },
  'candles end now at the latest': {
    // The wanted end of `now + 5000` is pulled back to the present. The start lies 36001 seconds
    // before it, ten hours for ten candles plus one second.
    call: (exchange) => exchange.fetchOHLCV('BTC/USD', '1h', undefined, 10, { until: now + 5000 }),
    dialogue: {
      'GET /v1.1/candles_history?symbol=BTC_USD&resolution=60&from=1735751044&to=1735787045': {
        candles: [{ t: 1000, o: 1, h: 4, l: 0.5, c: 2, v: 7 }],
      },
    },
    returns: [[1000, 1, 4, 0.5, 2, 7]],
  },
  'a withdrawal names its tag and its network in own words': {
    // JavaScript prints this amount as `1e-7`, so it must be written out in plain decimals. The
    // tag goes out as `invoice`, `trx` as `TRC20`, and the id is read from `task_id`.
    call: (exchange) => exchange.withdraw('USD', 0.0000001, 'Tabc', '77', { network: 'trx' }),
    dialogue: { 'POST /v1.1/withdraw_crypt': { result: true, error: '', task_id: 5 } },
    body: form('amount=0.0000001&currency=USD&address=Tabc&invoice=77&transport=TRC20'),
    returns: { id: '5', currency: 'USD' },
  },
  'a withdrawal is told without its fee, which the last table of plain fees may supply': {
    // The order of the calls matters: the first fills the fees that the withdrawals fall back on,
    // and the second must not spoil them. The first entry brings its own commission, 10 - 1 = 9;
    // the second has none and takes 1.5 from the table, 10 - 1.5 = 8.5.
    call: async (exchange) => {
      await exchange.fetchTransactionFees();
      await exchange.fetchDepositWithdrawFees();
      return exchange.fetchWithdrawals();
    },
    dialogue: {
      'GET /v1.1/payments/providers/crypto/list': inTurn(providers, providers),
      'POST /v1.1/wallet_operations': {
        items: [
          { type: 'withdrawal', currency: 'USD', amount: '-10', commission: '1', account: 'USD: Tabc' },
          { type: 'withdrawal', currency: 'USD', amount: '-10', status: 'Paid' },
        ],
      },
    },
    returns: [
      { amount: 9, address: 'Tabc', fee: { cost: 1, currency: 'USD' } },
      { amount: 8.5, status: 'ok', fee: { cost: 1.5 } },
    ],
  },
  'a deposit address holds its tag': {
    // One answer holds the addresses of several currencies, and the tag follows the address after
    // a comma.
    call: (exchange) => exchange.fetchDepositAddress('XRP'),
    dialogue: { 'POST /v1.1/deposit_address': { BTC: '1abc', XRP: 'rabc,77' } },
    returns: { address: 'rabc', tag: '77' },
  },
  'a spot error has its code in its text': {
    // The number 50052 inside the sentence picks the error class.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /v1.1/user_info': { result: false, error: 'Error 50052: Insufficient funds' } },
    throws: new InsufficientFunds(),
  },
  'a margin error has it in a dictionary': {
    // The margin mode sends the balance call to the wallet list, whose `error` is an object and
    // not a string. Both shapes have to be understood.
    call: (exchange) => exchange.fetchBalance({ marginMode: 'isolated' }),
    dialogue: { 'POST /v1.1/margin/user/wallet/list': { error: { code: 40017, msg: 'Wrong key' } } },
    throws: new AuthenticationError(),
  },
  'a failure needs no text': {
    // `result: false` alone is enough to fail. With no message to show, the raw answer becomes the
    // text.
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'POST /v1.1/order_cancel': { result: false } },
    throws: new ExchangeError('exmo {"result":false}'),
  },
});
