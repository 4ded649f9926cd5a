/*
 * Holds the base on which the other BitMart classes build: the exchange's description, the signing
 * of requests and the judging of answers. sign chooses between two hosts by the path and signs
 * exactly the text it sends, using the time from nonce. checkResponse turns failed answers into
 * errors, and isSuccess is the stricter test for callers that need a positive confirmation. Its
 * tables of limits, fees and error texts reach the shared client through describe.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { options } from './options.ts';

/**
 * A string, because codes are compared as text; checkResponse also assumes it when an answer has
 * no code.
 */
const SUCCESS_CODE = '1000';
/** Paths that the host of spot serves; that of contracts has the transfers to and from its account too. */
const spotPaths = /^(spot\/|account\/(?!v1\/transfer-contract|contract\/)|$)/;
/**
 * Anchored at both ends, so "OK" passes but a longer sentence that merely contains "success" does
 * not.
 */
const successText = /^(ok|success)$/i;

/** Ranges of 90 days are refused already. */
const days = 89;
/** No document tells whether orders are chosen by their start or by their end. */
const ofOrders = { days, page: 200, ofChanges: true };
/** Orders and trades of contracts are chosen by whole seconds. */
const unit = 1000;

/**
 * `ofOrders` is shared by four entries, so a change to it reaches all of them; closed orders and
 * liquidations add the unit of whole seconds to it.
 */
const listRules = {
  fetchBorrowInterest: { most: 100, picks: 'code since until' },
  fetchCanceledOrders: ofOrders,
  fetchClosedOrders: { ...ofOrders, unit },
  fetchDeposits: { most: 1000, picks: 'since', days },
  fetchFundingHistory: { most: 1000, picks: 'since', days },
  fetchFundingRateHistory: { most: 100, picks: 'since until' },
  fetchLedger: { most: 1000, picks: 'code since', days },
  fetchMyLiquidations: { ...ofOrders, unit },
  fetchMyTrades: { most: 200, picks: 'since', days, unit },
  fetchOHLCV: { most: 500 },
  fetchOpenOrders: { most: 200, picks: 'since until' },
  fetchTrades: { most: 50, picks: 'since until' },
  fetchOrdersByStatus: ofOrders,
  fetchTransfers: { least: 10, most: 100, picks: 'since', days, turns: { page: 'page' } },
  fetchWithdrawals: { most: 1000, picks: 'since', days },
};

/**
 * Rates are fractions, so 0.004 is 0.4%. Each tier is a lower bound with the rate that applies
 * from there: 300 falls into the tier of 250, with a taker rate of 0.0014. The bounds must stay in
 * rising order.
 */
const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.004,
  maker: 0.0035,
  tiers: {
    taker: [
      [0, 0.002],
      [10, 0.0018],
      [50, 0.0016],
      [250, 0.0014],
      [1000, 0.0012],
      [5000, 0.001],
      [25000, 0.0008],
      [50000, 0.0006],
    ],
    maker: [
      [0, 0.001],
      [10, 0.0009],
      [50, 0.0008],
      [250, 0.0007],
      [1000, 0.0006],
      [5000, 0.0005],
      [25000, 0.0004],
      [50000, 0.0003],
    ],
  },
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitmartApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so that subclasses can call the endpoint operations
 * as typed methods.
 */
export class BitmartApi extends Exchange {}

/** First link: description, signing and errors. */
export class BitmartCore extends BitmartApi {
  /**
   * Timeframes are in minutes, so a day is 1440 and a month counts as 30 days, 43200. The `uid` is
   * a required credential because sign puts it into the signed text.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitmart',
      name: 'BitMart',
      countries: ['US', 'CN', 'HK', 'KR'],
      version: 'v2',
      rateLimit: 33.34,
      hostname: 'bitmart.com',
      certified: true,
      pro: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: { cancelOrder: ['clientOrderId', 'client_order_id'], cancelOrders: ['clientOrderIds'] },
      },
      listRules,
      has: {
        ...supports(`
          spot margin swap borrowIsolatedMargin cancelAllOrders cancelOrder cancelOrders createMarketBuyOrderWithCost
          createOrder createOrders createPostOnlyOrder createReduceOnlyOrder createTrailingPercentOrder editOrder
          fetchBalance fetchBorrowInterest fetchCanceledOrders fetchClosedOrders fetchCurrencies fetchDeposit
          fetchDepositAddress fetchDeposits fetchDepositWithdrawFee fetchFundingHistory fetchFundingRate
          fetchFundingRateHistory fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLedger fetchMarkets
          fetchMarkOHLCV fetchMyLiquidations fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrdersByStatus fetchOrderTrades fetchPosition fetchPositionMode fetchPositions
          fetchStatus fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee fetchTransactionFee
          fetchTransfers fetchWithdrawAddresses fetchWithdrawal fetchWithdrawals repayIsolatedMargin setLeverage
          setPositionMode transfer withdraw`),
        ...lacks(`
          future option borrowCrossMargin createMarketOrderWithCost createMarketSellOrderWithCost
          createStopLimitOrder createStopMarketOrder createStopOrder fetchBorrowRateHistories fetchBorrowRateHistory
          fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchDepositWithdrawFees fetchFundingRates fetchLiquidations fetchMarginMode fetchOpenInterestHistory
          fetchOrders fetchTradingFees fetchTransactionFees fetchTransfer fetchWithdrawAddressesByNetwork
          reduceMargin repayCrossMargin setMarginMode`),
      },
      timeframes: {
        '1m': 1,
        '3m': 3,
        '5m': 5,
        '15m': 15,
        '30m': 30,
        '45m': 45,
        '1h': 60,
        '2h': 120,
        '3h': 180,
        '4h': 240,
        '1d': 1440,
        '1w': 10080,
        '1M': 43200,
      },
      urls: {
        api: { spot: 'https://api-cloud.{hostname}', swap: 'https://api-cloud-v2.{hostname}' },
        www: 'https://www.bitmart.com',
        doc: 'https://developer-pro.bitmart.com',
        fees: 'https://www.bitmart.com/fee/en',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, uid: true },
      fees: { trading: tradingFees },
      commonCurrencies: {
        $GM: 'GOLDMINER',
        $HERO: 'Step Hero',
        $PAC: 'PAC',
        BP: 'BEYOND',
        GDT: 'Gorilla Diamond',
        GLD: 'Goldario',
        MVP: 'MVP Coin',
        TRU: 'Truebit',
      },
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /**
   * sign sends this value as the timestamp and signs it too.
   */
  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override async fetchTime(params: Dict = {}) {
    const response = await this.publicGetSystemTime(params);
    return this.safeInteger(response.data, 'server_time');
  }

