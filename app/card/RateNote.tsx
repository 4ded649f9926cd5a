/*
 * Explains in words why the euros on the card can differ from the target, filling in target, coin
 * and current rate. It only displays: nothing is converted or saved here.
 */
import { formatCardAmount, settingText } from './amounts.ts';
import type { CardRate } from './conversion.ts';

/** Why a top-up misses its target by some cents. */
export function RateNote({ soll, coin, rate }: { soll: number; coin: string; rate: CardRate }) {
  // The bracket with the rate appears only when rate.source is set. DecisionBox calls a rate
  // without a source estimated, so such a rate is not quoted here as if it had been looked up.
  return (
    <div className="muted box">
      <p>
        <strong>Warum am Ende nicht exakt {settingText(soll)} € stehen</strong>
        <br />
        Deine Karte rechnet in <strong>Euro</strong>, die Börsen zahlen <strong>Dollar-Stablecoins</strong>{' '}
        aus. Die App rechnet die Lücke mit dem aktuellen Kurs um
        {rate.source && ` (${formatCardAmount(rate.rate)} ${coin} je €, Quelle ${rate.source})`} und schickt
        genau diesen Betrag. Umgerechnet wird dann aber bei Bleap — zu dessen Kurs in dem Moment, in dem das
        Geld ankommt. Zwischen Absenden und Ankommen liegen ein bis zwei Minuten, in denen sich der Kurs
        bewegt.
      </p>
      <p>
        Erwarte also <strong>{settingText(soll)} € auf ein paar Cent genau</strong>, nicht auf den Cent. Ist
        der Kurs gar nicht abrufbar, wird <strong>nicht</strong> aufgebucht — ein geratener Kurs würde dich
        bei jedem Mal Geld kosten.
      </p>
    </div>
  );
}
