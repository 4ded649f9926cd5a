/*
 * Drives the adapter through scripted dialogues and checks the requests it sends and what it
 * returns or throws. Cases in the first group start without markets, so they show what is loaded
 * before the actual request. Those in the second get the fixture markets and cover signing,
 * retries, error codes, fees, candles, paging, transfers, ledgers and conversions. inTurn answers
 * repeated requests one after the other, and outcomeOf lets a case list errors beside results. The
 * last test works on an adapter directly and looks up options missing from its markets.
 */
import { expect, test, vi } from 'vitest';
import {
  AuthenticationError,
  BadResponse,
  BadSymbol,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  NotSupported,
} from '../../../../marlix/base/errors.ts';
import { okx } from '../../../../marlix/exchanges/okx/index.ts';
import { inTurn, now, outcomeOf, reply, testAdapter } from '../../harness.ts';
import { credentials, markets, success } from './fixtures.ts';

const instruments = '/api/v5/public/instruments';
const conversions = '/api/v5/asset/convert/history';
const DAY = 86_400_000;
/**
 * Fields written after the spread override these. The 6 in wdTickSz counts decimals and becomes a
 * precision of 1e-6.
 */
const chain = { ccy: 'USDT', name: 'Tether', canDep: true, canWd: true, wdTickSz: '6', minWd: '1' };

testAdapter(okx, credentials, undefined, {
  'the balance road loads currencies and all kinds of markets first': {
    // The properties are read in order, so markets and currencies are looked at once fetchBalance
    // has loaded them. For BTC availEq is 7 and used is 10 - 7 = 3, whatever frozenBal says; for
    // ETH it is empty and availBal steps in. The option has a size of 1 * 0.01 = 0.01. A spot pair
    // without currencies takes them from its id. The signature is a fixed text, so a change of
    // secret, path or time needs a new one.
    call: async (exchange) => ({
      balance: await exchange.fetchBalance(),
      markets: exchange.markets,
      currencies: exchange.currencies,
    }),
    dialogue: {
      'GET /api/v5/asset/currencies': success(
        { ...chain, chain: 'USDT-Avalanche C-Chain', fee: '0.8' },
        { ...chain, chain: 'USDT-TRC20', fee: '1', canWd: false },
        { ccy: 'EUR', chain: '', canDep: true, canWd: true },
      ),
      [`GET ${instruments}?instType=SPOT`]: success(
        { instType: 'SPOT', instId: 'BTC-USDT', baseCcy: '', quoteCcy: '', lever: '10', state: 'live' },
        { instType: 'SPOT', instId: '', state: 'preopen' },
      ),
      [`GET ${instruments}?instType=FUTURES`]: success({
        instType: 'FUTURES',
        instId: 'BTC-USD-250328',
        uly: 'BTC-USD',
        settleCcy: 'BTC',
        ctVal: '100',
        expTime: '1743148800000',
        state: 'live',
      }),
      [`GET ${instruments}?instType=SWAP`]: success(
        { instType: 'SWAP', instId: 'BTC-USDT-SWAP', uly: 'BTC-USDT', settleCcy: 'USDT', expTime: '' },
        // Without its currencies it must not take the place of the spot market.
        { instType: 'SWAP', instId: 'BTC-USDT-NEXT', uly: 'BTC-USDT', settleCcy: '' },
      ),
      [`GET ${instruments}?instType=OPTION&uly=BTC-USD&instFamily=BTC-USD`]: success({
        instType: 'OPTION',
        instId: 'BTC-USD-250328-60000-P',
        uly: 'BTC-USD',
        settleCcy: 'BTC',
        ctVal: '1',
        ctMult: '0.01',
        expTime: '1743148800000',
        stk: '60000',
        optType: 'P',
      }),
      [`GET ${instruments}?instType=OPTION&uly=ETH-USD&instFamily=ETH-USD`]: success(),
      'GET /api/v5/account/balance': success({
        uTime: '1735700000000',
        details: [
          { ccy: 'BTC', eq: '10', availEq: '7', availBal: '6', frozenBal: '4' },
          { ccy: 'ETH', eq: '10', availEq: '', availBal: '6', frozenBal: '4' },
        ],
      }),
    },
    headers: {
      'ok-access-key': 'key',
      'ok-access-passphrase': 'pass phrase',
      'ok-access-timestamp': '2025-01-02T03:04:05.678Z',
      'ok-access-sign': '003HS8iIjjYaCy9DKROSLhMYZb/wvm+q/XwVxGVNwd0=',
    },
    returns: {
      balance: {
        timestamp: 1735700000000,
        BTC: { free: 7, used: 3, total: 10 },
        ETH: { free: 6, used: 4, total: 10 },
      },
      markets: {
        'BTC/USDT': { id: 'BTC-USDT', spot: true, margin: true, active: true, taker: 0.0015 },
        'BTC/USD:BTC-250328': { future: true, inverse: true, contractSize: 100, taker: 0.0005 },
        'BTC/USDT:USDT': { swap: true, linear: true, expiry: undefined, active: false },
        'BTC-USDT-NEXT': { swap: true, contract: true },
        'BTC/USD:BTC-250328-60000-P': { option: true, optionType: 'put', contractSize: 0.01 },
      },
      currencies: {
        USDT: {
          type: 'crypto',
          withdraw: true,
          fee: 0.8,
          networks: { AVAXC: { id: 'USDT-Avalanche C-Chain' }, TRC20: { withdraw: false, precision: 1e-6 } },
        },
        EUR: { type: 'fiat', deposit: true },
      },
    },
  },
  'the price road needs no key and one request for all spot prices': {
    // Without keys the currencies are not asked for. The four instrument requests under the
    // wildcard are futures, swaps and options on two underlyings. From 100 to 110 the change is
    // 10, the percentage 10 and the average 105; an opening price of 0 cannot be divided by and
    // leaves no percentage. NEW-USDT is in no market, so its symbol is made from the id.
    call: (exchange) => exchange.fetchTickers(),
    settings: { apiKey: undefined, secret: undefined, password: undefined },
    dialogue: {
      [`GET ${instruments}?instType=SPOT`]: success({ instType: 'SPOT', instId: 'BTC-USDT', state: 'live' }),
      [`GET ${instruments}?instType=*`]: inTurn(success(), success(), success(), success()),
      'GET /api/v5/market/tickers?instType=SPOT': success(
        { instType: 'SPOT', instId: 'BTC-USDT', last: '110', open24h: '100', vol24h: '2', volCcy24h: '210' },
        { instType: 'SPOT', instId: 'NEW-USDT', last: '1', open24h: '0' },
      ),
    },
    returns: {
      'BTC/USDT': { last: 110, change: 10, percentage: 10, average: 105, quoteVolume: 210 },
      'NEW/USDT': { last: 1, percentage: undefined },
    },
  },
});

