import type { Capabilities } from './capabilities.ts';
import type { Dict } from './records.ts';
import { StreamingLink } from './exchange/streaming.ts';
import { capitalize, clone, deepExtend, isDictionary, unCamelCase } from './support/index.ts';

/** What one class always gives its instances; made with its first instance. */
interface Blueprint {
  members: [name: string, value: unknown, isOwnCopy: boolean][];
}

const blueprints = new WeakMap<Function, Blueprint>();
const aliased = new WeakSet<object>();

/** Tables that are only read: every instance of a class shares them. */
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
    for (const [name, value, isOwnCopy] of blueprint.members) {
      members[name] = isOwnCopy ? clone(value) : value;
    }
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

  private applySettings(settings: Dict): void {
    const members = this as Dict;
    for (const [name, value] of Object.entries(settings)) {
      if (value === undefined || name === '__proto__') continue;
      members[name] = isDictionary(value) ? deepExtend(members[name] ?? {}, value) : value;
    }
    if (settings.has !== undefined) markCapabilities(this, this.has);
    if (settings.api !== undefined) this.defineRestApi(this.api!, 'request');
    if (settings.features !== undefined) this.featuresGenerator();
    if (settings.options?.networks !== undefined || settings.options?.networksById !== undefined) {
      this.createNetworksByIdObject();
    }
  }

  /** Does once what is the same for every instance of the class, on its prototype where possible. */
  private drawBlueprint(prototype: object): Blueprint {
    const members = this as Dict;
    addAliases(prototype);
    addAliasesOfDefaults(members);
    members.options = this.getDefaultOptions();
    const described = Object.entries(this.describe()).filter(([, value]) => value !== undefined);
    for (const [name, value] of described) {
      members[name] = isDictionary(value) ? deepExtend(members[name] ?? {}, value) : value;
    }
    markCapabilities(prototype, this.has);
    if (this.api !== undefined) this.defineRestApi(this.api, 'request', [], prototype);
    this.createNetworksByIdObject();
    this.featuresGenerator();
    const names = new Set([...described.map(([name]) => name), 'options', 'features']);
    return {
      members: [...names].map((name) => {
        const value = members[name];
        return [name, value, value instanceof Object && !sharedTables.has(name)];
      }),
    };
  }
}

/** `fetchBalance` is also reachable as `fetch_balance`, as the class resolves it. */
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
function addAliasesOfDefaults(members: Dict): void {
  if (aliased.has(Exchange)) return;
  for (const [name, value] of Object.entries(members)) addAlias(Exchange.prototype, name, value);
  aliased.add(Exchange);
}

function addAlias(target: object, name: string, value: unknown): void {
  const alias = unCamelCase(name);
  if (alias === name || Object.hasOwn(target, alias)) return;
  Object.defineProperty(target, alias, { value, writable: true, configurable: true });
}

/** `has.fetchBalance` becomes `hasFetchBalance`. */
function markCapabilities(target: object, has: Capabilities): void {
  for (const [name, flag] of Object.entries(has)) {
    const value = flag === true || flag === 'emulated';
    Object.defineProperty(target, `has${capitalize(name)}`, { value, writable: true, configurable: true });
  }
}
