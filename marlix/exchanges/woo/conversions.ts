/*
 * Lists the convertible currencies, asks for a quote, accepts it and reads back past conversions.
 * The usual path is fetchConvertQuote, whose record carries the quote id, then createConvertTrade
 * with that id; the same id later finds the trade through fetchConvertTrade. Quotes and finished
 * conversions pass through one parser, which knows the field names of both.
 */
import type { Conversion, Currencies, Currency, Dict, Int, Num, Str } from '../../base/records.ts';
import { isSuccess } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooFunds } from './funds.ts';

/** Changes one currency for another at a quoted price. */
export class WooConversions extends WooFunds {
  override async fetchConvertCurrencies(params: Dict = {}): Promise<Currencies> {
    await this.loadMarkets();
    const response = await this.v3PrivateGetConvertAssetInfo(params);
    const currencies = this.safeRecords(response, 'rows').map((raw) => {
      const id = this.safeString(raw, 'token');
      return this.safeCurrencyStructure({
        info: raw,
        id,
        code: this.safeCurrencyCode(id),
        precision: this.safeNumber(raw, 'tick'),
        limits: { amount: { min: undefined, max: undefined } },
        created: this.safeTimestamp(raw, 'createdTime'),
      });
    });
    // Callers look a currency up by its code, so the list becomes a dictionary keyed by it.
    return this.indexBy(currencies, 'code');
  }

  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    await this.loadMarkets();
    // The codes themselves are sent as token names, in upper case. The same strings then find the
    // currencies for the parser.
    const [sellToken, buyToken] = [fromCode.toUpperCase(), toCode.toUpperCase()];
    const request = { sellToken, buyToken, sellQuantity: this.numberToString(amount) };
    const { data } = await this.v3PrivateGetConvertRfq({ ...request, ...params });
    return this.parseConversion(
      this.recordOf(data),
      this.safeCurrency(sellToken),
      this.safeCurrency(buyToken),
    );
  }

  override async createConvertTrade(
    quoteId: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // The quote id alone identifies the trade. The codes and the amount are not sent, so changing
    // them here has no effect on the request.
    const response = await this.v3PrivatePostConvertRft({ quoteId, ...params });
    // The success flag is put to the test before the answer is read as a conversion.
    this.requireProof('createConvertTrade', isSuccess(response));
    return this.parseConversion(this.recordOf(response.data));
  }

  override async fetchConvertTrade(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.v3PrivateGetConvertTrade({ quoteId: id, ...params });
    return this.parseConversion(this.recordOf(response.data));
  }

  override async fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Caller params left over here are spread last into the request, so they win over a field of
    // the same name.
    const [request, query] = this.handleUntilOption('endTime', { startTime: since, size: limit }, params);
    const { data } = await this.v3PrivateGetConvertTrades({ ...request, ...query });
    return this.parseConversions(
      this.safeRecords(data, 'tradeVos'),
      code,
      'sellAsset',
      'buyAsset',
      since,
      limit,
    );
  }

  /** Of each two names the first is that of a quote, the second that of a conversion that was carried out. */
  override parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion {
    // A quote's timestamp is its expireTimestamp, not the time it was made; a row without that
    // field uses createdTime. The given currencies back up the codes, while the amounts come from
    // the row alone.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'quoteId'),
      timestamp: this.safeInteger2(raw, 'expireTimestamp', 'createdTime'),
      fromCurrency: this.safeCurrencyCode(this.safeString2(raw, 'sellToken', 'sellAsset'), fromCurrency),
      fromAmount: this.safeNumber2(raw, 'sellQuantity', 'sellAmount'),
      toCurrency: this.safeCurrencyCode(this.safeString2(raw, 'buyToken', 'buyAsset'), toCurrency),
      toAmount: this.safeNumber2(raw, 'buyQuantity', 'buyAmount'),
      price: this.safeNumber(raw, 'buyPrice'),
      fee: undefined,
    });
  }
}
