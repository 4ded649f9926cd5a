/*
 * Turns the common calls of the base `Exchange` into requests to Luno, and Luno's answers into
 * common records. A typical call loads the markets, because ids and precision come from them,
 * sends its request through an operation named after a path in `api`, and hands the raw rows to a
 * `parse` method. `sign` gives requests their address and login, and `checkResponse` turns error
 * answers into exceptions. Orders and trades share the helpers for sides, fees and end times. The
 * ledger works differently: it is asked for by row numbers, within an account that has to be found
 * first.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import {
  ArgumentsRequired,
  AuthenticationError,
  ExchangeError,
  InvalidOrder,
  PermissionDenied,
} from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Account,
  Currencies,
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Market,
  Num,
  OHLCV,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
  TradingFee,
} from '../../base/records.ts';
import { api, errorCodes, features, ledgerTypes, listRules, sides, timeframes } from './tables.ts';

/**
 * Serves both as the default span of a ledger request and as the largest one allowed. The error
 * text in `rowsOf` spells the number out, so the two change together.
 */
const MOST_ROWS = 1000;
/**
 * Only places the default start of `fetchOHLCV`; the paging rule in `listRules` holds its own
 * 1000.
 */
const CANDLES_PER_ANSWER = 1000;

/**
 * `fetchLedger` finds the account of a currency by this added field, which holds the common code,
 * not the exchange's id.
 */
interface CurrencyAccount extends Account {
  currency?: Str;
}

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface LunoApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which is why calls such as `privateGetBalance`
 * type-check although the body is empty.
 */
export class LunoApi extends Exchange {}

/** Luno: spot markets, with accounts by currency. Key and secret are a Basic login; all fields travel in the query. */
export class luno extends LunoApi {
  /**
   * The base description comes first, so values given here win over it. The keys of `urls.api`
   * must be the group names of `api`, because `sign` looks up the address by group; it then adds
   * the version, so that `ticker` in the group `public` ends in `/api/1/ticker`.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'luno',
      name: 'luno',
      countries: ['GB', 'SG', 'ZA'],
      version: '1',
      rateLimit: 200,
      pro: true,
      listRules,
      listPlaces: ['created_before', 'min_row', 'max_row'],
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createDepositAddress createOrder fetchAccounts fetchBalance fetchClosedOrders
          fetchCurrencies fetchDepositAddress fetchLedger fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrders fetchTicker fetchTickers fetchTrades fetchTradingFee`),
        ...lacks(`
          fetchAllGreeks fetchMarkPrice fetchPositionForSymbolWs fetchPositionsForSymbolWs fetchTradingFees
          fetchUnderlyingAssets fetchVolatilityHistory`),
      },
      timeframes,
      urls: {
        api: {
          public: 'https://api.luno.com/api',
          private: 'https://api.luno.com/api',
          exchange: 'https://api.luno.com/api/exchange',
          exchangePrivate: 'https://api.luno.com/api/exchange',
        },
        www: 'https://www.luno.com',
        doc: 'https://www.luno.com/en/developers/api',
      },
      api,
      fees: { trading: { tierBased: true, percentage: true, taker: 0.001, maker: 0 } },
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** Only users are told, and not all of them; for others the result is empty, and the markets load without it. */
  override async fetchCurrencies(params: Dict = {}): Promise<Currencies> {
    // With `false` the check answers instead of throwing, so a user without keys gets an empty
    // result and no request is sent.
    if (!this.checkRequiredCredentials(false)) return {};
    try {
      const response = await this.privateGetSendNetworks(params);
      // The answer has a row for each network, not for each currency. Grouping first lets
      // `parseCurrency` see all the networks of a currency at once; otherwise each row would
      // become a currency of its own.
      return this.parseCurrencies(this.groupBy(this.safeRecords(response, 'data'), 'native_currency'));
    } catch (error) {
      // `PermissionDenied` has to be excluded by name because it is a kind of
      // `AuthenticationError`. A revoked key (`ErrApiKeyRevoked`) is thrown on, while a key
      // without the right (`ErrInsufficientPerms`) leads to the empty result below.
      const isWrongKey = error instanceof AuthenticationError && !(error instanceof PermissionDenied);
      // Whatever is not an `ExchangeError` is thrown on, so that such a failure is not mistaken
      // for an exchange without currencies.
      if (isWrongKey || !(error instanceof ExchangeError)) throw error;
      return {};
    }
  }

