import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadResponse, ExchangeError, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { quoteLongIntegers } from '../../base/support/longIntegers.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { fees } from './fees.ts';
import { options } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface KucoinApi extends Endpoints<typeof api> {}
export class KucoinApi extends Exchange {}

/** What stands before the path of an endpoint, where that is not "/api/{version}/". */
const prefixes: { [group: string]: string } = {
  webExchange: '/',
  earn: '/api/v1/',
  uta: '/api/ua/{version}/',
  utaPrivate: '/api/ua/{version}/',
};
const unifiedGroups = new Set(['uta', 'utaPrivate']);
const signedGroups = new Set(['private', 'futuresPrivate', 'broker', 'earn', 'utaPrivate']);

/** In the classic mode these want the trade type in the address too. */
const ordersOfModes = new Set(
  ['place', 'place-batch', 'cancel', 'cancel-batch'].map((action) => `{accountMode}/order/${action}`),
);

const isPublic = /^\w+ (public|futuresPublic) /;

/** Cancelling the orders of all contracts weighs as much as placing 400: only the first version can. */
const cancelsAllContracts = ({ method, group, path, params }: PacedRequest) =>
  group === 'futuresPrivate' && method === 'DELETE' && path === 'orders' && params.version !== 'v3';

/** Contracts, public data and the books of the unified interface are counted apart. No order waits for the last two. */
const rateLimits: RateLimit[] = [
  { of: /^GET utaPrivate market\/orderbook$/, apart: true },
  { of: isPublic, most: 4000 },
  // Within that, they leave one by one: an address that sends too many at once is shut out.
  { of: isPublic, weight: ({ cost }) => cost / 2, apart: true },
  // It waits here, so that no other order waits behind it.
  { of: cancelsAllContracts, most: 2, per: 30_000 },
  {
    of: /^\w+ futuresPrivate /,
    most: 4000,
    weight: (request) => (cancelsAllContracts(request) ? 1600 : request.cost),
  },
];

export const pages = { page: 500, turns: { page: 'currentPage' } };
const orders = { most: 1000, least: 10, picks: 'since' };
const funds = { most: 500, least: 10, picks: 'since' };
/** The ledger of main and trading accounts goes back a year, and a request gets a day of it. */
export const classicLedger = { ...pages, days: 1, kept: 365 };

/** Of a span of time the exchange gives the newest records. Public trades have no fields for times. */
const listRules = {
  fetchBorrowRateHistory: { least: 10 },
  // Some are sorted by their last change, and no document tells by which time they are chosen.
  fetchClosedOrders: { ...orders, days: 7, ofChanges: true },
  fetchDeposits: { ...funds, ...pages, days: Infinity },
  fetchFundingHistory: { most: 100, picks: 'since', days: 7 },
  // No longest page is known for the ledger of contracts; the operation keeps to those of the others.
  fetchLedger: { usual: 500, least: 10, picks: 'since', days: 1 },
  fetchMyTrades: { ...orders, days: 7 },
  fetchOHLCV: { most: 1500 },
  fetchOpenOrders: orders,
  fetchOrdersByStatus: orders,
  fetchOrderTrades: orders,
  // They are chosen by the time of their closing.
  fetchPositionsHistory: {
    days: Infinity,
    page: 200,
    timeKey: 'lastUpdateTimestamp',
    turns: { page: 'pageId' },
  },
  fetchTrades: { most: 100, picks: 'since until' },
  fetchTransfers: { ...funds, ...classicLedger },
  fetchWithdrawals: { ...funds, ...pages, days: Infinity },
};

const tradeTypes: Dict = { spot: 'SPOT', margin: 'MARGIN', swap: 'FUTURES', future: 'FUTURES' };

export const isSpotType = (type: Str): boolean => type === 'spot' || type === 'margin';

