/*
 * Connects the unified exchange interface to bitFlyer's REST API, for market data, orders,
 * balances and transfers. A typical call loads the markets, turns the symbol into a product code,
 * calls an endpoint method typed from the `api` table and hands the raw answer to a parse method.
 * `sign` builds the URL of a request and, for the private group, its signed headers, while
 * `checkResponse` turns error answers into exceptions. Orders are known throughout by their
 * acceptance id, which is what creating returns and what cancelling and fetching expect.
 */
import { emulates, lacks, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError, OnMaintenance, OrderNotFound } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import type {
  Balance,
  Currency,
  Dict,
  FundingRate,
  Int,
  Market,
  Num,
  Order,
  OrderSide,
  OrderType,
  Position,
  Str,
  Strings,
  Ticker,
  Trade,
  TradingFee,
  Transaction,
} from '../base/records.ts';

/**
 * Group, verb and path together name an endpoint method: `public`, `get` and `getmarkets/usa`
 * become `publicGetGetmarketsUsa`. The group also reaches `sign`, where it decides on the `me/`
 * prefix and the credentials. `as const` keeps the literal names, from which the endpoint types
 * are derived, so a renamed path here changes the methods that the class may call.
 */
const api = {
  public: {
    get: [
      'getmarkets/usa',
      'getmarkets/eu',
      'getmarkets',
      'getboard',
      'getticker',
      'getexecutions',
      'gethealth',
      'getboardstate',
      'getchats',
      'getfundingrate',
    ],
  },
  private: {
    get: [
      'getpermissions',
      'getbalance',
      'getbalancehistory',
      'getcollateral',
      'getcollateralhistory',
      'getcollateralaccounts',
      'getaddresses',
      'getcoinins',
      'getcoinouts',
      'getbankaccounts',
      'getdeposits',
      'getwithdrawals',
      'getchildorders',
      'getparentorders',
      'getparentorder',
      'getexecutions',
      'getpositions',
      'gettradingcommission',
    ],
    post: {
      sendcoin: { cost: 1, movesMoney: true },
      withdraw: 1,
      sendchildorder: 1,
      cancelchildorder: 1,
      sendparentorder: 1,
      cancelparentorder: 1,
      cancelallchildorders: 1,
    },
  },
} as const;

/**
 * Shared by swaps and futures. It is spread after the general terms of a market, so its zero fees
 * replace the exchange's 0.002.
 */
const contractTerms = { settle: 'JPY', linear: true, inverse: false, taker: 0, maker: 0 };
/**
 * The position gives the month's number, so the order must stay as it is.
 */
const months = ['JAN', 'FEB', 'MAR', 'APR', 'MAY', 'JUN', 'JUL', 'AUG', 'SEP', 'OCT', 'NOV', 'DEC'];

/**
 * Three different endings share `canceled`. Whether an order expired or was rejected can still be
 * read from the raw record in `info`.
 */
const orderStatuses = {
  ACTIVE: 'open',
  COMPLETED: 'closed',
  CANCELED: 'canceled',
  EXPIRED: 'canceled',
  REJECTED: 'canceled',
};
/** What goes by bank, and has lists of its own. */
const bankCodes = new Set<Str>(['JPY', 'USD', 'EUR']);
/**
 * Used for deposits and withdrawals alike.
 */
const transactionStatuses = { PENDING: 'pending', COMPLETED: 'ok' };

/**
 * Both the usual page size in the list rules and the default limit of `fetchOrders`.
 */
const PAGE_SIZE = 100;
/** Pages are chosen by ids, and never by a time. */
const byTime = { usual: PAGE_SIZE, picks: 'since until' };
/**
 * Adds the turning of pages: `before` is the request's cursor, and its value comes from the `id`
 * of a record.
 */
