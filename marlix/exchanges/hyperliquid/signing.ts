/*
 * Turns Hyperliquid actions into signed request bodies. An L1 action is packed and hashed with its
 * nonce, account and expiry, and that hash is wrapped in a small "agent" message; a user-signed
 * action is itself the message. Both then take the same way: typed data, hash, secp256k1
 * signature. What is signed must be exactly what is sent, so `l1Request` and `userRequest` build
 * the body from the very values they signed.
 */
import type { StructTypes } from '../../base/chains/ethereum.ts';
import { InvalidAddress } from '../../base/errors.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { HyperliquidCore } from './core.ts';

/**
 * `r` and `s` are hexadecimal with a "0x" prefix; `v` is 27 plus the recovery number.
 */
export interface Signature {
  r: string;
  s: string;
  v: number;
}

/** What travels beside an action, and is signed with it. */
export interface ActionTerms {
  /**
   * Without "0x": `actionHash` takes 40 bare hexadecimal digits.
   */
  vaultAddress?: Str;
  expiresAfter?: Int;
}

/** The body of a request to "exchange"; the stream sends the same. */
export interface SignedAction extends ActionTerms {
  action: Dict;
  /**
   * Part of the L1 hash, so a request can't be given a new nonce without signing it again.
   */
  nonce: number;
  signature: Signature;
}

/** 421614, on both networks. */
const USER_CHAIN_ID = '0x66eee';

/**
 * Names, types and order of these members enter the typed-data hash; changing any of them changes
 * every L1 signature.
 */
const agentTypes = {
  Agent: [
    { name: 'source', type: 'string' },
    { name: 'connectionId', type: 'bytes32' },
  ],
};

/** The typed data of a user-signed action, whose first member is always the chain. */
const userTypes = (action: string, members: { [name: string]: string }): StructTypes => ({
  [`HyperliquidTransaction:${action}`]: Object.entries({ hyperliquidChain: 'string', ...members }).map(
    ([name, type]) => ({ name, type }),
  ),
});

/**
 * The two kinds of signature. L1 actions are hashed as MessagePack, so the order of their members counts; what moves
 * money out or grants a right is signed as readable typed data.
 */
export class HyperliquidSigning extends HyperliquidCore {
  hashMessage(message: Uint8Array): string {
    return this.ethHash(message);
  }

  /**
   * The last 64 digits are taken of both hash and key, which drops a "0x" prefix where there is
   * one: 66 characters become 64.
   */
  signHash(hash: string, privateKey: Str): Signature {
    const key = this.requirePrivateKey(privateKey);
    const { r, s, v } = this.signWithKey(() => this.ecdsa(hash.slice(-64), key.slice(-64), this.secp256k1));
    return { r: `0x${r}`, s: `0x${s}`, v: 27 + v };
  }

  signMessage(message: Uint8Array, privateKey: Str): Signature {
    return this.signHash(this.hashMessage(message), privateKey);
  }

  /**
   * The bytes are the packed action, 8 of nonce, then a 0, or a 1 and the 20 of the address, and
   * with an expiry a further 0 and 8 bytes. Without account and expiry, 9 bytes follow the action;
   * with both, 38.
   */
  actionHash(action: Dict, vaultAddress: Str, nonce: number, expiresAfter?: Int): Uint8Array {
    // An address with "0x" has 42 characters and is refused, as is an empty string; only undefined
    // means the user's own account.
    if (vaultAddress !== undefined && !/^[\da-f]{40}$/i.test(vaultAddress)) {
      throw new InvalidAddress(`${this.id} a vault or sub-account address has 40 hexadecimal digits`);
    }
    const bytes = this.binaryConcat(
      this.packb(action),
      this.numberToBE(nonce, 8),
      this.base16ToBinary(vaultAddress === undefined ? '00' : `01${vaultAddress}`),
      ...(expiresAfter === undefined ? [] : [Uint8Array.of(0), this.numberToBE(expiresAfter, 8)]),
    );
    return this.hash(bytes, this.keccak256, 'binary');
  }

