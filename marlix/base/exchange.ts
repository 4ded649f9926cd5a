import { guardArguments } from './argumentGuard.ts';
import type { Capabilities } from './capabilities.ts';
import { BadRequest } from './errors.ts';
import { SinglesLink } from './exchange/streaming/singles.ts';
import { guardLists } from './listGuard.ts';
import { guardOrders } from './orderGuard.ts';
import type { Dict } from './records.ts';
import { capitalize, clone, deepExtend, isPlain, unCamelCase } from './support/index.ts';
import { OrderBook } from './ws/orderBook.ts';

type SettingName =
  | 'apiKey'
  | 'secret'
  | 'password'
  | 'uid'
  | 'accountId'
  | 'login'
  | 'privateKey'
  | 'walletAddress'
  | 'token'
  | 'twofa'
  | 'enableRateLimit'
  | 'rateLimit'
  | 'timeout'
  | 'verbose'
  | 'options'
  | 'urls'
  | 'hostname'
  | 'headers'
  | 'userAgent'
  | 'agent'
  | 'proxyUrl'
  | 'httpProxy'
  | 'httpsProxy'
  | 'socksProxy'
  | 'wsProxy'
  | 'wssProxy'
  | 'wsSocksProxy';

/** The usual settings; any other member of an instance can be set too. */
export type ExchangeSettings = Partial<Pick<SinglesLink, SettingName>> & { sandbox?: boolean } & Dict;

/** What a class gives each of its instances: worked out for the first, copied to the others. */
type Blueprint = [name: string, value: unknown][];

const blueprints = new WeakMap<Function, Blueprint>();
/** What classes have got beside their own members: second names, flags and endpoint operations. */
const additions = new WeakSet<object>();

/** Long tables that nobody writes to: all instances of a class share them. */
const sharedTables = new Set(['api', 'exceptions', 'httpExceptions', 'rateLimits']);

/**
 * One interface to any exchange. An adapter is its description (`describe`) and the operations,
 * parsers and signing that it replaces. The class is built up in `exchange/`: each file there is one
 * topic and extends the one before, through the folders `setup`, `transport`, `markets`, `records`, `calls`
 * and `streaming`.
 */
export class Exchange extends SinglesLink {
  constructor(settings: ExchangeSettings = {}) {
    super();
    let blueprint = blueprints.get(new.target);
    if (blueprint === undefined) {
      blueprint = this.drawBlueprint(new.target.prototype);
      blueprints.set(new.target, blueprint);
    }
    const members = this as Dict;
    for (const [name, value] of blueprint) members[name] = sharedTables.has(name) ? value : clone(value);
    this.usualRateLimit = this.rateLimit;
    // As a setting, the last of them must not take the place of the operation of its name.
    const { sandbox, testnet, sandboxMode, enableDemoTrading, ...others } = withPlainSwitches(
      this.id,
      settings,
    );
    const options = others.options && withPlainSwitches(this.id, others.options);
    this.applySettings({ ...others, options });
    if (enableDemoTrading) this.options.enableDemoTrading = true;
    this.newUpdates = this.options.newUpdates ?? true;
    this.afterConstruct();
    if (sandbox || testnet || sandboxMode) this.setSandboxMode(true);
    this.loadExchangeSpecificFiles();
  }

  /** The second half of construction, once description and settings are laid over the instance. */
  afterConstruct(): void {
    this.createNetworksByIdObject();
    if (this.markets !== undefined) this.setMarkets(this.markets);
    this.initRestRateLimiter();
    const { sandbox, testnet, sandboxMode, enableDemoTrading } = this.options;
    const wantsSandbox = typeof sandbox === 'boolean' ? sandbox : testnet === true;
    // Adapters choose what they sign by `sandboxMode`, so the addresses must follow it.
    if (wantsSandbox || sandboxMode === true) this.setSandboxMode(true);
    if (enableDemoTrading === true) this.enableDemoTrading(true);
  }

  /** Starts loading what one exchange needs beyond the library; returns without waiting for it. */
  loadExchangeSpecificFiles(): void {}

