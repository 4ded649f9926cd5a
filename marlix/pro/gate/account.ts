/*
 * Streams the private side of a Gate account and files it in the stores that the watch methods
 * read. A watch call is first turned into a route, whose URL picks the connection, and
 * `subscribePrivate` then builds and signs the subscription. The handlers know no route, only the
 * client that a frame came in on, so for balances and positions they work out the account's name
 * from its URL. The watch methods use the same `accountAt`, and the two sides meet only while they
 * agree on that name.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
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
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { GateStreamBooks } from './books.ts';

const contractPrefixes = { swap: 'futures', future: 'futures', option: 'options' };
/**
 * Margin uses the channels of spot. The contract types stand apart above so that positions and
 * liquidations can be checked against them alone.
 */
const prefixes = { spot: 'spot', margin: 'spot', ...contractPrefixes };

/** The modes of an account that holds both sides of a contract at once. */
const hedgedSides = { dual_long: 'long', dual_short: 'short' };

const ALL = '!all';

/** Where a private call goes, and the params that are left for its message. */
interface Route {
  type: string;
  isInverse: boolean;
  url: string;
  params: Dict;
}

/**
 * Orders, own trades, balances, positions and own liquidations. Each subscription is signed by itself, and all but
 * those of spot name the `uid`. Where no symbol chooses the account, the parameters `type` and `subType` do.
 */
export class GateStreamAccount extends GateStreamBooks {
  private routeOf(methodName: string, market: Market | undefined, params: Dict): Route {
    const [given, ofType] = this.handleMarketTypeAndParams(methodName, market, params);
    const [subType, rest] = this.handleSubTypeAndParams(methodName, market, ofType);
    // The type of a known market wins over the one given in the params or options.
    const named = market?.type ?? given;
    // Spot holds no positions, so a spot type, which may be just the default, is read as swap for
    // this one method.
    const type = named === 'spot' && methodName === 'watchPositions' ? 'swap' : named;
    // A contract market decides for itself, and one that is not linear counts as inverse. For a
    // spot market, or with no market, `subType` decides.
    const isInverse = market?.contract ? !market.linear : subType === 'inverse';
    return { type, isInverse, url: this.getUrlByMarketType(type, isInverse), params: rest };
  }

  /** The name under which the balance and the positions of an address are kept: "spot", "swap", "swap-btc" ... */
  private accountAt(url: string): string {
    const { type, settleId } = this.productAt(url);
    // Balances settled in BTC get a name of their own; under plain "swap" they would share a store
    // with those settled in another currency.
    return settleId === 'btc' ? `${type}-btc` : type;
  }

  private subscribePrivate({ type, url, params }: Route, word: string, feeds: Feed[], entry?: string) {
    const channel = `${this.getSupportedMapping(type, prefixes)}.${word}`;
    this.checkRequiredCredentials();
    if (type !== 'spot' && !this.uid) throw new ArgumentsRequired(`${this.id} requires uid to subscribe`);
    // The place in the list matters: the uid comes first, then the entry. Swap orders send [uid,
    // "BTC_USDT"], spot orders ["BTC_USDT"], and a spot balance an empty list.
    const payload = [type === 'spot' ? undefined : this.uid, entry].filter((text) => text !== undefined);
    // The time comes from the caller because it is part of the signed text, which also holds the
    // channel and the event. A signature made for another time or channel would not match the
    // message.
    const signed = (time: number) => {
      const SIGN = this.hmac(`channel=${channel}&event=subscribe&time=${time}`, this.secret!, this.sha512);
      return { auth: { method: 'api_key', KEY: this.apiKey, SIGN } };
    };
    const named = feeds.map((feed) => ({ ...feed, payload }));
    return this.subscribe(url, channel, named, params, signed);
  }

