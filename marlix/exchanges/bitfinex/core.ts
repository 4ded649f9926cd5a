/*
 * Describes the exchange to the base class and supplies what its requests and answers have in
 * common. A request is paced by the rate limits, gets its URL and signature in sign(), and its
 * answer passes through handleErrors() before a parser sees it. Answers come as lists without
 * field names, so the helpers at the end read envelopes and rows by position. Subclasses call
 * these helpers after a write or before parsing, and the precision methods need loaded markets.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { errorTable } from '../../base/errorTable.ts';
import { BadResponse, ExchangeError, InvalidOrder, RateLimitExceeded } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { DECIMAL_PLACES, ROUND, SIGNIFICANT_DIGITS, TRUNCATE } from '../../base/precision.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict, ExchangeStatus, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { features } from './features.ts';
import { commonCurrencies, listRules, options, tradingFees } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitfinexApi extends Endpoints<typeof api> {}
/**
 * The class is empty because it merges with the interface of the same name. That makes calls such
 * as publicGetPlatformStatus known to TypeScript in the subclasses, so both declarations must keep
 * one name.
 */
export class BitfinexApi extends Exchange {}

/**
 * Exact entries are whole codes or words, several to a string with spaces between them. Broad
 * entries are phrases that hold spaces themselves, so they stand in arrays.
 */
const exceptions = {
  exact: errorTable({
    RateLimitExceeded: '11010 ERR_RATE_LIMIT',
    BadRequest: '10020',
    AuthenticationError: '10100 10111 10112 10113',
    InvalidNonce: '10114',
    OnMaintenance: '20060',
    ExchangeNotAvailable: '11000 temporarily_unavailable',
  }),
  broad: errorTable({
    PermissionDenied: ['permission'],
    InsufficientFunds: ['available balance is only', 'not enough exchange balance'],
    OrderNotFound: ['Order not found'],
    BadSymbol: ['symbol: invalid'],
  }),
};

/**
 * Prices are cut to this many decimal places after they are rounded to significant digits.
 */
const PRICE_PLACES = 8;

/**
 * Serves both as the border above which a request counts as limited and as the cap in throttle(),
 * so a change here moves both.
 */
const USUAL_COST = 2.7;

/**
 * The endpoints that the exchange limits more than the others, each by itself: costs of 240 fill a minute. No order waits
 * for them. Signed requests go one by one all the same, for nonces must arrive in order.
 */
const isLimited = ({ cost }: PacedRequest) => cost > USUAL_COST;
const by = ({ path }: PacedRequest) => path;
const rateLimits: RateLimit[] = [
  { of: isLimited, most: 240, by },
  {
    // A limited public request matches both entries: it counts with its own cost in the first and
    // with the usual cost here. Limited requests of other groups match the first entry alone.
    of: (request) => isLimited(request) && request.group === 'public',
    weight: USUAL_COST,
    by,
    apart: true,
  },
];

const platformStatuses = { '1': 'ok', '0': 'maintenance' };

