/*
 * Checks how cryptocom orders are built, sent, cancelled, changed and read back. The scripted
 * cases compare whole request bodies and the unified orders made from the answers. After them, an
 * instance that sends nothing tries out combinations of order terms through createOrderRequest.
 * The last two tests replace fetch with a small imitation of the exchange, to see that paging
 * through a history neither loses nor repeats entries.
 */
import { expect, test } from 'vitest';
import {
  ArgumentsRequired,
  DuplicateOrderId,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { cryptocom } from '../../../../marlix/exchanges/cryptocom/index.ts';
import { completeMarket, inTurn, reply, testAdapter } from '../../harness.ts';
import { answer, credentials, markets, success } from './fixtures.ts';

/**
 * A sale of 2 at 90 as a caller would write it; params carry what makes it a waiting order.
 */
const limitSale = (params: Dict = {}) => ({
  symbol: 'BTC/USD',
  type: 'limit',
  side: 'sell',
  amount: 2,
  price: 90,
  params,
});
/**
 * The same sale as it is sent. The type is missing because it depends on the case: LIMIT or
 * STOP_LIMIT.
 */
const saleEntry = {
  instrument_name: 'BTC_USD',
  side: 'SELL',
  price: '90',
  quantity: '2',
  broker_id: 'MARLIX',
};

testAdapter(cryptocom, credentials, markets, {
  'a post-only order is signed with its list of instructions': {
    // PO is not a time in force of the exchange: it turns into GOOD_TILL_CANCEL plus the
    // instruction POST_ONLY. The signature is written out because a list within the parameters has
    // to enter the signed text in the right form, which a check for any string would not notice.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'limit', 'buy', 1.5, 100, { timeInForce: 'PO', clientOrderId: 'c1' }),
    dialogue: {
      'POST /exchange/v1/private/create-order': answer(
        'private/create-order',
        {
          instrument_name: 'BTC_USD',
          side: 'BUY',
          type: 'LIMIT',
          price: '100',
          quantity: '1.5',
          time_in_force: 'GOOD_TILL_CANCEL',
          exec_inst: ['POST_ONLY'],
          client_oid: 'c1',
          broker_id: 'MARLIX',
          spot_margin: 'SPOT',
        },
        { order_id: '18342311', client_oid: 'c1' },
        'c4f280175b2889494f370127dfdf4a53c6434edac90609b7d12701735a6f6372',
      ),
    },
    returns: { id: '18342311', clientOrderId: 'c1', symbol: 'BTC/USD' },
  },
  'a purchase that waits for the mark price to fall has an endpoint of its own': {
    // A purchase that waits for a lower price is a TAKE_PROFIT, whatever the caller's purpose. The
    // price to wait for goes out as ref_price, and the body has no spot_margin, unlike that of a
    // plain spot order.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'market', 'buy', 1, undefined, {
        triggerPrice: 90,
        triggerDirection: 'descending',
        triggerPriceType: 'mark',
      }),
    dialogue: {
      'POST /exchange/v1/private/advanced/create-order': answer(
        'private/advanced/create-order',
        {
          instrument_name: 'BTC_USD',
          side: 'BUY',
          type: 'TAKE_PROFIT',
          ref_price: '90',
          ref_price_type: 'MARK_PRICE',
          quantity: '1',
          broker_id: 'MARLIX',
        },
        { order_id: '1' },
      ),
    },
    returns: { id: '1' },
  },
  "an order is found by the caller's own id; beside an id, that is not sent": {
    // The first request is compared in full and shows that c1 is left out beside the id. The
    // second has a later nonce, which answer would not accept, so success replies and the pattern
    // checks its parameters.
    call: async (exchange) => [
      await exchange.fetchOrder('1', 'BTC/USD', { clientOrderId: 'c1' }),
      await exchange.fetchOrderWithClientOrderId('c1', 'BTC/USD'),
    ],
    dialogue: {
      'POST /exchange/v1/private/get-order-detail': inTurn(
        answer('private/get-order-detail', { order_id: '1' }, { order_id: '1' }),
        success({ order_id: '2' }),
      ),
    },
    body: /"params":{"client_oid":"c1"}/,
    returns: [{ id: '1' }, { id: '2' }],
  },
  'waiting orders are cancelled where they were placed': {
    // The trigger parameter only selects the advanced endpoint; it is not sent.
    call: (exchange) => exchange.cancelOrder('1', 'BTC/USD', { trigger: true }),
    dialogue: {
      'POST /exchange/v1/private/advanced/cancel-order': answer(
        'private/advanced/cancel-order',
        { order_id: '1' },
        { order_id: '1' },
      ),
    },
    returns: { id: '1' },
  },
  'a sale that does not tell which way it waits could go out at once': {
    // The limit equals the trigger price, so neither direction follows from the two. A wrong guess
    // could make an order whose condition is already met, which is why no request goes out.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'sell', 1, 90, { triggerPrice: 90 }),
    dialogue: {},
    throws: new NotSupported(
      'cryptocom createOrder() cannot tell which way a sale with a triggerPrice waits: pass triggerDirection, or stopLossPrice or takeProfitPrice instead',
    ),
  },
  'an order that may only reduce a position must not open one': {
    // The caller's own exec_inst is kept, and the two flags are added to it. If the list were
    // replaced, either ISOLATED_MARGIN or REDUCE_ONLY would be lost and the order would mean
    // something else.
    call: (exchange) =>
      exchange.createOrder('BTC/USD:USD', 'limit', 'sell', 1, 90, {
        reduceOnly: true,
        postOnly: true,
        exec_inst: ['ISOLATED_MARGIN'],
      }),
    dialogue: {
      'POST /exchange/v1/private/create-order': answer(
        'private/create-order',
        {
          instrument_name: 'BTCUSD-PERP',
          side: 'SELL',
          type: 'LIMIT',
          price: '90',
          quantity: '1',
          time_in_force: 'GOOD_TILL_CANCEL',
          exec_inst: ['ISOLATED_MARGIN', 'POST_ONLY', 'REDUCE_ONLY'],
          broker_id: 'MARLIX',
        },
        { order_id: '1' },
      ),
    },
    returns: { id: '1' },
  },
  'on spot there is none': {
    // Dropping the flag silently would place an order the caller did not ask for, so it is refused
    // instead.
    call: (exchange) => exchange.createOrder('BTC/USD', 'market', 'sell', 1, undefined, { reduceOnly: true }),
    dialogue: {},
    throws: new NotSupported(
      'cryptocom createOrder() does not support the parameter reduceOnly for this order',
    ),
  },
  'a refused order raises the class of its code': {
    // The code in the body counts for more than HTTP status 500, which alone would leave the
    // outcome open.
    call: (exchange) => exchange.createOrder('BTC/USD', 'market', 'sell', 1),
    dialogue: { 'POST /exchange/v1/private/create-order': reply({ status: 500, body: { code: 306 } }) },
    throws: new InsufficientFunds('cryptocom {"code":306}'),
  },
  'an order whose id exists already may stand': {
    // The earlier order with this id may have gone through, so the caller gets a class of its own
    // to tell this from other refusals.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'market', 'sell', 1, undefined, { clientOrderId: 'a' }),
    dialogue: {
      'POST /exchange/v1/private/create-order': reply({
        status: 500,
        body: { code: 205, message: 'DUPLICATE_ORDERID' },
      }),
    },
    throws: new DuplicateOrderId(),
  },
  'one that no table names is a refusal, too, whatever the HTTP status': {
    // A readable body with an unlisted code still says that the order was refused. It therefore
    // raises ExchangeError, unlike the unreadable page with the same HTTP status, which leaves the
    // outcome open.
    call: (exchange) => exchange.createOrder('BTC/USD', 'market', 'sell', 1),
    dialogue: {
      'POST /exchange/v1/private/create-order': reply({
        status: 500,
        body: { code: 309, message: 'MARKET_IS_NOT_OPEN' },
      }),
    },
    throws: new ExchangeError(),
  },
  'a list of orders names what a market buy may spend, and tells which of them may stand': {
    // In a list, a market buy states its cost instead of a quantity: 2 * 50 = 100. Code 20007 is a
    // clear refusal and gives rejected, while 50001 is an internal error after which the order may
    // exist, so its status stays undefined.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'BTC/USD', type: 'market', side: 'buy', amount: 2, price: 50 },
        limitSale(),
        limitSale(),
      ]),
    dialogue: {
      'POST /exchange/v1/private/create-order-list': answer(
        'private/create-order-list',
        {
          contingency_type: 'LIST',
          order_list: [
            { instrument_name: 'BTC_USD', side: 'BUY', type: 'MARKET', notional: '100', broker_id: 'MARLIX' },
            { ...saleEntry, type: 'LIMIT' },
            { ...saleEntry, type: 'LIMIT' },
          ],
        },
        [
          { code: 0, index: 0, order_id: '1' },
          { code: 20007, index: 1, order_id: '2', message: 'INVALID_REQUEST' },
          { code: 50001, index: 2, order_id: '3', message: 'ERR_INTERNAL' },
        ],
      ),
    },
    returns: [
      { id: '1', status: undefined },
      { id: '2', status: 'rejected' },
      { id: '3', status: undefined },
    ],
  },
  'a list of waiting orders has an endpoint of its own': {
    // The trigger price goes out twice, as ref_price and as trigger_price, and this endpoint gets
    // no contingency_type.
    call: (exchange) => exchange.createOrders([limitSale({ stopLossPrice: 95 })]),
    dialogue: {
      'POST /exchange/v1/private/advanced/create-order-list': answer(
        'private/advanced/create-order-list',
        { order_list: [{ ...saleEntry, type: 'STOP_LIMIT', ref_price: '95', trigger_price: '95' }] },
        [{ code: 0, index: 0, order_id: '1' }],
      ),
    },
    returns: [{ id: '1' }],
  },
  'so it cannot hold others': {
    // A list goes to a single endpoint, and waiting and plain orders have different ones.
    call: (exchange) => exchange.createOrders([limitSale({ stopLossPrice: 95 }), limitSale()]),
    dialogue: {},
    throws: new NotSupported('cryptocom createOrders() cannot place waiting orders together with others'),
  },
  'an order on margin does not become a plain one in a list': {
    // The entries of a list carry no spot_margin, so the wish for margin would be lost without
    // notice.
    call: (exchange) => exchange.createOrders([limitSale()], { marginMode: 'cross' }),
    dialogue: {},
    throws: new NotSupported('cryptocom createOrders() does not support orders on margin'),
  },
  'what the instance does by default concerns spot alone': {
    // The default of margin would make a spot list fail as above. This contract is no spot market,
    // so the default does not touch it and the list is sent.
    call: (exchange) =>
      exchange.createOrders([{ ...limitSale({ stopLossPrice: 95 }), symbol: 'BTC/USD:USD' }]),
    settings: { options: { defaultType: 'margin' } },
    dialogue: {
      'POST /exchange/v1/private/advanced/create-order-list': success([{ code: 0, index: 0, order_id: '1' }]),
    },
    returns: [{ id: '1' }],
  },
  'waiting orders are cancelled together where they were placed': {
    // Unlike the plain list below, the entries hold the order id alone, without instrument_name or
    // contingency_type.
    call: (exchange) => exchange.cancelOrders(['1'], 'BTC/USD', { trigger: true }),
    dialogue: {
      'POST /exchange/v1/private/advanced/cancel-order-list': answer(
        'private/advanced/cancel-order-list',
        { order_list: [{ order_id: '1' }] },
        [{ code: 0, index: 0 }],
      ),
    },
  },
  'a market buy in a list needs a price or a cost': {
    // Without a price the amount of 2 cannot be turned into a notional, so the list is refused
    // before it is sent.
    call: (exchange) =>
      exchange.createOrders([{ symbol: 'BTC/USD', type: 'market', side: 'buy', amount: 2 }]),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'an order that could not be cancelled stays in the result': {
    // The second order has an error code of its own within a successful answer. It is returned as
    // rejected, so the caller can see that it was not cancelled. The fixed signature covers a list
    // of objects nested in the parameters.
    call: (exchange) => exchange.cancelOrders(['1', '2'], 'BTC/USD'),
    dialogue: {
      'POST /exchange/v1/private/cancel-order-list': answer(
        'private/cancel-order-list',
        {
          contingency_type: 'LIST',
          order_list: [
            { instrument_name: 'BTC_USD', order_id: '1' },
            { instrument_name: 'BTC_USD', order_id: '2' },
          ],
        },
        [
          { code: 0, order_id: '1' },
          { code: 40401, order_id: '2' },
        ],
        'd25b64a8fa64acf6842133689f7ffeff6c27784db540f608c5e7d1ddc82c1798',
      ),
    },
    returns: [{ id: '1' }, { id: '2', status: 'rejected' }],
  },
  'an order is changed by its client id, as a whole': {
    // The empty id gives way to the client id, which is sent as orig_client_oid. Quantity and
    // price are always both sent, and the price is rounded to the market's precision: 99.999
    // becomes 100.
    call: (exchange) => exchange.editOrder('', 'BTC/USD', 'limit', 'buy', 1, 99.999, { clientOrderId: 'c1' }),
    dialogue: {
      'POST /exchange/v1/private/amend-order': answer(
        'private/amend-order',
        { orig_client_oid: 'c1', new_quantity: '1', new_price: '100' },
        { order_id: '3' },
      ),
    },
    returns: { id: '3' },
  },
  'a change needs amount and price': {
    // The price is missing, and the request would have to name both new values.
    call: (exchange) => exchange.editOrder('1', 'BTC/USD', 'limit', 'buy', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an order of the history is complete': {
    // The page size sent is 100 although the caller wants 10. FILLED becomes closed, the empty
    // exec_inst means postOnly is false, and the remaining amount is 2 - 2 = 0. The cost of 202
    // agrees with 2 * 101, the average price and not the limit of 100.
    call: (exchange) => exchange.fetchOrders('BTC/USD', 5, 10, { until: 9 }),
    dialogue: {
      'POST /exchange/v1/private/get-order-history': answer(
        'private/get-order-history',
        { instrument_name: 'BTC_USD', start_time: 5, limit: 100, end_time: 9 },
        {
          data: [
            {
              order_id: '1',
              instrument_name: 'BTC_USD',
              create_time: 6,
              update_time: 7,
              status: 'FILLED',
              order_type: 'LIMIT',
              side: 'SELL',
              time_in_force: 'GOOD_TILL_CANCEL',
              exec_inst: [],
              limit_price: '100',
              quantity: '2',
              cumulative_quantity: '2',
              avg_price: '101',
              cumulative_value: '202',
              fee_instrument_name: 'USD',
              cumulative_fee: '0.2',
            },
          ],
        },
      ),
    },
    returns: [
      {
        id: '1',
        status: 'closed',
        type: 'limit',
        side: 'sell',
        timeInForce: 'GTC',
        postOnly: false,
        average: 101,
        cost: 202,
        remaining: 0,
        lastTradeTimestamp: 7,
        fee: { cost: 0.2, currency: 'USD' },
      },
    ],
  },
  'a new order is open': {
    // PENDING counts as open. The call names no symbol, and the entry has no instrument, so an
    // order must also be readable without a market.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'POST /exchange/v1/private/get-open-orders': success({ data: [{ order_id: '1', status: 'PENDING' }] }),
    },
    returns: [{ id: '1', status: 'open' }],
  },
  'the fee of an own trade is what the account pays': {
    // The exchange reports a fee as a negative change of the balance: -0.1 is a cost of 0.1. The
    // fee currency is translated to USDC, and the cost is 100 * 2 = 200.
    call: (exchange) => exchange.fetchMyTrades('BTC/USD'),
    dialogue: {
      'POST /exchange/v1/private/get-trades': success({
        data: [
          {
            trade_id: 't1',
            order_id: '1',
            instrument_name: 'BTC_USD',
            create_time: 6,
            side: 'BUY',
            taker_side: 'MAKER',
            traded_price: '100',
            traded_quantity: '2',
            fees: '-0.1',
            fee_instrument_name: 'USD_STABLE_COIN',
          },
        ],
      }),
    },
    returns: [
      { id: 't1', side: 'buy', takerOrMaker: 'maker', cost: 200, fee: { cost: 0.1, currency: 'USDC' } },
    ],
  },
});

