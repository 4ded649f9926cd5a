/*
 * Turns an endpoint's path and parameters into an HTTP request, and replies into session state or
 * errors. `sign` builds the request and gives private groups either the fixed login cookie or the
 * headers from `sessionHeaders`. The reply to a login passes through `handleErrors`, which stores
 * the cookie and account id in `options`, where `sessionHeaders` looks for them, so other private
 * calls throw until a login has succeeded. The time and filter helpers serve the classes further
 * down the chain, which count in milliseconds while the exchange counts in nanoseconds.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { EthereumExchange } from '../../base/chains/ethereum.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { AuthenticationError, ExchangeError } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Market } from '../../base/records.ts';
import { api, errorCodes, features, listRules, options, timeframes } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface GrvtApi extends Endpoints<typeof api> {}
export class GrvtApi extends EthereumExchange {}

/**
 * Tested against a bare path in `sign` and a whole URL in `handleErrors`, so it is anchored at its
 * end but not at its start.
 */
const loginPath = /auth\/(api_key|wallet)\/login$/;

/** First link: description, transport, errors, and the exchange's times, which are in nanoseconds. */
export class GrvtCore extends GrvtApi {
  /**
   * The private key is the one credential required. The login cookie is kept among the options,
   * hence its place in `secretOptions`.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'grvt',
      name: 'GRVT',
      countries: ['SG'],
      version: 'v1',
      rateLimit: 10,
      dex: true,
      pro: true,
      quoteJsonNumbers: false,
      orderRules: { idParameters: { cancelOrder: ['clientOrderId', 'client_order_id'] } },
      listRules,
      has: {
        ...supports(`
          swap cancelAllOrders cancelOrder createOrder fetchBalance fetchCurrencies fetchDeposits
          fetchFundingHistory fetchFundingRateHistory fetchLeverages fetchMarginModes fetchMarkets fetchMyTrades
          fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchPositions fetchTicker fetchTrades
          fetchTransfers fetchWithdrawals setLeverage signIn transfer withdraw`),
        ...lacks('spot margin future option'),
      },
      timeframes,
      urls: {
        api: {
          privateEdge: 'https://edge.grvt.io/',
          privateTrading: 'https://trades.grvt.io/',
          publicMarket: 'https://market-data.grvt.io/',
        },
        test: {
          privateEdge: 'https://edge.testnet.grvt.io/',
          privateTrading: 'https://trades.testnet.grvt.io/',
          publicMarket: 'https://market-data.testnet.grvt.io/',
        },
        www: 'https://grvt.io',
        doc: 'https://api-docs.grvt.io',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, privateKey: true },
      secretOptions: ['AuthCookieValue'],
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /**
   * Nanoseconds become milliseconds: 1700000000000000000 is read as 1700000000000.
   */
  protected timeOf(raw: unknown, key: string): Int {
    return this.safeIntegerProduct(raw, key, 0.000001);
  }

  /** Like `handleUntilOption`, for times that no number holds exactly. */
  handleUntilOptionString(
    key: string,
    request: Dict,
    params: Dict,
    multiplier = 1,
  ): [request: Dict, params: Dict] {
    // BigInt keeps the product exact: 1700000000123 times 1000000 is far above 2^53, where a
    // number would lose its last digits. BigInt throws on a fraction, so the time must be whole
    // milliseconds.
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    return [
      until === undefined ? request : { ...request, [key]: String(BigInt(until) * BigInt(multiplier)) },
      query,
    ];
  }

  /** The whole request for a stretch of a history. */
  protected historyRequest(filter: Dict, since: Int, limit: Int, params: Dict): Dict {
    const terms = { ...filter, limit };
    const [request, query] = this.handleUntilOptionString('end_time', terms, params, 1_000_000);
    // The caller's remaining parameters come last, so an explicit `start_time` or `end_time` in
    // them overrides the one worked out here.
    return { ...request, start_time: this.scaledInteger(since, 6), ...query };
  }

  /** Private queries choose markets by lists of currencies. */
  protected marketFilter(market: Market | undefined): Dict {
    // Without a market the filter is empty and the query covers every currency pair.
    return market ? { base: [market.baseId], quote: [market.quoteId] } : {};
  }

  /** Where the exchange gives no id, a result counts as its word of success, unless its `ack` denies that. */
  protected isAcknowledged(response: Dict): boolean {
    // An empty `result` object counts as success, while a reply with no `result` does not.
    const result = this.safeDict(response, 'result');
    return result !== undefined && this.safeString(result, 'ack') !== 'false';
  }

  override sign(
    path: string,
    group: string,
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const url = this.urls.api[group] + path;
    const request =
      method === 'GET'
        ? { url: this.withQuery(url, params), method }
        : { url, method, body: this.json(params) };
    // Headers passed in go out with public requests alone; a private request gets a set of its own
    // below.
    if (!group.startsWith('private')) return { ...request, headers };
    this.checkRequiredCredentials();
    // A login must not ask for session headers: none exist before the first one, and
    // `sessionHeaders` would throw.
    const login = loginPath.test(path) ? { Cookie: 'rm=true;' } : this.sessionHeaders();
    return { ...request, headers: { 'Content-Type': 'application/json', ...login } };
  }

  sessionHeaders(): Dict {
    const { AuthCookieValue: cookie, AuthAccountId: accountId } = this.options;
    if (cookie && accountId) return { Cookie: cookie, 'X-Grvt-Account-Id': accountId };
    throw new AuthenticationError(
      `${this.id} : at first, you need to authenticate with exchange using signIn() method.`,
    );
  }

  /** A login answers in its headers. */
  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: any,
  ) {
    if (!loginPath.test(url))
      return super.handleErrors(httpCode, reason, url, method, headers, body, response);
    const cookie = this.safeString2(headers, 'Set-Cookie', 'set-cookie');
    // Just the part before the first semicolon is the cookie itself; attributes such as a path or
    // expiry follow it and are not sent back.
    if (cookie !== undefined) this.options.AuthCookieValue = cookie.split(';')[0];
    // This overwrites the stored id even with undefined, so a login reply without the header ends
    // in the error below instead of leaving an older id in use.
    this.options.AuthAccountId = this.safeString2(headers, 'X-Grvt-Account-Id', 'x-grvt-account-id');
    // Returning here skips the general error handling, so a login is judged by its headers and not
    // by its body.
    if (this.options.AuthCookieValue && this.options.AuthAccountId) return undefined;
    if (httpCode === 200) this.refuseWebPage(body, `${method} ${url}`, false);
    throw new AuthenticationError(`${this.id} signIn() failed to receive auth-cookie or account-id`);
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    const text = this.safeText(response, 'message');
    // The exchange has ended the session: the next call logs in again.
    if (code === '1000') this.options.signInExpiration = 0;
    // The session reset above has to come first, because a matched code throws here and leaves the
    // method.
    if (code !== undefined) this.throwMatchedException(message, { exact: code });
    if (text !== undefined) this.throwMatchedException(message, { broad: text });
    // A reply without a `status` counts as successful; any other word than "success" is an error
    // even when neither code nor text matched.
    if ((this.safeText(response, 'status') ?? 'success') !== 'success') throw new ExchangeError(message);
  }
}
