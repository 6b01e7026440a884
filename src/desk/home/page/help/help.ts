/*
 * Gathers the help sections into one table keyed by id and derives from it what the list, the page
 * and the search need. The Markdown is prepared once, when the module loads: marked keys become
 * code spans and, on a Mac, Ctrl becomes Cmd. The drawn page and the search text both start from
 * that prepared Markdown, so they name the same keys. A section joins the help by its entry in the
 * table, whose order is also the order of the list.
 */
import { el } from '../../../../base/dom/page/elements';
import { safeMarkdownNodes } from '../../../../shell/ui/page/markdown';
import type { HelpSection } from './section';
import { accounting } from './sections/accounting';
import { agent } from './sections/agent';
import { ai } from './sections/ai';
import { calendar } from './sections/calendar';
import { challenge } from './sections/challenge';
import { diary } from './sections/diary';
import { exercise } from './sections/exercise';
import { float } from './sections/float';
import { global } from './sections/global';
import { guide } from './sections/guide';
import { happy } from './sections/happy';
import { knowledge } from './sections/knowledge';
import { lifeDesign } from './sections/life-design';
import { lifesim } from './sections/lifesim';
import { memory } from './sections/memory';
import { pet } from './sections/pet';
import { skill } from './sections/skill';
import { stickynotes } from './sections/stickynotes';
import { study } from './sections/study';
import { sync } from './sections/sync';
import { task } from './sections/task';
import { vision } from './sections/vision';
import { workmode } from './sections/workmode';

/** In the order of the list. */
const HELP: Readonly<Record<string, HelpSection>> = {
  task,
  diary,
  calendar,
  accounting,
  study,
  stickynotes,
  workmode,
  lifesim,
  challenge,
  exercise,
  knowledge,
  happy,
  pet,
  float,
  ai,
  'life-design': lifeDesign,
  vision,
  agent,
  memory,
  skill,
  global,
  sync,
  guide,
};

/**
 * Anchored at both ends, so that Ctrl+Shift+N or Enter counts as a key, while a formula or a
 * command in a code span stays code.
 */
const KEY = /^(?:(?:Ctrl|Shift|Alt)\+.+|Enter|Esc|Space|Delete|Ctrl)$/;

const isMac = navigator.platform.includes('Mac');

/**
 * Hidden sections stay in the array with their flag set; whoever draws the list has to leave them
 * out.
 */
export const SECTIONS = Object.entries(HELP).map(([id, { title, isHidden = false }]) => ({ id, title, isHidden }));

/** Markdown. */
export const CONTENT: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(HELP).map(([id, { text }]) => {
    // The match is lazy, so two marks in one line, such as [[Enter]] and [[Ctrl+N]], become two
    // code spans and not one long one.
    const marked = text.replace(/\[\[(.+?)\]\]/g, '`$1`');
    // Only Ctrl with a plus sign is swapped, anywhere in the text; a lone Ctrl keeps its name.
    return [id, isMac ? marked.replaceAll('Ctrl+', 'Cmd+') : marked];
  }),
);

/** A section ready for the page; nothing for an unknown one. */
export function sectionNodes(id: string): DocumentFragment {
  const nodes = safeMarkdownNodes(CONTENT[id] ?? '');
  // The list from querySelectorAll is static, so elements can be replaced while it is walked.
  for (const code of nodes.querySelectorAll('code')) {
    const text = code.textContent;
    // KEY knows only the Ctrl spelling, so Cmd+N is tested as Ctrl+N but shown as Cmd+N.
    if (KEY.test(text.replace('Cmd', 'Ctrl'))) code.replaceWith(el('kbd', {}, text));
  }
  return nodes;
}

/** Lines between a table's head and body, beginnings of headings, list items and quotations. */
const LINE_MARKS = /^(?:\|[-:| ]+\|$| *(?:#{1,6}|[-*>]|\d+\.) +)/gm;

/** What a section's page reads, without drawing it: the search wants them all at once. */
function plainText(markdown: string): string {
  // Line marks go first, as they are found by line starts, which the later squeezing of white
  // space removes. A link such as [a](b) leaves only a.
  const words = markdown.replace(LINE_MARKS, '').replace(/\[([^\]]+)\]\([^)]+\)/g, '$1');
  return words
    .replace(/\*\*|`/g, '')
    .replace(/[|\s]+/g, ' ')
    .trim();
}

/** What the global search looks through. */
export const helpData = {
  sections: SECTIONS,
  content: CONTENT,
  getSearchText: (id: string): string => plainText(CONTENT[id] ?? ''),
  // An unknown id serves as its own title.
  getSectionTitle: (id: string): string => HELP[id]?.title ?? id,
};
