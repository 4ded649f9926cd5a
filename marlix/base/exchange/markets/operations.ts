/*
 * Gives each unified operation a body that refuses, so that an exchange class overrides just what
 * it can do and the rest fails with an error naming the exchange and the operation. The names
 * stand in two lists, which the compiler compares with `UnifiedOperations`; when the module loads,
 * the loops at its end put one refusing function per name on the prototype. The methods written
 * out in the class are those that can do more than refuse: some ask `offers` for a broader sibling
 * and pass the call on to it, and refuse when there is none. Calls go through `this`, so an
 * override further down the class chain is the one that runs.
 */
import { BadRequest, NotSupported } from '../../errors.ts';
import type { Dict, Int, Liquidation, Order, OrderBook, Position, Str, Transaction } from '../../records.ts';
import type { UnifiedOperations } from '../../unified.ts';
import { markRefusal } from '../../wrapping.ts';
import { RequestsLink } from '../transport/requests.ts';

/** What stands before "is not supported yet" where it is not the plain name with its parentheses. */
const oddTexts = {
  fetchTransfer: 'fetchTransfer ()',
  fetchTransfers: 'fetchTransfers ()',
  fetchPositionsHistory: 'fetchPositionsHistory ()',
  fetchMarginModes: 'fetchMarginModes ()',
  parseLiquidation: 'parseLiquidation ()',
  parseIncome: 'parseIncome ()',
  parseOpenInterest: 'parseOpenInterest ()',
  parseLeverage: 'parseLeverage ()',
  parseMarginMode: 'parseMarginMode ()',
  parseGreeks: 'parseGreeks ()',
  parseOption: 'parseOption ()',
  parseConversion: 'parseConversion ()',
  watchMarkPrice: 'watchMarkPrice ()',
  watchMarkPrices: 'watchMarkPrices ()',
  unWatchBidsAsks: 'unWatchBidsAsks ()',
  unWatchOHLCV: 'unWatchOHLCV ()',
  unWatchMyTrades: 'unWatchMyTrades ()',
  fetchOrdersByStatusWs: 'fetchOrdersByStatusWs ()',
  fetchPositionsWs: 'fetchPositions()',
  fetchPositionsForSymbolWs: 'fetchPositionsForSymbol()',
  createOrdersWs: 'createOrdersWs ()',
  withdrawWs: 'withdrawWs ()',
} as const;

/**
 * Names whose refusal reads as the name with "()" behind it. A name must not stand here if the
 * class below has a method of its own for it: the loops run after the class body and would replace
 * that method with a refusal.
 */
