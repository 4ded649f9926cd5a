/*
 * Checks two exchange classes against scripted conversations, then checks in which order and how
 * far apart their requests leave. A case handed to testAdapter pairs a call with the requests it
 * makes and their answers, and states the body, headers, result or error expected. The groups that
 * pass undefined as markets script the catalogue requests as well, while the group that passes
 * markets starts with them known. An empty dialogue marks a refusal that has to come before
 * anything is sent. The timing tests leave that table aside: departures gives a fresh exchange a
 * recording fetch and a fake clock.
 */
import { createPrivateKey, sign } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  BadResponse,
  InsufficientFunds,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { modetrade } from '../../../marlix/exchanges/modetrade.ts';
import { woofipro } from '../../../marlix/exchanges/woofipro.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

// The secret is 32 times the byte 7, in Base58.
const credentials = {
  apiKey: 'key',
  secret: 'ed25519:US517G5965aydkZ46HS38QLi7UQiSojurfbQfKCELFx',
  accountId: '0xacc',
  privateKey: `0x${'0123456789abcdef'.repeat(4)}`,
};
/**
 * A fixed header of 16 bytes goes before the 32 raw bytes of the key, because node:crypto reads a
 * private key from a DER structure and not from the bare bytes. Those 32 bytes have to stay the
 * ones in the secret of the credentials, or no expected signature would match.
 */
const pkcs8 = Buffer.from(`302e020100300506032b657004220420${'07'.repeat(32)}`, 'hex');
const orderlyKey = createPrivateKey({ key: pkcs8, format: 'der', type: 'pkcs8' });
/**
 * Builds the headers expected for a private request. The signed text is the timestamp directly
 * followed by method, path with query, and body, with no separator, so a case passes for example
 * 'GET/v1/client/holding'. An Ed25519 key brings its own hash, hence the null in place of an
 * algorithm. The 'ed25519:' prefix belongs to the header of the key, while the apiKey in the
 * credentials is bare.
 */
const signed = (text: string) => ({
  'orderly-account-id': '0xacc',
  'orderly-key': 'ed25519:key',
  'orderly-timestamp': String(now),
  'orderly-signature': sign(null, Buffer.from(now + text), orderlyKey).toString('base64url'),
});

/**
 * The envelope of a successful answer. Its timestamp matters to some results: an order whose data
 * holds no time is expected to take this one.
 */
const ok = (data: unknown) => ({ success: true, data, timestamp: now });
const rows = (...list: unknown[]) => ok({ rows: list });

const symbol = 'BTC/USDC:USDC';
const id = 'PERP_BTC_USDC';
/**
 * The markets for the cases that do not load any. The price step of 0.1 explains the rounded
 * triggers further down: 90.04 is sent as '90' and 110.04 as '110'.
 */
const markets = [{ id, symbol, precision: { amount: 0.001, price: 0.1 } }];
const wallet = '0xFCAd0B19bB29D4674531d6f115237E16AfCE377c';

/**
 * The answers from which markets and currencies are built. They come back in the first case as a
 * minimal cost of 10 and, from 6 decimals, a currency precision of 1e-6.
 */
const catalogue = {
  'GET /v1/public/info': rows({ symbol: id, base_tick: 0.001, quote_tick: 0.1, min_notional: 10 }),
  'GET /v1/public/token': rows({
    token: 'USDC',
    chain_details: [{ chain_id: '42161', withdraw_fee: 1, decimals: 6 }],
  }),
};
/**
 * Adds the names of the chains. With them chain 42161 is keyed as 'Arbitrum'; the modetrade case
 * goes without this request and expects the network under its bare chain id.
 */
const namedCatalogue = {
  ...catalogue,
  'GET /v1/public/chain_info': rows({ chain_id: '42161', name: 'Arbitrum' }),
};
/**
 * A withdrawal takes two steps: the nonce is asked for per chain first, since the 3 it brings is
 * part of the message that the wallet signs.
 */
