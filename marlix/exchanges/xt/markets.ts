/*
 * Loads currencies, markets and the server time from public endpoints and turns the raw records
 * into the library's common shapes. Currencies are joined from two lists that are requested
 * together and matched by lower-cased id. Markets come from a spot, a linear and an inverse list,
 * and a single parser reads records from all three. It tells spot from contracts by whether
 * `underlyingType` is present. Results are returned to the caller, and nothing is stored here.
 */
import type { Currency, Dict, Market } from '../../base/records.ts';
import { XtCore } from './core.ts';

/** What the exchange trades. */
export class XtMarkets extends XtCore {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(this.resultOf(await this.publicSpotGetTime(params)), 'serverTime');
  }

  /**
   * Both requests get the same parameters, and if either fails the whole call rejects. Where two
   * chain records share an id after lower-casing, the later one wins.
   */
  override async fetchCurrencies(params: Dict = {}) {
    const [chains, currencies] = await Promise.all([
      this.publicSpotGetWalletSupportCurrency(params),
      this.publicSpotGetCurrencies(params),
    ]);
    // The two lists may write one id in different letter case.
    const chainsById = Object.fromEntries(
      this.recordsOf(this.resultOf(chains)).map((raw) => [this.safeStringLower(raw, 'currency'), raw]),
    );
    // The result may be the list itself or a record that holds the list under `currencies`, so
    // both shapes are accepted.
    const listed = this.resultOf(currencies);
    const records = this.recordsOf(Array.isArray(listed) ? listed : listed?.currencies).map((raw) =>
      this.parseCurrency(raw, this.safeDict(chainsById, this.safeStringLower(raw, 'currency', ''))),
    );
    return this.indexBy(records, 'code');
  }

  /** The chains of a currency stand in a list of their own. */
  override parseCurrency(raw: Dict, chains?: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    const code = this.safeCurrencyCode(id);
    // The spread has to come first: `active: undefined` after it replaces whatever value
    // `safeNetwork` may have put there. Deposits and withdrawals keep their separate flags.
    const networks = this.safeRecords(chains, 'supportChains').map((chain) => ({
      ...this.safeNetwork({
        id: this.safeString(chain, 'chain'),
        network: this.networkIdToCode(this.safeString(chain, 'chain'), code),
        deposit: this.safeBool(chain, 'depositEnabled'),
        withdraw: this.safeBool(chain, 'withdrawEnabled'),
        fee: this.safeNumber(chain, 'withdrawFeeAmount'),
        limits: { withdraw: { min: this.safeNumber(chain, 'withdrawMinAmount') } },
        info: chain,
      }),
      active: undefined,
    }));
    // The two status fields are compared as the string "1", so any other value, or a missing one,
    // reads as false. Likewise any type but "FT" becomes "other".
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'fullName'),
      type: this.safeString(raw, 'type') === 'FT' ? 'crypto' : 'other',
      precision: this.safeTickSize(raw, 'maxPrecision'),
      deposit: this.safeString(raw, 'depositStatus') === '1',
      withdraw: this.safeString(raw, 'withdrawStatus') === '1',
      networks: this.indexBy(networks, 'network'),
      limits: { amount: { min: undefined, max: undefined } },
      info: raw,
    });
  }

  /**
   * The parameters reach all three market requests, and one failure rejects the lot. Spot markets
   * stand first in the joined list.
   */
  override async fetchMarkets(params: Dict = {}) {
    return (
      await Promise.all([this.fetchSpotMarkets(params), this.fetchSwapAndFutureMarkets(params)])
    ).flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    return this.parseMarkets(
      this.safeRecords(this.resultOf(await this.publicSpotGetSymbol(params)), 'symbols'),
    );
  }

  /**
   * `Promise.all` keeps the order of its inputs, so linear markets come before inverse ones
   * whichever answer arrives first.
   */
  async fetchSwapAndFutureMarkets(params: Dict = {}): Promise<Market[]> {
    const responses = await Promise.all([
      this.publicLinearGetFutureMarketV1PublicSymbolList(params),
      this.publicInverseGetFutureMarketV1PublicSymbolList(params),
    ]);
    return responses.flatMap((response) => this.parseMarkets(this.resultOf(response)));
  }

  /**
   * Where records name a field in two ways, both keys are tried in turn, which lets the shared
   * `terms` serve both branches below.
   */
  override parseMarket(raw: Dict): Market {
    const baseId = this.safeString2(raw, 'baseCurrency', 'baseCoin');
    const quoteId = this.safeString2(raw, 'quoteCurrency', 'quoteCoin');
    const underlying = this.safeText(raw, 'underlyingType');
    // Turns the list of filters into a lookup by filter name, so that `filters.QUANTITY` is a
    // record, or undefined when the market has no such filter.
    const filters = this.indexBy(this.safeRecords(raw, 'filters'), 'filter');
    const rangeOf = (record: unknown, minKey = 'min', maxKey = 'max') => ({
      min: this.safeNumber(record, minKey),
      max: this.safeNumber(record, maxKey),
    });
    const amount = rangeOf(filters.QUANTITY);
    // Precision prefers an explicit step and falls back on a number of digits. A zero
    // `minStepPrice` counts as absent and lets `pricePrecision` decide.
    const terms = {
      id: this.safeString(raw, 'symbol'),
      baseId,
      quoteId,
      margin: undefined,
      taker: this.safeNumber2(raw, 'takerFee', 'takerFeeRate'),
      maker: this.safeNumber2(raw, 'makerFee', 'makerFeeRate'),
      contractSize: this.safeNumber(raw, 'contractSize'),
      precision: {
        price: this.safeNumberOmitZero(raw, 'minStepPrice') ?? this.safeTickSize(raw, 'pricePrecision'),
        amount: this.safeNumber(filters.QUANTITY, 'tickSize') ?? this.safeTickSize(raw, 'quantityPrecision'),
        base: this.safeTickSize(raw, 'baseCoinPrecision'),
        quote: this.safeTickSize(raw, 'quoteCoinPrecision'),
      },
      info: raw,
    };
    // Without `underlyingType` the record is a spot market. It is active only if all three
    // conditions hold, and a missing flag makes it inactive because the comparison is with `true`
    // itself.
    if (underlying === undefined) {
      return this.buildMarket({
        ...terms,
        active: raw.state === 'ONLINE' && raw.tradingEnabled === true && raw.openapiEnabled === true,
        limits: {
          leverage: { min: 1 },
          amount,
          price: rangeOf(filters.PRICE),
          cost: { min: this.safeNumber(filters.QUOTE_QTY, 'min') },
        },
      });
    }
    const isSwap = this.safeString(raw, 'productType') === 'perpetual';
    // Swaps have a date of delivery too.
    const expiry = this.safeInteger(raw, 'deliveryDate');
    // The settlement currency follows `underlyingType`: for base BTC and quote USDT, U_BASED
    // settles in USDT and COIN_BASED in BTC. In the limits, `minQty` replaces the minimum of the
    // QUANTITY filter, while the maximum of that filter stays.
    return this.buildMarket({
      ...terms,
      // Without its date a future would take the place of the swap.
      ...(!isSwap && !expiry && { symbol: undefined }),
      type: isSwap ? 'swap' : 'future',
      settleId: this.safeString({ U_BASED: quoteId, COIN_BASED: baseId }, underlying),
      expiry,
      active: this.safeBool(raw, 'isOpenApi', false),
      limits: {
        leverage: { min: 1 },
        amount: { ...amount, min: this.safeNumber(raw, 'minQty') },
        price: rangeOf(raw, 'minPrice', 'maxPrice'),
        cost: rangeOf(raw, 'minNotional', 'maxNotional'),
      },
    });
  }
}
