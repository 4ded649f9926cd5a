/*
 * Checks the bitstamp adapter against written dialogues of requests and answers. The first group
 * reads its markets from an answer; the second starts with three fixed ones. Time and nonce are
 * fixed, so the expected signatures can be computed here. Where one address is asked several
 * times, inTurn holds the answers in the order of the calls, so those calls have to be awaited one
 * after another. The records in movements serve both the own trades and the ledger.
 */
import { createHmac } from 'node:crypto';
import {
  AuthenticationError,
  BadRequest,
  BadResponse,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { bitstamp } from '../../../marlix/exchanges/bitstamp/index.ts';
import { inTurn, now, outcomeOf, reply, testAdapter } from '../harness.ts';

/**
 * The uuid supplies the nonce of the signature; a random one would make the signed text differ
 * from run to run.
 */
const credentials = { apiKey: 'key', secret: 'secret', uuid: () => 'nonce' };
/**
 * The perpetual has the same two currencies as BTC/USD, which lets the cases show that a fill is
 * put down to the right one of them.
 */
const markets = [
  { id: 'btcusd', symbol: 'BTC/USD' },
  { id: 'xrpeur', symbol: 'XRP/EUR' },
  { id: 'btcusd-perp', symbol: 'BTC/USD:USD' },
];
/**
 * Shared by three markets below. Two counter decimals give USD a precision of 0.01, but a
 * tick_size of its own decides the price step of a market.
 */
const listed = {
  base_currency: 'BTC',
  counter_currency: 'USD',
  base_decimals: 8,
  counter_decimals: 2,
  trading: 'Enabled',
};
/**
 * The exchange counts in seconds, now in milliseconds.
 */
const seconds = Math.floor(now / 1000);
/**
 * There is no zone in this text; it is read as UTC, and the microseconds are cut to 123 ms.
 */
const datetime = '2025-01-01 10:00:00.123456';
/**
 * Currencies are keys here, and a joined key such as btc_usd holds the price. '0E-8' is a zero, so
 * the second record moves no BTC. Only the third has an order, and its number is 77, not the 78 of
 * the other side.
 */
const movements = [
  { id: 1, type: '0', datetime, fee: '0.00', usd: 0, btc: '0.50000000', btc_usd: '0.00' },
  { id: 2, type: '1', datetime, fee: '3', usd: '-20.00', btc: '0E-8', btc_usd: '0.00' },
  {
    id: 3,
    type: '2',
    datetime,
    fee: '0.4',
    usd: '100',
    btc: '-0.25',
    btc_usd: '400',
    order_id: 77,
    self_trade: true,
    self_trade_order_id: 78,
  },
];

/**
 * Fits POST requests with a body: the parts follow each other without separators, the content type
 * stands before the nonce, and the body comes last. The path is relative to /api/v2/ and needs its
 * closing slash.
 */
const signature = (path: string, body: string) =>
  createHmac('sha256', 'secret')
    .update(
      `BITSTAMP keyPOSTwww.bitstamp.net/api/v2/${path}application/x-www-form-urlencodednonce${now}v2${body}`,
    )
    .digest('hex');

testAdapter(bitstamp, credentials, undefined, {
  'one answer gives markets and currencies; a market of an unknown kind does not replace a spot market': {
    // The third market has the currencies of the first, so it would take over BTC/USD if its
    // unknown kind were read as spot. '10.0 USD' gives the least cost 10, and the names of the
    // currencies come from the description.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: {
      'GET /api/v2/markets/': reply({
        body: [
          {
            ...listed,
            market_symbol: 'btcusd',
            market_type: 'SPOT',
            minimum_order_value: '10.0 USD',
            description: 'Bitcoin / Dollar',
          },
          {
            ...listed,
            market_symbol: 'btcusd-perp',
            market_type: 'PERPETUAL',
            payoff_type: 'Inverse',
            contract_size: '10',
            tick_size: '0.5',
          },
          { ...listed, market_symbol: 'btcusd-x', market_type: 'NEW' },
        ],
      }),
    },
    returns: [
      {
        'BTC/USD': { id: 'btcusd', spot: true, active: true, limits: { cost: { min: 10 } } },
        'BTC/USD:USD': {
          type: 'swap',
          linear: false,
          inverse: true,
          contractSize: 10,
          precision: { price: 0.5 },
        },
      },
      {
        USD: { name: 'Dollar', type: 'fiat', precision: 0.01, limits: { cost: { min: 10 } } },
        BTC: { type: 'crypto' },
      },
    ],
  },
});

