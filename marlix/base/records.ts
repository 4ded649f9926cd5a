/** A raw payload or any other dictionary of unknown content. */
export type Dict = { [key: string]: any };

/**
 * `undefined` is part of these aliases, so `timestamp?: Int` may be left out or set to `undefined`
 * outright, whichever way the compiler treats optional members. `Int` and `Num` are the same type
 * to it: a fraction in an `Int` member raises no error.
 */
export type Int = number | undefined;
export type Num = number | undefined;
export type Str = string | undefined;
export type Bool = boolean | undefined;
export type Strings = string[] | undefined;

/**
 * `string & {}` keeps the union from collapsing into plain `string`, so editors still suggest the
 * listed words while other texts are accepted. A switch over the listed words is therefore not
 * exhaustive and needs a default.
 */
export type OrderType = 'limit' | 'market' | (string & {});
export type OrderSide = 'buy' | 'sell' | (string & {});
export type MarketType = 'spot' | 'margin' | 'swap' | 'future' | 'option' | (string & {});
export type SubType = 'linear' | 'inverse' | 'quanto' | (string & {});

/**
 * Each bound may be missing without the other, and a missing one means no known bound, not 0. Test
 * for `undefined` first: at run time `5 < undefined` is false, and so is `5 > undefined`.
 */
export interface MinMax {
  min?: Num;
  max?: Num;
}

export interface Precisions {
  amount?: Num;
  price?: Num;
  cost?: Num;
  base?: Num;
  quote?: Num;
}

/** One tradable market; adapters may add members of their own. */
export interface Market extends Dict {
  /**
   * The index signature from `Dict` lets adapters add members, but it also makes a misspelt name
   * compile and read as `any`. Just the names declared here are checked.
   */
  id: string;
  lowercaseId?: Str;
  symbol: string;
  base: string;
  quote: string;
  settle?: Str;
  baseId: string;
  quoteId: string;
  settleId?: Str;
  /**
   * The compiler does not tie this word to the flags below. Code that builds or changes a market
   * has to keep both in step.
   */
  type: MarketType;
  spot: boolean;
  margin?: Bool;
  swap: boolean;
  future: boolean;
  option: boolean;
  index?: Bool;
  active?: Bool;
  contract: boolean;
  /**
   * Three states are possible, so `!linear` does not mean inverse: it also holds when nothing is
   * known, and `subType` has 'quanto' besides.
   */
  linear?: Bool;
  inverse?: Bool;
  /**
   * Unlike `Str` or `Num`, `SubType` has no `undefined` of its own, hence the explicit one.
   */
  subType?: SubType | undefined;
  taker?: Num;
  maker?: Num;
  contractSize?: Num;
  expiry?: Int;
  expiryDatetime?: Str;
  strike?: Num;
  optionType?: Str;
  precision: Precisions;
  /**
   * The object itself is required, while its kinds and their bounds are not:
   * `market.limits.amount?.min` needs its one question mark there.
   */
  limits: { leverage?: MinMax; amount?: MinMax; price?: MinMax; cost?: MinMax };
  marginModes?: { cross?: Bool; isolated?: Bool };
  created?: Int;
  info: any;
}

/** One network over which a currency travels. */
export interface Network extends Dict {
  id?: Str;
  name?: Str;
  network?: Str;
  active?: Bool;
  deposit?: Bool;
  withdraw?: Bool;
  fee?: Num;
  precision?: Num;
  limits: { withdraw?: MinMax; deposit?: MinMax };
  info: any;
}

/**
 * `networks` is required, so a currency without known networks has an empty map and loops over it
 * need no check. `precision` is one number here, not a set of them as in `Market`.
 */
