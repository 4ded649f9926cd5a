/*
 * Checks how the bitget adapter places, changes, cancels and reads orders and fills, on the
 * classic account and on the unified one, against scripted replies. A table of refusals comes
 * first; its rows become entries with an empty dialogue, so the error has to be raised before a
 * request goes out. The entries after it run one call or several in a row and compare the request
 * body, the parsed result or the error. They share the fixture markets, in which BTCUSDT is the id
 * of both a spot market and a swap, so the expected endpoints, categories and symbols show which
 * of the two was chosen. Where an entry makes several requests, its own body describes the last
 * one, and earlier bodies are checked beside their replies.
 */
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import { bitget } from '../../../../marlix/exchanges/bitget/index.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';
import { credentials, markets, ok, spot, swap, unified } from './fixtures.ts';

/**
 * Carries both ids, so it can answer the placing as well as the changing of an order.
 */
const placed = ok({ orderId: '1', clientOid: 'c1' });
/**
 * The part that the bodies of classic contract orders have in common. The size is the text of an
 * amount of 1, so an entry that spreads this has to order exactly 1.
 */
const contract = {
  symbol: 'BTCUSDT',
  productType: 'USDT-FUTURES',
  marginCoin: 'USDT',
  size: '1',
  force: 'GTC',
};
/**
 * An order in the adapter's own terms, for batches. Entries that need a contract override the
 * symbol, and those that need options add params.
 */
const limitBuy = { symbol: spot, type: 'limit', side: 'buy', amount: 1, price: 100 };
/**
 * The envelope reports success and the failure sits in a list inside it. Code that looked only at
 * the envelope would take the request for done.
 */
const failed = ok({ successList: [], failureList: [{ orderId: '1', errorMsg: 'gone', errorCode: '40768' }] });
/**
 * A row of a hedged position whose reduceOnly says NO although the order closes. Entries add
 * tradeSide, which is what reveals the closing.
 */
const closing = { symbol: 'BTCUSDT', cTime: '0', posMode: 'hedge_mode', reduceOnly: 'NO' };
/**
 * The first two fills have the same symbol and differ only in category. The third belongs to a
 * market that the fixtures don't know, so its id has to serve as its symbol.
 */
const unifiedFills = ok({
  list: [
    { execId: '1', symbol: 'BTCUSDT', category: 'SPOT', feeDetail: [{ feeCoin: 'BTC', fee: '0.01' }] },
    { execId: '2', symbol: 'BTCUSDT', category: 'USDT-FUTURES' },
    { execId: '3', symbol: 'OLDUSDT', category: 'SPOT' },
  ],
});

/**
 * Each row holds a name, a call and the expected error. These are requests that the exchange's
 * fields can't express as asked, or that lack an argument; dropping the odd option instead would
 * place a different order. For example, a preset exit with trigger 90 and price 89 would go out
 * without its 89. The errors have no message, so a row fixes only the class.
 */
const refusals: [name: string, call: (exchange: bitget) => unknown, error: Error][] = [
  [
    'a trigger order on spot margin',
    (e) => e.createOrder(spot, 'limit', 'buy', 1, 100, { triggerPrice: 90, marginMode: 'cross' }),
    new NotSupported(),
  ],
  [
    'an order that waits and is then to be post-only',
    (e) => e.createOrder(swap, 'limit', 'buy', 1, 109, { triggerPrice: 110, postOnly: true }),
    new NotSupported(),
  ],
  [
    'a stop loss that watches the index',
    (e) =>
      e.createOrder(swap, 'market', 'sell', 1, undefined, { stopLossPrice: 90, triggerPriceType: 'index' }),
    new NotSupported(),
  ],
  [
    'a unified exit whose cost would count as coins',
    (e) => e.createOrder(spot, 'market', 'buy', 2, undefined, { uta: true, stopLossPrice: 90, cost: 50 }),
    new NotSupported(),
  ],
  [
    'a trigger order in a batch',
    (e) => e.createOrders([{ ...limitBuy, params: { stopPrice: 90 } }]),
    new NotSupported(),
  ],
  [
    'a stop that waits, which is not among the plain orders',
    (e) => e.fetchOrder('1', swap, { trigger: true }),
    new NotSupported(),
  ],
  [
    'an order on margin, which is not among those of spot',
    (e) => e.fetchOrder('1', spot, { marginMode: 'cross' }),
    new NotSupported(),
  ],
  [
    'an unknown margin mode',
    (e) => e.createOrder(swap, 'limit', 'buy', 1, 100, { marginMode: 'portfolio' }),
    new BadRequest(),
  ],
  [
    'a spot order with the fields of a swap',
    (e) => e.createOrder(spot, 'market', 'buy', 1, 100, { type: 'swap' }),
    new NotSupported(),
  ],
  [
    'a stop loss on classic spot',
    (e) => e.createOrder(spot, 'market', 'sell', 1, undefined, { stopLossPrice: 90 }),
    new InvalidOrder(),
  ],
  [
    'a limit stop loss without a price',
    (e) => e.createOrder(swap, 'limit', 'sell', 1, undefined, { stopLossPrice: 90 }),
    new ArgumentsRequired(),
  ],
  [
    'the limit price of a preset exit',
    (e) => e.createOrder(swap, 'limit', 'buy', 1, 100, { stopLoss: { triggerPrice: 90, price: 89 } }),
    new NotSupported(),
  ],
  [
    'the kind of its trigger price',
    (e) =>
      e.createOrder(swap, 'limit', 'buy', 1, 100, { stopLoss: { triggerPrice: 90, type: 'fill_price' } }),
    new NotSupported(),
  ],
  [
    'a unified exit that would wait for the mark price instead of the last one',
    (e) =>
      e.createOrder(swap, 'market', 'sell', 1, undefined, {
        uta: true,
        stopLossPrice: 90,
        triggerPriceType: 'last',
      }),
    new NotSupported(),
  ],
  [
    'an own type that would lose its price',
    (e) => e.createOrder(swap, 'stop', 'buy', 1, 100),
    new NotSupported(),
  ],
  [
    'isolated margin on spot of the unified account',
    (e) => e.createOrder(spot, 'limit', 'buy', 1, 100, { uta: true, marginMode: 'isolated' }),
    new NotSupported(),
  ],
  [
    'an exit in a unified batch',
    (e) => e.createUtaOrders([{ ...limitBuy, params: { stopLoss: { triggerPrice: 90 } } }]),
    new NotSupported(),
  ],
  [
    'an order that only reduces in a unified batch',
    (e) => e.createUtaOrders([{ ...limitBuy, symbol: swap, params: { reduceOnly: true } }]),
    new NotSupported(),
  ],
  [
    'isolated margin for one contract order of a unified batch',
    (e) =>
      e.createUtaOrders(
        ['cross', 'isolated'].map((marginMode) => ({ ...limitBuy, symbol: swap, params: { marginMode } })),
      ),
    new NotSupported(),
  ],
  [
    'isolated margin for such a batch by an option',
    (e) => {
      // Sets the default margin mode on the exchange object itself, in place of a parameter.
      e.options.marginMode = 'isolated';
      // The order has no params, so the isolated mode can come only from the option set above. It
      // has to be refused just like one named by the order.
      return e.createUtaOrders([{ ...limitBuy, symbol: swap }]);
    },
    new NotSupported(),
  ],
  [
    'a change of a spot order into a market order',
    (e) => e.editOrder('1', spot, 'market', 'buy', 0.001, 50000),
    new NotSupported(),
  ],
  [
    'a new exit beside a new amount',
    (e) => e.editOrder('1', swap, 'limit', 'buy', 2, undefined, { stopLoss: { triggerPrice: 90 } }),
    new NotSupported(),
  ],
  [
    'a unified market exit that would become a limit order',
    (e) => e.createOrder(swap, 'market', 'sell', 1, 100, { uta: true, stopLossPrice: 90 }),
    new NotSupported(),
  ],
  [
    'a batch cancel of spot trigger orders',
    (e) => e.cancelOrders(['1'], spot, { trigger: true }),
    new NotSupported(),
  ],
  ['cancelling all trailing orders', (e) => e.cancelAllOrders(swap, { trailing: true }), new NotSupported()],
  ['a unified batch cancel without ids', (e) => e.cancelUtaOrders([], swap), new ArgumentsRequired()],
];

