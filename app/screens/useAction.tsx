import { useState } from 'react';

interface Outcome {
  text: string;
  isError: boolean;
}

/** Runs what a button starts, and keeps whether it still runs and what it said or raised. */
export function useAction() {
  const [isBusy, setIsBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>();

  async function run(failureText: string, action: () => Promise<string | void>): Promise<void> {
    setIsBusy(true);
    setOutcome(undefined);
    try {
      const text = await action();
      if (text) setOutcome({ text, isError: false });
    } catch (error) {
      const text = (error instanceof Error && error.message) || failureText;
      setOutcome({ text, isError: true });
    }
    setIsBusy(false);
  }

  return { isBusy, outcome, run };
}

/** The message below an action's controls. */
export function OutcomeText({ outcome }: { outcome: Outcome | undefined }) {
  if (!outcome) return null;
  const { text, isError } = outcome;
  return (
    <p className={isError ? 'outcome bad' : 'outcome good'} role={isError ? 'alert' : 'status'}>
      {text}
    </p>
  );
}
