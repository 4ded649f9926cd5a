/*
 * Reads how much of a token the given owners hold on Base, Arbitrum and Solana by asking a node of
 * each network over JSON-RPC. A table of tokens per chain decides what can be asked. Chains are
 * read one after another, and a failure becomes a text beside the sum, so a caller has to look at
 * the errors before taking a total as complete.
 */
import type { Dict } from '../../marlix/base/records.ts';
import { messageOf } from './failures.ts';
import { serviceUrl } from './serviceUrls.ts';
import { timedFetch } from './timedFetch.ts';

/** The networks on which the card receives money. */
export type CardChain = 'base' | 'arbitrum' | 'solana';

export interface ChainTokenTotal {
  /**
   * Covers just the chains in `perChain`; with errors present, a 0 does not mean that nothing is
   * there.
   */
  total: number;
  /** Only the chains that answered. */
  perChain: Partial<Record<CardChain, number>>;
  errors: string[];
}

interface Token {
  /** Contract address, on Solana the mint. */
  address: string;
  /**
   * Used for Base and Arbitrum, whose contracts answer in smallest units. Solana's answer is
   * already scaled.
   */
  decimals: number;
}

export const chainLabels: Record<CardChain, string> = {
  solana: 'Solana',
  base: 'Base',
  arbitrum: 'Arbitrum',
};

/**
 * A token without an entry is skipped on that chain: EURE for owners on Base and Arbitrum causes
 * one request, to Arbitrum.
 */
const chainTokens: Record<CardChain, Record<string, Token>> = {
  base: {
    USDC: { address: '0x833589fCD6eDb6E08f4c7C32D4f71b54bdA02913', decimals: 6 },
  },
  arbitrum: {
    USDC: { address: '0xaf88d065e77c8cC2239327C5EDb3A432268e5831', decimals: 6 },
    EURE: { address: '0x0c06cCF38114ddfc35e07427B9424adcca9F44F8', decimals: 18 },
    USDT: { address: '0xFd086bC7CD5C481DCC9C85ebE478A1C0b69FCbb9', decimals: 6 },
  },
  solana: {
    USDC: { address: 'EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v', decimals: 6 },
    USDT: { address: 'Es9vMFrzaCERmJfrF4H2FYD4KCoNkY11McCe8BenwNYB', decimals: 6 },
  },
};

const chainRpcEndpoints: Record<CardChain, () => string> = {
  base: () => serviceUrl('baseNode'),
  arbitrum: () => serviceUrl('arbitrumNode'),
  solana: () => serviceUrl('solanaNode'),
};

/** Reads one token on every chain that has an owner address and the token. A chain that fails costs only its part. */
export async function readTokenAcrossChains(
  symbol: string,
  owners: Partial<Record<CardChain, string>>,
): Promise<ChainTokenTotal> {
  const perChain: ChainTokenTotal['perChain'] = {};
  const errors: string[] = [];
  for (const [chain, owner] of Object.entries(owners) as [CardChain, string | undefined][]) {
    // Skipped without an error, so the chain appears neither in `perChain` nor in `errors`.
    if (!owner || !chainTokens[chain][symbol]) continue;
    try {
      // Public nodes refuse several requests at once.
      // oxlint-disable-next-line no-await-in-loop
      perChain[chain] = await readChainTokenBalance(chain, symbol, owner);
    } catch (error) {
      errors.push(`${chain}: ${messageOf(error)}`);
    }
  }
  const sum = Object.values(perChain).reduce((total, amount) => total + amount, 0);
  // Rounding to eight places removes floating-point remainders: 0.1 + 0.2 becomes 0.3. The amounts
  // in `perChain` stay unrounded.
  return { total: Math.round(sum * 1e8) / 1e8, perChain, errors };
}

export async function readChainTokenBalance(
  chain: CardChain,
  symbol: string,
  owner: string,
): Promise<number> {
  const token = chainTokens[chain][symbol];
  if (!token) throw new Error(`${symbol} auf ${chain} nicht konfiguriert`);
  return chain === 'solana'
    ? readSolanaTokenBalance(token.address, owner)
    : readErc20Balance(chain, token, owner);
}

async function readErc20Balance(chain: 'base' | 'arbitrum', token: Token, owner: string): Promise<number> {
  const balanceOf = '0x70a08231';
  // The call takes its argument as 32 bytes, so the 40 hex digits of an address get 24 zeros in
  // front.
  const argument = owner.replace(/^0x/i, '').toLowerCase().padStart(64, '0');
  const call = { to: token.address, data: balanceOf + argument };
  const result = await jsonRpcCall(chainRpcEndpoints[chain](), 'eth_call', [call, 'latest']);
  // A bare "0x" or a missing result raises here instead of passing for a balance of 0.
  if (!/^0x[\da-f]+$/i.test(result)) throw new Error('eth_call: kein Kontostand in der Antwort');
  // With 6 decimals, 0x2625a0 is 2500000 and gives 2.5.
  return Number(BigInt(result)) / 10 ** token.decimals;
}

async function readSolanaTokenBalance(mint: string, owner: string): Promise<number> {
  const method = 'getTokenAccountsByOwner';
  const parameters = [owner, { mint }, { encoding: 'jsonParsed' }];
  const result = await jsonRpcCall(chainRpcEndpoints.solana(), method, parameters);
  // Only an empty list says that there is nothing.
  if (!Array.isArray(result?.value)) throw new Error(`${method}: kein Kontostand in der Antwort`);
  // One owner can have several token accounts for the same mint, so their amounts are added up.
  const amounts = result.value.map((entry: Dict) =>
    Number(entry.account?.data?.parsed?.info?.tokenAmount?.uiAmount ?? 0),
  );
  return amounts.reduce((total: number, amount: number) => total + amount, 0);
}

/** Nodes report failures in the body, whatever the status. */
export async function jsonRpcCall(url: string, method: string, params: unknown[]): Promise<any> {
  const response = await timedFetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ jsonrpc: '2.0', id: 1, method, params }),
  });
  // A body that is not JSON becomes undefined and is reported below with the HTTP status.
  const answer: Dict | undefined = await response.json().catch(() => undefined);
  const { error, result } = answer ?? {};
  if (error) throw new Error(`${method}: ${error.message ?? JSON.stringify(error)}`);
  // A successful status without a result passes and returns undefined; both balance readers check
  // for that themselves.
  if (!answer || (result === undefined && !response.ok)) {
    throw new Error(`Der Knoten hat nicht geantwortet (HTTP ${response.status}).`);
  }
  return result;
}
