/*
 * Follows a request from the endpoint call through signing, sending and reading to the value or
 * error that the caller gets. Most cases are rows for `testAdapter`, which pair a call with the
 * answers it meets and the result, error, headers or body expected. The `venue` class signs with
 * visible credentials and keeps its log lines, so that leaks can be looked for. Later tests use
 * `postingVenue` for unclear answers to orders, real local servers for network failures, and
 * clients brought by the caller.
 */
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { inspect } from 'node:util';
import { afterEach, expect, test } from 'vitest';
import * as errors from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { inTurn, outcomeOf, reply, testAdapter } from '../harness.ts';

/** An exchange that echoes the road of its requests. */
class venue extends Exchange {
  /**
   * Counts the ids given out while signing, so an id made anew for a repeated order would show up
   * as order-2.
   */
  ordersMade = 0;
  lines: string[] = [];

  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      urls: { api: { public: 'https://api.venue.test', private: 'https://api.venue.test/me' } },
      api: {
        public: { get: { time: 1, page: 1 } },
        private: { get: ['balance'], post: { order: { cost: 7 }, 'order/{id}': 1 } },
      },
      exceptions: { exact: { E1: errors.InvalidOrder }, broad: { funds: errors.InsufficientFunds } },
    });
  }

  /**
   * The key goes into a header for both private methods and also into the address for GET, which
   * gives the masking tests two places to check. Public calls carry no credentials.
   */
  override sign(path: string, group: string, method: string, params: any) {
    const url = `${this.urls.api[group]}/${path}`;
    if (group === 'public') return { url: this.withQuery(url, params), method };
    const headers = {
      'X-KEY': this.apiKey,
      'Content-Type': params.form ? 'multipart/form-data' : 'text/json',
    };
    if (method === 'GET') return { url: `${url}?api_key=${this.apiKey}&signature=abc123`, method, headers };
    // The id is written into `params` itself, and only where none is set. A repetition that signs
    // the same params again therefore sends order-1 once more, which lets an exchange recognise
    // the duplicate.
    if (params.generated) params.clientId ??= `order-${++this.ordersMade}`;
    // A form is passed on as an object and not as JSON, because its parts and their boundary are
    // made later, when the request is sent.
    return { url, method, headers, body: params.form ?? JSON.stringify(params) };
  }

  /**
   * Returning true lets an answer pass in spite of a failed status. Returning undefined raises no
   * objection but leaves the status to be judged, so a 507 with plain JSON still fails.
   */
  override checkResponse(response: any, message: string) {
    if (response.ignored) return true;
    const { code, text } = response;
    // The order of the keys matters: `exact` stands first and is asked first. For code E1 with the
    // text "no funds" that gives InvalidOrder, although the broad entry `funds` would match as
    // well.
    if (code) this.throwMatchedException(message, { exact: [code, text], broad: text });
    return undefined;
  }

  /**
   * Objects are written out as JSON, so a credential inside a logged header or body would appear
   * in `lines` and be found.
   */
  override log(...values: unknown[]) {
    this.lines.push(
      values.map((value) => (typeof value === 'string' ? value : JSON.stringify(value))).join(' '),
    );
  }
}

/**
 * Builds a call from its name that runs once a row's exchange exists. The cast to Dict is needed
 * because the endpoint methods come from the table in `describe` and are unknown to the type.
 */
const call =
  (name: string, params: unknown = {}) =>
  (exchange: venue) =>
    (exchange as Dict)[name](params);
const time = call('publicGetTime');
const timeUrl = 'https://api.venue.test/time';

