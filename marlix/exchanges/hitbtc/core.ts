import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { commonCurrencies, options, tradingFees } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface HitbtcApi extends Endpoints<typeof api> {}
export class HitbtcApi extends Exchange {}

/** The three sections of the interface have the same requests and answers; this is their word in an endpoint's name. */
export type Section = 'Spot' | 'Margin' | 'Futures';

export const MOST_RECORDS = 1000;

/** Of those since a time, the newest come. */
const newest = { most: MOST_RECORDS, picks: 'since' };
const ofAccount = { ...newest, days: Infinity };
const listRules = {
  // It is not said whether they are chosen by their creation or their last change.
  fetchClosedOrders: { ...ofAccount, picks: 'kind since', ofChanges: true },
  fetchDeposits: ofAccount,
  fetchDepositsWithdrawals: ofAccount,
  fetchFundingRateHistory: newest,
  fetchMyTrades: ofAccount,
  fetchOHLCV: newest,
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchOrderTrades: { least: Infinity, most: Infinity },
  fetchTrades: newest,
  fetchWithdrawals: ofAccount,
};

/** The addresses of an exchange that runs this interface. */
export const apiUrlsAt = (host: string) => ({
  public: `https://${host}/api/3`,
  private: `https://${host}/api/3`,
});

/** First link: description, signing, errors, and which section a call goes to. */
export class HitbtcCore extends HitbtcApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'hitbtc',
      name: 'HitBTC',
      countries: ['HK'],
      version: '3',
      rateLimit: 3.333,
      rollingWindowSize: 1000,
      pro: true,
      orderRules: { types: 'any' },
      listPlaces: ['from'],
      listRules,
      moneyOperations: ['convertCurrencyNetwork'],
      has: {
        ...supports(`
          spot margin swap addMargin cancelAllOrders cancelOrder closePosition createDepositAddress createOrder
          createPostOnlyOrder createReduceOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder
          editOrder fetchBalance fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits
          fetchDepositsWithdrawals fetchDepositWithdrawFees fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchIndexOHLCV fetchLeverage fetchMarginModes fetchMarkets fetchMarkOHLCV
          fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenInterests fetchOpenOrder fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrderBooks fetchOrderTrades fetchPosition fetchPositions
          fetchPremiumIndexOHLCV fetchTicker fetchTickers fetchTrades fetchTradingFee fetchTradingFees
          fetchWithdrawals reduceMargin sandbox setLeverage transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee fetchMarginMode fetchTransactions'),
        ...lacks(`
          CORS future option fetchAccounts fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchGreeks fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchLiquidations fetchMarketLeverageTiers fetchMyLiquidations fetchMySettlementHistory
          fetchOpenInterestHistory fetchOption fetchOptionChain fetchOrders fetchSettlementHistory
          fetchVolatilityHistory setMargin setMarginMode setPositionMode`),
      },
      timeframes: {
        '1m': 'M1',
        '3m': 'M3',
        '5m': 'M5',
        '15m': 'M15',
        '30m': 'M30',
        '1h': 'H1',
        '4h': 'H4',
        '1d': 'D1',
        '1w': 'D7',
        '1M': '1M',
      },
      urls: {
        api: apiUrlsAt('api.hitbtc.com'),
        test: apiUrlsAt('api.demo.hitbtc.com'),
        www: 'https://hitbtc.com',
        doc: 'https://api.hitbtc.com',
        fees: 'https://hitbtc.com/fees-and-limits',
      },
      api,
      fees: { trading: tradingFees },
      commonCurrencies,
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override nonce(): number {
    return this.milliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const isGet = method === 'GET';
    const address = isGet ? this.withQuery(filledPath, fields) : filledPath;
    // A body repeats what stands in the path.
    const body = isGet ? undefined : this.json(params);
    const request = { url: `${this.urls.api[group]}/${address}`, method, body };
    const headers = { 'Content-Type': 'application/json' };
    if (group === 'public') return { ...request, headers };

    this.checkRequiredCredentials();
    const timestamp = this.nonce();
    const signature = this.hmac(
      `${method}/api/3/${address}${body ?? ''}${timestamp}`,
      this.secret!,
      this.sha256,
    );
    const login = this.stringToBase64(`${this.apiKey}:${signature}:${timestamp}`);
    return { ...request, headers: { ...headers, Authorization: `HS256 ${login}` } };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response.error, 'code');
    const text = this.safeString2(response.error, 'message', 'description');
    if (code !== undefined) this.throwMatchedException(message, { exact: code, broad: text });
  }

  /** Margin trading without a mode is isolated. */
  override handleMarginModeAndParams(
    methodName: string,
    params: Dict = {},
    defaultValue?: string,
  ): [marginMode: Str, params: Dict] {
    const [marginMode, query] = super.handleMarginModeAndParams(methodName, params, defaultValue);
    const isMargin = this.options.defaultType === 'margin' || params.margin === true;
    return [marginMode ?? (isMargin ? 'isolated' : undefined), query];
  }

  /** The market type and the margin mode of a call, and the parameters without them. A swap is a swap in any mode. */
  protected accountTerms(
    methodName: string,
    market: Market | undefined,
    params: Dict,
  ): [type: string, marginMode: Str, params: Dict] {
    // A call that asks for margin must not reach the swaps only because the options prefer those.
    const asked = params.margin === true ? 'margin' : undefined;
    const [type, others] = this.handleMarketTypeAndParams(methodName, market, params, asked);
    const [marginMode, query] = this.handleMarginModeAndParams(methodName, others);
    return [market?.swap ? 'swap' : type, marginMode, this.omit(query, 'marginMode', 'margin')];
  }

  protected sectionOf(methodName: string, type: string, marginMode: Str): Section {
    if (type === 'swap') return 'Futures';
    if (type === 'margin' || marginMode !== undefined) return 'Margin';
    if (type === 'spot') return 'Spot';
    throw this.unsupportedType(methodName);
  }

  protected unsupportedType(methodName: string): NotSupported {
    return new NotSupported(`${this.id} ${methodName}() not support this market type`);
  }

  /** The field `symbols` of a request for several markets. */
  protected joinedIds(symbols?: string[]): Str {
    return this.marketIds(symbols)?.join(',');
  }
}
