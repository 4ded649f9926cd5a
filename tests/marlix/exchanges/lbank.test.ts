/*
 * Drives the lbank adapter through scripted HTTP dialogues and compares what it sends, returns or
 * throws. The first group has neither credentials nor markets, so the adapter loads its markets
 * from the answers; the second starts with both. The random strings are pinned and the time comes
 * from the harness, so signatures can be recomputed here with node:crypto and compared exactly.
 */
import { createHash, createHmac, createSign, generateKeyPairSync } from 'node:crypto';
import { expect } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadResponse,
  InvalidAddress,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { lbank } from '../../../marlix/exchanges/lbank/index.ts';
import { inTurn, now, testAdapter } from '../harness.ts';

/**
 * At 32 characters this still counts as an HMAC key; the RSA case passes a far longer one.
 */
const secret = 's'.repeat(32);
/**
 * The adapter joins 22 characters of uuid22 and 16 of uuid16. Both generators are pinned in the
 * credentials because this string is part of the signed text, and a random one would make the
 * signature unpredictable.
 */
const echostr = 'a'.repeat(22) + 'b'.repeat(16);
const credentials = { apiKey: 'key', secret, uuid22: () => 'a'.repeat(22), uuid16: () => 'b'.repeat(16) };
const markets = [
  { id: 'btc_usdt', symbol: 'BTC/USDT' },
  { id: 'BTCUSDT', symbol: 'BTC/USDT:USDT' },
];

/**
 * The flag is text. A failed answer carries 'false', which is truthy in JavaScript, so a plain
 * truth test would not tell the two apart.
 */
const success = (data: unknown) => ({ result: 'true', error_code: 0, data });
/**
 * HMAC and RSA both sign this upper-case MD5 digest, not the parameter string itself.
 */
const digestOf = (text: string) => createHash('md5').update(text).digest('hex').toUpperCase();
/**
 * For cases that are not about signing: any string passes as the signature, while the other fields
 * are still compared.
 */
const signedFields = (fields: object) => ({ api_key: 'key', sign: expect.any(String), ...fields });

/**
 * Two keys, so that a signature shows which of them made it. They are new on each run, which is
 * why the expected signature is computed and not written down.
 */
const [oldKey, newKey] = [1, 2].map(() => generateKeyPairSync('rsa', { modulusLength: 1024 }).privateKey);
/**
 * Base64 of the bare PKCS#8 bytes, without the header and footer lines of a PEM file.
 */
const asSecret = (key = newKey!) => key.export({ type: 'pkcs8', format: 'der' }).toString('base64');

testAdapter(lbank, {}, undefined, {
  'spot markets and swaps come from two hosts, and fees without credentials from the public list': {
    // The order inside this literal matters: the fees are awaited first, so the markets are loaded
    // by the time they are spread. Of the two USDT rows the one with canWithDraw false is left
    // out, and the BTC row, which names no chain, gives its fee directly. An accuracy of '4'
    // digits becomes the step 0.0001.
    call: async (exchange) => ({ fees: await exchange.fetchDepositWithdrawFees(), ...exchange.markets }),
    dialogue: {
      'GET /v2/withdrawConfigs.do': success([
        { assetCode: 'usdt', chain: 'trc20', canWithDraw: true, fee: '1' },
        { assetCode: 'usdt', chain: 'erc20', canWithDraw: false, fee: '9' },
        { assetCode: 'btc', canWithDraw: true, fee: '0.001' },
      ]),
      'GET https://api.lbank.info/v2/accuracy.do': success([
        { symbol: 'btc_usdt', quantityAccuracy: '4', priceAccuracy: '2' },
      ]),
      'GET https://lbkperp.lbank.com/cfd/openApi/v1/pub/instrument?productGroup=SwapU': success([
        { symbol: 'BTCUSDT', baseCurrency: 'BTC', clearCurrency: 'USDT', volumeMultiple: 1, priceTick: 0.1 },
      ]),
    },
    returns: {
      fees: {
        USDT: { info: [{ chain: 'trc20' }], networks: { TRC20: { withdraw: { fee: 1 } } } },
        BTC: { withdraw: { fee: 0.001 } },
      },
      'BTC/USDT': { precision: { amount: 0.0001, price: 0.01 } },
      'BTC/USDT:USDT': { linear: true, precision: { price: 0.1 } },
    },
  },
});

