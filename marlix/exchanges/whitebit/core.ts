/*
 * Describes the exchange to the base class, addresses and signs its requests, turns failed answers
 * into exceptions and shapes time ranges for the classes built on top. The description feeds the
 * rest: `sign` finds its addresses in `urls` by version and access, and `handleErrors` has texts
 * matched against `exceptions`. Callers give times in milliseconds while requests carry seconds,
 * so a range is worked out in milliseconds and converted last. The page size and the range lengths
 * are exported, so that requests and list rules can use the same numbers.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { DDoSProtection, ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { RateLimit } from '../../base/rateLimits.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import { signedPayloadRequest } from '../../protocols/signatures/payload.ts';
import { api } from './endpoints.ts';
import { errorMessages, errorTexts } from './errors.ts';
import { features } from './features.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface WhitebitApi extends Endpoints<typeof api> {}
/**
 * An interface and a class of one name merge, so calls such as `v4PublicGetFee` have types
 * although no body stands here. The types and the table that `describe` passes on both come from
 * `api`, so a new endpoint belongs there.
 */
export class WhitebitApi extends Exchange {}

const host = 'https://whitebit.com';
const timeframes = '1m 3m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 3d 1w 1M'.split(' ');

/** The most records that a list of orders, trades or transactions gives. */
export const PAGE_SIZE = 100;

export const DAY = 86_400_000;
const MINUTE = 60_000;

/** The longest ranges that a request for past orders or conversions may name, in days. */
export const ORDER_RANGE = 31;
/**
 * Used both in `listRules` and in the request for past conversions, which must agree on the length
 * of a range.
 */
export const CONVERSION_RANGE = 30;

const turns = { offset: 'offset' };
const timed = { most: PAGE_SIZE, picks: 'since', days: Infinity, unit: 1000, turns };
const timeless = { most: PAGE_SIZE, picks: 'since until', turns };
/** It is not told by which of their times past orders and positions are chosen. */
const ofChanges = { ...timed, ofChanges: true };
/** They are kept for six months, which may be 181 days. */
const pastOrders = { ...ofChanges, days: ORDER_RANGE, kept: 181 };

/**
 * Keys are names of methods. A later property wins over a spread one, so `fetchOrders` keeps the
 * 31 and 181 days of `pastOrders` and changes only `picks`.
 */
const listRules = {
  fetchClosedOrders: pastOrders,
  fetchConvertTradeHistory: { ...timed, days: CONVERSION_RANGE, kept: 180 },
  fetchDeposits: timeless,
  fetchDepositsWithdrawals: timeless,
  fetchFundingHistory: timeless,
  fetchFundingRateHistory: timed,
  fetchMyTrades: timed,
  fetchOHLCV: { most: 1440 },
  fetchOpenOrders: { most: PAGE_SIZE, picks: 'since until' },
  fetchOrders: { ...pastOrders, picks: 'since until' },
  fetchOrderTrades: { most: PAGE_SIZE, picks: 'since until' },
  fetchPositionHistory: ofChanges,
  // It takes no limit.
  fetchTrades: { most: Infinity, picks: 'until' },
  fetchTransactions: timeless,
  fetchWithdrawals: timeless,
};

/** The exchange takes 100 of each in ten seconds. */
const rateLimits: RateLimit[] = [
  { of: /collateral-account\/balance$/, most: 100, per: 10_000 },
  { of: /collateral-account\/positions\/open$/, most: 100, per: 10_000 },
];

