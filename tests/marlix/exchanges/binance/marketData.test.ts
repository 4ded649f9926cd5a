/*
 * Checks how the Binance adapter builds its markets and currencies, and how it asks for and reads
 * public data such as tickers, candles, books and trades. The first group starts without markets,
 * so that they are made from the exchange's own listings; the second is given a prepared set and
 * tests what follows from it. Each case scripts the requests with their exact queries, which fixes
 * the choice between spot, linear, inverse and option endpoints as well as limits and time ranges.
 * The replies are small and often hold a misleading second value, such as a volume in contracts
 * beside one in coins.
 */
import { BadSymbol } from '../../../../marlix/base/errors.ts';
import { binance } from '../../../../marlix/exchanges/binance/index.ts';
import { inTurn, now, testAdapter } from '../../harness.ts';
import { credentials, inverse, linear, markets, option, signed, spot } from './samples.ts';

/**
 * Shared by spot and futures listings; an entry may override a field after the spread, as the YOYO
 * pair does with its base.
 */
const pair = { baseAsset: 'BTC', quoteAsset: 'USDT', status: 'TRADING' };
/**
 * Each filter feeds a different limit. The step sizes become the precisions 0.01 and 0.00001,
 * without their trailing zeros. The maximum of 9000 holds for limit orders and the 80 for market
 * orders, so the two must not be merged; the least cost of 5 comes from NOTIONAL.
 */
const filters = [
  { filterType: 'PRICE_FILTER', minPrice: '0.01', maxPrice: '1000000', tickSize: '0.01000000' },
  { filterType: 'LOT_SIZE', minQty: '0.00001', maxQty: '9000', stepSize: '0.00001000' },
  { filterType: 'MARKET_LOT_SIZE', minQty: '0', maxQty: '80' },
  { filterType: 'NOTIONAL', minNotional: '5', maxNotional: '9000000' },
];
/**
 * The change is a fraction here, so it has to be multiplied by 100 to give -1.62 %.
 */
const optionTicker = {
  symbol: 'BTC-250328-60000-C',
  priceChangePercent: '-0.0162',
  lastPrice: '1000',
  strikePrice: '60000',
};
/**
 * pricePrecision counts decimal places: 1 means a price step of 0.1. The spread supplies a
 * quarterly type, which the perpetual entries have to override.
 */
const future = { ...pair, marginAsset: 'USDT', contractType: 'CURRENT_QUARTER', pricePrecision: 1 };

