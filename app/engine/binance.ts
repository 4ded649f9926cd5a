import { hmac, sha256 } from '../../marlix/base/crypto/hash.ts';
import type { Dict } from '../../marlix/base/records.ts';
import {
  createRow,
  createSnapshot,
  type PartFailure,
  readParts,
  reportedFailures,
  silentWallets,
  unreadAfter,
} from './balanceParts.ts';
import { FailedAnswer, isStatusOfSilence, judgedStatus, withoutSecrets } from './failures.ts';
import type { AssetBalance, BalanceSnapshot, ConnectionRecord } from './records.ts';
import { serviceUrl } from './serviceUrls.ts';
import { timedFetch } from './timedFetch.ts';

class BinanceError extends FailedAnswer {
  /** The answer is a block page of the network in between, not Binance's own. */
  geoBlock = false;
}

const blockPage = /cloudfront|request blocked|<!doctype|<html/i;
const concernsCredentials = /-2015|Invalid API-key| 401| 403/;
/** Binance also answers with 403 where it only wants fewer requests. */
const refusesKey = /-(1002|1022|2008|2014|2015)\b| 401:/;

/** With status 400, they say that Binance is busy, has timed out or has failed itself. */
const codesOfSilence = /"code":\s*"?-(1000|1001|1003|1004|1006|1007|1008|3000|3044|6009)\b/;

/** The balances of one Binance account, wallet by wallet. */
export async function fetchBinanceSnapshot(connection: ConnectionRecord): Promise<BalanceSnapshot> {
  const read = (method: string, path: string, parameters?: Dict) =>
    signedBinanceRequest(connection, serviceUrl('binance'), path, method, parameters);

  const { balances, failures } = await readParts({
    Spot: async () => {
      const { balances: coins }: Dict = await read('GET', '/api/v3/account');
      return coins.map((coin: Dict) => createRow('spot', coin.asset, Number(coin.free), Number(coin.locked)));
    },
    Funding: async () => {
      const coins: Dict[] = await read('POST', '/sapi/v1/asset/get-funding-asset');
      return coins.map(({ asset, free, freeze, withdrawing, locked }) =>
        createRow('funding', asset, Number(free) + Number(freeze) + Number(withdrawing), Number(locked)),
      );
    },
    Futures: async () => {
      const url = serviceUrl('binanceFutures');
      const coins: Dict[] = await signedBinanceRequest(connection, url, '/fapi/v3/balance', 'GET');
      return coins.map(({ asset, balance, availableBalance }) => ({
        asset,
        free: Number(availableBalance),
        locked: Number(balance) - Number(availableBalance),
        total: Number(balance),
        walletType: 'futures',
      }));
    },
    Earn: async () => {
      const { rows = [] }: Dict = await read('GET', '/sapi/v1/simple-earn/flexible/position', { size: 100 });
      return rows.map(({ asset, totalAmount }: Dict) => createRow('earn', asset, 0, Number(totalAmount)));
    },
  });

  const ownFailures = failures.filter((failure) => failure.label === 'Spot' || !isBlocked(failure));
  const errors = reportedFailures(ownFailures, concernsCredentials, connection);
  if (failures.some(isBlocked)) {
    errors.push('Binance Futures/Earn am Web nicht abrufbar (Geoblock) — in der nativen App enthalten.');
  }
  const unread = unreadAfter(failures, refusesKey);
  return createSnapshot(connection, balances.filter(isHolding), errors, unread, silentWallets(failures));
}

/** Every parameter travels in the query, those of a POST as well. */
export async function signedBinanceRequest(
  connection: ConnectionRecord,
  baseUrl: string,
  path: string,
  method: string,
  parameters: Dict = {},
): Promise<any> {
  const query = new URLSearchParams({ ...parameters, timestamp: `${Date.now()}`, recvWindow: '5000' });
  const signature = signBinanceQuery(connection.apiSecret, `${query}`);
  const response = await timedFetch(`${baseUrl}${path}?${query}&signature=${signature}`, {
    method,
    headers: { 'X-MBX-APIKEY': connection.apiKey },
  });
  if (response.ok) return response.json();

  const { status } = response;
  const body = await response.text();
  // A gateway that reaches nobody behind it answers with a page as well.
  const geoBlock = blockPage.test(body) && !isStatusOfSilence(status);
  const reason = geoBlock
    ? 'vom Web-Proxy geblockt (Geoblock)'
    : withoutSecrets(body, connection, signature).slice(0, 180);
  const error = new BinanceError(
    `Binance ${path} ${status}: ${reason}`,
    judgedStatus(status, body, codesOfSilence),
  );
  throw Object.assign(error, { geoBlock });
}

export const signBinanceQuery = (secret: string, query: string): string => hmac(query, secret, sha256);

const isBlocked = ({ error }: PartFailure) => error instanceof BinanceError && error.geoBlock;

/** Only a futures wallet can owe something; amounts that are no numbers make no row. */
function isHolding({ free, total, walletType }: AssetBalance): boolean {
  if (!Number.isFinite(total) || !Number.isFinite(free)) return false;
  return walletType === 'futures' ? total !== 0 : total > 0;
}
