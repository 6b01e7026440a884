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
