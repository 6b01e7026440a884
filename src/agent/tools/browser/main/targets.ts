import type { Frame, Locator } from 'playwright-core';
import { escapeRegex } from '../../../../base/data/shared/text';

/** An element as the model names it. */
export interface Target {
  selector?: unknown;
  text?: unknown;
}

export type Way = (frame: Frame) => Locator;

/** Ways to one element, the best first. */
export type Ways = readonly Way[];

const CLICKABLE = 'a, label, summary, [onclick], [tabindex]';

/** What people click, by the name that they read on it. */
const control =
  (name: RegExp): Way =>
  (frame) =>
    (['button', 'tab', 'menuitem'] as const).reduce(
      (all, role) => all.or(frame.getByRole(role, { name })),
      frame.getByRole('link', { name }),
    );
const text =
  (words: RegExp): Way =>
  (frame) =>
    frame.getByText(words);
const label =
  (words: RegExp): Way =>
  (frame) =>
    frame.getByLabel(words);
const placeholder =
  (words: RegExp): Way =>
  (frame) =>
    frame.getByPlaceholder(words);
const clickable =
  (words: RegExp): Way =>
  (frame) =>
    frame.locator(CLICKABLE).filter({ hasText: words });
/** Icons bear their words in a hint. */
const icon =
  (words: RegExp): Way =>
  (frame) =>
    frame.locator(`${CLICKABLE}, button`).and(frame.getByTitle(words));

/** The ways to what is clicked by words: those that are all that it bears, and those that it holds. */
export function waysTo(words: string): { whole: RegExp; buttons: Ways; texts: Ways; namesakes: Way } {
  const [whole, part] = [patternOf(words, true), patternOf(words, false)];
  return {
    whole,
    buttons: [control(whole), clickable(whole), text(whole), icon(whole)],
    texts: [text(whole), label(whole), control(part), placeholder(part), label(part), text(part)],
    namesakes: (frame) => control(part)(frame).or(clickable(whole)(frame)).or(text(whole)(frame)),
  };
}

/** The same ways, to what a selector means and to what lies in it. */
export const within = (selector: string, ways: Ways): Ways =>
  ways.flatMap(
    (way): Ways => [
      (frame) => frame.locator(selector).and(way(frame)),
      (frame) => frame.locator(selector).locator(way(frame)),
    ],
  );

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
