/*
 * Builds the steps of a scripted socket conversation: `sends` holds what the client has to send,
 * `gets` what the venue delivers.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../../marlix/base/records.ts';
import type { Step } from '../../streamingHarness.ts';

// What the conversations with the venue are made of.

export const url = 'wss://venue.test/stream';
export const credentials = { apiKey: 'long-api-key', secret: 'long-secret' };
export const [BTC, ETH] = ['BTC/EUR', 'ETH/EUR'];
export const markets = [
  { id: 'BTCEUR', symbol: BTC },
  { id: 'ETHEUR', symbol: ETH },
];

/**
 * Any number passes as the id, but it stands first, so a message with an id of its own would
 * replace the matcher.
 */
export const sends = (message: Dict): Step => ({ sends: { id: expect.any(Number), ...message } });
export const sub = (names: string) => sends({ sub: names });
export const unsub = (names: string) => sends({ unsub: names });
export const login = sends({ login: expect.any(Array) });

/** These two answer the last message. */
export const ok: Step = { gets: ({ id }: Dict) => ({ id }) };
export const refusal = (error: string): Step => ({ gets: ({ id }: Dict) => ({ id, error }) });

/**
 * Names the market by the venue's id, not by the symbol.
 */
export const trade = (id: number, market = 'BTCEUR'): Step => ({ gets: { market, trades: [{ id }] } });
export const orders = (...list: Dict[]): Step => ({ gets: { orders: list } });
