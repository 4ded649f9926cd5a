/*
 * Runs the coinbase adapter through placing, previewing, closing, editing, cancelling and listing
 * orders, with fills and positions at the end. `sends` and `refuses` build cases for the many
 * shapes of an order: the former compares the configuration sent, the latter expects an error with
 * no request made. The cases written out in full cover the other endpoints and the answers that
 * must turn into errors. The two markets are handed in ready, and their precisions decide how
 * amounts are cut.
 */
import {
  BadRequest,
  BadResponse,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { coinbase } from '../../../../marlix/exchanges/coinbase/index.ts';
import { testAdapter } from '../../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The amount steps matter below: on BTC/USD 2.0009 is cut to 2, and on the perpetual 2.55 is cut
 * to 2.5. Rounding to the nearest step would give 2.001 in the first case.
 */
const markets = [
  { id: 'BTC-USD', symbol: 'BTC/USD', precision: { amount: 0.001, price: 0.01 } },
  { id: 'BTC-PERP-INTX', symbol: 'BTC/USDC:USDC', precision: { amount: 0.1, price: 1 } },
];
const orders = 'POST /api/v3/brokerage/orders';
/**
 * The answer says BUY whatever was ordered. The side in a result is therefore that of the answer,
 * and the side of a sale is proved by the request body.
 */
const accepted = { success: true, success_response: { order_id: 'o1', product_id: 'BTC-USD', side: 'BUY' } };

/** A case for an order whose configuration is what matters. */
const sends = (
  configuration: Dict,
  ...order: [type: string, side: 'buy' | 'sell', price?: number, params?: Dict]
) => {
  const [type, side, price, params] = order;
  return {
    // The fixed client id makes the body predictable, as the adapter would otherwise make a random
    // one. `params` is spread last, so a case may replace it. The odd amount proves the cut to '2'
    // in each configuration that has a `base_size`.
    call: (exchange: coinbase) =>
      exchange.createOrder('BTC/USD', type, side, 2.0009, price, { clientOrderId: 'c1', ...params }),
    dialogue: { [orders]: accepted },
    body: {
      client_order_id: 'c1',
      product_id: 'BTC-USD',
      side: side.toUpperCase(),
      order_configuration: configuration,
    },
    returns: { id: 'o1', symbol: 'BTC/USD', side: 'buy' },
  };
};
/**
 * The order is a buy of 2 without a price, so a market order made here lacks a cost too unless
 * `params` brings one.
 */
const refuses = (throws: Error, ...[type, params]: [type: string, params?: Dict]) => ({
  call: (exchange: coinbase) => exchange.createOrder('BTC/USD', type, 'buy', 2, undefined, params),
  dialogue: {},
  throws,
});

/**
 * Sizes and prices go out as text: '2' is the cut amount and '3' the price that the limit cases
 * pass.
 */
const size = { base_size: '2', limit_price: '3' };
/**
 * The direction depends on the kind of trigger. A plain one waits for a better price: DOWN for a
 * buy, UP for a sale. A buy that limits a loss waits for a rise, so it is UP, and so is a sale
 * that takes a profit. An explicit `triggerDirection` overrides the default, which turns a plain
 * buy from DOWN to UP.
 */
const stop = (direction: string) => ({
  stop_limit_stop_limit_gtc: { ...size, stop_price: '4', stop_direction: `STOP_DIRECTION_STOP_${direction}` },
});
const end_time = '2025-02-01T00:00:00Z';

// Time in force chooses the configuration: PO sets `post_only`, an `end_time` leads to the `gtd`
// form and IOC to `sor_limit_ioc`, while a configuration from the caller goes out as it is. A
// market buy is sized in quote money, so 2.0009 at a price of 3 becomes a `quote_size` of '6';
// without price or cost that cannot be worked out. Closing orders go to an endpoint that acts at
// once, so a preview or a trigger has to be refused and not silently ignored.
testAdapter(coinbase, credentials, markets, {
  'a limit order': sends({ limit_limit_gtc: { ...size, post_only: false } }, 'limit', 'buy', 3),
  'that only adds to the book': sends({ limit_limit_gtc: { ...size, post_only: true } }, 'limit', 'sell', 3, {
    timeInForce: 'PO',
  }),
  'that ends': sends({ limit_limit_gtd: { ...size, end_time, post_only: false } }, 'limit', 'buy', 3, {
    end_time,
  }),
  'that takes what there is': sends({ sor_limit_ioc: size }, 'limit', 'buy', 3, { timeInForce: 'IOC' }),
  'a buy with a trigger': sends(stop('DOWN'), 'limit', 'buy', 3, { triggerPrice: 4 }),
  'a sale with a trigger': sends(stop('UP'), 'limit', 'sell', 3, { stop_price: 4 }),
  'a buy that limits a loss': sends(stop('UP'), 'limit', 'buy', 3, { stopLossPrice: 4 }),
  'a sale that takes a profit': sends(stop('UP'), 'limit', 'sell', 3, { takeProfitPrice: 4 }),
  'a trigger with its direction': sends(stop('UP'), 'limit', 'buy', 3, {
    triggerPrice: 4,
    triggerDirection: 'ascending',
  }),
  'a configuration of the caller': sends({ limit_limit_fok: size }, 'limit', 'buy', undefined, {
    order_configuration: { limit_limit_fok: size },
  }),
  'a market buy spends quote money': sends({ market_market_ioc: { quote_size: '6' } }, 'market', 'buy', 3),
  'a market sale gives an amount': sends({ market_market_ioc: { base_size: '2' } }, 'market', 'sell'),
  'a market buy without a price or cost is refused': refuses(new InvalidOrder(), 'market'),
  'so is one with a trigger': refuses(
    new NotSupported('coinbase createOrder() only stop limit orders are supported'),
    'market',
    { triggerPrice: 4 },
  ),
  'so is an end without a time': refuses(new ExchangeError(), 'limit', { timeInForce: 'GTD' }),
  'so is the preview of a closing order, which would be carried out': refuses(new NotSupported(), 'market', {
    reduceOnly: true,
    test: true,
  }),
  'a closing order that should wait is not carried out at once': refuses(new NotSupported(), 'market', {
    reduceOnly: true,
    clientOrderId: 'c1',
    triggerPrice: 4,
  }),
  'a preview places nothing': {
    // The cost of 5 takes the place of the amount. The expected body has no client id, and the
    // result has the raw answer in `info` because no order exists to be described.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'market', 'buy', 2, undefined, { cost: 5, test: true }),
    dialogue: { [`${orders}/preview`]: { order_total: '5.03', errs: [] } },
    body: {
      product_id: 'BTC-USD',
      side: 'BUY',
      order_configuration: { market_market_ioc: { quote_size: '5' } },
    },
    returns: { info: { order_total: '5.03' } },
  },
  'and raises what speaks against the order': {
    // 'UNKNOWN' matches no particular class, so the search has to go on to the second entry.
    // `preview` works here like `test` above.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 3, { preview: true }),
    dialogue: { [`${orders}/preview`]: { errs: ['UNKNOWN', 'PREVIEW_INSUFFICIENT_FUND'] } },
    throws: new InsufficientFunds(),
  },
  'a closing order sends its size': {
    // `reduceOnly` leads to `close_position`, which takes a plain `size` and no configuration or
    // side. The step of 0.1 cuts 2.55 to '2.5'.
    call: (exchange) =>
      exchange.createOrder('BTC/USDC:USDC', 'market', 'sell', 2.55, undefined, {
        reduceOnly: true,
        clientOrderId: 'c1',
      }),
    dialogue: { [`${orders}/close_position`]: accepted },
    body: { product_id: 'BTC-PERP-INTX', client_order_id: 'c1', size: '2.5' },
    returns: { id: 'o1' },
  },
  'a position is closed without an id of the caller; leverage is a text': {
    // A pattern is needed since the client id is made up on the spot. The quotes around 5 in it
    // prove that the number was sent as text.
    call: (exchange) =>
      exchange.createOrder('BTC/USDC:USDC', 'market', 'sell', 2, undefined, {
        reduceOnly: true,
        leverage: 5,
      }),
    dialogue: { [`${orders}/close_position`]: accepted },
    body: /"client_order_id":"marlix-.*"leverage":"5"/,
    returns: { id: 'o1' },
  },
  'a refused order raises the class of its reason': {
    // The answer holds two reasons, and the specific `new_order_failure_reason` decides the class,
    // not the vague `error`. The pattern asks for the prefix and 36 characters in the form of a
    // UUID.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 3),
    dialogue: {
      [orders]: {
        success: false,
        error_response: { error: 'NEW', new_order_failure_reason: 'INSUFFICIENT_FUNDS' },
      },
    },
    body: /"client_order_id":"marlix-[\da-f]{8}-[\da-f-]{27}"/,
    throws: new InsufficientFunds(),
  },
  'without an answer, the order may stand': {
    // The body is valid JSON but holds nothing. The error must not read as a refusal, or a caller
    // might place the same order twice.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 2, 3),
    dialogue: { [orders]: 'null' },
    throws: new BadResponse(),
  },
  'a refused change raises too': {
    // The reason has no class of its own, so the general error is raised with the whole answer in
    // its message. The edit sends plain `size` and `price` instead of a configuration.
    call: (exchange) => exchange.editOrder('o1', 'BTC/USD', 'limit', 'buy', 2, 3),
    dialogue: {
      [`${orders}/edit`]: { success: false, errors: [{ edit_failure_reason: 'ORDER_CANNOT_BE_EDITED' }] },
    },
    body: { order_id: 'o1', size: '2', price: '3' },
    throws: new ExchangeError(
      'coinbase {"success":false,"errors":[{"edit_failure_reason":"ORDER_CANNOT_BE_EDITED"}]}',
    ),
  },
  'a refusal in a batch of cancellations does not hide the others': {
    // Raising for o2 would hide that o1 was cancelled, so a refusal is told in the status of its
    // own entry.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2']),
    dialogue: {
      [`${orders}/batch_cancel`]: {
        results: [
          { success: true, order_id: 'o1' },
          { success: false, order_id: 'o2', failure_reason: 'UNKNOWN_CANCEL_ORDER' },
        ],
      },
    },
    body: { order_ids: ['o1', 'o2'] },
    returns: [
      { id: 'o1', status: undefined },
      { id: 'o2', status: 'rejected' },
    ],
  },
  'a refused cancellation raises': {
    // A single cancellation goes through the batch endpoint, which is why the message names
    // `cancelOrders()`. Without a `failure_reason` there is nothing to choose a finer class by.
    call: (exchange) => exchange.cancelOrder('o2'),
    dialogue: { [`${orders}/batch_cancel`]: { results: [{ success: false, order_id: 'o2' }] } },
    throws: new BadRequest('coinbase cancelOrders() has failed, check your arguments and parameters'),
  },
  'and tells when there is no such order': {
    // The reason is the same that gives the status 'rejected' in a batch. With one order there is
    // no other result to protect, so it raises.
    call: (exchange) => exchange.cancelOrder('o2'),
    dialogue: {
      [`${orders}/batch_cancel`]: {
        results: [{ success: false, order_id: 'o2', failure_reason: 'UNKNOWN_CANCEL_ORDER' }],
      },
    },
    throws: new OrderNotFound(),
  },
  'open orders follow their pages': {
    // The second page is empty but still offers the cursor 'c2'; the loop must stop on the empty
    // list, or it would go on asking. Remaining is 2 - 0.5 = 1.5 and cost is 0.5 * 2.9 = 1.45,
    // counted from what was filled and not from the limit price. The fee is in the quote currency.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USD', undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /api/v3/brokerage/orders/historical/batch?order_status=OPEN&product_ids=BTC-USD&limit=1000': {
        orders: [
          {
            order_id: 'o2',
            product_id: 'BTC-USD',
            created_time: '2025-01-02T00:00:00Z',
            status: 'UNKNOWN_ORDER_STATUS',
            time_in_force: 'GOOD_UNTIL_CANCELLED',
            order_type: 'LIMIT',
            order_configuration: { limit_limit_gtc: { ...size, post_only: true } },
            filled_size: '0.5',
            average_filled_price: '2.9',
            total_fees: '0.01',
          },
        ],
        cursor: 'c1',
      },
      'GET /api/v3/brokerage/orders/historical/batch?order_status=OPEN&product_ids=BTC-USD&limit=1000&cursor=c1':
        { orders: [], cursor: 'c2' },
    },
    returns: [
      {
        id: 'o2',
        status: undefined,
        timeInForce: 'GTC',
        postOnly: true,
        price: 3,
        remaining: 1.5,
        cost: 1.45,
        fee: { cost: 0.01, currency: 'USD' },
      },
    ],
  },
  'the size of a fill may be quote money': {
    // `size_in_quote` means that 100 is the cost, so the amount is 100 / 50 = 2. Taking it as an
    // amount would give a cost of 5000. An unknown liquidity indicator stays undefined and is not
    // guessed.
    call: (exchange) => exchange.fetchMyTrades(),
    dialogue: {
      'GET /api/v3/brokerage/orders/historical/fills': {
        fills: [
          {
            trade_id: 't1',
            product_id: 'BTC-USD',
            price: '50',
            size: '100',
            size_in_quote: true,
            commission: '0.1',
            side: 'BUY',
            liquidity_indicator: 'UNKNOWN_LIQUIDITY_INDICATOR',
          },
        ],
      },
    },
    returns: [
      { amount: 2, cost: 100, price: 50, side: 'buy', takerOrMaker: undefined, fee: { currency: 'USD' } },
    ],
  },
  'nobody knows the cost of a contract that is no longer listed, but that of a pair': {
    // None of the three ids is among the markets. The dated contract needs its contract size for a
    // cost, so 2 * 50 would be misleading and the cost stays undefined. A plain pair can be read
    // from its id, giving GONE/USD and 100. The perpetual keeps its id as symbol and still gets a
    // cost.
    call: (exchange) => exchange.fetchClosedOrders(),
    dialogue: {
      'GET /api/v3/brokerage/orders/historical/batch?*': {
        orders: ['BIT-27OCT23-CDE', 'GONE-USD', 'GONE-PERP-INTX'].map((product_id) => ({
          product_id,
          filled_size: '2',
          average_filled_price: '50',
        })),
      },
    },
    returns: [
      { symbol: 'BIT-27OCT23-CDE', filled: 2, average: 50, cost: undefined },
      { symbol: 'GONE/USD', cost: 100 },
      { symbol: 'GONE-PERP-INTX', cost: 100 },
    ],
  },
  'a purchase outside the book tells its price by its cost': {
    // The price is the subtotal over the amount, 10000 / 0.5 = 20000. Using the total would mix in
    // the fee of 10 and give 20020.
    call: (exchange) => exchange.fetchMyBuys(undefined, undefined, undefined, { accountId: 'a1' }),
    dialogue: {
      'GET /v2/accounts/a1/buys': {
        data: [
          {
            id: 'b1',
            resource: 'buy',
            amount: { amount: '0.5', currency: 'BTC' },
            subtotal: { amount: '10000', currency: 'USD' },
            total: { amount: '10010', currency: 'USD' },
            fee: { amount: '10', currency: 'USD' },
          },
        ],
      },
    },
    returns: [
      { symbol: 'BTC/USD', side: 'buy', price: 20000, cost: 10000, fee: { cost: 10, currency: 'USD' } },
    ],
  },
  'both kinds of futures accounts describe positions': {
    // A `portfolio` switches from the `cfm` to the `intx` endpoint, whose fields have other names.
    // The size -2 becomes 2 contracts, with the direction told by `side`. The entry price is taken
    // from `avg_entry_price` in one and from `vwap.value` in the other, and long prefixed values
    // are reduced to 'short' and 'cross'.
    call: async (exchange) => [
      await exchange.fetchPositions(),
      await exchange.fetchPositions(undefined, { portfolio: 'p1' }),
    ],
    dialogue: {
      'GET /api/v3/brokerage/cfm/positions': {
        positions: [
          {
            product_id: 'BTC-PERP-INTX',
            side: 'LONG',
            number_of_contracts: '3',
            avg_entry_price: '60000',
            unrealized_pnl: '5',
          },
        ],
      },
      'GET /api/v3/brokerage/intx/positions/p1': {
        positions: [
          {
            symbol: 'BTC-PERP-INTX',
            position_side: 'POSITION_SIDE_SHORT',
            net_size: '-2',
            vwap: { value: '61000', currency: 'USDC' },
            margin_type: 'MARGIN_TYPE_CROSS',
          },
        ],
      },
    },
    returns: [
      [{ symbol: 'BTC/USDC:USDC', side: 'long', contracts: 3, entryPrice: 60000, unrealizedPnl: 5 }],
      [{ symbol: 'BTC/USDC:USDC', side: 'short', contracts: 2, entryPrice: 61000, marginMode: 'cross' }],
    ],
  },
});
