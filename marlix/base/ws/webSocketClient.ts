/*
 * Opens one WebSocket for the state that `StreamClient` keeps, and closes it again. `connect`
 * starts `open` at once or after a delay; `open` gathers handshake headers, cookies and an agent,
 * then hands itself to the socket as its listener.
 */
import { openSocket } from '#platform';
import { namesSecret } from '../redact.ts';
import { Deferred } from './deferred.ts';
import { secretsIn, urlToOpen } from './readableUrl.ts';
import { StreamClient } from './streamClient.ts';

/** The client that speaks WebSocket. */
export class WebSocketClient extends StreamClient {
  override connect(delay = 0): Deferred<string> {
    // Later calls start nothing new and get the same `connected`.
    if (!this.startedConnecting && !this.hasEnded) {
      this.startedConnecting = true;
      if (delay) this.connectionTimer = setTimeout(() => void this.open(), delay);
      else void this.open();
    }
    return this.connected;
  }

  override isOpen(): boolean {
    return this.connection?.isOpen() ?? false;
  }

  override close(): Deferred<boolean> | undefined {
    if (!this.connection) return undefined;
    // Repeated calls share one Deferred, which exists before the connection is told to close.
    this.disconnected ??= new Deferred();
    this.connection.close();
    return this.disconnected;
  }

  private async open(): Promise<void> {
    this.trace('connecting to', this.address);
    this.connectionStarted = Date.now();
    this.setConnectionTimeout();
    try {
      const own = this.buildHandshake ? await this.buildHandshake() : {};
      this.secrets.push(...secretsIn(JSON.stringify(own)));
      const options = { ...this.options, headers: { ...this.options.headers, ...own.headers } };
      const ownCookies = { ...this.cookies, ...own.cookies };
      // Once true it stays true, whatever a later handshake brings.
      this.isOfUser ||= namesSecret(options.headers) || namesSecret(ownCookies);
      const cookies = Object.entries(ownCookies).map((pair) => pair.join('='));
      if (cookies.length > 0) options.headers.Cookie = cookies.join('; ');
      if (this.loadAgent) options.agent = await this.loadAgent();
      // The client may have ended during the awaits above; then no socket may be opened.
      if (!this.hasEnded) this.connection = openSocket(urlToOpen(this.url), this.protocols, options, this);
    } catch (error) {
      this.onError(error);
    }
  }
}