  private drawBlueprint(prototype: object): Blueprint {
    guardArguments(prototype, SinglesLink.prototype);
    guardOrders(prototype);
    guardLists(prototype, SinglesLink.prototype);
    const added: Dict = Object.create(null);
    for (const [name, value] of Object.entries(this)) addAlias(added, name, clone(value));
    this.options = this.getDefaultOptions();
    const description = this.describe();
    this.layOver(description);
    this.watchMoneyOperations(prototype);
    this.watchStreamedOperations(prototype, SinglesLink.prototype);
    addAliases(added, prototype);
    markCapabilities(added, this.has);
    if (this.api !== undefined) this.defineRestApi(this.api, 'request', [], added);
    layBehind(prototype, added);
    this.featuresGenerator();
    const names = Object.keys(description).filter((name) => description[name] !== undefined);
    return [...new Set([...names, 'options'])].map((name) => [name, clone((this as Dict)[name])]);
  }

  private applySettings(settings: Dict): void {
    // The instance holds the features worked out already: they start again from the description.
    if (settings.features !== undefined) this.features = this.describe().features;
    this.layOver(settings);
    if (settings.has !== undefined) markCapabilities(this, this.has);
    if (settings.api !== undefined) this.defineRestApi(this.api!, 'request');
    if (settings.features !== undefined) this.featuresGenerator();
  }

  /** Plain dictionaries are merged into the members of their names; any other value replaces them. */
  private layOver(entries: Dict): void {
    const members = this as Dict;
    for (const [name, value] of Object.entries(entries)) {
      if (value === undefined || value === null || name === '__proto__') continue;
      members[name] = isPlain(value) ? deepExtend(members[name], value) : value;
    }
  }
}

/** Consoles show an instance without its credentials. */
Object.defineProperty(Exchange.prototype, Symbol.for('nodejs.util.inspect.custom'), {
  value(this: Exchange) {
    return this.redact(Object.fromEntries(Object.entries(this)));
  },
});

/** The same in JSON, which logs write: data alone, for connections and agents refer to themselves. */
Object.defineProperty(Exchange.prototype, 'toJSON', {
  value(this: Exchange) {
    return this.redact(JSON.parse(JSON.stringify(Object.fromEntries(Object.entries(this)), onlyData)));
  },
});

function onlyData(_name: string, value: unknown): unknown {
  if (typeof value === 'bigint') return String(value);
  const isData = isPlain(value) || Array.isArray(value) || value instanceof OrderBook;
  return typeof value !== 'object' || isData ? value : null;
}

/** They decide whether real money is traded. */
const tradingSwitches = ['sandbox', 'testnet', 'sandboxMode', 'enableDemoTrading'];

/** The settings without empty switches. Whoever says 'true', as a file of settings does, must not trade real money. */
function withPlainSwitches(id: string, settings: Dict): Dict {
  const plain = { ...settings };
  for (const name of tradingSwitches) {
    const value = plain[name];
    if (value === undefined || value === null || value === '') delete plain[name];
    else if (typeof value !== 'boolean')
      throw new BadRequest(
        `${id} the setting ${name} must be true or false, and not ${JSON.stringify(value)}`,
      );
  }
  return plain;
}

/** `fetchBalance` is also reachable as `fetch_balance`, in the form that the class gives it. */
function addAliases(target: object, prototype: object): void {
  if (prototype === Object.prototype) return;
  addAliases(target, Object.getPrototypeOf(prototype));
  if (additions.has(prototype)) return;
  for (const name of Object.getOwnPropertyNames(prototype)) {
    const { value } = Object.getOwnPropertyDescriptor(prototype, name)!;
    if (typeof value === 'function' && name !== 'constructor') addAlias(target, name, value);
  }
}

function addAlias(target: object, name: string, value: unknown): void {
  const alias = unCamelCase(name);
  if (alias !== name) define(target, alias, value);
}

/** One step of inheritance for all: adding them one by one to a prototype in use takes thirty times as long. */
function layBehind(prototype: object, added: object): void {
  additions.add(added);
  Object.setPrototypeOf(added, Object.getPrototypeOf(prototype));
  Object.setPrototypeOf(prototype, added);
}

/** `has.fetchBalance` is also told by `hasFetchBalance`. */
function markCapabilities(target: object, has: Capabilities): void {
  for (const [name, flag] of Object.entries(has)) {
    define(target, `has${capitalize(name)}`, flag === true || flag === 'emulated');
  }
}

function define(target: object, name: string, value: unknown): void {
  Object.defineProperty(target, name, { value, writable: true, configurable: true });
}
