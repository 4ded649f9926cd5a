import { BadResponse, InvalidProxySettings, OperationFailed } from '../../base/errors.ts';
import type { Bool, Dict, Str } from '../../base/records.ts';
import { approveBuilderOnce } from '../../protocols/signatures/builderApproval.ts';
import { refuseSignedNames } from '../../protocols/signatures/signedFields.ts';
import { HyperliquidSigning } from './signing.ts';

/** The kinds of account whose money is all in the spot state. */
const unifiedKinds = ['unifiedAccount', 'portfolioMargin'];

/** The question weighs as much as 20 orders: those that ask the same while it is under way share it. */
const questionOfKind = (user: string, params: Dict = {}) => `kind of ${JSON.stringify([user, params])}`;

/** What is set up on the first use of a key, and the kind of the account. */
export class HyperliquidAccount extends HyperliquidSigning {
  /** Never fails its caller; tells whether all went well. */
  async initializeClient(): Promise<boolean> {
    const outcomes = await Promise.allSettled([
      this.handleBuilderFeeApproval(),
      this.setRef(),
      this.isUnifiedEnabled('fetchBalance', this.walletAddress),
    ]);
    return outcomes.every(({ status }) => status === 'fulfilled');
  }

  /** The address that gets a fee of each order, if there is one. */
  protected builderAddress(): Str {
    return this.options.builderFee === false ? undefined : this.safeText(this.options, 'builder');
  }

  async handleBuilderFeeApproval(): Promise<boolean> {
    const builder = this.builderAddress();
    if (builder === undefined) return false;
    const maxFeeRate = this.safeString(this.options, 'feeRate', '0.01%');
    await approveBuilderOnce(this, async () =>
      this.isConfirmed(await this.approveBuilderFee(builder, maxFeeRate)),
    );
    return true;
  }

  /** `maxFeeRate` is a text such as "0.01%". */
  async approveBuilderFee(builder: string, maxFeeRate: string): Promise<Dict> {
    const nonce = this.nextNonce();
    const action = { maxFeeRate, builder, nonce, type: 'approveBuilderFee' };
    return this.privatePostExchange(
      this.userRequest(action, nonce, (message) => this.buildApproveBuilderFeeSig(message)),
    );
  }

  /** Names the option `ref` as the account's referrer: one attempt, and none while `builderFee` is false. */
  async setRef(): Promise<Dict | true | undefined> {
    if (this.options.refSet === true) return true;
    if (this.options.builderFee === false) return undefined;
    this.options.refSet = true;
    const request = this.l1Request({
      type: 'setReferrer',
      code: this.safeString(this.options, 'ref', 'MARLIX1'),
    });
    // Most accounts have a referrer already, and are refused.
    return this.privatePostExchange(request).catch(() => undefined);
  }

  /** Whether the user keeps spot and perpetuals in one balance. The own wallet's flag is `enableUnifiedMargin`. */
  async isUnifiedEnabled(
    methodName: string,
    user?: Str,
    forceFetch = false,
    params: Dict = {},
  ): Promise<[isUnified: Bool, params: Dict]> {
    const [address, rest] = user ? [user, params] : this.handlePublicAddress('isUnifiedEnabled', params);
    const [setting, query] = this.handleOptionAndParams(rest, methodName, 'enableUnifiedMargin');
    const isOwn = address.toLowerCase() === this.walletAddress?.toLowerCase();
    const isCacheOfAnother = !isOwn && this.walletAddress && params.enableUnifiedMargin === undefined;
    const known = isCacheOfAnother ? undefined : setting;
    if (known !== undefined && !forceFetch) return [known, query];
    const question = questionOfKind(address, query);
    const isUnified = await this.setUpOnce(question, () =>
      this.askIfUnified(address, query).finally(() => this.forgetSetUp(question)),
    );
    if (isOwn && isUnified !== undefined) this.options.enableUnifiedMargin = isUnified;
    return [isUnified ?? known, query];
  }

  /** Nothing if the exchange refuses to tell. A failure that may pass is raised: a unified account would seem empty. */
  private async askIfUnified(user: string, params: Dict): Promise<Bool> {
    try {
      const response = await this.publicPostInfo({ type: 'userAbstraction', user, ...params });
      if (typeof response !== 'string') return undefined;
      const kind = response.replaceAll('"', '').trim();
      if (/^\w+$/.test(kind)) return unifiedKinds.includes(kind);
      throw new BadResponse(`${this.id} got an answer that is no kind of account: ${response.slice(0, 200)}`);
    } catch (error) {
      if (error instanceof InvalidProxySettings || error instanceof OperationFailed) throw error;
      return undefined;
    }
  }

  async setUserAbstraction(abstraction: string, params: Dict = {}): Promise<Dict> {
    const [user, { type = 'userSetAbstraction' }] = this.handlePublicAddress('setUserAbstraction', params);
    const nonce = this.nextNonce();
    return this.changeAbstraction(
      this.userRequest({ abstraction, user, nonce, type }, nonce, (message) =>
        this.buildUserAbstractionSig(message),
      ),
    );
  }

  async enableUserDexAbstraction(enabled: boolean, params: Dict = {}): Promise<Dict> {
    const [user, { type = 'userDexAbstraction' }] = this.handlePublicAddress(
      'enableUserDexAbstraction',
      params,
    );
    const nonce = this.nextNonce();
    return this.changeAbstraction(
      this.userRequest({ enabled, user, nonce, type }, nonce, (message) =>
        this.buildUserDexAbstractionSig(message),
      ),
    );
  }

  async setAgentAbstraction(abstraction: string, params: Dict = {}): Promise<Dict> {
    return this.changeAbstraction(this.requestWith({ type: 'agentSetAbstraction', abstraction }, params));
  }

  private async changeAbstraction(request: Dict): Promise<Dict> {
    const response = await this.privatePostExchange(request);
    delete this.options.enableUnifiedMargin;
    this.forgetSetUp(questionOfKind(this.walletAddress!));
    return response;
  }

  override async createSubAccount(name: string, params: Dict = {}): Promise<Dict> {
    return this.privatePostExchange(this.requestWith({ type: 'createSubAccount', name }, params));
  }

  /** Pays `initialUsd` USDC into the new vault. General retry settings never repeat it. */
  async createVault(name: string, description: string, initialUsd: number, params: Dict = {}): Promise<Dict> {
    this.checkRequiredCredentials();
    await this.loadMarkets();
    const nonce = this.nextNonce();
    const action = { type: 'createVault', name, description, initialUsd: this.microUsd(initialUsd), nonce };
    return this.privatePostExchange(this.requestWith(action, params, nonce));
  }

  /** Buys room under the rate limit of actions. General retry settings never repeat it. */
  async reserveRequestWeight(weight: number, params: Dict = {}): Promise<Dict> {
    return this.privatePostExchange(this.requestWith({ type: 'reserveRequestWeight', weight }, params));
  }

  /** The parameters travel beside the action. The exchange hashes two of them with it, so those are signed too. */
  private requestWith(action: Dict, params: Dict, nonce = this.nextNonce()): Dict {
    const query = this.omit(params, 'vaultAddress', 'expiresAfter');
    const request = this.l1Request(action, {
      nonce,
      vaultAddress: this.formatVaultAddress(this.safeText(params, 'vaultAddress')),
      expiresAfter: this.safeInteger(params, 'expiresAfter'),
    });
    refuseSignedNames(this, request, query);
    return { ...request, ...query };
  }

  protected microUsd(amount: number | string): number {
    return Number(this.integerWithin(this.scaledInteger(amount, 6), 54, true));
  }
}
