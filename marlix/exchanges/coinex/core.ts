/*
 * Describes the exchange to the base class, signs its requests and decides whether an answer
 * counts as a success. A request goes through sign, which fills in the path and then returns it
 * unsigned for public groups, or signs it in one of three ways: perpetual, version 1 or version 2.
 * An answer goes through checkResponse, and one that is refused ends in throwRefusal, which looks
 * up the error tables named in the description. The helpers for margin mode and account type are
 * here because the classes further down the chain build their requests with them.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { options } from './options.ts';

const host = 'https://api.coinex.com';

/** The paths of version 1 that place an order: "order/limit", "order/stop/market", "order/put_stop_limit" ... */
const newOrderPath = /^order\/(.*[/_])?(limit|market)$/;

/** The most candles in one answer. */
export const MOST_CANDLES = 1000;
const turns = { page: 'page' };
/** Lists that always hold the newest records. */
const untimed = { most: 1000, picks: 'since until' };
/** Those that hold the newest of a range. */
const timed = { most: 1000, picks: 'since', days: Infinity, turns };

/**
 * The whole message has to match: "Success", "OK" and "ok" pass, but "Success." or an empty
 * message does not.
 */
const successWords = /^(Success|Succeeded|[oO][kK])$/;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinexApi extends Endpoints<typeof api> {}
/**
 * Declaration merging gives this class the members of the interface above for type checking only.
 * At run time the endpoint methods have to come from elsewhere, not from this empty body.
 */
export class CoinexApi extends Exchange {}

/** First link: description, signing, errors, and how the exchange tells its accounts apart. */
export class CoinexCore extends CoinexApi {
  /**
   * The keys under `urls.api` must match the group names that sign receives, for it looks up the
   * address by them. Both perpetual entries hold a path prefix as well as the host, and sign puts
   * the version after it.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'coinex',
      name: 'CoinEx',
      countries: ['CN'],
      version: 'v2',
      rateLimit: 2.5,
      rollingWindowSize: 1000,
      certified: true,
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId', 'client_id'] } },
      listRules: {
        fetchOpenOrders: untimed,
        fetchClosedOrders: { ...untimed, turns },
        fetchOrdersByStatus: untimed,
        fetchTrades: { ...untimed, turns: { cursor: 'last_id', from: 'deal_id' } },
        fetchOHLCV: { most: MOST_CANDLES },
        fetchMyTrades: timed,
        fetchFundingRateHistory: timed,
        fetchFundingHistory: { days: Infinity, page: 100, turns },
        // It is not said whether they are chosen by their beginning or their end.
        fetchPositionHistory: { days: Infinity, page: 100, turns, ofChanges: true },
        fetchTransfers: { days: Infinity, page: 100, turns },
        // One page, for a loan bears the time of its expiry: while pages are turned, a running one would be left out.
        fetchBorrowInterest: { usual: 100 },
        fetchDeposits: { page: 100, turns },
        fetchWithdrawals: { page: 100, turns },
      },
      has: {
        ...supports(`
          spot margin swap addMargin borrowIsolatedMargin cancelAllOrders cancelOrder cancelOrders
          closePosition createDepositAddress createMarketBuyOrderWithCost createOrder createOrders
          createReduceOnlyOrder createStopLossOrder createStopOrder createTakeProfitOrder createTriggerOrder
          editOrder editOrders fetchBalance fetchBorrowInterest fetchClosedOrders fetchCurrencies
          fetchDepositAddress fetchDeposits fetchDepositWithdrawFee fetchDepositWithdrawFees
          fetchFundingHistory fetchFundingInterval fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchIsolatedBorrowRate fetchLeverage fetchLeverageTiers
          fetchMarginAdjustmentHistory fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrdersByStatus fetchPosition fetchPositionHistory fetchPositions fetchTicker
          fetchTickers fetchTime fetchTrades fetchTradingFee fetchTradingFees fetchTransfers
          fetchWithdrawals reduceMargin repayIsolatedMargin setLeverage setMarginMode transfer withdraw`),
        ...emulates('fetchMarketLeverageTiers'),
        ...lacks(`
          future option borrowCrossMargin closeAllPositions createMarketOrderWithCost
          createMarketSellOrderWithCost fetchBorrowRateHistories fetchBorrowRateHistory fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingIntervals
          fetchIndexOHLCV fetchIsolatedBorrowRates fetchLeverages fetchMarkOHLCV fetchPositionsHistory
          fetchPositionsRisk fetchPremiumIndexOHLCV fetchTransfer fetchWithdrawal repayCrossMargin
          setPositionMode`),
      },
      timeframes: {
        '1m': '1min',
        '3m': '3min',
        '5m': '5min',
        '15m': '15min',
        '30m': '30min',
        '1h': '1hour',
        '2h': '2hour',
        '4h': '4hour',
        '6h': '6hour',
        '12h': '12hour',
        '1d': '1day',
        '3d': '3day',
        '1w': '1week',
      },
      urls: {
        api: {
          public: host,
          private: host,
          perpetualPublic: `${host}/perpetual`,
          perpetualPrivate: `${host}/perpetual`,
        },
        www: 'https://www.coinex.com',
        doc: 'https://docs.coinex.com/api/v2',
        fees: 'https://www.coinex.com/fees',
      },
      api,
      fees: {
        trading: { maker: 0.001, taker: 0.001 },
        funding: { withdraw: { BCH: 0, BTC: 0.001, LTC: 0.001, ETH: 0.001, ZEC: 0.0001, DASH: 0.0001 } },
      },
      limits: { amount: { min: 0.001 } },
      commonCurrencies: { ACM: 'Actinium' },
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /**
   * All three ways of signing send this value as the time of the request, so it has to be a clock
   * reading in milliseconds and not a mere counter.
   */
  override nonce(): number {
    return this.milliseconds();
  }

