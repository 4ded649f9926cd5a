/*
 * Tells the base class how Kraken works and carries what its requests share. describe() merges the
 * tables of this folder into the inherited description. A call such as publicGetTime() gets its
 * URL, headers and body from sign(), and its answer passes handleErrors() before a method reads
 * `result`. Records that name a pair find their market through marketOfPair(), which builds a stub
 * for a pair that is no longer listed and keeps it in `options.delistedMarketsById`.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeError, ExchangeNotAvailable } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { TICK_SIZE, TRUNCATE } from '../../base/precision.ts';
import type { Dict, ExchangeStatus, Int, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { commonCurrencies, depositMethods, tradingFees, withdrawMethods } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface KrakenApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name, so subclasses can call the
 * endpoint operations as typed methods though no class body declares them. The two names must stay
 * equal.
 */
export class KrakenApi extends Exchange {}

/** The caller's own ids. An order has one of them at most. */
export const ownIdNames = ['clientOrderId', 'cl_ord_id', 'userref'];

/**
 * sign() looks up the path here by its exact name; an endpoint added to the set gets a JSON body
 * and the content type that goes with it.
 */
const jsonEndpoints = new Set(['AddOrderBatch', 'CancelOrderBatch']);

/** Trades, closed orders and the ledger. With a place, a single page comes. */
const history = {
  days: Infinity,
  unit: 1000,
  page: 50,
  using: { ofs: 0 },
  turns: { offset: 'ofs' },
};

/**
 * The first request asks for paging with `cursor: true`; each later one hands back the
 * `next_cursor` of the answer before it as `cursor`.
 */
const transactions = {
  days: Infinity,
  unit: 1000,
  page: 500,
  using: { cursor: true },
  turns: { cursor: 'cursor', from: 'next_cursor' },
};

/** First link: description, signing, errors, and how the exchange names markets and counts time. */
export class KrakenCore extends KrakenApi {
  /**
   * Nested tables are merged key by key, so what is left out here keeps its inherited value.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'kraken',
      name: 'Kraken',
      countries: ['US'],
      version: '0',
      rateLimit: 1000,
      rollingWindowSize: 10000,
      // Public data are counted by address. All else stays in one line, so that nonces arrive in their order.
      rateLimits: [{ of: /^GET /, apart: true }],
      certified: false,
      pro: true,
      handleContentTypeApplicationZip: true,
      precisionMode: TICK_SIZE,
      orderRules: {
        types: 'any',
        idParameters: { cancelOrder: ownIdNames, cancelOrders: ['cl_ord_ids'] },
      },
      listRules: {
        fetchClosedOrders: { ...history, ofChanges: true },
        fetchDeposits: { usual: 500, picks: 'since', ...transactions },
        fetchLedger: history,
        fetchMyTrades: history,
        fetchOHLCV: { most: 720, picks: 'until' },
        fetchTrades: {
          most: 1000,
          picks: 'until',
          turns: { cursor: 'since', from: 'last', isOnward: true },
        },
        fetchWithdrawals: transactions,
      },
      listPlaces: ['start', 'end'],
      has: {
        ...supports(`
          spot margin cancelAllOrders cancelAllOrdersAfter cancelOrder cancelOrders createDepositAddress
          createMarketBuyOrderWithCost createMarketOrderWithCost createOrder createOrders
          createStopLimitOrder createStopMarketOrder createStopOrder createTrailingAmountOrder
          createTrailingPercentOrder editOrder fetchBalance fetchClosedOrders fetchCurrencies
          fetchDepositAddress fetchDeposits fetchLedger fetchLedgerEntry fetchMarkets fetchMyTrades
          fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchPositions fetchStatus fetchTicker
          fetchTickers fetchTime fetchTrades fetchTradingFee fetchWithdrawals transfer withdraw`),
        ...emulates('fetchOrderTrades'),
        ...lacks(`
          swap future option addMargin createMarketSellOrderWithCost
          fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingHistory
          fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverageTiers fetchMarkOHLCV
          fetchOpenInterestHistory fetchPremiumIndexOHLCV fetchTradingFees setLeverage setMarginMode`),
      },
      // In minutes, as the exchange counts them: its longest candle spans fifteen days.
      timeframes: {
        '1m': 1,
        '5m': 5,
        '15m': 15,
        '30m': 30,
        '1h': 60,
        '4h': 240,
        '1d': 1440,
        '1w': 10080,
        '2w': 21600,
      },
      urls: {
        api: {
          public: 'https://api.kraken.com',
          private: 'https://api.kraken.com',
          zendesk: 'https://kraken.zendesk.com/api/v2/help_center/en-us/articles',
        },
        www: 'https://www.kraken.com',
        doc: 'https://docs.kraken.com/api',
        fees: 'https://www.kraken.com/features/fee-schedule',
      },
      api,
      fees: { trading: tradingFees },
      commonCurrencies,
      options: {
        timeDifference: 0,
        adjustForTimeDifference: false,
        marketsByAltname: {},
        delistedMarketsById: {},
        networks: { ETH: 'ERC20', TRX: 'TRC20' },
        depositMethods,
        withdrawMethods,
        marketHelperProps: ['marketsByAltname', 'delistedMarketsById'],
      },
      features,
      moneyOperations: ['transferOut'],
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override async fetchTime(params: Dict = {}) {
    const { result } = await this.publicGetTime(params);
    // The exchange gives whole seconds, the library wants milliseconds: 1700000000 becomes
    // 1700000000000.
    return this.safeTimestamp(result, 'unixtime');
  }

  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicGetSystemStatus(params);
    // Any other word, and a missing one too, is reported as maintenance, so a state in which only
    // part of trading works does not pass for normal.
    const isOnline = this.safeString(response.result, 'status') === 'online';
    return {
      status: isOnline ? 'ok' : 'maintenance',
      updated: undefined,
      eta: undefined,
      url: undefined,
      info: response,
    };
  }

  /** Fees are charged down to the smallest amount of a market, not to the smallest step of its price. */
  override feeToPrecision(symbol: string, fee: string | number): string;
  override feeToPrecision(symbol: string, fee?: string | number): Str;
  override feeToPrecision(symbol: string, fee?: string | number): Str {
    if (fee === undefined) return undefined;
    // With a smallest amount of 0.0001 a fee of 0.00126 becomes 0.0012: the rest is cut off, not
    // rounded.
    return this.decimalToPrecision(fee, TRUNCATE, this.market(symbol).precision.amount!, TICK_SIZE);
  }

