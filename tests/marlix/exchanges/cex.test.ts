/*
 * Runs the cex adapter through scripted conversations. In a case, `call` drives the adapter,
 * `dialogue` maps request lines to answers, and the remaining fields state the expected headers,
 * body, result or error. The first `testAdapter` block passes no markets, so its case scripts the
 * requests that build them; the second passes a ready list and can go straight to balances,
 * orders, transfers and addresses. An empty `dialogue` means that the adapter has to fail before
 * it sends anything.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  InsufficientFunds,
  InvalidAddress,
  NullResponse,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { cex } from '../../../marlix/exchanges/cex/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const symbol = 'BTC/USDT';
const markets = [{ id: 'BTC-USDT', symbol }];

/**
 * Wraps a payload in the envelope that the adapter has to unwrap. The error case leaves it out,
 * because there the answer has `error` in place of `data`.
 */
const ok = (data: unknown) => ({ ok: 'ok', data });
/**
 * Covers the signed endpoints. The public ones live under `rest-public` and are written out where
 * they are used.
 */
const post = (path: string) => `POST /api/spot/rest/${path}`;
/**
 * `now` is in milliseconds, while the signature header carries whole seconds, rounded down. The
 * `timestamp` inside an order body stays in milliseconds.
 */
const second = Math.floor(now / 1000);
/**
 * One answer serves two calls: the keys under `balancesPerAccounts` become account ids, and the
 * entry under such a key is that account's balance.
 */
const accountStatus = {
  [post('get_my_account_status_v3')]: ok({
    balancesPerAccounts: { sub1: { BTC: { balance: '2', balanceOnHold: '0' } } },
  }),
};
/**
 * A complete order for cases about bad answers. It names `sub1` because an order without a
 * sub-account is refused before a request is made, and the scripted answer would not be reached.
 */
const buy = (exchange: cex) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { accountId: 'sub1' });

testAdapter(cex, credentials, undefined, {
  'currencies are put together from two answers': {
    // Array elements are evaluated in order, so `currencies` is read after loading has filled it.
    // Digit counts become step sizes: `precision: 6` gives 1e-6 and `pricePrecision: 1` gives 0.1,
    // while the lot sizes are taken as they are. The chain `tron` is filed under the code TRC20
    // and keeps its own name as `id`.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: {
      'POST /api/spot/rest-public/get_currencies_info': ok([{ currency: 'USDT', precision: 6 }]),
      'POST /api/spot/rest-public/get_processing_info': ok({
        USDT: { blockchains: { tron: { deposit: 'enabled', withdrawal: 'disabled', withdrawalFee: '1' } } },
      }),
      'POST /api/spot/rest-public/get_pairs_info': ok([
        { base: 'BTC', quote: 'USDT', baseLotSize: '0.001', quoteLotSize: '0.01', pricePrecision: 1 },
      ]),
    },
    body: '{}',
    returns: [
      { [symbol]: { id: 'BTC-USDT', precision: { amount: 0.001, price: 0.1, cost: 0.01 } } },
      {
        USDT: {
          precision: 1e-6,
          deposit: true,
          withdraw: false,
          networks: { TRC20: { id: 'tron', fee: 1 } },
        },
      },
    ],
  },
});

