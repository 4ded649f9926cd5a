/*
 * Turns the library's unified calls into Coinone requests and the replies into unified records. A
 * call that concerns a market first loads the markets, takes the currency ids from the one found,
 * calls an endpoint operation named after the `api` table, and hands the reply to a parse method.
 * Public calls name a pair by quote and target currency, private ones by a single lower-case
 * `currency`. The method `sign` builds the requests for all endpoint groups, and `checkResponse`
 * turns error codes into exceptions.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddresses,
  Dict,
  Int,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  Strings,
} from '../../base/records.ts';
import { api, errorCodes, features, orderSides, orderStatuses } from './tables.ts';

/**
 * Root of the four API addresses in `describe`. The `rest` address is the bare host, without a
 * version.
 */
const HOST = 'https://api.coinone.co.kr';

/** The sizes in which books and trades can be asked for. */
const bookSizes = [5, 10, 15, 16];
/**
 * The largest size equals `most` for fetchTrades in the list rules, so the two should change
 * together.
 */
const tradeSizes = [10, 50, 100, 150, 200];

/** A smaller time is in seconds. */
const EARLIEST_MS = 1e11;

/**
 * For lists whose requests carry neither `since` nor `limit`; fetchMyTrades and fetchOpenOrders
 * hand both to the parser instead.
 */
