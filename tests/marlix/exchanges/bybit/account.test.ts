import { generateKeyPairSync, sign } from 'node:crypto';
import { vi } from 'vitest';
import {
  AuthenticationError,
  BadRequest,
  BadResponse,
  ExchangeError,
  InvalidAddress,
  NotSupported,
  PermissionDenied,
  RateLimitExceeded,
} from '../../../../marlix/base/errors.ts';
import { bybit } from '../../../../marlix/exchanges/bybit/index.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';
import { answer, classic, credentials, listed, markets, unified } from './fixtures.ts';

const address = '0x52908400098527886E0F7030069857D2E4169EE7';
const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 1024 });
const pem = privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();

const asTheApp = { options: { fetchMarkets: ['spot', 'linear'] } };
const loading = {
  'GET /v5/asset/coin/query-info': answer({
    rows: [{ coin: 'USDC', name: 'USDC', chains: [{ chain: 'BASE', chainWithdraw: '1', minAccuracy: '4' }] }],
  }),
  'GET /v5/market/instruments-info?category=spot': listed(),
  'GET /v5/market/instruments-info?category=linear&limit=1000': listed(),
  'GET /v5/market/instruments-info?category=linear&limit=1000&status=PreLaunch': listed(),
};
const accountKind = (uta: number) => ({
  'GET /v5/user/query-api': answer({ unified: 0, uta }),
  'GET /v5/account/info': answer({ unifiedMarginStatus: 6 }),
});

testAdapter(bybit, credentials, undefined, {
  'the card top-up withdraws what it names, from either account, over the network it names': {
    settings: asTheApp,
    call: (exchange) =>
      exchange.withdraw('USDC', 255.2, address, undefined, {
        network: 'BASE',
        accountType: 'FUND,UTA',
        forceChain: 1,
      }),
    dialogue: {
      ...loading,
      ...accountKind(1),
      'POST /v5/asset/withdraw/create': reply({
        body: answer({ id: '10197' }),
        expects: {
          body: `{"coin":"USDC","amount":"255.2","address":"${address}","timestamp":${now},"accountType":"FUND,UTA","chain":"BASE","forceChain":1}`,
          headers: {
            'content-type': 'application/json',
            'x-bapi-api-key': 'key',
            'x-bapi-timestamp': String(now),
            'x-bapi-recv-window': '5000',
            'x-bapi-sign': 'cb02bdadc20757700e221f64ba1a674a08ab8d0a26ff81b1400ff3cc952086b9',
            referer: 'MARLIX',
          },
        },
      }),
    },
    returns: { id: '10197', type: 'withdrawal', currency: 'USDC', status: undefined },
  },
  'the balance of a unified account; two ids of one currency are added up': {
    settings: asTheApp,
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...loading,
      ...accountKind(1),
      'GET /v5/account/wallet-balance?accountType=UNIFIED': listed({
        accountType: 'UNIFIED',
        coin: [
          {
            coin: 'BTC',
            walletBalance: '2',
            availableToWithdraw: '1.5',
            borrowAmount: '3',
            accruedInterest: '0.5',
          },
          { coin: 'XBT', walletBalance: '1', availableToWithdraw: '1' },
          { coin: 'USDC', walletBalance: '100', availableToWithdraw: '', locked: '5', bonus: '2' },
          // What contracts have lost is borrowed, too, but the balance lacks it already.
          { coin: 'USDT', walletBalance: '-50', borrowAmount: '50', spotBorrow: '0', accruedInterest: '0.1' },
        ],
      }),
    },
    returns: {
      BTC: { free: 2.5, used: 0.5, total: 3, debt: 3.5 },
      USDC: { free: 93, used: 7, total: 100 },
      debt: { BTC: 3.5, USDT: 0.1 },
    },
  },
  'a classic account keeps its contracts apart': {
    settings: asTheApp,
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...loading,
      ...accountKind(0),
      'GET /v5/account/wallet-balance?accountType=CONTRACT': listed({
        accountType: 'CONTRACT',
        coin: [{ coin: 'USDT', walletBalance: '100', availableToWithdraw: '90' }],
      }),
    },
    returns: { USDT: { free: 90, used: 10, total: 100 } },
  },
});

const nameOf = (error: Error) => error.name;
const withdrawal = (exchange: bybit, params = {}) =>
  exchange.withdraw('USDT', 0.0000001, address, { tag: '7' }, params);

