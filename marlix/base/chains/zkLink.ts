/*
 * Turns loose order and transfer parameters into the numeric fields of zkLink and has a module
 * named in the options sign them. Both public methods build their fields before `zkLinkSignature`
 * runs, so a parameter that is refused raises before the module's file is touched. That method
 * loads the module, then calls the export named by `operation`. The loader hashes the file's
 * content and imports it only when the digest agrees.
 */
import { outsideCode } from '#platform';
import { hash, sha256 } from '../crypto/hash.ts';
import { ExchangeError, NotSupported } from '../errors.ts';
import { Exchange } from '../exchange.ts';
import { Precise } from '../precise.ts';
import type { Dict } from '../records.ts';
import { integerWithin } from '../support/encoding.ts';
import { loadOnce } from './loadOnce.ts';

/**
 * As a modulus it gives 0 to 4294967294: 4294967295 itself becomes 0.
 */
const MAX_UINT32 = 4294967295n;
const MAX_UINT64 = 18446744073709551615n;

/**
 * An exchange that signs on zkLink. The signing module is not shipped: the option `zkLinkModule` gives the `location`
 * of its file and the file's SHA-256 `digest`. It is one ES module that exports `signContract` and `signTransfer`.
 */
export class ZkLinkExchange extends Exchange {
  /** The signature of an order. */
  async getZKContractSignatureObj(seed: string, params: Dict): Promise<string> {
    const text = (name: string, allowedValues?: string[]) => {
      const value = this.safeString(params, name) || undefined;
      this.checkRequiredArgument('getZKContractSignatureObj', value, name, allowedValues);
      return value;
    };
    // The product is worked out on decimal text, so no digits are lost to floating point: '0.5'
    // becomes '500000000000000000'. It stays text because such amounts outgrow the exact integers
    // of a Number.
    const inWei = (name: string) => String(integerWithin(Precise.stringMul(text(name), '1e18'), 256));
    // A rate is counted in steps of 0.0001, with no decimals kept: '0.0006' gives 6.
    const inBasisPoints = (name: string) =>
      Number(new Precise(text(name)).div(new Precise('0.0001'), 0).integer);
    // An account id is reduced as a number, so 4294967300 becomes 5, while slot and nonce are
    // hashed first and may therefore be any text.
    return this.zkLinkSignature('signContract', seed, {
      accountId: Number(integerWithin(text('accountId'), 256) % MAX_UINT32),
      subAccountId: 0,
      slotId: Number((hashedInteger(text('slotId')) % MAX_UINT64) / MAX_UINT32),
      nonce: Number(hashedInteger(text('nonce')) % MAX_UINT32),
      pairId: Number(integerWithin(text('pairId'), 32)),
      size: inWei('size'),
      price: inWei('price'),
      isBuy: text('direction', ['BUY', 'SELL']) === 'BUY',
      makerFee: inBasisPoints('makerFeeRate'),
      takerFee: inBasisPoints('takerFeeRate'),
      hasSubsidy: false,
    });
  }

  /** The signature of a transfer. With `isContract` the nonce may be any text. */
  async getZKTransferSignatureObj(seed: string, params: Dict): Promise<string> {
    const text = (name: string) => this.safeString(params, name) || '0';
    // A Number holds integers exactly up to 53 bits, hence the bound.
    const integer = (name: string) => Number(integerWithin(text(name), 53));
    // An address gets no '0' as its default, unlike the other fields: a missing or empty one goes
    // to the check as undefined.
    const receiverAddress = this.safeString(params, 'receiverAddress') || undefined;
    this.checkRequiredArgument('getZKTransferSignatureObj', receiverAddress, 'receiverAddress');
    const isContract = this.safeBool(params, 'isContract');
    return this.zkLinkSignature('signTransfer', seed, {
      zkAccountId: integer('zkAccountId'),
      receiverAddress,
      subAccountId: integer('subAccountId'),
      receiverSubAccountId: integer('receiverSubAccountId'),
      tokenId: integer('tokenId'),
      fee: text('fee'),
      amount: text('amount'),
      nonce: isContract ? Number(hashedInteger(text('nonce')) % MAX_UINT32) : integer('nonce'),
      timestampSeconds: integer('timestampSeconds'),
    });
  }

  private async zkLinkSignature(operation: string, seed: string, fields: Dict): Promise<string> {
    const module = await this.loadZkLinkModule();
    // A missing export yields undefined here and ends in the same error as an empty signature.
    const signature = await module[operation]?.(seed, fields);
    if (typeof signature === 'string' && signature !== '') return signature;
    throw new ExchangeError(`${this.id} got no signature from ${operation}() of the zkLink module`);
  }

  private loadZkLinkModule(): Promise<Dict> {
    const location = this.safeString(this.options.zkLinkModule, 'location');
    const digest = this.safeStringLower(this.options.zkLinkModule, 'digest');
    const code = outsideCode;
    if (code === undefined) throw new NotSupported(`${this.id} can load the zkLink module only in Node`);
    if (!location || !digest) {
      throw new NotSupported(
        `${this.id} requires the option "zkLinkModule" to sign: the "location" of the zkLink module's file and its SHA-256 "digest"`,
      );
    }
    return loadOnce(`zkLink ${digest} ${location}`, async () => {
      const source = await code.read(location);
      // What was hashed is also what is imported; reading the location again could give other
      // content than the digest vouches for.
      if (hash(source, sha256) === digest) return code.importModule(source);
      throw new ExchangeError(
        `${this.id} did not run the zkLink module ${location}: it does not match its digest`,
      );
    });
  }
}

const hashedInteger = (text: string) => BigInt(`0x${hash(text, sha256)}`);
