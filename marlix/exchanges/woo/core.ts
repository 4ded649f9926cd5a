/*
 * Describes the exchange to the base class, signs its requests and sorts its failed answers into
 * error classes. The description supplies what the other steps read: sign takes its host from urls
 * and the broker's id from options, and the exception tables serve the matching in checkResponse.
 * A private request takes one time from nonce and uses it both in the signature and in the
 * headers. The classes for markets, orders, funds and margin are built on top of this one.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { PacedRequest } from '../../base/rateLimits.ts';
import type { Dict } from '../../base/records.ts';
import { commonCost, rateLimits } from '../../protocols/woo/rateLimits.ts';
import { withRowRecords, type RowRecords } from '../../protocols/woo/records.ts';
import { clientIdNames, isSuccess, timeframes } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';

/** Gives this exchange's endpoint operations and the shared parsers their types. */
export interface WooApi extends Endpoints<typeof api>, RowRecords {}
/**
 * The interface of the same name merges with this class, so calls such as v3PrivateGetAccountInfo
 * have types. The merge adds nothing at run time.
 */
export class WooApi extends withRowRecords(Exchange) {}

/** The field for the broker's id, by the path of a new order. */
const brokerFields = { 'trade/order': 'broker_id', 'trade/algoOrder': 'brokerId' };

/** From a start on, the newest records may come first. */
const page = { most: 500, picks: 'since' };
/**
 * For lists whose range has no bound in days and whose further records are reached by a page
 * number sent as 'page'.
 */
const anyRange = { days: Infinity, turns: { page: 'page' } };
/**
 * The spread adds the unbounded range and the page turning to a page size of 1000; the ledger,
 * deposit, withdrawal and transfer lists share this rule.
 */
const payments = { most: 1000, picks: 'since', ...anyRange };
/** Nobody tells whether they are chosen by their creation. */
const orders = { ...page, ...anyRange, ofChanges: true };

/** First link: description, signing and errors. */
export class WooCore extends WooApi {
  /**
   * The entries are merged deeply over those of the base class, so a nested key that is not named
   * here keeps its inherited value. Subclasses and the base read rules, features and options from
   * the result, so renaming a key here changes behaviour elsewhere.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'woo',
      name: 'WOO X',
      countries: ['KY'],
      version: 'v1',
      rateLimit: 100,
      rateLimits,
      hostname: 'woox.io',
      certified: true,
      pro: true,
      orderRules: { types: 'any', cancelsTriggersApart: true, idParameters: { cancelOrder: clientIdNames } },
      moneyOperations: ['repayMargin'],
      listRules: {
        fetchOrders: orders,
        fetchOpenOrders: page,
        fetchClosedOrders: orders,
        fetchMyTrades: { ...page, days: Infinity, turns: { cursor: 'fromId', from: 'id' } },
        // They are chosen by their creation, and tell when they were completed.
        fetchFundingHistory: { ...page, ...anyRange, unit: 1000 },
        fetchFundingRateHistory: { least: Infinity, most: Infinity, page: 25, ...anyRange },
        fetchLedger: payments,
        fetchDeposits: payments,
        fetchWithdrawals: payments,
        fetchDepositsWithdrawals: payments,
        fetchTransfers: { ...payments, picks: 'code since' },
        fetchTrades: {
          most: 1000,
          picks: 'since until',
          turns: { cursor: 'before', from: 'id' },
          using: { isOfHistory: true },
        },
        fetchOHLCV: { most: 1000 },
      },
      has: {
        ...supports(`
          spot margin swap sandbox addMargin cancelAllOrders cancelAllOrdersAfter cancelOrder createConvertTrade
          createMarketBuyOrderWithCost createMarketSellOrderWithCost createOrder
          createOrderWithTakeProfitAndStopLoss createReduceOnlyOrder createTrailingAmountOrder
          createTrailingPercentOrder createTriggerOrder editOrder fetchAccounts fetchBalance fetchClosedOrders
          fetchConvertCurrencies fetchConvertQuote fetchConvertTrade fetchConvertTradeHistory fetchCurrencies
          fetchDepositAddress fetchDeposits fetchDepositsWithdrawals fetchFundingHistory fetchFundingInterval
          fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchLedger fetchLeverage fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchOrderTrades
          fetchPosition fetchPositionADLRank fetchPositions fetchPositionsADLRank fetchStatus fetchTime
          fetchTrades fetchTradingFee fetchTradingFees fetchTransfers fetchWithdrawals reduceMargin repayMargin
          setLeverage setPositionMode transfer withdraw`),
        ...emulates('fetchTransactions'),
        ...lacks(`
          future option cancelWithdraw closeAllPositions closePosition createDepositAddress createMarketOrder
          createMarketOrderWithCost createStopLimitOrder createStopLossOrder createStopMarketOrder
          createStopOrder createTakeProfitOrder fetchCanceledOrders fetchClosedOrder fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchFundingIntervals fetchIndexOHLCV fetchMarginAdjustmentHistory
          fetchMarginMode fetchMarkOHLCV fetchOpenInterestHistory fetchOpenOrder fetchPositionHistory
          fetchPositionMode fetchPositionsHistory fetchPremiumIndexOHLCV fetchTicker fetchTickers setMargin`),
      },
      timeframes,
      urls: {
        api: {
          pub: 'https://api-pub.woox.io',
          public: 'https://api.{hostname}',
          private: 'https://api.{hostname}',
        },
        test: {
          pub: 'https://api-pub.staging.woox.io',
          public: 'https://api.staging.woox.io',
          private: 'https://api.staging.woox.io',
        },
        www: 'https://woox.io',
        doc: 'https://developer.woox.io',
        fees: 'https://support.woox.io',
        referral: { url: 'https://woox.io', discount: 0.35 },
      },
      api,
      fees: { trading: { tierBased: true, percentage: true, maker: 0.0002, taker: 0.0005 } },
      options: {
        timeDifference: 0,
        adjustForTimeDifference: false,
        sandboxMode: false,
        createMarketBuyOrderRequiresPrice: true,
        'network-aliases-for-tokens': { HT: 'ERC20', OMG: 'ERC20', UATOM: 'ATOM', ZRX: 'ZRX' },
        networks: { TRX: 'TRON', TRC20: 'TRON', ERC20: 'ETH', BEP20: 'BSC', ARB: 'Arbitrum' },
        networksById: { TRX: 'TRC20', TRON: 'TRC20' },
        defaultNetworkCodeForCurrencies: {},
        transfer: { fillResponseFromRequest: true },
        brokerId: undefined,
      },
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /** An endpoint that takes few requests keeps no other waiting. */
  override throttle(cost?: number, path?: string, request?: PacedRequest): Promise<void> {
    // The cost is worked out from the request before the base class paces it; path and request are
    // passed on unchanged.
    return super.throttle(commonCost(cost, request), path, request);
  }

