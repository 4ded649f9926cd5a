/*
 * Converts one currency into another at a quoted price, and creates, redeems and verifies gift
 * cards. A conversion takes two steps: the id from fetchConvertQuote goes to createConvertTrade,
 * which accepts the quote. Quotes, accepted trades, lookups and history all take their unified
 * form from parseConversion. Creating a trade or a card ends with requireProof, which is given an
 * identifier from the answer.
 */
import { ArgumentsRequired, BadRequest, ExchangeError } from '../../base/errors.ts';
import type { Conversion, Currencies, Currency, Dict, Int, Num, Str } from '../../base/records.ts';
import { BinanceFees } from './fees.ts';

/**
 * 30 days of 86,400,000 ms are 2,592,000,000 ms, both the default span of a history and the widest
 * one allowed.
 */
const LONGEST_HISTORY_MS = 30 * 86_400_000;
const LONGEST_PAGE = 1000;

/**
 * id and code come from the answer and may be undefined, while currency and amount repeat the
 * caller's arguments.
 */
interface GiftCode {
  info: Dict;
  /** The reference number, by which anyone can verify the card. */
  id: Str;
  /** Whoever has it can redeem the card. */
  code: Str;
  currency: string;
  amount: number;
}

/** Conversions without an order book, and gift cards. */
export class BinanceConversions extends BinanceFees {
  override async fetchConvertCurrencies(params: Dict = {}): Promise<Currencies> {
    await this.loadMarkets();
    const response = await this.sapiGetConvertAssetInfo(params);
    const currencies = this.recordsOf(response).map((raw) =>
      this.safeCurrencyStructure({
        info: raw,
        id: this.safeString(raw, 'asset'),
        code: this.safeCurrencyCode(this.safeString(raw, 'asset')),
        precision: this.safeTickSize(raw, 'fraction'),
        limits: { amount: { min: undefined, max: undefined } },
        created: undefined,
      }),
    );
    return this.indexBy(currencies, 'code');
  }

  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    // Checked before the markets are loaded, so a call without an amount fails before any request.
    this.requireAmount('fetchConvertQuote', amount);
    await this.loadMarkets();
    const request = { fromAsset: fromCode, toAsset: toCode, fromAmount: amount };
    const response = await this.sapiPostConvertGetQuote({ ...request, ...params });
    // The two currencies name the sides where the answer itself leaves out fromAsset or toAsset.
    return this.parseConversion(this.recordOf(response), this.currency(fromCode), this.currency(toCode));
  }

  /** Accepts the quote with that id. */
  override async createConvertTrade(
    id: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // The request identifies the trade by the quote's id alone; the codes serve only to label the
    // result.
    const response = this.recordOf(await this.sapiPostConvertAcceptQuote({ quoteId: id, ...params }));
    // A refusal can arrive as an ordinary answer with the status "FAIL", and would otherwise be
    // returned as a conversion.
    if (response.orderStatus === 'FAIL') throw new ExchangeError(`${this.id} ${this.json(response)}`);
    // The money has moved by now: a currency that is not loaded must not hide that.
    const [from, to] = [fromCode, toCode].map((code) => this.currencies[code] ?? this.safeCurrency(code));
    const conversion = this.parseConversion(response, from, to);
    // The id is orderId, or quoteId where that is absent.
    this.requireProof('createConvertTrade', conversion.id);
    return conversion;
  }

  private requireAmount(operation: string, amount: Num): void {
    if (this.valueIsDefined(amount)) return;
    throw new ArgumentsRequired(`${this.id} ${operation}() requires an amount argument`);
  }

  override async fetchConvertTrade(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.sapiGetConvertOrderStatus({ orderId: id, ...params });
    // No currencies are passed along, so both codes are read from the answer.
    return this.parseConversion(this.recordOf(response));
  }

  /** The last 30 days until `params.until`, or up to 30 from `since` on, without those that have failed. */
  override async fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The end defaults to now. Either name for it is taken out of the params, and query holds the
    // rest.
    const [endTime = this.milliseconds(), query] = this.handleParamInteger2(params, 'endTime', 'until');
    const startTime = since ?? endTime - LONGEST_HISTORY_MS;
    // Exactly 30 days pass, anything longer throws. A since of 40 days ago without an end is
    // refused, because the end is then the present.
    if (endTime - startTime > LONGEST_HISTORY_MS) {
      throw new BadRequest(
        `${this.id} fetchConvertTradeHistory () the max interval between startTime and endTime is 30 days.`,
      );
    }
    // The limit counts those that have not failed, unless it is the length of a page.
    const count = this.limitOfCaller(params, limit) === undefined ? limit : LONGEST_PAGE;
    // query comes last, so a limit given in params overrides count.
    const response = await this.sapiGetConvertTradeFlow({ startTime, endTime, limit: count, ...query });
    // Failed conversions go before the limit is applied to the parsed list: of 8 entries with 2
    // failed, a limit of 5 still leaves 5.
    const conversions = this.safeRecords(response, 'list').filter(
      ({ orderStatus }) => orderStatus !== 'FAIL',
    );
    return this.parseConversions(conversions, code, 'fromAsset', 'toAsset', since, limit);
  }

  /**
   * Reads several shapes of answer: the time is the first of three fields that is present, and
   * orderId goes before quoteId, so a record with both carries the order's id.
   */
  override parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion {
    return this.withDatetimes({
      info: raw,
      timestamp: this.safeIntegerN(raw, ['time', 'validTimestamp', 'createTime']),
      id: this.safeString2(raw, 'orderId', 'quoteId'),
      fromCurrency: this.safeCurrencyCode(this.safeString(raw, 'fromAsset'), fromCurrency),
      fromAmount: this.safeNumber(raw, 'fromAmount'),
      toCurrency: this.safeCurrencyCode(this.safeString(raw, 'toAsset'), toCurrency),
      toAmount: this.safeNumber(raw, 'toAmount'),
      price: undefined,
      fee: undefined,
    });
  }

  /** Turns so much of the balance into a gift card. */
  async createGiftCode(code: string, amount: number, params: Dict = {}): Promise<GiftCode> {
    this.requireAmount('createGiftCode', amount);
    await this.loadMarkets();
    // The card is requested by the exchange's own currency id, which needs the loaded markets.
    const response = await this.sapiPostGiftcardCreateCode({
      token: this.currency(code).id,
      amount,
      ...params,
    });
    const card = this.safeDict(response, 'data');
    const id = this.safeText(card, 'referenceNo');
    const giftCode = this.safeText(card, 'code');
    // Either the code or the reference number will do as proof that the card exists, since the
    // amount has then left the balance.
    this.requireProof('createGiftCode', giftCode ?? id);
    return { info: response, id, code: giftCode, currency: code, amount };
  }

  async redeemGiftCode(giftCode: string, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('redeemGiftCode', giftCode, 'giftCode');
    // The code passes through keepSecret on its way into the request, since holding it is enough
    // to redeem the card.
    return this.sapiPostGiftcardRedeemCode({ code: this.keepSecret(giftCode), ...params });
  }

  /**
   * Takes the id of a GiftCode, not its code, so a card can be checked without revealing what
   * redeems it.
   */
  async verifyGiftCode(referenceNo: string, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('verifyGiftCode', referenceNo, 'referenceNo');
    return this.sapiGetGiftcardVerify({ referenceNo, ...params });
  }
}
