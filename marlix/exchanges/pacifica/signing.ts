import { ArgumentsRequired } from '../../base/errors.ts';
import type { PacedRequest } from '../../base/rateLimits.ts';
import type { Dict, Str } from '../../base/records.ts';
import { refuseSignedNames } from '../../protocols/signatures/signedFields.ts';
import { PacificaCore } from './core.ts';

/** What `postActionRequest` reads of the parameters. */
const envelopeParameters = [
  'account',
  'address',
  'agentAddress',
  'expiryWindow',
  'expiry_window',
  'timestamp',
];

/** The entry of a signed body that signs it for a later time. Being a symbol, it is never sent. */
const signingMark = Symbol('signing');

/** Signs actions: JSON with sorted keys, under an Ed25519 key in Base58. */
export class PacificaSigning extends PacificaCore {
  sortJsonKeys(value: any): any {
    if (Array.isArray(value)) return value.map((item) => this.sortJsonKeys(item));
    if (!this.isDictionary(value)) return value;
    const entries = Object.entries(this.keysort(value));
    return Object.fromEntries(entries.map(([key, member]) => [key, this.sortJsonKeys(member)]));
  }

  prepareMessage(header: Dict, data: Dict): string {
    if (['type', 'timestamp', 'expiry_window'].some((name) => header[name] === undefined)) {
      throw new ArgumentsRequired(
        `${this.id} prepareMessage() requires type, timestamp, expiry_window in header`,
      );
    }
    return this.json(this.sortJsonKeys({ ...header, data }));
  }

  /** The key is a seed of 32 bytes, or a key pair that begins with it. */
  signMessage(header: Dict, data: Dict, privateKey: string): string {
    const message = this.encode(this.prepareMessage(header, data));
    const signature = this.signWithKey(() =>
      this.eddsa(message, this.base58ToBinary(privateKey).slice(0, 32)),
    );
    return this.binaryToBase58(this.base64ToBinary(signature));
  }

  /** The body of one signed action. Its type is signed but not sent: the endpoint tells it. */
  postActionRequest(type: string, fields: Dict, params: Dict = {}): Dict {
    this.checkRequiredCredentials();
    if (!type) {
      throw new ArgumentsRequired(`${this.id} action: ${type} postActionRequest() requires "operationType"`);
    }
    const builderCode = this.builderCodeFor(type);
    const data = builderCode ? { ...fields, builder_code: builderCode } : fields;
    // Orders read these two under the names of their fields.
    refuseSignedNames(this, data, this.omit(params, 'reduce_only', 'slippage_percent'));
    const times = {
      timestamp: this.safeInteger(params, 'timestamp', this.milliseconds()),
      expiry_window: this.expiryWindowOf('postActionRequest', params),
    };
    return {
      account: this.handleOriginAndSingleAddress('postActionRequest', params)[0],
      agent_wallet: this.handleOptionAndParams(params, 'postActionRequest', 'agentAddress')[0],
      ...this.signedFor(times, (valid) => ({
        signature: this.signMessage({ ...valid, type }, data, this.privateKey!),
      })),
      ...data,
    };
  }

  /** The signatures with the times that they cover. */
  protected signedFor(times: Dict, sign: (times: Dict) => Dict): Dict {
    const signAfter = (waitedMs: number) => {
      const valid = { ...times, timestamp: times.timestamp + waitedMs };
      return { ...sign(valid), ...valid };
    };
    return { ...signAfter(0), [signingMark]: signAfter };
  }

  /** A signature holds for some seconds, and a turn may take a minute: what has waited is signed anew. */
  protected override async awaitTurn(request: PacedRequest): Promise<void> {
    const begun = this.milliseconds();
    await super.awaitTurn(request);
    const waitedMs = this.milliseconds() - begun;
    if (waitedMs === 0) return;
    const entries = this.safeRecords(request.params, 'actions').map(({ data }) => data);
    for (const body of [request.params, ...entries]) {
      if (body?.[signingMark]) Object.assign(body, body[signingMark](waitedMs));
    }
  }

  protected expiryWindowOf(methodName: string, params: Dict): number {
    return this.handleOptionAndParams2(params, methodName, 'expiryWindow', 'expiry_window', 5000)[0];
  }

  protected paysBuilder(): boolean {
    return !this.isSandboxModeEnabled && this.options.builderFee !== false;
  }

  private builderCodeFor(type: string): Str {
    const isWanted = this.paysBuilder() && this.handleOption('postActionRequest', 'builderFee', true);
    const isTaken = this.safeBool(this.options.builderSupportOperations, type);
    return isWanted && isTaken ? this.handleOption('postActionRequest', 'builderCode') : undefined;
  }

  /** The parameters that neither the envelope nor the operation has read. They travel outside the signature. */
  unreadParameters(params: Dict, ...read: string[]): Dict {
    return this.omit(params, envelopeParameters, read);
  }

  /** The whole request of an action that reads no parameters of its own. */
  protected actionRequest(type: string, fields: Dict, params: Dict): Dict {
    return { ...this.postActionRequest(type, fields, params), ...this.unreadParameters(params) };
  }
}
