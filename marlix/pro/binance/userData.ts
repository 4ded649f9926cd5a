import { ArgumentsRequired, AuthenticationError, ExchangeError, NetworkError } from '../../base/errors.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { RequestId } from '../../base/ws/topicTable.ts';
import { balanceStream } from '../../protocols/streams/letteredEvents.ts';
import { BinanceStreamMarketData } from './marketData.ts';

/** Whose events a call wants. */
export interface UserAccount {
  /** "spot", "margin", "movedMargin", "future" or "delivery". */
  type: string;
  /** The type, except that each market has an isolated account of its own: "isolated/BTC/USDT". */
  name: string;
  isolated?: Market;
  isPortfolio: boolean;
  /** The parameters that are left. */
  query: Dict;
}

/** How a listen key is made and prolonged; any other type takes those of spot. */
const keyEndpoints = {
  papi: ['papiPostListenKey', 'papiPutListenKey'],
  future: ['fapiPrivatePostListenKey', 'fapiPrivatePutListenKey'],
  delivery: ['dapiPrivatePostListenKey', 'dapiPrivatePutListenKey'],
  movedMargin: ['sapiV2PostMarginListenKey', 'sapiV2PutMarginListenKey'],
} as const;
const spotKeyEndpoints = ['publicPostUserDataStream', 'publicPutUserDataStream'] as const;

/** These prolong the one key of the account; all others must be told which. */
const soleKeys = new Set(['papi', 'future', 'delivery']);

/** Portfolio margin sends the events of both sides on one connection, and may name the side. */
const businessUnits = { UM: 'future', CM: 'delivery' };

const RENEWAL_LEAD_MS = 60_000;

/** The refusal of a token: the exchange has moved the account to a listen key. */
const MOVED_ACCOUNT = /"code":\s*-3086\b/;

// A connection notes among its subscriptions which accounts it carries, with their subscription ids where they have
// any; which ids have ended; and which account a request is to subscribe.
const ACCOUNT = 'account:';
const ENDED = 'ended:';
const ASKED = 'asked:';

/**
 * Makes an account's events flow. Spot and margin accounts subscribe to them on the connection for requests; futures
 * accounts have a connection each, whose address holds a listen key.
 */
export class BinanceStreamUserData extends BinanceStreamMarketData {
  /** The account that the orders of such a call would go to. */
  protected accountOf(
    methodName: string,
    market: Market | undefined,
    params: Dict,
    given?: string,
  ): UserAccount {
    const isOnMargin = market?.spot && this.options.defaultType === 'margin';
    const chosen =
      given ?? this.getMarketType(methodName, market, isOnMargin ? { type: 'margin', ...params } : params);
    if (market) this.checkTypeOfMarket(methodName, market, chosen === 'margin' ? 'spot' : chosen);
    const [isPortfolio, others] = this.handlePortfolioMargin(methodName, params);
    const [marginMode, { symbol, ...rest }] = this.handleMarginModeAndParams(methodName, others);
    const type = chosen === 'spot' && marginMode !== undefined ? 'margin' : chosen;
    const account = { type, name: type, isPortfolio, query: this.withoutRouting(rest) };
    if (type !== 'margin' || marginMode !== 'isolated') return account;
    const isolated = market ?? this.marketOrNull(symbol);
    if (isolated) return { ...account, name: `isolated/${isolated.symbol}`, isolated };
    throw new ArgumentsRequired(
      `${this.id} ensureUserDataStreamWsSubscribeListenToken() requires a symbol argument for isolated margin mode`,
    );
  }

  /** Reads `type`, `subType`, `marginMode` with `symbol`, and `portfolioMargin`. */
  async authenticate(params: Dict = {}): Promise<void> {
    await this.loadMarkets();
    await this.openUserData(await this.accountOfOrders(this.accountOf('authenticate', undefined, params)));
  }

