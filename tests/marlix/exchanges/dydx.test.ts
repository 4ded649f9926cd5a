/*
 * Checks the dydx adapter against scripted dialogues with two services: an indexer under /v4 that
 * is read, and a chain node that takes signed transactions. For a transaction the adapter reads
 * the account, and the block height or a gas simulation where the kind of message needs it, then
 * signs and sends it in the query of broadcast_tx_sync. The tests pin that long hex text by its
 * closing signature. Cases that the adapter itself refuses have no broadcast in their dialogue.
 * The first testAdapter call loads its markets from the indexer, the second works on two fixed
 * ones.
 */
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { dydx } from '../../../marlix/exchanges/dydx/index.ts';
import { reply, testAdapter } from '../harness.ts';

const credentials = { privateKey: `0x${'0123456789abcdef'.repeat(4)}`, walletAddress: 'dydx1own' };
const symbol = 'BTC/USDC:USDC';
/**
 * One quantum is ten to the power of atomicResolution coins: 10^-10 BTC here, and 10 coins for the
 * market that overrides it with 1.
 */
const info = { atomicResolution: '-10', quantumConversionExponent: '-9', clobPairId: '1' };
const tiny = 'TINY/USDC:USDC';
/**
 * The broadcast answer gives a hash but no order id, so createOrder must work this one out by
 * itself.
 */
const indexerId = 'd09765ac-3ae0-57de-a21d-8c4aa76454f3';
const markets = [
  { id: 'BTC-USD', symbol, precision: { amount: 0.001, price: 1 }, info },
  {
    id: 'TINY-USD',
    symbol: tiny,
    precision: { amount: 10, price: 1 },
    info: { ...info, atomicResolution: '1' },
  },
];

/** A transaction ends in its signature, which covers all of it. Made with ethers, cosmjs-types and protobufjs. */
const signatures = {
  takeProfit:
    '6dfdc903bece932aeae745403fc0bc30a5ddf0f2324cf6bb3e96969161cacd9148c786245e252efdccb2873a25914819c86342c9199e3e6890dfd36dc47b3dd4',
  marketOrder:
    'e67d282d798fbc7139798ff505df6f264f1e0139e8b25eb243c121cedb1d11c42b0da992e845ca3fd4b5fa9ce345caf844e74170b11a0c208a81de45f74eac12',
  cancel:
    '02a7155168f62dc5905642db7dc8c19aad7b02debe353c0595346d188b586c3210c123f3405053c9221be346253db7ef109da6970edf9c94dc81154e42902574',
  batchCancel:
    'f2a4f04664a897c3e700390f1f8c072b8cb0d4a71eb4d1b4deffb1ac6abff8a4765281008f96439581ada3eb92654c6012f752d9768839d405a6337bd4f34ea8',
  withdrawal:
    'acc75f5a5c9de2fffdafd6c3467d7f72da63ead6954c972d6ea4898530dabcdb24be7a8151704633db855f2527c44c30f1b3fe360a3b946791fd221d184972ac',
  deposit:
    '7de3e2e7e4602a7febcfda799f6e5bbacbe484988e863fdac01251b092f18bc028f0de0a3add640999daf1cb07cde7a97fc18247d719c51afdc1d7f0ad34ed64',
  transfer:
    'c10eaa8ccc68bf358169c6e42e9454ebed2e6286495d278fb63302b152d7474d0278d443cf53b2b2cc59080a5630d4221ea4f1b8aebb1dd0a7feae2ec8040342',
};

/**
 * The signed bytes of a Cosmos transaction include the account number and the sequence, so the
 * signatures above hold for these values.
 */
const account = {
  'GET /cosmos/auth/v1beta1/account_info/dydx1own': {
    info: {
      pub_key: { key: 'A2b2k87ATYiL1PmOObQQf9o/pBoOettYWE/DfYqEO0W/' },
      account_number: '42',
      sequence: '5',
    },
  },
};
const height = { 'GET /abci_info': { result: { response: { last_block_height: '100' } } } };
/** 160002 units of gas, for 4000.05 of the smallest unit: both are rounded up. */
const simulation = { 'POST /cosmos/tx/v1beta1/simulate': { gas_info: { gas_used: '100001' } } };
/**
 * The account is read before signing, hence its place here. The default answer is a success; its
 * id is the number of the call, and the transaction is known by its hash.
 */
