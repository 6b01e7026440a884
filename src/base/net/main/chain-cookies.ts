interface Cookie {
  value: string;
  domain: string;
  /** Whether the hosts below the domain get it, too. */
  isWide: boolean;
}

/** The cookies of one request and its redirects: some sites lead back to the same address until theirs come along. */
export class ChainCookies {
  private readonly cookies = new Map<string, Cookie>();

  keep({ hostname }: URL, { headers }: Response): void {
    for (const line of headers.getSetCookie()) {
      const [, name, value] = /^\s*([^=;]+?)\s*=\s*([^;]*?)\s*(?:;|$)/.exec(line) ?? [];
      if (!name) continue;
      const attribute = (key: string): string =>
        new RegExp(`;\\s*${key}\\s*=\\s*([^;\\s][^;]*)`, 'i').exec(line)?.[1] ?? '';
      const named = attribute('domain').replace(/^\./, '').trim().toLowerCase();
      const cookie = { value: value!, domain: named || hostname, isWide: named !== '' };
      if (!isFor(cookie, hostname)) continue;
      const isOver = Number(attribute('max-age') || 1) <= 0 || Date.parse(attribute('expires')) <= Date.now();
      if (isOver) this.cookies.delete(`${name} ${cookie.domain}`);
      else this.cookies.set(`${name} ${cookie.domain}`, cookie);
    }
  }

  /** The header for the next request; empty without any cookie. */
  headerFor({ hostname }: URL): { Cookie?: string } {
    const pairs = [...this.cookies]
      .filter(([, cookie]) => isFor(cookie, hostname))
      .map(([key, { value }]) => `${key.split(' ', 1)[0]}=${value}`);
    return pairs.length > 0 ? { Cookie: pairs.join('; ') } : {};
  }
}

const isFor = ({ domain, isWide }: Cookie, host: string): boolean =>
  host === domain || (isWide && host.endsWith(`.${domain}`));
