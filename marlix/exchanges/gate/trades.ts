/*
 * Fetches public trades, the account's own trades, funding rates and funding payments, and turns
 * the raw records into common ones. The fetch methods resolve the market, add a time range where
 * one applies, and call either a route chosen by market type or a fixed endpoint for perpetual
 * contracts. Some can hand over to a pagination helper, which is given the name of the method and
 * the remaining parameters. Own spot trades may take several requests, so that a caller who moves
 * forward in time gets the oldest ones first.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import type { Routes } from './core.ts';
import { GateMarketData } from './marketData.ts';

const publicTrades: Routes = {
  spot: 'publicSpotGetTrades',
  swap: 'publicFuturesGetSettleTrades',
  future: 'publicDeliveryGetSettleTrades',
  option: 'publicOptionsGetTrades',
};

const ownTrades: Routes = {
  spot: 'privateSpotGetMyTrades',
  swap: 'privateFuturesGetSettleMyTradesTimerange',
  future: 'privateDeliveryGetSettleMyTrades',
  option: 'privateOptionsGetMyTrades',
};

/**
 * Funding payments are read from the account book, and only these two types have one here.
 */
const accountBooks: Routes = {
  swap: 'privateFuturesGetSettleAccountBook',
  future: 'privateDeliveryGetSettleAccountBook',
};

/** In seconds. */
const WEEK = 7 * 24 * 60 * 60;