testAdapter(bitstamp, credentials, markets, {
  'a POST without fields signs a body that says nothing': {
    // The placeholder has to be sent as well as signed, or the signature would not match the body.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'POST /api/v2/account_balances/': [{ currency: 'btc', available: '1', reserved: '0.5', total: '1.5' }],
    },
    body: 'foo=bar',
    headers: {
      'x-auth': 'BITSTAMP key',
      'x-auth-timestamp': `${now}`,
      'x-auth-signature': signature('account_balances/', 'foo=bar'),
    },
    returns: { BTC: { free: 1, used: 0.5, total: 1.5 } },
  },
  'a private list is asked for with its fields, which are signed with the address': {
    // A GET signs its query as part of the address; unlike signature above, it has neither content
    // type nor body.
    call: (exchange) => exchange.privateGetEarnTransactions({ limit: 100, offset: 200 }),
    dialogue: { 'GET /api/v2/earn/transactions/?limit=100&offset=200': [] },
    headers: {
      'x-auth-signature': createHmac('sha256', 'secret')
        .update(`BITSTAMP keyGETwww.bitstamp.net/api/v2/earn/transactions/?limit=100&offset=200nonce${now}v2`)
        .digest('hex'),
    },
  },
  'type and side of an order choose its path': {
    // The answer's type '1' tells the side; that the order is an instant one is known from the
    // call.
    call: (exchange) =>
      exchange.createOrder('BTC/USD', 'instant', 'sell', 2, undefined, { clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v2/sell/instant/btcusd/': { id: '5', type: '1', amount: '2' } },
    headers: { 'x-auth-signature': signature('sell/instant/btcusd/', 'amount=2&client_order_id=c1') },
    returns: { id: '5', type: 'instant', side: 'sell' },
  },
  'a buy that counts in quote money is refused': {
    // The 2 would be spent as 2 USD instead of buying 2 BTC.
    call: (exchange) => exchange.createOrder('BTC/USD', 'instant', 'buy', 2),
    dialogue: {},
    throws: new NotSupported('bitstamp createOrder() does not support instant buy orders'),
  },
  'an order that is changed by its client id sends no id': {
    call: (exchange) => exchange.editOrderWithClientOrderId('c1', 'BTC/USD', 'limit', 'buy', 2, 100),
    dialogue: { 'POST /api/v2/replace_order/': { id: '6' } },
    body: 'amount=2&price=100&orig_client_order_id=c1',
  },
  'where the old order is named, the client id is the new one': {
    // Here c1 names the order that goes and c2 the one that takes its place. In the case above,
    // the only client id had to name the old order.
    call: (exchange) =>
      exchange.editOrder('', 'BTC/USD', 'limit', 'buy', 2, 100, {
        orig_client_order_id: 'c1',
        clientOrderId: 'c2',
      }),
    dialogue: { 'POST /api/v2/replace_order/': { id: '6' } },
    body: 'amount=2&price=100&client_order_id=c2&orig_client_order_id=c1',
  },
  'a refused cancel of all orders raises': {
    // The refusal shows only in the success field, so the answer must not pass as an empty list of
    // cancelled orders.
    call: (exchange) => exchange.cancelAllOrders('BTC/USD'),
    dialogue: { 'POST /api/v2/cancel_all_orders/btcusd/': { success: false, canceled: [] } },
    throws: new ExchangeError(),
  },
  'an order keeps its first amount beside what remains': {
    // With amount_at_create present, amount means what remains: 2 - 0.75 = 1.25 is filled.
    call: (exchange) => exchange.fetchOrder('5', 'BTC/USD'),
    dialogue: {
      'POST /api/v2/order_status/': { id: 5, status: 'Expired', amount_at_create: '2', amount: '0.75' },
    },
    returns: { amount: 2, filled: 1.25, remaining: 0.75, status: 'expired' },
  },
  'what is filled and what remains make the amount': {
    // The first order sums its fills: 0.25 + 0.75 = 1. The second has an empty list, which counts
    // as 0 filled, so its amount is 2. Fills take the market of their order, as btc and usd alone
    // would also fit the spot market.
    call: async (exchange) => [await exchange.fetchOrder('5'), await exchange.fetchOrder('6')],
    dialogue: {
      'POST /api/v2/order_status/': inTurn(
        {
          id: 5,
          market: 'BTC/USD-PERP',
          amount_remaining: '0.75',
          transactions: [{ tid: 1, usd: '100', btc: '0.25', price: '400', datetime, type: 2 }],
        },
        { id: 6, market: 'BTC/USD', amount_remaining: '2', transactions: [] },
      ),
    },
    returns: [
      {
        symbol: 'BTC/USD:USD',
        amount: 1,
        filled: 0.25,
        remaining: 0.75,
        trades: [{ symbol: 'BTC/USD:USD', amount: 0.25 }],
      },
      { symbol: 'BTC/USD', amount: 2, filled: 0, remaining: 2 },
    ],
  },
  'an order that is being cancelled already is told by its status alone': {
    // The answer has no id, so the one from the call is used.
    call: (exchange) => exchange.cancelOrder('5'),
    dialogue: { 'POST /api/v2/cancel_order/': { status: 'Cancel pending' } },
    returns: { id: '5', status: 'canceling' },
  },
  'the fills of an order find their market by their two currencies': {
    // Neither call nor answer names a market. The keys usd and btc lead to the spot market rather
    // than the perpetual, and the fee is in its quote currency.
    call: (exchange) => exchange.fetchOrder('5'),
    dialogue: {
      'POST /api/v2/order_status/': {
        id: 5,
        status: 'Finished',
        transactions: [{ tid: 1, usd: '100', btc: '0.25', price: '400', fee: '0.4', datetime, type: 2 }],
      },
    },
    returns: {
      symbol: 'BTC/USD',
      status: 'closed',
      filled: 0.25,
      cost: 100,
      fee: { cost: 0.4, currency: 'USD' },
    },
  },
  'trades until a time are picked before they are counted': {
    // The end lies two hours back. If the limit of 1 were applied first, it could keep trade 2,
    // which is a minute old, and the end would then remove it.
    call: (exchange) => exchange.fetchTrades('BTC/USD', undefined, 1, { until: now - 7_200_000 }),
    dialogue: {
      'GET /api/v2/transactions/btcusd/?time=day': [
        { tid: 2, date: String(seconds - 60) },
        { tid: 1, date: String(seconds - 7200) },
      ],
    },
    returns: [{ id: '1' }],
  },
  'fees are told in percent': {
    // '0.30000' percent is 0.003 as a fraction.
    call: (exchange) => exchange.fetchTradingFee('BTC/USD'),
    dialogue: {
      'POST /api/v2/fees/trading/': [{ currency_pair: 'btcusd', fees: { maker: '0.30000', taker: '0.4' } }],
    },
    returns: { symbol: 'BTC/USD', maker: 0.003, taker: 0.004 },
  },
  'own trades are read from the keys of their currencies': {
    // The first two records are no trades and drop out. In the third the negative btc makes it a
    // sale, and the price 400 is read from btc_usd.
    call: (exchange) => exchange.fetchMyTrades(),
    dialogue: { 'POST /api/v2/user_transactions/': movements },
    returns: [
      {
        symbol: 'BTC/USD',
        order: '77',
        side: 'sell',
        amount: 0.25,
        price: 400,
        cost: 100,
        timestamp: Date.UTC(2025, 0, 1, 10, 0, 0, 123),
      },
    ],
  },
  'movements are picked out of a page that begins within the last 30 days, as older times are refused': {
    call: async (exchange) => {
      // A start one day back is sent in seconds. The page size is 1000 instead of 5, because
      // records that are no trades are dropped only afterwards.
      await exchange.fetchMyTrades(undefined, now - 86_400_000, 5, { until: now });
      // At 31 days back the start is left out of the request, so the body is the limit alone and
      // older records have to be dropped from the answer. The symbol moves into the path.
      return exchange.fetchMyTrades('BTC/USD', now - 31 * 86_400_000, 5);
    },
    dialogue: {
      'POST /api/v2/user_transactions/': reply({
        expects: {
          body: `limit=1000&since_timestamp=${seconds - 86_400}&sort=asc&until_timestamp=${seconds}`,
        },
        body: [],
      }),
      'POST /api/v2/user_transactions/btcusd/': [],
    },
    body: 'limit=1000',
  },
  'the ledger of a currency counts amounts below 1': {
    // Record 2 is left out for its zero BTC. Amounts of 0.5 and 0.25 must survive, so a test for
    // zero may not cut off decimals.
    call: (exchange) => exchange.fetchLedger('BTC'),
    dialogue: { 'POST /api/v2/user_transactions/': movements },
    returns: [
      { id: '1', type: 'transaction', direction: 'in', amount: 0.5 },
      { id: '3', type: 'trade', direction: 'out', amount: 0.25, referenceId: '77' },
    ],
  },
  'of a trade or purchase the ledger tells both sides, and its fee once': {
    // The side that leaves comes first and carries the fee; on both rows, 0.4 would add up to 0.8.
    // The key xrp_eur is a rate and must not become a third row.
    call: (exchange) => exchange.fetchLedger(),
    dialogue: {
      'POST /api/v2/user_transactions/': [
        movements[2],
        { id: 4, type: '36', datetime, fee: '0.5', eur: '-50', xrp: '20', xrp_eur: '2.5', order_id: null },
      ],
    },
    returns: [
      { id: '3', currency: 'BTC', direction: 'out', amount: 0.25, fee: { cost: 0.4 } },
      {
        id: '3',
        type: 'trade',
        currency: 'USD',
        direction: 'in',
        amount: 100,
        referenceId: '77',
        fee: undefined,
      },
      { id: '4', currency: 'EUR', direction: 'out', amount: 50, fee: { cost: 0.5 } },
      { id: '4', currency: 'XRP', direction: 'in', amount: 20, fee: undefined },
    ],
  },
  'withdrawals are those of the currency, whatever their own type says': {
    // The request is not narrowed to a currency, so the BTC record is dropped from the answer.
    // Status 3 means canceled, and the tag is split from the address.
    call: (exchange) => exchange.fetchWithdrawals('XRP'),
    dialogue: {
      'POST /api/v2/withdrawal-requests/': [
        { id: 1, type: 0, currency: 'XRP', amount: '5', status: 3, address: 'rWallet?dt=7', datetime },
        { id: 2, type: 1, currency: 'BTC', amount: '1', status: 2, datetime },
      ],
    },
    returns: [{ id: '1', type: 'withdrawal', amount: 5, status: 'canceled', address: 'rWallet', tag: '7' }],
  },
  'withdrawals are asked for by seconds, within the longest span': {
    // 7,200,000 ms become 7200 seconds, and a start at 1 is capped at 50,000,000. Paging asks for
    // that longest span whatever the start, as offsets count from the newest end of one fixed
    // list.
    call: async (exchange) => {
      await exchange.fetchWithdrawals(undefined, now - 7_200_000);
      await exchange.fetchWithdrawals(undefined, 1);
      return exchange.fetchWithdrawals(undefined, now - 7_200_000, undefined, { paginate: true });
    },
    dialogue: {
      'POST /api/v2/withdrawal-requests/': inTurn(
        reply({ expects: { body: 'timedelta=7200' }, body: [] }),
        reply({ expects: { body: 'timedelta=50000000' }, body: [] }),
        reply({ expects: { body: 'timedelta=50000000&limit=1000&offset=0' }, body: [] }),
      ),
    },
  },
  'a history of withdrawals that begins before them is another list': {
    // 579 days are 50,025,600 seconds, just over the span of 50,000,000. Without paging an early
    // start is capped, but a complete history cannot be promised here, so it is refused.
    call: (exchange) =>
      exchange.fetchWithdrawals('XRP', now - 579 * 86_400_000, undefined, { paginate: true }),
    dialogue: {},
    throws: new BadRequest(
      'bitstamp fetchWithdrawals() reaches back 578 days: use fetchDepositsWithdrawals() for older ones',
    ),
  },
  'an address may come with a transfer id': {
    // The number in transfer_id becomes a text, as tags are strings.
    call: (exchange) => exchange.fetchDepositAddress('XRP'),
    dialogue: { 'POST /api/v2/xrp_address/': { address: 'rWallet', transfer_id: 4711 } },
    returns: { address: 'rWallet', tag: '4711' },
  },
  'XRP travels with its tag': {
    // The answer has only an id; type, currency and the pending status are filled in by the
    // adapter.
    call: (exchange) => exchange.withdraw('XRP', 5, 'rWallet', '7'),
    dialogue: { 'POST /api/v2/xrp_withdrawal/': { id: 9 } },
    body: 'amount=5&destination_tag=7&address=rWallet',
    returns: { id: '9', type: 'withdrawal', currency: 'XRP', status: 'pending' },
  },
  'coins leave on the network that is named, as it is written; a bank has none': {
    // Both network and networkCode are accepted, in lower case as given. outcomeOf turns an error
    // into a value, so two successes and two refusals fit into one list; the refusals have no
    // request in the dialogue.
    call: async (exchange) => [
      await exchange.withdraw('USDC', 5, '0xwallet', undefined, { network: 'ethereum' }),
      await exchange.withdraw('USDC', 5, '0xwallet', undefined, { networkCode: 'solana' }),
      await outcomeOf(() => exchange.withdraw('EUR', 5, 'DE02120300', undefined, { network: 'ethereum' })),
      await outcomeOf(() => exchange.fetchDepositAddress('USDC', { network: 'ethereum' })),
    ],
    dialogue: {
      'POST /api/v2/usdc_withdrawal/': inTurn(
        reply({ expects: { body: 'amount=5&address=0xwallet&network=ethereum' }, body: { id: 9 } }),
        reply({ expects: { body: 'amount=5&address=0xwallet&network=solana' }, body: { id: 10 } }),
      ),
    },
    returns: [
      { id: '9' },
      { id: '10' },
      { error: { message: 'bitstamp withdraw() cannot choose the network ethereum for EUR' } },
      { error: { message: 'bitstamp fetchDepositAddress() cannot choose the network ethereum for USDC' } },
    ],
  },
  'a coin without markets can still leave, under the name of its endpoint': {
    // No fixed market knows USTC, so the currency cannot be looked up there, and its path says ust
    // instead of ustc.
    call: (exchange) => exchange.withdraw('USTC', 5, 'wallet'),
    dialogue: { 'POST /api/v2/ust_withdrawal/': { id: 9 } },
  },
  'euros go to a bank account': {
    // The address argument is sent as iban, and type names the kind of bank transfer.
    call: (exchange) => exchange.withdraw('EUR', 50, 'DE02120300000000202051', undefined, { type: 'sepa' }),
    dialogue: { 'POST /api/v2/withdrawal/open/': { id: 9 } },
    body: 'amount=50&iban=DE02120300000000202051&account_currency=EUR&type=sepa',
  },
  'a coin without an endpoint is refused': {
    // A path abc_withdrawal could be formed from the code, but it is not tried.
    call: (exchange) => exchange.withdraw('ABC', 5, 'wallet'),
    dialogue: {},
    throws: new NotSupported('bitstamp withdraw() does not support ABC'),
  },
  'a transfer is done only when the exchange says so': {
    // The direction is in the path and subAccount is the sender 12. An empty answer does not
    // confirm anything, so it raises.
    call: (exchange) => exchange.transfer('BTC', 1, '12', 'main'),
    dialogue: { 'POST /api/v2/transfer-to-main/': {} },
    body: 'amount=1&currency=BTC&subAccount=12',
    throws: new BadResponse(),
  },
  'and no more is transferred than there is': {
    // The amount is cut to eight decimals; rounding would give 0.12345679, more than was asked
    // for. This time subAccount is the receiver.
    call: (exchange) => exchange.transfer('BTC', 0.123456789, 'main', '12'),
    dialogue: { 'POST /api/v2/transfer-from-main/': { status: 'ok' } },
    body: 'amount=0.12345678&currency=BTC&subAccount=12',
    returns: { status: 'ok' },
  },
  'the history of funding rates counts in seconds both ways': {
    // Times are divided by 1000 on the way out and multiplied on the way back.
    call: (exchange) =>
      exchange.fetchFundingRateHistory('BTC/USD:USD', 1700000000000, undefined, { until: 1700090000000 }),
    dialogue: {
      'GET /api/v2/funding_rate_history/btcusd-perp/?since_timestamp=1700000000&until_timestamp=1700090000': {
        funding_rate_history: [{ timestamp: '1700028800', funding_rate: '0.0001' }],
      },
    },
    returns: [{ symbol: 'BTC/USD:USD', timestamp: 1700028800000, fundingRate: 0.0001 }],
  },
  'candles since a time end within the last one, however late the end that was asked for': {
    // A step has 259,200 seconds. From second 1 the three candles open at 259,200, 518,400 and
    // 777,600, so the last opening is the end.
    call: (exchange) => exchange.fetchOHLCV('BTC/USD', '3d', 1000, 3, { until: now }),
    dialogue: { 'GET /api/v2/ohlc/btcusd/?step=259200&start=1&end=777600&limit=3': { data: { ohlc: [] } } },
  },
  'the candle after a known one comes': {
    // 60,001 ms are rounded up to second 61. Rounded down to 60, the single candle would be the
    // known one again.
    call: async (exchange) => (await exchange.fetchOHLCV('BTC/USD', '1m', 60_001, 1))[0]![0],
    dialogue: {
      'GET /api/v2/ohlc/btcusd/?step=60&start=61&end=120&limit=1': { data: { ohlc: [{ timestamp: '120' }] } },
    },
    returns: 120_000,
  },
  'more candles than a page holds': {
    call: async (exchange) => {
      // From 60, a thousand candles of 60 seconds end with the one at 60,000; the end 60,059 stops
      // just short of the next. The second page starts there and so begins with 60,060, without a
      // gap or a repeated candle.
      const candles = await exchange.fetchOHLCV('BTC/USD', '1m', 60_000, undefined, {
        paginate: true,
        until: 90_000_000,
      });
      return candles.map(([time]) => time);
    },
    dialogue: {
      'GET /api/v2/ohlc/btcusd/?step=60&start=60&end=60059&limit=1000': {
        data: { ohlc: [{ timestamp: '60' }] },
      },
      'GET /api/v2/ohlc/btcusd/?step=60&start=60059&end=90000&limit=1000': {
        data: { ohlc: [{ timestamp: '60060' }] },
      },
    },
    returns: [60_000, 60_060_000],
  },
  'a refusal is found among the reasons': {
    // Reasons are grouped by field and may be several; 'Sorry' tells nothing, so the search must
    // go on to the second text.
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 1, 1),
    dialogue: {
      'POST /api/v2/buy/btcusd/': {
        status: 'error',
        reason: { __all__: ['Sorry', 'Minimum order size is 10'] },
      },
    },
    throws: new InvalidOrder(),
  },
  'one may be told by its code alone': {
    call: (exchange) => exchange.createOrder('BTC/USD', 'limit', 'buy', 1, 1),
    dialogue: {
      'POST /api/v2/buy/btcusd/': reply({
        status: 400,
        body: { status: 'error', response_code: '400.009', response_explanation: 'Insufficient balance' },
      }),
    },
    throws: new InsufficientFunds(),
  },
  'the code of a wrong signature counts before any text': {
    // Read by its reason, this would be reported as a nonce problem; the code replaces that text
    // with advice on the uid.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'POST /api/v2/account_balances/': { status: 'error', reason: 'Invalid nonce', code: 'API0005' },
    },
    throws: new AuthenticationError(
      'bitstamp invalid signature, use the uid for the main account if you have subaccounts',
    ),
  },
});
