/*
 * Describes the exchange and holds what its other classes build on: signed requests, error
 * matching, and the choice of wallet and subaccount. A call first settles its subaccount or wallet
 * through the two handlers, which store the value in `options`. `sign` later reads the wallet
 * address from there, not from the call's parameters. `checkResponse` looks for an error in the
 * answer, and `entriesOfPage` unwraps lists that come in pages.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { EthereumExchange } from '../../base/chains/ethereum.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Str } from '../../base/records.ts';
import { api, errorCodes, listRules } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface DeriveApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so subclasses can call operations such as
 * `privatePostCancel` with their types known.
 */
export class DeriveApi extends EthereumExchange {}

/**
 * Case matters here: `1m` is a minute and `1M` a month. In the description each name maps to
 * itself.
 */
const timeframes = '1m 3m 5m 15m 30m 1h 2h 4h 8h 12h 1d 3d 1w 1M'.split(' ');

/** First link: description, signing, errors, and whose account a call means. */
export class DeriveCore extends DeriveApi {
  /**
   * The merge is deep: a nested setting that isn't named here keeps its inherited value. `has` is
   * put together from two lists of names, so a newly supported method must move from the second to
   * the first.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'derive',
      name: 'derive',
      countries: [],
      version: 'v1',
      rateLimit: 50,
      hostname: 'derive.xyz',
      pro: true,
      dex: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId', 'label'] } },
      listRules,
      has: {
        ...supports(`
          sandbox spot swap option cancelAllOrders cancelOrder createOrder editOrder fetchBalance fetchCanceledOrders
          fetchClosedOrders fetchCurrencies fetchDeposits fetchFundingHistory fetchFundingRate fetchFundingRateHistory
          fetchMarkets fetchMyTrades fetchOpenOrders fetchOrders fetchOrderTrades fetchPositions fetchTicker fetchTime
          fetchTrades fetchWithdrawals`),
        ...lacks(`
          margin future addMargin borrowCrossMargin borrowIsolatedMargin cancelAllOrdersAfter cancelOrders
          cancelOrdersForSymbols closeAllPositions closePosition createMarketBuyOrderWithCost
          createMarketOrderWithCost createMarketSellOrderWithCost createOrders createReduceOnlyOrder createStopOrder
          createTriggerOrder fetchAccounts fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory
          fetchCanceledAndClosedOrders fetchCrossBorrowRate fetchCrossBorrowRates fetchDepositAddress
          fetchDepositAddresses fetchDepositWithdrawFee fetchDepositWithdrawFees fetchFundingRates fetchIndexOHLCV
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchL2OrderBook fetchLedger fetchLeverage
          fetchLeverageTiers fetchLiquidations fetchMarketLeverageTiers fetchMarkOHLCV fetchMyLiquidations fetchOHLCV
          fetchOpenInterest fetchOpenInterestHistory fetchOpenInterests fetchOrder fetchOrderBook fetchPosition
          fetchPositionMode fetchPositionsRisk fetchPremiumIndexOHLCV fetchTickers fetchTradingFee fetchTradingFees
          fetchTransfer fetchTransfers fetchWithdrawal reduceMargin repayCrossMargin repayIsolatedMargin setLeverage
          setMarginMode setPositionMode transfer withdraw`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: { public: 'https://api.lyra.finance/public', private: 'https://api.lyra.finance/private' },
        test: {
          public: 'https://api-demo.lyra.finance/public',
          private: 'https://api-demo.lyra.finance/private',
        },
        www: 'https://www.derive.xyz',
        doc: 'https://docs.derive.xyz',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, privateKey: true, walletAddress: true },
      options: {
        /** The wallet at the exchange that owns the subaccounts; `walletAddress` only signs for it. */
        deriveWalletAddress: '',
        /** The referral code of every new order; an empty text sends none. */
        id: '0x1df97a2d511f6a9c797ec31c396fb92f03fc5276',
      },
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /**
   * Milliseconds, because `sign` sends this number as the timestamp of the request.
   */
  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * The last argument only completes the error message, which then ends in
   * `exchange.options['subaccount_id']=ID.`
   */
  handleDeriveSubaccountId(methodName: string, params: Dict): [id: string | number, params: Dict] {
    return this.handleRememberedSetting(methodName, params, 'subaccount_id', '=ID.');
  }

  /**
   * The address is returned for calls that send it in the body, as `fetchBalance` does under the
   * name `wallet`.
   */
  handleDeriveWalletAddress(methodName: string, params: Dict): [address: string, params: Dict] {
    const advice = ' = ADDRESS, the address can find in HOME => Developers tab.';
    return this.handleRememberedSetting(methodName, params, 'deriveWalletAddress', advice);
  }

  /** What one call was given also holds for the later ones. */
  private handleRememberedSetting(
    methodName: string,
    params: Dict,
    key: string,
    advice: string,
  ): [any, Dict] {
    // The value is sought for this method by name, in its parameters and in the options. If there
    // is none, the call stops here, before a request is made.
    const [value, query] = this.handleOptionAndParams(params, methodName, key);
    if (value === undefined) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires a ${key} parameter inside 'params' or exchange.options['${key}']${advice}`,
      );
    }
    // After one call with `subaccount_id` 5, a later call without one also goes to subaccount 5.
    // For the wallet address this step is needed within the same call too, as `sign` takes its
    // header from `options`.
    this.options[key] = value;
    // The key is removed because callers add the value to the request themselves, and a second
    // copy would go out with the rest.
    return [value, this.omit(query, key)];
  }

  /** The entries under the key; none beyond the last page, which ends a pagination. */
  protected entriesOfPage(response: Dict, key: string, params: Dict): Dict[] {
    // With 3 pages, page 3 gives its entries and page 4 an empty list, whatever the exchange sent
    // for it. A call without `page` counts as page 0 and so gets its entries even if the answer
    // tells no number of pages.
    const pages = this.safeInteger(this.safeDict(response.result, 'pagination'), 'num_pages', 0);
    return this.safeInteger(params, 'page', 0) > pages ? [] : this.safeRecords(response.result, key);
  }

  hashMessage(message: string): string {
    return this.ethHashPersonalMessage(message);
  }

  /**
   * Missing credentials are reported before the key is used. The hash must be ready made;
   * `signMessage` does both steps for a text.
   */
  signHash(hash: string, privateKey: Str): string {
    this.checkRequiredCredentials();
    return this.signWithKey(() => this.ethSignHash(hash, privateKey));
  }

  signMessage(message: string, privateKey: Str): string {
    return this.signHash(this.hashMessage(message), privateKey);
  }

  /**
   * A GET needs neither headers nor a body. Public and private POST requests both carry their
   * parameters as JSON, but only private ones are signed.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const url = `${this.urls.api[group]}/${path}`;
    if (method === 'GET') return { url, method };
    // Taken once, because the header and the signature must hold the same text. A second call to
    // `nonce` could already give the next millisecond.
    const timestamp = String(this.nonce());
    // For a public request the condition is false, and spreading false adds nothing, so only the
    // content type remains.
    const headers = {
      'Content-Type': 'application/json',
      ...(group === 'private' && {
        'X-LyraWallet': this.safeString(this.options, 'deriveWalletAddress', ''),
        'X-LyraTimestamp': timestamp,
        'X-LyraSignature': this.signMessage(timestamp, this.privateKey),
      }),
    };
    return { url, method, headers, body: this.json(params) };
  }

  /**
   * An answer without an `error` object passes. Otherwise the exception is chosen by the error's
   * code, since the description adds no broad patterns; its text holds the whole answer.
   */
  override checkResponse(response: Dict, message: string) {
    const error = this.safeDict(response, 'error');
    if (error === undefined) return;
    const keys = { broad: message, exact: this.safeString(error, 'code') };
    this.throwMatchedException(`${this.id} ${this.json(response)}`, keys);
  }
}