const withdrawal = {
  'GET /v1/withdraw_nonce?chainId=42161': ok({ withdraw_nonce: 3 }),
  'POST /v1/withdraw_request': ok({ withdraw_id: 123 }),
};
/**
 * The body of a withdrawal, of which only the broker, the contract and the signature differ
 * between the two exchanges. The amount is an integer in units of the token's six decimals: 25.5 ×
 * 1,000,000 gives '25500000'. The signature belongs to exactly these message values, so a change
 * to any of them, or to now, calls for new signatures in the cases.
 */
const withdrawalBody = (brokerId: string, verifyingContract: string, signature: string) => ({
  signature,
  userAddress: wallet,
  verifyingContract,
  message: {
    brokerId,
    chainId: 42161,
    receiver: wallet,
    token: 'USDC',
    amount: '25500000',
    withdrawNonce: 3,
    timestamp: now,
  },
});

// The signatures of withdrawals are those of ethers.
testAdapter(woofipro, credentials, undefined, {
  'a balance loads markets and currencies, whose networks go by the names of their chains': {
    // The balance has to be awaited before the other two elements are read, because it is the call
    // that fills markets and currencies. The free amount is not in the answer; it is derived as
    // 100 held less 40 frozen, which is 60.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets, exchange.currencies],
    dialogue: {
      ...namedCatalogue,
      'GET /v1/client/holding': ok({ holding: [{ token: 'USDC', holding: 100, frozen: 40 }] }),
    },
    headers: signed('GET/v1/client/holding'),
    returns: [
      { USDC: { total: 100, used: 40, free: 60 } },
      {
        [symbol]: {
          id,
          swap: true,
          linear: true,
          precision: { amount: 0.001 },
          limits: { cost: { min: 10 } },
        },
      },
      { USDC: { fee: 1, precision: 1e-6, networks: { Arbitrum: { id: '42161' } } } },
    ],
  },
  'the market of a builder has his name in its symbol, also once its coin is known': {
    // The second load is forced by its argument and runs with the currencies that the first one
    // left behind, and only its result is compared. Both rows trade BTC against USDC, so without
    // the suffix in the base the two markets would claim the same symbol and one would replace the
    // other.
    call: async (exchange) => {
      await exchange.loadMarkets();
      return exchange.loadMarkets(true);
    },
    dialogue: {
      ...namedCatalogue,
      'GET /v1/public/info': rows({ symbol: id }, { symbol: `${id}_woofi_pro` }),
    },
    returns: {
      [symbol]: { id, base: 'BTC' },
      'BTC-WOOFI_PRO/USDC:USDC': { id: `${id}_woofi_pro`, base: 'BTC-WOOFI_PRO', swap: true },
    },
  },
  'a withdrawal is signed by the wallet, in millionths': {
    // The code is passed in lower case, yet the message has to name the token as 'USDC'. The
    // numeric withdraw_id 123 comes back as the string '123'.
    call: (exchange) =>
      exchange.withdraw('usdc', 25.5, wallet, undefined, { chainId: 42161, network: 'Arbitrum' }),
    dialogue: { ...namedCatalogue, ...withdrawal },
    body: withdrawalBody(
      'woofi_pro',
      '0x6F7a338F2aA472838dEFD3283eB360d4Dff5D203',
      '0x7bc66443c02bed7ea149674408130f88ae41481f4ec967007328e5dfe6d88d6a7180a3555938bc94d2b5a85b63382beb6b2e62b4ba8a4a8412e3fbbf44fe22241c',
    ),
    returns: { id: '123', currency: 'USDC' },
  },
  'a seventh decimal is not cut to fit the signature': {
    // In millionths this amount is 25000000.5, which no integer can hold; rounding it would sign a
    // different sum than the caller asked for. The dialogue has no nonce request, since the
    // refusal precedes it.
    call: (exchange) => exchange.withdraw('USDC', 25.0000005, wallet, undefined, { chainId: 42161 }),
    dialogue: namedCatalogue,
    throws: new BadRequest('woofipro withdraw() can only sign six decimals of the amount 25.0000005'),
  },
  'a network that is not the chain is refused': {
    // The chain id decides where the money goes, and chain_info names 42161 'Arbitrum'. A caller
    // who says 'OP' contradicts himself, so neither of the two is given preference and nothing is
    // signed.
    call: (exchange) => exchange.withdraw('USDC', 25, wallet, undefined, { chainId: 42161, network: 'OP' }),
    dialogue: namedCatalogue,
    throws: new NotSupported(),
  },
  'without the key of the wallet no nonce is asked for': {
    call: (exchange) => exchange.withdraw('USDC', 25, wallet, undefined, { chainId: 42161 }),
    settings: { privateKey: '' },
    dialogue: namedCatalogue,
    throws: new AuthenticationError('woofipro requires "privateKey" credential'),
  },
});

