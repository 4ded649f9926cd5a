import { messageOf, withoutSecrets, withoutWebPage } from './failures.ts';
import type { AssetBalance, BalanceSnapshot, ConnectionRecord, WalletType } from './records.ts';

/** Reads the rows of one wallet. */
type ReadPart = () => Promise<AssetBalance[]>;

export interface PartFailure {
  label: string;
  error: unknown;
}

/** Reads all wallets of a connection at once; one that fails costs only its own rows. */
export async function readParts(parts: Record<string, ReadPart>) {
  const balances: AssetBalance[] = [];
  const failures: PartFailure[] = [];
  const readPart = async ([label, read]: [string, ReadPart]) => {
    try {
      balances.push(...(await read()));
    } catch (error) {
      failures.push({ label, error });
    }
  };
  await Promise.all(Object.entries(parts).map(readPart));
  return { balances, failures };
}

const isMainWallet = ({ label }: PartFailure) => label === 'Spot' || label === 'Unified';

/**
 * The failures that the user must hear of. Accounts often lack a wallet or a permission for it, so most stay quiet,
 * but never that of the main wallet: without it a broken connection would look like an empty account.
 */
export function reportedFailures(
  failures: PartFailure[],
  concernsCredentials: RegExp,
  connection: ConnectionRecord,
): string[] {
  return failures
    .filter((failure) => isMainWallet(failure) || concernsCredentials.test(messageOf(failure.error)))
    .map(({ label, error }) => `${label}: ${withoutSecrets(messageOf(error), connection)}`);
}

/** The main wallet decides, not whether any row came: an emptied account with one closed wallet is empty. */
export function unreadAfter(failures: PartFailure[], refusesKey: RegExp): BalanceSnapshot['unread'] {
  const messages = failures.filter(isMainWallet).map(({ error }) => messageOf(error));
  if (messages.length === 0) return undefined;
  return messages.some((message) => refusesKey.test(message)) ? 'refused' : 'failed';
}

export function createSnapshot(
  connection: ConnectionRecord,
  balances: AssetBalance[],
  errors: string[],
  unread?: BalanceSnapshot['unread'],
): BalanceSnapshot {
  return {
    connectionId: connection.id,
    exchange: connection.exchange,
    fetchedAt: new Date().toISOString(),
    balances,
    ...(errors.length > 0 && { errors: errors.map(withoutWebPage) }),
    ...(unread && { unread }),
  };
}

export const createRow = (
  walletType: WalletType,
  asset: string,
  free: number,
  locked: number,
): AssetBalance => ({ asset, free, locked, total: free + locked, walletType });

/** What the user owns of a coin. What is available may include borrowed money, or money that could be borrowed. */
export function ownAmounts(
  total: number,
  available: number,
): Pick<AssetBalance, 'free' | 'locked' | 'total'> {
  const free = Math.max(Math.min(available, total), 0);
  return { free, locked: total - free, total };
}

/** What is not free. A debt has nothing free, so all of it is locked. */
export function lockedPart(total: number, free: number): number {
  return total >= 0 ? Math.max(total - free, 0) : Math.min(total - free, 0);
}
