/*
 * Loads tokens and markets from the info endpoint and turns them into unified records, then
 * translates between symbols, coins, asset numbers and the exchange's rounding rules. Loading
 * tokens fills `cachedCurrenciesById` and `spotCurrencyMapping` in the options, which the market
 * loaders read for collateral names and spot codes, so currencies have to be loaded before
 * markets. The HIP-3 loader in turn leaves `hip3TokensByName` there, by which a bare coin name
 * finds its symbol later. Orders use the other end: `assetOf` for the number, `priceToPrecision`
 * and `amountToPrecision` for the texts.
 */
import { InvalidOrder } from '../../base/errors.ts';
import { DECIMAL_PLACES, ROUND, SIGNIFICANT_DIGITS } from '../../base/precision.ts';
import type { Currency, Dict, Market, MarketType, Str } from '../../base/records.ts';
import { HyperliquidAccount } from './account.ts';

type Decimal = string | number;

/** Actions name a market by its asset number. Those of the main DEX count from 0. */
const FIRST_SPOT_ASSET = 10000;
/**
 * Numbers the first DEX after the main one; each further DEX starts ASSETS_PER_DEX higher, so the
 * second begins at 120000.
 */
const FIRST_HIP3_ASSET = 110000;
const ASSETS_PER_DEX = 10000;

/** A price has five significant digits or is whole; with the decimals of the amount it has at most so many. */
const PRICE_DIGITS = 5;
/**
 * The decimals of the amount are taken off these: a perpetual with 5 amount decimals leaves 6 - 5
 * = 1 for its price, a spot pair 8 - 5 = 3.
 */
const maxDecimals = { spot: 8, swap: 6 };

const loaders = { spot: 'fetchSpotMarkets', swap: 'fetchSwapMarkets', hip3: 'fetchHip3Markets' } as const;

/** Tokens, spot pairs, the perpetuals of the main DEX and those of further (HIP-3) DEXes. */
export class HyperliquidMarkets extends HyperliquidAccount {
  override async fetchCurrencies(params: Dict = {}) {
    if (this.checkRequiredCredentials(false)) await this.initializeClient();
    const response = await this.publicPostInfo({ type: 'spotMeta', ...this.withoutMarketType(params) });
    // Emptied before parsing, because parseCurrency adds to it token by token and names from an
    // earlier load would otherwise stay.
    this.options.cachedCurrenciesById = {};
    return this.parseCurrencies(response.tokens);
  }

  /** Also notes the token's name by its index, and the coin that a bridged "Unit" token stands for. */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeText(raw, 'index');
    const name = this.safeText(raw, 'name');
    const code = this.safeCurrencyCode(name);
    if (id !== undefined) (this.options.cachedCurrenciesById ??= {})[id] = name;
    // Both the leading U of the name and the full name must fit, so an ordinary token that happens
    // to start with U keeps its own code. UBTC with a full name starting "Unit " is noted as BTC.
    if (name?.startsWith('U') && this.safeString(raw, 'fullName')?.startsWith('Unit ')) {
      this.options.spotCurrencyMapping[code] = this.safeCurrencyCode(name.replace(/^U+/, ''));
    }
    return this.safeCurrencyStructure({
      id,
      name,
      code,
      precision: this.safeTickSize(raw, 'weiDecimals'),
      type: 'crypto',
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const types: (keyof typeof loaders)[] = this.safeList(this.options.fetchMarkets, 'types', []);
    // Configured types without a loader are dropped silently. The own-property test keeps
    // inherited names such as "toString" from passing as types.
    const known = types.filter((type) => Object.hasOwn(loaders, type));
    const query = this.withoutMarketType(params);
    // The loaders run side by side, but the result keeps the order of the configured types. If one
    // request fails, the whole load fails.
    return (await Promise.all(known.map((type) => this[loaders[type]](query)))).flat();
  }

  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.publicPostInfo({ type: 'metaAndAssetCtxs', ...params });
    return this.parseMarkets(this.perpetualsOf(response));
  }

