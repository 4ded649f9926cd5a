/*
 * Fetches tickers, order books, public trades, candles and trading fees, choosing between a spot
 * and a contract endpoint by the type of the market. Types without an endpoint are refused before
 * a request goes out. The two hosts name the same things differently, and some spot answers are
 * bare rows without names, so each parser tries several names or positions for one value. Prices
 * and volumes of tickers and trades stay strings until the base class completes the entry, while
 * candles are turned into numbers at once.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings, Trade, TradingFee } from '../../base/records.ts';
import { BitmartMarkets } from './markets.ts';

/** What the places of a spot ticker's row are called where it comes as a dictionary. */
const tickerColumns = [
  'symbol',
  'last',
  'v_24h',
  'qv_24h',
  'open_24h',
  'high_24h',
  'low_24h',
  'fluctuation',
  'bid_px',
  'bid_sz',
  'ask_px',
  'ask_sz',
  'ts',
];

/**
 * Caps a single spot request and is also the page size that fetchOHLCV hands to the paginating
 * helper.
 */
const MOST_SPOT_CANDLES = 200;

/** 1 opens a long position, 2 closes a short one, 3 closes a long one, 4 opens a short one. */
const contractSides = { 1: 'buy', 2: 'buy', 3: 'sell', 4: 'sell' };

