/*
 * Runs the deepcoin adapter against scripted HTTP dialogues, comparing the requests it sends and
 * the results or errors it makes of the answers. The first suite starts without markets and loads
 * them on the way to a balance; the second is given a spot pair and a swap of the same two
 * currencies. Small helpers build the success envelope, the signature headers and the replies that
 * check an order's body. Cases with an empty dialogue expect the adapter to refuse a call before
 * it sends anything.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadResponse,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidAddress,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { deepcoin } from '../../../marlix/exchanges/deepcoin/index.ts';
import { inTurn, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret', password: 'phrase' };
const swap = 'BTC/USDT:USDT';
const markets = [
  { id: 'BTC-USDT', symbol: 'BTC/USDT' },
  { id: 'BTC-USDT-SWAP', symbol: swap },
];
/**
 * The outer code '0' only says that the request was taken. Cases below put failures of single
 * entries inside data, which the adapter has to find there.
 */
const ok = (data: unknown) => ({ code: '0', msg: '', data });
/**
 * The second bill is dated 9e11, before the start of 1e12 that the ledger case asks for, so it
 * must be dropped after the answer is read.
 */
const bills = ok([
  { billId: '2', ccy: 'USDT', balChg: '-1', bal: '3', type: '5', ts: '1700000000000' },
  { billId: '1', ccy: 'USDT', balChg: '1', bal: '4', type: '3', ts: '900000000000' },
]);
/**
 * Ties one expected body to one reply, so that several orders sent to the same path can each be
 * checked in turn.
 */
const placed = (body: object) => reply({ expects: { body }, body: ok({ ordId: 'o1', sCode: '0' }) });
/**
 * The signed text is the timestamp, the method, the path with its query and then the body, without
 * separators. The timestamp in the header must be the same string that was signed.
 */
const signed = (text: string) => ({
  'dc-access-key': 'key',
  'dc-access-passphrase': 'phrase',
  'dc-access-timestamp': '2025-01-02T03:04:05.678Z',
  'dc-access-sign': createHmac('sha256', 'secret').update(`2025-01-02T03:04:05.678Z${text}`).digest('base64'),
});
const addressList = 'GET /deepcoin/asset/recharge-chain-list?currency_id=USDT&lang=en';
const onEthereum = { chain: 'ERC20', address: '0xabc' };

testAdapter(deepcoin, credentials, undefined, {
  'the balance road loads spot pairs and swaps, which are also found by their two currencies': {
    // 'BTCUSD' has no separator and matches no id, so it is found by its base and quote. The
    // maxMktSz of the spot pair must not be reported as the largest amount, hence the undefined
    // maximum.
    call: async (exchange) => [
      await exchange.fetchBalance({ instType: 'swap' }),
      exchange.market('BTC/USDT'),
      exchange.market('BTCUSD'),
    ],
    dialogue: {
      'GET /deepcoin/market/instruments?instType=SPOT': ok([
        { instType: 'SPOT', instId: 'BTC-USDT', baseCcy: 'BTC', quoteCcy: 'USDT', lever: '5', maxMktSz: '9' },
      ]),
      'GET /deepcoin/market/instruments?instType=SWAP': ok([
        { instType: 'SWAP', instId: 'BTC-USD-SWAP', baseCcy: 'BTC', quoteCcy: 'USD', ctVal: '100' },
      ]),
      'GET /deepcoin/account/balances?instType=SWAP': ok([
        { ccy: 'USDT', bal: '3', frozenBal: '1', availBal: '2' },
      ]),
    },
    headers: signed('GET/deepcoin/account/balances?instType=SWAP'),
    returns: [
      { USDT: { free: 2, used: 1, total: 3 } },
      { margin: true, limits: { leverage: { max: 5 }, amount: { max: undefined } } },
      { symbol: 'BTC/USD:BTC', inverse: true, contractSize: 100 },
    ],
  },
});

/**
 * This is kept as text rather than as an object because the signature covers it character by
 * character, the order of its keys included.
 */
const transfer = '{"currency_id":"USDT","amount":"0.006","from_id":"1","to_id":"7","uid":"u1"}';