/**
 * Builds order requests for the tests below without sending them, so they can share one instance.
 */
const exchange = new cryptocom(credentials);
exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));

// A limit price tells which way an order waits: a sale at 100 with trigger 90 waits for a rise, a
// purchase at 100 with trigger 110 for a fall, and both are take-profits. A purchase at 100 with
// trigger 90 is a stop. A market purchase is a stop by default, even with a price of 85, which is
// ignored. An explicit direction, stopLossPrice, takeProfitPrice or type decides by itself, and a
// stopLossPrice of null counts as not given.
test.each([
  ['limit', 'sell', 100, { triggerPrice: 90 }, { type: 'TAKE_PROFIT_LIMIT', ref_price: '90' }],
  ['limit', 'buy', 100, { triggerPrice: 110 }, { type: 'TAKE_PROFIT_LIMIT' }],
  ['limit', 'buy', 100, { stopPrice: 90 }, { type: 'STOP_LIMIT', price: '100' }],
  ['market', 'buy', undefined, { triggerPrice: 90 }, { type: 'STOP_LOSS', price: undefined }],
  ['market', 'buy', 85, { triggerPrice: 90 }, { type: 'STOP_LOSS', price: undefined }],
  ['market', 'sell', undefined, { triggerPrice: 90, triggerDirection: 'descending' }, { type: 'STOP_LOSS' }],
  ['limit', 'sell', 100, { stopLossPrice: 90 }, { type: 'STOP_LIMIT', ref_price: '90' }],
  ['STOP_LIMIT', 'sell', 100, { triggerPrice: 90 }, { type: 'STOP_LIMIT', ref_price: '90' }],
  ['market', 'sell', undefined, { takeProfitPrice: 120 }, { type: 'TAKE_PROFIT', ref_price: '120' }],
  ['market', 'sell', undefined, { stopLossPrice: null, takeProfitPrice: 120 }, { type: 'TAKE_PROFIT' }],
  ['limit', 'buy', 100, { timeInForce: 'IOC' }, { type: 'LIMIT', time_in_force: 'IMMEDIATE_OR_CANCEL' }],
  ['limit', 'buy', undefined, { price: '100' }, { type: 'LIMIT', price: '100' }],
  ['limit', 'buy', 100, { marginMode: 'cross' }, { spot_margin: 'MARGIN' }],
  ['limit', 'buy', 100, { margin: true }, { spot_margin: 'MARGIN' }],
])('a %s %s order at %s with %j', (type, side, price, params, expected) => {
  // Only the fields named in the row are compared; the request may hold others.
  expect(exchange.createOrderRequest('BTC/USD', type, side, 1, price, params)).toMatchObject(expected);
});

