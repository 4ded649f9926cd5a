/*
 * Reads and changes contract positions: open and closed ones, dual mode, leverage, leverage tiers
 * and margin, plus the leverage of spot pairs. Requests that name a market load the markets first,
 * build base parameters from the market, and mostly pick the API method by market type from one of
 * the tables below. Raw answers then pass through the parse methods, which read a leverage of '0'
 * as cross margin, just as setLeverage writes it. Derived amounts stay decimal strings in Precise
 * until parseNumber turns them into numbers at the end.
 */
import { BadRequest, BadSymbol, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  Leverage,
  LeverageTier,
  MarginModification,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import type { Routes } from './core.ts';
import { GateOrderQueries } from './orderQueries.ts';

/**
 * Like the tables after it, this maps a market type to the name of the API method that callRoute
 * is to use. A type without an entry, such as spot here, has no route, which is what the refusal
 * text handed to callRoute is for.
 */
const onePosition: Routes = {
  swap: 'privateFuturesGetSettlePositionsContract',
  future: 'privateDeliveryGetSettlePositionsContract',
  option: 'privateOptionsGetPositionsContract',
};

const allPositions: Routes = {
  swap: 'privateFuturesGetSettlePositions',
  future: 'privateDeliveryGetSettlePositions',
  option: 'privateOptionsGetPositions',
};

/**
 * Options have no entry, so fetchPositionsHistory cannot serve them although allPositions lists
 * them.
 */
const closedPositions: Routes = {
  swap: 'privateFuturesGetSettlePositionClose',
  future: 'privateDeliveryGetSettlePositionClose',
};

const leverages: Routes = {
  swap: 'privateFuturesPostSettlePositionsContractLeverage',
  future: 'privateDeliveryPostSettlePositionsContractLeverage',
};

const margins: Routes = {
  swap: 'privateFuturesPostSettlePositionsContractMargin',
  future: 'privateDeliveryPostSettlePositionsContractMargin',
};

/** The fee of closing a position, which its margin covers too. */
const CLOSING_FEE = '0.00075';

/** Contract positions, their leverage and their margin. */
export class GatePositions extends GateOrderQueries {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) {
      throw new BadRequest(`${this.id} fetchPosition() supports contract markets only`);
    }
    const [request] = this.prepareRequest(market);
    const refusal = 'fetchPosition() not support this market type';
    // Caller parameters are spread last, so they win over the prepared request wherever both use
    // the same key.
    const response = await this.callRoute(onePosition, market.type, { ...request, ...params }, refusal);
    return this.parsePosition(response, market);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    const market = this.getMarketFromSymbols(wanted);
    const [given, query] = this.handleMarketTypeAndParams('fetchPositions', market, params);
    // Spot has no entry in allPositions, so a type that resolves to spot is taken to mean
    // perpetual swaps.
    const type = given === 'spot' ? 'swap' : given;
    const [request, rest] = this.prepareListRequest(type, query, market);
    // The underlying can only be derived from a market, so an option request without symbols
    // carries none.
    if (type === 'option' && market) request.underlying = this.underlyingOf(market);
    const refusal = 'fetchPositions() not support this market type';
    const response = await this.callRoute(allPositions, type, { ...request, ...rest }, refusal);
    return this.parsePositions(response, wanted);
  }

  /** Closed positions. */
  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [type, query] = this.handleMarketTypeAndParams('fetchPositionsHistory', market, params, 'swap');
    const [range, ofRange] = this.prepareRange(since, limit, query);
    const [base, rest] = this.prepareListRequest(type, ofRange, market);
    // The request can name just one contract. With two or more symbols it names none, and the
    // choice is left to parsePositions, which gets the symbols. A length of 1 also means that
    // getMarketFromSymbols had a symbol to work from, hence the assertion on market.
    if (symbols?.length === 1) base.contract = market!.id;
    const response = await this.callRoute(
      closedPositions,
      type,
      { ...base, ...range, ...rest },
      `fetchPositionsHistory() does not support markets of type ${type}`,
    );
    return this.parsePositions(response, symbols, rest);
  }

  /**
   * Takes open and closed positions alike. Their records use different keys for the same thing, so
   * several values have a second key to fall back on: accum_size for size, pnl for realised_pnl,
   * first_open_time for open_time.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const positionMarket = this.safeMarket(this.safeString(raw, 'contract'), market, '_', 'contract');
    const size = this.safeString2(raw, 'size', 'accum_size');
    // The sign of the size gives the direction: '-3' is a short of 3 contracts, '3' a long one,
    // and zero has no side. It counts only if the record has no side field, and the sign is
    // dropped from the reported contracts.
    const sideOfSize = Precise.stringGt(size, '0')
      ? 'long'
      : Precise.stringLt(size, '0')
        ? 'short'
        : undefined;
    const notional = this.safeString(raw, 'value');
    const ownLeverage = this.safeString(raw, 'leverage');
    // With leverage '0' and cross_leverage_limit '10' the position is cross at 10; with leverage
    // '5' it is isolated at 5. The limit has to replace the '0' before the initial margin is
    // worked out, since that divides by the leverage.
    const isCross = ownLeverage === '0';
    const leverage = isCross ? this.safeString(raw, 'cross_leverage_limit', ownLeverage) : ownLeverage;
    const marginRate = this.safeString(raw, 'maintenance_rate');
    // Closed positions, which alone tell what was held in all, bind no margin.
    const initialMargin =
      this.safeString(raw, 'accum_size') === undefined
        ? Precise.stringAdd(Precise.stringDiv(notional, leverage), Precise.stringMul(notional, CLOSING_FEE))
        : undefined;
    // An open position worth 1000 at leverage 10 has an initial margin of 1000 / 10 + 1000 *
    // 0.00075 = 100.75, which makes the percentage 0.10075, a fraction of the notional. At a
    // maintenance rate of 0.005 its maintenance margin is 5. A record without a leverage gets no
    // margin mode, rather than being taken for isolated.
    return this.safePosition({
      info: raw,
      symbol: this.symbolOfPosition(positionMarket),
      timestamp: this.omitZero(this.safeTimestamp2(raw, 'open_time', 'first_open_time')),
      lastUpdateTimestamp: this.safeTimestamp2(raw, 'update_time', 'time'),
      initialMargin: this.parseNumber(initialMargin),
      initialMarginPercentage: this.parseNumber(Precise.stringDiv(initialMargin, notional)),
      maintenanceMargin: this.parseNumber(Precise.stringMul(marginRate, notional)),
      maintenanceMarginPercentage: this.parseNumber(marginRate),
      entryPrice: this.safeNumber(raw, 'entry_price'),
      notional: this.parseNumber(notional),
      leverage: this.parseNumber(leverage),
      unrealizedPnl: this.safeNumber(raw, 'unrealised_pnl'),
      realizedPnl: this.safeNumber2(raw, 'realised_pnl', 'pnl'),
      contracts: this.parseNumber(Precise.stringAbs(size)),
      contractSize: positionMarket.contractSize,
      liquidationPrice: this.safeNumber(raw, 'liq_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      collateral: this.safeNumber(raw, 'margin'),
      marginMode: ownLeverage && (isCross ? 'cross' : 'isolated'),
      side: this.safeString(raw, 'side') ?? sideOfSize,
    });
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The mode can be set without a symbol. No market is needed then, and prepareRequest falls
    // back on the 'swap' type given to it below.
    if (symbol !== undefined) await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    if (market?.spot || market?.option) {
      throw new BadSymbol(`${this.id} setPositionMode() supports swap and future markets only`);
    }
    const [request, rest] = this.prepareRequest(market, 'swap', params);
    return this.privateFuturesPostSettleDualMode({ ...request, dual_mode: hedged, ...rest });
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Tests the leverage argument alone, before anything is loaded or sent; a cross_leverage_limit
    // in params does not pass through this check.
    if (leverage < 0 || leverage > 100) {
      throw new BadRequest(`${this.id} setLeverage() leverage should be between 1 and 100`);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const [base] = this.prepareRequest(market);
    // Both keys are taken out of params because rest is spread over the request at the end:
    // marginMode only steers the choice here, and a raw cross_leverage_limit would replace the
    // text prepared from it.
    const { marginMode, cross_leverage_limit, ...rest } = params;
    const usualMode = this.safeString2(this.options, 'marginMode', 'defaultMarginMode');
    // An explicit cross_leverage_limit settles the mode as cross, whatever marginMode says.
    // Otherwise marginMode from params comes first, then the one from the options.
    const mode = cross_leverage_limit === undefined ? (marginMode ?? usualMode) : 'cross';
    const text = this.numberToString(cross_leverage_limit ?? leverage);
    const isCross = mode === 'cross' || mode === 'cross_margin';
    // A cross request carries the limit in its own field and '0' as the leverage. So a leverage of
    // 5 with cross_leverage_limit 8 in params sends '8' and '0', and the 5 is not used. In any
    // mode other than the two cross names, the leverage is sent as it is.
    const request = {
      ...base,
      ...(isCross ? { cross_leverage_limit: text, leverage: '0' } : { leverage: text }),
    };
    const refusal = 'setLeverage() not support this market type';
    return this.callRoute(leverages, market.type, { ...request, ...rest }, refusal);
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The unified flag only selects the endpoint, so it is kept out of the request. A spot market
    // takes the currency pair route even if the flag is set.
    const { unified, ...rest } = params;
    if (market?.spot) {
      const request = { currency_pair: market.id, ...rest };
      return this.parseLeverage(await this.publicMarginGetUniCurrencyPairsCurrencyPair(request), market);
    }
    if (unified) return this.parseLeverage(await this.privateUnifiedGetAccounts(rest), market);
    throw new NotSupported(`${this.id} fetchLeverage() does not support ${market?.type} markets`);
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // This list covers spot currency pairs only, which is why the rows are keyed by currency_pair
    // and read as spot symbols.
    const response = await this.publicMarginGetUniCurrencyPairs(this.omit(params, 'unified'));
    return this.parseLeverages(response, this.marketSymbols(symbols), 'currency_pair', 'spot');
  }

  /**
   * The record has a single leverage, so the long and the short side report the same number.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeInteger(raw, 'leverage');
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString2(raw, 'currency_pair', 'id'), market, '_', 'spot'),
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [type, query] = this.handleMarketTypeAndParams('fetchLeverageTiers', market, params);
    if (type !== 'swap' && type !== 'future') {
      throw new BadRequest(`${this.id} fetchLeverageTiers only supports swap and future`);
    }
    const [base, rest] = this.prepareListRequest(type, query, market);
    const request = { ...base, ...rest };
    const response =
      type === 'swap'
        ? await this.fetchPerpetuals(request)
        : await this.publicDeliveryGetSettleContracts(request);
    // These rows describe whole contracts, one object each, found by name.
    // parseMarketLeverageTiers derives tiers from such a lone object, whereas
    // fetchMarketLeverageTiers hands it a list of real ones.
    return this.parseLeverageTiers(response, symbols, 'name');
  }

  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, query] = this.handleProductAndParams('fetchMarketLeverageTiers', market, params);
    if (type !== 'swap' && type !== 'future') {
      throw new BadRequest(`${this.id} fetchMarketLeverageTiers only supports swap and future`);
    }
    const [base, rest] = this.prepareRequest(market, type, query);
    const request = { ...base, ...rest };
    const response =
      type === 'swap'
        ? await this.publicFuturesGetSettleRiskLimitTiers(request)
        : await this.publicDeliveryGetSettleRiskLimitTiers(request);
    return this.parseMarketLeverageTiers(response, market);
  }

  /**
   * Each tier begins where the one before it ends, so the rows must come in ascending order of
   * risk_limit. Limits of 1000 and 5000 give the ranges 0 to 1000 and 1000 to 5000; the first row
   * has no predecessor and starts at the default of 0.
   */
  override parseMarketLeverageTiers(info: Dict | Dict[], market?: Market): LeverageTier[] {
    if (!Array.isArray(info)) return this.parseEmulatedLeverageTiers(info, market);
    return info.map((raw, index) => ({
      tier: index + 1,
      symbol: market?.symbol,
      currency: market?.settle,
      minNotional: this.safeNumber(info[index - 1], 'risk_limit', 0),
      maxNotional: this.safeNumber(raw, 'risk_limit'),
      maintenanceMarginRate: this.safeNumber(raw, 'maintenance_rate'),
      maxLeverage: this.safeNumber(raw, 'leverage_max'),
      info: raw,
    }));
  }

  /** With every step of the risk limit, both margin rates rise by what they start with. */
  parseEmulatedLeverageTiers(info: Dict, market?: Market): LeverageTier[] {
    const { symbol, settle } = this.safeMarket(this.safeString(info, 'name'), market, '_', 'contract');
    const marginRate = this.safeString(info, 'maintenance_rate');
    const maxLeverage = this.safeString(info, 'leverage_max');
    const ceiling = this.safeString(info, 'risk_limit_max');
    const step = this.safeString(info, 'risk_limit_step');
    // Without a step above zero the whole range up to the ceiling becomes a single tier.
    const size = Precise.stringGt(step, '0') ? step : ceiling;
    const tiers: LeverageTier[] = [];
    let floor: Str = '0';
    // With step 100, ceiling 300, maintenance rate 0.01 and maximum leverage 60, the tiers are 0
    // to 100 at 0.01 and 60, 100 to 200 at 0.02 and 30, and 200 to 300 at 0.03 and 20. The test
    // comes after the body, so there is at least one tier.
    do {
      const tier = String(tiers.length + 1);
      const cap: Str = Precise.stringMul(size, tier);
      tiers.push({
        tier: Number(tier),
        symbol,
        currency: settle,
        minNotional: this.parseNumber(floor),
        maxNotional: this.parseNumber(cap),
        maintenanceMarginRate: this.parseNumber(Precise.stringMul(marginRate, tier)),
        maxLeverage: this.parseNumber(Precise.stringDiv(maxLeverage, tier)),
        info,
      });
      // The next tier starts at this cap, so the ranges join without gaps, and the loop ends once
      // the cap reaches the ceiling.
      floor = cap;
    } while (Precise.stringLt(floor, ceiling));
    return tiers;
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, params);
  }

  /**
   * Expects a positive amount and flips its sign: reducing by 5 sends a change of '-5' through the
   * same route that adds margin.
   */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, -amount, params);
  }

  /**
   * The sign of amount alone decides between adding and removing. As params are spread last, a
   * change given there replaces the computed one.
   */
  async modifyMarginHelper(symbol: string, amount: number, params: Dict = {}): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [base] = this.prepareRequest(market);
    const request = { ...base, change: this.numberToString(amount), ...params };
    const refusal = 'modifyMarginHelper() not support this market type';
    return this.parseMarginModification(await this.callRoute(margins, market.type, request, refusal), market);
  }

  /**
   * The total is the margin field of the position that comes back, not the amount moved. The
   * status is fixed at 'ok' because a call that throws does not get this far.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    const { symbol, settle } = this.safeMarket(this.safeString(raw, 'contract'), market, '_', 'contract');
    return {
      info: raw,
      symbol,
      marginMode: 'isolated',
      total: this.safeNumber(raw, 'margin'),
      code: settle,
      status: 'ok',
    };
  }
}
