import { setImmediate } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { Listeners } from '../../../../base/data/shared/listeners';
import { errorMessage } from '../../../../base/data/shared/objects';
import { isSameFileAddress } from '../../../../base/files/main/paths';
import type { WindowName } from '../../../bridge/shared/types';
import {
  DELIVER,
  type DeliverPart,
  FILES,
  type ListPlace,
  type PageAnswer,
  type PageDelivery,
} from '../../shared/chromium-wire';
import { type HostWindow, PDF_OPTIONS, type Preventable, type WindowEvent, type WindowOptions } from '../host';
import { isLong, type LongList, takeLongLists, zippedAnswer, zippedList } from './long-answers';
import type { BrowserSession } from './pipe';

export interface BrowserPage {
  session: BrowserSession;
  /** The page's target, and its main frame. */
  id: string;
  /** Room for windows, without the system's bars. */
  screen: Promise<{ width: number; height: number }>;
  /** Settles when the window is closed. */
  closed: Promise<void>;
}

const PART_CHARS = 1_000_000;

/**
 * A browser window without tabs and address bar. The browser starts while the application is already running,
 * so everything asked of the window before waits for its page.
 */
export class ChromiumWindow implements HostWindow {
  private readonly events = new Map<WindowEvent, Listeners<[]>>();
  private readonly closing = new Listeners<[Preventable]>();
  private readonly opened: Promise<BrowserPage>;
  private session: BrowserSession | null = null;
  /** The page this window was made for, and the one it shows. */
  private address = '';
  private shown = '';
  /** Where the scripts of the page's main frame run. */
  private context = 0;
  /** Long lists that the page gets before it asks: those for which it isn't there yet, and those on their way. */
  private prepared: { list: unknown[]; zipped: Promise<string> }[] = [];
  private readonly sentAhead = new Map<unknown[], Promise<number>>();
  private lastList = 0;
  /** Whether `context` belongs to the page this window was made for. */
  private hasOwnPage = false;
  private visible = true;
  private minimized = false;
  private focused = true;
  private destroyed = false;
  private leaving = false;
  private refreshKeysLocked = false;
  private size: { width: number; height: number };
  readonly name: WindowName;

  constructor(
    openPage: (window: ChromiumWindow) => Promise<BrowserPage>,
    private readonly pagesDir: string,
    { name, width, height }: WindowOptions,
  ) {
    this.name = name;
    this.size = { width, height };
    this.opened = openPage(this);
    this.opened
      .then((page) => {
        this.attach(page);
        return page.closed;
      })
      .catch((error) => {
        console.error('[host] 窗口无法打开:', errorMessage(error));
        process.exitCode = 1;
      })
      .then(() => this.end());
  }

