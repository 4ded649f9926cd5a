/*
 * Turns the exchange's assets and products into currencies and markets, and keeps indexes of both
 * by number for the classes further down the chain. loadMarkets() fills those indexes in the
 * shared options after the base class has loaded. Products arrive page by page, are filtered by
 * kind and parsed one at a time. Options that are no longer listed can still be rebuilt from their
 * id or symbol alone.
 */
import { BadSymbol } from '../../base/errors.ts';
import type { Currency, Dict, Market, Markets, Str } from '../../base/records.ts';
import { DeltaCore, optionName } from './core.ts';

/** BTC/USDT:USDT-250328-60000-C, with the year first */
const optionSymbol = /^(?<base>[^/]+)\/[^-]+-(?<date>\d{6})-(?<strike>[^-]+)-(?<letter>[CP])$/;

/**
 * Turns day-month-year into year-month-day: '280325' gives '25' + '03' + '28', so '250328'. It is
 * its own inverse, so the same function leads back; it needs exactly six digits.
 */
const reversedDate = (date: string) => date.slice(4) + date.slice(2, 4) + date.slice(0, 2);

/**
 * Serves twice: fetchMarkets() drops products whose `contract_type` is no key here, and
 * parseMarket() takes type and letter from it. A new kind needs an entry to appear at all.
 */
const contractTypes = {
  spot: { type: 'spot' },
  perpetual_futures: { type: 'swap' },
  futures: { type: 'future' },
  call_options: { type: 'option', optionType: 'call', letter: 'C' },
  put_options: { type: 'option', optionType: 'put', letter: 'P' },
  move_options: { type: 'option', optionType: 'move', letter: 'M' },
};

