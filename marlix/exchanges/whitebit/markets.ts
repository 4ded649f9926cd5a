/*
 * Turns the exchange's public lists of markets and assets into the shared market and currency
 * records, and answers for limits and fees from them. Each fetch method hands raw entries to its
 * parser, which reads one entry at a time and keeps it as `info`. Trading limits come from the
 * loaded markets alone. Trading fees join both sources: the loaded markets give the base id, and a
 * new request for the assets gives the fees stored under that id.
 */
import type { Currency, Dict, Market, MinMax, Strings } from '../../base/records.ts';
import { WhitebitCore } from './core.ts';

/** Contracts on crypto, and on shares and the like. */
const typesOfFutures = ['futures', 'tradfiFutures'];

/** Currencies and markets, with their limits and trading fees. */
export class WhitebitMarkets extends WhitebitCore {
  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.v4PublicGetMarkets());
  }

  override parseMarket(raw: Dict): Market {
    const money = this.safeString(raw, 'money');
    // A contract names "PERP" where a spot market names its money, so it is quoted, and below also
    // settled, in USDT. A `money` of "EUR" passes through unchanged.
    const quoteId = money === 'PERP' ? 'USDT' : money;
    // A type outside the list, or none, makes the market a spot one: it then gets `margin` in
    // place of `settleId` and `contractSize`.
    const isSwap = typesOfFutures.includes(raw.type);
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      baseId: this.safeString(raw, 'stock'),
      quoteId,
      // The amounts of a swap are in its base currency.
      ...(isSwap ? { settleId: quoteId, contractSize: 1 } : { margin: this.safeBool(raw, 'isCollateral') }),
      active: this.safeBool(raw, 'tradesEnabled'),
      taker: this.safeFraction(raw, 'takerFee'),
      maker: this.safeFraction(raw, 'makerFee'),
      // Steps may be coarser than the decimals tell. Sums of money know none.
      precision: {
        amount: this.safeNumberOmitZero(raw, 'stepSize') ?? this.safeTickSize(raw, 'stockPrec'),
        price: this.safeNumberOmitZero(raw, 'tickSize') ?? this.safeTickSize(raw, 'moneyPrec'),
        cost: this.safeTickSize(raw, 'moneyPrec'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'minAmount') },
        cost: this.rangeOf(raw, 'minTotal', 'maxTotal'),
      },
      info: raw,
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    // Entries that are not records are dropped here, because the parser reads fields from each
    // one.
    const assets = this.entriesOf(await this.v4PublicGetAssets(params)).filter(([, raw]) =>
      this.isDictionary(raw),
    );
    // An asset's id is only its key in the answer, so it is copied into the record as `_coin_id`.
    // `parseCurrency` depends on that field and gets no id without it.
    return this.parseCurrencies(assets.map(([id, raw]) => ({ ...raw, _coin_id: id })));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, '_coin_id');
    const code = this.safeCurrencyCode(id);
    const deposits = this.itemsOf(this.safeList(raw.networks, 'deposits'));
    const withdraws = this.itemsOf(this.safeList(raw.networks, 'withdraws'));
    const limitsOf = (kind: string, networkId: string) =>
      this.safeDict(this.safeDict(raw.limits, kind), networkId);
    // A network open both ways is listed twice here, but `indexBy` below folds the two equal
    // records into one. With deposits [A, B] and withdraws [B], the list is A, B, B: A gets
    // deposit true and withdraw false, B gets true for both, and the index has two entries.
    const networks = [...deposits, ...withdraws]
      .filter((networkId) => typeof networkId === 'string')
      .map((networkId) =>
        this.safeNetwork({
          id: networkId,
          network: this.networkIdToCode(networkId, code),
          deposit: deposits.includes(networkId),
          withdraw: withdraws.includes(networkId),
          limits: { deposit: limitsOf('deposit', networkId), withdraw: limitsOf('withdraw', networkId) },
        }),
      );
    // The mere presence of the key `providers` makes a currency fiat, whatever its value.
    return this.safeCurrencyStructure({
      id,
      code,
      type: 'providers' in raw ? 'fiat' : 'crypto',
      deposit: this.safeBool(raw, 'can_deposit'),
      withdraw: this.safeBool(raw, 'can_withdraw'),
      precision: this.safeTickSize(raw, 'currency_precision'),
      limits: {
        withdraw: this.fundingRangeOf(raw, 'withdraw'),
        deposit: this.fundingRangeOf(raw, 'deposit'),
      },
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /** A largest amount of 0 is none. */
  private fundingRangeOf(raw: Dict, kind: string): MinMax {
    // Only the maximum drops a zero: a minimum of 0 is a real bound and stays.
    return { min: this.safeNumber(raw, `min_${kind}`), max: this.safeNumberOmitZero(raw, `max_${kind}`) };
  }

  /**
   * With the default keys it reads ranges that are already in the shared form, as
   * `fetchTradingLimits` does. `parseMarket` passes the exchange's own key names instead.
   */
  protected rangeOf(raw: unknown, minKey = 'min', maxKey = 'max'): MinMax {
    return { min: this.safeNumber(raw, minKey), max: this.safeNumber(raw, maxKey) };
  }

  /** From the loaded markets, without a request. */
  override async fetchTradingLimits(symbols?: Strings, params: Dict = {}) {
    const markets = this.filterByArray<Market>(await this.loadMarkets(), 'symbol', symbols);
    const records: { [symbol: string]: Dict } = {};
    for (const [symbol, market] of Object.entries(markets)) {
      const { amount, price, cost } = market.limits;
      const limits = { amount: this.rangeOf(amount), price: this.rangeOf(price), cost: this.rangeOf(cost) };
      // One known bound in any of the three ranges is enough. A minimum of 0 counts, since `??`
      // passes over only null and undefined, and a maximum counts where there is no minimum.
      // Markets without any bound are left out of the result.
      const hasAny = Object.values(limits).some(({ min, max }) => (min ?? max) !== undefined);
      if (hasAny) records[symbol] = { info: market, limits };
    }
    return records;
  }

  /** The exchange sets its fees by base currency. */
  override async fetchTradingFees(params: Dict = {}) {
    // The markets must be loaded first, as their `baseId` is the key into the answer. Two markets
    // with the same base therefore get the same fees.
    await this.loadMarkets();
    const response = await this.v4PublicGetAssets(params);
    return this.tradingFeesOfMarkets(({ baseId }) => {
      // A base that the answer lacks still gets a record, with an empty `info` and no fees.
      const raw = this.safeDict(response, baseId, {});
      return {
        info: raw,
        maker: this.safeFraction(raw, 'maker_fee'),
        taker: this.safeFraction(raw, 'taker_fee'),
        percentage: true,
        tierBased: false,
      };
    });
  }
}
