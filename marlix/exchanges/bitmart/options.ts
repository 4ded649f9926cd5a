/**
 * Holds the settings of the exchange: default networks, the translation between network codes and
 * ids, and default market and account types. Networks whose code equals their id are kept in one
 * string and expanded into pairs, to which the differing ones are added.
 */
const sameNamedNetworks = `
  ERC20 SOL BTC TRC20 OMNI XLM EOS NEO BTM BCH LTC BSV XRP PLEX XCH NEAR FIO SCRT IOTX ALGO ATOM DOT ADA
  DOGE XYM GLMR MOVR ZIL INJ KSM ZEC NAS XDC ONE LAT XTZ MINA THETA AKT AR CELO FIL NULS ETC DASH DGB BEP2
  GRIN WAVES ABBC ACA QTUM PAC TLOS FUSE TRC10 FIRO EVER KAVA HYDRA PLCU BRISE OPTIMISM REEF SYS VITE STX
  SXP BITCI XRD LTO ETHW ETHF IOST APT ONT EVMOS XMR OSMO DESO BFIC OHO CS CHEQ NODL FRA`;

/**
 * The string of networks opens with a line break, so without `trim` the split would add an empty
 * code. `networksById` goes from id to code and may join several: ETH and Ethereum both give
 * ERC20.
 */
export const options = {
  defaultNetworks: { USDT: 'TRC20', BTC: 'BTC', ETH: 'ERC20' },
  timeDifference: 0,
  adjustForTimeDifference: false,
  networks: {
    ...Object.fromEntries(
      sameNamedNetworks
        .trim()
        .split(/\s+/)
        .map((code) => [code, code]),
    ),
    POLYGON: 'MATIC',
    HRC20: 'HECO',
    CSPR: 'Casper',
    ICP: 'Computer',
    BEP20: 'BSC_BNB',
    KARDIA: 'KardiaChain',
    FTM: 'Fantom',
    ASTR: 'ASTAR',
    ZEN: 'HORIZEN',
    OASYS: 'OAS',
    OMAX: 'OMAX Chain',
    NEM: 'XEM',
    ERGO: 'ERG',
  },
  networksById: { ETH: 'ERC20', Ethereum: 'ERC20', USDT: 'OMNI', Bitcoin: 'BTC' },
  defaultType: 'spot',
  fetchBalance: { type: 'spot' },
  accountsByType: { spot: 'spot', swap: 'swap' },
  createMarketBuyOrderRequiresPrice: true,
  brokerId: 'OLPFBOlUylfkze698',
};