// In the first row 1.50 becomes '1.50' and keeps its last zero, which a number would lose. The
// elements of the list stay numbers, and so does `c`, whose value stands behind a space. Rows
// without a `returns` or `throws` check what was sent: its address, headers or body.
testAdapter(venue, { apiKey: 'my-api-key', secret: 'my/secret=' }, undefined, {
  'numbers behind a key keep every digit, others stay numbers': {
    call: time,
    dialogue: { 'GET /time': '{"a":1.50,"b":[1,2],"c": 3,"d":-2e-8}' },
    returns: { a: '1.50', b: [1, 2], c: 3, d: '-2e-8' },
  },
  'an error is found in an answer that holds JSON as a text': {
    call: time,
    dialogue: { 'GET /time': { code: 'E1', text: '{"id":5}' } },
    throws: new errors.InvalidOrder(),
  },
  'what the exchange refuses may be left out, unlike what fails for the moment': {
    // The two calls run one after the other, so the first meets the refusal E1 and is let go, and
    // the second meets the 503, whose error must come through.
    call: async (exchange) => [
      await exchange['unlessRefused'](time(exchange)),
      await exchange['unlessRefused'](time(exchange)),
    ],
    dialogue: { 'GET /time': inTurn({ code: 'E1' }, reply({ status: 503 })) },
    throws: new errors.ExchangeNotAvailable(),
  },
  'an exchange may want plain numbers': {
    call: time,
    settings: { quoteJsonNumbers: false },
    dialogue: { 'GET /time': '{"a":1.50}' },
    returns: { a: 1.5 },
  },
  'an answer that is no JSON comes back as its text': {
    call: time,
    dialogue: { 'GET /time': ' pong ' },
    returns: ' pong ',
  },
  'a status of the table raises its class with the whole answer': {
    call: time,
    dialogue: { 'GET /time': reply({ status: 429, body: { wait: 1 } }) },
    throws: new errors.RateLimitExceeded(`venue GET ${timeUrl} 429 Too Many Requests {"wait":1}`),
  },
  'a failing status that the table lacks does not pass with JSON': {
    call: time,
    dialogue: { 'GET /time': reply({ status: 507, body: { a: 'b' } }) },
    throws: new errors.ExchangeNotAvailable(`venue GET ${timeUrl} 507 Insufficient Storage {"a":"b"}`),
  },
  'nor with an HTML page of the server': {
    call: time,
    dialogue: { 'GET /time': reply({ status: 507, body: '<html>' }) },
    throws: new errors.ExchangeNotAvailable(`venue GET ${timeUrl} 507 Insufficient Storage <html>`),
  },
  'nor with one about the request': {
    call: time,
    dialogue: { 'GET /time': reply({ status: 413, body: '<html>' }) },
    throws: new errors.ExchangeError(`venue GET ${timeUrl} 413 Payload Too Large <html>`),
  },
  'nor does a page pass for the answer to an order, whatever its status': {
    call: call('privatePostOrder'),
    dialogue: { 'POST /me/order': '<html>Maintenance' },
    throws: new errors.BadResponse(
      'venue got a page instead of an answer. The request may have been carried out: POST https://api.venue.test/me/order 200 <html>Maintenance',
    ),
  },
  'nor for an empty list': {
    call: call('privateGetBalance'),
    dialogue: { 'GET /me/balance*': '<html>Maintenance' },
    throws: new errors.BadResponse(
      'venue got a page instead of an answer: GET https://api.venue.test/me/balance?api_key=***&signature=*** <html>Maintenance',
    ),
  },
  'an adapter can let a failed status pass': {
    call: time,
    dialogue: { 'GET /time': reply({ status: 500, body: { ignored: true } }) },
    returns: { ignored: true },
  },
  'the exact table is asked first where it is named first': {
    call: time,
    dialogue: { 'GET /time': { code: 'E1', text: 'no funds' } },
    throws: new errors.InvalidOrder('venue {"code":"E1","text":"no funds"}'),
  },
  'a code without an entry falls back to the words of the text': {
    call: time,
    dialogue: { 'GET /time': { code: 'toString', text: 'no funds' } },
    throws: new errors.InsufficientFunds(),
  },
  'response headers are added where wanted': {
    call: time,
    settings: { returnResponseHeaders: true },
    dialogue: { 'GET /time': reply({ headers: { 'x-rate-limit': '9' }, body: {} }) },
    returns: { responseHeaders: { 'X-Rate-Limit': '9' } },
  },
  'a list of orders is sent as that list': {
    call: call('privatePostOrder', [{ a: 1 }]),
    dialogue: { 'POST /me/order': {} },
    body: '[{"a":1}]',
  },
  'a repeated order keeps the id that signing gave it, and settings are not sent': {
    call: call('privatePostOrder', { generated: 1, maxRetriesOnFailure: 2, paginate: false }),
    dialogue: {
      'POST /me/order': inTurn(
        reply({ status: 503 }),
        reply({ status: 503, expects: { body: { generated: 1, clientId: 'order-1' } } }),
        { done: true },
      ),
    },
    body: { generated: 1, clientId: 'order-1' },
    returns: { done: true },
  },
  'an error that will not pass is not asked again': {
    call: call('privatePostOrder', { maxRetriesOnFailure: 2 }),
    dialogue: { 'POST /me/order': reply({ status: 401 }) },
    throws: new errors.AuthenticationError(),
  },
  'a form in parts': {
    call: call('privatePostOrder', { form: { a: 'b' } }),
    dialogue: { 'POST /me/order': {} },
    headers: { 'content-type': expect.stringMatching(/^multipart\/form-data; boundary=-{26}[0-9a-f]{24}$/) },
    body: /^(-{28}[0-9a-f]{24})\r\nContent-Disposition: form-data; name="a"\r\n\r\nb\r\n\1--\r\n$/,
  },
  'errors, log lines and consoles show no credentials': {
    // The answer repeats the credentials plainly, escaped and encoded, and the address and headers
    // carry them too. The error is caught and returned as a value so that its message and its
    // stack can both be searched.
    call: async (exchange) => {
      const { message, stack } = await exchange.fetch2('balance', 'private').catch((error) => error);
      const texts = stack + exchange.lines + inspect(exchange);
      // The count of log lines is part of the result because a search that finds no credentials
      // would prove nothing if nothing had been logged.
      return [message, /my-api-key|my.secret|abc123/.test(texts), exchange.lines.length];
    },
    settings: { verbose: true },
    dialogue: {
      'GET /me/balance?*': reply({
        status: 400,
        body: 'my-api-key, my%2Fsecret%3D, bXkvc2VjcmV0PQ==, Basic bXktYXBpLWtleTpteS9zZWNyZXQ9',
      }),
    },
    returns: [
      'venue GET https://api.venue.test/me/balance?api_key=***&signature=*** 400 Bad Request ***, ***, ***, Basic ***Tp***',
      false,
      2,
    ],
  },
  'nor does the text of an error from elsewhere': {
    // This error was not made by the library, so its text has to be masked when it is turned into
    // a message.
    call: (exchange) => exchange.exceptionMessage(new TypeError('bad header my-api-key'), false),
    dialogue: {},
    returns: '[TypeError] bad header ***',
  },
  'a relay gets the whole address, escaped where it has a query': {
    call: call('publicGetTime', { a: 1 }),
    settings: { proxyUrl: 'https://relay.test/?' },
    dialogue: { 'GET https://relay.test/?https%3A%2F%2Fapi.venue.test%2Ftime%3Fa%3D1': {} },
    headers: { origin: '*' },
  },
  'two settings of one relay conflict': {
    call: time,
    settings: { proxyUrl: 'https://a.test/', proxy_url: 'https://b.test/' },
    dialogue: {},
    throws: new errors.InvalidProxySettings(
      'venue you have multiple conflicting proxy settings (proxyUrl,proxy_url), please use only one from : proxyUrl, proxy_url, proxyUrlCallback, proxy_url_callback',
    ),
  },
  'a relay and a proxy conflict': {
    call: time,
    settings: { proxyUrl: 'https://a.test/', httpsProxy: 'http://b.test' },
    dialogue: {},
    throws: new errors.InvalidProxySettings(
      'venue you have multiple conflicting proxy settings, please use only one from : proxyUrl, httpProxy, httpsProxy, socksProxy',
    ),
  },
  'a proxy without its protocol is named as the reason': {
    call: time,
    settings: { httpsProxy: 'localhost:8080' },
    dialogue: {},
    throws: new errors.InvalidProxySettings(
      'venue the address of a proxy starts with its protocol, as in "http://127.0.0.1:8080"',
    ),
  },
  'a key copied with a line break is a wrong login': {
    // The dialogue is empty, so the key must be refused before anything is sent. The message names
    // the header and the reason but does not repeat the key.
    call: (exchange) => exchange.fetch2('balance', 'private'),
    settings: { apiKey: 'my-api-key\n' },
    dialogue: {},
    throws: new errors.AuthenticationError(
      'venue cannot send the header X-KEY: the API key holds a line break or a character that no key has',
    ),
  },
  'every call pays its cost once, however often it is repeated': {
    // The order is sent twice, since its first answer is a 503, yet it pays its cost of 7 once.
    // The balance is listed without a cost and pays 1, which gives [7, 1].
    call: async (exchange) => {
      const costs: unknown[] = [];
      // `void` drops the new length that push returns, so the replacement resolves to nothing.
      exchange.throttle = async (cost) => void costs.push(cost);
      await call('privatePostOrder', { maxRetriesOnFailure: 1 })(exchange);
      await call('privateGetBalance')(exchange);
      return costs;
    },
    settings: { enableRateLimit: true },
    dialogue: { 'POST /me/order': inTurn(reply({ status: 503 }), {}), 'GET /me/balance?*': {} },
    returns: [7, 1],
  },
  'data in a web page stands between two texts': {
    // The first answer fails with 500 and the page is read again. The text from the first `data=`
    // up to the next `;` is {"a":"b"}, and the later `data=2;` is ignored.
    call: (exchange) => exchange.fetchWebEndpoint('fetchCurrencies', 'publicGetPage', true, 'data=', ';'),
    dialogue: { 'GET /page': inTurn(reply({ status: 500 }), '<script>data={"a":"b"};data=2;') },
    returns: { a: 'b' },
  },
  'a page whose markup has changed is a failed read': {
    // The page has no `data=` to cut at. With `webApiMuteFailure` set to false, that failure has
    // to reach the caller as an error.
    call: (exchange) => exchange.fetchWebEndpoint('fetchCurrencies', 'publicGetPage', true, 'data=', ';'),
    settings: { options: { fetchCurrencies: { webApiMuteFailure: false } } },
    dialogue: { 'GET /page': '<script>{"a":"b"}' },
    throws: new errors.BadResponse(
      'venue fetchCurrencies() failed to fetch correct data from website. Probably webpage markup has been changed, breaking the page custom parser.',
    ),
  },
});

