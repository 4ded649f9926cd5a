import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, AuthenticationError, BadRequest } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorNames } from './errors.ts';
import { features } from './features.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BullishApi extends Endpoints<typeof api> {}
export class BullishApi extends Exchange {}

export const DAY = 86_400_000;
/** How far the exchange's histories reach back. */
export const HISTORY_SPAN = 90 * DAY;
/** How much of a history one request may ask for. */
const WINDOW_SPAN = 7 * DAY;

const LOGIN_PATH = 'v1/users/hmac/login';
const WITHDRAWAL_PATH = 'v1/wallets/withdrawal';
const pageSizes = [5, 25, 50, 100];
const authorizationOf = (token: Str) => `Bearer ${token}`;

const successCodes = ['0', '1001'];

/** Histories begin with the newest records, with a start too. */
const newestFirst = { most: 100, picks: 'since' };
const turning = { using: { _metaData: true }, turns: { cursor: '_nextPage', from: 'nextPage' } };
const byWeek = { ...newestFirst, days: WINDOW_SPAN / DAY, kept: HISTORY_SPAN / DAY };
const history = { ...byWeek, ...turning };
const listRules = {
  fetchBorrowRateHistory: history,
  // Two lists, whose cursors differ.
  fetchCanceledAndClosedOrders: byWeek,
  fetchCanceledOrders: history,
  fetchClosedOrders: history,
  fetchDepositsWithdrawals: { most: 100, picks: 'code since', days: Infinity, ...turning },
  fetchFundingRateHistory: history,
  fetchMyTrades: history,
  fetchOpenOrders: newestFirst,
  fetchOrders: history,
  fetchOrderTrades: history,
  fetchTrades: history,
  fetchTransfers: history,
};

const live = 'https://api.exchange.bullish.com/trading-api';
const test = 'https://api.simnext.bullish-test.com/trading-api';

