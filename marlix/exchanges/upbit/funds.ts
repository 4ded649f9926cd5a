/*
 * Reads balances, provides deposit addresses, withdraws coins or KRW, and looks up deposits and
 * withdrawals. Currency codes are turned into the exchange's ids before a request and back again
 * when the answer is read, which is why the markets are loaded first. The answers to a withdrawal
 * and to a lookup by id both go through `parseTransaction`, so a change there reaches all of them.
 * Making an address may take several calls: `createDepositAddress` raises an error while the
 * exchange is still at work.
 */
import { AddressPending, ArgumentsRequired } from '../../base/errors.ts';
import type {
  Currency,
  DepositAddress,
  DepositAddresses,
  Dict,
  Int,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import { UpbitOrders } from './orders.ts';

/**
 * The keys are in lower case, as `parseTransaction` lowers the state before the lookup. A refund
 * under way is still pending; once finished it counts as failed, because the transfer did not take
 * place.
 */
const transactionStatuses = {
  submitting: 'pending',
  submitted: 'pending',
  waiting: 'pending',
  almost_accepted: 'pending',
  processing: 'pending',
  screening: 'pending',
  travel_rule_suspected: 'pending',
  waiting_refund: 'pending',
  refunding: 'pending',
  rejected: 'failed',
  refunded: 'failed',
  accepted: 'ok',
  done: 'ok',
  canceled: 'canceled',
  cancelled: 'canceled',
};

/** Balance, deposits and withdrawals. */
export class UpbitFunds extends UpbitOrders {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetAccounts(params));
  }

  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      // The exchange tells the free and the locked part separately: balance "3" with locked "1"
      // becomes free 3 and used 1. No total is set here; that is left to `safeBalance`.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'balance'),
        used: this.safeString(raw, 'locked'),
      });
    }
    return this.safeBalance(balance);
  }

  /** By currency code; addresses that are still being made are left out. */
  override async fetchDepositAddresses(codes?: Strings, params: Dict = {}): Promise<DepositAddresses> {
    await this.loadMarkets();
    const entries = this.recordsOf(await this.privateGetDepositsCoinAddresses(params));
    // Entries without an address have to go before the parsing, which puts every address through
    // `checkAddress`.
    return this.parseDepositAddresses(
      entries.filter((raw) => this.safeText(raw, 'deposit_address')),
      codes,
    );
  }

  /** Needs the parameter `network`, as the exchange calls it. A deposit needs the `tag` too, if there is one. */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    if (network === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchDepositAddress requires params["network"]`);
    }
    // The network code is translated to the exchange's id for this currency. The remaining
    // parameters are spread after it, so a `net_type` among them takes its place.
    const request = { currency: currency.id, net_type: this.networkCodeToId(network, currency.code) };
    const response = await this.privateGetDepositsCoinAddress({ ...request, ...query });
    return this.checkDepositNetwork(this.parseDepositAddress(response, currency), network);
  }

  /** Raises `AddressPending` until the address is there. The chain is chosen by the exchange's own `net_type`. */
  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const query = this.withoutNetwork('createDepositAddress', currency, params);
    const response = await this.privatePostDepositsGenerateCoinAddress({ currency: currency.id, ...query });
    // A `message` marks an answer without a finished address, so it must not reach the parser.
    if (!response.message) return this.parseDepositAddress(response, currency);
    throw new AddressPending(
      `${this.id} is generating ${code} deposit address, call fetchDepositAddress or createDepositAddress one more time later to retrieve the generated address`,
    );
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    // The code is settled first because the network id is translated with respect to that
    // currency.
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'net_type'), code),
      address: this.checkAddress(this.safeText(raw, 'deposit_address')),
      tag: this.safeText(raw, 'secondary_address'),
    };
  }

  /**
   * `amount` is in the currency `code`. Coins need the parameter `network`, as the exchange calls it. KRW goes to the
   * user's bank account, whatever the address. General retry settings never repeat it.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const isCoin = code !== 'KRW';
    // Tells the shared preparation which of the three a request will carry; for KRW it is none of
    // them.
    const sends = { address: isCoin, tag: isCoin, network: isCoin };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // As a number, 0.0000001 would stand in the body in another form than in the hash.
    const sum = { amount: this.numberToString(amount) };
    // A KRW request holds just the amount and the remaining parameters. It returns here, before a
    // network is demanded.
    if (!isCoin) {
      const response = await this.privatePostWithdrawsKrw({ ...sum, ...query });
      return this.requireWithdrawalId(this.parseTransaction(response, currency));
    }
    // `net_type` is taken out of the parameters because `rest` is spread last below; left in, the
    // caller's spelling would replace the one in capitals.
    const [ownNetwork, rest] = this.handleParamString(query, 'net_type');
    // The exchange's own parameter goes before the general one; an empty text falls through to
    // `network`. A `net_type` of "trx" is sent as "TRX".
    const chain = ownNetwork || network;
    if (!chain) throw new ArgumentsRequired(`${this.id} withdraw() requires a network argument`);
    const destination = {
      net_type: chain.toUpperCase(),
      currency: currency.id,
      address,
      secondary_address: memo,
    };
    const response = await this.privatePostWithdrawsCoin({ ...sum, ...destination, ...rest });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // `since` is not sent. It is applied to the records of this one answer, so with a limit of 10
    // it can pick only from those 10.
    const response = await this.privateGetDeposits({ currency: currency?.id, limit, ...params });
    return this.parseTransactions(response, currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetWithdraws({ currency: currency?.id, limit, ...params });
    return this.parseTransactions(response, currency, since, limit);
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // An empty id is sent as undefined, which leaves room to name the deposit by another field in
    // `params`.
    const response = await this.privateGetDeposit({
      uuid: id || undefined,
      currency: currency?.id,
      ...params,
    });
    return this.parseTransaction(response, currency);
  }

  override async fetchWithdrawal(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // As with deposits, an empty id gives way to whatever field in `params` names the withdrawal.
    const response = await this.privateGetWithdraw({
      uuid: id || undefined,
      currency: currency?.id,
      ...params,
    });
    return this.parseTransaction(response, currency);
  }

  parseTransactionStatus(state: Str): Str {
    return this.translate(transactionStatuses, state);
  }

  /**
   * Reads deposits and withdrawals alike. The fee is taken to be in the currency of the transfer:
   * a record in BTC with amount 5 and fee 0.1 has both in BTC.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    // Only "withdraw" is renamed; another type, such as "deposit", is kept as it came.
    const type = this.safeString(raw, 'type');
    // Without a creation time the time of completion stands in as the timestamp. `updated` comes
    // from the completion alone.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'uuid'),
      txid: this.safeString(raw, 'txid'),
      type: type === 'withdraw' ? 'withdrawal' : type,
      timestamp: this.parse8601(this.safeString2(raw, 'created_at', 'done_at')),
      updated: this.parse8601(raw.done_at),
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeStringLower(raw, 'state')),
      fee: { currency: code, cost: this.safeNumber(raw, 'fee') },
    });
  }
}
