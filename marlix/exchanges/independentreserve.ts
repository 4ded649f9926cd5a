/*
 * Connects to Independent Reserve, a spot exchange, and translates between its records and the
 * unified ones. A public call goes out with a query string, a private one as a signed JSON body,
 * and `checkResponse` looks for an error code in the answer. Market ids are composed here from a
 * base and a quote code, and `marketOf` composes the same form again to find the market of a
 * record. The markets therefore have to be loaded before records are parsed, which the methods
 * that fetch or trade do first. Orders and trades share the combined type words, such as
 * "LimitBid", which `wordIn` takes apart.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { BadRequest } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import { Exchange } from '../base/exchange.ts';
import type { SignedRequest } from '../base/exchange/transport/requests.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  Transaction,
} from '../base/records.ts';

/**
 * The endpoint methods are named by access, verb and path, which is why "Get" stands twice in
 * `publicGetGetMarketSummary`. `as const` keeps the paths as literal types, from which `Endpoints`
 * derives the typed calls.
 */
const api = {
  public: {
    get: [
      'GetValidPrimaryCurrencyCodes',
      'GetValidSecondaryCurrencyCodes',
      'GetValidLimitOrderTypes',
      'GetValidMarketOrderTypes',
      'GetValidOrderTypes',
      'GetValidTransactionTypes',
      'GetMarketSummary',
      'GetOrderBook',
      'GetAllOrders',
      'GetTradeHistorySummary',
      'GetRecentTrades',
      'GetFxRates',
      'GetOrderMinimumVolumes',
      'GetCryptoWithdrawalFees',
      'GetCryptoWithdrawalFees2',
      'GetNetworks',
      'GetPrimaryCurrencyConfig2',
    ],
  },
  private: {
    post: [
      'GetOpenOrders',
      'GetClosedOrders',
      'GetClosedFilledOrders',
      'GetOrderDetails',
      'GetAccounts',
      'GetTransactions',
      'GetFiatBankAccounts',
      'GetDigitalCurrencyDepositAddress',
      'GetDigitalCurrencyDepositAddress2',
      'GetDigitalCurrencyDepositAddresses',
      'GetDigitalCurrencyDepositAddresses2',
      'GetTrades',
      'GetBrokerageFees',
      'GetDigitalCurrencyWithdrawal',
      'PlaceLimitOrder',
      'PlaceMarketOrder',
      'CancelOrder',
      'SynchDigitalCurrencyDepositAddressWithBlockchain',
      'RequestFiatWithdrawal',
      'WithdrawFiatCurrency',
      'WithdrawDigitalCurrency',
      'WithdrawCrypto',
    ],
  },
} as const;

/**
 * These codes all get the network "Ethereum" in the table below.
 */
const ethereumCoins =
  'USDT USDC ETH ZRX BAT LINK MKR DAI COMP SNX YFI AAVE GRT UNI MATIC MANA SAND SHIB RLUSD PEPE'.split(' ');

/**
 * Keyed by currency, unlike `networks`, which is keyed by network: RENDER is a coin that has
 * "Solana" here and no entry there. The rows after the spread would win over it for a code in
 * both.
 */
const defaultNetworks = {
  ...Object.fromEntries(ethereumCoins.map((code) => [code, 'Ethereum'])),
  BTC: 'Bitcoin',
  BCH: 'BitcoinCash',
  LTC: 'Litecoin',
  XRP: 'XrpLedger',
  EOS: 'EosIo',
  XLM: 'Stellar',
  ETC: 'EthereumClassic',
  DOT: 'Polkadot',
  ADA: 'Cardano',
  DOGE: 'Dogecoin',
  SOL: 'Solana',
  RENDER: 'Solana',
  WIF: 'Solana',
  TRX: 'Tron',
};

