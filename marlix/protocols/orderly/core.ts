// The description, signature and errors of venues on the Orderly network: modetrade and woofipro.
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import { EthereumExchange } from '../../base/chains/ethereum.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict } from '../../base/records.ts';
import { commonCost, rateLimits as sharedLimits } from '../woo/rateLimits.ts';
import { withRowRecords, type RowRecords } from '../woo/records.ts';
import { isSuccess, timeframes } from '../woo/rowsAndAlgoOrders.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';

/** Gives the network's endpoint operations and the shared parsers their types. */
export interface OrderlyApi extends Endpoints<typeof api>, RowRecords {}
export class OrderlyApi extends withRowRecords(EthereumExchange) {}

/** From a start on, the newest records come first. */
const page = { most: 500, picks: 'since' };
const anyRange = { days: Infinity, turns: { page: 'page' } };
const history = { ...page, ...anyRange };
/** Nobody tells how long its pages may be. */
const payments = { page: 100, ...anyRange };

const KEY_PREFIX = 'ed25519:';

const taggedPaths = new Set(['order', 'algo/order', 'batch-order']);

const rateLimits: RateLimit[] = [
  ...sharedLimits,
  // In the common line they would wait unequally long, and then come too close together.
  { of: /^POST v1 private algo\/order$/, most: 1, per: 1000, afterCommon: /./ },
  { of: /^GET v1 private algo\/orders$/, most: 5, per: 1000, afterCommon: /./, apart: true },
  // Cancels that wait for a stop come right behind it, at their pace, and before the next one.
  {
    of: /^((POST|PUT) v1 private algo\/order|DELETE v1 private (algo\/client\/order|(algo\/)?orders))$/,
    weight: (request) => commonCost(request.cost, request)!,
    afterCommon: /./,
  },
];

