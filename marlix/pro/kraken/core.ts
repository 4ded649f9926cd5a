/*
 * Holds what the other Kraken streaming classes build on: addresses and limits, a market index by
 * socket name, the session token, and the settling of requests. Private messages take their token
 * from authenticate, which obtains it over REST and keeps it for reuse. Answers and refusals are
 * tied to their requests by the id in the frame. A refusal can also reach back to the token, so
 * that a later private message starts with a new one.
 */
import { supports } from '../../base/capabilities.ts';
import { ExchangeError, NotSupported } from '../../base/errors.ts';
import type { Currencies, Dict, Market, Markets, Str } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { kraken as krakenRest } from '../../exchanges/kraken/index.ts';
import { renamedCoins } from '../../exchanges/kraken/options.ts';
import { ALREADY_SUBSCRIBED, INVALID_SESSION, streamErrorCodes, streamErrorTexts } from './errors.ts';

/**
 * The codes used on this side; the keys of the same table are the exchange's own names.
 */
const renamedCodes = Object.values(renamedCoins);

/** First link: description, the token of private messages, answers and refusals. */
export class KrakenStreamCore extends krakenRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports(`
        ws cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs watchBalance
        watchBidsAsks watchHeartbeat watchMyTrades watchOHLCV watchOrderBook watchOrderBookForSymbols
        watchOrders watchTicker watchTickers watchTrades watchTradesForSymbols`),
      urls: {
        api: {
          ws: {
            publicV2: 'wss://ws.kraken.com/v2',
            privateV2: 'wss://ws-auth.kraken.com/v2',
            public: 'wss://ws.kraken.com',
            private: 'wss://ws-auth.kraken.com',
            beta: 'wss://beta-ws.kraken.com',
            'beta-private': 'wss://beta-ws-auth.kraken.com',
          },
        },
      },
      streaming: { keepAlive: 6000 },
      options: {
        tradesLimit: 1000,
        OHLCVLimit: 1000,
        ordersLimit: 1000,
        watchOrderBook: { checksum: false },
      },
      exceptions: { ws: { exact: streamErrorCodes, broad: streamErrorTexts } },
    });
  }

  override setMarkets(markets: Market[] | Markets, currencies?: Currencies): Markets {
    const known = super.setMarkets(markets, currencies);
    const named = Object.values(known).filter(({ info }) => info?.wsname);
    // The index is built anew on each call. Markets without a wsname are not in it, and of two
    // with the same name the later one stays.
    this.options.marketsByWsName = Object.fromEntries(named.map((market) => [market.info.wsname, market]));
    return known;
  }

  /** Messages name markets by unified symbols, by which the exchange may know the market of another coin. */
  protected refuseRenamedCoins(markets: (Market | undefined)[]): void {
    // A feed for the whole account has no market and passes. The error names the first market that
    // is refused.
    const renamed = markets.find(
      (market) => market && renamedCodes.some((code) => code === market.base || code === market.quote),
    );
    if (renamed === undefined) return;
    throw new NotSupported(
      `${this.id} does not support ${renamed.symbol} over the socket: the exchange has other names for its coins`,
    );
  }

  /** The token that every private message carries. A running subscription outlasts it. */
  authenticate(params: Dict = {}): Promise<string> {
    return this.streamKey('token', {
      url: this.urls.api.ws.privateV2,
      // The lifetime arrives in seconds and is handed on in milliseconds: 900 becomes 900000.
      obtain: async () => {
        const { result } = await this.privatePostGetWebSocketsToken(params);
        return { key: this.safeString(result, 'token'), validForMs: this.safeTimestamp(result, 'expires') };
      },
    });
  }

  /** The yes to a subscription, an order or a cancel. */
  handleAnswer(client: StreamClient, message: Dict) {
    this.answerRequest(client, requestIdOf(message), message);
  }

  /** Tells whether the frame is free of errors. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const text: Str = message.errorMessage ?? message.error;
    if (!text) return true;
    // This comes before the request is settled and does not depend on its id; otherwise the
    // refused token would go out again with the next private message.
    if (text.includes(INVALID_SESSION)) this.dropStreamKey('token');
    const id = requestIdOf(message);
    // A repeated subscription is no failure as long as answerAlreadySubscribed can settle it. If
    // it cannot, the request fails like any other.
    if (!text.includes(ALREADY_SUBSCRIBED) || !this.answerAlreadySubscribed(client, id)) {
      this.failRequest(
        client,
        id,
        this.matchedError(text, { broad: text }, ExchangeError, this.exceptions.ws),
      );
    }
    return false;
  }

  override ping(client: StreamClient) {
    // Only the address tells which protocol is spoken, so a v2 address must keep "v2" in its text.
    return client.url.includes('v2') ? { method: 'ping' } : { event: 'ping' };
  }
}

/**
 * An id of 0 is kept, since only null and undefined fall through to the second name. Without
 * either the result is undefined.
 */
const requestIdOf = (message: Dict): number | undefined => message.reqid ?? message.req_id;
