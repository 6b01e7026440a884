function parse(address: string): URL | null {
  try {
    return new URL(address.trim());
  } catch {
    return null;
  }
}

/** Whether an address lies on a domain or below it. The name may as well stand in a relay's path. */
export function isHostOf(address: string, domain: string): boolean {
  const host = parse(address)?.hostname ?? '';
  return host === domain || host.endsWith(`.${domain}`);
}

/** A service on this computer: it answers without a network, and asks for no key. */
export function isLocalAddress(address: string): boolean {
  return ['localhost', '127.0.0.1', '[::1]'].includes(parse(address)?.hostname ?? '');
}

/** Whether a page may ask this address: other computers only by https. */
export function isAllowedAddress(address: string): boolean {
  const protocol = parse(address)?.protocol;
  return protocol === 'https:' || (protocol === 'http:' && isLocalAddress(address));
}

const LOCAL_HOST = /\/\/(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1\])(?::\d+)?(?:\/|$)/;
/** Those of two usual servers for models of one's own. */
const LOCAL_PORT = /:(?:11434|1234)(?:\/|$)/;

/** Whether calls cost nothing. Also a server elsewhere in the house counts, by its port. */
export function isLocalBaseUrl(baseUrl: string): boolean {
  const address = baseUrl.toLowerCase();
  return LOCAL_HOST.test(address) || LOCAL_PORT.test(address);
}
