/*
 * Puts together the section for topping up: limits, a note on the rate, the source, the decision
 * and the switches. It holds no state and hands parts of one TopUpView to its children, so they
 * show the same plan, rate and settings. Changes leave through the children, which save to
 * cardStore or call the tab.
 */
import { DecisionBox } from './DecisionBox.tsx';
import { LimitsWarning } from './LimitsWarning.tsx';
import { RateNote } from './RateNote.tsx';
import { SettingField } from './SettingField.tsx';
import { SourceLine } from './SourceLine.tsx';
import { AutomationSwitch, DryRunSwitch, ReminderSwitch } from './Switches.tsx';
import type { TopUpView } from './topUpView.ts';

/** How the card is kept filled: the user's limits, what is due now, and what runs by itself. */
export function TopUpCard(view: TopUpView) {
  const { tab, state, records, plan } = view;
  const { config, isDryRun } = records;
  const { isAddressEdited } = state;
  // The texts need a coin name even without a source. The fallback serves only for display here
  // and selects no payout.
  const coin = plan.source?.route.asset ?? 'USDT';
  // LimitsWarning expects euros while the fee of the route is in the coin, so it is divided by the
  // rate in coin per euro: 0.55 at 1.10 makes 0.50 €. Without a source there is no fee to judge,
  // and the warning is left out.
  return (
    <section className="card top-up">
      <h2>Automatisch aufbuchen</h2>
      <p className="muted">
        Alle Beträge in <strong>Euro</strong> — das ist die Währung der Karte. Die App rechnet selbst in{' '}
        {coin} um. <strong>Achtung:</strong> Bleap schreibt Eingänge dem Portfolio gut; du musst sie in der
        Bleap-App noch in Euro umwandeln, bevor du damit zahlen kannst.
      </p>
      <div className="setting-fields">
        <SettingField name="soll" label="Sollstand (€)" config={config} />
        <SettingField name="mindest" label="Nachfüllen ab (€)" config={config} />
        <SettingField name="maxJeAuszahlung" label="Max. je Aufbuchung (€)" config={config} />
        <SettingField name="maxProTag" label="Max. pro Tag (€)" config={config} />
      </div>
      <RateNote soll={config.soll} coin={coin} rate={state.rate} />
      {plan.source && <LimitsWarning config={config} fee={plan.source.route.fee / state.rate.rate} />}
      <SourceLine source={plan.source} />
      <DecisionBox {...view} />
      <AutomationSwitch records={records} isAddressEdited={isAddressEdited} />
      <DryRunSwitch isDryRun={isDryRun} isAddressEdited={isAddressEdited} />
      {state.hasReminder && <ReminderSwitch tab={tab} state={state} mindest={config.mindest} />}
    </section>
  );
}
