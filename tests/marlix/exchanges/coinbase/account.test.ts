/*
 * Runs the coinbase adapter through scripted conversations about markets, prices, balances,
 * addresses, transfers and conversions. The first `testAdapter` block starts without markets, so
 * most of its cases script the currency and product requests that fill them, built from the shared
 * raw records above it. The second block gets three ready markets and scripts just what a call
 * itself needs. Lists that come in pages are followed by cursor or by last id, and where an
 * account id is not given, the adapter first looks through the wallets for one.
 */
import {
  ArgumentsRequired,
  AuthenticationError,
  BadResponse,
  ExchangeError,
  InvalidAddress,
  InvalidNonce,
  NotSupported,
} from '../../../../marlix/base/errors.ts';
import { coinbase } from '../../../../marlix/exchanges/coinbase/index.ts';
import { inTurn, reply, testAdapter } from '../../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };

/**
 * CGLD is the exchange's own id for the coin known here as CELO, so results use the latter. NEW
 * has a rate but stands in neither list, which is why its expected currency has no type.
 */
const currencyRequests = {
  'GET /v2/currencies': { data: [{ id: 'USD', name: 'US Dollar', min_size: '0.01' }] },
  'GET /v2/currencies/crypto': {
    data: [
      { asset_id: 'a1', code: 'BTC', name: 'Bitcoin' },
      { asset_id: 'a2', code: 'CGLD', name: 'Celo' },
      { asset_id: 'a3', code: 'ETH', name: 'Ethereum' },
    ],
  },
  'GET /v2/exchange-rates': { data: { currency: 'USD', rates: { USD: '1', BTC: '0.0001', NEW: '2' } } },
};
/**
 * There is no opening price in the record, so it is worked out from the daily change: 60000 / (1 +
 * 25 / 100) = 48000.
 */
const spot = {
  product_id: 'BTC-USD',
  product_type: 'SPOT',
  base_currency_id: 'BTC',
  quote_currency_id: 'USD',
  base_increment: '0.00000001',
  price_increment: '0.01',
  price: '60000',
  price_percentage_change_24h: '25',
  alias_to: [],
};
/**
 * A future has no `base_currency_id`; its base comes from `contract_root_unit`. Together with
 * quote and expiry day this gives the symbol BTC/USD:USD-250328.
 */
const future = {
  product_id: 'BIT-28MAR25-CDE',
  product_type: 'FUTURE',
  quote_currency_id: 'USD',
  base_increment: '1',
  price_increment: '5',
  price: '61000',
  future_product_details: {
    contract_root_unit: 'BTC',
    contract_size: '0.01',
    contract_expiry: '2025-03-28T16:00:00Z',
    contract_expiry_type: 'EXPIRING',
  },
};
/**
 * Contracts of one root unit made here share their expiry day and so compete for one symbol. The
 * spread copies `future` shallowly, and `future_product_details` replaces the old object whole, so
 * the details have to be given in full.
 */
const twin = (name: string, contract_size: string, contract_root_unit = 'SOL') => ({
  ...future,
  product_id: `${name}-29MAY26-CDE`,
  future_product_details: {
    contract_root_unit,
    contract_size,
    contract_expiry: '2026-05-29T15:00:00Z',
    contract_expiry_type: 'EXPIRING',
  },
});
/**
 * The details leave out `contract_expiry`, and because they replace those of `future` no date
 * leaks in. The result is a swap with undefined `expiry` and no day in its symbol.
 */
const perpetual = {
  ...future,
  product_id: 'BTC-PERP-INTX',
  future_product_details: {
    contract_root_unit: 'BTC',
    contract_size: '1',
    contract_expiry_type: 'PERPETUAL',
  },
};
/**
 * This path serves cases with credentials and cases without. Spot and futures requests differ just
 * in the query behind it.
 */
const products = '/api/v3/brokerage/market/products';
/**
 * The perpetual is in both answers on purpose: a market met twice must still be listed once, as
 * the expected `ids` show.
 */
