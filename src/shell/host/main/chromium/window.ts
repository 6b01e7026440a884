import { pathToFileURL } from 'node:url';
import type { CDPSession, Page } from 'playwright-core';
import { Listeners } from '../../../../base/data/shared/listeners';
import { DELIVER, type PageDelivery } from '../../shared/chromium-wire';
import type { HostWindow, Preventable } from '../host';

type WindowEvent = 'closed' | 'show' | 'hide' | 'focus' | 'start-loading' | 'finish-load';

/**
 * A browser window without tabs and address bar. The browser starts while the application is already running,
 * so everything asked of the window before waits for its page.
 */
export class ChromiumWindow implements HostWindow {
  private readonly events = new Map<WindowEvent, Listeners<[]>>();
  private readonly closing = new Listeners<[Preventable]>();
  private page: Page | null = null;
  private address = '';
  private visible = false;
  private destroyed = false;
  private refreshKeysLocked = false;

  constructor(
    private readonly attached: Promise<{ page: Page; cdp: CDPSession }>,
    private readonly pagesDir: string,
  ) {
    attached.then(({ page }) => this.attach(page)).catch(() => this.end());
  }

  private attach(page: Page): void {
    this.page = page;
    page.on('close', () => {
      this.closing.emit({ preventDefault: () => {} });
      this.end();
    });
    page.on('domcontentloaded', () => {
      if (this.refreshKeysLocked) this.deliver({ refreshKeysLocked: true });
    });
    page.on('load', () => this.emit('finish-load'));
    page.on('request', (request) => {
      if (request.isNavigationRequest() && request.frame() === page.mainFrame()) this.emit('start-loading');
    });
  }

  private end(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.emit('closed');
  }

  private emit(event: WindowEvent): void {
    this.events.get(event)?.emit();
  }

  private do(act: (page: Page, cdp: CDPSession) => Promise<unknown>): void {
    // A window that closes meanwhile has nothing left to do.
    this.attached.then(({ page, cdp }) => act(page, cdp)).catch(() => {});
  }

  private setBounds(bounds: object): void {
    this.do(async (_page, cdp) => {
      const { windowId } = await cdp.send('Browser.getWindowForTarget');
      await cdp.send('Browser.setWindowBounds', { windowId, bounds });
    });
  }

  /** The window's browser page, once there is one: for the tests. */
  get browserPage(): Promise<Page> {
    return this.attached.then(({ page }) => page);
  }

  /** Whether an address, without its fragment, is the page this window was made for. */
  isOwnAddress(address: string): boolean {
    return address.split('#')[0] === this.address;
  }

  isOwnFrame(page: Page, frame: unknown): boolean {
    return page === this.page && frame === page.mainFrame() && this.isOwnAddress(page.url());
  }

  loadPage(file: string): void {
    this.address = pathToFileURL(`${this.pagesDir}/${file}`).href;
    this.do((page) => page.goto(this.address, { waitUntil: 'commit' }));
  }

  reload(): void {
    this.do((page) => page.reload({ waitUntil: 'commit' }));
  }

  show(): void {
    if (!this.visible) this.setBounds({ windowState: 'normal' });
    this.visible = true;
    this.emit('show');
  }

  /** A browser window can only be minimised. */
  hide(): void {
    if (this.visible) this.setBounds({ windowState: 'minimized' });
    this.visible = false;
    this.emit('hide');
  }

  focus(): void {
    this.do((page) => page.bringToFront());
    this.emit('focus');
  }

  restore(): void {
    this.setBounds({ windowState: 'normal' });
  }

  center(): void {
    this.do(async (page) => {
      const place = await page.evaluate<{ left: number; top: number }>(
        '({ left: Math.round((screen.availWidth - outerWidth) / 2), top: Math.round((screen.availHeight - outerHeight) / 2) })',
      );
      this.setBounds({ left: Math.max(0, place.left), top: Math.max(0, place.top) });
    });
  }

  setSize(width: number, height: number): void {
    this.setBounds({ width, height });
  }

  setPosition(x: number, y: number): void {
    this.setBounds({ left: x, top: y });
  }

  position(): { x: number; y: number } {
    return { x: 0, y: 0 };
  }

  // What a browser window has no means for; see HostAbilities.
  setAlwaysOnTop(): void {}
  setOpacity(): void {}
  setIgnoreMouse(): void {}
  openDevTools(): void {}

  setRefreshKeysLocked(locked: boolean): void {
    this.refreshKeysLocked = locked;
    this.deliver({ refreshKeysLocked: locked });
  }

  isVisible(): boolean {
    return this.visible && !this.destroyed;
  }

  isMinimized(): boolean {
    return !this.visible;
  }

  isFocused(): boolean {
    return this.isVisible();
  }

  isFullScreen(): boolean {
    return false;
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  send(channel: string, args: unknown[]): void {
    this.deliver({ channel, args });
  }

  private deliver(delivery: PageDelivery): void {
    if (!this.page || this.destroyed) return;
    const text = JSON.stringify(JSON.stringify(delivery));
    this.page.evaluate(`window.${DELIVER}?.(${text})`).catch(() => {}); // The page went away or is loading.
  }

  onClose(listener: (request: Preventable) => void): () => void {
    return this.closing.add(listener);
  }

  on(event: WindowEvent, listener: () => void): () => void {
    const listeners = this.events.get(event) ?? new Listeners();
    this.events.set(event, listeners);
    return listeners.add(listener);
  }
}
