/*
 * Reads account balances from several endpoints and folds each form of answer into one unified
 * balance. fetchBalance() takes its options out of params one after another, then the first
 * matching branch picks request and parser. Spot and margin answers list free and frozen amounts
 * separately and are folded together, while contract answers hold one record per currency.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { BalanceEntry, Balance, Dict } from '../../base/records.ts';
import { foldBalanceParts, withBalancePart } from '../../protocols/htx/spot.ts';
import { HtxMarkets } from './markets.ts';

/** Balances; each kind of account has its own request and its own form of answer. */
export class HtxBalance extends HtxMarkets {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Each of these steps returns params without the option it has read, and the next step works
    // on that rest. Only the last one, query, may be sent.
    const [isUnified, afterUnified] = this.handleOptionAndParams2(
      params,
      'fetchBalance',
      'unified',
      'uta',
      false,
    );
    if (isUnified) {
      throw new NotSupported(`${this.id} fetchBalance() unified account has been deprecated on htx`);
    }
    const [type, afterType] = this.handleMarketTypeAndParams('fetchBalance', undefined, afterUnified);
    const [subType, afterSubType] = this.handleSubTypeAndParams(
      'fetchBalance',
      undefined,
      afterType,
      'linear',
    );
    const [isMultiAsset, afterAssetMode] = this.handleOptionAndParams(
      afterSubType,
      'fetchBalance',
      'multiAssetMode',
      false,
    );
    const [marginMode, query] = this.handleMarginModeAndParams('fetchBalance', afterAssetMode);
    const isContract = type === 'swap' || type === 'future';

    // Multi-asset mode is tested first and leads to the linear account whatever the type is.
    if (isMultiAsset || (isContract && subType === 'linear')) {
      return this.parseLinearBalance(await this.contractPrivateGetV5AccountBalance(query));
    }
    // Spot with a margin mode counts as margin. Type 'margin' without a mode reads the cross
    // account.
    if (type === 'margin' || (type === 'spot' && (marginMode === 'cross' || marginMode === 'isolated'))) {
      return marginMode === 'isolated'
        ? this.parseIsolatedBalance(await this.spotPrivateGetV1MarginAccountsBalance(query))
        : this.parseBalance(await this.spotPrivateGetV1CrossMarginAccountsBalance(query));
    }
    if (type === 'spot') {
      // The balance is asked for by account id, which has to be found first.
      const accountId = await this.fetchAccountIdByType('spot', undefined, undefined, query);
      const request = { 'account-id': accountId, ...query };
      return this.parseBalance(await this.spotPrivateGetV1AccountAccountsAccountIdBalance(request));
    }
    // Futures and swaps keep their inverse balances behind different endpoints, but the answers
    // share one form.
    if (subType === 'inverse') {
      return this.parseInverseBalance(
        type === 'future'
          ? await this.contractPrivatePostApiV1ContractAccountInfo(query)
          : await this.contractPrivatePostSwapApiV1SwapAccountInfo(query),
      );
    }
    throw new NotSupported(`${this.id} fetchBalance() does not support ${type} accounts`);
  }

  /** A spot or cross margin account: free and frozen amounts stand in entries of their own. */
  override parseBalance(response: Dict): Balance {
    const balance = this.foldEntries(response.data);
    balance.info = response;
    return this.safeBalance(balance);
  }

  /** One balance for each market. */
  private parseIsolatedBalance(response: Dict): Balance {
    // Keyed by symbol, with the raw answer beside the markets under 'info'.
    const balances: Dict = { info: response };
    for (const raw of this.safeList(response, 'data', [])) {
      const symbol = this.safeSymbol(this.safeString(raw, 'symbol'));
      balances[symbol] = this.safeBalance(this.foldEntries(raw));
    }
    return balances as Balance;
  }

  /**
   * Passes the helper method as a callback, so a subclass that overrides
   * parseMarginBalanceHelper() changes all folded balances.
   */
  private foldEntries(account: unknown): Dict {
    return foldBalanceParts(this, account, (raw, id, entries) =>
      this.parseMarginBalanceHelper(raw, id, entries),
    );
  }

  /** The currency's entry with what the raw one adds. */
  parseMarginBalanceHelper(raw: Dict, code: string, balances: Dict): BalanceEntry {
    return withBalancePart(raw, code, balances);
  }

  /**
   * Gives free and total; a missing 'available' falls back to 'available_margin'.
   */
  protected parseLinearBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const raw of this.safeList(this.safeDict(response, 'data'), 'details', [])) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString2(raw, 'available', 'available_margin'),
        total: this.safeString(raw, 'equity'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * Here the answer is a list directly under 'data', and free and used are given instead of a
   * total.
   */
  private parseInverseBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const raw of this.safeList(response, 'data', [])) {
      const frozen = this.safeString(raw, 'margin_frozen');
      // Margin in positions counts as used too: '1.5' frozen and '2.5' in positions make '4'.
      // Adding them as strings avoids rounding errors.
      const inPositions = this.safeString(raw, 'margin_position', '0');
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'symbol')), {
        free: this.safeString(raw, 'margin_available'),
        used: Precise.stringAdd(frozen, inPositions),
      });
    }
    return this.safeBalance(balance);
  }
}
