/*
 * Signs lighter's transactions by calling global functions that a Go WebAssembly module provides.
 * `loadLighterLibrary` starts the module through `startModule` and can register a client for a
 * key. Each signing method then names the request fields that its operation takes; `lighterValues`
 * turns them into positional arguments, and `callLighter` makes the call, checks for an error and
 * picks out the results. The module and its clients are shared by the whole process, while options
 * and kept secrets belong to the instance.
 */
import { outsideCode, type OutsideCode } from '#platform';
import { NotSupported } from '../errors.ts';
import type { Dict, Str } from '../records.ts';
import { readFile } from '../support/files.ts';
import { EthereumExchange } from './ethereum.ts';
import { loadOnce } from './loadOnce.ts';

/** What an adapter keeps for a loaded key. It stays empty: the module holds its clients by key and account index. */
export type LighterSigner = Dict | undefined;
export type LighterTransaction = [txType: number, txInfo: string];
/** One that the wallet has to sign too. */
export type LighterWalletTransaction = [txType: number, txInfo: string, messageToSign: string];

/** An order's fields in the order in which the module takes them, with their names inside a group of orders. */
const orderFields = {
  market_index: 'MarketIndex',
  client_order_index: 'ClientOrderIndex',
  base_amount: 'BaseAmount',
  avg_execution_price: 'Price',
  is_ask: 'IsAsk',
  order_type: 'Type',
  time_in_force: 'TimeInForce',
  reduce_only: 'ReduceOnly',
  trigger_price: 'TriggerPrice',
  order_expiry: 'OrderExpiry',
};
/**
 * Kept apart from the account index because `lighterSignApproveIntegrator` passes the two fees
 * twice.
 */
const feeFields = ['integrator_taker_fee', 'integrator_maker_fee'];
/**
 * Gives the order of the arguments, and also tells `lighterValues` which fields fall back to 0.
 */
const integratorFields = ['integrator_account_index', ...feeFields];
/**
 * These close the argument list of every signature and of the auth token, in this order.
 */
const keyFields = ['api_key_index', 'account_index'];

/** The module's operations and the class `Go` of its runtime script are globals. */
const globals: Dict = globalThis;

/**
 * An exchange that signs with lighter's WebAssembly module, which is not shipped. The hooks work once
 * `loadLighterLibrary` has finished.
 */
export class LighterExchange extends EthereumExchange {
  /** Starts the module, once in a process: a second one would replace the first and its clients. */
  async loadLighterLibrary(
    libraryPath: Str,
    chainId: number,
    privateKey: string,
    apiKeyIndex: number,
    accountIndex: number,
    createClient = false,
  ): Promise<Dict> {
    if (!libraryPath) {
      throw new Error(
        'loadLighterLibrary() requires "libraryPath" that should point to "lighter.wasm". Build that file from the Go sources of the exchange\'s signer, then set it: exchange.options.libraryPath = "/path/to/lighter.wasm"',
      );
    }
    const code = outsideCode;
    if (code === undefined) {
      throw new NotSupported(`${this.id} loadLighterLibrary() is supported only in the Node environment`);
    }
    // Comes from the options, unlike `libraryPath`, which the caller passes in. Both are checked
    // before anything is loaded.
    const wasmExecPath = this.safeString(this.options, 'wasmExecPath');
    if (!wasmExecPath) {
      throw new Error(
        'loadLighterLibrary() requires "wasmExecPath" that should point to "wasm_exec.js". Take that script from the Go installation that built the module, then set it: exchange.options.wasmExecPath = "/path/to/go/lib/wasm/wasm_exec.js"',
      );
    }
    // Once the module has started, later calls get that same load, even if they name other paths.
    await loadOnce('lighter', () => startModule(code, libraryPath, wasmExecPath));
    // Runs on each call that asks for it, not just on the first, so further accounts can add their
    // clients to the running module.
    if (createClient) this.lighterCreateClient(undefined, chainId, privateKey, apiKeyIndex, accountIndex);
    return {};
  }

