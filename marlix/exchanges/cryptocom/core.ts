/*
 * Describes the exchange to the shared base class, builds its requests and turns refusals into
 * exceptions. describe() hands over the imported tables, and the two other steps rely on them:
 * sign() finds the host in urls.api, and handleErrors() has codes looked up that errorCodes sorts.
 * Public calls become an address with a query, private ones a signed JSON body. The signed text
 * comes from paramsToString(), which must agree with the body that goes out.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadResponse, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { TICK_SIZE } from '../../base/precision.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { options, timeframes, tradingFees } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CryptocomApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name, so calls such as
 * v1PrivatePostPrivateGetPositions() type-check in the subclasses. Renaming only one of the two
 * would break that.
 */
export class CryptocomApi extends Exchange {}

/** Requests for orders and payments, which may have been carried out whatever the answer lacks. */
const changingPath = /\b(create|amend|close)-/;

/** A page goes on behind the last record, whose nanosecond tells the place. */
const behind = (from: string) => ({ cursor: 'lastNanosecond', from });
/** The account's trades, orders and ledger are kept for six months. */
const ofAccount = { most: 100, picks: 'since', days: 7, kept: 184, turns: behind('create_time_ns') };
/**
 * It is not said whether they are chosen by their creation or their last change. Their nanosecond is that of the
 * creation, and so may lead nowhere.
 */
const pastOrders = { ...ofAccount, ofChanges: true, turns: undefined };
/** Pages of payments are counted from 0. */
const ofWallet = { most: 200, picks: 'since', days: Infinity, turns: { page: 'page', first: 0 } };

/** Of a window that holds more, the exchange gives the newest. */
const listRules = {
  fetchClosedOrders: pastOrders,
  fetchDeposits: ofWallet,
  fetchFundingRateHistory: { days: Infinity },
  fetchLedger: { ...ofAccount, picks: 'code since', turns: behind('event_timestamp_ns') },
  fetchMyTrades: ofAccount,
  fetchOHLCV: { most: 300 },
  fetchOrders: pastOrders,
  fetchTrades: { most: 150, picks: 'since', days: 7, turns: behind('tn') },
  fetchWithdrawals: ofWallet,
};

