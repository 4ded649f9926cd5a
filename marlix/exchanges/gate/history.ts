/*
 * Reads what has happened to an account or a market: ledger entries, open interest, settlements
 * and liquidations, besides the greeks and details of options. A fetch method typically resolves
 * the market or account type, builds its request with helpers inherited from the parent classes,
 * and hands the answer to a parser that is overridden here. Where the endpoint depends on the
 * type, a table at the top names the API method and callRoute gets a refusal text for types that
 * it lacks. Parameters of the caller are generally spread last into a request, so they win over
 * derived values. Nothing is stored on the instance by the methods here.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  Greeks,
  Int,
  LedgerEntry,
  Liquidation,
  Market,
  OpenInterest,
  Option,
  Settlement,
  Str,
} from '../../base/records.ts';
import type { Routes } from './core.ts';
import { GateFunds } from './funds.ts';

/**
 * Looked up by the account type that fetchLedger resolves, not by the type of a market, which is
 * why margin has an entry of its own beside spot.
 */
const accountBooks: Routes = {
  spot: 'privateSpotGetAccountBook',
  margin: 'privateMarginGetAccountBook',
  swap: 'privateFuturesGetSettleAccountBook',
  future: 'privateDeliveryGetSettleAccountBook',
  option: 'privateOptionsGetAccountBook',
};

/**
 * For options, the closing of positions stands in for liquidations. Spot and margin have no entry,
 * so fetchMyLiquidations has a refusal ready for them.
 */
const ownLiquidations: Routes = {
  swap: 'privateFuturesGetSettleLiquidates',
  future: 'privateDeliveryGetSettleLiquidates',
  option: 'privateOptionsGetPositionClose',
};

/**
 * Many raw types fold into one unified type, and the direction gets lost: margin_in and margin_out
 * both become a transfer. In from out is told by the sign of the change in parseLedgerEntry, not
 * by this table.
 */
const ledgerTypes: { [type: string]: string } = {
  deposit: 'deposit',
  withdraw: 'withdrawal',
  sub_account_transfer: 'transfer',
  margin_in: 'transfer',
  margin_out: 'transfer',
  margin_funding_in: 'transfer',
  margin_funding_out: 'transfer',
  cross_margin_in: 'transfer',
  cross_margin_out: 'transfer',
  copy_trading_in: 'transfer',
  copy_trading_out: 'transfer',
  quant_in: 'transfer',
  quant_out: 'transfer',
  futures_in: 'transfer',
  futures_out: 'transfer',
  delivery_in: 'transfer',
  delivery_out: 'transfer',
  new_order: 'trade',
  order_fill: 'trade',
  flash_swap_buy: 'trade',
  flash_swap_sell: 'trade',
  prem: 'trade',
  pnl: 'trade',
  referral_fee: 'rebate',
  point_refr: 'rebate',
  refr: 'rebate',
  order_fee: 'fee',
  point_fee: 'fee',
  fund: 'fee',
  fee: 'fee',
  interest: 'interest',
  profit: 'interest',
  lend: 'loan',
  redeem: 'loan',
  unknown: 'unknown',
  set: 'settlement',
  point_dnw: 'deposit/withdraw',
  dnw: 'deposit/withdraw',
};

/** The longest range of public liquidations, in seconds. */
const LONGEST_LIQUIDATIONS = 3600;

/** A long position is closed by a sale. */
const liquidationSides = { long: 'sell', short: 'buy' };

