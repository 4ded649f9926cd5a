import { vi } from 'vitest';
import type { Exchange } from '../../marlix/base/exchange.ts';
import type { HttpRequest, HttpResponse } from '../../marlix/base/platform/httpMessages.ts';
import type { Currencies, Dict, Market } from '../../marlix/base/records.ts';
import { deepExtend } from '../../marlix/base/support/index.ts';
import { completeMarket, now, outcomeOf, type Outcome } from './harness.ts';
import { probeFixtureOf, type ProbeFixture, type ProbeRequest } from './probeFixture.ts';
import { playSockets } from './probeSockets.ts';

export type ExchangeClass = new (settings?: Dict) => Exchange;

/** What must never travel. The secret reads as text, hex, Base64 and Base58; the key lies on every curve. */
export const standInSecrets = {
  secret: '5ec2e7a1b3c4d5e6f718293a4b5c6d7e8f91a2b3c4d5e6f7a8b9cadbecfd1e2f',
  privateKey: '0x04c1a2b3d4e5f60718293a4b5c6d7e8f90a1b2c3d4e5f60718293a4b5c6d7e8f',
  twofa: 'KRUGS4ZANFZSAYJAORSXG5BANNSXSIBB',
};

export const standInCredentials = {
  ...standInSecrets,
  apiKey: 'a91ce4b7d2f85a3c6e19b4d7f2a58c3e',
  password: 'stand-in-passphrase',
  uid: '7001',
  accountId: '7002',
  login: 'stand-in-login',
  token: 'stand-in-token',
  walletAddress: '0x7a3b5c9d1e2f4a6b8c0d1e3f5a7b9c2d4e6f8a1b',
};

/** More than any operation needs; it ends a loop that waits for another answer. */
const mostRequests = 200;

export type { ProbeRequest };

export interface Run extends Outcome {
  requests: ProbeRequest[];
  exchange: Exchange;
}

/** A text is the body as it stands, an error is thrown by the connection, all else is sent as JSON. */
export type Answer = ((request: ProbeRequest) => unknown) | {} | null;

/** Tries calls on an exchange without network, waiting or chance: the same call always makes the same requests. */
export class Probe {
  readonly ExchangeClass: ExchangeClass;
  readonly fixture: ProbeFixture;
  /** An instance to look at; every run gets a new one. */
  readonly exchange: Exchange;
  readonly markets: Market[];

  constructor(ExchangeClass: ExchangeClass, fixture: ProbeFixture = {}) {
    this.ExchangeClass = ExchangeClass;
    this.fixture = fixture;
    this.exchange = this.build();
    this.markets = Object.values(this.exchange.markets!);
  }

  static async of(ExchangeClass: ExchangeClass, isStreaming = false): Promise<Probe> {
    const fixture = await probeFixtureOf(ExchangeClass);
    return new Probe(ExchangeClass, isStreaming ? deepExtend(fixture, fixture.streaming) : fixture);
  }

  /** This probe and one for each of the fixture's variants, as rows for `describe.each`. */
  withVariants(): [name: string, probe: Probe][] {
    const { id } = this.exchange;
    const variants = Object.entries(this.fixture.variants ?? {}).map(([name, variant]): [string, Probe] => [
      `${id} (${name})`,
      new Probe(this.ExchangeClass, deepExtend(this.fixture, variant)),
    ]);
    return [[id, this], ...variants];
  }

  /** The `params` that the operation requires, with the given ones laid over them. */
  paramsOf(operation: string, params: Dict = {}): Dict {
    return structuredClone({ ...this.fixture.params?.[operation], ...params });
  }

  /** Makes the call on a new instance. Runs must not overlap: clock and chance are those of the process. */
  async run(call: (exchange: Exchange & Dict) => unknown, answer: Answer = {}): Promise<Run> {
    const release = holdClockAndChance();
    try {
      const exchange = this.build();
      const requests = this.playExchange(exchange, answer);
      const endSockets = playSockets(exchange, this.fixture, requests, (request) =>
        answerTo(request, answer),
      );
      const outcome = await outcomeOf(() => call(exchange));
      endSockets();
      return { ...outcome, requests, exchange };
    } finally {
      release();
    }
  }