// No markets are handed in here, so loadMarkets has to make its listing requests and the result
// shows what the adapter builds from them.
testAdapter(binance, credentials, undefined, {
  'markets of all four lines, with the currencies and margin pairs that only a user is told': {
    settings: { options: { loadAllOptions: true } },
    // The markets have to be awaited first, because the currencies are read from the exchange when
    // loading is done. Symbols and currency codes do not collide, so both fit into one object. A
    // perpetual has no expiry even if its listing gives a delivery date or an empty contract type.
    // The multiple '0' of EUR is no precision, so 0.01 is used, and BNFCR appears although the
    // wallet reply lacks it.
    call: async (exchange) => ({ ...(await exchange.loadMarkets()), ...exchange.currencies }),
    dialogue: {
      [signed('GET /sapi/v1/capital/config/getall')]: [
        { coin: 'EUR', isLegalMoney: true, networkList: [{ network: 'FIAT', withdrawIntegerMultiple: '0' }] },
        {
          coin: 'USDT',
          networkList: [{ network: 'TRX', withdrawFee: '1', withdrawIntegerMultiple: '0.000001' }],
        },
      ],
      [signed('GET /sapi/v1/margin/allPairs')]: [],
      [signed('GET /sapi/v1/margin/isolated/allPairs')]: [{ symbol: 'BTCUSDT' }],
      'GET /api/v3/exchangeInfo': {
        symbols: [
          { ...pair, symbol: 'BTCUSDT', isMarginTradingAllowed: true, filters },
          { ...pair, symbol: 'YOYOUSDT', baseAsset: 'YOYO', permissions: ['TRD_GRP_003'] },
        ],
      },
      'GET /fapi/v1/exchangeInfo': {
        symbols: [
          { ...future, symbol: 'BTCUSDT', contractType: '', deliveryDate: 4133404800000 },
          { ...future, symbol: 'BTCUSDT_241227', deliveryDate: 1735286400000 },
          {
            ...future,
            symbol: 'TSLAUSDT',
            baseAsset: 'TSLA',
            contractType: 'TRADIFI_PERPETUAL',
            deliveryDate: 1735286400000,
          },
        ],
      },
      'GET /dapi/v1/exchangeInfo': {
        symbols: [
          {
            symbol: 'BTCUSD_PERP',
            contractType: 'PERPETUAL',
            contractStatus: 'TRADING',
            contractSize: 100,
            baseAsset: 'BTC',
            quoteAsset: 'USD',
            marginAsset: 'BTC',
          },
        ],
      },
      'GET /eapi/v1/exchangeInfo': {
        optionSymbols: [
          {
            symbol: 'XRP-241227-0.5-P',
            underlying: 'XRPUSDT',
            quoteAsset: 'USDT',
            expiryDate: 1735286400000,
            strikePrice: '0.50000000',
            side: 'PUT',
            unit: 100,
            priceScale: 4,
          },
        ],
      },
    },
    returns: {
      [spot]: {
        active: true,
        margin: true,
        taker: 0.001,
        marginModes: { cross: false, isolated: true },
        precision: { amount: 0.00001, price: 0.01 },
        limits: { amount: { max: 9000 }, cost: { min: 5 }, market: { max: 80 } },
      },
      'YOYOW/USDT': { active: false },
      [linear]: { type: 'swap', linear: true, expiry: undefined, maker: 0.0002, precision: { price: 0.1 } },
      'BTC/USDT:USDT-241227': { type: 'future', contractSize: 1 },
      'TSLA/USDT:USDT': { type: 'swap', expiry: undefined },
      [inverse]: { inverse: true, active: true, contractSize: 100, maker: 0.0001 },
      'XRP/USDT:USDT-241227-0.5-P': { optionType: 'put', contractSize: 100, precision: { price: 0.0001 } },
      EUR: { type: 'fiat', precision: 0.01 },
      USDT: { fees: { TRC20: 1 }, networks: { TRC20: { id: 'TRX', precision: 0.000001 } } },
      BNFCR: { precision: 0.001 },
    },
  },
});

