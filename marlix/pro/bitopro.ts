/*
 * Streams BitoPro market data and account updates over websockets, on top of the inherited
 * exchange class. A watch method turns its request into the address of a stream and passes that to
 * subscribeTopics, with no subscribe message. Incoming frames reach handleMessage, which picks a
 * handler by their `event`; the handler parses the data and stores it under a key such as 'trades'
 * or 'orderbook'. The watch method waits on that same key, so the two must keep it identical.
 * Private streams also need a signing handshake registered for their address before the
 * subscription starts.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Str, Trade } from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { bitopro as bitoproRest } from '../exchanges/bitopro/index.ts';
import { bookDepths } from '../exchanges/bitopro/tables.ts';

/**
 * The values are method names of the class below. `as const` keeps them as literal types, so the
 * compiler can check the call `this[handler]` in handleMessage.
 */
const handlers = {
  TRADE: 'handleTrade',
  TICKER: 'handleTicker',
  ORDER_BOOK: 'handleOrderBook',
  ACCOUNT_BALANCE: 'handleBalance',
  USER_TRADE: 'handleMyTrade',
} as const;

const sides = { ask: 'sell', bid: 'buy' };

/** BitoPro has an address for each stream, and takes no messages: a private one opens with signed headers. */
export class bitopro extends bitoproRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchBalance watchMyTrades watchOrderBook watchTicker watchTrades'),
        ...lacks('watchOHLCV watchOrders watchTickers watchTradesForSymbols'),
      },
      urls: {
        ws: {
          public: 'wss://stream.bitopro.com:443/ws/v1/pub',
          private: 'wss://stream.bitopro.com:443/ws/v1/pub/auth',
        },
      },
      requiredCredentials: { apiKey: true, secret: true, login: true },
      options: { tradesLimit: 1000, ordersLimit: 1000, ws: { options: { headers: {} } } },
    });
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // The depth becomes part of the address, so an unlisted one is refused before anything is
    // subscribed. The test is against undefined, not for truthiness, so a limit of 0 is checked
    // too instead of passing for "no limit".
    if (limit !== undefined && !bookDepths.includes(limit)) {
      throw new ExchangeError(
        `${this.id} watchOrderBook limit argument must be undefined, 1, 5, 10, 20, 30 or 50`,
      );
    }
    return this.watchBooks('orderbook', symbol, limit, (feeds) =>
      this.watchPublic('order-books', feeds, limit === undefined ? '' : `:${limit}`),
    );
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) => this.watchPublic('trades', feeds));
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) => this.watchPublic('tickers', feeds));
  }

  override async watchBalance(params: Dict = {}) {
    this.checkRequiredCredentials();
    await this.loadMarkets();
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate('account-balance', feeds));
  }

  /**
   * The address names no market, so `symbol` does not narrow the stream itself; it goes to
   * watchRecords alone.
   */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate('user-trades', feeds),
    );
  }

  /**
   * The market id and the suffix complete the address: the id "btc_twd" with a limit of 5 gives
   * ".../order-books/btc_twd:5", and without a limit the part from the colon on is left out.
   * Another depth is therefore another address.
   */
  watchPublic(path: string, [feed]: MarketFeed[], suffix = '') {
    const url = `${this.urls.ws.public}/${path}/${feed!.market.id}${suffix}`;
    return this.subscribeTopics(url, [{ ...feed!, name: path }]);
  }

  private watchPrivate(path: string, [feed]: Feed[]) {
    const url = `${this.urls.ws.private}/${path}`;
    // This has to precede subscribeTopics: the signed headers travel with the opening of the
    // connection, so a handshake registered later would miss it.
    this.authenticate(url);
    return this.subscribeTopics(url, [{ ...feed!, name: path }]);
  }

  /** Each connection to the address is signed anew when it opens. */
  authenticate(url: string): void {
    this.checkRequiredCredentials();
    // Nonce, payload and signature are made inside the function, so a reconnection gets new ones
    // instead of repeating the old. The signature is an HMAC with SHA-384 over the base64 text,
    // not over the JSON, and the same text goes out as a header, so both must come from the one
    // `payload`.
    const handshake = () => {
      const nonce = this.nextNonce(this.milliseconds());
      const payload = this.stringToBase64(this.json({ nonce, identity: this.login }));
      const headers = {
        'X-BITOPRO-API': 'marlix',
        'X-BITOPRO-APIKEY': this.apiKey!,
        'X-BITOPRO-PAYLOAD': payload,
        'X-BITOPRO-SIGNATURE': this.hmac(payload, this.secret!, this.sha384),
      };
      return { headers };
    };
    this.useHandshake(url, handshake, { isOptional: true });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // An event that is not in the table gives undefined, and its frame is dropped without an
    // error.
    const handler = handlers[message.event as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** Every frame is the whole book. */
  handleOrderBook(client: StreamClient, message: Dict) {
    this.replaceBook(client, 'orderbook', this.marketOfFrame(message).symbol, {
      bids: message.bids,
      asks: message.asks,
      keys: ['price', 'amount'],
      timestamp: this.safeInteger(message, 'timestamp'),
    });
  }

  handleTrade(client: StreamClient, message: Dict) {
    const trades = this.parseTrades(this.safeRecords(message, 'data'), this.marketOfFrame(message));
    this.keepRecords(client, 'trades', trades);
  }

  handleTicker(client: StreamClient, message: Dict) {
    const market = this.marketOfFrame(message);
    const timestamp = this.safeInteger(message, 'timestamp');
    const ticker = this.parseTicker(message, market);
    // The fields after the spread replace those of parseTicker, so symbol and time come from the
    // frame itself.
    this.keepLatest(client, 'ticker', [
      { ...ticker, symbol: market.symbol, timestamp, datetime: this.iso8601(timestamp) },
    ]);
  }

  /** A frame holds only the currencies that have changed. */
  handleBalance(client: StreamClient, message: Dict) {
    // `data` is an object with one entry per currency; its values become the list that
    // parseBalance is given.
    if (!this.isDictionary(message.data)) return;
    const balance = {
      ...this.parseBalance(Object.values(message.data)),
      info: message.data,
      timestamp: this.safeInteger(message, 'timestamp'),
    };
    this.keepBalance(client, 'balance', balance);
  }

  handleMyTrade(client: StreamClient, message: Dict) {
    // A trade whose market could not be told has no symbol to be filed under, so it is dropped.
    const trade = this.parseWsTrade(this.recordOf(message.data));
    if (trade.symbol) this.keepRecords(client, 'myTrades', [trade]);
  }

  /** Reads an own trade. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // Base "BTC" and quote "TWD" become the id "btc_twd". If either is missing, no id is formed
    // and the `market` argument is what remains to go by.
    const own = this.safeMarket(
      raw.base && raw.quote && `${raw.base}_${raw.quote}`.toLowerCase(),
      market,
      '_',
    );
    // The fee is read as text because its decimal point decides the unit: "0.0025" stays as it is,
    // while "250000" is divided and becomes 0.0025 too.
    const feeText = this.safeText(raw, 'fee');
    // Without a decimal point it counts hundred millionths.
    const fee = feeText?.includes('.') ? feeText : Precise.stringDiv(feeText, '100000000');
    // Three outcomes are kept apart: a frame without the flag leaves takerOrMaker undefined,
    // rather than counting as a taker.
    const isMaker = this.safeBool(raw, 'isMaker');
    const trade = {
      info: raw,
      id: this.safeString(raw, 'matchID'),
      order: this.safeString(raw, 'orderID'),
      timestamp: this.safeTimestamp(raw, 'transactionTimestamp'),
      symbol: own.symbol,
      type: this.safeStringLower(raw, 'orderType'),
      side: this.translate(sides, this.safeString(raw, 'side')),
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'volume'),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')) },
    };
    return this.safeTrade(trade, own);
  }

  /** Frames write a pair in capitals, the list of markets does not. */
  private marketOfFrame(message: Dict): Market {
    return this.safeMarket(this.safeStringLower(message, 'pair'), undefined, '_');
  }
}