/** Places orders, cancels them and lists them, all by POST. */
class postingVenue extends venue {
  /**
   * `requireOrderId` makes the difference to the other methods: an answer that brings no id cannot
   * confirm an order, so it does not pass as one.
   */
  override async createOrder(
    _symbol: string,
    _type: string,
    _side: string,
    _amount: number,
    ...[, params]: any
  ) {
    return this.requireOrderId(this.safeOrder(await this['privatePostOrder'](params)));
  }

  /**
   * The answer is kept as `info` without a look at its content, so an empty answer can still count
   * as a cancel that was carried out.
   */
  override async cancelOrder(id: string, _symbol?: string, params = {}) {
    return this.safeOrder({ info: await this['privatePostOrder'](params) });
  }

  override async fetchOrder(id: string, _symbol?: string, params = {}) {
    return this.safeOrder({ info: await this['privatePostOrder'](params) });
  }

  override async fetchOpenOrders(...[, , , params]: any[]): Promise<any[]> {
    return this.toArray(await this['privatePostOrder'](params));
  }
}
/**
 * The interface merges with the class of the same name and gives it an index signature, so calls
 * such as `this['privatePostOrder']` pass the type check. It has no effect at run time.
 */
interface postingVenue {
  [endpoint: string]: any;
}

/**
 * Sorts a result into four meanings: no error is "done", an error other than BadResponse is
 * "refused", and a BadResponse is "open" if its message says that the request may have been
 * carried out, otherwise "read". The wording of that message is thus part of what is tested.
 */
