/*
 * Drives the adapter through scripted requests and answers for spot and swap markets, and checks
 * what it sends, returns and throws. The first groups script the answer that lists coins and
 * markets, because they test how it is read and used; the large last group starts from the fixed
 * `markets` instead. Private requests are signed over their exact text, so the helpers rebuild
 * field order, time and signature from the same secret and `now`. Where one request is made twice,
 * `inTurn` hands out its answers in order, which lets a case follow an order as it changes or fail
 * one call of a pair.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  NotSupported,
  OrderNotFound,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { toobit } from '../../../marlix/exchanges/toobit/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * Spot ids are joined and swap ids carry `-SWAP-`. The symbol chosen also decides between the spot
 * and futures paths in the cases below.
 */
const markets = [
  { id: 'BTCUSDT', symbol: spot },
  { id: 'BTC-SWAP-USDT', symbol: swap },
];

/**
 * The time fields follow a request's own fields and are part of what is signed.
 */
const time = `recvWindow=5000&timestamp=${now}`;
const signatureOf = (text: string) => createHmac('sha256', 'secret').update(text).digest('hex');
/**
 * Needs at least one field, because it joins with `&`. The balance case has none and builds its
 * query from `time` directly.
 */
const form = (fields: string) => `${fields}&${time}&signature=${signatureOf(`${fields}&${time}`)}`;

/**
 * An order in the exchange's words: the side says that it closes a position, and post-only hides
 * in the time in force. The edit case has to carry both over.
 */
const closing = {
  orderId: '1',
  type: 'LIMIT',
  side: 'SELL_CLOSE',
  timeInForce: 'LIMIT_MAKER',
  status: 'NEW',
};
/**
 * Tells no cost, so it must be worked out: 100 * 2 = 200.
 */
const filled = (symbol: string) => ({ symbol, status: 'FILLED', avgPrice: '100', executedQty: '2' });

testAdapter(toobit, credentials, undefined, {
  'one answer brings currencies and markets, and a contract is named by its coin': {
    // `loadMarkets` is awaited first, since `currency` reads what that answer brought. Quantities
    // of a contract arrive in coins and are divided by the multiplier 0.001: the step 0.001
    // becomes 1 contract, the minimum 0.001 becomes 1 and the maximum 100 becomes 100000. The
    // price step stays 0.1.
    call: async (exchange) => ({ ...(await exchange.loadMarkets()), USDT: exchange.currency('USDT') }),
    dialogue: {
      'GET /api/v1/exchangeInfo': {
        coins: [{ coinId: 'USDT', chainTypes: [{ chainType: 'BSC', withdrawFee: '0.5' }] }],
        symbols: [{ symbol: 'BTCUSDT', baseAsset: 'BTC', quoteAsset: 'USDT', status: 'TRADING' }],
        contracts: [
          {
            symbol: 'BTC-SWAP-USDT',
            baseAsset: 'BTC-SWAP-USDT',
            quoteAsset: 'USDT',
            marginToken: 'USDT',
            contractMultiplier: '0.001',
            filters: [
              { filterType: 'PRICE_FILTER', tickSize: '0.1' },
              { filterType: 'LOT_SIZE', minQty: '0.001', maxQty: '100', stepSize: '0.001' },
            ],
          },
        ],
      },
    },
    returns: {
      [spot]: { spot: true, active: true },
      [swap]: {
        base: 'BTC',
        linear: true,
        contractSize: 0.001,
        precision: { amount: 1, price: 0.1 },
        limits: { amount: { min: 1, max: 100000 } },
      },
      USDT: { fee: 0.5, networks: { BEP20: { id: 'BSC' } } },
    },
  },
});

/**
 * USDT lists its chains, ETH lists none, so the chain for ETH can't be looked up and has to be
 * derived from the names.
 */
const coins = [
  { coinId: 'USDT', chainTypes: [{ chainType: 'ERC20' }, { chainType: 'TRC20' }] },
  { coinId: 'ETH', chainTypes: [] },
];

