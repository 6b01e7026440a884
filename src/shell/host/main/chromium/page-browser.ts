import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { Listeners } from '../../../../base/data/shared/listeners';
import type { Download, WindowOptions } from '../host';
import {
  BLANK_PAGE,
  type BrowserOptions,
  type EarlyStart,
  firstPage,
  forget,
  portFile,
  profileFolder,
  startBrowser,
} from './early-start';
import { installBridge } from './install-bridge';
import { type BrowserStart, keepLastStart } from './last-start';
import type { RunningBrowser } from './launch';
import { type PageProxy, proxyArguments } from './proxy-arguments';
import type { BrowserPage } from './window';

type FreshPage = Omit<BrowserPage, 'screen'>;

/** The browser process and its pages, one for each window. */
export class PageBrowser {
  private running: Promise<RunningBrowser> | null = null;
  /** Pages that no window has taken yet, and windows that wait for one. */
  private readonly fresh: FreshPage[] = [];
  private readonly takers: ((page: FreshPage) => void)[] = [];
  private readonly profile: string;
  private closing = false;
  readonly downloads = new Listeners<[Download]>();
  /** Its database keeps what pages have deleted: only without its files nothing is left. */
  forgetsStorage = false;

  constructor(
    private readonly options: BrowserOptions,
    /** Takes the addresses that the browser opens by itself, as from the menu of a link. */
    private readonly openElsewhere: (address: string) => void,
    /** A browser that no window has asked for yet. */
    private early: EarlyStart['browser'] = null,
  ) {
    this.profile = profileFolder(options.userData);
  }

  async openPage({ width, height, background }: WindowOptions, proxy: PageProxy): Promise<BrowserPage> {
    const { running, page } = await this.blankPage({ window: { width, height, background }, proxy });
    const preload = readFileSync(join(this.options.pagesDir, 'chromium-preload.js'), 'utf8');
    const screen = installBridge(page.session, preload);
    screen.catch(() => {}); // The browser is gone; its window ends, too.
    // Pages at `file:` addresses would be refused in silence.
    const permission = { permission: { name: 'notifications' }, setting: 'granted' } as const;
    running.pipe.browser.send('Browser.setPermission', permission).catch(() => {});
    const { prepare, downloads: downloadPath } = this.options;
    await prepare?.(page.session);
    const behavior = downloadPath ? 'allow' : 'default';
    await running.pipe.browser.send('Browser.setDownloadBehavior', { behavior, downloadPath, eventsEnabled: true });
    return { ...page, screen };
  }

  /**
   * The browser starts with one window of its own, which becomes our first. On Windows, a Chrome that was updated while
   * it ran only puts the new version in place, and starts that without our pipes: it is started once more.
   */
  private async blankPage(start: BrowserStart, tries = 2): Promise<{ running: RunningBrowser; page: FreshPage }> {
    const isFirst = !this.running;
    this.running ??= this.start(start);
    const running = await this.running;
    if (!isFirst) await running.openWindow(firstPage(this.options, start));
    const page = await Promise.race([this.nextPage(), running.gone]);
    if (typeof page !== 'string') return { running, page };
    if (isFirst && tries > 1 && !this.closing) return this.blankPage(start, tries - 1);
    throw new Error(page || '浏览器已退出');
  }

  async close(): Promise<void> {
    this.closing = true;
    const running = await (this.running ?? this.early?.running)?.catch(() => null);
    await running?.close();
    forget(this.profile, 'Sessions', ...(this.forgetsStorage ? ['Local Storage', 'Session Storage'] : []));
  }

  private async start(wanted: BrowserStart): Promise<RunningBrowser> {
    const { early } = this;
    this.early = null;
    const isAsWanted = early && String(proxyArguments(early.as.proxy)) === String(proxyArguments(wanted.proxy));
    if (early && !isAsWanted) await (await early.running).close();
    const browser = await (isAsWanted ? early.running : startBrowser(this.options, wanted));
    keepLastStart(this.profile, wanted);
    this.watchPages(browser);
    this.watchDownloads(browser);
    browser.gone.then(() => {
      this.running = null;
      this.takers.length = 0;
    });
    return browser;
  }

  private watchDownloads({ pipe }: RunningBrowser): void {
    const names = new Map<string, string>();
    pipe.browser.on('Browser.downloadWillBegin', ({ guid, suggestedFilename }) => names.set(guid, suggestedFilename));
    pipe.browser.on('Browser.downloadProgress', ({ guid, state }) => {
      const name = names.get(guid);
      if (state === 'inProgress' || name === undefined) return;
      names.delete(guid);
      this.downloads.emit({ name, isSaved: state === 'completed' });
    });
  }

  private watchPages({ pipe, gone }: RunningBrowser): void {
    const closers = new Map<string, () => void>();
    pipe.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId, url } }) => {
      if (type !== 'page') return;
      if (!url.includes(BLANK_PAGE)) {
        pipe.browser.send('Target.closeTarget', { targetId }).catch(() => {});
        this.openElsewhere(url);
        return;
      }
      const closed = new Promise<void>((done) => closers.set(sessionId, done));
      const page = {
        session: pipe.session(sessionId),
        id: targetId,
        closed: Promise.race([closed, gone.then(() => {})]),
      };
      const take = this.takers.shift();
      if (take) take(page);
      else this.fresh.push(page);
    });
    pipe.browser.on('Target.detachedFromTarget', ({ sessionId }) => closers.get(sessionId)?.());
    const attach = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true };
    pipe.browser.send('Target.setAutoAttach', attach).catch(() => {});
  }

  private nextPage(): Promise<FreshPage> {
    const page = this.fresh.shift();
    return page ? Promise.resolve(page) : new Promise((take) => this.takers.push(take));
  }
}

/** Where a test's own driver reaches the running browser. */
export async function debuggingAddress(userData: string): Promise<string> {
  for (;;) {
    const text = await readFile(portFile(profileFolder(userData)), 'utf8').catch(() => '');
    const [port, path] = text.split('\n');
    if (path) return `ws://127.0.0.1:${port}${path}`;
    await pause(10);
  }
}
