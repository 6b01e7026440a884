import { join } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import { errorMessage } from '../../../../base/data/shared/objects';
import type { GuardNetwork } from '../../../../base/net/main/address-guard';
import { type GuardProxy, startGuardProxy } from '../../../../base/net/main/guard-proxy';
import { findBrowsers } from '../../../../shell/host/main/chromium/browser';
import { getRulesSnapshot } from '../../../security/main/security';
import { DrivenPage } from './driven-page';
import { type FrontTab, NAV_TIMEOUT_MS, STUCK } from './front-tab';
import { holdStill } from './hold-still';
import { STAY_INSIDE } from './page-scripts';
import { newProfile, removeProfile } from './profile';
import { TabWatch } from './tab-watch';
import { inTime } from './time-limits';
import { isInternalRequestUrl } from './url-guard';

/** After so long without a call, the next one begins with a new browser. */
const IDLE_TIMEOUT_MS = 600_000;

interface Running {
  context: BrowserContext;
  tabs: TabWatch;
  profile: string;
  proxy: GuardProxy;
  channel: 'chrome' | 'msedge';
  /** Outlives its task, for the next one to go on with. */
  page: DrivenPage;
}

/**
 * The agent's browser: the user's own program, unseen, with a profile that is gone when it closes. Everything that its
 * pages ask for goes through a proxy that leads into the public web alone.
 */
export class BrowserManager {
  private starting: Promise<Running> | null = null;
  private running: Running | null = null;
  private lastActivity = 0;
  /** Of the task that uses the lasting page. */
  private user: AbortSignal | undefined;
  /** Lets the lasting page go on, which stands still between tasks. */
  private goOn: Promise<() => Promise<void>> | null = null;
  private readonly ownPages = new Map<AbortSignal, Promise<DrivenPage>>();

  constructor(readonly network?: GuardNetwork) {}

  get channel(): Running['channel'] | null {
    return this.running?.channel ?? null;
  }

  isRunning(): boolean {
    return this.running?.context.browser()?.isConnected() === true;
  }

  /** The page for a task, told by the signal that ends it. While another running task has the lasting one, it gets its own. */
  async pageFor(task?: AbortSignal): Promise<DrivenPage> {
    const running = await this.ensure();
    const own = task && (await this.ownPages.get(task));
    const isTaken = this.user !== undefined && this.user !== task && !this.user.aborted;
    const isOwn = task !== undefined && (own !== undefined || isTaken);
    if (!isOwn) await this.take(task);
    const page = isOwn ? own : running.page;
    const wasOpen = page?.tab.isClosed === false;
    if (wasOpen && (await page.tab.isAlive())) return page;
    const next = isOwn ? await this.openOwnPage(running, task) : await this.newPage(running);
    if (!isOwn) running.page = next;
    if (wasOpen) next.tab.note(STUCK);
    return next;
  }

  /** Gives the lasting page to a task, until that ends. */
  private async take(task?: AbortSignal): Promise<void> {
    const { user, goOn } = this;
    this.user = task;
    this.goOn = null;
    await (await goOn)?.();
    if (!task || task === user) return;
    const end = (): void => {
      if (this.user !== task || !this.running) return;
      this.goOn = hold(this.running.page.tab);
    };
    task.addEventListener('abort', end, { once: true });
  }

  /** The page that a task would go on with. */
  async openPage(task: AbortSignal): Promise<DrivenPage | undefined> {
    const own = await this.ownPages.get(task)?.catch(() => undefined);
    return own ?? (this.user === task || !this.user || this.user.aborted ? this.running?.page : undefined);
  }

  /** What a task's page shows; "" while it has none. */
  async addressFor(task: AbortSignal): Promise<string> {
    return (await this.openPage(task))?.tab.page.url() ?? '';
  }

  private async newPage({ context, tabs }: Running): Promise<DrivenPage> {
    return DrivenPage.of(await tabs.inFront(() => context.newPage()), tabs);
  }

  private openOwnPage(running: Running, task: AbortSignal): Promise<DrivenPage> {
    const page = this.newPage(running);
    this.ownPages.set(task, page);
    const end = (): void => {
      this.ownPages.delete(task);
      page.then((left) => left.tab.close()).catch(() => {});
    };
    page.catch(end);
    if (task.aborted) end();
    else task.addEventListener('abort', end, { once: true });
    return page;
  }

