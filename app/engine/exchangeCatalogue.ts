import type { WalletType } from './records.ts';

export interface ExchangeOption {
  /** The app's exchange id. */
  id: string;
  label: string;
  supported: boolean;
  needsPassphrase: boolean;
  /** The exchange gives out a key alone. */
  hasNoSecret?: true;
}

const option = (id: string, label: string, needsPassphrase = false): ExchangeOption => ({
  id,
  label,
  supported: true,
  needsPassphrase,
});

/** What the connection form offers; the first one is preselected. */
export const exchangeCatalogue: ExchangeOption[] = [
  option('binance', 'Binance'),
  option('bybit', 'Bybit'),
  option('bitget', 'Bitget', true),
  option('okx', 'OKX', true),
  option('kraken', 'Kraken'),
  option('coinbase', 'Coinbase'),
  option('kucoin', 'KuCoin', true),
  option('gateio', 'Gate.io'),
  option('htx', 'HTX (Huobi)'),
  option('mexc', 'MEXC'),
  option('cryptocom', 'Crypto.com'),
  { ...option('bitpanda', 'Bitpanda Pro / One Trading'), hasNoSecret: true },
];

/** Deposits arrive in an account of their own there. */
export const hasFundingAccount = (exchange: string): boolean => ['bybit', 'kucoin', 'okx'].includes(exchange);

/** Where an adapter's balances lie: Bybit's come from its unified trading account. */
export const walletTypeByExchange = (exchange: string): WalletType =>
  exchange === 'bybit' ? 'futures' : 'spot';
