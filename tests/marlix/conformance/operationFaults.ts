import { ArgumentsRequired } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';
import { unwrapped } from '../../../marlix/base/wrapping.ts';
import { Probe, type Run } from '../probe.ts';
import { oddAnswers, type Shape } from './oddAnswers.ts';
import { signatures, valuesOn, type RestOperation } from './operationCalls.ts';
import { faultOf, sourceOf } from './outcomeFaults.ts';

export interface Call {
  probe: Probe;
  operation: RestOperation;
  values: unknown[];
  params?: Dict;
}

/** For operations that work on none of the usual markets. */
const furtherSymbols = [
  'BTC/USDT:USDT',
  'BTC/USD:BTC',
  'BTC/USDT:USDT-250328',
  'BTC/USDT:USDT-250328-90000-C',
];

/** For operations that insist on a unified parameter; the exchange's own ones belong in its fixture. */
const furtherParams: Dict[] = [
  { network: 'ERC20' },
  { marginMode: 'cross' },
  { marginMode: 'isolated', leverage: 5 },
  { leverage: 5 },
  { triggerDirection: 'ascending' },
  { clientOrderId: '123' },
  { clientOrderIds: ['123'] },
  { createMarketBuyOrderRequiresPrice: false },
];

/** Stands on the wire for the odd answer, which JSON could not carry. */
const standIn = '{"odd":"answer"}';

/** After so many odd answers they are empty: a loop that follows a cursor must get to its end. */
const mostOddAnswers = 12;

/** How the base refuses a path whose placeholder has no value. */
const unfilledPath = /\{[\w-]+\}\S* requires a /;

interface OddRun extends Run {
  /** The last odd answer, with the keys that were read. */
  answer: unknown;
  /** The requests that are more than preparation. */
  asked: string[];
}

export async function runOf(
  { probe, operation, values, params }: Call,
  shape: Shape = () => ({}),
): Promise<OddRun> {
  let answer: unknown;
  let count = 0;
  const run = await probe.run((exchange) => {
    const parseJson = exchange.parseJson.bind(exchange);
    exchange.parseJson = (text) => {
      if (text !== standIn) return parseJson(text);
      return ++count > mostOddAnswers ? {} : (answer = shape());
    };
    // Most exchanges refuse an answer without their word of success, and no parser would be reached.
    exchange.handleErrors = () => undefined;
    exchange.redactError = (error) => error;
    const ofOrders = /^create\w+Order(With\w+)?$/.test(operation) && probe.paramsOf('createOrder');
    return (exchange as Dict)[operation](...exchange.clone(values), {
      ...ofOrders,
      ...probe.paramsOf(operation, params),
    });
  }, standIn);
  const asked = run.requests.filter(({ isPreparatory }) => !isPreparatory).map(({ endpoint }) => endpoint);
  return { ...run, answer, asked };
}

/** The arguments on this market, with no value in place of those that are left out. */
export function argumentsOf(
  probe: Probe,
  operation: RestOperation,
  market: Market,
  isLeftOut: (name: string, place: number) => boolean = () => false,
): unknown[] {
  const { fixture } = probe;
  const usual = valuesOn(market, fixture.params?.createOrder);
  const values: Dict = {
    ...usual,
    ...(operation === 'withdraw' && fixture.withdrawal),
    ...fixture.arguments?.[operation],
  };
  return namesOf(operation).map((name, place) =>
    isLeftOut(name, place) ? undefined : values[name.replace('?', '')],
  );
}

const namesOf = (operation: RestOperation): string[] => signatures[operation].split(' ').filter(Boolean);

/** Calls every operation that the exchange claims. Each fault is told once, with the first call that shows it. */
export async function operationFaults(probe: Probe): Promise<string[]> {
  const inspection = new Inspection();
  const claimed = (Object.keys(signatures) as RestOperation[]).filter((name) => probe.exchange.offers(name));
  const own = claimed.filter((name) => unwrapped(probe.exchange[name]) !== Exchange.prototype[name]);
  const refusals = new Map<RestOperation, string>();
  const working = new Set<RestOperation>();
  for (const [, variant] of probe.withVariants()) {
    const ways = waysOf(variant);
    for (const operation of new Set([...own, ...claimed])) {
      const refusal = await inspection.inspect(ways, operation, own.includes(operation));
      if (refusal === undefined) working.add(operation);
      else if (!refusals.has(operation)) refusals.set(operation, refusal);
    }
  }
  // An operation that always refuses would pass every check.
  for (const operation of working) refusals.delete(operation);
  return [...inspection.faults.values(), ...refusals.values()];
}

type Way = [probe: Probe, markets: Market[], params: Dict];