const networks = {
  BTC: 'Bitcoin',
  ETH: 'Ethereum',
  BCH: 'BitcoinCash',
  LTC: 'Litecoin',
  XRP: 'XrpLedger',
  EOS: 'EosIo',
  XLM: 'Stellar',
  ETC: 'EthereumClassic',
  BSV: 'BitcoinSV',
  DOGE: 'Dogecoin',
  DOT: 'Polkadot',
  ADA: 'Cardano',
  SOL: 'Solana',
  TRX: 'Tron',
};

/**
 * Keyed by the exchange's `ErrorCode`, which `checkResponse` hands over as `exact`. One error
 * class may take several codes, parted by spaces.
 */
const exceptions = {
  exact: errorTable({
    AuthenticationError: 'AccessDenied',
    OrderNotFound: 'RecordDoesNotExist',
    DuplicateOrderId: 'RequestDuplicated',
    InvalidOrder: 'OrderLimitExceeded',
    AccountSuspended: 'UserSuspended UserInactive',
    ExchangeNotAvailable: 'UnexpectedError',
  }),
};

/**
 * An order that was filled in part and then ended counts as canceled, not closed; what was filled
 * still shows in its `filled`.
 */
const orderStatuses = {
  Open: 'open',
  PartiallyFilled: 'open',
  Filled: 'closed',
  PartiallyFilledAndCancelled: 'canceled',
  Cancelled: 'canceled',
  PartiallyFilledAndExpired: 'canceled',
  Expired: 'canceled',
  Failed: 'canceled',
};

/**
 * Approval is not the end: a withdrawal stays pending until it is "Executed".
 */
const withdrawalStatuses = {
  Pending: 'pending',
  Held: 'pending',
  Approved: 'pending',
  Executing: 'pending',
  Executed: 'ok',
  Rejected: 'failed',
  Cancelled: 'canceled',
};

/**
 * Read in two ways: the values translate what the exchange tells, and the keys are the words that
 * `createOrderRequest` lets through. "Moc" is the word for an order that only rests.
 */
const timesInForce = { Gtc: 'GTC', Moc: 'PO', Fok: 'FOK', Ioc: 'IOC' };
/**
 * The opposite direction, for the two limit orders that end at once. Post-only is left out because
 * `withOwnTimeInForce` treats it by itself.
 */
const immediateTimes = { FOK: 'Fok', IOC: 'Ioc' };

/** The two halves of an order's type, as in "LimitBid". */
const typeWords = { Market: 'market', Limit: 'limit' };
/**
 * Matched as a part of a longer word, so "MarketOffer" gives "sell" just as "Offer" does.
 */
const sideWords = { Bid: 'buy', Offer: 'sell' };

/**
 * The size of a page when the caller gives no `limit`.
 */
const PAGE_SIZE = 50;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface IndependentreserveApi extends Endpoints<typeof api> {}
/**
 * Interface and class share a name, so TypeScript merges them and `this.publicGet...` is typed.
 * The interface adds nothing at run time; the calls themselves have to come from `Exchange`.
 */
export class IndependentreserveApi extends Exchange {}

