/*
 * Describes the exchange to the base class and does the work that its calls share: it builds and
 * signs requests, turns refusals into exceptions, and tells a margin call from a spot one. The
 * description is merged over the base one and brings in the tables of endpoints, errors and
 * timeframes. `sign` picks host, path and encoding by the endpoint's group, and `checkResponse`
 * reads both shapes of error before anything is parsed.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Str } from '../../base/records.ts';
import { api, errorCodes, errorTexts, features, timeframes } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface ExmoApi extends Endpoints<typeof api> {}
/**
 * Has the same name as the interface so that TypeScript merges the two. Renaming one alone would
 * take the typed operations away from the subclasses.
 */
export class ExmoApi extends Exchange {}

/**
 * A factor, to be multiplied with: 1700000000123000000 nanoseconds give 1700000000123
 * milliseconds.
 */
export const MILLISECONDS_PER_NANOSECOND = 0.000001;
/**
 * The `usual` length in the list rules below, for the lists that the exchange hands out in pages.
 */
export const PAGE_SIZE = 100;

/** First link: description, signing, errors, and the choice between spot and margin. */
export class ExmoCore extends ExmoApi {
  override describe(): Dict {
    // The merge is deep: a nested dictionary given here adds to the base one and wins key by key,
    // instead of replacing it as a whole.
    return this.deepExtend(super.describe(), {
      id: 'exmo',
      name: 'EXMO',
      countries: ['LT'],
      version: 'v1.1',
      rateLimit: 100,
      pro: true,
      orderRules: { types: 'any' },
      listRules: {
        fetchCanceledOrders: { usual: PAGE_SIZE, picks: 'kind since until' },
        fetchDeposits: { usual: PAGE_SIZE, picks: 'since until' },
        fetchDepositsWithdrawals: { most: Infinity, picks: 'until' },
        fetchMyTrades: { usual: PAGE_SIZE, picks: 'since until' },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchTrades: { most: Infinity, picks: 'until' },
        fetchWithdrawals: { usual: PAGE_SIZE, picks: 'since until' },
      },
      has: {
        ...supports(`
          spot margin addMargin cancelOrder createMarketBuyOrder createMarketBuyOrderWithCost
          createMarketOrderWithCost createMarketSellOrderWithCost createOrder createStopLimitOrder
          createStopMarketOrder createStopOrder editOrder fetchBalance fetchCanceledOrders fetchCurrencies
          fetchDeposit fetchDepositAddress fetchDeposits fetchDepositsWithdrawals fetchDepositWithdrawFees
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrderBook fetchOrderBooks fetchOrderTrades
          fetchTicker fetchTickers fetchTrades fetchTradingFees fetchTransactionFees fetchWithdrawal
          fetchWithdrawals reduceMargin withdraw`),
        ...emulates('fetchDepositWithdrawFee', 'fetchOrder', 'fetchTransactions'),
        ...lacks(`
          swap future option cancelOrders createDepositAddress fetchAccounts fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchFundingHistory fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchIndexOHLCV fetchMarginMode fetchMarkOHLCV fetchOpenInterestHistory fetchPosition
          fetchPositionHistory fetchPositionMode fetchPositions fetchPositionsHistory fetchPositionsRisk
          fetchPremiumIndexOHLCV fetchTradingFee fetchTransfer fetchTransfers setMargin transfer`),
      },
      timeframes,
      urls: {
        api: { public: 'https://api.exmo.com', private: 'https://api.exmo.com', web: 'https://exmo.me' },
        www: 'https://exmo.me',
        doc: 'https://exmo.me/en/api_doc',
        fees: 'https://exmo.com/en/docs/fees',
      },
      api,
      fees: {
        trading: { feeSide: 'get', tierBased: true, percentage: true, maker: 0.004, taker: 0.004 },
        transaction: { tierBased: false, percentage: false },
      },
      commonCurrencies: { GMT: 'GMT Token' },
      options: {
        networks: { ETH: 'ERC20', TRX: 'TRC20' },
        fetchTradingFees: { method: 'fetchPrivateTradingFees' },
        margin: { fillResponseFromRequest: true },
      },
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /** Whether the call means the margin wallet, which knows only isolated positions. */
  protected handleIsolatedAndParams(
    methodName: string,
    params: Dict,
    refusal = 'only supports isolated margin',
  ): [isMargin: boolean, params: Dict] {
    // Callers must send on `query` and not their own `params`, since the margin mode is meant for
    // this library and not for the exchange. A call that names no mode counts as spot.
    const [marginMode, query] = this.handleMarginModeAndParams(methodName, params);
    if (marginMode === 'cross') throw new BadRequest(`${this.id} ${refusal}`);
    return [marginMode === 'isolated', query];
  }

  override nonce(): number {
    return this.milliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // Paths of the group `web` follow the host directly, while public and private ones get `v1.1/`
    // in between.
    const url = `${this.urls.api[group]}/${group === 'web' ? '' : `${this.version}/`}${path}`;
    // Any group but `private` leaves here unsigned, with its parameters in the query string, so
    // public calls work without keys.
    if (group !== 'private') return { url: this.withQuery(url, params), method };
    this.checkRequiredCredentials();
    // The signature covers this exact string, so the body must be sent as it is; encoding it again
    // or adding a field afterwards would invalidate `Sign`. `params` is spread last, so a `nonce`
    // given by the caller replaces the generated one.
    const body = this.urlencode({ nonce: this.nextNonce(), ...params });
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      Key: this.apiKey,
      Sign: this.hmac(body, this.secret!, this.sha512),
    };
    return { url, method, headers, body };
  }

  /** Spot refuses with a `result` and a text, margin with a dictionary `error`. */
  override checkResponse(response: Dict, message: string) {
    const { result, error, errmsg } = response;
    // Without a `result`, a non-empty `error` or `errmsg` means failure. With one, `true`, "true",
    // 1 and "1" pass, while `false`, 0 or `null` fail. Data answers that carry none of these
    // fields pass too.
    const hasFailed = result === undefined ? error || errmsg : result !== true && !/^(true|1)$/.test(result);
    if (!hasFailed) return;
    // A margin error gives its `msg`. A spot `error` is plain text without such a field, so the
    // second lookup reads the text itself.
    const text = this.safeString(error, 'msg') ?? this.safeString2(response, 'error', 'errmsg');
    // The margin code is used as it is, while a spot code has to be cut out of the text. The text
    // also serves the broad match, for refusals whose code is missing or not listed.
    this.throwMatchedException(message, {
      exact: this.safeString(error, 'code') ?? codeIn(text),
      broad: text,
    });
  }
}

/** "Error 50052: Insufficient funds", or "40005: Authorization error". */
function codeIn(text: Str): Str {
  // The part before the first colon is split at spaces: "Error 50052" gives two words and the
  // second counts, "40005" gives one and the first counts. A text without a colon yields
  // `undefined`. The word is not tested for digits, so "Bad pair: X" yields "pair", which is then
  // looked up like a code.
  const [first, second] = text?.includes(':') ? text.split(':')[0]!.split(' ') : [];
  return second ?? first;
}
