/*
 * Checks how the htx adapter handles money and contract statistics: withdrawals, deposits,
 * transfers and loans in the first group, funding, settlements and tiers in the second. The first
 * group starts without markets, so its dialogues spread the shared loading answers before their
 * own requests. The second is given four contracts and needs no loading. A star in a dialogue key
 * stands for the part of a query that is not spelled out. Where one request comes more than once,
 * inTurn hands out its answers in the order of the calls.
 */
import { vi } from 'vitest';
import { BadRequest, BadResponse, NotSupported } from '../../../../marlix/base/errors.ts';
import { htx } from '../../../../marlix/exchanges/htx/index.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';

/**
 * Only spot markets are asked for, which is why one list of symbols is enough in loading.
 */
const credentials = {
  apiKey: 'key',
  secret: 'secret',
  options: { fetchMarkets: { types: { spot: true, linear: false, inverse: false } } },
};
/**
 * USDT has two chains with ids in different patterns, trc20usdt and usdterc20, so an id has to be
 * looked up and cannot be put together from the names. One has a fixed fee of 1.5, the other a
 * ratio of 0.01. The coin eth has a chain named like itself.
 */
const loading = {
  'GET /v2/reference/currencies': {
    code: 200,
    data: [
      {
        currency: 'usdt',
        chains: [
          { chain: 'trc20usdt', baseChain: 'TRX', withdrawPrecision: 6, transactFeeWithdraw: '1.5' },
          { chain: 'usdterc20', baseChain: 'ETH', withdrawFeeType: 'ratio', transactFeeRateWithdraw: '0.01' },
        ],
      },
      { currency: 'eth', chains: [{ chain: 'eth', displayName: 'ETH', withdrawPrecision: 8 }] },
    ],
  },
  'GET /v1/common/symbols': {
    status: 'ok',
    data: [{ 'base-currency': 'eth', 'quote-currency': 'usdt', state: 'online' }],
  },
};
const address = 'TXYZopYRdj2D9XRtbG411XZZ3kM5VkAeBf';