testAdapter(modetrade, credentials, undefined, {
  'networks go by chain id; a withdrawal names this broker, and the contract of the sandbox': {
    settings: { sandbox: true },
    // The chain id is a string here and a number in the case above, and both have to end up as the
    // number 42161 in the signed message. The currencies are read after the withdrawal because
    // that call loads them.
    call: async (exchange) => [
      await exchange.withdraw('USDC', 25.5, wallet, undefined, { chainId: '42161' }),
      exchange.currencies,
    ],
    dialogue: { ...catalogue, ...withdrawal },
    body: withdrawalBody(
      'mode',
      '0x1826B75e2ef249173FC735149AE4B8e9ea10abff',
      '0xef5004ac88a9712cc40bab82f9e474d97ec902d55eb4b1604d5c55d382953edd40b108364ef6b7d8b4e52050e7d0d941e87dda881830e29420c0f7b9cb7f0f211b',
    ),
    returns: [{ id: '123' }, { USDC: { name: 'USDC', networks: { 42161: { network: '42161', fee: 1 } } } }],
  },
  'each order of a batch carries the tag of this broker or its own, and a refused one stays in the result, but not as such if it may have been placed':
    {
      // Answers belong to orders by their position in the list. The first brings an id, code -1101
      // is a definite refusal and gives 'rejected', and code -1011 leaves open whether the order
      // exists, so its status stays undefined: a caller who took it for rejected might place it
      // twice. In the expected body the default tag stands before the spread, so that the third
      // order's own tag wins. Note that 'ioc' changes the order_type itself, from LIMIT to IOC.
      call: (exchange) =>
        exchange.createOrders([
          { symbol, type: 'limit', side: 'buy', amount: 1, price: 100, params: { timeInForce: 'ioc' } },
          { symbol, type: 'market', side: 'sell', amount: 2 },
          { symbol, type: 'market', side: 'sell', amount: 3, params: { order_tag: 'enum:broker:GRID' } },
        ]),
      dialogue: {
        ...catalogue,
        'POST /v1/batch-order': rows(
          { order_id: 1 },
          { success: false, code: -1101 },
          { success: false, code: -1011 },
        ),
      },
      body: {
        orders: [
          { side: 'BUY', order_type: 'IOC', order_price: '100', order_quantity: '1' },
          { side: 'SELL', order_type: 'MARKET', order_quantity: '2' },
          { side: 'SELL', order_type: 'MARKET', order_quantity: '3', order_tag: 'enum:broker:GRID' },
        ].map((order) => ({ order_tag: 'MARLIXMODE', ...order, symbol: id })),
      },
      returns: [{ id: '1' }, { status: 'rejected' }, { status: undefined }],
    },
});

/**
 * Kept as text rather than as an object because the signature covers the exact characters. The
 * keys stand in alphabetical order, and the same string serves as expected body and as the end of
 * the signed text.
 */
const plainOrder = `{"order_price":"100","order_quantity":"1","order_tag":"MARLIX","order_type":"POST_ONLY","side":"BUY","symbol":"${id}"}`;
/**
 * An exit as a child order. It sells to close what a buy has opened, and it carries no quantity,
 * because CLOSE_POSITION refers to the position as a whole.
 */
const exit = (algo_type: string, trigger_price: string) => ({
  symbol: id,
  side: 'SELL',
  algo_type,
  trigger_price,
  type: 'CLOSE_POSITION',
  reduce_only: true,
});
/**
 * What both trailing orders have in common; the case adds the distance, as callbackValue or
 * callbackRate.
 */
