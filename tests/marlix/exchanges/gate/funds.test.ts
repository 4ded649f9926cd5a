/*
 * Drives the gate adapter through requests that move or account for money: withdrawals, transfers,
 * loans, deposit addresses, histories, interest and fees. A case pairs a call with a dialogue,
 * which maps request lines to canned answers, and states the expected body, headers, result or
 * error. The credentials, markets and address answer at the top are shared, and a case overrides
 * what it needs through its settings. An empty dialogue means that the adapter has to refuse
 * before it sends anything.
 */
import { vi } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  InvalidAddress,
  NotSupported,
} from '../../../../marlix/base/errors.ts';
import { gate } from '../../../../marlix/exchanges/gate/index.ts';
import { now, reply, testAdapter } from '../../harness.ts';

/**
 * The kind of account is preset, so no dialogue below has to answer the requests that would find
 * it out.
 */
const credentials = { apiKey: 'key', secret: 'secret', options: { unifiedAccount: false } };
/**
 * Both markets carry the id BTC_USDT. An answer that gives just the id fits either of them, so the
 * symbol or the settlement currency has to decide.
 */
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT', margin: true },
  { id: 'BTC_USDT', symbol: 'BTC/USDT:USDT', settleId: 'usdt' },
];
/**
 * One answer with usable and unusable entries: SOL reports a failure, and ETH has a sentence in
 * place of an address. TRX and OPETH remain, and OPETH lacks the failure flag altogether, so a
 * missing flag must not count as a failure.
 */
const addresses = {
  currency: 'USDT',
  address: 'TXYZ',
  multichain_addresses: [
    { chain: 'TRX', address: 'TXYZ', payment_id: '', obtain_failed: 0 },
    { chain: 'OPETH', address: '0xabc', payment_id: '' },
    { chain: 'SOL', address: '', obtain_failed: 1 },
    { chain: 'ETH', address: 'New address is being generated' },
  ],
};
/** Interest that was charged so many seconds ago, the newest first. */
const interestOfSeconds = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index) => ({
    currency: 'USDT',
    currency_pair: '',
    interest: String(from + index),
    create_time: now - (from + index) * 1000,
  }));

