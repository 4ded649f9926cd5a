/*
 * Holds what the rest of the Poloniex chain builds on: the description of the exchange, the
 * signing of requests and the check of answers. `describe` supplies the hosts that `sign` picks
 * from and the error codes that `checkResponse` matches against. For a private call, `sign` fills
 * the path, takes one timestamp and signs method, path and fields together. Public calls leave it
 * before credentials are looked at.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Str } from '../../base/records.ts';
import { bodyOf } from '../../protocols/signatures/expiring.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { commonCurrencies, options, timeframes } from './options.ts';

/** The answer holds all of a range. */
const ofPayments = { page: Infinity };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface PoloniexApi extends Endpoints<typeof api> {}
/**
 * Interface and class share a name, so TypeScript merges them and calls such as
 * `this.privateGetAccountsBalances` type-check on every subclass. The merge exists only for the
 * compiler; the methods themselves must be put there at run time.
 */
export class PoloniexApi extends Exchange {}

/** First link: description, signing and errors. */
export class PoloniexCore extends PoloniexApi {
  override describe(): Dict {
    // Extends the inherited description deeply, so nested keys not named here keep their inherited
    // values. `contractName` matches an id with two underscores: `BTC_USDT_PERP` fits, `BTC_USDT`
    // does not.
    return this.deepExtend(super.describe(), {
      id: 'poloniex',
      name: 'Poloniex',
      countries: ['US'],
      rateLimit: 5,
      pro: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: { cancelOrder: ['clientOrderId', 'clOrdId'] },
      },
      listPlaces: ['from'],
      contractName: /^[^_]+_[^_]+_/,
      listRules: {
        // It is not said whether they are chosen by their creation or their last change.
        fetchClosedOrders: { most: 200, picks: 'since', days: 90, ofChanges: true },
        fetchDeposits: ofPayments,
        fetchDepositsWithdrawals: ofPayments,
        fetchMyTrades: { most: 1000, picks: 'since', days: 90 },
        fetchOHLCV: { most: 500 },
        fetchOpenOrders: { least: Infinity, most: Infinity, picks: 'until' },
        fetchTrades: { most: 1000, picks: 'since until' },
        fetchWithdrawals: ofPayments,
      },
      has: {
        ...supports(`
          spot swap future addMargin cancelAllOrders cancelOrder createDepositAddress
          createMarketBuyOrderWithCost createOrder createStopOrder createTriggerOrder editOrder fetchBalance
          fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits fetchDepositsWithdrawals
          fetchDepositWithdrawFees fetchLeverage fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrderStatus fetchOrderTrades fetchPositionMode fetchPositions
          fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFees fetchWithdrawals reduceMargin sandbox
          setLeverage setPositionMode transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee', 'fetchTransactions'),
        ...lacks(`
          option createMarketOrderWithCost createMarketSellOrderWithCost fetchAllGreeks fetchClosedOrder
          fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingHistory fetchFundingInterval
          fetchFundingIntervals fetchFundingRate fetchFundingRateHistory fetchGreeks fetchMarginMode
          fetchOpenInterestHistory fetchOpenOrder fetchOption fetchOptionChain fetchOrderBooks fetchPosition
          fetchTradingFee fetchTransfer fetchTransfers fetchVolatilityHistory`),
      },
      timeframes,
      urls: {
        api: { spot: 'https://api.poloniex.com', swap: 'https://api.poloniex.com' },
        test: { spot: 'https://sand-spot-api-gateway.poloniex.com' },
        www: 'https://www.poloniex.com',
        doc: 'https://api-docs.poloniex.com',
        fees: 'https://poloniex.com/fees',
      },
      api,
      fees: { trading: { feeSide: 'get', maker: 0.0009, taker: 0.0009 } },
      commonCurrencies,
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override nonce(): number {
    // The value doubles as `signTimestamp`, so it has to be the time in milliseconds and not a
    // counter.
    return this.milliseconds();
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
    body?: string,
  ): SignedRequest {
    // Groups whose name starts with `swap` use the contract host. The `test` URLs list only a spot
    // host, so in the sandbox a contract call stops at the next line and is never sent.
    const host: Str = this.urls.api[group.startsWith('swap') ? 'swap' : 'spot'];
    if (host === undefined) throw new NotSupported(`${this.id} does not have a sandbox for contracts`);
    // `given` is what the path did not use up; only that goes into the query or the body.
    const [filledPath, given] = this.resolvePath(path, params, ':');
    const isGet = method === 'GET';
    // A symbol in a query is encoded once more than its other values.
    const fields =
      isGet && given.symbol ? { ...given, symbol: this.encodeURIComponent(given.symbol) } : given;
    const url = `${host}/${filledPath}`;
    // Public calls return here, so they work without an API key.
    if (group === 'public' || group === 'swapPublic') {
      return { url: this.withQuery(url, fields), method, headers, body };
    }

    this.checkRequiredCredentials();
    // Read once and kept: the signed text and the header must carry the same timestamp, and a
    // second reading could differ by a millisecond.
    const signTimestamp = String(this.nonce());
    const content = isGet ? undefined : bodyOf(fields);
    // A GET signs its query fields sorted by name, with the timestamp among them. For the path
    // `accounts/balances` the signed text is `GET`, `/accounts/balances` and
    // `accountType=SPOT&signTimestamp=1700000000000`, joined by line feeds. Other methods sign the
    // body text as one field, `requestBody`, so the body sent must be this same `content`.
    const signedFields = isGet
      ? this.urlencode(this.keysort({ signTimestamp, ...fields }))
      : this.rawencode({ requestBody: content, signTimestamp });
    const signature = this.hmac(
      `${method}\n/${filledPath}\n${signedFields}`,
      this.secret!,
      this.sha256,
      'base64',
    );
    return {
      url: isGet ? this.withQuery(url, fields) : url,
      method,
      body: content,
      headers: { 'Content-Type': 'application/json', key: this.apiKey, signTimestamp, signature },
    };
  }

  override checkResponse(response: Dict, message: string) {
    // Read as text so that it can be compared with '200' and looked up in the table of error
    // codes. An answer without a code passes as a success.
    const code = this.safeText(response, 'code');
    if (code === undefined || code === '200') return;
    this.throwMatchedException(message, { exact: code, broad: this.safeString(response, 'message') });
  }

  /**
   * Chooses the endpoint family by market type; `fetchTickers` sends every other type to the spot
   * endpoint.
   */
  protected isContractType(type: string): boolean {
    return type === 'swap' || type === 'future';
  }
}
