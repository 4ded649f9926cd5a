/*
 * Answers One Trading-style calls from the world state, limited to markets quoted in euros. Login
 * is a bearer key, with no signature or timestamp, and balances come from the spot wallet.
 */
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf, type WorldState } from '../state.ts';

/**
 * Instruments and tickers share this filter, so both list the same markets. The default prices
 * leave BTC, ETH, SOL and USDC against EUR, and drop EUR against USDT.
 */
const pairsInEuro = (state: WorldState) => pairsOf(state).filter(({ quote }) => quote === 'EUR');

/** The API key alone is the login. */
export const onetrading: ExchangeService = {
  credentials: { key: 'onetrading-key', secret: '' },
  // A missing or different header gives false; unlike the signing exchanges, this check throws no
  // refusal of its own.
  isSignedBy: ({ key }, { headers }) => headers.authorization === `Bearer ${key}`,
  refusal: new Refusal(401, { error: 'INVALID_APIKEY' }),

  public: {
    'GET /fast/v1/currencies': ({ state }) =>
      Object.keys(state.prices).map((code) => ({ code, name: code, precision: 8 })),
    'GET /fast/v1/instruments': ({ state }) =>
      pairsInEuro(state).map(({ base, quote }) => ({
        id: `${base}_${quote}`,
        type: 'SPOT',
        state: 'ACTIVE',
        base: { code: base, precision: 8 },
        quote: { code: quote, precision: 2 },
        amount_precision: 6,
        market_precision: 2,
        min_size: '10',
      })),
    'GET /fast/v1/market-ticker': ({ state }) =>
      pairsInEuro(state).map(({ base, quote, last, change, percentage }) => ({
        instrument_code: `${base}_${quote}`,
        time: new Date().toISOString(),
        last_price: last,
        price_change: change,
        price_change_percentage: percentage,
      })),
  },

  private: {
    'GET /fast/v1/account/balances': ({ account }) => ({
      account_id: 'account-1',
      balances: balancesOf(account).map(({ asset, free, locked }) => ({
        currency_code: asset,
        available: free,
        locked,
      })),
    }),
  },
};
