import { type CardChain, readTokenAcrossChains } from './chainBalances.ts';
import { messageOf } from './failures.ts';
import type { CardAddresses } from './records.ts';

export interface CardBalance {
  /** What the card can spend. */
  euros: number;
  eurosPerChain: Partial<Record<CardChain, number>>;
  /** USDC and USDT that the user still has to turn into euros. */
  unconverted: number;
  errors: string[];
  /** False when the euros could not be read: 0 then says nothing. */
  areEurosKnown: boolean;
}

/** Reads what lies at the card's deposit addresses. Never raises. */
export async function readCardBalance(addresses: CardAddresses): Promise<CardBalance> {
  const [evm, solana] = [addresses.evm?.trim(), addresses.solana?.trim()];
  const owners = { ...(evm && { base: evm, arbitrum: evm }), ...(solana && { solana }) };
  try {
    // The euros last: what is converted in between counts twice, never not at all.
    const usdc = await readTokenAcrossChains('USDC', owners);
    const usdt = await readTokenAcrossChains('USDT', owners);
    const euros = await readTokenAcrossChains('EURE', owners);
    return {
      euros: euros.total,
      eurosPerChain: euros.perChain,
      unconverted: usdc.total + usdt.total,
      // A node that is down fails every read with the same words.
      errors: [...new Set([euros, usdc, usdt].flatMap(({ errors }) => errors))],
      areEurosKnown: euros.errors.length === 0,
    };
  } catch (error) {
    const errors = [messageOf(error)];
    return { euros: 0, eurosPerChain: {}, unconverted: 0, errors, areEurosKnown: false };
  }
}
