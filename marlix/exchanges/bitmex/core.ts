/*
 * Describes BitMEX to the base class and holds what its requests have in common: their cost, their
 * signature and the reading of errors. The description is data that the base merges and
 * interprets, while `sign` turns an operation's path and parameters into an address, a body and
 * headers. Whether credentials are present affects two places, the cost and the signature, which
 * have to agree. The helpers for histories at the end give subclasses one way to express start,
 * end and direction.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { errorTable } from '../../base/errorTable.ts';
import { BadRequest, DDoSProtection, ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { bodyOf, expiringHeaders } from '../../protocols/signatures/expiring.ts';
import { api } from './endpoints.ts';
import { features } from './features.ts';

/**
 * Replaces every cost other than 1 when no credentials are set.
 */
const COST_WITHOUT_LOGIN = 20;

/**
 * Groups the exchange's messages by the error they become. `checkResponse` offers the same text to
 * both tables.
 */
const exceptions = {
  exact: errorTable({
    AuthenticationError: ['Invalid API Key.'],
    PermissionDenied: ['This key is disabled.', 'Access Denied', 'Account is restricted'],
    DuplicateOrderId: ['Duplicate clOrdID'],
    InvalidOrder: ['orderQty is invalid', 'Invalid price', 'Invalid stopPx for ordType'],
  }),
  broad: errorTable({
    AuthenticationError: ['Signature not valid'],
    PermissionDenied: ['We require all new traders to verify'],
    InvalidOrder: ['Unable to cancel order due to existing state'],
    InsufficientFunds: ['Account has insufficient Available Balance'],
    // Under the status 400 they would else pass for bad requests.
    ExchangeNotAvailable: ['overloaded', 'Service unavailable', 'Server Error'],
  }),
};

const MOST_WALLET_ENTRIES = 10000;
const MOST_ORDERS = 500;

/** The field `start` takes a number of records, not a time. */
const turns = { offset: 'start' };
/**
 * The span of time has no bound, so only the number of records limits a page.
 */
const byTime = { days: Infinity, page: MOST_ORDERS, turns };
/**
 * The wallet's cap is also its page size, so one full page already reaches the cap.
 */
const ofWallet = { most: MOST_WALLET_ENTRIES, page: MOST_WALLET_ENTRIES, turns };

/**
 * The order of the spreads matters: `fetchTrades` sets its page of 1000 after `byTime` and so
 * replaces the 500, while `byTime` has no `most` that could undo the one set before it.
 */
const listRules = {
  fetchClosedOrders: { most: MOST_ORDERS, picks: 'kind', ...byTime },
  fetchDepositsWithdrawals: { ...ofWallet, picks: 'kind' },
  fetchFundingRateHistory: byTime,
  fetchLedger: { ...ofWallet, picks: 'since until' },
  // Funding and settlement stand between the trades.
  fetchMyTrades: { most: MOST_ORDERS, picks: 'kind', ...byTime },
  fetchOpenOrders: { most: MOST_ORDERS },
  fetchOrders: { most: MOST_ORDERS, ...byTime },
  fetchSettlementHistory: byTime,
  fetchTrades: { ...byTime, page: 1000 },
};

/**
 * `api-expires` is in seconds and serves twice: as the option a user can change and as the
 * fallback in `sign`. The networks map unified codes to the exchange's names.
 */
