import { setTimeout as pause } from 'node:timers/promises';
import type { Dialog, Download, Page } from 'playwright-core';
import { cutText } from '../../../../base/data/shared/text';
import { keepDownload } from './downloads';
import { PageTraffic } from './page-traffic';
import type { TabWatch } from './tab-watch';
import { inTime, NoAnswer, PATIENCE_MS, until } from './time-limits';

export const NAV_TIMEOUT_MS = 30_000;
const NAV_PAUSE_MS = 800;
export const PAUSE_MS = 300;
/** For lists that grow and forms that are checked; some questions to a server stay open for ever. */
const DATA_MS = 5000;
const DOWNLOAD_MS = 120_000;
const MAX_NOTES = 5;
const MAX_NOTE_CHARS = 300;
const BEGIN_ANEW = '下一步会从空白页开始，请重新 navigate';
export const STUCK = `页面一直没有反应（它的脚本停不下来），已经关掉了。${BEGIN_ANEW}`;

interface Tab {
  page: Page;
  traffic: PageTraffic;
}

/** The tab that a person would see in front: one that its page opens takes its place. */
export class FrontTab {
  /** Whether the page's questions get a yes, until the next action. */
  acceptsDialogs = false;
  /** Ends the task that acts. */
  task: AbortSignal | undefined;
  /** What it is doing. A stopped task still ends its last action. */
  acting: Promise<unknown> = Promise.resolve();
  /** That of the task, which gets what it downloads. */
  workDir = '';
  private tab: Tab;
  /** Whether the last action may have opened tabs. Others are adverts, or come from an action before it. */
  private awaitsTabs = false;
  private isStuck = false;
  private readonly notes: string[] = [];
  private readonly downloads = new Set<Download>();
  /** Tabs that the page has opened, by their ids, once their addresses have answered. */
  private readonly opened = new Map<string, Tab>();

  constructor(
    page: Page,
    private id: string,
    private readonly tabs: TabWatch,
  ) {
    this.tab = this.follow(page);
  }

  get page(): Page {
    return this.tab.page;
  }

  /** Where it is, and where it was led last. */
  get addresses(): string[] {
    return [this.page.url(), this.tab.traffic.address];
  }

  /** Shows an empty page instead. */
  async leave(): Promise<void> {
    await this.page.goto('about:blank').catch(() => {});
    this.tab.traffic.begin();
  }

  get isClosed(): boolean {
    return this.isStuck || (this.page.isClosed() && this.tabs.openedBy(this.id).length === 0);
  }

  private follow(page: Page): Tab {
    this.tabs.onDialog(page, (dialog) => this.answer(dialog));
    page.on('crash', () => page.close().catch(() => {}));
    this.tabs.onProgram(page, (address) => this.leaveTo(address)).catch(() => {}); // it is closed again
    page.on('download', (download) => void this.keep(download));
    page.on('filechooser', () => this.note('页面要从电脑里选一个文件，这一步没法代劳，要请用户自己来'));
    page.on('popup', (opened) => {
      const tab = this.follow(opened);
      this.tabs.idOf(opened).then(
        (id) => this.opened.set(id, tab),
        () => {}, // it is closed again
      );
    });
    return { page, traffic: new PageTraffic(page) };
  }

  private async keep(download: Download): Promise<void> {
    const { task } = this;
    const cancel = (): void => void download.cancel().catch(() => {});
    this.downloads.add(download);
    task?.addEventListener('abort', cancel);
    const outcome = await keepDownload(download, this.workDir);
    task?.removeEventListener('abort', cancel);
    this.downloads.delete(download);
    if (!task?.aborted) this.note(outcome);
  }

  private answer(dialog: Dialog): void {
    const [type, words] = [dialog.type(), cutText(dialog.message(), MAX_NOTE_CHARS, '…')];
    const isAccepted = this.acceptsDialogs && !this.task?.aborted;
    const isYes = isAccepted || type === 'alert' || type === 'beforeunload';
    const answered = isYes ? '已点「确定」' : '已点「取消」；要点「确定」，就带上 acceptDialog 再操作一次';
    if (type === 'alert') this.note(`页面弹出提示：「${words}」`);
    else if (type === 'beforeunload') this.note('离开前页面提醒有内容还没保存，已选择离开');
    else this.note(`页面弹出询问：「${words}」，${answered}`);
    const done = isYes ? dialog.accept(type === 'prompt' ? dialog.defaultValue() : undefined) : dialog.dismiss();
    done.catch(() => {});
  }

  note(text: string): void {
    if (text && this.notes.length < MAX_NOTES && !this.notes.includes(text)) this.notes.push(text);
  }

  /** What happened besides the actions, for the model; told once. */
  takeNotes(): string[] {
    return this.notes.splice(0);
  }

  /** For what the page may leave without an answer. */
  inTime<T>(work: Promise<T>): Promise<T> {
    return inTime(work, PATIENCE_MS);
  }

  /** Whether an open page still answers. One that doesn't is closed. */
  async isAlive(): Promise<boolean> {
    const isLate = await this.inTime(this.page.evaluate('0')).then(
      () => false,
      (error) => error instanceof NoAnswer,
    );
    if (isLate) this.giveUp();
    return !isLate;
  }

