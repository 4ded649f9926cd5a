/*
 * Checks how raw answers become uniform records, from tickers, balances and books to ledgers, fees
 * and transfers. Desk fills in the parsers for single items with trivial ones that keep the raw
 * data, so the results of the list parsers show what the base class adds: lookup of markets and
 * currencies, filtering, sorting and limits. One desk with three loaded markets is shared by the
 * tests, which assign nothing to it; where another number format, precision mode or option is
 * needed, a test makes its own instance.
 */
import { expect, test } from 'vitest';
import { BadResponse } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { DECIMAL_PLACES } from '../../../marlix/base/precision.ts';
import type { Currency, Dict, Market, Trade } from '../../../marlix/base/records.ts';

/**
 * The raw item is kept whole in info, next to a copy of its fields.
 */
const record = (raw: Dict): any => ({ ...raw, info: raw });

class Desk extends Exchange {
  override parseTicker = (raw: Dict, market?: Market) => this.safeTicker(record(raw), market);
  override parsePosition = record;
  override parseTransaction = record;
  override parseFundingRate = record;
  override parseDepositAddress = record;
  override parseMarginMode = (raw: Dict, market?: Market) => ({ ...record(raw), symbol: market?.symbol });
  override parseMarketLeverageTiers = (raw: Dict) => raw.tiers;
  override parseDepositWithdrawFee = (raw: Dict, currency?: Currency) => ({
    ...record(raw),
    of: currency?.code,
  });
  /**
   * One item may give several entries, each with the whole item as its info.
   */
  override parseLedgerEntry = (raw: Dict): any =>
    raw.legs.map((leg: Dict) => this.safeLedgerEntry({ ...leg, info: raw }));
  override parseConversion = (raw: Dict, from?: Currency, to?: Currency) => ({
    ...record(raw),
    fromCurrency: from?.code,
    toCurrency: to?.code,
  });
}

const desk = new Desk();
const market = (id: string, base: string, type: string) =>
  ({
    id,
    symbol: type === 'spot' ? `${base}/USDT` : `${base}/USDT:USDT`,
    base,
    quote: 'USDT',
    type,
    spot: type === 'spot',
    swap: type === 'swap',
    contract: type === 'swap',
    contractSize: type === 'swap' ? 0.1 : undefined,
    precision: { price: 0.01 },
  }) as Market;
desk.setMarkets([
  market('BTCUSDT', 'BTC', 'spot'),
  market('BTCPERP', 'BTC', 'swap'),
  market('ETHPERP', 'ETH', 'swap'),
]);

test('a balance is completed and mapped by currency', () => {
  const balance: Dict = {
    info: {},
    BTC: { total: '10', used: '4' },
    ETH: { free: '3' },
    EUR: { free: '0.1', used: '0.2', debt: '0.5' },
  };
  // The missing one of free, used and total follows from the other two: 10 - 4 = 6. ETH has just
  // one of them and stays incomplete. 0.1 + 0.2 gives exactly 0.3, and the debt does not enter the
  // total.
  expect(desk.safeBalance(balance)).toEqual({
    info: {},
    BTC: { free: 6, used: 4, total: 10 },
    ETH: { free: 3 },
    EUR: { free: 0.1, used: 0.2, total: 0.3, debt: 0.5 },
    free: { BTC: 6, ETH: 3, EUR: 0.1 },
    used: { BTC: 4, EUR: 0.2 },
    total: { BTC: 10, EUR: 0.3 },
    debt: { EUR: 0.5 },
  });
  expect(desk.safeBalance({ BTC: { total: '1' } })).not.toHaveProperty('debt');
  expect(() => desk.safeBalance({ info: '<html></html>' })).toThrow(BadResponse);
});

test('two balances of one currency are added up', () => {
  const balance: Dict = {};
  desk.addBalanceEntry(balance, 'BTC', { free: '0.1', used: '1' });
  desk.addBalanceEntry(balance, 'BTC', { free: '0.2', total: '0.2', debt: '3' });
  // The total is 0.3 free plus 1 used; the 0.2 given with the second entry covers that entry
  // alone.
  expect(desk.safeBalance(balance).BTC).toEqual({ free: 0.3, used: 1, total: 1.3, debt: 3 });
});

