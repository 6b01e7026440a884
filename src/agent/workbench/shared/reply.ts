// A reply may end with a summary of the work, behind a marker line: "=== 任务完成 ===" and lines like "做了什么：…".
import { ownValue } from '../../../base/data/shared/objects';
import type { AgentHistoryMessage, FileChangeSummary } from '../../../shell/store/shared/records';

const EMOJI =
  /[\u{1F300}-\u{1F64F}\u{1F680}-\u{1F6FF}\u{1F1E0}-\u{1F1FF}\u{1F900}-\u{1F9FF}\u2600-\u27BF]|\uFE0F|\u20E3/gu;
const MARKER = /^[ \t#]*={2,}[ \t]*任务完成[ \t]*={2,}\s*$/;

/** By what the model writes: what the card shows. */
const LABELS: Readonly<Record<string, string>> = {
  做了什么: '做了什么',
  修改的文件: '修改的文件',
  '修改/创建的文件': '修改的文件',
  '修改／创建的文件': '修改的文件',
  创建的文件: '修改的文件',
  新增的文件: '修改的文件',
  修改或创建的文件: '修改的文件',
  改动文件: '修改的文件',
  关键决策: '关键决策',
  验证结果: '验证结果',
  '未验证/未完成': '未完成',
  '未验证／未完成': '未完成',
  未验证: '未完成',
  未完成: '未完成',
  下一步建议: '下一步建议',
  后续建议: '下一步建议',
  下一步: '下一步建议',
  建议: '下一步建议',
  后台还开着: '后台还开着',
};

/** What nobody should have to unfold. */
const SEEN: ReadonlySet<string> = new Set(['验证结果', '未完成', '下一步建议', '后台还开着']);
const NOTHING = /^(?:无|没有|暂无|全部完成|[-—/])?[。.]?$/;

export interface TaskSummary {
  lead: string;
  rows: { label: string; value: string }[];
}

export const withoutEmoji = (text: string): string => text.replace(EMOJI, '');

/** `summary` is null without a marker line. */
export function splitTaskSummary(text: string): { body: string; summary: string | null } {
  const lines = text.split('\n');
  const at = markerIn(lines);
  if (at < 0) return { body: text, summary: null };
  const [before, behind] = [lines.slice(0, at), lines.slice(at + 1)].map((part) => part.join('\n'));
  return { body: before!.trimEnd(), summary: behind!.replace(/^\n+/, '').trimEnd() };
}

/** A marker in a block of code only shows what one looks like, unless the code never ends. -1: there is none. */
function markerIn(lines: readonly string[]): number {
  let fence = '';
  let inCode = -1;
  for (const [index, line] of lines.entries()) {
    if (MARKER.test(withoutEmoji(line).replaceAll('*', ''))) {
      if (!fence) return index;
      if (inCode < 0) inCode = index;
    }
    fence = openFence(line, fence);
    if (!fence) inCode = -1;
  }
  return inCode;
}

export function parseTaskSummaryFields(text: string): TaskSummary {
  const lead: string[] = [];
  const rows: { label: string; lines: string[] }[] = [];
  let fence = '';
  for (const line of text.split('\n')) {
    const label = fence ? undefined : labelOf(line);
    if (label) rows.push({ label, lines: [closed(line.slice(line.search(/[：:]/) + 1).trim())] });
    else (rows.at(-1)?.lines ?? lead).push(line);
    fence = openFence(line, fence);
  }
  return { lead: block(lead), rows: rows.map(({ label, lines }) => ({ label, value: block(lines) })) };
}

/** The rows that are seen at once, beginning with what the calls themselves have left undone, and those behind a press. */
export function splitRows(
  rows: TaskSummary['rows'],
  undone: readonly string[],
): Record<'seen' | 'folded', TaskSummary['rows']> {
  const told = rows.filter(({ label, value }) => !(SEEN.has(label) && NOTHING.test(value)));
  const left = undone.map((what) => `- ${what}`).join('\n');
  return {
    seen: [...(left ? [{ label: '没有做成', value: left }] : []), ...told.filter(({ label }) => SEEN.has(label))],
    folded: told.filter(({ label }) => !SEEN.has(label)),
  };
}

/** What the card calls a line such as "**做了什么**：…"; undefined for others. */
function labelOf(line: string): string | undefined {
  const written = withoutEmoji(line.slice(0, Math.max(0, line.search(/[：:]/))));
  return ownValue(LABELS, written.replaceAll('*', '').trim());
}

/** What begins or goes on to be code behind a line; "" outside. */
function openFence(line: string, open: string): string {
  const [, fence = ''] = /^\s*(`{3,}|~{3,})/.exec(line) ?? [];
  if (!open) return fence;
  return fence.startsWith(open) && line.trim() === fence ? '' : open;
}

const LISTED = /^\s*(?:[-*+]|\d+[.)])\s/;

/** Lines as they were written, but for what all of them are indented by: too much of that would make code of a list. */
function block([first = '', ...rest]: readonly string[]): string {
  const written = rest.filter((line) => line.trim());
  // Behind a blank line it is code.
  const isCode = rest[0]?.trim() === '' && !LISTED.test(written[0] ?? '');
  const shared = isCode ? 0 : Math.min(...written.map((line) => line.search(/\S/)));
  return [first.trimStart(), ...rest.map((line) => line.slice(shared))]
    .join('\n')
    .replace(/^(?:\s*\n)+/, '')
    .trimEnd();
}

/** Many write "**做了什么：**…": the second mark belongs to the label. */
const closed = (value: string): string => (value.split('**').length % 2 === 0 ? value.replace('**', '') : value).trim();

/** "已工作 1 分 20 秒"; "" where nobody has measured it. */
export function workedText({ elapsedMs, elapsedTime }: NonNullable<AgentHistoryMessage['meta']>): string {
  const ms = elapsedMs ?? elapsedTime ?? 0;
  if (!(ms > 0)) return '';
  const seconds = Math.max(1, Math.round(ms / 1000));
  const [h, m] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  if (h > 0) return `已工作 ${h} 时 ${m} 分`;
  return `已工作 ${m > 0 ? `${m} 分 ` : ''}${seconds % 60} 秒`;
}

type ChangedFile = FileChangeSummary['files'][number];

const isOnlyMoved = ({ movedFrom, added, deleted }: ChangedFile): boolean => !!movedFrom && added + deleted === 0;

/** "2 个文件已更改，3 个文件已移动" */
export function changesText({ count, files }: FileChangeSummary): string {
  const moved = (files ?? []).filter(isOnlyMoved).length;
  const parts = [count > moved && `${count - moved} 个文件已更改`, moved > 0 && `${moved} 个文件已移动`];
  return parts.filter(Boolean).join('，');
}

/** One line for each file, for the hint. */
export const changedFiles = ({ files }: FileChangeSummary): string =>
  (files ?? [])
    .map((file) => {
      const { path, movedFrom, added, deleted } = file;
      const lines = added + deleted > 0 ? `  (+${added} -${deleted})` : '';
      return `${path}${lines}${movedFrom ? `  原来在 ${movedFrom}` : ''}`;
    })
    .join('\n');
