/*
 * Describes the messages of a dYdX transaction as protobuf types and turns plain records into
 * their bytes. Each type is built from the ones above it, so a nested type has to be declared
 * before its holder. A message first passes through `toAny`, which finds its type in the registry
 * and encodes its value. The result then sits in a larger record, such as a `TxBody`, which
 * `toBytes` encodes in turn. Both steps strip default values at every depth before encoding.
 */
import { NotSupported } from '../errors.ts';
import { MessageType } from '../protobuf/messageType.ts';
import type { Dict } from '../records.ts';

/** A message of a transaction, named by its type. */
export interface CosmosMessage {
  /**
   * Compared whole with the registry's URLs, so the leading slash counts, as in
   * "/cosmos.crypto.secp256k1.PubKey".
   */
  typeUrl: string;
  value: Dict;
}

/**
 * The mode 0 is a default and leaves no bytes: `{ single: { mode: 0 } }` is encoded as a
 * `ModeInfo` with an empty `single`.
 */
export const SignMode = { SIGN_MODE_UNSPECIFIED: 0, SIGN_MODE_DIRECT: 1 };

/**
 * `value` is bytes and not a nested record, so the inner message has to be encoded before the
 * outer one.
 */
const Any = new MessageType('google.protobuf.Any', [
  ['typeUrl', 1, 'string'],
  ['value', 2, 'bytes'],
]);
const Coin = new MessageType('cosmos.base.v1beta1.Coin', [
  ['denom', 1, 'string'],
  ['amount', 2, 'string'],
]);
const Fee = new MessageType('cosmos.tx.v1beta1.Fee', [
  ['amount', 1, Coin, 'repeated'],
  ['gasLimit', 2, 'uint64'],
  ['payer', 3, 'string'],
  ['granter', 4, 'string'],
]);
const Single = new MessageType('cosmos.tx.v1beta1.ModeInfo.Single', [['mode', 1, 'enum']]);
const ModeInfo = new MessageType('cosmos.tx.v1beta1.ModeInfo', [['single', 1, Single]]);
const SignerInfo = new MessageType('cosmos.tx.v1beta1.SignerInfo', [
  ['publicKey', 1, Any],
  ['modeInfo', 2, ModeInfo],
  ['sequence', 3, 'uint64'],
]);
export const AuthInfo = new MessageType('cosmos.tx.v1beta1.AuthInfo', [
  ['signerInfos', 1, SignerInfo, 'repeated'],
  ['fee', 2, Fee],
]);
export const TxBody = new MessageType('cosmos.tx.v1beta1.TxBody', [
  ['messages', 1, Any, 'repeated'],
  ['memo', 2, 'string'],
  ['extensionOptions', 1023, Any, 'repeated'],
  ['nonCriticalExtensionOptions', 2047, Any, 'repeated'],
]);
/**
 * Has the same field numbers as `TxRaw`, but takes body and `authInfo` as records. It serves the
 * simulation, where no signature depends on the bytes.
 */
export const Tx = new MessageType('cosmos.tx.v1beta1.Tx', [
  ['body', 1, TxBody],
  ['authInfo', 2, AuthInfo],
  ['signatures', 3, 'bytes', 'repeated'],
]);
/**
 * Takes the two parts as the bytes that were signed. Encoding them afresh from records could
 * change them and so void the signature.
 */
export const TxRaw = new MessageType('cosmos.tx.v1beta1.TxRaw', [
  ['bodyBytes', 1, 'bytes'],
  ['authInfoBytes', 2, 'bytes'],
  ['signatures', 3, 'bytes', 'repeated'],
]);
export const SignDoc = new MessageType('cosmos.tx.v1beta1.SignDoc', [
  ['bodyBytes', 1, 'bytes'],
  ['authInfoBytes', 2, 'bytes'],
  ['chainId', 3, 'string'],
  ['accountNumber', 4, 'uint64'],
]);

const SubaccountId = new MessageType('dydxprotocol.subaccounts.SubaccountId', [
  ['owner', 1, 'string'],
  ['number', 2, 'uint32'],
]);
const OrderId = new MessageType('dydxprotocol.clob.OrderId', [
  ['subaccountId', 1, SubaccountId],
  ['clientId', 2, 'fixed32'],
  ['orderFlags', 3, 'uint32'],
  ['clobPairId', 4, 'uint32'],
]);
/**
 * The number, not the position or the name, identifies a field in the encoded bytes; hence the
 * step from 11 to 14 has to stay.
 */
