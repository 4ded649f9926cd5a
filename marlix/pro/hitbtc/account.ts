import type { Dict, Int, Order, Str } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { HitbtcStreamMarketData } from './marketData.ts';

/** By market type, the word with which the methods of its account begin. */
const balanceAccounts = { spot: 'spot', swap: 'futures', future: 'futures' };
const orderAccounts = { ...balanceAccounts, margin: 'margin' };

/** Order reports and balances. `params.type` chooses the account; each has one subscription for all its markets. */
export class HitbtcStreamAccount extends HitbtcStreamMarketData {
  async subscribePrivate(method: string, feeds: Feed[], params: Dict) {
    await this.authenticate();
    const topics = feeds.map((feed) => ({ ...feed, name: method }));
    return this.subscribeTopics(this.urls.api.ws.private, topics, (_added, id) => ({ method, params, id }));
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('watchOrders', this.marketOrNull(symbol), params);
    const account: string = this.getSupportedMapping(type, orderAccounts);
    return this.watchRecords<Order>(`orders/${account}`, symbol, since, limit, (feeds) =>
      this.subscribePrivate(`${account}_subscribe`, feeds, query),
    );
  }

  /** The plural methods bring a list, the others one report. */
  handleOrder(client: StreamClient, { method, params }: Dict) {
    const orders = this.recordsOf([params].flat()).map((raw) => this.parseOrder(raw));
    this.keepRecords(client, `orders/${accountOf(method)}`, orders);
  }

  /** `params.mode` is "batches" by default. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    const account: string = this.getSupportedMapping(type, balanceAccounts);
    return this.watchKeptBalance(`balance/${account}`, (feeds) =>
      this.subscribePrivate(`${account}_balance_subscribe`, feeds, { mode: 'batches', ...query }),
    );
  }

  handleBalance(client: StreamClient, { method, params }: Dict) {
    if (Array.isArray(params))
      this.keepBalance(client, `balance/${accountOf(method)}`, this.parseBalance(params));
  }
}

const accountOf = (method: string) => method.slice(0, method.indexOf('_'));