  override sign(path: string, group: string, method: string, params: Dict): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    // Tests the path template, which has no leading slash. `account/v1/wallet` goes to the spot
    // host, whereas `account/v1/transfer-contract` and paths outside the spot and account groups
    // go to the contract host.
    const host = this.urls.api[spotPaths.test(path) ? 'spot' : 'swap'];
    // GET and DELETE send their fields in the URL, the other methods in a JSON body.
    const hasBody = method !== 'GET' && method !== 'DELETE';
    const url = this.withQuery(`${this.implodeHostname(host)}/${filledPath}`, hasBody ? {} : fields);
    // Public requests need neither keys nor headers.
    if (group === 'public') return { url, method };
    this.checkRequiredCredentials();
    const timestamp = String(this.nonce());
    // Built once and used for both the signature and the request, as the two texts must agree to
    // the letter.
    const body = hasBody ? this.bodyOf(path, fields) : undefined;
    // Joins time, uid and content with "#", as in `1700000000000#uid#{"symbol":"BTC_USDT"}`.
    // Without a body the encoded query takes its place.
    const payload = `${timestamp}#${this.uid}#${body ?? this.urlencode(fields)}`;
    const headers = {
      'X-BM-KEY': this.apiKey,
      'X-BM-TIMESTAMP': timestamp,
      'X-BM-BROKER-ID': this.safeString(this.options, 'brokerId', options.brokerId),
      'Content-Type': 'application/json',
      'X-BM-SIGN': this.hmac(payload, this.secret!, this.sha256),
    };
    return { url, method, body, headers };
  }

  /** One endpoint wants the order id as an integer, and that may have more digits than a number holds. */
  private bodyOf(path: string, fields: Dict): string {
    const body = this.json(fields);
    // Removes the quotes in the finished text, as converting the id to a number would lose digits
    // above 9007199254740991. `"order_id":"12345678901234567890"` keeps all its digits and only
    // loses its quotes. An id with a leading zero stays quoted, since JSON allows no such number.
    return path.endsWith('/modify-limit-order') ? body.replace(/("order_id":)"([1-9]\d*)"/, '$1$2') : body;
  }

  override checkResponse(response: Dict, message: string) {
    const text = this.safeText(response, 'message');
    const code = this.safeText(response, 'code');
    // A missing message counts as "ok" and a missing code as success, but one that is present must
    // be right: a good code with a failure message still goes on to the errors.
    if (successText.test(text ?? 'ok') && (code ?? SUCCESS_CODE) === SUCCESS_CODE) return;
    // The text is tried before the code, so where both are known the text decides the kind of
    // error.
    this.throwMatchedException(message, { exact: text, broad: text }, null);
    this.throwMatchedException(message, { exact: code, broad: code });
  }

  /** Whether the answer says so: one without code and message raises no error, but proves nothing. */
  protected isSuccess(response: Dict): boolean {
    // One sign of success is enough here, but it must be present, whereas checkResponse accepts an
    // answer that has neither.
    return (
      this.safeString(response, 'code') === SUCCESS_CODE ||
      successText.test(this.safeString(response, 'message', ''))
    );
  }

  /** The refusal of a market type, in the words "does not support swap orders, only spot orders are accepted". */
  protected typeRefusal(methodName: string, type: string, accepted: string, things = 'orders'): NotSupported {
    // Returns the error without throwing it, so the caller has to write `throw`. `things` replaces
    // the word "orders"; fetchBalance passes "markets".
    return new NotSupported(
      `${this.id} ${methodName}() does not support ${type} ${things}, only ${accepted} ${things} are accepted`,
    );
  }
}
