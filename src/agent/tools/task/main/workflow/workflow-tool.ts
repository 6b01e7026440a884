/*
 * Offers the workflow engine to the model as a tool. `check` looks for syntax errors beforehand
 * and throws; `implementation` passes the script to `executeWorkflow` with a `runAgent` that uses
 * the sub-agent pool of the context. Each reply goes back to the script and is also noted in
 * `replies`, which is added to the result when the script itself doesn't pass on what was found.
 */
import { cutText, trimmed, withoutMiddle } from '../../../../../base/data/shared/text';
import { readBeside } from '../../../main/read-beside';
import { limitIn } from '../../../main/time-limit';
import { failure, toolClass } from '../../../main/tool';
import { replyOf, runScriptAgent } from './script-agents';
import { executeWorkflow } from './workflow-engine';

const DESCRIPTION = `Execute a deterministic orchestration script that coordinates sub-agents in a sandbox.

Primitives: agent(prompt) starts one sub-agent and returns its text; parallel([fn, ...]) runs several at once and waits for all; pipeline(items, ...stages) passes each item through a sequence of stages; log(msg) and phase(title) report progress. Ordinary branching and loops may be used. The return value becomes the result.

Use it for fan-out research, cross-verification, staged aggregation and retry loops. Scripts cannot reach files or the network directly: hand such work to sub-agents.`;

const MAX_PROMPT = 80; // characters
/**
 * Characters kept of each reply in `replies`; the script itself gets the reply uncut.
 */
const MAX_REPLY = 8000;

/** Runs a script of the model's that hands work to sub-agents. */
export const WorkflowTool = toolClass({
  name: 'run_workflow',
  brief:
    '用一段脚本指挥许多子代理，只用于大范围调研、交叉验证。脚本里有 agent(prompt)、parallel([fn])、pipeline(items, ...stages)，可以直接写 await 和 return。',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      script: {
        type: 'string',
        description:
          'The script. agent(prompt, {label?}) -> text, parallel([fn, ...]) -> array, pipeline(items, ...stages) -> array, log(msg), phase(title), args. Top-level await and return are allowed; there is no module loading, process, file or network access.',
      },
      name: { type: 'string', description: 'Labels the script in error positions, default "workflow"' },
      args: { type: 'object', description: 'Visible to the script as args, e.g. {"files": ["a.md", "b.md"]}' },
      timeout: { type: 'number', description: 'Time limit of the whole script in ms, default 600000 (10 minutes)' },
    },
    required: ['script'],
  },
  async check({ script, name }, { abortSignal }) {
    if (!trimmed(script)) throw new Error('script 不能为空');
    // The same fallback name as the engine's default, so a script without a name is called alike
    // in the check and in the run.
    const source = { source: script, name: trimmed(name) || 'workflow' };
    const fault = await readBeside<string | null>('workflow-fault', source, { abortSignal });
    if (fault) throw new Error(`workflow 脚本语法错误: ${fault}`);
  },
  async implementation({ script, name, args, timeout }, context) {
    const { subAgentPool, onProgress, abortSignal, clock } = context;
    // Returns a failure where `check` throws, so an empty script ends the same way even if `check`
    // hasn't run.
    if (!trimmed(script)) return failure('script 不能为空');
    if (!subAgentPool) return failure('子 Agent 系统未初始化。请重启Lorwen以启用 workflow 编排能力。');
    const scriptTimeout = limitIn(timeout);
    // Kept out here because a failed result of the engine holds only an error and a count, not
    // what the sub-agents said.
    const replies: { prompt: string; reply: string }[] = [];
    // Name, args and time limit are put in only if they have a value: the engine spreads these
    // options over its defaults, and an undefined key would displace one. Without a usable
    // `timeout`, the 600,000 ms stay.
    const result = await executeWorkflow({
      script: String(script),
      onProgress,
      clock,
      ...(trimmed(name) && { name: trimmed(name) }),
      ...(args ? { args } : {}),
      ...(scriptTimeout && { scriptTimeout }),
      async runAgent(prompt, options) {
        const reply = replyOf(await runScriptAgent(subAgentPool, context, 'wf', prompt, options));
        // Noted when an agent finishes, so the order is that of the answers, not of the calls. An
        // agent that throws leaves no entry; the engine sends its error to the script.
        replies.push({ prompt: cutText(prompt, MAX_PROMPT), reply: withoutMiddle(reply, MAX_REPLY) });
        return reply;
      },
      // The engine calls this when the script fails or runs out of time, but not once `signal` has
      // fired.
      onCancel: () => subAgentPool.stopAll(),
      signal: AbortSignal.any([abortSignal, subAgentPool.stopSignal]),
    });
    // Else what was found would be lost with the script.
    const isHeard = result.success && result.result !== null && result.isWhole !== false;
    // `isWhole` has served its purpose and is blanked. A script that returns "都派出去了" without
    // awaiting its agent succeeds with `isWhole` false, so `replies` is added; one that returns
    // the agent's text gets none.
    return { ...result, isWhole: undefined, ...(replies.length > 0 && !isHeard && { replies }) };
  },
});
