/*
 * Describes the exchange to the base class and handles the transport: it builds each request,
 * checks answers for errors and unwraps lists with their page cursor. An endpoint call passes
 * through sign, which picks address, headers and either query or body; checkResponse then looks at
 * the answer, and callers take the records out with dataOf. Requests are authorised by the API key
 * header alone, and nothing in sign uses the private key.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { StarknetExchange } from '../../base/chains/starknet.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { AuthenticationError } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { api, clientIdListNames, errorCodes, listRules, options, timeframes } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface ExtendedApi extends Endpoints<typeof api> {}
/**
 * The interface of the same name merges with this class, which is how the endpoint operations
 * become visible to the type checker. The two names must stay equal, and the merge adds no code at
 * run time.
 */
export class ExtendedApi extends StarknetExchange {}

/** First link: description, transport, errors and pages. The API key alone is the login. */
export class ExtendedCore extends ExtendedApi {
  override describe(): Dict {
    // The merge is deep, so nested groups such as `has` and `urls` add to what the parent
    // describes instead of replacing it whole. Keys given here win over the parent's.
    return this.deepExtend(super.describe(), {
      id: 'extended',
      name: 'Extended',
      countries: ['SG'],
      version: 'v2',
      rateLimit: 600,
      hostname: 'extended.exchange',
      pro: true,
      dex: true,
      orderRules: {
        types: 'any',
        idParameters: {
          cancelOrder: ['clientOrderId', 'client_id'],
          cancelOrders: [...clientIdListNames, 'clientOrderId', 'client_id'],
        },
      },
      listRules,
      has: {
        ...supports(`
          swap sandbox cancelAllOrders cancelAllOrdersAfter cancelOrder cancelOrders createOrder editOrder
          fetchAccounts fetchBalance fetchCanceledOrders fetchClosedOrders fetchCurrencies fetchDeposits
          fetchFundingHistory fetchFundingRateHistory fetchIndexOHLCV fetchLedger fetchLeverage fetchMarkets
          fetchMarkOHLCV fetchMyTrades fetchOHLCV fetchOpenInterestHistory fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrders fetchPosition fetchPositions fetchPositionsHistory fetchTicker fetchTickers
          fetchTrades fetchTradingFee fetchTradingFees fetchTransactions fetchTransfers fetchWithdrawals
          setLeverage transfer withdraw`),
        ...lacks(`
          spot margin future option addMargin borrowCrossMargin borrowIsolatedMargin closeAllPositions
          closePosition createConvertTrade createMarketBuyOrderWithCost createMarketOrderWithCost
          createMarketSellOrderWithCost createOrders createOrderWithTakeProfitAndStopLoss createPostOnlyOrder
          createReduceOnlyOrder createStopLimitOrder createStopLossOrder createStopMarketOrder createStopOrder
          createTakeProfitOrder createTrailingAmountOrder createTrailingPercentOrder createTriggerOrder
          fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory fetchConvertCurrencies
          fetchConvertQuote fetchConvertTrade fetchConvertTradeHistory fetchCrossBorrowRate fetchCrossBorrowRates
          fetchDeposit fetchDepositAddress fetchFundingInterval fetchFundingRate fetchFundingRates
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchLeverageTiers fetchLiquidations fetchMarginMode
          fetchMarkPrice fetchMyLiquidations fetchOpenInterest fetchPositionMode fetchPremiumIndexOHLCV
          fetchStatus fetchTime fetchTransfer fetchWithdrawal reduceMargin repayCrossMargin repayIsolatedMargin
          setMargin setMarginMode setPositionMode signIn`),
      },
      timeframes,
      urls: {
        api: { rest: 'https://api.starknet.{hostname}' },
        // The word "sepolia" in the address chooses the chain that is signed for.
        test: { rest: 'https://api.starknet.sepolia.{hostname}' },
        www: 'https://extended.exchange',
        doc: 'https://api.docs.extended.exchange',
        fees: 'https://docs.extended.exchange',
        referral: '',
      },
      api,
      requiredCredentials: { apiKey: true, secret: false, privateKey: true },
      fees: { taker: 0.00025, maker: 0 },
      options,
      features: {},
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** The records of a list; the last one carries the cursor of the next page. */
  protected dataOf(response: Dict | string): Dict[] {
    // A plain text answer has no pagination to read, so it is handed on without a cursor.
    if (typeof response === 'string') return this.recordsOf(response);
    const cursor = this.safeText(response.pagination, 'cursor');
    // The cursor travels with the records because callers get only the list and would otherwise
    // lose the way to the next page.
    return this.withPageCursor(this.safeRecords(response, 'data'), 'cursor', cursor);
  }

  override sign(path: string, [version, access]: string[], method = 'GET', params: Dict = {}): SignedRequest {
    // Parameters that fill places in the path are separated from the rest; only the remaining
    // fields go into the query or body.
    const [filledPath, fields] = this.resolvePath(path, params);
    // The version comes from the endpoint and not from the description: version "v1" with path
    // "user/fees" gives "/api/v1/user/fees" after the host.
    const url = `${this.implodeHostname(this.urls.api.rest)}/api/${version}/${filledPath}`;
    // Fails before anything is sent, since a private request would otherwise go out with an empty
    // key header.
    if (access === 'private' && !this.apiKey) {
      throw new AuthenticationError(`${this.id} sign() requires an apiKey for private endpoints`);
    }
    const headers = access === 'private' ? { 'X-Api-Key': this.apiKey } : undefined;
    // The path user/deadmanswitch takes its fields in the query whatever its method. The
    // comparison uses the path as declared, before any places in it are filled.
    if (method === 'GET' || method === 'DELETE' || path === 'user/deadmanswitch') {
      // A list is written as a repeated name, so market with A and B becomes "market=A&market=B".
      const query = this.urlencodeWithArrayRepeat(fields);
      return { url: query ? `${url}?${query}` : url, method, headers };
    }
    // Spreading undefined headers adds nothing, so a public request with a body carries just the
    // content type.
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  override checkResponse(response: Dict, message: string) {
    // The status is compared in lower case, so "ERROR" counts too. An answer with another status,
    // or with none, passes without a look at its error field.
    if (this.safeStringLower(response, 'status') !== 'error') return;
    // The code is looked up among the exact exceptions. The broad table in the description is
    // empty, so the message text selects no error class from there.
    this.throwMatchedException(message, { broad: message, exact: this.safeString(response.error, 'code') });
  }
}
