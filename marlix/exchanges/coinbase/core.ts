/*
 * Describes the exchange to the base class, signs its requests and turns its error answers into
 * exceptions. For a private request, sign builds the address and body, then asks authorizationFor
 * for a bearer token; if that yields nothing, hmacHeaders signs the same request with the secret.
 * Both ways take their time from nonce, which follows the exchange's clock. The credentials,
 * headers and options on the instance decide which login is used, so changing them affects the
 * next request.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, BadResponse } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { TICK_SIZE } from '../../base/precision.ts';
import type { Dict, Str } from '../../base/records.ts';
import { api } from './endpoints.ts';
import { errorCodes, errorTexts } from './errors.ts';
import { features } from './features.ts';
import { listRules, options, timeframes, tradingFees } from './options.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinbaseApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name. That makes the endpoint
 * operations callable in subclasses without bodies here, but the compiler doesn't check that they
 * exist at run time.
 */
export class CoinbaseApi extends Exchange {}

/**
 * Serves both as the default REST address and as the host written into tokens when requests go
 * through a relay with a path.
 */
const origin = 'https://api.coinbase.com';
const tokenLifeSeconds = 120;
/**
 * Applied to the secret, to recognise a key in PEM form, and to the API key, to catch a public key
 * pasted there by mistake.
 */
const isKeyFile = (text: string): boolean => text.startsWith('-----BEGIN');

