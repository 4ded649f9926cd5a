import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { unwrapped } from '../../../marlix/base/wrapping.ts';
import type { Probe } from '../probe.ts';
import { attemptOf, isSent } from './attempts.ts';

/** What adapters call the methods that build the request of an order and send nothing. */
const builders = ['createOrderRequest', 'createSpotOrderRequest', 'orderRequest'];

/** Whether an edit is the base's: a cancel and a new order. */
export const editsByCancel = ({ editOrder }: Dict): boolean =>
  unwrapped(editOrder) === (Exchange.prototype as Dict).editOrder;

/** New orders that such an edit refuses though they could be placed, or cancels the old one for though they could not. */
export async function editFaults(probe: Probe): Promise<string[]> {
  const faults: string[] = [];
  for (const { symbol } of probe.markets) {
    for (const [type, terms] of [
      ['limit', {}],
      ['market', {}],
      ['market', { postOnly: true }],
    ] as const) {
      const attempt = (operation: string) =>
        attemptOf(probe, (exchange) =>
          exchange[operation](symbol, type, 'buy', 2, 100, probe.paramsOf('createOrder', terms)),
        );
      const order = await attempt('createOrder');
      const { refusal } = await attempt('checkNewOrder');
      if (isSent(order) && refusal) faults.push(`refuses a ${type} order for ${symbol}: ${refusal}`);
      if (isSent(order) || refusal || !builders.some((name) => name in probe.exchange)) continue;
      faults.push(`cancels for a ${type} order for ${symbol}: ${order.refusal}`);
    }
  }
  return faults;
}
