/*
 * Runs the gate adapter's order calls against scripted answers and checks the requests it builds,
 * the orders it reads back and the errors it raises. A table handed to testAdapter holds one entry
 * per behaviour: the call, the dialogue of requests with their answers, and the body, return value
 * or error expected. An entry with an empty dialogue and an error describes a call that is refused
 * before anything is sent. The three tests after the table leave that harness: they replace the
 * exchange's fetch, run on a fake clock and look at when and in which order requests leave.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import { gate } from '../../../../marlix/exchanges/gate/index.ts';
import { completeMarket, inTurn, reply, testAdapter } from '../../harness.ts';
import { failureOf } from '../../streamingHarness.ts';

/**
 * The unified option is spelled out in both sets because it decides the account a request names: a
 * plain spot order says "spot" under these credentials and "unified" under the settings below.
 */
const credentials = { apiKey: 'key', secret: 'secret', options: { unifiedAccount: false } };
const unified = { options: { unifiedAccount: true } };
/**
 * The spot pair and the perpetual contract share the id BTC_USDT on purpose, so an answer can be
 * given the right symbol only by knowing which product was asked. The contract's size of 0.01 and
 * its amount precision of 1 feed the expected numbers further down: costs are multiplied by the
 * first, and amounts are cut to whole contracts by the second.
 */
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT', margin: true },
  {
    id: 'BTC_USDT',
    symbol: 'BTC/USDT:USDT',
    settleId: 'usdt',
    contractSize: 0.01,
    precision: { amount: 1, price: 0.1 },
  },
  { id: 'BTC_USDT_20250328', symbol: 'BTC/USDT:USDT-250328', settleId: 'usdt' },
];
const swap = 'BTC/USDT:USDT';
const dated = 'BTC/USDT:USDT-250328';
/**
 * A sale of two contracts at market once the price has fallen to 9. It has no status or result of
 * its own, so each use adds the finish_as it wants to test.
 */
const waitingStop = {
  initial: { contract: 'BTC_USDT', size: -2, price: '0', tif: 'ioc' },
  trigger: { price: '9', rule: 2 },
};
/** Accepts the sale of three contracts with these terms. */
const waitingSale = (terms: object) => {
  // The terms are spread last and nothing stands in for them, so calling this with an empty object
  // demands a body that has no reduce_only at all, which differs from one that says false.
  const initial = { contract: 'BTC_USDT', size: -3, price: '0', tif: 'ioc', ...terms };
  const trigger = { price_type: 0, price: '95', rule: 2 };
  return reply({ expects: { body: { initial, trigger } }, body: { id: 3 } });
};

