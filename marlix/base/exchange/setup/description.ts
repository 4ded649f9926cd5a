/*
 * Holds the members an exchange instance starts with and the base description, together with
 * helpers that act on them. Text for logs and errors goes through `redact`, which collects the
 * credentials anew from `ownSecrets` at each call. Timers are started through `runLater`, which
 * enters them in one private map; `endTimers` cancels what is still there and passes an error to
 * those who registered for it. When the module loads, the functions of the toolbox are copied onto
 * the prototype, so calls such as `this.clone` work as methods, while the few that need instance
 * state are defined in the class and call the toolbox themselves.
 */
import type { httpRequest } from '#platform';
import { baseCapabilities, type Capabilities } from '../../capabilities.ts';
import * as errors from '../../errors.ts';
import { AuthenticationError, ExchangeClosedByUser, NotSupported, type ErrorClass } from '../../errors.ts';
import { NO_PADDING, TICK_SIZE } from '../../precision.ts';
import type {
  Account,
  Balance,
  Bool,
  Currencies,
  Currency,
  Dict,
  Market,
  Markets,
  Num,
  Precisions,
  Str,
  Strings,
} from '../../records.ts';
import type { RateLimit } from '../../rateLimits.ts';
import type { Throttler } from '../../throttler.ts';
import { redact } from '../../redact.ts';
import { toolbox, type Toolbox } from '../../toolbox.ts';
import { Deferred } from '../../ws/deferred.ts';

/**
 * Receives the request as it stands before routing; what it returns is used as the address of the
 * proxy.
 */
type ProxyCallback = (url: string, method?: string, headers?: Dict, body?: any) => string;

/** Tokens are renewed for as long as a program runs; the oldest have long expired. */
const MOST_KEPT_SECRETS = 200;

/** HTTP statuses that mean a failure whatever the body says. */
const httpExceptions: { [status: string]: ErrorClass } = {
  '422': errors.ExchangeError,
  '418': errors.DDoSProtection,
  '429': errors.RateLimitExceeded,
  ...Object.fromEntries(
    [400, 403, 404, 405, 409, 410, 451, 500, 501, 502, 503, 520, 521, 522, 525, 526, 530].map((status) => [
      status,
      errors.ExchangeNotAvailable,
    ]),
  ),
  '408': errors.RequestTimeout,
  '504': errors.RequestTimeout,
  '401': errors.AuthenticationError,
  '407': errors.AuthenticationError,
  '511': errors.AuthenticationError,
};

/**
 * Merges with the class below, so that the compiler knows the toolbox functions as methods. The
 * functions themselves arrive through the `Object.assign` after the class; one without the other
 * would give calls that do not compile or do not run.
 */
export interface DescriptionLink extends Toolbox {}

/** First link: what an exchange instance consists of, and how its description becomes members. */
export class DescriptionLink {
  /**
   * Compared part by part as numbers in `checkRequiredVersion`, so it has to stay dotted digits.
   */
  static marlixVersion = '4.5.59';

  /**
   * Also the prefix of the error messages, which tells a program with several exchanges where a
   * failure came from.
   */
  id = 'Exchange';
  name: Str;
  countries: Strings;
  version: Str;
  /**
   * Fills the `{hostname}` placeholder of addresses, see `implodeHostname`.
   */
  hostname: Str;

  /**
   * The names of the credentials have to match the keys of `requiredCredentials`, because
   * `checkRequiredCredentials` looks the members up by those keys.
   */
  apiKey: Str;
  secret: Str;
  password: Str;
  uid: Str;
  accountId: Str;
  login: Str;
  privateKey: Str;
  walletAddress: Str;
  token: Str;
  twofa: Str;
  /** The options that are masked like credentials, with all that they hold. */
  secretOptions: string[] = [];
  /**
   * Newest first and without duplicates; `keepSecret` maintains both.
   */
  protected keptSecrets: unknown[] = [];

