import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import { isPlain } from '../../base/support/index.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { commonCurrencies, fees, options, timeframes } from './options.ts';

/** BTC_USDT-20250328-60000-C, or BTC/USDT:USDT-250328-60000-C */
export const optionName = /^([^_/]+)(?:_USDT|\/USDT:USDT)-(?:20)?(\d{6})-([^-]+)-([CP])$/;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface GateApi extends Endpoints<typeof api> {}
export class GateApi extends Exchange {}

/** The endpoint that serves an operation for each product: spot, swap, future, option. */
export interface Routes {
  [product: string]: keyof Endpoints<typeof api>;
}

const accountsByMarginMode = { cross: 'cross_margin', isolated: 'margin' };

const baseUrls = (host: string, groups: string) =>
  Object.fromEntries(groups.split(' ').map((group) => [group, `${host}/api/v4`]));

const host = 'https://api.gateio.ws';
const testHost = 'https://api-testnet.gateapi.io';
const testGroups = 'futures delivery options spot wallet margin sub_accounts account';

/** In seconds. */
const LONGEST_RANGE = 30 * 24 * 60 * 60;

/** With a clock that is further off, no request is accepted. */
const SLOWEST_CLOCK_MS = 60_000;

const isCancel = ({ method, path }: PacedRequest) => method === 'DELETE' || path.startsWith('cancel');

/**
 * The spot markets in which a request places or amends orders, reads them, or cancels those that may still wait there: a
 * cancel by the exchange's own id comes after its order anyhow.
 */
function pairsOf(request: PacedRequest): string | string[] | undefined {
  if (request.method === 'GET') return request.params.currency_pair;
  const orders: any[] = [request.params].flat().filter(isPlain);
  const ofAllMarkets = request.path === 'orders' && isCancel(request) && !orders[0]?.currency_pair;
  if (ofAllMarkets) return undefined;
  const waiting = isCancel(request)
    ? orders.filter(({ id, order_id = id }) => !/^\d+$/.test(order_id))
    : // Queries name neither an amount nor a price.
      orders.filter(({ amount, price }) => (amount ?? price) !== undefined);
  return [...new Set(waiting.flatMap(({ currency_pair }) => currency_pair ?? []))].map(String);
}

const rateLimits: RateLimit[] = [
  { of: /^POST private withdrawals withdrawals$/, most: 1, per: 3000, apart: true },
  {
    of: /^((POST|PATCH|DELETE) private spot (\w+_)?orders|GET private spot (open_)?orders(\/\{order_id\})?$)/,
    most: 10,
    per: 1000,
    weight: (request) => (isCancel(request) || request.method === 'GET' ? 0 : 1),
    by: pairsOf,
  },
];

/** Of a range that holds more, the exchange gives the newest records. */
const timed = { most: 1000, picks: 'since' };
/** The same for lists that know no range for some kinds of markets. */
const untimed = { most: 1000, picks: 'since until' };

/** How whole histories are read: the exchange counts whole seconds. */
const months = { days: 30, unit: 1000 };
const unlimited = { days: Infinity, unit: 1000 };
const pages = { turns: { page: 'page' } };
const offsets = { turns: { offset: 'offset' } };

/** Of these products, the lists know no range. */
const withoutRange: { [operation: string]: string[] } = {
  fetchClosedOrders: ['future', 'option'],
  fetchMyLiquidations: ['future', 'option'],
  fetchMySettlementHistory: ['future'],
  fetchMyTrades: ['future'],
  fetchOrdersByStatus: ['swap', 'future', 'option'],
};

/** On spot, orders and the trades of each are chosen by the time when the order has ended. */
const ofEndedOrders = new Set(['fetchClosedOrders', 'fetchMyTrades', 'fetchOrdersByStatus']);

/** The product of a symbol, which has to be known before the markets are. */
const productOfSymbol = (symbol: string) => {
  if (!symbol.includes(':')) return 'spot';
  return /-[CP]$/.test(symbol) ? 'option' : /-\d+$/.test(symbol) ? 'future' : 'swap';
};

