/*
 * Checks how the adapter requests and reads contract data such as positions, leverage, open
 * interest and settlements. The first tests call parsers on one shared instance with the fixture
 * markets and send nothing. The regional variants are checked by the addresses they build and the
 * abilities they declare. The remaining cases go through testAdapter, where a call meets scripted
 * answers. Several numbers follow from the contract sizes in the fixtures.
 */
import { expect, test } from 'vitest';
import { BadRequest, BadResponse, ExchangeError, NotSupported } from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { myokx } from '../../../../marlix/exchanges/myokx.ts';
import { okx } from '../../../../marlix/exchanges/okx/index.ts';
import { okxus } from '../../../../marlix/exchanges/okxus.ts';
import { completeMarket, inTurn, now, outcomeOf, testAdapter } from '../../harness.ts';
import { credentials, markets, success } from './fixtures.ts';

const exchange = new okx();
exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));

// In the first row -2 makes a short of 2 contracts; a margin of 100 less a loss of 10 leaves 90 as
// collateral, 100 / 1000 gives 0.1, 5 / 1000 gives 0.005, and 5 / 90 is cut to 0.0555. In the
// second, leverage 4 means 1 / 4 = 0.25, and 1000 * 0.25 = 250. The inverse one holds 10 * 100 =
// 1000 USD: 1000 / 40000 = 0.025 at the mark price, while its margin uses the opening price, 1000
// / 50000 / 5 = 0.004.
test.each<[string, Dict, Dict]>([
  [
    'a short one on cross margin',
    {
      instId: 'BTC-USDT-SWAP',
      mgnMode: 'cross',
      posSide: 'net',
      pos: '-2',
      imr: '100',
      upl: '-10',
      notionalUsd: '1000',
      mmr: '5',
    },
    {
      side: 'short',
      contracts: 2,
      hedged: false,
      collateral: 90,
      initialMarginPercentage: 0.1,
      maintenanceMarginPercentage: 0.005,
      marginRatio: 0.0555,
    },
  ],
  [
    'an isolated one that is hedged',
    {
      instId: 'BTC-USDT-SWAP',
      mgnMode: 'isolated',
      posSide: 'long',
      pos: '1',
      lever: '4',
      notionalUsd: '1000',
    },
    { side: 'long', hedged: true, initialMarginPercentage: 0.25, initialMargin: 250 },
  ],
  [
    'an inverse one, whose worth follows from the price',
    {
      instId: 'BTC-USD-SWAP',
      mgnMode: 'isolated',
      posSide: 'net',
      pos: '10',
      lever: '5',
      avgPx: '50000',
      markPx: '40000',
      notionalUsd: '1000',
    },
    { notional: 0.025, initialMargin: 0.004 },
  ],
  [
    'one without any size',
    {
      instId: 'BTC-USDT-SWAP',
      mgnMode: 'cross',
      posSide: 'net',
      pos: '0',
      imr: '',
      notionalUsd: '0',
      mmr: '0',
    },
    { side: undefined, initialMarginPercentage: undefined, maintenanceMarginPercentage: undefined },
  ],
  [
    'a closed one, which tells its direction',
    { instId: 'BTC-USDT-SWAP', mgnMode: 'cross', posSide: 'net', direction: 'short', closeAvgPx: '5' },
    { side: 'short', hedged: false, lastPrice: 5 },
  ],
  [
    'one on a spot market',
    { instId: 'BTC-USDT', mgnMode: 'cross', posSide: 'net', posCcy: 'BTC', pos: '1' },
    { symbol: 'BTC/USDT', side: 'long' },
  ],
])('reads a position: %s', (_name, raw, expected) => {
  // Fields that a row leaves out are not compared. A position without size has nothing to divide
  // by, so its percentages stay undefined. On the spot market the side follows from posCcy:
  // holding the base currency means long.
  expect(exchange.parsePosition(raw)).toMatchObject(expected);
});