testAdapter(okx, credentials, markets, {
  'a POST without fields has no body but still a type': {
    // The body must be empty and not {}, because the signature covers it.
    call: (exchange) => exchange.privatePostAccountSetPositionMode(),
    dialogue: { 'POST /api/v5/account/set-position-mode': success() },
    body: '',
    headers: {
      'content-type': 'application/json',
      'ok-access-sign': 'qZMF4hP5i8hTKIeMAKseJqC9oyMhvgWB/aBPOwiou4g=',
    },
  },
  'a repeated order keeps its id, and a tag that the caller has given it': {
    // The ids come from a counter: if the second attempt drew new ones, it would send tag3 and
    // tag4. The same id is what lets the exchange recognise a repeated order. The broker's tag is
    // filled in where the caller left it out.
    call: (exchange) =>
      exchange.privatePostTradeBatchOrders([{ instId: 'BTC-USDT' }, { instId: 'ETH-USDT', tag: 'mine' }]),
    settings: { options: { maxRetriesOnFailure: 1, brokerId: 'tag' }, uuid16: countingIds() },
    dialogue: {
      'POST /api/v5/trade/batch-orders': inTurn(
        reply({ status: 429, body: { code: '50011' } }),
        reply({
          body: success(),
          expects: {
            body: [
              { instId: 'BTC-USDT', clOrdId: 'tag1', tag: 'tag' },
              { instId: 'ETH-USDT', clOrdId: 'tag2', tag: 'mine' },
            ],
          },
        }),
      ),
    },
  },
  'demo trading differs by a header, on public requests too': {
    call: (exchange) => {
      // The mode has to be on before the request is built. The host stays the same, so the header
      // alone tells demo trading from real.
      exchange.setSandboxMode(true);
      return exchange.fetchTime();
    },
    dialogue: { 'GET https://www.okx.com/api/v5/public/time': success({ ts: '5' }) },
    headers: { 'x-simulated-trading': '1' },
    returns: 5,
  },
  'the reason of a refusal stands in its first entry': {
    // The outer code 1 does not tell the reason; sCode does, and the message still carries the
    // whole answer.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /api/v5/account/balance': { code: '1', data: [{ sCode: '51008', sMsg: 'Insufficient' }] },
    },
    throws: new InsufficientFunds('okx {"code":"1","data":[{"sCode":"51008","sMsg":"Insufficient"}]}'),
  },
  'or only in its text': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /api/v5/account/balance': { code: '9', data: [{ sCode: '', sMsg: 'a server error' }] } },
    throws: new ExchangeNotAvailable(),
  },
  'the passphrase is a credential too': {
    call: (exchange) => exchange.fetchBalance(),
    settings: { password: '' },
    dialogue: {},
    throws: new AuthenticationError('okx requires "password" credential'),
  },
  'the funding account is asked for by its type': {
    call: (exchange) => exchange.fetchBalance({ instType: 'funding' }),
    dialogue: {
      'GET /api/v5/asset/balances': success({ ccy: 'AE', bal: '5', availBal: '4', frozenBal: '1' }),
    },
    returns: { AET: { free: 4, used: 1, total: 5 } },
  },
  'a fee is negative on the exchange, and that of contracts settled in USDT stands apart': {
    // The sign is turned round: a positive makerU of 0.0001 is a rebate and becomes -0.0001. There
    // is no takerU, so the taker fee falls back to -0.0005 and becomes 0.0005.
    call: async (exchange) => {
      const general = await exchange.fetchTradingFee('BTC/USDT:USDT');
      // This selects the entry of feeGroup to use in the second answer, and that entry wins over
      // makerU: 0.0003 instead of -0.0001.
      exchange.market('BTC/USDT:USDT').info.groupId = '2';
      return [general, await exchange.fetchTradingFee('BTC/USDT:USDT')];
    },
    dialogue: {
      'GET /api/v5/account/trade-fee?instType=SWAP&uly=BTC-USDT&instFamily=BTC-USDT': inTurn(
        success({ maker: '-0.0002', makerU: '0.0001', taker: '-0.0005' }),
        success({
          makerU: '0.0001',
          feeGroup: [
            { groupId: '1', maker: '-0.1', taker: '-0.1' },
            { groupId: '2', maker: '-0.0003', taker: '-0.0006' },
          ],
        }),
      ),
    },
    returns: [
      { symbol: 'BTC/USDT:USDT', maker: -0.0001, taker: 0.0005 },
      { maker: 0.0003, taker: 0.0006 },
    ],
  },
  'an ongoing maintenance wins over one that is only planned': {
    call: (exchange) => exchange.fetchStatus(),
    dialogue: {
      'GET /api/v5/system/status': success({ state: 'ongoing', end: '7' }, { state: 'scheduled', end: '9' }),
    },
    returns: { status: 'maintenance', eta: 7 },
  },
  'deep books have an endpoint of their own': {
    // The bids arrive with the lowest price first and are sorted so that the best one, 1, leads.
    call: (exchange) => exchange.fetchOrderBook('BTC/USDT', 500),
    dialogue: {
      'GET /api/v5/market/books-full?instId=BTC-USDT&sz=500': success({
        asks: [['2', '1', '3']],
        bids: [
          ['0.5', '1', '1'],
          ['1', '1', '2'],
        ],
        ts: '5',
      }),
    },
    returns: {
      timestamp: 5,
      asks: [[2, 1, 3]],
      bids: [
        [1, 1, 2],
        [0.5, 1, 1],
      ],
    },
  },
  'old candles have one too, and daily ones start at midnight UTC': {
    // The limit is cut from 1000 to 300 candles. Counted from the start, these end at 86400000 +
    // 300 * 86400000 = 26006400000, which is earlier than until and becomes the upper bound. The
    // lower one is exclusive, hence 86399999. For a swap the volume is the 0.7 in the seventh
    // column, not the 70 before it.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT:USDT', '1d', 86_400_000, 1000, { until: 1e12 }),
    dialogue: {
      'GET /api/v5/market/history-candles?instId=BTC-USDT-SWAP&bar=1Dutc&limit=300&before=86399999&after=26006400000':
        success(['172800000', '1', '4', '1', '2', '70', '0.7', '1', '1']),
    },
    returns: [[172800000, 1, 4, 1, 2, 0.7]],
  },
  'so do the newest ones up to a time, once the oldest of them is old': {
    call: async (exchange) => {
      // A hundred candles that end 1400 minutes ago reach back to 1500, past the 1440 minutes of a
      // day; those that end 1300 minutes ago reach to 1400. The boundary between the endpoints
      // lies between the two. The added 1 in the request keeps a candle that opens exactly at
      // until.
      const ask = (minutes: number) =>
        exchange.fetchOHLCV('BTC/USDT', '1m', undefined, 100, { until: now - minutes * 60_000 });
      return (await Promise.all([1400, 1300].map(ask))).flat();
    },
    dialogue: {
      [`GET /api/v5/market/history-candles?instId=BTC-USDT&bar=1m&limit=100&after=${now - 1400 * 60_000 + 1}`]:
        success(['1', '1', '4', '1', '2', '7', '1', '1', '1']),
      [`GET /api/v5/market/candles?instId=BTC-USDT&bar=1m&limit=100&after=${now - 1300 * 60_000 + 1}`]:
        success(['2', '1', '4', '1', '2', '7', '1', '1', '1']),
    },
    returns: [
      [1, 1, 4, 1, 2, 7],
      [2, 1, 4, 1, 2, 7],
    ],
  },
  'index candles belong to the family and have no volume': {
    // A row has six columns here, and the last one must not be taken for a volume.
    call: (exchange) => exchange.fetchIndexOHLCV('BTC/USDT:USDT', '1h'),
    dialogue: {
      'GET /api/v5/market/index-candles?instId=BTC-USDT&bar=1H&limit=100': success([
        '1',
        '1',
        '1',
        '1',
        '1',
        '1',
      ]),
    },
    returns: [[1, 1, 1, 1, 1, undefined]],
  },
  'pages of trades go back from the oldest id': {
    // The next page asks for ids before the oldest one seen: 8, then 7. A page with a single trade
    // does not end the walk; the empty one does.
    call: (exchange) => exchange.fetchTrades('BTC/USDT', undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /api/v5/market/history-trades?instId=BTC-USDT&limit=100': success(
        { tradeId: '9', ts: '9', px: '1', sz: '1' },
        { tradeId: '8', ts: '8', px: '1', sz: '1' },
      ),
      'GET /api/v5/market/history-trades?instId=BTC-USDT&limit=100&after=8': success({
        tradeId: '7',
        ts: '7',
      }),
      'GET /api/v5/market/history-trades?instId=BTC-USDT&limit=100&after=7': success(),
    },
    returns: [{ id: '9' }, { id: '8' }, { id: '7' }],
  },
  'pages of funding rates go back in time': {
    // One millisecond less than the oldest time, 28800000 - 1, keeps that entry from coming again.
    call: (exchange) =>
      exchange.fetchFundingRateHistory('BTC/USDT:USDT', undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /api/v5/public/funding-rate-history?instId=BTC-USDT-SWAP&limit=100': success({
        instId: 'BTC-USDT-SWAP',
        fundingTime: '28800000',
        realizedRate: '0.0002',
      }),
      'GET /api/v5/public/funding-rate-history?instId=BTC-USDT-SWAP&limit=100&after=28799999': success(),
    },
    returns: [{ symbol: 'BTC/USDT:USDT', fundingRate: 0.0002, timestamp: 28800000 }],
  },
  'a deposit address names its network, also one that the currency list lacks': {
    // The first entry is of another network and the second is not selected, so the third is taken.
    // The request names just the currency, which leaves the choice of network to the adapter.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { networkCode: 'ARBONE' }),
    dialogue: {
      'GET /api/v5/asset/deposit-address?ccy=USDT': success(
        { ccy: 'USDT', chain: 'USDT-TRC20', addr: 'Tabc', selected: true },
        { ccy: 'USDT', chain: 'USDT-Arbitrum One', addr: '0xold', selected: false },
        {
          ccy: 'USDT',
          chain: 'USDT-Arbitrum One',
          addr: '0xabc',
          selected: true,
          addrEx: { comment: 'memo' },
        },
      ),
    },
    returns: { network: 'ARBONE', address: '0xabc', tag: 'memo' },
  },
  'a withdrawal names the chain and pays its present fee': {
    // The currencies are asked for first, because the fee has to be named in the withdrawal. The
    // network is matched regardless of case, and the tag is joined to the address with a colon.
    call: (exchange) => exchange.withdraw('USDT', 10, '0xabc', '123', { network: 'arbone' }),
    dialogue: {
      'GET /api/v5/asset/currencies': success({ ...chain, chain: 'USDT-Arbitrum One', fee: '0.1' }),
      'POST /api/v5/asset/withdrawal': success({ wdId: 'w1', ccy: 'USDT', chain: 'USDT-Arbitrum One' }),
    },
    body: {
      ccy: 'USDT',
      toAddr: '0xabc:123',
      dest: '4',
      amt: '10',
      chain: 'USDT-Arbitrum One',
      fee: '0.1',
    },
    returns: { id: 'w1', type: 'withdrawal', network: 'ARBONE', currency: 'USDT' },
  },
  'a withdrawal that costs a share is not free; where it costs a fixed sum too, this is told': {
    // ERC20 has a rate of 0.05 and no fixed sum, so the rate is told. TRC20 has both, and the
    // single fee field holds the fixed 1. An empty rate, as on BSC, counts as none.
    call: async (exchange) => (await exchange.fetchDepositWithdrawFees()).USDT!.networks,
    dialogue: {
      'GET /api/v5/asset/currencies': success(
        { ...chain, chain: 'USDT-ERC20', fee: '0', burningFeeRate: '0.05' },
        { ...chain, chain: 'USDT-TRC20', fee: '1', burningFeeRate: '0.05' },
        { ...chain, chain: 'USDT-BSC', fee: '0', burningFeeRate: '' },
      ),
    },
    returns: {
      ERC20: { withdraw: { fee: 0.05, percentage: true } },
      TRC20: { withdraw: { fee: 1, percentage: false } },
      BEP20: { withdraw: { fee: 0, percentage: false } },
    },
  },
  'withdrawals that wait for a travel rule or a transfer are pending': {
    call: (exchange) => exchange.fetchWithdrawals(),
    dialogue: {
      'GET /api/v5/asset/withdrawal-history': success(
        { wdId: 'w1', ccy: 'USDT', state: '17', ts: '5' },
        { wdId: 'w2', ccy: 'USDT', state: '19', ts: '6' },
      ),
    },
    returns: [{ status: 'pending' }, { status: 'pending' }],
  },
  'a withdrawal whose answer is lost is not sent again': {
    call: async (exchange) => {
      const send = vi.spyOn(exchange, 'fetch');
      // A 504 leaves open whether the money is on its way, so the three retries allowed must not
      // be used. The fee of 0 counts as given, hence no request for currencies; the error is
      // dropped because the number of calls is what matters.
      await exchange.withdraw('USDT', 10, '0xabc', undefined, { fee: 0 }).catch(() => undefined);
      return send.mock.calls.length;
    },
    settings: { options: { maxRetriesOnFailure: 3 } },
    dialogue: { 'POST /api/v5/asset/withdrawal': reply({ status: 504 }) },
    returns: 1,
  },
  'a transfer to a sub-account goes between its funding accounts': {
    // Both ends are 6, the funding account; subAcct and type 1 tell where the money goes.
    call: (exchange) => exchange.transfer('USDT', 1.5, 'master', 'sub1'),
    dialogue: {
      'POST /api/v5/asset/transfer': success({ transId: 't1', ccy: 'USDT', amt: '1.5', from: '6', to: '6' }),
    },
    body: { ccy: 'USDT', amt: '1.5', type: '1', subAcct: 'sub1', from: '6', to: '6' },
    returns: { id: 't1', amount: 1.5, fromAccount: 'funding' },
  },
  'a transfer of all that is free is not for more than that': {
    // Rounding 1.58 to 1.6 could ask for more than there is, so it is cut to 1.5.
    call: (exchange) => exchange.transfer('USDT', 1.58, 'funding', 'trading'),
    dialogue: { 'POST /api/v5/asset/transfer': success({ transId: 't1' }) },
    body: { ccy: 'USDT', amt: '1.5', type: '0', from: '6', to: '18' },
  },
  'a transfer without an id does not pass for one that was made': {
    call: (exchange) => exchange.transfer('USDT', 1.5, 'spot', 'funding'),
    dialogue: { 'POST /api/v5/asset/transfer': success() },
    throws: new BadResponse(),
  },
  'the ledger tells the balance before an entry': {
    // bal is the balance afterwards: 2 - (-0.5) gives 2.5 before.
    call: (exchange) => exchange.fetchLedger('BTC', undefined, undefined, { until: 9 }),
    dialogue: {
      'GET /api/v5/account/bills?ccy=BTC&end=9': success({
        billId: 'b1',
        ccy: 'BTC',
        type: '8',
        balChg: '-0.5',
        bal: '2',
        ts: '5',
      }),
    },
    returns: [{ id: 'b1', type: 'fee', direction: 'out', amount: 0.5, before: 2.5, after: 2 }],
  },
  'the funding account has a ledger of its own kind': {
    // The bounds are called before and after here, and the start of 5 is sent as 4. The entries
    // are sorted by time before the limit of 1 applies, so b1 at 5 is kept although b2 came first.
    call: (exchange) => exchange.fetchLedger('BTC', 5, 1, { until: 9, method: 'privateGetAssetBills' }),
    dialogue: {
      'GET /api/v5/asset/bills-history?limit=100&ccy=BTC&before=4&after=9': success(
        { billId: 'b2', ccy: 'BTC', clientId: '', type: '1', balChg: '1', bal: '2', ts: '8' },
        { billId: 'b1', ccy: 'BTC', clientId: '', type: '2', balChg: '-1', bal: '1', ts: '5' },
      ),
    },
    returns: [{ id: 'b1', type: 'withdrawal', direction: 'out', amount: 1 }],
  },
  'where that ledger is long, its older parts have an address of their own': {
    call: async (exchange) => {
      const ofFunding = { paginate: true, method: 'privateGetAssetBills' };
      // The start 40 days back belongs to bills-history and the one 20 days back to bills, so the
      // turn lies between them.
      const ledgers = [40, 20].map((days) =>
        exchange.fetchLedger('BTC', now - days * DAY, undefined, ofFunding),
      );
      return (await Promise.all(ledgers)).flat();
    },
    dialogue: {
      'GET /api/v5/asset/bills-history?*': success(),
      'GET /api/v5/asset/bills?*': success(),
    },
    returns: [],
  },
  'a type that is named, an unknown list and an unknown account': {
    call: async (exchange) => [
      await exchange.fetchLedger(undefined, undefined, undefined, { type: 'spot' }),
      await outcomeOf(() => exchange.fetchLedger('BTC', 5, 1, { method: 'privateGetFundingBills' })),
      await outcomeOf(() => exchange.fetchBalance({ type: 'earn' })),
    ],
    dialogue: { 'GET /api/v5/account/bills?instType=SPOT': success() },
    returns: [[], { error: expect.any(NotSupported) }, { error: expect.any(NotSupported) }],
  },
  'a conversion names the pair that exists, and a rejected one is an error': {
    // The pair exists as BTC against USDT, so giving USDT means buying BTC, and szCcy tells that
    // the 30 counts USDT. The trade has an id, but its state turns it into an error.
    call: (exchange) => exchange.createConvertTrade('q1', 'USDT', 'BTC', 30),
    dialogue: {
      'GET /api/v5/asset/convert/currency-pair?fromCcy=USDT&toCcy=BTC': success({
        baseCcy: 'BTC',
        quoteCcy: 'USDT',
      }),
      'POST /api/v5/asset/convert/trade': success({ tradeId: 't1', state: 'rejected' }),
    },
    body: { quoteId: 'q1', baseCcy: 'BTC', quoteCcy: 'USDT', side: 'buy', szCcy: 'USDT', sz: '30' },
    throws: new ExchangeError(),
  },
  'an answer without an id is no conversion': {
    call: (exchange) => exchange.createConvertTrade('q1', 'USDT', 'BTC', 30),
    dialogue: {
      'GET /api/v5/asset/convert/currency-pair?fromCcy=USDT&toCcy=BTC': success({ baseCcy: 'BTC' }),
      'POST /api/v5/asset/convert/trade': success({ quoteId: 'q1', tradeId: '' }),
    },
    throws: new BadResponse(),
  },
  "a conversion is found by the client's id, or else by the exchange's own": {
    // An empty answer for the client's id leads to a walk through the history. Its first page
    // holds t0 to t99 with times from 200 to 101, so the next one asks for what is before 101 and
    // finds t100. The limit of 1 is not passed on to the walk, where a page shorter than 100 means
    // the end; this is how the search for t101 stops.
    call: async (exchange) => [
      await exchange.fetchConvertTrade('mine'),
      await exchange.fetchConvertTrade('t100', undefined, { limit: 1 }),
      await outcomeOf(() => exchange.fetchConvertTrade('t101')),
    ],
    dialogue: {
      [`GET ${conversions}?clTReqId=mine`]: success({ tradeId: 't5', clTReqId: 'mine' }),
      [`GET ${conversions}?clTReqId=t100&limit=1`]: success(),
      [`GET ${conversions}?clTReqId=t101`]: success(),
      [`GET ${conversions}`]: success(
        ...Array.from({ length: 100 }, (_, index) => ({ tradeId: `t${index}`, ts: String(200 - index) })),
      ),
      [`GET ${conversions}?after=101`]: success({ tradeId: 't100', ts: '100' }),
    },
    returns: [{ id: 't5' }, { id: 't100', timestamp: 100 }, { error: expect.any(ExchangeError) }],
  },
  'a purchase swaps the currencies of a conversion': {
    // Buying BTC spends the quote, so from is 60000 USDT and to is 1 BTC.
    call: (exchange) => exchange.fetchConvertTradeHistory('USDT'),
    dialogue: {
      [`GET ${conversions}?limit=100`]: success({
        side: 'buy',
        baseCcy: 'BTC',
        quoteCcy: 'USDT',
        fillBaseSz: '1',
        fillQuoteSz: '60000',
        ts: '5',
      }),
    },
    returns: [{ fromCurrency: 'USDT', fromAmount: 60000, toCurrency: 'BTC', toAmount: 1 }],
  },
});

