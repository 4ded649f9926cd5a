/*
 * Checks the ndax adapter against scripted dialogues: a case makes a call, lists the requests with
 * their answers, and states the headers, body, result or error that must come of it. The first
 * table starts without markets, so the adapter has to ask for them, while the second hands them in
 * and its dialogues begin at the accounts or the endpoint itself. Account, session and template
 * answers are shared between cases. The harness's `now` feeds the nonce, the one-time codes and
 * several time ranges, so expected values can be computed while the tables are built.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { ndax } from '../../../marlix/exchanges/ndax/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

/**
 * `uid` and `login` reappear as UserId and UserName in the accounts request, `login:password`
 * forms the Basic header of the login, and `secret` keys the signature.
 */
const credentials = {
  apiKey: 'key',
  secret: 'secret',
  uid: '5',
  login: 'me',
  password: 'phrase',
  twofa: 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ',
};
/**
 * The numeric ids matter: requests name BTC as ProductId 3 and the market as InstrumentId 1, so
 * changing them here breaks the URLs and bodies below.
 */
const markets = [{ id: '1', symbol: 'BTC/CAD', baseId: '3', quoteId: '4', base: 'BTC', quote: 'CAD' }];
/**
 * Account 7 comes first and is the one used when a call names none; cases that pass `accountId: 8`
 * show the choice being overridden.
 */
const accounts = { 'GET /AP/GetUserAccounts?omsId=1&UserId=5&UserName=me': [7, 8] };
/**
 * Puts a token in place beforehand, so a case can start with a session and needs no login in its
 * dialogue.
 */
const session = { options: { sessionToken: 'session' } };
/**
 * The withdrawal form is found in two steps: TemplateName and AccountProviderId from the first
 * answer return in the query of the second. `Template` is JSON text, which lets a case pass a
 * broken one.
 */
const templates = (Template: string) => ({
  ...accounts,
  'GET /AP/GetWithdrawTemplateTypes?omsId=1&AccountId=7&ProductId=3': {
    TemplateTypes: [{ TemplateName: 'ToAddress', AccountProviderId: 2 }],
  },
  'GET /AP/GetWithdrawTemplate?omsId=1&AccountId=7&ProductId=3&TemplateType=ToAddress&AccountProviderId=2': {
    Template,
  },
});
/**
 * The address, transaction id and time sit in DepositInfo as JSON text, so they reach the result
 * only if that text is parsed too.
 */
const deposits = [
  {
    DepositId: 1,
    ProductId: 3,
    Amount: 2,
    TicketStatus: 'FullyProcessed',
    DepositInfo: '{"ToAddress":"1abc","TXId":"t1","TimeSubmitted":5}',
  },
];
/**
 * Two cases expect this same result, one for a plain list and one for a list wrapped in text.
 */
const parsedDeposits = [
  {
    id: '1',
    type: 'deposit',
    currency: 'BTC',
    amount: 2,
    status: 'ok',
    address: '1abc',
    txid: 't1',
    timestamp: 5,
  },
];

/** RFC 6238, under the key that `twofa` encodes. */
function oneTimeCode(): string {
  // The counter is eight bytes, big-endian. Writing 32 bits at offset 4 leaves the high half zero,
  // which holds while the count of 30-second steps stays below 2^32.
  const counter = Buffer.alloc(8);
  counter.writeUInt32BE(Math.floor(now / 30_000), 4);
  const digest = createHmac('sha1', '12345678901234567890').update(counter).digest();
  // The low four bits of the last byte give an offset from 0 to 15, so the four bytes read end at
  // index 18 at most, inside the 20-byte digest. The mask clears the sign bit, and padding keeps
  // leading zeros: 1234 becomes 001234.
  return String((digest.readUInt32BE(digest[19]! & 15) & 0x7fffffff) % 1e6).padStart(6, '0');
}

