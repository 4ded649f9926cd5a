/*
 * Checks the adapter against scripted conversations: a case makes its call, the dialogue answers
 * by endpoint, and the request body, the result or the error is compared. The first testAdapter
 * group loads its markets through the dialogue; the second starts from a wallet, fixed markets and
 * options that keep preparatory requests away. Where several requests are made, the answers come
 * in turn, so the order of the calls inside a case matters. The three tests at the end replace
 * fetch and the clock themselves, to check how long histories are paged and how lists, books and
 * orders share the request budget.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  AuthenticationError,
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import type { Dict, Num, OrderSide } from '../../../marlix/base/records.ts';
import { hyperliquid } from '../../../marlix/exchanges/hyperliquid/index.ts';
import { completeMarket, inTurn, now, reply, testAdapter } from '../harness.ts';

// The expected signatures were made with ethers 6; `r` and `s` travel without leading zeros.
const wallet = {
  walletAddress: '0xFCAd0B19bB29D4674531d6f115237E16AfCE377c',
  privateKey: `0x${'0123456789abcdef'.repeat(4)}`,
};
/**
 * With these options an order is the first request sent. Without refSet a setReferrer action goes
 * ahead of it, and without enableUnifiedMargin the kind of the account is asked for first, as
 * cases further down show.
 */
const isSetUp = { refSet: true, enableUnifiedMargin: false };
/**
 * Forty lower-case hex digits after 0x. Order requests carry it as vaultAddress without the 0x,
 * while vault and sub-account transfers keep the prefix.
 */
const other = `0x${'ab12'.repeat(10)}`;
/**
 * A client id is 0x and 32 hex digits, that is 16 bytes.
 */
const clientOrderId = `0x${'c1'.repeat(16)}`;

const eth = 'ETH/USDC:USDC';
const sol = 'SOL/USDC:USDC';
/**
 * The id of a swap market travels as the asset number, so ETH orders carry a: 3 and SOL actions 5.
 * The coarse amount step of SOL matters to the margin case, where 12.5 must survive.
 */
const markets = [
  { symbol: eth, id: '3', base: 'ETH', baseId: '3', baseName: 'ETH', precision: { amount: 0.001 } },
  { symbol: sol, id: '5', base: 'SOL', baseId: '5', baseName: 'SOL', precision: { amount: 1, price: 0.001 } },
  { symbol: 'ETH/USDC', id: '@1', baseId: '10001' },
];

/**
 * An acknowledgement without statuses, as actions get that report on no single order.
 */
const ok = { status: 'ok' };
/**
 * Four different rates, so that a mix-up of taker with maker, or of spot with swap, shows in the
 * result.
 */
const feeRates = {
  userCrossRate: '0.0004',
  userAddRate: '0.0001',
  userSpotCrossRate: '0.0006',
  userSpotAddRate: '0.0003',
};
/**
 * One status per order or cancel, in the order of the request. The adapter matches them by place,
 * since a refused entry carries no id.
 */
const results = (...statuses: unknown[]) => ({ status: 'ok', response: { data: { statuses } } });
/**
 * Ties an answer to the body that must have asked for it, which checks requests in the middle of a
 * sequence as well.
 */
const asked = (body: Dict, answer: unknown) => reply({ expects: { body }, body: answer });
/**
 * The envelope of a signed action, for cases that are not about the signature itself. Because
 * others is spread last, a case can put an exact nonce or signature in place of the loose ones, or
 * add fields such as vaultAddress.
 */
const signed = (action: Dict, others: Dict = {}) => ({
  action,
  nonce: expect.any(Number),
  signature: expect.anything(),
  ...others,
});
/**
 * The dialogue is empty, so the error has to come from the adapter's own checks and not from an
 * answer of the exchange.
 */
const refused = (throws: Error, call: (exchange: hyperliquid) => unknown) => ({ call, dialogue: {}, throws });
const limitBuy = { symbol: eth, type: 'limit', side: 'buy', amount: 1, price: 100 };

/**
 * Markets refer to tokens by index: the pair [1, 0] is UZEC against USDC, and collateralToken 2 is
 * USDH. The full name tells that UZEC is a bridged coin, listed as ZEC.
 */
const tokens = [
  { name: 'USDC', index: 0, szDecimals: 8, weiDecimals: 8 },
  { name: 'UZEC', fullName: 'Unit Zcash', index: 1, szDecimals: 1, weiDecimals: 8 },
  { name: 'USDH', index: 2, szDecimals: 2, weiDecimals: 8 },
];

// No markets are given here, so loadMarkets has to build them from the answers.
testAdapter(hyperliquid, {}, undefined, {
  'a bridged token trades under the code of its coin, and is found under both': {
    settings: { options: { fetchMarkets: { types: ['spot'] } } },
    // The price context is chosen by the market's index 1, not by its place 0 in the universe:
    // five digits of 0.5 give the step 0.00001, whereas 999 would give 0.01. The asset number is
    // 10000 + 1, and szDecimals 1 makes the amount step 0.1.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.market('UZEC/USDC').id],
    dialogue: {
      'POST /info': inTurn({ tokens }, [
        { tokens, universe: [{ name: '@1', index: 1, tokens: [1, 0] }] },
        [{ midPx: '999' }, { midPx: '0.5' }],
      ]),
    },
    returns: [
      {
        'ZEC/USDC': {
          baseId: '10001',
          spot: true,
          taker: 0.0007,
          precision: { amount: 0.1, price: 0.00001 },
        },
      },
      '@1',
    ],
  },
  'a further DEX counts its assets from its place in the list; one that is not listed gives no markets': {
    settings: { options: { fetchMarkets: { types: ['hip3'], hip3: { dexes: ['gone', 'xyz'] } } } },
    // The DEX xyz stands at place 2 and its coin at place 1, so the id is 100000 + 2 * 10000 + 1 =
    // 120001. The null entries must be skipped but still counted, or the asset numbers would
    // shift. Five digits of 123.45 leave a price step of 0.01.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.marketOfCoin('xyz:TSLA').id],
    dialogue: {
      'POST /info': inTurn(
        { tokens },
        [null, { name: 'abc' }, { name: 'xyz' }],
        [
          { collateralToken: 2, universe: [null, { name: 'xyz:TSLA', szDecimals: 3 }] },
          [{}, { markPx: '123.45' }],
        ],
      ),
    },
    body: { type: 'metaAndAssetCtxs', dex: 'xyz' },
    returns: [
      { 'XYZ-TSLA/USDH:USDH': { linear: true, precision: { amount: 0.001, price: 0.01 } } },
      '120001',
    ],
  },
});