test('only spot orders name an account, and there is no isolated margin', () => {
  // A contract has no spot_margin at all, not even the value SPOT.
  expect(exchange.createOrderRequest('BTC/USD:USD', 'limit', 'buy', 1, 100).spot_margin).toBeUndefined();
  expect(() =>
    exchange.createOrderRequest('BTC/USD', 'limit', 'buy', 1, 100, { marginMode: 'isolated' }),
  ).toThrow(new NotSupported('cryptocom only cross margin is supported'));
});

/**
 * Options are given to the constructor, so each set needs an instance of its own. The order itself
 * is plain: what differs in the request comes from the options or the symbol.
 */
const orderWith = (options: Dict, symbol: string) => {
  const ofInstance = new cryptocom({ ...credentials, options });
  ofInstance.setMarkets(markets.map((market) => completeMarket(market, ofInstance)));
  return ofInstance.createOrderRequest(symbol, 'limit', 'buy', 1, 100);
};

test('what an instance does by default', () => {
  // The default turns a spot order into one on margin without any parameter in the call.
  expect(orderWith({ defaultType: 'margin' }, 'BTC/USD').spot_margin).toBe('MARGIN');
  expect(orderWith({ defaultType: 'margin' }, 'BTC/USD:USD').spot_margin).toBeUndefined();
  // Without isolation, the position could take the whole account with it.
  expect(() => orderWith({ marginMode: 'isolated' }, 'BTC/USD:USD')).toThrow(NotSupported);
});

