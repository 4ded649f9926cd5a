/*
 * Checks which requests the adapter builds and signs, and what it makes of the answers. Each case
 * pairs a `call` with a `dialogue` of prepared answers and states the headers, body, result or
 * error to expect. The first `testAdapter` table passes no markets, so they are loaded from
 * `symbols`; the second is handed `markets`, and there only transfers ask for that configuration.
 * Expected header signatures and nonces are computed here with `node:crypto`, apart from the
 * adapter's own code.
 */
import { createHash, createHmac } from 'node:crypto';
import { expect } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  BadResponse,
  InvalidOrder,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { apex } from '../../../marlix/exchanges/apex/index.ts';
import { now, testAdapter } from '../harness.ts';
import { zkLinkOptions } from '../standInModules/index.ts';

/**
 * The stop loss case expects this seed to be signed without its prefix, as `abcdef`.
 */
const options = { ...zkLinkOptions, seeds: '0xabcdef' };
const credentials = { apiKey: 'key', secret: 'secret', password: 'phrase', options };
const symbol = 'BTC/USDT:USDT';
/**
 * Both ids are needed: orders, fills and leverage name the market `BTC-USDT`, while candles and
 * tickers ask for `BTCUSDT`. The steps decide the rounding below: an amount of 0.0109 becomes
 * 0.01.
 */
const markets = [
  {
    id: 'BTC-USDT',
    id2: 'BTCUSDT',
    symbol,
    quote: 'USDT',
    quoteId: '50001',
    precision: { amount: 0.001, price: 0.1 },
  },
];

/**
 * Expiry times and signed timestamps count in seconds, while the header timestamp stays in
 * milliseconds.
 */
const seconds = Math.floor(now / 1000);
/**
 * The HMAC key is the base64 text of the secret, not the secret itself. The signed text is
 * timestamp, method, path and then query or form, joined without separators, so a changed field
 * order gives another signature.
 */
const signed = (text: string) => ({
  'apex-signature': createHmac('sha256', btoa('secret')).update(`${now}${text}`).digest('base64'),
  'apex-timestamp': String(now),
  'apex-api-key': 'key',
  'apex-passphrase': 'phrase',
});
/**
 * The hash has 256 bits, far more than a number holds exactly, so the remainder is taken as a
 * BigInt. It lies between 0 and 4294967294, which converts without loss.
 */
const nonceOf = (clientId: string) =>
  Number(BigInt(`0x${createHash('sha256').update(clientId).digest('hex')}`) % 4294967295n);

/** The fields of the last request. The stand-in module's signature is what it was given to sign. */
function lastSent(exchange: apex) {
  // Works only after a request with a form body has gone out. The signature is split off so that
  // the other fields can be compared as plain text; if it is missing, `JSON.parse` throws and the
  // case fails.
  const { signature, ...fields } = Object.fromEntries(new URLSearchParams(exchange.last_request_body));
  return { fields, signature: JSON.parse(signature!) };
}

/**
 * USDT stands in both halves with different values, id 141 and 18 decimals for spot, id 140 and 6
 * decimals for contracts, so a transfer signed with the wrong half shows up. `NEW` exists for spot
 * only, and its one chain takes no deposits.
 */
const configs = {
  spotConfig: {
    assets: [{ token: 'USDT', tokenId: '141', decimals: 18 }, { token: 'NEW' }],
    multiChain: {
      chains: [
        { chainId: 1, tokens: [{ token: 'USDT', withdrawEnable: true, minFee: '2', decimals: 6 }] },
        { chainId: 2, stopDeposit: true, tokens: [{ token: 'NEW', withdrawEnable: true }] },
      ],
    },
    global: {
      contractAssetPoolEthAddress: '0xpool',
      contractAssetPoolZkAccountId: '20',
      contractAssetPoolSubAccount: '1',
      contractAssetPoolAccountId: '21',
    },
  },
  contractConfig: {
    assets: [{ token: 'USDT', tokenId: '140', decimals: 6 }],
    perpetualContract: [
      {
        symbol: 'BTC-USDT',
        crossSymbolName: 'BTCUSDT',
        baseTokenId: 'BTC',
        settleAssetId: 'USDT',
        l2PairId: '50001',
        minOrderSize: '0.001',
      },
    ],
  },
};
const symbols = { 'GET /api/v3/symbols': { data: configs } };
/**
 * The id is chosen to be too large to sign as it is: 4294967297 modulo 4294967295 is 2, the
 * account id that the signatures below expect. The spot account has an id and a nonce of its own.
 */
const account = {
  'GET /api/v3/account': {
    data: {
      id: '4294967297',
      ethereumAddress: '0xown',
      spotAccount: { zkAccountId: '5', subAccounts: [{ nonce: 3 }] },
    },
  },
};

