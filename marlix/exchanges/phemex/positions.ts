/*
 * Reads positions, their ranks and leverage tiers, and changes leverage, margin and position mode.
 * Each reading of open positions covers one account, chosen by settling currency, and that
 * currency also decides which endpoint is asked. The setters split in the same way: swaps with
 * plain numbers have endpoints of their own and may hold a long and a short at once. The exchange
 * has no separate field for the margin mode, which it takes from the sign of the leverage; reading
 * and writing both rest on that. Calculations run on decimal text and become numbers at the end.
 */
import { ArgumentsRequired, BadRequest, BadSymbol } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  ADLRank,
  Dict,
  Int,
  LeverageTier,
  MarginModification,
  Market,
  Num,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { PhemexFunds } from './funds.ts';
import { plainSettles } from './options.ts';

/** An account without a position names the side "None". */
const positionSides = { Buy: 'long', '1': 'long', Sell: 'short', '2': 'short' };

/** Of the accounts with plain numbers. */
const plainSources = ['privateGetGAccountsAccountPositions', 'privateGetGAccountsPositions'] as const;

/** Positions, with their leverage and margin. */
export class PhemexPositions extends PhemexFunds {
  /**
   * The positions of one contract account: that of the first symbol, else the one that the parameter `currency`, `code`
   * or `settle` names, else that of USDT.
   */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The list is used twice: its first market chooses the account, and the parsed positions are
    // then filtered by it. Symbols that settle in another currency than the first are therefore
    // not found.
    const wanted = this.marketSymbols(symbols);
    return this.parsePositions(await this.fetchRawPositions('fetchPositions', wanted, params), wanted);
  }

  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    return this.parseADLRanks(await this.fetchRawPositions('fetchPositionsADLRank', wanted, params), wanted);
  }

  private async fetchRawPositions(methodName: string, symbols: Strings, params: Dict): Promise<Dict[]> {
    const market = this.getMarketFromSymbols(symbols);
    // `currency` and `code` are taken out as well, because the request below names the account
    // itself.
    const [settle, { currency, code, ...others }] = this.handleOptionAndParams(
      params,
      methodName,
      'settle',
      'USDT',
    );
    const [subType, rest] = this.handleSubTypeAndParams(methodName, market, others);
    const [ofPlain, query] = this.handleMethodAndParams(rest, methodName, plainSources, {
      otherwise: 'privateGetGAccountsPositions',
    });
    // Stands in only for a market that has no settling currency.
    const ofSubType = subType === 'linear' ? 'USD' : 'BTC';
    // A market beats the parameters, so a `currency` given beside symbols has no effect.
    const account = this.currency(market ? (market.settle ?? ofSubType) : (currency ?? code ?? settle));
    // The accounts of USDT and USDC can be read at either of two endpoints, the others at one. For
    // those the chosen endpoint is ignored.
    const method = plainSettles.has(account.code) ? ofPlain : 'privateGetAccountsAccountPositions';
    const response = await this[method]({ currency: account.id, ...query });
    return this.safeRecords(response.data, 'positions');
  }

  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      percentage: this.safeNumber2(raw, 'deleveragePercentileRr', 'deleveragePercentileEr'),
    });
  }

  override async fetchPositionHistory(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchPositionHistory', symbol);
    // `since` is not sent. It is applied to the parsed rows, after the limit has already cut the
    // answer.
    const request = { symbol: market.id, limit };
    const response = await this.privateGetApiDataGFuturesClosedPosition({ ...request, ...params });
    return this.filterBySymbolSinceLimit(
      this.parsePositions(this.rowsOf(response)),
      market.symbol,
      since,
      limit,
    );
  }

  /**
   * Takes open positions of both kinds of account and closed ones, so most figures are looked up
   * under two or three names. Those ending in `Rv`, `Rp`, `Rr` or `Rq` belong to the plain
   * numbers.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const collateral = this.safeString2(raw, 'positionMargin', 'positionMarginRv');
    const notional = this.safeString2(raw, 'value', 'valueRv');
    const maintenanceRate = this.safeString2(raw, 'maintMarginReq', 'maintMarginReqRr');
    // A position worth 1000 at a rate of 0.005 needs 5. With a collateral of 50, the margin ratio
    // below is 5 / 50 = 0.1.
    const maintenanceMargin = Precise.stringMul(notional, maintenanceRate);
    const initialMargin = this.safeString2(raw, 'assignedPosBalance', 'assignedPosBalanceRv');
    const markPrice = this.safeString2(raw, 'markPrice', 'markPriceRp');
    const entryPrice = this.safeStringN(raw, ['avgEntryPrice', 'avgEntryPriceRp', 'openPrice']);
    const contracts = this.safeStringN(raw, ['size', 'sizeRq', 'closedSizeRq']);
    const direction = this.safeText(raw, 'side');
    const leverage = this.safeString2(raw, 'leverage', 'leverageRr');
    // A side that is missing or "None" is not in the table and stays undefined.
    const side = this.safeString(positionSides, direction ?? '');
    // Contracts are turned into units here, because `priceGain` tells the gain of one unit.
    const size = Precise.stringMul(contracts, this.safeString(own, 'contractSize'));
    const profitOfLong = Precise.stringMul(priceGain(entryPrice, markPrice, own), size);
    // A short gains what a long loses. With an entry at 100, a mark at 110 and a size of 2 on a
    // linear market, a long has 20 and a short -20.
    const profit = side === 'long' ? profitOfLong : Precise.stringNeg(profitOfLong);
    // The leverage carries the margin mode in its sign: "-20" is read as cross with a leverage of
    // 20, and 0 is cross too. A missing leverage is not a number, fails the comparison and gives
    // isolated unless `crossMargin` is true. The exchange's own unrealized profit is preferred,
    // and the one worked out above fills in where it is absent.
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'execSeq'),
      symbol: own.symbol,
      timestamp: this.timeOf(raw, 'openedTimeNs'),
      lastUpdateTimestamp: this.timeOf(raw, 'updatedTimeNs', 'transactTimeNs'),
      side,
      hedged: raw.posMode === 'Hedged',
      marginMode: raw.crossMargin === true || Number(leverage) <= 0 ? 'cross' : 'isolated',
      contracts: this.parseNumber(contracts),
      contractSize: own.contractSize,
      notional: this.parseNumber(notional),
      leverage: this.parseNumber(Precise.stringAbs(leverage)),
      entryPrice: this.parseNumber(entryPrice),
      exitPrice: this.safeNumber(raw, 'closePrice'),
      markPrice: this.parseNumber(markPrice),
      liquidationPrice: this.safeNumber2(raw, 'liquidationPrice', 'liquidationPriceRp'),
      unrealizedPnl: this.parseNumber(this.safeText(raw, 'unRealisedPnlRv') ?? profit),
      realizedPnl: this.safeNumberN(raw, ['curTermRealisedPnlRv', 'realizedPnlRv', 'closedPnlRv']),
      collateral: this.parseNumber(collateral),
      initialMargin: this.parseNumber(initialMargin),
      initialMarginPercentage: this.parseNumber(Precise.stringDiv(initialMargin, notional)),
      maintenanceMargin: this.parseNumber(maintenanceMargin),
      maintenanceMarginPercentage: this.parseNumber(maintenanceRate),
      marginRatio: this.parseNumber(Precise.stringDiv(maintenanceMargin, collateral)),
    });
  }

  /**
   * Makes the margin isolated, or cross with the parameter `marginMode: 'cross'` or a leverage of 0 or less. In hedge
   * mode pass `hedged`, or `longLeverageRr` and `shortLeverageRr` for sides that differ.
   */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Checked before the markets are loaded, so a bad leverage costs no request. Both -100 and 100
    // are allowed.
    if (Math.abs(leverage) > 100) {
      throw new BadRequest(`${this.id} setLeverage() leverage should be between -100 and 100`);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marginMode, { hedged, ...others }] = this.handleMarginModeAndParams('setLeverage', params);
    // With cross, 10 and -10 both become -10. Otherwise the sign stays as given, so a negative
    // leverage still means cross.
    const signed = (size: string | number) => (marginMode === 'cross' ? -Math.abs(Number(size)) : size);
    // These swaps have a single leverage field, so `hedged` is dropped and the parameters for each
    // side are not interpreted.
    if (!this.hasPlainNumbers(market)) {
      return this.privatePutPositionsLeverage({ symbol: market.id, leverage: signed(leverage), ...others });
    }
    const { longLeverageRr: long, shortLeverageRr: short, ...query } = others;
    // One side is enough to choose the pair, and the other then takes the `leverage` argument: a
    // leverage of 10 with `longLeverageRr` 5 sends 5 for the long and 10 for the short.
    const leverages =
      hedged === true || this.valueIsDefined(long ?? short)
        ? { longLeverageRr: signed(long ?? leverage), shortLeverageRr: signed(short ?? leverage) }
        : { leverageRr: signed(leverage) };
    return this.privatePutGPositionsLeverage({ symbol: market.id, ...leverages, ...query });
  }

  /** The exchange reads the mode from the leverage: one above zero is isolated, any other is cross. */
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredMarket('setMarginMode', symbol);
    if (!market.swap) throw new BadSymbol(`${this.id} setMarginMode() supports swap contracts only`);
    const mode = marginMode.toLowerCase();
    if (mode !== 'isolated' && mode !== 'cross') {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    const isCross = mode === 'cross';
    const [given, query] = this.handleParamString(params, 'leverage');
    // The sign of the given leverage is dropped, because here the mode decides it.
    const size = Precise.stringAbs(given);
    if (this.hasPlainNumbers(market)) {
      // A leverage of "10" is sent as "-10" for cross and as "10" for isolated. Isolated with "0"
      // would mean cross to the exchange, so the zero is dropped and the call ends in the error
      // below.
      const leverageRr = isCross ? Precise.stringNeg(size) : this.omitZero(size);
      // The value is text, so a zero for cross is still truthy and is sent. Only a missing
      // leverage, or an isolated zero, falls through.
      if (leverageRr) return this.privatePutGPositionsLeverage({ symbol: market.id, leverageRr, ...query });
      throw new ArgumentsRequired(
        `${this.id} setMarginMode() requires a "leverage" parameter for USDT markets`,
      );
    }
    // Cross needs no leverage here and sends 0. An isolated one is cut to a whole number: 2.9
    // becomes 2, while 0.5 becomes 0 and is refused, as is a missing one, which is not a number.
    const leverage = isCross ? 0 : Math.trunc(Number(size));
    if (isCross || leverage > 0)
      return this.privatePutPositionsLeverage({ symbol: market.id, leverage, ...query });
    throw new ArgumentsRequired(`${this.id} setMarginMode() requires a leverage parameter`);
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredMarket('setPositionMode', symbol);
    // Only swaps with plain numbers can hold both sides, so other markets are turned away before a
    // request is made.
    if (!this.hasPlainNumbers(market)) {
      throw new BadSymbol(`${this.id} setPositionMode() supports USDT and USDC settled markets only`);
    }
    const request = { symbol: market.id, targetPosMode: hedged ? 'Hedged' : 'OneWay' };
    return this.privatePutGPositionsSwitchPosModeSync({ ...request, ...params });
  }

  /** In hedge mode, the parameter `posSide` names the position: "Long" or "Short". */
  override async setMargin(symbol: string, amount: number, params: Dict = {}): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const isPlain = this.hasPlainNumbers(market);
    // One endpoint takes the amount as it is, the other at the market's value scale. The
    // parameters are spread after this, which lets `posSide` replace "Merged" in hedge mode.
    const size = isPlain
      ? { posSide: 'Merged', posBalanceRv: amount }
      : { posBalanceEv: this.toEv(amount, market) };
    const method = isPlain ? 'privatePostGPositionsAssign' : 'privatePostPositionsAssign';
    const response = await this[method]({ symbol: market.id, ...size, ...params });
    const change = this.parseMarginModification(response, market);
    // The answer's own code has to show success: only "0" is translated to "ok".
    this.requireProof('setMargin', change.status === 'ok');
    // The parser does not set the amount, so it is added from the argument.
    return { ...change, amount };
  }

  parseMarginStatus(code: Str): Str {
    return this.translate({ '0': 'ok' }, code);
  }

  override parseMarginModification(response: Dict, market?: Market): MarginModification {
    // The answer names no symbol, so the market has to come from the caller.
    const own = this.safeMarket(undefined, market);
    return {
      info: response,
      symbol: own.symbol,
      type: 'set',
      marginMode: 'isolated',
      code: own.inverse ? own.base : own.quote,
      status: this.parseMarginStatus(this.safeString(response, 'code')),
    };
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    // Only the first symbol is looked at. Without symbols there is no market and the request goes
    // ahead.
    if (market && market.settle !== 'USD') {
      throw new BadSymbol(`${this.id} fetchLeverageTiers() supports USD settled markets only`);
    }
    const response = await this.publicGetCfgV2Products(params);
    return this.parseLeverageTiers(this.safeList(response.data, 'riskLimits'), symbols, 'symbol');
  }

  /** The entry only names the market: the tiers came with it when the markets were loaded. */
  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // `parseSwapMarket` keeps the merged record as `info`, and the tiers come from there.
    const tiers = this.safeRecords(own.info, 'riskLimits');
    // A tier starts where the one before it ends: limits of 100 and 150 give 0 to 100 and 100 to
    // 150. This relies on the list being in rising order.
    return tiers.map((tier, index) => ({
      tier: index + 1,
      symbol: own.symbol,
      currency: own.settle,
      minNotional: index === 0 ? 0 : this.safeInteger(tiers[index - 1], 'limit'),
      maxNotional: this.safeInteger(tier, 'limit'),
      maintenanceMarginRate: this.parseRate(this.safeText(tier, 'maintenanceMargin')),
      info: tier,
    }));
  }

  /** "0.5%" as 0.005 */
  private parseRate(text: Str): Num {
    // The percent sign is cut off and "0.5" is divided by 100. A text without the sign is taken as
    // a rate already, and a missing one is passed on as it is.
    return this.parseNumber(text?.endsWith('%') ? Precise.stringDiv(text.slice(0, -1), '100') : text);
  }
}

/** What one unit of a long position has gained, in the currency that settles it. */
function priceGain(entry: Str, mark: Str, market: Market): Str {
  if (market.linear) return Precise.stringSub(mark, entry);
  // An inverse contract is worth a fixed sum of the quote currency, so its value in the settling
  // one is 1 / price, and the terms swap places. From 10000 to 12500 a unit gains 0.0001 - 0.00008
  // = 0.00002, which for a size of 1000 makes 0.02.
  return Precise.stringSub(Precise.stringDiv('1', entry), Precise.stringDiv('1', mark));
}
