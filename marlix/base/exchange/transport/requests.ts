import { createKeepAliveAgent, httpRequest } from '#platform';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  BadResponse,
  BaseError,
  ExchangeError,
  NetworkError,
  NotSupported,
  OperationFailed,
  RequestTimeout,
} from '../../errors.ts';
import type { Dict } from '../../records.ts';
import { encodeForm } from '../../multipart.ts';
import { HttpTimeout, HttpTransportFailure } from '../../platform/httpErrors.ts';
import { requestWith } from '../../platform/ownClient.ts';
import {
  extractParams,
  implodeParams,
  isDictionary,
  omit,
  percentEncode,
  sleep,
  urlencode,
} from '../../support/index.ts';
import { noteAnswer, withoutUnreadEnd } from './listCalls.ts';
import type { RequestPurpose } from './responses.ts';
import { harmlessParams, type Passage } from './retries.ts';
import { TurnsLink } from './turns.ts';
import type { Params } from '../setup/settings.ts';

/** What `sign` makes of an endpoint call. */
export interface SignedRequest {
  url: string;
  method?: string;
  headers?: Dict | undefined;
  body?: any;
}

type Group = string | string[];

/** What no header can hold: a key with such a character was not copied right. */
const unsendable = /[^\t -~\u0080-\u00ff]/;

/** The entry of `params` that asks for a page. Being a symbol, it is never sent. */
const pageMark = Symbol('page');

/** Some things stand only on the exchange's website. */
const isOfWebsite = (api: Group, params: Params): boolean =>
  String(api).startsWith('web') || (params as any)?.[pageMark] !== undefined;

/** No encoding hides these: an address takes them for a step in place or upward. */
const dotSegment = /(^|\/)\.\.?(\/|$)/;

/** Shared by all instances, so that the next one finds the connection open. */
const keepAliveAgent = createKeepAliveAgent();

/** The road of every request: pacing, signing, sending, and asking again. */
export class RequestsLink extends TurnsLink {
  private lastNonce = 0;

  /** Every endpoint operation comes through here. */
  request(
    path: string,
    api: Group = 'public',
    method = 'GET',
    params: Params = {},
    headers?: Dict,
    body?: any,
    config: Dict = {},
    context: Dict = {},
  ): Promise<any> {
    return this.fetch2(path, api, method, params, headers, body, config);
  }

  async fetch2(
    path: string,
    api: Group = 'public',
    method = 'GET',
    params: Params = {},
    headers?: Dict,
    body?: any,
    config: Dict = {},
  ): Promise<any> {
    const passage = this.beginPassage(path, api, method, params, config);
    try {
      if (this.enableRateLimit) {
        const cost = this.calculateRateLimiterCost(api, method, path, params, config);
        await this.awaitTurn({ method, group: [api].flat().join(' '), path, params: params ?? {}, cost });
      }
      return await this.sendRepeatedly(path, api, params, passage, (request) => {
        this.refuseUnwanted(params);
        return this.sign(path, api, method, request, headers, body);
      });
    } finally {
      passage.end();
    }
  }

  /** General settings never repeat what moves money or may have placed an order: only the call itself may ask for that. */
  private async sendRepeatedly(
    path: string,
    api: Group,
    params: Params,
    { reads, mayMoveMoney, mayRepeatAfter }: Passage,
    sign: (request: Params) => SignedRequest,
  ): Promise<any> {
    const isAskedFor = this.safeValue(params, 'maxRetriesOnFailure') !== undefined;
    const [retries, others] = this.handleOptionAndParams(params, path, 'maxRetriesOnFailure', 0);
    const [retryDelayMs, rest] = this.handleOptionAndParams(others, path, 'maxRetriesOnFailureDelay', 0);
    // Every attempt signs the same object: an order id that signing adds to it stays the same in a repetition.
    const request = Array.isArray(rest)
      ? [...rest]
      : withoutUnreadEnd(this.omit(rest, 'paginate', 'defaultPaginate', 'paginationCalls'));
    const mayBePage = isOfWebsite(api, params);
    const purpose = { reads, mayMoveMoney, mayBePage };
    for (let attempt = 1; ; attempt++) {
      try {
        this.setLastRestRequestTimestamp();
        const signed = sign(request);
        this.setLastRequest(signed);
        const response = await this.fetch(signed.url, signed.method, signed.headers, signed.body, purpose);
        if (!mayBePage)
          this.refuseWebPage(response, `${signed.method ?? 'GET'} ${signed.url}`, mayMoveMoney());
        noteAnswer(params, response);
        return response;
      } catch (error) {
        this.redactError(error);
        const mayRepeat = attempt <= retries && mayRepeatAfter(error, isAskedFor);
        if (!(error instanceof OperationFailed) || !mayRepeat) throw error;
        this.trace(`Request failed with the error: ${error}, retrying ${attempt} of ${retries}...`);
        if (retryDelayMs) await sleep(retryDelayMs);
      }
    }
  }

