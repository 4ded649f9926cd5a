/*
 * Forms the base of the exchange's class chain: it describes abilities, addresses and limits,
 * signs requests and turns refusals into errors. An outgoing request passes through `sign`, which
 * fills the path, picks the base address and then leaves it unsigned, signs its query or signs it
 * in headers. Answers are checked in `handleErrors`, first by status and then by code. The
 * protected helpers at the end let derived classes find a market, choose its endpoint group, name
 * it in a request and unwrap the answer.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { readsAfterOrders, type RateLimit } from '../../base/rateLimits.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import { checkCodeAndMessage, checkStatusAndFilters } from '../../protocols/binance/refusals.ts';
import { signedQueryRequest } from '../../protocols/binance/signature.ts';
import { api } from './endpoints.ts';
import { exceptions } from './errors.ts';
import { features } from './features.ts';
import { fees, options, timeframes } from './options.ts';

/**
 * Shared by deposits and withdrawals. `Infinity` puts no bound on the span of days, and further
 * pages are asked for by `offset`.
 */
const payments = { most: 1000, picks: 'since', days: Infinity, turns: { offset: 'offset' } };

/** Of a span of time the exchange gives the newest records. Open orders stand among the others. */
const listRules = {
  // Nobody tells by which of an order's times it is chosen.
  fetchClosedOrders: { most: 1000, picks: 'kind since', days: Infinity, ofChanges: true },
  fetchDeposits: payments,
  fetchMyTrades: { most: 1000, picks: 'since', days: Infinity },
  fetchOHLCV: { most: 1440, picks: 'since until' },
  fetchTrades: { most: 1000, picks: 'since until' },
  fetchTransfers: { most: 200, picks: 'since', days: Infinity, turns: { page: 'page' } },
  fetchWithdrawals: payments,
};

/**
 * In milliseconds. The two limits that use it, 100 and 1,100, add up to the 1,200 weights of spot.
 */
const MINUTE = 60_000;

/** Spot takes 1,200 weights a minute, of which orders, cancels and withdrawals need 100. Perpetuals follow the common pace. */
const rateLimits: RateLimit[] = [
  readsAfterOrders(/ spot v\d private /),
  { of: /^(POST|DELETE) spot v1 private /, most: 100, per: MINUTE, apart: true },
  // 3000 in an hour.
  { of: / spot v1 private (deposit|withdraw)\/history$/, weight: 120 },
  { of: / spot v/, most: 1100, per: MINUTE, weight: ({ cost }) => cost, apart: true },
];

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitrueApi extends Endpoints<typeof api> {}
/**
 * Bearing the interface's name, the class merges with it, so calls such as
 * `spotV1PrivateGetAccount` pass the type check although the body is empty. The operations
 * themselves must come from elsewhere at run time.
 */
export class BitrueApi extends Exchange {}