/** First link: description, precision, signing and errors. */
export class BitfinexCore extends BitfinexApi {
  /**
   * The base description comes first, so the values given here win where both have a key. Tables
   * such as `options`, `features` and `exceptions` reach the other methods through this merge.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitfinex',
      name: 'Bitfinex',
      countries: ['VG'],
      version: 'v2',
      rateLimit: 250,
      rateLimits,
      certified: false,
      pro: true,
      precisionMode: SIGNIFICANT_DIGITS,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId', 'cid'] } },
      statusesOfRefusals: [500],
      listRules,
      has: {
        ...supports(`
          spot margin swap cancelAllOrders cancelOrder cancelOrders createDepositAddress createLimitOrder
          createMarketOrder createOrder createOrders createPostOnlyOrder createReduceOnlyOrder
          createStopLimitOrder createStopMarketOrder createStopOrder createTrailingAmountOrder
          createTriggerOrder editOrder fetchBalance fetchClosedOrder fetchClosedOrders fetchCurrencies
          fetchDepositAddress fetchDepositsWithdrawals fetchFundingRateHistory fetchFundingRates fetchLedger
          fetchLiquidations fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenInterestHistory
          fetchOpenInterests fetchOpenOrder fetchOpenOrders fetchOrder fetchOrderBook fetchOrderTrades
          fetchPositions fetchStatus fetchTickers fetchTradingFees setMargin transfer withdraw`),
        ...emulates('fetchFundingRate', 'fetchTransactions'),
        ...lacks(`
          future option addMargin borrowCrossMargin borrowIsolatedMargin createTrailingPercentOrder
          fetchAllGreeks fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory
          fetchBorrowRates fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates
          fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingHistory fetchGreeks fetchIndexOHLCV
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverage fetchLeverageTiers fetchMarginMode
          fetchMarketLeverageTiers fetchMarkOHLCV fetchOption fetchOptionChain fetchOrderBooks fetchPosition
          fetchPositionMode fetchPremiumIndexOHLCV fetchTime fetchTradingFee fetchVolatilityHistory
          reduceMargin repayCrossMargin repayIsolatedMargin setLeverage setMarginMode setPositionMode signIn`),
      },
      timeframes: {
        '1m': '1m',
        '5m': '5m',
        '15m': '15m',
        '30m': '30m',
        '1h': '1h',
        '3h': '3h',
        '4h': '4h',
        '6h': '6h',
        '12h': '12h',
        '1d': '1D',
        '1w': '1W',
        '2w': '14D',
        '1M': '1M',
      },
      urls: {
        api: {
          public: 'https://api-pub.bitfinex.com',
          private: 'https://api.bitfinex.com',
          v1: 'https://api.bitfinex.com',
        },
        www: 'https://www.bitfinex.com',
        doc: 'https://docs.bitfinex.com',
        fees: 'https://www.bitfinex.com/fees',
      },
      api,
      fees: { trading: tradingFees, funding: { withdraw: {} } },
      commonCurrencies,
      options,
      features,
      exceptions,
    });
  }

  /** In the common line, a request never counts more than the usual ones. */
  override throttle(cost?: number, path?: string, request?: PacedRequest): Promise<void> {
    // A cost of 8 is passed on as 2.7, while a cost of 1 stays 1. The request itself goes on
    // unchanged, so the limits above still compare its full cost. Without a path or a cost, the
    // cost is passed as it came.
    return super.throttle(path && cost ? Math.min(cost, USUAL_COST) : cost, path, request);
  }

  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicGetPlatformStatus(params);
    const status = this.translate(platformStatuses, this.safeString(response, 0));
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  /** Amounts count decimal places, although prices count significant digits. */
  override amountToPrecision(symbol: string, amount: string | number): string;
  override amountToPrecision(symbol: string, amount?: string | number): Str;
  override amountToPrecision(symbol: string, amount?: string | number): Str {
    // A missing amount gives undefined instead of an error, as the overload with the optional
    // argument promises.
    if (this.isEmptyString(amount)) return undefined;
    const places = this.market(symbol).precision.amount!;
    // Truncation never raises an amount above what the caller gave: with 8 places, 0.123456789
    // becomes 0.12345678. An amount smaller than one step is cut to zero, which aboveZero() then
    // refuses.
    const text = this.decimalToPrecision(amount!, TRUNCATE, places, DECIMAL_PLACES);
    return this.aboveZero('amount', symbol, text, places);
  }

  /** So many significant digits, as far as the decimal places hold them. */
  override priceToPrecision(symbol: string, price: string | number): string;
  override priceToPrecision(symbol: string, price?: string | number): Str;
  override priceToPrecision(symbol: string, price?: string | number): Str {
    if (this.isEmptyString(price)) return undefined;
    const rounded = this.decimalToPrecision(
      price!,
      ROUND,
      this.market(symbol).precision.price!,
      SIGNIFICANT_DIGITS,
    );
    // The order matters: first significant digits, then places. With a precision of 5,
    // 0.000012345678 is rounded to 0.000012346 and then cut to 0.00001234, so a small price keeps
    // fewer significant digits than the market allows.
    const text = this.decimalToPrecision(rounded, TRUNCATE, PRICE_PLACES, DECIMAL_PLACES);
    return this.aboveZero('price', symbol, text, PRICE_PLACES);
  }

