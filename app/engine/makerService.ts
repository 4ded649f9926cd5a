import { makerServiceUrl } from './settings.ts';
import { timedFetch } from './timedFetch.ts';

/** The service's answer about the reminder that watches the card while the app is closed. */
export interface ReminderWatch {
  aktiv?: boolean;
}

const tokenKey = 'tl_token';

/** Tells devices apart without an account; made on first use. Raises when the local store fails. */
export function deviceToken(): string {
  const stored = localStorage.getItem(tokenKey);
  if (stored) return stored;
  const random = Array.from(crypto.getRandomValues(new Uint8Array(20)), (byte) => (byte % 36).toString(36));
  const token = `tl_${random.join('')}${Date.now().toString(36)}`;
  localStorage.setItem(tokenKey, token);
  return token;
}

/** Whether the service took the suggestion. */
export async function suggestExchange(exchange: string, email?: string): Promise<boolean> {
  try {
    return (await post('/request-exchange', { token: deviceToken(), exchange, email })).ok;
  } catch {
    return false;
  }
}

/** Nothing where no such service answers. */
export async function loadReminderWatch(): Promise<ReminderWatch | undefined> {
  try {
    const url = `${makerServiceUrl}/wacht?token=${encodeURIComponent(deviceToken())}`;
    const response = await timedFetch(url, { cache: 'no-store' });
    const watch = (await response.json()) ?? {};
    return response.ok ? watch : undefined;
  } catch {
    return undefined;
  }
}

/** Whether the service confirms the wanted state; below `threshold` euros on the card it reminds. */
export async function saveReminderWatch(
  aktiv: boolean,
  evm: string,
  sol: string,
  threshold: number,
): Promise<boolean> {
  try {
    const response = await post('/wacht', { token: deviceToken(), aktiv, evm, sol, schwelle: threshold });
    // An error, which has no `aktiv`, does not confirm that the reminder is off.
    return (await response.json()).aktiv === aktiv;
  } catch {
    return false;
  }
}

function post(path: string, body: object): Promise<Response> {
  return timedFetch(makerServiceUrl + path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
}
