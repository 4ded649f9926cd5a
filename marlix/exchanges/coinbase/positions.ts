/*
 * Reads futures positions, closes them, and reports fee rates and the spot holdings of a portfolio
 * through Coinbase's brokerage endpoints. A position request first settles whether a portfolio is
 * meant, which picks one of two endpoint families; the answers of both then go through the same
 * parsePosition, which knows the field names of either. Symbols are resolved to product ids before
 * a request leaves, so the markets are loaded first.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, Position, Str, Strings } from '../../base/records.ts';
import { CoinbaseOrderQueries } from './orderQueries.ts';

/**
 * Each name is both a key read from a raw spot position and a key of the parsed record, so an
 * entry added here also appears in what parsePortfolioDetails returns.
 */
const portfolioAmounts = [
  'total_balance_fiat',
  'total_balance_crypto',
  'available_to_trade_fiat',
  'available_to_trade_crypto',
  'available_to_transfer_fiat',
  'available_to_transfer_crypto',
  'allocation',
  'unrealized_pnl',
];

/** Positions, trading fees, and what a portfolio consists of. */
export class CoinbasePositions extends CoinbaseOrderQueries {
  /** Those of the US futures account or, with the parameter or option `portfolio`, those of that portfolio. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // What is left of the parameters is sent to the endpoint, so the market type is taken out
    // before it can end up in the request.
    const [portfolio, query] = this.portfolioAndParams(this.omit(params, 'type', 'defaultType'));
    const response = portfolio
      ? await this.v3PrivateGetBrokerageIntxPositionsPortfolioUuid({ portfolio_uuid: portfolio, ...query })
      : await this.v3PrivateGetBrokerageCfmPositions(query);
    return this.parsePositions(this.safeList(response, 'positions', []), symbols);
  }

  /** Reads `portfolio` as {@link fetchPositions} does. */
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [portfolio, query] = this.portfolioAndParams(params);
    const response = portfolio
      ? await this.v3PrivateGetBrokerageIntxPositionsPortfolioUuidSymbol({
          portfolio_uuid: portfolio,
          symbol: market.id,
          ...query,
        })
      : await this.v3PrivateGetBrokerageCfmPositionsProductId({ product_id: market.id, ...query });
    // An answer without `position` is parsed as an empty record, so the symbol then rests on the
    // requested market.
    return this.parsePosition(this.safeDict(response, 'position', {}), market);
  }

  /**
   * Both callers look the option up under the name `fetchPositions`, so one setting steers the
   * single and the plural request alike.
   */
  private portfolioAndParams(params: Dict): [portfolio: Str, params: Dict] {
    return this.handleOptionAndParams(params, 'fetchPositions', 'portfolio');
  }

  /** The two kinds of accounts for futures describe a position in different words. */
  override parsePosition(raw: Dict, market?: Market): Position {
    // Without a margin type the mode stays empty; with one, every value but MARGIN_TYPE_CROSS
    // counts as isolated.
    const marginType = this.safeString(raw, 'margin_type');
    const productId = this.safeString(raw, 'product_id');
    const size = this.safeString2(raw, 'net_size', 'number_of_contracts');
    const positionMarket = this.safeMarket(this.safeString(raw, 'symbol', productId), market);
    // The side is recognised by its ending, so 'LONG' and a longer constant that ends in LONG both
    // give 'long'. The default '' keeps endsWith from being called on undefined. The number of
    // contracts loses its sign here: a net size of '-3' becomes 3, and the direction is left to
    // `side`.
    return this.safePosition({
      info: raw,
      id: productId,
      symbol: positionMarket.symbol,
      notional: this.sumOfMoney(raw, 'position_notional'),
      marginMode: marginType && (marginType === 'MARGIN_TYPE_CROSS' ? 'cross' : 'isolated'),
      liquidationPrice: this.sumOfMoney(raw, 'liquidation_price'),
      entryPrice: this.sumOfMoney(raw, 'vwap') ?? this.safeNumber(raw, 'avg_entry_price'),
      unrealizedPnl: this.sumOfMoney(raw, 'unrealized_pnl'),
      // A sold position may be below zero.
      contracts: this.parseNumber(Precise.stringAbs(size)),
      contractSize: positionMarket.contractSize,
      side: this.safeString2(raw, 'position_side', 'side', '').endsWith('LONG') ? 'long' : 'short',
      collateral: this.safeNumber(this.safeDict(raw, 'portfolio_summary'), 'collateral'),
      leverage: this.safeNumber(raw, 'leverage'),
    });
  }

  /** Sums stand with or without their currency. */
  private sumOfMoney(raw: Dict, key: string): Num {
    // Reads { value: '12.5', currency: 'USD' } and a plain '12.5' alike as 12.5; the currency is
    // dropped. A value of 0 is kept, because ?? falls through on a missing value only.
    return this.safeNumber(this.safeDict(raw, key), 'value') ?? this.safeNumber(raw, key);
  }

  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Taken out of the parameters so that it goes out once, under the exchange's name
    // `client_order_id`. A fresh id is made where the caller gives none.
    const { clientOrderId, ...query } = params;
    const request = {
      product_id: market.id,
      client_order_id: clientOrderId ?? this.newClientOrderId(),
      ...query,
    };
    const response = await this.v3PrivatePostBrokerageOrdersClosePosition(request);
    return this.requireOrderId(this.parseAccepted(response, market, 'closePosition'), 'closePosition');
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchTradingFees', undefined, params);
    const isSpot = type === 'spot';
    // Every type but spot is asked for as FUTURE. A `product_type` among the parameters replaces
    // this choice, since they are spread last.
    const request = { product_type: isSpot ? 'SPOT' : 'FUTURE', ...query };
    const response = await this.v3PrivateGetBrokerageTransactionSummary(request);
    const tier = this.safeDict(response, 'fee_tier');
    const fee = {
      info: response,
      maker: this.safeNumber(tier, 'maker_fee_rate'),
      taker: this.safeNumber(tier, 'taker_fee_rate'),
      percentage: true,
    };
    // One tier applies to all markets of the requested kind, so they share a single fee record;
    // markets of the other kind get undefined.
    return this.tradingFeesOfMarkets((market) => (market.spot === isSpot ? fee : undefined));
  }

  async fetchPortfolioDetails(portfolioUuid: string, params: Dict = {}): Promise<Dict[]> {
    await this.loadMarkets();
    const request = { portfolio_uuid: portfolioUuid, ...params };
    return this.parsePortfolioDetails(await this.v3PrivateGetBrokeragePortfoliosPortfolioUuid(request));
  }

  /**
   * Gives one record for each spot position and repeats the portfolio's name and uuid on each.
   * Missing fields get defaults in place of undefined.
   */
  parsePortfolioDetails(response: Dict): Dict[] {
    const breakdown = this.safeDict(response, 'breakdown');
    const portfolio = this.safeDict(breakdown, 'portfolio');
    return this.safeList(breakdown, 'spot_positions', []).map((position: Dict) => {
      // The default 0 for each amount is what makes the non-null assertions in `hold_amount` hold.
      // A total of 120 with 100 available gives 20 on hold; a total of 100 with 100.5 available
      // gives 0, not -0.5.
      const numbers = Object.fromEntries(
        portfolioAmounts.map((name) => [name, this.safeNumber(position, name, 0)]),
      );
      const costBasis = this.safeDict(position, 'cost_basis');
      const entryPrice = this.safeDict(position, 'average_entry_price');
      return {
        currency: this.safeString(position, 'asset', 'Unknown'),
        available_balance: numbers.available_to_trade_fiat,
        hold_amount: Math.max(numbers.total_balance_fiat! - numbers.available_to_trade_fiat!, 0),
        wallet_name: this.safeString(portfolio, 'name', 'Unknown'),
        account_id: this.safeString(portfolio, 'uuid', ''),
        account_uuid: this.safeString(position, 'account_uuid', ''),
        ...numbers,
        cost_basis: this.safeNumber(costBasis, 'value', 0),
        cost_basis_currency: this.safeString(costBasis, 'currency', 'USD'),
        is_cash: this.safeBool(position, 'is_cash', false),
        average_entry_price: this.safeNumber(entryPrice, 'value', 0),
        average_entry_price_currency: this.safeString(entryPrice, 'currency', 'USD'),
        asset_uuid: this.safeString(position, 'asset_uuid', ''),
        asset_color: this.safeString(position, 'asset_color', ''),
        account_type: this.safeString(position, 'account_type', ''),
      };
    });
  }
}
