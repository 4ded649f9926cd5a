/*
 * Checks the blockchaincom adapter with canned HTTP dialogues: a case calls a method, the dialogue
 * answers the expected requests, and the result, the error or the sent body is compared. The first
 * block loads the markets itself; the second starts from a ready XLM/USD market. Much of it
 * concerns answers that look like success but are not: rejected orders, accounts or addresses that
 * are absent, and a page of orders that may be cut off.
 */
import {
  BadRequest,
  ExchangeError,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { blockchaincom } from '../../../marlix/exchanges/blockchaincom/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { secret: 'api-token' };
const markets = [{ id: 'XLM-USD', symbol: 'XLM/USD' }];

testAdapter(blockchaincom, credentials, undefined, {
  'the steps and limits of a market are whole numbers with a scale': {
    // A value is its number times ten to the minus scale: 5 with scale 2 is 0.05, and 100 with
    // scale 1 is 10. Zero means that nothing is set, so a maximum of 0 becomes undefined instead
    // of forbidding every order, and a lot size of 0 gives no step.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /v3/exchange/symbols': {
        'XLM-USD': {
          base_currency: 'XLM',
          counter_currency: 'USD',
          status: 'open',
          min_price_increment: 5,
          min_price_increment_scale: 2,
          lot_size: 1,
          lot_size_scale: 7,
          min_order_size: 100,
          min_order_size_scale: 1,
          max_order_size: 0,
          max_order_size_scale: 7,
        },
        'ETH-USD': { base_currency: 'ETH', counter_currency: 'USD', lot_size: 0, lot_size_scale: 0 },
      },
    },
    returns: {
      'XLM/USD': {
        id: 'XLM-USD',
        active: true,
        precision: { price: 0.05, amount: 1e-7 },
        limits: { amount: { min: 10, max: undefined } },
      },
      'ETH/USD': { precision: { amount: undefined } },
    },
  },
});

