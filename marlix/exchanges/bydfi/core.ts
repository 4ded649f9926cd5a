/*
 * Describes the exchange to the base class, signs private requests, turns failed answers into
 * errors, and completes settings and time ranges for the classes built on top. A method may first
 * fill its fields with `withSettings` or `handleSinceAndUntil`; `sign` then makes the URL, headers
 * and body, and `checkResponse` judges the answer. Nothing is stored between calls: credentials,
 * options and URLs are read from the instance each time.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { api, exceptions, features, options } from './tables.ts';

/**
 * 604,800,000 ms, the span that `handleSinceAndUntil` adds to or takes from the one end of a range
 * that the caller gave.
 */
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

const host = 'https://api.bydfi.com/api';

/** A range covers a week at most. Nobody tells by which of their times these records are chosen. */
const weeksOfChanges = { days: 7, ofChanges: true };
/**
 * The exchange's interval names equal the unified ones, so `describe` maps each name to itself
 * ('4h' to '4h') and `fetchOHLCV` can still translate through the table.
 */
const timeframes = ['1m', '3m', '5m', '15m', '30m', '1h', '2h', '4h', '6h', '12h', '1d'];

/** The settings that travel under their own names, with their usual values. */
const usualSettings = { wallet: 'W001', contractType: 'FUTURE', settleCoin: 'USDT' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BydfiApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which lets subclasses call operations such as
 * `privateGetV1AccountAssets` with types. The body defines none of them, so they have to be on the
 * instance by other means when they are called.
 */
export class BydfiApi extends Exchange {}

/** First link: description, signing, errors, and what most private requests carry. */
export class BydfiCore extends BydfiApi {
  /**
   * Merged deeply over the parent's description, so a nested key that is not named here keeps the
   * parent's value. In `has`, the list of lacking features is spread last and wins if a name
   * stands in both. Some limits in `listRules` are repeated as constants elsewhere: 50 for
   * deposits, withdrawals and transfers as `PAGE_SIZE`, 500 for candles as `MOST_CANDLES`. Change
   * them together.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bydfi',
      name: 'BYDFi',
      countries: ['SG'],
      version: 'v1',
      rateLimit: 50,
      pro: true,
      orderRules: { types: 'any' },
      // Nothing else is traded here.
      contractName: /./,
      listRules: {
        fetchCanceledAndClosedOrders: { most: 500, picks: 'since', ...weeksOfChanges },
        fetchDeposits: { most: 50, picks: 'since', ...weeksOfChanges },
        fetchMyTrades: { most: 500, picks: 'since', days: 7 },
        fetchOHLCV: { most: 500 },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchPositionHistory: { most: 500, picks: 'since', ...weeksOfChanges },
        fetchPositionsHistory: { most: 500, picks: 'symbols since', ...weeksOfChanges },
        fetchTrades: { most: 1000, picks: 'since until' },
        fetchTransfers: { most: 50, picks: 'since', days: Infinity },
        fetchWithdrawals: { most: 50, picks: 'since', ...weeksOfChanges },
      },
      has: {
        ...supports(`
          swap cancelAllOrders createLimitOrder createMarketOrder createOrder createOrders
          createPostOnlyOrder createReduceOnlyOrder createStopLossOrder createTakeProfitOrder
          createTrailingPercentOrder editOrder editOrders editOrderWithClientOrderId fetchBalance
          fetchCanceledAndClosedOrders fetchDeposits fetchFundingRate fetchFundingRateHistory
          fetchL2OrderBook fetchLeverage fetchMarginMode fetchMarkets fetchMyTrades fetchOHLCV
          fetchOpenOrder fetchOpenOrders fetchOrderBook fetchPositionHistory fetchPositionMode
          fetchPositions fetchPositionsForSymbol fetchPositionsHistory fetchTicker fetchTickers fetchTrades
          fetchTransfers fetchWithdrawals setLeverage setMarginMode setPositionMode transfer ws`),
        ...lacks(`
          spot margin future option addMargin borrowCrossMargin borrowIsolatedMargin borrowMargin
          cancelOrder cancelOrders cancelOrdersWithClientOrderId cancelOrderWithClientOrderId
          closeAllPositions closePosition createDepositAddress createLimitBuyOrder createLimitSellOrder
          createMarketBuyOrder createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrder
          createMarketSellOrderWithCost createOrderWithTakeProfitAndStopLoss createStopLimitOrder
          createStopMarketOrder createStopOrder createTrailingAmountOrder createTriggerOrder deposit
          fetchAccounts fetchBidsAsks fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories
          fetchBorrowRateHistory fetchBorrowRates fetchBorrowRatesPerSymbol fetchCanceledOrders
          fetchClosedOrder fetchClosedOrders fetchConvertCurrencies fetchConvertQuote fetchConvertTrade
          fetchConvertTradeHistory fetchCrossBorrowRate fetchCrossBorrowRates fetchCurrencies fetchDeposit
          fetchDepositAddress fetchDepositAddresses fetchDepositAddressesByNetwork fetchDepositsWithdrawals
          fetchDepositWithdrawFee fetchDepositWithdrawFees fetchFundingHistory fetchFundingInterval
          fetchFundingIntervals fetchFundingRates fetchGreeks fetchIndexOHLCV fetchIsolatedBorrowRate
          fetchIsolatedBorrowRates fetchIsolatedPositions fetchL3OrderBook fetchLastPrices fetchLedger
          fetchLedgerEntry fetchLeverages fetchLeverageTiers fetchLiquidations fetchLongShortRatio
          fetchLongShortRatioHistory fetchMarginAdjustmentHistory fetchMarginModes fetchMarketLeverageTiers
          fetchMarkOHLCV fetchMarkPrices fetchMyLiquidations fetchMySettlementHistory fetchOpenInterest
          fetchOpenInterestHistory fetchOpenInterests fetchOption fetchOptionChain fetchOrder
          fetchOrderBooks fetchOrders fetchOrdersByStatus fetchOrderTrades fetchOrderWithClientOrderId
          fetchPosition fetchPositionsRisk fetchPremiumIndexOHLCV fetchSettlementHistory fetchStatus
          fetchTime fetchTradingFee fetchTradingFees fetchTradingLimits fetchTransactionFee
          fetchTransactionFees fetchTransactions fetchTransfer fetchUnderlyingAssets fetchVolatilityHistory
          fetchWithdrawAddresses fetchWithdrawal fetchWithdrawalWhitelist reduceMargin repayCrossMargin
          repayIsolatedMargin setMargin signIn watchMyLiquidationsForSymbols withdraw`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: { public: host, private: host },
        www: 'https://www.bydfi.com',
        doc: 'https://developers.bydfi.com/en',
      },
      api,
      options,
      features,
      exceptions,
    });
  }

  override sign(path: string, group: string, method: string, params: Dict): SignedRequest {
    // Sorted before anything is written, because the URL and the signed text of a GET are both
    // made from `fields` and have to agree: `symbol` and `limit` come out as limit, then symbol,
    // in both.
    const fields = this.keysort(params);
    const isGet = method === 'GET';
    const url = this.withQuery(`${this.urls.api[group]}/${path}`, isGet ? fields : {});
    // Public requests leave before the credentials are checked, so market data can be had without
    // keys.
    if (group === 'public') return { url, method };
    this.checkRequiredCredentials();
    // Read once and kept as text, since the signature covers the same timestamp that the header
    // states.
    const timestamp = String(this.milliseconds());
    const body = isGet ? undefined : this.json(fields);
    // The signature covers key, timestamp and fields, in this order. A GET signs its query string;
    // other methods sign the very string that is sent as the body, so the body must not be
    // serialized again or altered afterwards.
    const payload = this.apiKey + timestamp + (body ?? this.urlencode(fields));
    const headers = {
      'X-API-KEY': this.apiKey,
      'X-API-TIMESTAMP': timestamp,
      'X-API-SIGNATURE': this.hmac(payload, this.secret!, this.sha256),
      ...(!isGet && { 'Content-Type': 'application/json' }),
    };
    return { url, method, body, headers };
  }

  override checkResponse(response: Dict, message: string) {
    if (this.isSuccess(response)) return;
    const text = this.safeString(response, 'message');
    // The message is tried first, as a whole and in part, and the code only afterwards. This first
    // call has to return when nothing matches, or the code would never be looked up.
    this.throwMatchedException(message, { exact: text, broad: text }, null);
    this.throwMatchedException(message, { exact: this.safeString(response, 'code') });
  }

  /**
   * An answer without a code counts as failed. `transfer` uses the same test as proof that the
   * money was moved.
   */
  protected isSuccess(response: Dict): boolean {
    return this.safeString(response, 'code') === '200';
  }

  /** The request with these settings, each from its own fields, the options of the operation or the options. */
  protected withSettings(methodName: string, request: Dict, ...names: (keyof typeof usualSettings)[]): Dict {
    // Each round takes one setting out of the fields and puts its resolved value back under the
    // same name, so the next round works on the result. With nothing configured, `{ symbol }` and
    // the names wallet and settleCoin give `{ symbol, wallet: 'W001', settleCoin: 'USDT' }`.
    return names.reduce((fields, name) => {
      const [value, others] = this.handleOptionAndParams(fields, methodName, name, usualSettings[name]);
      return { ...others, [name]: value };
    }, request);
  }

  /** The parameters with a range of time. An end that the caller leaves open lies a week from the other, or is now. */
  handleSinceAndUntil(methodName: string, since?: Int, params: Dict = {}): Dict {
    // Accepts the exchange's own `endTime` as another name for `until`, and takes both out of the
    // parameters that are passed on.
    const [until, query] = this.handleOptionAndParams2(params, methodName, 'until', 'endTime');
    const now = this.milliseconds();
    // An explicit `since` of 0 is kept, because only a missing value is replaced. With neither end
    // given, the range is the last seven days.
    const startTime = since ?? (until ?? now) - WEEK_MS;
    // A `since` ten days ago ends three days ago; one from two days ago ends now, as the minimum
    // keeps the end out of the future. If both ends are given they pass unchanged, even when more
    // than a week apart.
    return { startTime, endTime: until ?? Math.min(startTime + WEEK_MS, now), ...query };
  }

  /** Histories are paged from the newest record on. */
  protected fetchBackward<Method extends string>(
    methodName: Method,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
    pageSize: number,
  ) {
    // The direction stands after the caller's parameters and so overrides theirs. The `symbol`
    // argument is merely handed on by position, which is why the methods for transfers and
    // deposits can pass a currency code in its place.
    const query = { ...params, paginationDirection: 'backward' };
    return this.fetchPaginatedCallDynamic(methodName, symbol, since, limit, query, pageSize);
  }
}
