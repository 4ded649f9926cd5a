/*
 * Checks how often a request is sent when it fails, which depends on whether a repetition could
 * pay or order twice. The `venue` class offers payments, orders, cancels and reads whose paths and
 * methods often hide what they do, and `play` answers them by path and records the paths asked
 * for. A test then compares that record with the expected one. The general setting allows two
 * repetitions, so a harmless call that keeps failing appears three times, while a payment or an
 * order that may have arrived appears once.
 */
import { expect, test } from 'vitest';
import {
  BadResponse,
  ExchangeNotAvailable,
  NullResponse,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { Deferred } from '../../../marlix/base/ws/deferred.ts';

/** Pays by GET, on paths that tell nothing. */
class venue extends Exchange {
  [endpoint: string]: any;

  /**
   * Three sources can mark a call as moving money: the `movesMoney` flag of a table entry, the
   * names in `moneyOperations`, and the path or method itself. `gift` is a GET that pays and
   * `read` a POST that does not, so the HTTP method alone cannot decide.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      enableRateLimit: false,
      has: { fetchOrder: true },
      api: {
        public: { get: ['time'] },
        private: {
          get: { pay: 1, balance: 1, account: 1, gift: { movesMoney: true } },
          post: { repay: 1, order: 1, cancel: 1, read: { movesMoney: false } },
        },
        web: { get: ['page'] },
      },
      moneyOperations: ['stake'],
      options: { maxRetriesOnFailure: 2 },
    });
  }

  override sign(path: string, _group: string, method: string, params: Dict) {
    return { url: this.withQuery(`https://venue.test/${path}`, params), method };
  }

  /**
   * The params are passed on except for `network`, so a `maxRetriesOnFailure` given by the caller
   * reaches the request.
   */
  override async withdraw(code: string, _amount: number, _address: string, _tag?: string, params: Dict = {}) {
    return this.privateGetPay({ code, ...this.omit(params, 'network') });
  }

  override async createOrder(...[symbol, , , , , params = {}]: Parameters<Exchange['createOrder']>) {
    // `before` is a hook for the tests: it runs while the order is under way, so that other
    // requests can be sent inside the operation, and it is taken out before the order itself is
    // sent.
    const { before, ...query } = params;
    await before?.();
    return this.privatePostOrder({ symbol, ...query });
  }

  /** Sends nothing of the params that all orders share. */
  override async createOrders(orders: any[]) {
    return this.privatePostOrder({ ops: orders.map(({ symbol, params }) => ['new', { symbol, ...params }]) });
  }

  override async cancelOrder(id: string, _symbol?: string, params: Dict = {}) {
    await this.privatePostCancel({ id, ...params });
    return this.safeOrder({ id });
  }

  /**
   * Reads the same path as `fetchMarkets`, so `page` in a record can stem from either method.
   */
  override async fetchOrder(_id: string, _symbol?: string, params: Dict = {}) {
    return this.webGetPage(params);
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.webGetPage(params);
  }

  /** Hands its params to the lookup, not to the payment. */
  override async addMargin(_symbol: string, _amount: number, params: Dict = {}) {
    await this.privateGetBalance(params);
    return this.privateGetPay();
  }

  /**
   * The path and the GET tell nothing here; the operation is known as a payment by its name in
   * `moneyOperations`. `before` runs inside it, on the way to the payment.
   */
  async stake(before: () => unknown = () => {}) {
    await before();
    return this.privateGetPay();
  }
}

const failure = { status: 503, body: '' };
const success = { status: 200, body: '{}' };
const busy = { status: 429, body: '' };
const page = { status: 200, body: '<html>Maintenance' };
/**
 * The status says that the request arrived, but the JSON ends inside the id, so the outcome cannot
 * be read.
 */
const cutOff = { status: 200, body: '{"id":"1' };

/** An exchange with the paths that it was asked for; those without an answer fail. */
function play(answers: { [path: string]: typeof success | PromiseLike<typeof success> } = {}) {
  const asked: string[] = [];
  const exchange = new venue({
    fetchImplementation: async (url: string) => {
      const path = new URL(url).pathname.slice(1);
      asked.push(path);
      // An answer may also be a promise, which lets a test hold one request open while others run.
      // A path without an answer gets the 503.
      const { status, body } = await (answers[path] ?? failure);
      return { status, statusText: '', headers: {}, text: async () => body };
    },
  });
  // The pauses between repetitions are skipped, which keeps the tests fast and leaves the number
  // of requests as it is.
  exchange.sleep = async () => {};
  return { exchange, asked };
}

const buy = (exchange: venue, params?: Dict) => exchange.createMarketBuyOrder('A/B', 1, params);

const withdraw = (exchange: venue, params?: Dict) => exchange.withdraw('BTC', 1, 'bc1q', undefined, params);

// The strings list the paths in the order in which they were sent. A withdrawal with
// `maxRetriesOnFailure: 1` goes out twice because the caller asked for it. In the last row the
// withdrawal sends `pay` once, and the bare GET after it is an ordinary read again and sends it
// three times, which makes four.
test.each<[string, (exchange: venue) => Promise<unknown>, string]>([
  ['a withdrawal', withdraw, 'pay'],
  ['one that asks for a repetition', (exchange) => withdraw(exchange, { maxRetriesOnFailure: 1 }), 'pay pay'],
  [
    'a payment without the params, by its second name',
    (exchange) => exchange.add_margin('', 1),
    'balance pay',
  ],
  ['an operation that the adapter names', (exchange) => exchange.stake(), 'pay'],
  [
    'a public read on its way',
    (exchange) => exchange.stake(() => exchange.publicGetTime()),
    'time time time',
  ],
  [
    'the list of markets on the way to a payment',
    (exchange) => exchange.stake(() => exchange.loadMarkets()),
    'page page page',
  ],
  [
    'the question what became of an order that is to be replaced',
    (exchange) => {
      // The markets are set beforehand, so the pages counted here belong to `fetchOrder`. The
      // cancel succeeds, then the question is put six times with three requests each, 18 pages in
      // all, and no new order is sent while the fate of the old one is unknown.
      exchange.setMarkets([]);
      return exchange.editOrder('1', 'A/B', 'limit', 'buy', 1, 1);
    },
    `cancel${' page page page'.repeat(6)}`,
  ],
  [
    'a question on the way to an order',
    (exchange) => buy(exchange, { before: () => exchange.privateGetAccount() }),
    'account account account',
  ],
  ['a bare call whose path tells', (exchange) => exchange.privatePostRepay(), 'repay'],
  ['a bare call whose table entry tells', (exchange) => exchange.privateGetGift(), 'gift'],
  [
    'a read after a payment',
    (exchange) => withdraw(exchange).catch(() => exchange.privateGetPay()),
    'pay pay pay pay',
  ],
])('how often %s is sent', async (_name, call, paths) => {
  // The lookup and the cancel succeed, so that the calls which pass through them get as far as the
  // step that is to fail.
  const { exchange, asked } = play({ balance: success, cancel: success });
  await expect(call(exchange)).rejects.toThrow(ExchangeNotAvailable);
  expect(asked.join(' ')).toBe(paths);
});

test('a read beside a withdrawal is repeated, and the withdrawal is not', async () => {
  // Holding back the answer keeps the withdrawal under way during the whole read, so a mark kept
  // for the exchange as a whole would wrongly stop the repetitions of the read.
  const pay = new Deferred<typeof failure>();
  const { exchange, asked } = play({ pay });
  const withdrawal = withdraw(exchange);
  await expect(exchange.privateGetBalance()).rejects.toThrow(ExchangeNotAvailable);
  pay.resolve(failure);
  await expect(withdrawal).rejects.toThrow(ExchangeNotAvailable);
  // Sorted, because the order in which requests side by side are sent does not matter here.
  expect(asked.toSorted().join(' ')).toBe('balance balance balance pay');
});

test.each<[string, (exchange: venue) => Promise<unknown>]>([
  ['an order', buy],
  [
    'a list of orders',
    (exchange) => exchange.createOrders([{ symbol: 'A/B', type: 'market', side: 'buy', amount: 1 }]),
  ],
])('reads and cancels beside %s are repeated, and it is not', async (_name, place) => {
  const order = new Deferred<typeof failure>();
  const { exchange, asked } = play({ order });
  const placing = place(exchange);
  // `privatePostRead` is a POST, but its table entry says that it moves no money, so it is
  // repeated like the GET and the cancel.
  const others = ['privateGetBalance', 'privatePostRead', 'cancelOrder'];
  for (const other of others) await expect(exchange[other]('1')).rejects.toThrow(ExchangeNotAvailable);
  order.resolve(failure);
  await expect(placing).rejects.toThrow(ExchangeNotAvailable);
  expect(asked.toSorted().join(' ')).toBe(
    'balance balance balance cancel cancel cancel order read read read',
  );
});

test('an order is repeated only after it was turned away', async () => {
  // A 503 leaves open whether the order was placed, so it is sent once. Asking for one repetition
  // adds two requests, which brings the record to three.
  const lost = play();
  await expect(buy(lost.exchange)).rejects.toThrow(ExchangeNotAvailable);
  expect(lost.asked).toHaveLength(1);
  await expect(buy(lost.exchange, { maxRetriesOnFailure: 1 })).rejects.toThrow(ExchangeNotAvailable);
  expect(lost.asked).toHaveLength(3);
  // A 429 says that the request was not carried out, so the general setting may repeat the order.
  // The withdrawal is still sent once.
  const turnedAway = play({ order: busy, pay: busy });
  await expect(buy(turnedAway.exchange)).rejects.toThrow(RateLimitExceeded);
  await expect(withdraw(turnedAway.exchange)).rejects.toThrow(RateLimitExceeded);
  expect(turnedAway.asked.join(' ')).toBe('order order order pay');
});

// Even an explicit `maxRetriesOnFailure` does not repeat an order or a withdrawal here, so the
// four calls make four requests. A cancel and a read do no harm twice: the cancel goes out twice
// as asked, and the read three times by the general setting.
test('a bare order whose answer breaks off has arrived, and is not repeated, even if asked', async () => {
  const { exchange, asked } = play({ order: cutOff, pay: cutOff, cancel: cutOff, read: cutOff });
  const again = { maxRetriesOnFailure: 1 };
  await expect(exchange.privatePostOrder()).rejects.toThrow(BadResponse);
  await expect(exchange.privatePostOrder(again)).rejects.toThrow(BadResponse);
  await expect(buy(exchange, again)).rejects.toThrow(BadResponse);
  await expect(withdraw(exchange, again)).rejects.toThrow(BadResponse);
  expect(asked.splice(0).join(' ')).toBe('order order order pay');
  await expect(exchange.cancelOrder('1', undefined, again)).rejects.toThrow(BadResponse);
  await expect(exchange.privatePostRead()).rejects.toThrow(BadResponse);
  expect(asked.join(' ')).toBe('cancel cancel read read read');
});

test('an order whose answer tells nothing is not repeated, whatever error the adapter makes of that', async () => {
  for (const body of ['{}', 'null', '']) {
    const silence = { status: 200, body };
    const { exchange, asked } = play({ order: silence, pay: silence, cancel: silence });
    // The adapter throws its own error for the silence, and the order must still end as a
    // BadResponse and not be sent again.
    exchange.handleErrors = () => {
      throw new NullResponse('nothing');
    };
    const again = { maxRetriesOnFailure: 1 };
    await expect(buy(exchange, again)).rejects.toThrow(BadResponse);
    await expect(exchange.privatePostOrder(again)).rejects.toThrow(BadResponse);
    await expect(withdraw(exchange, again)).rejects.toThrow(BadResponse);
    await expect(exchange.cancelOrder('1', undefined, again)).rejects.toThrow(BadResponse);
    await expect(exchange.privatePostCancel()).rejects.toThrow(BadResponse);
    // Two orders and one withdrawal go out once each. The five cancels are two from the call that
    // asks for one repetition and three from the bare call under the general setting.
    expect(asked.join(' ')).toBe('order order pay cancel cancel cancel cancel cancel');
  }
});

// The first bare order is sent once and the second, which asks for a repetition itself, twice.
// After a 429 the general setting does apply, and a single call makes three requests.
test('general settings repeat no bare order that may have been placed', async () => {
  const { exchange, asked } = play();
  const again = { maxRetriesOnFailure: 1 };
  await expect(exchange.privatePostOrder()).rejects.toThrow(ExchangeNotAvailable);
  await expect(exchange.privatePostOrder(again)).rejects.toThrow(ExchangeNotAvailable);
  expect(asked.splice(0).join(' ')).toBe('order order order');
  const turnedAway = play({ order: busy });
  await expect(turnedAway.exchange.privatePostOrder()).rejects.toThrow(RateLimitExceeded);
  expect(turnedAway.asked.join(' ')).toBe('order order order');
});

test('the address of a bare call tells whether it places an order or spends money', async () => {
  // Words in the address decide, not their mere presence: `order` in `orders/cancel` or
  // `trade-account/order` does not stop a repetition, while `convert/acceptQuote` is held back and
  // `convert/quote` is not.
  const placing =
    'order/cancelReplace orderList/oco {mode}/order/place plan/placePlan futures/close-position';
  const spending = 'rfq/execute-quote convert/acceptQuote my/coin/send createVoucher';
  const harmless = 'orders/cancel stoporder v1/mytrades trade-account/order convert/quote';
  const repeated: string[] = [];
  for (const path of `${placing} ${spending} ${harmless}`.split(' ')) {
    const { exchange, asked } = play();
    await expect(exchange.request(path, 'private', 'POST')).rejects.toThrow(ExchangeNotAvailable);
    if (asked.length > 1) repeated.push(path);
  }
  // The repeated paths are collected in the order of the list, so one comparison shows both a
  // harmless path that was held back and a risky one that was repeated.
  expect(repeated.join(' ')).toBe(harmless);
});

test('a payment that was turned away while an order is under way is not repeated', async () => {
  const { exchange, asked } = play({ repay: busy, order: success });
  // The failed payment is caught, so the order goes on. Being inside an order must not lend the
  // payment the order's rule, by which a 429 allows a repetition.
  const before = () => exchange.privatePostRepay().catch(() => {});
  await buy(exchange, { before });
  expect(asked.join(' ')).toBe('repay order');
});

test('payments side by side do not vouch for each other', async () => {
  const { exchange, asked } = play();
  // This stake waits for a withdrawal of its own before it pays, so it sends two payments while
  // the other two calls send one each. The four requests show that the end of one payment does not
  // lift the mark from another.
  const late = exchange.stake(() => withdraw(exchange).catch(() => {}));
  await Promise.allSettled([late, withdraw(exchange), exchange.stake()]);
  expect(asked.join(' ')).toBe('pay pay pay pay');
});

test('a web page is no answer to a payment by GET, but may be read on the way to one', async () => {
  const { exchange } = play({ pay: page, page });
  await expect(withdraw(exchange)).rejects.toThrow(BadResponse);
  expect(exchange.last_request_url).toBe('https://venue.test/pay?code=BTC');
  let read;
  // The page is stored outside the operation, because the stake itself is rejected afterwards,
  // when its payment gets a web page as the answer.
  const readPage = async () => (read = await exchange.fetchWebEndpoint('stake', 'webGetPage', false));
  await expect(exchange.stake(readPage)).rejects.toThrow(BadResponse);
  expect(read).toBe(page.body);
});
