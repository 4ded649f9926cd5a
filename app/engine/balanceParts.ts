import {
  blamesClock,
  isSilence,
  isSilenceOrDelay,
  messageOf,
  reasonOf,
  withoutSecrets,
  withoutUnreadable,
} from './failures.ts';
import type { AssetBalance, BalanceSnapshot, ConnectionRecord, UnreadReason, WalletType } from './records.ts';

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
      const rows = await read();
      balances.push(...rows.map((row) => ({ ...row, wallet: label })));
    } catch (error) {
      failures.push({ label, error });
    }
  };
  await Promise.all(Object.entries(parts).map(readPart));
  return { balances, failures };
}

const isMainWallet = ({ label }: PartFailure) => label === 'Spot' || label === 'Unified';

/** What is told of other wallets than the main one. */
export const closedWallets = (wallets: PartFailure[], reason: string): string =>
  `${wallets.map(({ label }) => label).join(', ')} nicht lesbar (nur wichtig, wenn du dort Geld hast): ${reason}`;

/**
 * The failures that the user must hear of. Accounts often lack a wallet or a permission for it, so most stay quiet,
 * but never that of the main wallet, which comes first: without it a broken connection would look like an empty account.
 */
export function reportedFailures(
  failures: PartFailure[],
  concernsCredentials: RegExp,
  connection: ConnectionRecord,
): string[] {
  const told = failures
    .filter((failure) => isMainWallet(failure) || concernsCredentials.test(messageOf(failure.error)))
    .toSorted((a, b) => Number(isMainWallet(b)) - Number(isMainWallet(a)));
  const words = ({ error }: PartFailure) => withoutSecrets(reasonOf(error), connection);
  const [first] = told;
  // A key lacks one right for several wallets.
  if (first && !isMainWallet(first)) return [closedWallets(told, words(first))];
  return told.map((failure) => `${failure.label}: ${words(failure)}`);
}

/** The main wallet decides, not whether any row came: an emptied account with one closed wallet is empty. */
export function unreadAfter(failures: PartFailure[], refusesKey: RegExp): UnreadReason | undefined {
  const errors = failures.filter(isMainWallet).map(({ error }) => error);
  if (errors.length === 0) return undefined;
  const messages = errors.map(messageOf);
  if (messages.some((message) => refusesKey.test(message) && !blamesClock(message))) return 'refused';
  return errors.every(isSilence) ? 'silent' : 'failed';
}

/** The other wallets whose last rows still hold. One that refused may be closed. */
export const silentWallets = (failures: PartFailure[]): string[] =>
  failures
    .filter((failure) => !isMainWallet(failure) && isSilenceOrDelay(failure.error))
    .map(({ label }) => label);

export function createSnapshot(
  connection: ConnectionRecord,
  balances: AssetBalance[],
  errors: string[],
  unread?: UnreadReason,
  silent: string[] = [],
): BalanceSnapshot {
  return {
    connectionId: connection.id,
    exchange: connection.exchange,
    fetchedAt: new Date().toISOString(),
    balances: withoutCopies(connection.exchange, balances),
    ...(errors.length > 0 && { errors: errors.map(withoutUnreadable) }),
    ...(unread && { unread }),
    ...(silent.length > 0 && { silentWallets: silent }),
  };
}

/** Binance lists what earns a second time: as a spot coin "LDUSDT". */
export function withoutCopies(exchange: string, balances: AssetBalance[]): AssetBalance[] {
  if (exchange !== 'binance') return balances;
  const earning = balances.filter(({ walletType }) => walletType === 'earn');
  const copies = new Set(earning.map(({ asset }) => `LD${asset}`));
  return balances.filter(({ asset, walletType }) => walletType !== 'spot' || !copies.has(asset));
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
