import { BadRequest } from '../../base/errors.ts';
import type { Currency, Dict, Transfer } from '../../base/records.ts';
import { KrakenfuturesOrders } from './orders.ts';

/** Money that changes accounts. */
export class KrakenfuturesFunds extends KrakenfuturesOrders {
  /** From the cash account to the user's spot wallet. */
  async transferOut(code: string, amount: number, params: Dict = {}): Promise<Transfer> {
    return this.transfer(code, amount, 'future', 'spot', params);
  }

  /** The accounts are "cash", "flex" or a market's symbol; "spot" only takes from "cash". General retry settings never repeat it. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const currency = this.currency(code);
    if (fromAccount === 'spot')
      throw new BadRequest(`${this.id} transfer does not yet support transfers from spot`);
    const accounts = { fromAccount: this.parseAccount(fromAccount), toAccount: this.parseAccount(toAccount) };
    if (toAccount === 'spot' && accounts.fromAccount !== 'cash') {
      throw new BadRequest(`${this.id} transfer cannot transfer from ${fromAccount} to ${toAccount}`);
    }
    const request = { amount, ...accounts, unit: currency.id };
    const response = await this.privatePostTransfer({ ...request, ...params });
    const transfer = this.parseTransfer(response, currency);
    // The exchange gives no id.
    this.requireProof('transfer', transfer.status !== 'error' && transfer.status);
    return { ...transfer, amount, fromAccount, toAccount };
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      id: undefined,
      timestamp: this.timeOf(raw, 'serverTime'),
      datetime: this.safeString(raw, 'serverTime'),
      currency: currency?.code,
      status: this.translate({ success: 'ok' }, this.safeString(raw, 'result')),
      info: raw,
    });
  }
}
