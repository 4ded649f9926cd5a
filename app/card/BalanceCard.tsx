/*
 * Shows the card's euro balance, its split per chain, stablecoins that cannot be spent yet and the
 * read errors, all from the state passed in. Without an address only a hint to enter one appears.
 * Errors are listed whether or not a reading exists, so a balance and errors can stand together.
 */
import { type CardChain, chainLabels } from '../engine/chainBalances.ts';
import { Sign } from '../screens/Sign.tsx';
import { formatCardAmount } from './amounts.ts';
import { type CardTabState, hasAddress } from './cardTab.ts';

export function BalanceCard({ state }: { state: CardTabState }) {
  // The stablecoin notice starts above 0.005, because such an amount rounds to at least 0,01 at
  // two decimals; the notice therefore does not announce 0,00.
  const { reading, isReading, readErrors } = state;
  // Without a reading the fallback gives an empty list, whose join is an empty string, and a dash
  // takes its place. Object.entries widens the keys to string, hence the cast for the label
  // lookup.
  const perChain = Object.entries(reading?.eurePerChain ?? {}).map(
    ([chain, amount]) => `${chainLabels[chain as CardChain]} ${formatCardAmount(amount)}`,
  );
  return (
    <section className="card">
      <h2>
        <Sign emoji="💳" /> Deine Karte <span className="chip">BLEAP</span>
      </h2>
      {hasAddress(state) ? (
        <>
          <div>
            <p className="total card-total">
              {reading ? formatCardAmount(reading.eure) : '—'} <small>EUR</small>
            </p>
            <p className="muted">
              {perChain.join(' · ') || '—'}
              {isReading && ' · lese…'}
            </p>
          </div>
          {reading && reading.usdc > 0.005 && (
            <p className="notice">
              <Sign emoji="⚠️" /> {formatCardAmount(reading.usdc)} USDC/USDT liegen im Bleap-Portfolio und
              sind <strong>noch nicht ausgebbar</strong>. Wandle sie in der Bleap-App in Euro um — erst dann
              zählen sie zum Kartenstand.
            </p>
          )}
          {readErrors.map((error) => (
            <p key={error} className="notice">
              <Sign emoji="⚠️" /> {error}
            </p>
          ))}
        </>
      ) : (
        <p className="muted">
          Trag unten die Empfangsadressen aus deiner Bleap-App ein — dann liest die App den Kartenstand direkt
          von der Blockchain.
        </p>
      )}
    </section>
  );
}