const refused = [
  'fetchTime',
  'fetchStatus',
  'fetchTickers',
  'fetchSpotTickers',
  'fetchContractTickers',
  'fetchMarkPrices',
  'fetchLastPrices',
  'fetchBidsAsks',
  'fetchOrderBook',
  'fetchOrderBooks',
  'fetchTrades',
  'fetchSpotOHLCV',
  'fetchContractOHLCV',
  'fetchTradingLimits',
  'fetchGreeks',
  'fetchAllGreeks',
  'fetchOption',
  'fetchOptionChain',
  'fetchVolatilityHistory',
  'fetchUnderlyingAssets',
  'createOrder',
  'createOrders',
  'createSpotOrders',
  'createContractOrders',
  'createTwapOrder',
  'editOrders',
  'cancelOrder',
  'cancelSpotOrder',
  'cancelContractOrder',
  'cancelOrders',
  'cancelOrdersWithClientOrderId',
  'cancelOrdersForSymbols',
  'cancelAllOrders',
  'cancelAllSpotOrders',
  'cancelAllContractOrders',
  'cancelAllOrdersAfter',
  'fetchOrder',
  'fetchOpenOrder',
  'fetchClosedOrder',
  'fetchOrdersByStatus',
  'fetchCanceledOrders',
  'fetchCanceledAndClosedOrders',
  'fetchOrderTrades',
  'fetchMyTrades',
  'fetchBalance',
  'fetchAccounts',
  'createSubAccount',
  'fetchLedger',
  'fetchLedgerEntry',
  'fetchDeposit',
  'fetchDeposits',
  'fetchWithdrawal',
  'fetchWithdrawals',
  'fetchDepositsWithdrawals',
  'fetchWithdrawAddresses',
  'fetchWithdrawalWhitelist',
  'withdraw',
  'transfer',
  'createDepositAddress',
  'fetchDepositAddresses',
  'fetchDepositAddressesByNetwork',
  'fetchContractDepositAddress',
  'fetchDepositWithdrawFees',
  'fetchTransactionFees',
  'fetchTradingFees',
  'fetchPaymentMethods',
  'fetchConvertCurrencies',
  'fetchConvertQuote',
  'createConvertTrade',
  'fetchConvertTrade',
  'fetchConvertTradeHistory',
  'fetchPosition',
  'fetchPositions',
  'fetchIsolatedPositions',
  'fetchPositionsForSymbol',
  'fetchPositionsRisk',
  'fetchPositionMode',
  'setPositionMode',
  'closePosition',
  'closeAllPositions',
  'fetchADLRank',
  'fetchPositionsADLRank',
  'fetchLeverages',
  'setLeverage',
  'fetchLeverageTiers',
  'setMarginMode',
  'addMargin',
  'reduceMargin',
  'setMargin',
  'fetchMarginAdjustmentHistory',
  'fetchFundingRates',
  'fetchFundingRateHistory',
  'fetchFundingHistory',
  'fetchFundingIntervals',
  'fetchOpenInterests',
  'fetchOpenInterestHistory',
  'fetchLiquidations',
  'fetchMyLiquidations',
  'fetchSettlementHistory',
  'fetchMySettlementHistory',
  'fetchLongShortRatio',
  'fetchLongShortRatioHistory',
  'fetchBorrowInterest',
  'fetchCrossBorrowRates',
  'fetchIsolatedBorrowRates',
  'fetchBorrowRateHistory',
  'fetchBorrowRateHistories',
  'fetchBorrowRatesPerSymbol',
  'parseMarket',
  'parseCurrency',
  'parseTicker',
  'parseTrade',
  'parseOrder',
  'parseBalance',
  'parseLedgerEntry',
  'parseTransaction',
  'parseTransfer',
  'parseDepositAddress',
  'parseAccount',
  'parseDepositWithdrawFee',
  'parsePosition',
  'parseFundingRate',
  'parseFundingRateHistory',
  'parseMarketLeverageTiers',
  'parseMarginModification',
  'parseBorrowRate',
  'parseBorrowInterest',
  'parseIsolatedBorrowRate',
  'parseLastPrice',
  'parseLongShortRatio',
  'parseSettlement',
  'parseADLRank',
  'parseWsTrade',
  'parseWsOrder',
  'parseWsOrderTrade',
  'watchStatus',
  'watchTicker',
  'watchTickers',
  'watchBidsAsks',
  'watchOrderBook',
  'watchOrderBookForSymbols',
  'watchTrades',
  'watchTradesForSymbols',
  'watchOHLCV',
  'watchOHLCVForSymbols',
  'watchBalance',
  'watchOrders',
  'watchOrdersForSymbols',
  'watchMyTrades',
  'watchMyTradesForSymbols',
  'watchPosition',
  'watchPositions',
  'watchFundingRate',
  'watchFundingRates',
  'watchLiquidationsForSymbols',
  'watchMyLiquidationsForSymbols',
  'unWatchTicker',
  'unWatchTickers',
  'unWatchMarkPrice',
  'unWatchMarkPrices',
  'unWatchOrderBook',
  'unWatchOrderBookForSymbols',
  'unWatchTrades',
  'unWatchTradesForSymbols',
  'unWatchOHLCVForSymbols',
  'unWatchOrders',
  'unWatchPositions',
  'unWatchFundingRate',
  'unWatchFundingRates',
  'fetchBalanceWs',
  'fetchTickersWs',
  'fetchOrderBookWs',
  'fetchTradesWs',
  'fetchOrderWs',
  'fetchOrdersWs',
  'fetchMyTradesWs',
  'fetchPositionWs',
  'fetchDepositsWs',
  'fetchWithdrawalsWs',
  'fetchTradingFeesWs',
  'createOrderWs',
  'cancelOrderWs',
  'cancelOrdersWs',
  'cancelAllOrdersWs',
] as const;

/**
 * Both lists are `as const` for this type: with plain strings it would widen to `string`,
 * `Exclude` would then remove every key, and the check below would pass whatever was missing.
 */
type Refused = (typeof refused)[number] | keyof typeof oddTexts;
/**
 * Works in one direction. An operation of the interface that no list names is left over here, but
 * a listed name that the interface lacks goes unnoticed.
 */
type Unlisted = Exclude<keyof UnifiedOperations, Refused>;
/** Does not compile while an operation is missing in the two lists above. */
const allListed: [Unlisted] extends [never] ? true : Unlisted = true;

/** Every unified operation; those that the exchange does not bring refuse. */
export interface OperationsLink extends UnifiedOperations {}

/**
 * The interface of the same name merges with this class, so the compiler takes all unified
 * operations as present without asking for bodies. At run time they exist because of the loops at
 * the end of the module.
 */
export class OperationsLink extends RequestsLink {
  /** Local minus server time, which `exchangeMilliseconds` subtracts. */
  async loadTimeDifference(params: Dict = {}): Promise<number> {
    // Where the exchange brings no `fetchTime`, this rejects and the difference stored earlier
    // stays as it was.
    const serverTime = await this.fetchTime(params);
    // The local clock is read after the answer has come, so the answer's way back counts as part
    // of the difference. A local 10500 against a server time of 10200 gives 300: positive means
    // that the local clock is ahead.
    const difference = this.milliseconds() - serverTime!;
    this.options.timeDifference = difference;
    return difference;
  }

