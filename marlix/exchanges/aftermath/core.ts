/*
 * Describes the Aftermath exchange to the shared base class and gives it its requests, its error
 * check and its signed transactions. A transaction takes two private posts: `transact` has the
 * venue build it, `signTxEd25519` signs the digest that comes back, and the built bytes return
 * with the signature for submission. The account helpers settle which account a call means and
 * take that setting out of the remaining parameters.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, BadResponse, NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { marketFeatures } from '../../base/features.ts';
import type { Dict } from '../../base/records.ts';

/** Reads, cancels and what is only built: they place no order. */
const harmless = { movesMoney: false };

/**
 * Method names are put together from group, verb and path: `build/createOrders` under private post
 * is called as `privatePostBuildCreateOrders`. `transact` makes such names at run time, so each
 * transaction kind needs both a `build/` and a `submit/` entry here.
 */
const api = {
  public: {
    get: ['markets', 'currencies'],
    post: { ticker: harmless, orderbook: harmless, trades: harmless, OHLCV: harmless },
  },
  private: {
    post: {
      accounts: harmless,
      balance: harmless,
      myPendingOrders: harmless,
      positions: harmless,
      'build/allocate': 1,
      'build/cancelOrders': harmless,
      'build/createAccount': 1,
      'build/createOrders': harmless,
      'build/deallocate': 1,
      'build/deposit': 1,
      'build/setLeverage': 1,
      'build/withdraw': 1,
      'submit/allocate': 1,
      'submit/cancelOrders': harmless,
      'submit/createAccount': 1,
      'submit/createOrders': 1,
      'submit/deallocate': 1,
      'submit/deposit': 1,
      'submit/setLeverage': 1,
      'submit/withdraw': 1,
    },
  },
} as const;

type TransactionKind =
  | 'Allocate'
  | 'CancelOrders'
  | 'CreateAccount'
  | 'CreateOrders'
  | 'Deallocate'
  | 'Deposit'
  | 'SetLeverage'
  | 'Withdraw';

const timeframes = '1m 3m 5m 15m 30m 1h 2h 4h 8h 12h 1d 3d 1w 1M'.split(' ');

export const accountKeys = ['account', 'defaultAccount', 'accountId', 'defaultAccountId'];

/** The first byte of a signature on Sui names its scheme. */
const ED25519_FLAG = 0;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface AftermathApi extends Endpoints<typeof api> {}
export class AftermathApi extends Exchange {}

