/*
 * Reads balances, accounts and trading fees, with spot and swaps on separate endpoints.
 * `fetchBalance` and `fetchTradingFee` first settle which of the two is meant, through helpers of
 * the core class, and that choice picks both the endpoint and the parser. Markets are loaded
 * before each request, because symbols are resolved against them. Balance amounts are handed on as
 * strings, so no precision is lost before `safeBalance` completes the record.
 */
import { Precise } from '../../base/precise.ts';
import type { Account, Balance, Dict, Market, Str, TradingFee, TradingFees } from '../../base/records.ts';
import { HashkeyMarketData } from './marketData.ts';

const accountTypes = { 1: 'spot account', 3: 'swap account', 5: 'custody account', 6: 'fiat account' };

/**
 * A label that is missing here gives an empty rank in `parseAccount`, not an error.
 */
const accountRanks = {
  'Main Trading Account': 'main',
  'Main Future Account': 'main',
  'Sub Main Trading Account': 'sub',
  'Sub Main Future Account': 'sub',
};

/** The user's accounts, what they hold and what trading costs. */
export class HashkeyBalance extends HashkeyMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isSwap, query] = this.meansSwaps('fetchBalance', undefined, params);
    return isSwap
      ? this.parseSwapBalance(await this.privateGetApiV1FuturesBalance(query))
      : this.parseBalance(await this.privateGetApiV1Account(query));
  }

  override parseBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'balances')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString(raw, 'free'),
        used: this.safeString(raw, 'locked'),
        total: this.safeString(raw, 'total'),
      });
    }
    return this.safeBalance(balance);
  }

  /** Reads the list of margin currencies, or one of its entries. */
  parseSwapBalance(response: Dict | Dict[]): Balance {
    const balance = { info: response };
    // A single entry becomes a list of one, and a list keeps its entries, since `flat` opens one
    // level.
    for (const raw of this.recordsOf([response].flat())) {
      // What is in use is the margin of positions plus that of open orders, added as decimal
      // strings: "10.5" and "2.25" make "12.75".
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        used: Precise.stringAdd(this.safeString(raw, 'positionMargin'), this.safeString(raw, 'orderMargin')),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseAccounts(await this.privateGetApiV1AccountType(params), params);
  }

  override parseAccount(raw: Dict): Account {
    const rank = this.safeString(accountRanks, this.safeString(raw, 'accountLabel', ''), '');
    // Type 3 with the label "Sub Main Future Account" gives "sub swap account". Without a type the
    // rank alone is not reported.
    const type = this.parseAccountType(this.safeString(raw, 'accountType'));
    return {
      id: this.safeString(raw, 'accountId'),
      type: type && `${rank} ${type}`,
      code: undefined,
      info: raw,
    };
  }

  parseAccountType(type: Str): Str {
    return this.translate(accountTypes, type);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A market that is neither spot nor swap throws here, before a request is made.
    if (!this.isSwapType('fetchTradingFee', market.type)) return super.fetchTradingFee(market.symbol, params);
    const response = await this.privateGetApiV1FuturesCommissionRate({ symbol: market.id, ...params });
    return this.parseTradingFee(response, market);
  }

  /** Of spot markets only. */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.privateGetApiV1AccountVipInfo(params);
    // The arrow passes the record alone; given directly to `map`, the parser would take the index
    // for its market.
    const fees = this.safeRecords(response, 'data').map((raw) => this.parseTradingFee(raw));
    return this.indexBy(fees, 'symbol');
  }

  /**
   * Both fee calls share this parser, so each rate is looked up under two names. Only the call for
   * one swap hands over a market.
   */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeNumber2(raw, 'openMakerFee', 'actualMakerRate'),
      taker: this.safeNumber2(raw, 'openTakerFee', 'actualTakerRate'),
      percentage: true,
      tierBased: true,
      info: raw,
    };
  }
}