  enableRateLimit = true;
  rateLimit = 2000;
  /** That of the description, where the settings name another one. */
  protected usualRateLimit = 2000;
  rollingWindowSize = 0;
  rateLimiterAlgorithm = 'leakyBucket';
  /** What the exchange limits apart from the common line, in the order in which requests wait for it. */
  rateLimits: RateLimit[] = [];
  tokenBucket: Dict | undefined;
  throttler!: Throttler;
  MAX_VALUE = Number.MAX_VALUE;

  timeout = 10000;
  verbose = false;
  /**
   * `setSandboxMode` and `enableDemoTrading` also record their last setting here, under
   * `sandboxMode` and `enableDemoTrading`.
   */
  options: Dict = {};
  headers: Dict = {};
  userAgent: string | Dict | undefined;
  userAgents: Dict = {
    chrome:
      'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/62.0.3202.94 Safari/537.36',
    chrome39:
      'Mozilla/5.0 (Windows NT 6.1; WOW64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/39.0.2171.71 Safari/537.36',
    chrome100:
      'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/100.0.4896.75 Safari/537.36',
  };
  /**
   * Sent as the `Origin` header when a request goes through a proxy URL under Node, unless the
   * request brings its own.
   */
  origin = '*';

  /**
   * A request accepts one proxy setting at a time: two that `checkProxyUrlSettings` or
   * `checkProxySettings` reads, or one of each kind, make it fail with `InvalidProxySettings`.
   */
  proxyUrl: Str;
  proxyUrlCallback: ProxyCallback | undefined;
  proxy: string | ProxyCallback | undefined;
  httpProxy: Str;
  httpProxyCallback: ProxyCallback | undefined;
  httpsProxy: Str;
  httpsProxyCallback: ProxyCallback | undefined;
  socksProxy: Str;
  socksProxyCallback: ProxyCallback | undefined;
  wsProxy: Str;
  wssProxy: Str;
  wsSocksProxy: Str;
  agent: any;
  httpAgent: any;
  httpsAgent: any;
  /** Sends the requests; a caller may bring another one. */
  fetchImplementation: typeof httpRequest | undefined;
  /**
   * Agents by the address of their proxy. `setProxyAgents` looks here before it creates one, so an
   * agent placed here beforehand is used as it is.
   */
  proxyDictionaries: Dict = {};
  proxiesModulesLoading: Promise<void> | undefined;
  pushMessageDecoder: ((message: Uint8Array) => Dict) | undefined;

  quoteJsonNumbers = true;
  returnResponseHeaders = false;
  handleContentTypeApplicationZip = false;
  enableLastHttpResponse = true;
  enableLastResponseHeaders = true;
  enableLastJsonResponse = false;
  last_http_response: any;
  last_json_response: any;
  last_response_headers: Dict | undefined;
  last_request_headers: Dict | undefined;
  last_request_body: any;
  last_request_url: Str;
  last_request_path: Str;
  lastRestRequestTimestamp = 0;

  substituteCommonCurrencyCodes = true;
  reduceFees = true;
  minFundingAddressLength = 1;
  isSandboxModeEnabled = false;
  certified = false;
  pro = false;
  alias = false;
  dex = false;
  newUpdates = true;
  /** How returned records turn decimal text into numbers. */
  number: (text: string) => number = Number;

  has: Capabilities = {};
  /**
   * `api` holds the addresses in use. While the sandbox or demo trading is on, the regular ones
   * wait under `apiBackup` or `apiBackupDemoTrading`, and the presence of those keys is what
   * allows switching back.
   */
  urls: Dict = {};
  api: Dict | undefined;
  requiredCredentials: { [name: string]: boolean } = {};
  fees: Dict = {};
  status: Dict | undefined;
  features: Dict | undefined;
  exceptions: Dict = {};
  httpExceptions: { [status: string]: ErrorClass } = {};
  /**
   * From the unified name to the exchange's own; `findTimeframe` searches it the other way round.
   */
  timeframes: { [timeframe: string]: any } = {};
  commonCurrencies: { [code: string]: string } = {};
  precisionMode = TICK_SIZE;
  paddingMode = NO_PADDING;
  precision: Precisions | undefined;
  limits: Dict | undefined;

