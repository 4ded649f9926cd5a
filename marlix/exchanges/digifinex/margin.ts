import { Precise } from '../../base/precise.ts';
import type {
  BorrowInterest,
  BorrowRate,
  BorrowRates,
  Currency,
  Dict,
  Int,
  Market,
  Str,
} from '../../base/records.ts';
import { DigifinexFunds } from './funds.ts';

/** The exchange tells no rates: this one, for a day, stands for all currencies. */
const BORROW_RATE = 0.001;
const DAY = 86_400_000;

/** What is borrowed on margin, and at which rate. */
export class DigifinexMargin extends DigifinexFunds {
  /** Only with a `symbol` do the records have a currency. */
  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateSpotGetMarginPositions({ symbol: market?.id, ...params });
    const interests = this.parseBorrowInterests(this.listOf(response, 'positions'), market);
    return this.filterByCurrencySinceLimit(interests, code, since, limit);
  }

  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    const amount = this.safeString(raw, 'amount');
    const ownShare = Precise.stringDiv(amount, this.safeString(raw, 'leverage_ratio'));
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      currency: market?.base,
      amountBorrowed: this.parseNumber(Precise.stringSub(amount, ownShare)),
      interestRate: BORROW_RATE,
    };
  }

  /** The rate is an assumed 0.1 % a day: the exchange tells none. */
  override async fetchCrossBorrowRate(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const entries = this.listOf(await this.privateSpotGetMarginAssets(params), 'list');
    return this.parseBorrowRate(entries.findLast((raw) => raw.currency === code) ?? {}, currency);
  }

  /** The rate is an assumed 0.1 % a day: the exchange tells none. */
  override async fetchCrossBorrowRates(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBorrowRates(
      this.listOf(await this.privateSpotGetMarginAssets(params), 'list'),
      'currency',
    );
  }

  parseBorrowRates(entries: Dict[], currencyKey: string): BorrowRates {
    const rates = entries.map((raw) =>
      this.parseBorrowRate(raw, this.safeCurrency(this.safeString(raw, currencyKey))),
    );
    return this.indexBy(rates, 'currency');
  }

  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    return this.withDatetimes({
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      rate: BORROW_RATE,
      period: DAY,
      timestamp: this.milliseconds(),
    });
  }
}