testAdapter(htx, credentials, undefined, {
  'a withdrawal names the chain that the currency has on the network': {
    // TRC20 is found through the chains of USDT and sent as trc20usdt. The numeric id 99 comes
    // back as text.
    call: (exchange) => exchange.withdraw('USDT', 10, address, undefined, { network: 'TRC20' }),
    dialogue: { ...loading, 'POST /v1/dw/withdraw/api/create?*': { status: 'ok', data: 99 } },
    body: { address, currency: 'usdt', chain: 'trc20usdt', amount: 10 },
    returns: { id: '99', currency: 'USDT' },
  },
  'a withdrawal whose amount includes the fee asks for the fee of the network': {
    // The currencies are read twice, once for loading and once for the fee, hence two answers. The
    // fee is taken out of the amount, 10 - 1.5 = 8.5, and both parts are sent. The memo goes out
    // as addr-tag.
    call: (exchange) =>
      exchange.withdraw('USDT', 10, address, 'memo', { network: 'TRC20', includeFee: true }),
    dialogue: {
      ...loading,
      'GET /v2/reference/currencies': inTurn(
        loading['GET /v2/reference/currencies'],
        loading['GET /v2/reference/currencies'],
      ),
      'POST /v1/dw/withdraw/api/create?*': { status: 'ok', data: 99 },
    },
    body: { address, currency: 'usdt', chain: 'trc20usdt', 'addr-tag': 'memo', amount: 8.5, fee: 1.5 },
  },
  'a withdrawal without an id does not pass for one that was sent': {
    // The status ok is not enough: without an id the caller could not follow the withdrawal.
    call: (exchange) => exchange.withdraw('USDT', 10, address),
    dialogue: { ...loading, 'POST /v1/dw/withdraw/api/create?*': { status: 'ok', data: null } },
    throws: new BadResponse(),
  },
  'an instance that takes over the markets knows the chains too': {
    call: async (exchange) => {
      // The chains have to be loaded before they can be handed over.
      await exchange.loadMarkets();
      // The new instance makes no request of its own, so the chain id can only come from what it
      // took over.
      return new htx().setMarketsFromExchange(exchange).networkCodeToId('TRC20', 'USDT');
    },
    dialogue: loading,
    returns: 'trc20usdt',
  },
  'a coin is deposited on its own chain': {
    // No network is named, and the one chain of ETH answers under the unified name ETH.
    call: (exchange) => exchange.fetchDepositAddress('ETH'),
    dialogue: {
      ...loading,
      'GET /v2/account/deposit/address?*currency=eth*': {
        code: 200,
        data: [{ currency: 'eth', address: '0xab', chain: 'eth' }],
      },
    },
    returns: { address: '0xab', network: 'ETH' },
  },
  'a token is deposited on its usual network': {
    // The ERC20 address stands first in the answer, yet TRC20 is chosen, so the default does not
    // depend on the order of the list.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    dialogue: {
      ...loading,
      'GET /v2/account/deposit/address?*currency=usdt*': {
        code: 200,
        data: [
          { currency: 'usdt', address: '0xab', chain: 'usdterc20' },
          { currency: 'usdt', address, chain: 'trc20usdt' },
        ],
      },
    },
    returns: { address, network: 'TRC20' },
  },
  'a network without an address': {
    // The failure comes after the answer, and its message lists the networks that do have an
    // address.
    call: (exchange) => exchange.fetchDepositAddress('ETH', { network: 'SOL' }),
    dialogue: {
      ...loading,
      'GET /v2/account/deposit/address?*': {
        code: 200,
        data: [{ currency: 'eth', address: '0xab', chain: 'eth' }],
      },
    },
    throws: new NotSupported('htx - SOL network was not found for ETH, use one of ETH'),
  },
  'fees are fixed or a part of the amount': {
    // The type ratio makes 0.01 a share of the amount, marked by percentage: true. The currencies
    // are needed for loading and again for the fees, so the answer is given twice.
    call: (exchange) => exchange.fetchDepositWithdrawFee('USDT'),
    dialogue: {
      ...loading,
      'GET /v2/reference/currencies': inTurn(
        loading['GET /v2/reference/currencies'],
        loading['GET /v2/reference/currencies'],
      ),
    },
    returns: { networks: { ERC20: { withdraw: { fee: 0.01, percentage: true } } } },
  },
  'transfers take the road of their accounts': {
    // Only the last transfer is returned, so the bodies of the others are checked within the
    // dialogue, apart from the one out of cross margin.
    call: async (exchange) => {
      await exchange.transfer('USDT', 5, 'spot', 'future');
      await exchange.transfer('USDT', 5, 'cross', 'spot');
      // A market symbol as the account means isolated margin of that pair, sent as ethusdt.
      await exchange.transfer('USDT', 5, 'spot', 'ETH/USDT');
      // This transfer and the next use the same path, so swapping them would break the order of
      // the answers. The swap account also needs its margin account, USDT.
      await exchange.transfer('USDT', 5, 'spot', 'swap');
      return exchange.transfer('USDT', 5, 'otc', 'spot');
    },
    dialogue: {
      ...loading,
      'POST /v1/futures/transfer?*': reply({
        body: { status: 'ok', data: 1 },
        expects: { body: { currency: 'usdt', amount: 5, type: 'pro-to-futures' } },
      }),
      'POST /v1/cross-margin/transfer-out?*': { status: 'ok', data: 2 },
      'POST /v1/dw/transfer-in/margin?*': reply({
        body: { status: 'ok', data: 3 },
        expects: { body: { currency: 'usdt', amount: 5, symbol: 'ethusdt' } },
      }),
      'POST /v2/account/transfer?*': inTurn(
        reply({
          body: { code: 200, data: 4 },
          expects: {
            body: { currency: 'usdt', amount: 5, from: 'spot', to: 'linear-swap', 'margin-account': 'USDT' },
          },
        }),
        reply({
          body: { code: 200, data: 5 },
          expects: { body: { currency: 'usdt', amount: 5, from: 'otc', to: 'spot' } },
        }),
      ),
    },
    returns: { id: '5', currency: 'USDT' },
  },
  'a loan whose answer is lost is not asked for again': {
    call: async (exchange) => {
      // Loading comes before the spy, so that its requests are not counted.
      await exchange.loadMarkets();
      // Three retries are allowed in general; a loan has to ignore them, for the lost answer may
      // belong to a loan that was granted.
      exchange.options.maxRetriesOnFailure = 3;
      // The spy counts the calls and still lets them through to the real method.
      const send = vi.spyOn(exchange, 'fetch');
      // The error is expected and swallowed, since the number of requests is what counts.
      await exchange.borrowCrossMargin('USDT', 5).catch(() => undefined);
      return send.mock.calls.length;
    },
    dialogue: { ...loading, 'POST /v1/cross-margin/orders?*': reply({ status: 504 }) },
    body: { currency: 'usdt', amount: '5' },
    returns: 1,
  },
  'a loan without an id does not pass for one that was given': {
    // A status of ok without data gives nothing by which the loan could be known.
    call: (exchange) => exchange.borrowCrossMargin('USDT', 5),
    dialogue: { ...loading, 'POST /v1/cross-margin/orders?*': { status: 'ok' } },
    throws: new BadResponse(''),
  },
  'a transfer needs an id or a word of success': {
    // The empty object has neither data nor a status, so nothing shows that the transfer took
    // place.
    call: (exchange) => exchange.transfer('USDT', 5, 'cross', 'spot'),
    dialogue: { ...loading, 'POST /v1/cross-margin/transfer-out?*': {} },
    throws: new BadResponse(''),
  },
  'the ledger tells which way money went': {
    // The sign gives the direction and is then dropped: -10 becomes out with an amount of 10. The
    // account id is asked for before the ledger.
    call: (exchange) => exchange.fetchLedger('USDT'),
    dialogue: {
      ...loading,
      'GET /v1/account/accounts?*': { status: 'ok', data: [{ id: 1, type: 'spot' }] },
      'GET /v2/account/ledger?*': {
        code: 200,
        data: [
          { currency: 'usdt', transactAmt: 10, transactTime: 1 },
          { currency: 'usdt', transactAmt: -10, transactTime: 2 },
        ],
      },
    },
    returns: [
      { direction: 'in', amount: 10 },
      { direction: 'out', amount: 10 },
    ],
  },
  'spot and funding are the same account': {
    // Both names lead to one account, so the transfer is refused after loading and before any
    // order to move money.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'funding'),
    dialogue: loading,
    throws: new BadRequest('htx transfer () cannot make a transfer between spot and funding'),
  },
});

