/*
 * Holds what the rest of this exchange's class chain builds on: its description, the signing of
 * requests, the judging of replies and the translation of market types. The constants at the top
 * are settings that describe() merges over those of the base class. A private request passes
 * through sign(), and its reply through handleErrors(), which returns quietly for a success and
 * otherwise matches codes and text against the exception tables. The type helpers work in
 * sequence, from the caller's parameters to the word a request needs.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { errorTable } from '../../base/errorTable.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { marketFeatures } from '../../base/features.ts';
import type { Dict, Market } from '../../base/records.ts';
import { api } from './endpoints.ts';

/**
 * Sent as the `appid` header of private requests; it is not part of the signed text.
 */
const APP_ID = '844575';

/**
 * Codes stand in one string with blanks between them, while phrases that contain blanks themselves
 * are given in lists. handleErrors() offers codes and text for an exact match, but only the text
 * for a broad one.
 */
const exceptions = {
  exact: errorTable({
    OrderNotFound: '24 1033201232',
    PermissionDenied: '50110',
    InsufficientFunds: '31 36 100010',
    BadRequest: '44 199 unsupportedAction localIDNotExist',
    InvalidOrder: '49 194 195',
  }),
  broad: errorTable({
    NotSupported: ['no available'],
    ArgumentsRequired: ['field is required'],
    BadRequest: [
      'not in acceptable range',
      'subscription cluster does not "exist"',
      'must be equal or lesser than',
    ],
  }),
};

/**
 * `exchangeType` has its names in both spellings so that a type already written the exchange's way
 * passes unchanged: `swap` and `SWAP` both give `SWAP`. That is needed because a caller's
 * `instType` may take the place of `type`.
 */
const options = {
  recvWindow: 5000,
  defaultNetworks: { ETH: 'ERC20', USDT: 'TRC20', USDC: 'ERC20' },
  networks: {
    ERC20: 'ERC20',
    TRC20: 'TRC20',
    ARB: 'ARBITRUM',
    BSC: 'BSC(BEP20)',
    SOL: 'SOL',
    BTC: 'Bitcoin',
    ADA: 'Cardano',
  },
  fetchMarkets: { types: ['spot', 'swap'] },
  timeInForce: { GTC: 'GTC', IOC: 'IOC', PO: 'PO' },
  exchangeType: { spot: 'SPOT', swap: 'SWAP', SPOT: 'SPOT', SWAP: 'SWAP' },
  accountsByType: { spot: 1, fund: 2, rebate: 3, inverse: 5, linear: 7, demo: 10 },
};

/** Pages go on behind a record, or are numbered. */
const byId = (from: string) => ({ turns: { cursor: 'after', from } });
const byPage = { turns: { page: 'page' } };
/**
 * One rule shared by three methods, so a change here reaches closed, canceled and combined lists
 * alike. Their pages continue from the `ordId` of a record.
 */
const ofEndedOrders = { most: 100, picks: 'since until', ...byId('ordId') };
/** No document says in what unit their start counts: a whole history does without. */
const ofPayments = { most: 50, picks: 'since', unit: 1000, ...byPage };

/** Few lists have a start, and those give the newest records from then on. */
const listRules = {
  fetchOpenOrders: { most: 100, picks: 'since until' },
  fetchClosedOrders: ofEndedOrders,
  fetchCanceledOrders: ofEndedOrders,
  fetchCanceledAndClosedOrders: ofEndedOrders,
  fetchMyTrades: { most: 100, picks: 'since', days: Infinity, ...byId('billId') },
  fetchOrderTrades: { most: 100, picks: 'since' },
  fetchTrades: { most: 500, picks: 'since until' },
  fetchOHLCV: { most: 300 },
  fetchFundingRateHistory: { most: 100, picks: 'since until', ...byPage },
  // Both `before` and `after` are ends.
  fetchLedger: { most: 100, picks: 'since', days: Infinity, endsOnly: true },
  fetchDeposits: ofPayments,
  fetchWithdrawals: ofPayments,
};

/**
 * Shared by open and closed orders; the closed ones switch `trigger` off again in their own copy.
 */
const orderList = { limit: 100, trigger: true, symbolRequired: true };
/**
 * Both kinds of swap extend the spot entry, so a change to `spot` alters what is declared for them
 * as well.
 */
