/*
 * Talks to a spot exchange whose market list has to be read out of its tickers. The unified
 * methods load the markets, call an endpoint operation that sign turns into a request, and hand
 * the answer's data to a parser. handleErrors examines the answer's status, while cancelOrder and
 * withdraw also demand the success code themselves. The quote currencies in the options are shared
 * state: they decide which ticker lists are requested and which cost limits a market gets. Private
 * requests carry a signature over the path, the body and a nonce, so those three must be sent
 * exactly as they were signed.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ArgumentsRequired, OrderNotFound } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import { Exchange } from '../base/exchange.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import { DECIMAL_PLACES, SIGNIFICANT_DIGITS, TRUNCATE } from '../base/precision.ts';
import type {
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
  Strings,
  Trade,
  Transaction,
} from '../base/records.ts';

/**
 * Names in braces are filled from the request's parameters; the rest of the parameters become
 * query or body fields. Operation names follow from group, verb and path:
 * `ticker/{baseId}_{quoteId}` is called as publicGetTickerBaseIdQuoteId, so changing a path here
 * renames the method that callers use. `as const` keeps the paths as literal types, from which
 * Endpoints derives those names.
 */
const api = {
  public: {
    get: [
      'ticker/ALL_{quoteId}',
      'ticker/{baseId}_{quoteId}',
      'orderbook/ALL_{quoteId}',
      'orderbook/{baseId}_{quoteId}',
      'transaction_history/{baseId}_{quoteId}',
      'network-info',
      'assetsstatus/multichain/ALL',
      'assetsstatus/multichain/{currency}',
      'withdraw/minimum/ALL',
      'withdraw/minimum/{currency}',
      'assetsstatus/ALL',
      'assetsstatus/{baseId}',
      'candlestick/{baseId}_{quoteId}/{interval}',
    ],
  },
  private: {
    post: [
      'info/account',
      'info/balance',
      'info/wallet_address',
      'info/ticker',
      'info/orders',
      'info/user_transactions',
      'info/order_detail',
      'trade/place',
      'trade/cancel',
      'trade/btc_withdrawal',
      'trade/krw_deposit',
      'trade/krw_withdrawal',
      'trade/market_buy',
      'trade/market_sell',
      'trade/stop_limit',
    ],
  },
} as const;

/**
 * The keys name error classes and the texts are the exchange's own messages, used for exact
 * matching in handleErrors. Their spelling, dots and brackets are therefore part of the key,
 * "Adress" included.
 */
const errorTexts = errorTable({
  BadRequest: ['Bad Request(SSL)', 'Bad Request(Bad Method)', 'Invalid Parameter'],
  AuthenticationError: ['Bad Request.(Auth Data)', 'Not Member', 'Invalid Apikey'],
  PermissionDenied: ['Method Not Allowed.(Access IP)', 'Method Not Allowed.(Access)'],
  InvalidAddress: ['Method Not Allowed.(BTC Adress)'],
  RateLimitExceeded: ['Please try again'],
  // "Blocked address", for some minutes after too many requests.
  DDoSProtection: ['접속 차단된 IP입니다.'],
  ExchangeNotAvailable: [
    'Database Fail',
    // "Could not be processed. Please try again in a moment."
    '정상적으로 처리되지 못했습니다. 잠시 후 다시 이용해 주십시오.',
    // "The system is not running smoothly. Please try again in a moment."
    '시스템이 원활하지 않습니다. 잠시 후 다시 시도해 주세요.',
  ],
});

/**
 * The status is compared as a string, so the four digits count: a number 0 would not be equal to
 * it.
 */
const SUCCESS = '0000';
/** "There are no orders in progress." */
const NO_ORDERS = '거래 진행중인 내역이 존재하지 않습니다.';
/**
 * Nine hours are 32,400,000 ms. A constant is enough because Korea keeps no daylight saving time.
 */
export const KOREAN_OFFSET_MS = 9 * 3_600_000;

const orderStatuses = { Pending: 'open', Completed: 'closed', Cancel: 'canceled' };
/**
 * This table and the next are inverses: this one reads the exchange's words, the next one writes
 * them. A change to one needs the same change in the other.
 */
