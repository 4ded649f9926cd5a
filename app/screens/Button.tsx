import { type ComponentProps, useState } from 'react';

/** A button that can be disabled. Browsers take the keyboard's focus from a disabled one; this one keeps it. */
export function Button({ disabled = false, onClick, ...rest }: ComponentProps<'button'>) {
  const [hasFocus, setHasFocus] = useState(false);
  return (
    <button
      type="button"
      {...rest}
      disabled={disabled && !hasFocus}
      aria-disabled={disabled || undefined}
      onClick={disabled ? (event) => event.preventDefault() : onClick}
      onFocus={() => setHasFocus(true)}
      // It stays the active element when the user only goes to another window.
      onBlur={({ target }) => setHasFocus(target === document.activeElement)}
    />
  );
}