const features = {
  spot: marketFeatures({
    createOrder: {
      marginMode: true,
      triggerPrice: true,
      triggerPriceType: { last: true, mark: false, index: false },
      attachedStopLossTakeProfit: { triggerPriceType: undefined, price: false },
      timeInForce: { IOC: true, PO: true },
      hedged: true,
      marketBuyByCost: true,
    },
    fetchMyTrades: { limit: 100, daysBack: 60, symbolRequired: true },
    fetchOpenOrders: orderList,
    fetchClosedOrders: { ...orderList, trigger: false },
    fetchOHLCV: { limit: 300 },
  }),
  swap: { linear: { extends: 'spot' }, inverse: { extends: 'spot' } },
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface DeepcoinApi extends Endpoints<typeof api> {}
export class DeepcoinApi extends Exchange {}

/** First link: description, signing, errors, and how the exchange names kinds of markets. */
export class DeepcoinCore extends DeepcoinApi {
  override describe(): Dict {
    // Some entries depend on exact spelling. `contractName` fits `BTC-USDT-SWAP` but not
    // `BTC-USDT`. In the timeframes `1m` is a minute and `1M` a month, so letter case must be
    // kept, while hours, days, weeks and years become capitals. The three required credentials are
    // those that sign() puts into headers or uses as the key.
    return this.deepExtend(super.describe(), {
      id: 'deepcoin',
      name: 'DeepCoin',
      countries: ['SG'],
      version: 'v1',
      rateLimit: 200,
      pro: true,
      orderRules: { types: ['limit', 'market', 'post_only', 'ioc'] },
      listPlaces: ['index'],
      listRules,
      contractName: /-SWAP$/,
      pageCursor: { received: 'oldestId', sent: 'after' },
      has: {
        ...supports(`
          spot margin swap cancelAllOrders cancelOrder cancelOrders closePosition createLimitBuyOrder
          createLimitOrder createLimitSellOrder createMarketBuyOrder createMarketBuyOrderWithCost createMarketOrder
          createMarketOrderWithCost createMarketSellOrder createMarketSellOrderWithCost createOrder
          createOrderWithTakeProfitAndStopLoss createPostOnlyOrder createReduceOnlyOrder createTriggerOrder
          editOrder fetchBalance fetchCanceledAndClosedOrders fetchCanceledOrders fetchClosedOrder fetchClosedOrders
          fetchDepositAddress fetchDepositAddresses fetchDeposits fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchIndexOHLCV fetchLedger fetchMarkets fetchMarkOHLCV fetchMyTrades fetchOHLCV
          fetchOpenOrder fetchOpenOrders fetchOrderBook fetchOrderTrades fetchPositions fetchPositionsForSymbol
          fetchTickers fetchTrades fetchWithdrawals setLeverage transfer`),
        ...lacks(`
          future option addMargin cancelAllOrdersAfter cancelWithdraw createConvertTrade createDepositAddress
          createOrders createStopLossOrder createTakeProfitOrder createTrailingAmountOrder
          createTrailingPercentOrder fetchAccounts fetchConvertCurrencies fetchConvertQuote fetchConvertTrade
          fetchConvertTradeHistory fetchCurrencies fetchDepositsWithdrawals fetchDepositWithdrawFees
          fetchFundingHistory fetchLeverage fetchLeverageTiers fetchMarginAdjustmentHistory fetchMarginMode
          fetchOpenInterest fetchOpenInterestHistory fetchOrder fetchOrders fetchPosition fetchPositionHistory
          fetchPositionMode fetchPositionsHistory fetchPremiumIndexOHLCV fetchStatus fetchTicker fetchTime
          fetchTradingFee fetchTradingFees fetchTransactions fetchTransfers reduceMargin sandbox setMargin
          setMarginMode setPositionMode withdraw`),
      },
      timeframes: {
        '1m': '1m',
        '5m': '5m',
        '15m': '15m',
        '30m': '30m',
        '1h': '1H',
        '4h': '4H',
        '12h': '12H',
        '1d': '1D',
        '1w': '1W',
        '1M': '1M',
        '1y': '1Y',
      },
      urls: {
        api: { public: 'https://api.deepcoin.com', private: 'https://api.deepcoin.com' },
        www: 'https://www.deepcoin.com',
        doc: 'https://www.deepcoin.com/docs',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      fees: { trading: { taker: 0.0015, maker: 0.001 } },
      options,
      features,
      exceptions,
    });
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const isGet = method === 'GET';
    // For a GET the parameters become part of the address, and so of the signed text; for other
    // methods the address is the bare path and they travel in the body.
    const address = this.withQuery(`/${path}`, isGet ? params : {});
    const url = this.urls.api[group] + address;
    if (group === 'public') return { url, method };
    this.checkRequiredCredentials();
    // Read once and used twice, in the signed text and in its header. A second reading of the
    // clock could differ and spoil the signature.
    const timestamp = this.iso8601(this.milliseconds())!;
    const body = isGet ? undefined : this.json(params);
    // Plain joining without separators: the time, then for example `POST`, then `/` and the path,
    // then the JSON body. The body is the same string that is sent, so it must not be serialized
    // anew.
    const payload = timestamp + method + address + (body ?? '');
    const headers = {
      'DC-ACCESS-KEY': this.apiKey,
      'DC-ACCESS-TIMESTAMP': timestamp,
      'DC-ACCESS-PASSPHRASE': this.password,
      'DC-ACCESS-SIGN': this.hmac(payload, this.secret!, this.sha256, 'base64'),
      appid: APP_ID,
      ...(!isGet && { 'Content-Type': 'application/json' }),
    };
    return { url, method, body, headers };
  }

  /**
   * Only status 200 with the code "0" is a success, and even then its data may tell of a failure. Where one order of a list
   * was refused for certain, that is no failure of the call.
   */
  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: Dict | undefined,
  ) {
    // It carries no code, and must not pass for a refusal.
    if (httpCode === 200) this.refuseWebPage(body, `${method} ${url}`, method !== 'GET');
    const data = this.safeDict(response, 'data');
    const code = this.safeString(response, 'code');
    // All three conditions must hold for an entry to be left out: the call cancels a batch, the
    // entry names its order, and its refusal is certain. An entry without an order id could not be
    // matched to an order by the caller, so it stays an error of the whole call.
    const isTold = (entry: Dict) =>
      url.endsWith('/batch-cancel-order') &&
      this.safeText(entry, 'orderSysId') !== undefined &&
      this.statusOfRefusal(entry) === 'rejected';
    const entries = this.safeRecords(data, 'errorList').filter((entry) => !isTold(entry));
    const ofEntries = entries.map((entry) => this.safeText(entry, 'errorCode'));
    // Gathers the one code that the data itself may have, under the first of three names, and the
    // codes of the remaining list entries.
    const subCodes = [this.safeStringN(data, ['sCode', 'errorCode', 'retCode']), ...ofEntries];
    // An absent code and "0" both mean no failure. A reply with the outer code "0" and an `sCode`
    // of "36" keeps "36" here and so ends as InsufficientFunds, not as a success.
    const failures = subCodes.filter((subCode) => subCode !== undefined && subCode !== '0');
    if (httpCode === 200 && code === '0' && failures.length === 0) return;
    // The outer message goes first; `sMsg` serves where that one has no text.
    const text = this.safeText(response, 'msg') ?? this.safeText(data, 'sMsg');
    this.throwMatchedException(`${this.id} ${body}`, { exact: [code, ...failures, text], broad: text });
  }

  /** The exchange's own parameter `instType` may stand for `type`. */
  override handleMarketTypeAndParams(
    methodName: string,
    market?: Market,
    params: Dict = {},
    defaultValue?: string,
  ): [type: string, params: Dict] {
    // When both are given, `type` wins, as `instType` is only its default. Both are taken out of
    // `rest` and one is put back as `type`, so `{ instType: 'SWAP', limit: 5 }` becomes `{ limit:
    // 5, type: 'SWAP' }` and the base method needs to know a single name.
    const { instType, type = instType, ...rest } = params;
    return super.handleMarketTypeAndParams(methodName, market, { ...rest, type }, defaultValue);
  }

  convertToInstrumentType(type: string): string {
    return this.translate(this.options.exchangeType, type);
  }

  /** The market type as a request names it, and the parameters without it. */
  protected instrumentTypeAndParams(
    methodName: string,
    market: Market | undefined,
    params: Dict,
    usual?: string,
  ): [instType: string, params: Dict] {
    // Goes through the override above, so callers may use either parameter name, and the result is
    // translated whichever spelling they chose.
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params, usual);
    return [this.convertToInstrumentType(type), query];
  }

  /**
   * Finer than convertToInstrumentType(), which has one word for all swaps: here linear ones are
   * `SwapU` and inverse ones `Swap`. A market that is not a swap counts as `Spot`, so callers that
   * accept only swaps must check beforehand.
   */
  getProductGroupFromMarket(market: Market): string {
    if (!market.swap) return 'Spot';
    return market.linear ? 'SwapU' : 'Swap';
  }
}