/** Products and assets, which requests and answers name by their numbers. */
export class DeltaMarkets extends DeltaCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.resultsOf(await this.publicGetAssets(params)));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    // The asset and each of its networks use the same field names for status and fee, so one
    // helper reads both.
    const termsOf = (entry: Dict) => ({
      name: this.safeText(entry, 'name'),
      deposit: entry.deposit_status === 'enabled',
      withdraw: entry.withdrawal_status === 'enabled',
      fee: this.safeNumber(entry, 'base_withdrawal_fee'),
      info: entry,
    });
    const chains = this.safeRecords(raw, 'networks').map((chain) =>
      this.safeNetwork({
        id: this.safeString(chain, 'network'),
        network: this.networkIdToCode(this.safeString(chain, 'network'), code),
        active: chain.status === 'enabled',
        ...termsOf(chain),
        limits: {
          deposit: { min: chain.min_deposit_amount },
          withdraw: { min: chain.min_withdrawal_amount },
        },
      }),
    );
    return this.safeCurrencyStructure({
      id,
      numericId: this.safeInteger(raw, 'id'),
      code,
      type: 'crypto',
      ...termsOf(raw),
      precision: this.safeTickSize(raw, 'precision'),
      limits: { amount: {}, withdraw: { min: this.safeNumber(raw, 'min_withdrawal_amount') } },
      networks: this.indexBy(chains, 'network'),
    });
  }

  override async loadMarkets(reload = false, params: Dict = {}): Promise<Markets> {
    // The base class goes first, because the indexes are built from the markets and currencies
    // that it loads.
    const markets = await super.loadMarkets(reload, params);
    const { options } = this;
    // An index is rebuilt only on a reload or while it is missing, so repeated calls cost little.
    // Without the reload test, lookups would keep returning old records.
    if (reload || !options.currenciesByNumericId) {
      options.currenciesByNumericId = this.indexByStringifiedNumericId(this.currencies);
    }
    if (reload || !options.marketsByNumericId)
      options.marketsByNumericId = this.indexByStringifiedNumericId(markets);
    return markets;
  }

  indexByStringifiedNumericId(records?: Dict): Dict | undefined {
    // Without records the result is undefined, so the next loadMarkets() tries again.
    return records && this.indexBy(records, 'numericId');
  }

  override async fetchMarkets(params: Dict = {}) {
    const products = await this.fetchProducts(params);
    // Combos and kinds that we do not know would take the symbol of the spot market.
    return this.parseMarkets(products.filter((raw) => this.safeDict(contractTypes, raw.contract_type)));
  }

  /** Of all pages: one holds 100 of them. */
  private async fetchProducts(params: Dict): Promise<Dict[]> {
    const products: Dict[] = [];
    const seen = new Set<Str>();
    let after: Str;
    // The first request has no cursor, so `after` starts undefined. The loop ends when an answer
    // names no next page or one already seen: cursors a, b, a lead to three requests, where
    // trusting the cursor alone would go round for good.
    do {
      seen.add(after);
      // `after` is spread last so that a cursor in the caller's params cannot hold the loop on one
      // page.
      const response = await this.publicGetProducts({ ...params, after });
      products.push(...this.resultsOf(response));
      after = this.safeText(response.meta, 'after');
    } while (after !== undefined && !seen.has(after));
    return products;
  }

  override parseMarket(raw: Dict): Market {
    // The empty default lets the destructuring work for an unknown kind, leaving all three
    // undefined.
    const { type, optionType, letter } = this.safeDict(contractTypes, raw.contract_type, {});
    const isSpot = type === 'spot';
    // Contracts are counted in whole units, hence the amount step of 1, and `contract_value` gives
    // the size of each. Spot has no contract size and takes its step from the product's own
    // precision.
    const market = this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      numericId: this.safeInteger(raw, 'id'),
      baseId: this.safeString(raw.underlying_asset, 'symbol'),
      quoteId: this.safeString(raw.quoting_asset, 'symbol'),
      settleId: this.safeString(raw.settling_asset, 'symbol'),
      type,
      active: raw.state === 'live',
      taker: this.safeNumber(raw, 'taker_commission_rate'),
      maker: this.safeNumber(raw, 'maker_commission_rate'),
      contractSize: isSpot ? undefined : this.safeNumber(raw, 'contract_value'),
      expiry: this.parse8601(raw.settlement_time),
      strike: this.safeNumber(raw, 'strike_price'),
      optionType,
      precision: {
        amount: isSpot ? this.safeTickSize(raw.product_specs, 'underlying_precision') : 1,
        price: this.safeNumber(raw, 'tick_size'),
      },
      limits: {
        amount: { min: 1, max: this.safeNumber(raw, 'position_size_limit') },
        cost: { min: this.safeNumber(raw, 'min_size') },
      },
      created: this.parse8601(raw.launch_time),
      info: raw,
    });
    if (!isSpot) market.inverse = !market.linear;
    // The strike stands as the exchange writes it, and a move option has a letter of its own.
    if (letter) market.symbol = market.symbol?.replace(/[^-]+-[CP]$/, `${raw.strike_price}-${letter}`);
    return market;
  }

  override createExpiredOptionMarket(symbolOrId: string): Market {
    // The id is tried first, then the symbol. Both patterns know just C and P, so an expired move
    // option ends in BadSymbol.
    const parts = (optionName.exec(symbolOrId) ?? optionSymbol.exec(symbolOrId))?.groups;
    if (parts === undefined) throw new BadSymbol(`${this.id} does not have market symbol ${symbolOrId}`);
    const { letter, base, strike } = parts;
    // Only a symbol contains a slash, and its date already has the year first. From the id
    // C-BTC-60000-280325 the date becomes 250328, the symbol BTC/USDT:USDT-250328-60000-C, and
    // reversing once more restores the id.
    const date = symbolOrId.includes('/') ? parts.date! : reversedDate(parts.date!);
    return this.buildExpiredOption(date, strike, letter, {
      id: `${letter}-${base}-${strike}-${reversedDate(date)}`,
      symbol: `${base}/USDT:USDT-${date}-${strike}-${letter}`,
      base,
      baseId: base,
      quoteId: 'USDT',
      settleId: 'USDT',
      // That of other coins is not known.
      contractSize: base === 'BTC' ? 0.001 : undefined,
    });
  }

  /** An expired option has no number, and a request without one would hold for all products. */
  protected productId(market: Market): number {
    // The test is against undefined, so a number 0 would still count as one.
    if (market.numericId !== undefined) return market.numericId;
    throw new BadSymbol(`${this.id} no longer lists ${market.symbol}`);
  }
}
