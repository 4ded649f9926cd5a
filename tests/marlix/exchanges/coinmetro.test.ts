/*
 * Checks the coinmetro adapter against scripted requests and replies, first with markets it must
 * derive from the exchange's lists, then with one given BTC/EUR market. Its orders carry no side
 * and often no price: they name a currency and quantity to sell and one to buy, and the adapter
 * translates both ways. `purchase` and `sale` hold the two directions and are spread into expected
 * bodies as well as into replies. Several cases expect a refusal where the order sent would differ
 * from the one the caller meant.
 */
import { BadRequest, InsufficientFunds, InvalidOrder, NotSupported } from '../../../marlix/base/errors.ts';
import { coinmetro } from '../../../marlix/exchanges/coinmetro/index.ts';
import { inTurn, reply, testAdapter } from '../harness.ts';

const credentials = { uid: 'device', token: 'bearer-token' };
const markets = [{ id: 'BTCEUR', symbol: 'BTC/EUR' }];
const CREATE = 'POST /exchange/orders/create';
const purchase = { sellingCurrency: 'EUR', buyingCurrency: 'BTC' };
const sale = { sellingCurrency: 'BTC', buyingCurrency: 'EUR' };
/**
 * Checks the body of one order before answering it, which lets `inTurn` verify several orders sent
 * to the same endpoint. Quantities are expected as text.
 */
const placed = (body: object) => reply({ expects: { body }, body: { orderID: 'o1' } });

testAdapter(coinmetro, credentials, undefined, {
  'an id is split after the longest currency, else before a dollar at its end': {
    // ABCD could be read as AB/CD or ABC/D; the longest known start, ABC, wins. USDTUSD matches no
    // listed currency and is split before its final USD, while XY fits neither rule and is
    // dropped. The minimum of the base currency limits the amount (0.5), that of the quote
    // currency the cost (5).
    call: async (exchange) => Object.values(await exchange.loadMarkets()),
    dialogue: {
      'GET /assets': [
        { symbol: 'AB' },
        { symbol: 'ABC', digits: 3, minQty: 0.5 },
        { symbol: 'CD' },
        { symbol: 'D', minQty: 5 },
      ],
      'GET /markets': [{ pair: 'ABCD', precision: 2, margin: true }, { pair: 'USDTUSD' }, { pair: 'XY' }],
    },
    returns: [
      {
        symbol: 'ABC/D',
        margin: true,
        precision: { amount: 0.001, price: 0.01 },
        limits: { amount: { min: 0.5 }, cost: { min: 5 } },
      },
      { symbol: 'USDT/USD' },
    ],
  },
});

