import { join } from 'node:path';
import { trimmed } from '../../../../base/data/shared/text';
import { changeUserText } from '../../../../base/files/main/user-text';
import { NOTE_FILE } from '../../../main/workspace-snapshot';

export const notePath = (workspace: string): string => join(workspace, NOTE_FILE);

const START = '<!-- exec-log -->';
const END = '<!-- /exec-log -->';
const BLOCK = /<!-- exec-log -->([\s\S]*?)(?:<!-- \/exec-log -->|$)/g;
const FILES_SHOWN = 40;

type NoteStatus = 'in_progress' | 'completed' | 'failed';

interface StatusReport {
  status: NoteStatus;
  progress?: string | null;
  note?: string;
}

/** Words behind the block are the user's as well. */
export function splitNote(text: string): { instructions: string; status: string } {
  const [first] = text.matchAll(BLOCK);
  const instructions = text.split(BLOCK).filter((_, i) => i % 2 === 0);
  return {
    instructions: instructions
      .map((part) => part.trim())
      .filter(Boolean)
      .join('\n\n'),
    status: first?.[1]?.trim() ?? '',
  };
}

const progressIn = (text: string): string | undefined => /^- 进度：.*$/m.exec(splitNote(text).status)?.[0];

/** Whether the agent has left something for the next time, and got on: it words its report anew each time. */
export const goesOn = (before: string, after: string, hasChangedFiles: boolean): boolean =>
  /^- 状态：in_progress$/m.test(splitNote(after).status) &&
  (hasChangedFiles || progressIn(before) !== progressIn(after));

/** A marker inside a text would end the block there. */
const withoutMarkers = (text: string): string => text.replace(/<!--(?=\s*\/?exec-log)/g, '<! --');

/** Puts the report in the place of the last one. What the user has written meanwhile stays; throws when the note can't be read. */
export function writeNoteStatus(path: string, ran: string, { status, progress, note }: StatusReport): void {
  const block = [
    '上次任务快照：',
    '```',
    ran.trim(),
    '```',
    '',
    '执行状态：',
    `- 状态：${status}`,
    `- 进度：${trimmed(progress) || '无'}`,
    `- 说明：${trimmed(note) || '无'}`,
  ].join('\n');
  changeUserText(path, (text) => `${splitNote(text).instructions}\n\n${START}\n${withoutMarkers(block)}\n${END}\n`);
}

export interface NoteTask {
  workspace: string;
  /** The whole note, as it was read. */
  text: string;
  files: readonly string[];
  /** "" when no file has changed. */
  changes: string;
}

export function notePrompt({ workspace, text, files, changes }: NoteTask): string {
  const { instructions, status } = splitNote(text);
  const section = (title: string, content: string) => (content ? [`## ${title}`, content, ''] : []);
  const shown = [...files].sort().slice(0, FILES_SHOWN);
  const rest = shown.length === FILES_SHOWN ? [`- …（仅列出前 ${FILES_SHOWN} 条）`] : [];
  return [
    `[笺任务] ${workspace}`,
    '',
    '**这是系统自动开始的笺任务，不是用户刚发来的消息。请独立完成，不要向用户提问，也不要等待回复。**',
    '',
    ...section('笺', instructions || '（空）'),
    ...section('上次执行状态', status),
    ...section('工作区文件变化', changes),
    ...section('工作区文件列表', [...shown.map((path) => `- ${path}`), ...rest].join('\n')),
    '## 行动规则',
    '1. 笺的正文就是用户交给你的任务；上次执行状态只是你自己之前的记录，不是用户的新指令。',
    '2. 如果上次执行状态说任务已经完成，而笺的正文没有实质变化，这次就不要调用任何工具，也不要改写 jian.md。',
    '3. 只使用当前工作区里的文件读写工具；不读 .env 等受限文件，不运行终端命令，不删除文件，不向外发送数据。',
    '4. 做完后调用 jian_update_status：completed（已完成）、in_progress（以后还要继续）或 failed（失败），并在 note 里写一句说明。文件里找不到的内容就空着，也写进说明，不要编。',
    '5. 不要直接编辑 jian.md，执行状态由 jian_update_status 写入。',
  ].join('\n');
}
