/*
 * Derives the balance, the fee rates and the positions of an account from the same account
 * endpoint, with each method picking out its own fields. Each call sends a new request and nothing
 * is kept between them. `withAccount` adds the account id and checks the credentials first.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Position, Strings } from '../../base/records.ts';
import { HibachiOrders } from './orders.ts';
import { COIN } from './tables.ts';

/** Balance, fee rates and positions, which all stand in one answer. */
export class HibachiBalance extends HibachiOrders {
  override async fetchBalance(params: Dict = {}) {
    return this.parseBalance(await this.privateGetTradeAccountInfo(this.withAccount(params)));
  }

  override parseBalance(response: Dict) {
    return this.safeBalance({
      info: response,
      [this.safeCurrencyCode(COIN)]: {
        total: this.safeString(response, 'balance'),
        free: this.safeString(response, 'maximalWithdraw'),
      },
    });
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetTradeAccountInfo(this.withAccount(params));
    // The rates belong to the account, so the callback takes no market and gives the same pair
    // each time.
    return this.tradingFeesOfMarkets(() => ({
      info: response,
      maker: this.safeNumber(response, 'tradeMakerFeeRate'),
      taker: this.safeNumber(response, 'tradeTakerFeeRate'),
      percentage: true,
    }));
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetTradeAccountInfo(this.withAccount(params));
    return this.parsePositions(response.positions, symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    // Profit is funding plus trading: "-1.5" and "4" give "2.5". A missing part counts as zero,
    // and adding strings avoids floating-point rounding.
    const profit = Precise.stringAdd(
      this.safeText(raw, 'unrealizedFundingPnl') ?? '0',
      this.safeText(raw, 'unrealizedTradingPnl') ?? '0',
    );
    // Without a stated price it is worked out as notional over quantity, for example 3000 / 0.5 =
    // 6000.
    const entryPrice =
      this.safeString2(raw, 'openPrice', 'average_entry_price') ??
      Precise.stringDiv(this.safeString(raw, 'entryNotional'), this.safeString(raw, 'quantity'));
    // Size and entry price are made positive, because `side` already carries the direction.
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      side: this.safeStringLower(raw, 'direction'),
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'quantity'))),
      entryPrice: this.parseNumber(Precise.stringAbs(entryPrice)),
      notional: this.safeNumber(raw, 'notionalValue'),
      unrealizedPnl: this.parseNumber(profit),
    });
  }
}
