/*
 * Describes the exchange to the base class and handles what its requests have in common: their
 * weight against the rate limit, their signature and the errors in their replies. The description
 * gathers the endpoint, option, feature and error tables of the neighbouring files. For a request,
 * `calculateRateLimiterCost` sets the weight and `sign` builds the address, headers and body;
 * `checkResponse` then turns an error reply into an exception.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { exceptions } from './errors.ts';
import { features } from './features.ts';
import { listRules, options, tradingFees } from './options.ts';

const timeframes = ['1m', '5m', '15m', '30m', '1h', '2h', '4h', '6h', '8h', '12h', '1d'];

/** By the caller's own id alone, a cancel comes after its order, which may still wait. */
const cancelsById = ({ method, path, params }: PacedRequest) =>
  method === 'DELETE' && path === 'order' && Boolean(params.orderId);

/** Who exceeds the limit is locked out for a minute, so a twentieth of it stays free. A cancel counts, but never waits. */
const rateLimits: RateLimit[] = [
  {
    // A cancel that names an `orderId` fails this test and falls under the last rule, with weight
    // 0. A cancel by `clientOrderId` alone stays here, in turn with the order it may refer to.
    of: (request) => !cancelsById(request),
    alsoCounts: cancelsById,
    // A request of cost 1 counts as 1.05 and one of cost 5 as 5.25.
    weight: ({ cost }) => cost * 1.05,
    apart: true,
  },
  { of: cancelsById, weight: 0, apart: true },
];

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitvavoApi extends Endpoints<typeof api> {}
/**
 * The class merges with the interface of the same name, so calls such as `privateGetBalance`
 * type-check although no class body here declares them.
 */
export class BitvavoApi extends Exchange {}

/** First link: description, signing, errors and the costs of requests. */
export class BitvavoCore extends BitvavoApi {
  override describe(): Dict {
    // Within `has`, a later spread overwrites an earlier one, so the order of the four groups
    // matters wherever they share a key.
    return this.deepExtend(super.describe(), {
      id: 'bitvavo',
      name: 'Bitvavo',
      countries: ['NL'],
      version: 'v2',
      rateLimit: 60,
      rollingWindowSize: 60000,
      rateLimits,
      pro: true,
      orderRules: {
        types: ['market', 'limit', 'stopLoss', 'stopLossLimit', 'takeProfit', 'takeProfitLimit'],
        idParameters: { cancelOrder: ['clientOrderId'] },
      },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelAllOrdersAfter cancelOrder createLimitOrder createMarketBuyOrderWithCost
          createMarketOrder createMarketOrderWithCost createMarketSellOrderWithCost createOrder
          createPostOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder editOrder fetchAccounts
          fetchBalance fetchCurrencies fetchDepositAddress fetchDeposits fetchDepositWithdrawFees fetchLedger
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchTicker
          fetchTickers fetchTime fetchTrades fetchTradingFee fetchTradingFees fetchTransfer fetchTransfers
          fetchWithdrawals transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee'),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchLedgerEntry fetchTransactions fetchVolatilityHistory repayMargin`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: { public: 'https://api.bitvavo.com', private: 'https://api.bitvavo.com' },
        www: 'https://bitvavo.com',
        doc: 'https://docs.bitvavo.com',
        fees: 'https://bitvavo.com/en/fees',
      },
      api,
      fees: { trading: tradingFees },
      commonCurrencies: { MIOTA: 'IOTA' },
      options,
      features,
      exceptions,
    });
  }

  override calculateRateLimiterCost(
    group: string,
    method: string,
    path: string,
    params: Dict,
    config: Dict = {},
  ) {
    // An endpoint may cost more when no market narrows it down. With `noMarket: 25` in its config,
    // a call without `market` costs 25, while a call with one takes the base class's cost. Because
    // of `??`, a `noMarket` of 0 would count too.
    const costWithoutMarket = this.valueIsDefined(params.market) ? undefined : config.noMarket;
    return costWithoutMarket ?? super.calculateRateLimiterCost(group, method, path, params, config);
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const hasQuery = method === 'GET' || method === 'DELETE';
    // GET and DELETE carry their fields in the query, other methods in the body. The address
    // leaves out the host because this same text is signed below.
    const address = this.withQuery(`/${this.version}/${filledPath}`, hasQuery ? fields : {});
    const url = this.urls.api[group] + address;
    // Public requests return before the credentials are checked, so they work without a key.
    if (group === 'public') return { url, method };

    this.checkRequiredCredentials();
    const json = this.json(fields);
    // An empty set of fields sends no body at all, and the payload then ends in an empty string,
    // so that what is signed matches what is sent.
    const body = hasQuery || json === '{}' ? undefined : json;
    const timestamp = String(this.milliseconds());
    // The order of the parts is fixed by the signature. A balance request at 1700000000000 signs
    // "1700000000000GET/v2/balance". The header must repeat the same timestamp, which is why it is
    // read once.
    const payload = timestamp + method + address + (body ?? '');
    const headers = {
      'BITVAVO-ACCESS-KEY': this.apiKey,
      'BITVAVO-ACCESS-SIGNATURE': this.hmac(payload, this.secret!, this.sha256),
      'BITVAVO-ACCESS-TIMESTAMP': timestamp,
      'BITVAVO-ACCESS-WINDOW': this.safeString(this.options, 'BITVAVO-ACCESS-WINDOW', '10000'),
      ...(!hasQuery && { 'Content-Type': 'application/json' }),
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeString(response, 'errorCode');
    if (code === undefined) return;
    // The code is compared exactly, and the error text is searched for a known phrase. Code 203,
    // for example, leads to `BadSymbol`.
    this.throwMatchedException(message, { broad: this.safeString(response, 'error'), exact: code });
  }
}
