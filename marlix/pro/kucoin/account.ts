import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Position, Str, Strings } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { partsOfTopic } from './core.ts';
import { KucoinStreamOrders } from './orders.ts';

const CONTRACT_WALLET = '/contractAccount/wallet';

/** Balances and positions; each begins with a snapshot over REST. */
export class KucoinStreamAccount extends KucoinStreamOrders {
  /** The parameter `type` chooses among the accounts of a classic user. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, afterUta] = await this.handleUtaAndParams('watchBalance', params);
    const [named, rest] = this.handleParamString(afterUta, 'type', this.options.defaultType ?? 'spot');
    const type = isUta ? 'unified' : this.translate(this.options.accountsByType, named);
    const uta = type === 'unified';
    const isContract = type === 'contract';
    const url = await (uta ? this.getUtaUrl() : this.negotiate(true, isContract));
    const subscribe = (feeds: Feed[]) =>
      uta
        ? this.subscribePrivateUta(url, feeds, { channel: 'balance', accountType: type }, rest)
        : this.subscribePrivate(isContract, isContract ? CONTRACT_WALLET : '/account/balance', feeds, rest);
    // `fetchBalance` would follow a margin mode in the options to another account than the one whose events come.
    const load = () => (uta ? this.fetchUtaBalance({ type }) : this.fetchAccountBalance(type));
    return this.watchKeptBalance(`balance/${type}`, subscribe, { url, load });
  }

  /** The event names its account before the point, and an isolated one its market too: "isolated_BTC-USDT.hold". */
  handleBalance(client: StreamClient, { topic, data }: Dict) {
    const code = this.safeCurrencyCode(this.safeString(data, 'currency'));
    if (code === undefined) return;
    const [kind = ''] = this.safeString(data, 'relationEvent', '').split('.');
    const held = this.safeString2(data, 'hold', 'holdBalance');
    const total = this.safeText(data, 'equity');
    // The margins of a contract account are in several fields, but its equity has them all.
    const rest =
      total === undefined
        ? {
            used: Precise.stringAdd(held, this.safeText(data, 'isolatedPosMargin') ?? '0'),
            total: this.safeString(data, 'total'),
          }
        : { total };
    const entries = {
      [code]: { free: this.safeString2(data, 'available', 'availableBalance'), ...rest },
    };
    const marketId = kind.startsWith('isolated') ? kind.split('_')[1] : undefined;
    const update = {
      info: data,
      timestamp: this.safeInteger2(data, 'time', 'timestamp'),
      ...(marketId ? { [this.safeSymbol(marketId, undefined, '-')]: entries } : entries),
    };
    for (const account of topic === CONTRACT_WALLET ? ['contract'] : this.accountsOfEvent(kind)) {
      this.keepBalance(client, `balance/${account}`, update);
    }
  }

  private accountsOfEvent(kind: string): string[] {
    // For users who have moved to high-frequency trading, that is the spot account.
    if (kind === 'trade_hf') return ['trade', kind];
    const ofMargin = ['isolated', 'margin'].find((account) => kind.startsWith(account));
    return [ofMargin ?? this.safeString(this.options.accountsByType, kind, 'trade')];
  }

  handleUtaBalance(client: StreamClient, { d }: Dict) {
    const code = this.safeCurrencyCode(this.safeString(d, 'c'));
    if (code === undefined) return;
    this.keepBalance(client, 'balance/unified', {
      info: d,
      timestamp: this.timeOf(d, 'U'),
      [code]: {
        free: this.safeString(d, 'a'),
        used: this.safeString(d, 'h'),
        total: this.safeString(d, 'b'),
      },
    });
  }

