import { gunzipSync, inflateRawSync } from '#platform';

/** How an exchange sends its frames, and who hears of broken ones. */
export interface FrameFormat {
  /** Binary frames are gzip members. */
  gunzip: boolean;
  /** Binary frames are raw DEFLATE data. */
  inflate: boolean;
  /** Binary frames are text; otherwise they stay bytes. */
  decompressBinary: boolean;
  onBrokenJson(error: unknown): void;
}

const decoder = new TextDecoder();
const longInteger = /":(\d{15,})([,}])/g;

/** The value of a JSON frame; any other text, or bytes, as they came. */
export function decodeFrame(frame: string | Uint8Array, format: FrameFormat): unknown {
  const text = typeof frame === 'string' ? frame : readBytes(frame, format);
  if (typeof text !== 'string' || !isJson(text)) return text;
  try {
    return JSON.parse(text.replace(longInteger, quoteInteger));
  } catch (error) {
    format.onBrokenJson(error);
    return text;
  }
}

function readBytes(bytes: Uint8Array, { gunzip, inflate, decompressBinary }: FrameFormat) {
  if (gunzip) return decoder.decode(gunzipSync(bytes));
  if (inflate) return decoder.decode(inflateRawSync(bytes));
  return decompressBinary ? decoder.decode(bytes) : bytes;
}

const isJson = (text: string) => /^\s*[[{]/.test(text);

/** Ids too long for a number stay text. The last member of an object does so only where digits would be lost. */
function quoteInteger(member: string, digits: string, end: string, start: number, text: string): string {
  const isInsideText = text[start - 1] === '\\';
  const isExact = end === '}' && String(Number(digits)) === digits;
  return isInsideText || isExact ? member : `":"${digits}"${end}`;
}
