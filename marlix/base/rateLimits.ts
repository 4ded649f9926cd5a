import { Passage, Throttler, type ThrottlerConfig } from './throttler.ts';

/** What is known of a request when it asks for its turn. */
export interface PacedRequest {
  method: string;
  /** Of the endpoint table; the parts of a nested one with a space between them. */
  group: string;
  path: string;
  params: any;
  /** By the endpoint table. */
  cost: number;
  /** It only waits until the line is free, and leaves its place to others. */
  looks?: boolean;
}

type Choice = RegExp | ((request: PacedRequest) => boolean);

const isAmong = (choice: Choice | undefined, request: PacedRequest): boolean =>
  choice instanceof RegExp
    ? choice.test(`${request.method} ${request.group} ${request.path}`)
    : (choice?.(request) ?? false);

/** A limit that the exchange has beside the common one, with its own figures. */
export interface RateLimit {
  /** Which requests it holds: by an expression for "METHOD group path", or by anything that is known of them. */
  of: Choice;
  /** These requests count, too, but do not wait: what is read then leaves room for orders. */
  alsoCounts?: Choice;
  /**
   * These requests first wait, at no cost, for those that stand in the common line: what is read of the account would else
   * not tell of them. They leave from here. Without `apart`, they are charged there when they leave.
   */
  afterCommon?: Choice;
  /**
   * How much fits into `per` milliseconds. Alone, it is a cost, whose time follows `rateLimit`. Without both, requests go
   * one by one at `rateLimit`.
   */
  most?: number;
  per?: number;
  /** What a request counts, if not 1, or without `per` its cost. With 0, it only waits for those before it. */
  weight?: number | ((request: PacedRequest) => number);
  /**
   * What counts by itself, such as markets: one name for each order of a batch, each of which has the weight. A request
   * without a name waits in the lines of all.
   */
  by?: (request: PacedRequest) => string | string[] | undefined;
  /** These requests stay out of all later limits and of the common line. */
  apart?: boolean;
}

/** The entry of `params` of a look at an order that has left already. Being a symbol, it is never sent. */
const knownOrderMark = Symbol('known order');

/** For the looks that a change takes at its old order: they need not follow the others, or it would wait for them twice. */
export const knownOrderParams = { [knownOrderMark]: true };

const looksAtKnownOrder = ({ params }: PacedRequest): boolean => params[knownOrderMark] === true;

const isFollower = (limit: RateLimit | undefined, request: PacedRequest): boolean =>
  isAmong(limit?.afterCommon, request) && isAmong(limit?.of, request) && !looksAtKnownOrder(request);

/** A program's own throttler, or its own `throttle`, has the last word. */
const isOurs = (line: Throttler): boolean => line.throttle === Throttler.prototype.throttle;

/** There is room for all: what is read of the account only follows the orders, which may still wait in a later limit. */
export const readsAfterOrders = (of: Choice): RateLimit => ({
  of: (request) => isAmong(of, request) && !looksAtKnownOrder(request),
  most: Infinity,
  per: 1,
  weight: ({ method }) => (method === 'GET' ? 0 : 1),
});

/** The pace of the common line. */
export interface CommonPace {
  /** Milliseconds per unit of cost in the exchange's own windows. */
  rateLimit: number;
  tokenBucket: Partial<ThrottlerConfig>;
  /** The program wants it slower than the exchange does: then requests with figures of their own keep to it, too. */
  isSlowed: boolean;
}

/** Requests travel unequally fast: a tenth more time, and at most so many milliseconds, keeps them from meeting there. */
const LONGEST_RESERVE = 1000;

/** So many milliseconds later, a request has left if it may: lines of the same pace differ by one or two. */
const MOMENT = 5;

/** Waits for those that stand in the common line. Only what changes orders needs a place for itself there. */
function placeBehind(line: Throttler, { method }: PacedRequest): Promise<void> | undefined {
  if (!isOurs(line)) return line.throttle(0);
  return method === 'PUT' || method === 'DELETE' ? line.throttle(0, MOMENT) : line.waitBehind();
}

/** The lines that an exchange's table of limits makes. */
export class RateLimitLines {
  /** For each limit, by what counts by itself. */
  private readonly lines: Map<string, Throttler>[];
  private readonly limits: RateLimit[];
  private readonly pace: CommonPace;
  private isPaying = false;
  private waiting = 0;

  constructor(limits: RateLimit[], pace: CommonPace) {
    this.limits = limits;
    this.pace = pace;
    this.lines = limits.map(() => new Map());
  }

