/*
 * Reads positions and funding payments of a portfolio and overrides its margin. Position calls
 * load the markets, have the portfolio filled in by `inPortfolio`, and pass the raw records to
 * `parsePosition`. Funding payments have no endpoint of their own here: they are transfers of the
 * type FUNDING, fetched through the inherited transfer list and read by `parseIncome`.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Dict,
  FundingHistoryEntry,
  Int,
  MarginModification,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { CoinbaseinternationalFunds } from './funds.ts';
import { PAGE_SIZE } from './tables.ts';

/** Positions, their margin and their funding payments. */
export class CoinbaseinternationalPositions extends CoinbaseinternationalFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const request = await this.inPortfolio('fetchPositions', params);
    const response = await this.v1PrivateGetPortfoliosPortfolioPositions(request);
    // An empty list of symbols is treated like none, so it does not filter out all positions.
    return this.parsePositions(response, symbols?.length ? symbols : undefined);
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = await this.inPortfolio('fetchPosition', { instrument: market.id, ...params });
    const response = await this.v1PrivateGetPortfoliosPortfolioPositionsInstrument(request);
    return this.parsePosition(this.recordOf(response), market);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '-');
    // Side and number of contracts both come from `net_size`, so the two cannot contradict each
    // other.
    const [side, size] = this.positionSideAndSize(this.safeString(raw, 'net_size'));
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'id'),
      symbol: own.symbol,
      side,
      contracts: this.parseNumber(size),
      contractSize: own.contractSize,
      markPrice: this.safeNumber(raw, 'mark_price'),
      unrealizedPnl: this.safeNumber(raw, 'unrealized_pnl'),
      initialMargin: this.safeNumber(raw, 'im_contribution'),
    });
  }

  /** Overrides the margin of the whole portfolio, so it takes no symbol. General retry settings never repeat it. */
  override async setMargin(
    symbol: Str,
    amount: number,
    params: Dict = {},
  ): Promise<Partial<MarginModification>> {
    // A symbol is refused before anything is sent, because the override would otherwise reach far
    // beyond the one market that the caller named.
    if (this.valueIsDefined(symbol)) {
      throw new BadRequest(`${this.id} setMargin() only allows setting margin to full portfolio`);
    }
    return this.v1PrivatePostPortfoliosMargin(
      await this.inPortfolio('setMargin', { margin_override: amount, ...params }),
    );
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The page size is named even when the caller gives no limit. `params` comes last, so a caller
    // can replace both the type and the limit.
    const request = { type: 'FUNDING', result_limit: limit ?? PAGE_SIZE, ...params };
    // The request names no market, so symbol, start and limit are applied to the parsed entries.
    // The start matters here as well: transfers are chosen by their last change, while an entry
    // bears the time of its creation.
    return this.parseIncomes(
      await this.fetchTransferList('fetchFundingHistory', since, request),
      market,
      this.startOfCaller(params, since),
      limit,
    );
  }

  /**
   * The market named by the record is looked up under `instrument_symbol` first, then under
   * `symbol`. The rate stays undefined.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transfer_uuid'),
      symbol: this.safeNamedMarket(this.safeString2(raw, 'instrument_symbol', 'symbol'), market).symbol,
      code: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      timestamp: this.parse8601(raw.created_at),
      amount: this.safeNumber(raw, 'amount'),
      rate: undefined,
    });
  }
}
