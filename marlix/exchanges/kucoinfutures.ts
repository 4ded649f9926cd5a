/*
 * Presents KuCoin with contracts as the default markets, by laying its own description over that
 * of kucoin. Orders and most other calls are inherited; only the source of bids and asks and the
 * transfers differ. A transfer has the futures account at one end, and its direction chooses
 * between two endpoints.
 */
import { BadRequest, NotSupported } from '../base/errors.ts';
import { TRUNCATE } from '../base/precision.ts';
import type { Dict, Strings } from '../base/records.ts';
import { kucoin } from './kucoin/index.ts';

/**
 * The exchange's words for the accounts outside futures. They go out as recAccountType or
 * payAccountType.
 */
const transferTypes = { spot: 'TRADE', funding: 'MAIN' };
/**
 * All three names mean the one futures account.
 */
const contractAccounts = new Set(['future', 'swap', 'contract']);

export const kucoinfuturesDescription = {
  id: 'kucoinfutures',
  name: 'KuCoin Futures',
  has: {
    spot: false,
    margin: false,
    swap: true,
    future: true,
    option: undefined,
    editOrder: false,
    fetchBidsAsks: true,
    fetchL3OrderBook: false,
  },
  urls: { www: 'https://futures.kucoin.com' },
  options: {
    fetchMarkets: { types: ['swap', 'future', 'contract'], fetchTickersFees: false },
    defaultType: 'swap',
  },
};

/** The same exchange with contracts as the usual markets. */
export class kucoinfutures extends kucoin {
  override describe(): Dict {
    // Where both descriptions set a value, the one given here wins.
    return this.deepExtend(super.describe(), kucoinfuturesDescription);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // The method stands before params, so a caller can still choose another.
    return this.fetchTickers(symbols, { method: 'futuresPublicGetAllTickers', ...params });
  }

  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    const toType = this.parseTransferType(toAccount);
    const leavesFutures = toType === 'TRADE' || toType === 'MAIN';
    // Checked before any request: the endpoint for outgoing money has no field for the source, so
    // a wrong fromAccount would go unnoticed.
    if (leavesFutures && !contractAccounts.has(fromAccount)) {
      throw new NotSupported(
        `${this.id} transfer() to ${toAccount} takes the money from the futures account, not from ${fromAccount}`,
      );
    }
    await this.loadMarkets();
    const currency = this.currency(code);
    // Cut, not rounded up, so no more is moved than was asked. The returned amount is this text,
    // not the argument.
    const amountText = this.currencyToPrecision(code, amount, undefined, TRUNCATE);
    const request = { currency: currency.id, amount: amountText };
    let response: Dict;
    if (leavesFutures) {
      response = await this.futuresPrivatePostTransferOut({ ...request, recAccountType: toType, ...params });
    } else if (contractAccounts.has(toAccount)) {
      // Incoming money needs its source named, as the target is fixed.
      const payAccountType = this.parseTransferType(fromAccount);
      response = await this.futuresPrivatePostTransferIn({ ...request, payAccountType, ...params });
    } else {
      throw new BadRequest(
        `${this.id} transfer() only supports transfers between future/swap, spot and funding accounts`,
      );
    }
    const transfer = this.parseTransfer(response.data, currency);
    // Not every one of these answers carries an id.
    if (!['200000', '200'].includes(this.safeString(response, 'code', ''))) this.requireTransferId(transfer);
    return { ...transfer, amount: this.parseNumber(amountText), fromAccount, toAccount };
  }

  parseTransferType(account: string): string {
    return this.translate(transferTypes, account);
  }
}