  /** One level per order, not per price. */
  async fetchL3OrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    // A `BadRequest`, while the other refusals here are `NotSupported`; a caller that sorts errors
    // by class meets a different one.
    throw new BadRequest(`${this.id} fetchL3OrderBook() is not supported yet`);
  }

  /**
   * Orders of every status. `since` is in epoch milliseconds. Parameters, where the exchange has them: `until`
   * (likewise), `paginate`.
   */
  async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    // The advice is given only if both halves are there, since open or closed orders alone would
    // not make up the full list.
    const hasBoth = this.offers('fetchOpenOrders') && this.offers('fetchClosedOrders');
    const advice = hasBoth ? ', consider using fetchOpenOrders() and fetchClosedOrders() instead' : '';
    throw new NotSupported(`${this.id} fetchOrders() is not supported yet${advice}`);
  }

  /** Deposits and withdrawals. `since` is in epoch milliseconds. */
  async fetchTransactions(code?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Transaction[]> {
    // Asking first keeps the error true to the call: without this the caller would read a refusal
    // of `fetchDepositsWithdrawals`, which was never called.
    if (this.offers('fetchDepositsWithdrawals')) {
      return this.fetchDepositsWithdrawals(code, since, limit, params);
    }
    throw new NotSupported(`${this.id} fetchTransactions () is not supported yet`);
  }

  /**
   * The code goes out as a list of one, and the answer comes back as `fetchTransactionFees` gives
   * it, not unwrapped to the entry of that code.
   */
  async fetchTransactionFee(code: string, params: Dict = {}): Promise<Dict> {
    if (this.offers('fetchTransactionFees')) return this.fetchTransactionFees([code], params);
    throw new NotSupported(`${this.id} fetchTransactionFee() is not supported yet`);
  }

  /** `since` is in epoch milliseconds. Parameters, where the exchange has them: `until` (likewise), `paginate`. */
  async fetchPositionHistory(
    symbol: string,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Position[]> {
    if (this.offers('fetchPositionsHistory')) {
      // Has to come before the symbol is wrapped, because a list around a missing symbol would
      // itself not look missing.
      this.checkRequiredArgument('fetchPositionHistory', symbol, 'symbol');
      return this.fetchPositionsHistory([symbol], since, limit, params);
    }
    throw new NotSupported(`${this.id} fetchPositionHistory () is not supported yet`);
  }

  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  async watchLiquidations(
    symbol: string,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Liquidation[]> {
    // The symbol becomes a list of one; `since`, `limit` and the parameters pass unchanged, so any
    // filtering is left to the operation for several symbols.
    if (this.offers('watchLiquidationsForSymbols')) {
      return this.watchLiquidationsForSymbols([symbol], since, limit, params);
    }
    throw new NotSupported(`${this.id} watchLiquidations() is not supported yet`);
  }

  /**
   * Gives what is new since the last call; with the option `newUpdates: false`, all that is kept. `since` is in epoch
   * milliseconds.
   */
  async watchMyLiquidations(
    symbol: string,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Liquidation[]> {
    // Passes on in the same way as `watchLiquidations`, with its own sibling to ask for.
    if (this.offers('watchMyLiquidationsForSymbols')) {
      return this.watchMyLiquidationsForSymbols([symbol], since, limit, params);
    }
    throw new NotSupported(`${this.id} watchMyLiquidations() is not supported yet`);
  }
}

/**
 * Builds the refusal for one name and puts it on the prototype. `name` is the property and decides
 * how the failure is delivered; `text` only goes into the message.
 */
function refuse(name: string, text: string) {
  // A `function` and not an arrow, since `this` must be the exchange on which the operation is
  // called: its id opens the message.
  const refusal = function (this: OperationsLink) {
    const error = new NotSupported(`${this.id} ${text} is not supported yet`);
    // Parsing hooks are synchronous; every other operation fails through its promise.
    if (name.startsWith('parse')) throw error;
    // A rejected promise rather than a throw, so that a caller who chains `catch` without `await`
    // gets the error there.
    return Promise.reject(error);
  };
  // The mark is set on this one function. A method that overrides it in a subclass is another
  // function and does not pass through here.
  markRefusal(refusal);
  // Left out, `enumerable` is false, as for methods written in a class. `writable` lets an
  // instance be given its own function by plain assignment, which a read-only property on the
  // prototype would forbid.
  Object.defineProperty(OperationsLink.prototype, name, {
    value: refusal,
    writable: true,
    configurable: true,
  });
}

// The constant is true at run time, so the loops run once on loading; its real work is done by the
// compiler.
if (allListed) {
  for (const name of refused) refuse(name, `${name}()`);
  // Here the message can differ from the property: `fetchPositionsWs` refuses with
  // "fetchPositions() is not supported yet".
  for (const [name, text] of Object.entries(oddTexts)) refuse(name, text);
}
