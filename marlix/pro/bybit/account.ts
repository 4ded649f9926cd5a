/*
 * Follows the user's orders, own trades, positions and balances over Bybit's private connections.
 * A watch method finds the address for its market type, and `watchPrivate` logs in there before it
 * subscribes; for orders, balances and ordinary trades the kind of address also decides the topic
 * names. The handle methods unwrap and parse the frames and keep the result under the key that the
 * watch method waits on. Positions also get a REST snapshot as their source. A topic cannot be
 * ended for one symbol, so the unwatch methods refuse one.
 */
import { ExchangeError, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Str, Strings, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BybitStreamBooks } from './books.ts';

/** The topics of each kind of private address. */
const privateTopics = {
  spot: { orders: ['order', 'stopOrder'], myTrades: ['ticketInfo'], balance: ['outboundAccountInfo'] },
  unified: { orders: ['order'], myTrades: ['execution'], balance: ['wallet'] },
  usdc: { orders: ['user.openapi.perp.order'], myTrades: ['user.openapi.perp.trade'], balance: [] },
};

/**
 * An `ExchangeError` means that the exchange answered and said no. A network failure is not one,
 * and `positionsSnapshot` treats the two differently.
 */
const isRefusal = (error: unknown) => error instanceof ExchangeError;

/** Orders, own trades, positions and balances. Each topic tells of all markets. */
export class BybitStreamAccount extends BybitStreamBooks {
  /**
   * The address alone decides. 'spot' is looked for first, and whatever matches neither test
   * counts as 'usdc'.
   */
  getPrivateType(url: string): keyof typeof privateTopics {
    return url.includes('spot') ? 'spot' : url.includes('v5/private') ? 'unified' : 'usdc';
  }

