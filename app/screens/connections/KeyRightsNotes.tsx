/*
 * Shows two fixed notices about the rights of an API key: reading is enough for the portfolio, and
 * only automatic card top-ups need more. It has no state; the address for the IP restriction comes
 * from the settings, so the advice follows the configuration.
 */
import { relayAddressText } from '../../engine/settings.ts';
import { Sign } from '../Sign.tsx';

/** Which rights an exchange's key needs, and how to keep the one dangerous right safe. */
export function KeyRightsNotes() {
  // The fragment adds no element of its own, so both notices become direct children of the form's
  // card.
  return (
    <>
      <p className="notice">
        <Sign emoji="🔒" /> <strong>Nur Lesen genügt</strong> — für Portfolio, Kurse und Auswertungen. Kein
        Handels-Häkchen, kein Auszahlungs-Häkchen. Ein solcher Schlüssel kann nichts anrichten, selbst wenn er
        in falsche Hände gerät.
      </p>
      <p className="notice">
        <Sign emoji="💳" /> <strong>Ausnahme: automatisches Aufbuchen der Karte.</strong> Dafür braucht der
        Schlüssel von Bybit das Recht <em>Withdraw</em> — anders kann keine App Geld von deiner Börse zur
        Karte schicken. Sichere ihn dann zweifach ab: <strong>IP-Beschränkung auf {relayAddressText}</strong>{' '}
        und deine Karten-Adresse im <strong>Adressbuch der Börse</strong>. Beides zusammen heißt: Selbst ein
        gestohlener Schlüssel könnte Geld nur an deine eigene Wallet schicken, und nur von diesem Rechner aus.
        Das <em>Handels</em>-Häkchen bleibt in beiden Fällen aus. Ein Schlüssel genügt für beides. Ein Konto,
        das mit zwei Schlüsseln verbunden ist, zählt doppelt.
      </p>
    </>
  );
}
