import { isDeepStrictEqual } from 'node:util';
import { BaseError } from '../../../marlix/base/errors.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';
import type { ProbeFixture } from '../probeFixture.ts';
import {
  isDeclined,
  isSent,
  sendTheSame,
  storyOf,
  type Attempt,
  type OrderTerms,
  type Placer,
} from './attempts.ts';

/** Something that a caller asks of an order. It is kept if the request changes with it. */
interface Term {
  name: string;
  /** Terms of one group say the same or contradict each other, so they are not tried together. */
  group: string;
  /** The params that ask for it, the plainest first. */
  forms: Form[];
}

/** The params with the term, and with another value of it or without it. */
type Form = [given: Dict, other: Dict];

function valued(name: string, group: string, value: number, ...companions: Dict[]): Term {
  const forms = companions.map((beside): Form => [
    { ...beside, [name]: value },
    { ...beside, [name]: value + 2 },
  ]);
  return { name, group, forms };
}

function attached(name: string, triggerPrice: number): Term {
  const forms = [{}, { price: Math.floor(triggerPrice) }].map((limit): Form => [
    { [name]: { triggerPrice, ...limit } },
    { [name]: { triggerPrice: triggerPrice + 2, ...limit } },
  ]);
  return { name, group: name, forms };
}

const flag = (name: string, group: string, given: Dict): Term => ({ name, group, forms: [[given, {}]] });

/** The prices lie off every tick: one that was read comes out rounded or as text. */
const terms: Term[] = [
  valued('triggerPrice', 'trigger', 104.5070001, {}, { triggerDirection: 'ascending' }),
  valued('stopPrice', 'trigger', 104.5070001, {}, { triggerDirection: 'ascending' }),
  valued('stopLossPrice', 'stopLossPrice', 84.5070001, {}),
  valued('takeProfitPrice', 'takeProfitPrice', 124.5070001, {}),
  attached('stopLoss', 74.5070001),
  attached('takeProfit', 134.5070001),
  valued('trailingAmount', 'trailing', 6, {}, { trailingTriggerPrice: 114 }),
  valued('trailingPercent', 'trailing', 2, {}, { trailingTriggerPrice: 114 }),
  valued('trailingTriggerPrice', 'trailing', 114.5070001, { trailingPercent: 2 }, { trailingAmount: 6 }),
  valued('cost', 'cost', 50.5070001, {}),
  flag('postOnly', 'time', { postOnly: true }),
  flag('PO', 'time', { timeInForce: 'PO' }),
  flag('IOC', 'time', { timeInForce: 'IOC' }),
  flag('FOK', 'time', { timeInForce: 'FOK' }),
  flag('reduceOnly', 'reduceOnly', { reduceOnly: true }),
  flag('test', 'test', { test: true }),
];

/** They go the way of another term of their group. */
const triedAlone = new Set(['stopPrice', 'trailingTriggerPrice']);

/** A market order is immediate anyway, and spot has no position to reduce. */
function isIdle({ name }: Term, market: Market, { type }: OrderTerms): boolean {
  return (name === 'IOC' && type === 'market') || (name === 'reduceOnly' && market.spot);
}

/**
 * What becomes of the orders that go this way, as one line per fault. An order may be refused before anything is
 * sent; one that is sent must carry all that was asked for.
 */
export async function orderFaults(
  place: Placer,
  markets: Market[],
  fixture: ProbeFixture,
): Promise<string[]> {
  const faults: string[] = [];
  const refusals: Attempt[] = [];
  for (const market of markets) {
    const trial = new OrderTrial(place, market, fixture);
    const plain = await trial.place(trial.limitOrder);
    if (isDeclined(plain)) refusals.push(plain);
    else faults.push(...(await trial.run()));
  }
  return refusals.length < markets.length ? faults : [`no market takes an order: ${storyOf(refusals[0]!)}`];
}

/** Whether a market order goes out on one of the markets, on either side, with a price or without. */
export async function takesMarketOrders(place: Placer, markets: Market[]): Promise<boolean> {
  for (const market of markets) {
    const trial = new OrderTrial(place, market, {});
    for (const side of ['buy', 'sell']) {
      if (isSent(await trial.place(await trial.marketOrder(side)))) return true;
    }
  }
  return false;
}

/** The orders of one market. */
class OrderTrial {
  readonly limitOrder: OrderTerms;
  private readonly attempts = new Map<string, Attempt>();
  private readonly faults = new Set<string>();

