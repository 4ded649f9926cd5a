/*
 * Describes the exchange and turns a call into an HTTP request, then helps to read the answer.
 * `sign` picks the API version from the path, fills the path, and puts what is left into the
 * query, the headers or a JSON body. Private calls get their headers from `loginHeaders`, which
 * needs `options.authToken` except for the two login endpoints. `historyRequest` and `resultsOf`
 * are the two ends of reading a history: one builds the request, the other hands on the cursor.
 */
import { StarknetExchange } from '../../base/chains/starknet.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { AuthenticationError } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Str } from '../../base/records.ts';
import { api, clientIdListNames, clientIdNames, errorCodes, features, has, listRules } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface ParadexApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name, so calls such as
 * `privateGetBalance` are typed although the body is empty. The compiler does not check that they
 * exist at run time.
 */
export class ParadexApi extends StarknetExchange {}

/** Of lists that are read page by page. */
export const PAGE_SIZE = 100;

/** First link: description, transport, errors and pages. */
export class ParadexCore extends ParadexApi {
  override describe(): Dict {
    // Merged over the inherited description, nested entries included. `version` must be a key of
    // `urls.api`, because `sign` looks up the base URL by it.
    return this.deepExtend(super.describe(), {
      id: 'paradex',
      name: 'Paradex',
      countries: [],
      version: 'v1',
      rateLimit: 50,
      hostname: 'paradex.trade',
      pro: true,
      dex: true,
      orderRules: {
        types: 'any',
        idParameters: { cancelOrder: clientIdNames, cancelOrders: clientIdListNames },
      },
      listRules,
      pageCursor: { received: 'next', sent: 'cursor' },
      has,
      timeframes: { '1m': 1, '3m': 3, '5m': 5, '15m': 15, '30m': 30, '1h': 60 },
      urls: {
        api: { v1: 'https://api.prod.{hostname}/v1', v2: 'https://api.prod.{hostname}/v2' },
        test: { v1: 'https://api.testnet.{hostname}/v1', v2: 'https://api.testnet.{hostname}/v2' },
        www: 'https://www.paradex.trade',
        doc: 'https://docs.paradex.trade',
        fees: 'https://docs.paradex.trade',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, privateKey: true, walletAddress: true },
      secretOptions: ['paradexAccount', 'authToken'],
      fees: { swap: { taker: 0.0002, maker: 0.0002 }, spot: { taker: 0.0002, maker: 0.0002 } },
      options: {
        // `{ address, publicKey, privateKey }` of the Stark account; derived from the wallet's key unless it is given.
        paradexAccount: undefined,
        // Names the library in every private request; an empty one sends none.
        broker: 'MARLIX',
      },
      features,
      exceptions: { exact: errorCodes, broad: { 'missing or malformed jwt': AuthenticationError } },
    });
  }

  /** The records of a list, each with the cursor of the next page if there is one. */
  protected resultsOf(response: Dict | string): Dict[] {
    if (typeof response === 'string') return this.recordsOf(response);
    const next = this.safeText(response, 'next');
    const results = this.safeRecords(response, 'results');
    // The cursor is copied onto each record, since callers get a bare list with no other place for
    // it. It therefore also shows up in the `info` of parsed records. An empty page has no record
    // to carry it.
    return next === undefined ? results : results.map((raw) => ({ ...raw, next }));
  }

  /** The whole request for a stretch of a history. */
  protected historyRequest(marketId: Str, since: Int, pageSize: Int, params: Dict): Dict {
    const terms = { market: marketId, page_size: pageSize, start_at: since };
    // The end of the range goes into `end_at`. Remaining parameters are spread last, so one named
    // like a term above, such as `page_size`, replaces it.
    const [request, query] = this.handleUntilOption('end_at', terms, params);
    return { ...request, ...query };
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // The prefix only chooses the base URL and is then cut off: `v2/orders` is sent to the v2
    // address as `orders`. Comparisons with `endpoint` below thus hold for both versions.
    const version = path.startsWith('v2/') ? 'v2' : this.version!;
    const endpoint = path.replace(/^v2\//, '');
    const [filledPath, fields] = this.resolvePath(endpoint, params);
    const url = `${this.implodeHostname(this.urls.api[version])}/${filledPath}`;
    if (group === 'public') return { url: this.withQuery(url, fields), method };
    const broker = this.safeText(this.options, 'broker');
    const headers = {
      Accept: 'application/json',
      ...(broker && { 'PARADEX-PARTNER': broker }),
      ...this.loginHeaders(endpoint, fields),
    };
    // All that this endpoint needs has gone into the headers, so neither query nor body is sent.
    if (endpoint === 'auth') return { url, method, headers };
    // `orders/batch` takes a JSON body whatever its method; other methods than POST and PUT carry
    // their fields in the query.
    if (method !== 'POST' && method !== 'PUT' && endpoint !== 'orders/batch') {
      return { url: `${url}?${this.urlencode(fields)}`, method, headers };
    }
    // For onboarding, the account and the signature already travel in the headers, and only the
    // public key belongs in the body.
    const body = this.json(endpoint === 'onboarding' ? { public_key: fields.public_key } : fields);
    return { url, method, headers: { ...headers, 'Content-Type': 'application/json' }, body };
  }

  private loginHeaders(endpoint: string, fields: Dict): Dict {
    const signed = {
      'PARADEX-STARKNET-ACCOUNT': fields.account,
      'PARADEX-STARKNET-SIGNATURE': fields.signature,
    };
    // This and `onboarding` come before the token check because they must work without a token:
    // they prove the account by a signature instead.
    if (endpoint === 'auth') {
      return {
        ...signed,
        'PARADEX-TIMESTAMP': String(fields.timestamp),
        'PARADEX-SIGNATURE-EXPIRATION': String(fields.expiration),
      };
    }
    if (endpoint === 'onboarding') {
      if (!this.walletAddress)
        throw new AuthenticationError(`${this.id} requires "walletAddress" credential`);
      return {
        'PARADEX-ETHEREUM-ACCOUNT': this.walletAddress,
        ...signed,
        'PARADEX-TIMESTAMP': String(this.nonce()),
      };
    }
    // Without a token the call fails here, before a request is built, and no login is started from
    // this place.
    if (this.options.authToken) return { Authorization: `Bearer ${this.options.authToken}` };
    throw new AuthenticationError(
      `${this.id} requires authenticateRest() before a private endpoint is called`,
    );
  }

  override checkResponse(response: Dict, message: string) {
    // An answer without `error` passes. Otherwise the code is matched exactly and the message by
    // the texts it contains.
    const error = this.safeText(response, 'error');
    if (error !== undefined) this.throwMatchedException(message, { broad: message, exact: error });
  }
}
