import { setTimeout as sleep } from 'node:timers/promises';
import { vi } from 'vitest';

const ENDING_MS = 800;

interface Watched {
  handle: NodeJS.Timeout;
  run: () => void;
  /** On the clock that only `pass` moves. */
  due: number;
  ms: number;
  isInterval: boolean;
}

/** Knows the timers that are set while it watches: which are still running, and what is due when time passes. */
export class TimerWatch {
  private readonly timers = new Set<Watched>();
  private readonly real = { setTimeout, setInterval };
  private passed = 0;

  constructor() {
    const watched =
      (kind: 'setTimeout' | 'setInterval') =>
      (callback: Function, ms = 0, ...values: unknown[]) => {
        const run = () => void callback(...values);
        const handle = this.real[kind](run, ms);
        this.timers.add({ handle, run, due: this.passed + ms, ms, isInterval: kind === 'setInterval' });
        return handle;
      };
    Object.assign(globalThis, { setTimeout: watched('setTimeout'), setInterval: watched('setInterval') });
  }

  stop(): void {
    Object.assign(globalThis, this.real);
  }

  /** The lengths of those that keep the process alive, once the sockets and requests have had time to end. */
  async leftOver(): Promise<number[]> {
    const start = performance.now();
    for (;;) {
      const alive = [...this.timers].filter((timer) => isRunning(timer) && timer.handle.hasRef());
      if (alive.length === 0 || performance.now() - start > ENDING_MS) return alive.map(({ ms }) => ms);
      await sleep(1);
    }
  }

  /** Moves the date on and fires what is due, in order. Timers that are set meanwhile wait for the next time. */
  async pass(ms: number, afterEach: () => Promise<unknown>): Promise<void> {
    const end = this.passed + ms;
    const timers = [...this.timers];
    for (;;) {
      const [next] = timers
        .filter((timer) => isRunning(timer) && timer.due <= end)
        .toSorted((a, b) => a.due - b.due);
      this.moveTo(next?.due ?? end);
      if (!next) return;
      if (next.isInterval) next.due += next.ms;
      else clearTimeout(next.handle);
      next.run();
      await afterEach();
    }
  }

  private moveTo(time: number): void {
    if (time <= this.passed) return;
    vi.setSystemTime(Date.now() + time - this.passed);
    this.passed = time;
  }
}

/** Node marks a timer that has fired or was cleared. */
const isRunning = ({ handle }: Watched) => !Reflect.get(handle, '_destroyed');
