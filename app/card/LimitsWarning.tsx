/*
 * Warns when a full top-up, the target plus its fee, exceeds the limit per payment or per day, and
 * offers one click that raises the limits through cardStore. A limit that equals the full cost is
 * enough.
 */
import { Sign } from '../screens/Sign.tsx';
import { formatCardAmount, settingText } from './amounts.ts';
import { cardStore } from './cardStore.ts';
import type { TopUpConfig } from './decision.ts';

/** Says when the limits allow no full top-up. The fee is in euros. */
export function LimitsWarning({ config, fee }: { config: TopUpConfig; fee: number }) {
  const { soll, maxJeAuszahlung, maxProTag } = config;
  const full = soll + fee;
  if (maxJeAuszahlung >= full && maxProTag >= full) return null;

  // Leaves 15 % of headroom per payment and room for four full top-ups a day, rounded up to whole
  // euros: a target of 50 with a fee of 1 makes 51, which gives 59 and 204.
  const [enoughOnce, enoughPerDay] = [Math.ceil(full * 1.15), Math.ceil(full * 4)];
  // Math.max keeps a limit that is already higher, so the click lowers neither of them.
  const widen = () =>
    cardStore.save({
      config: {
        ...config,
        maxJeAuszahlung: Math.max(maxJeAuszahlung, enoughOnce),
        maxProTag: Math.max(maxProTag, enoughPerDay),
      },
    });
  return (
    <div className="notice">
      <p>
        <Sign emoji="⚠️" /> Deine Grenzen sind zu eng: Eine volle Aufbuchung kostet {formatCardAmount(full)} €
        (Sollstand {settingText(soll)} € plus {formatCardAmount(fee)} € Gebühr).
        {maxJeAuszahlung < full && ` „Max. je Aufbuchung“ steht auf ${settingText(maxJeAuszahlung)} €.`}
        {maxProTag < full && ` „Max. pro Tag“ steht auf ${settingText(maxProTag)} €.`} Eine leere Karte füllt
        die App so nicht auf.
      </p>
      <div className="actions">
        <button type="button" className="go" onClick={widen}>
          Auf {enoughOnce} € / {enoughPerDay} € setzen
        </button>
      </div>
    </div>
  );
}
