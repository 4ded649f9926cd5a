/*
 * Checks the bitopro adapter against written dialogues: each case makes a call, lists the requests
 * it may send with their answers, and states the result, body, headers or error that must follow.
 * The first two tables load currencies and markets from their dialogues, while the last is handed
 * its market and so lists just the requests of the call itself. Expected signatures are computed
 * by signed() from the same secret and the harness time that the adapter signs with. A signed body
 * must therefore match to the letter, key order included.
 */
import { createHmac } from 'node:crypto';
import { BadRequest, ExchangeNotAvailable, InvalidOrder, NotSupported } from '../../../marlix/base/errors.ts';
import { bitopro } from '../../../marlix/exchanges/bitopro/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The secret stands again as a literal in signed(), so the two have to change together.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'btc_twd', uppercaseId: 'BTC_TWD', symbol: 'BTC/TWD' }];

/**
 * The signature covers the base64 payload and not the text itself, so one more space or another
 * key order in the text changes both payload and signature.
 */
function signed(text: string) {
  const payload = Buffer.from(text).toString('base64');
  return {
    'x-bitopro-api': 'marlix',
    'x-bitopro-apikey': 'key',
    'x-bitopro-payload': payload,
    'x-bitopro-signature': createHmac('sha384', 'secret').update(payload).digest('hex'),
  };
}

testAdapter(bitopro, credentials, undefined, {
  'markets load before the balance, and two requests of one millisecond sign growing nonces': {
    // Both balance requests fall on the time now, so the second has to raise its nonce to now + 1
    // to differ from the first. What is used is derived: 2 - 1.5 = 0.5. Precisions arrive as
    // counts of decimals, so 8 becomes 1e-8 and 0 becomes 1. TWD can be deposited but not
    // withdrawn, which is enough to make it inactive.
    call: async (exchange) => {
      await exchange.fetchBalance();
      return {
        balance: await exchange.fetchBalance(),
        market: exchange.market('BTC/TWD'),
        fiat: exchange.currency('TWD'),
      };
    },
    dialogue: {
      'GET /v3/provisioning/currencies': { data: [{ currency: 'TWD', deposit: true, withdraw: false }] },
      'GET /v3/provisioning/trading-pairs': {
        data: [
          {
            pair: 'btc_twd',
            base: 'btc',
            quote: 'twd',
            basePrecision: '8',
            quotePrecision: '0',
            maintain: false,
          },
        ],
      },
      'GET /v3/accounts/balance': inTurn(
        reply({ expects: { headers: signed(`{"nonce":${now}}`) }, body: { data: [] } }),
        {
          data: [{ currency: 'btc', available: '1.5', amount: '2' }],
        },
      ),
    },
    headers: signed(`{"nonce":${now + 1}}`),
    returns: {
      balance: { BTC: { free: 1.5, used: 0.5, total: 2 } },
      market: { id: 'btc_twd', uppercaseId: 'BTC_TWD', active: true, precision: { amount: 1e-8, price: 1 } },
      fiat: { type: 'fiat', active: false },
    },
  },
});

/**
 * One row of the currency list. A coin on several networks has a row for each, with the network in
 * brackets behind its name.
 */
const listed = (currency: string, withdrawFee: string) => ({
  currency,
  withdrawFee,
  minWithdraw: '10',
  deposit: true,
  withdraw: true,
});

testAdapter(bitopro, credentials, undefined, {
  'a coin that is listed for each network is one currency': {
    // The three USDT rows merge into one currency whose own fee is the lowest of 10, 0.3 and 3.
    // The text in brackets picks the network: BSC-BEP20 becomes BSC, and TRON-TRC20 is filed under
    // TRC20 with the id TRX. BTC has no brackets, so its networks stay empty.
    call: async (exchange) => [await exchange.fetchCurrencies(), await exchange.fetchDepositWithdrawFees()],
    dialogue: {
      'GET /v3/provisioning/currencies': {
        data: [
          listed('BTC', '0.1'),
          listed('USDT (ETH-ERC20)', '10'),
          listed('USDT (BSC-BEP20)', '0.3'),
          listed('USDT (TRON-TRC20)', '3'),
        ],
      },
      'GET /v3/provisioning/trading-pairs': { data: [] },
    },
    returns: [
      {
        BTC: { id: 'BTC', active: true, fee: 0.1, limits: { withdraw: { min: 10 } }, networks: {} },
        USDT: {
          id: 'USDT',
          active: true,
          withdraw: true,
          fee: 0.3,
          networks: {
            ERC20: { id: 'ERC20', fee: 10, limits: { withdraw: { min: 10 } } },
            BSC: { id: 'BSC', fee: 0.3 },
            TRC20: { id: 'TRX', fee: 3 },
          },
        },
      },
      {
        BTC: { withdraw: { fee: 0.1 }, networks: {} },
        USDT: { networks: { ERC20: { withdraw: { fee: 10 } }, BSC: { withdraw: { fee: 0.3 } } } },
      },
    ],
  },
});

