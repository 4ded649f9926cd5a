/*
 * Gives operationFaults() exchanges with one deliberate mistake and checks that it is told. Each
 * row supplies the body of fetchMyTrades, probeOf() builds an exchange around it, and the faults
 * are joined into one text for the row's pattern. The first row is sound and must leave that text
 * empty.
 */
import { expect, test } from 'vitest';
import { lacks } from '../../../marlix/base/capabilities.ts';
import { ArgumentsRequired, ExchangeError } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Str } from '../../../marlix/base/records.ts';
import { Probe } from '../probe.ts';
import { operationFaults } from './operationFaults.ts';

type Body = (exchange: Exchange, symbol: Str) => Promise<any>;

/** An exchange with one operation, which wants its word of success in every answer. */
function probeOf(body: Body): Probe {
  class slipshod extends Exchange {
    override describe(): Dict {
      // Covers the names in the base's `has`, so that fetchMyTrades, set after them, is the one
      // operation left to claim.
      const others = lacks(...Object.keys(super.describe().has));
      return this.deepExtend(super.describe(), { id: 'slipshod', has: { ...others, fetchMyTrades: true } });
    }

    override fetchMyTrades(symbol?: Str) {
      return body(this, symbol);
    }

    override sign(path: string, _group: string, method: string, params: Dict) {
      const [filled, fields] = this.resolvePath(path, params);
      return { url: this.withQuery(`https://slipshod.test/${filled}`, fields), method };
    }

    override checkResponse(response: Dict, message: string) {
      // An odd answer such as {} has no verdict and would be refused here; runOf() puts
      // handleErrors out of action so that the parsers in the rows are reached.
      if (response.verdict !== 'fine') throw new ExchangeError(message);
    }
  }
  return new Probe(slipshod);
}

const ask = (exchange: Exchange, params: Dict = {}, path = 'fills') =>
  exchange.request(path, 'private', 'GET', params);

// In the second row `payload` and `rows` are keys that the body read from an odd answer, and the
// null under `fee` makes `raw.fee.cost` throw. In the fourth the symbol is left out, so the
// template gives 'tundefined'. A pattern that begins with ^ needs its fault to come first in the
// joined text.
test.each<[string, Body, RegExp]>([
  [
    'nothing in a sound operation',
    async (it) => it.safeRecords(await ask(it), 'payload').map(() => ({})),
    /^$/,
  ],
  [
    'a crash within any envelope',
    async (it) => it.safeRecords((await ask(it)).payload, 'rows').map((raw) => ({ cost: raw.fee.cost })),
    /^fetchMyTrades\("BTC\/USDT".* on \{"payload":\{"rows":\[\{"fee":null\}\]\}\}\n +TypeError/,
  ],
  [
    'a crash without a symbol',
    (it, symbol) => ask(it, { pair: symbol!.trim() }),
    /^fetchMyTrades\(undefined.*\n +TypeError/,
  ],
  ['a garbled address', (it, symbol) => ask(it, { pair: `t${symbol}` }), /asks .*pair=tundefined/],
  ['a placeholder without a value', (it) => ask(it, {}, '{settle}/fills'), /requires a settle parameter/],
  ['the secret', (it) => ask(it, { key: it.secret }), /sends the secret to GET fills/],
  ['an empty text', async (it) => [{ id: it.safeString(await ask(it), 'id') }], /returns result.0.id = ""/],
  [
    'an operation that only refuses',
    () => Promise.reject(new ArgumentsRequired('no')),
    /never gets to a request/,
  ],
])('the probe of operations finds %s', async (_name, body, expected) => {
  expect((await operationFaults(probeOf(body))).join('\n')).toMatch(expected);
});
