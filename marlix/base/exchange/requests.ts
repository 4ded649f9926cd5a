import { ProxiesLink } from './proxies.ts';

/** The road of every request: endpoint operations, throttling, signing, HTTP, errors. */
export class RequestsLink extends ProxiesLink {}
