/*
 * Lets a model hand work to sub-agents: one task, several at once, or a chain. `faultIn` and the
 * modes with several tasks read the arguments through the same `tasksOf`, which gives either
 * finished tasks or the reason for a refusal. The function for the mode then calls the pool and
 * shapes its outcome for the model. Parallel and pipeline results are cut on the way, while a
 * single result goes back whole.
 */
import type { JsonRecord } from '../../../../base/data/shared/objects';
import { cutText, trimmed, withoutMiddle } from '../../../../base/data/shared/text';
import type { AgentRunResult } from '../../../../shell/bridge/shared/types';
import { structureOf } from '../../main/arguments';
import type { ToolContext } from '../../main/context';
import type { SubAgentPool, SubAgentTask } from '../../main/sub-agent-pool';
import { limitIn } from '../../main/time-limit';
import { failure, type ToolResult, toolClass } from '../../main/tool';
import { promptOf } from '../../shared/sub-task';

/**
 * The schema and the messages in `tasksOf` spell out the 5, so they have to change along with it.
 */
const MAX_TASKS = 5;
const MAX_RESULT = 8000; // characters

const DESCRIPTION = `Spawn sub-agents for sub-tasks. Modes:
- parallel: several independent tasks at once
- pipeline: a sequential chain in which the output of one step feeds the next
- single: one sub-task, also asynchronous

Recommended for complex multi-step work whose sub-tasks are independent or form a chain. A sub-agent sees nothing but its prompt, so say everything there. It can read, write and search files, search the web and run tests, but has no shell, browser, deletion or MCP tools.`;

/** Hands sub-tasks to sub-agents. */
export const SubAgentTool = toolClass({
  name: 'run_subagent',
  brief:
    '把互不相干的子任务交给子代理同时做，tasks 写 [{prompt}]。它只看得到 prompt，要把话说全；它没有命令行、浏览器，也不能删除。',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      mode: {
        type: 'string',
        enum: ['parallel', 'pipeline', 'single'],
        default: 'single',
        description: 'The execution mode, default single',
      },
      tasks: {
        items: { type: 'object', properties: { prompt: { type: 'string' } }, required: ['prompt'] },
        description: 'parallel, pipeline: the sub-tasks in order, [{ "prompt": "..." }], at most 5',
      },
      prompt: { type: 'string', description: 'single: the sub-task' },
      wait: { type: 'boolean', description: 'Wait for completion, default true' },
      max_turns: { type: 'number', description: "Turn limit of each sub-agent, default the parent agent's limit" },
      timeout: { type: 'number', description: 'Time limit of each sub-agent in ms, default 1800000 (30 minutes)' },
    },
  },
  // The casts in `parallel` and `pipeline` rest on this check: once it gives null, `tasksOf` gives
  // an array for the same arguments.
  faultIn(args) {
    if ((args.mode ?? 'single') === 'single') return trimmed(args.prompt) ? null : 'single 模式需要 prompt 参数';
    const tasks = tasksOf(args);
    return typeof tasks === 'string' ? tasks : null;
  },
  implementation: (args, context) => {
    const { subAgentPool } = context;
    if (!subAgentPool) return failure('子 Agent 系统未初始化。请重启Lorwen以启用并行能力。');
    // The names of the three functions are the values of `mode`, so renaming one breaks the
    // lookup.
    return { single, parallel, pipeline }[args.mode ?? 'single'](args, subAgentPool, context);
  },
});

/**
 * `max_turns` may be a text: "12" gives 12. Zero and what isn't a number become undefined, which
 * leaves the turn limit to the pool.
 */
const taskOf = (prompt: unknown, { max_turns, timeout }: JsonRecord): SubAgentTask => ({
  prompt: trimmed(prompt),
  maxTurns: Number(max_turns) || undefined,
  timeout: limitIn(timeout),
});

async function single(args: JsonRecord, pool: SubAgentPool, context: ToolContext): Promise<ToolResult> {
  const task = taskOf(args.prompt, args);
  // Doesn't wait for the work: the answer holds only the id, not a result.
  if (args.wait === false) {
    const agentId = pool.startAgent(`async-${Date.now()}`, task, context);
    return { success: true, async: true, agentId, message: `子 Agent 已启动（异步），ID: ${agentId}` };
  }
  const { success, result, error, turns, elapsedTime } = await pool.runSingle(`single-${Date.now()}`, task, context);
  // A failed task has its error in `result` as well, so a reader of that field alone still learns
  // the reason.
  return {
    success,
    mode: 'single',
    result: result || error,
    turns,
    elapsed_ms: elapsedTime,
    message: success ? '子任务完成' : `子任务失败: ${error}`,
  };
}

