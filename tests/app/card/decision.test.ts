/*
 * Checks in tables how a top-up is decided, which account pays it, and how a typed amount is read.
 * A decision holds either the amounts to send or a German sentence that says why nothing is sent,
 * and a case states just what differs from the defaults. The source tests build balances and
 * connections from short rows and compare the chosen route as one string. Time is passed in as the
 * fixed `now`, so cool-down and daily limit do not depend on the day of the run.
 */
import { describe, expect, test } from 'vitest';
import { amountOfSetting } from '../../../app/card/amounts.ts';
import { decideFromEuros } from '../../../app/card/conversion.ts';
import type { TopUpConfig } from '../../../app/card/decision.ts';
import { emptyHistory, todayUtc } from '../../../app/card/history.ts';
import { topUpRoutes } from '../../../app/card/routes.ts';
import { planTopUp } from '../../../app/card/plan.ts';
import { chooseTopUpSource } from '../../../app/card/source.ts';
import { connection } from '../engine/localStorage.ts';

/**
 * The limits are in euros, while the history and the amounts are in USDC: at a rate of 1.16, 350 €
 * are 406 USDC and 700 € are 812 USDC.
 */
const config: TopUpConfig = {
  soll: 300,
  mindest: 100,
  maxJeAuszahlung: 350,
  maxProTag: 700,
  sperrfristMin: 30,
};
const now = Date.UTC(2026, 0, 31, 12);
const today = todayUtc(now);
const yesterday = todayUtc(now - 864e5);

interface Case {
  /**
   * Left out, the runner takes 80 € on the card, nothing unconverted, Bybit and 1000 USDC free.
   */
  euros?: number;
  unconverted?: number;
  settings?: Partial<TopUpConfig>;
  exchange?: 'bybit' | 'bitget';
  frei?: number;
  history?: Partial<typeof emptyHistory>;
  /** The reason, or the amounts that are sent, arrive and are debited. */
  is: string | [number, number, number];
}

/**
 * With 80 € on the card, 220 € are missing, which is 255.2 USDC. Bybit debits its 0.5 on top;
 * Bitget takes 0.1 out, so 255.3 must be sent. Unconverted USDC count towards the minimum: 50 €
 * and 100 USDC make 136 €, which is enough, whereas 20 USDC are too little and are taken off, 290
 * − 20 = 270. Advised limits are rounded up: 255.7 / 1.16 = 220.4 gives 221. For the day, 812 −
 * 500 = 312 USDC are left, or 268.97 €, and 848.5 / 1.16 = 731.5 gives 732.
 */
