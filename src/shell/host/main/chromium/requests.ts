import { fileURLToPath } from 'node:url';
import { isPathInside } from '../../../../base/files/main/paths';
import type { HostSession, SchemeResponse } from '../host';
import type { BrowserSession } from './pipe';
import type { PageProxy } from './proxy-arguments';

/** What the application told the host about its pages' network. */
export class PageNetwork {
  proxy: PageProxy = { mode: 'system' };
  proxyLogin: Parameters<HostSession['onProxyLogin']>[0] = () => null;
  musicFolder: string | null = null;
  readonly schemes = new Map<string, (address: string) => Promise<SchemeResponse> | SchemeResponse>();

  constructor(private readonly pagesDir: string) {}

  private isOpenFile(address: string): boolean {
    const path = fileURLToPath(address.split(/[?#]/)[0]!);
    return [this.pagesDir, this.musicFolder].some((folder) => folder !== null && isPathInside(path, folder));
  }

  /** Serves own address schemes, keeps a page on its own address and away from other files, and logs in at proxies. */
  guard(page: BrowserSession, isOwnPage: (address: string) => boolean): void {
    const needsLogin = this.proxy.mode === 'fixed_servers';

    page.on('Fetch.requestPaused', ({ requestId, request: { url }, resourceType }) => {
      const respond = async (): Promise<unknown> => {
        const scheme = url.slice(0, url.indexOf(':'));
        const content = this.schemes.get(scheme);
        if (content) {
          const { status, type, body = new Uint8Array() } = await content(url);
          return page.send('Fetch.fulfillRequest', {
            requestId,
            responseCode: status,
            responseHeaders: type ? [{ name: 'Content-Type', value: type }] : [],
            body: Buffer.from(body).toString('base64'),
          });
        }
        const allowed = resourceType === 'Document' ? isOwnPage(url) : scheme !== 'file' || this.isOpenFile(url);
        return allowed ? page.send('Fetch.continueRequest', { requestId }) : refuse();
      };
      // Any other reason than this one would show an error page in the place of ours.
      const refuse = () => page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      // An address that cannot be read must not keep the page waiting; a page that went away needs no answer.
      respond().catch(() => refuse().catch(() => {}));
    });

    page.on('Fetch.authRequired', ({ requestId, authChallenge }) => {
      const { hostname, port } = new URL(authChallenge.origin);
      const login = authChallenge.source === 'Proxy' ? this.proxyLogin({ host: hostname, port: Number(port) }) : null;
      const authChallengeResponse = login
        ? { response: 'ProvideCredentials' as const, ...login }
        : { response: 'CancelAuth' as const };
      page.send('Fetch.continueWithAuth', { requestId, authChallengeResponse }).catch(() => {});
    });

    type Patterns = { urlPattern: string; resourceType?: 'Document' }[];
    const watch = (patterns: Patterns): void => {
      page.send('Fetch.enable', { handleAuthRequests: needsLogin, patterns }).catch(() => {}); // The browser is gone.
    };
    // A page keeps the way to files with which it began: this one can be watched, though nothing is as yet.
    watch([{ urlPattern: 'none:*' }]);
    // Once the window has asked for its own page: that loads without a question to this process.
    setImmediate(() =>
      watch(
        needsLogin
          ? [{ urlPattern: '*' }]
          : [
              { urlPattern: 'file:*' },
              { urlPattern: '*', resourceType: 'Document' },
              ...[...this.schemes.keys()].map((scheme) => ({ urlPattern: `${scheme}:*` })),
            ],
      ),
    );
  }
}
