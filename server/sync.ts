import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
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

/** Keeps the last encrypted state of each sync id in a file of its own. */
export function createSync(folder: string, accessKey: string) {
  let lastTurn: Promise<unknown> = Promise.resolve();

  /**
   * One at a time: between comparing and replacing no other upload may slip in, and Windows replaces no file that is
   * being read.
   */
  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = lastTurn.then(work);
    lastTurn = turn.catch(() => {});
    return turn;
  }

  /** Gives false when another state than the merged one lies there. */
  async function store({ sync_id: syncId, vorher, salt, iv, ciphertext }: Upload): Promise<boolean> {
    if (vorher !== undefined && vorher !== ((await readEnvelope(folder, syncId))?.iv ?? '')) return false;
    await mkdir(folder, { recursive: true });
    const file = envelopeFile(folder, syncId);
    await replaceFile(file, JSON.stringify({ salt, iv, ciphertext }));
    return true;
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { apikey, authorization } = request.headers;
    if (apikey !== accessKey || authorization !== `Bearer ${accessKey}`) {
      return answer(response, 401, { error: 'The access key is missing or wrong.' });
    }
    if (request.method === 'GET') {
      const syncId = new URL(request.url!, 'http://localhost').searchParams.get('sync_id');
      if (!isSyncId(syncId)) return answer(response, 400, { error: 'sync_id is missing or malformed.' });
      const envelope = await inTurn(() => readEnvelope(folder, syncId));
      return answer(response, 200, { found: envelope !== undefined, ...envelope });
    }
    if (request.method !== 'POST') return answer(response, 405, { error: 'Only GET and POST are served.' });

    const upload = parseUpload((await readBody(request)).toString());
    if (!upload) return answer(response, 400, { error: 'The body is not a sync envelope.' });
    if (await inTurn(() => store(upload))) return answer(response, 200, { stored: true });
    answer(response, 409, { error: 'Another state was uploaded in the meantime.' });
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

/** The file holds either its old text or the whole new one, whatever fails. */
async function replaceFile(file: string, text: string): Promise<void> {
  const newFile = `${file}.new`;
  try {
    await writeFile(newFile, text, { flush: true });
    await renameWhenFree(newFile, file);
  } catch (error) {
    await rm(newFile, { force: true });
    throw error;
  }
}

/** Windows refuses while another program has one of the files open, as virus scanners do for a moment. */
async function renameWhenFree(from: string, to: string): Promise<void> {
  const deadline = performance.now() + 1000;
  for (;;) {
    try {
      return await rename(from, to);
    } catch (error) {
      const isInUse = ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');
      if (!isInUse || performance.now() > deadline) throw error;
    }
    await sleep(20);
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
