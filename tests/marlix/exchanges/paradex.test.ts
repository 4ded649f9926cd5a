/*
 * Runs the paradex adapter against scripted replies and compares what it sends, returns or throws.
 * The first group has no credentials and only loads markets, the second starts from a wallet key
 * and has to derive its account and log in, and the third is handed both account and token. Fixed
 * signatures tie the groups to the constants below: a change to the keys, the configuration or the
 * clock calls for new ones.
 */
import { vi } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadResponse,
  NotSupported,
  OrderNotFound,
  PermissionDenied,
} from '../../../marlix/base/errors.ts';
import { paradex } from '../../../marlix/exchanges/paradex/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

// The expected account and signatures were made with ethers and starknet.js.
const credentials = {
  privateKey: `0x${'0123456789abcdef'.repeat(4)}`,
  walletAddress: '0xFCAd0B19bB29D4674531d6f115237E16AfCE377c',
};
/**
 * The login has to send this address and onboarding this public key, both derived from the wallet
 * key above. The last group gets the account whole and signs its orders with it.
 */
const paradexAccount = {
  privateKey: '3e1659f8568041ed45e008ab867d2b1e58bb6dd759064464254fa1f4b9dc705',
  publicKey: '0x759ceb717e6a5541893fdf81dfc59064feaef526639cff51fff91a5122fd90a',
  address: '0x59cdc216e10fc482e93515526baba452adcae0e0ae1a8d464806c731f0bc655',
};
const systemConfig = {
  l1_chain_id: '1',
  starknet_chain_id: 'PRIVATE_SN_TEST',
  paraclear_account_hash: '0x33434ad8',
  paraclear_account_proxy_hash: '0x3530cc47',
};
/**
 * The header and body carry a signature as compact JSON text, so signed('1', '2') is the string
 * ["1","2"], with decimal numbers and no spaces.
 */
const signed = (r: string, s: string) => JSON.stringify([r, s]);
/**
 * Login headers count in seconds, while an order's signature_timestamp is in milliseconds, hence
 * second * 1000 further down.
 */
const second = Math.floor(now / 1000);
const symbol = 'BTC/USD:USDC';
/**
 * These are step sizes: an amount of 0.1009 is cut to 0.1, where rounding to the nearest step
 * would give 0.101.
 */
const markets = [{ id: 'BTC-USD-PERP', symbol, precision: { amount: 0.001, price: 0.1 } }];
const currencies = { base_currency: 'ETH', quote_currency: 'USD', settlement_currency: 'USDC' };
/**
 * One second ahead of the clock is enough for the token to count as valid, so no case of the last
 * group has a login in its dialogue.
 */
const loggedIn = { options: { systemConfig, paradexAccount, authToken: 'the-token', expires: second + 1 } };

testAdapter(paradex, {}, undefined, {
  'swaps, perpetual options and dated options, but no spot markets': {
    // The expected markets have no entry for the spot listing. An expiry_at of 0 gives a swap no
    // expiry at all, but a perpetual option keeps 0 and has no date; the dated option carries its
    // day, 250102, in its symbol.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /v1/markets': {
        results: [
          { symbol: 'ETH-USD-PERP', ...currencies, asset_kind: 'PERP', expiry_at: 0 },
          { symbol: 'ETH-USD', ...currencies, asset_kind: 'SPOT', expiry_at: 0 },
          {
            symbol: 'a',
            ...currencies,
            asset_kind: 'PERP_OPTION',
            expiry_at: 0,
            strike_price: '3000',
            option_type: 'CALL',
          },
          {
            symbol: 'b',
            ...currencies,
            asset_kind: 'OPTION',
            expiry_at: now,
            strike_price: '2.5',
            option_type: 'PUT',
          },
        ],
      },
    },
    returns: {
      'ETH/USD:USDC': { id: 'ETH-USD-PERP', swap: true, linear: true, expiry: undefined, maker: -0.00005 },
      'ETH/USD:USDC-3000-C': { option: true, expiry: 0, expiryDatetime: undefined },
      'ETH/USD:USDC-250102-2.5-P': { optionType: 'put', strike: 2.5, maker: 0.0003 },
    },
  },
});