  async fetchHip3Markets(params: Dict = {}): Promise<Market[]> {
    const listed = await this.publicPostInfo({ type: 'perpDexs' });
    // The place in this list gives the asset numbers; the first is that of the main DEX.
    const names = (Array.isArray(listed) ? listed.slice(1) : []).map((dex) => this.safeText(dex, 'name'));
    const { limit = 10, dexes: wanted = [] } = this.safeDict(this.options.fetchMarkets, 'hip3', {});
    // An explicit list of DEXes is not cut by the limit. Otherwise the limit counts the main DEX
    // too: with 10, places 0 to 8 pass, which makes nine further DEXes.
    const chosen: Str[] = wanted.length > 0 ? wanted : names.filter((_name, place) => place < limit - 1);
    // A name that is not listed must go, since indexOf would give -1 for it and its assets would
    // be numbered from 100000.
    const dexes = chosen.filter((dex) => dex !== undefined && names.includes(dex));
    const responses = await Promise.all(
      dexes.map((dex) => this.publicPostInfo({ type: 'metaAndAssetCtxs', ...params, dex })),
    );
    const perpetuals = dexes.flatMap((dex, place) => {
      const collateralToken = this.safeString(responses[place][0], 'collateralToken');
      const collateralTokenName = this.safeText(this.options.cachedCurrenciesById, collateralToken ?? '');
      // Counts by the place among all listed names, not among the chosen ones. If only the third
      // DEX is chosen, its assets still start at 110000 + 2 * 10000 = 130000, and its perpetual at
      // place 4 is 130004.
      const firstAsset = FIRST_HIP3_ASSET + ASSETS_PER_DEX * names.indexOf(dex);
      const ofDex = { collateralToken, collateralTokenName, hip3: true, dex };
      return this.perpetualsOf(responses[place], firstAsset).map((raw): Dict => ({ ...raw, ...ofDex }));
    });
    // Replaced as a whole at each load. A perpetual whose collateral name is unknown gets no
    // entry, and coinToMarketId then assumes USDC for it, as parseMarket does.
    this.options.hip3TokensByName = Object.fromEntries(
      perpetuals
        .filter((raw) => raw.name && raw.collateralTokenName)
        .map((raw) => [raw.name, { quote: raw.collateralTokenName, code: this.codeOfCoin(raw.name) }]),
    );
    return this.parseMarkets(perpetuals);
  }

