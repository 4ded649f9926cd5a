import type { CardTab, CardTabState } from './cardTab.ts';

export function AddressCard({ tab, state }: { tab: CardTab; state: CardTabState }) {
  return (
    <section className="card">
      <h2>Empfangsadressen</h2>
      <p className="muted">
        Aus der Bleap-App unter „Einzahlen". Die <code>0x…</code>-Adresse gilt für Base und Arbitrum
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
        <button type="button" disabled={state.isReading} onClick={() => void tab.readCardBalance()}>
          Adressen übernehmen
        </button>
      </div>
    </section>
  );
}