/** First link: description, signing, errors, and which kind of account an instance serves. */
export class KucoinCore extends KucoinApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'kucoin',
      name: 'KuCoin',
      countries: ['SC'],
      version: 'v2',
      rateLimit: 7.5,
      rollingWindowSize: 30000,
      rateLimits,
      certified: true,
      pro: true,
      comment: 'Platform 2.0',
      quoteJsonNumbers: false,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: {
          cancelOrder: ['clientOrderId', 'clientOid'],
          cancelOrders: ['clientOrderIds', 'clientOids'],
        },
      },
      listRules,
      contractName: /^[^-/]+$/,
      has: {
        ...supports(`
          spot margin swap addMargin borrowCrossMargin borrowIsolatedMargin cancelAllOrders cancelOrder
          cancelOrders closePosition createDepositAddress createMarketBuyOrderWithCost
          createMarketOrderWithCost createMarketSellOrderWithCost createOrder createOrders
          createOrderWithTakeProfitAndStopLoss createPostOnlyOrder createStopLimitOrder createStopLossOrder
          createStopMarketOrder createStopOrder createTakeProfitOrder createTriggerOrder editOrder
          fetchAccounts fetchBalance fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory
          fetchClosedOrders fetchCrossBorrowRate fetchCurrencies fetchDepositAddress
          fetchDepositAddressesByNetwork fetchDeposits fetchDepositWithdrawFee fetchDepositWithdrawFees
          fetchFundingHistory fetchFundingInterval fetchFundingRate fetchFundingRateHistory fetchL3OrderBook
          fetchLedger fetchLeverage fetchLeverageTiers fetchMarginMode fetchMarketLeverageTiers fetchMarkets
          fetchMarkPrice fetchMarkPrices fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenInterestHistory
          fetchOpenInterests fetchOpenOrders fetchOrder fetchOrderBook fetchOrdersByStatus fetchOrderTrades
          fetchPosition fetchPositionADLRank fetchPositionHistory fetchPositionMode fetchPositions
          fetchPositionsADLRank fetchPositionsHistory fetchStatus fetchTicker fetchTickers fetchTime
          fetchTrades fetchTradingFee fetchTransactionFee fetchTransfers fetchWithdrawals repayCrossMargin
          repayIsolatedMargin setLeverage setMarginMode setPositionMode transfer withdraw`),
        ...lacks(`
          future option closeAllPositions fetchCrossBorrowRates fetchDepositAddresses fetchFundingRates
          fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchMarginAdjustmentHistory fetchMarkOHLCV fetchOrderBooks fetchPremiumIndexOHLCV
          fetchTradingFees signIn`),
      },
      timeframes: {
        '1m': '1min',
        '3m': '3min',
        '5m': '5min',
        '15m': '15min',
        '30m': '30min',
        '1h': '1hour',
        '2h': '2hour',
        '4h': '4hour',
        '6h': '6hour',
        '8h': '8hour',
        '12h': '12hour',
        '1d': '1day',
        '1w': '1week',
        '1M': '1month',
      },
      urls: {
        api: {
          public: 'https://api.kucoin.com',
          private: 'https://api.kucoin.com',
          futuresPublic: 'https://api-futures.kucoin.com',
          futuresPrivate: 'https://api-futures.kucoin.com',
          webExchange: 'https://www.kucoin.com/_api',
          broker: 'https://api-broker.kucoin.com',
          earn: 'https://api.kucoin.com',
          uta: 'https://api.kucoin.com',
          utaPrivate: 'https://api.kucoin.com',
        },
        www: 'https://www.kucoin.com',
        doc: 'https://www.kucoin.com/docs-new',
        fees: 'https://www.kucoin.com/vip/level',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      commonCurrencies: {
        BIFI: 'BIFIF',
        VAI: 'VAIOT',
        WAX: 'WAXP',
        ALT: 'APTOSLAUNCHTOKEN',
        KALT: 'ALT',
        FUD: "FTX Users' Debt",
      },
      fees,
      options,
      features,
      moneyOperations: ['transferUta', 'transferClassic'],
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  /** Ids of trades and times have more digits than a number can hold; other numbers stay what they are. */
  override onJsonResponse(text: string): string {
    return quoteLongIntegers(text);
  }

  /** Milliseconds of a time that the exchange counts in nanoseconds here and in milliseconds there. */
  protected timeOf(raw: Dict | undefined, ...keys: string[]): Int {
    return this.safeInteger([this.safeStringN(raw, keys)?.slice(0, 13)], 0);
  }

  /** The list of an answer, which stands in `data` itself or under one of several names in it. */
  protected rowsOf({ data }: Dict): Dict[] {
    return this.itemsOf(
      Array.isArray(data) ? data : this.safeListN(data, ['items', 'list', 'dataList', 'data']),
    );
  }

  /**
   * Whether the account trades and keeps its money in one place. Asked once, in either version of the unified
   * interface; a key that may not ask counts as one of a classic account.
   */
  async isUTAEnabled(params: Dict = {}): Promise<boolean> {
    if (this.options.uta === undefined) {
      this.checkRequiredCredentials();
      const ask = (version: string) =>
        this.unlessRefused(this.utaPrivateGetAccountMode({ version, ...params }));
      const response = (await ask('v2')) ?? (await ask('v1'));
      this.options.uta = this.safeString(response?.data, 'selfAccountMode') === 'UNIFIED';
    }
    return this.safeBool(this.options, 'uta', false);
  }

  /**
   * Whether an operation goes to the unified account: the caller, the options or the account itself decide. What is known
   * to be of contracts does not depend on how spot is traded, and does not fail where nobody tells that.
   */
  protected async handleUtaAndParams(
    methodName: string,
    params: Dict,
    type = 'spot',
  ): Promise<[boolean, Dict]> {
    const [given, rest] = this.handleOptionAndParams(params, methodName, 'uta');
    const isUta = given ?? (await this.isUTAEnabled());
    // Markets of another instance do not tell it.
    if (!isUta && isSpotType(type)) await this.loadMigrationStatus();
    return [isUta, rest];
  }

  /** Finds out whether spot trading of the account has moved to the high-frequency endpoints. */
  async loadMigrationStatus(force = false): Promise<true> {
    if (force || this.options.hf === undefined) {
      const response = await this.privateGetHfAccountsOpened();
      this.options.hf = this.safeBool(response, 'data', false);
    }
    return true;
  }

  handleHfAndParams(params: Dict = {}): [boolean, Dict] {
    const isHf = this.safeBool(params, 'hf', this.safeBool(this.options, 'hf', false));
    return [isHf, this.omit(params, 'hf')];
  }

  /** What the unified endpoints call the kind of trading; "tradeType" stays in the params. */
  handleTradeType(isContract: boolean, marginMode: Str, isUnifiedMode: boolean, params: Dict = {}): string {
    const given = this.safeString(params, 'tradeType');
    if (given !== undefined) return given;
    if (isContract) return 'FUTURES';
    if (marginMode === undefined) return 'SPOT';
    if (!isUnifiedMode) return marginMode.toUpperCase();
    if (marginMode !== 'isolated') return 'MARGIN';
    throw new NotSupported(`${this.id} spot isolated margin is not supported for unified accountMode`);
  }

  typeToTradeType(type: string): string {
    return this.translate(tradeTypes, type);
  }

  isFuturesMethod(methodName: string, params: Dict = {}): boolean {
    const ofMethod = this.options[methodName];
    const type =
      this.safeString(params, 'type') ??
      (typeof ofMethod === 'string' ? ofMethod : this.safeString(this.options, 'defaultType', 'spot'));
    const account = this.safeString(this.options.accountsByType, type);
    if (account !== undefined) return account === 'contract';
    const types = Object.keys(this.options.accountsByType).join(', ');
    throw new ExchangeError(`${this.id} isFuturesMethod() type must be one of ${types}`);
  }

  override calculateRateLimiterCost(
    group: string,
    method: string,
    path: string,
    params: Params,
    config: Dict = {},
  ): number {
    const ofVersion = this.safeNumber(config, this.versionOf(group, method, path, params));
    return ofVersion ?? super.calculateRateLimiterCost(group, method, path, params, config);
  }

  private versionOf(group: string, method: string, path: string, params: Params): string {
    if (unifiedGroups.has(group)) {
      // The first version is left for the orders of classic accounts alone.
      const isClassic = this.safeString(params, 'accountMode') === 'classic';
      return this.safeString(params, 'version', isClassic ? 'v1' : 'v2');
    }
    const ofGroup = this.safeDict(this.options.versions, group);
    const ofPath = this.safeString(this.safeDict(ofGroup, method), path, this.options.version);
    return this.safeString(params, 'version', ofPath);
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Params = {},
    headers?: Dict,
  ): SignedRequest {
    const version = this.versionOf(group, method, path, params);
    const [filledPath, fields] = this.resolvePath(path, this.omit(params, 'version'));
    let endpoint = (prefixes[group] ?? '/api/{version}/').replace('{version}', () => version) + filledPath;
    let address = endpoint;
    let body: Str;
    if (!this.isEmpty(fields)) {
      if (method === 'POST' || path === 'orders/multi-cancel') {
        body = this.json(fields);
        headers = { 'Content-Type': 'application/json', ...headers };
        const { accountMode, tradeType } = params as Dict;
        if (accountMode === 'classic' && ordersOfModes.has(path)) {
          endpoint = address = this.withQuery(endpoint, { tradeType });
        }
      } else {
        // The exchange checks the signature of the query as it reads once decoded.
        const query = this.rawencode(fields);
        address = this.withQuery(endpoint, fields);
        if (query) endpoint += `?${query}`;
      }
    }
    const url = this.urls.api[group] + address;
    if (!signedGroups.has(group)) return { url, method, headers, body };
    return {
      url,
      method,
      body,
      headers: this.signedHeaders(group, method + endpoint, params, headers, body),
    };
  }

  private signedHeaders(group: string, request: string, params: Params, given?: Dict, body = ''): Dict {
    this.checkRequiredCredentials();
    const { apiKey, password } = this as { apiKey: string; password: string };
    const signatureOf = (text: string, key = this.secret!) => this.hmac(text, key, this.sha256, 'base64');
    const timestamp = String(this.nonce());
    const headers: Dict = {
      'KC-API-KEY-VERSION': '2',
      'KC-API-KEY': apiKey,
      'KC-API-TIMESTAMP': timestamp,
      ...given,
    };
    headers['KC-API-PASSPHRASE'] = headers['KC-API-KEY-VERSION'] === '2' ? signatureOf(password) : password;
    headers['KC-API-SIGN'] = signatureOf(timestamp + request + body);

    const isFutures =
      group === 'futuresPrivate' ||
      (group === 'utaPrivate' && this.safeString(params, 'tradeType') === 'FUTURES');
    const partners = this.safeDict(this.options, 'partner');
    const partner = this.safeDict(partners, isFutures ? 'future' : 'spot', partners!);
    const partnerId = this.safeString(partner, 'id');
    const partnerKey = this.safeString2(partner, 'secret', 'key');
    if (partnerId && partnerKey) {
      headers['KC-API-PARTNER-SIGN'] = signatureOf(timestamp + partnerId + apiKey, partnerKey);
      headers['KC-API-PARTNER'] = partnerId;
      headers['KC-API-PARTNER-VERIFY'] = 'true';
    }
    const brokerName = this.safeString(partner, 'name');
    if (group === 'broker' && brokerName) headers['KC-BROKER-NAME'] = brokerName;
    return headers;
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
    // An address that is gone refuses to tell the mode of the account, whatever form the answer has.
    if ((httpCode === 404 || httpCode === 410) && url.includes('/account/mode')) {
      throw new NotSupported(`${this.id} ${httpCode} ${responseBody}`);
    }
    if (!response) {
      this.throwBroadlyMatchedException(this.exceptions.broad, responseBody, responseBody);
      return undefined;
    }
    // Where an order goes depends on these answers: one without anything is no refusal.
    if (httpCode < 300 && /account\/mode|accounts\/opened/.test(url) && this.isEmpty(response)) {
      throw new BadResponse(`${this.id} got an answer that tells nothing: ${method} ${url} ${responseBody}`);
    }
    const code = this.safeString(response, 'code');
    const isSuccess = code === '200000' || code === '200';
    const exact = [this.safeString2(response, 'msg', 'data'), code];
    // A successful answer may quote anything, a refused order of a batch for instance.
    if (isSuccess) this.throwMatchedException(`${this.id} ${responseBody}`, { exact }, null);
    else this.throwMatchedException(`${this.id} ${responseBody}`, { exact, broad: responseBody });
    return undefined;
  }
}
