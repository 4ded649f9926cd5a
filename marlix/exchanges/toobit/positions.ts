/*
 * Sets the margin mode and the leverage of a market, and reads leverage and positions. The setters
 * check for a symbol before they load the markets, so a missing one fails early; ids can be looked
 * up only after loading. In every request `params` is spread last, so a caller's field replaces
 * the one built here.
 */
import { BadRequest } from '../../base/errors.ts';
import type { Dict, Leverage, Market, Position, Str, Strings } from '../../base/records.ts';
import { positionTerms } from '../../protocols/toobit/records.ts';
import { ToobitFunds } from './funds.ts';

/** Positions, their margin mode and their leverage. */
export class ToobitPositions extends ToobitFunds {
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.swapMarket('setMarginMode', symbol);
    // The mode is only put in capitals, "isolated" to "ISOLATED", and not compared with a list of
    // known modes.
    const request = { symbol: market.id, marginType: marginMode.toUpperCase() };
    return this.privatePostApiV1FuturesMarginType({ ...request, ...params });
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    return this.privatePostApiV1FuturesLeverage({ symbol: this.marketId(symbol), leverage, ...params });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetApiV1FuturesAccountLeverage({ symbol: market.id, ...params });
    // The record may lie under `data` or be the answer itself; both forms are read.
    return this.parseLeverage(this.recordOf(response.data ?? response), market);
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const marginType = this.safeText(raw, 'marginType');
    const leverage = this.safeInteger(raw, 'leverage');
    // One leverage stands for both sides. A margin type that begins with "cross" in any case, such
    // as "CROSSED", gives "cross"; another text gives "isolated", and a missing one stays without
    // a value.
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: marginType && (/^cross/i.test(marginType) ? 'cross' : 'isolated'),
      longLeverage: leverage,
      shortLeverage: leverage,
      info: raw,
    };
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The request has a single symbol field, so two symbols are refused; an empty list passes.
    if (symbols && symbols.length > 1) {
      throw new BadRequest(
        `${this.id} fetchPositions() only accepts an array with a single symbol or without symbols argument`,
      );
    }
    const response = await this.privateGetApiV1FuturesPositions({
      symbol: this.soleMarketId(symbols),
      ...params,
    });
    return this.parsePositions(response, symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    // The fields named here come after the spread and so win over those of the same name in the
    // shared terms.
    return this.safePosition({
      ...positionTerms(this, raw, market),
      id: this.safeString(raw, 'id'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      liquidationPrice: this.safeNumberOmitZero(raw, 'flp'),
    });
  }
}
