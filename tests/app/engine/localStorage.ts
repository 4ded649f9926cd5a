import { vi } from 'vitest';

/** The local store of one browser; `use` makes the page run in it. */
export class Browser {
  texts = new Map<string, string>();

  use(): void {
    const { texts } = this;
    vi.stubGlobal('localStorage', {
      getItem: (key: string) => texts.get(key) ?? null,
      setItem: (key: string, text: string) => void texts.set(key, text),
      removeItem: (key: string) => void texts.delete(key),
    });
  }
}

export function connection(id: string, changes: object = {}) {
  const secrets = { apiKey: `key of ${id}`, apiSecret: `secret of ${id}` };
  return { id, exchange: 'kraken', label: id, ...secrets, createdAt: '2026-01-01T00:00:00.000Z', ...changes };
}
