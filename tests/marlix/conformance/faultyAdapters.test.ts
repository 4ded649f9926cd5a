/*
 * Puts the conformance checks themselves to the test: an exchange built to be hard to probe must
 * come out without faults, and the same exchange with a deliberate mistake must be reported in the
 * expected words. The mistake mostly travels as an option: probeWith() puts `slip` into the
 * settings, and send() applies it to the fields of a request once the login is done. Other options
 * switch off single guards in place(). faultsOf() runs all groups of checks on one probe and joins
 * what they find.
 */
import { expect, test } from 'vitest';
import { ArgumentsRequired, BadResponse, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Order, Str } from '../../../marlix/base/records.ts';
import { randomBytes } from '../../../marlix/base/support/index.ts';
import { Probe } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';
import { placerOf } from './attempts.ts';
import { cancelAllFaults, cancelFaults } from './cancels.ts';
import { costFaults, proofFaults } from './orderProof.ts';
import { orderFaults } from './orderTerms.ts';

/** Changes the fields of a request; it also sees the arguments of the call. */
type Slip = (fields: Dict, call: Dict) => Dict;

/**
 * As hard to look into as an exchange gets: it logs in first, sends everything by GET, and puts the time, a nonce and
 * chance into every request. It is sound until the option `slip` changes what it sends.
 */
class awkward extends Exchange {
  override describe(): Dict {
    const has = { swap: true, createOrder: true, cancelOrder: true, cancelAllOrders: true };
    const orderRules = { cancelsTriggersApart: true };
    return this.deepExtend(super.describe(), { id: 'awkward', rateLimit: 1000, has, orderRules });
  }

  override sign(path: string, _api: string, method: string, fields: Dict) {
    // These values differ from call to call, so two requests for the same order are not equal as
    // they stand. The sound adapter must still pass, so the checks have to see past them.
    const stamps = { nonce: this.nextNonce(), time: Date.now(), salt: this.uuid22() + randomBytes(4) };
    return { url: this.withQuery(`https://awkward.test/${path}`, { ...fields, ...stamps }), method };
  }

  /** Under a name of its own, so that no check of the base stands before it. */
  async place(symbol: string, type: string, side: string, amount: number, price: number, params: Dict) {
    // Takes out the terms that this exchange can express. The rest is refused below instead of
    // being dropped in silence: { postOnly: true, foo: 1 } leaves { foo: 1 }, and the order throws
    // NotSupported before any login.
    const { triggerPrice, stopLoss, takeProfit, postOnly, reduceOnly, timeInForce, cost, ...others } = params;
    const { clientOrderId, ...rest } = others;
    if (!this.isEmpty(rest)) throw new NotSupported('awkward has no such orders');
    // A market order may come without a price. The option `needsNoPrice` lifts the check for limit
    // orders too, which gives a test an adapter with just that mistake.
    if (type === 'limit' && !this.options.needsNoPrice) this.checkRequiredArgument('place', price, 'price');
    // A term that was not given stays undefined instead of being formatted as a number.
    const text = (value: unknown) => value && this.priceToPrecision(symbol, value as number);
    // Both exits share one field for their limits and one for their sizes, told apart by position:
    // a stop loss at the price 90 beside a take profit without a price gives '90,'. An order by
    // cost leaves out `size`, so that its cost cannot pass for a quantity.
    const fields = {
      market: this.marketId(symbol),
      kind: type,
      way: side,
      size: cost ? undefined : amount,
      funds: text(cost),
      price,
      at: text(triggerPrice),
      loss: text(stopLoss?.triggerPrice),
      profit: text(takeProfit?.triggerPrice),
      exitLimits: [stopLoss?.price, takeProfit?.price].join(),
      exitSizes: [stopLoss?.amount, takeProfit?.amount].join(),
      maker: postOnly,
      closing: reduceOnly,
      life: timeInForce,
      label: clientOrderId ?? this.uuid(),
    };
    const { id } = await this.send('order', fields, { params });
    // An answer such as {} has no id and must not pass for a placed order, unless `needsNoId` lets
    // it through for the test of proofs.
    if (id === undefined && !this.options.needsNoId) throw new BadResponse('awkward got no id');
    return { id } as Order;
  }

