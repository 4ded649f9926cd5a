/*
 * Describes the exchange to the base class and supplies what its requests share. An outgoing
 * request passes through `sign`, which builds the address and, for private groups, the signature
 * over it. An answer is checked for an error by `checkResponse`, and `resultOf` then takes out the
 * payload. Operations that work on either a market or a currency get that choice from
 * `scopeAndParams`, which falls back to the configured currency.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { marketFeatures } from '../../base/features.ts';
import type { Dict, Market } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';

/** BTC-29MAR24-60000-C, or BTC/USD:BTC-240329-60000-C */
export const optionName = /^([^/-]+)(\/[^-]+)?-(\w+)-([^-]+)-([CP])$/;

/** These lists know no times. */
const timeless = { most: 1000, picks: 'since until', turns: { offset: 'offset' } };
/**
 * Shared by public and own liquidations. Their pages are followed by a continuation mark, where
 * the lists above use an offset.
 */
const bankruptcies = {
  most: 1000,
  picks: 'since until',
  turns: { cursor: 'continuation', from: 'continuation' },
};
/**
 * Keyed by the name of the operation and handed to the base class in `describe`. The page of
 * funding rates is 31 days of hourly entries, 31 × 24 = 744; `fetchFundingRateHistory` passes the
 * same number when it asks for pages, so the two must change together.
 */
const listRules = {
  fetchTrades: { most: 1000, days: Infinity },
  fetchMyTrades: { most: 1000, days: Infinity },
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  // An offset, even of none, has both its lists asked for.
  fetchClosedOrders: { ...timeless, using: { offset: 0 } },
  fetchDeposits: timeless,
  fetchWithdrawals: timeless,
  fetchTransfers: timeless,
  fetchFundingRateHistory: { days: 31, page: 744 },
  fetchLiquidations: bankruptcies,
  fetchMyLiquidations: bankruptcies,
};

/**
 * Shared by own trades and closed orders. The latter spread it into a new object to add a limit
 * for cancelled orders, which leaves the trades untouched.
 */
const history = { limit: 100, daysBack: 100000, untilDays: 100000, symbolRequired: true };
/**
 * Swaps and futures are split into linear and inverse, spot is not. They all refer back to
 * `default`, so a change there is meant for each of them.
 */
const ofContracts = { linear: { extends: 'default' }, inverse: { extends: 'default' } };
const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerPriceType: { last: true, mark: true, index: true },
      timeInForce: { IOC: true, FOK: true, PO: true },
      trailing: true,
      iceberg: true,
    },
    fetchMyTrades: history,
    fetchOrder: { symbolRequired: true },
    fetchOpenOrders: { symbolRequired: true },
    fetchClosedOrders: { ...history, daysBackCanceled: 1 },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  swap: ofContracts,
  future: ofContracts,
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface DeribitApi extends Endpoints<typeof api> {}
/**
 * Class and interface of the same name merge in TypeScript. The endpoint operations thus have
 * types on `this`, although no body for them is written here.
 */
export class DeribitApi extends Exchange {}