  private async ensure(): Promise<Running> {
    this.lastActivity = Date.now();
    if (this.running && !this.isRunning()) await this.close();
    this.starting ??= this.start();
    const { starting } = this;
    try {
      const running = await starting;
      // It may have been closed meanwhile.
      if (this.starting === starting) this.running = running;
      return running;
    } catch (error) {
      if (this.starting === starting) this.starting = null;
      throw error;
    }
  }

  private async start(): Promise<Running> {
    const proxy = await startGuardProxy(this.network);
    const profile = await newProfile();
    try {
      const { context, channel } = await launch(profile, proxy.address);
      await context.route('**/*', (route) => {
        const url = route.request().url();
        const isRefused = isInternalRequestUrl(url) || getRulesSnapshot()?.evaluateNetwork(url)?.action === 'deny';
        return (isRefused ? route.abort('blockedbyclient') : route.continue()).catch(() => {});
      });
      await context.addInitScript(STAY_INSIDE);
      const tabs = await TabWatch.of(context);
      const page = await DrivenPage.of(context.pages()[0] ?? (await context.newPage()), tabs);
      return { context, tabs, profile, proxy, channel, page };
    } catch (error) {
      proxy.close();
      await removeProfile(profile);
      throw error;
    }
  }

  /** Forgets the browser at once: whoever asks meanwhile gets a new one. */
  async close(): Promise<void> {
    const { starting } = this;
    this.starting = null;
    this.running = null;
    this.user = undefined;
    this.goOn = null;
    this.ownPages.clear();
    const old = await starting?.catch(() => null);
    if (!old) return;
    await old.context.close().catch(() => {});
    old.proxy.close();
    await removeProfile(old.profile);
  }

  /** Ends a task's use of the browser, which goes on for other running tasks. */
  async leave(task?: AbortSignal): Promise<void> {
    const isShared = [this.user, ...this.ownPages.keys()].some((user) => user && user !== task && !user.aborted);
    if (!isShared) return this.close();
    const own = task && this.ownPages.get(task);
    if (own) this.ownPages.delete(task);
    else if (this.user === task) this.user = undefined;
    else return;
    await (own ? await own : this.running?.page)?.tab.close();
  }

  async reapIdle(now = Date.now()): Promise<void> {
    if (this.running && now - this.lastActivity > IDLE_TIMEOUT_MS) await this.close();
  }
}

/** Once its last action is over. A page that can't be stopped is closed. */
async function hold(tab: FrontTab): Promise<() => Promise<void>> {
  await tab.acting.catch(() => {});
  try {
    const release = await inTime(holdStill(tab.page), NAV_TIMEOUT_MS);
    return () => release().catch(() => {}); // it may be closed by then
  } catch {
    tab.giveUp();
    return async () => {};
  }
}

/** The first installed browser that starts. */
async function launch(profile: string, proxy: string): Promise<Pick<Running, 'context' | 'channel'>> {
  let reason = '';
  for (const [i, program] of findBrowsers().entries()) {
    try {
      // One that didn't start may have left a lock in its folder.
      const context = await launchProgram(program, join(profile, String(i)), proxy);
      return { context, channel: /edge/i.test(program) ? 'msedge' : 'chrome' };
    } catch (error) {
      reason = `（${errorMessage(error)}）`;
    }
  }
  throw new Error(`无法启动系统浏览器：未找到 Chrome 或 Edge。请先安装 Chrome/Edge 再使用浏览器工具${reason}`);
}

async function launchProgram(program: string, folder: string, proxy: string): Promise<BrowserContext> {
  const { chromium } = await import('playwright-core');
  return chromium.launchPersistentContext(folder, {
    executablePath: program,
    artifactsDir: join(folder, 'artifacts'),
    viewport: { width: 1280, height: 900 },
    headless: true,
    // Chromium refuses its sandbox to root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: [
      '--disable-blink-features=AutomationControlled',
      '--webrtc-ip-handling-policy=disable_non_proxied_udp',
      '--force-webrtc-ip-handling-policy=disable_non_proxied_udp',
    ],
    proxy: { server: proxy, bypass: '<-loopback>' },
    // The application quits in its own time.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  });
}

/** The one browser of the process; it starts with its first use. */
export const browserManager = new BrowserManager();
