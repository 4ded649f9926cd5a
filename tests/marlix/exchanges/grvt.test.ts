/*
 * Runs the grvt adapter against scripted replies and checks requests, signatures, results and
 * errors. The first suite has only a private key, so its cases go through login and account
 * lookup. The second starts from an open session with a market and a currency, and its cases go
 * straight to the call under test. Signatures are compared with fixed values that depend on the
 * key, the clock of the harness and the signed fields, so a change to any of these calls for new
 * values. Constants at the top of each suite are shared by several cases.
 */
import { expect } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadResponse,
  InsufficientFunds,
  NotSupported,
  OperationRejected,
  OrderNotFound,
  PermissionDenied,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { grvt } from '../../../marlix/exchanges/grvt/index.ts';
import { inTurn, now, outcomeOf, reply, testAdapter } from '../harness.ts';

// The expected signatures were made with ethers 6.
const privateKey = `0x${'0123456789abcdef'.repeat(4)}`;
/**
 * This is the address that belongs to the private key. The adapter is given the key alone and must
 * derive the address, in lower case, for the login and for its signatures.
 */
const signer = '0xfcad0b19bb29d4674531d6f115237e16afce377c';
/**
 * The account that the lookup after a login returns; transfers and withdrawals name it as their
 * source.
 */
const main = `0x${'77'.repeat(19)}01`;
/**
 * Serves as builder, as target of a withdrawal and as sender of a deposit, so it must differ from
 * the main account.
 */
const other = `0x${'ab12'.repeat(10)}`;
/**
 * Expected signature block around the given r, s and v. The expiration is in nanoseconds, made by
 * adding six zeros to the milliseconds as text, since such a number is beyond the exact integers
 * of JavaScript. The nonce is in whole seconds. Most requests expire after 30 seconds; resting
 * orders pass their own term.
 */
const signature = (parts: Dict, chain_id = '325', seconds = 30) => ({
  signer,
  ...parts,
  expiration: `${now + seconds * 1000}000000`,
  nonce: Math.floor(now / 1000),
  chain_id,
});

const symbol = 'BTC/USDT:USDT';
/**
 * The steps of the market come from here: min_size gives the amount 0.001, tick_size the price
 * 0.1, and nine base_decimals give 1e-9.
 */
const instrument = {
  instrument: 'BTC_USDT_Perp',
  instrument_hash: '0x030501',
  base: 'BTC',
  quote: 'USDT',
  kind: 'PERPETUAL',
  base_decimals: 9,
  min_size: '0.001',
  tick_size: '0.1',
};
/**
 * Only the part before the semicolon is sent back as the cookie; Path is an attribute and must not
 * be.
 */
const loginHeaders = { 'set-cookie': 'gravity=session; Path=/', 'x-grvt-account-id': 'account' };
const login = reply({ headers: loginHeaders, body: {} });

