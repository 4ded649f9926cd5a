import { useEffect, useRef, useState } from 'react';
import type { Outcome } from '../engine/records.ts';

/**
 * Runs what a button starts, and keeps whether it still runs and what it said or raised, for as long as given. A plain
 * text is good news.
 */
export function useAction(keptForMs?: number) {
  const [isBusy, setIsBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>();

  useEffect(() => {
    if (!outcome || keptForMs === undefined) return;
    const timer = setTimeout(() => setOutcome(undefined), keptForMs);
    return () => clearTimeout(timer);
  }, [outcome, keptForMs]);

  async function run(failureText: string, action: () => Promise<Outcome | string | void>): Promise<void> {
    setIsBusy(true);
    setOutcome(undefined);
    try {
      const said = await action();
      if (said) setOutcome(typeof said === 'string' ? { text: said, isError: false } : said);
    } catch (error) {
      const text = (error instanceof Error && error.message) || failureText;
      setOutcome({ text, isError: true });
    }
    setIsBusy(false);
  }

  return { isBusy, outcome, run };
}

/** The message beside an action's controls. It comes into view, and screen readers announce it. */
export function OutcomeText({ outcome }: { outcome: Outcome | undefined }) {
  const message = useRef<HTMLParagraphElement>(null);

  useEffect(() => {
    if (!outcome) return;
    message.current?.scrollIntoView({ block: 'nearest' });
    // The pressed button may be gone by now, and the focus with it.
    if (document.activeElement === document.body) message.current?.focus({ preventScroll: true });
  }, [outcome]);

  // An alert is announced when it appears, a status only when it was there before its text.
  const [role, tone] = outcome?.isError ? ['alert', 'bad'] : ['status', 'good'];
  return (
    <p key={role} ref={message} role={role} tabIndex={-1} className={outcome ? `outcome ${tone}` : 'unseen'}>
      {outcome?.text}
    </p>
  );
}