  /** Nothing else helps against a script that never ends. */
  giveUp(): Error {
    this.isStuck = true;
    void this.close();
    return new Error(STUCK);
  }

  /** After a server has led to another program, the browser takes no more clicks on the page. */
  private leaveTo(address: string): void {
    this.note(`页面要打开电脑上的别的程序（${cutText(address, MAX_NOTE_CHARS, '…')}），只好关掉它。${BEGIN_ANEW}`);
    this.giveUp();
  }

  async close(): Promise<void> {
    await Promise.all([this.closeOthers(), this.page.close().catch(() => {})]);
  }

  /** Closes what the page has opened, also what hasn't shown yet. */
  async closeOthers(except?: string): Promise<void> {
    const tabs = this.tabs.openedBy(this.id).filter((tab) => tab !== except);
    this.opened.clear();
    await Promise.all(tabs.map((tab) => this.tabs.close(tab)));
  }

  /** Opens an address, also one that only leads on to another. False: it is a file, which was downloaded. */
  async open(url: string): Promise<boolean> {
    // A page may have opened a tab and closed itself.
    if (this.page.isClosed()) await this.arrive();
    this.awaitsTabs = false;
    const { page, traffic } = this.tab;
    traffic.begin();
    let isFile = false;
    try {
      await page.goto(url, { waitUntil: 'domcontentloaded', timeout: NAV_TIMEOUT_MS });
    } catch (error) {
      await until(() => !traffic.isLoading, Date.now() + NAV_TIMEOUT_MS);
      isFile = String(error).includes('Download is starting');
      if (traffic.failure || !(isFile || String(error).includes('interrupted by another navigation'))) throw error;
    }
    await pause(NAV_PAUSE_MS);
    await this.settle();
    if (this.tab.traffic.failure) throw new Error(this.tab.traffic.failure);
    return !isFile;
  }

  /** Acts while the page is in front, which that of another task may have been, and lets it answer there. */
  inFront<T>(act: () => Promise<T>): Promise<T> {
    return this.tabs.inFront(async () => {
      this.task?.throwIfAborted();
      await this.inTime(this.page.bringToFront()).catch(() => {});
      const result = await act();
      await pause(PAUSE_MS);
      return result;
    });
  }

  /** From here on counts what the next action leads to. */
  async begin(opensTabs: boolean): Promise<void> {
    const { page } = this;
    await this.arrive();
    if (this.page !== page) this.note('上一步打开的新标签页刚刚出现，这一步已经是在新标签页里做的');
    this.awaitsTabs = opensTabs;
    this.tab.traffic.begin();
  }

  /** Gives the page time to load what it asks for, and all the time it needs to load another one. */
  async settle(): Promise<void> {
    await this.arrive();
    await this.whenDownloaded();
    const { traffic } = this.tab;
    if (!traffic.isAsking) return;
    await until(() => !traffic.isAsking || traffic.isLoading, Date.now() + DATA_MS);
    await pause(PAUSE_MS);
    await this.arrive();
  }

  private async whenDownloaded(): Promise<void> {
    await until(() => this.downloads.size === 0 || this.task?.aborted === true, Date.now() + DOWNLOAD_MS);
    if (this.downloads.size > 0) this.note('文件还在下载，下完会在之后的结果里说明；任务结束时还没下完就不会留下');
  }

  /** Waits for the page or tab that is on its way, and for those to which it only leads. */
  async arrive(): Promise<void> {
    const end = Date.now() + NAV_TIMEOUT_MS;
    while (Date.now() < end && (await this.goOn(end))) {}
  }

  /** Whether there was anywhere to go. */
  private async goOn(end: number): Promise<boolean> {
    const newest = (): string | undefined => this.tabs.openedBy(this.id).at(-1);
    if (!this.awaitsTabs) await this.closeOthers();
    const id = newest();
    if (id) {
      await until(() => this.opened.has(id) || id !== newest(), end);
      const tab = this.opened.get(id);
      if (tab) await this.enter(id, tab, end);
      else if (Date.now() >= end) {
        await this.closeOthers();
        this.note('新打开的标签页一直没有响应，已关闭');
      }
    } else if (this.tab.traffic.isLoading) await whenLoaded(this.tab, end);
    else return false;
    return true;
  }

  private async enter(id: string, tab: Tab, end: number): Promise<void> {
    await whenFilled(tab, end);
    await whenLoaded(tab, end);
    // Some only say a word, or begin a download, and close again.
    if (tab.page.isClosed()) return;
    const { page } = this;
    await this.closeOthers(id);
    this.id = id;
    this.tab = tab;
    await page.close().catch(() => {});
  }
}

async function whenLoaded({ page, traffic }: Tab, end: number): Promise<void> {
  await until(() => !traffic.isLoading, end);
  const timeout = Math.max(end - Date.now(), 1);
  await page.waitForLoadState('domcontentloaded', { timeout }).catch(() => {});
  await pause(NAV_PAUSE_MS);
}

/** Some pages open an empty tab and lead it on once their server has answered, for which they have to stay. */
function whenFilled({ page, traffic }: Tab, end: number): Promise<void> {
  const patience = Date.now() + DATA_MS;
  const isEmpty = (): boolean => page.url() === 'about:blank' && !page.isClosed();
  return until(() => !isEmpty() || (Date.now() > patience && !traffic.isLoading), end);
}
