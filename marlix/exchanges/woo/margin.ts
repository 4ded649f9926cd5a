/*
 * Repays margin interest, adds or removes margin on a swap position, and reads or sets leverage.
 * Leverage takes one of two routes: spot uses the account's single value, while swaps go through
 * swapLeverageRequest, which builds the same fields for reading and setting. The operations that
 * repay or shift margin check the answer's success flag before they return.
 */
import { NotSupported } from '../../base/errors.ts';
import type {
  Currency,
  Dict,
  Leverage,
  MarginLoan,
  MarginModification,
  Market,
  Str,
} from '../../base/records.ts';
import { isSuccess } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooConversions } from './conversions.ts';

/** Leverage and margin: of the account's spot trading as a whole, and of each swap. */
export class WooMargin extends WooConversions {
  /** Pays interest on spot margin. `amount` is in the currency `code`. General retry settings never repeat it. */
  override async repayMargin(code: string, amount: number, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('repayMargin', amount, 'amount');
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const currency = this.currency(code);
    // The amount is first brought to the currency's precision, then turned into the numeric form
    // the request carries.
    const response = await this.v3PrivatePostSpotMarginInterestRepay({
      token: currency.id,
      amount: this.parseToNumeric(this.currencyToPrecision(currency.code, amount)),
      ...params,
    });
    this.requireProof('repayMargin', isSuccess(response));
    // The record reports the amount as the caller gave it, which can have more digits than the one
    // sent.
    return { ...this.parseMarginLoan(response, currency), amount, symbol: market?.symbol };
  }

  /**
   * The answer supplies only info here: id and timestamp are left undefined, and the caller adds
   * amount and symbol.
   */
  parseMarginLoan(response: Dict, currency?: Currency): MarginLoan {
    return this.withDatetimes({
      info: response,
      id: undefined,
      currency: currency?.code,
      timestamp: undefined,
    });
  }

  override async addMargin(
    symbol: string,
    amount: number,
    params: Dict = {},
  ): Promise<Partial<MarginModification>> {
    return this.modifyMarginHelper(symbol, amount, 'ADD', params);
  }

  override async reduceMargin(
    symbol: string,
    amount: number,
    params: Dict = {},
  ): Promise<Partial<MarginModification>> {
    return this.modifyMarginHelper(symbol, amount, 'REMOVE', params);
  }

  /**
   * Serves both directions. The amount is sent without a change of sign, and the action, 'ADD' or
   * 'REMOVE', tells which way it goes. The answer is returned as it came, not as a parsed record.
   */
  async modifyMarginHelper(symbol: string, amount: number, action: string, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // Position side and token are defaults: the caller's params are spread over them, for example
    // to name one side of a hedged position.
    const request = {
      symbol: this.marketId(symbol),
      positionSide: 'BOTH',
      adjustToken: 'USDT',
      adjustAmount: this.numberToString(amount),
      action,
    };
    const response = await this.v3PrivatePostIsolatedMarginMargin({ ...request, ...params });
    // The action is turned back into the name of the public method, so that a failure is reported
    // under the operation the caller used.
    this.requireProof(action === 'ADD' ? 'addMargin' : 'reduceMargin', isSuccess(response));
    return response;
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The account information holds the spot leverage, so params go there unchanged. For a swap
    // they pass through the helper, which takes out the margin mode.
    const response = market.spot
      ? await this.v3PrivateGetAccountInfo(params)
      : await this.v3PrivateGetFuturesLeverage(this.swapLeverageRequest(market, params));
    return this.parseLeverage(this.recordOf(response.data), market);
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol the spot margin leverage of the account is set, not that of any swap. This
    // must come before the swap request, whose helper needs a market.
    if (market === undefined || market.spot)
      return this.v3PrivatePostSpotMarginLeverage({ leverage, ...params });
    return this.v3PrivatePutFuturesLeverage({ leverage, ...this.swapLeverageRequest(market, params) });
  }

  /** A swap has a leverage for each margin mode. One option chooses it for reading and for setting. */
  private swapLeverageRequest(market: Market, params: Dict): Dict {
    // Spot has been dealt with by both callers, so this stops the remaining kinds of market before
    // a request is sent.
    if (!market.swap) {
      throw new NotSupported(
        `${this.id} fetchLeverage() is not supported for ${market.type ?? 'such'} markets`,
      );
    }
    const [marginMode, query] = this.handleMarginModeAndParams('fetchLeverage', params, 'cross');
    // The remaining params come last, so a caller can replace 'ONE_WAY' with another position
    // mode.
    return {
      symbol: market.id,
      marginMode: this.encodeMarginMode(marginMode),
      positionMode: 'ONE_WAY',
      ...query,
    };
  }

  /**
   * Reads both answers: a swap's, with a row for each position side, and the account's, where the
   * leverage stands at the top level.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const details = this.safeRecords(raw, 'details');
    const leverageOf = (side: string) => {
      // The last matching row counts, and 'BOTH' matches either side. Rows of LONG 10 and SHORT 5
      // give 10 and 5; a single BOTH row of 7 gives 7 twice. With no match the top-level leverage
      // is used, where 0 counts as absent.
      const detail = details.findLast(({ positionSide }) => positionSide === side || positionSide === 'BOTH');
      return detail ? this.safeInteger(detail, 'leverage') : this.safeIntegerOmitZero(raw, 'leverage');
    };
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeStringLower(raw, 'marginMode'),
      longLeverage: leverageOf('LONG'),
      shortLeverage: leverageOf('SHORT'),
    });
  }
}
