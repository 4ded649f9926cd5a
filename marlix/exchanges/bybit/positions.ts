/*
 * Reads and changes contract positions, margin modes, leverage, risk limit tiers and margin loans
 * through the exchange's v5 endpoints. Fetching methods resolve a market and category, send one
 * request or hand over to cursor paging, then pass the raw entries to a parse method that fills
 * the unified record. Those parsers take an optional market or currency as a fallback and do no
 * requests of their own. The leverage of a symbol is read from its position, while the margin mode
 * is read from the account. Markets must be loaded before a symbol or currency is looked up, so
 * most public methods await loadMarkets first.
 */
import { ArgumentsRequired, BadRequest, NotSupported, OperationFailed } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  ADLRank,
  BorrowInterest,
  BorrowRate,
  Currency,
  Dict,
  FundingHistoryEntry,
  Int,
  Leverage,
  LeverageTier,
  LeverageTiers,
  Liquidation,
  MarginLoan,
  MarginMode,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import { BybitFunds } from './funds.ts';

/**
 * Read in both directions: setAccountMarginMode looks up the exchange's word by key, and
 * parseMarginModeType inverts the table. The values must therefore stay distinct, or one mode
 * would vanish from the inverted table.
 */
const marginModeIds = {
  isolated: 'ISOLATED_MARGIN',
  cross: 'REGULAR_MARGIN',
  portfolio: 'PORTFOLIO_MARGIN',
};

/**
 * Milliseconds, the unit of the timestamps here. Both constants serve as the period of a borrow
 * rate, and the day also sizes the default window of the rate history.
 */
const hourMs = 3_600_000;
const dayMs = 24 * hourMs;

/** Positions, their margin and leverage, and borrowed money. */
export class BybitPositions extends BybitFunds {
  /**
   * Asks for the position list of one symbol and reduces it to a single position. The time of the
   * response replaces the creation time that parsePosition found, so the timestamp tells when the
   * position was seen.
   */
  override async fetchPosition(symbol: string, params: Dict = {}): Promise<Position> {
    const [market, request] = await this.requestForSymbol('fetchPosition', symbol, params);
    const response = await this.privateGetV5PositionList(request);
    const entries = this.safeList2(response.result, 'list', 'dataList', []);
    const timestamp = this.safeInteger(response, 'time');
    // In hedge mode each side has an entry, which may be empty.
    const isOpen = (raw: Dict) => this.omitZero(this.safeString(raw, 'size')) !== undefined;
    // An entry with a nonzero size wins. With none open, the first entry is parsed, and an empty
    // list falls back to an empty record, so the caller still gets a position rather than an
    // exception from reading a missing entry.
    const position = this.parsePosition(entries.find(isOpen) ?? entries[0] ?? {}, market);
    return { ...position, timestamp, datetime: this.iso8601(timestamp) };
  }

