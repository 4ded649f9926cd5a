import type { CardChain } from '../engine/chainBalances.ts';

/** One way in which an exchange can send a stablecoin to the card. Amounts are in units of the coin. */
export interface TopUpRoute {
  asset: 'USDT' | 'USDC';
  /** The exchange's own code. */
  network: string;
  chain: CardChain;
  fee: number;
  /** The exchange's smallest withdrawal. */
  min: number;
  /** The exchange charges the fee on top of the amount; otherwise it takes the fee out of it. */
  obenDrauf?: true;
  /** Never used for a top-up. */
  nichtAusgebbar?: true;
}

/** By the app's exchange id. */
export const topUpRoutes: Record<string, TopUpRoute[]> = {
  binance: [
    { asset: 'USDT', network: 'ARBITRUM', chain: 'arbitrum', fee: 0.1, min: 3 },
    { asset: 'USDC', network: 'BASE', chain: 'base', fee: 0.2, min: 3 },
    { asset: 'USDC', network: 'ARBITRUM', chain: 'arbitrum', fee: 0.2, min: 3 },
    { asset: 'USDT', network: 'SOL', chain: 'solana', fee: 0.3, min: 5, nichtAusgebbar: true },
  ],
  bitget: [
    { asset: 'USDC', network: 'BASE', chain: 'base', fee: 0.1, min: 10 },
    { asset: 'USDC', network: 'ArbitrumOne', chain: 'arbitrum', fee: 0.15, min: 10 },
    { asset: 'USDT', network: 'ArbitrumOne', chain: 'arbitrum', fee: 0.15, min: 10 },
  ],
  bybit: [
    {
      asset: 'USDT',
      network: 'SOL',
      chain: 'solana',
      fee: 0.5,
      min: 10,
      obenDrauf: true,
      nichtAusgebbar: true,
    },
    { asset: 'USDC', network: 'BASE', chain: 'base', fee: 0.5, min: 0.5, obenDrauf: true },
  ],
};
