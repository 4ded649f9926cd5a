/*
 * Reads the balances of one Bitget account through signed GET requests and turns them into a
 * snapshot. The account's settings are asked for first, because their answer decides whether
 * classic wallets, unified ones or both are read. Those wallets are then read at once, and the
 * failures, kept apart from the rows, yield the messages, the reason for an unread account and the
 * wallets whose last rows still hold. Refusals by HTTP status and by the code in the body become
 * the same kind of error, whose message text is matched again by patterns.
 */
import { hmac, sha256 } from '../../marlix/base/crypto/hash.ts';
import { AuthenticationError } from '../../marlix/base/errors.ts';
import type { Dict } from '../../marlix/base/records.ts';
import { safeNumber } from '../../marlix/base/support/readers.ts';
import {
  createRow,
  createSnapshot,
  lockedPart,
  ownAmounts,
  readParts,
  reportedFailures,
  silentWallets,
  unreadAfter,
} from './balanceParts.ts';
import { FailedAnswer, isSilenceOrDelay, judgedStatus, withoutSecrets } from './failures.ts';
import type { AssetBalance, BalanceSnapshot, ConnectionRecord, WalletType } from './records.ts';
import { serviceUrl } from './serviceUrls.ts';
import { timedFetch } from './timedFetch.ts';

/**
 * Tested against the messages that `signedBitgetGet` builds, so the two must change together. The
 * blank before 401 and 403 finds the status that follows the path.
 */
const concernsCredentials = /40037|40006|40013|40014|Passphrase fehlt| 401| 403/;
/**
 * Narrower than the pattern above: 403 is absent, and a 401 counts only when its text does not
 * start with "<", as a page would.
 */
const refusesKey = /\b400(06|09|1[1-4]|18|3[6-8])\b|Passphrase fehlt| 401: [^<]/;

/** With status 400, they say that Bitget is busy, has timed out, has failed itself, or is being upgraded. */
const codesOfSilence =
  /"code":\s*"?(2500[0134]|40010|40015|40200|40725|40808|40910|43059|45001|50031|59044)\b/;

/** For about a minute, an account that changes its kind has neither its old wallets nor the new ones. */
const modesOfChange = ['upgrading', 'switching'];

/**
 * The order matters here and in the next list: the first field with an amount other than 0 wins.
 */
const availableFields = ['available', 'crossedMaxAvailable', 'maxTransferOut'];
const equityFields = ['accountEquity', 'usdtEquity', 'equity', 'totalEquity', 'balance'];
/** Where the margin is a coin, `usdtEquity` is not an amount of it. */
const coinEquityFields = equityFields.filter((field) => field !== 'usdtEquity');

