/*
 * Loads the exchange's instruments and currencies into unified records, and settles which category
 * a request names and how its numbers are rounded. fetchMarkets starts the loaders of the
 * configured kinds side by side; they get raw instruments through askInstruments, and the parsers
 * turn these into the fields that buildMarket completes. The entries of `this.options` decide
 * which kinds, coins, pages and endpoint are used. getBybitType and the rounding methods work on
 * markets that are already loaded, so loading has to come first.
 */
import { ExchangeError, NotSupported } from '../../base/errors.ts';
import type { Currency, Dict, Market, Num, Str } from '../../base/records.ts';
import { BybitCore } from './core.ts';

/**
 * Used for expired options alone, which are built from their name without an exchange record to
 * read the steps from.
 */
const optionPrecisions = {
  BTC: { amount: 0.01, price: 5 },
  ETH: { amount: 0.1, price: 0.1 },
  SOL: { amount: 1, price: 0.01 },
};

/**
 * One object stands in the limits of many markets and currencies, so it must not be changed in
 * place.
 */
const noRange = { min: undefined, max: undefined };

/** Markets, currencies, and how requests name and round what they are about. */
export class BybitMarkets extends BybitCore {
  override async fetchMarkets(params: Dict = {}) {
    // The setting is either a plain list of kinds or an object with `types` and, for options, the
    // coins under `options`.
    const setting = this.options.fetchMarkets;
    // Functions rather than promises, so that a kind that was not chosen sends no request.
    const loaders: { [kind: string]: () => Promise<Market[]>[] } = {
      spot: () => [this.fetchSpotMarkets(params)],
      linear: () => [this.fetchFutureMarkets({ category: 'linear' })],
      inverse: () => [this.fetchFutureMarkets({ category: 'inverse' })],
      option: () =>
        this.safeList(setting, 'options', ['BTC', 'ETH', 'SOL']).map((baseCoin) =>
          this.fetchOptionMarkets({ baseCoin }),
        ),
    };
    const kinds: string[] = this.isArray(setting)
      ? setting
      : this.safeList(setting, 'types', Object.keys(loaders));
    // Checked before the first loader runs, so a misspelt kind fails without any request. The
    // own-property test also keeps inherited names such as "constructor" from passing.
    const stranger = kinds.find((kind) => !Object.hasOwn(loaders, kind));
    if (stranger !== undefined) {
      throw new ExchangeError(
        `${this.id} fetchMarkets() this.options fetchMarkets "${stranger}" is not a supported market type`,
      );
    }
    // The option loader gives one promise per coin, so the defaults start 1 + 1 + 1 + 3 = 6 loads
    // at once. If one of them fails, the whole call fails.
    return (await Promise.all(kinds.flatMap((kind) => loaders[kind]!()))).flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.askInstruments({ category: 'spot', ...params });
    return this.parseMarkets(this.safeRecords(response.result, 'list'), (raw) => this.parseSpotMarket(raw));
  }

  /** Perpetual and dated contracts; the params name the category, "linear" or "inverse". */
  async fetchFutureMarkets(params: Dict = {}): Promise<Market[]> {
    // The limit comes after the params and cannot be overridden here, unlike in
    // fetchOptionMarkets.
    const request = { ...params, limit: 1000 };
    // On the public endpoint, contracts in the PreLaunch state are asked for separately and added
    // to the listed ones. The private endpoint gets no such second request.
    const [response, announced] = await Promise.all([
      this.askInstruments(request),
      this.options.usePrivateInstrumentsInfo
        ? undefined
        : this.publicGetV5MarketInstrumentsInfo({ ...request, status: 'PreLaunch' }),
    ]);
    const listed = await this.followInstruments(response, request);
    const instruments = [...listed, ...this.safeList(announced?.result, 'list', [])];
    // Linear or inverse is decided once for the whole list. If the response does not name the
    // category, the first instrument has to.
    const category =
      this.safeString(response.result, 'category') ?? this.safeString(instruments[0], 'category');
    return this.parseMarkets(instruments, (raw) => this.parseContractMarket(raw, category));
  }