/** First link: description, signing, errors, and which service a market belongs to. */
export class BitrueCore extends BitrueApi {
  /**
   * Merged over the parent's description, so what isn't named here keeps its inherited value. In
   * `has` the spreads run from `supports` through `emulates` to `lacks`: a name put into two of
   * them takes the value of the later one.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitrue',
      name: 'Bitrue',
      countries: ['SG'],
      version: 'v1',
      rateLimit: 10,
      rateLimits,
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId', 'origClientOrderId'] } },
      listPlaces: ['fromIdx'],
      listRules,
      has: {
        ...supports(`
          spot swap cancelAllOrders cancelOrder createMarketBuyOrderWithCost createOrder createReduceOnlyOrder
          createStopLimitOrder createStopMarketOrder createStopOrder fetchBalance fetchBidsAsks fetchClosedOrders
          fetchCurrencies fetchDeposits fetchDepositWithdrawFees fetchMarkets fetchMyTrades fetchOHLCV
          fetchOpenOrders fetchOrder fetchOrderBook fetchStatus fetchTicker fetchTickers fetchTime fetchTrades
          fetchTransfers fetchWithdrawals setLeverage setMargin transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee'),
        ...lacks(`
          margin future option addMargin borrowCrossMargin borrowIsolatedMargin borrowMargin closeAllPositions
          closePosition createMarketOrderWithCost createMarketSellOrderWithCost
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs fetchBorrowInterest
          fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
          fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddress
          fetchDepositsWithdrawals fetchFundingHistory fetchFundingInterval fetchFundingIntervals fetchFundingRate
          fetchFundingRateHistory fetchFundingRates fetchGreeks fetchIndexOHLCV fetchIsolatedBorrowRate
          fetchIsolatedBorrowRates fetchIsolatedPositions fetchLeverage fetchLeverages fetchLeverageTiers
          fetchLiquidations fetchLongShortRatio fetchLongShortRatioHistory fetchMarginAdjustmentHistory
          fetchMarginMode fetchMarginModes fetchMarketLeverageTiers fetchMarkOHLCV fetchMarkPrices
          fetchMyLiquidations fetchMySettlementHistory fetchOpenInterest fetchOpenInterestHistory
          fetchOpenInterests fetchOption fetchOptionChain fetchOrders fetchPosition fetchPositionHistory
          fetchPositionMode fetchPositions fetchPositionsHistory fetchPositionsRisk fetchPremiumIndexOHLCV
          fetchSettlementHistory fetchTradingFee fetchTradingFees fetchTransactionFees fetchTransactions
          fetchVolatilityHistory reduceMargin repayCrossMargin repayIsolatedMargin setMarginMode setPositionMode`),
      },
      timeframes,
      urls: {
        api: {
          spot: 'https://openapi.bitrue.com/api',
          fapi: 'https://fapi.bitrue.com/fapi',
          dapi: 'https://fapi.bitrue.com/dapi',
          kline: 'https://www.bitrue.com/kline-api',
        },
        www: 'https://www.bitrue.com',
        doc: 'https://www.bitrue.com/api-docs',
      },
      api,
      fees,
      commonCurrencies: { MIM: 'MIM Swarm' },
      options,
      features,
      exceptions,
    });
  }

  /**
   * Gives `sign` the time of each private request, which goes out as `timestamp` or as `X-CH-TS`.
   */
  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  /** The group "open", which holds the keys of the user's stream, signs like spot. */
  override sign(
    path: string,
    [group, version, access]: string[],
    method = 'GET',
    params: Dict = {},
  ): SignedRequest {
    // The filled path goes both into the address and into the text that perpetuals sign. The two
    // must agree, or the signature wouldn't match the request.
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.baseUrlOf(group!, version!, path)}/${filledPath}`;
    // Public requests leave before the credentials are checked, so they work without keys.
    if (access !== 'private') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    const timestamp = this.nonce();
    const recvWindow = this.safeInteger(this.options, 'recvWindow', 5000);
    // The fields are spread last, so a `recvWindow` given with one call replaces the one from the
    // options. Here the query is signed whatever the method, POST and DELETE included.
    if (group === 'spot' || group === 'open') {
      return signedQueryRequest(this, url, method, this.urlencode({ timestamp, recvWindow, ...fields }));
    }
    // The signed text starts with time, method and path, without the host. At 1700000000000 a POST
    // to `order` of `fapi` v2 begins with "1700000000000POST/fapi/v2/order", and the JSON body
    // follows directly.
    const head = `${timestamp}${method}/${group}/${version}/${filledPath}`;
    // The same string is signed and sent; turning the fields into JSON a second time could yield
    // other text. A GET has no body, and so neither `recvWindow` nor a content type.
    const body = method === 'GET' ? undefined : this.json({ recvWindow, ...fields });
    const payload = body === undefined ? this.withQuery(head, fields) : head + body;
    const headers = {
      'X-CH-APIKEY': this.apiKey,
      'X-CH-SIGN': this.hmac(payload, this.secret!, this.sha256),
      'X-CH-TS': String(timestamp),
    };
    if (body === undefined) return { url: `${url}?${this.urlencode(fields)}`, method, headers };
    return { url, method, body, headers: { 'Content-Type': 'application/json', ...headers } };
  }

  /**
   * The version `kline` has an address of its own, whatever the group. Otherwise the version is
   * appended, so `fapi` with `v2` ends in "/fapi/v2". Only the `open` paths that contain
   * `listenKey` go without it.
   */
  private baseUrlOf(group: string, version: string, path: string): string {
    if (version === 'kline') return this.urls.api.kline;
    const holdsVersion = group === 'open' && path.includes('listenKey');
    return holdsVersion ? this.urls.api[group] : `${this.urls.api[group]}/${version}`;
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    body: string,
    response: any,
  ): undefined {
    // Runs before the check of code and message: where it throws, that one is never reached.
    checkStatusAndFilters(this, httpCode, reason, body, 'invalid float value');
    checkCodeAndMessage(this, response, body, { banWords: 'temporary banned: ' });
  }

  /** The proof where an answer has no id. */
  protected isSuccess(response: unknown): boolean {
    // Accepts 200 and anything that reads as the number zero, such as '0' or '000000'. A missing
    // code becomes NaN, which equals nothing, so it doesn't count as success.
    const code = this.safeText(response, 'code');
    return code === '200' || Number(code) === 0;
  }

  /** Loads the markets, and finds a spot market or a perpetual. */
  protected async loadMarket(operation: string, symbol: Str): Promise<Market> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.spot || market.swap) return market;
    // Reached by markets of other kinds, such as dated futures. `operation` serves this message
    // alone.
    throw new NotSupported(`${this.id} ${operation} only support spot & swap markets`);
  }

  /**
   * For perpetuals only: whatever isn't linear counts as inverse, so a spot market would end up at
   * `dapi` too.
   */
  protected futuresGroupOf(market: Market): 'fapi' | 'dapi' {
    return market.linear ? 'fapi' : 'dapi';
  }

  /** The field by which a request names the market. */
  protected marketField(market: Market): Dict {
    // A perpetual gives `{ contractName: id }`, a spot market `{ symbol: id }`. Callers spread the
    // result into their request.
    return { [market.swap ? 'contractName' : 'symbol']: market.id };
  }

  /** Spot answers stand bare, the private ones of perpetuals in an envelope. */
  protected payloadOf(market: Market, response: any): any {
    // Where the envelope of a perpetual has no `data`, the result is undefined, so callers must
    // expect that.
    return market.swap ? this.recordOf(response).data : response;
  }
}
