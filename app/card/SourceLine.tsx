/*
 * Shows where the next top-up would be paid from, with the free amount and the fee, or says what
 * is needed when there is no source.
 */
import { chainLabels } from '../engine/chainBalances.ts';
import { Sign } from '../screens/Sign.tsx';
import { formatCardAmount } from './amounts.ts';
import type { TopUpCandidate } from './source.ts';
import { nameOf } from './topUpTexts.ts';

export function SourceLine({ source }: { source: TopUpCandidate | undefined }) {
  if (!source) {
    return (
      <p className="notice">
        <Sign emoji="⚠️" /> Keine Quelle gefunden. Der Knopf „Jetzt aufbuchen“ bleibt deshalb gesperrt. Es
        braucht freie USDC auf einem verbundenen Bybit-Konto. Prüfe im Tab „Verbindungen“, ob es verbunden ist
        und Guthaben anzeigt.
      </p>
    );
  }
  // Both amounts are in the coin of the route, not in euros, unlike the fee that LimitsWarning
  // shows.
  const { conn, route, frei } = source;
  return (
    <p>
      Quelle: <strong>{nameOf(conn.exchange)}</strong> {route.asset} über {chainLabels[route.chain]} —{' '}
      {formatCardAmount(frei)} {route.asset} frei, Gebühr {formatCardAmount(route.fee)} {route.asset}
    </p>
  );
}