  /** The options on one coin, which the params name as `baseCoin`. */
  async fetchOptionMarkets(params: Dict = {}): Promise<Market[]> {
    const request = { category: 'option', limit: 1000, ...params };
    const response = await this.askInstruments(request);
    // With loadAllOptions every page is followed and nothing is filtered out. With
    // loadExpiredOptions alone, the first page is kept whole. With neither, only the options of
    // that page that are trading remain.
    const { loadAllOptions, loadExpiredOptions } = this.options;
    const instruments: Dict[] = loadAllOptions
      ? await this.followInstruments(response, request)
      : this.safeList(response.result, 'list', []);
    const wanted = instruments.filter((raw) => loadAllOptions || loadExpiredOptions || this.isTrading(raw));
    return this.parseMarkets(wanted, (raw) => this.parseOptionMarket(raw));
  }

  /**
   * Further pages also pass through here, so a cursor goes back to the endpoint that issued it.
   */
  private askInstruments(request: Dict): Promise<Dict> {
    return this.options.usePrivateInstrumentsInfo
      ? this.privateGetV5MarketInstrumentsInfo(request)
      : this.publicGetV5MarketInstrumentsInfo(request);
  }

  /** The instruments of the first answer and of all further pages, the last page first. */
  private async followInstruments({ result }: Dict, request: Dict): Promise<Dict[]> {
    const pages: Dict[][] = [this.safeList(result, 'list', [])];
    let cursor = this.safeString(result, 'nextPageCursor');
    // Three things end the loop: no cursor, an empty page, or a cursor equal to the one just sent.
    // Without the last test a repeated cursor would fetch the same page forever.
    while (cursor) {
      const response = await this.askInstruments({ ...request, limit: 1000, cursor });
      const page: Dict[] = this.safeList(response.result, 'list', []);
      if (page.length === 0) break;
      pages.unshift(page);
      const next = this.safeString(response.result, 'nextPageCursor');
      cursor = next === cursor ? undefined : next;
    }
    return pages.flat();
  }

  /**
   * Any other status, PreLaunch included, makes the market inactive; spot markets and contracts
   * are still listed then.
   */
  private isTrading(raw: Dict): boolean {
    return this.safeString(raw, 'status') === 'Trading';
  }

