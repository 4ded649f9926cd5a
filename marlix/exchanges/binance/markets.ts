/*
 * Turns the exchange's catalogues into markets and currencies, and finds the market that a symbol
 * or id means. fetchMarkets lets linesToLoad choose the product lines, requests their catalogues
 * side by side and has the records parsed by parseMarket, which settles type, fees and margin
 * modes. The lists of margin pairs travel through `this.options`: fetchMarkets writes them there
 * before parsing starts, and parseMarket reads them back. Over the loaded markets, market()
 * resolves a symbol with regard to `defaultType`, while createExpiredOptionMarket builds an option
 * from its name alone.
 */
import { BadSymbol, ExchangeError } from '../../base/errors.ts';
import type {
  Currencies,
  Currency,
  Dict,
  Market,
  MarketType,
  Network,
  Str,
  Strings,
} from '../../base/records.ts';
import { costFilterOf, parseMarketRules } from '../../protocols/records/marketFilters.ts';
import { marketKinds } from './options.ts';
import { optionName } from './core.ts';
import { BinanceRouting, type ProductLine, type Routes } from './routing.ts';

/**
 * Options have no clock of their own here: where fetchTime finds no linear or inverse side, it
 * asks the spot clock.
 */
const clocks = { spot: 'publicGetTime', linear: 'fapiPublicGetTime', inverse: 'dapiPublicGetTime' } as const;

/**
 * The keys also serve linesToLoad as the list of accepted line names, so a line added here becomes
 * valid in `options.fetchMarkets` as well.
 */
const catalogues: Routes<ProductLine> = {
  spot: 'publicGetExchangeInfo',
  linear: 'fapiPublicGetExchangeInfo',
  inverse: 'dapiPublicGetExchangeInfo',
  option: 'eapiPublicGetExchangeInfo',
};

/** The delivery date of contracts that have none: Christmas 2100. */
const NEVER = 4133404800000;

/**
 * Matches a pair without settlement: "BTC/USDT" gives BTC and USDT, while "BTC/USDT:USDT" and a
 * bare id such as "BTCUSDT" give nothing.
 */
const pairName = /^([^/:]+)\/([^/:]+)$/;

/** The lists of margin pairs are long, and every spot market is looked up in both. */
const pairSets = new WeakMap<unknown[], Set<unknown>>();

/**
 * The set is kept per array object, so a list that fetchMarkets replaces gets a new set and the
 * old one can be collected. Ids pushed into an array already looked up would go unnoticed: replace
 * the array instead of changing it.
 */
function isListed(ids: unknown, id: Str): boolean {
  // Before fetchMarkets has stored a list there is none to search, and the market counts as not
  // listed.
  if (!Array.isArray(ids)) return false;
  if (!pairSets.has(ids)) pairSets.set(ids, new Set(ids));
  return pairSets.get(ids)!.has(id);
}

/** What the exchange trades, and how symbols and ids find it. */
export class BinanceMarkets extends BinanceRouting {
  override async fetchTime(params: Dict = {}) {
    const [side, query] = this.handleSide('fetchTime', undefined, ...this.handleType('fetchTime', params));
    return this.safeInteger(await this[clocks[side ?? 'spot']](query), 'serverTime');
  }

  /** In the sandbox and in demo trading there is no wallet, no margin and no options. */
  private isOnTestHosts(): boolean {
    return this.options.sandboxMode === true || this.options.enableDemoTrading === true;
  }

  /** Only users of the live exchange are told the currencies. */
  override async fetchCurrencies(params: Dict = {}): Promise<Currencies> {
    const isWanted = this.safeBool(this.options, 'fetchCurrencies', true);
    if (!isWanted || !this.checkRequiredCredentials(false) || this.isOnTestHosts()) return {};
    const [coins, marginPairs] = await Promise.all([
      this.sapiGetCapitalConfigGetall(params),
      this.options.fetchMargins ? this.sapiGetMarginAllPairs(params) : undefined,
    ]);
    return this.parseCurrenciesCustom(coins, this.indexBy(this.recordsOf(marginPairs), 'assetName'));
  }

  parseCurrenciesCustom(coins: Dict[], marginIndex?: Dict): Currencies {
    const currencies = this.parseCurrencies(coins);
    for (const currency of Object.values(currencies)) {
      currency.margin = this.safeBool(this.safeDict(marginIndex, currency.id), 'isBorrowable');
    }
    return currencies;
  }