/** Tickers, books, trades, candles and the fees of trading. */
export class BitmartMarketData extends BitmartMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    if (market.spot) {
      const response = await this.publicGetSpotQuotationV3Ticker(request);
      return this.parseTicker(this.recordOf(response.data), market);
    }
    if (!market.swap) throw this.typeRefusal('fetchTicker', market.type, 'spot and swap', 'markets');
    const response = await this.publicGetContractPublicDetails(request);
    // Contract details come as a list even for one symbol, so one record is taken from it.
    return this.parseTicker(this.recordOf(this.safeList(response.data, 'symbols')), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The type follows from the wanted symbols or the parameters, and one call covers one type
    // only.
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    if (type === 'spot') {
      const response = await this.publicGetSpotQuotationV3Tickers(query);
      // Each item is wrapped as `result`, the shape in which parseTicker recognises a row without
      // names.
      return this.parseTickers(
        this.itemsOf(response.data).map((result) => ({ result })),
        wanted,
      );
    }
    if (type !== 'swap') throw this.typeRefusal('fetchTickers', type, 'spot and swap', 'markets');
    const response = await this.publicGetContractPublicDetails(query);
    return this.parseTickers(this.safeRecords(response.data, 'symbols'), wanted);
  }

  /** Reads a dictionary, or the row that stands in its `result`. */
  override parseTicker(raw: Dict, market?: Market) {
    const row = this.safeList(raw, 'result');
    // A row is turned into a dictionary by position, so the order of tickerColumns must match the
    // exchange's: place 1 becomes `last` and place 7 `fluctuation`. An absent row, or one whose
    // first place is empty, leaves the raw record in use.
    const fields = row?.[0]
      ? Object.fromEntries(tickerColumns.map((name, place) => [name, row[place]]))
      : raw;
    const own = this.safeMarket(this.safeString2(fields, 'symbol', 'contract_symbol'), market);
    // `volume_24h` counts contracts. If it is present, volumesOfContracts supplies the volumes and
    // the pair volumes worked out below are ignored.
    const contracts = this.safeString(fields, 'volume_24h');
    const volume = this.safeString2(fields, 'base_volume_24h', 'v_24h');
    const quoteVolume = this.safeStringLower2(fields, 'quote_volume_24h', 'qv_24h');
    // A ticker of a pair with a single volume counts it in the quote currency.
    const pairVolumes =
      quoteVolume === undefined ? { quoteVolume: volume } : { baseVolume: volume, quoteVolume };
    // The change may come ready as a percentage or as a fraction, and only the fraction is
    // multiplied: a `fluctuation` of "0.0123" gives "1.23". The index price stands in for the
    // average where no average price is sent.
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger2(fields, 'timestamp', 'ts') ?? this.safeTimestamp(fields, 's_t'),
      high: this.safeString2(fields, 'high_24h', 'high_price'),
      low: this.safeString2(fields, 'low_24h', 'low_price'),
      bid: this.safeString2(fields, 'best_bid', 'bid_px'),
      bidVolume: this.safeString2(fields, 'best_bid_size', 'bid_sz'),
      ask: this.safeString2(fields, 'best_ask', 'ask_px'),
      askVolume: this.safeString2(fields, 'best_ask_size', 'ask_sz'),
      open: this.safeString(fields, 'open_24h'),
      last: this.safeString2(fields, 'last_price', 'last'),
      percentage:
        this.safeString(fields, 'price_change_percent_24h') ??
        Precise.stringMul(this.safeString2(fields, 'fluctuation', 'change_24h'), '100'),
      average: this.safeString2(raw, 'avg_price', 'index_price'),
      ...(contracts === undefined
        ? pairVolumes
        : this.volumesOfContracts(contracts, this.safeString(fields, 'turnover_24h'), own)),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot && !market.swap)
      throw this.typeRefusal('fetchOrderBook', market.type, 'spot and swap', 'markets');
    // Only the spot request passes `limit` on; for a swap the depth is whatever the exchange
    // returns, unless the parameters say more.
    const { data } = market.spot
      ? await this.publicGetSpotQuotationV3Books({ symbol: market.id, limit, ...params })
      : await this.publicGetContractPublicDepth({ symbol: market.id, ...params });
    return this.parseOrderBook(data, market.symbol, this.safeInteger2(data, 'ts', 'timestamp'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot) throw this.typeRefusal('fetchTrades', market.type, 'spot');
    const response = await this.publicGetSpotQuotationV3Trades({ symbol: market.id, limit, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  /** Reads one of the user's trades, or a public one: the row of symbol, time, price, size and side. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The numbers used as keys here and below are places in a public trade's row; names are tried
    // first, so one parser reads both shapes.
    const own = this.safeMarket(this.safeString2(raw, 'symbol', 0), market);
    const side = this.parseOrderSide(this.safeString2(raw, 'side', 4));
    const fee = this.safeString2(raw, 'fee', 'paid_fees');
    // Used when the record names no fee coin. A contract charges in its settlement currency; on
    // spot the fee is taken from what is received, so buying BTC/USDT costs BTC and selling it
    // costs USDT.
    const usualFeeCode = own.settle ?? (side === 'buy' ? own.base : own.quote);
    return this.safeTrade(
      {
        id: this.safeStringN(raw, ['tradeId', 'trade_id', 'lastTradeID']),
        order: this.safeString2(raw, 'orderId', 'order_id'),
        timestamp: this.safeIntegerN(raw, ['createTime', 'create_time', 1]),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side,
        takerOrMaker: this.safeStringLower2(raw, 'tradeRole', 'exec_type'),
        price: this.safeStringN(raw, ['price', 'fillPrice', 2]),
        amount: this.safeStringN(raw, ['size', 'vol', 'fillQty', 3]),
        cost: this.safeString(raw, 'notional'),
        fee: fee && {
          cost: fee,
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeCoinName')) ?? usualFeeCode,
        },
        info: raw,
      },
      own,
    );
  }

  parseOrderSide(side: Str): Str {
    return this.translate(contractSides, side);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot && !market.swap)
      throw this.typeRefusal('fetchOHLCV', market.type, 'spot and swap', 'markets');
    const { price, ...rest } = params;
    // Only mark price candles exist besides the ordinary ones, and only for swaps. A price of
    // "index" is refused everywhere and "mark" on spot, both before any request.
    if (price !== undefined && (price !== 'mark' || market.spot)) {
      throw new NotSupported(
        `${this.id} fetchOHLCV() has no ${price} price candles of ${market.type} markets`,
      );
    }
    // The full parameters are passed on, including `price`, so that the calls for single pages ask
    // for the same kind of candles.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_SPOT_CANDLES,
      );
    }
    // A timeframe that is missing from the table is sent as it stands.
    const terms = { symbol: market.id, step: this.safeValue(this.timeframes, timeframe, timeframe) };
    // The candle that opens at the very start is not part of the answer.
    const justBefore = since === undefined ? undefined : since - 1000;
    // For a `since` of 1700000000000 the window starts from 1699999999000, one second earlier, so
    // the candle that opens exactly at `since` is included. `price` was split off before and does
    // not reach the query.
    const { start, end, count, until, query } = this.candleWindow(timeframe, justBefore, limit, rest, {
      defaultLimit: 500,
      maxLimit: 500,
      inSeconds: true,
      stopsAtNow: true,
    });
    // Spot bounds are sent only if asked for: `after` needs a `since`, `before` an `until`. A
    // limit of 500 is lowered to 200, and a missing one stays missing.
    if (market.spot) {
      const request = {
        ...terms,
        before: until,
        limit: limit && Math.min(limit, MOST_SPOT_CANDLES),
        after: since === undefined ? undefined : start,
      };
      const response = await this.publicGetSpotQuotationV3Klines({ ...request, ...query });
      return this.parseOHLCVs(response.data, market, timeframe, since, limit);
    }
    const endpoint =
      price === 'mark' ? 'publicGetContractPublicMarkpriceKline' : 'publicGetContractPublicKline';
    // Contracts get both ends of the computed window, whether or not the caller gave a `since`.
    const response = await this[endpoint]({ ...terms, start_time: start, end_time: end, ...query });
    // The answer is cut to the `count` that belongs to the window, not to the caller's limit,
    // which may be undefined.
    return this.parseOHLCVs(response.data, market, timeframe, since, count);
  }

  /**
   * Each value is looked up by place, then by long name, then by short name, so rows and both
   * kinds of dictionary share this parser. The order of the result is fixed: time, open, high,
   * low, close, volume.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeTimestampN(raw, [0, 'timestamp', 'ts']),
      this.safeNumberN(raw, [1, 'open_price', 'o']),
      this.safeNumberN(raw, [2, 'high_price', 'h']),
      this.safeNumberN(raw, [3, 'low_price', 'l']),
      this.safeNumberN(raw, [4, 'close_price', 'c']),
      this.safeNumberN(raw, [5, 'volume', 'v']),
    ];
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot) throw this.typeRefusal('fetchTradingFee', market.type, 'spot');
    const response = await this.privateGetSpotV1TradeFee({ symbol: market.id, ...params });
    return this.parseTradingFee(this.recordOf(response.data), market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeNumber(raw, 'maker_fee_rate'),
      taker: this.safeNumber(raw, 'taker_fee_rate'),
      percentage: undefined,
      tierBased: undefined,
    };
  }
}
