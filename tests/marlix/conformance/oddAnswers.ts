import type { Dict } from '../../../marlix/base/records.ts';

export type Shape = () => unknown;

/**
 * A dictionary that holds the value under whatever key is asked for, so that it fits every exchange's envelope.
 * It keeps what was asked: as JSON it is the very answer that the reader has seen.
 */
function everywhere(value: Shape): Shape {
  const filled = (asked: Dict, key: string | symbol) => {
    const isField = typeof key === 'string' && !['then', 'toJSON', 'length'].includes(key);
    if (isField && !(key in asked)) asked[key] = value();
    return asked;
  };
  const traps: ProxyHandler<Dict> = {
    get: (asked, key) => Reflect.get(filled(asked, key), key),
    getOwnPropertyDescriptor: (asked, key) => Reflect.getOwnPropertyDescriptor(filled(asked, key), key),
  };
  return () => new Proxy({}, traps);
}

const listOf =
  (item: Shape): Shape =>
  () => [item()];

/** Where exchanges keep a record: alone or in a list, bare or in one or two envelopes. */
const places: ((record: Shape) => Shape)[] = [
  (record) => record,
  listOf,
  everywhere,
  (record) => everywhere(listOf(record)),
  (record) => everywhere(everywhere(listOf(record))),
];

/** With a value in every field, an operation also gets to the requests that follow its first. */
const fillings = [null, '', '1'];

/** The odd answers beside `{}`. Each must be tried before the next is taken: what was not read is not varied. */
export function* oddAnswers(): Generator<Shape> {
  yield* [() => [], () => [{}], everywhere(() => []), everywhere(() => [null])];
  for (const place of places) {
    for (const filling of fillings) {
      let isRead = false;
      const read = () => {
        isRead = true;
        return filling;
      };
      yield place(everywhere(read));
      if (!isRead) break;
    }
  }
}
