import { lacks, supports } from '../../base/capabilities.ts';
import { errorTable } from '../../base/errorTable.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import type { Ending, Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { gate as gateRest } from '../../exchanges/gate/index.ts';

const contractTypes = ['option', 'future', 'swap'];

const bySettlement = (path: string) => ({ usdt: `wss://${path}/usdt`, btc: `wss://${path}/btc` });

/** Options have one address, whatever they are settled in. */
const forBoth = (url: string) => ({ usdt: url, btc: url });

const urls = {
  api: {
    ws: 'wss://ws.gate.io/v4',
    spot: 'wss://api.gateio.ws/ws/v4/',
    swap: bySettlement('fx-ws.gateio.ws/v4/ws'),
    future: bySettlement('fx-ws.gateio.ws/v4/ws/delivery'),
    option: forBoth('wss://op-ws.gateio.live/v4/ws'),
  },
  test: {
    swap: {
      usdt: 'wss://ws-testnet.gate.com/v4/ws/futures/usdt',
      btc: 'wss://fx-ws-testnet.gateio.ws/v4/ws/btc',
    },
    future: bySettlement('fx-ws-testnet.gateio.ws/v4/ws/delivery'),
    option: forBoth('wss://ws-testnet.gate.com/v4/ws/options'),
  },
};

/** A feed with what it adds to the message that subscribes its channel. */
interface PayloadFeed extends Feed {
  payload: string[];
}

/** First link: description, addresses, the messages that subscribe, and refusals. */
export class GateStreamCore extends gateRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws cancelAllOrdersWs cancelOrderWs createMarketBuyOrderWithCostWs createMarketOrderWs
          createOrdersWs createOrderWs createPostOnlyOrderWs createReduceOnlyOrderWs editOrderWs
          fetchClosedOrdersWs fetchOpenOrdersWs fetchOrdersByStatusWs fetchOrderWs unWatchOrderBook
          unWatchTrades unWatchTradesForSymbols watchBalance watchBidsAsks watchMyLiquidations
          watchMyLiquidationsForSymbols watchMyTrades watchOHLCV watchOrderBook watchOrders watchPositions
          watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks(`
          createMarketOrderWithCostWs createMarketSellOrderWithCostWs createStopLimitOrderWs
          createStopLossOrderWs createStopMarketOrderWs createStopOrderWs createTakeProfitOrderWs
          createTriggerOrderWs fetchOrdersWs
          unWatchMarkPrice unWatchMarkPrices unWatchMyTrades unWatchOHLCV unWatchOHLCVForSymbols
          unWatchOrderBookForSymbols unWatchOrders unWatchPositions unWatchTicker unWatchTickers
          watchLiquidations watchLiquidationsForSymbols`),
      },
      urls,
      options: {
        tradesLimit: 1000,
        OHLCVLimit: 1000,
        watchOrderBook: { snapshotDelay: 10, snapshotMaxRetries: 3, checksum: true },
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
      },
      exceptions: {
        ws: {
          exact: errorTable({ BadRequest: '1 2', ExchangeNotAvailable: '3', AuthenticationError: '4 6 11' }),
        },
      },
    });
  }

  /** The word with which the names of the market's channels begin. */
  getTypeByMarket(market: Market): string {
    return market.spot ? 'spot' : market.option ? 'options' : 'futures';
  }

  getUrlByMarket(market: Market): string {
    return this.getUrlByMarketType(market.type, !market.linear);
  }

  getUrlByMarketType(type: string, isInverse = false): string {
    const { api } = this.urls;
    return contractTypes.includes(type) ? api[type]?.[isInverse ? 'btc' : 'usdt'] : api.spot;
  }

  /** What is traded at an address, and for contracts in which currency it is settled. */
  protected productAt(url: string): { type: string; settleId?: string } {
    for (const type of contractTypes) {
      const settleId = ['usdt', 'btc'].find((id) => this.urls.api[type]?.[id] === url);
      if (settleId) return { type, settleId };
    }
    return { type: 'spot' };
  }

  /** A pair and its perpetual have the same id; the channel tells which is meant. */
  protected marketOn(channel: string, marketId: Str): Market {
    return this.safeMarket(marketId, undefined, '_', channel.startsWith('spot.') ? 'spot' : 'contract');
  }

  /** The records of a frame, which has one or a list of them. */
  protected resultsOf({ result }: Dict): Dict[] {
    return this.isDictionary(result) ? [result] : this.recordsOf(result);
  }

  /** `signed` gives what a private channel adds to the message, from its time. */
  protected subscribe(
    url: string,
    channel: string,
    feeds: PayloadFeed[],
    params: Dict,
    signed?: (time: number) => Dict,
  ) {
    const topics = feeds.map((feed) => ({ ...feed, channel, name: `${channel} ${feed.payload.join(' ')}` }));
    return this.subscribeTopics(url, topics, (added, id) => {
      const message = this.messageAbout('subscribe', added);
      return { ...message, ...signed?.(message.time), ...params, id };
    });
  }

  protected unsubscribe(feeds: Ending[], params: Dict) {
    return this.unsubscribeTopics(feeds, (topics, id) => ({
      ...this.messageAbout('unsubscribe', topics),
      ...params,
      id,
    }));
  }

  protected messageAbout(event: string, topics: Dict[]) {
    const payload = topics.flatMap((topic) => topic.payload);
    return {
      time: this.seconds(),
      channel: topics[0]!.channel,
      event,
      ...(payload.length > 0 && { payload }),
    };
  }

  /** Tells whether the frame is a refusal. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const errs = this.safeDict(message.data, 'errs');
    const refusal = this.safeDict(message, 'error') ?? errs;
    if (refusal === undefined) return false;
    const code = this.safeString2(refusal, 'code', 'label');
    // Subscriptions are refused with numbers, requests with the labels that REST has, too.
    const tables = this.safeValue(this.exceptions.ws.exact, code ?? '')
      ? this.exceptions.ws
      : this.exceptions;
    const error = this.matchedError(this.json(errs ?? message), { exact: code }, undefined, tables);
    const id = this.safeStringN(message, ['id', 'requestId', 'request_id']);
    // Without an id it may still repeat the markets that were asked for; else it concerns everybody.
    const payload = this.safeList(message, 'payload', []);
    const isNamed = ({ channel, market }: Dict) =>
      channel === message.channel && payload.includes(market?.id);
    if (id !== undefined || !this.failRequest(client, isNamed, error)) this.failRequest(client, id, error);
    return true;
  }
}
