/*
 * Tests how the bitget adapter handles money outside of orders: balances, deposits and
 * withdrawals, transfers, loans, conversions, margins and positions. Each case of the single
 * testAdapter table runs a call against scripted replies, wrapped by ok(), and compares the
 * request body, the result or the error. The query is part of a dialogue key, so those keys also
 * state which parameters have to be sent. The unified option, or uta in the parameters, switches a
 * call from the v2 addresses to those of v3.
 */
import { expect } from 'vitest';
import { BadRequest, BadResponse, InvalidAddress } from '../../../../marlix/base/errors.ts';
import type { Network } from '../../../../marlix/base/records.ts';
import { bitget } from '../../../../marlix/exchanges/bitget/index.ts';
import { now, testAdapter } from '../../harness.ts';
import { credentials, markets, ok, spot, swap, unified } from './fixtures.ts';

const DAY = 86_400_000;
/**
 * A position of 2 opened at 1000 with a margin of 100. The liquidation price of 0 means that the
 * exchange gives none, so the adapter works it out.
 */
const isolated = {
  symbol: 'BTCUSDT',
  marginMode: 'isolated',
  total: '2',
  marginSize: '100',
  openPriceAvg: '1000',
  markPrice: '1010',
  keepMarginRate: '0.01',
  leverage: '10',
  unrealizedPL: '20',
  liquidationPrice: '0',
};
/**
 * Stands for one pair; the balance case lists it twice to show that pairs are summed.
 */
const loan = {
  coin: 'USDT',
  available: '1',
  transferable: '0.2',
  totalAmount: '12',
  borrow: '10',
  interest: '0.5',
};
/**
 * The chain is the id BSC with a name behind it. The two cases that use this reply differ only in
 * the networks that the coin lists.
 */
const longNamedAddress = ok({ coin: 'USDT', chain: 'BSC-Other', address: '0xabc' });

