/*
 * Runs the Binance adapter's account calls (balances, transfers, conversions, interest, margin,
 * positions, liquidations and fees) against scripted requests and replies. Each case pairs a call
 * with a dialogue keyed by method, path and query, so a wrong endpoint, time range or page size
 * shows up as well as a wrongly read reply. Results are compared with objects that name just the
 * fields the case is about, or with an expected error. The small records and builders at the top
 * are spread into several replies, so a changed number there shifts the expected values of every
 * case that uses it. Where one endpoint is called repeatedly with different answers, the order of
 * the calls must match the order of the replies.
 */
import { BadRequest, BadResponse, ExchangeError, NotSupported } from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { binance } from '../../../../marlix/exchanges/binance/index.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';
import { credentials, inverse, linear, markets, option, signed, signedBody, spot } from './samples.ts';

/**
 * Read through several wallets, which add it up differently. With margin the total is 1 + 2 = 3
 * and the debt 0.1 + 0.2 = 0.3; in the funding wallet the locked 2 is just one part of what is
 * used.
 */
const loaned = { asset: 'BTC', free: '1', locked: '2', borrowed: '0.1', interest: '0.2' };

/**
 * Answers one transfer and ties it to the body it expects. The amount 1 of the call has to arrive
 * as the string '1'; the given fields add the type and any symbols that distinguish the transfer.
 */
const transferred = (fields: Dict) =>
  reply({ expects: { body: signedBody({ asset: 'USDT', amount: '1', ...fields }) }, body: { tranId: 1 } });

const DAY = 86_400_000;
/** The first digits of a time so many days ago: a range may begin a moment earlier. */
const daysAgo = (days: number) => String(now - days * DAY).slice(0, 8);
/**
 * Both times are cut to their first 8 digits and followed by a wildcard. In a time of 13 digits
 * this leaves 100 seconds of play, enough for a bound that is shifted a little but not for a range
 * that is wrong by a day.
 */
const dustLog = (from: number, to: number) =>
  `GET /sapi/v1/asset/dribblet?*startTime=${daysAgo(from)}*&endTime=${daysAgo(to)}*`;
/**
 * The single entry differs between replies by its time alone, so the timestamps in the result tell
 * which range each entry came from.
 */
const dust = (days: number) => ({
  total: 1,
  userAssetDribblets: [
    { userAssetDribbletDetails: [{ fromAsset: 'USDT', amount: '1', operateTime: now - days * DAY }] },
  ],
});

/**
 * The expected query is one millisecond wider at both ends than the range that was asked for: it
 * starts at start - 1 and ends at 75 days ago + 1. The end is fixed here, so callers have to pass
 * that same `until`.
 */
const interestSince = (start: number) =>
  `asset=USDT&startTime=${start - 1}&size=100&endTime=${now - 75 * DAY + 1}`;

/**
 * The names of the floor fields are parameters because the two sides of the futures spell them
 * differently, and one reply may even mix two spellings. The rates step from 0.4 % to 0.5 % at
 * 50000, and a value of exactly 50000 already belongs to the second step.
 */
const brackets = (symbol: string, floor: string, nextFloor = floor) => [
  {
    symbol,
    brackets: [
      { [floor]: 0, maintMarginRatio: 0.004 },
      { [nextFloor]: 50000, maintMarginRatio: 0.005 },
    ],
  },
];

/**
 * One coin sold at 50000, with a leverage of 3. The negative amount marks the side even where
 * positionSide is BOTH, and the negative notional must not make the margin figures negative.
 */
const short = {
  symbol: 'BTCUSDT',
  positionAmt: '-1',
  entryPrice: '50000',
  notional: '-50000',
  leverage: '3',
};
/**
 * Ten contracts of 100 USD are 1000 USD, which at 50000 make the notional value of 0.02 BTC. Cases
 * that change the price or drop the notional value have to keep this relation in mind.
 */
const long = { symbol: 'BTCUSD_PERP', positionAmt: '10', entryPrice: '50000', notionalValue: '0.02' };

const heldOption = { symbol: 'BTC-250328-60000-C', side: 'SHORT', quantity: '-2' };

/**
 * Two units at 90 are worth 180. The linear reply repeats that product in cumQuote, while the
 * inverse one gives coins in cumBase, from which the quote value is worked out with the same
 * price.
 */
const forced = { avgPrice: '90', executedQty: '2' };