const options = {
  'api-expires': 5,
  fetchOHLCVOpenTimestamp: true,
  oldPrecision: false,
  networks: {
    BTC: 'btc',
    ERC20: 'eth',
    BEP20: 'bsc',
    TRC20: 'tron',
    AVAXC: 'avax',
    NEAR: 'near',
    XTZ: 'xtz',
    DOT: 'dot',
    SOL: 'sol',
    ADA: 'ada',
  },
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitmexApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so the endpoint operations are typed on every
 * subclass. The two names must stay equal; the empty body adds nothing at run time.
 */
export class BitmexApi extends Exchange {}

/** First link: description, signing, costs and errors. */
export class BitmexCore extends BitmexApi {
  /**
   * Merged deeply over the base description, so nested entries not named here keep their base
   * values. The pattern for contract names accepts any name without an underscore: XBTUSD passes,
   * XBT_USDT does not. Several currency spellings fold into one code, as XBt and XBT both become
   * BTC.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitmex',
      name: 'BitMEX',
      countries: ['SC'],
      version: 'v1',
      rateLimit: 100,
      certified: true,
      pro: true,
      // A pair is called like XBT_USDT.
      contractName: /^[^_]+$/,
      orderRules: {
        types: 'any',
        idParameters: {
          cancelOrder: ['clientOrderId', 'clOrdID'],
          cancelOrders: ['clientOrderId', 'clOrdID'],
        },
      },
      listPlaces: ['start'],
      listRules,
      has: {
        ...supports(`
          spot swap future cancelAllOrders cancelAllOrdersAfter cancelOrder cancelOrders closePosition createOrder
          createReduceOnlyOrder createStopOrder createTrailingAmountOrder createTriggerOrder editOrder fetchBalance
          fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDepositsWithdrawals fetchDepositWithdrawFees
          fetchFundingRateHistory fetchFundingRates fetchLedger fetchLeverages fetchLiquidations fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenInterests fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchPositionADLRank fetchPositions fetchPositionsADLRank fetchSettlementHistory fetchTicker fetchTickers
          fetchTrades index sandbox setLeverage setMarginMode withdraw`),
        ...emulates(
          'fetchDepositWithdrawFee fetchFundingRate fetchLeverage fetchOpenInterest fetchTransactions',
        ),
        ...lacks(`
          margin option borrowCrossMargin borrowIsolatedMargin borrowMargin closeAllPositions fetchAllGreeks
          fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
          fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchFundingHistory fetchGreeks fetchIndexOHLCV fetchIsolatedBorrowRate
          fetchIsolatedBorrowRates fetchLeverageTiers fetchMarginAdjustmentHistory fetchMarketLeverageTiers
          fetchMarkOHLCV fetchMyLiquidations fetchOption fetchOptionChain fetchPosition fetchPositionHistory
          fetchPositionsHistory fetchPositionsRisk fetchPremiumIndexOHLCV fetchTransfer fetchTransfers
          fetchVolatilityHistory repayCrossMargin repayIsolatedMargin setPositionMode transfer`),
      },
      timeframes: { '1m': '1m', '5m': '5m', '1h': '1h', '1d': '1d' },
      urls: {
        api: { public: 'https://www.bitmex.com', private: 'https://www.bitmex.com' },
        test: { public: 'https://testnet.bitmex.com', private: 'https://testnet.bitmex.com' },
        www: 'https://www.bitmex.com',
        doc: 'https://www.bitmex.com/app/apiOverview',
        fees: 'https://www.bitmex.com/app/fees',
      },
      api,
      commonCurrencies: {
        USDt: 'USDT',
        XBt: 'BTC',
        XBT: 'BTC',
        Gwei: 'ETH',
        GWEI: 'ETH',
        LAMP: 'SOL',
        LAMp: 'SOL',
      },
      options,
      features,
      exceptions,
    });
  }

  override nonce(): number {
    // Signing does not use this; it works with an expiry in seconds.
    return this.milliseconds();
  }

  override calculateRateLimiterCost(
    group: string,
    method: string,
    path: string,
    params: Dict,
    config: Dict = {},
  ) {
    const cost = super.calculateRateLimiterCost(group, method, path, params, config);
    // Without credentials a cost of 5 becomes 20, while a cost of 1 stays 1. The credentials check
    // gets false here because their absence is a normal case, not an error.
    return cost === 1 || this.checkRequiredCredentials(false) ? cost : COST_WITHOUT_LOGIN;
  }

  override sign(path: string, group: string, method: string, params: Dict): SignedRequest {
    const isGet = method === 'GET';
    // `_format` belongs in the query even when the other fields go into a body, so it is split off
    // and left out of the signed body.
    const { _format, ...fields } = params;
    // Holds path and query without the host, because this exact string is signed. The host is put
    // in front afterwards; changing the address after signing would break the signature.
    const address = this.withQuery(`/api/${this.version}/${path}`, isGet ? params : { _format });
    const url = this.urls.api[group] + address;
    // Public requests are signed too where they can be: a user may ask more often than a stranger.
    if (!this.checkRequiredCredentials(group === 'private')) return { url, method };
    // With the default of 5, a request made at second 1000 expires at second 1005. A clock that
    // runs behind by more than that yields requests that have already expired on arrival.
    const expires = this.seconds() + this.safeInteger(this.options, 'api-expires', options['api-expires']);
    // Built once, so that the text signed and the text sent are identical down to the order of
    // keys.
    const body = isGet ? undefined : bodyOf(fields);
    const headers = expiringHeaders(this.apiKey!, this.secret!, { method, address, expires, body });
    return { url, method, body, headers: { 'Content-Type': 'application/json', ...headers } };
  }

  override checkResponse(response: Dict, message: string, httpCode: number) {
    // Comes before the match on the text, so a 429 is a rate limit whatever its message says.
    if (httpCode === 429) throw new DDoSProtection(message);
    if (httpCode < 400) return;
    // Only the inner error text is matched, while the full message goes into the error raised.
    // Text that matches nothing becomes a bad request under 400 and a general exchange error under
    // any other failing status.
    const text = this.safeString(response.error, 'message');
    this.throwMatchedException(
      message,
      { exact: text, broad: text },
      httpCode === 400 ? BadRequest : ExchangeError,
    );
  }

  /** The end of a history as the exchange takes it, and the parameters without it. */
  protected endTimeAndParams(params: Dict): [endTime: string | undefined, params: Dict] {
    // Takes the end under either name and removes it from the parameters, so the raw number cannot
    // later overwrite the ISO text.
    const [until, query] = this.handleParamInteger2(params, 'until', 'endTime');
    return [this.iso8601(until), query];
  }

  /** The whole request for a history: from a start on the oldest entries, else the newest. */
  protected historyRequest(marketId: Str, since: Int, limit: Int, params: Dict): Dict {
    const [endTime, query] = this.endTimeAndParams(params);
    // Without a start, `reverse` is true; with one, even 0, it is undefined and not false. The
    // remaining parameters come last, so a caller can still set `reverse` or `count`.
    return {
      symbol: marketId,
      startTime: this.iso8601(since),
      reverse: since === undefined || undefined,
      count: limit,
      endTime,
      ...query,
    };
  }
}
