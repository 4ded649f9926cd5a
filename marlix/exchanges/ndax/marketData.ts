/*
 * Reads products, markets, books, tickers, candles and trades from the public endpoints and turns
 * them into the library's common records. Methods that take a symbol load the markets first,
 * because requests name a market by its numeric id. Caller parameters are spread last into each
 * request, so they win over the fields built here. One trade parser serves both public trades and
 * the user's own trades, which `NdaxOrders` fetches.
 */
import type {
  Currency,
  Dict,
  Int,
  Market,
  OHLCV,
  OrderBook,
  Str,
  Ticker,
  Trade,
} from '../../base/records.ts';
import type { Key } from '../../base/support/readers.ts';
import { NdaxCore } from './core.ts';

/**
 * The window, in candles, for a caller who gives `until` but neither `since` nor `limit`; the
 * start is counted back from `until` by this many.
 */
const USUAL_CANDLES = 1000;

/**
 * A product type that is not listed here falls to the default 'crypto' in `parseCurrency`.
 */
const currencyTypes = { NationalCurrency: 'fiat', Unknown: 'other' };

/** Own trades tell their side by name or by number. */
const sidesByNumber = { '0': 'buy', '1': 'sell' };

/** Products, instruments and their prices. The exchange names both by numbers. */
export class NdaxMarketData extends NdaxCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetGetProducts({ omsId: this.omsId(), ...params }));
  }

  /**
   * The numeric `ProductId` becomes the id, while the code comes from `Product`. A record without
   * `IsDisabled` counts as active, since the flag is negated.
   */
  override parseCurrency(raw: Dict): Currency {
    return this.safeCurrencyStructure({
      id: this.safeString(raw, 'ProductId'),
      code: this.safeCurrencyCode(this.safeString(raw, 'Product')),
      name: this.safeString(raw, 'ProductFullName'),
      type: this.safeString(currencyTypes, this.safeString(raw, 'ProductType', ''), 'crypto'),
      precision: this.safeNumber(raw, 'TickSize'),
      active: !this.safeBool(raw, 'IsDisabled'),
      deposit: this.safeBool(raw, 'DepositEnabled'),
      withdraw: this.safeBool(raw, 'WithdrawEnabled'),
      margin: this.safeBool(raw, 'MarginEnabled'),
      limits: { amount: { min: undefined, max: undefined } },
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetGetInstruments({ omsId: this.omsId(), ...params }));
  }

  /**
   * Ids are product numbers and codes come from the symbols, with the number as a fallback where a
   * symbol is missing. A market is active when its session is exactly 'Running' and it is not
   * disabled, so a paused session makes it inactive too.
   */
  override parseMarket(raw: Dict): Market {
    return this.buildMarket({
      id: this.safeString(raw, 'InstrumentId'),
      baseId: this.safeString(raw, 'Product1'),
      quoteId: this.safeString(raw, 'Product2'),
      base: this.safeCurrencyCode(this.safeString2(raw, 'Product1Symbol', 'Product1')),
      quote: this.safeCurrencyCode(this.safeString2(raw, 'Product2Symbol', 'Product2')),
      active: this.safeString(raw, 'SessionStatus') === 'Running' && !this.safeBool(raw, 'IsDisable'),
      precision: {
        amount: this.safeNumber(raw, 'QuantityIncrement'),
        price: this.safeNumber(raw, 'PriceIncrement'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'MinimumQuantity') },
        price: { min: this.safeNumber(raw, 'MinimumPrice') },
      },
      info: raw,
    });
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { omsId: this.omsId(), InstrumentId: market.id, Depth: limit ?? 100 };
    return this.parseOrderBook(await this.publicGetGetL2Snapshot({ ...request, ...params }), market.symbol);
  }

  /** Both sides come in one list of rows: 0 is the number of the update, 2 its time, and 9 is zero for a bid. */
  override parseOrderBook(
    rows: any,
    symbol: Str,
    timestamp?: Int,
    bidsKey: Key = 'bids',
    asksKey: Key = 'asks',
    priceKey: Key = 6,
    amountKey: Key = 8,
  ): OrderBook {
    // `levels` is read several times below: once for each side, and once each for the newest time
    // and the highest update number.
    const levels = this.itemsOf(rows);
    // Finds the largest value in one column, skipping rows that lack it: 5, 9, 7 give 9. The
    // initial value is passed even when undefined, so an empty book does not make `reduce` throw;
    // it gives `start` back.
    const largest = (place: number, start?: Int) =>
      levels.reduce<Int>((most, row) => {
        const value = this.safeInteger(row, place);
        return value === undefined ? most : Math.max(value, most ?? value);
      }, start);
    // Any value but zero in column 9 marks an ask. A row without that column lands among the bids,
    // because undefined is negated like 0.
    const sides = {
      [bidsKey]: levels.filter((row) => !this.safeInteger(row, 9)),
      [asksKey]: levels.filter((row) => this.safeInteger(row, 9)),
    };
    const book = super.parseOrderBook(
      sides,
      symbol,
      largest(2, timestamp),
      bidsKey,
      asksKey,
      priceKey,
      amountKey,
    );
    // The nonce is the highest update number of all rows, and undefined for an empty book.
    return { ...book, nonce: largest(0) };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetGetLevel1({
      omsId: this.omsId(),
      InstrumentId: market.id,
      ...params,
    });
    return this.parseTicker(response, market);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // With the change alone at '1.5', the ticker gets percentage '1.5' and no change. With both
    // fields each keeps its own value, even for a percentage of '0', which is a non-empty text and
    // so counts as told.
    const change = this.safeString(raw, 'Rolling24HrPxChange');
    const percentage = this.safeString(raw, 'Rolling24HrPxChangePercent');
    const ticker = {
      timestamp: this.safeInteger(raw, 'TimeStamp'),
      high: this.safeString(raw, 'SessionHigh'),
      low: this.safeString(raw, 'SessionLow'),
      bid: this.safeString(raw, 'BestBid'),
      ask: this.safeString(raw, 'BestOffer'),
      open: this.safeString(raw, 'SessionOpen'),
      last: this.safeString(raw, 'LastTradedPx'),
      // Where the exchange tells only the change, that counts percent.
      change: percentage && change,
      percentage: percentage ?? change,
      baseVolume: this.safeString(raw, 'Rolling24HrVolume'),
      quoteVolume: this.safeString(raw, 'Rolling24HrNotional'),
      info: raw,
    };
    return this.safeTicker(ticker, this.safeMarket(this.safeString(raw, 'InstrumentId'), market));
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Takes the end out of the parameters, so that `query` holds just what is still to be sent as
    // it is.
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    const latest = until ?? this.milliseconds();
    // A part of a history is chosen by its range alone.
    const most = this.isPartOfHistory(params) ? undefined : limit;
    // Stays undefined when the caller gives `since` without a usable limit; the range then runs up
    // to `latest`.
    const count = most ?? (since === undefined && until !== undefined ? USUAL_CANDLES : undefined);
    // In milliseconds: 100 candles of '1m' span 100 * 60 * 1000 = 6,000,000. A count of 0 or
    // undefined gives no span.
    const span = count && count * this.parseTimeframe(timeframe) * 1000;
    // Without `since` the start is counted back from the end, so a bare limit asks for the newest
    // candles.
    const start = since ?? (span ? latest - span : undefined);
    // The dates go out as a pair or not at all; with no `since`, `until` or limit there is no
    // range. With a span the end is the start plus the span, but not later than `until`.
    const request = {
      omsId: this.omsId(),
      InstrumentId: market.id,
      Interval: this.translate(this.timeframes, timeframe),
      ...(start !== undefined && {
        FromDate: this.ymdhms(start),
        ToDate: this.ymdhms(span ? Math.min(start + span, until ?? Infinity) : latest),
      }),
    };
    const response = await this.publicGetGetTickerHistory({ ...request, ...query });
    // Passes `most` rather than `limit`, so that a part of a longer history is not cut by the
    // limit of the whole.
    return this.parseOHLCVs(response, market, timeframe, since, most);
  }

  /**
   * The exchange's row is time, high, low, open, close, volume, whereas the common order is time,
   * open, high, low, close, volume. Hence the places 0, 3, 1, 2, 4, 5.
   */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    return [
      this.safeInteger(row, 0),
      this.safeNumber(row, 3),
      this.safeNumber(row, 1),
      this.safeNumber(row, 2),
      this.safeNumber(row, 4),
      this.safeNumber(row, 5),
    ];
  }

  /**
   * The request has no field for `since`; it goes to the parser together with the limit.
   */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { omsId: this.omsId(), InstrumentId: market.id, Count: limit };
    return this.parseTrades(
      await this.publicGetGetLastTrades({ ...request, ...params }),
      market,
      since,
      limit,
    );
  }

  /** Public trades are rows, or dictionaries with the places of a row for names. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // A dictionary with the key '1' is read like a row, as both are indexed by place. Own trades
    // have named fields and fail both tests.
    const isRow = Array.isArray(raw) || this.safeString(raw, 1) !== undefined;
    const marketId = isRow ? this.safeString(raw, 1) : this.safeString2(raw, 'InstrumentId', 'Instrument');
    const own = this.safeMarket(marketId, market);
    const terms = isRow ? this.termsOfPublicTrade(raw) : this.termsOfOwnTrade(raw);
    return this.safeTrade({ ...terms, symbol: own.symbol, info: raw }, own);
  }

  /**
   * Place 8 may be a boolean or a number: true or 1 means a sell, while 0, false or a missing
   * value means a buy.
   */
  private termsOfPublicTrade(row: Dict): Dict {
    return {
      id: this.safeString(row, 0),
      amount: this.safeString(row, 2),
      price: this.safeString(row, 3),
      order: this.safeString(row, 4),
      timestamp: this.safeInteger(row, 6),
      side: row[8] === true || this.safeInteger(row, 8) ? 'sell' : 'buy',
    };
  }

  /**
   * The fee record is built when a fee is told, and its currency arrives as a product number that
   * has to be turned into a code.
   */
  private termsOfOwnTrade(raw: Dict): Dict {
    const fee = this.safeText(raw, 'Fee');
    return {
      id: this.safeString(raw, 'TradeId'),
      order: this.safeString2(raw, 'OrderId', 'OrigOrderId'),
      timestamp: this.safeInteger2(raw, 'TradeTimeMS', 'ReceiveTime'),
      type: this.safeStringLower(raw, 'OrderType'),
      side: this.translate(sidesByNumber, this.safeStringLower(raw, 'Side')),
      takerOrMaker: this.safeStringLower(raw, 'MakerTaker'),
      price: this.safeString(raw, 'Price'),
      amount: this.safeString(raw, 'Quantity'),
      cost: this.safeString2(raw, 'Value', 'GrossValueExecuted'),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'FeeProductId')) },
    };
  }
}