  /**
   * The last chain decides about the type first: if its network is "ETF", the currency is "other"
   * even when it is flagged as legal money. The fees repeat what the networks hold, keyed by the
   * same network codes.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    const isFiat = raw.isLegalMoney === true;
    const chains = this.safeRecords(raw, 'networkList');
    const networks = this.indexBy(
      chains.map((chain) => this.parseNetwork(chain, code, isFiat)),
      'network',
    );
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: chains.at(-1)?.network === 'ETF' ? 'other' : isFiat ? 'fiat' : 'crypto',
      active: this.safeBool(raw, 'trading'),
      networks,
      fees: Object.fromEntries(Object.entries(networks).map(([network, { fee }]) => [network, fee])),
      info: raw,
    });
  }

  private parseNetwork(raw: Dict, code: string, isFiat: boolean): Network {
    const id = this.safeText(raw, 'network');
    // A step of zero says nothing about precision and counts as absent. Legal money then falls
    // back to `defaultFiatWithdrawPrecision`, 0.01 unless changed, and other coins are left
    // without a precision.
    const step = this.omitZero(this.safeString2(raw, 'withdrawIntegerMultiple', 'withdrawInternalMin'));
    return {
      info: raw,
      id,
      network: this.networkIdToCode(id, code),
      active: undefined,
      deposit: this.safeBool(raw, 'depositEnable'),
      withdraw: this.safeBool(raw, 'withdrawEnable'),
      fee: this.safeNumber(raw, 'withdrawFee'),
      precision: this.parseNumber(step ?? (isFiat ? this.options.defaultFiatWithdrawPrecision : undefined)),
      limits: {
        withdraw: { min: this.safeNumber(raw, 'withdrawMin'), max: this.safeNumber(raw, 'withdrawMax') },
        deposit: { min: this.safeNumber(raw, 'depositDust'), max: undefined },
      },
    };
  }

  override async fetchMarkets(params: Dict = {}) {
    const lines = this.linesToLoad();
    // The margin lists are asked for only if spot markets are loaded, since parseMarket consults
    // them for spot alone, and only with credentials on the live hosts. Otherwise both requests
    // are skipped.
    const asksForMargin =
      this.options.fetchMargins &&
      lines.includes('spot') &&
      this.checkRequiredCredentials(false) &&
      !this.isOnTestHosts();
    const [responses, crossPairs, isolatedPairs] = await Promise.all([
      Promise.all(lines.map((line) => this[catalogues[line]](params))),
      asksForMargin ? this.sapiGetMarginAllPairs(params) : undefined,
      asksForMargin ? this.sapiGetMarginIsolatedAllPairs(params) : undefined,
    ]);
    const idsOf = (pairs: unknown) => this.unique(this.pluck(this.recordsOf(pairs), 'symbol'));
    // Both lists must be stored before parseMarkets runs below, or the spot markets would get
    // their margin modes from an earlier load, or none at the first.
    this.options.crossMarginPairsData = idsOf(crossPairs);
    this.options.isolatedMarginPairsData = idsOf(isolatedPairs);
    // Options may list their records under `optionSymbols`, the other lines under `symbols`. The
    // markets come out in the order of the lines, not in the order in which the answers arrived.
    return responses.flatMap((response) =>
      this.parseMarkets(this.safeList2(this.recordOf(response), 'symbols', 'optionSymbols')),
    );
  }

  /** The limits of the amount by symbol, as the exchange tells them now. */
  override async fetchTradingLimits(symbols?: Strings, params: Dict = {}) {
    const markets = this.filterByArray(await this.fetchMarkets(), 'symbol', symbols, false);
    return Object.fromEntries(markets.map(({ symbol, limits }) => [symbol, limits.amount!]));
  }

  /**
   * Accepts `options.fetchMarkets` as a plain array or as an object with `types`, and falls back
   * to marketKinds. Duplicates go, so ['spot', 'option'] together with `loadAllOptions` still
   * requests options once.
   */
  private linesToLoad(): ProductLine[] {
    const { fetchMarkets, loadAllOptions } = this.options;
    const named = Array.isArray(fetchMarkets)
      ? fetchMarkets
      : this.safeList(fetchMarkets, 'types', marketKinds);
    const lines = this.unique(loadAllOptions ? [...named, 'option'] : named);
    // Object.hasOwn keeps out names that objects inherit, such as "toString". The check comes
    // before the first request, so one misspelt line fails the whole load rather than leaving its
    // markets out silently.
    const unknown = lines.findIndex((line) => !Object.hasOwn(catalogues, line));
    if (unknown >= 0) {
      throw new ExchangeError(
        `${this.id} fetchMarkets() this.options fetchMarkets "${lines[unknown]}" is not a supported market type`,
      );
    }
    return this.isOnTestHosts() ? lines.filter((line) => line !== 'option') : lines;
  }

