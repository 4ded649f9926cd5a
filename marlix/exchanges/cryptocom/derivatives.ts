/*
 * Reads positions, funding rates and settlement prices, and closes positions. The fetching methods
 * load the markets first, since a symbol cannot be turned into the exchange's id without them. The
 * rows lie in the answer's data and go to a parser together with the market. The parsers send
 * nothing; those for funding rates cannot do without the market, as they take the symbol from it
 * alone.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OrderSide,
  Position,
  Settlement,
  Str,
  Strings,
} from '../../base/records.ts';
import { CryptocomFunds } from './funds.ts';

const hourMs = 3_600_000;

/** Positions, funding rates and settlements. */
export class CryptocomDerivatives extends CryptocomFunds {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { instrument_name: market.id, ...params };
    const { result } = await this.v1PrivatePostPrivateGetPositions(request);
    // Without an open position the list is empty; {} then stands in, so that the parser has
    // something to read and can fall back on the market.
    const [raw = {}] = this.safeList(result, 'data', []);
    return this.parsePosition(raw, market);
  }

  /** Of one market or of all of them; the exchange has nothing in between. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    // Refused before anything is loaded or sent. No list, an empty one and a single symbol pass.
    if (symbols && symbols.length > 1) {
      throw new BadRequest(`${this.id} fetchPositions() symbols argument cannot contain more than 1 symbol`);
    }
    await this.loadMarkets();
    // Without a market the id is undefined, which paramsToString() leaves out of the signature,
    // and the request is for all positions.
    const request = { instrument_name: this.getMarketFromSymbols(symbols)?.id, ...params };
    const { result } = await this.v1PrivatePostPrivateGetPositions(request);
    return this.parsePositions(this.safeList(result, 'data', []));
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const ownMarket = this.safeMarket(this.safeString(raw, 'instrument_name'), market, undefined, 'contract');
    // Its sign tells the side and is then dropped: '-0.5' with a cost of '-15000' gives sell, 0.5
    // contracts and a notional of 15000.
    const quantity = this.safeString(raw, 'quantity');
    return this.safePosition({
      symbol: ownMarket.symbol,
      timestamp: this.safeInteger(raw, 'update_timestamp_ms'),
      side: Precise.stringGt(quantity, '0') ? 'buy' : 'sell',
      contracts: this.parseNumber(Precise.stringAbs(quantity)),
      contractSize: ownMarket.contractSize,
      // Below zero for a short position.
      notional: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'cost'))),
      unrealizedPnl: this.safeNumber(raw, 'open_position_pnl'),
      info: raw,
    });
  }

  /** At the market price, unless the parameters name another type and a price. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The price goes out as it was given; this only refuses one that is next to nothing.
    this.priceToPrecision(market.symbol, this.safeString(params, 'price'));
    // The parameters come last, so a type among them replaces MARKET: { type: 'LIMIT', price:
    // '30000' } asks for a limit order.
    const request = { instrument_name: market.id, type: 'MARKET', ...this.withoutMarketType(params) };
    const { result } = await this.v1PrivatePostPrivateClosePosition(request);
    return this.requireOrderId(this.parseOrder(result, market), 'closePosition');
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.swapMarket('fetchFundingRate', symbol);
    // One row is enough, as only the first is read below.
    const request = { instrument_name: market.id, valuation_type: 'estimated_funding_rate', count: 1 };
    const { result } = await this.v1PublicGetPublicGetValuations({ ...request, ...params });
    const [raw = {}] = this.safeList(result, 'data', []);
    return this.parseFundingRate(raw, market);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // Rounded up to the full hour, it gives the next funding: 1700000000000 (22:13:20 UTC) becomes
    // 1700002800000 (23:00). A time right on the hour stays as it is, and a missing one stays
    // undefined.
    const timestamp = this.safeInteger(raw, 't');
    return this.withDatetimes({
      info: raw,
      symbol: market!.symbol,
      timestamp,
      fundingRate: this.safeNumber(raw, 'v'),
      fundingTimestamp: timestamp && Math.ceil(timestamp / hourMs) * hourMs,
      interval: '1h',
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    // Decided before a single request is built; the helper gets this method's name and '1h' as the
    // spacing of the entries.
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '1h',
        params,
      );
    }
    const market = this.swapMarket('fetchFundingRateHistory', symbol);
    // The end of the range goes to end_ts; what is left in query is spread last and wins over the
    // request.
    const [request, query] = this.handleUntilOption(
      'end_ts',
      { instrument_name: market.id, valuation_type: 'funding_hist', start_ts: since, count: limit },
      params,
    );
    const { result } = await this.v1PublicGetPublicGetValuations({ ...request, ...query });
    return this.parseFundingRateHistories(this.safeList(result, 'data', []), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: market!.symbol,
      fundingRate: this.safeNumber(raw, 'v'),
      timestamp: this.safeInteger(raw, 't'),
    });
  }

  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchSettlementHistory', market, params);
    const types = ['future', 'option', 'WARRANT', 'FUTURE'];
    this.checkRequiredArgument('fetchSettlementHistory', type, 'type', types);
    // An option is called WARRANT there, so it is renamed, while future only becomes FUTURE; the
    // exchange's own two spellings pass unchanged. The symbol itself is not sent, so the request
    // is for the whole type.
    const request = { instrument_type: type === 'option' ? 'WARRANT' : type.toUpperCase(), ...query };
    const { result } = await this.v1PublicGetPublicGetExpiredSettlementPrice(request);
    return this.parseSettlements(result?.data, market, since, limit);
  }

  override parseSettlement(raw: Dict, market?: Market): Settlement {
    const marketId = this.safeString(raw, 'i');
    return this.withDatetimes({
      info: raw,
      // A contract that is no longer listed must not pass for the one that was asked for.
      symbol: marketId === undefined ? market?.symbol : this.safeSymbol(marketId),
      price: this.safeNumber(raw, 'v'),
      timestamp: this.safeInteger(raw, 'x'),
    });
  }
}
