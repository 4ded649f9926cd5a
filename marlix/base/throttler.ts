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

/** A request on its way through one line after the other. Rolling windows count it from when it has left the last. */
export class Passage {
  leftAt = Infinity;
  readonly lines: Throttler[] = [];
  /** Settles when it has passed its own lines, and only the common one may be left. */
  readonly underway: Promise<void>;
  private settle!: () => void;

  constructor() {
    this.underway = new Promise((resolve) => {
      this.settle = resolve;
    });
  }

  leaveLines(): void {
    this.settle();
    for (const line of this.lines) line.expected.delete(this);
  }

  end(): void {
    this.leaveLines();
    this.leftAt = performance.now();
    for (const line of this.lines) line.lookAgain();
  }
}

/** Releases waiting requests in the order of their arrival, as fast as the rate limit allows. */
export class Throttler {
  config: ThrottlerConfig;
  running = false;
  private readonly queue: { release: () => void; cost: number; restMs: number; passage?: Passage }[] = [];
  /** Requests that count here and have not passed their own lines yet: they may still stand in another one. */
  readonly expected = new Set<Passage>();
  private admitted: { passage: { leftAt: number }; cost: number }[] = [];
  private lastRefill = 0;
  private endPause: (() => void) | undefined;
  private placeBehind: Promise<void> | undefined;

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

  /** Resolves when the request may go; the next one waits for so many milliseconds at least. */
  throttle(cost = this.config.cost, restMs = 0, passage?: Passage): Promise<void> {
    this.placeBehind = undefined;
    return new Promise((release) => {
      this.queue.push({ release, cost, restMs, ...(passage && { passage }) });
      if (!this.running) void this.run();
    });
  }

  /**
   * The same for one line of several. With room, there is nothing to wait for: a later request that does not stand in this
   * line would else overtake.
   */
  enter(cost: number, passage: Passage): Promise<void> | undefined {
    if (this.queue.length > 0 || !this.hasRoom(cost)) return this.throttle(cost, 0, passage);
    this.admit(cost, passage);
    return undefined;
  }

  /** Takes room without waiting for it. */
  count(cost: number, passage: Passage): void {
    passage.lines.push(this);
    // The debt begins now, whenever somebody has waited here last.
    this.payWhileIdle();
    // Else nobody would clear away what has left the window.
    this.hasRoom(cost);
    this.admit(cost, passage);
  }

  /** Tells those that only wait for others that this request is to pass here. */
  expect(passage: Passage): void {
    passage.lines.push(this);
    this.expected.add(passage);
  }

  /** What costs nothing only waits for those before it. */
  follow(): Promise<void>[] {
    return [...this.expected].map(({ underway }) => underway);
  }

  /** Pays a debt with the time in which nobody has waited, if that was longer than so many milliseconds. */
  payWhileIdle(leastMs = 0): void {
    const { config } = this;
    const now = performance.now();
    if (this.queue.length > 0 || now - this.lastRefill <= leastMs) return;
    if (config.tokens < 0)
      config.tokens = Math.min(config.tokens + config.refillRate * (now - this.lastRefill), 0);
    this.lastRefill = now;
  }

  /** Lets everybody go at once, for what they wait with is no longer wanted. */
  clear(): void {
    for (const { release } of this.queue.splice(0)) release();
    this.endPause?.();
  }

  /**
   * Waits, at no cost, for those that stand here. Until somebody else comes, all who do so share a place: an order behind
   * hundreds of them waits for one. Where nobody stands and nothing is owed, there is nothing to wait for.
   */
  waitBehind(): Promise<void> | undefined {
    if (this.queue.length === 0 && this.hasRoom(0)) return undefined;
    return (this.placeBehind ??= this.throttle(0));
  }

  /** A request that it counts has left. */
  lookAgain(): void {
    if (!this.isLeaky) this.endPause?.();
  }

  private get isLeaky(): boolean {
    return this.config.algorithm === 'leakyBucket';
  }

  private hasRoom(cost: number): boolean {
    if (this.isLeaky) return this.config.tokens >= 0;
    const start = performance.now() - this.config.windowSize;
    this.admitted = this.admitted.filter(({ passage }) => passage.leftAt > start);
    const weight = this.admitted.reduce((sum, entry) => sum + entry.cost, 0);
    // A request heavier than a whole window would otherwise wait for ever.
    return this.admitted.length === 0 || weight + cost <= this.config.maxWeight!;
  }

  private admit(cost: number, passage: { leftAt: number } = { leftAt: performance.now() }): void {
    if (this.isLeaky) this.config.tokens -= cost;
    else if (cost > 0) this.admitted.push({ passage, cost });
  }

  private async run(): Promise<void> {
    this.running = true;
    // Idle time between two bursts earns no tokens.
    this.lastRefill = performance.now();
    for (let head = this.queue[0]; head; head = this.queue[0]) {
      const { cost, restMs, passage } = head;
      await (this.isLeaky ? this.awaitTokens() : this.awaitRoom(cost));
      this.admit(cost, passage);
      if (this.queue[0] === head) this.queue.shift();
      head.release();
      // The released request gets as far as its first wait before the next one goes.
      await (restMs > 0 ? this.pause(restMs) : sleep(0));
    }
    this.running = false;
  }

  private async awaitTokens(): Promise<void> {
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
  }

  private async awaitRoom(cost: number): Promise<void> {
    while (this.queue.length > 0 && !this.hasRoom(cost)) {
      const oldest = Math.min(...this.admitted.map(({ passage }) => passage.leftAt));
      await this.pause(oldest + this.config.windowSize - performance.now());
    }
  }

  private pause(ms: number): Promise<void> {
    return new Promise((resolve) => {
      // While all requests stand in later lines, only the end of a passage tells more.
      const cancel = ms < Infinity ? setTimeout_safe(resolve, ms) : () => {};
      this.endPause = () => {
        cancel();
        resolve();
      };
    });
  }
}
