/*
 * Turns the exchange's replies on status, symbols and currencies into unified records, and finds
 * the currency id to send for a coin on a network. Spot and contract symbols come from two
 * endpoints; their parsers share the terms common to both kinds and pass the result to
 * `buildMarket`. Currencies arrive as one entry for a coin on a network, so entries are split,
 * grouped by code and folded into one currency with several networks. The raw entry stays in the
 * `info` of its network, and the way back from code to id reads the exchange's own id from there.
 */
import { Precise } from '../../base/precise.ts';
import type { Currencies, Dict, Market, Network, Str } from '../../base/records.ts';
import { BitmartCore } from './core.ts';

const PERPETUAL = 1;
const DATED = 2;

/** Status, markets and currencies. The exchange has one currency id for each network of a coin: "USDT-TRC20". */
export class BitmartMarkets extends BitmartCore {
  override async fetchStatus(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchStatus', undefined, params);
    const response = await this.publicGetSystemService(query);
    const services = this.safeRecords(response.data, 'service');
    // Each entry is a maintenance: it waits (0), is under way (1), or is done (2).
    const ofType = this.filterBy(services, 'service_type', type === 'swap' ? 'contract' : type);
    // With no entry for the type the status stays undefined. With entries it is 'ok' unless one
    // has status 1, so a list of 0 and 2 gives 'ok'. `eta` is the end of the first maintenance
    // under way.
    const underWay = ofType.find((service) => this.safeInteger(service, 'status') === 1);
    return {
      status: ofType.length > 0 ? (underWay ? 'maintenance' : 'ok') : undefined,
      updated: undefined,
      eta: this.safeInteger(underWay, 'end_time'),
      url: undefined,
      info: response,
    };
  }

  override async fetchMarkets(params: Dict = {}) {
    // Both requests run at once with the same parameters. If either fails the whole call fails, so
    // a caller never takes half of the markets for the full list.
    return (await Promise.all([this.fetchSpotMarkets(params), this.fetchContractMarkets(params)])).flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.publicGetSpotV1SymbolsDetails(params);
    return this.parseMarkets(this.safeRecords(response.data, 'symbols'), (raw) => this.parseSpotMarket(raw));
  }

