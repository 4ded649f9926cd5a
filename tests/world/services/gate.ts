/*
 * Answers Gate-style v4 calls from the shared world state: market lists are built from its prices,
 * and balances from the account's spot wallet, for classic and unified accounts alike. The
 * signature check has three outcomes: false for a key that is not this account's, a thrown Refusal
 * for a bad signature or an old timestamp, and true. A withdrawal changes the state through
 * withdraw, so a later balance call shows the smaller amount.
 */
import { createHash, createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf, withdraw } from '../state.ts';

const refusal = (status: number, label: string) =>
  new Refusal(status, { label, message: label.toLowerCase() });

/** Spot markets, with an account of either kind. */
export const gate: ExchangeService = {
  credentials: { key: 'gate-key', secret: 'gate-secret' },
  refusal: refusal(401, 'INVALID_KEY'),
  isSignedBy({ key, secret }, { method, path, query, headers, body }) {
    if (headers.key !== key) return false;
    const { timestamp, sign } = headers;
    // The body goes in as its hash, so a request without a body still contributes the digest of
    // empty text, not an empty line.
    const digest = createHash('sha512').update(body).digest('hex');
    // The query is signed in decoded form: `a%2Cb` on the wire counts as `a,b` here. A client that
    // signs the encoded text fails as soon as a value needs escaping.
    const payload = [method, path, decodeURIComponent(query), digest, timestamp].join('\n');
    if (sign !== createHmac('sha512', secret).update(payload).digest('hex')) {
      throw refusal(401, 'INVALID_SIGNATURE');
    }
    // Gate counts in seconds, hence the division. The negated comparison also refuses a missing or
    // unreadable timestamp, because NaN < 60 is false.
    if (!(Math.abs(Date.now() / 1000 - Number(timestamp)) < 60)) throw refusal(403, 'REQUEST_EXPIRED');
    return true;
  },

  public: {
    'GET /api/v4/spot/currencies': ({ state }) =>
      Object.keys(state.prices).map((currency) => ({
        currency,
        name: currency,
        delisted: false,
        withdraw_disabled: false,
        deposit_disabled: false,
        chains: [{ name: 'ETH', withdraw_disabled: false, deposit_disabled: false }],
      })),
    'GET /api/v4/margin/uni/currency_pairs': () => [],
    'GET /api/v4/spot/currency_pairs': ({ state }) =>
      pairsOf(state).map(({ base, quote }) => ({
        id: `${base}_${quote}`,
        base,
        quote,
        fee: '0.2',
        amount_precision: 6,
        precision: 2,
        trade_status: 'tradable',
      })),
    'GET /api/v4/spot/tickers': ({ state }) =>
      pairsOf(state).map(({ base, quote, last, percentage }) => ({
        currency_pair: `${base}_${quote}`,
        last,
        change_percentage: percentage,
      })),
  },

  private: {
    'GET /api/v4/account/detail': ({ account }) => ({ user_id: 1, key: { mode: account.isUnified ? 2 : 1 } }),
    'GET /api/v4/unified/unified_mode': ({ account }) => ({
      mode: account.isUnified ? 'multi_currency' : 'classic',
    }),
    'GET /api/v4/unified/accounts': ({ account }) => {
      // Equity leaves out what is borrowed: 0.25 free, 0.05 locked and 0.1 borrowed give "0.2".
      const balances = balancesOf(account).map(({ asset, free, locked, borrowed, net }) => [
        asset,
        { available: free, freeze: locked, borrowed, equity: net, iso_balance: '0' },
      ]);
      return { user_id: 1, balances: Object.fromEntries(balances) };
    },
    'GET /api/v4/spot/accounts': ({ account }) =>
      balancesOf(account).map(({ asset, free, locked }) => ({ currency: asset, available: free, locked })),
    'POST /api/v4/withdrawals': ({ state, account, request: { fields } }) => {
      const { currency, amount, address, chain } = fields;
      const order = { asset: currency, amount: Number(amount), address, network: chain };
      const withdrawal = withdraw(state, account, order);
      // A zero, negative or unreadable amount ends here too, since withdraw gives undefined for
      // those as well as for a low balance.
      if (!withdrawal) throw refusal(400, 'BALANCE_NOT_ENOUGH');
      return { id: withdrawal.id, currency, amount, address, chain, status: 'REQUEST' };
    },
  },
};
