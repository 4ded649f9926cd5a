/*
 * Answers KuCoin-style calls from the world state, with the spot wallet shown as type "trade_hf"
 * and the funding wallet as "main". A request with the right key must then pass the time,
 * passphrase and signature checks in that order, and the first failure decides the error code.
 * Margin lists are empty, and the daily change goes out as a fraction: 2.5 percent becomes
 * "0.025".
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf } from '../state.ts';

const refusal = (code: string, msg: string) => new Refusal(401, { code, msg });
const success = (data: unknown) => ({ code: '200000', data });

/** A classic account that has moved to high-frequency trading. */
export const kucoin: ExchangeService = {
  credentials: { key: 'kucoin-key', secret: 'kucoin-secret', passphrase: 'kucoin-passphrase' },
  refusal: refusal('400003', 'KC-API-KEY not exists'),
  isSignedBy({ key, secret, passphrase }, { method, path, query, headers, body }) {
    if (headers['kc-api-key'] !== key) return false;
    // Serves both the passphrase and the request, so the two headers depend on the same secret.
    const signatureOf = (text: string) => createHmac('sha256', secret).update(text).digest('base64');
    const timestamp = headers['kc-api-timestamp'];
    // Milliseconds, with less than five seconds of difference allowed either way. A missing header
    // gives NaN, which fails the comparison and is refused.
    if (!(Math.abs(Date.now() - Number(timestamp)) < 5000)) {
      throw refusal('400002', 'KC-API-TIMESTAMP Invalid');
    }
    // The header carries the passphrase signed with the secret, not its plain text. The
    // credentials must include a passphrase, though the type leaves it optional: update throws a
    // TypeError on undefined.
    if (headers['kc-api-passphrase'] !== signatureOf(passphrase!)) {
      throw refusal('400004', 'Invalid KC-API-PASSPHRASE');
    }
    // An empty query adds nothing, not even the question mark. Otherwise its decoded form is
    // signed, followed directly by the raw body.
    const request = `${method}${path}${query && `?${decodeURIComponent(query)}`}${body}`;
    if (headers['kc-api-sign'] !== signatureOf(timestamp + request)) {
      throw refusal('400005', 'Invalid KC-API-SIGN');
    }
    return true;
  },

  public: {
    'GET /api/v3/currencies': ({ state }) =>
      success(
        Object.keys(state.prices).map((currency) => ({
          currency,
          fullName: currency,
          precision: 8,
          chains: [{ chainId: 'eth', chainName: 'ERC20', isDepositEnabled: true, isWithdrawEnabled: true }],
        })),
      ),
    'GET /api/v2/symbols': ({ state }) =>
      success(
        pairsOf(state).map(({ base, quote }) => ({
          symbol: `${base}-${quote}`,
          baseCurrency: base,
          quoteCurrency: quote,
          baseIncrement: '0.00000001',
          quoteIncrement: '0.000001',
          priceIncrement: '0.01',
          enableTrading: true,
          isMarginEnabled: false,
        })),
      ),
    'GET /api/v1/market/allTickers': ({ state }) =>
      success({
        time: Date.now(),
        ticker: pairsOf(state).map(({ base, quote, last, change, percentage }) => ({
          symbol: `${base}-${quote}`,
          last,
          changePrice: change,
          changeRate: `${Number(percentage) / 100}`,
          takerFeeRate: '0.001',
          makerFeeRate: '0.001',
          takerCoefficient: '1',
          makerCoefficient: '1',
        })),
      }),
  },

  private: {
    'GET /api/ua/v2/account/mode': () => success({ selfAccountMode: 'CLASSIC' }),
    'GET /api/v1/hf/accounts/opened': () => success(true),
    'GET /api/v3/margin/symbols': () => success({ timestamp: Date.now(), items: [] }),
    'GET /api/v1/isolated/symbols': () => success([]),
    'GET /api/v1/accounts': ({ account, request: { params } }) => {
      // Holdings in the futures, earn and margin wallets do not show up in this answer.
      const wallets = { trade_hf: 'spot', main: 'funding' } as const;
      const accounts = Object.entries(wallets).flatMap(([type, wallet]) =>
        balancesOf(account, wallet).map(({ asset, free, locked, total }) => ({
          id: `${type}-${asset}`,
          currency: asset,
          type,
          balance: total,
          available: free,
          holds: locked,
        })),
      );
      // Without a `type` parameter each row is compared with its own type, so all stay. With
      // `type=main` a default account leaves one row, "main-USDT" with a balance of "150".
      return success(accounts.filter(({ type }) => type === (params.type ?? type)));
    },
  },
};
