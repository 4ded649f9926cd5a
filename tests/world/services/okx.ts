/*
 * Answers OKX-style calls from the world state. The funding and spot wallets have a balance route
 * each, and market lists are filled for `instType` SPOT and empty for other types. The request
 * check goes through key, time, passphrase and signature in that order: a foreign key gives false,
 * and each later failure throws with its own code.
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf } from '../state.ts';

const refusal = (code: string, msg: string) => new Refusal(401, { code, msg, data: [] });
/**
 * The data is a list even for a single result, which is why the account balance is wrapped in an
 * array of one.
 */
const success = (data: unknown[]) => ({ code: '0', msg: '', data });

/** An account in its simplest mode: it trades on spot markets and writes "" where a field does not apply. */
export const okx: ExchangeService = {
  credentials: { key: 'okx-key', secret: 'okx-secret', passphrase: 'okx-passphrase' },
  refusal: refusal('50111', 'Invalid OK-ACCESS-KEY'),
  isSignedBy({ key, secret, passphrase }, { method, path, query, headers, body }) {
    if (headers['ok-access-key'] !== key) return false;
    // Kept as the text that was sent, because the same characters go into the signed payload; a
    // reformatted time would break the signature.
    const timestamp = headers['ok-access-timestamp']!;
    // The header is a date text, parsed to milliseconds, and has to lie within 30 seconds of now.
    // A missing one parses to NaN and is refused here, so the assertion above does no harm.
    if (!(Math.abs(Date.now() - Date.parse(timestamp)) < 30_000)) {
      throw refusal('50102', 'Timestamp request expired');
    }
    // Compared as plain text, unlike KuCoin's, which arrives signed.
    if (headers['ok-access-passphrase'] !== passphrase) {
      throw refusal('50105', 'OK-ACCESS-PASSPHRASE incorrect');
    }
    // The query is signed exactly as it was sent, without decoding, and its question mark is left
    // out when it is empty. Timestamp, method, path, query and body follow each other without
    // separators.
    const payload = `${timestamp}${method}${path}${query && `?${query}`}${body}`;
    if (headers['ok-access-sign'] !== createHmac('sha256', secret).update(payload).digest('base64')) {
      throw refusal('50113', 'Invalid Sign');
    }
    return true;
  },

  public: {
    'GET /api/v5/public/instruments': ({ state, request: { params } }) =>
      success(
        params.instType === 'SPOT'
          ? pairsOf(state).map(({ base, quote }) => ({
              instType: 'SPOT',
              instId: `${base}-${quote}`,
              baseCcy: base,
              quoteCcy: quote,
              settleCcy: '',
              uly: '',
              lever: '',
              expTime: '',
              state: 'live',
              lotSz: '0.00000001',
              tickSz: '0.01',
              minSz: '0.0001',
            }))
          : [],
      ),
    'GET /api/v5/market/tickers': ({ state, request: { params } }) =>
      success(
        params.instType === 'SPOT'
          ? pairsOf(state).map(({ base, quote, last, open }) => ({
              instType: 'SPOT',
              instId: `${base}-${quote}`,
              last,
              open24h: open,
              ts: `${Date.now()}`,
            }))
          : [],
      ),
  },

  private: {
    'GET /api/v5/asset/currencies': ({ state }) =>
      success(
        Object.keys(state.prices).map((ccy) => ({
          ccy,
          name: ccy,
          chain: `${ccy}-ERC20`,
          canDep: true,
          canWd: true,
          fee: '0.5',
          wdTickSz: '8',
          minWd: '1',
        })),
      ),
    'GET /api/v5/asset/balances': ({ account }) =>
      success(
        balancesOf(account, 'funding').map(({ asset, free, locked, total }) => ({
          ccy: asset,
          bal: total,
          availBal: free,
          frozenBal: locked,
        })),
      ),
    'GET /api/v5/account/balance': ({ account }) =>
      success([
        {
          uTime: `${Date.now()}`,
          details: balancesOf(account).map(({ asset, free, locked, total }) => ({
            ccy: asset,
            eq: total,
            availEq: '',
            availBal: free,
            frozenBal: locked,
          })),
        },
      ]),
  },
};
