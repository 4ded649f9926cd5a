/*
 * Moves funds between the spot and the contract account with a zkLink signature. `transfer` checks
 * the two names, collects the terms that both directions share, and lets the method for the
 * direction build, sign and post the request. Each request is assembled before it is signed, so
 * that the signature covers the values that are sent, including those replaced by the caller's
 * parameters. Identifiers that the signature depends on must be present, or the transfer stops
 * before it is posted.
 */
import { BadRequest, BadResponse } from '../../base/errors.ts';
import { DECIMAL_PLACES, TRUNCATE } from '../../base/precision.ts';
import type { Currency, Dict, Str, Transfer } from '../../base/records.ts';
import { ApexOrderQueries } from './orderQueries.ts';

/**
 * 'swap' is another word for 'contract'. A name that is not a key here comes out undefined, and
 * `transfer` refuses it.
 */
const accounts = { spot: 'spot', contract: 'contract', swap: 'contract' };

/** Of a transfer. */
const LONGEST_ID = 40;

/**
 * In seconds: 28 × 86,400. It is added to the current time to give a withdrawal its expiry.
 */
const TWENTY_EIGHT_DAYS = 2_419_200;
/**
 * 2^32 − 1, as a bigint because account ids may exceed what a number holds exactly.
 */
const MAX_UINT32 = 4294967295n;

/** What a transfer needs in either direction. */
interface TransferTerms {
  /** The exchange's configuration of spot assets. */
  spotConfig: Dict;
  /**
   * The `data` of the account response; both directions read their identifiers from it.
   */
  account: Dict;
  /**
   * Taken from the assets of the account that the funds leave.
   */
  tokenId: string;
  /**
   * Used twice, to cut the amount and to scale it for signing; both must use the same value.
   */
  decimals: number;
  /**
   * Sent as the withdrawal's or the transfer's client id; on the way to spot it is also the signed
   * nonce.
   */
  clientId: string;
  /** `token`, `amount` and the caller's parameters: they are laid over the request before it is signed. */
  fields: Dict;
}

/** Transfers between the spot and the contract account. */
export class ApexFunds extends ApexOrderQueries {
  /** Between "spot" and "contract" (or "swap"). The amount is cut to the decimals of the token. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    // The arguments are checked before any request goes out.
    this.checkRequiredArgument('transfer', code, 'code');
    const [from, to] = [fromAccount, toAccount].map((name) =>
      this.safeString(accounts, this.safeStringLower({ name }, 'name', '')),
    );
    // The names are compared after translation, so a transfer from 'swap' to 'contract' is refused
    // as one within the same account.
    if (from === undefined || to === undefined || from === to) {
      throw new BadRequest(`${this.id} transfer() moves funds only between "spot" and "contract"`);
    }
    await this.loadMarkets();
    const terms = await this.fetchTransferTerms(code, amount, from, params);
    const response = await (from === 'contract'
      ? this.transferToSpot(terms)
      : this.transferToContract(terms));
    const transfer = this.parseTransfer(this.recordOf(response.data), this.safeCurrency(code));
    const timestamp = this.milliseconds();
    // What was requested is laid over what the exchange answered. The amount is read from the sent
    // fields, so it is the cut one and not the argument.
    return {
      ...this.requireTransferId(transfer),
      timestamp,
      datetime: this.iso8601(timestamp),
      amount: this.safeNumber(terms.fields, 'amount'),
      fromAccount: from,
      toAccount: to,
    };
  }

  private async fetchTransferTerms(
    code: string,
    amount: number,
    from: string,
    params: Dict,
  ): Promise<TransferTerms> {
    // The client id is split off first, because the rest is passed to both lookups and into the
    // transfer itself.
    const [clientId, query] = this.handleClientIdAndParams(params);
    const { data: configs } = await this.publicGetV3Symbols(query);
    const assets = this.safeRecords(this.safeDict(configs, `${from}Config`), 'assets');
    // If a token is listed more than once, the last entry counts.
    const asset = assets.findLast(({ token }) => token === code);
    if (asset === undefined)
      throw new BadRequest(`${this.id} transfer() finds no ${code} among the ${from} assets`);
    const decimals = this.safeInteger(asset, 'decimals', 0);
    // Cut and never rounded up, so no more than the asked amount moves: 1.23456789 with 6 decimals
    // becomes 1.234567.
    const size = this.decimalToPrecision(amount, TRUNCATE, decimals, DECIMAL_PLACES);
    return {
      spotConfig: this.safeDict(configs, 'spotConfig', {}),
      account: this.safeDict(await this.privateGetV3Account(query), 'data', {}),
      tokenId: this.signedField(asset, 'tokenId'),
      decimals,
      clientId: clientId ?? this.generateRandomClientIdOmni(this.options.accountId).slice(-LONGEST_ID),
      fields: { token: code, amount: size, ...query },
    };
  }

  /**
   * A withdrawal to the account's own Ethereum address. The same sub-account, '0' if none is told,
   * is signed as sender and as receiver.
   */
  private async transferToSpot({
    account,
    tokenId,
    decimals,
    clientId,
    fields,
  }: TransferTerms): Promise<Dict> {
    const subAccountId = this.safeText(account.spotAccount, 'defaultSubAccountId') ?? '0';
    const request = {
      expireTime: this.seconds() + TWENTY_EIGHT_DAYS,
      clientWithdrawId: clientId,
      ethAddress: this.signedField(account, 'ethereumAddress'),
      ...fields,
    };
    // Address, nonce and expiry are read back from `request`, where the caller's parameters may
    // have replaced them. The account id is reduced to fit: 4294967300 % 4294967295 gives 5.
    const signature = await this.signTransfer(fields.amount, decimals, {
      zkAccountId: this.integerWithin(this.signedField(account, 'id'), 256) % MAX_UINT32,
      receiverAddress: request.ethAddress,
      subAccountId,
      receiverSubAccountId: subAccountId,
      tokenId,
      fee: '0',
      nonce: request.clientWithdrawId,
      timestampSeconds: request.expireTime,
      isContract: true,
    });
    return this.privatePostV3ContractTransferOut({ signature, ...request });
  }

