/*
 * Drives the pacifica adapter through scripted requests and answers, then tests its request limits
 * on a fake clock. Signatures are computed here a second time from literal JSON, so a case fails
 * if the adapter signs other fields, another order of keys or another type. The first group loads
 * markets and settings itself; the second is handed one market and has the builder fee turned off
 * unless a case sets its own options. Time stands still at now there, which keeps the signatures
 * repeatable.
 */
import { createPrivateKey, sign } from 'node:crypto';
import { base58 } from '@scure/base';
import { expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  DuplicateOrderId,
  InsufficientFunds,
  InvalidAddress,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { pacifica } from '../../../marlix/exchanges/pacifica/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * Each seed is the 32 bytes of a private key: one for the main account, one for the sub-account.
 */
const seed = Buffer.alloc(32, 7);
const subSeed = Buffer.alloc(32, 9);
/**
 * Addresses are the base58 form of 32 bytes. They are chosen independently of the seeds, so a case
 * can name an account without holding its key.
 */
const account = base58.encode(Buffer.alloc(32, 1));
const other = base58.encode(Buffer.alloc(32, 2));
// A key pair: only its first half signs.
const credentials = { walletAddress: account, privateKey: base58.encode(Buffer.concat([seed, subSeed])) };

/**
 * Computes the signature expected for an action. The data comes in as text, not as an object, so
 * that the order of its keys is fixed by the caller; key and time vary for sub-accounts and for
 * requests that waited.
 */
function signatureOf(type: string, data: string, key = seed, time = now): string {
  // The constant bytes are the header that turns a bare 32-byte seed into a PKCS8 key, the form
  // that createPrivateKey can import.
  const der = Buffer.concat([Buffer.from('302e020100300506032b657004220420', 'hex'), key]);
  // The keys of this outer object are in alphabetical order too. A space or a swapped key would
  // change the signature.
  const text = `{"data":${data},"expiry_window":5000,"timestamp":${time},"type":"${type}"}`;
  return base58.encode(
    sign(null, Buffer.from(text), createPrivateKey({ key: der, format: 'der', type: 'pkcs8' })),
  );
}

/** The body of an action whose signed data is this very text. */
const action = (type: string, data: string) => ({
  account,
  signature: signatureOf(type, data),
  timestamp: now,
  expiry_window: 5000,
  ...JSON.parse(data),
});

const symbol = 'BTC/USDC:USDC';
/**
 * The answer that lists the markets. The tick size becomes the price precision and the lot size
 * the amount precision.
 */
const listed = { data: [{ symbol: 'BTC', tick_size: '0.1', lot_size: '0.001', max_leverage: 50 }] };
const done = { success: true, data: { order_id: 42 } };
/**
 * Shared by the transfer cases, which sign the same data under two different types.
 */
const transferred = `{"amount":"8.2","to_account":"${other}"}`;
/**
 * Builds a case in which the call must throw before a request leaves, hence the empty dialogue.
 */
const refused = (throws: Error, call: (exchange: pacifica) => unknown) => ({ call, dialogue: {}, throws });

testAdapter(pacifica, credentials, undefined, {
  'the first load approves the builder and reads the settings, which are read again after a change': {
    // The settings answer 10 the first time and 3 the second. If the first answer were still held
    // after setLeverage, the last read would give 10 again.
    call: async (exchange) => [
      await exchange.fetchLeverage(symbol),
      await exchange.setLeverage(3, symbol),
      await exchange.fetchLeverage(symbol),
      exchange.market(symbol),
    ],
    dialogue: {
      'POST https://api.pacifica.fi/api/v1/account/builder_codes/approve': reply({
        expects: { body: action('approve_builder_code', '{"builder_code":"MARLIX","max_fee_rate":"0.01"}') },
        body: { success: true },
      }),
      [`GET /api/v1/account/settings?account=${account}`]: inTurn(
        { data: [{ symbol: 'BTC', isolated: true, leverage: 10 }] },
        { data: [{ symbol: 'BTC', isolated: true, leverage: 3 }] },
      ),
      'GET /api/v1/info': listed,
      'POST /api/v1/account/leverage': { success: true },
    },
    returns: [
      { symbol, marginMode: 'isolated', longLeverage: 10 },
      { success: true },
      { longLeverage: 3 },
      {
        id: 'BTC',
        baseId: 'btc',
        precision: { amount: 0.001, price: 0.1 },
        limits: { leverage: { max: 50 } },
      },
    ],
  },
  'a key without an address still loads the markets': {
    settings: { walletAddress: undefined },
    // Without an address there is nothing to approve or to read settings for, so only the public
    // requests appear. The value is 2 contracts at a mark of 100.5, which is 201.
    call: (exchange) => exchange.fetchOpenInterest('BTC'),
    dialogue: {
      'GET /api/v1/info': listed,
      'GET /api/v1/info/prices': { data: [{ symbol: 'BTC', open_interest: '2', mark: '100.5' }] },
    },
    returns: { symbol, openInterestAmount: 2, openInterestValue: 201 },
  },
});

/**
 * With this market handed over, the cases below need no request for the list.
 */
const markets = [{ symbol, id: 'BTC', precision: { amount: 0.001, price: 0.1 } }];
const limitBuy = { symbol, type: 'limit', side: 'buy', amount: 1, price: 100 };

// Turning the builder fee off spares each case the approval request and keeps the builder code out
// of the signed orders.
testAdapter(pacifica, { ...credentials, options: { builderFee: false } }, markets, {
  'the rate of the next payment stands beside its time': {
    // The current rate must be next_funding, the one still to be paid; funding has already been
    // applied and becomes the previous rate.
    call: async (exchange) => (await exchange.fetchFundingRates([symbol]))[symbol],
    dialogue: {
      'GET /api/v1/info/prices': { data: [{ symbol: 'BTC', funding: '0.0001', next_funding: '0.0002' }] },
    },
    returns: { fundingRate: 0.0002, previousFundingRate: 0.0001 },
  },
  'the balance of another account': {
    settings: { options: { apiKey: 'rate-key' } },
    // The address in the parameters replaces the wallet of the credentials. The total of 10 is the
    // reported equity, not the sum of 7 and 2. The API key travels as a header.
    call: (exchange) => exchange.fetchBalance({ address: other }),
    dialogue: {
      [`GET /api/v1/account?account=${other}`]: {
        data: { available_to_spend: '7', total_margin_used: '2', account_equity: '10' },
      },
    },
    headers: { 'pf-api-key': 'rate-key' },
    returns: { USDC: { free: 7, used: 2, total: 10 } },
  },
  "keys are signed in order at every depth; a stop loss does not take the order's price": {
    settings: { options: { approvedBuilderFee: true, agentAddress: other } },
    // With the fee already approved, the order carries the builder code without asking again. The
    // agent's address stands beside the signed data, not in it. Post-only turns GTC into ALO. The
    // stop loss has only its trigger of 90: taking 100 from the order as its limit would change
    // how the exit fills.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 1, 100, {
        clientOrderId: 'c1',
        postOnly: true,
        timeInForce: 'GTC',
        stopLossPrice: 90,
        takeProfitPrice: 120,
        takeProfitLimitPrice: 119,
      }),
    dialogue: { 'POST /api/v1/orders/create': done },
    body: {
      agent_wallet: other,
      ...action(
        'create_order',
        '{"amount":"1","builder_code":"MARLIX","client_order_id":"c1","price":"100","reduce_only":false,"side":"bid",' +
          '"stop_loss":{"stop_price":"90"},"symbol":"BTC","take_profit":{"limit_price":"119","stop_price":"120"},"tif":"ALO"}',
      ),
    },
    returns: { id: '42', symbol, status: 'open' },
  },
  'an attached exit has a limit only where it names one': {
    // The mirror of the case before: now the stop loss has a limit of 89 and the take profit has
    // none.
    call: (exchange) =>
      exchange.createOrderWithTakeProfitAndStopLoss(symbol, 'limit', 'buy', 1, 100, 120, 90, {
        stopLossLimitPrice: 89,
      }),
    dialogue: { 'POST /api/v1/orders/create': done },
    body: action(
      'create_order',
      '{"amount":"1","price":"100","reduce_only":false,"side":"bid","stop_loss":{"limit_price":"89","stop_price":"90"},' +
        '"symbol":"BTC","take_profit":{"stop_price":"120"},"tif":"GTC"}',
    ),
  },
  'an exit that would be lost, doubled or set for the whole position is refused': {
    // The first two calls lack a price that is needed: the order's own, and the trigger of the
    // stop loss. The other five ask for combinations that cannot be sent as meant, such as a stop
    // loss given in two forms or an exit attached to an order that itself waits for a trigger.
    call: (exchange) => {
      const stopLoss = { triggerPrice: 90 };
      // Catching each error and returning its class lets one case compare all seven outcomes;
      // otherwise Promise.all would reject at the first.
      const place = (params: object, price?: number) =>
        exchange.createOrder(symbol, 'limit', 'buy', 1, price, params).catch((error) => error.constructor);
      return Promise.all([
        place({ stopLoss }),
        place({ stopLoss: { price: 90 } }, 100),
        place({ stopLoss: { ...stopLoss, priceType: 'mark' } }, 100),
        place({ stopLoss, takeProfitPrice: 120 }),
        place({ stopLoss, stopLossPrice: 90 }, 100),
        place({ stopLoss, triggerPrice: 99 }, 100),
        place({ stopLossPrice: 90, triggerPrice: 99 }, 100),
      ]);
    },
    dialogue: {},
    returns: [ArgumentsRequired, ArgumentsRequired, ...Array(5).fill(NotSupported)],
  },
  'a stop order holds its terms inside': {
    // The first price, 89, is the limit and the second, 90, the trigger. Amount, prices and client
    // id belong in stop_order; only the side, the symbol and reduce_only stay outside.
    call: (exchange) => exchange.createStopOrder(symbol, 'limit', 'sell', 1, 89, 90, { clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v1/orders/stop/create': done },
    body: action(
      'create_stop_order',
      '{"reduce_only":false,"side":"ask","stop_order":{"amount":"1","client_order_id":"c1","limit_price":"89","stop_price":"90"},"symbol":"BTC"}',
    ),
  },
  "a stop loss without a price is the position's; the test net pays no builder": {
    settings: { options: { sandboxMode: true } },
    // The amount of 1 is not sent, because this exit covers the position. The answer has no order
    // id, yet its success is enough for the status open. No approval is asked for on the test net.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'sell', 1, undefined, { stopLossPrice: 90 }),
    dialogue: { 'POST https://test-api.pacifica.fi/api/v1/positions/tpsl': { success: true } },
    body: action('set_position_tpsl', '{"side":"ask","stop_loss":{"stop_price":"90"},"symbol":"BTC"}'),
    returns: { status: 'open' },
  },
  'after a refused approval, orders go without the code': {
    settings: { options: {} },
    // Empty options bring the approval back. Its refusal must not block trading, so the order
    // follows without builder_code. The price of 100 is left out of a market order, and the
    // slippage is sent as a percentage.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 1, 100, { slippage: 1 }),
    dialogue: {
      'POST /api/v1/account/builder_codes/approve': { code: 400 },
      'POST /api/v1/orders/create_market': done,
    },
    body: action(
      'create_market_order',
      '{"amount":"1","reduce_only":false,"side":"bid","slippage_percent":"1","symbol":"BTC"}',
    ),
  },
  'a market order cannot wait': refused(new NotSupported(), (exchange) =>
    exchange.createOrder(symbol, 'market', 'buy', 1, undefined, { triggerPrice: 90 }),
  ),
  'the text of an error counts before its code': {
    // The code 400 could stand for many refusals, so the text decides. It is matched by its
    // beginning, as a detail may follow the colon.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100),
    dialogue: { 'POST /api/v1/orders/create': { code: 400, error: 'INSUFFICIENT_BALANCE: 3' } },
    throws: new InsufficientFunds(),
  },
  'a client id that is taken already says so, whatever its number': {
    // Again the text decides, here by a phrase in front of the id.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { clientOrderId: 'a' }),
    dialogue: { 'POST /api/v1/orders/create': { code: 36, error: 'Duplicate client order id: a' } },
    throws: new DuplicateOrderId(),
  },
  'a batch is for the account that the call names': {
    // The account named in the call must end up inside the signed entry. Only that field is
    // compared, because action() would fill in the account of the credentials.
    call: (exchange) => exchange.createOrders([limitBuy], { account: other }),
    dialogue: { 'POST /api/v1/orders/batch': { data: { results: [{ success: true, order_id: 1 }] } } },
    body: { actions: [{ type: 'Create', data: expect.objectContaining({ account: other }) }] },
    returns: [{ id: '1', symbol, status: 'open' }],
  },
  'a parameter named like a signed field is not dropped from a batch': refused(new BadRequest(), (exchange) =>
    exchange.createOrders([{ ...limitBuy, params: { tif: 'IOC' } }]),
  ),
  'cancels are signed one by one, and a refused one is not closed': {
    // Each cancellation needs a signature of its own, and the id 42 is signed as a number. Results
    // are matched to requests by position, so the second error belongs to the client id a.
    call: (exchange) => exchange.cancelOrders(['42'], symbol, { clientOrderIds: ['a'] }),
    dialogue: {
      'POST /api/v1/orders/batch': { data: { results: [{ success: true }, { error: 'ORDER_NOT_FOUND' }] } },
    },
    body: {
      actions: [
        { type: 'Cancel', data: action('cancel_order', '{"order_id":42,"symbol":"BTC"}') },
        { type: 'Cancel', data: action('cancel_order', '{"client_order_id":"a","symbol":"BTC"}') },
      ],
    },
    returns: [
      { id: '42', status: 'canceled' },
      { clientOrderId: 'a', status: 'rejected' },
    ],
  },
  'an order that is missing may be a stop, which is cancelled apart': {
    // The first endpoint does not know stops, so a missing order is tried once more at the one for
    // stops. The body checked is that of this second request.
    call: (exchange) => exchange.cancelOrder('42', symbol),
    dialogue: {
      'POST /api/v1/orders/cancel': { code: 400, error: 'Order not found' },
      'POST /api/v1/orders/stop/cancel': { success: true },
    },
    body: action('cancel_stop_order', '{"order_id":42,"symbol":"BTC"}'),
    returns: { id: '42', status: 'canceled' },
  },
  'but not one that a client id names: an entry and its stop may share it': {
    // No second request may follow here: it could cancel a stop that shares the client id with an
    // entry already gone.
    call: (exchange) => exchange.cancelOrder('', symbol, { clientOrderId: 'a' }),
    dialogue: { 'POST /api/v1/orders/cancel': { code: 400, error: 'Order not found' } },
    throws: new OrderNotFound(),
  },
  'with trigger they would not reach the stops': refused(new NotSupported(), (exchange) =>
    exchange.cancelOrders(['42'], symbol, { trigger: true }),
  ),
  'an order of a batch that the exchange failed over may have been placed': {
    // An internal error leaves the outcome open, so the status is undefined; calling it rejected
    // could lead a caller to place the order twice. A wrong tick level is a definite refusal.
    call: (exchange) => exchange.createOrders([limitBuy, limitBuy]),
    dialogue: {
      'POST /api/v1/orders/batch': {
        data: { results: [{ error: 'INTERNAL' }, { error: 'INVALID_TICK_LEVEL' }] },
      },
    },
    returns: [{ status: undefined }, { status: 'rejected' }],
  },
  'orders of one market, state and time stand among others, which do not count for the limit': {
    // The request asks for 100, since the exchange returns orders of other markets and states as
    // well. Order 4 is later than until, 3 is another market and 2 was cancelled, so 1 remains.
    // Applying the limit of 1 any earlier would leave nothing.
    call: (exchange) => exchange.fetchClosedOrders(symbol, undefined, 1, { account: other, until: 3 }),
    dialogue: {
      [`GET /api/v1/orders/history?account=${other}&limit=100`]: {
        data: [
          { order_id: 4, symbol: 'BTC', order_status: 'filled', created_at: 4 },
          { order_id: 3, symbol: 'ETH', order_status: 'filled', created_at: 3 },
          { order_id: 2, symbol: 'BTC', order_status: 'cancelled', created_at: 2 },
          { order_id: 1, symbol: 'BTC', order_status: 'filled', created_at: 1 },
        ],
      },
    },
    returns: [{ id: '1' }],
  },
  'a page that the caller turns to is as long as he says': {
    // With a cursor from the caller the limit is sent unchanged. A longer page would be cut to 5
    // afterwards, and the next cursor would then skip the rows cut off.
    call: (exchange) => exchange.fetchClosedOrders(symbol, undefined, 5, { account: other, cursor: 'c' }),
    dialogue: {
      [`GET /api/v1/orders/history?account=${other}&limit=5&cursor=c`]: {
        data: [{ order_id: 1, symbol: 'BTC', order_status: 'filled', created_at: 1 }],
      },
    },
    returns: [{ id: '1' }],
  },
  'an id or a count alone tells that it is done': {
    // Neither answer has a success field, so an order id or a count must do. The edited order
    // takes the new id 43. Numbers of the raw answer are kept as text in info, hence '5'.
    call: async (exchange) => [
      await exchange.editOrder('42', symbol, 'limit', 'buy', 1, 100),
      ...(await exchange.cancelAllOrders()),
    ],
    dialogue: {
      'POST /api/v1/orders/edit': { order_id: 43 },
      'POST /api/v1/orders/cancel_all': { cancelled_count: 5 },
    },
    returns: [{ id: '43', symbol }, { info: { cancelled_count: '5' } }],
  },
  'an order is its newest event': {
    // The history lists events, not orders. The one created at 10 is newer than that at 9 and
    // decides the status; 1 - 0.4 leaves 0.6.
    call: (exchange) => exchange.fetchOrder('42'),
    dialogue: {
      'GET /api/v1/orders/history_by_id?order_id=42': {
        data: [
          { order_id: 42, symbol: 'BTC', order_status: 'open', created_at: 9 },
          {
            order_id: 42,
            symbol: 'BTC',
            order_status: 'cancelled',
            created_at: 10,
            initial_amount: '1',
            filled_amount: '0.4',
          },
        ],
      },
    },
    returns: { symbol, status: 'canceled', remaining: 0.6 },
  },
  'one without events is not found': {
    // An empty history must raise rather than return an order without content.
    call: (exchange) => exchange.fetchOrder('42'),
    dialogue: { 'GET /api/v1/orders/history_by_id?order_id=42': { data: [] } },
    throws: new OrderNotFound(),
  },
  'pages go on although one holds only other markets': {
    // The first page has nothing for this market, but has_more and the cursor show that there is
    // more. Stopping at an empty filtered page would lose both payments.
    call: (exchange) =>
      exchange.fetchFundingHistory(symbol, undefined, undefined, { paginate: true, account: other }),
    dialogue: {
      [`GET /api/v1/funding/history?account=${other}&limit=100`]: {
        data: [{ symbol: 'DELISTED', history_id: 3, created_at: 3 }],
        has_more: true,
        next_cursor: 'next',
      },
      [`GET /api/v1/funding/history?account=${other}&limit=100&cursor=next`]: {
        data: [
          { symbol: 'BTC', history_id: 2, created_at: 2 },
          { symbol: 'BTC', history_id: 1, created_at: 1 },
        ],
      },
    },
    returns: [{ id: '2' }, { id: '1' }],
  },
  'a limit counts the closed orders of joined pages, not those of other states': {
    // The cancelled order comes first. If it counted, the limit of 1 would be used up before the
    // filled one was reached.
    call: (exchange) => exchange.fetchClosedOrders(symbol, undefined, 1, { paginate: true, account: other }),
    dialogue: {
      [`GET /api/v1/orders/history?account=${other}&limit=100`]: {
        data: [
          { order_id: 2, symbol: 'BTC', order_status: 'cancelled', created_at: 2 },
          { order_id: 1, symbol: 'BTC', order_status: 'filled', created_at: 1 },
        ],
      },
    },
    returns: [{ id: '1' }],
  },
  'a withdrawal sends only its amount, and needs the word of success': {
    // The address is left out of the request, so it can only be checked beforehand. An answer with
    // success false and no error text must still raise, or the withdrawal would look done.
    call: (exchange) => exchange.withdraw('USDC', 12.5, account),
    dialogue: { 'POST /api/v1/account/withdraw': { success: false } },
    body: action('withdraw', '{"amount":"12.5"}'),
    throws: new BadResponse(),
  },
  'it cannot go to another wallet': refused(new InvalidAddress(), (exchange) =>
    exchange.withdraw('USDC', 1, other),
  ),
  'another currency is not sent as USDC': refused(new NotSupported(), (exchange) =>
    exchange.transfer('BTC', 1, account, other),
  ),
  'a transfer whose signature is refused is signed once more, under the other type': {
    // The first attempt signs as transfer_funds, the second as subaccount_transfer over the same
    // data. A refused signature means that nothing was moved, so sending again cannot pay twice.
    call: (exchange) => exchange.transfer('USDC', 8.2, account, other),
    dialogue: {
      'POST /api/v1/account/subaccount/transfer': inTurn(
        reply({
          expects: { body: action('transfer_funds', transferred) },
          body: { code: 400, error: 'Verification failed' },
        }),
        { success: true },
      ),
    },
    body: action('subaccount_transfer', transferred),
    returns: { status: 'ok' },
  },
  'and not after any other refusal': {
    // A lack of funds has nothing to do with the signature, so the error is raised after a single
    // request.
    call: (exchange) => exchange.transfer('USDC', 8.2, account, other),
    dialogue: {
      'POST /api/v1/account/subaccount/transfer': inTurn({ code: 400, error: 'INSUFFICIENT_BALANCE' }),
    },
    throws: new InsufficientFunds(),
  },
  'a transfer does not take from another account than was said': refused(new BadRequest(), (exchange) =>
    exchange.transfer('USDC', 1, other, account),
  ),
  'a new sub-account is signed by both keys, and its key stays here': {
    // The order of signing matters: the sub-account signs the main address, then the main account
    // signs that signature. The sub-account's private key is used only to sign and does not appear
    // in the expected body.
    call: (exchange) =>
      exchange.createSubAccount('savings', {
        subAccountAddress: other,
        subAccountPrivateKey: base58.encode(subSeed),
      }),
    dialogue: { 'POST /api/v1/account/subaccount/create': { success: true } },
    body: {
      main_account: account,
      subaccount: other,
      sub_signature: signatureOf('subaccount_initiate', `{"account":"${account}"}`, subSeed),
      main_signature: signatureOf(
        'subaccount_confirm',
        `{"signature":"${signatureOf('subaccount_initiate', `{"account":"${account}"}`, subSeed)}"}`,
      ),
      timestamp: now,
      expiry_window: 5000,
    },
  },
});

// Uses its own exchange and a replaced fetch, because the cases above do not measure when requests
// leave. The fake clock starts at now, and each request is recorded in the order in which it goes
// out.
test('a minute has room for 70 books and 30 orders, and what has waited is signed anew', async () => {
  vi.useFakeTimers({ now });
  const left: [path: string, body: any][] = [];
  // Records the path behind the version and the parsed body. A request without a body counts as an
  // empty object, so that JSON.parse does not fail.
  const fetch = async (url: string, method: string, headers: object, body = '{}') => {
    left.push([url.split('/v1/')[1]!, JSON.parse(body)]);
    return { data: { results: [{ success: true }] } };
  };
  const exchange = new pacifica({ ...credentials, fetch, options: { builderFee: false } });
  // Without a market at hand, cancelOrders would first have to load the list, and that request
  // would join the queue.
  exchange.setMarkets([
    exchange.buildMarket({ id: 'BTC', baseId: 'btc', quoteId: 'usdc', settleId: 'usdc' }),
  ]);
  // The promises are not awaited, because those that have to wait settle only when the clock is
  // moved on.
  for (let count = 0; count < 100; count++) void exchange.publicGetBook();
  for (let count = 0; count < 30; count++) void exchange.privatePostOrdersCreate();
  // Queued last, this cancellation finds the minute already used up by 70 books and 30 orders.
  void exchange.cancelOrders(['42'], symbol);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(left.map(([path]) => path)).toEqual([
    ...Array.from({ length: 70 }, () => 'book'),
    ...Array.from({ length: 30 }, () => 'orders/create'),
  ]);

  // The next minute has begun, so the waiting cancellation leaves. Signed when it was called, it
  // would be far past its expiry window of 5000 milliseconds.
  await vi.advanceTimersByTimeAsync(2000);
  const { data } = left.find(([path]) => path === 'orders/batch')![1].actions[0];
  const fields = '{"order_id":42,"symbol":"BTC"}';
  expect(data.timestamp).toBeGreaterThan(now + 60_000);
  // The signature is recomputed with the timestamp that was sent, which proves that both were
  // renewed together.
  expect(data.signature).toBe(signatureOf('cancel_order', fields, seed, data.timestamp));

  // Two minutes let the books still waiting go out and the allowance fill up again.
  await vi.advanceTimersByTimeAsync(120_000);
  // Orders may use more than the 30 that were left to them before: after 90 of them, a book still
  // gets through within a second.
  for (let count = 0; count < 90; count++) void exchange.privatePostOrdersCreate();
  void exchange.publicGetBook();
  await vi.advanceTimersByTimeAsync(1000);
  expect(left.at(-1)![0]).toBe('book');

  // Empties the array in place, since the replaced fetch keeps writing to this same one.
  left.length = 0;
  // The key is set on an exchange already in use, so the limit must be read anew for later
  // requests.
  exchange.options.apiKey = 'rate-key';
  await vi.advanceTimersByTimeAsync(120_000);
  for (let count = 0; count < 220; count++) void exchange.publicGetBook();
  await vi.advanceTimersByTimeAsync(60_000);
  // With the key, 210 of the 220 books leave within the minute, three times the 70 without it; the
  // other ten still wait.
  expect(left).toHaveLength(210);
  // Gives the real clock back to whatever runs after this test.
  vi.useRealTimers();
});
