/*
 * Reads orders and trades back from the exchange. The lists of orders end in requestOrders, either
 * as one request with a fixed status or, when the params want pages, by way of fetchPagesByCursor.
 * Orders and fills hand on the cursor of their answer together with the raw records, before these
 * are parsed. Purchases and sales outside the order book are asked for by account, yet share
 * parseTrade with fills and public trades.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import { CoinbaseOrders, known } from './orders.ts';

/** Asking for orders and trades. */
export class CoinbaseOrderQueries extends CoinbaseOrders {
  /**
   * The symbol is optional and only helps the parsing; the request goes by id alone.
   */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.v3PrivateGetBrokerageOrdersHistoricalOrderId({ order_id: id, ...params });
    return this.parseFoundOrder(this.safeDict(response, 'order'), market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchPagesOrOne('fetchOrders', symbol, since, limit, params);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchPagesOrOne('fetchOpenOrders', symbol, since, limit, params, 'OPEN');
  }

  /**
   * This asks for filled orders only. Cancelled, expired and failed ones are not among them.
   */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchPagesOrOne('fetchClosedOrders', symbol, since, limit, params, 'FILLED');
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('CANCELLED', symbol, since, limit, params);
  }

  /**
   * The status serves the single request only. The paging helper gets the name of the method
   * instead, which is also the key of its rules in listRules.
   */
  private async fetchPagesOrOne(
    method: string,
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
    status?: string,
  ): Promise<Order[]> {
    await this.loadMarkets();
    return this.wantsPages(method, params)
      ? this.fetchPagesByCursor(method, symbol, since, limit, params)
      : this.requestOrders(status, symbol, since, limit, params);
  }

  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    return this.requestOrders(status, symbol, since, limit, params);
  }

  /**
   * Without a limit, 100 is both sent to the exchange and applied to the parsed list. An undefined
   * symbol leaves product_ids undefined, so no product is chosen.
   */
  private async requestOrders(
    status: Str,
    symbol: Str,
    since: Int,
    limit = 100,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The time limit is taken out of the params because the endpoint knows it as end_date. What
    // remains is spread last into the request and can replace the fields before it.
    const [until, query] = this.handleParamInteger(params, 'until');
    const response = await this.v3PrivateGetBrokerageOrdersHistoricalBatch({
      order_status: status,
      product_ids: market?.id,
      limit,
      start_date: this.iso8601(since),
      end_date: this.iso8601(until),
      ...query,
    });
    // An answer without orders becomes an empty list, so that the cursor and the parser still have
    // a list to work on.
    const orders = this.safeList(response, 'orders', []);
    this.withPageCursor(orders, 'cursor', this.safeString(response, 'cursor'));
    return this.parseOrders(orders, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPagesByCursor('fetchMyTrades', symbol, since, limit, params, 250);
    }
    const market = this.marketOrNull(symbol);
    const [until, query] = this.handleParamInteger(params, 'until');
    // Fills have other names for the time range than orders do, and here a missing limit stays
    // undefined.
    const response = await this.v3PrivateGetBrokerageOrdersHistoricalFills({
      product_ids: market?.id,
      limit,
      start_sequence_timestamp: this.iso8601(since),
      end_sequence_timestamp: this.iso8601(until),
      ...query,
    });
    const fills = this.safeList(response, 'fills', []);
    this.withPageCursor(fills, 'cursor', this.safeString(response, 'cursor'));
    return this.parseTrades(fills, market, since, limit);
  }

  /** What an account bought outside the order book; the symbol is not used. */
  async fetchMyBuys(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    const request = this.ofAccount(limit, params);
    await this.loadMarkets();
    const response = await this.v2PrivateGetAccountsAccountIdBuys(request);
    // No market is passed on, so parseTrade forms the symbol from the currencies of the record
    // itself.
    return this.parseTrades(this.safeList(response, 'data'), undefined, since, limit);
  }

  /** What an account sold outside the order book; the symbol is not used. */
  async fetchMySells(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    const request = this.ofAccount(limit, params);
    await this.loadMarkets();
    const response = await this.v2PrivateGetAccountsAccountIdSells(request);
    return this.parseTrades(this.safeList(response, 'data'), undefined, since, limit);
  }

  /**
   * Both spellings of the account id are left out of the spread, since prepareAccountRequest has
   * already been given the params that hold them.
   */
  private ofAccount(limit: Int, params: Dict): Dict {
    const request = this.prepareAccountRequest(limit, params);
    return { ...request, ...this.omit(params, 'account_id', 'accountId') };
  }

  /** Reads a fill, a public trade, or a purchase or sale outside the order book. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // Purchases and sales outside the order book hold these as records with an amount and a
    // currency. In a fill they are undefined, and the plain fields below are used instead.
    const [total, bought, subtotal, ownFee] = ['total', 'amount', 'subtotal', 'fee'].map((name) =>
      this.safeDict(raw, name),
    );
    const productId = this.safeString(raw, 'product_id');
    // With neither a product id nor a given market there is nothing to look up. The symbol then
    // comes from the two currencies: BTC bought for a total in USD gives BTC/USD.
    const tradeMarket = productId || market ? this.safeMarket(productId, market, '-') : undefined;
    const price = this.safeString(raw, 'price');
    const size = this.safeString(raw, 'size');
    const isInQuote = this.safeBool(raw, 'size_in_quote') === true;
    const cost = this.safeString(subtotal, 'amount') ?? (isInQuote ? size : undefined);
    // A size in quote currency is the cost, and the amount follows from the price: size 100 at
    // price 50 gives cost 100 and amount 2. Otherwise the size is the amount itself.
    const amount = this.safeString(bought, 'amount') ?? (isInQuote ? Precise.stringDiv(size, price) : size);
    const feeCost = this.safeString(ownFee, 'amount') ?? this.safeString(raw, 'commission');
    const datetime = this.safeStringN(raw, ['created_at', 'trade_time', 'time']);
    // Where no price is given, it is the cost divided by the amount: a subtotal of 90 for 3 coins
    // gives 30. A fee record names its own currency, while a commission is taken to be in the
    // quote currency of the market. The side is the resource, such as "buy", before the field
    // side; lower case does not hide an "unknown" text, because known() ignores case.
    return this.safeTrade(
      {
        info: raw,
        id: this.safeString2(raw, 'id', 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.parse8601(datetime),
        datetime,
        symbol: tradeMarket?.symbol ?? (bought && total && `${this.codeOf(bought)}/${this.codeOf(total)}`),
        type: undefined,
        side: known(this.safeStringLower2(raw, 'resource', 'side')),
        takerOrMaker: known(this.safeStringLower(raw, 'liquidity_indicator')),
        price: price ?? Precise.stringDiv(cost, amount),
        amount,
        cost,
        fee: feeCost && {
          cost: feeCost,
          currency: ownFee ? this.codeOf(ownFee) : tradeMarket?.quote,
        },
      },
      tradeMarket,
    );
  }
}
