/*
 * Turns the answers of two services, sapi for spot and fapi for perpetuals, into unified
 * currencies and markets. The market list asks both at once and sends each list of symbols through
 * the same parser, which tells a contract by its contractType. Currencies come from the spot
 * answer alone.
 */
import type { Currency, Dict, Market } from '../../base/records.ts';
import { parseMarketRules } from '../../protocols/records/marketFilters.ts';
import { AsterSigning } from './signing.ts';

/** What the two services trade. */
export class AsterMarkets extends AsterSigning {
  override async fetchTime(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchTime', undefined, params);
    return this.safeInteger(await this[`${this.serviceOf({ type })}PublicGetV3Time`](query), 'serverTime');
  }

  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.sapiPublicGetV3ExchangeInfo(params);
    return this.parseCurrencies(this.safeList(response, 'assets'));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'asset');
    const code = this.safeCurrencyCode(id);
    return this.safeCurrencyStructure({
      id,
      code,
      name: code,
      type: 'crypto',
      margin: this.safeBool(raw, 'marginAvailable'),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // Signing in runs beside the two requests and its result is dropped: without credentials it
    // only gives false. If it throws, as for a key of the wrong kind, the whole call fails.
    const [spot, perpetuals] = await Promise.all([
      this.sapiPublicGetV3ExchangeInfo(params),
      this.fapiPublicGetV3ExchangeInfo(params),
      this.signIn(),
    ]);
    return [spot, perpetuals].flatMap((response) =>
      this.parseMarkets(this.safeList(this.recordOf(response), 'symbols')),
    );
  }

  override parseMarket(raw: Dict): Market {
    // Contract fields appear only where contractType does; the contract size is read from
    // contractSize, then unit, then 1.
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeText(raw, 'baseAsset'),
      quoteId: this.safeText(raw, 'quoteAsset'),
      ...(raw.contractType !== undefined && {
        type: 'swap',
        settleId: this.safeText(raw, 'marginAsset'),
        contractSize: this.safeNumber2(raw, 'contractSize', 'unit', this.parseNumber('1')),
      }),
      active: raw.status === 'TRADING',
      taker: this.fees.trading.taker,
      maker: this.fees.trading.maker,
      ...parseMarketRules(this, raw),
      created: this.safeInteger2(raw, 'listingTime', 'createTime'),
      info: raw,
    });
  }
}