const futures = {
  [`GET ${products}?product_type=FUTURE`]: { products: [future, perpetual] },
  [`GET ${products}?contract_expiry_type=PERPETUAL&product_type=FUTURE`]: { products: [perpetual] },
};
/**
 * `type` can be set so that a vault may stand among the wallets.
 */
const account = (id: string, code: string, amount: string, type = 'wallet') => ({
  id,
  type,
  balance: { amount, currency: code },
});
/**
 * The sign of `amount` tells the direction: '1' came in, '-2' went out.
 */
const transaction = (id: string, type: string, amount: string) => ({
  id,
  type,
  amount: { amount, currency: 'BTC' },
});

testAdapter(coinbase, credentials, undefined, {
  'the balance adds up the wallets of all pages': {
    // The first `next_uri` has a stray ampersand that is gone from the next request, and an empty
    // one ends the loop. BTC is 1.1 from w1 plus 2.2 from w3, while the 5 in the vault is left
    // out. The sum is expected as 3.3, although adding the two as plain JavaScript numbers gives
    // 3.3000000000000003.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...currencyRequests,
      [`GET ${products}`]: { products: [spot] },
      ...futures,
      'GET /api/v3/brokerage/transaction_summary': { fee_tier: { taker_fee_rate: '0.002' } },
      'GET /v2/accounts?limit=100': {
        pagination: { next_uri: '/v2/accounts?&limit=100&starting_after=w2' },
        data: [account('w1', 'BTC', '1.1'), account('w2', 'CGLD', '0')],
      },
      'GET /v2/accounts?limit=100&starting_after=w2': {
        pagination: { next_uri: '' },
        data: [account('w3', 'BTC', '2.2'), account('w4', 'BTC', '5', 'vault')],
      },
    },
    headers: { 'cb-version': '2018-05-30', 'cb-access-key': 'key' },
    returns: { total: { BTC: 3.3, CELO: 0 }, BTC: { free: 3.3, used: 0 } },
  },
  'the price road needs no login and finds every market once': {
    settings: { apiKey: undefined, secret: undefined },
    // Without a key there is no fee request in the dialogue, and the markets carry preset taker
    // rates: 0.012 for spot and 0.0006 for the future.
    call: async (exchange) => {
      // Loading has to come before the tickers, because the product list is answered in turn: the
      // first answer has the spot pair alone, the second also the future.
      const markets = await exchange.loadMarkets();
      return { tickers: await exchange.fetchTickers(), markets, ids: exchange.ids };
    },
    dialogue: {
      ...currencyRequests,
      [`GET ${products}`]: inTurn({ products: [spot] }, { products: [spot, future] }),
      ...futures,
    },
    headers: { 'cb-version': '2018-05-30' },
    returns: {
      ids: ['BIT-28MAR25-CDE', 'BTC-PERP-INTX', 'BTC-USD'],
      markets: {
        'BTC/USD': { type: 'spot', taker: 0.012, precision: { price: 0.01 } },
        'BTC/USD:USD-250328': { type: 'future', contractSize: 0.01, taker: 0.0006 },
        'BTC/USD:USD': { type: 'swap', expiry: undefined },
      },
      tickers: {
        'BTC/USD': { last: 60000, open: 48000, percentage: 25 },
        'BTC/USD:USD-250328': { last: 61000 },
      },
    },
  },
  'of two futures of a coin for one day, the smaller one keeps the symbol': {
    // SOL with size 5 beats SLC with 100, and the loser takes its product id as symbol but keeps
    // base SOL. Position in the list does not matter: XRL comes before XRP and still loses, 10000
    // against 500. The changed answer must stand after `...futures`, since the later of two equal
    // keys wins in an object literal.
    call: async (exchange) => (await exchange.loadMarkets(), exchange.markets_by_id),
    settings: { apiKey: undefined, secret: undefined },
    dialogue: {
      ...currencyRequests,
      [`GET ${products}`]: { products: [] },
      ...futures,
      [`GET ${products}?product_type=FUTURE`]: {
        products: [
          twin('SOL', '5'),
          twin('SLC', '100'),
          twin('XRL', '10000', 'XRP'),
          twin('XRP', '500', 'XRP'),
        ],
      },
    },
    returns: {
      'SOL-29MAY26-CDE': [{ symbol: 'SOL/USD:USD-260529' }],
      'SLC-29MAY26-CDE': [{ symbol: 'SLC-29MAY26-CDE', base: 'SOL', contractSize: 100 }],
      'XRL-29MAY26-CDE': [{ symbol: 'XRL-29MAY26-CDE' }],
      'XRP-29MAY26-CDE': [{ symbol: 'XRP/USD:USD-260529', contractSize: 500 }],
    },
  },
  'a new address has its tag and network': {
    // The tag is found in `address_info` and not beside the outer address. It must not get lost
    // where many customers share an address. With `account_id` given, no wallet is looked up.
    call: (exchange) => exchange.createDepositAddress('XLM', { account_id: 'a1' }),
    dialogue: {
      'POST /v2/accounts/a1/addresses': {
        data: {
          address: 'GShared',
          address_info: { address: 'GShared', destination_tag: '77' },
          network: 'stellar',
        },
      },
    },
    returns: { address: 'GShared', tag: '77', network: 'XLM' },
  },
  'deposits of a coin stand among its transactions, those of ordinary money in a list': {
    // One deposit is wanted but 100 transactions are requested, because the limit can be applied
    // only after sorting out what is no deposit. Here t4 and t3 are of other types and t2 is
    // negative, so t1 remains; a page of one would have held t4 and given nothing. USD goes to the
    // `deposits` path instead.
    call: async (exchange) => [
      await exchange.fetchDeposits('BTC', undefined, 1, { account_id: 'a1' }),
      await exchange.fetchDeposits('USD', undefined, 1, { account_id: 'a2' }),
    ],
    dialogue: {
      ...currencyRequests,
      [`GET ${products}`]: { products: [spot] },
      ...futures,
      'GET /api/v3/brokerage/transaction_summary': {},
      'GET /v2/accounts/a1/transactions?limit=100': {
        data: [
          transaction('t4', 'unstaking_transfer', '4'),
          transaction('t3', 'advanced_trade_fill', '3'),
          transaction('t2', 'send', '-2'),
          transaction('t1', 'send', '1'),
        ],
      },
      'GET /v2/accounts/a2/deposits?limit=100': { data: [{ id: 'd1', resource: 'deposit' }] },
    },
    returns: [[{ id: 't1', amount: 1 }], [{ id: 'd1' }]],
  },
  'the older interface makes markets and prices of exchange rates': {
    settings: { options: { fetchMarkets: 'fetchMarketsV2', fetchTickers: 'fetchTickersV2' } },
    // The rates say how much one dollar buys, so a price is the inverse: 1 / 0.0001 = 10000 for
    // BTC and 1 / 2 = 0.5 for NEW. USD against itself makes no market.
    call: async (exchange) => [Object.keys(await exchange.loadMarkets()), await exchange.fetchTickers()],
    dialogue: currencyRequests,
    returns: [['BTC/USD', 'NEW/USD'], { 'BTC/USD': { last: 10000 }, 'NEW/USD': { last: 0.5 } }],
  },
  'spot markets load while the futures fail': {
    settings: { secret: undefined },
    // The pattern `?*` catches both futures requests and fails them, while the plain product path
    // still answers. A key without its secret does not count as a login, so no fee request is
    // scripted.
    call: async (exchange) => Object.keys(await exchange.loadMarkets()),
    dialogue: {
      ...currencyRequests,
      [`GET ${products}`]: { products: [spot] },
      [`GET ${products}?*`]: reply({ status: 500 }),
    },
    returns: ['BTC/USD'],
  },
  'currencies are ordinary money or coins, and teach the names of networks': {
    // `fetchCurrencies` has to run first, since the two lookups after it rest on what it learned.
    // A token on `ethereum` is told the network code ERC20.
    call: async (exchange) => [
      await exchange.fetchCurrencies(),
      exchange.networkIdToCode('ethereum', 'USDC'),
      exchange.networkIdToCode('celo', 'CELO'),
    ],
    dialogue: currencyRequests,
    returns: [{ USD: { type: 'fiat' }, CELO: { id: 'CGLD', type: 'crypto' }, NEW: {} }, 'ERC20', 'CELO'],
  },
});