testAdapter(gate, credentials, markets, {
  'a client id of null is none': {
    // A null must count as no client id instead of being turned into text with a prefix.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 2, 100, { clientOrderId: null }),
    dialogue: { 'POST /api/v4/spot/orders': { id: '9', currency_pair: 'BTC_USDT' } },
    returns: { id: '9' },
  },
  'a limit order': {
    // The client id a1 travels as t-a1, and postOnly becomes the time in force "poc". What is
    // filled comes from the amount and the rest: 1.5 - 0.5 = 1. Three separate fee fields become
    // one list, in which the rebate is negative because it is money given back.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 1.5, 100, { clientOrderId: 'a1', postOnly: true }),
    dialogue: {
      'POST /api/v4/spot/orders': {
        id: '9',
        text: 't-a1',
        create_time_ms: 1735787045678,
        status: 'open',
        currency_pair: 'BTC_USDT',
        type: 'limit',
        account: 'spot',
        side: 'sell',
        amount: '1.5',
        left: '0.5',
        price: '100',
        time_in_force: 'poc',
        filled_total: '101',
        avg_deal_price: '101',
        fee: '0.2',
        fee_currency: 'USDT',
        gt_fee: '0.1',
        rebated_fee: '0.05',
        rebated_fee_currency: 'BTC',
      },
    },
    body: {
      currency_pair: 'BTC_USDT',
      type: 'limit',
      account: 'spot',
      side: 'sell',
      amount: '1.5',
      price: '100',
      time_in_force: 'poc',
      text: 't-a1',
    },
    returns: {
      id: '9',
      status: 'open',
      filled: 1,
      cost: 101,
      average: 101,
      postOnly: true,
      timestamp: 1735787045678,
      fees: [
        { cost: 0.1, currency: 'GT' },
        { cost: 0.2, currency: 'USDT' },
        { cost: -0.05, currency: 'BTC' },
      ],
    },
  },
  'a market buy names what it may spend, and costs what it has spent': {
    // For a plain market buy the amount sent is money, not coins: 2 coins at 50 make 100. The
    // answer is therefore in money too and has to be converted back with the average price: 100 -
    // 25 = 75 spent, 75 / 50 = 1.5 filled, 25 / 50 = 0.5 remaining, 2 in total. Finishing as "ioc"
    // with a rest means that the order was cut short, hence canceled.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 2, 50),
    settings: unified,
    dialogue: {
      'POST /api/v4/spot/orders': {
        id: '9',
        finish_as: 'ioc',
        currency_pair: 'BTC_USDT',
        type: 'market',
        account: 'unified',
        side: 'buy',
        amount: '100',
        left: '25',
        filled_total: '75',
        avg_deal_price: '50',
      },
    },
    body: {
      currency_pair: 'BTC_USDT',
      type: 'market',
      account: 'unified',
      side: 'buy',
      amount: '100',
      time_in_force: 'ioc',
    },
    returns: { status: 'canceled', amount: 2, filled: 1.5, remaining: 0.5, cost: 75 },
  },
  'and tells the coins that it has bought, which its average would miss': {
    // Dividing the cost by the average would give 75 / 50 = 1.5, but filled_amount says 1.51, and
    // the stated figure wins. The rest is still converted from money, 25 / 50 = 0.5, and the
    // amount is the sum of both, 2.01, so that filled and remaining keep adding up to it.
    call: (exchange) => exchange.fetchOrder('9', 'BTC/USDT'),
    dialogue: {
      'GET /api/v4/spot/orders/9?account=spot&currency_pair=BTC_USDT': {
        id: '9',
        status: 'closed',
        currency_pair: 'BTC_USDT',
        type: 'market',
        account: 'spot',
        side: 'buy',
        amount: '100',
        left: '25',
        filled_amount: '1.51',
        filled_total: '75',
        avg_deal_price: '50',
      },
    },
    returns: { amount: 2.01, filled: 1.51, remaining: 0.5, cost: 75, average: 50 },
  },
  'an answer without an order does not tell that none was placed, changed or cancelled': {
    // An empty or odd answer leaves it open whether the request took effect, so each call must
    // fail with BadResponse and not with an error that claims a refusal. closePosition places its
    // order through createOrder, which is why that name is expected twice.
    call: async (exchange) => [
      await failureOf(exchange.createOrder('BTC/USDT', 'limit', 'buy', 2, 100)),
      await failureOf(exchange.closePosition(swap)),
      await failureOf(exchange.editOrder('9', 'BTC/USDT', 'limit', 'buy', 2, 100)),
      await failureOf(exchange.cancelOrder('9', 'BTC/USDT')),
    ],
    dialogue: {
      'POST /api/v4/spot/orders': '',
      'POST /api/v4/futures/usdt/orders': 'success',
      'PATCH /api/v4/spot/orders/9?*': '',
      'DELETE /api/v4/spot/orders/9?*': '',
    },
    returns: ['createOrder', 'createOrder', 'editOrder', 'cancelOrder'].map((name) =>
      expect.stringContaining(`BadResponse: gate ${name}() got no order id in return`),
    ),
  },
  'a refused order': {
    // The cost of 500 goes out as the amount unchanged, so no price is needed to work it out. The
    // label in the answer picks the error class, and the raw body stays in the message.
    call: (exchange) => exchange.createMarketBuyOrderWithCost('BTC/USDT', 500),
    dialogue: { 'POST /api/v4/spot/orders': reply({ status: 400, body: { label: 'BALANCE_NOT_ENOUGH' } }) },
    body: {
      currency_pair: 'BTC_USDT',
      type: 'market',
      account: 'spot',
      side: 'buy',
      amount: '500',
      time_in_force: 'ioc',
    },
    throws: new InsufficientFunds('gate {"label":"BALANCE_NOT_ENOUGH"}'),
  },
  'contracts are sold in whole ones below zero': {
    // A contract's side is told by the sign of its size. 2.7 is cut, not rounded, to 2 whole
    // contracts and sent as -2, so the sale never exceeds what was asked. Reading back reverses
    // this: size -2 gives side sell and amount 2, price 0 gives type market, and a create_time in
    // seconds with a fraction, 1735787045.25, becomes 1735787045250 milliseconds.
    call: (exchange) => exchange.createOrder(swap, 'market', 'sell', 2.7, undefined, { reduceOnly: true }),
    dialogue: {
      'POST /api/v4/futures/usdt/orders': {
        id: 15,
        contract: 'BTC_USDT',
        size: -2,
        left: 0,
        price: '0',
        tif: 'ioc',
        fill_price: '99',
        is_reduce_only: true,
        status: 'finished',
        finish_as: 'filled',
        create_time: 1735787045.25,
      },
    },
    body: { contract: 'BTC_USDT', size: -2, price: '0', reduce_only: true, tif: 'ioc' },
    returns: {
      id: '15',
      symbol: swap,
      type: 'market',
      side: 'sell',
      amount: 2,
      filled: 2,
      average: 99,
      reduceOnly: true,
      status: 'closed',
      timestamp: 1735787045250,
    },
  },
  'a position is closed with no size': {
    // Size 0 together with the close flag stands for the whole position, so the caller need not
    // know how large it is.
    call: (exchange) => exchange.closePosition(swap),
    dialogue: { 'POST /api/v4/futures/usdt/orders': { id: 5 } },
    body: { contract: 'BTC_USDT', size: 0, price: '0', tif: 'ioc', close: true },
  },
  'a limit order at no price would be a market order': {
    // A contract order at market is itself sent with price 0, so a limit price of 0 would silently
    // lose its limit. It has to be refused before a request goes out.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 1, 0),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a stop loss on a contract waits for the price to fall': {
    // With no direction given, a sale waits for the price to come down, which is rule 2. The kind
    // of price watched is sent as a number: "mark" gives 1, while the cases that name none expect
    // 0.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 1, 90, { triggerPrice: 95, triggerPriceType: 'mark' }),
    dialogue: { 'POST /api/v4/futures/usdt/price_orders': { id: 3 } },
    body: {
      initial: { contract: 'BTC_USDT', size: -1, price: '90' },
      trigger: { price_type: 1, price: '95', rule: 2 },
    },
  },
  'with a position for each side, an exit must say that it only reduces': {
    // Five triggered sales are answered in turn, each reply checking its own body, so the order of
    // the calls must match that of the inTurn list. The body at the end belongs to the edit, the
    // last request.
    call: async (exchange) => {
      // A stop loss in hedged mode is an exit, so reduce_only is added even though the caller does
      // not mention it.
      const hedged = { stopLossPrice: 95, hedged: true };
      // The empty stopLossPrice must count as absent, otherwise it would clash with
      // takeProfitPrice. The direction is given so that this sale also ends up with rule 2 and can
      // share the expected trigger.
      const unnamed = { ...hedged, stopLossPrice: '', takeProfitPrice: 95, triggerDirection: 'descending' };
      await exchange.createOrder(swap, 'market', 'sell', 3, undefined, hedged);
      // An empty reduceOnly is no answer, so the flag is still added as true.
      await exchange.createOrder(swap, 'market', 'sell', 3, undefined, { ...unnamed, reduceOnly: '' });
      // An explicit false is an answer and is kept.
      await exchange.createOrder(swap, 'market', 'sell', 3, undefined, { ...hedged, reduceOnly: false });
      // A bare triggerPrice may just as well open a position, so nothing is assumed about
      // reducing.
      await exchange.createOrder(swap, 'market', 'sell', 3, undefined, { triggerPrice: 95, hedged: true });
      // Without hedged mode the size alone says enough, and the flag is left out.
      await exchange.createOrder(swap, 'market', 'sell', 3, undefined, { stopLossPrice: 95 });
      // The hedged parameter must not leak into the body of an edit; the side still matters there,
      // as it makes the size -2.
      await exchange.editOrder('3', swap, 'limit', 'sell', 2, 100, { hedged: true });
    },
    dialogue: {
      'POST /api/v4/futures/usdt/price_orders': inTurn(
        waitingSale({ reduce_only: true }),
        waitingSale({ reduce_only: true }),
        waitingSale({ reduce_only: false }),
        waitingSale({}),
        waitingSale({}),
      ),
      'PUT /api/v4/futures/usdt/orders/3': { id: 3 },
    },
    body: { currency_pair: 'BTC_USDT', account: 'futures', price: '100', size: -2 },
  },
  'what closes a position once a price is reached says so within the order': {
    // For a waiting order, close and auto_size belong to the inner order under "initial", not
    // beside the trigger. The side is empty here, so the direction has to be given to get rule 2.
    call: (exchange) =>
      exchange.closePosition(swap, '', {
        triggerPrice: 95,
        triggerDirection: 'descending',
        auto_size: 'close_long',
      }),
    dialogue: { 'POST /api/v4/futures/usdt/price_orders': { id: 3 } },
    body: {
      initial: {
        contract: 'BTC_USDT',
        size: 0,
        price: '0',
        tif: 'ioc',
        close: true,
        auto_size: 'close_long',
      },
      trigger: { price_type: 0, price: '95', rule: 2 },
    },
  },
  'without a side only the direction tells what it waits for': {
    // A stop loss for a long position waits for a fall, one for a short position for a rise. With
    // neither side nor direction the adapter cannot choose, and asks instead of guessing.
    call: (exchange) => exchange.closePosition(swap, undefined, { stopLossPrice: 95 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'isolated margin has its own account beside a unified one, also for an order that waits': {
    // The margin mode given with the call takes precedence over the unified setting, so the
    // account is "margin" here. On spot the trigger rule is a comparison sign: a sale at 95 waits
    // for "<=".
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 1, 90, { triggerPrice: 95, marginMode: 'isolated' }),
    settings: unified,
    dialogue: { 'POST /api/v4/spot/price_orders': { id: 3 } },
    body: {
      put: { type: 'limit', account: 'margin', side: 'sell', price: '90', amount: '1', time_in_force: 'gtc' },
      market: 'BTC_USDT',
      trigger: { price: '95', rule: '<=', expiration: 86400 },
    },
  },
  'while cross margin is that of the unified one': {
    // Only the account is compared, since the remaining fields are those of the isolated case.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 1, 90, { triggerPrice: 95, marginMode: 'cross' }),
    settings: unified,
    dialogue: { 'POST /api/v4/spot/price_orders': { id: 3 } },
    body: expect.objectContaining({ put: expect.objectContaining({ account: 'unified' }) }),
  },
  'a given direction says otherwise': {
    // A sale would wait for "<=" by default; the ascending direction turns this into ">=". Waiting
    // spot orders also differ from plain ones in two names: the account is "normal" instead of
    // "spot", and the client id goes into the trigger as a1, without the t- prefix.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 1, 111, {
        triggerPrice: 110,
        triggerDirection: 'ascending',
        clientOrderId: 'a1',
      }),
    dialogue: { 'POST /api/v4/spot/price_orders': { id: 3 } },
    body: {
      put: {
        type: 'limit',
        account: 'normal',
        side: 'sell',
        price: '111',
        amount: '1',
        time_in_force: 'gtc',
      },
      market: 'BTC_USDT',
      trigger: { price: '110', rule: '>=', expiration: 86400, text: 'a1' },
    },
  },
  'a market buy that waits is counted in coins, and needs no price': {
    // Unlike a plain market buy, the waiting one sends the 2 coins as they are, so there is
    // nothing to multiply by a price. The answer must be read the same way: dividing its amount by
    // a price would give a wrong number of coins.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 2, undefined, { triggerPrice: 49 }),
    dialogue: {
      'POST /api/v4/spot/price_orders': {
        id: 3,
        market: 'BTC_USDT',
        put: { type: 'market', side: 'buy', amount: '2', price: '0', account: 'normal' },
        trigger: { price: '49', rule: '>=' },
      },
    },
    body: {
      put: { type: 'market', account: 'normal', side: 'buy', amount: '2', time_in_force: 'ioc' },
      market: 'BTC_USDT',
      trigger: { price: '49', rule: '>=', expiration: 86400 },
    },
    returns: { amount: 2, remaining: 2, filled: 0, cost: 0 },
  },
  'what it may spend cannot be told, and is not taken for coins': {
    // Both calls mean 100 as money: the first through a cost, the second by saying that no price
    // is required. Sent as they are, they would order 100 coins, so both must fail before a
    // request is made.
    call: async (exchange) => {
      const waiting = { triggerPrice: 49 };
      const byAmount = { ...waiting, createMarketBuyOrderRequiresPrice: false };
      return [
        await failureOf(exchange.createMarketBuyOrderWithCost('BTC/USDT', 100, waiting)),
        await failureOf(exchange.createOrder('BTC/USDT', 'market', 'buy', 100, undefined, byAmount)),
      ];
    },
    dialogue: {},
    returns: [
      'NotSupported: gate createOrder() does not support the parameter cost for this order',
      expect.stringMatching(/^NotSupported: gate createOrder\(\) counts a market buy that waits in coins/),
    ],
  },
  'one order cannot wait for two prices': {
    // A triggerPrice is treated like a stop loss here, which is why the message speaks of
    // stopLossPrice although the caller gave triggerPrice.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 1, 90, { triggerPrice: 95, takeProfitPrice: 100 }),
    dialogue: {},
    throws: new ExchangeError('gate createOrder() stopLossPrice and takeProfitPrice cannot both be defined'),
  },
  'a market order cannot stay open': {
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 1, undefined, { timeInForce: 'GTC' }),
    dialogue: {},
    throws: new ExchangeError('gate createOrder () timeInForce for market order can only be "FOK" or "IOC"'),
  },
  'an order that waits can neither be post-only nor all or nothing': {
    // One call is for a contract and one for spot, because their waiting orders go to different
    // endpoints and the refusal has to hold for both.
    call: async (exchange) => [
      await failureOf(
        exchange.createOrder(swap, 'limit', 'buy', 1, 90, { triggerPrice: 95, postOnly: true }),
      ),
      await failureOf(
        exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 90, { triggerPrice: 95, timeInForce: 'FOK' }),
      ),
    ],
    dialogue: {},
    returns: Array(2).fill('NotSupported: gate createOrder() trigger orders can only be GTC or IOC'),
  },
  'one order of a batch is refused, and nobody knows of another': {
    // The three answers stand for placed, refused and unknown. BALANCE_NOT_ENOUGH is a definite
    // refusal and gives "rejected", whereas after INTERNAL the order may exist, so its status
    // stays undefined and a caller cannot mistake it for a failure. The first order has no text,
    // and the body pattern shows that one is generated for it, which lets every order of the batch
    // be told apart.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 10 },
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 2, price: 10, params: { text: 't2' } },
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 2, price: 10, params: { text: 't3' } },
      ]),
    dialogue: {
      'POST /api/v4/spot/batch_orders': [
        { succeeded: true, id: '1', currency_pair: 'BTC_USDT', status: 'open', create_time: '1735787045' },
        { succeeded: false, text: 't-t2', label: 'BALANCE_NOT_ENOUGH' },
        { succeeded: false, text: 't-t3', label: 'INTERNAL', message: 'Please try again later' },
      ],
    },
    body: /^\[\{"currency_pair":"BTC_USDT","type":"limit","account":"spot","side":"buy","amount":"1","price":"10","text":"t-\w{16}"\},\{.*"text":"t-t2"\},\{.*"text":"t-t3"\}\]$/,
    returns: [
      { id: '1', status: 'open', timestamp: 1735787045000 },
      { clientOrderId: 't-t2', status: 'rejected' },
      { clientOrderId: 't-t3', status: undefined },
    ],
  },
  'a batch takes no triggers, also not for all of its orders': {
    // The trigger stands in the parameters common to the batch, not in an order, so a check of the
    // single orders alone would miss it.
    call: (exchange) =>
      exchange.createOrders([{ symbol: swap, type: 'limit', side: 'buy', amount: 1, price: 10 }], {
        stopPrice: 9,
      }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an order is edited by its client id; the fields travel twice': {
    // With an empty id the client id takes its place in the path: a/1 gets its prefix and its
    // slash is encoded as %2F, since a bare slash would make another path. The fields are expected
    // in the query as well as in the body. The signature covers both, so reordering the fields
    // changes the expected sign.
    call: (exchange) =>
      exchange.editOrder('', 'BTC/USDT', 'limit', 'buy', 1.5, 101, { clientOrderId: 'a/1' }),
    dialogue: {
      'PATCH /api/v4/spot/orders/t-a%2F1?currency_pair=BTC_USDT&account=spot&price=101&amount=1.5': {
        id: '7',
      },
    },
    body: { currency_pair: 'BTC_USDT', account: 'spot', price: '101', amount: '1.5' },
    headers: {
      sign: '60050c177e55745ba508dc8712e00a8b9519935224978e46f504f4c286688639e7d67550b2c76141d036ea047f653efd40e6081abd07ad7d2d799657486c8909',
    },
  },
  'a new size without a side would make a purchase of a sale': {
    // The size of a contract order carries its side as a sign. Without one, 2 would be sent as
    // positive and turn a sale into a buy.
    call: (exchange) => exchange.editOrder('1', 'BTC/USDT:USDT', 'limit', '', 2, 100),
    dialogue: {},
    throws: new ArgumentsRequired('gate editOrder() requires a side argument, one of (buy, sell)'),
  },
  'dated contracts cannot be edited': {
    call: (exchange) => exchange.editOrder('1', dated, 'limit', 'buy', 1, 100),
    dialogue: {},
    throws: new NotSupported('gate editOrder() does not support future markets'),
  },
  'a trigger order is found without its pair': {
    // The id alone makes the path, and no currency_pair is added to the query; the symbol is read
    // from the market field of the answer. An order still open has filled nothing, so its cost is
    // 0 and all of its amount remains.
    call: (exchange) => exchange.fetchOrder('3', 'BTC/USDT', { trigger: true }),
    dialogue: {
      'GET /api/v4/spot/price_orders/3': {
        id: 3,
        market: 'BTC_USDT',
        put: {
          type: 'limit',
          side: 'buy',
          price: '10',
          amount: '2',
          account: 'normal',
          time_in_force: 'gtc',
        },
        trigger: { price: '9', rule: '<=' },
        status: 'open',
        ctime: 1735787045,
      },
    },
    returns: {
      symbol: 'BTC/USDT',
      side: 'buy',
      triggerPrice: 9,
      amount: 2,
      remaining: 2,
      cost: 0,
      status: 'open',
    },
  },
  'what a stop has filled is told by the order that it has placed': {
    // A trigger that fired has only placed another order, and its own record does not say how that
    // one fared. The fills are therefore undefined and not guessed as 2 or 0. One that expired
    // placed nothing, so there 0 filled and 2 remaining are certain.
    call: async (exchange) => [
      await exchange.fetchOrder('3', 'BTC/USDT', { trigger: true }),
      ...(await exchange.fetchClosedOrders(swap, undefined, undefined, { trigger: true })),
    ],
    dialogue: {
      'GET /api/v4/spot/price_orders/3': {
        id: 3,
        market: 'BTC_USDT',
        put: { type: 'market', side: 'sell', price: '0', amount: '2', account: 'normal' },
        trigger: { price: '9', rule: '<=' },
        status: 'finish',
        fired_order_id: 99,
      },
      'GET /api/v4/futures/usdt/price_orders?contract=BTC_USDT&status=finished': [
        { ...waitingStop, finish_as: 'succeeded' },
        { ...waitingStop, finish_as: 'expired' },
      ],
    },
    returns: [
      { status: 'closed', amount: 2, filled: undefined, remaining: undefined, cost: undefined },
      { status: 'closed', amount: 2, filled: undefined, remaining: undefined, cost: undefined },
      { status: 'canceled', amount: 2, filled: 0, remaining: 2 },
    ],
  },
  'open spot orders come in groups': {
    // Each group holds the orders of one pair; they have to be flattened into a single list.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'GET /api/v4/spot/open_orders?account=spot&status=open&limit=100': [
        { currency_pair: 'BTC_USDT', orders: [{ id: '1', currency_pair: 'BTC_USDT', create_time_ms: 1 }] },
        { currency_pair: 'ETH_USDT', orders: [{ id: '2', currency_pair: 'ETH_USDT', create_time_ms: 2 }] },
      ],
    },
    returns: [
      { id: '1', symbol: 'BTC/USDT' },
      { id: '2', symbol: 'ETH/USDT' },
    ],
  },
  'who turns their pages gets all of each: the limit is that of every pair': {
    // The limit of 1 counts per pair, so one page may hold more orders than that. Cutting the
    // result to 1 would drop order 2, and the next page would not bring it back.
    call: (exchange) => exchange.fetchOpenOrders(undefined, undefined, 1, { page: 2 }),
    dialogue: {
      'GET /api/v4/spot/open_orders?account=spot&status=open&limit=1&page=2': [
        { currency_pair: 'BTC_USDT', orders: [{ id: '1', currency_pair: 'BTC_USDT', create_time_ms: 1 }] },
        { currency_pair: 'ETH_USDT', orders: [{ id: '2', currency_pair: 'ETH_USDT', create_time_ms: 2 }] },
      ],
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'orders of all contracts cost what their contracts are worth': {
    // Contracts are counted, not coins: 5 - 3 = 2 are filled, and the cost is 2 * 0.01 * 99 =
    // 1.98, taken at the fill price and not at the limit of 100.
    call: (exchange) => exchange.fetchOpenOrders(undefined, undefined, undefined, { type: 'swap' }),
    dialogue: {
      'GET /api/v4/futures/usdt/orders?status=open&limit=1000': [
        { id: 1, contract: 'BTC_USDT', size: 5, left: 3, price: '100', fill_price: '99', tif: 'gtc' },
      ],
    },
    returns: [{ symbol: swap, filled: 2, cost: 1.98 }],
  },
  'an order that was removed is canceled; one that closes a position has no size to tell its side': {
    // The status "finished" is the same for all three, so finish_as decides: "filled" gives
    // closed, while "liquidated" and "stp" give canceled, even when 5 - 3 = 2 contracts were
    // filled before. A size of 0 has no sign, so the side stays undefined.
    call: (exchange) => exchange.fetchClosedOrders(swap),
    dialogue: {
      'GET /api/v4/futures/usdt/orders?contract=BTC_USDT&status=finished': [
        { id: 1, contract: 'BTC_USDT', size: 5, left: 3, finish_as: 'liquidated', status: 'finished' },
        { id: 2, contract: 'BTC_USDT', size: -5, left: 5, finish_as: 'stp', status: 'finished' },
        { id: 3, contract: 'BTC_USDT', size: 0, left: 0, finish_as: 'filled', status: 'finished' },
      ],
    },
    returns: [
      { status: 'canceled', side: 'buy', filled: 2 },
      { status: 'canceled', side: 'sell' },
      { status: 'closed', side: undefined },
    ],
  },
  'closed contract orders since a time have an endpoint of their own, which gives the newest': {
    // The answer starts with the newest order, but a caller who gives a time wants the oldest ones
    // after it. Asking for just 2 would yield orders 3 and 2, so 1000 are requested and cut to 1
    // and 2 after sorting. The time goes out in whole seconds, 1735787045678 becoming 1735787045.
    call: (exchange) => exchange.fetchClosedOrders(swap, 1735787045678, 2),
    dialogue: {
      'GET /api/v4/futures/usdt/orders_timerange?contract=BTC_USDT&from=1735787045&limit=1000': [
        { id: 3, contract: 'BTC_USDT', create_time: 1735787049 },
        { id: 2, contract: 'BTC_USDT', create_time: 1735787048 },
        { id: 1, contract: 'BTC_USDT', create_time: 1735787047 },
      ],
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'which other products lack': {
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', 1, 5, { historical: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'only the trades of the order': {
    // The query already names the order, yet the trade of order 8 in the answer must still be
    // dropped. The caller's limit of 1 is applied to what is left, while the request asks for
    // 1000.
    call: (exchange) => exchange.fetchOrderTrades('7', swap, undefined, 1),
    dialogue: {
      'GET /api/v4/futures/usdt/my_trades_timerange?contract=BTC_USDT&limit=1000&order_id=7': [
        { trade_id: '1', order_id: '7', contract: 'BTC_USDT', size: 1, price: '1', create_time: 1 },
        { trade_id: '2', order_id: '8', contract: 'BTC_USDT', size: 1, price: '1', create_time: 2 },
      ],
    },
    returns: [{ id: '1' }],
  },
  'a margin order is cancelled in its account': {
    // The type picks the account in the query. The spelling "cancelled" in the answer is turned
    // into the unified "canceled".
    call: (exchange) => exchange.cancelOrder('t-x', 'BTC/USDT', { type: 'margin' }),
    dialogue: {
      'DELETE /api/v4/spot/orders/t-x?account=margin&currency_pair=BTC_USDT': {
        id: '1',
        status: 'cancelled',
      },
    },
    returns: { status: 'canceled' },
  },
  'a contract order is never looked for among others': {
    // The market of the symbol decides the endpoint, so the contradicting type is ignored and the
    // request goes to the delivery contracts.
    call: (exchange) => exchange.cancelOrder('5', dated, { type: 'spot' }),
    dialogue: { 'DELETE /api/v4/delivery/usdt/orders/5?contract=BTC_USDT_20250328': { id: '5' } },
  },
  'an order that is gone is not there to be cancelled': {
    call: (exchange) => exchange.cancelOrder('5', 'BTC/USDT'),
    dialogue: { 'DELETE /api/v4/spot/orders/5?*': reply({ status: 400, body: { label: 'ORDER_CLOSED' } }) },
    throws: new OrderNotFound('gate {"label":"ORDER_CLOSED"}'),
  },
  'lists of ids are those of plain orders': {
    // Each call uses a different name for the same wish: trigger, is_stop_order and stop. All
    // three must be noticed, or the ids would be sent as those of plain orders.
    call: async (exchange) => [
      await failureOf(exchange.cancelOrders(['5'], swap, { trigger: true })),
      await failureOf(exchange.cancelOrders(['5'], 'BTC/USDT', { is_stop_order: true })),
      await failureOf(exchange.cancelOrdersForSymbols([{ id: '5', symbol: 'BTC/USDT' }], { stop: true })),
    ],
    dialogue: {},
    returns: [
      'NotSupported: gate cancelOrders() does not support trigger orders',
      'NotSupported: gate cancelOrders() does not support trigger orders',
      'NotSupported: gate cancelOrdersForSymbols() does not support trigger orders',
    ],
  },
  'open orders of contracts are picked out by their time': {
    // Neither time is sent, so the filter runs on the answer: create_time is in seconds, and 2000
    // to 3000 milliseconds keeps orders 2 and 3. The limit of 1 then takes the older one.
    call: (exchange) => exchange.fetchOpenOrders(swap, 2000, 1, { until: 3000 }),
    dialogue: {
      'GET /api/v4/futures/usdt/orders?contract=BTC_USDT&status=open&limit=1000': [4, 3, 2, 1].map(
        (time) => ({
          id: time,
          contract: 'BTC_USDT',
          create_time: time,
          size: 1,
          status: 'open',
        }),
      ),
    },
    returns: [{ id: '2' }],
  },
  'a cancellation without an id must not cancel everything': {
    // Without an id the path would end at /spot/orders, and a DELETE there is the request that
    // cancels all orders of the pair.
    call: (exchange) => exchange.cancelOrder('', 'BTC/USDT'),
    dialogue: {},
    throws: new ArgumentsRequired('gate cancelOrder() requires an id argument or clientOrderId parameter'),
  },
  'nor may one of an empty list': {
    call: (exchange) => exchange.cancelOrders([], swap),
    dialogue: {},
    throws: new ArgumentsRequired('gate cancelOrders() requires an ids argument'),
  },
  'contract orders are cancelled by a plain list of ids': {
    // The body is a bare array of strings, where spot expects objects. An id that did not succeed
    // is returned as rejected instead of failing the whole call, since the other cancellation did
    // take effect.
    call: (exchange) => exchange.cancelOrders(['111', '222'], swap),
    dialogue: {
      'POST /api/v4/futures/usdt/batch_cancel_orders': [
        { id: '111', succeeded: true },
        { id: '222', succeeded: false },
      ],
    },
    body: '["111","222"]',
    headers: {
      sign: 'ef6499932a063dfe632e3bee5660ef48b670ed9f3f095f7572494c5ba6ee6ddf0696357ef4bf0645aa2398e1bd35af5d820992e979ae94eb4b5083472425f55c',
    },
    returns: [
      { id: '111', symbol: swap },
      { id: '222', status: 'rejected' },
    ],
  },
  'spot orders by a list that names what is not the spot account': {
    // As the account is not unified here, cross margin is named "cross_margin" and not "unified".
    // Each entry repeats the pair and the account.
    call: (exchange) => exchange.cancelOrders(['111'], 'BTC/USDT', { marginMode: 'cross' }),
    dialogue: { 'POST /api/v4/spot/cancel_batch_orders': [{ id: '111', succeeded: true }] },
    body: [{ id: '111', currency_pair: 'BTC_USDT', account: 'cross_margin' }],
  },
  'all margin orders': {
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT', { type: 'margin' }),
    dialogue: { 'DELETE /api/v4/spot/orders?account=margin&currency_pair=BTC_USDT': [] },
  },
  'those of inverse contracts': {
    call: async (exchange) => {
      const inverse = { type: 'swap', subType: 'inverse' };
      // No settle currency is given, so the inverse subtype leads to the contracts settled in btc.
      await exchange.cancelAllOrders(undefined, inverse);
      // An explicit settle currency wins over the subtype.
      await exchange.cancelAllOrders(undefined, { ...inverse, settle: 'usdt' });
      // The subtype may also come from the options, which are changed only now so that the two
      // calls above depend on their parameters alone.
      exchange.options.defaultSubType = 'inverse';
      return exchange.fetchOpenOrders(undefined, undefined, undefined, { type: 'swap' });
    },
    dialogue: {
      'DELETE /api/v4/futures/btc/orders': [],
      'DELETE /api/v4/futures/usdt/orders': [],
      'GET /api/v4/futures/btc/orders?status=open&limit=1000': [{ id: 1, contract: 'BTC_USD' }],
    },
    returns: [{ id: '1' }],
  },
  'cross margin has no trigger orders': {
    call: (exchange) => exchange.cancelAllOrders(undefined, { marginMode: 'cross', trigger: true }),
    dialogue: {},
    throws: new BadRequest('gate getMarginMode() does not support trigger orders for cross margin'),
  },
});

// Restores the real clock even after a test that failed halfway, so the next one does not inherit
// a stopped clock.
afterEach(() => void vi.useRealTimers());

/** An exchange that keeps to its limits, and what it has sent. */
function pacedExchange() {
  // The clock is replaced before the exchange exists, so that its pacing is measured in fake time
  // from the start.
  vi.useFakeTimers();
  const exchange = new gate(credentials);
  const symbols = ['BTC/USDT', 'ETH/USDT', swap];
  // The id is the part before the colon with the slash replaced: both BTC/USDT and BTC/USDT:USDT
  // become BTC_USDT. Spot and contract share an id here as well, so a limiter that mixed up the
  // two would be noticed.
  exchange.setMarkets(
    symbols.map((symbol) =>
      completeMarket({ id: symbol.split(':')[0]!.replace('/', '_'), symbol }, exchange),
    ),
  );
  const sent: string[] = [];
  // Records the method and the pair found in the query. A new spot order has its pair in the body,
  // so it shows up as plain "POST" whichever market it is for. The answer needs an id, because a
  // placed order without one counts as a failure.
  exchange.fetch = async (address, method) => {
    sent.push(`${method} ${new URL(address).searchParams.get('currency_pair') ?? ''}`.trim());
    return { id: '1' };
  };
  return { exchange, sent };
}
/**
 * The const assertion makes this a tuple, which is what allows it to be spread into the arguments
 * after the symbol.
 */
const order = ['limit', 'buy', 1, 100] as const;

test('one spot market gets 10 orders and amendments a second; cancels and other markets do not wait', async () => {
  const { exchange, sent } = pacedExchange();
  // The calls are started together and not awaited, since the eleventh for BTC/USDT cannot settle
  // until the clock is moved on.
  const calls = [
    ...Array.from({ length: 9 }, () => exchange.createOrder('BTC/USDT', ...order)),
    exchange.editOrder('1', 'BTC/USDT', ...order),
    exchange.createOrder('BTC/USDT', ...order),
    exchange.cancelOrder('1', 'BTC/USDT'),
    exchange.createOrder('ETH/USDT', ...order),
    exchange.editOrder('1', swap, ...order),
  ];
  // Nine orders and one amendment use up the ten places of BTC/USDT, so its next order is held
  // back. The cancel, the ETH/USDT order and the contract edit come later in the list and still go
  // out, making 13 requests.
  await vi.advanceTimersByTimeAsync(900);
  expect(sent).toEqual([...Array(9).fill('POST'), 'PATCH BTC_USDT', 'DELETE BTC_USDT', 'POST', 'PUT']);
  // At 1200 milliseconds the second has passed, and the fourteenth request, the order held back,
  // has gone too.
  await vi.advanceTimersByTimeAsync(300);
  expect(sent).toHaveLength(calls.length);
});

test('a cancel that may be for an order that still waits goes after it, and takes no place', async () => {
  const { exchange, sent } = pacedExchange();
  // Ten of the nineteen orders leave at once and nine are left waiting, which leaves one free
  // place in the following second.
  for (let count = 0; count < 19; count++) void exchange.createOrder('BTC/USDT', ...order);
  // No order for this pair is waiting, so this cancel goes out right away.
  void exchange.cancelAllOrders('ETH/USDT');
  // A client id is known before the order is sent, so it may belong to one still in the queue.
  // Overtaking that order would cancel nothing and leave it to be placed afterwards. An id given
  // by the exchange, as in the test before, cannot belong to a waiting order.
  void exchange.cancelOrder('', 'BTC/USDT', { clientOrderId: 't-mine' });
  void exchange.cancelAllOrders('BTC/USDT');
  // Naming no pair includes BTC/USDT, so this one has to wait as well.
  void exchange.cancelAllOrders();
  void exchange.createOrder('BTC/USDT', ...order);
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toEqual([...Array(10).fill('POST'), 'DELETE ETH_USDT']);
  await vi.advanceTimersByTimeAsync(1000);
  const cancels = ['DELETE BTC_USDT', 'DELETE BTC_USDT', 'DELETE'];
  // The first eleven requests were checked above. In the next second the nine waiting orders go
  // first, then the three cancels, then the last order. That it still fits as the tenth, 9 + 1,
  // shows that the cancels used up no place.
  expect(sent.slice(11)).toEqual([...Array(9).fill('POST'), ...cancels, 'POST']);
});

test('withdrawals go out one in three seconds; neither their list nor an order waits for them', async () => {
  const { exchange, sent } = pacedExchange();
  // These call the endpoint methods directly, so the pacing must hold there and not just in the
  // unified calls.
  for (let count = 0; count < 3; count++) void exchange.privateWithdrawalsPostWithdrawals({ amount: '5' });
  void exchange.privateWalletGetWithdrawals();
  void exchange.privateSpotDeleteOrdersOrderId({ order_id: '1', currency_pair: 'BTC_USDT' });
  await vi.advanceTimersByTimeAsync(3000);
  expect(sent).toEqual(['POST', 'GET', 'DELETE BTC_USDT']);
  await vi.advanceTimersByTimeAsync(500);
  // Four and not five: the second withdrawal left after three seconds, and the third has to wait
  // three more.
  expect(sent).toHaveLength(4);
});
