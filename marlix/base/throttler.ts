import { setTimeout_safe, sleep } from './support/timers.ts';

export interface ThrottlerConfig {
  /** Tokens added per millisecond of waiting. */
  refillRate: number;
  /** Seconds between two looks at the balance. */
  delay: number;
  capacity: number;
  /** The balance; below zero while a request is being paid off. */
  tokens: number;
  /** The cost of a request that names none. */
  cost: number;
  /** "leakyBucket", or a rolling window. */
  algorithm: string;
  /** Milliseconds. */
  windowSize: number;
  /** The total cost that fits into one window. */
  maxWeight?: number;
  /** Milliseconds per unit of cost. */
  rateLimit?: number;
}

/** Releases waiting requests in the order of their arrival, as fast as the rate limit allows. */
export class Throttler {
  config: ThrottlerConfig;
  running = false;
  private readonly queue: {
    release: () => void;
    cost: number;
    restMs: number;
    lastWait?: (() => Promise<void>) | undefined;
  }[] = [];
  private admitted: { timestamp: number; cost: number }[] = [];
  private lastRefill = 0;
  private endPause: (() => void) | undefined;

  constructor(config: Partial<ThrottlerConfig>) {
    this.config = {
      refillRate: 1,
      delay: 0.001,
      capacity: 1,
      tokens: 0,
      cost: 1,
      algorithm: 'leakyBucket',
      windowSize: 60000,
      ...config,
    };
    if (this.config.algorithm !== 'leakyBucket') {
      this.config.maxWeight ??= this.config.windowSize / this.config.rateLimit!;
    }
  }

  /**
   * Resolves when the request may go; the next one waits for so many milliseconds at least. With `lastWait`, it stands in
   * another line after a rolling window, which counts it from the end of that.
   */
  throttle(cost = this.config.cost, restMs = 0, lastWait?: () => Promise<void>): Promise<void> {
    return new Promise((release) => {
      this.queue.push({ release, cost, restMs, lastWait });
      if (!this.running) void this.run();
    });
  }

  /** Lets everybody go at once, for what they wait with is no longer wanted. */
  clear(): void {
    for (const { release } of this.queue.splice(0)) release();
    this.endPause?.();
  }

  private async run(): Promise<void> {
    this.running = true;
    // Idle time between two bursts earns no tokens.
    this.lastRefill = performance.now();
    for (let head = this.queue[0]; head; head = this.queue[0]) {
      if (this.config.algorithm === 'leakyBucket') await this.payTokens(head.cost);
      else await this.enterWindow(head.cost, head.lastWait);
      if (this.queue[0] === head) this.queue.shift();
      head.release();
      // The released request gets as far as its first wait before the next one goes.
      await (head.restMs > 0 ? this.pause(head.restMs) : sleep(0));
    }
    this.running = false;
  }

  private async payTokens(cost: number): Promise<void> {
    const { config } = this;
    const stepMs = Math.max(config.delay * 1000, 1);
    while (config.tokens < 0 && this.queue.length > 0) {
      const missingMs = -config.tokens / config.refillRate - (performance.now() - this.lastRefill);
      // A timer cannot run for weeks: a very long wait takes several.
      const steps = Math.min(Math.max(Math.ceil(missingMs / stepMs), 1), 60_000);
      await this.pause(steps * stepMs);
      const now = performance.now();
      const refilled = config.tokens + config.refillRate * (now - this.lastRefill);
      config.tokens = Math.min(refilled, config.capacity);
      this.lastRefill = now;
    }
    config.tokens -= cost;
  }

  private async enterWindow(cost: number, lastWait?: () => Promise<void>): Promise<void> {
    const { windowSize, maxWeight = 0 } = this.config;
    while (this.queue.length > 0) {
      const now = performance.now();
      this.admitted = this.admitted.filter(({ timestamp }) => timestamp > now - windowSize);
      const weight = this.admitted.reduce((sum, entry) => sum + entry.cost, 0);
      const oldest = this.admitted[0];
      // A request heavier than a whole window would otherwise wait for ever.
      if (!oldest || weight + cost <= maxWeight) {
        await lastWait?.();
        this.admitted.push({ timestamp: lastWait ? performance.now() : now, cost });
        return;
      }
      await this.pause(oldest.timestamp + windowSize - now);
    }
  }

  private pause(ms: number): Promise<void> {
    return new Promise((resolve) => {
      const cancel = setTimeout_safe(resolve, ms);
      this.endPause = () => {
        cancel();
        resolve();
      };
    });
  }
}
