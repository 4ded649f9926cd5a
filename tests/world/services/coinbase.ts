/*
 * Answers the Coinbase requests for currencies, products and accounts from the shared state.
 * Private requests carry a signed token instead of a key and signature in separate headers, and
 * `isSignedBy` takes it apart and checks it. Prices and coins come from the state, while the
 * ordinary currencies are a fixed list.
 */
import { createPublicKey, verify } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf } from '../state.ts';

/**
 * These are listed whether or not the state has a price for them, and are kept out of the crypto
 * list, so no code stands in both.
 */
const ordinaryCurrencies = ['EUR', 'CHF', 'GBP'];

/** Behind the private half of a secret stands the public one. */
function publicKeyOf(secret: string) {
  // The public key starts at byte 32 of the decoded secret. A JWK wants it as base64url, hence the
  // second encoding.
  const x = Buffer.from(secret, 'base64').subarray(32).toString('base64url');
  return createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x }, format: 'jwk' });
}

const read = (part: string) => JSON.parse(Buffer.from(part, 'base64url').toString());

/** A token names the request that it was made for, as it reaches the exchange, and lives two minutes. */
export const coinbase: ExchangeService = {
  credentials: {
    key: 'organizations/5f0c6d2e/apiKeys/91a7b3c4',
    secret: '7u/DjGPvfe3L2pb6m2T+cvJ7LcUzjY4mXWpA+x0bjGNMjQNh1onKru0NCOyrf42k4NLpehfZZX7Btfbz0zo0Ow==',
  },
  refusal: new Refusal(401, { errors: [{ id: 'unauthorized', message: 'Unauthorized' }] }),
  isSignedBy({ key, secret }, { method, path, headers }) {
    // Without a bearer token of three parts all the pieces are empty.
    const [, header = '', claims = '', signature = ''] =
      /^Bearer (.+)\.(.+)\.(.+)$/.exec(headers.authorization ?? '') ?? [];
    // The signature is tested first, since `read` would throw on an empty header.
    if (!signature || read(header).kid !== key) return false;
    const { sub, uris, nbf, exp } = read(claims);
    const now = Date.now() / 1000;
    // Everything wrong gives false and so the same refusal, even an expired token. Times are in
    // seconds: with `nbf` 1000 and `exp` 1120 a token holds from 1000 until just before 1120. The
    // signature covers the two parts as encoded, and `verify` gets null because Ed25519 does its
    // own hashing.
    return (
      sub === key &&
      uris[0] === `${method} api.coinbase.com${path}` &&
      nbf <= now &&
      now < exp &&
      exp - nbf <= 120 &&
      verify(
        null,
        Buffer.from(`${header}.${claims}`),
        publicKeyOf(secret),
        Buffer.from(signature, 'base64url'),
      )
    );
  },

  public: {
    'GET /v2/currencies': () => ({
      data: ordinaryCurrencies.map((id) => ({ id, name: id, min_size: '0.01' })),
    }),
    'GET /v2/currencies/crypto': ({ state }) => ({
      data: Object.keys(state.prices)
        .filter((code) => !ordinaryCurrencies.includes(code))
        .map((code) => ({ asset_id: code, code, name: code })),
    }),
    'GET /v2/exchange-rates': () => ({ data: { currency: 'USD', rates: {} } }),
    'GET /api/v3/brokerage/market/products': ({ state, request: { params } }) => ({
      products: (params.product_type === 'FUTURE' ? [] : pairsOf(state)).map(
        ({ base, quote, last, percentage }) => ({
          product_id: `${base}-${quote}`,
          product_type: 'SPOT',
          base_currency_id: base,
          quote_currency_id: quote,
          base_increment: '0.00000001',
          quote_increment: '0.01',
          price: last,
          price_percentage_change_24h: percentage,
          alias_to: [],
        }),
      ),
    }),
  },

  private: {
    'GET /api/v3/brokerage/transaction_summary': () => ({
      fee_tier: { taker_fee_rate: '0.006', maker_fee_rate: '0.004' },
    }),
    'GET /v2/accounts': ({ account }) => ({
      pagination: { next_starting_after: null },
      data: Object.entries({ wallet: 'spot', vault: 'funding' } as const).flatMap(([type, wallet]) =>
        balancesOf(account, wallet).map(({ asset, total }) => ({
          id: `${type}-${asset}`,
          type,
          currency: { code: asset },
          balance: { amount: total, currency: asset },
        })),
      ),
    }),
  },
};
