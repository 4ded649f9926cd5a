import { ArgumentsRequired, BadRequest, BadSymbol, OrderNotFound } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import { KrakenMarketData } from './marketData.ts';

const orderStatuses = {
  pending: 'open',
  open: 'open',
  pending_new: 'open',
  new: 'open',
  partially_filled: 'open',
  filled: 'closed',
  closed: 'closed',
  canceled: 'canceled',
  expired: 'expired',
};

const orderTypes = {
  'take-profit': 'market',
  'stop-loss': 'market',
  'stop-loss-limit': 'limit',
  'take-profit-limit': 'limit',
  'trailing-stop-limit': 'limit',
};

/** How many records come at once. */
const PAGE_SIZE = 50;

/** Where the answers of these lists hold their records, and these their time. */
const histories = {
  fetchClosedOrders: ['closed', 'opentm'],
  fetchLedger: ['ledger', 'time'],
  fetchMyTrades: ['trades', 'time'],
} as const;

/** Trailing orders have a distance in the place of a price, such as "+5%" or "-10". */
const isPrice = /^[\d.]+$/;

/** Reads orders and trades. */
export class KrakenOrderQueries extends KrakenMarketData {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const clientOrderId = this.safeString2(params, 'clientOrderId', 'cl_ord_id');
    const query = this.omit(params, 'clientOrderId', 'cl_ord_id');
    if (!id && clientOrderId !== undefined) return this.fetchOrderByClientId(clientOrderId, query);
    const request = { trades: true, txid: id || undefined };
    const { result } = await this.privatePostQueryOrders({ ...request, ...query });
    const foundId = id || Object.keys(result ?? {})[0] || '';
    const raw = this.safeDict(result, foundId);
    if (raw === undefined) {
      throw new OrderNotFound(`${this.id} fetchOrder() could not find order id ${id}`);
    }
    return this.parseOrder({ id: foundId, ...raw });
  }

  /** Only the lists know client ids. A closed order may share its own with older ones. */
  private async fetchOrderByClientId(clientOrderId: string, params: Dict): Promise<Order> {
    const query = { trades: true, clientOrderId, ...params };
    const [open] = await this.fetchOpenOrders(undefined, undefined, undefined, query);
    const order = open ?? (await this.fetchClosedOrders(undefined, undefined, undefined, query)).at(-1);
    if (order !== undefined) return order;
    throw new OrderNotFound(`${this.id} fetchOrder() could not find the client order id ${clientOrderId}`);
  }

  async fetchOrdersByIds(ids: string[], symbol?: Str, params: Dict = {}): Promise<Order[]> {
    await this.loadMarkets();
    const request = { trades: true, txid: ids.join(',') };
    const { result } = await this.privatePostQueryOrders({ ...request, ...params });
    return this.parseOrders(result);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [{ start }] = this.rangeInSeconds(since, {});
    const { result } = await this.privatePostOpenOrders({ start, ...this.withOwnReference(params) });
    return this.parseOrders(result?.open, this.marketOrNull(symbol), since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const closetime = this.valueIsDefined(since) ? 'open' : undefined;
    return this.listFrom(
      'fetchClosedOrders',
      since,
      (market && limit) ?? 1,
      { closetime, ...this.withOwnReference(params) },
      (request) => this.privatePostClosedOrders(request),
      (orders) => this.parseOrders(orders, market, since),
    );
  }

  /**
   * The newest records come first, a page at a time; closed orders are those of all markets. Those from a start on begin
   * on the last page; newer ones follow until there are as many as wanted, or `paginationCalls` pages were read.
   */
  protected async listFrom<Entry>(
    method: keyof typeof histories,
    since: Int,
    wanted: number,
    params: Dict,
    ask: (request: Dict) => Promise<Dict>,
    parse: (records: Dict) => Entry[],
  ): Promise<Entry[]> {
    const [key, timeKey] = histories[method];
    const [calls, rest] = this.handleOptionAndParams(params, method, 'paginationCalls', 10);
    const [range, query] = this.rangeInSeconds(since, rest);
    const { result } = await ask({ ...range, ...query });
    const newest: Dict = this.safeDict(result, key, {});
    // A caller who names a place turns the pages himself.
    const isOnePage = ['ofs', ...this.listPlaces].some((place) => query[place] !== undefined);
    if (range.start === undefined || isOnePage) return parse(newest);
    // New records would move the pages. Closed orders may stand in the order of their closing, where no id bounds them.
    const end = method === 'fetchClosedOrders' ? range.end : this.latestOf(newest, timeKey)?.id;
    const request = { ...range, ...query, end };
    let records: Dict = {};
    let count = this.safeInteger(result, 'count', 0);
    for (let call = 1, read = 0; count - read > PAGE_SIZE; call++) {
      const older = await ask({ ...request, ofs: count - read - PAGE_SIZE });
      const present = this.safeInteger(older.result, 'count', count);
      // Moved all the same, by an order that has closed meanwhile: the page is asked for again.
      if (present === count) {
        read += PAGE_SIZE;
        records = { ...records, ...this.safeDict(older.result, key) };
      }
      count = present;
      const found = parse(records);
      const isLast = call >= calls && count - read > PAGE_SIZE;
      if (found.length >= (isLast ? 1 : wanted)) return found;
      if (!isLast) continue;
      // A list leaves out what happened exactly at its start.
      const last = (this.latestOf(records, timeKey)?.time ?? since! + 1) - 1;
      throw new BadRequest(
        `${this.id} ${method}() has read up to ${this.iso8601(last)} and found nothing: go on with that time as since, or raise paginationCalls (${calls})`,
      );
    }
    return parse({ ...records, ...newest });
  }

  private latestOf(records: Dict, timeKey: string): { id: string; time: number } | undefined {
    const times = Object.entries(records).map(([id, raw]) => ({
      id,
      time: this.safeTimestamp(raw, timeKey, 0),
    }));
    return this.sortBy(times, 'time', true)[0];
  }

  private withOwnReference(params: Dict): Dict {
    const { clientOrderId, ...query } = params;
    return clientOrderId === undefined ? query : { cl_ord_id: clientOrderId, ...query };
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const trades: (string | Dict)[] | undefined = this.safeList(params, 'trades');
    if (trades === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchOrderTrades() requires a unified order structure in the params argument or a 'trades' param (an array of trade id strings)`,
      );
    }
    await this.loadMarkets();
    const ids = trades.map((trade) => (typeof trade === 'string' ? trade : trade.id));
    const batchSize: number = this.handleOption('fetchOrderTrades', 'batchSize', 20);
    const found: Dict[] = [];
    for (let start = 0; start < ids.length; start += batchSize) {
      const txid = ids.slice(start, start + batchSize).join(',');
      const response = await this.privatePostQueryTrades({ txid });
      found.push(...this.addKeyInArrayItems(this.safeDict(response, 'result', {}), 'id'));
    }
    return this.parseTrades(found, this.marketOrNull(symbol), since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const read = (query: Dict) =>
      this.listFrom(
        'fetchMyTrades',
        since,
        (market && limit) ?? 1,
        query,
        (request) => this.privatePostTradesHistory(request),
        (trades) => this.parseTrades(this.addKeyInArrayItems(trades, 'id'), market, since),
      );
    const query = { pair: market?.id, ...params };
    try {
      return await read(query);
    } catch (error) {
      // The history does not know the pair: then those of the market are picked out of all.
      if (error instanceof BadSymbol && query.pair !== params.pair) return read(params);
      throw error;
    }
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [{ start }] = this.rangeInSeconds(since, {});
    const request = { pair: market.id, since: start, count: limit };
    const { result } = await this.publicGetTrades({ ...request, ...params });
    const rows = this.safeList(result, market.id, []).filter(this.isArray);
    // The newest trade carries the position from which the next call can go on.
    rows.at(-1)?.push(this.safeString(result, 'last'));
    return this.parseTrades(rows, market, since, limit);
  }

  /**
   * Reads an order of the account, or the answer to one just placed, which mostly describes it in words. With
   * `usingCost` these name what is spent, not the amount.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const { usingCost = false, ...info } = raw;
    const description = this.safeDict(raw, 'descr', {});
    const words = wordsOf(this.safeString(description, 'order') ?? this.safeString(raw, 'descr'));
    const ownType = this.safeString(description, 'ordertype', words.type);
    const ofMarket = this.marketOfPair(this.safeString(description, 'pair', words.pair), market);
    const [txid] = [raw.txid].flat();
    const id = this.safeStringN({ ...raw, txid }, ['id', 'txid', 'order_id']);
    const flags = this.safeString(raw, 'oflags', '');
    const fee = ofMarket && this.safeString(raw, 'fee');
    const { price, takeProfitPrice, stopLossPrice } = this.pricesOfOrder(raw, description, words, ownType);
    const isInWords = ownType === 'stop loss' || ownType === 'take profit';
    const typeInWords = price === undefined ? 'market' : 'limit';
    return this.safeOrder(
      {
        info,
        id,
        clientOrderId: this.ownReference(raw, 'userref'),
        timestamp: this.safeTimestamp(raw, 'opentm'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: ofMarket?.symbol,
        type: isInWords ? typeInWords : this.parseOrderType(ownType),
        postOnly: raw.amend_id === undefined ? flags.includes('post') : undefined,
        reduceOnly: this.safeBool2(raw, 'reduceOnly', 'reduce_only'),
        side: this.safeString(description, 'type', words.side),
        price,
        triggerPrice: words.triggerPrice,
        takeProfitPrice,
        stopLossPrice,
        cost: usingCost ? words.size : undefined,
        amount: this.safeString(raw, 'vol', usingCost ? undefined : words.size),
        filled: this.safeString(raw, 'vol_exec'),
        ...(flags.includes('viqc') && this.amountsByCost(raw)),
        average: this.safeString(raw, 'price'),
        fee: fee && { cost: fee, rate: undefined, currency: ofMarket.quote },
        trades: this.safeList(raw, 'trades', []).map((trade: unknown) =>
          typeof trade === 'string'
            ? this.safeTrade({ id: trade, order: id, symbol: ofMarket?.symbol, info: trade })
            : trade,
        ),
      },
      ofMarket,
    );
  }

  /**
   * Of an order that names what it spends, `vol` is money. By one page of the exchange `vol_exec` is money too, by
   * another it counts coins: it is what it lies nearer to.
   */
  private amountsByCost(raw: Dict): Dict {
    const cost = this.safeString(raw, 'cost');
    const volume = this.safeString(raw, 'vol_exec');
    const bought = Precise.stringDiv(cost, this.safeString(raw, 'price'));
    const [fromCost, fromBought] = [cost, bought].map((size) =>
      Precise.stringAbs(Precise.stringSub(volume, size)),
    );
    return { amount: undefined, cost, filled: Precise.stringLt(fromCost, fromBought) ? bought : volume };
  }

  /** Where others have their price, orders that wait for one have their trigger; the price comes second. */
  private pricesOfOrder(raw: Dict, description: Dict, words: Words, type = '') {
    const waits = /^(take-profit|stop-loss)/.test(type);
    const [first, second] = [this.safeString(description, 'price'), this.safeString(description, 'price2')];
    const trigger = waits ? first : words.triggerPrice;
    const ofRecord = [this.safeString(raw, 'limitprice'), this.safeString(raw, 'price')];
    const candidates = waits ? [second] : [first ?? words.price, ...ofRecord, second];
    return {
      price: candidates.find((text) => text && isPrice.test(text) && this.omitZero(text)),
      ...this.exitPrices(type, trigger),
    };
  }

  /** What an order of this type waits for. */
  protected exitPrices(type: string, trigger: Str): { takeProfitPrice: Str; stopLossPrice: Str } {
    return {
      takeProfitPrice: type.startsWith('take') ? trigger : undefined,
      stopLossPrice: type.startsWith('stop') ? trigger : undefined,
    };
  }

  /** The caller's id, or his number for the order, which is 0 where he gave none. */
  protected ownReference(raw: Dict, numberKey: string): Str {
    return this.safeText(raw, 'cl_ord_id') ?? this.omitZero(this.safeString(raw, numberKey));
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  /** Reads a public trade, a trade of the account, one that was pushed, or only the id of one. */
  override parseTrade(raw: any, market?: Market): Trade {
    if (typeof raw === 'string') return this.finishTrade({ id: raw, info: raw }, market);
    if (Array.isArray(raw)) return this.finishTrade(this.readPublicTrade(raw), market);
    if (raw.ordertxid === undefined) return this.finishTrade(this.readPushedTrade(raw), market);
    const ofMarket = this.marketOfPair(this.safeString(raw, 'pair'), market);
    return this.finishTrade(this.readOwnTrade(raw, ofMarket), ofMarket);
  }

  private finishTrade(trade: Dict, market?: Market): Trade {
    const { info } = trade;
    const isMaker = this.safeBool(info, 'maker');
    const timestamp = trade.timestamp ?? this.parse8601(trade.datetime);
    return this.safeTrade(
      {
        order: undefined,
        type: undefined,
        side: undefined,
        ...trade,
        symbol: market?.symbol ?? trade.symbol,
        timestamp,
        datetime: trade.datetime ?? this.iso8601(timestamp),
        takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
        cost: this.safeString(info, 'cost'),
      },
      market,
    );
  }

  private readPublicTrade(raw: unknown[]): Dict {
    return {
      id: raw.length > 6 ? this.safeString(raw, 6) : undefined,
      timestamp: this.safeTimestamp(raw, 2),
      type: this.safeString(raw, 4) === 'l' ? 'limit' : 'market',
      side: this.safeString(raw, 3) === 's' ? 'sell' : 'buy',
      price: this.safeString(raw, 0),
      amount: this.safeString(raw, 1),
      info: raw,
    };
  }

  private readOwnTrade(raw: Dict, market?: Market): Dict {
    const fee = this.safeString(raw, 'fee');
    return {
      id: this.safeString2(raw, 'id', 'postxid'),
      order: this.safeString(raw, 'ordertxid'),
      timestamp: this.safeTimestamp(raw, 'time'),
      type: this.safeString(raw, 'ordertype'),
      side: this.safeString(raw, 'type'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'vol'),
      fee: fee && { cost: fee, currency: market?.quote },
      info: raw,
    };
  }

  private readPushedTrade(raw: Dict): Dict {
    return {
      id: this.safeString(raw, 'trade_id'),
      symbol: this.safeString(raw, 'symbol'),
      datetime: this.safeString(raw, 'timestamp'),
      type: this.safeString(raw, 'ord_type'),
      side: this.safeString(raw, 'side'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'qty'),
      info: raw,
    };
  }
}

interface Words {
  side?: Str;
  /** The amount, or what is spent. */
  size?: Str;
  pair?: Str;
  type?: Str;
  price?: Str;
  triggerPrice?: Str;
}

/** Takes "buy 1 XBTUSD @ limit 100" or "sell 1 XBTUSD @ stop loss 100 -> limit 99" apart. */
function wordsOf(text: Str): Words {
  if (!text) return {};
  const [side, size, pair, , kind, second, third, , , last] = text.split(' ');
  if (kind === 'limit') return { side, size, pair, type: kind, price: second };
  if (kind === 'market' || kind === undefined) return { side, size, pair, type: kind };
  const type = `${kind} ${second}`;
  const isTrigger = type === 'stop loss' || type === 'take profit';
  return { side, size, pair, type, ...(isTrigger && { triggerPrice: third, price: last }) };
}
