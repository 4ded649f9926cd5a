import {
  BadSymbol,
  ExchangeError,
  InvalidAddress,
  NotSupported,
  NullResponse,
  type ErrorClass,
} from '../../errors.ts';
import type {
  ADLRank,
  BorrowRate,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  FundingRate,
  Int,
  IsolatedBorrowRate,
  Leverage,
  LeverageTier,
  MarginLoan,
  MarginMode,
  Num,
  OHLCV,
  OpenInterest,
  Order,
  OrderBook,
  Position,
  Str,
  Strings,
  Ticker,
  TradingFee,
} from '../../records.ts';
import { DestinationsLink } from './destinations.ts';

const candleAdvice =
  'If you want to build OHLCV candles from trade executions data, visit marlix/examples/ and see "build-ohlcv-bars" file';

/** Operations that are built on other operations of the exchange. */
export class EmulationLink extends DestinationsLink {
  /** `percentage` is the change in percent: 1.5 is 1.5 %. */
  async fetchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    this.requireOffer('fetchTickers', 'fetchTicker()');
    const known = await this.loadedSymbol(symbol);
    const tickers = await this.fetchTickers([known], params);
    return this.entryOf(tickers, known, `fetchTickers() could not find a ticker for ${known}`);
  }

  async fetchTickerWs(symbol: string, params: Dict = {}): Promise<Ticker> {
    this.requireOffer('fetchTickersWs', 'fetchTickerWs()');
    const tickers = await this.fetchTickersWs([symbol], params);
    const known = this.symbol(symbol);
    return this.entryOf(tickers, known, `fetchTickerWs() could not find a ticker for ${known}`);
  }

  async fetchMarkPrice(symbol: string, params: Dict = {}): Promise<Ticker> {
    this.requireOffer('fetchMarkPrices', 'fetchMarkPrices()');
    const known = await this.loadedSymbol(symbol);
    const tickers = await this.fetchMarkPrices([known], params);
    return this.entryOf(tickers, known, `fetchMarkPrices() could not find a ticker for ${known}`);
  }

  async fetchPositionADLRank(symbol: string, params: Dict = {}): Promise<ADLRank> {
    this.requireOffer('fetchPositionsADLRank', 'fetchPositionsADLRank()');
    const known = await this.loadedSymbol(symbol);
    const ranks = await this.fetchPositionsADLRank([known], params);
    return this.entryOf(ranks, 0, `fetchPositionsADLRank() could not find a rank for ${known}`);
  }

  /** Rates are fractions: 0.0001 is 0.01 %. */
  async fetchFundingRate(symbol: string, params: Dict = {}): Promise<FundingRate> {
    this.requireOffer('fetchFundingRates', 'fetchFundingRate ()');
    const known = await this.loadedContract(symbol, 'fetchFundingRate');
    const rates = await this.fetchFundingRates([known], params);
    return this.entryOf(rates, known, `fetchFundingRate () returned no data for ${known}`);
  }

  async fetchFundingInterval(symbol: string, params: Dict = {}): Promise<FundingRate> {
    this.requireOffer('fetchFundingIntervals', 'fetchFundingInterval()');
    const known = await this.loadedContract(symbol, 'fetchFundingInterval');
    const rates = await this.fetchFundingIntervals([known], params);
    return this.entryOf(rates, known, `fetchFundingInterval() returned no data for ${known}`);
  }

  async fetchMarketLeverageTiers(symbol: string, params: Dict = {}): Promise<LeverageTier[]> {
    this.requireOffer('fetchLeverageTiers', 'fetchMarketLeverageTiers()');
    const known = await this.loadedContract(symbol, 'fetchMarketLeverageTiers');
    return this.safeValue(await this.fetchLeverageTiers([known], params), known);
  }

  async fetchLeverage(symbol: string, params: Dict = {}): Promise<Leverage> {
    this.requireOffer('fetchLeverages', 'fetchLeverage()');
    const known = await this.loadedSymbol(symbol);
    return this.safeValue(await this.fetchLeverages([known], params), known);
  }

  async fetchMarginMode(symbol: string, params: Dict = {}): Promise<MarginMode> {
    this.requireOffer('fetchMarginModes', 'fetchMarginMode()');
    const known = await this.loadedSymbol(symbol);
    return this.safeValue(await this.fetchMarginModes([known], params), known);
  }

  async fetchOpenInterest(symbol: string, params: Dict = {}): Promise<OpenInterest> {
    this.requireOffer('fetchOpenInterests', 'fetchOpenInterest()');
    const known = await this.loadedSymbol(symbol);
    return this.safeValue(await this.fetchOpenInterests([known], params), known);
  }

  /** A fee is an amount of its currency, unless `percentage` is true. */
  async fetchDepositWithdrawFee(code: string, params: Dict = {}): Promise<DepositWithdrawFee> {
    this.requireOffer('fetchDepositWithdrawFees', 'fetchDepositWithdrawFee()');
    return this.safeValue(await this.fetchDepositWithdrawFees([code], params), code);
  }

  /** `maker` and `taker` are fractions: 0.001 is 0.1 %. */
  async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    this.requireOffer('fetchTradingFees', 'fetchTradingFee()');
    return this.safeValue(await this.fetchTradingFees(params), symbol);
  }

  /** A rate is a fraction for one `period`, which is in milliseconds. */
  async fetchCrossBorrowRate(code: string, params: Dict = {}): Promise<BorrowRate> {
    await this.loadMarkets();
    this.requireOffer('fetchCrossBorrowRates', 'fetchCrossBorrowRate()');
    const rates = await this.fetchCrossBorrowRates(params);
    const text = `fetchCrossBorrowRate() could not find the borrow rate for currency code ${code}`;
    return this.entryOf(rates, code, text, ExchangeError);
  }

  /** A rate is a fraction for one `period`, which is in milliseconds. */
  async fetchIsolatedBorrowRate(symbol: string, params: Dict = {}): Promise<IsolatedBorrowRate> {
    await this.loadMarkets();
    this.requireOffer('fetchIsolatedBorrowRates', 'fetchIsolatedBorrowRate()');
    const rates = await this.fetchIsolatedBorrowRates(params);
    const text = `fetchIsolatedBorrowRate() could not find the borrow rate for market symbol ${symbol}`;
    return this.entryOf(rates, symbol, text, ExchangeError);
  }

  /**
   * The parameter `network` ("ERC20", "TRC20" ...) chooses the chain; an address of another one is never returned. A
   * deposit needs the `tag` too, if there is one.
   */
  async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const [network, query] = this.handleNetworkCodeAndParams(params);
    if (this.offers('fetchDepositAddresses')) {
      const addresses = await this.fetchDepositAddresses([code], params);
      const text = `fetchDepositAddress() could not find a deposit address for ${code}, make sure you have created a corresponding deposit address in your wallet on the exchange website`;
      return this.pickDepositAddress([this.entryOf(addresses, code, text, InvalidAddress)], code, network);
    }
    this.requireOffer('fetchDepositAddressesByNetwork', 'fetchDepositAddress()');
    return this.pickDepositAddress(await this.fetchDepositAddressesByNetwork(code, query), code, network);
  }

  /** `part` is "free", "used" or "total". */
  async fetchPartialBalance(part: string, params: Dict = {}): Promise<{ [code: string]: Num }> {
    return this.safeValue(await this.fetchBalance(params), part);
  }

  async fetchFreeBalance(params: Dict = {}): Promise<{ [code: string]: Num }> {
    return this.fetchPartialBalance('free', params);
  }

  async fetchUsedBalance(params: Dict = {}): Promise<{ [code: string]: Num }> {
    return this.fetchPartialBalance('used', params);
  }

  async fetchTotalBalance(params: Dict = {}): Promise<{ [code: string]: Num }> {
    return this.fetchPartialBalance('total', params);
  }

  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`. Parameters, where the exchange has them: `until`, `paginate`, `price` ("mark", "index").
   */
  async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    const advice = this.offers('fetchTrades') ? `. ${candleAdvice}` : '';
    throw new NotSupported(`${this.id} fetchOHLCV() is not supported yet${advice}`);
  }

  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`.
   */
  async fetchOHLCVWs(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    const advice = this.offers('fetchTradesWs') ? `. ${candleAdvice}` : '';
    throw new NotSupported(
      `${this.id} fetchOHLCVWs() is not supported yet. Try using fetchOHLCV instead.${advice}`,
    );
  }

  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`.
   */
  async fetchMarkOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    this.requireOffer('fetchMarkOHLCV', 'fetchMarkOHLCV ()');
    return this.fetchOHLCV(symbol, timeframe, since, limit, { price: 'mark', ...params });
  }

  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`.
   */
  async fetchIndexOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    this.requireOffer('fetchIndexOHLCV', 'fetchIndexOHLCV ()');
    return this.fetchOHLCV(symbol, timeframe, since, limit, { price: 'index', ...params });
  }

  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`.
   */
  async fetchPremiumIndexOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    this.requireOffer('fetchPremiumIndexOHLCV', 'fetchPremiumIndexOHLCV ()');
    return this.fetchOHLCV(symbol, timeframe, since, limit, { price: 'premiumIndex', ...params });
  }

  /** The book with one level per price. */
  async fetchL2OrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    const book = await this.fetchOrderBook(symbol, limit, params);
    return {
      ...book,
      asks: this.sortBy(this.aggregate(book.asks), 0),
      bids: this.sortBy(this.aggregate(book.bids), 0, true),
    };
  }

  async fetchRestOrderBookSafe(
    symbol: string,
    limit?: Int,
    params: Dict = {},
  ): Promise<OrderBook | undefined> {
    const attempts = this.handleOption('watchOrderBook', 'maxRetries', 3);
    for (let attempt = 1; attempt <= attempts; attempt += 1) {
      try {
        return await this.fetchOrderBook(symbol, limit, params);
      } catch (error) {
        if (attempt === attempts) throw error;
      }
    }
    return undefined;
  }

  /**
   * `since` is in epoch milliseconds. Where the exchange keeps trigger orders apart, the parameter `trigger: true`
   * means those.
   */
  async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    this.requireOffer('fetchOrders', 'fetchOpenOrders()');
    return this.filterBy(await this.fetchOrders(symbol, since, limit, params), 'status', 'open');
  }

  /**
   * Filled orders; some exchanges count canceled ones too. `since` is in epoch milliseconds. Parameters, where the
   * exchange has them: `until` (likewise), `paginate`.
   */
  async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    this.requireOffer('fetchOrders', 'fetchClosedOrders()');
    return this.filterBy(await this.fetchOrders(symbol, since, limit, params), 'status', 'closed');
  }

  async fetchOpenOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    this.requireOffer('fetchOrdersWs', 'fetchOpenOrdersWs()');
    return this.filterBy(await this.fetchOrdersWs(symbol, since, limit, params), 'status', 'open');
  }

  async fetchClosedOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    this.requireOffer('fetchOrdersWs', 'fetchClosedOrdersWs()');
    return this.filterBy(await this.fetchOrdersWs(symbol, since, limit, params), 'status', 'closed');
  }

  /** Usually "open", "closed" (filled), "canceled", "expired" or "rejected". */
  async fetchOrderStatus(id: string, symbol?: Str, params: Dict = {}): Promise<Str> {
    return (await this.fetchOrder(id, symbol, params)).status;
  }

  async fetchUnifiedOrder(order: Dict, params: Dict = {}): Promise<Order> {
    return this.fetchOrder(this.safeString(order, 'id')!, this.safeString(order, 'symbol'), params);
  }

  async cancelUnifiedOrder(order: Dict, params: Dict = {}): Promise<Order> {
    return this.cancelOrder(this.safeString(order, 'id')!, this.safeString(order, 'symbol'), params);
  }

  async fetchOrderWithClientOrderId(clientOrderId: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    return this.fetchOrder('', symbol, { ...params, clientOrderId });
  }

  async cancelOrderWithClientOrderId(clientOrderId: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    return this.cancelOrder('', symbol, { ...params, clientOrderId });
  }

  async cancelOrdersWithClientOrderIds(
    clientOrderIds: string[],
    symbol?: Str,
    params: Dict = {},
  ): Promise<Order[]> {
    return this.cancelOrders([], symbol, { ...params, clientOrderIds });
  }

  async watchFundingRatesForSymbols(
    symbols: string[],
    params: Dict = {},
  ): Promise<{ [symbol: string]: FundingRate }> {
    return this.watchFundingRates(symbols, params);
  }

  async watchPositionForSymbols(
    symbols?: Strings,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Position[]> {
    return this.watchPositions(symbols, since, limit, params);
  }

  /** @deprecated Use `fetchCrossBorrowRate` or `fetchIsolatedBorrowRate`. */
  async fetchBorrowRate(code: string, amount?: Num, params: Dict = {}): Promise<BorrowRate> {
    throw this.retired('fetchBorrowRate', 'fetchCrossBorrowRate or fetchIsolatedBorrowRate');
  }

  /** @deprecated Use `borrowCrossMargin` or `borrowIsolatedMargin`. */
  async borrowMargin(code: string, amount: number, symbol?: Str, params: Dict = {}): Promise<MarginLoan> {
    throw this.retired('borrowMargin', 'borrowCrossMargin or borrowIsolatedMargin');
  }

  /** @deprecated Use `repayCrossMargin` or `repayIsolatedMargin`. */
  async repayMargin(code: string, amount: number, symbol?: Str, params: Dict = {}): Promise<MarginLoan> {
    throw this.retired('repayMargin', 'repayCrossMargin or repayIsolatedMargin');
  }

  /** `amount` is in the currency `code`. General retry settings never repeat it. */
  async borrowCrossMargin(code: string, amount: number, params: Dict = {}): Promise<MarginLoan> {
    throw new NotSupported(`${this.id} borrowCrossMargin is not support yet`);
  }

  /** `amount` is in the currency `code`. General retry settings never repeat it. */
  async repayCrossMargin(code: string, amount: number, params: Dict = {}): Promise<MarginLoan> {
    throw new NotSupported(`${this.id} repayCrossMargin is not support yet`);
  }

  /** `amount` is in the currency `code`. General retry settings never repeat it. */
  async borrowIsolatedMargin(
    symbol: string,
    code: string,
    amount: number,
    params: Dict = {},
  ): Promise<MarginLoan> {
    throw new NotSupported(`${this.id} borrowIsolatedMargin is not support yet`);
  }

  /** `amount` is in the currency `code`. General retry settings never repeat it. */
  async repayIsolatedMargin(
    symbol: string,
    code: string,
    amount: number,
    params: Dict = {},
  ): Promise<MarginLoan> {
    throw new NotSupported(`${this.id} repayIsolatedMargin is not support yet`);
  }

  private retired(operation: string, successors: string): NotSupported {
    return new NotSupported(`${this.id} ${operation} is deprecated, please use ${successors} instead`);
  }

  protected requireOffer(operation: string, refused: string): void {
    if (!this.offers(operation)) throw new NotSupported(`${this.id} ${refused} is not supported yet`);
  }

  private async loadedSymbol(symbol: string): Promise<string> {
    await this.loadMarkets();
    return this.market(symbol).symbol;
  }

  private async loadedContract(symbol: string, operation: string): Promise<string> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) throw new BadSymbol(`${this.id} ${operation}() supports contract markets only`);
    return market.symbol;
  }

  private entryOf<Entry>(
    entries: { [key: string]: Entry } | Entry[],
    key: string | number,
    textWhenMissing: string,
    ErrorType: ErrorClass = NullResponse,
  ): Entry {
    const entry = this.safeValue(entries, key);
    if (entry === undefined) throw new ErrorType(`${this.id} ${textWhenMissing}`);
    return entry;
  }
}
