/*
 * Loads currencies and markets and reads public prices, books, candles and trades.
 * `fetchCurrencies` stores its result in two options, which `parseMarketId` and
 * `parseMarketPrecisionAndLimits` read while markets are parsed, so currencies have to be fetched
 * before markets. The other fetch methods call `loadMarkets` first and then hand the answer to a
 * parse method. `parseTrade` also serves the account's own fills, which a subclass requests.
 */
import { Precise } from '../../base/precise.ts';
import type { BookLevel, Currency, Dict, Int, Market, Num, OHLCV, Str, Strings } from '../../base/records.ts';
import { CoinmetroCore } from './core.ts';
import { currencyTypes } from './tables.ts';

/** A market's id joins two currency ids without a separator, so the currencies are kept in order to split it. */
export class CoinmetroMarketData extends CoinmetroCore {
  override async fetchCurrencies(params: Dict = {}) {
    const currencies = this.parseCurrencies(await this.publicGetAssets(params));
    const byId = this.indexBy(currencies, 'id');
    // Both options are written as a side effect that market parsing depends on. The id list is
    // only added to, so ids from earlier calls and the preset one remain.
    this.options.currenciesByIdForParseMarket = byId;
    this.options.currencyIdsListForParseMarket = this.unique([
      ...this.options.currencyIdsListForParseMarket,
      ...Object.keys(byId),
    ]);
    return currencies;
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    // `digits` comes first; `notabeneDecimals` counts only when it is missing.
    const precision = this.safeTickSize(raw, 'digits') ?? this.safeTickSize(raw, 'notabeneDecimals');
    return this.safeCurrencyStructure({
      id,
      code,
      name: code,
      type: this.safeString(currencyTypes, this.safeString(raw, 'type', '')),
      active: this.safeBool(raw, 'canTrade'),
      deposit: this.safeBool(raw, 'canDeposit'),
      withdraw: this.safeBool(raw, 'canWithdraw'),
      // RENDER has four decimals, whatever the list says.
      precision: code === 'RENDER' ? 0.0001 : precision,
      limits: { amount: { min: this.safeNumber(raw, 'minQty'), max: undefined } },
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetMarkets(params));
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'pair', '');
    const { baseId, quoteId } = this.parseMarketId(id);
    // The amount step and the minimum amount come from the base currency, the minimum cost from
    // the quote currency. Only the price step is the market's own.
    const ofBase = this.parseMarketPrecisionAndLimits(baseId);
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      margin: this.safeBool(raw, 'margin', false),
      active: true,
      taker: this.fees.trading.taker,
      maker: this.fees.trading.maker,
      precision: { amount: ofBase.precision, price: this.safeTickSize(raw, 'precision') },
      limits: {
        amount: { min: ofBase.minLimit },
        cost: { min: this.parseMarketPrecisionAndLimits(quoteId).minLimit },
      },
      info: raw,
    });
  }

  /** Of two ways to split an id, that with the longer base counts. */
  parseMarketId(marketId: string): { baseId: Str; quoteId: Str } {
    const ids: string[] = this.options.currencyIdsListForParseMarket;
    // Both parts have to be known ids. If A, AB, BCD and CD are known, ABCD could be A with BCD or
    // AB with CD; the longer base AB wins.
    const [baseId] = ids
      .filter((id) => marketId.startsWith(id) && ids.includes(marketId.slice(id.length)))
      .toSorted((one, other) => other.length - one.length);
    if (baseId) return { baseId, quoteId: marketId.slice(baseId.length) };
    // A guess for ids with an unlisted currency: FOOUSDT splits into FOO and USDT. With any other
    // ending both parts stay undefined, and the market gets no precision or limits from them.
    const quoteId = ['USDT', 'USD'].find((id) => marketId.endsWith(id));
    return { baseId: quoteId && marketId.slice(0, -quoteId.length), quoteId };
  }

  parseMarketPrecisionAndLimits(currencyId: Str): { precision: Num; minLimit: Num } {
    // Before `fetchCurrencies` has run, or for an unknown id, both values come out undefined and
    // nothing is thrown.
    const currency = this.safeDict(this.options.currenciesByIdForParseMarket, currencyId ?? '');
    return { precision: currency?.precision, minLimit: this.safeNumber(currency?.limits?.amount, 'min') };
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = this.recordOf(await this.publicGetExchangePrices(params));
    const byPair = this.indexBy(this.safeRecords(response, 'latestPrices'), 'pair');
    for (const [pair, day] of Object.entries(this.indexBy(this.safeRecords(response, '24hInfo'), 'pair'))) {
      // Joins the two lists by pair. On equal names the latest price wins over the day's figures,
      // and a pair found in only one list is kept.
      byPair[pair] = { ...day, ...byPair[pair] };
    }
    return this.parseTickers(Object.values(byPair), symbols);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The day's figures are left aside here, so these tickers are built from the latest prices
    // alone.
    const { latestPrices } = this.recordOf(await this.publicGetExchangePrices(params));
    return this.parseTickers(latestPrices, symbols);
  }

  override parseTicker(raw: Dict, market?: Market) {
    // `delta` is a fraction: 0.05 becomes 5 percent.
    const ticker = {
      timestamp: this.safeInteger(raw, 'timestamp'),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'price'),
      percentage: Precise.stringMul(this.safeString(raw, 'delta'), '100'),
      baseVolume: this.safeString(raw, 'v'),
      info: raw,
    };
    return this.safeTicker(ticker, this.safeMarket(this.safeString(raw, 'pair'), market));
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `limit` is not sent, so the depth is up to the exchange unless `params` say otherwise.
    const { book } = this.recordOf(await this.publicGetExchangeBookPair({ pair: market.id, ...params }));
    return {
      ...this.parseOrderBook(book, market.symbol, undefined, 'bid', 'ask'),
      nonce: this.safeInteger(book, 'seqNumber'),
    };
  }

  /** A side is a dictionary from price to amount. */
  override parseOrderBookBidsAsks(levels: Dict | undefined): BookLevel[] {
    // Turns {"100": "2"} into the pair ["100", "2"], the form handed to the base method.
    return super.parseOrderBookBidsAsks(this.entriesOf(levels));
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [until, query] = this.handleParamInteger(params, 'until');
    const hasSpan = this.valueIsDefined(since) && this.valueIsDefined(limit);
    // The end is worked out only if both start and limit are given: 100 candles of '1m' reach 60 *
    // 1000 * 100 = 6000000 milliseconds past the start. An explicit `until` goes before this, and
    // with neither the end stays open.
    const end = hasSpan ? since! + this.parseTimeframe(timeframe) * 1000 * limit! : undefined;
    const request = {
      pair: market.id,
      timeframe: this.translate(this.timeframes, timeframe),
      from: since ?? ':from',
      to: until ?? end ?? ':to',
    };
    const response = await this.publicGetExchangeCandlesPairTimeframeFromTo({ ...request, ...query });
    return this.parseOHLCVs(this.recordOf(response).candleHistory, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The order of the keys matters: after the timestamp, a candle is read by position as open,
    // high, low, close and volume.
    const values = ['o', 'h', 'l', 'c', 'v'].map((key) => this.safeNumber(raw, key));
    return [this.safeInteger(raw, 'timestamp'), ...values] as OHLCV;
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Without `since` the start is left off the path when the request is signed.
    const response = await this.publicGetExchangeTicksPairFrom({
      pair: market.id,
      from: since ?? '',
      ...params,
    });
    return this.parseTrades(this.recordOf(response).tickHistory, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market) {
    // The pair may stand under either name, and the resolved market supplies the symbol.
    const own = this.safeNamedMarket(this.safeString2(raw, 'symbol', 'pair'), market);
    // The id is taken from the first of three fields that is present, as not every record need
    // carry `_id`.
    const trade = {
      id: this.safeStringN(raw, ['_id', 'seqNum', 'seqNumber']),
      order: this.safeString(raw, 'orderID'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      symbol: own.symbol,
      side: this.safeString(raw, 'side'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'qty'),
      info: raw,
    };
    return this.safeTrade(trade, own);
  }
}
