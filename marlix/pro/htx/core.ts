/*
 * Supplies what the other HTX stream classes build on: the addresses of the connections, the
 * signed login and the sorting of refusals. A caller first gets an address from
 * `getUrlByMarketType`, then, for a private connection, passes it to `authenticate`, which signs a
 * request for that very host and path. Incoming frames go through `handleErrorMessage` before
 * anything else, and its answer decides whether they are handled further. Requests and their
 * answers meet under a shared subject, which `subjectOf` reads from the frame, so a new kind of
 * request needs a subject that its answer repeats.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { ArgumentsRequired, ExchangeError, NotSupported } from '../../base/errors.ts';
import { errorTable } from '../../base/errorTable.ts';
import type { Dict, Str } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { htx as htxRest } from '../../exchanges/htx/index.ts';
import { channelOptions, TICKER_CHANNEL } from '../../protocols/htx/streams.ts';

const LOGIN = 'auth';

/**
 * With the prefix "swap-" the paths become "swap-ws" and "swap-notification"; with an empty prefix
 * they are plain "ws" and "notification". Only the linear contracts pass a private path of their
 * own.
 */
const ofContracts = (prefix: string, privatePath = `${prefix}notification`) => ({
  public: `wss://api.hbdm.com/${prefix}ws`,
  private: `wss://api.hbdm.com/${privatePath}`,
});
const ofLinear = ofContracts('linear-swap-', 'ws/v5/notification');

/**
 * Only the public and private spot hosts vary with the argument. The feed keeps its `{hostname}`
 * placeholder in both sets, and `getUrlByMarketType` fills it in at the end.
 */
function addresses(spotHost: string) {
  return {
    spot: {
      public: `wss://${spotHost}/ws`,
      private: `wss://${spotHost}/ws/v2`,
      feed: 'wss://{hostname}/feed',
    },
    future: { linear: ofLinear, inverse: ofContracts('') },
    swap: { linear: ofLinear, inverse: ofContracts('swap-') },
  };
}

const streamErrorCodes = errorTable({
  AuthenticationError: '2002',
  BadRequest: 'bad-request 2021 2040 4007',
  BadSymbol: '2001 2011',
});

/** First link: description, addresses, the login, and refusals. */
export class HtxStreamCore extends htxRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTrades watchBalance watchMyTrades watchOHLCV
          watchOrderBook watchOrders watchPositions watchTicker watchTrades`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs
          fetchOpenOrdersWs fetchOrderWs fetchTradesWs watchTickers watchTradesForSymbols`),
      },
      urls: { api: { ws: { api: addresses('{hostname}'), 'api-aws': addresses('api-aws.huobi.pro') } } },
      options: {
        ...channelOptions,
        watchOrderBook: { maxRetries: 3, checksum: true, depth: 150 },
        watchTicker: { name: TICKER_CHANNEL },
      },
      exceptions: { ws: { exact: streamErrorCodes } },
    });
  }

  override streamRequestId(): string {
    return String(this.nextRequestId());
  }

  /** The option `api` chooses the set of addresses. Spot books have a feed of their own. */
  getUrlByMarketType(type: string, isLinear = true, isPrivate = false, isFeed = false): string {
    const ofType = this.safeDict(this.urls.api.ws[this.options.api], type);
    // For spot, `isPrivate` wins over `isFeed`, and `isLinear` has no effect. For contracts
    // `isFeed` is ignored. A type without an entry gives undefined at each step and ends in the
    // error below.
    const url =
      type === 'spot'
        ? ofType?.[isPrivate ? 'private' : isFeed ? 'feed' : 'public']
        : ofType?.[isLinear ? 'linear' : 'inverse']?.[isPrivate ? 'private' : 'public'];
    if (url === undefined) throw new NotSupported(`${this.id} has no streams for ${type} markets`);
    return this.implodeHostname(url);
  }

  /** Logs in at `url`; the signature covers `hostname` and the path. */
  authenticate({ url, hostname, type }: { url?: Str; hostname?: Str; type?: Str } = {}) {
    if (url === undefined || hostname === undefined || type === undefined) {
      throw new ArgumentsRequired(`${this.id} authenticate requires a url, hostname and type argument`);
    }
    this.checkRequiredCredentials();
    // The signature covers four lines: the verb, the host, the path and the sorted fields. Host
    // and path must therefore be those of the connection that is really opened.
    const signatureOf = (fields: Dict) => {
      const payload = ['GET', hostname, new URL(url).pathname, this.urlencode(this.keysort(fields))];
      return this.hmac(payload.join('\n'), this.secret!, this.sha256, 'base64');
    };
    // A function rather than a finished message, so the timestamp and the signature over it are
    // made when it is called.
    const build = () => {
      const timestamp = this.ymdhms(this.nonce(), 'T');
      if (type === 'spot') {
        const fields = {
          accessKey: this.apiKey,
          signatureMethod: 'HmacSHA256',
          signatureVersion: '2.1',
          timestamp,
        };
        // `authType` is added after signing and is not part of the signed text; the same goes for
        // `op` and `type` in the contract login below.
        const params = { authType: 'api', ...fields, signature: signatureOf(fields) };
        return { params, action: 'req', ch: LOGIN };
      }
      const fields = {
        AccessKeyId: this.apiKey,
        SignatureMethod: 'HmacSHA256',
        SignatureVersion: '2',
        Timestamp: timestamp,
      };
      return { op: LOGIN, type: 'api', ...fields, Signature: signatureOf(fields) };
    };
    // The login waits under the subject LOGIN, the same one that `handleAuthenticate` answers.
    return this.loginOnce(url, build, LOGIN);
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    this.answerRequest(client, LOGIN, message);
  }

  /** The yes to a subscription or an unsubscription, or the snapshot of a book. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, subjectOf(message), message);
  }

  /** Tells whether the frame is no refusal. Public connections refuse with a status, private ones with a code. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const errorOf = (text: string, exact: Str) =>
      this.matchedError(text, { exact }, ExchangeError, this.exceptions.ws);
    if (message.status === 'error') {
      this.failRequest(client, message.id, errorOf(this.json(message), this.safeString(message, 'err-code')));
      return false;
    }
    const code = this.safeString2(message, 'code', 'err-code');
    // A frame without a code is no refusal, and "200" and "0" mean success, so these three cases
    // go on to the handlers.
    if (code === undefined || code === '200' || code === '0') return true;
    const error = errorOf(`${this.id} ${this.json(message)}`, code);
    // If the subject of the frame leads to no request, the error is passed on once more without a
    // subject, so that it does not vanish silently.
    if (!this.failRequest(client, subjectOf(message), error)) this.failRequest(client, undefined, error);
    return false;
  }
}

/** What a frame answers: the login, the request with an id, or the subscription of a channel. */
const subjectOf = ({ op, id, cid, ch, topic }: Dict): Str => (op === LOGIN ? op : (id ?? cid ?? ch ?? topic));
