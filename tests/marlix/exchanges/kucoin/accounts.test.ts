/*
 * Runs the KuCoin adapter and its futures sibling against scripted answers. Every case pairs a
 * call with a dialogue of requests and replies, and most add the headers or body to be sent and
 * the result or error to come back. The first group begins without markets and without a known
 * kind of account, so its cases read these themselves; the later groups are handed the markets
 * from the fixtures and mostly a settled kind. That kind, classic, high-frequency or unified,
 * decides which endpoints a method takes, so a change to the options of a case changes the
 * requests its dialogue must hold.
 */
import { expect, test } from 'vitest';
import {
  AuthenticationError,
  BadRequest,
  BadResponse,
  ExchangeNotAvailable,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
  RateLimitExceeded,
} from '../../../../marlix/base/errors.ts';
import { api } from '../../../../marlix/exchanges/kucoin/endpoints.ts';
import { kucoin } from '../../../../marlix/exchanges/kucoin/index.ts';
import { kucoinfutures } from '../../../../marlix/exchanges/kucoinfutures.ts';
import { now, inTurn, reply, testAdapter } from '../../harness.ts';
import { credentials, highFrequency, markets, success, unified } from './fixtures.ts';

/**
 * One spot market in the classic form. Its increments become the precisions 0.00001 for amounts
 * and 0.1 for prices.
 */
const spotSymbol = {
  symbol: 'BTC-USDT',
  enableTrading: true,
  baseIncrement: '0.00001',
  priceIncrement: '0.1',
};
/**
 * A linear perpetual and an inverse dated future, used by both a classic and a unified case. XBT
 * turns into BTC in the symbols, the multiplier -1 into a contract size of 1, and the expiry on 28
 * March 2025 into the suffix 250328. The perpetual has no expireDate, and the unified case builds
 * on that.
 */
const contracts = [
  {
    symbol: 'XBTUSDTM',
    baseCurrency: 'XBT',
    quoteCurrency: 'USDT',
    settleCurrency: 'USDT',
    multiplier: 0.001,
    status: 'Open',
    isInverse: false,
    nextFundingRateTime: 5000,
  },
  {
    symbol: 'XBTMH25',
    baseCurrency: 'XBT',
    quoteCurrency: 'USD',
    settleCurrency: 'XBT',
    multiplier: -1,
    status: 'Open',
    isInverse: true,
    nextFundingRateTime: null,
    expireDate: Date.UTC(2025, 2, 28, 8),
  },
];

