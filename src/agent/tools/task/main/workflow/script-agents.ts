import { randomText } from '../../../../../base/data/shared/ids';
import type { JsonRecord } from '../../../../../base/data/shared/objects';
import type { AgentRunResult } from '../../../../../shell/bridge/shared/types';
import { namedArguments } from '../../../main/argument-names';
import type { ToolContext } from '../../../main/context';
import type { SubAgentPool } from '../../../main/sub-agent-pool';
import { limitIn } from '../../../main/time-limit';
import { promptOf } from '../../../shared/sub-task';

const DEFAULT_TIMEOUT_MS = 600_000;

/** Scripts know a failed sub-agent by the beginning of its text. */
const FAILED = '【子代理失败】';

export const replyOf = ({ success, result, error }: AgentRunResult): string =>
  success ? (result ?? '') : `${FAILED}${error || '未知错误'}`;

const OPTIONS = { properties: { label: {}, max_turns: {}, timeout: {} } };

/** Runs one sub-agent of a script; `prefix` begins its id. What else the script gives along is part of what it is told. */
export function runScriptAgent(
  pool: SubAgentPool,
  context: ToolContext,
  prefix: string,
  prompt: string,
  options: JsonRecord,
): Promise<AgentRunResult> {
  const { label: _, max_turns, timeout, ...more } = namedArguments(OPTIONS, options);
  const id = `${prefix}-${Date.now().toString(36)}-${randomText(6)}`;
  const limits = { maxTurns: Number(max_turns) || undefined, timeout: limitIn(timeout) ?? DEFAULT_TIMEOUT_MS };
  return pool.runSingle(id, { prompt: String(promptOf({ prompt, ...more })), ...limits }, context);
}