const trailingOrder = {
  symbol: id,
  side: 'SELL',
  type: 'MARKET',
  quantity: '1',
  reduce_only: true,
  algo_type: 'TRAILING_STOP',
  order_tag: 'MARLIX',
};
/**
 * An algo order whose exits carry prices but no kind, in the camel case spelling of the fields.
 * Its id is the number of prices given.
 */
const withExits = (...prices: number[]) => ({
  algoOrderId: prices.length,
  childOrders: [{ childOrders: prices.map((triggerPrice) => ({ triggerPrice })) }],
});

testAdapter(woofipro, credentials, markets, {
  'an order is tagged, sorted and signed': {
    // The one field POST_ONLY of the answer is split into two on the way back, type 'limit' and
    // timeInForce 'PO'.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { postOnly: true }),
    dialogue: { 'POST /v1/order': ok({ order_id: 7, order_type: 'POST_ONLY' }) },
    body: plainOrder,
    headers: signed(`POST/v1/order${plainOrder}`),
    returns: { id: '7', timestamp: now, type: 'limit', timeInForce: 'PO' },
  },
  'one that waits keeps the tag that its caller gives': {
    // A trigger price moves the order from the plain path to the algo path, where fields have
    // other names: type and quantity instead of order_type and order_quantity. The given tag takes
    // the place of the default 'MARLIX'.
    call: (exchange) =>
      exchange.createOrder(symbol, 'market', 'buy', 1, undefined, { triggerPrice: 110, order_tag: 'GRID' }),
    dialogue: { 'POST /v1/algo/order': rows({ algo_order_id: 8 }) },
    body: {
      symbol: id,
      side: 'BUY',
      type: 'MARKET',
      quantity: '1',
      trigger_price: '110',
      algo_type: 'STOP',
      order_tag: 'GRID',
    },
  },
  'a trailing order waits as well, at a distance that is a share of 1 or an amount': {
    // An amount is sent unchanged as callbackValue, so 5 becomes '5', while a percentage is
    // divided by 100, so 1 becomes '0.01'. Sending the percentage as it is would trail by the
    // whole price. The two orders go one after the other; the first is checked inside its own
    // reply, because the body of the case describes the second.
    call: async (exchange) => {
      const distances = [{ trailingAmount: 5 }, { trailingPercent: 1, trailingTriggerPrice: 110.04 }];
      for (const params of distances) {
        await exchange.createOrder(symbol, 'market', 'sell', 1, undefined, { ...params, reduceOnly: true });
      }
    },
    dialogue: {
      'POST /v1/algo/order': inTurn(
        reply({
          body: ok({ order_id: 8 }),
          expects: { body: { ...trailingOrder, callbackValue: '5' } },
        }),
        ok({ order_id: 9 }),
      ),
    },
    body: { ...trailingOrder, callbackRate: '0.01', activatedPrice: '110' },
  },
  'one with a limit or a second trigger is refused': {
    // Five calls, one with a limit price and four with a second trigger, are started together.
    // Each rejection is turned into its error class, so that a single failure does not end
    // Promise.all and the five outcomes can be compared.
    call: (exchange) => {
      const trailing = { trailingPercent: 1 };
      const calls = [
        exchange.createOrder(symbol, 'limit', 'sell', 1, 90, trailing),
        ...[{ triggerPrice: 90 }, { stopLoss: 90 }, { trigger_price: 90 }, { trailingAmount: 5 }].map(
          (other) => exchange.createOrder(symbol, 'market', 'sell', 1, undefined, { ...trailing, ...other }),
        ),
      ];
      return Promise.all(calls.map((call) => call.catch((error) => error.constructor)));
    },
    dialogue: {},
    returns: Array(5).fill(NotSupported),
  },
  "what waits in the network's own words is not filled at once, alone or in a batch": {
    // Six raw fields, any of which makes an order wait. Sent alone, the order has to reach the
    // algo path; on the plain path it would be filled at the market at once. A batch has no such
    // path, so there it is refused, with one entry in refusals for each of the six.
    call: async (exchange) => {
      const order = { symbol, type: 'market', side: 'sell', amount: 1 } as const;
      const refusals = [];
      for (const params of [
        { algo_type: 'TRAILING_STOP' },
        { algoType: 'TRAILING_STOP' },
        { trigger_price: 90 },
        { child_orders: [exit('STOP_LOSS', '90')] },
        { callbackRate: '0.01' },
        { callbackValue: '5' },
      ]) {
        await exchange.createOrder(symbol, 'market', 'sell', 1, undefined, params);
        refusals.push(
          await exchange.createOrders([{ ...order, params }]).catch((error) => error.constructor),
        );
      }
      return refusals;
    },
    dialogue: { 'POST /v1/algo/order': ok({ order_id: 8 }) },
    returns: Array(6).fill(NotSupported),
  },
  'exits are the children of the position, and the sandbox takes no tag': {
    // An exit may be a bare number or an object with a triggerPrice. The tree has three levels:
    // the entry, a group that does not reduce, and below it the two exits that do. The stop comes
    // first although the caller names the profit first, and reading relies on the same order when
    // the kinds are absent.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 1, 100, {
        takeProfit: 110,
        stopLoss: { triggerPrice: 90.04 },
        marginMode: 'isolated',
      }),
    settings: { sandbox: true },
    dialogue: { 'POST https://testnet-api.orderly.org/v1/algo/order': rows({ algo_order_id: 8 }) },
    body: {
      symbol: id,
      side: 'BUY',
      type: 'LIMIT',
      price: '100',
      quantity: '1',
      margin_mode: 'ISOLATED',
      algo_type: 'BRACKET',
      child_orders: [
        {
          symbol: id,
          reduce_only: false,
          algo_type: 'POSITIONAL_TP_SL',
          child_orders: [exit('STOP_LOSS', '90'), exit('TAKE_PROFIT', '110')],
        },
      ],
    },
    returns: { id: '8' },
  },
  'a limit order that waits is not sent without its price': {
    // The trigger of 90 is no substitute for the limit price: an order sent without a price would
    // not carry the limit that was asked for.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new ArgumentsRequired('woofipro createOrder() requires a price argument'),
  },
  'the limit price of an exit cannot be sent': {
    // A stop at 90 with a limit of 89 is refused as a whole. Dropping the limit silently would
    // turn the exit into one that accepts any price.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { stopLoss: { triggerPrice: 90, price: 89 } }),
    dialogue: {},
    throws: new NotSupported('woofipro createOrder() does not support a price in stopLoss'),
  },
  'the limit price of an exit is not taken for its trigger': {
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { stopLoss: { price: 90 } }),
    dialogue: {},
    throws: new ArgumentsRequired('woofipro createOrder() requires a triggerPrice in stopLoss'),
  },
  'a batch takes no order that only reduces: there it could open a position': {
    // One order that reduces is enough to refuse the batch, including the plain order before it,
    // so that no part of the batch is placed.
    call: (exchange) =>
      exchange.createOrders([
        { symbol, type: 'limit', side: 'buy', amount: 1, price: 100 },
        { symbol, type: 'market', side: 'sell', amount: 2, params: { reduceOnly: true } },
      ]),
    dialogue: {},
    throws: new NotSupported(),
  },
  'exits are known by their kind, or else by their place, where a lone one is not guessed': {
    // The first order lists its profit before its stop, and the algo_type decides, not the place.
    // Its remaining amount is 5 − 2 = 3, and a partial fill still counts as open. Without kinds a
    // pair is read as stop, then profit, so 90 and 110 are assigned; a single 90 could be either,
    // so both prices stay undefined.
    call: (exchange) => exchange.fetchOpenOrders(undefined, undefined, undefined, { trigger: true }),
    dialogue: {
      'GET /v1/algo/orders?size=500&status=INCOMPLETE': rows(
        {
          algo_order_id: 5,
          algo_status: 'PARTIAL_FILLED',
          quantity: 5,
          total_executed_quantity: 2,
          trigger_price: 100,
          child_orders: [
            {
              algo_type: 'POSITIONAL_TP_SL',
              child_orders: [exit('TAKE_PROFIT', '110'), exit('STOP_LOSS', '90')],
            },
          ],
        },
        withExits(90),
        withExits(90, 110),
      ),
    },
    returns: [
      { status: 'open', remaining: 3, triggerPrice: 100, stopLossPrice: 90, takeProfitPrice: 110 },
      { stopLossPrice: undefined, takeProfitPrice: undefined },
      { stopLossPrice: 90, takeProfitPrice: 110 },
    ],
  },
  'the sum that was ordered is neither what remains of an order nor what it has cost': {
    // The trap is amount: 300. Remaining is quantity less executed, 3 − 1 = 2, and cost is
    // executed times average price, 1 × 90 = 90.
    call: (exchange) => exchange.fetchOrder('7'),
    dialogue: {
      'GET /v1/order/7': ok({
        order_id: 7,
        quantity: 3,
        executed: 1,
        average_executed_price: 90,
        amount: 300,
        status: 'NEW',
      }),
    },
    returns: { remaining: 2, cost: 90, status: 'open' },
  },
  'an edit of a trigger goes to the algo order, whose id stays known': {
    // The stop price is what selects the algo path. The answer holds only a status, so id and
    // symbol of the result have to come from the arguments.
    call: (exchange) => exchange.editOrder('8', symbol, 'limit', 'buy', 2, undefined, { stopLossPrice: 90 }),
    dialogue: { 'PUT /v1/algo/order': ok({ status: 'EDIT_SENT' }) },
    body: { order_id: '8', trigger_price: '90', quantity: '2', order_tag: 'MARLIX' },
    returns: { id: '8', symbol },
  },
  'a cancelled trigger order is canceled; its query is signed unencoded': {
    // The client id selects another path and another parameter name than the order id does. The
    // space travels as %20 but is signed as a space, so the signature has to be made from the
    // query before it is encoded.
    call: (exchange) => exchange.cancelOrder('', symbol, { trigger: true, clientOrderId: 'a b' }),
    dialogue: { [`DELETE /v1/algo/client/order?client_order_id=a%20b&symbol=${id}`]: ok({}) },
    headers: signed(`DELETE/v1/algo/client/order?client_order_id=a b&symbol=${id}`),
    body: '',
    returns: { clientOrderId: 'a b', symbol, status: 'canceled' },
  },
  'the ids of several orders are sent as they are signed, with plain commas': {
    // Encoding the commas as %2C would make the sent query differ from the signed one.
    call: (exchange) => exchange.cancelOrders(['7', '8']),
    dialogue: { 'DELETE /v1/batch-order?order_ids=7,8': ok({ status: 'CANCEL_ALL_SENT' }) },
    headers: signed('DELETE/v1/batch-order?order_ids=7,8'),
    returns: [{}],
  },
  'a list of cancels knows no orders that wait': {
    call: (exchange) => exchange.cancelOrders(['7', '8'], symbol, { trigger: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the oldest orders since a time come first, and an order that is gone is not found': {
    // The limit of 1 is not sent: a page of 500 is requested in ascending order and then cut,
    // which leaves order 7, the older of the two. Cutting a descending page would leave order 8.
    // Code -1006 on the cancel is expected as OrderNotFound, and not as a general error.
    call: async (exchange) => [
      await exchange.fetchClosedOrders(symbol, 1000, 1),
      await exchange.cancelOrder('7', symbol).catch((error) => error.constructor),
    ],
    dialogue: {
      [`GET /v1/orders?size=500&sort_by=CREATED_TIME_ASC&start_t=1000&status=COMPLETED&symbol=${id}`]: rows(
        { order_id: 7, created_time: 1000 },
        { order_id: 8, created_time: 2000 },
      ),
      'DELETE /v1/order?*': { success: false, code: -1006, message: 'The data is not found on the server.' },
    },
    returns: [[{ id: '7' }], OrderNotFound],
  },
  'an empty answer is no cancel': {
    call: (exchange) => exchange.cancelOrder('7', symbol),
    dialogue: { 'DELETE /v1/order?*': '' },
    throws: new BadResponse(),
  },
  'a filter of the history does not overwrite the records': {
    // The caller's type is a filter and goes only into the query. Merged into the result, it would
    // replace 'withdrawal' with 'BALANCE'. The currency of the fee is that of the token, since the
    // record names no other.
    call: (exchange) => exchange.fetchWithdrawals(undefined, undefined, undefined, { type: 'BALANCE' }),
    dialogue: {
      'GET /v1/asset/history?side=WITHDRAW&type=BALANCE': rows({
        token: 'USDC',
        side: 'WITHDRAW',
        trans_status: 'PENDING_REBALANCE',
        fee: 1,
      }),
    },
    returns: [{ type: 'withdrawal', status: 'pending', fee: { cost: 1, currency: 'USDC' } }],
  },
  'a leverage is set for its market alone': {
    call: (exchange) => exchange.setLeverage(100, symbol),
    dialogue: { 'POST /v1/client/leverages': ok({}) },
    body: { symbol: id, leverage: 100 },
  },
  'or for one of its two margins, and is read for it': {
    // The margin mode is sent in capitals, in the query when reading and in the body when setting.
    // The case above leaves it out, and then no margin_mode is sent. The expected body is that of
    // the second call.
    call: async (exchange) => [
      await exchange.fetchLeverage(symbol, { marginMode: 'isolated' }),
      await exchange.setLeverage(5, symbol, { marginMode: 'isolated' }),
    ],
    dialogue: {
      [`GET /v1/client/leverage?margin_mode=ISOLATED&symbol=${id}`]: ok({ leverage: 3 }),
      'POST /v1/client/leverages': ok({}),
    },
    body: { symbol: id, leverage: 5, margin_mode: 'ISOLATED' },
    returns: [{ longLeverage: 3 }, {}],
  },
  'a short position has a size and a worth above zero, and gains when the price falls': {
    // The sign of the quantity is used twice and then dropped. It makes the side short, and it
    // turns the fall in price into a gain: (10 − 12) × −3 = 6. Contracts and notional are
    // absolute, 3 and 3 × 10 = 30.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /v1/positions': rows({
        symbol: id,
        position_qty: -3,
        average_open_price: 12,
        mark_price: 10,
        margin_mode: 'ISOLATED',
      }),
    },
    returns: [
      { symbol, side: 'short', contracts: 3, notional: 30, unrealizedPnl: 6, marginMode: 'isolated' },
    ],
  },
  'the type of a payment tells its direction, whatever the sign': {
    // Each type comes with both signs, to show that only the absolute value of the fee is used:
    // received payments give 2 and 3, paid ones −4 and −5.
    call: async (exchange) => (await exchange.fetchFundingHistory()).map(({ amount }) => amount),
    dialogue: {
      'GET /v1/funding_fee/history': rows(
        ...[-2, 3].map((fee) => ({ symbol: id, payment_type: 'Receive', funding_fee: fee })),
        ...[-4, 5].map((fee) => ({ symbol: id, payment_type: 'Pay', funding_fee: fee })),
      ),
    },
    returns: [2, 3, -4, -5],
  },
  'an error raises the class of its code': {
    // Code -1101 is an exception here because the answer as a whole failed; inside a batch the
    // same code only marks its own row as rejected. The message keeps the raw answer behind the
    // name of the exchange.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v1/client/holding': { success: false, code: -1101 } },
    throws: new InsufficientFunds('woofipro {"success":false,"code":-1101}'),
  },
});

