import type { Dict } from './records.ts';
// Single files: the app's first page loads this one, and must not load the whole library with it.
import { isPlain } from './support/dictionaries.ts';
import { encode, stringToBase64 } from './support/encoding.ts';
import { percentEncode } from './support/query.ts';
import { isArray } from './support/types.ts';

const MASK = '***';
/** Anything shorter would also mask ordinary words. */
const SHORTEST_SECRET = 7;

const credential =
  'key(?:_?id)?|token|jwt|secret|passphrase|password|pwd|cookie|mnemonic|seeds?|authorization';
const signature = 'sig|sign|signatures?|signed_?challenge';
/** Never a plain "code": that is how answers name their errors. */
const oneTimeCode =
  '(?:otp|[2tm]fa|two_?fa(?:ctor)?)(?:_?code)?|(?:auth|email|google|sms|verify|verification)_?code';
const secretField = String.raw`[\w.-]*(?:${credential}|${signature}|${oneTimeCode})`;

const secretName = new RegExp(`^${secretField}$`, 'i');
/** A text, a number, or a flat dictionary or list. In JSON that is itself inside a text, the quotes are escaped. */
const memberOfJson = new RegExp(
  String.raw`((\\{0,7}")${secretField}\2\s*:\s*)(?:\2.*?(?:(?<!\\)\2|$)|\d[\d.]*|\{[^{}]*\}|\[[^[\]]*\])`,
  'gim',
);
const oneTimeCodeOfQuery = /((?:^|[?&])code=)\d{6}\b/gi;
const fieldOfQuery = new RegExp(String.raw`((?:^|[?&])${secretField}=)[^&\s"'<>]+`, 'gi');
/** The same in an address that was percent-encoded as a whole, to travel through a proxy. */
const fieldOfEncodedQuery = new RegExp(String.raw`(%(?:3F|26)${secretField}%3D)(?:(?!%26)[^&\s"'<>])+`, 'gi');
const passwordInAddress = /(\w:\/\/[^\s/:@]*:)[^\s/@]+(?=@)/g;
const secretHeader = /auth|key|sign|token|secret|pass|cookie/i;

/**
 * The value as people may read it: texts, and what dictionaries and lists hold, without credentials. The secrets are
 * texts, or dictionaries and lists of them.
 */
export function redact<Value>(value: Value, secrets: readonly unknown[]): Value {
  const spellings = textsIn(secrets)
    .flatMap(spellingsOf)
    .toSorted((a, b) => b.length - a.length);
  return mask(value, spellings) as Value;
}

/** Whether one of the secrets stands in the text, however it is written there. */
export const holdsSecret = (text: string, secrets: readonly unknown[]): boolean =>
  textsIn(secrets)
    .flatMap(spellingsOf)
    .some((spelling) => text.includes(spelling));

function mask(value: unknown, secrets: string[]): unknown {
  if (typeof value === 'string') return maskText(value, secrets);
  if (isArray(value)) return value.map((item) => mask(item, secrets));
  if (!isPlain(value)) return value;
  const masked: Dict = {};
  for (const [name, item] of Object.entries(value)) {
    // Connections are kept by their addresses.
    const shown = name.includes('://') ? maskText(name, secrets) : name;
    masked[shown] = isSecretMember(name, item) ? MASK : mask(item, secrets);
  }
  return masked;
}

/** Whether one of the headers or cookies is a key, a token or a signature by its name, however short it is. */
export const namesSecret = (fields: Dict): boolean =>
  Object.entries(fields).some(([name, value]) => isSecretMember(name, value));

function isSecretMember(name: string, value: unknown): boolean {
  if (typeof value === 'string' && secretHeader.test(name)) return true;
  return Boolean(value) && value !== true && secretName.test(name);
}

function maskText(text: string, secrets: string[]): string {
  const withoutSecrets = secrets.reduce((masked, secret) => masked.replaceAll(secret, MASK), text);
  return withoutSecrets
    .replace(memberOfJson, `$1$2${MASK}$2`)
    .replace(oneTimeCodeOfQuery, `$1${MASK}`)
    .replace(fieldOfQuery, `$1${MASK}`)
    .replace(fieldOfEncodedQuery, `$1${MASK}`)
    .replace(passwordInAddress, `$1${MASK}`);
}

/** A key counts with and without the prefix that tells its form. */
function textsIn(secret: unknown): string[] {
  if (typeof secret === 'string') return [...new Set([secret, secret.replace(/^(0x|ed25519:)/i, '')])];
  return isArray(secret) || isPlain(secret) ? Object.values(secret).flatMap(textsIn) : [];
}

/** A secret as it may stand in an address, a form, a JSON text or a Basic login. */
function spellingsOf(secret: string): string[] {
  if (secret.length < SHORTEST_SECRET) return [];
  const inJson = JSON.stringify(secret).slice(1, -1);
  const plain = [secret, encodeURIComponent(secret), percentEncode(secret), inJson];
  return [...new Set([...plain, stringToBase64(secret), ...inBase64(secret)])];
}

/** Inside of a longer text, Base64 writes a secret in one of three ways, and shares signs with what stands around it. */
function inBase64(secret: string): string[] {
  const { length } = encode(secret);
  return [0, 1, 2].map((before) => {
    const signs = stringToBase64(' '.repeat(before) + secret);
    return signs.slice(Math.ceil((before * 4) / 3), Math.floor(((before + length) * 4) / 3));
  });
}
