import { baseCapabilities, capabilityNames, emulates, lacks, supports } from '../../base/capabilities.ts';
import { EthereumExchange } from '../../base/chains/ethereum.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, MarketType, Str } from '../../base/records.ts';
import { readingsApart } from '../../protocols/binance/rateLimits.ts';
import { api, rateLimit } from './endpoints.ts';
import { errorCodes } from './errors.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface AsterApi extends Endpoints<typeof api> {}
export class AsterApi extends EthereumExchange {}

/** All of them, but an order may need to know first whether its builder is approved. */
const rateLimits = [readingsApart(/^(?!fapiPrivate v3\/builder$)/)];

const timeframes = '1m 3m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 3d 1w 1M'.split(' ');

/** No list is longer, except those of candles. */
const MOST_ENTRIES = 1000;

// How whole histories are read.
const anyRange = { page: MOST_ENTRIES, days: Infinity };
/** No document says that orders are chosen by the time when they were made. */
const ofOrders = { most: MOST_ENTRIES, days: 6.99, ofChanges: true };

function capabilities() {
  const usual = baseCapabilities();
  const isUnknown = (name: string) => usual[name] === undefined && !['CORS', 'fetchAccounts'].includes(name);
  return {
    ...lacks('editOrder', ...capabilityNames.filter(isUnknown)),
    ...supports(`
      spot swap addMargin cancelAllOrders cancelOrder cancelOrders createOrder createOrders fetchBalance
      fetchBidsAsks fetchCurrencies fetchFundingHistory fetchFundingIntervals fetchFundingRate
      fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV fetchLastPrices fetchLedger fetchLeverages
      fetchMarginAdjustmentHistory fetchMarginModes fetchMarkets fetchMarkOHLCV fetchMyTrades fetchOHLCV
      fetchOpenOrder fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchPositionMode fetchPositions
      fetchPositionsRisk fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee reduceMargin setLeverage
      setMarginMode setPositionMode signIn transfer withdraw`),
    ...emulates('fetchClosedOrders fetchFundingInterval fetchLeverage fetchMarginMode'),
  };
}

/** First link: description, errors, and what the requests of both services have in common. */
export class AsterCore extends AsterApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'aster',
      name: 'Aster',
      countries: ['US'],
      rateLimit,
      rateLimits,
      pro: true,
      dex: true,
      orderRules: {
        positionParameters: ['positionSide'],
        types: 'any',
        idParameters: {
          cancelOrder: ['clientOrderId', 'origClientOrderId'],
          cancelOrders: ['origClientOrderIdList'],
        },
      },
      listPlaces: ['orderId'],
      listRules: {
        fetchClosedOrders: ofOrders,
        fetchFundingHistory: anyRange,
        fetchFundingRateHistory: anyRange,
        fetchLedger: { most: MOST_ENTRIES, picks: 'code', ...anyRange },
        fetchMarginAdjustmentHistory: { ...anyRange, page: 500 },
        fetchMyTrades: { page: MOST_ENTRIES, days: 7 },
        fetchOrders: ofOrders,
        // A range would have to be shorter than an hour.
        fetchTrades: {
          most: MOST_ENTRIES,
          turns: { cursor: 'fromId', from: 'a', isOnward: true, isAlone: true },
        },
      },
      has: capabilities(),
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: {
          fapiPublic: 'https://fapi.asterdex.com/fapi',
          fapiPrivate: 'https://fapi.asterdex.com/fapi',
          sapiPublic: 'https://sapi.asterdex.com/api',
          sapiPrivate: 'https://sapi.asterdex.com/api',
        },
        www: 'https://www.asterdex.com',
        doc: 'https://docs.asterdex.com',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, privateKey: true },
      fees: { trading: { tierBased: true, percentage: true, maker: 0.0001, taker: 0.00035 } },
      options: {
        defaultType: 'spot',
        recvWindow: 10000,
        defaultTimeInForce: 'GTC',
        zeroAddress: '0x0000000000000000000000000000000000000000',
        v3ChainId: 1666,
        /** Whether a spot market order may be sized by what it costs. */
        quoteOrderQty: true,
        accountsByType: { spot: 'SPOT', swap: 'FUTURE', future: 'FUTURE', linear: 'FUTURE' },
        networks: { ERC20: 'ETH', BEP20: 'BSC', ARBONE: 'Arbitrum' },
        networksToChainId: { ETH: 1, BSC: 56, Arbitrum: 42161 },
        fetchOpenOrders: { warnIfNoSymbol: true },
        /** False stops the approval and the fee of the `builder`, who has no default. */
        builderFee: true,
        builder: undefined,
        builderRate: '0.001',
      },
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    if (code === undefined || code === '200') return;
    const text = this.safeText(response, 'msg');
    this.throwMatchedException(message, { exact: [text, code], broad: text });
  }

  isLinear(type: Str, subType?: Str): boolean {
    return subType === undefined ? type === 'future' || type === 'swap' : subType === 'linear';
  }

  isInverse(type: Str, subType?: Str): boolean {
    return subType === undefined ? type === 'delivery' : subType === 'inverse';
  }

  /** What the endpoints for a market or type begin with. */
  protected serviceOf(market: Pick<Market, 'type'> | undefined): 'fapi' | 'sapi' {
    return market?.type === 'swap' ? 'fapi' : 'sapi';
  }

  protected refuseType(operation: string, type: string): never {
    throw new NotSupported(`${this.id} ${operation}() does not support ${type} markets`);
  }

  /** For the operations that know spot and perpetuals only. */
  protected handleKnownType(operation: string, market: Market | undefined, params: Dict): [string, Dict] {
    const [type, query] = this.handleMarketTypeAndParams(operation, market, params);
    if (type !== 'spot' && type !== 'swap') this.refuseType(operation, type);
    return [type, query];
  }

  /** A spot market and a perpetual may have the same id. */
  protected marketOf(raw: Dict, market: Market | undefined, kind?: MarketType): Market {
    return this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, kind);
  }

  /** The time and size of a list, followed by the parameters other than `until`. */
  protected rangeQuery(since: Int, limit: Int, params: Dict, most = MOST_ENTRIES): Dict {
    const range = { startTime: since, limit: limit && Math.min(limit, most) };
    const [request, query] = this.handleUntilOption('endTime', range, params);
    return { ...request, ...query };
  }
}
