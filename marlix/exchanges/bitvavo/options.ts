import { feeTiers } from '../../base/feeTiers.ts';
import { TRUNCATE } from '../../base/precision.ts';

const MOST_RECORDS = 1000;

/** Lists begin with the latest record. */
const records = { most: MOST_RECORDS, picks: 'since', days: Infinity };
/** Trades come for 24 hours at most, and so may orders: the documents of the stream say it of both. */
const ofDays = { ...records, days: 1 };
export const listRules = {
  fetchDeposits: records,
  fetchLedger: { most: 100, picks: 'code since', days: Infinity, turns: { page: 'page' } },
  fetchMyTrades: ofDays,
  fetchOHLCV: { most: 1440 },
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchOrders: ofDays,
  fetchTrades: ofDays,
  fetchWithdrawals: records,
};

export const options = {
  currencyToPrecisionRoundingMode: TRUNCATE,
  'BITVAVO-ACCESS-WINDOW': 10000,
  networks: { ERC20: 'ETH', TRC20: 'TRX' },
  // Every order, change and cancel names who sent it; the user must set this.
  operatorId: undefined,
  fiatCurrencies: ['EUR'],
};

export const tradingFees = {
  tierBased: true,
  percentage: true,
  taker: 0.0025,
  maker: 0.002,
  tiers: feeTiers([
    [0, 0.0025, 0.0015],
    [100_000, 0.002, 0.001],
    [250_000, 0.0016, 0.0008],
    [500_000, 0.0012, 0.0006],
    [1_000_000, 0.001, 0.0005],
    [2_500_000, 0.0008, 0.0004],
    [5_000_000, 0.0006, 0.0004],
    [10_000_000, 0.0005, 0.0003],
    [25_000_000, 0.0004, 0.0003],
  ]),
};
