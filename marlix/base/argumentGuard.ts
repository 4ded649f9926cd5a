import { ArgumentsRequired } from './errors.ts';
import { givenParameters } from './givenParameters.ts';
import type { SettingsLink } from './exchange/setup/settings.ts';
import type { Dict } from './records.ts';
import { isPlain } from './support/index.ts';
import { wrapOperation } from './wrapping.ts';

/**
 * The arguments of an operation before its `params`. "!" marks what no call can do without, "?" what the `params` may
 * tell in the exchange's own words. A missing symbol or code is refused where it is looked up.
 */
const signatures: { [operation: string]: string } = {
  addMargin: 'symbol amount!',
  borrowCrossMargin: 'code! amount!',
  borrowIsolatedMargin: 'symbol code! amount!',
  cancelAllOrdersAfter: 'timeout!',
  createConvertTrade: 'id? fromCode? toCode? amount',
  createSubAccount: 'name!',
  fetchClosedOrder: 'id? symbol',
  fetchConvertQuote: 'fromCode! toCode! amount',
  fetchConvertTrade: 'id? code',
  fetchDeposit: 'id? code',
  fetchLedgerEntry: 'id? code',
  fetchOpenOrder: 'id? symbol',
  fetchOrder: 'id? symbol',
  fetchOrdersByStatus: 'status! symbol since limit',
  fetchOrderTrades: 'id? symbol since limit',
  fetchTransactionFee: 'code!',
  fetchTransfer: 'id? code',
  fetchWithdrawal: 'id? code',
  reduceMargin: 'symbol amount!',
  repayCrossMargin: 'code! amount?',
  repayIsolatedMargin: 'symbol code! amount?',
  setLeverage: 'leverage! symbol',
  setMargin: 'symbol amount!',
  setMarginMode: 'marginMode! symbol',
  setPositionMode: 'hedged! symbol',
  transfer: 'code amount! fromAccount? toAccount?',
  withdraw: 'code amount! address tag',
};

/** A chain without a value would take the place of the network, and the exchange would choose one. */
const withdrawalOf = ([code, amount, address, tag, params]: any[]) => [
  code,
  amount,
  address,
  isPlain(tag) ? givenParameters(tag) : tag,
  givenParameters(params),
];

/**
 * What is absent is not sent, and the exchange would choose in its place: the first of all orders, one-way mode, a
 * default amount. So a class gets those operations wrapped that it brings itself, not those of the base.
 */
export function guardArguments(prototype: Dict, base: Dict): void {
  for (const [name, signature] of Object.entries(signatures)) {
    if (prototype[name] === base[name]) continue;
    const names = signature.split(' ');
    wrapOperation(prototype, name, signatures, async function (this: SettingsLink, operation, passed) {
      const values = name === 'withdraw' ? withdrawalOf(passed) : passed;
      const marks = this.isEmpty(values[names.length]) ? /[!?]$/ : /!$/;
      const isMissing = (word: string, given: unknown) =>
        given === '' ? !this.emptyArguments.includes(word.slice(0, -1)) : !this.valueIsDefined(given);
      const missing = names.find((word, place) => marks.test(word) && isMissing(word, values[place]));
      if (missing === undefined) return operation.apply(this, values);
      const article = /^[aeiou]/.test(missing) ? 'an' : 'a';
      throw new ArgumentsRequired(
        `${this.id} ${name}() requires ${article} ${missing.slice(0, -1)} argument`,
      );
    });
  }
}
