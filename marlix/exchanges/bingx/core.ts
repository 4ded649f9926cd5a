/*
 * Turns an endpoint's nested keys and parameters into a request, raises errors for replies that
 * report a failure, and settles which account or market a call concerns. In `sign` the fields are
 * sorted and stamped with the time before the signature is made over them; `checkResponse` then
 * judges the reply by the error tables that `describe` merges in. The family helpers take their
 * options out of the parameters one after the other and hand on the rest, so callers must go on
 * with the returned parameters, not with those they passed in.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { errorTable } from '../../base/errorTable.ts';
import {
  BadRequest,
  ExchangeNotAvailable,
  InsufficientFunds,
  NotSupported,
  OrderNotFound,
} from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { features } from './features.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BingxApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so calls such as `this.swapV2PublicGetServerTime`
 * pass the type check without a body declared here.
 */
export class BingxApi extends Exchange {}

/** The accounts that trade: each has endpoints of its own. */
export type Family = 'spot' | 'linear' | 'inverse';

/**
 * Keys are matched whole. Two of them are messages instead of codes, which works because
 * `checkResponse` offers both the text and the code for the exact match.
 */
const errorCodes = {
  ...errorTable({
    BadRequest: '400 404 80001 80014 100204 100400 100437 109400',
    AuthenticationError: '401 100001 100412 100413',
    PermissionDenied: '403 418 100004 100419',
    DDoSProtection: '429',
    RateLimitExceeded: '100410 109429',
    ExchangeNotAvailable: '500 109701',
    OperationFailed: '100500',
    // 109423: the order is still being processed.
    RequestTimeout: '504 109423',
    InsufficientFunds: '80012 100202 101204 101206 101212 101253 110424',
    BadSymbol: '100421 109425',
    OrderNotFound: '80016 80017 109421 109422',
    AccountSuspended: '100414',
    InvalidOrder: '110425',
    DuplicateOrderId: '101481 109201',
  }),
  'illegal transferType': BadRequest,
  'Insufficient assets': InsufficientFunds,
};

/** What tells more than the code beside it, which has other meanings as well. */
const errorTexts = {
  'Order does not exist': OrderNotFound,
  'system is busy': ExchangeNotAvailable,
};

/** Some lists have numbered pages. */
const turns = { page: 'pageIndex' };

/** It is not said whether they are chosen by their creation or their last change. */
const pastOrders = { most: 1000, days: 7, ofChanges: true };

/** Of a span of time the exchange gives the newest records. */
const listRules = {
  fetchCanceledAndClosedOrders: { ...pastOrders, picks: 'since' },
  fetchCanceledOrders: { ...pastOrders, picks: 'kind' },
  fetchClosedOrders: { ...pastOrders, picks: 'kind' },
  fetchDeposits: { most: 1000, picks: 'since', days: 90, turns: { offset: 'offset' } },
  fetchFundingHistory: { most: 1000, picks: 'since', days: Infinity },
  fetchFundingRateHistory: { most: 1000, picks: 'since', days: Infinity },
  fetchMyLiquidations: { most: 100, picks: 'since', days: Infinity },
  // Fills of contracts tell whole seconds.
  fetchMyTrades: { most: 1000, picks: 'since', days: Infinity, unit: 1000 },
  fetchOHLCV: { most: 1440 },
  fetchOrders: { ...pastOrders, picks: 'since', days: Infinity },
  fetchPositionHistory: { most: 100, picks: 'since', days: 89, ofChanges: true, turns },
  fetchTrades: { most: 100, picks: 'since until' },
  fetchTransfers: { most: 100, picks: 'code since', days: Infinity, turns },
  fetchWithdrawals: { most: 1000, picks: 'since', days: 90, turns: { offset: 'offset' } },
};

const timeframes = '1m 3m 5m 15m 30m 1h 2h 4h 6h 12h 1d 3d 1w 1M'.split(' ');

