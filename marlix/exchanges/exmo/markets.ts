/*
 * Turns the exchange's raw pair, currency and fee answers into unified markets, currencies and fee
 * tables. Markets join the public pair settings with the private margin list, and currencies join
 * the currency list with the payment providers. The fee methods ask the same two pair endpoints
 * again, and load the markets first because their results are keyed by symbol. Margin and public
 * fees carry different field names, so one shared builder takes the names as arguments.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Market, Network, TradingFees } from '../../base/records.ts';
import { ExmoCore } from './core.ts';

/** The exchange counts all amounts to eight places. */
const AMOUNT_STEP = 1e-8;

/** Markets, currencies and trading fees. */
export class ExmoMarkets extends ExmoCore {
  /** Only users are told which pairs trade on margin. */
  override async fetchMarkets(params: Dict = {}) {
    // Both requests run at once, and a failure of either one rejects the whole call. Without
    // credentials the second element is plain undefined, which Promise.all passes through.
    const [settings, margin] = await Promise.all([
      this.publicGetPairSettings(params),
      this.checkRequiredCredentials(false) ? this.privatePostMarginPairList(params) : undefined,
    ]);
    // The index lets the margin record be looked up by the same id that keys the pair settings.
    const marginPairs = this.indexBy(this.safeRecords(margin, 'pairs'), 'name');
    return this.parseMarkets(this.entriesOf(settings), ([id, raw]) =>
      this.parsePair(id, raw, this.safeDict(marginPairs, id)),
    );
  }

  private parsePair(id: string, raw: Dict, marginPair?: Dict): Market {
    // Only the first underscore separates base from quote: "A_B_C" gives base "A" and quote "B_C".
    const [baseId, ...quoteWords] = id.split('_');
    // In the raw record "quantity" is the base amount and "amount" is the cost, so range('amount')
    // reads min_amount and max_amount and fills the cost limits.
    const range = (name: string) => ({
      min: this.safeNumber(raw, `min_${name}`),
      max: this.safeNumber(raw, `max_${name}`),
    });
    // A market has one maximum for spot and margin together, so the larger wins: 100 on spot and
    // 500 on margin give 500. An order below this limit can therefore still be too large for spot.
    const maxAmount = Precise.stringMax(
      this.safeString(raw, 'max_quantity'),
      this.safeString(marginPair, 'max_order_quantity'),
    );
    // The presence of a margin record alone decides `margin`, so it is false for a pair the margin
    // list did not name.
    return this.buildMarket({
      id,
      baseId,
      quoteId: quoteWords.join('_'),
      margin: marginPair !== undefined,
      taker: this.safeFraction(raw, 'commission_taker_percent'),
      maker: this.safeFraction(raw, 'commission_maker_percent'),
      precision: { amount: AMOUNT_STEP, price: this.safeTickSize(raw, 'price_precision') },
      limits: {
        leverage: { max: this.safeNumber(raw, 'leverage') },
        amount: { min: this.safeNumber(raw, 'min_quantity'), max: this.parseNumber(maxAmount) },
        price: range('price'),
        cost: range('amount'),
      },
      info: raw,
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    const [currencies, providers] = await Promise.all([
      this.publicGetCurrencyListExtended(params),
      this.publicGetPaymentsProvidersCryptoList(params),
    ]);
    // parseCurrency receives one raw value, so each currency is wrapped together with the
    // providers listed under its name.
    return this.parseCurrencies(
      this.recordsOf(currencies).map((currency) => ({
        currency,
        providers: this.safeList(providers, this.safeString(currency, 'name', '')),
      })),
    );
  }

  /**
   * A currency with no provider entry at all counts as fiat. An empty provider list is not
   * undefined and still gives crypto.
   */
  override parseCurrency({ currency, providers }: Dict): Currency {
    const id = this.safeString(currency, 'name');
    const code = this.safeCurrencyCode(id);
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(currency, 'description'),
      type: providers === undefined ? 'fiat' : 'crypto',
      precision: AMOUNT_STEP,
      networks: this.networksOf(this.recordsOf(providers), id ?? '', code),
      info: { currency, providers: providers ?? [] },
    });
  }

  /** A provider serves one direction of one network, and is named like "USDT (TRC20)". */
  private networksOf(providers: Dict[], currencyId: string, code: string): Currency['networks'] {
    const networks: Currency['networks'] = {};
    for (const provider of providers) {
      const name = this.safeString(provider, 'name');
      // With currency id "USDT", "USDT (TRC20)" becomes "(TRC20)", then "TRC20)", then "TRC20". A
      // name without these parts is kept whole as the id.
      const id = name?.replace(`${currencyId} `, '').replace('(', '').replace(')', '');
      if (!id) continue;
      const network = this.networkIdToCode(id, code);
      // The deposit and the withdrawal provider of a network meet in one entry, which the first of
      // them creates.
      const entry: Network = (networks[network] ??= this.safeNetwork({ id, network, info: [] }));
      entry.info.push(provider);
      const type = this.safeString(provider, 'type');
      // Other types stay visible in `info` but must not become keys of the entry.
      if (type !== 'deposit' && type !== 'withdraw') continue;
      entry[type] = this.safeBool(provider, 'enabled');
      // A second provider for the same network and direction replaces these limits and the enabled
      // flag.
      entry.limits[type] = { min: this.safeNumber(provider, 'min'), max: this.safeNumber(provider, 'max') };
    }
    return networks;
  }

  /** The parameter `method` chooses: "fetchPrivateTradingFees" tells those of margin, any other value those of spot. */
  override async fetchTradingFees(params: Dict = {}) {
    // These strings are names of methods of this class, called through this[method] below, so
    // renaming a method means changing its string too.
    const sources = ['fetchPrivateTradingFees', 'fetchPublicTradingFees'] as const;
    const [method, query] = this.handleMethodAndParams(params, 'fetchTradingFees', sources, {
      otherwise: 'fetchPublicTradingFees',
    });
    return this[method](query);
  }

  async fetchPrivateTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.privatePostMarginPairList(params);
    const fees = this.safeRecords(response, 'pairs').map((raw) => ({
      symbol: this.safeSymbol(this.safeString(raw, 'name'), undefined, '_'),
      ...this.tradingFeeOf(raw, 'trade_maker_fee', 'trade_taker_fee'),
    }));
    return this.indexBy(fees, 'symbol');
  }

  async fetchPublicTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.publicGetPairSettings(params);
    // Goes through the loaded markets instead of the answer. A market that the answer lacks is
    // read from an empty record, and its `info` is then empty.
    return this.tradingFeesOfMarkets(({ id }) =>
      this.tradingFeeOf(
        this.safeDict(response, id, {}),
        'commission_maker_percent',
        'commission_taker_percent',
      ),
    );
  }

  private tradingFeeOf(raw: Dict, makerKey: string, takerKey: string) {
    return {
      info: raw,
      maker: this.safeFraction(raw, makerKey),
      taker: this.safeFraction(raw, takerKey),
      percentage: true,
      tierBased: true,
    };
  }
}
