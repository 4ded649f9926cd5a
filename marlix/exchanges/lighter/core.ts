import { LighterExchange } from '../../base/chains/lighter.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int } from '../../base/records.ts';
import { api, chainIds, errorCodes, features, has, options } from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface LighterApi extends Endpoints<typeof api> {}
export class LighterApi extends LighterExchange {}

const MOST_ENTRIES = 100;
/** For lists that take no limit. */
const ofAnyLength = { least: Infinity, most: Infinity, picks: 'until' };
const byCursor = (from: string) => ({ cursor: 'cursor', from });
const payments = { ...ofAnyLength, turns: byCursor('cursor') };

const addressesAt = (host: string) => ({ root: host, public: host, private: host });

/** First link: description, errors, pages, and the integers in which transactions count. */
export class LighterCore extends LighterApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'lighter',
      name: 'Lighter',
      countries: [],
      version: 'v1',
      rateLimit: 1000,
      hostname: 'zklighter.elliot.ai',
      pro: true,
      dex: true,
      quoteJsonNumbers: false,
      orderRules: { idParameters: { cancelOrder: ['clientOrderId', 'client_order_index'] } },
      listRules: {
        fetchClosedOrders: { most: MOST_ENTRIES, picks: 'since until', turns: byCursor('next_cursor') },
        fetchMyTrades: { most: MOST_ENTRIES, picks: 'since', turns: byCursor('next_cursor') },
        fetchDeposits: payments,
        fetchOpenOrders: ofAnyLength,
        fetchTransfers: payments,
        fetchWithdrawals: payments,
      },
      has,
      timeframes: Object.fromEntries('1m 5m 15m 30m 1h 4h 12h 1d 1w'.split(' ').map((name) => [name, name])),
      urls: {
        api: addressesAt('https://mainnet.{hostname}'),
        test: addressesAt('https://testnet.{hostname}'),
        www: 'https://lighter.xyz',
        doc: 'https://apidocs.lighter.xyz',
        fees: 'https://docs.lighter.xyz',
        referral: { url: undefined, discount: 0.1 },
      },
      api,
      requiredCredentials: { apiKey: false, secret: false, privateKey: true },
      secretOptions: ['auths'],
      fees: { taker: 0, maker: 0 },
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override setSandboxMode(enabled: boolean): void {
    super.setSandboxMode(enabled);
    this.options.chainId = enabled ? chainIds.test : chainIds.main;
  }

  override checkResponse(response: Dict, message: string) {
    const code = this.safeText(response, 'code');
    if (code === undefined || this.isAccepted(response)) return;
    this.throwMatchedException(message, { broad: this.safeString(response, 'msg'), exact: code });
  }

  /** A transaction gets no id in return, only this word of success. */
  protected isAccepted(response: Dict): boolean {
    return ['0', '200'].includes(this.safeString(response, 'code', ''));
  }

  /** The records of a list, each with the cursor of the next page if there is one. */
  protected listOf(response: Dict | string, key: string, cursorKey = 'cursor'): Dict[] {
    if (typeof response === 'string') return this.recordsOf(response);
    const cursor = this.safeText(response, cursorKey);
    const records = this.safeRecords(response, key);
    return cursor === undefined ? records : records.map((raw) => ({ ...raw, [cursorKey]: cursor }));
  }

  protected cappedLimit(limit: Int): number {
    return Math.min(limit ?? MOST_ENTRIES, MOST_ENTRIES);
  }

  pow(base: string, exponent: string | number): string {
    const count = this.parseToInt(exponent);
    if (!(count >= 0)) throw new BadRequest(`${this.id} pow() requires m > 0.`);
    if (count > 100) throw new BadRequest(`${this.id} pow() requires m < 100.`);
    let power = '1';
    for (let step = 0; step < count; step++) power = Precise.stringMul(power, base);
    return power;
  }

  /** The amount in units of its last decimal, cut. */
  protected inUnits(amount: string, decimals: number): number {
    return this.wholeNumber(this.parseToInt(Precise.stringMul(amount, this.pow('10', decimals))));
  }

  /** For what is signed: a value below zero or beyond 2^53 would be signed as another one, and raises. */
  protected wholeNumber(value: unknown): number {
    return Number(this.integerWithin(value, 53));
  }
}
