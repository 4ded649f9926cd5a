/*
 * Edits one numeric setting as text and saves it with each valid keystroke. The raw text stays in
 * typed, so "12," survives while 12 is stored; leaving the field shows the stored value in its
 * plain form.
 */
import { useState } from 'react';
import { amountOfSetting, settingText } from './amounts.ts';
import { cardStore } from './cardStore.ts';
import type { TopUpConfig } from './decision.ts';

interface Props {
  name: keyof TopUpConfig;
  label: string;
  config: TopUpConfig;
}

/** An amount that takes effect while it is typed. */
export function SettingField({ name, label, config }: Props) {
  const value = config[name];
  const [typed, setTyped] = useState(settingText(value));

  function edit(text: string) {
    const amount = amountOfSetting(text);
    // Rejected text reaches neither the state nor the store, so the field keeps its last content:
    // "12a" gives NaN and the "a" does not appear.
    if (!Number.isFinite(amount) || amount < 0) return;
    setTyped(text);
    // Takes the config fresh from the store rather than from the prop, which may be older than a
    // change made through another field.
    cardStore.save({ config: { ...cardStore.getState().config, [name]: amount } });
  }

  // When the value changes elsewhere, for example through the button in LimitsWarning, typed no
  // longer matches it and the stored value is shown instead.
  const isAsTyped = amountOfSetting(typed) === value;
  return (
    <label className="field">
      {label}
      <input
        inputMode="decimal"
        autoComplete="off"
        value={isAsTyped ? typed : settingText(value)}
        onChange={({ target }) => edit(target.value)}
        onBlur={() => setTyped(settingText(value))}
      />
    </label>
  );
}