async function parallel(args: JsonRecord, pool: SubAgentPool, context: ToolContext): Promise<ToolResult> {
  const tasks = tasksOf(args) as SubAgentTask[];
  if (args.wait === false) {
    // One time for the whole batch; the index keeps the ids apart, as in `parallel-<now>-0` and
    // `parallel-<now>-1`.
    const now = Date.now();
    const agentIds = tasks.map((task, i) => pool.startAgent(`parallel-${now}-${i}`, task, context));
    return { success: true, async: true, agentIds, message: `${tasks.length} 个子 Agent 已并行启动（异步）` };
  }
  // Pairs results with tasks by position, so it needs the pool to answer in the order of the
  // tasks.
  const results = (await pool.runParallel(tasks, context)).map((result, i) => entryOf(result, tasks[i]!, i));
  const total = results.length;
  const success = results.filter((entry) => entry.success).length;
  // A single failure makes the whole call unsuccessful, but the other results are still there:
  // five tasks with one failure give `success: false` and a summary of 5, 4 and 1.
  const failed = total - success;
  return {
    success: failed === 0,
    mode: 'parallel',
    results,
    summary: { total, success, failed },
    message: `并行执行完成: ${success} 成功, ${failed} 失败`,
  };
}

/**
 * `wait` isn't read here, so a chain is waited for in any case.
 */
async function pipeline(args: JsonRecord, pool: SubAgentPool, context: ToolContext): Promise<ToolResult> {
  const tasks = tasksOf(args) as SubAgentTask[];
  // A null `result` marks a chain without a final output. Only then is `found` passed on, with the
  // number of its step, so that the model can continue from there.
  const { success, result, errors, found } = await pool.runPipeline(tasks, context);
  const steps = tasks.length;
  return {
    success,
    mode: 'pipeline',
    result: shorten(result ?? ''),
    // What came before a last step that failed needn't be done again.
    ...(result === null && found && { found: { ...found, result: shorten(found.result) } }),
    steps,
    message: success ? `管道执行完成（${steps} 步）` : `管道执行失败：${shorten(errors.join('；'))}`,
  };
}

/** The tasks, or why nothing starts. */
function tasksOf(args: JsonRecord): SubAgentTask[] | string {
  const { mode } = args;
  const tasks = structureOf(args.tasks);
  if (!Array.isArray(tasks) || tasks.length === 0) return `${mode} 模式需要 tasks 数组`;
  // The limit is checked before the prompts are read, so a list of six is refused for its length
  // even if some of its tasks are empty.
  const limit = mode === 'parallel' ? '单次最多并行 5 个子任务' : '单次最多 5 个管道步骤';
  if (tasks.length > MAX_TASKS) return `${limit}（当前 ${tasks.length} 个）。请分批执行。`;
  // `promptOf` puts what else a task holds, such as `context` or `files`, into its text.
  // `max_turns` and `timeout` come from the call and apply to each task alike.
  const given = tasks.map((task) => taskOf(promptOf(task), args));
  // One empty prompt refuses the whole list, so no part of it runs. Of "a" and " ", the second is
  // trimmed to nothing: index 1, reported as task 2.
  const empty = given.findIndex(({ prompt }) => !prompt);
  return empty < 0 ? given : `第 ${empty + 1} 个子任务没有 prompt，请写清楚每个子任务要做什么`;
}

/**
 * An empty text counts as none: the error comes next, then fixed words, so an entry is never
 * blank. The prompt is cut to 80 characters, as the model wrote it and needs it only to recognise
 * the task.
 */
function entryOf({ success, result, error, turns }: AgentRunResult, { prompt }: SubAgentTask, task_index: number) {
  const text = shorten(result || error || '无结果');
  return { task_index, prompt: cutText(prompt, 80), success, result: text, turns: turns ?? 0 };
}

/** Five long reports would flood the context. */
const shorten = (text: string): string => withoutMiddle(text, MAX_RESULT);
