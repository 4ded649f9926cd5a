/*
 * Answers Kraken-style calls from the world state and translates asset names into the exchange's
 * own ids on the way out. A private request has to carry a valid signature and a nonce higher than
 * the last one accepted for the same account object. Spot and earn holdings share one balance
 * answer, told apart by their names.
 */
import { createHash, createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, type Credentials, pairsOf } from '../state.ts';

/** The exchange refuses with status 200 too. */
const refusal = (text: string) => new Refusal(200, { error: [text] });
const success = (result: unknown) => ({ error: [], result });

/**
 * Assets not listed here keep their plain name. BTC against EUR is thus keyed "XXBTZEUR", while
 * its altname is "XBTEUR".
 */
const oldIds: Record<string, string> = { BTC: 'XXBT', ETH: 'XETH', EUR: 'ZEUR', GBP: 'ZGBP' };
const idOf = (asset: string) => oldIds[asset] ?? asset;
const altnameOf = (asset: string) => (asset === 'BTC' ? 'XBT' : asset);

/** Of each account: in other worlds its key has nonces of its own. */
const lastNonces = new WeakMap<Credentials, number>();

export const kraken: ExchangeService = {
  credentials: { key: 'kraken-key', secret: Buffer.from('kraken-secret').toString('base64') },
  refusal: refusal('EAPI:Invalid key'),
  // The account is kept whole because the nonces hang on the object itself; a copy of it would
  // start again from 0.
  isSignedBy(account, { path, headers, body, fields }) {
    const { key, secret } = account;
    if (headers['api-key'] !== key) return false;
    // The inner hash stays in raw bytes and follows the path into the outer HMAC; a hex or base64
    // digest would give another signature.
    const digest = createHash('sha256')
      .update(fields.nonce + body)
      .digest();
    // The secret is base64 text, and its decoded bytes are the HMAC key.
    const signature = createHmac('sha512', Buffer.from(secret, 'base64')).update(path).update(digest);
    if (headers['api-sign'] !== signature.digest('base64')) throw refusal('EAPI:Invalid key');
    const nonce = Number(fields.nonce);
    // Equal nonces are refused too: after 5, another 5 fails and 6 passes. A missing nonce becomes
    // NaN and fails as well.
    if (!(nonce > (lastNonces.get(account) ?? 0))) throw refusal('EAPI:Invalid nonce');
    // Stored after both checks, so a refused request does not use up its nonce.
    lastNonces.set(account, nonce);
    return true;
  },

  public: {
    'GET /0/public/Assets': ({ state }) =>
      success(
        Object.fromEntries(
          Object.keys(state.prices).map((asset) => [
            idOf(asset),
            { aclass: 'currency', altname: altnameOf(asset), decimals: 10, status: 'enabled' },
          ]),
        ),
      ),
    'GET /0/public/AssetPairs': ({ state }) =>
      success(
        Object.fromEntries(
          pairsOf(state).map(({ base, quote }) => [
            idOf(base) + idOf(quote),
            {
              altname: altnameOf(base) + altnameOf(quote),
              wsname: `${altnameOf(base)}/${altnameOf(quote)}`,
              base: idOf(base),
              quote: idOf(quote),
              pair_decimals: 2,
              lot_decimals: 8,
              leverage_buy: [],
              fees: [[0, 0.26]],
              fees_maker: [[0, 0.16]],
              ordermin: '0.0001',
              costmin: '0.5',
              status: 'online',
            },
          ]),
        ),
      ),
    'GET /0/public/Ticker': ({ state }) =>
      success(
        Object.fromEntries(
          pairsOf(state).map(({ base, quote, last, open }) => [
            idOf(base) + idOf(quote),
            { a: [last, '1', '1'], b: [last, '1', '1'], c: [last, '0.1'], o: open },
          ]),
        ),
      ),
  },

  private: {
    'POST /0/private/BalanceEx': ({ account }) => {
      const entriesOf = (wallet: 'spot' | 'earn', nameOf: (asset: string) => string) =>
        balancesOf(account, wallet).map(({ asset, total, locked }) => [
          nameOf(asset),
          { balance: total, hold_trade: locked },
        ]);
      const earning = entriesOf('earn', (asset) => `${altnameOf(asset)}.F`);
      // The names must differ, or an earn entry would overwrite the spot one in the object. With
      // the default wallets ETH appears as XETH "2" and as ETH.F "1.5".
      return success(Object.fromEntries([...entriesOf('spot', idOf), ...earning]));
    },
  },
};
