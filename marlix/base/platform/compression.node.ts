import zlib from 'node:zlib';

// Typed anew, without the types of Node: programs for browsers lack them.
export const gunzipSync: (bytes: Uint8Array) => Uint8Array = zlib.gunzipSync;
export const inflateRawSync: (bytes: Uint8Array) => Uint8Array = zlib.inflateRawSync;
