// Only the compiler reads this. Each expected error shows that a type is known, and not just `any`.
import { type Exchange, kraken, type Order, pro, type Ticker } from 'marlix';
import { InsufficientFunds } from 'marlix/errors';
import { okx } from 'marlix/exchanges/okx';
import { onetrading } from 'marlix/pro/onetrading';

const exchange = new kraken({ apiKey: 'key', secret: 'secret' });
export const all: Exchange[] = [exchange, new okx(), ...pro.exchanges.map((id) => new pro[id]())];

export const ticker: Ticker = await new onetrading().watchTicker('BTC/EUR');
// @ts-expect-error -- no such member
export const price = ticker.lsat;

export async function buy(): Promise<Order | string> {
  try {
    // @ts-expect-error -- no such endpoint
    await exchange.privatePostAddOrdr();
    // @ts-expect-error -- no such operation
    await new okx().createOrdr();
    return await exchange.createOrder('BTC/EUR', 'limit', 'buy', 0.001, 50_000);
  } catch (error) {
    if (error instanceof InsufficientFunds) return error.message;
    throw error;
  }
}
