import { ExchangeError, NotSupported } from '../../errors.ts';
import type { Dict } from '../../records.ts';
import { capitalize, isDictionary } from '../../support/index.ts';
import { RateLimitLines, type PacedRequest } from '../../rateLimits.ts';
import { weightOf } from '../../requestWeights.ts';
import { Throttler } from '../../throttler.ts';
import type { Params } from '../setup/settings.ts';
import { SetUpsLink } from '../setup/setUps.ts';

const httpMethod = /^(get|post|put|delete|head|patch)$/i;

/** After so long a rest of the common line, its debt is paid with it. Loops keep their pace. */
const REST_MS = 1000;

/** Makes an operation of every entry of the endpoint table, and paces their requests. */
export class EndpointsLink extends SetUpsLink {
  /** Not a `#` field: those cannot be read through a `Proxy`. */
  private drawnLines: RateLimitLines | undefined;

  /** The operations become members of the target, usually a class's prototype: every instance shares them. */
  defineRestApi(api: Dict, methodName: string, groupPath: string[] = [], target: object = this): void {
    for (const [key, entry] of Object.entries(api)) {
      const isMethod = Array.isArray(entry) || httpMethod.test(key);
      if (!isMethod && isDictionary(entry)) {
        this.defineRestApi(entry, methodName, [...groupPath, key], target);
      }
      if (!isMethod || !entry) continue;
      const endpoints: [string, unknown][] = Array.isArray(entry)
        ? entry.map((path) => [path, {}])
        : Object.entries(entry);
      const method = key.toLowerCase();
      for (const [path, leaf] of endpoints) {
        if (leaf === undefined) continue;
        const config = typeof leaf === 'number' ? { cost: leaf } : leaf;
        if (!isDictionary(config)) {
          throw new NotSupported(
            `${this.id} defineRestApi() API format is not supported, API leafs must strings, objects or numbers`,
          );
        }
        this.defineRestApiEndpoint(
          methodName,
          key.toUpperCase(),
          method,
          capitalize(method),
          path.trim(),
          groupPath,
          config,
          target,
        );
      }
    }
  }

  /** `privateGetOrdersId` and `private_get_orders_id` for the path "orders/{id}". */
  defineRestApiEndpoint(
    methodName: string,
    uppercaseMethod: string,
    lowercaseMethod: string,
    camelcaseMethod: string,
    path: string,
    paths: string[],
    config: Dict = {},
    target: object = this,
  ): void {
    const words = path.split(/[^A-Za-z0-9]/);
    const [firstGroup = '', ...groups] = paths;
    const camelCaseName =
      firstGroup + groups.map(capitalize).join('') + camelcaseMethod + words.map(capitalize).join('');
    const snakeCaseName = [firstGroup, ...groups, lowercaseMethod, ...words.map((word) => word.toLowerCase())]
      .filter((word) => word !== '')
      .join('_');
    const group = groups.length > 0 ? paths : firstGroup;
    const operation = {
      value(this: Dict, params: Params = {}, context: Dict = {}): Promise<any> {
        return this[methodName](path, group, uppercaseMethod, params, undefined, undefined, config, context);
      },
      writable: true,
      configurable: true,
    };
    Object.defineProperty(target, camelCaseName, operation);
    Object.defineProperty(target, snakeCaseName, operation);
  }

  initRestRateLimiter(): void {
    const { rateLimit, rollingWindowSize } = this;
    if (rateLimit === undefined || rateLimit === -1) {
      throw new ExchangeError(`${this.id}.rateLimit property is not configured`);
    }
    const isLeaky = rollingWindowSize === 0 || this.rateLimiterAlgorithm === 'leakyBucket';
    this.tokenBucket = {
      delay: 0.001,
      capacity: 1,
      cost: 1,
      refillRate: rateLimit > 0 ? 1 / rateLimit : this.MAX_VALUE,
      algorithm: isLeaky ? 'leakyBucket' : 'rollingWindow',
      windowSize: rollingWindowSize,
      rateLimit,
      ...this.tokenBucket,
    };
    this.initThrottler();
  }

  initThrottler(): void {
    this.throttler = new Throttler(this.tokenBucket!);
    this.drawnLines = undefined;
  }

  /** Made for the first request, so that an instance costs no more. */
  protected get rateLimitLines(): RateLimitLines {
    return (this.drawnLines ??= this.drawLines());
  }

  private drawLines(): RateLimitLines {
    const { rateLimits, tokenBucket = {}, usualRateLimit } = this;
    const isSlowed = tokenBucket.refillRate < 1 / usualRateLimit;
    // A slower pace does not make the exchange's windows longer.
    const rateLimit = Math.min(tokenBucket.rateLimit ?? this.rateLimit, usualRateLimit);
    return new RateLimitLines(rateLimits, { rateLimit, tokenBucket, isSlowed });
  }

  /** Resolves when a request of this cost may go. What is known of the request itself tells for which other limits it waits. */
  throttle(cost?: number, path?: string, request?: PacedRequest): Promise<void> {
    if (!request) return this.throttler.throttle(cost);
    const common = () => {
      // A program's own throttler may have nothing but `throttle`.
      this.throttler.payWhileIdle?.(REST_MS);
      return this.throttler;
    };
    return this.rateLimits.length === 0
      ? common().throttle(cost)
      : this.rateLimitLines.pass(request, common, cost);
  }

  calculateRateLimiterCost(
    api: string | string[],
    method: string,
    path: string,
    params: Params,
    config: Dict = {},
  ): number {
    return weightOf(config, params);
  }
}
