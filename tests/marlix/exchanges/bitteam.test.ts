/*
 * Checks the bitteam adapter against written dialogues of requests and answers. The first case
 * builds currencies and markets from three answers; the others start with ETH/USDT, whose number 2
 * goes into requests as pairId. Several cases turn on units or sides: seconds, decimals, maker and
 * taker.
 */
import { InsufficientFunds, OrderNotFound } from '../../../marlix/base/errors.ts';
import { bitteam } from '../../../marlix/exchanges/bitteam/index.ts';
import { inTurn, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The numericId has to be given, since requests name the market by it and not by eth_usdt.
 */
const markets = [{ id: 'eth_usdt', symbol: 'ETH/USDT', numericId: 2 }];

testAdapter(bitteam, credentials, undefined, {
  'currencies take their status from a second list, and have one fee or one for each chain': {
    // A fee may be one text or a map by chain. For USDT the map gives each network its own fee,
    // with Tron and Ethereum renamed to TRC20 and ERC20, and the currency itself shows 2. The
    // steps count decimals: 4 becomes 0.0001 and 2 becomes 0.01.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: {
      'GET /trade/api/currencies': {
        result: {
          currencies: [
            { id: 1, symbol: 'eth', blockChain: 'Ethereum', txLimits: { withdrawCommissionFixed: '0.005' } },
            {
              id: 3,
              symbol: 'usdt',
              blockChain: '',
              txLimits: { withdrawCommissionFixed: { Tron: '2', Ethereum: '7' } },
            },
          ],
        },
      },
      'GET /trade/api/cmc/assets': {
        ETH: { unified_cryptoasset_id: 1, depositStatus: true, withdrawStatus: false },
      },
      'GET /trade/api/marlix/pairs': {
        result: {
          pairs: [{ id: 2, name: 'eth_usdt', baseStep: 4, quoteStep: 2, settings: { limit_usd: '0.1' } }],
        },
      },
    },
    returns: [
      {
        'ETH/USDT': {
          numericId: 2,
          precision: { amount: 0.0001, price: 0.01 },
          limits: { cost: { min: 0.1 } },
        },
      },
      {
        ETH: { fee: 0.005, deposit: true, withdraw: false, networks: { ETH: { id: 'Ethereum' } } },
        USDT: { fee: 2, networks: { TRC20: { fee: 2 }, ERC20: { fee: 7 } } },
      },
    ],
  },
});

