/*
 * Checks how the bybit adapter loads markets and turns tickers, candles, funding rates, order
 * books and trades into its own form. The first group starts without markets, so they come from
 * the instrument answers built at the top. The later groups are given ready markets and go
 * straight to the data asked for. Many cases turn on which window of time is requested and which
 * rows of the answer are kept. BTCUSDT names both a spot market and a contract, so the category
 * has to decide between them.
 */
import { BadRequest, ExchangeError, NotSupported } from '../../../../marlix/base/errors.ts';
import { bybit } from '../../../../marlix/exchanges/bybit/index.ts';
import { bybiteu } from '../../../../marlix/exchanges/bybiteu.ts';
import { now, testAdapter } from '../../harness.ts';
import { answer, credentials, listed, markets } from './fixtures.ts';

const HOUR = 3_600_000;

/**
 * The expected market takes its step of amount from basePrecision, its least cost of 5 from
 * minOrderAmt, and margin false from marginTrading none.
 */
const spot = {
  symbol: 'BTCUSDT',
  baseCoin: 'BTC',
  quoteCoin: 'USDT',
  status: 'Trading',
  marginTrading: 'none',
  lotSizeFilter: { basePrecision: '0.000001', minOrderQty: '0.00001', minOrderAmt: '5' },
  priceFilter: { tickSize: '0.01' },
};
/**
 * The id is the same as that of the spot market above, on purpose. A delivery time of 0 means that
 * the contract does not expire, so it becomes a swap and not a future of 1970. The other contracts
 * below are built on this one and override what differs.
 */
const linear = {
  symbol: 'BTCUSDT',
  contractType: 'LinearPerpetual',
  baseCoin: 'BTC',
  quoteCoin: 'USDT',
  settleCoin: 'USDT',
  status: 'Trading',
  deliveryTime: '0',
  lotSizeFilter: { qtyStep: '0.001', minOrderQty: '0.001' },
  priceFilter: { tickSize: '0.10' },
};
/**
 * Months count from 0 in Date.UTC, so 5 is June. This gives 27 June 2025 at 8:00 UTC and the
 * ending 250627 in the symbol.
 */
const future = {
  ...linear,
  symbol: 'BTC-27JUN25',
  contractType: 'LinearFutures',
  deliveryTime: String(Date.UTC(2025, 5, 27, 8)),
};
/**
 * The exchange names USD as settlement, but the symbol is expected as BTC/USD:USDC. The settleId
 * keeps USD as it was received.
 */
const settledInDollar = { ...linear, symbol: 'BTCPERP', quoteCoin: 'USD', settleCoin: 'USD' };
/**
 * The expected contract size of 10 comes from minOrderQty, the one place where a 10 stands in this
 * entry. Linear contracts have a size of 1, whatever their least quantity.
 */
const inverse = {
  ...linear,
  symbol: 'BTCUSD',
  contractType: 'InversePerpetual',
  quoteCoin: 'USD',
  settleCoin: 'BTC',
  lotSizeFilter: { qtyStep: '1', minOrderQty: '10' },
};
/**
 * The contractType taken over from the linear contract has to be cleared, as an option is known by
 * its optionsType. The strike of 60000 is read from the id.
 */
const option = {
  ...linear,
  symbol: 'BTC-27JUN25-60000-C-USDT',
  contractType: undefined,
  optionsType: 'Call',
  deliveryTime: future.deliveryTime,
};

const path = 'GET /v5/market/instruments-info?category=';
/**
 * The cursor a%3D1 is already encoded and has to go out as it came. Encoding it again would turn
 * its percent sign into %25 and ask for another page. The third page is empty but still carries a
 * cursor, so an empty list must end the reading too. Contracts before their launch are asked for
 * separately.
 */
const instruments = {
  [`${path}spot`]: listed(spot),
  [`${path}linear&limit=1000`]: answer({ category: 'linear', list: [linear], nextPageCursor: 'a%3D1' }),
  [`${path}linear&limit=1000&cursor=a%3D1`]: answer({ list: [future], nextPageCursor: 'a%3D2' }),
  [`${path}linear&limit=1000&cursor=a%3D2`]: answer({ list: [], nextPageCursor: 'a%3D3' }),
  [`${path}linear&limit=1000&status=PreLaunch`]: listed(settledInDollar),
};

