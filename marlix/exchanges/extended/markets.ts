/*
 * Loads markets and currencies and keeps an index of currencies by the exchange's numeric asset
 * id. The parsers turn raw records into common structures and keep the raw record in `info`, from
 * which the signing code later takes ids and resolutions. loadMarkets() builds the index after the
 * base class has filled the currencies, and getExtendedCurrencyCodeById() reads it. The index
 * lives in `options`, so it is shared by whatever uses this instance.
 */
import type { Currencies, Currency, Dict, Market, Markets, Str } from '../../base/records.ts';
import { ExtendedCore } from './core.ts';

/** Markets and currencies. Their `info` holds the asset ids and resolutions that are signed. */
export class ExtendedMarkets extends ExtendedCore {
  override async loadMarkets(reload = false, params: Dict = {}): Promise<Markets> {
    const markets = await super.loadMarkets(reload, params);
    // Rebuilt on each reload, as the currencies may have changed. If there were no currencies the
    // entry stays undefined, and the next call tries again.
    if (reload || !this.isDictionary(this.options.currenciesByNumericId)) {
      this.options.currenciesByNumericId = this.indexByStringifiedNumericId(this.currencies);
    }
    return markets;
  }

  /**
   * The numeric ids become property names, which are strings in JavaScript, so ids read from
   * records as text find their currency.
   */
  indexByStringifiedNumericId(currencies?: Currencies): { [numericId: string]: Currency } | undefined {
    return currencies && this.indexBy(currencies, 'numericId');
  }

  /** The history of an account names its assets by their numbers. */
  getExtendedCurrencyCodeById(assetId: Str, currency?: Currency): Str {
    // No id means the caller's currency, if any. With an id the index comes first, then the
    // caller's currency, and last the id is treated as an asset name.
    if (!assetId) return currency?.code;
    const known = this.safeDict(this.options.currenciesByNumericId, assetId) ?? currency;
    return known?.code ?? this.codeOfAsset(assetId);
  }

  /** What the exchange calls USD is USDC. */
  private codeOfAsset(assetName: Str): string {
    return assetName === 'USD' ? 'USDC' : this.safeCurrencyCode(assetName);
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.dataOf(await this.v1PublicGetInfoAssets(params)));
  }

  override parseCurrency(raw: Dict): Currency {
    // Cuts the first "SPOT" out of the symbol: "XYZSPOT" becomes "XYZ". parseMarket() does the
    // same to the base asset, so both sides arrive at one id; changing only one would part markets
    // from their currencies.
    const id = this.safeString(raw, 'symbol')?.replace('SPOT', '');
    return this.safeCurrencyStructure({
      id,
      code: this.codeOfAsset(id),
      numericId: this.safeInteger(raw, 'id'),
      name: this.safeString(raw, 'name'),
      active: this.safeBool(raw, 'isActive'),
      deposit: true,
      withdraw: true,
      precision: this.safeTickSize(raw, 'precision'),
      type: 'other',
      margin: this.safeBool(raw, 'canBeUsedAsCollateral'),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(this.dataOf(await this.v1PublicGetInfoMarkets(params)));
  }

  override parseMarket(raw: Dict): Market {
    const quoteId = this.safeString(raw, 'collateralAssetName');
    // The id stays as the exchange has it and only the code is translated, so quoteId can be "USD"
    // while quote is "USDC".
    const quote = this.codeOfAsset(quoteId);
    // Whatever is not "spot" counts as a swap, a missing type included. Only swaps get settlement
    // fields; for spot the spread of false adds nothing.
    const isSwap = this.safeStringLower(raw, 'type') !== 'spot';
    const config = raw.tradingConfig;
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      baseId: this.safeString(raw, 'assetName')?.replace('SPOT', ''),
      quoteId,
      quote,
      ...(isSwap && { settleId: quoteId, settle: quote, inverse: false, contractSize: 1 }),
      active: this.safeString(raw, 'status') === 'ACTIVE',
      taker: this.safeNumber(this.fees, 'taker'),
      maker: this.safeNumber(this.fees, 'maker'),
      precision: {
        amount: this.safeNumber(config, 'minOrderSizeChange'),
        price: this.safeNumber(config, 'minPriceChange'),
      },
      limits: {
        leverage: { min: 1, max: this.safeNumber(config, 'maxLeverage') },
        amount: { min: this.safeNumber(config, 'minOrderSize') },
        cost: { max: this.safeNumber(config, 'maxLimitOrderValue') },
      },
      created: this.safeInteger(raw, 'createdAt'),
      info: raw,
    });
  }
}
