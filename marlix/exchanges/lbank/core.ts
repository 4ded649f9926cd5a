import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { options, timeframes } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface LbankApi extends Endpoints<typeof api> {}
export class LbankApi extends Exchange {}

/** A longer secret is an RSA key. */
const HMAC_SECRET_LENGTH = 32;

const failedResults = ['false', '0', ''];

export const DAY_MS = 86_400_000;

const listRules = {
  fetchTrades: {
    most: 600,
    picks: 'until',
    turns: { cursor: 'time', from: 'newestTime', isOnward: true },
  },
  // Ranges are told in days, two at most: the reader adds one on each side, which `fetchMyTrades` leaves out again.
  fetchMyTrades: {
    most: 100,
    picks: 'since until',
    days: 3,
    unit: DAY_MS,
    turns: { cursor: 'from', from: 'txUuid' },
  },
  fetchOrders: { most: 200, picks: 'since until', turns: { page: 'current_page' } },
  fetchOpenOrders: { most: 200, picks: 'since until' },
};

/** First link: description, signing and errors. */
export class LbankCore extends LbankApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'lbank',
      name: 'LBank',
      countries: ['CN'],
      version: 'v2',
      rateLimit: 20,
      pro: true,
      orderRules: { idParameters: { cancelOrder: ['clientOrderId', 'origClientOrderId'] } },
      listPlaces: ['from'],
      listRules,
      has: {
        ...supports(`
          spot cancelAllOrders cancelOrder createMarketBuyOrderWithCost createOrder fetchBalance
          fetchCurrencies fetchDepositAddress fetchDeposits fetchDepositWithdrawFees fetchFundingRates
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFee fetchTradingFees
          fetchTransactionFees fetchWithdrawals withdraw`),
        ...emulates('fetchDepositWithdrawFee', 'fetchFundingRate'),
        ...lacks(`
          CORS margin future option addMargin createMarketOrderWithCost createMarketSellOrderWithCost
          createReduceOnlyOrder createStopLimitOrder createStopMarketOrder createStopOrder
          fetchBorrowRateHistories fetchBorrowRateHistory fetchClosedOrders fetchCrossBorrowRate
          fetchCrossBorrowRates fetchDepositAddresses fetchDepositAddressesByNetwork fetchFundingHistory
          fetchFundingRateHistory fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates
          fetchIsolatedPositions fetchLeverage fetchLeverageTiers fetchMarginMode fetchMarkOHLCV
          fetchPosition fetchPositionMode fetchPositions fetchPositionsRisk fetchPremiumIndexOHLCV
          reduceMargin setLeverage setMarginMode setPositionMode`),
      },
      timeframes,
      urls: {
        api: { rest: 'https://api.lbank.info', contract: 'https://lbkperp.lbank.com' },
        api2: 'https://api.lbkex.com',
        www: 'https://www.lbank.com',
        doc: 'https://www.lbank.com/docs/index.html',
      },
      api,
      fees: { trading: { maker: 0.001, taker: 0.001 } },
      commonCurrencies: { XBT: 'XBT', HIT: 'Hiver', VET_ERC20: 'VEN', PNT: 'Penta' },
      options,
      features,
      exceptions: { exact: errorCodes },
    });
  }

  override sign(
    path: string,
    [family, access] = ['spot', 'public'],
    method = 'GET',
    params: Dict = {},
  ): SignedRequest {
    const { rest, contract } = this.urls.api;
    const url = family === 'spot' ? `${rest}/${this.version}/${path}.do` : `${contract}/${path}`;
    if (access === 'public') return { url: this.withQuery(url, this.keysort(params)), method };

    this.checkRequiredCredentials();
    const secret = this.secret!;
    const isRsa = secret.length > HMAC_SECRET_LENGTH;
    const signedHeaders = {
      timestamp: String(this.milliseconds()),
      signature_method: isRsa ? 'RSA' : 'HmacSHA256',
      // Any text of 30 to 40 characters.
      echostr: this.uuid22() + this.uuid16(),
    };
    const fields = { api_key: this.apiKey, ...params };
    const digest = this.hash(
      this.rawencode(this.keysort({ ...fields, ...signedHeaders })),
      this.md5,
    ).toUpperCase();
    const sign = isRsa
      ? this.signWithKey(() => this.rsa(digest, this.convertSecretToPem(this.encode(secret)), this.sha256))
      : this.hmac(digest, secret, this.sha256);
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded', ...signedHeaders };
    return { url, method, headers, body: this.urlencode(this.keysort({ ...fields, sign })) };
  }

  /** The exchange hands out an RSA key as one line of Base64. */
  convertSecretToPem(secret: Uint8Array): string {
    const lines = this.decode(secret).match(/.{1,64}/g) ?? [];
    return ['-----BEGIN PRIVATE KEY-----', ...lines, '-----END PRIVATE KEY-----'].join('\n');
  }

  /** The messages are the exchange's own texts, without our id before them. */
  override checkResponse(response: Dict) {
    if (!failedResults.includes(this.safeString(response, 'result', '')) || this.isObject(response.result))
      return;
    const code = this.safeString(response, 'error_code', '');
    this.throwMatchedException(this.safeString(errorTexts, code) ?? this.json(response), { exact: code });
  }
}
