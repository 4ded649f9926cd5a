/*
 * Checks how the bybit adapter handles positions, funding, liquidations, margin, leverage tiers,
 * loans, open interest, greeks and conversions. Each case gives a call, the requests it should
 * make with the answers to them, and the result or error that should follow. Expected results name
 * the fields that a case is about, not the whole object. An empty dialogue means that the result
 * or the refusal has to come without a request. The settings name a unified account, and a case
 * that needs a classic one brings its own settings.
 */
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  ExchangeError,
  NotSupported,
  OperationFailed,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { bybit } from '../../../../marlix/exchanges/bybit/index.ts';
import { testAdapter } from '../../harness.ts';
import { answer, classic, credentials, listed, markets, unified } from './fixtures.ts';

/**
 * Numbers arrive as strings and are expected back as numbers. Both options in the case on greeks
 * share these values, so that they differ by symbol alone.
 */
const greeks = { delta: '0.5', markIv: '0.6', bid1Price: '100' };

/** What becomes of a position on a contract market. */
const reads = (raw: Dict, returns: Dict) => ({
  // Parsing works on the raw record and the known markets, which is why these cases expect no
  // request.
  call: (exchange: bybit) => exchange.parsePosition(raw),
  dialogue: {},
  returns,
});

// The first positions carry their arithmetic. A margin of 20 on a value of 200 is 0.1, and a gain
// of 5 on that margin is 25 percent. Where both prices are known, the maintenance margin is (90 -
// 88) * 2 = 4 and the initial margin 2 * 100 / 10 = 20. For USDC the collateral is (100 - 90) * 1
// + 2 + 3 = 15, and the ratio 2 / 15 = 0.1333. In a closing record the side is that of the order,
// so Sell means that a long was closed.
testAdapter(bybit, { ...credentials, ...unified }, markets, {
  'a short position in hedge mode': reads(
    {
      symbol: 'BTCUSDT',
      size: '2',
      positionIdx: 2,
      positionIM: '20',
      unrealisedPnl: '5',
      positionValue: '200',
    },
    {
      symbol: 'BTC/USDT:USDT',
      side: 'short',
      hedged: true,
      contracts: 2,
      initialMarginPercentage: 0.1,
      percentage: 25,
    },
  ),
  'a contract that is newer than the markets is not the pair of its id': reads(
    { symbol: 'ABCUSDT', side: 'Buy', size: '1' },
    { symbol: 'ABC/USDT:USDT', side: 'long', contracts: 1 },
  ),
  'a long position was closed by a sale': reads(
    { symbol: 'BTCUSDT', qty: '1', closedSize: '1', side: 'Sell', closedPnl: '3' },
    { side: 'long', realizedPnl: 3 },
  ),
  'the margin follows from the prices of liquidation and bankruptcy': reads(
    {
      symbol: 'BTCUSDT',
      size: '2',
      avgPrice: '100',
      leverage: '10',
      liqPrice: '90',
      bustPrice: '88',
      positionMM: '9',
    },
    { maintenanceMargin: 4, initialMargin: 20 },
  ),
  'where the exchange tells no price of bankruptcy, its own margin counts': reads(
    { symbol: 'BTCUSDT', size: '2', liqPrice: '90', bustPrice: '', positionMM: '9' },
    { maintenanceMargin: 9 },
  ),
  'the collateral of a contract settled in USDC': reads(
    { symbol: 'BTCPERP', size: '1', avgPrice: '100', liqPrice: '90', positionMM: '2', unrealisedPnl: '3' },
    { collateral: 15, marginRatio: 0.1333 },
  ),
  'in hedge mode the side that is held counts, not the empty one': {
    // Hedge mode answers with a row for each side. Taking the first row would report the empty one
    // of size 0. The row of size 2 has to win, and its positionIdx of 2 makes it a short.
    call: (exchange) => exchange.fetchPosition('BTC/USDT:USDT'),
    dialogue: {
      'GET /v5/position/list?symbol=BTCUSDT&category=linear': listed(
        { symbol: 'BTCUSDT', positionIdx: 1, size: '0' },
        { symbol: 'BTCUSDT', positionIdx: 2, size: '2' },
      ),
    },
    returns: { side: 'short', contracts: 2 },
  },
  'all positions of the usual settlement, page by page': {
    // Without symbols the request falls back to linear contracts settled in USDT. The cursor p2 of
    // the first answer goes into the second request, and an answer without a cursor ends the
    // reading.
    call: (exchange) => exchange.fetchPositions(undefined, { paginate: true }),
    dialogue: {
      'GET /v5/position/list?settleCoin=USDT&limit=200&category=linear': answer({
        list: [{ symbol: 'BTCUSDT', size: '1' }],
        nextPageCursor: 'p2',
      }),
      'GET /v5/position/list?settleCoin=USDT&limit=200&cursor=p2&category=linear': listed({
        symbol: 'BTCUSDT',
        size: '2',
      }),
    },
    returns: [{ contracts: 1 }, { contracts: 2 }],
  },
  'positions of two symbols': {
    // The refusal comes before a request, so the caller does not get the positions of one symbol
    // and take them for both.
    call: (exchange) => exchange.fetchPositions(['BTC/USDT:USDT', 'BTC/USDC:USDC']),
    dialogue: {},
    throws: new ArgumentsRequired(
      'bybit fetchPositions() does not accept an array with more than one symbol',
    ),
  },
  'funding that was paid is negative, and in the currency of settlement': {
    // The exchange reports a fee that was paid as positive, so the sign is turned: 0.0001 becomes
    // -0.0001. The coin is BTC because this contract settles in it. The limit goes out as size and
    // as limit.
    call: (exchange) => exchange.fetchFundingHistory('BTC/USD:BTC', undefined, 100),
    dialogue: {
      'GET /v5/execution/list?execType=Funding&symbol=BTCUSD&category=inverse&size=100&limit=100': listed({
        symbol: 'BTCUSD',
        execFee: '0.0001',
        execTime: '7',
      }),
    },
    returns: [{ symbol: 'BTC/USD:BTC', code: 'BTC', amount: -0.0001, timestamp: 7 }],
  },
  'a contract that was liquidated stands for coins, an inverse one for dollars': {
    // The same 200 at a price of 50000 means two things. Linear: 200 coins, worth 200 * 50000 =
    // 10,000,000. Inverse: 200 dollars, which are 200 / 50000 = 0.004 coins.
    call: (exchange) =>
      ['BTCUSDT', 'BTCUSD'].map((symbol) =>
        exchange.parseLiquidation({ symbol, execQty: '200', execPrice: '50000' }),
      ),
    dialogue: {},
    returns: [
      { symbol: 'BTC/USDT:USDT', baseValue: 200, quoteValue: 10_000_000 },
      { symbol: 'BTC/USD:BTC', baseValue: 0.004, quoteValue: 200 },
    ],
  },
  'the margin mode of a unified account': {
    // No symbol is needed here, since the mode is set for the account as a whole.
    call: (exchange) => exchange.setMarginMode('cross'),
    dialogue: { 'POST /v5/account/set-margin-mode': answer({}) },
    body: { setMarginMode: 'REGULAR_MARGIN' },
  },
  'the margin mode of one market of a classic account': {
    settings: classic,
    // A classic account sets the mode per market, here with tradeMode 1 for isolated. The leverage
    // given for buying also serves for selling, and both go out as strings.
    call: (exchange) => exchange.setMarginMode('isolated', 'BTC/USDT:USDT', { buyLeverage: 5 }),
    dialogue: { 'POST /v5/position/switch-isolated': answer({}) },
    body: { category: 'linear', symbol: 'BTCUSDT', tradeMode: 1, buyLeverage: '5', sellLeverage: '5' },
  },
  'tiers of all pages, each from where the one before ends': {
    // The second tier comes on the first page, so the pages have to be joined and put in order
    // before the lower bounds can be set. Tier 1 runs from 0 to 200, and tier 2 starts at that 200
    // and ends at 400. The row of ETHUSDT is dropped because its symbol was not asked for.
    call: (exchange) => exchange.fetchLeverageTiers(['BTC/USDT:USDT']),
    dialogue: {
      'GET /v5/market/risk-limit?category=linear': answer({
        list: [
          { id: 2, symbol: 'BTCUSDT', riskLimitValue: '400', maxLeverage: '50' },
          { id: 9, symbol: 'ETHUSDT', riskLimitValue: '1' },
        ],
        nextPageCursor: 'p2',
      }),
      'GET /v5/market/risk-limit?category=linear&cursor=p2': listed({
        id: 1,
        symbol: 'BTCUSDT',
        riskLimitValue: '200',
        maxLeverage: '100',
      }),
    },
    returns: {
      'BTC/USDT:USDT': [
        { tier: 1, currency: 'USDT', minNotional: 0, maxNotional: 200, maxLeverage: 100 },
        { tier: 2, minNotional: 200, maxNotional: 400, maxLeverage: 50 },
      ],
    },
  },
  'borrowing rates of the last 30 days, by the hour': {
    // With no start given, the window ends at the present time of the test and begins
    // 2,592,000,000 ms earlier, which is 30 days. The rate is hourly, hence the period of 3600000
    // ms.
    call: (exchange) => exchange.fetchBorrowRateHistory('BTC'),
    dialogue: {
      'GET /v5/spot-margin-trade/interest-rate-history?currency=BTC&startTime=1733195045678&endTime=1735787045678':
        listed({ currency: 'BTC', hourlyBorrowRate: '0.00001', timestamp: '7' }),
    },
    returns: [{ currency: 'BTC', rate: 0.00001, period: 3600000 }],
  },
  'those up to a time begin 30 days before it': {
    // The window is counted back from the given end, not from the present: 1000000000000 -
    // 2592000000 = 997408000000.
    call: (exchange) => exchange.fetchBorrowRateHistory('BTC', undefined, undefined, { until: 1e12 }),
    dialogue: {
      'GET /v5/spot-margin-trade/interest-rate-history?currency=BTC&startTime=997408000000&endTime=1000000000000':
        listed(),
    },
    returns: [],
  },
  'a repayment that failed': {
    // The wrapper reports success with a retCode of 0, so the failure can be seen in resultStatus
    // alone. Without a look at it the caller would believe the debt repaid.
    call: (exchange) => exchange.repayCrossMargin('BTC', 0.5),
    dialogue: { 'POST /v5/account/no-convert-repay': answer({ resultStatus: 'FA' }) },
    body: { coin: 'BTC', amount: '0.5' },
    throws: new OperationFailed(),
  },
  'one that is still under way': {
    // A pending repayment is not an error. The raw status stays in info, where the caller can see
    // that the matter is not settled yet.
    call: (exchange) => exchange.repayCrossMargin('BTC', 0.5),
    dialogue: { 'POST /v5/account/no-convert-repay': answer({ resultStatus: 'P' }) },
    returns: { currency: 'BTC', amount: 0.5, info: { resultStatus: 'P' } },
  },
  'the oldest interest of the time that was asked for': {
    // The request asks for 50 rows though one is wanted, because the answer begins with the
    // newest. Cutting it at the first row would give the interest of time 8. Sorting first and
    // then taking one gives that of time 7.
    call: (exchange) => exchange.fetchBorrowInterest('BTC', undefined, 5, 1, { until: 9 }),
    dialogue: {
      'GET /v5/account/borrow-history?currency=BTC&startTime=5&limit=50&endTime=9': listed(
        { currency: 'BTC', borrowCost: '0.2', createdTime: 8 },
        { currency: 'BTC', borrowCost: '0.1', createdTime: 7 },
      ),
    },
    returns: [{ currency: 'BTC', interest: 0.1, timestamp: 7 }],
  },

  'the open interest of an inverse contract is a value': {
    // The figure goes to the value and leaves the amount undefined, since inverse contracts are
    // counted in dollars. The interval 5m is translated to 5min for intervalTime, while the
    // parameter as given is passed on too.
    call: (exchange) => exchange.fetchOpenInterest('BTC/USD:BTC', { interval: '5m' }),
    dialogue: {
      'GET /v5/market/open-interest?symbol=BTCUSD&intervalTime=5min&category=inverse&interval=5m': listed({
        openInterest: '7',
      }),
    },
    returns: { symbol: 'BTC/USD:BTC', openInterestValue: 7, openInterestAmount: undefined },
  },
  'no history of open interest by the two hours': {
    // A timeframe that cannot be used is refused rather than replaced by a near one.
    call: (exchange) => exchange.fetchOpenInterestHistory('BTC/USD:BTC', '2h'),
    dialogue: {},
    throws: new BadRequest('bybit fetchOpenInterestHistory() cannot use the 2h timeframe'),
  },
  'no settlements of spot markets': {
    // Spot trades have no settlement to report, so the type of the market is checked before the
    // request.
    call: (exchange) => exchange.fetchSettlementHistory('BTC/USDT'),
    dialogue: {},
    throws: new NotSupported('bybit fetchSettlementHistory() is not supported for spot market'),
  },
  'the greeks of all options on a coin, by symbol': {
    // Without symbols the coin asked for is BTC. The second option is not among the loaded
    // markets, so its symbol is built from its id: 3JAN25 becomes 250103, and the ending USDT
    // names quote and settlement. An id without such an ending stands for USDC.
    call: (exchange) => exchange.fetchAllGreeks(),
    dialogue: {
      'GET /v5/market/tickers?category=option&baseCoin=BTC': listed(
        { symbol: 'BTC-27JUN25-60000-C', ...greeks },
        { symbol: 'BTC-3JAN25-1000-P-USDT', ...greeks },
      ),
    },
    returns: {
      'BTC/USDC:USDC-250627-60000-C': { delta: 0.5, markImpliedVolatility: 0.6, bidPrice: 100 },
      'BTC/USDT:USDT-250103-1000-P': { delta: 0.5 },
    },
  },
  'the ratio of longs to shorts by the day': {
    // The ratio is computed from the two shares: 0.6 / 0.4 = 1.5. With no timeframe given, the
    // period is a day.
    call: (exchange) => exchange.fetchLongShortRatioHistory('BTC/USDT:USDT'),
    dialogue: {
      'GET /v5/market/account-ratio?period=1d&symbol=BTCUSDT&category=linear': listed({
        symbol: 'BTCUSDT',
        buyRatio: '0.6',
        sellRatio: '0.4',
        timestamp: '7',
      }),
    },
    returns: [{ longShortRatio: 1.5, timestamp: 7 }],
  },
  'the ratio of longs to shorts since a time': {
    // The end follows from start and limit: 300000 + 2 * 300000 - 1 = 899999. The given end of
    // 3600000 lies later and gives way, as the period would otherwise hold more than the two
    // entries wanted.
    call: (exchange) =>
      exchange.fetchLongShortRatioHistory('BTC/USDT:USDT', '5min', 300_000, 2, { until: 3_600_000 }),
    dialogue: {
      'GET /v5/market/account-ratio?period=5min&limit=2&startTime=300000&endTime=899999&symbol=BTCUSDT&category=linear':
        listed(),
    },
    returns: [],
  },
  'a quote for a conversion': {
    // The amount of 100 is meant in the coin that is given away, so requestCoin repeats fromCoin.
    // The timestamp of the quote is taken from expiredTime.
    call: (exchange) => exchange.fetchConvertQuote('USDT', 'BTC', 100),
    dialogue: {
      'POST /v5/asset/exchange/quote-apply': answer({
        quoteTxId: 'q1',
        fromCoin: 'USDT',
        toCoin: 'BTC',
        fromAmount: '100',
        toAmount: '0.001',
        expiredTime: '7',
      }),
    },
    body: {
      fromCoin: 'USDT',
      toCoin: 'BTC',
      requestAmount: '100',
      requestCoin: 'USDT',
      accountType: 'eb_convert_uta',
    },
    returns: { id: 'q1', fromCurrency: 'USDT', toCurrency: 'BTC', toAmount: 0.001, timestamp: 7 },
  },
  'whoever turns the pages of conversions gets each as long as he asks': {
    // An index in the parameters means that the caller pages by himself. The limit of 20 then goes
    // out unchanged, since a longer page would shift what the index points to.
    call: (exchange) => exchange.fetchConvertTradeHistory('BTC', undefined, 20, { index: 2 }),
    dialogue: { 'GET /v5/asset/exchange/query-convert-history?limit=20&index=2': listed() },
    returns: [],
  },
  'a list of conversions lacks those that have failed, and yet is as long as was asked for': {
    // The request asks for 100 rows, so that dropping failures still leaves enough. Of the times
    // 9, 8, 7 and 6 the first belongs to the failure. The newest two left are 8 and 7, returned
    // with the older one first.
    call: (exchange) => exchange.fetchConvertTradeHistory(undefined, undefined, 2),
    dialogue: {
      'GET /v5/asset/exchange/query-convert-history?limit=100': listed(
        ...['failure', 'processing', 'success', 'success'].map((exchangeStatus, index) => ({
          exchangeTxId: exchangeStatus + index,
          fromCoin: 'USDT',
          toCoin: 'BTC',
          exchangeStatus,
          createdAt: String(9 - index),
        })),
      ),
    },
    returns: [{ id: 'success2' }, { id: 'processing1' }],
  },
  'a conversion that failed is no conversion': {
    // The retCode of 0 says that the request was understood, not that coins changed hands. The
    // status inside the result decides.
    call: (exchange) => exchange.createConvertTrade('q1', 'USDT', 'BTC', 100),
    dialogue: {
      'POST /v5/asset/exchange/convert-execute': answer({ quoteTxId: 'q1', exchangeStatus: 'failure' }),
    },
    throws: new ExchangeError(),
  },
  'nor is an answer without an id': {
    // Without an id nobody can tell what became of the conversion, so the error is another one
    // than for a known failure.
    call: (exchange) => exchange.createConvertTrade('q1', 'USDT', 'BTC', 100),
    dialogue: { 'POST /v5/asset/exchange/convert-execute': answer({}) },
    throws: new BadResponse(),
  },
});
