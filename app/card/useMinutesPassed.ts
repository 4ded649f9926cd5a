import { useEffect, useState } from 'react';

/** Whole minutes since the component appeared; draws it anew with each of them. */
export function useMinutesPassed(): number {
  const [minutes, setMinutes] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setMinutes((passed) => passed + 1), 60_000);
    return () => clearInterval(timer);
  }, []);
  return minutes;
}