/** First link: what all venues have in their description, signing and errors. */
export class OrderlyCore extends OrderlyApi {
  /** Each venue describes what holds while the options of these names are not set. */
  declare usualBrokerIds: { brokerId: string; keyBrokerId: string };

  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      countries: ['KY'],
      version: 'v1',
      rateLimit: 100,
      rateLimits,
      pro: true,
      dex: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: {
          cancelOrder: ['clientOrderId', 'clOrdID', 'client_order_id'],
          cancelOrders: ['clientOrderIds', 'clOrdIDs', 'client_order_ids'],
        },
      },
      listRules: {
        fetchOrders: history,
        fetchOpenOrders: page,
        fetchClosedOrders: history,
        fetchMyTrades: history,
        // They are chosen by their creation, and tell when they were completed.
        fetchFundingHistory: { ...history, unit: 1000 },
        fetchFundingRateHistory: { least: Infinity, most: Infinity, page: 60, ...anyRange },
        fetchLedger: payments,
        fetchDeposits: payments,
        fetchWithdrawals: payments,
        fetchDepositsWithdrawals: payments,
        fetchTrades: { most: 500, picks: 'since until' },
        fetchOHLCV: { most: 1000, picks: 'since until' },
      },
      has: {
        ...supports(`
          swap cancelAllOrders cancelOrder cancelOrders createOrder createOrders
          createOrderWithTakeProfitAndStopLoss createReduceOnlyOrder createTriggerOrder editOrder fetchBalance
          fetchClosedOrders fetchCurrencies fetchDeposits fetchDepositsWithdrawals fetchFundingHistory
          fetchFundingInterval fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchLedger
          fetchLeverage fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook
          fetchOrders fetchOrderTrades fetchPosition fetchPositions fetchStatus fetchTime fetchTrades
          fetchTradingFees fetchWithdrawals setLeverage withdraw`),
        ...emulates('fetchTransactions'),
        ...lacks(`
          spot margin future option addMargin cancelWithdraw closeAllPositions closePosition createConvertTrade
          createDepositAddress createMarketBuyOrderWithCost createMarketOrderWithCost
          createMarketSellOrderWithCost createStopLossOrder createTakeProfitOrder createTrailingAmountOrder
          createTrailingPercentOrder fetchAccounts fetchCanceledOrders fetchClosedOrder fetchConvertCurrencies
          fetchConvertQuote fetchDepositAddress fetchFundingIntervals fetchIndexOHLCV
          fetchMarginAdjustmentHistory fetchMarginMode fetchMarkOHLCV fetchOpenInterestHistory fetchOpenOrder
          fetchPositionMode fetchPremiumIndexOHLCV fetchTicker fetchTickers fetchTradingFee fetchTransfers
          reduceMargin setMargin setPositionMode transfer`),
      },
      timeframes,
      urls: {
        api: { public: 'https://api.orderly.org', private: 'https://api.orderly.org' },
        test: { public: 'https://testnet-api.orderly.org', private: 'https://testnet-api.orderly.org' },
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, accountId: true, privateKey: false },
      fees: { trading: { tierBased: true, percentage: true, maker: 0.0002, taker: 0.0005 } },
      options: {
        sandboxMode: false,
        verifyingContractAddress: '0x6F7a338F2aA472838dEFD3283eB360d4Dff5D203',
        sandboxVerifyingContractAddress: '0x1826B75e2ef249173FC735149AE4B8e9ea10abff',
      },
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** An endpoint that takes few requests keeps no other waiting. */
  override throttle(cost?: number, path?: string, request?: PacedRequest): Promise<void> {
    return super.throttle(commonCost(cost, request), path, request);
  }

  override nonce(): number {
    return this.milliseconds();
  }

  override sign(path: string, [version, access]: string[], method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, rest] = this.resolvePath(path, params);
    const endpoint = `/${version}/${filledPath}`;
    const url = this.implodeHostname(this.urls.api[access!]) + endpoint;
    if (access === 'public') return { url: this.withQuery(url, this.keysort(rest)), method };

    this.checkRequiredCredentials();
    const isJson = method === 'POST' || method === 'PUT';
    const fields = this.keysort(isJson ? this.withOrderTags(path, rest) : rest);
    const timestamp = String(this.nonce());
    // A query is signed as it reads before it is encoded; commas stay plain in both.
    const content = isJson ? this.json(fields) : this.rawencode(fields);
    const payload = timestamp + method + endpoint + (isJson || content === '' ? content : `?${content}`);
    const headers = {
      'orderly-account-id': this.accountId,
      'orderly-key': this.orderlyKey(),
      'orderly-timestamp': timestamp,
      'orderly-signature': this.base64ToBase64Url(this.orderlySignature(payload)),
      'content-type': isJson ? 'application/json' : 'application/x-www-form-urlencoded',
    };
    if (isJson) return { url, method, headers, body: content };
    const query = this.withQuery('', fields).replaceAll('%2C', ',');
    return { url: url + query, method, headers, body: method === 'DELETE' ? '' : undefined };
  }

  /** The public key as the network writes it. */
  protected orderlyKey(): string {
    return this.apiKey!.includes(KEY_PREFIX) ? this.apiKey! : KEY_PREFIX + this.apiKey;
  }

  /** In Base64. */
  protected orderlySignature(text: string): string {
    const seed = this.secret!.split(KEY_PREFIX).at(-1)!;
    return this.signWithKey(() => this.eddsa(this.encode(text), this.base58ToBinary(seed), this.ed25519));
  }

  /** For orders without a tag: that of the caller may set their fee. */
  private withOrderTags(path: string, fields: Dict): Dict {
    if (!taggedPaths.has(path) || this.options.sandboxMode === true) return fields;
    const order_tag = fields.order_tag ?? this.brokerIdOf('brokerId');
    if (path !== 'batch-order') return { ...fields, order_tag };
    const orders = this.safeList(fields, 'orders')?.map((order) => ({
      ...order,
      order_tag: order.order_tag ?? order_tag,
    }));
    return { ...fields, orders };
  }

  protected brokerIdOf(option: 'brokerId' | 'keyBrokerId'): string {
    return this.safeString(this.options, option, this.usualBrokerIds[option]);
  }

  override checkResponse(response: Dict, message: string) {
    if (isSuccess(response)) return;
    this.throwMatchedException(message, { broad: message, exact: this.safeString(response, 'code') });
  }
}
