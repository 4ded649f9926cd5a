/*
 * Checks that a token's balance is read chain by chain and added up, and that a chain which fails
 * costs no more than its own share. Canned answers are keyed by method and path, and playServices
 * returns the list of requests that were made. A chain that is asked but has no canned answer
 * fails like a broken network.
 */
import { expect, test } from 'vitest';
import { readTokenAcrossChains } from '../../../app/engine/chainBalances.ts';
import { playServices } from './services.ts';

const base = 'POST /proxy/base-rpc/';
const arbitrum = 'POST /proxy/arbitrum-rpc/rpc';
const solana = 'POST /proxy/solana/';

const owners = { base: '0xAbC1', arbitrum: 'AbC1', solana: 'SoLaNa' };
/**
 * One 32-byte word in hex, counted in the token's smallest unit: for USDC 100,000 gives 0.1.
 */
const units = (amount: number | bigint) => ({ result: `0x${amount.toString(16).padStart(64, '0')}` });
const account = (uiAmount: number | null) => ({
  account: { data: { parsed: { info: { tokenAmount: { uiAmount } } } } },
});

test('a token is summed over the chains that have it', async () => {
  const requests = playServices({
    [base]: units(100_000),
    [arbitrum]: units(200_000),
    [solana]: { result: { value: [account(1.25), account(null)] } },
  });
  expect(await readTokenAcrossChains('USDC', owners)).toEqual({
    total: 1.55,
    perChain: { base: 0.1, arbitrum: 0.2, solana: 1.25 },
    errors: [],
  });
  // A fixed prefix, then the owner without 0x, in lower case and padded to 64 digits. Both
  // spellings in owners therefore lead to the same data.
  const data = `0x70a08231${'abc1'.padStart(64, '0')}`;
  expect(requests.map(({ body }) => body.params)).toMatchObject([
    [{ to: '0x833589fCD6eDb6E08f4c7C32D4f71b54bdA02913', data }, 'latest'],
    [{ data }, 'latest'],
    ['SoLaNa', { mint: 'EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v' }, { encoding: 'jsonParsed' }],
  ]);

  // This token has 18 decimals, and the amount is beyond what a number holds exactly, hence the
  // bigint. A single request shows that the other chains are not asked.
  const euros = playServices({ [arbitrum]: units(1_500_000_000_000_000_000n) });
  expect(await readTokenAcrossChains('EURE', owners)).toMatchObject({ total: 1.5, errors: [] });
  expect(euros).toHaveLength(1);
});

test('an answer that names no balance is a failure, never an empty card', async () => {
  playServices({ [base]: { result: '0x' }, [arbitrum]: { error: { message: 'busy' } }, [solana]: {} });
  expect(await readTokenAcrossChains('USDC', owners)).toEqual({
    total: 0,
    perChain: {},
    errors: [
      'base: eth_call: kein Kontostand in der Antwort',
      'arbitrum: eth_call: busy',
      'solana: getTokenAccountsByOwner: kein Kontostand in der Antwort',
    ],
  });
  // An empty list is a real balance of 0 and appears in perChain, whereas the failed chain is left
  // out of it.
  playServices({ [base]: units(3_000_000), [solana]: { result: { value: [] } } });
  expect(await readTokenAcrossChains('USDC', owners)).toEqual({
    total: 3,
    perChain: { base: 3, solana: 0 },
    errors: ['arbitrum: Failed to fetch'],
  });
  playServices({
    [base]: new Response('No answer from the service', { status: 502 }),
    [arbitrum]: Response.json({ message: 'Too many requests' }, { status: 429 }),
    [solana]: Response.json({ error: { message: 'busy' } }, { status: 503 }),
  });
  // An error message in the body is preferred to the status, as the last answer shows; without one
  // the HTTP status is reported.
  expect((await readTokenAcrossChains('USDC', owners)).errors).toEqual([
    'base: Der Knoten hat nicht geantwortet (HTTP 502).',
    'arbitrum: Der Knoten hat nicht geantwortet (HTTP 429).',
    'solana: getTokenAccountsByOwner: busy',
  ]);
});