const byId = { ...byTime, turns: { cursor: 'before', from: 'id' } };
const transfers = { ...byId, picks: 'code since until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitflyerApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which is how the endpoint methods get their types
 * without being declared in a body.
 */
export class BitflyerApi extends Exchange {}

/** bitFlyer: the spot markets of three regions, and contracts that are settled in yen. */
export class bitflyer extends BitflyerApi {
  override describe(): Dict {
    // Merged into the base description level by level, so nested entries add to the inherited
    // ones. `{hostname}` in the REST address is filled in by `sign`, and the key `-2` under
    // `exceptions` is compared with the `status` that `checkResponse` reads.
    return this.deepExtend(super.describe(), {
      id: 'bitflyer',
      name: 'bitFlyer',
      countries: ['JP'],
      version: 'v1',
      rateLimit: 1000,
      hostname: 'bitflyer.com',
      orderRules: { types: 'any', wait: false },
      listRules: {
        fetchClosedOrders: byId,
        fetchDeposits: transfers,
        fetchMyTrades: byId,
        fetchOpenOrders: byTime,
        // Later pages lack orders that are open, or were never executed. The open ones stand first, however old they are.
        fetchOrders: { ...byTime, reach: 'last' as const },
        fetchTrades: byId,
        fetchWithdrawals: transfers,
      },
      has: {
        ...supports(`
          spot cancelOrder createOrder fetchBalance fetchDeposits fetchFundingRate fetchMarkets fetchMyTrades
          fetchOrderBook fetchOrders fetchPositions fetchTicker fetchTrades fetchTradingFee fetchWithdrawals
          withdraw`),
        ...emulates('fetchClosedOrders', 'fetchOpenOrders', 'fetchOrder'),
        ...lacks(`
          margin option borrowCrossMargin borrowIsolatedMargin borrowMargin fetchAllGreeks fetchBorrowInterest
          fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates
          fetchBorrowRatesPerSymbol fetchCrossBorrowRate fetchCrossBorrowRates fetchCurrencies
          fetchFundingRateHistory fetchFundingRates fetchGreeks fetchIsolatedBorrowRate
          fetchIsolatedBorrowRates fetchMarginMode fetchOption fetchOptionChain fetchPositionMode
          fetchTradingFees fetchTransfer fetchTransfers fetchVolatilityHistory repayCrossMargin
          repayIsolatedMargin transfer`),
      },
      urls: {
        api: { rest: 'https://api.{hostname}' },
        www: 'https://bitflyer.com',
        doc: 'https://lightning.bitflyer.com/docs?lang=en',
      },
      api,
      fees: { trading: { maker: 0.002, taker: 0.002 } },
      features: spotOnlyFeatures({
        createOrder: { timeInForce: { IOC: true, FOK: true } },
        fetchMyTrades: { limit: 100, symbolRequired: true },
        fetchOrder: { symbolRequired: true },
        fetchOpenOrders: { limit: 100, symbolRequired: true },
        fetchOrders: { limit: 100, symbolRequired: true },
        fetchClosedOrders: { limit: 100, symbolRequired: true },
      }),
      exceptions: { exact: { '-2': OnMaintenance } },
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // The regions are asked one after another. If one request fails the whole call fails, so a
    // partial list of markets is not returned.
    const lists = [
      await this.publicGetGetmarkets(params),
      await this.publicGetGetmarketsUsa(params),
      await this.publicGetGetmarketsEu(params),
    ];
    return lists.flatMap((list) => this.parseMarkets(list, (raw) => this.parseProduct(raw)));
  }

  /** BTC_JPY is a spot market, FX_BTC_JPY a swap, BTCJPY27DEC2024 a future. */
  private parseProduct(raw: Dict): Market | undefined {
    const id = this.safeString(raw, 'product_code', '');
    const { taker, maker } = this.fees.trading;
    const terms = { id, active: true, taker, maker, info: raw };
    if (raw.market_type !== 'Futures') {
      const isSwap = raw.market_type === 'FX';
      // `FX_BTC_JPY` splits into FX, BTC and JPY, and dropping the first part leaves base and
      // quote. `BTC_JPY` is used whole.
      const [baseId, quoteId] = id.split('_').slice(isSwap ? 1 : 0);
      // For a spot market `isSwap && contractTerms` is false, and spreading false adds nothing.
      return this.buildMarket({ ...terms, baseId, quoteId, ...(isSwap && contractTerms) });
    }
    // A future is named without separators, so the pair comes from its alias: `BTCJPY_MAT3M` gives
    // BTCJPY. With no alias the first six characters of the id are taken, which presumes two codes
    // of three letters.
    const aliasedPair = this.safeText(raw, 'alias')?.split('_')[0];
    const pair = aliasedPair ?? id.slice(0, 6);
    // Splitting `BTCJPY27DEC2024` at BTCJPY leaves an empty text and `27DEC2024`, hence index 1.
    // An id that does not contain the pair yields an empty text, which holds no date. Without an
    // alias the last nine characters are the date: two for the day, three for the month, four for
    // the year.
    const expiry = this.parseExpiryDate(aliasedPair ? (id.split(aliasedPair)[1] ?? '') : id.slice(-9));
    // Without its date it would take the symbol of the swap.
    if (expiry === undefined) return undefined;
    // The quote is the last three letters and the base is whatever stands before them, so BTCJPY
    // gives BTC and JPY.
    return this.buildMarket({
      ...terms,
      baseId: pair.slice(0, -3),
      quoteId: pair.slice(-3),
      expiry,
      ...contractTerms,
    });
  }

  /** Midnight UTC of "27DEC2024". */
  parseExpiryDate(text: string): Int {
    // DEC is at index 11 and gives `12`, JAN is at 0 and gives `01`. An unknown month is at -1 and
    // gives `00`, which makes the text below no valid date.
    const month = String(months.indexOf(text.slice(2, 5)) + 1).padStart(2, '0');
    // `27DEC2024` becomes `2024-12-27T00:00:00Z`.
    return this.parse8601(`${text.slice(5, 9)}-${month}-${text.slice(0, 2)}T00:00:00Z`);
  }

  /** Several regions may list one product code. */
  override safeMarket(marketId?: Str, market?: Market, delimiter?: Str): Market {
    // The type is fixed to `spot`: this override has no fourth parameter through which a caller
    // could choose another.
    return super.safeMarket(marketId, market, delimiter, 'spot');
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` is spread after the product code, here and in the other market data requests, so a
    // caller's key of the same name wins.
    return this.parseTicker(await this.publicGetGetticker({ product_code: market.id, ...params }), market);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Prices and volume are handed on as strings, so no digits are lost to floating point before
    // `safeTicker` works with them.
    const ticker = {
      timestamp: this.parse8601(raw.timestamp),
      bid: this.safeString(raw, 'best_bid'),
      ask: this.safeString(raw, 'best_ask'),
      last: this.safeString(raw, 'ltp'),
      baseVolume: this.safeString(raw, 'volume_by_product'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetGetboard({ product_code: market.id, ...params });
    // `limit` is not sent or applied, so the board is parsed as it came. Its levels are objects,
    // which is why the keys `price` and `size` are named, and no timestamp is passed.
    return this.parseOrderBook(response, market.symbol, undefined, 'bids', 'asks', 'price', 'size');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not sent. It goes to `parseTrades` with the page that came, so fewer trades than
    // `limit` may remain.
    const response = await this.publicGetGetexecutions({ product_code: market.id, count: limit, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The executions of an account are asked for by product, so a symbol is needed; the method's
    // name is passed for the error message.
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const response = await this.privateGetGetexecutions({ product_code: market.id, count: limit, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // The lower-case side also builds a field name. A public trade holds the order ids of both
    // parties, and BUY selects `buy_child_order_acceptance_id`. Where that field does not exist,
    // as in a trade without a side, the plain `child_order_acceptance_id` is read.
    const side = this.safeStringLower(raw, 'side');
    const trade = {
      id: this.safeString(raw, 'id'),
      order: this.safeString2(raw, `${side}_child_order_acceptance_id`, 'child_order_acceptance_id'),
      timestamp: this.parse8601(raw.exec_date),
      symbol: market?.symbol,
      side,
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'size'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseFundingRate(
      await this.publicGetGetfundingrate({ product_code: market.id, ...params }),
      market,
    );
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The symbol comes from the given market alone, not from the answer. The rate that the
    // exchange calls current is filed under `next`, beside the date on which it is settled.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      nextFundingRate: this.safeNumber(raw, 'current_funding_rate'),
      nextFundingTimestamp: this.parse8601(raw.next_funding_rate_settledate),
    });
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetGetbalance(params));
  }

  override parseBalance(response: Dict[]): Balance {
    // The entries are written into this one object, which also carries the raw answer. Only total
    // and free are known here; the used part follows from them, so 10 in total with 4 free leaves
    // 6 in use.
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency_code')), {
        total: this.safeString(raw, 'amount'),
        free: this.safeString(raw, 'available'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetGettradingcommission({ product_code: market.id, ...params });
    // The exchange states one commission rate, which serves for maker and taker alike.
    const rate = this.safeNumber(response, 'commission_rate');
    return {
      info: response,
      symbol: market.symbol,
      maker: rate,
      taker: rate,
      percentage: undefined,
      tierBased: undefined,
    };
  }

  /** Takes exactly one symbol, and gives the positions in the exchange's own form, not as unified records. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    // A missing list, an empty one and one with several symbols all fail here, before a request is
    // made.
    if (symbols?.length !== 1) {
      throw new ArgumentsRequired(
        `${this.id} fetchPositions() requires a \`symbols\` argument, exactly one symbol in an array`,
      );
    }
    await this.loadMarkets();
    const response = await this.privateGetGetpositions({
      product_code: this.market(symbols[0]).id,
      ...params,
    });
    return this.itemsOf(response);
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
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostSendchildorder(request);
    // The answer is read for the acceptance id only, so the returned order has no status, price or
    // amount. Those have to be fetched with that id.
    return this.requireOrderId(
      this.safeOrder({ id: this.safeString(response, 'child_order_acceptance_id'), info: response }),
    );
  }

  /**
   * Builds the body without a request of its own. It looks up the market id synchronously, so the
   * markets must be loaded before it is called, as `createOrder` does.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // A price is demanded of limit orders only.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    // Immediate-or-cancel and fill-or-kill are offered for limit orders; for other types the map
    // is empty.
    const ownTimes = type === 'limit' ? { IOC: 'IOC', FOK: 'FOK' } : {};
    // The time in force is taken out of the parameters, and what is left in `query` is added to
    // the request separately.
    const [time_in_force, query] = this.takeOwnTimeInForce(ownTimes, params);
    return {
      product_code: this.marketId(symbol),
      child_order_type: type.toUpperCase(),
      side: side.toUpperCase(),
      price,
      size: amount,
      time_in_force,
      ...this.refuseUnreadParameters('createOrder', query),
    };
  }

  /** The exchange accepts a cancel by its HTTP status alone. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // Checked before the markets are loaded, so a call without a symbol costs no request.
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const request = { product_code: this.marketId(symbol), child_order_acceptance_id: id };
    // The returned order carries just the raw answer: neither its id nor a canceled status is
    // filled in.
    return this.safeOrder({ info: await this.privatePostCancelchildorder({ ...request, ...params }) });
  }

  /**
   * `fetchOpenOrders` and `fetchClosedOrders` pass their limit on even when it is undefined, and
   * the default of 100 then applies to them too.
   */
  override async fetchOrders(symbol?: Str, since?: Int, limit: Int = PAGE_SIZE, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    const response = await this.privateGetGetchildorders({
      product_code: market.id,
      count: limit,
      ...params,
    });
    // Open orders may come beside as many others as were asked for.
    return this.parseOrders(response, market, since, this.limitOfAnswer('fetchOrders', params, limit));
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The state stands before `params`, so a caller can replace it. It travels on as a parameter
    // of `fetchOrders`, which sends it and also consults the parameters for the limit of the
    // answer.
    return this.fetchOrders(symbol, since, limit, { child_order_state: 'ACTIVE', ...params });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Only COMPLETED orders are asked for. Canceled, expired and rejected ones are not among them
    // unless `params` names another state.
    return this.fetchOrders(symbol, since, limit, { child_order_state: 'COMPLETED', ...params });
  }

  /** By the exchange's id alone: it knows no other. */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    // An empty id is turned into undefined so that it fails as a missing argument instead of being
    // sent.
    this.checkRequiredArgument('fetchOrder', id || undefined, 'id');
    const market = await this.requiredMarket('fetchOrder', symbol);
    const request = { product_code: market.id, child_order_acceptance_id: id, ...params };
    const orders = this.parseOrders(await this.privateGetGetchildorders(request), market);
    // The answer is a list even for one id, and the id is compared again here. An order that came
    // for another reason, such as a filter in `params`, is not returned in place of the one
    // wanted.
    const order = orders.find((candidate) => candidate.id && candidate.id === id);
    if (order) return order;
    throw new OrderNotFound(`${this.id} No order found with id ${id}`);
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // The commission comes without a currency, so the fee states its cost alone. An order without
    // a commission gets no fee at all.
    const fee = this.safeText(raw, 'total_commission');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'child_order_acceptance_id'),
        symbol: this.safeSymbol(this.safeString(raw, 'product_code'), market),
        timestamp: this.parse8601(raw.child_order_date),
        status: this.parseOrderStatus(this.safeString(raw, 'child_order_state')),
        type: this.safeStringLower(raw, 'child_order_type'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        average: this.safeString(raw, 'average_price'),
        amount: this.safeString(raw, 'size'),
        filled: this.safeString(raw, 'executed_size'),
        remaining: this.safeString(raw, 'outstanding_size'),
        fee: fee && { cost: fee, currency: undefined, rate: undefined },
        info: raw,
      },
      market,
    );
  }

  /** Pays out fiat money only, to the bank account that the parameters name. `address` is checked but not sent. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The address and then the code are checked before anything is sent, so bad input fails
    // without a request.
    this.checkAddress(address);
    if (code && !bankCodes.has(code)) {
      throw new ExchangeError(`${this.id} allows withdrawing JPY, USD, EUR only, ${code} is not supported`);
    }
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params);
    // `query` holds the parameters left after preparation, among them the bank account, and is
    // spread last.
    const response = await this.privatePostWithdraw({ currency_code: currency.id, amount, ...query });
    // `parseTransaction` takes a record without a fee for a deposit, so the type is set again
    // afterwards. The id is found under `message_id` when the answer has no `id`.
    return this.requireWithdrawalId({ ...this.parseTransaction(response, currency), type: 'withdrawal' });
  }

  /** Those of JPY, USD and EUR come with their code alone. */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Without a code there is no currency, the set does not contain undefined, and the coin
    // deposits are read. Money that came by bank is then missing from the list and has to be asked
    // for by its code.
    const method = bankCodes.has(currency?.code) ? 'privateGetGetdeposits' : 'privateGetGetcoinins';
    const response = await this[method]({ count: limit, ...params });
    return this.parseTransactions(response, currency, since, limit);
  }

  /** Those of JPY, USD and EUR come with their code alone. */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const method = bankCodes.has(currency?.code) ? 'privateGetGetwithdrawals' : 'privateGetGetcoinouts';
    const response = await this[method]({ count: limit, ...params });
    // The type is given explicitly because a record without a `fee` field would otherwise count as
    // a deposit.
    return this.parseTransactions(response, currency, since, limit, { type: 'withdrawal' });
  }

  parseDepositStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  parseWithdrawalStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /** Only a fee tells a withdrawal from a deposit. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency_code'), currency);
    const address = this.safeString(raw, 'address');
    const status = this.safeString(raw, 'status');
    // The presence of the field counts, not its value: a withdrawal with a fee of 0 is still a
    // withdrawal.
    const hasFee = raw.fee !== undefined;
    // Added as decimal strings, so 0.0005 and 0.0001 give exactly 0.0006.
    const cost = Precise.stringAdd(this.safeString(raw, 'fee'), this.safeString(raw, 'additional_fee'));
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'id', 'message_id'),
      txid: this.safeString(raw, 'tx_hash'),
      timestamp: this.parse8601(raw.event_date),
      type: hasFee ? 'withdrawal' : 'deposit',
      status: hasFee ? this.parseWithdrawalStatus(status) : this.parseDepositStatus(status),
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      address,
      addressTo: address,
      fee: hasFee ? { currency: code, cost: this.parseNumber(cost) } : undefined,
    });
  }

  override sign(path: string, group: string, method: string, params: Dict) {
    const isGet = method === 'GET';
    // The parameters of a GET become part of the endpoint, and through it part of the signature.
    // Those of other methods go into the body instead.
    const endpoint = this.withQuery(
      `/${this.version}/${group === 'private' ? 'me/' : ''}${path}`,
      isGet ? params : {},
    );
    const url = this.implodeHostname(this.urls.api.rest) + endpoint;
    // Public requests leave here, so they need no credentials and carry no headers.
    if (group === 'public') return { url, method };
    this.checkRequiredCredentials();
    // Taken once, because the header and the signature must hold the same value.
    const timestamp = String(this.nonce());
    // The text that is signed is also the one that is sent; serialising the parameters a second
    // time could break the match. Without parameters there is no body, and an empty text is signed
    // in its place.
    const body = isGet || this.isEmpty(params) ? undefined : this.json(params);
    // The signature covers timestamp, method, endpoint and body joined in this order without
    // separators, such as `1700000000GET/v1/me/getbalance`. The host is not part of it.
    const headers = {
      'ACCESS-KEY': this.apiKey,
      'ACCESS-TIMESTAMP': timestamp,
      'ACCESS-SIGN': this.hmac(timestamp + method + endpoint + (body ?? ''), this.secret!, this.sha256),
      'Content-Type': 'application/json',
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    // An answer counts as an error by its `error_message`, and the exception is then chosen by its
    // `status`: -2, read as a string, gives `OnMaintenance`.
    if (this.safeText(response, 'error_message') === undefined) return;
    this.throwMatchedException(message, { exact: this.safeString(response, 'status') });
  }
}