testAdapter(toobit, credentials, undefined, {
  'an address is on the chain that the coin lists, under whichever name the caller knows it': {
    // For USDT the network `ETH` finds the listed chain ERC20; for ETH the network `ERC20` goes
    // out as ETH. The result repeats the caller's own name, not the one sent.
    call: async (exchange) => {
      const addresses = [];
      for (const [code, network] of [
        ['USDT', 'TRC20'],
        ['USDT', 'ETH'],
        ['ETH', 'ERC20'],
      ]) {
        // The `!` is for the type checker alone, as the rows above hold both names. Awaiting
        // inside the loop keeps the addresses in the order of the rows.
        addresses.push(await exchange.fetchDepositAddress(code!, { network }));
      }
      return addresses;
    },
    dialogue: {
      'GET /api/v1/exchangeInfo': { coins, symbols: [], contracts: [] },
      'GET /api/v1/account/deposit/address?coin=USDT&chainType=TRC20&*': { address: 'Taddress' },
      'GET /api/v1/account/deposit/address?coin=USDT&chainType=ERC20&*': { address: '0xaddress' },
      'GET /api/v1/account/deposit/address?coin=ETH&chainType=ETH&*': { address: '0xaddress' },
    },
    returns: [{ network: 'TRC20' }, { network: 'ETH' }, { network: 'ERC20' }],
  },
  'and so is a withdrawal': {
    // The network `ETH` must reach the exchange as ERC20, as for the address. The caller gives no
    // client id, so the current time serves as one.
    call: (exchange) => exchange.withdraw('USDT', 5, '0xabc', undefined, { network: 'ETH' }),
    dialogue: {
      'GET /api/v1/exchangeInfo': { coins, symbols: [], contracts: [] },
      'POST /api/v1/account/withdraw': { id: '9' },
    },
    body: form(`coin=USDT&address=0xabc&quantity=5&chainType=ERC20&clientOrderId=${now}`),
  },
});