const broadcast = (signature: string, answer: unknown = { id: -1, result: { code: 0, hash: 'AB12' } }) => ({
  ...account,
  [`GET /broadcast_tx_sync?tx=0x*${signature}`]: answer,
});

testAdapter(dydx, credentials, undefined, {
  'markets are perpetuals in USDC, and the total of a subaccount is its equity': {
    call: async (exchange) => [await exchange.fetchBalance({ subAccountId: 2 }), exchange.market(symbol)],
    dialogue: {
      'GET /v4/perpetualMarkets': {
        markets: { 'BTC-USD': { ticker: 'BTC-USD', status: 'ACTIVE', stepSize: '0.0001', tickSize: '1' } },
      },
      'GET /v4/addresses/dydx1own/subaccountNumber/2': {
        subaccount: { freeCollateral: '12.5', equity: '20' },
      },
    },
    returns: [
      { USDC: { free: 12.5, total: 20 } },
      { id: 'BTC-USD', linear: true, active: true, taker: 0.0005, precision: { amount: 0.0001, price: 1 } },
    ],
  },
});

testAdapter(dydx, credentials, markets, {
  'a take profit is signed with the keys from onboarding, and has the id that the indexer will give it': {
    // Amount 0.0019 and trigger 49000.2 lie off the market's steps of 0.001 and 1, and the
    // parameter and the option name different subaccounts. The signature covers the outcome of
    // both, rounding and precedence.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'sell', 0.0019, 50000, {
        takeProfitPrice: 49000.2,
        timeInForce: 'PO',
        reduceOnly: true,
        clientOrderId: '7',
        subaccountNumber: '2',
      }),
    settings: { options: { subAccountId: 1 } },
    dialogue: { ...height, ...broadcast(signatures.takeProfit) },
    returns: { id: indexerId, clientOrderId: '7' },
  },
  'a market order lasts twenty blocks; the test network has its own keys and chain': {
    // At height 100, twenty blocks make 120 the last one. There is no returns: the matching
    // signature is the check.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 0.001, 50000, { clientOrderId: 7 }),
    settings: { options: { sandboxMode: true, routerAddress: '' } },
    dialogue: { ...height, ...broadcast(signatures.marketOrder) },
  },
  'a quantum may be ten coins; the step of a price is counted from it': {
    call: (exchange) => {
      // Building the message needs no request, so its numbers can be read directly. 10000000 coins
      // / 10 = 1000000 quantums. Subticks are 5 * 10^(1 + 9 + 6) = 5 * 10^16, where the 6 comes
      // from the decimals of USDC.
      const [, message] = exchange.createOrderRequest(tiny, 'limit', 'buy', 10_000_000, 5);
      return message.value.order;
    },
    dialogue: {},
    returns: { quantums: 1_000_000n, subticks: 50_000_000_000_000_000n },
  },
  'candles and funding rates since a time end with the limit, and the time is in milliseconds': {
    // Limit 1 ends the candles after one hour although until allows two. The bound for funding
    // includes its own time, so it stops a millisecond earlier, at 00:59:59.999, to keep out a
    // rate on the full hour. Epoch is in seconds and is multiplied by 1000.
    call: async (exchange) => {
      await exchange.fetchOHLCV(symbol, '1h', 0, 1, { until: 7_200_000 });
      await exchange.fetchFundingRateHistory(symbol, 0, 1);
      return exchange.fetchTime();
    },
    dialogue: {
      'GET /v4/candles/perpetualMarkets/BTC-USD?fromISO=1970-01-01T00%3A00%3A00.000Z&limit=1&resolution=1HOUR&toISO=1970-01-01T01%3A00%3A00.000Z':
        { candles: [] },
      'GET /v4/historicalFunding/BTC-USD?effectiveBeforeOrAt=1970-01-01T00%3A59%3A59.999Z&limit=1': {
        historicalFunding: [],
      },
      'GET /v4/time': { epoch: 1700000000.515 },
    },
    returns: 1700000000515,
  },
  'a client id that is no number is not replaced by a random one': {
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 50000, { clientOrderId: 'mine' }),
    dialogue: { ...account, ...height },
    throws: new BadRequest(),
  },
  'an order with a trigger is a stop loss or takes a profit, by the direction that it waits for': {
    call: (exchange) =>
      (['buy', 'sell'] as const).flatMap((side) =>
        ['ascending', 'descending'].map((triggerDirection) => {
          const params = { triggerPrice: 50000, triggerDirection, latestBlockHeight: 1 };
          // The worst price lies one beyond the trigger, on the side where the order can still
          // fill: above for a buy, below for a sell.
          const worst = side === 'buy' ? 50001 : 49999;
          // Results come as buy rising, buy falling, sell rising, sell falling, so 1 is the stop
          // loss and 2 the take profit: a buy that waits for a rise is a stop.
          const [, message] = exchange.createOrderRequest(symbol, 'market', side, 1, worst, params);
          return message.value.order.conditionType;
        }),
      ),
    dialogue: {},
    returns: [1, 2, 2, 1],
  },
  'and is not sent without it, where it could fill at once': {
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 50000, { triggerPrice: 50000 }),
    dialogue: { ...account, ...height },
    throws: new ArgumentsRequired(),
  },
  'a stop at the market is not sent with its trigger as the worst price, at which nobody would fill it': {
    // A sell triggered at 50000 with 50000 as its lowest price has no room to fall, so an equal
    // price is refused.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'sell', 1, 50000, { stopLossPrice: 50000 }),
    dialogue: { ...account, ...height },
    throws: new InvalidOrder(),
  },
  'no order is cancelled for a new one: nobody could tell whether it was filled': {
    call: (exchange) => exchange.editOrder('7', symbol, 'limit', 'buy', 1, 50000),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a market order needs the worst price that it accepts': {
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 1),
    dialogue: { ...account, ...height },
    throws: new ArgumentsRequired('dydx createOrder() requires a price argument'),
  },
  'an order that the chain refuses raises the class of its code': {
    // The refusal stands in result.code of an otherwise normal answer. The number there becomes a
    // string, as the quoted 2003 in the message shows.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'buy', 1, 50000),
    dialogue: { ...height, ...broadcast('', { result: { code: 2003 } }) },
    throws: new InvalidOrder('dydx {"result":{"code":"2003"}}'),
  },
  'a cancel whose order the chain no longer has finds none': {
    call: (exchange) => exchange.cancelOrder('7', symbol),
    dialogue: broadcast('', { result: { code: 3006 } }),
    throws: new OrderNotFound(),
  },
  'a conditional order is cancelled by its client id, whatever id stands beside that': {
    // The client id from the parameters outranks the first argument. A conditional order expires
    // by time and not by block, so no height is read here.
    call: (exchange) =>
      exchange.cancelOrder(indexerId, symbol, {
        clientOrderId: '7',
        trigger: true,
        subaccountId: 3,
        goodTillBlockTimeInSeconds: '60',
      }),
    dialogue: broadcast(signatures.cancel),
  },
  'orders that wait for their trigger have a status of their own': {
    call: (exchange) => exchange.fetchOpenOrders(symbol, undefined, undefined, { trigger: true }),
    dialogue: {
      'GET /v4/orders?address=dydx1own&limit=500&status=UNTRIGGERED&subaccountNumber=0&ticker=BTC-USD': [
        { id: 'o1', status: 'UNTRIGGERED' },
      ],
    },
    returns: [{ id: 'o1', status: 'open' }],
  },
  'the worst price that an order accepts is not what it has cost': {
    // Price * filled would be 15750, but the price is a limit and not the average paid, so cost
    // stays undefined.
    call: (exchange) => exchange.fetchOrder(indexerId),
    dialogue: {
      [`GET /v4/orders/${indexerId}`]: {
        id: indexerId,
        ticker: 'BTC-USD',
        price: '31500',
        size: '0.5',
        totalFilled: '0.5',
        status: 'FILLED',
      },
    },
    returns: { status: 'closed', filled: 0.5, cost: undefined },
  },
  "the indexer's id cancels nothing": {
    // The chain knows orders by client id, so a plain '7' can be cancelled, but this id cannot be
    // turned back into one.
    call: (exchange) => exchange.cancelOrder(indexerId, symbol),
    dialogue: {},
    throws: new NotSupported(),
  },
  'short-term orders are cancelled in a batch': {
    call: (exchange) => exchange.cancelOrders([], symbol, { clientOrderIds: [7, '8'] }),
    dialogue: { ...height, ...broadcast(signatures.batchCancel) },
  },
  'a withdrawal pays the simulated fee and carries its tag as the memo': {
    // The simulation must come first, because the fee is part of what is signed. 1.005 * 1000000
    // falls just short of 1005000 in floating point, so plain truncation would send one unit less.
    call: (exchange) => exchange.withdraw('USDC', 1.005, 'dydx1other', 'rent', { subAccountNumber: 1 }),
    dialogue: { ...simulation, ...broadcast(signatures.withdrawal) },
    returns: { id: 'AB12', currency: 'USDC' },
  },
  'a withdrawal that the node has not taken is not done': {
    call: (exchange) => exchange.withdraw('USDC', 1, 'dydx1other', undefined, { subaccountId: 0 }),
    dialogue: {
      ...simulation,
      ...broadcast('', { id: -1, error: { code: -32603, data: 'mempool is full' } }),
    },
    throws: new BadResponse(),
  },
  'a withdrawal beyond the balance ends with its simulation': {
    // The refusal comes with the simulation already, so nothing is broadcast.
    call: (exchange) => exchange.withdraw('USDC', 1, 'dydx1other', undefined, { subaccountId: 0 }),
    dialogue: { ...account, 'POST /cosmos/tx/v1beta1/simulate': { code: 5, message: 'insufficient funds' } },
    throws: new InsufficientFunds(),
  },
  "a transfer from the wallet is a deposit, known by its hash and not by the call's number": {
    call: (exchange) => exchange.transfer('USDC', 1.5, 'main', 'dydx1own', { toSubaccountId: 1 }),
    dialogue: { ...simulation, ...broadcast(signatures.deposit) },
    returns: { id: 'AB12' },
  },
  'one from the wallet to another address would stay with the sender': {
    call: (exchange) => exchange.transfer('USDC', 1.5, 'main', 'dydx1other', { toSubaccountId: 1 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a transfer between subaccounts names both': {
    // An address instead of 'main' as the source is what makes this a transfer between
    // subaccounts.
    call: (exchange) =>
      exchange.transfer('USDC', 1.5, 'dydx1own', 'dydx1other', { fromSubaccountId: 0, toSubaccountId: 1 }),
    dialogue: { ...simulation, ...broadcast(signatures.transfer) },
  },
  "another user's positions are read with sorted parameters, and a short one counts upward": {
    call: (exchange) => exchange.fetchPosition(symbol, { user: 'dydx1other', address: '' }),
    dialogue: {
      'GET /v4/perpetualPositions?address=dydx1other&status=OPEN&subaccountNumber=0': {
        positions: [{ market: 'BTC-USD', side: 'SHORT', size: '-2', entryPrice: '100' }],
      },
    },
    returns: { symbol, side: 'short', contracts: 2, entryPrice: 100 },
  },
  'one list serves transfers and the ledger, until a time too': {
    // An until of 0 is a real time, the start of 1970, and must not pass for a missing one.
    // fetchTransfers drops the DEPOSIT entry, while the ledger keeps both and sorts them oldest
    // first, the reverse of the answer.
    call: async (exchange) => [
      await exchange.fetchTransfers('USDC', undefined, undefined, { until: 0 }),
      await exchange.fetchLedger(undefined, undefined, undefined, { until: 0 }),
    ],
    dialogue: {
      'GET /v4/transfers?address=dydx1own&createdBeforeOrAt=1970-01-01T00%3A00%3A00.000Z&subaccountNumber=0':
        {
          transfers: [
            { id: 'b', type: 'TRANSFER_OUT', symbol: 'USDC', size: '2', createdAt: '2025-01-02T00:00:00Z' },
            { id: 'a', type: 'DEPOSIT', symbol: 'USDC', size: '5', createdAt: '2025-01-01T00:00:00Z' },
          ],
        },
    },
    returns: [
      [{ id: 'b', amount: 2 }],
      [
        { id: 'a', type: 'deposit', direction: 'in' },
        { id: 'b', type: 'transfer', direction: 'out' },
      ],
    ],
  },
  'an unknown order is no outage': {
    // The 404 has an empty body, so the status alone leads to the class; taken for a network
    // failure, it would invite a retry.
    call: (exchange) => exchange.fetchOrder('d09765ac'),
    dialogue: { 'GET /v4/orders/d09765ac': reply({ status: 404, body: {} }) },
    throws: new OrderNotFound(),
  },
});
