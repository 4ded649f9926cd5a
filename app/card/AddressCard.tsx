/*
 * Renders the field for the receiving address and the button that adopts it. The input is
 * controlled: a keystroke goes to tab.editAddress and comes back through state.address, so no copy
 * is kept here. Adopting the address is a separate step, run through useAction, whose outcome
 * appears under the button; the button is disabled while a reading is in progress.
 */
import { Button } from '../screens/Button.tsx';
import { OutcomeText, useAction } from '../screens/useAction.tsx';
import type { CardTab, CardTabState } from './cardTab.ts';

export function AddressCard({ tab, state }: { tab: CardTab; state: CardTabState }) {
  const { outcome, run } = useAction();
  return (
    <section className="card">
      <h2>Empfangsadressen</h2>
      <p className="muted">
        Aus der Bleap-App unter „Einzahlen“. Die <code>0x…</code>-Adresse gilt für Base und Arbitrum
        gemeinsam.
      </p>
      <label className="field">
        Empfangsadresse (Base und Arbitrum)
        <input
          placeholder="0x…"
          spellCheck={false}
          autoComplete="off"
          autoCapitalize="off"
          value={state.address}
          onChange={({ target }) => tab.editAddress(target.value)}
        />
      </label>
      <div className="actions">
        <Button disabled={state.isReading} onClick={() => void run('', tab.takeAddressOver)}>
          Adressen übernehmen
        </Button>
      </div>
      <OutcomeText outcome={outcome} />
    </section>
  );
}