// 28800000 / 3600000 is 8 hours, which has a name; half an hour has none here and stays a count of
// milliseconds.
test.each([
  [28800000, '8h'],
  [1800000, '1800000'],
])('funding every %i ms has the interval %s', (ms, interval) => {
  // The interval is the distance between the two funding times, so the start of 1000 cancels out.
  const raw = { instId: 'BTC-USDT-SWAP', fundingTime: '1000', nextFundingTime: String(1000 + ms) };
  expect(exchange.parseFundingRate(raw)).toMatchObject({ symbol: 'BTC/USDT:USDT', interval });
});

test('the exchange tells whether a contract is linear', () => {
  // The settlement currency differs from both BTC and USD, so comparing names would not settle the
  // question; ctType does.
  const raw = {
    instType: 'SWAP',
    instId: 'BTC-USD_UM-SWAP',
    uly: 'BTC-USD',
    settleCcy: 'USDⓈ',
    ctType: 'linear',
  };
  expect(exchange.parseMarket(raw)).toMatchObject({ settle: 'USDⓈ', linear: true, inverse: false });
});

test('the regional exchanges are the same with hosts of their own, on spot markets only', () => {
  const adapters = [new myokx(), new okxus()];
  // sign() builds the address without sending anything.
  const urls = adapters.map((adapter) => adapter.sign('public/time').url);
  expect(urls).toEqual(['https://eea.okx.com/api/v5/public/time', 'https://us.okx.com/api/v5/public/time']);
  for (const { has, features } of adapters) {
    expect(has).toMatchObject({ spot: true, margin: undefined, swap: false, fetchBalance: true });
    expect(features).toMatchObject({ spot: { sandbox: true }, swap: { linear: undefined } });
  }
});

const day = 86_400_000;

