/*
 * Turns the exchange's public lists of assets, products and futures contracts into unified
 * currency, market and fee records. fetchMarkets asks for spot and contract markets at once and
 * joins the results. Each raw record goes through the parser for its kind, and both market parsers
 * take their shared fields from commonTerms and their limits from rangeOf before buildMarket
 * completes the record. The fee request is the one that addresses an account, so it waits for the
 * account group first.
 */
import type { Currency, Dict, Market, Network, Num, TradingFees } from '../../base/records.ts';
import { AscendexCore } from './core.ts';

/** What the exchange trades, and at what fees. */
export class AscendexMarkets extends AscendexCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.dataOf(await this.v2PublicGetAssets(params)));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'assetCode');
    const code = this.safeCurrencyCode(id);
    const precision = this.safeTickSize(raw, 'nativeScale');
    // The precision belongs to the asset as a whole and is handed down, so every network of one
    // currency reports the same value.
    const networks = this.safeRecords(raw, 'blockChain').map((chain) =>
      this.parseNetwork(chain, code, precision),
    );
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'assetName'),
      precision,
      limits: { withdraw: { min: this.safeNumber(raw, 'minWithdrawalAmt') } },
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  private parseNetwork(raw: Dict, code: string, precision: Num): Network {
    const id = this.safeText(raw, 'chainName');
    return {
      id,
      network: this.networkIdToCode(id, code),
      active: undefined,
      deposit: this.safeBool(raw, 'allowDeposit'),
      withdraw: this.safeBool(raw, 'allowWithdraw'),
      fee: this.safeNumber(raw, 'withdrawFee'),
      precision,
      limits: {
        withdraw: { min: this.safeNumber(raw, 'minWithdrawal') },
        deposit: { min: this.safeNumber(raw, 'minDepositAmt') },
      },
      info: raw,
    };
  }

  override async fetchMarkets(params: Dict = {}) {
    // Both requests get the same params. If either fails, the whole call fails, so a caller does
    // not get half a market list. Spot markets come first in the result.
    return (await Promise.all([this.fetchSpotMarkets(params), this.fetchContractMarkets(params)])).flat();
  }

  /** Two lists tell of them; where both have a field, that of the cash products counts. */
  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    // The order of these two matters: the merge below lets later lists win, so the cash products
    // must stay second.
    const responses = await Promise.all([
      this.v1PublicGetProducts(params),
      this.v1PublicGetCashProducts(params),
    ]);
    // Keying both lists by symbol makes the two records of one product meet in the merge.
    const lists = responses.map((response) => this.indexBy(this.recordsOf(this.dataOf(response)), 'symbol'));
    // Ids with "-PERP" are dropped because perpetuals come from fetchContractMarkets; kept here,
    // they would be listed twice.
    const products = Object.entries(this.deepExtend(...lists)).filter(([id]) => !id.includes('-PERP'));
    return this.parseMarkets(products, ([, raw]) => this.parseSpotMarket(raw));
  }

  private parseSpotMarket(raw: Dict): Market {
    // An underlying of "BTC/USDT" gives BTC and USDT. Without that field the symbol is split
    // instead, and with neither both ids stay undefined.
    const [baseId, quoteId] = this.safeString2(raw, 'underlying', 'symbol')?.split('/') ?? [];
    const tick = this.safeNumber(raw, 'tickSize');
    // Margin needs a literal true, so a missing flag counts as false. A missing status likewise
    // makes the market inactive. The tick size doubles as the lowest price.
    return this.buildMarket({
      ...this.commonTerms(raw),
      baseId,
      quoteId,
      margin: raw.marginTradable === true,
      active: ['Normal', 'InternalTrading'].includes(raw.status) && raw.domain !== 'LeveragedETF',
      precision: { amount: this.safeNumber(raw, 'lotSize'), price: tick },
      limits: { amount: this.rangeOf(raw, 'Qty'), price: { min: tick }, cost: this.rangeOf(raw, 'Notional') },
    });
  }

  async fetchContractMarkets(params: Dict = {}): Promise<Market[]> {
    const contracts = this.dataOf(await this.v2PublicGetFuturesContract(params));
    return this.parseMarkets(contracts, (raw) => this.parseContractMarket(raw));
  }

  private parseContractMarket(raw: Dict): Market {
    const [baseId, quoteId] = this.safeString(raw, 'underlying')?.split('/') ?? [];
    // Quantity and price limits sit in nested filters, while the notional limits are on the
    // contract itself.
    const { lotSizeFilter: lots, priceFilter: prices } = raw;
    return this.buildMarket({
      ...this.commonTerms(raw),
      type: 'swap',
      baseId,
      quoteId,
      settleId: this.safeString(raw, 'settlementAsset'),
      margin: undefined,
      active: raw.status === 'Normal',
      contractSize: this.parseNumber('1'),
      precision: { amount: this.safeNumber(lots, 'lotSize'), price: this.safeNumber(prices, 'tickSize') },
      limits: {
        amount: this.rangeOf(lots, 'Qty'),
        price: this.rangeOf(prices, 'Price'),
        cost: this.rangeOf(raw, 'Notional'),
      },
    });
  }

  private commonTerms(raw: Dict): Dict {
    // One rate serves as both maker and taker fee.
    const fee = this.safeNumber(raw, 'commissionReserveRate');
    return {
      id: this.safeString(raw, 'symbol'),
      taker: fee,
      maker: fee,
      created: this.safeInteger(raw, 'tradingStartTime'),
      info: raw,
    };
  }

  private rangeOf(raw: unknown, name: 'Qty' | 'Price' | 'Notional') {
    // The name completes the field: "Qty" reads minQty and maxQty.
    return { min: this.safeNumber(raw, `min${name}`), max: this.safeNumber(raw, `max${name}`) };
  }

  /** Of spot markets. */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    const response = await this.v1PrivateAccountGroupGetSpotFee({ ...(await this.loadGroup()), ...params });
    const fees = this.recordsOf(this.safeList2(this.dataOf(response), 'fees', 'productFee')).map((raw) => {
      // The rates may be nested under "fee"; otherwise they are read from the record itself.
      const rates = this.safeDict(raw, 'fee', raw);
      return {
        symbol: this.safeSymbol(this.safeString(raw, 'symbol'), undefined, '/'),
        maker: this.safeNumber(rates, 'maker'),
        taker: this.safeNumber(rates, 'taker'),
        percentage: undefined,
        tierBased: undefined,
        info: raw,
      };
    });
    return this.indexBy(fees, 'symbol');
  }
}
