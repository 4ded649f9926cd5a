/*
 * Fetches currencies, markets, prices, candles, trades and balances, and turns the exchange's raw
 * records into the shared structures. A fetch method builds a request, takes the list out of the
 * answer's result and hands it to the matching parse method. Apart from fetchCurrencies and
 * fetchMarkets, the fetch methods wait for loadMarkets first, because ids and symbols are looked
 * up among the loaded markets. The trade lists share two helpers that settle where a page ends,
 * endOfWeek and then withLastNanosecond, whose value replaces the first one. Parameters of the
 * caller are spread last into requests, so they win over the computed fields.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Balance,
  Currency,
  Dict,
  Int,
  Market,
  OHLCV,
  Strings,
  Ticker,
  Trade,
} from '../../base/records.ts';
import { CryptocomCore } from './core.ts';

/**
 * Goes to candleWindow as the limit for callers who name none.
 */
const MOST_CANDLES = 300;
const WEEK = 7 * 86_400_000;

/**
 * An instrument type that is not listed here gives an undefined type, which parseMarket and
 * fetchMarkets treat as a kind of its own.
 */
const marketTypes = { CCY_PAIR: 'spot', PERPETUAL_SWAP: 'swap', FUTURE: 'future', WARRANT: 'option' };

/** Currencies, markets and their prices; the balance of the account. */
export class CryptocomMarketData extends CryptocomCore {
  /** Only accounts are told the currencies; without a login they are derived from the markets. */
  override async fetchCurrencies(params: Dict = {}) {
    const [isSkipped, query] = this.handleOptionAndParams(params, 'fetchCurrencies', 'skipFetchCurrencies');
    // Passing false makes the check answer instead of throw, so a caller without keys gets an
    // empty result and no request is sent.
    if (isSkipped || !this.checkRequiredCredentials(false)) return {};
    try {
      const currencies = await this.fetchCurrencyMap(query);
      // The id of a currency is just its key in the map. It is written into each item here, since
      // parseCurrency sees only the item.
      return this.parseCurrencies(this.addKeyInArrayItems(currencies, '_coin_id'));
    } catch (error) {
      // The list fails now and then, and the markets can do without it.
      if (String(error).includes('SYS_ERROR')) return {};
      throw error;
    }
  }

  /** What the exchange tells about its currencies, by their ids. */
  protected async fetchCurrencyMap(params: Dict): Promise<Dict> {
    const { result } = await this.v1PrivatePostPrivateGetCurrencyNetworks(params);
    return this.safeDict(result, 'currency_map', {});
  }

