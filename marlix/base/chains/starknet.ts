import { keccak256 } from '../crypto/hash.ts';
import { BadRequest, NotSupported } from '../errors.ts';
import type { Dict, Str } from '../records.ts';
import { binaryToBase16, encode, integerWithin } from '../support/encoding.ts';
import { EthereumExchange, type StructTypes } from './ethereum.ts';

type StarkCurve = typeof import('@scure/starknet');

/** Hexadecimal texts; the private key has no "0x". */
export interface StarkAccount {
  privateKey: string;
  publicKey: string;
  address: string;
}

const ADDRESS_BOUND = 2n ** 251n - 256n;
export const FIELD_ORDER = 2n ** 251n + 17n * 2n ** 192n + 1n;

const domainMembers = ['name', 'chainId', 'version'].map((name) => ({ name, type: 'felt' }));

/** An exchange that settles on Starknet. Its hooks work once `loadStarknet` has finished. */
export class StarknetExchange extends EthereumExchange {
  #curve: StarkCurve | undefined;

  /** The package works out its tables as it loads, which only those who sign should wait for. */
  async loadStarknet(): Promise<void> {
    this.#curve ??= await import('@scure/starknet');
  }

  /** The hash of typed data (revision 0) for an account. The message is one struct of felts. */
  starknetEncodeStructuredData(
    domain: Dict,
    messageTypes: StructTypes,
    messageData: Dict,
    accountAddress: string,
  ): string {
    const [primary, ...others] = Object.entries(messageTypes);
    if (primary === undefined || others.length > 0) {
      throw new NotSupported(`${this.id} starknetEncodeStructuredData only support single type`);
    }
    return this.pedersenHash([
      'StarkNet Message',
      this.starknetStructHash('StarkNetDomain', domainMembers, domain),
      accountAddress,
      this.starknetStructHash(...primary, messageData),
    ]);
  }

  /** The JSON text of `[r, s]`, both in decimal digits. */
  starknetSign(hash: string, privateKey: Str): string {
    const { r, s } = this.starkCurve().sign(hash, this.requirePrivateKey(privateKey));
    return JSON.stringify([String(r), String(s)]);
  }

  extendedStarknetSign(hash: string, privateKey: Str): string {
    return this.starknetSign(hash, privateKey);
  }

  extendedStarknetGetSelectorFromName(name: string): string {
    return hexOf(BigInt.asUintN(250, integerOf(keccak256(encode(name)))));
  }

  /** A negative element counts back from the order of the field, as a signed amount does. */
  extendedStarknetComputePoseidonHashOnElements(elements: readonly (string | number | bigint)[]): string {
    const felts = elements.map((element) => {
      const integer = integerWithin(element, 256, true);
      return feltOf(integer < 0n ? integer + FIELD_ORDER : integer);
    });
    return hexOf(this.starkCurve().poseidonHashMany(felts));
  }

  /** The keys ground from an Ethereum signature, and the address of the account contract that they own. */
  retrieveStarkAccount(
    ethereumSignature: string,
    accountClassHash: string,
    accountProxyClassHash: string,
  ): StarkAccount {
    const privateKey = this.keepSecret(this.starkCurve().ethSigToPrivate(ethereumSignature));
    const publicKey = this.starkCurve().getStarkKey(privateKey);
    const [deployer, salt, guardian] = [0, publicKey, 0];
    const calldata = [publicKey, guardian];
    const selector = this.extendedStarknetGetSelectorFromName('initialize');
    const constructorData = this.pedersenHash([accountClassHash, selector, calldata.length, ...calldata]);
    const deployment = ['STARKNET_CONTRACT_ADDRESS', deployer, salt, accountProxyClassHash, constructorData];
    return { privateKey, publicKey, address: hexOf(BigInt(this.pedersenHash(deployment)) % ADDRESS_BOUND) };
  }

  private starknetStructHash(struct: string, members: StructTypes[string], values: Dict): string {
    for (const { name, type } of members) {
      if (type !== 'felt') throw new NotSupported(`${this.id} cannot sign a member of the type ${type}`);
      if (!this.valueIsDefined(values[name]))
        throw new BadRequest(`${this.id} ${struct} has no value for "${name}"`);
    }
    const declaration = `${struct}(${members.map(({ name, type }) => `${name}:${type}`).join(',')})`;
    const typeHash = this.extendedStarknetGetSelectorFromName(declaration);
    return this.pedersenHash([typeHash, ...members.map(({ name }) => values[name])]);
  }

  private pedersenHash(values: unknown[]): string {
    return this.starkCurve().computeHashOnElements(values.map(feltOf)) as string;
  }

  private starkCurve(): StarkCurve {
    if (this.#curve === undefined)
      throw new NotSupported(`${this.id} requires loadStarknet() before it can sign`);
    return this.#curve;
  }
}

/** Decimal and "0x" texts count by their value, other texts as short strings. */
function feltOf(value: unknown): bigint {
  if (typeof value === 'string' && !/^(-?\d+|0x[\da-f]+)$/i.test(value)) {
    if (!/^\p{ASCII}{0,31}$/u.test(value)) throw new BadRequest(`"${value}" is no short string of Starknet`);
    return integerOf(encode(value));
  }
  const felt = integerWithin(value, 256);
  if (felt >= FIELD_ORDER) throw new BadRequest(`${felt} is too large for a felt`);
  return felt;
}

const integerOf = (bytes: Uint8Array) => BigInt(`0x0${binaryToBase16(bytes)}`);
const hexOf = (felt: bigint) => `0x${felt.toString(16)}`;
