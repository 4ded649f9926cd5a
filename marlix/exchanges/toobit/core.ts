/*
 * Describes the exchange to the base class, signs its requests and turns error answers into
 * exceptions. `describe` merges the endpoints, options, features and error tables into the base
 * description, and the later steps live off that: `sign` takes the host from `urls.api` and its
 * defaults from `options`. Answers go through `checkResponse`, which lets success codes pass and
 * hands the rest over for matching by code and text. The market, order and money classes build on
 * this one by inheritance.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { timeframes } from '../../protocols/toobit/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { defaultBrokerId, options } from './options.ts';

/** Of a span of time the exchange gives the newest records. Public lists have no fields for times. */
const history = { most: 1000, picks: 'since', days: Infinity };
/** Ids lead to older records. */
const withIds = { ...history, turns: { cursor: 'fromId', from: 'id' } };
/**
 * Rules spread from `history` keep what they don't replace: `fetchLedger` still has `most` 1000
 * and unlimited days, but its `picks` becomes "code since".
 */
const listRules = {
  fetchClosedOrders: history,
  fetchDeposits: withIds,
  fetchFundingRateHistory: { most: 1000, picks: 'since until' },
  fetchLedger: { ...history, picks: 'code since' },
  fetchMyTrades: withIds,
  fetchOHLCV: { most: 1000 },
  fetchOpenOrders: { most: 1000, picks: 'since until' },
  fetchOrders: history,
  fetchTrades: { most: 60, picks: 'since until' },
  fetchWithdrawals: withIds,
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface ToobitApi extends Endpoints<typeof api> {}
/**
 * The class and the interface of the same name merge, so calls such as `privateGetApiV1Account`
 * type-check without a declaration here. The compiler takes them on trust from `api`; a name
 * changed there shows up as a type error in the callers.
 */
export class ToobitApi extends Exchange {}

/** First link: description, signing and errors. */
export class ToobitCore extends ToobitApi {
  override describe(): Dict {
    // The later argument wins in the merge, so what stands here overrides the base description key
    // by key and leaves its other keys in place.
    return this.deepExtend(super.describe(), {
      id: 'toobit',
      name: 'Toobit',
      countries: ['KY'],
      version: 'v1',
      rateLimit: 20,
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId'] } },
      listPlaces: ['orderId'],
      listRules,
      contractName: /-(SWAP|PERP)\b/,
      has: {
        ...supports(`
          spot swap cancelAllOrders cancelOrder cancelOrders createOrder fetchBalance fetchBidsAsks
          fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits fetchFundingRateHistory
          fetchFundingRates fetchIndexOHLCV fetchLastPrices fetchLedger fetchLeverage fetchMarkets
          fetchMarkOHLCV fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchPositions fetchStatus fetchTickers fetchTime fetchTrades fetchTradingFees fetchWithdrawals
          setLeverage setMarginMode transfer withdraw`),
        ...lacks(`
          margin future option borrowCrossMargin borrowIsolatedMargin borrowMargin fetchAllGreeks
          fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory
          fetchBorrowRates fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates fetchGreeks
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchOption fetchOptionChain
          fetchVolatilityHistory repayCrossMargin repayIsolatedMargin`),
      },
      timeframes,
      urls: {
        api: { common: 'https://api.toobit.com', private: 'https://api.toobit.com' },
        www: 'https://www.toobit.com',
        doc: [
          'https://toobit-docs.github.io/apidocs/spot/v1/en/',
          'https://toobit-docs.github.io/apidocs/usdt_swap/v1/en/',
        ],
        fees: 'https://www.toobit.com/fee',
      },
      api,
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /**
   * `group` must be a key of `urls.api`, and whatever isn't "private" goes out unsigned, with its
   * parameters in the query and without key or headers.
   */
  override sign(path: string, group = 'common', method = 'GET', params: Params = {}): SignedRequest {
    const url = `${this.urls.api[group]}/${path}`;
    if (group !== 'private') return { url: this.withQuery(url, params), method };

    this.checkRequiredCredentials();
    // The window comes from the call, then from the options, then is 5000. The timestamp is read
    // while signing, so a request that is signed anew gets a fresh one.
    const time = {
      recvWindow:
        this.safeString(params, 'recvWindow') ?? this.safeString(this.options, 'recvWindow', '5000'),
      timestamp: this.milliseconds(),
    };
    // A batch travels as JSON, which is signed together with the query behind it.
    const batch = Array.isArray(params) ? this.json(params) : undefined;
    // `time` is spread last so that its values win over parameters of the same name. A batch
    // contributes no fields of its own: its query holds just `recvWindow` and `timestamp`.
    const fields = this.urlencode(Array.isArray(params) ? time : { ...params, ...time });
    // The hash covers the batch text with the query directly behind it, without a separator, and
    // `signature` itself stays outside. The very strings that were hashed must be sent, so
    // `fields` and `batch` are built once and used again; encoding them a second time in another
    // order would break the signature.
    const signed = `${fields}&signature=${this.hmac((batch ?? '') + fields, this.secret!, this.sha256)}`;
    const headers = {
      Referrer: 'MARLIX',
      'X-BB-APIKEY': this.apiKey,
      'X-BB-API-PLATFORM': this.safeString(this.options, 'brokerId', defaultBrokerId),
      'Content-Type': 'application/x-www-form-urlencoded',
    };
    // A plain POST or DELETE carries the signed fields as its form body. A GET, and a batch of
    // whatever method, carries them in the address, and the batch adds its JSON as the body.
    const isForm = !batch && (method === 'POST' || method === 'DELETE');
    return isForm
      ? { url, method, headers, body: signed }
      : { url: `${url}?${signed}`, method, headers, body: batch };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    // An answer without a code counts as success, as do "0" and "200". This matters for bare lists
    // and plain data records, which carry none.
    if (code === undefined || code === '0' || code === '200') return;
    this.throwMatchedException(message, { exact: code, broad: this.safeString(response, 'msg') });
  }
}
