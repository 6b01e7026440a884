import { setTimeout as pause } from 'node:timers/promises';
import type { Locator, Page, Request } from 'playwright-core';
import { clamp } from '../../../../base/data/shared/numbers';
import { errorMessage } from '../../../../base/data/shared/objects';
import { cutText, trimmed } from '../../../../base/data/shared/text';

const SNAPSHOT_MAX = 12_000;
const VALUE_MAX = 4000;
const TRUNCATE_MARK = '\n…[页面文本过长已截断，可用 evaluate 定向取内容]';
const NAV_TIMEOUT_MS = 30_000;
const NAV_PAUSE_MS = 800;
const PAUSE_MS = 300;
const ACT_TIMEOUT_MS = 10_000;
const KEY_DELAY_MS = 20;
/** One notch of the wheel. */
const SCROLL_PX = 450;
const MAX_NOTCHES = 20;

const TEXT_FIELDS =
  'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type="button"], [type="submit"], ' +
  '[type="reset"], [type="image"], [type="checkbox"], [type="radio"], [type="file"], [type="range"], [type="color"], [type="hidden"])';

export interface PageSnapshot {
  url: string;
  title: string;
  text: string;
}

export interface Target {
  selector?: unknown;
  text?: unknown;
}

/** The page that a task works on. A tab that it opens takes its place. */
export class DrivenPage {
  private isLoading = false;
  private opened: Page | null = null;

  constructor(private page: Page) {
    this.follow(page);
  }

  private follow(page: Page): void {
    const isOwn = (request: Request): boolean => request.isNavigationRequest() && request.frame() === page.mainFrame();
    page.on('request', (request) => {
      if (isOwn(request)) this.isLoading = true;
    });
    page.on('requestfailed', (request) => {
      if (isOwn(request)) this.isLoading = false;
    });
    page.on('response', (response) => {
      // "No content" leaves the page as it is.
      if (/^20[45]$/.test(String(response.status())) && isOwn(response.request())) this.isLoading = false;
    });
    page.on('domcontentloaded', () => {
      this.isLoading = false;
    });
    page.on('popup', (opened) => {
      this.opened = opened;
    });
  }

  get isClosed(): boolean {
    return this.page.isClosed() && !this.opened;
  }

  close(): Promise<void> {
    return this.page.close().catch(() => {});
  }

  async navigate(url: string): Promise<PageSnapshot> {
    await explain('页面加载失败', () =>
      this.page.goto(url, { waitUntil: 'domcontentloaded', timeout: NAV_TIMEOUT_MS }),
    );
    await pause(NAV_PAUSE_MS);
    return this.snapshot();
  }

  async loadHtml(html: string): Promise<PageSnapshot> {
    await this.page.setContent(html, { waitUntil: 'domcontentloaded' });
    return this.snapshot();
  }

  async click(target: Target): Promise<PageSnapshot> {
    const found = this.candidates(target, 'click 需要 text（页面可见文本）或 selector（CSS）来定位目标元素');
    await explain('点击失败', () => firstThat(found, (element) => element.click({ timeout: ACT_TIMEOUT_MS })));
    return this.settled();
  }

  async type({
    input,
    pressEnter,
    ...target
  }: Target & { input: string; pressEnter?: boolean }): Promise<PageSnapshot> {
    const all = this.candidates(target, 'type 需要 text（输入框占位/提示）或 selector（CSS）来定位输入框');
    // A word of a page often names a button, too: what describes fields goes first.
    const byText = trimmed(target.text) ? all.splice(-3, 1) : [];
    const fields = [...all, ...byText].map((element) => element.and(this.page.locator(TEXT_FIELDS)));
    const field = await explain('输入失败', () =>
      firstThat(fields, async (element) => {
        await element.fill(input, { timeout: ACT_TIMEOUT_MS }).catch(async () => {
          await element.click({ timeout: ACT_TIMEOUT_MS });
          await element.pressSequentially(input, { delay: KEY_DELAY_MS });
        });
      }),
    );
    if (pressEnter) await field.press('Enter', { timeout: ACT_TIMEOUT_MS }).catch(() => {});
    return this.settled();
  }

  async select({ value, ...target }: Target & { value: string }): Promise<PageSnapshot> {
    const found = this.candidates(target, 'select 需要 text 或 selector（CSS）来定位下拉框');
    await explain('选择失败', () =>
      firstThat(found, (element) => element.selectOption(value, { timeout: ACT_TIMEOUT_MS })),
    );
    return this.settled();
  }

