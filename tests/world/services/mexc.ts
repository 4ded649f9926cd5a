/*
 * Answers MEXC-style spot calls from the world state; the contract list is empty. A signed request
 * carries its proof in the query, with the key alone in a header. The check gives false for a
 * foreign key and throws for a wrong signature or a time outside the window. The daily change is
 * sent as a fraction, so 2.5 percent reads "0.025".
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf } from '../state.ts';

const refusal = (code: number, msg: string) => new Refusal(400, { code, msg });

/** The spot interface; of contracts there are none. */
export const mexc: ExchangeService = {
  credentials: { key: 'mexc-key', secret: 'mexc-secret' },
  refusal: refusal(10072, 'Api key info invalid'),
  isSignedBy({ key, secret }, { headers, query, params }) {
    if (headers['x-mexc-apikey'] !== key) return false;
    // The signature must come last, since it covers the text before it. A query without one leaves
    // `signature` undefined, which matches no digest.
    const [signed = '', signature] = query.split('&signature=');
    if (signature !== createHmac('sha256', secret).update(signed).digest('hex')) {
      throw refusal(700002, 'Signature for this request is not valid.');
    }
    // The client may set its own window in milliseconds; 5000 applies when it sends none. A
    // difference of exactly the window still passes, while an unreadable number turns into NaN and
    // is refused.
    if (!(Math.abs(Date.now() - Number(params.timestamp)) <= Number(params.recvWindow ?? 5000))) {
      throw refusal(700003, 'Timestamp for this request is outside of the recvWindow.');
    }
    return true;
  },

  public: {
    'GET /api/v3/exchangeInfo': ({ state }) => ({
      timezone: 'CST',
      symbols: pairsOf(state).map(({ base, quote }) => ({
        symbol: base + quote,
        status: '1',
        baseAsset: base,
        baseAssetPrecision: 6,
        quoteAsset: quote,
        quoteAssetPrecision: 2,
        isSpotTradingAllowed: true,
        isMarginTradingAllowed: false,
      })),
    }),
    'GET /api/v1/contract/detail': () => ({ success: true, code: 0, data: [] }),
    'GET /api/v3/ticker/24hr': ({ state }) =>
      pairsOf(state).map(({ base, quote, last, open, change, percentage }) => ({
        symbol: base + quote,
        lastPrice: last,
        openPrice: open,
        priceChange: change,
        priceChangePercent: `${Number(percentage) / 100}`,
        closeTime: Date.now(),
      })),
  },

  private: {
    'GET /api/v3/capital/config/getall': ({ state }) =>
      Object.keys(state.prices).map((coin) => ({
        coin,
        name: coin,
        networkList: [
          { coin, netWork: 'ETH', network: 'Ethereum(ERC20)', depositEnable: true, withdrawEnable: true },
        ],
      })),
    'GET /api/v3/account': ({ account }) => ({
      accountType: 'SPOT',
      balances: balancesOf(account).map(({ asset, free, locked }) => ({ asset, free, locked })),
    }),
  },
};
