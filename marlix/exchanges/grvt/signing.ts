/*
 * Signs requests as EIP-712 typed data. A caller builds the request with `defaultSignature` inside
 * it, and `createSignedRequest` picks the struct by type name, reads the message from the request,
 * hashes and signs it, and writes the result into that same signature. Decimal amounts stay text
 * in the request but become whole numbers in the message. Names, order and types of the struct
 * members all enter the hash, so any change to them changes every signature of that type.
 */
import type { StructTypes } from '../../base/chains/ethereum.ts';
import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Str } from '../../base/records.ts';
import { GrvtCore } from './core.ts';

/** Transfers and withdrawals of every currency are signed in millionths. */
export const TOKEN_DECIMALS = 6;
/**
 * Limit prices are signed in billionths: '1.5' becomes 1500000000.
 */
const PRICE_DECIMALS = 9;

/**
 * The request names the time in force in words, whereas the signed message holds these numbers.
 */
const timeInForceNumbers = {
  GOOD_TILL_TIME: 1,
  ALL_OR_NONE: 2,
  IMMEDIATE_OR_CANCEL: 3,
  FILL_OR_KILL: 4,
  RETAIL_PRICE_IMPROVEMENT: 5,
};

type Members = { [name: string]: string };

/**
 * The list keeps the order in which the members are written, and EIP-712 hashes them in that
 * order. Sorting the objects below would yield different signatures.
 */
const struct = (members: Members) => Object.entries(members).map(([name, type]) => ({ name, type }));
/**
 * Puts `nonce` and `expiration` behind the other members, the builder's included.
 */
const expiring = (members: Members) => struct({ ...members, nonce: 'uint32', expiration: 'int64' });

const orderMembers = {
  subAccountID: 'uint64',
  isMarket: 'bool',
  timeInForce: 'uint8',
  postOnly: 'bool',
  reduceOnly: 'bool',
  legs: 'OrderLeg[]',
};
/**
 * A nested struct without nonce or expiration of its own. Both order types must list it, since
 * their `legs` refer to it by name.
 */
const OrderLeg = struct({
  assetID: 'uint256',
  contractSize: 'uint64',
  limitPrice: 'uint64',
  isBuyingContract: 'bool',
});
const tokenMembers = { tokenCurrency: 'uint8', numTokens: 'uint64' };

/**
 * The outer keys are what callers pass as the type name; the inner ones are the struct names that
 * get hashed.
 */
const definitions = {
  EIP712_ORDER_TYPE: { Order: expiring(orderMembers), OrderLeg },
  EIP712_ORDER_WITH_BUILDER_TYPE: {
    OrderWithBuilderFee: expiring({ ...orderMembers, builder: 'address', builderFee: 'uint32' }),
    OrderLeg,
  },
  EIP712_TRANSFER_TYPE: {
    Transfer: expiring({
      fromAccount: 'address',
      fromSubAccount: 'uint64',
      toAccount: 'address',
      toSubAccount: 'uint64',
      ...tokenMembers,
    }),
  },
  EIP712_WITHDRAWAL_TYPE: {
    Withdrawal: expiring({ fromAccount: 'address', toEthAddress: 'address', ...tokenMembers }),
  },
  EIP712_BUILDER_APPROVAL_TYPE: {
    AuthorizeBuilder: expiring({
      mainAccountID: 'address',
      builderAccountID: 'address',
      maxFutureFeeRate: 'uint32',
      maxSpotFeeRate: 'uint32',
    }),
  },
  EIP712_WALLETLOGIN_TYPE: { WalletLogin: expiring({ signer: 'address' }) },
};

type TypeName = keyof typeof definitions;

/** Signs requests as typed data. Each message is read from the finished request, so the two cannot differ. */
export class GrvtSigning extends GrvtCore {
  eipDefinitions(): { [Name in TypeName]: StructTypes } {
    return definitions;
  }

  eipDomainData() {
    // The domain is part of the hash, so a signature made for the sandbox chain does not hold on
    // the main one.
    return { name: 'GRVT Exchange', version: '0', chainId: this.isSandboxModeEnabled ? 326 : 325 };
  }

  /** The member `signature` of a request, for `createSignedRequest` to fill. */
  defaultSignature(lifetimeSeconds = 30): Dict {
    // The option `expirationSeconds` wins over the argument, which serves as its default.
    const lifetimeMs = this.safeInteger(this.options, 'expirationSeconds', lifetimeSeconds) * 1000;
    // `expiration` is in nanoseconds: 1,700,000,000,000 ms plus 30 s gives 1700000030000000000.
    // `createSignedRequest` later fills in the signer, `r`, `s` and `v`.
    return {
      signer: '',
      r: '',
      s: '',
      v: 0,
      expiration: this.scaledInteger(this.milliseconds() + lifetimeMs, 6),
      nonce: this.nextNonce(),
      chain_id: String(this.eipDomainData().chainId),
    };
  }