  /** Builds address, headers and body of an endpoint call; every adapter brings its own. */
  sign(
    path: string,
    api: any = 'public',
    method = 'GET',
    params: any = {},
    headers?: Dict,
    body?: any,
  ): SignedRequest {
    return {} as SignedRequest;
  }

  /** Sends one request as it stands. */
  async fetch(
    url: string,
    method = 'GET',
    headers: Dict = {},
    body?: any,
    purpose?: RequestPurpose,
  ): Promise<any> {
    const route = await this.routeRequest(url, method, { ...this.headers, ...headers }, body);
    const sent = encodeForm(this.setHeaders(this.withUserAgent(route.headers)), body);
    this.trace(
      'fetch Request:\n',
      this.id,
      method,
      route.url,
      '\nRequestHeaders:\n',
      sent.headers,
      '\nRequestBody:\n',
      sent.body,
      '\n',
    );
    const badHeader = Object.keys(sent.headers).find((name) => unsendable.test(String(sent.headers[name])));
    if (badHeader !== undefined) {
      throw new AuthenticationError(
        `${this.id} cannot send the header ${badHeader}: the API key holds a line break or a character that no key has`,
      );
    }
    this.agent ??= keepAliveAgent;
    this.fetchImplementation ??= httpRequest;
    try {
      const options = { method, ...sent, timeoutMs: this.timeout, agent: route.agent ?? this.agent };
      // A browser's `fetch` must not be called as a member.
      const { fetchImplementation: client } = this;
      const response = await (client === httpRequest
        ? client(route.url, options)
        : requestWith(client, route.url, options));
      return await this.handleRestResponse(response, route.url, method, sent.headers, sent.body, purpose);
    } catch (error) {
      throw this.redactError(this.asNetworkError(error, `${method} ${route.url}`));
    }
  }

  /** The answer, or nothing where the exchange refuses to give it. A failure that may pass is raised. */
  protected async unlessRefused<Answer>(request: Promise<Answer>): Promise<Answer | undefined> {
    try {
      return await request;
    } catch (error) {
      if (error instanceof ExchangeError) return undefined;
      throw error;
    }
  }

  /** May change the headers of every request. */
  setHeaders(headers: Dict): Dict {
    return headers;
  }

  /** Runs a step of `sign` that reads the user's key. An unreadable one is a wrong login. */
  signWithKey<Signature>(step: () => Signature): Signature {
    try {
      return step();
    } catch (cause) {
      throw new AuthenticationError(`${this.id} cannot read the secret or private key`, { cause });
    }
  }

  /**
   * The path with its placeholders filled, and the params that it did not use. Values are percent-encoded, except for
   * the characters that the exchange wants as they are.
   */
  resolvePath<Given extends Params>(path: string, params: Given, keptCharacters = ''): [string, Given] {
    const escape = (character: string) =>
      keptCharacters.includes(character) ? character : percentEncode(character);
    const filled = implodeParams(path, params, (value) => value.replace(/\W/gu, escape));
    const [missing] = extractParams(filled);
    if (missing !== undefined)
      throw new ArgumentsRequired(`${this.id} ${path} requires a ${missing} parameter`);
    if (dotSegment.test(filled)) throw new BadRequest(`${this.id} cannot ask for the path ${filled}`);
    return [filled, omit(params, extractParams(path))];
  }

  /** The address with the fields behind a question mark, if there are any. */
  withQuery(url: string, fields: Dict): string {
    const query = urlencode(fields);
    return query === '' ? url : `${url}?${query}`;
  }

  /** The clock in the exchange's unit; `nextNonce` makes it grow from request to request. */
  nonce(): number {
    return this.seconds();
  }