testAdapter(grvt, { privateKey }, undefined, {
  'the first call loads the markets and logs in once; only the settle currency has the free amount of the account':
    {
      // The lookup finds one sub-account, 7, and uses it without asking. USDT takes its free
      // amount from available_balance, so 100 - 70 = 30 are used; BTC has its own
      // available_to_transfer, and ETH has neither, so its free amount stays undefined rather than
      // being guessed. The event time ends in 999999 nanoseconds, which must be cut off: rounding
      // would give one millisecond more than now.
      call: async (exchange) => [await exchange.fetchBalance(), exchange.market(symbol)],
      dialogue: {
        'POST https://market-data.grvt.io/full/v1/currency': { result: [{ id: 3, symbol: 'USDT' }] },
        'POST /full/v1/all_instruments': {
          result: [instrument, { ...instrument, instrument: 'BTC_USDT_Fut', kind: 'FUTURE' }],
        },
        'POST https://edge.grvt.io/auth/wallet/login': reply({
          expects: {
            body: {
              address: signer,
              signature: signature({
                r: '0x453888a07b8e2b85269b11647098c6706730945bdcecdbc3350e877a60f76ee1',
                s: '0x2ac045b6e8e81c6767fa42df8c012e5b38d9b931586e9361fa8742ecfb30a6be',
                v: 27,
              }),
            },
            headers: { cookie: 'rm=true;' },
          },
          headers: loginHeaders,
          body: {},
        }),
        'POST /full/v1/aggregated_account_summary': { result: { main_account_id: main } },
        'POST /full/v1/get_sub_accounts': { sub_account_ids: ['7'] },
        'POST https://trades.grvt.io/full/v1/account_summary': {
          result: {
            event_time: '1735787045678999999',
            available_balance: '70',
            spot_balances: [
              { currency: 'USDT', balance: '100' },
              { currency: 'ETH', balance: '2' },
              { currency: 'BTC', balance: '3', available_to_transfer: '1' },
            ],
          },
        },
      },
      headers: { cookie: 'gravity=session', 'x-grvt-account-id': 'account' },
      body: { sub_account_id: '7' },
      returns: [
        {
          timestamp: now,
          USDT: { free: 70, used: 30 },
          ETH: { free: undefined, total: 2 },
          BTC: { free: 1, used: 2 },
        },
        { id: 'BTC_USDT_Perp', linear: true, precision: { amount: 0.001, price: 0.1, base: 1e-9 } },
      ],
    },
  'of several sub-accounts none is guessed': {
    // Taking the first of the two could trade on the wrong account, so the caller has to choose.
    call: (exchange) => exchange.signIn(),
    dialogue: {
      'POST /auth/wallet/login': login,
      'POST /full/v1/aggregated_account_summary': { result: { main_account_id: main } },
      'POST /full/v1/get_sub_accounts': { sub_account_ids: ['7', '8'] },
    },
    throws: new ArgumentsRequired(),
  },
  'a login without a cookie has failed': {
    // The account id alone is not enough: without the cookie, later private requests could not
    // show that they are logged in.
    call: (exchange) => exchange.signIn(),
    dialogue: { 'POST /auth/wallet/login': reply({ headers: { 'x-grvt-account-id': 'account' }, body: {} }) },
    throws: new AuthenticationError('grvt signIn() failed to receive auth-cookie or account-id'),
  },
  'a page in place of a login is no wrong key': {
    // The reply lacks the cookie as well, but an AuthenticationError would blame the key for what
    // is a page of text.
    call: (exchange) => exchange.signIn(),
    dialogue: { 'POST /auth/wallet/login': '<html>Maintenance</html>' },
    throws: new BadResponse(),
  },
});

/**
 * The cookie differs from the one that a login reply sets, so that a case can tell a renewed
 * session from this one. It is valid for another minute, so by the clock no login is due.
 */
const session = {
  AuthCookieValue: 'gravity=earlier',
  AuthAccountId: 'account',
  signInExpiration: now + 60_000,
  userMainAccountId: main,
  accountId: '7',
};
const currencies = { USDT: { id: 'USDT', code: 'USDT', numericId: 3 } };
/**
 * Quote precision is given here too, beside the three steps that the instrument leads to in the
 * first suite.
 */
const markets = [
  {
    symbol,
    id: 'BTC_USDT_Perp',
    info: instrument,
    precision: { amount: 0.001, price: 0.1, base: 1e-9, quote: 1e-9 },
  },
];
/**
 * The reply names no instrument, so the symbol of a returned order has to come from the call.
 */
const placed = { result: { order_id: '0x1', state: { status: 'PENDING' } } };
/**
 * It leaves out the side. Cases that place an order add is_buying_asset and the price; an open
 * order without that field is read as a sell.
 */
const leg = { instrument: 'BTC_USDT_Perp', size: '0.5' };
/**
 * The metadata is JSON inside a string, as the exchange sends it, and must be parsed a second
 * time. Direction, chain and counterparty of a deposit are found only there.
 */
const transferOf = (from: string, direction: string) => ({
  from_sub_account_id: from,
  to_sub_account_id: '0',
  currency: 'USDT',
  num_tokens: '5',
  transfer_metadata: JSON.stringify({ direction, chainid: '42161', endpoint: other }),
});
/**
 * The directions differ in case on purpose of matching: DEPOSIT in capitals has to be recognised
 * too. The third entry, out of account 7, is neither deposit nor withdrawal.
 */
const history = { result: [transferOf('0', 'DEPOSIT'), transferOf('0', 'withdrawal'), transferOf('7', '')] };

