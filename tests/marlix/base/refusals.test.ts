/*
 * Checks how the words, code and status of a refusal decide which error class it becomes, and so
 * whether it counts as a final no or as a failure that may pass. The first table sends a real call
 * through a small exchange, the second hands finished errors to `asPassing`, and the last test
 * asks `rejectedOrder` for the status of one entry of a batch.
 */
import { expect, test } from 'vitest';
import {
  AuthenticationError,
  BadRequest,
  ExchangeError,
  InvalidOrder,
  RequestTimeout,
  type BaseError,
} from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { asPassing } from '../../../marlix/base/refusals.ts';
import { outcomeOf } from '../harness.ts';

class venue extends Exchange {
  [endpoint: string]: any;

  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      enableRateLimit: false,
      api: { private: { post: ['order'] } },
      exceptions: { exact: { '7': InvalidOrder, '8': RequestTimeout, '9': ExchangeError }, broad: {} },
    });
  }

  override sign(path: string, _group: string, method: string, params: Dict) {
    return { url: `https://venue.test/${path}`, method, body: this.json(params) };
  }

  /**
   * The table writes its codes as numbers, but they arrive as strings because the exchange quotes
   * numbers behind a key. That is why the comparison is with '0' and the exact table has string
   * keys.
   */
  override checkResponse({ code, msg }: Dict, message: string) {
    if (code !== '0') this.throwMatchedException(message, { exact: code, broad: msg });
  }
}

// A specific class from the exact table outranks the words: code 7 stays InvalidOrder despite
// "Internal error", while code 9, mapped to the general ExchangeError, gives way to "system is
// busy". Names of keys such as `timeout` and `server_error` do not count as words.
test.each<[answer: Dict, status: number, name: string, settings?: Dict]>([
  [{ code: 1, msg: 'Request timed out' }, 200, 'ExchangeNotAvailable'],
  [{ code: 9, msg: 'The system is busy, try again' }, 200, 'ExchangeNotAvailable'],
  [{ code: 7, msg: 'Internal error' }, 400, 'InvalidOrder'],
  [{ code: 1, msg: 'Price too low, try again' }, 400, 'ExchangeError'],
  [{ code: 1, msg: 'refused', timeout: 5, server_error: '' }, 200, 'ExchangeError'],
  [{ code: 1, msg: 'refused', link: 'deadline-1' }, 200, 'ExchangeError'],
  [{ code: 1, msg: 'deadline-1 is taken' }, 200, 'ExchangeError'],
  [{ code: 1, msg: 'deadline-1 met a system error' }, 200, 'ExchangeNotAvailable'],
  [{ code: 1, msg: 'refused' }, 401, 'AuthenticationError'],
  [{ code: 1, msg: 'refused' }, 403, 'PermissionDenied'],
  [{ code: 1, msg: 'refused' }, 429, 'RateLimitExceeded'],
  [{ code: 1, msg: 'refused' }, 504, 'RequestTimeout'],
  [{ code: 1, msg: 'refused' }, 500, 'ExchangeNotAvailable'],
  [{ code: 1, msg: 'refused' }, 500, 'ExchangeError', { statusesOfRefusals: [500] }],
])('%j with the status %i is %s', async (answer, status, name, settings) => {
  const text = async () => JSON.stringify(answer);
  const fetchImplementation = async () => ({ status, statusText: '', headers: {}, text });
  const exchange = new venue({ ...settings, fetchImplementation });
  // The order carries the link deadline-1, so an answer that repeats it quotes the caller. That
  // alone must not look like a timeout, yet "system error" beside it still counts.
  const { error } = await outcomeOf(() => exchange.privatePostOrder({ link: 'deadline-1' }));
  expect(error?.constructor.name).toBe(name);
});

// Words about limits or outages replace a general class, but InvalidOrder keeps its class even
// with "rate limit exceeded" in its text.
test.each<[error: BaseError, name: string]>([
  [new AuthenticationError('venue {"msg":"too.many.request"}'), 'RateLimitExceeded'],
  [new ExchangeError('venue Too Many Websocket Messages!'), 'RateLimitExceeded'],
  [new ExchangeError('venue {"msg":"Exceeds connection limit of single user."}'), 'RateLimitExceeded'],
  [new ExchangeError('venue {"msg":"Reached limit of open channels"}'), 'ExchangeError'],
  [new BadRequest('venue {"code":-32603,"message":"Internal error"}'), 'ExchangeNotAvailable'],
  [new ExchangeError('venue {"code":3,"message":"service unavailable"}'), 'ExchangeNotAvailable'],
  [new AuthenticationError('venue {"msg":"invalid key"}'), 'AuthenticationError'],
  [new ExchangeError('venue {"event":"channel-conn-count-error","connCount":"30"}'), 'ExchangeError'],
  [new InvalidOrder('venue rate limit exceeded'), 'InvalidOrder'],
])('a refused subscription: %s', (error, name) => {
  expect(asPassing(error).constructor.name).toBe(name);
});

const statusOf = (refusal: unknown) => new venue().rejectedOrder(refusal).status;

// An undefined status means that the outcome is open. Code 8 maps to RequestTimeout and gets there
// without any words, whereas code '7' is a definite InvalidOrder and stays rejected although its
// text says "system error".
test('a refused entry of a batch has no status where its order may have been placed', () => {
  expect(statusOf({ code: 1, msg: 'refused', orderLinkId: 'deadline-1' })).toBe('rejected');
  expect(statusOf({ code: '7', msg: 'system error' })).toBe('rejected');
  expect(statusOf({ code: 8, msg: '' })).toBeUndefined();
  expect(statusOf({ error: { message: 'Timed out' } })).toBeUndefined();
  expect(statusOf('EGeneral:Internal error')).toBeUndefined();
});