  private subscribeOwn(methodName: string, word: string, feeds: Feed[], params: Dict) {
    const { market } = feeds[0]!;
    // With no symbol there is no market, and the entry becomes `!all`.
    return this.subscribePrivate(this.routeOf(methodName, market, params), word, feeds, market?.id ?? ALL);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.subscribeOwn('watchOrders', 'orders', feeds, params),
    );
  }

  handleOrder(client: StreamClient, message: Dict) {
    const orders = this.resultsOf(message).map((raw) => this.parseWsOrder(raw));
    this.keepRecords(client, 'orders', orders);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const order = this.parseOrder(raw, market);
    // These events mean the order still stands, so they overwrite whatever status was parsed. A
    // finished order keeps its parsed status, and only without one does the rest decide: "0" left
    // is closed, "3" left is canceled.
    if (raw.event === 'put' || raw.event === 'update') order.status = 'open';
    if (raw.event === 'finish') {
      order.status ??= Precise.stringEq(this.safeString(raw, 'left'), '0') ? 'closed' : 'canceled';
    }
    return order;
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.subscribeOwn('watchMyTrades', 'usertrades', feeds, params),
    );
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'myTrades', this.parseTrades(this.resultsOf(message)));
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const route = this.routeOf('watchBalance', undefined, params);
    return this.watchKeptBalance(`balance/${this.accountAt(route.url)}`, (feeds) =>
      this.subscribePrivate(route, 'balances', feeds),
    );
  }

  handleBalance(client: StreamClient, message: Dict) {
    const { settleId } = this.productAt(client.url);
    const balance: Dict = {};
    for (const raw of this.resultsOf(message)) {
      // An entry that names no currency is taken to be in the one that the connection's contracts
      // are settled in.
      const code = this.safeCurrencyCode(this.safeText(raw, 'currency') ?? settleId);
      if (code === undefined) continue;
      balance.timestamp = this.safeInteger2(raw, 'time_ms', 'timestamp_ms');
      balance[code] = {
        used: this.safeString(raw, 'freeze'),
        free: this.safeString(raw, 'available'),
        total: this.safeString2(raw, 'total', 'balance'),
      };
    }
    // Checked before `info` is added, which would make the dictionary look filled. If no entry
    // gave a currency code, the kept balance is not touched.
    if (this.isEmpty(balance)) return;
    this.keepBalance(client, `balance/${this.accountAt(client.url)}`, { ...balance, info: message.result });
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const route = this.routeOf('watchPositions', this.getMarketFromSymbols(symbols), params);
    const { type, url } = route;
    // The result is not used: the call is made to refuse a type, such as margin, that has no
    // contract channel.
    this.getSupportedMapping(type, contractPrefixes);
    // All contracts are subscribed, whichever symbols were asked for; `watchKeptPositions` gets
    // the symbols to choose from them.
    const subscribe = (feeds: Feed[]) => this.subscribePrivate(route, 'positions', feeds, ALL);
    const source = { url, load: () => this.loadPositionsSnapshot(url) };
    return this.watchKeptPositions(
      `positions/${this.accountAt(url)}`,
      symbols,
      since,
      limit,
      subscribe,
      source,
    );
  }

  private async loadPositionsSnapshot(url: string): Promise<Position[]> {
    const { type, settleId } = this.productAt(url);
    // Options are listed all together, whatever they are settled in.
    const positions = await this.fetchPositions(undefined, {
      type,
      ...(type !== 'option' && { settle: settleId }),
    });
    return positions.filter(({ symbol, contracts }) => {
      const market = this.markets![symbol];
      // Empty positions are left out, and so are those whose market streams on another URL, such
      // as options of another settlement in the common list. A symbol with no known market is
      // kept.
      return Number(contracts) > 0 && (market === undefined || this.getUrlByMarket(market) === url);
    });
  }

  handlePositions(client: StreamClient, message: Dict) {
    const account = this.accountAt(client.url);
    for (const raw of this.resultsOf(message)) {
      const position = this.parsePosition(raw);
      const isOpen = (held: Position) => held.symbol === position.symbol && held.contracts;
      // An emptied position has no side; left without one, it closes all that is open in its symbol.
      position.side ??= this.safeString(hedgedSides, raw.mode);
      // With nothing open in the symbol there is nothing to close, so a position still without a
      // side is entered as long.
      if (!this.positions?.[account]?.some(isOpen)) position.side ??= 'long';
      // An entry without a mode counts as one-way unless the account is a swap one, where both
      // sides may be held at once.
      const isOneWay = raw.mode === 'single' || (raw.mode === undefined && !account.startsWith('swap'));
      // Kept one by one, because `isOneWay` can differ from entry to entry.
      this.keepPositions(client, `positions/${account}`, [position], { isOneWay });
    }
  }

  override async watchMyLiquidationsForSymbols(
    symbols?: Strings,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const methodName = 'watchMyLiquidationsForSymbols';
    return this.watchRecords<Liquidation>('myLiquidations', symbols, since, limit, (feeds) => {
      this.marketSymbols(symbols, undefined, true, true);
      const { market } = feeds[0]!;
      const route = this.routeOf(methodName, market, params);
      // Futures can be followed without a symbol, through `!all`. Options with no symbol are
      // refused unless the route is inverse.
      if (
        this.getSupportedMapping(route.type, contractPrefixes) !== 'futures' &&
        !market &&
        !route.isInverse
      ) {
        throw new BadRequest(
          `${this.id} ${methodName}() does not support listening to all symbols, you must call watchMyLiquidations() instead for each symbol you wish to watch.`,
        );
      }
      // The subscription carries a single contract, taken from the first feed, so further symbols
      // would be subscribed under the wrong id.
      if (feeds.length > 1) {
        throw new BadRequest(
          `${this.id} ${methodName}() only allows one symbol at a time. To listen to several symbols call ${methodName}() several times.`,
        );
      }
      return this.subscribePrivate(route, 'liquidates', feeds, market?.id ?? ALL);
    });
  }

  handleLiquidation(client: StreamClient, message: Dict) {
    const liquidations = this.resultsOf(message).map((raw) => this.parseWsLiquidation(raw));
    this.keepRecords(client, 'myLiquidations', liquidations);
  }

  parseWsLiquidation(raw: Dict, market?: Market): Liquidation {
    const own = this.safeMarket(this.safeString(raw, 'contract'), market, '_', 'contract');
    // Sizes can be negative for a short: size "-10" with "-4" left gives "-6", and so 6 contracts.
    // A missing `left` counts as "0", which makes the whole size liquidated.
    const filled = Precise.stringSub(this.safeString(raw, 'size'), this.safeString(raw, 'left', '0'));
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      contracts: Precise.stringAbs(filled),
      price: this.safeString(raw, 'fill_price'),
      timestamp: this.safeInteger(raw, 'time_ms'),
    };
    return this.safeLiquidation(liquidation, own);
  }
}