/** First link: description, signing and errors. */
export class CryptocomCore extends CryptocomApi {
  override describe(): Dict {
    // The values below are laid over the inherited ones: nested tables are joined, not replaced,
    // so whatever is not named here stays as the parent has it. In has, the three lists are spread
    // one after another; a name put in two of them would take the value of the later list.
    return this.deepExtend(super.describe(), {
      id: 'cryptocom',
      name: 'Crypto.com',
      countries: ['MT'],
      version: 'v2',
      rateLimit: 10,
      certified: true,
      pro: true,
      precisionMode: TICK_SIZE,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: { cancelOrder: ['clientOrderId', 'client_oid'] },
      },
      listRules,
      // Most plain refusals come with it.
      statusesOfRefusals: [500],
      has: {
        ...supports(`
          spot margin swap future option cancelAllOrders cancelOrder cancelOrders cancelOrdersForSymbols
          closePosition createOrder createOrders createStopOrder createTriggerOrder editOrder fetchAccounts
          fetchBalance fetchCurrencies fetchDepositAddress fetchDepositAddressesByNetwork fetchDeposits
          fetchDepositWithdrawFees fetchFundingRate fetchFundingRateHistory fetchLedger fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchPosition
          fetchPositions fetchSettlementHistory fetchTicker fetchTickers fetchTrades fetchTradingFee
          fetchTradingFees fetchWithdrawals sandbox withdraw`),
        ...emulates('fetchClosedOrders', 'fetchDepositWithdrawFee'),
        ...lacks(`
          CORS addMargin closeAllPositions createMarketBuyOrderWithCost createMarketOrderWithCost
          createMarketSellOrderWithCost fetchBidsAsks fetchBorrowInterest fetchBorrowRateHistories
          fetchBorrowRateHistory fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddresses
          fetchDepositsWithdrawals fetchFundingHistory fetchFundingRates fetchGreeks fetchIndexOHLCV
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverage fetchLeverageTiers
          fetchMarginAdjustmentHistory fetchMarginMode fetchMarketLeverageTiers fetchMarkOHLCV
          fetchMySettlementHistory fetchPositionHistory fetchPositionMode fetchPositionsHistory
          fetchPremiumIndexOHLCV fetchStatus fetchTime fetchTransactionFees fetchTransactions fetchTransfers
          fetchUnderlyingAssets fetchVolatilityHistory reduceMargin repayCrossMargin repayIsolatedMargin
          setLeverage setMarginMode setPositionMode transfer`),
      },
      timeframes,
      urls: {
        api: {
          base: 'https://api.crypto.com',
          v1: 'https://api.crypto.com/exchange/v1',
          v2: 'https://api.crypto.com/v2',
          derivatives: 'https://deriv-api.crypto.com/v1',
        },
        test: {
          v1: 'https://uat-api.3ona.co/exchange/v1',
          v2: 'https://uat-api.3ona.co/v2',
          derivatives: 'https://uat-api.3ona.co/v2',
        },
        www: 'https://crypto.com',
        doc: [
          'https://exchange-docs.crypto.com/exchange/v1/rest-ws/index.html',
          'https://exchange-docs.crypto.com/spot/index.html',
          'https://exchange-docs.crypto.com/derivatives/index.html',
        ],
        fees: 'https://crypto.com/exchange/document/fees-limits',
        referral: { url: 'https://crypto.com/exchange', discount: 0.75 },
      },
      api,
      fees: { trading: tradingFees },
      commonCurrencies: { USD_STABLE_COIN: 'USDC' },
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override nonce(): number {
    return this.milliseconds();
  }

  override sign(
    path: string,
    [group, access]: [group: string, access: string],
    method = 'GET',
    params: Dict = {},
  ): SignedRequest {
    // The group names an entry of urls.api, such as v1 or derivatives. The test table has no entry
    // for base, which is how a host can be missing.
    const host = this.urls.api[group];
    if (!host) throw new NotSupported(`${this.id} does not offer ${path} in its sandbox`);
    const url = `${host}/${path}`;
    // Returns before the credentials are checked, so public data can be had without keys.
    if (access === 'public') return { url: this.withQuery(url, params), method };
    this.checkRequiredCredentials();
    // Taken once, then used as id, as nonce and twice in the payload. A second call to nextNonce()
    // could give another number, and the signature would no longer fit the body.
    const id = this.nextNonce();
    const nonce = String(id);
    // The order is fixed, with nothing between the parts. For path private/get-positions, number
    // 1700000000000, key K and { instrument_name: 'X' } it reads
    // private/get-positions1700000000000Kinstrument_nameX1700000000000.
    const payload = path + nonce + this.apiKey + this.paramsToString(params) + nonce;
    const envelope = {
      id,
      method: path,
      params,
      api_key: this.apiKey,
      sig: this.hmac(payload, this.secret!, this.sha256),
      nonce,
    };
    return { url, method, headers: { 'Content-Type': 'application/json' }, body: this.json(envelope) };
  }

  /** What is signed of the parameters: every key, in order, before its value, without anything in between. */
  paramsToString(value: unknown): string {
    // Items keep their given order and only keys are sorted: [{ b: 2, a: 1 }, 'x'] becomes a1b2x.
    if (Array.isArray(value)) return value.map((item) => this.paramsToString(item)).join('');
    if (!this.isDictionary(value)) return String(value);
    // A key without a value is left out because JSON cannot carry undefined; signing it would
    // cover something the body lacks. { limit: 10, instrument_name: 'X', since: undefined } gives
    // instrument_nameXlimit10.
    return Object.keys(value)
      .filter((key) => value[key] !== undefined)
      .toSorted()
      .map((key) => key + this.paramsToString(value[key]))
      .join('');
  }

  /** Every answer carries a code, so one without it comes from something in between, whose status tells. */
  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    responseBody: string,
    response: any,
  ): unknown {
    const code = this.safeString(response, 'code');
    // A 502 without a code ends here, so nothing is looked up and the status is left to decide.
    if (code === undefined && httpCode >= 500) return undefined;
    // With a good status and no code, a reading call goes on to the lookup below, but a path such
    // as private/create-order must not: the caller has to learn that an order or payment may exist
    // before trying again.
    if (code === undefined && httpCode < 400 && changingPath.test(url)) {
      throw new BadResponse(`${this.id} got no code; the request may have been carried out: ${responseBody}`);
    }
    // Only '0' means success. The code was read as text, so 306 in an answer can be matched with
    // the '306' listed under InsufficientFunds.
    if (code !== '0') this.throwMatchedException(`${this.id} ${responseBody}`, { exact: code });
    return undefined;
  }
}
