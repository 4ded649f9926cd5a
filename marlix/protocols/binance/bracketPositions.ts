// Positions whose margins and liquidation price follow from the brackets of their market: binance and aster.
import type { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import { precisionFromString } from '../../base/precision.ts';
import type { Dict, Market, Num, Position, Str } from '../../base/records.ts';
import { withDatetimes } from '../../base/support/completion.ts';
import { numberToString, omitZero, safeString2, safeStringN, safeText } from '../../base/support/index.ts';

// The adapter keeps the brackets in the option `leverageBrackets`. Every division cuts toward zero.

/** By symbol, in rising order: from which notional value on a maintenance-margin rate holds. */
export type LeverageBrackets = { [symbol: string]: [floor: Str, rate: Str][] };

/** What the formulas need of a position. */
interface Holding {
  market: Market;
  isLinear: boolean;
  /** Below zero for a short position: its value or, where that is not told, its amount. */
  signedSize: Str;
  notional: Str;
  entryPrice: Str;
  maintenanceRate: Str;
  /** The entry price, below zero unless the position is short. */
  signedEntry: Str;
  /** 1 for a short position and -1 for a long one, plus the maintenance rate if linear, else minus it. */
  factor: Str;
}

const add = (a: Str, b: Str): Str => Precise.stringAdd(a, b);
const subtract = (a: Str, b: Str): Str => Precise.stringSub(a, b);
const multiply = (a: Str, b: Str): Str => Precise.stringMul(a, b);
const divide = (a: Str, b: Str, decimals?: number): Str => Precise.stringDiv(a, b, decimals);
const cut = (value: Str, decimals: Num): Str =>
  decimals === undefined ? undefined : divide(value, '1', decimals);
const round = (value: Str, decimals: Num): Str =>
  decimals === undefined ? undefined : cut(add(value, `0.${'0'.repeat(decimals)}5`), decimals);
const decimalsOf = (step: Num): Num => precisionFromString(numberToString(step));
const percentOf = (part: Str, whole: Str): Str => multiply(divide(part, whole, 4), '100');

/** The brackets of an answer that lists them by market. */
export function parseLeverageBrackets(exchange: Exchange, response: unknown): LeverageBrackets {
  const table: LeverageBrackets = {};
  for (const raw of exchange.recordsOf(response)) {
    const { symbol } = contractOf(exchange, raw);
    if (!symbol) continue;
    table[symbol] = exchange
      .safeRecords(raw, 'brackets')
      .map((bracket) => [
        safeStringN(bracket, ['notionalFloor', 'qtyFloor', 'qtylFloor']),
        safeText(bracket, 'maintMarginRatio'),
      ]);
  }
  return table;
}

/** An entry of the list of position risks. It tells the liquidation price, from which a cross collateral follows. */
export function parseRiskEntry(exchange: Exchange, raw: Dict, market?: Market): Position {
  const holding = holdingOf(exchange, raw, market);
  const { notional, signedSize, maintenanceRate } = holding;
  const contracts = Precise.stringAbs(safeText(raw, 'positionAmt'));
  const liquidationPrice = omitZero(safeText(raw, 'liquidationPrice'));
  const isolatedMargin = safeText(raw, 'isolatedMargin');
  const marginMode =
    safeText(raw, 'marginType') ??
    (isolatedMargin && (Precise.stringEq(isolatedMargin, '0') ? 'cross' : 'isolated'));
  const collateral =
    (marginMode === 'cross' ? crossCollateral(holding, contracts, liquidationPrice) : isolatedMargin) ?? '0';
  const maintenanceMargin = multiply(maintenanceRate, notional) ?? safeText(raw, 'maintMargin');
  const leverage = safeText(raw, 'leverage');
  const toldMargin = safeText(raw, 'initialMargin');
  const initialRate = leverage ? divide('1', leverage, 8) : divide(toldMargin, notional, 8);
  const initialMargin = leverage ? cut(multiply(notional, initialRate), 8) : toldMargin;
  const profit = safeText(raw, 'unRealizedProfit');
  const sign = Math.sign(Number(signedSize));
  return exchange.safePosition({
    ...commonFields(exchange, raw, holding),
    ...numbersOf(exchange, {
      contracts,
      unrealizedPnl: profit,
      liquidationPrice,
      collateral,
      markPrice: omitZero(safeText(raw, 'markPrice')),
      entryPrice: holding.entryPrice,
      initialMargin,
      initialMarginPercentage: initialRate,
      maintenanceMargin,
      marginRatio: round(divide(maintenanceMargin, collateral), 4),
      percentage: percentOf(profit, initialMargin),
    }),
    marginMode,
    side: sign > 0 ? 'long' : sign < 0 ? 'short' : undefined,
    stopLossPrice: undefined,
    takeProfitPrice: undefined,
  });
}

/**
 * The positions of an account's snapshot, each with the cross wallet of its margin currency added; one that has no
 * such wallet is left out.
 */
export function accountEntries(exchange: Exchange, account: Dict, filterClosed: boolean): [Dict, Market][] {
  const wallets = new Map(
    exchange.safeRecords(account, 'assets').map((asset) => {
      const crossWalletBalance = safeText(asset, 'crossWalletBalance');
      const crossMargin = add(crossWalletBalance, safeText(asset, 'crossUnPnl'));
      return [exchange.safeCurrencyCode(safeText(asset, 'asset')), { crossMargin, crossWalletBalance }];
    }),
  );
  return exchange.safeRecords(account, 'positions').flatMap((raw): [Dict, Market][] => {
    const market = contractOf(exchange, raw);
    const code = market.linear ? market.quote : market.base;
    const wallet = code && wallets.get(code);
    const isClosed = ['0', '0.00000000'].includes(safeText(raw, 'maintMargin')!);
    return wallet && !(filterClosed && isClosed) ? [[{ ...raw, ...wallet }, market]] : [];
  });
}

/** One of those entries. It tells the wallet, from which the liquidation price follows. */
export function parseAccountEntry(exchange: Exchange, raw: Dict, market?: Market): Position {
  const holding = holdingOf(exchange, raw, market);
  const leverage = safeText(raw, 'leverage');
  const initialMargin = safeText(raw, 'initialMargin');
  const maintenanceMargin = safeText(raw, 'maintMargin');
  const profit = safeText(raw, 'unrealizedProfit');
  const value = multiply(multiply(leverage, initialMargin), holding.entryPrice);
  const contracts =
    Precise.stringAbs(safeText(raw, 'positionAmt')) ??
    round(divide(value, numberToString(holding.market.contractSize)), 0);
  const isIsolated =
    exchange.safeBool(raw, 'isolated') ?? !Precise.stringEq(safeText(raw, 'isolatedMargin'), '0');
  const wallet = safeText(raw, isIsolated ? 'isolatedWallet' : 'crossWalletBalance');
  const collateral = isIsolated ? add(wallet, profit) : safeText(raw, 'crossMargin');
  const ifOpen = (text: Str) => (Precise.stringEq(holding.signedSize, '0') ? undefined : text);
  return withDatetimes({
    ...commonFields(exchange, raw, holding),
    ...numbersOf(exchange, {
      initialMargin,
      initialMarginPercentage: divide('1', leverage, 8),
      maintenanceMargin,
      entryPrice: ifOpen(holding.entryPrice),
      unrealizedPnl: profit,
      contracts,
      marginRatio: ifOpen(round(divide(maintenanceMargin, collateral), 4)),
      liquidationPrice: ifOpen(liquidationPriceOf(holding, contracts, wallet)),
      markPrice: undefined,
      collateral,
      percentage: ifOpen(percentOf(profit, initialMargin)),
    }),
    marginMode: isIsolated ? 'isolated' : 'cross',
    side: ifOpen(Precise.stringLt(holding.signedSize, '0') ? 'short' : 'long'),
  }) as Position;
}

function contractOf(exchange: Exchange, raw: Dict, givenMarket?: Market): Market {
  const market = exchange.safeMarket(safeText(raw, 'symbol'), givenMarket, undefined, 'contract');
  // Only linear contracts share the id of a pair.
  return market.spot ? { ...market, symbol: exchange.symbolOfPosition(market), linear: true } : market;
}

function holdingOf(exchange: Exchange, raw: Dict, givenMarket?: Market): Holding {
  const market = contractOf(exchange, raw, givenMarket);
  const toldNotional = safeString2(raw, 'notional', 'notionalValue');
  const isLinear = toldNotional === undefined ? market.linear === true : raw.notional !== undefined;
  const signedSize = toldNotional ?? safeText(raw, 'positionAmt');
  const notional = Precise.stringAbs(toldNotional ?? valueOf(raw, market, isLinear));
  const brackets = exchange.safeList(exchange.options.leverageBrackets, market.symbol, []);
  let maintenanceRate: Str;
  for (const [floor, rate] of brackets) {
    if (!Precise.stringGe(notional, numberToString(floor))) break;
    maintenanceRate = numberToString(rate);
  }
  const direction = Precise.stringLt(signedSize, '0') ? '1' : '-1';
  const entryPrice = safeText(raw, 'entryPrice');
  return {
    market,
    isLinear,
    signedSize,
    notional,
    entryPrice,
    maintenanceRate,
    signedEntry: multiply(entryPrice, direction),
    factor: isLinear ? add(direction, maintenanceRate) : subtract(direction, maintenanceRate),
  };
}

/** Linear contracts are worth quote money, inverse ones coins. */
function valueOf(raw: Dict, market: Market, isLinear: boolean): Str {
  const size = multiply(safeText(raw, 'positionAmt'), numberToString(market.contractSize));
  const markPrice = omitZero(safeText(raw, 'markPrice'));
  return isLinear ? multiply(size, markPrice) : divide(size, markPrice);
}

/** The wallet that the position would have used up at its liquidation price. */
function crossCollateral(holding: Holding, contracts: Str, liquidationPrice: Str): Str {
  const { market, signedEntry, factor } = holding;
  const { base, quote, price } = market.precision;
  if (holding.isLinear) {
    const perContract = subtract(multiply(liquidationPrice, factor), signedEntry);
    return cut(multiply(perContract, contracts), decimalsOf(quote ?? price));
  }
  const size = multiply(contracts, numberToString(market.contractSize));
  const perUnit = subtract(divide('1', signedEntry), divide(factor, liquidationPrice));
  return cut(multiply(size, perUnit), decimalsOf(base));
}

/** The same equation, solved for the price. A wallet that no price can use up has none. */
function liquidationPriceOf(holding: Holding, contracts: Str, wallet: Str): Str {
  const { market, signedEntry, factor } = holding;
  const size = multiply(contracts, numberToString(market.contractSize));
  const exact = holding.isLinear
    ? add(divide(wallet, multiply(contracts, factor)), divide(signedEntry, factor))
    : divide(multiply(size, factor), subtract(multiply(divide('1', signedEntry), size), wallet));
  const price = round(exact, decimalsOf(market.precision.price));
  return price?.startsWith('-') ? undefined : price;
}

function commonFields(exchange: Exchange, raw: Dict, { market, notional, maintenanceRate }: Holding): Dict {
  return {
    info: raw,
    id: undefined,
    symbol: market.symbol,
    timestamp: exchange.safeIntegerOmitZero(raw, 'updateTime'),
    contractSize: market.contractSize,
    leverage: exchange.safeNumber(raw, 'leverage'),
    notional: exchange.parseNumber(notional),
    maintenanceMarginPercentage: exchange.parseNumber(maintenanceRate),
    hedged: raw.positionSide !== 'BOTH',
  };
}

function numbersOf(exchange: Exchange, amounts: { [name: string]: Str }): Dict {
  return Object.fromEntries(
    Object.entries(amounts).map(([name, text]) => [name, exchange.parseNumber(text)]),
  );
}