/** Independent Reserve: every primary currency trades against every secondary one; fields are signed in their order. */
export class independentreserve extends IndependentreserveApi {
  /**
   * The entries are laid deeply over those of the base class, so a key left out here keeps the
   * inherited value. `pageIndex` in `listRules` is the same request field that the list methods
   * below set to 1.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'independentreserve',
      name: 'Independent Reserve',
      countries: ['AU', 'NZ'],
      rateLimit: 1000,
      pro: true,
      listRules: {
        fetchClosedOrders: { most: 5000, picks: 'since until', turns: { page: 'pageIndex' } },
        fetchMyTrades: {
          most: 5000,
          picks: 'symbol since',
          days: Infinity,
          unit: 1000,
          turns: { page: 'pageIndex' },
        },
        fetchOpenOrders: { most: 100, picks: 'since until' },
        fetchTrades: { most: Infinity, picks: 'until' },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchClosedOrders fetchDepositAddress fetchMarkets fetchMyTrades
          fetchOpenOrders fetchOrder fetchOrderBook fetchTicker fetchTrades fetchTradingFees withdraw`),
        ...lacks(`
          createStopLimitOrder createStopMarketOrder createStopOrder fetchAllGreeks fetchCurrencies
          fetchDepositAddresses fetchDepositAddressesByNetwork fetchMarkPrice fetchPositionForSymbolWs
          fetchPositionsForSymbolWs fetchTradingFee fetchUnderlyingAssets fetchVolatilityHistory`),
      },
      urls: {
        api: {
          public: 'https://api.independentreserve.com/Public',
          private: 'https://api.independentreserve.com/Private',
        },
        www: 'https://www.independentreserve.com',
        doc: 'https://www.independentreserve.com/API',
      },
      api,
      fees: { trading: { taker: 0.005, maker: 0.005, percentage: true, tierBased: false } },
      commonCurrencies: { PLA: 'PlayChip' },
      exceptions,
      options: { defaultNetworks, networks },
      features: spotOnlyFeatures({
        createOrder: { timeInForce: { GTC: true, IOC: true, FOK: true, PO: true } },
        fetchMyTrades: { limit: 100 },
        fetchOrder: {},
        fetchOpenOrders: { limit: 100 },
        fetchClosedOrders: { limit: 100 },
      }),
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // The three answers do not depend on each other, so they are fetched together; if one fails,
    // the whole call fails and no half-built list of markets comes out.
    const [primary, secondary, minimums] = await Promise.all([
      this.publicGetGetValidPrimaryCurrencyCodes(params),
      this.publicGetGetValidSecondaryCurrencyCodes(params),
      this.publicGetGetOrderMinimumVolumes(params),
    ]);
    // Entries that are not strings are dropped, so they can't become part of an id.
    const idsIn = (response: unknown): string[] => this.itemsOf(response).filter(this.isString);
    // Each primary currency is paired with each secondary one: 3 primary and 2 secondary codes
    // make 6 markets.
    return idsIn(primary).flatMap((baseId) =>
      idsIn(secondary).map((quoteId) => {
        // `marketOf` rebuilds this very form from a record's two codes, so separator and order
        // must change in both places or in neither.
        const id = `${baseId}/${quoteId}`;
        // The minimum is looked up by base currency, so the markets of one base share it whatever
        // their quote. A currency missing from the answer gets no minimum.
        const limits = { amount: { min: this.safeNumber(minimums, baseId) } };
        return this.buildMarket({ id, baseId, quoteId, limits, info: id });
      }),
    );
  }

  /**
   * Without a market both codes are undefined, and `sign` drops undefined fields from a private
   * request. That is how the order lists ask about all markets when no symbol is given.
   */
  private pairOf(market?: Market) {
    return { primaryCurrencyCode: market?.baseId, secondaryCurrencyCode: market?.quoteId };
  }

