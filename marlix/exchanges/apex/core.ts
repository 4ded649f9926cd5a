/*
 * Describes the exchange to the base class, signs its requests and turns its error codes into
 * exceptions. Each request passes through `sign`, which leaves public ones unsigned, and each
 * response's `code` is judged by `checkResponse`. The remaining helpers settle names: they find a
 * market by its id without a hyphen, pull the caller's client id out of the parameters and shape
 * the requests for history. The seeds come from `options` and are asked for only when something
 * must be signed with them.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { ZkLinkExchange } from '../../base/chains/zkLink.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, RateLimitExceeded } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Market, MarketType, Str } from '../../base/records.ts';
import { api, errorCodes, errorTexts, features, rateLimits, timeframes } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface ApexApi extends Endpoints<typeof api> {}
export class ApexApi extends ZkLinkExchange {}

/**
 * The first of these that is present gives the client id, and all of them are then taken out of
 * the parameters.
 */
const clientIdKeys = ['clientId', 'clientOrderId', 'client_order_id'];
/**
 * These are tried in this order for the end of a history request. None is sent under its own name
 * except as `endTimeExclusive`.
 */
const endKeys = ['endTime', 'endTimeExclusive', 'until'];

/** With a start, too, the exchange begins with the newest records. */
const history = { most: 100, picks: 'since', days: Infinity, turns: { page: 'page', first: 0 } };
/** Nobody tells whether they are chosen by their creation. */
const orders = { ...history, ofChanges: true };

/**
 * `sign` spreads this into a new object for each request, so a change to one request's headers
 * does not reach the next. The content type fits the URL-encoded body that `sign` builds.
 */
const usualHeaders = {
  'User-Agent': 'apex-MARLIX',
  Accept: 'application/json',
  'Content-Type': 'application/x-www-form-urlencoded',
};

