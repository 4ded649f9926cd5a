// Orders, trades, transactions and other records that come in rows: woo, modetrade and woofipro.
import { DuplicateOrderId, OrderNotFound } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, FundingRateHistoryEntry, Int, Market, OHLCV, Str, Trade } from '../../base/records.ts';
import { timeOf } from './rowsAndAlgoOrders.ts';

const orderStatuses = {
  NEW: 'open',
  PARTIAL_FILLED: 'open',
  INCOMPLETE: 'open',
  EDIT_SENT: 'open',
  FILLED: 'closed',
  COMPLETED: 'closed',
  CANCEL_SENT: 'canceled',
  CANCEL_ALL_SENT: 'canceled',
  CANCELLED: 'canceled',
  REJECTED: 'rejected',
};

/** By order type. */
const timesInForce = { ioc: 'IOC', fok: 'FOK', post_only: 'PO' };

const transactionStatuses = {
  NEW: 'pending',
  CONFIRMING: 'pending',
  PROCESSING: 'pending',
  COMPLETED: 'ok',
  SUCCEEDED: 'ok',
  CANCELED: 'canceled',
  FAILED: 'failed',
};

const ledgerTypes = { BALANCE: 'transaction', COLLATERAL: 'transfer' };

const addressOfOrder = /[/-](order|algoOrder)([/?]|$)/;

/** The code for missing data also comes where the order lives: "The order is processing". */
const saysThatOrderIsGone = /found|completed|terminated/i;

/** What {@link withRowRecords} adds to the members of an exchange, whose interface extends this. */
export interface RowRecords {
  parseOrderStatus(status: Str): Str;
  parseTimeInForce(type: Str): Str;
  parseTransactionStatus(status: Str): Str;
  parseLedgerEntryType(type: Str): Str;
  encodeMarginMode(marginMode: Str): Str;
  /** The fee of a record that names an amount. Of several keys the first that is present counts. */
  parseTokenAndFeeTemp(
    raw: Dict,
    currencyKeys: string | string[],
    costKeys: string | string[],
  ): Dict | undefined;
}

/**
 * The words and records that woo and the venues of the Orderly network have alike. The network writes the names of
 * fields in snake case, woo in camel case.
 */
export function withRowRecords<Base extends new (...settings: any[]) => Exchange>(BaseClass: Base): Base {
  class Records extends BaseClass implements RowRecords {
    /** Two codes speak of data only; where a request names or places an order, it is that order. */
    override handleErrors(...answer: Parameters<Exchange['handleErrors']>): unknown {
      const [, , url, method, , body, response] = answer;
      const code = addressOfOrder.test(url) ? this.safeString(response, 'code') : undefined;
      if (code === '-1007' && method === 'POST') throw new DuplicateOrderId(`${this.id} ${body}`);
      if (code === '-1006' && method !== 'POST' && saysThatOrderIsGone.test(response.message)) {
        throw new OrderNotFound(`${this.id} ${body}`);
      }
      return super.handleErrors(...answer);
    }

    override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
      return this.fetchOrders(symbol, since, limit, { ...params, status: 'INCOMPLETE' });
    }

    override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
      return this.fetchOrders(symbol, since, limit, { ...params, status: 'COMPLETED' });
    }

    override async fetchFundingInterval(symbol: string, params: Dict = {}) {
      return this.fetchFundingRate(symbol, params);
    }

    override parseOHLCV(raw: Dict, market?: Market): OHLCV {
      return [
        this.safeInteger2(raw, 'start_timestamp', 'startTimestamp'),
        this.safeNumber(raw, 'open'),
        this.safeNumber(raw, 'high'),
        this.safeNumber(raw, 'low'),
        this.safeNumber(raw, 'close'),
        this.safeNumber(raw, 'volume'),
      ];
    }

    override parseTrade(raw: Dict, market?: Market): Trade {
      const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
      // Only the user's own trades have an id.
      const id = this.safeString(raw, 'id');
      return this.safeTrade(
        {
          id,
          order: this.safeString2(raw, 'order_id', 'orderId'),
          timestamp: timeOf(raw, 'executed_timestamp') ?? timeOf(raw, 'executedTimestamp'),
          symbol: own.symbol,
          side: this.safeStringLower(raw, 'side'),
          takerOrMaker: id && (this.safeString2(raw, 'is_maker', 'isMaker') === '1' ? 'maker' : 'taker'),
          price: this.safeString2(raw, 'executed_price', 'executedPrice'),
          amount: this.safeString2(raw, 'executed_quantity', 'executedQuantity'),
          fee: this.parseTokenAndFeeTemp(raw, ['fee_asset', 'feeAsset'], 'fee'),
          info: raw,
        },
        own,
      );
    }

    override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
      return this.withDatetimes({
        info: raw,
        symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
        fundingRate: this.safeNumber2(raw, 'funding_rate', 'fundingRate'),
        timestamp: this.safeInteger2(raw, 'funding_rate_timestamp', 'fundingRateTimestamp'),
      });
    }

    parseOrderStatus(status: Str): Str {
      return this.translate(orderStatuses, status);
    }

    parseTimeInForce(type: Str): Str {
      return this.safeString(timesInForce, type ?? '');
    }

    parseTransactionStatus(status: Str): Str {
      return this.translate(transactionStatuses, status);
    }

    parseLedgerEntryType(type: Str): Str {
      return this.translate(ledgerTypes, type);
    }

    encodeMarginMode(marginMode: Str): Str {
      return this.translate({ cross: 'CROSS', isolated: 'ISOLATED' }, marginMode);
    }

    parseTokenAndFeeTemp(raw: Dict, currencyKeys: string | string[], costKeys: string | string[]) {
      const cost = this.safeStringN(raw, [costKeys].flat());
      if (!cost) return undefined;
      return { cost, currency: this.safeCurrencyCode(this.safeStringN(raw, [currencyKeys].flat())) };
    }
  }
  return Records;
}
