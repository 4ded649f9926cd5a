import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadResponse, ExchangeError, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { options } from './options.ts';

/** Whose endpoints serve a call. Spot and margin share one API, in seconds; swaps have their own, in milliseconds. */
export type Family = 'spot' | 'margin' | 'swap';

/** The most records of a swap in one answer. */
export const SWAP_LIMIT = 100;

/** Lists of spot and margin; those of swaps have no known end. */
const ofPairs = { days: 30, unit: 1000 };
/** Payments have no known times, but can be read from the first one on. */
const byId = { using: { direct: 'prev' }, turns: { cursor: 'from', from: 'id', isOnward: true } };

interface Route {
  family: Family;
  /** What a request of the spot API names as its `market`. */
  marketType: Str;
  /** The parameters that are left. */
  query: Dict;
}

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface DigifinexApi extends Endpoints<typeof api> {}
export class DigifinexApi extends Exchange {}

/** First link: description, the choice among the APIs, signing and errors. */
export class DigifinexCore extends DigifinexApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'digifinex',
      name: 'DigiFinex',
      countries: ['SG'],
      version: 'v3',
      rateLimit: 900,
      listPlaces: ['from'],
      // BTCUSDTPERP or BTC2-MOVE-20220909, where a pair is called like BTC_USDT.
      contractName: /^[^_]+$/,
      listRules: {
        // No document tells whether orders are chosen by their start or by their end.
        fetchOrders: { most: 100, picks: 'since until', ...ofPairs, ofChanges: true },
        fetchMyTrades: { most: 500, picks: 'since until', ...ofPairs },
        fetchLedger: { most: 1000, picks: 'since until', ...ofPairs },
        fetchFundingRateHistory: { most: SWAP_LIMIT, picks: 'since', days: Infinity },
        fetchFundingHistory: { most: SWAP_LIMIT, picks: 'since', days: Infinity },
        fetchTransfers: { most: SWAP_LIMIT, picks: 'since until' },
        fetchTrades: { most: 500, picks: 'since until' },
        fetchOHLCV: { most: 500, picks: 'since until' },
        fetchDeposits: { most: 500, picks: 'since until', ...byId },
        fetchWithdrawals: { most: 500, picks: 'since until', ...byId },
      },
      has: {
        ...supports(`
          spot margin swap addMargin cancelOrder cancelOrders createMarketBuyOrderWithCost createOrder createOrders
          createPostOnlyOrder createReduceOnlyOrder fetchBalance fetchBorrowInterest fetchCrossBorrowRate
          fetchCrossBorrowRates fetchCurrencies fetchDepositAddress fetchDeposits fetchDepositWithdrawFees
          fetchFundingHistory fetchFundingInterval fetchFundingRate fetchFundingRateHistory fetchLedger
          fetchLeverageTiers fetchMarketLeverageTiers fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrders fetchPosition fetchPositions fetchStatus fetchTicker fetchTickers
          fetchTime fetchTrades fetchTradingFee fetchTransfers fetchWithdrawals reduceMargin setLeverage
          setMarginMode transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee'),
        ...lacks(`
          future option createMarketOrderWithCost createMarketSellOrderWithCost createStopLimitOrder
          createStopMarketOrder createStopOrder fetchBorrowRateHistories fetchBorrowRateHistory
          fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingIntervals fetchFundingRates
          fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverage fetchMarginMode
          fetchMarkOHLCV fetchPositionMode fetchPositionsRisk fetchPremiumIndexOHLCV fetchTradingFees setMargin
          setPositionMode`),
      },
      timeframes: {
        '1m': '1',
        '5m': '5',
        '15m': '15',
        '30m': '30',
        '1h': '60',
        '4h': '240',
        '12h': '720',
        '1d': '1D',
        '1w': '1W',
      },
      urls: {
        api: { rest: 'https://openapi.digifinex.com' },
        www: 'https://www.digifinex.com',
        doc: 'https://docs.digifinex.com',
      },
      api,
      fees: { trading: { tierBased: true, percentage: true, maker: 0.002, taker: 0.002 } },
      commonCurrencies: {
        BHT: 'Black House Test',
        EPS: 'Epanus',
        FREE: 'FreeRossDAO',
        MBN: 'Mobilian Coin',
        TEL: 'TEL666',
      },
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** Margin trading is cross only; the parameter `margin: true` and the default type "margin" ask for it too. */
  override handleMarginModeAndParams(
    methodName: string,
    params: Dict = {},
    defaultValue?: string,
  ): [marginMode: Str, params: Dict] {
    const [marginMode, { margin, ...query }] = super.handleMarginModeAndParams(
      methodName,
      params,
      defaultValue,
    );
    if (marginMode !== undefined && marginMode !== 'cross') {
      throw new NotSupported(`${this.id} only cross margin is supported`);
    }
    return [margin === true || this.options.defaultType === 'margin' ? 'cross' : marginMode, query];
  }

  /** A swap that is asked for by its symbol or by the parameter `type` stays one, whatever the margin mode. */
  protected routeOf(methodName: string, market: Market | undefined, params: Dict): Route {
    const [type, others] = this.handleMarketTypeAndParams(methodName, market, params);
    const [marginMode, query] = this.handleMarginModeAndParams(methodName, others);
    const isSwap = market ? market.swap : type === 'swap' && (!marginMode || params.type === 'swap');
    if (isSwap) return { family: 'swap', marketType: undefined, query };
    if (type === 'spot') return { family: marginMode ? 'margin' : 'spot', marketType: type, query };
    if (type === 'margin' || marginMode) return { family: 'margin', marketType: 'margin', query };
    throw new NotSupported(`${this.id} ${methodName}() not support this market type`);
  }

  /** The market and the start of a list, as each API takes them. */
  protected scopeOf(family: Family, market: Market | undefined, since?: Int): Dict {
    if (family === 'swap') return { instrument_id: market?.id, start_timestamp: since };
    return { symbol: market?.id, start_time: since && Math.trunc(since / 1000) };
  }

  /** The same for a part of a list. Only pairs are known to have an end. */
  protected rangeOf(
    family: Family,
    market: Market | undefined,
    since: Int,
    limit: Int,
    params: Dict,
  ): [request: Dict, query: Dict] {
    const scope = this.scopeOf(family, market, since);
    if (family === 'swap') return [{ ...scope, limit: limit && Math.min(limit, SWAP_LIMIT) }, params];
    return this.handleUntilOption('end_time', { ...scope, limit }, params, 0.001);
  }

  /** The records under a key of an answer. */
  protected listOf(response: unknown, key = 'data'): Dict[] {
    return this.safeRecords(this.recordOf(response), key);
  }

  protected isSuccess(response: unknown): boolean {
    return ['0', '200'].includes(this.safeString(response, 'code', ''));
  }

  override sign(
    path: string,
    [access, family]: string[],
    method = 'GET',
    params: Params = {},
  ): SignedRequest {
    const isSwap = family === 'swap';
    const isGet = method === 'GET';
    const [filledPath, fields] = this.resolvePath(path, params);
    const endpoint = `${isSwap ? '/swap/v2' : '/v3'}/${filledPath}`;
    const payload = isSwap && !isGet ? this.json(fields) : this.urlencode(this.keysort(fields));
    const address = isGet && payload ? `${endpoint}?${payload}` : endpoint;
    const url = this.urls.api.rest + address;
    if (access === 'public') return { url, method };
    this.checkRequiredCredentials();
    const body = isGet ? '' : payload;
    const timestamp = String(isSwap ? this.milliseconds() : this.nonce());
    const signedText = isSwap ? timestamp + method + address + body : payload;
    const headers = {
      'ACCESS-KEY': this.apiKey,
      'ACCESS-SIGN': this.hmac(signedText, this.secret!, this.sha256),
      'ACCESS-TIMESTAMP': timestamp,
      ...(!isGet && { 'Content-Type': isSwap ? 'application/json' : 'application/x-www-form-urlencoded' }),
    };
    return { url, method, body: body || undefined, headers };
  }

  override checkResponse(response: Dict, message: string) {
    if (this.isSuccess(response)) return;
    const code = this.safeText(response, 'code');
    if (code === undefined) throw new BadResponse(message);
    const [Failure, text] = this.safeList(this.exceptions.exact, code, [ExchangeError, message]);
    throw new Failure(text);
  }
}
