/*
 * Quotes and carries out conversions between coins, lists past ones and tells which coins can be
 * converted. A conversion takes two steps: `fetchConvertQuote` gives a price, an amount and an id,
 * and `createConvertTrade` needs all three back. Quotes, trades and history entries pass through
 * `parseConversion`, so they have the same shape.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Conversion, Currencies, Currency, Dict, Int, Num, Str } from '../../base/records.ts';
import { BitgetMargin } from './margin.ts';

/** Changes one coin into another at a quoted price. */
export class BitgetConversions extends BitgetMargin {
  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    await this.loadMarkets();
    // Kept apart from `params` because its coin ids are needed again when the answer is parsed.
    const request = this.conversionRequest(fromCode, toCode, amount);
    const response = await this.privateConvertGetV2ConvertQuotedPrice({ ...request, ...params });
    return this.parseAnswerTo(request, response);
  }

  /** Requires the quote's `price` and `toAmount` as parameters. */
  override async createConvertTrade(
    id: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // Each value is accepted under its unified name or the exchange's own, and taken out of the
    // parameters so that it is not sent twice.
    const [cnvtPrice, rest] = this.handleParamString2(params, 'price', 'cnvtPrice');
    const [toCoinSize, query] = this.handleParamString2(rest, 'toAmount', 'toCoinSize');
    // Both terms of the quote are checked before the trade is posted.
    if (cnvtPrice === undefined)
      throw new ArgumentsRequired(`${this.id} createConvertTrade() requires a price parameter`);
    if (toCoinSize === undefined) {
      throw new ArgumentsRequired(`${this.id} createConvertTrade() requires a toAmount parameter`);
    }
    const request = {
      traceId: id,
      ...this.conversionRequest(fromCode, toCode, amount),
      toCoinSize,
      cnvtPrice,
    };
    const response = await this.privateConvertPostV2ConvertTrade({ ...request, ...query });
    // Success must be shown before the answer is parsed, so a refused conversion is not returned
    // as a trade.
    this.requireProof('createConvertTrade', this.isSuccess(response));
    return this.parseAnswerTo(request, response);
  }

  /**
   * Looks up the exchange's ids for both coins, so the markets must be loaded beforehand.
   */
  private conversionRequest(fromCode: string, toCode: string, amount: Num) {
    return {
      fromCoin: this.currencyId(fromCode),
      toCoin: this.currencyId(toCode),
      fromCoinSize: this.numberToString(amount),
    };
  }

  /**
   * The coins of the request stand in for those that the answer does not name.
   */
  private parseAnswerTo({ fromCoin, toCoin }: Dict, response: Dict): Conversion {
    return this.parseConversion(
      this.firstOf(response),
      this.safeCurrency(fromCoin),
      this.safeCurrency(toCoin),
    );
  }

  /** Without `since` those of the last 90 days. */
  override async fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The range ends now unless the parameters name another end, which the next step puts into
    // `endTime`.
    const terms = { startTime: this.startOf(since, params), endTime: this.milliseconds(), limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.privateConvertGetV2ConvertConvertRecord({ ...request, ...query });
    // The raw records hold the exchange's ids, so the code is translated before it is matched
    // against `fromCoin` and `toCoin`.
    const coin = code && this.currencyId(code);
    return this.parseConversions(this.listOf(response, 'dataList'), coin, 'fromCoin', 'toCoin', since, limit);
  }

  override parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion {
    return this.withDatetimes({
      info: raw,
      timestamp: this.safeInteger(raw, 'ts'),
      id: this.safeString2(raw, 'id', 'traceId'),
      fromCurrency: this.safeCurrencyCode(this.safeString(raw, 'fromCoin'), fromCurrency),
      fromAmount: this.safeNumber(raw, 'fromCoinSize'),
      toCurrency: this.safeCurrencyCode(this.safeString(raw, 'toCoin'), toCurrency),
      toAmount: this.safeNumber(raw, 'toCoinSize'),
      price: this.safeNumber(raw, 'cnvtPrice'),
      fee: this.safeNumber(raw, 'fee'),
    });
  }

  /** `withdraw` is no flag here but the amount that is available. */
  override async fetchConvertCurrencies(params: Dict = {}): Promise<Currencies> {
    await this.loadMarkets();
    // The least and greatest amounts become the limits of each coin.
    const currencies = this.listOf(await this.privateConvertGetV2ConvertCurrencies(params)).map((raw) =>
      this.safeCurrencyStructure({
        info: raw,
        id: this.safeString(raw, 'coin'),
        code: this.safeCurrencyCode(this.safeString(raw, 'coin')),
        withdraw: this.safeNumber(raw, 'available') as any,
        limits: {
          amount: { min: this.safeNumber(raw, 'minAmount'), max: this.safeNumber(raw, 'maxAmount') },
        },
      }),
    );
    // Returned as an object keyed by unified code, not as a list.
    return this.indexBy(currencies, 'code');
  }
}
