/*
 * Describes the exchange, forms its requests, turns error answers into exceptions and settles
 * whose account a call means. describe lays the tables over the base description, and
 * setSandboxMode swaps the chain settings inside the options. Errors are looked for twice, by HTTP
 * status and by a code in the body. The helpers for address and subaccount return their value
 * together with the parameters minus the keys they own, so they can be called one after the other
 * and the rest sent on.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { CosmosExchange } from '../../base/chains/cosmos.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, InsufficientFunds, OrderNotFound } from '../../base/errors.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict, Int } from '../../base/records.ts';
import { capitalize } from '../../base/support/index.ts';
import { api, chains, errorCodes, features, listRules, options, timeframes } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface DydxApi extends Endpoints<typeof api> {}
/**
 * The interface above merges with this class because they share a name. That is how endpoint calls
 * such as indexerGetAddressesAddress type-check on `this` although the class body is empty.
 */
export class DydxApi extends CosmosExchange {}

/** They all mean the same, as parameters and as options. */
const spellings = ['subAccountId', 'subaccountId', 'subAccountNumber', 'subaccountNumber'];
/**
 * Eight keys: the four spellings, then the same four with a prefix, as "subaccountId" gives
 * "defaultSubaccountId". The plain names come first in the lookup.
 */
export const subaccountKeys = [...spellings, ...spellings.map((name) => `default${capitalize(name)}`)];

/**
 * Matches the address of one single order, "/orders/" followed by lower-case hex digits and
 * hyphens up to a query or the end. "/orders/0a1b-22" fits, while "/orders?limit=5" does not.
 */
const addressOfOrder = /\/orders\/[\da-f-]+(\?|$)/;

