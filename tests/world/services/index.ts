import type { ExchangeService, Service } from '../service.ts';
import { binance } from './binance.ts';
import { bitget } from './bitget.ts';
import { bybit } from './bybit.ts';
import { coinbase } from './coinbase.ts';
import { cryptocom } from './cryptocom.ts';
import { gate } from './gate.ts';
import { htx } from './htx.ts';
import { kraken } from './kraken.ts';
import { kucoin } from './kucoin.ts';
import { maker } from './maker.ts';
import { mexc } from './mexc.ts';
import { arbitrumNode, baseNode, solanaNode } from './nodes.ts';
import { okx } from './okx.ts';
import { onetrading } from './onetrading.ts';
import { coingecko } from './rates.ts';

/** By the app's exchange id. */
export const exchanges: Record<string, ExchangeService> = {
  binance,
  bitget,
  bybit,
  bitpanda: onetrading,
  coinbase,
  cryptocom,
  gateio: gate,
  htx,
  kraken,
  kucoin,
  mexc,
  okx,
};

/** Everything that the world plays, by the name behind /proxy/ of the app's server. */
export const services: Record<string, Service | ExchangeService> = {
  ...exchanges,
  'base-rpc': baseNode,
  'arbitrum-rpc': arbitrumNode,
  solana: solanaNode,
  coingecko,
  maker,
};
