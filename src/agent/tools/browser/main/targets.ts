import type { Frame, Locator } from 'playwright-core';
import { escapeRegex, trimmed } from '../../../../base/data/shared/text';

/** An element as the model names it. */
export interface Target {
  selector?: unknown;
  text?: unknown;
}

type Way = (frame: Frame) => Locator;

/** Ways to one element, the best first. */
export type Ways = readonly Way[];

const TEXT_FIELDS =
  'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type="button"], [type="submit"], ' +
  '[type="reset"], [type="image"], [type="checkbox"], [type="radio"], [type="file"], [type="range"], [type="color"], [type="hidden"])';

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
/** Many forms only set the name beside its field, in a line or a table. */
const beside =
  (words: RegExp): Way =>
  (frame) =>
    frame
      .getByText(words)
      .locator('xpath=(following-sibling::*[1] | parent::*/following-sibling::*[1])/descendant-or-self::*');
const placeholder =
  (words: RegExp): Way =>
  (frame) =>
    frame.getByPlaceholder(words);
const only =
  (selector: string) =>
  (way: Way): Way =>
  (frame) =>
    way(frame).and(frame.locator(selector));

/** By what an action looks for words: first those that are all that an element bears, then those that it holds. */
const BY_WORDS = {
  click: (whole: RegExp, part: RegExp) => [
    control(whole),
    (frame: Frame) => frame.locator(CLICKABLE).filter({ hasText: whole }),
    text(whole),
    label(whole),
    control(part),
    placeholder(part),
    label(part),
    text(part),
  ],
  // A word of a page often names a button, too: what describes fields goes first.
  type: (whole: RegExp, part: RegExp) =>
    [placeholder(whole), label(whole), beside(whole), placeholder(part), label(part), text(part)].map(
      only(TEXT_FIELDS),
    ),
  select: (whole: RegExp, part: RegExp) => [
    ...[label(whole), beside(whole), label(part)].map(only('select')),
    text(whole),
    text(part),
  ],
};

/** The ways to a target: by selector, then by words. Each stands for one element. */
export function waysTo(action: keyof typeof BY_WORDS, target: Target): Ways[] {
  const [css, words] = [trimmed(target.selector), trimmed(target.text)];
  const bySelector: Way = (frame) => frame.locator(css);
  return [
    ...(css ? [[action === 'type' ? only(TEXT_FIELDS)(bySelector) : bySelector]] : []),
    ...(words ? [BY_WORDS[action](patternOf(words, true), patternOf(words, false))] : []),
  ];
}

/**
 * Pages put spaces into words that are shown without any, or with others, and capitals by style; "* 姓名：" is 姓名.
 */
function patternOf(words: string, isWhole: boolean): RegExp {
  const letters = [...words.replace(/\s+/g, '')].map(escapeRegex);
  const pattern = letters.join('\\s*');
  return new RegExp(isWhole ? `^[\\s*]*${pattern}[\\s*:：]*$` : pattern, 'i');
}
