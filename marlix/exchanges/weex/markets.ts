/*
 * Loads the coins with their networks, and the markets of both hosts, and builds the unified
 * structures that the other calls look up. Spot and contract markets pass through one parser,
 * which tells them apart by the margin coin and reads the field names of either. The fees of the
 * matching table fill in where a market states no rates.
 */
import type { Currency, Dict, Market } from '../../base/records.ts';
import { WeexCore } from './core.ts';

/** Currencies and markets. */
export class WeexMarkets extends WeexCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetApiV3Coins(params));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    // `isDefault` is added outside safeNetwork(), after its result is spread, so it does not
    // depend on that helper to keep the field.
    const networks = this.safeRecords(raw, 'networkList').map((chain) => ({
      ...this.safeNetwork({
        id: chain.network,
        network: this.networkIdToCode(this.safeString(chain, 'network'), code),
        deposit: chain.depositEnable,
        withdraw: chain.withdrawEnable,
        fee: chain.withdrawFee,
        precision: chain.withdrawIntegerMultiple,
        limits: { withdraw: { min: chain.withdrawMin }, deposit: { min: chain.depositDust } },
        info: chain,
      }),
      isDefault: this.safeBool(chain, 'isDefault', false),
    }));
    // A coin without networks is marked as closed for deposits and withdrawals. With networks the
    // condition is `false`, and spreading it adds nothing.
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: 'crypto',
      ...(networks.length === 0 && { deposit: false, withdraw: false }),
      limits: { amount: { min: undefined, max: undefined } },
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // Both hosts are asked at once with the same parameters. If either request fails the whole
    // call fails, so a half-filled market list is not returned.
    const responses = await Promise.all([
      this.publicGetApiV3ExchangeInfo(params),
      this.contractGetCapiV3MarketExchangeInfo(params),
    ]);
    // Spot markets come first in the joined list, then contracts, whatever order the answers
    // arrive in.
    return this.parseMarkets(responses.flatMap((response) => this.safeRecords(response, 'symbols')));
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    // A margin coin marks a contract. The fee table, the contract size and the active flag below
    // all hang on it.
    const settleId = this.safeText(raw, 'marginAsset');
    // Where a step size is given, it is the amount precision itself and `tickSize` that of the
    // price. Without one, both are derived from the precision fields.
    const step = this.safeNumber(raw, 'stepSize');
    // Renaming a key of the exported fees would break this lookup, which knows "contract" and
    // "spot".
    const { feeSide, percentage, tierBased, tiers, taker, maker } = this.fees[settleId ? 'contract' : 'spot'];
    // A contract counts as active without a look at the record, while a spot market follows
    // `enableTrade`. The rates of the fee table are fallbacks for those that the record lacks.
    const market = this.buildMarket({
      id,
      lowercaseId: id?.toLowerCase(),
      numericId: this.safeInteger(raw, 'contractId'),
      baseId: this.safeString(raw, 'baseAsset'),
      quoteId: this.safeString(raw, 'quoteAsset'),
      settleId,
      active: settleId ? true : this.safeBool(raw, 'enableTrade'),
      // Amounts count coins, whatever the value that the exchange gives a contract.
      contractSize: settleId ? 1 : undefined,
      taker: this.safeNumber(raw, 'takerFeeRate', taker),
      maker: this.safeNumber(raw, 'makerFeeRate', maker),
      feeSide,
      percentage,
      tierBased,
      tiers,
      precision:
        step === undefined
          ? {
              amount: this.safeTickSize(raw, 'quantityPrecision'),
              price: this.safeTickSize(raw, 'pricePrecision'),
            }
          : { amount: step, price: this.safeNumber(raw, 'tickSize') },
      limits: {
        leverage: { min: this.safeNumber(raw, 'minLeverage'), max: this.safeNumber(raw, 'maxLeverage') },
        amount: {
          min: this.safeNumber2(raw, 'minTradeAmount', 'minOrderSize'),
          max: this.safeNumber2(raw, 'maxTradeAmount', 'maxOrderSize'),
        },
      },
      info: raw,
    });
    // A contract that is settled in a third currency is of neither kind.
    return market.linear || market.inverse ? market : { ...market, linear: undefined, inverse: undefined };
  }
}
