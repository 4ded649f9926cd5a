/*
 * Turns the current top-up plan into one message and two buttons. A decision whose handeln is true
 * is described with its amounts and unlocks the top-up button; otherwise statusOf names the first
 * obstacle in a fixed order. Both buttons run through one useAction and so share the outcome line
 * below them. A status with the same text as that outcome is left out, so that it does not stand
 * there twice.
 */
import { Button } from '../screens/Button.tsx';
import { OutcomeText, useAction } from '../screens/useAction.tsx';
import { formatCardAmount } from './amounts.ts';
import { hasAddress } from './cardTab.ts';
import type { DueTopUp } from './decision.ts';
import { noAddress, unreadableCard } from './topUpTexts.ts';
import type { TopUpView } from './topUpView.ts';

/** The log keeps it longer, with its time. */
const outcomeKeptForMs = 10 * 60_000;

/** What is due now, and the buttons that read the card and top it up. */
export function DecisionBox(view: TopUpView) {
  const { tab, state, records, plan } = view;
  const { isBusy, isDryRun } = records;
  const { outcome, run } = useAction(outcomeKeptForMs);
  // Testing handeln also narrows the decision to the form with amounts that describe takes.
  const due = plan.decision?.handeln ? plan.decision : undefined;
  const status = due ? undefined : statusOf(view);
  return (
    <>
      {due && <p className="notice confirmation">{describe(due, view)}</p>}
      {status && status !== outcome?.text && <p className="box">{status}</p>}
      <div className="actions">
        <Button disabled={state.isReading} onClick={() => void run('', tab.readNow)}>
          {state.isReading ? 'Lese…' : 'Stand aktualisieren'}
        </Button>
        <Button
          className={due ? 'go' : undefined}
          disabled={!due || isBusy}
          onClick={() => void run('', () => tab.topUpNow(plan))}
        >
          {isBusy
            ? 'Arbeite…'
            : isDryRun
              ? 'Nur durchrechnen (Trockenlauf)'
              : 'Jetzt aufbuchen — echtes Geld'}
        </Button>
      </div>
      <OutcomeText outcome={outcome} />
    </>
  );
}

function describe({ ankommend, senden, belastung, fee }: DueTopUp, { plan, state }: TopUpView): string {
  // The assertion relies on a due decision coming with a source; a plan with handeln true and no
  // source would throw here.
  const coin = plan.source!.route.asset;
  // This source is the origin of the rate, not the exchange that pays. The rate is coin per euro,
  // so dividing gives euros: 55 USDC arriving at a rate of 1.10 reads as 50,00 €.
  const { rate, source } = state.rate;
  const origin = source ? ` (${source})` : ' — GESCHÄTZT, Kurs nicht abrufbar, es wird nicht aufgebucht';
  return `Es fehlen ${formatCardAmount(ankommend / rate)} € — die Börse sendet ${formatCardAmount(senden)} ${coin} und bucht ${formatCardAmount(belastung)} ab (inkl. ${formatCardAmount(fee)} Gebühr). Kurs ${formatCardAmount(rate)} ${coin}/€${origin}.`;
}

/** Why nothing is due. */
function statusOf({ state, records, plan, hasConnections }: TopUpView): string | undefined {
  const { reading, readErrors, isReading, isAddressEdited } = state;
  // The top-up button already shows that work is going on, so no second message is needed.
  if (records.isBusy) return undefined;
  if (!hasAddress(state)) return noAddress;
  if (!reading) {
    // Errors come before the waiting text; the other way round, a failed read would look like one
    // that is still running.
    if (readErrors.length > 0) return unreadableCard(readErrors);
    return isAddressEdited && !isReading
      ? 'Drücke „Adressen übernehmen“, dann liest die App den Kartenstand.'
      : 'Kartenstand wird noch gelesen — einen Moment.';
  }
  if (!hasConnections) return 'Keine Börse verbunden — öffne den Tab „Verbindungen“.';
  // Where there is no source, its own line says what it needs.
  return plan.decision?.handeln === false ? plan.decision.grund : undefined;
}
