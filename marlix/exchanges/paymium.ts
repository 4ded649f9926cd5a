/*
 * Describes one exchange with a single spot market to the shared `Exchange` base, and turns its
 * replies into the base's common records. A typical call awaits `loadMarkets`, resolves the symbol
 * or currency, sends a request through an operation derived from the `api` table, and hands the
 * reply to a parse method. Requests take their final form in `sign`, where private ones gain a
 * key, a nonce and a signature. Errors come from `handleErrors`, from `checkResponse`, and from
 * the methods' own checks on arguments and replies.
 */
import { lacks, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ExchangeError, InsufficientFunds, InvalidAddress, OrderNotFound } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import type { SignedRequest } from '../base/exchange/transport/requests.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositAddresses,
  Dict,
  Int,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
  Transfer,
} from '../base/records.ts';

/**
 * Verb, group and path together give the name of an operation: the first `data` entry is called as
 * `publicGetDataCurrencyTicker`. A name in braces is a field that the caller passes along with the
 * others, and `sign` has it filled into the path.
 */
const api = {
  public: {
    get: [
      'countries',
      'currencies',
      'data/{currency}/ticker',
      'data/{currency}/trades',
      'data/{currency}/depth',
      'bitcoin_charts/{id}/trades',
      'bitcoin_charts/{id}/depth',
    ],
  },
  private: {
    get: [
      'user',
      'user/addresses',
      'user/addresses/{address}',
      'user/orders',
      'user/orders/{uuid}',
      'user/price_alerts',
      'merchant/get_payment/{uuid}',
    ],
    post: [
      'user/addresses',
      'user/orders',
      'user/withdrawals',
      'user/email_transfers',
      'user/payment_requests',
      'user/price_alerts',
      'merchant/create_payment',
    ],
    delete: ['user/orders/{uuid}', 'user/orders/{uuid}/cancel', 'user/price_alerts/{id}'],
  },
} as const;

/** No address is so short. */
const currencyCode = /^[A-Z]{2,6}$/;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface PaymiumApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges an interface and a class of the same name, so subclasses can call the
 * operations as methods although nothing here implements them.
 */
export class PaymiumApi extends Exchange {}

