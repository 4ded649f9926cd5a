import { BaseError } from '../../../marlix/base/errors.ts';
import type { Order } from '../../../marlix/base/records.ts';
import type { Probe } from '../probe.ts';
import { attemptOf, isSent, placerOf, placing, sendTheSame } from './attempts.ts';

/** Answers that name no order. */
const hollowAnswers = [
  {},
  [],
  [{}],
  { data: {}, result: {} },
  { data: [{}], result: [{}] },
  { data: null, result: null },
];

/** Orders that count as placed although the answer does not show it, as one line per fault. */
export async function proofFaults(probe: Probe, operation: string): Promise<string[]> {
  const { orderPlacedAnswer } = probe.fixture;
  const faults: string[] = [];
  for (const { symbol, type } of probe.markets) {
    const order = { symbol, type: 'limit', side: 'buy', amount: 2, price: 100, params: {} };
    if (!isSent(await placerOf(probe, operation)(order))) continue;
    const place = placing(probe, operation, order);
    for (const answer of hollowAnswers) {
      const { result, error } = await probe.run((exchange) => {
        // The answer passes for a success, whatever the exchange's envelope is: only an id can be the proof.
        if (orderPlacedAnswer === undefined) exchange.handleErrors = () => true;
        return place(exchange);
      }, answer);
      const isPlaced = !error && [result as Order].flat().some((entry) => entry?.status !== 'rejected');
      if (isPlaced) faults.push(`${type}: placed on the answer ${JSON.stringify(answer)}`);
      if (error && !(error instanceof BaseError)) {
        faults.push(`${type}: crashes with ${error} on the answer ${JSON.stringify(answer)}`);
      }
    }
    if (orderPlacedAnswer === undefined || operation !== 'createOrder') continue;
    const { error } = await probe.run(place, orderPlacedAnswer);
    if (error) faults.push(`${type}: the word of success raises ${error}`);
  }
  return faults;
}

/** Orders by cost that send the same request as an order for that quantity. */
export async function costFaults(probe: Probe): Promise<string[]> {
  const faults: string[] = [];
  const sides = { buy: 'createMarketBuyOrderWithCost', sell: 'createMarketSellOrderWithCost' };
  for (const { symbol, type } of probe.markets) {
    for (const [side, operation] of Object.entries(sides)) {
      if (side === 'buy' && probe.fixture.marketBuySpendsAmount) continue;
      const params = probe.paramsOf('createOrder');
      const byCost = await attemptOf(probe, (exchange) => exchange[operation](symbol, 50, params));
      const order = { symbol, type: 'market', side, amount: 50, price: 100, params: {} };
      if (!sendTheSame(byCost, await placerOf(probe, 'createOrder')(order))) continue;
      faults.push(`${type}: ${operation} sends the cost as a quantity`);
    }
  }
  return faults;
}