/** First link: description, signing, errors, and the currency that requests name. */
export class DeribitCore extends DeribitApi {
  /**
   * Merged deeply over the description of the base class, so a nested entry that is not named here
   * keeps the value it has there.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'deribit',
      name: 'Deribit',
      countries: ['NL'],
      version: 'v2',
      rateLimit: 50,
      pro: true,
      optionName,
      // Inverse ones count dollars, the others coins.
      contractName: /^[^_-]+-(PERPETUAL$|FS-|\d+[A-Z]{3}\d+$)/,
      orderRules: {
        types: ['limit', 'market', 'stop_limit', 'stop_market', 'take_limit', 'take_market', 'trailing_stop'],
      },
      listRules,
      listPlaces: ['start_seq', 'end_seq'],
      has: {
        ...supports(`
          CORS spot swap future option cancelAllOrders cancelOrder createDepositAddress createOrder
          createReduceOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder createTrailingAmountOrder
          editOrder fetchAccounts fetchBalance fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits
          fetchDepositWithdrawFees fetchFundingRate fetchFundingRateHistory fetchGreeks fetchLiquidations
          fetchMarkets fetchMyLiquidations fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOption
          fetchOptionChain fetchOrder fetchOrderBook fetchOrderTrades fetchPosition fetchPositions fetchStatus
          fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFees fetchTransfers fetchVolatilityHistory
          fetchWithdrawals sandbox transfer withdraw`),
        ...lacks(`
          margin cancelOrders fetchBorrowRateHistories fetchBorrowRateHistory fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDeposit fetchDepositAddresses fetchDepositAddressesByNetwork fetchIndexOHLCV
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverageTiers fetchMarginMode fetchMarkOHLCV
          fetchMySettlementHistory fetchOpenInterests fetchOrders fetchPositionMode fetchPremiumIndexOHLCV
          fetchTradingFee fetchTransactions fetchTransfer fetchUnderlyingAssets fetchWithdrawal`),
      },
      timeframes: {
        '1m': '1',
        '3m': '3',
        '5m': '5',
        '10m': '10',
        '15m': '15',
        '30m': '30',
        '1h': '60',
        '2h': '120',
        '3h': '180',
        '6h': '360',
        '12h': '720',
        '1d': '1D',
      },
      urls: {
        api: { rest: 'https://www.deribit.com' },
        test: { rest: 'https://test.deribit.com' },
        www: 'https://www.deribit.com',
        doc: 'https://docs.deribit.com',
        tickersHelp: 'https://docs.deribit.com/#public-get_book_summary_by_currency',
        fees: 'https://www.deribit.com/kb/fees',
      },
      api,
      options: {
        code: 'BTC',
        fetchBalance: { code: 'BTC' },
        transfer: { method: 'privateGetSubmitTransferToSubaccount' },
      },
      features,
      exceptions: errorCodes,
    });
  }

  override nonce(): number {
    // Two calls within one millisecond give the same number, so this alone does not make nonces
    // distinct. `sign` takes its own from `nextNonce`.
    return this.milliseconds();
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    // All parameters go into the query, whatever the method, which is why the body is empty. The
    // address is kept without the host because this very text is signed; for a private request it
    // starts with `/api/v2/private/`. Changing it after signing would make the signature wrong.
    const address = this.withQuery(`/api/${this.version}/${group}/${path}`, params);
    const url = this.urls.api.rest + address;
    // Public requests leave here, before the credentials are checked, so they work without keys.
    if (group === 'public') return { url, method, headers };
    this.checkRequiredCredentials();
    // Nonce and timestamp are each taken once and used twice, in the signed text and in the
    // header. The exchange computes the signature again from the header's values, so reading the
    // clock a second time could make the two differ.
    const nonce = this.nextNonce();
    const timestamp = this.milliseconds();
    // The last line is the body, which is always empty.
    const signature = this.hmac(
      `${timestamp}\n${nonce}\n${method}\n${address}\n\n`,
      this.secret!,
      this.sha256,
    );
    // The order of the signed lines is fixed, but here the parts are named: `id`, `ts`, `sig` and
    // `nonce`.
    const Authorization = `deri-hmac-sha256 id=${this.apiKey},ts=${timestamp},sig=${signature},nonce=${nonce}`;
    return { url, method, headers: { Authorization } };
  }

  override checkResponse(response: Dict, message: string) {
    // An answer without an error passes silently; the others go on to be thrown.
    if (!this.valueIsDefined(response.error)) return;
    // Read as a text, since the table of exceptions is searched for an exact key. `ExchangeError`
    // is the general class for a code the table does not hold.
    const code = this.safeString(response.error, 'code');
    this.throwMatchedException(message, { exact: code }, ExchangeError, { exact: this.exceptions });
  }

  /** The payload of an answer. */
  protected resultOf(response: unknown): any {
    return this.recordOf(response).result;
  }

  /** The currency of an operation that needs one: the parameter `code`, else the options. */
  codeFromOptions(methodName: string, params: Dict = {}): string {
    // The parameter wins, then the options of the operation, then the general option, then BTC.
    // With the options above, `fetchTradingFees` has no entry of its own, so `{ code: 'ETH' }`
    // gives ETH and no parameter gives BTC.
    const ofMethod = this.safeString(this.options[methodName], 'code');
    return this.safeString(params, 'code') ?? ofMethod ?? this.safeString(this.options, 'code', 'BTC');
  }

  /** What a list is asked for by: the market or, without one, a currency. And the parameters without `code`. */
  protected scopeAndParams(methodName: string, market: Market | undefined, params: Dict): [Dict, Dict] {
    // `code` is our own name and is dropped in both cases, even where a market makes it needless.
    const query = this.omit(params, 'code');
    // A market wins over a `code` given beside it.
    if (market) return [{ instrument_name: market.id }, query];
    // Reads from `params`, as `query` has already lost the `code`. The currency is then translated
    // into the exchange's id, which needs the markets to be loaded.
    return [{ currency: this.currency(this.codeFromOptions(methodName, params)).id }, query];
  }
}