const sides = { bid: 'buy', ask: 'sell' };
const ownSides = { buy: 'bid', sell: 'ask' };
/**
 * Holds unified codes, since withdraw looks up `currency.code` and not the exchange's id.
 */
const codesWithTag = new Set(['XRP', 'XMR', 'EOS', 'STEEM', 'TON']);

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BithumbApi extends Endpoints<typeof api> {}
/**
 * Shares its name with the interface above, so TypeScript merges the two, and the class below can
 * call the endpoint operations without declaring them. The compiler takes their existence on trust
 * here.
 */
export class BithumbApi extends Exchange {}

/** Bithumb: Korean spot markets, known only from their tickers. A market's id is that of its base currency. */
export class bithumb extends BithumbApi {
  /**
   * Merges only the differences into the base description. Adding a key to `quoteCurrencies` makes
   * fetchAllTickers send one more request and fetchMarkets create that currency's markets; the key
   * must be the exchange's own id, as it goes into the path. The cost limits are in the quote
   * currency. Timeframes map to the exchange's interval names, which differ for one day: `1d`
   * becomes `24h`.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bithumb',
      name: 'Bithumb',
      countries: ['KR'],
      rateLimit: 100,
      pro: true,
      hostname: 'bithumb.com',
      listRules: {
        fetchOHLCV: { most: Infinity, picks: 'until' },
        fetchOpenOrders: { most: 1000, picks: 'since until' },
        fetchTrades: { usual: 100, picks: 'since until' },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          CORS cancelOrder createMarketOrder createOrder fetchBalance fetchMarkets fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchTicker fetchTickers fetchTrades withdraw`),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs editOrder fetchCurrencies
          fetchTransfer fetchTransfers fetchVolatilityHistory transfer`),
      },
      timeframes: {
        '1m': '1m',
        '3m': '3m',
        '5m': '5m',
        '10m': '10m',
        '30m': '30m',
        '1h': '1h',
        '6h': '6h',
        '12h': '12h',
        '1d': '24h',
      },
      urls: {
        api: { public: 'https://api.{hostname}/public', private: 'https://api.{hostname}' },
        www: 'https://www.bithumb.com',
        doc: 'https://apidocs.bithumb.com',
      },
      api,
      fees: { trading: { maker: 0.0025, taker: 0.0025 } },
      precisionMode: SIGNIFICANT_DIGITS,
      commonCurrencies: { ALT: 'ArchLoot', FTC: 'FTC2', SOC: 'Soda Coin' },
      options: {
        quoteCurrencies: {
          BTC: { limits: { cost: { min: 0.0002, max: 100 } } },
          KRW: { limits: { cost: { min: 5000, max: 5000000000 } } },
        },
      },
      features: spotOnlyFeatures({
        createOrder: {},
        fetchOrder: { symbolRequired: true },
        fetchOpenOrders: { limit: 1000, symbolRequired: true },
        fetchOHLCV: { limit: 1000 },
      }),
      exceptions: { exact: errorTexts },
    });
  }

  /** Of the markets that share an id, the one that was loaded first. */
  override safeMarket(marketId?: Str, market?: Market, delimiter?: Str, marketType?: Str): Market {
    // The caller's marketType is dropped for spot. ETH/KRW and ETH/BTC share the id ETH, so an id
    // alone cannot tell the quote; fetchTickers and parseOrder therefore pass a full symbol when
    // they know the pair.
    return super.safeMarket(marketId, market, delimiter, 'spot');
  }

  /** Amounts count their decimals, where prices count their digits. */
  override amountToPrecision(symbol: string, amount: string | number): string;
  /**
   * An optional amount may go in and comes back undefined, while the overload above promises a
   * string to callers that surely have an amount.
   */
  override amountToPrecision(symbol: string, amount?: string | number): Str;
  override amountToPrecision(symbol: string, amount?: string | number): Str {
    if (amount === undefined) return undefined;
    // Cuts instead of rounding, so a positive amount never grows: with a precision of 4, 123.45678
    // becomes 123.4567. Under the significant digits set in describe, the same 4 would leave only
    // 123.4. The `!` relies on fetchMarkets giving each market an amount precision.
    return this.decimalToPrecision(amount, TRUNCATE, this.market(symbol).precision.amount!, DECIMAL_PLACES);
  }

