import { BadResponse, ExchangeNotAvailable, RequestTimeout } from '../../marlix/base/errors.ts';
import { randomBytes } from '../../marlix/base/support/random.ts';
import { connectAdapter } from '../engine/adapters.ts';
import { messageOf, withoutSecrets, withoutUnreadable } from '../engine/failures.ts';
import type { ConnectionRecord } from '../engine/records.ts';
import { explainBybitWithdrawError } from './bybitErrors.ts';

export type WithdrawResult =
  | { ok: true; id?: string }
  | {
      ok: false;
      fehler: string;
      /** The library's own message. */
      roh?: string;
      /** The money may be on its way all the same. */
      isUnclear?: boolean;
    };

const withdrawalPath = 'withdraw/create';

/** Success, and two codes that say that the withdrawal came before. */
const acceptedCodes = ['0', '131082', '10014'];

/** Bybit's code 131001 brings the reason of a refusal. With nothing but this text, the exchange itself has failed. */
const withoutReason = /"retCode":\s*"?131001\b.*"retMsg":\s*"openapi svc error\W*"/i;

type Adapter = NonNullable<Awaited<ReturnType<typeof connectAdapter>>>;

/**
 * Sends the coin from the exchange account, once. Never raises. What has not left by `latest` is not sent any more, nor
 * what `beforeSigning` raises an error for.
 */
export async function withdrawViaAdapter(
  connection: ConnectionRecord,
  asset: string,
  amount: number,
  address: string,
  network: string,
  latest = Infinity,
  beforeSigning = () => {},
): Promise<WithdrawResult> {
  if (!(amount > 0)) return { ok: false, fehler: 'Betrag muss größer als 0 sein.' };
  const destination = address.trim();
  if (!destination) return { ok: false, fehler: 'Keine Zieladresse angegeben.' };

  const { exchange } = connection;
  let adapter: Adapter | undefined;
  try {
    adapter = await connectAdapter(connection);
    if (!adapter) return { ok: false, fehler: `${exchange} wird nicht unterstützt.` };
    checkBeforeSigning(adapter, () => {
      if (Date.now() > latest) {
        throw new Error('Die Vorbereitung hat zu lange gedauert, deshalb wurde nichts gesendet.');
      }
      beforeSigning();
    });
    const params = { network, ...(exchange === 'bybit' && bybitParams()) };
    const { id } = await adapter.withdraw(asset, amount, destination, undefined, params);
    return { ok: true, id };
  } catch (error) {
    const roh = withoutUnreadable(withoutSecrets(messageOf(error), connection));
    const hasLeft = adapter?.last_request_url?.includes(withdrawalPath) ?? false;
    return {
      ok: false,
      fehler: explainBybitWithdrawError(roh),
      roh,
      isUnclear: hasLeft && !isRefusal(error, roh),
    };
  }
}

/** The id makes a withdrawal that arrives twice one: a client may repeat a request by itself when its network changes. */
const bybitParams = () => ({ accountType: 'FUND,UTA', forceChain: 1, requestId: randomBytes(16) });

/**
 * A page may sleep for hours between any two steps, and the user may change his mind. Signing is the last one, and a
 * signature holds for seconds.
 */
function checkBeforeSigning(adapter: Adapter, check: () => void): void {
  const sign = adapter.sign.bind(adapter);
  adapter.sign = (path, ...rest) => {
    if (path.includes(withdrawalPath)) check();
    return sign(path, ...rest);
  };
}

/** Only a whole answer with a result code of the exchange says that nothing was sent, unless it tells of a failure. */
function isRefusal(error: unknown, message: string): boolean {
  const [, code] = /"ret_?code":\s*"?(\d+)\b.*\}/is.exec(message) ?? [];
  const isFailure =
    error instanceof BadResponse ||
    error instanceof RequestTimeout ||
    error instanceof ExchangeNotAvailable ||
    /time ?out/i.test(message) ||
    withoutReason.test(message);
  return code !== undefined && !isFailure && !acceptedCodes.includes(code);
}
