import { lacks, supports } from '../../base/capabilities.ts';
import { AuthenticationError, ExchangeError, RateLimitExceeded, type BaseError } from '../../base/errors.ts';
import type { Dict, Str } from '../../base/records.ts';
import type { Ending, Topic } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';
import { bybit as bybitRest } from '../../exchanges/bybit/index.ts';

/** The live, test and demo addresses. Orders go to the domain itself, whatever `hostname` is set to. */
export function streamUrls(domain: string) {
  const addressesAt = (ofPublic: string, ofPrivate = ofPublic) => ({
    ws: {
      public: Object.fromEntries(
        ['spot', 'linear', 'inverse', 'option'].map((category) => [
          category,
          `wss://${ofPublic}.{hostname}/v5/public/${category}`,
        ]),
      ),
      private: {
        spot: {
          unified: `wss://${ofPrivate}.{hostname}/v5/private`,
          nonUnified: `wss://${ofPrivate}.{hostname}/spot/private/v3`,
        },
        contract: `wss://${ofPrivate}.{hostname}/v5/private`,
        usdc: `wss://${ofPrivate}.{hostname}/trade/option/usdc/private/v1`,
        trade: `wss://${ofPrivate}.${domain}/v5/trade`,
      },
    },
  });
  return {
    api: addressesAt('stream'),
    test: addressesAt('stream-testnet'),
    demotrading: addressesAt('stream', 'stream-demo'),
  };
}

const LOGIN_VALID_MS = 10_000;
const MOST_SPOT_TOPICS = 10;