testAdapter(deepcoin, credentials, markets, {
  'a spot order may name its cost, and a reducing order names the position that it closes': {
    call: async (exchange) => {
      // The cost is cut to two decimals and not rounded: 10.019 goes out as '10.01', where
      // rounding would give 10.02 and spend more than was asked.
      await exchange.createMarketBuyOrderWithCost('BTC/USDT', 10.019);
      // A sell that reduces can only close a long position, so posSide is 'long' although the side
      // is 'sell'. 'PO' turns the order type into post_only, and the stop of 110.004 is sent as
      // '110'.
      await exchange.createOrder(swap, 'limit', 'sell', 2, 100, {
        reduceOnly: true,
        timeInForce: 'PO',
        stopLoss: { triggerPrice: 110.004 },
      });
      // A trigger price sends the order to another path with other field names. A reducing buy
      // closes a short, which posSide alone tells here, and isolated margin is stated twice, by
      // tdMode and by isCrossMargin '0'.
      return exchange.createOrder(swap, 'market', 'buy', 2, undefined, {
        triggerPrice: 90.004,
        marginMode: 'isolated',
        reduceOnly: true,
      });
    },
    dialogue: {
      'POST /deepcoin/trade/order': inTurn(
        placed({
          instId: 'BTC-USDT',
          side: 'buy',
          ordType: 'market',
          sz: '10.01',
          tgtCcy: 'quote_ccy',
          tdMode: 'cash',
        }),
        placed({
          instId: 'BTC-USDT-SWAP',
          side: 'sell',
          ordType: 'post_only',
          slTriggerPx: '110',
          px: '100',
          sz: '2',
          tdMode: 'cross',
          mrgPosition: 'merge',
          posSide: 'long',
          reduceOnly: true,
        }),
      ),
      'POST /deepcoin/trade/trigger-order': placed({
        instId: 'BTC-USDT-SWAP',
        productGroup: 'Swap',
        sz: '2',
        side: 'buy',
        orderType: 'market',
        triggerPrice: '90',
        isCrossMargin: '0',
        tdMode: 'isolated',
        mrgPosition: 'merge',
        posSide: 'short',
      }),
    },
    returns: { id: 'o1', symbol: swap },
  },
  'a spot order that waits is on margin only if it is asked for': {
    call: async (exchange) => {
      // Without a margin mode the order must go out as tdMode 'cash', although isCrossMargin is
      // '1' then; only the second call asks for margin.
      const waiting = (terms: object) =>
        exchange.createOrder('BTC/USDT', 'market', 'buy', 2, undefined, { triggerPrice: 90, ...terms });
      await waiting({});
      await waiting({ marginMode: 'isolated' });
    },
    dialogue: {
      'POST /deepcoin/trade/trigger-order': inTurn(
        ...[
          { isCrossMargin: '1', tdMode: 'cash' },
          { isCrossMargin: '0', tdMode: 'isolated' },
        ].map((terms) =>
          placed({
            instId: 'BTC-USDT',
            productGroup: 'Spot',
            sz: '2',
            side: 'buy',
            orderType: 'market',
            triggerPrice: '90',
            mrgPosition: 'merge',
            ...terms,
          }),
        ),
      ),
    },
  },
  'all orders of a swap are cancelled by its two currencies': {
    // This path takes no instrument id: BTC-USDT-SWAP has to become 'BTCUSDT', with the product
    // group sent beside it.
    call: (exchange) => exchange.cancelAllOrders(swap),
    dialogue: { 'POST /deepcoin/trade/swap/cancel-all': ok({ errorList: [] }) },
    body: { InstrumentID: 'BTCUSDT', ProductGroup: 'SwapU', IsCrossMargin: 1, IsMergeMode: 1 },
  },
  'an exit with a limit price is not placed as one at the market': {
    // The limit price of 89 would be lost if just the trigger were sent, so the call is refused
    // before any request.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 2, 100, { stopLoss: { triggerPrice: 90, price: 89 } }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an edit names both exits, for the exchange removes one that it is not told': {
    call: async (exchange) => {
      const edit = (exits: object) =>
        exchange.editOrder('o1', swap, 'limit', 'buy', undefined, undefined, exits);
      // A stop loss of 0 is a given value and must be sent as 0, not taken for a missing one. The
      // second edit names just the take profit and has to raise.
      await edit({ stopLossPrice: 0, takeProfitPrice: 120.004 });
      await edit({ takeProfitPrice: 120 });
    },
    dialogue: { 'POST /deepcoin/trade/replace-order-sltp': ok({}) },
    body: { OrderSysID: 'o1', slTriggerPx: 0, tpTriggerPx: 120 },
    throws: new ArgumentsRequired(),
  },
  'a page in place of an answer is no refusal of the order': {
    // A page says nothing about the fate of the order. The error must therefore warn that the
    // request may have been carried out, so that a caller does not simply place it again.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 2, 100),
    dialogue: { 'POST /deepcoin/trade/order': '<html>Maintenance</html>' },
    throws: new BadResponse(
      'deepcoin got a page instead of an answer. The request may have been carried out: POST https://api.deepcoin.com/deepcoin/trade/order <html>Maintenance</html>',
    ),
  },
  'any failed entry fails the answer, not only the last': {
    // The failure with code 31 comes first and a 0 follows it, so a check that keeps only the last
    // entry would miss it.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2']),
    dialogue: {
      'POST /deepcoin/trade/batch-cancel-order': ok({ errorList: [{ errorCode: 31 }, { errorCode: 0 }] }),
    },
    throws: new InsufficientFunds(),
  },
  'an order of a list that is gone does not hide that the others were cancelled': {
    // Code 24 means that o1 no longer exists, which leaves nothing to cancel. It is returned as
    // rejected instead of raising, which would hide the outcome for o2.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2'], swap),
    dialogue: {
      'POST /deepcoin/trade/batch-cancel-order': ok({
        errorList: [{ memberId: 'm1', orderSysId: 'o1', errorCode: 24, errorMsg: 'OrderNotFound:o1' }],
      }),
    },
    body: { OrderSysIDs: ['o1', 'o2'] },
    returns: [{ id: 'o1', symbol: swap, status: 'rejected' }],
  },
  'an order of a list that may still be open raises: the answer names none that were cancelled': {
    // Here o1 may still be open, as the exchange was merely busy. Unlike the order that is gone,
    // this must raise, or the caller would take it for settled.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2'], swap),
    dialogue: {
      'POST /deepcoin/trade/batch-cancel-order': ok({
        errorList: [{ orderSysId: 'o1', errorCode: 9, errorMsg: 'System busy, please try again later' }],
      }),
    },
    throws: new ExchangeNotAvailable(),
  },
  'one side of a market cannot be closed without naming its position': {
    // The position id makes the first call precise, and it is sent as a list of one. The second
    // gives only a side, which the adapter cannot pass on, so it raises.
    call: async (exchange) => {
      await exchange.closePosition(swap, 'sell', { positionId: 'p1' });
      await exchange.closePosition(swap, 'sell');
    },
    dialogue: { 'POST /deepcoin/trade/close-position-by-ids': ok([]) },
    body: { instId: 'BTC-USDT-SWAP', productGroup: 'SwapU', positionIds: ['p1'] },
    throws: new NotSupported(),
  },
  'a deposit address is that of the asked network, else that of the usual one': {
    // 'ETH' has to be matched with the chain 'ERC20'. Without a network TRC20 is taken although it
    // stands second, so the choice does not depend on the order of the list.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('USDT', { network: 'ETH' }),
      await exchange.fetchDepositAddress('USDT'),
    ],
    dialogue: { [addressList]: ok({ list: [onEthereum, { chain: 'TRC20', address: 'Tabc' }] }) },
    returns: [
      { currency: 'USDT', network: 'ERC20', address: '0xabc' },
      { network: 'TRC20', address: 'Tabc' },
    ],
  },
  'the only address is refused when it is on another network': {
    // Falling back on the sole entry would hand out an ERC20 address to somebody who sends over
    // TRC20, and the funds could be lost.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: { [addressList]: ok({ list: [onEthereum] }) },
    throws: new InvalidAddress(),
  },
  'a transfer moves its amount unrounded': {
    // Cut to two decimals, like the cost of the spot order above, 0.006 would become 0. The
    // account names turn into the numbers '1' and '7', and userId is sent as uid.
    call: (exchange) => exchange.transfer('USDT', 0.006, 'spot', 'linear', { userId: 'u1' }),
    dialogue: { 'POST /deepcoin/asset/transfer': ok({ retCode: 0 }) },
    body: transfer,
    headers: signed(`POST/deepcoin/asset/transfer${transfer}`),
    returns: { status: 'ok', amount: 0.006, toAccount: 'linear' },
  },
  'a list of cancels does not reach the orders that wait': {
    // The trigger flag cannot be honoured for a list of ids, so the call raises before a request
    // could cancel ordinary orders instead.
    call: (exchange) => exchange.cancelOrders(['1'], swap, { trigger: true }),
    dialogue: {},
    throws: new NotSupported('deepcoin cancelOrders() cannot cancel trigger orders alone'),
  },
  'pages of past orders go back from the oldest id': {
    // The first page ends with id 2, which becomes the 'after' of the next request. Two rows are
    // far fewer than the limit of 100, yet only the empty page ends the reading.
    call: (exchange) => exchange.fetchClosedOrders(swap, undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /deepcoin/trade/orders-history?instId=BTC-USDT-SWAP&instType=SWAP&limit=100&state=filled': ok([
        { ordId: '3', cTime: '1757917143' },
        { ordId: '2', cTime: '1749695677' },
      ]),
      'GET /deepcoin/trade/orders-history?instId=BTC-USDT-SWAP&instType=SWAP&limit=100&state=filled&after=2':
        ok([]),
    },
    returns: [{ id: '3' }, { id: '2' }],
  },
  'the size of an order that names its cost is no amount': {
    // With tgtCcy 'quote_ccy' the sz of 100 is money spent. The amount is therefore what was
    // filled, 0.00125, and 0.00125 * 80000 gives the cost of 100.
    call: (exchange) => exchange.fetchClosedOrder('1', 'BTC/USDT'),
    dialogue: {
      'GET /deepcoin/trade/finishOrderByID?instId=BTC-USDT&ordId=1': ok([
        { ordId: '1', tgtCcy: 'quote_ccy', sz: '100', accFillSz: '0.00125', avgPx: '80000', state: 'filled' },
      ]),
    },
    returns: { amount: 0.00125, remaining: 0, cost: 100 },
  },
  'nobody knows what a swap has cost that is no longer listed': {
    // Neither XYZ market is loaded. The swap's contract size is thus unknown and its cost stays
    // undefined, while the pair needs none: 10 * 5 = 50.
    call: (exchange) => exchange.fetchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
    dialogue: {
      'GET /deepcoin/trade/fills?instType=SWAP': ok([
        { instId: 'XYZ-USDT-SWAP', tradeId: '1', fillPx: '5', fillSz: '10', ts: '1' },
        { instId: 'XYZ-USDT', tradeId: '2', fillPx: '5', fillSz: '10', ts: '2' },
      ]),
    },
    returns: [{ amount: 10, cost: undefined }, { cost: 50 }],
  },
  'what became of an order that waited shows in the time of its trigger, but not what was filled': {
    // A trigger time with an error code means rejected, one without an error means closed, and a
    // time of '0' leaves the status undefined. Even for the closed order the fill is unknown, so
    // filled, remaining and cost stay undefined beside the amount of 2.
    call: async (exchange) => {
      const orders = await exchange.fetchCanceledAndClosedOrders(swap, undefined, undefined, {
        trigger: true,
      });
      return orders.map(({ status, amount, filled, remaining, cost }) => [
        status,
        amount,
        filled,
        remaining,
        cost,
      ]);
    },
    dialogue: {
      'GET /deepcoin/trade/trigger-orders-history?instId=BTC-USDT-SWAP&instType=SWAP': ok([
        { ordId: '1', cTime: '1749695677', triggerTime: '1751505074', errorCode: '4' },
        { ordId: '2', cTime: '1757660515', triggerTime: '0', errorCode: '0' },
        { ordId: '3', px: '9', sz: '2', cTime: '1757917143', triggerTime: '1758026276000', errorCode: '0' },
      ]),
    },
    returns: [
      ['rejected', undefined, undefined, undefined, undefined],
      [undefined, undefined, undefined, undefined, undefined],
      ['closed', 2, undefined, undefined, undefined],
    ],
  },
  'a ledger is read by its end alone': {
    // The start is not sent in either request but applied to the answer. When paging, the end of
    // 2e12 lies in the future, so 'before' carries the test's current time, 1735787045678,
    // instead.
    call: async (exchange) => [
      await exchange.fetchLedger('USDT', 1e12),
      await exchange.fetchLedger('USDT', 1e12, undefined, { paginate: true, until: 2e12 }),
    ],
    dialogue: {
      'GET /deepcoin/account/bills?instType=SPOT&ccy=USDT&limit=100': bills,
      'GET /deepcoin/account/bills?instType=SPOT&ccy=USDT&limit=100&before=1735787045678': bills,
    },
    returns: [
      [{ id: '2', direction: 'out', amount: 1, after: 3 }],
      [{ id: '2', direction: 'out', amount: 1, after: 3 }],
    ],
  },
  'a transfer without a word of its fate is neither done nor failed': {
    // The answer has no retCode, where the transfer above succeeds with a retCode of 0. Reporting
    // either outcome would be a guess, so it raises.
    call: (exchange) => exchange.transfer('USDT', 1, 'spot', 'linear', { uid: 'u1' }),
    dialogue: { 'POST /deepcoin/asset/transfer': ok({}) },
    throws: new BadResponse(),
  },
  'the end of the candles follows from their start': {
    // The limit of 300 candles of one hour spans 1,080,000,000 ms, and the start of 1000 makes the
    // end 1080001000. That is earlier than the given until, so it is the one sent.
    call: (exchange) => exchange.fetchMarkOHLCV(swap, '1h', 1000, undefined, { until: 1e12 }),
    dialogue: {
      'GET /deepcoin/market/mark-price-candles?instId=BTC-USDT-SWAP&bar=1H&limit=300&after=1080001000': ok([
        ['2000', '1', '4', '0.5', '2', '7'],
      ]),
    },
    returns: [[2000, 1, 4, 0.5, 2, 7]],
  },
});