testAdapter(paradex, credentials, markets, {
  'calls that start together share one login of the derived account': {
    // Both balances are asked for before either has a token, so checking for a stored token would
    // not prevent a second login. The later call has to wait for the login under way. The spy
    // still calls the real method and merely counts.
    call: async (exchange) => {
      const login = vi.spyOn(exchange, 'privatePostAuth');
      const [balance] = await Promise.all([exchange.fetchBalance(), exchange.fetchBalance()]);
      return { balance, logins: login.mock.calls.length };
    },
    dialogue: {
      'GET /v1/system/config': systemConfig,
      'POST /v1/auth': reply({
        expects: {
          body: '',
          headers: {
            'paradex-starknet-account': paradexAccount.address,
            'paradex-starknet-signature': signed(
              '1798477133432597637188811187825520743116641093068294377614522114311798226727',
              '591792599433604331605020496656609755074849773995024048002214414877053793811',
            ),
            'paradex-timestamp': String(second),
            'paradex-signature-expiration': String(second + 180),
          },
        },
        body: { jwt_token: 'the-token' },
      }),
      'GET /v1/balance': { results: [{ token: 'USDC', size: '12.5' }] },
    },
    headers: { authorization: 'Bearer the-token', 'paradex-partner': 'MARLIX' },
    returns: { balance: { USDC: { total: 12.5 } }, logins: 1 },
  },
  'an expired token is not used when the login brings no new one': {
    // A token whose expiry equals the current second is already too old. The login then answers
    // without a jwt_token, and the call must fail there, before any balance is requested, rather
    // than fall back on the old token.
    call: (exchange) => exchange.fetchBalance(),
    settings: { options: { ...loggedIn.options, expires: second } },
    dialogue: { 'POST /v1/auth': {} },
    throws: new AuthenticationError(),
  },
  'no account is derived from half a configuration': {
    // Three of the four values are present, yet a single missing one has to stop the derivation.
    call: (exchange) => exchange.retrieveAccount(),
    dialogue: { 'GET /v1/system/config': { ...systemConfig, l1_chain_id: undefined } },
    throws: new BadResponse(),
  },
  'onboarding names both accounts': {
    // Needs the configuration but no login first. The Ethereum address travels in a header and the
    // derived public key in the body.
    call: (exchange) => exchange.onboarding(),
    dialogue: { 'GET /v1/system/config': systemConfig, 'POST /v1/onboarding': {} },
    headers: {
      'paradex-ethereum-account': credentials.walletAddress,
      'paradex-starknet-signature': signed(
        '2421485807952940663326310041244949077264844504451492303742314164857943672451',
        '472070313638650772265263159647124698771029990546490678036815809138310783247',
      ),
    },
    body: { public_key: paradexAccount.publicKey },
  },
});

/**
 * What the first order of the batch below must turn into: stopPrice makes the limit order a
 * STOP_LIMIT with a trigger, postOnly becomes the instruction, and 0.1009 is sent as '0.1'.
 */
const stopLimit = {
  market: 'BTC-USD-PERP',
  side: 'BUY',
  type: 'STOP_LIMIT',
  instruction: 'POST_ONLY',
  price: '65000.5',
  client_id: 'c1',
  trigger_price: '65000',
  size: '0.1',
  signature: signed(
    '2376948124779325739666495106604540078008460258082284412236713940850973709115',
    '1732296234156760840580897881705497196464512889168469709110411514683748031065',
  ),
  signature_timestamp: second * 1000,
};
/**
 * With 28 digits this is far beyond what a number holds exactly, so it has to stay a string in the
 * path, the body and the signature.
 */
const longId = '1681462103821101699438490000';