// A case's own options take the place of isSetUp as a whole, so a case that still needs these
// values spreads them in again.
testAdapter(hyperliquid, { ...wallet, options: isSetUp }, markets, {
  'a market order goes with its exits, which carry no client id, signed for the sub-account': {
    // The amount 0.12351 becomes 0.124 at the step of 0.001. A market order travels as an Ioc
    // limit with 5% of room: 100 * 1.05 = 105. The limit exit keeps its trigger of 120 as price,
    // while the market stop gets 90 * 0.95 = 85.5. Both exits sell, with r set, so that they can
    // only reduce what the buy opened.
    call: (exchange) =>
      exchange.createOrder(eth, 'market', 'buy', 0.12351, 100, {
        clientOrderId,
        subAccountAddress: other,
        takeProfit: { triggerPrice: 120, type: 'limit' },
        stopLoss: { triggerPrice: 90 },
      }),
    dialogue: {
      'POST /exchange': results({ filled: { totalSz: '0.124', avgPx: '101', oid: 7 } }, 'waitingForTrigger'),
    },
    body: {
      action: {
        type: 'order',
        orders: [
          { a: 3, b: true, p: '105', s: '0.124', r: false, t: { limit: { tif: 'Ioc' } }, c: clientOrderId },
          {
            a: 3,
            b: false,
            p: '120',
            s: '0.124',
            r: true,
            t: { trigger: { isMarket: false, triggerPx: '120', tpsl: 'tp' } },
          },
          {
            a: 3,
            b: false,
            p: '85.5',
            s: '0.124',
            r: true,
            t: { trigger: { isMarket: true, triggerPx: '90', tpsl: 'sl' } },
          },
        ],
        grouping: 'normalTpsl',
      },
      nonce: now,
      signature: {
        r: '0xc0ea5855989fd5d8a9b856d260972091bdf207588140793c387119379d9bb337',
        s: '0x729ad8addfa0fea56e945ff507c8740ce8a4eb6129b51955f1443adcec8c4ed9',
        v: 28,
      },
      vaultAddress: other.slice(2),
    },
    returns: { id: '7', symbol: eth, status: 'closed', filled: 0.124, average: 101 },
  },
  "a position's stop goes alone, with the size 0 and prices of five digits": {
    // The sell order itself is not sent, and its amount of 1 and price of 1200 are ignored. The
    // stop of a short buys, so its limit lies above the trigger: 1234.567 * 1.05 = 1296.295, which
    // five digits make 1296.3. The answer names no order number, hence the result without an id.
    call: (exchange) =>
      exchange.createOrder(eth, 'limit', 'sell', 1, 1200, {
        grouping: 'positionTpsl',
        stopLoss: { triggerPrice: 1234.567 },
      }),
    dialogue: { 'POST /exchange': results('waitingForTrigger') },
    body: signed({
      type: 'order',
      orders: [
        {
          a: 3,
          b: true,
          p: '1296.3',
          s: '0',
          r: true,
          t: { trigger: { isMarket: true, triggerPx: '1234.6', tpsl: 'sl' } },
        },
      ],
      grouping: 'positionTpsl',
    }),
    returns: { symbol: eth, status: 'waitingForTrigger' },
  },
  'a waiting market order is filled within its slippage of the trigger, or of the price of a stop that gives more room':
    {
      // Builds the requests without sending them, which is why the dialogue is empty.
      call: (exchange) => {
        // Only p is read, the limit price that the waiting order would be sent with.
        const limitOf = (side: OrderSide, price: Num, params: Dict): string =>
          exchange.createOrderRequest(eth, 'market', side, 1, price, params).p;
        // For a selling stop, 1300 lies above the trigger and is ignored: 1100 * 0.95 = 1045. A
        // slippage of 0.1 gives 990. The price 1000 lies below the trigger and counts: 1000 * 0.95
        // = 950. Buying mirrors this: 1600 * 1.05 = 1680, but 1300 falls back to 1500 * 1.05 =
        // 1575. A take profit goes by its trigger even if the price is lower: 1500 * 0.95 = 1425.
        return [
          limitOf('sell', 1300, { stopLossPrice: 1100 }),
          limitOf('sell', undefined, { stopLossPrice: 1100, slippage: 0.1 }),
          limitOf('sell', 1000, { stopLossPrice: 1100 }),
          limitOf('buy', 1600, { triggerPrice: 1500 }),
          limitOf('buy', 1300, { triggerPrice: 1500 }),
          limitOf('sell', 1300, { takeProfitPrice: 1500 }),
        ];
      },
      dialogue: {},
      returns: ['1045', '990', '950', '1680', '1575', '1425'],
    },
  'the test net has its own address and signature, which covers the expiry': {
    settings: { options: { ...isSetUp, sandboxMode: true } },
    // The duration comes in milliseconds and is sent in minutes, so 90 * 60,000 becomes m: 90. The
    // side is accepted in upper case. The dialogue names the full address, so a request to the
    // main net would find no answer here.
    call: (exchange) =>
      exchange.createTwapOrder(eth, 'BUY', 2, 90 * 60_000, {
        subAccountAddress: other,
        expiresAfter: now + 1000,
      }),
    dialogue: {
      'POST https://api.hyperliquid-testnet.xyz/exchange': {
        status: 'ok',
        response: { data: { status: { running: { twapId: 9 } } } },
      },
    },
    body: {
      action: { type: 'twapOrder', twap: { a: 3, b: true, s: '2', r: false, m: 90, t: false } },
      nonce: now,
      signature: {
        r: '0x41bb0afa9a94b945beca8d3682ee045b2a875407227912653460d6aa24d052c3',
        s: '0x2f464cca7b878dcebdbeb8575bcf078bc3b1947e457beebcfae61b0c51ea112a',
        v: 27,
      },
      vaultAddress: other.slice(2),
      expiresAfter: now + 1000,
    },
    returns: { id: '9', symbol: eth, status: 'running' },
  },
  'a refused entry of a batch stays beside the others': {
    // The second status is an error, yet the call must not throw: the first order is already
    // resting, and the caller would lose its id. The sub-account comes from the parameters of the
    // batch.
    call: (exchange) =>
      exchange.createOrders([limitBuy, { ...limitBuy, symbol: sol }], { subAccountAddress: other }),
    dialogue: { 'POST /exchange': results({ resting: { oid: 1 } }, { error: 'Order has zero size.' }) },
    body: signed(expect.anything(), { vaultAddress: other.slice(2) }),
    returns: [
      { id: '1', symbol: eth, status: 'open' },
      { symbol: sol, status: 'rejected' },
    ],
  },
  'so does a refused cancel': {
    // The ids are text for the caller but numbers in the request. The statuses carry no ids, so
    // the second refusal belongs to '2' by its place.
    call: (exchange) => exchange.cancelOrders(['1', '2'], eth),
    dialogue: { 'POST /exchange': results('success', { error: 'Order was never placed' }) },
    body: signed({
      type: 'cancel',
      cancels: [
        { a: 3, o: 1 },
        { a: 3, o: 2 },
      ],
    }),
    returns: [
      { id: '1', symbol: eth, status: 'canceled' },
      { id: '2', status: 'rejected' },
    ],
  },
  'an error that is told once is that of the whole batch': {
    // Two orders, but a single status. Matching by place alone would leave the second order
    // without a result, so the one error is given to both.
    call: (exchange) => exchange.createOrders([limitBuy, { ...limitBuy, symbol: sol }]),
    dialogue: { 'POST /exchange': results({ error: 'Price must be divisible by tick size.' }) },
    returns: [
      { symbol: eth, status: 'rejected' },
      { symbol: sol, status: 'rejected' },
    ],
  },
  'a cancel that is refused does not hide the others, in several markets too': {
    // One request can cancel in several markets, because each entry names its asset: 3 for ETH and
    // 5 for SOL.
    call: (exchange) =>
      exchange.cancelOrdersForSymbols([
        { id: '1', symbol: eth },
        { id: '2', symbol: sol },
      ]),
    dialogue: { 'POST /exchange': results('success', { error: 'Order was never placed' }) },
    body: signed({
      type: 'cancel',
      cancels: [
        { a: 3, o: 1 },
        { a: 5, o: 2 },
      ],
    }),
    returns: [
      { id: '1', symbol: eth, status: 'canceled' },
      { id: '2', symbol: sol, status: 'rejected' },
    ],
  },
  'a single order raises its refusal': {
    // With one order there is no other result to protect, so the error is thrown. The text goes on
    // after the known phrase with "asset=3", so the error class cannot depend on an exact match of
    // the whole message.
    call: (exchange) => exchange.editOrder('1', eth, 'limit', 'buy', 1, 100),
    dialogue: { 'POST /exchange': results({ error: 'Insufficient margin to place order. asset=3' }) },
    throws: new InsufficientFunds(),
  },
  'a signature of an unknown wallet is no fault of the order': {
    // Here the whole request fails with status err and a plain text, unlike the refusals above,
    // which sit in the statuses of an ok answer. The wallet's address is part of the text, so it
    // differs from caller to caller.
    call: (exchange) => exchange.createOrder(eth, 'limit', 'buy', 1, 100),
    dialogue: {
      'POST /exchange': { status: 'err', response: 'User or API Wallet 0xabc does not exist.' },
    },
    throws: new AuthenticationError(),
  },
  "the exchange's own failure leaves open what became of an order": {
    // Neither a rejected result nor InvalidOrder would do: a caller would take the order as not
    // placed and might send it a second time.
    call: (exchange) => exchange.createOrder(eth, 'limit', 'buy', 1, 100),
    dialogue: { 'POST /exchange': results({ error: 'Internal server error' }) },
    throws: new ExchangeNotAvailable(),
  },
  'an unknown order is not found': {
    // The client id goes out as text in the oid field. cancelOrder refuses such an id in place of
    // a number, because JavaScript's Number reads 0x followed by 31 zeros and a 1 as 1.
    call: (exchange) => exchange.fetchOrder(clientOrderId),
    dialogue: { 'POST /info': { status: 'unknownOid' } },
    body: { type: 'orderStatus', user: wallet.walletAddress, oid: clientOrderId },
    throws: new OrderNotFound('hyperliquid {"status":"unknownOid"}'),
  },
  'the history gives the last status of each order of the market': {
    // Order 1 appears twice; the record with timestamp 9 wins over the one with 5, whatever their
    // order in the list. Filled is 2 - 0.5 = 1.5. The cost stays undefined because 100 is the
    // limit and not the price paid. The order of an unknown coin drops out, and both special
    // cancel statuses become canceled.
    call: (exchange) => exchange.fetchOrders(eth),
    dialogue: {
      'POST /info': [
        {
          order: { coin: 'ETH', oid: 1, limitPx: '100', origSz: '2', sz: '0.5' },
          status: 'marginCanceled',
          statusTimestamp: 9,
        },
        { order: { coin: 'ETH', oid: 3 }, status: 'scheduledCancel' },
        { order: { coin: 'ETH', oid: 1, origSz: '2', sz: '2' }, status: 'open', statusTimestamp: 5 },
        { order: { coin: 'DELISTED', oid: 2 }, status: 'filled' },
      ],
    },
    returns: [
      { id: '1', symbol: eth, status: 'canceled', price: 100, filled: 1.5, cost: undefined },
      { id: '3', status: 'canceled' },
    ],
  },
  'two groupings in one batch': refused(new NotSupported(), (exchange) =>
    exchange.createOrders([
      { ...limitBuy, params: { stopLoss: { triggerPrice: 90 } } },
      { ...limitBuy, params: { stopLoss: { triggerPrice: 90 }, grouping: 'positionTpsl' } },
    ]),
  ),
  "a batch's own grouping would be lost, and the order placed": refused(new NotSupported(), (exchange) =>
    exchange.createOrders([{ ...limitBuy, params: { stopLoss: { triggerPrice: 90 } } }], {
      grouping: 'positionTpsl',
    }),
  ),
  'an expiry that travels beside an action is signed with it': {
    // Signs the sent action again with the sent nonce and expiry, and compares the r values. If
    // the expiry travelled in the body but was left out of the signed data, they would differ.
    call: async (exchange) => {
      // The request has to be finished first, since last_request_body is read right after it.
      await exchange.reserveRequestWeight(10, { expiresAfter: now + 1000 });
      const { action, nonce, expiresAfter, signature } = JSON.parse(exchange.last_request_body);
      return signature.r === exchange.signL1Action(action, nonce, undefined, expiresAfter).r;
    },
    dialogue: { 'POST /exchange': ok },
    body: signed({ type: 'reserveRequestWeight', weight: 10 }, { expiresAfter: now + 1000 }),
    returns: true,
  },
  'orders, edits and cancels are signed with their deadline': {
    // Runs six calls that act on orders and checks for each that the deadline is both in the body
    // and under the signature.
    call: async (exchange) => {
      const deadline = { expiresAfter: now + 1000 };
      const areSigned: boolean[] = [];
      // The order of this list is bound to the dialogue: the first three calls get a resting
      // order, the last three a success. In the batch one order names the deadline itself and the
      // other does not, which is accepted because the batch names the same one.
      for (const call of [
        () => exchange.createOrder(eth, 'limit', 'buy', 1, 100, deadline),
        () => exchange.createOrders([{ ...limitBuy, params: deadline }, limitBuy], deadline),
        () => exchange.editOrder('1', eth, 'limit', 'buy', 1, 100, deadline),
        () => exchange.cancelOrder('1', eth, deadline),
        () => exchange.cancelOrdersForSymbols([{ id: '1', symbol: eth }], deadline),
        () => exchange.cancelAllOrdersAfter(60_000, deadline),
      ]) {
        // Awaited one by one, as the next call overwrites last_request_body.
        await call();
        const { action, nonce, expiresAfter, signature } = JSON.parse(exchange.last_request_body);
        const { r } = exchange.signL1Action(action, nonce, undefined, deadline.expiresAfter);
        // Both halves are needed: a deadline that is signed but not sent, or sent but not signed,
        // gives false.
        areSigned.push(expiresAfter === deadline.expiresAfter && signature.r === r);
      }
      return areSigned;
    },
    dialogue: {
      'POST /exchange': inTurn(
        ...Array(3).fill(results({ resting: { oid: 1 } })),
        ...Array(3).fill(results('success')),
      ),
    },
    returns: Array(6).fill(true),
  },
  'two deadlines in one batch': refused(new NotSupported(), (exchange) =>
    exchange.createOrders([limitBuy, { ...limitBuy, params: { expiresAfter: now + 1000 } }]),
  ),
  'two accounts in one batch': refused(new NotSupported(), (exchange) =>
    exchange.createOrders([limitBuy, { ...limitBuy, params: { vaultAddress: other } }]),
  ),
  'only a batch of stops that reduce is marked as such': {
    // The mark a: true is expected for the first batch alone. The second mixes in a plain limit
    // order, and the third has a stop without reduceOnly. One such entry is enough to leave the
    // mark out.
    call: async (exchange) => {
      const limit = { ...limitBuy, id: '1' };
      const stop = { ...limit, params: { stopLossPrice: 90, reduceOnly: true } };
      await exchange.editOrders([stop]);
      await exchange.editOrders([stop, limit]);
      await exchange.editOrders([{ ...stop, params: { stopLossPrice: 90 } }]);
    },
    dialogue: {
      'POST /exchange': inTurn(
        ...[{ a: true }, {}, {}].map((mark) =>
          asked(
            signed({ type: 'batchModify', modifies: expect.anything(), ...mark }),
            results({ resting: { oid: 1 } }),
          ),
        ),
      ),
    },
  },
  'an edit without a side': refused(new ArgumentsRequired(), (exchange) =>
    exchange.editOrder('1', eth, 'limit', '', 1, 100),
  ),
  'a client id is not read as the number of another order': refused(new BadRequest(), (exchange) =>
    exchange.cancelOrder(`0x${'1'.padStart(32, '0')}`, eth),
  ),
  'a countdown of 0 ends the one that runs': {
    // Zero is turned into an action without any time, rather than a time of now + 0.
    call: (exchange) => exchange.cancelAllOrdersAfter(0),
    dialogue: { 'POST /exchange': ok },
    body: {
      action: { type: 'scheduleCancel' },
      nonce: now,
      signature: {
        r: '0x9f27043f6d55d6517a08e8bdfd7fb35474082e9471b0c9ab9473204655e2fac5',
        s: '0x41ae3a8b192ee42cc2e0f74c97665fa786c38e73d5bccec49053aa2f7c00dff2',
        v: 27,
      },
    },
  },
  'an amount that rounds to nothing is not sent as the size of a stop': refused(
    new InvalidOrder(
      'hyperliquid amount of ETH/USDC:USDC must be greater than minimum amount precision of 0.001',
    ),
    (exchange) => exchange.createOrder(eth, 'limit', 'buy', 0.0004, 100),
  ),
  'a price that rounds to nothing is not sent': refused(
    new InvalidOrder(
      'hyperliquid price of ETH/USDC:USDC must be greater than minimum price precision of 0.001',
    ),
    (exchange) => exchange.createOrder(eth, 'limit', 'buy', 1, 0.0004),
  ),

  'concurrent orders share one approval, and carry the fee': {
    settings: { options: { ...isSetUp, builder: other } },
    // Both calls start before the approval is answered, so the second must wait for the pending
    // approval instead of sending its own. A second approveBuilderFee would meet the answer that
    // expects an order with the builder's fee. That last answer serves both orders.
    call: (exchange) => Promise.all([exchange.createOrders([limitBuy]), exchange.createOrders([limitBuy])]),
    dialogue: {
      'POST /exchange': inTurn(
        asked(
          signed(expect.objectContaining({ type: 'approveBuilderFee' }), {
            signature: {
              r: '0xda5bbd8da0b3477d7139d68d875db91d4682ebc60430f5941bee2b668603c4f4',
              s: '0x5df227318bf82789d628d01fa87ba60612e456a255269aa9a7f5857cb2f60adc',
              v: 28,
            },
          }),
          ok,
        ),
        asked(
          signed(expect.objectContaining({ builder: { b: other, f: 10 } })),
          results({ resting: { oid: 1 } }),
        ),
      ),
    },
  },
  'orders that come at once ask for the kind of the account once': {
    settings: { options: { refSet: true } },
    // The options leave enableUnifiedMargin open, so the adapter has to find out the kind of the
    // account before it orders.
    call: async (exchange) => {
      // The spy counts the calls and still passes them on, so the dialogue answers as usual.
      const questions = vi.spyOn(exchange, 'publicPostInfo');
      // All three start before the first answer is in. Remembering just the finished answer would
      // lead to three questions; the pending one has to be shared.
      await Promise.all([1, 2, 3].map(() => exchange.createOrders([limitBuy])));
      return questions.mock.calls.length;
    },
    dialogue: { 'POST /info': '"default"', 'POST /exchange': results({ resting: { oid: 1 } }) },
    returns: 1,
  },
  'without a builder only the referrer is set': {
    settings: { options: { enableUnifiedMargin: false } },
    // The refusal of the referrer must not stop the order. Time stands still at now, so the second
    // action takes now + 1: two actions of the same millisecond still need different nonces.
    call: (exchange) => exchange.createOrders([limitBuy]),
    dialogue: {
      'POST /exchange': inTurn(
        asked(signed({ type: 'setReferrer', code: 'MARLIX1' }), {
          status: 'err',
          response: 'Referrer already set',
        }),
        results({ resting: { oid: 1 } }),
      ),
    },
    body: signed({ type: 'order', orders: expect.anything(), grouping: 'na' }, { nonce: now + 1 }),
  },
  'builderFee false stops the referrer and the fee': {
    settings: {
      options: { enableUnifiedMargin: false, builder: other, approvedBuilderFee: true, builderFee: false },
    },
    // The builder is set and its fee approved, and refSet is missing, so without builderFee: false
    // both the referrer and the fee would be sent.
    call: (exchange) => exchange.createOrders([limitBuy]),
    dialogue: {
      'POST /exchange': asked(
        signed({ type: 'order', orders: expect.anything(), grouping: 'na' }),
        results({ resting: { oid: 1 } }),
      ),
    },
  },

  "another user's account with portfolio margin holds tokens, and does not change how the own balance is read":
    {
      // The first call reads tokens: UBTC counts as BTC, and free is 2 - 0.5 = 1.5. The second
      // goes to the margin summary, with 100 - 30 = 70 free. If the answer about the other user
      // were kept as the adapter's own setting, the second call would ask for tokens too.
      call: async (exchange) => [await exchange.fetchBalance({ user: other }), await exchange.fetchBalance()],
      dialogue: {
        'POST /info': inTurn(
          asked({ type: 'userAbstraction', user: other }, '"portfolioMargin"'),
          asked(
            { type: 'spotClearinghouseState', user: other },
            { balances: [{ coin: 'UBTC', total: '2', hold: '0.5' }] },
          ),
          { marginSummary: { accountValue: '100', totalMarginUsed: '30' } },
        ),
      },
      body: { type: 'clearinghouseState', user: wallet.walletAddress },
      returns: [{ BTC: { free: 1.5, total: 2 } }, { USDC: { free: 70, total: 100 } }],
    },
  'money does not seem gone because the kind of the account could not be asked for; a refusal means no unified one':
    {
      // The same call three times, in sequence, each meeting a different answer about the account.
      // Status 429 and an empty body are errors, for the balance could lie in the other place; 422
      // counts as an answer, and the margin summary is read. A failed question must not be
      // remembered, or the third call could not succeed.
      call: async (exchange) => [
        await exchange.fetchBalance({ user: other }).catch((error: Error) => error.constructor),
        await exchange.fetchBalance({ user: other }).catch((error: Error) => error.constructor),
        await exchange.fetchBalance({ user: other }),
      ],
      dialogue: {
        'POST /info': inTurn(
          reply({ status: 429, body: 'null' }),
          '',
          reply({ status: 422, body: 'Failed to deserialize the JSON body into the target type' }),
          { marginSummary: { accountValue: '100' } },
        ),
      },
      body: { type: 'clearinghouseState', user: other },
      returns: [RateLimitExceeded, BadResponse, { USDC: { total: 100 } }],
    },
  'the tokens and the balance of a further DEX do not depend on the kind of the account': {
    settings: { options: { refSet: true } },
    // enableUnifiedMargin is left open in the options, yet no question about the account is
    // expected: naming spot or a DEX already settles which state to read.
    call: async (exchange) => [
      await exchange.fetchBalance({ type: 'spot', enableUnifiedMargin: true }),
      await exchange.fetchBalance({ dex: 'xyz' }),
    ],
    dialogue: {
      'POST /info': inTurn(
        asked(
          { type: 'spotClearinghouseState', user: wallet.walletAddress },
          { balances: [{ coin: 'USDC', total: '14.6', hold: '0' }] },
        ),
        asked(
          { type: 'clearinghouseState', user: wallet.walletAddress, dex: 'xyz' },
          { marginSummary: { accountValue: '100', totalMarginUsed: '0' } },
        ),
      ),
    },
    returns: [{ USDC: { total: 14.6 } }, { USDC: { total: 100 } }],
  },
  'our word for a kind of market does not replace what is asked for, and the own words do': {
    // The word type has two meanings here. The values 'swap' and 'spot' are the caller's kinds of
    // market and must not end up in the body, where type names the query; 'openOrders' is such a
    // query and is passed on.
    call: async (exchange) => [
      await exchange.fetchPositions(undefined, { type: 'swap' }),
      await exchange.fetchMyTrades(undefined, undefined, undefined, { type: 'spot' }),
      await exchange.fetchOrderBook(eth, undefined, { type: 'swap' }),
      await exchange.fetchOpenOrders(undefined, undefined, undefined, { type: 'openOrders' }),
    ],
    dialogue: {
      'POST /info': inTurn(
        asked({ type: 'clearinghouseState', user: wallet.walletAddress }, { assetPositions: [] }),
        asked({ type: 'userFills', user: wallet.walletAddress }, []),
        asked({ type: 'l2Book', coin: 'ETH' }, { levels: [[], []] }),
        asked({ type: 'openOrders', user: wallet.walletAddress }, []),
      ),
    },
    returns: [[], [], { bids: [] }, []],
  },
  'a fee holds that of the builder; spot markets have rates of their own': {
    // The fee of 1.1 already includes the builder's 0.2, so adding them to 1.3 would count it
    // twice. The cross rates are those of the taker, the add rates those of the maker.
    call: async (exchange) => [
      await exchange.fetchMyTrades(eth),
      await exchange.fetchTradingFee('ETH/USDC'),
      await exchange.fetchTradingFee(eth),
    ],
    dialogue: {
      'POST /info': inTurn(
        [{ coin: 'ETH', fee: '1.1', builderFee: '0.2', feeToken: 'USDC' }],
        feeRates,
        feeRates,
      ),
    },
    returns: [
      [{ fee: { cost: 1.1, currency: 'USDC' } }],
      { taker: 0.0006, maker: 0.0003 },
      { taker: 0.0004, maker: 0.0001 },
    ],
  },
  'a short at a loss, whose percentage is the return on equity': {
    // The negative size makes it a short of 0.5 contracts. The percentage is -0.2 * 100 = -20, not
    // the loss divided by the margin used. The initial margin takes the loss back out: 100 - (-10)
    // = 110.
    call: (exchange) => exchange.fetchPosition(eth),
    dialogue: {
      'POST /info': {
        assetPositions: [
          {
            position: {
              coin: 'ETH',
              szi: '-0.5',
              leverage: { type: 'isolated' },
              unrealizedPnl: '-10',
              marginUsed: '100',
              returnOnEquity: '-0.2',
            },
          },
        ],
      },
    },
    returns: { side: 'short', contracts: 0.5, contractSize: 1, percentage: -20, initialMargin: 110 },
  },
  'the funding of other markets is not counted to the one asked for': {
    // The answer holds the payments of several coins, so the adapter has to pick out those of the
    // symbol itself.
    call: (exchange) => exchange.fetchFundingHistory(eth),
    dialogue: {
      'POST /info': [
        { time: 1, delta: { coin: 'ETH', usdc: '-1' } },
        { time: 2, delta: { coin: 'SOL', usdc: '-2' } },
      ],
    },
    returns: [{ symbol: eth, code: 'USDC', amount: -1 }],
  },
  'margin is not rounded to the step of the market': {
    // SOL trades in whole units, but margin is money: rounding by the amount step would lose the
    // half. It travels in millionths, negative for a reduction: -12.5 * 1,000,000.
    call: (exchange) => exchange.reduceMargin(sol, 12.5),
    dialogue: { 'POST /exchange': ok },
    body: signed({ type: 'updateIsolatedMargin', asset: 5, isBuy: true, ntli: -12_500_000 }),
    returns: { symbol: sol, code: 'USDC' },
  },

  'a withdrawal signs its destination': {
    // The code is accepted in lower case. The time inside the signed action equals the nonce, and
    // the amount is text. The signature is exact here, so a change to any signed field, such as
    // the destination, breaks the case.
    call: (exchange) => exchange.withdraw('usdc', 12.5, other),
    dialogue: { 'POST /exchange': ok },
    body: {
      action: {
        hyperliquidChain: 'Mainnet',
        signatureChainId: '0x66eee',
        destination: other,
        amount: '12.5',
        time: now,
        type: 'withdraw3',
      },
      nonce: now,
      signature: {
        r: '0xec18273ea0fd423aecc76ba623371e790c916bea1803c58eb095632b7d2dda52',
        s: '0x521f4831433d1f12c1cf1e57b705469d956be4c0ff7d462bbf2fae9cac857dee',
        v: 27,
      },
    },
    returns: { status: 'ok' },
  },
  'without a status it is not done': {
    // An empty answer must not pass for success, or the caller would take the money as sent.
    call: (exchange) => exchange.withdraw('USDC', 12.5, other),
    dialogue: { 'POST /exchange': {} },
    throws: new BadResponse(),
  },
  'a vault counts in millionths': {
    // In floating point 8.2 * 1,000,000 is 8199999.999999999, so the amount must be rounded;
    // cutting it off would send 8,199,999. The destination has to be the wallet's own address, as
    // the next case shows.
    call: (exchange) =>
      exchange.withdraw('USDC', 8.2, wallet.walletAddress, undefined, { vaultAddress: other }),
    dialogue: { 'POST /exchange': ok },
    body: signed({ type: 'vaultTransfer', vaultAddress: other, isDeposit: false, usd: 8_200_000 }),
  },
  'a vault pays only to the own wallet': refused(new InvalidAddress(), (exchange) =>
    exchange.withdraw('USDC', 1, other, undefined, { vaultAddress: other }),
  ),
  "a sub-account's transfer to its perpetuals names it in the amount": {
    // The action has no separate field for the account, so the address follows the amount in the
    // same text, without its 0x. The exact signature shows that the whole text is signed.
    call: (exchange) => exchange.transfer('USDC', 5, 'spot', 'swap', { subAccountAddress: other }),
    dialogue: { 'POST /exchange': ok },
    body: signed(expect.objectContaining({ amount: `5 subaccount:${other.slice(2)}`, toPerp: true }), {
      signature: {
        r: '0x9001a42b02b5f9b5a8084e56e5b3610f85569f9b6c3fbb829ef1b3a6ffdd94e',
        s: '0x71f5c31751d8ccb56c2f3df4b15aa928aef1152eea603030680250d32de13fa1',
        v: 27,
      },
    }),
  },
  'a transfer to a sub-account counts in millionths, and names it in lower case': {
    // The address is given in mixed case and must come out as other. Paying from main makes it a
    // deposit; 0.57 becomes 570,000.
    call: (exchange) => exchange.transfer('USDC', 0.57, 'main', other.replaceAll('ab', 'aB')),
    dialogue: { 'POST /exchange': ok },
    body: signed({ type: 'subAccountTransfer', subAccountUser: other, isDeposit: true, usd: 570_000 }),
  },
  'tokens for a sub-account are named with their id, bridged ones also by their coin': {
    settings: {
      currencies: Object.fromEntries(
        ['PURR', 'UBTC'].map((name) => [name, { id: name, code: name, info: { name, tokenId: '0xc1' } }]),
      ),
    },
    // The currencies list only UBTC, so BTC has to be found by way of its bridged token. The
    // amounts stay text in units of the token, not millionths. The two transfers run in sequence
    // because their answers are in order.
    call: async (exchange) => {
      await exchange.transfer('PURR', 5, 'main', other);
      await exchange.transfer('BTC', 5, other, 'main');
    },
    dialogue: {
      'POST /exchange': inTurn(
        ...['PURR:0xc1', 'UBTC:0xc1'].map((token) =>
          asked(signed(expect.objectContaining({ type: 'subAccountSpotTransfer', token, amount: '5' })), ok),
        ),
      ),
    },
  },
  'the ledger tells which token was moved, and which way where that is sure': {
    // A token transfer counts the 12.5 tokens, not their value of 300, and nothing in its record
    // tells the way, so direction stays undefined instead of guessed. For the vault the net 8 is
    // what arrived, not the 9 requested.
    call: (exchange) => exchange.fetchLedger(),
    dialogue: {
      'POST /info': [
        { time: 1, delta: { type: 'spotTransfer', token: 'UBTC', amount: '12.5', usdcValue: '300' } },
        { time: 2, delta: { type: 'deposit', usdc: '7' } },
        { time: 3, delta: { type: 'vaultWithdraw', requestedUsd: '9', netWithdrawnUsd: '8' } },
      ],
    },
    returns: [
      { currency: 'BTC', amount: 12.5, direction: undefined },
      { amount: 7, direction: 'in' },
      { amount: 8, direction: 'in' },
    ],
  },
  'own trades until a time are picked out of the newest; funding rates begin as long before it as a page holds':
    {
      // Of the trades at 9, 5 and 3, the time limit leaves 5 and 3, and only then does the count
      // of 1 pick the newest; counting first would leave nothing. The 9999 funding rates asked for
      // are held to a page of 500 hours, so the start is 1,800,000,009 - 1,800,000,000 = 9.
      call: async (exchange) => [
        await exchange.fetchMyTrades(eth, undefined, 1, { until: 5 }),
        await exchange.fetchFundingRateHistory(eth, undefined, 9999, { until: 500 * 3_600_000 + 9 }),
      ],
      dialogue: {
        'POST /info': inTurn(
          [9, 5, 3].map((time) => ({ coin: 'ETH', tid: time, time, side: 'B', px: '1', sz: '1' })),
          reply({
            expects: { body: { type: 'fundingHistory', coin: 'ETH', startTime: 9, endTime: 1_800_000_009 } },
            body: [],
          }),
        ),
      },
      returns: [[{ id: '5' }], []],
    },
  'a transfer within one balance': refused(new BadRequest(), (exchange) =>
    exchange.transfer('USDC', 5, 'swap', 'perp'),
  ),
  'another currency between spot and swap': refused(new NotSupported(), (exchange) =>
    exchange.transfer('ETH', 5, 'spot', 'swap'),
  ),
});

