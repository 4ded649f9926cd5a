let table: Uint32Array | undefined;

/** The checksum of a text's code units, each cut to its low byte; order books compare it, some as a signed number. */
export function crc32(text: string, signed = false): number {
  table ??= createTable();
  let register = -1;
  for (let index = 0; index < text.length; index++) {
    register = (register >>> 8) ^ (table[(register ^ text.charCodeAt(index)) & 0xff] ?? 0);
  }
  return signed ? ~register : ~register >>> 0;
}

/** Every code unit in hexadecimal digits, without padding. */
export function charCodesToHex(text: string): string {
  let digits = '';
  for (let index = 0; index < text.length; index++) digits += text.charCodeAt(index).toString(16);
  return digits;
}

function createTable(): Uint32Array {
  return Uint32Array.from({ length: 256 }, (_, index) => {
    let entry = index;
    for (let bit = 0; bit < 8; bit++) entry = (entry >>> 1) ^ (entry % 2 ? 0xedb88320 : 0);
    return entry;
  });
}