/** The balances of one Bitget account, wallet by wallet. */
export async function fetchBitgetSnapshot(connection: ConnectionRecord): Promise<BalanceSnapshot> {
  const read = (path: string, parameters?: Record<string, string>) =>
    signedBitgetGet(connection, path, parameters);
  // An answer without data gives no rows rather than a failure.
  const readFutures = async (productType: string) => {
    const accounts: Dict[] = (await read('/api/v2/mix/account/accounts', { productType })) ?? [];
    const fields = productType === 'COIN-FUTURES' ? coinEquityFields : equityFields;
    return accounts.map((account) => parseFuturesAccount(account, fields));
  };

  // The keys become the `wallet` of each row and the label of each failure. "Spot" here and
  // "Unified" below are the names by which balanceParts.ts knows the main wallet.
  const classicParts = {
    Spot: async () => {
      const coins: Dict[] = (await read('/api/v2/spot/account/assets')) ?? [];
      return coins.map(({ coin, available, locked, frozen }) =>
        createRow(
          'spot',
          coin,
          Number.parseFloat(available),
          Number.parseFloat(locked) + Number.parseFloat(frozen),
        ),
      );
    },
    'Futures USDT-M': () => readFutures('USDT-FUTURES'),
    'Futures COIN-M': () => readFutures('COIN-FUTURES'),
    'Futures USDC-M': () => readFutures('USDC-FUTURES'),
    'Cross-Margin': async () => {
      const coins = listIn(await read('/api/v2/margin/crossed/account/assets'), 'userAssetList');
      return coins.map(parseMarginCoin);
    },
    'Isolated-Margin': async () => {
      const coins = listIn(await read('/api/v2/margin/isolated/account/assets'));
      return coins.map(parseMarginCoin);
    },
  };
  const unifiedParts = {
    Unified: async () => {
      const coins = listIn(await read('/api/v3/account/assets'), 'assets');
      return coins.map(parseUnifiedCoin);
    },
    Funding: async () => {
      const coins = listIn(await read('/api/v3/account/funding-assets'));
      return coins.map(({ coin, available, frozen }) =>
        createRow('funding', coin, lenientNumber(available), lenientNumber(frozen)),
      );
    },
  };
  // Set when the question met silence or a delay. `settings` is then undefined, exactly as after a
  // refusal, so this flag alone tells the two apart.
  let isKindUnknown = false;
  const settings: Dict | undefined = await read('/api/v3/account/settings').catch((error) => {
    // Classic accounts refuse the question.
    isKindUnknown = isSilenceOrDelay(error);
  });
  // Raised before any wallet is read, so the caller gets an error instead of a snapshot with
  // missing rows.
  if (modesOfChange.includes(settings?.accountMode)) {
    throw new FailedAnswer('Bitget stellt das Konto gerade um.', 503);
  }
  const isUnified = settings?.accountMode === 'unified';
  const isHybrid = settings?.accountMode === 'hybrid';

  // A unified account skips the classic wallets, a hybrid one reads both groups, and any other
  // answer, or none, means classic. Earn is read in each case.
  const { balances, failures } = await readParts({
    ...(!isUnified && classicParts),
    ...((isUnified || isHybrid) && unifiedParts),
    Earn: async () => {
      const coins = listIn(await read('/api/v2/earn/account/assets').catch(nothingIfRefused));
      return coins.map(({ coin, amount }) => createRow('earn', coin, 0, lenientNumber(amount)));
    },
  });
  // Not awaited: the snapshot neither waits for this request nor fails with it, since the function
  // catches its own errors.
  void traceOverview(connection);
  const errors = reportedFailures(failures, concernsCredentials, connection);
  const unread = unreadAfter(failures, refusesKey);
  // If the kind is unknown, only the classic wallets were asked. Naming Unified and Funding as
  // silent keeps their absence from reading as empty wallets.
  const silent = [...silentWallets(failures), ...(isKindUnknown ? Object.keys(unifiedParts) : [])];
  return createSnapshot(connection, balances.filter(isHolding), errors, unread, silent);
}

/** Keys without the right to see the earnings are common. */
function nothingIfRefused(error: unknown): [] {
  // Raised again so that `readParts` records a failure and `silentWallets` names Earn. An empty
  // list would claim that the earnings are gone.
  if (isSilenceOrDelay(error)) throw error;
  return [];
}

/** The `data` of the answer. */
export async function signedBitgetGet(
  connection: ConnectionRecord,
  path: string,
  parameters: Record<string, string> = {},
): Promise<any> {
  const { apiKey, apiSecret, passphrase } = connection;
  // Both patterns at the top match this text, so a missing passphrase is reported like a refused
  // key, without a request being sent.
  if (!passphrase) throw new AuthenticationError('Bitget: Passphrase fehlt (in Settings ergänzen)');
  const timestamp = `${Date.now()}`;
  const query = `${new URLSearchParams(parameters)}`;
  // Built once, because the signed text and the requested URL must agree to the character, query
  // included. Without parameters there is no question mark.
  const requestPath = query ? `${path}?${query}` : path;
  const signature = signBitgetPayload(apiSecret, `${timestamp}GET${requestPath}`);
  trace('→', path, parameters);
  const response = await timedFetch(serviceUrl('bitget') + requestPath, {
    headers: {
      'ACCESS-KEY': apiKey,
      'ACCESS-SIGN': signature,
      'ACCESS-TIMESTAMP': timestamp,
      'ACCESS-PASSPHRASE': passphrase,
      'Content-Type': 'application/json',
      locale: 'en-US',
    },
  });
  if (!response.ok) {
    const body = withoutSecrets(await response.text(), connection, signature);
    // oxlint-disable-next-line no-console
    console.error('[Bitget]', path, response.status, body);
    const status = judgedStatus(response.status, body, codesOfSilence);
    throw new FailedAnswer(`Bitget ${path} ${response.status}: ${body}`, status);
  }
  const { code, msg, data }: Dict = await response.json();
  trace('←', path, 'code:', code, 'msg:', msg, 'data:', JSON.stringify(data, undefined, 2));
  // An HTTP success can still carry a refusal in `code`. `data` may be absent, which is why the
  // callers fall back to empty lists.
  if (!code || code === '00000') return data;
  const reason = withoutSecrets(msg ?? 'unknown', connection, signature);
  // The code stands in the message where the HTTP status stands above, so the same patterns find
  // it.
  throw new FailedAnswer(`Bitget ${path} ${code}: ${reason}`, response.status);
}