/** When each request leaves, in steps of 50 ms. */
async function departures(send: (exchange: woofipro) => void) {
  // The fake clock has to be in place before the exchange is built, so that its waiting and the
  // recorded times share one clock. The fetch records method, path and elapsed time and answers
  // nothing.
  vi.useFakeTimers();
  const start = Date.now();
  const left: string[] = [];
  const fetch = async (url: string, method: string) =>
    void left.push(
      `${method} ${new URL(url).pathname.slice(4)} ${Math.floor((Date.now() - start) / 50) * 50}`,
    );
  // A new exchange for each run starts with nothing queued, so times count from zero. The calls in
  // send are not awaited: they all join the queue in the same instant, and running the timers then
  // lets them leave. slice(4) cuts '/v1/' off the path, and 137 ms, for example, is recorded as
  // 100.
  send(new woofipro({ ...credentials, fetch }));
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  return left;
}

test('a stop that waits keeps no other order waiting, and a cancel that may be for it comes after it', async () => {
  // The cancel by order_id cannot concern the second stop, which has no id until it is placed, so
  // it may overtake it. The cancel of everything and the one by client id might concern it, and if
  // they overtook it the stop would survive them.
  const left = await departures((exchange) => {
    void exchange.v1PrivatePostAlgoOrder();
    void exchange.v1PrivatePostAlgoOrder();
    void exchange.v1PrivateDeleteAlgoOrders();
    void exchange.v1PrivateDeleteAlgoClientOrder({ client_order_id: 'stop' });
    void exchange.v1PrivateDeleteAlgoOrder({ order_id: '1' });
    void exchange.v1PrivatePostOrder();
  });
  // The second stop leaves 1100 ms after the first, and the two cancels that depend on it follow
  // it. The plain order was queued last and still leaves at 300.
  expect(left).toEqual([
    'POST algo/order 0',
    'DELETE algo/order 100',
    'POST order 300',
    'POST algo/order 1100',
    'DELETE algo/orders 1200',
    'DELETE algo/client/order 1400',
  ]);
});

