import { useState } from 'react';
import { cardStore } from './cardStore.ts';
import type { TopUpConfig } from './decision.ts';

interface Props {
  name: keyof TopUpConfig;
  label: string;
  config: TopUpConfig;
}

/** An emptied field counts as 0. */
const amountOf = (text: string): number => Number(text.replace(',', '.'));

/** An amount that takes effect while it is typed. */
export function SettingField({ name, label, config }: Props) {
  const value = config[name];
  const [typed, setTyped] = useState(String(value));

  function edit(text: string) {
    const amount = amountOf(text);
    if (!Number.isFinite(amount) || amount < 0) return;
    setTyped(text);
    cardStore.save({ config: { ...cardStore.getState().config, [name]: amount } });
  }

  const isAsTyped = amountOf(typed) === value;
  return (
    <label className="field">
      {label}
      <input
        inputMode="decimal"
        autoComplete="off"
        value={isAsTyped ? typed : String(value)}
        onChange={({ target }) => edit(target.value)}
      />
    </label>
  );
}