// As the session is still valid, a dialogue holds a login only where the exchange ends that
// session.
testAdapter(grvt, { privateKey, currencies, options: session }, markets, {
  "a post-only order signs the builder's fee": {
    settings: { options: { ...session, builder: other } },
    // PO is no time in force of the exchange: it becomes GOOD_TILL_TIME with post_only set. The
    // builder is already in the list of authorised ones, so no authorisation is requested. The
    // client order id is the time in seconds followed by a counter, 0001, and the order is signed
    // for 29 days because it can rest.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 0.5, 65000.5, { timeInForce: 'PO' }),
    dialogue: {
      'POST /full/v1/get_authorized_builders': { results: [{ builder_account_id: other }] },
      'POST /full/v1/create_order': placed,
    },
    body: {
      order: {
        sub_account_id: '7',
        time_in_force: 'GOOD_TILL_TIME',
        legs: [{ ...leg, limit_price: '65000.5', is_buying_asset: true }],
        signature: signature(
          {
            r: '0xa8676313b75a11be2e833bd9b403ea6256645f3fc4669fb16cb75ba4a2252255',
            s: '0x22379d5a9be8feacf25e17cfea5118b6cfbfca261a9dff4a8a5d03dc04cbc72f',
            v: 28,
          },
          '325',
          29 * 86_400,
        ),
        metadata: { client_order_id: '17357870450001' },
        is_market: false,
        post_only: true,
        reduce_only: false,
        builder: other,
        builder_fee: '0.01',
      },
    },
    returns: { id: '0x1', symbol, status: 'pending' },
  },
  'a selling stop loss is a stop loss, without a price at the market; the test net has its own chain; the option builderFee outweighs the call':
    {
      settings: { options: { ...session, sandboxMode: true, builder: other, builderFee: false } },
      // The price of 59000 is dropped, since a market order sends null; 60000 goes into the
      // trigger. Despite IOC the signature lasts 29 days, as the order first waits for its
      // trigger. The option builderFee is false, so neither a builder request nor builder fields
      // appear although the call asks for them.
      call: (exchange) =>
        exchange.createOrder(symbol, 'market', 'sell', 0.5, 59000, {
          stopLossPrice: 60000,
          timeInForce: 'IOC',
          reduceOnly: true,
          clientOrderId: '5',
          builderFee: true,
        }),
      dialogue: { 'POST https://trades.testnet.grvt.io/full/v1/create_order': placed },
      body: {
        order: {
          sub_account_id: '7',
          time_in_force: 'IMMEDIATE_OR_CANCEL',
          legs: [{ ...leg, limit_price: null, is_buying_asset: false }],
          signature: signature(
            {
              r: '0x9b660c2239bc2fce6dbaa49b2d6bc367fa14af877a540bdfba2a8c871e1b25e1',
              s: '0x15ad6381c41ee5a3ea108d2dae90da75b9b884ed93e0c89384edfc3ae9537a1b',
              v: 28,
            },
            '326',
            29 * 86_400,
          ),
          metadata: {
            client_order_id: '5',
            trigger: {
              trigger_type: 'STOP_LOSS',
              tpsl: { trigger_by: 'LAST', trigger_price: '60000', close_position: false },
            },
          },
          is_market: true,
          post_only: false,
          reduce_only: true,
        },
      },
    },
  'an order that rests or waits is signed for days, any other for seconds, unless the option says how long': {
    // Builds requests without sending them, which is why the dialogue is empty.
    call: (exchange) => {
      // Cuts the six digits that turn nanoseconds into milliseconds, then counts the seconds from
      // now.
      const secondsOf = (type: string, params: Dict) => {
        const { order } = exchange.createOrderRequest(symbol, type, 'sell', 1, 100, params);
        return (Number(order.signature.expiration.slice(0, -6)) - now) / 1000;
      };
      // The first rests in the book and the second waits for a trigger, so both get 29 days,
      // 2505600 seconds. The other two are done at once and get 30.
      const terms = [
        ['limit', {}],
        ['market', { stopLossPrice: 90 }],
        ['limit', { timeInForce: 'IOC' }],
        ['market', {}],
      ] as const;
      // These must be computed before the option is set, because the option outweighs the usual
      // terms.
      const usual = terms.map(([type, params]) => secondsOf(type, params));
      // The same limit order that had 29 days above now gets 60 seconds.
      exchange.options.expirationSeconds = 60;
      return [...usual, secondsOf('limit', {})];
    },
    dialogue: {},
    returns: [2_505_600, 2_505_600, 30, 30, 60],
  },
  'the kind of a trigger follows from its direction and the side': {
    // The four results follow the order of the loops. A buy that triggers on a rising price is a
    // stop loss and on a falling one a take profit; for a sell it is the other way round.
    call: (exchange) =>
      ['buy', 'sell'].flatMap((side) =>
        ['ascending', 'descending'].map((triggerDirection) => {
          // No stopLossPrice or takeProfitPrice is given, so only the side and the direction can
          // decide the kind.
          const params = { triggerPrice: 90, triggerDirection };
          return exchange.createOrderRequest(symbol, 'limit', side, 1, 100, params).order.metadata.trigger
            .trigger_type;
        }),
      ),
    dialogue: {},
    returns: ['STOP_LOSS', 'TAKE_PROFIT', 'TAKE_PROFIT', 'STOP_LOSS'],
  },
  'an order is for the sub-account that the call names, as a cancel is': {
    // Both spellings replace the 7 of the session, and the number 8 becomes a string. The empty
    // key lists prove that the account parameter is used up and does not appear a second time
    // beside the order.
    call: (exchange) =>
      [{ accountId: 8 }, { sub_account_id: '8' }].map((params) => {
        const { order, ...others } = exchange.createOrderRequest(symbol, 'limit', 'buy', 1, 100, params);
        return [order.sub_account_id, Object.keys(others)];
      }),
    dialogue: {},
    returns: [
      ['8', []],
      ['8', []],
    ],
  },
  'an unknown direction is none': {
    // Falling back to either kind could turn a take profit into a stop loss, so the order is
    // refused before it is sent.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 1, 100, {
        triggerPrice: 90,
        triggerDirection: 'sideways',
      }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'after a refused authorisation, orders go without the fee': {
    settings: { options: { ...session, builder: other } },
    // The builder is not in the list, so authorisation is requested, signed for 30 seconds, and
    // refused with ack: false. The order still goes out. Builder fields would follow reduce_only,
    // so the pattern, which ends right after it, shows that there are none.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100),
    dialogue: {
      'POST /full/v1/get_authorized_builders': { results: [] },
      'POST /full/v1/authorize_builder': reply({
        expects: {
          body: expect.objectContaining({
            signature: signature({
              r: '0x3d15efe737c8185762b41966cfc5f38dcd50f75b730286809fa8b04cc359c843',
              s: '0x2d8bd08493aae8c91c11ad929d761f5b282a67d2def7a66e07a1b80a03d4cee3',
              v: 27,
            }),
          }),
        },
        body: { result: { ack: false } },
      }),
      'POST /full/v1/create_order': placed,
    },
    body: /"reduce_only":false}}$/,
  },
  'a code raises its class': {
    // The reply has a code but no message, so the error text shows the body itself.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 100),
    dialogue: { 'POST /full/v1/create_order': reply({ status: 400, body: { code: 2080 } }) },
    throws: new InsufficientFunds('grvt {"code":2080}'),
  },
  'a session that the exchange has ended is renewed by the next call; open orders are those of the market': {
    // The 401 must discard the session although its expiration lies ahead; the second call then
    // logs in and sends the new cookie. The account ids are kept, as the dialogue has no lookup
    // for them. Of the orders, the one in NEW_USDT_Perp is dropped although its market is unknown,
    // and 0.5 - 0.2 leaves 0.3 remaining.
    call: async (exchange) => {
      // The failure is expected here and must not end the case before the second call.
      await outcomeOf(() => exchange.fetchOpenOrders(symbol));
      return exchange.fetchOpenOrders(symbol);
    },
    dialogue: {
      'POST /auth/wallet/login': login,
      'POST /full/v1/open_orders': inTurn(reply({ status: 401, body: { code: 1000 } }), {
        result: [
          {
            order_id: '0x1',
            legs: [leg],
            metadata: { trigger: { trigger_type: 'STOP_LOSS', tpsl: { trigger_price: '60000' } } },
            state: { status: 'OPEN', traded_size: ['0.2'] },
          },
          { order_id: '0x2', legs: [{ instrument: 'NEW_USDT_Perp' }] },
        ],
      }),
    },
    headers: { cookie: 'gravity=session' },
    returns: [{ id: '0x1', side: 'sell', status: 'open', remaining: 0.3, triggerPrice: 60000 }],
  },
  'an order that the exchange does not know is not found': {
    // The code 1004 gets its own class, so a caller can tell a missing order from a failed
    // request.
    call: (exchange) => exchange.fetchOrder('0x1'),
    dialogue: { 'POST /full/v1/order': reply({ status: 404, body: { code: 1004 } }) },
    throws: new OrderNotFound('grvt {"code":1004}'),
  },
  'a leverage that was not set raises': {
    // The reply carries no error status or code, so success: false is the only sign of the
    // failure.
    call: (exchange) => exchange.setLeverage(5, symbol),
    dialogue: { 'POST /full/v1/set_initial_leverage': { success: false } },
    throws: new OperationRejected('grvt setLeverage() failed: {"success":false}'),
  },
  'funding that was paid is negative, its rate is told in percent, and a volume has both sides': {
    // The exchange reports a payment of 2.5 as positive, and the result turns the sign to show
    // money leaving the account. A rate of 0.01 percent is the fraction 0.0001. The base volume
    // adds buys and sells, 2 + 3 = 5.
    call: async (exchange) => [
      await exchange.fetchFundingHistory(),
      await exchange.fetchFundingRateHistory(symbol),
      await exchange.fetchTicker(symbol),
    ],
    dialogue: {
      'POST /full/v1/funding_payment_history': { result: [{ amount: '2.5' }] },
      'POST /full/v1/funding': { result: [{ funding_rate: '0.01' }] },
      'POST /full/v1/ticker': { result: { buy_volume_24h_b: '2', sell_volume_24h_b: '3' } },
    },
    returns: [[{ amount: -2.5 }], [{ fundingRate: 0.0001 }], { baseVolume: 5 }],
  },
  'a cancel that is not acknowledged is not done': {
    // Returning normally would let the caller believe that the order is gone while it may still be
    // filled.
    call: (exchange) => exchange.cancelOrder('0x1'),
    dialogue: { 'POST /full/v1/cancel_order': { result: { ack: false } } },
    throws: new BadResponse(),
  },
  'all orders of a market are those of its perpetual': {
    // Base and quote alone would also fit the future of the same pair, so the kind has to be sent
    // as well.
    call: (exchange) => exchange.cancelAllOrders(symbol),
    dialogue: { 'POST /full/v1/cancel_all_orders': { result: { ack: true } } },
    body: { sub_account_id: '7', base: ['BTC'], quote: ['USDT'], kind: ['PERPETUAL'] },
  },
  'candles since a time end with the last one of the limit, unless the caller says when': {
    // Ten one-minute candles from 60000 end at 60000 + 10 * 60000 - 1 = 659999 ms, sent as
    // nanoseconds. An explicit until replaces that, and without a start no end is sent. The
    // replies are handed out in turn, so the requests have to leave in the order of the calls.
    call: (exchange) =>
      Promise.all([
        exchange.fetchOHLCV(symbol, '1m', 60_000, 10),
        exchange.fetchOHLCV(symbol, '1m', 60_000, 10, { until: 120_000 }),
        exchange.fetchOHLCV(symbol, '1m', undefined, 10),
      ]),
    dialogue: {
      'POST /full/v1/kline': inTurn(
        ...['659999000000', '120000000000', undefined].map((end_time) =>
          reply({
            expects: { body: expect.toSatisfy((body: Dict) => body.end_time === end_time) },
            body: { result: [] },
          }),
        ),
      ),
    },
  },
  "funding rates since a time end with the last one of the limit, by the market's own interval": {
    // Two rates at four hours each span 28800000 ms, so the end is 28799999 ms after the start at
    // 0. That lies before until, and the earlier of the two is sent.
    call: (exchange) => {
      // The interval has to be in the market before the call, which works out the end time from
      // it.
      Object.assign(exchange.market(symbol).info, { funding_interval_hours: 4 });
      return exchange.fetchFundingRateHistory(symbol, 0, 2, { until: now });
    },
    dialogue: { 'POST /full/v1/funding': { result: [] } },
    body: { instrument: 'BTC_USDT_Perp', limit: 2, start_time: '0', end_time: '28799999000000' },
  },
  'an isolated position has margins of its own': {
    // Margins and collateral come from the fields that start with isolated_: 16259.5, 3251.9 and
    // the balance of 16300.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'POST /full/v1/positions': {
        result: [
          {
            instrument: 'BTC_USDT_Perp',
            size: '-2.5',
            margin_type: 'ISOLATED',
            isolated_balance: '16300',
            isolated_im: '16259.5',
            isolated_mm: '3251.9',
          },
        ],
      },
    },
    returns: [
      { marginMode: 'isolated', initialMargin: 16259.5, maintenanceMargin: 3251.9, collateral: 16300 },
    ],
  },
  'a transfer between the named accounts': {
    // The words funding and trading are replaced by the two ids in the parameters, 0 and 7. Both
    // sub-accounts lie under the same main account, which is therefore sent as source and target.
    call: (exchange) =>
      exchange.transfer('USDT', 0.57, 'funding', 'trading', { tradingAccountId: '7', fundingAccountId: '0' }),
    dialogue: { 'POST /full/v1/transfer': { result: { ack: true, tx_id: '9' } } },
    body: {
      from_account_id: main,
      from_sub_account_id: '0',
      to_account_id: main,
      to_sub_account_id: '7',
      currency: 'USDT',
      num_tokens: '0.57',
      signature: signature({
        r: '0x4c3eca64f816a38ca6a3ee3e776eeb1918b615a5667c910e17a999cd0e0cc7b7',
        s: '0x736488451774674b197b68feb0cff2d4cac39dd215a9642c12812a71962485be',
        v: 28,
      }),
      transfer_type: 'STANDARD',
      transfer_metadata: null,
    },
    returns: { id: '9', currency: 'USDT' },
  },
  'a key that may not move funding money is told so': {
    // This reply has neither a code nor an error status, so the text of its message must select
    // the class.
    call: (exchange) =>
      exchange.transfer('USDT', 1, 'funding', 'trading', { tradingAccountId: '7', fundingAccountId: '0' }),
    dialogue: { 'POST /full/v1/transfer': { message: 'You are not authorized' } },
    throws: new PermissionDenied(),
  },
  'a withdrawal reaches Ethereum alone': {
    // Deposits can come from ARBONE, but a withdrawal there is refused before anything is signed
    // or sent.
    call: (exchange) => exchange.withdraw('USDT', 12, other, undefined, { network: 'ARBONE' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a withdrawal sends the amount that it signed': {
    // The amount is cut to six decimals, 12.123456, where rounding would give 12.123457 and exceed
    // what was asked for. Signature and num_tokens must use the same shortened amount, or they
    // would contradict each other.
    call: (exchange) => exchange.withdraw('USDT', 12.1234569, other, undefined, { network: 'ETH' }),
    dialogue: { 'POST /full/v1/withdrawal': { result: { ack: true } } },
    body: {
      to_eth_address: other,
      from_account_id: main,
      currency: 'USDT',
      num_tokens: '12.123456',
      signature: signature({
        r: '0x5929ae02ff356cd0459f91e280e5f8cff5e1b5280e72f5a9da25067c33a06037',
        s: '0x4be4ba11fea3312a658302827d1472ffe253d570998cc134a1f011eb6028f7a1',
        v: 28,
      }),
    },
  },
  'deposits and transfers are told apart in one history': {
    // Both calls read the same three entries: the transfers keep only the one from account 7, the
    // deposits only the first. The request asks for 1000 although the caller wants 1, because a
    // limit applied before sorting the entries could return one of the wrong kind. The chain id
    // 42161 is told as ARBONE.
    call: async (exchange) => [
      await exchange.fetchTransfers('USDT'),
      await exchange.fetchDeposits('USDT', undefined, 1, { until: now }),
    ],
    dialogue: { 'POST /full/v1/transfer_history': history },
    body: { currency: ['USDT'], limit: 1000, end_time: `${now}000000` },
    returns: [
      [{ fromAccount: '7', amount: 5 }],
      [{ type: 'deposit', amount: 5, network: 'ARBONE', addressFrom: other }],
    ],
  },
});
