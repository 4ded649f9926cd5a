import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict } from '../../base/records.ts';
import { safeNumber } from '../../base/support/index.ts';
import { readingsApart } from '../../protocols/binance/rateLimits.ts';
import { checkCodeAndMessage, checkStatusAndFilters } from '../../protocols/binance/refusals.ts';
import {
  carriesQueryInUrl,
  keyHeader,
  signedQueryRequest,
  streamKeyRequest,
  withTimeWindow,
} from '../../protocols/binance/signature.ts';
import { api } from './endpoints.ts';
import { engineRefusals, exceptions } from './errors.ts';
import { features } from './features.ts';
import { fees, options } from './options.ts';
import { urls } from './urls.ts';

/** BTC-241227-60000-C, or BTC/USDT:USDT-241227-60000-C */
export const optionName = /^([^/-]+)(?:\/[^-]*)?-(\d{6})-([^-]+)-([CP])$/;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BinanceApi extends Endpoints<typeof api> {}
export class BinanceApi extends Exchange {}

export type EndpointName = keyof Endpoints<typeof api>;

const timeframes = '1s 1m 3m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 3d 1w 1M'.split(' ');

const FIVE_MINUTES = 300_000;

/** Of the longer lists of funding rates, a hundred may go where 500 others would. */
const fundingWeight = ({ params }: PacedRequest) => (safeNumber(params, 'limit', 0) > 200 ? 5 : 1);

/** What the exchange counts beside the weight of all requests, or so heavily that no order shall wait for it. */
const rateLimits: RateLimit[] = [
  { of: /^GET sapi fiat\/orders$/, apart: true },
  { of: /^GET [fd]apiPublic historicalTrades$/, most: 6, per: 60_000, apart: true },
  { of: /^GET fapiPublic funding(Rate|Info)$/, most: 500, per: FIVE_MINUTES, weight: fundingWeight },
  { of: /^GET fapiData /, most: 1000, per: FIVE_MINUTES },
  readingsApart(/^[fd]apiP/),
];

/** Whose error table holds, by the first letters of a group's name; for all others that of spot. */
const errorFamilies: Dict = { fapi: 'linear', dapi: 'inverse', eapi: 'option', papi: 'portfolioMargin' };

const signedGroups = /^(private|sapi|papi)|Private/;
const openEndpoints = new Set(['sapi system/status', 'papi ping']);
const streamKeyPaths = new Set(['userDataStream', 'listenKey', 'userListenToken', 'margin/listen-key']);