/** First link: description, login, the trading account, signing, errors, and windows of time. */
export class BullishCore extends BullishApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bullish',
      name: 'Bullish',
      countries: ['DE'],
      version: 'v3',
      rateLimit: 20,
      rateLimits: [{ of: / v1\/wallets\//, most: 40, per: 60_000 }],
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId'] } },
      listRules,
      has: {
        ...supports(`
          spot cancelAllOrders cancelOrder createLimitBuyOrder createLimitOrder createLimitSellOrder
          createMarketBuyOrder createMarketOrder createMarketSellOrder createOrder createPostOnlyOrder
          createTriggerOrder editOrder fetchAccounts fetchBalance fetchBorrowRateHistory
          fetchCanceledAndClosedOrders fetchCanceledOrders fetchClosedOrders fetchCurrencies
          fetchDepositAddress fetchDepositsWithdrawals fetchFundingRateHistory fetchMarkets fetchMyTrades
          fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchOrderTrades
          fetchPositions fetchTicker fetchTime fetchTrades fetchTransfers signIn transfer withdraw ws`),
        ...lacks(`
          margin swap future option addMargin borrowMargin cancelOrders createDepositAddress deposit
          fetchBidsAsks fetchBorrowInterest fetchBorrowRateHistories fetchClosedOrder fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDeposit fetchDepositAddresses fetchDepositAddressesByNetwork fetchDeposits
          fetchDepositWithdrawFee fetchDepositWithdrawFees fetchFundingHistory fetchFundingRate
          fetchFundingRates fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchL3OrderBook
          fetchLedger fetchLeverage fetchLeverageTiers fetchMarketLeverageTiers fetchMarkOHLCV
          fetchOpenInterestHistory fetchOpenInterests fetchOpenOrder fetchOrderBooks fetchPosition
          fetchPositionHistory fetchPositionMode fetchPositionsForSymbol fetchPositionsHistory
          fetchPositionsRisk fetchPremiumIndexOHLCV fetchStatus fetchTickers fetchTradingFee fetchTradingFees
          fetchTradingLimits fetchTransactionFee fetchTransactionFees fetchTransactions fetchWithdrawal
          fetchWithdrawals fetchWithdrawalWhitelist reduceMargin repayMargin setLeverage setMargin
          setMarginMode setPositionMode`),
      },
      timeframes: { '1m': '1m', '5m': '5m', '30m': '30m', '1h': '1h', '6h': '6h', '12h': '12h', '1d': '1d' },
      urls: {
        api: { public: live, private: live },
        test: { public: test, private: test },
        www: 'https://bullish.com',
        doc: 'https://api.exchange.bullish.com/docs/api/rest/',
      },
      api,
      fees: { trading: { tierBased: false, percentage: true, taker: 0.001, maker: 0.001 } },
      options: {
        timeDifference: 0,
        adjustForTimeDifference: false,
        networks: { BTC: 'BTC', EOS: 'EOS', ERC20: 'ETH' },
        defaultNetwork: 'ERC20',
        defaultNetworks: { USDC: 'ERC20' },
        tradingAccountId: undefined,
      },
      features,
      exceptions: { exact: errorCodes, broad: errorNames },
    });
  }

  /** Gets a token, which private requests carry for a day. */
  override async signIn(params: Dict = {}): Promise<string> {
    const response = await this.privateGetV1UsersHmacLogin(params);
    const token = this.safeText(response, 'token');
    if (token === undefined) throw new AuthenticationError(`${this.id} signIn() got no token in return`);
    this.token = this.keepSecret(token);
    this.options.authorizer = this.safeString(response, 'authorizer');
    this.options.tokenExpires = this.milliseconds() + DAY;
    return token;
  }

  /** The token in use, or a new one when that has expired. Calls that start together share a login. */
  async handleToken(params: Dict = {}): Promise<string> {
    const expires = this.safeInteger(this.options, 'tokenExpires', 0);
    if (this.token && this.milliseconds() <= expires) return this.token;
    return this.setUpOnce(
      'login',
      () => this.signIn(),
      () => false,
    );
  }

  protected async loadMarketsAndToken(): Promise<void> {
    // Loading the markets measures the exchange's time, with which the login is signed.
    if (this.options.adjustForTimeDifference) await this.loadMarkets();
    await Promise.all([this.loadMarkets(), this.handleToken()]);
  }

  /** The id of the trading account: that of the parameters, else of the options, else the primary or only one. */
  async loadAccount(params: Dict = {}): Promise<string> {
    const [chosen, query] = this.handleOptionAndParams(params, 'fetchMyTrades', 'tradingAccountId');
    if (chosen !== undefined) return chosen;
    const accounts = this.recordsOf(await this.privateGetV1AccountsTradingAccounts(query));
    const primary =
      accounts.find((raw) => raw.tradingAccountName === 'Primary Account') ??
      accounts.find((raw) => String(raw.isPrimaryAccount) === 'true') ??
      (accounts.length === 1 ? accounts[0] : undefined);
    const id = this.safeText(primary, 'tradingAccountId');
    if (id === undefined) {
      throw new ArgumentsRequired(
        `${this.id} loadAccount() requires a tradingAccountId parameter in options["tradingAccountId"] or params["tradingAccountId"], fetchAccounts() was not able to find the Primary account`,
      );
    }
    this.options.tradingAccountId = id;
    return id;
  }

  /** The first step of whatever acts on a trading account: gives the parameters with its id among them. */
  protected async withAccount(params: Dict): Promise<Dict> {
    await this.loadMarketsAndToken();
    const { tradingAccountId, defaultTradingAccountId, ...query } = params;
    return {
      tradingAccountId: await this.loadAccount({ tradingAccountId, defaultTradingAccountId }),
      ...query,
    };
  }

  getTimestamp(): number {
    return this.exchangeMilliseconds();
  }

  protected newNonce(): string {
    return String(this.nextNonce(this.microseconds()));
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // A withdrawal repeats both in its body. It may have waited for a minute, and a repetition keeps them.
    if (path === WITHDRAWAL_PATH) {
      params.timestamp ??= String(this.getTimestamp());
      params.nonce ??= this.newNonce();
    }
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.urls.api[group]}/${filledPath}`;
    if (group === 'public') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    const isLogin = path === LOGIN_PATH;
    if (!isLogin && !this.token) {
      throw new AuthenticationError(`${this.id} requires a token, please call signIn() first`);
    }
    const { timestamp = String(this.getTimestamp()), nonce = this.newNonce() } = fields;
    // The path is signed with its placeholders unfilled, and no query is signed. Only GET paths have placeholders.
    const payload = `${timestamp}${nonce}${method}/trading-api/${path}`;
    const headersOf = (signed: string) => ({
      'BX-TIMESTAMP': timestamp,
      'BX-NONCE': nonce,
      'BX-SIGNATURE': this.hmac(signed, this.secret!, this.sha256),
      ...(isLogin ? { 'BX-PUBLIC-KEY': this.apiKey } : { Authorization: authorizationOf(this.token) }),
    });
    if (method === 'GET') return { url: this.withQuery(url, fields), method, headers: headersOf(payload) };

    const { rateLimitToken, ...command } = fields;
    const body = this.json(command);
    const headers = {
      ...headersOf(this.hash(payload + body, this.sha256)),
      'Content-Type': 'application/json',
      ...(rateLimitToken && { 'BX-RATELIMIT-TOKEN': rateLimitToken }),
    };
    return { url, method, body, headers };
  }

  /** A session ends early when the user's address changes: the next call logs in again. */
  override handleErrors(...answer: Parameters<BullishApi['handleErrors']>): unknown {
    const [status, , , , , , , requestHeaders] = answer;
    // By the time of a late refusal, there may be a new token.
    const isOfToken = requestHeaders?.Authorization === authorizationOf(this.token);
    if (status === 401 && isOfToken) this.options.tokenExpires = 0;
    return super.handleErrors(...answer);
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'errorCode');
    const type = this.safeString(response, 'type');
    if (successCodes.includes(code ?? '0') && type !== 'HttpInvalidParameterException') return;
    const name = this.safeText(response, 'errorCodeName') ?? type;
    this.throwMatchedException(message, { exact: name, broad: name }, null);
    this.throwMatchedException(message, { exact: code });
  }

  /** The smallest size of a page that holds so many records, at most 100. */
  getClosestLimit(limit: Int): Int {
    return limit === undefined ? undefined : this.findNearestCeiling(pageSizes, limit);
  }

  /** The parameters with `since` and `until` as the ends of a window; an open end lies a week from the other. */
  handleSinceAndUntil(
    since: Int,
    params: Dict = {},
    sinceKey = 'createdAtDatetime[gte]',
    untilKey = 'createdAtDatetime[lte]',
  ): Dict {
    const [until, query] = this.handleParamInteger(params, 'until');
    if (since === undefined && until === undefined) return query;
    return {
      ...query,
      [sinceKey]: this.iso8601(since ?? until! - WINDOW_SPAN),
      [untilKey]: this.iso8601(until ?? Math.min(since! + WINDOW_SPAN, this.milliseconds())),
    };
  }

  /** The parameters for walking back through a history, from `until` or from now. */
  handlePaginationParams(methodName: string, since: Int, params: Dict = {}): Dict {
    const now = this.milliseconds();
    if (since !== undefined && since < now - HISTORY_SPAN) {
      throw new BadRequest(
        `${this.id} ${methodName}() only allows fetching entries up to 90 days in the past`,
      );
    }
    return {
      ...this.omit(params, 'paginate'),
      paginationDirection: 'backward',
      until: this.safeInteger(params, 'until', now),
    };
  }

  protected fetchBackward<Method extends string>(
    method: Method,
    symbolOrCode: string | undefined,
    since: Int,
    limit: Int,
    params: Dict,
  ) {
    const query = this.handlePaginationParams(method, since, params);
    return this.fetchPaginatedCallDynamic(method, symbolOrCode, since, limit, query, 100);
  }

  /** With `_metaData`, the records stand beside links to the next pages. A link holds the cursor. */
  protected pageOf(response: any): any {
    if (!this.isDictionary(response) || !Array.isArray(response.data)) return response;
    const [, query] = this.safeString(response.links, 'next', '').split('?');
    response.nextPage = new URLSearchParams(query).get('_nextPage');
    return response.data;
  }

  /** The fields that choose a page of a history, and the other parameters. */
  protected historyQuery(since: Int, limit: Int, params: Dict): Dict {
    return { _pageSize: this.getClosestLimit(limit), ...this.handleSinceAndUntil(since, params) };
  }
}
