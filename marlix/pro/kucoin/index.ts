/*
 * Sorts each incoming frame to the method that handles it. `handleMessage` looks first at the kind
 * of frame: greetings, answers and errors go to the connection methods inherited from the core,
 * while frames with data go on to `handleSubject`. That method finds the handler by topic or
 * subject for classic frames and by `T` for unified ones. The tables hold method names, not
 * functions, so each call goes through `this` and reaches overrides.
 */
import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { KucoinStreamAccount } from './account.ts';

const handlersByType = {
  welcome: 'handleSystemStatus',
  ack: 'handleSubscriptionStatus',
  message: 'handleSubject',
  error: 'handleErrorMessage',
} as const;

/** Of classic frames. */
const handlersBySubject = {
  'trade.ticker': 'handleTicker',
  'trade.snapshot': 'handleTicker',
  ticker: 'handleTicker',
  level1: 'handleBidAsk',
  tickerV2: 'handleBidAsk',
  'trade.candles.update': 'handleOHLCV',
  'candle.stick': 'handleOHLCV',
  'trade.l3match': 'handleTrade',
  match: 'handleTrade',
  level2: 'handleOrderBook',
  'trade.l2update': 'handleOrderBook',
  'account.balance': 'handleBalance',
  'availableBalance.change': 'handleBalance',
  'walletBalance.change': 'handleBalance',
  orderChange: 'handleOrder',
  stopOrder: 'handleOrder',
  orderUpdated: 'handleOrder',
  symbolOrderChange: 'handleOrder',
  '/spot/tradeFills': 'handleMyTrade',
  'position.change': 'handlePosition',
  'position.settlement': 'handlePosition',
  'position.adjustRiskLimit': 'handlePosition',
} as const;

/**
 * A frame whose kind is not listed for its channel finds no handler and is dropped silently.
 */
const marketKinds = ['SPOT', 'FUTURES'];
const tradingKinds = ['UNIFIED', 'SPOT', 'FUTURES', 'CROSS', 'ISOLATED'];
const positionKinds = ['UNIFIED', 'FUTURES'];

/** Unified frames name their channel and the kind of trading: "ticker.SPOT". */
const utaChannels = [
  ['ticker', marketKinds, 'handleUtaTicker'],
  ['trade', marketKinds, 'handleUtaTrade'],
  ['kline', marketKinds, 'handleUtaOHLCV'],
  ['obu', marketKinds, 'handleUtaOrderBook'],
  ['order', tradingKinds, 'handleUtaOrder'],
  ['orderAll', tradingKinds, 'handleUtaOrder'],
  ['execution', tradingKinds, 'handleUtaMyTrade'],
  ['execution.lite', tradingKinds, 'handleUtaMyTrade'],
  ['position', positionKinds, 'handleUtaPosition'],
  ['positionAll', positionKinds, 'handleUtaPosition'],
  ['balance', ['UNIFIED'], 'handleUtaBalance'],
] as const;

/**
 * A missing subject gives undefined here, which lets the lookup go on to `utaHandlers`.
 */
const classicHandlers = new Map(Object.entries(handlersBySubject));
/**
 * Crosses channels with kinds: `obu` gives the keys "obu.SPOT" and "obu.FUTURES", both for
 * `handleUtaOrderBook`. `T` is matched whole, so the point inside "execution.lite" does no harm.
 */
const utaHandlers = new Map(
  utaChannels.flatMap(([channel, kinds, handler]) => kinds.map((kind) => [`${channel}.${kind}`, handler])),
);

/** KuCoin has classic streams, whose addresses are asked for over REST, and those of the unified account. */
export class kucoin extends KucoinStreamAccount {
  /**
   * `result` is compared with false before it is tested for presence, or a refusal would count as
   * a success. A frame that fits no branch is ignored.
   */
  override handleMessage(client: StreamClient, message: Dict) {
    const handler = handlersByType[(message.type ?? message.message) as keyof typeof handlersByType];
    if (handler) this[handler](client, message);
    else if (message.T !== undefined) this.handleSubject(client, message);
    else if (message.result === false) this.handleErrorMessage(client, message);
    else if (message.result !== undefined) this.handleSubscriptionStatus(client, message);
  }

  handleSubject(client: StreamClient, message: Dict) {
    const { topic, subject, T } = message;
    // For this topic the subject is not consulted at all.
    const ofClassic = topic === '/market/ticker:all' ? 'handleTicker' : classicHandlers.get(subject);
    const handler = ofClassic ?? utaHandlers.get(T);
    // Classic frames carry their payload in `data`, unified ones in `d`; without a dictionary
    // there, the handler is not called.
    if (handler && this.isDictionary(ofClassic ? message.data : message.d)) this[handler](client, message);
  }
}
