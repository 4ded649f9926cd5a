const longInteger = /(?<![^\s[,:])-?[1-9]\d{15,}(?![^\s,}\]])/;

/** Takes every text as a whole, for its digits are no number. */
const textOrLongInteger = new RegExp(String.raw`"[^"\\]*(?:\\.[^"\\]*)*"?|${longInteger.source}`, 'g');

/** Whole numbers beyond 2^53 are ids that would lose digits in parsing: puts them into quotes, wherever they stand. */
export const quoteLongIntegers = (json: string): string =>
  longInteger.test(json) ? json.replace(textOrLongInteger, quoteInexact) : json;

const quoteInexact = (token: string) =>
  token.startsWith('"') || Number.isSafeInteger(Number(token)) ? token : `"${token}"`;