  async fetchContractMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.publicGetContractPublicDetails(params);
    return this.parseMarkets(this.safeRecords(response.data, 'symbols'), (raw) =>
      this.parseContractMarket(raw),
    );
  }

  parseSpotMarket(raw: Dict): Market {
    // One field serves twice: as the step of the amount and as the smallest amount.
    const smallestAmount = this.safeNumber(raw, 'base_min_size');
    // The stricter of the two minimums becomes the limit: 5 to buy and 10 to sell gives 10, which
    // is enough on either side.
    const smallestCost = Precise.stringMax(
      this.safeString(raw, 'min_buy_amount'),
      this.safeString(raw, 'min_sell_amount'),
    );
    return this.buildMarket({
      ...this.commonTerms(raw),
      numericId: this.safeInteger(raw, 'symbol_id'),
      active: this.safeStringLower2(raw, 'status', 'trade_status') === 'trading',
      precision: { amount: smallestAmount, price: this.safeTickSize(raw, 'price_max_precision') },
      limits: {
        amount: { min: smallestAmount, max: this.safeNumber(raw, 'base_max_size') },
        cost: { min: this.parseNumber(smallestCost) },
      },
    });
  }

  parseContractMarket(raw: Dict): Market {
    const productType = this.safeInteger(raw, 'product_type');
    // A perpetual with an expiry of 0 gets undefined below, so 0 is not read as a date. A dated
    // contract keeps the value as it was read.
    const expiry = this.safeInteger(raw, 'expire_timestamp');
    const terms = this.commonTerms(raw);
    return this.buildMarket({
      ...terms,
      // Without a date to tell it apart it would take the symbol of the perpetual.
      ...(productType !== PERPETUAL && !expiry && { symbol: terms.id }),
      settleId: 'USDT',
      type: productType === PERPETUAL ? 'swap' : 'future',
      future: productType === DATED,
      linear: true,
      inverse: false,
      active: this.safeStringLower(raw, 'status') === 'trading',
      contractSize: this.safeNumber(raw, 'contract_size'),
      expiry: productType === DATED ? expiry : expiry || undefined,
      precision: {
        amount: this.safeNumber(raw, 'vol_precision'),
        price: this.safeNumber(raw, 'price_precision'),
      },
      limits: {
        leverage: { min: this.safeNumber(raw, 'min_leverage'), max: this.safeNumber(raw, 'max_leverage') },
        amount: { min: this.safeNumber(raw, 'min_volume'), max: this.safeNumber(raw, 'max_volume') },
      },
      created: this.safeInteger(raw, 'open_timestamp'),
    });
  }

  /**
   * The fees are the exchange-wide defaults, not values from the raw entry.
   */
  private commonTerms(raw: Dict) {
    return {
      id: this.safeText(raw, 'symbol'),
      baseId: this.safeString(raw, 'base_currency'),
      quoteId: this.safeString(raw, 'quote_currency'),
      maker: this.fees.trading.maker,
      taker: this.fees.trading.taker,
      info: raw,
    };
  }

  override async fetchCurrencies(params: Dict = {}): Promise<Currencies> {
    const response = await this.publicGetAccountV1Currencies(params);
    const entries = this.safeRecords(response.data, 'currencies').map((raw) => {
      // "USDT-TRC20" gives the id "USDT" and the suffix "TRC20". An id without a dash has no
      // suffix, and its network is then read from the `network` field of the entry.
      const [id, suffix] = this.splitCurrencyId(this.safeString(raw, 'currency'));
      const code = this.safeCurrencyCode(id);
      return { raw, id, code, network: this.parseNetwork(raw, suffix?.toUpperCase(), code) };
    });
    // Entries with the same code become one currency: "USDT-TRC20" and "USDT-ERC20" give one USDT
    // with two networks. Its id, name and info come from the first entry of the group, so they
    // depend on the order of the reply.
    const currencies = Object.values(this.groupBy(entries, 'code')).map((ofCoin) => {
      const { raw, id, code } = ofCoin[0]!;
      return this.safeCurrencyStructure({
        id,
        code,
        name: this.safeString(raw, 'name'),
        type: id?.includes('NFT') ? 'other' : 'crypto',
        networks: this.indexBy(
          ofCoin.map(({ network }) => network),
          'network',
        ),
        info: raw,
      });
    });
    return this.indexBy(currencies, 'code');
  }

  private parseNetwork(raw: Dict, suffix: Str, currencyCode: string): Network {
    // The suffix of the currency id goes before the `network` field.
    const id = suffix ?? this.safeString(raw, 'network');
    const code = this.networkIdToCode(id, currencyCode);
    const withdraw = this.safeBool(raw, 'withdraw_enabled');
    const deposit = this.safeBool(raw, 'deposit_enabled');
    // A network is active when both directions are enabled; a flag that is missing counts as
    // disabled.
    const network = this.safeNetwork({
      id,
      network: code,
      withdraw,
      deposit,
      active: Boolean(withdraw && deposit),
      fee: this.safeNumber(raw, 'withdraw_fee'),
      limits: { withdraw: { min: this.safeNumber(raw, 'withdraw_minsize') } },
      info: raw,
    });
    return { ...network, code };
  }

  /** The dash in the name of an NFT is no divider. */
  protected splitCurrencyId(id: Str): [currencyId: Str, networkId: Str] {
    if (id?.includes('NFT')) return [id, undefined];
    // A missing id gives two undefined parts. An empty part, as after the dash in "USDT-", also
    // becomes undefined, because the `??` in `parseNetwork` would keep an empty string and not
    // fall back to the `network` field.
    const [currencyId, networkId] = id?.split('-') ?? [];
    return [currencyId || undefined, networkId || undefined];
  }

  /** Without a network: the default one of the currency, else its own chain, else the first. */
  getCurrencyIdFromCodeAndNetwork(code: string, networkCode?: Str): string {
    const currency = this.currency(code);
    // A network that the caller names goes before the default. For USDT with the default TRC20,
    // the entry under TRC20 is found and its raw `currency`, "USDT-TRC20", is returned.
    const wanted = networkCode ?? this.defaultNetworkCode(currency.code);
    const listed = this.entriesOf(currency.networks);
    // A coin lists its own chain under the other of two codes: ETH, not ERC20.
    const network =
      this.safeDict(currency.networks, wanted ?? currency.code) ??
      listed.find(([own]) => wanted === undefined || this.isSameNetwork(own, wanted, currency.code))?.[1];
    // Without a wanted network this branch ends the search even when nothing is listed, and the
    // plain currency id is the fallback.
    if (network !== undefined || wanted === undefined)
      return this.safeString(network?.info, 'currency', currency.id);
    // A wanted network that is not listed still gives an id, built by the exchange's pattern of
    // coin, dash and network id.
    return `${currency.id}-${this.networkCodeToId(wanted, currency.code)}`;
  }
}
