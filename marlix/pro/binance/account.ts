import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  Liquidation,
  Market,
  Order,
  Position,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import type { Feed, Stream } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import {
  balanceStream,
  loadBalance,
  loadOpenPositions,
  orderWithFees,
  parseBalanceEvent,
  parseOrderEvent,
  parsePositionEntry,
  positionsOfEvent,
} from '../../protocols/streams/letteredEvents.ts';
import { BinanceStreamUserData, type UserAccount } from './userData.ts';

/** The status of a conditional order whose own order went to the book, where nothing is filled yet. */
const TRIGGERED = 'TRIGGERED';

type OwnList = 'orders' | 'myTrades' | 'myLiquidations';

/**
 * Balances, orders, own trades, positions and own liquidations. `params.type` ("spot", "margin", "future",
 * "delivery"), `subType`, `marginMode` and `portfolioMargin` choose the account.
 */
export class BinanceStreamAccount extends BinanceStreamUserData {
  /**
   * Holds only the currencies that have changed, unless the option `watchBalance.fetchBalanceSnapshot` is on. An
   * isolated margin account is named by `params.symbol`.
   */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const account = this.accountOf('watchBalance', undefined, params);
    const url = await this.openUserData(account);
    const subscribe = (feeds: Feed[]) => this.watchAccount(url, account, feeds);
    const load = () => this.loadBalanceSnapshot(url, account);
    return this.watchKeptBalance(balanceStream(account.name), subscribe, { url, load });
  }

  private async loadBalanceSnapshot(url: string, account: UserAccount): Promise<Dict> {
    const { isolated } = account;
    if (!isolated) return loadBalance(this, url, snapshotParams(account));
    const params = { type: 'margin', marginMode: 'isolated', symbols: [isolated.symbol] };
    return this.safeDict(await loadBalance(this, url, params), isolated.symbol, {});
  }

  handleBalance(client: StreamClient, message: Dict, account: string) {
    // Nothing tells whether it is of cross or of isolated margin.
    if (account === 'movedMargin') return;
    // The futures tell their balances by "ACCOUNT_UPDATE": under portfolio margin, the other events are of margin.
    const isOfMargin = message.e !== 'ACCOUNT_UPDATE' && client.url.startsWith(this.urls.api.ws.papi);
    const name = isOfMargin ? 'margin' : account;
    const update = parseBalanceEvent(this, message);
    if (message.e === 'balanceUpdate') {
      const code = this.safeCurrencyCode(this.safeString(message, 'a'));
      const held = this.heldFunds(client, name, code);
      const free = Precise.stringAdd(this.safeString(held, 'free'), this.safeString(message, 'd'));
      if (code === undefined || free === undefined) return;
      update[code] = { free, used: held!.used };
    }
    this.keepBalance(client, balanceStream(name), update);
  }

  /** What a change is added to. Only a snapshot shows that there was nothing of a currency. */
  private heldFunds(client: StreamClient, name: string, code: Str): Dict | undefined {
    if (code === undefined) return undefined;
    const isComplete = client.snapshots.get(balanceStream(name))?.result.isSettled;
    return (
      this.safeDict(this.safeDict(this.balance, name), code) ??
      (isComplete ? { free: 0, used: 0 } : undefined)
    );
  }

  handleAcountUpdate(client: StreamClient, message: Dict, account: string) {
    this.handleBalance(client, message, account);
    this.handlePositions(client, message, account);
  }

  override watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchList<Order>('watchOrders', 'orders', symbol ? [symbol] : [], since, limit, params);
  }

  override watchOrdersForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchList<Order>('watchOrders', 'orders', symbols, since, limit, params);
  }

  override watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchList<Trade>('watchMyTrades', 'myTrades', symbol ? [symbol] : [], since, limit, params);
  }

  override watchMyLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchMyLiquidationsForSymbols(symbol ? [symbol] : [], since, limit, params);
  }

  override watchMyLiquidationsForSymbols(symbols: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    const operation = 'watchMyLiquidationsForSymbols';
    return this.watchList<Liquidation>(operation, 'myLiquidations', symbols, since, limit, params);
  }

  private async watchList<Item>(
    methodName: string,
    kind: OwnList,
    symbols: Strings,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Item[]> {
    await this.loadMarkets();
    const market = this.firstOfAlike(symbols);
    const chosen =
      kind === 'myLiquidations'
        ? this.futuresAccountOf(methodName, market, params)
        : this.accountOf(methodName, market, params);
    const { isolated } = chosen;
    if (isolated && (symbols?.length ?? 0) > 1) {
      throw new BadRequest(`${this.id} ${methodName}() takes one symbol at a time in isolated margin mode`);
    }
    const account = await this.accountOfOrders(chosen);
    const wanted = isolated && account !== chosen ? [isolated.symbol] : symbols;
    return this.watchRecords<Item>(listStream(kind, account.name), wanted, since, limit, async (feeds) =>
      this.watchAccount(await this.openUserData(account), account, feeds),
    );
  }

  /** For what only contracts have: the linear account, unless the market or the parameters name the inverse one. */
  private futuresAccountOf(methodName: string, market: Market | undefined, params: Dict): UserAccount {
    if (market?.spot) throw new BadRequest(`${this.id} ${methodName} is not supported for spot symbols`);
    const type = this.getMarketType(methodName, market, params);
    return this.accountOf(methodName, market, params, type === 'spot' || type === 'margin' ? 'future' : type);
  }

  /** The futures wrap the order, in "ao" or "o"; on spot the event is the order, and "o" its type. */
  handleOrderUpdate(client: StreamClient, message: Dict, account: string) {
    const raw = this.safeDict2(message, 'ao', 'o', message);
    if (raw.s === undefined) return;
    const fill = this.handleMyTrade(client, raw, account);
    this.handleOrder(client, this.parseWsOrder(raw), account, fill);
    this.handleMyLiquidation(client, raw, account);
  }

  /** Only this event tells of a strategy. Others name one, too, but it is not what they are about. */
  handleStrategyUpdate(client: StreamClient, { so }: Dict, account: string) {
    if (so?.s !== undefined) this.handleOrder(client, this.parseWsStrategy(so), account);
  }

  /** Gives the fill, if the event tells of one. */
  handleMyTrade(client: StreamClient, raw: Dict, account: string): Trade | undefined {
    if (raw.x !== 'TRADE') return undefined;
    const fill = this.parseWsTrade(raw);
    this.keepRecords(client, listStream('myTrades', account), [fill]);
    return fill;
  }

  handleOrder(client: StreamClient, order: Order, account: string, fill?: Trade) {
    this.keepRecords(client, listStream('orders', account), [orderWithFees(this, order, fill)]);
  }

  handleMyLiquidation(client: StreamClient, raw: Dict, account: string) {
    if (raw.o !== 'LIQUIDATION') return;
    this.keepRecords(client, listStream('myLiquidations', account), [this.parseWsLiquidation(raw)]);
  }

  override parseWsOrder(raw: Dict): Order {
    // A conditional order has finished once the order that it placed has ended, filled or not.
    const isCut = raw.X === 'FINISHED' && Precise.stringLt(raw.aq, raw.q);
    // Of these, the stop price means nothing. Under portfolio margin, plain orders have one, too.
    const hasNoStop = /^(LIMIT|MARKET|TRAILING_STOP_MARKET)$/.test(raw.ot ?? raw.o);
    const order = parseOrderEvent(this, raw, this.marketOfOrder(raw), {
      type: this.parseOrderTypeByMarket(this.safeStringLower(raw, 'o'), 'ps' in raw ? 'contract' : 'spot'),
      status: isCut ? 'canceled' : this.parseOrderStatus(this.safeString(raw, 'X')),
      ...(hasNoStop && { triggerPrice: undefined }),
      ...(raw.o === 'LIMIT_MAKER' && { postOnly: true }),
    });
    return raw.X === TRIGGERED ? this.withoutFill(order) : order;
  }

  /** Portfolio margin has letters of its own for a conditional order, and does not tell what was filled. */
  parseWsStrategy(raw: Dict): Order {
    const { si: i, st: o, os: X, T: O, ut: T } = raw;
    const order = this.parseWsOrder({ ps: 'BOTH', ...raw, i, o, X, O, T });
    return { ...this.withoutFill(order), info: raw };
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(this.marketSymbols(symbols, undefined, true, false, true));
    const account = this.futuresAccountOf('watchPositions', market, params);
    const url = await this.openUserData(account);
    const subscribe = (feeds: Feed[]) => this.watchAccount(url, account, feeds);
    const load = () => loadOpenPositions(this, url, snapshotParams(account));
    return this.watchKeptPositions(`positions/${account.name}`, symbols, since, limit, subscribe, {
      url,
      load,
    });
  }

  handlePositions(client: StreamClient, message: Dict, account: string) {
    const positions = positionsOfEvent(this, message, (raw) => this.parseWsPosition(raw));
    this.keepPositions(client, `positions/${account}`, positions);
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    return parsePositionEntry(this, raw, market);
  }
}

const isOfFutures = (account: string) => account === 'future' || account === 'delivery';

/** Spot and margin accounts share a connection, but do not wake each other's watchers. */
const listStream = <Kind extends OwnList>(kind: Kind, account: string): Stream<Kind> =>
  isOfFutures(account) ? kind : `${kind}/${account}`;

/** The REST interface knows the side of the futures by the sub-type, which outranks the type. */
function snapshotParams({ type, isPortfolio }: UserAccount): Dict {
  const subType = type === 'delivery' ? 'inverse' : 'linear';
  return isOfFutures(type)
    ? { type, subType, portfolioMargin: isPortfolio }
    : { type, portfolioMargin: false };
}
