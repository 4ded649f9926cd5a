/*
 * Sets up one venue on top of the shared Orderly implementation: its identity, addresses, broker
 * ids and the features it lacks. It also replaces how currencies are read, so that networks are
 * named after their chains. For that, `fetchCurrencies` joins the token list with the chain list,
 * and `parseCurrency` expects the pair of fields which that join creates.
 */
import { lacks } from '../base/capabilities.ts';
import type { Currency, Dict } from '../base/records.ts';
import { OrderlyVenue } from '../protocols/orderly/index.ts';
import { rowsOf } from '../protocols/woo/rowsAndAlgoOrders.ts';

const brokerId = 'MARLIX';

/** WOOFI PRO, on the Orderly network. Its networks go by the names of their chains. */
export class woofipro extends OrderlyVenue {
  override describe(): Dict {
    // Merges into the parent's description, so entries not named here keep the parent's values.
    return this.deepExtend(super.describe(), {
      id: 'woofipro',
      name: 'WOOFI PRO',
      certified: true,
      hostname: 'dex.woo.org',
      has: lacks(`
        borrowCrossMargin borrowIsolatedMargin borrowMargin createMarketOrder createStopLimitOrder
        createStopMarketOrder createStopOrder fetchAllGreeks fetchBorrowInterest fetchBorrowRate
        fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates fetchBorrowRatesPerSymbol
        fetchCrossBorrowRate fetchCrossBorrowRates fetchGreeks fetchIsolatedBorrowRate fetchIsolatedBorrowRates
        fetchOption fetchOptionChain fetchVolatilityHistory repayCrossMargin repayIsolatedMargin`),
      urls: {
        www: 'https://dex.woo.org',
        doc: 'https://orderly.network/docs',
        fees: 'https://dex.woo.org/en/orderly',
        referral: { url: 'https://dex.woo.org', discount: 0.05 },
      },
      usualBrokerIds: { brokerId, keyBrokerId: 'woofi_pro' },
      options: { brokerId },
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    const [tokens, chains] = await Promise.all([
      this.v1PublicGetPublicToken(params),
      this.v1PublicGetPublicChainInfo(params),
    ]);
    // Indexed once and attached to each token by reference, so the chain list is not searched anew
    // for every token.
    const chainsById = this.indexBy(rowsOf(chains), 'chain_id');
    return this.parseCurrencies(
      rowsOf(tokens).map((token) => ({ _token: token, _indexedChains: chainsById })),
    );
  }

  override parseCurrency({ _token: token, _indexedChains: chainsById }: Dict): Currency {
    return this.currencyOfToken(token, (chain, code) => {
      // The token's chain entry supplies the id, and the chain list supplies the name. If no code
      // comes of the name, the id itself names the network, so a chain "123" missing from the list
      // appears as "123".
      const id = this.safeString(chain, 'chain_id', '');
      const networkRow = this.safeDict(chainsById, id);
      return {
        network: this.networkIdToCode(this.safeString(networkRow, 'name'), code) ?? id,
        info: { network: chain, networkRow },
      };
    });
  }
}
