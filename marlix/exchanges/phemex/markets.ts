/*
 * Turns the exchange's product lists into unified currencies and markets. A load of markets asks
 * two endpoints at once, indexes the side tables, and sends each product down the swap or the spot
 * path by its type. Both paths end in `buildMarket` and keep the raw record as `info`, together
 * with the scales at which order prices and sizes are later read and written. For swaps that
 * record is a merge of three sources, and the leverage tiers are read from it later.
 */
import type { Currency, Dict, Market, Num, Str } from '../../base/records.ts';
import { PhemexCore } from './core.ts';
import { plainSettles } from './options.ts';

const swapKinds = new Set<Str>(['perpetual', 'perpetualv2', 'perpetualpilot']);

/** Currencies and markets, each with the scales of its numbers. */
export class PhemexMarkets extends PhemexCore {
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.v2GetPublicProducts(params);
    return this.parseCurrencies(this.safeList(response.data, 'currencies'));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    const valueScale = this.safeInteger(raw, 'valueScale');
    // Both limits are read at this currency's own `valueScale`, so that has to be taken from the
    // entry first.
    const amountOf = (key: string) => this.parseNumber(this.fromEn(this.safeString(raw, key), valueScale));
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      name: this.safeString(raw, 'name'),
      type: 'crypto',
      active: raw.status === 'Listed',
      precision: this.safeTickSize(raw, 'valueScale'),
      limits: { amount: { min: amountOf('minValueEv'), max: amountOf('maxValueEv') } },
      valueScale,
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // The two requests run side by side with the same parameters. If either fails, the whole load
    // fails, so no half-filled markets come out.
    const [response, olderResponse] = await Promise.all([
      this.v2GetPublicProducts(params),
      this.v1GetExchangePublicProducts(params),
    ]);
    const listed = (...keys: string[]) => keys.flatMap((key) => this.safeRecords(response.data, key));
    const risks = this.indexBy(listed('riskLimits', 'riskLimitsV2'), 'symbol');
    const olderProducts = this.indexBy(this.safeRecords(olderResponse, 'data'), 'symbol');
    const currencies = this.indexBy(listed('currencies'), 'currency');
    // The two product lists are walked as one. The type of an entry decides how it is parsed, not
    // the list it stood in.
    const markets = this.parseMarkets(listed('products', 'perpProductsV2'), (raw) => {
      if (swapKinds.has(this.safeStringLower(raw, 'type'))) {
        // Later spreads win: where the sources share a field, the older product beats the risk
        // limits, and those beat the product. A symbol without a match spreads `undefined`, which
        // adds nothing. The `riskLimits` merged in here are what `parseMarketLeverageTiers` reads
        // from `info`.
        return this.parseSwapMarket({ ...raw, ...risks[raw.symbol], ...olderProducts[raw.symbol] });
      }
      // A spot product takes the scale of its base currency, or 8 where that gives none. It is
      // spread last, so it replaces a `valueScale` of the product itself.
      const valueScale = this.safeString(currencies[raw.baseCurrency], 'valueScale', '8');
      return this.parseSpotMarket({ ...raw, valueScale });
    });
    return this.withoutSpotLookalikes(markets, ({ type }) => type === 'spot' || type === 'swap');
  }

  parseSwapMarket(raw: Dict): Market {
    const baseId = this.safeString2(raw, 'baseCurrency', 'contractUnderlyingAssets');
    const quoteId = this.safeString(raw, 'quoteCurrency');
    const settleId = this.safeString(raw, 'settleCurrency');
    // Quoted in USD and settled in BTC is inverse; quoted and settled in USDT is linear.
    const isInverse = settleId !== quoteId;
    const underlying = this.safeCurrencyCode(baseId)?.replace(' ', '');
    const settle = this.safeCurrencyCode(settleId);
    // An inverse contract may name only the currency that its size is counted in.
    const lacksBase = isInverse && !('baseCurrency' in raw) && underlying === this.safeCurrencyCode(quoteId);
    const scales = this.scalesOf(raw);
    const priceOf = (key: string) =>
      this.parseNumber(this.fromEn(this.safeString(raw, key), scales.priceScale));
    // Fee rates are scaled by `ratioScale`, unlike the prices above.
    const rateOf = (key: string) =>
      this.parseNumber(this.fromEn(this.safeString(raw, key), scales.ratioScale));
    // `baseId` keeps the currency of the entry even where `base` is taken from the settling one.
    // Swaps settled in USDT or USDC count in units of 1, whatever `contractSize` says.
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      type: 'swap',
      base: lacksBase ? settle : underlying,
      baseId,
      quoteId,
      settleId,
      linear: !isInverse,
      inverse: isInverse,
      active: raw.status === 'Listed',
      taker: rateOf('takerFeeRateEr'),
      maker: rateOf('makerFeeRateEr'),
      contractSize: plainSettles.has(settle) ? 1 : this.parseSafeNumber(this.safeString(raw, 'contractSize')),
      ...scales,
      precision: {
        amount: this.safeNumber2(raw, 'lotSize', 'qtyStepSize'),
        price: this.safeNumber(raw, 'tickSize'),
      },
      limits: {
        leverage: { min: 1, max: this.safeNumber(raw, 'maxLeverage') },
        price: { min: priceOf('minPriceEp'), max: priceOf('maxPriceEp') },
        cost: { max: this.safeNumber(raw, 'maxOrderQty') },
      },
      info: raw,
    });
  }

  parseSpotMarket(raw: Dict): Market {
    const numberOf = (key: string) => this.parseSafeNumber(this.safeString(raw, key));
    // The steps serve twice, as precision and as the smallest amount and price.
    const precision = { amount: numberOf('baseTickSize'), price: numberOf('quoteTickSize') };
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      type: this.safeStringLower(raw, 'type') || 'spot',
      baseId: this.safeString(raw, 'baseCurrency'),
      quoteId: this.safeString(raw, 'quoteCurrency'),
      active: raw.status === 'Listed',
      taker: this.safeNumber(raw, 'defaultTakerFee'),
      maker: this.safeNumber(raw, 'defaultMakerFee'),
      ...this.scalesOf(raw),
      precision,
      limits: {
        amount: { min: precision.amount, max: numberOf('maxBaseOrderSize') },
        price: { min: precision.price },
        cost: { min: numberOf('minOrderValue'), max: numberOf('maxOrderValue') },
      },
      created: this.safeInteger(raw, 'listTime'),
      info: raw,
    });
  }

  /**
   * `fetchMarkets` hands the spot scale over as text, and `safeInteger` makes it a number here.
   */
  private scalesOf(raw: Dict) {
    return {
      priceScale: this.safeInteger(raw, 'priceScale'),
      valueScale: this.safeInteger(raw, 'valueScale'),
      ratioScale: this.safeInteger(raw, 'ratioScale'),
    };
  }

  /** Reads the number of a text such as "1,000 USDT". */
  parseSafeNumber(text: Str): Num {
    // "1,000 USDT" loses its comma, is split at the space, and "1000" is parsed. For a missing
    // text the whole chain stops and `parseNumber` gets `undefined`.
    return this.parseNumber(text?.replaceAll(',', '').split(' ')[0]);
  }
}
