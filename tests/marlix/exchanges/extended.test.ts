/*
 * Checks the extended adapter against scripted answers, above all the signatures in its orders,
 * transfers and withdrawals. The scripts build on one another: `catalogue` answers the loading of
 * markets, `account` adds the query that signing needs, and `placed` adds an accepted order.
 * `sell` makes the usual call and `sale` is the body expected for it, which cases spread and
 * override. Refusals are scripted with as little as possible, so a case with `catalogue` alone
 * must fail before the account is asked for. The expected signatures are fixed, so a change to
 * `now`, the key, the vault or the signed amounts calls for new ones.
 */
import { expect, vi } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { extended } from '../../../marlix/exchanges/extended/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

// The expected signatures were made with starknet.js.
const starkKey = '0x1b4fc4a44546eecebc2339b6e6c5ddcbd3f3cdbc5fa23eab2bd800d831a1b2d';
/**
 * The signatures expected below belong to this private key.
 */
const credentials = { apiKey: 'key', privateKey: `0x${'0123456789abcdef'.repeat(4)}` };
/**
 * Nonces of orders and salts of withdrawals count in whole seconds, while `now` is in
 * milliseconds.
 */
const second = Math.floor(now / 1000);
const symbol = 'BTC/USDC:USDC';
const [hour, day] = [3_600_000, 86_400_000];
/**
 * Kept fixed for the orders because the expiry is part of what they sign.
 */
const expiryEpochMillis = now + hour;
/**
 * 64 hex digits after the prefix, the form that a withdrawal accepts. Its first 42 characters have
 * the length of an Ethereum address, which one case uses.
 */
const recipient = `0x${'0123'.repeat(16)}`;

/**
 * The numeric asset ids matter as well, since the entries of transfers name their asset by them.
 * The spot market has no status and therefore counts as inactive.
 */
const catalogue = {
  'GET /api/v1/info/assets': {
    data: [
      { id: 1, symbol: 'USD', precision: 6, starkexId: '0x1', starkexResolution: 1000000 },
      { id: 2, symbol: 'ETHSPOT', precision: 4 },
    ],
  },
  'GET /api/v1/info/markets': {
    data: [
      {
        name: 'BTC-USD',
        assetName: 'BTC',
        collateralAssetName: 'USD',
        type: 'PERPETUAL',
        status: 'ACTIVE',
        tradingConfig: { minOrderSizeChange: '0.00001', minPriceChange: '0.1', maxLeverage: '50' },
        l2Config: {
          syntheticId: '0x4254',
          collateralId: '0x1',
          syntheticResolution: 1e6,
          collateralResolution: 1e6,
        },
      },
      { name: 'ETHSPOT-USD', assetName: 'ETHSPOT', collateralAssetName: 'USD', type: 'SPOT' },
    ],
  },
};
/**
 * The vault 100007 returns as `collateralPosition` in orders and as `positionId` in withdrawals.
 */
const account = {
  ...catalogue,
  'GET /api/v1/user/account/info': { data: { accountId: 7, l2Vault: 100007, l2Key: starkKey } },
};
/**
 * The answer is text because its id is beyond 2^53. Written as a JavaScript number it would lose
 * its last digits before the adapter could read it.
 */
const placed = {
  ...account,
  'POST /api/v1/user/order': '{"data":{"id":1791389621914243072,"externalId":"c1"}}',
};

/**
 * An order and its legs share the key and the vault; they differ just in the two halves of the
 * signature.
 */
const settlement = (r: string, s: string) => ({
  signature: { r, s },
  starkKey,
  collateralPosition: '100007',
});
/**
 * Expected for `sell()` with the builder fee off. Cases change the type, add a trigger, set
 * `reduceOnly` or give a `cancelId` and still expect this settlement, so none of these is covered
 * by the signature. A changed expiry or builder fee does need another one.
 */
const sale = {
  id: 'c1',
  market: 'BTC-USD',
  type: 'LIMIT',
  side: 'SELL',
  qty: '0.001',
  price: '50000',
  timeInForce: 'GTT',
  expiryEpochMillis,
  fee: '0.0005',
  nonce: String(second),
  postOnly: false,
  reduceOnly: false,
  selfTradeProtectionLevel: 'ACCOUNT',
  settlement: settlement(
    '0x466b9d7dba60a57f47248dd2df14022212624b357d829f4db1ab77e5a1271e5',
    '0x350601762a55d4aebcf41fb875023cc050dcf15174509bab216d7c5d5cbe7b2',
  ),
};
/**
 * Returns the function that a case uses as `call`. The params are spread last so that they can
 * replace the defaults; `expiryEpochMillis: undefined` thus removes the expiry and lets the
 * adapter choose its own.
 */
