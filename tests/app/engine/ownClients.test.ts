/*
 * Runs the Binance and Bitget readers against played HTTP answers, which are keyed by method and
 * path. The first tests follow good answers into rows and recompute the signatures; the next ones
 * check when simultaneous callers share one fetch. The tables after that sort failures: `unread`
 * marks an account whose reading failed as a whole, `silentWallets` names single wallets that may
 * keep earlier rows, and `errors` holds what the user is told. Most tests start from an empty
 * account and replace the routes they care about.
 */
import { createHmac } from 'node:crypto';
import { beforeEach, expect, test, vi } from 'vitest';
import type { UnreadReason } from '../../../app/engine/records.ts';
import { fetchConnectionSnapshot, testConnection } from '../../../app/engine/snapshots.ts';
import { connectionTo, playServices } from './services.ts';

const spot = 'GET /proxy/binance/api/v3/account';
const funding = 'POST /proxy/binance/sapi/v1/asset/get-funding-asset';
const futures = 'GET /proxy/binance-fapi/fapi/v3/balance';
const earn = 'GET /proxy/binance/sapi/v1/simple-earn/flexible/position';

/**
 * Each endpoint has its own empty shape: an object with a list, a bare list, or an object without
 * `rows`. Tests spread this and override single routes; a route set to undefined gets no answer.
 */
const emptyBinance = { [spot]: { balances: [] }, [funding]: [], [futures]: [], [earn]: {} };

const assets = 'GET /proxy/bitget/api/v2/spot/account/assets';
const accounts = 'GET /proxy/bitget/api/v2/mix/account/accounts';
const crossed = 'GET /proxy/bitget/api/v2/margin/crossed/account/assets';
const isolated = 'GET /proxy/bitget/api/v2/margin/isolated/account/assets';
const earnings = 'GET /proxy/bitget/api/v2/earn/account/assets';
const settings = 'GET /proxy/bitget/api/v3/account/settings';
const unified = 'GET /proxy/bitget/api/v3/account/assets';
const unifiedFunding = 'GET /proxy/bitget/api/v3/account/funding-assets';

/**
 * Bitget reports its result in `code`, so an answer can arrive with HTTP 200 and still be a
 * failure. Tests for that write the envelope out with another code.
 */
const success = (data: unknown) => ({ code: '00000', msg: 'success', data });
/**
 * Data of null has to count as an empty list. Earnings and settings have no route here, so tests
 * that depend on them add their own.
 */
const emptyBitget = {
  [assets]: success(null),
  [accounts]: success(null),
  [crossed]: success([]),
  [isolated]: success([]),
};

/**
 * The text is handed over as it is, so this serves for HTML pages as well as for JSON errors.
 */
const errorPage = (status: number, text: string) => new Response(text, { status });

beforeEach(() => {
  // Keeps the test output quiet where failures are logged on purpose.
  vi.spyOn(console, 'debug').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});

test('Binance: four signed requests become the rows of four wallets', async () => {
  // Rows of zero are dropped (ETH, BNB), and so is ODD, whose "none" is no number. LDSOL goes
  // because SOL is listed under Earn, where the same 7 would count twice; LDETH stays, since no
  // ETH earns. A debt keeps its sign: a futures balance of -3.2 with nothing available gives free
  // 0 and locked -3.2.
  const requests = playServices({
    [spot]: {
      balances: [
        { asset: 'BTC', free: '1.5', locked: '0.5' },
        { asset: 'ETH', free: '0.00', locked: '0.00' },
        { asset: 'ODD', free: 'none', locked: '1' },
        // What earns is listed as a spot coin, too. Ether does not earn here.
        { asset: 'LDSOL', free: '7', locked: '0' },
        { asset: 'LDETH', free: '1', locked: '0' },
      ],
    },
    [funding]: [{ asset: 'USDT', free: '1', locked: '2', freeze: '0.5', withdrawing: '0.5' }],
    [futures]: [
      { asset: 'USDT', balance: '-3.2', availableBalance: '0' },
      { asset: 'BNB', balance: '0.0', availableBalance: '0.0' },
    ],
    [earn]: { rows: [{ asset: 'SOL', totalAmount: '7' }] },
  });
  const snapshot = await fetchConnectionSnapshot(connectionTo('binance'));
  expect(snapshot).toEqual({
    connectionId: 'c-1',
    exchange: 'binance',
    fetchedAt: expect.stringMatching(/Z$/),
    balances: [
      { asset: 'BTC', free: 1.5, locked: 0.5, total: 2, walletType: 'spot', wallet: 'Spot' },
      { asset: 'LDETH', free: 1, locked: 0, total: 1, walletType: 'spot', wallet: 'Spot' },
      { asset: 'USDT', free: 2, locked: 2, total: 4, walletType: 'funding', wallet: 'Funding' },
      { asset: 'USDT', free: 0, locked: -3.2, total: -3.2, walletType: 'futures', wallet: 'Futures' },
      { asset: 'SOL', free: 0, locked: 7, total: 7, walletType: 'earn', wallet: 'Earn' },
    ],
  });
  for (const { url, headers } of requests) {
    // Splits the URL into the signed query and the signature. The signature covers exactly the
    // text before it, so it has to be the last parameter. If it is missing, `signature` is
    // undefined and the comparison fails.
    const [, query = '', signature] = /\?(.*)&signature=(.*)$/.exec(url) ?? [];
    expect(signature).toBe(createHmac('sha256', 'the-api-secret').update(query).digest('hex'));
    expect(query).toMatch(/^(size=100&)?timestamp=\d{13}&recvWindow=5000$/);
    expect(headers.get('x-mbx-apikey')).toBe('the-api-key');
  }
});

