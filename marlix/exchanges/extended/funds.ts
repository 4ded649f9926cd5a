/*
 * Moves funds out of the account with two signed requests, a withdrawal and a transfer. Both
 * follow one path: check the call, load the account and the Starknet code, bring the amount to the
 * currency's precision, build and sign a settlement, post it, and turn the answer into a record.
 * The two settlement builders share settlementTerms(), which fills what the caller left out from
 * the currency's info, the clock and the nonce counter. The builders are synchronous and sign at
 * once, so the account and the Starknet code have to be loaded before they run.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import type { Currency, Dict, Str, Transaction, Transfer } from '../../base/records.ts';
import { ExtendedLedger } from './ledger.ts';

/** 14 days and a minute. */
const WITHDRAWAL_SECONDS = 1_209_660;
/** 21 days. */
const TRANSFER_SECONDS = 1_814_400;
/**
 * An Ethereum address is "0x" and 40 hex digits; withdraw() takes anything up to this length for
 * one.
 */
const ETHEREUM_ADDRESS_LENGTH = 42;

/** The parameters that go into a settlement, and not into the request beside it. */
const commonTerms = ['settlementExpiration', 'nonce', 'collateralId', 'resolution'];
/**
 * Left out of the withdrawal request: chainId is sent there as a fixed STRK, and the others matter
 * only to the settlement.
 */
const withdrawalTerms = ['chainId', 'recipient', 'positionId', 'l2Vault'];
const senderTerms = ['fromVault', 'senderPositionId', 'fromL2Key', 'senderPublicKey', 'assetId'];
const receiverTerms = ['toVault', 'receiverPositionId', 'toL2Key', 'receiverPublicKey'];