  markets: Markets | undefined;
  /**
   * An array for each id, since one id may belong to several markets.
   */
  markets_by_id: { [id: string]: Market[] } | undefined;
  symbols: Strings;
  ids: Strings;
  codes: Strings;
  currencies: Currencies = {};
  currencies_by_id: { [id: string]: Currency } | undefined;
  baseCurrencies: Currencies | undefined;
  quoteCurrencies: Currencies | undefined;
  marketsLoading: Promise<Markets> | undefined;
  reloadingMarkets: Bool;
  accounts: Account[] | undefined;
  accountsById: { [id: string]: Account } | undefined;

  balance: Balance | Dict = {};
  orderbooks: Dict = {};
  tickers: Dict = {};
  markPrices: Dict = {};
  fundingRates: Dict = {};
  bidsasks: Dict = {};
  trades: Dict = {};
  transactions: Dict = {};
  ohlcvs: Dict = {};
  orders: any;
  triggerOrders: any;
  myTrades: any;
  positions: any;
  liquidations: any;
  myLiquidations: any;
  /**
   * Settings of its connections, such as `keepAlive`; `window: { maxWeight, windowSize }` tells how many messages may go
   * out on one within so many milliseconds.
   */
  streaming: Dict = {};
  /** The timers that `close` ends, and whom it tells. */
  readonly #timers = new Map<ReturnType<typeof setTimeout>, ((error: Error) => void) | undefined>();

  /** The declarative description; an adapter lays its own over its parent's with `deepExtend`. */
  describe(): Dict {
    // Entries such as `id` and `rateLimit` are read from the members, so the result depends on
    // what the instance holds at the time of the call; others, such as `rollingWindowSize` and
    // `dex`, are fixed here. `httpExceptions` is the one table of the module and not a copy, so
    // writing into it would show in every later description.
    return {
      id: this.id,
      name: this.name,
      countries: this.countries,
      enableRateLimit: this.enableRateLimit,
      rateLimit: this.rateLimit,
      rateLimiterAlgorithm: this.rateLimiterAlgorithm,
      rollingWindowSize: 60000,
      timeout: this.timeout,
      certified: this.certified,
      pro: this.pro,
      alias: this.alias,
      dex: false,
      has: baseCapabilities(),
      urls: {
        logo: undefined,
        api: undefined,
        test: undefined,
        www: undefined,
        doc: undefined,
        api_management: undefined,
        fees: undefined,
        referral: undefined,
      },
      api: undefined,
      requiredCredentials: {
        apiKey: true,
        secret: true,
        uid: false,
        accountId: false,
        login: false,
        password: false,
        twofa: false,
        privateKey: false,
        walletAddress: false,
        token: false,
      },
      markets: undefined,
      currencies: {},
      timeframes: undefined,
      fees: {
        trading: { tierBased: undefined, percentage: undefined, taker: undefined, maker: undefined },
        funding: { tierBased: undefined, percentage: undefined, withdraw: {}, deposit: {} },
      },
      status: { status: 'ok', updated: undefined, eta: undefined, url: undefined, info: undefined },
      exceptions: undefined,
      httpExceptions,
      commonCurrencies: { XBT: 'BTC', BCHSV: 'BSV' },
      precisionMode: TICK_SIZE,
      paddingMode: NO_PADDING,
      limits: {
        leverage: { min: undefined, max: undefined },
        amount: { min: undefined, max: undefined },
        price: { min: undefined, max: undefined },
        cost: { min: undefined, max: undefined },
      },
    };
  }

