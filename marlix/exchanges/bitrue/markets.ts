/*
 * Turns the exchange's catalogue replies into unified markets and currencies, and answers whether
 * the service is up and what time it has. Markets come from three endpoints, one for each kind;
 * `fetchMarkets` picks the kinds from the options, asks for them side by side and passes the raw
 * records on to `parseMarket`. That method tells a contract from a spot pair by the presence of
 * `side`. Currencies come from the same endpoint as the spot markets.
 */
import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, ExchangeStatus, Market, Network } from '../../base/records.ts';
import { filterOf } from '../../protocols/records/marketFilters.ts';
import { BitrueCore } from './core.ts';
import { marketKinds } from './options.ts';

/**
 * The keys are also the list of supported kinds that `fetchMarkets` checks against, and `as const`
 * keeps the endpoint names literal so that `this[endpoint]` has a type.
 */
const catalogues = {
  spot: 'spotV1PublicGetExchangeInfo',
  linear: 'fapiV1PublicGetContracts',
  inverse: 'dapiV1PublicGetContracts',
} as const;

/** One would take the place of the real contract, whose coins are the same. */
const TEST_CONTRACT = 'S';

/** What the exchange trades, and whether it is up. */
export class BitrueMarkets extends BitrueCore {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.spotV1PublicGetPing(params);
    // An empty answer means up; one with content is taken as maintenance. A failed request is not
    // caught, so it rejects and gives no status.
    const status = this.isEmpty(this.recordOf(response)) ? 'ok' : 'maintenance';
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.spotV1PublicGetTime(params), 'serverTime');
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.safeList(await this.spotV1PublicGetExchangeInfo(params), 'coins'));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    // The coin's code goes along because the name of a chain is resolved together with the coin it
    // belongs to.
    const networks = this.safeRecords(raw, 'chainDetail').map((chain) => this.parseNetwork(chain, code));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'coinFulName'),
      type: 'crypto',
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  private parseNetwork(raw: Dict, code: string): Network {
    const id = this.safeText(raw, 'chain');
    return {
      id,
      network: this.networkIdToCode(id, code),
      active: undefined,
      deposit: this.safeBool(raw, 'enableDeposit'),
      withdraw: this.safeBool(raw, 'enableWithdraw'),
      fee: this.safeNumber(raw, 'withdrawFee'),
      precision: undefined,
      limits: {
        withdraw: { min: this.safeNumber(raw, 'minWithdraw'), max: this.safeNumber(raw, 'maxWithdraw') },
      },
      info: raw,
    };
  }

  override async fetchMarkets(params: Dict = {}) {
    const { fetchMarkets } = this.options;
    // The option may be a bare array or an object with `types`. An empty array asks for nothing
    // and gives an empty list.
    const wanted = Array.isArray(fetchMarkets)
      ? fetchMarkets
      : this.safeList(fetchMarkets, 'types', marketKinds);
    // Without this check an unknown kind such as "swap" would vanish silently, since the next step
    // walks the catalogue and not the wanted list.
    for (const kind of wanted) {
      if (Object.hasOwn(catalogues, kind)) continue;
      throw new ExchangeError(
        `${this.id} fetchMarkets() this.options fetchMarkets "${kind}" is not a supported market type`,
      );
    }
    // Results come in catalogue order, whatever order the option has, and a kind that is named
    // twice is requested once.
    const lists = Object.entries(catalogues)
      .filter(([kind]) => wanted.includes(kind))
      .map(async ([kind, endpoint]) => {
        const response = await this[endpoint](params);
        return kind === 'spot'
          ? this.parseMarkets(this.recordOf(response).symbols)
          : this.parseMarkets(this.recordsOf(response).filter(({ type }) => type !== TEST_CONTRACT));
      });
    // One failed catalogue rejects the whole call, so a partial list is never returned.
    return (await Promise.all(lists)).flat();
  }

  /** A contract has a `side`, 1 if it is linear and 0 if inverse, and an id such as "E-BTC-USDT". */
  override parseMarket(raw: Dict): Market {
    const id = this.safeText(raw, 'symbol');
    const side = this.safeInteger(raw, 'side');
    // "E-BTC-USDT" gives BTC and USDT, and the leading part is dropped. A spot id without hyphens
    // leaves both undefined, which is harmless as that branch reads its own fields.
    const [, baseId, quoteId] = id?.split('-') ?? [];
    // For "E-BTC-USDT", side 1 settles in USDT and side 0 in BTC.
    const terms =
      side === undefined
        ? { baseId: this.safeString(raw, 'baseAsset'), quoteId: this.safeString(raw, 'quoteAsset') }
        : {
            baseId,
            quoteId,
            settleId: side === 1 ? quoteId : baseId,
            linear: side === 1,
            inverse: side === 0,
          };
    const prices = filterOf(raw, 'PRICE_FILTER');
    const lots = filterOf(raw, 'LOT_SIZE');
    // Sizes are looked for in the filters first and then on the record itself, so both shapes of
    // record pass through here. A missing status counts as inactive, and the sign of `multiplier`
    // is dropped.
    return this.buildMarket({
      id,
      lowercaseId: id?.toLowerCase(),
      ...terms,
      active: ['TRADING', '1'].includes(this.safeString(raw, 'status', '')),
      contractSize: this.parseNumber(Precise.stringAbs(this.safeText(raw, 'multiplier'))),
      precision: {
        amount: this.safeTickSize(lots, 'volumeScale') ?? this.safeTickSize(raw, 'quantityPrecision'),
        price: this.safeTickSize(prices, 'priceScale') ?? this.safeTickSize(raw, 'pricePrecision'),
      },
      limits: {
        amount: {
          min: this.safeNumber(lots, 'minQty') ?? this.safeNumber(raw, 'minOrderVolume'),
          max: this.safeNumber(lots, 'maxQty') ?? this.safeNumber(raw, 'maxLimitVolume'),
        },
        price: { min: this.safeNumber(prices, 'minPrice'), max: this.safeNumber(prices, 'maxPrice') },
        cost: { min: this.safeNumber(lots, 'minVal') ?? this.safeNumber(raw, 'minOrderMoney') },
      },
      info: raw,
    });
  }
}
