import { gunzipSync, inflateRawSync } from '#platform';
import { quoteLongIntegers } from '../support/longIntegers.ts';

/** How an exchange sends its frames, and who hears of broken ones. */
export interface FrameFormat {
  /** Binary frames are gzip members. */
  gunzip: boolean;
  /** Binary frames are raw DEFLATE data. */
  inflate: boolean;
  /** Binary frames are text; otherwise they stay bytes. */
  decompressBinary: boolean;
  /** Reads the bytes that stay bytes. */
  decodeBytes?: ((bytes: Uint8Array) => unknown) | undefined;
  onBrokenJson(error: unknown): void;
}

const decoder = new TextDecoder();
const longMember = /":(\d{15,})(?=,)/g;

/** The value of a JSON frame; any other text, or bytes, as they came. */
export function decodeFrame(frame: string | Uint8Array, format: FrameFormat): unknown {
  const text = typeof frame === 'string' ? frame : readBytes(frame, format);
  if (typeof text !== 'string' || !isJson(text)) return text;
  try {
    return JSON.parse(hasManyDigits(text) ? quoteLongIntegers(text.replace(longMember, quoteMember)) : text);
  } catch (error) {
    format.onBrokenJson(error);
    return text;
  }
}

function readBytes(bytes: Uint8Array, { gunzip, inflate, decompressBinary, decodeBytes }: FrameFormat) {
  if (gunzip) return decoder.decode(gunzipSync(bytes));
  if (inflate) return decoder.decode(inflateRawSync(bytes));
  if (decompressBinary) return decoder.decode(bytes);
  return decodeBytes ? decodeBytes(bytes) : bytes;
}

const isJson = (text: string) => /^\s*[[{]/.test(text);

/** Whether 15 digits stand in a row. Most frames have none, and a pattern would look at each of their signs. */
function hasManyDigits(text: string): boolean {
  for (let end = 14; end < text.length;) {
    let other = end;
    while (other > end - 15 && isDigit(text.charCodeAt(other))) other--;
    if (other === end - 15) return true;
    end = other + 15;
  }
  return false;
}

const isDigit = (code: number) => code >= 48 && code <= 57;

/** Inside a text, the quote before the colon is an escaped one. */
const quoteMember = (member: string, digits: string, start: number, text: string) =>
  text[start - 1] === '\\' ? member : `":"${digits}"`;
