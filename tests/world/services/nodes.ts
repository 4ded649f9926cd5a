/*
 * Plays blockchain nodes that report the token balances of the card in the world state. A shared
 * JSON-RPC wrapper picks the method by name and turns an RpcError into an error body. The EVM
 * chains answer with a hex word, Solana with a list of parsed token accounts.
 */
import type { PublicCall, Service } from '../service.ts';

/** Contract to token and its decimals. */
const contracts: Record<'base' | 'arbitrum', Record<string, [token: string, decimals: number]>> = {
  base: { '0x833589fcd6edb6e08f4c7c32d4f71b54bda02913': ['USDC', 6] },
  arbitrum: {
    '0xaf88d065e77c8cc2239327c5edb3a432268e5831': ['USDC', 6],
    '0x0c06ccf38114ddfc35e07427b9424adcca9f44f8': ['EURE', 18],
    '0xfd086bc7cd5c481dcc9c85ebe478a1c0b69fcbb9': ['USDT', 6],
  },
};
const mints: Record<string, string> = {
  EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v: 'USDC',
  Es9vMFrzaCERmJfrF4H2FYD4KCoNkY11McCe8BenwNYB: 'USDT',
};

/**
 * Marks failures that the caller should see as an RPC answer.
 */
class RpcError extends Error {}

/** Answers one JSON-RPC call; errors stand in the body, with status 200. */
const answerRpc =
  (methods: Record<string, (call: PublicCall, params: any[]) => unknown>) => (call: PublicCall) => {
    const { id, method, params } = call.request.fields;
    try {
      const answer = methods[method];
      if (!answer) throw new RpcError(`the method ${method} does not exist/is not available`);
      return { jsonrpc: '2.0', id, result: answer(call, params) };
    } catch (error) {
      // Other errors are passed on, so that a mistake in a handler does not look like a node's
      // answer.
      if (!(error instanceof RpcError)) throw error;
      return { jsonrpc: '2.0', id, error: { code: -32602, message: error.message } };
    }
  };

const answerEthereum = (chain: 'base' | 'arbitrum') =>
  answerRpc({
    eth_call: ({ state: { card } }, [{ to, data }]) => {
      // Address digits must be in lower case here; any other call data leaves `owner` undefined
      // and is answered as reverted.
      const [, owner] = /^0x70a08231(?:0{24})([\da-f]{40})$/.exec(data) ?? [];
      if (!owner) throw new RpcError('execution reverted');
      const contract = contracts[chain][to.toLowerCase()];
      // An address without a contract answers nothing.
      if (!contract) return '0x';
      const [token, decimals] = contract;
      // A foreign owner or an unlisted token gives zero, not an error.
      const amount = `0x${owner}` === card.evm.toLowerCase() ? (card.tokens[chain][token] ?? 0) : 0;
      // Rounding happens at six decimals, where the number is still exact enough, and BigInt adds
      // the rest: 80 EURE become 80000000, then times 10^12. Tokens with fewer than six decimals
      // would throw, as a BigInt exponent cannot be negative.
      const units = BigInt(Math.round(amount * 1e6)) * 10n ** BigInt(decimals - 6);
      return `0x${units.toString(16).padStart(64, '0')}`;
    },
  });

export const baseNode: Service = { public: { 'POST /': answerEthereum('base') } };
export const arbitrumNode: Service = { public: { 'POST /rpc': answerEthereum('arbitrum') } };

export const solanaNode: Service = {
  public: {
    'POST /': answerRpc({
      getTokenAccountsByOwner: ({ state: { card } }, [owner, { mint }, { encoding }]) => {
        if (!/^[1-9A-HJ-NP-Za-km-z]{32,44}$/.test(owner)) throw new RpcError('Invalid param: WrongSize');
        if (encoding !== 'jsonParsed') throw new RpcError('Invalid param: encoding');
        const token = mints[mint];
        if (!token) throw new RpcError('Invalid param: could not find mint');
        // Undefined and 0 differ: a foreign owner gets an empty list, while a token the card holds
        // at 0 still gets an account entry.
        const uiAmount = owner === card.solana ? card.tokens.solana[token] : undefined;
        const value = { account: { data: { parsed: { info: { mint, owner, tokenAmount: { uiAmount } } } } } };
        return { context: { slot: 1 }, value: uiAmount === undefined ? [] : [value] };
      },
    }),
  },
};