test('Bitget: accounts of every kind become rows', async () => {
  // The USDT account has an equity of 0 but a `usdtEquity` of 100; with 40 available that makes 40
  // free and 60 locked. BGB has an empty equity and gives no row. SOL claims a total of 0, so 2
  // available and 1 frozen make 3. In isolated margin `net` is the total: 8 available of net 7 is
  // cut to 7 free, and BTC with net 0 is dropped. The last entry has no `net` and falls back on
  // its total of 8.
  const requests = playServices({
    [assets]: success([{ coin: 'BTC', available: '1.5', locked: '0.5', frozen: '0' }]),
    [`${accounts}?productType=USDT-FUTURES`]: success([
      {
        marginCoin: 'USDT',
        accountEquity: '0',
        usdtEquity: '100',
        available: '0',
        crossedMaxAvailable: '40',
      },
      { marginCoin: 'BGB', accountEquity: '', available: '3' },
    ]),
    [`${accounts}?productType=COIN-FUTURES`]: success([{ marginCoin: 'ETH', accountEquity: -5 }]),
    [`${accounts}?productType=USDC-FUTURES`]: success(null),
    [crossed]: success({ userAssetList: [{ coin: 'SOL', totalAmount: '0', available: '2', frozen: '1' }] }),
    [isolated]: success([
      { symbol: 'BTCUSDC', coin: 'USDC', totalAmount: '9', available: '8', borrow: '2', net: '7' },
      { symbol: 'BTCUSDC', coin: 'BTC', totalAmount: '4', available: '4', borrow: '4', net: '0' },
      { symbol: 'ETHUSDC', coin: 'USDC', totalAmount: '8', available: '3', frozen: '5' },
    ]),
    [earnings]: success([{ coin: 'XRP', amount: '12' }]),
  });
  const { balances, errors } = await fetchConnectionSnapshot(connectionTo('bitget'));
  expect(errors).toBeUndefined();
  // Sorted, so the test doesn't depend on the order in which the wallets are listed. No two totals
  // are equal, which makes this order unique. The two USDC rows of isolated margin belong to
  // different pairs and are not merged.
  expect(balances.toSorted((a, b) => a.total - b.total)).toEqual([
    { asset: 'ETH', free: 0, locked: -5, total: -5, walletType: 'futures', wallet: 'Futures COIN-M' },
    { asset: 'BTC', free: 1.5, locked: 0.5, total: 2, walletType: 'spot', wallet: 'Spot' },
    { asset: 'SOL', free: 2, locked: 1, total: 3, walletType: 'margin', wallet: 'Cross-Margin' },
    { asset: 'USDC', free: 7, locked: 0, total: 7, walletType: 'margin', wallet: 'Isolated-Margin' },
    { asset: 'USDC', free: 3, locked: 5, total: 8, walletType: 'margin', wallet: 'Isolated-Margin' },
    { asset: 'XRP', free: 0, locked: 12, total: 12, walletType: 'earn', wallet: 'Earn' },
    { asset: 'USDT', free: 40, locked: 60, total: 100, walletType: 'futures', wallet: 'Futures USDT-M' },
  ]);
  for (const { url, headers } of requests) {
    // Bitget signs the timestamp, the method and the path with its query. The proxy's prefix has
    // to be removed first, because the exchange never sees it. The signature is base64 here, not
    // hex as for Binance.
    const payload = `${headers.get('access-timestamp')}GET${url.replace('/proxy/bitget', '')}`;
    const signature = createHmac('sha256', 'the-api-secret').update(payload).digest('base64');
    expect(headers.get('access-sign')).toBe(signature);
    expect(headers.get('access-passphrase')).toBe('the-passphrase');
  }
});

