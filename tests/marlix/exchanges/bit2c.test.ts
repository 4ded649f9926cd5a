/*
 * Runs the bit2c adapter against scripted replies, with the expected request as key and the
 * expected result or error beside it. No markets are passed in, and no case scripts a request for
 * them. The two constants build the signed text independently of the adapter.
 */
import { createHmac } from 'node:crypto';
import { BadResponse, PermissionDenied } from '../../../marlix/base/errors.ts';
import { bit2c } from '../../../marlix/exchanges/bit2c.ts';
import { now, testAdapter } from '../harness.ts';

/**
 * The digest covers the form text itself, so the order of its fields counts.
 */
const signature = (form: string) => createHmac('sha512', 'secret').update(form).digest('base64');
/**
 * In floating point 0.1 * 3 is 0.30000000000000004, which must not reach Total.
 */
const limitBuy = `nonce=${now}&Amount=0.1&Pair=BtcNis&Price=3&Total=0.3&IsBid=true`;

testAdapter(bit2c, { apiKey: 'key', secret: 'secret' }, undefined, {
  'the balance has an entry for each currency of the fixed markets': {
    // used is derived: 1.5 - 1 = 0.5. USDC is missing from the reply, so its total is undefined,
    // whereas NIS is a real 0.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      [`GET /Account/Balance/v2?nonce=${now}`]: { BTC: 1.5, AVAILABLE_BTC: 1, NIS: 0, AVAILABLE_NIS: 0 },
    },
    headers: { key: 'key', sign: signature(`nonce=${now}`) },
    returns: { BTC: { total: 1.5, free: 1, used: 0.5 }, NIS: { total: 0 }, USDC: { total: undefined } },
  },
  'public trades are asked for by a query behind the ending': {
    // Seconds are used on the wire: since 1000 becomes date=1, and date 2 comes back as 2000.
    call: (exchange) => exchange.fetchTrades('ETH/NIS', 1000, 5),
    dialogue: {
      'GET /Exchanges/EthNis/trades.json?date=1&limit=5': [
        { tid: 1, date: 2, price: 3, amount: 4, isBid: false },
      ],
    },
    returns: [{ symbol: 'ETH/NIS', timestamp: 2000, side: 'sell', cost: 12 }],
  },
  'the reference of an own trade names its market and both orders': {
    // The price loses its thousands separators before it is parsed, and the order id is the last
    // part of the reference.
    call: (exchange) => exchange.fetchMyTrades(undefined, Date.UTC(2024, 2, 5)),
    dialogue: {
      [`GET /Order/OrderHistory?nonce=${now}&take=100&fromTime=2024.03.05&toTime=2025.01.02`]: [
        {
          reference: 'BtcNis|11|22',
          ticks: 1735000000,
          price: '1,234,567.5',
          firstAmount: '2',
          action: 0,
          isMaker: true,
          feeAmount: '3',
        },
      ],
    },
    returns: [
      { symbol: 'BTC/NIS', order: '22', side: 'buy', price: 1234567.5, fee: { cost: 3, currency: 'NIS' } },
    ],
  },
  'as many own trades come as are asked for': {
    call: (exchange) => exchange.fetchMyTrades(undefined, undefined, 500),
    dialogue: { [`GET /Order/OrderHistory?nonce=${now}&take=500`]: [] },
    returns: [],
  },
  'a limit order is a signed form with its exact total': {
    // The side travels as IsBid=true.
    call: (exchange) => exchange.createOrder('BTC/NIS', 'limit', 'buy', 0.1, 3),
    dialogue: {
      'POST /Order/AddOrder': {
        OrderResponse: { HasError: false, Error: '' },
        NewOrder: { id: 7, status_type: 1, type: 0, order_type: 0, amount: 0.1 },
      },
    },
    body: limitBuy,
    headers: { sign: signature(limitBuy) },
    returns: { id: '7', status: 'open', side: 'buy', type: 'limit', filled: 0 },
  },
  'the refusal of an order lies one level deeper': {
    // The side is in the path here, so the form has neither IsBid nor a price.
    call: (exchange) => exchange.createOrder('BTC/NIS', 'market', 'sell', 1),
    dialogue: {
      'POST /Order/AddOrderMarketPriceSell': {
        OrderResponse: { HasError: true, Error: 'Sorry, please approve new terms of use on site.' },
      },
    },
    body: `nonce=${now}&Amount=1&Pair=BtcNis`,
    throws: new PermissionDenied(),
  },
  'the id 0 is no proof of an order': {
    // An id of 0 must raise an error, or the caller would track an order that may not exist.
    call: (exchange) => exchange.createOrder('BTC/NIS', 'market', 'buy', 1),
    dialogue: { 'POST /Order/AddOrderMarketPriceBuy': { NewOrder: { id: 0 } } },
    throws: new BadResponse(),
  },
});
