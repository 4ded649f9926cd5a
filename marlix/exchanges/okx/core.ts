import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest, BadResponse, BadSymbol, ExchangeNotAvailable } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import { isPlain } from '../../base/support/index.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { defaultBrokerId, options } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface OkxApi extends Endpoints<typeof api> {}
export class OkxApi extends Exchange {}

/** BTC-USD-250328-60000-C, or BTC/USD:BTC-250328-60000-C */
const optionName = /^([^/-]+)[/-][^:-]+(?::[^-]+)?-(\d{6})-([^-]+)-([CP])$/;

/** Any range may be asked for; pages go on behind a record. */
const byTime = { days: Infinity };
const byId = (from: string) => ({ cursor: 'after', from });
const ofBills = { ...byTime, turns: byId('billId') };

/** With a start, too, the exchange gives the newest records. */
const listRules = {
  fetchOpenOrders: { most: 100, picks: 'since until' },
  fetchClosedOrders: {
    most: 100,
    picks: 'since until',
    ...byTime,
    turns: byId('ordId'),
    using: { method: 'privateGetTradeOrdersHistoryArchive' },
  },
  fetchCanceledOrders: { most: 100, picks: 'since until', ...byTime, turns: byId('ordId') },
  fetchMyTrades: { most: 100, picks: 'since', ...ofBills },
  fetchOrderTrades: { most: 100, picks: 'since' },
  fetchTrades: {
    most: 500,
    picks: 'since until',
    days: Infinity,
    endsOnly: true,
    page: 100,
    turns: byId('tradeId'),
    // Only the history can be read from an end on, and only by time.
    using: { method: 'publicGetMarketHistoryTrades', type: '2' },
  },
  fetchFundingRateHistory: { most: 400, picks: 'since', ...byTime },
  fetchFundingHistory: { most: 100, picks: 'since', ...ofBills },
  fetchLedger: {
    most: 100,
    picks: 'since',
    ...ofBills,
    using: { method: 'privateGetAccountBillsArchive' },
  },
  fetchDeposits: { most: 100, picks: 'since', ...byTime },
  fetchWithdrawals: { most: 100, picks: 'since', ...byTime },
  fetchTransfers: { most: 100, picks: 'since', ...ofBills },
  fetchPositionsHistory: { most: 100, picks: 'symbols since until', ...byTime, ofChanges: true },
  fetchMarginAdjustmentHistory: { most: 100, picks: 'since', ...ofBills, kept: 90 },
  fetchBorrowRateHistory: { most: 100, picks: 'since', ...byTime },
  fetchBorrowInterest: { most: 100, picks: 'since', ...byTime },
  // Rejected conversions stand among the others.
  fetchConvertTradeHistory: { most: 100, picks: 'kind code since', ...byTime },
  fetchLongShortRatioHistory: { most: 100, picks: 'since', ...byTime },
  fetchSettlementHistory: { most: 100, picks: 'symbol since until', turns: byId('ts') },
};

const ordersOf = ({ params }: PacedRequest): Dict[] => [params].flat().filter(isPlain);

/** Options are counted by their family. */
const marketOf = ({ instId }: Dict) => String(instId).replace(/-\d{6}-.+/, ' options');

/** A list of one counts as a single order, which has a limit of its own. */
const marketsOfList = (request: PacedRequest): string[] => {
  const orders = ordersOf(request);
  return orders.length > 1 ? orders.map(marketOf) : [];
};

/** The markets in which a request places a list of orders, or names by the client's ids some that may still wait there. */
function marketsOfNewOrders(request: PacedRequest): string[] | undefined {
  if (request.path === 'trade/batch-orders') return marketsOfList(request);
  if (request.path === 'trade/mass-cancel') return undefined;
  return ordersOf(request)
    .filter(({ ordId }) => !ordId)
    .map(marketOf);
}

/** In lists, each order counts, in its market. */
const rateLimits: RateLimit[] = [
  {
    of: /^POST private trade\/(batch-orders|mass-cancel|(amend|cancel)-(order|batch-orders))$/,
    most: 300,
    per: 2000,
    weight: ({ path }) => (path === 'trade/batch-orders' ? 1 : 0),
    by: marketsOfNewOrders,
  },
  { of: /^POST private trade\/amend-batch-orders$/, most: 300, per: 2000, by: marketsOfList },
  { of: /^POST private trade\/cancel-batch-orders$/, most: 300, per: 2000, by: marketsOfList },
  {
    of: /^POST private trade\/cancel-algos$/,
    most: 20,
    per: 2000,
    by: (list) => ordersOf(list).map(marketOf),
  },
];