  override async cancelOrder(id: string) {
    if (!id) throw new ArgumentsRequired('awkward requires an id');
    return this.send('cancel', { id });
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    return this.send(
      'cancelAll',
      { market: this.marketOrNull(symbol)?.id, waiting: params.trigger },
      { symbol, params },
    );
  }

  private async send(path: string, fields: Dict, call: Dict = {}) {
    const { session } = await this.request('login');
    const slip: Slip | undefined = this.options.slip;
    // Without a slip the fields go out unchanged. The result of a slip replaces them whole: one
    // that returns {} leaves just the session.
    return this.request(path, 'private', 'GET', { session, ...(slip?.(fields, call) ?? fields) });
  }
}

class unguarded extends awkward {
  constructor(settings?: Dict) {
    super(settings);
    // A property of the instance stands before a method of the same name on a prototype, so orders
    // go straight to place().
    this.createOrder = (...order) => this.place(...(order as Parameters<awkward['place']>));
  }
}

function probeWith(options: Dict, fixture: ProbeFixture = {}): Probe {
  // The fixture comes last and replaces whole entries: { answers: {} } also takes away the answer
  // to the login.
  return new Probe(unguarded, {
    answers: { 'GET login': { session: 's' } },
    settings: { options },
    ...fixture,
  });
}

async function faultsOf(probe: Probe): Promise<string[]> {
  return [
    ...(await orderFaults(placerOf(probe, 'createOrder'), probe.markets, probe.fixture)),
    ...(await proofFaults(probe, 'createOrder')),
    ...(await costFaults(probe)),
    ...(await cancelFaults(probe)),
    ...(await cancelAllFaults(probe)),
  ];
}

/**
 * `when` sees the fields before the change: without('profit', ({ loss }) => loss) drops the take
 * profit just where a stop loss stands beside it.
 */
const without =
  (name: string, when: (fields: Dict) => unknown = () => true): Slip =>
  (fields) => ({ ...fields, ...(when(fields) ? { [name]: undefined } : {}) });
/**
 * Empties the exchange's own field and passes on the raw parameter under the caller's name:
 * `maker: true` becomes `postOnly: true`, a value that travels although nothing translated it.
 */
const unread =
  (own: string, name: string): Slip =>
  (fields, { params }) => ({ ...fields, [own]: undefined, [name]: params?.[name] });

let counter = 0;

/**
 * Each text must follow 'swap: ' in some fault. A slip need not lose a field to be wrong: `at:
 * 'yes'` tells that there is a trigger but not its price, and `way === 'buy'` turns both 'sell'
 * and '' into false, so that an empty side looks like a sell.
 */
const slips: [fault: string, slip: Slip][] = [
  ['triggerPrice is lost on a limit order', without('at')],
  ['triggerPrice is lost on a limit order', (fields) => ({ ...fields, at: fields.at && 'yes' })],
  [
    'triggerPrice is lost on a market order',
    without('at', ({ kind, way }) => kind === 'market' && way === 'sell'),
  ],
  ['takeProfit beside stopLoss is lost on a limit order', without('profit', ({ loss }) => loss)],
  ['the price of stopLoss is lost on a limit order', without('exitLimits')],
  ['the amount of takeProfit is lost on a limit order', without('exitSizes')],
  [
    'a limit order at the price 0 goes out at the market',
    (fields) => ({ ...fields, ...(fields.price === 0 && { kind: 'market', price: undefined }) }),
  ],
  ['postOnly beside triggerPrice is lost on a limit order', without('maker', ({ at }) => at)],
  ['reduceOnly is lost on a limit order', without('closing')],
  ['FOK is lost on a limit order', without('life', ({ life }) => life === 'FOK')],
  ['clientOrderId is lost on a limit order', without('label')],
  ['postOnly travels unread, under our own name', unread('maker', 'postOnly')],
  ['timeInForce travels unread, under our own name', unread('life', 'timeInForce')],
  ['triggerPrice travels unread, under our own name', unread('at', 'triggerPrice')],
  ['stopLoss travels unread, under our own name', unread('loss', 'stopLoss')],
  [
    'the cost of a market buy goes out as its quantity',
    (fields) => ({ ...fields, size: fields.size ?? Number(fields.funds), funds: undefined }),
  ],
  ['an empty side goes out as the plain limit sell', (fields) => ({ ...fields, way: fields.way === 'buy' })],
  ['a market buy goes out as the plain limit buy', without('kind')],
  [
    'an unknown type goes out as the plain market buy',
    (fields) => ({ ...fields, kind: fields.kind === 'limit' }),
  ],
  [
    'crashes with TypeError',
    (fields, { params }) => ({ ...fields, at: params?.reduceOnly && params.no.such }),
  ],
  ['the same order gives two different requests', (fields) => ({ ...fields, count: counter++ })],
  ['the id of cancelOrder was not seen', without('id')],
  ['cancelAllOrders does not name its market', without('market')],
  ['cancelAllOrders of trigger orders hits the plain ones', unread('waiting', 'trigger')],
  [
    'cancelAllOrders does not name its market',
    (fields, { symbol }) => ({ ...fields, market: symbol && 'all swaps' }),
  ],
  [
    'cancelAllOrders of trigger orders does not name its market',
    (fields, { params }) => (params?.trigger ? {} : fields),
  ],
];

