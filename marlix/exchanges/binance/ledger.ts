/*
 * Reads the records of money moving through the futures and options wallets and gives them one
 * shape. The type and side are settled first, since futures accounts answer through their income
 * endpoints and options through their bills. Funding payments come from the same income endpoints,
 * narrowed by incomeType, but get a parser of their own. Each parameter that steers the choice is
 * taken out on the way, and what remains is sent along with the request.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  FundingHistoryEntry,
  Int,
  LedgerEntry,
  Market,
  Str,
} from '../../base/records.ts';
import { BinanceMargin } from './margin.ts';
import type { FuturesAccount, Routes } from './routing.ts';

/**
 * Shared by fetchLedger and fetchFundingHistory, so a change of an endpoint here affects both.
 */
const incomes: Routes<FuturesAccount> = {
  linear: 'fapiPrivateGetIncome',
  inverse: 'dapiPrivateGetIncome',
  portfolioLinear: 'papiGetUmIncome',
  portfolioInverse: 'papiGetCmIncome',
};

/**
 * One table serves bills and incomes, as parseLedgerEntry looks up whichever of type and
 * incomeType the record has. Many kinds fall together: FUNDING_FEE and OPTIONS_PREMIUM_FEE both
 * become 'fee', while COMMISSION stays apart.
 */
const entryTypes = {
  FEE: 'fee',
  FUNDING_FEE: 'fee',
  SPECIAL_FUNDING_FEE: 'fee',
  OPTIONS_PREMIUM_FEE: 'fee',
  POSITION_LIMIT_INCREASE_FEE: 'fee',
  CONTRACT: 'trade',
  REALIZED_PNL: 'trade',
  TRANSFER: 'transfer',
  CROSS_COLLATERAL_TRANSFER: 'transfer',
  INTERNAL_TRANSFER: 'transfer',
  COIN_SWAP_DEPOSIT: 'deposit',
  COIN_SWAP_WITHDRAW: 'withdrawal',
  OPTIONS_SETTLE_PROFIT: 'settlement',
  DELIVERED_SETTELMENT: 'settlement',
  WELCOME_BONUS: 'cashback',
  CONTEST_REWARD: 'cashback',
  COMMISSION_REBATE: 'rebate',
  API_REBATE: 'rebate',
  REFERRAL_KICKBACK: 'referral',
  COMMISSION: 'commission',
};

/** What has come into and gone out of the futures and options wallets. */
export class BinanceLedger extends BinanceMargin {
  /** `params.type` or `subType` chooses the wallet; that of options needs a code. */
  override async fetchLedger(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<LedgerEntry[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchLedger', params)) {
      // Entries of different types may share an id.
      return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, params, undefined, false);
    }
    const currency = this.currencyOrNull(code);
    // The order matters: each step passes on the params without what it has read, and the side
    // depends on the type found before it.
    const [type, afterType] = this.handleMarketTypeAndParams('fetchLedger', undefined, params);
    const [side, afterSide] = this.handleSide('fetchLedger', undefined, type, afterType);
    const [endTime, others] = this.handleParamInteger(afterSide, 'until');
    const { account, query } = this.futuresRoute('fetchLedger', side ?? 'linear', others);
    const request = { startTime: since, limit, endTime };
    // Options return within this branch. The route above was worked out for them as well, but only
    // its query is used, not its account.
    if (type === 'option') {
      this.checkRequiredArgument('fetchLedger', currency, 'code');
      const bills = await this.eapiPrivateGetBill({ ...request, currency: currency.id, ...query });
      return this.parseLedger(bills, currency, since, limit);
    }
    if (side === undefined) throw new NotSupported(`${this.id} fetchLedger() supports contract wallets only`);
    // The request names no currency, so the code given by the caller reaches only parseLedger.
    return this.parseLedger(await this[incomes[account]]({ ...request, ...query }), currency, since, limit);
  }

  override async fetchLedgerEntry(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchLedgerEntry', undefined, params);
    // Only options bills are looked up by id here, so other types are refused before a request is
    // made.
    if (type !== 'option')
      throw new BadRequest(`${this.id} fetchLedgerEntry() can only be used for type option`);
    this.checkRequiredArgument('fetchLedgerEntry', code, 'code');
    const currency = this.currency(code);
    const response = await this.eapiPrivateGetBill({ recordId: id, currency: currency.id, ...query });
    return this.parseLedgerEntry(this.recordOf(response), currency);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(entryTypes, type);
  }

  /**
   * Bills have amount, id, type and createDate where incomes have income, tranId, incomeType and
   * time; each pair is read as one field.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const change = this.safeString2(raw, 'amount', 'income');
    // The sign moves into the direction: an income of '-0.5' becomes 'out' with the amount '0.5'.
    // A change of '0' counts as 'out'. The amount stays a string here, which avoids rounding.
    const entry = {
      info: raw,
      id: this.safeString2(raw, 'id', 'tranId'),
      direction: Precise.stringLe(change, '0') ? 'out' : 'in',
      referenceId: this.safeString(raw, 'tradeId'),
      type: this.parseLedgerEntryType(this.safeString2(raw, 'type', 'incomeType')),
      amount: Precise.stringAbs(change),
      timestamp: this.safeInteger2(raw, 'createDate', 'time'),
    };
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeText(raw, 'asset'), currency));
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The symbol may be left out, but one that is given must be a swap.
    if (market && !market.swap) {
      throw new NotSupported(`${this.id} fetchFundingHistory() supports swap contracts only`);
    }
    const route = this.contractRoute('fetchFundingHistory', market, params);
    // The incomeType is what narrows the general income list to funding payments. Params are
    // spread over these terms later, so an incomeType given there would replace it.
    const terms = { incomeType: 'FUNDING_FEE', symbol: market?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, route.query);
    return this.parseIncomes(
      await this[incomes[route.account]]({ ...request, ...query }),
      market,
      since,
      limit,
    );
  }

  /**
   * The amount keeps its sign, so -0.5 stays -0.5, whereas a ledger entry splits it into direction
   * and size.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.marketOf(raw, market, 'swap').symbol,
      code: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      timestamp: this.safeInteger(raw, 'time'),
      id: this.safeString(raw, 'tranId'),
      amount: this.safeNumber(raw, 'income'),
    });
  }
}
