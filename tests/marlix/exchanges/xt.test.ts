/*
 * Checks one exchange class whose spot and contract interfaces differ in host, envelope, signature
 * and place of errors. A case given to testAdapter states a call, the requests and answers it
 * leads to, and the expected result, body or headers. The first group loads the markets from three
 * hosts; the second starts with a fixed list in which ids overlap on purpose. Much of the second
 * group guards against requests that reach the wrong interface, account or side of a position.
 * Where a dialogue is empty, the call has to fail before anything is sent.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadResponse,
  BadSymbol,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { xt } from '../../../marlix/exchanges/xt/index.ts';
import { inTurn, now, outcomeOf, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The signature is a hex HMAC over a text that spot and contracts compose differently.
 */
const signature = (text: string) => ({
  'validate-signature': createHmac('sha256', 'secret').update(text).digest('hex'),
});
/**
 * Spot signs the validation headers in this fixed order, then '#', then the request, whose own
 * parts are joined by '#' as well: method, path, and the query or body if there is one.
 */
const spotSigned = (request: string) =>
  signature(
    `validate-algorithms=HmacSHA256&validate-appkey=key&validate-recvwindow=5000&validate-timestamp=${now}#${request}`,
  );
/**
 * Contracts sign only the key and the time before the '#', and the request part starts at the
 * path, without the method. A text made by the spot rule would give a different signature.
 */
const contractSigned = (request: string) =>
  signature(`validate-appkey=key&validate-timestamp=${now}#${request}`);

/**
 * The two envelopes of success: spot reports in mc, contracts in msgInfo.
 */
const ofSpot = (result: unknown) => ({ mc: 'SUCCESS', result });
const ofContracts = (result: unknown) => ({ msgInfo: 'success', result });

/** One for each millisecond until now, the newest first. */
const publicTrades = (newest: number, count: number) =>
  Array.from({ length: count }, (_, place) => ({
    i: newest - place,
    t: now - 2000 + newest - place,
    p: '1',
  }));

/** A page of past orders, and an order that was made so many milliseconds ago. */
const pastOrders = (start: number, end: number) =>
  `GET /future/trade/v1/order/list-history?endTime=${end}&limit=3&startTime=${start}&symbol=btc_usdt`;
/**
 * Takes an age so that cases can place orders relative to now; a greater age means an older order.
 */
const swapOrder = (orderId: number, age: number) => ({ orderId, createdTime: now - age });
const [spot, swap, future] = ['BTC/USDT', 'BTC/USDT:USDT', 'BTC/USD:BTC-250328'];
/**
 * The list is uneven on purpose. btc_usdt is both a spot pair and a swap, eth_usdt is listed only
 * as spot, and sol_usdt only as a swap. A lookup by id without regard to the kind of market would
 * therefore find the wrong one. A contract is 0.1 of the coin where contractSize is given.
 */
const markets = [
  { id: 'btc_usdt', symbol: spot },
  { id: 'btc_usdt', symbol: swap, contractSize: 0.1 },
  { id: 'btc_usd_250328', symbol: future },
  { id: 'eth_usdt', symbol: 'ETH/USDT' },
  { id: 'sol_usdt', symbol: 'SOL/USDT:USDT', contractSize: 0.1 },
];

/**
 * What both contract listings share, the delivery date included: the perpetual has one too, so
 * only its productType can keep the date out of its symbol. Months count from zero in Date.UTC, so
 * 2 is March.
 */
const contract = {
  baseCoin: 'btc',
  deliveryDate: Date.UTC(2025, 2, 28),
  contractSize: '0.1',
  isOpenApi: true,
};