/** The usual way to call an operation, then those for one that refuses it. */
function waysOf(probe: Probe): Way[] {
  const model = { ...probe.fixture.markets?.at(-1) };
  const markets = furtherSymbols.map((symbol) => ({ ...model, symbol, id: symbol.replace(/\W/g, '-') }));
  const further = new Probe(probe.ExchangeClass, { ...probe.fixture, markets });
  const asMarketOrders = Object.keys(signatures).map((name) => [
    name,
    { ...probe.fixture.arguments?.[name], type: 'market' },
  ]);
  const atMarket = new Probe(probe.ExchangeClass, {
    ...probe.fixture,
    arguments: Object.fromEntries(asMarketOrders),
  });
  return [
    ...[{}, ...furtherParams].map((params): Way => [probe, probe.markets, params]),
    [atMarket, atMarket.markets, {}],
    ...further.markets.map((market): Way => [further, [market], {}]),
  ];
}

/** A range would sort out the records without a time before anyone sees them. One that the fixture gives is required. */
const isRangeIn = (probe: Probe, operation: RestOperation) => (name: string) =>
  /^(since|limit)/.test(name) && probe.fixture.arguments?.[operation]?.[name.replace('?', '')] === undefined;

class Inspection {
  /** By where they arise. */
  readonly faults = new Map<string, string>();
  private readonly probes: Probe[] = [];
  /** The calls that were made, and the roads on which every odd answer was tried. */
  private readonly done = new Set<string>();

  /** Takes the first way in which the operation gets to work. Where there is none, tells how it refuses. */
  async inspect(ways: Way[], operation: RestOperation, isOwn: boolean): Promise<string | undefined> {
    let firstRefusal: string | undefined;
    for (const [place, [probe, markets, params]] of ways.entries()) {
      const isRange = isRangeIn(probe, operation);
      let hasWorked = false;
      for (const market of markets) {
        const call = { probe, operation, values: argumentsOf(probe, operation, market, isRange), params };
        const run = await runOf(call);
        if (run.asked.length > 0 || !run.error) {
          hasWorked = true;
          await this.inspectCall(call, market, isOwn);
        } else if (place === 0) {
          const reason = `${String(run.error)}, at ${sourceOf(run.error)}`;
          const refusal = `${written(call)}\n    never gets to a request: ${reason}`;
          // On a market that it is not meant for, an operation does not tell what else it lacks.
          if (firstRefusal === undefined || run.error instanceof ArgumentsRequired) firstRefusal = refusal;
          this.note(call, run, unfilledPath.test(run.error.message) ? reason : faultOf(run));
        }
      }
      if (hasWorked) return undefined;
    }
    return firstRefusal;
  }

  private async inspectCall(whole: Call, market: Market, isOwn: boolean): Promise<void> {
    const { probe, operation } = whole;
    const without = (isLeftOut: (name: string, place: number) => boolean): Call => ({
      ...whole,
      values: argumentsOf(probe, operation, market, isLeftOut),
    });
    const isRange = isRangeIn(probe, operation);
    const calls = [without(isRange), without(() => false), without((name) => name.endsWith('?'))];
    for (const call of calls.filter((next) => this.isNewCall(next))) {
      const { asked } = await this.check(call);
      const isNamed = call.values.filter((value) => value !== undefined && typeof value !== 'number').length;
      const road = `${market.symbol} ${[...new Set(asked)].join()}`;
      // What the base builds on other operations mostly takes their roads.
      const isNewRoad = this.isNew(road);
      const isWanted = isOwn ? this.isNew(`${operation} ${isNamed} ${road}`) : isNewRoad;
      if (isWanted && asked.length > 0) for (const shape of oddAnswers()) await this.check(call, shape);
    }
    for (const missing of isOwn ? namesOf(operation).keys() : []) {
      const call = without((_name, place) => place === missing);
      if (this.isNewCall(call)) await this.check(call);
    }
  }

  private async check(call: Call, shape?: Shape): Promise<OddRun> {
    const run = await runOf(call, shape);
    this.note(call, run, faultOf(run, run.requests, call.probe.fixture.secretHeader));
    return run;
  }

  private note(call: Call, { error, answer }: OddRun, fault: string | undefined): void {
    if (fault === undefined) return;
    const isThrown = error !== undefined && fault.startsWith(String(error));
    const place = isThrown ? sourceOf(error) : `${call.operation} ${fault.split(' ', 2).join(' ')}`;
    const read = answer === undefined ? '' : ` on ${JSON.stringify(answer).slice(0, 300)}`;
    if (!this.faults.has(place)) this.faults.set(place, `${written(call)}${read}\n    ${fault}`);
  }

  private isNewCall(call: Call): boolean {
    if (!this.probes.includes(call.probe)) this.probes.push(call.probe);
    return this.isNew(`${this.probes.indexOf(call.probe)} ${written(call)}`);
  }

  private isNew(key: string): boolean {
    return !this.done.has(key) && Boolean(this.done.add(key));
  }
}

function written({ operation, values, params = {} }: Call): string {
  const given = Object.keys(params).length > 0 ? [...values, params] : values;
  return `${operation}(${given.map((value) => JSON.stringify(value) ?? 'undefined').join(', ')})`;
}
