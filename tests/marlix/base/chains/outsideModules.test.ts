/*
 * Runs the zkLink and lighter exchanges against small modules that hand back what they were given,
 * so the tests can see which values cross the border and in which order. Both halves also check
 * loading: what is refused, and that a failed load can be repeated. Loaded modules outlive a
 * single exchange object, so tests share them even where each creates its own exchange. Files
 * written on the way go to one temporary folder, removed at the end.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { LighterExchange } from '../../../../marlix/base/chains/lighter.ts';
import { ZkLinkExchange } from '../../../../marlix/base/chains/zkLink.ts';
import { ArgumentsRequired, BadRequest, NotSupported } from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { lighterClients, lighterOptions, zkLinkModuleAt, zkLinkOptions } from '../../standInModules/index.ts';

const folder = mkdtempSync(join(tmpdir(), 'modules-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Writing the same name again replaces the file, which the digest test relies on.
 */
function write(name: string, source: string): string {
  writeFileSync(join(folder, name), source);
  return join(folder, name);
}

describe('zkLink', () => {
  const exchange = new ZkLinkExchange({ options: zkLinkOptions });
  const order = {
    accountId: '584232029744218334',
    slotId: 'order-1',
    nonce: 'order-1',
    pairId: '50001',
    size: '0.007',
    price: '93000.1',
    direction: 'BUY',
    makerFeeRate: '0.00029',
    takerFeeRate: '0.0003',
  };
  const signTransfer = async (params: Dict) =>
    JSON.parse(await exchange.getZKTransferSignatureObj('seed', params));
  // Each call creates its own exchange, so whatever is reused between two calls is kept outside
  // the instance.
  const signWith = (zkLinkModule?: Dict) =>
    new ZkLinkExchange({ options: { zkLinkModule } }).getZKContractSignatureObj('seed', order);

  test('an order reaches the module in exact integers, or not at all', async () => {
    // Size and price are scaled by 10^18: 0.007 becomes 7 followed by 15 zeros. Fees count
    // ten-thousandths and are cut off, not rounded, so 0.00029 gives 2 and 0.0003 gives 3. The
    // text "order-1" yields one number as slot and another as nonce.
    expect(JSON.parse(await exchange.getZKContractSignatureObj('seed', order))).toEqual({
      seed: 'seed',
      accountId: 2406145229,
      subAccountId: 0,
      slotId: 1510007207,
      nonce: 2618735491,
      pairId: 50001,
      size: '7000000000000000',
      price: '93000100000000000000000',
      isBuy: true,
      makerFee: 2,
      takerFee: 3,
      hasSubsidy: false,
    });
    const sign = (change: Dict) => exchange.getZKContractSignatureObj('seed', { ...order, ...change });
    expect(JSON.parse(await sign({ direction: 'SELL' })).isBuy).toBe(false);
    // The direction must be in capitals; in small letters it counts as missing rather than as a
    // sale.
    await expect(sign({ direction: 'buy' })).rejects.toThrow(ArgumentsRequired);
    await expect(sign({ price: undefined })).rejects.toThrow(ArgumentsRequired);
    // 1e-19 is a tenth of the smallest unit, so no exact integer exists for it.
    await expect(sign({ size: '1e-19' })).rejects.toThrow(BadRequest);
  });

  test('a transfer has defaults, and its nonce is hashed only for the contract account', async () => {
    const transfer = {
      zkAccountId: '9',
      receiverAddress: '0xab',
      tokenId: 17,
      amount: '1500000',
      nonce: '4',
    };
    // Ids and the nonce become numbers while the amount stays text. The fee, both sub-accounts and
    // the time are filled in when absent.
    expect(await signTransfer(transfer)).toEqual({
      ...transfer,
      seed: 'seed',
      zkAccountId: 9,
      subAccountId: 0,
      receiverSubAccountId: 0,
      fee: '0',
      nonce: 4,
      timestampSeconds: 0,
    });
    // The same number as the nonce of the order above, since both hash the text "order-1".
    expect((await signTransfer({ ...transfer, nonce: 'order-1', isContract: true })).nonce).toBe(2618735491);
    await expect(signTransfer({ ...transfer, receiverAddress: '' })).rejects.toThrow(ArgumentsRequired);
  });

  test('only matching bytes run, and only once; a failure is not remembered', async () => {
    // Only the first call throws. The module calls this function while it is being evaluated, so
    // the count of calls is the count of starts.
    const start = vi.fn<() => void>().mockImplementationOnce(() => {
      throw new Error('first start');
    });
    vi.stubGlobal('start', start);
    onTestFinished(() => void vi.unstubAllGlobals());
    const source = 'start(); export const signContract = () => "signed";';
    const module = zkLinkModuleAt(write('counting.mjs', source));
    // One added space is enough to make the file differ from the bytes its digest belongs to.
    write('counting.mjs', `${source} `);
    await expect(signWith(module)).rejects.toThrow('does not match its digest');
    // A location without a digest is refused before anything is loaded.
    await expect(signWith({ location: module.location })).rejects.toThrow(NotSupported);
    expect(start).not.toHaveBeenCalled();

    write('counting.mjs', source);
    await expect(signWith(module)).rejects.toThrow('first start');
    expect(await Promise.all([signWith(module), signWith(module)])).toEqual(['signed', 'signed']);
    // One failed start and one good one: the two simultaneous calls above shared a single load,
    // although they came from two exchanges.
    expect(start).toHaveBeenCalledTimes(2);
  });

  test('no signature is an error', async () => {
    const silent = zkLinkModuleAt(write('silent.mjs', 'export const signContract = () => "";'));
    await expect(signWith(silent)).rejects.toThrow('got no signature');
  });
});

