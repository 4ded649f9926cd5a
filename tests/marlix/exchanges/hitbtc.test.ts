/*
 * Checks the hitbtc adapter, and two adapters with hosts of their own, against written dialogues:
 * a case gives a call, the requests with their answers, and the expected result, body, headers or
 * error. testAdapter takes the adapter class, the credentials, the markets and the cases. Where
 * the markets are undefined, loading them is part of the dialogue; elsewhere they are handed over
 * ready. Times count from the harness's now, so that signatures and time ranges can be worked out
 * beforehand by the helpers above the cases.
 */
import { createHmac } from 'node:crypto';
import {
  BadRequest,
  BadResponse,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidAddress,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { bequant } from '../../../marlix/exchanges/bequant.ts';
import { fmfwio } from '../../../marlix/exchanges/fmfwio.ts';
import { hitbtc } from '../../../marlix/exchanges/hitbtc/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The key and the secret recur as literals in loginOf, so both places have to change together.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
const swap = 'BTC/USDT:USDT';
/**
 * The swap has an amount step of 1, which the case that adds a margin of 0.2 depends on. The dated
 * future is there to be refused for orders.
 */
const markets = [
  { id: 'BTCUSDT', symbol: 'BTC/USDT' },
  { id: 'BTCUSDT_PERP', symbol: swap, precision: { amount: 1, price: 0.01 } },
  { id: 'BTCUSDT_0328', symbol: 'BTC/USDT:USDT-250328' },
];

/**
 * The HMAC covers the text followed by the time, and the time stands again in clear beside the key
 * and the digest, all in base64. The text is method, path, query and body joined without a
 * separator, and has no host in it.
 */
const loginOf = (text: string) =>
  `HS256 ${btoa(`key:${createHmac('sha256', 'secret').update(`${text}${now}`).digest('hex')}:${now}`)}`;
/**
 * Encoding turns the colons of the ISO time into %3A, the form that a date has inside a query.
 */
const dateOf = (time: number) => encodeURIComponent(new Date(time).toISOString());
/**
 * The result becomes part of a dialogue key, so the order of till, by and from matters as much as
 * their values.
 */
const rangeOf = (start: number, end: number) => `till=${dateOf(end)}&by=timestamp&from=${dateOf(start)}`;
/** A page of past orders, and an order that was made so many milliseconds ago. */
const pastOrders = (start: number, end: number) =>
  `GET /api/3/spot/history/order?symbol=BTCUSDT&limit=3&${rangeOf(now - start, now - end)}`;
/**
 * Filled, so that it counts as a closed order. An age of 900 puts its creation 900 ms before now,
 * whichever page it turns up on.
 */
const pastOrder = (client_order_id: string, age: number) => ({
  client_order_id,
  status: 'filled',
  created_at: new Date(now - age).toISOString(),
});
/** Trades know their order by a number of its own. */
const fill = (id: number) => ({ id, order_id: 99, client_order_id: 'c1', symbol: 'BTCUSDT' });
/**
 * The HTTP status is 400 whatever the code, so the class of the error has to come from the code:
 * 20001 gives InsufficientFunds, 20002 OrderNotFound and 503 ExchangeNotAvailable.
 */
const refusal = (code: number) => reply({ status: 400, body: { error: { code } } });
/**
 * The balance is text and sits in a list of currencies, not on the account itself.
 */
const account = (symbol: string, margin: string) => ({
  symbol,
  type: 'isolated',
  currencies: [{ code: 'USDT', margin_balance: margin }],
});
/**
 * Has no method in front, for the same path is read with GET and then set with PUT.
 */
const isolatedSwap = '/api/3/futures/account/isolated/BTCUSDT_PERP';
/**
 * The fee currency equals the quote currency, which makes a contract linear. BTCUSDT_0328 replaces
 * it with BTC, its underlying, and so becomes inverse.
 */
const contract = { type: 'futures', underlying: 'BTC', quote_currency: 'USDT', fee_currency: 'USDT' };

// Without markets, the adapter has to ask for the currencies and symbols itself before it can
// answer.
testAdapter(hitbtc, credentials, undefined, {
  'markets and currencies come by id': {
    // The array is filled from left to right, so the currencies are read after loadMarkets has
    // finished. Six symbols come in and four markets go out: the one of type new and ETHUSDT_BQX
    // are missing. The least cost is 0.001 * 0.1 = 0.0001. An expiry may be a number or an ISO
    // date: 2025-06-27T08:00 UTC becomes 1751011200000.
    call: async (exchange) => [Object.values(await exchange.loadMarkets()), exchange.currencies],
    dialogue: {
      'GET /api/3/public/currency': {
        USDT: {
          precision_transfer: '0.01',
          networks: [
            { protocol: 'TRC20', payout_fee: '1' },
            { network: 'ETH', payout_fee: '5' },
          ],
        },
      },
      'GET /api/3/public/symbol': {
        BTCUSDT: {
          type: 'spot',
          base_currency: 'BTC',
          quote_currency: 'USDT',
          quantity_increment: '0.001',
          tick_size: '0.1',
          margin_trading: true,
        },
        BTCUSDT_NEW: { type: 'new', base_currency: 'BTC', quote_currency: 'USDT' },
        ETHUSDT_BQX: { type: 'spot', base_currency: 'ETH', quote_currency: 'USDT' },
        BTCUSDT_PERP: { ...contract, max_initial_leverage: '100' },
        BTCUSDT_0328: { ...contract, fee_currency: 'BTC', expiry: 1743148800000 },
        BTCUSDT_0627: { ...contract, expiry: '2025-06-27T08:00:00.000Z' },
      },
    },
    returns: [
      [
        { symbol: 'BTC/USDT', margin: true, limits: { cost: { min: 0.0001 }, leverage: { max: 1 } } },
        { symbol: swap, swap: true, linear: true },
        { symbol: 'BTC/USDT:BTC-1743148800000', type: 'future', inverse: true },
        { symbol: 'BTC/USDT:USDT-1751011200000', type: 'future', expiry: 1751011200000 },
      ],
      { USDT: { active: true, fee: 1, networks: { TRC20: { fee: 1 }, ERC20: { id: 'ETH' } } } },
    ],
  },
  'an address has the name of the network that is listed by its protocol': {
    // The caller says SPL and the answer says SOL. The two meet only through the JUP entry, whose
    // protocol is SPL and whose network is SOL, so the currencies have to be loaded first.
    call: (exchange) => exchange.fetchDepositAddress('JUP', { network: 'SPL' }),
    dialogue: {
      'GET /api/3/public/currency': { JUP: { networks: [{ protocol: 'SPL', network: 'SOL' }] } },
      'GET /api/3/public/symbol': {},
      'GET /api/3/wallet/crypto/address?currency=JUP': [{ network_code: 'SOL', address: 'solana' }],
    },
    returns: { currency: 'JUP', address: 'solana' },
  },
});

// The markets are given from here on, so the dialogues hold no public requests for symbols or
// currencies.
testAdapter(hitbtc, credentials, markets, {
  'a query is signed with its path': {
    // The type counts in any case of letters, and Funding leads to the wallet section. The
    // signature covers the query as it is sent, with b%20c and not with a blank.
    call: (exchange) => exchange.fetchBalance({ type: 'Funding', a: 'b c' }),
    dialogue: {
      'GET /api/3/wallet/balance?a=b%20c': [{ currency: 'BTC', available: '1.5', reserved: '0.5' }],
    },
    headers: { authorization: loginOf('GET/api/3/wallet/balance?a=b%20c') },
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 } },
  },
  'past orders end at a time; those that expired are left out': {
    // The caller's limit of 1 is not sent; 1000 is. Had one order been asked for, the expired one
    // could have filled the page. Here a drops out for its status, and the limit then keeps b, the
    // older of the other two. A start of 0 is a real time and still gives a from.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', 0, 1, { until: 5000 }),
    dialogue: {
      [`GET /api/3/spot/history/order?symbol=BTCUSDT&limit=1000&${rangeOf(0, 5000)}`]: [
        { client_order_id: 'a', status: 'expired', created_at: '1970-01-01T00:00:01Z' },
        { client_order_id: 'b', status: 'filled', created_at: '1970-01-01T00:00:02Z' },
        { client_order_id: 'c', status: 'filled', created_at: '1970-01-01T00:00:03Z' },
      ],
    },
    returns: [{ id: 'b' }],
  },
  'the whole history of orders has one that was changed long after it was made': {
    // The first page holds three orders, as many as a request may bring, so more could be hidden
    // and the range is asked again in two halves. These overlap by a millisecond at 500 and 499
    // before now. Order a was made 900 ms ago but turns up in the later half, so it may not be
    // dropped for its age. Orders c and a arrive twice and are returned once, and the result runs
    // from the oldest to the newest.
    call: (exchange) =>
      exchange.fetchClosedOrders('BTC/USDT', now - 1000, undefined, {
        paginate: true,
        maxEntriesPerRequest: 3,
      }),
    dialogue: {
      [pastOrders(1001, 0)]: [pastOrder('c', 50), pastOrder('a', 900), pastOrder('b', 700)],
      [pastOrders(1001, 499)]: [pastOrder('b', 700)],
      [pastOrders(500, 0)]: [pastOrder('c', 50), pastOrder('a', 900)],
    },
    returns: [{ id: 'a' }, { id: 'b' }, { id: 'c' }],
  },
  'a body repeats the path and is signed; a swap stays under futures in any margin mode': {
    // The signed text ends with the JSON body, directly behind the path. The isolated mode neither
    // moves the request to the margin section nor appears in the body.
    call: (exchange) => exchange.cancelOrder('c1', swap, { marginMode: 'isolated' }),
    dialogue: { 'DELETE /api/3/futures/order/c1': { client_order_id: 'c1', status: 'canceled' } },
    headers: { authorization: loginOf('DELETE/api/3/futures/order/c1{"client_order_id":"c1"}') },
    returns: { id: 'c1', symbol: swap, status: 'canceled' },
  },
  'a trigger changes the type of a swap order, which names its margin mode': {
    // The trigger turns limit into stopLimit and goes out as stop_price, while margin: true
    // becomes the isolated mode. Numbers are sent as text. A suspended order is reported as open,
    // and equal times of creation and update mean that nothing was traded yet, hence no
    // lastTradeTimestamp.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 2, 90, {
        triggerPrice: 95,
        reduceOnly: true,
        postOnly: true,
        timeInForce: 'GTC',
        clientOrderId: 'c1',
        margin: true,
      }),
    dialogue: {
      'POST /api/3/futures/order': {
        client_order_id: 'c1',
        status: 'suspended',
        created_at: '2025-01-01T00:00:00Z',
        updated_at: '2025-01-01T00:00:00Z',
      },
    },
    body: {
      client_order_id: 'c1',
      type: 'stopLimit',
      side: 'sell',
      quantity: '2',
      symbol: 'BTCUSDT_PERP',
      price: '90',
      stop_price: '95',
      reduce_only: true,
      post_only: true,
      margin_mode: 'isolated',
    },
    returns: { id: 'c1', status: 'open', lastTradeTimestamp: undefined },
  },
  'a spot order on margin goes to the margin section, and its refusal has a class': {
    // The cross mode decides the path and is named in the body as well. A market order has no
    // price to send.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'market', 'buy', 2, undefined, { marginMode: 'cross' }),
    dialogue: { 'POST /api/3/margin/order': refusal(20001) },
    body: { type: 'market', side: 'buy', quantity: '2', symbol: 'BTCUSDT', margin_mode: 'cross' },
    throws: new InsufficientFunds(),
  },
  'a dated future takes no orders': {
    // The empty dialogue means that the refusal comes before any request, and that margin: true
    // does not send the future to the margin section.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT-250328', 'market', 'buy', 2, undefined, { margin: true }),
    dialogue: {},
    throws: new NotSupported('hitbtc createOrder() not support this market type'),
  },
  'an order that the history lacks is open, or was filled in between': {
    // The history is asked first, then the open orders. For c1 the second answer settles it. For
    // c2 both fail, since the order left the open ones just after the history was read, so the
    // history is asked once more and now has it. Without that second look a filled order would
    // pass for a missing one.
    call: (exchange) =>
      Promise.all([exchange.fetchOrder('', swap, { clientOrderId: 'c1' }), exchange.fetchOrder('c2')]),
    dialogue: {
      'GET /api/3/futures/history/order?client_order_id=c1': [],
      'GET /api/3/futures/order/c1': { client_order_id: 'c1', status: 'new' },
      'GET /api/3/spot/history/order?client_order_id=c2': inTurn([], [pastOrder('c2', 0)]),
      'GET /api/3/spot/order/c2': refusal(20002),
    },
    returns: [
      { id: 'c1', symbol: swap, status: 'open' },
      { id: 'c2', status: 'closed' },
    ],
  },
  'fills are chosen by the number of their order, which the caller may know': {
    // An id made of digits may be the client's or the exchange's. The order c1 is in the history,
    // which gives its number 99. For 98 neither way finds anything, and the result is an empty
    // list, not an error. The long one looks like a number but is a client id: no trade has it,
    // and the open order tells the true number, 97.
    call: (exchange) => Promise.all(['c1', '98', '1700000000000'].map((id) => exchange.fetchOrderTrades(id))),
    dialogue: {
      'GET /api/3/spot/history/order?client_order_id=c1': [{ id: 99, client_order_id: 'c1' }],
      'GET /api/3/spot/history/trade?order_id=99&limit=1000': [fill(1), fill(2)],
      'GET /api/3/spot/history/order?client_order_id=98': [],
      'GET /api/3/spot/history/trade?order_id=98&limit=1000': [],
      'GET /api/3/spot/order/98': refusal(20002),
      'GET /api/3/spot/history/order?client_order_id=1700000000000': [],
      'GET /api/3/spot/history/trade?order_id=1700000000000&limit=1000': [],
      'GET /api/3/spot/order/1700000000000': { id: 97, client_order_id: '1700000000000' },
      'GET /api/3/spot/history/trade?order_id=97&limit=1000': [fill(3)],
    },
    returns: [[{ id: '1', order: 'c1' }, { id: '2' }], [], [{ id: '3' }]],
  },
  'own trades are chosen by time, or by the ids that the caller names': {
    // Times are sent with by=timestamp and a limit of 1000. The ids 7 and 9 go out as they are,
    // without either, because from and till would otherwise be taken for times.
    call: (exchange) =>
      Promise.all([
        exchange.fetchMyTrades('BTC/USDT', now - 5, undefined, { until: now }),
        exchange.fetchMyTrades('BTC/USDT', undefined, undefined, { from: 7, till: 9 }),
      ]),
    dialogue: {
      [`GET /api/3/spot/history/trade?symbol=BTCUSDT&limit=1000&${rangeOf(now - 5, now)}`]: [],
      'GET /api/3/spot/history/trade?symbol=BTCUSDT&till=9&from=7': [fill(8)],
    },
    returns: [[], [{ id: '8' }]],
  },
  'the orders of one market are cancelled one by one, and what has ended needs no cancel': {
    // The answer also holds c3 of another market, for which the dialogue has no cancel. The
    // refusal 20002 for c1 means that the order is gone already, so it is skipped and only c2 is
    // returned.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT'),
    dialogue: {
      'GET /api/3/spot/order?symbol=BTCUSDT': [
        { client_order_id: 'c1', symbol: 'BTCUSDT' },
        { client_order_id: 'c2', symbol: 'BTCUSDT' },
        { client_order_id: 'c3', symbol: 'ETHUSDT' },
      ],
      'DELETE /api/3/spot/order/c1': refusal(20002),
      'DELETE /api/3/spot/order/c2': { client_order_id: 'c2', status: 'canceled' },
    },
    returns: [{ id: 'c2', status: 'canceled' }],
  },
  'an order without an id is not cancelled, for that would hit all others': {
    // With an empty id the path would be that of the whole section. The dialogue cancels c2 alone,
    // and the call still fails, since a plain list would hide that one order was left.
    call: (exchange) => exchange.cancelAllOrders(undefined, { symbol: 'BTCUSDT_PERP' }),
    dialogue: {
      'GET /api/3/futures/order?symbol=BTCUSDT_PERP': [{ client_order_id: '' }, { client_order_id: 'c2' }],
      'DELETE /api/3/futures/order/c2': { client_order_id: 'c2' },
    },
    throws: new BadResponse(),
  },
  'margin is added to what is there, and not cut to the step of amounts': {
    // PUT sets the whole balance, so the old one is read first: 100.1 + 0.2 = 100.3. Cut to the
    // swap's amount step of 1, the 0.2 would vanish. The result tells the amount added, not the
    // new balance.
    call: (exchange) => exchange.addMargin(swap, 0.2, { leverage: 10 }),
    dialogue: {
      [`GET ${isolatedSwap}`]: [account('BTCUSDT_PERP', '100.1')],
      [`PUT ${isolatedSwap}`]: [account('BTCUSDT_PERP', '100.3')],
    },
    body: { symbol: 'BTCUSDT_PERP', margin_balance: '100.3', leverage: '10' },
    returns: { type: 'add', amount: 0.2, code: 'USDT' },
  },
  'where the account is refused, the list tells that there is none': {
    // The code 20032 alone does not settle that the balance is zero. The list has only ETHUSDT,
    // whose 70 must not be counted, so the sum starts from nothing: 0 + 5 = 5.
    call: (exchange) => exchange.addMargin('BTC/USDT', 5),
    dialogue: {
      'GET /api/3/margin/account/isolated/BTCUSDT': refusal(20032),
      'GET /api/3/margin/account': [account('ETHUSDT', '70')],
      'PUT /api/3/margin/account/isolated/BTCUSDT': account('BTCUSDT', '5'),
    },
    body: { symbol: 'BTCUSDT', margin_balance: '5' },
  },
  'a margin that could not be read is not set': {
    // Taking the failure for a balance of zero would set the margin to 5 and withdraw the rest,
    // hence no PUT in the dialogue.
    call: (exchange) => exchange.addMargin(swap, 5, { leverage: 10 }),
    dialogue: { [`GET ${isolatedSwap}`]: refusal(503) },
    throws: new ExchangeNotAvailable(),
  },
  'nor is it reported as set without the account in return': {
    // An empty object in answer to the PUT does not show that the margin was changed.
    call: (exchange) => exchange.addMargin(swap, 5, { leverage: 10 }),
    dialogue: { [`GET ${isolatedSwap}`]: account('BTCUSDT_PERP', '1'), [`PUT ${isolatedSwap}`]: {} },
    throws: new BadResponse(),
  },
  'margin can only be taken out whole': {
    call: (exchange) => exchange.reduceMargin(swap, 5, { leverage: 10 }),
    dialogue: {},
    throws: new BadRequest(),
  },
  'and not by adding less than nothing': {
    // The sum would otherwise turn an addition into the partial reduction that reduceMargin
    // refuses.
    call: (exchange) => exchange.addMargin(swap, -5, { leverage: 10 }),
    dialogue: {},
    throws: new BadRequest(),
  },
  'cancelling all margin orders spares the swaps, also where those are the default': {
    // The margin flag outweighs the default type of swap, so the request goes to the margin
    // section and none to futures.
    call: (exchange) => exchange.cancelAllOrders(undefined, { margin: true }),
    settings: { options: { defaultType: 'swap' } },
    dialogue: { 'DELETE /api/3/margin/order': [] },
  },
  'positions are those of the symbols, each from its section': {
    // The spot symbol is looked up under margin and the swap under futures, and ETHUSDT_PERP is
    // dropped as not asked for. The swap's account lists two positions, of which the second is
    // reported: 2 contracts at 90, not the sum of 3. The collateral of 9 comes from the account
    // around them.
    call: (exchange) => exchange.fetchPositions([swap, 'BTC/USDT'], { marginMode: 'isolated' }),
    dialogue: {
      'GET /api/3/margin/account': [account('BTCUSDT', '4')],
      'GET /api/3/futures/account': [
        account('ETHUSDT_PERP', '1'),
        {
          ...account('BTCUSDT_PERP', '9'),
          positions: [{ quantity: '1' }, { quantity: '2', price_entry: '90' }],
        },
      ],
    },
    returns: [
      { symbol: swap, contracts: 2, entryPrice: 90, collateral: 9 },
      { symbol: 'BTC/USDT', collateral: 4 },
    ],
  },
  'on cross margin, each position has its own market and leverage': {
    // A cross account has no symbol or leverage of its own, so both are read from the position.
    // ETHUSDT_PERP is not among the markets and keeps its id as its symbol.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /api/3/futures/account': [
        {
          type: 'cross',
          positions: [
            { symbol: 'BTCUSDT_PERP', leverage: '5', quantity: '1' },
            { symbol: 'ETHUSDT_PERP', leverage: '3', quantity: '2' },
          ],
        },
      ],
    },
    returns: [
      { symbol: swap, leverage: 5, contracts: 1 },
      { symbol: 'ETHUSDT_PERP', leverage: 3, contracts: 2 },
    ],
  },
  'a USDT withdrawal names its network in capitals': {
    // The setting includeFee reaches the body as include_fee. The amount stays a number here,
    // while transfers and orders send text.
    call: (exchange) => exchange.withdraw('USDT', 5, '0xaddress', 'memo', { network: 'eth' }),
    settings: { options: { withdraw: { includeFee: true } } },
    dialogue: { 'POST /api/3/wallet/crypto/withdraw': { id: 'w1' } },
    body: {
      currency: 'USDT',
      amount: 5,
      address: '0xaddress',
      payment_id: 'memo',
      network_code: 'ETH',
      include_fee: true,
      auto_commit: true,
    },
    returns: { id: 'w1', currency: 'USDT' },
  },
  'of several addresses, the one on the wanted network is taken': {
    // The first address in the answer is on TRX although ETH was asked for, so taking the first
    // one would send coins to the wrong network.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { networkCode: 'ERC20' }),
    dialogue: {
      'GET /api/3/wallet/crypto/address?currency=USDT&network_code=ETH': [
        { currency: 'USDT', network_code: 'TRX', address: 'Tabc' },
        { currency: 'USDT', network_code: 'ETH', address: '0xabc' },
      ],
    },
    returns: { currency: 'USDT', address: '0xabc' },
  },
  'and none on another one': {
    // A new address is checked in the same way: ERC20 asks for ETH, and the answer is on TRX.
    call: (exchange) => exchange.createDepositAddress('USDT', { network: 'ERC20' }),
    dialogue: {
      'POST /api/3/wallet/crypto/address': { currency: 'USDT', network_code: 'TRX', address: 'Tabc' },
    },
    body: { currency: 'USDT', network_code: 'ETH' },
    throws: new InvalidAddress(),
  },
  'a network that the table lacks is not replaced by the usual one': {
    call: (exchange) => exchange.createDepositAddress('USDT', { network: 'XYZ' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a transfer answers with a list of ids': {
    // The account called funding is the exchange's wallet, and the first entry of the list becomes
    // the id.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'funding'),
    dialogue: { 'POST /api/3/wallet/transfer': ['t1'] },
    body: { currency: 'USDT', amount: '5', source: 'spot', destination: 'wallet' },
    returns: { id: 't1' },
  },
  'general retries never repeat a change of network': {
    call: async (exchange) => {
      // The networks take the place of currencies in the body: erc20 goes out as ETH and trc20 as
      // TRX.
      const convert = () => exchange.convertCurrencyNetwork('USDT', 5, 'erc20', 'trc20');
      // The calls have to run one after the other. One retry is allowed by the settings; if it
      // applied here, the first call would use up both answers and succeed, instead of ending with
      // the name of its error.
      return [await convert().catch(({ name }) => name), await convert()];
    },
    settings: { options: { maxRetriesOnFailure: 1 } },
    dialogue: { 'POST /api/3/wallet/convert': inTurn(refusal(503), { result: ['c1'] }) },
    body: { from_currency: 'ETH', to_currency: 'TRX', amount: '5' },
    returns: ['ExchangeNotAvailable', { info: { result: ['c1'] } }],
  },
});

testAdapter(bequant, credentials, markets, {
  'has a host of its own': {
    // The signature has no host in it, so loginOf serves here unchanged. Without a type, the
    // balance is that of spot.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET https://api.bequant.io/api/3/spot/balance': [] },
    headers: { authorization: loginOf('GET/api/3/spot/balance') },
  },
});

testAdapter(fmfwio, credentials, markets, {
  'has a host of its own, and its id in errors': {
    // The message begins with the id of the adapter in use, though the code 20002 has the same
    // meaning as for hitbtc.
    call: (exchange) => exchange.cancelOrder('c1'),
    dialogue: { 'DELETE https://api.fmfw.io/api/3/spot/order/c1': refusal(20002) },
    throws: new OrderNotFound('fmfwio {"error":{"code":20002}}'),
  },
});