  /** The clock, or the number after the last nonce if the clock has not moved on since. */
  nextNonce(clock = this.nonce()): number {
    // Nanoseconds are beyond the numbers that adding 1 changes.
    const step = Math.max(1, Math.ceil(this.lastNonce * Number.EPSILON));
    this.lastNonce = Math.max(clock, this.lastNonce + step);
    return this.lastNonce;
  }

  /** The exchange's clock in milliseconds, as far as `loadTimeDifference` has measured it. */
  exchangeMilliseconds(): number {
    return this.milliseconds() - this.safeInteger(this.options, 'timeDifference', 0);
  }

  encodeURIComponent(text: string | number | boolean): string {
    return encodeURIComponent(text);
  }

  async signIn(params: Dict = {}): Promise<unknown> {
    throw new NotSupported(`${this.id} signIn() is not supported yet`);
  }

  /** The current one-time code of the two-factor secret. */
  oath(): string {
    if (this.twofa) return this.totp(this.twofa);
    throw new ExchangeError(`${this.id} exchange.twofa has not been set for 2FA Two-Factor Authentication`);
  }

  /** Reads data from a page of the exchange's website, between two texts of its markup. */
  async fetchWebEndpoint(
    methodName: string,
    endpointMethod: string,
    returnAsJson: boolean,
    startText?: string,
    endText?: string,
  ): Promise<any> {
    const options = this.safeDict(this.options, methodName, {});
    if (!this.safeBool(options, 'webApiEnable', true)) return undefined;
    try {
      const page = await this.askRepeatedly(endpointMethod, this.safeInteger(options, 'webApiRetries', 10));
      const content = typeof page === 'string' ? textBetween(page, startText, endText) : page;
      if (!returnAsJson || typeof content !== 'string') return content;
      const value = this.parseJson(content.trim());
      if (!value) throw new BadResponse('could not parse the response into json');
      return value;
    } catch {
      if (this.safeBool(options, 'webApiMuteFailure', true)) return undefined;
      throw new BadResponse(
        `${this.id} ${methodName}() failed to fetch correct data from website. Probably webpage markup has been changed, breaking the page custom parser.`,
      );
    }
  }

  private async askRepeatedly(endpointMethod: string, calls: number): Promise<any> {
    for (let call = 1; ; call++) {
      try {
        return await (this as Dict)[endpointMethod]({ ...harmlessParams(), [pageMark]: true });
      } catch (error) {
        if (call >= calls) throw error;
      }
    }
  }

  setLastRestRequestTimestamp(): void {
    this.lastRestRequestTimestamp = this.milliseconds();
  }

  setLastRequest(request: SignedRequest): void {
    this.last_request_headers = request.headers;
    this.last_request_body = request.body;
    this.last_request_url = request.url;
  }

  /** Forgets the markets and the last answers. */
  cleanRestData(): void {
    this.ids = undefined;
    this.markets = undefined;
    this.markets_by_id = undefined;
    this.symbols = undefined;
    this.codes = undefined;
    this.currencies = {};
    this.currencies_by_id = undefined;
    this.baseCurrencies = undefined;
    this.quoteCurrencies = undefined;
    this.marketsLoading = undefined;
    this.last_http_response = undefined;
    this.last_response_headers = undefined;
    this.last_request_headers = undefined;
  }

  /** Adds the User-Agent of the settings; a browser sends its own. */
  private withUserAgent(headers: Dict): Dict {
    const userAgent = this.userAgent ?? (this as Dict).user_agent;
    if (!this.isNode || !userAgent) return headers;
    return { ...(isDictionary(userAgent) ? userAgent : { 'User-Agent': userAgent }), ...headers };
  }

  private asNetworkError(error: unknown, request: string): unknown {
    if (error instanceof HttpTimeout) {
      return new RequestTimeout(`${this.id} ${request} request timed out (${this.timeout} ms)`);
    }
    if (!(error instanceof HttpTransportFailure)) return error;
    // Of a client that the caller has brought.
    if (error.cause instanceof BaseError) return error.cause;
    return new NetworkError(`${this.id} ${request} fetch failed: ${error.message}`, { cause: error });
  }
}

/** What stands between the first two occurrences of the start, up to the end text. */
function textBetween(page: string, start?: string, end?: string): string {
  const content = start ? page.split(start, 2)[1] : page;
  if (content === undefined) throw new BadResponse('the start text is missing');
  return end ? content.split(end, 1)[0]! : content;
}
