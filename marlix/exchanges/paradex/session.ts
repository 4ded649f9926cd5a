import type { StarkAccount } from '../../base/chains/starknet.ts';
import { AuthenticationError, BadResponse } from '../../base/errors.ts';
import type { Dict, Str } from '../../base/records.ts';
import { ParadexCore } from './core.ts';

const TOKEN_SECONDS = 180;

/** The wallet's key gives a Stark account, whose signature gives a short-lived token. The options keep all of them. */
export class ParadexSession extends ParadexCore {
  async getSystemConfig(): Promise<Dict> {
    if (this.isDictionary(this.options.systemConfig)) return this.options.systemConfig;
    return this.shared('systemConfig', async () => {
      const config = await this.publicGetSystemConfig();
      this.configured(config, 'starknet_chain_id');
      this.options.systemConfig = config;
      return config;
    });
  }

  /** Signed without it, a message would be valid for nothing, or lead to another account. */
  private configured(config: Dict, name: string): string {
    const value = this.safeText(config, name);
    if (value === undefined) throw new BadResponse(`${this.id} got a system configuration without ${name}`);
    return value;
  }

  async prepareParadexDomain(ethereum = false): Promise<Dict> {
    const config = await this.getSystemConfig();
    return ethereum
      ? { name: 'Paradex', chainId: this.configured(config, 'l1_chain_id'), version: '1' }
      : { name: 'Paradex', chainId: this.configured(config, 'starknet_chain_id'), version: 1 };
  }

  hashMessage(bytes: Uint8Array): string {
    return this.ethHash(bytes);
  }

  signHash(hash: string, privateKey: Str): string {
    return this.signWithKey(() => this.ethSignHash(hash.slice(-64), privateKey?.slice(-64)));
  }

  signMessage(bytes: Uint8Array, privateKey: Str): string {
    return this.signHash(this.hashMessage(bytes), privateKey);
  }

  /** The wallet always signs the same text alike, so the same key always leads to the same account. */
  async retrieveAccount(): Promise<StarkAccount> {
    if (this.isDictionary(this.options.paradexAccount)) return this.options.paradexAccount as StarkAccount;
    this.checkRequiredCredentials();
    return this.shared('account', async () => {
      const [config] = await Promise.all([this.getSystemConfig(), this.loadStarknet()]);
      const message = this.ethEncodeStructuredData(
        await this.prepareParadexDomain(true),
        { Constant: [{ name: 'action', type: 'string' }] },
        { action: 'STARK Key' },
      );
      this.options.paradexAccount = this.retrieveStarkAccount(
        this.signMessage(message, this.privateKey),
        this.configured(config, 'paraclear_account_hash'),
        this.configured(config, 'paraclear_account_proxy_hash'),
      );
      return this.options.paradexAccount;
    });
  }

  /** The Stark account's signature of a message whose members are felts, in the order in which they stand. */
  protected async signStarkMessage(type: string, message: Dict): Promise<string> {
    const [account] = await Promise.all([this.retrieveAccount(), this.loadStarknet()]);
    const types = { [type]: Object.keys(message).map((name) => ({ name, type: 'felt' })) };
    const hash = this.starknetEncodeStructuredData(
      await this.prepareParadexDomain(),
      types,
      message,
      account.address,
    );
    return this.signWithKey(() => this.starknetSign(hash, account.privateKey));
  }

  /** The token for private requests. A login fills the given parameters with what it sends. */
  async authenticateRest(params: Dict = {}): Promise<string> {
    const timestamp = this.nonce();
    const { authToken } = this.options;
    if (authToken && timestamp < this.safeInteger(this.options, 'expires', 0)) return authToken;
    return this.shared('login', async () => {
      const { address } = await this.retrieveAccount();
      const expiration = timestamp + TOKEN_SECONDS;
      const message = { method: 'POST', path: '/v1/auth', body: '', timestamp, expiration };
      const signature = await this.signStarkMessage('Request', message);
      const response = await this.privatePostAuth(
        Object.assign(params, { signature, account: address, timestamp, expiration }),
      );
      this.options.authToken = this.safeText(response, 'jwt_token');
      this.options.expires = expiration;
      if (this.options.authToken) return this.options.authToken;
      throw new AuthenticationError(`${this.id} authenticateRest() got no token in return`);
    });
  }

  /** Registers the Stark account with the exchange, once before its first login. */
  async onboarding(params: Dict = {}): Promise<Dict> {
    const { address, publicKey } = await this.retrieveAccount();
    const signature = await this.signStarkMessage('Constant', { action: 'Onboarding' });
    return this.privatePostOnboarding(
      Object.assign(params, { signature, account: address, public_key: publicKey }),
    );
  }

  /** Every private operation begins with it. */
  protected async logInAndLoadMarkets(): Promise<void> {
    await this.authenticateRest();
    await this.loadMarkets();
  }

  /** The options hold what a step has brought, so only one that is under way is shared. */
  private shared<Value>(step: string, run: () => Promise<Value>): Promise<Value> {
    return this.setUpOnce(step, run, () => false);
  }
}
