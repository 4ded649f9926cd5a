/*
 * Builds, signs and sends transactions for the dYdX chain. The chain keys come from a kept option,
 * a mnemonic or a signature made with `privateKey`; the account record comes from a REST node.
 * Both are written back to `options`, so later calls reuse them. `loadSigner` joins the two, and
 * `broadcast` encodes the message against that account, signs the hash with the chain key and
 * posts the result. A fee can be estimated beforehand by simulating the same message.
 */
import type { CosmosFee, CosmosMessage } from '../../base/chains/cosmos.ts';
import type { EcdsaSignature } from '../../base/crypto/ecdsa.ts';
import { ArgumentsRequired, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { DydxBalance } from './balance.ts';

/** The keys of the chain account, in hexadecimal digits. */
interface KeyPair {
  privateKey: string;
  publicKey: string;
  mnemonic?: string;
}

/**
 * What `broadcast` needs to sign: the chain key in hexadecimal digits, and the account record as
 * `fetchDydxAccount` returned it.
 */
interface Signer {
  privateKey: string;
  account: Dict;
}

const onboardingTypes = { dYdX: [{ name: 'action', type: 'string' }] };

/** Every change is a transaction on the chain: its keys, its account, its fee and its way to a node. */
export class DydxTransactions extends DydxBalance {
  hashMessage(message: Uint8Array): string {
    // Hashes the bytes as they are given. No message prefix is added here, so a caller that needs
    // one must put it into `message` first.
    return this.hash(message, this.keccak256);
  }

  /**
   * Expects a finished digest and does not hash again. `signMessage` is the way in for raw bytes,
   * while `signDydxTx` comes here directly because the encoder already returns a hash.
   */
  signHash(hash: string, privateKey: string): EcdsaSignature {
    return this.signWithKey(() => this.ethSignHashInParts(hash, privateKey));
  }

  signMessage(message: Uint8Array, privateKey: string): EcdsaSignature {
    return this.signHash(this.hashMessage(message), privateKey);
  }

  /** Whoever knows this signature can derive the keys of the chain account. */
  signOnboardingAction(): EcdsaSignature {
    if (!this.privateKey) {
      throw new ArgumentsRequired(`${this.id} signOnboardingAction() requires a privateKey to be set.`);
    }
    // The domain, the types and the action text all enter the signed bytes, and through
    // `onboardingEntropy` the derived keys. Changing any of them gives other keys, and so another
    // chain account for the same `privateKey`.
    const domain = { chainId: this.options.chainId, name: 'dYdX Chain' };
    const message = this.ethEncodeStructuredData(domain, onboardingTypes, {
      action: 'dYdX Chain Onboarding',
    });
    return this.signMessage(message, this.privateKey);
  }

  /** The option `dydxCredentials`, else the keys of the option `mnemonic`, else those that `privateKey` stands for. */
  async retrieveCredentials(): Promise<KeyPair> {
    return this.keptInOption('dydxCredentials', async () => {
      // The right side of `||` runs only without a mnemonic, so a configured mnemonic needs no
      // `privateKey` and makes no onboarding signature.
      const keys = await this.retrieveDydxCredentials(this.options.mnemonic || this.onboardingEntropy());
      // The spread comes first so that the hexadecimal forms replace the binary keys. The stored
      // object is also the one returned, so a caller that changes it changes the option.
      return (this.options.dydxCredentials = {
        ...keys,
        privateKey: this.binaryToBase16(keys.privateKey),
        publicKey: this.binaryToBase16(keys.publicKey),
      });
    });
  }

  private onboardingEntropy(): string {
    // Only r and s are joined, in this order, and turned into bytes before hashing. Another order
    // or an added recovery value would lead to different keys.
    const { r, s } = this.signOnboardingAction();
    return this.hashMessage(this.base16ToBinary(r + s));
  }

  async fetchDydxAccount(): Promise<Dict> {
    await this.loadDydxProtos();
    return this.keptInOption('dydxAccount', async () => {
      const response = await this.nodeRestGetCosmosAuthV1beta1AccountInfoDydxAddress({
        dydxAddress: this.checkChainAddress(),
      });
      // An answer without `info` becomes an empty record. It has no key, so it is returned but not
      // kept.
      const account = this.safeDict(response, 'info', {});
      const key = this.safeText(account.pub_key, 'key');
      // The chain learns an account's key from its first transaction: one without is asked for again.
      if (key === undefined) return account;
      // The kept record reduces `pub_key` to its `key`; other fields of `pub_key` are dropped,
      // while the rest of the account stays as the node sent it.
      return (this.options.dydxAccount = { ...account, pub_key: { key } });
    });
  }

  private checkChainAddress(): string {
    // Only the prefix is tested. The two failures get different messages: an address with another
    // prefix, and no address at all.
    if (this.walletAddress?.startsWith('dydx')) return this.walletAddress;
    const lacking = this.walletAddress
      ? 'a valid dydx chain address, starting with dydx, not the l1 address.'
      : 'the walletAddress to be set using the dydx chain address eg: dydx1cpb4tedmwq304c2kc9pwzjwq0sc6z2a4tasxrz';
    throw new ArgumentsRequired(`${this.id} fetchDydxAccount() requires ${lacking}`);
  }

  /** The option holds the outcome, so only a run that is under way is shared. */
  private keptInOption<Value>(name: string, fill: () => Promise<Value>): Value | Promise<Value> {
    // `fill` must write the option itself. Where it does not, as for an account without a key, the
    // next call runs it again. A kept value comes back directly and not as a promise, which the
    // async callers hide.
    return (this.safeDict(this.options, name) as Value) ?? this.setUpOnce(name, fill, () => false);
  }

  getWalletAddress(): string {
    // Asks no node and does not test the prefix. Without `walletAddress` it depends on an earlier
    // `fetchDydxAccount` having kept a record, or on the option being set by hand.
    const address = this.walletAddress || this.safeText(this.options.dydxAccount, 'address');
    if (address) return address;
    throw new ArgumentsRequired(
      `${this.id} getWalletAddress() requires a wallet address. Set \`walletAddress\` or \`dydxAccount\` in exchange options.`,
    );
  }

  async fetchLatestBlockHeight(params: Dict = {}): Promise<Int> {
    const response = await this.nodeRpcGetAbciInfo(params);
    return this.safeInteger(this.safeDict(response.result, 'response'), 'last_block_height');
  }

  async estimateTxFee(message: CosmosMessage, memo: Str, account: Dict): Promise<CosmosFee> {
    // Simulating takes no private key, but the account must carry its `sequence` and `pub_key`.
    const txBytes = this.encodeDydxTxForSimulation(message, memo, account.sequence, account.pub_key);
    const response = await this.nodeRestPostCosmosTxV1beta1Simulate({ txBytes });
    const { defaultFeeDenom, defaultFeeMultiplier, feeDenom } = this.options;
    // Price and denomination are chosen as a pair and must stay together. Any `defaultFeeDenom`
    // other than 'uusdc', an unset one included, means the chain token.
    const [gasPrice, denom] =
      defaultFeeDenom === 'uusdc'
        ? [feeDenom.USDC_GAS_PRICE, feeDenom.USDC_DENOM]
        : [feeDenom.CHAINTOKEN_GAS_PRICE, feeDenom.CHAINTOKEN_DENOM];
    // Both products are rounded up, so the fee never falls below the computed one. With 100001 gas
    // used, a multiplier of 1.6 and a price of 0.025, the limit is 160001.6, raised to 160002, and
    // the amount 4000.05, raised to 4001.
    const gasLimit = this.productRoundedUp(
      this.safeString(response.gas_info, 'gas_used'),
      defaultFeeMultiplier,
    );
    const amount = this.productRoundedUp(gasLimit, gasPrice);
    // The amount is computed from the gas limit, so this one test also covers an answer that names
    // no gas used.
    if (amount === undefined) throw new ExchangeError(`${this.id} failed to simulate transaction.`);
    return { amount: [{ amount, denom }], gasLimit: Number(gasLimit) };
  }

  private productRoundedUp(value: Str, factor: string | number): Str {
    const product = Precise.stringMul(value, this.numberToString(factor));
    const whole = this.scaledInteger(product, 0);
    // One is added only when a fraction was cut off: 4000.05 becomes 4001, while 4000 stays 4000.
    // The work is done on decimal strings to keep floating-point errors from pushing a whole
    // product over the next integer.
    return Precise.stringGt(product, whole) ? Precise.stringAdd(whole, '1') : whole;
  }

  signDydxTx(
    privateKey: string,
    message: CosmosMessage,
    memo: Str,
    chainId: string,
    account: Dict,
    authenticators?: number[],
    fee?: CosmosFee,
  ): string {
    // The hash and `signDoc` come from the same encoding, and the raw transaction is built from
    // that same `signDoc`. Encoding again with other values would leave the signature not
    // matching.
    const [hash, signDoc] = this.encodeDydxTxForSigning(message, memo, chainId, account, authenticators, fee);
    const { r, s } = this.signHash(hash, privateKey);
    return this.encodeDydxTxRaw(signDoc, r + s);
  }

  protected async loadSigner(): Promise<Signer> {
    // The keys come first, so a missing `privateKey` is reported before the account is requested.
    const { privateKey } = await this.retrieveCredentials();
    return { privateKey, account: await this.fetchDydxAccount() };
  }

  protected broadcast(signer: Signer, message: CosmosMessage, memo = '', fee?: CosmosFee): Promise<Dict> {
    const { privateKey, account } = signer;
    // The chain id signed here is the option `chainName`; the option `chainId` serves the
    // onboarding signature. The `undefined` holds the place of the authenticators, so that `fee`
    // lands in its own parameter.
    const tx = this.signDydxTx(privateKey, message, memo, this.options.chainName, account, undefined, fee);
    // The synchronous broadcast answers once the node has checked the transaction, not once a
    // block contains it.
    return this.nodeRpcGetBroadcastTxSync({ tx });
  }

  /** A node that has not taken a transaction may also answer without any code. */
  protected isAccepted(response: Dict): boolean {
    return this.safeString(response.result, 'code') === '0';
  }
}