/** Trades, and what perpetual contracts pay for funding. */
export class GateTrades extends GateMarketData {
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginate, query] = this.handleOptionAndParams(params, 'fetchTrades', 'paginate');
    // The helper gets query and not params, which may still hold the paginate flag that led here.
    if (paginate) return this.fetchPaginatedCallDynamic('fetchTrades', symbol, since, limit, query);
    const market = this.market(symbol);
    const [base] = this.prepareRequest(market);
    const [range, rest] = this.prepareRange(since, limit, query);
    const response = await this.callRoute(
      publicTrades,
      market.type,
      { ...base, ...range, ...rest },
      'fetchTrades() not support this market type.',
    );
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndAccount();
    const [paginate, others] = this.handleOptionAndParams(params, 'fetchMyTrades', 'paginate');
    const market = this.marketOrNull(symbol);
    const [product, ofProduct] = this.handleProductAndParams('fetchMyTrades', market, others);
    const isSpot = product === 'spot';
    if (paginate) {
      // The pages start from others, not ofProduct, so what the caller said about the product is
      // still there when it is resolved again for them.
      const query = isSpot ? this.upToNow(others) : others;
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, query);
    }
    const [range, ofRange] = this.prepareRange(since, limit, ofProduct, isSpot);
    let [base, rest] = this.prepareRequest(market, product, ofRange);
    // For spot the margin mode decides which account is asked, and rest is replaced by what
    // getMarginMode leaves over.
    if (isSpot) [base.account, rest] = this.getMarginMode(false, rest);
    if (product === 'option') {
      if (market) base.underlying = this.underlyingOf(market);
      rest = this.omit(rest, 'order_id');
    }
    const refusal = 'fetchMyTrades() not support this market type.';
    // Repeats the same request with another end. The to given here overrides the one in range and
    // must come after it, while rest still wins over both.
    const ask = (to: Int): Promise<Dict[]> =>
      this.callRoute(ownTrades, product, { ...base, ...range, to, ...rest }, refusal);
    const trades = await ask(range.to);
    // Of more than a page the newest come. Who goes on from the last one needs the oldest: those of the first week with any.
    const isCut = isSpot && this.valueIsDefined(since) && trades.length >= limit! && rest.page === undefined;
    const isPart = this.isPartOfHistory(params);
    // An undefined end switches the search below off, since no number compares as less than
    // undefined. That is the case when the first answer already suffices or isPartOfHistory holds
    // for the params.
    const end = isCut && !isPart ? range.to : undefined;
    let oldest: Dict[] = [];
    // The start stays at range.from and only the end moves, a week at a time. With a range of 20
    // days it asks for the first 7 days, then, if those are empty, for the first 14; 21 is past
    // the end, so it stops and the trades of the first request are used.
    for (let to = range.from + WEEK; oldest.length === 0 && to < end; to += WEEK) oldest = await ask(to);
    const found = oldest.length > 0 ? oldest : trades;
    return this.parseTrades(found, market, this.startOfCaller(params, since), limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const marketId = this.safeString2(raw, 'currency_pair', 'contract');
    // An id can belong to a spot pair and to a contract, so the key that the record uses decides
    // which kind of market is looked up.
    const tradeMarket = this.safeMarket(marketId, market, '_', 'contract' in raw ? 'contract' : 'spot');
    // '1700000000123.456' becomes '1700000000123456', and '1700000000.123' becomes
    // '1700000000123'; the first 13 digits of both are 1700000000123. Working on the string keeps
    // the digits exact.
    const milliseconds = Precise.stringMul(this.safeString(raw, 'create_time_ms'), '1000');
    const timestamp =
      milliseconds === undefined
        ? this.safeTimestamp2(raw, 'time', 'create_time')
        : // Milliseconds or, in spite of the name, seconds: either begins with the same 13 digits.
          Number(milliseconds.slice(0, 13));
    // Contracts are sold in negative sizes.
    const amount = this.safeString2(raw, 'amount', 'size');
    // A record that names no side gets it from the sign: a size of '-3' is a sell of 3, '3' a buy
    // of 3.
    const trade = this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'trade_id'),
        order: this.safeString2(raw, 'order_id', 'order'),
        timestamp,
        symbol: tradeMarket.symbol,
        side: this.safeString2(raw, 'side', 'type', Precise.stringLt(amount, '0') ? 'sell' : 'buy'),
        takerOrMaker: this.safeString(raw, 'role'),
        price: this.safeString(raw, 'price'),
        amount: Precise.stringAbs(amount),
        fees: this.parseTradeFees(raw, tradeMarket),
        info: raw,
      },
      tradeMarket,
    );
    // Contract trades get their cost from withKnownCost, unless the caller passed a spot market.
    return 'contract' in raw && !market?.spot ? this.withKnownCost(trade) : trade;
  }

  /**
   * One trade can be charged in up to three currencies. The plain fee is in the settle currency if
   * the record names none, and it is kept even at zero, while zero GT and point fees are left out.
   * A fee of '0.1' with gt_fee '0' and point_fee '0' therefore gives one entry.
   */
  private parseTradeFees(raw: Dict, market: Market): Dict[] {
    const feeCurrency = this.safeString(raw, 'fee_currency');
    const fees = [
      {
        cost: this.safeString(raw, 'fee'),
        currency: feeCurrency === undefined ? market.settle : this.safeCurrencyCode(feeCurrency),
      },
      { cost: this.omitZero(this.safeString(raw, 'gt_fee')), currency: 'GT' },
      { cost: this.omitZero(this.safeString(raw, 'point_fee')), currency: 'GATEPOINT' },
    ];
    return fees.filter(({ cost }) => cost !== undefined);
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const [request] = this.prepareRequest(this.swapMarket('fetchFundingRate', symbol));
    return this.parseFundingRate(
      await this.publicFuturesGetSettleContractsContract({ ...request, ...params }),
    );
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols serve here only to find a market for the request. The answer is a list of
    // contracts, and parseFundingRates is given the symbols to choose from it.
    const [request, rest] = this.prepareListRequest('swap', params, this.getMarketFromSymbols(symbols));
    const response = await this.fetchPerpetuals({ ...request, ...rest });
    return this.parseFundingRates(response, this.marketSymbols(symbols));
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The interval arrives in seconds: '28800' becomes '28800000' milliseconds before
    // parseFundingInterval names it.
    const interval = Precise.stringMul(this.safeString(raw, 'funding_interval'), '1000');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'name'), market, '_', 'swap'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      indexPrice: this.safeNumber(raw, 'index_price'),
      interestRate: this.safeNumber(raw, 'interest_rate'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      fundingTimestamp: this.safeTimestamp(raw, 'funding_next_apply'),
      nextFundingRate: this.safeNumber(raw, 'funding_rate_indicative'),
      interval: this.parseFundingInterval(interval),
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    const [paginate, query] = this.handleOptionAndParams(params, 'fetchFundingRateHistory', 'paginate');
    if (paginate) {
      // The '8h' is the spacing assumed between two entries, from which the helper can work out
      // its pages in advance.
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        query,
      );
    }
    const market = this.swapMarket('fetchFundingRateHistory', symbol);
    const [base] = this.prepareRequest(market);
    const [range, rest] = this.prepareRange(since, limit, query);
    const response = await this.publicFuturesGetSettleFundingRate({ ...base, ...range, ...rest });
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  /**
   * Needs a market, because the symbol is taken from it and not from the record.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: market!.symbol,
      fundingRate: this.safeNumber(raw, 'r'),
      timestamp: this.safeTimestamp(raw, 't'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, ofType] = this.handleProductAndParams('fetchFundingHistory', market, params);
    const [base, query] = this.prepareRequest(market, type, ofType);
    const [range, rest] = this.prepareRange(since, limit, query);
    // The 'fund' entry limits the account book to funding payments. It is a request field,
    // separate from the local type, which picks the route.
    const response = await this.callRoute(
      accountBooks,
      type,
      { ...base, type: 'fund', ...range, ...rest },
      'fetchFundingHistory() only support swap & future market type',
    );
    return this.parseFundingHistories(response, market?.symbol, since, limit);
  }

  /**
   * The payments are sorted by time before since and limit are applied, so the cut does not depend
   * on the order of the response. No market is passed on, so each payment finds its symbol from
   * its own record.
   */
  parseFundingHistories(response: Dict[], symbol?: Str, since?: Int, limit?: Int): FundingHistoryEntry[] {
    const payments = this.parseEach(response, (raw) => this.parseFundingHistory(raw));
    return this.filterBySymbolSinceLimit(this.sortBy(payments, 'timestamp'), symbol, since, limit);
  }

  parseFundingHistory(raw: Dict, market?: Market): FundingHistoryEntry {
    // The text may name it before a number: "ETH_USD:6086261".
    const contract = this.safeText(raw, 'contract') ?? this.safeString(raw, 'text')?.split(':')[0];
    // The settle currency of this market becomes the code of the payment, so a contract that
    // resolves wrongly would also report the wrong currency.
    const { symbol, settle } = this.safeMarket(contract, market, '_', 'swap');
    return this.withDatetimes({
      info: raw,
      symbol,
      code: settle,
      timestamp: this.safeTimestamp(raw, 'time'),
      amount: this.safeNumber(raw, 'change'),
    });
  }
}