test.each<[accountMode: string, wallets: string[]]>([
  ['classic', ['spot', 'earn']],
  ['unified', ['futures', 'funding', 'earn']],
  ['hybrid', ['spot', 'futures', 'funding', 'earn']],
])('Bitget: an account in the mode %s has the wallets %j', async (accountMode, wallets) => {
  // Every wallet has an answer in each of the three modes, so `accountMode` alone decides which
  // rows appear. Asking a wallet that the mode doesn't have would show up as an extra row.
  playServices({
    ...emptyBitget,
    [settings]: success({ accountMode }),
    [assets]: success([{ coin: 'BTC', available: '1', locked: '0', frozen: '0' }]),
    [unified]: success({
      assets: [
        { coin: 'USDT', equity: '6000', available: '10000' },
        { coin: 'ETH', equity: '-2', available: '-1' },
      ],
    }),
    [unifiedFunding]: success([{ coin: 'USDC', available: '3', frozen: '1' }]),
    [earnings]: success([{ coin: 'SOL', amount: '5' }]),
  });
  const { balances, errors } = await fetchConnectionSnapshot(connectionTo('bitget'));
  expect(errors).toBeUndefined();
  // In the unified account 10000 USDT are available with an equity of 6000, since credit can be
  // counted in; free is cut to the equity. For ETH, equity -2 and available -1 give free 0 and
  // locked -2.
  const rows = [
    { asset: 'BTC', free: 1, locked: 0, total: 1, walletType: 'spot', wallet: 'Spot' },
    { asset: 'USDT', free: 6000, locked: 0, total: 6000, walletType: 'futures', wallet: 'Unified' },
    { asset: 'ETH', free: 0, locked: -2, total: -2, walletType: 'futures', wallet: 'Unified' },
    { asset: 'USDC', free: 3, locked: 1, total: 4, walletType: 'funding', wallet: 'Funding' },
    { asset: 'SOL', free: 0, locked: 5, total: 5, walletType: 'earn', wallet: 'Earn' },
  ];
  expect(balances).toEqual(rows.filter(({ walletType }) => wallets.includes(walletType)));
});

test('who asks at the same moment gets the same answer', async () => {
  const requests = playServices(emptyBinance);
  const connection = connectionTo('binance');
  const answers = [1, 2].map(() => fetchConnectionSnapshot(connection));
  const [first, second] = await Promise.all(answers);
  // Compared by identity: both callers get the very same snapshot, not two equal ones.
  expect(second).toBe(first);
  expect(await fetchConnectionSnapshot(connection)).not.toBe(first);
  // Two rounds of four requests. The pair shared the first; the call after it had ended started
  // the second, so a finished answer is not served again.
  expect(requests).toHaveLength(8);
});

test('a slow answer that comes late does not part those who wait for the next one', async () => {
  const connection = connectionTo('binance');
  const answers: (() => void)[] = [];
  playServices({});
  // Replaces fetch with one that never answers by itself: each request leaves a function in
  // `answers` that the test calls to let it go. One snapshot of Binance sends four, hence the
  // lengths 4 and 8 below.
  vi.stubGlobal('fetch', () => new Promise((resolve) => answers.push(() => resolve(Response.json({})))));
  const clock = vi.spyOn(Date, 'now').mockReturnValue(0);

  const slow = fetchConnectionSnapshot(connection);
  await vi.waitFor(() => expect(answers).toHaveLength(4));
  // Five seconds later the first fetch is still open, but a new caller no longer joins it and
  // starts its own round.
  clock.mockReturnValue(5000);
  const next = fetchConnectionSnapshot(connection);
  await vi.waitFor(() => expect(answers).toHaveLength(8));
  // `splice` takes out the four requests of the slow fetch and leaves those of the next one
  // waiting.
  for (const answer of answers.splice(0, 4)) answer();
  await slow;
  // When the slow fetch ends it may clear away only itself. If it removed the entry of the fetch
  // that took its place, this caller would start a third round instead of joining `next`.
  expect(fetchConnectionSnapshot(connection)).toBe(next);

  // Lets the remaining requests go, so that nothing is left open when the test ends.
  for (const answer of answers) answer();
  await next;
  clock.mockRestore();
});

