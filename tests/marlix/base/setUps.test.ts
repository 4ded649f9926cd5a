/*
 * Checks that `setUpOnce` runs one set-up per key for its callers. The helper's start function
 * adds a deferred to `logins` per run, so the length of that list counts the set-ups begun, and
 * each test settles them by index in the order it needs.
 */
import { expect, test } from 'vitest';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { Deferred } from '../../../marlix/base/ws/deferred.ts';

/** An exchange whose logins end when the test says so. */
function withLogins() {
  const exchange = new Exchange();
  const logins: Deferred<string>[] = [];
  const start = async () => logins[logins.push(new Deferred<string>()) - 1]!;
  const logIn = (key = 'login') => exchange.setUpOnce(key, start, (token) => token !== 'expired');
  return { exchange, logins, logIn };
}

test('callers share the set-up of a key, and its renewal once it has expired', async () => {
  const { logins, logIn } = withLogins();
  // Start must run within the call itself, since logins[0] and logins[1] are settled right after
  // it. 'expired' still reaches those who waited; only the next round begins logins[2], while
  // 'other' keeps its token.
  const first = Promise.all([logIn(), logIn(), logIn('other')]);
  logins[0]!.resolve('expired');
  logins[1]!.resolve('other');
  expect(await first).toEqual(['expired', 'expired', 'other']);
  const second = Promise.all([logIn(), logIn(), logIn('other')]);
  logins[2]!.resolve('new');
  expect([await second, await logIn(), logins.length]).toEqual([['new', 'new', 'other'], 'new', 3]);
});

test('a failure reaches all who wait and is forgotten', async () => {
  const { logins, logIn } = withLogins();
  const waiting = [logIn(), logIn()].map((login) => login.catch(String));
  logins[0]!.reject(new Error('refused'));
  expect(await Promise.all(waiting)).toEqual(['Error: refused', 'Error: refused']);
  // Nothing settles this login, so it is not awaited; a remembered failure would leave the count
  // at 1.
  void logIn();
  expect(logins).toHaveLength(2);
});

test('the late failure of a forgotten set-up leaves its successor alone', async () => {
  const { exchange, logins, logIn } = withLogins();
  const old = logIn();
  exchange.forgetSetUp('login');
  void logIn();
  logins[1]!.resolve('new');
  logins[0]!.reject(new Error('refused'));
  await expect(old).rejects.toThrow('refused');
  expect([await logIn(), logins.length]).toEqual(['new', 2]);
});
