/*
 * Provides the base layer for Coins.ph: what the exchange can do, what a request costs, how it is
 * signed and which replies are errors. Each request, public or private, carries its parameters in
 * the address, so the query text built by urlEncodeQuery is also what gets signed. The constants
 * at the top feed `describe`, which merges them over the defaults of the base class.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { spotOnlyFeatures } from '../../base/features.ts';
import { feeTiers } from '../../base/feeTiers.ts';
import type { Dict } from '../../base/records.ts';
import { percentEncode } from '../../base/support/index.ts';
import { api } from './endpoints.ts';
import { exceptions } from './errors.ts';

/**
 * In `describe` each name is mapped to itself. Case matters: '1m' is a minute and '1M' a month.
 */
const timeframes = '1m 3m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 3d 1w 1M'.split(' ');

/**
 * A row of the tiers holds the volume from which it applies, then the taker and the maker fee. The
 * first row repeats the general fees, taker 0.003 and maker 0.0025, so they must change together.
 */
const tradingFees = {
  feeSide: 'get',
  tierBased: true,
  percentage: true,
  maker: 0.0025,
  taker: 0.003,
  tiers: feeTiers([
    [0, 0.003, 0.0025],
    [500000, 0.0027, 0.0022],
    [1000000, 0.0024, 0.0018],
    [2500000, 0.002, 0.0015],
    [5000000, 0.0018, 0.0012],
    [10000000, 0.0015, 0.001],
    [100000000, 0.0012, 0.0008],
    [500000000, 0.0009, 0.0007],
    [1000000000, 0.0007, 0.0006],
    [2500000000, 0.0005, 0.0005],
  ]),
};

/**
 * The `method` entries are names of endpoint operations and have to follow the paths in the `api`
 * table.
 */
const options = {
  createMarketBuyOrderRequiresPrice: true,
  withdraw: { warning: false },
  deposit: { warning: false },
  createOrder: { timeInForce: 'GTC', newOrderRespType: { market: 'FULL', limit: 'FULL' } },
  fetchTicker: { method: 'publicGetOpenapiQuoteV1Ticker24hr' },
  fetchTickers: { method: 'publicGetOpenapiQuoteV1Ticker24hr' },
  networks: { TRC20: 'TRX', ERC20: 'ETH', BEP20: 'BSC', ARB: 'ARBITRUM' },
};

/**
 * Shared by own trades and closed orders; the latter add a shorter reach for cancelled orders.
 */
const history = { limit: 1000, daysBack: 100000, untilDays: 100000, symbolRequired: true };

const features = spotOnlyFeatures({
  fetchCurrencies: { private: true },
  createOrder: {
    triggerPrice: true,
    timeInForce: { IOC: true, FOK: true },
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
    selfTradePrevention: true,
  },
  fetchMyTrades: history,
  fetchOrder: {},
  fetchOpenOrders: {},
  fetchClosedOrders: { ...history, daysBackCanceled: 1 },
  fetchOHLCV: { limit: 1000 },
});

/** Of a span of time the exchange gives the newest records. Public trades have no fields for times. */
const byTime = { most: 1000, picks: 'since', days: Infinity };
/**
 * The later `days: 1` replaces the Infinity that comes with `byTime`; the order of the spread
 * matters.
 */
const ownTrades = { ...byTime, days: 1, kept: 90 };
/** A range is shorter than 90 days. */
const transfers = { ...byTime, days: 89, turns: { offset: 'offset' } };
/**
 * Withdrawals follow the same rules as deposits, except that their unit of 1000 milliseconds
 * reflects times in whole seconds.
 */