/** First link: description, signing and errors. */
export class WhitebitCore extends WhitebitApi {
  override describe(): Dict {
    // The base description goes first, so that what stands here wins. `urls.api` is nested by
    // version and then access, the order in which `sign` looks it up; a version without `private`,
    // such as v2, has no address for signed calls.
    return this.deepExtend(super.describe(), {
      id: 'whitebit',
      name: 'WhiteBit',
      countries: ['EE'],
      version: 'v4',
      rateLimit: 20,
      rateLimits,
      pro: true,
      orderRules: { idParameters: { cancelOrder: ['clientOrderId'] } },
      listRules,
      has: {
        ...supports(`
          spot margin swap cancelAllOrders cancelAllOrdersAfter cancelOrder createConvertTrade
          createDepositAddress createMarketBuyOrderWithCost createMarketOrderWithCost createOrder
          createPostOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder createTriggerOrder
          editOrder fetchAccounts fetchBalance fetchBorrowInterest fetchClosedOrders fetchConvertQuote
          fetchConvertTradeHistory fetchCrossBorrowRate fetchCurrencies fetchDeposit fetchDepositAddress
          fetchDeposits fetchDepositsWithdrawals fetchDepositWithdrawFees fetchFundingHistory
          fetchFundingLimits fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchOrderTrades
          fetchPosition fetchPositionHistory fetchPositions fetchStatus fetchTicker fetchTickers fetchTime
          fetchTrades fetchTradingFees fetchTradingLimits fetchTransactionFees fetchTransactions
          fetchWithdrawals setLeverage transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee'),
        ...lacks(`
          future option cancelOrders createMarketSellOrderWithCost fetchBorrowRateHistories
          fetchBorrowRateHistory fetchConvertTrade fetchCrossBorrowRates fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchLedger fetchMarginMode fetchMarkOHLCV fetchOpenInterestHistory fetchPositionMode
          fetchPremiumIndexOHLCV fetchTradingFee repayCrossMargin repayIsolatedMargin`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: {
          web: { public: host },
          v1: { public: `${host}/api/v1/public`, private: `${host}/api/v1` },
          v2: { public: `${host}/api/v2/public` },
          v4: { public: `${host}/api/v4/public`, private: `${host}/api/v4` },
        },
        www: 'https://whitebit.com',
        doc: 'https://docs.whitebit.com',
        fees: 'https://whitebit.com/fee-schedule',
      },
      api,
      fees: { trading: { tierBased: false, percentage: true, taker: 0.001, maker: 0.001 } },
      options: {
        timeDifference: 0,
        adjustForTimeDifference: false,
        fiatCurrencies: ['EUR', 'USD', 'RUB', 'UAH'],
        nonceWindow: false,
        fetchBalance: { account: 'spot' },
        accountsByType: {
          funding: 'main',
          main: 'main',
          spot: 'spot',
          trade: 'spot',
          margin: 'collateral',
          swap: 'collateral',
        },
        networksById: {},
        defaultType: 'spot',
        brokerId: 'marlix',
      },
      features,
      exceptions: { exact: errorMessages, broad: errorTexts },
    });
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(
    path: string,
    group: string | string[],
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    // A group is a name or a pair: 'web' alone gives public access, while ['v4', 'private'] fills
    // both.
    const [version, access = 'public'] = [group].flat();
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.urls.api[version!][access]}/${filledPath}`;
    if (access === 'public') {
      const userAgent = `marlix/${this.id}-${this.version}`;
      return { url: this.withQuery(url, fields), method, headers: { ...headers, 'User-Agent': userAgent } };
    }
    this.checkRequiredCredentials();
    const [nonceWindow, query] = this.handleOptionAndParams(fields, 'sign', 'nonceWindow', false);
    // `request` is the same path that the address has, `/api/v4/` and the filled path for v4, so
    // the two must change together. The caller's fields come last, so one named `nonce` replaces
    // the value made here.
    const signed = {
      request: `/api/${version}/${filledPath}`,
      nonce: String(this.nextNonce()),
      nonceWindow,
      ...query,
    };
    return signedPayloadRequest(url, signed, this.apiKey!, this.secret!);
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    body: string,
    response: any,
  ) {
    if (httpCode === 418 || httpCode === 429)
      throw new DDoSProtection(`${this.id} ${httpCode} ${reason} ${body}`);
    if (httpCode === 404) throw new ExchangeError(`${this.id} ${httpCode} endpoint not found`);
    if (!response) return;
    const raise = (text: Str) =>
      this.throwMatchedException(`${this.id} ${body}`, { exact: text, broad: body });
    const status = this.safeText(response, 'status') ?? '200';
    // An answer without `status` counts as 200. Another status matters only beside `errors`, and
    // then the number itself is looked up: '422' becomes OrderNotFound.
    if (status !== '200' && this.valueIsDefined(response.errors)) raise(status);
    // The test is for presence, so a `code` of 0 counts too. A complaint about a field goes before
    // the general `message`.
    if (this.safeInteger(response, 'code') !== undefined) {
      raise(this.firstComplaint(response.errors) ?? this.safeString(response, 'message'));
    }
    if (response.success === false) raise(this.firstComplaint(response.message));
  }

  /** The exchange lists its complaints by the field that they concern. */
  private firstComplaint(complaints: unknown): Str {
    // { amount: ['A', 'B'], price: ['C'] } gives 'A'. Without a dictionary, or with an empty one,
    // the result is undefined, which lets `handleErrors` fall back to `message`.
    const [first] = this.isDictionary(complaints) ? Object.values(complaints) : [];
    return first === undefined ? undefined : this.safeString(first, 0, '');
  }

  /** The range of a history. */
  protected historyRequest(market: Market | undefined, since: Int, limit: Int, params: Dict): Dict {
    // Both ends are sent in seconds: the start through `inSeconds`, the end by the factor 0.001,
    // so an `until` of 1_700_000_000_000 becomes an `endDate` of 1_700_000_000.
    const terms = { market: market?.id, startDate: this.inSeconds(since), limit };
    const [request, query] = this.handleUntilOption('endDate', terms, params, 0.001);
    return { ...request, ...query };
  }

  /** The start and the parameters of a range that is no longer than so many days: an end that is left open is now. */
  protected rangeOfDays(days: number, since: Int, params: Dict): [since: Int, params: Dict] {
    const longest = days * DAY;
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    const now = this.exchangeMilliseconds();
    if (since === undefined) {
      // Without a start, an end at or after now is dropped and the range stays open. An earlier
      // end gets a start: with 30 days and an end 10 days ago, the range starts 40 days ago.
      return until === undefined || until >= now ? [since, query] : [until - longest, params];
    }
    // The request arrives a little later.
    const isShort = (until ?? now + MINUTE) - since < longest;
    // A short range keeps the caller's parameters. Otherwise the end is cut: with 30 days, a start
    // 40 days ago and no end, `until` becomes 10 days ago. A start half a minute short of 30 days
    // ago fails the test because of the added minute, and its end is fixed at now.
    return [since, isShort ? params : { ...query, until: Math.min(since + longest, until ?? now) }];
  }

  /**
   * Undefined stays undefined, so an absent start remains absent, and 0 stays 0.
   */
  protected inSeconds(time: Int): Int {
    return time && this.parseToInt(time / 1000);
  }
}
