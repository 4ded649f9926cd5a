import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { RateLimit } from '../../base/rateLimits.ts';
import type { Dict, ExchangeStatus, Int, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { commonCurrencies, options } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface MexcApi extends Endpoints<typeof api> {}
export class MexcApi extends Exchange {}

const apiHost = 'https://api.mexc.com';
const websiteHost = 'https://www.mexc.com';

/** The tickers of all markets weigh 40 of 500. */
const rateLimits: RateLimit[] = [
  {
    of: ({ path, params }) => path === 'ticker/24hr' && !params.symbol,
    most: 12,
    per: 10_000,
    apart: true,
  },
];

/** Contracts have numbered pages. */
const turns = { page: 'page_num' };

/** It is not said whether past contract orders are chosen by their creation or their last change. */
const pastOrders = { most: 100, picks: 'since', days: 89, ofChanges: true, turns };

const payments = {
  most: 1000,
  refusal: 'supports a maximum limit of 1000',
  picks: 'since',
  days: 7,
  kept: 90,
};

/** Of a span of time the exchange gives the newest records; many lists of contracts have no fields for times. */
const listRules = {
  fetchCanceledOrders: pastOrders,
  fetchClosedOrders: pastOrders,
  fetchDeposits: payments,
  fetchFundingHistory: { most: 100, picks: 'since until', turns },
  fetchFundingRateHistory: { most: 1000, picks: 'since until', turns },
  fetchMyTrades: { most: 100, picks: 'since', days: 89, turns },
  fetchOHLCV: { most: 2000 },
  fetchOpenOrders: { least: 100 },
  fetchOrders: { most: 1000, picks: 'since', days: 7, kept: 7, turns },
  fetchPositionsHistory: { most: 100, picks: 'symbols since until', turns },
  fetchTrades: { most: 1000, picks: 'since until', days: Infinity },
  fetchTransfers: {
    most: 100,
    refusal: 'supports a maximum limit of 100',
    picks: 'code since until',
    turns,
  },
  fetchWithdrawals: payments,
};

/** Own contract orders and deals say what they do to a position: open long, close short, open short, close long. */
const sides = { BUY: 'buy', SELL: 'sell', 1: 'buy', 2: 'buy', 3: 'sell', 4: 'sell' };

/** What contract requests and records call the margin modes. */
export const openTypes = { isolated: 1, cross: 2 };

/** Tells that an order was placed, with a warning to old apps. */
const PLACED_WITH_WARNING = '6008';

/** Isolated margin is traded through the spot interface. */
export const isSpotType = (type: Str): boolean => type === 'spot' || type === 'margin';

/** First link: description, signing, errors, and the choice between the spot and the contract interface. */
export class MexcCore extends MexcApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'mexc',
      name: 'MEXC Global',
      countries: ['SC'],
      version: 'v3',
      rateLimit: 50,
      rateLimits,
      certified: true,
      pro: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: { cancelOrder: ['clientOrderId', 'origClientOrderId'] },
      },
      listRules,
      contractName: /_/,
      has: {
        ...supports(`
          spot margin swap addMargin cancelAllOrders cancelOrder cancelOrders createDepositAddress
          createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrderWithCost createOrder
          createOrders createPostOnlyOrder createReduceOnlyOrder createStopLimitOrder createStopMarketOrder
          createStopOrder createTriggerOrder fetchAccounts fetchBalance fetchBidsAsks fetchCanceledOrders
          fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDepositAddressesByNetwork fetchDeposits
          fetchDepositWithdrawFees fetchFundingHistory fetchFundingInterval fetchFundingRate
          fetchFundingRateHistory fetchIndexOHLCV fetchL2OrderBook fetchLeverage fetchLeverageTiers
          fetchMarkets fetchMarkOHLCV fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook
          fetchOrders fetchOrderTrades fetchPositionMode fetchPositions fetchPositionsHistory fetchStatus
          fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee fetchTransactionFees fetchTransfer
          fetchTransfers fetchWithdrawals reduceMargin setLeverage setMarginMode setPositionMode withdraw
          transfer`),
        ...emulates(`
          fetchDepositWithdrawFee fetchMarketLeverageTiers fetchPosition fetchPositionHistory
          fetchTransactionFee`),
        ...lacks(`
          future option borrowCrossMargin borrowIsolatedMargin borrowMargin closeAllPositions closePosition
          fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory
          fetchBorrowRates fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates
          fetchFundingIntervals fetchFundingRates fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchIsolatedPositions fetchLeverages fetchMarginAdjustmentHistory fetchMarginMode
          fetchOpenInterest fetchOpenInterestHistory fetchPremiumIndexOHLCV fetchTradingFees
          repayCrossMargin repayIsolatedMargin`),
        editOrder: undefined,
      },
      timeframes: {
        '1m': '1m',
        '5m': '5m',
        '15m': '15m',
        '30m': '30m',
        '1h': '1h',
        '4h': '4h',
        '8h': '8h',
        '1d': '1d',
        '1w': '1w',
        '1M': '1M',
      },
      urls: {
        api: {
          spot: { public: apiHost, private: apiHost },
          spot2: { public: `${websiteHost}/open/api/v2`, private: `${websiteHost}/open/api/v2` },
          contract: { public: `${apiHost}/api/v1/contract`, private: `${apiHost}/api/v1/private` },
          broker: { private: `${apiHost}/api/v3/broker` },
        },
        www: websiteHost,
        doc: `${websiteHost}/api-docs`,
        fees: `${websiteHost}/fee`,
      },
      api,
      fees: { trading: { tierBased: false, percentage: true, maker: 0.002, taker: 0.002 } },
      commonCurrencies,
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override async fetchTime(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchTime', undefined, params);
    return isSpotType(type)
      ? this.safeInteger(await this.spotPublicGetTime(query), 'serverTime')
      : this.safeInteger(await this.contractPublicGetPing(query), 'data');
  }

  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const [type, query] = this.handleMarketTypeAndParams('fetchStatus', undefined, params);
    const isSpot = isSpotType(type);
    const info = isSpot ? await this.spotPublicGetPing(query) : await this.contractPublicGetPing(query);
    const isOk = isSpot ? this.isEmpty(info) : Boolean(info.success);
    return {
      status: isOk ? 'ok' : this.json(info),
      updated: this.safeInteger(info, 'data'),
      eta: undefined,
      url: undefined,
      info,
    };
  }

  override handleMarginModeAndParams(
    methodName: string,
    params: Dict = {},
    defaultValue?: string,
  ): [marginMode: Str, params: Dict] {
    const [marginMode, query] = super.handleMarginModeAndParams(methodName, params, defaultValue);
    const isMargin = this.options.defaultType === 'margin' || params.margin === true;
    return [isMargin ? 'isolated' : marginMode, query];
  }

  /** Contract orders come in shorter pages, and from longer ranges. Transfers have times on spot alone. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    if (method !== 'fetchOrders' && method !== 'fetchTransfers') return rule;
    const market = this.safeDict(this.markets, symbol ?? '') as Market | undefined;
    const [isSpot] = this.handleSpotAndParams(method, market, params);
    if (method === 'fetchOrders') return isSpot ? rule : { ...pastOrders, page: 100 };
    return isSpot ? { ...rule, days: Infinity, turns: { page: 'page' } } : rule;
  }

  /**
   * Whether the spot interface serves the call, and the margin mode there. Only the call itself can name one: where it is
   * silent, orders are placed as plain ones, whatever the options say.
   */
  protected handleSpotAndParams(
    methodName: string,
    market?: Market,
    params: Dict = {},
  ): [isSpot: boolean, marginMode: Str, params: Dict] {
    const [type, afterType] = this.handleMarketTypeAndParams(methodName, market, params);
    const [marginMode, query] = this.handleMarginModeAndParams(methodName, afterType);
    const namesMargin =
      params.margin === true ||
      this.safeString2(params, 'defaultType', 'type') === 'margin' ||
      this.safeValue2(params, 'marginMode', 'defaultMarginMode') !== undefined;
    const ownMode = type === 'margin' ? 'isolated' : marginMode;
    return [isSpotType(type), namesMargin ? ownMode : undefined, query];
  }

  /** The range of a contract history; the exchange allows no more than 90 days. */
  protected handleRangeAndParams(since: Int, params: Dict): [range: Dict, params: Dict] {
    const widest = this.safeInteger(this.options, 'maxTimeTillEnd', 0);
    const [until, query] = this.handleParamInteger(params, 'until');
    const end = this.safeInteger(query, 'end_time') ?? until;
    if (since === undefined) {
      return [until === undefined ? {} : { start_time: until - widest, end_time: until }, query];
    }
    if (end !== undefined && end - since > widest) {
      throw new BadRequest(`${this.id} end is invalid, i.e. exceeds allowed 90 days.`);
    }
    return [{ start_time: since, end_time: end ?? since + widest }, query];
  }

  parseOrderSide(side: Str): Str {
    return this.translate(sides, side);
  }

  /** Records name a network by its short id or in words. Both lead to one code: the words name the id first. */
  override networkIdToCode(networkId: Str, currencyCode?: Str): string {
    return super.networkIdToCode(super.networkIdToCode(networkId, currencyCode), currencyCode);
  }

  override sign(path: string, [section, access]: [string, string], method = 'GET', params: any = {}) {
    const [filledPath, fields] = this.resolvePath(path, params);
    const prefix = section === 'spot' ? `/api/${this.version}` : '';
    const url = `${this.urls.api[section][access]}${prefix}/${filledPath}`;
    if (access === 'public') return { url: this.withQuery(url, fields), method };
    this.checkRequiredCredentials();
    return section === 'spot' || section === 'broker'
      ? this.signQuery(url, section, method, fields)
      : this.signHeaders(url, method, fields);
  }

  /** Spot requests carry all their fields in the query. Those of brokers post them, unsigned. */
  private signQuery(url: string, section: string, method: string, fields: Dict): SignedRequest {
    const isPosted = section === 'broker' && method !== 'GET';
    const recvWindow = fields.recvWindow ?? this.options.recvWindow;
    const query = this.urlencode({ ...(!isPosted && fields), timestamp: this.nonce(), recvWindow });
    const signature = this.hmac(query, this.secret!, this.sha256);
    return {
      url: `${url}?${query}&signature=${signature}`,
      method,
      headers: {
        'X-MEXC-APIKEY': this.apiKey,
        source: this.options.broker,
        ...(method !== 'GET' && { 'Content-Type': 'application/json' }),
      },
      ...(isPosted && { body: this.json(fields) }),
    };
  }

  private signHeaders(url: string, method: string, fields: any): SignedRequest {
    const isPost = method === 'POST';
    const time = String(this.nonce());
    const payload = isPost ? this.json(fields) : this.urlencode(this.keysort(fields));
    const headers = {
      ApiKey: this.apiKey,
      'Request-Time': time,
      'Content-Type': 'application/json',
      source: this.options.broker,
      Signature: this.hmac(this.apiKey + time + payload, this.secret!, this.sha256),
    };
    if (isPost) return { url, method, headers, body: payload };
    return { url: payload ? `${url}?${payload}` : url, method, headers };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeString(response, 'code', '0');
    // Whatever the HTTP status, the request must not be repeated.
    if (code === PLACED_WITH_WARNING) return true;
    if (response.success === true || code === '0' || code === '200') return undefined;
    this.throwMatchedException(message, { broad: message, exact: code });
    return undefined;
  }

  /** In a batch, too, a text that names the refusal tells more than the code. */
  override statusOfRefusal(refusal: Dict, market?: Market) {
    const text = this.safeString2(refusal, 'msg', 'errorMsg');
    const isNamed = this.findBroadlyMatchedKey(errorTexts, text) !== undefined;
    return super.statusOfRefusal(isNamed ? text : refusal, market);
  }
}