// Keys of a dialogue hold the method, path and full query, so a changed time, limit or extra
// parameter makes a request miss its answer.
testAdapter(gate, credentials, markets, {
  'a withdrawal sends all digits of its amount': {
    // The amount returned is what arrives: 1.23456789 less the fee of 1 gives 0.23456789, while
    // the body keeps the full amount. TRC20 is sent as TRX and translated back in the result.
    call: (exchange) => exchange.withdraw('USDT', 1.23456789, 'Txyz', '7', { network: 'TRC20' }),
    dialogue: {
      'POST /api/v4/withdrawals': {
        id: 'w1',
        currency: 'USDT',
        amount: '1.23456789',
        fee: '1',
        chain: 'TRX',
        status: 'REQUEST',
        timestamp: '1735787045',
      },
    },
    headers: {
      sign: '392b477fe9171aaf0ba4ecba600927308bd454ff561fd70bcc8c146425d78555a3c84f62f2db173a60d3fae1cfe8ded42102239c906f0a98fb10716376aefcbb',
    },
    body: { currency: 'USDT', address: 'Txyz', amount: '1.23456789', memo: '7', chain: 'TRX' },
    returns: {
      id: 'w1',
      type: 'withdrawal',
      amount: 0.23456789,
      fee: { cost: 1, currency: 'USDT' },
      network: 'TRC20',
      status: 'pending',
      timestamp: 1735787045000,
    },
  },
  'a network has the name under which the currency lists it': {
    // The caller says POL, but the currency has its network under MATIC, so MATIC must be sent as
    // the chain.
    call: (exchange) => exchange.withdraw('USDT', 1, '0xabc', undefined, { network: 'POL' }),
    settings: { currencies: { USDT: { id: 'USDT', code: 'USDT', networks: { MATIC: { id: 'MATIC' } } } } },
    dialogue: { 'POST /api/v4/withdrawals': { id: 'w1' } },
    body: { currency: 'USDT', address: '0xabc', amount: '1', chain: 'MATIC' },
  },
  'a withdrawal names the only chain that the coin has': {
    // No network is passed. With a single entry there is nothing to choose, and its id ETH is sent
    // rather than its key ERC20.
    call: (exchange) => exchange.withdraw('USDT', 1, '0xabc'),
    settings: { currencies: { USDT: { id: 'USDT', code: 'USDT', networks: { ERC20: { id: 'ETH' } } } } },
    dialogue: { 'POST /api/v4/withdrawals': { id: 'w1' } },
    body: { currency: 'USDT', address: '0xabc', amount: '1', chain: 'ETH' },
  },
  'what moves money is not sent again when its answer is lost, unlike other requests': {
    // A 504 leaves open whether the request was carried out, so repeating it could move the money
    // twice. With one retry allowed, the fee request shows up twice in the result and the three
    // others once.
    call: async (exchange) => {
      // The spy records each attempt, retries included, which the outcome of the calls alone would
      // not show.
      const send = vi.spyOn(exchange, 'fetch');
      // The failure is swallowed so that the next call still runs; what counts here is the number
      // of requests.
      await exchange.withdraw('USDT', 1, '0xabc').catch(() => undefined);
      await exchange.transfer('USDT', 1, 'spot', 'swap').catch(() => undefined);
      await exchange.borrowCrossMargin('USDT', 1).catch(() => undefined);
      await exchange.fetchTradingFees().catch(() => undefined);
      // Keeps the last part of each address, in the order of sending, so that one string shows
      // both order and repetition.
      return send.mock.calls.map(([url]) => url.split('/').at(-1)).join();
    },
    settings: { options: { unifiedAccount: false, maxRetriesOnFailure: 1 } },
    dialogue: {
      'POST /api/v4/withdrawals': reply({ status: 504 }),
      'POST /api/v4/wallet/transfers': reply({ status: 504 }),
      'POST /api/v4/unified/loans': reply({ status: 504 }),
      'GET /api/v4/wallet/fee': reply({ status: 504 }),
    },
    returns: 'withdrawals,transfers,loans,fee,fee',
  },
  'a withdrawal without an id does not pass for one that was sent': {
    // The answer arrived without an error but holds no id. Returning normally would look like
    // success, and a plain failure would invite a second withdrawal, hence the wording of the
    // message.
    call: (exchange) => exchange.withdraw('USDT', 1, '0xabc'),
    dialogue: { 'POST /api/v4/withdrawals': {} },
    throws: new BadResponse(
      'gate withdraw() got no withdrawal id in return. The money may be on its way: see the withdrawal history before trying again',
    ),
  },
  'nor does a transfer': {
    // Transfers are identified by tx_id, which this answer lacks, so the same caution applies to
    // them.
    call: (exchange) => exchange.transfer('USDT', 1, 'spot', 'swap'),
    dialogue: { 'POST /api/v4/wallet/transfers': {} },
    throws: new BadResponse(
      'gate transfer() got no transfer id in return. The money may be on its way: see the transfer history before trying again',
    ),
  },
  'a withdrawal to nowhere is not sent': {
    // The text contains spaces and is rejected locally, before the request is built.
    call: (exchange) => exchange.withdraw('USDT', 1, 'not an address'),
    dialogue: {},
    throws: new InvalidAddress(),
  },
  'one network without an address does not hide the others': {
    // OPTIMISM is another name for the network that the answer calls OPETH and the result OP. The
    // broken SOL and ETH entries must be skipped without spoiling the lookup.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'OPTIMISM' }),
    dialogue: { 'GET /api/v4/wallet/deposit_address?currency=USDT': addresses },
    returns: { address: '0xabc', network: 'OP', currency: 'USDT' },
  },
  'several networks need a choice': {
    // The message offers just the two networks with a usable address; naming SOL or ETH would send
    // the caller into another failure.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    dialogue: { 'GET /api/v4/wallet/deposit_address?currency=USDT': addresses },
    throws: new NotSupported(
      'gate - can not determine the default network, please pass param["network"] one from : TRC20, OP',
    ),
  },
  'a history up to a time also gets a start': {
    // The start is the end less 30 days: 1735787045 - 2592000 = 1733195045. The letter b of the
    // first id makes it a withdrawal, whose amount is 5 less the fee of 1, so 4. An id without a
    // letter still counts as a deposit, and the unknown status NEW is passed on as it came.
    call: (exchange) => exchange.fetchDeposits('USDT', undefined, 5, { until: 1735787045678 }),
    dialogue: {
      'GET /api/v4/wallet/deposits?currency=USDT&from=1733195045&limit=5&to=1735787045': [
        { id: 'b1', currency: 'USDT', amount: '-5', fee: '1', status: 'BCODE', timestamp: '1735787000' },
        { id: 'd2', currency: 'USDT', amount: '5', status: 'NEW', timestamp: '1735787001' },
        { id: 'd3', currency: 'USDT', amount: '6', status: 'DEP_CREDITED', timestamp: '1735787002' },
        { id: '210496', currency: 'USDT', amount: '7', status: 'DONE', timestamp: '1735787003' },
      ],
    },
    returns: [
      { type: 'withdrawal', amount: 4, status: 'ok' },
      { type: 'deposit', amount: 5, status: 'NEW' },
      { type: 'deposit', amount: 6, status: 'ok' },
      { type: 'deposit', amount: 7, status: 'ok' },
    ],
  },
  'a transfer to the contracts names their currency': {
    // The swap account becomes futures, which needs settle to say which of the contract accounts
    // is meant. The numeric tx_id comes back as a string.
    call: (exchange) => exchange.transfer('USDT', 0.00001, 'spot', 'swap'),
    dialogue: { 'POST /api/v4/wallet/transfers': { tx_id: 5 } },
    body: { currency: 'USDT', amount: '0.00001', from: 'spot', to: 'futures', settle: 'USDT' },
    returns: { id: '5', currency: 'USDT' },
  },
  'a transfer to a pair goes to its margin account': {
    // The funding account is called spot on the exchange. The pair is not an account name either:
    // it turns into margin plus a currency_pair.
    call: (exchange) => exchange.transfer('USDT', 1, 'funding', 'BTC/USDT'),
    dialogue: { 'POST /api/v4/wallet/transfers': { tx_id: 5 } },
    body: { currency: 'USDT', amount: '1', from: 'spot', to: 'margin', currency_pair: 'BTC_USDT' },
  },
  'margin accounts are told apart by their pair': {
    // Without a pair the target would be ambiguous, so the call fails before sending.
    call: (exchange) => exchange.transfer('USDT', 1, 'spot', 'isolated'),
    dialogue: {},
    throws: new ArgumentsRequired('gate transfer requires params["symbol"] for isolated margin transfers'),
  },
  'a contract has no account of its own': {
    // A spot pair in this place names a margin account, but a contract symbol must not be taken
    // for one, although both share the id BTC_USDT.
    call: (exchange) => exchange.transfer('USDT', 1, 'spot', 'BTC/USDT:USDT'),
    dialogue: {},
    throws: new BadRequest(),
  },
  'a cross loan is one of the unified account, whatever kind of account there is': {
    // The preset says that the account is not unified, yet the loan still goes to the unified
    // path. The currency of the result comes from the call, as the answer has none.
    call: (exchange) => exchange.borrowCrossMargin('USDT', 0.5),
    dialogue: { 'POST /api/v4/unified/loans': '' },
    body: { currency: 'USDT', amount: '0.5', type: 'borrow' },
    returns: { currency: 'USDT' },
  },
  'interest of an isolated pair': {
    // The start is cut to whole seconds, 1735787045678 becoming 1735787045, while the record's own
    // time is already in milliseconds.
    call: (exchange) =>
      exchange.fetchBorrowInterest('USDT', 'BTC/USDT', 1735787045678, undefined, { marginMode: 'isolated' }),
    dialogue: {
      'GET /api/v4/margin/uni/interest_records?currency_pair=BTC_USDT&currency=USDT&from=1735787045': [
        { currency: 'USDT', currency_pair: 'BTC_USDT', interest: '0.1', create_time: 1735787046000 },
      ],
    },
    returns: [{ symbol: 'BTC/USDT', marginMode: 'isolated', interest: 0.1 }],
  },
  'a history of interest goes on behind a full page; what belongs to no pair is that of cross margin': {
    // The first page has 100 records, its limit, so older ones may exist. The next ends at
    // 1735786947, just after the oldest known record of 99 seconds ago, which therefore comes
    // twice and must count once: 100 + 4 - 1 = 103. The request around the newest second adds
    // nothing new. Oldest first, the list starts with the record of 102 seconds ago.
    call: async (exchange) => {
      const query = { paginate: true };
      const records = await exchange.fetchBorrowInterest('USDT', undefined, now - 200_000, undefined, query);
      return [records.length, records[0]];
    },
    dialogue: {
      'GET /api/v4/unified/interest_records?currency=USDT&from=1735786844&limit=100&to=1735787045':
        interestOfSeconds(0, 100),
      'GET /api/v4/unified/interest_records?currency=USDT&from=1735786844&limit=100&to=1735786947':
        interestOfSeconds(99, 103),
      'GET /api/v4/unified/interest_records?currency=USDT&from=1735787044&limit=100&to=1735787045':
        interestOfSeconds(0, 2),
    },
    returns: [103, { marginMode: 'cross', symbol: undefined, interest: 102 }],
  },
  'contracts have fees of their own, and the own token a discount': {
    // With gt_discount set, the spot maker fee is 0.0015 instead of 0.002; the contract takes its
    // 0.0002 from the futures field.
    call: (exchange) => exchange.fetchTradingFees(),
    dialogue: {
      'GET /api/v4/wallet/fee': {
        gt_discount: true,
        maker_fee: '0.002',
        gt_maker_fee: '0.0015',
        futures_maker_fee: '0.0002',
      },
    },
    returns: { 'BTC/USDT': { maker: 0.0015 }, 'BTC/USDT:USDT': { maker: 0.0002 } },
  },
  'withdrawal fees by network': {
    // The answer lists other currencies too, so the entry has to be picked by its code. A fixed
    // fee above zero wins over a percentage: TRX costs 1, not 0.5%. SOL has a fixed fee of 0 and
    // ETH none, so their percentages count, as fractions: 0.5% is 0.005 and 2% is 0.02.
    call: (exchange) => exchange.fetchDepositWithdrawFee('USDT'),
    dialogue: {
      'GET /api/v4/wallet/withdraw_status': [
        { currency: 'BTC', withdraw_fix: '0.1' },
        {
          currency: 'USDT',
          deposit: '0',
          withdraw_fix: '2',
          withdraw_fix_on_chains: { TRX: '1', OPETH: '0.5', SOL: '0' },
          withdraw_percent_on_chains: { TRX: '0.5%', OPETH: '0%', SOL: '0.5%', ETH: '2%', GTEVM: '0%' },
        },
      ],
    },
    returns: {
      withdraw: { fee: 2, percentage: false },
      networks: {
        TRC20: { withdraw: { fee: 1, percentage: false } },
        OP: { withdraw: { fee: 0.5 } },
        SOL: { withdraw: { fee: 0.005, percentage: true } },
        ERC20: { withdraw: { fee: 0.02, percentage: true } },
      },
    },
  },
});