const geoBlockLine = 'Binance Futures/Earn am Web nicht abrufbar (Geoblock) — in der nativen App enthalten.';
const blocked = errorPage(403, '<HTML><h1>Request blocked.</h1>');
const invalidKey = errorPage(401, '{"code":-2015,"msg":"Invalid API-key"}');
const noPassphrase = 'Bitget: Passphrase fehlt (in Settings ergänzen)';
const refused = 'Schlüssel abgelehnt. Prüfe Key, Secret, Passphrase, Leserecht, IP, Ablauf und Uhrzeit.';
const wrongClock =
  'Die Uhr dieses Geräts geht wohl falsch. Synchronisiere sie in den Einstellungen für Datum und Uhrzeit.';
const silent = 'Börse nicht erreichbar. Teste später erneut.';

/**
 * One case of the table below: the routes to play and what the connection test must then say.
 * Without `unread` the account counts as connected, even if the message names a wallet that can't
 * be read. An absent `passphrase` keeps the default one; an empty string removes it.
 */
interface Failure {
  exchange: string;
  passphrase?: string;
  answers: object;
  message: string;
  unread?: UnreadReason;
}

/**
 * A failing spot or unified wallet makes the whole account unread; a refusal by Futures alone
 * leaves it connected, with a note. The exchange's own words weigh more than the HTTP status: 400
 * with code 40037 is a refused key, while 401 with "Request timestamp expired" is a wrong clock. A
 * mere field named `timestamp` is not enough for that. Equal errors of several wallets are told
 * once, as with the three futures accounts of Bitget.
 */
