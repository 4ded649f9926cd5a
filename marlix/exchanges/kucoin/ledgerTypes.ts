/** The exchange's names of ledger entries by unified type. */
const ledgerNames = {
  transfer: [
    'Assets Transferred in After Upgrading',
    'Transfer',
    'Sub-account transfer',
    'TransferIn',
    'TransferOut',
    'TRANSFER',
    'SUB_TRANSFER',
    'SUB_TO_SUB_TRANSFER',
  ],
  transaction: ['Deposit', 'Withdrawal'],
  trade: [
    'Trade_Exchange',
    'Buy Crypto',
    'Public Offering Purchase',
    'Margin Trade',
    'Instant Exchange',
    'RealisedPNL',
    'TRADE_EXCHANGE',
    'SPOT_EXCHANGE',
    'FUTURES_EXCHANGE_OPEN',
    'FUTURES_EXCHANGE_CLOSE',
    'AUTO_EXCHANGE_USER',
  ],
  bonus: ['KuCoin Bonus', 'Rewards', 'Other rewards'],
  referral: ['Referral Bonus'],
  airdrop: ['Airdrop/Fork'],
  rebate: ['Fee Rebate', 'SPOT_EXCHANGE_REBATE', 'FUTURES_EXCHANGE_REBATE'],
  sell: ['Sell Crypto'],
  fee: [
    'Refunded Fees',
    'KCS Pay Fees',
    'Liquidation Fees',
    'RETURNED_FEES',
    'DEDUCTION_FEES',
    'FUNDING_FEE',
    'LIABILITY_INTEREST',
    'KCS_DEDUCTION_FEES',
    'KCS_RETURNED_FEES',
  ],
  Loans: ['Loans'],
  other: ['OTHER'],
};

/**
 * Turns the table inside out, so that a type is found by the exchange's name: `Deposit` and
 * `Withdrawal` both lead to `transaction`, `Airdrop/Fork` to `airdrop`. Names must match exactly,
 * including case, which is why `Transfer` and `TRANSFER` are listed separately. A name entered
 * under two types would keep the later one, as `Object.fromEntries` overwrites.
 */
export const ledgerTypes = Object.fromEntries(
  Object.entries(ledgerNames).flatMap(([type, names]) => names.map((name) => [name, type])),
);