/** Withdrawals to Starknet, and transfers to other accounts. */
export class ExtendedFunds extends ExtendedLedger {
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    this.checkRequiredCredentials();
    const { currency, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: true,
    });
    // The chain can be named by chainId or by the network. Each one that is given must be STRK in
    // any letter case, so "strk" passes and is still sent as "STRK"; a missing one is skipped.
    const chains = [this.safeText(query, 'chainId'), network];
    if (chains.some((chain) => chain && chain.toUpperCase() !== 'STRK')) {
      throw new BadRequest(`${this.id} withdraw() only supports Starknet withdrawals with chainId STRK`);
    }
    const recipient = this.safeText(query, 'recipient') ?? address;
    // Both the argument and the `recipient` parameter are measured, because the parameter replaces
    // the argument in what is signed. An address of 66 characters beside a recipient of 42 gives a
    // minimum of 42 and is refused.
    if (Math.min(address.length, recipient.length) <= ETHEREUM_ADDRESS_LENGTH) {
      throw new BadRequest(
        `${this.id} withdraw() requires a Starknet address for STRK withdrawals, EVM withdrawals require the bridge quote flow`,
      );
    }
    const [account] = await Promise.all([this.fetchExtendedAccount(), this.loadStarknet()]);
    // The same string goes into the request, the settlement and the returned record, so the signed
    // amount cannot differ from the posted one by rounding.
    const size = this.currencyToPrecision(currency.code, amount);
    const response = await this.v1PrivatePostUserWithdrawal({
      accountId: this.safeText(account, 'accountId'),
      amount: size,
      chainId: 'STRK',
      asset: currency.id,
      settlement: this.createWithdrawalSettlementData(recipient, size, currency, account, query),
      ...this.omit(query, commonTerms, withdrawalTerms),
    });
    const timestamp = this.milliseconds();
    // The answer's `data` is read as the id itself, not as a record. The times come from the local
    // clock after the answer, and the status starts as pending.
    const withdrawal = this.withDatetimes<Transaction>({
      info: response,
      id: this.safeString(response, 'data'),
      timestamp,
      updated: timestamp,
      address: recipient,
      addressTo: recipient,
      type: 'withdrawal',
      amount: this.parseNumber(size),
      currency: currency.code,
      status: 'pending',
      network: 'STRK',
      internal: false,
    });
    return this.requireWithdrawalId(withdrawal);
  }

  createWithdrawalSettlementData(
    recipient: string,
    amount: string,
    currency: Currency,
    account: Dict,
    params: Dict = {},
  ): Dict {
    // The caller's collateralId, positionId or l2Vault come before the account's and the
    // currency's own values. The signing key is taken from the account alone.
    const { assetId, units, positionId, publicKey, expiration, nonce } = this.settlementTerms(
      'withdraw',
      amount,
      currency,
      params,
      {
        assetId: this.safeText(params, 'collateralId'),
        positionId: this.safeString2(params, 'positionId', 'l2Vault') ?? this.safeText(account, 'l2Vault'),
        publicKey: this.safeText(account, 'l2Key'),
        seconds: WITHDRAWAL_SECONDS,
      },
    );
    // This object is both hashed and sent, so a change to a field here changes the signature too.
    // The public key has no field in it and goes to the hash as a second argument.
    const settlement = {
      recipient: this.safeText(params, 'recipient') ?? recipient,
      positionId,
      collateralId: assetId,
      amount: units,
      expiration: { seconds: expiration },
      salt: nonce,
    };
    return {
      ...settlement,
      signature: this.signatureOf(this.getExtendedWithdrawalMsgHash(settlement, publicKey)),
    };
  }

  /** Accounts are named by their ids. The parameters `toVault` and `toL2Key` tell the receiver's vault and key. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    this.checkRequiredCredentials();
    await this.loadMarkets();
    const currency = this.currency(code);
    const [account] = await Promise.all([this.fetchExtendedAccount(), this.loadStarknet()]);
    const ownId = this.safeText(account, 'accountId');
    // An empty fromAccount stands for the own account. Otherwise both ids are compared as text, so
    // an id passed as the number 123 matches "123".
    if (fromAccount && this.numberToString(fromAccount) !== ownId) {
      throw new BadRequest(`${this.id} transfer() can only transfer from the authenticated account`);
    }
    // The receiver's vault and key are part of what is signed, and the account id alone does not
    // give them. Each has two accepted names, the first one winning, and no transfer is posted
    // until both are there.
    const vault = this.safeString2(params, 'toVault', 'receiverPositionId');
    const key = this.safeString2(params, 'toL2Key', 'receiverPublicKey');
    if (!toAccount || !vault || !key) {
      throw new ArgumentsRequired(
        `${this.id} transfer() requires a toAccount argument and params["toVault"] and params["toL2Key"]`,
      );
    }
    const size = this.currencyToPrecision(currency.code, amount);
    const response = await this.v1PrivatePostUserTransfer({
      fromAccount: ownId,
      toAccount,
      amount: size,
      transferredAsset: currency.id,
      settlement: this.createTransferSettlementData(size, currency, account, vault, key, params),
      ...this.omit(params, commonTerms, senderTerms, receiverTerms),
    });
    // Here `data` is a record. Its signature verdict, when present, decides the status at once;
    // without one the transfer counts as pending.
    const raw = this.recordOf(response.data);
    const transfer = this.withDatetimes<Transfer>({
      info: response,
      id: this.safeString(raw, 'id'),
      timestamp: this.milliseconds(),
      currency: currency.code,
      amount: this.parseNumber(size),
      fromAccount: ownId,
      toAccount,
      status: this.statusOfSignature(raw) ?? 'pending',
    });
    // A failed transfer is returned before the id is required, so the caller sees the failed
    // status even when the answer carries no id.
    return transfer.status === 'failed' ? transfer : this.requireTransferId(transfer);
  }

  createTransferSettlementData(
    amount: string,
    currency: Currency,
    account: Dict,
    receiverPositionId: string,
    receiverPublicKey: string,
    params: Dict = {},
  ): Dict {
    // The sender's vault and key can be replaced by parameters, unlike the key of a withdrawal.
    // For the asset, assetId comes before collateralId, and the currency's own id is the last
    // resort.
    const { assetId, units, positionId, publicKey, expiration, nonce } = this.settlementTerms(
      'transfer',
      amount,
      currency,
      params,
      {
        assetId: this.safeString2(params, 'assetId', 'collateralId'),
        positionId:
          this.safeString2(params, 'fromVault', 'senderPositionId') ?? this.safeText(account, 'l2Vault'),
        publicKey:
          this.safeString2(params, 'fromL2Key', 'senderPublicKey') ?? this.safeText(account, 'l2Key'),
        seconds: TRANSFER_SECONDS,
      },
    );
    // Both public keys are fields here, so the hash needs nothing beside the settlement. The
    // expiry is a plain number, where a withdrawal nests it under `seconds`.
    const settlement = {
      amount: units,
      assetId,
      expirationTimestamp: expiration,
      nonce,
      receiverPositionId,
      receiverPublicKey,
      senderPositionId: positionId,
      senderPublicKey: publicKey,
    };
    return { ...settlement, signature: this.signatureOf(this.getExtendedTransferMsgHash(settlement)) };
  }

  /** What both settlements hold; the currency and the clock tell what the call does not. */
  private settlementTerms(
    methodName: string,
    amount: string,
    { info }: Currency,
    params: Dict,
    given: { assetId: Str; positionId: Str; publicKey: Str; seconds: number },
  ) {
    // The currency's id is used only when the builder passes undefined; starkexId is preferred to
    // l1Id.
    const { positionId, publicKey, seconds, assetId = this.safeString2(info, 'starkexId', 'l1Id') } = given;
    const resolution =
      this.safeInteger(params, 'resolution') ?? this.safeInteger2(info, 'starkexResolution', 'l1Resolution');
    // Checked before anything is computed or signed. A resolution of 0 is refused like a missing
    // one, since no amount can be expressed in it.
    if (!positionId || !publicKey || !assetId || !resolution) {
      throw new BadRequest(
        `${this.id} ${methodName}() requires currency starkexId/starkexResolution, account l2Vault and account l2Key`,
      );
    }
    return {
      assetId,
      units: this.getExtendedStarkAmount(amount, resolution),
      positionId,
      publicKey,
      expiration:
        this.safeInteger(params, 'settlementExpiration') ??
        this.expirationAfter(this.milliseconds(), seconds),
      nonce: this.safeInteger(params, 'nonce') ?? this.nextNonce(),
    };
  }
}
