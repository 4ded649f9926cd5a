/*
 * Proves who is calling in one of two ways: by the session token once signIn has stored one in the
 * options, else by a new HMAC signature for each private request. signIn itself uses public
 * endpoints, whose login headers are added by sign, and it may need a second step with a one-time
 * code. The options carry the tokens from signIn to sign. Methods about an account first call
 * loadAccountAndParams and spread the fields it returns into their request.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { AuthenticationError, ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Account, Dict } from '../../base/records.ts';
import { api, errorTexts, features, listRules, orderTypes, timeframes } from './tables.ts';

const production = 'https://api.ndax.io:8443/AP';
const staging = 'https://ndaxmarginstaging.cdnhop.net:8443/AP';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface NdaxApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so that calls such as `publicGetAuthenticate` are
 * typed on every class that extends this one.
 */
export class NdaxApi extends Exchange {}

/** First link: description, login, signing, errors, and the account that a request is about. */
export class NdaxCore extends NdaxApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'ndax',
      name: 'NDAX',
      countries: ['CA'],
      rateLimit: 1000,
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrder: ['clientOrderId', 'ClOrderId'] } },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder createDepositAddress createOrder createStopLimitOrder createStopMarketOrder
          createStopOrder editOrder fetchAccounts fetchBalance fetchCurrencies fetchDepositAddress fetchDeposits
          fetchLedger fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchOrderTrades fetchTicker fetchTrades fetchWithdrawals sandbox signIn withdraw`),
        ...lacks(`
          fetchAllGreeks fetchDepositAddresses fetchDepositAddressesByNetwork fetchMarkPrice fetchTickers
          fetchTime fetchTradingFee fetchTradingFees fetchUnderlyingAssets fetchVolatilityHistory transfer`),
      },
      timeframes,
      urls: {
        api: { public: production, private: production },
        test: { public: staging, private: staging },
        www: 'https://ndax.io',
        doc: 'https://apidoc.ndax.io',
        fees: 'https://ndax.io/fees',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, uid: true, login: true, password: true },
      secretOptions: ['sessionToken', 'pending2faToken'],
      fees: { trading: { tierBased: false, percentage: true, maker: 0.002, taker: 0.0025 } },
      options: { omsId: 1, orderTypes },
      features,
      exceptions: errorTexts,
    });
  }

  /** Opens a session, which withdrawals need; from then on its token takes the place of signatures. */
  override async signIn(params: Dict = {}): Promise<Record<string, unknown>> {
    this.checkRequiredCredentials();
    if (!this.login || !this.password) {
      throw new AuthenticationError(`${this.id} signIn() requires exchange.login, exchange.password`);
    }
    let response = await this.publicGetAuthenticate({ grant_type: 'client_credentials', ...params });
    const pendingToken = this.safeText(response, 'Pending2FaToken');
    // The second step is needed only when the first answer has a pending token and no session
    // token.
    if (pendingToken && !this.safeText(response, 'SessionToken')) {
      if (!this.twofa)
        throw new AuthenticationError(`${this.id} signIn() requires exchange.twofa credentials`);
      // Must be stored before the next call, because loginHeaders reads it from the options to
      // fill the `Pending2FaToken` header.
      this.options.pending2faToken = pendingToken;
      response = await this.publicGetAuthenticate2FA({ Code: this.oath(), ...params });
    }
    const sessionToken = this.safeText(response, 'SessionToken');
    // Throws before anything is stored, so a session token from an earlier login stays in place.
    if (!sessionToken) throw new AuthenticationError(`${this.id} signIn() got no session token`);
    this.options.sessionToken = sessionToken;
    return response;
  }

  /**
   * The exchange answers with bare account ids, not records. An answer of [449] becomes one
   * account whose `id` and `info` are both '449'; items that cannot be read as text are skipped.
   */
  override async fetchAccounts(params: Dict = {}): Promise<Account[]> {
    if (!this.login) {
      throw new AuthenticationError(`${this.id} fetchAccounts() requires exchange.login email credential`);
    }
    const request = { omsId: this.omsId(), UserId: this.uid, UserName: this.login };
    const ids = this.itemsOf(await this.privateGetGetUserAccounts({ ...request, ...params }));
    return ids
      .filter(this.isStringCoercible)
      .map((id) => ({ id: String(id), type: undefined, currency: undefined, info: String(id) }));
  }

  /** The order-management system, which nearly every request names. */
  protected omsId(): number {
    return this.safeInteger(this.options, 'omsId', 1);
  }

  /**
   * Loads markets and accounts, and gives the fields that name the account of the parameters, else that of the
   * options, else the user's first.
   */
  protected async loadAccountAndParams(params: Dict): Promise<[account: Dict, params: Dict]> {
    // Loading the markets here lets callers look up currencies straight after this call without
    // loading anything themselves.
    await this.loadMarkets();
    // The accounts are loaded even when the parameters name one, so every caller needs the `login`
    // that fetchAccounts asks for.
    const [first] = await this.loadAccounts();
    const names = ['accountId', 'AccountId'];
    const id = this.safeStringN(params, names) ?? this.safeStringN(this.options, names) ?? first?.id;
    // Only digits pass, since the id is sent as a number. A missing id fails here as well, for
    // instance when the user has no accounts.
    if (!/^\d+$/.test(id ?? '')) {
      throw new ExchangeError(
        `${this.id} requires an account id: give its number as accountId in params or options`,
      );
    }
    // Both spellings are taken out, so the account is sent once, as `AccountId`, and a caller
    // spreading the remaining parameters cannot override it.
    return [{ omsId: this.omsId(), AccountId: Number(id) }, this.omit(params, names)];
  }

  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * Public requests carry their parameters in the query and get headers only for the two login
   * paths. Private ones carry a proof in the headers, with the parameters in a JSON body for POST
   * and in the query for other methods.
   */
  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const url = `${this.urls.api[group]}/${path}`;
    if (group === 'public') {
      // The pending token travels in a header taken from the options, so it is kept out of the
      // URL.
      const fields = this.omit(params, 'pending2faToken');
      return { url: this.withQuery(url, fields), method, headers: this.loginHeaders(path) ?? headers };
    }
    this.checkRequiredCredentials();
    const { sessionToken } = this.options;
    // With a session token no nonce is drawn and nothing is signed.
    const proof = sessionToken ? { APToken: sessionToken } : this.signatureHeaders();
    if (method !== 'POST') return { url: this.withQuery(url, params), method, headers: proof };
    return {
      url,
      method,
      headers: { ...proof, 'Content-Type': 'application/json' },
      body: this.json(params),
    };
  }

  /**
   * The first login step sends login and password as HTTP Basic credentials, the second the
   * pending token. For other paths the result is undefined, and sign keeps the headers it was
   * given.
   */
  private loginHeaders(path: string): Dict | undefined {
    if (path === 'Authenticate') {
      return { Authorization: `Basic ${this.stringToBase64(`${this.login}:${this.password}`)}` };
    }
    const { pending2faToken } = this.options;
    return path === 'Authenticate2FA' && pending2faToken ? { Pending2FaToken: pending2faToken } : undefined;
  }

  private signatureHeaders(): Dict {
    // Drawn once and reused, because the `Nonce` header must match the nonce inside the signature.
    // The signed text is nonce, uid and API key, in that order.
    const nonce = String(this.nextNonce());
    return {
      Nonce: nonce,
      APIKey: this.apiKey,
      Signature: this.hmac(nonce + this.uid + this.apiKey, this.secret!, this.sha256),
      UserId: this.uid,
    };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: any,
  ) {
    const message = `${this.id} ${body}`;
    // The exchange hides its private endpoints from those whom it does not know.
    if (httpCode === 404) throw new AuthenticationError(message);
    // Without an `errormsg` nothing is thrown here. With one, the text is matched exactly and the
    // whole body is searched for broader matches.
    const text = this.safeText(response, 'errormsg');
    if (text !== undefined) this.throwMatchedException(message, { exact: text, broad: body });
  }
}
