/*
 * Reads open positions of perpetuals from one of two sources, the risk list or the account. Both
 * paths first check the symbols and make sure that the leverage brackets are in the options, then
 * ask the exchange, parse the entries and keep those of the wanted symbols. The brackets are
 * shared by later calls, and the shared helpers for bracket positions do the actual parsing.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Position, Strings } from '../../base/records.ts';
import {
  accountEntries,
  parseAccountEntry,
  parseLeverageBrackets,
  parseRiskEntry,
  type LeverageBrackets,
} from '../../protocols/binance/bracketPositions.ts';
import { AsterFunds } from './funds.ts';

/** Open positions, and the brackets from which their margins follow. */
export class AsterPositions extends AsterFunds {
  /** `params.method` chooses the source: "positionRisk" or "account". */
  override async fetchPositions(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    const usual = this.safeString(this.options, 'fetchPositions', 'positionRisk');
    const [method, query] = this.handleOptionAndParams(params, 'fetchPositions', 'method', usual);
    if (method === 'positionRisk') return this.fetchPositionsRisk(symbols, query);
    if (method === 'account') return this.fetchAccountPositions(symbols, query);
    throw new NotSupported(
      `${this.id}.options["fetchPositions"]["method"] or params["method"] = "${method}" is invalid, please choose between "account" and "positionRisk"`,
    );
  }

  override async fetchPositionsRisk(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    // This has to finish before the entries are parsed, since their margins follow from the
    // brackets it loads.
    const wanted = await this.preparePositions('fetchPositionsRisk', symbols, params);
    // An entry price of zero marks an entry without a position. The comparison is by number, so
    // "0.00" is dropped like "0", while "25000" stays.
    const positions = this.recordsOf(await this.fapiPrivateGetV3PositionRisk(params))
      .filter((raw) => Precise.stringGt(this.safeString(raw, 'entryPrice'), '0'))
      .map((raw) => this.parsePositionRisk(raw));
    return this.filterByArrayPositions(positions, 'symbol', wanted, false);
  }

  /** The account also lists markets without a position, unless `params.filterClosed` is true. */
  async fetchAccountPositions(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    // The flag is split off here, so the requests below get the query without it.
    const [filterClosed, query] = this.handleOptionAndParams(params, 'fetchAccountPositions', 'filterClosed');
    const wanted = await this.preparePositions('fetchPositions', symbols, query);
    const account = this.recordOf(await this.fapiPrivateGetV4Account(query));
    const positions = this.parseAccountPositions(account, filterClosed);
    return this.filterByArrayPositions(positions, 'symbol', wanted, false);
  }

  /** Loads the brackets, and gives the unified symbols that are wanted. */
  private async preparePositions(operation: string, symbols: Strings, params: Dict): Promise<Strings> {
    // A bare string has a length too and would pass for a list further down, so it is stopped
    // here, before any request.
    if (this.valueIsDefined(symbols) && !Array.isArray(symbols)) {
      throw new ArgumentsRequired(`${this.id} ${operation}() requires an array argument for symbols`);
    }
    // The brackets are kept: a filter of this call must not leave gaps in them.
    await this.loadLeverageBrackets(false, this.omit(params, 'symbol'));
    // An empty list means the same as no list: no narrowing by symbol.
    return symbols?.length ? this.marketSymbols(symbols) : undefined;
  }

  /** Loads them into the option `leverageBrackets`, once unless asked to reload. */
  async loadLeverageBrackets(reload = false, params: Dict = {}): Promise<LeverageBrackets> {
    await this.loadMarketsAndSignIn();
    // The option is replaced as a whole, and only once the answer has been parsed, so a failed
    // reload leaves the earlier brackets in place.
    const load = async () => {
      const response = await this.fapiPrivateGetV3LeverageBracket(params);
      this.options.leverageBrackets = parseLeverageBrackets(this, response);
    };
    // Whether a load is needed is decided here. Calls that overlap share one load, but a finished
    // one is not remembered by setUpOnce, so a reload does fetch again.
    if (reload || this.options.leverageBrackets === undefined)
      await this.setUpOnce('brackets', load, () => false);
    // This is the kept object itself, not a copy: changing it changes what later calls work with.
    return this.options.leverageBrackets;
  }

  parsePositionRisk(raw: Dict, market?: Market): Position {
    return parseRiskEntry(this, raw, market);
  }

  parseAccountPositions(account: Dict, filterClosed = false): Position[] {
    return accountEntries(this, account, filterClosed).map(([raw, market]) =>
      this.parseAccountPosition(raw, market),
    );
  }

  parseAccountPosition(raw: Dict, market?: Market): Position {
    return parseAccountEntry(this, raw, market);
  }
}
