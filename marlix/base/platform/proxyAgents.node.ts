import type { HttpProxyAgent } from 'http-proxy-agent';
import type { HttpAgent } from './httpMessages.ts';

export type ProxyKind = 'http' | 'https' | 'socks';

const makers: { [Kind in ProxyKind]?: (proxyUrl: string) => HttpAgent } = {};

/** Loads the packages behind `createProxyAgent`; one that is not installed stays absent. */
export async function loadProxyAgents(): Promise<void> {
  const [http, https, socks] = await Promise.allSettled([
    import('http-proxy-agent'),
    import('https-proxy-agent'),
    import('socks-proxy-agent'),
  ]);
  if (https.status === 'fulfilled') {
    const { HttpsProxyAgent } = https.value;
    makers.https = (proxyUrl) => new HttpsProxyAgent(proxyUrl, { keepAlive: true });
  }
  if (http.status === 'fulfilled' && https.status === 'fulfilled') {
    const Forwarder = http.value.HttpProxyAgent;
    /** Forwards plain requests; encrypted ones pass the proxy in a tunnel, or it would read them. */
    class ForwardingAgent extends https.value.HttpsProxyAgent<string> {
      readonly forwarder = new Forwarder(this.proxy);
      override connect(...[request, options]: Parameters<HttpProxyAgent<string>['connect']>) {
        return options.secureEndpoint
          ? super.connect(request, options)
          : this.forwarder.connect(request, options);
      }
    }
    makers.http = (proxyUrl) => new ForwardingAgent(proxyUrl);
  }
  if (socks.status === 'fulfilled') {
    const { SocksProxyAgent } = socks.value;
    makers.socks = (proxyUrl) => new SocksProxyAgent(proxyUrl);
  }
}

/** An agent that reaches its targets through the proxy, or nothing if its package is not loaded. */
export function createProxyAgent(kind: ProxyKind, proxyUrl: string): HttpAgent | undefined {
  return makers[kind]?.(proxyUrl);
}
