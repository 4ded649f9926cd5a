/*
 * Describes the exchange and its abilities, signs messages, builds HTTP requests and raises errors
 * for failed answers. Private access rests on two separate things: the API key, sent as a header
 * by `sign`, and a proof made from the private key by `signMessage`, which belongs in the request
 * body. For a signed action the proof must exist before the body is put together, and
 * `withUnsigned` then adds the caller's remaining parameters. `withAccount` supplies the account
 * id that account requests need.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { paddedSignature } from '../../base/crypto/ecdsa.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Currencies, Dict, Str } from '../../base/records.ts';
import { refuseSignedNames } from '../../protocols/signatures/signedFields.ts';
import { api, COIN, errorCodes, features, listRules, NETWORK, timeframes, tradingFees } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface HibachiApi extends Endpoints<typeof api> {}
/**
 * The class and the interface above merge because they share a name, which is how the endpoint
 * methods become visible to the type checker on each subclass. Renaming only one of them would
 * lose those types.
 */
export class HibachiApi extends Exchange {}

/** That of an account which the exchange manages; a wallet's key is longer. */
const HMAC_KEY_LENGTH = 44;

/** First link: description, signing and errors. */
export class HibachiCore extends HibachiApi {
  /**
   * The description is merged deeply into the inherited one, so nested settings not named here
   * keep their inherited values. `secret` is not required because both ways of signing take their
   * key from `privateKey`.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'hibachi',
      name: 'Hibachi',
      countries: ['US'],
      rateLimit: 100,
      dex: true,
      userAgent: this.userAgents.chrome,
      listRules,
      has: {
        ...supports(`
          swap cancelAllOrders cancelOrder cancelOrders createOrder createOrders editOrder editOrders fetchBalance
          fetchDepositAddress fetchDeposits fetchFundingRate fetchFundingRateHistory fetchLedger fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder fetchOrderBook fetchPositions
          fetchTicker fetchTime fetchTrades fetchTradingFees fetchWithdrawals withdraw`),
        ...lacks(`
          spot margin future option addMargin cancelWithdraw closeAllPositions closePosition createConvertTrade
          createDepositAddress createMarketBuyOrderWithCost createMarketOrder createMarketOrderWithCost
          createMarketSellOrderWithCost createOrderWithTakeProfitAndStopLoss createReduceOnlyOrder
          createStopLimitOrder createStopLossOrder createStopMarketOrder createStopOrder createTakeProfitOrder
          createTrailingAmountOrder createTrailingPercentOrder createTriggerOrder fetchAccounts
          fetchCanceledOrders fetchClosedOrder fetchClosedOrders fetchConvertCurrencies fetchConvertQuote
          fetchCurrencies fetchDepositsWithdrawals fetchFundingHistory fetchFundingInterval fetchFundingIntervals
          fetchFundingRates fetchIndexOHLCV fetchLeverage fetchMarginAdjustmentHistory fetchMarginMode
          fetchOpenInterestHistory fetchOpenOrder fetchOrders fetchOrderTrades fetchPosition fetchPositionMode
          fetchPremiumIndexOHLCV fetchStatus fetchTickers fetchTradingFee fetchTradingLimits fetchTransactions
          fetchTransfers reduceMargin setLeverage setMargin setPositionMode transfer`),
      },
      timeframes,
      urls: {
        api: { public: 'https://data-api.hibachi.xyz', private: 'https://api.hibachi.xyz' },
        www: 'https://hibachi.xyz',
      },
      api,
      requiredCredentials: { apiKey: true, secret: false, accountId: true, privateKey: true },
      currencies: this.hardcodedCurrencies(),
      fees: { trading: tradingFees },
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /**
   * fetchCurrencies is listed as lacking, so the one currency is written out by hand, on a single
   * network. Its precision of 0.000001 means six decimal places.
   */
  hardcodedCurrencies(): Currencies {
    const network = this.safeNetwork({ id: NETWORK, network: NETWORK, info: {} });
    const currency = this.safeCurrencyStructure({
      id: COIN,
      code: COIN,
      name: COIN,
      type: 'fiat',
      precision: 0.000001,
      active: true,
      deposit: true,
      withdraw: true,
      networks: { [NETWORK]: network },
      info: {},
    });
    return { [COIN]: currency };
  }

  /**
   * The credential check has to come first: the account id is a required credential, and the
   * assertion on the next line depends on it being set. The stored text is turned into a number,
   * so "128" is sent as 128.
   */
  getAccountId(): number {
    this.checkRequiredCredentials();
    return this.parseToInt(this.accountId!);
  }

  /**
   * The parameters come last, so an `accountId` given by the caller replaces the configured one.
   */
  protected withAccount(params: Dict): Dict {
    return { accountId: this.getAccountId(), ...params };
  }

  override nonce(): number {
    return this.milliseconds();
  }

  /** The proof of an order, a cancel or a withdrawal; it travels in the body. */
  signMessage(message: Uint8Array, privateKey: Str): string {
    // The length of the key selects the scheme. Exactly 44 characters means an HMAC with SHA-256;
    // any other length, or no key, goes on to the elliptic-curve signature below.
    if (privateKey?.length === HMAC_KEY_LENGTH) return this.hmac(message, privateKey, this.sha256);
    // The curve signature covers the SHA-256 digest of the message, not the message itself.
    const { r, s, v } = this.signWithKey(() => paddedSignature(this.hash(message, this.sha256), privateKey!));
    // The parts are joined without separators, and the zero pads a one-digit `v` to two: 1 is
    // written as "01".
    return `${r}${s}0${v}`;
  }

  /**
   * The caller's parameters are spread last and would overwrite a field of the same name. The body
   * would then no longer match what was signed, so clashing names are refused before the merge.
   */
  protected withUnsigned(signed: Dict, params: Dict): Dict {
    refuseSignedNames(this, signed, params);
    return { ...signed, ...params };
  }

  /**
   * A GET request carries its parameters in the query string, and any other method sends them as a
   * JSON body. The group selects the base address, and a private call fails on missing credentials
   * before anything is built.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    if (group === 'private') this.checkRequiredCredentials();
    const url = `${this.urls.api[group]}/${path}`;
    // For a public call the condition yields false, and spreading false adds nothing, so the API
    // key is sent with private requests only.
    const headers = {
      'Hibachi-Client': 'HibachiMARLIX/unversioned',
      ...(group === 'private' && { Authorization: this.apiKey }),
    };
    if (method === 'GET') return { url: this.withQuery(url, params), method, headers };
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(params),
    };
  }

  override checkResponse(response: Dict, message: string) {
    // Only the status "failed" counts as an error here; an answer with another status, or with
    // none, passes through.
    if (this.safeString(response, 'status') !== 'failed') return;
    // Both the error code and the response's own message are offered as exact keys. The `message`
    // argument is a different text: it is used for the broad match and passed on for the error.
    const exact = [this.safeString(response, 'errorCode'), this.safeString(response, 'message')];
    this.throwMatchedException(message, { broad: message, exact });
  }
}
