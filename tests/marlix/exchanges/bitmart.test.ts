/*
 * Drives the bitmart adapter through scripted requests and replies, covering spot, isolated margin
 * and contracts. The first table loads currencies and markets from the exchange where a case needs
 * them, because withdrawals and deposit addresses depend on the networks found there. The second
 * table is given its two markets and goes on to balances, market data, orders, positions,
 * transfers and errors. A case states the expected result or error; bodies can be expected for the
 * whole case, where they describe the last request, or inside a single reply when several requests
 * must be told apart.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  BadResponse,
  BadSymbol,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitmart } from '../../../marlix/exchanges/bitmart/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The `uid` holds the memo, which goes into the text that is signed but into none of the headers
 * expected below.
 */
const credentials = { apiKey: 'key', secret: 'secret', uid: 'memo' };
/**
 * The payload is the query string without its question mark for a GET, the exact JSON text for a
 * POST, and empty when there is neither. A change in the order of JSON keys therefore changes the
 * signature.
 */
const signed = (payload: string) => ({
  'x-bm-key': 'key',
  'x-bm-timestamp': String(now),
  'x-bm-broker-id': 'OLPFBOlUylfkze698',
  'x-bm-sign': createHmac('sha256', 'secret').update(`${now}#memo#${payload}`).digest('hex'),
});
const ok = (data?: unknown) => ({ code: 1000, message: 'OK', data });

const pair = { base_currency: 'BTC', quote_currency: 'USDT' };
/**
 * Each currency entry is a coin on one network, with the network often as a suffix of the id.
 * APE-NFT looks the same but its suffix is no network, and the nameless entry has no id at all;
 * neither may upset the loading. BTCUSDTX has no expiry and comes last, so it could overwrite the
 * perpetual if the product type were ignored.
 */
const loading = {
  'GET https://api-cloud.bitmart.com/account/v1/currencies': ok({
    currencies: [
      {
        currency: 'USDT-ERC20',
        network: 'Ethereum',
        withdraw_fee: '5',
        withdraw_enabled: true,
        deposit_enabled: true,
      },
      { currency: 'USDT-TRC20', network: 'TRX', withdraw_fee: '1' },
      { currency: 'ETH-ARBI', network: 'ARBI' },
      { currency: 'ETH', network: 'ETH' },
      { currency: 'USDC-SOL', network: 'SOL' },
      { currency: 'USDC-BSC_BNB', network: 'BSC' },
      { currency: 'APE-NFT', network: 'ERC20' },
      { name: 'Nameless' },
    ],
  }),
  'GET https://api-cloud.bitmart.com/spot/v1/symbols/details': ok({
    symbols: [
      {
        ...pair,
        symbol: 'BTC_USDT',
        trade_status: 'trading',
        price_max_precision: 4,
        min_buy_amount: '5',
        min_sell_amount: '10',
      },
    ],
  }),
  'GET https://api-cloud-v2.bitmart.com/contract/public/details': ok({
    symbols: [
      { ...pair, symbol: 'BTCUSDT', product_type: 1, expire_timestamp: 0, contract_size: '0.001' },
      { ...pair, symbol: 'BTCUSDT0328', product_type: 2, expire_timestamp: Date.UTC(2025, 2, 28) },
      { ...pair, symbol: 'BTCUSDTX', product_type: 3, expire_timestamp: 0 },
    ],
  }),
};
/**
 * Only the entry with status '1' counts as under way. The last one is for contracts too, and its
 * end time 5 must not replace 9.
 */
const maintenances = [
  { service_type: 'spot', status: '0', end_time: 9 },
  { service_type: 'contract', status: '1', end_time: 9 },
  { service_type: 'contract', status: '2', end_time: 5 },
];
/**
 * Each reply checks its own request, so a wrong currency id shows at the withdrawal that sent it.
 * The tag travels as address_memo.
 */
const withdrawn = (currency: string) =>
  reply({
    expects: {
      body: { currency, amount: 10, destination: 'To Digital Address', address: '0xabc', address_memo: '7' },
    },
    body: ok({ withdraw_id: 'w1' }),
  });

