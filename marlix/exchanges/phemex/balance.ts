/*
 * Fetches either all spot wallets or a single swap account and reports the amounts as decimal
 * strings. `fetchBalance` chooses the endpoint by market type and, for swaps, by whether the
 * currency is in `plainSettles`. Each kind of reply has its own parser, and `heldAmount` undoes
 * the integer scaling for both.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Balance, Dict, Str } from '../../base/records.ts';
import { PhemexMarketData } from './marketData.ts';
import { plainSettles } from './options.ts';

/** The spot wallets, and one contract account for each currency that settles swaps. */
export class PhemexBalance extends PhemexMarketData {
  /** With the `type` "swap", the parameter `code` or `settle` chooses the account; it is that of USDT without. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, { code, ...others }] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    if (type === 'spot') return this.parseSpotBalance(await this.privateGetSpotWallets(others));
    if (type !== 'swap')
      throw new BadRequest(`${this.id} does not support ${type} markets, only spot and swap`);
    const [settle, query] = this.handleOptionAndParams(others, 'fetchBalance', 'settle', 'USDT');
    // `code` wins over `settle` if both are given.
    const { id } = this.currency(code ?? settle);
    const method = plainSettles.has(id)
      ? 'privateGetGAccountsAccountPositions'
      : 'privateGetAccountsAccountPositions';
    return this.parseSwapBalance(await this[method]({ currency: id, ...query }));
  }

  parseSpotBalance(response: Dict): Balance {
    const wallets = this.safeRecords(response, 'data');
    // Wallets without a time add nothing to the list. The newest time stands for the whole
    // balance, and the length is checked below because `Math.max()` of nothing is -Infinity.
    const times = wallets.flatMap((raw) => this.timeOf(raw, 'lastUpdateTimeNs') ?? []);
    const balance = { info: response, timestamp: times.length > 0 ? Math.max(...times) : undefined };
    for (const raw of wallets) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        total: this.heldAmount(raw, 'balanceEv'),
        used: Precise.stringAdd(
          this.heldAmount(raw, 'lockedTradingBalanceEv'),
          this.heldAmount(raw, 'lockedWithdrawEv'),
        ),
      });
    }
    return this.safeBalance(balance);
  }

  parseSwapBalance(response: Dict): Balance {
    const raw = this.safeDict(response.data, 'account', {});
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    // For a currency in `plainSettles` even the field ending in Ev is taken unscaled. If that
    // first field is missing, the plain one ending in Rv is used.
    const amountOf = (scaledKey: string, plainKey: string) =>
      (plainSettles.has(code) ? this.safeText(raw, scaledKey) : this.heldAmount(raw, scaledKey)) ??
      this.safeString(raw, plainKey);
    const balance = { info: response };
    this.addBalanceEntry(balance, code, {
      total: amountOf('accountBalanceEv', 'accountBalanceRv'),
      used: amountOf('totalUsedBalanceEv', 'totalUsedBalanceRv'),
    });
    return this.safeBalance(balance);
  }

  /**
   * With a scale of 8, which is also the default, 150000000 becomes 1.5.
   */
  private heldAmount(raw: Dict, key: string): Str {
    const currency = this.safeCurrency(this.safeString(raw, 'currency'));
    return this.fromEn(this.safeString(raw, key), this.safeInteger(currency, 'valueScale', 8));
  }
}
