/*
 * Builds the exchange's description, signs its requests and turns refused answers into errors. The
 * description joins the endpoint, option, feature and error tables with the list rules above the
 * classes, and later steps read it back: hostOf takes hosts from it, checkResponse the table of
 * HTTP errors. A request goes through sign, which finds the host, tags an order, fills the path
 * and then signs private calls. An answer goes through handleErrors and checkResponse, where the
 * envelope is checked before the code, and the code before the single refusals of a batch.
 */
import { emulates, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import { checkEnvelope, checkOrderOfRefusal, signInQuery, timeframes } from '../../protocols/htx/spot.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { options } from './options.ts';

const spotHost = 'api.huobi.pro';
const linearStatusHost = 'status-linear-swap.huobigroup.com';

/** The names of client ids, as the spot and the contract endpoints write them. */
export const idParameters = {
  cancelOrder: ['clientOrderId', 'client-order-id', 'client_order_id', 'algo_client_order_id'],
  cancelOrders: [
    'clientOrderIds',
    'client-order-ids',
    'client_order_ids',
    'clientOrderId',
    'client-order-id',
    'client_order_id',
  ],
};

/** Pages go on from a record. */
const turns = { cursor: 'from', from: 'id' };
/**
 * One object serves fetchOrders, fetchClosedOrders and fetchCanceledOrders, so a change here
 * reaches all three. historyRuleOf copies a rule before adapting it, which keeps the shared object
 * intact.
 */
const orders = { most: 100, picks: 'since', days: 2, kept: 180, turns };
/** They know no times, but can be read from the first one on. */
const payments = {
  most: 500,
  picks: 'since until',
  turns: { ...turns, isOnward: true },
  using: { direct: 'prev', from: undefined },
};

/** Of the records since a time, the exchange gives the newest. */
const listRules = {
  fetchTrades: { most: 2000, picks: 'since until' },
  // The exchange chooses by the time of the trade, which is a little earlier than that of its record.
  fetchMyTrades: { most: 500, picks: 'since', days: 2, kept: 120, unit: 1000, turns },
  fetchOrders: orders,
  fetchClosedOrders: orders,
  fetchCanceledOrders: orders,
  // All pages are read.
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchDeposits: payments,
  fetchWithdrawals: payments,
  fetchLedger: {
    most: 500,
    picks: 'since',
    days: 10,
    kept: 180,
    turns: { cursor: 'fromId', from: 'nextId' },
  },
  fetchBorrowInterest: { most: 100, picks: 'since until' },
  // Those of linear contracts come whole.
  fetchFundingHistory: { page: Infinity },
  fetchFundingRateHistory: { usual: 50, picks: 'since until', days: Infinity },
  fetchOpenInterestHistory: { most: 200, picks: 'since until' },
  fetchSettlementHistory: { most: 50, picks: 'since' },
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface HtxApi extends Endpoints<typeof api> {}
/**
 * The class merges with the interface of the same name, so both names must stay equal. The
 * compiler takes the endpoint operations on trust from the table's type; they have to exist at run
 * time by other means.
 */
export class HtxApi extends Exchange {}

/** The kinds of markets that the exchange serves through interfaces of their own. */
export type Family = 'spot' | 'linear' | 'inverseSwap' | 'inverseFuture';

/** Description, signing and errors. */
export class HtxCore extends HtxApi {
  /**
   * Merges into the base description in depth, so a nested key given here replaces only its
   * counterpart and leaves its neighbours standing.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'htx',
      name: 'HTX',
      countries: ['CN'],
      version: 'v1',
      rateLimit: 100,
      rollingWindowSize: 2000,
      userAgent: this.userAgents.chrome100,
      certified: true,
      pro: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        positionParameters: ['position_side', 'hedged'],
        idParameters,
      },
      listRules,
      listPlaces: ['from'],
      has: {
        ...supports(`
          spot margin swap future borrowCrossMargin borrowIsolatedMargin cancelAllOrders cancelAllOrdersAfter
          cancelOrder cancelOrders closePosition createMarketBuyOrderWithCost createOrder createOrders
          createStopLimitOrder createStopLossOrder createStopMarketOrder createStopOrder createTakeProfitOrder
          createTrailingPercentOrder createTriggerOrder fetchAccounts fetchBalance fetchBorrowInterest
          fetchCanceledOrders fetchClosedOrders fetchCurrencies fetchDepositAddress
          fetchDepositAddressesByNetwork fetchDeposits fetchDepositWithdrawFees fetchFundingHistory
          fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV fetchIsolatedBorrowRates
          fetchLastPrices fetchLedger fetchLeverageTiers fetchLiquidations fetchMarkets fetchMarkOHLCV
          fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenInterestHistory fetchOpenInterests
          fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchOrderTrades fetchPosition
          fetchPositionADLRank fetchPositions fetchPositionsADLRank fetchPremiumIndexOHLCV
          fetchSettlementHistory fetchStatus
          fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee
          fetchTradingLimits fetchTransfers fetchWithdrawAddresses fetchWithdrawals repayCrossMargin
          repayIsolatedMargin setLeverage setPositionMode transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee', 'fetchMarketLeverageTiers'),
      },
      timeframes,
      hostname: spotHost,
      urls: {
        hostnames: {
          spot: spotHost,
          contract: 'api.hbdm.com',
          status: {
            spot: 'status.huobigroup.com',
            future: { inverse: 'status-dm.huobigroup.com', linear: linearStatusHost },
            swap: { inverse: 'status-swap.huobigroup.com', linear: linearStatusHost },
          },
        },
        api: {
          status: 'https://{hostname}',
          contract: 'https://{hostname}',
          spot: 'https://{hostname}',
          public: 'https://{hostname}',
          private: 'https://{hostname}',
          v2Public: 'https://{hostname}',
          v2Private: 'https://{hostname}',
        },
        www: 'https://www.htx.com',
        doc: 'https://www.htx.com/en-us/opend/newApiPages/',
      },
      api,
      fees: { trading: { feeSide: 'get', tierBased: false, percentage: true, maker: 0.002, taker: 0.002 } },
      commonCurrencies: {
        NGL: 'GFNGL',
        GET: 'THEMIS',
        GTC: 'GAMECOM',
        HIT: 'HITCHAIN',
        PNT: 'PENTA',
        SBTC: 'SUPERBITCOIN',
        SOUL: 'SOULSAVER',
        BIFI: 'BITCOINFILE',
        FUD: 'FTX Users Debt',
      },
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /** Contracts have lists of their own. Inverse ones are read by the number of the page, or know no times at all. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    // 'BTC/USD:BTC-240628' splits into BTC, USD, BTC and 240628, of which the second and third are
    // kept. A spot symbol such as 'BTC/USDT' has no third part, and a missing symbol gives an
    // empty list; both leave settle undefined and keep the general rule.
    const [, quote, settle] = symbol?.split(/[/:-]/) ?? [];
    if (settle === undefined) return rule;
    // A contract settled in its quote currency is linear: 'BTC/USDT:USDT' compares USDT with USDT.
    // 'BTC/USD:BTC' compares BTC with USD and is inverse.
    const isInverse = settle !== quote;
    // The rules returned for inverse contracts replace the general one entirely. Limits such as
    // most or picks do not carry over from listRules.
    if (isInverse && method === 'fetchFundingRateHistory') return { turns: { page: 'page_index' } };
    if (isInverse && method === 'fetchSettlementHistory') {
      return { days: 90, kept: 90, turns: { page: 'page_index' } };
    }
    if (isInverse && method === 'fetchFundingHistory') {
      return {
        days: 2,
        kept: 90,
        page: 50,
        turns: { cursor: 'from_id', from: 'query_id' },
        using: { direct: 'next' },
      };
    }
    // Only rules that already have a kept value are narrowed: one with 180 goes out with 90 and a
    // page of 100, its other fields unchanged. Rules without kept pass through as they are.
    return rule.kept === undefined ? rule : { ...rule, page: 100, kept: 90 };
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  /**
   * Accepts two forms of group. A string such as 'v2Private' names service and access at once, and
   * its version is put before the path. An array holds service, access and then the kinds of
   * market, and its path gets no version prefix.
   */
  override sign(
    path: string,
    group: string | string[] = 'public',
    method = 'GET',
    params: any = {},
  ): SignedRequest {
    const isNested = Array.isArray(group);
    // The pattern ignores case and looks at the end, so 'private' and 'v2Private' both count as
    // private, and any other string as public.
    const [service, access] = isNested ? group : [group, /private$/i.test(group) ? 'private' : 'public'];
    const host = this.hostOf(group);
    // Must come before resolvePath: tagOrder writes into params, and only what is there by then
    // can become part of the fields that are signed.
    if (isNested && access === 'private' && method === 'POST') this.tagOrder(path, params);
    const [filledPath, fields] = this.resolvePath(path, params);
    const prefix = isNested ? '' : service!.startsWith('v2') ? '/v2' : `/${this.version}`;
    const fullPath = `${prefix}/${filledPath}`;
    // The same fullPath goes into the address and into the signature, so the signed path cannot
    // drift from the one requested.
    const url = this.urls.api[service!].replace('{hostname}', host) + fullPath;
    // Public requests leave unsigned. Fields given as an array have no names to put in a query, so
    // they are dropped.
    if (access === 'public') return { url: this.withQuery(url, Array.isArray(fields) ? {} : fields), method };
    return signInQuery(this, { method, url, host, path: fullPath, fields, timestamp: this.nonce() });
  }

  /**
   * Walks down the nested table of hosts, skipping the access entry of the group. For status,
   * public, future, linear it steps from the status table to its future entry and ends at
   * linearStatusHost.
   */
  private hostOf(group: string | string[]): string {
    if (!Array.isArray(group)) return this.hostname!;
    const [service, , ...marketKind] = group;
    let host = this.urls.hostnames[service!];
    // A kind without an entry of its own leaves the host as it was, so a service with a single
    // host can be asked with any kinds.
    for (const kind of marketKind) host = this.safeValue(host, kind, host);
    return host;
  }

  /** Names the broker in a single order; a repetition of the request keeps the order's id. */
  private tagOrder(path: string, params: any): void {
    // A batch arrives as an array and is left untouched; named properties set on it would not
    // belong to any one order.
    if (Array.isArray(params)) return;
    if (path.endsWith('order') && !path.includes('cancel')) params.channel_code ??= this.brokerId();
    else if (path.endsWith('orders/place')) params['client-order-id'] ??= this.brokerId() + this.uuid();
  }

  protected brokerId(): string {
    return this.safeString(this.options.broker, 'id', 'CD84884dce');
  }

  /**
   * Linear is tested before future, so linear swaps and linear futures share one family, while
   * inverse contracts are split in two.
   */
  protected familyOf(market: Market): Family {
    if (!market.contract) return 'spot';
    if (market.linear) return 'linear';
    return market.future ? 'inverseFuture' : 'inverseSwap';
  }

  /**
   * The check by address runs ahead of the base handling, so an error it throws takes precedence
   * over the general ones.
   */
  override handleErrors(...answer: Parameters<HtxApi['handleErrors']>) {
    const [, , url, , , body, response] = answer;
    checkOrderOfRefusal(url, response, `${this.id} ${body}`);
    return super.handleErrors(...answer);
  }

  /** What the error tables are asked for; a text tells more than a code that has several meanings. */
  protected reasonsOf(refusal: Dict) {
    const text = this.safeString2(refusal, 'err_msg', 'message');
    return { broad: text, exact: [this.safeString2(refusal, 'err_code', 'code'), text] };
  }

  /**
   * Looks at the answer in layers: first the envelope, then a code other than 200, and last the
   * refusals inside data. An answer without a code skips the second layer.
   */
  override checkResponse(response: Dict, message: string, httpCode: number) {
    checkEnvelope(this, response, message);
    const code = this.safeString(response, 'code');
    if (code !== undefined && code !== '200') {
      // ExchangeError is the fallback only where the HTTP status has no error class of its own in
      // httpExceptions; otherwise null is handed over in its place.
      const hasStatusError = this.safeValue(this.httpExceptions, httpCode) !== undefined;
      this.throwMatchedException(message, this.reasonsOf(response), hasStatusError ? null : ExchangeError);
    }
    // What was accepted of a batch must come back, so that the caller knows of it.
    const data = this.safeDict(response, 'data');
    // Where data is no dictionary this list is empty, so refusal stays undefined and the method
    // returns before data is read again.
    const refusals: Dict[] = this.safeList(data, 'errors', []);
    // The refusal of one order must not hide that another may have been placed.
    const refusal = refusals.find((raw) => this.statusOfRefusal(raw) === undefined) ?? refusals[0];
    // Throws only if there is a refusal and nothing was accepted. One refusal beside an empty
    // success list throws; the same refusal beside one accepted id returns quietly. A non-empty
    // text in successes also counts as accepted.
    if (refusal === undefined || !this.isEmpty(data!.success) || data!.successes) return;
    this.throwMatchedException(message, this.reasonsOf(refusal));
  }
}
