/*
 * Streams a Bitget user's orders, trades, positions and balances, for the classic and the unified
 * account alike. A watch method settles on the account and product, builds the `arg` that names
 * the channel, and waits on a stream whose name is derived from that `arg`. The handlers derive
 * the name again from the `arg` of the incoming frame, so both sides must follow the same rule or
 * the data reach a stream that nobody waits on. The parsers read a record under its classic or its
 * unified field names, whichever is there.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Position, Str, Strings, Trade } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { sumWithOtherPlaces } from '../../protocols/streams/splitBalances.ts';
import { BitgetStreamBooks } from './books.ts';
import { channelOf } from './core.ts';

/**
 * Serves twice: for the ending of a margin channel's name and for the `marginMode` of a position.
 * Any other text finds no entry and gives undefined.
 */
const marginModes = { crossed: 'cross', isolated: 'isolated' };

const triggerChannels = new Set(['orders-algo', 'ordersAlgo']);

/**
 * The topic stands where the classic `arg` has channel and `instId`. "UTA" becomes the account
 * "uta", by which `handleBalance` knows a unified frame.
 */
const unified = (topic: string) => ({ instType: 'UTA', topic });

/**
 * Anything but "isolated" counts as crossed: "orders" with "cross" gives "orders-crossed".
 */
const marginChannel = (channel: string, marginMode: string) =>
  `${channel}-${marginMode === 'isolated' ? 'isolated' : 'crossed'}`;

/** The account that a subscription or a frame is about: "spot", "cross", "isolated", "uta" or a product. */
function accountOf(arg: Dict): string {
  // The part after the dash is tried first: "orders-crossed" gives "cross". For "orders-algo" the
  // part "algo" is no margin mode, so the product decides, as in "usdt-futures".
  const mode = channelOf(arg).split('-')[1] as keyof typeof marginModes;
  return marginModes[mode] ?? String(arg.instType).toLowerCase();
}

const isContractType = (type: string) => type === 'swap' || type === 'future';