  override sign(
    path: string,
    [version, group]: [string, string],
    method: string,
    params: Dict,
  ): SignedRequest {
    // The id is set before the path is resolved so that it is among the fields that get signed and
    // sent. A `client_id` from the caller is kept. The test is made on the path as declared:
    // "order/stop/market" matches, while a path that goes on after "market" does not.
    if (method === 'POST' && newOrderPath.test(path)) params.client_id ??= this.newClientOrderId('_');
    const [filledPath, fields] = this.resolvePath(path, params);
    // Kept apart from the host because version 2 signs the path, with its version, but not the
    // host.
    const address = `/${version}/${filledPath}`;
    const url = this.urls.api[group] + address;
    // Public requests leave here, before the credentials are checked, so they work without keys.
    if (group === 'public' || group === 'perpetualPublic')
      return { url: this.withQuery(url, fields), method };
    this.checkRequiredCredentials();
    // The group is tested before the version, so a private perpetual path is signed the perpetual
    // way whatever its version.
    if (group === 'perpetualPrivate') return this.signPerpetual(url, method, fields);
    if (version === 'v1') return this.signVersion1(url, method, fields);

    const sorted = this.keysort(fields);
    // Only a POST has a body; for the other methods the fields go into the query. An empty body is
    // still sent as JSON, and `undefined` is what marks the absence of one.
    const body = method === 'POST' ? this.json(sorted) : undefined;
    const query = body === undefined ? this.rawencode(sorted) : '';
    // With no fields this stays empty, so that no lone "?" is signed or sent.
    const search = query && `?${query}`;
    // Read once, because the time in the header has to be the very one that was signed.
    const timestamp = String(this.nonce());
    // The signed text is method, path, then body or query, then time, with nothing between them. A
    // GET of "/v2/x" with `a` = 1 at time 1700 signs "GET/v2/x?a=11700". The body and query used
    // here must be the same strings that are returned, or the signature no longer fits the
    // request.
    const headers = {
      'Content-Type': 'application/json',
      Accept: 'application/json',
      'X-COINEX-KEY': this.apiKey,
      'X-COINEX-SIGN': this.hmac(method + address + (body ?? search) + timestamp, this.secret!, this.sha256),
      'X-COINEX-TIMESTAMP': timestamp,
    };
    return { url: url + search, method, body, headers };
  }

