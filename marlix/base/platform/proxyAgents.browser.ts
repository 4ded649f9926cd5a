/*
 * Offers the same two functions as under Node, but loading does nothing and no agent is ever made.
 */
import type { HttpAgent } from './httpMessages.ts';
import type { ProxyKind } from './proxyAgents.node.ts';

export type { ProxyKind } from './proxyAgents.node.ts';

export async function loadProxyAgents(): Promise<void> {}

/** A page cannot choose its proxy. */
export function createProxyAgent(_kind: ProxyKind, _proxyUrl: string): HttpAgent | undefined {
  return undefined;
}
