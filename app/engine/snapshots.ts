import { AuthenticationError } from '../../marlix/base/errors.ts';
import type { Exchange } from '../../marlix/base/exchange.ts';
import { timeout } from '../../marlix/base/support/timers.ts';
import { readAdapterRows } from './adapterRows.ts';
import { connectAdapter } from './adapters.ts';
import { closedWallets, createSnapshot, readParts } from './balanceParts.ts';
import { hasFundingAccount } from './exchangeCatalogue.ts';
import { isKeyRefused, isSilence, noServer, reasonOf, withClockAdvice, withoutSecrets } from './failures.ts';
import type { BalanceSnapshot, ConnectionRecord } from './records.ts';

export interface ConnectionTestResult {
  ok: boolean;
  message: string;
  balanceCount?: number;
}

/** Loaded on demand, like the adapters: the page opens without their cryptography. */
const ownClients: Record<string, (connection: ConnectionRecord) => Promise<BalanceSnapshot>> = {
  binance: async (connection) => (await import('./binance.ts')).fetchBinanceSnapshot(connection),
  bitget: async (connection) => (await import('./bitget.ts')).fetchBitgetSnapshot(connection),
};

/** What the usual sites answer to a key of the European ones, which have hosts of their own. */
const unknownKeys: Record<string, RegExp> = { okx: /"50119"/, bybit: /\b10003\b/ };

/** Ends the refusal of such a key. */
export const europeanHint =
  'Konten der europäischen Seite brauchen eine Einstellung: siehe „European accounts“ im README.';

const hintFor = (exchange: string, message: string): string =>
  unknownKeys[exchange]?.test(message) ? `. ${europeanHint}` : '';

const sharedForMs = 1000;
const underway = new Map<string, { since: number; snapshot: Promise<BalanceSnapshot> }>();

/**
 * Everything that a connection holds. Never raises: what went wrong stands in `errors`. The app often asks twice at
 * once, as when the user returns to it. Both get one answer: exchanges refuse signed requests that overtake each other.
 */
export function fetchConnectionSnapshot(connection: ConnectionRecord): Promise<BalanceSnapshot> {
  const { id } = connection;
  const last = underway.get(id);
  if (last && Date.now() - last.since < sharedForMs) return last.snapshot;
  const snapshot = fetchSnapshot(connection).finally(() => {
    // A slow one may have given way to the next by now.
    if (underway.get(id)?.snapshot === snapshot) underway.delete(id);
  });
  underway.set(id, { since: Date.now(), snapshot });
  return snapshot;
}

async function fetchSnapshot(connection: ConnectionRecord): Promise<BalanceSnapshot> {
  const fetchFrom = ownClients[connection.exchange] ?? fetchAdapterSnapshot;
  try {
    refuseUnsendableKey(connection);
    return await fetchFrom(connection);
  } catch (error) {
    const unread = isKeyRefused(error) ? 'refused' : isSilence(error) ? 'silent' : 'failed';
    const message = wordsOf(error, connection);
    return createSnapshot(connection, [], [message + hintFor(connection.exchange, message)], unread);
  }
}

/** The library advises whoever has a refused key to allow withdrawals, which no balance needs. */
const adviceOnRights = / private api uses [^{]*/;

const wordsOf = (error: unknown, connection: ConnectionRecord): string =>
  withoutSecrets(reasonOf(error), connection).replace(adviceOnRights, ' ');

/** What no header can hold. */
const unsendable = /[^\t -~\u0080-\u00ff]/;

/** They get the passphrase as it is, KuCoin only a signature of it. */
const readersOfPassphrases = ['bitget', 'okx'];

/** For such a key, browsers raise the same error as without a connection. */
function refuseUnsendableKey({ exchange, apiKey, passphrase = '' }: ConnectionRecord): void {
  const isPassphraseOdd = readersOfPassphrases.includes(exchange) && unsendable.test(passphrase);
  const odd = unsendable.test(apiKey) ? 'Der API-Key' : isPassphraseOdd && 'Die API-Passphrase';
  if (odd) throw new AuthenticationError(`${odd} enthält ein Zeichen, das nicht gesendet werden kann.`);
}

export async function testConnection(connection: ConnectionRecord): Promise<ConnectionTestResult> {
  const { balances, errors = [], unread } = await fetchConnectionSnapshot(connection);
  if (unread) {
    // Every wallet refuses such a key with the same words.
    const told = unread === 'refused' ? errors.slice(0, 1) : errors;
    return { ok: false, message: explainFailure(told.join('; '), unread) };
  }
  const balanceCount = balances.length;
  const message = [`${balanceCount} Asset-Position(en) abgerufen`, ...errors].join('; ');
  return { ok: true, message, balanceCount };
}

const explanations: Partial<Record<NonNullable<BalanceSnapshot['unread']>, string>> = {
  refused: 'Schlüssel abgelehnt. Prüfe Key, Secret, Passphrase, Leserecht, IP, Ablauf und Uhrzeit.',
  silent: 'Börse nicht erreichbar. Teste später erneut.',
};

/** What the user can do, before the exchange's own words. */
export function explainFailure(words: string, unread: NonNullable<BalanceSnapshot['unread']>): string {
  if (words.includes(noServer)) return noServer;
  const explanation = explanations[unread];
  return explanation ? `${explanation} ${words}` : withClockAdvice(words);
}

/** The main account is all or nothing: an adapter reads it in one call. */
export async function fetchAdapterSnapshot(connection: ConnectionRecord): Promise<BalanceSnapshot> {
  const { exchange } = connection;
  const adapter = await connectAdapter(connection);
  if (!adapter) return createSnapshot(connection, [], [`${exchange} nicht unterstützt`], 'failed');
  const rows = readAdapterRows(exchange, adapter, await adapter.fetchBalance());
  if (!hasFundingAccount(exchange)) return createSnapshot(connection, rows, []);

  const { balances, failures } = await readParts({ Funding: () => readFundingAccount(exchange, adapter) });
  const refused = failures.filter(({ error }) => isKeyRefused(error));
  const errors = refused.map((failure) => closedWallets([failure], wordsOf(failure.error, connection)));
  const silent = failures.filter((failure) => !refused.includes(failure)).map(({ label }) => label);
  return createSnapshot(connection, [...rows, ...balances], errors, undefined, silent);
}

/** The main account does not wait longer for it. */
const fundingPatienceMs = 10_000;

async function readFundingAccount(exchange: string, adapter: Exchange) {
  const balance = await timeout(fundingPatienceMs, adapter.fetchBalance({ type: 'funding' }));
  return readAdapterRows(exchange, adapter, balance, 'funding');
}
