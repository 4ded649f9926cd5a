import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadSymbol } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { fees, options } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface XtApi extends Endpoints<typeof api> {}
export class XtApi extends Exchange {}

/** A family of endpoints, as it stands in the names of their operations. */
export type ContractFamily = 'Linear' | 'Inverse';
export type Family = 'Spot' | ContractFamily;
export type Kind = 'spot' | 'contract';

const timeframes = '1m 5m 15m 30m 1h 2h 4h 6h 8h 1d 3d 1w 1M'.split(' ');

/** Where a list is paged by the ids of its records. */
const byId = (cursor: string, from = 'id') => ({ turns: { cursor, from } });

/** It is not said whether they are chosen by their creation or their last change. */
const pastOrders = { most: 100, picks: 'since until', days: Infinity, ofChanges: true };

/** Of a span of time the exchange gives the newest records; some lists have no fields for times. */
const listRules = {
  fetchCanceledOrders: pastOrders,
  fetchClosedOrders: pastOrders,
  fetchDeposits: { most: 200, picks: 'since', days: Infinity, ...byId('fromId') },
  fetchFundingHistory: { most: 100, picks: 'since until', days: Infinity, ...byId('id') },
  fetchFundingRateHistory: { most: 200, picks: 'since until', ...byId('id') },
  fetchLedger: { most: 100, picks: 'code since until', days: Infinity, ...byId('id') },
  fetchMyTrades: { most: 100, picks: 'since until', days: Infinity },
  fetchOrders: pastOrders,
  fetchOrdersByStatus: { most: 100, picks: 'since until' },
  fetchTrades: { most: 1000, picks: 'since until', ...byId('fromId', 'i') },
  fetchWithdrawals: { most: 200, picks: 'since', days: Infinity, ...byId('fromId') },
};

/** The field that names this library, by the path of a new order. */
const tagFields = {
  '/v4/order': 'media',
  '/future/trade/v1/order/create': 'clientMedia',
  '/future/trade/v1/order/create-batch': 'clientMedia',
  '/future/trade/v1/entrust/create-plan': 'clientMedia',
  '/future/trade/v1/entrust/create-profit': 'clientMedia',
};

const pathsWithoutBody = new Set(['order/{orderId}', 'ws-token']);

