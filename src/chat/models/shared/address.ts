function parse(address: string): URL | null {
  try {
    return new URL(address.trim());
  } catch {
    return null;
  }
}

/** "" for what is no address. */
export const hostOf = (address: string): string => parse(address)?.hostname ?? '';

/** What all requests to a service begin with. Many guides give the whole address of one of them. */
export const baseOf = (address: string): string =>
  address
    .trim()
    .replace(/\/+$/, '')
    .replace(/\/+(?:chat\/completions|messages|models)$/, '');

/** To whom a key is sent with a request; "" for what is no address. */
export const serviceOf = (address: string): string => parse(address)?.host ?? '';

/** Whether an address lies on a domain or below it. The name may as well stand in a relay's path. */
export function isHostOf(address: string, domain: string): boolean {
  const host = hostOf(address);
  return host === domain || host.endsWith(`.${domain}`);
}

/** Names and addresses of the user's own network: "nas", "studio.local", "192.168.1.5". */
const HOME_HOST =
  /^(?:[^.:]+|.+\.local|(?:0|10|127)(?:\.\d+){3}|192\.168(?:\.\d+){2}|172\.(?:1[6-9]|2\d|3[01])(?:\.\d+){2}|\[(?:::1|f[cde].*)\])$/;

/** A service on this computer or another one at home: it answers without the internet, and may ask for no key. */
export const isLocalAddress = (address: string): boolean => HOME_HOST.test(hostOf(address));

/** Whether a request goes where its path says: behind a "?" of the user's own, the path would mean nothing. */
export const isWebAddress = (address: string): boolean =>
  /^https?:$/.test(parse(address)?.protocol ?? '') && !/[?#]/.test(address);

const LOCAL_HOST = /\/\/(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1\])(?::\d+)?(?:\/|$)/;
/** Those of two usual servers for models of one's own. */
const LOCAL_PORT = /:(?:11434|1234)(?:\/|$)/;

/** Whether calls cost nothing. Also a server elsewhere in the house counts, by its port. */
export function isLocalBaseUrl(baseUrl: string): boolean {
  const address = baseUrl.toLowerCase();
  return LOCAL_HOST.test(address) || LOCAL_PORT.test(address);
}
