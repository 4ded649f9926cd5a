import { formatCardAmount } from './amounts.ts';
import { hasAddress } from './cardTab.ts';
import type { DueTopUp } from './decision.ts';
import type { TopUpView } from './topUpView.ts';

/** What is due now, and the buttons that read the card and top it up. */
export function DecisionBox(view: TopUpView) {
  const { tab, state, records, plan } = view;
  const { isBusy, isDryRun } = records;
  const due = plan.decision?.handeln ? plan.decision : undefined;
  const status = due ? undefined : statusOf(view);
  return (
    <>
      {due && <p className="notice confirmation">{describe(due, view)}</p>}
      {status && <p className="box">{status}</p>}
      <div className="actions">
        <button type="button" disabled={state.isReading} onClick={() => void tab.readCardBalance()}>
          {state.isReading ? 'Lese…' : 'Stand aktualisieren'}
        </button>
        <button
          type="button"
          className={due ? 'go' : undefined}
          disabled={!due || isBusy}
          onClick={() => void tab.topUpNow(plan)}
        >
          {isBusy
            ? 'Arbeite…'
            : isDryRun
              ? 'Nur durchrechnen (Trockenlauf)'
              : 'Jetzt aufbuchen — echtes Geld'}
        </button>
      </div>
    </>
  );
}

function describe({ ankommend, senden, belastung, fee }: DueTopUp, { plan, state }: TopUpView): string {
  const coin = plan.source!.route.asset;
  const { rate, source } = state.rate;
  const origin = source ? ` (${source})` : ' — GESCHÄTZT, Kurs nicht abrufbar, es wird nicht aufgebucht';
  return `Es fehlen ${formatCardAmount(ankommend / rate)} € — die Börse sendet ${formatCardAmount(senden)} ${coin} und bucht ${formatCardAmount(belastung)} ab (inkl. ${formatCardAmount(fee)} Gebühr). Kurs ${formatCardAmount(rate)} ${coin}/€${origin}.`;
}

/** Why nothing is due. */
function statusOf({ state, records, plan, hasConnections }: TopUpView): string | undefined {
  const { reading, readErrors } = state;
  if (records.isBusy) return undefined;
  if (!hasAddress(state)) return 'Trag zuerst eine Empfangsadresse ein.';
  if (!reading) {
    return readErrors.length > 0
      ? `Kartenstand konnte nicht gelesen werden: ${readErrors.join(' · ')}`
      : 'Kartenstand wird noch gelesen — einen Moment.';
  }
  if (!hasConnections) return 'Keine Börse verbunden — öffne den Tab „Verbindungen“.';
  if (plan.decision) return plan.decision.handeln ? undefined : plan.decision.grund;
  return 'Auf keiner verbundenen Börse liegt USDT oder USDC, das nach Solana, Base oder Arbitrum ausgezahlt werden kann.';
}
