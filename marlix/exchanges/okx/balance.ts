/*
 * Reads balances, the account configuration and trading fees over private endpoints and turns the
 * raw answers into common records. The fetch methods hand each answer to a parser, which sends
 * nothing itself. Amounts and rates are read through textOf, for which an empty text counts as
 * absent, so a fallback from one field to another also covers fields that the exchange leaves
 * empty.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Account, Balance, Dict, Market, TradingFee } from '../../base/records.ts';
import { OkxMarketData } from './marketData.ts';

/** What the trading and the funding account hold, the accounts themselves and their fees. */
export class OkxBalance extends OkxMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [givenType, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    this.checkAccountType('fetchBalance', givenType, 'unified', ...Object.keys(this.options.accountsByType));
    // Only funding has an endpoint of its own; other accepted types, unified included, read the
    // trading account.
    const type = givenType.toLowerCase();
    const response =
      type === 'funding'
        ? await this.privateGetAssetBalances(query)
        : await this.privateGetAccountBalance(query);
    return this.parseBalanceByType(type, response);
  }

  /**
   * The type must be the one the response was fetched for, since the answers differ in shape:
   * trading nests its currencies under details of the first entry, funding lists them directly.
   */
  parseBalanceByType(type: string, response: Dict): Balance {
    return type === 'funding' ? this.parseFundingBalance(response) : this.parseTradingBalance(response);
  }

  parseTradingBalance(response: Dict): Balance {
    const account = this.firstOf(response);
    const balance = { info: response, timestamp: this.safeInteger(account, 'uTime') };
    for (const raw of this.safeList(account, 'details', [])) {
      // Where availEq is given, frozenBal is not read: eq 10 and availEq 7 give free 7 and leave
      // used undefined. Without it, free and used come from the pair availBal and frozenBal.
      const free = this.textOf(raw, 'availEq');
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'ccy')), {
        total: this.textOf(raw, 'eq'),
        free: free ?? this.textOf(raw, 'availBal'),
        used: free === undefined ? this.textOf(raw, 'frozenBal') : undefined,
      });
    }
    return this.safeBalance(balance);
  }

  parseFundingBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const raw of this.dataOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'ccy')), {
        total: this.textOf(raw, 'bal'),
        free: this.textOf(raw, 'availBal'),
        used: this.textOf(raw, 'frozenBal'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchAccounts(params: Dict = {}) {
    return this.parseAccounts(this.dataOf(await this.privateGetAccountConfig(params)));
  }

  override parseAccount(raw: Dict): Account {
    return {
      id: this.safeString(raw, 'uid'),
      type: this.safeString(raw, 'acctLv'),
      code: undefined,
      info: raw,
    };
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot && !market.contract) {
      throw new NotSupported(
        `${this.id} fetchTradingFee() supports spot, swap, future or option markets only`,
      );
    }
    // Spot fees are asked for by market id, contract fees by underlying, which comes from params,
    // else from the market's info, else from its ids: BTC and USDT give BTC-USDT.
    const request = {
      instType: this.convertToInstrumentType(market.type),
      ...(market.spot
        ? { instId: market.id }
        : this.underlyingOf(params, market.info, { uly: `${market.baseId}-${market.quoteId}` })),
    };
    const response = await this.privateGetAccountTradeFee({ ...request, ...params });
    return this.parseTradingFee(this.firstOf(response), market);
  }

  parseTradingFee(raw: Dict, market: Market): TradingFee {
    const groups = this.indexBy(this.safeList(raw, 'feeGroup', []), 'groupId');
    const group = this.safeDict(groups, this.textOf(market.info, 'groupId') ?? '');
    const isInTether = market.contract && market.settle === 'USDT';
    // The rate of the market's fee group goes first. Failing that, a contract settled in USDT
    // tries makerU before maker, and other markets the reverse. A raw -0.0005 becomes a fee of
    // 0.0005.
    const rateOf = (name: string) => {
      const rate =
        this.textOf(group, name) ??
        this.textOf(raw, ...(isInTether ? [`${name}U`, name] : [name, `${name}U`]));
      // A fee is negative here and a rebate positive.
      return this.parseNumber(Precise.stringNeg(rate));
    };
    return {
      info: raw,
      symbol: market.symbol,
      maker: rateOf('maker'),
      taker: rateOf('taker'),
      percentage: undefined,
      tierBased: undefined,
    };
  }
}