// With empty options and no markets, a call has to find out the kind of account and load the
// markets before it can do its own work.
testAdapter(kucoin, { ...credentials, options: {} }, undefined, {
  'the balance road asks for the kind of account first and then reads the trading account': {
    // The main row with 9 is there to be passed over, for only the trade row may count: 1.5 free
    // and 0.5 held make 2. The headers depend on the fixed time, the credentials and the request,
    // so a change to one of these calls for new expected values.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /api/ua/v2/account/mode': success({ selfAccountMode: 'CLASSIC' }),
      'GET /api/v3/currencies': success([{ currency: 'BTC', chains: [] }, { currency: '00' }]),
      'GET /api/v2/symbols': success([spotSymbol]),
      'GET /api/v3/margin/symbols': success({ items: [] }),
      'GET /api/v1/isolated/symbols': success([{ symbol: 'BTC-USDT' }]),
      'GET /api/v1/market/allTickers': success({ ticker: [] }),
      'GET /api/v1/contracts/active': success([]),
      'GET /api/v1/hf/accounts/opened': success(false),
      'GET /api/v1/accounts?type=trade': success([
        { type: 'main', currency: 'BTC', balance: '9', available: '9', holds: '0' },
        { type: 'trade', currency: 'BTC', balance: '2', available: '1.5', holds: '0.5' },
      ]),
    },
    headers: {
      'kc-api-key': 'key',
      'kc-api-key-version': '2',
      'kc-api-timestamp': '1735787045678',
      'kc-api-passphrase': '+n/mrTSNU7CrscsmDK22syRThdivpLcovw6amkVEEug=',
      'kc-api-sign': 'FMtZ1QknOwiIqbiUcN7m49BzgQTtpJrrgD/pcdoZ1Qs=',
    },
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 }, total: { BTC: 2 } },
  },
  'the price road needs no login, and rates are fractions': {
    // Markets are a side effect of the ticker call, so both are returned for comparison. Without a
    // key neither the mode nor the margin symbols are asked for, which leaves margin false. The
    // taker fee is rate times coefficient, 0.001 * 2 = 0.002, and changeRate 0.025 is told as 2.5
    // percent. NEW-USDT is in no market list but still gets a readable symbol.
    call: async (exchange) => ({ tickers: await exchange.fetchTickers(), markets: exchange.markets }),
    settings: { apiKey: '' },
    dialogue: {
      'GET /api/v3/currencies': success([]),
      'GET /api/v2/symbols': success([spotSymbol]),
      'GET https://api-futures.kucoin.com/api/v1/contracts/active': success(contracts),
      'GET /api/v1/market/allTickers': success({
        time: 1735787045000,
        ticker: [
          {
            symbol: 'BTC-USDT',
            last: '102.5',
            changePrice: '2.5',
            changeRate: '0.025',
            takerFeeRate: '0.001',
            takerCoefficient: '2',
          },
          { symbol: 'NEW-USDT', last: '1' },
        ],
      }),
    },
    returns: {
      tickers: {
        'BTC/USDT': { last: 102.5, percentage: 2.5, timestamp: 1735787045000 },
        'NEW/USDT': { last: 1 },
      },
      markets: {
        'BTC/USDT': { taker: 0.002, precision: { amount: 0.00001, price: 0.1 }, margin: false },
        'BTC/USDT:USDT': { id: 'XBTUSDTM', swap: true, linear: true, contractSize: 0.001 },
        'BTC/USD:BTC-250328': { future: true, inverse: true, contractSize: 1 },
      },
    },
  },
  'the mode of an account may stand in the older version, all else of a unified one in the newer': {
    // A 404 on the newer mode endpoint leads to the older one, even when the body is a page and no
    // JSON. Once that says UNIFIED, currencies and markets come from the newer endpoints. Spot
    // calls a live market TradingEnabled and contracts call it Open; both have to become active.
    // The lotSize of 1 gives the smallest amount.
    call: async (exchange) => ({ markets: await exchange.loadMarkets(), currencies: exchange.currencies }),
    dialogue: {
      'GET /api/ua/v2/account/mode': reply({ status: 404, body: '<html>Not Found</html>' }),
      'GET /api/ua/v1/account/mode': success({ selfAccountMode: 'UNIFIED' }),
      'GET /api/ua/v2/asset/currencies': success([
        { currency: 'USDT', list: [{ chain: 'trx', minWithdrawFee: '1.5' }] },
      ]),
      'GET /api/ua/v2/market/instrument?tradeType=SPOT': success({
        list: [
          {
            symbol: 'BTC-USDT',
            baseCurrency: 'BTC',
            quoteCurrency: 'USDT',
            tradingStatus: 'TradingEnabled',
            tradingStartTime: 1507032000000,
          },
        ],
      }),
      'GET /api/ua/v2/market/instrument?tradeType=FUTURES': success({
        list: [
          {
            symbol: 'XBTUSDTM',
            baseCurrency: 'XBT',
            quoteCurrency: 'USDT',
            settlementCurrency: 'USDT',
            contractType: '0',
            tradingStatus: 'Open',
            lotSize: '1',
          },
        ],
      }),
    },
    returns: {
      markets: {
        'BTC/USDT': { active: true, created: 1507032000000 },
        'BTC/USDT:USDT': { active: true, limits: { amount: { min: 1 } } },
      },
      currencies: { USDT: { type: 'crypto', networks: { TRC20: { id: 'trx', fee: 1.5 } } } },
    },
  },
  'an account whose mode is told nowhere is a classic one': {
    // Both endpoints must be missing before the answer is false. A 410 with an empty body and a
    // 404 with a JSON body count alike as missing.
    call: (exchange) => exchange.isUTAEnabled(),
    dialogue: {
      'GET /api/ua/v2/account/mode': reply({ status: 410, body: '' }),
      'GET /api/ua/v1/account/mode': reply({ status: 404, body: { code: '404000', msg: 'Url Not Found' } }),
    },
    returns: false,
  },
  'a mode that cannot be told at the moment is not taken for a classic one': {
    // A 503 says nothing about the account, so the error goes to the caller and the older endpoint
    // is not tried. Answering false here would send a unified account down the classic roads.
    call: (exchange) => exchange.isUTAEnabled(),
    dialogue: { 'GET /api/ua/v2/account/mode': reply({ status: 503, body: 'Service Unavailable' }) },
    throws: new ExchangeNotAvailable(),
  },
  'nor is one that an answer without anything leaves open': {
    // The reply arrives but holds no mode, which is an error too and not a reason to fall back.
    call: (exchange) => exchange.isUTAEnabled(),
    dialogue: { 'GET /api/ua/v2/account/mode': {} },
    throws: new BadResponse(),
  },
  'a dated future of a unified account does not stand for the perpetual contract': {
    // The uta parameter settles the kind for this one call, so no mode is asked for. The rows are
    // the classic contracts under unified names: contractType is '1' where there was an expireDate
    // and '0' where there was none. Both rows have XBT as their base, so the date must keep their
    // symbols apart.
    call: (exchange) => exchange.fetchMarkets({ uta: true }),
    dialogue: {
      'GET /api/ua/v2/market/instrument?tradeType=SPOT': success({ list: [] }),
      'GET /api/ua/v2/market/instrument?tradeType=FUTURES': success({
        list: contracts.map(({ settleCurrency, expireDate, ...contract }) => ({
          ...contract,
          settlementCurrency: settleCurrency,
          contractType: expireDate ? '1' : '0',
          expiryTime: expireDate,
        })),
      }),
    },
    returns: [
      { symbol: 'BTC/USDT:USDT', swap: true },
      { symbol: 'BTC/USD:BTC-250328', future: true },
    ],
  },
});

