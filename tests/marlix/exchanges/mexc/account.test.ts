/*
 * Checks how the mexc adapter moves money and reads the state of an account: withdrawals,
 * deposits, transfers, leverage, positions and funding. The cases share one table on preset
 * markets, and the credentials bring a currency along, so network names can be resolved without
 * asking for them. A request in `dialogue` is matched with its query, where an asterisk covers
 * what varies, such as the signature. Some cases also feed a raw record straight to a parser.
 */
import { ArgumentsRequired, InvalidAddress } from '../../../../marlix/base/errors.ts';
import { mexc } from '../../../../marlix/exchanges/mexc/index.ts';
import { testAdapter } from '../../harness.ts';

/**
 * The network has three names: the code TRC20, the id TRX and the long name in `info`, which the
 * deposit address request sends.
 */
const credentials = {
  apiKey: 'key',
  secret: 'secret',
  currencies: {
    USDT: {
      id: 'USDT',
      code: 'USDT',
      networks: { TRC20: { id: 'TRX', info: { network: 'Tron(TRC20)' } } },
    },
  },
};
const markets = [
  { id: 'BTCUSDT', symbol: 'BTC/USDT' },
  { id: 'BTC_USDT', symbol: 'BTC/USDT:USDT' },
];
const swap = 'BTC/USDT:USDT';
const receiver = 'TXYZreceiver';