// With `undefined` for the markets, the dialogue has to begin with the products and instruments
// from which they are built.
testAdapter(ndax, credentials, undefined, {
  'products and instruments are known by numbers; a request without a session is signed': {
    // Without a session token the request is signed: HMAC-SHA256 under the secret over nonce, uid
    // and API key joined without separators, here `now + 1`, then 5, then key.
    call: async (exchange) => {
      // Amount is the total and Hold the part in use, so 3 with 1 held leaves 2 free.
      const balance = await exchange.fetchBalance();
      // Listing the codes proves that product 99, which the products answer does not know, is left
      // out instead of appearing under its number. Spreading the markets lets one expectation
      // cover them as well.
      return { balance, codes: Object.keys(balance.total), ...exchange.markets };
    },
    dialogue: {
      'GET https://api.ndax.io:8443/AP/GetProducts?omsId=1': [{ ProductId: 3, Product: 'BTC' }],
      'GET /AP/GetInstruments?omsId=1': [
        {
          InstrumentId: 1,
          Product1: 3,
          Product1Symbol: 'BTC',
          Product2: 4,
          Product2Symbol: 'CAD',
          SessionStatus: 'Running',
          PriceIncrement: 0.01,
        },
      ],
      ...accounts,
      'GET /AP/GetAccountPositions?omsId=1&AccountId=7': [
        { ProductId: 3, Amount: 3, Hold: 1 },
        { ProductId: 99, Amount: 1 },
      ],
    },
    headers: {
      nonce: String(now + 1),
      apikey: 'key',
      userid: '5',
      signature: createHmac('sha256', 'secret')
        .update(`${now + 1}5key`)
        .digest('hex'),
    },
    returns: {
      'BTC/CAD': { id: '1', baseId: '3', active: true, precision: { price: 0.01 } },
      balance: { BTC: { free: 2, used: 1, total: 3 } },
      codes: ['BTC'],
    },
  },
});