/**
 * The row that ought to be read. Cases spread it and set a type; a balance of 9 marks a row that
 * must be left alone.
 */
const hfRow = { currency: 'BTC', balance: '2', available: '2', holds: '0' };

// From here on the markets are given and the account is classic without high-frequency trading, so
// a dialogue lists requests for markets or mode only where a case needs them or lays other options
// over these.
testAdapter(kucoin, credentials, markets, {
  'a high-frequency account may be listed under either name': {
    // The same request is answered in two ways, one for each call. Where trade_hf is listed it
    // wins over trade; where it is not, trade is the account. Both calls must therefore find 2 and
    // not 9.
    call: async (exchange) => [await exchange.fetchBalance(), await exchange.fetchBalance()],
    settings: highFrequency,
    dialogue: {
      'GET /api/v1/accounts': inTurn(
        success([
          { ...hfRow, type: 'main', balance: '9' },
          { ...hfRow, type: 'trade' },
        ]),
        success([
          { ...hfRow, type: 'trade', balance: '9' },
          { ...hfRow, type: 'trade_hf' },
        ]),
      ),
    },
    returns: [{ total: { BTC: 2 } }, { total: { BTC: 2 } }],
  },
  'high-frequency trading does not turn the margin account into the trading account': {
    // The total may be called totalBalance or total. Used is what is not available, 3 - 1 = 2, and
    // debt adds the interest to the liability, 1 + 0.01 = 1.01. The USDT row has no interest, so
    // its debt stays at 5.
    call: (exchange) => exchange.fetchBalance({ type: 'margin' }),
    settings: highFrequency,
    dialogue: {
      'GET /api/v3/margin/accounts?queryType=ALL': success({
        accounts: [
          { currency: 'BTC', totalBalance: '3', availableBalance: '1', liability: '1', interest: '0.01' },
          { currency: 'USDT', total: '9', available: '9', liability: '5' },
        ],
      }),
    },
    returns: { BTC: { total: 3, used: 2, debt: 1.01 }, USDT: { debt: 5 } },
  },
  'a unified account has one balance': {
    // No total is sent, so it is the sum of available and hold, 1 + 0.5 = 1.5. The timestamp is
    // taken from ts.
    call: (exchange) => exchange.fetchBalance(),
    settings: unified,
    dialogue: {
      'GET /api/ua/v2/unified/account/balance': success({
        ts: 1735787045000,
        accounts: [{ currencies: [{ currency: 'BTC', available: '1', hold: '0.5' }] }],
      }),
    },
    returns: { BTC: { total: 1.5 }, timestamp: 1735787045000 },
  },
  'its other accounts call what is held otherwise': {
    // What the unified balance names hold is named locked here. If it were not read, used would
    // not be the 0.5 that is expected.
    call: (exchange) => exchange.fetchBalance({ type: 'funding' }),
    settings: unified,
    dialogue: {
      'GET /api/ua/v2/account/balance?accountType=FUNDING': success({
        accounts: [{ currencies: [{ currency: 'BTC', available: '1', locked: '0.5', balance: '1.5' }] }],
      }),
    },
    returns: { BTC: { free: 1, used: 0.5, total: 1.5 } },
  },
  'a transfer of a unified account tells its kind in words': {
    // A market symbol in place of an account means its isolated margin, here on the paying side,
    // so the tag goes under fromAccountTag. The caller's toUserId is sent as toUid. A fixed
    // clientOid lets the whole body be compared.
    call: (exchange) =>
      exchange.transfer('USDT', 5, 'BTC/USDT', 'unified', {
        clientOid: 'c1',
        transferType: 'PARENT_TO_SUB',
        toUserId: '7',
      }),
    settings: unified,
    dialogue: { 'POST /api/ua/v2/account/transfer': success({ orderId: 't1' }) },
    body: {
      currency: 'USDT',
      amount: '5',
      clientOid: 'c1',
      toUid: '7',
      fromAccountTag: 'BTC-USDT',
      fromAccountType: 'ISOLATED',
      toAccountType: 'UNIFIED',
      transferType: 'PARENT_TO_SUB',
    },
    returns: { id: 't1' },
  },
  'a transfer of all that is there is not rounded up': {
    // The amount is cut to eight decimals. Rounding would give 0.12345679, more than the account
    // holds. The result carries the cut amount too, so the caller sees what was really moved. No
    // clientOid is given, so a pattern checks just the amount.
    call: (exchange) => exchange.transfer('BTC', 0.123456789, 'spot', 'main'),
    dialogue: { 'POST /api/v3/accounts/universal-transfer': success({ orderId: 't1' }) },
    body: /"amount":"0.12345678"/,
    returns: { amount: 0.12345678 },
  },
  'an account that is unknown is no empty one': {
    // The empty dialogue means the refusal has to come before a request is made. An empty balance
    // would look like an account without money.
    call: (exchange) => exchange.fetchBalance({ type: 'earn' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a transfer to a market means its isolated margin': {
    // The symbol stands on the receiving side this time, so its id goes to toAccountTag and there
    // is no fromAccountTag. Without a transferType the type is INTERNAL.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'BTC/USDT', { clientOid: 'c1' }),
    dialogue: { 'POST /api/v3/accounts/universal-transfer': success({ orderId: 't1' }) },
    body: {
      currency: 'USDT',
      amount: '5',
      clientOid: 'c1',
      toAccountTag: 'BTC-USDT',
      type: 'INTERNAL',
      fromAccountType: 'TRADE',
      toAccountType: 'ISOLATED',
    },
    returns: { id: 't1', amount: 5, fromAccount: 'spot', toAccount: 'BTC/USDT', status: 'ok' },
  },
  'a transfer from the mining account names the market otherwise': {
    // Mining goes through another endpoint with a body of its own: the account is called pool,
    // kinds are in lower case, and the market id stands under toTag.
    call: (exchange) => exchange.transfer('USDT', 5, 'mining', 'BTC/USDT', { clientOid: 'c1' }),
    dialogue: { 'POST /api/v2/accounts/inner-transfer': success({ orderId: 't1' }) },
    body: {
      currency: 'USDT',
      amount: '5',
      clientOid: 'c1',
      from: 'pool',
      to: 'isolated',
      toTag: 'BTC-USDT',
    },
  },
  'the ledger of contracts tells the direction by the kind or the sign, and has pages of any length': {
    // A realised result has its direction in the sign: -1.5 goes out and 2 comes in. TransferOut
    // carries a plain 4, so there the type has to decide. Amounts are told without a sign in
    // either case. With no start given, the limit of 1000 is passed on as it is.
    call: (exchange) => exchange.fetchLedger('USDT', undefined, 1000, { type: 'swap' }),
    settings: highFrequency,
    dialogue: {
      'GET /api/v1/accounts': success([]),
      'GET /api/v1/transaction-history?currency=USDT&maxCount=1000': success({
        dataList: [
          { time: 1, type: 'RealisedPNL', amount: -1.5, currency: 'USDT', status: 'Completed' },
          { time: 2, type: 'RealisedPNL', amount: 2, currency: 'USDT' },
          { time: 3, type: 'TransferOut', amount: 4, currency: 'USDT' },
        ],
      }),
    },
    returns: [
      { type: 'trade', direction: 'out', amount: 1.5, account: 'CONTRACT', status: 'ok' },
      { direction: 'in', amount: 2 },
      { type: 'transfer', direction: 'out', amount: 4 },
    ],
  },
  'ids keep all their digits, also in a text within the answer': {
    // Both ids lie above 2^53 and are odd, so a JavaScript number cannot hold them. The answer is
    // therefore raw text, since success() with number literals would have lost the last digit
    // before the adapter saw it. String.raw keeps the backslashes, so context remains a JSON text
    // within the JSON, and its tradeId needs the same care as the outer id.
    call: (exchange) => exchange.fetchLedger('USDT', undefined, undefined, { type: 'spot' }),
    dialogue: {
      'GET /api/v1/accounts': success([]),
      'GET /api/v1/accounts/ledgers?currency=USDT': String.raw`{"code":"200000","data":{"items":[{"id": 11067996711960579,"currency":"USDT","amount":"1","context":"{\"tradeId\":11067996711960577,\"orderId\":\"o1\"}","createdAt":5}]}}`,
    },
    returns: [{ id: '11067996711960579', referenceId: '11067996711960577', timestamp: 5 }],
  },
  'a withdrawal names the chain and is no deposit': {
    // The network TRC20 is translated to the chain id trx. With includeFee the fee is taken out of
    // the amount, which is sent as INTERNAL. The reply holds nothing but an id, so type and
    // currency must come from the call itself.
    call: (exchange) =>
      exchange.withdraw('USDT', 10, 'T-address', undefined, { network: 'TRC20', includeFee: true }),
    dialogue: { 'POST /api/v3/withdrawals': success({ withdrawalId: 'w1' }) },
    body: {
      currency: 'USDT',
      toAddress: 'T-address',
      withdrawType: 'ADDRESS',
      chain: 'trx',
      amount: 10,
      feeDeductType: 'INTERNAL',
    },
    returns: { id: 'w1', type: 'withdrawal', currency: 'USDT' },
  },
  'a withdrawal without an id is not reported as sent': {
    // The code reports success, yet without a withdrawalId there is nothing by which the caller
    // could follow the money, so this has to fail.
    call: (exchange) => exchange.withdraw('USDT', 10, 'T-address'),
    dialogue: { 'POST /api/v3/withdrawals': success({}) },
    throws: new BadResponse(),
  },
  'withdrawal fees stand at the chains, and money without chains has none': {
    // A minimum fee above zero is a fixed fee, as with 1.5 for trx. For eth it is zero, so the
    // rate of 0.005 counts and percentage is true. The currency as a whole has no fee, as its
    // chains differ. Null for chains must give empty networks and not an error.
    call: (exchange) => exchange.fetchDepositWithdrawFees(),
    dialogue: {
      'GET /api/v3/currencies': success([
        {
          currency: 'USDT',
          chains: [
            { chainId: 'trx', withdrawalMinFee: '1.5', withdrawFeeRate: '0.005' },
            { chainId: 'eth', withdrawalMinFee: '0', withdrawFeeRate: '0.005' },
          ],
        },
        { currency: 'EUR', chains: null },
      ]),
    },
    returns: {
      USDT: {
        withdraw: { fee: undefined },
        networks: {
          TRC20: { withdraw: { fee: 1.5, percentage: false } },
          ERC20: { withdraw: { fee: 0.005, percentage: true } },
        },
      },
      EUR: { networks: {} },
    },
  },
  'old deposits are asked for and stamped in seconds': {
    // A range in early 2018 goes to the old endpoint, which counts in seconds: 1514764800000 is
    // sent as 1514764800, and createAt is multiplied by 1000 on the way back. The page size stays
    // 500 although 5 are wanted. A walletTxId holds hash and address, parted by the @.
    call: (exchange) => exchange.fetchDeposits('BTC', Date.UTC(2018, 0), 5, { until: Date.UTC(2018, 1) }),
    dialogue: {
      'GET /api/v1/hist-deposits?currency=BTC&pageSize=500&startAt=1514764800&endAt=1517443200': success({
        items: [
          { currency: 'BTC', createAt: 1515000000, amount: '1', walletTxId: 'hash@address', isInner: true },
        ],
      }),
    },
    returns: [{ type: 'deposit', timestamp: 1515000000000, txid: 'hash', address: 'address' }],
  },
  'a whole history of deposits has the old ones and the others': {
    // The range is split at 1550448000000, midnight UTC on 18 February 2019. The old endpoint gets
    // the part before it in seconds, up to 1550447999, and the other one the rest in milliseconds.
    // The start is one millisecond early, which in whole seconds makes 1514764799. The results are
    // joined with the older first.
    call: (exchange) => exchange.fetchDeposits('BTC', Date.UTC(2018, 0), undefined, { paginate: true }),
    dialogue: {
      'GET /api/v1/hist-deposits?currency=BTC&pageSize=500&startAt=1514764799&endAt=1550447999': success({
        items: [{ currency: 'BTC', createAt: 1515000000, walletTxId: 'old' }],
      }),
      'GET /api/v1/deposits?currency=BTC&pageSize=500&startAt=1550448000000&endAt=1735787045678': success({
        items: [{ currency: 'BTC', createdAt: 1600000000000, walletTxId: 'new' }],
      }),
    },
    returns: [{ txid: 'old' }, { txid: 'new' }],
  },
  'which kind the account is, is asked before its history is read': {
    // Empty options leave both questions open, so the mode and then the high-frequency flag are
    // asked for before the endpoint is chosen. The true flag leads to hf/fills. Paging begins one
    // millisecond before the wanted time: 1735355045678 becomes 1735355045677.
    call: (exchange) =>
      exchange.fetchMyTrades('BTC/USDT', now - 5 * 86_400_000, undefined, { paginate: true }),
    settings: { options: {} },
    dialogue: {
      'GET /api/ua/v2/account/mode': success({ selfAccountMode: 'CLASSIC' }),
      'GET /api/v1/hf/accounts/opened': success(true),
      'GET /api/v1/hf/fills?symbol=BTC-USDT&startAt=1735355045677&limit=100&endAt=1735787045678': success({
        items: [{ tradeId: '1', symbol: 'BTC-USDT', createdAt: now - 1000 }],
      }),
    },
    returns: [{ id: '1' }],
  },
  'a history of closed positions, too, is no page, however long it is': {
    // There are 51 rows and one is of another contract, so 50 must be left. They come from a
    // single request for up to 200 rows.
    call: async (exchange) => {
      // Five days fit into one request, so the dialogue has one entry for the history.
      const [symbols, since] = [['BTC/USDT:USDT'], now - 5 * 86_400_000];
      // The count is enough here, as it shows both that the foreign row is gone and that no row of
      // the wanted contract was lost.
      return (await exchange.fetchPositionsHistory(symbols, since, undefined, { paginate: true })).length;
    },
    settings: { options: { hf: false } },
    dialogue: {
      'GET /api/ua/v2/account/mode': success({ selfAccountMode: 'CLASSIC' }),
      'GET /api/v1/history-positions?symbol=XBTUSDTM&from=1735355045677&limit=200&to=1735787045678': success({
        items: Array.from({ length: 51 }, (_, index) => ({
          symbol: index === 0 ? 'ETHUSDTM' : 'XBTUSDTM',
          closeTime: now - index,
        })),
      }),
    },
    returns: 50,
  },
  'that of a unified account begins in 2025, and is read day by day': {
    // The start of 1 is moved up to the first minute of 2025, so no requests are spent on the
    // years before. A window spans 86400000 ms, from 1735689659999 to 1735776059999, and the next
    // begins one millisecond before the last one ended, so that nothing falls between them.
    // Execution times count nanoseconds.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT', 1, undefined, { paginate: true }),
    settings: unified,
    dialogue: {
      'GET /api/ua/v2/unified/order/execution?symbol=BTC-USDT&startAt=1735689659999&pageSize=100&endAt=1735776059999&tradeType=SPOT':
        success({ items: [{ tradeId: '1', liquidityRole: 'TAKER', executionTime: '1735700000000000000' }] }),
      'GET /api/ua/v2/unified/order/execution?symbol=BTC-USDT&startAt=1735776059998&pageSize=100&endAt=1735787045678&tradeType=SPOT':
        success({ items: [{ tradeId: '2', liquidityRole: 'TAKER', executionTime: '1735780000000000000' }] }),
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'a history of orders is read by the kind of the account, too, and begins with those that were opened then':
    {
      // The mode is open but hf is given, so just the mode is asked for. Order 1 was created six
      // days ago and is dropped although the endpoint returned it, because the start five days ago
      // refers to the time of creation.
      call: (exchange) =>
        exchange.fetchClosedOrders('BTC/USDT', now - 5 * 86_400_000, undefined, { paginate: true }),
      settings: { options: { uta: undefined, hf: true } },
      dialogue: {
        'GET /api/ua/v2/account/mode': success({ selfAccountMode: 'CLASSIC' }),
        'GET /api/v1/hf/orders/done?symbol=BTC-USDT&tradeType=TRADE&status=done&startAt=1735355045677&limit=100&endAt=1735787045678':
          success({
            items: [
              { id: '2', symbol: 'BTC-USDT', createdAt: now - 1000 },
              { id: '1', symbol: 'BTC-USDT', createdAt: now - 6 * 86_400_000 },
            ],
          }),
      },
      returns: [{ id: '2' }],
    },
  'the size of a contract that is no longer listed is unknown, and so is its cost': {
    // ABCUSDTM is not among the markets, so its contract size is not known and a cost of 5 * 100
    // would be a guess. ABC-USDT is not listed either, but its dash marks a spot pair, where the
    // amount is in the base currency and 500 is right.
    call: (exchange) => exchange.fetchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
    dialogue: {
      'GET /api/v1/fills': success({
        items: [
          { tradeId: '1', symbol: 'ABCUSDTM', size: 5, price: '100', createdAt: 1 },
          { tradeId: '2', symbol: 'ABC-USDT', size: 5, price: '100', createdAt: 2 },
        ],
      }),
    },
    returns: [{ amount: 5, cost: undefined }, { cost: 500 }],
  },
  'an order does not wait for the book of a unified account': {
    // Rate limiting is switched on for this case. A full book weighs 500, as the cost table below
    // shows, and that weight must not hold back the order that follows.
    call: async (exchange) => {
      await exchange.fetchOrderBook('BTC/USDT');
      // The clock starts after the book has arrived, so only the wait before the order is
      // measured.
      const start = performance.now();
      await exchange.createOrder('BTC/USDT', 'limit', 'buy', 2, 100);
      // A boolean is compared because the exact time differs from run to run.
      return performance.now() - start < 1000;
    },
    settings: { ...unified, enableRateLimit: true },
    dialogue: {
      'GET /api/ua/v2/market/orderbook?tradeType=SPOT&limit=FULL&symbol=BTC-USDT': success({}),
      'POST /api/ua/v2/unified/order/place': success({ orderId: '7' }),
    },
    returns: true,
  },
  'an address is found under either name of its network': {
    // TRX and TRC20 mean the same network, and the result uses TRC20. The eth row stands first, so
    // taking the first address would fail. The memo becomes the tag.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRX' }),
    settings: unified,
    dialogue: {
      'GET /api/ua/v2/asset/deposit/address?currency=USDT': success([
        { chainId: 'eth', address: '0xabc' },
        { chainId: 'trx', address: 'Tabc', memo: '7' },
      ]),
    },
    returns: { address: 'Tabc', network: 'TRC20', tag: '7', currency: 'USDT' },
  },
  'an address on another network is not given instead': {
    // The one address on offer belongs to Ethereum. Handing it out for SOL could cost the caller
    // the deposit, so an error is due.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'SOL' }),
    settings: unified,
    dialogue: {
      'GET /api/ua/v2/asset/deposit/address?currency=USDT': success([{ chainId: 'eth', address: '0xabc' }]),
    },
    throws: new InvalidAddress(),
  },
  'interest is owed on both currencies of an isolated account': {
    // One asset gives two entries, base first and then quote. The principal is what was borrowed,
    // and the interest is told apart from it.
    call: (exchange) =>
      exchange.fetchBorrowInterest(undefined, 'BTC/USDT', undefined, undefined, { marginMode: 'isolated' }),
    dialogue: {
      'GET /api/v3/isolated/accounts': success({
        assets: [
          {
            symbol: 'BTC-USDT',
            baseAsset: { currency: 'BTC', liabilityPrincipal: '1', liabilityInterest: '0.1' },
            quoteAsset: { currency: 'USDT', liabilityPrincipal: '50', liabilityInterest: '2' },
          },
        ],
      }),
    },
    returns: [
      { currency: 'BTC', amountBorrowed: 1, interest: 0.1, symbol: 'BTC/USDT', marginMode: 'isolated' },
      { currency: 'USDT', amountBorrowed: 50, interest: 2 },
    ],
  },
  'with a start, no more of it is asked for than the usual page': {
    // The limit of 3 is raised to a maxCount of 50 when a start is given. Without a start, as in
    // the case with 1000 above, the limit goes out unchanged.
    call: (exchange) => exchange.fetchLedger('USDT', 1, 3, { type: 'swap' }),
    dialogue: {
      'GET /api/v1/accounts': success([]),
      'GET /api/v1/transaction-history?startAt=1&currency=USDT&maxCount=50': success({ dataList: [] }),
    },
    returns: [],
  },
  'the margin account has a ledger of its own': {
    // The rows come as a plain list here and not under items or dataList, so the reader has to
    // accept this form as well.
    call: (exchange) => exchange.fetchLedger('USDT', undefined, undefined, { type: 'margin' }),
    dialogue: {
      'GET /api/v1/accounts': success([]),
      'GET /api/v3/hf/margin/account/ledgers?currency=USDT': success([{ id: '1', currency: 'USDT' }]),
    },
    returns: [{ id: '1' }],
  },
  'candles come in three forms': {
    // Spot rows are open, close, high, low and count seconds; contract rows are open, high, low,
    // close and count milliseconds; unified rows have the contract order, seconds and one more
    // value, which is dropped. All three must end as the same candle. The spot range ends 3600
    // seconds after its start, the second case reaches back one hour from now, and the third asks
    // for 500 candles but its range is held to 200.
    call: async (exchange) => [
      await exchange.fetchOHLCV('BTC/USDT', '1h', 1735780000000, 1),
      await exchange.fetchOHLCV('BTC/USDT:USDT', '1h', undefined, 1),
      await exchange.fetchOHLCV('BTC/USDT:USDT', '1h', 1735783200000, 500, { uta: true }),
    ],
    dialogue: {
      'GET /api/v1/market/candles?symbol=BTC-USDT&type=1hour&startAt=1735780000&endAt=1735783600': success([
        ['1735780000', '1', '2', '4', '0.5', '7'],
      ]),
      'GET /api/v1/kline/query?symbol=XBTUSDTM&granularity=60&from=1735783445678&to=1735787045678': success([
        [1735783200000, 1, 4, 0.5, 2, 7],
      ]),
      // 200 hours
      'GET /api/ua/v2/market/kline?symbol=XBTUSDTM&tradeType=FUTURES&interval=1hour&startAt=1735783200&endAt=1736503200':
        success({ list: [[1735783200, '1', '4', '0.5', '2', '7', '14']] }),
    },
    returns: [
      [[1735780000000, 1, 4, 0.5, 2, 7]],
      [[1735783200000, 1, 4, 0.5, 2, 7]],
      [[1735783200000, 1, 4, 0.5, 2, 7]],
    ],
  },
  'single orders of a book begin with their ids, and times may count nanoseconds': {
    // A row is id, price, amount and time, so reading it from the front would take 60e1 for a
    // price. The 19 digits of ts are brought down to milliseconds, and sequence becomes the nonce
    // as a number.
    call: (exchange) => exchange.fetchL3OrderBook('BTC/USDT'),
    dialogue: {
      'GET /api/v3/market/orderbook/level3?symbol=BTC-USDT': success({
        sequence: '5',
        ts: 1735787045123456800,
        bids: [['60e1', '99', '1', '1735787045123456789']],
        asks: [['60e2', '101', '2', '1735787045123456789']],
      }),
    },
    returns: { bids: [[99, 1]], asks: [[101, 2]], nonce: 5, timestamp: 1735787045123 },
  },
  'a unified book has the depth that the caller wants': {
    // The wanted depth goes up to the next size on offer: 5 asks for 20, 50 for 100, 200 for 200,
    // and no limit for FULL.
    call: async (exchange) => {
      // What matters are the four requests, so the books themselves are not returned.
      for (const limit of [undefined, 5, 50, 200]) await exchange.fetchOrderBook('BTC/USDT', limit);
    },
    settings: unified,
    dialogue: Object.fromEntries(
      ['FULL', 20, 100, 200].map((limit) => [
        `GET /api/ua/v2/market/orderbook?tradeType=SPOT&limit=${limit}&symbol=BTC-USDT`,
        success({ bids: [], asks: [] }),
      ]),
    ),
  },
  'a text refuses whatever the code': {
    // The code '200' is no refusal in itself, so the message has to pick the error class. The
    // error text is the name of the exchange followed by the answer.
    call: (exchange) => exchange.fetchTime(),
    dialogue: { 'GET /api/v1/timestamp': { code: '200', msg: 'Order size increment invalid.' } },
    throws: new InvalidOrder('kucoin {"code":"200","msg":"Order size increment invalid."}'),
  },
  'a refusal has the class of its code': {
    // The message says nothing useful here, so the code 400100 decides.
    call: (exchange) => exchange.fetchTime(),
    dialogue: { 'GET /api/v1/timestamp': reply({ status: 400, body: { code: '400100', msg: 'No.' } }) },
    throws: new BadRequest('kucoin {"code":"400100","msg":"No."}'),
  },
  'who asks too often is not told that his account is a classic one': {
    // An undefined uta makes the balance ask for the mode first. The refusal must reach the
    // caller; taken for a missing endpoint, it would end in the wrong kind of account.
    call: (exchange) => exchange.fetchBalance(),
    settings: { options: { uta: undefined } },
    dialogue: { 'GET /api/ua/v2/account/mode': { code: '1015', msg: 'frequency limit according to IP' } },
    throws: new RateLimitExceeded(),
  },
  'a page instead of an answer may still name the reason': {
    // The body is no JSON and has no code, so its text is searched for a known phrase. The error
    // then carries that text without the name of the exchange before it.
    call: (exchange) => exchange.fetchTime(),
    dialogue: { 'GET /api/v1/timestamp': 'Exceeded the access frequency' },
    throws: new RateLimitExceeded('Exceeded the access frequency'),
  },
  'no private call goes out without the passphrase': {
    // The check comes before a request is made, hence the empty dialogue.
    call: (exchange) => exchange.fetchBalance(),
    settings: { password: '' },
    dialogue: {},
    throws: new AuthenticationError('kucoin requires "password" credential'),
  },
});

// The cost goes by steps, and a limit between two of them pays for the higher: 101 already costs
// 100, and above 500 the price is that of FULL. The limit of '100' is a string on purpose, since
// parameters may come as text.
test.each([
  [{ limit: 20 }, 10],
  [{ limit: '100' }, 40],
  [{ limit: 101 }, 100],
  [{ limit: 501 }, 500],
  [{ limit: 'FULL' }, 500],
])('a unified book costs by its depth: %j', (params, cost) => {
  // The config is the real entry of the endpoint table, so a change to the costs there shows up
  // here.
  const config = api.utaPrivate.get['market/orderbook'];
  // Without as const this would be an array of mixed types, which TypeScript does not let be
  // spread into fixed parameters.
  const ofBook = ['utaPrivate', 'GET', 'market/orderbook', params, config] as const;
  // A new adapter without credentials will do, for the cost follows from the arguments alone.
  expect(new kucoin().calculateRateLimiterCost(...ofBook)).toBe(cost);
});

// The futures adapter takes the same credentials and markets, but its transfers run between the
// futures account and another one.
testAdapter(kucoinfutures, credentials, markets, {
  'the futures account is paid from others': {
    // The receiver is understood, so the body names just the payer, with spot as TRADE. The
    // applyId serves as the id.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'future'),
    dialogue: { 'POST https://api-futures.kucoin.com/api/v1/transfer-in': success({ applyId: 't1' }) },
    body: { currency: 'USDT', amount: '5', payAccountType: 'TRADE' },
    returns: { id: 't1', amount: 5, fromAccount: 'spot', toAccount: 'future' },
  },
  'and pays them': {
    // In this direction the body names the receiver, and funding is called MAIN.
    call: (exchange) => exchange.transfer('USDT', 5, 'future', 'funding'),
    dialogue: { 'POST https://api-futures.kucoin.com/api/v3/transfer-out': success({ applyId: 't1' }) },
    body: { currency: 'USDT', amount: '5', recAccountType: 'MAIN' },
  },
  'but no others': {
    // Neither side is the futures account, so the call is refused before a request goes out.
    call: (exchange) => exchange.transfer('USDT', 5, 'funding', 'spot'),
    dialogue: {},
    throws: new NotSupported(),
  },
  'contracts are the usual markets': {
    // No type is passed, yet the tickers of contracts are asked for. The time in ts counts
    // nanoseconds and has to come back in milliseconds.
    call: (exchange) => exchange.fetchBidsAsks(),
    dialogue: {
      'GET /api/v1/allTickers': success([
        { symbol: 'XBTUSDTM', bestBidPrice: '99', ts: 1735787045123456800 },
      ]),
    },
    returns: { 'BTC/USDT:USDT': { bid: 99, timestamp: 1735787045123 } },
  },
});