  override parseCurrency(raw: Dict): Currency {
    // The id that fetchCurrencies put in is taken out again, so that info holds only what the
    // exchange sent.
    const { _coin_id: id, ...info } = raw;
    const code = this.safeCurrencyCode(id);
    const networks = this.safeList(raw, 'network_list', []).map((network: Dict) => ({
      id: this.safeString(network, 'network_id'),
      network: this.networkIdToCode(this.safeString(network, 'network_id'), code),
      deposit: this.safeBool(network, 'deposit_enabled', false),
      withdraw: this.safeBool(network, 'withdraw_enabled', false),
      fee: this.safeNumber(network, 'withdrawal_fee'),
      limits: { withdraw: { min: this.safeNumber(network, 'min_withdrawal_amount') } },
      info: network,
    }));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'full_name'),
      type: 'crypto',
      networks: this.indexBy(networks, 'network'),
      info,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const { result } = await this.v1PublicGetPublicGetInstruments(params);
    const markets = this.parseMarkets(this.safeList(result, 'data', []));
    // An instrument of a new kind has the symbol of the pair, whose place it must not take: the later one wins.
    return [...markets.filter(({ type }) => !type), ...markets.filter(({ type }) => type)];
  }

  override parseMarket(raw: Dict): Market {
    const quoteId = this.safeString(raw, 'quote_ccy');
    // Stays undefined for an unlisted kind. The lines below depend on the difference between that
    // and 'spot'.
    const type = this.safeString(marketTypes, this.safeString(raw, 'inst_type', ''));
    // An unlisted kind is built as if it were spot, because buildMarket is given a definite type.
    // It still gets a settle currency and a contract size of 1, as its type is not 'spot'. A
    // PERPETUAL_SWAP quoted in USD settles in USD, and its contract size is 1 if the exchange
    // names none. Margin counts as enabled if either buying or selling on margin is.
    const market = this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'base_ccy'),
      quoteId,
      ...(type !== 'spot' && { settleId: quoteId }),
      type: type ?? 'spot',
      margin: this.safeBool(raw, 'margin_buy_enabled') || this.safeBool(raw, 'margin_sell_enabled'),
      active: this.safeBool(raw, 'tradable'),
      contractSize: this.safeNumber(raw, 'contract_size', type === 'spot' ? undefined : 1),
      expiry: this.safeIntegerOmitZero(raw, 'expiry_timestamp_ms'),
      strike: this.safeNumber(raw, 'strike'),
      optionType: this.safeStringLower(raw, 'put_call'),
      precision: {
        amount: this.safeNumber(raw, 'qty_tick_size'),
        price: this.safeNumber(raw, 'price_tick_size'),
      },
      limits: { leverage: { min: 1, max: this.safeNumber(raw, 'max_leverage') } },
      info: raw,
    });
    // Takes the borrowed spot type back for an unlisted kind: type, spot and contract all become
    // undefined. The missing type is also what fetchMarkets sorts by.
    return type ? market : Object.assign(market, { type, spot: undefined, contract: undefined });
  }

  /** Of one market or of all of them; the exchange has nothing in between. */
  override async fetchTickers(symbols?: Strings | string, params: Dict = {}) {
    // A single symbol becomes a list of one and a list stays as it is. Undefined is kept apart, as
    // it stands for all markets.
    const wanted = symbols === undefined ? undefined : [symbols].flat();
    if (wanted && wanted.length > 1) {
      throw new BadRequest(`${this.id} fetchTickers() symbols argument cannot contain more than 1 symbol`);
    }
    await this.loadMarkets();
    const request = { instrument_name: this.getMarketFromSymbols(wanted)?.id };
    const { result } = await this.v1PublicGetPublicGetTickers({ ...request, ...params });
    return this.parseTickers(this.safeList(result, 'data', []), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ownMarket = this.safeMarket(this.safeString(raw, 'i'), market, '_');
    const last = this.safeString(raw, 'a');
    const ticker = {
      symbol: ownMarket.symbol,
      timestamp: this.safeInteger(raw, 't'),
      high: this.safeString(raw, 'h'),
      low: this.safeString(raw, 'l'),
      bid: this.safeString(raw, 'b'),
      ask: this.safeString(raw, 'k'),
      last,
      close: last,
      // The exchange gives a ratio: 0.05 is a rise by 5 %.
      percentage: Precise.stringMul(this.safeString(raw, 'c'), '100'),
      baseVolume: this.safeString(raw, 'v'),
      // This one is always in US dollars.
      quoteVolume: ownMarket.quote === 'USD' ? this.safeString(raw, 'vv') : undefined,
      info: raw,
    };
    // Prices and volumes are passed as strings, so no digits are lost before safeTicker works with
    // them.
    return this.safeTicker(ticker, ownMarket);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paging has to be decided before a request is built, as the paginated call makes the single
    // requests itself.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const terms = { defaultLimit: MOST_CANDLES, cutsLongRange: true };
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // Without since only the caller's limit is sent as count, and no start. With since the start
    // moves back by one candle: for '1m' parseTimeframe gives 60 seconds, so start_ts lies 60000
    // ms before start and the candle at start is included.
    const { result } = await this.v1PublicGetPublicGetCandlestick({
      instrument_name: market.id,
      timeframe: this.translate(this.timeframes, timeframe),
      count: since === undefined ? limit : count,
      // The exchange leaves out the candle that begins there.
      start_ts: since === undefined ? undefined : start - this.parseTimeframe(timeframe) * 1000,
      end_ts: end,
      ...query,
    });
    return this.parseOHLCVs(this.safeList(result, 'data', []), market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 't'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The depth is at most 50. A limit of 10 stays 10 and 200 becomes 50; a missing limit or 0
    // becomes 50 too.
    const request = { instrument_name: this.marketId(symbol), depth: Math.min(limit || 50, 50) };
    const { result } = await this.v1PublicGetPublicGetBook({ ...request, ...params });
    // The book comes as an entry of a list, and the first one is taken.
    const [book] = this.safeList(result, 'data', []);
    return this.parseOrderBook(book, symbol, this.safeInteger(book, 't'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchTrades', symbol, since, limit, params);
    }
    const market = this.market(symbol);
    const [end_ts, query] = this.endOfWeek(since, params);
    const request = { instrument_name: market.id, start_ts: since, end_ts, count: limit };
    // The end from withLastNanosecond must come after the request, because it replaces the end_ts
    // computed from since.
    const { result } = await this.v1PublicGetPublicGetTrades({
      ...request,
      ...this.withLastNanosecond('end_ts', query),
    });
    return this.parseTrades(this.safeList(result, 'data', []), market, since, limit);
  }

  /** Where a list of trades ends, which spans a week at most, and the parameters without the caller's own end. */
  protected endOfWeek(since: Int, params: Dict): [end: Int, params: Dict] {
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // Infinity makes the comparison below fail when there is no start, so that only the caller's
    // own end counts.
    const last = since === undefined ? Infinity : since + WEEK;
    // The earlier of the two ends wins, and the week's end is sent only if it is already past. A
    // since of ten days ago gives an end three days ago. A since of two days ago would end five
    // days ahead, so until is returned, which is undefined if the caller gave none.
    return [last < (until ?? this.milliseconds()) ? last : until, query];
  }

  /** Of a page that goes on behind a record: the end is left out, and others may share the record's nanosecond. */
  protected withLastNanosecond(endField: string, { lastNanosecond, ...query }: Dict): Dict {
    if (lastNanosecond === undefined) return query;
    // Nanoseconds since 1970 have 19 digits, more than a number holds exactly, hence BigInt and a
    // string. One is added because the end is excluded: after 1700000000000000005 the request ends
    // at 1700000000000000006. Records of that last nanosecond are therefore delivered again.
    return { ...query, [endField]: String(BigInt(lastNanosecond) + 1n) };
  }

  /** Public trades have short names for what the account's own call by long ones. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The short name is tried first and the long one second. Fields that only the account's call
    // has, such as the order id and the fee, have no short name to fall back on. A fees value of
    // -0.02 becomes a cost of 0.02, and a positive one, which the account receives, becomes a
    // negative cost.
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'd', 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.safeInteger2(raw, 't', 'create_time'),
        symbol: this.safeSymbol(this.safeString2(raw, 'i', 'instrument_name'), market, '_'),
        side: this.safeStringLower2(raw, 's', 'side'),
        takerOrMaker: this.safeStringLower(raw, 'taker_side'),
        price: this.safeString2(raw, 'p', 'traded_price'),
        amount: this.safeString2(raw, 'q', 'traded_quantity'),
        fee: {
          currency: this.safeCurrencyCode(this.safeString(raw, 'fee_instrument_name')),
          // What the account pays is below zero.
          cost: Precise.stringNeg(this.safeString(raw, 'fees')),
        },
        info: raw,
      },
      market,
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.v1PrivatePostPrivateUserBalance(params));
  }

  override parseBalance(response: Dict): Balance {
    const balance = { info: response };
    // Only the first account of the answer is read.
    const [account] = this.safeList(response.result, 'data', []);
    for (const raw of this.safeList(account, 'position_balances', [])) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'instrument_name')), {
        total: this.safeString(raw, 'quantity'),
        used: this.safeString(raw, 'reserved_qty'),
      });
    }
    // What sits in an isolated position is tied to it, so its whole quantity counts as used: 100
    // gives a total of 100 and 100 used. A currency may come up in several positions as well as in
    // the loop above, and so may reach addBalanceEntry more than once.
    for (const position of this.safeList(account, 'isolated_positions', [])) {
      for (const raw of this.safeList(position, 'position_balances', [])) {
        const quantity = this.safeString(raw, 'quantity');
        const code = this.safeCurrencyCode(this.safeString(raw, 'instrument_name'));
        this.addBalanceEntry(balance, code, { total: quantity, used: quantity });
      }
    }
    return this.safeBalance(balance);
  }
}
