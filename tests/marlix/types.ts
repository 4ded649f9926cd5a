// Only the compiler reads this file: it holds what an editor can tell users of the library.
/* oxlint-disable import/namespace -- the ids are known as such */
import * as marlix from '../../marlix/index.ts';
import { Exchange, exchanges, kraken, pro } from '../../marlix/index.ts';
import type { Operation } from './conformance/operationCalls.ts';

type IsAny<Type> = 0 extends 1 & Type ? true : false;
type ResultOf<Method> = Method extends (...values: any[]) => infer Result ? Awaited<Result> : never;
/** A list or a dictionary of `any`. */
type HoldsAny<Result> = Result extends readonly (infer Item)[]
  ? IsAny<Item>
  : [string, {}] extends [keyof Result, Result]
    ? IsAny<Result[string & keyof Result]>
    : false;
/** `any` as a whole, or in place of the records that the base promises. */
type IsUntyped<Result, Promised> =
  IsAny<Result> extends true ? true : HoldsAny<Promised> extends false ? HoldsAny<Result> : false;

/** "kraken.fetchTime" for every operation that needs its return type written out. */
type Untyped<Classes, Registry extends string = ''> = {
  [Id in keyof Classes & string]: Classes[Id] extends (new () => infer Adapter extends Exchange)
    ? {
        [Name in Operation]: true extends IsUntyped<ResultOf<Adapter[Name]>, ResultOf<Exchange[Name]>>
          ? `${Registry}${Id}.${Name}`
          : never;
      }[Operation]
    : `${Registry}${Id} is no exchange`;
}[keyof Classes & string];

declare const untyped: Untyped<Pick<typeof marlix, 'Exchange' | (typeof exchanges)[number]>>;
declare const untypedStreams: Untyped<Pick<typeof pro, (typeof pro.exchanges)[number]>, 'pro.'>;

/** An error here names the operations whose return type must be written out. */
export const noneIsUntyped: never[] = [untyped, untypedStreams];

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