/** First link: description, errors, and the login in its three forms: two kinds of tokens, and HMAC for old keys. */
export class CoinbaseCore extends CoinbaseApi {
  /**
   * Everything is merged over the base description, so only what differs needs to stand here. In
   * the has block later groups win: a name listed under both supports and lacks would count as
   * lacking. The exact and broad tables are the ones that checkResponse matches against.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'coinbase',
      name: 'Coinbase Advanced',
      countries: ['US'],
      version: 'v2',
      rateLimit: 34,
      pro: true,
      certified: false,
      userAgent: this.userAgents.chrome,
      headers: { 'CB-VERSION': '2018-05-30' },
      precisionMode: TICK_SIZE,
      listRules,
      // Dated futures; perpetuals, such as BTC-PERP-INTX, count coins.
      contractName: /-CDE$/,
      has: {
        ...supports(`
          CORS spot cancelOrder cancelOrders closePosition createConvertTrade createDepositAddress
          createLimitBuyOrder createLimitSellOrder createMarketBuyOrder createMarketBuyOrderWithCost
          createMarketSellOrder createOrder createPostOnlyOrder createStopLimitOrder createStopOrder deposit
          editOrder fetchAccounts fetchBalance fetchBidsAsks fetchCanceledOrders fetchClosedOrders
          fetchConvertQuote fetchConvertTrade fetchCurrencies fetchDeposit fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchDepositMethodId fetchDepositMethodIds fetchDeposits
          fetchDepositsWithdrawals fetchLedger fetchMarkets fetchMyBuys fetchMySells fetchMyTrades
          fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchOrdersByStatus fetchPosition
          fetchPositions fetchTicker fetchTickers fetchTime fetchTrades fetchTradingFees fetchWithdrawals
          withdraw`),
        ...emulates('fetchDepositAddress fetchTradingFee'),
        ...lacks(`
          margin swap future option addMargin borrowCrossMargin borrowIsolatedMargin borrowMargin
          closeAllPositions createMarketOrderWithCost createMarketSellOrderWithCost
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs createReduceOnlyOrder
          createStopMarketOrder fetchBorrowInterest fetchBorrowRate fetchBorrowRateHistories
          fetchBorrowRateHistory fetchBorrowRates fetchBorrowRatesPerSymbol fetchConvertTradeHistory
          fetchCrossBorrowRate fetchCrossBorrowRates fetchFundingHistory fetchFundingInterval
          fetchFundingIntervals fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchGreeks
          fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchIsolatedPositions
          fetchL2OrderBook fetchLeverage fetchLeverages fetchLeverageTiers fetchLiquidations
          fetchLongShortRatio fetchLongShortRatioHistory fetchMarginAdjustmentHistory fetchMarginMode
          fetchMarginModes fetchMarketLeverageTiers fetchMarkOHLCV fetchMarkPrices fetchMyLiquidations
          fetchMySettlementHistory fetchOpenInterest fetchOpenInterestHistory fetchOpenInterests fetchOption
          fetchOptionChain fetchPositionHistory fetchPositionMode fetchPositionsForSymbol
          fetchPositionsHistory fetchPositionsRisk fetchPremiumIndexOHLCV fetchSettlementHistory
          fetchVolatilityHistory reduceMargin repayCrossMargin repayIsolatedMargin repayMargin setLeverage
          setMargin setMarginMode setPositionMode`),
      },
      timeframes,
      urls: {
        api: { rest: origin },
        www: 'https://www.coinbase.com',
        doc: ['https://docs.cdp.coinbase.com/advanced-trade', 'https://docs.cdp.coinbase.com/coinbase-app'],
        fees: [
          'https://www.coinbase.com/advanced-fees',
          'https://help.coinbase.com/en/coinbase/trading-and-funding',
        ],
      },
      api,
      fees: { trading: tradingFees },
      commonCurrencies: { CGLD: 'CELO' },
      options,
      features,
      moneyOperations: ['deposit'],
      exceptions: { exact: errorCodes, broad: errorTexts },
    });
  }

  override async fetchTime(params: Dict = {}) {
    // The method is taken out of the params, so it chooses the endpoint without being sent.
    const { method = this.options.fetchTime, ...query } = params;
    const time =
      method === 'v2PublicGetTime'
        ? (await this.v2PublicGetTime(query)).data
        : await this.v3PublicGetBrokerageTime(query);
    // The older interface names the field 'epoch' inside data, the newer 'epochSeconds' at the
    // top. Either is in seconds and is returned in milliseconds: 1700000000 becomes 1700000000000.
    return this.safeTimestamp2(time, 'epoch', 'epochSeconds');
  }

  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(
    path: string,
    [version, access]: [string, string],
    method = 'GET',
    params: Dict = {},
  ): SignedRequest {
    // Fields used to fill the path are gone from what is left, so they aren't sent a second time
    // as query or body.
    const [filledPath, fields] = this.resolvePath(path, params);
    const isGet = method === 'GET';
    const endpoint = `/${version === 'v3' ? 'api/v3' : version}/${filledPath}`;
    // Lists repeat their name, as in ids=a&ids=b. Other methods than GET carry their fields in the
    // body and get no query.
    const pairs = isGet ? this.urlencodeWithArrayRepeat(fields) : '';
    const query = pairs && `?${pairs}`;
    const url = this.urls.api.rest + endpoint + query;
    // Public requests leave before any credentials are looked at, so they work without a key.
    if (access === 'public') return { url, method };

    // Without fields there is no body at all, rather than an empty object.
    const body = isGet || this.isEmpty(fields) ? undefined : this.json(fields);
    const authorization = this.authorizationFor(method, endpoint);
    // The newer interface signs no query.
    const signedFields = body ?? (version === 'v3' ? '' : query);
    // For HMAC the signed text must match what is sent. A GET for accounts with limit 100 signs
    // 'GET/v2/accounts?limit=100' in the older interface, but just 'GET/api/v3/brokerage/accounts'
    // in the newer. With a body, its exact JSON text is signed.
    const login = authorization
      ? { Authorization: authorization }
      : this.hmacHeaders(method + endpoint + signedFields);
    return { url, method, headers: { ...login, 'Content-Type': 'application/json' }, body };
  }

  /** What the header of that name says; nothing for a key that signs by HMAC. */
  private authorizationFor(method: string, endpoint: string): Str {
    // A header set by the user goes before everything else, even where no key is configured.
    const configured = this.safeString(this.headers, 'Authorization');
    if (configured !== undefined) return configured;
    // The ready-made token is used only while the key and secret are incomplete; a full set of
    // credentials wins. With false the check reports instead of raising, and the call on the next
    // line raises.
    if (this.token && !this.checkRequiredCredentials(false)) return `Bearer ${this.token}`;
    this.checkRequiredCredentials();
    if (!this.signsTokens()) return undefined;
    return `Bearer ${this.createAuthToken(this.exchangeSeconds(), method, this.checkedUrl(endpoint))}`;
  }

  /** Whether the key is not one that signs by HMAC. Raises where the public key stands in place of the name. */
  protected signsTokens(): boolean {
    // Reads the key and secret without testing for undefined, so the credentials must have been
    // checked before, as authorizationFor does.
    const isNamedKey = this.apiKey!.includes('organizations/') || isKeyFile(this.secret!);
    if (isNamedKey && isKeyFile(this.apiKey!)) {
      throw new ArgumentsRequired(
        `${this.id} apiKey should contain the name (eg: organizations/3b910e93....) and not the public key`,
      );
    }
    // A name containing 'organizations/' or a PEM secret is enough; otherwise the form of the
    // secret decides.
    return isNamedKey || this.hasEddsaKey();
  }

