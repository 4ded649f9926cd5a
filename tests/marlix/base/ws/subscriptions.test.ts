/*
 * Checks how topics are subscribed, shared, refused and ended, and what becomes of waiting callers
 * when a connection or the exchange closes. Each case pairs calls on the exchange with a script of
 * frames in their exact order, so the script also proves which messages are not sent. Some cases
 * use the layers beneath the watch methods directly: subscribeTopics and watchRecords, the
 * handshake, the ping, and the plain watch with its hashes.
 */
import { ArgumentsRequired, ExchangeClosedByUser, NotSupported } from '../../../../marlix/base/errors.ts';
import { Deferred } from '../../../../marlix/base/ws/deferred.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import type { Feed } from '../../../../marlix/base/ws/feeds.ts';
import { failureOf, gzipped, testStreams } from '../../streamingHarness.ts';
import { venue } from '../../venue.ts';
import { BTC, credentials, ETH, markets, ok, refusal, sub, trade, unsub, url } from './venueFrames.ts';

const ticker = (last: number) => ({ gets: { market: 'BTCEUR', ticker: { last } } });
const candle = (time: number, close: number) => ({
  gets: { market: 'BTCEUR', candle: [time, 1, 2, 1, close, 1] },
});
/**
 * A waiting caller is told the name of its feed, such as trades:BTC/EUR, and not the topic on the
 * wire, trades:BTCEUR.
 */
const ended = (hash: string) => `UnsubscribeError: venue ${hash}`;