// Runs after a failed test too, so that a clock left standing cannot stall the next one.
afterEach(() => void vi.useRealTimers());

/**
 * The records below carry their own number as amount, so a list of amounts shows which ones came,
 * and in which order.
 */
const amountsOf = (list: Dict[]) => list.map(({ amount }) => amount);
/** Of 3,000 records that are numbered from 0 on. */
const newest = (count: number, step = 1) =>
  Array.from({ length: count }, (_, place) => 3000 - (count - place) * step);

// A long history is served in pages from the oldest on, while the caller without a start wants the
// newest. The test checks that the adapter works its way to them without gaps, doubles or needless
// requests.
test('without a start, the newest payments and the newest funding come, and none twice', async () => {
  // Only Date stands still; the timers stay real, so that waiting inside the adapter can still
  // end.
  vi.useFakeTimers({ toFake: ['Date'], now });
  // Without the rate limit, as the many pages would otherwise wait in real time.
  const exchange = new hyperliquid({ ...wallet, enableRateLimit: false });
  exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
  // Milliseconds, as are all times here.
  const hour = 3_600_000;
  // Three records of each hour: a page of 500 ends between them.
  const records = Array.from({ length: 3000 }, (_, place) => {
    // Records 0 to 2 lie 1000 hours back and 2997 to 2999 one hour back. The first 500 end with
    // the second record of an hour: going on a millisecond later would lose the third, and going
    // on at the same time brings the first two again, which must be dropped.
    const time = now - (1000 - Math.floor(place / 3)) * hour;
    // The same records serve as payments and as funding, since they carry both a type and a coin.
    // Every third is ETH.
    return { time, delta: { type: 'deposit', usdc: String(place), coin: place % 3 === 0 ? 'ETH' : 'SOL' } };
  });
  const requests: Dict[] = [];
  // Answers with the oldest 500 of the span, both ends included, whatever limit the caller had in
  // mind.
  exchange.fetch = async (_address, _method, _headers, body) => {
    const { startTime, endTime = now } = JSON.parse(body);
    requests.push({ startTime, endTime });
    return records.filter(({ time }) => time >= startTime && time <= endTime).slice(0, 500);
  };

  // All 3000 records come in ascending order, so the pages were joined without loss.
  expect(amountsOf(await exchange.fetchDeposits())).toEqual(newest(3000));
  expect(amountsOf(await exchange.fetchLedger(undefined, undefined, 2))).toEqual(newest(2));
  // With neither market nor count, the funding stops at the newest 1500, records 1500 to 2999.
  expect(amountsOf(await exchange.fetchFundingHistory())).toEqual(newest(1500));
  // Forgets the earlier requests, so that the checks below see those of the next call alone.
  requests.length = 0;
  // Every third record is ETH, so the 400 newest are 1800, 1803 and so on up to 2997.
  expect(amountsOf(await exchange.fetchFundingHistory(eth, undefined, 400))).toEqual(newest(400, 3));
  // These 400 reach 400 hours back; a start 600 hours back or more would mean reading far more
  // than is needed.
  expect(Math.min(...requests.map(({ startTime }) => startTime))).toBeGreaterThan(now - 600 * hour);
  // Those 400 hours hold 1200 records, at least three pages, while reading the whole history would
  // take six.
  expect(requests.length).toBeLessThan(6);
  // Years of other payments are not read for a market that has none.
  const missing = exchange.fetchFundingHistory('ETH/USDC', undefined, 5, { paginationCalls: 2 });
  // After its two allowed rounds the call must fail rather than return an empty list, which would
  // read as "there are none". The message tells the caller where to go on.
  await expect(missing).rejects.toThrow('found nothing: go on with that time as until');
  requests.length = 0;
  // With a start given, one page from there is enough: 500 of the 2700 records, and a single
  // request.
  expect(await exchange.fetchLedger(undefined, now - 900 * hour)).toHaveLength(500);
  expect(requests).toHaveLength(1);
});

