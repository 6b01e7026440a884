/*
 * Shows the facts kept of the user in a list that can be searched, and lets the user delete one or
 * start a scan for new ones. Everything is asked of the main process over the bridge, and a
 * refusal or an error ends as a note in the list or as a toast. Opening, searching, deleting and
 * scanning meet in `load`, which numbers its questions so that a slow answer can't cover a newer
 * one. initFactMemory ties the buttons and fields to these functions.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isDay } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { FactRecord, FactSearchHit } from '../../../shell/bridge/shared/types';
import { whileBusy } from '../../../shell/ui/page/busy';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import { cardButton, emptyNote, tagRow } from './card-parts';
import { memoryTime } from './memories';

/**
 * The most facts asked for at once; `rest` tells how many more there are.
 */
const LIMIT = 50;
const UNKNOWN = '未知错误';

type Fact = FactRecord | FactSearchHit;
/**
 * An empty filter asks for the newest facts.
 */
type Filter = { query?: string; tags?: string[] };

const field = (name: 'query' | 'tags'): HTMLInputElement => byId(`memory-fact-${name}`, HTMLInputElement)!;
const show = (content: unknown): unknown => render(content, byId('memory-fact-list')!);
const note = (text: string) => html`<p class="hint memory-note">${text}</p>`;

export function initFactMemory(): void {
  onClick('memory-fact-search', () => void searchFactMemory());
  onClick('memory-fact-refresh', () => void renderFactMemory());
  // A scan can take a while, so its button is marked busy until the promise settles.
  onClick('memory-fact-scan', () => void whileBusy(byId('memory-fact-scan')!, runFactMemoryScan));
  for (const name of ['query', 'tags'] as const) onEnter(field(name), () => void searchFactMemory());
}

/** The newest facts that the agent has kept of the user, and how many there are. */
export async function renderFactMemory(): Promise<void> {
  // The two run side by side, and each handles its own failure, so one can fail without stopping
  // the other.
  await Promise.all([loadStats(), load({}, { waiting: '加载中…', failed: '读取失败', nothing: noFacts })]);
}

export async function searchFactMemory(): Promise<void> {
  // Takes spaces and both Western and Chinese marks as separators: "工作, 健康；家" gives three tags.
  // The filter drops the empty pieces, so an empty field gives no tags.
  const tags = field('tags')
    .value.split(/[\s,，、;；]+/)
    .filter(Boolean);
  const filter = { query: field('query').value.trim(), tags };
  await load(filter, { waiting: '搜索中…', failed: '搜索失败', nothing: note('没有匹配的事实') });
}

/**
 * With 80 matches and 50 shown, it speaks of 30 more; with none left over, nothing is drawn.
 */
const rest = (count: number) => (count > 0 ? note(`还有 ${count} 条没有列出来，用关键词或标签能找到`) : nothing);

const noFacts = emptyNote('暂无事实记忆', '完成 Agent 对话后，Lorwen会自动提取有价值的事实');

async function loadStats(): Promise<void> {
  // A failed call becomes null and is then treated like a refused one.
  const answer = await bridge!.ipc.invoke('memory-fact-stats').catch(() => null);
  // A dash instead of 0, so that a failure doesn't look like an empty memory.
  setText('memory-fact-total', answer?.ok ? String(answer.total) : '—');
  const last = answer?.ok ? answer.lastDeepMemoryScan : null;
  // Three cases: the answer failed, a scan has a date, or there has been no scan yet.
  setText('memory-fact-last-scan', !answer?.ok ? '读取失败' : last ? formatFactDate(last) : '尚未扫描');
}

/** Only the newest question's answer is shown. */
let asked = 0;

async function load(filter: Filter, words: { waiting: string; failed: string; nothing: unknown }): Promise<void> {
  // Taken before the wait and compared after it. If a second search starts meanwhile, `asked` is 2
  // while this question is still 1, and its answer is dropped.
  const question = ++asked;
  show(note(words.waiting));
  // Holds the facts, the empty note or the error, so that the check below covers all three.
  let content: unknown;
  try {
    const answer = await bridge!.ipc.invoke('memory-fact-list', { ...filter, limit: LIMIT });
    if (!answer.ok) content = note(`${words.failed}：${answer.error || UNKNOWN}`);
    else if (answer.facts.length === 0) content = words.nothing;
    else content = [repeat(answer.facts as Fact[], ({ id }) => id, factCard), rest(answer.total - answer.facts.length)];
  } catch (error) {
    content = note(`${words.failed}：${inWords(errorMessage(error))}`);
  }
  // Without this check an old error could also replace a newer result.
  if (question === asked) show(content);
}

/** "—" for nothing; what is no date is shown as it is. */
export const formatFactDate = (value: string): string =>
  isDay(value) ? dayName(value) : memoryTime(Date.parse(value)) || value || '—';

/**
 * A fact without a source is shown as coming from "deep-memory".
 */
function factCard({ id, content, tags, source, createdAt }: Fact) {
  return html`<div class="list-row memory-card memory-fact-card" data-id=${id}>
    <div class="memory-card-head">
      <span class="hint memory-source">${source || 'deep-memory'}</span>
      <span class="hint">${formatFactDate(createdAt)}</span>
      <span class="memory-card-buttons">
        ${cardButton('memory-fact-delete', id, ['✕', '删除'], () => deleteFactMemory(id))}
      </span>
    </div>
    <p class="memory-card-content">${content}</p>
    ${tagRow(tags)}
  </div>`;
}

export async function deleteFactMemory(id: string): Promise<void> {
  if (!(await showConfirm('确定删除这条事实记忆吗？删除后不可恢复。', '删除事实记忆'))) return;
  try {
    const answer = await bridge!.ipc.invoke('memory-fact-remove', { id });
    // On a refusal the list stays as it is, since nothing was removed.
    if (!answer.ok) return showToast(`删除失败：${answer.error || UNKNOWN}`, 'error');
    showToast('已删除', 'success');
    // Loads the newest facts and the counts again. A search made before is not repeated, though
    // its words stay in the fields.
    await renderFactMemory();
  } catch (error) {
    showToast(`删除失败：${errorMessage(error)}`, 'error');
  }
}

/** Looks through what the agent's tasks have left, also when that was done a moment ago. */
async function runFactMemoryScan(): Promise<void> {
  // setText replaces the label of the button, so it has to be put back below.
  setText('memory-fact-scan', '扫描中…');
  try {
    const answer = await bridge!.ipc.invoke('memory-deep-memory-scan');
    if (!answer.ok) showToast(`扫描失败：${answer.error || UNKNOWN}`, 'error');
    else if (answer.skipped)
      showToast(`已跳过：${answer.reason === 'throttled' ? '扫描太频繁' : '上一次扫描还没结束'}`, 'success');
    else showToast(`扫描完成，新增 ${answer.inserted} 条事实`, 'success');
  } catch (error) {
    showToast(`扫描失败：${errorMessage(error)}`, 'error');
  }
  // Reached after a failure too, because the errors are caught above.
  setText('memory-fact-scan', '立即扫描');
  await renderFactMemory();
}
