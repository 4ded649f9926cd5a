/*
 * Checks how the kraken adapter places, edits, cancels and finds orders and trades. The builders
 * at the top supply the answers and the common parts of a request; a case then states the call,
 * the body it has to send and the result. Calls that could do something other than what was asked
 * are refused, and their empty dialogue shows that nothing goes out. The cases on histories turn
 * pages, where answers are given in order and the growing nonce tells which request a body belongs
 * to.
 */
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeNotAvailable,
  InsufficientFunds,
  NotSupported,
  InvalidOrder,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { kraken } from '../../../../marlix/exchanges/kraken/index.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';
import { credentials, markets } from './fixtures.ts';

const nonce = String(now);
/**
 * The answer describes the order only as a line of text, from which the adapter can read details
 * such as amount, cost and trigger. The id comes as a list with one element.
 */
const placed = (order: string) => ({
  'POST /0/private/AddOrder': { result: { descr: { order }, txid: ['O1'] } },
});
/**
 * Spread first in the expected bodies, so that a case can add fields or replace these, as the
 * purchases do with type and volume.
 */
const sent = { nonce, pair: 'XXBTZUSD', type: 'sell', volume: '0.5' };

/** Sells half a coin, and checks what goes over the wire. */
const selling = (type: string, price: number | undefined, params: Dict, body: Dict) => ({
  // The answer names no trigger, since these cases look at the request. With a trigger and a
  // limit, the trigger goes out as price and the limit as price2: 90 and 89 for the stop loss.
  // Distances are texts with a sign: 5 percent becomes '+5%', and the limit of a trailing sale
  // lies below its trigger, so 5 becomes '-5'. A sale triggered by a rising price is sent as
  // take-profit, as a falling one would be a stop loss.
  call: (exchange: kraken) => exchange.createOrder('BTC/USD', type, 'sell', 0.5, price, params),
  dialogue: placed('sell 0.5 XBTUSD @ market'),
  body: { ...sent, ...body },
  returns: { id: 'O1' },
});

/** A page of 180 orders, each opened in the second of its number. */
const closedOrders = (pairs: { [id: string]: string }) => ({
  result: {
    count: 180,
    closed: Object.fromEntries(
      Object.entries(pairs).map(([id, pair]) => [id, { opentm: 5 + Number(id.slice(1)), descr: { pair } }]),
    ),
  },
});

/** Nothing is sent. */
const refused = (call: (exchange: kraken) => unknown, error: Error = new NotSupported()) => ({
  call,
  dialogue: {},
  throws: error,
});

