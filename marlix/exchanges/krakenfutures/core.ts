/*
 * Describes the futures exchange to the base class and supplies what the other classes of the
 * chain build on: signing, error detection, and the reading of times and market ids. The
 * description feeds the rest, since sign takes addresses, versions and access rules from it, and
 * checkResponse picks its error classes with the tables listed there. An outgoing call passes
 * through sign; its answer is judged by checkResponse, and order methods can then judge the status
 * inside a successful answer with verifyOrderActionSuccess.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest, DDoSProtection, ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import { api, groupsAt } from './endpoints.ts';
import { actionFailures, errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { options, rateLimits, tradingFees } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface KrakenfuturesApi extends Endpoints<typeof api> {}
export class KrakenfuturesApi extends Exchange {}

const host = 'https://futures.kraken.com';

/** The events of a range are asked for, where the records tell when an order was placed. */
const orderEvents = { days: Infinity, ofChanges: 'always' };

/** First link: description, signing and errors. */
export class KrakenfuturesCore extends KrakenfuturesApi {
  /**
   * Laid over the base description, so settings that are not named here keep the base's values.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'krakenfutures',
      name: 'Kraken Futures',
      countries: ['US'],
      version: 'v3',
      rateLimit: 600,
      rateLimits,
      pro: true,
      orderRules: {
        types: 'any',
        idParameters: { cancelOrder: ['clientOrderId', 'cliOrdId'], cancelOrders: ['clientOrderIds'] },
      },
      listRules: {
        fetchCanceledOrders: orderEvents,
        fetchClosedOrders: orderEvents,
        // All of them come at once.
        fetchFundingRateHistory: { most: Infinity, picks: 'until' },
        // Only an end can be chosen, and the fills of all markets come.
        fetchMyTrades: { page: 100, turns: { cursor: 'lastFillTime', from: 'fillTime', time: 'fillTime' } },
        // All that were named come at once.
        fetchOrders: { page: Infinity },
        fetchTrades: { days: Infinity },
      },
      listPlaces: ['continuation_token'],
      // Inverse ones count dollars, the others coins.
      contractName: /^[fp]i_/i,
      moneyOperations: ['transferOut'],
      has: {
        ...supports(`
          swap future cancelAllOrders cancelAllOrdersAfter cancelOrder cancelOrders createMarketOrder
          createOrder createOrders createPostOnlyOrder createReduceOnlyOrder createStopLimitOrder
          createStopMarketOrder createStopOrder createTriggerOrder editOrder fetchBalance
          fetchCanceledOrders fetchClosedOrders fetchFundingRateHistory fetchFundingRates fetchLeverage
          fetchLeverages fetchLeverageTiers fetchMarkets fetchMarkOHLCV fetchMyTrades fetchOHLCV
          fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchPositions fetchTickers fetchTrades
          sandbox setLeverage transfer`),
        ...emulates('fetchFundingRate', 'fetchMarketLeverageTiers'),
        ...lacks(`
          spot margin option fetchBorrowRateHistories fetchBorrowRateHistory fetchCrossBorrowRate
          fetchCrossBorrowRates fetchCurrencies fetchDepositAddress fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchIsolatedPositions fetchPremiumIndexOHLCV setMarginMode`),
      },
      timeframes: Object.fromEntries('1m 5m 15m 30m 1h 4h 12h 1d 1w'.split(' ').map((name) => [name, name])),
      urls: {
        api: { ...groupsAt(host), feeschedules: `${host}/api/feeschedules/` },
        test: groupsAt('https://demo-futures.kraken.com'),
        www: host,
        doc: 'https://docs.kraken.com/api/docs/futures-api/trading/market-data/',
      },
      api,
      fees: { trading: tradingFees },
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /** The time that a field tells as ISO 8601 text. */
  protected timeOf(raw: Dict | undefined, ...keys: string[]): Int {
    // The keys are tried in the order given, and the first one with a value is used.
    return this.parse8601(this.safeStringN(raw, keys));
  }

  /** Lists hold the records of all markets, and the exchange writes their ids in either letter case. */
  protected marketOf(marketId: Str, market?: Market): Market {
    // "pf_xbtusd" and "PF_XBTUSD" count as the same id. A record of another market is looked up by
    // its own id, so the market at hand is not forced on it.
    const isGiven = market !== undefined && marketId?.toUpperCase() === market.id?.toUpperCase();
    return isGiven ? market : this.safeNamedMarket(marketId, market);
  }

  /**
   * Builds the address and, for private calls, the signature. The text that is signed must be
   * exactly the text that is sent, so both come from `postData`.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const settingOf = (table: Dict | undefined) => this.safeString(table?.[group]?.[method], path);
    // A `version` parameter wins, then the setting for this group, method and path, then the
    // general version.
    const version = params.version ?? settingOf(this.options.versions) ?? this.version;
    const [endpoint, fields] = this.resolvePath<Dict>(`{version}/${path}`, { ...params, version });
    // Only a batch has a body: all other fields stand in the address, whatever the method.
    const body = path === 'batchorder' ? this.urlencode({ json: this.json(fields) }) : undefined;
    // Lists under `orderIds` are written as a repeated field, one for each id, which the plain
    // encoding is not relied on to do.
    const postData =
      body ?? (fields.orderIds ? this.urlencodeWithArrayRepeat(fields) : this.urlencode(fields));
    // With version v3, `tickers` becomes /derivatives/api/v3/tickers on the host. A batch adds
    // nothing to the address, because its fields travel in the body.
    const url = this.urls.api[group] + endpoint + (postData && !body ? `?${postData}` : '');
    // Calls outside the private group are signed as well if the access table marks their path as
    // private; without that, no credentials are needed.
    if (group !== 'private' && settingOf(this.options.access) !== 'private') return { url, method, body };

    this.checkRequiredCredentials();
    // The signed path differs from the address: for the private group it leaves out
    // "/derivatives", so `sendorder` is signed as /api/v3/sendorder. Other groups keep their name,
    // as in /api/history/v3/orders.
    const signedPath = group === 'private' ? `/api/${endpoint}` : `/api/${group}/${endpoint}`;
    // The fields come before the path in the SHA-256 digest, and the raw bytes of that digest, not
    // their hex text, go into the HMAC-SHA512 below. The key for it is the secret decoded from
    // base64.
    const digest = this.hash(postData + signedPath, this.sha256, 'binary');
    const key = this.signWithKey(() => this.base64ToBinary(this.secret!));
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      Accept: 'application/json',
      APIKey: this.apiKey,
      Authent: this.hmac(digest, key, this.sha512, 'base64'),
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string, httpCode: number) {
    // Comes before the search for an error text, so a 429 raises this error even if the answer has
    // none.
    if (httpCode === 429) throw new DDoSProtection(message);
    const error =
      this.safeText(response, 'error') ?? this.safeText(this.safeList(response, 'errors')?.[0], 'message');
    if (error === undefined) return;
    // The same text is tried against whole codes and against fragments. Without a match, the HTTP
    // status decides: 400 gives BadRequest, anything else ExchangeError.
    this.throwMatchedException(
      message,
      { exact: error, broad: error },
      httpCode === 400 ? BadRequest : ExchangeError,
    );
  }

  /**
   * `passing` is looked at before the table, so a caller can accept a status that is otherwise a
   * failure, such as `filled` or `notFound` when cancelling.
   */
  verifyOrderActionSuccess(status: Str, methodName: string, passing: Str[] = []): void {
    if (passing.includes(status)) return;
    this.throwExactlyMatchedException(
      actionFailures,
      status,
      `${this.id}: ${methodName} failed due to ${status}`,
    );
  }
}
