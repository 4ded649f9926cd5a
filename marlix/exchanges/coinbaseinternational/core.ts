/*
 * Describes the exchange to the base class and supplies the steps that the classes further down
 * the chain build on. Endpoint calls pass through `sign` on their way out, and `checkResponse`
 * turns error answers into exceptions. Private calls get their portfolio from
 * `handlePortfolioAndParams`, which keeps a looked-up default in `this.options` for later calls.
 * Paging is a pair: `fetchByOffset` puts page details into the parameters, and `offsetAndParams`
 * takes them out again and turns them into an offset.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { ListOf } from '../../base/exchange/calls/pages.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Account, Dict, Int, Str } from '../../base/records.ts';
import { passphraseRequest } from '../../protocols/signatures/passphrase.ts';
import { api, errorTexts, features, listRules, options, PAGE_SIZE, tradingFees } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinbaseinternationalApi extends Endpoints<typeof api> {}
/**
 * A class and an interface of the same name merge in TypeScript, which is how subclasses can call
 * `this.v1PrivateGetPortfolios` with types although this body is empty. Both must keep the same
 * name, or the types are lost.
 */
export class CoinbaseinternationalApi extends Exchange {}

/** First link: description, signing, errors, the choice of a portfolio, and paging. */
export class CoinbaseinternationalCore extends CoinbaseinternationalApi {
  /**
   * `lacks` is spread after `supports`, so a name that stood in both lists would count as lacking.
   * The password is required next to key and secret because private requests are signed with a
   * passphrase. `fees.trading` is read again by `parseMarket`, which copies its rates into each
   * market.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'coinbaseinternational',
      name: 'Coinbase International',
      countries: ['US'],
      version: 'v1',
      rateLimit: 100,
      pro: true,
      userAgent: this.userAgents.chrome,
      headers: { 'CB-VERSION': '2018-05-30' },
      orderRules: { types: 'any' },
      listRules,
      has: {
        ...supports(`
          CORS spot margin swap future cancelAllOrders cancelOrder createDepositAddress createLimitBuyOrder
          createLimitSellOrder createMarketBuyOrder createMarketSellOrder createOrder createPostOnlyOrder
          createStopLimitOrder createStopMarketOrder createStopOrder editOrder fetchAccounts fetchBalance
          fetchCurrencies fetchDeposits fetchDepositsWithdrawals fetchFundingHistory fetchFundingRateHistory
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchPosition fetchPositions
          fetchTicker fetchTickers fetchTransfers fetchWithdrawals sandbox setMargin transfer withdraw`),
        ...lacks(`
          option addMargin cancelOrders closeAllPositions closePosition createMarketBuyOrderWithCost
          createMarketOrderWithCost createMarketSellOrderWithCost createReduceOnlyOrder fetchBidsAsks
          fetchBorrowRateHistories fetchBorrowRateHistory fetchCanceledOrders fetchClosedOrders
          fetchCrossBorrowRate fetchCrossBorrowRates fetchFundingRate fetchFundingRates fetchIndexOHLCV
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchL2OrderBook fetchLedger fetchLeverage
          fetchLeverageTiers fetchMarginAdjustmentHistory fetchMarginMode fetchMarkOHLCV fetchMyBuys
          fetchMySells fetchOpenInterestHistory fetchOrderBook fetchOrders fetchPositionHistory
          fetchPositionMode fetchPositionsHistory fetchPositionsRisk fetchPremiumIndexOHLCV fetchTime
          fetchTrades fetchTradingFee fetchTradingFees reduceMargin setLeverage setMarginMode
          setPositionMode`),
      },
      timeframes: {
        '1m': 'ONE_MINUTE',
        '5m': 'FIVE_MINUTE',
        '15m': 'FIFTEEN_MINUTE',
        '30m': 'THIRTY_MINUTE',
        '1h': 'ONE_HOUR',
        '2h': 'TWO_HOUR',
        '6h': 'SIX_HOUR',
        '1d': 'ONE_DAY',
      },
      urls: {
        api: { rest: 'https://api.international.coinbase.com/api' },
        test: { rest: 'https://api-n5e1.coinbase.com/api' },
        www: 'https://international.coinbase.com',
        doc: 'https://docs.cdp.coinbase.com/intx/docs/welcome',
        referral: '',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      fees: { trading: tradingFees },
      options,
      features,
      exceptions: { exact: {}, broad: errorTexts },
    });
  }

  /** The query is never signed. A DELETE carries its fields twice: there and in the signed body. */
  override sign(
    path: string,
    [version, group]: [string, string],
    method: string,
    params: Dict,
  ): SignedRequest {
    // Values that fill places in the path are used up here; `fields` is what remains to be sent.
    const [filledPath, fields] = this.resolvePath(path, params);
    const address = `/${version}/${filledPath}`;
    // Arrays are written by repeating the key, so two portfolios become
    // `portfolios=a&portfolios=b`. For other methods the query stays empty and the fields travel
    // only with the signed part.
    const query = method === 'GET' || method === 'DELETE' ? this.urlencodeWithArrayRepeat(fields) : '';
    const url = this.urls.api.rest + address + (query && `?${query}`);
    // Leaving before the signing step lets public calls work without credentials.
    if (group === 'public') return { url, method };
    // The base address already ends in `/api`, but the signature has to cover that part too, so it
    // is put back here: `transfers` in version `v1` is signed as `/api/v1/transfers`.
    return { url, method, ...passphraseRequest(this, method, `/api${address}`, fields) };
  }