  /** Goes to the exchange's pool of contract assets. */
  private async transferToContract(terms: TransferTerms): Promise<Dict> {
    const { global: pool } = terms.spotConfig;
    const { spotAccount } = terms.account;
    // The nonce comes from the first listed sub-account and is '0' if there is none. The caller's
    // fields come last, so they win over these values before signing.
    const request = {
      timestamp: this.seconds(),
      clientTransferId: terms.clientId,
      zkAccountId: this.signedField(spotAccount, 'zkAccountId'),
      subAccountId: this.safeText(spotAccount, 'defaultSubAccountId') ?? '0',
      fee: '0',
      tokenId: terms.tokenId,
      receiverAccountId: this.safeString(pool, 'contractAssetPoolAccountId', ''),
      receiverZkAccountId: this.safeString(pool, 'contractAssetPoolZkAccountId', ''),
      receiverSubAccountId: this.signedField(pool, 'contractAssetPoolSubAccount'),
      receiverAddress: this.signedField(pool, 'contractAssetPoolEthAddress'),
      nonce: this.safeText(this.safeRecords(spotAccount, 'subAccounts')[0], 'nonce') ?? '0',
      ...terms.fields,
    };
    // The signer reads the time as `timestampSeconds` while the endpoint gets `timestamp`. The
    // extra name goes only into this copy, not into the posted request.
    const signed = { ...request, timestampSeconds: request.timestamp };
    const signature = await this.signTransfer(terms.fields.amount, terms.decimals, signed);
    return this.privatePostV3TransferOut({ signature, ...request });
  }

  private signTransfer(amount: Str, decimals: number, fields: Dict): Promise<string> {
    const seed = this.remove0xPrefix(this.getSeeds());
    // The scaled amount must come after the spread, since `fields` may already hold the decimal
    // text: '1.5' with 6 decimals is meant to be signed as 1500000.
    return this.getZKTransferSignatureObj(seed, { ...fields, amount: this.scaledInteger(amount, decimals) });
  }

  /** A missing one would be signed as 0, which names another account or token. */
  private signedField(raw: Dict | undefined, key: string): string {
    const text = this.safeText(raw, key);
    if (text !== undefined) return text;
    throw new BadResponse(`${this.id} transfer() was not sent: the exchange did not tell the ${key}`);
  }

  /**
   * `transfer` later overwrites the time, the amount and both accounts, so of these fields only
   * the id, the currency and the status last there.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      id: this.safeString2(raw, 'transferId', 'id'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: this.safeString(raw, 'fromAccount'),
      toAccount: this.safeString(raw, 'toAccount'),
      status: this.safeString(raw, 'status'),
      info: raw,
    });
  }
}