const Order = new MessageType('dydxprotocol.clob.Order', [
  ['orderId', 1, OrderId],
  ['side', 2, 'enum'],
  ['quantums', 3, 'uint64'],
  ['subticks', 4, 'uint64'],
  ['goodTilBlock', 5, 'uint32'],
  ['goodTilBlockTime', 6, 'fixed32'],
  ['timeInForce', 7, 'enum'],
  ['reduceOnly', 8, 'bool'],
  ['clientMetadata', 9, 'uint32'],
  ['conditionType', 10, 'enum'],
  ['conditionalOrderTriggerSubticks', 11, 'uint64'],
  ['orderRouterAddress', 14, 'string'],
]);
/**
 * `clientIds` are varints here, while `clientId` in `OrderId` is a `fixed32` of four bytes. The
 * two kinds are not interchangeable.
 */
const OrderBatch = new MessageType('dydxprotocol.clob.OrderBatch', [
  ['clobPairId', 1, 'uint32'],
  ['clientIds', 2, 'uint32', 'repeated'],
]);
const Transfer = new MessageType('dydxprotocol.sending.Transfer', [
  ['sender', 1, SubaccountId],
  ['recipient', 2, SubaccountId],
  ['assetId', 3, 'uint32'],
  ['amount', 4, 'uint64'],
]);

/** The types that travel inside an `Any`. */
const registry = [
  new MessageType('cosmos.crypto.secp256k1.PubKey', [['key', 1, 'bytes']]),
  new MessageType('dydxprotocol.accountplus.TxExtension', [
    ['selectedAuthenticators', 1, 'uint64', 'repeated'],
  ]),
  new MessageType('dydxprotocol.clob.MsgPlaceOrder', [['order', 1, Order]]),
  new MessageType('dydxprotocol.clob.MsgCancelOrder', [
    ['orderId', 1, OrderId],
    ['goodTilBlock', 2, 'uint32'],
    ['goodTilBlockTime', 3, 'fixed32'],
  ]),
  new MessageType('dydxprotocol.clob.MsgBatchCancel', [
    ['subaccountId', 1, SubaccountId],
    ['shortTermCancels', 2, OrderBatch, 'repeated'],
    ['goodTilBlock', 3, 'uint32'],
  ]),
  new MessageType('dydxprotocol.sending.MsgCreateTransfer', [['transfer', 1, Transfer]]),
  new MessageType('dydxprotocol.sending.MsgDepositToSubaccount', [
    ['sender', 1, 'string'],
    ['recipient', 2, SubaccountId],
    ['assetId', 3, 'uint32'],
    ['quantums', 4, 'uint64'],
  ]),
  new MessageType('dydxprotocol.sending.MsgWithdrawFromSubaccount', [
    ['recipient', 1, 'string'],
    ['sender', 2, SubaccountId],
    ['assetId', 3, 'uint32'],
    ['quantums', 4, 'uint64'],
  ]),
];

/**
 * A type that is absent from the registry raises, so a new kind of message needs an entry there
 * first.
 */
export function toAny({ typeUrl, value }: CosmosMessage): Dict {
  const type = registry.find((known) => known.getTypeUrl('') === typeUrl);
  if (type === undefined) throw new NotSupported(`the message type ${typeUrl} is unknown`);
  return { typeUrl, value: toBytes(type, value) };
}

/** The canonical bytes, without fields that hold their default: a node checks the signature against those. */
export function toBytes(type: MessageType, record: Dict): Uint8Array {
  return type.encode(withoutDefaults(type, type.fromObject(record))).finish();
}

/**
 * Walks the declared fields, so a member that the type does not know is dropped. The record passed
 * in stays unchanged.
 */
function withoutDefaults({ fields }: MessageType, message: Dict): Dict {
  const kept: Dict = {};
  for (const { name, type, isRepeated } of fields) {
    const value = message[name];
    // Drops null, zero, false, empty text, empty bytes and empty lists. A nested record without
    // members is kept, since its presence is itself encoded.
    if (!value || value.length === 0) continue;
    const strip = (element: Dict) => (type ? withoutDefaults(type, element) : element);
    // Elements of a list are stripped but never removed: `signatures: [new Uint8Array()]` still
    // yields one empty signature.
    kept[name] = isRepeated ? value.map(strip) : strip(value);
  }
  return kept;
}
