/*
 * Plays scripted conversations with a venue and compares what the calls return or throw. An entry
 * pairs a `call` with `streams`, keyed by address, whose steps follow one another: what the
 * exchange sends, what it gets, time that passes, a close. HTTP answers come from `dialogue`. The
 * cases go from the shared login through refused requests and orders whose outcome is unknown to
 * listen keys and tokens that run out.
 */
import { expect, vi } from 'vitest';
import { AuthenticationError, RateLimitExceeded } from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { failureOf, inTurn, now, reply, testStreams, type Step } from '../../streamingHarness.ts';
import { venue } from '../../venue.ts';
import {
  BTC,
  credentials,
  ETH,
  login,
  markets,
  ok,
  orders,
  refusal,
  sends,
  sub,
  trade,
  url,
} from './venueFrames.ts';

const order = (id: string) => orders({ id, symbol: BTC });
const cancel = (id: string) => sends({ cancel: id });
/**
 * The exchange chooses the request id, so the reply is built from the frame that was sent. The
 * outer id matches the reply to its request, the inner one is the order's.
 */
const answer = (id: string): Step => ({ gets: (sent: Dict) => ({ id: sent.id, answer: { id } }) });
const funds = (total: number) => ({ gets: { account: 'spot', balance: { EUR: { total } } } });
/**
 * The listen key case lets 60 000 ms pass twice without a frame; pings that go unanswered must not
 * end its connection meanwhile.
 */
const withoutPings = { streaming: { keepAlive: 0 } };

/**
 * The key that has expired is handed in and grows by one x, so 'xx' shows a replacement of a known
 * key and 'x' a start from nothing. This one is valid for 900 ms, the next names no term.
 */
const obtain = async (expired = '') => ({ key: `${expired}x`, validForMs: 900 });
const obtainLasting = async (expired = '') => `${expired}x`;

