/*
 * Answers the Bitget requests for prices and wallets from the shared state, for two kinds of
 * account. Private routes for classic and unified accounts exclude each other through
 * `refuseUnless`, while a few, such as the earn wallet, serve both. Answers and refusals share one
 * envelope with a code, a message and the time.
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, type Holdings, pairsOf } from '../state.ts';

const refusal = (code: string, msg: string) =>
  new Refusal(400, { code, msg, requestTime: Date.now(), data: null });
const success = (data: unknown) => ({ code: '00000', msg: 'success', requestTime: Date.now(), data });

/**
 * A holding is one number or a list of them: both 5 and [3, 2] give 5, and an empty list gives 0.
 */
const sumOf = (holding: Holdings[string]) => [holding].flat().reduce((sum, amount) => sum + amount, 0);

/** An account serves only the interface of its kind. */
function refuseUnless(isOfThisKind = false): void {
  // An account without the `isUnified` flag counts as classic: the default parameter turns
  // undefined into false, and `!undefined` is true.
  if (!isOfThisKind) throw refusal('40085', 'The account is of another kind');
}

/** The wallets that the app reads by itself, and the prices. */
export const bitget: ExchangeService = {
  credentials: { key: 'bitget-key', secret: 'bitget-secret', passphrase: 'bitget-passphrase' },
  refusal: refusal('40037', 'Apikey does not exist'),
  // The order decides the answer: an unknown key returns false, then a wrong signature, a wrong
  // passphrase and an old timestamp are each thrown with their own code.
  isSignedBy({ key, secret, passphrase }, { method, path, query, headers, body }) {
    if (headers['access-key'] !== key) return false;
    const timestamp = headers['access-timestamp'];
    // The question mark belongs to the signed text only when there is a query. Timestamp 5, GET,
    // path `/x` and query `a=1` give `5GET/x?a=1`; without the query it is `5GET/x`.
    const payload = `${timestamp}${method}${path}${query && `?${query}`}${body}`;
    if (headers['access-sign'] !== createHmac('sha256', secret).update(payload).digest('base64')) {
      throw refusal('40009', 'sign signature error');
    }
    if (headers['access-passphrase'] !== passphrase) throw refusal('40012', 'apikey/password is incorrect');
    // The stamp may be off by less than 30 seconds either way. A missing or unreadable one gives
    // NaN, fails the comparison and is refused.
    if (!(Math.abs(Date.now() - Number(timestamp)) < 30_000))
      throw refusal('40008', 'Request timestamp expired');
    return true;
  },

  public: {
    'GET /api/v2/spot/market/tickers': ({ state }) =>
      success(
        pairsOf(state).map(({ base, quote, last, open, percentage }) => ({
          symbol: base + quote,
          lastPr: last,
          open,
          change24h: `${Number(percentage) / 100}`,
          ts: `${Date.now()}`,
        })),
      ),
  },

  private: {
    'GET /api/v2/spot/account/assets': ({ account }) => {
      refuseUnless(!account.isUnified);
      return success(
        balancesOf(account).map(({ asset, free, locked }) => ({
          coin: asset,
          available: free,
          frozen: locked,
          locked: '0',
        })),
      );
    },
    'GET /api/v2/mix/account/accounts': ({ state, account, request: { params } }) => {
      refuseUnless(!account.isUnified);
      // Coins that are not named here belong to `COIN-FUTURES`, through the fallback in the filter
      // below.
      const productTypes: Record<string, string> = { USDT: 'USDT-FUTURES', USDC: 'USDC-FUTURES' };
      // Half a bitcoin at a price of 70000 has a `usdtEquity` of `35000.000000000000`. Each asset
      // in the futures wallet needs an entry in `state.prices`, or the product is not a number.
      const accounts = balancesOf(account, 'futures').map(({ asset, free, locked, total }) => ({
        marginCoin: asset,
        locked,
        available: free,
        accountEquity: total,
        // It has more decimals than the amount of the coin.
        usdtEquity: (sumOf(account.wallets.futures[asset]!) * state.prices[asset]!).toFixed(12),
      }));
      // A request sees one product type at a time, so reading the whole futures wallet takes a
      // request for each.
      return success(
        accounts.filter(
          ({ marginCoin }) => (productTypes[marginCoin] ?? 'COIN-FUTURES') === params.productType,
        ),
      );
    },
    'GET /api/v2/margin/crossed/account/assets': ({ account }) => {
      refuseUnless(!account.isUnified);
      return success(
        balancesOf(account, 'margin').map(({ asset, free, locked, total, borrowed, net }) => ({
          coin: asset,
          totalAmount: total,
          available: free,
          frozen: locked,
          borrow: borrowed,
          interest: '0',
          net,
        })),
      );
    },
    'GET /api/v2/margin/isolated/account/assets': () => success([]),
    'GET /api/v2/earn/account/assets': ({ account }) =>
      success(balancesOf(account, 'earn').map(({ asset, total }) => ({ coin: asset, amount: total }))),
    'GET /api/v2/account/all-account-balance': () => success([]),
    'GET /api/v3/account/settings': ({ account }) => {
      // A classic account is refused here, so a successful answer can only name the unified mode.
      refuseUnless(account.isUnified);
      return success({ accountMode: 'unified' });
    },
    'GET /api/v3/account/assets': ({ account }) => {
      refuseUnless(account.isUnified);
      const assets = balancesOf(account).map(({ asset, free, locked, total, borrowed, net }) => ({
        coin: asset,
        equity: net,
        balance: total,
        available: free,
        debt: borrowed,
        locked,
      }));
      return success({ assets });
    },
    'GET /api/v3/account/funding-assets': ({ account }) => {
      refuseUnless(account.isUnified);
      return success(
        balancesOf(account, 'funding').map(({ asset, free, locked, total }) => ({
          coin: asset,
          available: free,
          frozen: locked,
          balance: total,
        })),
      );
    },
  },
};