testAdapter(bitget, credentials, markets, {
  'each wallet has its own fields; isolated pairs are added up': {
    // Spot adds frozen and locked: 1 + 2 = 3 used, 8 in total. The contract account gives no used
    // part, so it is 100 - 80 = 20. Debt is the loan with its interest, 10 + 0.5, and two pairs
    // make 21.
    call: async (exchange) => [
      await exchange.fetchBalance(),
      await exchange.fetchBalance({ type: 'swap', subType: 'inverse' }),
      await exchange.fetchBalance({ marginMode: 'isolated' }),
      await exchange.fetchBalance({ uta: true }),
    ],
    dialogue: {
      'GET /api/v2/spot/account/assets': ok([{ coin: 'BTC', available: '5', frozen: '1', locked: '2' }]),
      'GET /api/v2/mix/account/accounts?productType=COIN-FUTURES': ok([
        { marginCoin: 'BTC', maxTransferOut: '80', accountEquity: '100' },
      ]),
      'GET /api/v2/margin/isolated/account/assets': ok([loan, loan]),
      'GET /api/v3/account/assets': ok({
        assets: [{ coin: 'BTC', available: '1', locked: '2', balance: '1', debt: '0' }],
      }),
    },
    returns: [
      { BTC: { free: 5, used: 3, total: 8 } },
      { BTC: { free: 80, used: 20, total: 100 } },
      { USDT: { free: 2, total: 24, debt: 21 } },
      { BTC: { free: 1, used: 2, total: 3, debt: 0 } },
    ],
  },
  'a withdrawal names the chain and gives back what was asked': {
    // The reply holds nothing but an id, so the amount, the address and the network are filled in
    // from the request.
    call: (exchange) => exchange.withdraw('USDT', 10, '0xabc', 'memo', { network: 'BEP20' }),
    dialogue: { 'POST /api/v2/spot/wallet/withdrawal': ok({ orderId: 'w1' }) },
    body: { coin: 'USDT', address: '0xabc', chain: 'BSC', size: '10', transferType: 'on_chain', tag: 'memo' },
    returns: { id: 'w1', type: 'withdrawal', amount: 10, addressTo: '0xabc', network: 'BEP20' },
  },
  'a withdrawal that costs a share alone is not free': {
    // A fee is either fixed or a share, so where both exist, as for TRX, the fixed 2 is reported.
    // For ETH the fixed part is 0, and reporting that would hide the share of 0.1.
    call: async (exchange) => (await exchange.fetchDepositWithdrawFees()).USDT!.networks,
    dialogue: {
      'GET /api/v2/spot/public/coins': ok([
        {
          coin: 'USDT',
          chains: [
            { chain: 'ETH', withdrawFee: '0', extraWithdrawFee: '0.1' },
            { chain: 'TRX', withdrawFee: '2', extraWithdrawFee: '0.1' },
            { chain: 'SOL', withdrawFee: '0', extraWithdrawFee: '0' },
          ],
        },
      ]),
    },
    returns: {
      ERC20: { withdraw: { fee: 0.1, percentage: true } },
      TRC20: { withdraw: { fee: 2, percentage: false } },
      SOL: { withdraw: { fee: 0, percentage: false } },
    },
  },
  'a deposit address of another network is not returned': {
    // The reply names TRC20 although BSC was asked for. Coins sent to an address on another chain
    // may be lost, so it is not handed out.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'BEP20' }),
    dialogue: {
      'GET /api/v2/spot/wallet/deposit-address?chain=BSC&coin=USDT': ok({
        coin: 'USDT',
        chain: 'TRC20',
        address: 'Tabc',
      }),
    },
    throws: new InvalidAddress(),
  },
  'one may have the name of its network behind the id': {
    // BSC-Other begins with the requested id BSC, which is enough as long as no network has the
    // whole name as its id.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'BEP20' }),
    dialogue: { 'GET /api/v2/spot/wallet/deposit-address?chain=BSC&coin=USDT': longNamedAddress },
    returns: { network: 'BEP20', address: '0xabc' },
  },
  'unless the coin lists a network of that whole name': {
    call: (exchange) => {
      // Replaces the coin's networks before the call. Now BSC-Other is the exact id of another
      // network, and the exact match outweighs the matching beginning.
      exchange.currencies.USDT!.networks = { OTHER: { id: 'BSC-Other' } as Network };
      return exchange.fetchDepositAddress('USDT', { network: 'BEP20' });
    },
    dialogue: { 'GET /api/v2/spot/wallet/deposit-address?chain=BSC&coin=USDT': longNamedAddress },
    throws: new InvalidAddress(),
  },
  'pages of deposits keep their currency, and the fee is taken off': {
    // Each page has to repeat the coin in its query. The request begins one millisecond before the
    // given start. The fee arrives as a negative number and is taken off the size: 1 - 0.001 =
    // 0.999.
    call: (exchange) => exchange.fetchDeposits('BTC', now - DAY, undefined, { paginate: true }),
    dialogue: {
      [`GET /api/v2/spot/wallet/deposit-records?coin=BTC&endTime=${now}&limit=100&startTime=${now - DAY - 1}`]:
        ok([
          {
            orderId: '1',
            coin: 'BTC',
            size: '1',
            fee: '-0.001',
            status: 'pending_review',
            cTime: String(now - 9),
          },
        ]),
    },
    returns: [{ amount: 0.999, fee: { cost: 0.001 }, status: 'pending' }],
  },
  'a range with nothing but an end begins a usual time before it': {
    // The end is day 100 and each request begins at day 10, a span of 90 days. There is no
    // expected result here: the dialogue keys carry the check.
    call: async (exchange) => {
      const params = { until: 100 * DAY };
      await exchange.fetchWithdrawals(undefined, undefined, undefined, params);
      await exchange.fetchConvertTradeHistory(undefined, undefined, undefined, params);
      await exchange.fetchMyLiquidations(undefined, undefined, undefined, params);
      // The parameters are copied before the margin mode is added, so the next call does not
      // inherit it.
      await exchange.fetchMyTrades(spot, undefined, undefined, { ...params, marginMode: 'cross' });
      await exchange.fetchCanceledAndClosedOrders(spot, undefined, undefined, { ...params, trigger: true });
    },
    dialogue: {
      [`GET /api/v2/spot/wallet/withdrawal-records?endTime=${100 * DAY}&startTime=${10 * DAY}`]: ok([]),
      [`GET /api/v2/convert/convert-record?endTime=${100 * DAY}&startTime=${10 * DAY}`]: ok({}),
      [`GET /api/v2/margin/crossed/liquidation-history?endTime=${100 * DAY}&startTime=${10 * DAY}`]: ok({}),
      [`GET /api/v2/margin/crossed/fills?endTime=${100 * DAY}&startTime=${10 * DAY}&symbol=BTCUSDT`]: ok({}),
      [`GET /api/v2/spot/trade/history-plan-order?endTime=${100 * DAY}&startTime=${10 * DAY}&symbol=BTCUSDT`]:
        ok({}),
    },
  },
  'a transfer to isolated margin names its pair': {
    // The reply's data has no time, so the timestamp is the requestTime of its envelope.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'isolated', { symbol: spot }),
    dialogue: { 'POST /api/v2/spot/wallet/transfer': ok({ transferId: 't1' }) },
    body: { fromType: 'spot', toType: 'isolated_margin', amount: 5, coin: 'USDT', symbol: 'BTCUSDT' },
    returns: { id: 't1', timestamp: 1700000000000 },
  },
  'the unified account has its own endpoint for it': {
    // Here the option alone moves the transfer from the v2 address to v3, and no symbol is needed.
    call: (exchange) => exchange.transfer('USDT', 5, 'uta', 'spot'),
    settings: unified,
    dialogue: { 'POST /api/v3/account/transfer': ok({ transferId: 't1' }) },
    body: { fromType: 'uta', toType: 'spot', amount: 5, coin: 'USDT' },
    returns: { id: 't1' },
  },
  'one to an unknown account is not sent': {
    // The unknown name raises before a request, as the empty dialogue shows.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'funding'),
    dialogue: {},
    throws: new BadRequest(),
  },
  'the bills of a contract': {
    // The balance is the one after the entry, so 10 after a change of -1.5 means 11.5 before it.
    call: (exchange) => exchange.fetchLedger(undefined, undefined, undefined, { symbol: swap }),
    dialogue: {
      'GET /api/v2/mix/account/bill?productType=USDT-FUTURES&symbol=BTCUSDT': ok({
        bills: [
          { billId: '1', coin: 'USDT', amount: '-1.5', balance: '10', businessType: 'contract_settle_fee' },
        ],
      }),
    },
    returns: [{ direction: 'out', amount: 1.5, before: 11.5, type: 'fee' }],
  },
  'a loan without an id does not pass for taken': {
    // The envelope reports success, but without an id there is no sign that the loan exists. The
    // request has been sent by then, so the error does not prove that nothing was borrowed.
    call: (exchange) => exchange.borrowIsolatedMargin(spot, 'USDT', 5),
    dialogue: { 'POST /api/v2/margin/isolated/account/borrow': ok({}) },
    body: { coin: 'USDT', borrowAmount: '5', symbol: 'BTCUSDT' },
    throws: new BadResponse(),
  },
  'pages of interest keep their code and their pair': {
    // Without coin and symbol in the query of each page, interest of other pairs would be mixed
    // in.
    call: (exchange) =>
      exchange.fetchBorrowInterest('USDT', spot, now - DAY, undefined, {
        marginMode: 'isolated',
        paginate: true,
      }),
    dialogue: {
      [`GET /api/v2/margin/isolated/interest-history?coin=USDT&endTime=${now}&limit=500&startTime=${now - DAY - 1}&symbol=BTCUSDT`]:
        ok({
          resultList: [
            { symbol: 'BTCUSDT', interestCoin: 'USDT', interestAmount: '0.1', cTime: String(now - 9) },
          ],
        }),
    },
    returns: [{ symbol: spot, interest: 0.1, marginMode: 'isolated' }],
  },
  'a conversion names a renamed coin by its id': {
    // The caller's code DegenReborn and the exchange's id DEGEN differ, so the name is translated
    // for the request and the result keeps the caller's code.
    call: (exchange) =>
      exchange.createConvertTrade('q1', 'DegenReborn', 'USDT', 3, { price: 2, toAmount: 6 }),
    dialogue: { 'POST /api/v2/convert/trade': ok({ toCoin: 'USDT', toCoinSize: '6' }) },
    body: {
      traceId: 'q1',
      fromCoin: 'DEGEN',
      toCoin: 'USDT',
      fromCoinSize: '3',
      toCoinSize: '6',
      cnvtPrice: '2',
    },
    returns: { fromCurrency: 'DegenReborn', toAmount: 6 },
  },
  'margin is money, and is not cut to the step of amounts': {
    // The contract's amount step is 0.001, so rounding to it would not keep 0.0005. The sign is
    // passed on, and the reply without data still counts as a success.
    call: (exchange) => exchange.reduceMargin(swap, -0.0005, { holdSide: 'long' }),
    dialogue: { 'POST /api/v2/mix/account/set-margin': ok(null) },
    body: {
      symbol: 'BTCUSDT',
      marginCoin: 'USDT',
      amount: '-0.0005',
      productType: 'USDT-FUTURES',
      holdSide: 'long',
    },
    returns: { type: 'reduce', status: 'ok', code: 'USDT' },
  },
  'isolated positions get a liquidation price; one of an unknown market does not take the asked symbol': {
    // The initial margin is 2 × 1000 / 10 = 200, and the collateral 100 + 20 = 120. Maintenance
    // takes the rate 0.01 plus 0.0006 of the value 2020, which is 21.412. The long is liquidated
    // from 1000 - 100 / 2 = 950, the short from 1050, each adjusted by the two rates. A price of
    // -5 is replaced just like the 0. The unknown contract drops out, since its symbol is not the
    // requested one.
    call: (exchange) => exchange.fetchPositions([swap]),
    dialogue: {
      'GET /api/v2/mix/position/all-position?marginCoin=USDT&productType=USDT-FUTURES': ok([
        { ...isolated, holdSide: 'long' },
        { ...isolated, holdSide: 'short', liquidationPrice: '-5' },
        { ...isolated, symbol: 'NEWUSDT' },
      ]),
    },
    returns: [
      {
        symbol: swap,
        contracts: 2,
        initialMargin: 200,
        collateral: 120,
        percentage: 10,
        maintenanceMargin: 21.412,
        liquidationPrice: expect.closeTo(950 / (0.99 * 0.9994), 8),
      },
      { liquidationPrice: expect.closeTo((1050 * 0.9994) / 1.01, 8) },
    ],
  },
  'a contract that is newer than the markets is not the pair of the same id': {
    // The markets know DEGENUSDT as a spot pair only. A position belongs to a contract, so its
    // symbol is built with the settle currency instead of taking the spot one.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /api/v2/mix/position/all-position?marginCoin=USDT&productType=USDT-FUTURES': ok([
        { ...isolated, symbol: 'DEGENUSDT' },
      ]),
    },
    returns: [{ symbol: 'DEGEN/USDT:USDT', contracts: 2 }],
  },
  'the margins of an inverse position are in its coin, and no liquidation price is made up': {
    // The size of 0.1 is already in BTC and is not multiplied by a price: maintenance is 0.1 ×
    // (0.004 + 0.0006) = 0.00046, and the profit 0.002 / 0.01 = 20 percent. The formula used for
    // linear contracts is not applied, so a price of 0 becomes undefined.
    call: (exchange) => exchange.fetchPositions(['BTC/USD:BTC']),
    dialogue: {
      'GET /api/v2/mix/position/all-position?marginCoin=BTC&productType=COIN-FUTURES': ok([
        {
          symbol: 'BTCUSD',
          holdSide: 'long',
          total: '0.1',
          marginSize: '0.01',
          leverage: '10',
          openPriceAvg: '50000',
          marginMode: 'isolated',
          unrealizedPL: '0.002',
          liquidationPrice: '0',
          keepMarginRate: '0.004',
          markPrice: '51000',
        },
      ]),
    },
    returns: [
      {
        initialMargin: 0.01,
        initialMarginPercentage: 0.1,
        maintenanceMargin: 0.00046,
        percentage: 20,
        liquidationPrice: undefined,
      },
    ],
  },
  'funding payments are picked from the financial records of the unified account': {
    // The records mix other types with the funding payments, so the request asks for 100, and the
    // limit of 2 is applied after OPEN_LONG is sorted out. Cutting first would leave one payment.
    // The sign stays, as it tells paid from received.
    call: (exchange) => exchange.fetchFundingHistory(swap, undefined, 2),
    settings: unified,
    dialogue: {
      'GET /api/v3/account/financial-records?category=USDT-FUTURES&coin=USDT&limit=100': ok({
        list: ['OPEN_LONG', 'CONTRACT_MAIN_SETTLE_FEE_USER_OUT', 'MARGIN_SETTLE_FEE_USER_OUT'].map(
          (type, id) => ({ id, type, symbol: 'BTCUSDT', coin: 'USDT', amount: '-1' }),
        ),
      }),
    },
    returns: [
      { id: '1', symbol: swap, code: 'USDT', amount: -1 },
      { id: '2', symbol: swap },
    ],
  },
});
