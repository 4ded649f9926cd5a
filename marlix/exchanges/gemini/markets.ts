/*
 * Builds the lists of currencies and markets from the exchange's API and from its web pages.
 * `fetchCurrencies` also stores rows about the trading pairs in `this.options.tradingPairs`, and
 * `fetchMarketsFromAPI` later takes precisions and minimums from them. Currencies should therefore
 * be loaded before markets; without the rows, markets are made from their bare ids. Details, rows
 * and ids meet in `parseMarket`, while the documentation's table has a parser of its own, and both
 * end in `buildMarket`.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Currencies, Currency, Dict, Market, Str } from '../../base/records.ts';
import { GeminiCore } from './core.ts';
import { marketStatuses } from './tables.ts';

/** Currencies come from the page of the web application, which also tells the precisions of the markets. */
export class GeminiMarkets extends GeminiCore {
  /**
   * `params` has no effect, because the data is cut out of a web page.
   */
  override async fetchCurrencies(params: Dict = {}) {
    return this.fetchCurrenciesFromWeb();
  }

  async fetchCurrenciesFromWeb(): Promise<Currencies> {
    const data = await this.fetchWebEndpoint(
      'fetchCurrencies',
      'webExchangeGet',
      true,
      '="currencyData">',
      '</script>',
    );
    // A page that could not be had gives no currencies and no error. `tradingPairs` then stays as
    // it was.
    if (data === undefined) return {};
    this.options.tradingPairs = this.safeList(data, 'tradingPairs');
    return this.parseCurrencies(this.safeList(data, 'currencies'));
  }

  /**
   * A row is read by position: 0 is the id, 1 the name, 5 the precision, 7 a mark that just fiat
   * currencies carry, 9 the network. Without a network the record of networks is empty, and
   * `createDepositAddress` then asks its caller for one.
   */
  override parseCurrency(row: unknown[]): Currency {
    const id = this.safeString(row, 0);
    const code = this.safeCurrencyCode(id);
    const precision = this.safeTickSize(row, 5);
    const networkId = this.safeText(row, 9);
    const network = this.networkIdToCode(networkId, code);
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(row, 1),
      type: this.safeText(row, 7) ? 'fiat' : 'crypto',
      precision,
      networks: network
        ? { [network]: this.safeNetwork({ id: networkId, network, precision, info: row }) }
        : {},
      info: row,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    if (this.options.fetchMarketsMethod !== 'fetch_markets_from_web') return this.fetchMarketsFromAPI(params);
    const [listed, inUsdt] = await Promise.all([this.fetchMarketsFromWeb(), this.fetchUSDTMarkets(params)]);
    // Twice the same id could not be told apart in an answer.
    return [...listed.filter(({ id }) => !inUsdt.some((market) => market.id === id)), ...inUsdt];
  }

  async fetchMarketsFromAPI(params: Dict = {}): Promise<Market[]> {
    // Drops entries that are not strings and the ids listed as broken.
    const ids = this.itemsOf(await this.publicGetV1Symbols(params)).filter(
      (id) => this.isString(id) && !this.options.brokenPairs.includes(id),
    );
    // Costs one request for each symbol, all issued together, and one failure fails the whole
    // call.
    if (this.safeBool(this.options.fetchMarketsFromAPI, 'fetchDetailsForAllSymbols')) {
      const details = ids.map((symbol) => this.publicGetV1SymbolsDetailsSymbol({ symbol, ...params }));
      return this.parseMarkets(await Promise.all(details));
    }
    // The bare ids still give base, quote and settlement currency, but no precisions or limits.
    if (this.options.tradingPairs === undefined) return this.parseMarkets(ids);
    // The rows carry upper-case ids in their first cell, so "btcusd" is looked up as "BTCUSD".
    const rows = this.indexBy(this.options.tradingPairs, 0);
    return this.parseMarkets(ids.map((id) => this.safeList(rows, id.toUpperCase())!));
  }

  /** The markets that the documentation leaves out; the sandbox has none of them. */
  async fetchUSDTMarkets(params: Dict = {}): Promise<Market[]> {
    if (this.isSandboxModeEnabled) return [];
    const details: Dict[] = [];
    // One request after the other, in the order of the option's list.
    for (const symbol of this.safeList(this.options, 'fetchUsdtMarkets', [])) {
      details.push(await this.publicGetV1SymbolsDetailsSymbol({ symbol, ...params }));
    }
    return this.parseMarkets(details);
  }

