/*
 * Holds the exchange's fixed settings: network names, timeframes, default options and fee
 * schedules. The small tables at the top are spread or referenced in `options`, so a change to one
 * of them shows wherever it is reused.
 */
import { feeTiers } from '../../base/feeTiers.ts';
import { TRUNCATE } from '../../base/precision.ts';

/**
 * Networks whose unified code equals the exchange's id. The text is split at white space, so a
 * name that contains a space has to go into the table below.
 */
const networksOfOneName = `
  AION ASK ATOM BCH BEP2 Bitcoin BRP20 DGB EOS ETC FREETON HBAR HRC20 ICON ICP IOTA KAVA KSM MATIC
  NEM NEP5 OMNI PAC THETA XRP XRPL ZIL`;

/**
 * Maps unified codes to the exchange's ids. The names from the list are spread last and would win
 * over an entry with the same key.
 */
const networks = {
  ERC20: 'ETH',
  TRC20: 'TRX',
  AETERNITY: 'Aeternity',
  ALGO: 'Algorand',
  AVAXC: 'AVAX C-Chain',
  ADA: 'Cardano',
  CASINOCOIN: 'CasinoCoin',
  'CASINOCOIN-XRPL': 'CasinoCoin XRPL',
  CONTENTOS: 'Contentos',
  DASH: 'Dash',
  DECOIN: 'Decoin',
  DFI: 'DeFiChain',
  DIVI: 'Divi',
  DOGE: 'dogecoin',
  FILECOIN: 'Filecoin',
  HEDERA: 'Hedera Hashgraph',
  IGNIS: 'Ignis',
  INTERNETCOMPUTER: 'Internet Computer',
  LTC: 'LiteCoin',
  LUNA: 'Luna',
  MOBILECOIN: 'Mobile Coin',
  MONACOIN: 'MonaCoin',
  XMR: 'Monero',
  DOT: 'Polkadot',
  RAVEN: 'Ravencoin',
  SAFEX: 'Safex',
  SOL: 'SOLANA',
  SGB: 'Songbird',
  XML: 'Stellar Lumens',
  XYM: 'Symbol',
  XTZ: 'Tezos',
  VECHAIN: 'VeChain',
  WANCHAIN: 'Wanchain',
  XINFIN: 'XinFin Network',
  ...Object.fromEntries(
    networksOfOneName
      .trim()
      .split(/\s+/)
      .map((code) => [code, code]),
  ),
};

/**
 * Serves both as the default in `options.fetchMarkets` and as the fallback when that option has no
 * `types`.
 */
export const marketKinds = ['spot', 'linear', 'inverse'];

const minutes = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m' };
/**
 * Minutes keep their spelling, while longer units change to capitals: '1h' is sent as '1H'.
 */
export const timeframes = { ...minutes, '1h': '1H', '2h': '2H', '4h': '4H', '1d': '1D', '1w': '1W' };

/**
 * Spot and futures spell timeframes differently: '1h' is '1H' for one and '60min' for the other,
 * and futures have no '2h' or '4h'. The aliases in `accountsByType` all come down to two accounts,
 * wallet and contract.
 */
export const options = {
  /** A market buy of a perpetual is sized by what it costs. */
  createMarketBuyOrderRequiresPrice: true,
  fetchMarkets: { types: marketKinds },
  fetchMyTradesMethod: 'v2PrivateGetMyTrades',
  hasAlreadyAuthenticatedSuccessfully: false,
  currencyToPrecisionRoundingMode: TRUNCATE,
  recvWindow: 5000,
  timeDifference: 0,
  adjustForTimeDifference: false,
  parseOrderToPrecision: false,
  newOrderRespType: { market: 'FULL', limit: 'FULL' },
  defaultType: 'spot',
  timeframes: {
    spot: { ...timeframes, '12h': '12H' },
    future: {
      '1m': '1min',
      '5m': '5min',
      '15m': '15min',
      '30m': '30min',
      '1h': '60min',
      '1d': '1day',
      '1w': '1week',
      '1M': '1month',
    },
  },
  accountsByType: {
    spot: 'wallet',
    future: 'contract',
    swap: 'contract',
    funding: 'wallet',
    fund: 'wallet',
    contract: 'contract',
  },
  networks,
  /** Each coin lists the id of its BEP20 itself: "BSC" or "BEP20". */
  networksById: { BSC: 'BEP20' },
};

/**
 * Rates are fractions, so 0.00098 is 0.098 %. A tier row holds its threshold, then taker, then
 * maker; the first row repeats the base rates above it. A negative maker rate is a rebate:
 * -0.00005 on a trade of 10000 pays back 0.5.
 */
export const fees = {
  trading: { feeSide: 'get', tierBased: false, percentage: true, taker: 0.00098, maker: 0.00098 },
  future: {
    trading: {
      feeSide: 'quote',
      tierBased: true,
      percentage: true,
      taker: 0.0004,
      maker: 0.0002,
      tiers: feeTiers([
        [0, 0.0004, 0.0002],
        [250, 0.0004, 0.00016],
        [2500, 0.00035, 0.00014],
        [7500, 0.00032, 0.00012],
        [22500, 0.0003, 0.0001],
        [50000, 0.00027, 0.00008],
        [100000, 0.00025, 0.00006],
        [200000, 0.00022, 0.00004],
        [400000, 0.0002, 0.00002],
        [750000, 0.00017, 0],
      ]),
    },
  },
  delivery: {
    trading: {
      feeSide: 'base',
      tierBased: true,
      percentage: true,
      taker: 0.0005,
      maker: 0.0001,
      tiers: feeTiers([
        [0, 0.0005, 0.0001],
        [250, 0.00045, 0.00008],
        [2500, 0.0004, 0.00005],
        [7500, 0.0003, 0.000003],
        [22500, 0.00025, 0],
        [50000, 0.00024, -0.00005],
        [100000, 0.00024, -0.00006],
        [200000, 0.00024, -0.00007],
        [400000, 0.00024, -0.00008],
        [750000, 0.00024, -0.00009],
      ]),
    },
  },
};