// The table knows three markets. Pairs beyond it, which some histories contain, have to be named
// from their raw id.
testAdapter(kraken, credentials, markets, {
  'a limit order is signed': {
    // The price is cut to the step of 0.1, and the result reports the 60000.1 that was sent, not
    // the 60000.12 asked for. The signature covers the nonce and the encoded form, so the body is
    // compared as text: another order of fields would make another signature.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'limit', 'buy', 0.5, 60000.12, { clientOrderId: 'c1' }),
    dialogue: placed('buy 0.50000000 XXBTZUSD @ limit 60000.1'),
    body: `nonce=${nonce}&pair=XXBTZUSD&type=buy&ordertype=limit&volume=0.5&price=60000.1&cl_ord_id=c1`,
    headers: {
      'api-key': 'key',
      'api-sign': 'DJx+pRaEbTPoBFfk7lc5xvf1CzzWjxclwepkKJEVNNmlZczGWfKd/Yle+d9FesT6DFCI2vVzmzAs3gDh67dcgA==',
      'content-type': 'application/x-www-form-urlencoded',
    },
    returns: { id: 'O1', symbol: 'BTC/USD', side: 'buy', type: 'limit', amount: 0.5, price: 60000.1 },
  },
  'a batch is signed as JSON': {
    // A list of ids is sent as JSON instead of a form, and the signature has to be taken over
    // exactly that text. The answer gives a count but no ids, so the result holds one entry with
    // the raw answer.
    call: (exchange) => exchange.cancelOrders(['O1', 'O2']),
    dialogue: { 'POST /0/private/CancelOrderBatch': { result: { count: '2' } } },
    body: `{"nonce":"${nonce}","orders":["O1","O2"]}`,
    headers: {
      'api-sign': 'uOlz3w7oJWrZgWqYRgWNazE6QzpjGQnwHZA3axW4pm2d32iVh2ssMDeCngvz/QFiR2N6kmTEGfCPDNIyHrPgmA==',
      'content-type': 'application/json',
    },
    returns: [{ info: { result: { count: '2' } } }],
  },
  "so is one of the caller's own ids": {
    // With client ids alone the list called orders is left out of the body altogether.
    call: (exchange) => exchange.cancelOrders([], 'BTC/USD', { cl_ord_ids: ['c1', 'c2'] }),
    dialogue: { 'POST /0/private/CancelOrderBatch': { result: { count: 2 } } },
    body: `{"nonce":"${nonce}","cl_ord_ids":["c1","c2"]}`,
  },
  'none of which may be empty': refused(
    (exchange) => exchange.cancelOrders([], 'BTC/USD', { cl_ord_ids: ['c1', ''] }),
    new ArgumentsRequired(),
  ),
  'a market order by cost names what is spent, and so does its answer': {
    // The cost of 100.19 is cut to the price step, 100.1, and goes out as volume. The flag viqc
    // tells the exchange that this volume counts quote currency; without it 100.1 coins would be
    // bought. It is added to the caller's own flag instead of replacing it. The amount stays
    // undefined, as it is unknown before the order is filled.
    call: (exchange) => exchange.createMarketBuyOrderWithCost('BTC/USD', 100.19, { oflags: 'fcib' }),
    dialogue: placed('buy 100.1 XXBTZUSD @ market'),
    body: { ...sent, type: 'buy', ordertype: 'market', volume: '100.1', oflags: 'fcib,viqc' },
    returns: { cost: 100.1, amount: undefined },
  },
  'a stop loss with a limit': selling(
    'limit',
    89,
    { stopLossPrice: 90 },
    { ordertype: 'stop-loss-limit', price: '90', price2: '89' },
  ),
  'a take profit': selling(
    'market',
    undefined,
    { takeProfitPrice: 99 },
    { ordertype: 'take-profit', price: '99' },
  ),
  'a trigger that the price rises to': selling(
    'market',
    undefined,
    { triggerPrice: 99, triggerDirection: 'ascending' },
    { ordertype: 'take-profit', price: '99' },
  ),
  'a market order that waits must tell which way, or might be filled at once': refused(
    (exchange) => exchange.createOrder('BTC/USD', 'market', 'buy', 1, undefined, { triggerPrice: 90 }),
    new ArgumentsRequired(),
  ),
  'an order on margin names its leverage, for the exchange knows no margin mode': selling(
    'limit',
    90,
    { marginMode: 'cross', leverage: 2 },
    { ordertype: 'limit', price: '90', leverage: '2' },
  ),
  "without it, the user's own coins would be sold": refused(
    (exchange) => exchange.createOrder('BTC/USD', 'market', 'sell', 1, undefined, { marginMode: 'cross' }),
    new ArgumentsRequired('kraken createOrder() requires the parameter leverage for an order on margin'),
  ),
  'in a batch, too': refused(
    (exchange) =>
      exchange.createOrders([{ symbol: 'BTC/USD', type: 'market', side: 'sell', amount: 1 }], {
        marginMode: 'cross',
      }),
    new ArgumentsRequired('kraken createOrders() requires the parameter leverage for an order on margin'),
  ),
  'a trailing percentage': selling(
    'market',
    undefined,
    { trailingPercent: 5 },
    { ordertype: 'trailing-stop', trigger: 'last', price: '+5%' },
  ),
  'a trailing amount with a limit': selling(
    'limit',
    undefined,
    { trailingAmount: 10, trailingLimitAmount: 5 },
    { ordertype: 'trailing-stop-limit', trigger: 'last', price: '+10', price2: '-5' },
  ),
  'an iceberg has a limit too': selling(
    'iceberg',
    90,
    { displayvol: 0.1 },
    { ordertype: 'iceberg', price: '90', displayvol: '0.1' },
  ),
  'a limit that keeps its distance': selling(
    'limit',
    undefined,
    { price: '+5%' },
    { ordertype: 'limit', price: '+5%' },
  ),
  'an order that may only add to the book and closes itself': selling(
    'limit',
    90,
    {
      timeInForce: 'PO',
      oflags: 'fcib',
      reduceOnly: true,
      close: { ordertype: 'stop-loss-limit', price: 95.04, price2: '+10' },
    },
    {
      ordertype: 'limit',
      price: '90',
      oflags: 'fcib,post',
      reduce_only: 'true',
      'close[ordertype]': 'stop-loss-limit',
      'close[price]': '95',
      'close[price2]': '+10',
    },
  ),
  'a stop order must not go out as a plain market order': {
    // Checks the conversion in both directions: 90 goes out as the price of a stop-loss order, and
    // the text of the answer is read back as a trigger. It may not appear as price, which would
    // suggest a limit, and the words on leverage behind it may not disturb the reading.
    call: (exchange) => exchange.createStopMarketOrder('BTC/USD', 'sell', 0.5, 90),
    dialogue: placed('sell 0.50000000 XXBTZUSD @ stop loss 90.0 with 2:1 leverage'),
    body: { ...sent, ordertype: 'stop-loss', price: '90' },
    returns: { type: 'market', side: 'sell', stopLossPrice: 90, triggerPrice: 90, price: undefined },
  },
  'orders of a batch keep their own parameters, and have those of the batch': {
    // An order's own params win over those of the batch: the first keeps userref 7, the second
    // takes 8. Fields like stptype are copied into each order, while deadline stands once beside
    // the list. The batch's type 'margin' must not overwrite the type of an order, and
    // maxRetriesOnFailure is a setting for the adapter that is not sent. In JSON userref and
    // reduce_only stay a number and a boolean, where a form would have text.
    call: (exchange) =>
      exchange.createOrders(
        [
          {
            symbol: 'BTC/USD',
            type: 'limit',
            side: 'buy',
            amount: 1,
            price: 90,
            params: { userref: 7, reduceOnly: true },
          },
          { symbol: 'BTC/USD', type: 'market', side: 'buy', params: { cost: 50 } },
        ],
        {
          userref: 8,
          stptype: 'cancel-both',
          deadline: '2025-01-02T03:04:15Z',
          type: 'margin',
          maxRetriesOnFailure: 1,
        },
      ),
    dialogue: {
      'POST /0/private/AddOrderBatch': {
        result: {
          orders: [
            { txid: 'O1', descr: { order: 'buy 1 XXBTZUSD @ limit 90.0' } },
            { txid: 'O2', descr: { order: 'buy 50 XXBTZUSD @ market' } },
          ],
        },
      },
    },
    body: {
      nonce,
      pair: 'XXBTZUSD',
      deadline: '2025-01-02T03:04:15Z',
      orders: [
        {
          pair: 'XXBTZUSD',
          type: 'buy',
          ordertype: 'limit',
          volume: '1',
          price: '90',
          userref: 7,
          stptype: 'cancel-both',
          reduce_only: true,
        },
        {
          pair: 'XXBTZUSD',
          type: 'buy',
          ordertype: 'market',
          volume: '50',
          oflags: 'viqc',
          userref: 8,
          stptype: 'cancel-both',
        },
      ],
    },
    returns: [
      { id: 'O1', amount: 1 },
      { id: 'O2', cost: 50 },
    ],
  },
  'an order that has an id of its own gets none from its batch': {
    // The userref of the batch goes to the first order alone. The other two bring a client id, in
    // either spelling, and would otherwise carry two marks at once.
    call: (exchange) => {
      const order = { symbol: 'BTC/USD', type: 'limit', side: 'buy', amount: 1, price: 90 };
      // Makes two orders from the same base, which differ only in how they spell the client id.
      const named = [{ clientOrderId: 'c1' }, { cl_ord_id: 'c2' }].map((params) => ({ ...order, params }));
      return exchange.createOrders([order, ...named], { userref: 7 });
    },
    dialogue: {
      'POST /0/private/AddOrderBatch': {
        result: { orders: [{ txid: 'O1' }, { txid: 'O2' }, { txid: 'O3' }] },
      },
    },
    body: {
      nonce,
      pair: 'XXBTZUSD',
      orders: [{ userref: 7 }, { cl_ord_id: 'c1' }, { cl_ord_id: 'c2' }].map((id) => ({
        pair: 'XXBTZUSD',
        type: 'buy',
        ordertype: 'limit',
        volume: '1',
        price: '90',
        ...id,
      })),
    },
  },
  'the refused order of a batch stays beside the one that was placed': {
    // Throwing here would hide that O1 is live, so the refusal becomes a rejected entry at its
    // place in the list. Its answer holds nothing but the error, so the symbol has to come from
    // the request.
    call: (exchange) => {
      const order = { symbol: 'BTC/USD', type: 'limit', side: 'buy', amount: 1, price: 90 };
      return exchange.createOrders([order, order]);
    },
    dialogue: {
      'POST /0/private/AddOrderBatch': {
        result: { orders: [{ txid: 'O1' }, { error: 'EOrder:Insufficient funds' }] },
      },
    },
    returns: [{ id: 'O1' }, { status: 'rejected', symbol: 'BTC/USD' }],
  },
  'a batch that is wholly refused raises': {
    // With no order placed there is nothing to report beside the refusals, and the class of the
    // error follows from their text.
    call: (exchange) => {
      const order = { symbol: 'BTC/USD', type: 'market', side: 'buy', amount: 1 };
      return exchange.createOrders([order, order]);
    },
    dialogue: {
      'POST /0/private/AddOrderBatch': {
        result: {
          orders: [{ error: 'EOrder:Insufficient funds' }, { error: 'EOrder:Insufficient funds' }],
        },
      },
    },
    throws: new InsufficientFunds(''),
  },
  'one order is no batch': {
    // A single order goes through AddOrder as a form, so its userref is the text '7'. The params
    // of the batch are merged into it: deadline and timeinforce are added, but userref 9 gives way
    // to the order's own 7. The result is still a list.
    call: (exchange) =>
      exchange.createOrders(
        [{ symbol: 'BTC/USD', type: 'market', side: 'buy', params: { cost: 50, userref: 7 } }],
        { deadline: '2025-01-02T03:04:15Z', timeinforce: 'IOC', userref: 9 },
      ),
    dialogue: placed('buy 50 XXBTZUSD @ market'),
    body: {
      ...sent,
      type: 'buy',
      ordertype: 'market',
      volume: '50',
      oflags: 'viqc',
      userref: '7',
      deadline: '2025-01-02T03:04:15Z',
      timeinforce: 'IOC',
    },
    returns: [{ id: 'O1', cost: 50 }],
  },
  'but no refusal hides that another order may have been placed': {
    // The first order was refused for certain, but an elapsed deadline leaves the fate of the
    // second open. The less certain error is raised, because a caller who sees InsufficientFunds
    // might simply send both again.
    call: (exchange) => {
      const order = { symbol: 'BTC/USD', type: 'limit', side: 'buy', amount: 1, price: 90 };
      return exchange.createOrders([order, order]);
    },
    dialogue: {
      'POST /0/private/AddOrderBatch': {
        result: { orders: [{ error: 'EOrder:Insufficient funds' }, { error: 'EService:Deadline elapsed' }] },
      },
    },
    throws: new ExchangeNotAvailable(''),
  },
  'a take profit is not sent as a stop loss': {
    // A plain triggerPrice would lead to a stop-loss order here, which contradicts the type that
    // the caller named. For a sale at 120 the difference matters: a stop loss triggers on the way
    // down, a take profit on the way up.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'take-profit', 'sell', 1, undefined, { triggerPrice: 120 }),
    dialogue: {},
    throws: new NotSupported('kraken createOrder() cannot place a take-profit order as stop-loss'),
  },
  'a sale is not placed by what it brings in': refused((exchange) =>
    exchange.createMarketOrderWithCost('BTC/USD', 'sell', 100),
  ),
  'nor a purchase with borrowed money by its cost': refused((exchange) =>
    exchange.createMarketBuyOrderWithCost('BTC/USD', 100, { leverage: 2 }),
  ),
  'nor one that waits': refused((exchange) =>
    exchange.createMarketBuyOrderWithCost('BTC/USD', 100, { triggerPrice: 90 }),
  ),
  'no single order of a batch is a mere check': refused((exchange) => {
    // One order of the two asks for validate, which would have it checked but not placed. The
    // batch is refused as a whole, so the plain order beside it is not sent either.
    const order = { symbol: 'BTC/USD', type: 'market', side: 'buy', amount: 1 };
    return exchange.createOrders([order, { ...order, params: { validate: true } }]);
  }),
  'the distance of a limit cannot be changed': refused((exchange) =>
    exchange.editOrder('O1', 'BTC/USD', 'market', 'sell', 1, undefined, { trailingLimitAmount: 5 }),
  ),
  'orders of different markets make no batch': {
    // The pair stands once for the whole batch in the body, so two markets do not fit into one
    // request.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'BTC/USD', type: 'market', side: 'buy', amount: 1 },
        { symbol: 'ETH/USDT', type: 'market', side: 'buy', amount: 1 },
      ]),
    dialogue: {},
    throws: new BadRequest('kraken createOrders() requires all orders to have the same symbol'),
  },
  'a refused order': {
    // Shows the EOrder prefix on a real order call; the message keeps the raw answer.
    call: (exchange) => exchange.createOrder('BTC/USD', 'market', 'buy', 1),
    dialogue: { 'POST /0/private/AddOrder': { error: ['EOrder:Order minimum not met'] } },
    throws: new InvalidOrder('kraken {"error":["EOrder:Order minimum not met"]}'),
  },
  'an order edited by its client id; a trailing distance is no price': {
    // The price is cut from 80.04 to 80 and sent as limit_price, while the trailing distance goes
    // into trigger_price as '+5%'. The answer's amend_id names the change and not the order, so it
    // may not turn up as the id of the result.
    call: (exchange) =>
      exchange.editOrder('', 'BTC/USD', 'limit', 'buy', 2, 80.04, {
        clientOrderId: 'c1',
        trailingPercent: 5,
      }),
    dialogue: { 'POST /0/private/AmendOrder': { result: { amend_id: 'A1' } } },
    body: { nonce, cl_ord_id: 'c1', order_qty: '2', limit_price: '80', trigger_price: '+5%' },
    returns: { id: undefined, clientOrderId: 'c1', postOnly: undefined },
  },
  'an edited order keeps its id': {
    // The answer holds no order id, so the one given by the caller is carried over. Taking A1
    // instead would make later lookups fail.
    call: (exchange) => exchange.editOrder('O1', 'BTC/USD', 'limit', 'buy', 2, 80),
    dialogue: { 'POST /0/private/AmendOrder': { result: { amend_id: 'A1' } } },
    returns: { id: 'O1' },
  },
  'cancelling an order that is not there': {
    // This error text is mapped according to the call: it matches the EOrder prefix too, but a
    // missing order has a class of its own, and the message names the method.
    call: (exchange) => exchange.cancelOrder('O9'),
    dialogue: { 'POST /0/private/CancelOrder': { error: ['EOrder:Unknown order'] } },
    body: { nonce, txid: 'O9' },
    throws: new OrderNotFound('kraken cancelOrder() error {"error":["EOrder:Unknown order"]}'),
  },
  'cancelling all orders of a market spares those of others': {
    // The open orders are fetched first and filtered by pair, then the ids that remain are
    // cancelled in a second request, hence now + 1. O2 belongs to ETHUSDT and must not be in that
    // list.
    call: (exchange) => exchange.cancelAllOrders('BTC/USD'),
    dialogue: {
      'POST /0/private/OpenOrders': {
        result: {
          open: { O1: { descr: { pair: 'XXBTZUSD' } }, O2: { descr: { pair: 'ETHUSDT' } } },
        },
      },
      'POST /0/private/CancelOrderBatch': reply({
        expects: { body: { nonce: String(now + 1), orders: ['O1'] } },
        body: { result: { count: 1 } },
      }),
    },
  },
  'the timer of a cancellation counts in seconds': {
    // The caller gives milliseconds: 60000 / 1000 = 60. Sent unchanged, the timer would run for
    // more than sixteen hours.
    call: (exchange) => exchange.cancelAllOrdersAfter(60000),
    dialogue: { 'POST /0/private/CancelAllOrdersAfter': {} },
    body: { nonce, timeout: '60' },
  },
  'closed orders: prices, fees and trades, also on a market that is gone': {
    // The range becomes the seconds 5 to 10, and closetime makes it count by opening times. For O1
    // the described price of 100 is the trigger and price2, 97, the limit, while the outer price
    // of 98 is the average paid. The trailing distance of O2 is no price and gives undefined.
    // XETHXXBT and ADAUSDT are in no table and are split into their two currencies by their ids.
    call: (exchange) => exchange.fetchClosedOrders(undefined, 5500, undefined, { until: 9500 }),
    dialogue: {
      'POST /0/private/ClosedOrders': {
        result: {
          closed: {
            O1: {
              status: 'closed',
              opentm: 6.5,
              vol: '2',
              vol_exec: '2',
              price: '98',
              fee: '0.1',
              oflags: 'fcib',
              descr: {
                pair: 'XETHXXBT',
                type: 'sell',
                ordertype: 'stop-loss-limit',
                price: '100',
                price2: '97',
              },
              trades: ['T1'],
            },
            O2: {
              status: 'canceled',
              opentm: 7,
              vol: '1',
              descr: { pair: 'XXBTZUSD', type: 'buy', ordertype: 'trailing-stop', price: '+5.0000%' },
            },
            O3: { opentm: 8, descr: { pair: 'ADAUSDT' } },
          },
        },
      },
    },
    body: { nonce, start: '5', end: '10', closetime: 'open' },
    returns: [
      {
        id: 'O1',
        symbol: 'ETH/BTC',
        timestamp: 6500,
        type: 'limit',
        price: 97,
        stopLossPrice: 100,
        average: 98,
        fee: { cost: 0.1, currency: 'BTC' },
        trades: [{ id: 'T1', order: 'O1' }],
      },
      { id: 'O2', symbol: 'BTC/USD', status: 'canceled', price: undefined },
      { id: 'O3', symbol: 'ADA/USDT' },
    ],
  },
  'of a purchase by cost the amount is unknown until it is closed, whatever its volume counts': {
    // After a purchase by cost, vol_exec may count quote or base currency, so the filled amount is
    // taken from cost and average price: 100 / 80000 = 0.00125 in both closed orders. The canceled
    // one filled 40 / 80000 = 0.0005, but what its whole amount would have been stays unknown. The
    // open one has a price of 0, which must lead to a filled amount of 0 and not to a division.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'POST /0/private/OpenOrders': {
        result: {
          open: Object.fromEntries(
            [
              { opentm: 1, status: 'closed', vol_exec: '100', cost: '100', price: '80000' },
              { opentm: 2, status: 'closed', vol_exec: '0.00125', cost: '100', price: '80000' },
              { opentm: 3, status: 'canceled', vol_exec: '40', cost: '40', price: '80000' },
              { opentm: 4, status: 'open', vol_exec: '0', cost: '0', price: '0' },
            ].map((raw) => [`O${raw.opentm}`, { ...raw, vol: '100', oflags: 'fciq,viqc' }]),
          ),
        },
      },
    },
    returns: [
      { amount: 0.00125, filled: 0.00125, remaining: 0, cost: 100, average: 80000 },
      { amount: 0.00125, filled: 0.00125, remaining: 0, cost: 100, average: 80000 },
      { amount: undefined, filled: 0.0005, cost: 40 },
      { amount: undefined, filled: 0, cost: 0 },
    ],
  },
  'an order is looked for by its client id among the open and the closed ones': {
    // The open orders are asked first; as none fits, a second request goes to the closed ones. Two
    // of those carry the same client id, and the newer one, O2, is returned.
    call: (exchange) => exchange.fetchOrder('', undefined, { clientOrderId: 'c1' }),
    dialogue: {
      'POST /0/private/OpenOrders': { result: { open: {} } },
      'POST /0/private/ClosedOrders': {
        result: { closed: { O2: { opentm: 2, cl_ord_id: 'c1' }, O1: { opentm: 1, cl_ord_id: 'c1' } } },
      },
    },
    body: { nonce: String(now + 1), trades: 'true', cl_ord_id: 'c1' },
    returns: { id: 'O2', clientOrderId: 'c1' },
  },
  'an order for which the caller gave neither id nor number has none': {
    // A userref of 0 stands for none and may not become the client id '0'. A real number is passed
    // on as text, and a cl_ord_id has precedence over it.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'POST /0/private/OpenOrders': {
        result: {
          open: {
            O1: { opentm: 1, userref: 0 },
            O2: { opentm: 2, userref: 7, cl_ord_id: '' },
            O3: { opentm: 3, userref: 0, cl_ord_id: 'c3' },
          },
        },
      },
    },
    returns: [
      { id: 'O1', clientOrderId: undefined },
      { id: 'O2', clientOrderId: '7' },
      { id: 'O3', clientOrderId: 'c3' },
    ],
  },
  'trades from a time on stand on the last page': {
    // Pages hold 50 entries with the newest first, so the oldest stand at the end. The first
    // answer tells the count of 51, and the next request starts at 51 − 50 = 1. Naming T51 as the
    // end keeps trades that happen meanwhile from shifting the pages.
    call: (exchange) => exchange.fetchMyTrades(undefined, 5500),
    dialogue: {
      'POST /0/private/TradesHistory': inTurn(
        { result: { count: 51, trades: { T51: { ordertxid: 'O1', time: 99 } } } },
        { result: { count: 51, trades: { T1: { ordertxid: 'O1', time: 6 } } } },
      ),
    },
    body: { nonce: String(now + 1), start: '5', end: 'T51', ofs: '1' },
    returns: [{ id: 'T1' }],
  },
  'trades of a pair that their history does not know are picked out of all': {
    // The refusal of the pair is not passed on to the caller. The request is repeated without it,
    // and the adapter picks the market's trades itself, which removes T2.
    call: (exchange) => exchange.fetchMyTrades('BTC/USD'),
    dialogue: {
      'POST /0/private/TradesHistory': inTurn(
        reply({
          expects: { body: { nonce, pair: 'XXBTZUSD' } },
          body: { error: ['EQuery:Unknown asset pair'] },
        }),
        reply({
          expects: { body: { nonce: String(now + 1) } },
          body: {
            result: {
              trades: {
                T2: { ordertxid: 'O2', pair: 'ETHUSDT', time: 2 },
                T1: { ordertxid: 'O1', pair: 'XXBTZUSD', time: 1 },
              },
            },
          },
        }),
      ),
    },
    returns: [{ id: 'T1' }],
  },
  'a start of null is none: the newest come, in one request': {
    // The cast gets null past the type check, as a caller in plain JavaScript could. Treated as a
    // number it would be 0 and start a walk from the oldest page; here no start is sent, and the
    // count of 180 causes no second request.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USD', null as never),
    dialogue: { 'POST /0/private/ClosedOrders': closedOrders({ O180: 'XXBTZUSD' }) },
    body: { nonce },
    returns: [{ id: 'O180' }],
  },
  "one market's are looked for on newer pages, until there are enough": {
    // The first answer gives the count; the walk then begins at 180 − 50 = 130 and goes on at 130
    // − 50 = 80. The page at 130 has one order of the market, O2, so another is read, and of its
    // two only O51 is needed to reach the limit of 2. The end is moved to the next second even
    // when it is a whole one: 99000 becomes 100.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USD', 5500, 2, { until: 99_000 }),
    dialogue: {
      'POST /0/private/ClosedOrders': inTurn(
        closedOrders({ O180: 'XXBTZUSD' }),
        closedOrders({ O1: 'ETHUSDT', O2: 'XXBTZUSD' }),
        reply({
          expects: {
            body: { nonce: String(now + 2), start: '5', end: '100', closetime: 'open', ofs: '80' },
          },
          body: closedOrders({ O51: 'XXBTZUSD', O52: 'XXBTZUSD' }),
        }),
      ),
    },
    returns: [{ id: 'O2' }, { id: 'O51' }],
  },
  'after some pages without any, an error tells where to go on': {
    // The request that finds the count is not charged, so paginationCalls 2 allows two pages after
    // it. The newest order read is O100, opened at 5 + 100 = 105 seconds; the time in the message
    // lies one millisecond before that, so going on from there leaves no gap. An empty list would
    // wrongly say that there are no such orders.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USD', 5500, undefined, { paginationCalls: 2 }),
    dialogue: {
      'POST /0/private/ClosedOrders': inTurn(
        closedOrders({ O180: 'XXBTZUSD' }),
        closedOrders({ O50: 'ETHUSDT', O1: 'ETHUSDT' }),
        closedOrders({ O100: 'ETHUSDT', O51: 'ETHUSDT' }),
      ),
    },
    throws: new BadRequest(
      'kraken fetchClosedOrders() has read up to 1970-01-01T00:01:44.999Z and found nothing: go on with that time as since, or raise paginationCalls (2)',
    ),
  },
  'an order that closes meanwhile pushes no other one off the last page': {
    // The first count of 51 leads to offset 1, but that page reports 52: an order has closed and
    // moved the others by one, which pushed O1 beyond the page. It is therefore read again at 52 −
    // 50 = 2. The result is sorted by opening time, the oldest first.
    call: (exchange) => exchange.fetchClosedOrders(undefined, 5500),
    dialogue: {
      'POST /0/private/ClosedOrders': inTurn(
        { result: { count: 51, closed: { O51: { opentm: 99 } } } },
        { result: { count: 52, closed: { O2: { opentm: 7 } } } },
        { result: { count: 52, closed: { O2: { opentm: 7 }, O1: { opentm: 6 } } } },
      ),
    },
    body: { nonce: String(now + 2), start: '5', closetime: 'open', ofs: '2' },
    returns: [{ id: 'O1' }, { id: 'O2' }],
  },
  'who turns the pages himself gets each one whole': {
    // A given end means that the caller does the paging, so the count of 99 starts no walk. Both
    // trades are returned despite the limit of 1, because one that was cut away would be missing
    // between this page and the next.
    call: (exchange) => exchange.fetchMyTrades('BTC/USD', 5500, 1, { end: 'T3' }),
    dialogue: {
      'POST /0/private/TradesHistory': {
        result: {
          count: 99,
          trades: { T2: { ordertxid: 'O1', time: 8 }, T1: { ordertxid: 'O1', time: 7 } },
        },
      },
    },
    body: { nonce, start: '5', end: 'T3', pair: 'XXBTZUSD' },
    returns: [{ id: 'T1' }, { id: 'T2' }],
  },
  'an order that the answer lacks': {
    // An answer without an error and without the order still has to raise, or the caller would get
    // an order with no content.
    call: (exchange) => exchange.fetchOrder('O1'),
    dialogue: { 'POST /0/private/QueryOrders': { result: {} } },
    body: { nonce, trades: 'true', txid: 'O1' },
    throws: new OrderNotFound('kraken fetchOrder() could not find order id O1'),
  },
  'the trades of an order are asked for in batches': {
    // The ids may be plain texts or objects with an id. With a batch size of 2, five of them need
    // three requests: T1 and T2, T3 and T4, then T5. The last answer has no result and adds
    // nothing. The trades are joined and sorted by time, so T3 of second 1 comes first; its cost
    // is 9 × 2 = 18, and its fee is in the quote currency.
    call: (exchange) =>
      exchange.fetchOrderTrades('O1', undefined, undefined, undefined, {
        trades: ['T1', { id: 'T2' }, 'T3', 'T4', 'T5'],
      }),
    settings: { options: { fetchOrderTrades: { batchSize: 2 } } },
    dialogue: {
      'POST /0/private/QueryTrades': inTurn(
        reply({
          expects: { body: { nonce, txid: 'T1,T2' } },
          body: {
            result: {
              T1: { ordertxid: 'O1', pair: 'XXBTZUSD', time: 2.5 },
              T2: { ordertxid: 'O1', time: 3 },
            },
          },
        }),
        {
          result: {
            T3: {
              ordertxid: 'O1',
              pair: 'XXBTZUSD',
              time: 1,
              type: 'buy',
              ordertype: 'limit',
              price: '9',
              vol: '2',
              fee: '1',
            },
          },
        },
        {},
      ),
    },
    returns: [
      { id: 'T3', symbol: 'BTC/USD', side: 'buy', cost: 18, fee: { cost: 1, currency: 'USD' } },
      { id: 'T1', order: 'O1', timestamp: 2500 },
      { id: 'T2' },
    ],
  },
  'the trades of an order are not found without their ids': {
    // An order id alone is not enough for this request, which asks for trades by their own ids.
    // Failing early is clearer than an empty list.
    call: (exchange) => exchange.fetchOrderTrades('O1'),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'public trades; the newest tells where to go on': {
    // The start of 5500 is cut to 5 seconds, so that nothing wanted is missed. Trades come as
    // arrays read by position: 's' and 'b' give the side, 'l' and 'm' the type, and 6.25 seconds
    // become 6250. The answer's last value is appended to the raw entry of the newest trade, where
    // a caller can find it to continue from.
    call: (exchange) => exchange.fetchTrades('BTC/USD', 5500, 2),
    dialogue: {
      'GET /0/public/Trades?pair=XXBTZUSD&since=5&count=2': {
        result: {
          XXBTZUSD: [
            ['9', '2', 6.25, 's', 'l', '', 11],
            ['8', '1', 7, 'b', 'm', '', 12],
          ],
          last: '7000000000',
        },
      },
    },
    returns: [
      { id: '11', timestamp: 6250, side: 'sell', type: 'limit', price: 9, amount: 2, cost: 18 },
      { id: '12', side: 'buy', type: 'market', info: ['8', '1', 7, 'b', 'm', '', 12, '7000000000'] },
    ],
  },
});