  /**
   * Requests are stamped in milliseconds of the exchange's clock. The value is a time and not a
   * counter, so two requests may carry the same one.
   */
  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  /**
   * Builds the address, body and headers of one request. The version decides the form of the
   * signature and the encoding; the access decides the host and whether anything is signed at all.
   */
  override sign(path: string, [version, access]: string[], method = 'GET', params: Dict = {}): SignedRequest {
    // The parameters that fill placeholders in the path are taken out, so they are not sent a
    // second time as fields.
    const [filledPath, rest] = this.resolvePath(path, params);
    const host = this.implodeHostname(this.urls.api[access!]);
    // With version 'v3' and path 'x', public access gives '/v3/public/x' and private access gives
    // '/v3/x'.
    const endpoint = `/${version}/${access === 'public' ? 'public/' : ''}${filledPath}`;
    // The fields are sorted once, here, and the same object feeds the query, the body and the
    // signed text. Sorting or adding a field later would make the signature disagree with what is
    // sent. The broker's field is spread last and so replaces one given by the caller.
    const fields = this.keysort({ ...rest, ...this.brokerFieldOf(method, path) });
    // Requests that are not private end here, before the credentials are checked, so public data
    // can be read without keys.
    if (access !== 'private') return { url: host + this.withQuery(endpoint, fields), method };

    this.checkRequiredCredentials();
    // Read once and kept, because the header must repeat exactly the time that was signed.
    const timestamp = String(this.nonce());
    const isCurrent = version === 'v3';
    // The versions differ on DELETE: v3 puts its fields in the query, the older ones in the body.
    // GET has no body in either.
    const hasBody = isCurrent ? method === 'POST' || method === 'PUT' : method !== 'GET';
    const address = hasBody ? endpoint : this.withQuery(endpoint, fields);
    const content = isCurrent ? this.json(fields) : this.urlencode(fields);
    const body = hasBody ? content : undefined;
    // With time 1700 and the field symbol=A, a v3 GET of '/v3/x' signs '1700GET/v3/x?symbol=A',
    // which is the address without its host. An older version signs 'symbol=A|1700', whether the
    // fields travel in the query or in the body.
    const payload = isCurrent ? timestamp + method + address + (body ?? '') : `${content}|${timestamp}`;
    return {
      url: host + address,
      method,
      body,
      headers: {
        'x-api-key': this.apiKey,
        'x-api-timestamp': timestamp,
        'x-api-signature': this.hmac(payload, this.secret!, this.sha256),
        ...(isCurrent && hasBody && { 'content-type': 'application/json' }),
        ...(!isCurrent && { 'content-type': 'application/x-www-form-urlencoded' }),
      },
    };
  }

  /**
   * Yields the extra field for a new order, or undefined, which spreads to nothing in sign. It
   * needs a POST, a path listed in brokerFields, a configured id and a sandbox mode that is not
   * true. A POST to 'trade/order' with the id 'abc' gives { broker_id: 'abc' }.
   */
  private brokerFieldOf(method: string, path: string): Dict | undefined {
    const field = this.safeString(brokerFields, path);
    const brokerId = this.safeText(this.options, 'brokerId');
    if (method !== 'POST' || !field || !brokerId || this.options.sandboxMode === true) return undefined;
    return { [field]: brokerId };
  }

  override checkResponse(response: Dict, message: string) {
    if (isSuccess(response)) return;
    // The code is compared as a whole, while the texts are searched for within the message.
    const keys = { broad: message, exact: this.safeString(response, 'code') };
    // ExchangeError goes along only when success is exactly false. An answer without that flag
    // passes null instead, so the two cases stay distinct.
    this.throwMatchedException(message, keys, response.success === false ? ExchangeError : null);
  }
}
