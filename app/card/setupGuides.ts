import { bybitWebHost, relayAddressText, relayOutgoingAddress } from '../engine/settings.ts';

interface SetupStep {
  titel: string;
  /** Where to go in the exchange's pages. */
  wo?: string;
  text: string;
  /** What to copy. The hint stands in for a value that the app does not know. */
  werte?: { label: string; wert: string; hint?: string }[];
}

export interface SetupGuide {
  name: string;
  schritte: SetupStep[];
}

const ipRelease = [{ label: 'IP-Freigabe', wert: relayOutgoingAddress, hint: relayAddressText }];

/** What an exchange needs before it pays out to the card's address for Base and Arbitrum. Others cannot pay yet. */
export const setupGuides: Record<string, (evm: string) => SetupGuide> = {
  bybit: (evm) => ({
    name: 'Bybit',
    schritte: [
      {
        titel: 'API-Schlüssel darf auszahlen',
        wo: 'Konto → API → beim Schlüssel auf „Edit“',
        text: 'Unter „Wallet“ das Recht Withdraw setzen. Bybit verlangt dann zwingend eine feste IP — trag genau diese ein. Ohne IP läuft der Schlüssel außerdem nach 90 Tagen ab.',
        werte: ipRelease,
      },
      {
        titel: 'Adresse ins Adressbuch',
        wo: 'Assets → Withdraw → Address Book (nicht die API-Seite!)',
        text: 'Bybit zahlt über die API NUR an hinterlegte Adressen aus — das ersetzt die Bestätigung per Code. ACHTUNG, hier stolpern die meisten: Der Eintrag gilt für ein Paar aus Münze UND Netzwerk. Im Feld „Assets“ muss USDC stehen, als Netzwerk BASE. Ein Eintrag für eine andere Münze oder ein anderes Netzwerk nützt für diese Auszahlung nichts.',
        werte: [
          { label: 'Seite', wert: `${bybitWebHost}/user/assets/money-address` },
          { label: 'Assets', wert: 'USDC' },
          { label: 'Network', wert: 'BASE' },
          { label: 'Adresse', wert: evm },
        ],
      },
      {
        titel: 'Wartezeit abwarten',
        text: 'Nach dem Eintragen sperrt Bybit die Adresse üblicherweise 24 Stunden. Vorher schlägt jede Auszahlung mit „address chain … not equal“ fehl, obwohl alles richtig eingetragen ist.',
      },
    ],
  }),
};