  /** Always on the classic streams. While the position is not known yet, the call gives its snapshot. */
  override async watchPosition(symbol?: Str, params: Dict = {}): Promise<Position> {
    this.checkRequiredArgument('watchPosition', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    const option = (name: string): boolean => this.handleOption('watchPosition', name, true);
    const subscribe = (feeds: Feed[]) => {
      const named = feeds.map((feed) => ({ ...feed, item: market.id }));
      return this.subscribePrivate(false, '/contract/position', named, params);
    };
    const positions = await this.watchKeptPositions('positions', symbol, undefined, undefined, subscribe, {
      url: await this.negotiate(true),
      load: () => this.loadPositionSnapshot(market.symbol),
      piece: market.symbol,
      // The snapshot tells of one position, so it cannot close the other of two.
      covers: (other) => other.symbol === market.symbol && this.openPositions(market.symbol).length < 2,
      isWanted: option('fetchPositionSnapshot'),
      isAwaited: option('awaitPositionSnapshot') && !this.getCurrentPosition(market.symbol),
    });
    return currentOf(positions)!;
  }

  private async loadPositionSnapshot(symbol: string): Promise<Position[]> {
    const position = await this.fetchPosition(symbol);
    // A unified account answers with nothing at all where it has no position.
    return [{ ...position, contracts: position.contracts ?? this.parseNumber('0') }];
  }

  getCurrentPosition(symbol: string): Position | undefined {
    return currentOf(this.heldPositions(symbol));
  }

  private heldPositions(symbol: string): Position[] {
    return this.positions?.filter((position: Position) => position.symbol === symbol) ?? [];
  }

  private openPositions(symbol: string): Position[] {
    return this.heldPositions(symbol).filter(({ contracts }) => contracts);
  }

  /** Always on the unified private stream, which serves classic accounts too. */
  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [uta, rest] = await this.handleUtaAndParams('watchPositions', params);
    const url = await this.getUtaUrl();
    const fields = { channel: 'positionAll', tradeType: uta ? 'UNIFIED' : 'TRADE' };
    const subscribe = (feeds: Feed[]) => this.subscribePrivateUta(url, feeds, fields, rest);
    const load = () => this.loadOpenPositions({ uta });
    return this.watchKeptPositions('positions', symbols, since, limit, subscribe, { url, load });
  }

  handlePosition(client: StreamClient, message: Dict) {
    const market = this.safeMarket(partsOfTopic(message)[1]);
    this.keepPosition(client, this.parsePosition(message.data, market));
  }

  handleUtaPosition(client: StreamClient, { d }: Dict) {
    this.keepPosition(client, this.parseWsUtaPosition(d));
  }

  /**
   * Only the sign of its size tells the side of a position, and many frames tell no size. A position with an id of its
   * own stands beside the open one, which it neither turns nor closes.
   */
  private keepPosition(client: StreamClient, position: Position) {
    const { symbol, id } = position;
    const held = this.heldPositions(symbol);
    const open = this.openPositions(symbol);
    const isOneWay = open.length < 2 && !open.some((other) => id && other.id && other.id !== id);
    const before = currentOf(isOneWay ? held : held.filter((other) => id && other.id === id));
    position.contracts ??= before?.contracts;
    if (!isOneWay) {
      position.side ??= before?.side;
      if (position.side === undefined && (id || position.contracts === undefined)) return;
    }
    this.keepPositions(client, 'positions', [position], { isOneWay });
  }

  parseWsUtaPosition(raw: Dict, given?: Market): Position {
    const { symbol, contractSize } = this.safeMarket(this.safeString(raw, 's'), given);
    const size = this.safeText(raw, 'q');
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'pi'),
      symbol,
      timestamp: this.timeOf(raw, 'O'),
      lastUpdateTimestamp: this.timeOf(raw, 'U'),
      initialMargin: this.safeNumber(raw, 'iM'),
      maintenanceMargin: this.safeNumber(raw, 'mtM'),
      maintenanceMarginPercentage: this.safeNumber(raw, 'mmr'),
      entryPrice: this.safeNumber(raw, 'eP'),
      notional: this.safeNumber(raw, 'pV'),
      leverage: this.safeNumber(raw, 'l'),
      unrealizedPnl: this.safeNumber(raw, 'uPL'),
      realizedPnl: this.safeNumber(raw, 'rPL'),
      contracts: this.parseNumber(Precise.stringAbs(size)),
      contractSize,
      side: Precise.stringGt(size, '0') ? 'long' : Precise.stringLt(size, '0') ? 'short' : undefined,
      liquidationPrice: this.safeNumber(raw, 'lP'),
      markPrice: this.safeNumber(raw, 'mP'),
      marginMode: this.safeStringLower(raw, 'mM'),
    });
  }
}

/** Of a position that was turned, the closed side is kept too. */
const currentOf = (positions: Position[]) =>
  positions.findLast(({ contracts }) => contracts) ?? positions.at(-1);
