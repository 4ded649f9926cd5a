import type { Dict } from '../../marlix/base/records.ts';
import { type ServiceRequest, Refusal } from './service.ts';
import type { WorldState } from './state.ts';

/**
 * GET /control shows the whole state; PATCH changes the members that its JSON names and removes those that it sets to
 * null: {"prices": {"BTC": 70000}, "faults": {"bybit": {"instead": "lose", "path": "withdraw"}}}.
 */
export function control(state: WorldState, { method, fields }: ServiceRequest): WorldState {
  if (method === 'PATCH') merge(state, fields);
  else if (method !== 'GET') throw new Refusal(405, { error: 'Only GET and PATCH are served.' });
  return state;
}

function merge(target: Dict, changes: Dict): void {
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) delete target[name];
    else if (isDictionary(value) && isDictionary(target[name])) merge(target[name], value);
    else target[name] = value;
  }
}

const isDictionary = (value: unknown): value is Dict =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