/** First link: the description, signed requests, and what requests of all topics have in common. */
export class GateCore extends GateApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'gate',
      name: 'Gate',
      countries: ['KR'],
      version: 'v4',
      rateLimit: 50,
      rollingWindowSize: 5000,
      rateLimits,
      certified: true,
      pro: true,
      optionName,
      headers: { 'X-Gate-Channel-Id': 'marlix' },
      urls: {
        api: {
          public: baseUrls(
            host,
            'wallet unified spot margin flash_swap futures delivery options sub_accounts earn loan',
          ),
          private: baseUrls(
            host,
            'withdrawals wallet subAccounts unified spot margin flash_swap futures delivery options earn loan account rebate otc',
          ),
        },
        test: { public: baseUrls(testHost, testGroups), private: baseUrls(testHost, testGroups) },
      },
      api,
      orderRules: {
        cancelsTriggersApart: true,
        sidelessWith: ['close'],
        idParameters: {
          cancelOrder: ['clientOrderId', 'text'],
          cancelOrdersForSymbols: ['clientOrderId', 'text'],
        },
      },
      listRules: {
        fetchOpenOrders: untimed,
        // They are chosen by the time when the order has ended.
        fetchOrdersByStatus: { ...untimed, ...months, ofChanges: true },
        fetchClosedOrders: { ...untimed, ...months, ofChanges: true },
        fetchMyTrades: { ...untimed, ...months },
        // Those of contracts come with the trades of other orders.
        fetchOrderTrades: { most: 1000, picks: 'kind' },
        fetchTrades: { ...timed, ...months },
        fetchLedger: { ...timed, ...months },
        fetchFundingHistory: { ...timed, ...unlimited },
        fetchFundingRateHistory: { ...timed, ...unlimited },
        fetchLiquidations: { ...timed, days: 1 / 24, unit: 1000 },
        fetchMyLiquidations: { ...untimed, ...unlimited },
        fetchMySettlementHistory: unlimited,
        fetchOpenInterestHistory: { most: 100, picks: 'until' },
        fetchBorrowInterest: { ...unlimited, page: 100, ...pages },
        // They are chosen by the time of their closing.
        fetchPositionsHistory: { ...unlimited, page: 100, timeKey: 'lastUpdateTimestamp', ...offsets },
        fetchSettlementHistory: { most: 1000, picks: 'symbol', ...unlimited },
        fetchDeposits: { most: 500, picks: 'since', ...months, ...offsets },
        fetchWithdrawals: { ...timed, ...months, ...offsets },
      },
      has: {
        ...supports(`
          sandbox spot margin swap future option addMargin closePosition fetchOrdersByStatus
          fetchOrderTrades reduceMargin borrowCrossMargin borrowIsolatedMargin repayCrossMargin
          repayIsolatedMargin cancelAllOrders cancelOrder cancelOrders cancelOrdersForSymbols
          createMarketBuyOrderWithCost createMarketOrder createOrder createOrders createPostOnlyOrder
          createReduceOnlyOrder createStopLimitOrder createStopLossOrder createStopOrder
          createTakeProfitOrder createTriggerOrder editOrder fetchBalance fetchBorrowInterest
          fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDepositAddressesByNetwork fetchDeposits
          fetchDepositWithdrawFees fetchFundingHistory fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchGreeks fetchIndexOHLCV fetchLedger fetchLeverage fetchLeverages
          fetchLeverageTiers fetchLiquidations fetchMarketLeverageTiers fetchMarkets fetchMarkOHLCV
          fetchMyLiquidations fetchMySettlementHistory fetchMyTrades fetchNetworkDepositAddress fetchOHLCV
          fetchOpenInterestHistory fetchOpenOrders fetchOption fetchOptionChain fetchOrder fetchOrderBook
          fetchPosition fetchPositions fetchPositionsHistory fetchSettlementHistory fetchTicker fetchTickers
          fetchTime fetchTrades fetchTradingFee fetchTradingFees fetchTransactionFees fetchUnderlyingAssets
          fetchWithdrawals setLeverage setPositionMode transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee fetchPositionHistory'),
        ...lacks(`
          createMarketOrderWithCost createMarketSellOrderWithCost createStopMarketOrder
          fetchBorrowRateHistories fetchBorrowRateHistory fetchCrossBorrowRate fetchCrossBorrowRates
          fetchDepositAddresses fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchMarginAdjustmentHistory
          fetchMarginMode fetchOpenInterest fetchPositionMode fetchPremiumIndexOHLCV fetchVolatilityHistory
          setMarginMode signIn`),
      },
      timeframes,
      fees,
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
      commonCurrencies,
    });
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicSpotGetTime(params), 'server_time');
  }

  /**
   * Whether the account is a unified one, which shows in its key or in its mode. Asked once; a key that may not ask
   * counts as the usual account.
   */
  async loadUnifiedStatus(params: Dict = {}): Promise<boolean> {
    const known = this.safeBool(this.options, 'unifiedAccount');
    if (known !== undefined) return known;
    const detail = await this.unlessRefused(this.privateAccountGetDetail(params));
    const isOfKey = this.safeInteger(this.safeDict(detail, 'key'), 'mode') === 2;
    const mode = isOfKey ? undefined : await this.unlessRefused(this.privateUnifiedGetUnifiedMode(params));
    const isUnified = isOfKey || this.safeString(mode, 'mode', 'classic') !== 'classic';
    Object.assign(this.options, { unifiedAccount: isUnified, contractAccounts: !isOfKey });
    return isUnified;
  }

  protected async loadMarketsAndAccount(): Promise<void> {
    await this.loadMarkets();
    await this.loadUnifiedStatus();
  }

  async upgradeUnifiedTradeAccount(params: Dict = {}): Promise<Dict> {
    return this.privateUnifiedPutUnifiedMode(params);
  }

  /** What names the market, or for all contracts of a type the settlement currency; and the params without it. */
  prepareRequest(market?: Market, type?: Str, params: Dict = {}): [request: Dict, params: Dict] {
    if (market === undefined) return this.prepareListRequest(type, params);
    if (!market.contract) return [{ currency_pair: market.id }, params];
    return [{ contract: market.id, ...(!market.option && { settle: market.settleId }) }, params];
  }

  /**
   * The exchange lists contracts by settlement currency: that of the params, else that of the first market, else that of
   * the wanted `subType`.
   */
  prepareListRequest(type?: Str, params: Dict = {}, firstMarket?: Market): [request: Dict, params: Dict] {
    if (type !== 'swap' && type !== 'future') return [{}, params];
    const [subType, rest] = this.handleSubTypeAndParams('fetchMarkets', undefined, params);
    const [linear] = this.getSettlementCurrencies(type, 'fetchMarkets');
    const usual = subType === 'inverse' ? 'btc' : linear;
    const settle = this.safeStringLower(params, 'settle') ?? firstMarket?.settleId ?? usual;
    return [{ settle }, this.omit(rest, 'settle')];
  }

  /**
   * Range and number of the wanted records; the exchange counts whole seconds. Where it `wantsBothEnds`, it gives a
   * week if one is missing, and refuses more than 30 days.
   */
  prepareRange(
    since?: Int,
    limit?: Int,
    params: Dict = {},
    wantsBothEnds = false,
  ): [request: Dict, params: Dict] {
    const start = { from: this.toSeconds(since), limit };
    const [range, rest] = this.handleUntilOption('to', start, params, 0.001);
    if (!wantsBothEnds) return [range, rest];
    if (range.from !== undefined) range.to = Math.min(range.to ?? Infinity, range.from + LONGEST_RANGE);
    else if (range.to !== undefined) range.from = range.to - LONGEST_RANGE;
    return [range, rest];
  }

  override historyRuleOf(method: string, subject: Str, params: Dict): ListRule {
    const { days, ...rule } = super.historyRuleOf(method, subject, params);
    if (days === undefined || rule.turns) return { days, ...rule };
    const isByStatus = method === 'fetchOrdersByStatus';
    // What is open now is no history.
    if (isByStatus && subject === 'open') return {};
    const symbol: Str = isByStatus ? params.symbol : subject;
    const [type] = this.handleMarketTypeAndParams(method, undefined, params);
    const product = symbol?.includes('/') ? productOfSymbol(symbol) : type;
    const [isTrigger] = this.handleTriggerAndParams(params);
    if (isTrigger || withoutRange[method]?.includes(product)) return { ...rule, ...offsets };
    if (product !== 'spot' && product !== 'margin') return { days, ...rule, ...offsets };
    return { days, ...rule, ...pages, ...(ofEndedOrders.has(method) && { ofChanges: 'always' }) };
  }

  /** The pages of such a history begin at the present time, also where our clock is slow. */
  protected upToNow(params: Dict): Dict {
    if (this.safeInteger2(params, 'until', 'till') !== undefined) return params;
    return { ...params, until: this.exchangeMilliseconds() + SLOWEST_CLOCK_MS };
  }

  protected toSeconds(time: Int): Int {
    return this.valueIsDefined(time) ? Math.floor(time! / 1000) : undefined;
  }

  /** The exchange's times come in seconds, milliseconds or microseconds; their length tells which. */
  protected parseTime(text: Str): Int {
    const time = this.omitZero(text);
    if (time === undefined) return undefined;
    if (time.includes('.') || time.length <= 10) return this.safeTimestamp([time], 0);
    return this.safeIntegerProduct([time], 0, time.length === 16 ? 0.001 : 1);
  }

  /**
   * Spot, swap, future or option: the market's own, whatever type the params name. Margin trades take the spot
   * endpoints, with an account of their own.
   */
  handleProductAndParams(
    methodName: string,
    market?: Market,
    params: Dict = {},
  ): [product: string, params: Dict] {
    const [type, rest] = this.handleMarketTypeAndParams(methodName, market, params);
    if (type !== 'margin' || market?.contract) return [market?.type ?? type, rest];
    const [isUnified] = this.handleOptionAndParams(rest, 'getMarginMode', 'unifiedAccount');
    const usual = isUnified ? 'unified' : 'margin';
    const account = this.safeString2(this.options, 'defaultMarginMode', 'marginMode', usual);
    return ['spot', { account, ...rest }];
  }

  /** Sends the request to the endpoint for the product; without one it is refused with the text. */
  protected async callRoute(routes: Routes, product: string, request: Dict, refusal: string): Promise<any> {
    const endpoint = Object.hasOwn(routes, product) ? routes[product] : undefined;
    if (endpoint === undefined) throw new NotSupported(`${this.id} ${refusal}`);
    return this[endpoint](request);
  }

  /** The account that a spot request is for. Isolated margin has its own, also beside a unified account. */
  getMarginMode(trigger: boolean | undefined, params: Dict): [account: string, params: Dict] {
    const usual = this.safeStringLower2(this.options, 'defaultMarginMode', 'marginMode', 'spot');
    const mode = this.safeStringLower2(params, 'marginMode', 'account', usual);
    const account = this.translate(accountsByMarginMode, mode);
    const [isUnified, rest] = this.handleOptionAndParams(
      this.omit(params, 'marginMode', 'account'),
      'getMarginMode',
      'unifiedAccount',
    );
    if (isUnified && account !== 'margin') return ['unified', rest];
    if (trigger && account === 'cross_margin') {
      throw new BadRequest(`${this.id} getMarginMode() does not support trigger orders for cross margin`);
    }
    return [trigger && account === 'spot' ? 'normal' : account, rest];
  }

  getSettlementCurrencies(type: string, methodName: string): string[] {
    const ofMethod = this.safeDict(this.safeDict(this.options, type), methodName);
    return this.safeList(ofMethod, 'settlementCurrencies', type === 'swap' ? ['usdt'] : ['btc']);
  }

  /** Of a contract that is no longer listed, nobody knows the size. A pair may have the same id. */
  protected withKnownCost<Entry extends Order | Trade>(record: Entry): Entry {
    const isListed = this.markets?.[record.symbol!]?.contract;
    return isListed ? record : { ...record, cost: undefined };
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(path: string, [access, group]: [string, string], method: string, params: Dict | Dict[]) {
    const baseUrl = this.urls.api[access][group];
    if (baseUrl === undefined) {
      throw new NotSupported(`${this.id} does not have a testnet for the ${group} market type.`);
    }
    // The first entry of a list also fills the path; that of a batch of ids is there for nothing else.
    const isIdList = Array.isArray(params) && path.endsWith('batch_cancel_orders');
    const [filledPath] = this.resolvePath(path, Array.isArray(params) ? (params[0] ?? {}) : params);
    const fields = isIdList ? params.slice(1) : this.omit(params, this.extractParams(path));
    const isTopLevel = group === 'subAccounts' || group === 'withdrawals';
    const requestPath = `/${[!isTopLevel && group, filledPath].filter(Boolean).join('/')}`;
    const url = baseUrl + requestPath;
    if (access === 'public') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    const hasBody = method === 'PUT' || (method === 'POST' && !queryPosts.test(path));
    const { query = {}, ...bodyFields }: Dict = hasBody ? fields : { query: fields };
    let body: Str;
    if (hasBody) body = this.json(Array.isArray(fields) ? fields : bodyFields);
    else if (method === 'PATCH') body = this.json(fields);

    const timestamp = String(this.toSeconds(this.nonce()));
    const payload = [
      method,
      `/api/${this.version}${requestPath}`,
      this.rawencode(query),
      this.hash(body ?? '', this.sha512),
      timestamp,
    ];
    const headers = {
      KEY: this.apiKey,
      Timestamp: timestamp,
      SIGN: this.hmac(payload.join('\n'), this.secret!, this.sha512),
      'Content-Type': 'application/json',
      ...(method === 'GET' && requestPath.startsWith('/futures/usdt/') && { 'X-Gate-Size-Decimal': '1' }),
    };
    return { url: withPlainLists(this.withQuery(url, query)), method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    const label = this.safeString(response, 'label');
    if (label !== undefined) this.throwMatchedException(message, { exact: label });
  }
}

/** These settings travel in the query, although they are posted. */
const queryPosts = /positions\/[^/]+\/|dual_mode|set_position_mode|auto_repay/;

/** The exchange wants the commas of a list of currencies as they are. */
const withPlainLists = (url: string) => (url.includes('currencies=') ? url.replaceAll('%2C', ',') : url);