async function meaningOf(result: Promise<unknown>): Promise<string> {
  const { error } = await outcomeOf(() => result);
  if (error === undefined) return 'done';
  if (!(error instanceof errors.BadResponse)) return 'refused';
  return /may have been/.test(error.message) ? 'open' : 'read';
}

// The same answer weighs differently by what the call does. One that breaks off leaves an order or
// a cancel open but is just a failed read for the two fetches, although all four go out by POST.
// For `{}` the adapter's refusal is believed except for a new order, which stays open.
test.each<[answer: string, Dict]>([
  ['[{"id":"1', { createOrder: 'open', cancelOrder: 'open', fetchOrder: 'read', fetchOpenOrders: 'read' }],
  ['', { createOrder: 'open', cancelOrder: 'done', fetchOrder: 'read', fetchOpenOrders: 'read' }],
  ['{}', { createOrder: 'open', cancelOrder: 'refused', fetchOrder: 'refused', fetchOpenOrders: 'refused' }],
])('what the answer %j means to each call', async (answer, meanings) => {
  // A new Response is made for each request because the body of a Response can be read only once,
  // and four calls share this client.
  const fetchImplementation = async () => new Response(answer);
  const exchange = new postingVenue({ fetchImplementation, enableRateLimit: false });
  // As many do, it takes an answer without a code for a refusal.
  exchange.checkResponse = (response: Dict, message: string) => {
    if (!response.code) throw new errors.ExchangeError(message);
    return undefined;
  };
  expect({
    createOrder: await meaningOf(exchange.createOrder('A/B', 'limit', 'buy', 1, 2)),
    cancelOrder: await meaningOf(exchange.cancelOrder('1')),
    fetchOrder: await meaningOf(exchange.fetchOrder('1')),
    fetchOpenOrders: await meaningOf(exchange.fetchOpenOrders()),
  }).toEqual(meanings);
});