  /**
   * Builds a new object at each call, so instances do not share it. In an entry, `default` names
   * one of its two neighbours: for ETH `secondary` leads to ERC20, for BTC `primary` leads to BTC.
   */
  getDefaultOptions(): Dict {
    return {
      defaultNetworkCodeReplacements: {
        ETH: { primary: 'ETH', secondary: 'ERC20', default: 'secondary' },
        CRO: { primary: 'CRONOS', secondary: 'CRC20', default: 'secondary' },
        TRX: { primary: 'TRX', secondary: 'TRC20', default: 'secondary' },
        BTC: { primary: 'BTC', secondary: 'BRC20', default: 'primary' },
      },
    };
  }

  /** Whether `has` marks the operation, be it the exchange's own or an emulated one. */
  offers(operation: string): boolean {
    // An operation that is not listed gives undefined and so counts as not offered.
    const flag = this.has[operation];
    return flag === true || flag === 'emulated';
  }

  /**
   * Returns whether this version is at least the required one; with `error` left on, a version
   * that is too old throws instead.
   */
  checkRequiredVersion(requiredVersion: string, error = true): boolean {
    // Missing parts count as 0, so "4.6" is read as 4.6.0. Numbers are compared and not text,
    // otherwise patch 100 would rank below patch 59.
    const [major = 0, minor = 0, patch = 0] = requiredVersion.split('.').map(Number);
    const [ownMajor = 0, ownMinor = 0, ownPatch = 0] = DescriptionLink.marlixVersion.split('.').map(Number);
    // A lower part decides only when the higher ones are equal. With 4.5.59 installed, 4.6.0 is
    // too new by its minor part, 4.5.60 by its patch, and 4.4.99 is satisfied although its patch
    // is higher.
    const isTooOld =
      major > ownMajor ||
      (major === ownMajor && (minor > ownMinor || (minor === ownMinor && patch > ownPatch)));
    if (isTooOld && error) {
      throw new NotSupported(
        `Your current version of MARLIX is ${DescriptionLink.marlixVersion}, a newer version ${requiredVersion} is required, please, upgrade your version of MARLIX`,
      );
    }
    return !isTooOld;
  }

  /**
   * Swaps `urls.api` for the test addresses and back. It may be called repeatedly with the same
   * value.
   */
  setSandboxMode(enabled: boolean): void {
    if (enabled) {
      if (this.urls.test === undefined) throw new NotSupported(`${this.id} does not have a sandbox URL`);
      // Saved only once: a second call with `true` would otherwise store the test addresses as the
      // regular ones, and they could not be restored.
      if (this.urls.apiBackup === undefined) this.urls.apiBackup = this.clone(this.urls.api);
      // A copy, so that later changes to `urls.api` leave `urls.test` as it was.
      this.urls.api = this.clone(this.urls.test);
      this.isSandboxModeEnabled = true;
    } else if (this.urls.apiBackup !== undefined) {
      // Without a backup there is nothing to restore, and turning the sandbox off changes only the
      // option below.
      this.urls.api = this.urls.apiBackup;
      delete this.urls.apiBackup;
      this.isSandboxModeEnabled = false;
    }
    this.options.sandboxMode = enabled;
  }

  /**
   * Works like `setSandboxMode` with a backup key of its own. It refuses while the sandbox is on,
   * even when asked to switch off, because both replace `urls.api`.
   */
  enableDemoTrading(enabled: boolean): void {
    if (this.isSandboxModeEnabled) {
      const help = this.urls.demoHelp ?? this.urls.www ?? 'the documentation of the exchange';
      throw new NotSupported(
        `${this.id} demo trading does not support in sandbox environment. Please check ${help} to see the differences`,
      );
    }
    if (enabled) {
      const demoUrls = this.urls.demo ?? this.urls.demotrading;
      if (demoUrls === undefined) throw new NotSupported(`${this.id} does not have a demo trading URL`);
      // Kept by reference, which suffices because `urls.api` is then replaced and not written
      // into. As with the sandbox, a second call must not overwrite the backup.
      if (this.urls.apiBackupDemoTrading === undefined) this.urls.apiBackupDemoTrading = this.urls.api;
      this.urls.api = demoUrls;
    } else if (this.urls.apiBackupDemoTrading !== undefined) {
      this.urls.api = this.urls.apiBackupDemoTrading;
      delete this.urls.apiBackupDemoTrading;
    }
    this.options.enableDemoTrading = enabled;
  }