// Each row adds one term to an order that is accepted without it, so the refusal is due to that
// term. Margin and a cost have no place in the request for a waiting order, and leaving them out
// would change what is bought, or with whose money.
test.each([{ marginMode: 'cross' }, { spot_margin: 'MARGIN' }, { cost: 50 }, { notional: 50 }])(
  'a waiting order cannot have %j',
  (params) => {
    // A market purchase with only this trigger price is valid, as the table above shows.
    const terms = { triggerPrice: 90, ...params };
    expect(() => exchange.createOrderRequest('BTC/USD', 'market', 'buy', 1, undefined, terms)).toThrow(
      NotSupported,
    );
  },
);

/**
 * Brings both units to 19 digits: milliseconds have 13 and get six zeros, while nanoseconds stay
 * as they are. BigInt is needed because numbers of this size exceed what a JavaScript number holds
 * exactly, and neighbouring nanoseconds would become equal.
 */
const nanosecondOf = (value: unknown) => BigInt(String(value).padEnd(19, '0'));

// Seven fills share one millisecond, but a page holds three, so windows in whole milliseconds
// would keep returning the same first page. The adapter has to move its window by nanoseconds and
// still keep both fills of nanosecond 3, of which the first page holds just one.
test('more fills of one millisecond than a page holds are told apart by their nanoseconds', async () => {
  // Without the rate limit, the pages follow each other at once.
  const ofFills = new cryptocom({ ...credentials, enableRateLimit: false });
  ofFills.setMarkets(markets.map((market) => completeMarket(market, ofFills)));
  const time = ofFills.milliseconds() - 1000;
  // The newest fill comes first, and trade_id is the index, so fills of the same nanosecond can
  // still be told apart. Five zeros and one digit extend the 13 digits of time to 19.
  const fills = [5, 4, 3, 3, 2, 1, 1].map((nanosecond, index) => ({
    trade_id: String(index),
    create_time: time,
    create_time_ns: `${time}00000${nanosecond}`,
  }));
  // Stands in for the exchange: it reads the window from the request that was sent and answers
  // from the list above.
  ofFills.fetch = async (_url, _method, _headers, body) => {
    const { start_time, end_time, limit } = JSON.parse(String(body)).params;
    // The start belongs to the window and the end does not. A page that ends at nanosecond 3
    // therefore lacks the fills of 3 itself.
    const isIn = ({ create_time_ns: own }: Dict) =>
      BigInt(own) >= nanosecondOf(start_time) && BigInt(own) < nanosecondOf(end_time);
    // Cutting after the filter keeps the newest fills of the window, so the older ones have to be
    // fetched by a later request.
    return success({ data: fills.filter(isIn).slice(0, limit) });
  };
  const paging = { paginate: true, maxEntriesPerRequest: 3 };
  // The exact length checks two things at once: a lost fill would make it shorter, and one
  // returned by two overlapping pages longer.
  expect(await ofFills.fetchMyTrades('BTC/USD', time - 10, undefined, paging)).toHaveLength(fills.length);
});