// The control for the rows below: a check that reported its fault for any adapter would pass there
// but fail here.
test('a sound adapter has no faults', async () => {
  expect(await faultsOf(probeWith({}))).toEqual([]);
});

test.each(slips)('the probes find that %s', async (fault, slip) => {
  expect(await faultsOf(probeWith({ slip }))).toContainEqual(expect.stringContaining(`swap: ${fault}`));
});

test('a login that the fixture does not answer is not taken for the order', async () => {
  expect(await faultsOf(probeWith({}, { answers: {} }))).toContainEqual(
    expect.stringContaining('a plain limit order was not seen: it sent GET login'),
  );
});

test('an order without proof is found, also where a word of success would do', async () => {
  // With `needsNoId`, place() returns an order without an id for the answer {}. That must be told
  // whether or not the fixture has its own answer for a placed order.
  for (const fixture of [{}, { orderPlacedAnswer: { status: 'ok' } }]) {
    const probe = probeWith({ needsNoId: true }, fixture);
    expect(await proofFaults(probe, 'createOrder')).toContain('swap: placed on the answer {}');
  }
});

test('a limit order that goes out without a price is found, also while it waits', async () => {
  const faults = await faultsOf(probeWith({ needsNoPrice: true }));
  for (const params of ['', 'triggerPrice']) {
    expect(faults).toContain(`swap: a limit order goes out without a price (buy, ${params})`);
  }
});

test('an order by cost that is left to the base is found', async () => {
  const probe = probeWith({ createMarketSellOrderRequiresPrice: true, slip: without('price') });
  expect(await costFaults(probe)).toEqual([
    'swap: createMarketSellOrderWithCost sends the cost as a quantity',
  ]);
});

test('a cancel that goes out without an id is found', async () => {
  class careless extends unguarded {
    constructor(settings?: Dict) {
      super(settings);
      // Goes round both the guard against an empty id and send(), so no login is made and the
      // probe needs no fixture.
      this.cancelOrder = (id) => this.request('cancel', 'private', 'GET', { id });
    }
  }
  expect(await cancelFaults(new Probe(careless))).toContain(
    'swap: cancelOrder of the ids [""] sends GET cancel',
  );
});

test('a fixture accounts for what it names, and for no more', async () => {
  const [first, second] = [unread('maker', 'postOnly'), without('closing', ({ at, loss }) => at || loss)];
  const slip: Slip = (fields, call) => second(first(fields, call), call);
  const fixture = { ownNames: ['postOnly'], impliedTerms: ['swap: reduceOnly beside triggerPrice'] };
  // The fixture accounts for `postOnly` and for reduceOnly beside triggerPrice. The loss beside
  // stopLoss comes from the same slip but is not named there, so it must still be told for both
  // types of order.
  expect(await faultsOf(probeWith({ slip }, fixture))).toEqual([
    'swap: reduceOnly beside stopLoss is lost on a limit order',
    'swap: reduceOnly beside stopLoss is lost on a market order',
  ]);
});
