import type { HttpResponse } from '#platform';
import {
  ExchangeError,
  ExchangeNotAvailable,
  NotSupported,
  type BaseError,
  type ErrorClass,
} from '../../errors.ts';
import type { Dict, Market, Str } from '../../records.ts';
import {
  leavesOutcomeOpen,
  noteCutAnswer,
  noteOpenOutcome,
  notePause,
  pageError,
  rereadRefusal,
  textsOfRequest,
} from '../../refusals.ts';
import {
  capitalize,
  isDictionary,
  isEmpty,
  isJsonEncodedObject,
  parseJson,
  quoteNumbers,
} from '../../support/index.ts';
import { EndpointsLink } from './endpoints.ts';

/** What an error table is asked for: one text or the first of several that has an entry. */
type Keys = Str | Str[];

/** Some exchanges answer the request for a key or token with that text alone, under a name that tells nothing. */
const asksForKey = /^[^?]*(key|token)[^/?]*(\?|$)/i;
const bareResult = /("(?:data|result)":\s*)"[^"]*"/;

const binaryTypes = new Set(['application/zip', 'application/octet-stream']);
/** Every zip archive begins with "PK". Other bytes may be the text of a refusal. */
const isArchive = (bytes: Uint8Array): boolean => bytes[0] === 0x50 && bytes[1] === 0x4b;

/** What a request is for, as far as its answer is read by that. */
export interface RequestPurpose {
  /** It changes nothing. */
  reads: boolean;
  /** It may place an order or move money. */
  mayMoveMoney: () => boolean;
  /** The answer may be a page of the exchange's website, or a piece of one. */
  mayBePage?: boolean;
}

/** Reads answers: JSON whose numbers keep every digit, and the errors that exchanges report. */
export class ResponsesLink extends EndpointsLink {
  /** The HTTP statuses that come with plain refusals, too, and so tell nothing. */
  statusesOfRefusals: number[] = [];

  async handleRestResponse(
    response: HttpResponse,
    url: string,
    method = 'GET',
    requestHeaders?: Dict,
    requestBody?: any,
    purpose: RequestPurpose = { reads: method === 'GET', mayMoveMoney: () => false },
  ): Promise<any> {
    const { status, statusText } = response;
    const headers = this.getResponseHeaders(response);
    if (this.enableLastResponseHeaders) this.last_response_headers = headers;
    const type = this.handleContentTypeApplicationZip ? headers['Content-Type'] : undefined;
    // A body can be read only once.
    const bytes = type && binaryTypes.has(type) ? await response.bytes() : undefined;
    if (bytes && (type === 'application/zip' || isArchive(bytes))) {
      if (this.enableLastHttpResponse) this.last_http_response = bytes;
      this.logResponse(method, url, status, statusText, headers, 'ZIP redacted');
      return bytes;
    }
    const body = bytes ? new TextDecoder().decode(bytes) : await response.text();
    const text = this.onRestResponse(
      status,
      statusText,
      url,
      method,
      headers,
      body,
      requestHeaders,
      requestBody,
    );
    const parsed = this.parseJson(text);
    if (this.enableLastHttpResponse) this.last_http_response = body;
    if (this.enableLastJsonResponse) this.last_json_response = parsed;
    this.logResponse(method, url, status, statusText, headers, body);
    const request = `${method} ${url} ${status}`;
    // Where there is no content by design, the status says so.
    const isWhole = status >= 300 || status === 204 || parsed !== undefined || purpose.mayBePage;
    if (!isWhole) this.refuseCutAnswer(text, request, purpose);
    try {
      this.refuseFailure(status, statusText, url, method, headers, body, parsed, requestHeaders, requestBody);
    } catch (error) {
      const refusal = rereadRefusal(error as BaseError, {
        answer: parsed ?? text,
        status: this.statusesOfRefusals.includes(status) ? undefined : status,
        sent: () => textsOfRequest(url, requestBody),
      });
      const tellsNothing = status < 300 && isEmpty(parsed ?? (text || undefined));
      if (tellsNothing && refusal instanceof ExchangeError && !purpose.reads && purpose.mayMoveMoney()) {
        throw noteCutAnswer(this.noAnswerError('an answer that tells nothing', `${request} ${text}`, true));
      }
      if (tellsNothing || (status < 300 && text === 'null')) noteOpenOutcome(refusal);
      throw notePause(refusal, headers);
    }
    if (method !== 'GET' && parsed === undefined) this.refuseWebPage(text, request);
    if (this.returnResponseHeaders && isDictionary(parsed)) parsed.responseHeaders = headers;
    return parsed || body;
  }

  private refuseFailure(...answer: Parameters<ResponsesLink['handleErrors']>): void {
    if (this.handleErrors(...answer)) return;
    const [status, statusText, url, method, , body] = answer;
    this.handleHttpStatusCode(status, statusText, url, method, body);
    // A status that the table lacks is a failure too: often nothing else tells whether a cancel has worked.
    if (status < 400) return;
    const FailureClass = status >= 500 ? ExchangeNotAvailable : ExchangeError;
    throw new FailureClass(this.statusMessage(status, statusText, url, method, body));
  }

  /** A page, such as a notice of maintenance, would else pass for an empty list, or for an order that was placed. */
  protected refuseWebPage(response: unknown, request: string, mayHaveActed = true): void {
    if (typeof response !== 'string' || !/^\s*</.test(response)) return;
    throw this.noAnswerError('a page instead of an answer', `${request} ${response}`, mayHaveActed);
  }