  /**
   * Sorts the fields, signs them as a query with the secret added at the end, and sends that same
   * query without the secret. GET and PUT carry it in the address, other methods as a form body.
   * The caller's fields are spread last, so one called `timestamp` replaces ours before signing.
   */
  private signPerpetual(url: string, method: string, fields: Dict): SignedRequest {
    const sorted = this.keysort({ access_id: this.apiKey, timestamp: String(this.nonce()), ...fields });
    const query = this.rawencode(sorted);
    const headers = {
      Authorization: this.hash(`${query}&secret_key=${this.secret}`, this.sha256),
      AccessId: this.apiKey,
    };
    if (method === 'GET' || method === 'PUT') return { url: `${url}?${query}`, method, headers };
    return {
      url,
      method,
      body: query,
      headers: { ...headers, 'Content-Type': 'application/x-www-form-urlencoded' },
    };
  }

  /** The signature covers the fields as a query, also where they travel as JSON. */
  private signVersion1(url: string, method: string, fields: Dict): SignedRequest {
    // Key and time are fields like the others here, so they are sorted and signed with them, and a
    // POST repeats them in its JSON. The time is called `tonce` here, where the perpetual requests
    // say `timestamp`.
    const sorted = this.keysort({ access_id: this.apiKey, tonce: String(this.nonce()), ...fields });
    const query = this.rawencode(sorted);
    const headers = {
      Authorization: this.hash(`${query}&secret_key=${this.secret}`, this.md5).toUpperCase(),
      'Content-Type': 'application/json',
    };
    if (method === 'POST') return { url, method, headers, body: this.json(sorted) };
    return { url: `${url}?${query}`, method, headers };
  }

  /**
   * Joins the `brokerId` option, or the one from the options file if none is set, the separator
   * and a random part. With "abc" and "_" the id begins with "abc_".
   */
  protected newClientOrderId(separator: string): string {
    return this.safeString(this.options, 'brokerId', options.brokerId) + separator + this.uuid16();
  }

  /**
   * Code 0 is needed but does not suffice: there must also be a success word as the message, or
   * data that is not zero. Code 0 with the message "busy" and no data is refused.
   */
  override checkResponse(response: Dict) {
    const isConfirmed =
      successWords.test(this.safeString(response, 'message', '')) || this.omitZero(response.data);
    if (!this.hasSuccessCode(response) || !isConfirmed) this.throwRefusal(response);
  }

  /**
   * Compares as text, so 0 and "0" count alike and a missing code is no success.
   */
  protected hasSuccessCode(answer: Dict): boolean {
    return this.safeString(answer, 'code') === '0';
  }

  /** Raises for a whole answer, or for one entry of a batch. */
  protected throwRefusal(answer: Dict): void {
    // The code is matched exactly and the text broadly against the error tables. If neither is
    // known the general refusal is thrown, so this method never returns. An answer without a
    // message is quoted whole as JSON.
    const text = this.safeText(answer, 'message');
    const message = `${this.id} ${text ?? this.json(answer)}`;
    this.throwMatchedException(message, { broad: text, exact: this.safeString(answer, 'code') }, null);
    throw this.refusalError(message);
  }

  /** The parameter `margin: true` and the default type "margin" stand for isolated margin, the only kind on spot. */
  override handleMarginModeAndParams(
    methodName: string,
    params: Dict = {},
    defaultValue?: string,
  ): [marginMode: Str, params: Dict] {
    // Takes `margin` out of the parameters so that it is not sent on to the exchange. A margin
    // mode found by the base class wins over both other signs. For example, `margin: true` with
    // `limit: 5` gives "isolated" and leaves only the limit.
    const [marginMode, { margin, ...query }] = super.handleMarginModeAndParams(
      methodName,
      params,
      defaultValue,
    );
    const isMargin = margin === true || this.options.defaultType === 'margin';
    return [marginMode ?? (isMargin ? 'isolated' : undefined), query];
  }

  /** The account that a request for this type of market concerns, as its `market_type`. */
  protected accountAndParams(
    methodName: string,
    type: string,
    params: Dict,
  ): [account: string, params: Dict] {
    // The margin mode is taken out of the parameters for swaps too, though the account is then
    // FUTURES in any case.
    const [marginMode, query] = this.handleMarginModeAndParams(methodName, params);
    return [type === 'swap' ? 'FUTURES' : marginMode ? 'MARGIN' : 'SPOT', query];
  }
}
