/*
 * Reads positions and bankruptcy settlements, and turns them into unified positions and
 * liquidations. The position calls unwrap the answer and hand its records to `parsePosition`,
 * where linear swaps and futures are sized differently from the other markets. The public and the
 * private liquidation calls share one request builder and one parser. Only the public one follows
 * pages, with a cursor that is written onto the records themselves.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Liquidation, Market, Position, Str, Strings } from '../../base/records.ts';
import { DeribitFunds } from './funds.ts';

/**
 * Orders are bought or sold, positions are long or short. A direction outside this table leaves
 * the side undefined.
 */
const sides = { buy: 'long', sell: 'short' };

/** Positions and liquidations. */
export class DeribitPositions extends DeribitFunds {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetGetPosition({ instrument_name: this.marketId(symbol), ...params });
    return this.parsePosition(this.recordOf(this.resultOf(response)));
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The unified code is taken out of the parameters first, so that spreading `query` can't put
    // it back over the exchange's own currency id.
    const [code, query] = this.handleParamString(params, 'currency');
    const response = await this.privateGetGetPositions({ currency: this.currencyOrNull(code)?.id, ...query });
    return this.parsePositions(this.resultOf(response), symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'instrument_name'), market);
    // Orders of linear swaps and futures are in coins, but the `size` of a position is in money.
    const isInCoins = own.linear && !own.option;
    const markPrice = this.safeString(raw, 'mark_price');
    // The sign is dropped because `side` already tells the direction.
    const coins = Precise.stringAbs(this.safeString(raw, 'size_currency'));
    // A linear swap of 2 coins at a mark price of 3000 has a notional of 6000 and counts 2
    // contracts. For the other markets the notional stays in coins, and the contracts come from
    // `size`.
    const notional = isInCoins ? Precise.stringMul(coins, markPrice) : coins;
    // The margin as a share of the notional: an `initial_margin` of 300 on a notional of 6000
    // gives 5. Margin and notional must be in the same unit for this to hold, which is why the
    // notional depends on the kind of market.
    const percentageOf = (key: string) =>
      this.parseNumber(Precise.stringMul(Precise.stringDiv(this.safeString(raw, key), notional), '100'));
    return this.safePosition({
      info: raw,
      symbol: own.symbol,
      side: this.safeString(sides, this.safeString(raw, 'direction', '')),
      initialMargin: this.safeNumber(raw, 'initial_margin'),
      initialMarginPercentage: percentageOf('initial_margin'),
      maintenanceMargin: this.safeNumber(raw, 'maintenance_margin'),
      maintenanceMarginPercentage: percentageOf('maintenance_margin'),
      entryPrice: this.safeNumber(raw, 'average_price'),
      notional: this.parseNumber(notional),
      leverage: this.safeInteger(raw, 'leverage'),
      unrealizedPnl: this.safeNumber2(raw, 'total_profit_loss', 'floating_profit_loss'),
      realizedPnl: this.safeNumber(raw, 'realized_profit_loss'),
      contracts: this.parseNumber(isInCoins ? coins : Precise.stringAbs(this.safeString(raw, 'size'))),
      contractSize: this.safeNumber(raw, 'contractSize'),
      liquidationPrice: this.safeNumber(raw, 'estimated_liquidation_price'),
      markPrice: this.parseNumber(markPrice),
    });
  }

  override async fetchLiquidations(
    symbol: string,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Liquidation[]> {
    await this.loadMarkets();
    // The paginated call comes back to this method for its pages, so this branch has to come
    // before a request is built.
    if (this.wantsPages('fetchLiquidations', params)) {
      const cursor = 'continuation';
      // The cursor is passed twice because it has the same name where it is read, on a record, and
      // where it is sent, as a parameter.
      return this.fetchPaginatedCallCursor('fetchLiquidations', symbol, since, limit, params, cursor, cursor);
    }
    const market = this.market(symbol);
    const request = this.bankruptcyRequest('fetchLiquidations', market, limit);
    const result = this.resultOf(
      await this.publicGetGetLastSettlementsByInstrument({ ...request, ...params }),
    );
    // The cursor stands beside the list in the answer. It has to be put on the records, because
    // the parsed liquidations are all that this method returns.
    const settlements = this.addPaginationCursorToResult(
      this.safeString(result, 'continuation'),
      this.safeRecords(result, 'settlements'),
    );
    return this.parseLiquidations(settlements, market, since, limit);
  }

  /** At both ends, for the records are sorted and cut before the cursor is looked for. */
  addPaginationCursorToResult(cursor: Str, list: Dict[]): Dict[] {
    // The slice is a new array that holds the same record, so what is written on that record also
    // shows in `list`, and the returned value isn't needed. An empty list gives an empty slice.
    this.withPageCursor(list.slice(0, 1), 'continuation', cursor);
    return this.withPageCursor(list, 'continuation', cursor);
  }

  /**
   * The account's own liquidations, from a private endpoint with the same terms. A symbol is
   * needed here, since the history is asked for by instrument.
   */
  override async fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyLiquidations', symbol);
    const request = this.bankruptcyRequest('fetchMyLiquidations', market, limit);
    const response = await this.privateGetGetSettlementHistoryByInstrument({ ...request, ...params });
    return this.parseLiquidations(
      this.safeList(this.resultOf(response), 'settlements'),
      market,
      since,
      limit,
    );
  }

  /**
   * Refuses spot before anything is sent. Without a `limit` the `count` stays undefined. Callers
   * spread their `params` over the result, so these can replace its fields.
   */
  private bankruptcyRequest(operation: string, market: Market, limit: Int): Dict {
    if (market.spot)
      throw new NotSupported(`${this.id} ${operation}() does not support ${market.type} markets`);
    return { instrument_name: market.id, type: 'bankruptcy', count: limit };
  }

  /**
   * The symbol comes from the given market and not from the record, so callers must pass the
   * market. The amount is looked for under two spellings of its key.
   */
  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    const liquidation = {
      info: raw,
      symbol: market?.symbol,
      baseValue: this.safeString2(raw, 'session_bankruptcy', 'session_bankrupcy'),
      timestamp: this.safeInteger(raw, 'timestamp'),
    };
    return this.safeLiquidation(liquidation, market);
  }
}