testAdapter(bitmart, credentials, undefined, {
  'markets come from two hosts, and no future takes the place of the perpetual': {
    // The minimum cost is the larger of 5 and 10, and four decimals become a price step of 0.0001.
    // The USDT fee is the lowest of its networks, 1 rather than 5. An expire_timestamp of 0
    // becomes undefined, while month 2 in Date.UTC is March and gives the suffix 250328.
    call: async (exchange) => ({ markets: await exchange.loadMarkets(), currencies: exchange.currencies }),
    dialogue: loading,
    returns: {
      markets: {
        'BTC/USDT': { active: true, precision: { price: 0.0001 }, limits: { cost: { min: 10 } } },
        'BTC/USDT:USDT': { id: 'BTCUSDT', swap: true, expiry: undefined, contractSize: 0.001 },
        'BTC/USDT:USDT-250328': { id: 'BTCUSDT0328', future: true },
      },
      currencies: {
        USDT: {
          id: 'USDT',
          fee: 1,
          networks: { ERC20: { id: 'ERC20', active: true }, TRC20: { active: false } },
        },
        'APE-NFT': { type: 'other' },
      },
    },
  },
  'only a maintenance that is under way stops the exchange': {
    // Each call asks the exchange again, hence two equal replies. Without a type the spot service
    // is meant, and its status '0' leaves the exchange ok with no eta.
    call: async (exchange) => [await exchange.fetchStatus(), await exchange.fetchStatus({ type: 'swap' })],
    dialogue: {
      'GET /system/service': inTurn(...Array.from({ length: 2 }, () => ok({ service: maintenances }))),
    },
    returns: [
      { status: 'ok', eta: undefined },
      { status: 'maintenance', eta: 9 },
    ],
  },
  'a withdrawal names the currency id of its network, under either code of it': {
    call: async (exchange) => {
      // With no network named, USDT goes out on TRC20, although ERC20 stands first in the loaded
      // list.
      await exchange.withdraw('USDT', 10, '0xabc', '7');
      // The exchange lists this network as BSC and the id ends in BSC_BNB, so the id has to come
      // from the loaded entry.
      await exchange.withdraw('USDC', 10, '0xabc', '7', { network: 'BEP20' });
      // No entry for USDC on this network was loaded; the id is then built from the coin and the
      // exchange's own suffix, MATIC.
      await exchange.withdraw('USDC', 10, '0xabc', '7', { network: 'POLYGON' });
      // On its own chain ETH has no suffix, and ERC20 must find the network listed as ETH. Only
      // this last withdrawal is returned.
      return exchange.withdraw('ETH', 10, '0xabc', '7', { network: 'ERC20' });
    },
    dialogue: {
      ...loading,
      'POST /account/v1/withdraw/apply': inTurn(
        ...['USDT-TRC20', 'USDC-BSC_BNB', 'USDC-MATIC', 'ETH'].map(withdrawn),
      ),
    },
    returns: { id: 'w1', type: 'withdrawal', currency: 'ETH', address: '0xabc', tag: '7' },
  },
  'it never takes the first of several networks': {
    // USDC has two networks and no default among them. Coins sent over the wrong one may be lost,
    // so the caller has to choose, and the error offers the unified code BEP20 rather than BSC.
    call: (exchange) => exchange.withdraw('USDC', 10, '0xabc'),
    dialogue: loading,
    throws: new ArgumentsRequired(
      'bitmart withdraw() requires a network parameter for USDC, one of (SOL, BEP20)',
    ),
  },
  'a deposit address tells its network, and a query is signed': {
    // The signature covers the query alone. An empty address_memo becomes an undefined tag, so
    // that nobody takes it for a real one.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: {
      ...loading,
      'GET /account/v1/deposit/address?currency=USDT-TRC20': ok({
        currency: 'USDT-TRC20',
        chain: 'USDT-TRC20',
        address: 'Tabc',
        address_memo: '',
      }),
    },
    headers: signed('currency=USDT-TRC20'),
    returns: { currency: 'USDT', network: 'TRC20', address: 'Tabc', tag: undefined },
  },
  'the address of another network is not given': {
    // The reply's currency id belongs to TRC20 while ERC20 was asked for. Handing out the address
    // could send a deposit over the wrong chain, so the adapter raises instead.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'ERC20' }),
    dialogue: {
      ...loading,
      'GET /account/v1/deposit/address*': ok({ currency: 'USDT-TRC20', address: 'Tabc' }),
    },
    throws: new InvalidAddress(),
  },
});