const ofAnyLength = { most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinoneApi extends Endpoints<typeof api> {}
/**
 * Class and interface share a name and so merge: `this.v2PublicGetCurrencies` passes the type
 * check though no body for it stands here. The names follow the paths in `api`, so renaming a path
 * there renames the operation that the methods below must call.
 */
export class CoinoneApi extends Exchange {}

/** CoinOne: Korean spot markets against the won, limit orders only. It calls the base currency the target. */
export class coinone extends CoinoneApi {
  /**
   * Later spreads win in `has`, so the names under `supports` and `lacks` override the `spotOnly`
   * defaults. The keys of `urls.api` that start with `v2` must equal the group names in the `api`
   * table, because `sign` looks the address up by group. The fee of 0.002 is a fraction, that is
   * 0.2 percent.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'coinone',
      name: 'CoinOne',
      countries: ['KR'],
      version: 'v2',
      rateLimit: 50,
      pro: true,
      orderRules: { types: 'any' },
      listRules: {
        fetchMyTrades: ofAnyLength,
        fetchOpenOrders: ofAnyLength,
        fetchTrades: { most: 200, picks: 'since until' },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          ws cancelOrder createOrder fetchBalance fetchCurrencies fetchDepositAddresses fetchMarkets fetchMyTrades
          fetchOpenOrders fetchOrder fetchOrderBook fetchTicker fetchTickers fetchTrades`),
        ...lacks(`
          createMarketOrder createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs
          createPostOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder editOrder fetchClosedOrders
          fetchDepositAddress fetchDepositAddressesByNetwork fetchVolatilityHistory repayMargin`),
      },
      urls: {
        api: {
          rest: HOST,
          v2Public: `${HOST}/public/v2`,
          v2Private: `${HOST}/v2`,
          v2_1Private: `${HOST}/v2.1`,
        },
        www: 'https://coinone.co.kr',
        doc: 'https://docs.coinone.co.kr',
      },
      api,
      fees: { trading: { tierBased: false, percentage: true, taker: 0.002, maker: 0.002 } },
      commonCurrencies: { SOC: 'Soda Coin' },
      features,
      exceptions: errorCodes,
    });
  }

  /**
   * Works without loaded markets, as does fetchMarkets, because neither needs to resolve a symbol.
   */
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.recordOf(await this.v2PublicGetCurrencies(params)).currencies);
  }

  /**
   * KRW is the one currency treated as fiat. Deposits and withdrawals count as open only when
   * their status is exactly 'normal'; any other status, or none, gives false.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: code === 'KRW' ? 'fiat' : 'crypto',
      deposit: raw.deposit_status === 'normal',
      withdraw: raw.withdraw_status === 'normal',
      fee: this.safeNumber(raw, 'withdrawal_fee'),
      precision: this.safeTickSize(raw, 'max_precision'),
      limits: {
        amount: { min: undefined, max: undefined },
        withdraw: { min: this.safeNumber(raw, 'withdrawal_min_amount'), max: undefined },
      },
      info: raw,
    });
  }

  /**
   * There is no separate request for markets: the list of won tickers serves as the list of
   * markets, so a pair exists here just when it has a ticker.
   */
  override async fetchMarkets(params: Dict = {}) {
    const response = await this.v2PublicGetTickerNewQuoteCurrency({ quote_currency: 'KRW' });
    return this.parseMarkets(this.recordOf(response).tickers);
  }

  /** Reads a ticker. */
  override parseMarket(raw: Dict): Market {
    // The id is the target currency alone, in lower case: target 'BTC' gives id 'btc' and baseId
    // 'BTC'. That is unique only because all markets share the won as quote. Private calls send
    // the id and public ones the upper-case ids. The steps for amount, price and cost are fixed,
    // not read from the ticker.
    return this.buildMarket({
      id: this.safeStringLower(raw, 'target_currency'),
      baseId: this.safeStringUpper(raw, 'target_currency'),
      quoteId: this.safeStringUpper(raw, 'quote_currency'),
      precision: { amount: 1e-4, price: 1e-4, cost: 1e-8 },
      info: raw,
    });
  }

  /**
   * Fills the two slots of the public paths. For BTC/KRW it gives quote_currency 'KRW' and
   * target_currency 'BTC'.
   */
  private pairOf(market: Market) {
    return { quote_currency: market.quoteId, target_currency: market.baseId };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v2PublicGetTickerNewQuoteCurrencyTargetCurrency({
      ...this.pairOf(market),
      ...params,
    });
    // The reply for one pair keeps its ticker under `tickers`, like the reply for all pairs, hence
    // the second recordOf.
    return this.parseTicker(this.recordOf(this.recordOf(response).tickers), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // A single symbol gets the endpoint for one pair. No symbols, an empty list, or two and more
    // lead to the request for all won tickers, and `wanted` is then left to parseTickers.
    const only = wanted?.length === 1 ? this.market(wanted[0]) : undefined;
    const response = only
      ? await this.v2PublicGetTickerNewQuoteCurrencyTargetCurrency({ ...this.pairOf(only), ...params })
      : await this.v2PublicGetTickerNewQuoteCurrency({ quote_currency: 'KRW', ...params });
    return this.parseTickers(this.recordOf(response).tickers, wanted);
  }

  /**
   * The symbol comes from the ticker's own two currencies, not from `market`, so a list of mixed
   * pairs can be parsed without one. The exchange's `first` becomes the opening price and its
   * target volume the base volume.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const base = this.safeCurrencyCode(this.safeString(raw, 'target_currency'));
    const quote = this.safeCurrencyCode(this.safeString(raw, 'quote_currency'));
    // Only the first entry of each side is used. With an empty list `bid` is undefined, and price
    // and volume are both read from that.
    const [bid] = this.safeRecords(raw, 'best_bids');
    const [ask] = this.safeRecords(raw, 'best_asks');
    const ticker = {
      symbol: base && quote && `${base}/${quote}`,
      timestamp: this.safeInteger(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(bid, 'price'),
      bidVolume: this.safeString(bid, 'qty'),
      ask: this.safeString(ask, 'price'),
      askVolume: this.safeString(ask, 'qty'),
      open: this.safeString(raw, 'first'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'target_volume'),
      quoteVolume: this.safeString(raw, 'quote_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The exchange takes fixed sizes only, so a limit of 7 has to be raised to 10. Without a
    // limit, `size` stays undefined.
    const request = { ...this.pairOf(market), size: limit && this.findNearestCeiling(bookSizes, limit) };
    const response = await this.v2PublicGetOrderbookQuoteCurrencyTargetCurrency({ ...request, ...params });
    const timestamp = this.safeInteger(response, 'timestamp');
    const book = this.parseOrderBook(response, market.symbol, timestamp, 'bids', 'asks', 'price', 'qty');
    // Cuts the surplus that the raised size brought: the caller's own limit is used here, 7 in the
    // example above, not 10.
    return this.cutOrderBook(book, limit);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A limit of 60 asks for 100 trades. The time `since` is not sent at all; parseTrades gets it
    // along with the original limit.
    const request = { ...this.pairOf(market), size: limit && this.findNearestCeiling(tradeSizes, limit) };
    const response = await this.v2PublicGetTradesQuoteCurrencyTargetCurrency({ ...request, ...params });
    return this.parseTrades(this.recordOf(response).transactions, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    // Only the currency goes out, and `params` may replace it. Narrowing by `since` and `limit`
    // happens after the reply, in parseTrades.
    const response = await this.v2PrivatePostOrderCompleteOrders({ currency: market.id, ...params });
    return this.parseTrades(response.completeOrders, market, since, limit);
  }

  /**
   * Reads public and own trades alike. The symbol comes from `market` alone, because nothing in
   * the raw trade is consulted for it.
   */
  override parseTrade(raw: Dict, market?: Market) {
    const isSale = this.safeBool(raw, 'is_seller_maker');
    const ownSide = this.translate(orderSides, this.safeString(raw, 'type'));
    // The test is against undefined because false is an answer too. Where the flag is missing, the
    // side is translated from `type`.
    const side = isSale === undefined ? ownSide : isSale ? 'sell' : 'buy';
    const fee = this.safeString(raw, 'fee');
    // A timestamp of 1700000000 lies below 1e11 and is read as seconds, while 1700000000000 is
    // read as milliseconds; a missing one becomes NaN, fails the comparison and goes to
    // safeInteger. The fee loses its sign, so '-15' is reported as '15'. It is counted in the
    // quote currency for a sale and in the base currency for a purchase. A fee of '0' is non-empty
    // text and so is still reported.
    const trade = {
      id: this.safeString(raw, 'id'),
      order: this.safeString(raw, 'orderId'),
      // Own trades may tell seconds, as orders do.
      timestamp:
        Number(raw.timestamp) < EARLIEST_MS
          ? this.safeTimestamp(raw, 'timestamp')
          : this.safeInteger(raw, 'timestamp'),
      symbol: market?.symbol,
      side,
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'qty'),
      fee: fee && {
        cost: Precise.stringAbs(fee),
        rate: Precise.stringAbs(this.safeString(raw, 'feeRate')),
        currency: side === 'sell' ? market?.quote : market?.base,
      },
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.v2PrivatePostAccountBalance(params));
  }

  /**
   * The currencies are keys at the top level of the reply, next to its status fields.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const [currencyId, raw] of this.entriesOf(response)) {
      // Status fields are skipped by name, and so is anything that is not a record. Without this
      // they would be entered as currencies.
      if (['errorCode', 'result', 'normalWallets'].includes(currencyId) || !this.isDictionary(raw)) continue;
      this.addBalanceEntry(balance, this.safeCurrencyCode(currencyId), {
        free: this.safeString(raw, 'avail'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  /** Amount and price go out unrounded. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Refused before anything is sent, as the endpoints used below place limit orders only.
    if (type !== 'limit') throw new ExchangeError(`${this.id} createOrder() allows limit orders only`);
    const query = this.refuseUnreadParameters('createOrder', params);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    this.checkRequiredArgument('createOrder', price, 'price');
    await this.loadMarkets();
    const market = this.market(symbol);
    // Buying and selling have an endpoint each, so the request itself names no side.
    const method = side === 'buy' ? 'v2PrivatePostOrderLimitBuy' : 'v2PrivatePostOrderLimitSell';
    const response = await this[method]({ price, currency: market.id, qty: amount, ...query });
    // A reply without an `orderId` must not pass for a placed order, since the caller could
    // neither query nor cancel it.
    return this.requireOrderId(this.parseOrder(response, market));
  }

  /** Needs the symbol, and the order's `price`, `qty` and `is_ask` (1 for a sale, else 0) as parameters. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    if (!symbol) {
      throw new ArgumentsRequired(
        `${this.id} cancelOrder() requires a symbol argument. To cancel the order, pass a symbol argument and {'price': 12345, 'qty': 1.2345, 'is_ask': 0} in the params argument of cancelOrder.`,
      );
    }
    // The exchange is told the order's terms along with its id, and these cannot be derived from
    // the id here.
    const terms = {
      price: this.safeNumber(params, 'price'),
      qty: this.safeNumber(params, 'qty'),
      is_ask: this.safeInteger(params, 'is_ask'),
    };
    // Looks for undefined and not for falsy values, because an `is_ask` of 0 is valid and means a
    // purchase.
    if (Object.values(terms).includes(undefined)) {
      throw new ArgumentsRequired(
        `${this.id} cancelOrder() requires {'price': 12345, 'qty': 1.2345, 'is_ask': 0} in the params argument.`,
      );
    }
    await this.loadMarkets();
    const request = { order_id: id, ...terms, currency: this.marketId(symbol) };
    // The three terms are taken out of `params` before the spread; otherwise their raw values
    // would overwrite the converted ones in `request`.
    const response = await this.v2PrivatePostOrderCancel({
      ...request,
      ...this.omit(params, Object.keys(terms)),
    });
    // Either sign of success is enough: `result` is 'success' or the error code is '0'. A reply
    // with neither is not taken for a cancellation.
    this.requireOrderProof(
      response.result === 'success' || this.errorCodeOf(response) === '0',
      'cancelOrder',
    );
    return this.safeOrder({ ...response, info: response });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const response = await this.v2PrivatePostOrderQueryOrder({
      order_id: id,
      currency: market.id,
      ...params,
    });
    return this.parseFoundOrder(response, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before the markets are loaded, so a call without a symbol costs no request.
    if (!symbol) {
      throw new ArgumentsRequired(
        `${this.id} fetchOpenOrders() allows fetching closed orders with a specific symbol`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v2PrivatePostOrderLimitOrders({ currency: market.id, ...params });
    // Neither `since` nor `limit` was sent, so both are applied to the full reply here.
    return this.parseOrders(response.limitOrders, market, since, limit);
  }

  /**
   * Serves new, queried and open orders, whose fields differ in name. That is why side and amount
   * are each looked up under two names.
   */
  override parseOrder(raw: Dict, market?: Market) {
    // The currencies named in the order outrank the market passed in, which is used only if they
    // lead to no known market.
    const own = this.marketOfOrder(raw) ?? market;
    const side = this.translate(orderSides, this.safeString2(raw, 'type', 'side'));
    const fee = this.safeString(raw, 'fee');
    const status = this.safeString(raw, 'status');
    const remaining = this.safeString(raw, 'remainQty');
    // Where a part was cancelled, the rest may go on.
    const isGone = status === 'partially_canceled' && Precise.stringEquals(remaining, '0');
    // With status 'partially_canceled', a remainder of '0' gives 'canceled', while '0.5' goes
    // through the status table and gives 'open'. Times are in seconds here. Unlike in parseTrade,
    // the fee keeps its sign.
    const order = {
      id: this.safeString(raw, 'orderId'),
      timestamp: this.safeTimestamp2(raw, 'timestamp', 'updatedAt'),
      status: isGone ? 'canceled' : this.parseOrderStatus(status),
      symbol: own?.symbol,
      type: 'limit',
      side,
      price: this.safeString(raw, 'price'),
      average: this.safeString(raw, 'averageExecutedPrice'),
      amount: this.safeString2(raw, 'originalQty', 'qty'),
      filled: this.safeString(raw, 'executedQty'),
      remaining,
      fee: fee && {
        cost: fee,
        rate: this.safeString(raw, 'feeRate'),
        currency: side === 'sell' ? own?.quote : own?.base,
      },
      info: raw,
    };
    return this.safeOrder(order, own);
  }

  /** Either of an order's two currencies may be the base. */
  private marketOfOrder(raw: Dict): Market | undefined {
    // With target BTC and other KRW, 'BTC/KRW' is tried first and 'KRW/BTC' second. The lookup
    // reads `this.markets`, so the markets must have been loaded before.
    const target = this.safeCurrencyCode(this.safeString(raw, 'targetCurrency'));
    const other = this.safeCurrencyCode(this.safeString(raw, 'baseCurrency'));
    return this.safeValue2(this.markets, `${target}/${other}`, `${other}/${target}`);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** Those of all currencies, whatever `codes` says. */
  override async fetchDepositAddresses(codes?: Strings, params: Dict = {}): Promise<DepositAddresses> {
    await this.loadMarkets();
    const { walletAddress } = await this.v2PrivatePostAccountDepositAddress(params);
    // A tag stands under a key of its own: "xrp" and "xrp_tag". "-1" is what has not been made yet.
    const entries = this.entriesOf(walletAddress).flatMap(([key]) => {
      // 'xrp_tag' splits into 'xrp' and 'tag'; plain 'xrp' leaves the suffix undefined and so
      // counts as an address. Returning an empty list drops the entry from the flatMap.
      const [currencyId, suffix] = key.split('_');
      const value = this.safeText(walletAddress, key);
      const isTag = suffix === 'tag' || suffix === 'memo';
      return value && value !== '-1' ? { code: this.safeCurrencyCode(currencyId), value, isTag } : [];
    });
    const addresses: DepositAddresses = {};
    // Brings the address and tag of a currency together again, whatever order their keys came in.
    for (const [code, own] of Object.entries(this.groupBy(entries, 'code'))) {
      const address = own.find(({ isTag }) => !isTag)?.value;
      // A tag alone is no use for a deposit, so a currency without an address is left out.
      if (address === undefined) continue;
      const tag = own.findLast(({ isTag }) => isTag)?.value;
      const info = tag ? [address, tag] : address;
      addresses[code] = {
        currency: code,
        network: undefined,
        address: this.checkAddress(address),
        tag,
        info,
      };
    }
    return addresses;
  }

  /**
   * Public groups get a plain query. Private ones get a JSON text in base64, sent both as the body
   * and as a header, with its signature in another header.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    // Groups starting with `v2` have addresses of their own; `public` and `private` share the bare
    // host.
    const url = `${this.urls.api[group.startsWith('v2') ? group : 'rest']}/${filledPath}`;
    if (group === 'public' || group === 'v2Public') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    const isLatest = group === 'v2_1Private';
    // The two private generations differ in two ways: v2.1 takes a UUID as nonce and the secret as
    // it is, the others a number as text and the secret in upper case.
    const nonce = isLatest ? this.uuid() : String(this.nextNonce());
    const secret = isLatest ? this.secret! : this.secret!.toUpperCase();
    // Takes all of `params`, not just the `fields` left over from the path, so values that fill a
    // path are in the signed body too.
    const text = this.json({ access_token: this.apiKey, nonce, ...params });
    // Anybody can read the API key from it.
    const payload = this.keepSecret(this.stringToBase64(text));
    // The signature covers the base64 text, not the JSON within it. Header, body and signature
    // must therefore use the same `payload` string, or they would no longer agree.
    const headers = {
      'Content-Type': 'application/json',
      'X-COINONE-PAYLOAD': payload,
      'X-COINONE-SIGNATURE': this.hmac(payload, secret, this.sha512),
    };
    return { url, method, headers, body: payload };
  }

  /**
   * Replies spell the field in two ways; the one with the underscore is tried first.
   */
  private errorCodeOf(response: Dict): Str {
    return this.safeText(response, 'error_code') ?? this.safeText(response, 'errorCode');
  }

  override checkResponse(response: Dict, message: string) {
    // A reply without a code counts as '0', yet still fails if its `result` is 'error'.
    const code = this.errorCodeOf(response) ?? '0';
    if (code === '0' && response.result !== 'error') return;
    // Code '104' ends here as OrderNotFound. A code that is not in the table goes on to the
    // general ExchangeError below, so no failed reply gets through.
    this.throwExactlyMatchedException(this.exceptions, code, message);
    throw new ExchangeError(message);
  }
}
