/*
 * Settles which account and which API key a call means, and puts the matching token on private
 * requests. The entries in the option `auths`, nested by account index and then key index, are the
 * shared state: a signer has to be stored in one before `createAuth` can make a token, which is
 * then kept beside it and reused. `sign` cannot wait for anything, so both the account index and
 * the signer must be in place before a private request is built.
 */
import type { LighterSigner } from '../../base/chains/lighter.ts';
import { ArgumentsRequired, AuthenticationError, NotSupported } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { LighterCore } from './core.ts';

const FIRST_KEY_INDEX = 3;
const LAST_KEY_INDEX = 254;
/** "0x" and 64 digits. */
const WALLET_KEY_LENGTH = 66;

/** What the option `auths` holds by account index and API-key index. A user may give the `lighterPrivateKey`. */
export interface AuthEntry {
  signer: LighterSigner;
  lighterPrivateKey: Str;
  /** In seconds. */
  deadline: Int;
  token: Str;
}

/** Which account and which of its API keys a call means, and the token that private reads carry. */
export class LighterKeys extends LighterCore {
  /**
   * Creates whichever level is missing and returns the stored object itself, so what a caller
   * writes into it stays in the options. An entry that exists already is left as it is.
   */
  initAuthObject(accountIndex: string, apiKeyIndex: string): AuthEntry {
    const account = ((this.options.auths ??= {})[accountIndex] ??= {});
    account[apiKeyIndex] ??= {
      signer: undefined,
      lighterPrivateKey: undefined,
      deadline: undefined,
      token: undefined,
    };
    return account[apiKeyIndex];
  }

  getLighterPrivateKey(accountIndex: string, apiKeyIndex: string): Str {
    return this.safeText(this.authEntry(accountIndex, apiKeyIndex), 'lighterPrivateKey');
  }

  /**
   * Creates nothing, unlike `initAuthObject`: the result is undefined if the account or the key
   * has no entry.
   */
  private authEntry(accountIndex: string | number, apiKeyIndex: string | number): Dict | undefined {
    return this.safeDict(this.safeDict(this.options.auths, accountIndex), apiKeyIndex);
  }

  handleApiKeyIndex(
    params: Dict,
    methodName: string,
    key1 = 'apiKeyIndex',
    key2 = 'api_key_index',
    defaultValue?: number,
  ): [index: number, params: Dict] {
    const [given, query] = this.handleOptionAndParams2(params, methodName, key1, key2, defaultValue);
    const index = this.parseToInt(given);
    // An index outside 3 to 254 is not refused but replaced: 3 stays 3, while 2, 255 or a missing
    // index all give 254. The replacement is also written to the options, where later calls find
    // it.
    if (index >= FIRST_KEY_INDEX && index <= LAST_KEY_INDEX) return [index, query];
    this.options.apiKeyIndex = LAST_KEY_INDEX;
    return [LAST_KEY_INDEX, query];
  }

