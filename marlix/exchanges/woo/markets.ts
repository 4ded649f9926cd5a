/*
 * Loads what the exchange trades and turns it into unified markets and currencies, and answers for
 * its status and clock. Currencies come from two lists, of tokens and of networks, which are
 * grouped under one currency id and passed to `parseCurrency` in fields that start with an
 * underscore. The token name stored there on each network is what `getDedicatedNetworkId` later
 * hands back, so that method needs a currency that was parsed here.
 */
import { BadRequest } from '../../base/errors.ts';
import type { Currency, Dict, Market, Str } from '../../base/records.ts';
import { partsOfMarketId, readSystemStatus, rowsOf } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooCore } from './core.ts';

/** What the exchange trades, and the networks of its currencies. */
export class WooMarkets extends WooCore {
  override async fetchStatus(params: Dict = {}) {
    return readSystemStatus(await this.v3PublicGetSystemInfo(params));
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.v3PublicGetSystemInfo(params), 'timestamp');
  }

  override async fetchMarkets(params: Dict = {}) {
    const markets = this.parseMarkets(rowsOf(await this.v3PublicGetInstruments(params)));
    return this.withoutSpotLookalikes(markets, (market) => market.spot || market.swap);
  }

  /**
   * The kind, base and quote all come out of the market id. A PERP settles in its quote currency
   * with a contract size of 1; other kinds are marked for margin. A kind that is neither PERP nor
   * SPOT also has its type cleared and `spot` set to false, and these must be spread after the
   * earlier fields to hold.
   */
  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    const { kind, baseId, quoteId } = partsOfMarketId(id);
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      ...(kind === 'PERP' ? { settleId: quoteId, contractSize: 1 } : { margin: true }),
      ...(kind !== 'PERP' && kind !== 'SPOT' && { type: undefined, spot: false }),
      active: this.safeString(raw, 'status') === 'TRADING',
      precision: { amount: this.safeNumber(raw, 'baseTick'), price: this.safeNumber(raw, 'quoteTick') },
      limits: {
        amount: { min: this.safeNumber(raw, 'baseMin'), max: this.safeNumber(raw, 'baseMax') },
        price: { min: this.safeNumber(raw, 'quoteMin'), max: this.safeNumber(raw, 'quoteMax') },
        cost: { min: this.safeNumber(raw, 'minNotional') },
      },
      info: raw,
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    const [tokens, networks] = await Promise.all([
      this.v3PublicGetToken(params),
      this.v3PublicGetTokenNetwork(params),
    ]);
    // Each row gets its currency id before the grouping, because the same currency has a
    // differently named token on each network.
    const namedTokens = rowsOf(tokens).map((raw) => ({ ...raw, _coin_id: this.currencyIdOfToken(raw) }));
    const tokensById = this.groupBy(namedTokens, '_coin_id');
    const networksById = this.groupBy(rowsOf(networks), 'token');
    // The walk goes over the tokens. A currency without network rows gets an empty list, and
    // network rows without a token are left out.
    return this.parseCurrencies(
      Object.entries(tokensById).map(([id, rows]) => ({
        _coin_id: id,
        _tokens_by_id: rows,
        _networks_by_id: this.safeList(networksById, id, []),
      })),
    );
  }

  /** "USDT" of the token "ETH_USDT" on the network "ETH". */
  private currencyIdOfToken(raw: Dict): string {
    // With network "ETH" the prefix is "ETH_", so "ETH_USDT" gives "USDT". A token without that
    // prefix keeps its whole name.
    const prefix = `${this.safeString(raw, 'network')}_`;
    const id = this.safeString(raw, 'token', '');
    return id.startsWith(prefix) ? id.slice(prefix.length) : id;
  }

  /** A currency is a token of its own on each network; the terms of that network stand in a second list. */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, '_coin_id');
    const code = this.safeCurrencyCode(id);
    // Indexed by network, so that each network row below can find its own token.
    const tokens = this.indexBy(this.safeRecords(raw, '_tokens_by_id'), 'network');
    const networks = this.safeRecords(raw, '_networks_by_id').map((network) => {
      const networkId = this.safeText(network, 'network');
      // A network without a token still yields a record; its precision and token name then have
      // nothing to be read from.
      const token = this.safeDict(tokens, networkId ?? '', {});
      const record = this.safeNetwork({
        id: networkId,
        network: this.networkIdToCode(networkId, code),
        deposit: this.safeString(network, 'allowDeposit') === '1',
        withdraw: this.safeString(network, 'allowWithdraw') === '1',
        fee: this.safeNumber(network, 'withdrawalFee'),
        precision: this.safeTickSize(token, 'decimals'),
        limits: { withdraw: { min: this.safeNumber(network, 'minimumWithdrawal') } },
        info: { network, token },
      });
      // Set after `safeNetwork`, so that `active` stays undefined whatever that call returns.
      // `currencyNetworkId` keeps the full token name, such as "ETH_USDT".
      return { ...record, active: undefined, currencyNetworkId: this.safeText(token, 'token') };
    });
    return this.safeCurrencyStructure({
      id,
      code,
      type: 'crypto',
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /**
   * Prefers ETH, otherwise takes the first network in key order. A currency without networks gives
   * undefined.
   */
  defaultNetworkCodeForCurrency(code: string): Str {
    const codes = Object.keys(this.currency(code).networks);
    return codes.includes('ETH') ? 'ETH' : codes[0];
  }

  /** The currency's token on the network that the parameters name, and the parameters without that. */
  getDedicatedNetworkId(currency: Currency, params: Dict): [tokenId: Str, params: Dict] {
    const [wanted, query] = this.handleNetworkCodeAndParams(params);
    // If no network is named, the lookup falls back to an empty key, finds nothing, and the error
    // below lists the codes to choose from.
    const network = this.safeDict(currency.networks, this.networkIdToCode(wanted, currency.code) ?? '');
    if (network) return [this.safeString(network, 'currencyNetworkId'), query];
    throw new BadRequest(
      `${this.id}  can not determine a network code, please provide unified "network" param, one from the following: ${this.json(Object.keys(currency.networks))}`,
    );
  }
}
