import { setTimeout as pause } from 'node:timers/promises';
import type { ElementHandle, JSHandle, Page } from 'playwright-core';
import { clamp } from '../../../../base/data/shared/numbers';
import { errorMessage } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import { refusalOfNextAddress } from '../../../security/main/rules/visits';
import { getRulesSnapshot } from '../../../security/main/security';
import { referenceIn, type Target } from '../../shared/page-reference';
import { OUTCOME, WATCH_CHECKS } from './click-script';
import { choose, fill } from './fields';
import { FrontTab, PAUSE_MS, STUCK } from './front-tab';
import { pageExpression } from './page-expression';
import { PageReader, type PageText } from './page-reader';
import { pageFunction, wheelPlace } from './page-scripts';
import { changesIn, cutPage, isTooLong, wordsAt } from './page-text';
import { press } from './press';
import type { TabWatch } from './tab-watch';
import { Targets } from './targets';
import { inTime } from './time-limits';
import { valueText } from './value-text';

/** For what an element says after an action. */
const TELL_MS = 2000;
/** One notch of the wheel. */
const SCROLL_PX = 450;
const MAX_NOTCHES = 20;

export interface PageSnapshot {
  url: string;
  title: string;
  text: string;
}

/** The page that a task works on. */
export class DrivenPage {
  private readonly reader: PageReader;
  private readonly targets: Targets;
  /** What the task knows of the page. */
  private told: (PageText & { task: AbortSignal | undefined }) | undefined;
  /** The address that the task asked for last. */
  private asked = '';

  private constructor(readonly tab: FrontTab) {
    this.reader = new PageReader(tab);
    this.targets = new Targets(this.reader, tab);
  }

  static async of(page: Page, tabs: TabWatch): Promise<DrivenPage> {
    return new DrivenPage(new FrontTab(page, await tabs.idOf(page), tabs));
  }

  /** null: the address is a file. */
  async navigate(url: string): Promise<PageSnapshot | null> {
    this.asked = url;
    const isPage = await this.explain('页面加载失败', () => this.tab.open(url));
    return isPage ? this.snapshot() : null;
  }

  async loadHtml(html: string): Promise<PageSnapshot> {
    await this.tab.page.setContent(html, { waitUntil: 'domcontentloaded' });
    return this.snapshot();
  }

  /** Links and pages lead on to addresses that nobody was asked about: the user's rules hold for these, too. */
  private async leaveForbidden(): Promise<void> {
    const refusals = this.tab.addresses.map((url) => refusalOfNextAddress(getRulesSnapshot(), url, this.asked));
    const refusal = refusals.find(Boolean);
    if (!refusal) return;
    await this.tab.leave();
    throw new Error(refusal);
  }

  /** Acts on the page, and waits for all that this leads to. */
  private async perform<T>(failed: string, action: () => Promise<T>, opensTabs = true): Promise<T> {
    this.reader.begin();
    await this.tab.begin(opensTabs);
    this.tab.task?.throwIfAborted();
    const result = await this.explain(failed, () => this.tab.inFront(action));
    await this.tab.settle();
    return result;
  }

  private async act(failed: string, action: () => Promise<unknown>, opensTabs?: boolean): Promise<PageSnapshot> {
    await this.perform(failed, () => this.checked(action), opensTabs);
    return this.changes();
  }

  /** Tells when the browser finds a field wrong, for which it doesn't send a form. */
  private async checked<T>(action: () => Promise<T>): Promise<T> {
    const watches = await this.reader.inFrames((frame) => frame.evaluateHandle(pageFunction(WATCH_CHECKS)), null);
    const result = await action();
    for (const watch of watches) this.tab.note(await answerOf(watch, '(watch) => watch.tell()'));
    return result;
  }

  async click(target: Target): Promise<PageSnapshot> {
    const pressIt = async (): Promise<ElementHandle> => {
      const element = await this.targets.find(target, 'click');
      await press(element, this.tab);
      return element;
    };
    const pressed = await this.perform('点击失败', () => this.checked(pressIt));
    this.tab.note(await answerOf(pressed, OUTCOME));
    return this.changes();
  }

  type({ input, pressEnter, ...target }: Target & { input: string; pressEnter?: boolean }): Promise<PageSnapshot> {
    const enter = async (): Promise<void> => {
      const field = await this.targets.find(target, 'type');
      await fill(field, input, this.tab);
      this.tab.task?.throwIfAborted();
      if (pressEnter) await this.tab.page.keyboard.press('Enter');
    };
    return this.act('输入失败', enter, pressEnter === true);
  }

