/*
 * Loads currencies and markets, and holds the unit arithmetic that balances, trades and orders
 * rely on. `parseCurrency` derives a currency's `precision` from the scale of its asset, and
 * `parseMarket` needs that precision to size some contracts, so currencies must be known before
 * markets are parsed. The converters multiply by the precision for incoming amounts and divide by
 * it for outgoing ones. They look in the loaded currencies and markets, so callers load these
 * first. Products and quotients are computed on decimal strings, which spares tiny units the
 * errors of binary fractions.
 */
import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currencies, Currency, Dict, Market, Num, Str } from '../../base/records.ts';
import { BitmexCore } from './core.ts';

/**
 * Keyed by the instrument's `typ`. One that is not listed here has no type, a case `parseMarket`
 * handles at its end.
 */
const marketTypes = {
  FFWCSX: 'swap',
  FFSCSX: 'swap',
  IFXXXP: 'spot',
  FFCCSX: 'future',
  FFMCSX: 'future',
  FFICSX: 'future',
};

/**
 * Currencies and markets. The exchange counts money and spot quantities in the smallest unit of their currency, whose
 * size is the currency's `precision`; contracts are counted as they are.
 */
export class BitmexMarkets extends BitmexCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetWalletAssets(params));
  }

  /**
   * The code comes from `asset` but the id from `currency`; later requests send that id, so the
   * two must not be mixed up.
   */
  override parseCurrency(raw: Dict): Currency {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset'));
    const networks = this.safeRecords(raw, 'networks').map((chain) =>
      this.safeNetwork({
        id: this.safeString(chain, 'asset'),
        network: this.networkIdToCode(this.safeString(chain, 'asset'), code),
        deposit: this.safeBool(chain, 'depositEnabled', false),
        withdraw: this.safeBool(chain, 'withdrawalEnabled', false),
        fee: this.scaledByAsset(raw, chain, 'withdrawalFee'),
        info: chain,
      }),
    );
    // One open network is enough to call the currency open for deposits, or for withdrawals. A
    // currency without networks is closed for both.
    const deposit = networks.some((network) => network.deposit);
    const withdraw = networks.some((network) => network.withdraw);
    // A currency not marked as enabled still counts as active while a network takes deposits or
    // pays out.
    return this.safeCurrencyStructure({
      id: this.safeString(raw, 'currency'),
      code,
      name: this.safeString(raw, 'name'),
      type: raw.currencyType === 'Crypto' ? 'crypto' : 'other',
      precision: this.safeTickSize(raw, 'scale'),
      active: raw.enabled === true || deposit || withdraw,
      deposit,
      withdraw,
      limits: {
        amount: { min: undefined, max: undefined },
        withdraw: {
          min: this.scaledByAsset(raw, raw, 'minWithdrawalAmount'),
          max: this.scaledByAsset(raw, raw, 'maxWithdrawalAmount'),
        },
        deposit: { min: this.scaledByAsset(raw, raw, 'minDepositAmount'), max: undefined },
      },
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /** An amount in the list of assets, which tells the unit itself. */
  protected scaledByAsset(asset: Dict, raw: Dict, key: string): Num {
    // The first record gives the unit and the second the amount; for limits they are the same
    // record, for network fees they differ. With a unit of 0.00000001, a raw fee of 20000 becomes
    // 0.0002.
    const unit = this.parsePrecision(this.safeString(asset, 'scale'));
    return this.parseNumber(Precise.stringMul(this.safeString(raw, key), unit));
  }

  override async fetchMarkets(params: Dict = {}) {
    const known: Currencies = this.options.cachedCurrencies ?? this.currencies;
    // The mere presence of the option `cachedCurrencies` prevents the request for currencies, even
    // if its value is undefined.
    const isLoaded = 'cachedCurrencies' in this.options || !this.isEmpty(known);
    // The result is handed to `parseMarket` explicitly, as `this.currencies` has just been found
    // empty and the contract sizes depend on it.
    const currencies = isLoaded ? known : await this.fetchCurrencies();
    return this.parseMarkets(await this.publicGetInstrumentActive(params), (raw) =>
      this.parseMarket(raw, currencies),
    );
  }

  /** The size of a contract may be told in units of the currency that settles it. */
  override parseMarket(raw: Dict, currencies = this.currencies): Market {
    const id = this.safeText(raw, 'symbol');
    const type = this.safeString(marketTypes, this.safeString(raw, 'typ', ''));
    // For `FFICSX` instruments the base stands in `rootSymbol`, and `underlying` is the quote
    // rather than the base.
    const [baseKey, quoteKey] =
      raw.typ === 'FFICSX' ? ['rootSymbol', 'underlying'] : ['underlying', 'quoteCurrency'];
    const quoteId = this.safeString(raw, quoteKey);
    const settleId = this.safeText(raw, 'settlCurrency');
    const isContract = type === 'swap' || type === 'future';
    // Needed for the size of inverse and quanto contracts; linear ones do without it.
    const settleUnit = this.safeString(
      this.safeDict(currencies, this.safeCurrencyCode(settleId)),
      'precision',
    );
    const positionCode = this.safeCurrencyCode(this.safeString2(raw, 'positionCurrency', 'underlying'));
    // `maxOrderQty` is counted in the currency of the position. If that is the quote, as with
    // positions in USD on a market quoted in USD, it limits the cost; otherwise it limits the
    // amount.
    const isCountedInQuote = positionCode === this.safeCurrencyCode(quoteId);
    const largestOrder = this.safeNumber(raw, 'maxOrderQty');
    // An initial margin of 0.01 allows a leverage of 1 / 0.01 = 100. A missing margin counts as 1,
    // which means no leverage.
    const maxLeverage = Precise.stringDiv('1', this.safeText(raw, 'initMargin') ?? '1');
    const market = this.buildMarket({
      id,
      type: type ?? 'spot',
      baseId: this.safeString(raw, baseKey),
      quoteId,
      settleId,
      ...(isContract && this.contractTerms(raw, settleUnit)),
      active: raw.state === 'Open',
      taker: this.safeNumber(raw, 'takerFee'),
      maker: this.safeNumber(raw, 'makerFee'),
      strike: this.safeNumber(raw, 'optionStrikePrice'),
      precision: { amount: this.safeNumber(raw, 'lotSize'), price: this.safeNumber(raw, 'tickSize') },
      limits: {
        leverage: isContract ? { min: 1, max: this.parseNumber(maxLeverage) } : {},
        amount: { max: isCountedInQuote ? undefined : largestOrder },
        cost: { max: isCountedInQuote ? largestOrder : undefined },
        price: { max: this.safeNumber(raw, 'maxPrice') },
      },
      info: raw,
    });
    // An unlisted instrument was built as spot just to have a type. That is undone here: it keeps
    // the exchange's id as its symbol, and `spot: false` keeps its quantities from being scaled.
    if (type === undefined) return { ...market, symbol: id!, type: undefined!, spot: false };
    // Here a swap may end too, and is then named by its day like a future.
    if (market.swap && market.expiry && market.symbol) market.symbol += `-${this.yymmdd(market.expiry)}`;
    return market;
  }

  /**
   * Linear contracts take the inverse of a multiplier: 1000000 positions per unit give a size of
   * 0.000001. The others multiply by the settlement unit: -100000000 times 0.00000001 is -1, and
   * the sign is dropped to give 1. Absent flags count as linear.
   */
  private contractTerms(raw: Dict, settleUnit: Str) {
    const inverse = this.safeBool(raw, 'isInverse');
    const quanto = this.safeBool(raw, 'isQuanto');
    const linear = !inverse && !quanto;
    const size = linear
      ? Precise.stringDiv(
          '1',
          this.safeString2(raw, 'underlyingToPositionMultiplier', 'underlyingToSettleMultiplier'),
        )
      : Precise.stringMul(this.safeString(raw, 'multiplier'), settleUnit);
    const expiryDatetime = this.safeString2(raw, 'expiry', 'closingTimestamp');
    const contractSize = this.parseNumber(Precise.stringAbs(size));
    return { linear, inverse, quanto, contractSize, expiry: this.parse8601(expiryDatetime), expiryDatetime };
  }

  /** From the smallest units of a currency to an amount of it. */
  convertToRealAmount(code: Str, rawAmount: Str): Str {
    // Without a code there is no unit, and the raw count comes back unscaled.
    if (code === undefined || rawAmount === undefined) return rawAmount;
    // With a precision of 0.00000001, a raw amount of 150000 becomes 0.0015.
    return Precise.stringMul(rawAmount, this.safeString(this.currency(code), 'precision'));
  }

  /** From an amount of a currency to its smallest units. */
  convertFromRealAmount(code: string, amount: number | string): number {
    // Divides by the unit and does not round: 0.0015 gives 150000, but a finer amount leaves a
    // fraction that the caller must cut off.
    const unit = this.safeString(this.currency(code), 'precision');
    const rawAmount = Precise.stringDiv(this.numberToString(amount), unit);
    if (rawAmount !== undefined) return Number(rawAmount);
    throw new ExchangeError(
      `${this.id} cannot count ${amount} ${code} in the smallest units of that currency`,
    );
  }

  /** A sum of money in an answer; unknown where the exchange does not list its currency, and with it its unit. */
  protected safeRealAmount(raw: Dict, key: string, code: Str): Str {
    // The check comes before the conversion, which looks the currency up by its code. An undefined
    // code passes as listed and yields the raw count; a code that is given but not listed yields
    // undefined.
    const isListed = code === undefined || this.safeDict(this.currencies, code) !== undefined;
    return isListed ? this.convertToRealAmount(code, this.safeText(raw, key)) : undefined;
  }

  /** A quantity as the exchange counts it on that market, in coins or contracts. */
  convertFromRawQuantity(symbol: Str, quantity: Str, side: 'base' | 'quote' = 'base'): Num {
    const market = this.safeDict(this.markets, this.safeSymbol(symbol));
    // Contracts, unknown markets and the option `oldPrecision` all leave the quantity as sent.
    const isScaled = market?.spot && !this.options.oldPrecision;
    // The quantity is wrapped in a record so that `safeRealAmount` also covers currencies that are
    // not listed.
    return this.parseNumber(
      isScaled ? this.safeRealAmount({ quantity }, 'quantity', market[side]) : quantity,
    );
  }

  /**
   * Costs on spot markets are counted in the quote currency's units, not the base's. On contracts
   * the number passes through unscaled.
   */
  convertFromRawCost(symbol: Str, cost: Str): Num {
    return this.convertFromRawQuantity(symbol, cost, 'quote');
  }

  /** In the exchange's own count: smallest units of the base currency on spot markets, else contracts. */
  override amountToPrecision(symbol: string, amount: number | string): string;
  override amountToPrecision(symbol: string, amount?: number | string): Str;
  override amountToPrecision(symbol: string, amount?: number | string): Str {
    const market = this.market(symbol);
    // The scaling must come before the rounding, because the market's amount precision is the raw
    // `lotSize`. With a base unit of 0.00000001, 0.5 is rounded as 50000000. A zero or missing
    // amount skips the conversion.
    const isScaled = market.spot && !this.options.oldPrecision && amount;
    return super.amountToPrecision(
      market.symbol,
      isScaled ? this.convertFromRealAmount(market.base, amount) : amount,
    );
  }
}
