/*
 * Loads the markets and currencies and brings their raw records into the unified form.
 * fetchMarkets asks the spot and the contract interface side by side and joins the two lists, with
 * a parser for each kind of record. Currencies come from a private endpoint, so that call depends
 * on the credentials and gives an empty result where they are absent or lack the permission.
 * networkCodeOf is open to subclasses, so that a network gets the same unified code wherever it is
 * named.
 */
import { AuthenticationError } from '../../base/errors.ts';
import type { Currency, Dict, Market, Network, Str } from '../../base/records.ts';
import { MexcCore } from './core.ts';

/** How a key is refused that works, but not for this endpoint. */
const missingPermission = /\b(700007|70011)\b|permission/i;

/** Spot pairs, perpetual contracts, currencies and their networks. */
export class MexcMarkets extends MexcCore {
  /** Nothing where the key may not ask: the currencies then come from the markets. */
  override async fetchCurrencies(params: Dict = {}) {
    // With `false` the check reports absent credentials by its result and does not throw, so
    // markets can be loaded without a key.
    if (!this.checkRequiredCredentials(false)) return {};
    try {
      return this.parseCurrencies(await this.spotPrivateGetCapitalConfigGetall(params));
    } catch (error) {
      // Both tests must hold. An authentication error with another message, such as one for a
      // wrong key, is thrown on and does not pass for an empty list; so is any other kind of
      // failure.
      if (error instanceof AuthenticationError && missingPermission.test(error.message)) return {};
      throw error;
    }
  }

  /**
   * The unified code is worked out before the networks, because the code of a network is looked up
   * together with that of its currency.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin', '');
    const code = this.safeCurrencyCode(id);
    const networks = this.safeList(raw, 'networkList', []).map((entry) => this.parseNetwork(entry, code));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: 'crypto',
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /**
   * A missing deposit or withdrawal flag counts as closed, while `active` and `precision` stay
   * undefined because nothing is read for them.
   */
  private parseNetwork(raw: Dict, currencyCode: string): Network {
    return {
      id: this.safeString2(raw, 'netWork', 'network'),
      network: this.networkCodeOf(raw, currencyCode),
      active: undefined,
      deposit: this.safeBool(raw, 'depositEnable', false),
      withdraw: this.safeBool(raw, 'withdrawEnable', false),
      fee: this.safeNumber(raw, 'withdrawFee'),
      precision: undefined,
      limits: {
        withdraw: { min: this.safeNumber(raw, 'withdrawMin'), max: this.safeNumber(raw, 'withdrawMax') },
      },
      contract: this.safeString(raw, 'contract'),
      info: raw,
    };
  }

  /** The unified code of the network that a record names. */
  protected networkCodeOf(raw: Dict, currencyCode?: Str): string {
    return this.networkIdToCode(this.safeString2(raw, 'netWork', 'network'), currencyCode);
  }

  override async fetchMarkets(params: Dict = {}) {
    // Both requests get the same parameters. If either fails, Promise.all rejects, so a caller
    // never takes the markets of one interface for the full list.
    const markets = await Promise.all([this.fetchSpotMarkets(params), this.fetchSwapMarkets(params)]);
    return markets.flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.spotPublicGetExchangeInfo(params);
    return this.parseMarkets(response.symbols, (raw) => this.parseSpotMarket(raw));
  }

  /**
   * A pair is active if its status is '1' and spot trading is allowed, too. Two key names mislead:
   * `baseSizePrecision` is read as the smallest amount and `quoteAmountPrecision` as the smallest
   * cost.
   */
  private parseSpotMarket(raw: Dict): Market {
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseAsset'),
      quoteId: this.safeString(raw, 'quoteAsset'),
      margin: this.safeBool(raw, 'isMarginTradingAllowed'),
      active: this.safeString(raw, 'status') === '1' && Boolean(raw.isSpotTradingAllowed),
      taker: this.safeNumber(raw, 'takerCommission'),
      maker: this.safeNumber(raw, 'makerCommission'),
      precision: {
        amount: this.safeTickSize(raw, 'baseAssetPrecision'),
        price: this.safeTickSize(raw, 'quoteAssetPrecision'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'baseSizePrecision') },
        cost: {
          min: this.safeNumber(raw, 'quoteAmountPrecision'),
          max: this.safeNumber(raw, 'maxQuoteAmount'),
        },
      },
      info: raw,
    });
  }

  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.contractPublicGetDetail(params);
    return this.parseMarkets(response.data, (raw) => this.parseSwapMarket(raw));
  }

  /**
   * The settling currency decides the kind: a contract quoted and settled in USDT is linear, one
   * quoted in USD and settled in BTC is inverse. `volUnit` and `priceUnit` are taken as step sizes
   * directly, without the conversion that spot precisions go through. State '0' is the active one.
   */
  private parseSwapMarket(raw: Dict): Market {
    const quoteId = this.safeString(raw, 'quoteCoin');
    const settleId = this.safeString(raw, 'settleCoin');
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCoin'),
      quoteId,
      settleId,
      active: this.safeString(raw, 'state') === '0',
      linear: quoteId === settleId,
      inverse: quoteId !== settleId,
      taker: this.safeNumber(raw, 'takerFeeRate'),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      contractSize: this.safeNumber(raw, 'contractSize'),
      precision: { amount: this.safeNumber(raw, 'volUnit'), price: this.safeNumber(raw, 'priceUnit') },
      limits: {
        leverage: { min: this.safeNumber(raw, 'minLeverage'), max: this.safeNumber(raw, 'maxLeverage') },
        amount: { min: this.safeNumber(raw, 'minVol'), max: this.safeNumber(raw, 'maxVol') },
      },
      info: raw,
    });
  }
}
