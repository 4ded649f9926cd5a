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

/** What each exchange needs before it pays out to the card's address for Base and Arbitrum. */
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
  binance: (evm) => ({
    name: 'Binance',
    schritte: [
      {
        titel: 'API-Schlüssel darf auszahlen',
        wo: 'Profil → API-Verwaltung → Bearbeiten',
        text: '„Enable Withdrawals“ aktivieren. Binance erlaubt das nur mit IP-Beschränkung — trag diese Adresse ein.',
        werte: ipRelease,
      },
      {
        titel: 'Adresse in die Auszahlungsliste',
        wo: 'Wallet → Auszahlungsadressen (Address Management)',
        text: 'Adresse hinzufügen und das Häkchen „Whitelist“ setzen. Ist die Whitelist im Konto aktiv, sind API-Auszahlungen ausschließlich an diese Adressen möglich — genau das ist der Schutz.',
        werte: [
          { label: 'Münze', wert: 'USDT' },
          { label: 'Netzwerk', wert: 'Arbitrum One (ARBITRUM)' },
          { label: 'Adresse', wert: evm },
        ],
      },
      {
        titel: 'Achtung bei USDT auf Arbitrum',
        text: 'Prüfe vor der ersten Aufbuchung, ob deine Karte USDT auf Arbitrum annimmt. Manche Börsen führen dort eine gebrückte Variante (USDT0), die nicht überall gutgeschrieben wird. Über Solana stellt sich die Frage nicht.',
      },
    ],
  }),
  bitget: (evm) => ({
    name: 'Bitget',
    schritte: [
      {
        titel: 'API-Schlüssel darf auszahlen',
        wo: 'Konto → API-Verwaltung → Bearbeiten',
        text: 'Recht „Withdraw“ setzen und die IP eintragen.',
        werte: ipRelease,
      },
      {
        titel: 'Adresse ins Adressbuch',
        wo: 'Assets → Withdraw → Address Book',
        text: 'Münze USDC, Netzwerk Base. Bitget hat auf Base die günstigste Gebühr (0,10) — deshalb wählt die App diese Strecke, sobald dort genug liegt.',
        werte: [
          { label: 'Münze', wert: 'USDC' },
          { label: 'Netzwerk', wert: 'Base' },
          { label: 'Adresse', wert: evm },
        ],
      },
    ],
  }),
};
