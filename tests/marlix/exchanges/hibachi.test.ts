/*
 * Runs the hibachi adapter through scripted dialogues, with most weight on what gets signed. A
 * signature covers binary fields of fixed width instead of the JSON body, so the expected ones are
 * rebuilt here from hex pieces in the order the adapter must use. The exchange counts time in
 * seconds and the adapter in milliseconds, which is why the sample histories are built from a
 * shared second. The first group loads its markets from an answer; the second starts from a ready
 * one.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  InvalidAddress,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { hibachi } from '../../../marlix/exchanges/hibachi/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The key has the shape of base64, 43 characters and a padding sign, and signs by HMAC. A key that
 * begins with 0x takes another way of signing.
 */
const credentials = { apiKey: 'key', accountId: '128', privateKey: `${'k'.repeat(43)}=` };
/**
 * Joins the hex fields into bytes before signing. The key is used as text, not decoded. Fields
 * need their full width, because Buffer.from silently stops at a broken hex pair.
 */
const signed = (...fields: string[]) =>
  createHmac('sha256', credentials.privateKey)
    .update(Buffer.from(fields.join(''), 'hex'))
    .digest('hex');
/**
 * Big-endian and padded to the width in bytes: hex(2, 4) gives 00000002.
 */
const hex = (value: number, bytes = 8) => value.toString(16).padStart(bytes * 2, '0');

const second = Math.floor(now / 1000);
const symbol = 'BTC/USDT:USDT';
const info = { underlyingDecimals: 10, settlementDecimals: 6 };
const markets = [{ symbol, id: 'BTC/USDT-P', numericId: 2, info }];
/** It began so many minutes ago. */
const candle = (age: number) => ({ timestamp: second - age * 60 });
const address = 'ab12'.repeat(10);
const payment = (transactionType: string, age: number) => ({ transactionType, timestamp: second - age });
/**
 * The deposits are 0 to 99 seconds old. The withdrawal, at 200 seconds, is the only older payment,
 * and it must not count as proof that the deposits reach back that far.
 */
const transactions = [
  payment('withdrawal', 200),
  ...Array.from({ length: 100 }, (_, age) => payment('deposit', age)),
];
/**
 * The dialogue is empty, so the call has to fail before a request is sent.
 */
const refused = (throws: Error, call: (exchange: hibachi) => unknown) => ({ call, dialogue: {}, throws });

/**
 * Each kind has 100 payments, aged 0 to 99 seconds.
 */
const ofThreeKinds = {
  transactions: ['deposit', 'withdrawal', 'transfer-in'].flatMap((transactionType) =>
    Array.from({ length: 100 }, (_, age) => ({ transactionType, timestamp: second - age })),
  ),
};

testAdapter(hibachi, credentials, undefined, {
  'markets bring their number, tick and fees, and leave the currency its network': {
    // The amount precision comes from underlyingDecimals: 10 decimals give 1e-10. The networks of
    // USDT are read after the load, to see that the markets did not overwrite them.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currency('USDT').networks],
    dialogue: {
      'GET https://data-api.hibachi.xyz/market/exchange-info': {
        feeConfig: { tradeMakerFeeRate: '0.0002', tradeTakerFeeRate: '0.0006' },
        futureContracts: [
          {
            id: 2,
            symbol: 'BTC/USDT-P',
            underlyingSymbol: 'BTC',
            settlementSymbol: 'USDT',
            live: true,
            orderbookGranularities: ['0.1', '1'],
            tickSize: '0.1',
            ...info,
          },
        ],
      },
    },
    returns: [
      {
        [symbol]: {
          numericId: 2,
          active: true,
          maker: 0.0002,
          taker: 0.0006,
          precision: { amount: 1e-10, price: 0.1 },
        },
      },
      { ARBITRUM: { id: 'ARBITRUM' } },
    ],
  },
});

