/*
 * Reads positions on margin and in swaps, and changes the leverage, margin mode and margin of
 * swaps. fetchPositions and fetchPosition share fetchRawPositions, which returns the entries
 * together with the whole answer, because some margin figures stand beside the list and not in it.
 * addMargin and reduceMargin send one and the same request, told apart by a number. Leverage tiers
 * come out of the instrument records, for many symbols or for one. Markets are loaded before a
 * symbol is looked up.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Dict,
  LeverageTier,
  MarginModification,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { DigifinexMargin } from './margin.ts';

/**
 * The keys are the side names in a raw position. The list below holds the values accepted for the
 * parameter `side` when margin or isolated leverage is changed.
 */
const positionSides = { go_long: 'long', go_short: 'short' };
const sides = ['long', 'short'];

/** Positions on margin and in swaps, their leverage and their margin. */
export class DigifinexPositions extends DigifinexMargin {
  /** Of one symbol at most. Without one, those on margin, or with the parameter `type` "swap" those in swaps. */
  override async fetchPositions(symbols?: Strings | string, params: Dict = {}) {
    await this.loadMarkets();
    // A bare string is wrapped first, so that it counts as one symbol and not as a list of
    // characters.
    const wanted = this.marketSymbols(typeof symbols === 'string' ? [symbols] : symbols);
    if (wanted && wanted.length > 1) {
      throw new BadRequest(`${this.id} fetchPositions() symbols argument cannot contain more than 1 symbol`);
    }
    // Without a symbol there is no market, the family comes from the parameters or options, and
    // each entry is placed by its own id.
    const market = this.getMarketFromSymbols(wanted);
    const [entries] = await this.fetchRawPositions('fetchPositions', market, params);
    const positions = entries.map((raw) => this.parsePosition(raw, market));
    return this.filterByArrayPositions(positions, 'symbol', wanted, false);
  }