  /** The market of the two currencies that a record names, else the given one. */
  private marketOf(raw: Dict, market?: Market): Market {
    const baseId = this.safeString(raw, 'PrimaryCurrencyCode');
    const quoteId = this.safeString(raw, 'SecondaryCurrencyCode');
    // Both codes are needed: a record with "Xbt" and "Aud" looks up "Xbt/Aud", while one that
    // lacks either gives no id, and the given market serves instead.
    return this.safeMarket(baseId && quoteId && `${baseId}/${quoteId}`, market, '/');
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The caller's parameters come last and may replace the pair.
    const response = await this.publicGetGetMarketSummary({ ...this.pairOf(market), ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  /**
   * Prices and volume are read as strings and handed on so, which keeps the digits of the
   * exchange.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      timestamp: this.parse8601(this.safeString(raw, 'CreatedTimestampUtc')),
      high: this.safeString(raw, 'DayHighestPrice'),
      low: this.safeString(raw, 'DayLowestPrice'),
      bid: this.safeString(raw, 'CurrentHighestBidPrice'),
      ask: this.safeString(raw, 'CurrentLowestOfferPrice'),
      last: this.safeString(raw, 'LastPrice'),
      average: this.safeString(raw, 'DayAvgPrice'),
      // The exchange spells it with three r.
      baseVolume: this.safeString(raw, 'DayVolumeXbtInSecondaryCurrrency'),
      info: raw,
    };
    return this.safeTicker(ticker, this.marketOf(raw, market));
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetGetOrderBook({ ...this.pairOf(market), ...params });
    // The book takes its time from the exchange's answer, not from the local clock.
    const timestamp = this.parse8601(this.safeString(response, 'CreatedTimestampUtc'));
    return this.parseOrderBook(
      response,
      market.symbol,
      timestamp,
      'BuyOrders',
      'SellOrders',
      'Price',
      'Volume',
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The count asked for is 50 whatever `limit` says; `since` and `limit` are handed to
    // `parseTrades` for the trades that came. A caller who wants another count passes
    // `numberOfRecentTradesToRetrieve` in `params`.
    const request = { ...this.pairOf(market), numberOfRecentTradesToRetrieve: 50 };
    const response = await this.publicGetGetRecentTrades({ ...request, ...params });
    return this.parseTrades(this.recordOf(response).Trades, market, since, limit);
  }

  /** The parameter `pageIndex` counts from 1; a page holds the trades of all markets. */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Taken out of the parameters, so that the end goes out as `toTimestampUtc` and not a second
    // time under its unified name.
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    const response = await this.privatePostGetTrades({
      pageIndex: 1,
      pageSize: limit ?? PAGE_SIZE,
      fromTimestampUtc: this.iso8601(since),
      toTimestampUtc: this.iso8601(until),
      ...query,
    });
    // The request names no market, so a symbol is applied to the page that came: of 50 trades, 3
    // in the wanted market give 3, even if more stand on later pages.
    return this.parseTrades(response.Data, market, since, limit);
  }

  /**
   * Reads two kinds of record. A user's own trade has `OrderType`, `Price` and `VolumeTraded`; a
   * public one has `Taker`, `SecondaryCurrencyTradePrice` and `PrimaryCurrencyAmount`. In each
   * pair the first name wins if both are there. A side word with neither "Bid" nor "Offer" in it
   * is passed on as it is.
   */
  override parseTrade(raw: Dict, market?: Market) {
    const own = this.marketOf(raw, market);
    const orderType = this.safeString2(raw, 'OrderType', 'Taker');
    const trade = {
      id: this.safeString(raw, 'TradeGuid'),
      order: this.safeString(raw, 'OrderGuid'),
      timestamp: this.parse8601(this.safeString(raw, 'TradeTimestampUtc')),
      symbol: own.symbol,
      side: this.wordIn(sideWords, orderType) ?? orderType,
      price: this.safeString2(raw, 'Price', 'SecondaryCurrencyTradePrice'),
      amount: this.safeString2(raw, 'VolumeTraded', 'PrimaryCurrencyAmount'),
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /**
   * Finds the key that occurs within the word and gives its translation: "LimitBid" is "limit" by
   * `typeWords` and "buy" by `sideWords`.
   */
  private wordIn(words: Dict, orderType: Str): Str {
    return this.translate(words, this.findBroadlyMatchedKey(words, orderType));
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostGetAccounts(params));
  }

  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    // Free and total are what the record tells; the part in use is not set here.
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'CurrencyCode')), {
        free: this.safeString(raw, 'AvailableBalance'),
        total: this.safeString(raw, 'TotalBalance'),
      });
    }
    return this.safeBalance(balance);
  }

  /** The rate of a market is that of its base currency. */
  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const entries = this.recordsOf(await this.privatePostGetBrokerageFees(params));
    // Keyed by unified code, since the markets below are asked for by their unified `base`. Should
    // a currency come twice, the later entry counts.
    const byCode = new Map(
      entries.map((raw) => [this.safeCurrencyCode(this.safeString(raw, 'CurrencyCode')), raw]),
    );
    // Maker and taker get the same rate, as the exchange tells one per currency. A market whose
    // base has no entry gets undefined rates rather than the default ones.
    return this.tradingFeesOfMarkets(({ base }) => {
      const info = byCode.get(base);
      const rate = this.safeNumber(info, 'Fee');
      return { info, maker: rate, taker: rate, percentage: true, tierBased: true };
    });
  }

  /** Amount and price go out unrounded. Limit orders read `timeInForce` ("IOC", "FOK", "PO") and `postOnly`. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // `createOrderRequest` looks up the market without loading, so this has to come first.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // Any type other than "limit" goes to the market endpoint. `createOrderRequest` draws the line
    // at the same word, so endpoint and fields agree.
    const response =
      type === 'limit'
        ? await this.privatePostPlaceLimitOrder(request)
        : await this.privatePostPlaceMarketOrder(request);
    // Just the two ids are read from the answer; price, amount and status are not copied from the
    // arguments. Use `fetchOrder` to learn how the order stands.
    const order = {
      info: response,
      id: this.safeString(response, 'OrderGuid'),
      clientOrderId: this.safeString(response, 'ClientId'),
    };
    return this.requireOrderId(this.safeOrder(order, this.market(symbol)));
  }

  /**
   * Builds the body without sending it. It needs loaded markets, and throws on a missing amount,
   * or on a missing price for a limit order.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const isLimit = type === 'limit';
    // `clientOrderId` is taken out because it goes out as `clientId`. Market orders skip the
    // translation, so their `timeInForce` arrives at the next line as the caller wrote it.
    const { clientOrderId, ...rest } = isLimit ? this.withOwnTimeInForce(params) : params;
    // The parameter is declared as read only if it is by now one of the exchange's own words:
    // "IOC" on a limit order has become "Ioc" and is declared, while on a market order it is still
    // "IOC" and is not. `Object.hasOwn` ignores inherited names such as "toString".
    const ownNames = Object.hasOwn(timesInForce, rest.timeInForce) ? ['timeInForce'] : [];
    const query = this.refuseUnreadParameters('createOrder', rest, ...ownNames);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    // An object keeps a key where it was first written, so naming `timeInForce` and
    // `volumeCurrencyType` before the spread fixes their place in the signed order of fields. The
    // spread may still replace values. "limit" and "sell" make "LimitOffer"; any side but "sell"
    // makes a "Bid". The undefined price of a market order is dropped in `sign`.
    return {
      ...this.pairOf(this.market(symbol)),
      orderType: this.capitalize(type) + (side === 'sell' ? 'Offer' : 'Bid'),
      price: isLimit ? price : undefined,
      volume: amount,
      timeInForce: query.timeInForce,
      volumeCurrencyType: query.volumeCurrencyType,
      clientId: clientOrderId,
      ...query,
    };
  }

  /** With the exchange's word for a limit order that ends at once or only rests. Other words stay as they are. */
  private withOwnTimeInForce(params: Dict): Dict {
    // Post-only is settled first, because it and `timeInForce` both end up in the one field
    // `timeInForce`.
    const [isPostOnly, query] = this.handlePostOnly(false, undefined, params);
    const { timeInForce } = query;
    // Post-only beside another time, such as "IOC", contradicts itself, so that word is handed
    // over as one that is not read. "Moc" means the same as post-only and may stand beside it.
    if (isPostOnly && timeInForce !== 'Moc') this.refuseUnreadParameters('createOrder', { timeInForce });
    const own = isPostOnly ? 'Moc' : this.takeOwnTimeInForce(immediateTimes, query)[0];
    return own ? { ...query, timeInForce: own } : query;
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The answer is parsed as an order below, so the caller gets the order's state and not a bare
    // confirmation.
    const response = await this.privatePostCancelOrder({ orderGuid: id, ...params });
    return this.requireOrderId(this.parseOrder(response), 'cancelOrder');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { clientOrderId, ...query } = params;
    // The exchange's id wins: a `clientOrderId` is used only when `id` is empty, and is otherwise
    // left out of the request.
    const name = clientOrderId && !id ? { clientId: clientOrderId } : { orderGuid: id };
    return this.parseFoundOrder(await this.privatePostGetOrderDetails({ ...name, ...query }), market);
  }

  /**
   * `since` is not sent; it is handed to the parsing of the page that came.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersWithMethod('privatePostGetOpenOrders', symbol, since, limit, params);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Here the start does go to the exchange. A `fromTimestampUtc` in the caller's parameters
    // replaces it.
    const query = { fromTimestampUtc: this.iso8601(since), ...params };
    return this.fetchOrdersWithMethod('privatePostGetClosedOrders', symbol, since, limit, query);
  }

  /**
   * The union of two literal names keeps `this[method]` typed; a plain string would lose that.
   */
  private async fetchOrdersWithMethod(
    method: 'privatePostGetOpenOrders' | 'privatePostGetClosedOrders',
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The first page, unless the caller's parameters name another `pageIndex`, as they are spread
    // after this.
    const request = { ...this.pairOf(market), pageIndex: 1, pageSize: limit ?? PAGE_SIZE };
    const response = await this[method]({ ...request, ...params });
    return this.parseOrders(response.Data, market, since, limit);
  }

  override parseOrder(raw: Dict, market?: Market) {
    const own = this.marketOf(raw, market);
    // The combined word comes as `Type` or as `OrderType`, depending on the record; type and side
    // are both cut out of it.
    const orderType = this.safeString2(raw, 'Type', 'OrderType');
    const average = this.safeString(raw, 'AvgPrice');
    // Worked out before the fee, which needs the filled amount in the base currency even where the
    // order was sized in the quote.
    const sizes = this.sizesOf(raw, average);
    // Used as a fraction of what was filled: a rate of 0.005 on 2 filled costs 0.01 of the base
    // currency.
    const feeRate = this.safeString(raw, 'FeePercent');
    const order = {
      id: this.safeString(raw, 'OrderGuid'),
      clientOrderId: this.safeString(raw, 'ClientId'),
      timestamp: this.parse8601(this.safeString(raw, 'CreatedTimestampUtc')),
      status: this.parseOrderStatus(this.safeString(raw, 'Status')),
      symbol: own.symbol,
      type: this.wordIn(typeWords, orderType) ?? orderType,
      timeInForce: this.parseTimeInForce(this.safeString(raw, 'TimeInForce')),
      side: this.wordIn(sideWords, orderType),
      price: this.safeString(raw, 'Price'),
      average,
      ...sizes,
      fee: { rate: feeRate, cost: Precise.stringMul(feeRate, sizes.filled), currency: own.base },
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  /** An order may be sized in its quote currency. */
  private sizesOf(raw: Dict, average: Str) {
    const volume = this.safeString(raw, 'VolumeFilled');
    if (raw.VolumeCurrencyType === 'Secondary') {
      // `VolumeFilled` counts the quote currency here, so it is the cost, and dividing by the
      // average price gives the base amount: 200 at 50 is 4. With nothing filled the zero is
      // passed on, which avoids dividing by an average that may be missing. Amount and remaining
      // stay unset, as the record's figures for them are not in the base currency.
      return { cost: volume, filled: this.omitZero(volume) ? Precise.stringDiv(volume, average) : volume };
    }
    // Compared as a string below, so a tiny rest is not lost to rounding. With 0.5 outstanding the
    // cost is left undefined; with 0 it is the record's `Value`.
    const remaining = this.safeString(raw, 'Outstanding');
    return {
      // While something is outstanding, the value counts that too.
      cost: Precise.stringGt(remaining, '0') ? undefined : this.safeString(raw, 'Value'),
      amount: this.safeString2(raw, 'VolumeOrdered', 'Volume'),
      filled: volume,
      remaining,
    };
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The request has no field for a network, so a network the caller names is dealt with here and
    // does not go out unnoticed.
    const query = this.withoutNetwork('fetchDepositAddress', currency, params);
    const response = await this.privatePostGetDigitalCurrencyDepositAddress({
      primaryCurrencyCode: currency.id,
      ...query,
    });
    return this.parseDepositAddress(response, currency);
  }

  /**
   * The currency is that of the request, as none is read from the record. The address passes
   * `checkAddress` before anyone can send to it.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(this.safeString(raw, 'DepositAddress')),
      tag: this.safeText(raw, 'Tag'),
      info: raw,
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: true, network: true };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // Thrown before anything is sent: the request below has no field for the network, and dropping
    // it silently could move the coins over another one than the caller chose.
    if (network !== undefined)
      throw new BadRequest(`${this.id} withdraw () does not accept params["networkCode"]`);
    // Unlike an order's amount, this one is rounded to the currency's precision. Without a memo
    // `destinationTag` is undefined and is dropped in `sign`.
    const request = {
      primaryCurrencyCode: currency.id,
      withdrawalAddress: address,
      amount: this.currencyToPrecision(currency.code, amount),
      destinationTag: memo,
    };
    const response = await this.privatePostWithdrawDigitalCurrency({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  /**
   * Records are taken to be withdrawals, hence the fixed `type`. `Amount` and `Destination` are
   * records of their own: the total and the fee come from the first, address and tag from the
   * second, each of these two given under both its unified names.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'PrimaryCurrencyCode'), currency);
    const datetime = this.safeString(raw, 'CreatedTimestampUtc');
    const address = this.safeString(raw.Destination, 'Address');
    const tag = this.safeString(raw.Destination, 'Tag');
    return this.withDatetimes({
      id: this.safeString(raw, 'TransactionGuid'),
      timestamp: this.parse8601(datetime),
      datetime,
      type: 'withdrawal',
      currency: code,
      amount: this.safeNumber(raw.Amount, 'Total'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      status: this.translate(withdrawalStatuses, this.safeString(raw, 'Status')),
      internal: false,
      fee: { currency: code, cost: this.safeNumber(raw.Amount, 'Fee') },
      info: raw,
    });
  }

  /**
   * The signature covers the URL, the key, the nonce and then the fields in the order of `params`,
   * joined by commas, as in "url,apiKey=K,nonce=7,orderGuid=G". Whoever builds a request thus also
   * decides the signed order.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const url = `${this.urls.api[group]}/${path}`;
    if (group === 'public') return { url: this.withQuery(url, params), method };

    this.checkRequiredCredentials();
    const login = { apiKey: this.apiKey, nonce: this.nextNonce() };
    // Filtered once, for signature and body alike. An undefined value would otherwise be signed as
    // the text "undefined" while the body lacks the field.
    const fields = Object.entries(params).filter(([, value]) => this.valueIsDefined(value));
    // A number is signed as the body writes it, be that with an exponent.
    const pairs = [...Object.entries(login), ...fields].map(([name, value]) => `${name}=${value}`);
    // The digest goes out in capitals. The signature is not part of the signed text, though it
    // stands in the body between the nonce and the fields.
    const signature = this.hmac([url, ...pairs].join(','), this.secret!, this.sha256).toUpperCase();
    return {
      url,
      method,
      headers: { 'Content-Type': 'application/json' },
      body: this.json({ ...login, signature, ...Object.fromEntries(fields) }),
    };
  }

  override checkResponse(response: Dict, message: string) {
    // An answer without `ErrorCode` passes as a success here, which includes the plain lists that
    // some endpoints give.
    const code = this.safeText(response, 'ErrorCode');
    if (code !== undefined) this.throwMatchedException(message, { exact: code });
  }
}