/** Orders, own trades, positions and balances. Of two names of a field the first is the classic one. */
export class BitgetStreamAccount extends BitgetStreamBooks {
  /** `trigger` gives the trigger orders, `marginMode` those on margin; without a symbol `type` and `productType` choose. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Each step takes out the parameters that it understands and hands on the rest, so that what
    // remains in `query` can go along with the subscription.
    const [isTrigger, afterTrigger] = this.handleTriggerAndParams(params);
    const { uta, type, instType, rest } = this.accountRouteOf('watchOrders', market, afterTrigger);
    const [givenMode, query] = this.handleMarginModeAndParams('watchOrders', rest);
    // A contract has a margin mode too, but its orders never come on the channels of margin.
    const marginMode = isContractType(type) ? undefined : givenMode;
    if (isTrigger && (uta || marginMode)) {
      const account = uta ? 'the unified account' : 'margin';
      throw new NotSupported(`${this.id} watchOrders() does not support trigger orders of ${account}`);
    }
    // Spot and margin can subscribe to one market. Contracts use "default" even when a symbol is
    // given; the symbol is then left to `watchRecords`.
    const instId = (type === 'spot' || type === 'margin' ? market?.id : undefined) ?? 'default';
    const classic = marginMode
      ? { instType: 'MARGIN', channel: marginChannel('orders', marginMode), instId }
      : { instType, channel: isTrigger ? 'orders-algo' : 'orders', instId };
    const arg = uta ? unified('order') : classic;
    // A classic trigger subscription on USDT contracts waits on "triggerOrders/usdt-futures", the
    // name that `handleOrder` builds from the frame.
    const stream = `${isTrigger ? 'triggerOrders' : 'orders'}/${accountOf(arg)}` as const;
    return this.watchRecords<Order>(stream, symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, arg, query),
    );
  }

  private accountRouteOf(methodName: string, market: Market | undefined, params: Dict) {
    const [uta, afterUta] = this.handleUtaAndParams(methodName, params);
    // A product type such as "USDT-FUTURES" makes "swap" the default market type. Without the
    // parameter the pattern does not match and no default is suggested.
    const usualType = /futures/i.test(params.productType) ? 'swap' : undefined;
    const [type, afterType] = this.handleMarketTypeAndParams(methodName, market, afterUta, usualType);
    // Spot without a market is settled here as "SPOT"; the other cases are left to `getInstType`.
    const [instType, rest] =
      market === undefined && type === 'spot'
        ? ['SPOT', afterType]
        : this.getInstType(methodName, market, uta, afterType);
    return { uta, type, instType, rest: this.omit(rest, 'subType', 'defaultSubType') };
  }

  handleOrder(client: StreamClient, message: Dict) {
    const { arg } = message;
    // A fallback for records that do not tell their kind themselves. The kind is needed because an
    // id like BTCUSDT can name both a spot market and a contract.
    const usualKind = ['spot', 'margin'].includes(this.safeStringLower(arg, 'instType', ''))
      ? 'spot'
      : 'contract';
    const orders = this.safeRecords(message, 'data').map((raw) => {
      const id = this.safeString2(raw, 'instId', 'symbol') ?? arg.instId;
      return this.parseWsOrder(
        raw,
        this.safeMarket(id, undefined, undefined, this.kindOfRecord(raw) ?? usualKind),
      );
    });
    const kind = triggerChannels.has(channelOf(arg)) ? 'triggerOrders' : 'orders';
    this.keepRecords(client, `${kind}/${accountOf(arg)}`, orders);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = market ?? this.marketOfOwnRecord(raw);
    // The market's own flag decides if it has one. Otherwise the record does, by its kind or by
    // the mere presence of `posMode`.
    const isContract = own.contract ?? (this.kindOfRecord(raw) === 'contract' || 'posMode' in raw);
    // A trigger price of zero counts as none. When there is one, the order's price comes from
    // `executePrice`, and for a contract it stays undefined, instead of being read from `price`.
    const triggerPrice = this.omitZero(this.safeText(raw, 'triggerPrice'));
    const priceOfTrigger = isContract ? undefined : this.safeString(raw, 'executePrice');
    // The fee is taken from the first entry of `feeDetail`; without entries the empty object
    // leaves it undefined.
    const [paid = {}] = this.safeRecords(raw, 'feeDetail');
    const paidFee = this.safeText(paid, 'fee') ?? this.safeText(paid, 'totalFee');
    // A record that tells its own kind keeps the sign of its fee. For the others the sign is
    // dropped, so "-0.02" becomes "0.02".
    const fee = this.kindOfRecord(raw) ? paidFee : Precise.stringAbs(paidFee);
    const state = this.safeString2(raw, 'status', 'orderStatus');
    const order = {
      info: raw,
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'clientOid'),
      symbol: own.symbol,
      timestamp: this.safeInteger2(raw, 'cTime', 'createdTime'),
      lastTradeTimestamp: this.safeInteger2(raw, 'uTime', 'updatedTime'),
      type: this.safeString(raw, 'orderType'),
      timeInForce: this.timeInForceOf(raw),
      reduceOnly: this.reduceOnlyOf(raw),
      side: this.sideOfOrder(raw),
      price: triggerPrice === undefined ? this.safeString(raw, 'price') : priceOfTrigger,
      triggerPrice,
      average: this.safeStringN(raw, ['priceAvg', 'fillPrice', 'avgPrice']),
      ...this.sizesOfOrder(raw, isContract),
      status: this.parseWsOrderStatus(state),
      fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(paid, 'feeCoin')) },
    };
    return this.withToldFill(this.safeOrder(order, own), state);
  }

  /** Outside margin `baseVolume` is the last fill alone. The size of a market buy of coins is what it may spend. */
  private sizesOfOrder(raw: Dict, isContract: boolean): { amount: Str; filled: Str; cost?: Str } {
    const text = (...keys: string[]) => this.safeStringN(raw, keys);
    // The order of the names matters: after fills of 1 and then 2 `accBaseVolume` says 3 and
    // `baseVolume` only 2, so the running total must be asked for first.
    const filled = text('accBaseVolume', 'baseVolume', 'cumExecQty');
    if (isContract)
      return { amount: text('size', 'qty'), filled, cost: text('fillNotionalUsd', 'cumExecValue') };
    // Margin orders are known by `loanType` or by their category. Their `baseVolume` is the total,
    // so it is read directly and the `filled` from above is not used.
    if ('loanType' in raw || this.safeStringLower(raw, 'category') === 'margin') {
      const cost = text('fillTotalAmount', 'cumExecValue');
      return { amount: text('baseSize', 'qty'), filled: text('baseVolume', 'cumExecQty'), cost };
    }
    // For limit orders and sells the size is in coins and can serve as the amount. No cost is
    // given here.
    if (raw.orderType !== 'market' || raw.side !== 'buy') return { amount: text('newSize', 'qty'), filled };
    // The amount of a market buy is what has been bought so far: with 0.3 filled, amount and
    // filled are both 0.3. A cost of zero is left out rather than reported.
    return { amount: text('accBaseVolume', 'cumExecQty'), filled, cost: this.omitZero(text('cumExecValue')) };
  }

