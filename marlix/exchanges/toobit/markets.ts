import type { Currency, Dict, Market } from '../../base/records.ts';
import { coinTerms, listedMarkets, orderRulesOf } from '../../protocols/toobit/records.ts';
import { filterOf } from '../../protocols/records/marketFilters.ts';
import { ToobitCore } from './core.ts';

/** Currencies and markets. One answer tells both, so the first leaves it in the options for the second. */
export class ToobitMarkets extends ToobitCore {
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.commonGetApiV1ExchangeInfo(params);
    this.options.exchangeInfo = response;
    return this.parseCurrencies(this.safeRecords(response, 'coins'));
  }

  override parseCurrency(raw: Dict): Currency {
    return this.safeCurrencyStructure(coinTerms(this, raw));
  }

  override async fetchMarkets(params: Dict = {}) {
    const kept = this.safeDict(this.options, 'exchangeInfo');
    delete this.options.exchangeInfo;
    return this.parseMarkets(listedMarkets(this, kept ?? (await this.commonGetApiV1ExchangeInfo(params))));
  }

  override parseMarket(raw: Dict): Market {
    const baseId = this.safeString(raw, 'baseAsset');
    const isSwap = raw.contractMultiplier !== undefined;
    const inverse = this.safeBool2(raw, 'isInverse', 'inverse');
    // The filters count coins, the orders of swaps contracts.
    const { precision, limits } = orderRulesOf(
      this,
      raw,
      isSwap ? this.safeString(raw, 'contractMultiplier') : '1',
    );
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      type: isSwap ? 'swap' : 'spot',
      // The base asset of a contract is the contract itself, as in "BTC-SWAP-USDT".
      base: this.safeCurrencyCode(baseId?.split('-')[0]),
      baseId,
      quoteId: this.safeString(raw, 'quoteAsset'),
      settleId: this.safeText(raw, 'marginToken'),
      ...(isSwap && { linear: !inverse, inverse, contractSize: this.safeNumber(raw, 'contractMultiplier') }),
      active: this.safeString(raw, 'status') === 'TRADING',
      precision,
      limits: { ...limits, cost: { min: this.safeNumber(filterOf(raw, 'MIN_NOTIONAL'), 'minNotional') } },
      info: raw,
    });
  }
}
