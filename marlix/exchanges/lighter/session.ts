import type {
  LighterSigner,
  LighterTransaction,
  LighterWalletTransaction,
} from '../../base/chains/lighter.ts';
import { ArgumentsRequired, AuthenticationError, BadResponse } from '../../base/errors.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { approveBuilderOnce } from '../../protocols/signatures/builderApproval.ts';
import { LighterKeys } from './keys.ts';

/** About 3.65 days. */
const APPROVAL_MS = 365 * 864_000;

/** The account and API key of a call, under the names of a transaction. */
export interface KeyIndices {
  api_key_index: number;
  account_index: number;
}

/** Loads the signer of an API key, registers a key where there is none, and sends what is signed. */
export class LighterSession extends LighterKeys {
  /** Without an API key, the wallet's key registers a new one. That replaces the account's key at this index. */
  async loadAccount(
    chainId: number,
    lighterPrivateKey: Str,
    apiKeyIndex: string,
    accountIndex: string,
    params: Dict = {},
  ): Promise<LighterSigner> {
    const entry = this.initAuthObject(accountIndex, apiKeyIndex);
    if (entry.signer) return entry.signer;
    const [libraryPath] = this.handleOptionAndParams(params, 'loadAccount', 'libraryPath');
    const indices = [this.wholeNumber(apiKeyIndex), this.wholeNumber(accountIndex)] as const;
    const load = async () => {
      if (lighterPrivateKey && libraryPath) {
        entry.signer = await this.loadLighterLibrary(
          libraryPath,
          chainId,
          lighterPrivateKey,
          ...indices,
          true,
        );
        return entry.signer;
      }
      return this.privateKey ? this.changeApiKey({ apiKeyIndex, accountIndex, libraryPath }) : undefined;
    };
    // The entry holds the signer, so only a load that is under way is shared.
    return this.setUpOnce(`signer ${accountIndex} ${apiKeyIndex}`, load, () => false);
  }

  /** Runs the whole set-up ahead of the first private call; true if there is a signer afterwards. */
  async preLoadLighterLibrary(params: Dict = {}): Promise<boolean> {
    const [indices, query] = await this.indicesOf('loadAccount', params);
    if (this.entryOfKey(indices).signer) return true;
    const signer = await this.loadSigner(indices, query);
    await this.handleBuilderFeeApproval(indices.account_index, indices.api_key_index);
    return signer !== undefined;
  }

  /** Registers a new API key in place of the account's one at that index. It is kept in the option `auths` only. */
  async changeApiKey(params: Dict = {}): Promise<LighterSigner> {
    this.checkRequiredCredentials();
    this.checkWalletKey();
    const [indices, terms] = await this.indicesOf('changeApiKey', params);
    const { api_key_index: apiKeyIndex, account_index: accountIndex } = indices;
    const [libraryPath, query] = this.handleOptionAndParams(terms, 'loadAccount', 'libraryPath');
    const { chainId } = this.options;
    const entry = this.entryOfKey(indices);
    const loaded =
      entry.signer ?? (await this.loadLighterLibrary(libraryPath, chainId, '', apiKeyIndex, accountIndex));
    const [privateKey, publicKey] = this.lighterGenerateApiKey(loaded);
    const nonce = await this.fetchNonce(accountIndex, apiKeyIndex, { ...query, skipNonce: false });
    const signer = this.lighterCreateClient(loaded, chainId, privateKey, apiKeyIndex, accountIndex);
    try {
      const request = { pubkey: this.encode(publicKey), ...indices, ...query, nonce };
      await this.sendWithWalletSignature('changeApiKey', this.lighterSignChangePubkey(signer, request));
    } catch (error) {
      // The module holds a key that the exchange may not know: the next call loads a signer again.
      entry.signer = undefined;
      throw error;
    }
    Object.assign(entry, { signer, lighterPrivateKey: privateKey, deadline: undefined, token: undefined });
    await this.handleBuilderFeeApproval(accountIndex, apiKeyIndex);
    return signer;
  }

  /** The integrator's fields of a transaction, unless there is none or its fee is switched off. */
  protected integratorFields() {
    const account = this.safeInteger(this.options, 'integratorAccountIndex');
    if (account === undefined || this.options.builderFee === false) return undefined;
    return {
      integrator_account_index: account,
      integrator_taker_fee: this.safeInteger(this.options, 'integratorTakerFee', 1000),
      integrator_maker_fee: this.safeInteger(this.options, 'integratorMakerFee', 1000),
    };
  }

  /** False without an integrator fee. A failed approval only switches the option `builderFee` off. */
  async handleBuilderFeeApproval(accountIndex: number, apiKeyIndex: number): Promise<boolean> {
    const fields = this.integratorFields();
    if (fields === undefined) return false;
    if (this.options.approvedBuilderFee === true) return true;
    // Not inside the approval: the registration of a key ends in one, and would wait for itself.
    await this.loadSigner({ api_key_index: apiKeyIndex, account_index: accountIndex });
    const {
      integrator_account_index: integrator,
      integrator_taker_fee: taker,
      integrator_maker_fee: maker,
    } = fields;
    await approveBuilderOnce(this, async () => {
      if (this.options.builderFee === false) return false;
      await this.approveBuilderFee(integrator, taker, maker, accountIndex, apiKeyIndex);
      return true;
    });
    return true;
  }