/**
 * Spread into the USDT entry of the portfolio balance, and read when the spot type is asked. The
 * debt is 6 + 0.5 = 6.5, and the expected total of 13 equals the wallet's 12 plus the unrealized
 * profit of 1 in that entry.
 */
const owed = { totalWalletBalance: '12', crossMarginBorrowed: '6', crossMarginInterest: '0.5' };

testAdapter(binance, credentials, markets, {
  'conversions of one currency that have not failed are picked out of all, and no page is longer than the exchange gives':
    {
      // The limit of 1 must not reach the conversion request: the currency is filtered after the
      // reply, so a page of one record could hold another currency and leave nothing. Of the three
      // records, order 2 falls out by its currency and order 3 by its status. The 5000 funding
      // rates are lowered to a page of 1000.
      call: async (exchange) => [
        ...(await exchange.fetchConvertTradeHistory('BTC', undefined, 1)),
        ...(await exchange.fetchFundingRateHistory('BTC/USDT:USDT', undefined, 5000)),
      ],
      dialogue: {
        'GET /sapi/v1/convert/tradeFlow?*&limit=1000&*': {
          list: [
            { orderId: 1, fromAsset: 'BTC', toAsset: 'USDT', createTime: 1, orderStatus: 'PROCESS' },
            { orderId: 2, fromAsset: 'ETH', toAsset: 'USDT', createTime: 2, orderStatus: 'SUCCESS' },
            { orderId: 3, fromAsset: 'BTC', toAsset: 'USDT', createTime: 3, orderStatus: 'FAIL' },
          ],
        },
        'GET /fapi/v1/fundingRate?symbol=BTCUSDT&limit=1000': [],
      },
      returns: [{ id: '1' }],
    },
  'without a start, a history is counted from its end': {
    call: async (exchange) => {
      // The start is derived as 30 days, or 2592000000 ms, before the end: 1500000000000 -
      // 2592000000 = 1497408000000.
      await exchange.fetchConvertTradeHistory(undefined, undefined, undefined, { until: 1_500_000_000_000 });
      // Deposits reach back 90 days less one millisecond, hence the start that ends in 001.
      // Counting both ends, the range is then exactly 90 days long.
      await exchange.fetchDeposits('USDT', undefined, undefined, { until: 1_500_000_000_000 });
    },
    dialogue: {
      [signed('GET /sapi/v1/convert/tradeFlow', 'startTime=1497408000000&endTime=1500000000000')]: {},
      [signed(
        'GET /sapi/v1/capital/deposit/hisrec',
        'coin=USDT&startTime=1492224000001&endTime=1500000000000',
      )]: [],
    },
  },
  'with a start, the oldest withdrawals from then on are picked out of a whole page': {
    // Months count from 0 in Date.UTC, so 8 is September and both records lie after the start. The
    // reply has the newest first, and the limit of 1 must take the older one, so the entries have
    // to be sorted before they are cut. The request therefore asks for 1000 and not for 1.
    call: (exchange) => exchange.fetchWithdrawals('USDT', Date.UTC(2019, 8, 1), 1),
    dialogue: {
      'GET /sapi/v1/capital/withdraw/history?*&limit=1000&*': [
        { id: 'new', coin: 'USDT', applyTime: '2019-10-12 11:12:02' },
        { id: 'old', coin: 'USDT', applyTime: '2019-09-24 12:43:45' },
      ],
    },
    returns: [{ id: 'old' }],
  },
  'each balance is read as the account that was asked, whatever the margin mode of the options': {
    settings: { options: { defaultMarginMode: 'isolated' } },
    // The default mode is isolated, yet just the first call may end at the isolated account. The
    // delivery total of 4 is taken from marginBalance, not added up from 1 + 2. Under portfolio
    // margin a profit raises the total alone (5 + 1 = 6, free stays 5), a loss lowers both (5 - 1
    // = 4, used 0), and an empty profit counts as none.
    call: async (exchange) => [
      await exchange.fetchBalance({ symbols: [spot] }),
      await exchange.fetchBalance({ marginMode: 'cross' }),
      await exchange.fetchBalance({ type: 'delivery' }),
      await exchange.fetchBalance({ type: 'future', portfolioMargin: true }),
      await exchange.fetchBalance({ type: 'spot', papi: true }),
    ],
    dialogue: {
      [signed('GET /sapi/v1/margin/isolated/account', 'symbols=BTCUSDT')]: {
        assets: [{ symbol: 'BTCUSDT', baseAsset: loaned }],
      },
      [signed('GET /sapi/v1/margin/account')]: { userAssets: [loaned] },
      [signed('GET /dapi/v1/account')]: {
        assets: [{ asset: 'BTC', availableBalance: '1', initialMargin: '2', marginBalance: '4' }],
      },
      [signed('GET /papi/v1/balance')]: [
        { ...owed, asset: 'USDT', umWalletBalance: '5', umUnrealizedPNL: '1' },
        { asset: 'BTC', umWalletBalance: '5', umUnrealizedPNL: '-1' },
        { asset: 'ETH', umWalletBalance: '5', umUnrealizedPNL: '' },
      ],
    },
    returns: [
      { [spot]: { BTC: { total: 3, debt: 0.3 } } },
      { total: { BTC: 3 }, debt: { BTC: 0.3 } },
      { BTC: { free: 1, used: 2, total: 4 } },
      { free: { USDT: 5, BTC: 4, ETH: 5 }, used: { BTC: 0 }, total: { USDT: 6, BTC: 4, ETH: 5 } },
      { USDT: { total: 13, debt: 6.5 } },
    ],
  },
  'each wallet has its own names for amounts; that of spot also answers for a type without an account': {
    // In the funding wallet the used amount is 2 locked + 3 frozen + 4 being withdrawn = 9, and
    // with the free 1 the total is 10. A savings position gives one amount, which counts as used
    // with nothing free. The spot reply's updateTime becomes the timestamp of the balance.
    call: async (exchange) => [
      await exchange.fetchBalance({ type: 'main' }),
      await exchange.fetchBalance({ type: 'funding' }),
      await exchange.fetchBalance({ type: 'savings' }),
      await exchange.fetchBalance({ type: 'option', subType: 'linear' }),
    ],
    dialogue: {
      [signed('GET /api/v3/account')]: { updateTime: 5, balances: [loaned] },
      'POST /sapi/v1/asset/get-funding-asset': [{ ...loaned, freeze: '3', withdrawing: '4' }],
      [signed('GET /sapi/v1/simple-earn/flexible/position', 'size=100')]: {
        rows: [{ asset: 'BTC', totalAmount: '5' }],
      },
      [signed('GET /eapi/v1/marginAccount')]: {
        asset: [{ asset: 'USDT', available: '7', initialMargin: '3', marginBalance: '10' }],
      },
    },
    returns: [
      { timestamp: 5, BTC: { free: 1, used: 2 } },
      { BTC: { used: 9, total: 10 } },
      { BTC: { free: 0, used: 5, total: 5 } },
      { USDT: { free: 7, used: 3, total: 10 } },
    ],
  },
  'an account that does not exist is not that of spot': {
    // The dialogue is empty, so the unknown type has to be refused before a request is made,
    // rather than quietly answered with the spot balance.
    call: (exchange) => exchange.fetchBalance({ type: 'earn' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a history of small remains is read by ranges of 90 days, and one request asks for no more': {
    settings: { currencies: { BNB: { id: 'BNB', code: 'BNB' } } },
    // From 200 to 50 days ago are 150 days, which split into 200 to 110 and 110 to 50. The second
    // call does not paginate and has no end, so it stops after its first 90 days and finds the
    // entry of day 150 again. That is why the first range needs two replies and the second one.
    call: async (exchange) => {
      const whole = { paginate: true, until: now - 50 * DAY };
      return [
        ...(await exchange.fetchMyDustTrades(undefined, now - 200 * DAY, undefined, whole)),
        ...(await exchange.fetchMyDustTrades(undefined, now - 200 * DAY)),
      ];
    },
    dialogue: {
      [dustLog(200, 110)]: inTurn(dust(150), dust(150)),
      [dustLog(110, 50)]: dust(60),
    },
    returns: [150, 60, 150].map((days) => ({ timestamp: now - days * DAY })),
  },
  'small remains may be turned into other coins than BNB': {
    // The coin that was given up is the base and the target the quote, which makes the trade a
    // sale of BTC for USDT. The service charge is reported as a fee in the target coin and leaves
    // the cost at 50.
    call: (exchange) => exchange.fetchMyDustTrades(),
    dialogue: {
      [signed('GET /sapi/v1/asset/dribblet')]: {
        total: 1,
        userAssetDribblets: [
          {
            userAssetDribbletDetails: [
              {
                fromAsset: 'BTC',
                targetAsset: 'USDT',
                amount: '0.001',
                transferedAmount: '50',
                serviceChargeAmount: '1',
              },
            ],
          },
        ],
      },
    },
    returns: [{ symbol: spot, side: 'sell', amount: 0.001, cost: 50, fee: { cost: 1, currency: 'USDT' } }],
  },
  'whole histories of interest begin 90 days ago, but not under portfolio margin': {
    // Both calls ask from 100 days ago. The margin endpoint's start is moved up to 90 days ago
    // plus 60000 ms, one minute inside the limit, while the portfolio endpoint keeps the full 100
    // days. Each range is expected to fit into one request.
    call: async (exchange) => {
      const whole = { paginate: true, until: now - 75 * DAY };
      const since = now - 100 * DAY;
      await exchange.fetchBorrowInterest('USDT', undefined, since, undefined, whole);
      const portfolio = { ...whole, portfolioMargin: true };
      await exchange.fetchBorrowInterest('USDT', undefined, since, undefined, portfolio);
    },
    dialogue: {
      [signed('GET /sapi/v1/margin/interestHistory', interestSince(now - 90 * DAY + 60_000))]: { rows: [] },
      [signed('GET /papi/v1/margin/marginInterestHistory', interestSince(now - 100 * DAY))]: { rows: [] },
    },
  },
  'transfers spell isolated margin in two ways': {
    // A market symbol in place of an account means the isolated wallet of that pair. It is spelled
    // ISOLATEDMARGIN there, but ISOLATED_MARGIN when the account is named 'isolated' and the pair
    // comes in the params. The symbol goes into fromSymbol or toSymbol by its side of the
    // transfer.
    call: async (exchange) => {
      await exchange.transfer('USDT', 1, 'spot', 'future');
      await exchange.transfer('USDT', 1, 'isolated', 'spot', { symbol: spot });
      await exchange.transfer('USDT', 1, 'margin', spot);
      await exchange.transfer('USDT', 1, spot, 'ETH/USDT');
      // This refusal has to come last, since the error ends the call and the transfers after it
      // would go untested. It has no reply among the four above, because the pair of accounts is
      // rejected without a request.
      await exchange.transfer('USDT', 1, 'future', spot);
    },
    dialogue: {
      'POST /sapi/v1/asset/transfer': inTurn(
        transferred({ type: 'MAIN_UMFUTURE' }),
        transferred({ type: 'ISOLATED_MARGIN_MAIN', fromSymbol: 'BTCUSDT' }),
        transferred({ type: 'MARGIN_ISOLATEDMARGIN', toSymbol: 'BTCUSDT' }),
        transferred({ type: 'ISOLATEDMARGIN_ISOLATEDMARGIN', fromSymbol: 'BTCUSDT', toSymbol: 'ETHUSDT' }),
      ),
    },
    throws: new BadRequest('binance transfer () does not allow transfers between future and BTC/USDT'),
  },
  'a deposit address carries the network that was asked for, else the one that its link tells': {
    // The two networks share one contract link, so the link alone cannot tell them apart. When
    // BEP20 is asked for, it is sent by its id BSC and returned as asked; without a request for
    // one, the case expects OPBNB, the later entry. An empty tag becomes undefined.
    call: async (exchange) => {
      const network = { limits: {}, info: { contractAddressUrl: 'https://scan.test/token/' } };
      exchange.currency('USDT').networks = { BEP20: network, OPBNB: network };
      return [
        await exchange.fetchDepositAddress('USDT', { network: 'BEP20' }),
        await exchange.fetchDepositAddress('USDT'),
      ];
    },
    dialogue: {
      [signed('GET /sapi/v1/capital/deposit/address', 'coin=USDT&network=BSC')]: {
        address: '0x12',
        tag: '',
        url: 'https://scan.test/address/0x12',
      },
      [signed('GET /sapi/v1/capital/deposit/address', 'coin=USDT')]: {
        address: '0x12',
        url: 'https://scan.test/a',
      },
    },
    returns: [{ network: 'BEP20', address: '0x12', tag: undefined }, { network: 'OPBNB' }],
  },
  'the status 1 ends a deposit well and a withdrawal badly; fiat is listed apart': {
    // A deposit history with a start gets an end 90 days later: 1000 + 7776000000 = 7776001000.
    // The transaction id is freed of its 'Internal transfer' prefix, and the withdrawal's time
    // text is read as UTC. USD leads to the fiat orders, where transactionType 1 selects
    // withdrawals and an expired order counts as canceled.
    call: async (exchange) => [
      ...(await exchange.fetchDeposits('USDT', 1000)),
      ...(await exchange.fetchWithdrawals()),
      ...(await exchange.fetchWithdrawals('USD')),
    ],
    dialogue: {
      [signed(
        'GET /sapi/v1/capital/deposit/hisrec',
        'coin=USDT&startTime=1000&endTime=7776001000&limit=1000',
      )]: [
        {
          coin: 'USDT',
          status: 1,
          insertTime: 2000,
          txId: 'Internal transfer 123',
          transferType: 1,
          network: 'TRX',
        },
      ],
      [signed('GET /sapi/v1/capital/withdraw/history')]: [{ status: 1, applyTime: '2025-01-01 00:00:00' }],
      [signed('GET /sapi/v1/fiat/orders', 'transactionType=1')]: {
        code: '000000',
        data: [
          { orderNo: 'f', fiatCurrency: 'USD', status: 'Successful', totalFee: '1' },
          { orderNo: 'g', fiatCurrency: 'USD', status: 'Expired', totalFee: '0' },
        ],
      },
    },
    returns: [
      { type: 'deposit', status: 'ok', txid: '123', internal: true, network: 'TRC20' },
      { type: 'withdrawal', status: 'canceled', timestamp: Date.UTC(2025, 0, 1) },
      { id: 'f', status: 'ok', fee: { cost: 1, currency: 'USD' } },
      { id: 'g', status: 'canceled' },
    ],
  },
  'an accepted conversion is returned although its currency is not loaded': {
    // The reply has no status, which must not be taken for a failure: the exchange has already
    // accepted the quote, and an error here could lead a caller to convert twice. The currencies
    // of the result come from the arguments, since the reply names none.
    call: (exchange) => exchange.createConvertTrade('q', 'USDT', 'NEW'),
    dialogue: { 'POST /sapi/v1/convert/acceptQuote': { orderId: 5 } },
    returns: { id: '5', fromCurrency: 'USDT', toCurrency: 'NEW' },
  },
  'one that failed is not': {
    // The reply does carry an order id, so the id alone is no proof of success; the FAIL status
    // has to be checked before a result is built.
    call: (exchange) => exchange.createConvertTrade('q', 'BUSD', 'USDT', 5),
    dialogue: { 'POST /sapi/v1/convert/acceptQuote': { orderId: 5, orderStatus: 'FAIL' } },
    throws: new ExchangeError(),
  },
  'a borrow rate is asked for 30 days at most': {
    // No end was given, so one is derived: 1000 + 30 days of 86400000 ms - 1 = 2592000999. The
    // missing millisecond keeps the range at 30 days when both ends are counted.
    call: (exchange) => exchange.fetchBorrowRateHistory('USDT', 1000),
    dialogue: {
      [signed('GET /sapi/v1/margin/interestRateHistory', 'asset=USDT&startTime=1000&endTime=2592000999')]: [],
    },
    returns: [],
  },
  'what was sold of an option, and a fee that was paid for it, come below zero': {
    // The signs repeat what the side already says, so sizes are made positive. Of 2 ordered 1 is
    // filled, which leaves 1, and the cost is the filled 1 at an average of 10. The fee of -0.5
    // becomes a cost of 0.5, since a positive cost means money paid.
    call: async (exchange) => [
      ...(await exchange.fetchOrders(option)),
      ...(await exchange.fetchMyTrades(option)),
    ],
    dialogue: {
      'GET /eapi/v1/historyOrders?*': [
        { orderId: 1, side: 'SELL', quantity: '-2', executedQty: '-1', avgPrice: '10', status: 'ACCEPTED' },
      ],
      'GET /eapi/v1/userTrades?*': [{ tradeId: 1, side: 'SELL', quantity: '-1', price: '10', fee: '-0.5' }],
    },
    returns: [
      { amount: 2, filled: 1, remaining: 1, cost: 10 },
      { amount: 1, fee: { cost: 0.5, currency: 'USDT' } },
    ],
  },
  'margin is money and is not cut to whole contracts': {
    // The amount is in BTC, the coin that margins this contract. Rounding it as an order size
    // would turn 0.005 into 0 contracts. Type 2 in the body stands for taking margin out.
    call: (exchange) => exchange.reduceMargin(inverse, 0.005),
    dialogue: { 'POST /dapi/v1/positionMargin': { code: 200, amount: 0.005, type: 2 } },
    body: signedBody({ type: '2', symbol: 'BTCUSD_PERP', amount: '0.005' }),
    returns: { type: 'reduce', code: 'BTC', status: 'ok' },
  },
  'a loan without proof is not reported as made': {
    // The empty reply has no transaction id to show that the loan exists. The request has gone out
    // by then, so the BadResponse speaks of an unknown outcome and not of a loan that was refused.
    call: (exchange) => exchange.borrowIsolatedMargin(spot, 'USDT', 1),
    dialogue: { 'POST /sapi/v1/margin/borrow-repay': {} },
    body: signedBody({ asset: 'USDT', amount: '1', symbol: 'BTCUSDT', isIsolated: 'TRUE', type: 'BORROW' }),
    throws: new BadResponse(),
  },
  'how high the leverage may be, the exchange judges': {
    // The first call must reach the exchange with 150 unchanged; the second must fail with
    // BadRequest. They stand in this order because the error ends the call, and the checked body
    // is that of the first.
    call: async (exchange) => {
      await exchange.setLeverage(150, linear);
      await exchange.setLeverage(0, linear);
    },
    dialogue: { 'POST /fapi/v1/leverage': {} },
    body: signedBody({ symbol: 'BTCUSDT', leverage: '150' }),
    throws: new BadRequest(),
  },
  'a margin mode that is set already is no error': {
    // The HTTP status 400 would normally become an error, so the code -4046 has to be recognized
    // before that happens. The caller then receives the reply itself. The mode 'cross' is sent as
    // CROSSED.
    call: (exchange) => exchange.setMarginMode('cross', linear),
    dialogue: {
      'POST /fapi/v1/marginType': reply({
        status: 400,
        body: { code: -4046, msg: 'No need to change margin type.' },
      }),
    },
    body: /&marginType=CROSSED&/,
    returns: { code: -4046 },
  },
  'position risks of both sides: each loads its brackets, and a cross collateral follows from the liquidation price':
    {
      // This first call fills the linear brackets and its result is dropped. The inverse call
      // after it must still load its own; if one filled cache counted for both sides, the inverse
      // positions would have no maintenance rates.
      call: async (exchange) => {
        await exchange.fetchPositions();
        // The linear short shows the derived ratios: 250 / 10300 gives 0.0243, and a profit of 500
        // on an initial margin of 50000 / 3 is 3 %. An isolated margin of 0 means cross. The entry
        // with a price of 0.0 is no open position and is left out.
        return [...(await exchange.fetchPositions([inverse])), ...(await exchange.fetchPositions())];
      },
      dialogue: {
        [signed('GET /fapi/v1/leverageBracket')]: brackets('BTCUSDT', 'notionalFloor'),
        [signed('GET /dapi/v2/leverageBracket')]: brackets('BTCUSD_PERP', 'qtylFloor', 'qtyFloor'),
        [signed('GET /fapi/v3/positionRisk')]: [
          {
            ...short,
            isolatedMargin: '0',
            liquidationPrice: '60000',
            unRealizedProfit: '500',
            positionSide: 'BOTH',
          },
          { symbol: 'BTCUSDT', entryPrice: '0.0' },
          // Of this id, only a pair is known.
          { symbol: 'ETHUSDT', entryPrice: '3000', positionAmt: '1', notional: '3000' },
        ],
        [signed('GET /dapi/v1/positionRisk')]: [
          { ...long, marginType: 'cross', liquidationPrice: '40000' },
          { ...long, notionalValue: undefined, positionAmt: '-10', markPrice: '40000' },
        ],
      },
      returns: [
        // 1000 USD: the loss of 1000/40000 - 1000/50000 BTC, and 0.4 % of 0.025.
        { symbol: inverse, side: 'long', contracts: 10, collateral: 0.0051, maintenanceMargin: 0.00008 },
        { symbol: inverse, side: 'short', notional: 0.025 },
        // The loss of 10000, and 0.5 % of 60000.
        {
          symbol: linear,
          side: 'short',
          marginType: 'cross',
          hedged: false,
          collateral: 10300,
          maintenanceMargin: 250,
          marginRatio: 0.0243,
          initialMarginPercentage: 0.33333333,
          percentage: 3,
        },
        { symbol: 'ETH/USDT:USDT', side: 'long' },
      ],
    },
  "the account's snapshot leads from those wallets back to the liquidation prices": {
    settings: {
      options: {
        fetchPositions: 'account',
        leverageBrackets: { [linear]: [['0', '0.005']], [inverse]: [['0', '0.004']] },
      },
    },
    // The brackets come from the options, so no request for them is listed. For the short, (10300
    // + 50000) / 1.005 = 60000; its collateral is 10300 - 300 = 10000 and its ratio 250 / 10000.
    // The long bought at 10000 would need a price below zero, hence undefined. The inverse one
    // gives (1000 + 4) / (0.0051 + 0.02) = 40000.
    call: async (exchange) => [
      ...(await exchange.fetchPositions(undefined, { filterClosed: true })),
      ...(await exchange.fetchPositions(undefined, { subType: 'inverse' })),
    ],
    dialogue: {
      [signed('GET /fapi/v3/account')]: {
        assets: [{ asset: 'USDT', crossWalletBalance: '10300', crossUnPnl: '-300' }],
        positions: [
          { ...short, isolated: false, maintMargin: '250' },
          { ...short, isolated: false, positionAmt: '1', notional: '50000', entryPrice: '10000' },
          { symbol: 'BTCUSDT', maintMargin: '0' },
        ],
      },
      [signed('GET /dapi/v1/account')]: {
        assets: [{ asset: 'BTC' }],
        positions: [{ ...long, isolated: true, isolatedWallet: '0.0051', unrealizedProfit: '0.001' }],
      },
    },
    returns: [
      { side: 'short', liquidationPrice: 60000, collateral: 10000, marginRatio: 0.025, marginMode: 'cross' },
      { side: 'long', liquidationPrice: undefined },
      { symbol: inverse, liquidationPrice: 40000, collateral: 0.0061, marginMode: 'isolated' },
    ],
  },
  'a call that turns portfolio margin off does so for its brackets too, and a pair finds its perpetual': {
    settings: { options: { portfolioMargin: true, defaultType: 'future' } },
    // The param has to win over the option in both requests. If the bracket request looked at the
    // options alone, it would go to the portfolio endpoint while the leverage itself came from the
    // futures one.
    call: (exchange) => exchange.fetchLeverage(spot, { portfolioMargin: false }),
    dialogue: {
      [signed('GET /fapi/v1/leverageBracket')]: [],
      [signed('GET /fapi/v1/symbolConfig')]: [{ symbol: 'BTCUSDT', marginType: 'CROSSED', leverage: 5 }],
    },
    returns: { symbol: linear, marginMode: 'cross', longLeverage: 5, shortLeverage: 5 },
  },
  'a short option has a size above zero': {
    // The side is told by its own field, so the minus of the quantity is dropped and not used to
    // turn the side around.
    call: (exchange) => exchange.fetchPosition(option),
    dialogue: {
      [signed('GET /eapi/v1/position', 'symbol=BTC-250328-60000-C')]: [{ side: 'SHORT', quantity: '-2' }],
    },
    returns: { symbol: option, side: 'short', contracts: 2 },
  },
  'options are asked for by symbol or type, unless the caller names the source': {
    settings: { options: { leverageBrackets: { [linear]: [['0', '0.005']] } } },
    // A single option is asked for by its symbol; a type, or a list of several symbols, fetches
    // every option position and filters afterwards, which drops 'OTHER' in the third call. The
    // fourth call names the account as its source, gets an empty reply and adds nothing, so three
    // results remain.
    call: async (exchange) => [
      ...(await exchange.fetchPositions([option])),
      ...(await exchange.fetchPositions(undefined, { type: 'option' })),
      ...(await exchange.fetchPositions([option, linear])),
      ...(await exchange.fetchPositions([option], { method: 'account' })),
    ],
    dialogue: {
      [signed('GET /eapi/v1/position', 'symbol=BTC-250328-60000-C')]: [heldOption],
      [signed('GET /eapi/v1/position')]: inTurn(
        [heldOption],
        [heldOption, { ...heldOption, symbol: 'OTHER' }],
      ),
      [signed('GET /fapi/v3/account')]: {},
    },
    returns: [
      { symbol: option, contracts: 2 },
      { symbol: option, contracts: 2 },
      { symbol: option, contracts: 2 },
    ],
  },
  'the tiers of linear contracts end at quote money, those of inverse ones at coins': {
    // The upper end is read from notionalCap on one side and from qtyCap on the other. The
    // currency has to follow that choice, or a cap of 50 BTC would pass for 50 USDT.
    call: (exchange) =>
      Promise.all([linear, inverse].map((symbol) => exchange.fetchMarketLeverageTiers(symbol))),
    dialogue: {
      [signed('GET /fapi/v1/leverageBracket')]: [{ symbol: 'BTCUSDT', brackets: [{ notionalCap: 50000 }] }],
      [signed('GET /dapi/v2/leverageBracket')]: [{ symbol: 'BTCUSD_PERP', brackets: [{ qtyCap: 50 }] }],
    },
    returns: [[{ maxNotional: 50000, currency: 'USDT' }], [{ maxNotional: 50, currency: 'BTC' }]],
  },
  'of a liquidation, each side of the futures tells one value, and 0 for the other': {
    // The 0 must not be taken for a value. The linear base value is the executed quantity of 2;
    // the inverse one is 2.5 coins, and its quote value is 2.5 * 90 = 225. The executed 2 of the
    // inverse reply is not used as coins.
    call: async (exchange) => [
      ...(await exchange.fetchMyLiquidations(linear)),
      ...(await exchange.fetchMyLiquidations(inverse)),
    ],
    dialogue: {
      'GET /fapi/v1/forceOrders?*': [{ ...forced, symbol: 'BTCUSDT', cumQuote: '180', cumBase: '0' }],
      'GET /dapi/v1/forceOrders?*': [{ ...forced, symbol: 'BTCUSD_PERP', cumQuote: '0', cumBase: '2.5' }],
    },
    returns: [
      { baseValue: 2, quoteValue: 180 },
      { baseValue: 2.5, quoteValue: 225 },
    ],
  },
  'an id that spot and futures share belongs to the account that was asked': {
    // BTCUSDT names both a spot pair and a perpetual, so the endpoint decides which is meant:
    // margin replies give the pair, futures replies the perpetual. A page size of 100 is added to
    // the interest request unless the caller pages with `current`. That second request returns no
    // rows, which leaves four results.
    call: async (exchange) => [
      ...(await exchange.fetchMyLiquidations()),
      ...(await exchange.fetchMyLiquidations(undefined, undefined, 5, { type: 'swap' })),
      ...(await exchange.fetchBorrowInterest()),
      ...(await exchange.fetchBorrowInterest(undefined, undefined, undefined, undefined, { current: 2 })),
      await exchange.fetchTradingFee(linear),
    ],
    dialogue: {
      [signed('GET /sapi/v1/margin/forceLiquidationRec')]: { rows: [{ symbol: 'BTCUSDT' }] },
      [signed('GET /fapi/v1/forceOrders', 'autoCloseType=LIQUIDATION&limit=5')]: [{ symbol: 'BTCUSDT' }],
      [signed('GET /sapi/v1/margin/interestHistory', 'size=100')]: { rows: [{ isolatedSymbol: 'BTCUSDT' }] },
      [signed('GET /sapi/v1/margin/interestHistory', 'current=2')]: { rows: [] },
      [signed('GET /fapi/v1/commissionRate', 'symbol=BTCUSDT')]: { symbol: 'BTCUSDT' },
    },
    returns: [
      { symbol: spot },
      { symbol: linear },
      { symbol: spot, marginMode: 'isolated' },
      { symbol: linear },
    ],
  },
  'the fee tier of a futures account chooses its rates': {
    // The reply holds nothing but the tier number, so the rates have to be looked up in the
    // adapter's own table for inverse contracts. They are fractions: a taker pays 0.024 %, and the
    // negative maker rate is a rebate of 0.005 %.
    call: (exchange) => exchange.fetchTradingFees({ type: 'swap', subType: 'inverse' }),
    dialogue: { [signed('GET /dapi/v1/account')]: { feeTier: 5 } },
    returns: { [inverse]: { maker: -0.00005, taker: 0.00024 } },
  },
});