/** Ledger, open interest, settlements and liquidations; and what options bring along. */
export class GateHistory extends GateFunds {
  /**
   * Spot and margin share one book for many currencies, which a currency id narrows down.
   * Contracts have a book for each settlement currency instead, so there the code selects the
   * account through settle and is not sent as a currency.
   */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginate, query] = this.handleOptionAndParams(params, 'fetchLedger', 'paginate');
    const [type, ofType] = this.handleMarketTypeAndParams('fetchLedger', undefined, query);
    const isOfManyCurrencies = type === 'spot' || type === 'margin';
    if (paginate) {
      // The pages are given query and not ofType, so that a type named by the caller is still
      // there when each page resolves it again.
      const pages = isOfManyCurrencies ? this.upToNow(query) : query;
      return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, pages);
    }
    // A settle among the parameters takes precedence. Only when it is missing or empty is one
    // derived from the code, and that derivation may throw.
    const settle = ofType.settle || this.settlementOf(type, code);
    const [base, ofSettle] = this.prepareListRequest(type, { ...ofType, settle });
    const [range, rest] = this.prepareRange(since, limit, ofSettle, isOfManyCurrencies);
    const currency = code && isOfManyCurrencies ? this.currency(code) : undefined;
    // The order of the spreads matters: the rest of the parameters comes last and can replace the
    // currency or the range.
    const request = { ...base, currency: currency?.id, ...range, ...rest };
    const refusal = `fetchLedger() does not support ${type} accounts`;
    const response = await this.callRoute(accountBooks, type, request, refusal);
    // The entries of contracts do not name the currency of their account.
    const accountCurrency = base.settle ? this.safeCurrency(base.settle) : currency;
    return this.parseLedger(response, accountCurrency, since, limit);
  }

  /** Contracts have an account for each currency that settles them. */
  private settlementOf(type: Str, code: Str): Str {
    // Undefined means that the code decides nothing, and the choice of account is left to
    // prepareListRequest. This holds for a missing code and for types other than swap and future.
    if (!code || (type !== 'swap' && type !== 'future')) return undefined;
    const known = this.getSettlementCurrencies(type, 'fetchMarkets');
    // Settlement ids are compared in lower case: the id USDT becomes usdt and is then looked for
    // among the known ones.
    const settle = this.currencyId(code).toLowerCase();
    if (known.includes(settle)) return settle;
    // Without this error a code that settles nothing would go on as if none had been given, and
    // the entries of some other account could come back.
    throw new NotSupported(
      `${this.id} fetchLedger() knows no ${type} account in ${code}, only in ${known.join(', ')}`,
    );
  }

  /**
   * The exchange gives a signed change and the balance after it; the rest is worked out. A change
   * of -3 with a balance of 7 gives direction out, amount 3 and before 7 - (-3) = 10. A change of
   * zero counts as in. The arithmetic is done on strings, which avoids the rounding of floats.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const change = this.safeString(raw, 'change');
    const balance = this.safeString(raw, 'balance');
    const entryCurrency = this.safeCurrency(this.safeString(raw, 'currency'), currency);
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'id'),
        direction: Precise.stringLt(change, '0') ? 'out' : 'in',
        type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
        amount: Precise.stringAbs(change),
        timestamp: this.parseTime(this.safeString(raw, 'time')),
        before: Precise.stringSub(balance, change),
        after: balance,
      },
      entryCurrency,
    );
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  /**
   * When paginating, the work is split into calls of up to 100 records each, and the check for a
   * swap market is left to those calls. A single call goes straight to the statistics of the
   * contract, which hold open interest among other things.
   */
  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '5m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const method = 'fetchOpenInterestHistory';
    const [paginate, query] = this.handleOptionAndParams(params, method, 'paginate');
    if (paginate) {
      return this.fetchPaginatedCallDeterministic(method, symbol, since, limit, timeframe, query, 100);
    }
    const market = this.market(symbol);
    if (!market.swap) throw new BadRequest(`${this.id} fetchOpenInterest() supports swap markets only`);
    const [base] = this.prepareRequest(market);
    // The exchange counts from in seconds while since is in milliseconds. The same since goes to
    // the parser in milliseconds, so the two must not be mixed up.
    const request = { ...base, interval: this.intervalOf(timeframe), limit, from: this.toSeconds(since) };
    const response = await this.publicFuturesGetSettleContractStats({ ...request, ...query });
    return this.parseOpenInterestsHistory(response, market, since, limit);
  }

  /**
   * Amount and value are two separate fields of the exchange and are passed on as strings; neither
   * is computed from the other.
   */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    return this.safeOpenInterest(
      {
        openInterestAmount: this.safeString(raw, 'open_interest'),
        openInterestValue: this.safeString(raw, 'open_interest_usd'),
        timestamp: this.safeTimestamp(raw, 'time'),
        info: raw,
      },
      market,
    );
  }

  /**
   * Public settlements are requested by the pair beneath the option, so the symbol only serves to
   * find that pair. The request itself does not narrow the answer down to one contract.
   */
  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchSettlementHistory', symbol);
    const [type, query] = this.handleProductAndParams('fetchSettlementHistory', market, params);
    if (type !== 'option') {
      throw new NotSupported(`${this.id} fetchSettlementHistory() supports option markets only`);
    }
    const [range, rest] = this.prepareRange(since, limit, query);
    const request = { underlying: this.underlyingOf(market), ...range, ...rest };
    return this.parseSettlements(await this.publicOptionsGetSettlements(request), market, since, limit);
  }

  /**
   * Two endpoints with different needs meet here. Dated contracts work without a symbol, and since
   * is not sent for them but left to parseSettlements. Options need an underlying, either from the
   * symbol or from the parameters.
   */
  override async fetchMySettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, ofType] = this.handleProductAndParams('fetchMySettlementHistory', market, params);
    if (type !== 'option' && type !== 'future') {
      throw new NotSupported(`${this.id} fetchMySettlementHistory() supports option and future markets only`);
    }
    const [base, query] = this.prepareRequest(market, type, ofType);
    let response: Dict | Dict[];
    if (type === 'future') {
      response = await this.privateDeliveryGetSettleSettlements({ ...base, limit, ...query });
    } else {
      const [range, rest] = this.prepareRange(since, limit, query);
      const request = { underlying: market && this.underlyingOf(market), ...base, ...range, ...rest };
      // Checked only after the merge, so that an underlying from the parameters counts as much as
      // one derived from the symbol.
      if (request.underlying === undefined) {
        throw new ArgumentsRequired(
          `${this.id} fetchMySettlementHistory() requires a symbol argument or an underlying parameter in params`,
        );
      }
      response = await this.privateOptionsGetMySettlements(request);
    }
    // The answer may be a bare list or an object that holds the list under result. If neither is
    // there, an empty list is parsed instead of failing.
    const list = Array.isArray(response) ? response : this.safeList(response.result, 'list', []);
    return this.parseSettlements(list, market, since, limit);
  }

  /**
   * Shared by the public and the private settlements. Only the fields common to the unified
   * structure are picked; whatever else a record holds, it can be found in info.
   */
  override parseSettlement(raw: Dict, market?: Market): Settlement {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'contract'), market),
      price: this.safeNumber(raw, 'settle_price'),
      timestamp: this.safeTimestamp(raw, 'time'),
    });
  }

  override async fetchLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.swap) throw new NotSupported(`${this.id} fetchLiquidations() supports swap markets only`);
    const [base] = this.prepareRequest(market);
    const [range, rest] = this.prepareRange(since, limit, params);
    // Only a known start lets the range be cut. A from of 10000 without an end gives a to of
    // 13600; an end of 11000 is nearer and stays. Without a start, the range is sent as
    // prepareRange made it.
    if (range.from !== undefined)
      range.to = Math.min(range.to ?? Infinity, range.from + LONGEST_LIQUIDATIONS);
    const response = await this.publicFuturesGetSettleLiqOrders({ ...base, ...range, ...rest });
    return this.parseLiquidations(response, market, since, limit);
  }

  override async fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyLiquidations', symbol);
    const [request] = this.prepareRequest(market);
    // Only swaps are asked for by time range. For dated contracts just the limit is sent.
    const [range, query] = market.swap ? this.prepareRange(since, limit, params) : [{ limit }, params];
    // The terms of options replace the range altogether, so neither since nor limit reaches the
    // exchange; both are applied by parseLiquidations afterwards.
    const terms = market.option ? { underlying: this.underlyingOf(market) } : range;
    const refusal = `fetchMyLiquidations() does not support ${market.type} orders`;
    const response = await this.callRoute(
      ownLiquidations,
      market.type,
      { ...request, ...terms, ...query },
      refusal,
    );
    return this.parseLiquidations(response, market, since, limit);
  }

  /**
   * One parser serves public liquidations, own ones and the closed positions of options, which
   * name size, price and side differently. Hence the pairs of alternative keys, of which the first
   * one present counts.
   */
  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    // The market is looked up as a contract, because a spot pair can have the same id.
    const own = this.safeMarket(this.safeString(raw, 'contract'), market, '_', 'contract');
    const size = this.safeString2(raw, 'size', 'settle_size');
    // What is left unfilled does not count as liquidated: a size of 10 with 4 left gives 6
    // contracts. A missing left is taken as 0, and the sign is dropped since the side tells the
    // direction.
    const contracts = Precise.stringAbs(Precise.stringSub(size, this.safeString(raw, 'left', '0')));
    const price = this.safeString2(raw, 'liq_price', 'fill_price');
    // Used only if the record names no side of long or short. A size above zero is a long position
    // and gives sell, one below zero gives buy, and zero leaves the side undefined.
    const sideOfSize = Precise.stringGt(size, '0') ? 'sell' : Precise.stringLt(size, '0') ? 'buy' : undefined;
    // For contracts that are not inverse, the base value is contracts times contract size: 6
    // contracts of 0.0001 make 0.0006. The quote value is the profit or loss without its sign.
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      contracts,
      price,
      side: this.safeString(liquidationSides, this.safeStringLower(raw, 'side', '')) ?? sideOfSize,
      // That of an inverse contract follows from the price.
      baseValue: own.inverse
        ? undefined
        : Precise.stringMul(contracts, this.numberToString(own.contractSize)),
      quoteValue: Precise.stringAbs(this.safeString(raw, 'pnl')),
      timestamp: this.safeTimestamp(raw, 'time'),
    };
    return this.safeLiquidation(liquidation, own);
  }

  /** The pairs that options are written on. */
  override async fetchUnderlyingAssets(params: Dict = {}) {
    // Spot is let through as well as option, and in both cases the underlyings of options are
    // returned. No markets are loaded, as the names come straight from the exchange.
    const [type, rest] = this.handleMarketTypeAndParams('fetchUnderlyingAssets', undefined, params);
    if (type !== 'option' && type !== 'spot') {
      throw new NotSupported(`${this.id} fetchUnderlyingAssets() supports option markets only`);
    }
    return this.fetchOptionUnderlyings(rest);
  }

  /**
   * The tickers of all options on the same pair are requested, and the wanted one is picked by its
   * id. If none bears that id, the result is undefined and no error is raised.
   */
  override async fetchGreeks(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { underlying: this.underlyingOf(market), ...params };
    const tickers = this.recordsOf(await this.publicOptionsGetTickers(request));
    const ticker = tickers.find(({ name }) => name === market.id);
    return (ticker && this.parseGreeks(ticker, market)) as Greeks;
  }

  /**
   * All figures but one come from the ticker. The underlying price is read from the info of the
   * market, so it is as old as the loaded markets and may lag behind the mark price beside it.
   */
  override parseGreeks(raw: Dict, market?: Market): Greeks {
    const optionMarket = this.safeMarket(this.safeString(raw, 'name'), market);
    return {
      info: raw,
      symbol: optionMarket.symbol,
      delta: this.safeNumber(raw, 'delta'),
      gamma: this.safeNumber(raw, 'gamma'),
      theta: this.safeNumber(raw, 'theta'),
      vega: this.safeNumber(raw, 'vega'),
      bidSize: this.safeNumber(raw, 'bid1_size'),
      askSize: this.safeNumber(raw, 'ask1_size'),
      bidImpliedVolatility: this.safeNumber(raw, 'bid_iv'),
      askImpliedVolatility: this.safeNumber(raw, 'ask_iv'),
      markImpliedVolatility: this.safeNumber(raw, 'mark_iv'),
      bidPrice: this.safeNumber(raw, 'bid1_price'),
      askPrice: this.safeNumber(raw, 'ask1_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      lastPrice: this.safeNumber(raw, 'last_price'),
      // Tickers do not tell it.
      underlyingPrice: this.safeNumber(optionMarket.info, 'underlying_price'),
    };
  }

  override async fetchOption(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicOptionsGetContractsContract({ contract: market.id, ...params });
    return this.parseOption(response, undefined, market);
  }

  /**
   * The chain is always sought against USDT unless the parameters name another underlying: the
   * code BTC asks for BTC_USDT. The last argument of parseOptionChain is the key under which a
   * contract carries its id.
   */
  override async fetchOptionChain(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const request = { underlying: `${this.currency(code).code}_USDT`, ...params };
    return this.parseOptionChain(await this.publicOptionsGetContracts(request), undefined, 'name');
  }

  /**
   * Prices that the record does not hold stay undefined. For a single option the market is passed
   * along; in a chain the name of each contract has to identify it.
   */
  override parseOption(raw: Dict, currency?: Currency, market?: Market): Option {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'name'), market),
      timestamp: this.safeTimestamp(raw, 'create_time'),
      bidPrice: this.safeNumber(raw, 'bid1_price'),
      askPrice: this.safeNumber(raw, 'ask1_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      lastPrice: this.safeNumber(raw, 'last_price'),
      underlyingPrice: this.safeNumber(raw, 'underlying_price'),
    });
  }
}
