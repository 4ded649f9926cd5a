/*
 * Describes the exchange to the base class and adapts how requests are addressed, paid for, sent
 * and checked. Account queries take their address from handleOriginAndSingleAddress; sign turns
 * path and parameters into a URL, headers and body, and checkResponse decides whether an answer is
 * an error. Histories are read by cursor, which works because the cursor of a response is copied
 * into its records. The option `apiKey` is shared state: it changes both the cost of a request and
 * the credits charged for it.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { PacedRequest } from '../../base/rateLimits.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import {
  api,
  creditCosts,
  errorCodes,
  errorTexts,
  features,
  listRules,
  options,
  rateLimits,
  timeframes,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface PacificaApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name, so the two names must stay
 * equal. The merge is a matter of types only: the compiler does not check that the endpoint
 * methods exist at run time.
 */
export class PacificaApi extends Exchange {}

/** First link: description, transport, errors, whose account a call is about, and the pages of histories. */
export class PacificaCore extends PacificaApi {
  override describe(): Dict {
    // Some entries are tied to methods below. `pageCursor.received` names the key that
    // addPaginationCursorToResult writes into the records, so both must change together. sign
    // picks a host first by `test` or `api` and then by group, so both tables need the same
    // groups, and it fills in `{hostname}`.
    return this.deepExtend(super.describe(), {
      id: 'pacifica',
      name: 'Pacifica',
      countries: [],
      version: 'v1',
      rateLimit: 50,
      rateLimits,
      hostname: 'pacifica.fi',
      pro: true,
      dex: true,
      orderRules: {
        idParameters: { cancelOrder: ['clientOrderId'], cancelOrders: ['clientOrderIds', 'clientOrderId'] },
      },
      listRules,
      pageCursor: { received: 'next_cursor', sent: 'cursor' },
      has: {
        ...supports(`
          swap future cancelAllOrders cancelOrder cancelOrders createOrder createOrders
          createOrderWithTakeProfitAndStopLoss createReduceOnlyOrder createStopOrder createSubAccount editOrder
          fetchBalance fetchCanceledAndClosedOrders fetchCanceledOrders fetchClosedOrders fetchFundingHistory
          fetchFundingRateHistory fetchFundingRates fetchLedger fetchLeverage fetchMarginMode fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenInterests fetchOpenOrders fetchOrder fetchOrderBook
          fetchOrders fetchPosition fetchPositions fetchTickers fetchTrades fetchTradingFee sandbox setLeverage
          setMarginMode transfer withdraw`),
        ...emulates('fetchTicker'),
        ...lacks(`
          spot margin option addMargin borrowCrossMargin borrowIsolatedMargin cancelAllOrdersAfter
          closeAllPositions closePosition createMarketBuyOrderWithCost createMarketOrderWithCost
          createMarketSellOrderWithCost editOrders fetchAccounts fetchBorrowInterest fetchBorrowRateHistories
          fetchBorrowRateHistory fetchCrossBorrowRate fetchCrossBorrowRates fetchCurrencies fetchDepositAddress
          fetchDepositAddresses fetchDeposits fetchDepositWithdrawFee fetchDepositWithdrawFees fetchFundingRate
          fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverageTiers fetchLiquidations
          fetchMarketLeverageTiers fetchMarkOHLCV fetchMyLiquidations fetchOpenInterestHistory fetchOrderTrades
          fetchPositionMode fetchPositionsRisk fetchPremiumIndexOHLCV fetchTradingFees fetchTransfer
          fetchTransfers fetchWithdrawal fetchWithdrawals reduceMargin repayCrossMargin repayIsolatedMargin
          setPositionMode`),
      },
      timeframes,
      urls: {
        api: { public: 'https://api.{hostname}', private: 'https://api.{hostname}' },
        test: { public: 'https://test-api.{hostname}', private: 'https://test-api.{hostname}' },
        www: 'https://www.pacifica.fi',
        doc: 'https://docs.pacifica.fi/api-documentation/api',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, privateKey: true },
      secretOptions: ['apiKey', 'subAccountPrivateKey'],
      fees: { swap: { taker: 0.0004, maker: 0.00015 } },
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  /** The account that a call is about: the parameter `account` or `address`, else the own wallet. */
  handleOriginAndSingleAddress(methodName: string, params: Dict): [address: string, params: Dict] {
    // The parameters win over the own wallet. Both names are then removed from the returned
    // parameters, so the address cannot reach the exchange a second time under another name.
    const address = this.safeString2(params, 'account', 'address') ?? this.walletAddress;
    if (address) return [address, this.omit(params, 'account', 'address')];
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires address either as "exchange.walletAddress = ..." or as parameter or "address" in params`,
    );
  }

  /** The whole request of a query about an account. */
  protected accountRequest(methodName: string, params: Dict, terms: Dict = {}): Dict {
    const [account, query] = this.handleOriginAndSingleAddress(methodName, params);
    // Later spreads win: the caller's parameters override `terms`, but not `account`, since that
    // name was removed from `query`. With the terms { limit: 100 } and the parameters { address:
    // 'A', limit: 5 } the request is { account: 'A', limit: 5 }.
    return { account, ...terms, ...query };
  }

  /**
   * For histories of all markets. The symbol is applied last: a page without it would pass for the end. The guard of the
   * list operation cuts to the limit, after orders of other states are gone.
   */
  protected async fetchPagesOfMarket<Method extends string>(
    method: Method,
    symbol: Str,
    since: Int,
    params: Dict,
  ) {
    // Resolved before the first page is requested, so the markets must be loaded by then, as
    // fetchFundingHistory sees to.
    const market = this.marketOrNull(symbol);
    const records = await this.fetchPagesByCursor(method, undefined, since, undefined, params);
    return this.filterBySymbol(records, market?.symbol) as typeof records;
  }

  /** The records of a page, each with the cursor of the next: a filter may leave any of them. */
  addPaginationCursorToResult(response: Dict): Dict[] {
    const records = this.safeRecords(response, 'data');
    // Without a true `has_more` a cursor in the response is ignored and the records go back
    // unmarked, which shows that no page follows. With `has_more` true and the cursor 'abc', each
    // record is copied and gets next_cursor 'abc', while the response itself stays unchanged.
    const cursor = this.safeBool(response, 'has_more') ? this.safeText(response, 'next_cursor') : undefined;
    return cursor === undefined
      ? records
      : records.map((raw) => ({ ...raw, next_cursor: cursor, has_more: true }));
  }

  /** The endpoints' costs are credits. */
  override throttle(cost?: number, path?: string, request?: PacedRequest): Promise<void> {
    const unit = this.options.apiKey ? creditCosts.withApiKey : creditCosts.usual;
    // Only the cost inside `request` is scaled; the bare `cost` goes on as it came, and a missing
    // request stays missing. If the unit were 10, a request of cost 3 would be charged 30.
    return super.throttle(cost, path, request && { ...request, cost: request.cost * unit });
  }

  override calculateRateLimiterCost(
    group: string,
    method: string,
    path: string,
    params: Dict,
    config: Dict = {},
  ) {
    const cost = super.calculateRateLimiterCost(group, method, path, params, config);
    // With an API key, costs above 1 are replaced by one flat value, not capped by it: at the
    // default of 3, a cost of 12 becomes 3 and a cost of 2 becomes 3 as well. A cost of 1 stays 1.
    // The credit unit is not part of this value; throttle applies it.
    return cost > 1 && this.options.apiKey ? this.safeNumber(this.options, 'maxCostHugeWithApiKey', 3) : cost;
  }

  /** Requests carry no login: an action brings its own signature. */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const host = this.implodeHostname(this.urls[this.isSandboxModeEnabled ? 'test' : 'api'][group]);
    const endpoint = `${host}/api/${this.version}/${path}`;
    const apiKey = this.handleOption('sign', 'apiKey');
    // Spreading a missing key adds nothing, so the key header is absent unless the option is set.
    const headers = { 'Content-Type': 'application/json', ...(apiKey && { 'PF-API-KEY': apiKey }) };
    // The parameters of a POST, signature included, travel in the JSON body and leave the URL
    // without a query.
    if (method === 'POST') return { url: endpoint, method, headers, body: this.json(params) };
    const url = this.withQuery(endpoint, params);
    // The URL equals the endpoint only if no query was added, so this comparison tells whether the
    // request has parameters and needs the extra header.
    return { url, method, headers: url === endpoint ? headers : { ...headers, Accept: '*/*' } };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeInteger(response, 'code', 200);
    const error = this.safeText(response, 'error');
    // An answer without a code counts as 200, so it passes unless it has an error text. The text
    // is enough by itself: code 200 with the error 'X' goes on to the matching, where '200' and
    // 'X' are tried as exact keys and 'X' as a broad one.
    if (code === 200 && error === undefined) return;
    this.throwMatchedException(message, { broad: error, exact: [String(code), error] });
  }
}
