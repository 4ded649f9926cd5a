/*
 * Answers HTX-style calls from the world state, with asset names in lower case on the wire and in
 * upper case inside. A request is checked for its key, then its signature, then its time; a
 * foreign key gives false, while the later failures throw. Balances split each spot holding into a
 * "trade" and a "frozen" entry, so BTC with 0.25 free and 0.05 locked becomes two rows.
 * Withdrawals take from that same spot wallet.
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, pairsOf, withdraw } from '../state.ts';

/**
 * Failures travel with status 200, so a client has to look at `status` in the body to notice them.
 */
const refusal = (code: string, message: string) =>
  new Refusal(200, { status: 'error', 'err-code': code, 'err-msg': message, data: null });
const success = (data: unknown) => ({ status: 'ok', data, ts: Date.now() });

/**
 * The spot account's id 2 in the account list is also part of the balance path, so the two must
 * change together.
 */
export const htx: ExchangeService = {
  credentials: { key: 'htx-key', secret: 'htx-secret' },
  refusal: refusal('api-signature-not-valid', 'Incorrect Access key'),
  isSignedBy({ key, secret }, { method, path, query, params }) {
    if (params.AccessKeyId !== key) return false;
    // What stands before the signature is the signed text, so the signature has to be the last
    // parameter. Without one the whole query remains, and the comparison below fails on undefined.
    const [signedQuery] = query.split('&Signature=');
    // The host is fixed text: a client signs for the real host name even when its request reaches
    // this service under another address.
    const payload = [method, 'api.huobi.pro', path, signedQuery].join('\n');
    if (params.Signature !== createHmac('sha256', secret).update(payload).digest('base64')) {
      throw refusal('api-signature-not-valid', 'Signature not valid: Verification failure');
    }
    // The timestamp comes without a zone, and the added Z makes it count as UTC, not local time.
    // One that already ends in Z becomes NaN and is refused, as is anything five minutes or more
    // away.
    if (!(Math.abs(Date.now() - Date.parse(`${params.Timestamp}Z`)) < 300_000)) {
      throw refusal('api-signature-not-valid', 'Signature not valid: Incorrect timestamp');
    }
    return true;
  },

  public: {
    'GET /v2/reference/currencies': ({ state }) => ({
      code: 200,
      data: Object.keys(state.prices).map((asset) => ({
        currency: asset.toLowerCase(),
        assetType: 1,
        instStatus: 'normal',
        chains: [
          {
            chain: `${asset.toLowerCase()}eth`,
            baseChain: 'ETH',
            depositStatus: 'allowed',
            withdrawStatus: 'allowed',
            withdrawPrecision: 8,
            withdrawFeeType: 'fixed',
            transactFeeWithdraw: '0',
          },
        ],
      })),
    }),
    'GET /v1/common/symbols': ({ state }) =>
      success(
        pairsOf(state).map(({ base, quote }) => ({
          'base-currency': base.toLowerCase(),
          'quote-currency': quote.toLowerCase(),
          'price-precision': 2,
          'amount-precision': 6,
          'value-precision': 8,
          state: 'online',
        })),
      ),
    'GET /market/tickers': ({ state }) =>
      success(
        pairsOf(state).map(({ base, quote, last, open }) => ({
          symbol: (base + quote).toLowerCase(),
          open,
          close: last,
        })),
      ),
  },

  private: {
    'GET /v1/account/accounts': () =>
      success([
        { id: 1, type: 'point', state: 'working' },
        { id: 2, type: 'spot', state: 'working' },
      ]),
    'GET /v1/account/accounts/2/balance': ({ account }) =>
      success({
        id: 2,
        type: 'spot',
        list: balancesOf(account).flatMap(({ asset, free, locked }) => [
          { currency: asset.toLowerCase(), type: 'trade', balance: free },
          { currency: asset.toLowerCase(), type: 'frozen', balance: locked },
        ]),
      }),
    'POST /v1/dw/withdraw/api/create': ({ state, account, request: { fields } }) => {
      const { currency, amount, address, chain } = fields;
      // Wallets are keyed in upper case: "usdc" has to become "USDC", or withdraw would find no
      // holding and refuse.
      const order = { asset: currency.toUpperCase(), amount: Number(amount), address, network: chain };
      const withdrawal = withdraw(state, account, order);
      if (!withdrawal) throw refusal('dw-insufficient-balance', 'Insufficient balance');
      return success(withdrawal.id);
    },
  },
};