  /**
   * The presence of a title marks an answer as an error. The title is looked up in both tables,
   * but `describe` leaves the exact one empty, so the broad texts decide.
   */
  override checkResponse(response: Dict, message: string) {
    const title = this.safeText(response, 'title');
    if (title !== undefined) this.throwMatchedException(message, { exact: title, broad: title });
  }

  /** The portfolios. */
  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseAccounts(await this.v1PrivateGetPortfolios(params), params);
  }

  /**
   * A portfolio has no single currency, so `code` stays undefined. `info` must keep the raw
   * record, because the search for the default portfolio reads `is_default` from it.
   */
  override parseAccount(raw: Dict): Account {
    return {
      id: this.safeString2(raw, 'portfolio_id', 'portfolio_uuid'),
      type: undefined,
      code: undefined,
      info: raw,
    };
  }

  /** The setting `portfolio`, else the account's default one, which is looked up once. */
  async handlePortfolioAndParams(
    methodName: string,
    params: Dict = {},
  ): Promise<[portfolio: string, params: Dict]> {
    // A `portfolio` left among the parameters is dropped here. `inPortfolio` spreads the remaining
    // fields after the id, so a blank leftover would overwrite the portfolio that was found.
    const [chosen, { portfolio: blank, ...query }] = this.handleOptionAndParams(
      params,
      methodName,
      'portfolio',
    );
    if (chosen) return [chosen, query];
    // Only a real `true` counts, not a text. Without a default portfolio `usual` is undefined, and
    // the call ends in the error below instead of picking a portfolio at random.
    const usual = (await this.fetchAccounts()).find(({ info }) => info.is_default === true);
    const portfolio = this.safeText(usual?.info, 'portfolio_id');
    if (portfolio === undefined) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires a portfolio parameter or set the default portfolio with this.options["portfolio"]`,
      );
    }
    // Stored as a general option, so later calls of other methods find it without asking. A failed
    // lookup stores nothing, and the next call tries again.
    this.options.portfolio = portfolio;
    return [portfolio, query];
  }

  /** The request in that portfolio. */
  protected async inPortfolio(methodName: string, request: Dict): Promise<Dict> {
    const [portfolio, fields] = await this.handlePortfolioAndParams(methodName, request);
    return { portfolio, ...fields };
  }

  /** Asks page after page. The engine keeps the size of its pages to itself, but each page needs it for its offset. */
  protected fetchByOffset<Method extends string>(
    methodName: Method,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<ListOf<Method>> {
    const [pageSize, rest] = this.handleMaxEntriesPerRequestAndParams(methodName, PAGE_SIZE, params);
    // The line above took the page size out of the parameters, so it is put back under a name of
    // its own for `offsetAndParams` to find.
    const query = { ...rest, marlixPageSize: pageSize };
    // The engine calls the named method again for each page and numbers it under `marlixPageKey`;
    // that key is also how `fetchDepositsWithdrawals` recognises a request for a single page.
    return this.fetchPaginatedCallIncremental(
      methodName,
      symbol,
      since,
      limit,
      query,
      'marlixPageKey',
      pageSize,
    );
  }

  /** Where the page begins that the parameters ask for. */
  protected offsetAndParams(methodName: string, params: Dict): [offset: number, params: Dict] {
    const [pageSize, rest] = this.handleMaxEntriesPerRequestAndParams(methodName, PAGE_SIZE, params);
    // The paging names are removed along with both spellings of the offset, so none of them
    // reaches the exchange through `query`.
    const { marlixPageKey: page = 1, marlixPageSize = pageSize, offset, result_offset, ...query } = rest;
    // Pages count from 1: page 3 with 100 records each begins at (3 - 1) * 100 = 200, and without
    // a page key the offset is 0. An offset given by the caller wins, and `??` lets even an
    // explicit 0 through.
    return [offset ?? result_offset ?? (page - 1) * marlixPageSize, query];
  }
}