export interface Currency extends Dict {
  id: string;
  numericId?: Int;
  code: string;
  precision?: Num;
  type?: Str;
  name?: Str;
  active?: Bool;
  deposit?: Bool;
  withdraw?: Bool;
  fee?: Num;
  fees: Dict;
  networks: { [code: string]: Network };
  /**
   * Any kind is accepted as a key, whereas `Market` names its four; a misspelt kind still compiles
   * here.
   */
  limits: { [kind: string]: MinMax };
  info: any;
}

/**
 * A dictionary holds one entry per key: if two entries share a code or symbol, the one stored
 * later replaces the earlier.
 */
export type Currencies = { [code: string]: Currency };
export type Markets = { [symbol: string]: Market };

/** What every record has that was made from one exchange object. */
interface Reported {
  /**
   * Not optional, so a record literal without it does not compile; being `any`, its value may
   * still be `undefined`.
   */
  info: any;
}

/**
 * The number and the text are independent to the compiler. Whoever sets or changes one has to
 * bring the other into line.
 */
interface Timed {
  timestamp?: Int;
  datetime?: Str;
}

/**
 * Apart from `symbol` and `info`, any figure may be missing. Fall back with `??` rather than `||`:
 * a `change` of 0 is a real value, which `||` would throw away.
 */
export interface Ticker extends Reported, Timed {
  symbol: string;
  high?: Num;
  low?: Num;
  bid?: Num;
  bidVolume?: Num;
  ask?: Num;
  askVolume?: Num;
  vwap?: Num;
  open?: Num;
  close?: Num;
  last?: Num;
  previousClose?: Num;
  change?: Num;
  percentage?: Num;
  average?: Num;
  baseVolume?: Num;
  quoteVolume?: Num;
  markPrice?: Num;
  indexPrice?: Num;
}
export type Tickers = { [symbol: string]: Ticker };

/** Price, amount and, where the exchange gives one, a count or an order id. */
export type BookLevel = number[];

/**
 * Unlike its neighbours, a book does not extend `Reported` and so declares no `info`.
 */
export interface OrderBook extends Timed {
  symbol?: Str;
  /**
   * Levels are read by index: in [100.5, 2] the price is 100.5 and the amount 2. The type is a
   * plain list of numbers, so the compiler does not check its length. A side without offers is an
   * empty list.
   */
  bids: BookLevel[];
  asks: BookLevel[];
  nonce?: Int;
}
export type OrderBooks = { [symbol: string]: OrderBook };

/** Open time, open, high, low, close, volume. */
export type OHLCV = [Num, Num, Num, Num, Num, Num];
/** A candle with its number of trades as the seventh element. */
export type OHLCVC = [Num, Num, Num, Num, Num, Num, Num];

/**
 * With all members optional, `{}` is a valid fee, which is how a required `fee` can say that
 * nothing is known.
 */
export interface Fee {
  type?: Str;
  currency?: Str;
  rate?: Num;
  cost?: Num;
}

export interface Trade extends Reported, Timed {
  id?: Str;
  symbol?: Str;
  order?: Str;
  type?: Str;
  side?: OrderSide | undefined;
  takerOrMaker?: Str;
  price?: Num;
  amount?: Num;
  cost?: Num;
  /**
   * Required here but optional in `Order`, so `trade.fee.cost` needs no check of `fee`, while
   * `order.fee?.cost` does.
   */
  fee: Fee;
  fees: Fee[];
}

/** One order; further members of an adapter stay in it. */
export interface Order extends Reported, Timed {
  id: string;
  clientOrderId?: Str;
  symbol?: Str;
  type?: Str;
  side?: Str;
  lastTradeTimestamp?: Int;
  lastUpdateTimestamp?: Int;
  price?: Num;
  amount?: Num;
  cost?: Num;
  average?: Num;
  /**
   * Nothing in the type derives `filled`, `remaining` and `amount` from one another. Check both
   * operands before calculating: at run time 5 - undefined is NaN.
   */
  filled?: Num;
  remaining?: Num;
  timeInForce?: Str;
  postOnly?: Bool;
  reduceOnly?: Bool;
  /**
   * An order without known trades carries an empty list, not `undefined`; `fees` below, by
   * contrast, may be missing.
   */
  trades: Trade[];
  stopPrice?: Num;
  triggerPrice?: Num;
  takeProfitPrice?: Num;
  stopLossPrice?: Num;
  status?: Str;
  fee?: Fee | undefined;
  fees?: Fee[];
}