testAdapter(xt, credentials, undefined, {
  'a balance loads the markets of three hosts; the date of a swap stays out of its symbol': {
    // The balance is awaited first, as it fills the markets and currencies read after it. The spot
    // market is inactive although trading is enabled, because openapiEnabled is false. Four digits
    // of quantity give a step of 0.0001, while the price step of the swap is the stated 0.5 and
    // not the 0.1 that pricePrecision would give. The chain 'Tron' becomes the network TRC20 and
    // keeps its own name as id.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets, exchange.currencies],
    dialogue: {
      'GET /v4/public/wallet/support/currency': ofSpot([
        { currency: 'USDT', supportChains: [{ chain: 'Tron', withdrawFeeAmount: 1, withdrawEnabled: true }] },
      ]),
      'GET /v4/public/currencies': ofSpot([{ currency: 'usdt', type: 'FT', maxPrecision: 6 }]),
      'GET /v4/public/symbol': ofSpot({
        symbols: [
          {
            symbol: 'btc_usdt',
            baseCurrency: 'btc',
            quoteCurrency: 'usdt',
            state: 'ONLINE',
            tradingEnabled: true,
            openapiEnabled: false,
            quantityPrecision: 4,
            takerFeeRate: 0.001,
            filters: [{ filter: 'QUOTE_QTY', min: '5' }],
          },
        ],
      }),
      'GET https://fapi.xt.com/future/market/v1/public/symbol/list': ofContracts([
        {
          ...contract,
          symbol: 'btc_usdt',
          quoteCoin: 'usdt',
          pricePrecision: 1,
          minStepPrice: '0.5',
          underlyingType: 'U_BASED',
          productType: 'perpetual',
        },
      ]),
      'GET https://dapi.xt.com/future/market/v1/public/symbol/list': ofContracts([
        { ...contract, symbol: 'btc_usd_250328', quoteCoin: 'usd', underlyingType: 'COIN_BASED' },
      ]),
      'GET /v4/balances': ofSpot({ assets: [{ currency: 'usdt', availableAmount: '4', frozenAmount: '1' }] }),
    },
    headers: spotSigned('GET#/v4/balances'),
    returns: [
      { USDT: { free: 4, used: 1, total: 5 } },
      {
        [spot]: { active: false, taker: 0.001, precision: { amount: 0.0001 }, limits: { cost: { min: 5 } } },
        [swap]: { swap: true, linear: true, active: true, contractSize: 0.1, precision: { price: 0.5 } },
        [future]: { future: true, inverse: true, settleId: 'btc' },
      },
      { USDT: { type: 'crypto', fee: 1, networks: { TRC20: { id: 'Tron', withdraw: true } } } },
    ],
  },
});

/**
 * A market buy on spot is stated by what it spends: 2 × 3 gives a quoteQty of 6, and the amount
 * itself is not sent. LEVER follows from the margin mode 'cross'. It is text because the order of
 * the keys is part of what is signed.
 */
const purchase =
  '{"symbol":"btc_usdt","side":"BUY","type":"MARKET","timeInForce":"FOK","quoteQty":"6","bizType":"LEVER","media":"MARLIX"}';

