/*
 * Shows the three switches for what runs by itself or moves real money: the automation, the dry
 * run and the server's reminder. All three share SwitchBlock, which draws the state, an
 * explanation, an optional note and one button. The first two save a flag to cardStore directly,
 * while the reminder goes through the tab as an action with an outcome line. An address that is
 * edited but not yet taken over marks a running automation as paused and locks the arming of
 * payments.
 */
import type { ReactNode } from 'react';
import { Button } from '../screens/Button.tsx';
import { OutcomeText, useAction } from '../screens/useAction.tsx';
import { settingText } from './amounts.ts';
import { type CardRecords, cardStore } from './cardStore.ts';
import { type CardTab, type CardTabState, hasAddress } from './cardTab.ts';
import { untakenAddress, waitText } from './topUpTexts.ts';
import { useMinutesPassed } from './useMinutesPassed.ts';

interface SwitchProps {
  /**
   * Picks the highlighted box and the lit dot. For the dry run it is the inverse of isDryRun, so
   * "on" means there that real payments go out.
   */
  isOn: boolean;
  title: string;
  children: ReactNode;
  /** What holds only for now. */
  note?: string;
  button: string;
  /** Green turns something harmless on, red arms, stops or switches off. */
  buttonTone: 'go' | 'stop';
  /**
   * Matters only while the switch is on: the box then takes the alarm tone instead of the
   * confirming one.
   */
  isDangerous?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

/**
 * What remains in rest is disabled and onClick, which go to Button. A prop added to SwitchProps
 * lands there too unless it is taken out here.
 */
function SwitchBlock({ isOn, title, children, note, isDangerous, button, buttonTone, ...rest }: SwitchProps) {
  const tone = isDangerous ? 'alarm' : 'confirmation';
  return (
    <div className={`switch ${isOn ? `notice ${tone}` : 'box'}`}>
      <p>
        <span className={isOn ? 'status-dot on' : 'status-dot'} /> <strong>{title}</strong>
      </p>
      <p className="muted">{children}</p>
      {note && <p>{note}</p>}
      <div className="actions">
        <Button className={buttonTone} {...rest}>
          {button}
        </Button>
      </div>
    </div>
  );
}

interface AutomationProps {
  records: CardRecords;
  isAddressEdited: boolean;
}

export function AutomationSwitch({ records, isAddressEdited }: AutomationProps) {
  const isOn = records.isAutomatic;
  // A pause changes only what is shown: the stored isAutomatic stays set, the reason replaces the
  // waiting text as the note, and the countdown is hidden.
  const isPaused = isOn && isAddressEdited;
  return (
    <SwitchBlock
      isOn={isOn}
      note={isPaused ? `Es wird nichts aufgebucht. ${untakenAddress}` : waitText(records)}
      title={isOn ? 'Automatik läuft' : 'Automatik ist aus'}
      button={isOn ? 'Automatik stoppen' : 'Automatik starten'}
      buttonTone={isOn ? 'stop' : 'go'}
      onClick={() => cardStore.save({ isAutomatic: !isOn })}
    >
      {isOn ? (
        <>
          Beim Öffnen des Tabs „Karte“ wird sofort geprüft und bei Bedarf aufgebucht, danach alle 10 Minuten.{' '}
          <Countdown isHidden={isPaused} />
          In den anderen Tabs und bei geschlossener App passiert nichts.
        </>
      ) : (
        'Du buchst derzeit von Hand auf. Schaltest du die Automatik ein, prüft die App alle 10 Minuten selbsttätig, solange der Tab „Karte“ ausgewählt ist.'
      )}
    </SwitchBlock>
  );
}

/** Hidden, it goes on counting. */
function Countdown({ isHidden }: { isHidden: boolean }) {
  // Counts down within each span of ten minutes: 0 minutes passed gives 10, 9 gives 1, and 10
  // starts again at 10. For whole minutes from 0 up the result stays between 1 and 10.
  const minutes = 10 - (useMinutesPassed() % 10);
  // The choice is made here, after the hook, and not by the parent: leaving the component out
  // would unmount it and drop any state the hook holds.
  return isHidden ? null : <>Nächste Prüfung in {minutes} Min. </>;
}

interface DryRunProps {
  isDryRun: boolean;
  isAddressEdited: boolean;
}

export function DryRunSwitch({ isDryRun, isAddressEdited }: DryRunProps) {
  // Whoever sees one address must not arm payments to another.
  const isLocked = isDryRun && isAddressEdited;
  // The lock works in one direction only. Once armed, the button stays usable during an edit of
  // the address, so that returning to the dry run is not blocked.
  return (
    <SwitchBlock
      isOn={!isDryRun}
      isDangerous
      title={isDryRun ? 'Trockenlauf — es fließt kein Geld' : 'SCHARF — Auszahlungen gehen wirklich raus'}
      button={isDryRun ? 'Scharf schalten — echtes Geld' : 'Zurück auf Trockenlauf'}
      buttonTone={isDryRun ? 'stop' : 'go'}
      note={isLocked ? untakenAddress : undefined}
      disabled={isLocked}
      onClick={() => cardStore.save({ isDryRun: !isDryRun })}
    >
      {isDryRun ? (
        'Jede Aufbuchung wird vollständig durchgerechnet und im Verlauf festgehalten — mit Börse, Kette, Betrag und Gebühr —, aber nichts wird gesendet. Die Tagesgrenze zählt trotzdem mit, damit die Probe nicht geschönter ausfällt als die Wirklichkeit. Lass das ein paar Wochen laufen und sieh im Verlauf nach, ob die Entscheidungen taugen. Der Trockenlauf gilt nur für diesen Browser: Andere Geräte können scharf geschaltet sein.'
      ) : (
        <>
          Jede Aufbuchung löst eine <strong>echte Auszahlung</strong> von deiner Börse aus. Das ist nicht
          rückholbar.
        </>
      )}
    </SwitchBlock>
  );
}

interface ReminderProps {
  tab: CardTab;
  state: CardTabState;
  mindest: number;
}

/** The server watches the card while the app is closed. */
export function ReminderSwitch({ tab, state, mindest }: ReminderProps) {
  const { isReminderOn, isReminderBusy } = state;
  const { outcome, run } = useAction();
  // The label names what a click will do, not the current state. While a change is under way a
  // waiting text replaces it and the button is disabled, so a second click cannot start the action
  // again.
  const action = isReminderOn ? 'Erinnerung abschalten' : 'Erinnerung einschalten';
  return (
    <>
      <SwitchBlock
        isOn={isReminderOn}
        title={isReminderOn ? 'Erinnerung läuft' : 'Erinnerung per Telegram'}
        button={isReminderBusy ? 'Einen Moment…' : action}
        buttonTone={isReminderOn ? 'stop' : 'go'}
        disabled={isReminderBusy || !hasAddress(state)}
        onClick={() => void run('', tab.switchReminder)}
      >
        Sobald die App zu ist, ruht die Automatik — eine Web-App darf im Hintergrund nicht arbeiten. Der
        Server prüft deinen Kartenstand dennoch alle 15 Minuten und meldet sich, wenn er unter{' '}
        <strong>{settingText(mindest)} €</strong> fällt. Dorthin gehen nur deine Wallet-Adressen und diese
        Grenze — <strong>keine Börsenschlüssel</strong>.
      </SwitchBlock>
      <OutcomeText outcome={outcome} />
    </>
  );
}