/** One entry of `createOrders` and its kin. */
export interface OrderRequest {
  symbol: string;
  type: OrderType;
  side: OrderSide;
  amount?: Num;
  price?: Num;
  params?: Dict;
}

/** One entry of `editOrders`. */
export interface EditOrderRequest extends OrderRequest {
  /**
   * `symbol`, `type` and `side` stay required through `OrderRequest`, even if an edit changes
   * nothing but the price.
   */
  id: string;
}

/** One entry of `cancelOrdersForSymbols`. */
export interface CancellationRequest {
  /**
   * An order can be named by this or by `clientOrderId`. The compiler does not insist on either,
   * so code that takes an entry has to check.
   */
  id?: Str;
  symbol: string;
  clientOrderId?: Str;
}

export interface BalanceEntry {
  free?: Num;
  used?: Num;
  total?: Num;
  debt?: Num;
}

/**
 * Kept apart from the entries by code and joined to them by an intersection: a single interface
 * with an index signature of `BalanceEntry` would reject members such as `timestamp`, which is a
 * number. A figure can be reached from two sides, as `balance.free.BTC` and `balance.BTC.free`, so
 * a change has to reach both.
 */
interface BalanceMaps extends Reported, Timed {
  free: { [code: string]: Num };
  used: { [code: string]: Num };
  total: { [code: string]: Num };
  debt?: { [code: string]: Num };
}

/** By code, beside `info`, the times and the maps `free`, `used`, `total` and `debt`. */
export type Balance = BalanceMaps & { [code: string]: BalanceEntry };

export interface LedgerEntry extends Reported, Timed {
  id?: Str;
  direction?: 'in' | 'out' | (string & {}) | undefined;
  account?: Str;
  referenceId?: Str;
  referenceAccount?: Str;
  type?: Str;
  currency?: Str;
  amount?: Num;
  before?: Num;
  after?: Num;
  status?: Str;
  fee?: Fee | undefined;
}

export interface Position extends Reported, Timed {
  id?: Str;
  symbol: string;
  lastUpdateTimestamp?: Int;
  initialMargin?: Num;
  initialMarginPercentage?: Num;
  maintenanceMargin?: Num;
  maintenanceMarginPercentage?: Num;
  entryPrice?: Num;
  notional?: Num;
  leverage?: Num;
  unrealizedPnl?: Num;
  realizedPnl?: Num;
  /**
   * A count of contracts, not an amount of the underlying: 3 contracts with a `contractSize` of
   * 0.01 stand for 0.03.
   */
  contracts?: Num;
  contractSize?: Num;
  marginRatio?: Num;
  liquidationPrice?: Num;
  markPrice?: Num;
  lastPrice?: Num;
  collateral?: Num;
  marginMode?: Str;
  side?: Str;
  percentage?: Num;
  stopLossPrice?: Num;
  takeProfitPrice?: Num;
  hedged?: Bool;
}

export interface Liquidation extends Reported, Timed {
  symbol: string;
  contracts?: Num;
  contractSize?: Num;
  price?: Num;
  side?: Str;
  baseValue?: Num;
  quoteValue?: Num;
}

export interface OpenInterest extends Reported, Timed {
  symbol: string;
  baseVolume?: Num;
  quoteVolume?: Num;
  openInterestAmount?: Num;
  openInterestValue?: Num;
}
export type OpenInterests = { [symbol: string]: OpenInterest };

