import { base64ToBinary } from '../support/encoding.ts';

const BLOCKS = /-----BEGIN ([A-Z0-9 ]+)-----([A-Za-z0-9+/=\s]+)-----END \1-----/g;

/**
 * The first PEM block with one of the labels. Keys are pasted from JSON files and one-line fields, so line breaks may
 * be missing or be written as "\n".
 */
export function readPem(text: string, ...labels: string[]): { label: string; der: Uint8Array } {
  for (const [, label = '', body = ''] of text.replace(/\\[rn]/g, '\n').matchAll(BLOCKS)) {
    if (labels.includes(label)) return { label, der: base64ToBinary(body) };
  }
  throw new Error('Unsupported key format');
}

/** The contents of the DER values that stand in a row in `bytes`. */
export function readDer(bytes: Uint8Array): Uint8Array[] {
  const contents: Uint8Array[] = [];
  let offset = 0;
  const next = () => bytes[offset++] ?? Infinity;
  while (offset < bytes.length) {
    offset++;
    let length = next();
    if (length >= 0x80) {
      let sizeBytes = length - 0x80;
      for (length = 0; sizeBytes > 0 && length <= bytes.length; sizeBytes--) length = length * 256 + next();
    }
    if (offset + length > bytes.length) throw new Error('Unsupported key format');
    contents.push(bytes.subarray(offset, offset + length));
    offset += length;
  }
  return contents;
}
