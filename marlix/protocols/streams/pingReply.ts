// The answer to a ping of the exchange: apex, ascendex, bitrue, cex, hashkey and lbank.
import { NetworkError } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';

/** Answers a ping of the exchange. A connection that cannot carry the answer has failed. */
export function replyToPing(exchange: Exchange, client: StreamClient, pong: unknown): void {
  client.send(pong).catch((cause) => {
    client.onError(new NetworkError(`${exchange.id} handlePing failed with error ${cause}`, { cause }));
  });
}