/** First link: description, requests, errors, and whose account a call means. */
export class DydxCore extends DydxApi {
  /**
   * None of the three credentials is marked as required, because accounts can be read with an
   * address alone. The `secretOptions` name the options that hold key material.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'dydx',
      name: 'dYdX',
      countries: ['US'],
      version: 'v4',
      rateLimit: 100,
      dex: true,
      pro: true,
      orderRules: {
        types: 'any',
        idParameters: { cancelOrder: ['clientOrderId', 'clientId'], cancelOrders: ['clientOrderIds'] },
      },
      listRules,
      has: {
        ...supports(`
          sandbox swap cancelOrder cancelOrders createOrder fetchAccounts fetchBalance fetchClosedOrders fetchDeposits
          fetchDepositsWithdrawals fetchFundingRateHistory fetchLedger fetchMarkets fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrders fetchPosition fetchPositions fetchTime fetchTrades fetchTransfers
          fetchWithdrawals transfer withdraw`),
        ...lacks(`
          spot margin future option addMargin cancelAllOrders closeAllPositions closePosition createDepositAddress
          createMarketOrder createOrderWithTakeProfitAndStopLoss createStopLimitOrder createStopLossOrder
          createStopMarketOrder createStopOrder createTakeProfitOrder createTrailingAmountOrder
          createTrailingPercentOrder createTriggerOrder editOrder fetchCanceledOrders fetchCurrencies
          fetchDepositAddress fetchFundingHistory fetchFundingRate fetchFundingRates fetchLeverage fetchMyTrades
          fetchOrderTrades fetchStatus fetchTicker fetchTickers fetchTradingFee fetchTradingFees reduceMargin
          setLeverage setMargin setPositionMode`),
      },
      timeframes,
      urls: {
        api: {
          indexer: 'https://indexer.dydx.trade/v4',
          nodeRpc: 'https://dydx-ops-rpc.kingnodes.com',
          nodeRest: 'https://dydx-rest.publicnode.com',
        },
        test: {
          indexer: 'https://indexer.v4testnet.dydx.exchange/v4',
          nodeRpc: 'https://test-dydx-rpc.kingnodes.com',
          nodeRest: 'https://test-dydx-rest.kingnodes.com',
        },
        www: 'https://www.dydx.xyz',
        doc: 'https://docs.dydx.xyz',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, privateKey: false },
      secretOptions: ['mnemonic', 'dydxCredentials'],
      fees: { trading: { tierBased: true, percentage: true, maker: 0.0001, taker: 0.0005 } },
      options,
      features,
      exceptions: { exact: errorCodes, broad: { 'insufficient funds': InsufficientFunds } },
    });
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override setSandboxMode(enabled: boolean): void {
    super.setSandboxMode(enabled);
    const { token, ...chain } = enabled ? chains.test : chains.main;
    // The token is split off because it belongs inside feeDenom, while the other chain settings go
    // straight into the options. feeDenom is rebuilt from its present entries, so the rest of them
    // outlast the switch.
    Object.assign(this.options, chain, { feeDenom: { ...this.options.feeDenom, CHAINTOKEN_DENOM: token } });
  }

  /** Anybody may read any account: the parameters `address` and `user` choose another than the own wallet. */
  handlePublicAddress(methodName: string, params: Dict): [address: string, params: Dict] {
    const [user, afterUser] = this.handleOptionAndParams(params, methodName, 'user');
    // `user` serves as the default for `address`, so with both given as parameters `address` wins.
    // The wallet address comes last, when neither names one.
    const [named, query] = this.handleOptionAndParams(afterUser, methodName, 'address', user);
    const address = named || this.walletAddress;
    // Both names are removed, since the caller sends the result under its own `address` key and a
    // leftover would be sent as well.
    if (address) return [address, this.omit(query, 'user', 'address')];
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a user parameter inside 'params' or the walletAddress set`,
    );
  }

  /** From the parameters, else the options of the operation, else the options; 0 if none names one. */
  handleSubaccountAndParams(methodName: string, params: Dict): [subaccountNumber: number, params: Dict] {
    // The steps are joined by `??` because 0 is a valid subaccount: a parameter 0 with an option
    // of 5 gives 0, where `||` would go on to 5.
    const number =
      this.safeUint32(params, subaccountKeys) ??
      this.safeUint32(this.options[methodName], subaccountKeys) ??
      this.safeUint32(this.options, subaccountKeys);
    return [number ?? 0, this.omit(params, subaccountKeys)];
  }

  /** A value that is no such number raises: passed over, it would name another subaccount or order. */
  protected safeUint32(container: Dict | undefined, keys: string[]): Int {
    // Only a value that is absent gives undefined and lets the next source be tried. A present one
    // must pass integerWithin; numbers of 32 bits are far below 2^53, so the conversion loses
    // nothing.
    const value = this.safeValueN(container, keys);
    return value === undefined ? undefined : Number(this.integerWithin(value, 32));
  }

  /**
   * The group chooses the base address, such as the indexer or one of the node services.
   * Parameters used to fill the path are not sent again. The others, sorted by key, go into the
   * query of a GET and into a JSON body for other methods.
   */
  override sign(path: string, group = 'indexer', method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, rest] = this.resolvePath(path, params);
    const url = `${this.implodeHostname(this.urls.api[group])}/${filledPath}`;
    const fields = this.keysort(rest);
    if (method === 'GET') return { url: this.withQuery(url, fields), method };
    return { url, method, headers: { 'Content-type': 'application/json' }, body: this.json(fields) };
  }

  override handleHttpStatusCode(httpCode: number, reason: string, url: string, method: string, body: string) {
    // A 404 means a missing order only where the address names one order. For other addresses the
    // status goes to the base handling.
    if (httpCode === 404 && addressOfOrder.test(url)) throw new OrderNotFound(`${this.id} ${body}`);
    super.handleHttpStatusCode(httpCode, reason, url, method, body);
  }

  override checkResponse(response: Dict, message: string) {
    // The code may stand inside `result` or at the top level, and the inner one is preferred.
    const code = this.safeText(response.result, 'code') ?? this.safeText(response, 'code');
    // Code 0 is success. A missing code becomes NaN, for which every comparison is false; the
    // negated form therefore returns here too, where `<= 0` would go on and treat an ordinary
    // answer as an error.
    if (!(Number(code) > 0)) return;
    // The code is matched exactly against errorCodes, and the message is searched for known
    // phrases such as "insufficient funds".
    this.throwMatchedException(`${this.id} ${this.json(response)}`, { exact: code, broad: message });
  }
}
