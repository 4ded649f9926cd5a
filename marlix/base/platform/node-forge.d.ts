/** The little that RSA signing needs of the package; its bytes travel as text with one character each. */
declare module 'node-forge/lib/forge.js' {
  interface ByteBuffer {
    getBytes(): string;
  }
  interface PrivateKey {
    sign(digest: { algorithm: string; digest(): ByteBuffer }): string;
  }
  const forge: {
    asn1: { fromDer(bytes: string): object };
    pki: { privateKeyFromAsn1(key: object): PrivateKey };
    util: {
      createBuffer(bytes: string): ByteBuffer;
      binary: { raw: { encode(bytes: Uint8Array): string; decode(bytes: string): Uint8Array } };
    };
  };
  export default forge;
}

declare module 'node-forge/lib/rsa.js' {}