testAdapter(blockchaincom, credentials, markets, {
  'the secret is the token of the balance': {
    // Nothing is signed; the secret goes out as the header itself. The used part is derived: 3 − 2
    // = 1.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /v3/exchange/accounts?account=primary': {
        primary: [{ currency: 'XLM', balance: 3, available: 2 }],
      },
    },
    headers: { 'x-api-token': 'api-token' },
    returns: { XLM: { free: 2, used: 1, total: 3 } },
  },
  'an account that the answer lacks is no empty one': {
    // Returning an empty balance would tell the caller that the account exists and holds nothing.
    call: (exchange) => exchange.fetchBalance({ account: 'other' }),
    dialogue: { 'GET /v3/exchange/accounts?account=other': { primary: [] } },
    throws: new ExchangeError('blockchaincom fetchBalance() could not find the "other" account'),
  },
  'a trigger makes a stop order of a limit order': {
    // `limit` with a stop price becomes `STOPLIMIT`, and `stopPrice` is sent as `stopPx`. The
    // answer has no order quantity, so the amount is the filled plus the open part: 0.5 + 1.5 = 2.
    // A partly filled order is still open.
    call: (exchange) =>
      exchange.createOrder('XLM/USD', 'limit', 'sell', 2, 100, {
        stopPrice: 101,
        clientOrderId: 'c1',
        timeInForce: 'IOC',
      }),
    dialogue: {
      'POST /v3/exchange/orders': {
        exOrdId: 7,
        ordType: 'STOPLIMIT',
        ordStatus: 'PART_FILLED',
        cumQty: 0.5,
        leavesQty: 1.5,
      },
    },
    body: {
      ordType: 'STOPLIMIT',
      symbol: 'XLM-USD',
      side: 'SELL',
      orderQty: '2',
      clOrdId: 'c1',
      price: '100',
      stopPx: '101',
      timeInForce: 'IOC',
    },
    returns: { id: '7', status: 'open', amount: 2 },
  },
  'a type that cannot wait takes no trigger': {
    // Dropping the trigger would place the order at once, so it is refused before any request.
    call: (exchange) => exchange.createOrder('XLM/USD', 'other', 'sell', 2, undefined, { stopPx: 101 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a lack of funds comes with the status of a success': {
    // There is no HTTP error to react to; `ordStatus` has to be read, and the text then picks the
    // class.
    call: (exchange) => exchange.createOrder('XLM/USD', 'market', 'buy', 2),
    dialogue: { 'POST /v3/exchange/orders': { ordStatus: 'REJECTED', text: 'Insufficient Balance' } },
    throws: new InsufficientFunds(),
  },
  'so does any other rejection': {
    // The answer even carries an order id, which must not be taken for a placed order.
    call: (exchange) => exchange.createOrder('XLM/USD', 'market', 'buy', 2),
    dialogue: { 'POST /v3/exchange/orders': { exOrdId: 7, ordStatus: 'REJECTED', text: 'Too small' } },
    throws: new InvalidOrder(),
  },
  'a cancel of one market names it in the address as well': {
    // The symbol is expected twice, in the query and in the body.
    call: (exchange) => exchange.cancelAllOrders('XLM/USD'),
    dialogue: { 'DELETE /v3/exchange/orders?symbol=XLM-USD': {} },
    body: { symbol: 'XLM-USD' },
  },
  'a cancel is not done under a failing status, however rare': {
    // A status without an error class of its own still has to raise; otherwise the caller would
    // believe that the order is gone. The message holds method, address, status and answer.
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'DELETE /v3/exchange/orders/7': reply({ status: 415, body: { error: 'no' } }) },
    throws: new ExchangeError(
      'blockchaincom DELETE https://api.blockchain.com/v3/exchange/orders/7 415 Unsupported Media Type {"error":"no"}',
    ),
  },
  'a stop order that waits is open, and a withdrawal that was paid back has failed': {
    // `PENDING` on a stop order means that it waits for its trigger. `REFUNDED` means that the
    // money came back, so the withdrawal did not succeed.
    call: async (exchange) => [await exchange.fetchOrder('1'), await exchange.fetchWithdrawal('w1')],
    dialogue: {
      'GET /v3/exchange/orders/1': { exOrdId: 1, ordType: 'STOP', ordStatus: 'PENDING', symbol: 'XLM-USD' },
      'GET /v3/exchange/withdrawals/w1': { withdrawalId: 'w1', state: 'REFUNDED' },
    },
    returns: [{ status: 'open' }, { status: 'failed' }],
  },
  'closed orders that may go on behind the page are no whole history': {
    // The answer fills its limit of 100, and all its orders are newer than the requested start:
    // the oldest is 99 ms old, the start 1000 ms. Older ones may exist that this request does not
    // show, so the call raises rather than return a history with a gap.
    call: (exchange) => exchange.fetchClosedOrders(undefined, now - 1000, undefined, { paginate: true }),
    dialogue: {
      'GET /v3/exchange/orders?status=FILLED&limit=100': Array.from({ length: 100 }, (_, id) => ({
        exOrdId: id + 1,
        timestamp: now - id,
      })),
    },
    throws: new BadRequest(),
  },
  'fifty orders are less than a page, and deposits come all at once': {
    // 50 orders under a limit of 100 prove that no more exist. The deposits request has a start
    // and no limit, so 100 entries there do not hint at a cut page.
    call: async (exchange) => [
      (await exchange.fetchCanceledOrders(undefined, now - 1000, undefined, { paginate: true })).length,
      (await exchange.fetchDeposits(undefined, now - 1000, undefined, { paginate: true })).length,
    ],
    dialogue: {
      'GET /v3/exchange/orders?status=CANCELED&limit=100': Array.from({ length: 50 }, (_, id) => ({
        exOrdId: id + 1,
        timestamp: now - id,
      })),
      [`GET /v3/exchange/deposits?from=${now - 1000}`]: Array.from({ length: 100 }, (_, id) => ({
        depositId: `d${id}`,
        timestamp: now - id,
      })),
    },
    returns: [50, 100],
  },
  'a deposit address may have its tag behind it': {
    // The address and the tag share one string, parted by a colon: `wallet:7` is address `wallet`
    // with tag `7`. Passing on the unsplit string would give a wrong address. Deposits read back
    // are split in the same way.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('XLM'),
      await exchange.fetchDepositAddress('XLM'),
      await exchange.fetchDeposit('d1'),
    ],
    dialogue: {
      'POST /v3/exchange/deposits/XLM': inTurn({ address: 'wallet:7' }, { address: 'wallet' }),
      'GET /v3/exchange/deposits/d1': { depositId: 'd1', address: 'wallet:7' },
    },
    returns: [
      { address: 'wallet', tag: '7' },
      { address: 'wallet', tag: undefined },
      { address: 'wallet', tag: '7' },
    ],
  },
  'an answer without one raises': {
    // An undefined address must not reach a caller who is about to send coins to it.
    call: (exchange) => exchange.fetchDepositAddress('XLM'),
    dialogue: { 'POST /v3/exchange/deposits/XLM': {} },
    throws: new InvalidAddress(),
  },
  'a withdrawal goes to a beneficiary': {
    // The address argument holds the id of a beneficiary, not a wallet. The amount goes out as a
    // number, unlike the strings of an order. The answer names no fee currency, so the withdrawn
    // one is used.
    call: (exchange) => exchange.withdraw('XLM', 5, 'b-1'),
    dialogue: { 'POST /v3/exchange/withdrawals': { withdrawalId: 'w1', fee: 0.1, state: 'PENDING' } },
    body: { amount: 5, currency: 'XLM', beneficiary: 'b-1', sendMax: false },
    returns: { id: 'w1', type: 'withdrawal', status: 'pending', fee: { cost: 0.1, currency: 'XLM' } },
  },
});
