/*
 * Shows how to get the card in one of three forms: a single line when hidden, a heading when
 * folded, or the whole guide. Two flags passed in decide which. The components hold no state of
 * their own: their buttons save the flags to cardStore, and the view changes once the new flags
 * are passed down.
 */
import { cardProviderUrl } from '../engine/settings.ts';
import { cardStore } from './cardStore.ts';

/** How to get the payment card; whoever has one hides it. */
export function GetCardGuide({ isHidden, isOpen }: { isHidden: boolean; isOpen: boolean }) {
  // Hidden wins over open. The link back sets both flags, so the guide returns unfolded whatever
  // isOpen held before.
  if (isHidden) {
    return (
      <p className="card-owned">
        ✓&nbsp;Karte vorhanden{' '}
        <button
          type="button"
          className="link"
          onClick={() => cardStore.save({ isGuideHidden: false, isGuideOpen: true })}
        >
          Anleitung wieder zeigen
        </button>
      </p>
    );
  }
  // The body is mounted only while open. Assistive technology learns the state from aria-expanded,
  // which is why the chevron is hidden from it.
  return (
    <section className="card foldable">
      <h2>
        <button type="button" aria-expanded={isOpen} onClick={() => cardStore.save({ isGuideOpen: !isOpen })}>
          Karte holen{' '}
          <span className="chevron" aria-hidden="true">
            ⌄
          </span>
        </button>
      </h2>
      {isOpen && <Guide />}
    </section>
  );
}

/**
 * The link to the provider appears only when cardProviderUrl is not empty, and its rel value keeps
 * the opened page from getting a handle on this window. The button at the end passes only
 * isGuideHidden, so it asks for no change to isGuideOpen.
 */
function Guide() {
  return (
    <>
      <p className="muted">
        Die Karte wird von <strong>Bleap</strong> ausgegeben, nicht von Tallora. Konto, Ausweisprüfung und
        Karte liegen dort; diese App zeigt nur den Stand und rechnet das Nachfüllen durch.
      </p>
      <ol>
        <li>In der Bleap-App ausweisen — dauert üblicherweise unter fünf Minuten.</li>
        <li>
          <strong>Virtuelle Karte</strong> — sofort da, kostenlos, keine Monats- oder Jahresgebühr.
        </li>
        <li>
          In Apple&nbsp;Pay oder Google&nbsp;Pay legen. Damit zahlst du überall, wo kontaktlos geht — also
          praktisch überall.
        </li>
        <li>Aufladen über die Adressen unten — was das bei welcher Börse kostet, rechnet diese App aus.</li>
      </ol>
      {cardProviderUrl && (
        <a className="button" href={cardProviderUrl} target="_blank" rel="noopener noreferrer">
          Bei Bleap holen ↗
        </a>
      )}
      <p className="muted">
        Eine physische Karte gibt es auf Wunsch zusätzlich (Versand in zwei Werktagen) — gebraucht wird sie
        fast nur noch für Bargeld am Automaten und für Kautionen bei Mietwagen oder Hotels.
        <br />
        Zu wissen vorab: Guthaben wird erst ausgebbar, wenn du es in der Bleap-App in Euro umwandelst —
        kostenlos und sofort, aber ein Handgriff. Die Ausgabegrenzen liegen je nach Stufe bei 2.000, 5.000 und
        7.000 Euro.
      </p>
      <div className="actions">
        <button type="button" onClick={() => cardStore.save({ isGuideHidden: true })}>
          Karte habe ich — ausblenden
        </button>
      </div>
    </>
  );
}
