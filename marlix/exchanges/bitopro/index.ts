/*
 * Connects the BitoPro spot exchange to the common Exchange interface: methods build a request,
 * call a typed endpoint operation and turn the answer into unified records. Requests pass through
 * sign, which adds login headers to those that are not public, and checkResponse judges the answer
 * by its HTTP status. Market ids and precision come from loadMarkets, so it runs before a symbol
 * is resolved. Currencies and withdrawal fees share one grouped list, while orders, trades and
 * transactions each have a single parser that serves several endpoints. Histories share rangeOf
 * for their time span and limit.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, BadRequest, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositWithdrawFee,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Trade,
  Transaction,
} from '../../base/records.ts';
import {
  api,
  bookDepths,
  exceptions,
  features,
  listRules,
  options,
  orderStatuses,
  timeframes,
  tradingFees,
  transactionStatuses,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitoproApi extends Endpoints<typeof api> {}
/**
 * Declaration merging joins the interface above to this empty class. The two names must stay
 * equal, or calls such as publicGetTickers lose their types in the class below.
 */
export class BitoproApi extends Exchange {}

/**
 * Compares lower-case words only, which is why parseOrder lowers the type and side before asking.
 * The answer decides whether an amount is read as money or as quantity, both when sending and when
 * parsing.
 */
const isMarketBuy = (type: Str, side: Str) => type === 'market' && side === 'buy';
/**
 * Parameters that createOrderRequest reads by name from the caller's object. They are taken out of
 * the rest, so they are neither sent a second time under these names nor handed on as unread.
 */
const readApart = ['postOnly', 'post_only', 'timeInForce', 'clientOrderId'];
const HIGHEST_CLIENT_ID = 2_147_483_647;