testAdapter(xt, credentials, markets, {
  'the margins of a contract wallet add up to what is used': {
    // The answer has no field for the used sum. It is 1 + 2 + 3 = 6, and the free sum is what that
    // leaves of the wallet balance, 10 − 6 = 4.
    call: (exchange) => exchange.fetchBalance({ type: 'swap' }),
    dialogue: {
      'GET /future/user/v1/balance/list': ofContracts([
        {
          coin: 'usdt',
          walletBalance: '10',
          openOrderMarginFrozen: '1',
          crossedMargin: '2',
          isolatedMargin: '3',
        },
      ]),
    },
    headers: contractSigned('/future/user/v1/balance/list'),
    returns: { USDT: { free: 4, used: 6, total: 10 } },
  },
  'a page is no empty wallet': {
    // A page in HTML has no assets to read. Returning an empty balance for it would tell the
    // caller that the money is gone.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v4/balances': '<html>down</html>' },
    throws: new BadResponse(),
  },
  'a spot market buy names what it spends': {
    call: (exchange) => exchange.createOrder(spot, 'market', 'buy', 2, 3, { marginMode: 'cross' }),
    dialogue: { 'POST /v4/order': ofSpot({ orderId: '7' }) },
    body: purchase,
    headers: spotSigned(`POST#/v4/order#${purchase}`),
    returns: { id: '7', symbol: spot },
  },
  'a sale that reduces waits on the long position': {
    // Positions are kept per side, so a sale needs to say which one it touches: reduceOnly turns
    // it to LONG, while a sale meant to open would belong to SHORT. The trigger makes it a plan
    // order, 90.004 is rounded to '90', and 'PO' is sent as GTX.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 3, 89, {
        stopPrice: 90.004,
        triggerPriceType: 'mark',
        timeInForce: 'PO',
        reduceOnly: true,
      }),
    dialogue: { 'POST /future/trade/v1/entrust/create-plan': ofContracts('8') },
    body: {
      symbol: 'btc_usdt',
      origQty: '3',
      positionSide: 'LONG',
      price: '89',
      orderSide: 'SELL',
      timeInForce: 'GTX',
      triggerPriceType: 'MARK_PRICE',
      stopPrice: '90',
      entrustType: 'STOP',
      clientMedia: 'MARLIX',
    },
    returns: { id: '8', symbol: swap },
  },
  'and cannot be told to open the short one': {
    // Selling on the SHORT side makes that position larger, the opposite of reduceOnly. The
    // contradiction is an error rather than a reason to ignore one of the two params.
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 3, undefined, { reduceOnly: true, positionSide: 'SHORT' }),
    dialogue: {},
    throws: new InvalidOrder('xt createOrder() a sell order cannot reduce a SHORT position'),
  },
  'an exit that waits for its price closes the position on the other side': {
    // takeProfitPrice makes the order an exit without reduceOnly being given: the buy is sent for
    // the SHORT position, which it closes. The limit of 81 stays the price, and the trigger of
    // 80.004 is rounded to '80'.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 3, 81, { takeProfitPrice: 80.004 }),
    dialogue: { 'POST /future/trade/v1/entrust/create-plan': ofContracts('8') },
    body: {
      symbol: 'btc_usdt',
      origQty: '3',
      positionSide: 'SHORT',
      price: '81',
      orderSide: 'BUY',
      timeInForce: 'GTC',
      triggerPriceType: 'LATEST_PRICE',
      stopPrice: '80',
      entrustType: 'TAKE_PROFIT',
      clientMedia: 'MARLIX',
    },
    returns: { id: '8', symbol: swap },
  },
  'it can neither open one nor wait for a second price': {
    // The common part is a sale with a stop at 90, which closes a long. Naming the SHORT side
    // would open a position instead, hence InvalidOrder; the other three add a second price to
    // wait for, which one order cannot hold. The results stand in the order of the four variants.
    call: (exchange) =>
      Promise.all(
        [{ positionSide: 'SHORT' }, { takeProfitPrice: 110 }, { triggerPrice: 95 }, { takeProfit: 110 }].map(
          (other) =>
            exchange
              .createOrder(swap, 'market', 'sell', 3, undefined, { stopLossPrice: 90, ...other })
              .catch((error) => error.constructor),
        ),
      ),
    dialogue: {},
    returns: [InvalidOrder, NotSupported, NotSupported, NotSupported],
  },
  'a limit order without a price is not sent': {
    call: (exchange) =>
      Promise.all(
        [spot, swap].map((symbol) =>
          exchange.createOrder(symbol, 'limit', 'buy', 3).catch((error) => error.constructor),
        ),
      ),
    dialogue: {},
    returns: [ArgumentsRequired, ArgumentsRequired],
  },
  'the side of an order that is placed on contracts directly counts in any letter case': {
    // The side also decides the position: a buy that opens goes to LONG. If the capitals of 'BUY'
    // were not recognized, the order could end up on the short side.
    call: (exchange) => exchange.createContractOrder(swap, 'MARKET', 'BUY', 3),
    dialogue: { 'POST /future/trade/v1/order/create': ofContracts('8') },
    body: {
      symbol: 'btc_usdt',
      origQty: '3',
      positionSide: 'LONG',
      orderSide: 'BUY',
      orderType: 'MARKET',
      clientMedia: 'MARLIX',
    },
  },
  'an exit is an order of its own, and a yes is no id': {
    // Unlike takeProfitPrice, stopLoss with a buy refers to the long position of that buy, so
    // positionSide is LONG. Only the exit is sent, not the purchase. The answer is a bare true,
    // and turning it into the id 'true' would give the caller something that no later request
    // could use.
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 3, undefined, { stopLoss: 90 }),
    dialogue: { 'POST /future/trade/v1/entrust/create-profit': ofContracts(true) },
    body: {
      symbol: 'btc_usdt',
      origQty: '3',
      positionSide: 'LONG',
      triggerStopPrice: '90',
      clientMedia: 'MARLIX',
    },
    returns: { id: undefined, symbol: swap },
  },
  'of two exits none is dropped': {
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'buy', 3, undefined, { stopLoss: 90, takeProfit: 110 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an order on a dated future is edited on its own host': {
    // The future is settled in its coin, so it lives on the dapi host, while the USDT swap is on
    // fapi. The symbol is the only argument that tells this.
    call: (exchange) => exchange.editOrder('9', future, 'limit', 'buy', 2, 100),
    dialogue: { 'POST https://dapi.xt.com/future/trade/v1/order/update': ofContracts('9') },
    body: { orderId: '9', price: '100', origQty: '2' },
    returns: { id: '9', symbol: future },
  },
  'the amounts of contracts stay in contracts, and their cost counts the size once': {
    // Amounts are passed on as counts of contracts. The size of 0.1 enters only the cost: 4 × 0.1
    // × 100 = 40. Multiplying the amounts as well would apply it twice and give 4.
    call: (exchange) => exchange.fetchOpenOrders(swap, undefined, 5),
    dialogue: {
      'GET /future/trade/v1/order/list?size=5&state=UNFINISHED&symbol=btc_usdt': ofContracts({
        items: [
          {
            orderId: '9',
            symbol: 'btc_usdt',
            origQty: '10',
            executedQty: '4',
            avgPrice: '100',
          },
        ],
      }),
    },
    headers: contractSigned('/future/trade/v1/order/list#size=5&state=UNFINISHED&symbol=btc_usdt'),
    returns: [{ symbol: swap, amount: 10, filled: 4, remaining: 6, cost: 40 }],
  },
  'a contract that is no longer listed has no known cost, and a pair does, whatever else has its id': {
    // The four calls ask contracts twice, then spot twice. For contracts, eth_usdt matches only a
    // spot pair, so its size is unknown: cost is undefined and the symbol stays the raw id, not
    // the spot symbol. The swap btc_usdt has a size, so its cost is 2 × 0.1 × 100 = 20. On spot no
    // size is needed, so sol_usdt costs 2 × 100 = 200 although only a swap is listed under that
    // id. The timestamps 1 to 3 keep the trades in this order.
    call: async (exchange) => [
      ...(await exchange.fetchMyTrades(undefined, undefined, undefined, { type: 'swap' })),
      ...(await exchange.fetchClosedOrders(undefined, undefined, undefined, { type: 'swap' })),
      ...(await exchange.fetchMyTrades()),
      ...(await exchange.fetchClosedOrders()),
    ],
    dialogue: {
      'GET /future/trade/v1/order/trade-list': ofContracts({
        items: ['eth_usdt', 'old_usdt', 'btc_usdt'].map((name, timestamp) => ({
          symbol: name,
          timestamp: timestamp + 1,
          price: '100',
          quantity: '2',
        })),
      }),
      'GET /future/trade/v1/order/list?state=FILLED': ofContracts({
        items: [{ symbol: 'eth_usdt', positionSide: 'LONG', avgPrice: '100', executedQty: '2' }],
      }),
      'GET /v4/trade?bizType=SPOT': ofSpot({
        items: [{ symbol: 'sol_usdt', bizType: 'SPOT', price: '100', quantity: '2' }],
      }),
      'GET /v4/history-order?bizType=SPOT&state=FILLED': ofSpot({
        items: [{ symbol: 'sol_usdt', avgPrice: '100', executedQty: '2' }],
      }),
    },
    returns: [
      { symbol: 'eth_usdt', amount: 2, cost: undefined },
      { symbol: 'OLD/USDT', cost: undefined },
      { symbol: swap, cost: 20 },
      { symbol: 'eth_usdt', filled: 2, cost: undefined },
      { symbol: 'sol_usdt', cost: 200 },
      { symbol: 'sol_usdt', cost: 200 },
    ],
  },
  'what a triggered order fills is only known where the exchange tells it': {
    // TRIGGERED gives the status 'closed' but says nothing about fills. With no executedQty,
    // filled, remaining and cost stay undefined instead of being derived from the amount of 3.
    // With '2' given, the rest is 3 − 2 = 1.
    call: (exchange) => exchange.fetchClosedOrders(swap, undefined, undefined, { trigger: true }),
    dialogue: {
      'GET /future/trade/v1/entrust/plan-list?state=TRIGGERED&symbol=btc_usdt': ofContracts({
        items: [undefined, '2'].map((executedQty) => ({
          entrustId: executedQty ?? '0',
          symbol: 'btc_usdt',
          state: 'TRIGGERED',
          price: '90',
          origQty: '3',
          executedQty,
        })),
      }),
    },
    returns: [
      { id: '0', status: 'closed', amount: 3, filled: undefined, remaining: undefined, cost: undefined },
      { id: '2', status: 'closed', amount: 3, filled: 2, remaining: 1 },
    ],
  },
  'what the lists cannot choose by is picked out of a whole page': {
    // In each call the limit of 1 is applied to the result and not sent. The newest bill is in
    // USDT, so a request for a single bill would miss the one in BTC. Of the trades 3, 2 and 1,
    // those since 2 are 2 and 3, and the first of these is returned; the open orders are cut the
    // same way. An end without a start is also answered from a page of 100.
    call: async (exchange) => [
      await exchange.fetchLedger('BTC', undefined, 1, { type: 'swap' }),
      await exchange.fetchTrades(swap, 2, 1),
      await exchange.fetchOpenOrders(swap, 2, 1),
      await exchange.fetchOrders(spot, undefined, 1, { until: 9 }),
    ],
    dialogue: {
      'GET /future/user/v1/balance/bills?limit=100': ofContracts({
        items: [
          { id: '2', coin: 'usdt', createdTime: 2 },
          { id: '1', coin: 'btc', createdTime: 1 },
        ],
      }),
      'GET /future/market/v1/public/q/deal?num=1000&symbol=btc_usdt': ofContracts(
        [3, 2, 1].map((t) => ({ t, p: '100', a: '1', m: 'BID' })),
      ),
      'GET /future/trade/v1/order/list?size=100&startTime=2&state=UNFINISHED&symbol=btc_usdt': ofContracts({
        items: [3, 2].map((time) => ({ orderId: `${time}`, createdTime: time })),
      }),
      'GET /v4/history-order?bizType=SPOT&endTime=9&limit=100&symbol=btc_usdt': ofSpot({
        items: [{ orderId: '5', time: 8 }],
      }),
    },
    returns: [[{ id: '1' }], [{ timestamp: 2 }], [{ id: '2' }], [{ id: '5' }]],
  },
  'spot that is asked for stays spot, whatever the options prefer': {
    // The first call says spot by its symbol, the second by its type. Both have to outrank the
    // defaultSubType, which would lead to contracts and cancel other orders than those meant. The
    // two answers in turn stand for the two requests.
    call: async (exchange) => {
      await exchange.cancelAllOrders(spot);
      await exchange.cancelAllOrders(undefined, { type: 'spot' });
    },
    settings: { options: { defaultSubType: 'linear' } },
    dialogue: { 'DELETE /v4/open-order': inTurn(ofSpot({}), ofSpot({})) },
    body: { bizType: 'SPOT' },
  },
  'orders on margin are cancelled with a margin mode, and without one no others in their place': {
    // Two sets of params times three symbols make six refusals. Each would otherwise be carried
    // out on spot or swap orders, since the type alone does not say which margin is meant. Only
    // the last call, with a margin mode, sends a request, and LEVER in its body keeps it away from
    // plain spot orders.
    call: async (exchange) => {
      const refusals = [];
      for (const params of [{}, { trigger: true }])
        for (const symbol of [spot, swap, undefined])
          refusals.push(
            await outcomeOf(() => exchange.cancelAllOrders(symbol, { type: 'margin', ...params })),
          );
      await exchange.cancelAllOrders(undefined, { type: 'margin', marginMode: 'cross' });
      return refusals;
    },
    dialogue: { 'DELETE /v4/open-order': ofSpot({}) },
    body: { bizType: 'LEVER' },
    returns: Array.from({ length: 6 }, () => ({ error: expect.any(NotSupported) })),
  },
  'a spot symbol does not reach the trigger orders of the swap': {
    // The spot pair and the swap share the id btc_usdt, so a trigger cancel sent with that id
    // would hit the orders of the swap.
    call: (exchange) => exchange.cancelAllOrders(spot, { trigger: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'nor its margin': {
    call: (exchange) => exchange.addMargin(spot, 5, { positionSide: 'LONG' }),
    dialogue: {},
    throws: new BadSymbol(),
  },
  'a spot cancel has no body, and signs its query unencoded': {
    // An unknown param goes into the query of a DELETE. It is sent as a%20b but signed with the
    // space, and in the signed text '#' stands between path and query where the URL has '?'.
    call: (exchange) => exchange.cancelOrder('7', spot, { note: 'a b' }),
    dialogue: { 'DELETE /v4/order/7?note=a%20b': ofSpot({ cancelId: '7' }) },
    body: '',
    headers: spotSigned('DELETE#/v4/order/7#note=a b'),
  },
  'whole histories: contracts are told an end, and older public trades come from an id on': {
    // The caller gives no end for the contract trades, so now is sent, and the start goes out one
    // millisecond before the requested now − 5. Of the public trades, the recent page holds ids
    // 2000 to 1001, and id 1001 is only 999 ms old, so the history is asked from there. It repeats
    // 1001 and runs down to 498. The duplicate is dropped, as are 499 and 498, which are older
    // than 1500 ms; ids 500 to 2000 remain, oldest first.
    call: async (exchange) => [
      ...(await exchange.fetchMyTrades(swap, now - 5, undefined, { paginate: true })),
      ...(await exchange.fetchTrades(spot, now - 1500, undefined, { paginate: true })),
    ],
    dialogue: {
      [`GET /future/trade/v1/order/trade-list?endTime=${now}&size=100&startTime=${now - 6}&symbol=btc_usdt`]:
        ofContracts({ items: [{ execId: '7', timestamp: now - 5 }] }),
      'GET /v4/public/trade/recent?limit=1000&symbol=btc_usdt': ofSpot(publicTrades(2000, 1000)),
      'GET /v4/public/trade/history?direction=NEXT&fromId=1001&limit=1000&symbol=btc_usdt': ofSpot(
        publicTrades(1001, 504),
      ),
    },
    returns: [
      { id: '7' },
      ...publicTrades(2000, 1501)
        .map(({ i }) => ({ id: String(i) }))
        .toReversed(),
    ],
  },
  'the whole history of orders has one that was changed long after it was made': {
    // The first page holds 3 orders, as many as were asked for, so more may exist and the window
    // is split in two halves. Order 1 was made 900 ms ago but turns up in the newer half, so its
    // creation time cannot be used to discard it there. The results of both halves are sorted by
    // creation, which gives ages 900, 700 and 50.
    call: (exchange) =>
      exchange.fetchOrders(swap, now - 1000, undefined, { paginate: true, maxEntriesPerRequest: 3 }),
    dialogue: {
      [pastOrders(now - 1001, now)]: ofContracts({
        items: [swapOrder(3, 50), swapOrder(1, 900), swapOrder(2, 700)],
      }),
      [pastOrders(now - 1001, now - 499)]: ofContracts({ items: [swapOrder(2, 700)] }),
      [pastOrders(now - 500, now)]: ofContracts({ items: [swapOrder(3, 50), swapOrder(1, 900)] }),
    },
    returns: [{ id: '1' }, { id: '2' }, { id: '3' }],
  },
  'positions are asked of the family of the symbol': {
    call: (exchange) => exchange.fetchPositions([future]),
    dialogue: {
      'GET https://dapi.xt.com/future/user/v1/position/list': ofContracts([
        { symbol: 'btc_usd_250328', positionSide: 'SHORT', positionSize: '2', positionType: 'CROSSED' },
      ]),
    },
    returns: [{ symbol: future, side: 'short', contracts: 2, marginMode: 'cross' }],
  },
  'a withdrawal takes the own chain of its coin only when it names none': {
    // The first body has to be read before the second withdrawal replaces it. A network name that
    // is not known is passed on as it stands: falling back to 'Bitcoin' would send the money over
    // a chain that the caller did not choose. Only the call without a network gets that chain.
    call: async (exchange) => {
      await exchange.withdraw('BTC', 1, 'address', undefined, { network: 'NEWCHAIN' });
      const named = JSON.parse(exchange.last_request_body).chain;
      await exchange.withdraw('BTC', 1, 'address');
      return named;
    },
    dialogue: { 'POST /v4/withdraw': ofSpot({ id: 1 }) },
    body: { currency: 'BTC', chain: 'Bitcoin', amount: '1', address: 'address' },
    returns: 'NEWCHAIN',
  },
  'an account that the exchange does not tell does not pass for the main one': {
    // Answering with the spot balance would look like success, so both types are refused without a
    // request.
    call: async (exchange) => {
      const calls = ['finance', 'margin'].map((type) => exchange.fetchBalance({ type }));
      return Promise.all(calls.map((call) => call.catch(({ name }) => name)));
    },
    dialogue: {},
    returns: ['NotSupported', 'NotSupported'],
  },
  'addresses and payments are those of the network that was asked for': {
    // The name is translated in both directions: TRC20 is sent as 'Tron', and 'Tron' in a record
    // is returned as TRC20. The address answer names no chain at all, so its network comes from
    // the request.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
      ...(await exchange.fetchDeposits('USDT', undefined, undefined, { network: 'TRC20' })),
    ],
    dialogue: {
      'GET /v4/deposit/address?chain=Tron&currency=USDT': ofSpot({ address: 'Tabc' }),
      'GET /v4/deposit/history?chain=Tron&currency=USDT*': ofSpot({ items: [{ id: 1, chain: 'Tron' }] }),
    },
    returns: [
      { address: 'Tabc', network: 'TRC20' },
      { id: '1', network: 'TRC20' },
    ],
  },
  'spot and contracts tell their errors in other places': {
    // Spot puts the error code into mc, where success would stand. Contracts report a failure in
    // msgInfo and the details in a nested error, whose text 'insufficient balance' fits the
    // expected class. Reading only one of the two places would let the other kind of failure pass
    // as an empty balance.
    call: async (exchange) => {
      const ask = (type: string) => exchange.fetchBalance({ type }).catch((error) => error.constructor);
      return [await ask('spot'), await ask('swap')];
    },
    dialogue: {
      'GET /v4/balances': { mc: 'AUTH_105' },
      'GET /future/user/v1/balance/list': {
        msgInfo: 'failure',
        error: { code: 'x', msg: 'insufficient balance' },
      },
    },
    returns: [AuthenticationError, InsufficientFunds],
  },
});