/** First link: description, signing, errors, and the choice of a family of endpoints. */
export class XtCore extends XtApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'xt',
      name: 'XT',
      countries: ['SC'],
      version: 'v4',
      rateLimit: 100,
      // Balances of contracts and what has changed them.
      rateLimits: [{ of: /future\/user\/v1\/balance\//, most: 3, per: 1000 }],
      pro: true,
      orderRules: { types: 'any', cancelsTriggersApart: true },
      listRules,
      has: {
        ...supports(`
          spot margin swap future addMargin cancelAllOrders cancelOrder cancelOrders
          createMarketBuyOrderWithCost createOrder createReduceOnlyOrder editOrder fetchBalance fetchBidsAsks
          fetchCanceledOrders fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits
          fetchFundingHistory fetchFundingInterval fetchFundingRate fetchFundingRateHistory fetchLedger
          fetchLeverageTiers fetchMarketLeverageTiers fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrders fetchOrdersByStatus fetchPosition fetchPositions fetchTicker
          fetchTickers fetchTime fetchTrades fetchWithdrawals reduceMargin setLeverage setMarginMode transfer
          withdraw`),
        ...lacks(`
          CORS option borrowMargin createDepositAddress createMarketSellOrderWithCost createPostOnlyOrder
          fetchAccounts fetchAllGreeks fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories
          fetchBorrowRateHistory fetchBorrowRatesPerSymbol fetchDeposit fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchDepositWithdrawals fetchDepositWithdrawFee
          fetchDepositWithdrawFees fetchFundingIntervals fetchFundingRates fetchGreeks fetchIndexOHLCV
          fetchL3OrderBook fetchLedgerEntry fetchLeverage fetchMarkOHLCV fetchOpenInterest
          fetchOpenInterestHistory fetchOption fetchOptionChain fetchOrderBooks fetchOrderTrades
          fetchPremiumIndexOHLCV fetchSettlementHistory fetchStatus fetchTradingFee fetchTradingFees
          fetchTradingLimits fetchTransactionFee fetchTransactionFees fetchTransactions fetchTransfer
          fetchTransfers fetchVolatilityHistory fetchWithdrawal fetchWithdrawalWhitelist repayMargin setMargin
          setPositionMode signIn`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: {
          spot: 'https://sapi.xt.com',
          linear: 'https://fapi.xt.com',
          inverse: 'https://dapi.xt.com',
          user: 'https://api.xt.com',
        },
        www: 'https://www.xt.com',
        doc: ['https://doc.xt.com', 'https://github.com/xtpub/api-doc'],
        fees: 'https://www.xt.com/en/rate',
      },
      api,
      fees,
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(path: string, [access, family]: string[], method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const isContract = family === 'linear' || family === 'inverse';
    const prefix = isContract ? '' : `/${this.version}${access === 'public' ? '/public' : ''}`;
    const endpoint = `${prefix}/${filledPath}`;
    const url = this.urls.api[family!] + endpoint;
    const sorted = this.keysort(fields);
    const headers = { 'Content-Type': 'application/json' };
    if (access === 'public') return { url: this.withQuery(url, sorted), method, headers };

    this.checkRequiredCredentials();
    const hasBody = method === 'PUT' || (method !== 'GET' && !pathsWithoutBody.has(path));
    const tagField = this.safeString(tagFields, endpoint);
    const body = hasBody ? this.json({ ...fields, ...(tagField && { [tagField]: 'MARLIX' }) }) : undefined;
    const recvWindow = this.safeString(fields, 'recvWindow') ?? this.safeString(this.options, 'recvWindow');
    const signedHeaders = this.keysort({
      'validate-appkey': this.apiKey,
      'validate-timestamp': String(this.nonce()),
      ...(!isContract && { 'validate-algorithms': 'HmacSHA256', 'validate-recvwindow': recvWindow }),
    });
    // Spot signs its method, and its query as it reads before it is encoded.
    const request = isContract
      ? [endpoint, body ?? this.urlencode(sorted)]
      : [method, endpoint, body ?? this.rawencode(sorted)];
    const payload = [this.rawencode(signedHeaders), ...request].filter(Boolean).join('#');
    return {
      url: hasBody ? url : this.withQuery(url, sorted),
      method,
      body,
      headers: {
        ...headers,
        ...signedHeaders,
        'validate-signature': this.hmac(payload, this.secret!, this.sha256),
      },
    };
  }

  override checkResponse(response: Dict, message: string) {
    if ((this.verdictOf(response) ?? 'SUCCESS') === 'SUCCESS') return;
    this.throwMatchedException(message, {
      exact: this.safeText(response.error, 'code') ?? this.safeString(response, 'mc'),
      broad: this.safeText(response.error, 'msg') ?? this.safeString(response, 'msgInfo'),
    });
  }

  private verdictOf(response: Dict): Str {
    return this.safeStringUpper2(response, 'msgInfo', 'mc');
  }

  /** The proof of what has no id. */
  protected isConfirmed(response: Dict): boolean {
    return this.verdictOf(response) === 'SUCCESS' && response.result !== false;
  }

  protected resultOf(response: unknown): any {
    return this.recordOf(response).result;
  }

  /** The records of a list that comes in pages. */
  protected pageOf(response: unknown): Dict[] {
    return this.safeRecords(this.resultOf(response), 'items');
  }

  protected familyOfMarket(market: Market): Family {
    return market.linear ? 'Linear' : market.inverse ? 'Inverse' : 'Spot';
  }

  /** For operations on spot and contracts. These share their market ids, so spot that is asked for stays spot. */
  protected familyOf(methodName: string, market: Market | undefined, params: Dict): [Family, Dict] {
    const [type, afterType] = this.handleMarketTypeAndParams(methodName, market, params);
    const [subType, query] = this.handleSubTypeAndParams(methodName, market, afterType);
    if (market ? market.spot : params.type === 'spot' && !params.subType) return ['Spot', query];
    if (subType === 'inverse') return ['Inverse', query];
    return [subType === 'linear' || type === 'swap' || type === 'future' ? 'Linear' : 'Spot', query];
  }

  /** The request with all its terms. Contracts are told the end of a range only where a whole history is read. */
  protected withEnd(family: Family, terms: Dict, params: Dict): Dict {
    if (family !== 'Spot' && !this.isPartOfHistory(params)) return { ...terms, ...params };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    return { ...request, ...query };
  }

  /** For operations that only contracts have. */
  protected contractFamilyOf(
    methodName: string,
    market: Market | undefined,
    params: Dict,
  ): [ContractFamily, Dict] {
    if (market?.spot) throw new BadSymbol(`${this.id} ${methodName}() supports contract markets only`);
    const [subType, query] = this.handleSubTypeAndParams(methodName, market, params);
    return [subType === 'inverse' ? 'Inverse' : 'Linear', query];
  }

  /** The market of an id. Without a given market, a record that has one of the keys is of spot. */
  protected marketOfRecord(id: Str, market: Market | undefined, raw: Dict, spotKeys: string[]): Market {
    const isSpot = market?.spot ?? spotKeys.some((key) => raw[key] !== undefined);
    return this.safeMarket(id, market, '_', isSpot ? 'spot' : 'contract');
  }

  /** Spot and contracts share their ids: one of the other kind is not meant, even if only that is listed. */
  protected marketOfKind(id: Str, kind: Kind, market?: Market, delimiter?: Str): Market {
    const found = this.safeMarket(id, market, delimiter, kind);
    if (!id || market || found[kind]) return found;
    const own = found.type === undefined ? found : this.safeMarketStructure({ symbol: id });
    // Nobody knows the size of a contract that is not listed.
    return kind === 'contract' ? { ...own, contract: true } : own;
  }
}
