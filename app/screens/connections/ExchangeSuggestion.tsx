/*
 * Sends the name of a missing exchange to the maker's service and shows how that went. It keeps
 * its own action state, apart from that of the form around it, so sending a suggestion does not
 * lock the form's fields.
 */
import { useState } from 'react';
import { suggestExchange } from '../../engine/makerService.ts';
import { Button } from '../Button.tsx';
import { OutcomeText, useAction } from '../useAction.tsx';

/** Lets the user suggest an exchange that the catalogue lacks. */
export function ExchangeSuggestion() {
  const [name, setName] = useState('');
  const { isBusy, outcome, run } = useAction();

  const send = () =>
    run('', async () => {
      // A refusal comes back as a false value, not as an exception. Throwing here skips the reset
      // below, so the name stays in the field for another try.
      if (!(await suggestExchange(name.trim()))) {
        throw new Error('Konnte nicht gesendet werden — bitte später erneut versuchen.');
      }
      setName('');
      return 'Danke! Dein Vorschlag ist bei uns eingegangen — wir versuchen, die Börse zu ergänzen.';
    });

  return (
    <div className="suggestion">
      <label htmlFor="suggestion">Börse nicht dabei? Schlag sie vor — wir versuchen, sie zu ergänzen.</label>
      <div className="field-row">
        <input
          id="suggestion"
          placeholder="z. B. Bitstamp, Bitfinex …"
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <Button disabled={isBusy || !name.trim()} onClick={() => void send()}>
          {isBusy ? 'Sende…' : 'Vorschlagen'}
        </Button>
      </div>
      <OutcomeText outcome={outcome} />
    </div>
  );
}