// From here on the prepared markets are used, so a dialogue lists no requests for market listings.
testAdapter(binance, credentials, markets, {
  'under a futures default a spot symbol and a shared id mean the perpetual, and never fall back to spot': {
    settings: { options: { defaultType: 'future' } },
    // The two lookups guard the third: if either symbol does not lead to the perpetual, nothing is
    // thrown and the case fails for want of its error. ETH/USDT is known as a spot pair only, and
    // under this default it must raise BadSymbol.
    call: (exchange) => {
      if (exchange.symbol(spot) === linear && exchange.symbol('BTCUSDT') === linear)
        exchange.market('ETH/USDT');
    },
    dialogue: {},
    throws: new BadSymbol('binance does not have market symbol ETH/USDT'),
  },
  'only what ends like an option is an expired one': {
    // An id with a date, a strike and a final C or P can be rebuilt into a market without being
    // loaded: 241227, 0.5 and C give a call at 0.5. 'BTC-PERP' has a dash too but none of those
    // parts, so it keeps its id as its symbol.
    call: (exchange) => [exchange.market('XRP-241227-0.5-C'), exchange.safeMarket('BTC-PERP')],
    dialogue: {},
    returns: [
      { symbol: 'XRP/USDT:USDT-241227-0.5-C', strike: 0.5, optionType: 'call', option: true },
      { symbol: 'BTC-PERP', option: undefined },
    ],
  },
  'a ticker belongs to the line that was asked, whatever its form and the default sub-type': {
    settings: { options: { defaultSubType: 'linear' } },
    // The linear default may decide just the third call, which names no symbol; a given symbol
    // leads to its own line. The rolling form uses another path than the 24 hour one. For the
    // inverse ticker, 9 is a number of contracts and is ignored, and the quote volume is worked
    // out as 2 * 50 = 100.
    call: async (exchange) => [
      await exchange.fetchTicker(spot, { rolling: true }),
      await exchange.fetchTickers([spot]),
      await exchange.fetchTickers(),
      await exchange.fetchTickers([option]),
      await exchange.fetchTicker(inverse),
    ],
    dialogue: {
      'GET /api/v3/ticker?symbol=BTCUSDT': { symbol: 'BTCUSDT', lastPrice: '1' },
      'GET /api/v3/ticker/24hr?symbols=%5B%22BTCUSDT%22%5D': [{ symbol: 'BTCUSDT', lastPrice: '2' }],
      'GET /fapi/v1/ticker/24hr': [{ symbol: 'BTCUSDT', lastPrice: '3' }],
      'GET /eapi/v1/ticker': [{ symbol: 'BTC-250328-60000-C', lastPrice: '4' }],
      'GET /dapi/v1/ticker/24hr?symbol=BTCUSD_PERP': [
        { symbol: 'BTCUSD_PERP', volume: '9', baseVolume: '2', weightedAvgPrice: '50' },
      ],
    },
    returns: [
      { symbol: spot, last: 1 },
      { [spot]: { last: 2 } },
      { [linear]: { last: 3 } },
      { [option]: { last: 4 } },
      { baseVolume: 2, quoteVolume: 100 },
    ],
  },
  'inverse candles get an end and count their volume in coins; those of the index are asked by pair': {
    call: async (exchange) => {
      // A range of 500 candles from this start would run far past the present, so the end is held
      // at the current time. The index belongs to the pair BTCUSD and not to one contract, which
      // is why the query has no symbol.
      await exchange.fetchIndexOHLCV(inverse, '1h', now - 1000);
      // The end follows from the start and the limit: 1000 + 100 * 3600000 - 1 = 360000999. It is
      // earlier than the given `until` and therefore wins. The volume is the 2.5 coins at index 7
      // of the row, not the 100 contracts at index 5.
      return exchange.fetchOHLCV(inverse, '1h', 1000, 100, { until: now });
    },
    dialogue: {
      [`GET /dapi/v1/indexPriceKlines?interval=1h&limit=500&pair=BTCUSD&startTime=${now - 1000}&endTime=${now}`]:
        [],
      'GET /dapi/v1/klines?interval=1h&limit=100&symbol=BTCUSD_PERP&startTime=1000&endTime=360000999': [
        [3600000, '1', '4', '0.5', '2', '100', 7199999, '2.5'],
      ],
    },
    returns: [[3600000, 1, 4, 0.5, 2, 2.5]],
  },
  'no candles of inverse contracts are asked for over more than 200 days, unless no time is given': {
    call: async (exchange) => {
      const since = Date.UTC(2024, 0, 1);
      const pages = { paginate: true, until: Date.UTC(2024, 10, 1), maxEntriesPerRequest: 1000 };
      // The 1000 candles a page may hold are lowered to 200, since 200 daily candles fill the 200
      // days. The first page ends at 1704067200000 + 17280000000 - 1 = 1721347199999; the second
      // starts at that same moment and stops at `until`.
      await exchange.fetchOHLCV(inverse, '1d', since, undefined, pages);
      // The limit of 365 is sent as it is, but the end is cut to 200 days, so fewer candles can
      // come back than were asked for.
      await exchange.fetchOHLCV(inverse, '1d', since, 365);
      // Candles of the premium index are not cut: their end lies the full 365 days after the
      // start, less one millisecond.
      await exchange.fetchOHLCV(inverse, '1d', since, 365, { price: 'premiumIndex' });
      // Without a start there is nothing to count from, so neither time is sent and the limit
      // stands alone.
      return exchange.fetchOHLCV(inverse, '1d', undefined, 365);
    },
    dialogue: {
      'GET /dapi/v1/klines?interval=1d&limit=200&symbol=BTCUSD_PERP&startTime=1704067200000&endTime=1721347199999':
        [],
      'GET /dapi/v1/klines?interval=1d&limit=200&symbol=BTCUSD_PERP&startTime=1721347199999&endTime=1730419200000':
        [],
      'GET /dapi/v1/klines?interval=1d&limit=365&symbol=BTCUSD_PERP&startTime=1704067200000&endTime=1721347199999':
        [],
      'GET /dapi/v1/premiumIndexKlines?interval=1d&limit=365&symbol=BTCUSD_PERP&startTime=1704067200000&endTime=1735603199999':
        [],
      'GET /dapi/v1/klines?interval=1d&limit=365&symbol=BTCUSD_PERP': [],
    },
  },
  'a book of futures has a depth that the exchange lists, and the levels that were asked for': {
    // A depth of 6 is raised to 10 for the request, and the ten levels that arrive are cut back to
    // 6. Without that cut the caller would get more than was asked for.
    call: async (exchange) => (await exchange.fetchOrderBook(linear, 6)).bids.length,
    dialogue: {
      'GET /fapi/v1/depth?symbol=BTCUSDT&limit=10': {
        bids: Array.from({ length: 10 }, (_, i) => [`${i + 1}`, '1']),
      },
    },
    returns: 6,
  },
  'the change of an option is told in percent, as everywhere': {
    // Three paths read the same option ticker, and each has to scale it once: -0.0162 * 100 =
    // -1.62. The linear ticker is in percent already and must stay as it is. The single-symbol
    // path needs two replies, one for fetchTicker and one for fetchOption.
    call: async (exchange) => [
      await exchange.fetchTicker(option),
      (await exchange.fetchTickers([option]))[option],
      await exchange.fetchOption(option),
      await exchange.fetchTicker(linear),
    ],
    dialogue: {
      'GET /eapi/v1/ticker?symbol=BTC-250328-60000-C': inTurn([optionTicker], [optionTicker]),
      'GET /eapi/v1/ticker': [optionTicker],
      'GET /fapi/v1/ticker/24hr?symbol=BTCUSDT': { symbol: 'BTCUSDT', priceChangePercent: '-1.62' },
    },
    returns: [{ percentage: -1.62 }, { percentage: -1.62 }, { percentage: -1.62 }, { percentage: -1.62 }],
  },
  'the trade of an option that is not loaded has its cost': {
    // The market is derived from the symbol alone and still has to supply a contract size, or the
    // cost of 10 * 0.5 = 5 could not be worked out.
    call: (exchange) => exchange.fetchTrades('BTC/USDT:USDT-241227-60000-C'),
    dialogue: { 'GET /eapi/v1/trades?symbol=BTC-241227-60000-C': [{ price: '10', qty: '0.5', side: 1 }] },
    returns: [{ amount: 0.5, cost: 5 }],
  },
  "a trade has its taker's side, and the sale of an option no negative amount": {
    // The flag m says that the buyer was the maker, so the taker sold. The 2000 in the first call
    // is a limit and is lowered to 1000. The option request carries no times, so the page of 500
    // is filtered afterwards: trade 7 at 3000 lies past the end of 2500, and trade 6 remains with
    // its signs removed.
    call: async (exchange) => [
      ...(await exchange.fetchTrades(linear, 1000, 2000)),
      ...(await exchange.fetchTrades(option, 1000, 1, { until: 2500 })),
    ],
    dialogue: {
      'GET /fapi/v1/aggTrades?symbol=BTCUSDT&startTime=1000&limit=1000': [
        { a: 5, p: '10', q: '2', T: 2000, m: true },
      ],
      'GET /eapi/v1/trades?symbol=BTC-250328-60000-C&limit=500': [
        { id: 7, symbol: 'BTC-250328-60000-C', price: '10', qty: '0.1', side: 1, time: 3000 },
        {
          id: 6,
          symbol: 'BTC-250328-60000-C',
          price: '10',
          qty: '-0.1',
          quoteQty: '-1',
          side: -1,
          time: 2000,
        },
      ],
    },
    returns: [
      { id: '5', symbol: linear, side: 'sell', cost: 20 },
      { id: '6', symbol: option, side: 'sell', amount: 0.1, cost: 1 },
    ],
  },
});