testAdapter(hibachi, credentials, markets, {
  'the balance': {
    // maximalWithdraw is the free part, so used is 10 - 7 = 3.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET https://api.hibachi.xyz/trade/account/info?accountId=128': { balance: '10', maximalWithdraw: '7' },
    },
    headers: { authorization: 'key', 'hibachi-client': 'HibachiMARLIX/unversioned' },
    returns: { USDT: { free: 7, used: 3, total: 10 } },
  },
  'a limit order signs its price in fixed point, cut': {
    // The signed fields are nonce, contract number, quantity, side, price and highest fee. With 10
    // decimals, 0.5 becomes 5000000000, or 12a05f200 in hex. The price is scaled by 10^(6 - 10)
    // and then by 2^32: 100 gives 42949672.96, cut to 42949672, or 028f5c28. The fee 0.00045 times
    // 10^8 is 45000, or afc8.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 0.5, 100, { postOnly: true, clientOrderId: 'c1' }),
    dialogue: { 'POST /trade/order': { orderId: '578721673790138368' } },
    body: {
      accountId: 128,
      symbol: 'BTC/USDT-P',
      nonce: now,
      side: 'BID',
      orderType: 'LIMIT',
      quantity: '0.5',
      price: '100',
      signature: signed(
        hex(now),
        '00000002',
        '000000012a05f200',
        '00000001',
        '00000000028f5c28',
        '000000000000afc8',
      ),
      maxFeesPercent: '0.00045',
      orderFlags: 'POST_ONLY',
      clientId: 'c1',
    },
    returns: { id: '578721673790138368', status: 'pending' },
  },
  'each order of a batch has its own nonce, a market order signs no price, and a refused one stays': {
    // The nonce goes up by one per order, so no two orders share one. The market order leaves the
    // price field out of its signature and sends an empty price. The failed order becomes rejected
    // in its own place and does not raise, since the first one was placed.
    call: (exchange) =>
      exchange.createOrders([
        { symbol, type: 'limit', side: 'buy', amount: 1, price: 100 },
        { symbol, type: 'market', side: 'sell', amount: 0.5, params: { reduceOnly: true } },
      ]),
    dialogue: { 'POST /trade/orders': { orders: [{ orderId: '1' }, { status: 'failed', errorCode: 4 }] } },
    body: {
      accountId: 128,
      orders: [
        expect.objectContaining({ nonce: now, action: 'place' }),
        expect.objectContaining({
          nonce: now + 1,
          price: '',
          orderFlags: 'REDUCE_ONLY',
          signature: signed(hex(now + 1), hex(2, 4), hex(5e9), hex(0, 4), hex(45000)),
        }),
      ],
    },
    returns: [{ id: '1', status: 'pending' }, { status: 'rejected' }],
  },
  // The expected signature was made with ethers 6.
  "a wallet's key signs on its curve": {
    settings: { privateKey: `0x${'0123456789abcdef'.repeat(4)}` },
    // The 0x key does not sign by HMAC, so signed cannot build this value and it is written out.
    // An empty answer is enough for a cancel here; the id comes from the call.
    call: (exchange) => exchange.cancelOrder('12345'),
    dialogue: { 'DELETE /trade/order': {} },
    body: {
      accountId: 128,
      orderId: '12345',
      signature:
        '9a9faf9266acc14a775447b1709d021351ca68879c9c72293c18765e2db5fa861ca9294fb972f96117ea0856d79d0571d6bf91c84a7fd4a0fe7422795884997200',
    },
    returns: { id: '12345', status: 'canceled' },
  },
  'a long order id is signed with all its digits; an unknown order raises': {
    // The id is 2^64 - 3, far above the integers a number holds exactly. Passing through a number
    // would change its last digits, and with them both body and signature.
    call: (exchange) => exchange.cancelOrder('18446744073709551613'),
    dialogue: { 'DELETE /trade/order': { status: 'failed', errorCode: 3 } },
    body: { accountId: 128, orderId: '18446744073709551613', signature: signed('fffffffffffffffd') },
    throws: new OrderNotFound('hibachi {"status":"failed","errorCode":3}'),
  },
  'a batch may answer with a bare list': {
    call: (exchange) => exchange.createOrders([{ symbol, type: 'market', side: 'sell', amount: 0.5 }]),
    dialogue: { 'POST /trade/orders': [{ orderId: '1' }] },
    returns: [{ id: '1' }],
  },
  'own trades and funding rates are asked for from a time on, or the newest of them': {
    call: async (exchange) => {
      // Milliseconds are cut to whole seconds, 5500 to 5, and the request asks for 100 trades
      // although 7 are wanted.
      await exchange.fetchMyTrades(symbol, 5500, 7);
      // The wish for 700 is held to 100 per request, and without a start no startTime is sent.
      await exchange.fetchMyTrades(symbol, undefined, 700);
      // With pagination the start moves back by one second, and the end is the current second.
      await exchange.fetchMyTrades(symbol, now, 7, { paginate: true });
      await exchange.fetchFundingRateHistory(symbol, 5500, 7, { until: 9000 });
      // Only without a start does the limit of 7 go out as it is; with one, 100 rates are asked
      // for.
      await exchange.fetchFundingRateHistory(symbol, undefined, 7);
    },
    dialogue: {
      'GET /trade/account/trades?accountId=128&contractId=2&startTime=5&limit=100': { trades: [] },
      'GET /trade/account/trades?accountId=128&contractId=2&limit=100': { trades: [] },
      [`GET /trade/account/trades?accountId=128&contractId=2&startTime=${second - 1}&limit=100&endTime=${second}`]:
        { trades: [] },
      'GET /market/data/funding-rates?symbol=BTC%2FUSDT-P&startTime=5&limit=100&endTime=9': { data: [] },
      'GET /market/data/funding-rates?symbol=BTC%2FUSDT-P&limit=7': { data: [] },
    },
  },
  'a whole history of candles goes on behind an answer that was cut': {
    // The first answer reaches back only 5 minutes of the 10 asked for, so the adapter must ask
    // again for what is older. The candle of age 5 is in both answers and may appear only once in
    // the result.
    call: async (exchange) => {
      const candles = await exchange.fetchOHLCV(symbol, '1m', now - 600_000, undefined, { paginate: true });
      return candles.map(([time]) => time);
    },
    dialogue: {
      'GET /market/data/klines?*': inTurn(
        { klines: [5, 4, 3, 2, 1].map(candle) },
        { klines: [7, 6, 5].map(candle) },
      ),
    },
    returns: [7, 6, 5, 4, 3, 2, 1].map((age) => (second - age * 60) * 1000),
  },
  'the signature covers no trigger price': refused(new NotSupported(), (exchange) =>
    exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { stopPrice: 95 }),
  ),
  'the entry of a position follows from what it cost': {
    // A given openPrice wins, so the first entry is 90 and not 200 / 2. The second has none, and
    // its entry is entryNotional / quantity = 200 / 2 = 100.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /trade/account/info?accountId=128': {
        positions: [
          { symbol: 'BTC/USDT-P', direction: 'Long', quantity: '2', openPrice: '90', entryNotional: '200' },
          { symbol: 'BTC/USDT-P', direction: 'Short', quantity: '2', entryNotional: '200' },
        ],
      },
    },
    returns: [{ entryPrice: 90 }, { entryPrice: 100 }],
  },
  'two flags for one order': refused(new NotSupported(), (exchange) =>
    exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { timeInForce: 'IOC', reduceOnly: true }),
  ),
  "the exchange's own flag does not replace reduce-only": refused(new NotSupported(), (exchange) =>
    exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { orderFlags: 'IOC', reduceOnly: true }),
  ),
  'no parameter is sent in place of what was signed': refused(new BadRequest(), (exchange) =>
    exchange.createOrder(symbol, 'limit', 'buy', 1, 100, { maxFeesPercent: '0.001' }),
  ),
  'an unusual HTTP failure is no cancel': {
    // The body has neither a failed status nor an error code, so the HTTP status 412 alone must
    // raise the error.
    call: (exchange) => exchange.cancelOrder('1'),
    dialogue: { 'DELETE /trade/order': reply({ status: 412, body: { message: 'No.' } }) },
    throws: new ExchangeError(
      'hibachi DELETE https://api.hibachi.xyz/trade/order 412 Precondition Failed {"message":"No."}',
    ),
  },
  'an edit without a side': refused(new ArgumentsRequired(), (exchange) =>
    exchange.editOrder('1', symbol, 'limit', '', 1, 100),
  ),
  'a withdrawal sends the amount that it signed': {
    // USDT has 6 decimals, so 12.5000009 is cut to 12.5 and signed as 12500000, or bebc20 in hex.
    // The body and the result must show this cut amount. The fee is fetched first because it is
    // signed as well: 1 becomes 1000000, or f4240. The address loses its 0x in both places.
    call: (exchange) =>
      exchange.withdraw('USDT', 12.5000009, `0x${address}`, undefined, { network: 'ARBITRUM' }),
    dialogue: {
      'GET /market/exchange-info': { feeConfig: { withdrawalFees: '1' } },
      'POST /capital/withdraw': {},
    },
    body: {
      accountId: 128,
      coin: 'USDT',
      network: 'arbitrum',
      withdrawAddress: address,
      selfWithdrawal: false,
      quantity: '12.5',
      maxFees: '1',
      signature: signed('00000001', '0000000000bebc20', '00000000000f4240', address),
    },
    returns: { amount: 12.5, addressTo: address, status: 'pending', fee: { cost: 1 } },
  },
  'a longer address is never cut': refused(new InvalidAddress(), (exchange) =>
    exchange.withdraw('USDT', 1, `0x${address}cd`),
  ),
  'another currency is not sent as USDT': refused(new NotSupported(), (exchange) =>
    exchange.withdraw('BTC', 1, address),
  ),
  'the deposit address is not given for another network': {
    // The answer holds an EVM address, which must not be handed out as one for TRC20.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20', publicKey: '0x1' }),
    dialogue: {
      'GET /capital/deposit-info?publicKey=0x1&accountId=128': { depositAddressEvm: `0x${address}` },
    },
    throws: new InvalidAddress(),
  },
  'the newest deposit until a time is found behind later ones': {
    // The end of 2000 ms is second 2. Later deposits must be dropped before the limit of 1
    // applies; the other way round, deposit 3 would be picked and then removed, leaving nothing.
    call: (exchange) => exchange.fetchDeposits('USDT', undefined, 1, { until: 2000 }),
    dialogue: {
      'GET /capital/history?accountId=128': {
        transactions: [3, 2, 1].map((timestamp) => ({
          id: timestamp,
          transactionType: 'deposit',
          timestamp,
        })),
      },
    },
    returns: [{ id: '2' }],
  },
  'a hundred deposits are whole only if one of them is as old as the start': {
    // From 50 seconds back, the ages 0 to 50 match, which makes 51. From 150 seconds back, the
    // oldest of the hundred deposits is only 99 seconds old, so more may be missing and the call
    // fails instead of returning a partial history. Count returns a length or an error name.
    call: async (exchange) => {
      const count = (age: number) =>
        exchange.fetchDeposits('USDT', (second - age) * 1000, undefined, { paginate: true }).then(
          ({ length }) => length,
          ({ name }) => name,
        );
      return [await count(50), await count(150)];
    },
    dialogue: { 'GET /capital/history?accountId=128': inTurn({ transactions }, { transactions }) },
    returns: [51, 'BadRequest'],
  },
  'nor is a ledger of three hundred payments whole otherwise': {
    // The same test applies with three kinds: 3 * 51 = 153 entries from 50 seconds back, and a
    // refusal from 150. The trading history is empty and adds nothing.
    call: async (exchange) => {
      const count = (age: number) =>
        exchange.fetchLedger(undefined, (second - age) * 1000, undefined, { paginate: true }).then(
          ({ length }) => length,
          ({ name }) => name,
        );
      return [await count(50), await count(150)];
    },
    dialogue: {
      'GET /capital/history?accountId=128': inTurn(ofThreeKinds, ofThreeKinds),
      'GET /trade/account/trading_history?accountId=128': inTurn({}, {}),
    },
    returns: [153, 'BadRequest'],
  },
  'the ledger joins payments and the results of trades': {
    // Two answers are merged and sorted by time, so the trade at second 1 precedes the transfer at
    // second 2. A negative realizedPnl of -5 becomes the direction out with amount 5, and the fee
    // stays apart from it.
    call: (exchange) => exchange.fetchLedger(),
    dialogue: {
      'GET /capital/history?accountId=128': {
        transactions: [
          {
            transactionType: 'transfer-in',
            quantity: '9',
            srcAccountId: 5,
            status: 'completed',
            timestamp: 2,
          },
        ],
      },
      'GET /trade/account/trading_history?accountId=128': {
        tradingHistory: [{ realizedPnl: '-5', fee: '0.1', timestamp: 1 }],
      },
    },
    returns: [
      { type: 'trade', direction: 'out', amount: 5, fee: { cost: 0.1 }, timestamp: 1000 },
      { type: 'transfer', direction: 'in', amount: 9, referenceAccount: '5', status: 'ok' },
    ],
  },
});
