/*
 * Compares what leaves for pairs of withdrawals or address requests that differ in one term, to
 * see whether the exchange heeds it. Terms that matter must change the wire or be refused; two
 * spellings of the same term must end alike. `withdrawalFaults` first makes sure that a withdrawal
 * is seen at all, then goes through spelling, address, tag and networks. The class `careless`
 * breaks one thing at a time to show that these checks notice.
 */
import { expect, test } from 'vitest';
import { BaseError, InvalidAddress, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { Probe, standInCredentials } from '../probe.ts';
import { probesOf } from '../registries.ts';
import { attemptOf, isSent, sendTheSame, storyOf, type Attempt } from './attempts.ts';

/**
 * A crash such as a `TypeError` is no refusal, so two crashes do not count as ending alike.
 */
const isRefused = ({ refusal }: Attempt) => refusal instanceof BaseError;
const endAlike = (one: Attempt, other: Attempt) =>
  sendTheSame(one, other) || (isRefused(one) && isRefused(other));

const codeOf = ({ fixture, markets }: Probe): string => fixture.withdrawal?.code ?? markets[0]!.quote;

/** Tries the operation on a network, which takes the place of one that the fixture names. */
function onNetworks(probe: Probe, operation: string, ...values: unknown[]) {
  const params = probe.exchange.omit(probe.paramsOf(operation), 'network', 'networkCode');
  const listed = Object.keys(probe.exchange.currency(codeOf(probe)).networks);
  // Three names are tried even if the currency does not list them; the set keeps a listed one from
  // being tried twice.
  return {
    networks: [...new Set([...listed, 'ERC20', 'TRC20', 'SOL'])],
    attempt: (named: Dict) =>
      attemptOf(probe, (exchange) => exchange[operation](...values, { ...params, ...named })),
  };
}

/** Where `networkCode` does not act like `network`. */
async function spellingFaults(probe: Probe, operation: string, ...values: unknown[]): Promise<string[]> {
  const { networks, attempt } = onNetworks(probe, operation, ...values);
  for (const network of networks) {
    if (!endAlike(await attempt({ network }), await attempt({ networkCode: network }))) {
      return [`${operation} does not read networkCode like network`];
    }
  }
  return [];
}

/** Where the money would not go as the caller said, as one line per fault. */
async function withdrawalFaults(probe: Probe): Promise<string[]> {
  const code = codeOf(probe);
  const { address = standInCredentials.walletAddress } = probe.fixture.withdrawal ?? {};
  const withdraw = ({ amount = 20, to = address, tag, params }: Dict) =>
    attemptOf(probe, (exchange) =>
      exchange.withdraw(code, amount, to, tag, probe.paramsOf('withdraw', params)),
    );
  const plain = await withdraw({});
  // If amounts of 20 and 30 send the same, the request seen is not the withdrawal, and the
  // comparisons below would prove nothing.
  if (!isSent(plain) || sendTheSame(plain, await withdraw({ amount: 30 }))) {
    return [`the withdrawal was not seen: ${storyOf(plain)}`];
  }

  const faults = await spellingFaults(probe, 'withdraw', code, 20, address, undefined);
  const misdirected = await withdraw({ to: 'not an address' });
  if (address && !(misdirected.refusal instanceof InvalidAddress))
    faults.push('a bad address is not refused');

  const tagged = await withdraw({ tag: '1234' });
  // A tag that is dropped makes '1234' and '5678' send the same.
  const isTagSent = isSent(tagged) && !sendTheSame(tagged, await withdraw({ tag: '5678' }));
  if (!isTagSent && !(tagged.refusal instanceof NotSupported))
    faults.push('a tag is neither sent nor refused');
  // In the params, as params in place of the tag, and as a number: each has to end like the text
  // '1234'.
  for (const other of [{ params: { tag: '1234' } }, { tag: { tag: '1234' } }, { tag: 1234 }]) {
    if (!endAlike(tagged, await withdraw(other)))
      faults.push(`${JSON.stringify(other)} is not read as the tag`);
  }

  const { networks, attempt } = onNetworks(probe, 'withdraw', code, 20, address, undefined);
  const earlier: [network: string, attempt: Attempt][] = [];
  for (const network of networks) {
    const own = await attempt({ network });
    // A refused attempt finds no twin, because `sendTheSame` needs `own` to have sent something;
    // two names of one network may send the same.
    const twin = earlier.find(
      ([name, other]) => sendTheSame(own, other) && !probe.exchange.isSameNetwork(name, network, code),
    );
    if (twin) return [...faults, `the networks ${twin[0]} and ${network} send the same`];
    earlier.push([network, own]);
  }
  return faults;
}

/**
 * The variants of a probe are tried like exchanges of their own.
 */
const probes = (await probesOf('exchanges')).flatMap(([, probe]) => probe.withVariants());
const offering = (operation: string) => probes.filter(([, { exchange }]) => exchange.offers(operation));

test.each(offering('withdraw'))(
  'a withdrawal from %s goes where the caller said, or not at all',
  async (_id, probe) => {
    expect(
      await withdrawalFaults(probe),
      'prepareWithdrawal checks the address, and reads tag and network or refuses them',
    ).toEqual([]);
  },
);

for (const operation of ['fetchDepositAddress', 'createDepositAddress']) {
  test.each(offering(operation))(
    `${operation} of %s reads the network under both names`,
    async (_id, probe) => {
      expect(
        await spellingFaults(probe, operation, codeOf(probe)),
        'handleNetworkCodeAndParams reads both, withoutNetwork refuses both',
      ).toEqual([]);
    },
  );
}

/** Sound until the option `slip` changes what it sends, or `unchecked` lets any address pass. */
class careless extends Exchange {
  /**
   * All fields go into the url, so a slip shows in the wire. The id does too, so equal attempts
   * need a `uuid` that repeats.
   */
  override sign(path: string, _api: string, method: string, fields: Dict) {
    return { url: this.withQuery(`https://careless.test/${path}`, { ...fields, id: this.uuid() }), method };
  }

  override async withdraw(code: string, amount: number, address: string, tag?: any, params: Dict = {}) {
    const sends = { address: !this.options.unchecked, tag: true, network: true };
    const { memo, networkId } = await this.prepareWithdrawal(code, address, tag, params, sends);
    // `slip` comes last and overrides: with `chain` undefined, ERC20 and TRC20 end in the same
    // fields.
    const fields = { amount, address, memo, chain: networkId, ...this.options.slip?.(tag, params) };
    return this.request('withdraw', 'private', 'GET', fields);
  }
}

test.each<[string, Dict]>([
  ['a bad address is not refused', { unchecked: true }],
  ['the withdrawal was not seen', { slip: () => ({ amount: undefined }) }],
  ['a tag is neither sent nor refused', { slip: () => ({ memo: undefined }) }],
  ['is not read as the tag', { slip: (tag: unknown) => ({ memo: tag }) }],
  ['the networks ERC20 and TRC20 send the same', { slip: () => ({ chain: undefined }) }],
  ['does not read networkCode', { slip: (_tag: unknown, params: Dict) => ({ chain: params.network }) }],
])('the test itself notices: %s', async (fault, options) => {
  // Only the first fault counts, so an option must leave the earlier checks intact: `memo: tag`
  // passes the check with two texts, and fails once the tag comes in the params.
  const [first] = await withdrawalFaults(new Probe(careless, { settings: { options } }));
  expect(first).toContain(fault);
});