test('a value cannot lead a request to another path', () => {
  const exchange = new venue();
  // Returns a function, so that one helper serves both the rows that look at the result and those
  // that expect a throw.
  const pathOf = (id: unknown, keptCharacters?: string) => () =>
    exchange.resolvePath('order/{id}', { id, side: 'buy' }, keptCharacters);
  // The id is used up by the path and leaves the params, so only `side` remains to be sent. The
  // euro sign becomes the three escaped bytes of its UTF-8 form.
  expect(pathOf('a/b c?:,€')()).toEqual(['order/a%2Fb%20c%3F%3A%2C%E2%82%AC', { side: 'buy' }]);
  // Characters named as kept stay as they are, but a slash that is not among them is still
  // escaped.
  expect(pathOf('tBTC:USD,a/b', ':,')()[0]).toBe('order/tBTC:USD,a%2Fb');
  for (const id of [undefined, '', [1]]) expect(pathOf(id)).toThrow(errors.ArgumentsRequired);
  // Here the slash is kept, so "1/../all" would make order/1/../all, which an address resolves to
  // order/all. Dots that step through the path are therefore refused, not escaped.
  for (const id of ['.', '..', '1/../all']) expect(pathOf(id, '/')).toThrow(errors.BadRequest);
  // A path without a placeholder takes nothing from the params, so even a list comes back
  // unchanged.
  expect(exchange.resolvePath('orders', [{ id: 1 }])).toEqual(['orders', [{ id: 1 }]]);
});

// The second clock lies far above 2 ** 53, where neighbouring numbers are 256 apart and adding 1
// changes nothing. A nonce that is simply counted up as a number would stand still there.
test.each([1735787045678, 1735787045678e6])(
  'nonces grow while the clock stands at %d or goes back',
  (clock) => {
    const exchange = new venue();
    // The readings stand still, go back by 5000 and return. The nonces are compared as BigInt made
    // from their text, so that no digit is rounded away before the comparison.
    const nonces = [clock, clock, clock - 5000, clock].map((reading) =>
      BigInt(String(exchange.nextNonce(reading))),
    );
    expect(String(nonces[0])).toBe(String(clock));
    expect(nonces.slice(1).map((nonce, index) => nonce > nonces[index]!)).toEqual([true, true, true]);
  },
);

