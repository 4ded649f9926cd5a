/*
 * Checks the coinex adapter against scripted answers, in two runs of `testAdapter`. The first run
 * gets no markets, so that loading them from the exchange is itself under test; the second gets
 * the small `markets` list and covers orders, history, transfers, signatures and errors. The
 * helpers above the runs build answers, signatures and order arguments that the cases share.
 * Expected times and signatures rest on the harness clock `now`. A recurring theme is that a spot
 * market and its swap have the same id, so the adapter must tell them apart by other means.
 */
import { createHash, createHmac } from 'node:crypto';
import {
  BadRequest,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { coinex } from '../../../marlix/exchanges/coinex/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * Both symbols belong to the id `BTCUSDT`; the part after the colon is the currency in which the
 * swap settles.
 */
const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
/** A page of ended positions, and one that began so many milliseconds ago. */
const endedPositions = (start: number, end: number) =>
  `GET /v2/futures/finished-position?end_time=${now - end}&limit=3&*&start_time=${now - start}`;
const position = (position_id: number, age: number) => ({
  position_id,
  market: 'BTCUSDT',
  created_at: now - age,
});
/**
 * `ABCUSDT` is listed as a spot market only. The case about positions relies on its swap being
 * absent here.
 */
const markets = [
  { id: 'BTCUSDT', symbol: spot },
  { id: 'BTCUSDT', symbol: swap },
  { id: 'ABCUSDT', symbol: 'ABC/USDT' },
];

/**
 * Wraps data in the envelope of a successful answer. Batch entries carry a `code` of their own
 * inside `data`, so an envelope made here can still hold failed entries.
 */
const ok = (data: unknown) => ({ code: 0, message: 'OK', data });
/**
 * A plain hash, used for the version 1 and perpetual signatures, where the secret is part of the
 * hashed text. `signatureOf` is for version 2, where the secret is the HMAC key instead.
 */
const digest = (name: string, text: string) => createHash(name).update(text).digest('hex');
const signatureOf = (text: string) => createHmac('sha256', 'secret').update(text).digest('hex');
const limitOrder = (symbol: string, params: Dict = {}) => ({
  symbol,
  type: 'limit',
  side: 'buy',
  amount: 1,
  price: 100,
  params,
});
/**
 * Builds a case in which the adapter must throw `NotSupported` by itself. The dialogue is empty,
 * so a refusal that came only after a request would not fit.
 */
const refused = (call: (exchange: coinex) => unknown) => ({ call, dialogue: {}, throws: new NotSupported() });

/**
 * Both precisions count decimal places: 4 becomes a step of 0.0001 for the amount and 2 a step of
 * 0.01 for the price.
 */
const pair = {
  market: 'BTCUSDT',
  base_ccy: 'BTC',
  quote_ccy: 'USDT',
  base_ccy_precision: 4,
  quote_ccy_precision: 2,
};

testAdapter(coinex, credentials, undefined, {
  'a spot market and its swap share an id; chains become networks': {
    // The array is evaluated in order, so `currencies` is read only after the markets have loaded.
    // A linear contract settles in its quote currency and an inverse one in its base, hence
    // `BTC/USD:BTC`. The leverage list 3, 10, 125 yields its smallest and largest entries, and a
    // `tick_size` of 0.5 takes precedence over the 0.01 that the quote precision would give. The
    // BSC chain is inactive because withdrawals are off, even though deposits are on.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: {
      'GET /v2/assets/all-deposit-withdraw-config': ok([
        {
          asset: { ccy: 'USDT', deposit_enabled: true, withdraw_enabled: true },
          chains: [
            {
              chain: 'BSC',
              deposit_enabled: true,
              withdraw_enabled: false,
              withdrawal_fee: '0.3',
              withdrawal_precision: 6,
            },
            { chain: '' },
          ],
        },
        { asset: {} },
      ]),
      'GET /v2/spot/market': ok([{ ...pair, is_margin_available: true, taker_fee_rate: '0.002' }]),
      'GET /v2/futures/market': ok([
        {
          ...pair,
          contract_type: 'linear',
          leverage: [3, 10, 125],
          taker_fee_rate: '0.0005',
          is_api_trading_available: false,
        },
        { ...pair, market: 'BTCUSD', quote_ccy: 'USD', contract_type: 'inverse' },
        { ...pair, market: 'BTCUSDC', quote_ccy: 'USDC', contract_type: 'linear', tick_size: '0.5' },
      ]),
    },
    returns: [
      {
        [spot]: { margin: true, taker: 0.002, precision: { amount: 0.0001, price: 0.01 } },
        [swap]: { linear: true, active: false, taker: 0.0005, limits: { leverage: { min: 3, max: 125 } } },
        'BTC/USD:BTC': { inverse: true },
        'BTC/USDC:USDC': { linear: true, precision: { price: 0.5 } },
      },
      { USDT: { precision: 1e-6, fee: 0.3, networks: { BEP20: { id: 'BSC', active: false } } } },
    ],
  },
});