  private async watchPrivate(url: string, feeds: Feed[], names: string[], params: Dict) {
    await this.authenticate(url);
    // Each feed is paired with each name: one feed of spot orders gives two topics, 'order' and
    // 'stopOrder', which both serve the same watcher.
    const topics = feeds.flatMap((feed) => names.map((name) => ({ ...feed, name })));
    return this.watchTopics(url, topics, params);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, async (feeds) => {
      // The symbol only helps to choose the address; it does not narrow the subscription.
      const url = await this.getUrlByMarketType(symbol, true, 'watchOrders', params);
      return this.watchPrivate(url, feeds, privateTopics[this.getPrivateType(url)].orders, params);
    });
  }

  override async unWatchOrders(symbol?: Str, params: Dict = {}): Promise<unknown> {
    if (symbol) throw this.endsOnlyAll('unWatchOrders', 'orders');
    return this.unWatchTopics(this.feedsOf('orders'), params);
  }

  handleOrder(client: StreamClient, message: Dict) {
    const orders = this.entriesOfFrame(message).map((raw) => this.parseOrder(raw));
    this.keepRecords(client, 'orders', orders.filter(hasSymbol));
  }

  /** With `executionFast` the trades come sooner, and tell less. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [isFast, rest] = this.handleOptionAndParams(params, 'watchMyTrades', 'executionFast', false);
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, async (feeds) => {
      const url = await this.getUrlByMarketType(symbol, true, 'watchMyTrades', rest);
      // The fast topic has one name for all kinds of address, so the table is not asked.
      const names = isFast ? ['execution.fast'] : privateTopics[this.getPrivateType(url)].myTrades;
      return this.watchPrivate(url, feeds, names, rest);
    });
  }

  override async unWatchMyTrades(symbol?: Str, params: Dict = {}): Promise<unknown> {
    if (symbol) throw this.endsOnlyAll('unWatchMyTrades', 'my trades');
    // The flag is taken out so that it is not sent. It is not needed to find the feeds, as fast
    // and ordinary trades share the key 'myTrades'.
    return this.unWatchTopics(this.feedsOf('myTrades'), this.omit(params, 'executionFast'));
  }

  /** Payments of funding, for instance, are executions too. */
  handleMyTrades(client: StreamClient, message: Dict) {
    const wantedTypes: string[] = this.handleOption('watchMyTrades', 'filterExecTypes', []);
    // An empty list drops the record. If 'Trade' is the only wanted type, a record with another
    // `execType` goes, while those of 'ticketInfo' pass unfiltered. Fast executions are counted as
    // 'Trade' without looking at their type, so they too need 'Trade' among the wanted ones.
    const trades = this.entriesOfFrame(message).flatMap((raw) => {
      if (message.topic === 'ticketInfo') return this.parseWsTrade(raw);
      const type = message.topic === 'execution.fast' ? 'Trade' : raw.execType;
      return wantedTypes.includes(type) ? this.parseTrade(raw) : [];
    });
    this.keepRecords(client, 'myTrades', trades.filter(hasSymbol));
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The first symbol chooses the address for all of them.
    const url = await this.getUrlByMarketType(symbols?.[0], true, 'watchPositions', params);
    await this.authenticate(url);
    const subscribe = (feeds: Feed[]) => this.watchPrivate(url, feeds, ['position'], params);
    const namesOption = symbols?.some((symbol) => this.market(symbol).option) ?? false;
    const source = this.positionsSnapshot(url, namesOption);
    return this.watchKeptPositions('positions', symbols, since, limit, subscribe, source);
  }

  /**
   * Not everybody may see options, and their list may be out while the others come: then those count, and the options
   * that are held stay. Only who names an option hears of the outage.
   */
  private positionsSnapshot(url: string, namesOption: boolean) {
    // `loadOptions` sets this and `covers` reads it, so `covers` gives the right answer only after
    // `load` has finished. Once false, options are not covered, and those held are not taken for
    // closed.
    let tellsOptions = true;
    const load = (terms: Dict) => this.fetchPositions(undefined, terms);
    // There may be more of them than stand on a page.
    const askForOptions = () => load({ type: 'option', paginate: true, maxRetries: 0 });
    const loadOptions = () =>
      this.askAgain(1, askForOptions, isRefusal).catch((error) => {
        // A refusal yields an empty list even for those who name an option. Any other failure is
        // thrown to them, and is an empty list to the rest.
        if (namesOption && !isRefusal(error)) throw error;
        tellsOptions = false;
        return [];
      });
    // Linear and inverse contracts need a request each. If the filter's settle currency is USDT, a
    // linear contract settled in USDC is not covered, and its absence from the answer says nothing
    // about it.
    const contracts = ['linear', 'inverse'].map((subType) => ({ type: 'swap', subType }));
    return {
      url,
      piece: namesOption ? 'option' : undefined,
      // The three lists are fetched at once. A failure of the linear or inverse one fails the
      // whole snapshot, unlike that of the options.
      load: async () => (await Promise.all([...contracts.map(load), loadOptions()])).flat(),
      // Of the linear contracts the exchange lists those of one settle currency at a time.
      covers: ({ option, inverse, settle }: Market) =>
        option ? tellsOptions : inverse || settle === this.settlementFilter({}).settleCoin,
    };
  }

  override async unWatchPositions(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    // An empty list counts as no symbols and ends the feeds.
    if (symbols?.length) throw this.endsOnlyAll('unWatchPositions', 'positions');
    return this.unWatchTopics(this.feedsOf('positions'), params);
  }

  handlePositions(client: StreamClient, message: Dict) {
    const positions = this.entriesOfFrame(message).map((raw) => this.parsePosition(raw));
    this.keepPositions(client, 'positions', positions);
  }

  /** The parameters `type` and `subType` choose among the user's accounts. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, afterType] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    this.checkAccountType('watchBalance', type, 'trading', 'unified', 'contract');
    const [subType, rest] = this.handleSubTypeAndParams('watchBalance', undefined, afterType);
    const url = await this.getUrlByMarketType(undefined, true, 'watchBalance', rest);
    const names = privateTopics[this.getPrivateType(url)].balance;
    // The USDC address has no topic for balances. Without this test there would be nothing to
    // subscribe to and the caller would wait in vain.
    if (names.length === 0) {
      throw new NotSupported(`${this.id} watchBalance() is not supported for the USDC account`);
    }
    // The key must match the one `handleBalance` forms from the frame, where an `accountType` of
    // 'UNIFIED' becomes 'balance/unified'.
    return this.watchKeptBalance(`balance/${await this.accountOf(type, subType)}`, (feeds) =>
      this.watchPrivate(url, feeds, names, rest),
    );
  }

  private async accountOf(type: string, subType: Str): Promise<string> {
    const [hasUnifiedMargin, isUnifiedAccount] = await this.isUnifiedEnabled();
    // This comes before the test for spot, so on a unified account spot balances are awaited under
    // 'unified' as well. Only inverse contracts that are kept apart lead to 'contract'.
    if (isUnifiedAccount) return subType === 'inverse' && this.keepsInverseApart() ? 'contract' : 'unified';
    if (type === 'spot') return 'spot';
    // Without a unified account, linear contracts are under 'unified' if unified margin is on; all
    // else that is not spot is under 'contract'.
    return hasUnifiedMargin && subType === 'linear' ? 'unified' : 'contract';
  }

  handleBalance(client: StreamClient, message: Dict) {
    const isWallet = message.topic !== 'outboundAccountInfo';
    const items = this.safeRecords(message, 'data');
    // Several items of a frame may belong to one account, so their coins are gathered here first.
    const balances = new Map<string, Dict>();
    for (const item of items) {
      const account = isWallet ? this.safeStringLower(item, 'accountType') : 'spot';
      // A wallet item that names no account type has no key to be kept under.
      if (!account) continue;
      const info = isWallet ? items : items.flatMap((each) => this.safeRecords(each, 'B'));
      const balance = balances.get(account) ?? { info, timestamp: this.safeInteger(message, 'ts') };
      balances.set(account, balance);
      // Wallet items list their coins in `coin`, spot items in `B`. The loop over the absent list
      // does nothing, so both forms pass through the same code.
      for (const coin of this.safeRecords(item, 'coin')) this.addTradingCoin(balance, coin);
      for (const { a, f, l } of this.safeRecords(item, 'B')) {
        this.addBalanceEntry(balance, this.safeCurrencyCode(a), { free: f, used: l });
      }
    }
    // Keeping comes after the loop, so each account is stored once per frame, with all its coins.
    for (const [account, balance] of balances) this.keepBalance(client, `balance/${account}`, balance);
  }

  /** The USDC interface wraps its lists once more. */
  private entriesOfFrame(message: Dict): Dict[] {
    return this.isArray(message.data)
      ? this.recordsOf(message.data)
      : this.safeRecords(message.data, 'result');
  }

  /**
   * The error is returned and not thrown, which leaves a visible `throw` in each calling method.
   */
  private endsOnlyAll(methodName: string, records: string): NotSupported {
    return new NotSupported(
      `${this.id} ${methodName}() does not support a symbol parameter, you must unwatch all ${records}`,
    );
  }
}

/**
 * Drops orders and trades whose market could not be determined, before they reach the store.
 */
const hasSymbol = ({ symbol }: Order | Trade) => symbol !== undefined;
