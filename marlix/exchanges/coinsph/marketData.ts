/*
 * Reads the exchange's public data and turns it into unified currencies, markets, tickers, order
 * books, candles and trades. Methods that take a symbol load the markets before they look it up,
 * since requests need the exchange's id; fetchMarkets is what fills that shared list. Three ticker
 * endpoints go through one request helper and one parser. The trade parser serves public trades
 * and, through the order class built on this one, the account's own. Currencies are the exception
 * to public access: their endpoint is private.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, ExchangeStatus, Int, Market, Strings } from '../../base/records.ts';
import { filterOf } from '../../protocols/records/marketFilters.ts';
import { CoinsphCore } from './core.ts';

/**
 * The first entry is the default, so the order matters. An endpoint added here also needs its
 * field names in parseTicker.
 */
const tickerEndpoints = [
  'publicGetOpenapiQuoteV1Ticker24hr',
  'publicGetOpenapiQuoteV1TickerPrice',
  'publicGetOpenapiQuoteV1TickerBookTicker',
] as const;

/** The most that a list of trades, orders or candles holds. */
const MAX_LIMIT = 1000;

/** Currencies, markets and what is public about them. */
export class CoinsphMarketData extends CoinsphCore {
  /**
   * The status is a constant: an answered ping means "ok", and a failed one rejects with its error
   * instead of returning another status.
   */
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const info = this.recordOf(await this.publicGetOpenapiV1Ping(params));
    return { status: 'ok', updated: undefined, eta: undefined, url: undefined, info };
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetOpenapiV1Time(params), 'serverTime');
  }

  /** Empty without credentials. */
  override async fetchCurrencies(params: Dict = {}) {
    // The endpoint is a private one, so without keys no request is made. Callers must be ready for
    // an empty result, with no networks or precisions in it.
    if (!this.checkRequiredCredentials(false)) return {};
    return this.parseCurrencies(await this.privateGetOpenapiWalletV1ConfigGetall(params));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    // The unified network code is found with the currency's code as context and later becomes the
    // key in `networks`. The chain's `withdrawIntegerMultiple` is used as the precision as it
    // stands, whereas the coin's `transferPrecision` below goes through safeTickSize, so the two
    // fields cannot be swapped.
    const networks = this.safeRecords(raw, 'networkList').map((chain) => ({
      id: this.safeText(chain, 'network'),
      network: this.networkIdToCode(this.safeString(chain, 'network'), code),
      active: undefined,
      deposit: this.safeBool(chain, 'depositEnable'),
      withdraw: this.safeBool(chain, 'withdrawEnable'),
      fee: this.safeNumber(chain, 'withdrawFee'),
      precision: this.safeNumber(chain, 'withdrawIntegerMultiple'),
      limits: {
        withdraw: { min: this.safeNumber(chain, 'withdrawMin'), max: this.safeNumber(chain, 'withdrawMax') },
        deposit: { min: undefined, max: undefined },
      },
      info: chain,
    }));
    // Either spelling of the legal money flag makes the currency fiat; if both are missing it
    // counts as crypto.
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: this.safeBool2(raw, 'legalMoney', 'isLegalMoney') ? 'fiat' : 'crypto',
      deposit: this.safeBool(raw, 'depositAllEnable'),
      withdraw: this.safeBool(raw, 'withdrawAllEnable'),
      precision: this.safeTickSize(raw, 'transferPrecision'),
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /** The instance also keeps them as its markets. */
  override async fetchMarkets(params: Dict = {}) {
    const markets = this.parseMarkets(
      this.recordOf(await this.publicGetOpenapiV1ExchangeInfo(params)).symbols,
    );
    this.setMarkets(markets);
    return markets;
  }

  override parseMarket(raw: Dict): Market {
    const lots = filterOf(raw, 'LOT_SIZE');
    const prices = filterOf(raw, 'PRICE_FILTER');
    // The step sizes omit a zero, because a step of 0 cannot be rounded to, while the limits are
    // read by safeNumber without that exception. A market is active only if its status is
    // "trading" in whatever case; a missing or different status makes it inactive.
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseAsset'),
      quoteId: this.safeString(raw, 'quoteAsset'),
      active: this.safeStringLower(raw, 'status') === 'trading',
      precision: {
        amount: this.safeNumberOmitZero(lots, 'stepSize'),
        price: this.safeNumberOmitZero(prices, 'tickSize'),
      },
      limits: {
        amount: { min: this.safeNumber(lots, 'minQty'), max: this.safeNumber(lots, 'maxQty') },
        price: { min: this.safeNumber(prices, 'minPrice'), max: this.safeNumber(prices, 'maxPrice') },
        cost: { min: this.safeNumber(filterOf(raw, 'NOTIONAL'), 'minNotional') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.requestTickers('fetchTicker', { symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.requestTickers('fetchTickers', {
      symbols: this.marketIds(symbols),
      ...params,
    });
    return this.parseTickers(response, symbols);
  }

  /**
   * The endpoint may be chosen by the caller, but only from `tickerEndpoints`. `query` is what
   * remains of the parameters once the choice has been read, and only that is sent.
   */
  private requestTickers(methodName: string, params: Dict) {
    const choice = { otherwise: tickerEndpoints[0] };
    const [method, query] = this.handleMethodAndParams(params, methodName, tickerEndpoints, choice);
    return this[method](query);
  }

  override parseTicker(raw: Dict, market?: Market) {
    // One parser covers all three endpoints, so fields that an answer lacks stay undefined. The
    // last price is `lastPrice`, or `price` where the answer has only that. A `priceChangePercent`
    // of "0.025" becomes a percentage of "2.5", multiplied as strings to avoid floating point
    // error.
    const ticker = {
      timestamp: this.safeInteger(raw, 'closeTime'),
      high: this.safeString(raw, 'highPrice'),
      low: this.safeString(raw, 'lowPrice'),
      bid: this.safeString(raw, 'bidPrice'),
      bidVolume: this.safeString(raw, 'bidQty'),
      ask: this.safeString(raw, 'askPrice'),
      askVolume: this.safeString(raw, 'askQty'),
      vwap: this.safeString(raw, 'weightedAvgPrice'),
      open: this.safeString(raw, 'openPrice'),
      close: this.safeString2(raw, 'lastPrice', 'price'),
      previousClose: this.safeString(raw, 'prevClosePrice'),
      change: this.safeString(raw, 'priceChange'),
      // In spite of its name it is a fraction.
      percentage: Precise.stringMul(this.safeString(raw, 'priceChangePercent'), '100'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'quoteVolume'),
      info: raw,
    };
    return this.safeTicker(ticker, this.safeMarket(this.safeString(raw, 'symbol'), market));
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetOpenapiQuoteV1Depth({ symbol: market.id, limit, ...params });
    // The nonce has to come after the spread, or the parsed book's own value would replace it.
    return {
      ...this.parseOrderBook(response, market.symbol),
      nonce: this.safeInteger(response, 'lastUpdateId'),
    };
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // A paged request leaves here with `isPage` set, and the flag tells the call for a single page
    // to lay out its window differently.
    if (this.wantsPages('fetchOHLCV', params)) {
      const query = { ...params, isPage: true };
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, query);
    }
    const market = this.market(symbol);
    // `isPage` is taken off the parameters here so that it never reaches the exchange.
    const { isPage = false, ...others } = params;
    // Pages that start between two candles would leave a gap if they ended with an opening.
    const ends = { endsAtLastOpen: !isPage, endsInLastCandle: isPage };
    const terms = { defaultLimit: MAX_LIMIT, ...ends, stopsAtNow: true };
    const { start, end, count, until, query } = this.candleWindow(timeframe, since, limit, others, terms);
    // The times go out only if the caller gave `since` or `until`; otherwise the count alone is
    // sent, although a window was computed. `??` lets a `since` of 0 through instead of passing on
    // to `until`.
    const request = {
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      ...(this.valueIsDefined(since ?? until) && { startTime: start, endTime: end }),
      limit: count,
    };
    const response = await this.publicGetOpenapiQuoteV1Klines({ ...request, ...query });
    // The list is cut to `count`, the number asked of the exchange, and not to the caller's
    // `limit`, which may be undefined.
    return this.parseOHLCVs(response, market, timeframe, since, count);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not sent. It is handed to parseTrades instead and so works only on the trades
    // that came back.
    const response = await this.publicGetOpenapiQuoteV1Trades({ symbol: market.id, limit, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // The order id also tells the two kinds of trade apart: one without it gets no cost from
    // `quoteQty` below.
    const order = this.safeText(raw, 'orderId');
    const isBuyerMaker = this.safeBool(raw, 'isBuyerMaker');
    // The side of a public trade is the taker's.
    const isBuy = this.safeBool(raw, 'isBuyer') ?? (isBuyerMaker === undefined ? undefined : !isBuyerMaker);
    // As text, a missing flag becomes the empty string and false becomes "false", which is truthy.
    // So a plain false still gives "taker", and only a missing flag leaves the role open.
    const isMaker = String(raw.isMaker ?? '');
    const fee = this.safeString(raw, 'commission');
    const trade = {
      id: this.safeString2(raw, 'id', 'tradeId'),
      order,
      timestamp: this.safeInteger(raw, 'time'),
      symbol: own.symbol,
      side: isBuy === undefined ? undefined : isBuy ? 'buy' : 'sell',
      takerOrMaker: isMaker && (isMaker === 'true' ? 'maker' : 'taker'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'qty'),
      cost: order && this.safeString(raw, 'quoteQty'),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'commissionAsset')) },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }
}
