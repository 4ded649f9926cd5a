/*
 * Maps the Bitbns HTTP API onto the shared `Exchange` interface. The settings in `describe`, among
 * them the endpoint table, are laid over those of the base class. A public method typically
 * resolves a symbol or currency code against the loaded markets, calls a typed endpoint operation
 * and hands the reply to one of the parsers, which return the common records. `sign` turns such a
 * call into an HTTP request, with credentials outside the `www` group, and `checkResponse` picks
 * out replies that report an error. Markets must be loaded before a symbol is looked up, so the
 * methods load them first.
 */
import { emulates, lacks, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { errorTable } from '../base/errorTable.ts';
import { ArgumentsRequired, BadRequest, ExchangeError } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import type {
  Balance,
  Currency,
  DepositAddress,
  Dict,
  ExchangeStatus,
  Int,
  Market,
  Num,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
  Transaction,
} from '../base/records.ts';

/**
 * An operation's name is the group, the HTTP verb and the path run together:
 * `orderStatus/{symbol}` under `v1` and `post` is called as `v1PostOrderStatusSymbol`. Each group
 * needs a base URL of the same name in `urls.api`, because `sign` looks it up there. `as const`
 * keeps the paths as literal types, from which `Endpoints` can work.
 */
const api = {
  www: {
    get: [
      'order/fetchMarkets',
      'order/fetchTickers',
      'order/fetchOrderbook',
      'order/getTickerWithVolume',
      'exchangeData/ohlc',
      'exchangeData/orderBook',
      'exchangeData/tradedetails',
    ],
  },
  v1: {
    get: ['platform/status', 'tickers', 'orderbook/sell/{symbol}', 'orderbook/buy/{symbol}'],
    post: [
      'currentCoinBalance/EVERYTHING',
      'getApiUsageStatus/USAGE',
      'getOrderSocketToken/USAGE',
      'currentCoinBalance/{symbol}',
      'orderStatus/{symbol}',
      'depositHistory/{symbol}',
      'withdrawHistory/{symbol}',
      'withdrawHistoryAll/{symbol}',
      'depositHistoryAll/{symbol}',
      'listOpenOrders/{symbol}',
      'listOpenStopOrders/{symbol}',
      'getCoinAddress/{symbol}',
      'placeSellOrder/{symbol}',
      'placeBuyOrder/{symbol}',
      'buyStopLoss/{symbol}',
      'sellStopLoss/{symbol}',
      'cancelOrder/{symbol}',
      'cancelStopLossOrder/{symbol}',
      'listExecutedOrders/{symbol}',
      'placeMarketOrder/{symbol}',
      'placeMarketOrderQnty/{symbol}',
    ],
  },
  v2: { post: ['orders', 'cancel', 'getordersnew', 'marginOrders'] },
} as const;

/**
 * Keyed by error class, with the exchange's code as the value. `checkResponse` offers the reply's
 * code as an exact match, so a code of 416 ends as `InsufficientFunds`.
 */
const errorCodes = errorTable({
  BadRequest: '400',
  BadSymbol: '409',
  InsufficientFunds: '416',
  OrderNotFound: '417',
});

/** The exchange gives them under our own names. */
const tickerFields = `
  high low bid bidVolume ask askVolume vwap open last previousClose change percentage average baseVolume
  quoteVolume`
  .trim()
  .split(/\s+/);

/**
 * Three spellings of one value. `createOrderRequest` takes them all out of the caller's parameters
 * and sends the value as `t_rate`.
 */
const triggerNames = ['triggerPrice', 'stopPrice', 't_rate'];
/**
 * Codes 0 and 1 both count as open, so the difference between them survives only in `info`.
 */
const orderStatuses = { '-1': 'canceled', '0': 'open', '1': 'open', '2': 'closed' };
const orderSides = { '0': 'buy', '1': 'sell' };

/**
 * The outer key is the kind of transaction, since the same code differs between the two: 1 means
 * `ok` for a deposit but `canceled` for a withdrawal.
 */
const transactionStatuses = {
  deposit: { '0': 'pending', '1': 'ok' },
  withdrawal: {
    '0': 'pending',
    '1': 'canceled',
    '2': 'pending',
    '3': 'failed',
    '4': 'pending',
    '5': 'failed',
    '6': 'ok',
  },
};

const ofAnyLength = { least: Infinity, most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitbnsApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which lets the subclass call operations such as
 * `this.v2PostCancel` with full types although no bodies are declared here.
 */
export class BitbnsApi extends Exchange {}

/** Bitbns: spot markets in rupees and USDT. The second version of its API has other names for those in USDT. */
export class bitbns extends BitbnsApi {
  override describe(): Dict {
    // A deep merge, so nested settings of the base class that are not named here stay in force.
    // The `{hostname}` in the three API URLs is filled in by `sign`; changing `hostname` moves
    // them together. Fees are fractions: 0.0025 on a cost of 1000 is 2.5 in the quote currency.
    return this.deepExtend(super.describe(), {
      id: 'bitbns',
      name: 'Bitbns',
      countries: ['IN'],
      version: 'v2',
      rateLimit: 1000,
      certified: false,
      hostname: 'bitbns.com',
      listRules: {
        fetchDeposits: ofAnyLength,
        fetchMyTrades: ofAnyLength,
        fetchOpenOrders: ofAnyLength,
        fetchTrades: ofAnyLength,
        fetchWithdrawals: ofAnyLength,
      },
      has: {
        ...supports(`
          spot cancelOrder createOrder createStopOrder createTriggerOrder fetchBalance fetchDepositAddress
          fetchDeposits fetchMarkets fetchMyTrades fetchOpenOrders fetchOrder fetchOrderBook fetchStatus
          fetchTickers fetchTrades fetchWithdrawals`),
        ...emulates('fetchTicker'),
        ...lacks(`
          swap future cancelAllOrders fetchCurrencies fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchFundingHistory fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV
          fetchMarginMode fetchMarkOHLCV fetchOHLCV fetchPositionMode fetchPremiumIndexOHLCV fetchTradingFee
          fetchTradingFees fetchTransfer fetchTransfers fetchWithdrawal transfer withdraw`),
      },
      urls: {
        api: {
          www: 'https://{hostname}',
          v1: 'https://api.{hostname}/api/trade/v1',
          v2: 'https://api.{hostname}/api/trade/v2',
        },
        www: 'https://bitbns.com',
        doc: 'https://bitbns.com/trade/#/api-trading/',
      },
      api,
      fees: {
        trading: { feeSide: 'quote', tierBased: false, percentage: true, taker: 0.0025, maker: 0.0025 },
      },
      features: spotOnlyFeatures({
        createOrder: { triggerPrice: true },
        fetchMyTrades: { symbolRequired: true },
        fetchOrder: { symbolRequired: true },
        fetchOpenOrders: { trigger: true, symbolRequired: true },
      }),
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** Needs the API key. */
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    // A GET of the `v1` group, so `sign` checks the credentials and adds the key header but builds
    // no signed payload.
    const response = await this.v1GetPlatformStatus(params);
    const status = this.translate({ '1': 'ok' }, this.safeString(response, 'status'));
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.wwwGetOrderFetchMarkets(params));
  }

  override parseMarket(raw: Dict): Market {
    const baseId = this.safeString(raw, 'base');
    const quoteId = this.safeString(raw, 'quote');
    const rangeOf = (key: string) => {
      const range = this.safeDict(raw.limits, key);
      return { min: this.safeNumber(range, 'min'), max: this.safeNumber(range, 'max') };
    };
    // `uppercaseId` is what the `v2` calls send as `symbol`. With base `BTC` it is `BTC_USDT` for
    // a USDT market and plain `BTC` for one in rupees. `id` stays as the exchange gives it and
    // serves other calls, so the two must not be swapped.
    return this.buildMarket({
      id: this.safeString(raw, 'id'),
      uppercaseId: quoteId === 'USDT' ? `${baseId}_${quoteId}` : baseId,
      baseId,
      quoteId,
      active: this.safeBool(raw, 'active'),
      precision: {
        amount: this.safeTickSize(raw.precision, 'amount'),
        price: this.safeTickSize(raw.precision, 'price'),
      },
      limits: { amount: rangeOf('amount'), price: rangeOf('price'), cost: rangeOf('cost') },
      info: raw,
    });
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTickers(await this.wwwGetOrderFetchTickers(params), symbols);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Prices and volumes stay strings until `safeTicker`, which avoids rounding them through
    // floating point here.
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'timestamp'),
      ...Object.fromEntries(tickerFields.map((name) => [name, this.safeString(raw, name)])),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` is spread last, so a caller's `symbol` or `limit` replaces the one set here.
    const response = await this.wwwGetOrderFetchOrderbook({ symbol: market.id, limit, ...params });
    return this.parseOrderBook(response, market.symbol, this.safeInteger(response, 'timestamp'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchTrades', symbol);
    // The endpoint takes the two halves of the pair separately, for instance `coin` BTC with
    // `market` USDT. Neither `since` nor `limit` is sent; they are applied to the reply by
    // `parseTrades`.
    const response = await this.wwwGetExchangeDataTradedetails({
      coin: market.baseId,
      market: market.quoteId,
      ...params,
    });
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    // Asks for page 0 unless `params.page` names another, so one call covers one page of executed
    // orders. `since` goes out as ISO 8601 text and is given to `parseTrades` again as
    // milliseconds.
    const request = { symbol: market.id, page: 0, since: this.iso8601(since), ...params };
    const response = await this.v1PostListExecutedOrdersSymbol(request);
    return this.parseTrades(response.data, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // The one identifier fills both `id` and `order` of the result.
    const id = this.safeString2(raw, 'id', 'tradeId');
    // The side is searched for inside the text: `Buy order` gives `buy`. Text with neither word is
    // passed on in lower case, and a missing `type` leaves the side undefined.
    const kind = this.safeStringLower(raw, 'type');
    // Own trades count the smallest units of the coin ("crypto"), of which `factor` make a whole one.
    const factor = this.safeText(raw, 'factor');
    // Tells the two record shapes apart below. With a `factor` of 100000000 a `crypto` of
    // 150000000 becomes an amount of 1.5, divided as strings to keep every digit. Without a factor
    // the record is a public trade, whose `base_volume` is already in whole coins and whose cost
    // is `quote_volume`.
    const fee = this.safeText(raw, 'fee');
    return this.safeTrade(
      {
        id,
        order: id,
        timestamp: this.safeInteger(raw, 'timestamp') ?? this.parse8601(raw.date),
        symbol: market?.symbol,
        side: ['buy', 'sell'].find((side) => kind?.includes(side)) ?? kind,
        price: this.safeString2(raw, 'rate', 'price'),
        amount: factor
          ? Precise.stringDiv(this.safeString2(raw, 'crypto', 'amount'), factor)
          : this.safeString(raw, 'base_volume'),
        cost: factor ? undefined : this.safeString(raw, 'quote_volume'),
        fee: fee && { cost: fee, currency: market?.quote },
        info: raw,
      },
      market,
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.v1PostCurrentCoinBalanceEVERYTHING(params));
  }

  override parseBalance(response: Dict): Balance {
    const balance = { info: response };
    // The reply is flat, with the coin's id built into the key: `availableorderBTC` holds the free
    // amount and `inorderBTC` the used one.
    for (const [key] of this.entriesOf(response.data)) {
      // Splitting at the marker leaves the id in second place, so `availableorderBTC` gives `BTC`.
      // Keys without the marker give undefined and are skipped; the `inorder` keys among them are
      // read by name together with their free counterpart. `Money` is the rupee balance and
      // becomes `INR`.
      const [, id] = key.split('availableorder');
      if (!id) continue;
      this.addBalanceEntry(balance, this.safeCurrencyCode(id === 'Money' ? 'INR' : id), {
        free: this.safeString(response.data, key),
        used: this.safeString(response.data, `inorder${id}`),
      });
    }
    return this.safeBalance(balance);
  }

  /** Beside `triggerPrice`, the exchange's own parameters `target_rate` and `trail_rate` are brought to precision. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // `createOrderRequest` is synchronous and looks the market up itself, so the markets have to
    // be there before it runs.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // The choice of endpoint has to agree with the shape `createOrderRequest` builds for the same
    // `type`: anything but `limit` goes to the `v1` market order path, which takes its `{symbol}`
    // from the request.
    const response =
      type === 'limit'
        ? await this.v2PostOrders(request)
        : await this.v1PostPlaceMarketOrderQntySymbol(request);
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // The request has no type: only its rate makes it a limit order.
    this.checkOrderArguments(market, type, side, amount, price);
    // Read before the names are omitted on the next line. Left in `rest`, they would travel beside
    // the rounded `t_rate`, or replace it, as `rest` is spread last.
    const trigger = this.safeValueN(params, triggerNames);
    const { target_rate, trail_rate, ...rest } = this.omit(params, triggerNames);
    // Market orders never wait.
    if (type !== 'limit') {
      // The three are reported under the single name `triggerPrice`, whichever of them the caller
      // used; the first one that is set counts.
      this.refuseUnreadParameters('createOrder', { triggerPrice: trigger ?? target_rate ?? trail_rate });
    }
    // A limit order for BTC/USDT carries `symbol` BTC_USDT and a `rate`, while a market order
    // carries `symbol` BTC, `market` USDT and no rate. Adding a rate to the second shape would
    // break the rule that the rate alone marks a limit order.
    return {
      side: side.toUpperCase(),
      quantity: this.amountToPrecision(symbol, amount),
      ...(type === 'limit'
        ? { symbol: market.uppercaseId, rate: this.priceToPrecision(symbol, price) }
        : { symbol: market.baseId, market: market.quoteId }),
      t_rate: this.priceToPrecision(symbol, trigger),
      target_rate: this.priceToPrecision(symbol, target_rate),
      trail_rate: this.priceToPrecision(symbol, trail_rate),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    // Here `side` names the operation, not buy or sell: `cancelOrder` for a plain order in rupees,
    // `usdtcancelStopLossOrder` for a stop order in USDT.
    const side =
      (market.quoteId === 'USDT' ? 'usdtcancel' : 'cancel') + (isTrigger ? 'StopLossOrder' : 'Order');
    const response = await this.v2PostCancel({ entry_id: id, symbol: market.uppercaseId, side, ...query });
    const order = this.parseOrder(response, market);
    // A cancel reply may lack an id. The success message, which `parseOrder` turns into the status
    // `canceled`, then serves as the proof instead.
    this.requireOrderProof(order.id ?? order.status === 'canceled', 'cancelOrder');
    return order;
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    // Stops before the status request is made, once the trigger flag has been read out of the
    // parameters.
    if (isTrigger) throw new BadRequest(`${this.id} fetchOrder cannot fetch stop orders`);
    // This `v1` path takes `market.id`, unlike the `v2` calls around it, which take `uppercaseId`.
    const response = await this.v1PostOrderStatusSymbol({ symbol: market.id, entry_id: id, ...query });
    return this.parseFoundOrder(this.recordOf(response.data), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    // Mind the capitals: `listOpenOrders` in rupees but `usdtListOpenOrders` in USDT, with
    // `StopOrders` as the ending for stop orders.
    const side =
      (market.quoteId === 'USDT' ? 'usdtListOpen' : 'listOpen') + (isTrigger ? 'StopOrders' : 'Orders');
    const response = await this.v2PostGetordersnew({ symbol: market.uppercaseId, page: 0, side, ...query });
    return this.parseOrders(this.safeRecords(response, 'data'), market, since, limit);
  }

  parseStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * Reads the replies to placing, cancelling and fetching alike, so fields that a given reply
   * lacks must be allowed to stay undefined.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const datetime = this.safeString(raw, 'time');
    // After a cancellation `data` is a sentence rather than a record. The comparison is exact, so
    // a reply with other wording takes its status from the `status` code.
    const isCanceled = raw.data === 'Successfully cancelled the order';
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'id', 'entry_id'),
        symbol: market?.symbol,
        timestamp: this.parse8601(datetime),
        datetime,
        status: isCanceled ? 'canceled' : this.parseStatus(this.safeString(raw, 'status')),
        side: this.translate(orderSides, this.safeString(raw, 'type')),
        price: this.safeString(raw, 'rate'),
        triggerPrice: this.safeString(raw, 't_rate'),
        // Whatever the coin is.
        amount: this.safeString(raw, 'btc'),
        fee: { cost: undefined, currency: undefined, rate: undefined },
        info: raw,
      },
      market,
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const query = this.withoutNetwork('fetchDepositAddress', currency, params, 'sole');
    const response = await this.v1PostGetCoinAddressSymbol({ symbol: currency.id, ...query });
    // The address arrives under the name `token` and passes `checkAddress` before it is returned.
    return {
      info: response,
      currency: currency.code,
      network: undefined,
      address: this.checkAddress(this.safeText(response.data, 'token')),
      tag: this.safeText(response.data, 'tag'),
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const currency = await this.requiredCurrency('fetchDeposits', code);
    // One page per call, page 0 unless `params.page` says otherwise. `since` and `limit` are not
    // sent but applied by `parseTransactions`, so they can only narrow that page.
    const response = await this.v1PostDepositHistorySymbol({ symbol: currency.id, page: 0, ...params });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const currency = await this.requiredCurrency('fetchWithdrawals', code);
    const response = await this.v1PostWithdrawHistorySymbol({ symbol: currency.id, page: 0, ...params });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  private async requiredCurrency(methodName: string, code: Str): Promise<Currency> {
    // Comes before the markets are loaded, so a missing code costs no request. An empty string
    // counts as missing too.
    if (!code) throw new ArgumentsRequired(`${this.id} ${methodName}() requires a currency code argument`);
    await this.loadMarkets();
    return this.currency(code);
  }

  /**
   * `type` has to be `deposit` or `withdrawal`, the two keys of the table.
   */
  parseTransactionStatusByType(status: Str, type = ''): Str {
    return this.translate(this.safeDict(transactionStatuses, type), status);
  }

  /** The `type` of a record is a sentence about it. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'unit'), currency);
    const sentence = this.safeText(raw, 'type');
    // Takes precedence over the withdrawal test: a sentence containing `deposit` makes a deposit
    // with status `ok`, whatever `expTime` says.
    const isDeposit = sentence?.includes('deposit');
    // The word may stand in `expTime` instead of the sentence, so both are searched. A sentence
    // that fits neither kind becomes the `type` unchanged.
    const isWithdrawal =
      sentence && [sentence, this.safeString(raw, 'expTime')].some((text) => text?.includes('withdraw'));
    // Compared with undefined further down rather than tested for truth, so a fee of 0 is still
    // reported.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      timestamp: this.parse8601(this.safeString2(raw, 'date', 'timestamp')),
      type: isDeposit ? 'deposit' : isWithdrawal ? 'withdrawal' : sentence,
      status: isDeposit ? 'ok' : undefined,
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
    });
  }

  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * Requests take three forms: `www` calls carry no credentials, other GET calls carry only the
   * key header, and POST calls add a signed payload.
   */
  override sign(path: string, group: string, method: string, params: Dict) {
    const baseUrl = this.safeString(this.urls.api, group);
    if (baseUrl === undefined) {
      throw new ExchangeError(`${this.id} does not have a testnet/sandbox URL for ${group} endpoints`);
    }
    const isPublic = group === 'www';
    if (!isPublic) this.checkRequiredCredentials();
    const keyHeader = isPublic ? {} : { 'X-BITBNS-APIKEY': this.apiKey };
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.implodeHostname(baseUrl)}/${filledPath}`;
    if (method === 'GET') return { url: this.withQuery(url, fields), method, headers: keyHeader };
    // Serialized once, because the same string is both signed and sent. Serializing again or
    // changing the fields after this point could make the body differ from the one under the
    // signature.
    const body = this.json(fields);
    // `body` goes in as a string, so it is JSON within JSON. The signature below covers the Base64
    // text of this object, not the object itself, and thereby ties the nonce to the body.
    const payload = this.stringToBase64(this.json({ timeStamp_nonce: String(this.nextNonce()), body }));
    const headers = {
      ...keyHeader,
      'X-BITBNS-PAYLOAD': payload,
      'X-BITBNS-SIGNATURE': this.hmac(payload, this.secret!, this.sha512),
      // The exchange wants this type although the body is JSON.
      'Content-Type': 'application/x-www-form-urlencoded',
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    const text = this.safeText(response, 'msg');
    // A reply passes only if it has no `msg` and its code is absent, 200 or 204. A message beside
    // code 200 therefore still goes to the exception lookup, which tries the code and the text as
    // exact keys.
    const isGood = text === undefined && [undefined, '200', '204'].includes(code);
    if (!isGood) this.throwMatchedException(message, { exact: [code, text], broad: text });
  }
}
