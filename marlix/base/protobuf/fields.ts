import { DELIMITED } from './reader.ts';
import { scalars, type Scalar } from './scalars.ts';

/** One line of a type's table. Without a label the field is singular; repeated numbers are written packed. */
export type FieldRow<Message> = readonly [
  name: string,
  number: number,
  type: keyof typeof scalars | Message,
  label?: 'optional' | 'repeated' | `oneof ${string}`,
];

export type Field<Message> = {
  name: string;
  number: number;
  wireType: number;
  isRepeated: boolean;
  isPacked: boolean;
  /** An optional field is a one-of of its own. */
  oneof: string | undefined;
  /** The other members of a declared one-of. */
  rivals: string[] | undefined;
  /** Its index in `shownFields`. */
  place: number;
} & ({ scalar: Scalar; type: undefined } | { scalar: undefined; type: Message });

export function fieldOf<Message extends object>(
  [name, number, type, label]: FieldRow<Message>,
  table: readonly FieldRow<Message>[],
): Field<Message> {
  const scalar: Scalar | undefined = typeof type === 'string' ? scalars[type] : undefined;
  const wireType = scalar?.wireType ?? DELIMITED;
  const declaredOneof = label?.startsWith('oneof ') ? label.slice('oneof '.length) : undefined;
  const members = declaredOneof ? table.filter((row) => row[3] === label).map((row) => row[0]) : undefined;
  return {
    name,
    number,
    scalar,
    type: scalar ? undefined : type,
    wireType,
    isRepeated: label === 'repeated',
    isPacked: label === 'repeated' && wireType !== DELIMITED,
    oneof: label === 'optional' ? `_${name}` : declaredOneof,
    rivals: members?.filter((member) => member !== name),
    place: 0,
  } as Field<Message>;
}
