/**
 * An array with bookkeeping of its own; what `slice`, `filter` and `map` give is a plain array. Items are moved in
 * loops: in arrays of a derived class the built-in ways take up to thirty times as long.
 */
export class MovingList<Item> extends Array<Item> {
  static override get [Symbol.species]() {
    return Array;
  }

  protected insertAt(position: number, item: Item): void {
    this[this.length] = item;
    for (let i = this.length - 1; i > position; i--) this[i] = this[i - 1]!;
    this[position] = item;
  }

  protected removeAt(position: number, count = 1): void {
    const length = this.length - count;
    for (let i = position; i < length; i++) this[i] = this[i + count]!;
    if (count === 1) this.pop();
    else this.length = length;
  }

  /** Looks from the end, where most changes are. */
  protected positionOf(item: Item): number {
    let position = this.length - 1;
    while (position >= 0 && this[position] !== item) position--;
    return position;
  }
}

/** Sets members that neither a comparison nor a printout of the object shows. */
export function setHidden<Members extends object>(target: Members, members: Partial<Members>): void {
  for (const [name, value] of Object.entries(members)) {
    Object.defineProperty(target, name, { value, writable: true, configurable: true });
  }
}