test('many stops that wait hold up no order, and leave the distances as they are', async () => {
  const left = await departures((exchange) => {
    // At 1100 ms apart, the last of the 40 stops leaves after some 43 seconds. Anything queued in
    // strict order behind them would wait that long.
    for (let sent = 0; sent < 40; sent++) void exchange.v1PrivatePostAlgoOrder();
    void exchange.v1PrivatePostOrder();
    void exchange.v1PrivateDeleteOrder({ order_id: '1' });
    void exchange.v1PrivatePostOrder();
  });
  // Only the first four departures are compared, as the other 39 stops follow much later. The gaps
  // of 100 ms show that the waiting stops take no time from the orders.
  expect(left.slice(0, 4)).toEqual([
    'POST algo/order 0',
    'POST order 100',
    'DELETE order 200',
    'POST order 300',
  ]);
});

test('a cancel that has no stop to wait for keeps its place and its distance among the orders', async () => {
  const left = await departures((exchange) => {
    for (let sent = 0; sent < 2; sent++) {
      void exchange.v1PrivateDeleteOrders();
      void exchange.v1PrivateDeleteAlgoOrders();
      void exchange.v1PrivatePostOrder();
    }
  });
  // With no stop in the queue the calls leave in the order in which they were made. In both rounds
  // 200 ms pass after the cancel of algo orders and 100 ms after the other requests, which shows
  // that it is still counted against the same pace.
  expect(left).toEqual([
    'DELETE orders 0',
    'DELETE algo/orders 100',
    'POST order 300',
    'DELETE orders 400',
    'DELETE algo/orders 500',
    'POST order 700',
  ]);
});

test('behind other orders, a cancel comes right after the stop, and lists hold up no order', async () => {
  const left = await departures((exchange) => {
    const orders = () => {
      for (let sent = 0; sent < 4; sent++) void exchange.v1PrivatePostOrder();
    };
    // Four orders take 0 to 300, so the first stop leaves at 400 and its cancel at 500. The second
    // stop has to wait until 1500, and the list that was asked for after it comes at 1600.
    orders();
    void exchange.v1PrivatePostAlgoOrder();
    void exchange.v1PrivateDeleteAlgoOrders();
    void exchange.v1PrivatePostAlgoOrder();
    void exchange.v1PrivateGetAlgoOrders();
    orders();
  });
  expect(left.filter((line) => !line.startsWith('POST order'))).toEqual([
    'POST algo/order 400',
    'DELETE algo/orders 500',
    'POST algo/order 1500',
    'GET algo/orders 1600',
  ]);
  // The second four orders do not wait for that stop: they start 200 ms after the cancel at 500
  // and leave at 700, 800, 900 and 1000. Held behind the list, they would only start after 1600.
  expect(left.filter((line) => line.startsWith('POST order')).at(-1)).toBe('POST order 1000');
});
