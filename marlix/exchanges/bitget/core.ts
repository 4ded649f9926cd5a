import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { historyRules, listRules, options, timeframes } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitgetApi extends Endpoints<typeof api> {}
export class BitgetApi extends Exchange {}

/** What chooses the endpoint of a call. */
export interface Route {
  /** The unified account, not the classic one. */
  isUta: boolean;
  marginMode: Str;
  productType: string;
  /** The product type, but "MARGIN" for spot with a margin mode. */
  category: string;
  /** The parameters that are left. */
  query: Dict;
}

export const SUCCESS = '00000';
export const DAY_MS = 86_400_000;
export const NINETY_DAYS_MS = 90 * DAY_MS;

/** The exchange's own word for the margin of a contract, where it has another one. */
export const ownMarginModes = { cross: 'crossed' };

const groups = 'spot mix user p2p broker margin common tax convert copy earn uta'.split(' ');

/** Every other coin settles "COIN-FUTURES". Those with an S in front are the coins of demo trading. */
const productTypesBySettle = {
  USDT: 'USDT-FUTURES',
  USDC: 'USDC-FUTURES',
  SUSDT: 'SUSDT-FUTURES',
  SUSDC: 'SUSDC-FUTURES',
  SBTC: 'SCOIN-FUTURES',
  SETH: 'SCOIN-FUTURES',
  SEOS: 'SCOIN-FUTURES',
};
const demoProductTypes = new Set<Str>(['SUSDT-FUTURES', 'SUSDC-FUTURES', 'SCOIN-FUTURES']);
const cursorKeys = ['endId', 'minId', 'cursor'];
const pathsWithoutDemo = new Set(['v2/public/time', 'v3/market/current-fund-rate']);

