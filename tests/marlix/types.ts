// Only the compiler reads this file: it holds what an editor can tell users of the library.
/* oxlint-disable import/namespace -- the ids are known as such */
import * as marlix from '../../marlix/index.ts';
import { Exchange, exchanges, kraken, pro } from '../../marlix/index.ts';

type IsAny<Type> = 0 extends 1 & Type ? true : false;
type Classes = Pick<typeof marlix, (typeof exchanges)[number]>;
/** The operations that answer anything at all, though the base says what they answer. */
type Untyped<Adapter> = {
  [Name in keyof Exchange & keyof Adapter]: [Exchange[Name], Adapter[Name]] extends [
    (...values: any[]) => Promise<infer Promised>,
    (...values: any[]) => Promise<infer Answered>,
  ]
    ? [IsAny<Promised>, IsAny<Answered>] extends [false, true]
      ? Name
      : never
    : never;
}[keyof Exchange & keyof Adapter];
type AllUntyped = { [Id in keyof Classes]: [Id, Untyped<InstanceType<Classes[Id]>>] }[keyof Classes];

/** Answers that the exchange gives in a form of its own. */
type KnownExceptions = ['mexc', 'addMargin' | 'reduceMargin'];
type None = Exclude<AllUntyped, [string, never] | KnownExceptions>;
export const noneIsUntyped: [None] extends [never] ? true : None = true;

export async function useLibrary() {
  const exchange = new kraken({ apiKey: process.env.KEY, timeout: 5000 });
  const balance = await exchange.fetchBalance();
  const order = await exchange.createOrder('BTC/EUR', 'limit', 'buy', 1, 2);
  const entry = balance.BTC;
  const isEntryKnown: IsAny<typeof entry> = false;
  // @ts-expect-error -- no such member
  const status = order.stauts;
  // @ts-expect-error -- no such endpoint
  const answer = exchange.privatePostAddOrdr();
  const all: Exchange[] = [
    ...exchanges.map((id) => new marlix[id]()),
    ...pro.exchanges.map((id) => new pro[id]()),
  ];
  return [isEntryKnown, status, answer, all];
}
