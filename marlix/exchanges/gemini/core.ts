/*
 * Describes the exchange to the base class, signs requests to it and turns its error answers into
 * exceptions. `describe` merges the tables of tables.ts into the base description, and the other
 * methods read the result back through `this.options` and `this.urls`. A private request passes
 * through `sign`, which checks the key, draws a nonce and sends the fields inside a signed header.
 * A public one leaves `sign` early with its fields in the query. `handleErrors` looks at the
 * answer afterwards.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { AuthenticationError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { RateLimit } from '../../base/rateLimits.ts';
import type { Dict } from '../../base/records.ts';
import { api, exceptions, features, httpExceptions, listRules, options, timeframes } from './tables.ts';

/**
 * Spread into both the live and the sandbox addresses, so sandbox mode still reads the same web
 * pages.
 */
const webPages = { web: 'https://docs.gemini.com', webExchange: 'https://exchange.gemini.com' };

/** Those of an account. Nonces must arrive in order, so these requests pass the common line, too. */
const rateLimits: RateLimit[] = [
  { of: /\/(transfers|custodyaccountfees)$/, most: 1, per: 5000 },
  { of: /\/addresses\//, most: 1, per: 2000 },
];

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface GeminiApi extends Endpoints<typeof api> {}
/**
 * The interface of the same name merges with this class, so methods such as `publicGetV1Symbols`
 * can be called though no body here defines them. The two names must stay equal.
 */
export class GeminiApi extends Exchange {}

/** Description, signing and errors. */
export class GeminiCore extends GeminiApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'gemini',
      name: 'Gemini',
      countries: ['US'],
      version: 'v1',
      rateLimit: 100,
      rateLimits,
      pro: true,
      orderRules: { types: 'any' },
      listPlaces: ['since_tid'],
      listRules,
      has: {
        ...supports(`
          spot swap sandbox postOnly cancelOrder createDepositAddress createOrder createPostOnlyOrder fetchBalance
          fetchCurrencies fetchDepositAddress fetchDepositAddressesByNetwork fetchDepositsWithdrawals fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder fetchOrderBook fetchTicker
          fetchTickers fetchTrades fetchTradingFees withdraw`),
        ...emulates('fetchTransactions'),
        ...lacks(`
          future option addMargin closeAllPositions closePosition createMarketOrder createReduceOnlyOrder
          fetchBidsAsks fetchBorrowRateHistories fetchBorrowRateHistory fetchClosedOrders fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDepositAddresses fetchFundingHistory fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverage
          fetchLeverageTiers fetchMarginMode fetchMarkOHLCV fetchOpenInterestHistory fetchOrders fetchPosition
          fetchPositionMode fetchPositions fetchPositionsRisk fetchPremiumIndexOHLCV fetchTradingFee reduceMargin
          setLeverage setMarginMode setPositionMode`),
      },
      timeframes,
      urls: {
        api: { public: 'https://api.gemini.com', private: 'https://api.gemini.com', ...webPages },
        test: {
          public: 'https://api.sandbox.gemini.com',
          private: 'https://api.sandbox.gemini.com',
          ...webPages,
        },
        www: 'https://gemini.com',
        doc: 'https://docs.gemini.com/rest-api',
        fees: 'https://gemini.com/api-fee-schedule',
      },
      api,
      fees: { trading: { taker: 0.004, maker: 0.002 } },
      options,
      features,
      exceptions,
      httpExceptions,
    });
  }

  override nonce(): number {
    return this.options.nonce === 'milliseconds' ? this.milliseconds() : this.seconds();
  }

  /** A time-based nonce grows, too, and stays near the clock: it counts seconds, with their fraction. */
  protected nonceOfRequest(): number {
    // The division comes after `nextNonce`, which therefore counts in whole milliseconds:
    // 1700000000123 is sent as 1700000000.123.
    return this.hasTimeBasedNonce() ? this.nextNonce(this.milliseconds()) / 1000 : this.nextNonce();
  }

  private hasTimeBasedNonce(): boolean {
    return this.options.nonce === 'seconds';
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    // The same text ends the URL and stands in the signed payload, so the two cannot differ.
    const request = `/${filledPath}`;
    const url = this.urls.api[group] + request;
    const body = method === 'POST' || method === 'DELETE' ? this.json(fields) : undefined;
    if (group !== 'private') return { url: this.withQuery(url, fields), method, headers, body };

    this.checkRequiredCredentials();
    // Checked before a nonce is drawn, so a refused key uses none up.
    if (!this.apiKey!.includes('account')) {
      throw new AuthenticationError(
        `${this.id} sign() requires an account-key, master-keys are not-supported`,
      );
    }
    const number = this.nonceOfRequest();
    // Counted seconds go into the JSON as a number, the other kind as a string such as
    // "1700000000123".
    const nonce = this.hasTimeBasedNonce() ? number : String(number);
    // `fields` is spread last, so a caller's own `nonce` or `request` replaces the one made here.
    // The signature covers this base64 text and not the JSON, so the header must carry this very
    // string.
    const payload = this.stringToBase64(this.json({ request, nonce, ...fields }));
    return {
      url,
      method,
      body,
      headers: {
        'Content-Type': 'text/plain',
        'X-GEMINI-APIKEY': this.apiKey,
        'X-GEMINI-PAYLOAD': payload,
        'X-GEMINI-SIGNATURE': this.hmac(payload, this.secret!, this.sha384),
      },
    };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: unknown,
  ) {
    // Without a parsed response there is no reason or message to read, so the raw body is searched
    // for the broad phrases.
    if (response === undefined) this.throwMatchedException(`${this.id} ${body}`, { broad: body }, null);
    if (this.safeString(response, 'result') !== 'error') return;
    const text = this.safeText(response, 'message');
    // The short `reason` is tried as an exact name along with the message, while the broad phrases
    // are sought in the message alone. Without a message, the error text shows the whole body.
    this.throwMatchedException(`${this.id} ${text ?? body}`, {
      exact: [this.safeString(response, 'reason'), text],
      broad: text,
    });
  }
}
