/*
 * Chooses one private endpoint from the caller's account parameters and turns its answer into a
 * unified balance. fetchBalance settles type, side, portfolio and margin mode first, then sends a
 * single balance request and passes the answer on with the type that describes it.
 * parseBalanceCustom picks a reader for the records of that answer, and balanceOf runs it over
 * them and files the results under unified currency codes. Amounts stay decimal strings
 * throughout, so sums go through Precise rather than floating point.
 */
import { Precise } from '../../base/precise.ts';
import type { Balance, Dict, Str } from '../../base/records.ts';
import { BinanceMarkets } from './markets.ts';

/** The balances of every kind of account. */
export class BinanceBalance extends BinanceMarkets {
  /**
   * `params.type` ("spot", "margin", "future", "delivery", "option", "funding", "savings", "papi"), `subType`,
   * `marginMode` and `portfolioMargin` choose the account. Isolated margin gives one balance per symbol;
   * `params.symbols` names some.
   */
  override async fetchBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    const [givenType, afterType] = this.handleType('fetchBalance', params);
    // The comparisons below are with lower-case names, so "SPOT" must become "spot" first.
    const type = givenType.toLowerCase();
    this.checkAccountType('fetchBalance', type, 'main', 'delivery', 'funding', 'savings', 'papi');
    const [sideOfType, afterSide] = this.handleSide('fetchBalance', undefined, type, afterType);
    // A type of "linear" or "inverse" already names the side and overrules what handleSide found.
    const side = type === 'linear' || type === 'inverse' ? type : sideOfType;
    const [isPortfolio, afterPortfolio] = this.handlePortfolioMargin('fetchBalance', afterSide);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('fetchBalance', afterPortfolio);
    const [useV2, query] = this.handleOptionAndParams(afterMode, 'fetchBalance', 'useV2', false);
    // Option, savings and funding are tested before the portfolio flag, so type "funding" reads
    // the funding wallet even with portfolioMargin set.
    if (type === 'option')
      return this.parseBalanceCustom(await this.eapiPrivateGetMarginAccount(query), type);
    if (type === 'savings') {
      // Asks for 100 rows unless the caller gives a size, which wins because query is spread last.
      const response = await this.sapiGetSimpleEarnFlexiblePosition({ size: 100, ...query });
      return this.parseBalanceCustom(response, type);
    }
    if (type === 'funding')
      return this.parseBalanceCustom(await this.sapiPostAssetGetFundingAsset(query), type);
    if (isPortfolio || type === 'papi') {
      // The answer covers several wallets, so the side, or else the type, tells the parser which
      // fields to read.
      return this.parseBalanceCustom(await this.papiGetBalance(query), side ?? type, marginMode, true);
    }
    if (side) {
      // useV2 matters to linear accounts alone; inverse ones have a single endpoint here.
      const linear = useV2 ? 'fapiPrivateV2GetAccount' : 'fapiPrivateV3GetAccount';
      return this.parseBalanceCustom(
        await this[side === 'linear' ? linear : 'dapiPrivateGetAccount'](query),
        side,
      );
    }
    // Must precede the test for "margin": type "margin" with mode "isolated" would otherwise read
    // the cross account.
    if (marginMode === 'isolated') {
      // A list of symbols becomes comma-separated market ids; a ready text passes unchanged. It is
      // spread after query to replace the original list.
      const symbols = Array.isArray(query.symbols) ? this.marketIds(query.symbols).join(',') : query.symbols;
      const response = await this.sapiGetMarginIsolatedAccount({ ...query, symbols });
      return this.parseBalanceCustom(response, 'margin', marginMode);
    }
    if (type === 'margin' || marginMode === 'cross') {
      return this.parseBalanceCustom(await this.sapiGetMarginAccount(query), 'margin');
    }
    return this.parseBalanceCustom(await this.privateGetAccount(query), 'spot');
  }

  /** Without a type, the answer is that of a futures account. That of options is alike. */
  parseBalanceCustom(response: any, type?: Str, marginMode?: Str, isPortfolioMargin = false): Balance {
    const isFutures = type === 'linear' || type === 'inverse';
    // A futures side rules out cross margin, so marginMode "cross" on a linear account still gets
    // the futures fields.
    const isCross = !isFutures && (type === 'margin' || marginMode === 'cross');
    if (isPortfolioMargin) {
      return this.balanceOf(response, response, (raw) => this.portfolioEntry(raw, isCross ? 'margin' : type));
    }
    if (marginMode === 'isolated' && !isFutures) return this.isolatedBalances(response);
    if (type === 'spot' || isCross) {
      const entryOf = (raw: Dict) =>
        isCross
          ? this.parseBalanceHelper(raw)
          : { free: this.safeString(raw, 'free'), used: this.safeString(raw, 'locked') };
      // Spot answers list their assets under "balances", cross margin ones under "userAssets".
      const assets = this.safeList2(response, 'balances', 'userAssets');
      return this.balanceOf(response, assets, entryOf, this.safeInteger(response, 'updateTime'));
    }
    if (type === 'savings') {
      // A savings position counts as used in full: totalAmount 25 gives used 25 and total 25.
      return this.balanceOf(response, this.safeList(response, 'rows'), (raw) => ({
        used: this.safeString(raw, 'totalAmount'),
        total: this.safeString(raw, 'totalAmount'),
      }));
    }
    if (type === 'funding') {
      return this.balanceOf(response, response, (raw) => ({
        free: this.safeString(raw, 'free'),
        used: this.sumOf(raw, 'freeze', 'locked', 'withdrawing'),
      }));
    }
    // Linear, inverse, option and untyped answers end here. The records are the answer itself or
    // one of two lists in it, and amounts are looked up under two names.
    return this.balanceOf(
      response,
      Array.isArray(response) ? response : this.safeList2(response, 'assets', 'asset'),
      (raw) => ({
        free: this.safeString2(raw, 'availableBalance', 'available'),
        used: this.safeString(raw, 'initialMargin'),
        total: this.safeString2(raw, 'marginBalance', 'balance'),
      }),
    );
  }

  /** One asset of a margin account. */
  parseBalanceHelper(raw: Dict): { free: Str; used: Str; debt: Str } {
    // Serves cross and isolated margin alike. Debt includes interest: borrowed 10 and interest
    // 0.02 give 10.02.
    return {
      free: this.safeString(raw, 'free'),
      used: this.safeString(raw, 'locked'),
      debt: this.sumOf(raw, 'borrowed', 'interest'),
    };
  }

  /**
   * The result is keyed by market symbol, not by currency: each value is a balance of its own,
   * holding the base and quote asset of that market.
   */
  private isolatedBalances(response: any): Balance {
    const balances: Dict = { info: response, timestamp: undefined, datetime: undefined };
    for (const raw of this.safeRecords(this.recordOf(response), 'assets')) {
      // Asks for the spot market, because an id such as BTCUSDT can also name a perpetual
      // contract.
      const { symbol } = this.marketOf(raw, undefined, 'spot');
      const sides = [raw.baseAsset, raw.quoteAsset];
      if (symbol) balances[symbol] = this.balanceOf(raw, sides, (asset) => this.parseBalanceHelper(asset));
    }
    return balances as Balance;
  }

  /** One answer tells the wallets of all three kinds, and an empty text where there is no profit. */
  private portfolioEntry(raw: Dict, type: Str): Dict {
    const field = (key: string) => this.safeString(raw, key);
    // Zero replaces a missing or empty profit, so the additions below have a number to work with.
    const umUnrealizedPNL = this.safeText(raw, 'umUnrealizedPNL') ?? '0';
    const cmUnrealizedPNL = this.safeText(raw, 'cmUnrealizedPNL') ?? '0';
    if (type === 'linear') return this.walletWithProfit(field('umWalletBalance'), umUnrealizedPNL);
    if (type === 'inverse') return this.walletWithProfit(field('cmWalletBalance'), cmUnrealizedPNL);
    const debt = this.sumOf(raw, 'crossMarginBorrowed', 'crossMarginInterest');
    // Without a side or margin, the whole account is told: wallet 100 with profits 5 and -2 gives
    // a total of 103.
    if (type !== 'margin') {
      const profits = Precise.stringAdd(umUnrealizedPNL, cmUnrealizedPNL);
      return { total: Precise.stringAdd(field('totalWalletBalance'), profits), debt };
    }
    return {
      free: field('crossMarginFree'),
      used: field('crossMarginLocked'),
      total: field('crossMarginAsset'),
      debt,
    };
  }

  /** A profit is not free until its position is closed; a loss is gone already. */
  private walletWithProfit(wallet: Str, profit: string): Dict {
    // With a wallet of 100, a profit of 20 gives total 120 but free 100; a loss of 20 gives 80 for
    // both.
    const total = Precise.stringAdd(wallet, profit);
    return { free: Precise.stringMin(wallet, total), total };
  }

  /**
   * The common last step of the parsers. The caller supplies entryOf to read one record; the
   * currency always comes from its "asset" field, and info keeps the raw answer.
   */
  private balanceOf(
    info: unknown,
    assets: unknown,
    entryOf: (raw: Dict) => Dict,
    timestamp?: number,
  ): Balance {
    const balance = { info, timestamp };
    for (const raw of this.recordsOf(assets)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), entryOf(raw));
    }
    return this.safeBalance(balance);
  }

  /** Absent when one of the fields is. */
  private sumOf(raw: Dict, ...keys: string[]): Str {
    // Adds as decimal text from "0", so 0.1 and 0.2 make 0.3 exactly.
    return keys.reduce<Str>((sum, key) => Precise.stringAdd(sum, this.safeString(raw, key)), '0');
  }
}