  /** Each perpetual of an answer [meta, contexts] with its context. Its place counts, so gaps are not closed. */
  protected perpetualsOf(response: any, firstAsset = 0): Dict[] {
    // Entries and contexts are matched by place alone. `baseId` comes last, so no field of the
    // answer can replace the computed asset number.
    return this.safeList(response[0], 'universe', []).map((entry, place) => ({
      ...entry,
      ...this.safeDict(response[1], place),
      baseId: firstAsset + place,
    }));
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'baseId');
    const baseName = this.safeText(raw, 'name');
    const quoteId = this.safeText(raw, 'collateralTokenName') ?? 'USDC';
    const priceDecimals = this.calculatePricePrecision(
      this.safeText(raw, 'markPx') ?? 0,
      this.safeInteger(raw, 'szDecimals', 0),
      maxDecimals.swap,
    );
    // The id of a perpetual is its asset number as text, while `baseName` keeps the coin's name as
    // the exchange writes it, which coinOf needs for queries.
    return this.buildMarket({
      id,
      baseId: id,
      baseName,
      base: this.codeOfCoin(baseName ?? ''),
      quoteId,
      settleId: quoteId,
      margin: undefined,
      inverse: false,
      active: this.safeBool(raw, 'isDelisted') !== true,
      contractSize: 1,
      ...this.fees.swap,
      precision: {
        amount: this.safeTickSize(raw, 'szDecimals'),
        price: this.parseNumber(this.parsePrecision(priceDecimals)),
      },
      limits: { leverage: { max: this.safeInteger(raw, 'maxLeverage') }, cost: { min: 10 } },
      info: raw,
    });
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.publicPostInfo({ type: 'spotMetaAndAssetCtxs', ...params });
    const tokens = this.safeList(response[0], 'tokens', []);
    return this.parseMarkets(this.safeRecords(response[0], 'universe'), (pair) =>
      this.parseSpotMarket(pair, tokens, response[1]),
    );
  }

  private parseSpotMarket(pair: Dict, tokens: Dict[], contexts: Dict[]): Market | undefined {
    const index = this.safeInteger(pair, 'index');
    // A missing token index becomes -1, which finds nothing in the array. The pair then has no
    // name for that side and is left out below.
    const [baseToken, quoteToken] = [0, 1].map((side) => tokens[this.safeInteger(pair.tokens, side, -1)]);
    const baseName = this.safeText(baseToken, 'name');
    const quoteId = this.safeText(quoteToken, 'name');
    if (index === undefined || baseName === undefined || quoteId === undefined) return undefined;
    const raw = { ...this.safeDict(contexts, index), ...pair };
    const spec = this.safeDict(baseToken, 'spec', baseToken);
    const priceDecimals = this.calculatePricePrecision(
      this.safeText(raw, 'midPx'),
      this.safeInteger(spec, 'szDecimals', 0),
      maxDecimals.spot,
    );
    // Unlike a perpetual, a spot pair keeps the exchange's name as its id, and the asset number is
    // only in `baseId`: index 107 gives 10107.
    return this.buildMarket({
      id: this.safeText(pair, 'name'),
      baseId: String(FIRST_SPOT_ASSET + index),
      baseName,
      base: this.safeCurrencyCode(this.updateSpotCurrencyCode(baseName)),
      quoteId,
      quote: this.safeCurrencyCode(this.updateSpotCurrencyCode(quoteId)),
      margin: undefined,
      active: true,
      ...this.fees.spot,
      precision: {
        amount: this.safeTickSize(spec, 'szDecimals'),
        price: this.parseNumber(this.parsePrecision(priceDecimals)),
      },
      limits: { cost: { min: 10 } },
      info: raw,
    });
  }

  /** The decimal places that a price of this size may have. */
  calculatePricePrecision(price: Decimal | undefined, amountDecimals: number, mostDecimals: number): number {
    if (price === undefined) return 0;
    const [whole = '', fraction = ''] = this.numberToString(price).split('.');
    // Counts the zeros between the point and the first digit that matters. The search gives -1 if
    // there is none, hence the lower bound of 0.
    const leadingZeros = Math.max(0, fraction.search(/[1-9]/));
    // Zeros after "0." use up none of the five digits: 0.00123 has two, so 5 + 2 = 7 places. For
    // 123.45 the whole part takes three digits and leaves 2; from five whole digits on, none are
    // left.
    const places = whole === '0' ? PRICE_DIGITS + leadingZeros : Math.max(0, PRICE_DIGITS - whole.length);
    return Math.min(mostDecimals - amountDecimals, places);
  }

  updateSpotCurrencyCode(code: Str): Str {
    return this.translate(this.options.spotCurrencyMapping, code);
  }

  /** HIP-3 coins are named "dex:coin", and the colon has another meaning in a symbol. */
  private codeOfCoin(coin: string): string {
    return this.safeCurrencyCode(coin)?.replace(':', '-');
  }

  /** What `market` and `safeMarket` know a coin by: the symbol of a perpetual, the id of a spot pair. */
  coinToMarketId(coin: Str): Str {
    if (!coin) return undefined;
    const hip3 = this.safeDict(this.options.hip3TokensByName, coin);
    // A slash or an @ marks a spot pair, whose id is used as it stands. Any other coin that is not
    // in the HIP-3 table is taken as a perpetual in USDC: BTC becomes BTC/USDC:USDC.
    if (hip3 === undefined) return /[/@]/.test(coin) ? coin : `${this.codeOfCoin(coin)}/USDC:USDC`;
    const quote = this.safeCurrencyCode(hip3.quote ?? 'USDC');
    return `${hip3.code ?? coin}/${quote}:${quote}`;
  }

  marketOfCoin(coin: Str, market?: Market): Market {
    return this.safeNamedMarket(this.coinToMarketId(coin), market);
  }

  /** What queries call the market. */
  coinOf(market: Market): string {
    return market.spot ? market.id : market.baseName;
  }

  /** What actions call it. */
  protected assetOf(market: Market): number {
    return this.parseToInt(market.baseId);
  }

  /**
   * Reads the coin's own name, not the symbol, where the colon has become a dash. A coin of the
   * main DEX has no colon, so it gives undefined, as does a missing market.
   */
  getDexFromHip3Symbol(market: Market | undefined): Str {
    return /^([^:]*):/.exec(this.safeString(market, 'baseName', ''))?.[1];
  }

  /** Also finds a pair under the name of its token: UBTC/USDC is BTC/USDC. */
  override market(symbol: Str): Market {
    if (typeof symbol !== 'string' || this.safeDict(this.markets, symbol)) return super.market(symbol);
    // Only the part before the slash is replaced. The alias counts only if such a market is
    // loaded; otherwise the symbol goes on as the caller wrote it.
    const alias = symbol.replace(/^[^/]+(?=\/)/, (token) => {
      const mapped = this.safeText(this.options.spotCurrencyMapping, token);
      return mapped === undefined ? token : this.safeCurrencyCode(mapped);
    });
    return super.market(this.safeDict(this.markets, alias) ? alias : symbol);
  }

  override safeMarket(marketId?: Str, market?: Market, delimiter?: Str, marketType?: MarketType): Market {
    // The id may already be a symbol, as coinToMarketId builds for perpetuals. A market found that
    // way goes before the one passed in.
    const ofSymbol = this.safeDict(this.markets, marketId ?? '') as Market | undefined;
    return super.safeMarket(marketId, ofSymbol ?? market, delimiter, marketType);
  }

  /** Rounds to the nearest step, and lets a given 0 pass: it is the size of a position's own stop. */
  override amountToPrecision(symbol: string, amount: Decimal): string;
  override amountToPrecision(symbol: string, amount?: Decimal): Str;
  override amountToPrecision(symbol: string, amount?: Decimal): Str {
    if (this.isEmptyString(amount)) return undefined;
    const step = this.market(symbol).precision.amount!;
    const text = this.decimalToPrecision(amount!, ROUND, step, this.precisionMode, this.paddingMode);
    // A zero returns here without the base method; any other amount goes through it after
    // rounding.
    return Number(amount) === 0 ? text : super.amountToPrecision(symbol, text);
  }

  /** Goes by the price itself: the market's `precision.price` only held when the markets were loaded. */
  override priceToPrecision(symbol: string, price: Decimal): string;
  override priceToPrecision(symbol: string, price?: Decimal): Str;
  override priceToPrecision(symbol: string, price?: Decimal): Str {
    if (this.isEmptyString(price)) return undefined;
    const market = this.market(symbol);
    const [whole = ''] = this.numberToString(price!).split('.');
    // Whole prices may have more than five digits, so the whole part is never rounded away:
    // 123456.7 is rounded to six digits and gives 123457, while 0.0123456 keeps five and gives
    // 0.012346.
    const digits = Math.max(PRICE_DIGITS, whole.length);
    const rounded = this.decimalToPrecision(price!, ROUND, digits, SIGNIFICANT_DIGITS);
    const amountDecimals = this.precisionFromString(this.safeString(market.precision, 'amount')) ?? 0;
    // The second limit applies after the digits: on a perpetual with an amount step of 0.001 there
    // are 6 - 3 = 3 places, so 0.012346 ends as 0.012.
    const places = maxDecimals[market.spot ? 'spot' : 'swap'] - amountDecimals;
    const text = this.decimalToPrecision(rounded, ROUND, places, DECIMAL_PLACES, this.paddingMode);
    // A price too small for the allowed places would round to 0, and is refused instead of being
    // sent as such.
    if (Number(text) !== 0) return text;
    throw new InvalidOrder(
      `${this.id} price of ${symbol} must be greater than minimum price precision of ${this.parsePrecision(String(places))}`,
    );
  }
}
