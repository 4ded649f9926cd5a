import { FIELD_ORDER } from '../../base/chains/starknet.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict } from '../../base/records.ts';
import { ExtendedMarketData } from './marketData.ts';

type Felt = string | number | bigint;

const domainType =
  '"StarknetDomain"("name":"shortstring","version":"shortstring","chainId":"shortstring","revision":"shortstring")';
const orderType =
  '"Order"("position_id":"felt","base_asset_id":"AssetId","base_amount":"i64","quote_asset_id":"AssetId","quote_amount":"i64","fee_asset_id":"AssetId","fee_amount":"u64","expiration":"Timestamp","salt":"felt")';
const withdrawalType =
  '"Withdrawal"("recipient":"felt","position_id":"PositionId","collateral_id":"AssetId","amount":"u64","expiration":"Timestamp","salt":"felt")';
const transferType =
  '"Transfer"("sender_position_id":"PositionId","receiver_position_id":"PositionId","asset_id":"AssetId","amount":"u64","expiration":"Timestamp","salt":"felt")';
/** They follow every type above but the domain, whether it uses all three or not. */
const referencedTypes = '"PositionId"("value":"u32")"AssetId"("value":"felt")"Timestamp"("seconds":"u64")';

/**
 * What moves value carries a settlement: Starknet typed data of revision 1, signed with the Stark key. These members
 * work once `loadStarknet` has finished.
 */
export class ExtendedSigning extends ExtendedMarketData {
  getExtendedDomainHash(): bigint {
    const ofAddress = this.urls.api.rest.includes('sepolia') ? 'SN_SEPOLIA' : 'SN_MAIN';
    const chainId = this.safeText(this.options, 'chainId') ?? ofAddress;
    const texts = ['Perpetuals', 'v0', chainId].map((text) => this.getExtendedStringToFelt(text));
    return this.convertToBigInt(this.structHash(domainType, [...texts, 1]));
  }

  getExtendedOrderMsgHash(settlement: Dict): string {
    return this.messageHash(orderType, settlement.starkKey, [
      settlement.collateralPosition,
      settlement.baseAssetId,
      this.getExtendedEncodeI64(settlement.baseAmount),
      settlement.quoteAssetId,
      this.getExtendedEncodeI64(settlement.quoteAmount),
      settlement.feeAssetId,
      settlement.feeAmount,
      settlement.expiration ?? settlement.expirationTimestamp,
      settlement.salt ?? settlement.nonce,
    ]);
  }

  getExtendedWithdrawalMsgHash(settlement: Dict, publicKey: string): string {
    return this.messageHash(withdrawalType, publicKey, [
      settlement.recipient,
      settlement.positionId,
      settlement.collateralId,
      settlement.amount,
      settlement.expiration?.seconds,
      settlement.salt,
    ]);
  }

  getExtendedTransferMsgHash(settlement: Dict): string {
    return this.messageHash(transferType, settlement.senderPublicKey, [
      settlement.senderPositionId,
      settlement.receiverPositionId,
      settlement.assetId,
      settlement.amount,
      settlement.expirationTimestamp,
      settlement.nonce,
    ]);
  }

  /** A member whose type is a struct counts with its one plain value, not with a hash of its own. */
  private messageHash(type: string, publicKey: Felt, values: Felt[]): string {
    return this.extendedStarknetComputePoseidonHashOnElements([
      this.getExtendedStringToFelt('StarkNet Message'),
      this.getExtendedDomainHash(),
      publicKey,
      // Only the amounts of an order have a sign, and they are encoded already.
      this.structHash(
        type + referencedTypes,
        values.map((value) => this.integerWithin(value, 256)),
      ),
    ]);
  }

  private structHash(type: string, values: Felt[]): string {
    const selector = this.extendedStarknetGetSelectorFromName(type);
    return this.extendedStarknetComputePoseidonHashOnElements([selector, ...values]);
  }

  protected signatureOf(hash: string): { r: string; s: string } {
    const [r, s] = JSON.parse(this.signWithKey(() => this.extendedStarknetSign(hash, this.privateKey)));
    return { r: this.getExtendedSignatureHex(r), s: this.getExtendedSignatureHex(s) };
  }

  getExtendedSignatureHex(value: string | number): string {
    const text = this.numberToString(value);
    return text.startsWith('0x') ? text : `0x${this.intToBase16(text)}`;
  }

  getExtendedStringToFelt(text: string): bigint {
    return this.convertToBigInt(this.stringToBase16(text));
  }

  getExtendedEncodeI64(value: Felt): bigint {
    const integer = this.integerWithin(value, 64, true);
    return integer < 0n ? FIELD_ORDER + integer : integer;
  }

  /** The amount in whole Stark units, of which `resolution` make one. */
  getExtendedStarkAmount(amount: string, resolution: string | number, roundingUp = false): string {
    const exact = Precise.stringMul(amount, this.numberToString(resolution));
    const whole = this.scaledInteger(exact, 0);
    return roundingUp && Precise.stringGt(exact, whole) ? Precise.stringAdd(whole, '1') : whole;
  }

  /** The second at which a settlement ends: so many after the given time. */
  protected expirationAfter(timeMs: number, seconds: number): number {
    return Math.ceil(timeMs / 1000) + seconds;
  }
}