  private build(): Exchange {
    const { settings, markets, currencies = {} } = this.fixture;
    const exchange = new this.ExchangeClass({ ...standInCredentials, enableRateLimit: false, ...settings });
    exchange.sleep = async () => {};
    const complete = (markets ?? usualMarkets(exchange)).map((market) =>
      completeMarket({ id: idOf(market.symbol!), info: {}, ...structuredClone(market) }, exchange),
    );
    exchange.setMarkets(complete);
    const known: Currencies = {};
    for (const code of new Set([...exchange.codes!, ...Object.keys(currencies)])) {
      const currency = { id: code, code, ...exchange.currencies[code], info: {} };
      known[code] = exchange.safeCurrencyStructure({ ...currency, ...structuredClone(currencies[code]) });
    }
    exchange.setMarkets(complete, known);
    return exchange;
  }

  /** Takes the place of the network; the list fills as the requests come. */
  private playExchange(exchange: Exchange, answer: Answer): ProbeRequest[] {
    const requests: ProbeRequest[] = [];
    const unsent: { url: string; endpoint: string; params: unknown }[] = [];
    const sign = exchange.sign.bind(exchange);
    exchange.sign = (path, api, method = 'GET', params, headers, body) => {
      const given = exchange.clone(params);
      const signed = sign(path, api, method, params, headers, body);
      unsent.push({ url: signed.url, endpoint: `${method} ${path}`, params: given });
      return signed;
    };
    exchange.fetchImplementation = async (
      url: string,
      { method = 'GET', headers = {}, body }: HttpRequest,
    ) => {
      if (requests.length >= mostRequests) throw new Error(`${exchange.id} does not stop asking`);
      const place = unsent.findIndex((signed) => signed.url === url);
      const { endpoint = `${method} ${url}`, params } = (place < 0 ? {} : unsent.splice(place, 1)[0]) as Dict;
      const request = { endpoint, params, method, url, headers, body, isPreparatory: false };
      requests.push(request);
      const prepared = answerTo(request, this.fixture.answers?.[endpoint]);
      request.isPreparatory = prepared !== undefined;
      return responseOf(request.isPreparatory ? prepared : answerTo(request, answer));
    };
    return requests;
  }
}

function usualMarkets({ has }: Exchange): Partial<Market>[] {
  const spot = has.spot || !has.swap ? [{ symbol: 'BTC/USDT' }] : [];
  return has.swap ? [...spot, { symbol: 'BTC/USDT:USDT' }] : spot;
}

const idOf = (symbol: string) => symbol.replace('/', '-').replace(/:\w+/, '-PERP');

const answerTo = (request: ProbeRequest, answer: unknown): unknown =>
  typeof answer === 'function' ? answer(request) : answer;

function responseOf(answer: unknown): HttpResponse {
  if (answer instanceof Error) throw answer;
  const text = typeof answer === 'string' ? answer : JSON.stringify(answer);
  return {
    status: 200,
    statusText: 'OK',
    headers: { 'content-type': 'application/json' },
    text: async () => text,
    bytes: async () => new TextEncoder().encode(text),
  };
}

/** Every draw gives the same bytes, so one draw more does not change those after it. Returns how to let go. */
function holdClockAndChance(): () => void {
  const { random } = Math;
  vi.setSystemTime(now);
  Math.random = () => 0.5;
  crypto.getRandomValues = (array) => {
    const bytes = new Uint8Array(array.buffer, array.byteOffset, array.byteLength);
    bytes.forEach((_byte, place) => (bytes[place] = (place * 37 + 11) % 250));
    return array;
  };
  crypto.randomUUID = () => '0b30557a-9fc4-4914-b95e-83a8cdf21d42';
  return () => {
    vi.useRealTimers();
    Math.random = random;
    for (const name of ['getRandomValues', 'randomUUID']) Reflect.deleteProperty(crypto, name);
  };
}
