/*
 * Reads the subaccounts of an address from the indexer, and the collateral and positions of one of
 * them. The account requests take their address from handlePublicAddress, and those for balance
 * and positions also take a number from handleSubaccountAndParams. Each helper hands on the
 * parameters without the keys it has read, so what is left can be spread into the request. The
 * balance consists of one coin, because equity and free collateral are given for the subaccount as
 * a whole.
 */
import { Precise } from '../../base/precise.ts';
import type { Account, Dict, Market, Position, Strings } from '../../base/records.ts';
import { DydxMarketData } from './marketData.ts';
import { COIN } from './tables.ts';

/** The subaccounts of an address, with their collateral and positions. */
export class DydxBalance extends DydxMarketData {
  override async fetchAccounts(params: Dict = {}) {
    const [address, query] = this.handlePublicAddress('fetchAccounts', params);
    const response = await this.indexerGetAddressesAddress({ address, ...query });
    return this.parseAccounts(response.subaccounts);
  }

  override parseAccount(raw: Dict): Account {
    return { id: this.safeString(raw, 'subaccountNumber'), type: undefined, code: undefined, info: raw };
  }

  /** It shares the options of `fetchAccounts`. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [address, rest] = this.handlePublicAddress('fetchAccounts', params);
    const [subaccountNumber, query] = this.handleSubaccountAndParams('fetchAccounts', rest);
    const request = { address, subaccountNumber, ...query };
    const response = await this.indexerGetAddressesAddressSubaccountNumberSubaccountNumber(request);
    // The figures are read from `subaccount` if the answer wraps them so, else from the answer
    // itself.
    return this.parseBalance(this.safeDict(response, 'subaccount', response));
  }

  override parseBalance(subaccount: Dict) {
    return this.safeBalance({
      info: subaccount,
      [COIN]: {
        free: this.safeString(subaccount, 'freeCollateral'),
        total: this.safeString(subaccount, 'equity'),
      },
    });
  }

  override async fetchPosition(symbol: string, params: Dict = {}): Promise<Position> {
    const [position] = await this.fetchPositions([symbol], params);
    // With no matching position the caller gets an empty object, not undefined and not an error.
    // Its fields are all undefined despite the type, so test a field such as symbol before using
    // it.
    return position ?? ({} as Position);
  }

  /** Without a parameter for the subaccount, it follows the options of `fetchOrders`. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    const [address, rest] = this.handlePublicAddress('fetchPositions', params);
    const [subaccountNumber, query] = this.handleSubaccountAndParams('fetchOrders', rest);
    await this.loadMarkets();
    // "OPEN" is only the default: a `status` among the parameters comes later in the spread and
    // replaces it.
    const request = { address, subaccountNumber, status: 'OPEN', ...query };
    const response = await this.indexerGetPerpetualPositions(request);
    return this.parsePositions(response.positions, symbols);
  }

  /**
   * The size may carry a sign, which is dropped because the side already tells the direction: size
   * "-2.5" with side "SHORT" becomes 2.5 contracts and "short". The absolute value is taken on the
   * text, before it is turned into a number.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      timestamp: this.parse8601(this.safeString(raw, 'createdAt')),
      side: this.safeStringLower(raw, 'side'),
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'size'))),
      entryPrice: this.safeNumber(raw, 'entryPrice'),
      unrealizedPnl: this.safeNumber(raw, 'unrealizedPnl'),
      info: raw,
    });
  }
}
