/*
 * Describes Upbit to the base class, signs its requests and turns its error answers into
 * exceptions. The description supplies the endpoint table from which the later links get their
 * request operations, and the error texts by which failures are matched. Every request passes
 * through `sign`: a public one leaves with its address alone, a private one also gets a bearer
 * token that holds a hash of the fields it sends.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { api, errorTexts, features, listRules, timeframes } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface UpbitApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface above because both have the same name; renaming just one of them would
 * take the types of operations such as `privateGetAccounts` from the later links.
 */
export class UpbitApi extends Exchange {}

/** First link: description, signing and errors. */
export class UpbitCore extends UpbitApi {
  /**
   * The merge is deep, so nested entries of the base description stay unless they are named here.
   * Fees are fractions: 0.0025 is 0.25 percent.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'upbit',
      name: 'Upbit',
      countries: ['KR', 'ID', 'SG', 'TH'],
      version: 'v1',
      rateLimit: 50,
      hostname: 'api.upbit.com',
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['identifier'] } },
      listRules,
      has: {
        ...supports(`
          CORS spot cancelOrder createDepositAddress createMarketBuyOrderWithCost createMarketOrder createOrder
          editOrder fetchBalance fetchCanceledOrders fetchClosedOrders fetchDeposit fetchDepositAddress
          fetchDepositAddresses fetchDeposits fetchMarkets fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook
          fetchOrderBooks fetchTicker fetchTickers fetchTrades fetchTradingFee fetchTradingFees fetchWithdrawal
          fetchWithdrawals withdraw`),
        ...lacks(`
          swap future option createMarketOrderWithCost createMarketSellOrderWithCost fetchCurrencies
          fetchDepositAddressesByNetwork fetchFundingHistory fetchFundingRate fetchFundingRateHistory
          fetchFundingRates fetchIndexOHLCV fetchMarginMode fetchMarkOHLCV fetchMyTrades fetchOpenInterestHistory
          fetchOrders fetchPositionMode fetchPremiumIndexOHLCV fetchTransactions transfer`),
      },
      timeframes,
      urls: {
        api: { public: 'https://{hostname}', private: 'https://{hostname}' },
        www: 'https://upbit.com',
        doc: 'https://docs.upbit.com',
        fees: 'https://upbit.com/service_center/guide',
      },
      api,
      fees: {
        trading: { tierBased: false, percentage: true, maker: 0.0025, taker: 0.0025 },
        funding: { tierBased: false, percentage: false },
      },
      commonCurrencies: { TON: 'Tokamak Network' },
      options: { createMarketBuyOrderRequiresPrice: true, tradingFeesByQuoteCurrency: { KRW: 0.0005 } },
      features,
      exceptions: errorTexts,
    });
  }

  /**
   * The token does not use this number; `sign` puts a fresh uuid into its `nonce` claim.
   */
  override nonce(): number {
    return this.milliseconds();
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const address = `${this.implodeHostname(this.urls.api[group])}/${this.version}/${filledPath}`;
    const isPost = method === 'POST';
    // Fields travel in the address, except for a POST, which carries them in its body.
    const url = isPost ? address : this.withQuery(address, fields);
    if (group === 'public') return { url, method, headers };

    this.checkRequiredCredentials();
    // The fields are hashed as a query without escapes, also where they travel as JSON.
    const query = this.rawencode(fields);
    // Fields such as market KRW-BTC and limit 5 are hashed as "market=KRW-BTC&limit=5". Without
    // fields the query is empty, and both hash claims are left out.
    const claims = {
      access_key: this.apiKey,
      nonce: this.uuid(),
      ...(query && { query_hash: this.hash(query, this.sha512), query_hash_alg: 'SHA512' }),
    };
    const login = { Authorization: `Bearer ${this.jwt(claims, this.secret!, this.sha256)}` };
    if (!isPost) return { url, method, headers: login };
    // The body is made from the same `fields` that were hashed. A field added or changed after the
    // hash would make the two disagree.
    return {
      url,
      method,
      headers: { 'Content-Type': 'application/json', ...login },
      body: this.json(fields),
    };
  }

  override checkResponse(response: Dict, message: string) {
    if (!response.error) return;
    // Both the message and the name of an error are looked up, so the table of error texts may be
    // keyed by either.
    const texts = [this.safeString(response.error, 'message'), this.safeString(response.error, 'name')];
    this.throwMatchedException(message, { exact: texts, broad: texts });
  }
}
