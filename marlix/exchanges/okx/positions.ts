/*
 * Reads and changes an account's leverage, margin mode, position mode, positions and isolated
 * margin, and reads funding rates and payments. Most methods load the markets, build a request in
 * the exchange's names, and pass the data of the answer to a parser, which can also work from a
 * raw record alone. What remains of the caller's parameters is spread last into the requests, so
 * it overrides the values worked out here. That is why names which have been translated are first
 * taken out of the parameters. Setting leverage and setting the margin mode post to the same
 * endpoint, so each of them sends both values.
 */
import { ArgumentsRequired, BadRequest, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  Int,
  Leverage,
  LeverageTier,
  MarginModification,
  Market,
  Num,
  OrderSide,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { positionMargins } from '../../protocols/records/positionMargins.ts';
import { OkxFunds } from './funds.ts';

/**
 * In milliseconds, 24 × 60 × 60 × 1000, to be compared directly with the age of a timestamp.
 */
const DAY = 86_400_000;

/**
 * The match is exact, so "Cross" fails. Of the callers, setMarginMode lowers the case beforehand.
 */
const isMarginMode = (mode: Str) => mode === 'cross' || mode === 'isolated';

/** Leverage, positions, their margin, and funding. */
export class OkxPositions extends OkxFunds {
  /** The margin mode under our name or the exchange's. */
  private marginModeAndParams(methodName: string, params: Dict, ownName = 'mgnMode'): [string, Dict] {
    // The unified margin mode wins over the exchange's own name, and "cross" applies where neither
    // is given. The own name is dropped from the rest, or it would override the chosen mode when
    // the rest is spread into the request. For example, { mgnMode: "isolated" } gives "isolated"
    // and no remaining parameters.
    const [given, query] = this.handleMarginModeAndParams(methodName, params);
    return [given ?? this.safeString(query, ownName, 'cross'), this.omit(query, ownName)];
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const [mgnMode, query] = this.marginModeAndParams('fetchLeverage', params);
    // The mode is checked ahead of loading the markets, so a wrong one costs no request.
    if (!isMarginMode(mgnMode)) {
      throw new BadRequest(
        `${this.id} fetchLeverage() requires a marginMode parameter that must be either cross or isolated`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetAccountLeverageInfo({ instId: market.id, mgnMode, ...query });
    return this.parseLeverage(this.dataOf(response), market);
  }

  /** Takes the entries of one market: one, or one for each side. */
  override parseLeverage(entries: Dict, market?: Market): Leverage {
    // The symbol given here stands if there are no entries. With several, the symbol and margin
    // mode of the last one remain.
    const leverage: Leverage = { info: entries, symbol: market?.symbol as string };
    for (const entry of this.toArray<Dict>(entries)) {
      const side = this.safeStringLower(entry, 'posSide');
      const lever = this.safeInteger(entry, 'lever');
      leverage.symbol = this.safeSymbol(this.textOf(entry, 'instId'), market);
      leverage.marginMode = this.safeText(entry, 'mgnMode')?.toLowerCase();
      // An entry that is neither long nor short, such as "net", fills both sides. So one "net"
      // entry with a lever of 3 gives 3 and 3, while a long entry with 10 and a short one with 5
      // give 10 and 5.
      if (side !== 'short') leverage.longLeverage = lever;
      if (side !== 'long') leverage.shortLeverage = lever;
    }
    return leverage;
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Both ends are allowed. Because the whole range is negated, NaN is refused too, which two
    // separate comparisons would let through.
    if (!(leverage >= 1 && leverage <= 125)) {
      throw new BadRequest(`${this.id} setLeverage() leverage should be between 1 and 125`);
    }
    const [mgnMode, query] = this.marginModeAndParams('setLeverage', params);
    if (!isMarginMode(mgnMode)) {
      throw new BadRequest(
        `${this.id} setLeverage() requires a marginMode parameter that must be either cross or isolated`,
      );
    }
    // Isolated leverage is set for a side, with "net" as the default. For cross margin no side is
    // filled in.
    const posSide = mgnMode === 'isolated' ? this.safeString(query, 'posSide', 'net') : undefined;
    if (posSide !== undefined && !['long', 'short', 'net'].includes(posSide)) {
      throw new BadRequest(
        `${this.id} setLeverage() requires the posSide argument to be either "long", "short" or "net"`,
      );
    }
    await this.loadMarkets();
    const request = { lever: leverage, mgnMode, instId: this.marketId(symbol), posSide };
    // The endpoint is shared with setMarginMode, so this call also sends a margin mode, "cross"
    // unless the caller chose another.
    return this.privatePostAccountSetLeverage({ ...request, ...query });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    const mgnMode = marginMode.toLowerCase();
    if (!isMarginMode(mgnMode)) {
      throw new BadRequest(`${this.id} setMarginMode() marginMode must be either cross or isolated`);
    }
    // The mode cannot be sent without a leverage, so the caller must give one as "lever" or
    // "leverage". If both are missing, the default of 0 fails the range check below.
    const lever = this.safeInteger2(params, 'lever', 'leverage', 0);
    if (lever < 1 || lever > 125) {
      throw new BadRequest(`${this.id} setMarginMode() params["lever"] should be between 1 and 125`);
    }
    await this.loadMarkets();
    const request = { lever, mgnMode, instId: this.marketId(symbol) };
    // The unified name "leverage" is left out, since its value already travels as "lever".
    return this.privatePostAccountSetLeverage({ ...request, ...this.omit(params, 'leverage') });
  }

  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const instType = this.marginTypeOf(market.type);
    const underlying = this.underlyingOf(params, market.info);
    // Contracts are looked up by their family, so without one there is nothing to ask for. Spot
    // markets pass, as they are asked for by instId instead.
    if (underlying.instFamily === undefined && !market.spot) {
      throw new BadRequest(`${this.id} fetchMarketLeverageTiers() cannot fetch leverage tiers for ${symbol}`);
    }
    // This endpoint calls the margin mode "tdMode", so that is the own name to read and remove.
    const [tdMode, query] = this.marginModeAndParams('fetchMarketLeverageTiers', params, 'tdMode');
    const request = { instType, tdMode, ...underlying, instId: market.spot ? market.id : undefined };
    const response = await this.publicGetPublicPositionTiers({ ...request, ...query });
    return this.parseMarketLeverageTiers(this.dataOf(response), market);
  }

  override parseMarketLeverageTiers(tiers: Dict[], market?: Market): LeverageTier[] {
    // Tiers keep the order of the answer. Their currency comes from the market passed in and is
    // undefined without one.
    return tiers.map((tier) => ({
      tier: this.safeInteger(tier, 'tier'),
      symbol: this.safeSymbol(this.textOf(tier, 'instId'), market),
      currency: market?.quote,
      minNotional: this.safeNumber(tier, 'minSz'),
      maxNotional: this.safeNumber(tier, 'maxSz'),
      maintenanceMarginRate: this.safeNumber(tier, 'mmr'),
      maxLeverage: this.safeNumber(tier, 'maxLever'),
      info: tier,
    }));
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    // The accountId only serves to choose among the accounts below, so it is kept out of the
    // request.
    const { accountId, ...query } = params;
    const accounts = await this.fetchAccounts(query);
    // With a single account there is nothing to choose, and an accountId is then ignored.
    if (accounts.length > 1 && accountId === undefined) {
      const ids = accounts.map(({ id }) => id).join(', ');
      throw new ExchangeError(
        `${this.id} fetchPositionMode() can not detect position mode, because you have multiple accounts. Set params["accountId"] to desired id from: ${ids}`,
      );
    }
    // Ids are compared as text, so an accountId of 42 finds the account "42". An unknown id and an
    // empty list of accounts both give undefined and end in the error below.
    const account = accounts.length > 1 ? accounts.find(({ id }) => id === String(accountId)) : accounts[0];
    if (account === undefined) {
      throw new ExchangeError(`${this.id} fetchPositionMode() cannot find the account`);
    }
    return { info: account.info, hedged: account.info.posMode === 'long_short_mode' };
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The request names no market: the mode is sent for the account, whatever symbol the caller
    // passes.
    const posMode = hedged ? 'long_short_mode' : 'net_mode';
    return this.privatePostAccountSetPositionMode({ posMode, ...params });
  }

  /** Gives nothing where the account has no position. */
  override async fetchPosition(symbol: string, params: Dict = {}): Promise<Position> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchPosition', market, params);
    const request = { instId: market.id, instType: this.marginTypeOf(type) };
    const entries = this.dataOf(await this.privateGetAccountPositions({ ...request, ...query }));
    // The answer may hold several entries for a market, some of them empty. With pos "0" and then
    // "3", the second is taken. If all are empty the first is used, so the caller still gets its
    // details.
    const raw = entries.find((entry) => this.omitZero(this.textOf(entry, 'pos'))) ?? entries[0];
    return raw && this.parsePosition(raw, market);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [method, query] = this.handleOptionAndParams(params, 'fetchPositions', 'method');
    // An empty list of symbols is treated like none at all: no instId is sent and the result is
    // not filtered.
    const request = { instId: symbols?.length ? this.marketIds(symbols).join(',') : undefined, ...query };
    // The option switches to closed positions. Any value other than the name of the history method
    // reads the current ones.
    const response =
      method === 'privateGetAccountPositionsHistory'
        ? await this.privateGetAccountPositionsHistory(request)
        : await this.privateGetAccountPositions(request);
    return this.parsePositions(this.dataOf(response), symbols?.length ? symbols : undefined);
  }

  override async fetchPositionsForSymbol(symbol: string, params: Dict = {}) {
    return this.fetchPositions([symbol], params);
  }

  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit = 100, params: Dict = {}) {
    await this.loadMarkets();
    // The margin mode and the instrument type are taken out here because they are sent under
    // another name or in capitals. Left in the rest, they would override those values.
    const { marginMode: mgnMode, instType, ...others } = params;
    const terms = {
      limit,
      // This is the time of the last change, and a position's own that of its opening: an end would hide some.
      before: this.justBefore(since),
      instId: this.soleMarketId(symbols),
      mgnMode,
      instType: instType?.toUpperCase(),
    };
    // Whoever reads a whole history asks for all changes, one range after another.
    const isPart = this.isPartOfHistory(params);
    // When one part of a longer history is read, the caller's end becomes "after". Otherwise the
    // terms go out without one.
    const [request, query] = isPart ? this.handleUntilOption('after', terms, others) : [terms, others];
    const response = await this.privateGetAccountPositionsHistory({ ...request, ...query });
    const positions = this.parsePositions(
      this.dataOf(response),
      symbols?.length ? symbols : undefined,
      query,
    );
    // The limit is applied here just for a direct call. A part keeps all that its page held, so
    // that whoever joins the parts does not lose entries.
    return this.filterBySinceLimit(positions, this.startOfCaller(params, since), isPart ? undefined : limit);
  }

  override parsePosition(raw: Dict, given?: Market): Position {
    const market = this.safeMarket(this.textOf(raw, 'instId'), given, undefined, 'contract');
    const amount = this.textOf(raw, 'pos');
    // The sign of pos tells the side, so it is dropped from the count: "-3" with a contract size
    // of 0.01 gives 3 contracts and a size of 0.03. The signed amount is kept for sideOfPosition.
    const contracts = Precise.stringAbs(amount);
    const contractSize = this.numberToString(market.contractSize);
    const size = Precise.stringMul(contracts, contractSize);
    const markPrice = this.textOf(raw, 'markPx');
    const entryPrice = this.textOf(raw, 'avgPx', 'openAvgPx');
    const leverage = this.textOf(raw, 'lever');
    const unrealizedPnl = this.textOf(raw, 'upl');
    const isInverse = this.hasInversePrice(market);
    // An inverse contract is sized in quote currency, so its value in coins comes from dividing by
    // the mark price: 10 contracts of 100 at 50000 are worth 1000 / 50000 = 0.02 coins. Other
    // contracts take the exchange's own figure.
    const notional = isInverse ? Precise.stringDiv(size, markPrice) : this.textOf(raw, 'notionalUsd');
    const marginMode = this.textOf(raw, 'mgnMode');
    const margins = positionMargins(this, {
      isCross: marginMode === 'cross',
      notional,
      leverage,
      unrealizedPnl,
      crossMargin: this.textOf(raw, 'imr'),
      isolatedMargin: this.textOf(raw, 'margin'),
      maintenanceMargin: this.textOf(raw, 'mmr'),
    });
    // For inverse positions outside cross margin the initial margin is worked out from the entry
    // price, not the mark price, and replaces the one from positionMargins. A size of 1000 entered
    // at 40000 with leverage 10 gives 1000 / 40000 / 10 = 0.0025 coins.
    if (isInverse && marginMode !== 'cross') {
      margins.initialMargin = this.parseNumber(
        Precise.stringDiv(Precise.stringDiv(size, entryPrice), leverage),
      );
    }
    // The ratio of the profit becomes a percentage, so 0.05 is reported as 5. A position counts as
    // hedged unless its side is "net". The margins are spread last and therefore win over fields
    // of the same name above.
    return this.safePosition({
      info: raw,
      id: this.textOf(raw, 'posId'),
      symbol: market.symbol,
      notional: this.parseNumber(notional),
      marginMode,
      liquidationPrice: this.safeNumber(raw, 'liqPx'),
      entryPrice: this.parseNumber(entryPrice),
      unrealizedPnl: this.parseNumber(unrealizedPnl),
      realizedPnl: this.safeNumber(raw, 'realizedPnl'),
      percentage: this.parseNumber(Precise.stringMul(this.textOf(raw, 'uplRatio'), '100')),
      contracts: this.parseNumber(contracts),
      contractSize: market.contractSize,
      markPrice: this.parseNumber(markPrice),
      lastPrice: this.safeNumber(raw, 'closeAvgPx'),
      side: this.sideOfPosition(raw, market, amount),
      hedged: this.textOf(raw, 'posSide', 'direction') !== 'net',
      timestamp: this.safeInteger(raw, 'cTime'),
      lastUpdateTimestamp: this.safeInteger(raw, 'uTime'),
      leverage: this.parseNumber(leverage),
      ...margins,
    });
  }

  private sideOfPosition(raw: Dict, market: Market, amount: Str): Str {
    // Only closed positions have a direction.
    const side = this.textOf(raw, 'direction', 'posSide');
    // Here direction comes before posSide, the reverse of the order used for hedged in
    // parsePosition, so that a closed position recorded under "net" still shows whether it was
    // long or short. A missing side is returned as undefined.
    if (side !== 'net') return side;
    if (market.spot) {
      // On a spot market the currency held tells the side: holding the base is long, holding
      // anything else is short.
      return this.safeCurrencyCode(this.textOf(raw, 'posCcy')) === market.base ? 'long' : 'short';
    }
    // A net contract position shows its side by the sign, which is why the caller must pass the
    // signed amount and not the number of contracts. Zero has no side.
    if (Precise.stringGt(amount, '0')) return 'long';
    return Precise.stringLt(amount, '0') ? 'short' : undefined;
  }

  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Both are unified names, sent below as clOrdId and as the exchange's id of the currency, so
    // they must not stay in the rest.
    const { clientOrderId, code, ...others } = params;
    const [mgnMode, query] = this.handleMarginModeAndParams('closePosition', others, 'cross');
    // The side names the position to be closed, not the trade that closes it: "buy" closes a long
    // one.
    const posSides: Dict = { buy: 'long', sell: 'short' };
    const request = {
      instId: market.id,
      mgnMode,
      posSide: this.translate(posSides, side),
      clOrdId: clientOrderId,
      ccy: code && this.currencyId(code),
    };
    const response = await this.privatePostTradeClosePosition({ ...request, ...query });
    // The check comes before the first entry is read, so an empty answer is dealt with here and
    // not parsed as an order.
    this.requireOrderProof(this.dataOf(response).length > 0, 'closePosition');
    return this.parseOrder(this.firstOf(response), market);
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'reduce', params);
  }

  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: string,
    params: Dict = {},
  ): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Both addMargin and reduceMargin come here with a positive word for the direction, "add" or
    // "reduce", in type. In hedge mode a caller can replace the side "net" through params.
    const request = { instId: market.id, amt: amount, type, posSide: 'net', ...params };
    const response = await this.privatePostAccountPositionMarginBalance(request);
    return {
      ...this.parseMarginModification(this.firstOf(response), market),
      status: this.safeString(response, 'code') === '0' ? 'ok' : 'failed',
    };
  }

  /** Reads the answer to a change, or a bill about one. */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    const own = this.safeMarket(this.textOf(raw, 'instId'), market);
    // The answer to a change has "amt" and a type in words, while a bill has "posBalChg" and a
    // type in digits.
    const amount = this.textOf(raw, 'amt', 'posBalChg');
    const type = this.textOf(raw, 'type');
    // For type "6" the sign of the amount gives the direction, and the amount itself is reported
    // without it: "-5" becomes a reduction of 5. Other types pass through unchanged. Inverse
    // markets keep their margin in the base currency, the others in the quote currency.
    return this.withDatetimes({
      info: raw,
      symbol: own.symbol,
      type: type === '6' ? (Precise.stringGt(amount, '0') ? 'add' : 'reduce') : type,
      marginMode: 'isolated',
      amount: this.parseNumber(Precise.stringAbs(amount)),
      code: own.inverse ? own.base : own.quote,
      timestamp: this.safeInteger(raw, 'ts'),
    });
  }

  override async fetchMarginAdjustmentHistory(
    symbol?: Str,
    type?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    if (type === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchMarginAdjustmentHistory () requires a type argument`);
    }
    const { auto, ...others } = params;
    // Automatic changes can be asked for as additions only, because their subtype takes the place
    // of the one for the type.
    if (auto && type !== 'add') {
      throw new BadRequest(`${this.id} cannot fetch margin adjustments for type ${type}`);
    }
    // Without a start the age is 0, which passes the check and leads to the recent bills. An age
    // of exactly 90 days is already refused.
    const age = since === undefined ? 0 : this.milliseconds() - since;
    if (age >= 90 * DAY) {
      throw new BadRequest(
        `${this.id} fetchMarginAdjustmentHistory () cannot fetch margin adjustments older than 3 months`,
      );
    }
    await this.loadMarkets();
    // Any type other than "add" is looked up as a reduction.
    const subType = auto ? '162' : type === 'add' ? '160' : '161';
    const instId = symbol && this.marketId(symbol);
    const terms = { subType, mgnMode: 'isolated', instId, begin: since, limit };
    const [range, query] = this.handleUntilOption('end', terms, others);
    const request = { ...range, ...query };
    // The start decides the source: bills from 3 days ago come from the recent list, and those
    // from 10 days ago from the archive. At exactly 7 days the archive is used.
    const response =
      age < 7 * DAY
        ? await this.privateGetAccountBills(request)
        : await this.privateGetAccountBillsArchive(request);
    const changes = this.parseMarginModifications(this.dataOf(response), undefined, 'instId', 'swap');
    // The entries are filtered again by symbol, start and limit, whatever the exchange chose to
    // return.
    return this.filterBySymbolSinceLimit(changes, symbol && this.symbol(symbol), since, limit);
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.swap) throw new ExchangeError(`${this.id} fetchFundingRate() is only valid for swap markets`);
    const response = await this.publicGetPublicFundingRate({ instId: market.id, ...params });
    return this.parseFundingRate(this.firstOf(response), market);
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, 'swap', true);
    // One request covers all swaps, and the wanted symbols are picked out when the answer is
    // parsed.
    const response = await this.publicGetPublicFundingRate({ instId: 'ANY', ...params });
    return this.parseFundingRates(this.dataOf(response), wanted);
  }

  override async fetchFundingInterval(symbol: string, params: Dict = {}) {
    // The interval is one of the fields that parseFundingRate works out, so the whole funding rate
    // is returned.
    return this.fetchFundingRate(symbol, params);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The interval is the distance between the two funding times in milliseconds: 1700028800000
    // less 1700000000000 is 28800000, which is 8 hours. The interest rate below is a fixed 0 and
    // is not read from the answer.
    const interval = Precise.stringSub(this.textOf(raw, 'nextFundingTime'), this.textOf(raw, 'fundingTime'));
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.textOf(raw, 'instId'), market),
      interestRate: 0,
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.safeInteger(raw, 'fundingTime'),
      nextFundingRate: this.safeNumber(raw, 'nextFundingRate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      interval: this.parseFundingInterval(interval),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paging is settled before any request is built. The paginator gets this method's name and
    // pages of 100 entries.
    if (this.wantsPages('fetchFundingHistory', params)) {
      return this.fetchPaginatedCallDynamic('fetchFundingHistory', symbol, since, limit, params, 100);
    }
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams('fetchFundingHistory', market, params);
    const instType = this.convertToInstrumentType(type);
    // The contract type and currency are added just for a contract market. The currency is
    // whichever of quote and base the contract settles in, so a linear one usually gives the quote
    // and an inverse one the base. If it settles in neither, ccy stays undefined. An instType is
    // sent for swaps alone.
    const terms = {
      type: '8',
      begin: since,
      limit: this.numberToString(limit),
      instId: market?.id,
      ...(market?.contract && {
        ctType: market.linear ? 'linear' : 'inverse',
        // Contracts in "USDⓈ" pay in one of several dollars.
        ccy: [market.quoteId, market.baseId].find((id) => id === market.settleId),
      }),
      instType: instType === 'SWAP' ? instType : undefined,
    };
    const [request, query] = this.handleUntilOption('end', terms, others);
    const response = await this.privateGetAccountBillsArchive({ ...request, ...query });
    return this.parseIncomes(this.dataOf(response), market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    // A balance change of zero is passed over in favor of the position's own: with balChg "0" and
    // posBalChg "-0.3" the amount is -0.3. The sign is kept, so payments made and received can be
    // told apart.
    const amount: Num = this.safeNumberOmitZero(raw, 'balChg') ?? this.safeNumber(raw, 'posBalChg');
    const instId = this.textOf(raw, 'instId');
    return this.withDatetimes({
      info: raw,
      // A swap that is no longer listed must not pass for the one that was asked for.
      symbol: instId === undefined ? market?.symbol : this.safeSymbol(instId),
      code: this.safeCurrencyCode(this.textOf(raw, 'ccy')),
      timestamp: this.safeInteger(raw, 'ts'),
      id: this.textOf(raw, 'billId'),
      amount,
    });
  }
}