/** Counts instead of drawing ids. */
function countingIds() {
  // Held by the returned function, so each use of countingIds starts at 1 again.
  let count = 0;
  return () => String(++count);
}

test('an option that is no longer listed is known by its id and by its symbol', () => {
  const exchange = new okx();
  // With an empty list, all that is known must come from the name itself.
  exchange.setMarkets([]);
  const option = { id: 'BTC-USD-240329-50000-C', symbol: 'BTC/USD:BTC-240329-50000-C', active: false };
  // Months count from 0, so 2 is March, as in 240329.
  expect(exchange.safeMarket(option.id)).toMatchObject({ ...option, expiry: Date.UTC(2024, 2, 29) });
  expect(exchange.market(option.symbol)).toEqual(exchange.safeMarket(option.id));
  expect(exchange.market(option.symbol).contractSize).toBe(1);
  // One that is newer than the markets counts as its listed kin do.
  const terms = { baseId: 'BTC', quoteId: 'USD', settleId: 'BTC', strike: 1, optionType: 'call' } as const;
  // The kin shares the currencies but neither strike nor expiry, and its size still applies. The
  // size of 1 found before must not stick to the symbol.
  exchange.setMarkets([exchange.buildMarket({ ...terms, id: 'kin', expiry: 1, contractSize: 0.01 })]);
  expect(exchange.market(option.symbol).contractSize).toBe(0.01);
  expect(exchange.market('ETH/USD:ETH-240329-50000-C').contractSize).toBe(1);
  // The ending of an option alone is not enough; the other parts must be there too.
  expect(() => exchange.market('ABC-C')).toThrow(new BadSymbol('okx does not have market symbol ABC-C'));
});