  /**
   * The account as it tells its orders and trades. Margin accounts are moving to a listen key, which brings those of
   * cross and of all isolated margin together.
   */
  protected async accountOfOrders(account: UserAccount): Promise<UserAccount> {
    if (account.type !== 'margin') return account;
    if (!this.options.hasMovedMargin) {
      try {
        await this.openUserData(account);
        return account;
      } catch (error) {
        if (!MOVED_ACCOUNT.test(String(error))) throw error;
        this.options.hasMovedMargin = true;
      }
    }
    const query = this.omit(account.query, 'validity');
    return { ...account, type: 'movedMargin', name: 'movedMargin', isPortfolio: false, query };
  }

  /** Gives the address of the connection that brings the account's events. */
  protected async openUserData(account: UserAccount): Promise<string> {
    if (account.type === 'spot') return this.ensureUserDataStreamWsSubscribeSignature();
    if (account.type === 'margin') return this.ensureUserDataStreamWsSubscribeListenToken(account);
    return this.openKeyStream(account);
  }

  protected async openKeyStream(account: UserAccount): Promise<string> {
    const url = await this.listenKeyUrl(account);
    const client = this.client(url);
    this.markAccount(client, account.name);
    void client.connect();
    return url;
  }

  protected watchAccount(url: string, { name }: UserAccount, feeds: Feed[]) {
    const topics = feeds.map((feed) => ({ ...feed, name: topicName(name) }));
    return this.subscribeTopics(url, topics);
  }

  private async listenKeyUrl({ type, isPortfolio, query }: UserAccount): Promise<string> {
    const line = isPortfolio ? 'papi' : type;
    const [create, prolong] = keyEndpoints[line as keyof typeof keyEndpoints] ?? spotKeyEndpoints;
    // Named by its address, a key of the sandbox is never taken for a live one.
    const key = await this.streamKey(this.streamAddress(line), {
      obtain: async () => this.safeString(await this[create](query), 'listenKey'),
      renew: (listenKey) => this[prolong](soleKeys.has(line) ? query : { listenKey, ...query }),
      renewEveryMs: this.safeInteger(this.options, 'listenKeyRefreshRate', 1_200_000),
    });
    return this.getPrivateWsUrl(line, key);
  }

  async ensureUserDataStreamWsSubscribeSignature(): Promise<string> {
    const url = this.getApiWsUrl('spot');
    this.checkRequiredCredentials();
    const build = (id: RequestId) =>
      this.subscriptionRequest(url, id, 'spot', 'userDataStream.subscribe.signature', this.signParams());
    await this.loginOnce(url, build, 'spot');
    return url;
  }

  protected async ensureUserDataStreamWsSubscribeListenToken(account: UserAccount): Promise<string> {
    const url = this.getApiWsUrl('spot');
    const client = this.client(url);
    await (client.logins.get(account.name) ?? this.subscribeWithToken(client, account, account.name));
    return url;
  }

  /** Subscribes with a new token, and sees to it that the next one comes before that has run out. */
  private async subscribeWithToken(
    client: StreamClient,
    account: UserAccount,
    loginName: string,
  ): Promise<void> {
    const { name, isolated, query } = account;
    let expires: Int;
    const build = async (id: RequestId) => {
      const request = { symbol: isolated?.id, isIsolated: isolated && true, validity: query.validity };
      const response = await this.sapiPostUserListenToken(request);
      const listenToken = this.safeText(response, 'token');
      if (!listenToken) throw new AuthenticationError(`${this.id} got no token for its margin stream`);
      expires = this.safeInteger(response, 'expirationTime');
      const params = { listenToken: this.keepSecret(listenToken) };
      return this.subscriptionRequest(client.url, id, name, 'userDataStream.subscribe.listenToken', params);
    };
    await this.loginOnce(client.url, build, loginName);
    const login = client.logins.get(name);
    const isCurrent = () => !client.hasEnded && login !== undefined && client.logins.get(name) === login;
    if (!isCurrent()) return;
    this.runLater(
      this.timeToRenewal(expires),
      () => isCurrent() && void this.renewListenToken(client, account),
    );
  }