  /** Takes all the networks of one currency. */
  override parseCurrency(chains: Dict): Currency {
    // Any row would do: they were grouped by this very field, so all of them share it.
    const id = this.safeString(chains[0], 'native_currency');
    const code = this.safeCurrencyCode(id);
    // The name serves as the network's id here, whereas deposit addresses are asked for with a
    // number; see `queryWithNetwork`.
    const networks = this.recordsOf(chains).map((raw) =>
      this.safeNetwork({
        id: raw.name,
        network: this.networkIdToCode(this.safeString(raw, 'name'), code),
        info: raw,
      }),
    );
    return this.safeCurrencyStructure({
      id,
      code,
      networks: this.indexBy(networks, 'network'),
      info: chains,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // `sign` asks no login for the group `exchange`, so markets load without credentials.
    const response = await this.exchangeGetMarkets(params);
    return this.parseMarkets(response.markets);
  }

  override parseMarket(raw: Dict): Market {
    // A market counts as active only with the status `ACTIVE`; with another status, or none, it
    // comes out as inactive rather than unknown.
    return this.buildMarket({
      id: this.safeString(raw, 'market_id'),
      baseId: this.safeString(raw, 'base_currency'),
      quoteId: this.safeString(raw, 'counter_currency'),
      active: this.safeString(raw, 'trading_status') === 'ACTIVE',
      precision: {
        amount: this.safeTickSize(raw, 'volume_scale'),
        price: this.safeTickSize(raw, 'price_scale'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'min_volume'), max: this.safeNumber(raw, 'max_volume') },
        price: { min: this.safeNumber(raw, 'min_price'), max: this.safeNumber(raw, 'max_price') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The caller's `params` are spread last, here and in most requests of this class, so a field
    // given there replaces the one set by the method.
    return this.parseTicker(await this.publicGetTicker({ pair: market.id, ...params }), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The request names no symbols: the answer is narrowed to the wanted ones after it has
    // arrived.
    return this.parseTickers(this.safeList(await this.publicGetTickers(params), 'tickers'), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    // Prices and volume stay strings up to `safeTicker`, so no digits are lost to floating point
    // on the way.
    const ticker = {
      timestamp: this.safeInteger(raw, 'timestamp'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'last_trade'),
      baseVolume: this.safeString(raw, 'rolling_24_hour_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { pair: market.id, ...params };
    // The limit only chooses the endpoint: 100 takes the top of the book, 101 or no limit takes
    // the full one. It is neither sent nor used to cut the rows, so the book can be longer than
    // asked for.
    const isTopEnough = (limit ?? Infinity) <= 100;
    const response = await (isTopEnough
      ? this.publicGetOrderbookTop(request)
      : this.publicGetOrderbook(request));
    const timestamp = this.safeInteger(response, 'timestamp');
    return this.parseOrderBook(response, market.symbol, timestamp, 'bids', 'asks', 'price', 'volume');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The paging rule in `listRules` sets `isPage` as a mark for this method alone; it is taken
    // out so that it is not sent. For a page from 5000 on, the request says 4999, while
    // `parseTrades` still gets 5000.
    const { isPage, ...query } = params;
    const request: Dict = { pair: market.id, since, ...query };
    // The exchange leaves out the start, where the page before may have cut off others of the same moment.
    if (isPage) request.since--;
    const response = await this.publicGetTrades(request);
    return this.parseTrades(response.trades, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The pair is needed for more than the request: `parseTrade` takes the symbol and the fee
    // currencies of each row from this market.
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const request = { pair: market.id, since, limit };
    // With an end, the newest come first, also from a start on: then later ones are cut here.
    const [range, query] =
      since === undefined ? this.endAndParams('before', { sort_desc: true }, params) : [{}, params];
    // With a start, neither `before` nor `sort_desc` is added, and paging can go forward from the
    // last `sequence`, as `listRules` has it. Without one, the newest trades are asked for,
    // whether or not there is an end.
    const response = await this.privateGetListtrades({ ...request, ...range, ...query });
    return this.parseTrades(response.trades, market, since, limit);
  }

  /** The exchange leaves out what happened at the end itself. */
  private endAndParams(key: string, request: Dict, params: Dict): [request: Dict, params: Dict] {
    // One millisecond is added so that the end itself is included: `until` 2000 is sent as 2001,
    // and a trade at 2000 still comes back. Without an end the field is undefined. Both names are
    // taken out of the parameters, so neither is sent under the caller's name.
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    return [{ ...request, [key]: until === undefined ? undefined : until + 1 }, query];
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // An order id is what marks an own trade here; public trades have none, and so get no maker or
    // taker role either.
    const order = this.safeText(raw, 'order_id');
    // `is_buy` tells of the taker; an own trade has the side of its order beside it.
    const takerSide = this.safeBool(raw, 'is_buy') ? 'buy' : 'sell';
    const side = order ? this.sideOf(raw) : takerSide;
    // The role follows from comparing sides. With `is_buy` true the taker bought: an own `ASK` is
    // then a sell and so the maker, an own `BID` the taker. An own trade of unknown side counts as
    // taker. The fee is the first one that is not zero, and stays undefined if both are zero.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'sequence'),
        order,
        timestamp: this.safeInteger(raw, 'timestamp'),
        symbol: market?.symbol,
        side,
        takerOrMaker: order && (side && side !== takerSide ? 'maker' : 'taker'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString2(raw, 'volume', 'base'),
        cost: this.safeString(raw, 'counter'),
        fee: this.feesOf(raw, market).find(({ cost }) => this.omitZero(cost)),
        info: raw,
      },
      market,
    );
  }

  private sideOf(raw: Dict): Str {
    // Limit orders say `BID` and `ASK`, market orders `BUY` and `SELL`; the table covers both
    // pairs. A type outside it gives no side.
    return this.safeString(sides, this.safeString(raw, 'type', ''));
  }

  /** The exchange names a fee in each currency of the market, and one of them is zero. */
  private feesOf(raw: Dict, market?: Market): Dict[] {
    // Only missing fees are dropped; zeros stay in, because `parseOrder` falls back on them. With
    // `fee_base` 0.001 and `fee_counter` 0 both entries are returned, and the callers choose the
    // first.
    return [
      { cost: this.safeText(raw, 'fee_base'), currency: market?.base },
      { cost: this.safeText(raw, 'fee_counter'), currency: market?.quote },
    ].filter(({ cost }) => cost !== undefined);
  }

  /** Candles are [opening time, open, high, low, close, volume], times in epoch milliseconds. Needs credentials. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // In paging mode the base method takes over, calling this one by name for each page, so
    // nothing below may rely on seeing the whole range.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const end = this.safeInteger2(params, 'until', 'till') ?? this.milliseconds();
    // `parseTimeframe` gives seconds, hence the factor 1000. For `1m` the default start lies 1000
    // × 60 × 1000 = 60,000,000 ms before the end, which is 16 hours and 40 minutes. `end` serves
    // this sum alone and is not put into the request.
    const start = since ?? end - CANDLES_PER_ANSWER * this.parseTimeframe(timeframe) * 1000;
    // The exchange takes the length of a candle in seconds, so `1h` is sent as 3600.
    const request = {
      duration: this.translate(this.timeframes, timeframe),
      pair: market.id,
      since: this.parseToInt(start),
    };
    const response = await this.exchangePrivateGetCandles({ ...request, ...params });
    return this.parseOHLCVs(response.candles, market, timeframe, since, limit);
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

  override async fetchAccounts(params: Dict = {}): Promise<CurrencyAccount[]> {
    // There is no separate list of accounts to read: each row of the balance answer is an account
    // with its own id and currency.
    return this.parseAccounts(this.safeList(await this.privateGetBalance(params), 'balance'));
  }

  override parseAccount(raw: Dict): CurrencyAccount {
    return {
      id: this.safeString(raw, 'account_id'),
      type: undefined,
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      info: raw,
    };
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetBalance(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'balance')) {
      // Unconfirmed money is added to both sums, so it shows in the total without becoming free.
      // With balance 10, reserved 2 and unconfirmed 3, used is 5 and total 13, which leaves 8
      // free, the same as 10 − 2.
      const unconfirmed = this.safeText(raw, 'unconfirmed') ?? '0';
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        used: Precise.stringAdd(this.safeString(raw, 'reserved'), unconfirmed),
        total: Precise.stringAdd(this.safeString(raw, 'balance'), unconfirmed),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Asks for the rates of the account itself; those in `describe` are fixed defaults.
    const response = await this.privateGetFeeInfo({ pair: market.id, ...params });
    return {
      info: response,
      symbol: market.symbol,
      maker: this.safeNumber(response, 'maker_fee'),
      taker: this.safeNumber(response, 'taker_fee'),
      percentage: undefined,
      tierBased: undefined,
    };
  }

  /**
   * `amount` is in the base currency, except for a market buy: there it is the sum to spend, in the quote currency
   * (or the parameter `cost` is), and a `price` is refused.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Must come before the request is built: `createOrderRequest` is synchronous and needs the
    // markets for the pair and its precision.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // The two endpoints take different fields, so this choice has to match the test for `market`
    // in `createOrderRequest`.
    const response =
      type === 'market'
        ? await this.privatePostMarketorder(request)
        : await this.privatePostPostorder(request);
    // Only the id is read from the answer. Status and filled amount stay open until the order is
    // fetched.
    const order = { info: response, id: this.safeString(response, 'order_id') };
    return this.requireOrderId(this.safeOrder(order, this.market(symbol)));
  }

  /**
   * Builds the fields without sending anything. There are three shapes: a market buy has
   * `counter_volume`, a market sell has `base_volume`, and all other types have `volume` with a
   * `price`.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const pair = this.marketId(symbol);
    const isByCost = type === 'market' && side === 'buy';
    const { clientOrderId: client_order_id, ...others } = params;
    // `cost` is read for a market buy alone. With other orders it stays among the parameters and
    // reaches the check for unread ones.
    const [cost, rest] = isByCost ? this.handleParamString(others, 'cost') : [undefined, others];
    const [duration, unread] = this.durationAndParams(type, rest);
    // The check for unread parameters sees what is left once the client id, the cost and the
    // duration have been taken out, so a new option has to be read before this line.
    const query = { client_order_id, ...this.refuseUnreadParameters('createOrder', unread), ...duration };
    // A given cost wins over the amount: with amount 5 and cost 100, a market buy spends 100.
    const size = cost || amount;
    this.checkRequiredArgument('createOrder', size, 'amount');
    if (isByCost) {
      // A price would suggest an amount in the base currency. Amount 0.5 with price 20000 could be
      // meant as half a coin worth 10000, but would be sent as 0.5 of the quote currency to spend.
      if (this.valueIsDefined(price)) {
        throw new InvalidOrder(
          `${this.id} createOrder() takes no price with a market buy: its amount is the sum to spend, in the quote currency`,
        );
      }
      // The sum to spend is rounded as a cost, in the quote currency; the volumes below are
      // rounded as amounts of the base currency.
      return { pair, type: 'BUY', counter_volume: this.costToPrecision(symbol, size), ...query };
    }
    const volume = this.amountToPrecision(symbol, size);
    if (type === 'market') return { pair, type: 'SELL', base_volume: volume, ...query };
    // Checked this late because market orders, which need no price, have returned by now.
    this.checkRequiredArgument('createOrder', price, 'price');
    return {
      pair,
      volume,
      price: this.priceToPrecision(symbol, price),
      type: side === 'buy' ? 'BID' : 'ASK',
      ...query,
    };
  }

  /** A limit order can end at once, or only rest in the book. */
  private durationAndParams(type: OrderType, params: Dict): [duration: Dict, params: Dict] {
    // Post-only is settled first and ends the matter: such an order gets `post_only` and no
    // `time_in_force`. The first argument tells the helper whether it is a market order.
    const [isPostOnly, rest] = this.handlePostOnly(type === 'market', undefined, params);
    if (isPostOnly) return [{ post_only: true }, rest];
    // For types other than `limit` the table is empty, so they have no time in force of their own
    // to send.
    const ownTimes = type === 'limit' ? { IOC: 'IOC', FOK: 'FOK' } : {};
    const [time_in_force, query] = this.takeOwnTimeInForce(ownTimes, rest);
    return [time_in_force ? { time_in_force } : {}, query];
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostStoporder({ order_id: id, ...params });
    // Some refusals arrive as a normal answer with `success` false and no `error` for
    // `checkResponse` to find. The test is strict, so an answer without the field passes.
    if (response.success === false) throw this.refusalError(`${this.id} ${this.json(response)}`);
    return this.safeOrder({ info: response });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The id alone finds the order, and the symbol is not used; `sign` moves the id from the
    // fields into the path.
    return this.parseFoundOrder(await this.privateGetOrdersId({ id, ...params }));
  }

  async fetchOrdersByState(state: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // `since` is missing from the request because only an end can be sent. `parseOrders` applies
    // it to the rows received, so a small limit with an early start covers only the newest orders.
    // Without a state or symbol, orders of all states or pairs are asked for.
    const [request, query] = this.endAndParams('created_before', { state, pair: market?.id, limit }, params);
    const response = await this.privateGetListorders({ ...request, ...query });
    return this.parseOrders(this.safeList(response, 'orders'), market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByState(undefined, symbol, since, limit, params);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByState('PENDING', symbol, since, limit, params);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // `COMPLETE` covers canceled orders as well as filled ones, so the result can hold both;
    // `parseOrder` tells them apart.
    return this.fetchOrdersByState('COMPLETE', symbol, since, limit, params);
  }

  parseOrderStatus(state: Str): Str {
    return this.translate({ PENDING: 'open', COMPLETE: 'closed' }, state);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    const fees = this.feesOf(raw, own);
    const amount = this.safeString(raw, 'limit_volume');
    const filled = this.safeString(raw, 'base');
    const status = this.parseOrderStatus(this.safeString(raw, 'state'));
    // The exchange has one word for every finished order, so the volumes have to decide. With
    // `limit_volume` 2 and `base` 0.5 a complete order was canceled; with `base` 2 it is closed.
    // `Precise` compares by value, where plain strings would put 10 before 9.
    const isCut = status === 'closed' && Precise.stringLt(filled, amount);
    // The fee in the quote currency is preferred if neither is zero, since it comes last. If all
    // are zero, the last one is kept, so that an order without costs reports a fee of 0 rather
    // than none.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'order_id'),
        timestamp: this.safeInteger(raw, 'creation_timestamp'),
        status: isCut ? 'canceled' : status,
        symbol: own.symbol,
        side: this.sideOf(raw),
        price: this.safeString(raw, 'limit_price'),
        amount,
        filled,
        cost: this.safeString(raw, 'counter'),
        fee: fees.findLast(({ cost }) => this.omitZero(cost)) ?? fees.at(-1),
        info: raw,
      },
      own,
    );
  }

  /**
   * The rows of one account: that of the currency, or the one that the parameter `id` names. The parameters `min_row`
   * and `max_row` choose up to 1000 of them; rows of 0 and below count back from the newest.
   */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The endpoint works by account id, not by currency, so the accounts are needed to translate
    // the code.
    const accounts: CurrencyAccount[] = await this.loadAccounts();
    const givenId = this.safeText(params, 'id');
    if (givenId === undefined && !code) {
      throw new ArgumentsRequired(
        `${this.id} fetchLedger() requires a currency code argument if no account id specified in params`,
      );
    }
    // With a given id the currency stays undefined, and each row names its own in
    // `parseLedgerEntry`.
    const currency = givenId === undefined ? this.currency(code!) : undefined;
    // If several accounts hold the same currency, the last in the list is taken; the others are
    // reached through `id`.
    const id = givenId ?? accounts.findLast((account) => account.currency === currency?.code)?.id;
    if (id === undefined)
      throw new ExchangeError(`${this.id} fetchLedger() could not find account id for ${code}`);
    // `earlierThanRow` is the cursor that an earlier answer handed out, not a field of the
    // exchange, so it is kept out of the request.
    const { earlierThanRow, ...query } = params;
    // A cursor of 2500 without a limit gives rows 1500 to 2500, the upper one excluded. A cursor
    // of 300 would begin at −700, which would count back from the newest row, so the start is held
    // at 1.
    const range = earlierThanRow && {
      min_row: Math.max(earlierThanRow - (limit ?? MOST_ROWS), 1),
      max_row: earlierThanRow,
    };
    // `id` and the rows come after `query`, so the checked bounds replace those that the caller
    // passed in.
    const response = await this.privateGetAccountsIdTransactions({
      ...query,
      id,
      ...this.rowsOf(limit, { ...query, ...range }),
    });
    // The account begins with row 1: nobody is to ask for rows before that.
    const first = Math.min(...this.recordsOf(response.transactions).map((raw) => Number(raw.row_index)));
    // The cursor is written into the answer, where the paging rule in `listRules` looks for it.
    // After rows 1500 to 2499 it is 1500, and the next page covers 500 to 1499. An empty page
    // gives `Infinity` and so no cursor, which ends the paging.
    if (first > 1 && first < Infinity) response.earlierThanRow = first;
    return this.parseLedger(response.transactions, currency, since, limit);
  }

  private rowsOf(limit: Int, params: Dict): Dict {
    // A single bound is refused, because the missing one would be filled from the defaults and
    // could give a quite different range.
    const bounds = [this.safeInteger(params, 'min_row'), this.safeInteger(params, 'max_row')];
    if ((bounds[0] === undefined) !== (bounds[1] === undefined)) {
      throw new ExchangeError(
        `${this.id} fetchLedger() require both params 'max_row' and 'min_row' or neither to be defined`,
      );
    }
    // Without bounds, the newest 1000 rows are asked for, from −1000 to 0.
    let [first = -MOST_ROWS, last = 0] = bounds;
    // The limit keeps the end that matters: counted from the newest, limit 10 turns −1000 to 0
    // into −10 to 0; from a fixed row on, limit 50 turns 100 to 600 into 100 to 150. A range from
    // 0 or below to above 0 is left as it is.
    if (limit && last - first > limit) {
      if (last <= 0) first = last - limit;
      else if (first > 0) last = first + limit;
    }
    // Checked after the limit has been applied, so a wide range passes if the limit narrows it
    // enough: 1 to 5000 with limit 50 is fine, without a limit it is refused.
    if (last - first <= MOST_ROWS) return { min_row: first, max_row: last };
    throw new ExchangeError(`${this.id} fetchLedger() requires the params 'max_row' - 'min_row' <= 1000`);
  }

  /** So many rows from the row `entry` on; by default the newest one. */
  async fetchLedgerByEntries(code?: Str, entry = -1, limit = 1, params: Dict = {}) {
    // The upper row is excluded: entry 5 with limit 3 asks for 5 to 8 and means rows 5, 6 and 7.
    // The defaults give −1 to 0, the newest row.
    return this.fetchLedger(code, undefined, limit, { min_row: entry, max_row: entry + limit, ...params });
  }

  /** The type of an entry, and the order that it reserves money for, stand only in its description. */
  parseLedgerComment(description: Str): { type: Str; referenceId: Str } {
    // Works by the position of words. "Reserved 0.5 for order BX1" gives the type `reserved` and
    // the reference `BX1`. If the first word is not in the table, a third word `fee` still marks a
    // fee.
    const [first = '', , third, fourth, fifth] = description?.split(' ') ?? [];
    const type = this.safeString(ledgerTypes, first) ?? (third === 'fee' ? 'fee' : undefined);
    return { type, referenceId: type === 'reserved' && fourth === 'order' ? fifth : undefined };
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const after = this.safeString(raw, 'balance');
    // `omitZero` makes a zero undefined, which is what lets `??` below pass on to the other
    // change.
    const booked = this.omitZero(this.safeText(raw, 'balance_delta'));
    // A row that leaves the balance as it is reserves money or sets it free.
    const freed = this.omitZero(this.safeText(raw, 'available_delta'));
    const isIn = Precise.stringGt(booked, '0') || Precise.stringGt(freed, '0');
    const change = booked ?? freed;
    // A `balance_delta` of −5 is booked: out, `ok`, amount 5, and before is after + 5. An
    // `available_delta` of −2 alone reserves: out, `pending`, amount 2, with before and after
    // equal. With +2 alone the money is set free: in, `canceled`. If both are zero, direction and
    // status stay undefined and the amount is 0.
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'row_index'),
        account: this.safeString(raw, 'account_id'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        ...this.parseLedgerComment(this.safeString(raw, 'description')),
        direction: change && (isIn ? 'in' : 'out'),
        status: booked ? 'ok' : freed && (isIn ? 'canceled' : 'pending'),
        amount: Precise.stringAbs(change ?? '0'),
        before: Precise.stringSub(after, booked ?? '0'),
        after,
      },
      this.safeCurrency(this.safeString(raw, 'currency'), currency),
    );
  }

  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Settled before anything is sent, so a network that cannot be resolved does not lead to a new
    // address.
    const query = this.queryWithNetwork('createDepositAddress', currency, params);
    return this.parseDepositAddress(
      await this.privatePostFundingAddress({ asset: currency.id, ...query }),
      currency,
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Takes the same fields as creating an address; the path is the same too, and only the HTTP
    // method differs.
    const query = this.queryWithNetwork('fetchDepositAddress', currency, params);
    return this.parseDepositAddress(
      await this.privateGetFundingAddress({ asset: currency.id, ...query }),
      currency,
    );
  }

  /** The exchange numbers its networks: a name cannot be sent, but may be that of the only one. */
  private queryWithNetwork(methodName: string, currency: Currency, params: Dict): Dict {
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // A network of digits, such as 12, is sent as it stands. A name, or no network at all, goes on
    // to the next line, which gets the original `params` because the name is still in them.
    if (/^\d+$/.test(network ?? '')) return { network, ...query };
    return this.withoutNetwork(methodName, currency, params, 'sole');
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    // The tag is one of several labeled extras, found by `tag` or `memo` anywhere in the label, in
    // upper or lower case. Without such an entry the tag stays undefined.
    const tagEntry = this.safeRecords(raw, 'address_meta').find(({ label }) => /tag|memo/i.test(label));
    return {
      info: raw,
      currency: this.safeCurrencyCode(this.safeStringUpper(raw, 'currency'), currency),
      network: undefined,
      address: this.checkAddress(this.safeText(raw, 'address')),
      tag: this.safeText(tagEntry, 'value'),
    };
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // Fields named in the path, as in `orders/{id}`, are filled in; the others go into the query,
    // for posts too, so there is no body.
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = this.withQuery(`${this.urls.api[group]}/${this.version}/${filledPath}`, fields);
    // Public groups return before the credentials are checked, so they work without keys. A new
    // public group has to be added here, or it will demand a login.
    if (group === 'public' || group === 'exchange') return { url, method };
    this.checkRequiredCredentials();
    const login = this.stringToBase64(`${this.apiKey}:${this.secret}`);
    return { url, method, headers: { Authorization: `Basic ${login}` } };
  }

  override checkResponse(response: Dict) {
    if (!response.error) return;
    // The code, not the message, chooses the exception, through `errorCodes`.
    const code = this.safeString(response, 'error_code');
    this.throwMatchedException(`${this.id} ${this.json(response)}`, { exact: code });
  }
}
