import { type ComponentProps, useState } from 'react';
import { Sign } from './Sign.tsx';

interface Props extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** Names the button that shows or masks the text. */
  toggleLabel: string;
  onChange: (text: string) => void;
}

/** A masked text field that can show its text. */
export function SecretField({ toggleLabel, onChange, ...input }: Props) {
  const [isShown, setIsShown] = useState(false);
  return (
    <span className="secret-field">
      <input
        autoComplete="off"
        autoCapitalize="off"
        spellCheck={false}
        {...input}
        type={isShown ? 'text' : 'password'}
        onChange={({ target }) => onChange(target.value)}
      />
      <button type="button" className="plain" aria-label={toggleLabel} onClick={() => setIsShown(!isShown)}>
        <Sign emoji={isShown ? '🙈' : '👁️'} />
      </button>
    </span>
  );
}