testAdapter(bybit, { ...credentials, ...unified }, markets, {
  'an empty query is signed too': {
    call: (exchange) => exchange.privateGetV5AccountInfo(),
    dialogue: { 'GET /v5/account/info': answer({}) },
    headers: {
      'x-bapi-sign': 'd4af0905c2ebf039f6e2a94ce5e2fb972385b5df50e8ecf794bf5a2f23cdb4f5',
    },
  },
  'a private key signs instead of a secret': {
    settings: { secret: pem },
    call: (exchange) => exchange.privateGetV5OrderRealtime({ cursor: 'a%3D1', orderLinkId: 'a&b c' }),
    dialogue: { 'GET /v5/order/realtime?cursor=a%3D1&orderLinkId=a%26b%20c': listed() },
    headers: {
      'x-bapi-sign': sign(
        'sha256',
        Buffer.from(`${now}key5000cursor=a%3D1&orderLinkId=a%26b%20c`),
        privateKey,
      ).toString('base64'),
    },
  },
  'an unreadable private key is refused before anything is sent': {
    settings: { secret: '-----BEGIN PRIVATE KEY-----\nMIIB\n-----END PRIVATE KEY-----' },
    call: (exchange) => exchange.privateGetV5AccountInfo(),
    dialogue: {},
    throws: new AuthenticationError(),
  },
  'the oldest endpoints take their login among the fields, in order of their names': {
    call: (exchange) => exchange.privateGetV2PrivateWalletFundRecords({ symbol: 'BTCUSDT' }),
    dialogue: {
      [`GET /v2/private/wallet/fund/records?api_key=key&recv_window=5000&symbol=BTCUSDT&timestamp=${now}&sign=dd03d49569e834cc8748ec16512a10e556f7ce2d5aab4b0fdd11a57b1842ff0b`]:
        answer({}),
    },
  },

  'a withdrawal without further wishes': {
    call: (exchange) => withdrawal(exchange),
    dialogue: { 'POST /v5/asset/withdraw/create': answer({ id: '1' }) },
    body: { coin: 'USDT', amount: '0.0000001', address, timestamp: now, accountType: 'UTA', tag: '7' },
  },
  'the only network of a coin needs no choice, and a user of the exchange is on none': {
    call: async (exchange) => {
      exchange.currencies.USDT!.networks = { TRC20: { id: 'TRX', network: 'TRC20' } } as any;
      await withdrawal(exchange);
      await withdrawal(exchange, { forceChain: 2 });
    },
    dialogue: {
      'POST /v5/asset/withdraw/create': inTurn(
        reply({ body: answer({ id: '1' }), expects: { body: /"chain":"TRX"/ } }),
        reply({ body: answer({ id: '2' }), expects: { body: /^(?!.*"chain")/ } }),
      ),
    },
  },
  'a withdrawal from a classic account over a network of another name': {
    settings: classic,
    call: (exchange) => withdrawal(exchange, { network: 'ERC20' }),
    dialogue: { 'POST /v5/asset/withdraw/create': answer({ id: '1' }) },
    body: {
      coin: 'USDT',
      amount: '0.0000001',
      address,
      timestamp: now,
      accountType: 'SPOT',
      tag: '7',
      chain: 'ETH',
    },
  },
  'a withdrawal that is answered by a page may have been sent': {
    call: withdrawal,
    dialogue: { 'POST /v5/asset/withdraw/create': reply({ body: '<html>insufficient balance</html>' }) },
    throws: new BadResponse(
      'bybit got a page instead of an answer. The request may have been carried out: POST https://api.bybit.com/v5/asset/withdraw/create 200 <html>insufficient balance</html>',
    ),
  },
  'and so may one without an id': {
    call: withdrawal,
    dialogue: { 'POST /v5/asset/withdraw/create': answer({}) },
    throws: new BadResponse(
      'bybit withdraw() got no withdrawal id in return. The money may be on its way: see the withdrawal history before trying again',
    ),
  },
  'a withdrawal without an answer is not repeated, even where other requests are': {
    settings: { options: { ...unified.options, maxRetriesOnFailure: 3 } },
    call: async (exchange) => {
      const sending = vi.spyOn(exchange, 'fetch');
      await withdrawal(exchange).catch(() => {});
      return sending.mock.calls.length;
    },
    dialogue: { 'POST /v5/asset/withdraw/create': reply({ status: 504 }) },
    returns: 1,
  },
  'nothing is withdrawn to no address': {
    call: (exchange) => exchange.withdraw('USDT', 1, ' '),
    dialogue: {},
    throws: new InvalidAddress(),
  },
  'an address that the user has not entered at the exchange': {
    call: withdrawal,
    dialogue: {
      'POST /v5/asset/withdraw/create': {
        retCode: 131002,
        retMsg: 'Withdraw address chain or destination tag are not equal',
      },
    },
    throws: new BadRequest(
      'bybit {"retCode":131002,"retMsg":"Withdraw address chain or destination tag are not equal"}; You might also need to ensure the address is whitelisted',
    ),
  },
  'a withdrawal may have been sent where the exchange names its own failure, and none where it names a reason':
    {
      call: async (exchange) => {
        const failures = [];
        for (let sent = 0; sent < 4; sent++) failures.push(await withdrawal(exchange).catch(nameOf));
        return failures;
      },
      dialogue: {
        'POST /v5/asset/withdraw/create': inTurn(
          { retCode: 131001, retMsg: 'openapi svc error' },
          { retCode: 131201, retMsg: '' },
          { retCode: 131230, retMsg: 'Please try again later' },
          { retCode: 131001, retMsg: 'openapi svc error: the amount exceeds your available balance' },
        ),
      },
      returns: ['ExchangeNotAvailable', 'ExchangeNotAvailable', 'ExchangeNotAvailable', 'InsufficientFunds'],
    },
  'a key without the needed permissions learns which ones': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v5/account/wallet-balance?accountType=UNIFIED': { retCode: 10005 } },
    throws: new PermissionDenied(
      'bybit private api uses /user/v3/private/query-api to check if you have a unified account. The API key of user id must own one of permissions: "Account Transfer", "Subaccount Transfer", "Withdrawal" {"retCode":10005}',
    ),
  },
  'the words of an answer count before its code, and an unknown code is still an error': {
    call: async (exchange) => {
      const failures = [
        await exchange.fetchTime().catch((error: unknown) => error),
        await exchange.privateGetV5AccountInfo().catch((error: unknown) => error),
        await exchange.privatePostV5PositionSwitchIsolated(),
      ];
      return failures.map((failure) => (failure as Error).constructor.name);
    },
    dialogue: {
      'GET /v5/market/time': { retCode: 10001, retMsg: 'invalid api_key' },
      'GET /v5/account/info': { retCode: 99999 },
      'POST /v5/position/switch-isolated': { retCode: 30084 },
    },
    returns: [AuthenticationError.name, ExchangeError.name, 'Object'],
  },
  'a blocked request is a matter of too many': {
    call: (exchange) => exchange.fetchTime(),
    dialogue: { 'GET /v5/market/time': reply({ status: 403, body: '<html>' }) },
    throws: new RateLimitExceeded(),
  },

  'the account that holds the money for withdrawals': {
    call: (exchange) => exchange.fetchBalance({ type: 'funding' }),
    dialogue: {
      'GET /v5/asset/transfer/query-account-coins-balance?accountType=FUND': answer({
        balance: [{ coin: 'USDC', walletBalance: '600', transferBalance: '500' }],
      }),
    },
    returns: { USDC: { free: 500, used: 100, total: 600 } },
  },
  'no other account passes for the main one': {
    call: (exchange) => exchange.fetchBalance({ type: 'earn' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a deposit address on the own chain of its coin': {
    call: (exchange) => exchange.fetchDepositAddress('BTC', { network: 'BTC' }),
    dialogue: {
      'GET /v5/asset/deposit/query-address?coin=BTC': answer({
        coin: 'BTC',
        chains: [{ chain: 'BTC', addressDeposit: 'bc1q', tagDeposit: '' }],
      }),
    },
    returns: { currency: 'BTC', network: 'BTC', address: 'bc1q' },
  },
  'never an address of another network': {
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'SOL' }),
    dialogue: {
      'GET /v5/asset/deposit/query-address?coin=USDT': answer({
        coin: 'USDT',
        chains: [{ chain: 'TRX', addressDeposit: 'TXyz' }],
      }),
    },
    throws: new NotSupported('bybit - SOL network was not found for USDT, use one of TRC20'),
  },
  'a transfer that still waits does not count as done': {
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'funding', { transferId: 't1' }),
    dialogue: {
      'POST /v5/asset/transfer/inter-transfer': answer({ transferId: 't1', status: 'STATUS_UNKNOWN' }),
    },
    body: { transferId: 't1', fromAccountType: 'UNIFIED', toAccountType: 'FUND', coin: 'USDT', amount: '5' },
    returns: { id: 't1', amount: 5, fromAccount: 'spot', toAccount: 'funding', status: 'STATUS_UNKNOWN' },
  },
  'a transfer of all that is there is not rounded up': {
    call: (exchange) => exchange.transfer('BTC', 0.123456789, 'spot', 'funding', { transferId: 't1' }),
    dialogue: { 'POST /v5/asset/transfer/inter-transfer': answer({ transferId: 't1' }) },
    body: /"amount":"0.12345678"/,
    returns: { amount: 0.12345678 },
  },
  'a transfer without an id does not pass for one that was made': {
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'funding'),
    dialogue: { 'POST /v5/asset/transfer/inter-transfer': answer({}) },
    throws: new BadResponse(),
  },
  'the ledger of a classic account begins with a day and tells the balance before': {
    settings: classic,
    call: (exchange) => exchange.fetchLedger('USDT', 1700000000000),
    dialogue: {
      'GET /v5/account/contract-transaction-log?coin=USDT&start_date=2023-11-14&limit=50': listed({
        coin: 'USDT',
        type: 'Commission',
        amount: '-5',
        wallet_balance: '95',
        exec_time: '2023-11-15T00:00:00Z',
      }),
    },
    returns: [{ type: 'fee', direction: 'out', amount: 5, before: 100, after: 95 }],
  },
  'but its whole history is read by times': {
    settings: classic,
    call: (exchange) =>
      exchange.fetchLedger('USDT', 1700000000000, undefined, { paginate: true, until: 1700000001000 }),
    dialogue: {
      'GET /v5/account/contract-transaction-log?currency=USDT&startTime=1699999999999&limit=50&endTime=1700000001001':
        listed(
          { id: '2', currency: 'USDT', transactionTime: '1700000000500', change: '1', cashBalance: '2' },
          { id: '1', currency: 'USDT', transactionTime: '1700000000000', change: '1', cashBalance: '1' },
        ),
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'a history of several pages': {
    call: (exchange) => exchange.fetchWithdrawals('USDT', undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /v5/asset/withdraw/query-record?coin=USDT&limit=50&withdrawType=2': answer({
        rows: [
          { withdrawId: '3', coin: 'USDT', status: 'Pending', createTime: '3', withdrawFee: '1' },
          { withdrawId: '2', coin: 'USDT', status: 'success', createTime: '2' },
        ],
        nextPageCursor: 'a%3D2',
      }),
      'GET /v5/asset/withdraw/query-record?coin=USDT&limit=50&withdrawType=2&cursor=a%3D2': answer({
        rows: [{ withdrawId: '1', coin: 'USDT', status: 4, createTime: '1' }],
        nextPageCursor: '',
      }),
    },
    returns: [
      { id: '3', type: 'withdrawal', status: 'pending', fee: { cost: 1, currency: 'USDT' } },
      { id: '2', status: 'ok' },
      { id: '1', status: 'failed' },
    ],
  },
  'a withdrawal that costs a share is not free; where it costs a fixed sum too, this is told': {
    call: async (exchange) => (await exchange.fetchDepositWithdrawFees()).USDT!.networks,
    dialogue: {
      'GET /v5/asset/coin/query-info': answer({
        rows: [
          {
            coin: 'USDT',
            chains: [
              { chain: 'ETH', withdrawFee: '0', withdrawPercentageFee: '0.022' },
              { chain: 'TRX', withdrawFee: '1', withdrawPercentageFee: '0.022' },
              { chain: 'BSC', withdrawFee: '0', withdrawPercentageFee: '0' },
            ],
          },
        ],
      }),
    },
    returns: {
      ERC20: { withdraw: { fee: 0.022, percentage: true } },
      TRC20: { withdraw: { fee: 1, percentage: false } },
      BEP20: { withdraw: { fee: 0, percentage: false } },
    },
  },
  'deposits that are on their way': {
    call: async (exchange) => (await exchange.fetchDeposits()).map(({ status }) => status),
    dialogue: {
      'GET /v5/asset/deposit/query-record': answer({
        rows: [0, 1, 2, 3].map((status) => ({ id: status, coin: 'USDT', status, successAt: '1' })),
      }),
    },
    returns: ['pending', 'pending', 'pending', 'ok'],
  },
});
