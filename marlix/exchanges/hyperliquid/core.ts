import { emulates, lacks, supports } from '../../base/capabilities.ts';
import { EthereumExchange } from '../../base/chains/ethereum.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, OrderNotFound } from '../../base/errors.ts';
import type { PacedRequest } from '../../base/rateLimits.ts';
import type { Dict, Str } from '../../base/records.ts';
import { Passage, Throttler } from '../../base/throttler.ts';
import {
  api,
  errorTexts,
  features,
  isReading,
  listRules,
  options,
  rateLimits,
  recordsPerWeight,
  timeframes,
  weightAmongReadings,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface HyperliquidApi extends Endpoints<typeof api> {}
export class HyperliquidApi extends EthereumExchange {}

/** So much may weigh in a minute, and a second for requests that travel unequally fast. */
const withinMinute = (maxWeight: number) =>
  new Throttler({ algorithm: 'rollingWindow', windowSize: 61_000, maxWeight });

/** First link: description, transport, errors, and whose account a call is about. */
export class HyperliquidCore extends HyperliquidApi {
  declare listThrottler: Throttler;
  declare readThrottler: Throttler;
  /** How many records the last list of each type had. */
  declare listLengths: Map<string, number>;

  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'hyperliquid',
      name: 'Hyperliquid',
      countries: [],
      version: 'v1',
      rateLimit: 50,
      rateLimits,
      rollingWindowSize: 0,
      hostname: 'hyperliquid.xyz',
      certified: true,
      pro: true,
      dex: true,
      orderRules: {
        idParameters: {
          cancelOrder: ['clientOrderId', 'client_id'],
          cancelOrders: ['clientOrderId', 'client_id'],
          cancelOrdersForSymbols: ['clientOrderId'],
        },
      },
      listRules,
      moneyOperations: ['createVault', 'reserveRequestWeight'],
      has: {
        ...supports(`
          spot swap future addMargin cancelAllOrdersAfter cancelOrder cancelOrders cancelOrdersForSymbols
          createOrder createOrders createOrderWithTakeProfitAndStopLoss createReduceOnlyOrder createStopOrder
          createSubAccount createTriggerOrder createTwapOrder editOrder editOrders fetchBalance
          fetchCanceledAndClosedOrders fetchCanceledOrders fetchClosedOrders fetchCurrencies fetchDeposits
          fetchFundingHistory fetchFundingRateHistory fetchFundingRates fetchLedger fetchMarkets fetchMyTrades
          fetchOHLCV fetchOpenInterest fetchOpenInterests fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchPosition fetchPositions fetchStatus fetchTickers fetchTime fetchTrades fetchTradingFee
          fetchWithdrawals reduceMargin sandbox setLeverage setMarginMode transfer withdraw`),
        ...emulates('fetchTicker'),
        ...lacks(`
          margin option borrowCrossMargin borrowIsolatedMargin cancelAllOrders closeAllPositions closePosition
          createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrderWithCost fetchAccounts
          fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDepositAddress fetchDepositAddresses fetchDepositWithdrawFee
          fetchDepositWithdrawFees fetchFundingRate fetchIndexOHLCV fetchIsolatedBorrowRate
          fetchIsolatedBorrowRates fetchLeverage fetchLeverageTiers fetchLiquidations fetchMarketLeverageTiers
          fetchMarkOHLCV fetchMyLiquidations fetchOpenInterestHistory fetchOrderTrades fetchPositionMode
          fetchPositionsRisk fetchPremiumIndexOHLCV fetchTradingFees fetchTransfer fetchTransfers
          fetchWithdrawal repayCrossMargin repayIsolatedMargin setPositionMode`),
      },
      timeframes,
      urls: {
        api: { public: 'https://api.{hostname}', private: 'https://api.{hostname}' },
        test: {
          public: 'https://api.hyperliquid-testnet.xyz',
          private: 'https://api.hyperliquid-testnet.xyz',
        },
        www: 'https://hyperliquid.xyz',
        doc: 'https://hyperliquid.gitbook.io/hyperliquid-docs/for-developers/api',
        fees: 'https://hyperliquid.gitbook.io/hyperliquid-docs/trading/fees',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, walletAddress: true, privateKey: true },
      fees: { swap: { taker: 0.00045, maker: 0.00015 }, spot: { taker: 0.0007, maker: 0.0004 } },
      options,
      features,
      exceptions: { exact: {}, broad: errorTexts },
    });
  }

  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * The user whom a query is about: `address`, `user` or `subAccountAddress`, else the own wallet. The other parameters come
   * without our word for a kind of market.
   */
  handlePublicAddress(methodName: string, params: Dict): [address: string, params: Dict] {
    const terms = this.withoutMarketType(params);
    const [user, rest] = this.handleOptionAndParams2(terms, methodName, 'user', 'subAccountAddress');
    const [named, query] = this.handleOptionAndParams(rest, methodName, 'address', user);
    const address = named || this.walletAddress;
    if (address) return [address, query];
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a user parameter inside 'params' or the wallet address set`,
    );
  }

  /** The vault or sub-account that an action is for, without "0x"; none for the own account. */
  handleVaultAddress(methodName: string, params: Dict): [vaultAddress: Str, params: Dict] {
    const [address, query] = this.handleOptionAndParams2(
      params,
      methodName,
      'vaultAddress',
      'subAccountAddress',
    );
    return [this.formatVaultAddress(address), query];
  }

  formatVaultAddress(address: Str): Str {
    return address && this.remove0xPrefix(address);
  }

  /** The exchange gives no id for most actions: a `status` that `checkResponse` let pass is its word of success. */
  protected isConfirmed(response: Dict): boolean {
    return this.safeText(response, 'status') !== undefined;
  }

  protected dataOf(response: Dict): Dict {
    return this.safeDict(this.safeDict(response, 'response'), 'data', {});
  }

  override initThrottler(): void {
    super.initThrottler();
    this.listThrottler = withinMinute(800);
    // The exchange allows 1,200 in all, orders among them.
    this.readThrottler = withinMinute(1140);
    this.listLengths = new Map();
  }

  /** What is read waits for further limits after its line. Orders count there from when they leave, but do not wait. */
  protected override async awaitTurn(request: PacedRequest): Promise<void> {
    await super.awaitTurn(request);
    if (!isReading(request)) {
      const passage = new Passage();
      this.readThrottler.count(weightAmongReadings(request), passage);
      passage.end();
      return;
    }
    const type = this.safeString(request.params, 'type', '');
    const records = this.safeNumber(recordsPerWeight, type);
    // The longer a list, the more it weighs. Only the answer tells: it is taken to be as long as the last one.
    const weight = records ? 20 + (this.listLengths.get(type) ?? 0) / records : request.cost;
    if (records) await this.listThrottler.throttle(weight);
    await this.readThrottler.throttle(weight);
  }

  override async request(...call: Parameters<HyperliquidApi['request']>): Promise<any> {
    const answer = await super.request(...call);
    const type = this.safeString(call[3], 'type');
    if (type && Array.isArray(answer)) this.listLengths.set(type, answer.length);
    return answer;
  }

  override calculateRateLimiterCost(
    group: string,
    method: string,
    path: string,
    params: Dict,
    config: Dict = {},
  ): number {
    const ofType = this.safeNumber(config.byType, this.safeString(params, 'type', ''));
    return ofType ?? super.calculateRateLimiterCost(group, method, path, params, config);
  }

  /** Requests carry no login: an action brings its own signature. */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    const url = `${this.implodeHostname(this.urls.api[group])}/${path}`;
    if (method !== 'POST') return { url, method };
    return { url, method, headers: { 'Content-Type': 'application/json' }, body: this.json(params) };
  }

  /** Lets the `statuses` of single orders pass: the others of their batch may have gone through. */
  override checkResponse(response: Dict, message: string) {
    const status = this.safeString(response, 'status');
    if (status === 'unknownOid') throw new OrderNotFound(message);
    const error =
      status === 'err'
        ? this.safeString(response, 'response', '')
        : (this.safeText(response, 'error') ?? this.safeText(this.dataOf(response).status, 'error'));
    if (error !== undefined) this.throwMatchedException(message, { exact: error, broad: error });
  }

  /** For calls about one order: raises the first refusal among the `statuses` of the answer. */
  checkStatuses(response: Dict): void {
    for (const status of this.safeRecords(this.dataOf(response), 'statuses')) {
      const error = this.safeText(status, 'error');
      if (error === undefined) continue;
      const message = `${this.id} ${this.json(response)}`;
      this.throwMatchedException(message, { exact: error, broad: error }, null);
      throw this.refusalError(message);
    }
  }
}