/** First link: description, signing, errors, and how a call finds its account, product and market. */
export class BitgetCore extends BitgetApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitget',
      name: 'Bitget',
      countries: ['SG'],
      version: 'v2',
      rateLimit: 50,
      rollingWindowSize: 1000,
      hostname: 'bitget.com',
      certified: true,
      pro: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: { cancelOrder: ['clientOrderId', 'clientOid'] },
      },
      listRules,
      has: {
        ...supports(`
          spot margin swap future addMargin borrowCrossMargin borrowIsolatedMargin cancelAllOrders cancelOrder
          cancelOrders closeAllPositions closePosition createConvertTrade createMarketBuyOrderWithCost
          createOrder createOrders createOrderWithTakeProfitAndStopLoss createPostOnlyOrder
          createStopLimitOrder createStopLossOrder createStopMarketOrder createStopOrder createTakeProfitOrder
          createTrailingPercentOrder createTriggerOrder editOrder fetchBalance fetchBorrowInterest
          fetchCanceledAndClosedOrders fetchCanceledOrders fetchClosedOrders fetchConvertCurrencies
          fetchConvertQuote fetchConvertTradeHistory fetchCrossBorrowRate fetchCurrencies fetchDepositAddress
          fetchDeposits fetchDepositWithdrawFees fetchFundingHistory fetchFundingInterval
          fetchFundingIntervals fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV
          fetchIsolatedBorrowRate fetchLedger fetchLeverage fetchLongShortRatioHistory fetchMarginMode
          fetchMarketLeverageTiers fetchMarkets fetchMarkOHLCV fetchMarkPrice fetchMyLiquidations
          fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder fetchOrderBook fetchPosition
          fetchPositions fetchPositionsHistory fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee
          fetchTradingFees fetchTransfers fetchWithdrawals reduceMargin repayCrossMargin repayIsolatedMargin
          setLeverage setMarginMode setPositionMode transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee fetchPositionHistory'),
        ...lacks(`
          option createDepositAddress createMarketOrderWithCost createMarketSellOrderWithCost
          createReduceOnlyOrder createTrailingAmountOrder fetchAccounts fetchBorrowRateHistories
          fetchBorrowRateHistory fetchConvertTrade fetchCrossBorrowRates fetchDeposit fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchDepositsWithdrawals fetchIsolatedBorrowRates fetchLeverageTiers
          fetchLiquidations fetchLongShortRatio fetchMarginAdjustmentHistory fetchOpenInterestHistory
          fetchOrderBooks fetchOrders fetchOrderTrades fetchPositionMode fetchPositionsRisk
          fetchPremiumIndexOHLCV fetchStatus fetchTransactions fetchTransfer fetchWithdrawAddresses
          fetchWithdrawal setMargin signIn`),
      },
      timeframes,
      urls: {
        api: Object.fromEntries(groups.map((group) => [group, 'https://api.{hostname}'])),
        www: 'https://www.bitget.com',
        doc: 'https://www.bitget.com/api-doc/common/intro',
        fees: 'https://www.bitget.com/fee',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      fees: { spot: { taker: 0.002, maker: 0.002 }, swap: { taker: 0.0006, maker: 0.0004 } },
      commonCurrencies: {
        APX: 'AstroPepeX',
        DEGEN: 'DegenReborn',
        EVA: 'Evadore',
        JADE: 'Jade Protocol',
        OMNI: 'omni',
        TONCOIN: 'TON',
      },
      options,
      features,
      exceptions: { exact: { ...errorCodes, ...errorTexts }, broad: {} },
    });
  }

  /** Demo trading has the same address and differs by a header. */
  override setSandboxMode(enabled: boolean): void {
    this.options.sandboxMode = enabled;
    if (!enabled) delete this.options.sandbox;
  }

  override enableDemoTrading(enabled: boolean): void {
    this.setSandboxMode(enabled);
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(path: string, [access, group]: string[], method = 'GET', params: Params = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const endpoint = `/api/${filledPath}`;
    const url = this.implodeHostname(this.urls.api[group!]) + endpoint;
    const demoHeaders = this.demoHeaders(path, params);
    if (access === 'public') return { url: this.withQuery(url, fields), method, headers: demoHeaders };

    this.checkRequiredCredentials();
    const isPost = method === 'POST';
    const body = isPost ? this.json(fields) : undefined;
    const query = isPost ? {} : this.keysort(fields);
    const plainQuery = this.rawencode(query);
    const timestamp = String(this.nonce());
    const payload = timestamp + method + endpoint + (body ?? (plainQuery && `?${plainQuery}`));
    return {
      // Some coins have a dollar sign in their name.
      url: this.withQuery(url, query).replace('%24', '$'),
      method,
      body,
      headers: {
        'ACCESS-KEY': this.apiKey,
        'ACCESS-SIGN': this.hmac(payload, this.secret!, this.sha256, 'base64'),
        'ACCESS-TIMESTAMP': timestamp,
        'ACCESS-PASSPHRASE': this.password,
        ...(this.options.broker && { 'X-CHANNEL-API-CODE': this.options.broker }),
        ...(isPost && { 'Content-Type': 'application/json' }),
        ...demoHeaders,
      },
    };
  }

  private demoHeaders(path: string, params: Params): Dict | undefined {
    const isDemo = this.options.sandboxMode === true || this.options.sandbox === true;
    if (!isDemo || pathsWithoutDemo.has(path)) return undefined;
    return demoProductTypes.has(this.safeString(params, 'productType')) ? {} : { PAPTRADING: '1' };
  }

  override checkResponse(response: Dict, message: string) {
    const text = this.safeString2(response, 'err_msg', 'msg', 'success');
    const code = this.safeString2(response, 'code', 'err_code', SUCCESS);
    if (text === 'success' && code === SUCCESS) return;
    this.throwMatchedException(message, { exact: text, broad: text }, null);
    this.throwMatchedException(message, { exact: code });
  }

  /** The proof where an answer has no id. */
  protected isSuccess(response: Dict): boolean {
    return this.safeString(response, 'code') === SUCCESS;
  }

  /** The payload. An answer without the envelope is its own: the parsers refuse it if it is a web page. */
  protected dataOf(response: unknown): any {
    return this.isDictionary(response) ? response.data : response;
  }

  /**
   * The records of a payload that is a list, or that holds one under one of the keys. Beside it stands the cursor of
   * the next page: each record takes it along, for some may be sorted out.
   */
  protected listOf(response: unknown, ...keys: string[]): Dict[] {
    const data = this.dataOf(response);
    if (!this.isDictionary(data)) return this.recordsOf(data);
    const cursors = Object.fromEntries(cursorKeys.filter((key) => data[key]).map((key) => [key, data[key]]));
    return this.recordsOf(this.safeListN(data, keys)).map((raw) => ({ ...raw, ...cursors }));
  }

  protected firstOf(response: unknown): Dict {
    return this.recordOf(this.dataOf(response));
  }

  /** The exchange's own word "crossed" counts as "cross". */
  override handleMarginModeAndParams(
    methodName: string,
    params: Dict = {},
    defaultValue?: string,
  ): [Str, Dict] {
    const [mode, query] = super.handleMarginModeAndParams(methodName, params, defaultValue);
    if (mode === undefined || mode === 'isolated') return [mode, query];
    if (mode === 'cross' || mode === 'crossed') return ['cross', query];
    throw new BadRequest(`${this.id} marginMode must be either cross or isolated, not ${mode}`);
  }

  /** The product type that the parameters name, else that of the market, else that of the sub-type. */
  handleProductTypeAndParams(market?: Market, params: Dict = {}): [productType: string, params: Dict] {
    const [subType, rest] = this.handleSubTypeAndParams('handleProductTypeAndParams', undefined, params);
    const given = this.safeString2(rest, 'productType', 'category');
    const query = this.omit(rest, 'productType', 'category');
    if (given !== undefined) return [given, query];
    if (market?.spot) {
      const [marginMode, others] = this.handleMarginModeAndParams('handleProductTypeAndParams', query);
      return [marginMode === undefined ? 'SPOT' : 'MARGIN', others];
    }
    if (market) return [this.safeString(productTypesBySettle, market.settle ?? '', 'COIN-FUTURES'), query];
    if (subType !== undefined) return [subType === 'linear' ? 'USDT-FUTURES' : 'COIN-FUTURES', query];
    throw new ArgumentsRequired(
      `${this.id} requires a productType param, one of "USDT-FUTURES", "USDC-FUTURES", "COIN-FUTURES", "SUSDT-FUTURES", "SUSDC-FUTURES", "SCOIN-FUTURES" or for uta only "SPOT"`,
    );
  }

  protected routeOf(methodName: string, market: Market | undefined, params: Dict, usualMode?: string): Route {
    const [isUta, afterUta] = this.handleOptionAndParams(params, methodName, 'uta', false);
    const [marginMode] = this.handleMarginModeAndParams(methodName, afterUta, usualMode);
    const [productType, rest] = this.handleProductTypeAndParams(market, afterUta);
    const category = productType === 'SPOT' && marginMode !== undefined ? 'MARGIN' : productType;
    const query = this.omit(rest, 'marginMode', 'defaultMarginMode');
    return { isUta, marginMode, productType, category, query };
  }

  /** The same for operations whose market type the parameter `type` may choose. */
  protected typedRouteOf(
    methodName: string,
    market: Market | undefined,
    params: Dict,
  ): Route & { type: string } {
    const [type, rest] = this.handleMarketTypeAndParams(methodName, market, params);
    const route = this.routeOf(methodName, market, rest);
    if (!route.isUta || this.safeString2(params, 'defaultType', 'type') !== 'spot') return { type, ...route };
    return { type, ...this.routeOf(methodName, market, { category: 'SPOT', ...rest }) };
  }

  override historyRuleOf(method: string, subject: Str, params: Dict): ListRule {
    // Closed and cancelled orders are picked out of one list.
    const isOfEndedOrders = method === 'fetchClosedOrders' || method === 'fetchCanceledOrders';
    const operation = isOfEndedOrders ? 'fetchCanceledAndClosedOrders' : method;
    const rules = historyRules[operation];
    if (rules === undefined) return super.historyRuleOf(method, subject, params);
    const [isUta] = this.handleOptionAndParams(params, operation, 'uta', false);
    if (isUta && rules.uta) return this.ruleOfWaiting(rules.uta, params);
    const symbol = method === 'fetchLedger' ? params.symbol : subject;
    const [type] = this.handleMarketTypeAndParams(operation, undefined, params);
    const isSpot = rules.spot && (symbol ? !String(symbol).includes(':') : type === 'spot');
    if (!isSpot) return this.ruleOfWaiting(rules.contract!, params);
    const [marginMode] = this.handleMarginModeAndParams(operation, params);
    return this.ruleOfWaiting((marginMode && rules.margin) || rules.spot!, params);
  }

  /** Only of the orders that do not wait is it told how long they are kept. */
  private ruleOfWaiting(rule: ListRule, params: Dict): ListRule {
    const [isTrigger, { trailing, planType }] = this.handleTriggerAndParams(params);
    return isTrigger || trailing || planType ? { ...rule, kept: undefined } : rule;
  }

  /** The field of a record that tells where the next page begins, and the field that asks for that page. */
  protected cursorFieldsOf({ isUta, marginMode }: Route, isSpot: boolean): [received: string, sent: string] {
    if (isUta) return ['cursor', 'cursor'];
    if (!isSpot) return ['endId', 'idLessThan'];
    return [marginMode === undefined ? 'oldestId' : 'minId', 'idLessThan'];
  }

  /** Beside the lists of the classic spot account stands no cursor: the next page begins at the oldest id of a page. */
  protected markOldest(records: Dict[], idKey: string): Dict[] {
    const [first, last] = [records[0], records.at(-1)].map((raw) => this.safeString(raw, idKey));
    return this.withPageCursor(records, 'oldestId', Precise.stringLt(first, last) ? first : last);
  }

  /** Where a list begins that needs a start: at `since`, else 90 days before its end. */
  protected startOf(since: Int, params: Dict): number {
    const end = this.safeIntegerN(params, ['until', 'till', 'endTime'], this.milliseconds());
    return since ?? end - NINETY_DAYS_MS;
  }

  /** Spot and perpetual share their id: the given market decides, else the record's category, else the usual kind. */
  protected marketOfRecord(raw: Dict, market: Market | undefined, usualKind: 'spot' | 'contract'): Market {
    const kind = market?.type ?? this.kindOfRecord(raw) ?? usualKind;
    return this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, kind);
  }

  /** Of a list that the unified account gives for all markets, what does not say that it is of another one. */
  protected recordsOfMarket(records: Dict[], market: Market | undefined): Dict[] {
    if (market === undefined) return records;
    const kind = market.spot ? 'spot' : 'contract';
    return records.filter(
      (raw) =>
        (this.safeText(raw, 'symbol') ?? market.id) === market.id &&
        (this.kindOfRecord(raw) ?? kind) === kind,
    );
  }

  /** What the exchange itself settles or repays has a side of its own, such as "liquidation_buy". */
  protected sideOf(raw: Dict): Str {
    const side = this.safeString(raw, 'side');
    return side?.match(/buy|sell/i)?.[0].toLowerCase() ?? side;
  }

  protected kindOfRecord(raw: Dict): 'spot' | 'contract' | undefined {
    const category = this.safeStringUpper(raw, 'category');
    if (!category) return undefined;
    return category === 'SPOT' || category === 'MARGIN' ? 'spot' : 'contract';
  }
}
