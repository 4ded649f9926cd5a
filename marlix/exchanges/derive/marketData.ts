/*
 * Loads currencies and markets, and reads tickers, trades and funding rates from public endpoints.
 * Markets come from three lists, one for each kind of instrument, fetched page by page and joined.
 * The other calls mostly load the markets first, send the exchange's instrument name and hand the
 * answer to a parser. The trade parser also reads the fields of the account's own trades, and the
 * current funding rate is taken from the funding history.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
  Trade,
} from '../../base/records.ts';
import { DeriveCore } from './core.ts';
import { COIN } from './tables.ts';

/**
 * Shared by swaps and options. With a `contractSize` of 1, an amount in contracts equals the
 * amount in the base currency.
 */
const contract = { settleId: COIN, contractSize: 1, linear: true, inverse: false };
const instrumentTypes = {
  erc20: { type: 'spot', margin: true },
  perp: { type: 'swap', ...contract },
  option: { type: 'option', ...contract },
};
/**
 * An instrument type outside the table still makes a market, but one without a type, which the
 * test in `fetchMarkets` looks for.
 */
const unknownType = { type: undefined, spot: false, margin: true, contractSize: 1 };

/**
 * Sent as the page size; longer lists are read by turning pages.
 */
const MOST_INSTRUMENTS = 1000;

