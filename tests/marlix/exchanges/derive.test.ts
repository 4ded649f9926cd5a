/*
 * Runs the `derive` adapter through scripted requests, and checks the signed bodies of orders
 * above all. The first group has no markets and no options, so it loads the former and names its
 * wallet in the call; the second starts with both. Expected signatures are constants, so they hold
 * for these keys, addresses, amounts, nonces and the harness time: a change to one of those inputs
 * needs new signatures. Cases that must refuse an order have an empty dialogue, so the error has
 * to come before a request.
 */
import { vi } from 'vitest';
import {
  ArgumentsRequired,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
  RequestTimeout,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { derive } from '../../../marlix/exchanges/derive/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * Differs from `owner`, so that a mix-up shows: this address goes into the body as `signer`, the
 * other into the wallet header.
 */
const signer = '0xFCAd0B19bB29D4674531d6f115237E16AfCE377c';
const owner = `0x${'b2'.repeat(20)}`;
const options = { deriveWalletAddress: owner, subaccount_id: 9 };
const keys = { privateKey: `0x${'0123456789abcdef'.repeat(4)}`, walletAddress: signer };

const symbol = 'ETH/USD:USDC';
/**
 * The sub id is a string because it lies far beyond 2^53, where JavaScript numbers no longer hold
 * each integer exactly.
 */
const info = {
  base_asset_address: `0x${'a1'.repeat(20)}`,
  base_asset_sub_id: '39614081257132168796771975168',
};
const option = 'ETH/USDC:USDC-250110-2.5-P';
/**
 * The id writes the point of the strike as an underscore: 2_5 stands for 2.5.
 */
const markets = [
  { id: 'ETH-PERP', symbol, precision: { amount: 0.01, price: 0.01 }, info },
  { id: 'ETH-20250110-2_5-P', symbol: option, info },
];

/** Made with ethers. */
const signatures = {
  timestamp:
    '0x36ab4285541062934cfe34446cd674861af84256f3feb5a632d5fb77e56ec6143fa32f0c298b521db6f94db3d33b2a64e225c60f93912d644d2fd408914b0c551b',
  order:
    '0x482d8914e160c7aac6b8c5699d3b97f60b93a6221a27c2fb688d34f6f7c3f34441e2a641045fa53de058fe7b21c77863c4b761086766922ab32a12a962eeb34e1b',
  demoEdit:
    '0x525042794ac5ad286262fc0bfd2c0a404dc3ad5f752e73b7230a0d486b93a2b60e2a7c28ad657b71cc1a1cdd8d1c6a3a1859f183cc94f3f317cb3f466ec8de981b',
};
/**
 * What the bodies of a new order and an edit have in common. The expiry is in seconds, 7776000 of
 * them or 90 days after `now`, and is part of what is signed.
 */
const usualFields = {
  instrument_name: 'ETH-PERP',
  order_type: 'limit',
  subaccount_id: 9,
  signer,
  signature_expiry_sec: Math.floor(now / 1000) + 7776000,
};

const eth = { base_currency: 'ETH', quote_currency: 'USDC' };
/**
 * The order matters, as the loading case serves the first entry as a second page and the rest as
 * the first. `eth` is spread first, so the perpetual can replace its quote currency with USD. The
 * option's expiry is in seconds.
 */
const instruments = [
  { ...eth, instrument_name: 'ETH-USDC', instrument_type: 'erc20' },
  { ...eth, instrument_name: 'ETH-NEW', instrument_type: 'new' },
  { ...eth, instrument_name: 'ETH-PERP', instrument_type: 'perp', quote_currency: 'USD' },
  {
    ...eth,
    instrument_name: 'ETH-20250328-2_5-P',
    instrument_type: 'option',
    option_details: { expiry: 1743148800, strike: '2.5', option_type: 'P' },
  },
];

testAdapter(derive, keys, undefined, {
  'loads three kinds of market, and sums the portfolios of the wallet that the call names': {
    // The balance comes first because it loads the markets that the second element reads. Three
    // requests fetch the first page of each kind, and the fourth gets page 2 of `erc20`, whose
    // answer spoke of two pages. ETH-NEW, of an unknown type, is not among the expected markets.
    // The portfolios add up to exactly 0.3, where plain floating-point addition gives
    // 0.30000000000000004.
    call: async (exchange) => [await exchange.fetchBalance({ deriveWalletAddress: owner }), exchange.markets],
    dialogue: {
      'GET /public/get_all_currencies': { result: [{ currency: 'ETH' }] },
      'POST /public/get_all_instruments': inTurn(
        { result: { instruments: instruments.slice(1), pagination: { num_pages: 2 } } },
        { result: {} },
        { result: {} },
        reply({
          expects: { body: { expired: false, instrument_type: 'erc20', page_size: 1000, page: 2 } },
          body: { result: { instruments: instruments.slice(0, 1), pagination: { num_pages: 2 } } },
        }),
      ),
      'POST /private/get_all_portfolios': {
        result: ['0.1', '0.2'].map((amount) => ({ collaterals: [{ currency: 'ETH', amount }] })),
      },
    },
    body: { wallet: owner },
    headers: {
      'x-lyrawallet': owner,
      'x-lyratimestamp': String(now),
      'x-lyrasignature': signatures.timestamp,
    },
    returns: [
      { ETH: { total: 0.3, free: undefined } },
      {
        'ETH/USDC': { id: 'ETH-USDC', spot: true, margin: true },
        'ETH/USD:USDC': { swap: true, linear: true, contractSize: 1 },
        'ETH/USDC:USDC-250328-2.5-P': { option: true, strike: 2.5, optionType: 'put', expiry: 1743148800000 },
      },
    ],
  },
});

// These options hold no `max_fee`, so cases that build an order bring their own.
testAdapter(derive, { ...keys, options }, markets, {
  'a stop loss sends the cut amount that it signed, and its price unrounded': {
    // 0.129 is cut to the step of 0.01, and the signed amount must be the sent one, 0.12. The
    // price keeps its third decimal although the market's step is 0.01. The stop loss becomes a
    // trigger price and a type, watching the mark price by default. An untriggered order counts as
    // open, and the side is undefined because the answer has no direction.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'sell', 0.129, 2000.123, {
        max_fee: 1.5,
        stopLossPrice: 2010,
        timeInForce: 'GTC',
        reduceOnly: true,
        clientOrderId: 'mine',
      }),
    dialogue: {
      'POST /private/order': {
        result: {
          order: {
            order_id: 'o1',
            order_status: 'untriggered',
            trigger_type: 'stoploss',
            trigger_price: '2010',
            amount: '0.12',
            filled_amount: '0',
          },
        },
      },
    },
    body: {
      ...usualFields,
      direction: 'sell',
      nonce: now,
      amount: '0.12',
      limit_price: '2000.123',
      max_fee: '1.5',
      reduce_only: true,
      time_in_force: 'gtc',
      label: 'mine',
      referral_code: '0x1df97a2d511f6a9c797ec31c396fb92f03fc5276',
      trigger_price: '2010',
      trigger_type: 'stoploss',
      trigger_price_type: 'mark',
      signature: signatures.order,
    },
    returns: { id: 'o1', symbol, status: 'open', stopLossPrice: 2010, side: undefined, remaining: 0.12 },
  },
  "an edit on the demo host signs for that chain, with the caller's own nonce": {
    // Other chain, other signature: one made for the main host would not hold here. A `max_fee` of
    // 0 is a real value and is sent as 0, not taken for a missing one.
    call: (exchange) =>
      exchange.editOrder('o1', symbol, 'limit', 'buy', 1, 2000, { nonce: 5, postOnly: true, max_fee: 0 }),
    settings: { sandbox: true },
    dialogue: {
      'POST https://api-demo.lyra.finance/private/replace': { result: { order: { order_id: 'o2' } } },
    },
    body: {
      ...usualFields,
      order_id_to_cancel: 'o1',
      direction: 'buy',
      nonce: 5,
      amount: '1',
      limit_price: '2000',
      max_fee: '0',
      time_in_force: 'post_only',
      signature: signatures.demoEdit,
    },
    returns: { id: 'o2' },
  },
  'an edit takes the fee of new orders, and raises why its own was refused': {
    // The fee comes from the options of `createOrder`, since an edit places a new order. The
    // answer counts as a success in form, with the refusal inside `create_order_error`; the
    // message has to say that the old order is gone, or the caller would believe that it still
    // stands.
    call: (exchange) => exchange.editOrder('o1', symbol, 'limit', 'buy', 1, 2000),
    settings: { options: { ...options, createOrder: { max_fee: 1 } } },
    dialogue: { 'POST /private/replace': { result: { create_order_error: { code: 11000 }, order: null } } },
    throws: new InsufficientFunds(
      'derive editOrder() has cancelled the old order, and the new one was refused: {"code":"11000"}',
    ),
  },
  'an order for an option is signed for no longer than the option lives': {
    // The expiry is that of the option, 08:00 UTC on 10 January 2025, in place of the usual 90
    // days. `createOrderRequest` builds and signs without sending.
    call: (exchange) => exchange.createOrderRequest(option, 'limit', 'buy', 1, 2000, { max_fee: 1 }),
    dialogue: {},
    returns: { signature_expiry_sec: Date.UTC(2025, 0, 10, 8) / 1000 },
  },
  'an order whose fate is unknown is not sent again': {
    call: (exchange) => {
      // Each attempt has to be signed, so the calls of `sign` count the attempts; the spy still
      // runs the real method. One call shows that the two general retries were not used. The order
      // may have reached the book, and a repeat could place it twice.
      const sign = vi.spyOn(exchange, 'sign');
      return exchange
        .createOrder(symbol, 'limit', 'buy', 1, 2000, { max_fee: 1 })
        .catch((error) => [error.constructor, sign.mock.calls.length]);
    },
    settings: { options: { ...options, maxRetriesOnFailure: 2 } },
    dialogue: { 'POST /private/order': { error: { code: 9000 } } },
    returns: [RequestTimeout, 1],
  },
  'orders of one millisecond differ in their nonce, and an empty referral code is not sent': {
    // The clock stands still, so the second nonce is raised by one; two equal nonces would make
    // the orders indistinguishable.
    call: (exchange) => [1, 2].map(() => exchange.createOrderRequest(symbol, 'limit', 'buy', 1, 2000)),
    settings: { options: { ...options, id: '', max_fee: 1 } },
    dialogue: {},
    returns: [{ nonce: now, referral_code: undefined }, { nonce: now + 1 }],
  },
  'a test is only checked, and needs no id': {
    // The debug endpoint gives back the signed data instead of an order. The side is read from
    // `is_bid`, and the nonce of 5 serves as the time.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 2000, { max_fee: 1, test: true }),
    dialogue: { 'POST /private/order_debug': { result: { raw_data: { nonce: 5, data: { is_bid: true } } } } },
    returns: { side: 'buy', timestamp: 5, type: 'limit' },
  },
  'an exit waits for the kind of price that was named': {
    // Without `triggerPriceType` the kind would be `mark`, as in the stop-loss case above. The
    // pattern is matched against the text of the body, so the two fields must stay next to each
    // other.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'sell', 1, 2100, {
        max_fee: 1,
        takeProfitPrice: 2110,
        triggerPriceType: 'index',
      }),
    dialogue: { 'POST /private/order': { result: { order: { order_id: 'o1' } } } },
    body: /"trigger_type":"takeprofit","trigger_price_type":"index"/,
    returns: { id: 'o1' },
  },
  'an order waits for one exit only, and none can be attached to it': {
    call: (exchange) => {
      // Turns a refusal into its class, so that both attempts can be compared in one result.
      const place = (exits: Dict) =>
        exchange
          .createOrder(symbol, 'limit', 'sell', 1, 2000, { max_fee: 1, ...exits })
          .catch((error) => error.constructor);
      // The first order names two exits while the request has room for one trigger. The second
      // uses `stopLoss`, which means an exit attached to the order, unlike `stopLossPrice`, which
      // makes the order itself the exit.
      return Promise.all([place({ stopLossPrice: 1900, takeProfitPrice: 2100 }), place({ stopLoss: 1900 })]);
    },
    dialogue: {},
    returns: [NotSupported, NotSupported],
  },
  'an order that waits, and then goes at the market, has a price beyond its trigger': {
    call: async (exchange) => {
      // `as const` keeps this a tuple, which TypeScript needs to spread it into fixed parameters.
      const terms = [symbol, 'market', 'sell', 1, 2000] as const;
      // Price and trigger are both 2000, the edge case: equal is not beyond. The edit names its
      // trigger in the exchange's own fields, and the check must hold there too.
      const orders = [
        exchange.createOrder(...terms, { stopLossPrice: 2000 }),
        exchange.editOrder('o1', ...terms, { trigger_price: '2000', trigger_type: 'stoploss' }),
      ];
      return Promise.all(orders.map((order) => order.catch((error) => error.constructor)));
    },
    settings: { options: { ...options, max_fee: 1 } },
    dialogue: {},
    returns: [InvalidOrder, InvalidOrder],
  },
  'reduce-only does not go with post-only, under any name': {
    // Both settings come in the exchange's own words, so the check has to look at the final fields
    // and not just at `reduceOnly` and `postOnly`.
    call: (exchange) =>
      exchange.editOrder('o1', symbol, 'limit', 'buy', 1, 2000, {
        reduce_only: true,
        time_in_force: 'post_only',
      }),
    dialogue: {},
    throws: new InvalidOrder('derive cannot use reduce only with post only time in force'),
  },
  'an edit without a side is not signed as a sale': {
    call: (exchange) => exchange.editOrder('o1', symbol, 'limit', '', 1, 2000),
    dialogue: {},
    throws: new ArgumentsRequired('derive editOrder() requires a side argument'),
  },
  'a cancel by label names no order id; an empty subaccount means the remembered one': {
    // The label selects another endpoint, whose answer is a mere count. The returned order is
    // therefore made up from the call's own symbol and label.
    call: (exchange) => exchange.cancelOrder('', symbol, { clientOrderId: 'mine', subaccount_id: '' }),
    dialogue: { 'POST /private/cancel_by_label': { result: { cancelled_orders: 1 } } },
    body: { label: 'mine', instrument_name: 'ETH-PERP', subaccount_id: 9 },
    returns: { symbol, client_order_id: 'mine' },
  },
  'a cancel by label that has met no order raises': {
    // The answer is no error in form, so the count of 0 is the one sign that nothing was
    // cancelled.
    call: (exchange) => exchange.cancelOrder('', symbol, { clientOrderId: 'mine' }),
    dialogue: { 'POST /private/cancel_by_label': { result: { cancelled_orders: 0 } } },
    throws: new OrderNotFound(),
  },
  'a refused cancel raises the class of its code': {
    // `trigger` selects the endpoint for waiting orders, whose body carries no instrument. The
    // numeric code appears as a string in the message.
    call: (exchange) => exchange.cancelOrder('o1', symbol, { trigger: true }),
    dialogue: { 'POST /private/cancel_trigger_order': { error: { code: 11006 } } },
    body: { order_id: 'o1', subaccount_id: 9 },
    throws: new OrderNotFound('derive {"error":{"code":"11006"}}'),
  },
  'open trigger orders are the untriggered ones, and paging ends beyond the last page': {
    // The exchange still answers page 2 with an order, o2, although there is one page. Since 2 is
    // greater than `num_pages`, that order is dropped and paging stops; without the check it would
    // go on.
    call: (exchange) =>
      exchange.fetchOpenOrders(undefined, undefined, undefined, { trigger: true, paginate: true }),
    dialogue: {
      'POST /private/get_orders': inTurn(
        ...[1, 2].map((page) =>
          reply({
            expects: { body: { subaccount_id: 9, page_size: 500, status: 'untriggered', page } },
            body: { result: { orders: [{ order_id: `o${page}` }], pagination: { num_pages: 1 } } },
          }),
        ),
      ),
    },
    returns: [{ id: 'o1' }],
  },
  'own trades end where the caller wants, and begin with the oldest of the page': {
    // The limit stays out of the request, which asks for 1000. The answer is newest first, so 7
    // and 6 are put in order before the limit of 1 keeps trade 6, the next one after the start.
    call: (exchange) => exchange.fetchMyTrades(symbol, 5, 1, { until: 8 }),
    dialogue: {
      'POST /private/get_trade_history': {
        result: {
          trades: [7, 6].map((timestamp) => ({ trade_id: `t${timestamp}`, timestamp })),
          pagination: { num_pages: 1 },
        },
      },
    },
    body: {
      subaccount_id: 9,
      instrument_name: 'ETH-PERP',
      page_size: 1000,
      from_timestamp: 5,
      to_timestamp: 8,
    },
    returns: [{ id: 't6' }],
  },
  'the next page of the trades of an order is as long as the first': {
    // Pages count in units of their size: at 1000, page 2 begins with record 1001. A smaller size
    // would make it repeat records of the first page.
    call: (exchange) => exchange.fetchOrderTrades('o1', undefined, undefined, undefined, { page: 2 }),
    dialogue: { 'POST /private/get_trade_history': { result: { trades: [], pagination: { num_pages: 2 } } } },
    body: { subaccount_id: 9, order_id: 'o1', page: 2, page_size: 1000 },
    returns: [],
  },
  'deposits since a start come all at once, however many they are': {
    // The events are 0 to 99 milliseconds old and so lie after the start, a second ago. None may
    // be cut off.
    call: async (exchange) =>
      (await exchange.fetchDeposits('USDC', now - 1000, undefined, { paginate: true })).length,
    dialogue: {
      'POST /private/get_deposit_history': {
        result: {
          events: Array.from({ length: 100 }, (_, age) => ({ asset: 'USDC', timestamp: now - age })),
        },
      },
    },
    returns: 100,
  },
  'a position below zero is short': {
    // The sign of the amount gives the side and is then removed: 2.5 contracts at 100 are worth
    // 250.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'POST /private/get_positions': {
        result: { positions: [{ instrument_name: 'ETH-PERP', amount: '-2.5', mark_price: '100' }] },
      },
    },
    returns: [{ symbol, side: 'short', contracts: 2.5, notional: 250 }],
  },
  "a ticker's fraction is no change of price": {
    // 0.05 is a fraction and becomes 5 percent. The absolute change stays undefined, as the answer
    // has no prices to work it out from.
    call: (exchange) => exchange.fetchTicker(symbol),
    dialogue: { 'POST /public/get_ticker': { result: { stats: { percent_change: '0.05' } } } },
    returns: { symbol, percentage: 5, change: undefined },
  },
});