// No markets are handed over here, so each case has to load them or fail on the way.
testAdapter(bybit, {}, undefined, {
  'the price road reads the contracts, keyed apart from the spot market of the same id': {
    // BTCUSDT is loaded as spot and as linear, and the ticker has to land on the contract. The
    // percentage is 0.0123 * 100 = 1.23 as the exchange tells it. Worked out from the two prices
    // it would be about 3.4. NEWUSDT is not among the markets and keeps its id as key.
    call: (exchange) => exchange.fetchTickers(),
    settings: { options: { fetchMarkets: ['spot', 'linear'] } },
    dialogue: {
      ...instruments,
      'GET /v5/market/tickers?category=linear': listed(
        {
          symbol: 'BTCUSDT',
          lastPrice: '60000',
          prevPrice24h: '58000',
          price24hPcnt: '0.0123',
          openInterestValue: '1',
        },
        { symbol: 'NEWUSDT', lastPrice: '1', openInterestValue: '1' },
      ),
    },
    returns: { 'BTC/USDT:USDT': { last: 60000, percentage: 1.23 }, NEWUSDT: { last: 1 } },
  },
  'all kinds of markets, and options only as far as they are traded': {
    settings: { options: { fetchMarkets: { options: ['BTC'] } } },
    // The setting names the base coins of options and leaves the kinds of markets at their
    // default: spot, linear, inverse and option. The second option has the status Delivering, so
    // it is no longer traded and is not among the expected markets.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      ...instruments,
      [`${path}inverse&limit=1000`]: answer({ category: 'inverse', list: [inverse] }),
      [`${path}inverse&limit=1000&status=PreLaunch`]: listed(),
      [`${path}option&limit=1000&baseCoin=BTC`]: listed(option, {
        ...option,
        symbol: 'BTC-1JAN25-1-C',
        status: 'Delivering',
      }),
    },
    returns: {
      'BTC/USDT': {
        type: 'spot',
        margin: false,
        precision: { amount: 0.000001 },
        limits: { cost: { min: 5 } },
      },
      'BTC/USDT:USDT': { type: 'swap', linear: true, contractSize: 1, precision: { amount: 0.001 } },
      'BTC/USDT:USDT-250627': { type: 'future', expiry: Date.UTC(2025, 5, 27, 8) },
      'BTC/USD:USDC': { id: 'BTCPERP', settleId: 'USD' },
      'BTC/USD:BTC': { inverse: true, linear: false, contractSize: 10 },
      'BTC/USDT:USDT-250627-60000-C': { type: 'option', optionType: 'call', strike: 60000, linear: true },
    },
  },
  'an unknown kind of market is refused before anything is asked': {
    settings: { options: { fetchMarkets: ['spot', 'bonds'] } },
    // The valid kind spot stands first, yet no request goes out for it. The whole list is checked
    // before loading begins.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {},
    throws: new ExchangeError(
      'bybit fetchMarkets() this.options fetchMarkets "bonds" is not a supported market type',
    ),
  },
});

// The key of this dialogue spells out the host, because the host is what differs from the main
// branch. The path and the query are the same.
testAdapter(bybiteu, {}, markets, {
  'the European branch has a host of its own': {
    call: (exchange) => exchange.fetchTicker('BTC/USDT'),
    dialogue: {
      'GET https://api.bybit.eu/v5/market/tickers?symbol=BTCUSDT&category=spot': listed({
        symbol: 'BTCUSDT',
        lastPrice: '1',
      }),
    },
    returns: { symbol: 'BTC/USDT', last: 1 },
  },
});