// The names become object keys. Two rows with the same name would collapse into one entry, and the
// first would silently not run, so names in the table must differ.
testAdapter(bitget, credentials, markets, {
  ...Object.fromEntries(
    refusals.map(([name, call, throws]) => [`${name} is refused`, { call, dialogue: {}, throws }]),
  ),
  'a hedged trigger order that closes names the side that opened, and carries its exits': {
    // Selling to reduce closes a long position, and in hedge mode the request names the side that
    // opened it: side 'buy' with tradeSide 'Close'. The trigger 99.04 goes out as '99', rounded to
    // the price step of the market. The limit price appears twice, as price and as executePrice,
    // and the exit brings its own trigger and execution price along.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 1, 100, {
        triggerPrice: 99.04,
        reduceOnly: true,
        hedged: true,
        marginMode: 'crossed',
        clientOrderId: 'c1',
        stopLoss: { triggerPrice: 110, price: 111 },
      }),
    dialogue: { 'POST /api/v2/mix/order/place-plan-order': placed },
    body: {
      ...contract,
      orderType: 'limit',
      price: '100',
      executePrice: '100',
      planType: 'normal_plan',
      triggerPrice: '99',
      triggerType: 'mark_price',
      stopLossTriggerPrice: '110',
      stopLossExecutePrice: '111',
      stopLossTriggerType: 'mark_price',
      marginMode: 'crossed',
      side: 'buy',
      tradeSide: 'Close',
      clientOid: 'c1',
    },
    returns: { id: '1', symbol: swap },
  },
  'a stop loss covers its amount of the position, and its price is the one to execute at': {
    // The position to protect is the opposite of the order: a sell guards what was bought, so
    // holdSide is 'buy'. The price 89 goes into executePrice and there is no field price, while
    // size limits the exit to 1 instead of the whole position.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'sell', 1, 89, { stopLossPrice: 90 }),
    dialogue: { 'POST /api/v2/mix/order/place-tpsl-order': placed },
    body: {
      ...contract,
      orderType: 'limit',
      planType: 'loss_plan',
      holdSide: 'buy',
      triggerPrice: '90',
      executePrice: '89',
      triggerType: 'mark_price',
    },
  },
  'a market exit names no price to execute at, which would make a limit order of it; nor does its edit': {
    call: async (exchange) => {
      // Both calls share these options. The value 'last' becomes fill_price; without it the
      // trigger would watch the mark price, as in the entry before.
      const watched = { stopLossPrice: 90, triggerPriceType: 'last' };
      // A price of 100 is passed on purpose. The expected body has no executePrice, so the adapter
      // must drop it for a market exit.
      await exchange.createOrder(swap, 'market', 'sell', 1, 100, watched);
      // The change sends the order id, size and trigger, but neither planType nor holdSide. Here,
      // too, the 100 must not turn up.
      await exchange.editOrder('1', swap, 'market', 'sell', 1, 100, watched);
    },
    dialogue: {
      'POST /api/v2/mix/order/place-tpsl-order': reply({
        body: placed,
        expects: {
          body: {
            ...contract,
            orderType: 'market',
            planType: 'loss_plan',
            holdSide: 'buy',
            triggerPrice: '90',
            triggerType: 'fill_price',
          },
        },
      }),
      'POST /api/v2/mix/order/modify-tpsl-order': placed,
    },
    body: {
      orderId: '1',
      symbol: 'BTCUSDT',
      productType: 'USDT-FUTURES',
      marginCoin: 'USDT',
      size: '1',
      triggerPrice: '90',
      triggerType: 'fill_price',
    },
  },
  'the exchange\'s own "NO" opens a position, and an exit may say that it is a market order': {
    // The string 'NO' is truthy in JavaScript, so a plain truth test would read it as a closing
    // order. The body must say tradeSide 'Open' and keep the side 'buy'. The type 'market' inside
    // the exit is accepted because a preset exit without a price is one anyway, whereas
    // 'fill_price' in the same place is refused in the table above.
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'buy', 1, undefined, {
        hedged: true,
        reduceOnly: 'NO',
        stopLoss: { triggerPrice: 90, type: 'market' },
      }),
    dialogue: { 'POST /api/v2/mix/order/place-order': placed },
    body: {
      ...contract,
      orderType: 'market',
      marginMode: 'crossed',
      side: 'buy',
      tradeSide: 'Open',
      presetStopLossPrice: '90',
    },
  },
  'a market buy on margin spends amount times price': {
    // The cost is 3 × 2.5 = 7.5 and goes out as quoteSize, with no baseSize beside it. The price
    // itself isn't sent: it serves only to work out the cost.
    call: (exchange) => exchange.createOrder(spot, 'market', 'buy', 3, 2.5, { marginMode: 'isolated' }),
    dialogue: { 'POST /api/v2/margin/isolated/place-order': placed },
    body: {
      symbol: 'BTCUSDT',
      orderType: 'market',
      force: 'GTC',
      side: 'buy',
      loanType: 'normal',
      quoteSize: '7.5',
    },
  },
  'the unified account takes the time in force in lower case, and the position of a hedged order': {
    // Classic bodies write GTC in capitals, but here IOC must become 'ioc'. A hedged buy that
    // doesn't reduce opens a long, so posSide is 'long'. The take profit has no price of its own
    // and therefore gets the order type 'market'.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 1, 100, {
        timeInForce: 'IOC',
        hedged: true,
        takeProfit: { triggerPrice: 120 },
      }),
    settings: unified,
    dialogue: { 'POST /api/v3/trade/place-order': placed },
    body: {
      category: 'USDT-FUTURES',
      symbol: 'BTCUSDT',
      qty: '1',
      side: 'buy',
      price: '100',
      orderType: 'limit',
      timeInForce: 'ioc',
      posSide: 'long',
      takeProfit: '120',
      tpOrderType: 'market',
    },
  },
  'a market buy of coins on the unified account is sized by its cost': {
    // Cross margin on spot is expressed by the category MARGIN, not by a marginMode field. The
    // field qty holds money here, 3 × 2.5 = 7.5, although for a limit order it counts coins.
    call: (exchange) => exchange.createOrder(spot, 'market', 'buy', 3, 2.5, { marginMode: 'cross' }),
    settings: unified,
    dialogue: { 'POST /api/v3/trade/place-order': placed },
    body: {
      category: 'MARGIN',
      symbol: 'BTCUSDT',
      qty: '7.5',
      side: 'buy',
      orderType: 'market',
      timeInForce: 'gtc',
    },
  },
  'contracts of the unified account have the margin that a parameter names, else the option': {
    // The option says isolated throughout. The calls show where it takes effect and where a
    // parameter overrides it.
    call: async (exchange) => {
      await exchange.createOrder(swap, 'limit', 'buy', 1, 100, { marginMode: '' });
      // Names no mode, so the option has to reach the separate endpoint for exits as well.
      await exchange.createOrder(swap, 'market', 'sell', 1, undefined, { stopLossPrice: 90 });
      // The order's own 'cross' outweighs the option; with the option alone the batch would be
      // refused, as the table above shows. The lookahead in the expected pattern matches only a
      // body without the word marginMode.
      await exchange.createOrders([{ ...limitBuy, symbol: swap, params: { marginMode: 'cross' } }]);
      // The body at the end of the entry belongs to this call. The mode 'cross' is spelled
      // 'crossed' for the exchange, and the leverage is sent as text.
      await exchange.setLeverage(5, swap, { marginMode: 'cross' });
    },
    settings: { options: { uta: true, marginMode: 'isolated' } },
    dialogue: {
      'POST /api/v3/trade/place-order': reply({ body: placed, expects: { body: /"marginMode":"isolated"/ } }),
      'POST /api/v3/trade/place-strategy-order': reply({
        body: placed,
        expects: { body: /"marginMode":"isolated"/ },
      }),
      'POST /api/v3/trade/place-batch': reply({
        body: ok([{ orderId: '1' }]),
        expects: { body: /^(?!.*marginMode)/ },
      }),
      'POST /api/v3/account/set-leverage': ok('success'),
    },
    body: {
      symbol: 'BTCUSDT',
      leverage: '5',
      marginMode: 'crossed',
      coin: 'USDT',
      category: 'USDT-FUTURES',
    },
  },
  'a changed order of the unified account names its market, but an exit does not': {
    call: async (exchange) => {
      // The two replies of modify-order are used in turn, the first expecting USDT-FUTURES, so the
      // order of these calls matters.
      await exchange.editOrder('1', swap, 'limit', 'buy', 1, 100);
      // Apart from the category the body equals that of the swap, since order id, symbol, amount
      // and price are the same. Cross margin makes it MARGIN.
      await exchange.editOrder('1', spot, 'limit', 'buy', 1, 100, { marginMode: 'cross' });
      // An exit goes to its own endpoint, and its body has neither category nor symbol: the id
      // alone identifies it.
      await exchange.editOrder('1', swap, 'market', 'sell', 1, undefined, { stopLossPrice: 90 });
    },
    settings: unified,
    dialogue: {
      'POST /api/v3/trade/modify-order': inTurn(
        ...['USDT-FUTURES', 'MARGIN'].map((category) =>
          reply({
            body: placed,
            expects: { body: { orderId: '1', category, symbol: 'BTCUSDT', qty: '1', price: '100' } },
          }),
        ),
      ),
      'POST /api/v3/trade/modify-strategy-order': placed,
    },
    body: { orderId: '1', qty: '1', stopLoss: '90', slTriggerBy: 'mark', slOrderType: 'market' },
  },
  'an order that only reduces may replace another, and then has but the client id that it was sent with': {
    // The reply has no order id, only the client id. The adapter must therefore have sent one even
    // though the caller gave none, or nothing would name the order. The pattern asks for 1 to 32
    // allowed characters, placed before reduceOnly.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'sell', 1, 100, { reduceOnly: true }),
    settings: unified,
    dialogue: { 'POST /api/v3/trade/place-order': ok({ orderId: null, clientOid: 'c1' }) },
    body: /"clientOid":"[\w.:/-]{1,32}".*"reduceOnly":"yes"/,
    returns: { id: undefined, clientOrderId: 'c1' },
  },
  'so may one of the classic account, also in a batch': {
    call: async (exchange) => {
      // Replaces the generator of client ids with a constant, so that the request pattern and the
      // replies can name the id beforehand.
      exchange.uuid22 = () => 'ours';
      // One order described once: the single call reuses its params, and the batch takes it whole.
      const order = { symbol: swap, type: 'market', side: 'sell', amount: 1, params: { reduceOnly: true } };
      // Neither reply has an order id. Both results must leave id undefined and not put the client
      // id in its place.
      return [
        await exchange.createOrder(swap, 'market', 'sell', 1, undefined, order.params),
        ...(await exchange.createOrders([order])),
      ];
    },
    dialogue: {
      'POST /api/v2/mix/order/place-order': reply({
        body: ok({ clientOid: 'ours' }),
        expects: { body: /"clientOid":"ours".*"reduceOnly":"YES"/ },
      }),
      'POST /api/v2/mix/order/batch-place-order': ok({ successList: [{ clientOid: 'ours' }] }),
    },
    returns: [
      { id: undefined, clientOrderId: 'ours' },
      { id: undefined, clientOrderId: 'ours' },
    ],
  },
  'an exit of the unified account names the position that it closes, and covers its amount of it': {
    // The sell closes a long, so posSide is 'long' while side stays 'sell'; classic exits name
    // just the position. The mode 'partial' goes together with qty, which limits the exit to 1.
    // With no trigger type given, the mark price is watched.
    call: (exchange) => exchange.createOrder(swap, 'market', 'sell', 1, undefined, { stopLossPrice: 90 }),
    settings: unified,
    dialogue: { 'POST /api/v3/trade/place-strategy-order': placed },
    body: {
      category: 'USDT-FUTURES',
      symbol: 'BTCUSDT',
      qty: '1',
      side: 'sell',
      posSide: 'long',
      tpslMode: 'partial',
      stopLoss: '90',
      slTriggerBy: 'mark',
      slOrderType: 'market',
    },
  },
  'the margin mode of a batch holds for each order, and refused entries stay': {
    // The mode is given once for the batch, yet it selects the endpoint for both orders. Margin
    // bodies measure coins in baseSize, and the pattern demands it twice and rejects a field named
    // size. The refused entry has a client id that neither order asked for, so it can't be matched
    // by id and still has to appear in the result.
    call: (exchange) => exchange.createOrders([limitBuy, limitBuy], { marginMode: 'cross' }),
    dialogue: {
      'POST /api/v2/margin/crossed/batch-place-order': ok({
        successList: [{ orderId: '1' }],
        failureList: [{ clientOid: 'c2', errorMsg: 'too small' }],
      }),
    },
    body: /^(?!.*"size").*"baseSize":"1".*"baseSize":"1"/,
    returns: [
      { id: '1', symbol: spot },
      { clientOrderId: 'c2', status: 'rejected' },
    ],
  },
  'by its client id, each result of a batch stands where its order was asked for': {
    call: (exchange) => {
      // Builds the same limit order under a given client id.
      const named = (clientOrderId: string) => ({ ...limitBuy, params: { clientOrderId } });
      // The exchange splits its answer into successes and failures, so simply joining the lists
      // would give stop, the third order, entry. Matching by client id restores entry, stop,
      // third. The last order has no id of its own; it is sent with 22 generated hex digits, and
      // its result, which comes back without a client id, takes the place that is left.
      return exchange.createOrders([named('entry'), named('stop'), limitBuy]);
    },
    dialogue: {
      'POST /api/v2/spot/trade/batch-orders': ok({
        successList: [{ orderId: '2', clientOid: 'stop' }, { orderId: '3' }],
        failureList: [{ orderId: null, clientOid: 'entry', errorMsg: 'Insufficient balance' }],
      }),
    },
    body: /"clientOid":"entry".*"clientOid":"stop".*"clientOid":"[0-9a-f]{22}"/,
    returns: [{ clientOrderId: 'entry', status: 'rejected' }, { id: '2' }, { id: '3' }],
  },
  'a batch whose outcome is open raises, though its answer repeats the client id that was made up for it': {
    call: (exchange) => {
      // Makes the generated id predictable, so that the reply can repeat it.
      exchange.uuid22 = () => 'ours';
      // A busy system doesn't say whether the order was placed, so calling it rejected could lead
      // the caller to place it twice. The id 'ours' was not the caller's, and its return must not
      // make the entry look like an answer to a named order.
      return exchange.createOrders([limitBuy]);
    },
    dialogue: {
      'POST /api/v2/spot/trade/batch-orders': ok({
        successList: [],
        failureList: [{ orderId: null, clientOid: 'ours', errorMsg: 'System busy, please try again later' }],
      }),
    },
    throws: new BadResponse(),
  },
  'so does one of an order that may come back without its id, also where only a code tells that it failed': {
    call: (exchange) => {
      // Fixes the generated id, which an order that only reduces needs because its reply may lack
      // the order id.
      exchange.uuid22 = () => 'ours';
      // The reply has no usable message, only the errorCode. The entry must neither be taken for a
      // placed order nor be reported as refused.
      return exchange.createOrders([{ ...limitBuy, symbol: swap, params: { reduceOnly: true } }]);
    },
    dialogue: {
      'POST /api/v2/mix/order/batch-place-order': ok({
        successList: [],
        failureList: [{ orderId: '', clientOid: 'ours', errorMsg: '', errorCode: '40725' }],
      }),
    },
    throws: new BadResponse(),
  },
  'a unified batch tells a refusal by the code of the entry, and no status where the outcome is open': {
    // Entries carry a code and no text. '00000' is success, which for a cancel doesn't yet give a
    // status. '24056' counts as a refusal, while '25001' leaves the outcome open and so must not
    // be shown as rejected. Each item of the body repeats symbol and category.
    call: (exchange) => exchange.cancelUtaOrders(['1', '2', '3'], swap),
    dialogue: {
      'POST /api/v3/trade/cancel-batch': ok([
        { orderId: '1', code: '00000' },
        { orderId: '2', code: '24056' },
        { orderId: '3', code: '25001' },
      ]),
    },
    body: ['1', '2', '3'].map((orderId) => ({ orderId, symbol: 'BTCUSDT', category: 'USDT-FUTURES' })),
    returns: [
      { id: '1', status: undefined },
      { id: '2', status: 'rejected' },
      { id: '3', status: undefined },
    ],
  },
  'a trailing order is changed as a plan': {
    // The trailing percentage decides the endpoint, since the order type says only 'market'. The
    // fields take the prefix new: 2 becomes newSize, 120 newTriggerPrice and 3 newCallbackRatio.
    call: (exchange) =>
      exchange.editOrder('1', swap, 'market', 'sell', 2, undefined, {
        trailingPercent: 3,
        trailingTriggerPrice: 120,
      }),
    dialogue: { 'POST /api/v2/mix/order/modify-plan-order': placed },
    body: {
      orderId: '1',
      symbol: 'BTCUSDT',
      productType: 'USDT-FUTURES',
      newSize: '2',
      newTriggerPrice: '120',
      newCallbackRatio: '3',
    },
  },
  'a changed contract order is a new one, and only its client id names it; new exits leave it in its place': {
    // Both calls get the same reply with the old ids 1 and c1, so the difference has to come from
    // the request. Changing amount or price creates another order: the id in the reply is outdated
    // and must be left out, and the client id is the new c2. With exits alone the order stays, and
    // its ids hold. The two kinds of change can't be mixed, which the table of refusals covers.
    call: async (exchange) => [
      await exchange.editOrder('1', swap, 'limit', 'buy', 2, 100, { newClientOrderId: 'c2' }),
      await exchange.editOrder('1', swap, 'limit', 'buy', undefined, undefined, {
        stopLoss: { triggerPrice: 90 },
      }),
    ],
    dialogue: { 'POST /api/v2/mix/order/modify-order': ok({ orderId: '1', clientOid: 'c1' }) },
    returns: [
      { id: undefined, clientOrderId: 'c2' },
      { id: '1', clientOrderId: 'c1' },
    ],
  },
  'a change raises what the exchange gives as the reason of its failure': {
    // The envelope is fine and no code is given. The field success has the text 'failure', which
    // is truthy, so it must be compared as text. The error class then follows from the message.
    call: (exchange) => exchange.editOrder('1', spot, 'limit', 'buy', 1, 100),
    dialogue: {
      'POST /api/v2/spot/trade/cancel-replace-order': ok({
        orderId: '1',
        success: 'failure',
        msg: 'your balance is low',
      }),
    },
    throws: new InsufficientFunds(),
  },
  'the cancel of a trigger order raises when its entry failed': {
    // The list in the body names the order by its client id only, without an orderId. The failure
    // is found in failureList of a reply that otherwise reports success.
    call: (exchange) => exchange.cancelOrder('', swap, { trigger: true, clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v2/mix/order/cancel-plan-order': failed },
    body: { symbol: 'BTCUSDT', orderIdList: [{ clientOid: 'c1' }], productType: 'USDT-FUTURES' },
    throws: new OrderNotFound(),
  },
  'so does that of a plain order': {
    // Here the failure has another shape: errorCode and errorMsg stand right beside the order id,
    // with no list around them. Both shapes have to be checked.
    call: (exchange) => exchange.cancelOrder('1', spot),
    dialogue: {
      'POST /api/v2/spot/trade/cancel-order': ok({ orderId: '1', errorMsg: 'gone', errorCode: '43001' }),
    },
    throws: new OrderNotFound(),
  },
  'so does closing a position': {
    // The side 'buy' becomes holdSide 'long' at this endpoint, whereas the one for exits expects
    // 'buy' for the same position.
    call: (exchange) => exchange.closePosition(swap, 'buy'),
    dialogue: { 'POST /api/v2/mix/order/close-positions': failed },
    body: { symbol: 'BTCUSDT', holdSide: 'long', productType: 'USDT-FUTURES' },
    throws: new OrderNotFound(),
  },
  'and closing all of them': {
    // No symbol is given, so several positions may be concerned; one entry in failureList is
    // enough to raise.
    call: (exchange) => exchange.closeAllPositions(),
    dialogue: { 'POST /api/v2/mix/order/close-positions': failed },
    throws: new OrderNotFound(),
  },
  'a spot market buy has its fee in a text, and its size is no amount': {
    // For a market buy the size 50 is the money to spend, as quoteVolume confirms. The amount is
    // taken from baseVolume, 0.5, and the average is 50 / 0.5 = 100. The field feeDetail has to be
    // parsed from JSON first; its part newFees names no coin and is passed over. The negative
    // totalFee becomes a positive cost.
    call: (exchange) => exchange.fetchOrder('1', spot),
    dialogue: {
      'GET /api/v2/spot/trade/orderInfo?orderId=1': ok([
        {
          orderId: '1',
          symbol: 'BTCUSDT',
          side: 'buy',
          orderType: 'market',
          status: 'filled',
          size: '50',
          baseVolume: '0.5',
          quoteVolume: '50',
          feeDetail: JSON.stringify({
            newFees: { t: -0.0005 },
            BTC: { feeCoinCode: 'BTC', totalFee: -5e-7 },
          }),
        },
      ]),
    },
    returns: {
      symbol: spot,
      status: 'closed',
      amount: 0.5,
      average: 100,
      fee: { cost: 5e-7, currency: 'BTC' },
    },
  },
  'an order on margin has cost what is filled': {
    // In these rows size and amount describe what is filled, while baseSize and quoteSize describe
    // what was ordered. The first order is thus 10 coins with 2 filled, at a cost of 200 and not
    // 1000. The second has no base size to read, but filled and cost are still known. The start
    // time is 90 days back.
    call: (exchange) => exchange.fetchOpenOrders(spot, undefined, undefined, { marginMode: 'cross' }),
    dialogue: {
      [`GET /api/v2/margin/crossed/open-orders?limit=100&startTime=${now - 7776000000}&symbol=BTCUSDT`]: ok({
        orderList: [
          { orderId: '1', baseSize: '10', quoteSize: '1000', size: '2', amount: '200', cTime: `${now}` },
          { orderId: '2', baseSize: '', quoteSize: '1000', size: '3', amount: '300', cTime: `${now}` },
        ],
      }),
    },
    returns: [
      { amount: 10, filled: 2, cost: 200 },
      { filled: 3, cost: 300 },
    ],
  },
  'open orders of the unified account are those of all products; an exit has the side that closes': {
    // The first request has no category, so each row's own category decides its market. The second
    // asks for exits of a swap, whose rows give only the position: a long is closed by a sell, a
    // short by a buy.
    call: async (exchange) => [
      ...(await exchange.fetchOpenOrders()),
      ...(await exchange.fetchOpenOrders(swap, undefined, undefined, { trigger: true })),
    ],
    settings: unified,
    dialogue: {
      'GET /api/v3/trade/unfilled-orders?limit=100': ok({
        list: [
          {
            orderId: '1',
            category: 'SPOT',
            symbol: 'BTCUSDT',
            price: '100',
            cumExecQty: '2',
            cumExecValue: '190',
            avgPrice: '95',
            feeDetail: [{ feeCoin: 'BTC', fee: '0.002' }],
          },
        ],
      }),
      'GET /api/v3/trade/unfilled-strategy-orders?category=USDT-FUTURES&limit=100&symbol=BTCUSDT': ok([
        { orderId: '2', symbol: 'BTCUSDT', posSide: 'long' },
        { orderId: '3', symbol: 'BTCUSDT', posSide: 'short' },
      ]),
    },
    returns: [
      { symbol: spot, average: 95, cost: 190, fee: { cost: 0.002, currency: 'BTC' } },
      { status: 'open', side: 'sell' },
      { status: 'open', side: 'buy' },
    ],
  },
  'past exits of the unified account come for all markets, so a whole page is asked for': {
    // The plain history takes the symbol and a limit of 1. The history of exits is asked for
    // without a symbol, and the adapter filters the rows afterwards. With limit=1 the page would
    // have held only the ETHUSDT row and the result would be empty. So 100 are requested,
    // filtered, and then cut to one.
    call: async (exchange) => [
      await exchange.fetchCanceledAndClosedOrders(swap, undefined, 1),
      await exchange.fetchCanceledAndClosedOrders(swap, undefined, 1, { trigger: true }),
    ],
    settings: unified,
    dialogue: {
      'GET /api/v3/trade/history-orders?category=USDT-FUTURES&limit=1&symbol=BTCUSDT': ok({ list: [] }),
      'GET /api/v3/trade/history-strategy-orders?category=USDT-FUTURES&limit=100': ok({
        list: ['ETHUSDT', 'BTCUSDT'].map((symbol) => ({ orderId: symbol, symbol, posSide: 'short' })),
      }),
    },
    returns: [[], [{ id: 'BTCUSDT', side: 'buy' }]],
  },
  'past exits of the unified account tell what became of them, but not what was filled': {
    // The three calls send the same request and differ only in the filter. The first keeps all
    // three rows, the second only 'success', the third only 'cancelled'; the failed one counts as
    // neither closed nor canceled. That an exit has triggered doesn't prove that its order was
    // filled, so filled and remaining stay undefined although the amount 2 is known.
    call: async (exchange) => [
      ...(await exchange.fetchCanceledAndClosedOrders(swap, undefined, undefined, { trigger: true })),
      ...(await exchange.fetchClosedOrders(swap, undefined, undefined, { trigger: true })),
      ...(await exchange.fetchCanceledOrders(swap, undefined, undefined, { trigger: true })),
    ],
    settings: unified,
    dialogue: {
      'GET /api/v3/trade/history-strategy-orders?category=USDT-FUTURES&limit=100': ok({
        list: ['success', 'failed', 'cancelled'].map((status) => ({
          orderId: status,
          symbol: 'BTCUSDT',
          category: 'USDT-FUTURES',
          qty: '2',
          status,
        })),
      }),
    },
    returns: [
      { id: 'success', status: 'closed', amount: 2, filled: undefined, remaining: undefined },
      { id: 'failed', status: 'rejected' },
      { id: 'cancelled', status: 'canceled' },
      { id: 'success' },
      { id: 'cancelled' },
    ],
  },
  'open contract orders are read page by page, each with the side that it trades': {
    // The pages end when a list comes back null. In hedge mode the exchange's side may name the
    // position instead of the trade, so a closing order must be turned round: the first row, a buy
    // with reduceOnly YES, sells. The second opens a long and keeps its side. The third closes a
    // long although its reduceOnly says NO, and 'burst_close_short' in the fourth buys. The fee
    // −0.02 is shown as a cost of 0.02 in the settle coin.
    call: (exchange) =>
      exchange.fetchOpenOrders(undefined, undefined, undefined, { type: 'swap', paginate: true }),
    dialogue: {
      'GET /api/v2/mix/order/orders-pending?*limit=100&productType=USDT-FUTURES': inTurn(
        ok({
          entrustedList: [
            {
              orderId: '2',
              symbol: 'BTCUSDT',
              cTime: '2',
              side: 'buy',
              posMode: 'hedge_mode',
              reduceOnly: 'YES',
              force: 'post_only',
              fee: '-0.02',
            },
            {
              orderId: '1',
              symbol: 'BTCUSDT',
              cTime: '1',
              side: 'buy',
              posMode: 'hedge_mode',
              posSide: 'long',
              tradeSide: 'open',
              reduceOnly: 'no',
            },
            { ...closing, orderId: '3', side: 'buy', posSide: 'long', tradeSide: 'close' },
            { ...closing, orderId: '4', side: 'sell', tradeSide: 'burst_close_short' },
          ],
          endId: '1',
        }),
        ok({ entrustedList: null }),
      ),
    },
    returns: [
      { symbol: swap, side: 'sell', postOnly: true, fee: { cost: 0.02, currency: 'USDT' } },
      { symbol: swap, side: 'buy', reduceOnly: false },
      { id: '3', side: 'sell' },
      { id: '4', side: 'buy' },
    ],
  },
  'the history of spot trigger orders needs both ends': {
    // No times are passed, so the adapter fills in now and 90 days before it. The reply mixes both
    // outcomes, and the executed order must be filtered out.
    call: (exchange) => exchange.fetchCanceledOrders(spot, undefined, undefined, { stop: true }),
    dialogue: {
      [`GET /api/v2/spot/trade/history-plan-order?endTime=${now}&limit=100&startTime=${now - 7776000000}&symbol=BTCUSDT`]:
        ok({
          orderList: ['cancelled', 'executed'].map((status) => ({ orderId: status, status, cTime: now })),
        }),
    },
    returns: [{ id: 'cancelled', status: 'canceled' }],
  },
  'a stop that has triggered does not tell what was filled, unless the exchange does': {
    call: async (exchange) => {
      // Asks for triggered orders of one market; the two markets use different endpoints and field
      // names.
      const closed = (symbol: string) =>
        exchange.fetchClosedOrders(symbol, undefined, undefined, { trigger: true });
      // The spot row has a size and a price to execute at, but nothing about a fill, so no cost of
      // 180 may be made up from them. Order 2 reports its volume: 2 × 89 = 178. For order 3 the
      // volume has no number, which means unknown and not zero.
      return [...(await closed(spot)), ...(await closed(swap))];
    },
    dialogue: {
      'GET /api/v2/spot/trade/history-plan-order?*': ok({
        orderList: [{ orderId: '1', size: '2', executePrice: '90', status: 'executed', cTime: now }],
      }),
      'GET /api/v2/mix/order/orders-plan-history?*': ok({
        entrustedList: [
          { orderId: '2', size: '2', planStatus: 'executed', baseVolume: '2', priceAvg: '89' },
          { orderId: '3', size: '2', planStatus: 'executed', baseVolume: '' },
        ],
      }),
    },
    returns: [
      { id: '1', amount: 2, filled: undefined, remaining: undefined, cost: undefined },
      { id: '2', filled: 2, remaining: 0, cost: 178 },
      { id: '3', amount: 2, filled: undefined, remaining: undefined },
    ],
  },
  'spot lists go on from the oldest id of a page, in whatever order it came': {
    // The next page starts below the lowest id, wherever it stands. The two long trade ids differ
    // by one and exceed what a JavaScript number holds exactly, so converting them would make them
    // equal. The order ids 9 and 10 show the opposite trap: compared as text, '10' would come
    // before '9'. Order 9 is cancelled and absent from the result, yet it still sets the next
    // request. Pages shorter than the limit don't end the reading here; an empty one does.
    call: async (exchange) => [
      await exchange.fetchMyTrades(spot, undefined, undefined, { paginate: true }),
      await exchange.fetchClosedOrders(spot, undefined, undefined, { paginate: true }),
      await exchange.fetchLedger('USDT', undefined, undefined, { paginate: true }),
    ],
    dialogue: {
      'GET /api/v2/spot/trade/fills?limit=100&symbol=BTCUSDT': ok([
        { tradeId: '1294151170843025500', orderId: '7', symbol: 'BTCUSDT', cTime: '6' },
        { tradeId: '1294151170843025499', orderId: '8', symbol: 'BTCUSDT', cTime: '5' },
      ]),
      'GET /api/v2/spot/trade/fills?idLessThan=1294151170843025499&limit=100&symbol=BTCUSDT': ok([
        { tradeId: '3', orderId: '9', symbol: 'BTCUSDT', cTime: '3' },
      ]),
      'GET /api/v2/spot/trade/fills?idLessThan=3&limit=100&symbol=BTCUSDT': ok([]),
      'GET /api/v2/spot/trade/history-orders?limit=100&symbol=BTCUSDT': ok([
        { orderId: '9', symbol: 'BTCUSDT', status: 'cancelled', cTime: '1' },
        { orderId: '10', symbol: 'BTCUSDT', status: 'filled', cTime: '2' },
      ]),
      'GET /api/v2/spot/trade/history-orders?idLessThan=9&limit=100&symbol=BTCUSDT': ok([
        { orderId: '8', symbol: 'BTCUSDT', status: 'filled', cTime: '1' },
      ]),
      'GET /api/v2/spot/trade/history-orders?idLessThan=8&limit=100&symbol=BTCUSDT': ok([]),
      'GET /api/v2/spot/account/bills?coin=USDT&limit=500': ok([{ billId: '6', coin: 'USDT', cTime: '6' }]),
      'GET /api/v2/spot/account/bills?coin=USDT&idLessThan=6&limit=500': ok([]),
    },
    returns: [[{ order: '7' }, { order: '8' }, { order: '9' }], [{ id: '10' }, { id: '8' }], [{ id: '6' }]],
  },
  'a page of fills without the asked market does not end the pages of the unified account': {
    // The rows are filtered by symbol after they arrive, which leaves nothing of the first page.
    // Whether to go on must therefore depend on the cursor in the reply, and the second page,
    // which has none, is the last.
    call: (exchange) => exchange.fetchMyTrades(swap, undefined, undefined, { paginate: true }),
    settings: unified,
    dialogue: {
      'GET /api/v3/trade/fills?category=USDT-FUTURES&limit=100': ok({
        list: [{ execId: '9', symbol: 'ETHUSDT', category: 'USDT-FUTURES', createdTime: '9' }],
        cursor: '9',
      }),
      'GET /api/v3/trade/fills?category=USDT-FUTURES&cursor=9&limit=100': ok({
        list: [{ execId: '8', symbol: 'BTCUSDT', category: 'USDT-FUTURES', createdTime: '8' }],
      }),
    },
    returns: [{ id: '8', symbol: swap }],
  },
  'of the fills of the unified account, those of other markets do not pass for the asked one': {
    // With a symbol, 100 fills are requested even for a limit of 1, because the first fill may
    // belong to another market: for the swap it is a spot fill. The limit is applied after
    // filtering by category and symbol. Without a symbol nothing is filtered, and OLDUSDT keeps
    // the exchange's id as its symbol.
    call: async (exchange) => [
      await exchange.fetchMyTrades(spot, undefined, 1),
      await exchange.fetchMyTrades(swap, undefined, 1),
      await exchange.fetchMyTrades(),
    ],
    settings: unified,
    dialogue: {
      'GET /api/v3/trade/fills?limit=100': unifiedFills,
      'GET /api/v3/trade/fills?category=USDT-FUTURES&limit=100': unifiedFills,
      'GET /api/v3/trade/fills': unifiedFills,
    },
    returns: [
      [{ id: '1', fee: { cost: 0.01, currency: 'BTC' } }],
      [{ id: '2' }],
      [{ symbol: spot }, { symbol: swap }, { symbol: 'OLDUSDT' }],
    ],
  },
  'closed orders are picked out of a whole page, and what the exchange settles is bought or sold, too': {
    // The limit of 1 is applied after the filter, so the request asks for 500. Orders 0 and 2 are
    // filled, and since a start is given, the older one, 2, is returned. The side
    // 'liquidation-sell' has to be reduced to 'sell'.
    call: (exchange) => exchange.fetchClosedOrders(spot, now - 9, 1, { marginMode: 'cross' }),
    dialogue: {
      [`GET /api/v2/margin/crossed/history-orders?limit=500&startTime=${now - 9}&symbol=BTCUSDT`]: ok({
        orderList: ['filled', 'reject', 'filled', 'cancelled'].map((status, age) => ({
          orderId: String(age),
          status,
          side: 'liquidation-sell',
          cTime: now - age,
        })),
      }),
    },
    returns: [{ id: '2', status: 'closed', side: 'sell' }],
  },
  'a fee that another coin covered is no gain': {
    // The sign is reversed in both rows: −0.1 is a cost of 0.1, also when it was deducted in BGB,
    // and +0.1 is a rebate, hence a cost of −0.1. Taking the absolute value would turn the rebate
    // into a charge.
    call: (exchange) => exchange.fetchMyTrades(swap),
    dialogue: {
      'GET /api/v2/mix/order/fills?productType=USDT-FUTURES&symbol=BTCUSDT': ok({
        fillList: [
          { tradeId: '1', feeDetail: [{ feeCoin: 'BGB', deduction: 'yes', totalFee: '-0.1' }] },
          { tradeId: '2', feeDetail: [{ feeCoin: 'USDT', deduction: 'no', totalFee: '0.1' }] },
        ],
      }),
    },
    returns: [{ fee: { cost: 0.1, currency: 'BGB' } }, { fee: { cost: -0.1 } }],
  },
});
