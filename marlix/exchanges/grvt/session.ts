/*
 * Logs in, finds the main account and the trading sub-account, and has the builder authorised
 * where one is set. `signIn` runs these steps in order, as the later ones are private calls that
 * need the login. What they bring is kept in `this.options`, where the next call looks before it
 * asks again. Calls that overlap wait for the same running step instead of sending their own.
 */
import { ArgumentsRequired, ExchangeError, PermissionDenied } from '../../base/errors.ts';
import type { Dict, Str } from '../../base/records.ts';
import { approveBuilderOnce } from '../../protocols/signatures/builderApproval.ts';
import { GrvtSigning } from './signing.ts';

/**
 * 24 hours, the time for which a login is taken to hold.
 */
const SESSION_MS = 86_400_000;
/**
 * A login is renewed once ten seconds or less remain, so that it does not run out during the call
 * that follows. One made at 0 ms is reused until just before 86,390,000 ms.
 */
const RENEWAL_MS = 10_000;

/** The login, the ids of the wallet's accounts, and the builder's authorisation. */
export class GrvtSession extends GrvtSigning {
  /** Every private call begins with it; what is in place already is not asked for again. */
  override async signIn(params: Dict = {}): Promise<boolean> {
    // This path signs with the wallet's key, so an API key alone does not get past this check.
    if (!this.privateKey) {
      throw new PermissionDenied(
        `Private key is required for this operation. If you used joined GRVT through email registration instead of Web3 wallet, then read: ${this.urls.doc}`,
      );
    }
    // `builderFee` is a local switch that must not reach the login request, into which the other
    // parameters are spread. The next step still gets it, because it decides there whether a
    // builder is used.
    await this.signInWithPrivateKey(this.omit(params, 'builderFee'));
    await this.initializeClient(params);
    // `initializeClient` returns early without a builder or with an approved one, and then has not
    // loaded the accounts. Where it has, this call returns at once.
    await this.loadAccountInfos();
    return true;
  }

  async signInWithPrivateKey(params: Dict = {}): Promise<Dict> {
    this.checkRequiredCredentials();
    // Address and signature are made inside the callback, so the key is not touched while the last
    // login still holds. The result is then an empty object.
    return this.logIn(() => {
      const address = this.signWithKey(() => this.ethGetAddressFromPrivateKey(this.privateKey));
      const request = { address, signature: this.defaultSignature(), ...params };
      return this.privateEdgePostAuthWalletLogin(
        this.createSignedRequest(request, 'EIP712_WALLETLOGIN_TYPE'),
      );
    });
  }

  /**
   * Needs no signature. It shares the expiry with the wallet login, so after either of them the
   * other is skipped as well until renewal is due.
   */
  async signInWithApiKey(params: Dict = {}): Promise<Dict> {
    return this.logIn(() => this.privateEdgePostAuthApiKeyLogin({ api_key: this.apiKey, ...params }));
  }

  private async logIn(send: () => Promise<Dict>): Promise<Dict> {
    const now = this.milliseconds();
    if (this.safeInteger(this.options, 'signInExpiration', 0) > now + RENEWAL_MS) return {};
    return this.shared('login', async () => {
      const response = await send();
      // Written only after the request has succeeded, so a failed login is tried again by the next
      // call. `now` was taken before sending, which makes the expiry err on the early side.
      this.options.signInExpiration = now + SESSION_MS;
      return response;
    });
  }

  /** The options hold what a step has brought, so only one that is under way is shared. */
  private shared<Value>(step: string, run: () => Promise<Value>): Promise<Value> {
    return this.setUpOnce(step, run, () => false);
  }

  /** Fills the options `userMainAccountId` and `accountId`; false if that was done before. */
  async loadAccountInfos(): Promise<boolean> {
    if (this.options.userMainAccountId) return false;
    return this.shared('accounts', async () => {
      // The sub-accounts are asked for only where no `accountId` is set. Setting it therefore also
      // avoids the error for wallets that have several.
      const [summary, subAccounts] = await Promise.all([
        this.privateTradingPostFullV1AggregatedAccountSummary(),
        this.safeText(this.options, 'accountId') ? undefined : this.privateTradingPostFullV1GetSubAccounts(),
      ]);
      this.options.userMainAccountId = this.safeText(summary.result, 'main_account_id');
      if (subAccounts !== undefined) this.options.accountId = this.onlySubAccount(subAccounts);
      return true;
    });
  }