testAdapter(cex, credentials, markets, {
  'path, second and body are signed': {
    // The signed text is path, second and body joined without separators, and a call without
    // parameters still signs `{}`. The digest is base64, not hex. Of a balance of 10 with 3 on
    // hold, 7 is free.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { [post('get_my_wallet_balance')]: ok({ BTC: { balance: '10', balanceOnHold: '3' } }) },
    headers: {
      'x-aggr-key': 'key',
      'x-aggr-timestamp': `${second}`,
      'x-aggr-signature': createHmac('sha256', 'secret')
        .update(`get_my_wallet_balance${second}{}`)
        .digest('base64'),
    },
    returns: { BTC: { free: 7, used: 3, total: 10 } },
  },
  'a sub-account has its key as id, and a balance of its own': {
    call: async (exchange) => [
      await exchange.fetchAccounts(),
      await exchange.fetchBalance({ account: 'sub1' }),
    ],
    dialogue: accountStatus,
    returns: [[{ id: 'sub1' }], { BTC: { free: 2 } }],
  },
  'a stop order sends its trigger with all digits; data may come as text': {
    // 95.0049 must not be cut to a price step on its way out. The order id exceeds 2^53, so an
    // ordinary `JSON.parse` would turn 12345678901234567 into 12345678901234568; the id has to be
    // kept as text.
    call: (exchange) =>
      exchange.createStopOrder(symbol, 'limit', 'sell', 1, 94, 95.0049, {
        accountId: 'sub1',
        clientOrderId: 'c1',
      }),
    dialogue: { [post('do_my_new_order')]: ok('{"orderId":12345678901234567,"status":"NEW"}') },
    body: {
      clientOrderId: 'c1',
      accountId: 'sub1',
      currency1: 'BTC',
      currency2: 'USDT',
      orderType: 'StopLimit',
      side: 'SELL',
      timestamp: now,
      amountCcy1: '1',
      price: '94',
      timeInForce: 'GTC',
      stopPrice: '95.0049',
    },
    returns: { id: '12345678901234567', status: 'open', symbol },
  },
  'a purchase at the market may name what it spends in place of its amount': {
    // The cost of 50 goes out as `amountCcy2`, and the amount of 3 is dropped: the expected body
    // has no `amountCcy1`, nor the price and `timeInForce` of a limit order.
    call: (exchange) =>
      exchange.createOrder(symbol, 'market', 'buy', 3, undefined, {
        accountId: 'sub1',
        clientOrderId: 'c1',
        cost: 50,
      }),
    dialogue: { [post('do_my_new_order')]: ok({ orderId: '7', status: 'FILLED' }) },
    body: {
      clientOrderId: 'c1',
      accountId: 'sub1',
      currency1: 'BTC',
      currency2: 'USDT',
      orderType: 'Market',
      side: 'BUY',
      timestamp: now,
      amountCcy2: '50',
    },
    returns: { id: '7' },
  },
  'an empty cost is none, so an edit without an amount leaves the old order alone': {
    // With `cost: ''` read as not given and the amount undefined, nothing tells the size. The
    // check has to come first, since failing after order 7 had been touched would be too late.
    call: (exchange) =>
      exchange.editOrder('7', symbol, 'market', 'buy', undefined, undefined, { accountId: 'sub1', cost: '' }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'the main account places no orders, so an edit leaves the old one alone': {
    // Amount and price are complete here, so the absent `accountId` alone causes the refusal.
    call: (exchange) => exchange.editOrder('7', symbol, 'limit', 'buy', 1, 100),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a rejection is told as the text that it is, also inside data that came as text': {
    call: buy,
    dialogue: {
      [post('do_my_new_order')]: ok(
        JSON.stringify({ orderId: 1, rejectReason: '{"reason":"Insufficient funds"}' }),
      ),
    },
    throws: new InsufficientFunds('{"reason":"Insufficient funds"}'),
  },
  'an error is matched by a part of its text': {
    call: buy,
    dialogue: { [post('do_my_new_order')]: { error: '{"text":"Api key not passed or incorrect"}' } },
    throws: new AuthenticationError(),
  },
  'what is no JSON is no answer': {
    call: buy,
    dialogue: { [post('do_my_new_order')]: reply({ status: 502, body: 'Bad Gateway' }) },
    throws: new NullResponse('cex returned unparsed response: Bad Gateway'),
  },
  'a closed order is looked for in the archive of a year': {
    // The look back is 31,449,600,000 ms, which is 364 days. The text id '7' is sent as the number
    // 7, and an empty list becomes an error instead of an undefined order.
    call: (exchange) => exchange.fetchClosedOrder('7'),
    dialogue: { [post('get_my_orders')]: ok([]) },
    body: { orderId: 7, archived: true, serverCreateTimestampFrom: now - 31_449_600_000 },
    throws: new OrderNotFound(),
  },
  'a list since a time begins with its oldest record': {
    // The limit of 5000 is cut to a page of 1000. Ascending order matters because of that cut: a
    // descending page would hold the newest records and miss those right after `since`.
    call: (exchange) => exchange.fetchClosedOrders(symbol, 1000, 5000, { until: 9000 }),
    dialogue: { [post('get_my_orders')]: ok([]) },
    body: {
      archived: true,
      pair: 'BTC-USDT',
      pageSize: 1000,
      serverCreateTimestampFrom: 1000,
      serverCreateTimestampTo: 9000,
      sortOrder: 'ASC',
    },
    returns: [],
  },
  'trades up to a time are picked out of the newest: the exchange takes an end only beside a start': {
    // `until` stays out of the body, so the filter runs on the answer and the page is 10000
    // although one trade is wanted. Of 1000, 2000 and 3000 the last is dropped, 2000 itself still
    // counts, and the limit then keeps the newest one left. Asking for one trade would have
    // brought just 3000.
    call: (exchange) => exchange.fetchTrades(symbol, undefined, 1, { until: 2000 }),
    dialogue: {
      'POST https://trade.cex.io/api/spot/rest-public/get_trade_history': ok({
        trades: [1000, 2000, 3000].map((time) => ({
          tradeId: `${time}`,
          dateISO: new Date(time).toISOString(),
        })),
      }),
    },
    body: { pair: 'BTC-USDT', pageSize: 10000 },
    returns: [{ id: '2000' }],
  },
  'a single candle comes as a record, and counts if it has an open': {
    // The awaits run one after the other, so the first answer belongs to '1m' and the second to
    // '5m'. The second has a timestamp but no `open`, and yields an empty list instead of a row of
    // undefined values.
    call: async (exchange) => [
      await exchange.fetchOHLCV(symbol, '1m', undefined, 1, { dataType: 'bestBid' }),
      await exchange.fetchOHLCV(symbol, '5m', undefined, 1, { dataType: 'bestBid' }),
    ],
    dialogue: {
      'POST /api/spot/rest-public/get_candles': inTurn(
        ok({ timestamp: now, open: '1', high: '4', low: '0.5', close: '2', volume: '10' }),
        ok({ timestamp: now, resolution: '5m' }),
      ),
    },
    returns: [[[now, 1, 4, 0.5, 2, 10]], []],
  },
  'the empty text names the main account, on either end of a transfer': {
    // The two ends choose the endpoint: wallet to sub-account is a deposit, sub-account to
    // sub-account an internal transfer, and sub-account to wallet a withdrawal. Without a `guid`
    // the adapter makes a 36 character id, which can be matched by pattern only. The first two
    // answers check their own bodies; the `body` of the case describes the last request.
    call: async (exchange) => [
      await exchange.transfer('USDT', 5, '', 'sub1'),
      await exchange.transfer('USDT', 5, 'sub1', 'sub2'),
      await exchange.transfer('USDT', 5, 'sub2', '', { guid: 'g1' }),
    ],
    dialogue: {
      [post('do_deposit_funds_from_wallet')]: reply({
        expects: { body: /"accountId":"sub1","clientTxId":"[\da-f-]{36}"/ },
        body: ok({ clientTxId: 'g0', status: 'approved' }),
      }),
      [post('do_my_internal_transfer')]: reply({
        expects: { body: { currency: 'USDT', amount: '5', fromAccountId: 'sub1', toAccountId: 'sub2' } },
        body: ok({ transactionId: 9 }),
      }),
      [post('do_withdrawal_funds_to_wallet')]: ok({ clientTxId: 'g1', status: 'pending' }),
    },
    body: { currency: 'USDT', amount: '5', accountId: 'sub2', clientTxId: 'g1' },
    returns: [{ id: 'g0', status: 'ok', fromAccount: '', toAccount: 'sub1' }, { id: '9' }, { id: 'g1' }],
  },
  'an address may come as destination and memo, and fees come in percent': {
    // The network code is translated both ways: ERC20 goes out as `ethereum` and comes back as
    // ERC20. A fee of 0.25 percent is divided by 100 to give the rate 0.0025.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('USDT', { accountId: 'sub1', network: 'ERC20' }),
      await exchange.fetchTradingFees(),
    ],
    dialogue: {
      [post('get_deposit_address')]: reply({
        expects: { body: { accountId: 'sub1', currency: 'USDT', blockchain: 'ethereum' } },
        body: ok({ destination: '0xabc', memo: '7', blockchain: 'ethereum' }),
      }),
      [post('get_my_current_fee')]: ok({ tradingFee: { 'BTC-USDT': { percent: '0.25' } } }),
    },
    returns: [{ address: '0xabc', tag: '7', network: 'ERC20' }, { [symbol]: { taker: 0.0025 } }],
  },
  'an address of another network is not returned': {
    // TRC20 is asked for as `tron`, but the answer says `polygon`. Handing out that address under
    // the wrong network could cost a depositor the money, so the mismatch raises.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { accountId: 'sub1', network: 'TRC20' }),
    dialogue: {
      [post('get_deposit_address')]: ok({ address: '0xabc', currency: 'USDT', blockchain: 'polygon' }),
    },
    body: { accountId: 'sub1', currency: 'USDT', blockchain: 'tron' },
    throws: new InvalidAddress(),
  },
});