  usesPrivateKey(): boolean {
    // With both set it would be unclear which key signs, so neither is preferred.
    if (this.privateKey && this.apiKey) {
      throw new ExchangeError('You should provide either "privateKey" or "apikey & secret"');
    }
    return Boolean(this.privateKey);
  }

  /**
   * Changes the given request and returns the same object. Fields that enter the message must not
   * be altered afterwards, or the signature no longer fits. The currency matters for transfers and
   * withdrawals alone, and `signer` replaces the address derived from the key.
   */
  createSignedRequest(request: Dict, typeName: TypeName, currency?: Currency, signer?: Str): Dict {
    // Taken from the request's own signature, so the values signed are the ones sent.
    const { nonce, expiration } = request.signature;
    const message = { ...this.eipMessage(request, typeName, currency), nonce, expiration };
    const data = this.ethEncodeStructuredData(this.eipDomainData(), this.eipDefinitions()[typeName], message);
    const key = this.usesPrivateKey() ? this.privateKey : this.secret;
    const { r, s, v } = this.signWithKey(() => this.ethSignHashInParts(this.ethHash(data), key));
    Object.assign(request.signature, {
      signer: signer ?? this.ethGetAddressFromPrivateKey(key),
      r: this.formatSignatureRS(r),
      s: this.formatSignatureRS(s),
      v,
    });
    return request;
  }

  private eipMessage(request: Dict, typeName: TypeName, currency?: Currency): Dict {
    switch (typeName) {
      case 'EIP712_WALLETLOGIN_TYPE':
        return { signer: request.address };
      case 'EIP712_BUILDER_APPROVAL_TYPE':
        return {
          mainAccountID: request.main_account_id,
          builderAccountID: request.builder_account_id,
          maxFutureFeeRate: this.signedRate(request.max_futures_fee_rate),
          maxSpotFeeRate: this.signedRate(request.max_spot_fee_rate),
        };
      case 'EIP712_TRANSFER_TYPE':
      case 'EIP712_WITHDRAWAL_TYPE':
        // One mapping serves both types. A withdrawal has no sub-accounts and a transfer no
        // `toEthAddress`; such members are absent from the type's definition. An amount of '2.5'
        // is signed as 2500000.
        return {
          fromAccount: request.from_account_id,
          fromSubAccount: request.from_sub_account_id,
          toAccount: request.to_account_id,
          toSubAccount: request.to_sub_account_id,
          toEthAddress: request.to_eth_address,
          tokenCurrency: currency?.numericId,
          numTokens: this.scaledInteger(request.num_tokens, TOKEN_DECIMALS),
        };
      // Both order types end up here. A plain order leaves the builder members undefined, and its
      // struct does not list them.
      default:
        return this.eipMessageForOrder(request);
    }
  }

  eipMessageForOrder(order: Dict): Dict {
    const legs = this.safeRecords(order, 'legs').map((leg) => {
      const market = this.market(leg.instrument);
      // Sizes are scaled by the market's own precision: with '0.001' there are three decimals, and
      // a size of '0.25' is signed as 250.
      const sizeDecimals = this.precisionFromString(this.safeString(market.precision, 'base'));
      // A leg without a limit price is signed with price 0.
      return {
        assetID: this.safeString(market.info, 'instrument_hash'),
        contractSize: sizeDecimals === undefined ? undefined : this.scaledInteger(leg.size, sizeDecimals),
        limitPrice: this.scaledInteger(leg.limit_price, PRICE_DECIMALS) ?? 0,
        isBuyingContract: leg.is_buying_asset,
      };
    });
    return {
      subAccountID: order.sub_account_id,
      isMarket: order.is_market,
      timeInForce: this.timeInForceToInt(order.time_in_force),
      postOnly: order.post_only,
      reduceOnly: order.reduce_only,
      legs,
      builder: order.builder,
      builderFee: this.signedRate(order.builder_fee),
    };
  }

  timeInForceToInt(timeInForce: string): number {
    // A name that is not in the table gives 0.
    return this.safeInteger(timeInForceNumbers, timeInForce, 0);
  }

  feeAmountMultiplier(): number {
    return 10000;
  }

  private signedRate(rate: Str): Str {
    // Rates are signed in ten-thousandths, so '0.0001' becomes 1.
    return this.scaledInteger(Precise.stringMul(rate, String(this.feeAmountMultiplier())), 0);
  }

  formatSignatureRS(hex: string): string {
    // Restores leading zeros, as each half must have 64 hex digits (32 bytes). The input must come
    // without `0x`, or the prefix would end up behind the padding.
    return `0x${hex.padStart(64, '0')}`;
  }

  convertToBigIntCustom(text: string): bigint {
    return this.convertToBigInt(text);
  }
}