testAdapter(toobit, credentials, markets, {
  'a contract that is no longer listed tells no cost, a pair does': {
    // The cost of a contract depends on its size, which is known for the listed swap alone. The
    // three old names, shaped differently, must be recognised as contracts and yield `undefined`
    // rather than a wrong 200. The spot amount is in coins, so OLDUSDT gets its 200 without being
    // listed.
    call: async (exchange) => [
      ...(await exchange.fetchClosedOrders(undefined, undefined, undefined, { type: 'swap' })),
      ...(await exchange.fetchOrders()),
    ],
    dialogue: {
      'GET /api/v1/futures/historyOrders?*': [
        'BTC-SWAP-USDT',
        'OLD-SWAP-USDT',
        'OLD-PERP-REV',
        'OLD-SWAP',
      ].map(filled),
      'GET /api/v1/spot/tradeOrders?*': [filled('OLDUSDT')],
    },
    returns: [200, undefined, undefined, undefined, 200].map((cost) => ({ cost })),
  },
  'each page of candles names both its ends, and none that is still to come': {
    // A page of 1000 one-minute candles spans 60,000,000 ms. The first ends one millisecond before
    // that, at `now` - 10,000,001, and the second starts there. Its full span would end almost
    // 50,000,000 ms after `now`, so the end is capped at `now`.
    call: (exchange) => exchange.fetchOHLCV(spot, '1m', now - 70_000_000, undefined, { paginate: true }),
    dialogue: {
      [`GET /quote/v1/klines?symbol=BTCUSDT&interval=1m&startTime=${now - 70_000_000}&endTime=${now - 10_000_001}&limit=1000`]:
        [[now - 70_000_000, '1', '2', '0.5', '1', '10']],
      [`GET /quote/v1/klines?symbol=BTCUSDT&interval=1m&startTime=${now - 10_000_001}&endTime=${now}&limit=1000`]:
        [[now - 10_000_000, '1', '2', '0.5', '1', '10']],
    },
    returns: [[now - 70_000_000], [now - 10_000_000]].map((start) => [...start, 1, 2, 0.5, 1, 10]),
  },
  'the contract balance is a bare list': {
    // The answer has no used amount; it is the balance less what is available, 10 - 7 = 3.
    call: (exchange) => exchange.fetchBalance({ type: 'swap' }),
    dialogue: {
      [`GET /api/v1/futures/balance?${time}&signature=${signatureOf(time)}`]: [
        { asset: 'USDT', balance: '10', availableBalance: '7' },
      ],
    },
    headers: { 'x-bb-apikey': 'key', 'x-bb-api-platform': '177321641268789', referrer: 'MARLIX' },
    returns: { USDT: { free: 7, used: 3, total: 10 } },
  },
  'a list is signed as JSON with the query behind it': {
    // The signed text is the JSON body followed directly by the query, with no `&` between them.
    // The time and the signature travel in the URL, which leaves the body a pure list, and a
    // different spacing in the JSON would change the signature.
    call: (exchange) => exchange.privatePostApiV1SpotBatchOrders([{ side: 'BUY' }]),
    dialogue: {
      [`POST /api/v1/spot/batchOrders?${time}&signature=${signatureOf(`[{"side":"BUY"}]${time}`)}`]: {},
    },
    body: '[{"side":"BUY"}]',
  },
  'the last price stands under one letter': {
    // Even a single symbol is answered with a list.
    call: (exchange) => exchange.fetchLastPrices([spot]),
    dialogue: { 'GET /quote/v1/ticker/price?symbol=BTCUSDT': [{ s: 'BTCUSDT', p: '4.00000200' }] },
    returns: { [spot]: { price: 4.000002 } },
  },
  'one market is asked for by name, and for several the list of all': {
    // Two symbols go out without a `symbol` parameter. That answer holds the swap alone, and the
    // spot pair is then absent from the result, not filled with an empty entry.
    call: async (exchange) => [
      await exchange.fetchBidsAsks([spot]),
      await exchange.fetchBidsAsks([spot, swap]),
    ],
    dialogue: {
      'GET /quote/v1/ticker/bookTicker?symbol=BTCUSDT': [{ s: 'BTCUSDT', b: '99' }],
      'GET /quote/v1/ticker/bookTicker': [{ s: 'BTC-SWAP-USDT', b: '98' }],
    },
    returns: [{ [spot]: { bid: 99 } }, { [swap]: { bid: 98 } }],
  },
  'a spot market sell sends its amount': {
    // Spot sides have no `_OPEN` or `_CLOSE` ending, and `quantity` is the amount of the coin
    // sold.
    call: (exchange) => exchange.createMarketSellOrder(spot, 2),
    dialogue: { 'POST /api/v1/spot/order': { orderId: '1' } },
    body: form('symbol=BTCUSDT&side=SELL&quantity=2&type=MARKET'),
  },
  'and never a cost in its place': {
    // Were the cost accepted here, 200 could be taken for a number of coins to sell. The call
    // fails before a request goes out.
    call: (exchange) => exchange.createMarketSellOrder(spot, 2, { cost: 200 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a swap order with exits stays post-only beside "GTC"': {
    // Post-only wins over GTC because both share the `timeInForce` field. The stop loss has a
    // price and becomes a limit exit, with 89.004 sent as 89; the take profit has none, so no
    // order type or limit price is sent for it. An answered `stopPrice` of '0.0' means no trigger
    // and must not come back as 0.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 2, 100, {
        postOnly: true,
        timeInForce: 'GTC',
        newClientOrderId: 'c1',
        stopLoss: { triggerPrice: 90, price: 89.004, triggerPriceType: 'mark' },
        takeProfit: { triggerPrice: 120, priceType: 'last' },
      }),
    dialogue: { 'POST /api/v1/futures/order': { orderId: '1', status: 'NEW', stopPrice: '0.0' } },
    body: form(
      'symbol=BTC-SWAP-USDT&quantity=2&side=BUY_OPEN&price=100&type=LIMIT&timeInForce=LIMIT_MAKER&stopLoss=90&slOrderType=LIMIT&slLimitPrice=89&slTriggerBy=MARK_PRICE&takeProfit=120&tpTriggerBy=CONTRACT_PRICE&newClientOrderId=c1',
    ),
    returns: { id: '1', symbol: swap, status: 'open', triggerPrice: undefined },
  },
  'a waiting order that reduces is a stop, and closes on its own side': {
    // The trigger takes over the `type` field as STOP, so the market kind moves to `priceType`.
    // `reduceOnly` has no field of its own and turns the side into SELL_CLOSE. Reading the answer
    // undoes both.
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 2, undefined, {
        triggerPrice: 90,
        reduceOnly: true,
        clientOrderId: 'c1',
      }),
    dialogue: {
      'POST /api/v1/futures/order': { orderId: '1', type: 'STOP', side: 'SELL_CLOSE', status: 'ORDER_NEW' },
    },
    body: form(
      'symbol=BTC-SWAP-USDT&quantity=2&side=SELL_CLOSE&type=STOP&priceType=MARKET&stopPrice=90&newClientOrderId=c1',
    ),
    returns: { side: 'sell', type: 'market', status: 'open' },
  },
  'an order that closes and only rests stays so when it is changed': {
    // Changing means cancelling and placing anew. The first look at the order supplies the closing
    // side and the post-only flag, which the caller doesn't repeat. The cancel still answers NEW,
    // so a second look has to show CANCELED before the new order is placed; otherwise both could
    // rest at once.
    call: (exchange) => exchange.editOrder('1', swap, 'limit', 'sell', 2, 100, { clientOrderId: 'c1' }),
    dialogue: {
      'GET /api/v1/futures/order?orderId=1&*': inTurn(closing, { ...closing, status: 'CANCELED' }),
      'DELETE /api/v1/futures/order': closing,
      'POST /api/v1/futures/order': { ...closing, orderId: '2' },
    },
    body: form(
      'symbol=BTC-SWAP-USDT&quantity=2&side=SELL_CLOSE&price=100&type=LIMIT&timeInForce=LIMIT_MAKER&newClientOrderId=c1',
    ),
    returns: { id: '2', side: 'sell', reduceOnly: true, postOnly: true },
  },
  'a limit order needs its price, also behind a trigger': {
    // The trigger of 90 is not taken as the missing limit price.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 2, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'own trades of swaps tell their side': {
    // The ending tells whether a position is opened or closed; the trade's side is the part before
    // it.
    call: (exchange) => exchange.fetchMyTrades(swap),
    dialogue: {
      'GET /api/v1/futures/userTrades?*': [
        { id: '1', side: 'BUY_CLOSE' },
        { id: '2', side: 'SELL_OPEN' },
      ],
    },
    returns: [{ side: 'buy' }, { side: 'sell' }],
  },
  'a batch of cancels lists those that failed': {
    // Code 200 covers the request as a whole, while `result` names the failures. Order 7 is
    // missing from the returned list because it was cancelled.
    call: (exchange) => exchange.cancelOrders(['7', '8'], swap),
    dialogue: {
      'DELETE /api/v1/futures/cancelOrderByIds': { code: 200, result: [{ orderId: '8', code: -1144 }] },
    },
    returns: [{ id: '8', symbol: swap, status: 'rejected' }],
  },
  'an exit for a part of the order does not become one for all of it': {
    // The exit fields of an order carry no quantity of their own, so the 1 of 2 couldn't be passed
    // on and the exit would apply to both contracts.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 2, 100, { takeProfit: { triggerPrice: 120, amount: 1 } }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a cancel that has taken effect is a success': {
    // The status in the answer is what counts as proof here; the FILLED case below has the same
    // shape and fails.
    call: (exchange) => exchange.cancelOrder('1', spot),
    dialogue: { 'DELETE /api/v1/spot/order': { orderId: '1', status: 'CANCELED' } },
    returns: { id: '1', status: 'canceled' },
  },
  'a request is valid for as long as its caller says': {
    // The caller's 800 replaces the usual 5000. The pattern checks the place of the field and
    // leaves the signature open.
    call: (exchange) => exchange.cancelOrder('1', spot, { recvWindow: 800 }),
    dialogue: { 'DELETE /api/v1/spot/order': { orderId: '1', status: 'CANCELED' } },
    body: /&recvWindow=800&timestamp=\d+&signature=/,
  },
  'one that came too late is not': {
    // The request itself succeeds, so the status must be read: a filled order was not cancelled.
    // The message includes the answer to show why.
    call: (exchange) => exchange.cancelOrder('1', swap),
    dialogue: { 'DELETE /api/v1/futures/order': { status: 'FILLED' } },
    throws: new OrderNotFound('toobit order 1 can not be canceled, {"status":"FILLED"}'),
  },
  'a waiting order of a swap is cancelled by its type': {
    // Without `type=STOP` the request would be that of an ordinary order. The waiting kind also
    // has its own status words, such as ORDER_CANCELED, which map to the common ones.
    call: (exchange) => exchange.cancelOrder('1', swap, { trigger: true }),
    dialogue: { 'DELETE /api/v1/futures/order': { orderId: '1', status: 'ORDER_CANCELED' } },
    body: form('orderId=1&symbol=BTC-SWAP-USDT&type=STOP'),
    returns: { id: '1', status: 'canceled' },
  },
  'what a triggered order fills is only known where the exchange tells it': {
    // Both orders have been triggered and count as closed. An executed quantity of '0' is then
    // read as unknown, so filled, remaining and cost stay `undefined` instead of claiming that
    // nothing was traded. With '2' the rest follows: 3 - 2 = 1.
    call: (exchange) => exchange.fetchOpenOrders(swap, undefined, undefined, { trigger: true }),
    dialogue: {
      'GET /api/v1/futures/openOrders?symbol=BTC-SWAP-USDT&*type=STOP&*': ['0', '2'].map((executedQty) => ({
        orderId: executedQty,
        type: 'STOP',
        status: 'ORDER_FILLED',
        price: '90',
        origQty: '3',
        executedQty,
      })),
    },
    returns: [
      { id: '0', status: 'closed', amount: 3, filled: undefined, remaining: undefined, cost: undefined },
      { id: '2', status: 'closed', amount: 3, filled: 2, remaining: 1 },
    ],
  },
  'a client id has another name on swaps': {
    // The empty order id is left out of the body, so the client id alone identifies the order.
    call: (exchange) => exchange.cancelOrder('', swap, { clientOrderId: 'c1' }),
    dialogue: { 'DELETE /api/v1/futures/order': { orderId: '1', status: 'CANCELED' } },
    body: form('symbol=BTC-SWAP-USDT&origClientOrderId=c1'),
  },
  'than on spot markets': {
    call: (exchange) => exchange.cancelOrder('', spot, { clientOrderId: 'c1' }),
    dialogue: { 'DELETE /api/v1/spot/order': { orderId: '1', status: 'CANCELED' } },
    body: form('symbol=BTCUSDT&clientOrderId=c1'),
  },
  'a position tells where it is liquidated, unless that is nowhere, and what it has made': {
    // A liquidation price of '0' stands for none and becomes `undefined`; passed on as 0 it would
    // look like a real price.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /api/v1/futures/positions?*': [
        { symbol: 'BTC-SWAP-USDT', side: 'LONG', position: '10', flp: '12077.8', realizedPnL: '-0.018' },
        { symbol: 'BTC-SWAP-USDT', side: 'SHORT', position: '10', flp: '0' },
      ],
    },
    returns: [{ liquidationPrice: 12077.8, realizedPnl: -0.018 }, { liquidationPrice: undefined }],
  },
  'open orders since a time are picked out of a whole page': {
    // The request has no start time, so the adapter asks for 1000 orders and filters them itself.
    // Of 3, 2 and 1, the time 2 leaves 3 and 2, and the limit of 1 then takes the older. Sending
    // the limit of 1 could have brought order 3 alone.
    call: (exchange) => exchange.fetchOpenOrders(spot, 2, 1),
    dialogue: {
      'GET /api/v1/spot/openOrders?symbol=BTCUSDT&limit=1000&*': [3, 2, 1].map((createdAt) => ({
        orderId: `${createdAt}`,
        time: `${createdAt}`,
      })),
    },
    returns: [{ id: '2' }],
  },
  'but not by a caller who names the order to go on from': {
    // With an `orderId` the caller does the paging, so the limit goes out unchanged. Order 3
    // passes the time filter, as 3 is later than 2.
    call: (exchange) => exchange.fetchOpenOrders(spot, 2, 1, { orderId: '4' }),
    dialogue: {
      'GET /api/v1/spot/openOrders?symbol=BTCUSDT&limit=1&orderId=4&*': [{ orderId: '3', time: '3' }],
    },
    returns: [{ id: '3' }],
  },
  'the orders of a swap are cancelled side by side, and a side without any is no failure': {
    // The exchange cancels per side, hence two requests, BUY before SELL. Code -2013 on the first
    // says that there was nothing to cancel; it is swallowed and adds no entry. In `info` the
    // number 200 appears as text.
    call: (exchange) => exchange.cancelAllOrders(swap),
    dialogue: {
      'DELETE /api/v1/futures/batchOrders': inTurn(
        reply({ expects: { body: form('symbol=BTC-SWAP-USDT&side=BUY') }, body: { code: -2013 } }),
        reply({ expects: { body: form('symbol=BTC-SWAP-USDT&side=SELL') }, body: { code: 200 } }),
      ),
    },
    returns: [{ info: { code: '200' } }],
  },
  'a side that fails is told when the other has been tried': {
    // The error of the buy side is held back until the sell side has been tried; stopping at once
    // would leave the sell orders resting. It is still thrown, so a half-done cancel isn't taken
    // for success.
    call: (exchange) => exchange.cancelAllOrders(swap),
    dialogue: { 'DELETE /api/v1/futures/batchOrders': inTurn({ code: -1015 }, { code: 200 }) },
    throws: new RateLimitExceeded(),
  },
  'a transfer names the user, if he is known': {
    // The sender's id comes from the settings, the receiver's from the parameters. Spot is named
    // MAIN in the request and swap FUTURES.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'swap', { toUid: '8' }),
    settings: { uid: '7' },
    dialogue: { 'POST /api/v1/subAccount/transfer': { code: 200 } },
    body: form('fromUid=7&toUid=8&asset=USDT&quantity=5&fromAccountType=MAIN&toAccountType=FUTURES'),
  },
  'an account that nobody knows is not the spot account': {
    // Falling back to spot would report the wrong account's money, so an unknown type fails before
    // a request is made.
    call: (exchange) => exchange.fetchBalance({ type: 'earn' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a withdrawal takes its tag from the parameters too': {
    // The tag argument is empty and `tag` in the parameters takes its place, sent as `addressExt`.
    // TON goes out under its own name, though these markets came with no chain list. Status 2 is
    // pending for a withdrawal, unlike for a deposit in the next case.
    call: (exchange) => exchange.withdraw('USDT', 5, 'UQabc', undefined, { tag: '77', network: 'TON' }),
    dialogue: { 'POST /api/v1/account/withdraw': { id: '9', status: 2 } },
    body: form(`coin=USDT&address=UQabc&quantity=5&chainType=TON&clientOrderId=${now}&addressExt=77`),
    returns: { id: '9', type: 'withdrawal', status: 'pending' },
  },
  'one status means that a deposit has come, and one that a withdrawal has gone or is under way': {
    // The numbers need their context: 2 is 'ok' for a deposit. For a withdrawal 3 is 'ok' unless
    // `statusCode` says that it is still processing, so the code is looked at before the number.
    // Status values arrive both as text and as numbers.
    call: async (exchange) => [...(await exchange.fetchDeposits()), ...(await exchange.fetchWithdrawals())],
    dialogue: {
      'GET /api/v1/account/depositOrders?*': [{ id: '1', status: '2' }],
      'GET /api/v1/account/withdrawOrders?*': [
        { id: '2', arriveQuantity: '5', status: 3, statusCode: 'PROCESSING_STATUS' },
        { id: '3', arriveQuantity: '5', status: 3 },
      ],
    },
    returns: [{ status: 'ok' }, { status: 'pending' }, { status: 'ok' }],
  },
  'a code with many reasons is told by its text': {
    // Code -2011 alone doesn't settle the error class, so the message text is matched as well.
    call: (exchange) => exchange.cancelOrder('1', spot),
    dialogue: { 'DELETE /api/v1/spot/order': { code: -2011, msg: 'Unknown order sent.' } },
    throws: new OrderNotFound(),
  },
});