  private attach({ session, id }: BrowserPage): void {
    this.session = session;
    session.on('Inspector.targetCrashed', () => this.emit('gone'));
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // Nobody may be there to answer a page that doesn't want to be left. While the window stays, the user is.
      if (type !== 'beforeunload' || !this.leaving) return;
      session.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {});
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!frame.parentId) this.shown = frame.url;
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId } = context.auxData as { isDefault?: boolean; frameId?: string };
      if (!isDefault || frameId !== id) return;
      this.context = context.id;
      this.sentAhead.clear();
      this.hasOwnPage = this.isOwnAddress(this.shown);
      this.sendPrepared();
      if (this.refreshKeysLocked) this.setRefreshKeysLocked(true);
    });
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === id && !/sameDocument/i.test(navigationType)) this.emit('start-loading');
    });
    session.on('Page.loadEventFired', () => {
      if (this.isOwnAddress(this.shown)) this.emit('finish-load');
    });
  }

  private end(): void {
    this.closing.emit({ preventDefault: () => {} });
    this.destroyed = true;
    this.emit('closed');
  }

  private emit(event: WindowEvent): void {
    this.events.get(event)?.emit();
  }

  private do(act: (session: BrowserSession, screen: BrowserPage['screen']) => Promise<unknown>): void {
    // A window that closes meanwhile has nothing left to do.
    this.opened.then(({ session, screen }) => act(session, screen)).catch(() => {});
  }

  private setBounds(bounds: object): void {
    this.do(async (session) => {
      const { windowId } = await session.send('Browser.getWindowForTarget');
      await session.send('Browser.setWindowBounds', { windowId, bounds });
    });
  }

  /** Whether an address, without its fragment, is the page this window was made for. */
  isOwnAddress(address: string): boolean {
    return isSameFileAddress(address, this.address);
  }

  /** Whether a message comes from the main frame of the page this window was made for. */
  isOwnContext(context: number): boolean {
    return context === this.context && this.isOwnAddress(this.shown);
  }

  loadPage(file: string): void {
    this.address = pathToFileURL(`${this.pagesDir}/${file}`).href;
    this.do((session) => session.send('Page.navigate', { url: this.address }));
  }

  reload(): void {
    this.do((session) => session.send('Page.reload'));
  }

  /** The page hears of it first, and saves what was typed last. */
  async close(): Promise<void> {
    const { session, closed } = await this.opened;
    this.leaving = true;
    await session.send('Page.close');
    await closed;
  }

  show(): void {
    if (this.visible) return;
    this.visible = true;
    this.restore();
    this.emit('show');
  }

  /** A browser window can only be minimised. */
  hide(): void {
    if (!this.visible) return;
    this.visible = false;
    this.setBounds({ windowState: 'minimized' });
    this.emit('hide');
  }

  focus(): void {
    this.do((session) => session.send('Page.bringToFront'));
  }

  /** A maximised window stays so. */
  restore(): void {
    this.do(async (session) => {
      const { windowId, bounds } = await session.send('Browser.getWindowForTarget');
      if (bounds.windowState !== 'minimized') return;
      await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    });
  }

  center(): void {
    this.do(async (_session, opened) => {
      const screen = await opened;
      const middle = (whole: number, part: number): number => Math.max(0, Math.round((whole - part) / 2));
      this.setPosition(middle(screen.width, this.size.width), middle(screen.height, this.size.height));
    });
  }

  setSize(width: number, height: number): void {
    this.size = { width, height };
    // Only a window in its normal state takes a size.
    this.setBounds({ windowState: 'normal' });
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
  popupMenu(): void {}

  setRefreshKeysLocked(locked: boolean): void {
    this.refreshKeysLocked = locked;
    this.deliver({ kind: 'refresh-keys', locked });
  }

  setState({ focused, hidden }: { focused: boolean; hidden: boolean }): void {
    this.minimized = hidden;
    this.focused = focused;
    if (focused) this.emit('focus');
  }

  isVisible(): boolean {
    return this.visible && !this.destroyed;
  }

  isMinimized(): boolean {
    return this.minimized;
  }

  isFocused(): boolean {
    return this.isVisible() && this.focused;
  }

  isFullScreen(): boolean {
    return false;
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  async printToPdf(): Promise<string> {
    return (await this.session!.send('Page.printToPDF', PDF_OPTIONS)).data;
  }

  send(channel: string, args: unknown[]): void {
    this.deliver({ kind: 'event', channel, args });
  }

  /**
   * Nothing happens while the window shows no page of ours. Events stay whole: unzipping takes the page a moment, in which
   * a later one could overtake.
   */
  private deliver(delivery: PageDelivery): void {
    if (!this.destroyed && this.isOwnContext(this.context)) this.call(JSON.stringify(delivery));
  }

  /**
   * Answers the page that asked from `context`, unless the window shows another by now: a page that was loaded anew counts
   * its questions from 1 again. Rejects when the answer has no JSON form.
   */
  async answer(answer: PageAnswer, context: number): Promise<void> {
    const { lists: long, rest } = takeLongLists(answer.value);
    const lists = long.length > 0 ? await this.sendLists(long, context) : [];
    if (this.destroyed || !this.isOwnContext(context)) return;
    const zipped = zippedAnswer(rest);
    if (zipped) this.callInPieces(zipped, { id: answer.id, lists });
    else this.call(JSON.stringify({ ...answer, value: rest, lists }));
  }

  /** One by one, so that the page reads the first while the next are made. */
  private async sendLists(lists: LongList[], context: number): Promise<ListPlace[]> {
    const sent: Promise<ListPlace>[] = [];
    for (const { path, list } of lists) {
      const ahead = this.sentAhead.get(list);
      this.sentAhead.delete(list);
      sent.push((ahead ?? this.sendList(zippedList(list), context)).then((number) => ({ number, path })));
      if (!ahead) await setImmediate();
    }
    return Promise.all(sent);
  }

  /** Gives the number by which the answer names it. */
  private async sendList(zipped: Promise<string>, context: number): Promise<number> {
    const number = ++this.lastList;
    const text = await zipped;
    if (this.isOwnContext(context)) this.callInPieces(text, { list: number });
    return number;
  }

  /** Sends a long list, which the page will soon get in an answer, as early as can be. */
  prepare(value: unknown, json?: Uint8Array): void {
    if (!isLong(value)) return;
    this.prepared.push({ list: value, zipped: zippedList(value, json) });
    this.sendPrepared();
  }

  private sendPrepared(): void {
    if (!this.hasOwnPage) return;
    // The shortest first: the page has work while the others are on their way.
    for (const { list, zipped } of this.prepared.splice(0).sort((a, b) => a.list.length - b.list.length))
      this.sentAhead.set(list, this.sendList(zipped, this.context));
  }

  private callInPieces(zipped: string, last: DeliverPart): void {
    for (let start = 0; start < zipped.length; start += PART_CHARS) {
      const end = start + PART_CHARS;
      this.call(zipped.slice(start, end), end < zipped.length ? 'more' : last);
    }
  }

  private call(text: string, part?: DeliverPart): void {
    const expression = `${DELIVER}(${JSON.stringify(text)}, ${JSON.stringify(part)})`;
    this.session?.send('Runtime.evaluate', { expression, contextId: this.context }).catch(() => {});
  }

  /** Takes the file that the page holds ready, and tells where it lies. */
  async filePath(id: number, contextId: number): Promise<string> {
    const expression = `{ const file = ${FILES}.get(${id}); ${FILES}.delete(${id}); file }`;
    const { result } = await this.session!.send('Runtime.evaluate', { expression, contextId });
    if (result.className !== 'File') return '';
    const { path } = await this.session!.send('DOM.getFileInfo', { objectId: result.objectId! });
    await this.session!.send('Runtime.releaseObject', { objectId: result.objectId! });
    return path;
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
