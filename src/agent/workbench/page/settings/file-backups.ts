/*
 * Lists the copies made of files before the agent changed them, and puts one back on request. A
 * load reads the list over the bridge and renders a row for each copy; a row's button asks the
 * user, restores and then loads again. The same reading also tells how many copies a shorter
 * retention would delete, so that the user can be asked first.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { addDays, localDateStr } from '../../../../base/data/shared/dates';
import { timeName } from '../../../../base/data/shared/day-names';
import { byId, setText } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { notOk } from '../../../../shell/bridge/shared/failures';
import type { FileBackup } from '../../../../shell/bridge/shared/types';
import { emptyNote } from '../../../../shell/settings/page/empty-note';
import { showConfirm, showQuestion } from '../../../../shell/ui/page/dialogs';
import { nameInRow } from '../../../../shell/ui/page/name-in-row';
import { showToast } from '../../../../shell/ui/page/toast';

const KIB = 1024;
const MIB = KIB * KIB;

/** Several loads may be under way: the last one counts. */
let round = 0;

/**
 * Takes the last part that isn't empty, with either kind of slash: /docs/a.txt gives a.txt.
 * Without a path the copy's own file name stands in.
 */
const nameOf = ({ originalPath, file }: FileBackup): string => originalPath?.split(/[\\/]/).findLast(Boolean) ?? file;

/**
 * 1023 gives 1023B, 1536 gives 2KB because KB are rounded to whole numbers, and 1572864 gives
 * 1.5MB.
 */
function sizeOf(bytes: number): string {
  if (bytes >= MIB) return `${(bytes / MIB).toFixed(1)}MB`;
  return bytes >= KIB ? `${Math.round(bytes / KIB)}KB` : `${bytes}B`;
}

/**
 * A rejected call becomes an answer with an empty list, so callers check ok and need no try.
 */
const readList = () => bridge!.ipc.invoke('agent-backup-list').catch((error) => ({ ...notOk(error), items: [] }));

/** Copies that are older than this go for good: the user is asked. */
export async function confirmRetention(days: number): Promise<boolean> {
  const answer = await readList();
  if (!answer.ok) {
    showToast(`没能查看现有的备份，保留期没有改：${answer.error}`, 'error');
    return false;
  }
  // Today is one of the days kept: for 3 days on the 10th this is the 8th, and only copies from
  // before the 8th are counted. The comparison below needs both dates written alike, in a form
  // that sorts by time.
  const oldest = localDateStr(addDays(new Date(), 1 - days));
  const { length } = answer.items.filter(({ date }) => date < oldest);
  const question = `只保留 ${days} 天的话，更早的 ${length} 份备份会被删除，删掉就找不回来了。要改吗？`;
  return length === 0 || showConfirm(question, '缩短备份保留期');
}

/** What files were before the agent changed them. */
export async function loadFileBackupList(): Promise<void> {
  const list = byId('file-backup-list');
  if (!list) return;
  const mine = ++round;
  setText('file-backup-unread', '加载中...');
  const answer = await readList();
  // A newer load has begun during the wait and draws its own answer; going on could put older rows
  // over newer ones.
  if (mine !== round) return;
  byId('file-backup-unread')?.remove();
  const { items } = answer;
  setText('file-backup-count', items.length > 0 ? `共 ${items.length} 份` : '');
  const note = answer.ok
    ? '暂无备份——Agent 修改文件前会自动备份原文件'
    : `备份列表加载失败：${answer.error || '读取备份列表失败'}`;
  render(items.length > 0 ? items.map(rowView) : emptyNote(note), list);
}

function rowView(item: FileBackup): TemplateResult {
  const { originalPath, hasFile, size, time } = item;
  // An empty text means that the copy can be restored. Any other disables the button and becomes
  // its tooltip; a missing path is reported before a missing file.
  const refusal = !originalPath ? '该备份没有来源路径记录，无法自动恢复' : hasFile ? '' : '备份文件已丢失';
  return html`<div class="list-row">
    <div class="grow">
      <span>${nameOf(item)}</span>
      ${originalPath ? html`<p class="hint file-backup-path" title=${originalPath}>${originalPath}</p>` : nothing}
    </div>
    <small class="hint">${sizeOf(size)} · ${timeName(time)}</small>
    <button class="btn btn-sm" type="button" aria-label=${nameInRow('恢复', nameOf(item))} title=${refusal} ?disabled=${refusal !== ''} @click=${() => restore(item)}>恢复</button>
  </div>`;
}

async function restore(item: FileBackup): Promise<void> {
  const { date, task, file } = item;
  const question = `把「${nameOf(item)}」恢复到被 Agent 修改前的内容？当前文件会被覆盖（覆盖前也会先备份当前状态，反悔还能再恢复）。`;
  if (!(await showQuestion(question, '恢复文件备份'))) return;
  const answer = await bridge!.ipc.invoke('agent-backup-restore', { date, file, ...(task && { task }) }).catch(notOk);
  if (answer.ok) showToast(`已恢复：${answer.originalPath}`);
  else showToast(`恢复失败：${answer.error || '未知错误'}`, 'error');
  // Runs after a failure as well, so the rows show the present state either way.
  await loadFileBackupList();
}
