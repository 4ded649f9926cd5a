/*
 * Reads open positions, closes them, and sets leverage and position mode. Methods that serve both
 * kinds of contract send linear ones to the V5 endpoints and inverse ones to separate swap and
 * future endpoints. The raw records differ in their field names, and parsePosition brings them
 * into one shape, working out values that the exchange did not report. The fetching methods then
 * add what only the whole answer knows, such as its time.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { ADLRank, Dict, Market, OrderSide, Position, Str, Strings } from '../../base/records.ts';
import { HtxCancel } from './cancel.ts';

/**
 * Turns the direction of a record into a position side; needed only where the record's own side is
 * "both".
 */
const sides = { buy: 'long', sell: 'short' };

/** Positions, leverage and position mode. */
export class HtxPositions extends HtxCancel {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const known = this.marketSymbols(symbols);
    const response = await this.askForPositions('fetchPositions', known, params);
    const timestamp = this.safeInteger(response, 'ts');
    // The time of the answer replaces the creation time that parsePosition sets, so timestamp
    // tells how fresh the data is.
    const positions = this.safeRecords(response, 'data').map((raw) => ({
      ...this.parsePosition(raw),
      timestamp,
      datetime: this.iso8601(timestamp),
    }));
    // The symbols only helped to choose the endpoint and were not sent, so the answer may hold
    // other positions, which are dropped here.
    return this.filterByArrayPositions<Position, false>(positions, 'symbol', known, false);
  }

  /**
   * Asks the same endpoints as fetchPositions, because the rank is a field of each raw position
   * record. An answer without data gives an empty list to the parser.
   */
  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const known = this.marketSymbols(symbols, undefined, true, true, true);
    const response = await this.askForPositions('fetchPositionsADLRank', known, params);
    return this.parseADLRanks(this.safeList(response, 'data', []), known);
  }

  /**
   * Each step passes on the params that the one before returned. The linear check comes first, so
   * the market type matters only for other subtypes; with neither symbols nor params to say
   * otherwise, the subtype defaults to linear.
   */
  private askForPositions(methodName: string, symbols: Strings, params: Dict): Promise<Dict> {
    const market = this.getMarketFromSymbols(symbols);
    const [subType, afterSubType] = this.handleSubTypeAndParams(methodName, market, params, 'linear');
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, afterSubType);
    if (subType === 'linear') return this.contractPrivateGetV5TradePositionOpens(query);
    // A type of "spot" has no positions of its own here and is served by the future endpoint
    // instead of being refused.
    if (type === 'future' || type === 'spot') {
      return this.contractPrivatePostApiV1ContractPositionInfo(query);
    }
    if (type === 'swap') return this.contractPrivatePostSwapApiV1SwapPositionInfo(query);
    throw new NotSupported(`${this.id} ${methodName}() not support this market type`);
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('fetchPosition', params, 'cross');
    const [type, query] = this.handleMarketTypeAndParams('fetchPosition', market, afterMode);
    const request = { ...this.contractField(market), ...query };
    if (market.linear) {
      const response = await this.contractPrivateGetV5TradePositionOpens(request);
      // With no open position the list is empty, and an empty record is parsed with the market, so
      // the caller still gets a position object rather than an error.
      return this.parsePosition(this.safeList(response, 'data')?.[0] ?? {}, market);
    }
    let response: Dict;
    if (type === 'future') {
      response = await this.contractPrivatePostApiV1ContractAccountPositionInfo(request);
    } else if (type === 'swap') {
      // Spread before the request, so a margin_account in the caller's params replaces this one.
      const account = marginMode === 'cross' ? { margin_account: 'USDT' } : {};
      response = await this.contractPrivatePostSwapApiV1SwapAccountPositionInfo({ ...account, ...request });
    } else {
      throw new NotSupported(`${this.id} fetchPosition() not support this market type`);
    }
    const { data } = response;
    // The inverse answer is an account with its positions nested inside. They are taken apart here
    // so that the account's fields, such as its margin balance, can be merged with the one
    // position asked for.
    const { positions, ...account }: Dict = (Array.isArray(data) ? data[0] : data) ?? {};
    // A future account may list several contracts, so the position is matched by contract code;
    // for a swap the first one is taken. Without a match the merged record has account fields
    // only, and its profit_unreal is undefined.
    const own = this.toArray<Dict>(positions).find(
      (raw) => type === 'swap' || this.safeString(raw, 'contract_code') === market.id,
    );
    const timestamp = this.safeInteger(response, 'ts');
    // Both tell an unrealized profit; the account's is that of all its positions.
    const ofBoth = { ...own, ...account, profit_unreal: own?.profit_unreal };
    const position = this.parsePosition(ofBoth, market);
    return { ...position, timestamp, datetime: this.iso8601(timestamp) };
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const { symbol, contractSize, inverse } = this.safeMarket(this.safeString(raw, 'contract_code'), market);
    const contracts = this.safeString(raw, 'volume');
    const leverage = this.safeString(raw, 'lever_rate');
    const lastPrice = this.safeString(raw, 'last_price');
    const size = Precise.stringMul(contracts, this.numberToString(contractSize));
    // Inverse contracts are sized in quote money, so the value is divided by the price: 10
    // contracts of 100 at 50000 give 1000 / 50000 = 0.02 coins. Linear ones are sized in coins: 10
    // of 0.001 at 50000 give 0.01 * 50000 = 500.
    const notional = inverse ? Precise.stringDiv(size, lastPrice) : Precise.stringMul(size, lastPrice);
    const initialMargin = this.safeStringN(raw, ['position_margin', 'initial_margin', 'margin_position']);
    const collateral = this.safeString2(raw, 'margin_balance', 'margin');
    const reportedMargin = this.safeString(raw, 'maintenance_margin');
    // Estimated only when the exchange reports no maintenance margin: an adjust factor of 0.4 at
    // leverage 20 gives a rate of 0.02, and with a notional of 500 a margin of 10. With a reported
    // margin the rate, and so maintenanceMarginPercentage, stays undefined.
    const maintenanceRate =
      reportedMargin === undefined
        ? Precise.stringDiv(this.safeString(raw, 'adjust_factor'), leverage)
        : undefined;
    const maintenanceMargin = reportedMargin ?? Precise.stringMul(maintenanceRate, notional);
    // The reported margin_rate wins; otherwise a maintenance margin of 10 on a collateral of 50
    // gives 0.2.
    const marginRatio =
      this.safeString(raw, 'margin_rate') ?? Precise.stringDiv(maintenanceMargin, collateral);
    // An account that holds one position per contract calls its side "both".
    const ownSide = this.safeString(raw, 'position_side', 'both');
    // The profit rate is a fraction and becomes a percentage, 0.05 turning into 5. Inverse
    // positions are given as cross whatever the record says. The timestamp is the creation time,
    // which stands unless the calling method replaces it.
    return this.safePosition({
      info: raw,
      symbol,
      contracts: this.parseNumber(contracts),
      contractSize,
      entryPrice: this.safeNumber2(raw, 'cost_open', 'open_avg_price'),
      collateral: this.parseNumber(collateral),
      side: ownSide === 'both' ? this.safeString(sides, raw.direction) : ownSide,
      unrealizedPnl: this.safeNumber(raw, 'profit_unreal'),
      leverage: this.parseNumber(leverage),
      percentage: this.parseNumber(Precise.stringMul(this.safeString(raw, 'profit_rate'), '100')),
      marginMode: inverse ? 'cross' : this.safeString(raw, 'margin_mode'),
      notional: this.parseNumber(notional),
      markPrice: this.safeNumber(raw, 'mark_price'),
      lastPrice: this.parseNumber(lastPrice),
      liquidationPrice: this.safeNumber2(raw, 'liquidation_price', 'liq_px'),
      initialMargin: this.parseNumber(initialMargin),
      initialMarginPercentage: this.parseNumber(Precise.stringDiv(initialMargin, notional)),
      maintenanceMargin: this.parseNumber(maintenanceMargin),
      maintenanceMarginPercentage: this.parseNumber(maintenanceRate),
      marginRatio: this.parseNumber(marginRatio),
      timestamp: this.safeInteger(raw, 'created_time'),
      lastUpdateTimestamp: this.safeInteger(raw, 'updated_time'),
    });
  }

  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'contract_code'), market, undefined, 'contract'),
      rank: this.safeInteger(raw, 'adl_risk_percent'),
      timestamp: this.safeInteger(raw, 'created_time'),
    });
  }

  /**
   * A linear position is closed without a size, and side is not used. An inverse one needs both a
   * side and a size, the latter from params as volume or amount.
   */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) {
      throw new BadRequest(`${this.id} closePosition() symbol supports contract markets only`);
    }
    // Taken out of the params so that the id travels only under the exchange's name for it.
    const { clientOrderId, ...rest } = params;
    const contract = { contract_code: market.id, client_order_id: clientOrderId };
    if (market.linear) {
      const [marginMode, query] = this.handleMarginModeAndParams('closePosition', rest, 'cross');
      const request = { ...contract, margin_mode: marginMode, ...query };
      const response = await this.contractPrivatePostV5TradePosition(request);
      return this.requireOrderId(
        this.parseOrder(this.safeDict(response, 'data', {}), market),
        'closePosition',
      );
    }
    this.checkRequiredArgument('closePosition', side, 'side');
    // Both names of the size leave the query, which is spread last into the request and would
    // otherwise overwrite the rounded volume. If both are given, volume wins.
    const { volume, amount, ...query } = rest;
    const size = volume ?? amount;
    if (size === undefined) {
      throw new ArgumentsRequired(
        `${this.id} closePosition () requires an extra argument params["amount"] for inverse markets`,
      );
    }
    const request = {
      ...contract,
      volume: this.amountToPrecision(symbol, size),
      direction: side,
      ...query,
    };
    const response = market.swap
      ? await this.contractPrivatePostSwapApiV1SwapLightningClosePosition(request)
      : await this.contractPrivatePostApiV1LightningClosePosition(request);
    // Falls back to the answer itself, so an order id at its top level is found as well.
    return this.requireOrderId(
      this.parseOrder(this.safeDict(response, 'data', response), market),
      'closePosition',
    );
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredMarket('setLeverage', symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('setLeverage', market, params);
    const request = { lever_rate: leverage, ...this.contractField(market) };
    if (market.linear) {
      // The margin mode is read for linear markets only. It stands before the query, so a raw
      // margin_mode in params takes precedence.
      const [marginMode, query] = this.handleMarginModeAndParams('setLeverage', afterType, 'cross');
      return this.contractPrivatePostV5PositionLever({ ...request, margin_mode: marginMode, ...query });
    }
    if (type === 'future') {
      return this.contractPrivatePostApiV1ContractSwitchLeverRate({ ...request, ...afterType });
    }
    if (type === 'swap') {
      return this.contractPrivatePostSwapApiV1SwapSwitchLeverRate({ ...request, ...afterType });
    }
    throw new NotSupported(`${this.id} setLeverage() not support this market type`);
  }

  /**
   * The symbol only serves to refuse inverse markets and is not sent, so the request names no
   * market. Without a symbol that check is passed over.
   */
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    if (this.marketOrNull(symbol)?.inverse) {
      throw new BadRequest(`${this.id} setPositionMode can only be used for linear markets`);
    }
    const request = { position_mode: hedged ? 'dual_side' : 'single_side', ...params };
    return this.contractPrivatePostV5PositionMode(request);
  }
}
