import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Position, Str, Strings } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { Family } from '../../exchanges/htx/core.ts';
import { HtxStreamOrders, type Route } from './orders.ts';

/** A balance as it is kept, its channel, and the params that are left for the message. */
type BalanceChannel = [account: string, channel: string, params: Dict];

/** Balances and positions; each private connection keeps its own. */
export class HtxStreamAccount extends HtxStreamOrders {
  /** For spot: `mode`. For inverse contracts: one account by its `currency` (futures) or its `symbol` (swaps). */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isUnified, afterUnified] = this.handleParamBool2(params, 'isUnifiedAccount', 'unified', false);
    const route = this.routeOf('watchBalance', undefined, afterUnified);
    const [account, channel, rest] =
      route.type === 'spot'
        ? this.spotBalanceChannel(route)
        : this.contractBalanceChannel(route, isUnified === true);
    // Of all accounts of the user, only that for spot trades counts.
    if (route.type === 'spot') await this.loadAccounts();
    return this.watchKeptBalance(`balance/${account}`, (feeds) =>
      this.subscribePrivate(route, channel, feeds, rest),
    );
  }

  private spotBalanceChannel({ params }: Route): BalanceChannel {
    const [mode, rest] = this.handleModeAndParams('watchBalance', params, '2');
    return ['spot', `accounts.update#${mode}`, rest];
  }

  private contractBalanceChannel({ family, params }: Route, isUnified: boolean): BalanceChannel {
    const { symbol, currency, ...rest } = params;
    if (family === 'linear') {
      if (!isUnified) return [family, 'account', rest];
      throw new NotSupported(`${this.id} watchBalance() does not support unified accounts`);
    }
    const id: Str =
      family === 'inverseFuture' ? currency && this.currency(currency).id : symbol && this.market(symbol).id;
    return [partOf(family, id), `accounts.${id ?? '*'}`, rest];
  }

  handleBalance(client: StreamClient, message: Dict) {
    const { ch, data } = message;
    const about = {
      info: data,
      timestamp: this.safeInteger(data, 'changeTime') ?? this.safeInteger(message, 'ts'),
    };
    if (ch !== undefined) return this.keepSpotBalance(client, data, about);
    const family = familyAt(client);
    if (family === 'linear') {
      return this.keepBalance(client, 'balance/linear', { ...this.parseLinearBalance(message), ...about });
    }
    const [, idOfTopic] = message.topic.toLowerCase().split('.');
    const named = idOfTopic === '*' ? undefined : idOfTopic;
    const accounts = this.recordsOf(data);
    if (family === undefined || accounts.length === 0) return;
    this.keepSeparateBalances(client, family, accounts, named, about);
  }

  /** Some modes tell of the two amounts in frames of their own. */
  private keepSpotBalance(client: StreamClient, raw: Dict, about: Dict) {
    // Loans and interest come in frames of their own.
    if (this.safeString(raw, 'accountType', 'trade') !== 'trade') return;
    const accountId = this.safeString(raw, 'accountId');
    const isOfSpot = this.accounts?.some(({ id, type }) => type === 'spot' && id === accountId);
    if (accountId !== undefined && !isOfSpot) return;
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    if (code === undefined) return;
    const held = (this.balance as Dict).spot?.[code];
    const free = this.safeString(raw, 'available') ?? held?.free;
    const total = this.safeString(raw, 'balance') ?? held?.total;
    this.keepBalance(client, 'balance/spot', { ...about, [code]: { free, total } });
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

  /** The first symbol chooses the connection. Linear contracts are streamed in cross margin only. */
  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    if (market?.spot) throw new NotSupported(`${this.id} watchPositions() supports contract markets only`);
    const [named] = this.handleMarketTypeAndParams('watchPositions', undefined, params);
    const type = named === 'spot' ? 'future' : named;
    const route = this.routeOf('watchPositions', market, { ...this.omit(params, 'defaultType'), type });
    return this.watchKeptPositions(`positions/${route.family}`, symbols, since, limit, (feeds) =>
      route.family === 'linear'
        ? this.subscribeLinear(route, 'positions', feeds, route.params)
        : this.subscribePrivate(route, 'positions.*', feeds, route.params),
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
    this.keepPositions(client, `positions/${family}`, positions);
  }
}

/** The name of one market's or one currency's balance within an account. */
const partOf = (account: string, id: Str) => (id ? `${account}/${id.toLowerCase()}` : account);

/** Frames of contracts look alike on all three connections. */
const familyAt = (client: StreamClient): Family | undefined => Object.values(client.subscriptions)[0]?.family;