// The average is the middle of open and close. Percentage 25 and average 45 give an open of 45 /
// 1.125 = 40 and a close of 50; open 100 and average 110 give a close of 120. A price of zero and
// a text that is no number count as missing. An average of 1.0005 is brought to the tick size of
// 0.01 and becomes 1.
test.each<[string, Dict, Dict]>([
  ['open and close', { open: '100', close: '110' }, { change: 10, percentage: 10, average: 105, last: 110 }],
  [
    'no price at all',
    { close: '0', last: '0', bid: '0.00' },
    { close: undefined, open: undefined, bid: undefined },
  ],
  [
    'open and average',
    { open: '100', average: '110' },
    { close: 120, change: undefined, percentage: undefined },
  ],
  ['percentage and close', { last: '50', percentage: '25', average: '45' }, { open: 40, change: 10 }],
  ['percentage and average', { percentage: '25', average: '45' }, { open: 40, close: 50 }],
  ['change and average', { change: '10', average: '45' }, { open: 40, close: 50 }],
  ['open and percentage', { open: '40', percentage: '25' }, { change: 10, close: 50 }],
  ['volumes', { baseVolume: '4', quoteVolume: '10' }, { vwap: 2.5 }],
  ['what is no number', { open: '--', close: '50', percentage: '25' }, { open: 40, change: 10 }],
  ['no volume', { baseVolume: '4', quoteVolume: '0' }, { vwap: undefined }],
  ['a fine average', { open: '1', close: '1.001' }, { average: 1, symbol: 'BTC/USDT' }],
])('a ticker is completed from %s', (_, ticker, expected) => {
  expect(desk.safeTicker(ticker, desk.market('BTC/USDT'))).toMatchObject(expected);
});

test('derived numbers take the form that the user chose, once and with all digits', () => {
  const texts = new Exchange();
  // The mark in front makes conversions visible: a value converted twice would carry it twice. The
  // open price is 50 / 1.5, kept to 18 decimals.
  texts.number = ((text: string) => `= ${text}`) as never;
  expect(texts.safeTicker({ last: '50', percentage: '50' })).toMatchObject({
    last: '= 50',
    open: '= 33.333333333333333333',
    change: '= 16.666666666666666667',
  });
});

test('the average keeps all digits where the market gives no tick size', () => {
  const coarse = new Exchange();
  // In this mode the 0.01 of the market is not a tick size, so 1.0005 keeps its digits.
  coarse.precisionMode = DECIMAL_PLACES;
  expect(coarse.safeTicker({ open: '1', close: '1.001' }, desk.market('BTC/USDT')).average).toBe(1.0005);
});

test('tickers are found by symbol, whether they come as a list or by market id', () => {
  // The items have no symbol, so their keys are taken as market ids. The wanted ETHPERP is an id
  // too and is matched by the symbol it stands for; the extra params end up in the ticker.
  const tickers = desk.parseTickers({ BTCPERP: { last: '1' }, ETHPERP: { last: '2' } }, ['ETHPERP'], {
    tag: 1,
  });
  expect(tickers).toMatchObject({ 'ETH/USDT:USDT': { last: 2, tag: 1 } });
  expect(Object.keys(tickers)).toHaveLength(1);
  expect(Object.keys(desk.parseTickers([{ symbol: 'X' }, { symbol: 'Y' }]))).toEqual(['X', 'Y']);
});

test('an order book has its best prices first', () => {
  const book = {
    b: [
      ['1', '5'],
      ['3', '6', '2'],
      ['2', '7'],
    ],
    a: [
      { p: '5', q: '1' },
      { p: '4', q: '2' },
    ],
  };
  // The third value of a price level is kept. The book has no key called none, which gives an
  // empty side, and a timestamp of 0 is a real time, not a missing one.
  expect(desk.parseOrderBook(book, 'X', 0, 'b', 'none')).toEqual({
    symbol: 'X',
    bids: [
      [3, 6, 2],
      [2, 7],
      [1, 5],
    ],
    asks: [],
    timestamp: 0,
    datetime: '1970-01-01T00:00:00.000Z',
    nonce: undefined,
  });
  expect(desk.parseOrderBook(book, 'X', 0, 'none', 'a', 'p', 'q').asks).toEqual([
    [4, 2],
    [5, 1],
  ]);
});

test('candles are sorted, cut and turned into parallel lists and back', () => {
  const raw = [
    ['120000', '1', '2', '0.5', '1.5', '9'],
    ['60000', 1, 2, 0.5, 1.5, null],
  ];
  const candles = desk.parseOHLCVs(raw);
  expect(candles).toEqual([
    [60000, 1, 2, 0.5, 1.5, undefined],
    [120000, 1, 2, 0.5, 1.5, 9],
  ]);
  // Both candles are later than 1; with a start given, the limit keeps the oldest.
  expect(desk.parseOHLCVs(raw, undefined, '1m', 1, 1)).toEqual([candles[0]]);
  // This format counts time in seconds, so 60000 becomes 60 and has to be multiplied again on the
  // way back.
  const columns = desk.convertOHLCVToTradingView(candles);
  expect(columns).toMatchObject({ t: [60, 120], v: [undefined, 9] });
  expect(desk.convertTradingViewToOHLCV(columns)).toEqual(candles);
});