  private hasEddsaKey(): boolean {
    const secret = this.secret!;
    // A private key of 32 bytes followed by a public key of 32 makes 64 bytes, which base64 writes
    // as 88 characters ending in '='. The option forces this reading for any secret.
    return secret.length === 88 || secret.endsWith('=') || this.options.v2CloudAPiKey === true;
  }

  protected exchangeSeconds(): number {
    // Tokens and HMAC headers count in whole seconds: 1700000000999 milliseconds give 1700000000.
    return this.parseToInt(this.nonce() / 1000);
  }

  /** The address that the exchange compares with the signed one: its own, even if a relay stands before it. */
  private checkedUrl(endpoint: string): string {
    const { rest } = this.urls.api;
    // A configured address of scheme and host alone is used as it is. One with anything behind the
    // host, even a slash, is replaced by the exchange's own, so that a relay's path doesn't end up
    // in the signed address.
    return (/^https?:\/\/[^/]+$/.test(rest) ? rest : origin) + endpoint;
  }

  /** A token for one request or, without an address, for subscriptions. */
  createAuthToken(seconds: number, method?: Str, url?: Str, useEddsa = this.hasEddsaKey()): string {
    // Scheme and query are cut off, leaving a line like 'GET host/api/v3/brokerage/accounts'.
    // Without an address the line is undefined, and the token carries no uri claim.
    const line = url && `${method} ${url.replace(/^https?:\/\//, '').replace(/\?.*/s, '')}`;
    // The token holds from the given second for 120 more: issued at 1000, it expires at 1120.
    // EdDSA tokens take a list of addresses under 'uris', the others a single text under 'uri'.
    const claims = {
      aud: [useEddsa ? 'cdp_service' : 'retail_rest_api_proxy'],
      iss: useEddsa ? 'cdp' : 'coinbase-cloud',
      nbf: seconds,
      exp: seconds + tokenLifeSeconds,
      sub: this.apiKey,
      iat: seconds,
      ...(line && (useEddsa ? { uris: [line] } : { uri: line })),
    };
    // The random nonce makes two tokens differ even if they are issued for the same request within
    // the same second.
    const header = { kid: this.apiKey, nonce: this.randomBytes(16), alg: useEddsa ? 'EdDSA' : 'ES256' };
    // EdDSA needs raw bytes, so the secret is decoded and cut to its first 32; ES256 takes the
    // secret as it stands.
    return this.signWithKey(() => {
      // The public key stands behind the private one.
      const key = useEddsa ? this.base64ToBinary(this.secret!).subarray(0, 32) : this.secret!;
      return this.jwt(claims, key, this.sha256, false, header);
    });
  }

  private hmacHeaders(request: string): Dict {
    // Kept in a variable because the signed text and the header must carry the same second;
    // reading the clock twice could give two.
    const timestamp = String(this.exchangeSeconds());
    return {
      'CB-ACCESS-KEY': this.apiKey,
      'CB-ACCESS-SIGN': this.hmac(timestamp + request, this.secret!, this.sha256),
      'CB-ACCESS-TIMESTAMP': timestamp,
    };
  }

  override checkResponse(response: Dict, message: string) {
    const error = this.safeString(response, 'error');
    // The short code is matched exactly, while the whole message is searched for known texts.
    if (error !== undefined) this.throwMatchedException(message, { exact: error, broad: message });
    const refusal = this.safeDict(response, 'error_response');
    if (refusal !== undefined) {
      // An order is refused for what its preview would say, or for a reason of its own.
      const reasons = ['preview_failure_reason', 'new_order_failure_reason', 'error'].map((name) =>
        this.safeString(refusal, name),
      );
      // All three reasons are offered for the exact match, since a refusal may fill in just some
      // of them.
      this.throwMatchedException(message, { exact: reasons, broad: message });
    }
    // Only the first error of the list is considered; an absent or empty list leaves the id
    // undefined and is passed over.
    const [first] = this.safeList(response, 'errors', []);
    const id = this.safeString(first, 'id');
    if (id !== undefined) this.throwMatchedException(message, { exact: id, broad: message });
    // Unless the advanced option is set, an answer must have a 'data' field. Its presence is
    // tested, not its value, so an empty list or null still passes.
    if (!this.options.advanced && !('data' in response)) {
      throw new BadResponse(`${this.id} failed due to a malformed response ${this.json(response)}`);
    }
  }
}
