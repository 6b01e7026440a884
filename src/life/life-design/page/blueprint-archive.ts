/*
 * Shows the stored blueprints in a dialog, as a list or as one blueprint in full, and exports one
 * as Markdown. Both views are rendered into the same element, so each replaces the other, and the
 * click handlers of one lead to the other. No view state is kept: the list reads the store anew
 * whenever it is shown.
 */
import { html, render } from 'lit-html';
import { dayText } from '../../../base/data/shared/day-names';
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { byId } from '../../../base/dom/page/elements';
import type { BlueprintChapter, BlueprintRecord } from '../../../shell/store/shared/records';
import { replyNodes } from '../../../shell/ui/page/conversation/reply-nodes';
import { Dialog } from '../../../shell/ui/page/dialog';
import { offerFile } from '../../../shell/ui/page/downloads';
import { showToast } from '../../../shell/ui/page/toast';
import { blueprintDay, blueprintFileName, blueprintToMarkdown } from '../shared/chapters';
import { storedBlueprints } from './stored-session';

const PREVIEW_LENGTH = 60;
const archive = new Dialog('ld-archive-modal');
const body = (): HTMLElement => byId('ld-archive-body')!;

/** The blueprints of earlier rounds, newest first. */
export function openArchive(): void {
  // Rendered before opening, so the dialog starts with the list even if it was closed on a single
  // blueprint.
  renderArchiveList();
  archive.open();
}

function renderArchiveList(): void {
  const records = storedBlueprints();
  const none = html`<p class="empty-state">还没有蓝图档案。走完一轮人生设计，《个人人生设计蓝图》会自动存到这里。</p>`;
  render(records.length > 0 ? html`<div class="list">${records.map(rowOf)}</div>` : none, body());
}

/** Without the marks of its Markdown. */
const wordsOf = ({ content }: BlueprintChapter): string => replyNodes(content ?? '').textContent?.trim() ?? '';

function rowOf(record: BlueprintRecord) {
  // A record may lack its chapters; it then counts 0, and the undefined beginning is rendered as
  // nothing.
  const chapters = record.chapters ?? [];
  const beginning = chapters[0] && `${cutText(wordsOf(chapters[0]), PREVIEW_LENGTH)}……`;
  return html`<button class="list-row ld-archive-row" type="button" @click=${() => renderArchiveDetail(record)}>
    <span>${dayText(blueprintDay(record))} · ${chapters.length} 章</span>
    <span class="hint">${beginning}</span>
  </button>`;
}

function renderArchiveDetail(record: BlueprintRecord): void {
  // Chapter indexes start at 0, the headings at 1.
  const chapters = (record.chapters ?? []).map(
    ({ index, title, content }) => html`<section>
      <h3>${index + 1}. ${title}</h3>
      <div class="prose">${replyNodes(content ?? '')}</div>
    </section>`,
  );
  const detail = html`<div class="ld-archive-tools">
      <button class="btn btn-quiet" type="button" @click=${renderArchiveList}>← 返回列表</button>
      <button class="btn" type="button" @click=${() => exportBlueprint(record)}>导出 .md</button>
    </div>
    <article class="ld-blueprint">${chapters}</article>`;
  render(detail, body());
  // The parent keeps its scroll position when the content changes: without this, a blueprint
  // opened from far down the list would start in its middle.
  body().parentElement!.scrollTop = 0;
}

async function exportBlueprint(record: BlueprintRecord): Promise<void> {
  const name = blueprintFileName(record);
  try {
    // A false result is a file that wasn't saved and gets a warning; only a thrown error counts as
    // a failed export.
    const isSaved = await offerFile(name, blueprintToMarkdown(record), 'text/markdown;charset=utf-8');
    showToast(isSaved ? `蓝图已导出：${name}` : '蓝图没有存下来，再试一次吧', isSaved ? 'success' : 'warning');
  } catch (error) {
    showToast(`导出失败：${errorMessage(error) || '未知错误'}`, 'error');
  }
}
