import { setTimeout as pause } from 'node:timers/promises';
import type { ElementHandle, Frame, JSHandle, Locator, Page } from 'playwright-core';
import { clamp } from '../../../../base/data/shared/numbers';
import { errorMessage } from '../../../../base/data/shared/objects';
import { cutText, trimmed } from '../../../../base/data/shared/text';
import { refusalOfNextAddress } from '../../../security/main/rules/visits';
import { getRulesSnapshot } from '../../../security/main/security';
import { OUTCOME, WATCH_CHECKS } from './click-script';
import { ambiguous, choose, FIELDS, type FieldAction, fieldsWithin, findFields, namesOf } from './fields';
import { FrontTab, PAUSE_MS, STUCK } from './front-tab';
import { pageExpression } from './page-expression';
import { pageFunction, TEXT_IN_VIEW, VISIBLE_TEXT, wheelPlace } from './page-scripts';
import { firstFree, meantBy, nextToPress, press } from './press';
import type { TabWatch } from './tab-watch';
import { type Target, type Ways, waysTo, within } from './targets';
import { inTime, NoAnswer } from './time-limits';
import { valueText } from './value-text';

const SNAPSHOT_MAX = 12_000;
const TRUNCATE_MARK = '\n…[页面文本过长已截断，可用 evaluate 定向取内容]';
const RETRY_MS = 100;
/** Frames are often adverts. */
const FRAME_LOOK_MS = 2000;
const KEY_DELAY_MS = 20;
/** One notch of the wheel. */
const SCROLL_PX = 450;
const MAX_NOTCHES = 20;
const MAX_VALUE_SHOWN = 100;
const MISSING = '页面上没有找到这个目标';
const NOT_TAKEN =
  '输入框没有收下这些内容，它可能是只读的（要点开来选），或者只收别的格式（日期写成 2026-03-05，时间写成 14:30）';

export interface PageSnapshot {
  url: string;
  title: string;
  text: string;
}

/** The page that a task works on. */
export class DrivenPage {
  /** The last field: what is pressed next belongs to it. */
  private filledIn: ElementHandle | undefined;
  /** The address that the task asked for last. */
  private asked = '';

  private constructor(readonly tab: FrontTab) {}

  static async of(page: Page, tabs: TabWatch, patience: number): Promise<DrivenPage> {
    return new DrivenPage(new FrontTab(page, await tabs.idOf(page), tabs, patience));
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
    await this.tab.begin(opensTabs);
    this.tab.task?.throwIfAborted();
    const result = await this.explain(failed, action);
    await this.tab.settle();
    return result;
  }

  private async act(failed: string, action: () => Promise<unknown>, opensTabs?: boolean): Promise<PageSnapshot> {
    await this.perform(failed, () => this.checked(action), opensTabs);
    return this.snapshot();
  }

  /** Tells when the browser finds a field wrong, for which it doesn't send a form. */
  private async checked<T>(action: () => Promise<T>): Promise<T> {
    const watches = await this.inFrames((frame) => frame.evaluateHandle(pageFunction(WATCH_CHECKS)), null);
    const result = await action();
    for (const watch of watches) this.tab.note(await answerOf(watch, '(watch) => watch.tell()'));
    return result;
  }

  async click({ selector, text }: Target): Promise<PageSnapshot> {
    const [css, words] = [trimmed(selector), trimmed(text)];
    const { buttons, texts } = waysTo(words);
    const targets = [
      ...(css && words ? [() => this.find(within(css, [...buttons, ...texts]), meantBy(words))] : []),
      ...(css ? [() => this.find([(frame) => frame.locator(css)])] : []),
      ...(words ? [() => this.pressedBy(words)] : []),
    ];
    const pressIt = (element: Locator | ElementHandle) => press(element, this.tab);
    const pressFirst = () => this.onFirst(targets, pressIt, () => this.missingButton(words));
    const pressed = await this.perform('点击失败', () => this.checked(pressFirst));
    this.tab.note(await answerOf(pressed, OUTCOME));
    return this.snapshot();
  }

  private async pressedBy(words: string): Promise<Locator | ElementHandle | undefined> {
    const { whole, namesakes, buttons, texts } = waysTo(words);
    const next = this.filledIn && (await nextToPress(this.filledIn, namesakes, whole));
    return (
      next ??
      (await this.find(buttons, meantBy(words, true))) ??
      (await this.fieldOf('click', words)) ??
      (await this.find(texts, meantBy(words)))
    );
  }

