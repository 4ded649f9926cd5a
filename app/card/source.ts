import type { BalanceSnapshot, ConnectionRecord } from '../engine/records.ts';
import { type TopUpRoute, topUpRoutes } from './routes.ts';

/** A connection that could pay the next top-up. */
export interface TopUpCandidate {
  conn: ConnectionRecord;
  route: TopUpRoute;
  /** Free amount of the route's coin at that exchange. */
  frei: number;
}

/** The cheapest route that can pay for the whole gap, else the one with the most money. */
export function chooseTopUpSource(
  snapshots: BalanceSnapshot[],
  connections: ConnectionRecord[],
  balance: number | undefined,
  soll: number,
): TopUpCandidate | undefined {
  // Euros, compared as they are with amounts of the coin: near enough for a choice.
  const need = balance === undefined ? 0 : Math.max(0, soll - balance);
  const ownAmount = ({ conn, route }: TopUpCandidate) => {
    const own = snapshots.filter(({ connectionId }) => connectionId === conn.id);
    return freeAmount(own, conn.exchange, route.asset);
  };
  const found = connections.flatMap((conn) =>
    (topUpRoutes[conn.exchange] ?? [])
      .filter(({ nichtAusgebbar }) => !nichtAusgebbar)
      .map((route) => ({ conn, route, frei: freeAmount(snapshots, conn.exchange, route.asset) }))
      .filter(({ frei }) => frei > 0),
  );
  // Of two accounts at one exchange, the one that has the money comes first.
  const candidates = found.toSorted((a, b) => ownAmount(b) - ownAmount(a));
  const sufficient = candidates.filter(({ route, frei }) => frei >= need + route.fee && frei >= route.min);
  const [cheapest] = sufficient.toSorted((a, b) => a.route.fee - b.route.fee || b.frei - a.frei);
  const [richest] = candidates.toSorted((a, b) => b.frei - a.frei || a.route.fee - b.route.fee);
  return cheapest ?? richest;
}

function freeAmount(snapshots: BalanceSnapshot[], exchange: string, asset: string): number {
  const rows = snapshots
    .filter((snapshot) => snapshot.exchange === exchange)
    .flatMap(({ balances }) => balances.filter((row) => row.asset.toUpperCase() === asset));
  const sumOf = (field: 'free' | 'total') => rows.reduce((sum, row) => sum + Math.max(0, row[field] || 0), 0);
  // Some accounts name only their total.
  return sumOf('free') || sumOf('total');
}