  constructPhantomAgent(hash: Uint8Array, isTestnet = true) {
    return { source: isTestnet ? 'b' : 'a', connectionId: hash };
  }

  signL1Action(action: Dict, nonce: number, vaultAddress?: Str, expiresAfter?: Int): Signature {
    const hash = this.actionHash(action, vaultAddress, nonce, expiresAfter);
    // The network is signed through `source`, so a signature for one does not fit the other. Any
    // `sandboxMode` but true signs for the main network.
    const agent = this.constructPhantomAgent(hash, this.options.sandboxMode === true);
    return this.signTypedData('Exchange', 1337, agentTypes, agent);
  }

  signUserSignedAction(types: StructTypes, message: Dict): Signature {
    return this.signTypedData('HyperliquidSignTransaction', USER_CHAIN_ID, types, message);
  }

  private signTypedData(
    name: string,
    chainId: number | string,
    types: StructTypes,
    message: Dict,
  ): Signature {
    // L1 actions and user-signed ones differ in domain name and chain, which keeps a signature of
    // one kind from serving as the other.
    const domain = { name, version: '1', chainId, verifyingContract: this.options.zeroAddress };
    return this.signMessage(this.ethEncodeStructuredData(domain, types, message), this.privateKey);
  }

  buildApproveBuilderFeeSig(message: Dict): Signature {
    const members = { maxFeeRate: 'string', builder: 'address', nonce: 'uint64' };
    return this.signUserSignedAction(userTypes('ApproveBuilderFee', members), message);
  }

  buildUserAbstractionSig(message: Dict): Signature {
    const members = { user: 'address', abstraction: 'string', nonce: 'uint64' };
    return this.signUserSignedAction(userTypes('UserSetAbstraction', members), message);
  }

  buildUserDexAbstractionSig(message: Dict): Signature {
    const members = { user: 'address', enabled: 'bool', nonce: 'uint64' };
    return this.signUserSignedAction(userTypes('UserDexAbstraction', members), message);
  }

  /**
   * `amount` is signed as text, so "10" and "10.0" give different signatures.
   */
  buildUsdClassSendSig(message: Dict): Signature {
    const members = { amount: 'string', toPerp: 'bool', nonce: 'uint64' };
    return this.signUserSignedAction(userTypes('UsdClassTransfer', members), message);
  }

  /**
   * The moment is called `time` here, not `nonce`, and the message must hold it under that name.
   */
  buildWithdrawSig(message: Dict): Signature {
    const members = { destination: 'string', amount: 'string', time: 'uint64' };
    return this.signUserSignedAction(userTypes('Withdraw', members), message);
  }

  /**
   * The members equal those of a withdrawal; the type name alone sets the two signatures apart.
   */
  buildUsdSendSig(message: Dict): Signature {
    const members = { destination: 'string', amount: 'string', time: 'uint64' };
    return this.signUserSignedAction(userTypes('UsdSend', members), message);
  }

  protected termsOfAction(methodName: string, params: Dict): ActionTerms {
    const [vaultAddress] = this.handleVaultAddress(methodName, params);
    return { vaultAddress, expiresAfter: this.safeInteger(params, 'expiresAfter') };
  }

  /**
   * A nonce is drawn when none is given, once, so that hash and body share it.
   */
  protected l1Request(
    action: Dict,
    { nonce = this.nextNonce(), vaultAddress, expiresAfter }: Partial<SignedAction> = {},
  ): SignedAction {
    const signature = this.signL1Action(action, nonce, vaultAddress, expiresAfter);
    return { action, nonce, signature, vaultAddress, expiresAfter };
  }

  /** The action is its own typed message: members that the type does not name are not signed. */
  protected userRequest(members: Dict, nonce: number, sign: (message: Dict) => Signature): SignedAction {
    const action = {
      hyperliquidChain: this.options.sandboxMode === true ? 'Testnet' : 'Mainnet',
      signatureChainId: USER_CHAIN_ID,
      ...members,
    };
    // The outer nonce is not signed; a `nonce` or `time` in the members is, where the type names
    // it.
    return { action, nonce, signature: sign(action) };
  }
}
