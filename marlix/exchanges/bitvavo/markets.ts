/*
 * Reads the exchange's clock, markets and assets and shapes them into unified records. The list
 * methods fetch raw records and hand them to the list parsers, while `parseMarket` and
 * `parseCurrency` define how one record is read. Steps and limits set here are what later rounding
 * of prices, amounts and costs relies on.
 */
import type { Currency, Dict, Market } from '../../base/records.ts';
import { BitvavoCore } from './core.ts';

/** Time, markets and currencies. */
export class BitvavoMarkets extends BitvavoCore {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetTime(params), 'time');
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetMarkets(params));
  }

  override parseMarket(raw: Dict): Market {
    // Both bounds come from the same raw record under separate keys, so one can be present without
    // the other.
    const range = (minKey: string, maxKey: string) => ({
      min: this.safeNumber(raw, minKey),
      max: this.safeNumber(raw, maxKey),
    });
    // Amount and cost steps are made from a count of decimals, so 8 decimals mean a step of
    // 0.00000001, while `tickSize` is already a step and is read as a number. A status other than
    // 'trading', or none, makes the market inactive.
    return this.buildMarket({
      id: this.safeString(raw, 'market'),
      baseId: this.safeString(raw, 'base'),
      quoteId: this.safeString(raw, 'quote'),
      active: this.safeString(raw, 'status') === 'trading',
      taker: this.fees.trading.taker,
      maker: this.fees.trading.maker,
      precision: {
        amount: this.safeTickSize(raw, 'quantityDecimals'),
        price: this.safeNumber(raw, 'tickSize'),
        cost: this.safeTickSize(raw, 'notionalDecimals'),
      },
      limits: {
        amount: range('minOrderInBaseAsset', 'maxOrderInBaseAsset'),
        cost: range('minOrderInQuoteAsset', 'maxOrderInQuoteAsset'),
      },
      info: raw,
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetAssets(params));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    // Only the exact word 'OK' opens deposits or withdrawals; a missing status counts as closed,
    // and `active` needs both.
    const deposit = this.safeString(raw, 'depositStatus') === 'OK';
    const withdraw = this.safeString(raw, 'withdrawalStatus') === 'OK';
    // The raw record holds one set of statuses and one fee for the asset, so these terms are
    // shared by the currency and each of its networks.
    const terms = {
      active: deposit && withdraw,
      deposit,
      withdraw,
      fee: this.safeNumber(raw, 'withdrawalFee'),
      info: raw,
    };
    const limits = { withdraw: { min: this.safeNumber(raw, 'withdrawalMinAmount'), max: undefined } };
    // Networks differ only in their id and code. Where the decimals give no step, 1e-8 is used.
    const networks = this.networkIdsOf(raw).map((networkId) =>
      this.safeNetwork({
        ...terms,
        id: networkId,
        network: this.networkIdToCode(networkId, code),
        precision: this.safeTickSize(raw, 'decimals') ?? 1e-8,
        limits,
      }),
    );
    return this.safeCurrencyStructure({
      ...terms,
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: this.safeList(this.options, 'fiatCurrencies', []).includes(code) ? 'fiat' : 'crypto',
      networks: this.indexBy(networks, 'network'),
      limits: { amount: { min: undefined, max: undefined }, ...limits },
    });
  }

  protected networkIdsOf(rawCurrency: Dict): string[] {
    return this.itemsOf(this.safeList(rawCurrency, 'networks')).filter(this.isString);
  }
}
