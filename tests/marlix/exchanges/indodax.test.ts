/*
 * Checks the indodax adapter against scripted exchange answers: a case names a call, the dialogue
 * that answers its requests, and what has to come out or be thrown. The first run gets no markets,
 * so they come from /api/pairs; the second starts with a ready table of two. Bodies and queries
 * are built from the harness's now, because the timestamp is part of the text that is signed.
 * Where a case makes several requests, its own body and headers describe the last one, and earlier
 * ones are checked inside the dialogue.
 */
import { createHmac } from 'node:crypto';
import {
  DuplicateOrderId,
  ExchangeError,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
} from '../../../marlix/base/errors.ts';
import { indodax } from '../../../marlix/exchanges/indodax/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  {
    id: 'btcidr',
    symbol: 'BTC/IDR',
    baseId: 'btc',
    quoteId: 'idr',
    precision: { amount: 1e-8, price: 1000, cost: 1 },
  },
  { id: 'usdtidr', symbol: 'USDT/IDR', baseId: 'usdt', quoteId: 'idr' },
];
/**
 * The form methods share this one address, so the key does not tell them apart. A case that cares
 * which method was called has to check the body.
 */
const PRIVATE = 'POST https://indodax.com/tapi';
const ok = (data: unknown) => ({ success: 1, return: data });
/**
 * The order of the fields is part of the expectation, since the signature is taken over this very
 * text and would change with it.
 */
const form = (method: string, fields: string) =>
  `method=${method}&timestamp=${now}&recvWindow=5000&${fields}`;
/**
 * Ties the check of one trade form to its answer, so that a sequence of orders can be checked step
 * by step inside inTurn.
 */
const placed = (fields: string) =>
  reply({ expects: { body: form('trade', `pair=btcidr&${fields}`) }, body: ok({ order_id: 7 }) });
/**
 * Kept as a constant because the same text serves as the expected body and as the input of the
 * expected signature. The price stands as the caller gave it, although the market's price step is
 * 1000.
 */
const limitBuy = form(
  'trade',
  'pair=btcidr&type=buy&order_type=limit&client_order_id=c1&price=100000001&btc=0.5',
);
const addresses = ok({ address: { usdt: '0xabc', btc: '' }, network: { usdt: 'bep20,trc20' } });
/**
 * The same networks as a list instead of a text with commas; the adapter has to read both shapes.
 */
const listedNetworks = ok({ address: { usdt: '0xabc' }, network: { usdt: ['bep20', 'trc20'] } });
/**
 * The candle query counts in seconds, whereas now is in milliseconds.
 */
const second = Math.floor(now / 1000);
const day = 86_400_000;
/**
 * Both times are milliseconds. The text is part of the dialogue's key, so a changed order of
 * parameters would find no answer.
 */
const pastOrders = (startTime: number, endTime: number) =>
  `timestamp=${now}&recvWindow=5000&symbol=btcidr&startTime=${startTime}&endTime=${endTime}&limit=1000`;
const lastWeek = pastOrders(now - 7 * day, now);
const lastDay = pastOrders(now - day, now);
/**
 * The HMAC key has to equal the secret in credentials, or the expected signatures no longer fit.
 */
const signatureOf = (text: string) => createHmac('sha512', 'secret').update(text).digest('hex');

testAdapter(indodax, credentials, undefined, {
  "the exchange's base currency is the quote": {
    // The elements are evaluated from left to right, so the markets are read after fetchBalance
    // has caused them to be loaded. The answers check that str becomes XLM, that price_round 2
    // gives a step of 0.01 where price_precision is 0, and that 0.3 percent becomes 0.003.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets],
    dialogue: {
      'GET /api/pairs': [
        {
          id: 'stridr',
          traded_currency: 'str',
          base_currency: 'idr',
          price_round: 2,
          price_precision: 0,
          volume_precision: 0,
          is_maintenance: 1,
        },
        {
          id: 'btcidr',
          traded_currency: 'btc',
          base_currency: 'idr',
          price_round: 8,
          price_precision: 1000,
          trade_fee_percent: 0.3,
          trade_min_base_currency: 50_000,
        },
      ],
      [PRIVATE]: ok({ server_time: 7, balance: { str: '2' }, balance_hold: { str: '1' } }),
    },
    returns: [
      { timestamp: 7000, XLM: { free: 2, used: 1, total: 3 } },
      {
        'XLM/IDR': { active: false, precision: { amount: 1e-8, price: 0.01, cost: 1 } },
        'BTC/IDR': {
          taker: 0.003,
          precision: { price: 1000 },
          limits: { price: { min: undefined }, cost: { min: 50_000 } },
        },
      },
    ],
  },
});

