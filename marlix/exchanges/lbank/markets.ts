/*
 * Builds the currencies and markets by which the other classes of this exchange translate between
 * symbols and ids. Currencies come from the public withdrawal list, which has one entry for each
 * chain, so the entries are grouped by asset before they are parsed. Markets come from two
 * requests, one for spot and one for linear swaps. Each has its own parser, and both parsers end
 * in buildMarket.
 */
import type { Currency, Dict, Market } from '../../base/records.ts';
import { LbankCore } from './core.ts';

/** The swaps that are settled in stablecoins. */
export const linearSwaps = { productGroup: 'SwapU' };

/** Currencies and markets. */
export class LbankMarkets extends LbankCore {
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.spotPublicGetWithdrawConfigs(params);
    // The grouping is what gives parseCurrency the chains of one asset together.
    return this.parseCurrencies(this.groupBy(this.safeRecords(response, 'data'), 'assetCode'));
  }

  /** Takes the entries of one currency: one for each chain. */
  override parseCurrency(chains: Dict): Currency {
    // The entries were grouped by `assetCode`, so whichever is read gives the same id.
    const id = this.safeString(this.recordOf(chains), 'assetCode');
    const code = this.safeCurrencyCode(id);
    const networks = this.recordsOf(chains).map((raw) => {
      // An entry that names no chain takes the asset's own id as its network.
      const networkId = this.safeString2(raw, 'chain', 'assetCode');
      return this.safeNetwork({
        id: networkId,
        network: this.networkIdToCode(networkId, code),
        withdraw: this.safeBool(raw, 'canWithDraw'),
        fee: this.safeString(raw, 'fee'),
        precision: this.safeTickSize(raw, 'transferAmtScale'),
        limits: { withdraw: { min: raw.min }, deposit: { min: raw.minTransfer } },
        info: raw,
      });
    });
    return this.safeCurrencyStructure({
      id,
      code,
      networks: this.indexBy(networks, 'network'),
      info: chains,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // Both requests run at once and get the same parameters. If either fails, the whole call
    // fails, so a partial list of markets is not returned.
    return (await Promise.all([this.fetchSpotMarkets(params), this.fetchSwapMarkets(params)])).flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.spotPublicGetAccuracy(params);
    return this.parseMarkets(this.safeRecords(response, 'data'), (raw) => this.parseSpotMarket(raw));
  }

  parseSpotMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    // "btc_usdt" gives the base "btc" and the quote "usdt". Without a symbol, both ids are
    // undefined.
    const [baseId, quoteId] = id?.split('_') ?? [];
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      active: true,
      precision: {
        amount: this.safeTickSize(raw, 'quantityAccuracy'),
        price: this.safeTickSize(raw, 'priceAccuracy'),
      },
      limits: { amount: { min: this.safeNumber(raw, 'minTranQua') } },
      info: raw,
    });
  }

  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.contractPublicGetCfdOpenApiV1PubInstrument({ ...linearSwaps, ...params });
    return this.parseMarkets(this.safeRecords(response, 'data'), (raw) => this.parseSwapMarket(raw));
  }

  parseSwapMarket(raw: Dict): Market {
    // The clearing currency serves as quote and as settlement currency, which is what makes these
    // swaps linear. Unlike in parseSpotMarket, the steps are read as plain numbers, not through
    // safeTickSize.
    const settleId = this.safeString(raw, 'clearCurrency');
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      type: 'swap',
      baseId: this.safeString(raw, 'baseCurrency'),
      quoteId: settleId,
      settleId,
      active: true,
      contractSize: this.safeNumber(raw, 'volumeMultiple'),
      precision: { amount: this.safeNumber(raw, 'volumeTick'), price: this.safeNumber(raw, 'priceTick') },
      limits: {
        amount: { min: this.safeNumber(raw, 'minOrderVolume'), max: this.safeNumber(raw, 'maxOrderVolume') },
        price: {
          min: this.safeNumber(raw, 'priceLimitLowerValue'),
          max: this.safeNumber(raw, 'priceLimitUpperValue'),
        },
        cost: { min: this.safeNumber(raw, 'minOrderCost') },
      },
      info: raw,
    });
  }
}
