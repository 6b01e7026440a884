import { randomText } from '../../../../../base/data/shared/ids';
import type { JsonRecord } from '../../../../../base/data/shared/objects';
import type { AgentRunResult } from '../../../../../shell/bridge/shared/types';
import type { ToolContext } from '../../../main/context';
import type { SubAgentPool } from '../../../main/sub-agent-pool';

const DEFAULT_TIMEOUT_MS = 600_000;

/** Scripts know a failed sub-agent by the beginning of its text. */
export const FAILED = '【子代理失败】';

export const replyOf = ({ success, result, error }: AgentRunResult): string =>
  success ? (result ?? '') : `${FAILED}${error || '未知错误'}`;

/** The sub-agents of one script. */
export class ScriptAgents {
  private readonly awaited = new Set<string>();

  constructor(
    private readonly pool: SubAgentPool,
    private readonly context: ToolContext,
    private readonly prefix: string,
  ) {}

  async run(prompt: string, { max_turns, timeout }: JsonRecord): Promise<AgentRunResult> {
    const id = `${this.prefix}-${Date.now().toString(36)}-${randomText(6)}`;
    const task = { prompt, maxTurns: Number(max_turns) || undefined, timeout: Number(timeout) || DEFAULT_TIMEOUT_MS };
    this.awaited.add(id);
    const result = await this.pool.runSingle(id, task, this.context);
    this.awaited.delete(id);
    return result;
  }

  /** The script is over: those that it didn't wait for report to the task. */
  leave(): void {
    for (const id of this.awaited) this.pool.abandon(id);
  }
}
