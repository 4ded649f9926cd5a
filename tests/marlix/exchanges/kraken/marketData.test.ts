/*
 * Checks what the kraken adapter makes of market data, and with it balances, fees, the nonce and
 * the translation of errors. The first run has no markets, so its cases include the two answers in
 * loading, from which currencies and markets are built. The second run starts with the shared
 * table and can leave them out. Errors are mostly tried on the public time request, which needs
 * neither a symbol nor arguments.
 */
import {
  AuthenticationError,
  BadSymbol,
  DDoSProtection,
  ExchangeError,
  ExchangeNotAvailable,
  InvalidNonce,
  InvalidOrder,
  RateLimitExceeded,
} from '../../../../marlix/base/errors.ts';
import { kraken } from '../../../../marlix/exchanges/kraken/index.ts';
import { now, reply, testAdapter } from '../../harness.ts';
import { credentials, markets } from './fixtures.ts';

/**
 * The data hold the awkward cases on purpose: XXBT has another name in altname, XBT.M is a
 * separate form of the same coin, and XNEW is disabled and has fewer decimals than its pair.
 */
const loading = {
  'GET /0/public/Assets': {
    result: {
      XXBT: { altname: 'XBT', decimals: 10, status: 'enabled' },
      'XBT.M': { altname: 'XBT.M', decimals: 10, status: 'enabled' },
      ZUSD: { altname: 'USD', decimals: 4, status: 'enabled' },
      XNEW: { altname: 'NEW', decimals: 6, status: 'disabled' },
    },
  },
  'GET /0/public/AssetPairs': {
    result: {
      XXBTZUSD: {
        altname: 'XBTUSD',
        wsname: 'XBT/USD',
        base: 'XXBT',
        quote: 'ZUSD',
        pair_decimals: 1,
        cost_decimals: 5,
        tick_size: '0.5',
        lot_decimals: 8,
        leverage_buy: [2, 5],
        fees: [[0, 0.26]],
        fees_maker: [[0, 0.16]],
        ordermin: '0.0001',
        costmin: '0.5',
        status: 'online',
      },
      XNEWZUSD: { altname: 'NEWUSD', base: 'XNEW', quote: 'ZUSD', lot_decimals: 8, leverage_buy: [] },
    },
  },
};
const refused = (error: string) => ({ 'GET /0/public/Time': { error: [error] } });

testAdapter(kraken, credentials, undefined, {
  'markets: an old asset id counts as its other name, and no amount is finer than its currency': {
    // The price step is the tick_size of 0.5, not the 0.1 that pair_decimals would give. NEW has 8
    // lot decimals, but its currency allows 6, so the step is 1e-6. Fees are percentages, 0.26 /
    // 100 = 0.0026, and NEW gets that taker fee though its pair lists none.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: loading,
    returns: {
      'BTC/USD': {
        id: 'XXBTZUSD',
        active: true,
        margin: true,
        taker: 0.0026,
        maker: 0.0016,
        precision: { amount: 1e-8, price: 0.5, cost: 0.00001 },
        limits: { leverage: { min: 1, max: 5 }, amount: { min: 0.0001 }, cost: { min: 0.5 } },
        info: { wsname: 'XBT/USD' },
      },
      'NEW/USD': { active: false, margin: false, taker: 0.0026, precision: { amount: 1e-6 } },
    },
  },
  'the balance road adds up the forms of one asset, but not what is held in another way': {
    // XXBT and XBT both mean BTC: 1.5 + 2 = 3.5 in total, 0.5 of it on hold, so 3 are free. The
    // forms .M and .F keep their suffix, or 12 coins held in another way would seem free to trade.
    // XBT.F is renamed although the list of assets lacks it.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...loading,
      'POST /0/private/BalanceEx': {
        error: [],
        result: {
          XXBT: { balance: '1.5', hold_trade: '0.5' },
          XBT: { balance: '2', hold_trade: '0' },
          'XBT.M': { balance: '4', hold_trade: '0' },
          'XBT.F': { balance: '8', hold_trade: '0' },
        },
      },
    },
    returns: {
      BTC: { free: 3, used: 0.5, total: 3.5 },
      'BTC.M': { total: 4 },
      'BTC.F': { total: 8 },
    },
  },
  'the price road asks for all pairs at once': {
    // Of the paired values the second is used: volume 20 at an average of 105 gives a quote volume
    // of 2100. The change is (110 − 100) / 100 = 10 percent. A pair without a market keeps its raw
    // id instead of breaking the whole answer.
    call: (exchange) => exchange.fetchTickers(),
    dialogue: {
      ...loading,
      'GET /0/public/Ticker': {
        result: {
          XXBTZUSD: {
            a: ['101', '1', '0.1'],
            b: ['99', '1', '0.2'],
            c: ['110', '0.3'],
            v: ['1', '20'],
            p: ['1', '105'],
            l: ['1', '90'],
            h: ['1', '120'],
            o: '100',
          },
          GONEUSD: { c: ['1', '1'] },
        },
      },
    },
    returns: {
      'BTC/USD': {
        last: 110,
        ask: 101,
        askVolume: 0.1,
        bidVolume: 0.2,
        low: 90,
        high: 120,
        baseVolume: 20,
        quoteVolume: 2100,
        percentage: 10,
      },
      GONEUSD: { last: 1 },
    },
  },
});