/** Paymium: one market, BTC/EUR, which needs no loading; transfers go to e-mail addresses. */
export class paymium extends PaymiumApi {
  override describe(): Dict {
    // The market's id is its quote currency alone because it fills `{currency}` in the paths, so a
    // ticker of BTC/EUR is asked at `data/eur/ticker`. The maker fee is below zero: on a trade
    // worth 1000 EUR a maker earns 1 EUR, while a taker pays 5 EUR.
    return this.deepExtend(super.describe(), {
      id: 'paymium',
      name: 'Paymium',
      countries: ['FR', 'EU'],
      version: 'v1',
      rateLimit: 2000,
      orderRules: { types: 'any', wait: false },
      listRules: {
        fetchTrades: { most: Infinity, picks: 'until' },
      },
      emptyArguments: ['fromAccount'],
      has: {
        ...supports(`
          CORS spot cancelOrder createDepositAddress createOrder fetchBalance fetchDepositAddress
          fetchDepositAddresses fetchOrderBook fetchTicker fetchTrades transfer`),
        ...lacks(`
          swap future option fetchDepositAddressesByNetwork fetchFundingHistory fetchFundingRate
          fetchFundingRateHistory fetchFundingRates fetchIndexOHLCV fetchMarkOHLCV fetchOpenInterestHistory
          fetchPremiumIndexOHLCV fetchTradingFee fetchTradingFees`),
      },
      urls: {
        api: { rest: 'https://paymium.com/api' },
        www: 'https://www.paymium.com',
        doc: 'https://paymium.github.io/api-documentation/',
        fees: 'https://www.paymium.com/page/help/fees',
      },
      api,
      markets: {
        'BTC/EUR': this.buildMarket({ id: 'eur', baseId: 'btc', quoteId: 'eur', margin: undefined }),
      },
      fees: { trading: { maker: -0.001, taker: 0.005 } },
      features: spotOnlyFeatures({ createOrder: { marketBuyByCost: true } }),
      exceptions: { exact: {}, broad: { 'greater than your available balance': InsufficientFunds } },
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // As in the other market data requests, `params` is spread last, so a `currency` given there
    // replaces the market's id.
    return this.parseTicker(
      await this.publicGetDataCurrencyTicker({ currency: market.id, ...params }),
      market,
    );
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // These two are read ahead because the quote volume is their product: 12.5 BTC at an average
    // of 40000 EUR gives 500000 EUR. They stay strings, so the product suffers no binary rounding.
    const vwap = this.safeString(raw, 'vwap');
    const baseVolume = this.safeString(raw, 'volume');
    const ticker = {
      timestamp: this.safeTimestamp(raw, 'at'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      vwap,
      open: this.safeString(raw, 'open'),
      last: this.safeString(raw, 'price'),
      percentage: this.safeString(raw, 'variation'),
      baseVolume,
      quoteVolume: Precise.stringMul(baseVolume, vwap),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetDataCurrencyDepth({ currency: market.id, ...params });
    // No time is handed over for the book. The last four arguments name the keys of the two sides
    // and, within an entry, those of price and amount.
    return this.parseOrderBook(response, market.symbol, undefined, 'bids', 'asks', 'price', 'amount');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetDataCurrencyTrades({ currency: market.id, ...params });
    // Neither `since` nor `limit` is part of the request; they are applied to what came back, so
    // an early `since` cannot reach further back than the exchange's answer does.
    return this.parseTrades(response, market, since, limit);
  }

  /**
   * The amount stands under a key that contains the base currency, `traded_btc` for BTC/EUR.
   * Without a market that key cannot be formed and the amount is not found.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    return this.safeTrade(
      {
        id: this.safeString(raw, 'uuid'),
        timestamp: this.safeTimestamp(raw, 'created_at_int'),
        symbol: market?.symbol,
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, `traded_${market?.base.toLowerCase()}`),
        info: raw,
      },
      market,
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetUser(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    // The reply is flat and names currencies only inside its keys, such as `balance_btc` and
    // `locked_btc`. It is therefore searched for each known currency, which is why `fetchBalance`
    // loads the markets first.
    for (const { id, code } of Object.values(this.currencies)) {
      const free = this.safeText(response, `balance_${id}`);
      // A currency without a balance field is left out instead of being reported as zero.
      if (free === undefined) continue;
      this.addBalanceEntry(balance, code, { free, used: this.safeString(response, `locked_${id}`) });
    }
    return this.safeBalance(balance);
  }

  /** `amount` is in BTC and `price` in EUR; both go out unrounded. A market buy may name its `cost` instead. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const response = await this.privatePostUserOrders(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    // Only the `uuid` is read from the reply; whatever else it tells of the order is found in
    // `info`.
    return this.requireOrderId(
      this.safeOrder({ info: response, id: this.safeString(response, 'uuid') }, this.market(symbol)),
    );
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
    // A cost counts only for a market buy. With any other order it stays among the parameters and
    // goes through `refuseUnreadParameters` below, as does a cost of zero or less.
    const cost = type === 'market' && side === 'buy' ? this.safeNumber(params, 'cost', 0) : 0;
    const isByCost = cost > 0;
    // An empty cost is none.
    if (params.cost === '') this.checkRequiredArgument('createOrder', amount, 'amount');
    // A market buy with a cost of 100 sends `currency_amount: 100` and no `amount`, whatever the
    // `amount` argument was. `size.amount` is then undefined, so the check that follows does not
    // see the ignored argument either.
    const size = isByCost ? { currency_amount: cost } : { amount };
    this.checkOrderArguments(market, type, side, size.amount, price);
    // The type is built from the unified one: "limit" becomes "LimitOrder" and "market" becomes
    // "MarketOrder". A price given with a market order is dropped.
    return {
      type: `${this.capitalize(type)}Order`,
      currency: market.id,
      direction: side,
      ...size,
      price: type === 'market' ? undefined : price,
      ...this.refuseUnreadParameters('createOrder', this.omit(params, isByCost ? 'cost' : [])),
    };
  }

  /**
   * The id alone fills the path, so `symbol` is not used. A 404 on this path reaches the caller as
   * `OrderNotFound`, through `handleErrors`.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.safeOrder({ info: await this.privateDeleteUserOrdersUuid({ uuid: id, ...params }) });
  }

  /** An address of another currency than `code` raises `InvalidAddress`. */
  override async createDepositAddress(code: string, params: Dict = {}) {
    const [currency, query] = await this.depositTerms('createDepositAddress', code, params);
    // The parser gets no currency to fall back on, so `created.currency` can only come from the
    // reply and the comparison below means something. By then the address exists at the exchange;
    // the error does not undo that.
    const created = this.parseDepositAddress(
      await this.privatePostUserAddresses({ currency: currency.code, ...query }),
    );
    this.checkAddress(created.address);
    // A reply that names no currency is accepted as it is.
    if (created.currency === undefined || created.currency === currency.code) return created;
    throw new InvalidAddress(
      `${this.id} createDepositAddress() got an address for ${created.currency}, not for ${currency.code}`,
    );
  }

  /** In place of a currency code it also takes one of the user's addresses, and tells what is known of it. */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    const [currency, query] = await this.depositTerms('fetchDepositAddress', code, params);
    // The pattern keeps an unknown code such as "XYZ" from being looked up as an address. The
    // second test catches spellings that the pattern misses but `depositTerms` has resolved to a
    // known currency. Whatever fails both is taken for an address.
    if (currencyCode.test(code) || currency.code in this.currencies) {
      return super.fetchDepositAddress(currency.code, query);
    }
    const response = await this.privateGetUserAddressesAddress({ address: code, ...query });
    const found = this.parseDepositAddress(response);
    this.checkAddress(found.address);
    return found;
  }

  /**
   * Shared start of the two deposit methods. An empty `code` is turned into undefined so that it
   * counts as missing. The lookup has to tolerate unknown codes, since `fetchDepositAddress` may
   * pass an address here.
   */
  private async depositTerms(methodName: string, code: string, params: Dict): Promise<[Currency, Dict]> {
    this.checkRequiredArgument(methodName, code || undefined, 'code');
    await this.loadMarkets();
    const currency = this.safeCurrency(code);
    return [currency, this.withoutNetwork(methodName, currency, params)];
  }

  override async fetchDepositAddresses(codes?: Strings, params: Dict = {}): Promise<DepositAddresses> {
    await this.loadMarkets();
    const entries = this.recordsOf(await this.privateGetUserAddresses(params));
    // Entries without an address are dropped first, because `parseDepositAddress` takes its
    // presence for granted.
    return this.parseDepositAddresses(
      entries.filter((raw) => this.safeText(raw, 'address')),
      codes,
    );
  }

  /**
   * The `!` after the address is no check at run time. Callers must filter beforehand, as
   * `fetchDepositAddresses` does, or call `checkAddress` on the result, as the other two do.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      network: undefined,
      address: this.safeText(raw, 'address')!,
      tag: undefined,
    };
  }

  /** Sends BTC or EUR to somebody else: `toAccount` is an e-mail address. General retry settings never repeat it. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // This comes before the search for "@", which would fail with a bare `TypeError` on an
    // undefined `toAccount`.
    this.checkRequiredArgument('transfer', toAccount, 'toAccount');
    if (!toAccount.includes('@')) {
      throw new ExchangeError(`${this.id} transfer() only allows transfers to an email address`);
    }
    // The argument itself is compared, so the code must be written in capitals.
    if (code !== 'BTC' && code !== 'EUR')
      throw new ExchangeError(`${this.id} transfer() only allows BTC or EUR`);
    // `fromAccount` is not sent.
    const request = {
      currency: currency.id,
      amount: this.currencyToPrecision(code, amount),
      email: toAccount,
    };
    const response = await this.privatePostUserEmailTransfers({ ...request, ...params });
    return this.requireTransferId(this.parseTransfer(response, currency));
  }

  /**
   * Any state but "executed" passes through unchanged, undefined included.
   */
  parseTransferStatus(state: Str): Str {
    return state === 'executed' ? 'ok' : state;
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // The time is that of the last update, and the recipient is read from the first account
    // operation alone.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'uuid'),
      timestamp: this.parseDate(raw.updated_at),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: undefined,
      toAccount: this.safeString(this.safeRecords(raw, 'account_operations')[0], 'address'),
      status: this.parseTransferStatus(this.safeString(raw, 'state')),
    });
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const address = `${this.urls.api.rest}/${this.version}/${filledPath}`;
    // Public requests leave here, before credentials are asked for or a nonce is used up.
    if (group === 'public') return { url: this.withQuery(address, fields), method };

    this.checkRequiredCredentials();
    const nonce = String(this.nextNonce());
    const query = this.urlencode(fields);
    // Only a POST with fields has a body. A POST without any, like a GET or DELETE, is signed over
    // its query, which may be empty.
    const body = method === 'POST' && query ? this.json(fields) : undefined;
    // The signature covers nonce, address and then body or query, with nothing in between: nonce 7
    // and the field `limit=2` give "7", the address, "limit=2". The signed text must match what is
    // sent, so the body is serialized once and used for both.
    return {
      url: body ? address : this.withQuery(address, fields),
      method,
      body,
      headers: {
        'Api-Key': this.apiKey,
        'Api-Nonce': nonce,
        ...(body && { 'Content-Type': 'application/json' }),
        // A query is signed without its question mark.
        'Api-Signature': this.hmac(nonce + address + (body ?? query), this.secret!, this.sha256),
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
    // The closing slash matters: it limits this to requests about one order, so a 404 on placing
    // an order at `user/orders` is left to the base.
    if (httpCode === 404 && url.includes('/user/orders/')) throw new OrderNotFound(`${this.id} ${body}`);
    return super.handleErrors(httpCode, reason, url, method, headers, body, response);
  }

  /**
   * The whole message is searched for the phrases listed in `describe`, so one about an amount
   * greater than the available balance raises `InsufficientFunds`.
   */
  override checkResponse(response: Dict, message: string) {
    if (response.errors) this.throwMatchedException(message, { broad: message });
  }
}
