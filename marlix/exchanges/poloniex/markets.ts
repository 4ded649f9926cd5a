/*
 * Turns the exchange's currency and market lists into the records that the base class works with.
 * fetchMarkets() asks for the spot and swap lists together, and parseMarket() sends an entry to
 * the spot or the swap reader by whether it has a `ctType` key. Both readers go through
 * buildMarket(), and the swap one then corrects the symbol of futures and inverse contracts. After
 * loading, loadMarkets() also keeps a lookup of the currencies by numeric id in the options.
 */
import type { Currency, Dict, Market, Markets, Network } from '../../base/records.ts';
import { PoloniexCore } from './core.ts';

/** Currencies and markets. */
export class PoloniexMarkets extends PoloniexCore {
  override async loadMarkets(reload = false, params: Dict = {}): Promise<Markets> {
    const markets = await super.loadMarkets(reload, params);
    // Built after the inherited load, since it reads `this.currencies`, and then kept: a repeated
    // call without `reload` leaves the existing index alone.
    if (reload || this.options.currenciesByNumericId === undefined) {
      this.options.currenciesByNumericId = this.indexBy(this.currencies, 'numericId');
    }
    return markets;
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetV2Currencies(params));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    const networks = this.safeRecords(raw, 'networkList').map((chain) => this.parseNetwork(chain, code));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      margin: this.safeBool(raw, 'supportBorrow'),
      networks: this.indexBy(networks, 'code'),
      info: raw,
    });
  }

  private parseNetwork(raw: Dict, currencyCode: string): Network {
    const id = this.safeText(raw, 'blockchain');
    const code = this.networkIdToCode(id, currencyCode);
    const network = this.safeNetwork({
      id,
      network: code,
      fee: this.safeString(raw, 'withdrawFee'),
      deposit: raw.depositEnable,
      withdraw: raw.withdrawalEnable,
      precision: this.safeTickSize(raw, 'decimals'),
      limits: { withdraw: { min: this.safeString(raw, 'withdrawMin') } },
      info: raw,
    });
    // parseCurrency() indexes the networks by `code`, while safeNetwork() is given the code as
    // `network`, so it is set here under the name that the index needs.
    return { ...network, code };
  }

  override async fetchMarkets(params: Dict = {}) {
    // The sandbox has no address for contracts.
    const hasContracts = this.urls.api.swap !== undefined;
    // Both requests run at once with the same params, and if either fails the whole call fails.
    // The empty list stands in for the swap markets where there are no contracts.
    const lists = await Promise.all([
      this.fetchSpotMarkets(params),
      hasContracts ? this.fetchSwapMarkets(params) : [],
    ]);
    return lists.flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    return this.parseMarkets(await this.publicGetMarkets(params));
  }

  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.swapPublicGetV3MarketAllInstruments(params);
    return this.parseMarkets(response.data);
  }

  override parseMarket(raw: Dict): Market {
    // The key alone decides, so an entry whose `ctType` is null still counts as a contract.
    return Object.hasOwn(raw, 'ctType') ? this.parseSwapMarket(raw) : this.parseSpotMarket(raw);
  }

  parseSpotMarket(raw: Dict): Market {
    // The scales go through safeTickSize() here, while parseSwapMarket() reads `lotSz` and `tSz`
    // as plain numbers.
    const limits = raw.symbolTradeLimit;
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCurrencyName'),
      quoteId: this.safeString(raw, 'quoteCurrencyName'),
      active: raw.state === 'NORMAL',
      precision: {
        amount: this.safeTickSize(limits, 'quantityScale'),
        price: this.safeTickSize(limits, 'priceScale'),
      },
      limits: {
        amount: { min: this.safeNumber(limits, 'minQuantity') },
        cost: { min: this.safeNumber(limits, 'minAmount') },
      },
      created: this.safeInteger(raw, 'tradableStartTime'),
      info: raw,
    });
  }

  parseSwapMarket(raw: Dict): Market {
    // Anything but exactly "LINEAR" makes the contract inverse, which also changes its symbol
    // below.
    const isLinear = raw.ctType === 'LINEAR';
    const market = this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      type: this.safeText(raw, 'alias') ? 'future' : 'swap',
      baseId: this.safeString(raw, 'bCcy'),
      quoteId: this.safeString(raw, 'qCcy'),
      settleId: this.safeString(raw, 'sCcy'),
      linear: isLinear,
      inverse: !isLinear,
      active: raw.status === 'OPEN',
      contractSize: this.safeNumber(raw, 'ctVal'),
      taker: this.safeNumber(raw, 'tFee'),
      maker: this.safeNumber(raw, 'mFee'),
      precision: { amount: this.safeNumber(raw, 'lotSz'), price: this.safeNumber(raw, 'tSz') },
      limits: {
        amount: { min: this.safeNumber(raw, 'minSz'), max: this.safeNumber(raw, 'limitMaxQty') },
        price: { min: this.safeNumber(raw, 'minPx'), max: this.safeNumber(raw, 'maxPx') },
        leverage: { max: this.safeNumber(raw, 'maxLever') },
      },
      created: this.safeInteger(raw, 'oDate'),
      info: raw,
    });
    // The exchange tells no expiry, and without one a future would have the symbol of the perpetual.
    if (market.future) return { ...market, symbol: market.id };
    // Linear contracts keep the symbol from buildMarket(). An inverse one is written with its base
    // as the settle currency: base BTC and quote USD give "BTC/USD:BTC". An empty symbol stays as
    // it is, so none is put together from missing parts.
    if (isLinear || !market.symbol) return market;
    return { ...market, symbol: `${market.base}/${market.quote}:${market.base}` };
  }
}
