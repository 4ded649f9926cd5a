/*
 * Plays Bybit: its lists of instruments and tickers, the balances of the unified and funding
 * accounts, and withdrawals. Spot data comes straight from the pairs of the state, while contracts
 * are derived from them in `contractsOf`, so both follow a changed price. `isSignedBy` checks a
 * private request. Creating a withdrawal is the one route here that hands the state on to be
 * changed, and it does so after all its checks on the fields.
 */
import { createHmac } from 'node:crypto';
import { type ExchangeService, Refusal } from '../service.ts';
import { balancesOf, decimalText, pairsOf, withdraw, type WorldState } from '../state.ts';

/** The exchange refuses with status 200 too. */
const refusal = (retCode: number, retMsg: string) =>
  new Refusal(200, { retCode, retMsg, result: {}, retExtInfo: {}, time: Date.now() });
const success = (result: object) => ({
  retCode: 0,
  retMsg: 'OK',
  result,
  retExtInfo: {},
  time: Date.now(),
});

/** After these answers a withdrawal may be under way. */
export const unclearAnswers: Record<number, string> = {
  10000: 'Server Timeout',
  10016: 'Server error.',
  131001: 'openapi svc error',
  131003: 'Internal error',
  131200: 'Service error',
  131201: 'Internal error',
  131230: 'The system is busy, please try again later',
};

/**
 * The coin information states this fee and a withdrawal is made with it; one constant keeps the
 * two in step.
 */
const withdrawalFee = 0.5;
/**
 * These are offered for every coin, and a withdrawal that names another chain is refused.
 */
const chains = ['BASE', 'SOL', 'ARBI'];

/** Contracts on cheap coins count a thousand of them, and say so on either side of the name. */
const thousands: Record<string, string> = { PEPE: '1000PEPE', SHIB: 'SHIB1000' };

/** The contracts that settle in USDT: a perpetual one for each coin that has any, and a dated one for bitcoin. */
function contractsOf(state: WorldState) {
  // Pairs with another quote than USDT are dropped, and so are USDC and EUR against USDT.
  const perpetual = pairsOf(state)
    .filter(({ base, quote }) => quote === 'USDT' && base !== 'USDC' && base !== 'EUR')
    .map((pair) => {
      const factor = thousands[pair.base] ? 1000 : 1;
      const base = thousands[pair.base] ?? pair.base;
      // Both prices are multiplied, so the percentage of the pair stays right. A PEPE price of
      // 0.00002 becomes 0.02 for `1000PEPE`.
      const [last, open] = [pair.last, pair.open].map((price) => decimalText(Number(price) * factor));
      return { ...pair, base, last, open, symbol: `${base}USDT`, deliveryTime: '0' };
    });
  // The state must have a BTC/USDT pair. Without one, reading `bitcoin.last` throws, and both the
  // contract list and the contract tickers fail.
  const bitcoin = perpetual.find(({ base }) => base === 'BTC')!;
  // The dated contract trades 5% above the perpetual one, 73500 against 70000, so that the two can
  // be told apart by price. Its opening price and percentage are those of the perpetual.
  const last = decimalText(Number(bitcoin.last) * 1.05);
  return [...perpetual, { ...bitcoin, last, symbol: 'BTCUSDT-25JUN27', deliveryTime: '1814083200000' }];
}

