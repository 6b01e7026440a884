/*
 * Builds the element of an assistant's reply: the answer in a bubble, and below it what is left to
 * do and a card that sums up the work. Both ways in split the text into body and summary and share
 * `frame` for the start and `finish` for the end; they differ in whether the body stands there at
 * once or is typed. Markdown in the body, the lead and the rows goes through `calmNodes`, which
 * takes out decoration. `finish` has to come after the body, since it reads the bubble's text.
 */
import { el } from '../../../../base/dom/page/elements';
import type { AgentHistoryMessage, FileChangeSummary } from '../../../../shell/store/shared/records';
import { bubbleOf, messageElement } from '../../../../shell/ui/page/conversation/message';
import { replyNodes } from '../../../../shell/ui/page/conversation/reply-nodes';
import { StreamedText } from '../../../../shell/ui/page/conversation/streamed-text';
import { blankDecoration } from '../../shared/decoration';
import {
  changedFiles,
  changesText,
  parseTaskSummaryFields,
  splitRows,
  splitTaskSummary,
  type TaskSummary,
  workedText,
} from '../../shared/reply';
import { workspace } from '../workspace/workspace';
import { linkFiles } from './file-links';

type Meta = NonNullable<AgentHistoryMessage['meta']>;
type Row = TaskSummary['rows'][number];

/** A text is judged as a whole, with all that stands beside it. */
const BLOCKS = 'p, li, td, th, h1, h2, h3, h4, h5, h6, blockquote, div';

/** Markdown without decoration; code keeps all it has. */
function calmNodes(markdown: string): Node {
  // The texts of a block are joined, judged in one go and cut apart again at their old lengths.
  // Texts "ab" and "cde" get the slices 0 to 2 and 2 to 5 of the whole. This holds only as long as
  // blankDecoration keeps the length and puts \0 where something goes; the \0 are dropped after
  // slicing.
  const nodes = replyNodes(markdown);
  const walker = document.createTreeWalker(nodes, NodeFilter.SHOW_TEXT);
  const blocks = new Map<Element | null, Text[]>();
  for (let node: Node | null = walker.currentNode; node; node = walker.nextNode()) {
    // The walker begins at the root, which its filter doesn't test, hence the check for Text. What
    // stands in a `pre` isn't even gathered.
    if (!(node instanceof Text) || node.parentElement?.closest('pre')) continue;
    // Texts outside any such block share the key null and are judged together.
    const block = node.parentElement?.closest(BLOCKS) ?? null;
    const texts = blocks.get(block);
    if (texts) texts.push(node);
    else blocks.set(block, [node]);
  }
  for (const texts of blocks.values()) {
    const whole = blankDecoration(texts.map(({ data }) => data).join(''));
    let at = 0;
    for (const text of texts) {
      const { length } = text.data;
      // Inline code is part of the joined text, so that its neighbours are judged with it, but it
      // isn't written back. `at` moves on past it all the same, or the later slices would shift.
      if (!text.parentElement?.closest('code')) text.data = whole.slice(at, at + length).replaceAll('\0', '');
      at += length;
    }
  }
  return nodes;
}

/** A finished reply. */
export function replyElement(id: string, { content, meta = {} }: AgentHistoryMessage): HTMLElement {
  const { body, summary } = splitTaskSummary(content);
  const message = frame(id, meta);
  bubbleOf(message).append(calmNodes(body.trim()));
  finish(message, summary, meta);
  return message;
}

/** A reply that has just come: it types itself, and a click in `list` shows the rest. */
export function typedReply(id: string, { content, meta = {} }: AgentHistoryMessage, list: HTMLElement): HTMLElement {
  const { body, summary } = splitTaskSummary(content);
  const message = frame(id, meta);
  const streamed = new StreamedText(bubbleOf(message), calmNodes);
  // Finishing the stream early doesn't build the card: that waits for the promise of `type` below.
  const skip = (): void => streamed.finish();
  list.addEventListener('click', skip, { once: true });
  void streamed.type(body.trim()).then(() => {
    // Without a click the listener would still hang on the list, which outlives this reply.
    list.removeEventListener('click', skip);
    finish(message, summary, meta);
  });
  return message;
}

function frame(id: string, meta: Meta): HTMLElement {
  const message = messageElement('assistant', id);
  const worked = workedText(meta);
  if (worked) message.prepend(el('p', { class: 'agent-elapsed' }, worked));
  return message;
}

function finish(message: HTMLElement, summary: string | null, meta: Meta): void {
  // A reply may consist of a summary alone. Its card is then opened, as nothing else would tell
  // the user anything.
  const hasAnswer = bubbleOf(message).textContent !== '';
  // A summary that ends in a question mark, full-width or not, also opens the card.
  const asks = /[？?]$/.test(summary ?? '');
  const { lead, rows } = parseTaskSummaryFields(summary ?? '');
  const { seen, folded } = splitRows(rows, meta.work?.undone ?? []);
  if (seen.length > 0) message.append(el('div', { class: 'agent-left' }, ...seen.map(rowElement)));
  const card = doneCard(lead, folded, !hasAnswer || asks, meta);
  if (card) message.append(card);
  const changed = meta.filesChanged?.files?.map(({ path }) => path) ?? [];
  // Comes last, when rows and card are already in the message. It isn't waited for. A message that
  // names no workspace of its own falls back to the current one.
  void linkFiles(message, { folder: meta.workspace ?? workspace.path, changed });
}

/** What was done, closed at first unless the user has to see it; its head says how many files were changed. */
function doneCard(lead: string, rows: readonly Row[], open: boolean, { work, filesChanged }: Meta): HTMLElement | null {
  // Only an explicit false counts as not done; a message without `work` is taken as done.
  const isDone = work?.isDone !== false;
  const hasChanges = !!filesChanged && filesChanged.count > 0;
  const isShort = !lead && rows.length === 0;
  const title = [...(isDone ? ['✓ ', el('b', {}, '任务完成')] : []), hasChanges && changeLine(filesChanged)];
  const look = `agent-done${isDone ? '' : ' open-ended'}`;
  // With neither lead nor rows there is nothing to unfold, so it is a plain line. Without changes
  // even that is left out, except for finished work whose card was to be open.
  if (isShort) return hasChanges || (open && isDone) ? el('div', { class: look }, el('p', {}, ...title)) : null;
  const body = el('div', { class: 'agent-done-body' });
  if (lead) body.append(el('div', { class: 'prose' }, calmNodes(lead)));
  body.append(...rows.map(rowElement));
  // Work that isn't done has no title of its own, so the head gets a neutral one before the count
  // of changes.
  const head = isDone ? title : [el('b', {}, '小结'), ...title];
  return el('details', { class: look, open }, el('summary', {}, ...head), body);
}

const rowElement = ({ label, value }: Row): HTMLElement =>
  el('div', { class: 'agent-done-row' }, el('b', {}, label), el('div', { class: 'prose' }, calmNodes(value)));

function changeLine(changes: FileChangeSummary): HTMLElement {
  const { added, deleted } = changes;
  const line = el('span', { class: 'agent-changes', title: changedFiles(changes) || null }, ` ${changesText(changes)}`);
  if (added > 0) line.append(' ', el('ins', {}, `+${added}`));
  if (deleted > 0) line.append(' ', el('del', {}, `-${deleted}`));
  return line;
}
