/*
 * Describes the exchange to the base class, signs its requests and turns error answers into
 * exceptions. A private request goes from sign to signInstruction, which takes the time and the
 * window once, has generateBatchPayload write the text and signs that text with Ed25519. The same
 * time and window then go into the headers, because the signature covers them. Public requests
 * leave sign before any of this and need no credentials.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { Params } from '../../base/exchange/setup/settings.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes } from './errors.ts';
import { features } from './features.ts';
import { options } from './options.ts';

const turns = { offset: 'offset' };
/**
 * Deposits and withdrawals share this one object, so a change here affects both.
 */
const transfers = { most: 1000, picks: 'code since', days: Infinity, turns };
/** These lists know no times. */
const timeless = { most: 1000, picks: 'since until', turns };
/**
 * The spreads start from the shared limits and override single entries: the funding rate history
 * keeps the picks and turns of the timeless lists, but raises their 1000 to 10000.
 */
const listRules = {
  fetchDeposits: transfers,
  fetchFundingHistory: timeless,
  fetchFundingRateHistory: { ...timeless, most: 10000, page: 10000 },
  fetchMyTrades: { most: 1000, days: Infinity, turns },
  fetchOHLCV: { days: Infinity, unit: 1000 },
  // It takes no limit.
  fetchOpenOrders: { most: Infinity, picks: 'until' },
  fetchOrders: timeless,
  // Only the list that takes an offset goes further back than the latest.
  fetchTrades: { ...timeless, using: { offset: 0 } },
  fetchWithdrawals: transfers,
};

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BackpackApi extends Endpoints<typeof api> {}
export class BackpackApi extends Exchange {}

/**
 * An Ed25519 seed has 32 bytes. A secret that decodes to more, such as a seed followed by its
 * public key, is cut to this part before signing.
 */
const SEED_LENGTH = 32;

/** First link: description, signing and errors. */
export class BackpackCore extends BackpackApi {
  /**
   * This is laid over the base description, so nested entries that are not named here keep their
   * inherited values. Among the timeframes only the month has another name at the exchange, 1month
   * for 1M.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'backpack',
      name: 'Backpack',
      countries: ['JP'],
      version: 'v1',
      rateLimit: 50,
      pro: true,
      listRules,
      has: {
        ...supports(`
          spot margin swap cancelAllOrders cancelOrder createLimitBuyOrder createLimitOrder
          createLimitSellOrder createMarketBuyOrder createMarketBuyOrderWithCost createMarketOrder
          createMarketOrderWithCost createMarketSellOrder createMarketSellOrderWithCost createOrder
          createOrders createOrderWithTakeProfitAndStopLoss createPostOnlyOrder createReduceOnlyOrder
          createTriggerOrder fetchBalance fetchCurrencies fetchDepositAddress fetchDeposits fetchFundingHistory
          fetchFundingRate fetchFundingRateHistory fetchIndexOHLCV fetchMarkets fetchMarkOHLCV fetchMyTrades
          fetchOHLCV fetchOpenInterest fetchOpenOrder fetchOpenOrders fetchOrderBook fetchOrders fetchPositions
          fetchStatus fetchTicker fetchTickers fetchTime fetchTrades fetchWithdrawals withdraw`),
        ...lacks(`
          future option createStopLossOrder createTakeProfitOrder fetchClosedOrders fetchLedger fetchLeverage
          fetchOpenInterestHistory fetchOrder sandbox setLeverage setMarginMode transfer`),
      },
      timeframes: {
        '1m': '1m',
        '3m': '3m',
        '5m': '5m',
        '15m': '15m',
        '30m': '30m',
        '1h': '1h',
        '2h': '2h',
        '4h': '4h',
        '6h': '6h',
        '8h': '8h',
        '12h': '12h',
        '1d': '1d',
        '3d': '3d',
        '1w': '1w',
        '1M': '1month',
      },
      urls: {
        api: { public: 'https://api.backpack.exchange', private: 'https://api.backpack.exchange' },
        www: 'https://backpack.exchange',
        doc: 'https://docs.backpack.exchange',
      },
      api,
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /**
   * The signature uses this as its timestamp, so it must stay a time in milliseconds; a mere
   * counter would not do.
   */
  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Params = {}): SignedRequest {
    // A batch arrives as a list and keeps its order, since sorting applies to the keys of a single
    // request. The fields inside each order are sorted later, when the text is written.
    const fields = Array.isArray(params) ? params : this.keysort(params);
    const url = `${this.urls.api[group]}/${path}`;
    if (group === 'public') return { url: this.withQuery(url, fields), method };

    this.checkRequiredCredentials();
    // The instruction depends on the path and the method together, since one path can serve
    // several methods.
    const instruction = this.safeString(this.options.instructions[path], method, '');
    // One request is signed like a batch of one.
    const { signature, timestamp, window } = this.signInstruction(instruction, [fields].flat() as Dict[]);
    // The time and window must be the very values returned with the signature; reading the clock
    // again here could give a time that was not signed.
    const headers = {
      'X-Timestamp': timestamp,
      'X-Window': window,
      'X-API-Key': this.apiKey,
      'X-Signature': signature,
      'X-Broker-Id': '8079',
    };
    // The same fields that were signed go out in the query of a GET and as JSON in the body
    // otherwise.
    if (method === 'GET') return { url: this.withQuery(url, fields), method, headers };
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  /** The signature, with the time and the window that it covers. */
  protected signInstruction(instruction: string, batch: Dict[]) {
    const timestamp = String(this.nonce());
    // The option recvWindow comes first, then X-Window, then 5000 milliseconds.
    const window = this.safeString2(this.options, 'recvWindow', 'X-Window', '5000');
    const payload = this.generateBatchPayload(batch, timestamp, window, instruction);
    const signature = this.signWithKey(() =>
      this.eddsa(this.encode(payload), this.base64ToBinary(this.secret!).slice(0, SEED_LENGTH)),
    );
    return { signature, timestamp, window };
  }

  /** The text to sign: each order behind the instruction, with its fields sorted, and the time at the end. */
  generateBatchPayload(orders: Dict[], timestamp: string, window: string, instruction: string): string {
    // Only an empty list ends here. A request without parameters is a batch of one empty order, so
    // its text still has the instruction, the time and the window.
    if (orders.length === 0) return '';
    // With instruction "x", time 1, window 5000 and the order {symbol: "A", side: "Bid"} the text
    // is instruction=x&side=Bid&symbol=A&timestamp=1&window=5000. A second order would put its own
    // instruction and fields before the timestamp. An order without fields adds an empty part,
    // which the filter removes so that no double ampersand is signed.
    const parts = orders.flatMap((order) => [
      `instruction=${instruction}`,
      this.urlencode(this.keysort(order)),
    ]);
    return [...parts.filter(Boolean), `timestamp=${timestamp}`, `window=${window}`].join('&');
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    const text = this.safeString(response, 'message');
    // An answer without a code passes as a success. Otherwise both the code and the text are
    // looked up among the exact errors; the broad table in the description is empty.
    if (code !== undefined) this.throwMatchedException(message, { exact: [code, text], broad: text });
  }
}