testAdapter(lbank, credentials, markets, {
  'a market buy names its cost as the price, and is signed with the headers among its fields': {
    // An amount of 2 at a price of 3 is sent as price=6, without an amount. The signed text is
    // sorted by name, takes in the three header values and holds the client id as 'c 1', while the
    // body carries it encoded as 'c%201'. Signing the encoded form would give another digest.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 2, 3, { clientOrderId: 'c 1' }),
    dialogue: { 'POST /v2/supplement/create_order.do': success({ order_id: 'o1' }) },
    headers: { echostr, signature_method: 'HmacSHA256', timestamp: String(now) },
    body: `api_key=key&custom_id=c%201&price=6&sign=${createHmac('sha256', secret)
      .update(
        digestOf(
          `api_key=key&custom_id=c 1&echostr=${echostr}&price=6&signature_method=HmacSHA256&symbol=btc_usdt&timestamp=${now}&type=buy_market`,
        ),
      )
      .digest('hex')}&symbol=btc_usdt&type=buy_market`,
    returns: { id: 'o1' },
  },
  'a long secret is an RSA key, and a changed one counts at once': {
    // One adapter makes both calls. The expected signature is that of newKey, so a parsed key kept
    // from the first call would not match.
    call: async (exchange) => {
      await exchange.fetchBalance();
      exchange.secret = asSecret();
      return exchange.fetchBalance();
    },
    settings: { secret: asSecret(oldKey) },
    dialogue: {
      'POST /v2/supplement/user_info.do': inTurn(
        success([]),
        success([{ coin: 'btc', usableAmt: '1', freezeAmt: '2' }]),
      ),
    },
    body: {
      api_key: 'key',
      sign: createSign('sha256')
        .update(digestOf(`api_key=key&echostr=${echostr}&signature_method=RSA&timestamp=${now}`))
        .sign(newKey!, 'base64'),
    },
    returns: { BTC: { free: 1, used: 2, total: 3 } },
  },
  'the two other sources of the balance have forms of their own': {
    // The first source maps coins to amounts under free and freeze, the second lists rows with
    // free and locked. The totals are 1 + 2 = 3 and 3 + 4 = 7.
    call: async (exchange) => [
      await exchange.fetchBalance({ method: 'spotPrivatePostUserInfo' }),
      await exchange.fetchBalance({ method: 'spotPrivatePostSupplementUserInfoAccount' }),
    ],
    dialogue: {
      'POST /v2/user_info.do': success({ toBtc: {}, free: { btc: '1' }, freeze: { btc: '2' } }),
      'POST /v2/supplement/user_info_account.do': success({
        balances: [{ asset: 'btc', free: '3', locked: '4' }],
      }),
    },
    returns: [{ BTC: { total: 3 } }, { BTC: { total: 7 } }],
  },
  'an answer of none of these forms is no empty balance': {
    // The data has no rows, no free map and no balances. Returning an empty balance would tell the
    // caller that the account holds nothing.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /v2/supplement/user_info.do': success({}) },
    throws: new BadResponse(),
  },
  'the time in force is part of the type': {
    // 'sell' and 'fok' are joined into sell_fok, and no field of its own carries the time in
    // force. Unlike a market buy, price and amount go out as given.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'sell', 2, 3, { timeInForce: 'fok' }),
    dialogue: { 'POST /v2/supplement/create_order.do': success({ order_id: 'o1' }) },
    body: signedFields({ symbol: 'btc_usdt', type: 'sell_fok', price: '3', amount: '2' }),
  },
  'candles end where the caller wants it': {
    // The start of 60,000 ms is sent as 60 seconds, and the size is one more than the limit. The
    // candle at 180 s lies past the end of 120 s and is dropped, which leaves two.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1m', 60_000, 3, { until: 120_000 }),
    dialogue: {
      'GET /v2/kline.do?size=4&symbol=btc_usdt&time=60&type=minute1': success([[60], [120], [180]]),
    },
    returns: [{ 0: 60_000 }, { 0: 120_000 }],
  },
  'the last ones before a full minute include that minute': {
    // With no start, one is counted back from the end: 180 - 2 × 60 + 1 = 61 seconds. The candle
    // that opens exactly at the end is kept, the one at 240 s is not.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1m', undefined, 2, { until: 180_000 }),
    dialogue: {
      'GET /v2/kline.do?size=3&symbol=btc_usdt&time=61&type=minute1': success([[120], [180], [240]]),
    },
    returns: [{ 0: 120_000 }, { 0: 180_000 }],
  },
  'a limit order has a price': {
    // The dialogue is empty, so the missing price has to be noticed before anything is sent.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an order that is being cancelled is still open': {
    // The answer names no executed quantity, so filled stays undefined; a 0 would claim that
    // nothing was traded.
    call: (exchange) => exchange.fetchOrder('o1', 'BTC/USDT'),
    dialogue: { 'POST /v2/supplement/orders_info.do': success({ orderId: 'o1', status: 4 }) },
    returns: { id: 'o1', status: 'open', filled: undefined },
  },
  'an order on a swap does not go to the spot market': {
    call: (exchange) => exchange.createOrder('BTC/USDT:USDT', 'limit', 'buy', 2, 3),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the sum that a market buy spent is not its price': {
    // Here the price field holds the money spent. The true price is 500 / 5 = 100, and the amount
    // is the executed quantity.
    call: (exchange) => exchange.fetchOrder('o1', 'BTC/USDT'),
    dialogue: {
      'POST /v2/supplement/orders_info.do': success({
        orderId: 'o1',
        type: 'buy_market',
        status: 2,
        price: 500,
        executedQty: 5,
        cummulativeQuoteQty: 500,
      }),
    },
    returns: { type: 'market', side: 'buy', status: 'closed', price: 100, amount: 5 },
  },
  'a deposit address is that of the network which was asked for': {
    // The caller's 'bsc' becomes the exchange's own name in the request, and that name becomes
    // BEP20 in the result. An empty memo means no tag.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { networkCode: 'bsc' }),
    dialogue: {
      'POST /v2/get_deposit_address.do': success({ netWork: 'bep20(bsc)', address: '0x12', memo: '' }),
    },
    body: signedFields({ assetCode: 'USDT', netWork: 'bep20(bsc)' }),
    returns: { network: 'BEP20', address: '0x12', tag: undefined },
  },
  'and never that of another': {
    // Without a network code, USDT is asked for on trc20. The answer speaks of erc20, and handing
    // out that address could lead a deposit onto the wrong network.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    dialogue: { 'POST /v2/get_deposit_address.do': success({ netWork: 'erc20', address: '0x12' }) },
    body: signedFields({ assetCode: 'USDT', netWork: 'trc20' }),
    throws: new InvalidAddress(),
  },
  'a withdrawal names its fee, and its network as the exchange does': {
    call: (exchange) => exchange.withdraw('USDT', 5, '0x12', '7', { networkCode: 'BEP20', fee: 1 }),
    dialogue: { 'POST /v2/supplement/withdraw.do': success({ withdrawId: 9 }) },
    body: signedFields({
      address: '0x12',
      coin: 'USDT',
      amount: '5',
      memo: '7',
      networkName: 'bep20(bsc)',
      fee: '1',
    }),
    returns: { id: '9' },
  },
  'an error code brings its text': {
    // The answer holds a bare code, so the text of the error has to come from the adapter.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USDT'),
    dialogue: { 'POST /v2/supplement/orders_info_no_deal.do': { result: 'false', error_code: 10007 } },
    throws: new AuthenticationError('Invalid signature'),
  },
  'a history of own trades takes two days at a time': {
    // Requests name whole dates, so a page can reach back before the start. The trade 64 hours old
    // is dropped because the start is 60 hours ago; those of 30 and 1 hours remain, oldest first.
    call: (exchange) =>
      exchange.fetchMyTrades('BTC/USDT', now - 60 * 3_600_000, undefined, { paginate: true }),
    dialogue: {
      'POST /v2/transaction_history.do': inTurn(
        success([64, 30].map((hours) => ({ txUuid: `${hours}`, dealTime: now - hours * 3_600_000 }))),
        success([{ txUuid: '1', dealTime: now - 3_600_000 }]),
      ),
    },
    body: signedFields({
      symbol: 'btc_usdt',
      size: '100',
      start_date: '2025-01-01',
      end_date: '2025-01-02',
    }),
    returns: [{ id: '30' }, { id: '1' }],
  },
  'public trades go on at the newest one, which comes first': {
    // There is one trade per millisecond and a page holds 600. The first page covers the ages 700
    // to 101, newest first.
    call: async (exchange) => {
      // The second request starts at age 101 again, not a millisecond later, so trades that share
      // that moment are not missed. It brings 101 trades, one of them a repeat: 600 + 101 - 1 =
      // 700.
      const trades = await exchange.fetchTrades('BTC/USDT', now - 700, undefined, { paginate: true });
      return [trades.length, trades[0]!.id, trades.at(-1)!.id];
    },
    dialogue: Object.fromEntries(
      [700, 101].map((age) => [
        `GET /v2/trades.do?size=600&symbol=btc_usdt&time=${now - age}`,
        success(
          Array.from({ length: Math.min(age, 600) }, (_, place) => now - age + place)
            .toReversed()
            .map((time) => ({ tid: `${now - time}`, date_ms: time })),
        ),
      ]),
    ),
    returns: [700, '700', '1'],
  },
});
