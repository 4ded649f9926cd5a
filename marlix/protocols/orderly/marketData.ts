// Markets and public data of the Orderly network: modetrade and woofipro.
import type { Currency, Dict, Int, Market, Network } from '../../base/records.ts';
import { partsOfMarketId, readSystemStatus, rowsOf } from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyCore } from './core.ts';

/**
 * Asks the network for its status, time, markets, books, candles and trades, and hands the answers
 * to shared parsers. The methods that take a symbol first await `loadMarkets`, because `market()`
 * turns the symbol into the id that the request carries. `fetchMarkets` feeds its rows to
 * `parseMarket`, which fixes how ids, codes, steps and limits are read. `currencyOfToken` does the
 * same for one token, but leaves the naming of its chains to a callback.
 */
const DEEPEST_BOOK = 1000;

/** Markets, and what happens on them. Order books and candles are told to users only. */
export class OrderlyMarketData extends OrderlyCore {
  override async fetchStatus(params: Dict = {}) {
    return readSystemStatus(await this.v1PublicGetPublicSystemInfo(params));
  }

  /**
   * Asks the same endpoint as `fetchStatus`; the time stands at the top of the answer, not under
   * `data`.
   */
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.v1PublicGetPublicSystemInfo(params), 'timestamp');
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(rowsOf(await this.v1PublicGetPublicInfo(params)));
  }

  /**
   * The fields for a builder are spread after the plain `baseId`, so they replace it: the base id
   * `ABC` with the builder `xyz` gives the `baseId` `ABC_xyz` and a `base` that ends in `-XYZ`.
   * Without a builder nothing is spread, and `base` is left to `buildMarket`.
   */
  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    const { baseId, quoteId, builder } = partsOfMarketId(id);
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      // Builders list coins that the network and others list, too.
      ...(builder && {
        baseId: `${baseId}_${builder}`,
        base: `${this.safeCurrencyCode(baseId)}-${builder.toUpperCase()}`,
      }),
      settleId: quoteId,
      contractSize: 1,
      precision: { amount: this.safeNumber(raw, 'base_tick'), price: this.safeNumber(raw, 'quote_tick') },
      limits: {
        amount: { min: this.safeNumber(raw, 'base_min'), max: this.safeNumber(raw, 'base_max') },
        price: { min: this.safeNumber(raw, 'quote_min'), max: this.safeNumber(raw, 'quote_max') },
        cost: { min: this.safeNumber(raw, 'min_notional') },
      },
      created: this.safeInteger(raw, 'created_time'),
      info: raw,
    });
  }

  /** The currency of a token; the venue says what it calls each chain, and what it keeps as its `info`. */
  protected currencyOfToken(
    raw: Dict,
    describeChain: (chain: Dict, code: string) => Pick<Network, 'network' | 'info'>,
  ): Currency {
    const id = this.safeString(raw, 'token');
    const code = this.safeCurrencyCode(id);
    // What `describeChain` returns is spread last, so its `network` and `info` win. The networks
    // are then keyed by that `network`, not by the chain's id.
    const networks = this.safeRecords(raw, 'chain_details').map((chain) =>
      this.safeNetwork({
        id: this.safeString(chain, 'chain_id'),
        fee: this.safeNumber2(chain, 'withdraw_fee', 'withdrawal_fee'),
        precision: this.safeTickSize(chain, 'decimals'),
        ...describeChain(chain, code),
      }),
    );
    return this.safeCurrencyStructure({
      id,
      code,
      networks: this.indexBy(networks, 'network'),
      limits: { withdraw: { min: this.safeNumber(raw, 'minimum_withdraw_amount'), max: undefined } },
      info: raw,
    });
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A limit of 5000 is sent as 1000, and a missing one stays undefined. A `max_level` in
    // `params` is spread later and is not capped.
    const request = { symbol: market.id, max_level: limit && Math.min(limit, DEEPEST_BOOK) };
    const { data } = await this.v1PrivateGetOrderbookSymbol({ ...request, ...params });
    const timestamp = this.safeInteger(data, 'timestamp');
    return this.parseOrderBook(data, market.symbol, timestamp, 'bids', 'asks', 'price', 'quantity');
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request has no start time: `since` goes to `parseOHLCVs` alone, and works on the rows
    // that came back.
    const response = await this.v1PrivateGetKline({
      symbol: market.id,
      type: this.translate(this.timeframes, timeframe),
      limit,
      ...this.withoutMarketType(params),
    });
    return this.parseOHLCVs(rowsOf(response), market, timeframe, since, limit);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // As with candles, `since` is not sent but passed to the parser.
    const response = await this.v1PublicGetPublicMarketTrades({ symbol: market.id, limit, ...params });
    return this.parseTrades(rowsOf(response), market, since, limit);
  }
}