// The order was open for eight days, so no window of a week can hold both its creation and its
// end. It must not be dropped for having been created before the window in which it is found.
test('the whole history of orders has one that was open for longer than a week', async () => {
  const ofOrders = new cryptocom({ ...credentials, enableRateLimit: false });
  ofOrders.setMarkets(markets.map((market) => completeMarket(market, ofOrders)));
  const day = 86_400_000;
  // The order ended a day ago, which keeps its end clear of the edge of the newest window.
  const ended = ofOrders.milliseconds() - day;
  const order = { order_id: '7', create_time: ended - 8 * day, update_time: ended };
  ofOrders.fetch = async (_url, _method, _headers, body) => {
    const { start_time, end_time } = JSON.parse(String(body)).params;
    // The imitation files an order under the time it ended, not the time it was created. With the
    // end left out, two adjoining windows do not both return it.
    return success({ data: start_time <= ended && end_time > ended ? [order] : [] });
  };
  // The search starts nine days before the end, one day before the order was created, so its
  // creation lies within the range asked for.
  const found = await ofOrders.fetchOrders('BTC/USD', ended - 9 * day, undefined, { paginate: true });
  // The list must hold exactly one entry, so finding the order twice would fail as well.
  expect(found).toMatchObject([{ id: '7' }]);
});