// These cases receive their markets ready-made, so no dialogue here includes GetProducts or
// GetInstruments.
testAdapter(ndax, credentials, markets, {
  'a login with a second factor opens a session, whose token replaces the signature': {
    // Order matters: the Basic login yields a pending token, which goes back as a header along
    // with the one-time code, and that answer holds the session token. The accounts request then
    // carries it as `aptoken`.
    call: async (exchange) => {
      await exchange.signIn();
      return exchange.fetchAccounts();
    },
    dialogue: {
      'GET /AP/Authenticate?grant_type=client_credentials': reply({
        body: { Pending2FaToken: 'pending' },
        expects: { headers: { authorization: `Basic ${Buffer.from('me:phrase').toString('base64')}` } },
      }),
      [`GET /AP/Authenticate2FA?Code=${oneTimeCode()}`]: reply({
        body: { SessionToken: 'session' },
        expects: { headers: { pending2fatoken: 'pending' } },
      }),
      ...accounts,
    },
    headers: { aptoken: 'session' },
    returns: [{ id: '7' }, { id: '8' }],
  },
  'a login that ends without a session has failed': {
    // The answer holds neither a pending nor a session token, so an HTTP success alone does not
    // count as a login.
    call: (exchange) => exchange.signIn(),
    dialogue: { 'GET /AP/Authenticate?*': { Authenticated: false } },
    throws: new AuthenticationError(),
  },
  'a user without an account': {
    // An empty list leaves no account to fall back on, so the call fails before positions are
    // asked for.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /AP/GetUserAccounts?*': [] },
    throws: new ExchangeError(),
  },
  'a trigger chooses the type that waits, in the account that is named': {
    // The trigger of 11 makes this type 4 and travels as the text "11", while the client id "55"
    // becomes a number. The price 10.126 is rounded to 10.13, and account 8 replaces the default
    // 7.
    call: (exchange) =>
      exchange.createStopLimitOrder('BTC/CAD', 'sell', 2, 10.126, 11, { accountId: 8, clientOrderId: '55' }),
    dialogue: { ...accounts, 'POST /AP/SendOrder': { OrderId: 9 } },
    body: '{"InstrumentId":1,"omsId":1,"AccountId":8,"TimeInForce":1,"Side":1,"Quantity":2,"OrderType":4,"PegPriceType":1,"LimitPrice":10.13,"ClientOrderId":55,"StopPrice":"11"}',
    returns: { id: '9', symbol: 'BTC/CAD' },
  },
  'a stop goes out with its price or not at all; a trailing order has none': {
    call: (exchange) => {
      // The first three lack a usable stop price, and a trigger of 0 counts as lacking. The
      // trailing order needs only its amount, and a raw StopPrice in the params satisfies the
      // last. Types may be given by name or by number, as '3' shows.
      const calls = [
        exchange.createOrder('BTC/CAD', 'stopLimit', 'buy', 2, 10),
        exchange.createOrder('BTC/CAD', '3', 'buy', 2, undefined, { triggerPrice: 0 }),
        exchange.editOrder('9', 'BTC/CAD', 'stopMarket', 'buy', 2),
        exchange.createOrder('BTC/CAD', 'trailingStopMarket', 'buy', 2, undefined, { TrailingAmount: 5 }),
        exchange.editOrder('9', 'BTC/CAD', 'stopLimit', 'buy', 2, 10, { StopPrice: 9 }),
      ];
      // Turning a rejection into its error class lets all five outcomes be compared in order;
      // otherwise the first rejection would reject the whole Promise.all.
      return Promise.all(calls.map((call) => call.catch((error) => error.constructor)));
    },
    dialogue: {
      ...accounts,
      'POST /AP/SendOrder': reply({
        body: { OrderId: 9 },
        expects: { body: /"OrderType":5,"PegPriceType":1,"TrailingAmount":5\}$/ },
      }),
      'POST /AP/CancelReplaceOrder': reply({
        body: { ReplacementOrderId: 10 },
        expects: { body: /"OrderType":4,"PegPriceType":1,"LimitPrice":10,"StopPrice":9\}$/ },
      }),
    },
    returns: [ArgumentsRequired, ArgumentsRequired, ArgumentsRequired, { id: '9' }, { id: '10' }],
  },
  'a limit order may end at once; others do not know this, and none only rests': {
    // IOC is sent as TimeInForce 3 and FOK as 4, and the patterns end right after LimitPrice, so
    // the unified `timeInForce` must not trail behind in the body.
    call: (exchange) => {
      const place = (type: string, params: object) =>
        exchange.createOrder('BTC/CAD', type, 'buy', 2, 10, params);
      // The first two are limit orders, the second by its number '2', and go through. A market
      // order with FOK, a triggered order with IOC, and a post-only order are refused with
      // NotSupported.
      const calls = [
        place('limit', { timeInForce: 'IOC' }),
        exchange.editOrder('9', 'BTC/CAD', '2', 'buy', 2, 10, { timeInForce: 'FOK' }),
        place('market', { timeInForce: 'FOK' }),
        place('limit', { timeInForce: 'IOC', triggerPrice: 9 }),
        place('limit', { timeInForce: 'PO' }),
      ];
      return Promise.all(calls.map((call) => call.catch((error) => error.constructor)));
    },
    dialogue: {
      ...accounts,
      'GET /AP/GetOrderStatus?*': [{ OrderId: 9, OrderType: 'Limit' }],
      'POST /AP/SendOrder': reply({
        body: { OrderId: 9 },
        expects: { body: /"TimeInForce":3,.*"LimitPrice":10\}$/ },
      }),
      'POST /AP/CancelReplaceOrder': reply({
        body: { ReplacementOrderId: 10 },
        expects: { body: /"TimeInForce":4,.*"LimitPrice":10\}$/ },
      }),
    },
    returns: [{ id: '9' }, { id: '10' }, NotSupported, NotSupported, NotSupported],
  },
  'a replacement has an id of its own': {
    // The existing order is looked up first, to make sure it is not a stop. The answer names both
    // ids, and the result must carry ReplacementOrderId 10, not the replaced 9.
    call: (exchange) => exchange.editOrder('9', 'BTC/CAD', 'limit', 'buy', 2, 10),
    dialogue: {
      ...accounts,
      'GET /AP/GetOrderStatus?omsId=1&AccountId=7&OrderId=9': [{ OrderId: 9, OrderType: 'Limit' }],
      'POST /AP/CancelReplaceOrder': { ReplacementOrderId: 10, OrderId: 9 },
    },
    body: /^\{"OrderIdToReplace":9,.*"Side":0,"Quantity":2,"OrderType":2,"LimitPrice":10\}$/,
    returns: { id: '10' },
  },
  'a stop is not replaced by a plain order': {
    // The lookup, made in account 8, finds a StopLimit, so the edit ends there and no
    // CancelReplaceOrder is in the dialogue.
    call: (exchange) => exchange.editOrder('9', 'BTC/CAD', 'limit', 'buy', 2, 10, { accountId: 8 }),
    dialogue: {
      ...accounts,
      'GET /AP/GetOrderStatus?omsId=1&AccountId=8&OrderId=9': [{ OrderId: 9, OrderType: 'StopLimit' }],
    },
    throws: new InvalidOrder(),
  },
  'a client id takes the place of the id in a cancel': {
    // The body has no OrderId: the client id goes out as a number under two names. A null
    // `errormsg` is no error, and since the answer holds no id, '9' in the result comes from the
    // argument.
    call: (exchange) => exchange.cancelOrder('9', undefined, { clientOrderId: '55' }),
    dialogue: { ...accounts, 'POST /AP/CancelOrder': { errormsg: null } },
    body: { omsId: 1, AccountId: 7, ClOrderId: 55, ClientOrderId: 55 },
    returns: { id: '9', clientOrderId: '55' },
  },
  'every order without a client id has 0 as its own': {
    // Zero must not be treated as merely absent: it would match orders that never got a client id,
    // so it is rejected before a cancel is sent.
    call: (exchange) => exchange.cancelOrder('9', undefined, { clientOrderId: 0 }),
    dialogue: accounts,
    throws: new BadRequest(),
  },
  'the orders of one market cannot be cancelled alone': {
    // The empty dialogue shows that the refusal comes before any request, even the one for
    // accounts.
    call: (exchange) => exchange.cancelAllOrders('BTC/CAD'),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an order may come in a list': {
    // The answer is an array, so its entry has to be unwrapped before parsing.
    call: (exchange) => exchange.fetchOrder('9'),
    dialogue: { ...accounts, 'GET /AP/GetOrderStatus?omsId=1&AccountId=7&OrderId=9': [{ OrderId: 9 }] },
    returns: { id: '9' },
  },
  'a change that is told alone counts percent': {
    // The absolute change is derived from last and open, 6423.57 - 6249.64 = 173.93, while the
    // percentage is taken as told. The two may differ in sign, as here, because neither is
    // computed from the other.
    call: (exchange) => exchange.fetchTicker('BTC/CAD'),
    dialogue: {
      'GET /AP/GetLevel1?omsId=1&InstrumentId=1': {
        InstrumentId: 1,
        LastTradedPx: 6423.57,
        SessionOpen: 6249.64,
        Rolling24HrPxChange: -0.4165,
      },
    },
    returns: { last: 6423.57, change: 173.93, percentage: -0.4165 },
  },
  'both sides of a book come in one list': {
    // In a row, index 0 is the update number, 2 the time, 6 the price, 8 the amount and 9 the
    // side, with 0 for bids. Bids are sorted downwards, so 10 precedes 9. Nonce 6 and time 300
    // come from the middle row, which is the newest, and not from the first or last.
    call: (exchange) => exchange.fetchOrderBook('BTC/CAD'),
    dialogue: {
      'GET /AP/GetL2Snapshot?omsId=1&InstrumentId=1&Depth=100': [
        [4, 0, 100, 0, 0, 0, 9, 1, 2, 0],
        [6, 0, 300, 0, 0, 0, 11, 1, 4, 1],
        [5, 0, 200, 0, 0, 0, 10, 1, 3, 0],
      ],
    },
    returns: {
      bids: [
        [10, 3, 200],
        [9, 2, 100],
      ],
      asks: [[11, 4, 300]],
      timestamp: 300,
      nonce: 6,
    },
  },
  'all orders since a time are asked for, and candles end where they are to': {
    call: async (exchange) => {
      // The start goes out in seconds, 5000 ms as 5, and the limit of 3 does not appear in the
      // query.
      await exchange.fetchOrders('BTC/CAD', 5000, 3);
      // Without a start, it is counted back from the end: 600,000 ms is 00:10:00, and five
      // one-minute candles earlier is 00:05:00.
      await exchange.fetchOHLCV('BTC/CAD', '1m', undefined, 5, { until: 600_000 });
      // With `paginate` one request covers the span of about ten minutes up to now, although the
      // limit of 5 would cover half of it.
      await exchange.fetchOHLCV('BTC/CAD', '1m', now - 600_000, 5, { paginate: true });
    },
    dialogue: {
      ...accounts,
      'GET /AP/GetOrdersHistory?omsId=1&AccountId=7&InstrumentId=1&StartTimeStamp=5': [],
      'GET /AP/GetTickerHistory?omsId=1&InstrumentId=1&Interval=60&FromDate=1970-01-01%2000%3A05%3A00&ToDate=1970-01-01%2000%3A10%3A00':
        [],
      'GET /AP/GetTickerHistory?omsId=1&InstrumentId=1&Interval=60&FromDate=2025-01-02%2002%3A54%3A04&ToDate=2025-01-02%2003%3A04%3A05':
        [],
    },
  },
  'with `paginate`, all trades since a time come, however many': {
    // All 1001 trades come in one answer and must survive uncut. Their times, from 6000 on, lie
    // between the start and `until`, so filtering by time removes none.
    call: async (exchange) =>
      (await exchange.fetchMyTrades(undefined, 5000, undefined, { paginate: true, until: now })).length,
    dialogue: {
      ...accounts,
      'GET /AP/GetTradesHistory?omsId=1&AccountId=7&StartTimeStamp=5': Array.from(
        { length: 1001 },
        (_, index) => ({ TradeId: index + 1, TradeTimeMS: 6000 + index }),
      ),
    },
    returns: 1001,
  },
  'the trades of an order are asked for by its id': {
    // A side may arrive as the number 1 or as 'Sell', and both mean sell. The result is ordered by
    // time, so trade 1 moves ahead of trade 2.
    call: (exchange) => exchange.fetchOrderTrades('9'),
    dialogue: {
      ...accounts,
      'GET /AP/GetTradesHistory?omsId=1&AccountId=7&OrderId=9': [
        { TradeId: 2, OrderId: 9, InstrumentId: 1, Side: 1, Quantity: 0.5, Price: 10, TradeTimeMS: 2 },
        { TradeId: 1, OrderId: 9, InstrumentId: 1, Side: 'Sell', Quantity: 0.2, Price: 10, TradeTimeMS: 1 },
      ],
    },
    returns: [
      { id: '1', order: '9', symbol: 'BTC/CAD', side: 'sell', amount: 0.2 },
      { id: '2', side: 'sell', amount: 0.5 },
    ],
  },
  'the balance before a credit is never below zero': {
    // The balance given is the one after the entry. A debit is added back, 12 + 5 = 17; a credit
    // is subtracted, and 3 - 5 = -2 is raised to 0.
    call: (exchange) => exchange.fetchLedger(),
    dialogue: {
      ...accounts,
      'GET /AP/GetAccountTransactions?omsId=1&AccountId=7': [
        { ProductId: 3, CR: 5, DR: 0, Balance: 3 },
        { ProductId: 3, CR: 0, DR: 5, Balance: 12 },
      ],
    },
    returns: [
      { currency: 'BTC', direction: 'in', amount: 5, before: 0 },
      { direction: 'out', amount: 5, before: 17 },
    ],
  },
  'the newest deposit address counts, with its memo': {
    // DepositInfo is a JSON list in text form whose last entry is the newest. Its query part is
    // split off, so `1abc?memo=77` yields address 1abc and tag 77.
    call: (exchange) => exchange.fetchDepositAddress('BTC'),
    dialogue: {
      ...accounts,
      'GET /AP/GetDepositInfo?omsId=1&AccountId=7&ProductId=3&GenerateNewKey=false': {
        DepositInfo: '["1old","1abc?memo=77"]',
      },
    },
    returns: { address: '1abc', tag: '77' },
  },
  'a ticket holds its form as JSON text': {
    // ProductId 3 has to be resolved to BTC and FullyProcessed to ok.
    call: (exchange) => exchange.fetchDeposits(),
    dialogue: { ...accounts, 'GET /AP/GetDeposits?*': deposits },
    returns: parsedDeposits,
  },
  'and the list of deposits may itself be one': {
    // The list is encoded twice, so decoding once still leaves a string, and a second decoding is
    // needed to reach the array.
    call: (exchange) => exchange.fetchDeposits(),
    dialogue: { ...accounts, 'GET /AP/GetDeposits?*': JSON.stringify(JSON.stringify(deposits)) },
    returns: parsedDeposits,
  },
  'a withdrawal names its coin as an asset, its status by number, and the transaction apart': {
    // Asset 4 is CAD and drops out under the BTC filter. Status 5 reads as ok and 11 as canceled.
    // An empty details text must not fail the parse; that withdrawal has no time and comes first
    // in the result.
    call: (exchange) => exchange.fetchWithdrawals('BTC'),
    dialogue: {
      ...accounts,
      'GET /AP/GetWithdraws?*': [
        {
          WithdrawId: 6,
          AssetId: 3,
          Amount: 2,
          TicketStatus: 5,
          TemplateForm: '{"ExternalAddress":"1abc"}',
          WithdrawTransactionDetails: '{"TxId":"t1","TimeSubmitted":5}',
        },
        { WithdrawId: 7, AssetId: 4, TicketStatus: 5 },
        { WithdrawId: 8, AssetId: 3, TicketStatus: 11, WithdrawTransactionDetails: '' },
      ],
    },
    returns: [
      { id: '8', currency: 'BTC', status: 'canceled' },
      { id: '6', currency: 'BTC', status: 'ok', address: '1abc', txid: 't1', timestamp: 5 },
    ],
  },
  'deposits come all at once, however many they are': {
    // The times run from `now` back to `now - 99`, all after the start, so the full hundred must
    // come back from a single answer without repeats.
    call: async (exchange) =>
      (await exchange.fetchDeposits(undefined, now - 1000, undefined, { paginate: true })).length,
    dialogue: {
      ...accounts,
      'GET /AP/GetDeposits?*': Array.from({ length: 100 }, (_, id) => ({
        DepositId: id,
        DepositInfo: `{"TimeSubmitted":${now - id}}`,
      })),
    },
    returns: 100,
  },
  'more entries of the ledger than were asked for come whole': {
    // All 1200 entries lie after the start at 1000, so none may be lost to a page size.
    call: async (exchange) =>
      (await exchange.fetchLedger(undefined, 1000, undefined, { paginate: true })).length,
    dialogue: {
      ...accounts,
      'GET /AP/GetAccountTransactions?*': Array.from({ length: 1200 }, (_, id) => ({
        TransactionId: id,
        TimeStamp: now - id,
      })),
    },
    returns: 1200,
  },
  'a withdrawal fills in the form of the exchange, whose other fields go back as they came': {
    settings: session,
    // Only the address and memo are filled in; Speed stays 2 and the field order is kept. The
    // ticket travels as JSON text in Payload, with the form as text inside it, next to the
    // one-time code.
    call: (exchange) => exchange.withdraw('BTC', 0.5, '1abc', '77'),
    dialogue: {
      ...templates('{"Speed":2,"ExternalAddress":"","Memo":""}'),
      'POST /AP/CreateWithdrawTicket': { WithdrawId: 6, TicketStatus: 'Pending2Fa' },
    },
    body: {
      TfaType: 'Google',
      TFaCode: oneTimeCode(),
      Payload: JSON.stringify({
        omsId: 1,
        AccountId: 7,
        ProductId: '3',
        Amount: 0.5,
        TemplateForm: '{"Speed":2,"ExternalAddress":"1abc","Memo":"77"}',
        TemplateType: 'ToAddress',
      }),
    },
    returns: { id: '6', type: 'withdrawal', currency: 'BTC', status: 'pending' },
  },
  'a tag needs a place in that form': {
    settings: session,
    // The form has no Memo field, so the call is refused instead of dropping the tag and sending
    // the coins without it.
    call: (exchange) => exchange.withdraw('BTC', 0.5, '1abc', '77'),
    dialogue: templates('{"ExternalAddress":""}'),
    throws: new NotSupported(),
  },
  'an unreadable form is none': {
    settings: session,
    // The closing brace is missing, so the form cannot be parsed, and the caller gets the error
    // for a template that was not found instead of a raw syntax error.
    call: (exchange) => exchange.withdraw('BTC', 0.5, '1abc'),
    dialogue: templates('{"ExternalAddress"'),
    throws: new ExchangeError('ndax withdraw() could not find a withdraw template for BTC'),
  },
  'an error is known by its text': {
    // The answer also holds an OrderId, but a filled `errormsg` takes precedence, so no order is
    // returned.
    call: (exchange) => exchange.createOrder('BTC/CAD', 'market', 'buy', 2),
    dialogue: { ...accounts, 'POST /AP/SendOrder': { errormsg: 'Not_Enough_Funds', OrderId: 9 } },
    throws: new InsufficientFunds(),
  },
  'a stranger finds no private endpoint': {
    // This 404 counts as failed authentication, and its plain text, which is not JSON, ends up in
    // the message.
    call: (exchange) => exchange.fetchAccounts(),
    dialogue: { 'GET /AP/GetUserAccounts?*': reply({ status: 404, body: 'Endpoint Not Found' }) },
    throws: new AuthenticationError('ndax Endpoint Not Found'),
  },
});