/**
 * With these given, the cases below need no scripted currency or product requests.
 */
const markets = [
  { id: 'BTC-USD', symbol: 'BTC/USD' },
  { id: 'ETH-USD', symbol: 'ETH/USD' },
  { id: 'BIT-28MAR25-CDE', symbol: 'BTC/USD:USD-250328' },
];
/**
 * The ETH wallet is placed so that careless lookups fail: it is on the second page, after a vault
 * of the same currency. Its id has a slash, which must be sent as `%2F`, or it would split the
 * path in two. An empty `cursor` marks the last page.
 */
const accounts = {
  'GET /api/v3/brokerage/accounts?limit=250': {
    accounts: [{ uuid: 'a1', name: 'USD Wallet', active: true, currency: 'USD' }],
    cursor: 'c1',
  },
  'GET /api/v3/brokerage/accounts?limit=250&cursor=c1': {
    accounts: [
      { uuid: 'b3', name: 'ETH Vault', active: true, currency: 'ETH', type: 'ACCOUNT_TYPE_VAULT' },
      { uuid: 'a/2', name: 'ETH Wallet', active: true, currency: 'ETH', type: 'ACCOUNT_TYPE_CRYPTO' },
    ],
    cursor: '',
  },
};
/**
 * The outer amount includes the network fee: 0.4 + 0.1 = 0.5. A withdrawal therefore reports 0.4
 * with a fee of 0.1, whereas the ledger reports the 0.5 that left the account.
 */
