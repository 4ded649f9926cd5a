/*
 * Loads the markets, the currencies with their networks, and the fees for deposits and
 * withdrawals. Markets come from one of two versions of the API: the newer way joins pairs and
 * swaps and reads both with one parser, the older one has a reader of its own. Currencies arrive
 * as one entry per chain, so entries are grouped by currency before parsing, and the parse methods
 * for a currency take a list instead of a single record.
 */
import type { Currency, DepositWithdrawFees, Dict, Market, Strings } from '../../base/records.ts';
import { DigifinexCore } from './core.ts';

/** Pairs and swaps; currencies, which the exchange lists once for each chain. */
export class DigifinexMarkets extends DigifinexCore {
  override async fetchMarkets(params: Dict = {}) {
    // The version is an option, with the second as default; a value other than "fetch_markets_v2"
    // leads to the first, which has no swaps.
    const method = this.safeString(this.options.fetchMarkets, 'method', 'fetch_markets_v2');
    return method === 'fetch_markets_v2' ? this.fetchMarketsV2(params) : this.fetchMarketsV1(params);
  }

  /** With a margin mode, the pairs are those that trade on margin. */
  async fetchMarketsV2(params: Dict = {}): Promise<Market[]> {
    // The option "isolated" is meant for the leverage of swaps: it is no reason to refuse here.
    const [marginMode, { margin, ...query }] = this.handleOptionAndParams(
      params,
      'fetchMarketsV2',
      'marginMode',
    );
    // Any one of the three is enough. `margin` was taken out of `query` above, so it is not sent
    // to the exchange.
    const isMargin = marginMode === 'cross' || margin === true || this.options.defaultType === 'margin';
    // The two lists are asked for at the same time; if either request fails, the whole call fails
    // and no partial list is returned.
    const [pairs, swaps] = await Promise.all([
      isMargin ? this.publicSpotGetMarginSymbols(query) : this.publicSpotGetTradesSymbols(query),
      this.publicSwapGetPublicInstruments(query),
    ]);
    const markets = this.parseMarkets([...this.listOf(pairs, 'symbol_list'), ...this.listOf(swaps)]);
    // Where margin was not asked for, the flag is undefined and not false: it is left open whether
    // a pair can be traded on margin.
    for (const market of markets) market.margin = isMargin || undefined;
    return markets;
  }

  override parseMarket(raw: Dict): Market {
    // Only swaps have a currency of settlement, so its presence decides between a swap and a pair.
    const settleId = this.safeText(raw, 'clear_currency');
    const isInverse = this.safeBool(raw, 'is_inverse');
    // A market is inactive only if its flag reads "false" or "0"; one without either flag counts
    // as active. For swaps, `linear` and `inverse` are opposites taken from one flag.
    return this.buildMarket({
      id: this.safeString2(raw, 'symbol', 'instrument_id'),
      baseId: this.safeString2(raw, 'base_asset', 'base_currency'),
      quoteId: this.safeString2(raw, 'quote_asset', 'quote_currency'),
      ...(settleId
        ? { settleId, linear: !isInverse, inverse: isInverse }
        : { type: this.options.defaultType === 'margin' ? 'margin' : 'spot' }),
      active: !['false', '0'].includes(this.safeString2(raw, 'is_trading', 'is_allow', '')),
      contractSize: this.safeNumber(raw, 'contract_value'),
      precision: {
        amount: this.safeTickSize(raw, 'amount_precision'),
        price: this.safeTickSize(raw, 'price_precision'),
      },
      limits: {
        amount: { min: this.safeNumber2(raw, 'minimum_amount', 'min_order_amount') },
        price: { min: this.safeNumber(raw, 'tick_size') },
        cost: { min: this.safeNumber(raw, 'minimum_value') },
      },
      info: raw,
    });
  }

  /** A flag may come as a boolean or as a number. */
  protected isTrue(raw: Dict, key: string): boolean {
    // Read as text, true becomes "true" and 1 becomes "1"; a missing flag gives false.
    return ['true', '1'].includes(this.safeString(raw, key, ''));
  }

  /** Spot pairs only. */
  async fetchMarketsV1(params: Dict = {}): Promise<Market[]> {
    return this.parseMarkets(this.listOf(await this.publicSpotGetMarkets(params)), (raw) => {
      const id = this.safeString(raw, 'market');
      // The id is the only source of the two currencies: "btc_usdt" gives "btc" and "usdt".
      const [baseId, quoteId] = id?.split('_') ?? [];
      // In this version `min_volume` is the least amount in the base currency, while `min_amount`
      // limits the cost.
      return this.buildMarket({
        id,
        baseId,
        quoteId,
        margin: undefined,
        precision: {
          amount: this.safeTickSize(raw, 'volume_precision'),
          price: this.safeTickSize(raw, 'price_precision'),
        },
        limits: {
          amount: { min: this.safeNumber(raw, 'min_volume') },
          cost: { min: this.safeNumber(raw, 'min_amount') },
        },
        info: raw,
      });
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(
      this.groupBy(this.listOf(await this.publicSpotGetCurrencies(params)), 'currency'),
    );
  }

  /** Reads the entries of one currency. */
  override parseCurrency(entries: Dict[]): Currency {
    // The entries were grouped by this very field, so the first one speaks for the whole group.
    const id = this.safeString(entries[0], 'currency');
    const code = this.safeCurrencyCode(id);
    const chains = entries.map((raw) => {
      // A currency without a chain uses its own id as the network, so that it still has an entry
      // under `networks`.
      const networkId = this.safeString2(raw, 'chain', 'currency');
      return {
        id: networkId,
        network: this.networkIdToCode(networkId, code),
        deposit: this.safeInteger(raw, 'deposit_status') === 1,
        withdraw: this.safeInteger(raw, 'withdraw_status') === 1,
        fee: this.safeNumber(raw, 'min_withdraw_fee'),
        limits: {
          withdraw: { min: this.safeNumber(raw, 'min_withdraw_amount') },
          deposit: { min: this.safeNumber(raw, 'min_deposit_amount') },
        },
        info: raw,
      };
    });
    return this.safeCurrencyStructure({ id, code, networks: this.indexBy(chains, 'network'), info: entries });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees(this.listOf(await this.publicSpotGetCurrencies(params)), codes);
  }

  /**
   * Grouping comes before the inherited method, so that parseDepositWithdrawFee receives the
   * chains of a currency together.
   */
  override parseDepositWithdrawFees(entries: Dict[], codes?: Strings): DepositWithdrawFees {
    return super.parseDepositWithdrawFees(this.groupBy(entries, 'currency'), this.marketCodes(codes));
  }

  /** Reads the entries of one currency; one without a chain tells the currency's own fee. */
  override parseDepositWithdrawFee(entries: Dict[], currency?: Currency) {
    const chains = entries.map((raw) => {
      const network = this.networkIdToCode(this.safeString(raw, 'chain'), currency?.code);
      const fee = this.safeNumber(raw, 'min_withdraw_fee');
      // `percentage` is false because the fee is a fixed amount, and undefined when no fee is
      // told; a fee of zero still counts as told. An entry without a chain has no network and
      // becomes the default.
      return { network, fee, percentage: fee === undefined ? undefined : false, isDefault: !network };
    });
    return this.assignDefaultDepositWithdrawFees(this.feesOfChains(entries, chains), currency);
  }
}
