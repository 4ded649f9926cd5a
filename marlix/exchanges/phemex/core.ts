import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import { readsAfterOrders, type RateLimit } from '../../base/rateLimits.ts';
import type { Currency, Dict, Int, Market, Num, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { options, plainSettles, timeframes } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface PhemexApi extends Endpoints<typeof api> {}
export class PhemexApi extends Exchange {}

const newOrders = new Set(['g-orders', 'spot/orders', 'orders']);

/** These take their fields in the address as well as in the body. */
const postsWithQuery = new Set([
  'positions/assign',
  'g-positions/assign',
  'phemex-withdraw/wallets/api/createWithdraw',
]);

/** What has to do with trading is counted apart; any other request costs 5. */
const rateLimits: RateLimit[] = [
  // Orders, and what is read of the account outside of their line; what is read within it follows them anyhow.
  readsAfterOrders(({ method, group, cost }) => group === 'private' && (method === 'GET') === (cost === 5)),
  { of: ({ group, cost }) => group === 'private' && cost !== 5, apart: true },
];

const byOffset = { offset: 'offset' };
/** They know no times, and without a limit only twenty records would come. */
const payments = { most: 200, asksMost: true, picks: 'since until', turns: byOffset };

/** It is not said whether they are chosen by their creation or their last change. */
const pastOrders = { most: 200, picks: 'since', days: Infinity, ofChanges: true };

/** Of a span of time the exchange gives the newest records. Many lists have no fields for times. */
const listRules = {
  fetchClosedOrders: pastOrders,
  fetchConvertTradeHistory: { most: 200, picks: 'since', days: Infinity },
  fetchDeposits: payments,
  fetchFundingHistory: {
    most: 200,
    refusal: 'limit argument cannot exceed 200',
    picks: 'since until',
    turns: byOffset,
  },
  fetchFundingRateHistory: { most: 100, days: Infinity },
  fetchMyTrades: { most: 200, picks: 'since until', days: Infinity, turns: byOffset },
  fetchOHLCV: { most: 2000, picks: 'since until' },
  fetchOrders: pastOrders,
  fetchPositionHistory: { most: 200, picks: 'since until', turns: byOffset },
  fetchTrades: { most: 1000, picks: 'since until' },
  fetchTransfers: { most: 200, picks: 'since', days: Infinity },
  fetchWithdrawals: payments,
};

const groupsAt = (host: string) => ({
  v1: `${host}/v1`,
  v2: host,
  public: `${host}/exchange/public`,
  private: host,
});

/**
 * First link: description, signing, errors, and the two forms of numbers. A field that ends in Ep, Ev or Er is an
 * integer, scaled by the `priceScale`, `valueScale` or `ratioScale` of its market or currency. One that ends in Rp, Rv,
 * Rq or Rr is plain.
 */
export class PhemexCore extends PhemexApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'phemex',
      name: 'Phemex',
      countries: ['CN'],
      version: 'v1',
      rateLimit: 120.5,
      rateLimits,
      hostname: 'api.phemex.com',
      pro: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: { cancelOrder: ['clientOrderId', 'clOrdID'] },
      },
      listRules,
      has: {
        ...supports(`
          spot swap cancelAllOrders cancelOrder createConvertTrade createOrder createReduceOnlyOrder
          createStopLimitOrder createStopMarketOrder createStopOrder editOrder fetchBalance fetchClosedOrders
          fetchConvertQuote fetchConvertTradeHistory fetchCurrencies fetchDepositAddress fetchDeposits
          fetchFundingHistory fetchFundingRate fetchFundingRateHistory fetchLeverageTiers fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchPositionADLRank fetchPositionHistory fetchPositions fetchPositionsADLRank fetchTicker
          fetchTickers fetchTrades fetchTransfers fetchWithdrawals sandbox setLeverage setMargin setMarginMode
          setPositionMode transfer withdraw`),
        ...emulates('fetchMarketLeverageTiers'),
        ...lacks(`
          margin future option addMargin borrowCrossMargin borrowIsolatedMargin borrowMargin closePosition
          fetchAllGreeks fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory
          fetchBorrowRates fetchBorrowRatesPerSymbol fetchConvertTrade fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingRateHistories
          fetchFundingRates fetchGreeks fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchLeverage fetchMarkOHLCV fetchOption fetchOptionChain fetchPositionsRisk fetchPremiumIndexOHLCV
          fetchTradingFee fetchTradingFees fetchVolatilityHistory reduceMargin repayCrossMargin
          repayIsolatedMargin`),
      },
      timeframes,
      urls: {
        api: groupsAt('https://{hostname}'),
        test: groupsAt('https://testnet-api.phemex.com'),
        www: 'https://phemex.com',
        doc: 'https://phemex-docs.github.io',
        fees: 'https://phemex.com/fees-conditions',
      },
      api,
      fees: { trading: { tierBased: false, percentage: true, taker: 0.001, maker: 0.001 } },
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
    body?: string,
  ): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const query = method !== 'POST' || postsWithQuery.has(path) ? this.urlencodeWithArrayRepeat(fields) : '';
    const url = `${this.implodeHostname(this.urls.api[group])}/${filledPath}${query && `?${query}`}`;
    if (group !== 'private') return { url, method, headers, body };

    this.checkRequiredCredentials();
    if (method === 'POST' && newOrders.has(path)) {
      params.clOrdID ??= this.safeString(this.options, 'brokerId', options.brokerId) + this.uuid16();
    }
    const expiry = String(this.seconds() + this.safeInteger(this.options, 'x-phemex-request-expiry', 60));
    const content = method === 'POST' ? this.json(params) : undefined;
    const payload = `/${filledPath}${query}${expiry}${content ?? ''}`;
    return {
      url,
      method,
      body: content,
      headers: {
        'x-phemex-access-token': this.apiKey,
        'x-phemex-request-expiry': expiry,
        ...(content && { 'Content-Type': 'application/json' }),
        'x-phemex-request-signature': this.hmac(payload, this.secret!, this.sha256),
      },
    };
  }

  override checkResponse(response: Dict, message: string) {
    const error = this.safeDict(response, 'error', response);
    const code = this.safeText(error, 'code');
    if (code === undefined || code === '0') return;
    this.throwMatchedException(message, { exact: code, broad: this.safeString(error, 'msg') });
  }

  /** Of swaps with plain numbers, another list of own trades than the usual one knows times. It needs a symbol. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    if (method !== 'fetchMyTrades') return rule;
    if (symbol === undefined) return { turns: byOffset };
    return plainSettles.has(symbol.split(':')[1]) ? { days: Infinity, using: { isTimed: true } } : rule;
  }

  protected hasPlainNumbers(market?: Market): boolean {
    return plainSettles.has(market?.settle);
  }

  /** The records of an answer, which stand in `data` or in its `rows`; those of "api-data" come as they are. */
  protected rowsOf(response: any): any[] {
    if (Array.isArray(response)) return response;
    return this.itemsOf(this.safeList(response, 'data') ?? this.safeList(response.data, 'rows'));
  }

  /** Reads nanoseconds as milliseconds, which some fields of that name hold already. */
  protected timeOf(raw: unknown, ...keys: (string | number)[]): Int {
    const time = this.safeIntegerN(raw, keys);
    if (String(time).length === 13) return time;
    return this.safeIntegerProductN(raw, keys, 0.000001);
  }

  /** Nothing is rounded: a value with more decimals than the scale gives a fraction. */
  toEn(value: string | number, scale: Int): number {
    // Unscaled, the exchange would read the value as a far smaller one.
    if (scale === undefined) throw new NotSupported(`${this.id} has no scale at which to send ${value}`);
    const scaled: Str = Precise.stringMul(this.numberToString(value), `1e${scale}`);
    if (scaled === undefined) throw new BadRequest(`${this.id} cannot send ${value} as a number`);
    return this.parseToNumeric(scaled);
  }

  toEv(value: string | Num, record?: Market | Currency): string | Num {
    return this.valueIsDefined(value) && record
      ? this.toEn(value!, this.safeInteger(record, 'valueScale'))
      : value;
  }

  toEp(value: string | Num, market?: Market): string | Num {
    return this.valueIsDefined(value) && market
      ? this.toEn(value!, this.safeInteger(market, 'priceScale'))
      : value;
  }

  fromEn(scaled: Str, scale: Int): Str {
    return scale === undefined ? undefined : Precise.stringMul(scaled, `1e${-scale}`);
  }

  fromEp(scaled: Str, market?: Market): Str {
    return market ? this.fromEn(scaled, this.safeInteger(market, 'priceScale')) : scaled;
  }

  fromEv(scaled: Str, record?: Market | Currency): Str {
    return record ? this.fromEn(scaled, this.safeInteger(record, 'valueScale')) : scaled;
  }

  fromEr(scaled: Str, market?: Market): Str {
    return market ? this.fromEn(scaled, this.safeInteger(market, 'ratioScale')) : scaled;
  }

  /** Readers of a record's scaled fields: prices, base amounts, and quote amounts or rates. */
  protected scaledFields(raw: Dict, market: Market) {
    return {
      price: (...keys: string[]) => this.fromEp(this.safeStringN(raw, keys), market),
      value: (...keys: string[]) => this.fromEv(this.safeStringN(raw, keys), market),
      ratio: (...keys: string[]) => this.fromEr(this.safeStringN(raw, keys), market),
    };
  }
}