  /** Orders and trades name their pair by its id or by its other name, also long after it is gone. */
  protected marketOfPair(pair: Str, market?: Market): Market | undefined {
    // The market passed in serves only records without a pair. A pair in the record wins over it,
    // since a list asked for one market may still name its own.
    if (pair === undefined) return market;
    return this.findMarketByAltnameOrId(pair) ?? this.getDelistedMarketById(pair);
  }

  findMarketByAltnameOrId(id: string): Market | undefined {
    const byAltname = this.safeDict(this.options.marketsByAltname, id);
    // Several markets can share an id, so the table holds a list for each; the first one is taken.
    return (byAltname ?? this.safeList(this.markets_by_id, id)?.[0]) as Market | undefined;
  }

  /** A market made of the two halves of its id; it has no terms. */
  getDelistedMarketById(id: Str): Market | undefined {
    if (!id) return undefined;
    // This is the table in the options itself, not a copy. A stub written to it below is found
    // again on the next call, and records of one pair share one object.
    const stubs: Dict = this.options.delistedMarketsById;
    const known = this.safeDict(stubs, id);
    if (known !== undefined) return known as Market;
    const middle = this.middleOfPair(id);
    const baseId = id.slice(0, middle);
    const quoteId = id.slice(middle);
    const base = this.safeCurrencyCode(baseId);
    const quote = this.safeCurrencyCode(quoteId);
    // If either half has no currency code, the id itself stands in as the symbol, so the record
    // can still be told apart.
    stubs[id] = { symbol: base && quote ? `${base}/${quote}` : id, base, quote, baseId, quoteId };
    return stubs[id];
  }

  /** Where the quote begins: "XETH|XXBT", "ETH|XBT", "DASH|USD", unless only another cut leaves a known quote. */
  private middleOfPair(id: string): number {
    const quotes = new Set(this.toArray<Market>(this.markets).map(({ quote }) => quote));
    const usual = id.length === 7 || id.length === 8 ? 4 : 3;
    // "XBTUSDT" has seven letters, so the usual cut is 4 and leaves "SDT", which is no quote. The
    // second cut is 7 - 3 = 4 again, the third 7 - 4 = 3 and leaves "USDT". If no cut leaves the
    // quote of a loaded market, the usual one stands.
    const cuts = [usual, id.length - 3, id.length - 4];
    return cuts.find((cut) => quotes.has(this.safeCurrencyCode(id.slice(cut)))) ?? usual;
  }

