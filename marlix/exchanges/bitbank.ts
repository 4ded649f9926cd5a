/*
 * Trades on bitbank's spot markets and reads its history, part of which the exchange keeps in
 * files by date or year. Ordinary calls load the markets, send one request and parse the `data` of
 * the answer; candles and paged trades first work out which files cover the wanted time and then
 * join their contents. A file that does not exist is taken as empty, while other failures are
 * passed on. Private requests are signed with a nonce, and answers that do not report success are
 * raised by `checkResponse` from a numeric code.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { errorTable } from '../base/errorTable.ts';
import { BadRequest, ExchangeError } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import { EARLIEST } from '../base/exchange/calls/pages.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import type {
  Balance,
  Currency,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  Order,
  OrderSide,
  OrderType,
  Str,
  Ticker,
  Trade,
  TradingFees,
  Transaction,
} from '../base/records.ts';

/**
 * The numbers are costs, weighed against the `rateLimit` of 100 ms: 1.66 stands for about 166 ms,
 * or six calls a second. 'spot/pairs' appears twice because the group `markets` reaches it without
 * a signature, so markets load without keys.
 */
const api = {
  public: {
    get: [
      '{pair}/ticker',
      'tickers',
      'tickers_jpy',
      '{pair}/depth',
      '{pair}/transactions',
      '{pair}/transactions/{yyyymmdd}',
      '{pair}/candlestick/{candletype}/{yyyymmdd}',
      '{pair}/circuit_break_info',
    ],
  },
  private: {
    get: [
      'user/assets',
      'user/spot/order',
      'user/spot/active_orders',
      'user/margin/positions',
      'user/spot/trade_history',
      'user/deposit_history',
      'user/unconfirmed_deposits',
      'user/deposit_originators',
      'user/withdrawal_account',
      'user/withdrawal_history',
      'spot/status',
      'spot/pairs',
    ],
    post: {
      'user/spot/order': 1.66,
      'user/spot/cancel_order': 1.66,
      'user/spot/cancel_orders': 1.66,
      'user/spot/orders_info': 1.66,
      'user/confirm_deposits': 1.66,
      'user/confirm_deposits_all': 1.66,
      'user/request_withdrawal': 1.66,
    },
  },
  markets: { get: ['spot/pairs'] },
} as const;

/**
 * Several codes share one entry, separated by spaces. A code that is missing here still raises, as
 * the general error at the end of `checkResponse`.
 */
const errorCodes = errorTable({
  BadRequest: '10000',
  AuthenticationError: '20001 20002 20003 20005',
  InvalidNonce: '20004',
  InvalidOrder: '40020 40021 50010 60005',
  OrderNotFound: '40013 40014 50009 50026 50027',
  CancelPending: '70019',
  PermissionDenied: '50008',
  InsufficientFunds: '50061 60001',
  OnMaintenance: '10007',
  ExchangeNotAvailable: '10001 10003 10008 70001 70002 70003 70011 70012',
  RequestTimeout: '10005',
  RateLimitExceeded: '10009',
});

