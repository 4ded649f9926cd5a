import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ArgumentsRequired, BadResponse, ExchangeError, NotSupported } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import type { SignedRequest } from '../base/exchange/transport/requests.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import type {
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Tickers,
} from '../base/records.ts';

const api = {
  public: { get: ['latest'] },
  private: {
    post: [
      'orders',
      'orders/history',
      'my/coin/deposit',
      'my/coin/send',
      'quote/buy',
      'quote/sell',
      'my/balances',
      'my/orders',
      'my/buy',
      'my/sell',
      'my/buy/cancel',
      'my/sell/cancel',
      'ro/my/balances',
      'ro/my/balances/{cointype}',
      'ro/my/deposits',
      'ro/my/withdrawals',
      'ro/my/transactions',
      'ro/my/transactions/{cointype}',
      'ro/my/transactions/open',
      'ro/my/transactions/{cointype}/open',
      'ro/my/sendreceive',
      'ro/my/affiliatepayments',
      'ro/my/referralpayments',
    ],
  },
  v2: {
    public: {
      get: [
        'latest',
        'latest/{cointype}',
        'latest/{cointype}/{markettype}',
        'buyprice/{cointype}',
        'buyprice/{cointype}/{markettype}',
        'sellprice/{cointype}',
        'sellprice/{cointype}/{markettype}',
        'orders/open/{cointype}',
        'orders/open/{cointype}/{markettype}',
        'orders/completed/{cointype}',
        'orders/completed/{cointype}/{markettype}',
        'orders/summary/completed/{cointype}',
        'orders/summary/completed/{cointype}/{markettype}',
      ],
    },
    private: {
      post: [
        'status',
        'my/coin/deposit',
        'quote/buy/now',
        'quote/sell/now',
        'quote/swap/now',
        'my/buy',
        'my/buy/edit',
        'my/sell',
        'my/sell/edit',
        'my/buy/now',
        'my/sell/now',
        'my/swap/now',
        'my/buy/cancel',
        'my/buy/cancel/all',
        'my/sell/cancel',
        'my/sell/cancel/all',
        'my/coin/withdraw/senddetails',
        'my/coin/withdraw/send',
        'ro/status',
        'ro/orders/market/open',
        'ro/orders/market/completed',
        'ro/my/balances',
        'ro/my/balance/{cointype}',
        'ro/my/orders/market/open',
        'ro/my/orders/limit/open',
        'ro/my/orders/completed',
        'ro/my/orders/market/completed',
        'ro/my/sendreceive',
        'ro/my/deposits',
        'ro/my/withdrawals',
        'ro/my/affiliatepayments',
        'ro/my/referralpayments',
      ],
    },
  },
} as const;

/** The id of a market names only its coin. */
const fixedMarkets: [symbol: string, id: string, baseId?: string][] = [
  ['BTC/AUD', 'btc'],
  ['BTC/USDT', 'btc'],
  ['USDT/AUD', 'usdt'],
  ['ETH/AUD', 'eth'],
  ['ADA/AUD', 'ada'],
  ['SOL/AUD', 'sol'],
  ['XRP/AUD', 'xrp'],
  ['DOGE/AUD', 'doge'],
  ['LTC/AUD', 'ltc'],
  ['XLM/AUD', 'xlm'],
  ['TRX/AUD', 'trx'],
  ['EOS/AUD', 'eos'],
  ['A/AUD', 'eos'],
  ['NEO/AUD', 'neo', 'ans'],
  ['POWR/AUD', 'powr'],
  ['GAS/AUD', 'gas'],
  ['RHOC/AUD', 'rhoc'],
];

/** All that the option `fetchBalance` may name. */
const balanceEndpoints = [
  'privatePostMyBalances',
  'privatePostRoMyBalances',
  'privatePostRoMyBalancesCointype',
  'v2PrivatePostRoMyBalances',
  'v2PrivatePostRoMyBalanceCointype',
] as const;