  type({ input, pressEnter, ...target }: Target & { input: string; pressEnter?: boolean }): Promise<PageSnapshot> {
    const enter = async (): Promise<void> => {
      await this.onField('type', target, async (element) => {
        const field = await entered(element);
        await this.fill(field, input);
        this.tab.task?.throwIfAborted();
        if (pressEnter) await field.press('Enter', { timeout: this.tab.patience }).catch(() => {});
      });
    };
    return this.act('输入失败', enter, pressEnter === true);
  }

  /** Fails when the field stays as it was; what it made of the text is told. */
  private async fill(field: ElementHandle, input: string): Promise<void> {
    const limit = { timeout: this.tab.patience };
    const content = (): Promise<string> => field.inputValue(limit).catch(() => field.innerText());
    const byKeys = async (): Promise<void> => {
      await press(field, this.tab);
      await this.tab.page.keyboard.type(input, { delay: KEY_DELAY_MS });
    };
    const before = await content();
    await ((await field.isEditable()) ? field.fill(input, limit).catch(byKeys) : byKeys());
    const after = await content();
    if (sameText(after, input)) return;
    const type = (await field.getAttribute('type')) ?? '';
    // Such a field empties itself at any other way to write a date or a number.
    const isEmptied = !after && /^(?:date|time|month|week|datetime-local|number)$/.test(type);
    if (isEmptied) await field.fill(before, limit);
    if (isEmptied || after === before) throw new Error(NOT_TAKEN);
    const isSecret = type === 'password';
    const shown = isSecret ? `只有 ${after.length} 个字符` : `是「${cutText(after, MAX_VALUE_SHOWN, '…')}」`;
    this.tab.note(`输入框里现在${shown}`);
  }

  select({ value, ...target }: Target & { value: string }): Promise<PageSnapshot> {
    const chooseIt = (field: ElementHandle) => choose(field, value, this.tab.patience);
    return this.act('选择失败', () => this.onField('select', target, chooseIt));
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
    return page.text.endsWith(TRUNCATE_MARK) ? this.snapshot(TEXT_IN_VIEW) : page;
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
    return this.explain('截图失败', () => this.tab.page.screenshot({ fullPage: true }));
  }

  async state(): Promise<PageSnapshot> {
    await this.tab.arrive();
    return this.snapshot();
  }

  private async snapshot(words = VISIBLE_TEXT): Promise<PageSnapshot> {
    await this.leaveForbidden();
    // It may go on to another page while one looks at it.
    const seen = (await this.look(words)) ?? (await this.tab.arrive().then(() => this.look(words)));
    await this.leaveForbidden();
    const inner = await Promise.all(
      this.frames()
        .slice(1)
        .map((frame) => textOf(frame, words)),
    );
    const text = [seen?.text, ...inner].filter(Boolean).join('\n');
    return { url: this.tab.page.url(), title: seen?.title ?? '', text: truncate(text, SNAPSHOT_MAX) };
  }

  private async look(words: string): Promise<{ title: string; text: string } | null> {
    const { page } = this.tab;
    try {
      return await this.tab.inTime(
        page.evaluate<{ title: string; text: string }>(`({ title: document.title, text: ${words} })`),
      );
    } catch (error) {
      if (!(error instanceof NoAnswer)) return null;
      throw this.tab.giveUp();
    }
  }

  /** The page's own first. Those that didn't load hold only the browser's words. */
  private frames(): Frame[] {
    const main = this.tab.page.mainFrame();
    const others = this.tab.page.frames().filter((frame) => frame !== main && !frame.url().startsWith('chrome-error:'));
    return [main, ...others];
  }

  /** Acts on the first target that the page has. */
  private async onFirst<Element, Result>(
    targets: (() => Promise<Element | null | undefined>)[],
    act: (element: Element) => Promise<Result>,
    missing: () => Promise<string>,
  ): Promise<Result> {
    const end = Date.now() + this.tab.patience;
    // Pages build themselves while one looks at them.
    for (;;) {
      for (const find of targets) {
        const element = await find();
        if (!element) continue;
        this.tab.task?.throwIfAborted();
        return act(element);
      }
      if (Date.now() > end || this.tab.task?.aborted) throw new Error(await missing());
      await pause(RETRY_MS);
    }
  }

