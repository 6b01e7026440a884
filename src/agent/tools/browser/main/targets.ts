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
/** The ways to what is clicked: by selector, then by words. Each stands for one element. */
export function waysTo(target: Target): Ways[] {
  const [css, words] = [trimmed(target.selector), trimmed(target.text)];
  return [
    ...(css ? [[(frame: Frame) => frame.locator(css)]] : []),
    ...(words ? [byWords(patternOf(words, true), patternOf(words, false))] : []),
  ];
}

/** First those that are all that an element bears, then those that it holds. */
const byWords = (whole: RegExp, part: RegExp): Ways => [
  control(whole),
  (frame) => frame.locator(CLICKABLE).filter({ hasText: whole }),
  text(whole),
  label(whole),
  control(part),
  placeholder(part),
  label(part),
  text(part),
];

/**
 * Pages put spaces into words that are shown without any, or with others, and capitals by style; "* 姓名：" is 姓名.
 */
function patternOf(words: string, isWhole: boolean): RegExp {
  const letters = [...words.replace(/\s+/g, '')].map(escapeRegex);
  const pattern = letters.join('\\s*');
  return new RegExp(isWhole ? `^[\\s*]*${pattern}[\\s*:：]*$` : pattern, 'i');
}
