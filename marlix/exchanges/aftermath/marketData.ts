/*
 * Fetches currencies, markets, tickers, order books, trades and candles, and turns the venue's
 * records into the shared structures. Most parsers name the fields they want in a spaced list,
 * which `readFields` reads with one reader, and then let a base-class method complete the
 * structure. Calls about one symbol load the markets first, because the venue knows a market by
 * its id, sent as `chId`.
 */
import type { Currency, Dict, Int, Market, Trade, TradingFee } from '../../base/records.ts';
import { AftermathCore } from './core.ts';

/**
 * These lists are split at single spaces, so a doubled space would add a field with an empty name.
 */
const marketTexts = 'id symbol base quote settle baseId quoteId settleId type subType';
const marketFlags = 'spot margin swap future option active contract linear inverse tierBased percentage';
const tickerNumbers =
  'high low bid bidVolume ask askVolume vwap open change baseVolume quoteVolume indexPrice';

/** Markets, and what anybody may know of them. The venue's records have our own field names. */
export class AftermathMarketData extends AftermathCore {
  /** The named fields of a record, each read as its type. */
  protected readFields(
    raw: Dict | undefined,
    names: string,
    reader: 'safeText' | 'safeBool' | 'safeNumber',
  ): Dict {
    // Every listed name becomes a key of the result, also where the record lacks it. `names` of
    // 'amount price' gives an object with exactly those two keys.
    return Object.fromEntries(names.split(' ').map((name) => [name, this[reader](raw, name)]));
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetCurrencies(params));
  }

  override parseCurrency(raw: Dict): Currency {
    return this.safeCurrencyStructure({
      ...this.readFields(raw, 'id code name', 'safeText'),
      ...this.readFields(raw, 'active deposit withdraw', 'safeBool'),
      precision: this.safeNumber(raw, 'precision'),
      type: 'crypto',
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetMarkets(params));
  }

  override parseMarket(raw: Dict): Market {
    return this.safeMarketStructure({
      ...this.readFields(raw, marketTexts, 'safeText'),
      ...this.readFields(raw, marketFlags, 'safeBool'),
      ...this.readFields(raw, 'contractSize taker maker', 'safeNumber'),
      precision: this.readFields(raw.precision, 'amount price', 'safeNumber'),
      limits: {
        leverage: { max: this.safeNumber(this.safeDict(raw.limits, 'leverage'), 'max') },
        cost: { min: this.safeNumber(this.safeDict(raw.limits, 'cost'), 'min') },
      },
      marginModes: this.readFields(raw.marginModes, 'cross isolated', 'safeBool'),
      info: raw,
    });
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    // The rates were read with the market by `parseMarket`, so no request for fees is made.
    return this.parseTradingFee(this.market(symbol));
  }

  parseTradingFee(market: Market): TradingFee {
    const { symbol, maker, taker } = market;
    return { symbol, maker, taker, percentage: true, tierBased: undefined, info: market };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(await this.publicPostTicker({ chId: market.id, ...params }), market);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      symbol: this.safeText(raw, 'symbol'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      ...this.readFields(raw, tickerNumbers, 'safeText'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicPostOrderbook({ chId: this.marketId(symbol), ...params });
    const book = this.parseOrderBook(response, symbol, this.safeInteger(response, 'timestamp'));
    // `parseOrderBook` is given only the timestamp, so the nonce is read from the response and
    // added afterwards.
    return { ...book, nonce: this.safeInteger(response, 'nonce') };
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicPostTrades({ chId: market.id, limit, ...params });
    // The request carries `limit` but not `since`, which is applied here to the trades that came
    // back. The result can therefore be shorter than `limit` although older trades exist.
    return this.parseTrades(response.trades, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // The record is spread first so that the fields below win over it. Id, order and maker or
    // taker role stay undefined even if the record has members of those names.
    return this.safeTrade({
      ...raw,
      symbol: this.safeText(raw, 'symbol') ?? market?.symbol,
      timestamp: this.safeInteger(raw, 'timestamp'),
      id: undefined,
      order: undefined,
      takerOrMaker: undefined,
      info: raw,
    });
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The default of 100 serves to work out the window; the request still carries `limit` as the
    // caller gave it, undefined if there was none.
    const { start, until } = this.candleWindow(timeframe, since, limit, params, { defaultLimit: 100 });
    // The venue knows no end: a start says which candles come before it, and later ones are cut.
    const request = { chId: market.id, timeframe, since: until === undefined ? since : start, limit };
    const response = await this.publicPostOHLCV({ ...request, ...params });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }
}