const sell =
  (params = {}) =>
  (exchange: extended) =>
    exchange.createOrder(symbol, 'limit', 'sell', 0.001, 50000, {
      clientOrderId: 'c1',
      expiryEpochMillis,
      ...params,
    });

testAdapter(extended, credentials, undefined, {
  'USD is USDC, and a spot asset loses its suffix': {
    // The unified names change, but `id` and `settleId` keep the words of the exchange, because
    // requests have to use those.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: catalogue,
    returns: {
      [symbol]: {
        id: 'BTC-USD',
        settleId: 'USD',
        linear: true,
        taker: 0.00025,
        maker: 0,
        limits: { leverage: { max: 50 } },
      },
      'ETH/USDC': { spot: true, active: false, contractSize: undefined },
    },
  },
  'the balance is asked with the key alone': {
    // Reading needs no signature, so the account query is not scripted. The used part is what
    // cannot be withdrawn: 10 - 7.5 = 2.5.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...catalogue,
      'GET /api/v1/user/spot/balances': {
        data: [{ asset: 'USD', balance: '10', availableToWithdraw: '7.5' }],
      },
    },
    headers: { 'x-api-key': 'key' },
    returns: { USDC: { free: 7.5, used: 2.5, total: 10 } },
  },
  'a purchase pays the builder, and its leg is signed as a sale at the rounded price': {
    // The quantity 0.001239 is cut to 0.00123 by the step 0.00001, and the leg price 48000.14
    // becomes 48000.1 by the step 0.1. What is signed must be these sent values, or the signature
    // would not fit the body. The leg closes the purchase, so it sells and has a signature of its
    // own. `PO` sets `postOnly` and leaves the time in force at `GTT`.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 0.001239, 50000.1, {
        clientOrderId: 'c1',
        expiryEpochMillis,
        timeInForce: 'PO',
        stopLoss: { triggerPrice: 48100, price: 48000.14, type: 'MARKET' },
      }),
    dialogue: placed,
    body: {
      ...sale,
      side: 'BUY',
      qty: '0.00123',
      price: '50000.1',
      postOnly: true,
      builderFee: '0.0001',
      builderId: '257624',
      settlement: settlement(
        '0x24fb1a0462e34a8f118a91b20eddea13b92117876a7868fc0774775017c26f2',
        '0x150936c05eb56df18e3316f4d6bc9a412c8239a2eeaac187a07b130b8dc5898',
      ),
      tpSlType: 'ORDER',
      stopLoss: {
        triggerPrice: '48100',
        price: '48000.1',
        priceType: 'MARKET',
        settlement: settlement(
          '0x11d78ec54ef1aff07bfade1fea6e23095ede04fdacfb48f9f7aaf05c136c21',
          '0x2972db7dd36856210a9f98e4a093305c0d01db6413afcbdd1f8ed523cdc3ed5',
        ),
      },
    },
    returns: { id: '1791389621914243072', clientOrderId: 'c1', status: 'open', stopLossPrice: 48100 },
  },
  'with the builder fee off none is sent or signed; the stop loss of a sale waits for a fall': {
    call: sell({ stopLossPrice: 50100, builderFeeRate: '0.01' }),
    settings: { options: { builderFee: false } },
    dialogue: placed,
    body: { ...sale, type: 'CONDITIONAL', trigger: { triggerPrice: '50100', direction: 'DOWN' } },
  },
  'an order lasts 28 days where the call does not end it': {
    call: sell({ expiryEpochMillis: undefined }),
    settings: { options: { builderFee: false } },
    dialogue: placed,
    body: { ...sale, expiryEpochMillis: now + 28 * day, settlement: expect.anything() },
  },
  'histories since a time are the first entries from then on, and reach no further than now': {
    // The candle request has no start, so the first five entries are reached by computing the end:
    // start plus 5 hours minus 1 ms. Funding uses the same end. Five daily entries from yesterday
    // would run four days into the future, so that end is set to `now`.
    call: async (exchange) => {
      await exchange.fetchOHLCV(symbol, '1h', now - day, 5, { until: now });
      await exchange.fetchFundingRateHistory(symbol, now - day, 5);
      await exchange.fetchOpenInterestHistory(symbol, '1d', now - day, 5);
    },
    dialogue: {
      ...catalogue,
      [`GET /api/v1/info/candles/BTC-USD/trades?interval=PT1H&limit=5&endTime=${now - day + 5 * hour - 1}`]:
        {},
      [`GET /api/v1/info/BTC-USD/funding?startTime=${now - day}&endTime=${now - day + 5 * hour - 1}&limit=5`]:
        {},
      [`GET /api/v1/info/BTC-USD/open-interests?interval=P1D&startTime=${now - day}&endTime=${now}&limit=5`]:
        {},
    },
  },
  'the sandbox signs for the test chain and has no builder': {
    call: sell(),
    settings: { sandbox: true },
    dialogue: placed,
    headers: { host: 'api.starknet.sepolia.extended.exchange' },
    body: {
      ...sale,
      settlement: settlement(
        '0x5051788f0f61ade0fa2afdbde826818a81f450263f135bec96b49a2a85c3ed1',
        '0x3c58bc7594d87f802ca4f298dc685a12a491c0aa82b2d3326cf4333b5e6dd2b',
      ),
    },
  },
  'orders of the same second share the query for the account, but not their nonce': {
    // Both orders start before either has its answer, which is when two account queries or two
    // equal nonces could arise.
    call: async (exchange) => {
      // The spy must be in place before the orders start. It still calls the real method and
      // counts how often that happens.
      const fetchAccount = vi.spyOn(exchange, 'fetchAccount');
      // The scripted answer contains no nonce, so `info.nonce` has to come from the request that
      // was sent. The second order moves on to `second + 1`.
      const orders = await Promise.all([sell()(exchange), sell()(exchange)]);
      return {
        nonces: orders.map(({ info }) => Number(info.nonce)),
        queries: fetchAccount.mock.calls.length,
      };
    },
    dialogue: placed,
    returns: { nonces: [second, second + 1], queries: 1 },
  },
  'a leg without a price cannot be signed': {
    call: sell({ takeProfit: { triggerPrice: 40000 } }),
    dialogue: catalogue,
    throws: new ArgumentsRequired('extended createOrder() requires a price in params["takeProfit"]'),
  },
  'an order or leg that waits, and then goes at the market, has a price beyond its trigger': {
    // A sale must be priced below its trigger and a purchase above it, or the order might not fill
    // once it is triggered. The first two sell at 50000 with a trigger of 50000, and equal is not
    // enough. The third is the leg of a sale, so it buys, and 50900 lies below its trigger of
    // 51000.
    call: async (exchange) => {
      // Turns a rejection into the class of its error, so that one failure does not end the case
      // and all three can be compared in one list.
      const place = (type: string, params: Dict) =>
        exchange.createOrder(symbol, type, 'sell', 0.001, 50000, params).catch((error) => error.constructor);
      // This is the exchange's own form of a trigger, with the price as text. It must pass the
      // same check as the unified `stopLossPrice`.
      const trigger = { triggerPrice: '50000', direction: 'DOWN', executionPriceType: 'MARKET' };
      return [
        await place('market', { stopLossPrice: 50000 }),
        await place('conditional', { trigger }),
        await place('limit', { stopLoss: { triggerPrice: 51000, price: 50900, type: 'market' } }),
      ];
    },
    dialogue: catalogue,
    returns: [InvalidOrder, InvalidOrder, InvalidOrder],
  },
  'a trigger is not dropped for a leg': {
    call: sell({ triggerPrice: 1, triggerDirection: 'down', takeProfit: { triggerPrice: 2, price: 2 } }),
    dialogue: catalogue,
    throws: new NotSupported(),
  },
  'an order that would be filled whole or not at all is not sent as another': {
    call: sell({ timeInForce: 'FOK' }),
    dialogue: catalogue,
    throws: new NotSupported(),
  },
  'an edit replaces what is left of the old order and keeps its terms': {
    // With no amount given, the rest is computed: 0.003 - 0.002 = 0.001. The expiry and
    // `reduceOnly` are taken from the old order, which is named for cancelling by its external id
    // `c0` and not by the `5` of the call.
    call: (exchange) =>
      exchange.editOrder('5', symbol, 'limit', 'sell', undefined, 50000, { clientOrderId: 'c1' }),
    settings: { options: { builderFee: false } },
    dialogue: {
      ...placed,
      'GET /api/v1/user/orders/5': {
        data: {
          externalId: 'c0',
          qty: '0.003',
          filledQty: '0.002',
          price: '1',
          expireTime: expiryEpochMillis,
          reduceOnly: true,
        },
      },
    },
    body: { ...sale, reduceOnly: true, cancelId: 'c0' },
  },
  'an edit does not buy a filled order again': {
    // 0.3 of 0.3 is filled, so nothing is left to place. The old order is read before anything
    // else, and no market list is scripted.
    call: (exchange) => exchange.editOrder('5', symbol, 'limit', 'sell', undefined, 50000),
    dialogue: { 'GET /api/v1/user/orders/5': { data: { externalId: 'c0', qty: '0.3', filledQty: '0.3' } } },
    throws: new InvalidOrder('extended editOrder() places no new order: 5 was filled already'),
  },
  'an edit does not make a waiting order one that is filled at once': {
    // The old order waits for 48000. Sent again without a trigger, it would be a plain limit sale
    // that can trade immediately, so the caller has to repeat the trigger.
    call: (exchange) => exchange.editOrder('5', symbol, 'limit', 'sell', 0.002),
    dialogue: {
      ...account,
      'GET /api/v1/user/orders/5': {
        data: { externalId: 'c0', price: '47900', trigger: { triggerPrice: '48000' } },
      },
    },
    throws: new NotSupported('extended editOrder() would lose the trigger of the order: give it again'),
  },
  'an edit that finds nothing to replace places no second order': {
    // Amount and price are complete here, so a new order could be built without the old one. The
    // empty answer must still stop it, or an edit would turn into an extra order.
    call: (exchange) => exchange.editOrder('5', symbol, 'limit', 'sell', 0.001, 50000),
    dialogue: { 'GET /api/v1/user/orders/5': { status: 'OK' } },
    throws: new OrderNotFound(),
  },
  'a refusal raises the class of its code': {
    call: sell(),
    dialogue: {
      ...account,
      'POST /api/v1/user/order': reply({ status: 400, body: { status: 'ERROR', error: { code: 1140 } } }),
    },
    throws: new InsufficientFunds('extended {"status":"ERROR","error":{"code":1140}}'),
  },
  'a history of funding rates reaches up to now, however far away its start is': {
    // The page holds 10000 entries, about 416 days of hourly rates. An end computed from the
    // start, as for a limited call, would stop some 83 days short of now and miss the newest
    // entry. The answer comes newest first and is returned oldest first.
    call: (exchange) =>
      exchange.fetchFundingRateHistory(symbol, now - 500 * day, undefined, { paginate: true }),
    dialogue: {
      ...catalogue,
      [`GET /api/v1/info/BTC-USD/funding?startTime=${now - 500 * day - 1}&endTime=${now}&limit=10000`]: {
        data: [
          { m: 'BTC-USD', T: now - 9, f: '0.1' },
          { m: 'BTC-USD', T: now - 400 * day, f: '0.2' },
        ],
      },
    },
    returns: [{ timestamp: now - 400 * day }, { timestamp: now - 9 }],
  },
  'a cancel by ids cannot be widened to all orders': {
    // The list of ids is empty, but `client_id` still names one order. `cancelAll` must be dropped
    // from the body, where it could reach beyond that order.
    call: (exchange) => exchange.cancelOrders([], undefined, { client_id: 'c1', cancelAll: true }),
    dialogue: { ...catalogue, 'POST /api/v1/user/order/massCancel': { status: 'OK' } },
    body: { externalOrderIds: ['c1'] },
  },
  'a cancel of all orders in one market leaves the others alone': {
    // Here the symbol sets the limits, so again `cancelAll` is not passed on.
    call: (exchange) => exchange.cancelAllOrders(symbol, { cancelAll: true }),
    dialogue: { ...catalogue, 'POST /api/v1/user/order/massCancel': { status: 'OK' } },
    body: { markets: ['BTC-USD'] },
  },
  'a short countdown does not switch the timer off': {
    // 400 ms are rounded up to 1 second. Rounding to the nearest would give 0, which ends the
    // countdown instead of starting it.
    call: (exchange) => exchange.cancelAllOrdersAfter(400),
    dialogue: { ...catalogue, 'POST /api/v1/user/deadmanswitch?countdownTime=1': { status: 'OK' } },
  },
  'a withdrawal signs its recipient': {
    // The signed amount is a whole number of the smallest units: 12.5 * 1000000 = 12500000, while
    // the outer `amount` stays decimal. The added 1209660 seconds are 14 days and one minute. The
    // answer is text for the same reason as in `placed`: its id must keep all digits.
    call: (exchange) => exchange.withdraw('USDC', 12.5, recipient, undefined, { networkCode: 'strk' }),
    dialogue: { ...account, 'POST /api/v1/user/withdrawal': '{"data":1820796462590083072}' },
    body: {
      accountId: '7',
      amount: '12.5',
      chainId: 'STRK',
      asset: 'USD',
      settlement: {
        recipient,
        positionId: '100007',
        collateralId: '0x1',
        amount: '12500000',
        expiration: { seconds: second + 1 + 1_209_660 },
        salt: second,
        signature: {
          r: '0x546b2da43c0906ab85a733af5e8b1140944b39d28f0f39b14c10bb5910f32c4',
          s: '0x4821f54750d01ea5ff35f8a7df64bbee58099b85edb44bff0447d007bff2c53',
        },
      },
    },
    returns: { id: '1820796462590083072', status: 'pending', address: recipient },
  },
  'no withdrawal goes to an Ethereum address': {
    // The address argument is a good one, but the param would replace it. The check has to look at
    // the recipient that would really be used, here just 42 characters long.
    call: (exchange) =>
      exchange.withdraw('USDC', 1, recipient, undefined, { recipient: recipient.slice(0, 42) }),
    dialogue: catalogue,
    throws: new BadRequest(),
  },
  'a transfer is signed for the other vault, and is not done without an id': {
    // The request does go out, so its body is checked although the call fails: an answer without
    // an id gives the caller nothing to identify the transfer by. The settlement is compared in
    // part, by the receiver's key and the signature.
    call: (exchange) => exchange.transfer('USDC', 5, '7', '8', { toVault: 100008, toL2Key: '0xab' }),
    dialogue: { ...account, 'POST /api/v1/user/transfer': { data: { validSignature: true } } },
    body: {
      fromAccount: '7',
      toAccount: '8',
      amount: '5',
      transferredAsset: 'USD',
      settlement: expect.objectContaining({
        receiverPublicKey: '0xab',
        signature: {
          r: '0x3f0b72e51b0a5c90fe8fc168b6eaa4388e3353fbe7cedad8394a883833692ac',
          s: '0x7a8210525a2becaff893825cdb42f54b7753ce93a98996821c063f33f3cd51',
        },
      }),
    },
    throws: new BadResponse(),
  },
  'a page of past orders that the caller turns to is as long as he says, up to the longest': {
    // A limit of 5 is passed on with the cursor. 20000 is more than a page can have, so the
    // parameter is left out altogether.
    call: async (exchange) => [
      ...(await exchange.fetchClosedOrders(undefined, undefined, 5, { cursor: 9 })),
      ...(await exchange.fetchClosedOrders(undefined, undefined, 20000, { cursor: 4 })),
    ],
    dialogue: {
      ...catalogue,
      'GET /api/v1/user/orders/history?limit=5&cursor=9': { data: [{ id: 8, status: 'FILLED' }] },
      'GET /api/v1/user/orders/history?cursor=4': { data: [{ id: 3, status: 'FILLED' }] },
    },
    returns: [{ id: '8' }, { id: '3' }],
  },
  'orders behind the wanted end do not count for the limit': {
    // Entry 9 is later than the wanted end of 8. No limit is sent, because the server would count
    // 9 as the one order; the adapter filters first, then cuts [8, 7] to one.
    call: (exchange) => exchange.fetchClosedOrders(undefined, undefined, 1, { until: 8 }),
    dialogue: {
      ...catalogue,
      'GET /api/v1/user/orders/history': {
        data: [9, 8, 7].map((id) => ({ id, status: 'FILLED', createdTime: id })),
      },
    },
    returns: [{ id: '8' }],
  },
  'pages go on past one that lacks the currency': {
    // The first page holds just asset 2, which is not USDC, so nothing of it remains. Paging must
    // follow the cursor 44 and not stop at the empty result. An amount of -5 left the account, so
    // it becomes 5 going from 7 to 8; the second page has no cursor and ends the search.
    call: (exchange) => exchange.fetchTransfers('USDC', undefined, undefined, { paginate: true }),
    dialogue: {
      ...catalogue,
      'GET /api/v1/user/assetOperations?limit=50&type=TRANSFER': {
        data: [{ id: 'a', asset: 2, amount: '1', time: 9 }],
        pagination: { cursor: 44 },
      },
      'GET /api/v1/user/assetOperations?limit=50&type=TRANSFER&cursor=44': {
        data: [{ id: 'b', asset: 1, amount: '-5', time: 8, accountId: 7, counterpartyAccountId: 8 }],
      },
    },
    returns: [{ id: 'b', currency: 'USDC', amount: 5, fromAccount: '7', toAccount: '8' }],
  },
});