  /** JSON that breaks off is no answer. Nothing at all is one to a cancel or a setting, but no empty list. */
  private refuseCutAnswer(text: string, request: string, { reads }: RequestPurpose): void {
    const isCutOff = isJsonEncodedObject(text);
    if (!isCutOff && (text !== '' || !(reads || request.startsWith('GET')))) return;
    const what = isCutOff ? 'an answer that breaks off' : 'an empty answer';
    throw noteCutAnswer(this.noAnswerError(what, `${request} ${text}`, !reads));
  }

  private noAnswerError(what: string, exchange: string, mayHaveActed: boolean): BaseError {
    const warning = mayHaveActed ? '. The request may have been carried out' : '';
    return pageError(`${this.id} got ${what}${warning}: ${exchange}`.trimEnd());
  }

  getResponseHeaders(response: HttpResponse): { [name: string]: string } {
    const names = Object.entries(response.headers).map(([name, value]) => [
      name.split('-').map(capitalize).join('-'),
      value,
    ]);
    return Object.fromEntries(names);
  }

  /** May repair the body before it is parsed. */
  onRestResponse(
    statusCode: number,
    statusText: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    responseBody: string,
    requestHeaders?: Dict,
    requestBody?: any,
  ): string {
    return responseBody.trim();
  }

  /** Puts numbers that follow a key in quotes, so that they keep every digit. */
  onJsonResponse(text: string): string {
    return this.quoteJsonNumbers ? quoteNumbers(text) : text;
  }

  /** The value of a text that holds a JSON object or list; nothing for any other text. */
  parseJson(text: unknown): any {
    const isOwnForm = this.onJsonResponse !== ResponsesLink.prototype.onJsonResponse;
    if (isOwnForm && typeof text === 'string') return parseJson(this.onJsonResponse(text), false);
    return parseJson(text, this.quoteJsonNumbers);
  }

  /** Sees every answer before its HTTP status counts; a true result skips the status. */
  handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    responseBody: string,
    response: any,
    requestHeaders?: Dict,
    requestBody?: any,
  ): unknown {
    return response ? this.checkResponse(response, `${this.id} ${responseBody}`, httpCode) : undefined;
  }

  /** Raises the error that a JSON answer reports, usually with the message given. */
  checkResponse(response: any, message: string, httpCode: number): unknown {
    return undefined;
  }

  handleHttpStatusCode(httpCode: number, reason: string, url: string, method: string, body: string): void {
    const FailureClass = this.safeValue(this.httpExceptions, httpCode);
    if (FailureClass) throw new FailureClass(this.statusMessage(httpCode, reason, url, method, body));
  }

  throwExactlyMatchedException(table: Dict | undefined, key: Str, message: string): void {
    const errorClass = key === undefined ? undefined : this.safeValue(table, key);
    if (errorClass !== undefined) throw new errorClass(message);
  }

  throwBroadlyMatchedException(table: Dict | undefined, text: Str, message: string): void {
    this.throwExactlyMatchedException(table, this.findBroadlyMatchedKey(table, text), message);
  }

  /** The first key of the table that the text contains. */
  findBroadlyMatchedKey(table: Dict | undefined, text: Str): Str {
    return typeof text === 'string' ? Object.keys(table ?? {}).find((key) => text.includes(key)) : undefined;
  }

  /**
   * Raises what the error tables name for a refused request, else the fallback. The keys are looked up in the
   * order given: `{ exact: [code, text], broad: text }`, or broad first where that comes first.
   */
  throwMatchedException(
    message: string,
    keys: { exact?: Keys; broad?: Keys },
    fallback: ErrorClass | null = ExchangeError,
    tables: Dict = this.exceptions,
  ): void {
    for (const [kind, texts] of Object.entries(keys)) {
      for (const text of [texts].flat()) {
        if (kind === 'exact') this.throwExactlyMatchedException(tables.exact, text, message);
        else this.throwBroadlyMatchedException(tables.broad, text, message);
      }
    }
    if (fallback) throw new fallback(message);
  }

  /** The error for a refusal that stands in an answer of success: a failure of the exchange leaves open what was done. */
  refusalError(message: string): BaseError {
    return rereadRefusal(new ExchangeError(message), {});
  }

  /** The error tables for the orders of a market. */
  protected errorTables(market?: Market): Dict {
    return this.exceptions;
  }

  /** The status of an order that was refused in a batch: none where it may have been placed all the same. */
  statusOfRefusal(refusal: unknown, market?: Market): 'rejected' | undefined {
    return leavesOutcomeOpen(refusal, this.errorTables(market)) ? undefined : 'rejected';
  }

  isBinaryMessage(message: unknown): boolean {
    return message instanceof Uint8Array || message instanceof ArrayBuffer;
  }

  /** Reads a pushed binary message, once `loadExchangeSpecificFiles` has loaded the decoder. */
  decodeProtoMsg(data: any): any {
    if (this.pushMessageDecoder === undefined) {
      throw new NotSupported(
        `${this.id} requires protobuf to decode messages, please install it with "npm install"`,
      );
    }
    const message = data instanceof ArrayBuffer ? new Uint8Array(data) : data;
    return message instanceof Uint8Array ? this.pushMessageDecoder(message) : message;
  }

  private statusMessage(code: number, reason: string, url: string, method: string, body: string): string {
    return [this.id, method, url, code, reason, body].join(' ');
  }

  private logResponse(
    method: string,
    url: string,
    status: number,
    statusText: string,
    headers: Dict,
    body: string,
  ): void {
    if (!this.verbose) return;
    this.trace(
      'handleRestResponse:\n',
      this.id,
      method,
      url,
      status,
      statusText,
      '\nResponseHeaders:\n',
      headers,
      '\nResponseBody:\n',
      asksForKey.test(url) ? body.replace(bareResult, '$1"***"') : body,
      '\n',
    );
  }
}
