import { type CardChain, readTokenAcrossChains } from './chainBalances.ts';
import { messageOf } from './failures.ts';
import type { CardAddresses } from './records.ts';

export interface CardBalance {
  /** What the card can spend. */
  eure: number;
  eurePerChain: Partial<Record<CardChain, number>>;
  /** USDC and USDT that the user still has to turn into euros. */
  usdc: number;
  fehler: string[];
  /** False when the euros could not be read: 0 then says nothing. */
  areEurosKnown: boolean;
}

/** Reads what lies at the card's deposit addresses. Never raises. */
export async function readCardTokens(addresses: CardAddresses): Promise<CardBalance> {
  const [evm, solana] = [addresses.evm?.trim(), addresses.solana?.trim()];
  const owners = { ...(evm && { base: evm, arbitrum: evm }), ...(solana && { solana }) };
  try {
    // Loaded on demand, like the exchanges: the page opens without cryptography.
    const { isCardAddress, wrongAddress } = await import('./addressCheck.ts');
    if (evm && !isCardAddress(evm)) throw new Error(wrongAddress);
    // The euros last: what is converted in between counts twice, never not at all.
    const usdc = await readTokenAcrossChains('USDC', owners);
    const usdt = await readTokenAcrossChains('USDT', owners);
    const eure = await readTokenAcrossChains('EURE', owners);
    return {
      eure: eure.total,
      eurePerChain: eure.perChain,
      usdc: usdc.total + usdt.total,
      // A node that is down fails every read with the same words.
      fehler: [...new Set([eure, usdc, usdt].flatMap(({ errors }) => errors))],
      areEurosKnown: eure.errors.length === 0,
    };
  } catch (error) {
    return { eure: 0, eurePerChain: {}, usdc: 0, fehler: [messageOf(error)], areEurosKnown: false };
  }
}
