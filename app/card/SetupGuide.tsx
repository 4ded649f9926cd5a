/*
 * Shows the steps for setting up an exchange so that it can pay out to the address in evm. The
 * steps come from setupGuides, each with a title, a text and optionally a place and values, and
 * are folded away at first. An exchange without a guide gets a notice in their place.
 */
import { useState } from 'react';
import { Sign } from '../screens/Sign.tsx';
import { CopyValueRow } from './CopyValueRow.tsx';
import { setupGuides } from './setupGuides.ts';
import { nameOf } from './topUpTexts.ts';

/** What to set up at the exchange so that it pays out to the card. */
export function ExchangeSetupGuide({ exchange, evm }: { exchange: string; evm: string }) {
  const [isOpen, setIsOpen] = useState(false);
  // An exchange without an entry yields undefined, and the optional call is then skipped. The
  // guide is built anew at each render, so its values follow a changed evm.
  const guide = setupGuides[exchange]?.(evm);
  if (!guide) {
    return (
      <p className="notice">
        <Sign emoji="ℹ️" /> Aufbuchen kann die App zurzeit nur von Bybit. Gib dem Schlüssel von{' '}
        {nameOf(exchange)} kein Auszahlungsrecht.
      </p>
    );
  }
  // In the list below, a value that is empty but has a hint shows the hint. An empty one without a
  // hint still gets a CopyValueRow, which shows a dash and disables its button. Titles serve as
  // keys for the steps and labels for the values, so they must be unique within their list.
  const { name, schritte } = guide;
  return (
    <section className="card foldable">
      <h2>
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          {isOpen ? '▾' : '▸'} So richtest du {name} ein, damit das Aufbuchen funktioniert
        </button>
      </h2>
      {isOpen && (
        <>
          <p className="muted">
            Drei Dinge müssen bei {name} eingestellt sein. Fehlt eines, meldet die Börse nur eine kryptische
            Fehlermeldung — deshalb hier die konkreten Werte.
          </p>
          <ol className="setup-steps">
            {schritte.map(({ titel, wo, text, werte = [] }) => (
              <li key={titel}>
                <strong>{titel}</strong>
                {wo && <p className="place">{wo}</p>}
                <p className="muted">{text}</p>
                {werte.map(({ label, wert, hint }) =>
                  !wert && hint ? (
                    <p key={label}>
                      <span className="muted">{label}:</span> <em>{hint}</em>
                    </p>
                  ) : (
                    <CopyValueRow key={label} label={label} value={wert} />
                  ),
                )}
              </li>
            ))}
          </ol>
        </>
      )}
    </section>
  );
}