/** First link: description, requests, errors, and the way of a transaction. */
export class AftermathCore extends AftermathApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'aftermath',
      name: 'AftermathFinance',
      countries: [],
      version: 'v1',
      rateLimit: 50,
      pro: true,
      dex: true,
      orderRules: { types: 'any' },
      listRules: { fetchTrades: { most: 50, picks: 'since until' } },
      has: {
        ...supports(`
          swap addMargin cancelOrder cancelOrders createOrder createOrders fetchAccounts fetchBalance fetchCurrencies
          fetchMarkets fetchOHLCV fetchOpenOrders fetchOrderBook fetchPosition fetchPositions fetchTicker fetchTrades
          fetchTradingFee reduceMargin setLeverage transfer withdraw`),
        ...lacks(`
          spot margin future option editOrder fetchDepositAddress fetchDeposits fetchLedger fetchMyTrades fetchOrder
          fetchOrders fetchTickers fetchTradingFees fetchTradingLimits fetchTransactions fetchWithdrawals`),
      },
      timeframes: Object.fromEntries(timeframes.map((timeframe) => [timeframe, timeframe])),
      urls: {
        api: { rest: 'https://aftermath.finance/api/marlix' },
        test: { rest: 'https://testnet.aftermath.finance/api/marlix' },
        www: 'https://aftermath.finance',
        doc: 'https://docs.aftermath.finance',
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, walletAddress: true, privateKey: true },
      options: { defaultType: 'swap', sandboxMode: false },
      features: { default: marketFeatures({ sandbox: true, createOrder: {} }) },
      exceptions: { exact: {}, broad: {} },
    });
  }

  /** The setting that names the account, or the refusal in these words. */
  protected requireAccount(methodName: string, params: Dict, name: string, lacking: string): [any, Dict] {
    const [account, query] = this.handleOptionAndParams(params, methodName, name);
    // The name leaves the query, so that callers can spread the rest beside the value.
    if (account !== undefined) return [account, this.omit(query, name)];
    throw new ArgumentsRequired(`${this.id} ${methodName}() requires ${lacking}`);
  }

  /** Lists of orders and positions name an account by its number, all else by its id. */
  handleAccountNumberAndParams(
    methodName: string,
    params: Dict,
  ): [accountNumber: string | number, params: Dict] {
    return this.requireAccount(methodName, params, 'accountNumber', 'an accountNumber parameter in params');
  }

  /** The account of a transaction. A parameter wins over an option, whichever of the two names each has. */
  protected handleAccountIdAndParams(
    methodName: string,
    params: Dict,
  ): [accountId: string | number | undefined, params: Dict] {
    // The result of this lookup serves only as the fallback for the next line, which searches the
    // parameters again under all four names. With the option `account` at 3 and the parameter
    // `defaultAccount` at 7, the account is 7. Nothing is thrown when none is found: the caller
    // gets undefined and must decide.
    const [setting, query] = this.handleOptionAndParams2(params, methodName, 'account', 'accountId');
    return [this.safeValueN(params, accountKeys, setting), this.omit(query, accountKeys)];
  }

  /** The venue builds the transaction; we sign it and hand it back. */
  protected async transact(kind: TransactionKind, request: Dict): Promise<any> {
    // `request` is spread last, so a `metadata` of its own would replace the sender. Signing comes
    // between the two posts, and any error thrown there leaves the transaction built but not
    // submitted.
    const built = await this[`privatePostBuild${kind}`]({
      metadata: { sender: this.walletAddress },
      ...request,
    });
    return this[`privatePostSubmit${kind}`](this.signTxEd25519(built));
  }

  signTxEd25519(built: Dict): { transactionBytes: string; signatures: string[] } {
    this.checkRequiredCredentials();
    if (this.privateKey!.includes('suiprivkey')) {
      throw new NotSupported(
        `${this.id} only support hex encoding private key, please transform bech32 encoding private key`,
      );
    }
    // The public key is an option and not among the required credentials, so the check above does
    // not cover it.
    const publicKey = this.safeText(this.options, 'publicKey');
    if (publicKey === undefined) {
      throw new ArgumentsRequired(`${this.id} requires hex encoding public key in options`);
    }
    const transactionBytes = this.safeText(built, 'transactionBytes');
    const digest = this.safeString(built, 'signingDigest', '');
    // A missing digest was read as empty text and fails this pattern, which wants at least two
    // base64 characters, of either alphabet, before any padding. Without the test the key would
    // sign something that is no digest.
    if (transactionBytes === undefined || !/^[\w+/-]{2,}=*$/.test(digest)) {
      throw new BadResponse(`${this.id} got no transaction to sign; nothing was submitted`);
    }
    const bytesOf = (key: string) => this.base16ToBinary(this.remove0xPrefix(key));
    const serialised = this.signWithKey(() => {
      const signature = this.eddsa(this.base64ToBinary(digest), bytesOf(this.privateKey!));
      // The order is fixed by Sui: scheme flag, signature, public key. For Ed25519 that makes 1 +
      // 64 + 32 = 97 bytes, encoded as one base64 text below.
      return this.binaryConcat(
        Uint8Array.of(ED25519_FLAG),
        this.base64ToBinary(signature),
        bytesOf(publicKey),
      );
    });
    return { transactionBytes, signatures: [this.binaryToBase64(serialised)] };
  }

  override sign(path: string, group = 'public', method = 'POST', params: Dict = {}): SignedRequest {
    if (group === 'private') this.checkRequiredCredentials();
    // The group does not enter the address; it only decides whether credentials are checked. No
    // header authenticates a request: for a transaction, the signature travels in the body.
    const url = `${this.urls.api.rest}/${path}`;
    if (method === 'GET') return { url, method };
    return { url, method, headers: { 'Content-Type': 'application/json' }, body: this.json(params) };
  }

  /** A refusal has no form of its own: only this word tells it. */
  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: unknown,
  ) {
    // The test is case-sensitive and runs over the raw text, so the word counts wherever it
    // stands, even inside a value. The HTTP status plays no part here.
    if (response && body.includes('Error')) this.throwMatchedException(body, { broad: body });
  }
}
