import { recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { AgentHistoryMessage, AgentProcessStep } from '../../../shell/store/shared/records';
import { ownToolName } from '../../security/shared/tool-meta';
import { BEFORE } from '../../shared/messages';

const MAX_COMMANDS = 10;
const MAX_COMMAND = 200;
const MAX_FILES = 30;

type Meta = NonNullable<AgentHistoryMessage['meta']>;

/** What of a finished task's steps the next one has to know, and no reply tells: its commands, and the skill in use. */
export function leftBehind(steps: readonly AgentProcessStep[]): Meta['leftBehind'] {
  const isOf = (step: AgentProcessStep, tool: string): boolean =>
    'toolName' in step && ownToolName(step.toolName) === tool;
  const commands = steps.flatMap((step) => {
    const { command } = step.kind === 'tool_start' && isOf(step, 'bash') ? recordOf(step.args) : {};
    return typeof command === 'string' ? cutText(command, MAX_COMMAND, '…') : [];
  });
  const loaded = steps.findLast((step) => step.kind === 'tool_complete' && step.success && isOf(step, 'use_skill'));
  const data = loaded?.kind === 'tool_complete' ? loaded.data : undefined;
  // A long one is kept as a text that was cut.
  const skill = typeof data === 'string' ? data : recordOf(data).instructions;
  if (commands.length === 0 && !skill) return undefined;
  return { commands: commands.slice(-MAX_COMMANDS), ...(typeof skill === 'string' && { skill }) };
}

/** The same for a model, with the files that the task has changed; "" for nothing. */
export function leftText({ filesChanged, leftBehind = { commands: [] } }: Meta): string {
  const { commands, skill } = leftBehind;
  const files = (filesChanged?.files ?? []).map(({ path }) => path);
  const lines = [
    files.length > 0 && `改过的文件：${files.slice(0, MAX_FILES).join('、')}`,
    commands.length > 0 && `运行过的命令：\n${commands.join('\n')}`,
    skill && `加载过的技能，没做完的步骤还照它做：\n${skill}`,
  ];
  const text = lines.filter(Boolean).join('\n');
  return text && `${BEFORE}\n${text}`;
}