const failures: Record<string, Failure> = {
  'a wallet that is not open stays quiet': {
    exchange: 'binance',
    answers: { ...emptyBinance, [funding]: errorPage(500, 'no wallet'), [earn]: undefined },
    message: '0 Asset-Position(en) abgerufen',
  },
  'a failing spot wallet is told': {
    exchange: 'binance',
    answers: { ...emptyBinance, [spot]: errorPage(500, 'down') },
    message: `${silent} Spot: Binance /api/v3/account 500: down`,
    unread: 'silent',
  },
  'a lost connection is told': {
    exchange: 'binance',
    answers: {},
    message: 'Keine Verbindung zum Server der App. Läuft sie noch?',
    unread: 'silent',
  },
  'a refused key': {
    exchange: 'binance',
    answers: { ...emptyBinance, [spot]: invalidKey },
    message: `${refused} Spot: Binance /api/v3/account 401: {"code":-2015,"msg":"Invalid API-key"}`,
    unread: 'refused',
  },
  'a blocked spot wallet': {
    exchange: 'binance',
    answers: { ...emptyBinance, [spot]: blocked },
    message: `Spot: Binance /api/v3/account 403: vom Web-Proxy geblockt (Geoblock); ${geoBlockLine}`,
    unread: 'failed',
  },
  'Bitget: a refused key': {
    exchange: 'bitget',
    answers: { ...emptyBitget, [assets]: errorPage(400, '{"code":"40037"}') },
    message: `${refused} Spot: Bitget /api/v2/spot/account/assets 400: {"code":"40037"}`,
    unread: 'refused',
  },
  'a wrong clock': {
    exchange: 'binance',
    answers: { ...emptyBinance, [spot]: errorPage(400, '{"code":-1021,"msg":"Timestamp for this request"}') },
    message: `${wrongClock} Spot: Binance /api/v3/account 400: {"code":-1021,"msg":"Timestamp for this request"}`,
    unread: 'failed',
  },
  'Bitget: a wrong clock is no refused key': {
    exchange: 'bitget',
    answers: { ...emptyBitget, [assets]: errorPage(401, '{"msg":"Request timestamp expired"}') },
    message: `${wrongClock} Spot: Bitget /api/v2/spot/account/assets 401: {"msg":"Request timestamp expired"}`,
    unread: 'failed',
  },
  'Bitget: a refusal that only bears a time': {
    exchange: 'bitget',
    answers: { ...emptyBitget, [assets]: errorPage(401, '{"timestamp":1,"code":"40037"}') },
    message: `${refused} Spot: Bitget /api/v2/spot/account/assets 401: {"timestamp":1,"code":"40037"}`,
    unread: 'refused',
  },
  'a wallet that refuses the key is told, but the account is connected': {
    exchange: 'binance',
    answers: { ...emptyBinance, [futures]: invalidKey },
    message:
      '0 Asset-Position(en) abgerufen; Futures nicht lesbar (nur wichtig, wenn du dort Geld hast): ' +
      'Binance /fapi/v3/balance 401: {"code":-2015,"msg":"Invalid API-key"}',
  },
  'Bitget: a right that a key lacks is told once': {
    exchange: 'bitget',
    answers: {
      ...emptyBitget,
      [accounts]: { code: '40014', msg: 'Incorrect permissions' },
      [earnings]: success([]),
    },
    message:
      '0 Asset-Position(en) abgerufen; Futures USDT-M, Futures COIN-M, Futures USDC-M nicht lesbar ' +
      '(nur wichtig, wenn du dort Geld hast): Bitget /api/v2/mix/account/accounts 40014: Incorrect permissions',
  },
  'a block page is explained once': {
    exchange: 'binance',
    answers: { ...emptyBinance, [futures]: blocked, [earn]: blocked },
    message: `0 Asset-Position(en) abgerufen; ${geoBlockLine}`,
  },
  'credentials in an answer are masked': {
    exchange: 'binance',
    answers: { ...emptyBinance, [spot]: errorPage(400, 'key the-api-key, GET /?signature=1234abcd') },
    message: 'Spot: Binance /api/v3/account 400: key ***, GET /?signature=***',
    unread: 'failed',
  },
  'Bitget: only refused credentials and the spot wallet are told': {
    exchange: 'bitget',
    answers: {
      ...emptyBitget,
      [assets]: { code: '40200', msg: 'Server upgrade' },
      [crossed]: { code: '40037', msg: 'Apikey does not exist' },
      [isolated]: { code: '50001', msg: 'No margin account' },
      [earnings]: errorPage(401, 'no permission'),
      [settings]: errorPage(401, 'no permission'),
    },
    message:
      'Spot: Bitget /api/v2/spot/account/assets 40200: Server upgrade; ' +
      'Cross-Margin: Bitget /api/v2/margin/crossed/account/assets 40037: Apikey does not exist',
    unread: 'failed',
  },
  'Bitget: a failing unified account is told': {
    exchange: 'bitget',
    answers: {
      [settings]: success({ accountMode: 'unified' }),
      [unified]: { code: '40200', msg: 'Server upgrade' },
    },
    message: 'Unified: Bitget /api/v3/account/assets 40200: Server upgrade',
    unread: 'failed',
  },
  'Bitget: an account that changes its kind is as good as silent': {
    exchange: 'bitget',
    answers: { ...emptyBitget, [settings]: success({ accountMode: 'upgrading' }) },
    message: `${silent} Bitget stellt das Konto gerade um.`,
    unread: 'silent',
  },
  'a web page in place of an answer is called that': {
    exchange: 'bitget',
    answers: { ...emptyBitget, [assets]: errorPage(502, '<!DOCTYPE html>\n<html>Bad gateway') },
    message: `${silent} Spot: Bitget /api/v2/spot/account/assets 502: keine lesbare Antwort der Börse`,
    unread: 'silent',
  },
  'Bitget: without a passphrase nothing is sent': {
    exchange: 'bitget',
    passphrase: '',
    answers: {},
    message: `${refused} Spot: ${noPassphrase}`,
    unread: 'refused',
  },
};

test.each(Object.entries(failures))('%s', async (_, { exchange, passphrase, answers, message, unread }) => {
  playServices({ ...answers });
  // Tests for undefined and not for truth, since the empty passphrase is the very value that one
  // case has to pass on.
  const connection = { ...connectionTo(exchange), ...(passphrase !== undefined && { passphrase }) };
  const result = await testConnection(connection);
  expect(result.message).toBe(message);
  // The message alone is not enough: `ok` must be the exact opposite of `unread`, or a connection
  // could look fine while its balance is missing.
  expect(result.ok).toBe(!unread);
  // The same routes are read once more as a snapshot, so the connection test and the balance must
  // agree on the reason.
  expect((await fetchConnectionSnapshot(connection)).unread).toBe(unread);
});