/** A unified trading account, with a funding account beside it. */
export const bybit: ExchangeService = {
  credentials: { key: 'bybit-api-key', secret: 'bybit-secret' },
  refusal: refusal(10003, 'API key is invalid.'),
  // An unknown key returns false. For a known one the signature is checked before the time, so a
  // request that fails both is answered with 10004.
  isSignedBy({ key, secret }, { method, headers, query, body }) {
    if (headers['x-bapi-api-key'] !== key) return false;
    const timestamp = headers['x-bapi-timestamp']!;
    const recvWindow = headers['x-bapi-recv-window']!;
    // A POST signs its body, other methods their query without the question mark. Timestamp 1, key
    // `k`, window 5000 and query `a=1` give `1k5000a=1`.
    const payload = timestamp + key + recvWindow + (method === 'POST' ? body : query);
    if (headers['x-bapi-sign'] !== createHmac('sha256', secret).update(payload).digest('hex')) {
      throw refusal(10004, 'error sign! please check your signature generation algorithm.');
    }
    // The request sets its own window, which holds in both directions and excludes its limit: 5000
    // admits a difference of 4999 ms. Values that are not numbers fail the comparison and are
    // refused.
    if (!(Math.abs(Date.now() - Number(timestamp)) < Number(recvWindow))) {
      throw refusal(10002, 'invalid request, please check your server timestamp or recv_window param.');
    }
    return true;
  },

  public: {
    'GET /v5/market/instruments-info': ({ state, request: { params } }) => {
      const { category, status } = params;
      // Functions rather than lists, so that only the category asked for is worked out.
      const lists: Record<string, () => object[]> = {
        spot: () =>
          pairsOf(state).map(({ base, quote }) => ({
            symbol: base + quote,
            baseCoin: base,
            quoteCoin: quote,
            status: 'Trading',
            lotSizeFilter: { basePrecision: '0.000001', quotePrecision: '0.00000001' },
            priceFilter: { tickSize: '0.01' },
          })),
        // A `deliveryTime` of `0` marks a perpetual contract; any other value makes it a dated
        // one.
        linear: () =>
          contractsOf(state).map(({ symbol, base, quote, deliveryTime }) => ({
            symbol,
            contractType: deliveryTime === '0' ? 'LinearPerpetual' : 'LinearFutures',
            status: 'Trading',
            baseCoin: base,
            quoteCoin: quote,
            settleCoin: quote,
            deliveryTime,
            priceFilter: { tickSize: '0.01' },
            lotSizeFilter: { qtyStep: '0.001', minOrderQty: '0.001' },
          })),
      };
      // Nothing is in pre-launch, and an unknown category has no list. Both give an empty list
      // with success, not a refusal.
      const list = status === 'PreLaunch' ? [] : (lists[category]?.() ?? []);
      return success({ category, list, nextPageCursor: '' });
    },
    'GET /v5/market/tickers': ({ state, request: { params } }) => {
      const { category } = params;
      const isSpot = category === 'spot';
      const traded = isSpot
        ? pairsOf(state).map((pair) => ({ ...pair, symbol: pair.base + pair.quote }))
        : contractsOf(state);
      // The change is a fraction here: 2.5 percent becomes `0.025`. For spot, spreading `false`
      // adds no member, so only contracts carry an open interest.
      const list = traded.map(({ symbol, last, open, percentage }) => ({
        symbol,
        lastPrice: last,
        prevPrice24h: open,
        price24hPcnt: `${Number(percentage) / 100}`,
        ...(!isSpot && { openInterestValue: '1' }),
      }));
      return success({ category, list });
    },
  },

  private: {
    'GET /v5/user/query-api': () => success({ unified: 0, uta: 1 }),
    'GET /v5/account/info': () => success({ unifiedMarginStatus: 6, marginMode: 'REGULAR_MARGIN' }),
    'GET /v5/asset/coin/query-info': ({ state }) =>
      success({
        rows: Object.keys(state.prices).map((coin) => ({
          name: coin,
          coin,
          chains: chains.map((chain) => ({
            chain,
            chainDeposit: '1',
            chainWithdraw: '1',
            withdrawFee: String(withdrawalFee),
            withdrawMin: '0.5',
            minAccuracy: '4',
          })),
        })),
      }),
    'GET /v5/account/wallet-balance': ({ account, request: { params } }) => {
      if (params.accountType !== 'UNIFIED') throw refusal(10001, 'accountType only support UNIFIED.');
      const coin = balancesOf(account).map(({ asset, total, locked, borrowed, net }) => ({
        coin: asset,
        equity: net,
        walletBalance: total,
        borrowAmount: borrowed,
        availableToWithdraw: '',
        locked,
        totalPositionIM: '0',
        totalOrderIM: '0',
      }));
      return success({ list: [{ accountType: 'UNIFIED', coin }] });
    },
    'GET /v5/asset/transfer/query-account-coins-balance': ({ account, request: { params } }) => {
      if (params.accountType !== 'FUND') throw refusal(10001, 'accountType is not supported.');
      const balance = balancesOf(account, 'funding').map(({ asset, total, free }) => ({
        coin: asset,
        walletBalance: total,
        transferBalance: free,
        bonus: '',
      }));
      return success({ memberId: '1', accountType: 'FUND', balance });
    },
    'POST /v5/asset/withdraw/create': ({ state, account, request: { fields } }) => {
      const { coin, chain, address, amount, timestamp, accountType, requestId } = fields;
      // The pattern is not anchored, so a text that holds `FUND` or `UTA` among others passes. A
      // missing `accountType` is tested as the text `undefined` and is refused.
      if (!chains.includes(chain) || !address || !timestamp || !/FUND|UTA/.test(accountType)) {
        throw refusal(10001, 'Request parameter error.');
      }
      // The id may be left out, but if given it must be 1 to 32 letters or digits.
      if (requestId !== undefined && !/^[\da-z]{1,32}$/i.test(requestId)) {
        throw refusal(10001, 'Request parameter error.');
      }
      // This is what makes repeating a request harmless when its first answer was unclear: the
      // same id is refused instead of paying twice. It relies on the id being handed to `withdraw`
      // below. Two requests without an id count as two withdrawals.
      if (requestId !== undefined && state.withdrawals.some((made) => made.requestId === requestId)) {
        throw refusal(131082, 'Do not repeat the request');
      }
      // Tested on the text, before it becomes a number: 1.2345 passes and 1.23456 does not. The
      // limit agrees with the `minAccuracy` stated in the coin information.
      if (/\.\d{5}/.test(amount)) throw refusal(131002, 'The amount scale more than 4.');
      const order = { asset: coin, amount: Number(amount), address, network: chain, requestId };
      const withdrawal = withdraw(state, account, { ...order, fee: withdrawalFee });
      if (!withdrawal) throw refusal(131212, 'Insufficient balance');
      return success({ id: withdrawal.id });
    },
  },
};
