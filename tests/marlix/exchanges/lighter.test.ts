/*
 * Checks the transactions that the lighter adapter signs and how it reads accounts, orders, trades
 * and candles, against scripted answers. The signing module echoes its arguments, so an expected
 * transaction is written as its argument array. The first group starts from a wallet's private
 * key, with which an API key must be registered before an order can be signed; the second has API
 * keys at hand. Transactions share one endpoint and are answered in turn, so their order is tested
 * as well.
 */
import {
  BadRequest,
  BadResponse,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { lighter } from '../../../marlix/exchanges/lighter/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';
import { lighterClients, lighterOptions } from '../standInModules/index.ts';

// The wallet's address and signatures were made with ethers.
const privateKey = `0x${'0123456789abcdef'.repeat(4)}`;
/**
 * Written in mixed case here; the lookup of the wallet's accounts expects it in lower case.
 */
const wallet = '0xFCAd0B19bB29D4674531d6f115237E16AfCE377c';
/**
 * The array ends with the nonce 5, the key index 254 and the account 7, the same tail as in the
 * other transactions. The wallet's signature is fixed text, so a change to a value that it covers
 * needs a new signature.
 */
const registration = {
  ChangePubKey: ['new-public-key', 1, 5, 254, 7],
  L1Sig:
    '0x0f7e6936038c5f3b21dbfe66c2dcaf1aa8ecc71852b9f5e992ca575acb5ea4343871f409fb79b756885ff639244f1cfdd85f5d4cbaebcf513a900070df9b61101b',
};
/**
 * Uses nonce 6, the one after the registration. The leading 99 is the account that the cases set
 * as integratorAccountIndex.
 */
const approval = {
  ApproveIntegrator: [99, 1000, 1000, 1000, 1000, now + 315_360_000, 1, 6, 254, 7],
  L1Sig:
    '0x4a1572b0b61414a5cd62ef350d5fa8c3563ccfe0b568e53ef769eca087760b134e4f56d3e2275e3c5c4712b84bf245045303dd75e6776b42edf3243cae533ffc1b',
};

const symbol = 'ETH/USDC:USDC';
/**
 * Two decimals each: an amount of 1 is signed as 100 and a price of 2.5 as 250.
 */
const ofEther = { size_decimals: 2, price_decimals: 2, quote_multiplier: 10000 };
/**
 * What the adapter reads to load currencies and markets. Perpetual and spot markets stand in
 * separate lists. A case whose whole dialogue is this catalogue may load markets but has no answer
 * for a transaction.
 */
const catalogue = {
  'GET /api/v1/assetDetails': {
    asset_details: [
      { asset_id: 1, symbol: 'ETH', decimals: 8 },
      { asset_id: 3, symbol: 'USDC', decimals: 6 },
    ],
  },
  'GET /api/v1/orderBookDetails': {
    order_book_details: [{ market_id: 0, market_type: 'perp', symbol: 'ETH', status: 'active', ...ofEther }],
    spot_order_book_details: [
      { market_id: 2048, market_type: 'spot', symbol: 'ETH/USDC', supported_size_decimals: 4 },
    ],
  },
};
const MINUTE = 60_000;
const candlesBetween = (start: number, end: number) =>
  `GET /api/v1/candles?market_id=0&count_back=0&resolution=1m&start_timestamp=${start}&end_timestamp=${end}`;
/**
 * One number for each expected request. Registration and approval take these nonces from the
 * server, whereas the orders below are numbered from the clock.
 */
const nextNonces = (...nonces: number[]) => ({
  'GET /api/v1/nextNonce?account_index=7&api_key_index=254': inTurn(...nonces.map((nonce) => ({ nonce }))),
});

/** The answer to a transaction that must be this one; the stand-in module signs by echoing its arguments. */
function transaction(info: Dict, body: Dict = { code: 200 }) {
  // Brackets, braces and dots of the JSON are escaped, or the expression would read an argument
  // list as a character class. The line breaks on both sides tie the match to the whole form
  // field, so a surplus argument fails too.
  const text = JSON.stringify(info).replace(/[[\]{}.]/g, '\\$&');
  // Code 200 is the word of success. A case passes another code for a refusal, or an empty body
  // for an answer that confirms nothing.
  return reply({ expects: { body: new RegExp(`name="tx_info"\r\n\r\n${text}\r\n`) }, body });
}
const sends = (...transactions: unknown[]) => ({
  ...catalogue,
  'POST /api/v1/sendTx': inTurn(...transactions),
});

/** A good-till-time purchase of 1 at 2.5 with the client id 1. */
const purchase = (integrator: number[], nonce = now) => ({
  CreateOrder: [0, 1, 100, 250, 0, 0, 1, 0, 0, -1, ...integrator, 1, nonce, 254, 7],
});
/**
 * Matches the purchase above: 1 becomes 100, 2.5 becomes 250, and the client id '1' becomes a
 * number.
 */
const buy = (exchange: lighter) =>
  exchange.createOrder(symbol, 'limit', 'buy', 1, 2.5, { clientOrderId: '1' });
/**
 * The given options are spread last, so even an explicit undefined replaces the account index 7.
 */
const ofWallet = (options: Dict = {}) => ({
  privateKey,
  options: { ...lighterOptions, accountIndex: 7, ...options },
});

testAdapter(lighter, ofWallet(), undefined, {
  'reading with the key of the wallet registers nothing': {
    // With no account index set, the account is looked up by the wallet's address. The dialogue
    // answers neither a nonce request nor a transaction, so a registration would fail here. The
    // two entries add up: 100 + 50 in total, 80 + 50 free, and the difference of 20 is used.
    call: async (exchange) => ({ balance: await exchange.fetchBalance(), markets: exchange.markets }),
    settings: ofWallet({ accountIndex: undefined }),
    dialogue: {
      ...catalogue,
      [`GET /api/v1/accountsByL1Address?l1_address=${wallet.toLowerCase()}`]: {
        sub_accounts: [{ index: 7 }],
      },
      'GET /api/v1/account?by=index&value=7': {
        accounts: [
          { collateral: '100', available_balance: '80' },
          { collateral: '50', available_balance: '50' },
        ],
      },
    },
    returns: {
      balance: { USDC: { total: 150, free: 130, used: 20 } },
      markets: {
        [symbol]: { id: '0', linear: true, active: true, precision: { price: 0.01 } },
        'ETH/USDC': { id: '2048', spot: true, precision: { amount: 0.0001 } },
      },
    },
  },
  'nor does it beside an API key at another index': {
    // The one stored key is at index 5, not at the 254 used elsewhere. Its presence must not set
    // off a registration while markets are merely loaded.
    call: (exchange) => exchange.loadMarkets(),
    settings: ofWallet({ auths: { 7: { 5: { lighterPrivateKey: 'key-of-five' } } } }),
    dialogue: catalogue,
  },
  'the first orders share one new key and one approval, and then pay the integrator': {
    call: async (exchange) => {
      // Both orders start before a key exists, so they must wait for the same registration. If
      // each registered its own key, there would be more than the four scripted transactions, and
      // the later key would replace the earlier at the same index.
      await Promise.all([buy(exchange), buy(exchange)]);
      // The client made last holds the newly generated key, not that of the wallet.
      return lighterClients().at(-1);
    },
    settings: ofWallet({ integratorAccountIndex: 99 }),
    dialogue: {
      ...nextNonces(5, 6),
      ...sends(
        transaction(registration),
        transaction(approval),
        ...[0, 1].map(() =>
          reply({ expects: { body: /"CreateOrder":.*,99,1000,1000,/ }, body: { code: 200 } }),
        ),
      ),
    },
    returns: ['https://mainnet.zklighter.elliot.ai', 'new-private-key', 304, 254, 7],
  },
  'after a refused approval the very first order goes without the fee': {
    call: buy,
    settings: ofWallet({ integratorAccountIndex: 99 }),
    dialogue: {
      ...nextNonces(5, 6),
      ...sends(
        transaction(registration),
        transaction(approval, { code: 21500 }),
        transaction(purchase([0, 0, 0])),
      ),
    },
    returns: { clientOrderId: '1', side: 'buy', timeInForce: 'GTC' },
  },
  'a key whose registration was not confirmed signs nothing': {
    // The first registration is answered without a code, so the first order ends in BadResponse
    // and is never sent. The second call must start afresh: it asks for a nonce again, gets 5 once
    // more, registers, and then sends its order. Catching the error and keeping its class lets one
    // array show both outcomes.
    call: async (exchange) => [await buy(exchange).catch((error) => error.constructor), await buy(exchange)],
    dialogue: {
      ...nextNonces(5, 5),
      ...sends(transaction(registration, {}), transaction(registration), transaction(purchase([0, 0, 0]))),
    },
    returns: [BadResponse, { symbol }],
  },
  'an order that is refused here replaces no key': {
    // The check has to come before the registration. Otherwise a refused order would already have
    // changed the key on the account.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 2.5, { timeInForce: 'FOK' }),
    dialogue: catalogue,
    throws: new NotSupported(),
  },
});

/**
 * The accounts use different key indices, so a mix-up of account or key shows in the token.
 */
const auths = {
  7: { 254: { lighterPrivateKey: 'the-api-key' } },
  8: { 3: { lighterPrivateKey: 'key-of-three' } },
};
/**
 * Gives the wallet's address without its private key; transactions are signed with the stored API
 * keys.
 */
const withApiKey = (options: Dict = {}) => ({
  walletAddress: wallet,
  options: { ...lighterOptions, accountIndex: 7, auths, ...options },
});
/**
 * One order inside a group. ReduceOnly repeats IsAsk because here the entry is the purchase and
 * the exits are the sales, so this helper fits groups that open with a buy.
 */
const member = (
  BaseAmount: number,
  Price: number,
  IsAsk: number,
  Type: number,
  TimeInForce: number,
  TriggerPrice: number,
  OrderExpiry: number,
) => ({
  MarketIndex: 0,
  ClientOrderIndex: 0,
  BaseAmount,
  Price,
  IsAsk,
  Type,
  TimeInForce,
  ReduceOnly: IsAsk,
  TriggerPrice,
  OrderExpiry,
});

testAdapter(lighter, withApiKey(), undefined, {
  'attached exits are signed in one group, as reducing sales': {
    // An amount of 0.125 is cut to 12 hundredths. The exits carry the amount 0 instead of
    // repeating it. The stop is a market order with the price 190 and the trigger 200; the profit
    // exit names no price and takes its trigger, 300, for both. The caller's expiry applies to the
    // entry alone.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 0.125, 2.5, {
        orderExpiry: now + 1000,
        stopLoss: { triggerPrice: 2, type: 'market', price: 1.9 },
        takeProfit: { triggerPrice: 3 },
      }),
    dialogue: sends(
      transaction({
        CreateGroupedOrders: [
          3,
          [
            member(12, 250, 0, 0, 1, 0, now + 1000),
            member(0, 190, 1, 2, 0, 200, 0),
            member(0, 300, 1, 5, 1, 300, -1),
          ],
          3,
          1,
          now,
          254,
          7,
        ],
      }),
    ),
  },
  'a stop order comes back with its trigger as a price': {
    // In floating point 2.05 × 100 is 204.99999999999997, so cutting the plain product would sign
    // 204 in place of 205. The price of 2 lies below the trigger, as a sale needs.
    call: (exchange) =>
      exchange.createOrder(symbol, 'market', 'sell', 1, 2, { triggerPrice: 2.05, clientOrderId: 9 }),
    dialogue: sends(
      transaction({ CreateOrder: [0, 9, 100, 200, 1, 2, 0, 0, 205, 0, 0, 0, 0, 1, now, 254, 7] }),
    ),
    returns: { type: 'market', side: 'sell', triggerPrice: 2.05, stopLossPrice: 2.05 },
  },
  'an exit at the market may be filled 5 % beyond its trigger, if the caller names no price': {
    // Exits trade against the entry. After a buy the stop sells, down to 2 × 0.95 = 1.90; after a
    // sell it buys, up to 2 × 1.05 = 2.10. The profit exit is not a market order and keeps its
    // trigger as the price.
    call: async (exchange) => {
      // createOrderRequest is used without awaiting, so the markets must be there beforehand.
      await exchange.loadMarkets();
      const exits = { stopLoss: { triggerPrice: 2, type: 'market' }, takeProfit: { triggerPrice: 3 } };
      return (['buy', 'sell'] as const).map((side) => {
        // The first element is the entry; the rest are its exits.
        const [, ...orders] = exchange.createOrderRequest(symbol, 'limit', side, 1, 2.5, exits);
        return orders.map((order) => order.avg_execution_price);
      });
    },
    dialogue: catalogue,
    returns: [
      [190, 300],
      [210, 300],
    ],
  },
  'an order that waits, and then goes at the market, has a price beyond its trigger': {
    // The price equals the trigger, which leaves a sale no room to fill below it. Creating and
    // editing must both refuse this before a transaction is sent.
    call: async (exchange) => {
      const terms = [symbol, 'market', 'sell', 1, 2, { triggerPrice: 2 }] as const;
      const orders = [exchange.createOrder(...terms), exchange.editOrder('55', ...terms)];
      return Promise.all(orders.map((order) => order.catch((error) => error.constructor)));
    },
    dialogue: catalogue,
    returns: [InvalidOrder, InvalidOrder],
  },
  'the amount of an exit is not cut down to 0': {
    // With two decimals, 0.001 is a tenth of the smallest unit and would be cut to 0. That is the
    // amount which attached exits carry on purpose, so it must not arise from rounding.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'sell', 0.001, 2, { stopLossPrice: 2.05 }),
    dialogue: catalogue,
    throws: new InvalidOrder(),
  },
  'an edit pays no integrator while the fee is off; nonces grow within a millisecond': {
    // Although an integrator is set, its three fields stay 0. The cancel goes by the client id 77,
    // not by the '55' passed first. Both calls fall into the same millisecond, so the second nonce
    // is now + 1; a repeated one would clash with the first.
    call: async (exchange) => {
      await exchange.editOrder('55', symbol, 'limit', 'buy', 1, 2.5);
      await exchange.cancelOrder('55', symbol, { clientOrderId: 77 });
    },
    settings: withApiKey({ integratorAccountIndex: 99, builderFee: false }),
    dialogue: sends(
      transaction({ ModifyOrder: [0, 55, 100, 250, 0, 0, 0, 0, 1, now, 254, 7] }),
      transaction({ CancelOrder: [0, 77, 1, now + 1, 254, 7] }),
    ),
  },
  'a timeout of 0 ends the countdown': {
    // The time is signed as 0 and not as now + 0, which would be a moment like any other.
    call: (exchange) => exchange.cancelAllOrdersAfter(0),
    settings: withApiKey(),
    dialogue: sends(transaction({ CancelAllOrders: [2, 0, 1, now, 254, 7] })),
  },
  'an id that no number holds would name another order': {
    // This is 2^53 + 1. As a JavaScript number it turns into 9007199254740992, a different id.
    call: (exchange) => exchange.cancelOrder('9007199254740993', symbol),
    dialogue: catalogue,
    throws: new BadRequest(),
  },
  'a refusal raises the class of its code': {
    call: buy,
    dialogue: sends({ code: 21739, msg: 'no' }),
    throws: new InsufficientFunds('lighter {"code":21739,"msg":"no"}'),
  },
  'a private read carries the token of the account and key that the call names': {
    // The limit of 500 is lowered to 100, and the token is that of key 3 on account 8, valid for
    // 28,800 seconds. Account 8 is the bidder, so the side is buy and the order 11. As the maker
    // was not the seller, the bidder is the maker and pays the maker fee: 3000 × 20 / 1,000,000 =
    // 0.06.
    call: (exchange) => exchange.fetchMyTrades(symbol, undefined, 500, { account_index: 8, apiKeyIndex: 3 }),
    dialogue: {
      ...catalogue,
      'GET /api/v1/trades?sort_by=timestamp&limit=100&account_index=8&market_id=0': {
        trades: [
          {
            market_id: 0,
            ask_account_id: 1,
            bid_account_id: 8,
            ask_id: 10,
            bid_id: 11,
            is_maker_ask: false,
            usd_amount: '3000',
            taker_fee: 200,
            maker_fee: 20,
          },
        ],
      },
    },
    headers: { authorization: `token:${Math.floor(now / 1000) + 28800}:3:8` },
    returns: [
      { symbol, side: 'buy', order: '11', takerOrMaker: 'maker', fee: { cost: 0.06, currency: 'USDC' } },
    ],
  },
  'whole histories of past orders and of candles come page by page': {
    // The orders follow next_cursor until an answer has none, and are returned oldest first. The
    // candles go by windows of time, each starting where the last one ended; an empty first window
    // must not end the search, since later ones may hold candles.
    call: async (exchange) => [
      await exchange.fetchClosedOrders(symbol, now - 9000, undefined, { paginate: true }),
      await exchange.fetchOHLCV(symbol, '1m', now - 500 * MINUTE, undefined, { paginate: true }),
    ],
    dialogue: {
      ...catalogue,
      'GET /api/v1/accountInactiveOrders?market_id=0&account_index=7&limit=100': {
        next_cursor: 'c2',
        orders: [{ order_id: '2', timestamp: Math.floor(now / 1000) - 1 }],
      },
      'GET /api/v1/accountInactiveOrders?market_id=0&account_index=7&limit=100&cursor=c2': {
        orders: [{ order_id: '1', timestamp: Math.floor(now / 1000) - 2 }],
      },
      [candlesBetween(now - 500 * MINUTE, now - MINUTE - 1)]: {},
      [candlesBetween(now - MINUTE - 1, now + 498 * MINUTE - 1)]: {},
    },
    returns: [[{ id: '1' }, { id: '2' }], []],
  },
  'money moves in units of its currency, from swap as from perp': {
    // USDC has 6 decimals and ETH 8, so 1.5 becomes 1,500,000, 25 becomes 25,000,000, and 0.01 ETH
    // becomes 1,000,000. The transfer names account 7 itself as the receiver, going from 0 for
    // swap to 1 for spot. The wallet is accepted in lower case too.
    call: async (exchange) => {
      await exchange.transfer('USDC', 1.5, 'swap', 'spot');
      await exchange.reduceMargin(symbol, 25);
      return exchange.withdraw('ETH', 0.01, wallet.toLowerCase());
    },
    dialogue: sends(
      transaction({ Transfer: [7, 3, 0, 1, 1500000, 0, `0x${'0'.repeat(30)}`, 1, now, 254, 7] }),
      transaction({ UpdateMargin: [0, 25000000, 0, 1, now + 1, 254, 7] }),
      transaction({ Withdraw: [1, 0, 1000000, 1, now + 2, 254, 7] }),
    ),
    returns: { type: 'withdrawal', currency: 'ETH' },
  },
  'an unknown account is not taken for spot': {
    // A lookup that fell back to one of the two known accounts would move money the caller did not
    // mean.
    call: (exchange) => exchange.transfer('USDC', 1, 'funding', 'swap'),
    dialogue: catalogue,
    throws: new BadRequest(),
  },
  'a withdrawal goes to no other wallet': {
    // The signed withdrawal has no field for an address, as the case above shows, so another
    // address would be ignored silently. The refusal comes before any request.
    call: (exchange) => exchange.withdraw('USDC', 1, `0x${'12'.repeat(20)}`),
    dialogue: {},
    throws: new InvalidAddress(),
  },
  'a withdrawal is not done without the word of success': {
    // The answer has no code. Returning a withdrawal here would report as done what nobody
    // confirmed.
    call: (exchange) => exchange.withdraw('USDC', 1, ''),
    dialogue: sends({}),
    throws: new BadResponse(),
  },
  'leverage is set in ten-thousandths and read in percent': {
    // Leverage 3 is sent as 10,000 / 3, cut to 3333. The position gives its margin fraction in
    // percent, so '2.50' means 100 / 2.5 = 40. The sign of -1 makes the side short, while the
    // contracts stay positive.
    call: async (exchange) => {
      await exchange.setLeverage(3, symbol, { marginMode: 'isolated' });
      return exchange.fetchPosition(symbol);
    },
    dialogue: {
      ...sends(transaction({ UpdateLeverage: [0, 3333, 1, 1, now, 254, 7] })),
      'GET /api/v1/account?by=index&value=7': {
        accounts: [
          {
            positions: [
              { market_id: 0, sign: -1, position: '2', initial_margin_fraction: '2.50', margin_mode: 1 },
            ],
          },
        ],
      },
    },
    returns: { side: 'short', contracts: 2, leverage: 40, marginMode: 'isolated' },
  },
});
