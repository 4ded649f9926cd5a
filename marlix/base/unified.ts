import type {
  Account,
  ADLRank,
  AllGreeks,
  Balance,
  BorrowInterest,
  BorrowRate,
  BorrowRates,
  CancellationRequest,
  Conversion,
  Currencies,
  Currency,
  DepositAddress,
  DepositAddresses,
  DepositWithdrawFee,
  DepositWithdrawFees,
  Dict,
  EditOrderRequest,
  ExchangeStatus,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  FundingRates,
  Greeks,
  Int,
  IsolatedBorrowRate,
  IsolatedBorrowRates,
  LastPrice,
  LastPrices,
  LedgerEntry,
  Leverage,
  Leverages,
  LeverageTier,
  LeverageTiers,
  Liquidation,
  LongShortRatio,
  MarginMode,
  MarginModes,
  MarginModification,
  Market,
  Num,
  OHLCV,
  OpenInterest,
  OpenInterests,
  Option,
  OptionChain,
  Order,
  OrderBook,
  OrderBooks,
  OrderRequest,
  OrderSide,
  OrderType,
  Position,
  PositionMode,
  Settlement,
  Str,
  Strings,
  Ticker,
  Tickers,
  Trade,
  TradingFees,
  Transaction,
  Transfer,
  VolatilityPoint,
} from './records.ts';

/*
 * The operations that an exchange must bring itself: until it does, each refuses with `NotSupported`.
 * `since` and `until` are epoch milliseconds; what stays in `params` travels to the exchange unchanged.
 */

