/*
 * Describes the exchange to the base class, signs its requests and turns failed answers into
 * errors. `sign` resolves the path, adds login headers for the private group and puts the
 * remaining fields into the query or the body. Which login headers are sent depends on the full
 * URL, and building them may fill `uid` and `token` on the instance. `checkResponse` goes by the
 * HTTP status and reads the error text only after a failure.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { api, exceptions, features, timeframes } from './tables.ts';

/**
 * `loginHeaders` compares whole URLs with this constant while `sign` builds them from `urls.api`,
 * so both have to name the same host.
 */
const HOST = 'https://api.coinmetro.com';
const TEST_HOST = `${HOST}/open`;

/**
 * One object shared by five list methods in `describe`: a change here reaches all of them.
 */
const ofAnyLength = { most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinmetroApi extends Endpoints<typeof api> {}
export class CoinmetroApi extends Exchange {}

/** Description, login and errors. */
export class CoinmetroCore extends CoinmetroApi {
  /**
   * Own values are merged over those of the base class. `fetchCurrencies` later fills the two
   * currency options; QRDO is listed from the start and stays listed even if the fetched
   * currencies lack it. The taker fee of 0.001 is 1 on a trade of 1000.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'coinmetro',
      name: 'Coinmetro',
      countries: ['EE'],
      version: 'v1',
      rateLimit: 200,
      orderRules: { types: 'any' },
      listRules: {
        fetchCanceledAndClosedOrders: ofAnyLength,
        fetchLedger: ofAnyLength,
        fetchMyTrades: ofAnyLength,
        fetchOpenOrders: ofAnyLength,
        fetchTrades: ofAnyLength,
      },
      has: {
        ...supports(`
          spot margin sandbox borrowCrossMargin cancelOrder closePosition createOrder createStopLimitOrder
          createStopMarketOrder createStopOrder fetchBalance fetchBidsAsks fetchCanceledAndClosedOrders
          fetchCurrencies fetchLedger fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder
          fetchOrderBook fetchTickers fetchTrades`),
        ...lacks(`
          swap future option addMargin borrowIsolatedMargin cancelAllOrders cancelOrders closeAllPositions
          createDepositAddress createPostOnlyOrder createReduceOnlyOrder deposit editOrder fetchAccounts
          fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory fetchCanceledOrders fetchClosedOrder
          fetchClosedOrders fetchCrossBorrowRate fetchCrossBorrowRates fetchDeposit fetchDepositAddress
          fetchDepositAddresses fetchDepositAddressesByNetwork fetchDeposits fetchDepositsWithdrawals
          fetchDepositWithdrawFee fetchDepositWithdrawFees fetchFundingHistory fetchFundingRate
          fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchL3OrderBook fetchLeverage fetchLeverageTiers fetchMarketLeverageTiers fetchMarkOHLCV
          fetchOpenInterestHistory fetchOpenOrder fetchOrderBooks fetchOrders fetchOrderTrades fetchPosition
          fetchPositions fetchPositionsRisk fetchPremiumIndexOHLCV fetchStatus fetchTicker fetchTime fetchTradingFee
          fetchTradingFees fetchTradingLimits fetchTransactionFee fetchTransactionFees fetchTransactions
          fetchTransfers fetchWithdrawal fetchWithdrawals fetchWithdrawalWhitelist reduceMargin repayCrossMargin
          repayIsolatedMargin setLeverage setMargin setMarginMode setPositionMode signIn transfer withdraw ws`),
      },
      timeframes,
      urls: {
        api: { public: HOST, private: HOST },
        test: { public: TEST_HOST, private: TEST_HOST },
        www: 'https://coinmetro.com',
        doc: 'https://documenter.getpostman.com/view/3653795/SVfWN6KS',
        fees: 'https://coinmetro.com/fees',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, uid: true, token: true },
      fees: { trading: { feeSide: 'get', tierBased: false, percentage: true, taker: 0.001, maker: 0 } },
      options: { currenciesByIdForParseMarket: undefined, currencyIdsListForParseMarket: ['QRDO'] },
      features,
      exceptions,
    });
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    given?: Dict,
  ): SignedRequest {
    const [filledPath, fields] = this.resolveOpenEndedPath(path, params);
    const url = `${this.urls.api[group]}/${filledPath}`;
    // Later spreads win, so login headers replace equal names in `given`. For the public group the
    // last spread is `false` and adds nothing.
    const headers = { ...given, MARLIX: 'true', ...(group === 'private' && this.loginHeaders(url)) };
    if (group === 'public') return { url: this.withQuery(url, fields), method, headers };
    // A private GET takes nothing but its path.
    if (method === 'GET') return { url, method, headers };
    // What the path has not used up goes into the body; the nested encoding lets a dictionary such
    // as an order's `userData` travel there.
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/x-www-form-urlencoded' },
      body: this.urlencodeNested(fields),
    };
  }

  /** An empty start time is left off the end of the path. Candles have ":from" and ":to" for open ends. */
  private resolveOpenEndedPath(path: string, params: Dict): [string, Dict] {
    const [, shortPath, start = ''] = /^(.*)\/\{(since|from)\}$/.exec(path) ?? [];
    // The comparison is strict, so a start of 0 stays in the path. A path without such an ending
    // leaves `shortPath` undefined and is resolved whole.
    return shortPath && params[start] === ''
      ? this.resolvePath(shortPath, this.omit(params, start))
      : this.resolvePath(path, params, ':');
  }

  private loginHeaders(url: string): Dict {
    // The device id and the token may also be given as `apiKey` and `secret`. The copies stay on
    // the instance and have to be made before `checkRequiredCredentials`, which asks for `uid` and
    // `token`.
    this.uid ||= this.apiKey;
    this.token ||= this.secret;
    // Only the two login paths below send this code. Without `twofa` the value is falsy and its
    // spread adds nothing.
    const code = this.twofa && { 'X-OTP': this.twofa };
    if (url === `${HOST}/jwt`) return { 'X-Device-Id': 'bypass', ...code };
    if (url === `${HOST}/jwtDevice`) return { ...(this.uid && { 'X-Device-Id': this.uid }), ...code };
    const bearer = this.token && { Authorization: `Bearer ${this.token}` };
    // Sandbox calls return before the credentials check, with a bearer token if there is one and
    // no device id.
    if (url.startsWith(TEST_HOST)) return { ...bearer };
    this.checkRequiredCredentials();
    return { ...bearer, 'X-Device-Id': this.uid };
  }

  override checkResponse(response: Dict, message: string, httpCode: number) {
    // These statuses pass without a look at the body, so callers that need proof of success, such
    // as `createOrder`, check the parsed answer themselves.
    if ([200, 201, 202].includes(httpCode)) return;
    const text = this.safeString2(response, 'message', 'reason');
    this.throwMatchedException(message, { broad: text, exact: text });
  }
}
