/*
 * Describes the exchange to the base class, signs its requests, sorts its errors and decides
 * between spot and swap. `describe` gathers the tables of endpoints, errors, features and options
 * into one description. A request passes through `sign` on its way out and its answer through
 * `handleErrors` on its way back; both ask `placesBatch`, so that they agree on what a batch of
 * orders is. Other methods help the subclasses to choose an endpoint, build a time range or judge
 * one entry of a batch.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import { timeframes } from '../../protocols/toobit/records.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { defaultBroker, options, tradingFees } from './options.ts';

/** Those of any range. */
const payments = { days: Infinity, page: 1000 };

/** Of a span of time the exchange gives the newest records. Trades and funding rates have no fields for times. */
const listRules = {
  fetchDeposits: payments,
  fetchFundingRateHistory: { most: 1000, picks: 'since until' },
  fetchLedger: { most: 1000, picks: 'code since', days: Infinity, page: 500 },
  fetchMyTrades: { most: 1000, picks: 'since', days: Infinity },
  fetchOHLCV: { most: 1000 },
  fetchOpenOrders: { most: 1000, picks: 'since until' },
  fetchTrades: { most: 100, picks: 'since until' },
  fetchWithdrawals: payments,
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface HashkeyApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which is how subclasses can call endpoint operations
 * that no class here declares.
 */
export class HashkeyApi extends Exchange {}

/**
 * `sign` passes a path and `handleErrors` a full url, so the address is searched and not compared.
 */
const placesBatch = (method: string, address: string): boolean =>
  method === 'POST' && address.includes('batchOrders');
const cancelsBatch = (address: string): boolean => address.includes('cancelOrderByIds');

/** Zero is also written "0000". */
const isSuccess = (code: Str): boolean => Number(code) === 0 || code === '200';

/** First link: description, signing, errors, and the choice between spot and swap. */
export class HashkeyCore extends HashkeyApi {
  /**
   * Nested tables such as `has` are merged with the inherited ones, so a key left out here keeps
   * the value of the parent class.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'hashkey',
      name: 'HashKey Global',
      countries: ['BM'],
      version: 'v1',
      rateLimit: 100,
      certified: true,
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId'] } },
      listRules,
      contractName: /-PERPETUAL$/,
      has: {
        ...supports(`
          spot swap cancelAllOrders cancelOrder cancelOrders createMarketBuyOrderWithCost createMarketOrder
          createOrder createOrders createReduceOnlyOrder createStopLimitOrder createStopMarketOrder
          createStopOrder createTriggerOrder fetchAccounts fetchBalance fetchCanceledAndClosedOrders
          fetchCurrencies fetchDepositAddress fetchDeposits fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchLastPrices fetchLedger fetchLeverage fetchLeverageTiers fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchPositions
          fetchPositionsForSymbol fetchStatus fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee
          fetchTradingFees fetchWithdrawals sandbox setLeverage transfer withdraw`),
        ...emulates('fetchMarketLeverageTiers'),
        ...lacks(`
          margin future option addMargin borrowCrossMargin borrowIsolatedMargin borrowMargin
          cancelAllOrdersAfter cancelWithdraw closeAllPositions closePosition createConvertTrade
          createDepositAddress createMarketOrderWithCost createMarketSellOrderWithCost
          createOrderWithTakeProfitAndStopLoss createStopLossOrder createTakeProfitOrder
          createTrailingAmountOrder createTrailingPercentOrder fetchAllGreeks fetchBorrowInterest
          fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
          fetchBorrowRatesPerSymbol fetchCanceledOrders fetchClosedOrder fetchClosedOrders
          fetchConvertCurrencies fetchConvertQuote fetchConvertTrade fetchConvertTradeHistory
          fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchDepositsWithdrawals fetchFundingHistory fetchFundingInterval fetchFundingIntervals
          fetchGreeks fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchIsolatedPositions fetchLeverages fetchLiquidations fetchLongShortRatio
          fetchLongShortRatioHistory fetchMarginAdjustmentHistory fetchMarginMode fetchMarginModes
          fetchMarkOHLCV fetchMarkPrice fetchMarkPrices fetchMyLiquidations fetchMySettlementHistory
          fetchOpenInterest fetchOpenInterestHistory fetchOpenInterests fetchOpenOrder fetchOption
          fetchOptionChain fetchOrders fetchOrderTrades fetchPosition fetchPositionHistory fetchPositionMode
          fetchPositionsHistory fetchPositionsRisk fetchPremiumIndexOHLCV fetchSettlementHistory
          fetchTransactions fetchTransfers fetchUnderlyingAssets fetchVolatilityHistory reduceMargin
          repayCrossMargin repayIsolatedMargin setMargin setMarginMode setPositionMode`),
      },
      timeframes,
      urls: {
        api: { public: 'https://api-glb.hashkey.com', private: 'https://api-glb.hashkey.com' },
        test: { public: 'https://api-glb.sim.hashkeydev.com', private: 'https://api-glb.sim.hashkeydev.com' },
        www: 'https://global.hashkey.com',
        doc: 'https://hashkeyglobal-apidoc.readme.io',
      },
      api,
      fees: { trading: tradingFees },
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** Whether a call is about swaps and not spot markets, and its parameters without the type. */
  protected meansSwaps(methodName: string, market: Market | undefined, params: Dict): [boolean, Dict] {
    // Spot is the fallback where neither the market nor the parameters or options name a type. The
    // type is taken out of the parameters so that it does not travel to the exchange.
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params, 'spot');
    return [this.isSwapType(methodName, type), query];
  }

  /**
   * Throwing for other types keeps a call about, say, futures from quietly reading the spot
   * account.
   */
  protected isSwapType(methodName: string, type: string): boolean {
    if (type === 'spot' || type === 'swap') return type === 'swap';
    throw new NotSupported(`${this.id} ${methodName}() is not supported for ${type} type of markets`);
  }

  /** Own trades on spot come for 30 days at most. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    // A unified swap symbol names its settlement currency after a colon, as in "BTC/USDT:USDT",
    // and a spot symbol has none. A call without a symbol counts as spot too. The rule is copied
    // and not changed, since `listRules` is shared between calls.
    const isOfSpot = method === 'fetchMyTrades' && !symbol?.includes(':');
    return isOfSpot ? { ...rule, days: 30 } : rule;
  }

  /** The fields that narrow a history, and the parameters without its end. */
  protected historyRange(methodName: string, since: Int, limit: Int, params: Dict): [Dict, Dict] {
    // Taking `until` out of the parameters keeps it from being sent a second time under its own
    // name. A start of 1000, a limit of 50 and an `until` of 2000 give `startTime` 1000, `limit`
    // 50 and `endTime` 2000. A missing end stays undefined, which `fetchLedger` relies on.
    const [until, query] = this.handleOptionAndParams(params, methodName, 'until');
    return [{ startTime: since, limit, endTime: until }, query];
  }

  /**
   * Public calls leave early with their parameters in the url. Private ones are stamped with the
   * time, signed and sent in one of three shapes: a batch as JSON with the signed fields in the
   * url, a GET with everything in the url, and other methods as a form body.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const url = `${this.urls.api[group]}/${path}`;
    if (group === 'public') return { url: this.withQuery(url, params), method };

    // Has to come before the signature, which takes the secret to be there.
    this.checkRequiredCredentials();
    const isBatch = placesBatch(method, path);
    // A caller's own `timestamp` or `recvWindow` replaces these outside a batch, since the
    // parameters are spread after them.
    const time = { timestamp: this.milliseconds(), recvWindow: this.safeInteger(this.options, 'recvWindow') };
    // The orders of a batch travel as JSON, and are not signed.
    const fields = isBatch ? time : { ...time, ...params };
    // The signature covers the text exactly as it is sent, so both encodings must use the same
    // function and the same order of fields. The signature itself joins last.
    const signature = this.hmac(this.customUrlencode(fields), this.secret!, this.sha256);
    const signed = this.customUrlencode({ ...fields, signature });
    const headers = {
      'X-HK-APIKEY': this.apiKey,
      'Content-Type': isBatch ? 'application/json' : 'application/x-www-form-urlencoded',
      'INPUT-SOURCE': this.safeString(this.options, 'broker', defaultBroker),
      broker_sign: signature,
    };
    // Only the time fields are in the signed query here. The body holds the list under `orders`
    // and no other parameter.
    if (isBatch) return { url: `${url}?${signed}`, method, headers, body: this.json(params.orders) };
    return method === 'GET'
      ? { url: `${url}?${signed}`, method, headers }
      : { url, method, headers, body: signed };
  }

  /** The exchange checks the signature of a list over its plain commas. */
  customUrlencode(params: Dict = {}): string {
    // A list of ids "1,2" is first encoded as "1%2C2" and then turned back into "1,2". As `sign`
    // uses this for the signature and for the request, the two stay equal.
    return this.urlencode(params).replaceAll('%2C', ',');
  }

  /**
   * Returning without a throw lets the answer through. The code of the whole answer is judged
   * first, then the codes inside `result`.
   */
  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    responseBody: string,
    response: any,
  ) {
    // Without a parsed body there is no code to look up here.
    if (!response) return;
    const codeOf = (raw: Dict) => this.safeText(raw, 'code');
    const code = codeOf(response);
    // Raising for one refused order of a batch would hide those that were placed or cancelled.
    const isOfBatch = placesBatch(method, url) || cancelsBatch(url);
    // Entries are searched only after the answer as a whole succeeded; otherwise its own code is
    // the one to report.
    const entries = isSuccess(code) && !isOfBatch ? this.safeRecords(response, 'result') : [];
    // With several failures the last one names the error. HTTP 200 with code "0000" and entries of
    // codes "0" and "-2010" still throws, for "-2010".
    const failed = entries.findLast((entry) => !isSuccess(codeOf(entry)));
    // An answer without a code passes on HTTP 200 alone, as some endpoints return plain data. An
    // entry without one counts as failed, because `Number(undefined)` is not zero.
    if (httpCode === 200 && !failed && (code === undefined || isSuccess(code))) return;
    const failure = codeOf(failed ?? response);
    this.throwMatchedException(`${this.id} ${responseBody}`, { broad: failure, exact: failure });
  }

  /** Whether the exchange has carried out this entry of a batch. */
  protected isAccepted(entry: Dict): boolean {
    // Refused entries of a batch get past `handleErrors`, so they have to be told apart one by
    // one. An entry without a code is not accepted.
    return isSuccess(this.safeText(entry, 'code'));
  }
}
