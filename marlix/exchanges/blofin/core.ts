/*
 * Describes BloFin to the base class, signs its requests and sorts out its errors; subclasses
 * build on this. `sign` leaves public requests plain and adds the login headers to private ones.
 * `handleErrors` reads the answer on two levels, the answer itself and the entries in its `data`,
 * and passes refusals to `raiseRefusal`, which looks them up in `errorCodes`. Two protected
 * helpers settle the margin mode and the lower time bound for methods further down the chain.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest, ExchangeNotAvailable } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { readsAfterOrders, type RateLimit } from '../../base/rateLimits.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { options } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BlofinApi extends Endpoints<typeof api> {}
/**
 * Empty on purpose: it merges with the interface above, which supplies the typed endpoint
 * operations. Both must keep the same name.
 */
export class BlofinApi extends Exchange {}

/** In five minutes, an address has 1,500 requests. What is read leaves some of them to all others. */
const rateLimits: RateLimit[] = [
  readsAfterOrders(/^POST .*trade\/|^GET private .*(trade|account|asset)\//),
  { of: /^POST .*trade\//, most: 30, per: 10_000, apart: true },
  { of: /^GET/, most: 240, per: 60_000 },
];

/** Any range may be asked for; pages go on behind a record. */
const byTime = { days: Infinity };
/**
 * `from` names the field of a record whose value is sent as `after` to get the next page.
 * `byId('tradeId')` thus continues behind the trade with that id.
 */
const byId = (from: string) => ({ cursor: 'after', from });

/** With a start, too, the exchange gives the newest records. */
const listRules = {
  fetchOpenOrders: { most: 100, picks: 'since until' },
  // Nobody tells by which of an order's times it is chosen.
  fetchClosedOrders: { most: 100, picks: 'since until', ...byTime, ofChanges: true, turns: byId('orderId') },
  fetchMyTrades: { most: 100, picks: 'since', ...byTime, turns: byId('tradeId') },
  fetchTrades: { most: 100, picks: 'since until' },
  fetchOHLCV: { most: 1440 },
  fetchFundingRateHistory: { most: 100, ...byTime },
  fetchLedger: { most: 100, picks: 'since', ...byTime },
  fetchDeposits: { most: 100, picks: 'since', ...byTime },
  fetchWithdrawals: { most: 100, picks: 'since', ...byTime },
  // Nobody tells by which of its times a position is chosen.
  fetchPositionsHistory: {
    most: 100,
    picks: 'symbols since',
    turns: { ...byId('historyId'), time: 'updateTime' },
  },
};

/** First link: description, signing and errors. */
export class BlofinCore extends BlofinApi {
  override describe(): Dict {
    // Values given here win over those of the base class, as they are merged last. The keys of
    // `timeframes` are the unified names; the exchange writes hours, days and weeks with a capital
    // letter, so "1h" is sent as "1H", and "1m" (minute) must not be confused with "1M" (month).
    return this.deepExtend(super.describe(), {
      id: 'blofin',
      name: 'BloFin',
      countries: ['US'],
      version: 'v1',
      rateLimit: 100,
      rateLimits,
      hostname: 'www.blofin.com',
      pro: true,
      orderRules: {
        positionParameters: ['positionSide', 'hedged'],
        types: 'any',
        idParameters: { cancelOrder: ['clientOrderId'], cancelOrders: ['clientOrderId', 'tpslId'] },
      },
      listRules,
      // Spot fills, whose instruments have such ids, too, are read without a market.
      contractName: /-/,
      pageCursor: { received: 'oldestId', sent: 'after' },
      has: {
        ...supports(`
          swap cancelOrder cancelOrders closePosition createOrder createOrders
          createOrderWithTakeProfitAndStopLoss createStopLossOrder createTakeProfitOrder createTriggerOrder
          fetchBalance fetchClosedOrders fetchDeposits fetchFundingRate fetchFundingRateHistory fetchLedger
          fetchLeverage fetchLeverages fetchMarginMode fetchMarkets fetchMarkPrice fetchMyTrades fetchOHLCV
          fetchOpenOrders fetchOrderBook fetchPosition fetchPositionADLRank fetchPositionMode fetchPositions
          fetchPositionsADLRank fetchPositionsHistory fetchTicker fetchTickers fetchTrades fetchWithdrawals
          setLeverage setMarginMode setPositionMode transfer`),
        ...lacks(`
          spot margin future option addMargin borrowMargin cancelAllOrders closeAllPositions
          createDepositAddress createMarketBuyOrderWithCost createMarketSellOrderWithCost createPostOnlyOrder
          createReduceOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder editOrder
          fetchAccounts fetchBorrowInterest fetchBorrowRateHistories fetchBorrowRateHistory fetchCanceledOrders
          fetchClosedOrder fetchCrossBorrowRate fetchCrossBorrowRates fetchCurrencies fetchDeposit
          fetchDepositAddress fetchDepositAddresses fetchDepositAddressesByNetwork fetchDepositsWithdrawals
          fetchDepositWithdrawFee fetchDepositWithdrawFees fetchFundingHistory fetchFundingRates fetchGreeks
          fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchL3OrderBook fetchLeverageTiers
          fetchMarginModes fetchMarketLeverageTiers fetchMarkOHLCV fetchMySettlementHistory fetchOpenInterest
          fetchOpenInterestHistory fetchOrderBooks fetchOrders fetchOrderTrades fetchPositionsForSymbol
          fetchPositionsRisk fetchPremiumIndexOHLCV fetchSettlementHistory fetchStatus fetchTime
          fetchTradingFee fetchTradingFees fetchTradingLimits fetchTransactionFee fetchTransactionFees
          fetchTransactions fetchTransfer fetchTransfers fetchUnderlyingAssets fetchVolatilityHistory
          fetchWithdrawal fetchWithdrawalWhitelist reduceMargin repayCrossMargin setMargin signIn withdraw`),
      },
      timeframes: {
        '1m': '1m',
        '3m': '3m',
        '5m': '5m',
        '15m': '15m',
        '30m': '30m',
        '1h': '1H',
        '2h': '2H',
        '4h': '4H',
        '6h': '6H',
        '8h': '8H',
        '12h': '12H',
        '1d': '1D',
        '3d': '3D',
        '1w': '1W',
        '1M': '1M',
      },
      urls: {
        api: { rest: 'https://openapi.blofin.com' },
        test: { rest: 'https://demo-trading-openapi.blofin.com' },
        www: 'https://www.blofin.com',
        doc: 'https://docs.blofin.com',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, password: true },
      fees: { swap: { taker: 0.0006, maker: 0.0002 } },
      options,
      features,
      exceptions: { exact: errorCodes },
      httpExceptions: { 429: ExchangeNotAvailable },
    });
  }

  override sign(path: string, group = 'public', method = 'GET', params: Params = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const host = this.implodeHostname(this.urls.api.rest);
    const endpoint = `/api/${this.version}/${filledPath}`;
    // Public requests end here, so they work without any credentials.
    if (group === 'public') return { url: host + this.withQuery(endpoint, fields), method };

    this.checkRequiredCredentials();
    const isGet = method === 'GET';
    // For GET, the query is part of the text that is signed; for other methods the fields go into
    // the body instead. The host is added only after signing.
    const address = isGet ? this.withQuery(endpoint, fields) : endpoint;
    // The body is turned into text once, and the same string is both signed and sent. Serialising
    // it a second time could change it and spoil the signature.
    const body = isGet || this.isEmpty(fields) ? undefined : this.json(fields);
    // The timestamp is the nonce as well, so no two requests may share it.
    const timestamp = String(this.nextNonce(this.milliseconds()));
    // The order of the parts is fixed by the exchange. A POST without fields to `/api/v1/x` at
    // 1700000000000 signs `/api/v1/xPOST17000000000001700000000000`: the timestamp stands there
    // twice, the second time as the nonce, and a missing body adds nothing.
    const payload = address + method + timestamp + timestamp + (body ?? '');
    return {
      url: host + address,
      method,
      body,
      headers: {
        'ACCESS-KEY': this.apiKey,
        'ACCESS-PASSPHRASE': this.password,
        'ACCESS-TIMESTAMP': timestamp,
        'ACCESS-NONCE': timestamp,
        'ACCESS-SIGN': this.stringToBase64(this.hmac(payload, this.secret!, this.sha256)),
        ...(!isGet && { 'Content-Type': 'application/json' }),
      },
    };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    responseHeaders: Dict,
    responseBody: string,
    response: any,
    requestHeaders?: Dict,
    requestBody?: any,
  ) {
    // Without a parsed answer there is no code to judge by.
    if (!response) return;
    const message = `${this.id} ${responseBody}`;
    // A batch is recognised by its request, whose body is a JSON array. A request without a body
    // becomes the text "undefined" and so does not count as one.
    const isBatch = String(requestBody).startsWith('[');
    // Raising would hide the entries that were carried out.
    const hasSuccess =
      isBatch && this.recordsOf(response.data).some((raw) => this.safeString(raw, 'code') === '0');
    const entry = this.recordOf(response.data);
    // The order matters: with the answer's code 1 the entry is tried first, so an entry with code
    // 102005 raises `InvalidOrder` rather than an error for the bare 1. If the entry is no
    // refusal, the answer itself is judged.
    if (!hasSuccess) {
      // This code only says that all has failed; the entry tells why.
      if (this.safeString(response, 'code') === '1') this.raiseRefusal(entry, message);
      this.raiseRefusal(response, message);
    }
    // Catches a single request whose answer reports success while its entry was refused. In a
    // batch, refused entries are left in the answer for the caller to read.
    if (!isBatch) this.raiseRefusal(entry, message);
  }

  /** Answers and their entries tell of a refusal alike. */
  protected isRefusal(raw: Dict): boolean {
    // A record without a code counts as accepted, so ordinary data does not raise an error.
    return (this.safeText(raw, 'code') ?? '0') !== '0';
  }

  protected raiseRefusal(entry: Dict, message: string): void {
    // Returns quietly for anything that is no refusal, so `handleErrors` can pass records in
    // without testing them first.
    if (!this.isRefusal(entry)) return;
    // Both are looked up, because the error table has whole messages among its keys as well as
    // codes.
    const exact = [this.safeString(entry, 'msg'), this.safeString(entry, 'code')];
    this.throwMatchedException(message, { exact });
  }

  /** The margin mode that is asked for, else "cross". */
  protected checkedMarginMode(methodName: string, params: Dict, optionsName = methodName): [string, Dict] {
    // `optionsName` lets a method use the options of another one, while the error below still
    // names the method that was called. The returned `query` no longer holds the margin mode.
    const [marginMode, query] = this.handleMarginModeAndParams(optionsName, params, 'cross');
    if (marginMode === 'cross' || marginMode === 'isolated') return [marginMode, query];
    throw new BadRequest(
      `${this.id} ${methodName}() requires a marginMode parameter that must be either cross or isolated`,
    );
  }

  /** `before` asks for records newer than a time, without that time itself. */
  protected justBefore(since?: number): number | undefined {
    // A `since` of 1000 becomes 999, so a record at exactly 1000 is included. 0 stays 0 instead of
    // turning negative, and undefined stays undefined, so no bound is set.
    return since === undefined ? undefined : Math.max(since - 1, 0);
  }
}
