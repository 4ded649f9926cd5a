/*
 * Turns the exchange's status, assets and market details into the common structures. Status and
 * time are read from the same root endpoint. Loading the currencies has a second task: if the
 * credentials and a stored API key for the account are there, it also prepares the signing
 * library. The market details come as a spot list and a perpetual list, which are joined here and
 * serve the tickers as well.
 */
import type { Currency, Dict, ExchangeStatus, Market } from '../../base/records.ts';
import { LighterSession } from './session.ts';

/** The exchange's state, its currencies and its markets. Both are named by numbers. */
export class LighterMarkets extends LighterSession {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.rootGet(params);
    // Any status other than 200, a missing one included, is reported as an error.
    const status = this.safeString(response, 'status') === '200' ? 'ok' : 'error';
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeTimestamp(await this.rootGet(params), 'timestamp');
  }

  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.publicGetAssetDetails(params);
    // With `false` the credentials check answers instead of raising, so currencies can be read
    // without any key. The stored API key is asked for second, since that may need further
    // requests.
    if (this.checkRequiredCredentials(false) && (await this.holdsOwnApiKey()))
      await this.preLoadLighterLibrary();
    return this.parseCurrencies(this.listOf(response, 'asset_details'));
  }

  /** Without it the set-up would register a new one, and a mere read must not cut off whoever trades with the old. */
  private async holdsOwnApiKey(): Promise<boolean> {
    // This first test looks only at the options and spares the settling of the indices when no key
    // is stored at all. A key of some other account is not enough: the entry for the settled pair
    // must hold one.
    const entries = this.recordsOf(this.options.auths).flatMap((account) => this.recordsOf(account));
    if (!entries.some((entry) => entry.lighterPrivateKey)) return false;
    const [indices] = await this.indicesOf('loadAccount', {});
    return Boolean(this.entryOfKey(indices).lighterPrivateKey);
  }

  override parseCurrency(raw: Dict): Currency {
    const code = this.safeCurrencyCode(this.safeString(raw, 'symbol'));
    // Only USDC is marked as open to deposits and withdrawals, and only it gets limits; spreading
    // `false` below adds nothing for the others.
    const isUsdc = code === 'USDC';
    const limits = {
      deposit: { min: this.safeNumber(raw, 'min_transfer_amount'), max: undefined },
      withdraw: { min: this.safeNumber(raw, 'min_withdrawal_amount'), max: undefined },
    };
    return this.safeCurrencyStructure({
      id: this.safeString(raw, 'asset_id'),
      code,
      name: code,
      precision: this.safeTickSize(raw, 'decimals'),
      active: true,
      type: 'crypto',
      deposit: isUsdc,
      withdraw: isUsdc,
      ...(isUsdc && { limits }),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const markets = this.parseMarkets(await this.fetchMarketDetails(params));
    return this.withoutSpotLookalikes(markets, ({ spot, swap }) => spot || swap);
  }

  /** They hold the tickers too. */
  protected async fetchMarketDetails(params: Dict): Promise<Dict[]> {
    const response = await this.publicGetOrderBookDetails(params);
    // Spot records come first in the joined list. `parseMarket` does not need to know which list a
    // record came from, as it reads `market_type`.
    return ['spot_order_book_details', 'order_book_details'].flatMap((key) => this.listOf(response, key));
  }

  override parseMarket(raw: Dict): Market {
    // Only "perp" is renamed; "spot" has to come through unchanged for the comparisons below.
    const type = this.translate({ perp: 'swap' }, this.safeString(raw, 'market_type'));
    // Where a record lacks `size_decimals`, for example, `supported_size_decimals` is read
    // instead.
    const tickOf = (name: string) =>
      this.safeTickSize(raw, name) ?? this.safeTickSize(raw, `supported_${name}`);
    // A symbol such as "ETH/USDC" gives the base "ETH", and a plain "ETH" stays whole. The quote
    // is set to USDC for both kinds, and a swap has the contract size 1, so its amounts are
    // counted in the base currency.
    return this.buildMarket({
      id: this.safeString(raw, 'market_id'),
      baseId: this.safeString(raw, 'symbol')?.split('/')[0],
      quoteId: 'USDC',
      ...(type === 'swap' && { settleId: 'USDC', inverse: false, contractSize: 1 }),
      type,
      spot: type === 'spot',
      active: this.safeString(raw, 'status') === 'active',
      taker: this.safeNumber(raw, 'taker_fee'),
      maker: this.safeNumber(raw, 'maker_fee'),
      precision: { amount: tickOf('size_decimals'), price: tickOf('price_decimals') },
      limits: {
        amount: { min: this.safeNumber(raw, 'min_base_amount') },
        cost: {
          min: this.safeNumber(raw, 'min_quote_amount'),
          max: this.safeNumber(raw, 'order_quote_limit'),
        },
      },
      info: raw,
    });
  }
}
