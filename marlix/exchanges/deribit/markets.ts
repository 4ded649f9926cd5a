/*
 * Loads currencies, fees and instruments and describes them as unified currencies and markets.
 * `fetchMarkets` asks for all instruments at once or currency by currency, and passes each row to
 * `parseMarket`, which works out type, settlement and steps. The price rounding later reads the
 * raw row that was kept in the market's `info`. An option that has expired is built from its
 * symbol or id alone, in the same form.
 */
import { BadSymbol } from '../../base/errors.ts';
import { ROUND } from '../../base/precision.ts';
import type { Currency, Dict, Market, Str, Strings } from '../../base/records.ts';
import { DeribitCore, optionName } from './core.ts';

/** Spot pairs, swaps, futures, options and combos of them; and currencies. */
export class DeribitMarkets extends DeribitCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.resultOf(await this.publicGetGetCurrencies(params)));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      name: this.safeString(raw, 'currency_long'),
      type: 'crypto',
      fee: this.safeNumber(raw, 'withdrawal_fee'),
      limits: { amount: { min: undefined, max: undefined } },
      info: raw,
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetGetCurrencies(params);
    return this.parseDepositWithdrawFees(this.recordsOf(this.resultOf(response)), codes, 'currency');
  }

  /**
   * Keeps the general fee record and replaces its `withdraw` part. The fee is an amount of the
   * currency itself, not a share of what is withdrawn.
   */
  override parseDepositWithdrawFee(raw: Dict, currency?: Currency) {
    const withdraw = { fee: this.safeNumber(raw, 'withdrawal_fee'), percentage: false };
    return { ...this.depositWithdrawFee(raw), withdraw };
  }

  override async fetchMarkets(params: Dict = {}) {
    const [isAtOnce, query] = this.handleOptionAndParams(params, 'fetchMarkets', 'fetchAllMarkets', true);
    // The made-up entry "any" lets the loop below run once, with a single request. Otherwise the
    // loop makes one request for each currency that the exchange lists.
    const currencies = isAtOnce
      ? [{ currency: 'any' }]
      : this.resultOf(await this.publicGetGetCurrencies(query));
    // Asked currency by currency, the same market can come up more than once. The first one is
    // kept, and the map preserves the order of arrival.
    const bySymbol = new Map<string, Market>();
    for (const { currency } of this.recordsOf(currencies)) {
      const response = await this.publicGetGetInstruments({ currency, ...query });
      for (const market of this.parseMarkets(this.resultOf(response))) {
        if (!bySymbol.has(market.symbol)) bySymbol.set(market.symbol, market);
      }
    }
    return [...bySymbol.values()];
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'instrument_name');
    // The default is an empty text, so that `includes` below also works on a row without a kind.
    const kind = this.safeString(raw, 'kind', '');
    const isSpot = kind === 'spot';
    const isSwap = this.safeString(raw, 'settlement_period') === 'perpetual';
    // A perpetual may be of kind "future" as well, so the swap has to be ruled out first.
    // `includes` rather than equality lets a combo such as "future_combo" count as a future.
    const isFuture = !isSwap && kind.includes('future');
    const isOption = kind.includes('option');
    const isCombo = kind.includes('combo');
    const quoteId = this.safeString(raw, 'counter_currency');
    const settleId = this.safeString(raw, 'settlement_currency');
    const step = this.safeNumber(raw, 'min_trade_amount');
    const tick = this.safeNumber(raw, 'tick_size');
    // The order of the spreads matters: a combo first gets `inverse` like any contract, and then
    // loses it again and takes its id as symbol. For the rest, settlement in another currency than
    // the quote makes a contract inverse: quoted in USD and settled in BTC is inverse, USDC in
    // both places is not.
    return this.buildMarket({
      id,
      baseId: this.safeString(raw, 'base_currency'),
      quoteId,
      settleId,
      type: isFuture ? 'future' : isOption ? 'option' : isSpot ? 'spot' : 'swap',
      swap: isSwap,
      ...(!isSpot && {
        inverse: this.safeCurrencyCode(settleId) !== this.safeCurrencyCode(quoteId),
        // Amounts are in money or coins, whatever `contract_size` says.
        contractSize: 1,
      }),
      ...(isCombo && { symbol: id, linear: undefined, inverse: undefined }),
      ...(isOption &&
        !isCombo && {
          strike: this.safeNumber(raw, 'strike'),
          optionType: this.safeText(raw, 'option_type'),
        }),
      active: this.safeBool(raw, 'is_active'),
      taker: this.safeNumber(raw, 'taker_commission'),
      maker: this.safeNumber(raw, 'maker_commission'),
      expiry: this.safeInteger(raw, 'expiration_timestamp'),
      precision: { amount: step, price: tick },
      limits: { amount: { min: step }, price: { min: tick } },
      created: this.safeInteger(raw, 'creation_timestamp'),
      info: raw,
    });
  }

  /** Options have wider steps from certain prices on. */
  override priceToPrecision(symbol: string, price: string | number): string;
  override priceToPrecision(symbol: string, price?: string | number): Str;
  override priceToPrecision(symbol: string, price?: string | number): Str {
    const steps = this.safeRecords(this.market(symbol).info, 'tick_size_steps');
    // Sorted from the highest threshold down, the first one reached is the one that applies. With
    // a step of 0.0005 from 0.005 on, 0.0123 becomes 0.0125, while 0.004 keeps the market's
    // ordinary step. `toSorted` makes a copy, so the market's own list stays in its order.
    const reached = steps
      .toSorted((a, b) => b.above_price - a.above_price)
      .find(({ above_price }) => Number(price) >= above_price);
    // A missing, empty or zero price goes the ordinary way too.
    if (!price || !reached) return super.priceToPrecision(symbol, price);
    return this.decimalToPrecision(
      price,
      ROUND,
      Number(reached.tick_size),
      this.precisionMode,
      this.paddingMode,
    );
  }

  override createExpiredOptionMarket(symbolOrId: string): Market {
    // Takes a symbol or an id. If the pattern does not match, the empty list leaves `name`
    // undefined, which throws below.
    const [, name, restOfSymbol, day, price = '', letter] = optionName.exec(symbolOrId) ?? [];
    if (name === undefined) throw new BadSymbol(`${this.id} does not have market symbol ${symbolOrId}`);
    const isLinear = symbolOrId.includes('USDC');
    // The symbol XRP/USDC:USDC-240105-0.625-C names just XRP, so the suffix is added; an id
    // already carries it in its name.
    const base = restOfSymbol && isLinear ? `${name}_USDC` : name;
    // A symbol has its date as 240105, which is used as it is; the 5JAN24 of an id is converted to
    // that form.
    const date = restOfSymbol ? day! : this.convertMarketIdExpireDate(day!);
    // An id has no leading zero, and a letter in place of the point: XRP_USDC-5JAN24-0d625-C.
    const idDate = this.convertExpireDateToMarketIdDate(date).replace(/^0/, '');
    const strike = price.replace('d', '.');
    const [quote, settle] = isLinear ? ['USDC', 'USDC'] : ['USD', base];
    return this.buildExpiredOption(date, strike, letter, {
      id: `${base}-${idDate}-${strike.replace('.', 'd')}-${letter}`,
      symbol: `${base.split('_')[0]}/${quote}:${settle}-${date}-${strike}-${letter}`,
      base,
      baseId: base,
      quoteId: quote,
      settle,
      settleId: settle,
    });
  }
}