  /** Without an index in the parameters or options: the wallet's first account, which the options then keep. */
  async handleAccountIndex(
    params: Dict,
    methodName: string,
    key1 = 'accountIndex',
    key2 = 'account_index',
    defaultValue?: number,
  ): Promise<[index: Int, params: Dict]> {
    const [given, query] = this.handleOptionAndParams2(params, methodName, key1, key2, defaultValue);
    // Comparing with undefined lets account 0 through. An index given this way is not written to
    // the options here.
    if (given !== undefined) return [this.wholeNumber(given), query];
    const address = this.ownAddress();
    if (!address) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires an ${key1}/${key2} parameter or walletAddress to fetch accountIndex. Alternatively set privateKey in credentials to enable automatic walletAddress detection.`,
      );
    }
    const lookUp = () => this.publicGetAccountsByL1Address({ l1_address: address });
    const accounts = this.safeList(await this.setUpOnce('accounts', lookUp, () => false), 'sub_accounts');
    // An empty list means the wallet has no account and raises here. If the list itself is
    // missing, the index below becomes undefined, which only `requireAccountIndex` turns into an
    // error.
    if (accounts?.length === 0) {
      throw new ArgumentsRequired(`${this.id} ${methodName}() requires an ${key1} or ${key2} parameter`);
    }
    this.options.accountIndex = this.safeInteger(accounts?.[0], 'index');
    return [this.options.accountIndex, query];
  }

  /** The same for calls that cannot do without. */
  protected async requireAccountIndex(
    params: Dict,
    methodName: string,
  ): Promise<[index: number, params: Dict]> {
    const [index, query] = await this.handleAccountIndex(params, methodName);
    if (index === undefined) throw new ArgumentsRequired(`${this.id} requires accountIndex or account_index`);
    return [index, query];
  }

  /**
   * A private key takes precedence: the address is then derived from it and `walletAddress` is not
   * looked at. Without a key the result may be undefined, which callers must handle.
   */
  protected ownAddress(): Str {
    if (!this.privateKey) return this.walletAddress;
    this.checkWalletKey();
    return this.signWithKey(() => this.ethGetAddressFromPrivateKey(this.privateKey));
  }

  /** An API key is longer than a wallet's, and belongs in the option `auths`. */
  protected checkWalletKey(): void {
    // The `!` relies on the caller having made sure that there is a private key, as `ownAddress`
    // does.
    if (this.privateKey!.length <= WALLET_KEY_LENGTH) return;
    throw new NotSupported(
      `${this.id} after the latest update (v4.5.50), MARLIX now expects the l1 private key to be provided in the credentials. Please check for more details: ${this.urls.doc}`,
    );
  }

  /** The token for private reads. The signer of the key must be loaded. */
  createAuth(params: Dict = {}): string {
    const [apiKeyIndex] = this.handleApiKeyIndex(params, 'createAuth');
    // No look-up by wallet happens here, as this method is synchronous: the index must already
    // stand in the parameters or options.
    const [accountIndex] = this.handleOptionAndParams2(params, 'createAuth', 'accountIndex', 'account_index');
    const entry = this.authEntry(accountIndex, apiKeyIndex);
    const now = this.seconds();
    const remaining = this.safeInteger(entry, 'deadline', 0) - now;
    // By the default settings, a token made at second 1000 has the deadline 29800. It is reused up
    // to second 29740, when 60 seconds remain, and replaced from 29741 on.
    if (entry?.token && remaining >= this.safeInteger(this.options, 'authDeadlineMinimumRemaining', 60)) {
      return entry.token;
    }
    // Tested only after the stored token, so a token that still has time left serves without a
    // signer.
    if (!entry?.signer) {
      throw new AuthenticationError(
        `${this.id} has no signer for this account and API key yet: call preLoadLighterLibrary() first`,
      );
    }
    const deadline = now + this.safeInteger(this.options, 'authDeadlineExpiry', 28800);
    const request = { deadline, api_key_index: apiKeyIndex, account_index: this.wholeNumber(accountIndex) };
    // Token and deadline are replaced only once signing has succeeded; if it throws, the entry
    // keeps its former pair.
    entry.token = this.lighterCreateAuthToken(entry.signer, request);
    entry.deadline = deadline;
    return entry.token;
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // The root group is the bare public host and ignores the path; the others give the host
    // followed by /api/v1/ and the path.
    const url =
      group === 'root'
        ? this.implodeHostname(this.urls.api.public)
        : `${this.implodeHostname(this.urls.api[group])}/api/${this.version}/${path}`;
    // The token needs the full parameters, including the two indices that are taken out of the
    // request next.
    const headers = group === 'private' ? { Authorization: this.createAuth(params) } : undefined;
    // Under our names the indices only choose the token.
    const fields = headers ? this.omit(params, 'apiKeyIndex', 'accountIndex') : params;
    if (method !== 'POST') return { url: this.withQuery(url, fields), method, headers };
    // Undefined values are left out of the form. A POST with nothing left is sent without a body
    // and without a content type.
    const parts = Object.entries(fields).filter(([, value]) => this.valueIsDefined(value));
    if (parts.length === 0) return { url, method, headers };
    const body = Object.fromEntries(parts);
    return { url, method, headers: { ...headers, 'Content-Type': 'multipart/form-data' }, body };
  }
}
