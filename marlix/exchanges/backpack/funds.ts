/*
 * Reads the account's balances, positions, funding payments, deposits and withdrawals, and sends
 * new withdrawals. The fetch methods load the markets first, because symbols and currency codes
 * are resolved against them, and then hand the raw response to a parse method. Listed deposits,
 * listed withdrawals and the answer to a new withdrawal all pass through parseTransaction, so a
 * change there shows in all three. Where a request is built from several fields, the caller's
 * remaining parameters are spread last and replace a computed value of the same name.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  FundingHistoryEntry,
  Int,
  Market,
  Position,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import { BackpackOrders } from './orders.ts';

/**
 * The exchange's states are on the left, the common ones on the right. A transfer that waits for
 * identity or ownership details still counts as pending, a refund ends as canceled, and only
 * declined gives failed.
 */
const transactionStatuses = {
  confirmed: 'ok',
  initiated: 'pending',
  'information required': 'pending',
  ownershipVerificationRequired: 'pending',
  recipientInformationProvided: 'pending',
  recipientInformationRequired: 'pending',
  senderVerificationCompleted: 'pending',
  senderVerificationRequired: 'pending',
  cancelled: 'canceled',
  refunded: 'canceled',
  expired: 'canceled',
  declined: 'failed',
};

/** What the account holds, and money that comes and goes. */
export class BackpackFunds extends BackpackOrders {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetApiV1Capital(params));
  }

  /**
   * The response is keyed by currency id. Staked funds count as used together with the locked
   * ones: locked 1.5 and staked 2 give used 3.5. No total is set here.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const [id, raw] of this.entriesOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(raw, 'available'),
        used: Precise.stringAdd(this.safeString(raw, 'locked'), this.safeString(raw, 'staked')),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetApiV1Position(params);
    // An empty list of symbols is turned into undefined, so that it means no filter, just like a
    // list that was left out.
    return this.parsePositions(response, symbols?.length ? symbols : undefined);
  }

  /**
   * netQuantity is signed and the side is derived from it, while contracts and notional are
   * absolute. A netQuantity of -2 at a markPrice of 100 gives 2 contracts and a notional of 200.
   * Without netQuantity the size falls back to netExposureQuantity, and hedged stays undefined.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    const netQuantity = this.safeText(raw, 'netQuantity');
    const [side] = this.positionSideAndSize(netQuantity);
    const markPrice = this.safeString(raw, 'markPrice');
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'positionId'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.parse8601(raw.timestamp),
      side,
      hedged: netQuantity === undefined ? undefined : false,
      // The exposure includes the open orders.
      contracts: this.parseNumber(
        Precise.stringAbs(netQuantity ?? this.safeString(raw, 'netExposureQuantity')),
      ),
      entryPrice: this.safeNumber(raw, 'entryPrice'),
      markPrice: this.parseNumber(markPrice),
      notional: this.parseNumber(Precise.stringAbs(Precise.stringMul(netQuantity, markPrice))),
      initialMarginPercentage: this.safeNumber(raw, 'imf'),
      maintenanceMarginPercentage: this.safeNumber(raw, 'mmf'),
      realizedPnl: this.safeNumber(raw, 'pnlRealized'),
      unrealizedPnl: this.safeNumber(raw, 'pnlUnrealized'),
      liquidationPrice: this.safeNumber(raw, 'estLiquidationPrice'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The start time is not part of this request; since is applied by parseIncomes to what came
    // back.
    const response = await this.privateGetWapiV1HistoryFunding({ symbol: market?.id, limit, ...params });
    return this.parseIncomes(response, market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'userId'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.parse8601(raw.intervalEndTimestamp),
      amount: this.safeNumber(raw, 'quantity'),
      rate: this.safeNumber(raw, 'fundingRate'),
    });
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The common until is taken out of params and sent as to, beside since as from, so it does not
    // reach the exchange under its own name.
    const [to, query] = this.handleOptionAndParams(params, 'fetchDeposits', 'until');
    const response = await this.privateGetWapiV1CapitalDeposits({ from: since, limit, to, ...query });
    return this.parseTransactions(response, currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The end time is looked up under this method's own name, apart from the one for
    // fetchDeposits.
    const [to, query] = this.handleOptionAndParams(params, 'fetchWithdrawals', 'until');
    const response = await this.privateGetWapiV1CapitalWithdrawals({ from: since, limit, to, ...query });
    return this.parseTransactions(response, currency, since, limit);
  }

  /** The parameter `network` is required. No tag can be sent. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: true,
    });
    // Thrown before the request is posted, so nothing is withdrawn when the chain is unclear.
    if (networkId === undefined) throw new BadRequest(`${this.id} withdraw() requires a network parameter`);
    const response = await this.privatePostWapiV1CapitalWithdrawals({
      symbol: currency.id,
      quantity: this.numberToString(amount),
      address,
      blockchain: networkId,
      ...query,
    });
    // The answer is read like a listed withdrawal, but it must carry an id, since the caller needs
    // one to find the withdrawal again.
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * The fee is taken to be in the currency of the transfer itself. Only a missing fee leaves the
   * field undefined; a fee of 0 is kept as a cost of 0. The chain is read from source, else from
   * blockchain, and lower-cased before the lookup, as parseNetwork does with its ids: Solana is
   * looked up as solana. Without isInternal the transfer counts as external.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'symbol'), currency);
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'transactionHash'),
      currency: code,
      timestamp: this.parse8601(raw.createdAt),
      amount: this.safeNumber(raw, 'quantity'),
      network: this.networkIdToCode(this.safeStringLower2(raw, 'source', 'blockchain'), code),
      addressTo: this.safeString(raw, 'toAddress'),
      addressFrom: this.safeString(raw, 'fromAddress'),
      tag: this.safeString(raw, 'platformMemo'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      internal: this.safeBool(raw, 'isInternal', false),
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
    });
  }

  /** The parameter `network` is required. */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    if (network === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchDepositAddress() requires a network parameter, see exchange.options.networks`,
      );
    }
    // The caller names the common network code, but the request needs the exchange's own id for
    // it.
    const blockchain = this.networkCodeToId(network, currency.code);
    const response = await this.privateGetWapiV1CapitalDepositAddress({ blockchain, ...query });
    // The code is added to the result afterwards, because parseDepositAddress does not read a
    // network and leaves it undefined.
    return this.addressOnNetwork(this.parseDepositAddress(response, currency), network);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      network: undefined,
      address: this.checkAddress(this.safeText(raw, 'address')),
      tag: undefined,
    };
  }
}
