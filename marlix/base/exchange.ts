import type { Capabilities } from './capabilities.ts';
import { StreamingLink } from './exchange/streaming.ts';
import type { Dict } from './records.ts';
import { capitalize, clone, deepExtend, isPlain, unCamelCase } from './support/index.ts';

/** What a class gives each of its instances: worked out for the first, copied to the others. */
type Blueprint = [name: string, value: unknown][];

const blueprints = new WeakMap<Function, Blueprint>();
const aliased = new WeakSet<object>();

/** Long tables that nobody writes to: all instances of a class share them. */
const sharedTables = new Set(['api', 'exceptions', 'httpExceptions']);

/**
 * One interface to any exchange. An adapter is its description (`describe`) and the operations,
 * parsers and signing that it replaces.
 */
export class Exchange extends StreamingLink {
  constructor(settings: Dict = {}) {
    super();
    let blueprint = blueprints.get(new.target);
    if (blueprint === undefined) {
      blueprint = this.drawBlueprint(new.target.prototype);
      blueprints.set(new.target, blueprint);
    }
    const members = this as Dict;
    for (const [name, value] of blueprint) members[name] = sharedTables.has(name) ? value : clone(value);
    this.applySettings(settings);
    this.newUpdates = this.options.newUpdates ?? true;
    this.afterConstruct();
    if (settings.sandbox === true || settings.testnet === true) this.setSandboxMode(true);
    this.loadExchangeSpecificFiles();
  }

  /** The second half of construction, once description and settings are laid over the instance. */
  afterConstruct(): void {
    if (this.markets !== undefined) this.setMarkets(this.markets);
    this.initRestRateLimiter();
    const { sandbox, testnet } = this.options;
    const wantsSandbox = typeof sandbox === 'boolean' ? sandbox : testnet === true;
    if (wantsSandbox) this.setSandboxMode(true);
  }

  /** Starts loading what one exchange needs beyond the library; returns without waiting for it. */
  loadExchangeSpecificFiles(): void {}

  private drawBlueprint(prototype: object): Blueprint {
    addAliases(prototype);
    addAliasesOfDefaults(this);
    this.options = this.getDefaultOptions();
    const description = this.describe();
    this.layOver(description);
    markCapabilities(prototype, this.has);
    if (this.api !== undefined) this.defineRestApi(this.api, 'request', [], prototype);
    this.createNetworksByIdObject();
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
    if (settings.options !== undefined) this.createNetworksByIdObject();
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

/** `fetchBalance` is also reachable as `fetch_balance`, in the form that the class gives it. */
function addAliases(prototype: object): void {
  if (prototype === Object.prototype || aliased.has(prototype)) return;
  addAliases(Object.getPrototypeOf(prototype));
  for (const name of Object.getOwnPropertyNames(prototype)) {
    const { value } = Object.getOwnPropertyDescriptor(prototype, name)!;
    if (typeof value === 'function' && name !== 'constructor') addAlias(prototype, name, value);
  }
  aliased.add(prototype);
}

/** The alias of a data member keeps the member's default. */
function addAliasesOfDefaults(members: object): void {
  if (aliased.has(Exchange)) return;
  for (const [name, value] of Object.entries(members)) addAlias(Exchange.prototype, name, clone(value));
  aliased.add(Exchange);
}

function addAlias(target: object, name: string, value: unknown): void {
  const alias = unCamelCase(name);
  if (alias !== name && !Object.hasOwn(target, alias)) define(target, alias, value);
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