export const signBitgetPayload = (secret: string, payload: string): string =>
  hmac(payload, secret, sha256, 'base64');

/**
 * An equity of 100 with 80 available gives 20 locked. An equity of -5 with nothing available gives
 * -5 locked.
 */
function parseFuturesAccount(account: Dict, totalFields: string[]): AssetBalance {
  const total = firstNonZero(account, totalFields);
  const free = firstNonZero(account, availableFields);
  const asset = String(account.marginCoin ?? account.coin ?? 'USDT');
  return { asset, free, locked: lockedPart(total, free), total, walletType: 'futures' };
}

/** All amounts but `net` include borrowed money. */
function parseMarginCoin(coin: Dict): AssetBalance {
  const free = lenientNumber(coin.available);
  // A `net` of 0 is kept, while a `totalAmount` of 0 or none falls through to available plus
  // frozen. With a net of 50 and 80 available, `ownAmounts` caps the free part at 50 and locks
  // nothing.
  const total =
    safeNumber(coin, 'net') ?? (lenientNumber(coin.totalAmount) || free + lenientNumber(coin.frozen));
  return { asset: String(coin.coin ?? '?'), ...ownAmounts(total, free), walletType: 'margin' };
}

/**
 * An equity of -20 gives 0 free and -20 locked. The type "futures" lets such a debt pass
 * `isHolding`.
 */
function parseUnifiedCoin({ coin, equity, available }: Dict): AssetBalance {
  const amounts = ownAmounts(lenientNumber(equity), lenientNumber(available));
  return { asset: coin, ...amounts, walletType: 'futures' };
}

/** Some answers hold their list in a member. */
function listIn(data: any, member = ''): Dict[] {
  const list = Array.isArray(data) ? data : data?.[member];
  return Array.isArray(list) ? list : [];
}

/**
 * Zero counts as missing, so the next field is tried; a negative amount is taken. If no field has
 * one, the result is 0.
 */
const firstNonZero = (account: Dict, fields: string[]): number =>
  fields.map((field) => lenientNumber(account[field])).find(Boolean) ?? 0;

/** Accounts of different kinds lack different fields: what does not read as a number counts as 0. */
function lenientNumber(value: unknown): number {
  if (typeof value === 'number') return value;
  return typeof value === 'string' ? Number.parseFloat(value) || 0 : 0;
}

const walletsWithDebts: WalletType[] = ['futures', 'margin'];

/**
 * A total that is NaN, as from a spot coin lacking a field, fails both comparisons and is dropped.
 */
function isHolding({ total, walletType }: AssetBalance): boolean {
  return total > 0 || (total < 0 && walletsWithDebts.includes(walletType));
}

/** Shows in the console where else money lies, for users who miss some of it. */
async function traceOverview(connection: ConnectionRecord): Promise<void> {
  try {
    const wallets: Dict[] = await signedBitgetGet(connection, '/api/v2/account/all-account-balance');
    const filled = wallets.filter(({ usdtBalance }) => Number.parseFloat(usdtBalance) > 0);
    trace('Wallet-Übersicht (USDT-Werte pro Bereich):', filled);
  } catch {
    // The snapshot does not need it.
  }
}

function trace(...values: unknown[]): void {
  // oxlint-disable-next-line no-console
  console.debug('[Bitget]', ...values);
}