  constructor(
    private readonly placer: Placer,
    private readonly market: Market,
    private readonly fixture: ProbeFixture,
  ) {
    this.limitOrder = {
      symbol: market.symbol,
      type: 'limit',
      side: 'buy',
      amount: 2,
      price: 100,
      params: {},
    };
  }

  async run(): Promise<string[]> {
    if (await this.seesTheOrder()) {
      const orders = [
        this.limitOrder,
        { ...this.limitOrder, side: 'sell' },
        await this.marketOrder('buy'),
        await this.marketOrder('sell'),
      ];
      await this.checkWords(orders);
      for (const order of orders) await this.checkTerms(order);
    }
    return [...this.faults];
  }

  async place(order: OrderTerms, params: Dict = {}): Promise<Attempt> {
    const asked = { ...order, params };
    const key = JSON.stringify(asked);
    const attempt = this.attempts.get(key) ?? (await this.placer(asked));
    this.attempts.set(key, attempt);
    if (attempt.refusal && !(attempt.refusal instanceof BaseError)) {
      this.report(`crashes with ${attempt.refusal} (${order.type} order, ${Object.keys(params).join(', ')})`);
    }
    return attempt;
  }

  /** With a price, from which many work out a cost or a bound, unless it is refused so. */
  async marketOrder(side: string): Promise<OrderTerms> {
    const priced = { ...this.limitOrder, type: 'market', side };
    return isSent(await this.place(priced)) ? priced : { ...priced, price: undefined };
  }

  /** Without this every later comparison would be idle: the request is the order, and nothing in it is chance. */
  private async seesTheOrder(): Promise<boolean> {
    const order = this.limitOrder;
    const plain = await this.place(order);
    if (plain.sent.length !== 1 || sendTheSame(plain, await this.place({ ...order, amount: 4 }))) {
      this.report(`a plain limit order was not seen: ${storyOf(plain)}`);
    } else if (!sendTheSame(plain, await this.placer(order))) {
      this.report('the same order gives two different requests');
    }
    return this.faults.size === 0;
  }

  private async checkWords(orders: OrderTerms[]): Promise<void> {
    const buy = this.limitOrder;
    const others: [name: string, order: OrderTerms][] = [
      ['another price', { ...buy, price: 102 }],
      ['an unknown type', { ...buy, type: 'whenever' }],
      ['an unknown type', { ...buy, type: 'whenever', side: 'sell' }],
      ['an empty side', { ...buy, side: '' }],
      ['an empty side', { ...buy, side: '', type: 'market' }],
      ...orders.slice(1).map((order): [string, OrderTerms] => [`a ${order.type} ${order.side}`, order]),
    ];
    for (const [name, other] of others) {
      const end = orders.includes(other) ? orders.indexOf(other) : undefined;
      for (const order of orders.slice(0, end)) {
        if (!sendTheSame(await this.place(other), await this.place(order))) continue;
        this.report(`${name} goes out as the plain ${order.type} ${order.side}`);
      }
    }
    for (const side of ['buy', 'sell']) await this.checkLimit({ ...buy, side });
    const [first, second] = [{ clientOrderId: '123' }, { clientOrderId: '456' }];
    if (sendTheSame(await this.place(buy, first), await this.place(buy, second))) {
      this.reportLost('clientOrderId', buy);
    }
  }

  /** Without its price the exchange decides what a limit order is, whatever its type says. */
  private async checkLimit(order: OrderTerms): Promise<void> {
    const triggers = terms.filter(({ name }) => name === 'triggerPrice').flatMap(({ forms }) => forms);
    for (const params of [{}, ...triggers.map(([given]) => given)]) {
      if (!isSent(await this.place({ ...order, price: undefined }, params))) continue;
      this.report(`a limit order goes out without a price (${order.side}, ${Object.keys(params).join()})`);
    }
    const atMarket = await this.place({ ...order, type: 'market', price: undefined });
    if (sendTheSame(atMarket, await this.place({ ...order, price: 0 }))) {
      this.report('a limit order at the price 0 goes out at the market');
    }
  }