  /**
   * Finds the first required credential that has no value, in the order of `requiredCredentials`.
   * An empty text counts as missing, and entries set to false are skipped.
   */
  checkRequiredCredentials(error = true): boolean {
    const members = this as Dict;
    const missing = Object.keys(this.requiredCredentials).find(
      (name) => this.requiredCredentials[name] && !members[name],
    );
    if (missing === undefined) return true;
    if (error) throw new AuthenticationError(`${this.id} requires "${missing}" credential`);
    return false;
  }

  implodeHostname(url: string): string {
    // The replacement is a function because a plain string would give `$` sequences a special
    // meaning. Without a hostname the placeholder stays in the address.
    return url.replaceAll('{hostname}', () => this.hostname ?? '{hostname}');
  }

  extendExchangeOptions(newOptions: Dict): void {
    this.options = this.extend(this.options, newOptions);
  }

  /** Offered to streaming sub-ids, which stand on the parent's streaming adapter. */
  getDescribeForExtendedWsExchange(
    currentRestInstance: DescriptionLink,
    parentRestInstance: DescriptionLink,
    wsBaseDescribe: Dict,
  ): Dict {
    // The later argument lies over the earlier: the streaming description has the last word, then
    // the sub-id's own, then its parent's.
    return this.deepExtend(parentRestInstance.describe(), currentRestInstance.describe(), wsBaseDescribe);
  }

  /** The name-based UUID, version 5, of RFC 4122. */
  uuid5(namespace: string, name: string): string {
    // SHA-1 over the 16 bytes of the namespace followed by the name, so the same pair gives the
    // same UUID each time.
    const bytes = toolbox.hash(
      this.binaryConcat(this.base16ToBinary(namespace.replaceAll('-', '')), this.encode(name)),
      toolbox.sha1,
      'binary',
    );
    // The upper half of byte 6 becomes 5, the version: 0xab turns into 0x5b.
    bytes[6] = (bytes[6]! & 0x0f) | 0x50;
    // The two top bits of byte 8 become 10, the variant: 0xff turns into 0xbf and 0x12 into 0x92.
    bytes[8] = (bytes[8]! & 0x3f) | 0x80;
    // SHA-1 yields 20 bytes, of which a UUID takes the first 16; their 32 hex digits are cut into
    // 8, 4, 4, 4 and 12.
    const hex = this.binaryToBase16(bytes.slice(0, 16));
    return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-');
  }

  /**
   * Gives the default for what is not a number. When `number` has been replaced, the toolbox only
   * decides whether the value is a number; the replacement gets text made from the original value
   * and not from the parsed float, so digits that a float cannot hold are not lost on that detour.
   */
  parseNumber(value: unknown): Num;
  parseNumber<Default>(value: unknown, defaultValue: Default): number | Default;
  parseNumber(value: unknown, defaultValue?: unknown): unknown {
    if (this.number === Number) return toolbox.parseNumber(value, defaultValue as number);
    const parsed = toolbox.parseNumber(value);
    return parsed === undefined ? defaultValue : this.number(toolbox.numberToString(value as string));
  }

  /**
   * Reads the value as text and passes it to `parseNumber`, so a replaced `number` takes effect
   * here and in the variants below.
   */
  safeNumber(container: any, key: string | number): Num;
  safeNumber<Default>(container: any, key: string | number, defaultValue: Default): number | Default;
  safeNumber(container: any, key: string | number, defaultValue?: unknown): unknown {
    return this.parseNumber(toolbox.safeString(container, key), defaultValue);
  }

  safeNumber2(container: any, key1: string | number, key2: string | number): Num;
  safeNumber2<Default>(
    container: any,
    key1: string | number,
    key2: string | number,
    defaultValue: Default,
  ): number | Default;
  safeNumber2(container: any, key1: string | number, key2: string | number, defaultValue?: unknown): unknown {
    return this.parseNumber(toolbox.safeString2(container, key1, key2), defaultValue);
  }

