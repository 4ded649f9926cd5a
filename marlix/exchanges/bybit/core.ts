import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadResponse, NotSupported, RateLimitExceeded } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { options } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BybitApi extends Endpoints<typeof api> {}
export class BybitApi extends Exchange {}

const addressesAt = (subdomain: string): Dict =>
  Object.fromEntries(
    ['spot', 'futures', 'v2', 'public', 'private'].map((group) => [group, `https://${subdomain}.{hostname}`]),
  );

/** What an address would change, cut off or take for the next field. */
const unsafeCharacter = /[^\x21-\x7e]|["#&'+<>]/gu;

/** Where orders are placed and changed, and the exits of positions set. */
const orderPath = /\/v5\/(order\/(create|amend)|position\/trading-stop)/;

/** "Isolated not modified": there was nothing to do. */
const harmlessCode = '30084';

/** The cost that fills a second. */
const A_SECOND = 50;

/** What each order of a batch costs. Of options the exchange counts requests alone. */
const costsInBatch: Dict = { linear: 5, inverse: 5, spot: 2.5 };

/** The orders of a batch, or what else a request is about. */
const ordersOf = ({ params }: PacedRequest): Dict[] => [params.request ?? params].flat();

/** At most a second's: what is beyond that fails at any pace. */
const costOfBatch = (request: PacedRequest): number =>
  Math.min(ordersOf(request).length * (costsInBatch[request.params.category] ?? 0), A_SECOND);

/** Batches of options wait for no limit, so that nothing has to follow them. */
const mayWait = ({ params }: PacedRequest) => params.category in costsInBatch;

const isNewBatch = (request: PacedRequest) => request.path === 'v5/order/create-batch' && mayWait(request);

/** Orders that still wait have no id of the exchange. */
const isUnknown = (order: Dict | undefined) => !order?.orderId;

const mayConcernWaiting = (request: PacedRequest) =>
  /^v5\/order\/(cancel|amend|realtime)/.test(request.path) &&
  mayWait(request) &&
  ordersOf(request).some(isUnknown);

/** A batch stands in the line of each of its markets, and in that of its category, for cancels that name no market. */
const marketsOf = (request: PacedRequest): string[] => {
  const { category } = request.params;
  const lineOf = (order: Dict | undefined) => (order?.symbol ? `${category} ${order.symbol}` : category);
  const lines = ordersOf(request).filter(isUnknown).map(lineOf);
  return isNewBatch(request) ? [category, ...lines] : lines;
};

const rateLimits: RateLimit[] = [
  // There is room for all: it only keeps cancels, changes and open orders behind the new orders that they may be about.
  {
    of: (request) => isNewBatch(request) || mayConcernWaiting(request),
    most: Infinity,
    per: 1,
    weight: (request) => (isNewBatch(request) ? 1 : 0),
    by: marketsOf,
  },
  {
    of: /v5\/order\/(create|amend|cancel)-batch$/,
    most: A_SECOND,
    weight: costOfBatch,
    by: ({ path, params }) => `${path} ${params.category}`,
  },
  { of: /v5\/asset\/deposit\/query-record$/, most: 100, per: 60_000, apart: true },
  { of: /^GET public /, apart: true },
];

/** The pages of a list, where a moment has more than one, or where the exchange lets nobody choose a time. */
const turns = { cursor: 'cursor', from: 'nextPageCursor' };

/** Where a range ends at most so many days after its start, two years are kept. */
const ofWeeks = { days: 7, kept: 732, turns };
const ofMonths = { days: 30, kept: 732, turns };

/** The exchange does not say whether it chooses orders by their first time or by their last. */
const ofOrders = { most: 50, picks: 'since', ofChanges: true, ...ofWeeks };

/** Of a span of time the exchange gives the newest records. Some lists have no fields for times. */
const listRules = {
  fetchBorrowInterest: { most: 50, picks: 'since', ...ofMonths },
  fetchBorrowRateHistory: { days: 30 },
  fetchCanceledAndClosedOrders: ofOrders,
  fetchCanceledOrders: ofOrders,
  fetchClosedOrders: ofOrders,
  fetchConvertTradeHistory: {
    most: 100,
    // Those that have failed stand among them.
    picks: 'kind code since until',
    turns: { page: 'index', time: 'createdAt' },
  },
  fetchDeposits: { most: 50, picks: 'since', days: 29, unit: 1000, turns },
  fetchFundingHistory: { most: 100, picks: 'since', ...ofWeeks },
  fetchFundingRateHistory: { most: 200, days: Infinity },
  fetchLedger: { most: 50, picks: 'since', ...ofWeeks },
  fetchLongShortRatioHistory: { most: 500, days: Infinity },
  fetchMyLiquidations: { most: 100, picks: 'since', ...ofWeeks },
  fetchMySettlementHistory: { most: 50, picks: 'since', ...ofMonths },
  fetchMyTrades: { most: 100, picks: 'since', ...ofWeeks },
  fetchOHLCV: { most: 1000 },
  fetchOpenInterestHistory: { most: 200, picks: 'since', days: Infinity },
  fetchOpenOrders: { most: 50, picks: 'since until' },
  fetchOrders: ofOrders,
  fetchOrderTrades: { most: 100, picks: 'since until' },
  // Not all accounts get them by the time when they began to close.
  fetchPositionsHistory: { most: 100, picks: 'since', ofChanges: true, ...ofWeeks },
  fetchSettlementHistory: { most: 200, picks: 'since until', turns },
  fetchTrades: { most: 1000, picks: 'since until' },
  fetchTransfers: { most: 50, picks: 'since', days: 7, unit: 1000, turns },
  fetchWithdrawals: { most: 50, picks: 'since', days: 29, turns },
};

/** First link: description, signing and errors. */
export class BybitCore extends BybitApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bybit',
      name: 'Bybit',
      countries: ['VG'],
      version: 'v5',
      rateLimit: 20,
      rollingWindowSize: 5000,
      rateLimits,
      hostname: 'bybit.com',
      pro: true,
      // Only the options of some coins are loaded, and none that has expired.
      optionName: /-[\d.]+-[CP](-[A-Z]+)?$/,
      certified: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: {
          cancelOrder: ['clientOrderId', 'orderLinkId'],
          cancelOrders: ['clientOrderIds', 'clientOids'],
          cancelOrdersForSymbols: ['clientOrderId'],
        },
      },
      pageCursor: { received: 'nextPageCursor', sent: 'cursor' },
      listPlaces: ['index'],
      listRules,
      has: {
        ...supports(`
          CORS spot margin swap future option borrowCrossMargin cancelAllOrders
          cancelOrder cancelOrders cancelOrdersForSymbols createConvertTrade createMarketBuyOrderWithCost
          createMarketSellOrderWithCost createOrder createOrders createOrderWithTakeProfitAndStopLoss
          createPostOnlyOrder createReduceOnlyOrder createStopLimitOrder createStopLossOrder
          createStopMarketOrder createStopOrder createTakeProfitOrder createTrailingAmountOrder
          createTriggerOrder editOrder editOrders fetchAllGreeks fetchBalance fetchBorrowInterest
          fetchBorrowRateHistory fetchCanceledAndClosedOrders fetchCanceledOrders fetchClosedOrder
          fetchClosedOrders fetchConvertCurrencies fetchConvertQuote fetchConvertTrade
          fetchConvertTradeHistory fetchCrossBorrowRate fetchCurrencies fetchDepositAddress
          fetchDepositAddressesByNetwork fetchDeposits fetchDepositWithdrawFees fetchFundingHistory
          fetchFundingRateHistory fetchFundingRates fetchGreeks fetchIndexOHLCV fetchLedger fetchLeverage
          fetchLeverageTiers fetchLongShortRatioHistory fetchMarginMode fetchMarketLeverageTiers
          fetchMarkets fetchMarkOHLCV fetchMyLiquidations fetchMySettlementHistory fetchMyTrades fetchOHLCV
          fetchOpenInterest fetchOpenInterestHistory fetchOpenOrder fetchOpenOrders fetchOption
          fetchOptionChain fetchOrder fetchOrderBook fetchOrderTrades fetchPosition fetchPositionADLRank
          fetchPositions fetchPositionsADLRank fetchPositionsHistory fetchPremiumIndexOHLCV
          fetchSettlementHistory fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee
          fetchTradingFees fetchTransfers fetchVolatilityHistory fetchWithdrawals repayCrossMargin sandbox
          setLeverage setMarginMode setPositionMode transfer withdraw`),
        ...emulates('fetchBidsAsks', 'fetchDepositWithdrawFee', 'fetchFundingRate', 'fetchPositionHistory'),
        ...lacks(`
          cancelAllOrdersAfter closeAllPositions closePosition fetchBorrowRateHistories
          fetchCrossBorrowRates fetchDeposit fetchDepositAddresses
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLongShortRatio fetchMarginAdjustmentHistory
          fetchOrders fetchTransactions fetchUnderlyingAssets`),
      },
      timeframes: {
        '1m': '1',
        '3m': '3',
        '5m': '5',
        '15m': '15',
        '30m': '30',
        '1h': '60',
        '2h': '120',
        '4h': '240',
        '6h': '360',
        '12h': '720',
        '1d': 'D',
        '1w': 'W',
        '1M': 'M',
      },
      urls: {
        api: addressesAt('api'),
        test: addressesAt('api-testnet'),
        demotrading: addressesAt('api-demo'),
        www: 'https://www.bybit.com',
        doc: 'https://bybit-exchange.github.io/docs/',
        fees: 'https://www.bybit.com/en/help-center/article/Trading-Fee-Structure',
      },
      api,
      fees: {
        trading: { feeSide: 'get', tierBased: true, percentage: true, taker: 0.00075, maker: 0.0001 },
        funding: { tierBased: false, percentage: false, withdraw: {}, deposit: {} },
      },
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
      httpExceptions: { 403: RateLimitExceeded },
    });
  }

  /** Spot orders may come twice as fast as those of contracts. */
  override calculateRateLimiterCost(
    group: string | string[],
    method: string,
    path: string,
    params: Params,
    config: Dict = {},
  ): number {
    const ofSpot = this.safeString(params, 'category') === 'spot' ? config.ofSpot : undefined;
    return ofSpot ?? super.calculateRateLimiterCost(group, method, path, params, config);
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetV5MarketTime(params), 'time');
  }

  override enableDemoTrading(enabled: boolean): void {
    if (this.isSandboxModeEnabled) {
      throw new NotSupported(`${this.id} demo trading does not support in sandbox environment`);
    }
    super.enableDemoTrading(enabled);
  }

  /** The entries of a page. The first of them carries the cursor of the next page to where pagination looks for it. */
  addPaginationCursorToResult(response: Dict): Dict[] {
    const result = this.safeDict(response, 'result', {});
    const entries: Dict[] = this.safeListN(result, ['list', 'rows', 'data', 'dataList'], []);
    const cursor = this.safeString2(result, 'nextPageCursor', 'cursor');
    if (cursor && entries[0]) entries[0].nextPageCursor = cursor;
    return entries;
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
    body?: any,
  ): SignedRequest {
    const url = `${this.implodeHostname(this.urls.api[group])}/${path}`;
    const request = { url, method, headers, body, ...this.signGroup(group, url, path, method, params) };
    const { brokerId } = this.options;
    if (method === 'POST' && brokerId) request.headers = { ...request.headers, Referer: brokerId };
    return request;
  }

  private signGroup(group: string, url: string, path: string, method: string, params: Dict) {
    if (group !== 'private') {
      const query = this.queryOf(params);
      return query ? { url: `${url}?${query}` } : {};
    }
    this.checkRequiredCredentials();
    const timestamp = String(this.nonce());
    if (url.includes('openapi')) return this.signBody(timestamp, params);
    if (/unified\/v3|contract\/v3|v5/.test(path))
      return this.signHeaders(url, path, method, timestamp, params);
    return this.signFields(url, path, method, timestamp, params);
  }

  private signBody(timestamp: string, params: Dict) {
    const body = this.json(params);
    const headers = {
      'Content-Type': 'application/json',
      'X-BAPI-API-KEY': this.apiKey,
      'X-BAPI-TIMESTAMP': timestamp,
      'X-BAPI-SIGN': this.hmac(timestamp + this.apiKey + body, this.secret!, this.sha256),
    };
    return { headers, body };
  }

  private signHeaders(url: string, path: string, method: string, timestamp: string, params: Dict) {
    const recvWindow = String(this.options.recvWindow);
    const content = method === 'POST' ? this.json(params) : this.queryOf(params);
    const headers = {
      'Content-Type': 'application/json',
      'X-BAPI-API-KEY': this.apiKey,
      'X-BAPI-TIMESTAMP': timestamp,
      'X-BAPI-RECV-WINDOW': recvWindow,
      ...(!path.startsWith('v5') && { 'X-BAPI-SIGN-TYPE': '2' }),
      'X-BAPI-SIGN': this.signatureOf(timestamp + this.apiKey + recvWindow + content),
    };
    return method === 'POST' ? { headers, body: content } : { headers, url: `${url}?${content}` };
  }

  /** The oldest endpoints take key, time and signature among the fields. */
  private signFields(url: string, path: string, method: string, timestamp: string, params: Dict) {
    const { recvWindow } = this.options;
    const fields = { ...params, api_key: this.apiKey, recv_window: recvWindow, timestamp };
    const query = this.queryOf(this.keysort(fields));
    const sign = this.signatureOf(query);
    if (method !== 'POST') return { url: `${url}?${query}&sign=${this.percentEncode(sign)}` };
    return path.includes('spot')
      ? {
          headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
          body: this.urlencode({ ...fields, sign }),
        }
      : { headers: { 'Content-Type': 'application/json' }, body: this.json({ ...fields, sign }) };
  }

  /** The exchange's cursors come encoded already and must go back as they are. */
  private queryOf(fields: Dict): string {
    const texts = Object.entries(fields).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.replace(unsafeCharacter, this.percentEncode) : value,
    ]);
    return this.rawencode(Object.fromEntries(texts));
  }

  protected signatureOf(text: string): string {
    const secret = this.secret!;
    return secret.includes('PRIVATE KEY')
      ? this.signWithKey(() => this.rsa(text, secret, this.sha256))
      : this.hmac(text, secret, this.sha256);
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
    if (!response) return undefined;
    const code = this.safeString2(response, 'ret_code', 'retCode');
    if (code === '0' || code === harmlessCode) return undefined;
    let message = `${this.id} ${responseBody}`;
    if (httpCode < 400 && orderPath.test(url) && this.isEmpty(response)) {
      throw new BadResponse(
        `${message} does not tell what has become of the order: see the open orders before trying again`,
      );
    }
    if (code === '10005' && !url.includes('order')) {
      message = `${this.id} private api uses /user/v3/private/query-api to check if you have a unified account. The API key of user id must own one of permissions: "Account Transfer", "Subaccount Transfer", "Withdrawal" ${responseBody}`;
    }
    if (responseBody.includes('Withdraw address chain or destination tag are not equal')) {
      message += '; You might also need to ensure the address is whitelisted';
    }
    const words = this.safeString2(response, 'ret_msg', 'retMsg')?.trim();
    this.throwMatchedException(message, { broad: responseBody, exact: [words, code] });
    return undefined;
  }
}
