import type { ElementHandle, Frame } from 'playwright-core';
import type { FrontTab } from './front-tab';
import { REFERENCES } from './mark-script';
import { pageFunction } from './page-scripts';
import { FRAME, READ_PAGE } from './read-script';
import { inTime, NoAnswer } from './time-limits';

/** Frames are often adverts. */
const FRAME_LOOK_MS = 3000;

export interface PageText {
  title: string;
  text: string;
  /** When its document began, which tells one from another. */
  began: number;
}
interface Reading extends PageText {
  next: number;
}

const READ = pageFunction<[{ next: number; inView: boolean }], Reading>(READ_PAGE);
const ELEMENT = pageFunction<[number], unknown>(
  `(number) => { const element = ${REFERENCES}.elements.get(number)?.deref(); return element?.isConnected ? element : undefined; }`,
);

const EMPTY_FRAMES = new RegExp(`${FRAME}\\d+${FRAME}`, 'g');

/** Where its text belongs in that of the page around it. */
async function placeOf(frame: Frame): Promise<string> {
  const numberOf = pageFunction<[unknown], number | undefined>(`(element) => ${REFERENCES}.numbers.get(element)`);
  return `${FRAME}${await (await frame.frameElement()).evaluate(numberOf)}${FRAME}`;
}

/** Reads the page in front with all its frames, and knows what the marks in its text stand for. */
export class PageReader {
  /** No mark ever stands for two things, so that an old one can't mean something on a new page. */
  private next = 1;
  /** Frames that didn't answer during the present action: it waits only once. */
  private readonly silent = new Set<Frame>();

  /** The whole text as it was read last. */
  latest = '';

  constructor(private readonly tab: FrontTab) {}

  /** Before each action: a frame that was slow once may answer now. */
  begin(): void {
    this.silent.clear();
  }

  /** null: the page has just gone on to another one. */
  async read(inView = false): Promise<PageText | null> {
    const [main, ...others] = this.frames();
    let page: Reading;
    try {
      page = await this.tab.inTime(this.readFrame(main, inView));
    } catch (error) {
      if (!(error instanceof NoAnswer)) return null;
      throw this.tab.giveUp();
    }
    let { text } = page;
    // One after the other: each goes on with the numbers of the one before, and may stand in it.
    for (const frame of others) {
      const place = await this.ask(frame, () => placeOf(frame), '');
      if (!place || !text.includes(place)) continue;
      const inner = await this.ask(frame, async () => (await this.readFrame(frame, inView)).text, '');
      text = text.replace(place, () => (inner.includes('\n') ? `\n${inner}\n` : inner));
    }
    text = text.replace(EMPTY_FRAMES, '').trim();
    if (!inView) this.latest = text;
    return { ...page, text };
  }

  private async readFrame(frame: Frame, inView: boolean): Promise<Reading> {
    const reading = await frame.evaluate(READ, { next: this.next, inView });
    this.next = reading.next;
    return reading;
  }

  /** What a mark stands for; undefined once that is gone. */
  async elementOf(number: number): Promise<ElementHandle | undefined> {
    const found = await this.inFrames(async (frame) => (await frame.evaluateHandle(ELEMENT, number)).asElement(), null);
    return found.find((element) => element !== null) ?? undefined;
  }

  /** Of all frames, the page's own first. */
  inFrames<T>(look: (frame: Frame) => Promise<T>, none: T): Promise<T[]> {
    const [main, ...others] = this.frames();
    return Promise.all([
      this.tab.inTime(look(main)),
      ...others.map((frame) => this.ask(frame, () => look(frame), none)),
    ]);
  }

  private async ask<T>(frame: Frame, look: () => Promise<T>, none: T): Promise<T> {
    if (this.silent.has(frame)) return none;
    try {
      return await inTime(look(), FRAME_LOOK_MS);
    } catch (error) {
      if (error instanceof NoAnswer) this.silent.add(frame);
      return none;
    }
  }

  /** Those that didn't load hold only the browser's words. */
  private frames(): [Frame, ...Frame[]] {
    const main = this.tab.page.mainFrame();
    const others = this.tab.page.frames().filter((frame) => frame !== main && !frame.url().startsWith('chrome-error:'));
    return [main, ...others];
  }
}