testAdapter(mexc, credentials, markets, {
  'a withdrawal names its network': {
    // ARBITRUM is not among the networks above, yet it must go out as ARB, under the key
    // `netWork`.
    call: (exchange) => exchange.withdraw('USDT', 10, receiver, 'memo', { networkCode: 'ARBITRUM' }),
    dialogue: {
      'POST /api/v3/capital/withdraw?coin=USDT&address=TXYZreceiver&amount=10&memo=memo&netWork=ARB&timestamp=*':
        { id: 'w1' },
    },
    returns: { id: 'w1', type: 'withdrawal', currency: 'USDT' },
  },
  'a transfer to another user needs to know what names them': {
    call: (exchange) => exchange.withdraw('USDT', 10, receiver, undefined, { internal: true }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a deposit address is asked for by the name of the network': {
    // TRX goes in, the long name goes out in the query, and the TRX of the answer comes back as
    // TRC20.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRX' }),
    dialogue: {
      'GET /api/v3/capital/deposit/address?coin=USDT&network=Tron%28TRC20%29&*': [
        { coin: 'USDT', netWork: 'TRX', address: 'T1' },
      ],
    },
    returns: { network: 'TRC20', address: 'T1' },
  },
  'without a network, only the usual one will do': {
    // The one address found is on TRC20, which is not the default for USDT. Handing it out unasked
    // could lead a payment onto the wrong network, so it is refused.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    dialogue: {
      'GET /api/v3/capital/deposit/address?coin=USDT&*': [{ coin: 'USDT', netWork: 'TRX', address: 'T1' }],
    },
    throws: new InvalidAddress(),
  },
  'deposits on one network': {
    // The network is joined to the coin as USDT-TRX, also in the answer, from which the currency
    // has to be cut out again.
    call: (exchange) => exchange.fetchDeposits('USDT', undefined, 2, { network: 'TRC20' }),
    dialogue: {
      'GET /api/v3/capital/deposit/hisrec?coin=USDT-TRX&limit=2&*': [
        { coin: 'USDT-TRX', network: 'TRX', amount: '10', status: 5, insertTime: 7, txId: 't1' },
      ],
    },
    returns: [{ type: 'deposit', currency: 'USDT', network: 'TRC20', amount: 10, status: 'ok', txid: 't1' }],
  },
  'the same status means something else for a withdrawal, whose amount includes the fee': {
    // Status 5 is ok for a deposit but pending here. The amount is 10 - 1 = 9.
    call: (exchange) => exchange.fetchWithdrawals('USDT'),
    dialogue: {
      'GET /api/v3/capital/withdraw/history?coin=USDT&*': [
        { id: 'w1', coin: 'USDT', amount: '10', transactionFee: '1', status: 5, applyTime: 7 },
      ],
    },
    returns: [{ type: 'withdrawal', amount: 9, fee: { cost: 1, currency: 'USDT' }, status: 'pending' }],
  },
  'deposits until a time; transfers of one coin are picked out of a whole page': {
    // The coin is no part of the transfer request, so the limit of 1 must not be sent as the size:
    // the first row is BTC, and the result would be empty. With up to 100 rows read, the USDT one
    // with id 2 is found.
    call: async (exchange) => [
      await exchange.fetchDeposits('USDT', undefined, 1000, { until: 9 }),
      await exchange.fetchTransfers('USDT', undefined, 1, { fromAccountType: 'spot', toAccountType: 'swap' }),
    ],
    dialogue: {
      'GET /api/v3/capital/deposit/hisrec?coin=USDT&limit=1000&endTime=9&*': [
        { coin: 'USDT', status: 11, insertTime: 8 },
      ],
      'GET /api/v3/capital/transfer?size=100&fromAccountType=SPOT&toAccountType=FUTURES&*': [
        { rows: ['BTC', 'USDT'].map((asset, id) => ({ tranId: id + 1, asset, timestamp: 2 - id })) },
      ],
    },
    returns: [[{ status: 'pending' }], [{ id: '2' }]],
  },
  'a transfer to the contract account, and its record': {
    call: async (exchange) => {
      const sent = await exchange.transfer('USDT', 5, 'spot', 'swap');
      // The record has other field names than the answer to a transfer; IN means from spot to
      // swap.
      return [sent, exchange.parseTransfer({ txid: '2', currency: 'USDT', type: 'IN', state: 'SUCCESS' })];
    },
    dialogue: {
      'POST /api/v3/capital/transfer?asset=USDT&amount=5&fromAccountType=SPOT&toAccountType=FUTURES&*': [
        { tranId: '1' },
      ],
    },
    returns: [
      { id: '1', amount: 5, fromAccount: 'spot', toAccount: 'swap' },
      { id: '2', fromAccount: 'spot', toAccount: 'swap', status: 'ok' },
    ],
  },
  'leverage tiers are listed or rise in steps; a market without either has one': {
    // In the stepped case a tier spans 100 contracts and adds 0.01 to the initial margin rate, so
    // the leverage is 1 / 0.01 = 100, then 1 / 0.02 = 50.
    call: async (exchange) => {
      const { [swap]: tiers } = await exchange.fetchLeverageTiers();
      // With `riskIncrVol` 0, steps would never get beyond the start, so the listed levels must be
      // used. A level begins where the one before ends: 0 to 50000, then 50000 to 17000000.
      const listed = {
        symbol: 'BTC_USDT',
        maxLeverage: 500,
        riskIncrVol: 0,
        riskLimitMode: 'CUSTOM',
        riskLimitCustom: [
          { level: 1, maxVol: 50000, mmr: 0.001, imr: 0.002, maxLeverage: 500 },
          { level: 2, maxVol: 17000000, mmr: 0.05, imr: 0.1, maxLeverage: 10 },
        ],
      };
      return [
        tiers,
        exchange.parseMarketLeverageTiers({ symbol: 'BTC_USDT', maxLeverage: 125 }),
        exchange.parseMarketLeverageTiers(listed),
      ];
    },
    dialogue: {
      'GET /api/v1/contract/detail': {
        success: true,
        data: [
          {
            symbol: 'BTC_USDT',
            quoteCoin: 'USDT',
            maxVol: 150,
            riskIncrVol: 100,
            initialMarginRate: 0.01,
            riskIncrImr: 0.01,
            maintenanceMarginRate: 0.005,
            riskIncrMmr: 0.005,
          },
        ],
      },
    },
    returns: [
      [
        { tier: 1, minNotional: 0, maxNotional: 100, maintenanceMarginRate: 0.005, maxLeverage: 100 },
        { tier: 2, minNotional: 100, maxNotional: 200, maintenanceMarginRate: 0.01, maxLeverage: 50 },
      ],
      [{ tier: 0, maxLeverage: 125 }],
      [
        { tier: 1, minNotional: 0, maxNotional: 50000, maintenanceMarginRate: 0.001, maxLeverage: 500 },
        { tier: 2, minNotional: 50000, maxNotional: 17000000, maintenanceMarginRate: 0.05, maxLeverage: 10 },
      ],
    ],
  },
  'a leverage for each side': {
    // Position type 1 is the long side and 2 the short one.
    call: (exchange) => exchange.fetchLeverage(swap),
    dialogue: {
      'GET /api/v1/private/position/leverage?symbol=BTC_USDT': {
        success: true,
        data: [
          { positionType: 1, leverage: 20, openType: 1 },
          { positionType: 2, leverage: 10, openType: 1 },
        ],
      },
    },
    returns: { marginMode: 'isolated', longLeverage: 20, shortLeverage: 10, symbol: swap },
  },
  'open positions': {
    // The request names no symbol. The contract size is not in the record either; it is that of
    // the market.
    call: (exchange) => exchange.fetchPositions([swap]),
    dialogue: {
      'GET /api/v1/private/position/open_positions': {
        success: true,
        data: [{ symbol: 'BTC_USDT', positionType: 2, openType: 1, holdVol: 3, im: 5, updateTime: 9 }],
      },
    },
    returns: [{ symbol: swap, side: 'short', marginMode: 'isolated', contracts: 3, contractSize: 1 }],
  },
  'a funding rate': {
    call: (exchange) => exchange.fetchFundingRate(swap),
    dialogue: {
      'GET /api/v1/contract/funding_rate/BTC_USDT': {
        success: true,
        data: { symbol: 'BTC_USDT', fundingRate: 0.0001, collectCycle: 8, nextSettleTime: 9 },
      },
    },
    returns: { fundingRate: 0.0001, interval: '8h', fundingTimestamp: 9, symbol: swap },
  },
});
