import { withoutCopies } from './balanceParts.ts';
import { walletTypeLabels } from './labels.ts';
import type { AssetBalance, BalanceSnapshot } from './records.ts';

/** Earlier balances stand in for those that could not be read: of a whole account, or of one of its wallets. */
export function keepLast(newest: BalanceSnapshot[], last: BalanceSnapshot[]): BalanceSnapshot[] {
  const earlierOf = ({ connectionId }: BalanceSnapshot) =>
    last.find((earlier) => earlier.connectionId === connectionId);
  const kept = newest.map((snapshot) => {
    const earlier = earlierOf(snapshot);
    return earlier ? completed(snapshot, earlier) : snapshot;
  });
  // Whoever connects a new key in place of a refused one would own everything twice.
  const isReplaced = ({ exchange }: BalanceSnapshot) =>
    kept.some((other) => other.exchange === exchange && !isRefused(other) && other.balances.length > 0);
  return kept.map((snapshot, index) => {
    const read = newest[index]!;
    const shown = isRefused(snapshot) && isReplaced(snapshot) ? read : snapshot;
    return { ...shown, refusal: refusalAfter(read, earlierOf(read)) };
  });
}

/** What the last fetch has read itself. Earlier balances may have been spent since. */
export const withoutKept = (snapshots: BalanceSnapshot[]): BalanceSnapshot[] =>
  snapshots
    .filter(({ unread }) => !unread)
    .map((snapshot) => ({ ...snapshot, balances: snapshot.balances.filter(({ readAt }) => !readAt) }));

/** Silence says nothing about a key. */
function refusalAfter({ unread, fetchedAt, errors = [] }: BalanceSnapshot, last?: BalanceSnapshot) {
  if (unread === 'refused') return { at: fetchedAt, words: errors[0] ?? '' };
  return unread ? last?.refusal : undefined;
}

const isRefused = ({ unread, keptBecause }: BalanceSnapshot) => (keptBecause ?? unread) === 'refused';

function completed(newest: BalanceSnapshot, last: BalanceSnapshot): BalanceSnapshot {
  const { exchange, unread, errors, silentWallets = [] } = newest;
  const isLastWhole = !last.unread || last.unread === 'kept';
  if (unread && unread !== 'kept' && isLastWhole) {
    // A key stays refused until the exchange accepts it: silence says nothing about it.
    if (isRefused(last) && unread !== 'refused') return { ...last };
    return { ...last, errors, unread: 'kept', keptBecause: unread };
  }
  const kept = last.balances
    .filter((row) => silentWallets.includes(walletOf(row)))
    .map((row) => ({ ...row, readAt: row.readAt ?? last.fetchedAt }));
  // Money may have come since into one that was empty.
  const isMissing = (wallet: string) => !kept.some((row) => walletOf(row) === wallet);
  return {
    ...newest,
    balances: withoutCopies(exchange, [...newest.balances, ...kept]),
    silentWallets: silentWallets.filter(isMissing),
  };
}

/** Rows that an older version stored name only the type. */
export const walletOf = ({ wallet, walletType }: AssetBalance): string =>
  wallet ?? walletTypeLabels[walletType] ?? '';
