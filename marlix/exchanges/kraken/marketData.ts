/*
 * Turns the exchange's answers on assets, pairs, prices, balances and fees into unified records.
 * Methods that fetch come in pairs with methods that parse: the first sends the request and picks
 * the entry out of `result`, mostly by market id, the second reads its fields. Apart from
 * fetchCurrencies and fetchMarkets, which read the lists themselves, the fetching methods await
 * loadMarkets first, as they need known markets or currency codes. Two things outlive a call: the
 * codes that parsing currencies adds to `commonCurrencies`, and the index of markets by altname in
 * `options`.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Balance,
  BookLevel,
  Currency,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  Str,
  Strings,
  Ticker,
  TradingFee,
} from '../../base/records.ts';
import type { Key } from '../../base/support/readers.ts';
import { KrakenCore } from './core.ts';

/** Currencies, markets and their prices; the balance and the trading fee of the account. */
export class KrakenMarketData extends KrakenCore {
  /** What follows a dot tells how an asset is held, such as "XBT.M"; it stays behind the unified code. */
  override safeCurrencyCode(currencyId: Str, currency?: Currency): string {
    // "XBT.M" gives "XBT" and "M"; an id without a dot leaves `holding` undefined, and a missing
    // id leaves both undefined. These go to the base method whole.
    const [assetId, holding] = currencyId?.split('.') ?? [];
    if (!assetId || holding === undefined) return super.safeCurrencyCode(currencyId, currency);
    return `${super.safeCurrencyCode(assetId)}.${holding}`;
  }

  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.publicGetAssets(params);
    const assets = this.safeDict(response, 'result', {});
    // The answer is keyed by asset id, so the key is written into each item, where parseCurrency
    // finds it.
    return this.parseCurrencies(this.addKeyInArrayItems(assets, '_coin_id'));
  }

  override parseCurrency(raw: Dict): Currency {
    // The added key is taken off again, so that `info` holds only what the exchange sent.
    const { _coin_id: id, ...info } = raw;
    const code = this.codeOfAsset(id, this.safeString(raw, 'altname'));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'altname'),
      active: this.safeString(raw, 'status') === 'enabled',
      type: code.includes('.HOLD') ? 'fiat' : 'crypto',
      precision: this.safeTickSize(raw, 'decimals'),
      info,
    });
  }

  /** Old ids have an X or Z in front. Pairs name them too, and are read before the currencies can be looked up. */
  private codeOfAsset(id: string, altname: Str): string {
    // "XXBT" with the altname "XBT" counts as prefixed. An id that equals its altname does not,
    // even if it begins with X or Z, and neither does one with a dot, whose suffix has to stay in
    // the code.
    const hasPrefix = /^[XZ][^.]*$/.test(id) && altname !== undefined && altname !== id;
    if (!hasPrefix) return this.safeCurrencyCode(id);
    const code = this.safeCurrencyCode(altname);
    // Remembered under the old id, because pairs and balances are keyed by ids and come without
    // the altname that led to this code.
    this.commonCurrencies[id] = code;
    return code;
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetAssetPairs(params);
    const pairs = this.addKeyInArrayItems(this.safeDict(response, 'result', {}), 'id');
    const markets = this.parseMarkets(pairs);
    // Replaced as a whole on each call; it relies on parseMarket copying `altname` to the market.
    this.options.marketsByAltname = this.indexBy(markets, 'altname');
    return markets;
  }

  override parseMarket(raw: Dict): Market {
    const { id, ...info } = raw;
    const base = this.safeCurrencyCode(this.safeString(raw, 'base'));
    const quote = this.safeCurrencyCode(this.safeString(raw, 'quote'));
    const leverages: unknown[] = this.safeList(raw, 'leverage_buy', []);
    const quoteStep = this.safeTickSize(raw, 'pair_decimals');
    // An id with ":BTNL" serves as the symbol too; for others the spread adds nothing. The highest
    // leverage is the last of the list, so [2, 3, 5] gives 5. An empty list is read at index -1,
    // finds nothing and leaves 1, with `margin` false.
    return this.buildMarket({
      id,
      ...(id.includes(':BTNL') && { symbol: id }),
      wsId: this.safeString(raw, 'wsname'),
      altname: this.safeString(raw, 'altname'),
      base,
      quote,
      baseId: base,
      quoteId: quote,
      active: this.safeString(raw, 'status') === 'online',
      margin: leverages.length > 0,
      maker: this.firstRate(raw, 'fees_maker'),
      taker: this.firstRate(raw, 'fees'),
      precision: {
        amount: this.amountStep(base, this.safeTickSize(raw, 'lot_decimals')),
        price: this.safeNumber(raw, 'tick_size', quoteStep),
        cost: this.safeTickSize(raw, 'cost_decimals') ?? quoteStep,
      },
      limits: {
        leverage: { min: 1, max: this.safeNumber(leverages, leverages.length - 1, 1) },
        amount: { min: this.safeNumber(raw, 'ordermin'), max: undefined },
        price: { min: undefined, max: undefined },
        cost: { min: this.safeNumber(raw, 'costmin'), max: undefined },
      },
      info,
    });
  }

  /** Some currencies cannot be divided as finely as their pairs would allow. */
  private amountStep(base: string, ofPair: Num): Num {
    const currencies = this.safeDict(this.options, 'cachedCurrencies', this.currencies);
    const ofCurrency = this.safeNumber(this.safeDict(currencies, base), 'precision', 0);
    // Both are step sizes, so the larger is the coarser: 0.00000001 for the pair and 0.0001 for
    // the currency give 0.0001. An unknown currency counts as 0 and leaves the pair's step. A
    // missing pair step has to be caught first, or Math.max would return NaN.
    return ofPair === undefined ? undefined : Math.max(ofPair, ofCurrency);
  }

  /** The rate without any volume; schedules are lists of volume and percentage. */
  private firstRate(raw: Dict, key: string): Num {
    // Of [[0, 0.4], [10000, 0.35]] the first entry is taken, and its 0.4 at index 1 is the
    // percentage.
    const [first] = this.safeList(raw, key, []);
    return this.safeFraction(first, 1);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { result } = await this.publicGetTicker({ pair: market.id, ...params });
    return this.parseTicker(this.safeDict(result, market.id, {}), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Inactive markets are dropped before the request. Without a list of markets `pair` stays
    // undefined.
    const markets = this.marketsForSymbols(symbols)?.filter(({ active }) => active);
    const request = { pair: markets?.map(({ id }) => id).join(',') };
    const { result } = await this.publicGetTicker({ ...request, ...params });
    return this.parseTickers(result, symbols);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Most fields are lists. Volume, vwap, high and low must be read at the same index, or figures
    // of different periods would be mixed.
    const part = (key: string, index: number) => this.safeString(this.safeList(raw, key), index);
    const baseVolume = part('v', 1);
    const vwap = part('p', 1);
    // The quote volume is not read but worked out: 10 coins at a vwap of 200 make 2000.
    const ticker = {
      symbol: market?.symbol,
      high: part('h', 1),
      low: part('l', 1),
      bid: part('b', 0),
      bidVolume: part('b', 2),
      ask: part('a', 0),
      askVolume: part('a', 2),
      vwap,
      open: this.safeString(raw, 'o'),
      last: part('c', 0),
      baseVolume,
      quoteVolume: Precise.stringMul(baseVolume, vwap),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { result } = await this.publicGetDepth({ pair: market.id, count: limit, ...params });
    // The book may stand under the websocket name or under the id, so both are tried.
    const book = this.safeDict(result, market.wsId) ?? this.safeDict(result, market.id);
    return this.parseOrderBook(book, market.symbol);
  }

  /** The third element is the time of the level in seconds. */
  override parseOrderBookBidAsk(
    level: any,
    priceKey: Key = 0,
    amountKey: Key = 1,
    countKey: Key = 2,
  ): BookLevel {
    return [
      this.safeNumber(level, priceKey),
      this.safeNumber(level, amountKey),
      this.safeInteger(level, countKey),
    ] as BookLevel;
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const interval = this.translate(this.timeframes, timeframe);
    const request: Dict = { pair: market.id, interval };
    if (since !== undefined) {
      // The exchange leaves out the candle that begins at the given time.
      const lengthInSeconds = this.parseNumber(interval, 0) * 60;
      // A `since` of 600000 with an interval of 1 minute becomes 600 - 60 = 540, so the candle
      // that begins at 600 is included. Milliseconds are cut off.
      request.since = String(this.parseToInt(since / 1000) - lengthInSeconds);
    }
    const { result } = await this.publicGetOHLC({ ...request, ...params });
    return this.parseOHLCVs(this.safeList(result, market.id, []), market, timeframe, since, limit);
  }

  override parseOHLCV(raw: any, market?: Market): OHLCV {
    // The volume is at index 6. Index 5 is skipped on purpose, since it holds the vwap, for which
    // a unified candle has no place.
    return [
      this.safeTimestamp(raw, 0),
      this.safeNumber(raw, 1),
      this.safeNumber(raw, 2),
      this.safeNumber(raw, 3),
      this.safeNumber(raw, 4),
      this.safeNumber(raw, 6),
    ];
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostBalanceEx(params));
  }

  override parseBalance(response: Dict): Balance {
    const balance = { info: response, timestamp: undefined, datetime: undefined };
    for (const [assetId, raw] of Object.entries(this.safeDict(response, 'result', {}))) {
      // Holdings keep their suffix, so "XBT.M" is entered apart from "XBT". Only the used and
      // total amounts are given; the free one is not read here.
      this.addBalanceEntry(balance, this.safeCurrencyCode(assetId), {
        used: this.safeString(raw, 'hold_trade'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { pair: market.id, 'fee-info': true };
    const { result } = await this.privatePostTradeVolume({ ...request, ...params });
    return this.parseTradingFee(result, market);
  }

  parseTradingFee(raw: Dict, market: Market): TradingFee {
    // Both schedules are keyed by market id and hold one percentage for the account, unlike the
    // lists by volume that firstRate reads.
    const feeIn = (schedule: string) =>
      this.safeFraction(this.safeDict(this.safeDict(raw, schedule), market.id), 'fee');
    return {
      info: raw,
      symbol: market.symbol,
      maker: feeIn('fees_maker'),
      taker: feeIn('fees'),
      percentage: true,
      tierBased: true,
    };
  }
}
