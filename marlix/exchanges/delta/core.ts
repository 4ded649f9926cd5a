/*
 * Holds what the other Delta classes build on: the exchange's description, the signing of
 * requests, the mapping of error codes and the unwrapping of answers. The tables ahead of the
 * classes feed describe(), which merges them into the base description. sign() turns an operation
 * into a request, checkResponse() turns an error code into an exception, and resultOf() and
 * resultsOf() take out the payload. Callers work in milliseconds, so historyRequest() and timeOf()
 * convert to and from the exchange's microseconds.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { errorTable } from '../../base/errorTable.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { marketFeatures } from '../../base/features.ts';
import { feeTiers } from '../../base/feeTiers.ts';
import type { Dict, Int } from '../../base/records.ts';
import { api } from './endpoints.ts';

/** C-BTC-60000-280325, with the day first */
export const optionName = /^(?<letter>[CP])-(?<base>[^-]+)-(?<strike>[^-]+)-(?<date>\d{6})$/;

/**
 * Each key is the error class to throw, and its text lists the codes that lead to it, parted by
 * white space. describe() installs the result as the exact table.
 */
const errorCodes = errorTable({
  InsufficientFunds: 'insufficient_margin',
  InvalidOrder: `
    order_size_exceed_available immediate_liquidation out_of_bankruptcy self_matching_disrupted_post_only
    immediate_execution_post_only`,
  BadRequest: 'risk_limits_breached bad_schema',
  BadSymbol: 'invalid_contract',
  AuthenticationError: 'invalid_api_key invalid_signature',
  PermissionDenied: 'ip_not_whitelisted_for_api_key',
  OrderNotFound: 'open_order_not_found',
  ExchangeNotAvailable: 'unavailable',
});

/**
 * A tier row holds its threshold, then the taker and the maker rate. The first row repeats the
 * base rates above it, 0.0015 and 0.001, so change both together.
 */
const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.0015,
  maker: 0.001,
  tiers: feeTiers([
    [0, 0.0015, 0.001],
    [100, 0.0013, 0.001],
    [250, 0.0013, 0.0009],
    [1000, 0.001, 0.00075],
    [5000, 0.0009, 0.0006],
    [10000, 0.00075, 0.0005],
    [20000, 0.00065, 0.0005],
  ]),
};

/** With a start, too, the exchange begins with the newest records. */
const byTime = { days: Infinity, turns: { cursor: 'after', from: 'after' } };
/**
 * Closed orders, own trades and the ledger share `byTime`, so a change of the cursor there reaches
 * all three. The 2000 for candles is the same page size that fetchOHLCV() in the market data class
 * uses; keep them equal.
 */
const listRules = {
  fetchOHLCV: { most: 2000 },
  fetchTrades: { most: 100, picks: 'since until' },
  fetchOpenOrders: { most: 100, picks: 'since' },
  fetchClosedOrders: { most: 50, picks: 'since', ofChanges: true, ...byTime },
  fetchMyTrades: { most: 50, picks: 'symbol since', ...byTime },
  fetchLedger: { most: 100, picks: 'since', ...byTime },
  fetchSettlementHistory: { most: 100, picks: 'symbol since until' },
};

/**
 * 100000 days are about 273 years, which amounts to no limit in practice.
 */
const allDays = { daysBack: 100000, untilDays: 100000 };
/**
 * One object serves both swaps and futures, and its linear and inverse halves both inherit the
 * default entry.
 */
const ofContracts = { linear: { extends: 'default' }, inverse: { extends: 'default' } };

const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerPriceType: { last: true, mark: true, index: true },
      attachedStopLossTakeProfit: { triggerPriceType: undefined, price: true },
      timeInForce: { IOC: true, PO: true },
    },
    fetchMyTrades: { limit: 100, ...allDays },
    fetchOpenOrders: { limit: 100 },
    fetchClosedOrders: { limit: 500, ...allDays, daysBackCanceled: 1 },
    fetchOHLCV: { limit: 2000 },
  }),
  spot: { extends: 'default' },
  swap: ofContracts,
  future: ofContracts,
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface DeltaApi extends Endpoints<typeof api> {}
/**
 * The class must keep the same name as the interface above: TypeScript merges the two
 * declarations, which is how `this.publicGetTickers` and its like get their types. At run time the
 * class adds nothing to Exchange.
 */
export class DeltaApi extends Exchange {}