  /**
   * Returns the text unchanged unless it stands for zero. The test is for zero alone, so a
   * negative value passes. `places` only serves the message.
   */
  private aboveZero(name: string, symbol: string, text: string, places: number): string {
    if (Number(text) !== 0) return text;
    throw new InvalidOrder(
      `${this.id} ${name} of ${symbol} must be greater than minimum ${name} precision of ${this.parsePrecision(String(places))}`,
    );
  }

  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * The groups "public" and "v1" carry their fields in the query and return before the credentials
   * are checked. The group "private" sends them as a JSON body with signed headers. Only "v1"
   * replaces the version in the path.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params, ':,');
    const endpoint = `${group === 'v1' ? 'v1' : this.version}/${filledPath}`;
    const url = `${this.urls.api[group]}/${endpoint}`;
    if (group !== 'private') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    // The same nonce must stand in the header and in the signed text, so it is drawn once and
    // kept.
    const nonce = String(this.nextNonce());
    // The signature covers this exact string. Serializing the fields again after signing could
    // change the text and make the signature invalid.
    const body = this.json(fields);
    return {
      url,
      method,
      body,
      headers: {
        'bfx-nonce': nonce,
        'bfx-apikey': this.apiKey,
        'bfx-signature': this.hmac(`/api/${endpoint}${nonce}${body}`, this.secret!, this.sha384),
        'Content-Type': 'application/json',
      },
    };
  }

  /**
   * The checks run from the most telling answer to the least. A dictionary is matched by its
   * message, then come the empty answer, status 429, and lists that report an error, and last any
   * other status from 400 up. An answer that matches none of them returns normally and goes on to
   * the parsers.
   */
  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: any,
  ) {
    const message = `${this.id} ${body}`;
    // Every good answer is a list.
    if (this.isDictionary(response)) {
      const text = this.safeString2(response, 'message', 'error');
      this.throwMatchedException(message, { exact: text, broad: text });
    }
    // An empty body under a status of 500 or more is not raised at this step.
    if (!response && body === '' && httpCode < 500)
      throw new BadResponse(`${this.id} returned empty response`);
    if (httpCode === 429) throw new RateLimitExceeded(message);
    // With status 500 the list is read as an error without looking for the word "error" at its
    // start, and throwListedError() never returns.
    if (httpCode === 500 && response) this.throwListedError(response);
    // A list can report an error under a good status too, so this test doesn't look at the status.
    if (this.safeString(response, 0) === 'error') {
      const text = this.safeString(response, 2, '');
      if (url.endsWith('/auth/w/transfer')) this.throwMatchedException(`${this.id} ${text}`, { exact: text });
      if (url.endsWith('/auth/w/withdraw')) {
        // The message holds the whole list here, joined by commas, instead of its text alone. If
        // nothing matches, the general call below still throws.
        this.throwMatchedException(`${this.id} ${response.join(',')}`, { exact: text, broad: text });
      }
      this.throwListedError(response);
    }
    // The handler for the status gets the first chance to raise a more precise error. If it
    // returns, the answer still ends in an ExchangeError.
    if (response && httpCode >= 400) {
      this.handleHttpStatusCode(httpCode, reason, url, method, body);
      throw new ExchangeError(message);
    }
  }

  /** Of the list ["error", code, text]. */
  private throwListedError(response: unknown): never {
    // For ["error", 10114, "nonce: small"] the code "10114" is found among the exact entries and
    // gives InvalidNonce. A pair that no entry matches ends in an ExchangeError with the text and
    // the code.
    const code = this.safeString(response, 1, '');
    const text = this.safeString(response, 2, '');
    this.throwMatchedException(`${this.id} ${text}`, { broad: text, exact: [code, text] }, null);
    throw new ExchangeError(`${this.id} ${text} (#${code})`);
  }

  /** The answer to a write holds the time at 0, the data at 4, a code at 5, the status at 6 and a text at 7. */
  protected isSuccess(envelope: unknown): boolean {
    return this.safeString(envelope, 6) === 'SUCCESS';
  }

  /** Raises what an envelope reports under another status than success. */
  protected checkEnvelope(envelope: unknown): void {
    // A missing field is read as an empty string. An envelope without a status therefore passes
    // here, and a caller that needs proof of success must ask isSuccess() as well.
    const [code, status, text] = [5, 6, 7].map((place) => this.safeString(envelope, place, ''));
    if (status && !this.isSuccess(envelope))
      throw this.refusalError(`${this.id} ${status}: ${text} (#${code})`);
  }

  protected rowsOf(payload: unknown): any[][] {
    // Entries that aren't lists are dropped, so the parsers can index each row without checking
    // it.
    return this.itemsOf(payload).filter((row) => Array.isArray(row));
  }

  /** The rows as the parsers of orders, trades, ledger entries and positions take them. */
  protected wrappedRowsOf(payload: unknown): Dict[] {
    return this.rowsOf(payload).map((result) => ({ result }));
  }
}
