/*
 * Reads an account's positions, leverage, margin mode and deleveraging ranks, and changes its
 * leverage and margin. A typical call loads the markets, sends the product number of the symbol
 * and hands the unwrapped answer to a parse method, with the market as a fallback for answers that
 * name none. The caller's parameters are spread after the built request, so they override it.
 * `setLeverage` differs in returning the answer unread. Adding and reducing margin share one
 * helper and differ only in the sign sent.
 */
import { Precise } from '../../base/precise.ts';
import type {
  ADLRank,
  Dict,
  Int,
  Leverage,
  MarginMode,
  MarginModification,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { DeltaFunds } from './funds.ts';

/** Positions, their leverage and their margin. */
export class DeltaPositions extends DeltaFunds {
  /** `side` is "buy" or "sell", and `contracts` is below zero for the latter. */
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetPositions({ product_id: this.productId(market), ...params });
    return this.parsePosition(this.resultOf(response), market);
  }

  /** `side` is "buy" or "sell", and `contracts` is below zero for the latter. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The request does not name the symbols; they are handed to `parsePositions` together with the
    // whole answer.
    return this.parsePositions(this.resultsOf(await this.privateGetPositionsMargined(params)), symbols);
  }

  override async closeAllPositions(params: Dict = {}) {
    await this.loadMarkets();
    // Covers both portfolio and isolated positions, with no choice of symbols. The profile is
    // asked for only if the caller gave no `user_id`, which saves a request before closing.
    const request = {
      close_all_portfolio: true,
      close_all_isolated: true,
      user_id: params.user_id ?? (await this.ownUserId()),
    };
    return [
      this.parsePosition(this.resultOf(await this.privatePostPositionsCloseAll({ ...request, ...params }))),
    ];
  }

  /** Nothing if it cannot be read: whoever closes all positions must not be kept from it. */
  private async ownUserId(): Promise<Int> {
    // The `await` stands inside the `try`, so a rejected request ends in the `catch` as well, and
    // closing goes on without the id.
    try {
      return this.safeInteger(this.resultOf(await this.privateGetProfile()), 'id');
    } catch {
      return undefined;
    }
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'product_symbol'), market);
    // Only the side comes from here. `contracts` is read from the raw size, so a size of -3 gives
    // -3 contracts and not 3.
    const [side] = this.sideAndSize(this.safeString(raw, 'size'));
    return this.safePosition({
      info: raw,
      symbol: own.symbol,
      timestamp: this.timeOf(raw),
      side,
      contracts: this.safeNumber(raw, 'size'),
      contractSize: own.contractSize,
      entryPrice: this.safeNumber(raw, 'entry_price'),
      liquidationPrice: this.safeNumber(raw, 'liquidation_price'),
    });
  }

  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Needs the loaded markets, and comes before the request, so a symbol that cannot be resolved
    // stops the call before positions are asked for.
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    return this.parseADLRanks(this.resultsOf(await this.privateGetPositionsMargined(params)), wanted);
  }

  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    // The time and its text both stem from `created_at`; the level is passed on as the exchange
    // gives it.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'product_symbol'), market, undefined, 'contract'),
      rank: this.safeInteger(raw, 'adl_level'),
      timestamp: this.parse8601(raw.created_at),
      datetime: this.safeString(raw, 'created_at'),
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { product_id: this.productId(market), ...params };
    return this.parseLeverage(
      this.resultOf(await this.privateGetProductsProductIdOrdersLeverage(request)),
      market,
    );
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    // The exchange gives one figure for the product, so long and short get the same.
    const leverage = this.safeInteger(raw, 'leverage');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'index_symbol'), market),
      marginMode: this.safeStringLower(raw, 'margin_mode'),
      longLeverage: leverage,
      shortLeverage: leverage,
    });
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // Leverage is set for one product, so a symbol is needed although the signature leaves it
    // optional. The check comes before the markets are loaded.
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    const request = { product_id: this.productId(this.market(symbol)), leverage };
    return this.privatePostProductsProductIdOrdersLeverage({ ...request, ...params });
  }

  /** The mode is that of the whole account. */
  override async fetchMarginMode(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The symbol does not narrow the request; it only labels the result.
    return this.parseMarginMode(this.resultOf(await this.privateGetProfile(params)), market);
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      marginMode: this.safeText(raw, 'margin_mode'),
    };
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'reduce', params);
  }

  /**
   * The exchange has one operation for both directions, and the sign of `delta_margin` tells them
   * apart. `amount` must therefore be positive: 5 is sent as "5" to add and as "-5" to reduce.
   */
  async modifyMarginHelper(symbol: string, amount: number, type: 'add' | 'reduce', params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Made a text first, because `Precise` works on decimal texts and so avoids rounding by
    // floating point.
    const size = this.numberToString(amount);
    const request = {
      product_id: this.productId(market),
      delta_margin: type === 'reduce' ? Precise.stringNeg(size) : size,
    };
    const response = await this.privatePostPositionsChangeMargin({ ...request, ...params });
    return this.parseMarginModification(this.resultOf(response), market);
  }

  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    // `total` is the margin stated in the answer, not the amount that was moved. The mode is
    // fixed, not read.
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'product_symbol'), market),
      marginMode: 'isolated',
      total: this.safeNumber(raw, 'margin'),
    };
  }
}