/** First link: description, signing, errors, and how the exchange names markets and orders. */
export class ApexCore extends ApexApi {
  /**
   * Laid over the parent's description, so whatever is not named here is inherited.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'apex',
      name: 'Apex',
      countries: [],
      version: 'v3',
      rateLimit: 20,
      rateLimits,
      hostname: 'omni.apex.exchange',
      pro: true,
      dex: true,
      orderRules: {
        types: 'any',
        idParameters: { cancelOrder: ['clientOrderId', 'clientId', 'client_order_id'] },
      },
      listRules: {
        fetchFundingHistory: history,
        fetchFundingRateHistory: history,
        fetchMyTrades: { ...history, most: 500 },
        fetchOHLCV: { most: 200 },
        // It takes no limit.
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchOrders: orders,
        fetchClosedOrders: orders,
        fetchTrades: { most: 500, picks: 'since until' },
      },
      has: {
        ...supports(`
          sandbox swap cancelAllOrders cancelOrder createOrder createPostOnlyOrder createReduceOnlyOrder
          createStopOrder createTriggerOrder fetchBalance fetchCurrencies fetchFundingHistory fetchFundingRateHistory
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchOrderTrades fetchPositions fetchTicker fetchTickers fetchTime fetchTrades setLeverage transfer`),
        ...lacks(`
          spot margin future option cancelOrders createOrders editOrder fetchAccounts fetchClosedOrders fetchDeposits
          fetchFundingRate fetchLedger fetchLeverage fetchTransfer fetchTransfers fetchWithdrawals withdraw`),
      },
      timeframes,
      urls: {
        api: { public: 'https://{hostname}/api', private: 'https://{hostname}/api' },
        test: {
          public: 'https://testnet.omni.apex.exchange/api',
          private: 'https://testnet.omni.apex.exchange/api',
        },
        www: 'https://apex.exchange',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      secretOptions: ['seeds'],
      fees: { swap: { taker: 0.0005, maker: 0.0002 } },
      options: {
        defaultType: 'swap',
        defaultSlippage: 0.05,
        /** Sent with every order; an empty text sends none. */
        brokerId: '6956',
      },
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
      httpExceptions: { 403: RateLimitExceeded },
    });
  }

  /** Also finds a market by its symbol, and by `id2`, the id without a hyphen that market data go by. */
  override safeMarket(marketId?: Str, market?: Market, delimiter?: Str, marketType?: MarketType): Market {
    // A market that the caller passes wins; the search by other names runs only without one.
    return super.safeMarket(marketId, market ?? this.marketOfOtherName(marketId), delimiter, marketType);
  }

  /**
   * For 'BTCUSDT' the hyphenated guess is 'BTC-USDT', and the market found under that id counts
   * only if its `id2` is exactly 'BTCUSDT'. A unified symbol is found directly in `markets`. A
   * name that is already an id, such as 'BTC-USDT', fails the `id2` test and is left to the
   * parent's own lookup.
   */
  private marketOfOtherName(name: Str): Market | undefined {
    if (!name) return undefined;
    const [hyphenated] = this.safeList(this.markets_by_id, this.addHyphenBeforeUsdt(name), []);
    return this.safeValue(this.markets, name) ?? (hyphenated?.id2 === name ? hyphenated : undefined);
  }

  /**
   * The search ignores case but the result keeps it: 'BTCUSDT' has its 'USDT' at 3 and becomes
   * 'BTC-USDT'. A name without 'USDT', one that begins with it, and one that already has the
   * hyphen come back unchanged.
   */
  addHyphenBeforeUsdt(marketId: string): string {
    const place = marketId.toUpperCase().indexOf('USDT');
    if (place <= 0 || marketId[place - 1] === '-') return marketId;
    return `${marketId.slice(0, place)}-${marketId.slice(place)}`;
  }

  /**
   * Throws when the option is absent, so that nothing is signed without a seed.
   */
  getSeeds(): string {
    const seeds = this.safeText(this.options, 'seeds');
    if (seeds !== undefined) return seeds;
    throw new ArgumentsRequired(
      `${this.id} the "seeds" key is required in the options to access private endpoints. You can find it in API Management > Omni Key, and then set it as exchange.options["seeds"] = XXXX`,
    );
  }

  /**
   * The time and the random digits at the end keep ids apart, so code that must shorten an id has
   * to cut from the front. With an account id of 18 digits the length is 9 + 18 + 1 + 13 + 1 + 6 =
   * 48.
   */
  generateRandomClientIdOmni(accountId?: Str): string {
    return `apexomni-${accountId || this.randNumber(12)}-${this.milliseconds()}-${this.randNumber(6)}`;
  }

  /**
   * The returned parameters are free of the id's keys, so a caller can send the id under the name
   * its endpoint wants without sending it twice.
   */
  protected handleClientIdAndParams(params: Dict): [clientId: Str, params: Dict] {
    return [this.safeStringN(params, clientIdKeys), this.omit(params, clientIdKeys)];
  }

  /**
   * The start is inclusive and the end exclusive. The caller's other parameters come last and so
   * replace `symbol`, `limit` or the start if they carry the same names. Without a market,
   * `symbol` stays undefined.
   */
  protected historyRequest(market: Market | undefined, since: Int, limit: Int, params: Dict): Dict {
    return {
      symbol: market?.id,
      beginTimeInclusive: since,
      limit,
      endTimeExclusive: this.safeIntegerN(params, endKeys),
      ...this.omit(params, endKeys),
    };
  }

  /**
   * A POST carries its parameters in the body, sorted by key; other methods carry them in the
   * query. Whichever it is, the very text that is sent is also the text that is signed, so
   * `address` and `body` must not change after the payload is built.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const isPost = method.toUpperCase() === 'POST';
    const address = isPost ? path : this.withQuery(path, params);
    const body = isPost ? this.urlencode(this.keysort(params)) : undefined;
    const url = `${this.implodeHostname(this.urls.api[group])}/${address}`;
    // Public requests leave before the credentials are checked, so market data can be read without
    // keys.
    if (group === 'public') return { url, method, body, headers: { ...usualHeaders } };

    this.checkRequiredCredentials();
    // Read once, because the header must repeat the exact time that the signature covers.
    const timestamp = String(this.milliseconds());
    // A GET of path `p` at 1700000000000 signs '1700000000000GET/api/p'; a POST has its encoded
    // body appended directly, with no separator.
    const payload = `${timestamp}${method.toUpperCase()}/api/${address}${body ?? ''}`;
    const headers = {
      ...usualHeaders,
      'APEX-SIGNATURE': this.signatureOf(payload),
      'APEX-API-KEY': this.apiKey,
      'APEX-TIMESTAMP': timestamp,
      'APEX-PASSPHRASE': this.password,
    };
    return { url, method, body, headers };
  }

  /** The secret is not decoded: its Base64 form is the key. */
  protected signatureOf(payload: string): string {
    return this.hmac(payload, this.stringToBase64(this.secret!), this.sha256, 'base64');
  }

  override checkResponse(response: Dict, message: string) {
    // A response without a `code` counts as a success, just like code 0.
    const code = this.safeInteger(response, 'code', 0);
    if (code === 0) return;
    // The code is offered for an exact match and the text for a partial one; `key` is preferred to
    // `msg` as that text.
    this.throwMatchedException(message, {
      broad: this.safeString2(response, 'key', 'msg'),
      exact: String(code),
    });
  }
}