  /**
   * Accepts exactly one id. With several, a choice made here could send orders to an account that
   * the user did not mean.
   */
  private onlySubAccount(response: Dict): Str {
    const ids = this.safeList(response, 'sub_account_ids', []);
    if (ids.length === 1) return this.safeString(ids, 0);
    throw new ArgumentsRequired(
      ids.length === 0
        ? `${this.id} loadAccountInfos(): no sub accounts found, you might need to create an api-key in GRVT website`
        : `${this.id} loadAccountInfos(): multiple sub accounts found, please set the exchange.options["accountId"] to your preferred sub_account_id from this list: ${this.json(ids)}`,
    );
  }

  getSubAccountId(params: Dict = {}): string {
    const [accountId] = this.handleOptionAndParams(params, 'getSubAccountId', 'accountId');
    if (accountId !== undefined) return String(accountId);
    throw new ArgumentsRequired(
      `${this.id} you should set "accountId" in options or params, which can be found in the grvt dashboard, under Api-Keys page`,
    );
  }

  /** The parameters with the trading sub-account under the exchange's name for it. */
  protected withSubAccount(params: Dict): Dict {
    // `accountId` is removed because the exchange knows it as `sub_account_id`. A `sub_account_id`
    // in the parameters wins, yet `getSubAccountId` still throws if no `accountId` is found.
    return { sub_account_id: this.getSubAccountId(params), ...this.omit(params, 'accountId') };
  }

  /** The address that gets a fee of each order, unless the options or the call switch that off. */
  protected builderAddress(params: Dict): Str {
    // Only a literal false counts; a missing value or 0 leaves the fee on.
    const isOff = this.options.builderFee === false || params.builderFee === false;
    return isOff ? undefined : this.safeText(this.options, 'builder');
  }

  /** False without a builder, true if the builder was approved before. */
  async initializeClient(params: Dict = {}): Promise<boolean | undefined> {
    const builder = this.builderAddress(params);
    if (builder === undefined) return false;
    if (this.options.approvedBuilderFee === true) return true;
    await this.shared('builder', async () => {
      // The accounts are loaded alongside because `authorizeBuilder` puts the main account id into
      // its request.
      const [response] = await Promise.all([
        this.privateTradingPostFullV1GetAuthorizedBuilders(),
        this.loadAccountInfos(),
      ]);
      const isListed = this.safeRecords(response, 'results').some(
        (raw) => raw.builder_account_id === builder,
      );
      // A builder that is already on the exchange's list needs no new signed authorisation.
      // Otherwise the callback gives true or throws.
      await approveBuilderOnce(this, async () => isListed || this.authorizeBuilder(builder, params));
    });
    // The third outcome: the approval step was run or waited for during this call.
    return undefined;
  }

  private async authorizeBuilder(builder: string, params: Dict): Promise<true> {
    // One rate caps both futures and spot fees. The request carries it as it is, while the signed
    // message holds it scaled, so 0.01 is signed as 100.
    const rate = this.safeString(this.options, 'builderRate');
    const request = {
      main_account_id: this.options.userMainAccountId,
      builder_account_id: builder,
      max_futures_fee_rate: rate,
      max_spot_fee_rate: rate,
      signature: this.defaultSignature(),
      ...this.omit(params, 'builderFee'),
    };
    const response = await this.privateTradingPostFullV1AuthorizeBuilder(
      this.createSignedRequest(request, 'EIP712_BUILDER_APPROVAL_TYPE'),
    );
    if (this.safeBool(response.result, 'ack')) return true;
    throw new ExchangeError(`Builder authorization failed, ${this.json(response)}`);
  }
}
