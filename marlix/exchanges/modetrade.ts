/*
 * Describes one Orderly venue and reads its currencies from the public token list, one currency
 * for each row.
 */
import { supports } from '../base/capabilities.ts';
import type { Currency, Dict } from '../base/records.ts';
import { OrderlyVenue } from '../protocols/orderly/index.ts';
import { rowsOf } from '../protocols/woo/rowsAndAlgoOrders.ts';

/**
 * Used twice in the description, so that the usual broker id and the one in the options stay the
 * same.
 */
const brokerId = 'MARLIXMODE';

/** Mode Trade, on the Orderly network. Its networks go by their chain ids. */
export class modetrade extends OrderlyVenue {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'modetrade',
      name: 'Mode Trade',
      hostname: 'trade.mode.network',
      has: supports('createMarketOrder createStopLimitOrder createStopMarketOrder createStopOrder'),
      urls: {
        www: 'https://trade.mode.network',
        referral: { url: 'https://trade.mode.network', discount: 0.2 },
      },
      usualBrokerIds: { brokerId, keyBrokerId: 'mode' },
      options: { brokerId },
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(rowsOf(await this.v1PublicGetPublicToken(params)));
  }

  /**
   * The callback runs on a token's chains and names each network by its `chain_id`. The currency's
   * own id then serves as its name.
   */
  override parseCurrency(raw: Dict): Currency {
    const currency = this.currencyOfToken(raw, (chain) => ({
      network: this.safeString(chain, 'chain_id'),
      info: chain,
    }));
    return { ...currency, name: currency.id };
  }
}