  async scroll(direction: unknown = 'down', amount: unknown = 2): Promise<PageSnapshot> {
    const way = String(direction ?? 'down').toLowerCase();
    const length = clamp(Math.trunc(Number(amount)) || 2, 1, MAX_NOTCHES) * SCROLL_PX;
    const along = (forth: string, back: string): number => (way === forth ? length : way === back ? -length : 0);
    await explain('滚动失败', () => this.page.mouse.wheel(along('right', 'left'), along('down', 'up')));
    return this.settled();
  }

  async pressKey(key: unknown): Promise<PageSnapshot> {
    const name = trimmed(key);
    if (!name) throw new Error('press_key 需要 key 参数（如 Enter/Escape/Tab/ArrowDown）');
    await this.page.keyboard.press(name).catch((error) => {
      throw new Error(`按键失败：${reasonOf(error)}（键名用 Playwright 的写法，如 Enter、Escape、Tab）`);
    });
    return this.settled();
  }

  async evaluate(expression: unknown): Promise<string> {
    const script = trimmed(expression);
    if (!script) throw new Error('evaluate 需要 expression 参数（要在页面里执行的 JavaScript 表达式）');
    const value = await explain('脚本执行失败', () => this.page.evaluate(script));
    await this.settle();
    return serializeEvalResult(value);
  }

  async screenshot(): Promise<Buffer> {
    await pause(PAUSE_MS);
    return explain('截图失败', () => this.page.screenshot({ fullPage: true }));
  }

  async snapshot(): Promise<PageSnapshot> {
    const { page } = this;
    const title = await page.title().catch(() => '');
    const text = await page.evaluate('document.body?.innerText ?? ""').catch(() => '');
    return { url: page.url(), title, text: truncate(String(text), SNAPSHOT_MAX) };
  }

  /** Goes on in a tab that was opened after the last action. */
  async ready(): Promise<this> {
    if (this.opened) await this.moveTo(this.opened);
    return this;
  }

  private async settled(): Promise<PageSnapshot> {
    await this.settle();
    return this.snapshot();
  }

  /** Gives the page time to answer an action, and all the time it needs to load another one. */
  private async settle(): Promise<void> {
    await pause(PAUSE_MS);
    const { opened } = this;
    if (opened) await this.moveTo(opened);
    else if (this.isLoading) {
      await this.page.waitForEvent('domcontentloaded', { timeout: NAV_TIMEOUT_MS }).catch(() => {});
      await pause(NAV_PAUSE_MS);
    }
  }

  private async moveTo(opened: Page): Promise<void> {
    this.opened = null;
    await opened.waitForLoadState('domcontentloaded', { timeout: NAV_TIMEOUT_MS }).catch(() => {});
    // A tab for a download closes by itself.
    if (opened.isClosed()) return;
    const left = this.page;
    this.page = opened;
    this.isLoading = false;
    this.follow(opened);
    await left.close().catch(() => {});
    await pause(NAV_PAUSE_MS);
  }

  /** Where a target may be: by selector, visible text, placeholder and label, in this order. */
  private candidates({ selector, text }: Target, missing: string): Locator[] {
    const { page } = this;
    const [css, words] = [trimmed(selector), trimmed(text)];
    if (!css && !words) throw new Error(missing);
    return [
      ...(css ? [page.locator(css)] : []),
      ...(words ? [page.getByText(words), page.getByPlaceholder(words), page.getByLabel(words)] : []),
    ];
  }
}

/** Acts on the first visible match of a candidate that takes it, and gives that element. */
async function firstThat(candidates: Locator[], act: (element: Locator) => Promise<unknown>): Promise<Locator> {
  const visible = candidates.map((candidate) => candidate.filter({ visible: true }).first());
  // Pages build themselves while one looks at them.
  const any = visible.reduce((all, candidate) => all.or(candidate));
  await any
    .first()
    .waitFor({ timeout: ACT_TIMEOUT_MS })
    .catch(() => {});
  let failure: unknown = new Error('没有可用的定位器');
  for (const element of visible) {
    try {
      if ((await element.count()) === 0) continue;
      await act(element);
      return element;
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

async function explain<T>(what: string, act: () => Promise<T>): Promise<T> {
  try {
    return await act();
  } catch (error) {
    throw new Error(`${what}：${reasonOf(error)}`);
  }
}

/** Without the driver's protocol of what it tried. */
const reasonOf = (error: unknown): string => errorMessage(error).split('\nCall log:', 1)[0]!;

const truncate = (text: string, max: number): string => cutText(text, max, TRUNCATE_MARK);

export function serializeEvalResult(value: unknown): string {
  if (value === null || value === undefined) return 'null';
  if (typeof value === 'string') return truncate(value, VALUE_MAX);
  if (typeof value !== 'object') return String(value);
  try {
    return cutText(JSON.stringify(value), VALUE_MAX);
  } catch {
    return cutText(String(value), VALUE_MAX);
  }
}
