/*
 * Turns the exchange's raw answers into unified markets, currencies and fees. The two public lists
 * arrive keyed by id, so `entriesOf` splits them into pairs, and the id travels with its record
 * into the parser: as an argument for a symbol, as the field `_coin_id` for a currency. The fee
 * calls load the markets first, because the type of a market decides which endpoint is asked. That
 * endpoint's name is put together from a section word when the call is made.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Market, Network, TradingFee, TradingFees } from '../../base/records.ts';
import { HitbtcCore } from './core.ts';

/**
 * The keys are market types and the values complete an endpoint's name: `swap` gives
 * `privateGetFuturesFeeSymbol`. A type without a key here, such as `future`, is refused by
 * `feeSectionOf`.
 */
const feeSections = { spot: 'Spot', swap: 'Futures' } as const;

/** Markets, currencies and trading fees. The exchange lists the first two as dictionaries by id. */
export class HitbtcMarkets extends HitbtcCore {
  override async fetchMarkets(params: Dict = {}) {
    const entries = this.entriesOf(await this.publicGetPublicSymbol(params)).filter(
      ([id]) => !id.endsWith('_BQX'),
    );
    const markets = this.parseMarkets(entries, ([id, raw]) => this.parseMarketOf(id, raw));
    return this.withoutSpotLookalikes(markets, ({ spot, contract }) => spot || contract);
  }

  private parseMarketOf(id: string, raw: Dict): Market {
    // The raw type `futures` covers perpetual and dated contracts alike. Only the expiry, read
    // next, tells them apart.
    const isContract = raw.type === 'futures';
    // The expiry may come as a number or as a date in text. The number is tried first, and the
    // text is parsed only when there is none.
    const expiry = this.safeInteger(raw, 'expiry') ?? this.parse8601(raw.expiry);
    const feeCurrencyId = this.safeText(raw, 'fee_currency');
    const lot = this.safeString(raw, 'quantity_increment');
    const tick = this.safeString(raw, 'tick_size');
    // A contract first goes in as a swap; for spot the spread adds nothing. The least cost is the
    // smallest amount at the smallest price, multiplied as text to keep it exact: a lot of 0.001
    // and a tick of 0.01 give 0.00001.
    const market = this.buildMarket({
      id,
      baseId: this.safeString2(raw, 'base_currency', 'underlying'),
      quoteId: this.safeString(raw, 'quote_currency'),
      ...(isContract && { type: 'swap', settleId: feeCurrencyId, contractSize: 1 }),
      spot: raw.type === 'spot',
      margin: raw.type === 'spot' && this.safeBool(raw, 'margin_trading', false),
      active: true,
      feeCurrency: this.safeCurrencyCode(feeCurrencyId),
      taker: this.safeNumber(raw, 'take_rate'),
      maker: this.safeNumber(raw, 'make_rate'),
      precision: { amount: this.parseNumber(lot), price: this.parseNumber(tick) },
      limits: {
        leverage: { min: 1, max: this.safeNumber(raw, 'max_initial_leverage', 1) },
        amount: { min: this.parseNumber(lot) },
        price: { min: this.parseNumber(tick) },
        cost: { min: this.parseNumber(Precise.stringMul(lot, tick)) },
      },
      info: raw,
    });
    if (!isContract) return market;
    market.inverse = !market.linear;
    // Without an expiry the contract stays a swap. Without a symbol there is nothing to which the
    // expiry could be appended.
    if (expiry === undefined || !market.symbol) return market;
    // The symbol ends in the expiry in milliseconds.
    return {
      ...market,
      symbol: `${market.symbol}-${expiry}`,
      type: 'future',
      swap: false,
      future: true,
      expiry,
    };
  }

  override async fetchCurrencies(params: Dict = {}) {
    const entries = this.entriesOf(await this.publicGetPublicCurrency(params));
    // `parseCurrency` gets one record and no key, so the id has to be written into the record
    // before the list is handed on.
    return this.parseCurrencies(entries.map(([id, raw]) => ({ ...raw, _coin_id: id })));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, '_coin_id');
    const code = this.safeCurrencyCode(id);
    const networks = this.safeRecords(raw, 'networks').map((network) => this.parseNetwork(network, code));
    // `active` is the opposite of `delisted`, so a currency that does not mention it counts as
    // active.
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'full_name'),
      precision: this.safeNumber(raw, 'precision_transfer'),
      active: !this.safeBool(raw, 'delisted'),
      deposit: this.safeBool(raw, 'payin_enabled'),
      withdraw: this.safeBool(raw, 'payout_enabled'),
      networks: this.indexBy(networks, 'network'),
      limits: { amount: { min: undefined, max: undefined } },
      info: raw,
    });
  }

  private parseNetwork(raw: Dict, code: string): Network {
    const id = this.safeString2(raw, 'protocol', 'network');
    // The currency's own code stands in when the network id has no unified code.
    return {
      id,
      network: this.networkIdToCode(id, code)?.toUpperCase() ?? code,
      fee: this.safeNumber(raw, 'payout_fee'),
      deposit: this.safeBool(raw, 'payin_enabled'),
      withdraw: this.safeBool(raw, 'payout_enabled'),
      precision: this.safeNumber(raw, 'precision_payout'),
      limits: { withdraw: { min: undefined, max: undefined } },
      info: raw,
    };
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const section = this.feeSectionOf('fetchTradingFee', market.type);
    const response = await this[`privateGet${section}FeeSymbol`]({ symbol: market.id, ...params });
    return this.parseTradingFee(response, market);
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchTradingFees', undefined, params);
    const response = await this[`privateGet${this.feeSectionOf('fetchTradingFees', type)}Fee`](query);
    // The records are parsed without a market here, so each one must name its own symbol, which
    // then becomes its key in the result.
    return this.indexBy(
      this.parseEach(response, (raw) => this.parseTradingFee(raw)),
      'symbol',
    );
  }

  private feeSectionOf(methodName: string, type: string) {
    // Only own keys count, so an inherited name such as `toString` does not pass. This check is
    // also what makes the cast below hold.
    if (!Object.hasOwn(feeSections, type)) throw this.unsupportedType(methodName);
    return feeSections[type as keyof typeof feeSections];
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      taker: this.safeNumber(raw, 'take_rate'),
      maker: this.safeNumber(raw, 'make_rate'),
    };
  }
}
