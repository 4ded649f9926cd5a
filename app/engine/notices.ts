import { blamesClock, withClockAdvice } from './failures.ts';
import { formatMoment } from './formats.ts';
import { walletOf } from './keptBalances.ts';
import type { BalanceSnapshot, ConnectionRecord } from './records.ts';

export interface ConnectionNotice {
  connectionId: string;
  text: string;
}

const silent = 'nicht erreichbar';

/** One line for each connection of which something could not be read: why, and from when the shown balance is. */
export function connectionNotices(
  balances: BalanceSnapshot[],
  connections: ConnectionRecord[],
): ConnectionNotice[] {
  return balances.flatMap((snapshot) => {
    const { connectionId, exchange, unread } = snapshot;
    const sentences =
      unread === 'kept'
        ? [keptAccount(snapshot)]
        : [reasonOf(snapshot), ...keptWallets(snapshot), unknownWallets(snapshot)];
    const text = sentences.filter(Boolean).map(withFullStop).join(' ');
    const label = connections.find(({ id }) => id === connectionId)?.label ?? exchange;
    return text ? [{ connectionId, text: `${label}: ${text}` }] : [];
  });
}

const withFullStop = (text: string) => (text.endsWith('.') ? text : `${text}.`);

const shownFrom = (reason: string, moment: string) =>
  `${reason}${reason.endsWith('.') ? ' Angezeigt' : ' — angezeigt'} wird der Stand ${moment}`;

/** One of its wallets may have been silent before. */
function keptAccount(snapshot: BalanceSnapshot): string {
  const moment = formatMoment(snapshot.fetchedAt);
  const older = [...walletsByMoment(snapshot)].filter(([walletMoment]) => walletMoment !== moment);
  const exceptions = older.map(([walletMoment, wallets]) => `, für ${wallets} ${walletMoment}`);
  const { silentWallets = [] } = snapshot;
  const lacking = silentWallets.length > 0 ? `, ohne ${silentWallets.join(', ')}` : '';
  return shownFrom(reasonOf(snapshot), moment) + exceptions.join('') + lacking;
}

const keptWallets = (snapshot: BalanceSnapshot): string[] =>
  [...walletsByMoment(snapshot)].map(([moment, wallets]) => shownFrom(`${wallets} ${silent}`, moment));

/** The total lacks what they hold. */
const unknownWallets = ({ unread, silentWallets = [] }: BalanceSnapshot): string =>
  unread || silentWallets.length === 0 ? '' : `${silentWallets.join(', ')} ${silent}`;

/** The names of the wallets whose earlier rows stand in, by the time of these. */
function walletsByMoment({ balances }: BalanceSnapshot): Map<string, string> {
  const wallets = new Map<string, Set<string>>();
  for (const row of balances) {
    if (!row.readAt) continue;
    const moment = formatMoment(row.readAt);
    wallets.set(moment, (wallets.get(moment) ?? new Set()).add(walletOf(row)));
  }
  return new Map([...wallets].map(([moment, names]) => [moment, [...names].join(', ')]));
}

function reasonOf({ unread, keptBecause, errors = [] }: BalanceSnapshot): string {
  if ((keptBecause ?? unread) === 'silent') return silent;
  // A key that is refused for the main wallet is refused for all others, too.
  const told = unread ? errors.slice(0, 1) : errors;
  const reason = told.map(withoutAddress).join('; ');
  const isRefused = (keptBecause ?? unread) === 'refused' && !blamesClock(reason);
  return isRefused ? `Schlüssel abgelehnt: ${reason}` : withClockAdvice(reason);
}

/** The exchange's own words, without the adapter's id and what was asked. */
const withoutAddress = (error: string): string =>
  error.replace(/^([^{]*?) ((GET|POST|PUT|DELETE) \S+|\/\S+)/, '$1').replace(/^[a-z]+(: | (?![a-z]))/, '');