const ofAnyLength = { most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinspotApi extends Endpoints<typeof api> {}
export class CoinspotApi extends Exchange {}

/** CoinSpot: fixed Australian spot markets, limit orders only. Even the book and the recent trades need a key. */
export class coinspot extends CoinspotApi {
  override describe(): Dict {
    const markets = fixedMarkets.map(([symbol, id, baseId = id]) => {
      const [base, quote] = symbol.split('/');
      return this.buildMarket({ id, base, quote, baseId, quoteId: quote!.toLowerCase() });
    });
    return this.deepExtend(super.describe(), {
      id: 'coinspot',
      name: 'CoinSpot',
      countries: ['AU'],
      rateLimit: 1000,
      listRules: {
        fetchMyTrades: ofAnyLength,
        fetchTrades: ofAnyLength,
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchMyTrades fetchOrderBook fetchTicker fetchTickers fetchTrades`),
        ...lacks(`
          ws createMarketOrder createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs
          createPostOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder editOrder fetchTradingFee
          fetchTradingFees fetchVolatilityHistory repayMargin`),
      },
      urls: {
        api: { public: 'https://www.coinspot.com.au/pubapi', private: 'https://www.coinspot.com.au/api' },
        www: 'https://www.coinspot.com.au',
        doc: 'https://www.coinspot.com.au/api',
      },
      api,
      markets: this.indexBy(markets, 'symbol'),
      commonCurrencies: { DRK: 'DASH' },
      options: { fetchBalance: 'private_post_my_balances' },
      features: spotOnlyFeatures({ createOrder: {}, fetchMyTrades: { daysBack: 100000, untilDays: 100000 } }),
    });
  }

  /** Requests name only the coin, and always mean its market against AUD. */
  private async loadAudMarket(methodName: string, symbol: string): Promise<Market> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.quote === 'AUD') return market;
    throw new NotSupported(`${this.id} ${methodName}() supports AUD markets only, not ${market.symbol}`);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    const market = await this.loadAudMarket('fetchTicker', symbol);
    const { prices } = this.recordOf(await this.publicGetLatest(params));
    return this.parseTicker(this.safeDict(prices, market.id.toLowerCase(), {}), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}): Promise<Tickers> {
    const markets = Object.values(await this.loadMarkets());
    const { prices } = this.recordOf(await this.publicGetLatest(params));
    const tickers = markets.flatMap((market) => {
      const raw = this.safeDict(prices, market.id);
      return raw && market.quote === 'AUD' ? this.parseTicker(raw, market) : [];
    });
    return this.filterByArrayTickers(tickers, 'symbol', this.marketSymbols(symbols));
  }

  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'last'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const market = await this.loadAudMarket('fetchOrderBook', symbol);
    const response = await this.privatePostOrders({ cointype: market.id, ...params });
    return this.parseOrderBook(
      response,
      market.symbol,
      undefined,
      'buyorders',
      'sellorders',
      'rate',
      'amount',
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.loadAudMarket('fetchTrades', symbol);
    const response = await this.privatePostOrdersHistory({ cointype: market.id, ...params });
    return this.parseTrades(response.orders, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const startdate = this.valueIsDefined(since) ? this.yyyymmdd(since!) : undefined;
    const response = await this.privatePostRoMyTransactions({ startdate, ...params });
    const trades = ['buy', 'sell'].flatMap((side) =>
      this.safeRecords(response, `${side}orders`).map((raw) => ({ ...raw, side })),
    );
    return this.parseTrades(trades, market, since, limit);
  }

  /** A public trade has a `solddate` and a price; an own one has its total and its fee. */
  override parseTrade(raw: Dict, market?: Market) {
    const amount = this.safeString(raw, 'amount');
    const cost = this.safeString2(raw, 'total', 'audtotal');
    const soldAt = this.safeInteger(raw, 'solddate');
    const isOwn = soldAt === undefined;
    const fee = Precise.stringAdd(this.safeString(raw, 'audfeeExGst'), this.safeString(raw, 'audGst'));
    const trade = {
      id: undefined,
      timestamp: soldAt ?? this.parse8601(this.safeString(raw, 'created')),
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market, '/'),
      side: this.safeString(raw, 'side'),
      price: isOwn ? Precise.stringDiv(cost, amount) : this.safeString(raw, 'rate'),
      amount,
      cost,
      fee: isOwn ? { cost: fee, currency: 'AUD' } : undefined,
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** Totals only. The option `fetchBalance` names the endpoint: a read-only key needs "private_post_ro_my_balances". */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const usual = this.safeString(this.options, 'fetchBalance');
    const [method, query] = this.handleMethodAndParams(params, 'fetchBalance', balanceEndpoints, { usual });
    return this.parseBalance(await this[method](query));
  }

  /** The holdings are amounts by coin, or a list of records by coin. */
  override parseBalance(response: Dict) {
    const holdings = this.safeValue2(response, 'balance', 'balances');
    if (!this.isObject(holdings)) {
      throw new BadResponse(
        `${this.id} got an answer that is no balance: ${this.redact(this.json(response))}`,
      );
    }
    const balance = { info: response };
    for (const [coin, held] of [holdings].flat().flatMap((byCoin) => this.entriesOf(byCoin))) {
      const total = this.safeString(this.isDictionary(held) ? held : { balance: held }, 'balance');
      this.addBalanceEntry(balance, this.safeCurrencyCode(coin), { total });
    }
    return this.safeBalance(balance);
  }

  /** Amount and price go out unrounded. The result may have no id. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    if (type === 'market') throw new ExchangeError(`${this.id} createOrder() allows limit orders only`);
    const market = await this.loadAudMarket('createOrder', symbol);
    const query = this.refuseUnreadParameters('createOrder', params);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    this.checkRequiredArgument('createOrder', price, 'price');
    const method = side === 'buy' ? 'privatePostMyBuy' : 'privatePostMySell';
    const response = await this[method]({ cointype: market.id, amount, rate: price, ...query });
    return this.confirmedOrder('createOrder', response);
  }

  /** Needs the order's `side` as a parameter. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const { side, ...query } = params;
    if (side !== 'buy' && side !== 'sell') {
      throw new ArgumentsRequired(`${this.id} cancelOrder() requires a side parameter, "buy" or "sell"`);
    }
    const method = side === 'buy' ? 'privatePostMyBuyCancel' : 'privatePostMySellCancel';
    return this.confirmedOrder('cancelOrder', await this[method]({ id, ...query }));
  }

  private confirmedOrder(methodName: string, response: Dict): Order {
    const status = this.safeText(response, 'status');
    this.requireOrderProof(status && status !== 'error', methodName);
    return this.safeOrder({ info: response, id: this.safeString(response, 'id') });
  }

  override sign(
    path: string,
    group: string | string[] = 'public',
    method = 'GET',
    params: Dict = {},
  ): SignedRequest {
    const [access, version] = [group].flat().toReversed();
    const [filledPath] = this.resolvePath(path, params);
    const url = [this.urls.api[access!], version, filledPath].filter(Boolean).join('/');
    if (access === 'public') return { url, method };

    this.checkRequiredCredentials();
    const body = this.json({ nonce: this.nextNonce(), ...params });
    const headers = {
      'Content-Type': 'application/json',
      key: this.apiKey,
      sign: this.hmac(body, this.secret!, this.sha512),
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict) {
    if (response.status === 'error') throw new ExchangeError(`${this.id} ${this.json(response)}`);
  }
}
