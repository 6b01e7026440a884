import { el } from '../../../../base/dom/page/elements';
import type { AgentHistoryMessage, FileChangeSummary } from '../../../../shell/store/shared/records';
import { bubbleOf, messageElement } from '../../../../shell/ui/page/conversation/message';
import { replyNodes } from '../../../../shell/ui/page/conversation/reply-nodes';
import { StreamedText } from '../../../../shell/ui/page/conversation/streamed-text';
import { changedFiles, parseTaskSummaryFields, splitTaskSummary, withoutEmoji, workedText } from '../../shared/reply';
import { linkFiles } from './file-links';

/** Markdown without emoji, which code keeps. */
function calmNodes(markdown: string): Node {
  const nodes = replyNodes(markdown);
  const walker = document.createTreeWalker(nodes, NodeFilter.SHOW_TEXT);
  for (let node: Node | null = walker.currentNode; node; node = walker.nextNode())
    if (node instanceof Text && !node.parentElement?.closest('code, pre')) node.data = withoutEmoji(node.data);
  return nodes;
}

/** An answer of nothing else keeps them. */
const nodesFor = (body: string): ((markdown: string) => Node) => (withoutEmoji(body).trim() ? calmNodes : replyNodes);

/** A finished reply. */
export function replyElement(id: string, { content, meta = {} }: AgentHistoryMessage): HTMLElement {
  const { body, summary } = splitTaskSummary(content);
  const message = frame(id, meta);
  bubbleOf(message).append(nodesFor(body)(body.trim()));
  finish(message, summary, meta);
  return message;
}

/** A reply that has just come: it types itself, and a click in `list` shows the rest. */
export function typedReply(id: string, { content, meta = {} }: AgentHistoryMessage, list: HTMLElement): HTMLElement {
  const { body, summary } = splitTaskSummary(content);
  const message = frame(id, meta);
  const streamed = new StreamedText(bubbleOf(message), nodesFor(body));
  const skip = (): void => streamed.finish();
  list.addEventListener('click', skip, { once: true });
  void streamed.type(body.trim()).then(() => {
    list.removeEventListener('click', skip);
    finish(message, summary, meta);
  });
  return message;
}

function frame(id: string, meta: NonNullable<AgentHistoryMessage['meta']>): HTMLElement {
  const message = messageElement('assistant', id);
  const worked = workedText(meta);
  if (worked) message.prepend(el('p', { class: 'agent-elapsed' }, worked));
  return message;
}

function finish(message: HTMLElement, summary: string | null, meta: NonNullable<AgentHistoryMessage['meta']>): void {
  const card = doneCard(summary ?? '', meta.filesChanged);
  if (card) message.append(card);
  linkFiles(message);
}

/** What was done, closed at first; its head says how many files were changed. */
function doneCard(summary: string, changes?: FileChangeSummary): HTMLElement | null {
  const hasChanges = !!changes && changes.count > 0;
  const title = ['✓ ', el('b', {}, '任务完成'), hasChanges && changeLine(changes)];
  if (!summary.trim()) return hasChanges ? el('div', { class: 'agent-done' }, el('p', {}, ...title)) : null;
  const { lead, rows } = parseTaskSummaryFields(summary);
  const body = el('div', { class: 'agent-done-body' });
  if (lead) body.append(el('div', { class: 'prose' }, calmNodes(lead)));
  for (const { label, value } of rows)
    body.append(
      el('div', { class: 'agent-done-row' }, el('b', {}, label), el('div', { class: 'prose' }, calmNodes(value))),
    );
  return el('details', { class: 'agent-done' }, el('summary', {}, ...title), body);
}

function changeLine(changes: FileChangeSummary): HTMLElement {
  const { count, added, deleted } = changes;
  const line = el('span', { class: 'agent-changes', title: changedFiles(changes) || null }, ` ${count} 个文件已更改`);
  if (added > 0) line.append(' ', el('ins', {}, `+${added}`));
  if (deleted > 0) line.append(' ', el('del', {}, `-${deleted}`));
  return line;
}
