/** The networks that the exchange calls by their unified codes. */
const plainNetworks = `
    ETC NEAR DGB AE AR ADA CHZ ABBC ALGO APT ATOM CELO CKB CTXC DASH DCR EGLD EOS ETHW EVER FET FIL FLOW
    GLMR GRIN HBAR HIVE HYDRA ICP ICX IOST IOTA IOTX KAVA KSM LSK MINA MOVR NANO NEO ONE ONT PLCU QTUM REI
    RVN SC SCRT SOL STEEM TRUE VET VSYS WAVES WAX XCH XEC XLM XRD XRP XTZ XVG XYM ZEC ZEN ZIL`;

/** The letter case of an id counts: "btc" is Bitcoin, "BTC" is Omni. */
const networks = {
  BTC: 'btc',
  OMNI: 'BTC',
  ETH: 'eth',
  ERC20: 'ETH',
  BEP20: 'BSC',
  TRC20: 'TRX',
  AVAXC: 'AVAC',
  AVAXX: 'AVAX',
  BSV: 'BCHSV',
  BEP2: 'BNB',
  DOGE: 'doge',
  KLAY: 'KIM',
  KOMODO: 'KMD',
  LTC: 'ltc',
  OPTIMISM: 'OP',
  MATIC: 'POLYGON',
  OASIS: 'ROSE',
  THETA: 'Theta',
  NEM: 'XEM',
  XMR: 'xmr',
  ...Object.fromEntries(
    plainNetworks
      .trim()
      .split(/\s+/)
      .map((code) => [code, code]),
  ),
};

/**
 * The default networks are unified codes, to be looked up in `networks`: `ERC20` leads to the id
 * `ETH`, while `ETH` leads to `eth`. Swaps and dated futures share the one account `derivatives`.
 */
export const options = {
  defaultNetwork: 'ERC20',
  defaultNetworks: { ETH: 'ETH', USDT: 'TRC20' },
  networks,
  accountsByType: { spot: 'spot', funding: 'wallet', swap: 'derivatives', future: 'derivatives' },
  withdraw: { includeFee: false },
};

/**
 * Some entries work in pairs and must stay together. `GMT` moves aside to `GMT Token` so that
 * `STEPN` can become `GMT`, and `PNT` becomes `Penta` so that `XPNT` can become `PNT`. With half
 * of a pair gone, two coins would share one code.
 */
export const commonCurrencies = {
  AUTO: 'Cube',
  BCC: 'BCC',
  BDP: 'BidiPass',
  BET: 'DAO.Casino',
  BIT: 'BitRewards',
  BOX: 'BOX Token',
  CPT: 'Cryptaur',
  GET: 'Themis',
  GMT: 'GMT Token',
  HSR: 'HC',
  IQ: 'IQ.Cash',
  LNC: 'LinkerCoin',
  PLA: 'PlayChip',
  PNT: 'Penta',
  SBTC: 'Super Bitcoin',
  STEPN: 'GMT',
  STX: 'STOX',
  TV: 'Tokenville',
  XMT: 'MTL',
  XPNT: 'PNT',
};

/**
 * Rates are fractions: 0.0009 on a trade worth 1000 is 0.9. Each tier is a threshold with the rate
 * that holds from there, in rising order, and the first tier repeats the rates above. A maker rate
 * below 0 is paid to the maker.
 */
export const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.0009,
  maker: 0.0009,
  tiers: {
    maker: [
      [0, 0.0009],
      [10, 0.0007],
      [100, 0.0006],
      [500, 0.0005],
      [1000, 0.0003],
      [5000, 0.0002],
      [10000, 0.0001],
      [20000, 0],
      [50000, -0.0001],
      [100000, -0.0001],
    ],
    taker: [
      [0, 0.0009],
      [10, 0.0008],
      [100, 0.0007],
      [500, 0.0007],
      [1000, 0.0006],
      [5000, 0.0006],
      [10000, 0.0005],
      [20000, 0.0004],
      [50000, 0.0003],
      [100000, 0.0002],
    ],
  },
};