/**
 * `fee` cannot be applied without `percentage`: on an amount of 50, 0.001 is either a flat 0.001
 * or, as a share, 0.05. An `undefined` flag leaves that open and is not the same as false.
 */
export interface FeeTerms {
  fee?: Num;
  percentage?: Bool;
}

export interface DepositWithdrawFee extends Reported {
  withdraw: FeeTerms;
  deposit: FeeTerms;
  networks: { [code: string]: { withdraw: FeeTerms; deposit: FeeTerms } };
}
export type DepositWithdrawFees = { [code: string]: DepositWithdrawFee };

/** A deposit or a withdrawal. */
export interface Transaction extends Reported, Timed {
  id?: Str;
  txid?: Str;
  network?: Str;
  address?: Str;
  addressTo?: Str;
  addressFrom?: Str;
  tag?: Str;
  tagTo?: Str;
  tagFrom?: Str;
  /**
   * One record serves both directions, and this may be `undefined`: do not take whatever is not a
   * 'deposit' for a withdrawal.
   */
  type?: 'deposit' | 'withdrawal' | (string & {}) | undefined;
  amount?: Num;
  currency?: Str;
  status?: Str;
  updated?: Int;
  fee?: Fee | undefined;
  internal?: Bool;
  comment?: Str;
}

export interface Transfer extends Reported, Timed {
  id?: Str;
  currency?: Str;
  amount?: Num;
  fromAccount?: Str;
  toAccount?: Str;
  status?: Str;
}

export interface DepositAddress extends Reported {
  currency: string;
  network?: Str;
  address: string;
  /**
   * On networks that use tags, the address alone does not identify the receiver, so hand both on
   * together.
   */
  tag?: Str;
}
/**
 * The key may be a currency code or a network. Take the currency from the entry's own `currency`,
 * not from the key.
 */
export type DepositAddresses = { [codeOrNetwork: string]: DepositAddress };

export interface Account extends Reported {
  id?: Str;
  type?: Str;
  code?: Str;
}

export interface TradingFee extends Reported {
  symbol: string;
  maker?: Num;
  taker?: Num;
  percentage?: Bool;
  tierBased?: Bool;
}
export type TradingFees = { [symbol: string]: TradingFee };

/**
 * The current, next and previous rates each have their own pair of times, separate from the
 * `timestamp` and `datetime` of the record. Rates can be 0 or negative, so test for `undefined`,
 * not for truth.
 */
export interface FundingRate extends Reported, Timed {
  symbol: string;
  markPrice?: Num;
  indexPrice?: Num;
  interestRate?: Num;
  estimatedSettlePrice?: Num;
  fundingRate?: Num;
  fundingTimestamp?: Int;
  fundingDatetime?: Str;
  nextFundingRate?: Num;
  nextFundingTimestamp?: Int;
  nextFundingDatetime?: Str;
  previousFundingRate?: Num;
  previousFundingTimestamp?: Int;
  previousFundingDatetime?: Str;
  interval?: Str;
}
export type FundingRates = { [symbol: string]: FundingRate };

export interface FundingRateHistoryEntry extends Reported, Timed {
  symbol: string;
  fundingRate?: Num;
}

export interface FundingHistoryEntry extends Reported, Timed {
  symbol?: Str;
  code?: Str;
  id?: Str;
  amount?: Num;
  rate?: Num;
}

export interface Leverage extends Reported {
  symbol: string;
  marginMode?: Str;
  longLeverage?: Num;
  shortLeverage?: Num;
}
export type Leverages = { [symbol: string]: Leverage };

export interface LeverageTier extends Reported {
  tier?: Num;
  symbol?: Str;
  currency?: Str;
  minNotional?: Num;
  maxNotional?: Num;
  maintenanceMarginRate?: Num;
  maxLeverage?: Num;
}
/**
 * Holds a list per symbol, unlike the maps of single records around it. The type promises no order
 * of the tiers.
 */
export type LeverageTiers = { [symbol: string]: LeverageTier[] };

