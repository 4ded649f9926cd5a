/*
 * Builds and sends the signed requests that manage an account: builder code approvals, sub-account
 * creation, agent wallet binding and API keys. Most methods hand an action type and its fields to
 * the inherited actionRequest and post what comes back to one private endpoint, returning the raw
 * answer. Creating a sub-account takes a longer path, because two keys sign one after the other.
 * The builder approval is also run by initializeClient, which turns a failure into a result
 * instead of an exception.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Dict } from '../../base/records.ts';
import { approveBuilderOnce } from '../../protocols/signatures/builderApproval.ts';
import { PacificaSigning } from './signing.ts';

/** Builder codes, sub-accounts, agent wallets and API keys. All answer in the exchange's own form. */
export class PacificaAccount extends PacificaSigning {
  /** Never fails its caller; tells whether all went well. */
  async initializeClient(): Promise<boolean> {
    // allSettled turns a rejection into a status, so nothing that the approval throws gets out of
    // here. An approval that is skipped returns false but still counts as fulfilled, so true does
    // not mean that a builder code was approved.
    const [{ status }] = await Promise.allSettled([this.handleBuilderFeeApproval()]);
    return status === 'fulfilled';
  }

  async handleBuilderFeeApproval(): Promise<boolean> {
    const builderCode = this.safeString(this.options, 'builderCode', 'MARLIX');
    if (!this.paysBuilder() || builderCode === '') return false;
    await approveBuilderOnce(this, async () => {
      const response = await this.approveBuilderCode(
        builderCode,
        this.safeString(this.options, 'feeRate', '0.01'),
      );
      return response.success === true;
    });
    // Reached whenever approveBuilderOnce resolves. The verdict of the callback goes to that
    // helper and is not passed on to the caller.
    return true;
  }

  async approveBuilderCode(builderCode: string, maxFeeRate: string, params: Dict = {}): Promise<Dict> {
    const fields = { builder_code: builderCode, max_fee_rate: maxFeeRate };
    return this.privatePostAccountBuilderCodesApprove(
      this.actionRequest('approve_builder_code', fields, params),
    );
  }

  async revokeBuilderCode(builderCode: string, params: Dict = {}): Promise<Dict> {
    const request = this.actionRequest('revoke_builder_code', { builder_code: builderCode }, params);
    return this.privatePostAccountBuilderCodesRevoke(request);
  }

  /**
   * A public query without a signature. The account must be given, as there is no fallback to the
   * own wallet here.
   */
  async fetchBuilderApprovals(account: string): Promise<Dict> {
    return this.publicGetAccountBuilderCodesApprovals({ account });
  }

  /** The name is not used. It needs the parameters `subAccountAddress` and `subAccountPrivateKey`: both keys sign. */
  override async createSubAccount(name: string, params: Dict = {}): Promise<Dict> {
    this.checkRequiredCredentials();
    const setting = (key: string) => this.handleOptionAndParams(params, 'createSubAccount', key)[0];
    const required = (key: string): string => {
      // A missing setting stops the call before anything is signed or sent.
      if (setting(key)) return setting(key);
      throw new ArgumentsRequired(`${this.id} createSubAccount() requires a "${key}"!`);
    };
    const [account] = this.handleOriginAndSingleAddress('createSubAccount', params);
    const subAccount = required('subAccountAddress');
    const subKey = this.keepSecret(required('subAccountPrivateKey'));
    const times = {
      timestamp: this.milliseconds(),
      expiry_window: this.expiryWindowOf('createSubAccount', params),
    };
    // The order is fixed: the key of the sub-account signs the address of the main account, then
    // the main key signs that signature. Both messages spread the same `valid` fields and differ
    // in type and payload, so the confirmation cannot be built before the first signature exists.
    const signWithBoth = (valid: Dict) => {
      const signature = this.signMessage({ ...valid, type: 'subaccount_initiate' }, { account }, subKey);
      const confirmation = { ...valid, type: 'subaccount_confirm' };
      return {
        sub_signature: signature,
        main_signature: this.signMessage(confirmation, { signature }, this.privateKey!),
      };
    };
    // Only the fields named here are sent. Other entries of `params` are not forwarded, unlike in
    // the methods that give them to actionRequest.
    return this.privatePostAccountSubaccountCreate({
      agent_wallet: setting('agentAddress'),
      main_account: account,
      subaccount: subAccount,
      ...this.signedFor(times, signWithBoth),
    });
  }

  async bindAgentWallet(agentAddress: string, params: Dict = {}): Promise<Dict> {
    return this.privatePostAgentBind(
      this.actionRequest('bind_agent_wallet', { agent_wallet: agentAddress }, params),
    );
  }

  async createApiKey(params: Dict = {}): Promise<Dict> {
    return this.privatePostAccountApiKeysCreate(this.actionRequest('create_api_key', {}, params));
  }

  async revokeApiKey(apiKey: string, params: Dict = {}): Promise<Dict> {
    return this.privatePostAccountApiKeysRevoke(
      this.actionRequest('revoke_api_key', { api_key: apiKey }, params),
    );
  }

  /**
   * Listing keys changes nothing, yet it is a signed action like creating or revoking one.
   */
  async fetchApiKeys(params: Dict = {}): Promise<Dict> {
    return this.privatePostAccountApiKeys(this.actionRequest('list_api_keys', {}, params));
  }
}
