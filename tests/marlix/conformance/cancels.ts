import { ArgumentsRequired } from '../../../marlix/base/errors.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';
import { Probe } from '../probe.ts';
import { attemptOf, isDeclined, isSent, sendTheSame, storyOf, type Attempt } from './attempts.ts';

/** The arguments before the params with which each operation names these orders. */
const waysToCancel: { [operation: string]: (ids: unknown[], symbol?: string) => unknown[] } = {
  cancelOrder: ([id], symbol) => [id, symbol],
  cancelOrders: (ids, symbol) => [ids, symbol],
  cancelOrdersForSymbols: (ids, symbol) => [ids.map((id) => ({ id, symbol }))],
};

/** "Ws" for the operations that go over a socket. */
type Ending = '' | 'Ws';

/** Cancels by id that lose the id or go out without one, as one line per fault. */
export async function cancelFaults(probe: Probe, ending: Ending = ''): Promise<string[]> {
  const faults: string[] = [];
  for (const [stem, argumentsOf] of Object.entries(waysToCancel)) {
    const operation = stem + ending;
    if (!probe.exchange.offers(operation)) continue;
    let declined = 0;
    for (const { symbol, type } of probe.markets) {
      let given: string | undefined = symbol;
      const isByClientId = stem === 'cancelOrder' && probe.fixture.cancelsByClientId?.includes(type);
      const cancel = (ids: unknown[]) => {
        const params = probe.paramsOf(stem, isByClientId ? { clientOrderId: ids[0] } : {});
        return attemptOf(probe, (exchange) => exchange[operation](...argumentsOf(ids, given), params));
      };
      // Some sockets cancel by the id alone, and refuse a symbol.
      if (ending && isDeclined(await cancel(['1234']))) {
        given = undefined;
        if (!isSent(await cancel(['1234']))) given = symbol;
      }
      const named = await cancel(['1234']);
      // Batches may be for other kinds of account; a single order can be cancelled on some market.
      if (isDeclined(named) && (stem !== 'cancelOrder' || ++declined < probe.markets.length)) continue;
      if (!isSent(named) || sendTheSame(named, await cancel(['5678']))) {
        faults.push(`${type}: the id of ${operation} was not seen: ${storyOf(named)}`);
      }
      for (const ids of [[], [''], [null]]) {
        const { sent, refusal } = await cancel(ids);
        if (refusal instanceof ArgumentsRequired) continue;
        const outcome = refusal ? `raises ${refusal}` : `sends ${sent.join(' and ') || 'nothing'}`;
        faults.push(`${type}: ${operation} of the ids ${JSON.stringify(ids)} ${outcome}`);
      }
    }
  }
  return faults;
}

/** Where `cancelAllOrders` of one market sends what it would send for all markets, or for another one. */
export async function cancelAllFaults(given: Probe, ending: Ending = ''): Promise<string[]> {
  const faults: string[] = [];
  const fixture = { ...given.fixture, answers: { ...given.fixture.answers, ...given.fixture.openOrders } };
  for (const market of given.markets) {
    const listed = given.markets.find((other) => other !== market && other.settle === market.settle);
    const neighbour = listed ?? neighbourOf(market);
    const probe = new Probe(given.ExchangeClass, { ...fixture, markets: [market, neighbour] });
    for (const params of [{}, { trigger: true }] as Dict[]) {
      const cancel = (symbol?: string, asked = params) =>
        attemptOf(probe, (exchange) =>
          exchange[`cancelAllOrders${ending}`](symbol, probe.paramsOf('cancelAllOrders', asked)),
        );
      const own = await cancel(market.symbol);
      const call = `${market.type}: cancelAllOrders${ending}${params.trigger ? ' of trigger orders' : ''}`;
      if (sendTheSame(own, await cancel()) || sendTheSame(own, await cancel(neighbour.symbol))) {
        faults.push(`${call} does not name its market: ${storyOf(own)}`);
      } else if (params.trigger && isAlikeButForTrigger(own, await cancel(market.symbol, {}))) {
        faults.push(`${call} hits the plain ones`);
      } else if (!isSent(own) && !params.trigger && !isDeclined(own)) {
        faults.push(`${call} was not seen: ${storyOf(own)}`);
      }
    }
  }
  return faults;
}

/** A `trigger` that travels as it was given has not been read. */
const withoutTrigger = ({ sent, fields }: Attempt): string =>
  JSON.stringify([sent, fields], (name, value) => (name === 'trigger' ? undefined : value));

const isAlikeButForTrigger = (one: Attempt, other: Attempt): boolean =>
  isSent(one) && withoutTrigger(one) === withoutTrigger(other);

/** The same kind of market for another coin, under other ids. */
function neighbourOf(market: Market): Market {
  const coin = new RegExp(`${market.base}|${market.baseId}`, 'gi');
  const renamed = JSON.stringify(market, (name, value) => {
    if (/id$|index$/i.test(name) && /^\d+$/.test(value) && !/^(quote|settle)/.test(name)) {
      return typeof value === 'number' ? value + 1 : `${Number(value) + 1}`;
    }
    return typeof value === 'string' && !/^[\d.]+$/.test(value) ? value.replace(coin, 'NBR') : value;
  });
  const neighbour: Market = JSON.parse(renamed);
  return neighbour.id === market.id ? { ...neighbour, id: `${market.id}1` } : neighbour;
}