testAdapter(kraken, credentials, markets, {
  'chosen tickers leave out inactive markets': {
    // OLD/USD is marked inactive in the table and does not reach the query.
    call: (exchange) => exchange.fetchTickers(['BTC/USD', 'OLD/USD']),
    dialogue: { 'GET /0/public/Ticker?pair=XXBTZUSD': { result: { XXBTZUSD: { c: ['1', '1'] } } } },
    returns: { 'BTC/USD': { last: 1 } },
  },
  'a book stands under one of two names; its levels carry their time': {
    // The request names XXBTZUSD but the answer stands under the wsId, XBT/USD. Bids are sorted
    // with the highest first, and a level without a time has undefined in its place.
    call: (exchange) => exchange.fetchOrderBook('BTC/USD', 2),
    dialogue: {
      'GET /0/public/Depth?pair=XXBTZUSD&count=2': {
        result: {
          'XBT/USD': {
            asks: [['101', '1', 7]],
            bids: [
              ['98', '1', 7],
              ['99', '2'],
            ],
          },
        },
      },
    },
    returns: {
      asks: [[101, 1, 7]],
      bids: [
        [99, 2, undefined],
        [98, 1, 7],
      ],
    },
  },
  'candles are asked for from one earlier': {
    // The request starts one candle before 12:00:30, at 11:00:30. The candle of 12:00 began before
    // the wanted time and is dropped again. The volume is the value at index 6, here 8, not the
    // 2.5 before it.
    call: (exchange) => exchange.fetchOHLCV('BTC/USD', '1h', Date.UTC(2025, 0, 1, 12, 0, 30)),
    dialogue: {
      [`GET /0/public/OHLC?pair=XXBTZUSD&interval=60&since=${Date.UTC(2025, 0, 1, 11, 0, 30) / 1000}`]: {
        result: {
          XXBTZUSD: [
            [Date.UTC(2025, 0, 1, 12) / 1000, '1', '4', '0.5', '2', '1.5', '7', 3],
            [Date.UTC(2025, 0, 1, 13) / 1000, '2', '5', '1.5', '3', '2.5', '8', 3],
          ],
        },
      },
    },
    returns: [[Date.UTC(2025, 0, 1, 13), 2, 5, 1.5, 3, 8]],
  },
  'fees are told in percent': {
    call: (exchange) => exchange.fetchTradingFee('BTC/USD'),
    dialogue: {
      'POST /0/private/TradeVolume': {
        result: { fees: { XXBTZUSD: { fee: '0.26' } }, fees_maker: { XXBTZUSD: { fee: '0.16' } } },
      },
    },
    body: { nonce: String(now), pair: 'XXBTZUSD', 'fee-info': 'true' },
    returns: { symbol: 'BTC/USD', taker: 0.0026, maker: 0.0016 },
  },
  'the nonce grows though the clock stands still': {
    // The clock of the harness does not move, so the second nonce has to come from the previous
    // one plus one; a repeated nonce would be refused.
    call: async (exchange) => [await exchange.fetchBalance(), await exchange.fetchBalance()],
    dialogue: { 'POST /0/private/BalanceEx': {} },
    body: { nonce: String(now + 1) },
  },
  'any status but online is maintenance': {
    call: (exchange) => exchange.fetchStatus(),
    dialogue: { 'GET /0/public/SystemStatus': { result: { status: 'post_only' } } },
    returns: { status: 'maintenance' },
  },
  'a fee is cut to the steps of the amount': {
    // Cut, not rounded: rounding to steps of 1e-8 would give 0.12345679.
    call: (exchange) => exchange.feeToPrecision('BTC/USD', '0.1234567899'),
    dialogue: {},
    returns: '0.12345678',
  },
  'a secret that is no Base64 is a wrong login': {
    // The blank and the exclamation mark are not in the Base64 alphabet. The call has to fail
    // before a request is signed with a wrong key.
    call: (exchange) => exchange.fetchBalance(),
    settings: { secret: 'not base64!' },
    dialogue: {},
    throws: new AuthenticationError('kraken cannot read the secret or private key'),
  },
  'an unknown symbol is refused before anything is sent': {
    call: (exchange) => exchange.fetchTicker('BTC/XYZ'),
    dialogue: {},
    throws: new BadSymbol('kraken does not have market symbol BTC/XYZ'),
  },
  'an error text of the table': {
    // The message keeps the whole answer, so that the exchange's own words reach the caller.
    call: (exchange) => exchange.fetchTime(),
    dialogue: refused('EAPI:Invalid nonce'),
    throws: new InvalidNonce('kraken {"error":["EAPI:Invalid nonce"]}'),
  },
  'a limit with a text of its own': {
    // This whole text has an entry of its own, which has to win over the general one for rate
    // limits in the next case.
    call: (exchange) => exchange.fetchTime(),
    dialogue: refused('EAPI:Rate limit exceeded'),
    throws: new DDoSProtection(),
  },
  'any other limit': {
    call: (exchange) => exchange.fetchTime(),
    dialogue: refused('EFunding:Rate limit exceeded'),
    throws: new RateLimitExceeded(),
  },
  'an unknown error text': {
    call: (exchange) => exchange.fetchTime(),
    dialogue: refused('ENew:Something'),
    throws: new ExchangeError('kraken {"error":["ENew:Something"]}'),
  },
  'any other word against an order': {
    // The exact text need not be known: the prefix EOrder is enough for InvalidOrder.
    call: (exchange) => exchange.fetchTime(),
    dialogue: refused('EOrder:Cost minimum not met'),
    throws: new InvalidOrder(),
  },
  'a gateway that fails counts before what it says': {
    // If the body counted first, a passing outage would look like a wrong login, and a caller
    // might give up instead of trying again.
    call: (exchange) => exchange.fetchTime(),
    dialogue: { 'GET /0/public/Time': reply({ status: 520, body: { error: ['EAPI:Invalid key'] } }) },
    throws: new ExchangeNotAvailable(),
  },
});
