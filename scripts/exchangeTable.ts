// Writes docs/exchanges.md from the adapters' descriptions. With --check it only tells whether the file is up to date.
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { NotSupported } from '../marlix/base/errors.ts';
import type { Exchange } from '../marlix/base/exchange.ts';
import { exchangeClassesById, pro } from '../marlix/registry.ts';

/**
 * Adapters are built without arguments, so what the table says holds for an exchange with no
 * settings.
 */
type ExchangeClass = new () => Exchange;

const file = 'docs/exchanges.md';
/**
 * Their order here is the order inside a Markets cell, since each row filters this list.
 */
const marketKinds = ['spot', 'margin', 'swap', 'future', 'option'];

/** By mark: those whose own addresses are not known here, and those that are closed, closing or moved. */
const marked = {
  '†': ['aftermath', 'bitteam'],
  '‡': ['ascendex', 'bitmart', 'bitmex', 'coinbaseinternational', 'coinex', 'derive', 'exmo', 'novadax'],
};

/** What can be streamed, and the operations that do it. */
const streams = {
  tickers: /^watch(Tickers?|BidsAsks)$/,
  books: /^watchOrderBook/,
  trades: /^watchTrades/,
  candles: /^watchOHLCV/,
  'mark prices': /^watchMarkPrice/,
  funding: /^watchFundingRate/,
  liquidations: /^watch(My)?Liquidations/,
  balance: /^watchBalance$/,
  orders: /^watchOrders/,
  'own trades': /^watchMyTrades/,
  positions: /^watchPosition/,
  trading: /^createOrderWs$/,
};

/**
 * The keys are printed in the Sandbox column, and the legend in the page quotes them: rename them
 * in both places.
 */
const testModes = {
  sandbox: (exchange: Exchange) => exchange.setSandboxMode(true),
  demo: (exchange: Exchange) => exchange.enableDemoTrading(true),
};

/**
 * Goes by the list of ids, because `pro` also holds `exchanges` and `Exchange`, which are no
 * adapters.
 */
const streamingClasses = new Map<string, ExchangeClass>(pro.exchanges.map((id) => [id, pro[id]]));
const rows = await Promise.all(
  Object.entries<ExchangeClass>(exchangeClassesById).map(([id, RestClass]) => rowOf(id, RestClass)),
);

const page = `# Exchanges

<!-- Written by "npm run docs" from the adapters' descriptions. -->

${rows.length} exchanges, ${streamingClasses.size} of them with streams. The id is the name of the class.

- **†** marks exchanges that answer only after you have set their address: [venues.md](venues.md) shows how.
- **‡** marks exchanges that are closed, closing or moved, by notices of 2026: the guide tells what is left ([venues.md](venues.md)).
- **Credentials** are the settings that private calls need. dydx takes \`walletAddress\` to read and \`privateKey\` to sign, pacifica needs both; the streams of bitopro also need \`login\`.
- **Sandbox:** "sandbox" is turned on by \`setSandboxMode(true)\`, "demo" by \`enableDemoTrading(true)\`.
- **Streams** come from the class of the same id in \`pro\`. With "trading" it also places orders over its connection.

${tableOf(['Id', 'Name', 'Markets', 'Credentials', 'Sandbox', 'Streams'], rows)}
`;

// The comparison is exact, so a single changed space counts as out of date. The exit code of 1 is
// what makes scripts/check.mjs report the failure.
if (!process.argv.includes('--check')) {
  writeFileSync(file, page);
} else if (!existsSync(file) || readFileSync(file, 'utf8') !== page) {
  console.error(`${file} is out of date: run "npm run docs".`);
  process.exitCode = 1;
}

/**
 * The cells must stand in the order of the titles given to `tableOf`, which pairs them by
 * position.
 */
async function rowOf(id: string, RestClass: ExchangeClass): Promise<string[]> {
  const exchange = new RestClass();
  const modes: string[] = [];
  for (const [name, turnOn] of Object.entries(testModes)) {
    // Each mode gets a new instance, because the trial replaces `fetch`, fills in credentials and
    // switches the mode. None of that may show in the other columns, which read `exchange`.
    if (await takesPrivateCalls(new RestClass(), turnOn)) modes.push(name);
  }
  const lists = [
    marketKinds.filter((kind) => exchange.offers(kind)),
    credentialsOf(exchange).map((name) => `\`${name}\``),
    modes,
    streamsOf(streamingClasses.get(id)),
  ];
  // An id without a mark adds nothing, as `flatMap` drops the empty list. For `bitmex` this gives
  // ['‡'], which follows the name after a space.
  const marks = Object.entries(marked).flatMap(([mark, ids]) => (ids.includes(id) ? mark : []));
  return [`\`${id}\``, [exchange.name ?? id, ...marks].join(' '), ...lists.map((list) => list.join(', '))];
}

function streamsOf(StreamingClass: ExchangeClass | undefined): string[] {
  if (StreamingClass === undefined) return [];
  const exchange = new StreamingClass();
  // One offered operation that matches is enough for a stream to be listed: `watchTicker` alone
  // gives "tickers".
  const offered = Object.keys(exchange.has).filter((name) => exchange.offers(name));
  return Object.entries(streams)
    .filter(([, operations]) => offered.some((name) => operations.test(name)))
    .map(([name]) => name);
}

function credentialsOf({ requiredCredentials }: Exchange): string[] {
  return Object.keys(requiredCredentials).filter((name) => requiredCredentials[name]);
}

/** Whether a private call would be sent in this mode: some exchanges refuse it only then. */
async function takesPrivateCalls(exchange: Exchange, turnOn: (exchange: Exchange) => void): Promise<boolean> {
  // Replaced before anything else is called, so that the trial stays off the network. This
  // rejection is a plain Error, which the catch below counts as a call that would have been sent.
  exchange.fetch = () => Promise.reject(new Error('Nothing is sent here'));
  exchange.setMarkets([]);
  // Filled in so that a missing credential is not what ends the call.
  for (const name of credentialsOf(exchange)) Object.assign(exchange, { [name]: 'any' });
  try {
    // Stands inside the `try` because the switch itself may throw NotSupported, which means no
    // just as a refusal by `fetchBalance` does.
    turnOn(exchange);
    await exchange.fetchBalance();
  } catch (error) {
    return !(error instanceof NotSupported);
  }
  return true;
}

/** Aligned as the formatter would do it. */
function tableOf(head: string[], body: string[][]): string {
  // The longest text sets the width: under the title "Id", a longest cell of 7 characters gives 7
  // dashes and pads the title with 5 spaces.
  const widths = head.map((title, column) =>
    Math.max(title.length, ...body.map((row) => row[column]!.length)),
  );
  return [head, widths.map((width) => '-'.repeat(width)), ...body]
    .map((row) => `| ${row.map((cell, column) => cell.padEnd(widths[column]!)).join(' | ')} |`)
    .join('\n');
}