/** The exchange answers with the code alone. */
const errorTexts = {
  10000: 'URL does not exist',
  10001: 'A system error occurred. Please contact support',
  10002: 'Invalid JSON format. Please check the contents of transmission',
  10003: 'A system error occurred. Please contact support',
  10005: 'A timeout error occurred. Please wait for a while and try again',
  10007: 'The exchange is under maintenance',
  10008: 'The exchange is busy. Please wait for a while and try again',
  10009: 'Too many requests. Please wait for a while and try again',
  20001: 'API authentication failed',
  20002: 'Illegal API key',
  20003: 'API key does not exist',
  20004: 'API Nonce does not exist',
  20005: 'API signature does not exist',
  20011: 'Two-step verification failed',
  20014: 'SMS authentication failed',
  30001: 'Please specify the order quantity',
  30006: 'Please specify the order ID',
  30007: 'Please specify the order ID array',
  30009: 'Please specify the stock',
  30012: 'Please specify the order price',
  30013: 'Trade Please specify either',
  30015: 'Please specify the order type',
  30016: 'Please specify asset name',
  30019: 'Please specify uuid',
  30039: 'Please specify the amount to be withdrawn',
  40001: 'The order quantity is invalid',
  40006: 'Count value is invalid',
  40007: 'End time is invalid',
  40008: 'end_id Value is invalid',
  40009: 'The from_id value is invalid',
  40013: 'The order ID is invalid',
  40014: 'The order ID array is invalid',
  40015: 'Too many specified orders',
  40017: 'Incorrect issue name',
  40020: 'The order price is invalid',
  40021: 'The trading classification is invalid',
  40022: 'Start date is invalid',
  40024: 'The order type is invalid',
  40025: 'Incorrect asset name',
  40028: 'uuid is invalid',
  40048: 'The amount of withdrawal is illegal',
  50003:
    'Currently, this account is in a state where you can not perform the operation you specified. Please contact support',
  50004: 'Currently, this account is temporarily registered. Please try again after registering your account',
  50005: 'Currently, this account is locked. Please contact support',
  50006: 'Currently, this account is locked. Please contact support',
  50008: 'User identification has not been completed',
  50009: 'Your order does not exist',
  50010: 'Can not cancel specified order',
  50011: 'API not found',
  50026: 'The order is already cancelled',
  50027: 'The order is already filled',
  50061: 'It exceeds what is available for new positions',
  60001: 'The number of possessions is insufficient',
  60002: 'It exceeds the quantity upper limit of the tender buying order',
  60003: 'The specified quantity exceeds the limit',
  60004: 'The specified quantity is below the threshold',
  60005: 'The specified price is above the limit',
  60006: 'The specified price is below the lower limit',
  70001: 'A system error occurred. Please contact support',
  70002: 'A system error occurred. Please contact support',
  70003: 'A system error occurred. Please contact support',
  70004: 'We are unable to accept orders as the transaction is currently suspended',
  70005: 'Order can not be accepted because purchase order is currently suspended',
  70006: 'We can not accept orders because we are currently unsubscribed ',
  70009: 'We are currently temporarily restricting orders to be carried out. Please use the limit order.',
  70010: 'We are temporarily raising the minimum order quantity as the system load is now rising.',
  70011: 'The system is busy. Please try again',
  70012: 'A system error occurred. Please contact support',
  70019: 'The order is being cancelled',
};

/**
 * The values are part of the candle paths, and `fetchCandleFile` also uses them to tell a known
 * timeframe from an unknown one.
 */
const timeframes = {
  '1m': '1min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '1hour',
  '4h': '4hour',
  '8h': '8hour',
  '12h': '12hour',
  '1d': '1day',
  '1w': '1week',
};

/** From four hours on, one file holds the candles of a year, otherwise those of a date. */
const SHORTEST_BY_YEAR = 4 * 60 * 60;
/**
 * In seconds, like the result of `parseTimeframe`; wherever it meets a time in milliseconds it has
 * to be multiplied by 1000.
 */
const DAY = 24 * 60 * 60;
/**
 * Caps the candles of one call when no limit is given, and is declared as the most under
 * `listRules` too.
 */
const MOST_CANDLES = 1000;

/**
 * An order cancelled after a partial fill is "canceled" all the same; the filled part shows only
 * in the amounts.
 */