/** Each field holds its own name, so that the echo shows the order. */
const named = (fields: string) => Object.fromEntries(fields.split(/\s+/).map((name) => [name, name]));

describe('lighter', () => {
  const urls = { api: { public: 'https://main.{hostname}' } };
  const create = (options: Dict = lighterOptions) =>
    new LighterExchange({ hostname: 'venue.test', urls, options });
  // The closing `true` makes the load set up a client for the key; `echo` below leaves it out and
  // gets by with an empty key.
  const load = (options: Dict, key = 'api-key') =>
    create(options).loadLighterLibrary(options.libraryPath, 304, key, 254, 7, true);

  test('the module starts once, after any number of failed loads', async () => {
    expect(() => create().lighterGenerateApiKey({})).toThrow(NotSupported);
    // A script that loads properly but whose `run` rejects, so that the failure comes at the start
    // of the module and not while reading files.
    const failing = 'globalThis.Go = class { importObject = {}; async run() { throw new Error("panic"); } };';
    // Each row spoils one option and leaves the other intact. The rows run one after another, and
    // none of them may block the good load that follows.
    for (const [change, message] of [
      [{ libraryPath: '' }, 'requires "libraryPath" that should point to "lighter.wasm".'],
      [{ wasmExecPath: '' }, 'requires "wasmExecPath" that should point to'],
      [{ libraryPath: lighterOptions.wasmExecPath }, 'invalid file path'],
      [{ libraryPath: join(folder, 'absent.wasm') }, 'cannot read'],
      [{ wasmExecPath: write('failing.js', failing) }, 'panic'],
    ] as const) {
      await expect(load({ ...lighterOptions, ...change })).rejects.toThrow(message);
    }
    expect(await load(lighterOptions)).toEqual({});
    await expect(load(lighterOptions, '')).rejects.toThrow('Lighter signing error: invalid private key');
    // Exactly one client exists: neither the failed loads nor the empty key left one behind. The
    // address shows the host name filled into the URL.
    expect(lighterClients()).toEqual([['https://main.venue.test', 'api-key', 304, 254, 7]]);
  });

  const order = `client_order_index base_amount avg_execution_price is_ask order_type time_in_force reduce_only
    trigger_price order_expiry`;
  const fees = 'integrator_taker_fee integrator_maker_fee';
  const closing = { nonce: 5, api_key_index: 254, account_index: 7 };

  // Calls the signing method by its name and drops the first item of its result. What remains is
  // the parsed `txInfo`, then any text that the wallet has to sign as well.
  async function echo(hook: string, request: Dict) {
    const exchange: Dict = create();
    await exchange.loadLighterLibrary(lighterOptions.libraryPath, 304, '', 254, 7);
    const [, txInfo, ...rest] = exchange[`lighterSign${hook}`]({}, { ...closing, ...request });
    return [JSON.parse(txInfo), ...rest];
  }

  test.each([
    ['ModifyOrder', `market_index index base_amount price trigger_price integrator_account_index ${fees}`],
    ['CancelOrder', 'market_index order_index'],
    ['CancelAllOrders', 'time_in_force time'],
    ['Withdraw', 'asset_index route_type amount'],
    ['Transfer', 'to_account_index asset_index from_route_type to_route_type amount usdc_fee memo'],
    ['UpdateLeverage', 'market_index initial_margin_fraction margin_mode'],
    ['UpdateMargin', 'market_index usdc_amount direction'],
  ])('%s passes its fields in order', async (hook, fields) => {
    // Each value equals its field's name, so two swapped arguments would show up in the list. The
    // nonce, key index and account index from `closing` come last.
    expect(await echo(hook, named(fields))).toEqual([{ [hook]: [...fields.split(' '), 1, 5, 254, 7] }]);
  });

  test('an order goes in without an integrator, but not without a field of its own', async () => {
    const request = { ...named(order), market_index: '3' };
    // The three zeros take the places of the integrator's account and its two fees. The market
    // index arrives as a number although it was given as text.
    expect(await echo('CreateOrder', request)).toEqual([
      { CreateOrder: [3, ...order.split(/\s+/), 0, 0, 0, 1, 5, 254, 7] },
    ]);
    // In a group the orders travel as objects with other member names; `avg_execution_price`, for
    // one, becomes `Price`.
    const member = {
      MarketIndex: 3,
      ClientOrderIndex: 'client_order_index',
      BaseAmount: 'base_amount',
      Price: 'avg_execution_price',
      IsAsk: 'is_ask',
      Type: 'order_type',
      TimeInForce: 'time_in_force',
      ReduceOnly: 'reduce_only',
      TriggerPrice: 'trigger_price',
      OrderExpiry: 'order_expiry',
    };
    // The 2 after the list is the number of orders in it.
    expect(await echo('CreateGroupedOrders', { grouping_type: 3, orders: [request, request] })).toEqual([
      { CreateGroupedOrders: [3, [member, member], 2, 1, 5, 254, 7] },
    ]);
    await expect(echo('CreateOrder', { ...request, is_ask: undefined })).rejects.toThrow(ArgumentsRequired);
  });

  test('keys, tokens, and what the wallet has to sign too', async () => {
    // Both fees are named twice because the module takes each of them twice, while the request
    // holds them once: `named` merges equal names.
    const approval = `integrator_account_index ${fees} ${fees} approval_expiry`;
    expect(await echo('ApproveIntegrator', named(approval))).toEqual([
      { ApproveIntegrator: [...approval.split(' '), 1, 5, 254, 7] },
      'Sign ApproveIntegrator',
    ]);
    // The key goes in as bytes and reaches the module as text. The method spells `Pubkey`, the
    // module `PubKey`.
    expect(await echo('ChangePubkey', { pubkey: new TextEncoder().encode('0xab') })).toEqual([
      { ChangePubKey: ['0xab', 1, 5, 254, 7] },
      'Sign ChangePubKey',
    ]);
    expect(await echo('CreateSubAccount', {})).toEqual([{ CreateSubAccount: [1, 5, 254, 7] }]);
    expect(create().lighterGenerateApiKey({})).toEqual(['new-private-key', 'new-public-key']);
    expect(create().lighterCreateAuthToken({}, { ...closing, deadline: 99 })).toBe('token:99:254:7');

    // The module is already running by now, so the load inside `echo` does not put its own
    // function back over this one.
    vi.stubGlobal('SignCreateSubAccount', () => ({ txType: 9 }));
    onTestFinished(() => void vi.unstubAllGlobals());
    await expect(echo('CreateSubAccount', {})).rejects.toThrow('SignCreateSubAccount gave no txInfo');
  });
});
