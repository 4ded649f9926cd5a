import { hash, sha256 } from '../crypto/hash.ts';
import { AuthenticationError, NotSupported } from '../errors.ts';
import type { Dict, Str } from '../records.ts';
import { integerWithin } from '../support/encoding.ts';
import type { CosmosMessage } from './cosmosMessages.ts';
import { EthereumExchange } from './ethereum.ts';

export type { CosmosMessage };

type Protos = typeof import('./cosmosMessages.ts');
type Integer = string | number | bigint;
/** The key's bytes, or the record in which a node gives them as Base64. */
type PublicKey = Uint8Array | { key?: string | Uint8Array };

export interface DydxCredentials {
  privateKey: Uint8Array;
  publicKey: Uint8Array;
  mnemonic?: string;
}

export interface CosmosFee {
  amount: { amount: string; denom: string }[];
  gasLimit: Integer;
}

export interface SignDoc {
  accountNumber: Integer | undefined;
  authInfoBytes: Uint8Array;
  bodyBytes: Uint8Array;
  chainId: string;
}

const KEY_PATH = "m/44'/118'/0'/0/0";
const NO_FEE: CosmosFee = { amount: [], gasLimit: 1000000 };

/** An exchange that takes Cosmos transactions with dYdX's messages. Encoding works once `loadDydxProtos` has finished. */
export class CosmosExchange extends EthereumExchange {
  #protos: Protos | undefined;

  async loadDydxProtos(): Promise<void> {
    this.#protos ??= await import('./cosmosMessages.ts');
  }

  /** The value of a 64-bit field; a fraction, or what does not fit, raises. */
  toDydxLong(decimalText: Integer): bigint {
    return integerWithin(decimalText, 64);
  }

  /** The key pair of a mnemonic, or of hexadecimal key material, which counts as a mnemonic's entropy. */
  async retrieveDydxCredentials(entropy: string): Promise<DydxCredentials> {
    const [{ HDKey }, bip39, { wordlist }] = await Promise.all([
      import('@scure/bip32'),
      import('@scure/bip39'),
      import('@scure/bip39/wordlists/english.js'),
    ]);
    const isMnemonic = entropy.includes(' ', 1);
    const mnemonic = isMnemonic
      ? entropy
      : bip39.entropyToMnemonic(this.base16ToBinary(this.remove0xPrefix(entropy)), wordlist);
    const { privateKey, publicKey } = HDKey.fromMasterSeed(await bip39.mnemonicToSeed(mnemonic)).derive(
      KEY_PATH,
    );
    if (!privateKey || !publicKey) throw new AuthenticationError(`${this.id} could not derive a key pair`);
    this.keepSecret(this.binaryToBase16(privateKey));
    return { privateKey, publicKey, ...(isMnemonic && { mnemonic }) };
  }

  /** An unsigned transaction in Base64, from which a node estimates the gas. */
  encodeDydxTxForSimulation(
    message: CosmosMessage,
    memo: Str,
    sequence: Integer | undefined,
    publicKey: PublicKey | undefined,
  ): string {
    const { SignMode, Tx, toAny, toBytes } = this.dydxProtos();
    const signerInfos = [this.signerInfo(publicKey, sequence, SignMode.SIGN_MODE_UNSPECIFIED)];
    const transaction = {
      body: { messages: [toAny(message)], memo },
      authInfo: { fee: {}, signerInfos },
      signatures: [new Uint8Array()],
    };
    return this.binaryToBase64(toBytes(Tx, transaction));
  }

  /** The hash to sign, and the document that it is taken of. The sequence is the time, and never the same twice. */
  encodeDydxTxForSigning(
    message: CosmosMessage,
    memo: Str,
    chainId: string,
    account: Dict,
    authenticators?: Integer[],
    fee?: CosmosFee,
  ): [hash: string, signDoc: SignDoc] {
    const { AuthInfo, SignDoc, SignMode, TxBody, toAny, toBytes } = this.dydxProtos();
    const signerInfos = [this.signerInfo(account.pub_key, this.nextNonce(), SignMode.SIGN_MODE_DIRECT)];
    const extension = toAny({
      typeUrl: '/dydxprotocol.accountplus.TxExtension',
      value: { selectedAuthenticators: authenticators },
    });
    const signDoc = {
      accountNumber: account.account_number,
      authInfoBytes: toBytes(AuthInfo, { fee: fee ?? NO_FEE, signerInfos }),
      bodyBytes: toBytes(TxBody, {
        messages: [toAny(message)],
        memo,
        nonCriticalExtensionOptions: [extension],
      }),
      chainId,
    };
    return [hash(toBytes(SignDoc, signDoc), sha256), signDoc];
  }

  /** The signed transaction as "0x" and hexadecimal digits; the signature is `r` followed by `s`. */
  encodeDydxTxRaw({ bodyBytes, authInfoBytes }: SignDoc, signatureHex: string): string {
    const { TxRaw, toBytes } = this.dydxProtos();
    const signatures = [this.base16ToBinary(signatureHex)];
    return `0x${this.binaryToBase16(toBytes(TxRaw, { bodyBytes, authInfoBytes, signatures }))}`;
  }

  private signerInfo(publicKey: PublicKey | undefined, sequence: Integer | undefined, mode: number): Dict {
    const key = publicKey instanceof Uint8Array ? publicKey : publicKey?.key;
    if (!key) throw new Error('Public key cannot be undefined');
    return {
      publicKey: this.dydxProtos().toAny({ typeUrl: '/cosmos.crypto.secp256k1.PubKey', value: { key } }),
      modeInfo: { single: { mode } },
      sequence,
    };
  }

  private dydxProtos(): Protos {
    if (this.#protos !== undefined) return this.#protos;
    throw new NotSupported(
      `${this.id} requires protobuf to encode messages, please install it with "npm install" and call loadDydxProtos()`,
    );
  }
}
