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
    const names = [...ownNames.filter((name) => !isIP(name)), nameIn(host!)].join(',');
    return `To use Tallora under this name, write the line SERVER_NAMES=${names} into settings.env, and start Tallora again.`;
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
  const name = nameIn(host);
  return name === 'localhost' || isIP(name.replace(/^\[|\]$/g, '')) > 0 || ownNames.includes(name);
}

const nameIn = (host: string): string => host.replace(/:\d*$/, '').toLowerCase();

function isFromOtherSite({ headers }: IncomingMessage): boolean {
  const { origin, host, 'sec-fetch-site': site } = headers;
  if (origin && phoneOrigins.includes(origin)) return false;
  if (site) return site !== 'same-origin' && site !== 'none';
  return origin !== undefined && origin !== `http://${host}` && origin !== `https://${host}`;
}
