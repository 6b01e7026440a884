import type { BrowserContext, CDPSession, Dialog, Page } from 'playwright-core';
import { KeyedQueue } from '../../../../base/data/shared/keyed-queue';
import { OWN_ADDRESS } from './page-scripts';

/**
 * What the driver tells too late or not at all: a tab counts from the moment it is opened, long before its address has
 * answered, and a dialog of a tab that has only begun is heard, too.
 */
export class TabWatch {
  /** The tabs that are open and were opened by a page, with that page, in their order. */
  private readonly openers = new Map<string, string>();
  private readonly acts = new KeyedQueue();
  private readonly listeners = new WeakMap<Page, (dialog: Dialog) => void>();

  static async of(context: BrowserContext): Promise<TabWatch> {
    const session = await context.browser()!.newBrowserCDPSession();
    const watch = new TabWatch(context, session);
    await session.send('Target.setDiscoverTargets', { discover: true });
    return watch;
  }

  private constructor(
    context: BrowserContext,
    private readonly browser: CDPSession,
  ) {
    browser.on('Target.targetCreated', ({ targetInfo: { type, targetId, openerId } }) => {
      if (type === 'page' && openerId) this.openers.set(targetId, openerId);
    });
    browser.on('Target.targetDestroyed', ({ targetId }) => this.openers.delete(targetId));
    context.on('dialog', (dialog) => {
      const page = dialog.page();
      const answer = page && this.listeners.get(page);
      // Until somebody answers, its page stands still.
      if (answer) answer(dialog);
      else dialog.dismiss().catch(() => {});
    });
  }

  /** One after the other: a page gets no clicks and draws nothing while another one is in front. */
  inFront<T>(act: () => Promise<T>): Promise<T> {
    return this.acts.run('front', act);
  }

  onDialog(page: Page, answer: (dialog: Dialog) => void): void {
    this.listeners.set(page, answer);
  }

  /** Hears when a server leads to another program, which the driver tells as a page that was given up. */
  async onProgram(page: Page, leave: (address: string) => void): Promise<void> {
    const session = await page.context().newCDPSession(page);
    session.on('Network.requestWillBeSent', ({ type, request: { url } }) => {
      if (type === 'Document' && !OWN_ADDRESS.test(url)) leave(url);
    });
    await session.send('Network.enable', { maxTotalBufferSize: 0 });
  }

  async idOf(page: Page): Promise<string> {
    const session = await page.context().newCDPSession(page);
    const { targetInfo } = await session.send('Target.getTargetInfo');
    await session.detach();
    return targetInfo.targetId;
  }

  openedBy(opener: string): string[] {
    return [...this.openers].flatMap(([tab, by]) => (by === opener ? [tab] : []));
  }

  /** Also one whose address hasn't answered. */
  async close(tab: string): Promise<void> {
    this.openers.delete(tab);
    await this.browser.send('Target.closeTarget', { targetId: tab }).catch(() => {});
  }
}
