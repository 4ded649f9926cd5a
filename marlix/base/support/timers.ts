/** A pending operation took longer than its caller would wait. */
export class TimedOut extends Error {
  constructor() {
    super('timed out');
    this.name = 'TimedOut';
  }
}

const nothing = () => {};

type StartTimer = (callback: () => void, ms: number) => any;

/** Epoch milliseconds that run on evenly when the system's clock is set. */
const steadyTime = () => performance.timeOrigin + performance.now();

/** Calls back when the time is really over, since platform timers may fire early; returns how to cancel it. */
export function setTimeout_safe(
  callback: () => void,
  ms: number,
  startTimer: StartTimer = setTimeout,
  targetTime: number = steadyTime() + ms,
): () => void {
  // a platform timer would fire at once
  if (ms >= 2147483647) {
    throw new Error(`setTimeout() function was called with unrealistic value of ${ms}`);
  }
  let cancelRest = nothing;
  const timer = startTimer(() => {
    const rest = targetTime - steadyTime();
    if (rest > 0) cancelRest = setTimeout_safe(callback, rest, startTimer, targetTime);
    else callback();
  }, ms);
  return () => {
    clearTimeout(timer);
    cancelRest();
  };
}

export const sleep = (ms: number): Promise<void> =>
  new Promise((resolve) => {
    setTimeout_safe(resolve, ms);
  });

/** The outcome of the pending operation, or `TimedOut` when it takes longer. */
export async function timeout<Result>(ms: number, pending: PromiseLike<Result>): Promise<Result> {
  let cancel = nothing;
  const expired = new Promise<never>((_resolve, reject) => {
    cancel = setTimeout_safe(() => reject(new TimedOut()), ms);
  });
  try {
    return await Promise.race([pending, expired]);
  } finally {
    cancel();
  }
}