const cases: Record<string, Case> = {
  'a fee on top': { is: [255.2, 255.2, 255.7] },
  'a fee out of the amount': { exchange: 'bitget', is: [255.3, 255.2, 255.3] },
  'four decimals': { euros: 99.99, is: [232.0116, 232.0116, 232.5116] },
  'enough on the card': {
    euros: 100,
    is: 'Stand 100,00 € liegt über dem Mindeststand 100 € — nichts zu tun.',
  },
  'the last one just left': {
    history: { letzteAuszahlungTs: now - 10.5 * 60_000 },
    is: 'Die letzte Aufbuchung oder Probe ist keine 30 Min. her — die nächste ist in 20 Min. möglich.',
  },
  'all of it waits for conversion': {
    euros: 50,
    unconverted: 300,
    is: 'Bei Bleap liegen schon 300,00 USDC unumgewandelt — das deckt die fehlenden 250,00 €. Wandle sie in der Bleap-App in Euro um; nachgefüllt wird erst danach wieder.',
  },
  'enough of it waits for conversion': {
    euros: 50,
    unconverted: 100,
    is: 'Bei Bleap liegen schon 100,00 USDC unumgewandelt. Wandle sie in der Bleap-App in Euro um; nachgefüllt wird erst danach wieder.',
  },
  'too little waits for conversion': { euros: 50, unconverted: 20, is: [270, 270, 270.5] },
  'less than the exchange sends': {
    euros: 295,
    exchange: 'bitget',
    settings: { mindest: 299 },
    is: 'Es fehlen nur 5,00 € — die Börse zahlt erst ab 10,00 USDC aus. Warten ist billiger als die Gebühr.',
  },
  'more than the limit of one': {
    settings: { maxJeAuszahlung: 200 },
    is: 'Diese Aufbuchung kostet 255,70 USDC (255,20 USDC für die Karte plus 0,50 USDC Gebühr) — dein Limit je Aufbuchung liegt bei 200 €. Erhöhe es auf mindestens 221 €.',
  },
  'no more than the advised limit': { settings: { maxJeAuszahlung: 221 }, is: [255.2, 255.2, 255.7] },
  'more than is left for today': {
    euros: 0,
    history: { tag: today, summeHeute: 500 },
    is: 'Diese Aufbuchung kostet 348,50 USDC (348,00 USDC für die Karte plus 0,50 USDC Gebühr), heute sind aber nur noch 268,97 € von 700 € übrig (Proben zählen mit). Erhöhe „Max. pro Tag“ auf mindestens 732 €.',
  },
  'more was spent than is allowed now': {
    settings: { maxProTag: 100 },
    history: { tag: today, summeHeute: 255.7 },
    is: 'Diese Aufbuchung kostet 255,70 USDC (255,20 USDC für die Karte plus 0,50 USDC Gebühr), heute sind aber nur noch 0,00 € von 100 € übrig (Proben zählen mit). Erhöhe „Max. pro Tag“ auf mindestens 441 €.',
  },
  'yesterday does not count': {
    euros: 0,
    history: { tag: yesterday, summeHeute: 500 },
    is: [348, 348, 348.5],
  },
  'too little at the exchange': {
    euros: 50,
    frei: 100,
    is: 'Auf der Börse sind nur 100,00 USDC frei, gebraucht werden 290,50 USDC.',
  },
  'settings that contradict each other': {
    settings: { mindest: 301 },
    is: 'Einstellung ungültig: Mindeststand muss zwischen 0 und Sollstand liegen.',
  },
};

test.each(Object.entries(cases))('decision: %s', (_name, { is, exchange = 'bybit', ...given }) => {
  const route = topUpRoutes[exchange]!.find(({ network }) => network === 'BASE')!;
  const { euros = 80, unconverted = 0, frei = 1000 } = given;
  const decision = decideFromEuros(
    { eure: euros, usdc: unconverted },
    { ...config, ...given.settings },
    { conn: connection('c', { exchange }), route, frei },
    { rate: 1.16, source: 'Binance' },
    { ...emptyHistory, ...given.history },
    now,
  );
  // The fee comes from the route table, while the three amounts are written out, so a changed fee
  // makes these cases fail.
  const amountsOf = ([senden, ankommend, belastung]: [number, number, number]) => ({
    handeln: true,
    senden,
    ankommend,
    belastung,
    fee: route.fee,
  });
  expect(decision).toEqual(typeof is === 'string' ? { handeln: false, grund: is } : amountsOf(is));
});