testAdapter(bitteam, credentials, markets, {
  'the balance is asked for with a plain login; its sums are no currencies': {
    // The answer mixes a sum called free with the currencies. Read as a currency, it would add a
    // second entry, so the whole list of totals is compared.
    call: async (exchange) => Object.entries((await exchange.fetchBalance()).total),
    dialogue: {
      'GET /trade/api/marlix/balance': {
        result: { free: { ETH: '1' }, ETH: { free: '1', used: '0.5', total: '1.5' } },
      },
    },
    headers: { authorization: `Basic ${Buffer.from('key:secret').toString('base64')}` },
    returns: [['ETH', 1.5]],
  },
  'an order names its market by number': {
    // Numbers travel as texts, and 100.004 is brought to the price step as '100'. The timestamp is
    // in seconds and is multiplied by 1000.
    call: (exchange) => exchange.createOrder('ETH/USDT', 'limit', 'sell', 1, 100.004),
    dialogue: {
      'POST /trade/api/marlix/ordercreate': {
        result: { id: 8, pair: 'eth_usdt', status: 'created', timestamp: 1700000000 },
      },
    },
    body: { pairId: '2', type: 'limit', side: 'sell', amount: '1', price: '100' },
    returns: { id: '8', status: 'open', timestamp: 1700000000000 },
  },
  'the number 0 stands for all markets': {
    // Both calls go to one address. The first answer checks its own body for pairId '2'; the body
    // of the case belongs to the call without a symbol.
    call: async (exchange) => [await exchange.cancelAllOrders('ETH/USDT'), await exchange.cancelAllOrders()],
    dialogue: {
      'POST /trade/api/marlix/cancel-all-order': inTurn(
        reply({ expects: { body: { pairId: '2' } }, body: {} }),
        {},
      ),
    },
    body: { pairId: '0' },
  },
  'the maker of a trade has the other side, and an order and a fee of its own': {
    // The side sell is that of the taker, so the maker has bought. Its order is 8 and its fee
    // 0.004 ETH; the cost is 2 * 100 = 200.
    call: (exchange) => exchange.fetchMyTrades('ETH/USDT'),
    dialogue: {
      'GET /trade/api/marlix/tradesOfUser?pairId=2': {
        result: {
          trades: [
            {
              id: 1,
              isCurrentSide: 'maker',
              side: 'sell',
              timestamp: 1700000000,
              price: '100',
              quantity: '2',
              makerOrderId: 8,
              takerOrderId: 9,
              feeMaker: { symbol: 'eth', amount: '0.004' },
              feeTaker: { symbol: 'usdt', amount: '0.4' },
            },
          ],
        },
      },
    },
    returns: [
      { side: 'buy', order: '8', timestamp: 1700000000000, cost: 200, fee: { cost: 0.004, currency: 'ETH' } },
    ],
  },
  'a transaction counts the smallest units of its currency': {
    // With two decimals, 12345 is divided by 100. The decimals come with the record, and the
    // network is read from the links of its currency.
    call: (exchange) => exchange.fetchDepositsWithdrawals(),
    dialogue: {
      'GET /trade/api/transactionsOfUser': {
        result: {
          transactions: [
            {
              type: 'withdraw',
              status: 'success',
              amount: '12345',
              currency: { symbol: 'usdt', decimals: 2, links: [{ blockChain: 'Tron' }] },
            },
          ],
        },
      },
    },
    returns: [{ type: 'withdrawal', status: 'ok', amount: 123.45, currency: 'USDT', network: 'TRC20' }],
  },
  'our word for a kind of market does not replace the type of an order or of a list': {
    // The word spot must neither overwrite limit in the order nor reach the list, which stays at
    // active. A word that the list knows, such as closed, does go through.
    call: async (exchange) => [
      await exchange.createOrder('ETH/USDT', 'limit', 'sell', 1, 100, { type: 'spot' }),
      await exchange.fetchOpenOrders(undefined, undefined, undefined, { type: 'spot' }),
      await exchange.fetchOrders(undefined, undefined, undefined, { type: 'closed' }),
    ],
    dialogue: {
      'POST /trade/api/marlix/ordercreate': reply({
        expects: { body: /"type":"limit"/ },
        body: { result: { id: 8 } },
      }),
      'GET /trade/api/marlix/ordersOfUser?type=active&limit=100': { result: { orders: [] } },
      'GET /trade/api/marlix/ordersOfUser?type=closed': { result: { orders: [] } },
    },
  },
  'an order that is not there is named in the error': {
    // The body only says that it failed, so the id in the message has to come from the request.
    call: (exchange) => exchange.fetchOrder('8'),
    dialogue: { 'GET /trade/api/marlix/order/8': reply({ status: 404, body: { ok: false } }) },
    throws: new OrderNotFound('bitteam order 8 not found'),
  },
  'another folder can be set for its paths': {
    settings: { options: { apiFolder: 'api/own' } },
    // The folder replaces trade/api/marlix as a whole. The order must still be recognised in the
    // address, so that reading may not rest on the usual folder.
    call: (exchange) => exchange.fetchOrder('8'),
    dialogue: { 'GET /api/own/order/8': reply({ status: 404, body: { ok: false } }) },
    throws: new OrderNotFound('bitteam order 8 not found'),
  },
  'the text of a refusal counts before its code': {
    // The text names the shortage of funds, and so it decides the error class even though a code
    // is present.
    call: (exchange) => exchange.createOrder('ETH/USDT', 'market', 'buy', 1),
    dialogue: {
      'POST /trade/api/marlix/ordercreate': reply({
        status: 400,
        body: { code: 400002, message: 'Insufficient funds' },
      }),
    },
    throws: new InsufficientFunds(),
  },
});
