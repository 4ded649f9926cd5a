/*
 * Turns the proxy settings of an instance into a route for each request. `routeRequest` reads both
 * kinds of settings, rejects combinations, and then either puts the proxy's address before the
 * target or fetches an agent. Agents are stored on the instance and reused. Creating them is
 * synchronous while loading their modules is not, so `loadProxyModules` has to finish before
 * `setProxyAgents` creates one.
 */
import { createPlainHttpAgent, createProxyAgent, loadProxyAgents } from '#platform';
import { InvalidProxySettings, NotSupported } from '../../errors.ts';
import type { Dict, Str } from '../../records.ts';
import { SettingsLink } from './settings.ts';

/**
 * Both spellings are listed because the settings are looked up by exactly these names.
 */
const urlSettings = ['proxyUrl', 'proxy_url', 'proxyUrlCallback', 'proxy_url_callback', 'proxy'];
/**
 * The order is that of the tuple which `checkProxySettings` returns.
 */
const agentSettings = ['httpProxy', 'httpsProxy', 'socksProxy'] as const;

/** Where a request goes, and through what. */
interface Route {
  url: string;
  headers: Dict;
  agent: any;
}

/** Decides which proxy a request takes: an address put before its own, or an agent that reaches it. */
export class ProxiesLink extends SettingsLink {
  /**
   * Counts settings that hold a value, so an empty one is as good as unset. A callback is asked
   * only once it is certain that it is the only setting.
   */
  checkProxyUrlSettings(url?: string, method?: string, headers?: Dict, body?: any): Str {
    const used = urlSettings.filter((name) => (this as Dict)[name]);
    if (used.length > 1) {
      throw new InvalidProxySettings(
        `${this.id} you have multiple conflicting proxy settings (${used.join(',')}), please use only one from : proxyUrl, proxy_url, proxyUrlCallback, proxy_url_callback`,
      );
    }
    const setting = used[0] && (this as Dict)[used[0]];
    return typeof setting === 'function' ? setting(url, method, headers, body) : setting;
  }

  /**
   * A proxy and its own callback conflict too, as both names land in `used`. Callbacks run before
   * that check, so one may be called although the request then fails.
   */
  checkProxySettings(
    url?: string,
    method?: string,
    headers?: Dict,
    body?: any,
  ): [httpProxy: Str, httpsProxy: Str, socksProxy: Str] {
    const used: string[] = [];
    const setting = (name: string) => {
      // The camel-case name goes first, then the spelling that `unCamelCase` makes of it.
      const value = (this as Dict)[name] || (this as Dict)[this.unCamelCase(name)];
      if (value) used.push(name);
      return value || undefined;
    };
    const [httpProxy, httpsProxy, socksProxy] = agentSettings.map((name) => {
      const proxy = setting(name);
      const callback = setting(`${name}Callback`);
      return callback ? callback(url, method, headers, body) : proxy;
    });
    if (used.length > 1) {
      throw new InvalidProxySettings(
        `${this.id} you have multiple conflicting proxy settings (${used.join(',')}), please use only one from: httpProxy, httpsProxy, httpProxyCallback, httpsProxyCallback, socksProxy, socksProxyCallback`,
      );
    }
    return [httpProxy, httpsProxy, socksProxy];
  }

  checkConflictingProxies(agentProxy: unknown, proxyUrl: unknown): void {
    if (!agentProxy || !proxyUrl) return;
    throw new InvalidProxySettings(
      `${this.id} you have multiple conflicting proxy settings, please use only one from : proxyUrl, httpProxy, httpsProxy, socksProxy`,
    );
  }

  private checkProxyAddress(address: string): void {
    if (/^\w+:\/\//.test(address)) return;
    throw new InvalidProxySettings(
      `${this.id} the address of a proxy starts with its protocol, as in "http://127.0.0.1:8080"`,
    );
  }

  /** A target with a query would otherwise lose it to the proxy's own address. */
  urlEncoderForProxyUrl(url: string): string {
    // The target is encoded as a whole: "/a?b=1" becomes "%2Fa%3Fb%3D1".
    return url.includes('?') ? encodeURIComponent(url) : url;
  }

  loadProxyModules(): Promise<void> {
    // Stores the promise and not its result, so concurrent callers share one loading.
    this.proxiesModulesLoading ??= loadProxyAgents();
    return this.proxiesModulesLoading;
  }

  setProxyAgents(httpProxy: Str, httpsProxy: Str, socksProxy: Str): any {
    // HTTP goes before HTTPS and SOCKS. With none set, the last branch yields an empty proxy, and
    // the method returns undefined.
    const [kind, proxy] = httpProxy
      ? (['http', httpProxy] as const)
      : httpsProxy
        ? (['https', httpsProxy] as const)
        : (['socks', socksProxy] as const);
    if (!proxy) return undefined;
    if (!this.isNode) {
      throw new NotSupported(
        `${this.id} - proxies in browser-side projects are not supported. You can set "proxyUrl" to the address of a local or remote CORS proxy server (REST requests only), or replace the "fetch" and "watch" operations with ones that send through a proxy of your own`,
      );
    }
    this.checkProxyAddress(proxy);
    // Gives nothing when the modules that this kind needs are not loaded, which the error below
    // reports.
    const agent = this.proxyDictionaries[proxy] ?? createProxyAgent(kind, proxy);
    if (!agent) {
      const missing = kind === 'socks' ? 'install the package "socks-proxy-agent", then ' : '';
      throw new NotSupported(
        `${this.id} to use ${kind} proxies, ${missing}load the proxy modules with "await exchange.loadProxyModules()" first`,
      );
    }
    this.proxyDictionaries[proxy] = agent;
    return agent;
  }

  async loadHttpProxyAgent(): Promise<any> {
    this.httpAgent ??= createPlainHttpAgent();
    return this.httpAgent;
  }

  /** The agent for unencrypted socket addresses. */
  getHttpAgentIfNeeded(url: string): any {
    if (!this.isNode || !url.startsWith('ws://')) return undefined;
    if (this.httpAgent === undefined) {
      throw new NotSupported(
        `${this.id} to use a proxy with unencrypted ws:// addresses, call "await exchange.loadHttpProxyAgent()" first`,
      );
    }
    return this.httpAgent;
  }

  /**
   * Settings are read anew for each request, so a callback can choose a proxy by URL or method.
   */
  protected async routeRequest(url: string, method: string, headers: Dict, body: any): Promise<Route> {
    const route: Route = { url, headers, agent: undefined };
    const proxyUrl = this.checkProxyUrlSettings(url, method, headers, body);
    const agentProxies = this.checkProxySettings(url, method, headers, body);
    this.checkConflictingProxies(agentProxies.find(Boolean), proxyUrl);
    if (proxyUrl) {
      // In a browser the check is skipped, which leaves room for a relative proxy address.
      if (this.isNode) this.checkProxyAddress(proxyUrl);
      // Joined without a separator, so the setting has to end where the target may begin, for
      // example in a slash.
      route.url = proxyUrl + this.urlEncoderForProxyUrl(url);
      // The request's own headers come last and win over the default `Origin`. The new object
      // leaves the caller's headers unchanged.
      if (this.isNode) route.headers = { Origin: this.origin, ...headers };
      if (this.isNode && proxyUrl.startsWith('http:')) route.agent = await this.loadHttpProxyAgent();
    } else if (agentProxies.some(Boolean)) {
      await this.loadProxyModules();
      route.agent = this.setProxyAgents(...agentProxies);
    }
    return route;
  }
}