  safeNumberN(container: any, keys: (string | number)[]): Num;
  safeNumberN<Default>(container: any, keys: (string | number)[], defaultValue: Default): number | Default;
  safeNumberN(container: any, keys: (string | number)[], defaultValue?: unknown): unknown {
    return this.parseNumber(toolbox.safeStringN(container, keys), defaultValue);
  }

  /**
   * The text goes through `omitZero` before it is parsed, so what that drops ends up as the
   * default value.
   */
  safeNumberOmitZero(container: any, key: string | number): Num;
  safeNumberOmitZero<Default>(container: any, key: string | number, defaultValue: Default): number | Default;
  safeNumberOmitZero(container: any, key: string | number, defaultValue?: unknown): unknown {
    return this.parseNumber(toolbox.omitZero(toolbox.safeString(container, key)), defaultValue);
  }

  /** The smallest step of a value that has so many decimals. */
  safeTickSize(container: any, decimalsKey: string | number): Num {
    // Two decimals give 0.01. This calls the toolbox and not `this.parseNumber`, so the step does
    // not pass through a replaced `number`.
    return toolbox.parseNumber(toolbox.parsePrecision(toolbox.safeString(container, decimalsKey)));
  }

  /** The unified timeframe of an exchange's own name for it. */
  findTimeframe(timeframeId: any, timeframes: Dict = this.timeframes): Str {
    // Compares strictly, so the number 60 does not find the text "60". The first match wins, and
    // without one the result is undefined.
    return Object.keys(timeframes).find((timeframe) => timeframes[timeframe] === timeframeId);
  }

  log(...values: unknown[]): void {
    // oxlint-disable-next-line no-console
    console.log(...this.redact(values));
  }

  /** Logs while `verbose` is on; a logger put in place of `log` sees no credentials either. */
  trace(...values: unknown[]): void {
    if (this.verbose) this.log(...this.redact(values));
  }

  /** The value as people may read it: without this instance's credentials. */
  redact<Value>(value: Value): Value {
    // Calls the imported function of the same name. The secrets are gathered at each call, so a
    // credential set after construction is masked from then on.
    return redact(value, this.ownSecrets());
  }

  protected ownSecrets(): unknown[] {
    const credentials = [this.apiKey, this.secret, this.password, this.privateKey, this.token, this.twofa];
    // Options are looked up by name at each call, so a renewed value is covered at once;
    // `keptSecrets` adds values that no member or option needs to hold.
    return [credentials, this.secretOptions.map((name) => this.options[name]), this.keptSecrets];
  }

  /** From now on, errors and logs mask what a login has brought or what was derived from a key. Returns it. */
  keepSecret<Secret>(secret: Secret): Secret {
    // A secret that is kept again moves to the front: with [b, a] kept, a gives [a, b]. So the
    // limit drops the one that has gone longest without being kept. Objects count as the same only
    // by identity.
    const others = this.keptSecrets.filter((kept) => kept !== secret);
    this.keptSecrets = [secret, ...others].slice(0, MOST_KEPT_SECRETS);
    return secret;
  }

  /** The error as text, without this instance's credentials. */
  exceptionMessage(error: unknown, includeStack = true): string {
    return this.redact(toolbox.exceptionMessage(error, includeStack));
  }

  /** Masks the credentials in everything that the error would show. */
  redactError<Failure>(error: Failure): Failure {
    // Anything can be thrown, and what is not an `Error` goes back unchanged. Errors are altered
    // in place, so their class and identity survive and the caller can rethrow the result.
    if (!(error instanceof Error)) return error;
    const members = error as Dict;
    // Own property names include those that are not enumerable, such as `message` and `stack`,
    // which `Object.keys` would miss.
    for (const name of Object.getOwnPropertyNames(error)) {
      const text = members[name];
      const safeText = typeof text === 'string' ? this.redact(text) : text;
      // Written only when masking changed something, which spares members that cannot be assigned.
      if (safeText !== text) members[name] = safeText;
    }
    // Follows the chain of causes until one is not an `Error`.
    this.redactError(error.cause);
    return error;
  }