  /** `since` and the parameter `until` in whole seconds that include them, and the params without the latter. */
  protected rangeInSeconds(since: Int, params: Dict): [range: Dict, params: Dict] {
    const until = this.safeInteger2(params, 'until', 'till');
    // Both ends are cut to seconds, and the end then moves up by one. A `since` of 1700000000500
    // gives 1700000000 and an `until` of the same value 1700000001, so records within that second
    // are not lost. The range can therefore also bring records slightly outside the one asked for.
    const range = {
      start: this.valueIsDefined(since) ? this.parseToInt(since! / 1000) : undefined,
      end: until === undefined ? undefined : this.parseToInt(until / 1000) + 1,
    };
    return [range, this.omit(params, 'until', 'till')];
  }

  override nonce(): number {
    // Kraken refuses a nonce that is not higher than the last one of the same key. Going over to a
    // coarser unit such as seconds would give smaller numbers and lock out keys already in use.
    return this.exchangeMilliseconds();
  }

  /**
   * Builds one of three kinds of request: public with a query string, private with a signed body,
   * and a plain address for the host of the help articles.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const host = this.urls.api[group];
    const endpoint = `/${this.version}/${group}/${path}`;
    if (group === 'public') {
      const query = this.urlencodeNested(params);
      return { url: host + endpoint + (query && `?${query}`), method };
    }
    // The help articles live under a bare path, without version, group or signature.
    if (group !== 'private') return { url: `${host}/${path}`, method };
    this.checkRequiredCredentials();
    const nonce = String(this.nextNonce());
    const fields = { nonce, ...params };
    // A relative price such as "+2%" goes as JSON too, where the percent sign needs no escaping.
    const isJson = jsonEndpoints.has(path) || this.safeString(params, 'price')?.endsWith('%');
    // The signature covers this very string, so it must be sent as it is. Encoding the fields a
    // second time, or adding one later, would make the exchange refuse the request.
    const body = isJson ? this.json(fields) : this.urlencodeNested(fields);
    // The secret is handed out as base64 text; the HMAC needs the bytes behind it.
    const key = this.signWithKey(() => this.base64ToBinary(this.secret!));
    // The signature is made in two steps: SHA-256 over nonce and body, then HMAC-SHA-512 over the
    // path followed by that digest. The path includes version and group but not the host.
    const digest = this.hash(nonce + body, this.sha256, 'binary');
    const headers = {
      'API-Key': this.apiKey,
      'API-Sign': this.hmac(this.binaryConcat(this.encode(endpoint), digest), key, this.sha512, 'base64'),
      'Content-Type': isJson ? 'application/json' : 'application/x-www-form-urlencoded',
    };
    return { url: host + endpoint, method, headers, body };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    responseBody: string,
    response: any,
  ): unknown {
    // This rests on the HTTP status alone and comes first, whatever the body holds.
    if (httpCode === 520) throw new ExchangeNotAvailable(`${this.id} 520 ${reason}`);
    const message = `${this.id} ${responseBody}`;
    const texts: string[] = this.safeList(response, 'error', []);
    // A text without an entry lets the loop go on, so a later one can still choose a more telling
    // error. The plain ExchangeError follows only when none of them has an entry.
    for (const text of texts) this.throwMatchedException(message, { exact: text, broad: text }, null);
    if (texts.length > 0) throw new ExchangeError(message);
    // Beside orders that were placed, the refused ones of a batch come back as rejected.
    const entries: Dict[] = this.safeList(this.safeDict(response, 'result'), 'orders', []);
    const refusals = entries.map((entry) => this.safeString(entry, 'error'));
    // One that leaves open whether its order was placed must not hide behind another.
    const lost = refusals.find((text) => this.statusOfRefusal(text) === undefined);
    // An error is thrown only if every order of the batch was refused. With one placed and one
    // refused, the list holds an undefined and every() fails, so the answer goes through. An
    // answer without orders passes every() too, but then `refusals[0]` is undefined and nothing is
    // thrown.
    const refusal = refusals.every(Boolean) ? (lost ?? refusals[0]) : undefined;
    if (refusal !== undefined) this.throwMatchedException(message, { exact: refusal, broad: refusal });
    return undefined;
  }
}
