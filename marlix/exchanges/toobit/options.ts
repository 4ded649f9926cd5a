/**
 * Holds the default broker id, account names and network names.
 */
export const defaultBrokerId = '177321641268789';

const namedAlike =
  'BTC ETH SOL MATIC BASE TON AVAXC DOGE XRP DOT ADA LTC APT ATOM ALGO NEAR XLM SUI ETC EOS WAVES ICP ONE';

/**
 * ETH and ERC20 share one id, so `networksById` settles the way back as ERC20.
 */
export const options = {
  defaultType: 'spot',
  accountsByType: { spot: 'MAIN', swap: 'FUTURES' },
  networks: {
    ...Object.fromEntries(namedAlike.split(' ').map((network) => [network, network])),
    ERC20: 'ETH',
    BEP20: 'BSC',
    TRC20: 'TRX',
    ARBONE: 'ARBITRUM',
  },
  networksById: { ETH: 'ERC20', ERC20: 'ERC20' },
};