/** Currencies, markets, and what anybody may know of them. */
export class DeriveMarketData extends DeriveCore {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicPostGetTime(params), 'result');
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.safeList(await this.publicGetGetAllCurrencies(params), 'result'));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    return this.safeCurrencyStructure({ id, code: this.safeCurrencyCode(id), info: raw });
  }

  override async fetchMarkets(params: Dict = {}) {
    // The three lists are fetched at the same time. If one fails, the whole call fails, so a list
    // that lacks one kind of market is never returned.
    const lists = await Promise.all([
      this.fetchSpotMarkets(params),
      this.fetchSwapMarkets(params),
      this.fetchOptionMarkets(params),
    ]);
    return this.withoutSpotLookalikes(lists.flat(), ({ type }) => type !== undefined);
  }

  /**
   * The exchange calls its spot instruments `erc20`.
   */
  fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    return this.fetchInstruments('erc20', params);
  }

  fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    return this.fetchInstruments('perp', params);
  }

  fetchOptionMarkets(params: Dict = {}): Promise<Market[]> {
    return this.fetchInstruments('option', params);
  }

  private async fetchInstruments(type: string, params: Dict): Promise<Market[]> {
    const instruments: Dict[] = [];
    // `pages` starts at 1 so that the first request is made, and is then set from each answer.
    // With 2500 instruments and 1000 to a page, the exchange tells 3 pages and the loop runs three
    // times. If the number is missing, it ends after the first.
    for (let page = 1, pages = 1; page <= pages; page++) {
      const request = { expired: false, instrument_type: type, page_size: MOST_INSTRUMENTS };
      // `page` comes after `params`, so a page given by the caller can't hold the loop at one
      // place. The other terms can be replaced, for example `expired`.
      const { result } = await this.publicPostGetAllInstruments({ ...request, ...params, page });
      instruments.push(...this.safeRecords(result, 'instruments'));
      pages = this.safeInteger(this.safeDict(result, 'pagination'), 'num_pages', 1);
    }
    return this.parseMarkets(instruments);
  }

  /**
   * The type decides which fixed fields are spread in. Only options get an expiry, a strike and an
   * option type; for the others the condition is false and adds nothing.
   */
  override parseMarket(raw: Dict): Market {
    // The empty default keeps the key a text; without a type the lookup below falls back to
    // `unknownType`.
    const type = this.safeString(raw, 'instrument_type', '');
    const details = this.safeDict(raw, 'option_details');
    return this.buildMarket({
      id: this.safeString(raw, 'instrument_name'),
      baseId: this.safeString(raw, 'base_currency'),
      quoteId: this.safeString(raw, 'quote_currency'),
      ...this.safeDict(instrumentTypes, type, unknownType),
      ...(type === 'option' && {
        expiry: this.safeTimestamp(details, 'expiry'),
        strike: this.safeNumber(details, 'strike'),
        optionType: this.safeString(details, 'option_type') === 'P' ? 'put' : 'call',
      }),
      active: this.safeBool(raw, 'is_active'),
      taker: this.safeNumber(raw, 'taker_fee_rate'),
      maker: this.safeNumber(raw, 'maker_fee_rate'),
      precision: { amount: this.safeNumber(raw, 'amount_step'), price: this.safeNumber(raw, 'tick_size') },
      limits: {
        amount: { min: this.safeNumber(raw, 'minimum_amount'), max: this.safeNumber(raw, 'maximum_amount') },
      },
      info: raw,
    });
  }

  /**
   * The name in `params` wins over the one from the symbol, but the answer is still parsed with
   * the symbol's market.
   */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicPostGetTicker({ instrument_name: market.id, ...params });
    return this.parseTicker(this.recordOf(response.result), market);
  }

  /**
   * `percent_change` is a fraction, so 0.05 becomes 5 per cent. A timestamp of 0 counts as
   * missing. Prices stay texts until `safeTicker`, which spares them rounding on the way.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      timestamp: this.safeIntegerOmitZero(raw, 'timestamp'),
      high: this.safeString(raw.stats, 'high'),
      low: this.safeString(raw.stats, 'low'),
      percentage: Precise.stringMul(this.safeString(raw.stats, 'percent_change'), '100'),
      bid: this.safeString(raw, 'best_bid_price'),
      bidVolume: this.safeString(raw, 'best_bid_amount'),
      ask: this.safeString(raw, 'best_ask_price'),
      askVolume: this.safeString(raw, 'best_ask_amount'),
      indexPrice: this.safeString(raw, 'index_price'),
      markPrice: this.safeString(raw, 'mark_price'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** Without a symbol: the trades of all markets. */
  override async fetchTrades(symbol: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // `since` and `limit` are sent to the exchange and also given to the parser, so they hold even
    // where the exchange returns more.
    const terms = { instrument_name: market?.id, page_size: limit, from_timestamp: since };
    // An upper time limit goes into `to_timestamp`. What is left in `query` is spread last and can
    // replace the terms.
    const [request, query] = this.handleUntilOption('to_timestamp', terms, params);
    const response = await this.publicPostGetTradeHistory({ ...request, ...query });
    return this.parseTrades(this.safeList(response.result, 'trades'), market, since, limit);
  }

  /**
   * Serves public trades and the account's own. Fields such as `order_id` stay undefined where the
   * record lacks them. The fee is taken to be in `COIN` in every market.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'instrument_name'), market);
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        symbol: own.symbol,
        side: this.safeStringLower(raw, 'direction'),
        takerOrMaker: this.safeString(raw, 'liquidity_role'),
        price: this.safeString(raw, 'trade_price'),
        amount: this.safeString(raw, 'trade_amount'),
        fee: { currency: COIN, cost: this.safeString(raw, 'trade_fee') },
        info: raw,
      },
      own,
    );
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The endpoint gets no `limit`; it only takes effect when the answer is parsed.
    const terms = { instrument_name: market.id, start_timestamp: since };
    const [request, query] = this.handleUntilOption('end_timestamp', terms, params);
    const response = await this.publicPostGetFundingRateHistory({ ...request, ...query });
    const rates = this.safeList(response.result, 'funding_rate_history');
    return this.parseFundingRateHistories(rates, market, since, limit);
  }

  /**
   * The symbol is taken from the given market alone, as the record isn't asked for one. Without a
   * market there is nothing to find it by.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      info: raw,
    });
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    // Asks the history for a single entry and leaves loading the markets to that call. An empty
    // history gives a record without rate or symbol instead of an error.
    const [latest] = await this.fetchFundingRateHistory(symbol, undefined, 1, params);
    return this.parseFundingRate(latest ?? {});
  }

  /** Reads an entry of `fetchFundingRateHistory`. */
  override parseFundingRate(entry: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      symbol: entry.symbol,
      fundingRate: this.safeNumber(entry, 'fundingRate'),
      fundingTimestamp: this.safeInteger(entry, 'timestamp'),
      info: entry,
    });
  }
}
