/*
 * Collects the data of a new connection, has connectExchange test and store it, and then tells the
 * parent through onSaved. The chosen catalogue entry decides which fields appear, while all typed
 * text lives in one draft object. A button click and the Enter key lead to the same save, and
 * isBusy locks the fields while it runs.
 */
import { useEffect, useState } from 'react';
import { type ConnectionDraft, connectExchange } from '../../engine/connectionChanges.ts';
import { exchangeCatalogue } from '../../engine/exchangeCatalogue.ts';
import { Button } from '../Button.tsx';
import { onEnter } from '../onEnter.ts';
import { SecretField } from '../SecretField.tsx';
import { OutcomeText, useAction } from '../useAction.tsx';
import { ExchangeSuggestion } from './ExchangeSuggestion.tsx';
import { KeyRightsNotes } from './KeyRightsNotes.tsx';

/**
 * The cast tells the compiler that the catalogue has at least one entry; with an empty one, the
 * form could not start.
 */
const [firstOption] = exchangeCatalogue as [(typeof exchangeCatalogue)[number]];
const emptyDraft = (label: string): ConnectionDraft => ({ label, apiKey: '', apiSecret: '', passphrase: '' });

export function ConnectionForm({ onSaved }: { onSaved: () => void }) {
  const [option, setOption] = useState(firstOption);
  const [draft, setDraft] = useState(emptyDraft(firstOption.label));
  // While a connection is tested, the fields take nothing: they are emptied afterwards.
  const { isBusy, outcome, run } = useAction();
  // Merges into the latest draft, not the one of the last render, so that edits in quick
  // succession do not overwrite each other.
  const edit = (changes: Partial<ConnectionDraft>) => setDraft((last) => ({ ...last, ...changes }));

  useEffect(() => {
    // The listener exists only during a test, so at other times the page closes without a
    // question.
    if (!isBusy) return;
    // Until the test ends, the secret stands only here, and many exchanges show it only once: the browser asks first.
    const askBeforeLeaving = (event: Event) => event.preventDefault();
    window.addEventListener('beforeunload', askBeforeLeaving);
    return () => window.removeEventListener('beforeunload', askBeforeLeaving);
  }, [isBusy]);

  function choose(id: string) {
    // The ids come from the options below, which are built from the same catalogue, so an entry is
    // found.
    const chosen = exchangeCatalogue.find((entry) => entry.id === id)!;
    setOption(chosen);
    // A label the user wrote survives a change of exchange; an empty one, or one that equals a
    // catalogue label, follows the selection. If no entry is called "Sparkonto", that text stays,
    // whereas the untouched label of the first entry is replaced by that of the new one. Key and
    // secret stay as typed.
    const isOwnLabel = draft.label.trim() && exchangeCatalogue.every(({ label }) => label !== draft.label);
    if (!isOwnLabel) edit({ label: chosen.label });
  }

  const save = () =>
    run('Speichern fehlgeschlagen', async () => {
      // If this throws, the draft is left as it is, so the user can correct a field without typing
      // the secret again.
      const result = await connectExchange(option, draft);
      // Key, secret and passphrase leave the form once they are stored. The exchange stays
      // selected, and its label is filled in again.
      setDraft(emptyDraft(option.label));
      onSaved();
      return result;
    });

  // Enter does not pass through the button, so its disabled state does not help here: without this
  // check, a second press would start a second save.
  const onKeyDown = onEnter(() => {
    if (!isBusy) void save();
  });

  return (
    <section className="card form">
      <h2>Neue Verbindung</h2>
      <KeyRightsNotes />
      <label>
        Exchange
        <select value={option.id} disabled={isBusy} onChange={({ target }) => choose(target.value)}>
          {exchangeCatalogue.map(({ id, label, supported }) => (
            <option key={id} value={id} disabled={!supported}>
              {supported ? label : `${label} (in Arbeit)`}
            </option>
          ))}
        </select>
      </label>
      <ExchangeSuggestion />
      <label>
        Bezeichnung
        <input
          placeholder="z. B. Binance Spot Hauptkonto"
          value={draft.label}
          readOnly={isBusy}
          onKeyDown={onKeyDown}
          onChange={({ target }) => edit({ label: target.value })}
        />
      </label>
      <label>
        API-Key
        <input
          autoComplete="off"
          autoCapitalize="off"
          spellCheck={false}
          value={draft.apiKey}
          readOnly={isBusy}
          onKeyDown={onKeyDown}
          onChange={({ target }) => edit({ apiKey: target.value })}
        />
      </label>
      <div className="field">
        <label htmlFor="api-secret">API-Secret</label>
        <SecretField
          id="api-secret"
          placeholder={option.hasNoSecret && 'Leer lassen, wenn es keines gibt'}
          toggleLabel="Secret anzeigen oder verbergen"
          value={draft.apiSecret}
          readOnly={isBusy}
          onKeyDown={onKeyDown}
          onChange={(apiSecret) => edit({ apiSecret })}
        />
      </div>
      {option.needsPassphrase && (
        <div className="field">
          <label htmlFor="api-passphrase">API-Passphrase</label>
          <SecretField
            id="api-passphrase"
            placeholder={`Bei der ${option.label}-API-Erstellung vergebene Passphrase`}
            toggleLabel="Passphrase anzeigen oder verbergen"
            value={draft.passphrase}
            readOnly={isBusy}
            onKeyDown={onKeyDown}
            onChange={(passphrase) => edit({ passphrase })}
          />
        </div>
      )}
      <OutcomeText outcome={outcome} />
      <Button className="primary" disabled={isBusy} onClick={() => void save()}>
        {isBusy ? 'Teste & speichere…' : 'Verbindung speichern + testen'}
      </Button>
    </section>
  );
}
