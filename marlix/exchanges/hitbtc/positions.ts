/*
 * Reads positions with their margin and leverage, and changes them. Most calls first settle on a
 * section, `Futures` or `Margin`, which completes the endpoint's name. The account that comes back
 * is the source for several parsers: position, leverage and margin balance are all read from the
 * same record. The exchange takes a margin as a total, so adding to one means reading the present
 * balance and writing the sum.
 */
import { ArgumentsRequired, BadRequest, BadSymbol, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Leverage,
  MarginMode,
  MarginModification,
  Market,
  OrderSide,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import type { Section } from './core.ts';
import { HitbtcFunds } from './funds.ts';

/**
 * Positions are asked for in the other sections only. Leaving `Spot` out lets the compiler catch a
 * path that would ask for them there.
 */
type PositionSection = Exclude<Section, 'Spot'>;

/**
 * Positions with their margin and leverage. An isolated position is an account of its own, whose balance is set; that
 * account comes alone or in a list.
 */
export class HitbtcPositions extends HitbtcFunds {
  /** Without symbols, the parameter `type: 'margin'` or a `marginMode` asks for margin positions in place of swaps. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [type, marginMode, query] = this.accountTerms('fetchPositions', undefined, params);
    // An empty list of symbols is treated like none at all, so it asks for everything and does not
    // filter everything away.
    const wanted = symbols?.length ? symbols : undefined;
    // With symbols, the markets decide and the type parameters do not: one swap and one spot
    // symbol give `Futures` and `Margin`. Without them, a single section is asked.
    const sections: PositionSection[] = wanted
      ? this.marketsForSymbols(wanted).map(({ contract }) => (contract ? 'Futures' : 'Margin'))
      : [this.sectionOf('fetchPositions', type, marginMode) === 'Margin' ? 'Margin' : 'Futures'];
    // Several symbols often share a section. `unique` keeps that section from being asked twice
    // and its positions from being listed twice.
    const responses = await Promise.all(
      this.unique(sections).map((section) => this[`privateGet${section}Account`](query)),
    );
    const accounts = responses.flatMap((response) => this.recordsOf(response));
    // The requests name no symbol, so the answers hold whole sections. The choice of symbols is
    // made here.
    return this.parsePositions(
      accounts.flatMap((account) => this.positionsIn(account)),
      wanted,
    );
  }

  /** On cross margin, positions share an account, and each tells its own market and leverage. */
  private positionsIn(account: Dict): Dict[] {
    if (this.safeStringLower(account, 'type') !== 'cross') return [account];
    // A shared account with three positions becomes three records of one position each, the form
    // that `parsePosition` reads. An account without positions yields none.
    return this.safeRecords(account, 'positions').map((position) => {
      const { symbol, leverage } = position;
      return { ...account, symbol, leverage, positions: [position] };
    });
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, marginMode, query] = this.accountTerms('fetchPosition', market, params);
    const section = this.sectionOf('fetchPosition', type, marginMode);
    // This market has no position to ask for on plain spot. After this line the section can only
    // be one that has isolated accounts.
    if (section === 'Spot') throw this.unsupportedType('fetchPosition');
    const response = await this[`privateGet${section}AccountIsolatedSymbol`]({ symbol: market.id, ...query });
    return this.parsePosition(this.recordOf(response), market);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    // The last entry counts. With an empty list it is undefined, and the fields read from it stay
    // undefined too.
    const position = this.safeRecords(raw, 'positions').at(-1);
    const marginMode = this.safeString(raw, 'type');
    const datetime = this.safeString(raw, 'updated_at');
    // The collateral comes from the account and not from the position, so positions that were
    // split from one cross account all show the same one.
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode,
      marginType: marginMode,
      leverage: this.safeNumber(raw, 'leverage'),
      timestamp: this.parse8601(datetime),
      datetime,
      liquidationPrice: this.safeNumber(position, 'price_liquidation'),
      entryPrice: this.safeNumber(position, 'price_entry'),
      contracts: this.safeNumber(position, 'quantity'),
      collateral: this.parseNumber(this.marginBalanceOf(raw)),
    });
  }

  private marginBalanceOf(account: Dict | undefined): Str {
    return this.safeText(this.safeRecords(account, 'currencies').at(-1), 'margin_balance');
  }

  /** `side` is not used. The parameter `marginMode` is "cross" unless it is given. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marginMode, query] = this.handleMarginModeAndParams('closePosition', params, 'cross');
    // `margin` is left out because the margin mode, read above, already says what it would.
    const request = { symbol: market.id, margin_mode: marginMode, ...this.omit(query, 'margin') };
    const response = await this.privateDeleteFuturesPositionMarginModeSymbol(request);
    // The position is closed by an order, so an id of either kind is the sign that the exchange
    // accepted it.
    this.requireOrderProof(this.safeString2(response, 'client_order_id', 'id'), 'closePosition');
    return this.parseOrder(response, market);
  }

  override async fetchMarginModes(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchMarginMode',
      this.getMarketFromSymbols(wanted),
      params,
    );
    if (type !== 'margin' && type !== 'swap') {
      throw new BadSymbol(`${this.id} fetchMarginModes () supports swap contracts and margin only`);
    }
    // Margin and swaps keep their settings at different endpoints, but both answers hold the list
    // under `config`.
    const response = await (type === 'margin'
      ? this.privateGetMarginConfig(query)
      : this.privateGetFuturesConfig(query));
    return this.parseMarginModes(response.config, wanted, 'symbol');
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeText(raw, 'margin_mode')?.toLowerCase(),
    };
  }

  /** Reads the margin of the isolated position and sets the sum. Swaps need the parameter `leverage`. */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    // An amount of 0 is allowed. The balance then stays the same, while the leverage is still
    // sent.
    if (amount < 0) throw new BadRequest(`${this.id} addMargin() requires an amount that is not below 0`);
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  /** Can only take out the whole margin, for which the amount is 0. Swaps need the parameter `leverage`. */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    // The comparison is made on text. Once past it, the helper writes 0 + 0, which empties the
    // position's margin.
    if (this.numberToString(amount) !== '0') {
      throw new BadRequest(
        `${this.id} reduceMargin() on hitbtc requires the amount to be 0 and that will remove the entire margin amount`,
      );
    }
    return this.modifyMarginHelper(symbol, amount, 'reduce', params);
  }

  async modifyMarginHelper(
    symbol: string,
    amount: number,
    type: 'add' | 'reduce',
    params: Dict = {},
  ): Promise<MarginModification> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [leverage, others] = this.handleParamString(params, 'leverage');
    // Only swaps need the leverage, which goes out in the same request as the margin. This is
    // checked before the first request for the account.
    if (market.swap && leverage === undefined) {
      throw new ArgumentsRequired(
        `${this.id} modifyMarginHelper() requires a leverage parameter for swap markets`,
      );
    }
    const [section, query] = this.isolatedSection('modifyMarginHelper', market, others);
    // Taking margin out starts from 0 and needs no reading, since what is written is the new
    // total.
    const held = type === 'add' ? await this.fetchMarginBalance(section, market) : '0';
    // The sum is formed as text to keep it exact: 12.5 held and 3 added write 15.5. `query` is
    // spread last, so a parameter of the same name replaces a field.
    const response = await this[`privatePut${section}AccountIsolatedSymbol`]({
      symbol: market.id,
      margin_balance: Precise.stringAdd(held, this.numberToString(amount)),
      leverage,
      ...query,
    });
    const account = this.recordOf(response);
    // The answer has no id: it is the account.
    const proof = this.safeString2(account, 'symbol', 'updated_at') ?? this.marginBalanceOf(account);
    this.requireProof(`${type}Margin`, proof);
    // `amount` is the change that was asked for, not the balance that results from it.
    return { ...this.parseMarginModification(account, market), amount: this.parseNumber(amount), type };
  }

  /** The isolated account of a spot market is its margin account. */
  private isolatedSection(methodName: string, market: Market, params: Dict): [PositionSection, Dict] {
    const [type, marginMode, query] = this.accountTerms(methodName, market, params);
    // Whatever is not `Futures` becomes `Margin`, so a result of `Spot` ends up there as well.
    return [this.sectionOf(methodName, type, marginMode) === 'Futures' ? 'Futures' : 'Margin', query];
  }

  private async fetchMarginBalance(section: PositionSection, market: Market): Promise<string> {
    let account: Dict | undefined;
    try {
      account = this.recordOf(await this[`privateGet${section}AccountIsolatedSymbol`]({ symbol: market.id }));
    } catch (error) {
      // The class is compared exactly, since `instanceof` would also accept subclasses. Those have
      // a more definite meaning, and asking the list would hide it.
      if ((error as Error).constructor !== ExchangeError) throw error;
      // No code says for sure that there is no such account, and a wrong 0 would lower the margin. The list tells.
      const accounts = this.recordsOf(await this[`privateGet${section}Account`]());
      // A cross account is passed over even if its symbol matches, because its balance is not that
      // of an isolated position.
      account = accounts.find(
        (raw) => raw.symbol === market.id && this.safeStringLower(raw, 'type') !== 'cross',
      );
    }
    // Only now does 0 stand for a missing account: neither the direct request nor the list gave a
    // balance.
    return this.marginBalanceOf(account) ?? '0';
  }

  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    const datetime = this.safeString(raw, 'updated_at');
    // The symbol is taken from the market, not from the record. The mode is fixed because margin
    // is changed on isolated accounts only.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      marginMode: 'isolated',
      code: this.safeString(this.safeRecords(raw, 'currencies')[0], 'code'),
      timestamp: this.parse8601(datetime),
      datetime,
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [section, query] = this.isolatedSection('fetchLeverage', market, params);
    const response = await this[`privateGet${section}AccountIsolatedSymbol`]({ symbol: market.id, ...query });
    return this.parseLeverage(this.recordOf(response), market);
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    // The account has one leverage for both directions, so long and short get the same number.
    const leverage = this.safeInteger(raw, 'leverage');
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeText(raw, 'type')?.toLowerCase(),
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  /** The parameter `margin_balance` is required: it is the margin that the isolated position is to hold. */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // The margin is taken out of the parameters and put into the request under the same name. It
    // replaces the present balance and is not added to it.
    const [margin, query] = this.handleParamString(params, 'margin_balance');
    if (!margin) {
      throw new ArgumentsRequired(
        `${this.id} setLeverage() requires a margin_balance parameter that will transfer margin to the specified trading pair`,
      );
    }
    await this.loadMarkets();
    const market = this.swapMarket('setLeverage', symbol);
    // The limit is the market's own, and 50 applies when it has none. With a limit of 20, both 1
    // and 20 pass and 21 is refused before a request is sent.
    const most = this.safeInteger(market.limits.leverage, 'max', 50);
    if (leverage < 1 || leverage > most) {
      throw new BadRequest(`${this.id} setLeverage() leverage should be between 1 and ${most} for ${symbol}`);
    }
    const request = { symbol: market.id, leverage: this.numberToString(leverage), margin_balance: margin };
    return this.privatePutFuturesAccountIsolatedSymbol({ ...request, ...query });
  }
}