/** The endpoints that check the signature against values as they stand. */
const unencodedPaths = /sub-account|staking|simple-earn|^batchOrders$|^capital\/withdraw\/apply$/;
/** Even there, the first four would end a value or read as something else. */
const unfitForBody = /[&+%#]|[^!-~]/gu;
/** In an address the others are encoded on the way, after the text was signed. */
const unfitForUrl = /[&+%#"'<>]|[^!-~]/gu;

/** An Ed25519 key file is never longer, an RSA one never as short. */
const LONGEST_ED25519_KEY = 120;

// How whole histories are read.
const payments = { days: 89, turns: { offset: 'offset' } };
const incomes = { days: 200 };
const lastMonth = { days: Infinity, kept: 30 };

/** First link: description, host sets, signing and errors. */
export class BinanceCore extends BinanceApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'binance',
      name: 'Binance',
      countries: [],
      rateLimit: 50,
      rollingWindowSize: 60000,
      rateLimits,
      certified: true,
      pro: true,
      optionName,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        // Else the default type "margin" would send the order to the margin account.
        overrulingTypes: ['spot'],
        idParameters: {
          cancelOrder: ['clientOrderId', 'origClientOrderId', 'newClientStrategyId', 'clientAlgoId'],
          cancelOrders: ['clientOrderIds', 'origClientOrderIdList'],
        },
      },
      listRules: {
        fetchBorrowInterest: { most: 100, asksMost: true, days: 30, turns: { page: 'current' } },
        fetchBorrowRateHistory: { page: 93, days: 29 },
        fetchCanceledAndClosedOrders: { most: 1000, picks: 'kind' },
        fetchCanceledOrders: { most: 1000, picks: 'kind' },
        fetchClosedOrders: { most: 1000, picks: 'kind' },
        fetchConvertTradeHistory: { most: 1000, picks: 'code', days: 30 },
        // Deposits and withdrawals come newest first, also from a start on.
        fetchDeposits: { most: 1000, picks: 'since', ...payments },
        fetchFundingHistory: { most: 1000, ...incomes },
        fetchFundingRateHistory: { most: 1000, days: Infinity },
        fetchLedger: { most: 1000, picks: 'code', ...incomes },
        fetchLongShortRatioHistory: { most: 500, ...lastMonth },
        fetchMyDustTrades: { days: 90 },
        fetchMyLiquidations: { most: 100, picks: 'symbol' },
        fetchMySettlementHistory: { most: 1000, days: Infinity },
        fetchMyTrades: { most: 1000 },
        fetchOpenInterestHistory: { most: 500, ...lastMonth },
        fetchOrders: { most: 1000 },
        fetchOrderTrades: { most: 1000 },
        fetchSettlementHistory: { most: 100, picks: 'symbol' },
        fetchTrades: { most: 1000 },
        fetchTransfers: { most: 100, picks: 'code' },
        fetchWithdrawals: { most: 1000, picks: 'since', ...payments, unit: 1000 },
      },
      listPlaces: ['orderId', 'algoId', 'recordId', 'current'],
      moneyOperations: ['futuresTransfer', 'createGiftCode', 'redeemGiftCode'],
      has: {
        ...supports(`
          spot margin swap future option addMargin borrowCrossMargin borrowIsolatedMargin cancelAllOrders
          cancelOrder cancelOrders createConvertTrade createLimitBuyOrder createLimitSellOrder
          createMarketBuyOrder createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrder
          createMarketSellOrderWithCost createOrder createOrders createPostOnlyOrder createReduceOnlyOrder
          createStopLimitOrder createStopLossOrder createStopOrder createTakeProfitOrder
          createTrailingPercentOrder createTriggerOrder editOrder editOrders fetchADLRank fetchAllGreeks
          fetchBalance fetchBidsAsks fetchBorrowInterest fetchBorrowRateHistory fetchConvertCurrencies
          fetchConvertQuote fetchConvertTrade fetchConvertTradeHistory fetchCrossBorrowRate fetchCurrencies
          fetchDepositAddress fetchDeposits fetchDepositWithdrawFees fetchFundingHistory fetchFundingIntervals
          fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchGreeks fetchIndexOHLCV
          fetchIsolatedBorrowRates fetchLastPrices fetchLedger fetchLedgerEntry fetchLeverages fetchLeverageTiers
          fetchLongShortRatioHistory fetchMarginAdjustmentHistory fetchMarginMode fetchMarginModes fetchMarkets
          fetchMarkOHLCV fetchMarkPrice fetchMarkPrices fetchMyLiquidations fetchMySettlementHistory fetchMyTrades
          fetchOHLCV fetchOpenInterest fetchOpenInterestHistory fetchOpenOrder fetchOpenOrders fetchOption
          fetchOrder fetchOrderBook fetchOrders fetchOrderTrades fetchPosition fetchPositionADLRank
          fetchPositionMode fetchPositions fetchPositionsADLRank fetchPositionsRisk fetchPremiumIndexOHLCV
          fetchSettlementHistory fetchStatus fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee
          fetchTradingFees fetchTransactionFees fetchTransfers fetchWithdrawals reduceMargin repayCrossMargin
          repayIsolatedMargin sandbox setLeverage setMarginMode setPositionMode transfer withdraw`),
        ...emulates(`
          fetchCanceledAndClosedOrders fetchCanceledOrders fetchClosedOrders fetchDepositWithdrawFee
          fetchFundingInterval fetchIsolatedBorrowRate fetchLeverage fetchMarketLeverageTiers fetchTradingLimits
          fetchTransactionFee`),
        ...lacks(`
          closeAllPositions closePosition createDepositAddress createOrderWithTakeProfitAndStopLoss
          createStopMarketOrder fetchBorrowRateHistories fetchClosedOrder fetchCrossBorrowRates fetchDeposit
          fetchDepositAddresses fetchDepositAddressesByNetwork fetchDepositsWithdrawals fetchL3OrderBook
          fetchLiquidations fetchLongShortRatio fetchOptionChain fetchOrderBooks fetchPositionHistory
          fetchPositionsHistory fetchTransactions fetchTransfer fetchUnderlyingAssets fetchVolatilityHistory
          fetchWithdrawAddresses fetchWithdrawal fetchWithdrawalWhitelist setMargin signIn`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls,
      api,
      fees,
      currencies: { BNFCR: this.safeCurrencyStructure({ id: 'BNFCR', code: 'BNFCR', precision: 0.001 }) },
      commonCurrencies: { BCC: 'BCC', YOYO: 'YOYOW' },
      options,
      features,
      exceptions,
    });
  }

  override enableDemoTrading(enabled: boolean): void {
    if (this.isSandboxModeEnabled) {
      throw new NotSupported(
        `${this.id} demo trading is not supported in the sandbox environment. Please check ${this.urls.demoHelp} to see the differences`,
      );
    }
    super.enableDemoTrading(enabled);
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override async request(...call: Parameters<Exchange['request']>): Promise<any> {
    const response = await super.request(...call);
    if (call[1] === 'private') this.options.hasAlreadyAuthenticatedSuccessfully = true;
    return response;
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const baseUrl = this.safeString(this.urls.api, group);
    if (baseUrl === undefined) {
      throw new NotSupported(`${this.id} does not have a testnet/sandbox URL for ${group} endpoints`);
    }
    const isSigned = signedGroups.test(group) && !openEndpoints.has(`${group} ${path}`);
    if (isSigned) this.nameOrders(path, group, method, params);
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.implodeHostname(baseUrl)}/${filledPath}`;
    const isStreamKey = streamKeyPaths.has(path);
    const needsKey = path === 'historicalTrades';
    if (isSigned || isStreamKey || needsKey) this.refuseForeignHost(url, group);
    if (isStreamKey) return streamKeyRequest(this, url, method, fields);
    if (!isSigned) {
      return {
        url: this.withQuery(url, fields),
        method,
        headers: needsKey ? keyHeader(this, path) : headers,
      };
    }
    this.checkRequiredCredentials();
    this.refuseFuturesTestnet(url);
    const query = this.queryText(path, group, method, withTimeWindow(this, fields));
    return signedQueryRequest(this, url, method, query, this.signQuery(query));
  }

  /** The secret is an RSA or Ed25519 key file, whose signatures are Base64, or that of a hexadecimal HMAC. */
  signQuery(query: string): string {
    const secret = this.secret!;
    if (!secret.includes('PRIVATE KEY')) return this.hmac(query, secret, this.sha256);
    // How the lines of a pasted key end must not decide its kind.
    const isRsa = secret.replace(/\s|\\[rn]/g, '').length > LONGEST_ED25519_KEY;
    return this.signWithKey(() =>
      isRsa ? this.rsa(query, secret, this.sha256) : this.eddsa(this.encode(query), secret),
    );
  }

  /** A new client order id, behind the broker's prefix for that kind of market if the options have one. */
  protected generateClientOrderId(kind: string): string {
    return this.safeString(this.options.broker, kind, '') + this.uuid22();
  }

  /** A repetition of the request signs the same parameters again, so its orders keep their ids. */
  private nameOrders(path: string, group: string, method: string, params: Dict): void {
    if (method !== 'POST') return;
    if (path === 'order' || path === 'sor/order') {
      const isSpot = group === 'private' || group.includes('sapi');
      const name = group === 'eapiPrivate' ? 'clientOrderId' : 'newClientOrderId';
      params[name] ??= this.generateClientOrderId(isSpot ? 'spot' : 'future');
    } else if (path === 'batchOrders' && group === 'fapiPrivate' && Array.isArray(params.batchOrders)) {
      params.batchOrders = params.batchOrders.map((order) => ({
        ...order,
        newClientOrderId: order?.newClientOrderId ?? this.generateClientOrderId('future'),
      }));
    }
  }

  private queryText(path: string, group: string, method: string, fields: Dict): string {
    if (group === 'sapi' && path === 'asset/dust') return this.urlencodeWithArrayRepeat(fields);
    if (!unencodedPaths.test(path)) return this.urlencode(fields);
    if (path !== 'batchOrders') return this.unencodedQuery(fields, method);
    if (method === 'DELETE') return this.batchCancelQuery(fields);
    const name = group === 'eapiPrivate' ? 'orders' : 'batchOrders';
    const orders = fields[name] ?? [];
    const text = typeof orders === 'string' ? orders : this.json(orders);
    return this.unencodedQuery({ ...fields, [name]: text }, method);
  }

  private unencodedQuery(fields: Dict, method: string): string {
    const unsafe = carriesQueryInUrl(method) ? unfitForUrl : unfitForBody;
    return Object.entries(fields)
      .map(([name, value]) => this.rawencode({ [name]: value }).replace(unsafe, this.percentEncode))
      .filter((pair) => pair !== '')
      .join('&');
  }

  /** The ids come last, as JSON lists: those of the exchange as numbers, the client's as texts. */
  private batchCancelQuery(fields: Dict): string {
    const {
      orderidlist,
      origClientOrderIdList,
      origclientorderidlist = origClientOrderIdList,
      ...rest
    } = fields;
    const ids = this.itemsOf(orderidlist);
    const clientIds = this.itemsOf(origclientorderidlist).map(String);
    const lists = this.urlencode({
      orderidlist: ids.length > 0 ? `[${ids.join(',')}]` : undefined,
      origclientorderidlist: clientIds.length > 0 ? this.json(clientIds) : undefined,
    });
    return this.unencodedQuery(rest, 'DELETE') + (lists && `&${lists}`);
  }

  /** A separate exchange that takes this description keeps groups whose hosts must never see its keys. */
  private refuseForeignHost(url: string, group: string): void {
    const domain = this.safeString(this.urls, 'foreignDomain');
    const isLive = (this.urls.apiBackup ?? this.urls.apiBackupDemoTrading) === undefined;
    // The host may also stand behind the address of a proxy.
    if (domain === undefined || !isLive || !url.includes(domain)) return;
    throw new NotSupported(
      `${this.id} does not support ${group} endpoints: they belong to ${domain}, which must not get its API key`,
    );
  }

  private refuseFuturesTestnet(url: string): void {
    const { futuresTestnetHost, futuresTestnetNotice } = this.urls;
    const isAllowed = !this.isSandboxModeEnabled || this.options.disableFuturesSandboxWarning === true;
    if (isAllowed || !url.includes(futuresTestnetHost)) return;
    throw new NotSupported(
      `${this.id} testnet/sandbox mode is not supported for futures anymore, please check the deprecation announcement ${futuresTestnetNotice} and consider using the demo trading instead.`,
    );
  }

  /** The error table of the service at this address. Behind a proxy's own address it may stand percent-encoded. */
  getExceptionsByUrl(url: string, kind: 'exact' | 'broad'): Dict {
    const { api: current, apiBackup, apiBackupDemoTrading, test, demo } = this.urls;
    const groups = [current, apiBackup, apiBackupDemoTrading, test, demo].flatMap((set) =>
      this.entriesOf(set),
    );
    const [group] =
      groups.find(([, template]) => {
        if (typeof template !== 'string') return false;
        const baseUrl = this.implodeHostname(template);
        return url.includes(baseUrl) || url.includes(encodeURIComponent(baseUrl));
      }) ?? [];
    if (group === undefined) return {};
    return this.safeDict(this.exceptions[errorFamilies[group.slice(0, 4)] ?? 'spot'], kind, {});
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    body: string,
    response: any,
  ): true | undefined {
    if (this.hasNewOrder(response)) return true;
    try {
      this.checkAnswer(httpCode, reason, url, body, response);
    } catch (error) {
      // Replacing an order begins with its cancel.
      const isOldOneGone = this.safeDict(response, 'data')?.cancelResult === 'SUCCESS';
      throw isOldOneGone ? this.lostOrderError('editOrder', error) : error;
    }
    return undefined;
  }

  /** With the mode "ALLOW_FAILURE", an order is placed although the one that it was to replace could not be cancelled. */
  protected hasNewOrder(response: unknown): boolean {
    return this.safeDict(response, 'data')?.newOrderResult === 'SUCCESS';
  }

  private checkAnswer(httpCode: number, reason: string, url: string, body: string, response: any): void {
    checkStatusAndFilters(this, httpCode, reason, body);
    // A batch of one order fails with that order.
    const soleCode = response?.length === 1 ? this.safeText(response[0], 'code') : undefined;
    if (soleCode === undefined && this.safeValueN(response, ['code', 'msg', 'success']) === undefined) return;
    const exact = this.getExceptionsByUrl(url, 'exact');
    const ownTables = { exact, broad: this.getExceptionsByUrl(url, 'broad') };
    // The replacement of an order fails for the reason of one of its two parts.
    const { newOrderResponse, cancelResponse } = this.safeDict(response, 'data', {});
    const refusedPart = [newOrderResponse, cancelResponse].find((part) => this.safeText(part, 'code'));
    const refusal = refusedPart ?? response;
    if (this.safeText(refusal, 'code') === '-1010') {
      this.throwExactlyMatchedException(engineRefusals, this.safeText(refusal, 'msg'), `${this.id} ${body}`);
    }
    checkCodeAndMessage(this, refusal, body, { ownTables });
    for (const table of [exact, this.exceptions.exact]) {
      this.throwExactlyMatchedException(table, soleCode, `${this.id} ${body}`);
    }
  }
}
