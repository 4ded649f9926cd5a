import type { Str } from '../../base/records.ts';

/** Swaps that are settled in these have endpoints and channels of their own, with plain numbers. */
export const plainSettles = new Set<Str>(['USDT', 'USDC']);

export const options = {
  brokerId: 'BIKHRN087872',
  /** Seconds for which a signed request is valid. */
  'x-phemex-request-expiry': 60,
  createOrderByQuoteRequiresPrice: true,
  networks: { TRC20: 'TRX', ERC20: 'ETH', BEP20: 'BNB' },
  defaultNetworks: { USDT: 'ETH', MKR: 'ETH' },
  defaultSubType: 'linear',
  accountsByType: { spot: 'spot', swap: 'future' },
  /** They have no chain of their own, so a withdrawal must name one. */
  stableCoins: ['BUSD', 'FEI', 'TUSD', 'USD', 'USDC', 'USDD', 'USDP', 'USDT'],
  transfer: { fillResponseFromRequest: true },
  triggerPriceTypesMap: {
    last: 'ByLastPrice',
    mark: 'ByMarkPrice',
    index: 'ByIndexPrice',
    ask: 'ByAskPrice',
    bid: 'ByBidPrice',
  },
};

/** In seconds. */
export const timeframes = {
  '1m': '60',
  '3m': '180',
  '5m': '300',
  '15m': '900',
  '30m': '1800',
  '1h': '3600',
  '2h': '7200',
  '3h': '10800',
  '4h': '14400',
  '6h': '21600',
  '12h': '43200',
  '1d': '86400',
  '1w': '604800',
  '1M': '2592000',
  '3M': '7776000',
  '1Y': '31104000',
};

export const timesInForce = {
  GoodTillCancel: 'GTC',
  PostOnly: 'PO',
  ImmediateOrCancel: 'IOC',
  FillOrKill: 'FOK',
};
