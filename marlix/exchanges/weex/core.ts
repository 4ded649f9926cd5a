/*
 * Describes the exchange to the base class and supplies what every request and answer passes
 * through. A call goes through sign(), which picks the host by group and signs the private groups;
 * checkResponse() then judges the answer as a whole. Answers with several entries can fail in
 * part, which checkEntry() finds entry by entry. Spot and contracts have separate hosts and may
 * use the same market id, so lookups here take the market type into account.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeNotAvailable, InvalidOrder } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int, Market, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { fees, listRules, options, timeframes } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface WeexApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which gives the endpoint calls their types. The
 * class body is empty, so the calls themselves must come from Exchange at run time.
 */
export class WeexApi extends Exchange {}

/**
 * The four groups under `urls.api` map to these two hosts: public and private to spot, contract
 * and contractPrivate to contracts.
 */
const spotHost = 'https://api-spot.weex.com';
const contractHost = 'https://api-contract.weex.com';

/** First link: description, signing, errors, and which of two markets with one id is meant. */
export class WeexCore extends WeexApi {
  override describe(): Dict {
    // Merges into the base description, so just what differs or is added needs to stand here.
    return this.deepExtend(super.describe(), {
      id: 'weex',
      name: 'Weex',
      countries: ['SG'],
      version: 'v3',
      rateLimit: 20,
      // What tells of the market weighs on the address, orders on the account.
      rateLimits: [{ of: /\/market\//, apart: true }],
      pro: true,
      orderRules: {
        types: 'any',
        cancelsTriggersApart: true,
        idParameters: { cancelOrder: ['clientOrderId'], cancelOrders: ['clientOrderIds'] },
      },
      listRules,
      has: {
        ...supports(`
          spot swap addMargin cancelAllOrders cancelOrder cancelOrders cancelOrdersWithClientOrderId
          cancelOrderWithClientOrderId closeAllPositions closePosition createLimitBuyOrder createLimitOrder
          createLimitSellOrder createMarketBuyOrder createMarketOrder createMarketSellOrder createOrder
          createOrderWithTakeProfitAndStopLoss createReduceOnlyOrder createStopLossOrder
          createTakeProfitOrder fetchBalance fetchBidsAsks fetchCanceledAndClosedOrders fetchCanceledOrders
          fetchClosedOrders fetchCurrencies fetchFundingRate fetchFundingRateHistory fetchFundingRates
          fetchIndexOHLCV fetchLedger fetchLeverage fetchLeverages fetchMarginMode fetchMarginModes
          fetchMarkets fetchMarkOHLCV fetchMyTrades fetchOHLCV fetchOpenInterest fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrders fetchOrderTrades fetchOrderWithClientOrderId fetchPosition
          fetchPositionMode fetchPositions fetchPositionsForSymbol fetchStatus fetchTicker fetchTickers
          fetchTime fetchTrades fetchTradingFee fetchTransfers reduceMargin setLeverage setMarginMode
          setPositionMode`),
        ...lacks(`
          margin future option borrowCrossMargin borrowIsolatedMargin borrowMargin createDepositAddress
          createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrderWithCost createOrders
          createPostOnlyOrder createStopLimitOrder createTrailingAmountOrder createTrailingPercentOrder
          createTriggerOrder deposit editOrder editOrders editOrderWithClientOrderId fetchAccounts
          fetchADLRank fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories fetchBorrowRateHistory
          fetchBorrowRates fetchBorrowRatesPerSymbol fetchClosedOrder fetchConvertCurrencies
          fetchConvertQuote fetchConvertTrade fetchConvertTradeHistory fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDeposit fetchDepositAddress fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchDeposits fetchDepositsWithdrawals fetchDepositWithdrawFee
          fetchDepositWithdrawFees fetchFundingHistory fetchFundingInterval fetchFundingIntervals
          fetchGreeks fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchIsolatedPositions
          fetchL2OrderBook fetchL3OrderBook fetchLastPrices fetchLedgerEntry fetchLeverageTiers
          fetchLiquidations fetchLongShortRatio fetchLongShortRatioHistory fetchMarginAdjustmentHistory
          fetchMarketLeverageTiers fetchMarkPrices fetchMyLiquidations fetchMySettlementHistory
          fetchOpenInterestHistory fetchOpenInterests fetchOpenOrder fetchOption fetchOptionChain
          fetchOrderBooks fetchOrdersByStatus fetchPositionADLRank fetchPositionHistory
          fetchPositionsADLRank fetchPositionsHistory fetchPositionsRisk fetchPremiumIndexOHLCV
          fetchSettlementHistory fetchTradingFees fetchTradingLimits fetchTransactionFee
          fetchTransactionFees fetchTransactions fetchTransfer fetchUnderlyingAssets fetchVolatilityHistory
          fetchWithdrawAddresses fetchWithdrawal fetchWithdrawals fetchWithdrawalWhitelist repayCrossMargin
          repayIsolatedMargin sandbox setMargin signIn transfer withdraw`),
      },
      timeframes,
      urls: {
        api: { public: spotHost, private: spotHost, contract: contractHost, contractPrivate: contractHost },
        www: 'https://www.weex.com',
        doc: 'https://www.weex.com/api-doc',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      commonCurrencies: { XBT: 'XBT' },
      fees,
      options,
      features,
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override nonce(): number {
    // sign() sends this value as the timestamp and signs it, so it has to be in milliseconds.
    return this.exchangeMilliseconds();
  }

  /** The market that a record names, among the spot markets or among the swaps: never its twin of the other kind. */
  protected marketIn(type: string, raw: Dict): Market {
    const marketId = this.safeText(raw, 'symbol');
    // One id leads to a list of markets, as a spot market and a swap may share it. An unknown id
    // gives an empty list, and the search below then finds nothing.
    const sameId: Market[] = this.safeList(this.markets_by_id, marketId ?? '', []);
    // For 'swap' the right side is false, so the market whose `spot` is false is found; a type
    // other than 'spot' behaves the same.
    const market = sameId.find(({ spot }) => spot === (type === 'spot'));
    // When the wanted kind is not loaded, the result is a bare structure with the raw id as its
    // symbol, which is easier to notice than a market of the wrong kind.
    return market ?? this.safeMarketStructure({ symbol: marketId, marketId });
  }

  /** The parameters with the fields that narrow a history of one market or of all. */
  protected historyRequest(market: Market | undefined, since: Int, limit: Int, params: Dict): Dict {
    // The end of the range comes from the caller's `until` and goes out as `endTime`. Without a
    // market the symbol is undefined, which asks for all markets.
    const [request, query] = this.handleUntilOption(
      'endTime',
      { symbol: market?.id, startTime: since, limit },
      params,
    );
    // The caller's remaining parameters come last and so override the fields set here.
    return { ...request, ...query };
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // A batch has a body also when it cancels.
    const hasBody = method === 'POST' || path.includes('batch');
    // Parameters travel either in the body or in the query string. A GET or a single DELETE has
    // them in the address, which is signed below, so they are covered by the signature in both
    // cases.
    const address = hasBody ? `/${path}` : this.withQuery(`/${path}`, params);
    // The host is added to the URL alone; the signature covers the path and the query without it.
    const url = this.urls.api[group] + address;
    // The two open groups return before the credentials are checked, so market data can be read
    // without keys.
    if (group === 'public' || group === 'contract')
      return { url, method, headers: { 'User-Agent': 'marlix' } };

    this.checkRequiredCredentials();
    // Read once, because the signature and the header must carry the same number.
    const timestamp = String(this.nonce());
    // Serialized once as well: the signature covers this exact string, and the same string is
    // sent.
    const body = hasBody ? this.json(params) : undefined;
    // The signed text joins its parts without separators. A GET at time 1000 for '/a' with symbol
    // X signs '1000GET/a?symbol=X', while a POST has the JSON body at the end instead of a query.
    const headers = {
      'ACCESS-KEY': this.apiKey,
      'ACCESS-SIGN': this.hmac(
        timestamp + method + address + (body ?? ''),
        this.secret!,
        this.sha256,
        'base64',
      ),
      'ACCESS-PASSPHRASE': this.password,
      'ACCESS-TIMESTAMP': timestamp,
      ...(method !== 'GET' && { 'Content-Type': 'application/json' }),
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    const text = this.safeString(response, 'msg');
    // An answer without `msg`, such as a bare list, counts as a success here; failures inside its
    // entries are left to checkEntry().
    if (text === undefined || text === 'success') return;
    // The code and the text are both tried as whole keys, and the text also for known parts.
    // `message` is what the raised error says.
    this.throwMatchedException(message, { broad: text, exact: [this.safeString(response, 'code'), text] });
  }

  /** Contracts give the reason of a refusal as `errorMessage`, spot gives it as `errorMsg`. */
  protected isRefused(entry: Dict): boolean {
    // `success` must be exactly false, so an entry that lacks the field is not refused for that
    // alone. An empty string or 0 in the error fields does not count as a refusal.
    return entry.success === false || Boolean(entry.errorCode || entry.errorMessage || entry.errorMsg);
  }

  /** Raises the error that stands inside one entry of an answer about orders or positions. */
  protected checkEntry(entry: Dict): void {
    // Entries that went through return quietly, so this can be called on each entry of a batch.
    if (!this.isRefused(entry)) return;
    const reason = this.safeString2(entry, 'errorMessage', 'errorMsg');
    this.handleOrderOrPositionError(this.safeString(entry, 'errorCode'), reason, entry);
  }

  handleOrderOrPositionError(errorCode: Str, errorMsg: Str, entry: Dict): void {
    // The reason and the code both serve as keys, for whole matches and for parts, since either
    // may be the one that the error tables know.
    const keys = [errorMsg, errorCode];
    // The class for a refusal that matches no table entry: InvalidOrder when the entry's status
    // comes out as 'rejected', otherwise ExchangeNotAvailable. Callers may retry on the latter, so
    // the choice affects what they do next.
    const Unnamed = this.statusOfRefusal(entry) === 'rejected' ? InvalidOrder : ExchangeNotAvailable;
    // The whole entry goes into the message as JSON, so that the order or position concerned can
    // be told from the error.
    this.throwMatchedException(`${this.id} ${this.json(entry)}`, { exact: keys, broad: keys }, Unnamed);
  }
}