const orderStatuses = {
  INACTIVE: 'open',
  UNFILLED: 'open',
  PARTIALLY_FILLED: 'open',
  FULLY_FILLED: 'closed',
  CANCELED_UNFILLED: 'canceled',
  CANCELED_PARTIALLY_FILLED: 'canceled',
  REJECTED: 'rejected',
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitbankApi extends Endpoints<typeof api> {}
export class BitbankApi extends Exchange {}

/** bitbank: spot markets. It tells no deposit address: `user/withdrawal_account` lists where withdrawals may go. */
export class bitbank extends BitbankApi {
  /**
   * The address for `markets` includes the version, but the one for `private` does not: there
   * `sign` adds it to the path, because the signature covers it.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitbank',
      name: 'bitbank',
      countries: ['JP'],
      version: 'v1',
      rateLimit: 100,
      hostname: 'bitbank.cc',
      orderRules: { types: 'any' },
      listRules: {
        fetchMyTrades: { most: 1000, days: Infinity },
        // More than 30 in one market are refused.
        fetchOpenOrders: { most: 100, picks: 'since until' },
        fetchTrades: { most: Infinity, picks: 'until' },
        fetchOHLCV: { most: MOST_CANDLES },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder
          fetchOrderBook fetchTicker fetchTrades fetchTradingFees withdraw`),
        ...lacks(`
          cancelAllOrders createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs
          fetchCurrencies fetchDepositAddress fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchTradingFee fetchTransfer fetchTransfers fetchVolatilityHistory transfer`),
      },
      timeframes,
      urls: {
        api: {
          public: 'https://public.{hostname}',
          private: 'https://api.{hostname}',
          markets: 'https://api.{hostname}/v1',
        },
        www: 'https://bitbank.cc',
        doc: 'https://github.com/bitbankinc/bitbank-api-docs',
      },
      api,
      features: spotOnlyFeatures({
        createOrder: {},
        fetchMyTrades: { limit: 1000 },
        fetchOrder: { symbolRequired: true },
        fetchOpenOrders: { limit: 1000, symbolRequired: true },
        fetchOHLCV: { limit: 1000 },
      }),
      exceptions: { exact: errorCodes },
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.marketsGetSpotPairs(params);
    return this.parseMarkets(this.safeList(response.data, 'pairs'));
  }

  override parseMarket(raw: Dict): Market {
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      baseId: this.safeString(raw, 'base_asset'),
      quoteId: this.safeString(raw, 'quote_asset'),
      active: this.safeBool(raw, 'is_enabled'),
      taker: this.safeNumber(raw, 'taker_fee_rate_quote'),
      maker: this.safeNumber(raw, 'maker_fee_rate_quote'),
      precision: {
        amount: this.safeTickSize(raw, 'amount_digits'),
        price: this.safeTickSize(raw, 'price_digits'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'unit_amount'), max: this.safeNumber(raw, 'limit_max_amount') },
      },
      info: raw,
    });
  }

  /**
   * The rates come with the list of pairs, so no keys are needed, and they are those of the
   * market, not of an account.
   */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.marketsGetSpotPairs(params);
    const fees = this.safeRecords(response.data, 'pairs').map((raw) => ({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'name')),
      maker: this.safeNumber(raw, 'maker_fee_rate_quote'),
      taker: this.safeNumber(raw, 'taker_fee_rate_quote'),
      percentage: true,
      tierBased: false,
    }));
    return this.indexBy(fees, 'symbol');
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetPairTicker({ pair: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  /**
   * The names are seen from the order book: `buy` is the best bid and `sell` the best ask.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      timestamp: this.safeInteger(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'buy'),
      ask: this.safeString(raw, 'sell'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'vol'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * `limit` has no effect: the exchange is not asked for a depth and the book is not cut.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = await this.publicGetPairDepth({ pair: market.id, ...params });
    return this.parseOrderBook(data, market.symbol, this.safeInteger(data, 'timestamp'));
  }

  /** The exchange has a file for each date or year (UTC): as many are read as the candles need, without a limit two at most. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paged reading is handed over whole; the rest of the method handles a single window.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const seconds = this.parseTimeframe(timeframe);
    // Four hours are 14400 seconds, exactly the bound, so "4h" is already read by year while "1h"
    // is read by date.
    const isByYear = seconds >= SHORTEST_BY_YEAR;
    // A day holds 1440 candles of one minute or 24 of one hour. A year holds 2190 of four hours,
    // 365 of a day and 52 of a week, rounded down. Where this passes 1000, the default limit below
    // stays at 1000.
    const candlesInFile = Math.floor((isByYear ? 365 * DAY : DAY) / seconds);
    const terms = {
      defaultLimit: Math.min(candlesInFile, MOST_CANDLES),
      cutsLongRange: true,
      stopsAtNow: true,
    };
    // Turns start, limit and the caller's parameters into one span of time. The files are chosen
    // by `start` and `end`, and the candles are cut to the same span afterwards.
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, params, terms);
    const request = { pair: market.id, candletype: this.translate(this.timeframes, timeframe), ...query };
    // The files are read at the same time, but `Promise.all` keeps the order of the dates, so the
    // joined candles stay in order of time. One failing file fails the whole call, which avoids a
    // silent gap.
    const files = await Promise.all(
      this.datesOf(start, end, isByYear).map((yyyymmdd) => this.fetchCandleFile({ yyyymmdd, ...request })),
    );
    const candles = this.parseOHLCVs(files.flat(), market, timeframe, start, count);
    // Files reach to the end of their day or year, so later candles have to be dropped. The
    // negated comparison keeps a candle whose time is undefined, which `time <= end` would drop.
    return candles.filter(([time]) => !(time! > end));
  }

  /** Of the time before a market opened there is no file, nor of a timeframe that the exchange does not know. */
  private async fetchCandleFile(request: Dict): Promise<any[]> {
    try {
      const { data } = await this.publicGetPairCandlestickCandletypeYyyymmdd(request);
      // Only the first series is read. An answer without one gives an empty list, as a missing
      // file does.
      const [series] = this.safeRecords(data, 'candlestick');
      return this.safeList(series, 'ohlcv', []);
    } catch (error) {
      // The exchange reports a missing file and an unknown timeframe alike as a bad request. Only
      // for a known timeframe can it mean that there are no candles; otherwise the error is passed
      // on, so that a mistyped timeframe does not look like an empty market. Other errors, such as
      // a rate limit, are passed on in both cases.
      const isKnown = Object.values(this.timeframes).includes(request.candletype);
      if (isKnown && error instanceof BadRequest) return [];
      throw error;
    }
  }

  /** The dates, or years, from one time to another. */
  private datesOf(start: number, end: number, isByYear: boolean): string[] {
    // Counts the steps of 24 hours needed from the start, rounded up. An end before the start
    // gives 0, and then the start's own date is the only one left.
    const days = Math.max(0, Math.ceil((end - start) / (DAY * 1000)));
    const times = Array.from({ length: days }, (_, day) => start + day * DAY * 1000);
    // The end is added because the steps can miss its date. From 23:00 on 30 January to 01:00 on
    // the 31st there is one step, which falls on the 30th; the end brings in the 31st.
    const dates = [...times, Math.max(start, end)].map((time) => this.yyyymmdd(time, ''));
    // The added end often repeats a date, and by year nearly all of them repeat: "20240130" and
    // "20240131" both become "2024". Without `unique` the same file would be read again and its
    // rows doubled.
    return this.unique(dates.map((date) => (isByYear ? date.slice(0, 4) : date)));
  }

  /** The time comes last. */
  override parseOHLCV(row: any, market?: Market): OHLCV {
    // Positions 0 to 4 already have the order that the result needs, so only the time moves to the
    // front.
    const at = (place: number) => this.safeNumber(row, place);
    return [this.safeInteger(row, 5), at(0), at(1), at(2), at(3), at(4)];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Reading file by file needs a date to begin with, so without `since` the call falls through
    // to the latest trades even if pages are asked for.
    if (since !== undefined && this.wantsPages('fetchTrades', params)) {
      return this.fetchTradesByDate(symbol, since, limit, params);
    }
    const market = this.market(symbol);
    // `dateOfFile` is meant for this class: `fetchTradesByDate` sets it to read one date. It is
    // taken out here, so it is not sent as a parameter.
    const { dateOfFile, ...query } = params;
    const request = { pair: market.id, ...query };
    const response = dateOfFile
      ? await this.fetchTradeFile({ yyyymmdd: dateOfFile, ...request })
      : await this.publicGetPairTransactions(request);
    // A date without a file arrives as an empty object, and its missing `data` leads to an empty
    // list.
    return this.parseTrades(this.safeList(response.data, 'transactions'), market, since, limit);
  }

  /** The exchange has a file for each date (UTC). Only those with later trades than the start count as pages. */
  private async fetchTradesByDate(symbol: string, since: number, limit: Int, params: Dict): Promise<Trade[]> {
    const [calls, paged] = this.handleOptionAndParams(params, 'fetchTrades', 'paginationCalls', 10);
    const [until, query] = this.handleParamInteger2(paged, 'until', 'till');
    // Stops at the present even if `until` lies ahead, since there are no files for days to come.
    const end = Math.min(until ?? Infinity, this.milliseconds());
    // Without a limit only the number of pages and the end of the dates stop the loop.
    const wanted = this.limitOfCaller(params, limit) ?? Infinity;
    let trades: Trade[] = [];
    let pages = 0;
    // The files are read one after another, because what each one holds decides whether the next
    // is needed.
    for (const date of this.datesOf(await this.openingAfter(symbol, since), end, false)) {
      if (pages >= calls || trades.length >= wanted) break;
      const file = { ...query, dateOfFile: date };
      // Comes back to `fetchTrades` with the date in `file`. No limit is passed: cutting a single
      // file could drop trades that the final sort and cut should choose from.
      const found = await this.safeDeterministicCall(
        'fetchTrades',
        symbol,
        since,
        undefined,
        undefined,
        file,
      );
      trades = trades.concat(found);
      // Empty dates are free, so a quiet market does not use up its calls before the first trade
      // turns up. The loop still ends, because the list of dates is finite.
      if (found.some(({ timestamp }) => timestamp > since)) pages++;
    }
    // The loop checks the total only between files and may overshoot: with 500 wanted, files of
    // 300 and 400 trades give 700. Sorting comes first, so the cut works on trades in order of
    // time.
    return this.filterBySinceLimit(this.sortBy(trades, 'timestamp'), since, limit);
  }

  /** The start, or the first day with a candle after it: many dates may lie before the market opened. */
  private async openingAfter(symbol: string, since: number): Promise<number> {
    // Raises a start such as 0 to the earliest time worth asking for, which saves a request for
    // each empty year before it.
    const start = Math.max(since, EARLIEST);
    // Daily candles come in files by year, so finding the opening takes one request a year instead
    // of one for each date.
    for (const yyyymmdd of this.datesOf(start, this.milliseconds(), true)) {
      const file = { yyyymmdd, pair: this.marketId(symbol), candletype: this.timeframes['1d'] };
      const [first] = this.parseOHLCVs(await this.fetchCandleFile(file));
      // The first candle of a year may lie before the start, when the market was already open. The
      // later of the two is taken, so the result never precedes what was asked for.
      if (first) return Math.max(start, first[0]!);
    }
    // No candle in any year gives no hint of an opening, so the walk begins at the start itself.
    return start;
  }

  /**
   * Treats a bad request as a date without a file and answers with an empty object. Other errors
   * go up, since taking them for an empty day would leave a hole in the history.
   */
  private async fetchTradeFile(request: Dict): Promise<Dict> {
    try {
      return await this.publicGetPairTransactionsYyyymmdd(request);
    } catch (error) {
      if (error instanceof BadRequest) return {};
      throw error;
    }
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // With a start, the oldest trades have to come first: otherwise `count` could be used up by
    // the newest ones and leave out those right after the start. Without a start the order is left
    // to the exchange.
    const order = since === undefined ? undefined : 'asc';
    const range = { pair: market?.id, count: limit, since, order };
    const [request, query] = this.handleUntilOption('end', range, params);
    const response = await this.privateGetUserSpotTradeHistory({ ...request, ...query });
    return this.parseTrades(this.safeList(response.data, 'trades'), market, since, limit);
  }

  /**
   * Reads public and own trades alike: the first have a `transaction_id`, the second a `trade_id`
   * and further fields such as the order and the fee, which stay undefined for public ones.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    // As text, a fee of "0" is truthy and is kept as a fee of zero; only a missing one is left
    // out. It is counted in the quote currency of the market.
    const fee = this.safeText(raw, 'fee_amount_quote');
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'transaction_id', 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.safeInteger(raw, 'executed_at'),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side: this.safeString(raw, 'side'),
        takerOrMaker: this.safeString(raw, 'maker_taker'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        fee: fee && { cost: fee, currency: own.quote },
        info: raw,
      },
      own,
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetUserAssets(params));
  }

  override parseBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const raw of this.safeRecords(response.data, 'assets')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString(raw, 'free_amount'),
        used: this.safeString(raw, 'locked_amount'),
        total: this.safeString(raw, 'onhand_amount'),
      });
    }
    return this.safeBalance(balance);
  }

  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // Loading the markets has to come first, as the request rounds amount and price by the rules
    // of the market.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostUserSpotOrder(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // Matches every type that ends in "limit", in any case: "limit" and "stop_limit" need a price,
    // "market" and "stop" do not. For the latter a given price is left out of the request without
    // an error.
    const hasPrice = /limit$/i.test(type);
    if (hasPrice) this.checkRequiredArgument('createOrder', price, 'price');
    // The caller's parameters are spread last and can replace any field above them.
    return {
      pair: this.marketId(symbol),
      amount: this.amountToPrecision(symbol, amount),
      side,
      type,
      price: hasPrice ? this.priceToPrecision(symbol, price) : undefined,
      ...this.refuseUnreadParameters('createOrder', params),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The exchange looks up an order by pair and id together, so the symbol is needed here
    // although the signature makes it optional.
    const market = this.market(symbol);
    const response = await this.privatePostUserSpotCancelOrder({ order_id: id, pair: market.id, ...params });
    // The answer has to be an order with an id; that is the proof of the cancellation.
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market), 'cancelOrder');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetUserSpotOrder({ order_id: id, pair: market.id, ...params });
    return this.parseFoundOrder(response.data, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The start is sent in seconds and rounded down, 1700000000999 as 1700000000, so that no order
    // is missed. What this lets in too early is dropped by the parser, which still has the
    // milliseconds.
    const response = await this.privateGetUserSpotActiveOrders({
      pair: market.id,
      count: limit,
      since: since && Math.trunc(since / 1000),
      ...params,
    });
    return this.parseOrders(this.safeList(response.data, 'orders'), market, since, limit);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * Shared by placing, cancelling and reading, so the record's own `pair` comes before the market
   * that the caller passed.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    return this.safeOrder(
      {
        id: this.safeString(raw, 'order_id'),
        symbol: own.symbol,
        timestamp: this.safeInteger(raw, 'ordered_at'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        type: this.safeStringLower(raw, 'type'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        average: this.safeString(raw, 'average_price'),
        amount: this.safeString(raw, 'start_amount'),
        filled: this.safeString(raw, 'executed_amount'),
        remaining: this.safeString(raw, 'remaining_amount'),
        info: raw,
      },
      own,
    );
  }

  /** Pays the registered destination that the parameter `uuid` names; `address` has no effect. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // `tag` may itself be an object of parameters, so `uuid` is looked up only after both have
    // been merged.
    const [, { uuid }] = this.handleWithdrawTagAndParams(tag, params);
    // Without it the exchange could not tell where to pay, so the call stops before any request.
    if (!uuid) throw new ExchangeError(`${this.id} uuid is required for withdrawal`);
    // The check of the address is switched off, because the destination is chosen by `uuid` alone.
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params, { address: false });
    const response = await this.privatePostUserRequestWithdrawal({ asset: currency.id, amount, ...query });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.data), currency));
  }

  /**
   * The id falls back to `uuid` as long as there is no transaction on the chain. It can therefore
   * change for one and the same withdrawal once `txid` appears.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const txid = this.safeText(raw, 'txid');
    return { info: raw, id: txid ?? this.safeText(raw, 'uuid'), txid, currency: currency?.code };
  }

  override nonce(): number {
    return this.milliseconds();
  }

  override sign(path: string, group: string, method: string, params: Dict) {
    const [filledPath, fields] = this.resolvePath(path, params);
    const host = this.implodeHostname(this.urls.api[group]);
    // The groups `public` and `markets` end here, before the credentials are checked.
    if (group !== 'private') return { url: this.withQuery(`${host}/${filledPath}`, fields), method };
    this.checkRequiredCredentials();
    // Taken once and kept: header and signature must hold the same nonce, and a second call would
    // give another.
    const nonce = String(this.nextNonce());
    const body = method === 'POST' ? this.json(fields) : undefined;
    // A GET has its parameters in the path and a POST in the body, never in both places.
    const endpoint = this.withQuery(`/${this.version}/${filledPath}`, body ? {} : fields);
    // The signed text is the nonce followed by the body of a POST, or by the path of a GET with
    // version and query, such as "/v1/user/assets". The host is not part of it. Body and path are
    // sent exactly as signed.
    const headers = {
      'Content-Type': 'application/json',
      'ACCESS-KEY': this.apiKey,
      'ACCESS-NONCE': nonce,
      'ACCESS-SIGNATURE': this.hmac(nonce + (body ?? endpoint), this.secret!, this.sha256),
    };
    return { url: host + endpoint, method, headers, body };
  }

  override checkResponse(response: Dict) {
    // Both are needed: `success` must not be zero and `data` must be there, since the parsers read
    // from it.
    if (this.safeInteger(response, 'success') && response.data) return;
    const code = this.safeString(response.data, 'code', '');
    // Code 40013 raises `OrderNotFound` with the text "The order ID is invalid". Code 70004 has a
    // text but no error class, so it goes on to the line below.
    this.throwExactlyMatchedException(
      this.exceptions.exact,
      code,
      this.safeString(errorTexts, code, 'Error'),
    );
    // Reached by every failure without a class of its own. The whole answer goes into the message,
    // so that the code can still be read there.
    throw new ExchangeError(`${this.id} ${this.json(response)}`);
  }
}