testAdapter(indodax, credentials, markets, {
  'a limit buy names its price and amount, not the sum; the form is signed': {
    // The key travels in one header and the signature of the whole form in another; the numeric
    // order_id comes back as text.
    call: (exchange) =>
      exchange.createOrder('BTC/IDR', 'limit', 'buy', 0.5, 100_000_001, { clientOrderId: 'c1' }),
    dialogue: { [PRIVATE]: ok({ order_id: 7 }) },
    body: limitBuy,
    headers: { key: 'key', sign: signatureOf(limitBuy) },
    returns: { id: '7' },
  },
  'a market order says so; a purchase names what it spends, a sale its amount': {
    // The orders are awaited one after the other, because inTurn pairs its replies with the
    // requests by position.
    call: async (exchange) => {
      // What is spent is 0.5 × 100000001 = 50000000.5, cut to the cost step of 1, hence
      // idr=50000000.
      await exchange.createOrder('BTC/IDR', 'market', 'buy', 0.5, 100_000_001);
      // An explicit cost makes the price unnecessary, and the amount of 0.5 is not sent.
      await exchange.createOrder('BTC/IDR', 'market', 'buy', 0.5, undefined, { cost: 1_000_000 });
      // The price of 100 has no place in the form of a market sale.
      await exchange.createOrder('BTC/IDR', 'market', 'sell', 0.5, 100);
    },
    dialogue: {
      [PRIVATE]: inTurn(
        placed('type=buy&order_type=market&idr=50000000'),
        placed('type=buy&order_type=market&idr=1000000'),
        placed('type=sell&order_type=market&btc=0.5'),
      ),
    },
  },
  'a cancel names the side': {
    // The side comes in through the params and goes out as type.
    call: (exchange) => exchange.cancelOrder('7', 'BTC/IDR', { side: 'buy' }),
    dialogue: { [PRIVATE]: ok({ order_id: 7, pair: 'btc_idr', type: 'buy' }) },
    body: form('cancelOrder', 'order_id=7&pair=btcidr&type=buy'),
    returns: { id: '7', symbol: 'BTC/IDR', status: 'canceled' },
  },
  "an order is found by the caller's own id, by another method; beside an id, that is not sent": {
    // The first lookup has an id, so the client id beside it stays out of the form. The second has
    // just the client id and needs getOrderByClientOrderId.
    call: async (exchange) => [
      await exchange.fetchOrder('7', 'BTC/IDR', { clientOrderId: 'c1' }),
      await exchange.fetchOrderWithClientOrderId('c1', 'BTC/IDR'),
    ],
    dialogue: {
      [PRIVATE]: inTurn(
        reply({
          expects: { body: form('getOrder', 'pair=btcidr&order_id=7') },
          body: ok({ order: { order_id: '7' } }),
        }),
        ok({ order: { order_id: '8', client_order_id: 'c1' } }),
      ),
    },
    body: form('getOrderByClientOrderId', 'client_order_id=c1'),
    returns: [{ id: '7' }, { id: '8', clientOrderId: 'c1', symbol: 'BTC/IDR' }],
  },
  'a purchase tells its cost, a sale its amount; times are seconds': {
    // The first order gives no price, so its cost of 5000 is known but its amount is not. The
    // second has filled 3 − 1 = 2. The third has spent 1000 − 750 = 250, which at a price of 100
    // is 2.5 filled out of 10, with 7.5 remaining. The sum may stand under order_rp or order_idr.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      [PRIVATE]: ok({
        orders: {
          btc_idr: [
            { order_id: '1', submit_time: '7', type: 'buy', order_rp: '5000' },
            { order_id: '2', submit_time: '8', type: 'sell', order_btc: '3', remain_btc: '1' },
            {
              order_id: '3',
              submit_time: '9',
              type: 'buy',
              price: '100',
              order_idr: '1000',
              remain_idr: '750',
            },
          ],
        },
      }),
    },
    returns: [
      { symbol: 'BTC/IDR', timestamp: 7000, status: 'open', cost: 5000, amount: undefined },
      { amount: 3, filled: 2 },
      { cost: 250, amount: 10, filled: 2.5, remaining: 7.5 },
    ],
  },
  'past orders come by the week; the query is signed': {
    // Without a start the query reaches back seven days; with one it begins there. The cancelled
    // order is left out, and the cost is 5 × 2 = 10. Here submitTime is already in milliseconds,
    // so 7 stays 7, unlike the seconds of the form methods.
    call: async (exchange) => [
      await exchange.fetchClosedOrders('BTC/IDR'),
      await exchange.fetchClosedOrders('BTC/IDR', now - day),
    ],
    dialogue: {
      [`GET https://tapi.indodax.com/api/v2/order/histories?${lastWeek}`]: {
        data: [
          { orderId: '1', status: 'CANCELLED', executedQty: '0' },
          {
            orderId: '2',
            status: 'FILLED',
            side: 'SELL',
            type: 'LIMIT',
            price: '5',
            oriQty: '2',
            executedQty: '2',
            submitTime: 7,
          },
        ],
      },
      [`GET https://tapi.indodax.com/api/v2/order/histories?${lastDay}`]: { data: [] },
    },
    headers: { 'x-apikey': 'key', sign: signatureOf(lastDay) },
    returns: [[{ id: '2', symbol: 'BTC/IDR', side: 'sell', type: 'limit', cost: 10, timestamp: 7 }], []],
  },
  'tickers are keyed with an underscore': {
    // The ticker stands under btc_idr although the market's id is btcidr, so the lookup cannot use
    // the id as it is.
    call: (exchange) => exchange.fetchTickers(['BTC/IDR']),
    dialogue: { 'GET /api/ticker_all': { tickers: { btc_idr: { buy: '9', vol_btc: '2', vol_idr: '20' } } } },
    returns: { 'BTC/IDR': { bid: 9, baseVolume: 2, quoteVolume: 20 } },
  },
  'candles reach back from now': {
    // One hour is asked for as 60 minutes. The start lies one second further back than 1000 such
    // candles, 1000 × 3600 = 3600000 seconds.
    call: (exchange) => exchange.fetchOHLCV('BTC/IDR', '1h'),
    dialogue: {
      [`GET /tradingview/history_v2?to=${second}&tf=60&symbol=btcidr&from=${second - 3_600_001}`]: [
        { Time: 7, Open: 1, High: 4, Low: 0.5, Close: 2, Volume: '9' },
      ],
    },
    returns: [[7000, 1, 4, 0.5, 2, 9]],
  },
  'a withdrawal with an id is done, although its answer has no `return`': {
    // The id stands beside success here, so the adapter may not insist on `return` for this
    // method. The request_id is taken from the clock.
    call: (exchange) => exchange.withdraw('BTC', 2, 'bc1abc', '77'),
    dialogue: { [PRIVATE]: { success: 1, withdraw_id: 'w1', withdraw_amount: '2' } },
    body: form(
      'withdrawCoin',
      `currency=btc&withdraw_amount=2&withdraw_address=bc1abc&request_id=${now}&withdraw_memo=77`,
    ),
    returns: { id: 'w1', type: 'withdrawal', currency: 'BTC', amount: 2 },
  },
  'a withdrawal may name its network': {
    call: async (exchange) => {
      // The order has to match the list of replies below. BSC turns into bep20, while a name
      // without a translation goes out unchanged apart from its URL encoding.
      for (const network of ['BSC', 'ERC20', 'Stellar Token']) {
        await exchange.withdraw('USDT', 2, '0xabc', undefined, { network });
      }
    },
    dialogue: {
      [PRIVATE]: inTurn(
        ...['bep20', 'erc20', 'Stellar%20Token'].map((network) =>
          reply({
            expects: { body: new RegExp(`&network=${network}$`) },
            body: { success: 1, withdraw_id: 'w1' },
          }),
        ),
      ),
    },
  },
  'a transaction has the currency of its list': {
    // The lists are merged by time: the deposit of second 7 comes before the withdrawal of second
    // 8, although the answer names withdrawals first. The fee takes its currency from the key of
    // the list as well.
    call: (exchange) => exchange.fetchDepositsWithdrawals(),
    dialogue: {
      [PRIVATE]: ok({
        withdraw: { btc: [{ withdraw_id: 'w1', submit_time: '8', fee: '1' }] },
        deposit: { idr: [{ deposit_id: 'd1', success_time: '7', status: 'success' }] },
      }),
    },
    returns: [
      { type: 'deposit', currency: 'IDR', status: 'ok' },
      { type: 'withdrawal', currency: 'BTC', fee: { currency: 'BTC', cost: 1 } },
    ],
  },
  'one address may serve several networks': {
    // An address that serves several networks reports them as a list, unless the caller asks for
    // one of them.
    call: async (exchange) => [
      await exchange.fetchDepositAddresses(),
      await exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    ],
    dialogue: { [PRIVATE]: inTurn(addresses, listedNetworks) },
    returns: [{ USDT: { network: ['BSC', 'TRC20'] } }, { address: '0xabc', network: 'TRC20' }],
  },
  'it is not given out for another': {
    // The address serves bep20 and trc20 only; handing it out for ERC20 could lose the coins sent
    // there.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'ERC20' }),
    dialogue: { [PRIVATE]: addresses },
    throws: new InvalidAddress(),
  },
  'nor without the memo that it needs': {
    // For USDT the network ton needs a memo and drops out, which leaves TRC20 as a single name
    // instead of a list. BTC has no other network left, so asking for it fails.
    call: async (exchange) => {
      const { USDT } = await exchange.fetchDepositAddresses();
      // The error is turned into its class so that it can stand among the returned values.
      return [USDT, await exchange.fetchDepositAddress('BTC').catch((error: Error) => error.constructor)];
    },
    dialogue: {
      [PRIVATE]: ok({
        address: { btc: '17wG', usdt: '0xabc' },
        network: { btc: 'mainnet', usdt: ['ton', 'trc20'] },
        memo_is_required: { btc: { mainnet: true }, usdt: { ton: true, trc20: false } },
      }),
    },
    returns: [{ address: '0xabc', network: 'TRC20' }, InvalidAddress],
  },
  'an error is known by its whole text': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { [PRIVATE]: { success: 0, error: 'Insufficient balance.' } },
    throws: new InsufficientFunds(),
  },
  'or by a part of it': {
    // The text contains a sum that varies, so it can be recognised only by a fragment.
    call: (exchange) => exchange.createOrder('BTC/IDR', 'limit', 'sell', 1, 1),
    dialogue: { [PRIVATE]: { success: 0, error: 'Minimum order 10.000 IDR' } },
    throws: new InvalidOrder(),
  },
  'an order that was placed already is known by its client id': {
    call: (exchange) => exchange.createOrder('BTC/IDR', 'limit', 'sell', 1, 1, { clientOrderId: 'c1' }),
    dialogue: { [PRIVATE]: { success: 0, error: 'client order id c1 already exists', error_code: '' } },
    throws: new DuplicateOrderId(),
  },
  'a success without content is malformed': {
    // The flag may come as text, and success alone is not enough: without `return` there is no
    // balance to read, and an empty one would mislead.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { [PRIVATE]: { success: '1' } },
    throws: new ExchangeError('indodax: malformed response: {"success":"1"}'),
  },
});