/** First link: description, signing, errors, and the form of answers. */
export class DeltaCore extends DeltaApi {
  /**
   * deepExtend() merges nested tables into those of the base class, so only differences need to
   * stand here. The `contractName` pattern accepts a name without an underscore or one with a
   * digit after it: BTCUSDT and BTCUSDT_29Mar match, BTC_USDT does not.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'delta',
      name: 'Delta Exchange',
      countries: ['VC'],
      version: 'v2',
      rateLimit: 300,
      userAgent: this.userAgents.chrome39,
      optionName,
      // A pair is called like BTC_USDT, and a dated future like BTCUSDT_29Mar.
      contractName: /^[^_]+$|_\d/,
      orderRules: { types: 'any' },
      listRules,
      has: {
        ...supports(`
    spot swap option addMargin cancelAllOrders cancelOrder closeAllPositions createOrder createReduceOnlyOrder
    editOrder fetchBalance fetchClosedOrders fetchCurrencies fetchDepositAddress fetchFundingRate fetchFundingRates
    fetchGreeks fetchIndexOHLCV fetchLedger fetchLeverage fetchMarginMode fetchMarkets fetchMarkOHLCV fetchMyTrades
    fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOption fetchOrder fetchOrderBook fetchPosition
    fetchPositionADLRank fetchPositions fetchPositionsADLRank fetchSettlementHistory fetchStatus fetchTicker
    fetchTickers fetchTime fetchTrades reduceMargin setLeverage`),
        ...lacks(`
    margin future closePosition fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingHistory
    fetchFundingRateHistory fetchLeverageTiers fetchMarginModes fetchMarketLeverageTiers fetchMySettlementHistory
    fetchOptionChain fetchPositionMode fetchPremiumIndexOHLCV fetchUnderlyingAssets fetchVolatilityHistory setMargin
    setMarginMode setPositionMode transfer withdraw`),
      },
      timeframes: {
        '1m': '1m',
        '3m': '3m',
        '5m': '5m',
        '15m': '15m',
        '30m': '30m',
        '1h': '1h',
        '2h': '2h',
        '4h': '4h',
        '6h': '6h',
        '1d': '1d',
        '1w': '1w',
      },
      urls: {
        api: { public: 'https://api.delta.exchange', private: 'https://api.delta.exchange' },
        test: { public: 'https://testnet-api.delta.exchange', private: 'https://testnet-api.delta.exchange' },
        www: 'https://www.delta.exchange',
        doc: 'https://docs.delta.exchange',
        fees: 'https://www.delta.exchange/fees',
      },
      api,
      fees: { trading: tradingFees },
      options: { networks: { TRC20: 'TRC20(TRON)', BEP20: 'BEP20(BSC)' } },
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    // Splits the parameters: some fill places in the path, and the others come back as `fields`
    // for the query or the body.
    const [filledPath, fields] = this.resolvePath(path, params);
    const isGet = method === 'GET';
    // Version, path and query are built apart from the host because the signature covers this
    // string but not the host. For other methods than GET the fields go into the body, so the
    // query stays empty.
    const address = this.withQuery(`/${this.version}/${filledPath}`, isGet ? fields : {});
    const url = this.urls.api[group] + address;
    // Public calls leave before the credentials are checked, so they work without keys.
    if (group === 'public') return { url, method, headers };
    this.checkRequiredCredentials();
    const timestamp = String(this.seconds());
    const body = isGet ? undefined : this.json(fields);
    // The text signed is method, timestamp in seconds, address and body, joined without
    // separators. A GET for /v2/x at second 1700000000 signs "GET1700000000/v2/x". The same
    // `timestamp`, `address` and `body` must be sent, since re-serialising the body or reordering
    // the query would break the match.
    const signature = this.hmac(method + timestamp + address + (body ?? ''), this.secret!, this.sha256);
    return {
      url,
      method,
      body,
      headers: {
        'api-key': this.apiKey,
        timestamp,
        signature,
        ...(!isGet && { 'Content-Type': 'application/json' }),
      },
    };
  }

  override checkResponse(response: Dict, message: string) {
    // An answer without an error code passes silently. The code is offered to both tables, but the
    // broad one is empty, so only a code listed in `errorCodes` can match.
    const code = this.safeText(this.safeDict(response, 'error'), 'code');
    if (code !== undefined) this.throwMatchedException(message, { exact: code, broad: code });
  }

  /**
   * For endpoints whose `result` is one object; resultsOf() is the counterpart for a list.
   */
  protected resultOf(response: unknown): Dict {
    return this.recordOf(this.recordOf(response).result);
  }

  protected resultsOf(response: unknown): Dict[] {
    return this.safeRecords(this.recordOf(response), 'result');
  }

  /** The whole request for a stretch of a history. */
  protected historyRequest(filter: Dict, since: Int, limit: Int, params: Dict): Dict {
    // `since` comes in milliseconds and goes out in microseconds, as does the `until` option
    // through the factor 1000: 1700000000000 becomes 1700000000000000. Both bounds must keep the
    // same unit.
    const terms = { ...filter, start_time: this.scaledInteger(since, 3), page_size: limit };
    const [request, query] = this.handleUntilOption('end_time', terms, params, 1000);
    return { ...request, ...query };
  }

  /** The milliseconds of a time in microseconds. */
  protected timeOf(raw: Dict, key = 'timestamp'): Int {
    // 1700000000123456 gives 1700000000123, dropping the part below a millisecond.
    return this.safeIntegerProduct(raw, key, 0.001);
  }
}
