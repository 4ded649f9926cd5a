import type { StructTypes } from '../../base/chains/ethereum.ts';
import { NotSupported } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { approveBuilderOnce } from '../../protocols/signatures/builderApproval.ts';
import { AsterCore } from './core.ts';

const struct = (title: string, members: { [name: string]: string }): StructTypes => ({
  [title]: Object.entries(members).map(([name, type]) => ({ name, type })),
});

const requestTypes = struct('Message', { msg: 'string' });

const approvalTypes = struct('ApproveBuilder', {
  Builder: 'string',
  MaxFeeRate: 'string',
  BuilderName: 'string',
  AsterChain: 'string',
  User: 'string',
  Nonce: 'uint256',
});

const withdrawalTypes = struct('Action', {
  type: 'string',
  destination: 'address',
  'destination Chain': 'string',
  token: 'string',
  amount: 'string',
  fee: 'string',
  nonce: 'uint256',
  'aster chain': 'string',
});

/** "0x" and 64 digits. */
const LONGEST_KEY = 66;

/**
 * Every private request is typed data (EIP-712) that the user's wallet signs, or an API wallet: then `walletAddress` is
 * that of the main account.
 */
export class AsterSigning extends AsterCore {
  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const url = `${this.implodeHostname(this.urls.api[group])}/${path}`;
    if (group.endsWith('Public')) return { url: this.withQuery(url, params), method };
    this.checkRequiredCredentials();
    const ownAddress = this.signWithKey(() => this.ethGetAddressFromPrivateKey(this.privateKey));
    const isApproval = path.includes('/approveBuilder');
    const { nonce, user, signer, ...rest } = params;
    const fields = {
      nonce: nonce ?? this.newNonce(),
      user: user ?? (this.walletAddress || ownAddress),
      signer: isApproval ? undefined : (signer ?? this.safeText(this.options, 'signerAddress') ?? ownAddress),
      ...rest,
    };
    const encoded = this.encodeValuesWithJson(fields);
    // An address would encode the apostrophe on its way, after the text was signed.
    const text = method === 'GET' ? encoded.replaceAll("'", '%27') : encoded;
    const [types, message] = isApproval
      ? [approvalTypes, this.capitalizeKeys(fields)]
      : [requestTypes, { msg: text }];
    const signature = this.signTypedData('AsterSignTransaction', this.options.v3ChainId, types, message);
    const payload = `${text}&signature=${signature}`;
    if (method === 'GET') return { url: `${url}?${payload}`, method, headers };
    return { url, method, headers: { 'Content-Type': 'application/x-www-form-urlencoded' }, body: payload };
  }

  protected newNonce(): string {
    return String(this.nextNonce(this.microseconds()));
  }

  /** A query text in which lists and dictionaries stand as JSON. What is absent is left out. */
  encodeValuesWithJson(fields: Dict): string {
    const textOf = (key: string) => this.safeString(fields, key) ?? this.json(fields[key]);
    return Object.keys(fields)
      .filter((key) => this.valueIsDefined(fields[key]))
      .map((key) => `${key}=${encodeURIComponent(textOf(key))}`)
      .join('&');
  }

  capitalizeKeys(fields: Dict): Dict {
    return Object.fromEntries(Object.entries(fields).map(([key, value]) => [this.capitalize(key), value]));
  }

  keccakMessage(bytes: Uint8Array): string {
    return this.ethHash(bytes);
  }

  hashMessage(bytes: Uint8Array): string {
    return this.ethHashPersonalMessage(bytes);
  }

  signHash(hash: string, privateKey: Str): string {
    this.checkRequiredCredentials();
    return this.signWithKey(() => this.ethSignHash(hash, privateKey));
  }

  signMessage(bytes: Uint8Array, privateKey: Str): string {
    return this.signHash(this.keccakMessage(bytes), privateKey);
  }

  /** The wallet's consent to a withdrawal, beside the signature of its request. `network` is the chain's own name. */
  signWithdrawPayload(request: Dict, network: string): string {
    return this.signTypedData('Aster', this.safeInteger(request, 'chainId'), withdrawalTypes, {
      type: 'Withdraw',
      destination: this.safeString(request, 'receiver'),
      'destination Chain': network,
      token: this.safeString(request, 'asset'),
      amount: this.safeString(request, 'amount'),
      fee: this.safeString(request, 'fee'),
      nonce: this.safeString(request, 'userNonce'),
      'aster chain': 'Mainnet',
    });
  }

  private signTypedData(name: string, chainId: Int, types: StructTypes, message: Dict): string {
    this.checkRequiredArgument('sign', chainId, 'chainId');
    const domain = { name, version: '1', chainId, verifyingContract: this.options.zeroAddress };
    return this.signMessage(this.ethEncodeStructuredData(domain, types, message), this.privateKey);
  }

  /** Checks the kind of key and sees to the builder's approval. Without any credentials it gives false. */
  override async signIn(params: Dict = {}): Promise<boolean> {
    const advice = '(v4.5.52), MARLIX now expects the l1 private key to be provided in the credentials.';
    if (!this.privateKey) {
      if (this.apiKey || this.secret) throw new NotSupported(`${this.id} after the latest upgrade ${advice}`);
      return false;
    }
    if (this.privateKey.length > LONGEST_KEY) {
      throw new NotSupported(`${this.id} after the latest update ${advice}`);
    }
    await this.initializeClient(params);
    return true;
  }

  /** Who gets a fee on every order of a perpetual: nobody while the option `builderFee` is false. */
  protected builderAddress(): Str {
    return this.options.builderFee === false ? undefined : this.safeText(this.options, 'builder');
  }

  /** Approves the builder's fee unless the exchange lists it already. False without a fee, true if approved before. */
  async initializeClient(params: Dict = {}): Promise<boolean | undefined> {
    const { builderFee, ...query } = params;
    const builder = this.builderAddress();
    if (builder === undefined || builderFee === false) return false;
    if (this.options.approvedBuilderFee === true) return true;
    const approveIfMissing = async () => {
      const approved = await this.fapiPrivateGetV3Builder();
      if (Array.isArray(approved) && approved.some((entry) => entry?.builderAddress === builder)) return;
      await approveBuilderOnce(this, () => this.approveBuilder(builder, query));
      this.options.approvedBuilderFee ??= false;
    };
    // The user may revoke an approval, so only a look that is under way is shared.
    await this.setUpOnce('builderList', approveIfMissing, () => false);
    return undefined;
  }

  private async approveBuilder(builder: string, params: Dict): Promise<boolean> {
    const response = await this.fapiPrivatePostV3ApproveBuilder({
      builder,
      builderName: this.safeString(this.options, 'builderName', 'marlix'),
      maxFeeRate: this.safeString(this.options, 'builderRate'),
      signatureChainId: this.options.v3ChainId,
      asterChain: 'Mainnet',
      ...params,
    });
    return this.safeInteger(response, 'code') === 200;
  }
}