  /**
   * The client is registered inside the module; `signer` is handed back as it came.
   */
  lighterCreateClient(
    signer: LighterSigner,
    chainId: number,
    privateKey: string,
    apiKeyIndex: number,
    accountIndex: number,
  ): LighterSigner {
    // Precedes the call because an error text from the module goes through `redact`, which should
    // know the key by then.
    this.keepSecret(privateKey);
    const url = this.implodeHostname(this.urls.api.public);
    // No members are asked for, so the call succeeds as long as the result carries no error.
    this.callLighter('CreateClient', [url, privateKey, chainId, apiKeyIndex, accountIndex], []);
    return signer;
  }

  /**
   * A result of undefined passes here; `callLighter` raises for it later if it needs a member.
   */
  checkLighterSignedError(result: Dict | undefined): void {
    const error = result?.error;
    if (this.valueIsDefined(error)) throw new Error(this.redact(`Lighter signing error: ${error}`));
  }

  lighterGenerateApiKey(signer: LighterSigner): [privateKey: string, publicKey: string] {
    const [privateKey, publicKey] = this.callLighter('GenerateAPIKey', [], ['privateKey', 'publicKey']);
    return [this.keepSecret(privateKey), publicKey];
  }

  /**
   * Takes neither a nonce nor the constant that signatures carry: the arguments are `deadline`,
   * `api_key_index` and `account_index`.
   */
  lighterCreateAuthToken(signer: LighterSigner, request: Dict): string {
    const values = this.lighterValues('CreateAuthToken', request, ['deadline', ...keyFields]);
    return this.keepSecret(this.callLighter('CreateAuthToken', values, ['authToken'])[0]);
  }

  /**
   * Passes the ten order fields, then the integrator's account and its two fees.
   */
  lighterSignCreateOrder(signer: LighterSigner, request: Dict): LighterTransaction {
    const fields = [...Object.keys(orderFields), ...integratorFields];
    return this.signWithLighter('SignCreateOrder', this.withMarketIndex(request), fields);
  }

  lighterSignCreateGroupedOrders(signer: LighterSigner, request: Dict): LighterTransaction {
    const operation = 'SignCreateGroupedOrders';
    // Turns each order into a record under the module's names, so `base_amount: 5` becomes
    // `BaseAmount: 5`. `lighterValues` keeps the order of the keys, which is why the index pairs
    // names and values correctly.
    const orders = this.safeList(request, 'orders')?.map((order: Dict) => {
      const values = this.lighterValues(operation, this.withMarketIndex(order), Object.keys(orderFields));
      return Object.fromEntries(Object.values(orderFields).map((name, index) => [name, values[index]]));
    });
    // `count` is always worked out from the list and replaces one in the request.
    const group = { ...request, orders, count: orders?.length };
    return this.signWithLighter(operation, group, ['grouping_type', 'orders', 'count']);
  }

  lighterSignModifyOrder(signer: LighterSigner, request: Dict): LighterTransaction {
    const fields = ['market_index', 'index', 'base_amount', 'price', 'trigger_price', ...integratorFields];
    return this.signWithLighter('SignModifyOrder', request, fields);
  }

  lighterSignCancelOrder(signer: LighterSigner, request: Dict): LighterTransaction {
    return this.signWithLighter('SignCancelOrder', request, ['market_index', 'order_index']);
  }

  lighterSignCancelAllOrders(signer: LighterSigner, request: Dict): LighterTransaction {
    return this.signWithLighter('SignCancelAllOrders', request, ['time_in_force', 'time']);
  }

  lighterSignWithdraw(signer: LighterSigner, request: Dict): LighterTransaction {
    return this.signWithLighter('SignWithdraw', request, ['asset_index', 'route_type', 'amount']);
  }

  lighterSignTransfer(signer: LighterSigner, request: Dict): LighterTransaction {
    const route = ['to_account_index', 'asset_index', 'from_route_type', 'to_route_type'];
    return this.signWithLighter('SignTransfer', request, [...route, 'amount', 'usdc_fee', 'memo']);
  }

  /**
   * Has no fields of its own, so the module gets just 1, the nonce and the two key fields.
   */
  lighterSignCreateSubAccount(signer: LighterSigner, request: Dict): LighterTransaction {
    return this.signWithLighter('SignCreateSubAccount', request, []);
  }

  lighterSignUpdateLeverage(signer: LighterSigner, request: Dict): LighterTransaction {
    const fields = ['market_index', 'initial_margin_fraction', 'margin_mode'];
    return this.signWithLighter('SignUpdateLeverage', request, fields);
  }