const badGateway = '<html><h1>502 Bad Gateway</h1></html>';

// Status 0 stands for no answer at all. The status alone doesn't decide: with 400, the codes -1007
// and 40008 would need their own look, so bodies are part of each case. One HTML page means
// silence with 502 but a block with 403, and a blocked wallet is not said to be silent. Code 40008
// counts as silence although its message speaks of a timestamp.
test.each<[status: number, body: string, isSilent: boolean]>([
  [0, 'no answer', true],
  [503, 'down', true],
  [502, badGateway, true],
  [418, '{"code":-1003}', true],
  [429, 'Too many requests', true],
  [408, '{"code":-1007}', true],
  [400, '{"code":"40008","msg":"Request timestamp expired"}', true],
  [400, '{"code":"50001"}', false],
  [403, badGateway, false],
])('a wallet that answers with %i, %s, may keep its last rows: %s', async (status, body, isSilent) => {
  const answer = status ? errorPage(status, body) : undefined;
  playServices({ ...emptyBinance, [funding]: answer, [futures]: answer, [earn]: answer });
  // Spot answers in each case, so the account itself is read and only its other three wallets are
  // in question.
  const binance = await fetchConnectionSnapshot(connectionTo('binance'));
  expect(binance.silentWallets).toEqual(isSilent ? ['Funding', 'Futures', 'Earn'] : undefined);
  // All three wallets get the block page, yet the explanation appears once. The other failures of
  // these wallets stay out of `errors`.
  expect(binance.errors).toEqual(status === 403 ? [geoBlockLine] : undefined);

  // Answering the settings with this code adds no wallet to the silent ones, so the list below
  // holds just the wallets whose own routes fail.
  const refusal = errorPage(400, '{"code":"40085"}');
  playServices({ ...emptyBitget, [settings]: refusal, [accounts]: answer, [earnings]: answer });
  const bitget = await fetchConnectionSnapshot(connectionTo('bitget'));
  // One path serves three product types, so a single failing route silences three wallets, each
  // under its own name.
  const futuresWallets = ['Futures USDT-M', 'Futures COIN-M', 'Futures USDC-M'];
  expect(bitget.silentWallets).toEqual(isSilent ? [...futuresWallets, 'Earn'] : undefined);

  // Which kind of account it is, nobody knows: it may have the other wallets, too.
  playServices({ ...emptyBitget, [settings]: answer, [earnings]: success([]) });
  const unsure = await fetchConnectionSnapshot(connectionTo('bitget'));
  // The two wallets are named although their own routes never failed: the unanswered question
  // about the account's kind is reason enough. A clear refusal or a block names none.
  expect(unsure.silentWallets).toEqual(isSilent ? ['Unified', 'Funding'] : undefined);
});

// Most rows share the status 400, so the code has to make the difference: 25001 counts as silence,
// its neighbour 25002 does not. Bitget's codes are strings and Binance's are numbers, and both
// forms must be understood. The row with status 200 is an error by its code alone.
test.each([
  ['bitget', 400, '40010', true],
  ['bitget', 400, '25001', true],
  ['bitget', 400, '40725', true],
  ['bitget', 400, '40020', false],
  ['bitget', 400, '25002', false],
  ['bitget', 200, '40200', false],
  ['binance', 400, -1004, true],
  ['binance', 400, -6009, true],
  ['binance', 400, -1002, false],
  ['binance', 400, -10030, false],
])(
  '%s: a wallet that answers with %i and the code %s may keep its last rows: %s',
  async (exchange, status, code, isSilent) => {
    // The message is the same in each row and invites a retry, so a reader that went by the words
    // would fail the rows that expect false.
    const answer = errorPage(status, JSON.stringify({ code, msg: 'Please try again later', data: null }));
    // Routes of both exchanges are laid out together and `exchange` picks the ones that are used.
    // The settings get a clear refusal here; left without an answer, they would add Unified and
    // Funding to the silent wallets and blur the result for Earn.
    playServices({
      ...emptyBinance,
      ...emptyBitget,
      [settings]: errorPage(400, '{"code":"40085"}'),
      [earn]: answer,
      [earnings]: answer,
    });
    const { silentWallets } = await fetchConnectionSnapshot(connectionTo(exchange));
    expect(silentWallets).toEqual(isSilent ? ['Earn'] : undefined);
  },
);