test('long lists wait for their part of the minute, and orders do not wait for it', async () => {
  // All timers are faked here, so waiting requests move on only when the test advances the time.
  vi.useFakeTimers();
  const exchange = new hyperliquid({ ...wallet, options: isSetUp });
  exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
  const sent: string[] = [];
  exchange.fetch = async (_address, _method, _headers, body) => {
    // Queries have their type at the top of the body, signed actions inside action.
    const { type, action } = JSON.parse(body);
    sent.push(type ?? action.type);
    // A full list of 2000 entries is what makes the weight of the later requests high.
    return type ? Array.from({ length: 2000 }, () => ({})) : results({ resting: { oid: 1 } });
  };
  // The first weighs 20, for nobody knows how long it is, and the others 120.
  const lists = Promise.all(Array.from({ length: 8 }, () => exchange.fetchMyTrades()));
  // Seven lists weigh 20 + 6 * 120 = 740. The eighth is held back, although an order would still
  // fit.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(sent).toEqual(Array(7).fill('userFills'));
  // Not awaited yet, since its wait ends only when the clock below is advanced.
  const order = exchange.createOrder(eth, 'limit', 'buy', 1, 100);
  await vi.advanceTimersByTimeAsync(1100);
  // The order overtakes the eighth list, which was queued long before it.
  expect(sent.at(-1)).toBe('order');
  await vi.advanceTimersByTimeAsync(60_000);
  // Once a minute has passed the last list goes out too, so it was delayed and not dropped.
  expect(sent.at(-1)).toBe('userFills');
  // Waits for everything, so that a late rejection fails this test.
  await Promise.all([lists, order]);
});

