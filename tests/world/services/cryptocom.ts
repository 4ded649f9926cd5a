/*
 * Answers the Crypto.com requests for instruments, tickers, networks and balances from the shared
 * state. Successful answers are wrapped by `success` with code 0. Private calls are POST requests
 * whose JSON body holds the key, the nonce and the signature beside the parameters, so
 * `isSignedBy` needs no headers.
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, decimalText, pairsOf } from '../state.ts';

const success = (result: unknown) => ({ code: 0, result });

/** Names and values of the parameters, sorted by name; the calls played here have no nested ones. */
const flattened = (params: object) =>
  Object.entries(params)
    .toSorted(([a], [b]) => (a < b ? -1 : 1))
    .flat()
    .join('');

/** One account for everything. A private call names its method in the path and again in the body. */
export const cryptocom: ExchangeService = {
  credentials: { key: 'cryptocom-key', secret: 'cryptocom-secret' },
  refusal: new Refusal(401, { code: 40101, message: 'UNAUTHORIZED' }),
  isSignedBy({ key, secret }, { path, fields }) {
    const { id, method, params, api_key, sig, nonce } = fields;
    // The signature covers the method in the body but not the path. Comparing the two keeps a body
    // signed for one call from being used for another.
    if (api_key !== key || path !== `/exchange/v1/${method}`) return false;
    // The nonce is a time in milliseconds, less than a minute off either way. It is checked before
    // the signature, so an old request gets this answer even if it is signed wrongly.
    if (!(Math.abs(Date.now() - Number(nonce)) < 60_000)) {
      throw new Refusal(400, { code: 40102, message: 'INVALID_NONCE' });
    }
    // Method `m`, id 1, key `k`, parameters `{b: 2, a: 1}` and nonce 9 give `m1ka1b29`. Sorting
    // makes the order in which the parameters were sent irrelevant.
    const payload = method + id + key + flattened(params) + nonce;
    // A wrong signature returns false and gets the general refusal, unlike the nonce, which has
    // its own.
    return sig === createHmac('sha256', secret).update(payload).digest('hex');
  },

  public: {
    'GET /exchange/v1/public/get-instruments': ({ state }) =>
      success({
        data: pairsOf(state).map(({ base, quote }) => ({
          symbol: `${base}_${quote}`,
          inst_type: 'CCY_PAIR',
          base_ccy: base,
          quote_ccy: quote,
          price_tick_size: '0.01',
          qty_tick_size: '0.00001',
          tradable: true,
          expiry_timestamp_ms: 0,
        })),
      }),
    'GET /exchange/v1/public/get-tickers': ({ state }) =>
      success({
        data: pairsOf(state).map(({ base, quote, last, percentage }) => ({
          i: `${base}_${quote}`,
          a: last,
          c: decimalText(Number(percentage) / 100),
          t: Date.now(),
        })),
      }),
  },

  private: {
    'POST /exchange/v1/private/get-currency-networks': ({ state }) =>
      success({
        currency_map: Object.fromEntries(
          Object.keys(state.prices).map((asset) => [
            asset,
            {
              full_name: asset,
              network_list: [
                {
                  network_id: 'ETH',
                  withdrawal_fee: '1',
                  withdraw_enabled: true,
                  deposit_enabled: true,
                  min_withdrawal_amount: '2',
                },
              ],
            },
          ]),
        ),
      }),
    'POST /exchange/v1/private/user-balance': ({ account }) =>
      success({
        data: [
          {
            position_balances: balancesOf(account).map(({ asset, total, locked }) => ({
              instrument_name: asset,
              quantity: total,
              reserved_qty: locked,
            })),
          },
        ],
      }),
  },
};