testAdapter(okx, credentials, markets, {
  'leverage may differ between the sides': {
    call: (instance) => instance.fetchLeverage('BTC/USDT:USDT', { marginMode: 'isolated' }),
    dialogue: {
      'GET /api/v5/account/leverage-info?instId=BTC-USDT-SWAP&mgnMode=isolated': success(
        { instId: 'BTC-USDT-SWAP', mgnMode: 'isolated', posSide: 'long', lever: '10' },
        { instId: 'BTC-USDT-SWAP', mgnMode: 'isolated', posSide: 'short', lever: '5' },
      ),
    },
    returns: { symbol: 'BTC/USDT:USDT', marginMode: 'isolated', longLeverage: 10, shortLeverage: 5 },
  },
  'isolated leverage names the side of the position': {
    // 125 is the highest value allowed. The caller names no side, so net is filled in.
    call: (instance) => instance.setLeverage(125, 'BTC/USDT:USDT', { marginMode: 'isolated' }),
    dialogue: { 'POST /api/v5/account/set-leverage': success() },
    body: { lever: 125, mgnMode: 'isolated', instId: 'BTC-USDT-SWAP', posSide: 'net' },
  },
  'too much leverage is refused before anything is sent': {
    call: (instance) => instance.setLeverage(126, 'BTC/USDT:USDT'),
    dialogue: {},
    throws: new BadRequest('okx setLeverage() leverage should be between 1 and 125'),
  },
  'one of several accounts must be named': {
    call: (instance) => instance.fetchPositionMode(),
    dialogue: { 'GET /api/v5/account/config': success({ uid: '1' }, { uid: '2' }) },
    throws: new ExchangeError(
      'okx fetchPositionMode() can not detect position mode, because you have multiple accounts. Set params["accountId"] to desired id from: 1, 2',
    ),
  },
  'payments of a swap that is no longer listed are not those of the one that was asked for': {
    // The LUNA swap is not among the markets and has to go before the limit is applied. At 1500 it
    // is the oldest entry and would otherwise fill the single place; what remains is sorted by
    // time, so 2000 comes first. The request still asks for 100.
    call: (instance) => instance.fetchFundingHistory('BTC/USD:BTC', 1000, 1),
    dialogue: {
      'GET /api/v5/account/bills-archive?type=8&begin=1000&limit=100&instId=BTC-USD-SWAP&ctType=inverse&ccy=BTC&instType=SWAP':
        success(
          { instId: 'BTC-USD-SWAP', billId: '3', balChg: '3', ccy: 'BTC', ts: '3000' },
          { instId: 'BTC-USD-SWAP', billId: '2', balChg: '2', ccy: 'BTC', ts: '2000' },
          { instId: 'LUNA-USD-SWAP', billId: '1', balChg: '1', ccy: 'LUNA', ts: '1500' },
        ),
    },
    returns: [{ id: '2', symbol: 'BTC/USD:BTC', amount: 2 }],
  },
  'closed positions are chosen by the time of their opening': {
    // The lower bound is exclusive, hence 999 for 1000. An answer may hold positions opened
    // outside the range: 2001 is too late and 500 too early, even though the update at 1200 lies
    // within. The limit is applied after this choice, so 100 are requested.
    call: async (instance) => {
      const positions = await instance.fetchPositionsHistory(['BTC/USDT:USDT'], 1000, 5, { until: 2000 });
      return positions.map(({ id }) => id);
    },
    dialogue: {
      'GET /api/v5/account/positions-history?limit=100&before=999&instId=BTC-USDT-SWAP': success(
        { instId: 'BTC-USDT-SWAP', posId: 'late', cTime: '2001', uTime: '9000' },
        { instId: 'BTC-USDT-SWAP', posId: 'wanted', cTime: '1500', uTime: '8000' },
        { instId: 'BTC-USDT-SWAP', posId: 'early', cTime: '500', uTime: '1200' },
      ),
    },
    returns: ['wanted'],
  },
  'the position of a pair is one on margin': {
    // A spot symbol adds instType=MARGIN, and posCcy BTC, the base, makes it long.
    call: (instance) => instance.fetchPosition('BTC/USDT'),
    dialogue: {
      'GET /api/v5/account/positions?instId=BTC-USDT&instType=MARGIN': success({
        instId: 'BTC-USDT',
        posSide: 'net',
        posCcy: 'BTC',
        pos: '2',
      }),
    },
    returns: { symbol: 'BTC/USDT', side: 'long', contracts: 2 },
  },
  'what was closed is named without an order id, and an empty answer names nothing': {
    // Both calls send the same request and inTurn answers them one after the other; outcomeOf
    // turns the error into a value, so both results can stand in one list.
    call: async (instance) => [
      await instance.closePosition('BTC/USDT:USDT'),
      await outcomeOf(() => instance.closePosition('BTC/USDT:USDT')),
    ],
    dialogue: {
      'POST /api/v5/trade/close-position': inTurn(
        success({ clOrdId: '', instId: 'BTC-USDT-SWAP', posSide: 'long', tag: '' }),
        success(),
      ),
    },
    returns: [{ symbol: 'BTC/USDT:USDT' }, { error: expect.any(BadResponse) }],
  },
  'margin taken out some weeks ago stands in the archive': {
    // Reduce is sent as subType 161. The change is -0.5 but the amount is 0.5, as the type already
    // tells the direction.
    call: (instance) =>
      instance.fetchMarginAdjustmentHistory('BTC/USD:BTC', 'reduce', now - 30 * day, undefined, {
        until: now,
      }),
    dialogue: {
      [`GET /api/v5/account/bills-archive?subType=161&mgnMode=isolated&instId=BTC-USD-SWAP&begin=${now - 30 * day}&limit=100&end=${now}`]:
        success({ instId: 'BTC-USD-SWAP', type: '6', posBalChg: '-0.5', ts: String(now - day) }),
    },
    returns: [{ symbol: 'BTC/USD:BTC', type: 'reduce', amount: 0.5, code: 'BTC' }],
  },
  'the first symbol tells whose open interest is meant': {
    // The expiry in the symbol selects FUTURES. The request does not name the contract, so the one
    // that was not asked for has to be left out afterwards.
    call: (instance) => instance.fetchOpenInterests(['BTC/USD:BTC-250328'], { subType: 'inverse' }),
    dialogue: {
      'GET /api/v5/public/open-interest?instType=FUTURES': success(
        { instId: 'BTC-USD-250328', oi: '5', oiCcy: '0.01', oiUsd: '500', ts: '7' },
        { instId: 'BTC-USD-250627', oi: '9' },
      ),
    },
    returns: {
      'BTC/USD:BTC-250328': { openInterestAmount: 5, openInterestValue: 500, baseVolume: 0.01, timestamp: 7 },
    },
  },
  'options are listed by the underlying of the first symbol': {
    call: async (instance) => {
      const symbols = ['BTC/USD:BTC-250328-60000-C'];
      // A default that differs from the symbols: BTC-USD in both requests shows that the symbol
      // wins.
      instance.options.defaultUnderlying = ['ETH-USD'];
      return [await instance.fetchTickers(symbols), await instance.fetchOpenInterests(symbols)];
    },
    dialogue: {
      'GET /api/v5/market/tickers?instType=OPTION&uly=BTC-USD&instFamily=BTC-USD': success(),
      'GET /api/v5/public/open-interest?instType=OPTION&uly=BTC-USD&instFamily=BTC-USD': success(),
    },
    returns: [{}, {}],
  },
  'the open interest of options is counted in the underlying': {
    call: (instance) =>
      instance.fetchOpenInterestHistory('BTC', '1h', undefined, undefined, { type: 'option' }),
    dialogue: {
      'GET /api/v5/rubik/stat/option/open-interest-volume?ccy=BTC&period=1H': success(['7', '123', '456']),
    },
    returns: [{ timestamp: 7, openInterestAmount: 123, baseVolume: 456 }],
  },
  'other timeframes have no such history': {
    call: (instance) => instance.fetchOpenInterestHistory('BTC', '8h'),
    dialogue: {},
    throws: new BadRequest('okx fetchOpenInterestHistory cannot only use the 5m, 1h, and 1d timeframe'),
  },
  'a future is followed by the settlements of those before it': {
    // insId is the spelling in these details, and each takes the time of the entry around it. The
    // settled futures are not in the fixtures, so their symbols are built from the ids.
    call: (instance) => instance.fetchSettlementHistory('BTC/USD:BTC-250328', 1000),
    dialogue: {
      'GET /api/v5/public/delivery-exercise-history?instType=FUTURES&uly=BTC-USD&instFamily=BTC-USD&before=999&limit=100':
        success({
          ts: '2000',
          details: [
            { insId: 'BTC-USD-241227', px: '60000' },
            { insId: 'BTC-USD-241220', px: '1' },
          ],
        }),
    },
    returns: [
      { symbol: 'BTC/USD:BTC-241227', price: 60000, timestamp: 2000 },
      { symbol: 'BTC/USD:BTC-241220', price: 1, timestamp: 2000 },
    ],
  },
  'swaps are never settled': {
    call: (instance) => instance.fetchSettlementHistory('BTC/USDT:USDT'),
    dialogue: {},
    throws: new NotSupported('okx fetchSettlementHistory() supports futures and options markets only'),
  },
  'greeks come for all options of one day': {
    // The request narrows the list down to the day; the strike is then picked by the id, 60000 and
    // not the first entry.
    call: (instance) => instance.fetchGreeks('BTC/USD:BTC-250328-60000-C'),
    dialogue: {
      'GET /api/v5/public/opt-summary?uly=BTC-USD&instFamily=BTC-USD&expTime=250328': success(
        { instId: 'BTC-USD-250328-50000-C', delta: '1' },
        { instId: 'BTC-USD-250328-60000-C', delta: '0.5', markVol: '0.6' },
      ),
    },
    returns: { symbol: 'BTC/USD:BTC-250328-60000-C', delta: 0.5, markImpliedVolatility: 0.6 },
  },
  'a loan is paid back by its currency': {
    call: (instance) => instance.repayCrossMargin('BTC', 0.5),
    dialogue: { 'POST /api/v5/account/spot-manual-borrow-repay': success({ ccy: 'BTC', amt: '0.5' }) },
    body: { ccy: 'BTC', side: 'repay', amt: '0.5' },
    returns: { currency: 'BTC', amount: 0.5 },
  },
});
