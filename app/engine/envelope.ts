/** An encrypted JSON value; all three texts are standard Base64. */
export interface Envelope {
  /** 16 random bytes for the key of this one envelope. */
  salt: string;
  iv: string;
  /** AES-GCM output, the 16-byte tag at its end. */
  ciphertext: string;
}

type Bytes = Uint8Array<ArrayBuffer>;

const passwordRounds = 210_000;

/** What encrypts. Browsers hide it from pages on plain HTTP. */
function cipher(): SubtleCrypto {
  const { subtle }: { subtle?: SubtleCrypto } = crypto;
  if (subtle) return subtle;
  throw new Error('Sync und Sicherung brauchen HTTPS: Öffne die App über eine Adresse mit https://.');
}

export async function seal(password: string, value: unknown): Promise<Envelope> {
  const salt = crypto.getRandomValues(new Uint8Array(16));
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const key = await deriveSyncKey(password, salt);
  const plaintext = new TextEncoder().encode(JSON.stringify(value));
  const ciphertext = await cipher().encrypt({ name: 'AES-GCM', iv }, key, plaintext);
  return { salt: toBase64(salt), iv: toBase64(iv), ciphertext: toBase64(new Uint8Array(ciphertext)) };
}

/** Raises `wrongPassword` when the envelope does not decrypt. */
export async function unseal(password: string, envelope: Envelope, wrongPassword: string): Promise<unknown> {
  const [salt, iv, ciphertext] = [envelope.salt, envelope.iv, envelope.ciphertext].map(fromBase64) as [
    Bytes,
    Bytes,
    Bytes,
  ];
  const key = await deriveSyncKey(password, salt);
  const plaintext = await cipher()
    .decrypt({ name: 'AES-GCM', iv }, key, ciphertext)
    .catch(() => {
      throw new Error(wrongPassword);
    });
  return JSON.parse(new TextDecoder().decode(plaintext));
}

export async function deriveSyncKey(password: string, salt: Bytes): Promise<CryptoKey> {
  const aes = { name: 'AES-GCM', length: 256 };
  return cipher().deriveKey(stretching(salt), await importPassword(password), aes, false, [
    'encrypt',
    'decrypt',
  ]);
}

/** The id under which the service keeps a password's state; the same on every device. */
export async function deriveSyncId(password: string): Promise<string> {
  const salt = new TextEncoder().encode('ramble-pod-nest-q4');
  const bits = await cipher().deriveBits(stretching(salt), await importPassword(password), 256);
  return toBase64Url(new Uint8Array(bits));
}

function importPassword(password: string): Promise<CryptoKey> {
  const bytes = new TextEncoder().encode(password);
  return cipher().importKey('raw', bytes, 'PBKDF2', false, ['deriveBits', 'deriveKey']);
}

function stretching(salt: Bytes): Pbkdf2Params {
  return { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: passwordRounds };
}

export function toBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}

export function fromBase64(text: string): Bytes {
  return Uint8Array.from(atob(text), (char) => char.charCodeAt(0));
}

export function toBase64Url(bytes: Uint8Array): string {
  return toBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}