const liveGroups = Object.keys(api);
/**
 * In the sandbox the `agent` group gets no URL, and `sign` relies on that gap to refuse its
 * endpoints.
 */
const sandboxGroups = liveGroups.filter((group) => group !== 'agent');
/**
 * Repeats one URL for every group: `spot` and `swap` give `{ spot: url, swap: url }`.
 */
const allAt = (url: string, groups: string[]) => Object.fromEntries(groups.map((group) => [group, url]));

/** Here a POST carries JSON; everywhere else its fields stand in the query. */
const jsonSections = new Set(['subAccount', 'account/transfer']);
/**
 * Puts quotes around texts and leaves other items as they are, so `['a', 1]` later joins to
 * `["a",1]`.
 */
const quoted = (item: unknown) => (typeof item === 'string' ? `"${item}"` : item);

/** First link: description, signing, errors, and the choice of the account. */
export class BingxCore extends BingxApi {
  /**
   * The two account tables are not exact opposites: both `swap` and `linear` lead to `USDTMPerp`,
   * which leads back to `linear`. A new account needs an entry in each. Lists in `listRules` that
   * share `pastOrders` override single fields by spreading it first, as `fetchOrders` does with
   * `days`.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bingx',
      name: 'BingX',
      countries: ['US'],
      version: 'v1',
      rateLimit: 100,
      rollingWindowSize: 2000,
      hostname: 'bingx.com',
      certified: true,
      pro: true,
      orderRules: {
        positionParameters: ['positionSide', 'hedged'],
        types: 'any',
        idParameters: { cancelOrder: ['clientOrderId', 'clientOrderID'], cancelOrders: ['clientOrderIds'] },
      },
      listRules,
      // Lists of orders begin at this one.
      listPlaces: ['orderId'],
      has: {
        ...supports(`
          spot swap addMargin cancelAllOrders cancelAllOrdersAfter cancelOrder cancelOrders closeAllPositions
          closePosition createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrderWithCost
          createOrder createOrders createOrderWithTakeProfitAndStopLoss createReduceOnlyOrder
          createStopLossOrder createStopOrder createTakeProfitOrder createTrailingAmountOrder
          createTrailingPercentOrder createTriggerOrder editOrder fetchBalance fetchCanceledAndClosedOrders
          fetchCanceledOrders fetchClosedOrders fetchCurrencies fetchDepositAddress
          fetchDepositAddressesByNetwork fetchDeposits fetchDepositWithdrawFees fetchFundingHistory
          fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchLeverage fetchMarginMode
          fetchMarketLeverageTiers fetchMarkets fetchMarkOHLCV fetchMarkPrice fetchMarkPrices
          fetchMyLiquidations fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrders fetchPosition fetchPositionHistory fetchPositionMode fetchPositions
          fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee fetchTransfers fetchWithdrawals
          reduceMargin sandbox setLeverage setMargin setMarginMode setPositionMode transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee'),
        ...lacks(`
          margin future option borrowCrossMargin borrowIsolatedMargin borrowMargin fetchAllGreeks
          fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
          fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddresses
          fetchGreeks fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLiquidations
          fetchMarginAdjustmentHistory fetchOption fetchOptionChain fetchPositionsHistory
          fetchVolatilityHistory repayCrossMargin repayIsolatedMargin`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: allAt('https://open-api.{hostname}/openApi', liveGroups),
        test: allAt('https://open-api-vst.{hostname}/openApi', sandboxGroups),
        www: 'https://bingx.com',
        doc: 'https://bingx-api.github.io/docs/',
      },
      api,
      fees: {
        tierBased: true,
        spot: { feeSide: 'get', maker: 0.001, taker: 0.001 },
        swap: { feeSide: 'quote', maker: 0.0002, taker: 0.0005 },
      },
      commonCurrencies: {
        SNOW: 'Snowman',
        OMNI: 'OmniCat',
        NAP: '$NAP',
        TRUMP: 'TRUMPMAGA',
        TRUMPSOL: 'TRUMP',
      },
      options: {
        defaultType: 'spot',
        accountsByType: {
          funding: 'fund',
          spot: 'spot',
          future: 'stdFutures',
          swap: 'USDTMPerp',
          linear: 'USDTMPerp',
          inverse: 'coinMPerp',
        },
        accountsById: {
          fund: 'funding',
          spot: 'spot',
          stdFutures: 'future',
          USDTMPerp: 'linear',
          coinMPerp: 'inverse',
        },
        recvWindow: 5000,
        broker: 'MARLIX',
        defaultNetworks: { ETH: 'ETH', USDT: 'ERC20', USDC: 'ERC20', BTC: 'BTC', LTC: 'LTC' },
        networks: { ARBITRUM: 'ARB', MATIC: 'POLYGON', ZKSYNC: 'ZKSYNCERA', AVAXC: 'AVAX-C', HBAR: 'HEDERA' },
      },
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override async fetchTime(params: Dict = {}) {
    const response = await this.swapV2PublicGetServerTime(params);
    return this.safeInteger(response.data, 'serverTime');
  }

  /**
   * `sign` sends this as the `timestamp` field, in milliseconds.
   */
  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * `keys` is the way through the `api` tree down to the access level. With `['swap', 'v2',
   * 'private']` and the path `trade/order`, the URL ends in `/swap/v2/trade/order`; with
   * `['account', 'transfer', 'v1', 'private']` the section is `account/transfer`, and the version
   * follows it.
   */
  override sign(path: string, keys: string[], method = 'GET', params: Dict = {}): SignedRequest {
    const [group = ''] = keys;
    // The lookup fails for a group that the current set of URLs leaves out, and the error is
    // thrown before anything is signed.
    const baseUrl = this.safeString(this.urls.api, group);
    if (baseUrl === undefined) {
      throw new NotSupported(`${this.id} does not have a testnet/sandbox URL for ${group} endpoints`);
    }
    const [version, access] = keys.slice(-2);
    // Version 3 of the `spot` group lives under `api`, so `asset/transfer` there becomes
    // `/api/v3/asset/transfer`. Other groups use their own keys, without the version and access at
    // the end.
    const section = group === 'spot' && version === 'v3' ? 'api' : keys.slice(0, -2).join('/');
    // This one path has no section in front: it becomes `/v1/account/apiPermissions`.
    const prefix = path === 'account/apiPermissions' ? version : `${section}/${version}`;
    const url = `${this.implodeHostname(baseUrl)}/${prefix}/${path}`;
    // The timestamp comes last in the spread, so it replaces one given by the caller. Sorting
    // happens before signing, because the signature covers the fields in this order.
    const fields = this.keysort({ ...params, timestamp: this.nonce() });
    // Public requests leave here with a timestamp but without key or signature, so they work
    // without credentials.
    if (access === 'public') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    const headers = {
      'X-BX-APIKEY': this.apiKey,
      'X-SOURCE-KEY': this.safeString(this.options, 'broker', 'MARLIX'),
    };
    const isJson = method === 'POST' && jsonSections.has(section);
    // `parseParams` rewrites the lists inside `fields` itself, so the query sent below carries the
    // same list texts that were signed. `customEncode` works on a copy instead, and the JSON body
    // keeps real arrays.
    const payload = isJson ? this.customEncode(fields) : this.rawencode(this.parseParams(fields));
    // The signature is added after the payload is built, since it cannot be part of the text it
    // signs.
    const signed = { ...fields, signature: this.hmac(payload, this.secret!, this.sha256) };
    if (!isJson) return { url: this.withQuery(url, signed), method, headers };
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(signed),
    };
  }

  /** Writes each list as "[a,b]", in place, and one that holds dictionaries as JSON. */
  parseParams(params: Dict): Dict {
    // A list of `a` and `b` becomes `[a,b]`, while `[{ x: 1 }]` becomes `[{"x":1}]`; a single
    // dictionary in the list is enough for JSON. The caller's object is changed, so pass a copy
    // where the arrays are still needed.
    for (const [key, value] of Object.entries(params)) {
      if (!Array.isArray(value)) continue;
      params[key] = value.some(this.isDictionary) ? this.json(value) : `[${value.join(',')}]`;
    }
    return params;
  }

  /** What is signed of a JSON body: its members as a query, the texts of a list in quotes. */
  customEncode(params: Dict): string {
    const entries = Object.entries(this.keysort(params));
    // Quoting comes before `parseParams` joins the items: `['USDT', 'BTC']` turns into
    // `["USDT","BTC"]`, the form the list has in the JSON body. Lists that hold dictionaries are
    // written as JSON by `parseParams` in any case.
    const fields = entries.map(([key, value]) => [key, Array.isArray(value) ? value.map(quoted) : value]);
    return this.rawencode(this.parseParams(Object.fromEntries(fields)));
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    const transferError = this.safeText(response, 'transferErrorMsg');
    // A reply passes when it has no code or the code 0, but a `transferErrorMsg` makes it fail
    // even then.
    if (transferError === undefined && (code === undefined || code === '0')) return;
    const text = transferError ?? this.safeText(response, 'msg');
    // The text is tried as part of a message and, beside the code, as a whole key, so an entry can
    // go into either table.
    this.throwMatchedException(message, { broad: text, exact: [text, code] });
  }

  /**
   * Whatever is neither spot nor inverse counts as linear.
   */
  protected familyOf(market: Market): Family {
    if (market.spot) return 'spot';
    return market.inverse ? 'inverse' : 'linear';
  }

  /** The account that the parameters, else the market, else the options choose; and the type that they named. */
  protected handleFamilyAndParams(
    methodName: string,
    market: Market | undefined,
    params: Dict,
  ): [family: Family, params: Dict, type: string] {
    const [type, afterType] = this.handleMarketTypeAndParams(methodName, market, params);
    // This runs for spot too, although its answer is then ignored, so that a `subType` is taken
    // out of the query and not sent to the exchange.
    const [isInverse, query] = this.handleInverseAndParams(methodName, market, afterType);
    if (type === 'spot') return ['spot', query, type];
    // Types other than "spot" end up in a contract family, even "funding"; that is why the type is
    // returned as well, for callers that must tell them apart.
    return [isInverse ? 'inverse' : 'linear', query, type];
  }

  /** The same choice for what only swaps have. */
  protected handleInverseAndParams(
    methodName: string,
    market: Market | undefined,
    params: Dict,
  ): [boolean, Dict] {
    const [subType, query] = this.handleSubTypeAndParams(methodName, market, params);
    // A missing subtype gives false, and so means linear.
    return [subType === 'inverse', query];
  }

  /** The swap of a record's `symbol`. A spot market and a linear swap can share one id. */
  protected safeSwap(raw: Dict, market?: Market): Market {
    // The record's own symbol goes before the id of the market passed in. Asking for the type
    // "swap" settles an id such as "BTC-USDT" that would also fit the spot market.
    return this.safeMarket(this.safeString(raw, 'symbol') ?? market?.id, market, '-', 'swap');
  }

  /** The market that a swap endpoint takes the symbol for. */
  protected swapOf(symbol: Str): Market {
    // The empty record forces the fall back to the market's id, which is then looked up again as a
    // swap. A spot symbol whose id is "BTC-USDT" thus yields the linear swap with that id.
    return this.safeSwap({}, this.market(symbol));
  }

  /** Orders and fills tell that they are of a swap by naming the side of its position. */
  protected safeMarketOfOrder(raw: Dict, market?: Market): Market {
    // A known market decides the type. Without one, a record with `positionSide` or its short form
    // `ps` is of a swap, and one with neither is taken for spot.
    const type = market?.type ?? (this.safeString2(raw, 'positionSide', 'ps') ? 'swap' : 'spot');
    return this.safeMarket(this.safeString2(raw, 'symbol', 's'), market, '-', type);
  }
}