  private timeToRenewal(expires: Int): number {
    const longest = this.safeInteger(this.options, 'listenTokenRefreshRate', 82_800_000);
    const left = (expires ?? 0) - this.exchangeMilliseconds();
    return left > 0 ? Math.min(longest, Math.max(left - RENEWAL_LEAD_MS, left / 2)) : longest;
  }

  private async renewListenToken(client: StreamClient, account: UserAccount): Promise<void> {
    // Under a name of its own, so that calls need not wait for it.
    const loginName = `${account.name} renewal`;
    try {
      await this.subscribeWithToken(client, account, loginName);
    } catch (error) {
      // The next call finds the way to where the account has moved.
      const hasMoved = MOVED_ACCOUNT.test(String(error));
      const lost = new NetworkError(`${this.id} has moved the account to another stream`, { cause: error });
      this.endUserData(client, account.name, hasMoved ? lost : error);
    } finally {
      client.logins.delete(loginName);
    }
  }

  private subscriptionRequest(url: string, id: RequestId, name: string, method: string, params: Dict): Dict {
    const subscriptions = this.clients[url]?.subscriptions;
    if (subscriptions) subscriptions[ASKED + id] = name;
    return { id: String(id), method, params };
  }

  /** The yes to a subscription, an unsubscription or a request. That to an account's subscription must give it an id. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    const name: Str = client.subscriptions[ASKED + message.id];
    if (name !== undefined) {
      delete client.subscriptions[ASKED + message.id];
      const subscriptionId = this.safeInteger(message.result, 'subscriptionId');
      if (subscriptionId === undefined) return void this.failRequest(client, message.id, message);
      this.markAccount(client, name, subscriptionId);
    }
    this.answerRequest(client, message.id, message);
  }

  /** What an earlier subscription has told of the balance is out of date, unless it has run until now. */
  private markAccount(client: StreamClient, name: string, subscriptionId?: number): void {
    const { subscriptions } = client;
    if (subscriptions[ACCOUNT + name] === undefined) delete (this.balance as Dict)[name];
    markEnded(subscriptions, name);
    subscriptions[ACCOUNT + name] = subscriptionId ?? true;
  }

  /** The account that a frame names, else the first of its connection; none where its subscription has ended. */
  getAccountTypeFromSubscriptions({ subscriptions }: StreamClient, { subscriptionId, fs }: Dict): Str {
    const keys = Object.keys(subscriptions).filter((key) => key.startsWith(ACCOUNT));
    const named = keys.find((key) => subscriptions[key] === subscriptionId);
    if (named === undefined && subscriptions[ENDED + subscriptionId]) return undefined;
    return this.safeString(businessUnits, fs) ?? (named ?? keys[0])?.slice(ACCOUNT.length);
  }

  handleEventStreamTerminated(client: StreamClient, message: Dict, name: string) {
    this.endUserData(client, name, new ExchangeError(`${this.id} ${this.json(message)}`));
  }

  /** Its watchers get the error, and the next one subscribes again. Other accounts and requests go on. */
  private endUserData(client: StreamClient, name: string, error: unknown): void {
    const { subscriptions, topics } = client;
    if (client.hasEnded) return;
    markEnded(subscriptions, name);
    delete subscriptions[ACCOUNT + name];
    client.logins.delete(name);
    this.failSubscriptions(client, topics.subscribedAs(topicName(name)), error);
    this.forgetSnapshots((key) => key === balanceStream(name));
  }
}

const topicName = (account: string) => `userData:${account}`;

/** What still comes under the account's id so far is passed over. */
function markEnded(subscriptions: Dict, account: string): void {
  const subscriptionId = subscriptions[ACCOUNT + account];
  if (typeof subscriptionId === 'number') subscriptions[ENDED + subscriptionId] = true;
}