  /**
   * Fetches the open positions of one symbol or of a whole category. An empty array counts as no
   * symbol, and two or more are refused before any position request goes out.
   */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // One symbol may come without a list around it.
    const wanted = [symbols ?? []].flat();
    if (wanted.length > 1) {
      throw new ArgumentsRequired(
        `${this.id} fetchPositions() does not accept an array with more than one symbol`,
      );
    }
    const [symbol] = wanted;
    // Paging is decided before a request is built. The page size of 200 matches the limit of the
    // single request below.
    if (this.wantsPages('fetchPositions', params)) {
      return this.fetchPagesByCursor('fetchPositions', symbol, undefined, undefined, params, 200);
    }
    const market = this.marketOrNull(symbol);
    const [category, query] = this.getBybitType('fetchPositions', market, params);
    // The settlement filter is added only for linear requests without a symbol; otherwise the
    // spread of a falsy value adds nothing. Extra parameters come after the limit and can replace
    // it, while the category comes last, so the resolved one stands.
    const request = {
      symbol: market?.id,
      ...(category === 'linear' && symbol === undefined && this.settlementFilter(query)),
      limit: 200,
      ...query,
      category,
    };
    const entries = this.addPaginationCursorToResult(await this.privateGetV5PositionList(request));
    // An entry may wrap the position in a data field beside is_valid. The wrapper is removed when
    // data is present; other entries pass through as they are.
    const positions = entries.map((entry) => ('is_valid' in entry && entry.data) || entry);
    return this.parsePositions(positions, symbol === undefined ? undefined : [symbol]);
  }

  /**
   * Fetches closed positions from the closed profit and loss list, which parsePosition reads with
   * the same code as open ones.
   */
  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    // Taken out of the parameters because the endpoint is sent endTime; left in, it would travel
    // along under its unified name as well.
    const { until, ...others } = params;
    const [category, query] = this.handleSubTypeAndParams('fetchPositionsHistory', market, others, 'linear');
    // The request can name only one symbol. For two or more, the whole category is queried and the
    // choice is made afterwards through the wanted list, so a limited answer may hold fewer
    // matches than the limit.
    const request = {
      category,
      symbol: symbols?.length === 1 ? market!.id : undefined,
      startTime: since,
      endTime: until,
      limit,
    };
    const response = await this.privateGetV5PositionClosedPnl({ ...request, ...query });
    const wanted = symbols?.length ? symbols : undefined;
    const positions = this.parsePositions(this.safeList(response.result, 'list', []), wanted);
    return this.filterBySinceLimit(positions, this.startOfCaller(params, since), limit);
  }

  /** Reads an open position, or the closing of one, which tells the side of the order that closed it. */
  override parsePosition(raw: Dict, market?: Market): Position {
    // The contract hint settles ids that a spot and a contract market could share.
    const ofPosition = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    const contractSize = this.safeString(ofPosition, 'contractSize');
    // Open entries carry size and closed ones qty. The sign is dropped because the direction is
    // told separately by side.
    const size = Precise.stringAbs(this.safeString2(raw, 'size', 'qty'));
    const markPrice = this.safeString(raw, 'markPrice');
    // A zero entry price means there is none, so it becomes undefined instead of a price that
    // later divisions would use.
    const entryPrice = this.omitZero(this.safeStringN(raw, ['entryPrice', 'avgPrice', 'avgEntryPrice']));
    // Inverse contracts are sized in the quote currency, so the value in the settle currency comes
    // from dividing by the mark price: 1000 contracts of size 1 at a mark of 50000 give 0.02. For
    // the others the exchange's own value is taken.
    const notional = ofPosition.inverse
      ? Precise.stringDiv(Precise.stringMul(size, contractSize), markPrice)
      : this.safeString2(raw, 'positionValue', 'cumExitValue');
    // The margins stay strings here, so the percentages and the ratio below are computed with
    // exact decimals and turned into numbers only at the end.
    const { initialMargin, maintenanceMargin, collateral } = this.marginOf(raw, ofPosition, size, entryPrice);
    const positionIdx = this.safeString(raw, 'positionIdx');
    return this.safePosition({
      info: raw,
      symbol: this.symbolOfPosition(ofPosition),
      timestamp: this.safeInteger2(raw, 'createdTime', 'createdAt'),
      lastUpdateTimestamp:
        this.parse8601(this.safeString(raw, 'updated_at')) ??
        this.safeInteger2(raw, 'updatedTime', 'updatedAt'),
      initialMargin: this.parseNumber(initialMargin),
      initialMarginPercentage: this.parseNumber(Precise.stringDiv(initialMargin, notional)),
      maintenanceMargin: this.parseNumber(maintenanceMargin),
      maintenanceMarginPercentage: this.parseNumber(Precise.stringDiv(maintenanceMargin, notional)),
      entryPrice: this.parseNumber(entryPrice),
      notional: this.parseNumber(notional),
      leverage: this.safeNumber(raw, 'leverage'),
      unrealizedPnl: this.safeNumberOmitZero(raw, 'unrealisedPnl'),
      realizedPnl: this.safeNumber2(raw, 'curRealisedPnl', 'closedPnl'),
      contracts: this.parseNumber(size),
      contractSize: this.parseNumber(contractSize),
      marginRatio: this.parseNumber(Precise.stringDiv(maintenanceMargin, collateral, 4)),
      liquidationPrice: this.safeNumberOmitZero(raw, 'liqPrice'),
      markPrice: this.parseNumber(markPrice),
      lastPrice: this.safeNumber(raw, 'avgExitPrice'),
      collateral: this.parseNumber(collateral),
      side: this.sideOfPosition(raw, positionIdx),
      stopLossPrice: this.safeNumber2(raw, 'stop_loss', 'stopLoss'),
      takeProfitPrice: this.safeNumber2(raw, 'take_profit', 'takeProfit'),
      hedged: positionIdx === undefined ? undefined : positionIdx !== '0',
    });
  }

  /**
   * Settles the direction from the position index if it is nonzero, and otherwise from the side.
   * Any side other than Buy or Sell yields undefined, as for an empty one-way position.
   */
  private sideOfPosition(raw: Dict, positionIdx: Str): Str {
    if (positionIdx !== undefined && positionIdx !== '0') return positionIdx === '1' ? 'long' : 'short';
    const side = this.safeString(raw, 'side');
    if (side !== 'Buy' && side !== 'Sell') return undefined;
    // Only the closing record has closedSize, and its side belongs to the closing order, so the
    // meaning flips. Buy without closedSize is a long, while Buy with closedSize closed a short.
    const isClosing = 'closedSize' in raw;
    return (side === 'Buy') === isClosing ? 'short' : 'long';
  }

  /** What the exchange leaves out follows from the price of liquidation. */
  private marginOf(raw: Dict, { settle, inverse }: Market, size: Str, entryPrice: Str) {
    const margin = {
      initialMargin: this.safeString2(raw, 'positionIM', 'cumEntryValue'),
      maintenanceMargin: this.safeString(raw, 'positionMM'),
      collateral: this.safeString(raw, 'positionBalance'),
    };
    // A missing or zero liquidation price leaves nothing to measure a distance from, so the values
    // are returned as sent.
    const liquidationPrice = this.omitZero(this.safeString(raw, 'liqPrice'));
    if (!liquidationPrice) return margin;
    const distanceFrom = (price: Str) => Precise.stringAbs(Precise.stringSub(price, liquidationPrice));
    // For USDC contracts only the collateral is computed: distance to liquidation times size, plus
    // maintenance margin, plus unrealised profit. With entry 100, liquidation 80, size 2,
    // maintenance 1 and profit 5, that is 40 + 1 + 5 = 46.
    if (settle === 'USDC') {
      const usesMark = this.options.useMarkPriceForPositionCollateral;
      // The option chooses between mark price and entry price as the point from which the distance
      // is measured, which changes the collateral reported for the same position.
      const reference = usesMark ? this.safeString(raw, 'markPrice') : entryPrice;
      const reserve = Precise.stringMul(distanceFrom(reference), size);
      const held = Precise.stringAdd(reserve, margin.maintenanceMargin);
      // The profit may arrive as an empty string, which is no number, so it counts as zero.
      const collateral = Precise.stringAdd(held, this.safeString(raw, 'unrealisedPnl') || '0');
      return { ...margin, collateral };
    }
    const leverage = this.safeString(raw, 'leverage');
    const bankruptcyPrice = this.omitZero(this.safeString(raw, 'bustPrice'));
    // The gap between the bankruptcy and liquidation prices is what maintenance margin covers. For
    // a linear contract of size 2 with prices 90 and 91, the result is 2.
    const reserve = Precise.stringMul(distanceFrom(bankruptcyPrice), size);
    // An inverse contract's value goes with 1 / price, so the gap is divided by the product of
    // both prices. With size 1000 and prices 100 and 125, that is 25000 / 12500 = 2.
    const maintenanceMargin = inverse
      ? Precise.stringDiv(reserve, Precise.stringMul(bankruptcyPrice, liquidationPrice))
      : reserve;
    // Position value at entry divided by leverage. Linear: 2 × 100 / 10 = 20. Inverse: 1000 /
    // (50000 × 10) = 0.002.
    const initialMargin = inverse
      ? Precise.stringDiv(size, Precise.stringMul(entryPrice, leverage))
      : Precise.stringDiv(Precise.stringMul(size, entryPrice), leverage);
    // The two margins have opposite priorities. An initial margin sent by the exchange beats the
    // computed one, whereas the computed maintenance margin beats the one sent, which remains only
    // as the fallback when no bankruptcy price is known.
    return {
      ...margin,
      initialMargin: margin.initialMargin || initialMargin,
      maintenanceMargin: maintenanceMargin ?? margin.maintenanceMargin,
    };
  }

  /** The exchange tells the ranks of one market at a time. */
  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    if (!symbols?.length) {
      throw new ArgumentsRequired(`${this.id} fetchPositionsADLRank() requires a symbols argument`);
    }
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    // The requests run side by side, and the lists keep the order of the symbols. If one request
    // fails, the whole call rejects and no partial ranks are returned.
    const lists = await Promise.all(
      wanted.map(async (symbol) => {
        const [, request] = await this.requestForSymbol('fetchPositionsADLRank', symbol, params);
        const response = await this.privateGetV5PositionList(request);
        return this.safeList(response.result, 'list', []);
      }),
    );
    return this.parseADLRanks(lists.flat(), wanted);
  }

  /**
   * The rank is passed on as the exchange gives it, with the time of the position's last update.
   */
  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      rank: this.safeInteger(raw, 'adlRankIndicator'),
      timestamp: this.safeInteger(raw, 'updatedTime'),
    });
  }

  /**
   * Liquidations are read from the account's executions, narrowed to the type BustTrade, so a
   * liquidation filled in several parts appears as several entries.
   */
  override async fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyLiquidations', params)) {
      return this.fetchPagesByCursor('fetchMyLiquidations', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const query = { limit, ...params };
    const executions = await this.fetchExecutions('fetchMyLiquidations', 'BustTrade', market, since, query);
    return this.parseLiquidations(executions, market, since, limit);
  }

  /**
   * Quantity and price stay strings here; safeLiquidation gets them together with the resolved
   * market to complete the record.
   */
  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      contracts: this.safeString(raw, 'execQty'),
      price: this.safeString(raw, 'execPrice'),
      timestamp: this.safeInteger(raw, 'execTime'),
    };
    return this.safeLiquidation(liquidation, own);
  }

  /**
   * Funding payments are executions of the type Funding, fetched by the same helper as
   * liquidations and parsed as incomes.
   */
  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingHistory', params)) {
      return this.fetchPagesByCursor('fetchFundingHistory', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    // The page size goes out under two names. Only size has a default, 100, and the caller's
    // parameters come last and can replace either.
    const query = { size: limit ?? 100, limit, ...params };
    const executions = await this.fetchExecutions('fetchFundingHistory', 'Funding', market, since, query);
    return this.parseIncomes(executions, market, since, limit);
  }

  /**
   * The exchange reports funding as a fee, so the sign is turned to show the effect on the
   * balance: a fee of 0.5 becomes -0.5, and a fee of -0.5 becomes an income of 0.5.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    const { symbol, settle } = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    return this.withDatetimes({
      info: raw,
      symbol,
      code: settle,
      timestamp: this.safeInteger(raw, 'execTime'),
      id: this.safeString(raw, 'execId'),
      amount: this.parseNumber(Precise.stringNeg(this.safeString(raw, 'execFee'))),
      rate: this.safeNumber(raw, 'feeRate'),
    });
  }

  /**
   * Takes one of three routes. A unified account changes the mode for the whole account and
   * ignores the symbol; otherwise a USDC market also goes to the account endpoint, and other
   * markets are switched one symbol at a time.
   */
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const isUnified = await this.isAnyUnified();
    if (isUnified) {
      const choice = 'marginMode must be either [isolated, cross, portfolio]';
      return this.setAccountMarginMode(marginMode, ['isolated', 'cross', 'portfolio'], choice, params);
    }
    if (symbol === undefined) {
      throw new ArgumentsRequired(
        `${this.id} setMarginMode() requires a symbol parameter for non unified account`,
      );
    }
    const market = this.market(symbol);
    if (market.settle === 'USDC') {
      const choice = 'for usdc market marginMode must be either [cross, portfolio]';
      return this.setAccountMarginMode(marginMode, ['cross', 'portfolio'], choice, params);
    }
    // The position in the array is the number sent: cross is 0 and isolated is 1, so the order
    // must not change. An unknown mode gives -1 and is refused.
    const tradeMode = ['cross', 'isolated'].indexOf(marginMode);
    if (tradeMode < 0) {
      throw new NotSupported(
        `${this.id} setMarginMode() with symbol marginMode must be either [isolated, cross]`,
      );
    }
    const [category, others] = this.getBybitType('setPositionMode', market, params);
    // The leverage names are taken out so that none of their spellings reaches the request through
    // the remaining parameters.
    const { leverage, sellLeverage, buyLeverage, sell_leverage, buy_leverage, ...query } = others;
    // A plain leverage wins for both sides. If only one side is given, the other takes its value:
    // buyLeverage 5 alone gives 5 and 5, while buyLeverage 5 with sellLeverage 3 keeps them apart.
    const sell = leverage ?? sell_leverage ?? sellLeverage ?? buy_leverage ?? buyLeverage;
    const buy = leverage ?? buy_leverage ?? buyLeverage ?? sell;
    // Checking buy is enough, since it falls back to sell and is undefined only when no spelling
    // was given.
    if (buy === undefined) {
      throw new ArgumentsRequired(
        `${this.id} setMarginMode() requires a leverage parameter or sell_leverage and buy_leverage parameters`,
      );
    }
    const request = {
      category,
      symbol: market.id,
      tradeMode,
      buyLeverage: this.numberToString(buy),
      sellLeverage: this.numberToString(sell),
    };
    return this.privatePostV5PositionSwitchIsolated({ ...request, ...query });
  }

  /**
   * The caller passes the modes allowed for its kind of account and the matching error text. The
   * check runs before the lookup, so an unknown mode throws instead of sending an undefined value.
   */
  private setAccountMarginMode(mode: string, modes: string[], choice: string, params: Dict): Promise<any> {
    if (!modes.includes(mode)) throw new NotSupported(`${this.id} setMarginMode() ${choice}`);
    const setMarginMode = this.safeString(marginModeIds, mode);
    return this.privatePostV5AccountSetMarginMode({ setMarginMode, ...params });
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetV5AccountInfo(params);
    // The mode belongs to the account, so the market only supplies the symbol on the record and
    // does not influence the answer.
    return this.parseMarginMode(this.safeDict(response, 'result', {}), market);
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return {
      info: raw,
      symbol: market?.symbol as string,
      marginMode: this.parseMarginModeType(this.safeString(raw, 'marginMode')),
    };
  }

  /**
   * Turns the exchange's word back into the unified one, such as REGULAR_MARGIN into cross.
   */
  parseMarginModeType(marginMode: Str): Str {
    const modes = this.invertFlatStringDictionary(marginModeIds);
    return this.translate(modes, marginMode);
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    const { id, linear, inverse } = this.market(symbol);
    if (!linear && !inverse) {
      throw new NotSupported(`${this.id} setLeverage() only support linear and inverse market`);
    }
    // Sent as text and used for both sides, so long and short get the same leverage unless the
    // parameters override one of them.
    const text = this.numberToString(leverage);
    const request = {
      symbol: id,
      buyLeverage: text,
      sellLeverage: text,
      category: linear ? 'linear' : 'inverse',
    };
    return this.privatePostV5PositionSetLeverage({ ...request, ...params });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const position = await this.fetchPosition(symbol, params);
    return this.parseLeverage(position, this.market(symbol));
  }

  override parseLeverage(position: Dict, market?: Market): Leverage {
    const leverage = this.safeInteger(position, 'leverage');
    return {
      info: position,
      symbol: this.safeSymbol(this.safeString(position, 'symbol'), market),
      marginMode: this.safeStringLower(position, 'marginMode'),
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  /**
   * Switches between one-way mode, sent as 0, and hedge mode, sent as 3.
   */
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [category, query] = this.getBybitType('setPositionMode', market, params);
    // With a symbol only that market is switched. Without one, the switch covers the contracts of
    // the coin USDT, which a caller can replace through the parameters because they are spread
    // last.
    const scope = market
      ? { symbol: market.id, category: market.linear ? 'linear' : 'inverse' }
      : { coin: 'USDT', category };
    return this.privatePostV5PositionSwitchMode({ mode: hedged ? 3 : 0, ...scope, ...query });
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    if (market?.spot) {
      throw new NotSupported(`${this.id} fetchLeverageTiers() is not supported for spot market`);
    }
    // Paging is on by default because the risk limits span many pages. Defaults stand before the
    // caller's parameters, so paginate or paginationCalls can still be overridden.
    const paging = { paginate: true, paginationCalls: 50, ...params };
    const entries = await this.getLeverageTiersPaginated(market?.symbol, paging);
    return this.parseLeverageTiers(entries, symbols, 'symbol');
  }

  /** The raw risk limits of all markets of the category that the symbol is in. */
  async getLeverageTiersPaginated(symbol?: Str, params: Dict = {}): Promise<Dict[]> {
    await this.loadMarkets();
    const operation = 'getLeverageTiersPaginated';
    if (this.wantsPages(operation, params)) {
      return this.fetchPagesByCursor(operation, symbol, undefined, undefined, params, 100);
    }
    const market = this.marketOrNull(symbol);
    const [category, query] = this.handleSubTypeAndParams(operation, market, params, 'linear');
    const response = await this.publicGetV5MarketRiskLimit({ category, ...query });
    const entries = this.addPaginationCursorToResult(response);
    // The cursor is read from the first entry but stored on the last, under info. With an empty
    // list there is no cursor, so the last entry is not touched.
    const cursor = this.safeString(entries[0], 'nextPageCursor');
    // Unlike parsed records, these have no `info` that would show the cursor.
    if (cursor) entries.at(-1)!.info = { nextPageCursor: cursor };
    return entries;
  }

  /**
   * Groups a flat list of tiers by market id and returns the tiers keyed by unified symbol.
   * Without symbols, nothing is filtered out.
   */
  override parseLeverageTiers(response: Dict[], symbols?: Strings, marketIdKey = 'symbol'): LeverageTiers {
    const ids = symbols?.length ? this.marketIds(symbols) : undefined;
    const wanted = this.filterByArray(response, marketIdKey, ids, false);
    const groups = Object.entries(this.groupBy(wanted, marketIdKey)).map(([id, entries]) => {
      const market = this.safeMarket(id, undefined, undefined, 'contract');
      // The ids become numbers before sorting, because as text 10 would come before 2 and the tier
      // limits would be chained in the wrong order. The copy leaves the raw entries unchanged.
      const tiers = entries.map((entry) => ({ ...entry, id: this.safeInteger(entry, 'id') }));
      return [market.symbol, this.parseMarketLeverageTiers(this.sortBy(tiers, 'id'), market)];
    });
    // Ids that resolve to no symbol are dropped, since they would otherwise end up together under
    // one meaningless key.
    return Object.fromEntries(groups.filter(([symbol]) => symbol));
  }

  /**
   * Spot and option markets are refused here, before the request, so the method below deals with
   * contracts that are linear or inverse.
   */
  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const { spot, option } = this.market(symbol);
    if (spot || option) {
      throw new BadRequest(`${this.id} fetchMarketLeverageTiers() symbol does not support market ${symbol}`);
    }
    return this.fetchDerivativesMarketLeverageTiers(symbol, params);
  }

  async fetchDerivativesMarketLeverageTiers(symbol: string, params: Dict = {}): Promise<LeverageTier[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const category = market.linear ? 'linear' : market.inverse ? 'inverse' : undefined;
    const response = await this.publicGetV5MarketRiskLimit({ symbol: market.id, category, ...params });
    return this.parseMarketLeverageTiers(this.safeList(response.result, 'list', []), market);
  }

  /** Each tier begins where the one before ends. */
  override parseMarketLeverageTiers(raw: Dict[], market?: Market): LeverageTier[] {
    // The lower bound comes from the preceding entry, so the list must belong to one market and
    // ascend. Limits of 1000 and 5000 give the tiers 0 to 1000 and 1000 to 5000.
    return raw.map((tier, index) => {
      const { symbol, settle } = this.safeMarket(
        this.safeString(tier, 'symbol'),
        market,
        undefined,
        'contract',
      );
      return {
        tier: this.safeInteger(tier, 'id'),
        symbol,
        currency: settle,
        minNotional: index === 0 ? 0 : this.safeNumber(raw[index - 1], 'riskLimitValue'),
        maxNotional: this.safeNumber(tier, 'riskLimitValue'),
        maintenanceMarginRate: this.safeNumber(tier, 'maintenanceMargin'),
        maxLeverage: this.safeNumber(tier, 'maxLeverage'),
        info: tier,
      };
    });
  }

  override async fetchCrossBorrowRate(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.privateGetV5AccountCollateralInfo({ currency: currency.id, ...params });
    // If the currency is not listed, the spread of undefined adds nothing and the parsed rate is
    // undefined rather than an error. The time comes from the response, as the entry is given none
    // of its own.
    const raw = this.safeList(response.result, 'list', []).find((entry) => entry.currency === currency.id);
    const timestamp = this.safeInteger(response, 'time');
    return this.parseBorrowRate({ ...raw, timestamp }, currency);
  }

  override async fetchBorrowRateHistory(code: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Both spellings of the end are accepted, with until winning over endTime, and neither is left
    // in the query, where it would overwrite the computed end.
    const { endTime: ownEnd, until = ownEnd, ...query } = params;
    // The window defaults to 30 days. With neither bound it ends now; with only since it ends 30
    // days after it; with only until it starts 30 days before. If both are given, they are used as
    // they are, whatever the span.
    const startTime = since ?? (until ?? this.milliseconds()) - 30 * dayMs;
    const endTime = until ?? startTime + 30 * dayMs;
    const request = { currency: this.currency(code).id, startTime, endTime };
    const response = await this.privateGetV5SpotMarginTradeInterestRateHistory({ ...request, ...query });
    return this.parseBorrowRateHistory(this.safeList(response.result, 'list', []), code, since, limit);
  }

  /** Tells the rate of a day, or of an hour. */
  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    // The field that is present decides the period, so a rate must be read together with it: an
    // hourly rate covers 3,600,000 milliseconds, a daily one 24 times that.
    const isHourly = this.safeString(raw, 'hourlyBorrowRate') !== undefined;
    return this.withDatetimes({
      currency: this.safeCurrencyCode(this.safeString2(raw, 'coin', 'currency'), currency),
      rate: this.safeNumber2(raw, 'interestRate', 'hourlyBorrowRate'),
      period: isHourly ? hourMs : dayMs,
      timestamp: this.safeInteger(raw, 'timestamp'),
      info: raw,
    });
  }

  /**
   * Without a code the request names no currency, and the interest of all borrowed currencies can
   * come back. The end of the range, if given, is moved into endTime.
   */
  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const range = { currency: currency?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', range, params);
    const response = await this.privateGetV5AccountBorrowHistory({ ...request, ...query });
    const interests = this.parseBorrowInterests(this.safeList(response.result, 'list', []));
    return this.cutToCurrency(interests, currency?.code, since, limit);
  }

  /**
   * The rate is per hour, while interest is the cost actually charged for the entry. The market is
   * not used, because the debt belongs to the account and is marked as cross.
   */
  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    return this.withDatetimes({
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency')),
      interest: this.safeNumber(raw, 'borrowCost'),
      interestRate: this.safeNumber(raw, 'hourlyBorrowRate'),
      amountBorrowed: this.safeNumber(raw, 'InterestBearingBorrowSize'),
      marginMode: 'cross',
      timestamp: this.safeInteger(raw, 'createdTime'),
    });
  }

  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The amount is cut to the currency's precision before it is sent, unlike in repayCrossMargin,
    // which sends the number as given.
    const request = { coin: currency.id, amount: this.currencyToPrecision(code, amount) };
    const response = await this.privatePostV5AccountBorrow({ ...request, ...params });
    // A loan is reported only when the return code is 0, so this check has to come before the
    // result is parsed.
    this.requireProof('borrowCrossMargin', this.safeString(response, 'retCode') === '0');
    return this.parseMarginLoan(this.safeDict(response, 'result', {}), currency);
  }

  override async repayCrossMargin(code: string, amount: number, params: Dict = {}): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { coin: currency.id, amount: this.numberToString(amount) };
    const response = await this.privatePostV5AccountNoConvertRepay({
      ...request,
      ...givenParameters(params),
    });
    this.requireProof('repayCrossMargin', this.safeString(response, 'retCode') === '0');
    const result = this.safeDict(response, 'result', {});
    // A repayment can be accepted with return code 0 and still fail, which the result tells with
    // its own status. Without this second check, a failed repayment would be returned as a loan
    // record.
    if (result.resultStatus === 'FA') {
      throw new OperationFailed(`${this.id} repayCrossMargin() failed: ${this.json(response)}`);
    }
    // The requested amount is put over the parsed one, so the caller gets back the amount asked
    // for, not one confirmed by the exchange.
    return { ...this.parseMarginLoan(result, currency), amount };
  }

  /**
   * Shared by borrowing and repaying. A missing coin falls back to the currency of the caller, and
   * a missing amount stays undefined.
   */
  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    return {
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      amount: this.safeNumber(raw, 'amount'),
      info: raw,
    };
  }
}
