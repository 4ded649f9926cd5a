/*
 * Checks that the probes of streams and socket orders notice a careless adapter. Each row replaces
 * members of the sound venue or changes its fixture, faultsOf() runs both groups of checks, and
 * the row's text must appear in one of the faults. The unchanged venue, and one whose login
 * answers a challenge, must come out with none.
 */
import { expect, test } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { Probe } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';
import { venue } from '../venue.ts';
import { socketOrderFaults } from './socketOrders.ts';
import { streamFaults } from './streamFaults.ts';

const fixture: ProbeFixture = { answers: { 'POST key': { key: 'listen-key' } } };
/**
 * Lets a replaced member call the venue's own one; `super` in these object literals would not lead
 * to the venue.
 */
const sound: Dict = venue.prototype;

/** The venue with some members of a careless writer in place of its own. */
async function faultsOf(members: ThisType<venue & Dict> & Dict, more: ProbeFixture = {}): Promise<string[]> {
  // A fresh subclass for each call keeps the members assigned to its prototype away from the venue
  // and from the next test.
  class careless extends venue {}
  Object.assign(careless.prototype, members);
  const probe = new Probe(careless, { ...fixture, ...more });
  return [...(await streamFaults(probe)), ...(await socketOrderFaults(probe))];
}

test('sound streams have no faults', async () => {
  expect(await faultsOf({})).toEqual([]);
});

function authenticate(this: venue) {
  const url = this.urls.api.ws;
  return this.loginOnce(url, async () => ({
    login: `${await this.ask(url, (id) => ({ id, challenge: true }))}`,
  }));
}
/**
 * Answers just the frames that carry a challenge: { id: 7, challenge: true } gets { id: 7, answer:
 * 'riddle' }.
 */
const frames = ({ id, challenge }: Dict) => challenge && { id, answer: 'riddle' };

test('a login with a challenge is answered by the fixture', async () => {
  expect(await faultsOf({ authenticate }, { frames })).toEqual([]);
});

test.each<[fault: string, members: ThisType<venue & Dict> & Dict, more?: ProbeFixture]>([
  ['watchBalance was not seen: it raises AuthenticationError', {}, { answers: {} }],
  ['watchOrders: TypeError', { watchOrders: async (symbol: any) => symbol.no.such }],
  ['watchOrders: still waits after its connection is dropped', { watchOrders: () => new Promise(() => {}) }],
  [
    'watchOrders takes a dropped connection for a result',
    {
      watchOrders() {
        // Swallows the error of the lost connection: the caller gets [] and cannot tell it from
        // having no orders.
        return sound.watchOrders.call(this).catch(() => []);
      },
    },
  ],
  [
    'watchOrderBook takes garbage for a result',
    {
      handleMessage(client: any, message: Dict) {
        this.replaceBook(client, 'orderbook', this.symbols![0]!, message);
      },
    },
  ],
  ['close leaves timers of 3000 ms', { onConnected: () => setTimeout(() => {}, 3000) }],
  [
    'sends {"id":1,"login":"undefined"}',
    {
      authenticate() {
        return this.loginOnce(this.urls.api.ws, () => ({ id: 1, login: `${this.options.session}` }));
      },
    },
  ],
  [
    'createOrderWs, spot: triggerPrice is lost on a limit order',
    {
      createOrderWs(...values: unknown[]) {
        // Keeps the first five values and so drops the params, in which triggerPrice travels.
        return sound.createOrderWs.apply(this, values.slice(0, 5));
      },
    },
  ],
  ['createOrderWs, spot: placed on the answer {}', { requireOrderId: (order: Dict) => order }],
  [
    'spot: cancelAllOrdersWs does not name its market',
    {
      cancelAllOrdersWs() {
        return sound.cancelAllOrdersWs.call(this);
      },
    },
  ],
])('the probes find: %s', async (fault, members, more) => {
  expect(await faultsOf(members, more)).toContainEqual(expect.stringContaining(fault));
});