/** Most currencies are listed by their id, some once for each network: "USDT (ETH-ERC20)". */
const listedName = /^([^ (]+) ?\(.*-(.+)\)$/;

/** An entry in the list of currencies, and what its name tells. */
interface Listing {
  /**
   * Shared by several entries when a currency is listed once for each network.
   */
  id: Str;
  /**
   * Undefined when the name tells no network; such an entry stands for the currency itself.
   */
  protocol: Str;
  raw: Dict;
}

/** BitoPro: spot markets; what is signed travels in a header, and periods without trades have no candle. */
export class bitopro extends BitoproApi {
  override describe(): Dict {
    // Merged over the inherited description. Within `has`, later spreads win, so the explicit
    // lists override what spotOnly() sets.
    return this.deepExtend(super.describe(), {
      id: 'bitopro',
      name: 'BitoPro',
      countries: ['TW'],
      version: 'v3',
      rateLimit: 100,
      pro: true,
      orderRules: { types: 'any' },
      listPlaces: ['orderId', 'tradeId'],
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder cancelOrders createOrder createStopOrder createTriggerOrder fetchBalance
          fetchClosedOrders fetchCurrencies fetchDeposits fetchDepositWithdrawFees fetchMarkets fetchMyTrades
          fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchTicker fetchTickers fetchTrades
          fetchTradingFees fetchWithdrawal fetchWithdrawals withdraw`),
        ...emulates('fetchDepositWithdrawFee'),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs editOrder fetchDepositAddress
          fetchDepositsWithdrawals fetchOrderTrades fetchTime fetchTradingFee fetchTransactionFees fetchTransactions
          fetchTransfer fetchTransfers fetchVolatilityHistory transfer`),
      },
      timeframes,
      urls: {
        api: { rest: 'https://api.bitopro.com/v3' },
        www: 'https://www.bitopro.com',
        fees: 'https://www.bitopro.com/fees',
      },
      api,
      fees: { trading: tradingFees },
      options,
      features,
      exceptions,
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    // The parser receives groups of listings rather than single raw records, so parseCurrency
    // takes a list.
    return this.parseCurrencies(await this.fetchListings(params));
  }

  /** By the id of their currency. */
  private async fetchListings(params: Dict): Promise<{ [id: string]: Listing[] }> {
    const response = await this.publicGetProvisioningCurrencies(params);
    const listings = this.safeRecords(response, 'data').map((raw) => {
      const name = this.safeString(raw, 'currency');
      // "USDT (ETH-ERC20)" gives the id "USDT" and the network "ERC20", the part after the last
      // hyphen. A plain "BTC" does not match, so the whole name becomes the id and the network
      // stays undefined.
      const [, id = name, network] = listedName.exec(name ?? '') ?? [];
      // A network that the options do not translate keeps its own name as the protocol.
      return { id, protocol: network && this.safeString(this.options.networks, network, network), raw };
    });
    // Brings the entries of one currency together, so that both parsers can see its own entry
    // beside those of its networks.
    return this.groupBy(listings, 'id');
  }

  override parseCurrency(listings: Listing[]): Currency {
    // Needs at least one listing. A group made by fetchListings has one, as it exists only because
    // an entry fell into it; all its entries share this id.
    const id = listings[0]!.id;
    const code = this.safeCurrencyCode(id);
    // The entry without a protocol, if there is one, speaks for the currency as a whole; the
    // others become networks below.
    const own = listings.find(({ protocol }) => !protocol)?.raw;
    const networks = listings
      .filter(({ protocol }) => protocol)
      .map(({ protocol, raw }) =>
        this.safeNetwork({
          id: protocol,
          network: this.networkIdToCode(protocol, code),
          ...this.transferTerms(raw),
          info: raw,
        }),
      );
    // The order of the fields matters: `active` is first true if some network is active, and the
    // currency's own terms then overwrite it where such an entry exists. A currency listed only as
    // "USDT (ETH-ERC20)" and "USDT (TRX-TRC20)" has no fee or limits of its own here, and its
    // `info` is the list of both raw entries.
    return this.safeCurrencyStructure({
      id,
      code,
      type: this.inArray(code, this.options.fiatCurrencies) ? 'fiat' : 'crypto',
      active: networks.some(({ active }) => active),
      ...(own && this.transferTerms(own)),
      networks: this.indexBy(networks, 'network'),
      info: own ?? listings.map(({ raw }) => raw),
    });
  }

  /**
   * Used for a currency and for a network alike, so both report the same fields. `active` needs
   * deposits and withdrawals together: with deposits on and withdrawals off it is false. The
   * limits concern withdrawals alone.
   */
  private transferTerms(raw: Dict) {
    const deposit = this.safeBool(raw, 'deposit');
    const withdraw = this.safeBool(raw, 'withdraw');
    const range = { min: this.safeNumber(raw, 'minWithdraw'), max: this.safeNumber(raw, 'maxWithdraw') };
    const fee = this.safeNumber(raw, 'withdrawFee');
    return { active: deposit && withdraw, deposit, withdraw, fee, limits: { withdraw: range } };
  }

  override async fetchMarkets() {
    const response = await this.publicGetProvisioningTradingPairs();
    return this.parseMarkets(response.data);
  }

  override parseMarket(raw: Dict): Market {
    // `uppercaseId` is kept for cancelOrders, whose request names the pair in capitals. A market
    // counts as active unless `maintain` is true, so a missing flag leaves it active. For amounts,
    // `amountPrecision` goes before `basePrecision`, which is read only when the first gives
    // nothing.
    return this.buildMarket({
      id: this.safeString(raw, 'pair'),
      uppercaseId: this.safeStringUpper(raw, 'pair'),
      baseId: this.safeCurrencyCode(this.safeString(raw, 'base')),
      quoteId: this.safeCurrencyCode(this.safeString(raw, 'quote')),
      active: !this.safeBool(raw, 'maintain'),
      precision: {
        price: this.safeTickSize(raw, 'quotePrecision'),
        amount: this.safeTickSize(raw, 'amountPrecision') ?? this.safeTickSize(raw, 'basePrecision'),
      },
      limits: {
        amount: {
          min: this.safeNumber(raw, 'minLimitBaseAmount'),
          max: this.safeNumber(raw, 'maxLimitBaseAmount'),
        },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTickersPair({ pair: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetTickers();
    // The request takes no symbols; they are handed to the parser with the full list.
    return this.parseTickers(response.data, symbols);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    // Figures stay strings, so no digits are lost before safeTicker works with them.
    const ticker = {
      symbol: own.symbol,
      high: this.safeString(raw, 'high24hr'),
      low: this.safeString(raw, 'low24hr'),
      last: this.safeString(raw, 'lastPrice'),
      percentage: this.safeString(raw, 'priceChange24hr'),
      baseVolume: this.safeString(raw, 'volume24hr'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The limit is moved up to one of the depths in the table, and the surplus rows are cut off
    // again at the end. Without a limit, none is sent.
    const depth = limit && this.findNearestCeiling(bookDepths, limit);
    const response = await this.publicGetOrderBookPair({ pair: market.id, limit: depth, ...params });
    const book = this.parseOrderBook(response, market.symbol, undefined, 'bids', 'asks', 'price', 'amount');
    return this.cutOrderBook(book, limit);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTradesPair({ pair: market.id, ...params });
    // Neither `since` nor `limit` is sent, so they act only on the trades that this answer happens
    // to hold.
    return this.parseTrades(response.data, market, since, limit);
  }

  /** Public trades have no id, and their time is in seconds. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    // The id also decides the unit of time below. Without one, a timestamp of 1700000000 is read
    // as seconds and becomes 1700000000000; with one, the number is taken as milliseconds already.
    const id = this.safeText(raw, 'tradeId');
    const fee = this.safeText(raw, 'fee');
    // Kept apart from false: when the field is missing the role stays undefined instead of turning
    // into "maker".
    const isTaker = this.safeBool(raw, 'isTaker');
    // Own trades name their side in `action`. Public ones fall back on `isBuyer`, where anything
    // but true reads as a sell.
    return this.safeTrade(
      {
        id,
        order: this.safeString(raw, 'orderId'),
        timestamp:
          id === undefined ? this.safeTimestamp(raw, 'timestamp') : this.safeInteger(raw, 'timestamp'),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'type'),
        side: this.safeStringLower(raw, 'action') || (raw.isBuyer === true ? 'buy' : 'sell'),
        takerOrMaker: isTaker === undefined ? undefined : isTaker ? 'taker' : 'maker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString2(raw, 'amount', 'baseAmount'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeSymbol')) },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Must come before the window is worked out: the paged helper is given the original `since`,
    // `limit` and parameters and does the splitting itself.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    // Turns `since`, `limit` and the caller's parameters into a start and an end, which this
    // endpoint takes in seconds. `count` is the number of candles finally wanted, and is used
    // again when cutting and filling.
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, params, {
      defaultLimit: 500,
      maxLimit: 75000,
      inSeconds: true,
    });
    const request = {
      pair: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      from: start,
      to: end,
    };
    const response = await this.publicGetTradingHistoryPair({ ...request, ...query });
    const candles = this.parseOHLCVs(response.data, market, timeframe, since, count);
    const seconds = this.parseTimeframe(timeframe);
    // The start is rounded down to a whole period, so that filling begins on the grid: with
    // one-minute candles a `since` of 90000 becomes 60000. Without `since`, filling begins at the
    // first candle.
    return this.insertMissingCandles(candles, seconds, since && since - (since % (seconds * 1000)), count);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 'timestamp'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  /**
   * Fills each whole period that is missing before or between ascending candles with a flat one. Months and weeks lie
   * off any even grid, so periods are counted from the last candle.
   */
  insertMissingCandles(candles: OHLCV[], timeframeSeconds: number, start: Int, limit: number): OHLCV[] {
    // Example with a period of 60000, a start of 0 and candles at 60000 (close 12) and 240000:
    // flat candles at 12 are put in at 0, 120000 and 180000, which makes five in all. With a limit
    // of 3 the result ends at 120000.
    const periodMs = timeframeSeconds * 1000;
    const filled: OHLCV[] = [];
    // The opening time of the next period not yet covered. If undefined, it is set from the first
    // candle that has a time, so nothing is filled before that one.
    let expected = start;
    for (const candle of candles) {
      const [time] = candle;
      // A candle without a time cannot be placed in the order, so it is left out.
      if (time === undefined) continue;
      // A gap repeats the close before it. Ahead of the first candle there is none, so that
      // candle's own close is used.
      const close = (filled.at(-1) ?? candle)[4];
      // Fills only while a whole period fits before the candle. With a period of 30 days and
      // candles on 1 January and 1 February, one day is left over, and no false candle appears.
      for (expected ??= time; expected + periodMs <= time && filled.length < limit; expected += periodMs) {
        filled.push([expected, close, close, close, close, 0]);
      }
      // Checked again after the gap, as the flat candles may have used up the limit; otherwise the
      // real candle would go one beyond it.
      if (filled.length >= limit) break;
      filled.push(candle);
      // Counted from the real candle and not from the earlier expectation, so a period of uneven
      // length does not shift those after it.
      expected = time + periodMs;
    }
    // Nothing is added after the last candle, even if the limit leaves room.
    return filled;
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetProvisioningLimitationsAndFees(params);
    const lowestTier = this.recordOf(response.tradingFeeRate);
    // The callback takes no market, so every market gets the same maker and taker rates.
    return this.tradingFeesOfMarkets(() => ({
      info: lowestTier,
      maker: this.safeNumber(lowestTier, 'makerFee'),
      taker: this.safeNumber(lowestTier, 'takerFee'),
      percentage: true,
      tierBased: true,
    }));
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAccountsBalance(params);
    // An answer that stayed text goes on as it is, to be refused.
    return this.parseBalance(typeof response === 'string' ? response : this.safeList(response, 'data', []));
  }

  override parseBalance(entries: Dict[] | string) {
    const balance = { info: entries };
    // The exchange's `amount` is the whole holding and `available` the free part; what is in use
    // is left to safeBalance.
    for (const raw of this.recordsOf(entries)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        total: this.safeString(raw, 'amount'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * A market buy names what it may spend: the amount times the price, or the parameter `cost`. Only the type "stop_limit"
   * waits; it needs the parameters `triggerPrice` and `condition`. A `clientOrderId` is a whole number from 1 to
   * 2147483647.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Has to come first, because createOrderRequest rounds by the market's precision and does not
    // load markets itself.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOrdersPair(request);
    // The answer repeats the amount, which is no quantity where it was a sum to spend.
    const raw = isMarketBuy(type, side) ? this.omit(response, 'amount') : response;
    // The parsed answer must carry an id, so an answer without one is not returned as a placed
    // order.
    return this.requireOrderId(this.parseOrder(raw, this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The stop type is recognised in any case of letters, unlike "limit" and "market" below.
    const isStop = type.toUpperCase() === 'STOP_LIMIT';
    // Both trigger names leave `rest` here, while `condition` stays in it and reaches the request
    // with the remaining parameters.
    const { triggerPrice, stopPrice, ...rest } = this.omit(params, readApart);
    const timeInForce = this.safeStringUpper(params, 'timeInForce');
    const isPostOnly = this.isPostOnly(type === 'market', timeInForce === 'POST_ONLY', params);
    // A post-only order has its timeInForce replaced by POST_ONLY in the request, so the caller's
    // value is answered for. For other orders it is handed over as unread, and so are trigger
    // prices on an order that is no stop.
    if (!isPostOnly) this.refuseUnreadParameters('createOrder', { timeInForce });
    if (!isStop) this.refuseUnreadParameters('createOrder', { triggerPrice, stopPrice });
    const trigger = triggerPrice ?? stopPrice;
    // Names the first thing missing, the trigger before the condition, and is false when both are
    // there. A trigger of 0 counts as missing. It is worked out for every order, so the check
    // below must also ask whether this is a stop.
    const missing = !trigger ? 'triggerPrice' : !rest.condition && 'condition';
    if (isStop && missing) {
      throw new InvalidOrder(
        `${this.id} createOrder() requires a ${missing} parameter for STOP_LIMIT orders`,
      );
    }
    // A stop order needs its limit price too: with price 100 and triggerPrice 95, `price` is sent
    // as 100 and `stopPrice` as 95.
    const isLimit = isStop || type === 'limit';
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    // For a market buy of 2 at a price of 50 the cost is 100, and that sum is sent as the amount.
    // Other orders have no cost, and the `??` below then falls back on the quantity.
    const [cost, query] = isMarketBuy(type, side)
      ? this.marketBuyCost(amount, price, rest)
      : [undefined, rest];
    return {
      type,
      pair: this.marketId(symbol),
      action: side,
      amount: this.costToPrecision(symbol, cost) ?? this.amountToPrecision(symbol, amount),
      timestamp: this.milliseconds(),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      stopPrice: isStop ? this.priceToPrecision(symbol, trigger) : undefined,
      timeInForce: isPostOnly ? 'POST_ONLY' : timeInForce,
      clientId: this.clientIdOf(this.safeText(params, 'clientOrderId')),
      ...this.refuseUnreadParameters('createOrder', query),
    };
  }

  /**
   * The pattern refuses texts that Number() alone would accept, such as "007", "1.5" or "1e3"; the
   * upper bound then stops digits that run too high, such as "2147483648". Undefined passes
   * through, as the id is optional.
   */
  private clientIdOf(clientOrderId: Str): Int {
    if (clientOrderId === undefined) return undefined;
    const id = Number(clientOrderId);
    if (/^[1-9]\d*$/.test(clientOrderId) && id <= HIGHEST_CLIENT_ID) return id;
    throw new BadRequest(
      `${this.id} createOrder() requires a clientOrderId between 1 and ${HIGHEST_CLIENT_ID}, not ${clientOrderId}`,
    );
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // The pair is part of the endpoint's path, so an order cannot be cancelled by its id alone.
    const market = await this.requiredMarket('cancelOrder', symbol);
    const response = await this.privateDeleteOrdersPairId({ id, pair: market.id, ...params });
    return this.requireOrderId(this.parseOrder(response, market), 'cancelOrder');
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    // The body maps a pair in capitals to its order ids, as in { BTC_TWD: ["1", "2"] }. If the
    // market has no `uppercaseId`, its id is raised here.
    const response = await this.privatePutOrders({
      [market.uppercaseId ?? market.id.toUpperCase()]: ids,
      ...params,
    });
    return this.parseCancelOrders(response.data);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // Without a symbol the other endpoint is called, which cancels the orders of all pairs.
    const market = this.marketOrNull(symbol);
    const response = market
      ? await this.privateDeleteOrdersPair({ pair: market.id, ...params })
      : await this.privateDeleteOrdersAll(params);
    return this.parseCancelOrders(response.data);
  }

  /** Reads lists of order ids by market id. */
  parseCancelOrders(idsByMarket: Dict | undefined): Order[] {
    // Keys are lowered because market ids are looked up in lower case, and "_" parts base from
    // quote. The answer tells nothing but ids, so the resulting orders hold only an id and a
    // symbol, and the id itself serves as `info`.
    return this.entriesOf(idsByMarket).flatMap(([marketId, ids]) =>
      this.parseEach(ids, (id) =>
        this.safeOrder({ info: id, id, symbol: this.safeSymbol(marketId.toLowerCase(), undefined, '_') }),
      ),
    );
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const response = await this.privateGetOrdersPairOrderId({ orderId: id, pair: market.id, ...params });
    return this.parseFoundOrder(response, market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    const response = await this.privateGetOrdersAllPair({
      pair: market.id,
      ...this.rangeOf(since, limit, params),
    });
    // `since` and `limit` were already sent with the request and are applied once more to what
    // came back.
    return this.parseOrders(response.data, market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetOrdersOpen({ pair: market?.id, ...params });
    // `since` and `limit` are not sent here, so they narrow only the answer. Without a symbol the
    // pair is undefined and no single market is named.
    return this.parseOrders(response.data, market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The status stands before the caller's parameters, so a `statusKind` given there wins. A
    // symbol is required, as fetchOrders demands one.
    return this.fetchOrders(symbol, since, limit, { statusKind: 'DONE', ...params });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    // Here the id of an order is no place in the list: the oldest trades of that order are picked out of a whole page.
    const isPicked = this.valueIsDefined(since) && params.orderId && !params.tradeId;
    // When trades of one order are picked out, the request asks for the table's largest page
    // instead of the caller's limit. A limit of 5 is then applied by parseTrades, after the
    // exchange has made its selection.
    const response = await this.privateGetOrdersTradesPair({
      pair: market.id,
      ...this.rangeOf(since, isPicked ? listRules.fetchMyTrades.most : limit, params),
    });
    return this.parseTrades(response.data, market, since, limit);
  }

  /** The part of a history that is wanted, with the caller's other parameters. */
  private rangeOf(since: Int, limit: Int, params: Dict): Dict {
    // The `until` parameter becomes `endTimestamp` and leaves the rest; what remains is spread
    // last and can override the start or the limit.
    const [request, query] = this.handleUntilOption('endTimestamp', { startTimestamp: since, limit }, params);
    return { ...request, ...query };
  }

  parseOrderStatus(status: Str): Str {
    // A status that the table does not know gives undefined, not the raw word.
    return this.safeString(orderStatuses, status ?? '');
  }

  /**
   * Reads the answers to creating, cancelling and fetching alike. They name the same things
   * differently, hence the pairs `id` and `orderId`, `createdTimestamp` and `timestamp`, `amount`
   * and `originalAmount`.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market, '_');
    const timeInForce = this.safeText(raw, 'timeInForce');
    const fee = this.safeString(raw, 'fee');
    // Type and side are lowered before isMarketBuy compares them; in capitals a market buy would
    // be taken for an ordinary order and its money for a quantity.
    const type = this.safeStringLower(raw, 'type');
    const side = this.safeStringLower(raw, 'action');
    const average = this.safeString(raw, 'avgExecutionPrice');
    const cost = this.safeString(raw, 'total');
    // For a market buy the quantity is worked out from the money: a total of 1000 at an average of
    // 50 gives 20 filled, and `amount` is not set. A client id of 0 is dropped, since valid ones
    // start at 1, and a fee appears only when it is above zero.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'id', 'orderId'),
        clientOrderId: this.omitZero(this.safeText(raw, 'clientId')),
        timestamp: this.safeInteger2(raw, 'createdTimestamp', 'timestamp'),
        lastTradeTimestamp: this.safeInteger(raw, 'updatedTimestamp'),
        symbol: own.symbol,
        type,
        side,
        timeInForce,
        postOnly: timeInForce === 'POST_ONLY' || undefined,
        price: this.safeString(raw, 'price'),
        average,
        // The amounts of a market buy may count money.
        ...(isMarketBuy(type, side)
          ? { cost, filled: Precise.stringDiv(cost, average) }
          : {
              amount: this.safeString2(raw, 'amount', 'originalAmount'),
              filled: this.safeString(raw, 'executedAmount'),
              remaining: this.safeString(raw, 'remainingAmount'),
            }),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        fee: Precise.stringGt(fee, '0') && {
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeSymbol')),
          cost: fee,
        },
        info: raw,
      },
      own,
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const currency = await this.requiredCurrency('fetchDeposits', code);
    const request = { currency: currency.id, ...this.rangeOf(since, limit, params) };
    const response = await this.privateGetWalletDepositHistoryCurrency(request);
    // The raw records do not tell a deposit from a withdrawal and parseTransaction sets no type,
    // so it is added here.
    return this.parseTransactions(response.data, currency, since, limit, { type: 'deposit' });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const currency = await this.requiredCurrency('fetchWithdrawals', code);
    const request = { currency: currency.id, ...this.rangeOf(since, limit, params) };
    const response = await this.privateGetWalletWithdrawHistoryCurrency(request);
    return this.parseTransactions(response.data, currency, since, limit, { type: 'withdrawal' });
  }

  override async fetchWithdrawal(id: string, code?: Str, params: Dict = {}) {
    const currency = await this.requiredCurrency('fetchWithdrawal', code);
    // The exchange's `serial` is the id that parseTransaction reports, so ids from
    // fetchWithdrawals can be used here.
    const response = await this.privateGetWalletWithdrawCurrencySerial({
      serial: id,
      currency: currency.id,
      ...params,
    });
    return this.parseTransaction(this.recordOf(response.data), currency);
  }

  /** A currency that is no longer listed still has its history. */
  private async requiredCurrency(methodName: string, code: Str): Promise<Currency> {
    // Checked before markets are loaded, so a missing code costs no request.
    if (!code) throw new ArgumentsRequired(`${this.id} ${methodName}() requires the code argument`);
    await this.loadMarkets();
    return this.safeCurrency(code);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // Unlike in the currency list, there is no fallback on the given name: a network that the
    // options do not know is refused before anything is sent. With no network given, the protocol
    // is left undefined.
    const protocol = network && this.safeString(this.options.networks, network.toUpperCase());
    if (network && !protocol) throw new NotSupported(`${this.id} invalid network ${network.toUpperCase()}`);
    const request = {
      currency: currency.id,
      amount: this.numberToString(amount),
      address,
      protocol,
      message: memo,
    };
    const response = await this.privatePostWalletWithdrawCurrency({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.data), currency));
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * "MAIN" stands for the currency's own chain, so its code takes the place of the network: a BTC
   * record with "MAIN" is looked up as "BTC". There is a single address, taken as the destination;
   * no sender is set.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    const protocol = this.safeString(raw, 'protocol');
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'message');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'serial'),
      txid: this.safeString(raw, 'txid'),
      currency: code,
      network: this.networkIdToCode(protocol === 'MAIN' ? code : protocol, code),
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      timestamp: this.safeInteger(raw, 'timestamp'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      fee: { currency: code, cost: this.safeNumber(raw, 'fee') },
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees(await this.fetchListings(params), codes);
  }

  /**
   * Works on the same groups as parseCurrency. The entry without a protocol is marked as the
   * default chain and supplies `info`; if there is none, `info` is the list of all raw entries.
   * Only withdrawal fees are read.
   */
  override parseDepositWithdrawFee(listings: Listing[], currency?: Currency): DepositWithdrawFee {
    const chains = listings.map(({ protocol, raw }) => ({
      network: this.networkIdToCode(protocol, currency?.code),
      fee: this.safeNumber(raw, 'withdrawFee'),
      isDefault: !protocol,
    }));
    const own = listings.find(({ protocol }) => !protocol)?.raw;
    return this.feesOfChains(own ?? listings.map(({ raw }) => raw), chains);
  }

  override sign(path: string, group: string, method: string, params: Dict, given?: Dict): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    // For POST and PUT the fields travel in the body and the query stays empty; for other methods
    // what the path did not use goes into the query.
    const hasBody = method === 'POST' || method === 'PUT';
    const url = this.withQuery(`${this.urls.api.rest}/${filledPath}`, hasBody ? {} : fields);
    const headers = { ...given, 'X-BITOPRO-API': 'marlix' };
    // Public requests leave before the credentials are checked, so market data can be read without
    // keys.
    if (group === 'public') return { url, method, headers };
    this.checkRequiredCredentials();
    // A body repeats what stands in the path; without a body only a nonce is signed.
    const body = hasBody ? this.json(params) : undefined;
    // Built from the very string that is sent as the body, so that the signed payload and the body
    // agree to the letter.
    const payload = this.stringToBase64(body ?? this.json({ nonce: this.nextNonce(this.milliseconds()) }));
    // The signature is an HMAC with SHA-384 over the base64 text, not over the JSON inside it, and
    // the same text goes along in the payload header.
    const login = {
      'X-BITOPRO-APIKEY': this.apiKey,
      'X-BITOPRO-PAYLOAD': payload,
      'X-BITOPRO-SIGNATURE': this.hmac(payload, this.secret!, this.sha384),
    };
    return { url, method, body, headers: { ...headers, ...login } };
  }

  override checkResponse(response: Dict, message: string, httpCode: number) {
    // Success is judged by the HTTP status alone; a 2xx answer is passed without looking at its
    // body.
    if (httpCode >= 200 && httpCode < 300) return;
    const error = this.safeString(response, 'error');
    // The same error text is offered both as an exact key and for a broad match in the exception
    // tables.
    this.throwMatchedException(message, { exact: error, broad: error });
  }
}
