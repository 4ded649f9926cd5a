/*
 * Reads the exchange's clock, state, markets and fees through public requests. One kind of row
 * serves both markets and fees: parseMarket makes a market of it, and parseTradingFee takes the
 * rates from it. Both bulk calls draw their rows from the same filter, so fees are listed for just
 * the kinds of market that are listed themselves. Where a row holds no rates, the fees fall back
 * on those of the parsed market, so fetchTradingFees loads the markets before it parses.
 */
import type { Dict, ExchangeStatus, Market, TradingFee, TradingFees } from '../../base/records.ts';
import { ParadexSession } from './session.ts';

const optionKinds = ['PERP_OPTION', 'OPTION'];

/** The exchange's state, its markets and their fees. */
export class ParadexMarkets extends ParadexSession {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetSystemTime(params), 'server_time');
  }

  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicGetSystemState(params);
    // Whatever is not exactly "ok", a missing status included, is reported as maintenance.
    const status = this.safeString(response, 'status') === 'ok' ? 'ok' : 'maintenance';
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.fetchMarketRows(params));
  }

  /** The rows of perpetuals and options: those of spot would take the symbols of perpetuals. */
  private async fetchMarketRows(params: Dict): Promise<Dict[]> {
    const rows = this.resultsOf(await this.publicGetMarkets(params));
    // A row without asset_kind counts as a perpetual and stays in the list.
    return rows.filter((raw) =>
      ['PERP', ...optionKinds].includes(this.safeString(raw, 'asset_kind', 'PERP')),
    );
  }

  override parseMarket(raw: Dict): Market {
    // No default is needed here: a missing kind is not among the option kinds, so the row becomes
    // a swap, as the filter took it.
    const isOption = optionKinds.includes(raw.asset_kind);
    // A perpetual option has the expiry 0.
    const expiry = isOption ? this.safeInteger(raw, 'expiry_at') : undefined;
    // An expiry of 0 stays 0 in expiry but leaves expiryDatetime undefined, since 0 read as a time
    // would be a date in 1970. The negative maker rate of swaps is a rebate: on a trade worth
    // 10000, a swap gives back 0.5 where an option costs 3.
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'base_currency'),
      quoteId: this.safeString(raw, 'quote_currency'),
      settleId: this.safeString(raw, 'settlement_currency'),
      type: isOption ? 'option' : 'swap',
      margin: undefined,
      linear: true,
      inverse: false,
      contractSize: 1,
      expiry,
      expiryDatetime: this.iso8601(expiry || undefined),
      strike: this.safeNumber(raw, 'strike_price'),
      optionType: this.safeStringLower(raw, 'option_type') || undefined,
      active: this.safeBool(raw, 'enableTrading'),
      taker: 0.0003,
      maker: isOption ? 0.0003 : -0.00005,
      precision: {
        amount: this.safeNumber(raw, 'order_size_increment'),
        price: this.safeNumber(raw, 'price_tick_size'),
      },
      limits: {
        amount: { max: this.safeNumber(raw, 'max_order_size') },
        cost: { min: this.safeNumber(raw, 'min_notional') },
      },
      info: raw,
    });
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    const market = await this.requiredMarket('fetchTradingFee', symbol);
    const response = await this.publicGetMarkets({ market: market.id, ...params });
    return this.parseTradingFee(this.recordOf(response.results), market);
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    // No market is passed to parseTradingFee here, so each row finds its own by its symbol among
    // the markets loaded above.
    const fees = (await this.fetchMarketRows(params)).map((raw) => this.parseTradingFee(raw));
    return this.indexBy(fees, 'symbol');
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // The rates lie two levels down, as in fee_config.api_fee.maker_fee.fee. A rate of 0 is kept,
    // because the fallback below gives way only to undefined or null.
    const rates = this.safeDict(raw.fee_config, 'api_fee', {});
    return {
      info: raw,
      symbol: own.symbol,
      maker: this.safeNumber(rates.maker_fee, 'fee') ?? own.maker,
      taker: this.safeNumber(rates.taker_fee, 'fee') ?? own.taker,
      percentage: true,
      tierBased: false,
    };
  }
}