testStreams(venue, credentials, markets, {
  'private streams share one login, also when it is confirmed twice': {
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchOrders(), exchange.watchOrders(BTC)])),
      await exchange.watchOrders(),
    ],
    streams: { [url]: [login, ok, ok, sub('orders'), order('a'), order('b')] },
    returns: [[{ id: 'a' }], [{ id: 'a' }], [{ id: 'b' }]],
  },
  'a login that is refused, by any class of error, or not answered fails its callers only and is tried again':
    {
      call: async (exchange) => {
        await exchange.watchTrades(BTC);
        // This call waits through all the failed logins. It can get trade 1 only if none of them
        // has ended the connection that it shares with them.
        const trades = exchange.watchTrades(BTC);
        const failures = [];
        // The three tries meet the refusal, the 401 and the 10 000 ms of silence; the call for
        // orders after the loop meets the ok. The script expects a fresh login before each of the
        // four.
        for (let tries = 0; tries < 3; tries++) failures.push(await failureOf(exchange.watchOrders()));
        return [failures, await exchange.watchOrders(), await trades];
      },
      streams: {
        [url]: [
          sub('trades:BTCEUR'),
          trade(0),
          ...[refusal('busy'), { gets: { error: '401' } }, { passes: 10_000 }, ok].flatMap((step) => [
            login,
            step,
          ]),
          sub('orders'),
          order('a'),
          trade(1),
        ],
      },
      returns: [
        [
          'ExchangeError: venue busy',
          'AuthenticationError: venue 401',
          `RequestTimeout: venue ${url} did not answer the login within 10000 ms`,
        ],
        [{ id: 'a' }],
        [{ id: 1 }],
      ],
    },
  'when the exchange ends the session, the next call logs in and subscribes again': {
    call: async (exchange) => {
      await exchange.watchOrders();
      // The failed call does not log in again by itself: its error reaches the caller, and the
      // second login in the script belongs to the call that follows.
      return [await failureOf(exchange.watchOrders()), await exchange.watchOrders()];
    },
    streams: {
      [url]: [
        login,
        ok,
        sub('orders'),
        order('a'),
        { gets: { error: '401' } },
        login,
        ok,
        sub('orders'),
        order('b'),
      ],
    },
    returns: ['AuthenticationError: venue 401', [{ id: 'b' }]],
  },
  'a subscription that is refused for want of a login has the next call log in': {
    // The login had been confirmed when the subscription was refused with 401. The script expects
    // a second login before the second subscription, so the refusal has to undo the confirmed one.
    call: (exchange) => exchange.watchOrders().catch(() => exchange.watchOrders()),
    streams: { [url]: [login, ok, sub('orders'), refusal('401'), login, ok, sub('orders'), order('a')] },
    returns: [{ id: 'a' }],
  },
  'without credentials nothing is sent': {
    call: (exchange) => exchange.watchOrders(),
    settings: { apiKey: '' },
    streams: {},
    throws: new AuthenticationError('venue requires "apiKey" credential'),
  },
  'neither the log nor an error shows what the login carried': {
    call: async (exchange) => {
      const lines: unknown[] = [];
      // The last value of a log call is the frame, as text when sent and as an object when
      // received.
      exchange.log = (...values) => lines.push(values.at(-1));
      exchange.verbose = true;
      // The reply repeats both login values in its error text, so they could leak through the sent
      // frame, the received frame and the error. The pattern picks the two frames out of the other
      // log lines.
      return [
        await failureOf(exchange.watchOrders()),
        lines.filter((line) => /login|bad/.test(JSON.stringify(line))),
      ];
    },
    streams: {
      [url]: [login, { gets: (sent: Dict) => ({ id: sent.id, error: `bad ${sent.login.join(' ')}` }) }],
    },
    returns: [
      'ExchangeError: venue bad *** ***',
      ['{"id":1,"login":["***","***"]}', { error: 'bad *** ***' }],
    ],
  },
  'each request gets its own answer; a refused one leaves the login alone, and none leaves anything behind': {
    call: async (exchange) => {
      // The reply for b comes first. The 401 then takes its id from the second argument, the frame
      // sent before the last one, which is the cancel of a. No login stands before the cancel of
      // c, so that 401 must not have cost the session.
      const first = await Promise.all([failureOf(exchange.cancelOrderWs('a')), exchange.cancelOrderWs('b')]);
      const last = await exchange.cancelOrderWs('c');
      const { subscriptions, futures, requests } = exchange.client(url);
      // The hashes of subscriptions and futures are counted together with the open requests; a sum
      // of 0 means that even the refused request has been cleared away.
      return [...first, last, Object.keys({ ...subscriptions, ...futures }).length + requests.size];
    },
    streams: {
      [url]: [
        login,
        ok,
        cancel('a'),
        cancel('b'),
        answer('b'),
        { gets: (_last: Dict, { id }: Dict) => ({ id, error: '401' }) },
        cancel('c'),
        answer('c'),
      ],
    },
    returns: ['AuthenticationError: venue 401', { id: 'b' }, { id: 'c' }, 0],
  },
  'a refused request may be a failure of the exchange, unless it only repeats what the caller called so': {
    // Both replies are plain error texts. "deadline" is the order id that the caller passed in, so
    // its return in the message says nothing about the state of the exchange, while "system busy"
    // does.
    call: async (exchange) => [
      await failureOf(exchange.cancelOrderWs('a')),
      await failureOf(exchange.cancelOrderWs('deadline')),
    ],
    streams: {
      [url]: [
        login,
        ok,
        cancel('a'),
        { gets: ({ id }: Dict) => ({ id, error: 'system busy' }) },
        cancel('deadline'),
        { gets: ({ id }: Dict) => ({ id, error: 'no deadline' }) },
      ],
    },
    returns: ['ExchangeNotAvailable: venue system busy', 'ExchangeError: venue no deadline'],
  },
  'a request does not wait behind subscriptions; one that has timed out in the queue is never sent': {
    call: async (exchange) => {
      await exchange.watchTrades(BTC);
      // The first subscription has used the free turn, so this one would wait 60 000 ms. The
      // cancel of a still goes out at once, since requests have a throttler of their own.
      void failureOf(exchange.watchTrades(ETH));
      const first = await exchange.cancelOrderWs('a');
      // The cancel of b queues behind that of a for 60 000 ms and times out after 10 000.
      const failure = await failureOf(exchange.cancelOrderWs('b'));
      // Clearing the queue and sleeping 5 ms gives a leftover frame its chance to go out. The
      // script has no step for a cancel of b, so none may be sent.
      exchange.client(url).requestThrottler!.clear();
      await exchange.sleep(5);
      return [first, failure];
    },
    settings: { enableRateLimit: true, rateLimit: 60_000 },
    streams: {
      [url]: [sub('trades:BTCEUR'), trade(1), login, ok, cancel('a'), answer('a'), { passes: 10_000 }],
    },
    returns: [
      { id: 'a' },
      expect.stringMatching(/^RequestTimeout: venue .* did not answer request \d within/),
    ],
  },
  'a refusal that may be about an order shows no secret either': {
    // The refusal carries no request id, so it cannot be tied to the cancel, whose outcome stays
    // unknown. The key in its text must be masked in the wrapping error as well.
    call: (exchange) => failureOf(exchange.cancelOrderWs('a')),
    streams: { [url]: [login, ok, cancel('a'), { gets: { error: 'bad long-api-key' } }] },
    returns: 'NetworkError: the request was not answered, and may have been carried out: venue bad ***',
  },
  'close() leaves open what became of an order that has gone out, and ends all other calls': {
    call: async (exchange) => {
      await exchange.watchTrades(BTC);
      const tryToCancel = () => failureOf(exchange.cancelOrderWs('1'));
      // The program tries again at once, which must not go out any more.
      const cancelled = (async () => [await tryToCancel(), await tryToCancel()])();
      // Trade 1 follows the cancel in the script, so its arrival proves that the cancel has gone
      // out before close() is called. Trade 2 does the same for the question below.
      await exchange.watchTrades(BTC);
      // Nothing comes of a question.
      const question = failureOf(exchange.fetchOpenOrdersWs());
      await exchange.watchTrades(BTC);
      const update = failureOf(exchange.watchTrades(BTC));
      await exchange.close();
      // Only the first cancel may have been carried out, so it alone ends as a NetworkError. The
      // second try starts after close() and is never sent, and an unanswered question changes
      // nothing at the exchange.
      return [await question, ...(await cancelled), await update];
    },
    streams: {
      [url]: [
        sub('trades:BTCEUR'),
        trade(0),
        login,
        ok,
        cancel('1'),
        trade(1),
        sends({ list: 'open' }),
        trade(2),
      ],
    },
    returns: [
      'ExchangeClosedByUser: venue closedByUser',
      'NetworkError: the request was not answered, and may have been carried out: venue closedByUser',
      'ExchangeClosedByUser: venue closedByUser',
      'ExchangeClosedByUser: venue closedByUser',
    ],
  },
  'who is turned away by a message that names no request leaves open what became of an order': {
    // The settings turn "busy" into RateLimitExceeded, which a caller could read as "nothing was
    // done". For a cancel that is already out this is not known, so the caller gets a NetworkError
    // instead.
    call: (exchange) => failureOf(exchange.cancelOrderWs('1')),
    settings: { exceptions: { exact: { busy: RateLimitExceeded } } },
    streams: { [url]: [login, ok, cancel('1'), { gets: { error: 'busy' } }] },
    returns: 'NetworkError: the request was not answered, and may have been carried out: venue busy',
  },
  'callers share one listen key, which is renewed; when that fails they hear of it and get a new one': {
    call: async (exchange) => {
      // Both calls are served by one POST, since the second reply already holds the other key.
      // After 60 000 ms the first PUT succeeds and funds 2 arrive on the same stream; the next PUT
      // gets a 401, which fails the waiting call, with the key masked.
      await Promise.all([exchange.watchBalance(), exchange.watchBalance()]);
      const renewed = await exchange.watchBalance();
      return [renewed, await failureOf(exchange.watchBalance()), await exchange.watchBalance()];
    },
    settings: withoutPings,
    dialogue: {
      'POST /key': inTurn({ key: 'first-key' }, { key: 'second-key' }),
      'PUT /key': inTurn({}, reply({ status: 401, body: 'no first-key' })),
    },
    streams: {
      [`${url}/first-key`]: [
        funds(1),
        { passes: 60_000 },
        { after: 'PUT /key' },
        funds(2),
        { passes: 60_000 },
      ],
      [`${url}/second-key`]: [funds(3)],
    },
    returns: [
      { EUR: { total: 2 } },
      expect.stringMatching(/^NetworkError: .* no \*\*\*$/),
      { EUR: { total: 3 } },
    ],
  },
  'no key is kept that was missing, that the handshake refused, or from before close': {
    call: async (exchange) => {
      // The four replies to POST are used up in turn: the first holds no key, the second key fails
      // in the handshake, the third works until close(), and the last call must ask for the
      // fourth.
      const failures = [await failureOf(exchange.watchBalance()), await failureOf(exchange.watchBalance())];
      await exchange.watchBalance();
      await exchange.close();
      return [failures, await exchange.watchBalance()];
    },
    dialogue: { 'POST /key': inTurn({}, { key: 'a-refused' }, { key: 'a-closed' }, { key: 'a-last' }) },
    streams: {
      [`${url}/a-refused`]: [{ refuses: 401 }],
      [`${url}/a-closed`]: [funds(1)],
      [`${url}/a-last`]: [funds(2)],
    },
    returns: [
      [
        'AuthenticationError: venue got no key for its private stream',
        expect.stringMatching(/^AuthenticationError/),
      ],
      { EUR: { total: 2 } },
    ],
  },
  'a key that was not renewed in time, because the computer slept, is replaced': {
    call: async (exchange) => {
      const terms = { obtain: obtainLasting, renew: async () => {}, renewEveryMs: 1_200_000 };
      const keys = [await exchange.streamKey('key', terms), await exchange.streamKey('key', terms)];
      // This moves the clock by eight hours without firing any timer, as sleep does. The renewal
      // due after 20 minutes has not run, so the key counts as lost and obtain is given the old
      // one, hence 'xx'.
      vi.setSystemTime(now + 8 * 3_600_000);
      return [...keys, await exchange.streamKey('key', terms)];
    },
    streams: {},
    returns: ['x', 'x', 'xx'],
  },
  'a token is used until it runs out, or until its connection ends where it lives with that': {
    call: async (exchange) => {
      // After 899 ms the token still holds, and one more millisecond completes its 900, so 'xx'
      // replaces it. The close then drops the token altogether, and the next one starts again at
      // 'x'.
      const token = () => exchange.streamKey('token', { obtain, url, endsWithConnection: true });
      const tokens = [await token()];
      for (let frames = 0; frames < 3; frames++) {
        await failureOf(exchange.watchTrades(BTC));
        tokens.push(await token());
      }
      return tokens;
    },
    streams: {
      [url]: [sub('trades:BTCEUR'), { passes: 899 }, trade(1), { passes: 1 }, trade(2), { closes: 1000 }],
    },
    returns: ['x', 'x', 'xx', 'x'],
  },
  'a key that a connection keeps alive does not run out for who calls': {
    call: async (exchange) => {
      // The token is good for 900 ms and 1000 pass, but the renewal every 600 ms extends it, so
      // the second call gets the same 'x'.
      const terms = { obtain, renew: async () => {}, renewEveryMs: 600, url };
      const first = await exchange.streamKey('token', terms);
      await exchange.watchTrades(BTC);
      return [first, await exchange.streamKey('token', terms)];
    },
    streams: { [url]: [sub('trades:BTCEUR'), { passes: 1000 }, trade(1)] },
    returns: ['x', 'x'],
  },
});