  async approveBuilderFee(
    integratorAccountIndex: number,
    takerFee: number,
    makerFee: number,
    accountIndex: number,
    apiKeyIndex: number,
    params: Dict = {},
  ): Promise<Dict> {
    this.checkRequiredCredentials();
    const indices = { api_key_index: apiKeyIndex, account_index: accountIndex };
    const signer = await this.requireSigner(indices, params);
    const request = {
      integrator_account_index: integratorAccountIndex,
      integrator_taker_fee: takerFee,
      integrator_maker_fee: makerFee,
      approval_expiry: this.milliseconds() + APPROVAL_MS,
      ...indices,
      ...params,
      nonce: await this.fetchNonce(accountIndex, apiKeyIndex, { ...params, skipNonce: false }),
    };
    return this.sendWithWalletSignature(
      'approveBuilderFee',
      this.lighterSignApproveIntegrator(signer, request),
    );
  }

  /** The parameter or option `nonce`; else the clock, or with `skipNonce: false` the exchange's next one. */
  async fetchNonce(accountIndex: Int, apiKeyIndex: Int, params: Dict = {}): Promise<number> {
    if (accountIndex === undefined || apiKeyIndex === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchNonce() requires accountIndex and apiKeyIndex.`);
    }
    const [given, query] = this.handleOptionAndParams(params, 'fetchNonce', 'nonce');
    if (given !== undefined) return this.wholeNumber(given);
    const [skipsNonce] = this.handleOptionAndParams(query, 'fetchNonce', 'skipNonce', true);
    if (skipsNonce) return this.nextNonce(this.milliseconds());
    const response = await this.publicGetNextNonce({
      account_index: accountIndex,
      api_key_index: apiKeyIndex,
    });
    const nonce = this.safeInteger(response, 'nonce');
    if (nonce === undefined) throw new BadResponse(`${this.id} fetchNonce() got no nonce in return`);
    return nonce;
  }

  hashMessage(message: string): string {
    return this.ethHashPersonalMessage(message);
  }

  signHash(hash: string, privateKey: Str): string {
    this.checkRequiredCredentials();
    return this.signWithKey(() => this.ethSignHash(hash.slice(-64), privateKey?.slice(-64)));
  }

  signL1AndPrepareTxInfo(txInfo: string, messageToSign: string, privateKey: Str): string {
    return this.json({
      ...JSON.parse(txInfo),
      L1Sig: this.signHash(this.hashMessage(messageToSign), privateKey),
    });
  }

  private async sendWithWalletSignature(
    methodName: string,
    [type, info, message]: LighterWalletTransaction,
  ): Promise<Dict> {
    const response = await this.sendTransaction([
      type,
      this.signL1AndPrepareTxInfo(info, message, this.privateKey),
    ]);
    if (this.isAccepted(response)) return response;
    throw new BadResponse(`${this.id} ${methodName}() got no confirmation in return`);
  }

  protected sendTransaction([type, info]: LighterTransaction): Promise<Dict> {
    return this.publicPostSendTx({ tx_type: type, tx_info: info });
  }

  /** Completes the fields of a transaction by the call's key, its parameters and a nonce, has it signed and sends it. */
  protected async transact(
    methodName: string,
    fields: Dict,
    params: Dict,
    sign: (signer: LighterSigner, request: Dict) => LighterTransaction,
  ): Promise<Dict> {
    const [indices, query] = await this.indicesOf(methodName, params);
    const signer = await this.requireSigner(indices, query);
    const nonce = await this.fetchNonce(indices.account_index, indices.api_key_index, query);
    return this.sendTransaction(sign(signer, { ...fields, ...indices, ...query, nonce }));
  }

  /** The parameters of a private read with its account and key, whose signer makes the token. */
  protected async authorized(methodName: string, params: Dict): Promise<Dict> {
    const [indices, query] = await this.indicesOf(methodName, params);
    await this.requireSigner(indices, query);
    return {
      account_index: indices.account_index,
      apiKeyIndex: indices.api_key_index,
      ...this.omit(query, 'libraryPath'),
    };
  }

  protected async indicesOf(methodName: string, params: Dict): Promise<[KeyIndices, params: Dict]> {
    const [apiKeyIndex, rest] = this.handleApiKeyIndex(params, methodName);
    const [accountIndex, query] = await this.requireAccountIndex(rest, methodName);
    return [{ api_key_index: apiKeyIndex, account_index: accountIndex }, query];
  }

  protected entryOfKey({ account_index, api_key_index }: KeyIndices) {
    return this.initAuthObject(String(account_index), String(api_key_index));
  }

  private loadSigner(indices: KeyIndices, params: Dict = {}): Promise<LighterSigner> {
    const [account, key] = [String(indices.account_index), String(indices.api_key_index)];
    return this.loadAccount(
      this.options.chainId,
      this.getLighterPrivateKey(account, key),
      key,
      account,
      params,
    );
  }

  protected async requireSigner(indices: KeyIndices, params: Dict): Promise<LighterSigner> {
    const signer = await this.loadSigner(indices, params);
    if (signer !== undefined) return signer;
    throw new AuthenticationError(
      `${this.id} requires "privateKey" credential, or the option "libraryPath" and an API key in the option "auths"`,
    );
  }
}