testAdapter(apex, credentials, undefined, {
  'loads currencies with their chains and markets with both ids, then signs for the balance': {
    // The balance must come first, because it loads the markets and currencies that the next two
    // entries read. Used money is the difference, 10 - 7 = 3, and 6 decimals become a precision of
    // 0.000001.
    call: async (exchange) => [
      await exchange.fetchBalance(),
      exchange.safeMarket('BTCUSDT'),
      exchange.currencies,
    ],
    dialogue: {
      ...symbols,
      'GET /api/v3/account-balance': { data: { availableBalance: '7', totalEquityValue: '10' } },
    },
    headers: signed('GET/api/v3/account-balance'),
    returns: [
      { USDT: { free: 7, used: 3, total: 10 } },
      { symbol, id: 'BTC-USDT', quote: 'USDT', quoteId: '50001', contractSize: 1, linear: true },
      {
        USDT: { deposit: true, fee: 2, networks: { 1: { precision: 0.000001 } } },
        NEW: { deposit: false, withdraw: true },
      },
    ],
  },
});

testAdapter(apex, credentials, markets, {
  'a query keeps its order, and a value cannot add a field': {
    // Given a start time, the adapter asks for 100 orders and not for the 5 wanted. The `&` inside
    // the status travels as `%26`, and the signature covers this encoded text. The filled amount
    // is 2 - 0 = 2.
    call: (exchange) => exchange.fetchOrders(symbol, 1, 5, { until: 9, status: 'a&b' }),
    dialogue: {
      'GET /api/v3/history-orders?symbol=BTC-USDT&beginTimeInclusive=1&limit=100&endTimeExclusive=9&status=a%26b':
        {
          data: { orders: [{ id: 'o1', createdAt: 2, status: 'FILLED', size: '2', remainingSize: '0' }] },
        },
    },
    headers: signed(
      'GET/api/v3/history-orders?symbol=BTC-USDT&beginTimeInclusive=1&limit=100&endTimeExclusive=9&status=a%26b',
    ),
    returns: [{ id: 'o1', symbol, status: 'closed', filled: 2 }],
  },
  'the candle after the last one is not kept out by the last one, nor does the start pass the end': {
    // Times are sent in whole seconds, the start rounded up: 60.001 becomes 61. With an end of
    // 60.5, cut to 60, that start would lie behind the end, so 60 is sent for both. The candle at
    // 60000 then arrives but opens before the requested 60001, and is dropped.
    call: async (exchange) => [
      await exchange.fetchOHLCV(symbol, '1m', 60_001, 1),
      await exchange.fetchOHLCV(symbol, '1m', 60_001, 1, { until: 60_500 }),
    ],
    dialogue: {
      'GET /api/v3/klines?interval=1&symbol=BTCUSDT&limit=1&start=61': {
        data: { BTCUSDT: [{ start: 120_000, open: '7' }] },
      },
      'GET /api/v3/klines?interval=1&symbol=BTCUSDT&limit=1&end=60&start=60': {
        data: { BTCUSDT: [{ start: 60_000, open: '7' }] },
      },
    },
    returns: [[expect.arrayContaining([120_000, 7])], []],
  },
  'own trades since a time are the oldest of the largest page': {
    // The limit of 1 is not sent, since the answer lists the newest first. The adapter asks for
    // 500, orders them by time and then cuts, which leaves `f1` from time 2 and not `f2` from time
    // 3.
    call: (exchange) => exchange.fetchMyTrades(symbol, 1, 1),
    dialogue: {
      'GET /api/v3/fills?symbol=BTC-USDT&beginTimeInclusive=1&limit=500': {
        data: {
          orders: [
            { id: 'f2', createdAt: 3 },
            { id: 'f1', createdAt: 2 },
          ],
        },
      },
    },
    returns: [{ id: 'f1' }],
  },
  'an expired order keeps what was filled, and the change of a day is told as a fraction': {
    // The average comes from the fills, 49 / 0.5 = 98, and not from the limit price of 100. What
    // remains is 2 - 0.5 = 1.5, and the ticker's 0.05 becomes 5 percent.
    call: async (exchange) => [await exchange.fetchOrder('o1'), await exchange.fetchTicker(symbol)],
    dialogue: {
      'GET /api/v3/order?id=o1': {
        data: {
          id: 'o1',
          status: 'EXPIRED',
          price: '100',
          size: '2',
          cumSuccessFillSize: '0.5',
          cumSuccessFillValue: '49',
          cumSuccessFillFee: '0.1',
        },
      },
      'GET /api/v3/ticker?symbol=BTCUSDT': { data: [{ price24hPcnt: '0.05' }] },
    },
    returns: [
      { status: 'expired', filled: 0.5, remaining: 1.5, cost: 49, average: 98, fee: { cost: 0.1 } },
      { percentage: 5 },
    ],
  },
  'a form is sorted and signed': {
    // The endpoint takes a margin rate, so a leverage of 3 is sent as 1 / 3 with four decimals. In
    // the signed text the form follows the path directly.
    call: (exchange) => exchange.setLeverage(3, symbol),
    dialogue: { 'POST /api/v3/set-initial-margin-rate': { data: {} } },
    body: 'initialMarginRate=0.3333&symbol=BTC-USDT',
    headers: signed('POST/api/v3/set-initial-margin-rateinitialMarginRate=0.3333&symbol=BTC-USDT'),
  },
  'a stop loss signs what it sends, under its client id': {
    // Signed amounts are scaled by 10^18: the size 0.01 becomes 10^16 and the price 30000 becomes
    // 3 * 10^22. They must be derived from the rounded values that are sent, not from the caller's
    // 0.0109. The order expires after 2592000 seconds, which is 30 days.
    call: async (exchange) => {
      // The trigger 30100.04 falls to 30100 on the step of 0.1. The client id is sent and also
      // hashed into the nonce, so the two have to agree.
      const params = { stopLossPrice: 30100.04, timeInForce: 'FOK', client_order_id: 'c1' };
      await exchange.createOrder(symbol, 'limit', 'sell', 0.0109, 30000, params);
      return lastSent(exchange);
    },
    dialogue: { ...account, 'POST /api/v3/order': { data: { id: 'o1' } } },
    returns: {
      fields: {
        type: 'STOP_LIMIT',
        side: 'SELL',
        size: '0.01',
        price: '30000',
        triggerPrice: '30100',
        limitFee: '0.2',
        timeInForce: 'FILL_OR_KILL',
        expiration: String(seconds + 2592000),
        clientId: 'c1',
        brokerId: '6956',
      },
      signature: {
        seed: 'abcdef',
        accountId: 2,
        pairId: 50001,
        nonce: nonceOf('c1'),
        size: '10000000000000000',
        price: '30000000000000000000000',
        isBuy: false,
        takerFee: 5,
      },
    },
  },
  'a take profit at the market needs no price, and an empty broker id is not sent': {
    // `createOrderRequest` builds the request without sending it, hence the empty dialogue. A
    // market sale may carry the price 0 as its lowest acceptable one; for a purchase the same 0 is
    // refused further down.
    call: (exchange) =>
      exchange.createOrderRequest(symbol, 'market', 'sell', 1, undefined, { takeProfitPrice: 5 }),
    settings: { options: { brokerId: '' } },
    dialogue: {},
    returns: { type: 'TAKE_PROFIT_MARKET', price: '0', limitFee: '0.1', brokerId: undefined },
  },
  'an order with a trigger is named after the direction that it waits for': {
    // The pairs run buy ascending, buy descending, sell ascending, sell descending. Buying on a
    // rise or selling on a fall is a stop; the other two take a profit.
    call: (exchange) =>
      (['buy', 'sell'] as const).flatMap((side) =>
        ['ascending', 'descending'].map((triggerDirection) => {
          const params = { triggerPrice: 5, triggerDirection };
          // The worst acceptable price lies beyond the trigger of 5 on the losing side: higher for
          // a buyer, lower for a seller.
          const worst = side === 'buy' ? 6 : 4;
          const { type, ...request } = exchange.createOrderRequest(symbol, 'market', side, 1, worst, params);
          // The direction only chooses the type and must not stay in the request, so undefined is
          // expected for it.
          return [type, request.triggerPrice, request.triggerDirection];
        }),
      ),
    dialogue: {},
    returns: [
      ['STOP_MARKET', '5', undefined],
      ['TAKE_PROFIT_MARKET', '5', undefined],
      ['TAKE_PROFIT_MARKET', '5', undefined],
      ['STOP_MARKET', '5', undefined],
    ],
  },
  'and is not sent without it, where it could fill at once': {
    // A limit sale at 4 with a trigger of 5 is ambiguous without a direction. The empty dialogue
    // means that the refusal comes before any request.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'sell', 1, 4, { triggerPrice: 5 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a stop at the market is not signed at its trigger, where nobody would fill it': {
    // Price and trigger are both 5 here, which leaves a sale no room below its trigger. With a
    // worst price of 4 the same kind of order is accepted above.
    call: (exchange) => exchange.createOrder(symbol, 'STOP_MARKET', 'sell', 1, 5, { triggerPrice: 5 }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a stop that buys at the market is not signed at 0': {
    // For a purchase the signed price is the most that may be paid, so a missing one cannot be
    // replaced by 0.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 1, undefined, { stopLossPrice: 5 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a limit order without a price is not signed at 0': {
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'sell', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a transfer from swap leaves the contract account, with the decimals that can be signed': {
    // Contract USDT has 6 decimals, so 1.0050009 is cut to 1.005 and signed as 1005000. Amount
    // sent, amount signed and amount returned must be the same. The receiver is the account's own
    // address, and the request expires after 2419200 seconds, which is 28 days.
    call: async (exchange) => ({
      transfer: await exchange.transfer('USDT', 1.0050009, 'swap', 'spot', { clientId: 'c1' }),
      ...lastSent(exchange),
    }),
    dialogue: { ...symbols, ...account, 'POST /api/v3/contract-transfer-out': { data: { id: 't1' } } },
    returns: {
      transfer: { id: 't1', currency: 'USDT', amount: 1.005, fromAccount: 'contract', toAccount: 'spot' },
      fields: {
        amount: '1.005',
        token: 'USDT',
        clientWithdrawId: 'c1',
        expireTime: String(seconds + 2419200),
      },
      signature: {
        zkAccountId: 2,
        receiverAddress: '0xown',
        tokenId: 140,
        amount: '1005000',
        nonce: nonceOf('c1'),
        timestampSeconds: seconds + 2419200,
      },
    },
  },
  'a transfer from spot goes to the pool, under an id of at most 40 characters': {
    settings: { options: { ...options, accountId: '1234567890123' } },
    // Spot signs with its own values: account 5, nonce 3 from the sub-account and not from a
    // client id, and token 141. With 18 decimals 1100.1 becomes a 22-digit integer, kept as text
    // because a number could not hold it exactly. The long account id in the settings tests the
    // length limit of the generated transfer id.
    call: async (exchange) => {
      await exchange.transfer('USDT', 1100.1, 'Spot', 'contract');
      return lastSent(exchange);
    },
    dialogue: { ...symbols, ...account, 'POST /api/v3/transfer-out': { data: { transferId: 't1' } } },
    returns: {
      fields: {
        amount: '1100.1',
        receiverAccountId: '21',
        receiverZkAccountId: '20',
        timestamp: String(seconds),
        clientTransferId: expect.stringMatching(/^.{0,40}$/),
      },
      signature: {
        zkAccountId: 5,
        receiverAddress: '0xpool',
        receiverSubAccountId: 1,
        tokenId: 141,
        amount: '1100100000000000000000',
        nonce: 3,
        timestampSeconds: seconds,
      },
    },
  },
  'none goes from an account to itself': {
    // `swap` and `contract` name the same account, so names have to be translated before they are
    // compared.
    call: (exchange) => exchange.transfer('USDT', 1, 'swap', 'contract'),
    dialogue: {},
    throws: new BadRequest(),
  },
  'nor with a token that the account does not have': {
    // `NEW` is missing from the contract assets. The refusal needs the configuration but comes
    // before the account is asked for.
    call: (exchange) => exchange.transfer('NEW', 1, 'contract', 'spot'),
    dialogue: symbols,
    throws: new BadRequest(),
  },
  'nor is one signed for an account that the exchange has not named': {
    // The answer holds an id but no spot account, so there is no account id to sign with.
    call: (exchange) => exchange.transfer('USDT', 1, 'spot', 'contract'),
    dialogue: { ...symbols, 'GET /api/v3/account': { data: { id: '1' } } },
    throws: new BadResponse(),
  },
  "a position's leverage follows from its own margin rate, if it has one": {
    // Leverage is the inverse of the rate: 1 / 0.3333 is about 3.0003, rounded to 3. A rate of
    // zero means that the position has none of its own, and 20 is expected instead of a division
    // by zero.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /api/v3/account': {
        data: {
          positions: ['0.3333', '1', '0.00'].map((customInitialMarginRate) => ({ customInitialMarginRate })),
        },
      },
    },
    returns: [{ leverage: 3 }, { leverage: 1 }, { leverage: 20 }],
  },
  "a refusal's key goes before its code": {
    // The answer carries both a code and a key, and the more specific key picks the error class.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'POST /api/v3/delete-order': { code: 20016, key: 'ORDER_PRICE_MUST_GREETER_ZERO' } },
    throws: new InvalidOrder(),
  },
  'an order that was filled before its cancel is gone': {
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'POST /api/v3/delete-order': { code: 3, key: 'ORDER_NOT_CANCEL_FILLED' } },
    throws: new OrderNotFound(),
  },
  'a bad signature is a failed login': {
    // An empty order id with a client id goes to a separate endpoint, where the client id travels
    // in the field `id`. The error message keeps the raw answer behind the exchange's name.
    call: (exchange) => exchange.cancelOrder('', symbol, { clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v3/delete-client-order-id': { code: 20006, msg: 'apikey sign error' } },
    body: 'id=c1',
    throws: new AuthenticationError('apex {"code":20006,"msg":"apikey sign error"}'),
  },
});
