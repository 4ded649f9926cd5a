import { deriveSyncId, type Envelope, seal, unseal } from './envelope.ts';
import type { SyncPayload } from './records.ts';
import { syncAccessKey, syncServiceUrl } from './settings.ts';
import { timedFetch } from './timedFetch.ts';

export interface SyncState extends SyncPayload {
  /** Names this envelope when an upload replaces it. */
  iv: string;
}

/** What travels to and from the sync service. */
interface SyncEnvelope extends Envelope {
  /** The service's name for the state; sent with an upload. */
  sync_id?: string;
  /** Only in an answer; without it there is nothing else. */
  found?: boolean;
}

export type PulledState = { found: false } | ({ found: true } & SyncState);

/** Another device uploaded after this one had pulled. */
export class SyncConflict extends Error {}

const otherPage = 'Statt des Sync-Dienstes antwortet eine andere Seite. Lade die App neu und melde dich an.';

export function syncRequest(method: string, suffix: string, body?: object): Promise<Response> {
  return timedFetch(syncServiceUrl + suffix, {
    method,
    headers: {
      'Content-Type': 'application/json',
      apikey: syncAccessKey,
      Authorization: `Bearer ${syncAccessKey}`,
    },
    cache: 'no-store',
    body: body && JSON.stringify(body),
  });
}

export async function pullSyncState(password: string): Promise<PulledState> {
  const syncId = await deriveSyncId(password);
  const response = await syncRequest('GET', `?sync_id=${encodeURIComponent(syncId)}`);
  if (!response.ok) throw new Error(`Sync-Abruf fehlgeschlagen (HTTP ${response.status}).`);
  const answer = parseAnswer(await response.text());
  if (answer.found !== true) return { found: false };

  const wrongPassword = 'Falsches Sync-Passwort — Entschlüsselung fehlgeschlagen.';
  const payload = (await unseal(password, answer, wrongPassword)) as Partial<SyncPayload>;
  const { connections = [], revision = '', bleap, anfang } = payload;
  if (!Array.isArray(connections)) throw new Error('Der Stand auf dem Server ist beschädigt.');
  return { found: true, connections, revision, ...(bleap && { bleap }), anfang, iv: answer.iv };
}

/** `vorher` is the `iv` of the state that was merged into this one, empty when there was none. */
export async function pushSyncState(
  password: string,
  { connections, revision, bleap, anfang }: SyncPayload,
  vorher: string,
): Promise<void> {
  const syncId = await deriveSyncId(password);
  const hasAddress = bleap?.evm || bleap?.solana;
  const payload: SyncPayload = { connections, revision, ...(hasAddress && { bleap }), anfang };
  const envelope = await seal(password, payload);
  const response = await syncRequest('POST', '', { sync_id: syncId, ...envelope, vorher });
  if (response.ok) {
    // What a service says here is its own matter, but a web page has stored nothing.
    if (/^\s*</.test(await response.text().catch(() => ''))) throw new Error(otherPage);
    return;
  }
  const message = `Sync-Hochladen fehlgeschlagen (HTTP ${response.status}).`;
  throw response.status === 409 ? new SyncConflict(message) : new Error(message);
}

function parseAnswer(text: string): SyncEnvelope {
  try {
    return JSON.parse(text);
  } catch (error) {
    // An answer that breaks off begins like a whole one.
    throw /^\s*[^\s{]/.test(text) ? new Error(otherPage) : error;
  }
}
