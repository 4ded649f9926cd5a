import { pageError } from '../../refusals.ts';
import type { Dict } from '../../records.ts';
import { isDictionary, isObject } from '../../support/types.ts';
import { OperationsLink } from './operations.ts';

const isPresent = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** Finds the items of a payload whatever its shape: what is no list or dictionary has none. */
export class PayloadsLink extends OperationsLink {
  /** The present items of a list, or the records and rows among the values of a dictionary. */
  itemsOf(payload: unknown): any[] {
    this.refusePage(payload);
    if (Array.isArray(payload)) return payload.filter(isPresent);
    return isObject(payload) ? Object.values(payload).filter(isObject) : [];
  }

  /** The dictionaries among those items. */
  recordsOf(payload: unknown): Dict[] {
    return this.itemsOf(payload).filter(isDictionary);
  }

  /** The one record, be it alone or the first of a list; an empty one when there is none. */
  recordOf(payload: unknown): Dict {
    return isDictionary(payload) ? payload : (this.recordsOf(payload)[0] ?? {});
  }

  /** The present values of a dictionary with their keys. */
  entriesOf(payload: unknown): [key: string, value: any][] {
    this.refusePage(payload);
    return isDictionary(payload) ? Object.entries(payload).filter(([, value]) => isPresent(value)) : [];
  }

  /** A proxy's page or a notice of maintenance would else pass for an empty list. */
  private refusePage(payload: unknown): void {
    if (typeof payload !== 'string' || !payload.trimStart().startsWith('<')) return;
    throw pageError(`${this.id} got a page instead of an answer: ${this.redact(payload).slice(0, 200)}`);
  }
}