  /** Runs the operation on a fresh turn of the event loop; the result carries its outcome. */
  spawn<Arguments extends unknown[], Result>(
    operation: (...values: Arguments) => Result | Promise<Result>,
    ...values: Arguments
  ): Deferred<Result> {
    const outcome = new Deferred<Result>();
    // Being async, it turns an exception thrown synchronously by the operation into a rejection of
    // the outcome.
    const run = async () => operation.apply(this, values);
    // If `close` comes before the operation has started, the outcome is rejected, so nobody waits
    // forever. `resolve` and `reject` are passed without their object and therefore have to work
    // detached.
    this.runLater(0, () => void run().then(outcome.resolve, outcome.reject), outcome.reject);
    return outcome;
  }

  /**
   * Starts the operation through `spawn` after the wait and drops its outcome. Ending the timers
   * during the wait cancels it silently, since no `onClose` is registered.
   */
  delay<Arguments extends unknown[]>(
    milliseconds: number,
    operation: (...values: Arguments) => unknown,
    ...values: Arguments
  ): void {
    this.runLater(milliseconds, () => void this.spawn(operation, ...values));
  }

  /** A timer that does not outlive `close`; returns how to cancel it. */
  protected runLater(ms: number, run: () => void, onClose?: (error: Error) => void): () => void {
    const timer = setTimeout(() => {
      // Removed before `run`, so that `endTimers` tells nobody about a timer that has already
      // fired.
      this.#timers.delete(timer);
      run();
    }, ms);
    // Even with 0 ms the callback cannot run before this line, because timers fire only after the
    // current code has finished.
    this.#timers.set(timer, onClose);
    // Cancelling does not call `onClose`; only `endTimers` does.
    return () => {
      clearTimeout(timer);
      this.#timers.delete(timer);
    };
  }

  protected endTimers(): void {
    // Iterating a map also reaches entries added meanwhile, so a timer that an `onClose` starts is
    // ended as well.
    for (const [timer, onClose] of this.#timers) {
      clearTimeout(timer);
      onClose?.(this.closedByUser());
    }
    this.#timers.clear();
  }

  /**
   * Creates the error without throwing it; each timer that is ended gets one of its own.
   */
  protected closedByUser(): ExchangeClosedByUser {
    return new ExchangeClosedByUser(`${this.id} closedByUser`);
  }

  valueIsDefined(value: unknown): boolean {
    return value !== undefined && value !== null;
  }

  /**
   * Looks at own properties only, so a key such as "constructor" is not found on the prototype.
   * Null and undefined give the default, while 0, false and empty text are returned as they are.
   */
  getProperty(container: Dict, key: string, defaultValue?: any): any {
    return Object.hasOwn(container, key) ? (container[key] ?? defaultValue) : defaultValue;
  }

  setProperty(container: Dict, key: string, value?: any): void {
    container[key] = value;
  }

  createSafeDictionary(): Dict {
    return {};
  }

  /**
   * Returns the object it was given, so changes to the result show in the original.
   */
  convertToSafeDictionary(dictionary: Dict): Dict {
    return dictionary;
  }

  lockId(): void {}
  unlockId(): void {}
  checkRequiredDependencies(): void {}
}

// Runs once when the module loads. Leaving out the names that the class defines matters: otherwise
// the toolbox's `parseNumber` would replace the method that respects `number`, and its
// `exceptionMessage` the one that masks credentials.
Object.assign(DescriptionLink.prototype, without(toolbox, DescriptionLink.prototype));

/** The functions of the toolbox that the class does not define itself. */
function without(functions: Dict, own: object): Dict {
  // `Object.hasOwn` also sees class methods, which are not enumerable.
  return Object.fromEntries(Object.entries(functions).filter(([name]) => !Object.hasOwn(own, name)));
}