  /** Requests with the same text stand in the same lines. */
  nameOf(request: PacedRequest): string {
    return this.placesOf(request)
      .map((place) => `${place}${isFollower(this.limits[place], request)}`)
      .join();
  }

  /** Which limits hold the request. */
  private placesOf(request: PacedRequest): number[] {
    const places: number[] = [];
    for (const [place, { of, alsoCounts, apart }] of this.limits.entries()) {
      if (isAmong(alsoCounts, request)) places.push(place);
      if (!isAmong(of, request)) continue;
      places.push(place);
      if (apart) break;
    }
    return places;
  }

  /** Resolves when the request has passed its own lines and, unless it leaves from there, the common one. */
  async pass(request: PacedRequest, common: () => Throttler, commonCost = request.cost): Promise<void> {
    const passage = new Passage();
    const places = this.placesOf(request);
    const last = this.limits[places.at(-1)!];
    const keepsPace = !this.pace.isSlowed || last?.most === undefined;
    const isApart = keepsPace && last?.apart && isAmong(last.of, request);
    const isCharged = !last?.apart && isFollower(last, request) && isOurs(common());
    // The place is taken now, whatever else the request waits for until then.
    const ownPlace = isCharged ? placeBehind(common(), request) : undefined;
    let awaitsPlace = ownPlace !== undefined;
    void ownPlace?.then(() => (awaitsPlace = false));
    try {
      for (const place of places) {
        const limit = this.limits[place]!;
        if ((isApart || isCharged) && isFollower(limit, request)) {
          const getsPlaceNow = awaitsPlace && limit.most === undefined;
          const others = isCharged ? ownPlace : placeBehind(common(), request);
          if (others) await others;
          // Both lines have the same pace. Waiting here, too, it could come too late, and counting, it would put others off.
          if (getsPlaceNow) continue;
        }
        for (const turn of this.enter(place, request, passage)) {
          if (!isApart) void this.payOff(common);
          this.waiting++;
          await turn;
          this.waiting--;
        }
      }
      passage.leaveLines();
      if (isApart) return;
      if (isCharged) common().count(commonCost, passage);
      else await common().throttle(commonCost);
      if (this.waiting > 0) void this.payOff(common);
    } finally {
      passage.end();
    }
  }

  /** Goes through the lines of a limit. Where there is room, nothing is to be awaited: so a request keeps its place. */
  private *enter(place: number, request: PacedRequest, passage: Passage): Generator<Promise<void>> {
    const { alsoCounts, per } = this.limits[place]!;
    const { weight = per ? 1 : request.cost } = this.limits[place]!;
    const unit = typeof weight === 'function' ? weight(request) : weight;
    const lines = this.linesOf(place, request);
    if (request.looks) yield* lines.map(([line]) => line.throttle(0));
    else if (isAmong(alsoCounts, request))
      for (const [line, count] of lines) line.count(unit * count, passage);
    else if (unit === 0) yield* lines.flatMap(([line]) => line.follow());
    else {
      for (const [line] of lines) line.expect(passage);
      for (const [line, count] of lines) {
        const turn = line.enter(unit * count, passage);
        if (turn) yield turn;
      }
    }
  }

  /** While requests wait in their own lines, the last one of the common line is paid off. */
  private async payOff(common: () => Throttler): Promise<void> {
    if (this.isPaying) return;
    this.isPaying = true;
    // A program's own `throttle` may return nothing.
    await Promise.resolve(common().throttle(0)).catch(() => {});
    this.isPaying = false;
  }

  /** In the order of their names: else two batches would wait for each other for ever. */
  private linesOf(place: number, request: PacedRequest): [line: Throttler, count: number][] {
    const { by = () => '' } = this.limits[place]!;
    const lines = this.lines[place]!;
    const counts = new Map<string, number>();
    for (const name of [by(request) ?? [...lines.keys()]].flat())
      counts.set(name, (counts.get(name) ?? 0) + 1);
    const names = [...counts.keys()].toSorted();
    return names.map((name) => {
      const line = lines.get(name) ?? new Throttler(this.configOf(this.limits[place]!));
      lines.set(name, line);
      line.payWhileIdle();
      return [line, counts.get(name)!];
    });
  }

  private configOf({ most, per }: RateLimit): Partial<ThrottlerConfig> {
    if (most === undefined) return this.pace.tokenBucket;
    const time = per ?? most * this.pace.rateLimit;
    return {
      algorithm: 'rollingWindow',
      windowSize: time + Math.min(time / 10, LONGEST_RESERVE),
      maxWeight: most,
    };
  }
}