test('candles are built from trades', () => {
  // The trade with a price of 0 is left out, so the first candle has a volume of 1 + 2 = 3 from
  // two trades. The trade of 59 s comes after that of 61 s and is added to the candle already open
  // at 60 s, where it sets low and close to 9.
  const trades = [
    [0, 10, 1],
    [30_000, 12, 2],
    [40_000, 0, 9],
    [61_000, 11, 3],
    [59_000, 9, 1],
  ].map(([timestamp, price, amount]) => ({ timestamp, price, amount }) as Trade);
  expect(desk.buildOHLCVC(trades)).toEqual([
    [0, 10, 12, 10, 12, 3, 2],
    [60_000, 11, 11, 9, 9, 4, 2],
  ]);
  expect(desk.buildOHLCVC(trades, '1m', 60_000, 4)).toEqual([[60_000, 11, 11, 11, 11, 3, 1]]);
});

// Without a direction, the sign of the amount decides. What went out is added back to find the
// balance before it: 10 + 3 = 13.
test.each<[string, Dict, Dict]>([
  ['what came in', { after: '10', amount: '3' }, { before: 7, direction: 'in' }],
  ['a signed amount', { before: '10', amount: '-3' }, { after: 7, direction: 'out' }],
  ['what went out, by the balance after it', { after: '10', amount: '3', direction: 'out' }, { before: 13 }],
  ['what went out, by the balance before it', { before: '10', amount: '3', direction: 'out' }, { after: 7 }],
  ['no change', { before: '1', after: '1' }, { direction: undefined, info: {} }],
])('a ledger entry tells %s', (_, entry, expected) => {
  expect(desk.safeLedgerEntry(entry)).toMatchObject(expected);
});

test('one ledger item may hold several entries', () => {
  const legs = [
    { timestamp: 2, currency: 'BTC' },
    { timestamp: 1, currency: 'EUR' },
  ];
  // The first item gives two entries and the second none; they are then sorted by time, so EUR
  // comes first.
  const entries = desk.parseLedger([{ legs }, { legs: [] }], undefined, undefined, undefined, { tag: 1 });
  expect(entries).toMatchObject([
    { currency: 'EUR', tag: 1 },
    { currency: 'BTC', tag: 1 },
  ]);
});

test('positions and liquidations know their contract size', () => {
  const position = { symbol: 'BTC/USDT:USDT', unrealizedPnl: 12.345, initialMargin: 100 };
  // 12.345 of 100 is 12.345 percent and becomes 12.34, where rounding half up would give 12.35.
  expect(desk.safePosition(position)).toMatchObject({ percentage: 12.34, contractSize: 0.1 });
  const ofMarket = desk.safeLiquidation({ contracts: '20', price: '50' }, desk.market('BTC/USDT:USDT'));
  // 20 contracts of 0.1 are 2 BTC, worth 100 at a price of 50.
  expect(ofMarket).toMatchObject({ contractSize: 0.1, baseValue: 2, quoteValue: 100 });
  expect(desk.safeLiquidation({ contracts: '20', price: '50', contractSize: '1' })).toMatchObject({
    baseValue: 20,
  });
});