  override async fetchPosition(symbol: string, params: Dict = {}): Promise<Position> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Only the first entry is used. When there is none, the empty record stands in, so the caller
    // gets a position with the market's symbol and no figures instead of an error.
    const [[raw = {}], response] = await this.fetchRawPositions('fetchPosition', market, params);
    const position = this.parsePosition(raw, market);
    if (market.swap) return position;
    // On margin these two figures belong to the answer as a whole. They are set after the spread
    // because parsePosition has already filled marginRatio from the entry, which may lack it.
    return {
      ...position,
      collateral: this.safeNumber(response, 'margin'),
      marginRatio: this.safeNumber(response, 'margin_rate'),
    };
  }

  private async fetchRawPositions(
    operation: string,
    market: Market | undefined,
    params: Dict,
  ): Promise<[entries: Dict[], response: Dict]> {
    const { family, query } = this.routeOf(operation, market, params);
    // The caller's leftover parameters come last and can replace the scope derived from the
    // market.
    const request = { ...this.scopeOf(family, market), ...query };
    const isSwap = family === 'swap';
    const response = isSwap
      ? await this.privateSwapGetAccountPositions(request)
      : await this.privateSpotGetMarginPositions(request);
    return [this.listOf(response, isSwap ? 'data' : 'positions'), response];
  }

  /**
   * One parser for both families: where they name a field differently, both names are tried, as
   * with `avg_cost` and `entry_price`. The contract size is taken from the market, not from the
   * record.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString2(raw, 'instrument_id', 'symbol'), market);
    // An entry without a margin mode is read as crossed and reported as "cross"; a value other
    // than "crossed" is reported as "isolated".
    const marginMode = this.safeText(raw, 'margin_mode') ?? 'crossed';
    return this.safePosition({
      info: raw,
      symbol: own.symbol,
      marginMode: marginMode === 'crossed' ? 'cross' : 'isolated',
      side: this.translate(positionSides, this.safeString(raw, 'side')),
      timestamp: this.safeInteger(raw, 'timestamp'),
      notional: this.safeNumber(raw, 'amount'),
      liquidationPrice: this.safeNumber(raw, 'liquidation_price'),
      entryPrice: this.safeNumber2(raw, 'avg_cost', 'entry_price'),
      unrealizedPnl: this.safeNumber(raw, 'unrealized_pnl'),
      contracts: this.safeNumber(raw, 'avail_position'),
      contractSize: own.contractSize,
      markPrice: this.safeNumber(raw, 'last'),
      maintenanceMargin: this.safeNumber(raw, 'margin'),
      maintenanceMarginPercentage: this.safeNumber(raw, 'maint_margin_ratio'),
      leverage: this.safeNumber2(raw, 'leverage', 'leverage_ratio'),
      marginRatio: this.safeNumber(raw, 'margin_ratio'),
    });
  }

  /** With the `marginMode` "isolated" it needs the parameter `side`: "long" or "short". */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // Checked before the markets are loaded, so that a forgotten symbol fails without a request.
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.swapMarket('setLeverage', symbol);
    // Both bounds are allowed: 1 and 100 pass, 0.5 and 101 raise.
    if (leverage < 1 || leverage > 100)
      throw new BadRequest(`${this.id} leverage should be between 1 and 100`);
    // The mode may come from the parameters or from the options of setLeverage. If neither names
    // one it stays unset, and no side is asked for.
    const [given, query] = this.handleOptionAndParams(params, 'setLeverage', 'marginMode');
    const marginMode = given && (String(given).toLowerCase() === 'cross' ? 'crossed' : 'isolated');
    if (marginMode === 'isolated' && !query.side)
      this.checkRequiredArgument('setLeverage', query.side, 'side', sides);
    // `side` is not named here; it reaches the request inside the leftover parameters.
    return this.privateSwapPostAccountLeverage({
      instrument_id: market.id,
      leverage,
      margin_mode: marginMode,
      ...query,
    });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    await this.loadMarkets();
    const mode = marginMode.toLowerCase();
    // Only "cross" is reworded, in any letter case: "CROSS" becomes "crossed". Other modes are
    // passed on in lower case without a check.
    const request = {
      instrument_id: this.marketId(symbol),
      margin_mode: mode === 'cross' ? 'crossed' : mode,
    };
    return this.privateSwapPostAccountPositionMode({ ...request, ...params });
  }

  /** It needs the parameter `side`: "long" or "short". */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    // Checked up front, before markets are loaded or margin is moved. The side itself stays in the
    // parameters and is sent along with them.
    this.checkRequiredArgument('addMargin', params.side, 'side', sides);
    return this.modifyMarginHelper(symbol, amount, 1, params);
  }

  /** It needs the parameter `side`: "long" or "short". */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    this.checkRequiredArgument('reduceMargin', params.side, 'side', sides);
    return this.modifyMarginHelper(symbol, amount, 2, params);
  }

  /** The type 1 adds margin, 2 takes it out. */
  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: 1 | 2,
    params: Dict = {},
  ): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { instrument_id: market.id, amount: this.numberToString(amount), type };
    const response = await this.privateSwapPostAccountPositionMargin({ ...request, ...params });
    // The method name is derived from the type so that an error names the call the user made. This
    // must come before the return, which states the status "ok" unconditionally.
    this.requireProof(type === 1 ? 'addMargin' : 'reduceMargin', this.isSuccess(response));
    // The type goes in ahead of the answer's data, so the direction is known even if the data does
    // not repeat it.
    return {
      ...this.parseMarginModification({ type, ...this.recordOf(response.data) }, market),
      status: 'ok',
    };
  }

  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    // "swap" tells safeMarket which kind of market to assume for the id, as this record comes from
    // a swap endpoint.
    const own = this.safeMarket(this.safeString(raw, 'instrument_id'), market, undefined, 'swap');
    return {
      info: raw,
      symbol: own.symbol,
      type: this.safeInteger(raw, 'type') === 1 ? 'add' : 'reduce',
      marginMode: 'isolated',
      amount: this.safeNumber(raw, 'amount'),
      code: own.settle,
    };
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The field name tells the base parser where each instrument keeps its market id, which it
    // needs to match instruments with the wanted symbols.
    return this.parseLeverageTiers(
      this.listOf(await this.publicSwapGetPublicInstruments(params)),
      symbols,
      'instrument_id',
    );
  }

  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Refused before the request, since the endpoint is one for swap instruments.
    if (!market.swap)
      throw new BadRequest(`${this.id} fetchMarketLeverageTiers() supports swap markets only`);
    const response = await this.publicSwapGetPublicInstrument({ instrument_id: market.id, ...params });
    return this.parseMarketLeverageTiers(this.recordOf(response.data), market);
  }

  override parseMarketLeverageTiers(instrument: Dict, market?: Market): LeverageTier[] {
    const own = this.safeMarket(this.safeString(instrument, 'instrument_id'), market, undefined, 'swap');
    // The tier number is the position in the list plus one, so the first limit is tier 1. It
    // follows the order of the answer; nothing is sorted here.
    return this.safeRecords(instrument, 'open_max_limits').map((raw, index) => ({
      info: raw,
      tier: index + 1,
      symbol: own.symbol,
      currency: own.settle,
      maxNotional: this.safeNumber(raw, 'max_limit'),
      maxLeverage: this.safeNumber(raw, 'leverage'),
    }));
  }
}