  lighterSignUpdateMargin(signer: LighterSigner, request: Dict): LighterTransaction {
    return this.signWithLighter('SignUpdateMargin', request, ['market_index', 'usdc_amount', 'direction']);
  }

  /** The module takes two pairs of fees; both get the same values. */
  lighterSignApproveIntegrator(signer: LighterSigner, request: Dict): LighterWalletTransaction {
    // Gives the account index, taker fee, maker fee, taker fee, maker fee and expiry, in that
    // order.
    const fields = [...integratorFields, ...feeFields, 'approval_expiry'];
    return this.signWithLighter('SignApproveIntegrator', request, fields, 'messageToSign');
  }

  /** `pubkey` is the key's text, or the bytes of that text. */
  lighterSignChangePubkey(signer: LighterSigner, request: Dict): LighterWalletTransaction {
    // The text goes into a copy of the request, so the caller's record keeps its bytes.
    const pubkey = request.pubkey instanceof Uint8Array ? this.decode(request.pubkey) : request.pubkey;
    return this.signWithLighter('SignChangePubKey', { ...request, pubkey }, ['pubkey'], 'messageToSign');
  }

  private withMarketIndex(order: Dict): Dict {
    return { ...order, market_index: this.safeInteger(order, 'market_index') };
  }

  /**
   * The module reads arguments by position. A withdrawal passes `asset_index`, `route_type`,
   * `amount`, 1, `nonce`, `api_key_index`, `account_index`. Names in `further` add elements behind
   * `txType` and `txInfo`.
   */
  private signWithLighter(operation: string, request: Dict, fields: string[], ...further: string[]): any {
    const values = [
      ...this.lighterValues(operation, request, fields),
      1,
      ...this.lighterValues(operation, request, ['nonce', ...keyFields]),
    ];
    return this.callLighter(operation, values, ['txType', 'txInfo', ...further]);
  }

  /** A missing value never reaches the module, which all instances of the process share. */
  private lighterValues(operation: string, request: Dict, fields: string[]): unknown[] {
    return fields.map((name) => {
      // Only null and undefined count as missing, so 0 and false go through as given. Integrator
      // fields alone have a default.
      const value = request[name] ?? (integratorFields.includes(name) ? 0 : undefined);
      this.checkRequiredArgument(operation, value, name);
      return value;
    });
  }

  /** The named members of the operation's result. */
  private callLighter(operation: string, values: unknown[], members: string[]): any {
    // The functions appear once the module runs, so this also catches a call made before loading.
    if (typeof globals[operation] !== 'function') {
      throw new NotSupported(
        `${this.id} requires lighter's signing module for ${operation}: set the options "libraryPath" and "wasmExecPath"`,
      );
    }
    const result = globals[operation](...values);
    // Checked before the members, so that the module's own message is raised and not the one about
    // a missing member.
    this.checkLighterSignedError(result);
    return members.map((name) => {
      const value = this.safeValue(result, name);
      // A `txType` of 0 is valid; just undefined and empty text count as no result.
      if (value === undefined || value === '')
        throw new Error(`Lighter signing error: ${operation} gave no ${name}`);
      return value;
    });
  }
}

/**
 * The steps build on each other: the script defines `Go`, whose import object the instance needs,
 * and the run makes the operations available. A failure in a step rejects, and `loadOnce` then
 * forgets the attempt.
 */
async function startModule(code: OutsideCode, libraryPath: string, wasmExecPath: string): Promise<void> {
  // Read first, so that a wrong path fails before the script has touched the globals.
  const bytes = readFile(libraryPath, null);
  if (bytes === undefined) throw new Error(`loadLighterLibrary() cannot read ${libraryPath}`);
  await code.runScript(wasmExecPath);
  if (typeof globals.Go !== 'function') throw new Error(`${wasmExecPath} does not define the class Go`);
  // The same object has to supply the imports and run the instance, since it holds the runtime's
  // state for it.
  const go = new globals.Go();
  const module = await WebAssembly.compile(new Uint8Array(bytes));
  const instance = await WebAssembly.instantiate(module, go.importObject);
  // The run lasts as long as the module lives. Only a start that has failed at once is seen here.
  await Promise.race([go.run(instance), Promise.resolve()]);
}
