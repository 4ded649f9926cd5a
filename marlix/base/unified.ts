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
 * What stays in `params` travels to the exchange unchanged. The comments are for users: editors show each one alone,
 * on every adapter, so each says all that it has to and holds for all exchanges. A `Dict` as the result is the
 * exchange's answer in its own form, which some also give for a change of margin.
 */

export interface MarketDataOperations {
  /** Server time in epoch milliseconds. */
  fetchTime(params?: Dict): Promise<Int>;
  fetchStatus(params?: Dict): Promise<ExchangeStatus>;
  /**
   * `percentage` is the change in percent: 1.5 is 1.5 %. Without symbols, the parameters `type` ("spot", "swap" ...)
   * and `subType` ("linear", "inverse") choose the markets, where the exchange keeps them apart.
   */
  fetchTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchSpotTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchContractTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchMarkPrices(symbols?: Strings, params?: Dict): Promise<Tickers>;
  fetchLastPrices(symbols?: Strings, params?: Dict): Promise<LastPrices>;
  fetchBidsAsks(symbols?: Strings, params?: Dict): Promise<Tickers>;
  /** Levels are [price, amount], the best first. `limit` is the depth to ask for; some exchanges give more. */
  fetchOrderBook(symbol: string, limit?: Int, params?: Dict): Promise<OrderBook>;
  fetchOrderBooks(symbols?: Strings, limit?: Int, params?: Dict): Promise<OrderBooks>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchTrades(symbol: string, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`.
   */
  fetchSpotOHLCV(
    symbol: string,
    timeframe?: string,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<OHLCV[]>;
  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`.
   */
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
  /** All options on the currency `code`, by symbol. */
  fetchOptionChain(code: string, params?: Dict): Promise<OptionChain>;
  fetchVolatilityHistory(code: string, params?: Dict): Promise<VolatilityPoint[]>;
  fetchUnderlyingAssets(params?: Dict): Promise<string[]>;
}

export interface TradingOperations {
  /**
   * `amount` is in the base currency, or in contracts of the market's `contractSize`; `price` is in the quote currency.
   * Some exchanges take a spot market buy by what it spends, and need a `price` to work that out; where the option
   * `createMarketBuyOrderRequiresPrice` is false, they read `amount` as that cost.
   *
   * The unified `params`:
   * - `clientOrderId`: an id of your own
   * - `timeInForce` ("GTC", "IOC", "FOK", "PO"), `postOnly`, `reduceOnly`
   * - `cost`: what a market order spends or brings in, in the quote currency, in place of `amount`
   * - `triggerPrice`: the order waits for this price; some exchanges need `triggerDirection` ("ascending",
   * "descending")
   * - `stopLossPrice`, `takeProfitPrice`: the order is itself an exit, and waits for this price
   * - `stopLoss`, `takeProfit`: exits attached to the order, each `{ triggerPrice, price? }`
   * - `trailingAmount` (a distance in price) or `trailingPercent` (1 is 1 %), and `trailingTriggerPrice`
   * - `marginMode` ("cross", "isolated"), `hedged`
   *
   * A trigger, exit, trailing term, `cost`, `timeInForce`, `postOnly` or `reduceOnly` that the exchange cannot take
   * raises `NotSupported` before the order is sent. The result may hold little more than the `id`.
   */
  createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params?: Dict,
  ): Promise<Order>;
  /**
   * Each entry is read like the arguments of {@link createOrder}. One that the exchange refuses stays in the result,
   * with the status "rejected".
   */
  createOrders(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  createSpotOrders(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  createContractOrders(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  /** Spreads the order evenly over the time. `amount` is in the base currency, or in contracts. */
  createTwapOrder(
    symbol: string,
    side: OrderSide,
    amount: number,
    durationMs: number,
    params?: Dict,
  ): Promise<Order>;
  editOrders(orders: EditOrderRequest[], params?: Dict): Promise<Order[]>;
  /**
   * Many exchanges need the `symbol`. The parameter `clientOrderId` may stand in for the id, where the exchange takes
   * it. Where the exchange keeps trigger orders apart, the parameter `trigger: true` means those.
   */
  cancelOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  cancelSpotOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  cancelContractOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  /**
   * Many exchanges need the `symbol`. Where the exchange keeps trigger orders apart, the parameter `trigger: true`
   * means those.
   */
  cancelOrders(ids: string[], symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelOrdersWithClientOrderId(clientOrderIds: string[], symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelOrdersForSymbols(orders: CancellationRequest[], params?: Dict): Promise<Order[]>;
  /**
   * With a `symbol` it raises `NotSupported` where the orders of other markets would go too. Where the exchange keeps
   * trigger orders apart, the parameter `trigger: true` means those; elsewhere it raises `NotSupported` too.
   */
  cancelAllOrders(symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelAllSpotOrders(symbol?: Str, params?: Dict): Promise<Order[]>;
  cancelAllContractOrders(symbol?: Str, params?: Dict): Promise<Order[]>;
  /** Starts a countdown at the exchange, which each call starts anew. On most exchanges 0 ends it. */
  cancelAllOrdersAfter(timeoutMs: number, params?: Dict): Promise<Dict>;
  /**
   * Raises `OrderNotFound` if there is none. Many exchanges need the `symbol`. Where the exchange keeps trigger orders
   * apart, the parameter `trigger: true` means those.
   */
  fetchOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  fetchOpenOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  fetchClosedOrder(id: string, symbol?: Str, params?: Dict): Promise<Order>;
  /** `since` is in epoch milliseconds. */
  fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<Order[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  /** `since` is in epoch milliseconds. */
  fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
}

export interface AccountOperations {
  /**
   * Both `balance.BTC.free` and `balance.free.BTC`; likewise `used` and `total`. Where the exchange keeps accounts
   * apart, the parameter `type` ("spot", "margin", "swap", "funding" ...) chooses one.
   */
  fetchBalance(params?: Dict): Promise<Balance>;
  fetchAccounts(params?: Dict): Promise<Account[]>;
  createSubAccount(name: string, params?: Dict): Promise<Dict>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchLedger(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<LedgerEntry[]>;
  fetchLedgerEntry(id: string, code?: Str, params?: Dict): Promise<LedgerEntry>;
  fetchDeposit(id: string, code?: Str, params?: Dict): Promise<Transaction>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchDeposits(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  fetchWithdrawal(id: string, code?: Str, params?: Dict): Promise<Transaction>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transaction[]>;
  fetchWithdrawAddresses(code: string, note?: any, networkCode?: Str, params?: Dict): Promise<Dict[]>;
  fetchWithdrawalWhitelist(params?: Dict): Promise<Dict[]>;
  /**
   * `amount` is in the currency `code`; `tag` is the memo that some addresses need. The parameter `network` ("ERC20",
   * "TRC20" ...) chooses the chain. A tag or network that cannot be sent raises `NotSupported`. General retry settings
   * never repeat it.
   */
  withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params?: Dict,
  ): Promise<Transaction>;
  /**
   * Between your own accounts at this exchange, by names such as "spot", "swap" or "funding". `amount` is in the
   * currency `code`. General retry settings never repeat it.
   */
  transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params?: Dict,
  ): Promise<Transfer>;
  fetchTransfer(id: string, code?: Str, params?: Dict): Promise<Transfer>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchTransfers(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Transfer[]>;
  /** The parameter `network` ("ERC20", "TRC20" ...) chooses the chain. */
  createDepositAddress(code: string, params?: Dict): Promise<DepositAddress>;
  /** By currency code; a list where the exchange tells those of one currency on all its networks. */
  fetchDepositAddresses(codes?: Strings, params?: Dict): Promise<DepositAddresses | DepositAddress[]>;
  fetchDepositAddressesByNetwork(code: string, params?: Dict): Promise<DepositAddresses>;
  fetchContractDepositAddress(code: string, params?: Dict): Promise<DepositAddress>;
  /** A fee is an amount of its currency, unless `percentage` is true. */
  fetchDepositWithdrawFees(codes?: Strings, params?: Dict): Promise<DepositWithdrawFees>;
  fetchTransactionFees(codes?: Strings, params?: Dict): Promise<Dict>;
  /** `maker` and `taker` are fractions: 0.001 is 0.1 %. */
  fetchTradingFees(params?: Dict): Promise<TradingFees>;
  fetchPaymentMethods(params?: Dict): Promise<Dict[]>;
  fetchConvertCurrencies(params?: Dict): Promise<Currencies>;
  /** `amount` is in `fromCode`. The `id` of the result is what {@link createConvertTrade} accepts. */
  fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params?: Dict): Promise<Conversion>;
  /**
   * Accepts a quote of {@link fetchConvertQuote}; `amount` is in `fromCode`. General retry settings never repeat it.
   */
  createConvertTrade(
    quoteId: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params?: Dict,
  ): Promise<Conversion>;
  fetchConvertTrade(id: string, code?: Str, params?: Dict): Promise<Conversion>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Conversion[]>;
}

export interface DerivativesOperations {
  /**
   * `contracts` counts contracts of `contractSize`; `side` is "long" or "short". Having no position is no error: the
   * result is then empty or absent.
   */
  fetchPosition(symbol: string, params?: Dict): Promise<Position>;
  /** `contracts` counts contracts of `contractSize`; `side` is "long" or "short". */
  fetchPositions(symbols?: Strings, params?: Dict): Promise<Position[]>;
  fetchIsolatedPositions(symbol?: Str, params?: Dict): Promise<Position[]>;
  fetchPositionsForSymbol(symbol: string, params?: Dict): Promise<Position[]>;
  fetchPositionsRisk(symbols?: Strings, params?: Dict): Promise<Position[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params?: Dict): Promise<Position[]>;
  fetchPositionMode(symbol?: Str, params?: Dict): Promise<PositionMode>;
  /** While `hedged`, a market can hold a long and a short position at once. */
  setPositionMode(hedged: boolean, symbol?: Str, params?: Dict): Promise<Dict>;
  /** Exchanges differ in `side`: some take that of the closing order, some that of the position, some none. */
  closePosition(symbol: string, side?: OrderSide, params?: Dict): Promise<Order>;
  closeAllPositions(params?: Dict): Promise<Position[]>;
  /** The place in the queue for auto-deleveraging, on the scale of the exchange. */
  fetchADLRank(symbol: string, params?: Dict): Promise<ADLRank>;
  fetchPositionsADLRank(symbols?: Strings, params?: Dict): Promise<ADLRank[]>;
  fetchLeverages(symbols?: Strings, params?: Dict): Promise<Leverages>;
  /**
   * `leverage` is a factor: 10 is tenfold. Some exchanges keep one per `marginMode` ("cross", "isolated"), a parameter.
   */
  setLeverage(leverage: number, symbol?: Str, params?: Dict): Promise<Dict>;
  fetchLeverageTiers(symbols?: Strings, params?: Dict): Promise<LeverageTiers>;
  fetchMarginModes(symbols?: Strings, params?: Dict): Promise<MarginModes>;
  /** "cross" or "isolated". Some exchanges need the parameter `leverage` with it. */
  setMarginMode(marginMode: string, symbol?: Str, params?: Dict): Promise<Dict>;
  /** `amount` is in the currency of the margin, not in contracts. General retry settings never repeat it. */
  addMargin(symbol: string, amount: number, params?: Dict): Promise<Partial<MarginModification>>;
  /** `amount` is in the currency of the margin, not in contracts. General retry settings never repeat it. */
  reduceMargin(symbol: string, amount: number, params?: Dict): Promise<Partial<MarginModification>>;
  /** `amount` is in the currency of the margin, not in contracts. General retry settings never repeat it. */
  setMargin(symbol: string, amount: number, params?: Dict): Promise<Partial<MarginModification>>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchMarginAdjustmentHistory(
    symbol?: Str,
    type?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<MarginModification[]>;
  /** Rates are fractions: 0.0001 is 0.01 %. */
  fetchFundingRates(symbols?: Strings, params?: Dict): Promise<FundingRates>;
  /**
   * Rates are fractions: 0.0001 is 0.01 %. `since` is in epoch milliseconds. Parameters, where the exchange has them:
   * `until` (likewise), `paginate`.
   */
  fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<FundingRateHistoryEntry[]>;
  /**
   * The funding that your own positions paid and received. `since` is in epoch milliseconds. Parameters, where the
   * exchange has them: `until` (likewise), `paginate`.
   */
  fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<FundingHistoryEntry[]>;
  fetchFundingIntervals(symbols?: Strings, params?: Dict): Promise<FundingRates>;
  fetchOpenInterests(symbols?: Strings, params?: Dict): Promise<OpenInterests>;
  /**
   * `timeframe` is the step between entries, such as "1h". `since` is in epoch milliseconds. Parameters, where the
   * exchange has them: `until` (likewise), `paginate`.
   */
  fetchOpenInterestHistory(
    symbol: string,
    timeframe?: string,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<OpenInterest[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchLiquidations(symbol: string, since?: Int, limit?: Int, params?: Dict): Promise<Liquidation[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Liquidation[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Settlement[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchMySettlementHistory(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Settlement[]>;
  fetchLongShortRatio(symbol: string, timeframe?: Str, params?: Dict): Promise<LongShortRatio>;
  /** `timeframe` is the step between entries, such as "1h". `since` is in epoch milliseconds. */
  fetchLongShortRatioHistory(
    symbol?: Str,
    timeframe?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<LongShortRatio[]>;
  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  fetchBorrowInterest(
    code?: Str,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<BorrowInterest[]>;
  /** A rate is a fraction for one `period`, which is in milliseconds. */
  fetchCrossBorrowRates(params?: Dict): Promise<BorrowRates>;
  /** A rate is a fraction for one `period`, which is in milliseconds. */
  fetchIsolatedBorrowRates(params?: Dict): Promise<IsolatedBorrowRates>;
  /** A rate is a fraction for one `period`, which is in milliseconds. `since` is in epoch milliseconds. */
  fetchBorrowRateHistory(code: string, since?: Int, limit?: Int, params?: Dict): Promise<BorrowRate[]>;
  /** A rate is a fraction for one `period`, which is in milliseconds. `since` is in epoch milliseconds. */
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
  /** Resolves with the next update: call it in a loop. `percentage` is the change in percent: 1.5 is 1.5 %. */
  watchTicker(symbol: string, params?: Dict): Promise<Ticker>;
  /** Resolves with the next update, which may hold only some of the symbols. */
  watchTickers(symbols?: Strings, params?: Dict): Promise<Tickers>;
  watchBidsAsks(symbols?: Strings, params?: Dict): Promise<Tickers>;
  watchMarkPrice(symbol: string, params?: Dict): Promise<Ticker>;
  watchMarkPrices(symbols?: Strings, params?: Dict): Promise<Tickers>;
  /**
   * Gives the live book, which later updates may change: copy what you keep. Levels are [price, amount], the best
   * first.
   */
  watchOrderBook(symbol: string, limit?: Int, params?: Dict): Promise<OrderBook>;
  /**
   * Gives the one book that changed next; its `symbol` tells which. Later updates may change it: copy what you keep.
   */
  watchOrderBookForSymbols(symbols: string[], limit?: Int, params?: Dict): Promise<OrderBook>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchTrades(symbol: string, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  /**
   * Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. `timeframe` is a key of
   * `timeframes`. The running candle comes again with each change.
   */
  watchOHLCV(symbol: string, timeframe?: string, since?: Int, limit?: Int, params?: Dict): Promise<OHLCV[]>;
  /** Takes pairs such as `['BTC/USDT', '1m']`, and gives the candles of the one that changed next. */
  watchOHLCVForSymbols(
    symbolsAndTimeframes: string[][],
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<{ [symbol: string]: { [timeframe: string]: OHLCV[] } }>;
  /** Resolves with the next change. Where the exchange keeps accounts apart, the parameter `type` chooses one. */
  watchBalance(params?: Dict): Promise<Balance>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchOrders(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchOrdersForSymbols(symbols: string[], since?: Int, limit?: Int, params?: Dict): Promise<Order[]>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchMyTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params?: Dict): Promise<Trade[]>;
  watchPosition(symbol?: Str, params?: Dict): Promise<Position>;
  /** `contracts` counts contracts of `contractSize`; `side` is "long" or "short". */
  watchPositions(symbols?: Strings, since?: Int, limit?: Int, params?: Dict): Promise<Position[]>;
  /** Rates are fractions: 0.0001 is 0.01 %. */
  watchFundingRate(symbol: string, params?: Dict): Promise<FundingRate>;
  /** Rates are fractions: 0.0001 is 0.01 %. */
  watchFundingRates(symbols: string[], params?: Dict): Promise<FundingRates>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchLiquidationsForSymbols(
    symbols: string[],
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<Liquidation[]>;
  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  watchMyLiquidationsForSymbols(
    symbols: string[],
    since?: Int,
    limit?: Int,
    params?: Dict,
  ): Promise<Liquidation[]>;

  unWatchTicker(symbol: string, params?: Dict): Promise<unknown>;
  unWatchTickers(symbols?: Strings, params?: Dict): Promise<unknown>;
  unWatchBidsAsks(symbols?: Strings, params?: Dict): Promise<unknown>;
  unWatchMarkPrice(symbol: string, params?: Dict): Promise<unknown>;
  unWatchMarkPrices(symbols?: Strings, params?: Dict): Promise<unknown>;
  unWatchOrderBook(symbol: string, params?: Dict): Promise<unknown>;
  unWatchOrderBookForSymbols(symbols: string[], params?: Dict): Promise<unknown>;
  unWatchTrades(symbol: string, params?: Dict): Promise<unknown>;
  unWatchTradesForSymbols(symbols: string[], params?: Dict): Promise<unknown>;
  unWatchOHLCV(symbol: string, timeframe?: string, params?: Dict): Promise<unknown>;
  unWatchOHLCVForSymbols(symbolsAndTimeframes: string[][], params?: Dict): Promise<unknown>;
  unWatchOrders(symbol?: Str, params?: Dict): Promise<unknown>;
  unWatchMyTrades(symbol?: Str, params?: Dict): Promise<unknown>;
  unWatchPositions(symbols?: Strings, params?: Dict): Promise<unknown>;
  unWatchFundingRate(symbol: string, params?: Dict): Promise<unknown>;
  unWatchFundingRates(symbols: string[], params?: Dict): Promise<unknown>;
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
  /** Units and parameters are those of {@link TradingOperations.createOrder}. */
  createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params?: Dict,
  ): Promise<Order>;
  /** Entries and result are those of {@link TradingOperations.createOrders}. */
  createOrdersWs(orders: OrderRequest[], params?: Dict): Promise<Order[]>;
  /** Some exchanges give their own answer in place of orders, here and for the other cancels. */
  cancelOrderWs(id: string, symbol?: Str, params?: Dict): Promise<Order | Dict>;
  cancelOrdersWs(ids: string[], symbol?: Str, params?: Dict): Promise<Order[] | Dict>;
  cancelAllOrdersWs(symbol?: Str, params?: Dict): Promise<Order[] | Dict>;
  /** Units and parameters are those of {@link AccountOperations.withdraw}. */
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