test('lists are cut to the wanted symbols, codes and markets', () => {
  const pair = [{ symbol: 'BTC/USDT:USDT' }, { symbol: 'ETH/USDT:USDT' }];
  expect(desk.parsePositions(pair, ['ETHPERP'])).toMatchObject([pair[1]!]);
  expect(Object.keys(desk.parseFundingRates(pair, ['ETH/USDT:USDT']))).toEqual(['ETH/USDT:USDT']);
  const addresses = [
    { currency: 'BTC', address: 'a' },
    { currency: 'ETH', address: 'b' },
  ];
  expect(desk.parseDepositAddresses(addresses, ['ETH'])).toMatchObject({ ETH: { address: 'b' } });
  // With false the result stays a list instead of being keyed by currency.
  expect(desk.parseDepositAddresses(addresses, undefined, false)).toHaveLength(2);
  const modes = [{ id: 'BTCPERP' }, { id: 'ETHPERP' }];
  expect(Object.keys(desk.parseMarginModes(modes, ['BTC/USDT:USDT'], 'id'))).toEqual(['BTC/USDT:USDT']);
  const tiers = { BTCPERP: { tiers: [1] }, BTCUSDT: { tiers: [2] } };
  // BTCUSDT is a spot market, and its tiers are left out.
  expect(desk.parseLeverageTiers(tiers)).toEqual({ 'BTC/USDT:USDT': [1] });
  const transactions = [
    { currency: 'BTC', timestamp: 5 },
    { currency: 'ETH' },
    { currency: 'BTC', timestamp: 3 },
  ];
  // Without a start, the limit keeps the newest: of the BTC times 3 and 5, that is 5.
  const ofBtc = desk.parseTransactions(transactions, { code: 'BTC' } as Currency, undefined, 1);
  expect(ofBtc).toMatchObject([{ timestamp: 5 }]);
});

test('conversions name their own currencies only', () => {
  const raw = [
    { f: 'BTC', t: 'EUR', timestamp: 3 },
    { t: 'BTC', timestamp: 2 },
    { f: 'ETH', t: 'EUR', timestamp: 1 },
  ];
  // BTC may stand on either side. The second item names no source currency, which must stay
  // undefined rather than take the wanted code.
  const conversions = desk.parseConversions(raw, 'BTC', 'f', 't');
  expect(conversions.map(({ timestamp, fromCurrency }) => [timestamp, fromCurrency])).toEqual([
    [2, undefined],
    [3, 'BTC'],
  ]);
});

const network = (fee: number) => ({ withdraw: { fee }, deposit: { fee: 0 } });

test('a currency takes the fees of its only or its own network', () => {
  // A single network decides by itself. Of several, the one named like the currency code does, and
  // without such a network the fee stays undefined.
  const feeOf = (networks: Dict) =>
    desk.assignDefaultDepositWithdrawFees({ ...desk.depositWithdrawFee(1), networks }, {
      code: 'ETH',
    } as Currency).withdraw.fee;
  expect(feeOf({ TRX: network(1) })).toBe(1);
  expect(feeOf({ TRX: network(1), ETH: network(2) })).toBe(2);
  expect(feeOf({ TRX: network(1), SOL: network(2) })).toBeUndefined();
  expect(desk.parseDepositWithdrawFees([{ c: 'btc' }, { c: 'eth' }], ['ETH'], 'c')).toMatchObject({
    ETH: { of: 'ETH' },
  });
});

test('every loaded symbol gets a trading fee', () => {
  // A market for which the function returns undefined gets no entry, as the spot market here.
  const fees = desk.tradingFeesOfMarkets(({ spot }) => (spot ? undefined : { info: 1, maker: 0.1 }));
  expect(fees).toEqual({
    'BTC/USDT:USDT': { info: 1, maker: 0.1, symbol: 'BTC/USDT:USDT' },
    'ETH/USDT:USDT': { info: 1, maker: 0.1, symbol: 'ETH/USDT:USDT' },
  });
});

test("a currency's withdrawal fee is that of its default chain or its only one", () => {
  const tron = { network: 'TRC20', fee: 1 };
  const ether = { network: 'ERC20', fee: 0.1, percentage: true };
  expect(desk.feesOfChains({}, [tron]).withdraw).toEqual({ fee: 1, percentage: false });
  expect(desk.feesOfChains({}, [{ ...ether, isDefault: true }, tron]).withdraw).toEqual({
    fee: 0.1,
    percentage: true,
  });
  // Several chains without a default leave the fee undefined, and the chain without a network name
  // does not appear among the networks.
  const { withdraw, networks } = desk.feesOfChains({}, [tron, ether, { network: undefined, fee: 3 }]);
  expect([withdraw.fee, Object.keys(networks)]).toEqual([undefined, ['TRC20', 'ERC20']]);
});

test.each([
  [{}, { id: '1', amount: 5, timestamp: 1000, datetime: '1970-01-01T00:00:01.000Z' }],
  [{ transfer: { fillResponseFromRequest: false } }, { id: '1' }],
])('a transfer is completed from its request as the options %j say', (options, expected) => {
  // The undefined id of the request does not overwrite the 1 of the answer, and the datetime
  // follows from the timestamp that is taken over.
  const asked = { id: undefined, amount: 5, timestamp: 1000 };
  expect(new Desk({ options }).fillFromRequest<Dict>('transfer', { id: '1' }, asked)).toEqual(expected);
});
