/*
 * Reads the positions, position history, leverage and funding payments of an account, and changes
 * the leverage. Symbols have to become market ids first, so the markets are needed before a
 * request is built. The answers go through parsers that turn raw records into the unified shape,
 * and the two history lists are then cut to the asked range and count. Both histories can instead
 * be handed to a paging helper, in which case the single request is not made.
 */
import type {
  Dict,
  FundingHistoryEntry,
  Int,
  Leverage,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { ExtendedFunds } from './funds.ts';

/** Positions, their leverage and their funding payments. */
export class ExtendedPositions extends ExtendedFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // `params` is spread last, so a `market` in it replaces the ids made from `symbols`.
    const response = await this.v1PrivateGetUserPositions({ market: this.marketIds(symbols), ...params });
    return this.parsePositions(this.dataOf(response), symbols);
  }

  /**
   * Asks for a list of one symbol and takes its first entry, so the request and the parsing are
   * those of `fetchPositions`.
   */
  override async fetchPosition(symbol: string, params: Dict = {}) {
    const [position] = await this.fetchPositions([symbol], params);
    return position!;
  }

  override async fetchPositionsHistory(
    symbols?: Strings | string,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // A single symbol is wrapped in a list, because the id lookup and the parser work on lists.
    const wanted = typeof symbols === 'string' ? [symbols] : symbols;
    if (this.wantsPages('fetchPositionsHistory', params)) {
      // The engine hands its first argument on as it is.
      return this.fetchPagesByCursor('fetchPositionsHistory', symbols as Str, since, limit, params);
    }
    // Neither `since` nor `limit` is sent. They are applied to the parsed list in the return
    // below.
    const response = await this.v1PrivateGetUserPositionsHistory({
      market: this.marketIds(wanted),
      ...params,
    });
    return this.filterBySinceLimit(this.parsePositions(this.dataOf(response), wanted), since, limit);
  }

  /**
   * Serves open positions and those of the history alike, which is why time fields are looked up
   * under several names. `closedTime` stands first for the last update, so a closed position shows
   * when it ended.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    // The record has one margin, which fills both `initialMargin` and `collateral`.
    const margin = this.safeNumber(raw, 'margin');
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'id'),
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      timestamp: this.safeInteger2(raw, 'createdAt', 'createdTime'),
      lastUpdateTimestamp: this.safeIntegerN(raw, ['closedTime', 'updatedAt', 'updatedTime']),
      side: this.safeStringLower(raw, 'side'),
      contracts: this.sizeOf(raw, 'size'),
      initialMargin: margin,
      collateral: margin,
      entryPrice: this.safeNumber(raw, 'openPrice'),
      notional: this.safeNumber(raw, 'value'),
      leverage: this.safeNumber(raw, 'leverage'),
      unrealizedPnl: this.safeNumber(raw, 'unrealisedPnl'),
      realizedPnl: this.safeNumber(raw, 'realisedPnl'),
      liquidationPrice: this.safeNumber(raw, 'liquidationPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      lastPrice: this.safeNumber(raw, 'exitPrice'),
      stopLossPrice: this.safeNumber(raw, 'slTriggerPrice'),
      takeProfitPrice: this.safeNumber(raw, 'tpTriggerPrice'),
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PrivateGetUserLeverage({ market: market.id, ...params });
    return this.parseLeverage(this.recordOf(response.data), market);
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Leverage> {
    const market = await this.requiredMarket('setLeverage', symbol);
    const request = { market: market.id, leverage: this.numberToString(leverage) };
    const response = await this.v1PrivatePatchUserLeverage({ ...request, ...params });
    // The result is read from the answer and not from the `leverage` argument, so it shows what
    // the exchange reports.
    return this.parseLeverage(this.recordOf(response.data), market);
  }

  /**
   * The record holds one leverage for the market, so both sides get it: a raw "10" gives 10 for
   * long and 10 for short.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeNumber(raw, 'leverage');
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      marginMode: undefined,
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingHistory', params)) {
      return this.fetchPagesByCursor('fetchFundingHistory', symbol, since, limit, params, 100);
    }
    const market = this.marketOrNull(symbol);
    // Without `since` the range starts at 0, the beginning of the epoch. Without a symbol `market`
    // is undefined and the request names no market.
    const request = { market: market?.id, fromTime: since ?? 0, limit };
    const response = await this.v1PrivateGetUserFundingHistory({ ...request, ...params });
    return this.parseFundingHistories(this.dataOf(response), market, since, limit);
  }

  parseFundingHistories(payments: Dict[], market?: Market, since?: Int, limit?: Int): FundingHistoryEntry[] {
    const entries = this.parseEach(payments, (raw) => this.parseFundingHistory(raw, market));
    // The filter runs after parsing, when each entry has its unified symbol and time.
    return this.filterBySymbolSinceLimit(entries, market?.symbol, since, limit);
  }

  parseFundingHistory(raw: Dict, market?: Market): FundingHistoryEntry {
    // Looked up for each payment, as a list without a symbol can mix markets, and the payment's
    // currency is the one its own market settles in.
    const own = this.safeMarket(this.safeString(raw, 'market'), market);
    return this.withDatetimes({
      info: raw,
      symbol: own.symbol,
      code: own.settle,
      timestamp: this.safeInteger(raw, 'paidTime'),
      id: this.safeString(raw, 'id'),
      amount: this.safeNumber(raw, 'fundingFee'),
      rate: this.safeNumber(raw, 'fundingRate'),
    });
  }
}
