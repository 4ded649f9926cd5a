/*
 * Sets up the exchange's description and handles both ends of a private call: signing the request
 * and turning a refusal into an error. `describe` lays this exchange's settings over the base
 * ones, drawing endpoints, fees, timeframes and error tables from sibling modules. `sign` reads
 * the addresses and version set there, and `checkResponse` looks for refusals in the answer,
 * matching their texts and codes to error classes.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { AuthenticationError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { exceptions } from './errors.ts';
import { features } from './features.ts';
import { fees, networksById, timeframes } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BitstampApi extends Endpoints<typeof api> {}
/**
 * The class and the interface above share a name, so TypeScript merges them: calls such as
 * `privatePostAccountBalances` type-check without a body being written here.
 */
export class BitstampApi extends Exchange {}

/** For lists that take no limit. */
const ofAnyLength = { least: Infinity, most: Infinity, picks: 'until' };

/** Only the last 30 days can be chosen by time: what is older, by how many newer ones there are. */
const turns = { offset: 'offset' };
const ofMovements = { ...turns, time: 'datetime' };

/** First link: description, signing and errors. */
export class BitstampCore extends BitstampApi {
  /**
   * Nested settings are merged, so base values not named here survive. Within `has`, the order of
   * the spreads matters: a name in two lists takes its value from the later one.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'bitstamp',
      name: 'Bitstamp',
      countries: ['GB'],
      version: 'v2',
      rateLimit: 75,
      userAgent: this.userAgents.chrome,
      pro: true,
      orderRules: { types: ['limit', 'market', 'instant'] },
      listRules: {
        fetchDepositsWithdrawals: { most: 1000, picks: 'kind', turns: ofMovements },
        fetchLedger: { most: 1000, picks: 'code since until', turns: ofMovements },
        fetchMyTrades: { most: 1000, picks: 'kind', turns: ofMovements },
        fetchOHLCV: { most: 1000 },
        fetchOpenOrders: ofAnyLength,
        fetchTrades: ofAnyLength,
        // An offset needs a limit beside it.
        fetchWithdrawals: { ...ofAnyLength, page: 1000, using: { limit: 1000, offset: 0 }, turns },
      },
      statusesOfRefusals: [500],
      has: {
        ...spotOnly(),
        ...supports(`
          CORS cancelAllOrders cancelOrder createOrder editOrder fetchBalance fetchCurrencies fetchDepositAddress
          fetchDepositsWithdrawals fetchDepositWithdrawFees fetchFundingRate fetchFundingRateHistory fetchLedger
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrderStatus
          fetchTicker fetchTickers fetchTrades fetchTradingFee fetchTradingFees fetchTransactionFees
          fetchWithdrawals transfer withdraw`),
        ...emulates('fetchDepositWithdrawFee', 'fetchTransactions'),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs createStopLimitOrder
          createStopMarketOrder createStopOrder fetchDepositAddresses fetchDepositAddressesByNetwork
          fetchVolatilityHistory`),
      },
      timeframes,
      urls: {
        api: { public: 'https://www.bitstamp.net/api', private: 'https://www.bitstamp.net/api' },
        www: 'https://www.bitstamp.net',
        doc: 'https://www.bitstamp.net/api',
      },
      api,
      fees,
      commonCurrencies: { UST: 'USTC' },
      options: { networksById },
      features,
      exceptions,
    });
  }

  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * Parameters named in the path fill its placeholders, and the rest become the query, or the body
   * of a POST. So `ticker/{pair}/` with pair 'btcusd' ends in 'v2/ticker/btcusd/'.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    const isPost = method === 'POST';
    const address = `${this.urls.api[group]}/${this.version}/${filledPath}`;
    const url = isPost ? address : this.withQuery(address, fields);
    if (group === 'public') return { url, method };

    // Public requests have already returned by now, so market data can be read without keys.
    this.checkRequiredCredentials();
    // The exchange accepts no POST without a body.
    const body = isPost ? this.urlencode(fields) || 'foo=bar' : undefined;
    const contentType = isPost ? 'application/x-www-form-urlencoded' : '';
    const user = `BITSTAMP ${this.apiKey}`;
    // The nonce and timestamp are each taken once, because the signed text and the headers must
    // carry the same values.
    const nonce = this.uuid();
    const timestamp = String(this.milliseconds());
    // The parts are joined without separators, so their order and exact text decide the signature.
    // The address goes in without its scheme but with its query, so a GET's parameters are signed
    // too. Outside POST, `contentType` is empty and `body` is undefined; `join` turns both into
    // nothing, and the signed text ends in 'v2'.
    const payload = [user, method, url.replace('https://', ''), contentType, nonce, timestamp, 'v2', body];
    const headers = {
      'X-Auth': user,
      'X-Auth-Nonce': nonce,
      'X-Auth-Timestamp': timestamp,
      'X-Auth-Version': 'v2',
      'X-Auth-Signature': this.hmac(payload.join(''), this.secret!, this.sha256),
      ...(isPost && { 'Content-Type': contentType }),
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    const { status, error, reason, code } = response;
    // Either sign of refusal is enough: a status of 'error', or an `error` field without that
    // status.
    if (status !== 'error' && !this.valueIsDefined(error)) return;
    if (code === 'API0005') {
      throw new AuthenticationError(
        `${this.id} invalid signature, use the uid for the main account if you have subaccounts`,
      );
    }
    // Each comes as one text, or as lists of texts by the field that was refused.
    const errors = this.isObject(error) ? Object.values(error) : [error];
    // A `reason` without an `__all__` list is wrapped as it stands; the filter below drops it
    // unless it is text.
    const reasons = this.safeList(reason, '__all__', [reason]);
    // An `error` of `{ price: ['Too low'] }` becomes `[['Too low']]`, and `flat` makes it `['Too
    // low']`. A missing `error` becomes `[undefined]`, which the filter removes.
    for (const text of [...errors.flat(), ...reasons].filter(this.isString)) {
      this.throwMatchedException(message, { exact: text, broad: text }, null);
    }
    // Reached when no text above has thrown. Codes such as '400.009' are matched whole, never as
    // fragments.
    this.throwMatchedException(message, { exact: this.safeText(response, 'response_code') });
  }
}
