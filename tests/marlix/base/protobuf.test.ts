/*
 * Takes protobuf messages between bytes, message objects and plain records. Three nested types are
 * declared once and shared: a Frame holds Deals or a single Deal in one one-of, and Deals holds a
 * list of Deal. One frame, given both as hexadecimal digits and as a record, serves decoding and
 * encoding, so the two directions have to agree. Short hand-made inputs cover merging, malformed
 * bytes, defaults and conversion.
 */
import { expect, test } from 'vitest';
import { MessageType } from '../../../marlix/base/protobuf/messageType.ts';
import { Reader } from '../../../marlix/base/protobuf/reader.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { base16ToBinary, binaryToBase16 } from '../../../marlix/base/support/encoding.ts';

const Deal = new MessageType('Deal', [
  ['price', 1, 'string'],
  ['side', 3, 'int32'],
  ['time', 4, 'int64'],
  ['isMaker', 5, 'bool'],
]);
const Deals = new MessageType('Deals', [
  ['event', 1, 'string'],
  ['deals', 2, Deal, 'repeated'],
]);
/**
 * A key on the wire is the number times eight plus the wire type. For 301 with type 2 that is
 * 2410, which needs two bytes, ea12; 302 gives f212. These members stand before symbol here, so
 * the order of declaration differs from that of the numbers.
 */
const Frame = new MessageType('Frame', [
  ['channel', 1, 'string'],
  ['deals', 301, Deals, 'oneof body'],
  ['deal', 302, Deal, 'oneof body'],
  ['symbol', 3, 'string', 'optional'],
  ['sendTime', 6, 'int64', 'optional'],
  ['ids', 7, 'uint64', 'repeated'],
  ['tag', 8, 'fixed32', 'optional'],
  ['data', 9, 'bytes', 'optional'],
]);

const bytesOf = (digits: string) => base16ToBinary(digits.replaceAll(' ', ''));

// As protobufjs writes it.
const wholeFrame =
  '0a02c3bc1a003000ea124f0a1e612074657874206f66206d6f7265207468616e203234206c657474657273121e0a0839333232302e303118ffffffffffffffffff0120bba9d9d0c4322800120d20ffffffffffffffefff012801';
/**
 * The side of -1 takes ten bytes on the wire, because a negative int32 is extended to 64 bits. The
 * second time is -(2^53 + 1), which a JavaScript number cannot hold exactly, hence the text.
 */
const wholeRecord = {
  channel: 'ü',
  symbol: '',
  sendTime: '0',
  deals: {
    deals: [
      { price: '93220.01', side: -1, time: '1736409765051', isMaker: false },
      { time: '-9007199254740993', isMaker: true },
    ],
    event: 'a text of more than 24 letters',
  },
};

// Frame declares no number 2, so the keys 10 to 15 must be skipped by wire type, a group together
// with what is nested in it. Of two one-of members the last stays; the same member twice is
// merged, which appends the deals and replaces the event. A fixed32 has its low byte first:
// 010000ff is 0xff000001, or 4278190081.
test.each<[name: string, digits: string, record: Dict]>([
  ['present defaults and exact 64-bit values', wholeFrame, wholeRecord],
  ['no bytes', '', {}],
  [
    'unknown fields of every wire type',
    '1001 110102030405060708 120141 13 0801 1b1c 14 1501020304 0a0161',
    { channel: 'a' },
  ],
  ['a field of the wrong wire type', '0801 3201ff 1a0161', { symbol: 'a' }],
  ['a scalar again, out of order', '1a0161 0a0162 1a0163', { channel: 'b', symbol: 'c' }],
  ['two members of a one-of', 'f212021801 ea1200', { deals: {} }],
  [
    'a member again',
    'ea12070a016112021801 ea12070a016212021802',
    { deals: { deals: [{ side: 1 }, { side: 2 }], event: 'b' } },
  ],
  [
    'numbers packed and one by one, fixed32 and bytes',
    '3a0b01ffffffffffffffffff01 3802 45010000ff 4a02beef',
    { ids: ['1', '18446744073709551615', '2'], tag: 4278190081, data: 'vu8=' },
  ],
])('decoding %s', (_name, digits, record) => {
  // As text, so that the order of the members counts too.
  expect(JSON.stringify(Frame.decodeToJSON(bytesOf(digits)))).toBe(JSON.stringify(record));
  expect(JSON.stringify(Frame.toJSON(Frame.decode(bytesOf(digits))))).toBe(JSON.stringify(record));
});

