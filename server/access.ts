import type { IncomingMessage } from 'node:http';
import { isIP } from 'node:net';

/** The phone app's own pages. No web site can have one of these origins. */
const phoneOrigins = ['capacitor://localhost', 'https://localhost'];

/** Why a request is not served. Every web site that the user visits can send some to this computer. */
export function objectTo(
  request: IncomingMessage,
  ownNames: string[],
  isService: boolean,
): string | undefined {
  const { host } = request.headers;
  if (!isOwnName(host, ownNames)) {
    return `To use Tallora under the name ${host}, enter it as SERVER_NAMES in settings.env.`;
  }
  // Others may link to the page, but not use the services behind it.
  if (isService && isFromOtherSite(request)) return 'Only the page of this server may ask for this.';
  return undefined;
}

/**
 * A web site can point a name of its own at this computer, and would count as the app's page then. Addresses and
 * "localhost" are out of its reach.
 */
function isOwnName(host: string | undefined, ownNames: string[]): boolean {
  if (host === undefined) return true; // No browser leaves it out.
  const name = host.replace(/:\d*$/, '').toLowerCase();
  return name === 'localhost' || isIP(name.replace(/^\[|\]$/g, '')) > 0 || ownNames.includes(name);
}

function isFromOtherSite({ headers }: IncomingMessage): boolean {
  const { origin, host, 'sec-fetch-site': site } = headers;
  if (origin && phoneOrigins.includes(origin)) return false;
  if (site) return site !== 'same-origin' && site !== 'none';
  return origin !== undefined && origin !== `http://${host}` && origin !== `https://${host}`;
}
