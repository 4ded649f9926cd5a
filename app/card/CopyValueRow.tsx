/*
 * Shows a labelled value with a button that copies it and confirms this for 1.5 seconds. A
 * successful write sets isCopied, and the effect on that flag starts the timer that clears it.
 */
import { useEffect, useId, useState } from 'react';
import { Button } from '../screens/Button.tsx';

const shownMs = 1500;

export function CopyValueRow({ label, value }: { label: string; value: string }) {
  const [isCopied, setIsCopied] = useState(false);
  const labelId = useId();

  useEffect(() => {
    if (!isCopied) return;
    // The cleanup cancels the timer on unmount. Another click while the flag is set changes no
    // state, so it does not prolong the confirmation.
    const timer = setTimeout(() => setIsCopied(false), shownMs);
    return () => clearTimeout(timer);
  }, [isCopied]);

  async function copy() {
    try {
      await navigator.clipboard.writeText(value);
      setIsCopied(true);
    } catch {
      // The value stands there to be copied by hand.
    }
  }

  return (
    <div className="copy-value">
      <span id={labelId} className="muted">
        {label}
      </span>
      <code>{value || '—'}</code>
      <Button aria-describedby={labelId} disabled={!value} onClick={() => void copy()}>
        {isCopied ? 'kopiert' : 'kopieren'}
      </Button>
    </div>
  );
}
