import type { Dict, Market } from '../../base/records.ts';
import { PacificaAccount } from './account.ts';

/** The markets, and an account's leverage and margin mode in each of them. */
export class PacificaMarkets extends PacificaAccount {
  override async fetchMarkets(params: Dict = {}) {
    if (this.checkRequiredCredentials(false)) {
      await this.initializeClient();
      if (this.walletAddress) await this.loadAccountSettings();
    }
    return this.fetchSwapMarkets(params);
  }

  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    return this.parseMarkets((await this.publicGetInfo(params)).data);
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    return this.buildMarket({
      id,
      baseId: id?.toLowerCase(),
      baseName: id?.toUpperCase(),
      quoteId: 'usdc',
      settleId: 'usdc',
      margin: undefined,
      active: true,
      contractSize: 1,
      ...this.fees.swap,
      precision: { amount: this.safeNumber(raw, 'lot_size'), price: this.safeNumber(raw, 'tick_size') },
      limits: {
        leverage: { min: 1, max: this.safeInteger(raw, 'max_leverage') },
        price: { min: this.safeNumber(raw, 'min_tick'), max: this.safeNumber(raw, 'max_tick') },
      },
      marginModes: { cross: true, isolated: true },
      info: raw,
    });
  }

  /** Fills the option `settings` with those of the own wallet. */
  async loadAccountSettings(reload = false, params: Dict = {}): Promise<void> {
    if (!reload && this.handleOption('loadAccountSettings', 'settings') !== undefined) return;
    const load = async () => {
      this.options.settings = await this.fetchAccountSettings(params);
    };
    // The option holds the outcome, so only a load that is under way is shared.
    await this.setUpOnce('settings', load, () => false);
  }

  /** By unified symbol; a market whose settings were never changed has no entry. */
  async fetchAccountSettings(params: Dict = {}): Promise<Dict> {
    const response = await this.publicGetAccountSettings(this.accountRequest('fetchAccountSettings', params));
    return this.parseAccountSettings(this.safeRecords(response, 'data'));
  }

  parseAccountSettings(entries: Dict[]): Dict {
    const settings: Dict = {};
    for (const raw of entries) {
      // They are first read before the markets, so the symbol is made from the id.
      const { symbol } = this.safeMarket(this.safeString(raw, 'symbol'), this.parseMarket(raw));
      if (symbol) settings[symbol] = raw;
    }
    return settings;
  }
}
