import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Position, Str, Strings } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { Family } from '../../exchanges/htx/core.ts';
import { HtxStreamOrders, type Route } from './orders.ts';

/** Where a cross account lists its contracts of each type. */
const crossLists = { swap: 'contract_detail', future: 'futures_contract_detail' };

/** A balance as it is kept, its channel, and the params that are left for the message. */
type BalanceChannel = [account: string, channel: string, params: Dict];

/** Balances and positions; each private connection and margin mode keeps its own. */
export class HtxStreamAccount extends HtxStreamOrders {
  /**
   * For spot: `mode`. For contracts: `margin` ("cross" or "isolated"), `unified`, and one account by its `currency`
   * (linear cross, inverse futures) or its `symbol` (all others). A linear cross balance stands by symbol.
   */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isUnified, afterUnified] = this.handleParamBool2(params, 'isUnifiedAccount', 'unified', false);
    const route = this.routeOf('watchBalance', undefined, afterUnified);
    const [account, channel, rest] =
      route.type === 'spot'
        ? this.spotBalanceChannel(route)
        : this.contractBalanceChannel(route, isUnified === true);
    return this.watchKeptBalance(`balance/${account}`, (feeds) =>
      this.subscribePrivate(route, channel, feeds, rest),
    );
  }

  private spotBalanceChannel({ params }: Route): BalanceChannel {
    const [mode, rest] = this.handleModeAndParams('watchBalance', params, '2');
    return ['spot', `accounts.update#${mode}`, rest];
  }

  private contractBalanceChannel({ type, family, params }: Route, isUnified: boolean): BalanceChannel {
    const { symbol, currency, margin = 'cross', ...rest } = params;
    if (family === 'linear' && isUnified) return ['unified', 'accounts_unify.usdt', rest];
    const isCross = family === 'linear' && margin === 'cross';
    const id: Str =
      isCross || family === 'inverseFuture'
        ? currency && this.currency(currency).id
        : symbol && this.market(symbol).id;
    const account = isCross ? `cross-${type}` : family;
    return [partOf(account, id), `${isCross ? 'accounts_cross' : 'accounts'}.${id ?? '*'}`, rest];
  }

  handleBalance(client: StreamClient, message: Dict) {
    const { ch, data } = message;
    const about = {
      info: data,
      timestamp: this.safeInteger(data, 'changeTime') ?? this.safeInteger(message, 'ts'),
    };
    if (ch !== undefined) return this.keepSpotBalance(client, data, about);
    const family = familyAt(client);
    const [word, idOfTopic] = message.topic.toLowerCase().split('.');
    const named = idOfTopic === '*' ? undefined : idOfTopic;
    const accounts = this.recordsOf(data);
    if (family === undefined || accounts.length === 0) return;
    if (word === 'accounts_unify') this.keepUnifiedBalance(client, accounts[0]!, about);
    else if (word === 'accounts_cross') this.keepCrossBalance(client, accounts[0]!, named, about);
    else this.keepSeparateBalances(client, family, accounts, named, about);
  }

  /** Some modes tell of the two amounts in frames of their own. */
  private keepSpotBalance(client: StreamClient, raw: Dict, about: Dict) {
    // Loans and interest come in frames of their own.
    if (this.safeString(raw, 'accountType', 'trade') !== 'trade') return;
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    if (code === undefined) return;
    const held = (this.balance as Dict).spot?.[code];
    const free = this.safeString(raw, 'available') ?? held?.free;
    const total = this.safeString(raw, 'balance') ?? held?.total;
    this.keepBalance(client, 'balance/spot', { ...about, [code]: { free, total } });
  }

  private keepUnifiedBalance(client: StreamClient, raw: Dict, about: Dict) {
    const balance = { ...about };
    this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'margin_asset')), {
      free: this.safeString(raw, 'withdraw_available'),
      used: this.safeString(raw, 'margin_frozen'),
    });
    this.keepBalance(client, 'balance/unified', balance);
  }

  private keepCrossBalance(client: StreamClient, account: Dict, named: Str, about: Dict) {
    const currencyId = this.safeString2(account, 'margin_asset', 'margin_account', named);
    for (const [type, listName] of Object.entries(crossLists)) {
      const balance = { ...about };
      for (const raw of this.safeRecords(account, listName)) {
        const { symbol, settle } = this.safeMarket(this.safeString2(raw, 'contract_code', 'margin_account'));
        const code = settle ?? this.safeCurrencyCode(this.safeString(raw, 'margin_asset', currencyId));
        if (symbol && code) balance[symbol] = { [code]: this.parseContractEntry(raw) };
      }
      for (const name of new Set([partOf(`cross-${type}`, currencyId), `cross-${type}`])) {
        this.keepBalance(client, `balance/${name}`, balance);
      }
    }
  }

  /** Each market, or each coin of the inverse futures, has an account; a watcher of all gets their sum. */
  private keepSeparateBalances(
    client: StreamClient,
    family: Family,
    accounts: Dict[],
    named: Str,
    about: Dict,
  ) {
    for (const raw of accounts) {
      const currencyId = this.safeString2(raw, 'margin_asset', 'symbol');
      const marketId = family === 'inverseFuture' ? undefined : this.safeString(raw, 'contract_code', named);
      const code = this.safeCurrencyCode(currencyId);
      if (code === undefined) continue;
      const balance = { ...about, [code]: this.parseContractEntry(raw) };
      this.keepBalance(client, `balance/${partOf(family, marketId ?? currencyId)}`, balance);
    }
    const sum = { ...about };
    for (const [name, part] of Object.entries(this.balance as Dict)) {
      if (!name.startsWith(`${family}/`)) continue;
      for (const code of Object.keys(part.total)) this.addBalanceEntry(sum, code, { ...part[code] });
    }
    this.keepBalance(client, `balance/${family}`, sum);
  }

  private parseContractEntry(raw: Dict): Dict {
    const inPositions = this.safeString(raw, 'margin_position', '0');
    return {
      free: this.safeString2(raw, 'margin_available', 'margin_balance'),
      used: Precise.stringAdd(this.safeString(raw, 'margin_frozen'), inPositions),
    };
  }

  /**
   * `marginMode` is "cross" unless it says "isolated"; inverse contracts have one topic for both. The first symbol
   * chooses the connection.
   */
  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    if (market?.spot) throw new NotSupported(`${this.id} watchPositions() supports contract markets only`);
    const [named] = this.handleMarketTypeAndParams('watchPositions', undefined, params);
    const type = named === 'spot' ? 'future' : named;
    const route = this.routeOf('watchPositions', market, { ...this.omit(params, 'defaultType'), type });
    const [marginMode, rest] = this.handleMarginModeAndParams('watchPositions', route.params, 'cross');
    const isCross = route.family === 'linear' && marginMode === 'cross';
    return this.watchKeptPositions(positionsOf(route.family, isCross), symbols, since, limit, (feeds) =>
      this.subscribePrivate(route, isCross ? 'positions_cross.*' : 'positions.*', feeds, rest),
    );
  }

  handlePositions(client: StreamClient, message: Dict) {
    const family = familyAt(client);
    if (family === undefined) return;
    const timestamp = this.safeInteger(message, 'ts');
    const positions = this.safeRecords(message, 'data').map((raw) => {
      const position: Position = { ...this.parsePosition(raw), timestamp, datetime: this.iso8601(timestamp) };
      // Where an account holds one side only, an open position ends the other; an empty one says nothing of it.
      const isOneWay = raw.position_mode === 'single_side' || raw.position_side === 'both';
      if (isOneWay && position.contracts) position.hedged = false;
      return position;
    });
    const isCross = message.topic.toLowerCase().startsWith('positions_cross');
    this.keepPositions(client, positionsOf(family, isCross), positions);
  }
}

/** The name of one market's or one currency's balance within an account. */
const partOf = (account: string, id: Str) => (id ? `${account}/${id.toLowerCase()}` : account);

const positionsOf = (family: Family, isCross: boolean) =>
  `positions/${family}-${isCross ? 'cross' : 'isolated'}` as const;

/** Frames of contracts look alike on all three connections. */
const familyAt = (client: StreamClient): Family | undefined => Object.values(client.subscriptions)[0]?.family;
