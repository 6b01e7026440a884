/*
 * Turns a stored run into what the user reads. statusOf and durationOf are shared with the rows of
 * the run list, so that list and dialog agree; showRun fills the one dialog of this module and
 * opens it.
 */
import { html, render } from 'lit-html';
import { timeName } from '../../../base/data/shared/day-names';
import type { CronRun } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';

const NO_OUTPUT = '（无输出内容。旧版执行记录只保留摘要，新执行的记录可看完整输出）';

const STATUS: Record<CronRun['status'], { mark: string; label: string; look: string }> = {
  success: { mark: '✓', label: '成功', look: 'success' },
  failed: { mark: '✗', label: '失败', look: 'error' },
  missed: { mark: '⏰', label: '错过（超补跑窗口）', look: 'error' },
  interrupted: { mark: '⚠', label: '被中断', look: 'error' },
};

/**
 * A stored record may hold a status that the table doesn't know. It then shows "?" and the raw
 * status instead of failing on undefined.
 */
export const statusOf = ({ status }: CronRun) => STATUS[status] ?? { mark: '?', label: status, look: '' };

/** Whole seconds; null for a run without an end. One that never ran, or was cut off, has only the time when that was seen. */
export const durationOf = ({ startedAt, finishedAt, status }: CronRun): number | null =>
  finishedAt && status !== 'missed' && status !== 'interrupted' ? Math.round((finishedAt - startedAt) / 1000) : null;

const dialog = new Dialog('cron-run-modal');

/** All that a run has said. */
export function showRun(run: CronRun): void {
  // The output falls back from `detail` to `result` to NO_OUTPUT. A `detail` of mere blanks counts
  // as none, but any other is shown untrimmed, with its own indentation.
  const { jobName, startedAt, executor, detail, result } = run;
  const { mark, label } = statusOf(run);
  const seconds = durationOf(run);
  const kind = executor === 'agent_run' ? 'Agent 任务' : '通知';
  render(
    html`<div class="modal-head">
        <h2 id="cron-run-title" class="modal-title">${jobName || '执行详情'}</h2>
      </div>
      <p class="hint">
        ${mark} ${label} · ${timeName(startedAt)} · 用时 ${seconds === null ? '—' : `${seconds} 秒`} · 类型：${kind}
      </p>
      <div class="cron-run-output">${detail?.trim() ? detail : result || NO_OUTPUT}</div>
      <div class="modal-actions"><button class="btn" type="button" data-close>关闭</button></div>`,
    dialog.element.querySelector<HTMLElement>('.modal-content')!,
  );
  // Opened after rendering, so the text of the run shown before doesn't appear first.
  dialog.open();
}