describe('source', () => {
  type Rows = [exchange: string, asset: string, free: number, total?: number][];

  // Exchange and asset both have to fit a route: `usdc` in small letters still does, while USDT at
  // Bybit and USDC at Kraken do not.
  test.each<[string, Rows, number | undefined, string | undefined]>([
    [
      'the cheapest that can pay it all',
      [
        ['binance', 'USDT', 400],
        ['bybit', 'USDC', 400],
      ],
      100,
      'binance USDT ARBITRUM 400',
    ],
    [
      'not the cheapest when that holds too little',
      [
        ['binance', 'USDT', 50],
        ['bybit', 'USDC', 400],
      ],
      100,
      'bybit USDC BASE 400',
    ],
    [
      'the richest when none can pay it all',
      [
        ['binance', 'USDT', 50],
        ['bybit', 'usdc', 60],
      ],
      100,
      'bybit USDC BASE 60',
    ],
    [
      'the total where nothing is called free',
      [
        ['bybit', 'USDC', 0, 120],
        ['bybit', 'USDC', -5],
      ],
      undefined,
      'bybit USDC BASE 120',
    ],
    [
      'none for money that no route carries',
      [
        ['kraken', 'USDC', 400],
        ['bybit', 'USDT', 400],
      ],
      100,
      undefined,
    ],
  ])('%s', (_name, rows, euros, expected) => {
    // A row becomes a balance record of its own, so two rows for one exchange share a connection
    // id. That is why the connections below are made from a set.
    const balances = rows.map(([exchange, asset, free, total = free]) => ({
      connectionId: exchange,
      exchange,
      fetchedAt: '',
      balances: [{ asset, free, total, locked: 0, walletType: 'spot' as const }],
    }));
    const connections = [...new Set(rows.map(([exchange]) => exchange))].map((id) =>
      connection(id, { exchange: id }),
    );
    const source = chooseTopUpSource(balances, connections, euros, config.soll);
    const { conn, route, frei } = source ?? {};
    // Without a source the left side is undefined, as the last case expects. The string also shows
    // the amount that the source reports as free: 120 where `free` is 0 and the total has to
    // serve.
    expect(source && `${conn!.exchange} ${route!.asset} ${route!.network} ${frei}`).toBe(expected);
  });

  test('of two accounts at one exchange, the one that has the money', () => {
    // The poorer account comes first, so taking the first one at the right exchange would fail
    // here.
    const amounts = { poor: 5, rich: 400 };
    const balances = Object.entries(amounts).map(([connectionId, free]) => ({
      connectionId,
      exchange: 'bybit',
      fetchedAt: '',
      balances: [{ asset: 'USDC', free, total: free, locked: 0, walletType: 'spot' as const }],
    }));
    const connections = Object.keys(amounts).map((id) => connection(id, { exchange: 'bybit' }));
    expect(chooseTopUpSource(balances, connections, 100, 300)?.conn.id).toBe('rich');
  });

  test('an exchange that can be asked for money comes first, in a dry run too', () => {
    // Bitget is listed first, costs less and holds just as much, so none of that speaks for Bybit.
    const connections = ['bitget', 'bybit'].map((id) => connection(id, { exchange: id }));
    const usdc = { asset: 'USDC', free: 600, total: 600, locked: 0, walletType: 'spot' as const };
    const balances = connections.map(({ id, exchange }) => ({
      connectionId: id,
      exchange,
      fetchedAt: '',
      balances: [usdc],
    }));
    const payer = (isDryRun: boolean, list = connections) => {
      const records = { config, history: emptyHistory, isDryRun };
      const plan = planTopUp(
        { balances, connections: list },
        records,
        undefined,
        { rate: 1.16, source: '' },
        now,
      );
      return plan.source?.conn.id;
    };
    // With Bitget alone, a real run has no source, while the dry run below still plans with it.
    expect([payer(true), payer(false), payer(false, connections.slice(0, 1))]).toEqual([
      'bybit',
      'bybit',
      undefined,
    ]);
    expect(payer(true, connections.slice(0, 1))).toBe('bitget');
  });
});

// The comma is the decimal sign. In these cases dots separate thousands if three digits follow
// each of them and the number does not begin with 0, hence 1500 for `1.500` but 0.5 for `0.500`;
// otherwise a single dot is a decimal point. Hex digits and exponents, which `Number` would
// accept, give NaN, and `toBe` treats NaN as equal to itself.
test.each([
  ['', 0],
  ['12,5', 12.5],
  ['12.5', 12.5],
  ['1.500', 1500],
  ['1.234.567,5', 1_234_567.5],
  ['0.500', 0.5],
  ['0,500', 0.5],
  ['1,500', 1.5],
  ['1.5000', 1.5],
  ['1.50.000', NaN],
  ['0x52908400098527886E0F7030069857D2E4169EE7', NaN],
  ['1e3', NaN],
])('"%s" in a field for euros is %d', (text, amount) => {
  expect(amountOfSetting(text)).toBe(amount);
});
