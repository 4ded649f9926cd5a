/*
 * Reads and changes what an account holds in contracts, and reads their funding rates and open
 * interest. Most methods load the markets, turn the symbol into the exchange's id, pick the
 * unified or the classic endpoint, and hand the rows of the answer to a parse method that knows
 * the field names of both. For public funding data that pick falls back to classic without a
 * request; for positions and funding payments the account itself may be asked. Adding margin,
 * closing a position and switching modes go to the classic futures endpoints. Params of the caller
 * are spread last into the requests, so they replace what is set here.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  ADLRank,
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  MarginMode,
  MarginModification,
  Market,
  OpenInterest,
  OrderSide,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { KucoinFunds } from './funds.ts';

/**
 * Serves both as the size asked for and as the mark of a full page in utaPositionRows. The two
 * uses must agree, or the loop there would stop early or ask once too often.
 */
const POSITIONS_PAGE = 50;

/**
 * Unified timeframes on the left, the names the endpoint takes on the right.
 * fetchOpenInterestHistory also goes back from right to left by position, so each name on the
 * right must stay unique.
 */
const interestIntervals = {
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '1hour',
  '4h': '4hour',
  '1d': '1day',
};

/** Funding, positions, margin and open interest of contracts. */
export class KucoinDerivatives extends KucoinFunds {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Both endpoints are public, so the choice falls back to false here and does not ask the
    // account for its mode, which would need credentials.
    const [isUta, query] = this.handleOptionAndParams(params, 'fetchFundingRate', 'uta', false);
    const request = { symbol: market.id, ...query };
    const { data } = isUta
      ? await this.utaGetMarketFundingRate(request)
      : await this.futuresPublicGetFundingRateSymbolCurrent(request);
    // The answer may hold one object or a list. Wrapping and flattening brings both to a list: {…}
    // becomes [{…}], and [{…}] stays as it is, so the first element is the rate in either case.
    return this.parseFundingRate([data].flat()[0], market);
  }

  /**
   * The interval comes in the same answer as the rate; parseFundingRate fills it from the
   * granularity.
   */
  override async fetchFundingInterval(symbol: string, params: Dict = {}) {
    return this.fetchFundingRate(symbol, params);
  }

  /**
   * Where two keys are given, the first one found wins, so an answer with both nextFundingRate and
   * value reports nextFundingRate. A zero in newGranularityStartTime means no time and is left
   * out, not read as 1970.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      interestRate: this.safeNumber(raw, 'dailyInterestRate'),
      fundingRate: this.safeNumber2(raw, 'nextFundingRate', 'value'),
      fundingTimestamp: this.safeInteger(raw, 'fundingTime'),
      nextFundingTimestamp: this.safeNumberOmitZero(raw, 'newGranularityStartTime'),
      previousFundingTimestamp: this.safeInteger(raw, 'timePoint'),
      interval: this.parseFundingInterval(this.safeString2(raw, 'granularity', 'currentGranularity')),
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    const [isUta, rest] = this.handleOptionAndParams(params, 'fetchFundingRateHistory', 'uta', false);
    // Both ends of the span are sent even if the caller gives neither: from 0 up to now. The
    // parser below still gets the caller's own since, which may be undefined.
    const start = since ?? 0;
    const end = this.safeInteger2(rest, 'until', 'till', this.milliseconds());
    // Both names of the end are taken out, because the time has already gone into endAt or to and
    // the exchange would otherwise get it twice.
    const request = { symbol: market.id, ...this.omit(rest, 'until', 'till') };
    const response = isUta
      ? await this.utaGetMarketFundingRateHistory({ startAt: start, endAt: end, ...request })
      : await this.futuresPublicGetContractFundingRates({ from: start, to: end, ...request });
    return this.parseFundingRateHistories(this.rowsOf(response), market, since, limit);
  }

  /**
   * The time comes under ts or timepoint, and timeOf keeps its first 13 digits:
   * 1700000000000000000 nanoseconds and 1700000000000 milliseconds both give 1700000000000.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.timeOf(raw, 'ts', 'timepoint'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, rest] = await this.handleUtaAndParams('fetchFundingHistory', params);
    // Only the unified endpoint can be asked without a symbol; the check has to wait until the
    // kind of account is known.
    if (symbol === undefined && !isUta) {
      throw new ArgumentsRequired(`${this.id} fetchFundingHistory() requires a symbol argument`);
    }
    // Paging needs a start. Without since, one request is made even if the caller asked for pages.
    if (since !== undefined && this.wantsPages('fetchFundingHistory', params)) {
      return this.fetchPaginatedCallDynamic('fetchFundingHistory', symbol, since, limit, rest, 100);
    }
    const market = this.marketOrNull(symbol);
    // The two endpoints name the limit differently, but share startAt and endAt.
    const range = { symbol: market?.id, startAt: since, [isUta ? 'pageSize' : 'maxCount']: limit };
    const [request, query] = this.handleUntilOption('endAt', range, rest);
    const response = isUta
      ? await this.utaPrivateGetPositionFundingHistory({ ...request, ...query })
      : await this.futuresPrivateGetFundingHistory({ ...request, ...query });
    return this.rowsOf(response).map((raw) => this.parseIncome(raw, market));
  }

  /** Reads a funding payment. */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    // Pairs of keys cover the differing names of the two endpoints for the same value.
    const payment = {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      code: this.safeCurrencyCode(this.safeString(raw, 'settleCurrency')),
      timestamp: this.timeOf(raw, 'timePoint', 'settlementTime'),
      id: this.safeString(raw, 'id'),
      amount: this.safeNumber2(raw, 'funding', 'fundingFee'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      positionQty: this.safeNumber2(raw, 'positionQty', 'size'),
      positionCost: this.safeNumber2(raw, 'positionCost', 'positionValue'),
    };
    return this.withDatetimes(payment);
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isUta, query] = await this.handleUtaAndParams('fetchPosition', params);
    const request = { symbol: market.id, ...query };
    const { data } = isUta
      ? await this.utaPrivateGetAccountModePositionOpenList({ accountMode: 'unified', ...request })
      : await this.futuresPrivateGetPosition(request);
    // Without an open position the list is empty or data is missing. An empty object is parsed
    // then, which gives a position with the market's symbol and no size instead of an error.
    return this.parsePosition([data].flat()[0] ?? {}, market);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, query] = await this.handleUtaAndParams('fetchPositions', params);
    const rows = isUta
      ? await this.utaPositionRows(query)
      : this.rowsOf(await this.futuresPrivateGetPositions(query));
    return this.parsePositions(rows, symbols);
  }

  /** All open positions of a unified account. */
  private async utaPositionRows(params: Dict): Promise<Dict[]> {
    const rows: Dict[] = [];
    // With 120 positions the pages hold 50, 50 and 20 rows, and the short third one ends the loop.
    // With exactly 100, a third, empty page does.
    for (let pageNumber = 1; ; pageNumber++) {
      // A pageNumber in params replaces the counter, so each round would fetch the same page. The
      // comparison of first ids below notices this on the second round and returns before the rows
      // are added twice.
      const request = { accountMode: 'unified', pageNumber, pageSize: POSITIONS_PAGE, ...params };
      const page = this.rowsOf(await this.utaPrivateGetAccountModePositionOpenList(request));
      // The caller may have named a page of his own.
      if (pageNumber > 1 && page[0]?.id === rows[0]?.id) return rows;
      rows.push(...page);
      if (page.length < POSITIONS_PAGE) return rows;
    }
  }

  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, rest] = await this.handleUtaAndParams('fetchPositionsHistory', params);
    if (since !== undefined && this.wantsPages('fetchPositionsHistory', params)) {
      // The helper takes its first argument where other methods have a single symbol; the cast
      // lets the list of symbols through.
      return this.fetchPaginatedCallDynamic('fetchPositionsHistory', symbols as any, since, limit, rest, 200);
    }
    const wanted = this.marketSymbols(symbols);
    // A request can name one symbol. For several, none is sent, and the wanted list goes to
    // parsePositions with all the rows.
    const symbol = wanted?.length === 1 ? this.marketId(wanted[0]!) : undefined;
    let response: Dict;
    if (isUta) {
      const range = { symbol, startAt: since, pageSize: limit };
      const [request, query] = this.handleUntilOption('endAt', range, rest);
      response = await this.utaPrivateGetPositionHistory({ ...request, ...query });
    } else {
      // Here the span is called from and to, not startAt and endAt, and a missing limit becomes
      // 200, the same size the paged call uses.
      const range = { symbol, from: since, limit: limit ?? 200 };
      const [request, query] = this.handleUntilOption('to', range, rest);
      response = await this.futuresPrivateGetHistoryPositions({ ...request, ...query });
    }
    return this.parsePositions(this.rowsOf(response), wanted);
  }

  /** Reads open and closed positions of both accounts. */
  override parsePosition(raw: Dict, given?: Market): Position {
    // Size keeps its sign until the side is found, while contracts and notional are absolute:
    // currentQty -3 gives 3 contracts and "short". With posCost -200 and posInit 20 the margin
    // percentage is 20 / 200 = 0.1, where a signed cost would make it negative. The rules for
    // fetchPositionsHistory name lastUpdateTimestamp as their time key, so it has to remain the
    // time of closing.
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const size = this.safeStringN(raw, ['currentQty', 'size', 'maxSize', 'closeSize']);
    const notional = Precise.stringAbs(this.safeString2(raw, 'posCost', 'positionValue'));
    const initialMargin = this.safeStringN(raw, ['posInit', 'positionMargin', 'initialMargin']);
    const isCross = this.safeBool(raw, 'crossMode');
    return this.safePosition({
      info: raw,
      id: this.safeStringN(raw, ['id', 'positionId', 'closeId']),
      symbol: market.symbol,
      timestamp: this.timeOf(raw, 'currentTimestamp', 'creationTime'),
      lastUpdateTimestamp: this.timeOf(raw, 'closeTime', 'closingTime'),
      initialMargin: this.parseNumber(initialMargin),
      initialMarginPercentage: this.parseNumber(Precise.stringDiv(initialMargin, notional)),
      maintenanceMargin: this.safeNumber2(raw, 'posMaint', 'maintenanceMargin'),
      maintenanceMarginPercentage: this.safeNumber2(raw, 'maintMarginReq', 'mmr'),
      entryPrice: this.safeNumberN(raw, ['avgEntryPrice', 'openPrice', 'entryPrice']),
      notional: this.parseNumber(notional),
      leverage: this.safeNumber2(raw, 'realLeverage', 'leverage'),
      unrealizedPnl: this.safeNumber2(raw, 'unrealisedPnl', 'unrealizedPnL'),
      realizedPnl: this.safeNumberN(raw, ['realisedPnl', 'pnl', 'realizedPnL']),
      contracts: this.parseNumber(Precise.stringAbs(size)),
      contractSize: this.safeNumber(market, 'contractSize'),
      liquidationPrice: this.safeNumber(raw, 'liquidationPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      lastPrice: this.safeNumber(raw, 'closePrice'),
      collateral: this.safeNumber(raw, 'maintMargin'),
      marginMode:
        isCross === undefined ? this.safeStringLower(raw, 'marginMode') : isCross ? 'cross' : 'isolated',
      side: this.sideOfPosition(raw, size),
    });
  }

  /** Told in a field of its own, in the way a position was closed ("CLOSE_LONG"), or by the sign of its size. */
  private sideOfPosition(raw: Dict, size: Str): Str {
    // "CLOSE_LONG" is lowered to "close_long" and matches "long". The empty default keeps
    // includes() working for rows without a type.
    const kind = this.safeStringLower(raw, 'type', '');
    const ofKind = ['long', 'short'].find((side) => kind.includes(side));
    const ofSize = Precise.stringGt(size, '0') ? 'long' : Precise.stringLt(size, '0') ? 'short' : undefined;
    // A stated side goes first, then the type, and the sign of the size comes last. A size of zero
    // with neither of the others leaves the side undefined.
    return this.safeStringLower(raw, 'side') ?? ofKind ?? ofSize;
  }

  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The rank is a field of the open positions, so this reads the same classic endpoint as
    // fetchPositions.
    const response = await this.futuresPrivateGetPositions(params);
    return this.parseADLRanks(this.rowsOf(response), symbols);
  }

  /**
   * The exchange gives a fraction, this returns a percentage: "0.07" becomes 7. Multiplying as
   * strings avoids the 7.000000000000001 that floating point would give.
   */
  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      percentage: this.parseNumber(Precise.stringMul(this.safeString(raw, 'delevPercentage'), '100')),
      timestamp: this.safeInteger(raw, 'openingTimestamp'),
    });
  }

  /** The exchange finds the side and the size itself. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isTest, afterTest] = this.handleParamBool(params, 'test', false);
    // Either name of the client's id is accepted, and both are taken out of the params. Without
    // one, a fresh nonce serves as the id.
    const [clientOid = String(this.nextNonce()), rest] = this.handleParamString2(
      afterTest,
      'clientOrderId',
      'clientOid',
    );
    // The margin mode is taken out so that it can be sent in capitals; left in query, the
    // lower-case value would overwrite it.
    const { marginMode, ...query } = this.withoutMarketType(rest);
    const request = {
      symbol: market.id,
      closeOrder: true,
      clientOid,
      type: 'market',
      marginMode: marginMode?.toUpperCase(),
      ...query,
    };
    const { data } = isTest
      ? await this.futuresPrivatePostOrdersTest(request)
      : await this.futuresPrivatePostOrders(request);
    const order = this.parseOrder(data, market);
    // A test order is returned as parsed; a real one must carry an id.
    return isTest ? order : this.requireOrderId(order, 'closePosition');
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The amount is brought to the precision of the settle currency first, and this value, not the
    // caller's, is both sent and reported back.
    const margin = this.currencyToPrecision(market.settle!, amount);
    const request = { symbol: market.id, margin, bizNo: this.uuid() };
    const { data } = await this.futuresPrivatePostPositionMarginDepositMargin({ ...request, ...params });
    const modification = this.parseMarginModification(data, market);
    // The parser sets neither amount nor direction, so they are added here from the request.
    return this.extend(modification, { amount: this.parseNumber(margin), direction: 'in' });
  }

  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeBool(raw, 'crossMode') ? 'cross' : 'isolated',
      code: this.safeCurrencyCode(this.safeString(raw, 'settleCurrency')),
      timestamp: this.safeInteger(raw, 'currentTimestamp'),
    });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The symbol is optional in the signature but needed here. Both checks run before the markets
    // are loaded, so a wrong call fails without a request.
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    this.checkRequiredArgument('setMarginMode', marginMode, 'marginMode', ['cross', 'isolated']);
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) {
      throw new NotSupported(`${this.id} setMarginMode() supports contract markets only`);
    }
    const request = { symbol: market.id, marginMode: marginMode.toUpperCase(), ...params };
    const { data } = await this.futuresPrivatePostPositionChangeMarginMode(request);
    return this.parseMarginMode(data, market);
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = await this.futuresPrivateGetPositionGetMarginMode({ symbol: market.id, ...params });
    return this.parseMarginMode(data, market);
  }

  /**
   * Anything but "ISOLATED" counts as cross, a missing value included.
   */
  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeString(raw, 'marginMode') === 'ISOLATED' ? 'isolated' : 'cross',
    };
  }

  /**
   * The symbol is not sent, so the request names no contract. "1" stands for hedged and "0" for
   * one-way, which fetchPositionMode reads back the same way.
   */
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    return this.futuresPrivatePostPositionSwitchPositionMode({ positionMode: hedged ? '1' : '0', ...params });
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    await this.loadMarkets();
    const { data } = await this.futuresPrivateGetPositionGetPositionMode(params);
    return { info: data, hedged: this.safeInteger(data, 'positionMode') === 1 };
  }

  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '5m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    // Takes either spelling: "1h" is translated to "1hour", and "1hour" passes as it is. Anything
    // else throws before a request is made.
    const ownNames = Object.values(interestIntervals);
    const interval = ownNames.includes(timeframe) ? timeframe : this.safeString(interestIntervals, timeframe);
    if (interval === undefined) {
      throw new BadRequest(
        `${this.id} fetchOpenInterestHistory() invalid timeframe, supported are 5m, 15m, 30m, 1h, 4h, 1d`,
      );
    }
    await this.loadMarkets();
    const method = 'fetchOpenInterestHistory';
    const [paginates, rest] = this.handleOptionAndParams(params, method, 'paginate', false);
    if (paginates) {
      // The paging helper gets the unified timeframe, so the exchange's name is turned back by its
      // position: "1hour" is at index 3 of the values, and index 3 of the keys is "1h".
      const unified = Object.keys(interestIntervals)[ownNames.indexOf(interval)];
      // What is passed on is rest, from which paginate has been removed, so the params do not ask
      // the calls for single pages to page again.
      return this.fetchPaginatedCallDeterministic(method, symbol, since, limit, unified, rest, 200);
    }
    const market = this.market(symbol);
    const range = { symbol: market.id, interval, startAt: since, pageSize: limit };
    const [request, query] = this.handleUntilOption('endAt', range, rest);
    const response = await this.utaGetMarketOpenInterest({ ...request, ...query });
    return this.parseOpenInterestsHistory(this.rowsOf(response), market, since, limit);
  }

  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // A request takes ten symbols, or none for all.
    const ids = wanted?.length && wanted.length <= 10 ? this.marketIds(wanted).join(',') : undefined;
    // With eleven symbols ids is undefined and the request asks for all contracts; the wanted list
    // then goes to the parser.
    const response = await this.utaGetMarketOpenInterest({ symbol: ids, ...params });
    return this.parseOpenInterests(this.rowsOf(response), wanted);
  }

  override parseOpenInterest(raw: Dict, given?: Market): OpenInterest {
    // The row's own symbol picks the market, with the given one at hand as a fallback; that market
    // also goes to safeOpenInterest.
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    return this.safeOpenInterest(
      {
        symbol: market.symbol,
        openInterestAmount: this.safeNumber(raw, 'openInterest'),
        timestamp: this.timeOf(raw, 'ts'),
        info: raw,
      },
      market,
    );
  }
}
