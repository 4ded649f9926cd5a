import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { readBody } from './body.ts';

/** What the service keeps per sync id: text that only the user's devices can decrypt. */
interface Envelope {
  salt: string;
  iv: string;
  ciphertext: string;
}

interface Upload extends Envelope {
  sync_id: string;
  /** The `iv` of the envelope that this one was merged with, empty when there was none. */
  vorher?: string;
}

const refusals = {
  conflict: { status: 409, error: 'Another state was uploaded in the meantime.' },
  full: { status: 507, error: 'The service keeps no further states.' },
};
type Refusal = (typeof refusals)[keyof typeof refusals];

/** Keeps the last encrypted state of each sync id in a file of its own, and at most so many that no disk fills up. */
export function createSync(folder: string, accessKey: string, mostStates = 1000) {
  let lastUpload = Promise.resolve();

  async function store(upload: Upload): Promise<Refusal | undefined> {
    const { sync_id: syncId, vorher, salt, iv, ciphertext } = upload;
    const replaced = await readEnvelope(folder, syncId);
    if (vorher !== undefined && vorher !== (replaced?.iv ?? '')) return refusals.conflict;
    await mkdir(folder, { recursive: true });
    if (!replaced && (await readdir(folder)).length >= mostStates) return refusals.full;
    const file = envelopeFile(folder, syncId);
    await writeFile(`${file}.new`, JSON.stringify({ salt, iv, ciphertext }), { flush: true });
    await rename(`${file}.new`, file);
    return undefined;
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { apikey, authorization } = request.headers;
    if (apikey !== accessKey || authorization !== `Bearer ${accessKey}`) {
      return answer(response, 401, { error: 'The access key is missing or wrong.' });
    }
    if (request.method === 'GET') {
      const syncId = new URL(request.url!, 'http://localhost').searchParams.get('sync_id');
      if (!isSyncId(syncId)) return answer(response, 400, { error: 'sync_id is missing or malformed.' });
      const envelope = await readEnvelope(folder, syncId);
      return answer(response, 200, { found: envelope !== undefined, ...envelope });
    }
    if (request.method !== 'POST') return answer(response, 405, { error: 'Only GET and POST are served.' });

    const upload = parseUpload((await readBody(request)).toString());
    if (!upload) return answer(response, 400, { error: 'The body is not a sync envelope.' });
    // One upload at a time: between comparing and replacing no other may slip in.
    const stored = lastUpload.then(() => store(upload));
    lastUpload = stored.then(
      () => {},
      () => {},
    );
    const refusal = await stored;
    if (refusal) return answer(response, refusal.status, { error: refusal.error });
    answer(response, 200, { stored: true });
  };
}

function envelopeFile(folder: string, syncId: string): string {
  return join(folder, `${syncId}.json`);
}

async function readEnvelope(folder: string, syncId: string): Promise<Envelope | undefined> {
  try {
    return JSON.parse(await readFile(envelopeFile(folder, syncId), 'utf8'));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

/** The id becomes a file name, so nothing else may pass: 32 bytes as base64url. */
function isSyncId(value: unknown): value is string {
  return typeof value === 'string' && /^[\w-]{43}$/.test(value);
}

function parseUpload(text: string): Upload | undefined {
  try {
    const upload = JSON.parse(text);
    const texts = [upload.salt, upload.iv, upload.ciphertext, upload.vorher ?? ''];
    return isSyncId(upload.sync_id) && texts.every((value) => typeof value === 'string') ? upload : undefined;
  } catch {
    return undefined;
  }
}

function answer(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' });
  response.end(JSON.stringify(body));
}
