/*
 * Checks the cryptocom calls that concern money outside of orders: withdrawals, deposit addresses,
 * the ledger, fees, positions, funding and settlements. The cases feed raw answers to the adapter
 * and compare the unified records it makes of them. Where a mistake would send money astray, such
 * as an address on another network, an error is expected instead of a near match.
 */
import { BadResponse, InvalidAddress } from '../../../../marlix/base/errors.ts';
import { cryptocom } from '../../../../marlix/exchanges/cryptocom/index.ts';
import { now, testAdapter } from '../../harness.ts';
import { answer, credentials, markets, success } from './fixtures.ts';

testAdapter(cryptocom, credentials, markets, {
  'a withdrawal goes over the network that was named': {
    // The unified name ERC20 is translated to the exchange's network id ETH. The answer has
    // address and tag in one string, so 0xabc?memo=7 is split into 0xabc and 7.
    call: (exchange) => exchange.withdraw('ETH', 0.5, '0xabc', '7', { network: 'ERC20' }),
    dialogue: {
      'POST /exchange/v1/private/create-withdrawal': answer(
        'private/create-withdrawal',
        { currency: 'ETH', amount: '0.5', address: '0xabc', address_tag: '7', network_id: 'ETH' },
        { id: 2220, amount: 0.5, fee: 0.0004, symbol: 'ETH', address: '0xabc?memo=7', create_time: 6 },
      ),
    },
    returns: {
      id: '2220',
      type: 'withdrawal',
      currency: 'ETH',
      address: '0xabc',
      tag: '7',
      fee: { cost: 0.0004, currency: 'ETH' },
    },
  },
  'a withdrawal without an id does not pass for one that was sent': {
    // The result is missing although the code says success. Without an id the caller could not
    // follow the withdrawal, so this raises an error.
    call: (exchange) => exchange.withdraw('ETH', 0.5, '0xabc'),
    dialogue: { 'POST /exchange/v1/private/create-withdrawal': success(undefined) },
    throws: new BadResponse(),
  },
  'a withdrawal keeps its own statuses, with or without a client id': {
    // Status 5 means ok and 1 means pending here. A tag may also follow the question mark without
    // memo=, as in 0xabc?7. The second entry has neither a client_wid nor an address and must
    // still be read.
    call: (exchange) => exchange.fetchWithdrawals('ETH', 5),
    dialogue: {
      'POST /exchange/v1/private/get-withdrawal-history': answer(
        'private/get-withdrawal-history',
        { currency: 'ETH', start_ts: 5, page_size: 200 },
        {
          withdrawal_list: [
            { id: '1', currency: 'ETH', status: '5', create_time: 6, client_wid: 'w1', address: '0xabc?7' },
            { id: '2', currency: 'ETH', status: '1', create_time: 7 },
          ],
        },
      ),
    },
    returns: [
      { id: '1', type: 'withdrawal', status: 'ok', comment: 'w1', address: '0xabc', tag: '7' },
      { id: '2', type: 'withdrawal', status: 'pending' },
    ],
  },
  "a coin's own chain is found under either of its codes": {
    // The lower-case erc20 finds the entries of network ETH. The one with status 0 is passed over,
    // so 0xold is not returned although it comes last.
    call: (exchange) => exchange.fetchDepositAddress('ETH', { network: 'erc20' }),
    dialogue: {
      'POST /exchange/v1/private/get-deposit-address': success({
        deposit_address_list: [
          { currency: 'ETH', network: 'CRONOS', address: '0xcro' },
          { currency: 'ETH', network: 'ETH', address: '0xeth?memo=123', status: '1' },
          { currency: 'ETH', network: 'ETH', address: '0xold', status: '0' },
        ],
      }),
    },
    returns: { network: 'ETH', address: '0xeth', tag: '123' },
  },
  'never an address of another network': {
    // Both addresses belong to other networks, and coins sent to one of them over TRC20 could be
    // lost. Hence the error instead of the first address in the list.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: {
      'POST /exchange/v1/private/get-deposit-address': success({
        deposit_address_list: [
          { currency: 'USDT', network: 'ETH', address: '0xeth' },
          { currency: 'USDT', network: 'BSC', address: '0xbsc' },
        ],
      }),
    },
    throws: new InvalidAddress(
      'cryptocom fetchDepositAddress() could not find a deposit address for USDT on the network TRC20',
    ),
  },
  'the ledger of one currency holds nothing of the others': {
    // The USD entry is dropped. The sign of the quantity becomes the direction, so -2.5 is 2.5
    // going out, and FUNDING is reported as a fee.
    call: (exchange) => exchange.fetchLedger('BTC'),
    dialogue: {
      'POST /exchange/v1/private/get-transactions': success({
        data: [
          { instrument_name: 'USD', transaction_qty: '100', event_timestamp_ms: 6, journal_type: 'TRADING' },
          { instrument_name: 'BTC', transaction_qty: '-2.5', event_timestamp_ms: 7, journal_type: 'FUNDING' },
        ],
      }),
    },
    returns: [{ currency: 'BTC', direction: 'out', amount: 2.5, type: 'fee' }],
  },
  'withdrawal fees come by currency and network': {
    // The answer covers all currencies, and ETH is dropped because only BTC was asked for. With a
    // single network, its fee also stands as the fee of the currency.
    call: (exchange) => exchange.fetchDepositWithdrawFees(['BTC']),
    dialogue: {
      'POST /exchange/v1/private/get-currency-networks': success({
        currency_map: {
          BTC: { full_name: 'Bitcoin', network_list: [{ network_id: 'BTC', withdrawal_fee: 0.0005 }] },
          ETH: { full_name: 'Ethereum', network_list: [] },
        },
      }),
    },
    returns: {
      BTC: { withdraw: { fee: 0.0005 }, networks: { BTC: { withdraw: { fee: 0.0005, percentage: false } } } },
    },
  },
  'trading fees are counted in basis points': {
    // A basis point is a ten-thousandth: 7.5 / 10000 = 0.00075. Spot and derivative markets take
    // their rates from different fields, hence the two sets of numbers.
    call: (exchange) => exchange.fetchTradingFees(),
    dialogue: {
      'POST /exchange/v1/private/get-fee-rate': success({
        effective_spot_maker_rate_bps: '7.5',
        effective_spot_taker_rate_bps: '25',
        effective_deriv_maker_rate_bps: '2',
        effective_deriv_taker_rate_bps: '5',
      }),
    },
    returns: {
      'BTC/USD': { maker: 0.00075, taker: 0.0025 },
      'BTC/USD:USD': { maker: 0.0002, taker: 0.0005 },
    },
  },
  'a position below zero is a sold one': {
    // The quantity -3 becomes the side sell with 3 contracts, and the cost -10 a notional of 10.
    // One symbol is sent along as instrument_name.
    call: (exchange) => exchange.fetchPositions(['BTC/USD:USD']),
    dialogue: {
      'POST /exchange/v1/private/get-positions': answer(
        'private/get-positions',
        { instrument_name: 'BTCUSD-PERP' },
        { data: [{ instrument_name: 'BTCUSD-PERP', quantity: '-3', cost: '-10', open_position_pnl: '-1' }] },
      ),
    },
    returns: [
      {
        symbol: 'BTC/USD:USD',
        side: 'sell',
        contracts: 3,
        contractSize: 1,
        notional: 10,
        percentage: undefined,
      },
    ],
  },
  'funding is paid at the next full hour': {
    // The answer names only the time t of the estimate, so the payment time is derived by rounding
    // up to the next hour, here 04:00.
    call: (exchange) => exchange.fetchFundingRate('BTC/USD:USD'),
    dialogue: {
      'GET /exchange/v1/public/get-valuations?instrument_name=BTCUSD-PERP&valuation_type=estimated_funding_rate&count=1':
        success({ data: [{ v: '0.0001', t: now }] }),
    },
    returns: { fundingRate: 0.0001, fundingDatetime: '2025-01-02T04:00:00.000Z' },
  },
  'the settlement of a contract that is gone is not taken for that of another': {
    // BTCUSD-210528 is not among the markets, so its price is left out. Giving it the symbol of
    // the perpetual contract would mix 40000 into the wrong history.
    call: (exchange) =>
      exchange.fetchSettlementHistory('BTC/USD:USD', undefined, undefined, { type: 'future' }),
    dialogue: {
      'GET /exchange/v1/public/get-expired-settlement-price?instrument_type=FUTURE': success({
        data: [
          { i: 'BTCUSD-210528', v: '40000', x: 6 },
          { i: 'BTCUSD-PERP', v: '50000', x: 7 },
        ],
      }),
    },
    returns: [{ symbol: 'BTC/USD:USD', price: 50000 }],
  },
});