testAdapter(coinmetro, credentials, markets, {
  'key and secret stand in for device and token; a private GET has no query': {
    settings: { uid: undefined, token: undefined, apiKey: 'key', secret: 'secret' },
    // The page parameter does not appear in the requested address. The secret serves as bearer
    // token and the key as device id. Free is what the balance leaves after the reserved part: 3 -
    // 1 = 2.
    call: (exchange) => exchange.fetchBalance({ page: 2 }),
    dialogue: {
      'GET https://api.coinmetro.com/users/wallets': { list: [{ currency: 'BTC', balance: 3, reserved: 1 }] },
    },
    headers: { authorization: 'Bearer secret', 'x-device-id': 'key', marlix: 'true' },
    returns: { BTC: { free: 2, used: 1, total: 3 } },
  },
  'a login sends the one-time code': {
    settings: { twofa: '123456' },
    // On login the device header is 'bypass' although the credentials hold a device id.
    call: (exchange) => exchange.privatePostJwt({ login: 'me' }),
    dialogue: { 'POST /jwt': {} },
    headers: { 'x-device-id': 'bypass', 'x-otp': '123456' },
  },
  'a limit order is two quantities; client id and exits travel in userData': {
    // Buying 0.5 at 100.1 means selling 0.5 * 100.1 = 50.05 EUR, so no price is sent. Trigger
    // prices are brought to the market's precision, 99.004 to 99 and 90.004 to 90. The exits are
    // accepted because `margin` is set; IOC travels as the code 2.
    call: (exchange) =>
      exchange.createOrder('BTC/EUR', 'limit', 'buy', 0.5, 100.1, {
        timeInForce: 'IOC',
        stopPrice: 99.004,
        clientOrderId: 'mine',
        margin: true,
        stopLoss: { triggerPrice: 90.004 },
        takeProfit: { triggerPrice: 120 },
      }),
    dialogue: { [CREATE]: { orderID: 'o1' } },
    body: {
      orderType: 'limit',
      ...purchase,
      sellingQty: '50.05',
      buyingQty: '0.5',
      timeInForce: '2',
      stopPrice: '99',
      'userData[comment]': 'mine',
      'userData[stopLoss]': '90',
      'userData[takeProfit]': '120',
      margin: 'true',
    },
  },
  'a spot order would stand without its exit': {
    // Exits work with margin only. They are found even when the caller writes them straight into
    // `userData`, so that way round the check is closed too.
    call: (exchange) =>
      exchange.createOrder('BTC/EUR', 'market', 'buy', 2, undefined, { userData: { stopLoss: 90 } }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a limit sale ends when its amount is sold, and asks for no less than its price': {
    call: async (exchange) => {
      // 0.001 * 9842.81 is 9.84281, rounded up to 9.85: rounding down would sell below the limit
      // price.
      await exchange.createOrder('BTC/EUR', 'limit', 'sell', 0.001, 9842.81);
      // 0.001 * 9840 is already 9.84 and must stay so; a floating-point remainder may not lift it
      // to 9.85.
      await exchange.createOrder('BTC/EUR', 'limit', 'sell', 0.001, 9840);
      // A cost given by the caller is cut instead, 9.849 to 9.84, and the caller's `fillStyle`
      // replaces the default 'sell'.
      await exchange.createOrder('BTC/EUR', 'limit', 'sell', 0.001, undefined, {
        cost: 9.849,
        fillStyle: 'buy',
      });
      // A purchase rounds the other way, 9.84881 down to 9.84, so that it pays no more than its
      // limit.
      await exchange.createOrder('BTC/EUR', 'limit', 'buy', 0.001, 9848.81);
    },
    dialogue: {
      [CREATE]: inTurn(
        placed({ orderType: 'limit', ...sale, sellingQty: '0.001', buyingQty: '9.85', fillStyle: 'sell' }),
        placed({ orderType: 'limit', ...sale, sellingQty: '0.001', buyingQty: '9.84', fillStyle: 'sell' }),
        placed({ orderType: 'limit', ...sale, sellingQty: '0.001', buyingQty: '9.84', fillStyle: 'buy' }),
        placed({ orderType: 'limit', ...purchase, buyingQty: '0.001', sellingQty: '9.84' }),
      ),
    },
  },
  'a price that leaves nothing to pay is refused': {
    // 2 * 1e-13 is 2e-13 EUR, which counts as nothing; the order is refused and not raised to the
    // smallest step.
    call: (exchange) => exchange.createOrder('BTC/EUR', 'limit', 'sell', 2, 1e-13),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a market order names one quantity; an own type passes': {
    call: async (exchange) => {
      // The cost takes the place of the amount: 30 EUR are sold and the amount 1 is not sent.
      await exchange.createOrder('BTC/EUR', 'market', 'buy', 1, undefined, { cost: 30 });
      // The price 100 has no meaning for a market sale and is left out.
      await exchange.createOrder('BTC/EUR', 'market', 'sell', 2, 100);
      await exchange.createOrder('BTC/EUR', 'own', 'sell', 2);
    },
    dialogue: {
      [CREATE]: inTurn(
        placed({ orderType: 'market', ...purchase, sellingQty: '30' }),
        placed({ orderType: 'market', ...sale, sellingQty: '2' }),
        placed({ orderType: 'own', ...sale, sellingQty: '2' }),
      ),
    },
  },
  'an order would not wait for a stopLossPrice': {
    // Sent without the trigger, this would sell at once.
    call: (exchange) =>
      exchange.createOrder('BTC/EUR', 'market', 'sell', 2, undefined, { stopLossPrice: 90 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a margin order would be a spot order': {
    // `marginMode` is not the switch the exchange knows; that is `margin: true`, as in the limit
    // order above.
    call: (exchange) =>
      exchange.createOrder('BTC/EUR', 'market', 'sell', 2, undefined, { marginMode: 'cross' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'exits in a userData that is text would be lost': {
    // Text cannot be searched for exits or merged with other fields, so it is rejected as a bad
    // request.
    call: (exchange) =>
      exchange.createOrder('BTC/EUR', 'market', 'buy', 2, undefined, { userData: '{"stopLoss":90}' }),
    dialogue: {},
    throws: new BadRequest(),
  },
  'a margin order is closed, any other cancelled': {
    // The `margin` flag only selects the endpoint and method; it is not passed on, hence the empty
    // body.
    call: async (exchange) => [
      await exchange.cancelOrder('o1'),
      await exchange.cancelOrder('o2', undefined, { margin: true }),
    ],
    dialogue: {
      'PUT /exchange/orders/cancel/o1': { orderID: 'o1' },
      'POST /exchange/orders/close/o2': { orderID: 'o2' },
    },
    body: '',
    returns: [{ id: 'o1' }, { id: 'o2' }],
  },
  'side and price follow from the two currencies': {
    // The first order is a sale at 200 / 2 = 100. The second bought 4 for 200, so its price is 50
    // and its amount 4. The third spent only 100 of 200 although it completed, which makes it
    // canceled without any such flag. The fourth names an unknown currency, so no side can be
    // told, and its time comes from its completion.
    call: (exchange) => exchange.fetchCanceledAndClosedOrders(),
    dialogue: {
      'GET /exchange/orders/history/0': [
        {
          creationTime: 1,
          canceled: true,
          ...sale,
          sellingQty: 2,
          buyingQty: 200,
          soldQty: 1,
          boughtQty: 101,
          fees: 0.1,
          timeInForce: 3,
        },
        {
          creationTime: 2,
          completionTime: 2,
          orderType: 'market',
          ...purchase,
          sellingQty: 200,
          boughtQty: 4,
          soldQty: 200,
        },
        {
          creationTime: 2,
          completionTime: 2,
          orderType: 'market',
          ...purchase,
          sellingQty: 200,
          boughtQty: 2,
          soldQty: 100,
          orderPlatform: 'margin',
          fees: 0.1,
        },
        { completionTime: 3, canceled: true, sellingCurrency: 'EUR', buyingCurrency: 'NEW', buyingQty: 5 },
      ],
    },
    returns: [
      {
        side: 'sell',
        status: 'canceled',
        price: 100,
        amount: 2,
        filled: 1,
        cost: 101,
        timeInForce: 'GTD',
        fee: { currency: 'EUR' },
      },
      { side: 'buy', status: 'closed', symbol: 'BTC/EUR', amount: 4, price: 50 },
      { side: 'buy', status: 'canceled', filled: 2, fee: { currency: 'EUR' } },
      { side: undefined, status: 'rejected', timestamp: 3, amount: 5, price: undefined },
    ],
  },
  'candles have words for open ends': {
    // Without bounds the literal words `:from` and `:to` stay in the path. With a start of 5 and
    // ten one-minute candles, the end is 5 + 10 * 60000 = 600005. A reply without a candle list
    // gives an empty result.
    call: async (exchange) => [
      await exchange.fetchOHLCV('BTC/EUR'),
      await exchange.fetchOHLCV('BTC/EUR', '1m', 5, 10),
    ],
    dialogue: {
      'GET /exchange/candles/BTCEUR/60000/:from/:to': {},
      'GET /exchange/candles/BTCEUR/60000/5/600005': {
        candleHistory: [{ timestamp: 7, o: 1, h: 4, l: 0.5, c: 2, v: 9 }],
      },
    },
    returns: [[], [[7, 1, 4, 0.5, 2, 9]]],
  },
  'a side of the book is keyed by price': {
    // The order of object keys is no book order, as JavaScript puts integer-like keys such as '9'
    // first. The adapter must sort, with the highest bid in front.
    call: (exchange) => exchange.fetchOrderBook('BTC/EUR'),
    dialogue: {
      'GET /exchange/book/BTCEUR': { book: { seqNumber: 7, bid: { '9': 1, '9.5': 2 }, ask: { '10': 3 } } },
    },
    returns: {
      nonce: 7,
      bids: [
        [9.5, 2],
        [9, 1],
      ],
      asks: [[10, 3]],
    },
  },
  'a ledger without a start ends its path early': {
    // The history of every currency comes back and only that of BTC is kept. A negative amount
    // means 'out' with its sign removed, and the order id is taken from the description.
    call: (exchange) => exchange.fetchLedger('BTC'),
    dialogue: {
      'GET /users/wallets/history': {
        list: [
          { currency: 'EUR', balanceHistory: [{ amount: 1 }] },
          {
            currency: 'BTC',
            balanceHistory: [{ amount: -2, description: 'Order - o1', JSONdata: { fees: 0.1 } }],
          },
        ],
      },
    },
    returns: [{ direction: 'out', amount: 2, type: 'trade', referenceId: 'o1', fee: { cost: 0.1 } }],
  },
  'posted collateral is answered by a bare text': {
    // The reply 'OK' is not JSON and holds no data, so the result repeats the arguments.
    call: (exchange) => exchange.borrowCrossMargin('EUR', 5),
    dialogue: { 'PUT /users/margin/collateral': reply({ body: 'OK' }) },
    returns: { currency: 'EUR', amount: 5 },
  },
  'an error is known by a part of its text': {
    // In the body the currency is the name of the field: `EUR=5`. The message ends with a currency
    // that varies, hence the match on a part.
    call: (exchange) => exchange.borrowCrossMargin('EUR', 5),
    dialogue: {
      'PUT /users/margin/collateral': reply({ status: 400, body: { message: 'Not enough balance in EUR' } }),
    },
    body: 'EUR=5',
    throws: new InsufficientFunds(),
  },
});