const sent = {
  id: 't1',
  type: 'send',
  status: 'completed',
  created_at: '2025-01-01T00:00:00Z',
  amount: { amount: '-0.5', currency: 'ETH' },
  network: {
    hash: '0x1',
    transaction_amount: { amount: '0.4', currency: 'ETH' },
    transaction_fee: { amount: '0.1', currency: 'ETH' },
  },
  resource_path: '/v2/accounts/a2/transactions/t1',
};
/**
 * 'memo' is the tag and goes out as `destination_tag`; ERC20 goes out as `ethereum`.
 */
const withdrawal = (exchange: coinbase) =>
  exchange.withdraw('ETH', 0.4, '0xabc', 'memo', { network: 'ERC20' });

// Both withdrawal cases go through `accounts` first to find `a/2`. In the second the answer is an
// HTML page, so there is no id to report, and a result with an undefined id would look like a
// transfer that went through.
testAdapter(coinbase, credentials, markets, {
  'a withdrawal finds the wallet of its currency, even behind a vault on a later page, and names its network':
    {
      call: withdrawal,
      dialogue: { ...accounts, 'POST /v2/accounts/a%2F2/transactions': { data: sent } },
      body: {
        type: 'send',
        to: '0xabc',
        amount: '0.4',
        currency: 'ETH',
        destination_tag: 'memo',
        network: 'ethereum',
      },
      returns: { id: 't1', txid: '0x1', type: 'withdrawal', amount: 0.4, status: 'ok', fee: { cost: 0.1 } },
    },
  'a withdrawal without an id does not pass for one that was sent': {
    call: withdrawal,
    dialogue: { ...accounts, 'POST /v2/accounts/a%2F2/transactions': '<html></html>' },
    throws: new BadResponse(),
  },
  'a page of text does not pass for the last of the wallets': {
    // The first page is good and holds 1 BTC, yet that partial sum must not be returned once the
    // second page is unreadable. The message quotes the request and the text received. Here the
    // next page is known by `next_starting_after` instead of a `next_uri`.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /v2/accounts?limit=100': {
        pagination: { next_starting_after: 'w1' },
        data: [account('w1', 'BTC', '1')],
      },
      'GET /v2/accounts?limit=100&starting_after=w1': '<html></html>',
    },
    throws: new BadResponse(
      'coinbase got a page instead of an answer: GET https://api.coinbase.com/v2/accounts?limit=100&starting_after=w1 <html></html>',
    ),
  },
  'the type of account may be set for all calls': {
    settings: { options: { defaultType: 'future' } },
    // The call itself passes no type; the option alone moves it from the wallets to the futures
    // summary.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /api/v3/brokerage/cfm/balance_summary': {
        balance_summary: { cfm_usd_balance: { value: '500', currency: 'USD' } },
      },
    },
    returns: { USD: { total: 500 } },
  },
  'the newer accounts also tell what orders hold': {
    // Free is the available 1.5 and used is the hold of 0.5, so the total of 2 is their sum and
    // not a value from the answer.
    call: (exchange) => exchange.fetchBalance({ v3: true }),
    dialogue: {
      'GET /api/v3/brokerage/accounts?limit=250': {
        accounts: [
          {
            type: 'ACCOUNT_TYPE_CRYPTO',
            available_balance: { value: '1.5', currency: 'BTC' },
            hold: { value: '0.5', currency: 'BTC' },
          },
        ],
        cursor: '',
      },
    },
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 } },
  },
  'the ledger follows its pages': {
    // The `next_starting_after` of one page becomes `starting_after` of the next, and an answer
    // without `pagination` ends the loop. Signs turn into directions and amounts lose them: -0.5
    // is 0.5 `out`, 2 is 2 `in`. The raw type `buy` is told as a trade, `send` as a transaction.
    call: (exchange) =>
      exchange.fetchLedger('ETH', undefined, undefined, { paginate: true, account_id: 'a2' }),
    dialogue: {
      'GET /v2/accounts/a2/transactions?limit=100': {
        data: [sent],
        pagination: { next_starting_after: 't1' },
      },
      'GET /v2/accounts/a2/transactions?limit=100&starting_after=t1': {
        data: [{ ...sent, id: 't0', type: 'buy', amount: { amount: '2', currency: 'ETH' } }],
      },
    },
    returns: [
      { id: 't1', direction: 'out', amount: 0.5, type: 'transaction', account: 'a2', fee: { cost: 0.1 } },
      { id: 't0', direction: 'in', amount: 2, type: 'trade' },
    ],
  },
  'a currency without an account cannot be paid out': {
    // Both pages are scripted because EUR can be ruled out only after the last one. No deposit
    // request follows.
    call: (exchange) => exchange.deposit('EUR', 5, 'method'),
    dialogue: accounts,
    throws: new ExchangeError('coinbase deposit() could not find account id for EUR'),
  },
  'an account that the exchange does not have does not pass for the main one': {
    // An unknown type must fail before any request, as falling back to the main wallets would give
    // a plausible but wrong balance.
    call: (exchange) => exchange.fetchBalance({ type: 'earn' }),
    dialogue: {},
    throws: new NotSupported('coinbase fetchBalance() does not support the type earn'),
  },
  'a deposit address is looked for in the wallet of its coin': {
    // The two addresses have the same label, so the network alone tells them apart: ERC20 stands
    // for `ethereum` and picks 0xabc, not 0xdef.
    call: (exchange) => exchange.fetchDepositAddress('ETH', { network: 'ERC20' }),
    dialogue: {
      ...accounts,
      'GET /v2/accounts/a%2F2/addresses': {
        data: [
          { address: '0xabc', network: 'ethereum', address_label: 'ETH address' },
          { address: '0xdef', network: 'base', address_label: 'ETH address' },
        ],
      },
    },
    returns: { address: '0xabc', currency: 'ETH', network: 'ERC20' },
  },
  'networks have names of their own': {
    // The answer lists the networks in the reverse of the order asked for, so taking the first
    // address or going by position would fail. `Promise.all` keeps the order of its input, which
    // lets the results be compared one by one.
    call: (exchange) =>
      Promise.all(
        ['BASE', 'MATIC', 'ARBONE', 'OP'].map((network) =>
          exchange.fetchDepositAddress('ETH', { account_id: 'a2', network }),
        ),
      ),
    dialogue: {
      'GET /v2/accounts/a2/addresses': {
        data: ['optimism', 'arbitrum', 'polygon', 'base'].map((network) => ({
          address: `0x-${network}`,
          network,
          address_label: 'ETH address',
        })),
      },
    },
    returns: [
      { address: '0x-base', network: 'BASE' },
      { address: '0x-polygon', network: 'MATIC' },
      { address: '0x-arbitrum', network: 'ARBONE' },
      { address: '0x-optimism', network: 'OP' },
    ],
  },
  'one that names no currency is that of its account, and of no other': {
    // The address has no label, so its currency has to come from the account: `a/2` is the ETH
    // wallet. The second call asks for BTC with that same account and must fail. Its error is
    // caught and reduced to its name, so that both outcomes fit in one expected list.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('ETH'),
      await exchange.fetchDepositAddress('BTC', { account_id: 'a/2' }).catch(({ name }) => name),
    ],
    dialogue: {
      ...accounts,
      'GET /v2/accounts/a%2F2/addresses': { data: [{ address: '0xabc', network: 'ethereum' }] },
    },
    returns: [{ address: '0xabc', currency: 'ETH', network: 'ERC20' }, 'InvalidAddress'],
  },
  'deposit addresses stand by network': {
    // The key is the exchange's own network name, `bitcoin`, and the currency is read from the
    // label.
    call: (exchange) => exchange.fetchDepositAddressesByNetwork('BTC', { account_id: 'a2' }),
    dialogue: {
      'GET /v2/accounts/a2/addresses': {
        data: [{ address: 'bc1q', network: 'bitcoin', address_label: 'BTC address' }],
      },
    },
    returns: { bitcoin: { address: 'bc1q', currency: 'BTC' } },
  },
  'but never one of another network': {
    // The account has an address and the currency fits, but its network is `bitcoin`. A wrong
    // network counts as no address at all.
    call: (exchange) => exchange.fetchDepositAddress('BTC', { account_id: 'a2', network: 'ERC20' }),
    dialogue: {
      'GET /v2/accounts/a2/addresses': {
        data: [{ address: 'bc1q', network: 'bitcoin', address_label: 'BTC address' }],
      },
    },
    throws: new InvalidAddress(),
  },
  'a conversion is not asked for without its second currency': {
    // One currency is given and the other is not; the empty dialogue demands that this is noticed
    // before a request.
    call: (exchange) => exchange.fetchConvertTrade('c1', 'BTC'),
    dialogue: {},
    throws: new ArgumentsRequired('coinbase fetchConvertTrade() requires a toCode parameter'),
  },
  'a conversion that was canceled is an error that tells nothing but the reason': {
    // The request itself succeeds, so the failure shows only in `status`. The message keeps the
    // reason's text and drops `error_metadata` and `source`, which hold personal details that
    // would otherwise end up wherever errors are logged.
    call: (exchange) => exchange.createConvertTrade('c1', 'USDC', 'EUR', 1),
    dialogue: {
      'POST /api/v3/brokerage/convert/trade/c1': {
        trade: {
          id: 'c1',
          status: 'TRADE_STATUS_CANCELED',
          cancellation_reason: {
            message: 'Limit exceeded',
            error_metadata: { suggested_pm_obfuscated_name: 'Ada *1234' },
          },
          source: { fedwire: { account_holder: { legal_name: 'Ada' } } },
        },
      },
    },
    throws: new ExchangeError('coinbase createConvertTrade() was canceled: {"message":"Limit exceeded"}'),
  },
  'an answer without an id is no conversion': {
    // An empty `trade` has neither a status nor an id. Without this check the caller would get a
    // conversion that cannot be looked up later.
    call: (exchange) => exchange.createConvertTrade('c1', 'USDC', 'EUR', 1),
    dialogue: { 'POST /api/v3/brokerage/convert/trade/c1': { trade: {} } },
    throws: new BadResponse(),
  },
  'candles reach back from the wanted end': {
    // The 500 wanted candles are cut to 300: from 1734620400 to 1735700400 there are 1,080,000
    // seconds, or 300 hours. `until` is given in milliseconds and sent in seconds. The fields are
    // put in the order time, open, high, low, close, volume.
    call: (exchange) => exchange.fetchOHLCV('BTC/USD', '1h', undefined, 500, { until: 1735700400000 }),
    dialogue: {
      [`GET ${products}/BTC-USD/candles?granularity=ONE_HOUR&start=1734620400&end=1735700400`]: {
        candles: [{ start: '1735696800', low: '1', high: '4', open: '2', close: '3', volume: '5' }],
      },
    },
    returns: [[1735696800000, 2, 4, 1, 3, 5]],
  },
  'a ticker is the last trade between the best prices': {
    // The trade has an empty `bid` of its own, which must not hide the `best_bid` of 59999 beside
    // the list.
    call: (exchange) => exchange.fetchTicker('BTC/USD'),
    dialogue: {
      [`GET ${products}/BTC-USD/ticker?limit=1`]: {
        trades: [{ product_id: 'BTC-USD', price: '60000', time: '2025-01-01T00:00:00Z', bid: '' }],
        best_bid: '59999',
        best_ask: '60001',
      },
    },
    returns: { symbol: 'BTC/USD', last: 60000, bid: 59999, ask: 60001, timestamp: 1735689600000 },
  },
  'a public trade names the side of the maker': {
    // The raw side is that of the order resting in the book. The adapter reports the taker, who
    // stands opposite, so BUY becomes `sell`.
    call: (exchange) => exchange.fetchTrades('BTC/USD'),
    dialogue: {
      [`GET ${products}/BTC-USD/ticker?limit=1000`]: {
        trades: [{ trade_id: 't1', product_id: 'BTC-USD', price: '60000', size: '1', side: 'BUY' }],
      },
    },
    returns: [{ id: 't1', side: 'sell' }],
  },
  'dated futures are asked for as futures': {
    // The symbol has to be turned into its product id, and `product_type=FUTURE` is added since
    // the market is a contract.
    call: (exchange) => exchange.fetchTickers(['BTC/USD:USD-250328']),
    dialogue: {
      [`GET ${products}?product_ids=BIT-28MAR25-CDE&product_type=FUTURE`]: { products: [future] },
    },
    returns: { 'BTC/USD:USD-250328': { last: 61000 } },
  },
  'several symbols repeat the key of their ids': {
    // A list is sent by repeating `product_ids`, without commas or indexes, and a symbol given
    // twice is not filtered out. The result is keyed by symbol and has one entry.
    call: (exchange) => exchange.fetchBidsAsks(['BTC/USD', 'BTC/USD']),
    dialogue: {
      'GET /api/v3/brokerage/best_bid_ask?product_ids=BTC-USD&product_ids=BTC-USD': {
        pricebooks: [
          { product_id: 'BTC-USD', bids: [{ price: '1', size: '2' }], asks: [{ price: '3', size: '4' }] },
        ],
      },
    },
    returns: { 'BTC/USD': { bid: 1, bidVolume: 2, ask: 3, askVolume: 4 } },
  },
  'an error is read from a list': {
    // The class follows from the `id` inside the first entry, while the message carries the whole
    // answer.
    call: (exchange) => exchange.fetchPortfolios(),
    dialogue: {
      'GET /api/v3/brokerage/portfolios': reply({ status: 401, body: { errors: [{ id: 'invalid_token' }] } }),
    },
    throws: new AuthenticationError('coinbase {"errors":[{"id":"invalid_token"}]}'),
  },
  'or from its description': {
    // The code 'new' says nothing useful, so the class has to be found from the words of
    // `error_description`.
    call: (exchange) => exchange.fetchPortfolios(),
    dialogue: {
      'GET /api/v3/brokerage/portfolios': {
        error: 'new',
        error_description: 'The request timestamp expired',
      },
    },
    throws: new InvalidNonce(),
  },
});