  /**
   * Turns "1,234.5" into "1234.5", as a separator would break later arithmetic. A missing text
   * stays undefined, which the `??` chain in parseOrder depends on.
   */
  fixCommaNumber(text: Str): Str {
    return text?.replaceAll(',', '');
  }

  /**
   * Makes one market of each ticker entry. Unlike the other fetch methods it does not load markets
   * first, because it is the one that supplies them.
   */
  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.fetchAllTickers(params), ({ baseId, quoteId, raw }) => {
      // An empty array in place of a ticker marks a market as inactive; a ticker object counts as
      // active. The two precisions of 4 mean different things: four decimals for amounts, four
      // significant digits for prices.
      const market = this.buildMarket({
        id: baseId,
        baseId,
        quoteId,
        quote: quoteId,
        active: !Array.isArray(raw) || raw.length > 0,
        precision: { amount: 4, price: 4 },
      });
      // Adds the limits of the quote currency, so a KRW market gets a cost between 5000 and
      // 5,000,000,000. The raw ticker is attached after the merge, which keeps it out of the deep
      // merge.
      return { ...(this.deepExtend(market, this.options.quoteCurrencies[quoteId]) as Market), info: raw };
    });
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The list answer has one time for all its tickers, so it is copied into each for parseTicker
    // to read. recordOf is needed because an inactive market's entry is an array. The symbol is
    // built from both currencies, as the base id alone would be ambiguous.
    const tickers = (await this.fetchAllTickers(params)).map(({ baseId, quoteId, raw, date }) =>
      this.parseTicker(
        { ...this.recordOf(raw), date },
        this.safeMarket(`${this.safeCurrencyCode(baseId)}/${quoteId}`),
      ),
    );
    // The choice of symbols happens only here: the complete lists are requested even if a single
    // symbol is wanted.
    return this.filterByArrayTickers(tickers, 'symbol', this.marketSymbols(symbols));
  }

  /** One request for each quote currency; its answer has a ticker for each base currency, and the time among them. */
  private async fetchAllTickers(params: Dict) {
    // The requests are all started before the first is awaited, so they overlap instead of waiting
    // for each other.
    const lists = Object.keys(this.options.quoteCurrencies).map(async (quoteId) => {
      const response = await this.publicGetTickerALLQuoteId({ quoteId, ...params });
      const date = this.safeInteger(response.data, 'date');
      // The `date` key stands among the base currencies; left in, it would become a market of its
      // own.
      return this.entriesOf(response.data)
        .filter(([baseId]) => baseId !== 'date')
        .map(([baseId, raw]) => ({ baseId, quoteId, raw, date }));
    });
    // The lists keep the order of the quote currencies, whichever answer arrives first. One failed
    // request rejects the whole call, so callers never get a partial market list.
    return (await Promise.all(lists)).flat();
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { baseId, quoteId } = market;
    const response = await this.publicGetTickerBaseIdQuoteId({ baseId, quoteId, ...params });
    // No time has to be added here, as parseTicker reads `date` from the ticker's own data.
    return this.parseTicker(this.recordOf(response.data), market);
  }

  /**
   * Works for both ticker calls, provided `date` is in the record itself. Prices are passed on as
   * strings, so no digits are lost to floating point before safeTicker gets them.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      symbol: market?.symbol,
      timestamp: this.safeInteger(raw, 'date'),
      high: this.safeString(raw, 'max_price'),
      low: this.safeString(raw, 'min_price'),
      bid: this.safeString(raw, 'buy_price'),
      ask: this.safeString(raw, 'sell_price'),
      open: this.safeString(raw, 'opening_price'),
      last: this.safeString(raw, 'closing_price'),
      baseVolume: this.safeString(raw, 'units_traded_24H'),
      quoteVolume: this.safeString(raw, 'acc_trade_value_24H'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { baseId, quoteId } = market;
    // `params` comes last and so can replace the pair or the count.
    const { data } = await this.publicGetOrderbookBaseIdQuoteId({ baseId, quoteId, count: limit, ...params });
    const timestamp = this.safeInteger(data, 'timestamp');
    // The levels are objects, not pairs, so the names of their price and amount fields have to be
    // given.
    return this.parseOrderBook(data, market.symbol, timestamp, 'bids', 'asks', 'price', 'quantity');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not sent, as parseTrades applies it to the answer. An early `since` therefore
    // does not bring older trades.
    const request = { baseId: market.baseId, quoteId: market.quoteId, count: limit };
    const response = await this.publicGetTransactionHistoryBaseIdQuoteId({ ...request, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  /** Reads public trades and the fills of an order. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // Without a cost there is no fee at all, and a currency alone is ignored. The currency is
    // converted to its unified code only when it is given.
    const fee = this.safeText(raw, 'fee');
    const feeCurrency = this.safeText(raw, 'fee_currency');
    // A record without a type gets no side; parseOrder then fills in the side of the order. The
    // amount is read from `units_traded` or else `units`, and loses its thousands separators.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'cont_no'),
        timestamp: this.timeOfTrade(raw),
        symbol: market?.symbol,
        side: this.safeString(sides, this.safeString(raw, 'type', '')),
        price: this.safeString(raw, 'price'),
        amount: this.fixCommaNumber(this.safeString2(raw, 'units_traded', 'units')),
        cost: this.safeString(raw, 'total'),
        fee: fee && { cost: fee, currency: feeCurrency && this.commonCurrencyCode(feeCurrency) },
        info: raw,
      },
      market,
    );
  }

  /** A public trade has a date and a time in Korea, whose hour may have one digit; a fill has microseconds. */
  private timeOfTrade(raw: Dict): Int {
    // "2024-01-02 3:04:05" splits into a date and a time; a text without a space leaves the time
    // undefined.
    const [date, time] = this.safeString(raw, 'transaction_date', '').split(' ');
    // Microseconds become milliseconds: 1700000000123456 gives 1700000000123. A record without a
    // date takes this path too.
    if (time === undefined) return this.safeIntegerProduct(raw, 'transaction_date', 0.001);
    // "3:04:05" is padded to "03:04:05", the two-digit hour that ISO 8601 asks for.
    const local = this.parse8601(`${date} ${time.padStart(8, '0')}`);
    // The text was parsed as if it were UTC, so the offset is taken off: 03:04:05 in Korea is
    // 18:04:05 UTC on the day before. A date that could not be parsed stays undefined instead of
    // becoming NaN.
    return local === undefined ? undefined : local - KOREAN_OFFSET_MS;
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const interval = this.translate(this.timeframes, timeframe);
    const request = { baseId: market.baseId, quoteId: market.quoteId, interval };
    const response = await this.publicGetCandlestickBaseIdQuoteIdInterval({ ...request, ...params });
    // The request has neither a start nor a count, so `since` and `limit` only select from the
    // candles that came back.
    return this.parseOHLCVs(response.data, market, timeframe, since, limit);
  }

  /** The close stands before high and low. */
  override parseOHLCV(row: any[], market?: Market): OHLCV {
    // A row of [time, 10, 12, 13, 9, 5] has open 10, close 12, high 13 and low 9, and comes out as
    // [time, 10, 13, 9, 12, 5].
    return [
      this.safeInteger(row, 0),
      this.safeNumber(row, 1),
      this.safeNumber(row, 3),
      this.safeNumber(row, 4),
      this.safeNumber(row, 2),
      this.safeNumber(row, 5),
    ];
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Asks for all currencies at once; the amounts arrive as flat fields that parseBalance finds
    // by name.
    return this.parseBalance(await this.privatePostInfoBalance({ currency: 'ALL', ...params }));
  }

  /**
   * Walks the known currencies instead of the answer's fields, so the markets must be loaded
   * first, and a currency that is not known is left out of the result.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const [code, { id }] of Object.entries(this.currencies)) {
      // Builds names such as `available_btc`: the fields have the id in lower case.
      const amount = (prefix: string) => this.safeString(response.data, prefix + id.toLowerCase());
      this.addBalanceEntry(balance, code, {
        free: amount('available_'),
        used: amount('in_use_'),
        total: amount('total_'),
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
    const market = this.market(symbol);
    const query = this.refuseUnreadParameters('createOrder', params);
    const isLimit = type === 'limit';
    // Refuses a limit order without a price before it is sent.
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    // For market orders the endpoint itself tells the side, whereas a limit order sends it as
    // `type`, "bid" or "ask". A type other than "limit" is treated as a market order.
    const atMarket = side === 'buy' ? 'privatePostTradeMarketBuy' : 'privatePostTradeMarketSell';
    // Spreading `false` adds nothing, so market orders carry no price or type. The query comes
    // last and can replace the fields before it.
    const response = await this[isLimit ? 'privatePostTradePlace' : atMarket]({
      ...this.pairOf(market),
      units: amount,
      ...(isLimit && { price, type: this.translate(ownSides, side) }),
      ...query,
    });
    // The id stands at the top of the answer, not under `data` as in the read calls.
    const id = this.safeText(response, 'order_id');
    return this.requireOrderId(
      this.safeOrder({ info: response, symbol: market.symbol, type, side, id }, market),
    );
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    // `params` can replace the order id, so the id that was really sent is read back from
    // `request` below and put into the order.
    const request = { order_id: id, count: 1, ...this.pairOf(market), ...params };
    // Empty details are passed on as undefined, so that an order holding nothing but its id is not
    // made up from them.
    const raw = this.recordOf((await this.privatePostInfoOrderDetail(request)).data);
    // The details do not name their order.
    return this.parseFoundOrder(
      this.isEmpty(raw) ? undefined : { ...raw, order_id: request.order_id },
      market,
    );
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    // Sends `since` as `after`, and parseOrders applies it once more to the answer. An account
    // without open orders gets an error status, which handleErrors lets pass for this path.
    const request = { count: limit, ...this.pairOf(market), after: since };
    const response = await this.privatePostInfoOrders({ ...request, ...params });
    return this.parseOrders(response.data, market, since, limit);
  }

  /** Requires the order's `side` as a parameter. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    // Accepts "sell" in any case and turns it into "ask". A missing or unknown side finds no entry
    // and is refused below.
    const type = this.safeString(ownSides, this.safeStringLower(params, 'side', ''));
    if (type === undefined) {
      throw new ArgumentsRequired(`${this.id} cancelOrder() requires a \`side\` parameter (sell or buy)`);
    }
    // Comes after the checks, so a call that lacks an argument costs no request.
    await this.loadMarkets();
    const request = { order_id: id, type, ...this.pairOf(this.market(symbol)) };
    // `side` has already been sent as `type`, and the pair names the currencies, so both
    // parameters are kept out of the body.
    const response = await this.privatePostTradeCancel({
      ...request,
      ...this.omit(params, 'side', 'currency'),
    });
    // handleErrors lets an answer without a status pass, so the success code is demanded here
    // before the order counts as canceled.
    this.requireOrderProof(response.status === SUCCESS, 'cancelOrder');
    // The result has only the raw answer, so callers must keep the id themselves.
    return this.safeOrder({ info: response });
  }

  /**
   * Takes the side that cancelOrder requires from the order itself; a side in `params` still wins.
   */
  override async cancelUnifiedOrder(order: Dict, params: Dict = {}) {
    return super.cancelUnifiedOrder(order, { side: this.safeString(order, 'side'), ...params });
  }

  /**
   * The pair as the private endpoints want it, in the same field names that parseOrder reads back.
   */
  private pairOf(market: Market) {
    return { order_currency: market.baseId, payment_currency: market.quoteId };
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const base = this.safeCurrencyCode(this.safeString(raw, 'order_currency'));
    const quote = this.safeCurrencyCode(this.safeString(raw, 'payment_currency'));
    // Both currencies are needed to name the pair. If either is missing, the market given by the
    // caller is used.
    const own = base && quote ? this.safeMarket(`${base}/${quote}`) : market;
    const side = this.safeString(sides, this.safeString2(raw, 'type', 'side', ''));
    const status = this.parseOrderStatus(this.safeString(raw, 'order_status'));
    const price = this.safeString2(raw, 'order_price', 'price');
    const amount = this.fixCommaNumber(this.safeString2(raw, 'order_qty', 'units'));
    // The order's fills are parsed with the order's own market, so that they get its symbol.
    const trades = this.parseTrades(this.safeRecords(raw, 'contract'), own);
    // The last resort for what remains. `units_remaining` comes first, then "0" for a closed
    // order, then this. A pending order of "1,000" without fills has "1000" left; after a
    // cancellation or with fills the rest is left undefined instead of claiming the full amount.
    const untouched = status === 'canceled' || trades.length > 0 ? undefined : amount;
    // A price of zero marks a market order. The order date is in microseconds, hence the factor
    // 0.001, and fills without a side take that of the order.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'order_id'),
        timestamp: this.safeIntegerProduct(raw, 'order_date', 0.001),
        symbol: own?.symbol,
        type: Precise.stringEquals(price, '0') ? 'market' : 'limit',
        side,
        status,
        price,
        amount,
        remaining:
          this.fixCommaNumber(this.safeText(raw, 'units_remaining')) ??
          (status === 'closed' ? '0' : untouched),
        trades: trades.map((trade) => ({ ...trade, side: trade.side ?? side })),
        info: raw,
      },
      market,
    );
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, { tag: true });
    // An explicit `destination` parameter wins over the tag argument.
    const destination = this.safeText(query, 'destination') ?? memo;
    // These currencies often share one address among many accounts, so a withdrawal without a tag
    // may not reach its owner. The check runs before the withdrawal is sent.
    if (codesWithTag.has(currency.code) && destination === undefined) {
      throw new ArgumentsRequired(
        `${this.id} ${code} withdraw() requires a tag argument or an extra destination param`,
      );
    }
    // `destination` follows the query so that the resolved value is the one sent, while units,
    // address and currency can be replaced by parameters.
    const request = { units: amount, address, currency: currency.id, ...query, destination };
    // Despite its name the endpoint serves other coins too: the `currency` field chooses the coin.
    const response = await this.privatePostTradeBtcWithdrawal(request);
    // As in cancelOrder, an answer without a status is no proof of success.
    this.requireProof('withdraw', response.status === SUCCESS);
    return this.parseTransaction(response, currency);
  }

  /** The answer to a withdrawal tells nothing but its success. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    return { currency: currency?.code, info: raw };
  }

  override nonce(): number {
    return this.milliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    // Fills the placeholders, as in `ticker/BTC_KRW`, and returns the unused parameters to be sent
    // as fields.
    const [filledPath, fields] = this.resolvePath(path, params);
    const endpoint = `/${filledPath}`;
    const url = this.implodeHostname(this.urls.api[group]) + endpoint;
    // Public calls return before the credentials are checked, so they work without keys.
    if (group === 'public') return { url: this.withQuery(url, fields), method };
    this.checkRequiredCredentials();
    // The endpoint is a body field as well as the path. The body is encoded once, since the
    // signature covers this exact text.
    const body = this.urlencode({ endpoint, ...fields });
    // Drawn once, because the header must repeat the nonce that was signed.
    const nonce = String(this.nextNonce());
    // The three parts are joined by NUL characters in this order; another order or separator gives
    // a different signature.
    const signature = this.hmac([endpoint, body, nonce].join('\0'), this.secret!, this.sha512);
    return {
      url,
      method,
      body,
      headers: {
        Accept: 'application/json',
        'Content-Type': 'application/x-www-form-urlencoded',
        'Api-Key': this.apiKey,
        // Base64 of the hex digits, not of the digest.
        'Api-Sign': this.stringToBase64(signature),
        'Api-Nonce': nonce,
      },
    };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: any,
  ) {
    const status = this.safeString(response, 'status');
    // Without a status there is nothing to judge here, and the HTTP code is not consulted.
    if (status === undefined || status === SUCCESS) return;
    const text = this.safeText(response, 'message');
    const message = `${this.id} ${text ?? body}`;
    // For the list of orders this text means an empty list. The test on the end of the URL works
    // because private fields travel in the body. It must stand before the next line, which turns
    // the same text into an error for other calls.
    if (text === NO_ORDERS && url.endsWith('/info/orders')) return;
    if (text === NO_ORDERS) throw new OrderNotFound(message);
    this.throwMatchedException(message, { exact: [status, text] });
  }
}