testAdapter(paradex, loggedIn, markets, {
  'a batch signs each order; a null among its errors is no refusal': {
    // The errors line up with the orders sent: null at the first place means that o1 was accepted,
    // and the object at the second becomes a rejected order. A stopLossPrice turns the market
    // order into a reduce-only STOP_LOSS_MARKET, which is sent with size '0' although its amount
    // is 1.
    call: (exchange) =>
      exchange.createOrders([
        {
          symbol,
          type: 'limit',
          side: 'buy',
          amount: 0.1009,
          price: 65000.5,
          params: { stopPrice: 65000, postOnly: true, clientOrderId: 'c1' },
        },
        { symbol, type: 'market', side: 'sell', amount: 1, params: { stopLossPrice: 60000 } },
      ]),
    dialogue: {
      'POST /v1/orders/batch': {
        orders: [{ id: 'o1', market: 'BTC-USD-PERP', type: 'STOP_LIMIT', status: 'UNTRIGGERED' }],
        errors: [null, { error: 'VALIDATION_ERROR' }],
      },
    },
    body: [
      stopLimit,
      {
        market: 'BTC-USD-PERP',
        side: 'SELL',
        type: 'STOP_LOSS_MARKET',
        instruction: 'GTC',
        trigger_price: '60000',
        size: '0',
        flags: ['REDUCE_ONLY'],
        signature: signed(
          '1814946835196717123544747491936136476549641851930046190373248270677942138387',
          '3193009259515344986843649813132048565682029523543158344557467270884776801383',
        ),
        signature_timestamp: second * 1000,
      },
    ],
    returns: [{ id: 'o1', symbol, type: 'limit', status: 'open' }, { status: 'rejected' }],
  },
  'an edit signs the id of its order': {
    // CLOSED alone does not settle the result: with this cancel_reason the order counts as
    // rejected.
    call: (exchange) => exchange.editOrder(longId, symbol, 'limit', 'sell', 0.2, 66000),
    dialogue: {
      [`PUT /v1/orders/${longId}`]: { id: longId, status: 'CLOSED', cancel_reason: 'NOT_ENOUGH_MARGIN' },
    },
    body: {
      market: 'BTC-USD-PERP',
      side: 'SELL',
      type: 'LIMIT',
      price: '66000',
      size: '0.2',
      id: longId,
      signature: signed(
        '2579598797522366278312159083875611990896292852794830845662397964640476885162',
        '3234070304001810884479337550631452793288488525769771540171712715425244200681',
      ),
      signature_timestamp: second * 1000,
    },
    returns: { id: longId, status: 'rejected' },
  },
  'an edit cannot make an order reduce-only': {
    // The empty dialogue means that the refusal comes before any request.
    call: (exchange) => exchange.editOrder(longId, symbol, 'limit', 'sell', 0.2, 66000, { reduceOnly: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  "the caller's own flags do not take the place of reduce-only": {
    // The flag is appended to the caller's list, and the request is only built, not sent.
    call: (exchange) =>
      exchange.createOrderRequest(symbol, 'limit', 'sell', 1, 66000, { reduceOnly: true, flags: ['OWN'] }),
    dialogue: {},
    returns: { flags: ['OWN', 'REDUCE_ONLY'] },
  },
  'a query for an unknown order says so': {
    call: (exchange) => exchange.fetchOrder('', undefined, { clientOrderId: 'c1' }),
    dialogue: { 'GET /v1/orders/by_client_id/c1': { error: 'CLIENT_ORDER_ID_NOT_FOUND' } },
    throws: new OrderNotFound('paradex {"error":"CLIENT_ORDER_ID_NOT_FOUND"}'),
  },
  'a limit order needs its price': {
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a batch of cancels travels as a body, without a tag where the option is empty': {
    // The header names are returned as well, so that a partner header would show up among them;
    // the login case above expects one by default.
    call: async (exchange) => {
      exchange.options.broker = '';
      const orders = await exchange.cancelOrders([], undefined, { clientOrderIds: ['c1'] });
      return { orders, headers: Object.keys(exchange.last_request_headers!) };
    },
    dialogue: { 'DELETE /v1/orders/batch': { results: [{ client_id: 'c1', status: 'NOT_FOUND' }] } },
    body: { client_order_ids: ['c1'] },
    returns: {
      orders: [{ clientOrderId: 'c1', status: 'rejected' }],
      headers: ['Accept', 'Authorization', 'Content-Type'],
    },
  },
  'a whole history of candles is asked for by its range': {
    // The range starts one millisecond before the time asked for and runs up to now. It spans ten
    // one-minute candles although the limit is 5: a range cut to the limit would end at now -
    // 300_000.
    call: (exchange) => exchange.fetchOHLCV(symbol, '1m', now - 600_000, 5, { paginate: true }),
    dialogue: {
      [`GET /v1/markets/klines?resolution=1&symbol=BTC-USD-PERP&start_at=${now - 600_001}&end_at=${now}`]: {
        results: [],
      },
    },
    returns: [],
  },
  'deposits of one currency are found behind a page without any': {
    // Kind and currency are sorted out after a page arrives. The first page leaves nothing, but
    // its cursor must still be followed to reach d2; the second has no cursor and ends the search.
    call: (exchange) => exchange.fetchDeposits('USDC', undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /v1/transfers?page_size=100': {
        next: 'n',
        results: [{ id: 'w', kind: 'WITHDRAWAL', token: 'USDC' }],
      },
      'GET /v1/transfers?page_size=100&cursor=n': {
        results: [
          { id: 'd1', kind: 'DEPOSIT', token: 'ETH' },
          { id: 'd2', kind: 'DEPOSIT', token: 'USDC', amount: '5', status: 'COMPLETED' },
        ],
      },
    },
    returns: [{ id: 'd2', type: 'deposit', amount: 5, status: 'ok' }],
  },
  'a withdrawal went to the account outside': {
    call: (exchange) => exchange.fetchWithdrawals(),
    dialogue: {
      'GET /v1/transfers?page_size=5000': {
        results: [{ id: 'w', kind: 'WITHDRAWAL', account: '0x1', external_account: '0x2' }],
      },
    },
    returns: [{ id: 'w', address: '0x2', addressTo: '0x2' }],
  },
  'a short position counts its contracts above zero, and what it has cost is no collateral': {
    // Taking collateral out and putting it back gives each result that key, whether or not the
    // adapter set it. A size of '-2' becomes 2 contracts, and a liquidation price of '0' means
    // none.
    call: async (exchange) =>
      (await exchange.fetchPositions()).map(({ collateral, ...others }) => ({ ...others, collateral })),
    dialogue: {
      'GET /v1/positions': {
        results: ['2', '-2'].map((size) => ({
          market: 'BTC-USD-PERP',
          side: 'SHORT',
          size,
          cost: '-4000',
          leverage: '10',
          liquidation_price: size === '2' ? '0' : '32000',
        })),
      },
    },
    returns: [
      { contracts: 2, liquidationPrice: undefined },
      { symbol, side: 'short', contracts: 2, collateral: undefined, leverage: 10, liquidationPrice: 32000 },
    ],
  },
  'the text of an error counts before its code': {
    // The calls run one after the other so that each meets its own reply. In the second, the
    // message about the jwt outweighs the code NOT_FOUND. Returning the constructors lets one case
    // compare both errors.
    call: async (exchange) => [
      await exchange.fetchOrder('1').catch((error) => error.constructor),
      await exchange.fetchOrder('1').catch((error) => error.constructor),
    ],
    dialogue: {
      'GET /v1/orders/1': inTurn(
        { error: 40112 },
        { error: 'NOT_FOUND', message: 'missing or malformed jwt' },
      ),
    },
    returns: [PermissionDenied, AuthenticationError],
  },
});