const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * One contract is 0.001 BTC and amounts are whole contracts, so swap volumes and costs below are
 * multiplied by 0.001.
 */
const markets = [
  { id: 'BTC_USDT', symbol: spot },
  { id: 'BTCUSDT', symbol: swap, contractSize: 0.001, precision: { amount: 1, price: 0.1 } },
];
/**
 * Checks the body of a single request, then answers with the id o1; this lets one case place
 * several orders and check each of them.
 */
const placed = (body: Dict) => reply({ expects: { body }, body: ok({ order_id: 'o1' }) });
const spotBuy = { symbol: 'BTC_USDT', side: 'buy' };
const contracts = { symbol: 'BTCUSDT', size: 2 };
/**
 * The empty dialogue means that the call has to fail before anything is sent. NotSupported is the
 * default, and cases that lack an argument pass their own error.
 */
const refused = (call: (exchange: bitmart) => unknown, throws: Error = new NotSupported()) => ({
  call,
  dialogue: {},
  throws,
});

testAdapter(bitmart, credentials, markets, {
  'the spot wallet': {
    // The request has neither query nor body, so the signed payload is empty.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /spot/v1/wallet': ok({ wallet: [{ id: 'BTC', available: '1.5', frozen: '0.5' }] }) },
    headers: signed(''),
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 } },
  },
  'the equity of the contract wallet has the margin of positions in it': {
    // Used is equity less available, 100 - 10 = 90. The frozen balance of 5 would leave out the
    // margin held by positions.
    call: (exchange) => exchange.fetchBalance({ type: 'swap' }),
    dialogue: {
      'GET /contract/private/assets-detail': ok([
        { currency: 'USDT', available_balance: '10', frozen_balance: '5', equity: '100' },
      ]),
    },
    returns: { USDT: { free: 10, used: 90, total: 100 } },
  },
  'isolated margin has one balance for each pair': {
    // The result is keyed by pair first and by currency second. Debt adds principal and interest,
    // 0.1 + 0.2; floating-point addition would give 0.30000000000000004, so the sum has to be made
    // in decimals.
    call: (exchange) => exchange.fetchBalance({ marginMode: 'isolated' }),
    dialogue: {
      'GET /spot/v1/margin/isolated/account': ok({
        symbols: [
          {
            symbol: 'ETH_USDT',
            base: { currency: 'ETH', available: '1', frozen: '0', total_asset: '1' },
            quote: {
              currency: 'USDT',
              available: '5',
              total_asset: '5',
              borrow_unpaid: '0.1',
              interest_unpaid: '0.2',
            },
          },
        ],
      }),
    },
    returns: { 'ETH/USDT': { ETH: { total: 1 }, USDT: { free: 5, debt: 0.3 } } },
  },
  'spot tickers come as rows': {
    // Fields are known only by their place in the row, so a shifted index would silently swap
    // values. The change of 0.1 is a fraction and becomes 10 percent, and the volume 2.1E+2 must
    // be read as 210.
    call: (exchange) => exchange.fetchTickers(),
    dialogue: {
      'GET /spot/quotation/v3/tickers': ok([
        ['BTC_USDT', '110', '2', '2.1E+2', '100', '120', '90', '0.1', '109', '3', '111', '4', '7'],
      ]),
    },
    returns: {
      [spot]: {
        last: 110,
        baseVolume: 2,
        quoteVolume: 210,
        open: 100,
        high: 120,
        percentage: 10,
        bid: 109,
        askVolume: 4,
        timestamp: 7,
      },
    },
  },
  'the volume of a contract is counted in contracts, and its change is a fraction': {
    // A volume of 3000 contracts at 0.001 each is 3 in the base currency, while the turnover needs
    // no conversion. The change 0.004 becomes 0.4 percent.
    call: (exchange) => exchange.fetchTicker(swap),
    dialogue: {
      'GET /contract/public/details?symbol=BTCUSDT': ok({
        symbols: [{ symbol: 'BTCUSDT', volume_24h: '3000', turnover_24h: '300', change_24h: '0.004' }],
      }),
    },
    returns: { baseVolume: 3, quoteVolume: 300, percentage: 0.4 },
  },
  'trades of a time are picked out of the longest list of the newest': {
    // The list runs from newest to oldest. Asking for a single trade would bring only time 4, so
    // 50 are requested, those from 2 to 3 are kept, and the limit of 1 then leaves the earliest.
    call: (exchange) => exchange.fetchTrades(spot, 2, 1, { until: 3 }),
    dialogue: {
      'GET /spot/quotation/v3/trades?symbol=BTC_USDT&limit=50': ok(
        [4, 3, 2, 1].map((time) => ['BTC_USDT', time, '100', '1', 'buy']),
      ),
    },
    returns: [{ timestamp: 2 }],
  },
  'contract candles begin a second early and end after 500 at most': {
    // The start is 1700000040 - 1 seconds, and the end lies 500 * 60 seconds after that start, at
    // 1700030039, although 1000 candles were asked for. Candle times come back in seconds and are
    // returned in milliseconds.
    call: (exchange) => exchange.fetchMarkOHLCV(swap, '1m', 1_700_000_040_000, 1000),
    dialogue: {
      'GET /contract/public/markprice-kline?symbol=BTCUSDT&step=1&start_time=1700000039&end_time=1700030039':
        ok([
          {
            timestamp: 1_700_000_040,
            open_price: '1',
            high_price: '4',
            low_price: '0.5',
            close_price: '2',
            volume: '7',
          },
        ]),
    },
    returns: [[1_700_000_040_000, 1, 4, 0.5, 2, 7]],
  },
  'spot orders: a given cost wins, and IOC changes only a limit order': {
    call: async (exchange) => {
      // A market buy is sent as money to spend: 2 * 3.509 = 7.018, cut to 7.01 so that it never
      // exceeds what was asked.
      const byPrice = await exchange.createOrder(spot, 'market', 'buy', 2, 3.509);
      // The cost of 50 replaces 2 * 3.5, so the amount 2 no longer describes the order and is
      // returned as undefined. IOC leaves the type at market.
      const byCost = await exchange.createOrder(spot, 'market', 'buy', 2, 3.5, {
        cost: 50,
        timeInForce: 'IOC',
      });
      // There is no separate field for the time in force here; the order type itself becomes ioc.
      await exchange.createOrder(spot, 'limit', 'buy', 2, 100, { timeInForce: 'IOC' });
      // A stop loss moves the order to the algo endpoint, and its trigger is brought to the price
      // precision, from 90.001 to 90.
      await exchange.createOrder(spot, 'limit', 'buy', 2, 100, { stopLossPrice: 90.001 });
      // This is the last request, so the signed headers check its exact JSON, including the order
      // of the keys and the type limit_maker for post-only.
      await exchange.createOrder(spot, 'limit', 'buy', 2, 100, {
        postOnly: true,
        marginMode: 'isolated',
        clientOrderId: 'c1',
      });
      return [byPrice.amount, byCost.amount];
    },
    dialogue: {
      'POST /spot/v2/submit_order': inTurn(
        placed({ ...spotBuy, type: 'market', notional: '7.01' }),
        placed({ ...spotBuy, type: 'market', notional: '50' }),
        placed({ ...spotBuy, type: 'ioc', size: '2', price: '100' }),
      ),
      'POST /spot/v4/algo/submit_order': placed({
        ...spotBuy,
        type: 'tp/sl',
        trigger_type: 'limit',
        trigger_price: '90',
        size: '2',
        price: '100',
      }),
      'POST /spot/v1/margin/submit_order': ok({ order_id: 'o1' }),
    },
    headers: signed(
      '{"symbol":"BTC_USDT","side":"buy","type":"limit_maker","size":"2","price":"100","clientOrderId":"c1"}',
    ),
    returns: [2, undefined],
  },
  'a batch names client ids as margin does': {
    // The symbol stands once beside the list, not in each order. The ids lie one level deeper than
    // usual, under a second `data`.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: spot, type: 'limit', side: 'buy', amount: 2, price: 100, params: { clientOrderId: 'c1' } },
      ]),
    dialogue: { 'POST /spot/v4/batch_orders': ok({ data: { orderIds: ['o1'] } }) },
    body: {
      symbol: 'BTC_USDT',
      orderParams: [{ side: 'buy', type: 'limit', size: '2', price: '100', clientOrderId: 'c1' }],
    },
    returns: [{ id: 'o1' }],
  },
  'canceled orders are picked out of the history before the limit cuts': {
    // If the limit of 1 were applied first, it would keep the filled o3 and the filter would leave
    // nothing. Partially canceled orders count as canceled, so the newest match is o2; the
    // expected body names no limit.
    call: (exchange) => exchange.fetchCanceledOrders(spot, undefined, 1),
    dialogue: {
      'POST /spot/v4/query/history-orders': ok([
        { orderId: 'o1', state: 'canceled', createTime: 1 },
        { orderId: 'o2', state: 'partially_canceled', createTime: 2 },
        { orderId: 'o3', state: 'filled', createTime: 3 },
      ]),
    },
    body: { symbol: 'BTC_USDT' },
    returns: [{ id: 'o2' }],
  },
  'what is open now is no history': {
    // Asking for pages makes no sense for a list of current orders, so one request goes out, with
    // the start time and no end.
    call: (exchange) => exchange.fetchOrdersByStatus('open', spot, 5000, undefined, { paginate: true }),
    dialogue: { 'POST /spot/v4/query/open-orders': ok([]) },
    body: { symbol: 'BTC_USDT', startTime: 5000 },
    returns: [],
  },
  'a waiting order has its price beside the trigger': {
    // The trigger comes from trigger_price and the limit price from executive_price. A '0' there
    // stands for no price and must become undefined, or the order would seem to trade at zero.
    call: (exchange) => exchange.fetchOpenOrders(swap, undefined, undefined, { trigger: true }),
    dialogue: {
      'GET /contract/private/current-plan-order?symbol=BTCUSDT&limit=100': ok([
        { order_id: 'o1', symbol: 'BTCUSDT', trigger_price: '90', executive_price: '89' },
        { order_id: 'o2', symbol: 'BTCUSDT', trigger_price: '90', executive_price: '0' },
      ]),
    },
    returns: [
      { triggerPrice: 90, price: 89 },
      { triggerPrice: 90, price: undefined },
    ],
  },
  'each kind of contract order has its endpoint': {
    // The side number joins direction and purpose: 1 opens with a buy, 2 closes with a buy, 3
    // closes with a sell, 4 opens with a sell. The dialogue is keyed by endpoint, so an order sent
    // to the wrong one finds no reply.
    call: async (exchange) => {
      // Reduce-only turns the buy into side 2, and FOK becomes mode 2.
      await exchange.createOrder(swap, 'limit', 'buy', 2, 100, { reduceOnly: true, timeInForce: 'FOK' });
      // An opening sell needs no direction from the caller: price_way 2 is filled in, as are
      // leverage 1 and cross margin.
      await exchange.createOrder(swap, 'market', 'sell', 2, undefined, { triggerPrice: 90 });
      // The stop loss closes a position without being told reduceOnly, hence side 3. The limit
      // price goes out under two names, price and executive_price.
      await exchange.createOrder(swap, 'limit', 'sell', 2, 89, { stopLossPrice: 90 });
      // Changing the exit to a market order sends an executive_price of '0'.
      await exchange.editOrder('o1', swap, 'market', 'sell', 2, undefined, { stopLossPrice: 91 });
      // The price argument is not a limit here but the point where trailing starts, so it becomes
      // activation_price. The given leverage of 3 replaces the default of 1.
      return exchange.createOrder(swap, 'market', 'buy', 2, 100, { trailingPercent: 1.5, leverage: 3 });
    },
    dialogue: {
      'POST /contract/private/submit-order': placed({
        ...contracts,
        type: 'limit',
        side: 2,
        mode: 2,
        price: '100',
        open_type: 'cross',
      }),
      'POST /contract/private/submit-plan-order': placed({
        ...contracts,
        type: 'market',
        side: 4,
        trigger_price: '90',
        price_type: 1,
        price_way: 2,
        leverage: '1',
        open_type: 'cross',
      }),
      'POST /contract/private/submit-tp-sl-order': placed({
        ...contracts,
        type: 'stop_loss',
        side: 3,
        category: 'limit',
        trigger_price: '90',
        price: '89',
        executive_price: '89',
        price_type: 1,
        plan_category: 1,
      }),
      'POST /contract/private/modify-tp-sl-order': reply({
        expects: {
          body: {
            symbol: 'BTCUSDT',
            order_id: 'o1',
            category: 'market',
            trigger_price: '91',
            executive_price: '0',
            price_type: 1,
            plan_category: 1,
          },
        },
        body: ok({ order_id: 'o1' }),
      }),
      'POST /contract/private/submit-trail-order': placed({
        ...contracts,
        side: 1,
        callback_rate: '1.5',
        activation_price: '100',
        activation_price_type: 1,
        leverage: '3',
        open_type: 'cross',
      }),
    },
    returns: { id: 'o1', symbol: swap, type: 'market', side: 'buy', amount: 2 },
  },
  'a closing trigger order waits in the direction that is asked, for the price that is named': {
    // A sell that closes a long could be a stop below the price or a profit above it, so the side
    // alone cannot tell the direction. 'descending' becomes price_way 2 and 'mark' becomes
    // price_type 2. The next case leaves the direction out and is refused.
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 2, undefined, {
        triggerPrice: 90,
        triggerPriceType: 'mark',
        triggerDirection: 'descending',
        reduceOnly: true,
      }),
    dialogue: { 'POST /contract/private/submit-plan-order': ok({ order_id: 'o1' }) },
    body: {
      ...contracts,
      type: 'market',
      side: 3,
      trigger_price: '90',
      price_type: 2,
      price_way: 2,
      leverage: '1',
      open_type: 'cross',
    },
  },
  'without one it might go at once': refused(
    (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 2, undefined, { triggerPrice: 90, reduceOnly: true }),
    new ArgumentsRequired(),
  ),
  'an exit cannot be post-only': refused((exchange) =>
    exchange.createOrder(swap, 'limit', 'sell', 2, 91, { stopLossPrice: 90, postOnly: true }),
  ),
  'a trailing order needs the price at which it begins': refused(
    (exchange) => exchange.createOrder(swap, 'market', 'buy', 2, undefined, { trailingPercent: 1 }),
    new ArgumentsRequired(),
  ),
  'cross margin would go to the spot wallet': refused((exchange) =>
    exchange.createOrder(spot, 'limit', 'buy', 2, 100, { marginMode: 'cross' }),
  ),
  'so would a conditional order on margin': refused((exchange) =>
    exchange.createOrder(spot, 'limit', 'buy', 2, 100, { marginMode: 'isolated', triggerPrice: 90 }),
  ),
  'and one in a batch': refused((exchange) =>
    exchange.createOrders([
      { symbol: spot, type: 'limit', side: 'buy', amount: 2, price: 100, params: { marginMode: 'isolated' } },
    ]),
  ),
  'a trigger flag must not cancel the plain orders of a swap': refused((exchange) =>
    exchange.cancelAllOrders(swap, { trigger: true }),
  ),
  'nor those of spot, under either of its names': {
    // One name says false and the other true; the true one must win. Otherwise the call would fall
    // through to the plain orders and cancel those.
    call: (exchange) => exchange.cancelAllOrders(spot, { stop: false, trigger: true }),
    dialogue: { 'POST /spot/v4/algo/cancel_all': ok() },
    body: { symbol: 'BTC_USDT', type: 'trigger' },
  },
  'nor does a list of them end plain ones': refused((exchange) =>
    exchange.cancelOrders(['o1'], spot, { trigger: true }),
  ),
  'nor must the trailing flag': refused((exchange) => exchange.cancelAllOrders(spot, { trailing: true })),
  'a cancel of all orders needs the word of success': {
    // An empty object carries no code 1000, so it cannot prove that anything was cancelled.
    call: (exchange) => exchange.cancelAllOrders(swap),
    dialogue: { 'POST /contract/private/cancel-orders': {} },
    throws: new BadResponse(),
  },
  'a limit stop loss needs its price': refused(
    (exchange) => exchange.createOrder(swap, 'limit', 'sell', 2, undefined, { stopLossPrice: 90 }),
    new ArgumentsRequired(),
  ),
  'an edit that names no type leaves the price of an exit as it is': {
    // Neither category nor executive_price may be sent. A '0' filled in by default would turn a
    // limit exit into a market one, as the edit to a market order above shows.
    call: (exchange) =>
      exchange.editOrder('o1', swap, '', 'sell', undefined, undefined, { stopLossPrice: 91 }),
    dialogue: { 'POST /contract/private/modify-tp-sl-order': ok({ order_id: 'o1' }) },
    body: { symbol: 'BTCUSDT', order_id: 'o1', trigger_price: '91', price_type: 1 },
  },
  'an edit cannot attach both exits': refused((exchange) =>
    exchange.editOrder('1', swap, 'limit', 'buy', undefined, undefined, {
      stopLoss: { triggerPrice: 90 },
      takeProfit: { triggerPrice: 110 },
    }),
  ),
  'an edit sends a long id as an integer with every digit, and the contracts too': {
    // The id is beyond the integers that a JavaScript number holds exactly. The reply is therefore
    // given as raw text, and the id stays a string inside the adapter, yet must be written without
    // quotes in the request. Size is a number too, while price remains a string.
    call: (exchange) => exchange.editOrder('12345678901234567891', swap, 'limit', 'buy', 2, 100),
    dialogue: {
      'POST /contract/private/modify-limit-order': '{"code":1000,"data":{"order_id":12345678901234567891}}',
    },
    headers: signed('{"symbol":"BTCUSDT","order_id":12345678901234567891,"size":2,"price":"100"}'),
    returns: { id: '12345678901234567891' },
  },
  'a spot order that was not cancelled raises': {
    // The code 1000 only says that the request was understood; `result` decides whether the order
    // was cancelled.
    call: (exchange) => exchange.cancelOrder('o1', spot),
    dialogue: { 'POST /spot/v3/cancel_order': ok({ result: false }) },
    body: { symbol: 'BTC_USDT', order_id: 'o1' },
    throws: new InvalidOrder('bitmart cancelOrder() BTC/USDT order id o1 is filled or canceled'),
  },
  'an order is read with the statuses of its own market': {
    // State 4 covers two outcomes: o2 traded 1 of 2 and counts as canceled, while o1 shows no such
    // shortfall and counts as closed. The price may be the words 'market price', which must not
    // end up as a number.
    call: (exchange) => exchange.fetchOpenOrders(undefined, undefined, undefined, { type: 'swap' }),
    dialogue: {
      'GET /contract/private/get-open-orders?limit=100': ok([
        { order_id: 'o1', symbol: 'BTCUSDT', state: 4, side: 3, size: '2', price: 'market price' },
        { order_id: 'o2', symbol: 'BTCUSDT', state: 4, side: 3, size: '2', deal_size: '1' },
      ]),
    },
    returns: [
      { symbol: swap, status: 'closed', side: 'sell', amount: 2, price: undefined },
      { status: 'canceled', filled: 1 },
    ],
  },
  'the fee of a contract purchase is in the currency that settles it': {
    // The query takes seconds, so 5500 is rounded down to 5 and 8500 up to 9, which loses no trade
    // at the edges. The cost is 2 * 100 * 0.001 = 0.2.
    call: (exchange) => exchange.fetchMyTrades(swap, 5500, undefined, { until: 8500 }),
    dialogue: {
      'GET /contract/private/trades?symbol=BTCUSDT&start_time=5&end_time=9': ok([
        { symbol: 'BTCUSDT', side: 1, vol: '2', price: '100', paid_fees: '0.1', create_time: 6000 },
      ]),
    },
    returns: [{ side: 'buy', cost: 0.2, fee: { cost: 0.1, currency: 'USDT' } }],
  },
  'positions, with a side only where the exchange tells one': {
    // The side comes from position_type, from position_side, or from the sign of the amount when
    // the side is 'both'; with none of these it stays undefined rather than guessed. The
    // maintenance percentage is 5 / 100. A zero liquidation price or position_cross leaves its
    // result undefined.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /contract/private/position-v2': ok([
        {
          symbol: 'BTCUSDT',
          position_type: 2,
          maintenance_margin: '5',
          current_value: '100',
          position_cross: '0',
        },
        { symbol: 'BTCUSDT', liquidation_price: '0' },
        {
          symbol: 'BTCUSDT',
          position_side: 'long',
          unrealized_pnl: '-2',
          open_type: 'isolated',
          initial_margin: '19',
          liquidation_price: '90',
        },
        { symbol: 'BTCUSDT', position_side: 'both', position_amount: '-4' },
      ]),
    },
    returns: [
      { side: 'short', maintenanceMarginPercentage: 0.05, marginRatio: undefined },
      { side: undefined, liquidationPrice: undefined },
      {
        side: 'long',
        unrealizedPnl: -2,
        marginMode: 'isolated',
        initialMargin: 19,
        liquidationPrice: 90,
      },
      { side: 'short' },
    ],
  },
  'transfers to contracts and from margin': {
    // Contract transfers use the second host and name the direction in one word, and their reply
    // has no id. Margin transfers are tied to a pair and say 'out' when leaving it.
    call: async (exchange) => [
      await exchange.transfer('USDT', 5, 'spot', 'swap'),
      await exchange.transfer('USDT', 5, 'margin', 'spot', { symbol: spot }),
    ],
    dialogue: {
      'POST https://api-cloud-v2.bitmart.com/account/v1/transfer-contract': reply({
        expects: { body: { amount: '5', currency: 'USDT', type: 'spot_to_contract' } },
        body: ok({ currency: 'USDT', amount: '5' }),
      }),
      'POST /spot/v1/margin/isolated/transfer': ok({ transfer_id: 't1' }),
    },
    body: { amount: '5', currency: 'USDT', side: 'out', symbol: 'BTC_USDT' },
    returns: [
      { amount: 5, status: 'ok' },
      { id: 't1', status: 'ok' },
    ],
  },
  'a transfer without a word of success is not done': {
    // The transfer may or may not have happened, so reporting it as ok would mislead the caller.
    call: (exchange) => exchange.transfer('USDT', 5, 'swap', 'spot'),
    dialogue: { 'POST /account/v1/transfer-contract': {} },
    throws: new BadResponse(),
  },
  'a margin transfer needs its pair': refused(
    (exchange) => exchange.transfer('USDT', 5, 'spot', 'margin'),
    new ArgumentsRequired(),
  ),
  'there is no transfer to other accounts': refused(
    (exchange) => exchange.transfer('USDT', 5, 'spot', 'funding'),
    new BadRequest(),
  ),
  'an error is known by its code': {
    // The body is read even though the HTTP status is 401, and code 30005 picks the class. The
    // error text is the raw body after the exchange's name.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /spot/v1/wallet': reply({ status: 401, body: { code: 30005, message: 'Wrong sign' } }) },
    throws: new AuthenticationError('bitmart {"code":30005,"message":"Wrong sign"}'),
  },
  'but first by its text': {
    // The message names the cause more closely than the code 50000 does, so it is matched before
    // the code.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /spot/v1/wallet': { code: 50000, message: 'This trading pair does not support API trading' },
    },
    throws: new BadSymbol(),
  },
});