testStreams(venue, credentials, markets, {
  'callers share a subscription, only new topics go out, and the next call gets only what is new': {
    call: async (exchange) => {
      // A symbol and the id of its market lead to the same topic, so one message serves both
      // calls. Awaiting them uses up trade 1, and the next calls see only later ones. The call for
      // both symbols then adds the topic of ETH/EUR alone.
      const both = await Promise.all([exchange.watchTrades(BTC), exchange.watchTrades('BTCEUR')]);
      return [...both, await exchange.watchTradesForSymbols([BTC, ETH]), await exchange.watchTrades(BTC)];
    },
    streams: { [url]: [sub('trades:BTCEUR'), trade(1), sub('trades:ETHEUR'), trade(2, 'ETHEUR'), trade(3)] },
    returns: [[{ id: 1 }], [{ id: 1 }], [{ id: 2, symbol: ETH }], [{ id: 3 }]],
  },
  'an exchange that takes one topic a message gets them so': {
    call: (exchange) => {
      const topics = exchange
        .feedsOf('trades', [BTC, ETH])
        .map((feed) => ({ ...feed, name: feed.market!.id }));
      // With one topic a message the builder runs once for each topic and gets a list of one, so
      // it may take the first entry without a look at the rest.
      return exchange.subscribeTopics(url, topics, ([topic], id) => ({ id, sub: topic!.name }), {
        perMessage: 1,
      });
    },
    streams: { [url]: [sub('BTCEUR'), sub('ETHEUR'), trade(1)] },
  },
  'the trades of all markets wake a call without symbols, which may ask for all that are kept': {
    call: async (exchange) => {
      // One topic stands for all markets, so the message is fixed and ignores the topics that were
      // added. The feed is copied under the name "all", which keeps its other fields for finding
      // the callers to wake.
      const subscribe = (feeds: Feed[]) =>
        exchange.subscribeTopics(url, [{ ...feeds[0]!, name: 'all' }], (_added, id) => ({ id, sub: 'all' }));
      const watch = () =>
        exchange.watchRecords('trades', [], undefined, undefined, subscribe, { orAll: true });
      const news = [await watch(), await watch()];
      // From here on a call returns what is kept and not just the news. Trade 3 wakes the last
      // call, and the result is trades 1 and 3 of its market, without trade 2 of ETH/EUR.
      exchange.newUpdates = false;
      return [...news, await watch()];
    },
    streams: { [url]: [sub('all'), trade(1), trade(2, 'ETHEUR'), trade(3)] },
    returns: [[{ id: 1 }], [{ id: 2, symbol: ETH }], [{ id: 1 }, { id: 3 }]],
  },
  'an empty list is refused': {
    // The second function is reached only if the first one refuses the empty list. The error
    // compared is that of subscribeTopics, and no connection may be opened on the way.
    call: (exchange) => exchange.watchTickers([]).catch(() => exchange.subscribeTopics(url, [])),
    streams: {},
    throws: new ArgumentsRequired('venue empty list of symbols is not supported'),
  },
  'a caller gets the candles that have changed, also an earlier one': {
    call: async (exchange) => {
      await exchange.watchOHLCV(BTC);
      // The first of these gets the new candle 120. The last frame changes the older candle 60,
      // whose close becomes 2, and the second call must get that row and not the latest one.
      return [await exchange.watchOHLCV(BTC), await exchange.watchOHLCV(BTC)];
    },
    streams: { [url]: [sub('candles:BTCEUR'), candle(60, 1), candle(120, 1), candle(60, 2)] },
    returns: [[[120, 1, 2, 1, 1, 1]], [[60, 1, 2, 1, 2, 1]]],
  },
  'a topic that carries one timeframe refuses a second': {
    // The frames of this topic do not tell their timeframe, so 5m candles would mix with those of
    // 1m. The first call uses the default, 1m, and the topic then belongs to it.
    call: (exchange) => exchange.watchOHLCV(BTC).then(() => exchange.watchOHLCV(BTC, '5m')),
    streams: { [url]: [sub('candles:BTCEUR'), candle(60, 1)] },
    throws: new NotSupported('venue candles:BTCEUR is subscribed for 1m, and cannot be for 5m as well'),
  },
  'nor does it take two in one call': {
    call: async (exchange) => {
      const pairs = [
        [BTC, '5m'],
        [BTC, '1m'],
      ];
      const feeds = exchange.candleFeedsOf('ohlcv', pairs);
      // Both feeds get the same name, and "only" ties the topic to one timeframe. The conflict
      // lies within a single call here, and it must be found before anything is sent.
      const topics = feeds.map((feed) => ({ ...feed, name: 'candles', only: feed.timeframe }));
      return exchange.subscribeTopics(url, topics);
    },
    streams: {},
    throws: new NotSupported('venue candles is subscribed for 1m, and cannot be for 5m as well'),
  },
  'a refusal reaches only its own callers, and the next call subscribes again': {
    call: async (exchange) => {
      // This caller waits on the same connection throughout. Neither the error with the unknown id
      // 99 nor the refusal of BTC/EUR may end it; trade 2 does.
      const other = exchange.watchTrades(ETH);
      return [await failureOf(exchange.watchTrades(BTC)), await exchange.watchTrades(BTC), await other];
    },
    streams: {
      [url]: [
        sub('trades:ETHEUR'),
        sub('trades:BTCEUR'),
        { gets: { id: 99, error: 'about nobody' } },
        refusal('404'),
        sub('trades:BTCEUR'),
        trade(1),
        trade(2, 'ETHEUR'),
      ],
    },
    returns: ['BadSymbol: venue 404', [{ id: 1 }], [{ id: 2 }]],
  },
  'an error without an id reaches everybody, and what has never answered is subscribed again': {
    call: async (exchange) => {
      await exchange.watchTrades(ETH);
      // A function, because each round needs new calls. After the error only BTC/EUR is subscribed
      // again: ETH/EUR had already delivered a trade, so its stream counts as running. The race is
      // needed since just one of the second pair gets a trade.
      const both = () => [exchange.watchTrades(ETH), exchange.watchTrades(BTC)];
      return [await Promise.all(both().map(failureOf)), await Promise.race(both())];
    },
    streams: {
      [url]: [
        sub('trades:ETHEUR'),
        trade(1, 'ETHEUR'),
        sub('trades:BTCEUR'),
        { gets: { error: 'no' } },
        sub('trades:BTCEUR'),
        trade(2),
      ],
    },
    returns: [Array(2).fill('ExchangeError: venue no'), [{ id: 2 }]],
  },
  'an unsubscription fails who waits, passes late frames over and lets the next call subscribe again': {
    call: async (exchange) => {
      const other = exchange.watchTrades(ETH);
      await exchange.watchTrades(BTC);
      const waiting = failureOf(exchange.watchTrades(BTC));
      // Two requests at the same time send one message, and its confirmation answers both.
      const confirmed = await Promise.all([exchange.unWatchTrades(BTC), exchange.unWatchTrades(BTC)]);
      // Trade 3 ends this call and comes after the late trade 2 in the script. Once it is here,
      // trade 2 has been handled as well, and the check below shows that it was not kept.
      await other;
      return [confirmed, await waiting, BTC in exchange.trades, await exchange.watchTrades(BTC)];
    },
    streams: {
      [url]: [
        sub('trades:ETHEUR'),
        sub('trades:BTCEUR'),
        trade(1),
        unsub('trades:BTCEUR'),
        ok,
        trade(2),
        trade(3, 'ETHEUR'),
        sub('trades:BTCEUR'),
        trade(4),
      ],
    },
    returns: [[true, true], ended('trades:BTC/EUR'), false, [{ id: 4 }]],
  },
  'a refused unsubscription leaves the stream running; an unanswered one does not': {
    call: async (exchange) => {
      await exchange.watchTrades(BTC);
      // After the refusal the topic still counts as subscribed, so the next watch sends nothing
      // and gets trade 2.
      const refused = [await failureOf(exchange.unWatchTrades(BTC)), await exchange.watchTrades(BTC)];
      // No answer comes within 10000 ms, so the request fails, but the topic is taken as ended all
      // the same. The watch after it therefore sends its subscription again.
      return [refused, await failureOf(exchange.unWatchTrades(BTC)), await exchange.watchTrades(BTC)];
    },
    streams: {
      [url]: [
        sub('trades:BTCEUR'),
        trade(1),
        unsub('trades:BTCEUR'),
        refusal('no'),
        trade(2),
        unsub('trades:BTCEUR'),
        { passes: 10_000 },
        sub('trades:BTCEUR'),
        trade(3),
      ],
    },
    returns: [
      ['ExchangeError: venue no', [{ id: 2 }]],
      `RequestTimeout: venue ${url} did not answer the unsubscription within 10000 ms`,
      [{ id: 3 }],
    ],
  },
  'where the exchange confirms nothing, sending ends the stream; what is not subscribed needs no message': {
    call: async (exchange) => {
      await exchange.watchTrades(BTC);
      // ETH/EUR was not subscribed, so the message names BTC/EUR alone. Without confirmations the
      // topic is gone as soon as that is sent, and the second call returns true without a message.
      return [await exchange.unWatchTradesForSymbols([BTC, ETH]), await exchange.unWatchTrades(BTC)];
    },
    settings: { options: { unsubscription: { isConfirmed: false } } },
    streams: { [url]: [sub('trades:BTCEUR'), trade(1), unsub('trades:BTCEUR')] },
    returns: [true, true],
  },
  'a channel that two feeds share stays for the other': {
    call: async (exchange) => {
      await Promise.all([exchange.watchTicker(BTC), exchange.watchBidsAsks([BTC])]);
      // The failure is turned into text right away, since this call is rejected while others are
      // awaited.
      const [tickers, prices] = [failureOf(exchange.watchTicker(BTC)), exchange.watchBidsAsks([BTC])];
      // Gives both calls a turn to start waiting before the ticker feed is ended.
      await exchange.sleep(0);
      await exchange.unWatchTicker(BTC);
      // No "unsub" is sent, as the other feed still uses the channel. This message instead tells
      // the script to go on, so ticker 2 arrives after the end of the ticker feed: it reaches the
      // bids and asks but leaves no entry in tickers.
      void exchange.client(url).send('go on');
      return [await tickers, await prices, Object.keys(exchange.tickers)];
    },
    streams: { [url]: [sub('ticker:BTCEUR'), ticker(1), { sends: 'go on' }, ticker(2)] },
    returns: [ended('ticker:BTC/EUR'), { [BTC]: { last: 2 } }, []],
  },
  'a feed that joins a channel while that is being ended gets it again': {
    call: async (exchange) => {
      await exchange.watchTicker(BTC);
      // The second call comes while the end of the topic is still unconfirmed. Relying on the old
      // subscription would leave it without data, so the script expects a new one after the
      // confirmation.
      return Promise.all([exchange.unWatchTicker(BTC), exchange.watchBidsAsks([BTC])]);
    },
    streams: {
      [url]: [sub('ticker:BTCEUR'), ticker(1), unsub('ticker:BTCEUR'), ok, sub('ticker:BTCEUR'), ticker(2)],
    },
    returns: [true, { [BTC]: { last: 2 } }],
  },
  'a confirmation without an id ends the topic that it names, else the oldest': {
    call: async (exchange) => {
      await Promise.all([exchange.watchTradesForSymbols([BTC, ETH]), exchange.watchTicker(BTC)]);
      const order: string[] = [];
      const calls = {
        a: exchange.unWatchTicker(BTC),
        b: exchange.unWatchTrades(ETH),
        c: exchange.unWatchTrades(BTC),
      };
      for (const [name, call] of Object.entries(calls)) void failureOf(call).then(() => order.push(name));
      // Lets the three messages go out first, so that all three requests are open, with that of
      // "a" as the oldest.
      await exchange.sleep(1);
      // The name picks "c", although it was sent last. Without a name the oldest open request is
      // taken, which is "a". The short sleep lets the name be pushed before the next confirmation.
      for (const name of ['trades:BTCEUR', undefined]) {
        exchange.confirmUnsubscription(exchange.client(url), name);
        await exchange.sleep(0);
      }
      // A copy, because "b" is still open and would add its name to the original list if it ended
      // later.
      return [...order];
    },
    streams: {
      [url]: [
        sub('trades:BTCEUR,trades:ETHEUR'),
        sub('ticker:BTCEUR'),
        trade(1),
        ticker(1),
        ...['ticker:BTCEUR', 'trades:ETHEUR', 'trades:BTCEUR'].map(unsub),
      ],
    },
    returns: ['c', 'a'],
  },
  'an odd frame, or one of an unknown market, costs nothing but itself': {
    // The number under trades and the text that breaks off are the two odd frames counted. The
    // trade of the unknown market XYZ leaves no entry behind, and the call goes on waiting until
    // trade 2.
    call: async (exchange) => [await exchange.watchTrades(BTC), Object.keys(exchange.trades)],
    streams: {
      [url]: [
        sub('trades:BTCEUR'),
        { gets: { trades: 7 } },
        { gets: '{"trades":[' },
        trade(1, 'XYZ'),
        trade(2),
      ],
    },
    oddFrames: 2,
    returns: [[{ id: 2 }], [BTC]],
  },
  'a closed connection fails who waits, and the next call subscribes on a new one': {
    // The first call is awaited as a text before the second begins, so the second finds no open
    // connection and has to send its subscription anew.
    call: async (exchange) => [await failureOf(exchange.watchTrades(BTC)), await exchange.watchTrades(BTC)],
    streams: { [url]: [sub('trades:BTCEUR'), { closes: 1012 }, sub('trades:BTCEUR'), trade(1)] },
    returns: ['NetworkError: connection closed by remote server, closing code 1012', [{ id: 1 }]],
  },
  'a handshake that is refused for its credentials says so; without any, the refusal passes': {
    call: async (exchange) => {
      const failures = [];
      // The same status 403 means refused credentials if headers were sent, and a mere network
      // failure if there were none. A 401 speaks of credentials in either case, and a 503 in
      // neither.
      const handshakes: { [name: string]: string }[] = [{ 'X-Key': 'k' }, {}, {}, {}];
      for (const headers of handshakes) {
        exchange.useHandshake(url, () => ({ headers }));
        failures.push(await failureOf(exchange.watchTrades(BTC)));
      }
      return failures;
    },
    streams: { [url]: [{ refuses: 403 }, { refuses: 403 }, { refuses: 401 }, { refuses: 503 }] },
    returns: [
      'AuthenticationError: Unexpected server response: 403',
      'NetworkError: Unexpected server response: 403',
      'AuthenticationError: Unexpected server response: 401',
      'NetworkError: Unexpected server response: 503',
    ],
  },
  'headers and cookies are built for each connection of their address, and reach no other': {
    call: async (exchange) => {
      let count = 0;
      // The function runs anew for each connection, so the nonce is 1 at first and 2 after the
      // close. Its cookie is joined to the one from the settings, giving "all=a; own=b".
      exchange.useHandshake(url, () => ({ headers: { Nonce: `${++count}` }, cookies: { own: 'b' } }));
      await exchange.watchTrades(BTC).catch(() => exchange.watchTrades(BTC));
      // A longer address that starts with the same text is still a different one: it gets the
      // general cookie but neither the nonce nor "own".
      await exchange.client(`${url}/public`).connect();
    },
    settings: { options: { ws: { gunzip: true, cookies: { all: 'a' } } } },
    streams: {
      [url]: [
        { opens: { nonce: '1' } },
        sub('trades:BTCEUR'),
        { closes: 1006 },
        { opens: { nonce: '2', cookie: 'all=a; own=b' } },
        sub('trades:BTCEUR'),
        { gets: gzipped((trade(1) as Dict).gets) },
      ],
      [`${url}/public`]: [{ opens: { cookie: 'all=a' } }],
    },
  },
  'a browser refuses a stream that depends on headers': {
    call: (exchange) => {
      // An optional handshake is accepted even where headers cannot be sent; the same call without
      // that option throws at once.
      exchange.useHandshake(url, () => ({}), { isOptional: true });
      exchange.useHandshake(url, () => ({}));
    },
    settings: { isNode: false },
    streams: {},
    throws: new NotSupported('venue this stream needs headers, which a browser cannot send'),
  },
  'pings go out while time passes, until their answers stay away': {
    call: (exchange) => {
      // The script answers none of the pings. Three of them go out within the 120 seconds, and
      // then the connection is given up, which fails the waiting call.
      exchange.ping = () => 'ping';
      return failureOf(exchange.watchTrades(BTC));
    },
    streams: {
      [url]: [
        sub('trades:BTCEUR'),
        { passes: 120_000 },
        { sends: 'ping' },
        { sends: 'ping' },
        { sends: 'ping' },
      ],
    },
    returns: `RequestTimeout: Connection to ${url} timed out due to a ping-pong keepalive missing on time`,
  },
  'close fails who waits, and ends every timer, also that of the rate limit': {
    call: async (exchange) => {
      // This timer is meant to be still running when the exchange closes, so that close has to end
      // it.
      exchange.delay(60_000, () => {});
      await exchange.watchTrades(BTC);
      // The rate limit holds this subscription back for a minute, which is why the script does not
      // list it. Close comes after 10 ms and must reject the call although its message is still
      // queued.
      const waiting = exchange.watchTrades(ETH);
      exchange.delay(10, () => exchange.close());
      return waiting;
    },
    settings: { enableRateLimit: true, rateLimit: 60_000 },
    streams: { [url]: [sub('trades:BTCEUR'), trade(1)] },
    throws: new ExchangeClosedByUser('venue closedByUser'),
  },
  'close ends a call whose markets still load, and the next call does not suffer from it': {
    call: async (exchange) => {
      const loading = new Deferred();
      // The markets load only when the test says so, which keeps the first call waiting there
      // while the exchange closes.
      exchange.loadMarkets = () => loading;
      const early = failureOf(exchange.watchTrades(ETH));
      await exchange.close();
      const late = exchange.watchTrades(BTC);
      // Now both calls could go on. The early one belongs to the time before close and must fail
      // without sending anything, while the late one subscribes as usual.
      loading.resolve(exchange.markets);
      return [await early, (await late).length];
    },
    streams: { [url]: [sub('trades:BTCEUR'), trade(1)] },
    returns: ['ExchangeClosedByUser: venue closedByUser', 1],
  },
  'a plain watch sends its message once, and an error that was kept for it ends with its subscription': {
    call: async (exchange) => {
      const watch = () => exchange.watch(url, `trades:${BTC}`, 'trades', 'once');
      await Promise.all([
        watch(),
        exchange.watchMultiple(url, ['other', `trades:${BTC}`], 'twice', ['once']),
      ]);
      const client = exchange.client(url);
      // Nobody waits at this moment, so the error is kept for the next caller of this hash.
      client.reject(new Error('early'), `trades:${BTC}`);
      // Drops both the kept error and the subscription, so the watch below sends its message again
      // and succeeds. The trades themselves stay, and the result therefore holds two.
      exchange.cleanUnsubscription(client, 'trades', 'once', true);
      return (await watch()).length;
    },
    streams: { [url]: [{ sends: 'trades' }, trade(1), { sends: 'trades' }, trade(2)] },
    returns: 2,
  },
});