  /** Each term alone, then every two of those that are taken. */
  private async checkTerms(order: OrderTerms): Promise<void> {
    const taken: [Term, Form][] = [];
    for (const term of terms) {
      if (isIdle(term, this.market, order)) continue;
      for (const form of term.forms) {
        if (!isSent(await this.place(order, form[0]))) continue;
        const isKept = await this.checkAlone(order, term, form);
        if (isKept && !triedAlone.has(term.name)) taken.push([term, form]);
        break;
      }
    }
    // Which terms go together hardly depends on the side.
    if (order.side === 'sell') return;
    for (const [term, form] of taken) {
      for (const [second, [beside]] of taken) {
        if (term.group === second.group || (await this.isKeptBeside(order, form, beside))) continue;
        this.reportLost(`${term.name} beside ${second.name}`, order);
      }
    }
  }

  private async checkAlone(order: OrderTerms, { name }: Term, [given, other]: Form): Promise<boolean> {
    const attempt = await this.place(order, given);
    if (sendTheSame(attempt, await this.place(order, other))) {
      this.reportLost(name, order);
      return false;
    }
    if (name === 'cost') await this.checkCost(order, given.cost);
    if (name === 'stopLoss' || name === 'takeProfit') await this.checkExit(order, name, given[name]);
    return !(await this.isLeftOver(order, attempt, given, other));
  }

  /** Without its limit an attached exit would go at the market, without its amount it would close everything. */
  private async checkExit(order: OrderTerms, name: string, exit: Dict): Promise<void> {
    for (const [member, value] of Object.entries({ price: Math.floor(exit.triggerPrice), amount: 1 })) {
      const placeWith = (given: number) => this.place(order, { [name]: { ...exit, [member]: given } });
      if (sendTheSame(await placeWith(value), await placeWith(value + 1))) {
        this.reportLost(`the ${member} of ${name}`, order);
      }
    }
  }

  private async checkCost(order: OrderTerms, cost: number): Promise<void> {
    if (order.side === 'buy' && this.fixture.marketBuySpendsAmount) return;
    const sum = Math.floor(cost);
    if (sendTheSame(await this.place(order, { cost: sum }), await this.place({ ...order, amount: sum }))) {
      this.report(`the cost of a ${order.type} ${order.side} goes out as its quantity`);
    }
  }

  private async isKeptBeside(order: OrderTerms, [given, other]: Form, beside: Dict): Promise<boolean> {
    const both = await this.place(order, { ...beside, ...given });
    if (!isSent(both) || (await this.isLeftOver(order, both, given, other))) return true;
    if (!sendTheSame(both, await this.place(order, { ...beside, ...other }))) return true;
    // The second term may bring the first along, as a stop loss that is sent as reduce-only.
    const without = entriesIn((await this.place(order, other)).fields);
    const marks = entriesIn((await this.place(order, given)).fields).filter(
      (entry) => typeof entry[1] !== 'object' && !holds(without, entry),
    );
    return marks.length > 0 && marks.every((mark) => holds(entriesIn(both.fields), mark));
  }

  /**
   * Whether the term travels just as it was given, under a name that only we know. The exchange knows those that the
   * plain order has too, and those that the fixture names.
   */
  private async isLeftOver(order: OrderTerms, attempt: Attempt, given: Dict, other: Dict): Promise<boolean> {
    const entry = Object.entries(given).find(([name, value]) => !isDeepStrictEqual(value, other[name]))!;
    const [name] = entry;
    if (this.fixture.ownNames?.includes(name) || !holds(entriesIn(attempt.fields), entry)) return false;
    for (const plain of [order, this.limitOrder]) {
      if (entriesIn((await this.place(plain)).fields).some(([known]) => known === name)) return false;
    }
    this.report(`${name} travels unread, under our own name`);
    return true;
  }

  private reportLost(term: string, { type }: OrderTerms): void {
    if (this.fixture.impliedTerms?.includes(`${this.market.type}: ${term}`)) return;
    this.report(`${term} is lost on a ${type} order`);
  }

  private report(fault: string): void {
    this.faults.add(`${this.market.type}: ${fault}`);
  }
}

type Entry = [name: string, value: unknown];

/** The named values at any depth, also inside texts that hold JSON. */
function entriesIn(value: unknown): Entry[] {
  if (typeof value === 'string' && /^(\{"|\[\{).*[\]}]$/.test(value)) return entriesIn(JSON.parse(value));
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value)
    .filter(([, inner]) => inner !== undefined)
    .flatMap((entry) => [entry, ...entriesIn(entry[1])]);
}

const holds = (entries: Entry[], [name, value]: Entry): boolean =>
  entries.some((entry) => entry[0] === name && isDeepStrictEqual(entry[1], value));