testAdapter(bybit, credentials, markets, {
  'options that are not loaded are named after their id or their symbol': {
    // Both directions are tried for each option, from id to symbol and back. The day has one digit
    // in the id 3JAN25 and two in the symbol 250103. An id without a settlement ending means USDC,
    // while USDT has to be written out.
    call: (exchange) =>
      [
        'BTC-3JAN25-60000-C',
        'BTC/USDC:USDC-250103-60000-C',
        'ETH-27JUN25-3000-P-USDT',
        'ETH/USDT:USDT-250627-3000-P',
      ].map((name) => {
        // Neither option is in the list of markets, so these fields are all derived from the name.
        const { id, symbol, expiryDatetime, precision } = exchange.safeMarket(name);
        // Cutting at ten characters keeps the date and leaves the hour of expiry out of the
        // comparison.
        return [id, symbol, expiryDatetime!.slice(0, 10), precision.price];
      }),
    dialogue: {},
    returns: [
      ['BTC-3JAN25-60000-C', 'BTC/USDC:USDC-250103-60000-C', '2025-01-03', 5],
      ['BTC-3JAN25-60000-C', 'BTC/USDC:USDC-250103-60000-C', '2025-01-03', 5],
      ['ETH-27JUN25-3000-P-USDT', 'ETH/USDT:USDT-250627-3000-P', '2025-06-27', 0.1],
      ['ETH-27JUN25-3000-P-USDT', 'ETH/USDT:USDT-250627-3000-P', '2025-06-27', 0.1],
    ],
  },
  'demo trading twice keeps the first addresses': {
    call: (exchange) => {
      // The object itself is kept, not a copy, so that the comparison at the end can tell whether
      // the very same addresses come back.
      const { api } = exchange.urls;
      exchange.enableDemoTrading(true);
      // The second call must not store the demo addresses as the backup. If it did, switching off
      // would restore those, and the live ones would be lost.
      exchange.enableDemoTrading(true);
      // This has to be read before demo trading is switched off below.
      const demo = exchange.urls.api.private;
      exchange.enableDemoTrading(false);
      // After switching off, the first object is in place again and no backup is left behind, so a
      // later switch starts afresh.
      return [demo, exchange.urls.api === api, 'apiBackupDemoTrading' in exchange.urls];
    },
    dialogue: {},
    returns: ['https://api-demo.{hostname}', true, false],
  },
  'tickers of markets of two types cannot be asked for at once': {
    // A request for tickers carries one category, and these two symbols would need spot and
    // linear.
    call: (exchange) => exchange.fetchTickers(['BTC/USDT', 'BTC/USDT:USDT']),
    dialogue: {},
    throws: new BadRequest('bybit fetchTickers can only accept a list of symbols of the same type'),
  },
  'the volume of an inverse contract is counted in the quote currency': {
    // For inverse contracts the two figures change places: volume24h counts dollars and becomes
    // the quote volume, and turnover24h counts coins and becomes the base volume.
    call: (exchange) => exchange.fetchTicker('BTC/USD:BTC'),
    dialogue: {
      'GET /v5/market/tickers?symbol=BTCUSD&category=inverse': listed({
        symbol: 'BTCUSD',
        volume24h: '50000',
        turnover24h: '2',
      }),
    },
    returns: { baseVolume: 2, quoteVolume: 50000 },
  },
  'candles of the mark price; the volume of inverse contracts stands last': {
    // Rows arrive newest first and are returned oldest first. For an inverse contract the volume
    // in coins is the last column, so the second candle has 7 and not 70. The end of 9000 is kept,
    // as 200 hours from the start would reach far beyond it.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/USD:BTC', '1h', 1000, undefined, { price: 'mark', until: 9000 }),
    dialogue: {
      'GET /v5/market/mark-price-kline?symbol=BTCUSD&category=inverse&start=1000&limit=200&end=9000&interval=60':
        listed(['2000', '1', '4', '0.5', '2', '70', '7'], ['1000', '1', '1', '1', '1', '10', '1']),
    },
    returns: [
      [1000, 1, 1, 1, 1, 1],
      [2000, 1, 4, 0.5, 2, 7],
    ],
  },
  'each page of candles has an end, for nobody knows which would come of a start alone': {
    // A page holds 1000 candles, so the first ends 1000 hours after its start, less 1 ms: now -
    // 1500 hours becomes now - 500 hours - 1. The next page starts at that very end and runs as
    // long again, which explains the 2 ms missing from its own end. It reaches past the present,
    // and that does no harm.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/USDT', '1h', now - 1500 * HOUR, undefined, { paginate: true }),
    dialogue: {
      [`GET /v5/market/kline?*&start=${now - 1500 * HOUR}&limit=1000&end=${now - 500 * HOUR - 1}&interval=60`]:
        listed([String(now - 1500 * HOUR), '1', '1', '1', '1', '1']),
      [`GET /v5/market/kline?*&start=${now - 500 * HOUR - 1}&limit=1000&end=${now + 500 * HOUR - 2}&interval=60`]:
        listed([String(now), '1', '1', '1', '1', '1']),
    },
    returns: [[now - 1500 * HOUR], [now]].map(([time]) => [time, 1, 1, 1, 1, 1]),
  },
  'no candles of options': {
    // The type of the market is known beforehand, so the refusal needs no request.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDC:USDC-250627-60000-C'),
    dialogue: {},
    throws: new NotSupported('bybit fetchOHLCV() is not supported for option markets'),
  },
  'a funding rate is dated by the answer and due at the next payment': {
    // The ticker itself has no time of its own, so the timestamp is the time in the wrapper of the
    // answer. The next payment goes to fundingTimestamp and must not be mixed up with it.
    call: (exchange) => exchange.fetchFundingRate('BTC/USDT:USDT'),
    dialogue: {
      'GET /v5/market/tickers?symbol=BTCUSDT&category=linear': listed({
        symbol: 'BTCUSDT',
        fundingRate: '0.0001',
        nextFundingTime: '1735804800000',
      }),
    },
    returns: { fundingRate: 0.0001, timestamp: 1735787045700, fundingTimestamp: 1735804800000 },
  },
  'a history of funding rates since a payment ends before the first that is too many': {
    // Payments are 8 hours apart, or 28800000 ms. Two of them from 0 on end at 2 * 28800000 - 1 =
    // 57599999, one ms before the third interval. A start of 0 is a real start and has to be sent.
    call: (exchange) => exchange.fetchFundingRateHistory('BTC/USDT:USDT', 0, 2),
    dialogue: {
      'GET /v5/market/funding/history?limit=2&symbol=BTCUSDT&category=linear&startTime=0&endTime=57599999':
        listed({
          symbol: 'BTCUSDT',
          fundingRate: '0.0001',
          fundingRateTimestamp: '28800000',
        }),
    },
    returns: [{ symbol: 'BTC/USDT:USDT', fundingRate: 0.0001, timestamp: 28800000 }],
  },
  'a start of null is none: what falls on the end itself still counts': {
    // In arithmetic null would count as 0 and set a window from 1970 on. Here no start may appear
    // in either query, and the given end goes out unchanged. The rows at exactly 28800000 and
    // 60000 lie on that end and are kept. The casts are needed because the types do not admit
    // null.
    call: async (exchange) => [
      ...(await exchange.fetchFundingRateHistory('BTC/USDT:USDT', null as any, 1, { until: 28_800_000 })),
      ...(await exchange.fetchOHLCV('BTC/USDT', '1m', null as any, 1, { until: 60_000 })),
    ],
    dialogue: {
      'GET /v5/market/funding/history?limit=1&symbol=BTCUSDT&category=linear&endTime=28800000': listed({
        symbol: 'BTCUSDT',
        fundingRate: '0.0001',
        fundingRateTimestamp: '28800000',
      }),
      'GET /v5/market/kline?symbol=BTCUSDT&category=spot&limit=1&end=60000&interval=1': listed([
        '60000',
        '1',
        '4',
        '1',
        '2',
        '5',
      ]),
    },
    returns: [{ timestamp: 28_800_000 }, [60000, 1, 4, 1, 2, 5]],
  },
  'candles since a time end with the last one that is wanted, whatever later end is given': {
    // Three candles of a minute from 60000 on end at 60000 + 3 * 60000 - 1 = 239999. The later end
    // of an hour would let in more than three, and a cut could then keep the wrong ones.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1m', 60_000, 3, { until: 3_600_000 }),
    dialogue: {
      'GET /v5/market/kline?symbol=BTCUSDT&category=spot&start=60000&limit=3&end=239999&interval=1': listed([
        '60000',
        '1',
        '4',
        '1',
        '2',
        '5',
      ]),
    },
    returns: [[60000, 1, 4, 1, 2, 5]],
  },
  'the newest candles up to a time include the one that opens then': {
    // Without a start there is nothing to count from, so the end is sent as given and not reduced
    // by 1 ms. With 59999 the candle that opens at 60000 would be missed.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1m', undefined, 1, { until: 60_000 }),
    dialogue: {
      'GET /v5/market/kline?symbol=BTCUSDT&category=spot&limit=1&end=60000&interval=1': listed([
        '60000',
        '1',
        '4',
        '1',
        '2',
        '5',
      ]),
    },
    returns: [[60000, 1, 4, 1, 2, 5]],
  },
  'the oldest trades since a time are picked out of the whole page': {
    // The query has no room for a time, so 60 trades are requested and sorted out afterwards. Of
    // the times 4 to 1, those from 2 to 3 remain, and the older one is taken. Sending the limit of
    // 1 would bring back the trade of time 4 alone.
    call: (exchange) => exchange.fetchTrades('BTC/USDT', 2, 1, { until: 3 }),
    dialogue: {
      'GET /v5/market/recent-trade?symbol=BTCUSDT&category=spot&limit=60': listed(
        ...[4, 3, 2, 1].map((time) => ({ execId: `t${time}`, time: String(time), price: '1', size: '1' })),
      ),
    },
    returns: [{ id: 't2' }],
  },
  'the order book of a spot market': {
    // The timestamp is the ts inside the result, not the time of the wrapper. Prices and amounts
    // turn from strings into numbers.
    call: (exchange) => exchange.fetchOrderBook('BTC/USDT'),
    dialogue: {
      'GET /v5/market/orderbook?symbol=BTCUSDT&category=spot&limit=50': answer({
        ts: 7,
        b: [['9', '1']],
        a: [['10', '2']],
      }),
    },
    returns: { symbol: 'BTC/USDT', bids: [[9, 1]], asks: [[10, 2]], timestamp: 7 },
  },
  'taxes come on top of the fee, as a list or as its text': {
    // The main fee stays at 1 and is not raised to 1.18. The tax stands beside it as a second
    // entry in fees.
    call: (exchange) => {
      const tax = { feeCoin: 'USDT', feeType: 'GST', subFeeType: 'IND_GST', feeRate: '0.0001', fee: '0.18' };
      const trade = { execId: '1', symbol: 'BTCUSDT', execFee: '1', feeRate: '0.00055', feeCurrency: 'USDT' };
      // The same tax comes once as a list and once as JSON text and has to read alike. An empty
      // text means no tax and must not be parsed as JSON, which would throw.
      return [[tax], JSON.stringify([tax]), '']
        .map((extraFees) => exchange.parseTrade({ ...trade, extraFees }))
        .map(({ fee, fees }) => [fee.cost, ...fees.map(({ cost, currency }) => `${cost} ${currency}`)]);
    },
    dialogue: {},
    returns: [
      [1, '1 USDT', '0.18 USDT'],
      [1, '1 USDT', '0.18 USDT'],
      [1, '1 USDT'],
    ],
  },
  'spot fees are taken from what a trade brings in, rebates come in what it costs': {
    // Where no coin is named, it follows from side and sign. A buy brings in BTC, so its fee is in
    // BTC, while a rebate of -0.01 on a buy comes in USDT. A named coin goes first, whether it
    // stands in feeCoin or feeCurrency. The inverse contract charges BTC, in which it settles.
    // Maker or taker is read from either of two fields and stays undefined without them.
    call: (exchange) =>
      exchange
        .parseTrades([
          { execId: '1', symbol: 'BTCUSDT', side: 'Buy', execFee: '0.01', isMaker: false },
          {
            execId: '2',
            symbol: 'BTCUSDT',
            side: 'Buy',
            execFee: '-0.01',
            lastLiquidityInd: 'AddedLiquidity',
          },
          { execId: '3', symbol: 'BTCUSDT', side: 'Sell', execFee: '0.01', feeCoin: 'MNT' },
          { execId: '3', symbol: 'BTCUSDT', side: 'Buy', execFee: '0.2', feeCurrency: 'MNT' },
          { execId: '4', symbol: 'BTCUSD', createType: 'CreateByUser', side: 'Sell', execFee: '0.01' },
        ])
        .map(({ fee, takerOrMaker }) => [fee.currency, takerOrMaker]),
    dialogue: {},
    returns: [
      ['BTC', 'taker'],
      ['USDT', 'maker'],
      ['MNT', undefined],
      ['MNT', undefined],
      ['BTC', undefined],
    ],
  },
});