const listRules = {
  fetchClosedOrders: byTime,
  fetchDeposits: transfers,
  fetchMyTrades: ownTrades,
  fetchOHLCV: { most: 1000 },
  fetchOrderTrades: ownTrades,
  fetchTrades: { most: 1000, picks: 'since until' },
  // Their times are texts in whole seconds.
  fetchWithdrawals: { ...transfers, unit: 1000 },
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinsphApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface above, so the endpoint operations are typed here without having a
 * body.
 */
export class CoinsphApi extends Exchange {}

/** Description, costs, signing and errors. */
export class CoinsphCore extends CoinsphApi {
  /**
   * Public and private calls share one host, but `sign` looks it up by group, so both keys are
   * needed.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'coinsph',
      name: 'Coins.ph',
      countries: ['PH'],
      version: 'v1',
      rateLimit: 500,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId', 'origClientOrderId'] } },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder createMarketBuyOrderWithCost createOrder createStopOrder fetchBalance
          fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits fetchMarkets fetchMyTrades fetchOHLCV
          fetchOpenOrders fetchOrder fetchOrderBook fetchOrderTrades fetchStatus fetchTicker fetchTickers fetchTime
          fetchTrades fetchTradingFee fetchTradingFees fetchWithdrawals withdraw`),
        ...lacks(`
          ws cancelOrders createDepositAddress createMarketOrderWithCost createMarketSellOrderWithCost
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs createPostOnlyOrder
          createStopLimitOrder createStopMarketOrder deposit editOrder fetchAccounts fetchBidsAsks
          fetchCanceledOrders fetchClosedOrder fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchDepositWithdrawFee fetchDepositWithdrawFees fetchL3OrderBook fetchLedger fetchOrderBooks fetchOrders
          fetchTradingLimits fetchTransactionFee fetchTransactionFees fetchTransactions fetchTransfers
          fetchVolatilityHistory fetchWithdrawalWhitelist repayMargin signIn transfer`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: { public: 'https://api.pro.coins.ph', private: 'https://api.pro.coins.ph' },
        www: 'https://coins.ph',
        doc: 'https://docs.coins.ph/rest-api',
        fees: 'https://coins.ph/fees',
      },
      api,
      fees: { trading: tradingFees },
      options,
      features,
      exceptions,
    });
  }

  /**
   * Picks the weight of a call from its endpoint's `config`. The special weights for calls without
   * a symbol come first, then the steps, then the flat `cost`, and at last 1.
   */
  override calculateRateLimiterCost(
    group: string,
    method: string,
    path: string,
    params: Dict,
    config: Dict = {},
  ): number {
    const { symbol, symbols, limit } = params;
    if (config.noSymbol && !symbol) return config.noSymbol;
    if (config.noSymbolAndNoSymbols && !symbol && !symbols) return config.noSymbolAndNoSymbols;
    // Steps go by `limit` if the endpoint has `byLimit`, else by the number of symbols.
    const [steps, count] = config.byLimit
      ? [config.byLimit, limit]
      : [config.byNumberOfSymbols, symbols?.length];
    // The first step reached wins, so steps must be listed from the largest down. With [[100, 5],
    // [0, 1]] a limit of 150 costs 5 and one of 50 costs 1. A missing count fails each comparison
    // and falls through to `cost`.
    return steps?.find(([least]: [number]) => count >= least)?.[1] ?? config.cost ?? 1;
  }

  /** Lists come last, as JSON. */
  urlEncodeQuery(params: Dict): string {
    // Lists are split off because they are written differently from single values. If there are
    // only lists, the first part is empty and the filter keeps a stray '&' from the front.
    const listKeys = Object.keys(params).filter((key) => Array.isArray(params[key]));
    const lists = listKeys.map((key) => this.parseArrayParam(params[key], key));
    return [this.urlencode(this.omit(params, listKeys)), ...lists].filter(Boolean).join('&');
  }

  /** The quotes and commas of a list stay as they are. */
  parseArrayParam(list: unknown[], key: string): string {
    // For key `symbols` and the list A, B this gives symbols=%5B"A","B"%5D: the brackets are
    // encoded, the quotes and commas are not.
    return `${percentEncode(key)}=${this.json(list).replace(/[^",]+/g, percentEncode)}`;
  }

  /** Whatever the method, all parameters stand in the address. */
  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.urls.api[group]}/${filledPath}`;
    if (group === 'public') {
      const query = this.urlEncodeQuery(fields);
      return { url: query ? `${url}?${query}` : url, method, headers };
    }
    this.checkRequiredCredentials();
    // A value given with the call goes before the one in the options.
    const recvWindow = this.safeInteger(fields, 'recvWindow') ?? this.safeInteger(this.options, 'recvWindow');
    // The time stands after the spread, so it replaces any `timestamp` the caller passed.
    const query = this.urlEncodeQuery({ ...fields, timestamp: this.milliseconds(), recvWindow });
    // Signs exactly the text that goes into the address. The signature is appended afterwards and
    // is not part of what it covers; changing or reordering the query after this line would make
    // it invalid.
    const signature = this.hmac(query, this.secret!, this.sha256);
    return {
      url: `${url}?${query}&signature=${signature}`,
      method,
      headers: { 'X-COINS-APIKEY': this.apiKey },
    };
  }

  override checkResponse(response: Dict, message: string) {
    // No code, '0' and '200' all count as success. For anything else the message is matched
    // against the broad table and the code against the exact one.
    const code = this.safeText(response, 'code') ?? '0';
    if (code !== '0' && code !== '200') this.throwMatchedException(message, { broad: message, exact: code });
  }
}