/** First link: description, addresses, the login, the messages that subscribe, and the answers to them. */
export class BybitStreamCore extends bybitRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), this.describeData());
  }

  describeData(): Dict {
    return {
      has: {
        ...supports(`
          ws cancelOrderWs createOrderWs editOrderWs unWatchMyTrades unWatchOHLCV unWatchOHLCVForSymbols
          unWatchOrderBook unWatchOrderBookForSymbols unWatchOrders unWatchPositions unWatchTicker
          unWatchTickers unWatchTrades unWatchTradesForSymbols watchBalance watchBidsAsks watchLiquidations
          watchMyTrades watchOHLCV watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols watchOrders
          watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs fetchBalanceWs fetchOpenOrdersWs fetchOrderWs fetchTradesWs
          watchLiquidationsForSymbols watchMyLiquidations watchMyLiquidationsForSymbols`),
      },
      urls: streamUrls('bybit.com'),
      streaming: { keepAlive: 18_000 },
      options: {
        watchTicker: { name: 'tickers' },
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
        watchMyTrades: { filterExecTypes: ['Trade', 'AdlTrade', 'BustTrade', 'Settle'] },
      },
    };
  }

  /** Public streams have an address for each category; only classic accounts keep USDC contracts on their own. */
  async getUrlByMarketType(symbol?: Str, isPrivate = false, methodName = '', params: Dict = {}) {
    const market = this.marketOrNull(symbol);
    const { ws } = this.urls.api;
    if (isPrivate) {
      const settle = market
        ? market.settle
        : (this.safeString2(params, 'settle', 'defaultSettle') ?? this.options.defaultSettle);
      const isUnified = await this.isAnyUnified();
      return this.implodeHostname(ws.private[settle === 'USDC' && !isUnified ? 'usdc' : 'contract']);
    }
    const type = market?.type ?? this.handleMarketTypeAndParams(methodName, undefined, params)[0];
    if (type !== 'swap' && type !== 'future') {
      return this.implodeHostname(ws.public[type === 'spot' ? 'spot' : 'option']);
    }
    const [subType] = this.handleSubTypeAndParams(methodName, market, params, 'linear');
    return this.implodeHostname(ws.public[subType === 'inverse' ? 'inverse' : 'linear']);
  }

  /** Without those that only choose the address. */
  cleanParams(params: Dict): Dict {
    return this.omit(params, 'type', 'subType', 'settle', 'defaultSettle', 'unifiedMargin');
  }

  watchTopics(url: string, topics: Topic[], params: Dict) {
    const perMessage = url.includes('spot') ? MOST_SPOT_TOPICS : undefined;
    const build = (added: Topic[], id: string | number) => topicMessage('subscribe', added, id, params);
    return this.subscribeTopics(url, topics, build, { perMessage });
  }

  unWatchTopics(feeds: Ending[], params: Dict, where?: (topic: HeldTopic) => boolean) {
    return this.unsubscribeTopics(feeds, (topics, id) => topicMessage('unsubscribe', topics, id, params), {
      where,
    });
  }

  /** Only a new subscription brings a snapshot, and that needs the end of the old one. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    client.send(topicMessage('unsubscribe', [topic], this.nextRequestId()));
  }

  authenticate(url: string, params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(url, () => {
      const expires = String(this.milliseconds() + LOGIN_VALID_MS);
      const signature = this.signatureOf(`GET/realtime${expires}`);
      return { op: 'auth', args: [this.apiKey, expires, signature], ...params };
    });
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    if (message.success === true || this.safeString(message, 'retCode') === '0') {
      this.answerRequest(client, 'authenticated');
    } else {
      this.failRequest(client, 'authenticated', new AuthenticationError(`${this.id} ${this.json(message)}`));
    }
  }

  /** The yes to a subscription, an unsubscription or an order. */
  handleAnswer(client: StreamClient, message: Dict) {
    this.answerRequest(client, requestIdOf(message), message);
  }

  /** Tells whether the frame is a refusal. The answer to a login is known by its kind, any other by its id. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    if (message.type === 'COMMAND_RESP' && this.handleNamedTopics(client, message)) return true;
    const error = this.errorOf(message);
    if (error === undefined) return false;
    const isLogin = message.op === 'auth' || message.request?.op === 'auth' || message.type === 'AUTH_RESP';
    const subject = isLogin ? 'authenticated' : requestIdOf(message);
    if (error.message.includes('already subscribed')) this.answerAlreadySubscribed(client, subject);
    else this.failRequest(client, subject, error);
    return true;
  }

  /** The connection for options answers without an id: it names the topics. Tells whether any of them failed. */
  private handleNamedTopics(client: StreamClient, message: Dict): boolean {
    const { data } = message;
    const failed: string[] = this.safeList(data, 'failTopics', []);
    for (const name of failed) this.failRequest(client, name, message);
    for (const name of this.safeList(data, 'successTopics', [])) this.confirmUnsubscription(client, name);
    return failed.length > 0;
  }

  private errorOf(message: Dict): BaseError | undefined {
    const code = String(message.code ?? message.ret_code ?? message.retCode ?? 0);
    if (code !== '0') {
      const broad = this.safeString2(message, 'retMsg', 'ret_msg');
      // Here this code tells of too many sessions; over REST it is about the key.
      const exact = { ...this.exceptions.exact, 10003: RateLimitExceeded };
      const tables = { ...this.exceptions, exact };
      const text = `${this.id} ${this.json(message)}`;
      return this.matchedError(text, { broad, exact: code }, ExchangeError, tables);
    }
    if (message.success !== false) return undefined;
    const reason = message.ret_msg ?? this.json(message);
    return message.request?.op === 'auth'
      ? new AuthenticationError(`Authentication failed: ${reason}`)
      : new ExchangeError(`${this.id} ${reason}`);
  }

  override ping() {
    return { req_id: this.nextRequestId(), op: 'ping' };
  }

  /** A spot market and a contract may have the same id: the connection tells which is meant. */
  protected marketOn(client: StreamClient, id: Str) {
    return this.safeMarket(id, undefined, undefined, client.url.includes('spot') ? 'spot' : 'contract');
  }
}

function topicMessage(op: string, topics: Topic[], id: string | number, params: Dict = {}) {
  return { op, args: topics.map(({ name }) => name), ...params, req_id: id };
}

const requestIdOf = (message: Dict): Str => message.req_id || message.reqId || undefined;