export interface MarketDataOperations {
  /** Server time in epoch milliseconds. */
  fetchTime(params?: Dict): Promise<Int>;
  fetchStatus(params?: Dict): Promise<ExchangeStatus>;
  fetchTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchSpotTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchContractTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchMarkPrices(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchLastPrices(symbols?: Strings, params?: Dict): Promise<LastPrices>;
  fetchBidsAsks(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchOrderBook(symbol: string, limit?: Int, params?: Dict): Promise<OrderBook>;
  fetchOrderBooks(symbols?: Strings, limit?: Int, params?: Dict): Promise<OrderBooks>;
  fetchTrades(symbol: string, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  fetchSpotOHLCV(
    symbol: string,
    timeframe?: string,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<OHLCV[]>;
  fetchContractOHLCV(
    symbol: string,
    timeframe?: string,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<OHLCV[]>;
  /** Partial market records by symbol, merged into the markets by `loadTradingLimits`. */
  fetchTradingLimits(symbols?: Strings, params?: Dict): Promise<{ [symbol: string]: Dict }>;
  fetchGreeks(symbol: string, params?: Dict): Promise<Greeks>;
  fetchAllGreeks(symbols?: Strings, params?: Dict): Promise<AllGreeks>;
  fetchOption(symbol: string, params?: Dict): Promise<Option>;
  fetchOptionChain(code: string, params?: Dict): Promise<OptionChain>;
  fetchVolatilityHistory(code: string, params?: Dict): Promise<VolatilityPoint[]>;
  fetchUnderlyingAssets(params?: Dict): Promise<any>;
}

export interface TradingOperations {
  /** Callers may write "limit", "market", "buy" and "sell" in any case; adapters get them in lower case (orderGuard.ts). */
  createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params?: Dict,
  ): Promise<Order>;
  createOrders(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  createSpotOrders(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  createContractOrders(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  createTwapOrder(
    symbol: string,
    side: OrderSide,
    amount: number,
    durationMs: number,
    params?: Dict,
  ): Promise<Order>;
  editOrders(orders: EditOrderRequest[], params?: Dict): Promise<Order[]>;
  cancelOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  cancelSpotOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  cancelContractOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  cancelOrders(ids: string[], symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelOrdersWithClientOrderId(clientOrderIds: string[], symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelOrdersForSymbols(orders: CancellationRequest[], params?: Dict): Promise<Order[]>;
  cancelAllOrders(symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelAllSpotOrders(symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelAllContractOrders(symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelAllOrdersAfter(timeoutMs: number, params?: Dict): Promise<any>;
  fetchOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  fetchOpenOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  fetchClosedOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<Order[]>;
  fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
}

export interface AccountOperations {
  fetchBalance(params?: Dict): Promise<Balance>;
  fetchAccounts(params?: Dict): Promise<Account[]>;
  createSubAccount(name: string, params?: Dict): Promise<any>;
  fetchLedger(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<LedgerEntry[]>;
  fetchLedgerEntry(id: string, code?: Str, params?: Dict): Promise<LedgerEntry>;
  fetchDeposit(id: string, code?: Str, params?: Dict): Promise<Transaction>;
  fetchDeposits(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  fetchWithdrawal(id: string, code?: Str, params?: Dict): Promise<Transaction>;
  fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  fetchWithdrawAddresses(code: string, note?: any, networkCode?: Str, params?: Dict): Promise<any>;
  fetchWithdrawalWhitelist(params?: Dict): Promise<any>;
  withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params?: Dict,
  ): Promise<Transaction>;
  transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params?: Dict,
  ): Promise<Transfer>;
  fetchTransfer(id: string, code?: Str, params?: Dict): Promise<Transfer>;
  fetchTransfers(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transfer[]>;
  createDepositAddress(code: string, params?: Dict): Promise<DepositAddress>;
  fetchDepositAddresses(codes?: Strings, params?: Dict): Promise<DepositAddresses>;
  fetchDepositAddressesByNetwork(code: string, params?: Dict): Promise<DepositAddresses>;
  fetchContractDepositAddress(code: string, params?: Dict): Promise<DepositAddress>;
  fetchDepositWithdrawFees(codes?: Strings, params?: Dict): Promise<DepositWithdrawFees>;
  fetchTransactionFees(codes?: Strings, params?: Dict): Promise<any>;
  fetchTradingFees(params?: Dict): Promise<TradingFees>;
  fetchPaymentMethods(params?: Dict): Promise<any>;
  fetchConvertCurrencies(params?: Dict): Promise<Currencies>;
  fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params?: Dict): Promise<Conversion>;
  createConvertTrade(
    quoteId: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params?: Dict,
  ): Promise<Conversion>;
  fetchConvertTrade(id: string, code?: Str, params?: Dict): Promise<Conversion>;
  fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Conversion[]>;
}

export interface DerivativesOperations {
  fetchPosition(symbol: string, params?: Dict): Promise<Position>;
  fetchPositions(symbols?: Strings, params?: Dict): Promise<Position[]>;
  fetchIsolatedPositions(symbol?: Str, params?: Dict): Promise<Position[]>;
  fetchPositionsForSymbol(symbol: string, params?: Dict): Promise<Position[]>;
  fetchPositionsRisk(symbols?: Strings, params?: Dict): Promise<Position[]>;
  fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params?: Dict): Promise<Position[]>;
  fetchPositionMode(symbol?: Str, params?: Dict): Promise<PositionMode>;
  setPositionMode(hedged: boolean, symbol?: Str, params?: Dict): Promise<any>;
  closePosition(symbol: string, side?: OrderSide, params?: Dict): Promise<Order>;
  closeAllPositions(params?: Dict): Promise<Position[]>;
  fetchADLRank(symbol: string, params?: Dict): Promise<ADLRank>;
  fetchPositionsADLRank(symbols?: Strings, params?: Dict): Promise<ADLRank[]>;
  fetchLeverages(symbols?: Strings, params?: Dict): Promise<Leverages>;
  setLeverage(leverage: number, symbol?: Str, params?: Dict): Promise<any>;
  fetchLeverageTiers(symbols?: Strings, params?: Dict): Promise<LeverageTiers>;
  fetchMarginModes(symbols?: Strings, params?: Dict): Promise<MarginModes>;
  setMarginMode(marginMode: string, symbol?: Str, params?: Dict): Promise<any>;
  addMargin(symbol: string, amount: number, params?: Dict): Promise<MarginModification>;
  reduceMargin(symbol: string, amount: number, params?: Dict): Promise<MarginModification>;
  setMargin(symbol: string, amount: number, params?: Dict): Promise<MarginModification>;
  fetchMarginAdjustmentHistory(
    symbol?: Str,
    type?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<MarginModification[]>;
  fetchFundingRates(symbols?: Strings, params?: Dict): Promise<FundingRates>;
  fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<FundingRateHistoryEntry[]>;
  fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<FundingHistoryEntry[]>;
  fetchFundingIntervals(symbols?: Strings, params?: Dict): Promise<FundingRates>;
  fetchOpenInterests(symbols?: Strings, params?: Dict): Promise<OpenInterests>;
  fetchOpenInterestHistory(
    symbol: string,
    timeframe?: string,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<OpenInterest[]>;
  fetchLiquidations(symbol: string, since?: Int, limit?: Int, params?: Dict): Promise<Liquidation[]>;
  fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Liquidation[]>;
  fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Settlement[]>;
  fetchMySettlementHistory(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Settlement[]>;
  fetchLongShortRatio(symbol: string, timeframe?: Str, params?: Dict): Promise<LongShortRatio>;
  fetchLongShortRatioHistory(
    symbol?: Str,
    timeframe?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<LongShortRatio[]>;
  fetchBorrowInterest(
    code?: Str,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<BorrowInterest[]>;
  fetchCrossBorrowRates(params?: Dict): Promise<BorrowRates>;
  fetchIsolatedBorrowRates(params?: Dict): Promise<IsolatedBorrowRates>;
  fetchBorrowRateHistory(code: string, since?: Int, limit?: Int, params?: Dict): Promise<BorrowRate[]>;
  fetchBorrowRateHistories(
    codes?: Strings,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<{ [code: string]: BorrowRate[] }>;
  fetchBorrowRatesPerSymbol(params?: Dict): Promise<{ [symbol: string]: BorrowRates }>;
}

/** Each turns one payload of the exchange into one record. */
export interface ParsingHooks {
  parseMarket(raw: Dict): Market;
  parseCurrency(raw: Dict): Currency | undefined;
  parseTicker(raw: any, market?: Market): Ticker;
  parseTrade(raw: any, market?: Market): Trade;
  parseOrder(raw: Dict, market?: Market): Order;
  parseBalance(response: any): Balance;
  parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry;
  parseTransaction(raw: Dict, currency?: Currency): Transaction;
  parseTransfer(raw: Dict, currency?: Currency): Transfer;
  parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress;
  parseAccount(raw: Dict): Account;
  parseDepositWithdrawFee(raw: any, currency?: Currency): DepositWithdrawFee;
  parsePosition(raw: Dict, market?: Market): Position;
  parseLiquidation(raw: Dict, market?: Market): Liquidation;
  parseFundingRate(raw: any, market?: Market): FundingRate;
  parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry;
  parseIncome(raw: Dict, market?: Market): FundingHistoryEntry;
  parseOpenInterest(raw: any, market?: Market): OpenInterest;
  parseSettlement(raw: any, market?: Market): Settlement;
  parseLeverage(raw: Dict, market?: Market): Leverage;
  parseMarketLeverageTiers(raw: any, market?: Market): LeverageTier[];
  parseMarginMode(raw: Dict, market?: Market): MarginMode;
  parseMarginModification(raw: Dict, market?: Market): MarginModification;
  parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate;
  parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest;
  parseIsolatedBorrowRate(raw: Dict, market?: Market): IsolatedBorrowRate;
  parseLastPrice(raw: Dict, market?: Market): LastPrice;
  parseLongShortRatio(raw: any, market?: Market): LongShortRatio;
  parseADLRank(raw: Dict, market?: Market): ADLRank;
  parseGreeks(raw: Dict, market?: Market): Greeks;
  parseOption(raw: Dict, currency?: Currency, market?: Market): Option;
  parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion;
  parseWsTrade(raw: any, market?: Market): Trade;
  parseWsOrder(raw: any, market?: Market): Order;
  parseWsOrderTrade(raw: any, market?: Market): Trade;
}

/** Each resolves with the next update of its data: the record, or the cached list for list data. */
export interface Subscriptions {
  watchStatus(params?: Dict): Promise<ExchangeStatus>;
  watchTicker(symbol: string, params?: Dict): Promise<Ticker>;
  watchTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  watchBidsAsks(symbols?: Strings, params?: Dict): Promise<Tickers>;
  watchMarkPrice(symbol: string, params?: Dict): Promise<Ticker>;
  watchMarkPrices(symbols?: Strings, params?: Dict): Promise<Tickers>;
  watchOrderBook(symbol: string, limit?: Int, params?: Dict): Promise<OrderBook>;
  watchOrderBookForSymbols(symbols: string[], limit?: Int, params?: Dict): Promise<OrderBook>;
  watchTrades(symbol: string, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  watchOHLCV(symbol: string, timeframe?: string, since?: Int, limit?: Int, params?: Dict): Promise<OHLCV[]>;
  /** Takes pairs of symbol and timeframe. */
  watchOHLCVForSymbols(
    symbolsAndTimeframes: string[][],
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<{ [symbol: string]: { [timeframe: string]: OHLCV[] } }>;
  watchBalance(params?: Dict): Promise<Balance>;
  watchOrders(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  watchOrdersForSymbols(symbols: string[], since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  watchMyTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  watchPosition(symbol?: Str, params?: Dict): Promise<Position>;
  watchPositions(symbols?: Strings, since?: Int, limit?: Int, params?: Dict): Promise<Position[]>;
  watchFundingRate(symbol: string, params?: Dict): Promise<FundingRate>;
  watchFundingRates(symbols: string[], params?: Dict): Promise<FundingRates>;
  watchLiquidationsForSymbols(
    symbols: string[],
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<Liquidation[]>;
  watchMyLiquidationsForSymbols(
    symbols: string[],
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<Liquidation[]>;

  unWatchTicker(symbol: string, params?: Dict): Promise<any>;
  unWatchTickers(symbols?: Strings, params?: Dict): Promise<any>;
  unWatchBidsAsks(symbols?: Strings, params?: Dict): Promise<any>;
  unWatchMarkPrice(symbol: string, params?: Dict): Promise<any>;
  unWatchMarkPrices(symbols?: Strings, params?: Dict): Promise<any>;
  unWatchOrderBook(symbol: string, params?: Dict): Promise<any>;
  unWatchOrderBookForSymbols(symbols: string[], params?: Dict): Promise<any>;
  unWatchTrades(symbol: string, params?: Dict): Promise<any>;
  unWatchTradesForSymbols(symbols: string[], params?: Dict): Promise<any>;
  unWatchOHLCV(symbol: string, timeframe?: string, params?: Dict): Promise<any>;
  unWatchOHLCVForSymbols(symbolsAndTimeframes: string[][], params?: Dict): Promise<any>;
  unWatchOrders(symbol?: Str, params?: Dict): Promise<any>;
  unWatchMyTrades(symbol?: Str, params?: Dict): Promise<any>;
  unWatchPositions(symbols?: Strings, params?: Dict): Promise<any>;
  unWatchFundingRate(symbol: string, params?: Dict): Promise<any>;
  unWatchFundingRates(symbols: string[], params?: Dict): Promise<any>;
}

/** The REST operations of the same stem, sent over the streaming connection. */
export interface SocketRequests {
  fetchBalanceWs(params?: Dict): Promise<Balance>;
  fetchTickersWs(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchOrderBookWs(symbol: string, limit?: Int, params?: Dict): Promise<OrderBook>;
  fetchTradesWs(symbol: string, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  fetchOrderWs(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  fetchOrdersWs(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  fetchOrdersByStatusWs(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<Order[]>;
  fetchMyTradesWs(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  fetchPositionWs(symbol: string, params?: Dict): Promise<Position[]>;
  fetchPositionsWs(symbols?: Strings, params?: Dict): Promise<Position[]>;
  fetchPositionsForSymbolWs(symbol: string, params?: Dict): Promise<Position[]>;
  fetchDepositsWs(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  fetchWithdrawalsWs(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  fetchTradingFeesWs(params?: Dict): Promise<TradingFees>;
  createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params?: Dict,
  ): Promise<Order>;
  createOrdersWs(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  cancelOrderWs(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  cancelOrdersWs(ids: string[], symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelAllOrdersWs(symbol?: Str, params?: Dict): Promise<Order[]>;
  withdrawWs(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params?: Dict,
  ): Promise<Transaction>;
}

export interface UnifiedOperations
  extends
    MarketDataOperations,
    TradingOperations,
    AccountOperations,
    DerivativesOperations,
    ParsingHooks,
    Subscriptions,
    SocketRequests {}