  /**
   * The type comes first, because most fields below depend on it: spot has no contract size, a
   * perpetual shows no expiry even if the exchange names a date, and options alone have a strike.
   * An option's base is read from its id when `baseAsset` is missing: "BTC-240927-60000-C" gives
   * BTC, and its ending "-C" makes it a call.
   */
  override parseMarket(raw: Dict): Market {
    const id = this.safeText(raw, 'symbol');
    const date = this.safeInteger2(raw, 'deliveryDate', 'expiryDate');
    const type = marketTypeOf(raw, date);
    const isSpot = type === 'spot';
    const isOption = type === 'option';
    const isTrading = this.safeString2(raw, 'status', 'contractStatus') === 'TRADING';
    // A spot market with this permission is marked inactive even while its status is TRADING.
    const isRestricted = isSpot && this.safeList(raw, 'permissions', []).includes('TRD_GRP_003');
    const market = this.buildMarket({
      id,
      lowercaseId: id?.toLowerCase(),
      type,
      baseId: this.safeText(raw, 'baseAsset') ?? id?.split('-')[0],
      quoteId: this.safeText(raw, 'quoteAsset'),
      settleId: this.safeText(raw, 'marginAsset') ?? (isOption ? 'USDT' : undefined),
      margin: isSpot && raw.isMarginTradingAllowed === true,
      active: isOption ? undefined : isTrading && !isRestricted,
      contractSize: isSpot ? undefined : this.safeNumber2(raw, 'contractSize', 'unit', this.parseNumber('1')),
      expiry: type === 'swap' ? undefined : date,
      strike: isOption ? this.safeNumber(raw, 'strikePrice') : undefined,
      optionType: isOption ? (id?.endsWith('-C') ? 'call' : 'put') : undefined,
      created: this.safeInteger(raw, 'onboardDate'),
      info: raw,
    });
    // Spot rates lie at the top of `fees`, those of contracts one level down. Whatever is neither
    // spot nor linear takes the inverse rates.
    const { trading } = isSpot ? this.fees : this.fees[market.linear ? 'linear' : 'inverse'];
    market.taker = trading.taker;
    market.maker = trading.maker;
    if (isSpot) {
      const cross = isListed(this.options.crossMarginPairsData, id);
      market.marginModes = { cross, isolated: isListed(this.options.isolatedMarginPairsData, id) };
    } else if (market.linear || market.inverse) {
      market.marginModes = { cross: true, isolated: true };
    }
    // Assigned last, so the rules replace whatever buildMarket put under the same names.
    return Object.assign(market, this.parseRules(raw));
  }

  /** Options count their decimals under names of their own. */
  private parseRules(raw: Dict) {
    // The filters go first, and the scales fill in only a precision that they left open. The
    // highest cost is different: it is overwritten in any case, even with undefined.
    const rules = parseMarketRules(this, raw);
    rules.precision.amount ??= this.safeTickSize(raw, 'quantityScale');
    rules.precision.price ??= this.safeTickSize(raw, 'priceScale');
    rules.limits.cost.max = this.safeNumber(costFilterOf(raw), 'maxNotional');
    return rules;
  }

  /** Where the `defaultType` is one of contracts, a pair without its settlement currency may stand for the perpetual. */
  override market(symbol: Str): Market {
    const { defaultType } = this.options;
    if (defaultType === 'spot' || typeof symbol !== 'string') return super.market(symbol);
    const side = defaultType === 'future' ? 'linear' : defaultType === 'delivery' ? 'inverse' : undefined;
    const perpetualIn = (settle: Str) =>
      this.safeDict(this.markets, `${symbol}:${settle}`) as Market | undefined;
    const named = this.safeDict(this.markets, symbol) as Market | undefined;
    // With "future", "BTC/USDT" becomes "BTC/USDT:USDT"; with "delivery", the base is tried as
    // settlement. If that perpetual does not exist, the call fails instead of returning the spot
    // market, which would send an order to the wrong product.
    if (named?.spot && side) {
      const perpetual = perpetualIn(side === 'linear' ? named.quote : named.base);
      if (perpetual) return perpetual;
      throw new BadSymbol(`${this.id} does not have market symbol ${symbol}`);
    }
    if (named) return named;
    // One id can belong to several markets, so the one on the side of `defaultType` is preferred.
    const ofSide = side && this.safeList(this.markets_by_id, symbol)?.find((market) => market[side]);
    // Pairs in USD are taken to settle in their base, others in their quote: "BTC/USD" looks for
    // "BTC/USD:BTC" and "ETH/USDC" for "ETH/USDC:USDC". What is still not found goes to the base
    // class.
    const [, base, quote] = pairName.exec(symbol) ?? [];
    return ofSide ?? perpetualIn(quote === 'USD' ? base : quote) ?? super.market(symbol);
  }

  /**
   * A missing date means that the name did not fit the pattern at all. The id is put together
   * again from the parts, so a symbol and an id of the same option lead to the same id.
   */
  override createExpiredOptionMarket(symbolOrId: string): Market {
    const [, base, date, strike, letter] = optionName.exec(symbolOrId) ?? [];
    if (date === undefined) throw new BadSymbol(`${this.id} does not have market symbol ${symbolOrId}`);
    return this.buildExpiredOption(date, strike, letter, {
      id: `${base}-${date}-${strike}-${letter}`,
      base,
      baseId: base,
      quoteId: 'USDT',
      settleId: 'USDT',
      expiryDatetime: this.convertExpireDate(date),
      active: undefined,
      contractSize: undefined,
    });
  }
}

/**
 * The order of the tests matters. Perpetuals go before dates because they can have one, and
 * options go before futures because their expiry would make them futures.
 */
function marketTypeOf(raw: Dict, date: number | undefined): MarketType {
  // Once its delisting is planned, a perpetual has a date, too.
  if (String(raw.contractType).includes('PERPETUAL') || date === NEVER) return 'swap';
  if (raw.underlying) return 'option';
  if (date) return 'future';
  // A contract without a date must not take the symbol of the spot market.
  return raw.contractType === undefined ? 'spot' : 'swap';
}
