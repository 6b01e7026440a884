/*
 * Draws a View as an element, choosing by the property it has: a line, code, search hits or, if
 * none of these, two texts to compare. The contents are handed over as strings and never as
 * markup. Long kinds get a tabindex, so that they can be reached and scrolled by keyboard.
 */
import { el } from '../../../../base/dom/page/elements';
import { codeFrame } from '../../../../shell/ui/page/conversation/reply-nodes';
import { diffLines } from '../../../tools/files/shared/line-changes';
import type { View } from '../../../tools/shared/tool-card';

type Of<K extends string> = Extract<View, Record<K, unknown>>;

/** What a tool got or gave. All of it is plain text. */
export function viewElement(view: View): HTMLElement {
  if ('line' in view) return el('p', { class: `agent-tool-meta ${view.tone ?? ''}` }, view.line);
  if ('code' in view) return codeView(view);
  return 'hits' in view ? hitsView(view) : diffView(view);
}

function codeView({ code, language, numbered }: Of<'code'>): HTMLElement {
  const frame = codeFrame(el('pre', { class: `lang-${language}`, tabindex: 0 }, code));
  if (numbered) {
    // "a\nb" gives 1 and 2; a line break at the end counts one more, empty line.
    const numbers = code.split('\n').map((_, index) => index + 1);
    frame.prepend(el('div', { class: 'agent-numbered-gutter', 'aria-hidden': 'true' }, numbers.join('\n')));
    // Numbered code returns here and so never gets the label with its language.
    return el('div', { class: 'agent-numbered-code', tabindex: 0 }, frame);
  }
  if (language !== 'text' && language !== 'error') frame.prepend(el('span', { class: 'agent-code-lang' }, language));
  return frame;
}

function diffView({ before, after }: Of<'before'>): HTMLElement {
  const rows = diffLines(before, after);
  const side = (of: 'before' | 'after', kind: string): HTMLElement => {
    // Each side counts its own lines. For a row with null before and "x" after, the left gets an
    // empty filler without a number, and the right gets "x" as added with its next number. The
    // fillers keep both sides level.
    let number = 0;
    const lines = rows.map((row) => {
      const text = row[of];
      // null is tested first, as a missing line is neither same nor changed.
      const change = text === null ? 'empty' : row.before === row.after ? 'same' : kind;
      return el('div', { class: change, 'data-line': text === null ? '' : ++number }, text);
    });
    return el('div', { class: 'agent-diff-side', tabindex: 0 }, el('div', {}, ...lines));
  };
  return el('div', { class: 'agent-diff' }, side('before', 'removed'), side('after', 'added'));
}

function hitsView({ hits }: Of<'hits'>): HTMLElement {
  if (hits.length === 0) return el('p', { class: 'agent-tool-meta' }, '未找到匹配结果');
  const files = new Map<string, HTMLElement>();
  for (const { file, line, text } of hits) {
    // Hits of one file share a section even when others come between them; the sections stand in
    // the order in which the files first appear.
    const group = files.get(file) ?? el('section', {}, el('h4', {}, file));
    files.set(file, group);
    // A hit with neither line nor text adds nothing but its file's heading.
    if (line || text) group.append(el('p', { 'data-line': line ?? '' }, text));
  }
  return el('div', { class: 'agent-grouped-results', tabindex: 0 }, ...files.values());
}