// The text in the sub-message claims two bytes that do exist in the frame, but behind the end of
// the sub-message, so the inner limit must hold.
test.each([
  ['a cut key', 'ea'],
  ['a cut number', '3080'],
  ['a number without end', `30${'80'.repeat(10)}00`],
  ['a length past the end', '0a0561'],
  ['a text past the end of its sub-message', 'f212020a02 1001'],
  ['an open group', '130801'],
  ['the end of no group', '14'],
  ['wire type 7', '17'],
])('%s is malformed', (_name, digits) => {
  expect(() => Frame.decodeToJSON(bytesOf(digits))).toThrow('malformed protobuf message');
});

test('encoding writes what is present, in the order of the numbers', () => {
  const message = Frame.fromObject({ ...wholeRecord, deal: null, ids: [] });
  expect(Frame.fromObject(message)).toBe(message);
  expect(binaryToBase16(Frame.encode(message).finish())).toBe(wholeFrame);

  // The second call appends to the writer of the first. Each message carries its length, which
  // lets the reader take one after the other.
  const writer = Deal.encodeDelimited({ side: 1 });
  const reader = new Reader(Deal.encodeDelimited({ time: { low: -1, high: -1 } }, writer).finish());
  expect([Deal.decodeDelimited(reader).side, Deal.decodeDelimited(reader).time]).toEqual([1, -1n]);
  // The key 0x0c ends the message, so the side of 2 behind it is not read.
  expect({ ...Deal.decode(bytesOf('1801 0c 1802'), undefined, 0x0c) }).toEqual({ side: 1 });
});

test('a message reports the defaults of absent fields, and the member of its one-of', () => {
  const message = Frame.create({ deals: {}, deal: { time: 5n }, symbol: null, sendTime: 7n });
  expect([message.channel, message.symbol, message.ids, message.body]).toEqual(['', undefined, [], 'deals']);
  // Choosing a member clears the other one, so deals is missing from the objects below.
  message.body = 'deal';
  expect(Frame.toObject(message)).toEqual({ sendTime: 7n, deal: { time: 5n } });
  expect(Frame.toObject(message, { arrays: true, oneofs: true, longs: 'number' })).toEqual({
    ids: [],
    sendTime: 7,
    _sendTime: 'sendTime',
    deal: { time: 5 },
    body: 'deal',
  });
  expect(Frame.toObject(Frame.create({ deal: {} }), { defaults: true, longs: 'text' })).toEqual({
    ids: [],
    channel: '',
    deal: { price: '', side: 0, time: '0', isMaker: false },
  });
  expect(Frame.getTypeUrl()).toBe('type.googleapis.com/Frame');
});

// The fault is told with its path, without positions in arrays. Where symbol and deal are both
// wrong, deal is named, which is declared first.
test.each<[record: unknown, fault: string | undefined]>([
  [{ channel: '', symbol: null, sendTime: { low: 1, high: 0 }, deal: { time: 1 } }, undefined],
  ['text', 'object expected'],
  [{ symbol: 1, deal: { side: 1.5 } }, 'deal.side: integer expected'],
  [{ sendTime: '1' }, 'sendTime: integer or 64-bit integer expected'],
  [{ deals: { deals: {} } }, 'deals.deals: array expected'],
  [{ deals: { deals: [{}, { isMaker: 1 }] } }, 'deals.deals.isMaker: boolean expected'],
  [{ deals: {}, deal: {} }, 'body: multiple values'],
])('verifying %j', (record, fault) => {
  expect(Frame.verify(record)).toBe(fault);
});

test('a record is converted field by field', () => {
  // Integers wrap: 2^32 + 1.5 loses its fraction and becomes 1 in 32 bits, and 2^64 - 1 has all
  // bits set, which is -1 as a signed number.
  const record = { price: 5, side: 2 ** 32 + 1.5, time: '18446744073709551615', isMaker: 1, other: 1 };
  expect({ ...Deal.fromObject(record) }).toEqual({ price: '5', side: 1, time: -1n, isMaker: true });
  expect(() => Frame.fromObject({ deal: 1 })).toThrow(new TypeError('.Frame.deal: object expected'));
  expect(() => Deals.fromObject({ deals: {} })).toThrow(new TypeError('.Deals.deals: array expected'));
});