const newOrders = new Set(['trade/order', 'trade/batch-orders', 'trade/order-algo']);

/** Their deadline is that of the whole request. */
const timedOrders = new Set([
  'trade/order',
  'trade/batch-orders',
  'trade/amend-order',
  'trade/amend-batch-orders',
]);

/** Where orders are placed or changed; a proxy may have encoded it. */
const addressOfOrders =
  /trade(\/|%2F)(order|batch-orders|order-algo|amend-order|amend-batch-orders|amend-algos)$/i;

/** First link: description, signing, errors, and how the exchange names types, markets and networks. */
export class OkxCore extends OkxApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'okx',
      name: 'OKX',
      countries: ['CN', 'US'],
      version: 'v5',
      rateLimit: 110,
      rollingWindowSize: 0,
      rateLimits,
      hostname: 'www.okx.com',
      pro: true,
      optionName,
      certified: true,
      orderRules: {
        types: 'any',
        idParameters: {
          cancelOrder: ['clientOrderId', 'clOrdId', 'algoId'],
          cancelOrders: ['clientOrderIds', 'clientOrderId', 'clOrdId', 'algoId'],
          cancelOrdersForSymbols: ['clientOrderId', 'clOrdId'],
        },
      },
      listRules,
      pageCursor: { received: 'oldestId', sent: 'after' },
      has: {
        ...supports(`
          spot margin swap future option addMargin borrowCrossMargin cancelAllOrdersAfter cancelOrder
          cancelOrders cancelOrdersForSymbols closePosition createConvertTrade createMarketBuyOrderWithCost
          createMarketSellOrderWithCost createOrder createOrders createOrderWithTakeProfitAndStopLoss
          createPostOnlyOrder createReduceOnlyOrder createStopLimitOrder createStopLossOrder
          createStopMarketOrder createStopOrder createTakeProfitOrder createTrailingPercentOrder
          createTriggerOrder editOrder fetchAccounts fetchAllGreeks fetchBalance fetchBorrowInterest
          fetchBorrowRateHistories fetchBorrowRateHistory fetchCanceledOrders fetchClosedOrders
          fetchConvertCurrencies fetchConvertQuote fetchConvertTrade fetchConvertTradeHistory
          fetchCrossBorrowRate fetchCrossBorrowRates fetchCurrencies fetchDeposit fetchDepositAddress
          fetchDepositAddressesByNetwork fetchDeposits fetchDepositWithdrawFees fetchFundingHistory
          fetchFundingInterval fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchGreeks
          fetchIndexOHLCV fetchLedger fetchLeverage fetchLongShortRatioHistory fetchMarginAdjustmentHistory
          fetchMarketLeverageTiers fetchMarkets fetchMarkOHLCV fetchMarkPrice fetchMarkPrices fetchMyTrades
          fetchOHLCV fetchOpenInterest fetchOpenInterestHistory fetchOpenInterests fetchOpenOrders
          fetchOption fetchOptionChain fetchOrder fetchOrderBook fetchOrderTrades fetchPosition
          fetchPositionMode fetchPositions fetchPositionsForSymbol fetchPositionsHistory
          fetchSettlementHistory fetchStatus fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee
          fetchTransfer fetchTransfers fetchUnderlyingAssets fetchWithdrawal fetchWithdrawals reduceMargin
          repayCrossMargin sandbox setLeverage setMarginMode setPositionMode transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee', 'fetchPositionHistory'),
        ...lacks(`
          cancelAllOrders closeAllPositions createDepositAddress fetchDepositAddresses
          fetchDepositsWithdrawals fetchFundingIntervals fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchL3OrderBook fetchLeverageTiers fetchLongShortRatio fetchMySettlementHistory fetchOrderBooks
          fetchOrders fetchPositionsRisk fetchPremiumIndexOHLCV fetchTradingFees fetchTradingLimits
          fetchTransactionFee fetchTransactionFees fetchTransactions fetchVolatilityHistory
          fetchWithdrawalWhitelist setMargin signIn`),
      },
      timeframes: {
        '1m': '1m',
        '3m': '3m',
        '5m': '5m',
        '15m': '15m',
        '30m': '30m',
        '1h': '1H',
        '2h': '2H',
        '4h': '4H',
        '6h': '6H',
        '12h': '12H',
        '1d': '1D',
        '1w': '1W',
        '1M': '1M',
        '3M': '3M',
      },
      urls: {
        // Demo trading has the same address and differs by a header.
        api: { rest: 'https://{hostname}' },
        test: { rest: 'https://{hostname}' },
        www: 'https://www.okx.com',
        doc: 'https://www.okx.com/docs-v5/en/',
        fees: 'https://www.okx.com/fees',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      currencies: Object.fromEntries(
        ['USD', 'EUR', 'AED', 'GBP', 'AUD'].map((code) => [
          code,
          this.safeCurrencyStructure({ id: code, code, precision: 0.0001 }),
        ]),
      ),
      commonCurrencies: { AE: 'AET' },
      fees: {
        trading: { taker: 0.0015, maker: 0.001 },
        spot: { taker: 0.0015, maker: 0.001 },
        future: { taker: 0.0005, maker: 0.0002 },
        swap: { taker: 0.0005, maker: 0.0002 },
      },
      options,
      features,
      exceptions: { exact: errorCodes },
      httpExceptions: { 429: ExchangeNotAvailable },
    });
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override setSandboxMode(enabled: boolean): void {
    super.setSandboxMode(enabled);
    if (enabled) this.headers['x-simulated-trading'] = '1';
    else delete this.headers['x-simulated-trading'];
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Params = {},
    headers?: Dict,
  ): SignedRequest {
    if (group === 'private' && method === 'POST' && newOrders.has(path)) this.nameOrders(path, params);
    const isTimed = method === 'POST' && timedOrders.has(path);
    const [expTime, terms] = isTimed ? this.takeDeadline(params) : [undefined, params];
    const [filledPath, fields] = this.resolvePath(path, terms);
    const host = this.implodeHostname(this.urls.api.rest);
    const endpoint = `/api/${this.version}/${filledPath}`;
    if (group === 'public') return { url: host + this.withQuery(endpoint, fields), method, headers };

    this.checkRequiredCredentials();
    const isGet = method === 'GET';
    const address = isGet ? this.withQuery(endpoint, fields) : endpoint;
    const hasBody = !isGet && (Array.isArray(fields) || !this.isEmpty(fields));
    const body = hasBody ? this.json(fields) : undefined;
    const timestamp = this.iso8601(this.nonce())!;
    const payload = timestamp + method + address + (body ?? '');
    return {
      url: host + address,
      method,
      body,
      headers: {
        'OK-ACCESS-KEY': this.apiKey,
        'OK-ACCESS-PASSPHRASE': this.password,
        'OK-ACCESS-TIMESTAMP': timestamp,
        'OK-ACCESS-SIGN': this.hmac(payload, this.secret!, this.sha256, 'base64'),
        ...(!isGet && { 'Content-Type': 'application/json' }),
        ...(expTime && { expTime }),
        ...headers,
      },
    };
  }

  /**
   * Gives new orders an id, and the broker's tag if they have none; a repetition of the request signs the same parameters
   * again.
   */
  private nameOrders(path: string, params: Params): void {
    const isAlgo = path === 'trade/order-algo';
    const nameOf = (order: Dict): Dict => {
      if (this.textOf(order, 'clOrdId')) return {};
      const tag = this.safeString(this.options, 'brokerId', defaultBrokerId);
      const clOrdId = (isAlgo && this.textOf(order, 'algoClOrdId')) || tag + this.uuid16();
      return { clOrdId, tag: order.tag ?? tag, ...(isAlgo && { algoClOrdId: clOrdId }) };
    };
    if (!Array.isArray(params)) Object.assign(params, nameOf(params));
    else for (const [index, order] of params.entries()) params[index] = { ...order, ...nameOf(order) };
  }

  /** The time after which the exchange is to drop the orders, and their other terms. */
  protected takeDeadline<Given extends Params>(orders: Given): [deadline: Str, terms: Given] {
    const list: Dict[] = [orders].flat();
    const [deadline, ...others] = new Set(list.map((order) => this.textOf(order, 'expTime')));
    if (others.length > 0) {
      throw new BadRequest(`${this.id} takes one expTime for all orders of a batch`);
    }
    const terms = list.map((order) => this.omit(order, 'expTime'));
    return [deadline, (Array.isArray(orders) ? terms : terms[0]) as Given];
  }

  override handleErrors(...answer: Parameters<OkxApi['handleErrors']>) {
    const [status, , url, method, , body, response] = answer;
    if (status < 400 && method === 'POST' && addressOfOrders.test(url)) {
      this.refuseSilence(response, `${this.id} ${body}`);
    }
    return super.handleErrors(...answer);
  }

  /** Where the exchange says neither that an order was placed nor why not, it may stand. */
  protected refuseSilence(response: Dict | undefined, message: string): void {
    if (!response || this.textOf(response, 'code', 'msg') !== undefined) return;
    if (this.dataOf(response).some((entry) => (this.textOf(entry, 'sCode') ?? '0') !== '0')) return;
    throw new BadResponse(`${message} does not tell whether the order stands: see the open orders`);
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeString(response, 'code');
    // "2" is a batch of which some entries were refused.
    if (code === '0' || code === '2') return;
    const entries = this.dataOf(response);
    // The refusal of one order must not hide that another may have been placed.
    const lost = entries.find((entry) => this.statusOfRefusal(entry) === undefined);
    for (const entry of lost ? [lost] : entries) {
      this.throwMatchedException(message, { exact: this.textOf(entry, 'sCode') }, null);
    }
    this.throwMatchedException(message, { exact: code });
  }

  protected dataOf(response: Dict): any[] {
    return this.itemsOf(this.safeList(response, 'data'));
  }

  protected firstOf(response: Dict): Dict {
    return this.safeDict(this.dataOf(response), 0, {});
  }

  /** The first field that says something: the exchange writes an empty text where a field does not apply. */
  protected textOf(raw: Dict | undefined, ...keys: string[]): Str {
    return this.safeStringN(raw, keys);
  }

  convertToInstrumentType(type: string): string {
    return this.translate(this.options.exchangeType, type);
  }

  /** The type where the exchange has no "SPOT", but knows the same markets by their trade on margin. */
  protected marginTypeOf(type: string): string {
    return this.translate({ SPOT: 'MARGIN' }, this.convertToInstrumentType(type));
  }

  /** The underlying that the first source names, under both names that the exchange has for it. */
  protected underlyingOf(...sources: (Dict | undefined)[]): { uly: Str; instFamily: Str } {
    const source = sources.find((each) => this.textOf(each, 'uly', 'instFamily'));
    const uly = this.textOf(source, 'uly');
    return { uly, instFamily: this.textOf(source, 'instFamily') ?? uly };
  }

  /** The exchange's own parameter `instType` may stand for `type`. */
  override handleMarketTypeAndParams(
    methodName: string,
    market?: Market,
    params: Dict = {},
    defaultValue?: string,
  ): [type: string, params: Dict] {
    const { instType, ...rest } = params;
    const query = instType === undefined ? rest : { type: instType, ...rest };
    return super.handleMarketTypeAndParams(methodName, market, query, defaultValue);
  }

  override createExpiredOptionMarket(idOrSymbol: string): Market {
    const [, base, date, strike, letter] = optionName.exec(idOrSymbol) ?? [];
    if (base === undefined) {
      throw new BadSymbol(`${this.id} does not have market symbol ${idOrSymbol}`);
    }
    return this.buildExpiredOption(date!, strike, letter, {
      id: `${base}-USD-${date}-${strike}-${letter}`,
      symbol: `${base}/USD:${base}-${date}-${strike}-${letter}`,
      base,
      baseId: base,
      quoteId: 'USD',
      settle: base,
      settleId: base,
    });
  }

  /** The exchange's chain ids are the currency's id, a dash and the name of the network; fiat has none. */
  protected networkOfChain(chain: Str, currencyCode: string): string {
    const name = chain?.slice(chain.indexOf('-') + 1);
    return this.networkIdToCode(name, currencyCode) ?? currencyCode;
  }
}