  select({ value, ...target }: Target & { value: string }): Promise<PageSnapshot> {
    return this.act('选择失败', async () => choose(await this.targets.find(target, 'select'), value));
  }

  /** Of a long page it gives what came into view. */
  async scroll(direction: unknown = 'down', amount: unknown = 2): Promise<PageSnapshot> {
    const way = String(direction ?? 'down').toLowerCase();
    const length = clamp(Math.trunc(Number(amount)) || 2, 1, MAX_NOTCHES) * SCROLL_PX;
    const along = (forth: string, back: string): number => (way === forth ? length : way === back ? -length : 0);
    const [right, down] = [along('right', 'left'), along('down', 'up')];
    const turnWheel = async (): Promise<void> => {
      const { mouse } = this.tab.page;
      const { x, y } = await this.tab.inTime(this.tab.page.evaluate<{ x: number; y: number }>(wheelPlace(right, down)));
      await this.tab.inTime(mouse.move(x, y));
      await this.tab.inTime(mouse.wheel(right, down));
    };
    const page = await this.act('滚动失败', turnWheel, false);
    return isTooLong(this.reader.latest) ? { ...page, text: cutPage((await this.look(true)).text) } : page;
  }

  pressKey(key: unknown): Promise<PageSnapshot> {
    const name = trimmed(key);
    if (!name) throw new Error('press_key 需要 key 参数（如 Enter/Escape/Tab/ArrowDown）');
    return this.act('按键失败', () =>
      this.tab.inTime(this.tab.page.keyboard.press(name)).catch((error) => {
        throw new Error(`${reasonOf(error)}（键名用 Playwright 的写法，如 Enter、Escape、Tab）`);
      }),
    );
  }

  async evaluate(expression: unknown): Promise<string> {
    const script = trimmed(expression);
    if (!script) throw new Error('evaluate 需要 expression 参数（要在页面里执行的 JavaScript 表达式）');
    const run = (): Promise<unknown> => this.tab.inTime(this.tab.page.evaluate(pageExpression(script)));
    const value = await this.perform('脚本执行失败', run);
    return valueText(value);
  }

  async screenshot(): Promise<Buffer> {
    await this.tab.arrive();
    await pause(PAUSE_MS);
    await this.leaveForbidden();
    if (/^(?:about:blank|chrome-error:)/.test(this.tab.page.url()))
      throw new Error('还没有打开的页面，没有可截的：先 navigate');
    return this.explain('截图失败', () => this.tab.inFront(() => this.tab.page.screenshot({ fullPage: true })));
  }

  /** What a person would call the marked element that a call means; "" for any other. */
  wordsOf(target: Target): string {
    const number = referenceIn(target);
    return number === undefined ? '' : wordsAt(this.reader.latest, number);
  }

  async state(): Promise<PageSnapshot> {
    await this.tab.arrive();
    return this.snapshot();
  }

  /** The whole page. */
  private snapshot(): Promise<PageSnapshot> {
    this.told = undefined;
    return this.changes();
  }

  /** What the task doesn't know of the page yet. */
  private async changes(): Promise<PageSnapshot> {
    await this.leaveForbidden();
    const page = await this.look();
    await this.leaveForbidden();
    const { told, tab } = this;
    this.told = { ...page, task: tab.task };
    const isKnown = told?.began === page.began && told.task === tab.task;
    const text = isKnown ? changesIn(told.text, page.text) : cutPage(page.text);
    return { url: tab.page.url(), title: page.title, text };
  }

  /** It may go on to another page while one looks at it. */
  private async look(inView = false): Promise<PageText> {
    const seen = (await this.reader.read(inView)) ?? (await this.tab.arrive().then(() => this.reader.read(inView)));
    return seen ?? { title: '', text: '', began: 0 };
  }

  private async explain<T>(what: string, act: () => Promise<T>): Promise<T> {
    try {
      return await act();
    } catch (error) {
      if (!this.tab.page.isClosed() && !(await this.tab.isAlive())) throw new Error(STUCK);
      throw new Error(`${what}：${reasonOf(error)}`);
    }
  }
}

/** What a part of the page says after an action; "" when it is gone, and no page hangs anybody up here. */
const answerOf = (part: JSHandle | null, script: string): Promise<string> =>
  inTime(part?.evaluate(pageFunction<[unknown], string>(script)) ?? Promise.resolve(''), TELL_MS).catch(() => '');

/** Without the driver's protocol of what it tried. */
const reasonOf = (error: unknown): string => errorMessage(error).split('\nCall log:', 1)[0]!;