testAdapter(coinex, credentials, markets, {
  'the position of a contract that is newer than the markets is not one of the pair with its id': {
    // `ABCUSDT` matches a known spot market, but a position can only belong to a contract. The
    // symbol `ABC/USDT:USDT` has to be made up for it, as reporting `ABC/USDT` would point callers
    // to the wrong market.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /v2/futures/pending-position?market_type=FUTURES': ok([
        { market: 'BTCUSDT' },
        { market: 'ABCUSDT' },
      ]),
    },
    returns: [{ symbol: swap }, { symbol: 'ABC/USDT:USDT' }],
  },
  'a query is sorted, and stands unencoded in address and signature': {
    // `trigger` selects the stop-order address and `margin` the market type. The signed text is
    // method, path with query, and timestamp, so the comma in `ids` must look the same in both
    // places; encoding it in one of them would break the signature. An `updated_at` of 0 does not
    // count as a time, and `created_at` is used in its place.
    call: (exchange) =>
      exchange.fetchOpenOrders(spot, undefined, 5, { trigger: true, margin: true, ids: '1,2' }),
    dialogue: {
      'GET /v2/spot/pending-stop-order?ids=1,2&limit=5&market=BTCUSDT&market_type=MARGIN': ok([
        { stop_id: 7, market: 'BTCUSDT', market_type: 'MARGIN', client_id: '', created_at: 5, updated_at: 0 },
      ]),
    },
    headers: {
      'x-coinex-key': 'key',
      'x-coinex-timestamp': `${now}`,
      'x-coinex-sign': signatureOf(
        `GET/v2/spot/pending-stop-order?ids=1,2&limit=5&market=BTCUSDT&market_type=MARGIN${now}`,
      ),
    },
    returns: [{ id: '7', symbol: spot, status: 'open', clientOrderId: undefined, lastTradeTimestamp: 5 }],
  },
  'an order that was cancelled after a fill is canceled': {
    call: (exchange) => exchange.fetchOrder('7', spot),
    dialogue: {
      'GET /v2/spot/order-status?market=BTCUSDT&order_id=7': ok({ order_id: 7, status: 'part_canceled' }),
    },
    returns: { id: '7', status: 'canceled' },
  },
  'a withdrawal that was audited is on its way': {
    // An audited withdrawal has been approved but not finished, so it must not be reported as
    // `ok`.
    call: (exchange) => exchange.fetchWithdrawals(),
    dialogue: {
      'GET /v2/assets/withdraw?limit=100': ok([{ withdraw_id: 1, ccy: 'USDT', status: 'audited' }]),
    },
    returns: [{ id: '1', status: 'pending' }],
  },
  'no history comes ten records at a time, unless its pages are turned': {
    // Without a limit from the caller the adapter asks for 100 records. Once `page` is given it
    // adds no limit, as the last two addresses show.
    call: async (exchange) => [
      await exchange.fetchTransfers('USDT'),
      await exchange.fetchFundingHistory(swap),
      await exchange.fetchClosedOrders(spot),
      await exchange.fetchDeposits(undefined, undefined, undefined, { page: 2 }),
      await exchange.fetchMyTrades(spot, undefined, undefined, { page: 2 }),
    ],
    dialogue: {
      'GET /v2/assets/transfer-history?ccy=USDT&limit=100&transfer_type=FUTURES': ok([]),
      'GET /v2/futures/position-funding-history?limit=100&market=BTCUSDT&market_type=FUTURES': ok([]),
      'GET /v2/spot/finished-order?limit=100&market=BTCUSDT&market_type=SPOT': ok([]),
      'GET /v2/assets/deposit-history?page=2': ok([]),
      'GET /v2/spot/user-deals?market=BTCUSDT&market_type=SPOT&page=2': ok([]),
    },
  },
  "a candle's volume is in the base currency": {
    // The candle offers both `volume`, 7, and `value`, 14; the last column must be the 7.
    call: (exchange) => exchange.fetchOHLCV(spot),
    dialogue: {
      'GET /v2/spot/kline?market=BTCUSDT&period=1min': ok([
        { created_at: 5, open: '1', high: '4', low: '1', close: '2', volume: '7', value: '14' },
      ]),
    },
    returns: [[5, 1, 4, 1, 2, 7]],
  },
  'candles are asked for by their time': {
    // The missing end of the range is worked out from the limit. Five candles of 60,000 ms span
    // 300,000 ms: a start at 600,000 ends at 600,000 + 300,000 - 1 = 899,999, and an `until` of
    // 600,000 starts at 300,000.
    call: async (exchange) => [
      await exchange.fetchOHLCV(swap, '1m', 600_000, 5),
      await exchange.fetchOHLCV(spot, '1m', undefined, 5, { until: 600_000 }),
    ],
    dialogue: {
      'GET /v2/futures/kline?market=BTCUSDT&period=1min&limit=5&start_time=600000&end_time=899999': ok([]),
      'GET /v2/spot/kline?market=BTCUSDT&period=1min&limit=5&start_time=300000&end_time=600000': ok([]),
    },
    returns: [[], []],
  },
  'a post without fields signs its empty body': {
    // The signed text includes the `{}` that is sent. Leaving it out because there are no fields
    // would make signature and body disagree.
    call: (exchange) => exchange.v2PrivatePostAccountSettings(),
    dialogue: { 'POST /v2/account/settings': ok({}) },
    body: '{}',
    headers: { 'x-coinex-sign': signatureOf(`POST/v2/account/settings{}${now}`) },
  },
  'version 1 sends JSON and signs the fields as a query': {
    // The adapter adds `access_id` and `tonce` and sorts the fields. The MD5 digest is taken over
    // the query form with `secret_key` at its end, although the body is JSON, and is written in
    // capitals. The secret itself does not appear in the body.
    call: (exchange) => exchange.v1PrivatePostOrderLimit({ market: 'BTCUSDT', client_id: 'c1' }),
    dialogue: { 'POST /v1/order/limit': ok({}) },
    body: `{"access_id":"key","client_id":"c1","market":"BTCUSDT","tonce":"${now}"}`,
    headers: {
      authorization: digest(
        'md5',
        `access_id=key&client_id=c1&market=BTCUSDT&tonce=${now}&secret_key=secret`,
      ).toUpperCase(),
    },
  },
  'the perpetual interface has a signature of its own, and its orders get a client id': {
    // The two requests need different checks. The headers of the first are attached to its own
    // reply, while the body pattern at the end of the case describes the post. The signature here
    // is a lower-case SHA-256 digest, and the client id is matched by a pattern because its last
    // 16 characters are generated.
    call: async (exchange) => {
      await exchange.v1PerpetualPrivateGetAssetQuery();
      await exchange.v1PerpetualPrivatePostOrderPutStopLimit();
    },
    dialogue: {
      [`GET /perpetual/v1/asset/query?access_id=key&timestamp=${now}`]: reply({
        expects: {
          headers: {
            accessid: 'key',
            authorization: digest('sha256', `access_id=key&timestamp=${now}&secret_key=secret`),
          },
        },
        body: ok({}),
      }),
      'POST /perpetual/v1/order/put_stop_limit': ok({}),
    },
    body: /^access_id=key&client_id=x-167673045_\w{16}&timestamp=\d+$/,
  },
  'the mark price tells the ticker of a swap from that of its spot market': {
    // Both markets have the id `BTCUSDT`, so the id alone cannot decide; the presence of
    // `mark_price` marks the ticker as that of the swap.
    call: (exchange) => exchange.fetchTickers([swap]),
    dialogue: { 'GET /v2/futures/ticker': ok([{ market: 'BTCUSDT', last: '101', mark_price: '100' }]) },
    returns: { [swap]: { last: 101, markPrice: 100 } },
  },
  'an account that the exchange does not have does not pass for the main one': refused((exchange) =>
    exchange.fetchBalance({ type: 'earn' }),
  ),
  'the margin balance adds up both sides of all markets, debts included': {
    // Each market holds its own pocket of USDT, and these are summed: 2 * 50 is free, 2 * 1 is
    // used, and the debt is 2 * (10 + 0.1) = 20.2. BTC occurs in one market only, with 1 + 0.5 =
    // 1.5 in total and a debt of 0.2 + 0.01 = 0.21. Debt is reported apart and not subtracted from
    // the total.
    call: (exchange) => exchange.fetchBalance({ margin: true }),
    dialogue: {
      'GET /v2/assets/margin/balance': ok(
        ['BTC', 'ETH'].map((base_ccy) => ({
          base_ccy,
          quote_ccy: 'USDT',
          available: { base_ccy: '1', quote_ccy: '50' },
          frozen: { base_ccy: '0.5', quote_ccy: '1' },
          repaid: { base_ccy: '0.2', quote_ccy: '10' },
          interest: { base_ccy: '0.01', quote_ccy: '0.1' },
        })),
      ),
    },
    returns: { BTC: { free: 1, total: 1.5, debt: 0.21 }, USDT: { free: 100, used: 2, debt: 20.2 } },
  },
  'a market buy spends its cost whatever the price setting says, and stays a market order with IOC': {
    // The `amount` in the body is the cost, not the 2 from the call. It is cut to 150.12 and not
    // rounded to 150.13, which would spend more than the caller allowed. `IOC` must not replace
    // the type `market`.
    call: (exchange) =>
      exchange.createOrder(spot, 'market', 'buy', 2, undefined, {
        cost: 150.129,
        createMarketBuyOrderRequiresPrice: false,
        timeInForce: 'IOC',
        clientOrderId: 'c1',
      }),
    dialogue: { 'POST /v2/spot/order': ok({ order_id: 1 }) },
    body: {
      market: 'BTCUSDT',
      market_type: 'SPOT',
      client_id: 'c1',
      side: 'buy',
      type: 'market',
      amount: '150.12',
    },
    returns: { id: '1', symbol: spot },
  },
  'a reduce-only order closes the position and names no side': {
    // `reduceOnly` switches to the address that closes positions, where the side follows from the
    // position, so the `sell` of the call is not sent. `postOnly` turns the type into
    // `maker_only`.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 1, 100, {
        reduceOnly: true,
        postOnly: true,
        client_id: 'c1',
      }),
    dialogue: { 'POST /v2/futures/close-position': ok({ order_id: 1, market: 'BTCUSDT' }) },
    body: {
      market: 'BTCUSDT',
      market_type: 'FUTURES',
      client_id: 'c1',
      type: 'maker_only',
      amount: '1',
      price: '100',
    },
    returns: { id: '1', symbol: swap },
  },
  'a stop loss is set on the position': {
    // The body has no amount or side, as the stop belongs to the position. The result therefore
    // bears the position's id and its side, with `long` read as `buy`, although the call said
    // `sell`.
    call: (exchange) =>
      exchange.createStopLossOrder(swap, 'market', 'sell', 1, undefined, 90, { stop_type: 'mark_price' }),
    dialogue: {
      'POST /v2/futures/set-position-stop-loss': ok({ position_id: 9, side: 'long', stop_loss_price: '90' }),
    },
    body: /^{"client_id":"x-167673045-\w{16}","market":"BTCUSDT","market_type":"FUTURES","stop_loss_price":"90","stop_loss_type":"mark_price"}$/,
    returns: { id: '9', side: 'buy', stopLossPrice: 90 },
  },
  'it cannot have a limit': refused((exchange) =>
    exchange.createStopLossOrder(swap, 'limit', 'sell', 1, 89, 90),
  ),
  'a trigger order that should only reduce could open a position': refused((exchange) =>
    exchange.createTriggerOrder(swap, 'limit', 'sell', 1, 89, 90, { reduceOnly: true }),
  ),
  'a batch must not mix trigger and plain orders': refused((exchange) =>
    exchange.createOrders([limitOrder(spot, { triggerPrice: 90 }), limitOrder(spot)]),
  ),
  'nor hold a reduce-only order in any place': refused((exchange) =>
    exchange.createOrders([limitOrder(swap, { reduceOnly: true }), limitOrder(swap)]),
  ),
  'a margin mode holds for the whole batch': {
    // The margin mode is given beside the batch and not in the order, yet it has to reach the
    // entry as `market_type` `MARGIN`. Otherwise the order would be placed on the plain spot
    // account.
    call: (exchange) =>
      exchange.createOrders([limitOrder(spot, { client_id: 'c1' })], { marginMode: 'isolated' }),
    dialogue: { 'POST /v2/spot/batch-order': ok([{ code: 0, data: { order_id: 1 } }]) },
    body: {
      market: 'BTCUSDT',
      orders: [
        {
          market: 'BTCUSDT',
          client_id: 'c1',
          side: 'buy',
          type: 'limit',
          price: '100',
          market_type: 'MARGIN',
          amount: '1',
        },
      ],
    },
  },
  'the entries of a batch are read from their data or from themselves; others are refused or open': {
    // Results keep the order of the requests, one per entry. The first entry has its id inside
    // `data`, the fourth beside its code. Code 3109 is a clear refusal, but an internal error does
    // not prove that no order was placed, so its status stays undefined instead of `rejected`.
    call: (exchange) => exchange.createOrders(Array.from({ length: 4 }, () => limitOrder(spot))),
    dialogue: {
      'POST /v2/spot/batch-order': ok([
        { code: 0, data: { order_id: 1 } },
        { code: 3109, message: 'balance not enough', data: {} },
        { code: 4003, message: 'Internal error, please contact customer service for help.', data: {} },
        { code: 0, order_id: 3 },
      ]),
    },
    returns: [
      { id: '1', status: 'open' },
      { status: 'rejected', info: { code: '3109' } },
      { status: undefined, info: { code: '4003' } },
      { id: '3', status: 'open' },
    ],
  },
  'a change that is refused does not hide the others': {
    // The refused entry brings no data, so its id `1` is taken from the request in the same
    // position. The accepted one is reported under the id in the answer, 5, and not under the 2
    // that was asked for.
    call: (exchange) => exchange.editOrders(['1', '2'].map((id) => ({ id, ...limitOrder(swap) }))),
    dialogue: {
      'POST /v2/futures/batch-modify-order': ok([
        { code: 3600 },
        { code: 0, data: { order_id: 5, market: 'BTCUSDT' } },
      ]),
    },
    body: {
      orders: [1, 2].map((order_id) => ({
        order_id,
        market: 'BTCUSDT',
        market_type: 'FUTURES',
        amount: '1',
        price: '100',
      })),
    },
    returns: [
      { id: '1', status: 'rejected' },
      { id: '5', symbol: swap },
    ],
  },
  'orders have no time to be chosen by, and books a few depths': {
    // Neither `since` nor `until` reaches the address; 1000 orders are requested and chosen from
    // afterwards. Times 2 to 3 leave two orders, and a limit of 1 counted from `since` keeps the
    // earlier, id 2. A book of 6 levels is requested with a depth of 10 and then cut to 6.
    call: async (exchange) => [
      await exchange.fetchClosedOrders(spot, 2, 1, { until: 3 }),
      await exchange.fetchOpenOrders(spot),
      (await exchange.fetchOrderBook(spot, 6)).bids.length,
    ],
    dialogue: {
      'GET /v2/spot/finished-order?limit=1000&market=BTCUSDT&market_type=SPOT': ok(
        [4, 3, 2, 1].map((time) => ({ order_id: time, created_at: time, market: 'BTCUSDT' })),
      ),
      'GET /v2/spot/pending-order?limit=1000&market=BTCUSDT&market_type=SPOT': ok([]),
      'GET /v2/spot/depth?market=BTCUSDT&limit=10&interval=0': ok({
        depth: { bids: Array.from({ length: 10 }, () => ['9', '1']) },
      }),
    },
    returns: [[{ id: '2' }], [], 6],
  },
  'a failed entry of a cancel is rejected': {
    // `trigger` changes both the address and the field, which becomes `stop_ids`, and the ids go
    // out as numbers. The failed entry has null data, so its id again comes from its place in the
    // request.
    call: (exchange) => exchange.cancelOrders(['1', '2'], swap, { trigger: true }),
    dialogue: {
      'POST /v2/futures/cancel-batch-stop-order': ok([
        { code: 0, data: { stop_id: 1 } },
        { code: 3600, data: null },
      ]),
    },
    body: { market: 'BTCUSDT', market_type: 'FUTURES', stop_ids: [1, 2] },
    returns: [{ id: '1' }, { id: '2', status: 'rejected' }],
  },
  'and raises where it is the only one': {
    // The envelope reports success and only the entry inside it fails. With a single order there
    // are no other results to preserve, so the failure must be thrown and not returned as a
    // rejected order.
    call: (exchange) => exchange.cancelOrderWithClientOrderId('c1', spot),
    dialogue: {
      'POST /v2/spot/cancel-order-by-client-id': ok([{ code: 3600, message: 'not found', data: {} }]),
    },
    body: { market: 'BTCUSDT', market_type: 'SPOT', client_id: 'c1' },
    throws: new OrderNotFound('coinex not found'),
  },
  'the request that cancels all cannot spare plain orders': refused((exchange) =>
    exchange.cancelAllOrders(spot, { trigger: true }),
  ),
  'the chain that the exchange was asked for names the network of an address': {
    // `chain` overrides `network` in the request. The result must name the network of BSC, since
    // calling the address a TRC20 one could send coins to the wrong chain.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20', chain: 'BSC' }),
    dialogue: { 'GET /v2/assets/deposit-address?ccy=USDT&chain=BSC': ok({ address: '0xabc', memo: '' }) },
    returns: { address: '0xabc', network: 'BEP20' },
  },
  'a colon parts address and tag, except after the prefix of a chain': {
    // `inTurn` answers the same request differently each time. `rAbc:123` splits into address and
    // tag, whereas `kaspa:` is part of the address and cutting there would destroy it.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('USDT', { network: 'BEP20' }),
      await exchange.fetchDepositAddress('USDT', { network: 'BEP20' }),
    ],
    dialogue: {
      'GET /v2/assets/deposit-address?ccy=USDT&chain=BSC': inTurn(
        ok({ address: 'rAbc:123', memo: '' }),
        ok({ address: 'kaspa:qabc' }),
      ),
    },
    returns: [
      { address: 'rAbc', tag: '123', network: 'BEP20' },
      { address: 'kaspa:qabc', tag: undefined },
    ],
  },
  'a transfer to margin names its market, and the code is its proof': {
    // The answer holds no data, so the status comes from its code 0, and currency, amount and
    // accounts come from the call.
    call: (exchange) => exchange.transfer('USDT', 10, 'spot', 'margin', { symbol: spot }),
    dialogue: { 'POST /v2/assets/transfer': ok({}) },
    body: {
      ccy: 'USDT',
      amount: '10',
      from_account_type: 'SPOT',
      to_account_type: 'MARGIN',
      market: 'BTCUSDT',
    },
    returns: { status: 'ok', currency: 'USDT', amount: 10, toAccount: 'margin' },
  },
  'margin is taken out as a negative amount': {
    // The minus sign exists only in the request; the result gives a positive 10 together with the
    // type `reduce`.
    call: (exchange) => exchange.reduceMargin(swap, 10),
    dialogue: { 'POST /v2/futures/adjust-position-margin': ok({ market: 'BTCUSDT', margin_avbl: '5' }) },
    body: { market: 'BTCUSDT', market_type: 'FUTURES', amount: '-10' },
    returns: { symbol: swap, type: 'reduce', amount: 10, total: 5, status: 'ok' },
  },
  'the whole history of positions has one that was open for long': {
    // Three records fill the page, so there may be more, and the range is split into two halves
    // that overlap slightly. Each half returns fewer than three, which ends the search. Position 1
    // began 900 ms ago but appears in the newer half, so `created_at` cannot serve as the cursor
    // for turning pages. The merged result is sorted by start: 900, 700 and 50 ms ago.
    call: (exchange) =>
      exchange.fetchPositionHistory('BTC/USDT:USDT', now - 1000, undefined, {
        paginate: true,
        maxEntriesPerRequest: 3,
      }),
    dialogue: {
      [endedPositions(1001, 0)]: { code: 0, data: [position(3, 50), position(1, 900), position(2, 700)] },
      [endedPositions(1001, 499)]: { code: 0, data: [position(2, 700)] },
      [endedPositions(500, 0)]: { code: 0, data: [position(3, 50), position(1, 900)] },
    },
    returns: [{ id: '1' }, { id: '2' }, { id: '3' }],
  },
  'all loans are asked for, of which ten would come': {
    // The start time is missing from the address, so one request for 100 loans has to do even with
    // `paginate`.
    call: (exchange) =>
      exchange.fetchBorrowInterest('USDT', undefined, now - 1000, undefined, { paginate: true }),
    dialogue: {
      'GET /v2/assets/margin/borrow-history?limit=100': ok([{ ccy: 'USDT', expired_at: now + 1000 }]),
    },
    returns: [{ currency: 'USDT' }],
  },
  'a leverage beyond the market is not sent': {
    // 200 lies outside the range of 1 to 100 in the message, and the check has to come before
    // anything is sent.
    call: (exchange) => exchange.setMarginMode('Cross', swap, { leverage: 200 }),
    dialogue: {},
    throws: new BadRequest('coinex setMarginMode() leverage should be between 1 and 100 for BTC/USDT:USDT'),
  },
  ...Object.fromEntries(
    (
      [
        [{ code: 3109, message: 'no money' }, new InsufficientFunds('coinex no money')],
        [{ code: 3109, message: 'service too busy' }, new ExchangeNotAvailable()],
        [{ code: 0, message: 'later', data: null }, new ExchangeError('coinex later')],
        [{ data: [] }, new ExchangeError()],
      ] as const
    ).map(([answer, throws]) => [
      `${JSON.stringify(answer)} is no success`,
      {
        // Runs once per answer in the table. The message can outweigh the code: 3109 normally
        // means insufficient funds, but with `service too busy` it means that the exchange is
        // unavailable. A code of 0 with the message `later` and null data still fails, and so does
        // an answer without a code, even though it has data. Taking either for an empty balance
        // would mislead the caller.
        call: (exchange: coinex) => exchange.fetchBalance(),
        dialogue: { 'GET /v2/assets/spot/balance': answer },
        throws,
      },
    ]),
  ),
});