/**
 * Kept as text and not as an object, because the same characters are compared as the body and
 * signed in the headers.
 */
const stopOrder = `{"type":"stop_limit","pair":"btc_twd","action":"buy","amount":"1","timestamp":${now},"price":"100","stopPrice":"95.01","timeInForce":"POST_ONLY","condition":">="}`;
const start = Date.UTC(2025, 0, 1);
/**
 * Minutes may be fractions, which puts a candle off the grid: at(4.5) is 270 seconds after the
 * start.
 */
const at = (minutes: number) => start + minutes * 60_000;
/**
 * Open, high and low differ from most closes and the volume is 7, so a served candle can't be
 * mistaken for a filled one, which has four equal prices and no volume.
 */
const candleAt = (minutes: number, close: number) => ({
  timestamp: at(minutes),
  open: 1,
  high: 9,
  low: 1,
  close,
  volume: 7,
});

// Where a dialogue is empty, the call has to fail before it sends anything.
testAdapter(bitopro, credentials, markets, {
  'a stop order signs its body, which repeats the pair': {
    // The trigger price 95.011 is cut to 95.01, and postOnly wins over the GTC that is passed
    // beside it. A fee of 0 in the answer is reported as no fee at all.
    call: (exchange) =>
      exchange.createOrder('BTC/TWD', 'stop_limit', 'buy', 1, 100, {
        triggerPrice: 95.011,
        condition: '>=',
        postOnly: true,
        timeInForce: 'GTC',
      }),
    dialogue: {
      'POST /v3/orders/btc_twd': { orderId: 'o1', action: 'BUY', timeInForce: 'POST_ONLY', fee: '0' },
    },
    body: stopOrder,
    headers: signed(stopOrder),
    returns: { id: 'o1', side: 'buy', postOnly: true, fee: undefined },
  },
  'it needs its condition': {
    // stopPrice is accepted as another name for triggerPrice, so what is missing here is the
    // condition alone.
    call: (exchange) => exchange.createOrder('BTC/TWD', 'stop_limit', 'buy', 1, 100, { stopPrice: 95 }),
    dialogue: {},
    throws: new InvalidOrder('bitopro createOrder() requires a condition parameter for STOP_LIMIT orders'),
  },
  'no other type waits': {
    // Dropping the trigger price and sending a plain limit order would put it on the book at once,
    // so the call is refused.
    call: (exchange) =>
      exchange.createOrder('BTC/TWD', 'limit', 'buy', 1, 100, { triggerPrice: 95, condition: '>=' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a market buy names the sum to spend, which its answer repeats': {
    // The amount sent is 100 * 0.5 = 50 in TWD. The answer repeats that 50, which must not be
    // passed on as an amount of BTC.
    call: (exchange) => exchange.createOrder('BTC/TWD', 'market', 'buy', 100, 0.5),
    dialogue: { 'POST /v3/orders/btc_twd': { orderId: 'o1', action: 'BUY', amount: '50' } },
    body: { type: 'market', pair: 'btc_twd', action: 'buy', amount: '50', timestamp: now },
    returns: { id: 'o1', amount: undefined },
  },
  'without a price that sum is unknown': {
    call: (exchange) => exchange.createOrder('BTC/TWD', 'market', 'buy', 100),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'and read back, only what it spent is sure': {
    // The amounts of a market buy are sums in TWD, so the filled quantity is 1800 / 900 = 2 BTC
    // and the cost is 1800. The time of the order is that of its creation, 5, and not the later 9.
    call: (exchange) => exchange.fetchOrder('1', 'BTC/TWD'),
    dialogue: {
      'GET /v3/orders/btc_twd/1': {
        id: '1',
        type: 'MARKET',
        action: 'BUY',
        avgExecutionPrice: '900',
        total: '1800',
        originalAmount: '1800',
        executedAmount: '1800',
        remainingAmount: '0',
        clientId: 7,
        createdTimestamp: 5,
        timestamp: 9,
      },
    },
    returns: { filled: 2, cost: 1800, average: 900, clientOrderId: '7', timestamp: 5 },
  },
  'a client id is a whole number': {
    // The id is given as text but has to go out as a number, while amount and price stay text.
    call: (exchange) => exchange.createOrder('BTC/TWD', 'limit', 'sell', 1, 100, { clientOrderId: '12' }),
    dialogue: { 'POST /v3/orders/btc_twd': { orderId: 'o1' } },
    body: {
      type: 'limit',
      pair: 'btc_twd',
      action: 'sell',
      amount: '1',
      timestamp: now,
      price: '100',
      clientId: 12,
    },
  },
  'and no more than 31 bits long': {
    // 2147483648 is 2 to the power of 31, one more than the largest number that 31 bits hold.
    call: (exchange) =>
      exchange.createOrder('BTC/TWD', 'limit', 'sell', 1, 100, { clientOrderId: '2147483648' }),
    dialogue: {},
    throws: new BadRequest(),
  },
  'an order cannot be immediate': {
    call: (exchange) => exchange.createOrder('BTC/TWD', 'limit', 'sell', 1, 100, { timeInForce: 'IOC' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'several cancels stand under the market in upper case': {
    // The body is keyed by uppercaseId and not by the id used in paths, and the answer is led back
    // from that key to the symbol.
    call: (exchange) => exchange.cancelOrders(['1', '2'], 'BTC/TWD'),
    dialogue: { 'PUT /v3/orders': { data: { BTC_TWD: ['1', '2'] } } },
    body: { BTC_TWD: ['1', '2'] },
    returns: [{ id: '1', symbol: 'BTC/TWD' }, { id: '2' }],
  },
  'whole periods without trades are filled, and a candle off the grid costs none of the later ones': {
    // Seven minutes from the start end at 1735690020. Minute 0 has no earlier candle and takes the
    // close of the first one, 2; minutes 2 and 3 repeat the close before them. From 3 to 4.5 no
    // whole period is free, so nothing is added there. The grid then goes on from 5.5, which gives
    // 6.5 at the close of 4, and the limit of 7 leaves out the candle of minute 9.
    call: (exchange) => exchange.fetchOHLCV('BTC/TWD', '1m', start, 7),
    dialogue: {
      'GET /v3/trading-history/btc_twd?resolution=1m&from=1735689600&to=1735690020': {
        data: [candleAt(1, 2), candleAt(4.5, 3), candleAt(5.5, 4), candleAt(9, 5)],
      },
    },
    returns: [
      [at(0), 2, 2, 2, 2, 0],
      [at(1), 1, 9, 1, 2, 7],
      [at(2), 2, 2, 2, 2, 0],
      [at(3), 2, 2, 2, 2, 0],
      [at(4.5), 1, 9, 1, 3, 7],
      [at(5.5), 1, 9, 1, 4, 7],
      [at(6.5), 4, 4, 4, 4, 0],
    ],
  },
  'no candle is made up where the pages of a history meet': {
    // Minute 2 is missing at the end of the first page. It has to be filled from the close before
    // it, 3. If each page were filled by itself, the second would invent a candle at its start
    // from the close of minute 3, which is 4.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/TWD', '1m', start, undefined, {
        paginate: true,
        maxEntriesPerRequest: 3,
        until: at(5),
      }),
    dialogue: {
      'GET /v3/trading-history/btc_twd?resolution=1m&from=1735689600&to=1735689779': {
        data: [candleAt(0, 2), candleAt(1, 3)],
      },
      'GET /v3/trading-history/btc_twd?resolution=1m&from=1735689779&to=1735689900': {
        data: [candleAt(3, 4), candleAt(4, 5), candleAt(5, 6)],
      },
    },
    returns: [
      [at(0), 1, 9, 1, 2, 7],
      [at(1), 1, 9, 1, 3, 7],
      [at(2), 3, 3, 3, 3, 0],
      [at(3), 1, 9, 1, 4, 7],
      [at(4), 1, 9, 1, 5, 7],
      [at(5), 1, 9, 1, 6, 7],
    ],
  },
  'a depth that the exchange lacks is cut out of the next one': {
    // A depth of 2 is asked for as 5, and the three bids that come back are cut to 2.
    call: async (exchange) => (await exchange.fetchOrderBook('BTC/TWD', 2)).bids.length,
    dialogue: {
      'GET /v3/order-book/btc_twd?limit=5': {
        bids: ['3', '2', '1'].map((price) => ({ price, amount: '1' })),
        asks: [],
      },
    },
    returns: 2,
  },
  'the first orders of a range are picked out of a whole page': {
    // Answers run from new to old, so a limit of 1 sent as it is would bring order 7. A page of
    // 1000 is fetched instead, and the earliest order in it, 6, is returned.
    call: (exchange) => exchange.fetchClosedOrders('BTC/TWD', 5, 1, { until: 8 }),
    dialogue: {
      'GET /v3/orders/all/btc_twd?startTimestamp=5&limit=1000&endTimestamp=8&statusKind=DONE': {
        data: [7, 6].map((createdTimestamp) => ({ id: String(createdTimestamp), createdTimestamp })),
      },
    },
    returns: [{ id: '6' }],
  },
  'a caller who names the order to go on from gets a page of his own length': {
    // With orderId given, the limit of 2 goes out unchanged; the result is still sorted from old
    // to new.
    call: (exchange) => exchange.fetchClosedOrders('BTC/TWD', 5, 2, { orderId: '8' }),
    dialogue: {
      'GET /v3/orders/all/btc_twd?startTimestamp=5&limit=2&statusKind=DONE&orderId=8': {
        data: [8, 7].map((createdTimestamp) => ({ id: String(createdTimestamp), createdTimestamp })),
      },
    },
    returns: [{ id: '7' }, { id: '8' }],
  },
  'but the first trades of an order are picked out of a whole page': {
    // Here orderId selects the order whose trades are wanted and is no place to go on from, so the
    // whole page is needed again.
    call: (exchange) => exchange.fetchMyTrades('BTC/TWD', 5, 1, { orderId: '8' }),
    dialogue: {
      'GET /v3/orders/trades/btc_twd?startTimestamp=5&limit=1000&orderId=8': {
        data: [7, 6].map((timestamp) => ({ tradeId: String(timestamp), timestamp })),
      },
    },
    returns: [{ id: '6' }],
  },
  'public trades count seconds, own ones milliseconds': {
    // The same 5 becomes 5000 for a public trade and stays 5 for an own one. The cost of the
    // public trade is derived as 2 * 3 = 6.
    call: async (exchange) => [
      ...(await exchange.fetchTrades('BTC/TWD')),
      ...(await exchange.fetchMyTrades('BTC/TWD')),
    ],
    dialogue: {
      'GET /v3/trades/btc_twd': { data: [{ timestamp: 5, isBuyer: false, price: '2', amount: '3' }] },
      'GET /v3/orders/trades/btc_twd': {
        data: [
          {
            tradeId: 't1',
            timestamp: 5,
            action: 'BUY',
            isTaker: false,
            baseAmount: '3',
            fee: '0.1',
            feeSymbol: 'btc',
          },
        ],
      },
    },
    returns: [
      { timestamp: 5000, side: 'sell', cost: 6 },
      { timestamp: 5, side: 'buy', takerOrMaker: 'maker', amount: 3, fee: { cost: 0.1, currency: 'BTC' } },
    ],
  },
  'a withdrawal names protocol and message': {
    // The amount 1e-7 must be written out in decimals, since its usual text form has an exponent.
    // In the answer, MAIN stands for the coin's own network and is reported as BTC; the amount is
    // the 7 without the fee, not the total of 8.
    call: (exchange) => exchange.withdraw('BTC', 1e-7, 'Tabc', '7', { network: 'trc20' }),
    dialogue: {
      'POST /v3/wallet/withdraw/BTC': {
        data: { serial: 'w1', protocol: 'MAIN', status: 'PROCESSING', amount: '7', fee: '1', total: '8' },
      },
    },
    body: { currency: 'BTC', amount: '0.0000001', address: 'Tabc', protocol: 'TRX', message: '7' },
    returns: { id: 'w1', network: 'BTC', status: 'pending', amount: 7, fee: { cost: 1 } },
  },
  'a network without a protocol is refused': {
    // The code is put in upper case before the lookup, as the message shows.
    call: (exchange) => exchange.withdraw('BTC', 1, 'Tabc', undefined, { networkCode: 'sol' }),
    dialogue: {},
    throws: new NotSupported('bitopro invalid network SOL'),
  },
  'the more exact text of an error counts first': {
    // The text in the body decides the kind of error, not the status 400, so even a balance
    // request can end in InvalidOrder.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v3/accounts/balance': reply({ status: 400, body: { error: 'Invalid amount 0' } }) },
    throws: new InvalidOrder('bitopro {"error":"Invalid amount 0"}'),
  },
  'an answer without a known text fails by its status alone': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v3/accounts/balance': reply({ status: 500, body: {} }) },
    throws: new ExchangeNotAvailable('bitopro {}'),
  },
});