const servers: http.Server[] = [];
afterEach(() => {
  // Taking the servers out of the list keeps a later run from closing them again. `close` alone
  // waits for open connections, so these are cut as well.
  for (const server of servers.splice(0)) server.close().closeAllConnections();
});

test('a silent and a missing server are errors that may pass', async () => {
  // Without a request handler the server accepts the connection and never answers, which leaves
  // the timeout of 50 ms to end the request.
  const silent = http.createServer();
  servers.push(silent);
  // Port 0 lets the system choose a free port, which is read from the server afterwards.
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const { port } = silent.address() as AddressInfo;
  const exchange = new venue({ timeout: 50 });
  const url = `http://127.0.0.1:${port}/`;
  await expect(exchange.fetch(url)).rejects.toThrow(
    new errors.RequestTimeout(`venue GET ${url} request timed out (50 ms)`),
  );
  // The port that was just in use now has no listener, so the same address turns from a silent
  // server into a refused connection.
  silent.close().closeAllConnections();
  await expect(exchange.fetch(url)).rejects.toThrow(/fetch failed: connect ECONNREFUSED/);
});

test("a caller's own client may be a browser's fetch, and its failures are told as ours", async () => {
  const calls: unknown[] = [];
  // A plain function is needed here because an arrow function has no `this` of its own. A
  // browser's fetch throws when it is called as a method of another object, so `this` has to be
  // undefined.
  const client = async function (this: unknown, _url: string, { signal }: { signal: AbortSignal }) {
    calls.push(this, signal.aborted);
    // Each call adds two entries, so a length of 2, 4 or 6 tells the first, second and third call
    // apart.
    if (calls.length === 2) return new Response('{"a":true}', { headers: { 'Retry-After': '5' } });
    if (calls.length === 4) throw new TypeError('Failed to fetch');
    // This promise never settles and ignores the signal, so the exchange has to end the wait by
    // itself.
    return new Promise(() => {});
  };
  const exchange: Dict = new venue({
    fetchImplementation: client,
    timeout: 20,
    enableLastResponseHeaders: true,
  });
  expect([await exchange.publicGetTime(), exchange.last_response_headers['Retry-After']]).toEqual([
    { a: true },
    '5',
  ]);
  await expect(exchange.publicGetTime()).rejects.toThrow(errors.NetworkError);
  await expect(exchange.publicGetTime()).rejects.toThrow(errors.RequestTimeout);
  expect(calls).toEqual([undefined, false, undefined, false, undefined, false]);
});

test('a caller may bring the client that sends the requests', async () => {
  const exchange: Dict = new venue({
    // A plain object with a status, headers and a `text` method is enough for an answer; it need
    // not be a Response.
    fetchImplementation: async (url: string, { method }: { method?: string }) => ({
      status: 200,
      statusText: 'OK',
      headers: {},
      text: async () => JSON.stringify({ url, method }),
    }),
  });
  expect(await exchange.publicGetTime()).toEqual({ url: 'https://api.venue.test/time', method: 'GET' });
});

test('bytes that are no archive are read as text, also where a stand-in has nothing else', async () => {
  const exchange: Dict = new venue({
    handleContentTypeApplicationZip: true,
    // The setting and the content type both point to an archive, but the answer offers `text` and
    // no way to get its bytes. The ë would come out wrong if the text were decoded by the wrong
    // character set.
    fetchImplementation: async () => ({
      status: 200,
      headers: { 'content-type': 'application/octet-stream' },
      text: async () => '{"name":"Zoë"}',
    }),
  });
  expect(await exchange.publicGetTime()).toEqual({ name: 'Zoë' });
});