  private async onField(
    action: FieldAction,
    { selector, text }: Target,
    act: (field: ElementHandle) => Promise<unknown>,
  ): Promise<void> {
    const [css, words] = [trimmed(selector), trimmed(text)];
    const bySelector: Ways = [
      (frame) => frame.locator(css).and(frame.locator(FIELDS[action])),
      (frame) => frame.locator(css).locator(FIELDS[action]),
    ];
    const targets = [
      ...(css && words ? [() => this.fieldOf(action, words, css)] : []),
      ...(css ? [async () => (await this.find(bySelector))?.elementHandle()] : []),
      ...(words ? [() => this.fieldOf(action, words)] : []),
    ];
    const actOn = async (field: ElementHandle): Promise<ElementHandle> => {
      await act(field);
      return field;
    };
    this.filledIn = await this.onFirst(targets, actOn, () => this.missingField(action));
  }

  /** The field that a person would take for some words. */
  private async fieldOf(action: FieldAction, words: string, css?: string): Promise<ElementHandle | undefined> {
    const named = await this.allFields(action, words);
    const found = css ? await fieldsWithin(css, named) : named;
    if (found.length > 1) throw await ambiguous(words, found);
    return found[0];
  }

  private async missingButton(words: string): Promise<string> {
    const { whole } = waysTo(words);
    const counts = words ? await this.inFrames((frame) => frame.getByText(whole).count(), 0) : [];
    return counts.some(Boolean) ? `${MISSING}：它现在藏着，可能要先点开它所在的菜单` : MISSING;
  }

  private async missingField(action: FieldAction): Promise<string> {
    const fields = await this.allFields(action);
    if (fields.length > 0) return `${MISSING}。这一页上有：${await namesOf(fields)}`;
    return action === 'select' ? `${MISSING}。页面自己画的下拉框要用 click：先点开，再点选项` : MISSING;
  }

  private async allFields(action: FieldAction, words?: string): Promise<ElementHandle[]> {
    return (await this.inFrames((frame) => findFields(frame, action, words), [])).flat();
  }

  /** A visible element of the best way that leads to one, in any frame. */
  private async find(
    ways: Ways,
    choice: (matches: Locator) => Promise<Locator | undefined> = firstFree,
  ): Promise<Locator | undefined> {
    for (const way of ways) {
      const matches = this.frames().map((frame) => way(frame).filter({ visible: true }));
      const counts = await this.inFrames((_frame, at) => matches[at]!.count(), 0);
      for (const match of matches.filter((_match, at) => counts[at]! > 0)) {
        const chosen = await choice(match);
        if (chosen) return chosen;
      }
    }
    return undefined;
  }

  /** Frames that don't answer in time count as empty. */
  private inFrames<T>(look: (frame: Frame, at: number) => Promise<T>, none: T): Promise<T[]> {
    return Promise.all(
      this.frames().map((frame, at) =>
        at === 0 ? this.tab.inTime(look(frame, at)) : inTime(look(frame, at), FRAME_LOOK_MS).catch(() => none),
      ),
    );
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

/** The field that one types into after a click on another: old pages show a password's name in a field of its own. */
async function entered(field: ElementHandle): Promise<ElementHandle> {
  await field.focus();
  if (await field.isVisible()) return field;
  const frame = await field.ownerFrame();
  return (await frame?.evaluateHandle('document.activeElement'))?.asElement() ?? field;
}

/** What a part of the page says after an action; "" when it is gone, and no page hangs anybody up here. */
const answerOf = (part: JSHandle | null, script: string): Promise<string> =>
  inTime(part?.evaluate(pageFunction<[unknown], string>(script)) ?? Promise.resolve(''), FRAME_LOOK_MS).catch(() => '');

async function textOf(frame: Frame, words: string): Promise<string> {
  const look = async (): Promise<string> => {
    const isVisible = await (await frame.frameElement()).isVisible();
    return isVisible ? frame.evaluate(words) : '';
  };
  return inTime(look(), FRAME_LOOK_MS).catch(() => '');
}

const sameText = (one: string, other: string): boolean =>
  one.replace(/\s+/g, ' ').trim() === other.replace(/\s+/g, ' ').trim();

/** Without the driver's protocol of what it tried. */
const reasonOf = (error: unknown): string => errorMessage(error).split('\nCall log:', 1)[0]!;

const truncate = (text: string, max: number): string => cutText(text, max, TRUNCATE_MARK);
