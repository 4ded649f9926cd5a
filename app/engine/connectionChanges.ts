import { connectionStore, newConnectionId } from './connectionStore.ts';
import { deviceSync } from './deviceSync.ts';
import type { ExchangeOption } from './exchangeCatalogue.ts';
import type { BalanceSnapshot, ConnectionRecord, Outcome } from './records.ts';
import { explainFailure, testConnection } from './snapshots.ts';

/** What the user typed into the connection form. */
export interface ConnectionDraft {
  label: string;
  apiKey: string;
  apiSecret: string;
  passphrase: string;
}

/** Tests the connection and stores it, whatever the test says. */
export async function connectExchange(option: ExchangeOption, draft: ConnectionDraft): Promise<Outcome> {
  const { label, apiKey, apiSecret: typedSecret, passphrase } = trimAll(draft);
  // Without any secret, an older version on another device could not use the connection.
  const apiSecret = typedSecret || (option.hasNoSecret ? apiKey : '');
  if (!label || !apiKey || !apiSecret) {
    throw new Error(
      option.hasNoSecret
        ? 'Bezeichnung und API-Key sind Pflicht.'
        : 'Bezeichnung, API-Key und Secret sind Pflicht.',
    );
  }
  if (option.needsPassphrase && !passphrase) {
    throw new Error(`${option.label} benötigt zusätzlich die API-Passphrase.`);
  }
  const record: ConnectionRecord = {
    id: newConnectionId(),
    exchange: option.id,
    label,
    apiKey,
    apiSecret,
    ...(option.needsPassphrase && { passphrase }),
    createdAt: new Date().toISOString(),
  };
  const test = await runTest(record);
  await connectionStore.add({ ...record, ...test });
  return test.lastTestStatus === 'ok'
    ? { text: 'Gespeichert, der Test war erfolgreich.', isError: false }
    : { text: `Gespeichert, aber der Test ist fehlgeschlagen: ${test.lastTestMessage}`, isError: true };
}

/** Calls back as soon as the stored connection says that its test runs. */
export async function retestConnection(connection: ConnectionRecord, onStarted: () => void): Promise<void> {
  const { id } = connection;
  const lastTestAt = new Date().toISOString();
  const running = { lastTestStatus: undefined, lastTestMessage: 'Test läuft …', lastTestAt };
  await connectionStore.update(id, running);
  onStarted();
  await connectionStore.update(id, await runTest(connection));
}

/** What the last test has said of the connection, unless the exchange has refused or accepted its key since. */
export function latestTestOf(
  { lastTestStatus, lastTestMessage, lastTestAt = '' }: ConnectionRecord,
  snapshot: BalanceSnapshot | undefined,
): Pick<ConnectionRecord, 'lastTestStatus' | 'lastTestMessage'> {
  const { refusal, unread, fetchedAt = '' } = snapshot ?? {};
  if (lastTestStatus && refusal && refusal.at > lastTestAt) {
    return { lastTestStatus: 'error', lastTestMessage: explainFailure(refusal.words, 'refused') };
  }
  // An earlier balance that was kept bears the time of its reading.
  const isRead = (!unread || unread === 'kept') && fetchedAt > lastTestAt;
  if (lastTestStatus === 'error' && isRead) return { lastTestStatus: 'ok' };
  return { lastTestStatus, lastTestMessage };
}

function trimAll({ label, apiKey, apiSecret, passphrase }: ConnectionDraft): ConnectionDraft {
  return {
    label: label.trim(),
    apiKey: apiKey.trim(),
    apiSecret: apiSecret.trim(),
    passphrase: passphrase.trim(),
  };
}

async function runTest(connection: ConnectionRecord): Promise<Partial<ConnectionRecord>> {
  const { ok, message } = await testConnection(connection);
  return {
    lastTestStatus: ok ? 'ok' : 'error',
    lastTestMessage: message,
    lastTestAt: new Date().toISOString(),
  };
}

/** Uploads a change made here. Gives whether other devices' changes came back, so that the list here is a new one. */
export async function shareLocalChange(): Promise<boolean> {
  const before = await connectionStore.load();
  const result = await deviceSync.pushLocal();
  return 'connections' in result && JSON.stringify(result.connections) !== JSON.stringify(before);
}
