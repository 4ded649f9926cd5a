import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { answerPing, dispatchChannel } from '../../protocols/htx/streams.ts';
import { HtxStreamAccount } from './account.ts';

/** HTX has a public and a private connection for spot and for each kind of contract, and one for spot books. */
export class htx extends HtxStreamAccount {
  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.handleErrorMessage(client, message)) return;
    const { id, action, ch, op, ping } = message;
    if (ch === 'auth' || op === 'auth') this.handleAuthenticate(client, message);
    else if (op === 'notify') this.handleNotification(client, message);
    else if (id !== undefined || action === 'sub' || op === 'sub')
      this.handleSubscriptionStatus(client, message);
    else if (action === 'ping' || op === 'ping' || ping !== undefined) answerPing(this, client, message);
    else if (typeof ch === 'string') this.handleSubject(client, message);
  }

  /** The frames of public channels, and of the private ones of spot. */
  handleSubject(client: StreamClient, message: Dict) {
    if (message.ch.startsWith('market.')) return dispatchChannel(this, client, message);
    const [word] = message.ch.split('#');
    if (word === 'orders') this.handleOrder(client, message);
    else if (word === 'trade.clearing') this.handleMyTrade(client, message);
    else if (word.includes('accounts.update')) this.handleBalance(client, message);
  }

  /** The private frames of contracts. */
  handleNotification(client: StreamClient, message: Dict) {
    const topic = this.safeStringLower(message, 'topic', '');
    if (topic.includes('orders')) this.handleOrder(client, message);
    else if (topic === 'trade') this.handleLinearTrades(client, message);
    else if (topic.includes('account')) this.handleBalance(client, message);
    else if (topic.includes('positions')) this.handlePositions(client, message);
  }
}