test('orders do not wait for books, which leave them their room in the minute', async () => {
  vi.useFakeTimers();
  // The raw endpoint methods are called directly, so the options that prepare createOrder are not
  // needed.
  const exchange = new hyperliquid(wallet);
  const sent = { books: 0, orders: 0 };
  exchange.fetch = async (address) => {
    // Tells the two kinds apart by the end of the address.
    sent[address.endsWith('info') ? 'books' : 'orders']++;
    return {};
  };
  // All are queued at once, and at a weight of 2 they need 1400, more than the 1200 of a minute.
  const books = Array.from({ length: 700 }, () => exchange.publicPostInfo({ type: 'l2Book' }));
  // 400 orders, 150 ms apart, fill exactly one minute.
  for (let count = 1; count <= 400; count++) {
    void exchange.privatePostExchange();
    await vi.advanceTimersByTimeAsync(150);
    // Checked in every round: an order has to go out within its own 150 ms, however many books are
    // waiting.
    expect(sent.orders).toBe(count);
  }
  // The weight of the minute: 400 orders leave 800, room for at most 400 books.
  expect(2 * sent.books + sent.orders).toBeLessThanOrEqual(1200);
  // The lower bound keeps the other side honest: books must use nearly all that the orders leave,
  // not just stand back.
  expect(sent.books).toBeGreaterThan(350);
  // At least 300 books are still waiting; another minute lets them through, so that the last await
  // can end.
  await vi.advanceTimersByTimeAsync(60_000);
  await Promise.all(books);
});