  /**
   * The fees are fixed at 0.001, as they are not read from the record. The price step falls back
   * to `quotePrecision` when there is no `tickSize`, and a missing `marginTrading` counts as no
   * margin.
   */
  private parseSpotMarket(raw: Dict): Market {
    const { priceFilter, lotSizeFilter } = raw;
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCoin'),
      quoteId: this.safeString(raw, 'quoteCoin'),
      margin: this.safeString(raw, 'marginTrading', 'none') !== 'none',
      active: this.isTrading(raw),
      taker: 0.001,
      maker: 0.001,
      precision: {
        amount: this.safeNumber(lotSizeFilter, 'basePrecision'),
        price: this.safeNumber(priceFilter, 'tickSize') ?? this.safeNumber(lotSizeFilter, 'quotePrecision'),
      },
      limits: {
        leverage: { min: 1, max: undefined },
        amount: this.rangeOf(lotSizeFilter, ['minOrderQty'], ['maxOrderQty']),
        price: noRange,
        cost: this.rangeOf(lotSizeFilter, ['minOrderAmt'], ['maxOrderAmt']),
      },
      info: raw,
    });
  }

  private parseContractMarket(raw: Dict, category: Str): Market {
    const { lotSizeFilter } = raw;
    const isLinear = category === 'linear';
    // A type outside the two lists below, or a missing one, leaves the market neither swap nor
    // future, with an undefined type.
    const contractType = this.safeString(raw, 'contractType', '');
    const swap = ['LinearPerpetual', 'InversePerpetual'].includes(contractType);
    const future = ['LinearFutures', 'InverseFutures'].includes(contractType);
    // If `settleCoin` is missing, the coin follows from the kind: a linear contract settles in its
    // quote coin, an inverse one in its base coin.
    const settleId = this.safeString2(raw, 'settleCoin', isLinear ? 'quoteCoin' : 'baseCoin');
    const quantity = this.rangeOf(
      lotSizeFilter,
      ['minTradingQty', 'minOrderQty'],
      ['maxTradingQty', 'maxOrderQty'],
    );
    // The shared terms come first so that the entries after them can add to or replace them. A
    // linear perpetual whose settle id is "USD" gets USDC as its unified coin while the id stays
    // "USD". An inverse contract takes its smallest order quantity as contract size, others take
    // 1.
    return this.buildMarket({
      ...this.termsOfContract(raw, quantity),
      settleId,
      ...(contractType === 'LinearPerpetual' && settleId === 'USD' && { settle: 'USDC' }),
      type: swap ? 'swap' : future ? 'future' : undefined,
      swap,
      future,
      linear: isLinear,
      inverse: category === 'inverse',
      expiry: swap ? undefined : this.safeIntegerOmitZero(raw, 'deliveryTime'),
      contractSize: category === 'inverse' ? quantity.min : 1,
    });
  }

  private parseOptionMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol', '');
    const settleId = this.safeString(raw, 'settleCoin');
    // Options are not told apart by category: one that settles in its base coin is inverse, any
    // other linear.
    const inverse = settleId === this.safeString(raw, 'baseCoin');
    // The strike is the third part of the id: "BTC-27DEC24-60000-C" gives 60000. `margin: false`
    // has to follow the shared terms, which set it to undefined.
    return this.buildMarket({
      ...this.termsOfContract(raw, this.rangeOf(raw.lotSizeFilter, ['minOrderQty'], ['maxOrderQty'])),
      settleId,
      margin: false,
      linear: !inverse,
      inverse,
      expiry: this.safeInteger(raw, 'deliveryTime'),
      strike: this.parseNumber(id.split('-')[2]),
      optionType: this.safeStringLower(raw, 'optionsType'),
      contractSize: 1,
    });
  }

  /**
   * The amount range is passed in because contracts and options read it from different keys. The
   * fees 0.0006 and 0.0001 apply only where the record has none, and the cost gets a lower bound
   * but no upper one.
   */
  private termsOfContract(raw: Dict, amount: { min: Num; max: Num }) {
    const { leverageFilter, priceFilter, lotSizeFilter } = raw;
    return {
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCoin'),
      quoteId: this.safeString(raw, 'quoteCoin'),
      margin: undefined,
      active: this.isTrading(raw),
      taker: this.safeNumber(raw, 'takerFee', 0.0006),
      maker: this.safeNumber(raw, 'makerFee', 0.0001),
      precision: {
        amount: this.safeNumber(lotSizeFilter, 'qtyStep'),
        price: this.safeNumber(priceFilter, 'tickSize'),
      },
      limits: {
        leverage: this.rangeOf(leverageFilter, ['minLeverage'], ['maxLeverage']),
        amount,
        price: this.rangeOf(priceFilter, ['minPrice'], ['maxPrice']),
        cost: this.rangeOf(lotSizeFilter, ['minNotionalValue'], []),
      },
      created: this.safeInteger(raw, 'launchTime'),
      info: raw,
    };
  }

  /**
   * Several keys are alternatives for the same bound, in order of preference; an empty list leaves
   * that bound open.
   */
  private rangeOf(filter: any, minKeys: string[], maxKeys: string[]) {
    return { min: this.safeNumberN(filter, minKeys), max: this.safeNumberN(filter, maxKeys) };
  }

  override createExpiredOptionMarket(symbolOrId: string): Market {
    // Takes an id like "BTC-27DEC24-60000-C" or a symbol like "BTC/USDC:USDC-241227-60000-C". Only
    // the first part of a symbol holds a slash, so `quoteOfSymbol` is undefined for an id, whose
    // quote is then its fifth part or, without one, USDC.
    const [pair = '', dateText = '', strike, letter, suffix = 'USDC'] = symbolOrId.split('-');
    const [base = '', quoteOfSymbol] = pair.split(/[/:]/);
    const quote = quoteOfSymbol ?? suffix;
    const date = quoteOfSymbol === undefined ? this.convertMarketIdExpireDate(dateText) : dateText;
    // Rebuilds the id from a symbol. The day loses its leading zero and USDT is appended, while
    // USDC is left out: "BTC/USDT:USDT-250103-60000-C" becomes "BTC-3JAN25-60000-C-USDT".
    const idOfSymbol = [
      base,
      this.convertExpireDateToMarketIdDate(date).replace(/^0/, ''),
      strike,
      letter,
      ...(quote === 'USDT' ? [quote] : []),
    ].join('-');
    return this.buildExpiredOption(date, strike, letter, {
      id: quoteOfSymbol === undefined ? symbolOrId : idOfSymbol,
      baseId: base,
      quoteId: quote,
      settleId: quote,
      precision: this.safeDict(optionPrecisions, base),
    });
  }

  /** The category that a request names: "spot", "option", "linear" or "inverse". */
  getBybitType(methodName: string, market?: Market, params: Dict = {}): [category: string, params: Dict] {
    const ofContracts = this.safeStringN(params, ['subType', 'defaultSubType', 'settleCoin']);
    // Where there is only spot, who names a kind of contracts does not mean the orders on spot.
    const usualType = ofContracts !== undefined && !this.has.swap ? 'swap' : undefined;
    // The params pass through both handlers in turn, so what is returned no longer holds the
    // entries they consumed and can be sent on.
    const [type, others] = this.handleMarketTypeAndParams(methodName, market, params, usualType);
    const [subType, rest] = this.handleSubTypeAndParams(methodName, market, others);
    // Spot and options are categories themselves. A swap or future has none of its own and takes
    // "linear" or "inverse" from its sub type.
    return [type === 'option' || type === 'spot' ? type : subType!, rest];
  }

  /**
   * The category of the market that an order names. No parameter may lead to another: the same id can be a contract's
   * there, and a sum of money its amount.
   */
  protected categoryOfOrder(market: Market, params: Dict = {}): [category: string, params: Dict] {
    // Asked without params, this is the category of the market itself, the measure for whatever
    // the params say.
    const [category] = this.getBybitType('createOrder', market);
    // An explicit `category` is compared as well and taken out of the query. For a linear market,
    // `category: 'inverse'` makes `named` differ and the order is refused; without one, `named`
    // equals `asked`.
    const [asked, { category: named = asked, ...query }] = this.getBybitType('createOrder', market, params);
    const isMargin = this.safeString2(params, 'defaultType', 'type') === 'margin';
    if (asked === category && named === category && !isMargin) return [category, query];
    throw new NotSupported(
      `${this.id} orders of ${market.symbol} go to the category "${category}" only; a spot order may borrow with isLeverage: 1`,
    );
  }

  /** The exchange lists its currencies only to users, and not in demo trading. */
  override async fetchCurrencies(params: Dict = {}) {
    // The argument false makes the check answer instead of throwing, so without keys the result is
    // empty and not an error.
    if (!this.checkRequiredCredentials(false) || this.options.enableDemoTrading) return {};
    const response = await this.privateGetV5AssetCoinQueryInfo(params);
    return this.parseCurrencies(this.safeList(response.result, 'rows', []));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    // Deposit and withdrawal are open only when the flag is 1; a missing flag counts as closed.
    const networks = this.safeList(raw, 'chains', []).map((chain) => ({
      id: this.safeString(chain, 'chain'),
      network: this.networkIdToCode(this.safeString(chain, 'chain'), code),
      active: undefined,
      deposit: this.safeInteger(chain, 'chainDeposit') === 1,
      withdraw: this.safeInteger(chain, 'chainWithdraw') === 1,
      fee: this.safeNumber(chain, 'withdrawFee'),
      precision: this.safeTickSize(chain, 'minAccuracy'),
      limits: {
        withdraw: { min: this.safeNumber(chain, 'withdrawMin'), max: undefined },
        deposit: { min: this.safeNumber(chain, 'depositMin'), max: undefined },
      },
      info: chain,
    }));
    // Networks are keyed by unified code, not by chain id. The minimums differ by network, so the
    // limits of the currency itself stay open.
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: 'crypto',
      networks: this.indexBy(networks, 'network'),
      limits: { amount: noRange, withdraw: noRange, deposit: noRange },
      info: raw,
    });
  }

  /** An amount as requests carry it. */
  getAmount(symbol: string, amount: string | number): string {
    // "0" and amounts of markets without an amount step skip the rounding and are sent as plain
    // text.
    const text = this.numberToString(amount);
    const isRounded = this.market(symbol).precision.amount !== undefined && text !== '0';
    return isRounded ? this.amountToPrecision(symbol, text) : text;
  }

  /**
   * An undefined price is passed through without looking up the market, so callers can hand over
   * an optional price unchecked.
   */
  getPrice<Price extends string | number | undefined>(symbol: string, price: Price): Price | string {
    const isRounded = price !== undefined && this.market(symbol).precision.price !== undefined;
    return isRounded ? this.priceToPrecision(symbol, price) : price;
  }

  /**
   * Whether to round depends on the price step, as in getPrice; without one the cost comes back
   * unchanged, even as a number.
   */
  getCost<Cost extends string | number>(symbol: string, cost: Cost): Cost | string {
    return this.market(symbol).precision.price === undefined ? cost : this.costToPrecision(symbol, cost);
  }
}
