import { setTimeout as pause } from 'node:timers/promises';
import type { ElementHandle, Frame, Locator } from 'playwright-core';
import { escapeRegex, trimmed } from '../../../../base/data/shared/text';
import { referenceIn, type Target } from '../../shared/page-reference';
import { MEANT, type Use, WANTED } from './click-script';
import type { FrontTab } from './front-tab';
import type { PageReader } from './page-reader';
import { pageFunction } from './page-scripts';
import { cutPage, linesWith } from './page-text';
import { firstFree } from './press';

/** Pages build themselves while one looks at them. */
const FIND_MS = 3000;
const RETRY_MS = 200;

/** What can be used so, as the marks call it. */
const KINDS: Record<Use, RegExp> = {
  click: /\[e\d+/,
  type: /\[e\d+ (?:输入框|密码框)/,
  select: /\[e\d+ 下拉框/,
};
const FIND_MEANT = pageFunction<[unknown, object], { number?: number; isButton: boolean; at: number }[]>(MEANT);
const MISSING = '页面上没有找到这个目标';
const NAMES: Record<Use, string> = { click: '能点的', type: '输入框', select: '下拉框' };

interface Meant {
  /** What to press; missing where that is the marked element itself. */
  words?: Locator;
  /** Of the mark; missing where the words belong to nothing that can be used. */
  number?: number;
  isButton: boolean;
}

/** Finds what a call means, on the page as it is then. */
export class Targets {
  /** The last one that was filled in. */
  private field: ElementHandle | undefined;

  constructor(
    private readonly reader: PageReader,
    private readonly tab: FrontTab,
  ) {}

  /** Fails with what may be meant. */
  async find(target: Target, use: Use): Promise<ElementHandle> {
    const element = await this.look(target, use);
    if (use !== 'click') this.field = element;
    return element;
  }

  private async look(target: Target, use: Use): Promise<ElementHandle> {
    const number = referenceIn(target);
    if (number !== undefined) return this.byNumber(number);
    const [css, words] = [trimmed(target.selector), trimmed(target.text)];
    const end = Date.now() + FIND_MS;
    for (;;) {
      // What has just come gets its mark.
      await this.reader.read();
      const element = words ? await this.byWords(words, css, use) : await this.byCss(css, use);
      this.tab.task?.throwIfAborted();
      if (element) return element;
      if (Date.now() > end) throw new Error(await this.missing(words, use));
      await pause(RETRY_MS);
    }
  }

  private async byNumber(number: number): Promise<ElementHandle> {
    const element = await this.reader.elementOf(number);
    if (element) return element;
    await this.reader.read();
    throw new Error(`e${number} 已经不在页面上了。现在的页面：\n${cutPage(this.reader.latest)}`);
  }

  /** What a selector means, or what can be used so in it. */
  private async byCss(css: string, use: Use): Promise<ElementHandle | null | undefined> {
    const first = async (frame: Frame): Promise<ElementHandle | null> => {
      const [meant, wanted] = [frame.locator(css), frame.locator(WANTED[use])];
      const matches = (use === 'click' ? meant : meant.and(wanted).or(meant.locator(wanted))).filter({ visible: true });
      return (await matches.count()) > 0 ? (await firstFree(matches)).elementHandle() : null;
    };
    return (await this.reader.inFrames(first, null)).find(Boolean);
  }

  /** What bears just these words, or else what holds them. */
  private async byWords(words: string, css: string, use: Use): Promise<ElementHandle | undefined> {
    const meant = await this.bearing(patternOf(words, true), css, use);
    const isMarked = meant.some(({ number }) => number);
    const isFillingIn = (await this.field?.isVisible().catch(() => false)) === true;
    if (!isMarked || (isFillingIn && !meant.some(({ isButton }) => isButton))) {
      const longer = await this.bearing(patternOf(words, false), css, use);
      // The button of a form may say more than the link above it: 登录 / 注册 and 登录.
      meant.push(...longer.filter(({ number, isButton }) => (isMarked ? isButton : number || meant.length === 0)));
    }
    const marked = meant.filter(({ number }) => number);
    const [first, ...others] = marked.length > 0 ? marked : meant;
    if (others.length > 0) throw new Error(this.ambiguous(words, [first!, ...others]));
    if (first && !first.number) this.tab.note('点到的不像按钮或链接，如果页面没有变化，就换一个目标');
    return first && ((await first.words?.elementHandle()) ?? this.byNumber(first.number!));
  }

  private async bearing(words: RegExp, css: string, use: Use): Promise<Meant[]> {
    const meantIn = async (frame: Frame): Promise<Meant[]> => {
      const found = bearers(frame, words);
      const meant = await found.evaluateAll(FIND_MEANT, { use, within: css });
      return meant.map(({ at, ...more }) => ({ ...more, words: at < 0 ? undefined : found.nth(at) }));
    };
    return (await this.reader.inFrames(meantIn, [])).flat();
  }

  private ambiguous(words: string, meant: readonly Meant[]): string {
    const numbers = meant.flatMap(({ number }) => number ?? []);
    const lines = linesWith(this.reader.latest, new RegExp(`\\[e(?:${numbers.join('|') || '-'})[ \\]]`));
    const example = lines && `，如 ref=e${numbers[0]}：\n${lines}`;
    return `有 ${meant.length} 处都可能是「${words}」，用 selector 说明是哪一个${example}`;
  }

  private async missing(words: string, use: Use): Promise<string> {
    const named = words
      ? await this.reader.inFrames((frame) => frame.getByText(patternOf(words, true)).count(), 0)
      : [];
    if (use === 'click' && named.some(Boolean)) return `${MISSING}：它现在藏着，可能要先点开它所在的菜单`;
    const lines = linesWith(this.reader.latest, KINDS[use]);
    if (lines) return `${MISSING}。这一页${NAMES[use]}有：\n${lines}`;
    return use === 'select' ? `${MISSING}。点选框要用 click：先点开，再点选项` : MISSING;
  }
}

const bearers = (frame: Frame, words: RegExp): Locator =>
  frame
    .getByText(words)
    .or(frame.getByLabel(words))
    .or(frame.getByPlaceholder(words))
    .or(frame.getByTitle(words))
    .or(frame.getByAltText(words))
    .filter({ visible: true });

/** Quotes and signs are written in more than one way. */
const SAME_SIGNS = [`'‘’`, `"“”`, '(（', ')）', ',，', ':：', '!！', '?？'];

/**
 * Pages put spaces into words that are shown without any, or with others, and capitals by style; "* 姓名：" is 姓名.
 */
function patternOf(words: string, isWhole: boolean): RegExp {
  const letters = [...words.replace(/\s+/g, '')].map((letter) => {
    const same = SAME_SIGNS.find((signs) => signs.includes(letter));
    return same ? `[${same}]` : escapeRegex(letter);
  });
  const pattern = letters.join('\\s*');
  return new RegExp(isWhole ? `^[\\s*]*${pattern}[\\s*:：]*$` : pattern, 'i');
}
