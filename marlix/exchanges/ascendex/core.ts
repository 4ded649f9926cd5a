/*
 * Describes the exchange, builds and signs its requests, turns error answers into exceptions and
 * finds the account group that private addresses need. A private call first loads the group, then
 * passes it as a field; signing moves that field from the parameters into the address. The group
 * is kept in the options, so it is asked for once at most while it stays there. Account categories
 * are chosen here too, from market type and margin mode.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest, BadResponse, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Account, Dict, Str } from '../../base/records.ts';
import { api, errorCodes, features, listRules, options, timeframes } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface AscendexApi extends Endpoints<typeof api> {}
/**
 * Shares its name with the interface above, so TypeScript merges the two, and the endpoint
 * operations are typed on every class that descends from it.
 */
export class AscendexApi extends Exchange {}

/** Of these paths, and those of sub-users, only the last word is signed. */
const shortlySigned = /^(cash\/balance|margin\/balance|spot\/fee)$|subuser/;

/** First link: description, signing, errors, and the group and category by which an account is addressed. */
export class AscendexCore extends AscendexApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'ascendex',
      name: 'AscendEX',
      countries: ['SG'],
      version: 'v2',
      rateLimit: 400,
      pro: true,
      orderRules: { types: 'any' },
      listRules,
      has: {
        ...supports(`
          spot margin swap addMargin cancelAllOrders cancelOrder createOrder createOrders createPostOnlyOrder
          createReduceOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder fetchAccounts
          fetchBalance fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits
          fetchDepositsWithdrawals fetchDepositWithdrawFees fetchFundingHistory fetchFundingRates fetchLeverages
          fetchLeverageTiers fetchMarginModes fetchMarkets fetchOHLCV fetchOpenInterests fetchOpenOrders fetchOrder
          fetchOrderBook fetchPositions fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFees
          fetchWithdrawals reduceMargin sandbox setLeverage setMarginMode transfer`),
        ...emulates(`
          fetchDepositWithdrawFee fetchFundingRate fetchLeverage fetchMarginMode fetchMarketLeverageTiers
          fetchOpenInterest fetchTransactions`),
        ...lacks(`
          future option fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
          fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates fetchFundingRateHistory
          fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchOrders fetchPosition fetchTransfers
          setPositionMode`),
      },
      timeframes,
      urls: {
        api: { rest: 'https://ascendex.com' },
        test: { rest: 'https://api-test.ascendex-sandbox.com' },
        www: 'https://ascendex.com',
        doc: 'https://ascendex.github.io/ascendex-pro-api/',
      },
      api,
      fees: { trading: { feeSide: 'get', tierBased: true, percentage: true, taker: 0.002, maker: 0.002 } },
      commonCurrencies: {
        XBT: 'XBT',
        BOND: 'BONDED',
        BTCBEAR: 'BEAR',
        BTCBULL: 'BULL',
        BYN: 'BeyondFi',
        PLN: 'Pollen',
      },
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** The signature covers the time and the end of the path, but neither query nor body. */
  override sign(
    path: string,
    [version, section, kind]: string[],
    method = 'GET',
    params: Dict = {},
  ): SignedRequest {
    // The address is built in two parts because only the second is signed. For v1 with a category,
    // the first is like `/5/api/pro/v1/cash/` and the second `balance`; for v2 the version moves
    // into the second part, as in `v2/` and the path, and is signed with it.
    const group = kind?.startsWith('account') ? '/{account-group}' : '';
    const category = kind === 'accountCategory' ? '{account-category}/' : '';
    const [prefix, others] = this.resolvePath(
      `${group}/api/pro/${version === 'v1' ? 'v1/' : ''}${category}`,
      params,
    );
    const front = version === 'v1' ? '' : kind === 'data' ? `data/${version}/` : `${version}/`;
    // A swap balance passes a category although its address has no place for one. Dropping it here
    // keeps it out of the query and the body.
    const [ending, fields] = this.resolvePath(front + path, this.omit(others, 'account-category'));
    const url = this.urls.api.rest + prefix + ending;
    // Public calls leave before the credentials are checked, so market data needs no keys.
    if (section === 'public') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    const timestamp = String(this.milliseconds());
    // `cash/balance` is signed as `balance`, while a path that the pattern does not match is
    // signed whole.
    const signedPath = shortlySigned.test(ending) ? ending.split('/').at(-1) : ending;
    const headers = {
      'x-auth-key': this.apiKey,
      'x-auth-timestamp': timestamp,
      'x-auth-signature': this.hmac(`${timestamp}+${signedPath}`, this.secret!, this.sha256, 'base64'),
    };
    // What the address did not use goes into the query of a GET, and otherwise into a JSON body.
    if (method === 'GET') return { url: this.withQuery(url, fields), method, headers };
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    const text = this.safeText(response, 'message');
    // A missing code counts as 0, but a message makes the answer an error even with code 0. Both
    // conditions must hold for success.
    if ((code ?? '0') === '0' && text === undefined) return;
    // The message text is offered before the code. As the table of broad matches is empty, only a
    // whole text or code can select a particular exception.
    this.throwMatchedException(message, { exact: [text, code], broad: text });
  }

  /** What an answer holds; a page in its place is refused. */
  protected dataOf(response: unknown): any {
    return this.recordOf(response).data;
  }

  /** The one account, whose id is the user's group. It is kept in the option `account-group`. */
  override async fetchAccounts(params: Dict = {}): Promise<Account[]> {
    // A group already in the options, whether set by the user or by an earlier call, spares the
    // request; `info` is then undefined, for there is no answer to show.
    const known = this.safeText(this.options, 'account-group');
    const response = known === undefined ? await this.v1PrivateGetInfo(params) : undefined;
    const id = known ?? this.safeText(this.dataOf(response), 'accountGroup');
    // Without a group no private address could be formed, so the call ends here and nothing is
    // stored.
    if (id === undefined) throw new BadResponse(`${this.id} fetchAccounts() got no accountGroup in return`);
    this.options['account-group'] = id;
    return [{ id, type: undefined, code: undefined, info: response }];
  }

  /** Loads markets and accounts, and gives the field that addresses the user. */
  protected async loadGroup(): Promise<Dict> {
    await this.loadMarkets();
    // The accounts must be loaded before the field is read, or the group may still be undefined.
    await this.loadAccounts();
    return this.groupField();
  }

  protected groupField(): Dict {
    // Loads nothing itself: it takes the first loaded account, or else the option.
    return { 'account-group': this.accounts?.[0]?.id ?? this.options['account-group'] };
  }

  /** "Cash" for the parameter or option `account` "cash". */
  getAccount(params: Dict = {}): Str {
    // The parameter wins over the option. With neither, the result is undefined.
    const account = this.safeStringLower(params, 'account') ?? this.safeStringLower(this.options, 'account');
    return account && this.capitalize(account);
  }

  /** The account category of a market type. Only perpetuals have isolated margin. */
  protected categoryOf(operation: string, type: string, marginMode: Str): string {
    // Isolated margin is tested before the type, so "spot" with "isolated" gives BadRequest, while
    // an unknown type without it gives NotSupported.
    if (marginMode === 'isolated' && type !== 'swap') {
      throw new BadRequest(`${this.id} does not supported isolated margin trading`);
    }
    if (!['spot', 'margin', 'swap'].includes(type)) {
      throw new NotSupported(`${this.id} ${operation}() is not currently supported for ${type} markets`);
    }
    // A type that passed the checks but has no entry in the option `accountsByType` falls back to
    // "cash".
    return this.safeString(this.options.accountsByType, type, 'cash');
  }
}