  parseWsOrderStatus(status: Str): Str {
    return this.parseOrderStatus(status);
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const { uta, instType, rest } = this.accountRouteOf('watchMyTrades', this.marketOrNull(symbol), params);
    // Fills are subscribed for the whole product; the symbol is no part of the `arg` and goes to
    // `watchRecords` instead.
    const arg = uta ? unified('fill') : { instType, channel: 'fill', instId: 'default' };
    return this.watchRecords<Trade>(`myTrades/${accountOf(arg)}`, symbol, since, limit, (feeds) =>
      this.watchPrivate(feeds, arg, rest),
    );
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseWsTrade(raw));
    this.keepRecords(client, `myTrades/${accountOf(message.arg)}`, trades);
  }

  /** On the classic account those of one product: that of the first symbol, else the USDT contracts. */
  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [uta, rest] = this.handleUtaAndParams('watchPositions', params);
    const market = this.getMarketFromSymbols(symbols);
    // For the unified account the product found here goes unused, as its `arg` names none; the
    // parameters left over still go along.
    const [instType, query] = market
      ? this.getInstType('watchPositions', market, uta, rest)
      : ['USDT-FUTURES', rest];
    const arg = uta ? unified('position') : { instType, channel: 'positions', instId: 'default' };
    // Positions are named by the product in capitals, not by `accountOf`. `handlePositions` raises
    // the case as well, so the names agree however the frame spells it.
    return this.watchKeptPositions(
      `positions/${arg.instType.toUpperCase()}`,
      symbols,
      since,
      limit,
      (feeds) => this.watchPrivate(feeds, arg, query),
    );
  }

  handlePositions(client: StreamClient, message: Dict) {
    // A frame without a list is ignored. An empty list goes on, since a snapshot may say that
    // there are no positions.
    if (!Array.isArray(message.data)) return;
    const positions = this.recordsOf(message.data).map((raw) => this.parseWsPosition(raw));
    const instType = this.safeStringUpper(message.arg, 'instType', '');
    this.keepPositions(client, `positions/${instType}`, positions, {
      isComplete: message.action === 'snapshot',
    });
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    // The kind is fixed to "contract", so that an id shared with a spot market is not taken for
    // the latter.
    const own = this.safeMarket(this.safeString2(raw, 'instId', 'symbol'), market, undefined, 'contract');
    // Without either field `hedged` stays undefined, which differs from false: that is for a mode
    // other than "hedge_mode".
    const mode = this.safeString2(raw, 'posMode', 'holdMode');
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'posId'),
      symbol: this.symbolOfPosition(own),
      timestamp: this.safeIntegerN(raw, ['updatedTime', 'uTime', 'cTime', 'createdTime']),
      side: this.safeString2(raw, 'holdSide', 'posSide'),
      hedged: mode === undefined ? undefined : mode === 'hedge_mode',
      marginMode: this.safeString(marginModes, this.safeString(raw, 'marginMode', '')),
      contracts: this.safeNumber2(raw, 'total', 'size'),
      contractSize: own.contractSize,
      leverage: this.safeNumber(raw, 'leverage'),
      entryPrice: this.safeNumber2(raw, 'openPriceAvg', 'avgPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      liquidationPrice: this.parseNumber(this.liquidationPriceOf(raw)),
      unrealizedPnl: this.safeNumber2(raw, 'unrealizedPL', 'unrealisedPnl'),
      percentage: this.parseNumber(
        Precise.stringMul(this.safeString2(raw, 'unrealizedPLR', 'profitRate'), '100'),
      ),
      initialMargin: this.safeNumber(raw, 'marginSize'),
      maintenanceMarginPercentage: this.safeNumber2(raw, 'keepMarginRate', 'mmr'),
      marginRatio: this.safeNumber(raw, 'marginRate'),
    });
  }

  /** On the classic account `type` and `marginMode` choose the wallet, and `instType` another product than USDT. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [uta, afterUta] = this.handleUtaAndParams('watchBalance', params);
    const [type, afterType] = this.handleMarketTypeAndParams('watchBalance', undefined, afterUta);
    const [marginMode, rest] = this.handleMarginModeAndParams('watchBalance', afterType);
    // The contract type is tested first, so a margin mode given along with it does not change the
    // wallet. It has been taken out of the parameters all the same.
    const wallet = isContractType(type)
      ? { instType: 'USDT-FUTURES', channel: 'account' }
      : marginMode
        ? { instType: 'MARGIN', channel: marginChannel('account', marginMode) }
        : { instType: 'SPOT', channel: 'account' };
    const [instType, query] = this.handleOptionAndParams(rest, 'watchBalance', 'instType', wallet.instType);
    // Balances are addressed by `coin` rather than `instId`. The stream is "balance/isolated" for
    // the channel "account-isolated" and "balance/spot" for the plain spot wallet.
    const arg = uta ? unified('account') : { ...wallet, instType, coin: 'default' };
    return this.watchKeptBalance(`balance/${accountOf(arg)}`, (feeds) =>
      this.watchPrivate(feeds, arg, query),
    );
  }

  /** Isolated margin tells of a coin once for each pair that holds it. */
  handleBalance(client: StreamClient, message: Dict) {
    if (!Array.isArray(message.data)) return;
    const account = accountOf(message.arg);
    const isUta = account === 'uta';
    const items = this.recordsOf(message.data);
    const balance: Dict = { info: items };
    // The unified account nests its coins in each item under `coin`; on the classic account an
    // item is a coin already.
    for (const raw of isUta ? items.flatMap((item) => this.safeRecords(item, 'coin')) : items) {
      const code = this.safeCurrencyCode(this.safeString2(raw, 'coin', 'marginCoin'));
      if (code === undefined) continue;
      // For `free` the presence of `maxTransferOut` decides, not its value. The unified amounts
      // overwrite the three before them, while `debt` comes after and stands: "10" borrowed and
      // "0.5" interest make "10.5".
      const entry = {
        free: this.safeText(raw, 'maxTransferOut' in raw ? 'maxTransferOut' : 'available'),
        used: this.safeText(raw, 'frozen'),
        total: this.safeText(raw, 'equity'),
        ...(isUta && this.utaAmountsOf(raw)),
        debt: Precise.stringAdd(
          this.safeText(raw, 'borrow'),
          this.safeText(raw, isUta ? 'debts' : 'interest'),
        ),
      };
      // On isolated margin the pair serves as `place`, so that amounts of one coin in several
      // pairs add up; plain assignment would leave those of the last pair.
      balance[code] =
        account === 'isolated'
          ? sumWithOtherPlaces(this, client, { account, code, place: raw.symbol, entry })
          : entry;
    }
    this.keepBalance(client, `balance/${account}`, balance);
  }
}