/**
 * The ids differ by kind: a linear dated contract has a dash before its date, an inverse one has
 * none. The contract type in info is used by the open interest case.
 */
const markets = [
  { id: 'BTC-USDT', symbol: 'BTC/USDT:USDT', info: {} },
  { id: 'BTC-USDT-250328', symbol: 'BTC/USDT:USDT-250328', info: { contract_type: 'quarter' } },
  { id: 'BTC-USD', symbol: 'BTC/USD:BTC', info: {} },
  { id: 'BTC250328', symbol: 'BTC/USD:BTC-250328', info: {} },
];

const day = 86_400_000;
const payment = (id: number, ts: number) => ({
  query_id: id,
  id,
  asset: 'BTC',
  contract_code: 'BTC-USD',
  amount: 0.1,
  ts,
});
/**
 * The pattern is matched against the body as text, so start_time has to be followed directly by
 * end_time and then by another field.
 */
const payments = (start: number, end: number, data: unknown[]) =>
  reply({
    expects: { body: new RegExp(`"start_time":${start},"end_time":${end},`) },
    body: { code: 200, data },
  });

testAdapter(htx, credentials, markets, {
  'funding payments are read to the last page': {
    // The last id of a page, 7, becomes the from of the next, and an empty page ends the reading.
    // The key with from=7 comes before the open one, which would fit that request too.
    call: (exchange) => exchange.fetchFundingHistory('BTC/USDT:USDT'),
    dialogue: {
      'GET /v5/account/bills?*from=7*': { code: 200, data: [] },
      'GET /v5/account/bills?*': {
        code: 200,
        data: [{ id: 7, contract_code: 'BTC-USDT', currency: 'USDT', amount: '-0.1', created_time: now }],
      },
    },
    returns: [{ id: '7', code: 'USDT', amount: -0.1, symbol: 'BTC/USDT:USDT' }],
  },
  'those of inverse contracts come two days at a time': {
    // The calls run in turn, as the four answers require. The first call stays within two days,
    // from five to three days ago, and reads on until a page is empty. With paginate the ranges go
    // on to now: the first is two days long, and the second starts a millisecond before its end,
    // so nothing falls between them.
    call: async (exchange) => [
      ...(await exchange.fetchFundingHistory('BTC/USD:BTC', now - 5 * day)),
      ...(await exchange.fetchFundingHistory('BTC/USD:BTC', now - 3 * day, undefined, { paginate: true })),
    ],
    dialogue: {
      'POST /swap-api/v3/swap_financial_record_exact?*': inTurn(
        payments(now - 5 * day, now - 3 * day, [payment(1, now - 4 * day)]),
        payments(now - 5 * day, now - 3 * day, []),
        payments(now - 3 * day - 1, now - day - 1, [payment(2, now - 2 * day)]),
        payments(now - day - 2, now, [payment(3, now - day / 2)]),
      ),
    },
    returns: [{ id: '1', code: 'BTC', amount: 0.1 }, { id: '2' }, { id: '3' }],
  },
  'a page of funding rates has no known maximum on linear swaps, and 50 on inverse ones': {
    call: async (exchange) => {
      // The wanted 100 is sent as it is, not lowered to a guessed maximum.
      await exchange.fetchFundingRateHistory('BTC/USDT:USDT', undefined, 100);
      // Here 100 is lowered to 50, and the parameter is called page_size.
      await exchange.fetchFundingRateHistory('BTC/USD:BTC', undefined, 100);
    },
    dialogue: {
      'GET /v5/market/funding_rate_history?contract_code=BTC-USDT&limit=100': { code: 200, data: [] },
      'GET /swap-api/v1/swap_historical_funding_rate?contract_code=BTC-USD&page_size=50': { status: 'ok' },
    },
  },
  'the time between two fundings': {
    // The interval is the distance between the two times: 28800000 ms / 3600000 = 8 hours.
    call: (exchange) => exchange.fetchFundingRate('BTC/USDT:USDT'),
    dialogue: {
      'GET /v5/market/funding_rate?contract_code=BTC-USDT': {
        code: 200,
        data: [
          { contract_code: 'BTC-USDT', funding_rate: '0.0001', funding_time: 0, next_funding_time: 28800000 },
        ],
      },
    },
    returns: { fundingRate: 0.0001, interval: '8h' },
  },
  'statistics of a linear dated contract name the contract': {
    call: async (exchange) => {
      // The type quarter comes from the market's info and is sent beside the contract code; 12h
      // becomes 12hour.
      await exchange.fetchOpenInterestHistory('BTC/USDT:USDT-250328', '12h');
      await exchange.fetchSettlementHistory('BTC/USDT:USDT-250328');
      // The time of 9 stands beside the data and not in it, and still has to reach the result.
      return exchange.fetchOpenInterest('BTC/USDT:USDT-250328');
    },
    dialogue: {
      'GET /linear-swap-api/v1/swap_his_open_interest?contract_type=quarter&contract_code=BTC-USDT-250328&period=12hour&amount_type=2':
        { status: 'ok', data: { tick: [] } },
      'GET /v5/market/settlement_history?contract_code=BTC-USDT-250328': { code: 200, data: [] },
      'GET /v5/market/open_interest?contract_code=BTC-USDT-250328': {
        code: 200,
        data: { volume: 5, value: 7 },
        ts: 9,
      },
    },
    returns: { openInterestAmount: 5, openInterestValue: 7, timestamp: 9 },
  },
  'a settlement of a coin holds all its dated contracts, also those no longer listed': {
    // The request names the coin, not the contract, so other contracts come along. BTC241227 has
    // no market and keeps its id as its symbol. The answer starts with the newest, and the result
    // with the oldest.
    call: (exchange) => exchange.fetchSettlementHistory('BTC/USD:BTC-250328'),
    dialogue: {
      'GET /api/v1/contract_settlement_records?symbol=BTC': {
        status: 'ok',
        data: {
          settlement_record: [
            { settlement_time: 9, list: [{ contract_code: 'BTC250328', settlement_price: 3 }] },
            { settlement_time: 5, list: [{ contract_code: 'BTC241227', settlement_price: 2 }] },
          ],
        },
      },
    },
    returns: [
      { symbol: 'BTC241227', price: 2, timestamp: 5 },
      { symbol: 'BTC/USD:BTC-250328', price: 3, timestamp: 9 },
    ],
  },
  'every leverage has tiers of its own': {
    // The maintenance rate is the adjust factor divided by the leverage: 0.05 / 5 = 0.01 and 0.05
    // / 10 = 0.005. Equal ladders therefore give different tiers, and merging them by size would
    // lose one.
    call: (exchange) => exchange.fetchMarketLeverageTiers('BTC/USDT:USDT'),
    dialogue: {
      'GET /linear-swap-api/v1/swap_adjustfactor': {
        status: 'ok',
        data: [
          {
            contract_code: 'BTC-USDT',
            trade_partition: 'USDT',
            list: [5, 10].map((lever_rate) => ({
              lever_rate,
              ladders: [{ ladder: 0, min_size: 0, max_size: 9, adjust_factor: 0.05 }],
            })),
          },
        ],
      },
    },
    returns: [
      { maxLeverage: 5, maintenanceMarginRate: 0.01, currency: 'USDT', maxNotional: 9 },
      { maxLeverage: 10, maintenanceMarginRate: 0.005 },
    ],
  },
});