  /** Reads the table of minimums in the API documentation. */
  async fetchMarketsFromWeb(): Promise<Market[]> {
    const heading = '<h1 id="symbols-and-minimums">Symbols and minimums</h1>';
    const page = await this.fetchWebEndpoint('fetchMarkets', 'webGetRestApi', false, heading);
    // Both `<tbody>` and `</tbody>` end in this mark, so the piece at index 1 is what stands
    // between them. An answer that is not text gives no table and so ends in the error below.
    const table = this.isString(page) ? page.split('tbody>')[1] : undefined;
    // The first piece is what precedes the first row, not a row itself.
    const rows = table?.split('\n<tr>\n').slice(1) ?? [];
    // Four closed cells make five pieces, the last being what follows the final `</td>`. One short
    // row rejects the whole table, so that no market gets wrong limits from shifted cells.
    if (rows.length === 0 || rows.some((row) => cellsOf(row).length < 5)) {
      throw new NotSupported(
        `${this.id} fetchMarketsFromWeb() the API doc HTML markup has changed, breaking the parser of order limits and precision info for markets.`,
      );
    }
    return this.parseMarkets(rows, (row) => this.parseDocumentedMarket(row));
  }

  /** The cells are the id, the least amount, and the steps of amount and price, each followed by its currency. */
  private parseDocumentedMarket(row: string): Market {
    const [name = '', ...cells] = cellsOf(row);
    const id = name.replace('*', '');
    // A cell like "0.00001 BTC" becomes the number and its currency.
    const [minimum, amountStep, priceStep] = cells.map((cell) => cell.split(' '));
    // If the cell names no currency, the last three letters of the id serve: "btcusd" gives "usd",
    // and the base is what remains, "btc".
    const quoteId = this.safeStringLower(priceStep, 1, id.slice(-3));
    return this.buildMarket({
      id,
      baseId: this.safeStringLower(amountStep, 1, id.replace(quoteId, '')),
      quoteId,
      precision: { amount: this.safeNumber(amountStep, 0), price: this.safeNumber(priceStep, 0) },
      limits: { amount: { min: this.safeNumber(minimum, 0) } },
      info: row,
    });
  }

  /** Reads the details of a market, its row on the web page, or its bare id. */
  override parseMarket(raw: Dict | string): Market {
    // Arrays are rows and must not be read as details, hence the second test. A bare id goes to
    // `termsOfRow`, too.
    const terms =
      this.isDictionary(raw) && !Array.isArray(raw) ? this.termsOfDetails(raw) : this.termsOfRow(raw);
    // A settlement currency is what marks a perpetual here; spot markets have none and skip these
    // terms.
    return this.buildMarket({
      ...terms,
      ...(terms.settleId && { linear: true, inverse: false, contractSize: 1 }),
      info: raw,
    });
  }

  /**
   * Mind the names: `tick_size` is the step of the amount, and `quote_increment` that of the
   * price.
   */
  private termsOfDetails(raw: Dict) {
    const isSpot = this.safeString(raw, 'product_type') === 'spot';
    return {
      id: this.safeStringLower(raw, 'symbol'),
      baseId: this.safeString(raw, 'base_currency'),
      quoteId: this.safeString(raw, 'quote_currency'),
      settleId: isSpot ? undefined : this.safeText(raw, 'contract_price_currency'),
      active: this.parseMarketActive(this.safeString(raw, 'status')),
      precision: {
        amount: this.safeNumber(raw, 'tick_size'),
        price: this.safeNumber(raw, 'quote_increment'),
      },
      limits: { amount: { min: this.safeNumber(raw, 'min_order_size') } },
    };
  }

  /**
   * In a row, cell 1 holds the price precision, 2 that of the amount, 3 the least amount. The id
   * "btcgusdperp" loses "PERP", and "BTCGUSD" splits into BTC and GUSD, with GUSD also as the
   * settlement currency.
   */
  private termsOfRow(raw: unknown) {
    const row = Array.isArray(raw) ? raw : [];
    const id = this.isString(raw) ? raw : this.safeStringLower(row, 0, '');
    const name = id.toUpperCase();
    const [baseId, quoteId] = this.splitPair(name.replace('PERP', ''));
    return {
      id,
      baseId,
      quoteId,
      settleId: name.includes('PERP') ? quoteId : undefined,
      precision: { amount: this.safeTickSize(row, 2), price: this.safeTickSize(row, 1) },
      limits: { amount: { min: this.safeNumber(row, 3) } },
    };
  }

  private splitPair(pair: string): [baseId: Str, quoteId: Str] {
    // These must be looked up before the endings are tried: "PAXGUSD" ends with "GUSD" and would
    // otherwise give the base "PAX".
    const known = this.safeDict(this.options.conflictingMarkets, pair.toLowerCase());
    if (known) return [known.base, known.quote];
    const quoteIds: string[] = this.handleOption('fetchMarketsFromAPI', 'quoteCurrencies', []);
    const quoteId = quoteIds.find((candidate) => pair.endsWith(candidate));
    // With no known ending, both ids are undefined.
    return [quoteId && pair.slice(0, -quoteId.length), quoteId];
  }

  /**
   * A missing status counts as open, and one that the table lacks as active.
   */
  parseMarketActive(status: Str): boolean {
    return this.safeBool(marketStatuses, status ?? 'open', true);
  }
}

/**
 * Example: "btcusd</td>\n<td>0.00001 BTC</td>\n" gives "btcusd", "0.00001 BTC" and an empty last
 * piece.
 */
const cellsOf = (row: string): string[] => row.split('</td>\n').map((cell) => cell.replace('<td>', ''));