export interface MarginMode extends Reported {
  symbol: string;
  marginMode?: Str;
}
export type MarginModes = { [symbol: string]: MarginMode };

export interface MarginModification extends Reported, Timed {
  symbol: string;
  type?: 'add' | 'reduce' | 'set' | (string & {}) | undefined;
  marginMode?: Str;
  amount?: Num;
  code?: Str;
  total?: Num;
  status?: Str;
}

export interface BorrowRate extends Reported, Timed {
  currency?: Str;
  rate?: Num;
  /**
   * Rates compare only over equal periods: 0.01 for a day costs far more than 0.01 for a year.
   */
  period?: Int;
}
export type BorrowRates = { [code: string]: BorrowRate };

export interface IsolatedBorrowRate extends Reported, Timed {
  symbol: string;
  base?: Str;
  baseRate?: Num;
  quote?: Str;
  quoteRate?: Num;
  period?: Int;
}
export type IsolatedBorrowRates = { [symbol: string]: IsolatedBorrowRate };

export interface BorrowInterest extends Reported, Timed {
  symbol?: Str;
  currency?: Str;
  interest?: Num;
  interestRate?: Num;
  amountBorrowed?: Num;
  marginMode?: Str;
}

/** What borrowing and repaying on margin give back. */
export interface MarginLoan extends Reported, Timed {
  id?: Str;
  currency?: Str;
  amount?: Num;
  symbol?: Str;
}

export interface LastPrice extends Reported, Timed {
  symbol: string;
  price?: Num;
  side?: Str;
}
export type LastPrices = { [symbol: string]: LastPrice };

export interface LongShortRatio extends Reported, Timed {
  symbol?: Str;
  timeframe?: Str;
  longShortRatio?: Num;
}

export interface ADLRank extends Reported, Timed {
  symbol: string;
  rank?: Num;
  rating?: Str;
  percentage?: Num;
}

export interface Greeks extends Reported, Timed {
  symbol: string;
  delta?: Num;
  gamma?: Num;
  theta?: Num;
  vega?: Num;
  rho?: Num;
  bidSize?: Num;
  askSize?: Num;
  bidImpliedVolatility?: Num;
  askImpliedVolatility?: Num;
  markImpliedVolatility?: Num;
  bidPrice?: Num;
  askPrice?: Num;
  markPrice?: Num;
  lastPrice?: Num;
  underlyingPrice?: Num;
}
export type AllGreeks = { [symbol: string]: Greeks };

export interface Option extends Reported, Timed {
  currency?: Str;
  symbol: string;
  impliedVolatility?: Num;
  openInterest?: Num;
  bidPrice?: Num;
  askPrice?: Num;
  midPrice?: Num;
  markPrice?: Num;
  lastPrice?: Num;
  underlyingPrice?: Num;
  change?: Num;
  percentage?: Num;
  baseVolume?: Num;
  quoteVolume?: Num;
}
export type OptionChain = { [symbol: string]: Option };

export interface Conversion extends Reported, Timed {
  id?: Str;
  fromCurrency?: Str;
  fromAmount?: Num;
  toCurrency?: Str;
  toAmount?: Num;
  price?: Num;
  /**
   * A bare number without a currency, not a `Fee` object as in `Trade`.
   */
  fee?: Num;
}

/** How a dated contract was settled. */
export interface Settlement extends Reported, Timed {
  symbol?: Str;
  price?: Num;
}

export interface VolatilityPoint extends Reported, Timed {
  volatility?: Num;
}

export interface ExchangeStatus extends Reported {
  status?: 'ok' | 'maintenance' | (string & {}) | undefined;
  updated?: Int;
  eta?: Int;
  url?: Str;
}

export interface PositionMode extends Reported {
  /**
   * `undefined` means that the mode is not known; a plain `!hedged` would treat that like false.
   */
  hedged?: Bool;
}
