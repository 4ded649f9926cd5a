/*
 * Answers the Binance requests for prices and wallets from the shared state. The public routes
 * derive tickers from the pairs, the private ones turn each wallet of the signed account into the
 * fields of its endpoint. `isSignedBy` settles whose account that is.
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf } from '../state.ts';

const invalidSymbol = new Refusal(400, { code: -1121, msg: 'Invalid symbol.' });

/** The wallets that the app reads by itself, and the prices. Futures have a host of their own, but the same keys. */
export const binance: ExchangeService = {
  credentials: { key: 'binance-key', secret: 'binance-secret' },
  refusal: new Refusal(401, { code: -2015, msg: 'Invalid API-key, IP, or permissions for action.' }),
  // Another key returns false, which leaves the general refusal to be given. A known key with a
  // wrong signature or time throws an answer of its own.
  isSignedBy({ key, secret }, { headers, query, body, params }) {
    if (headers['x-mbx-apikey'] !== key) return false;
    // The signature covers the query before it, joined with the body: of
    // `timestamp=1&signature=ab` only `timestamp=1` is signed. Without a signature the second part
    // is undefined and matches no digest.
    const [signed = '', signature] = query.split('&signature=');
    if (
      signature !==
      createHmac('sha256', secret)
        .update(signed + body)
        .digest('hex')
    ) {
      throw new Refusal(400, { code: -1022, msg: 'Signature for this request is not valid.' });
    }
    const age = Date.now() - Number(params.timestamp);
    // With the default window, a stamp 999 ms ahead or 5000 ms old passes, while one 1000 ms ahead
    // or 5001 ms old does not. The condition is negated as a whole so that a missing timestamp,
    // which makes `age` NaN, is refused too.
    if (!(age > -1000 && age <= Number(params.recvWindow ?? 5000))) {
      throw new Refusal(400, {
        code: -1021,
        msg: 'Timestamp for this request is outside of the recvWindow.',
      });
    }
    return true;
  },

  public: {
    'GET /api/v3/ticker/24hr': ({ state, request: { params } }) => {
      const tickers = pairsOf(state).map(({ base, quote, last, open, change, percentage }) => ({
        symbol: base + quote,
        lastPrice: last,
        openPrice: open,
        priceChange: change,
        priceChangePercent: percentage,
        closeTime: Date.now(),
      }));
      if (!params.symbols) return tickers;
      // `symbols` is a JSON list. The answer keeps its order, and one unknown symbol refuses the
      // whole request.
      return JSON.parse(params.symbols).map((wanted: string) => {
        const ticker = tickers.find(({ symbol }) => symbol === wanted);
        if (!ticker) throw invalidSymbol;
        return ticker;
      });
    },
    'GET /api/v3/ticker/price': ({ state, request: { params } }) => {
      const pair = pairsOf(state).find(({ base, quote }) => base + quote === params.symbol);
      if (!pair) throw invalidSymbol;
      return { symbol: params.symbol, price: pair.last };
    },
  },

  private: {
    'GET /api/v3/account': ({ account }) => ({
      accountType: 'SPOT',
      balances: [
        ...balancesOf(account).map(({ asset, free, locked }) => ({ asset, free, locked })),
        // What earns stands here, too.
        ...balancesOf(account, 'earn').map(({ asset, total }) => ({
          asset: `LD${asset}`,
          free: total,
          locked: '0',
        })),
      ],
    }),
    'POST /sapi/v1/asset/get-funding-asset': ({ account }) =>
      balancesOf(account, 'funding').map(({ asset, free, locked }) => ({
        asset,
        free,
        locked,
        freeze: '0',
        withdrawing: '0',
      })),
    'GET /fapi/v3/balance': ({ account }) =>
      balancesOf(account, 'futures').map(({ asset, free, total }) => ({
        asset,
        balance: total,
        availableBalance: free,
      })),
    'GET /sapi/v1/simple-earn/flexible/position': ({ account }) => {
      const rows = balancesOf(account, 'earn').map(({ asset, total }) => ({ asset, totalAmount: total }));
      return { rows, total: rows.length };
    },
  },
};
