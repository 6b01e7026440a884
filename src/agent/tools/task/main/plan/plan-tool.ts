/*
 * Offers planning to the agent as one tool whose actions are picked from a table. The state they
 * share is `context._currentPlan`: writing, refining or loading a plan sets it, and refining,
 * executing or running needs it to be there already. Executing only hands the steps back for the
 * agent to do itself, while running passes them to sub-agents. Saving takes the plan from its
 * arguments and leaves the current one alone. Missing input comes back as a failure, whereas a
 * start step behind the end throws.
 */
import { join } from 'node:path';
import type { JsonRecord } from '../../../../../base/data/shared/objects';
import { trimmed } from '../../../../../base/data/shared/text';
import { entriesOf } from '../../../../../base/files/main/folder-entries';
import type { ToolContext } from '../../../main/context';
import { failure, type ToolResult, toolClass } from '../../../main/tool';
import { type ExecutionPlan, plainText, planOf } from './plan';
import { PlanFiles } from './plan-files';
import { PlanMode, type PlannerAnswer } from './plan-mode';
import { runPlan } from './run-plan';

const MAX_ENTRIES = 50;

const DESCRIPTION = `Plan mode: write an execution plan first, then carry it out step by step once the user has confirmed it. Use it for complex tasks (about 10 steps or more), tasks that need the user's approval, and risky operations.

Actions:
- start: write a plan for a task
- refine: adjust the current plan with the user's feedback
- execute: get the plan to carry it out yourself, step by step
- run: hand the plan to the workflow engine, which runs each step through a sub-agent (without a shell), sequentially, stopping at the first failure; use current_step to resume
- list, save, load: manage saved plans`;

type Action = (args: JsonRecord, context: ToolContext) => ToolResult | Promise<ToolResult>;

/**
 * The schema's `enum` is made from these keys, so an action added here is offered at once. The
 * functions stand further down and are hoisted; as `const` arrows they would not exist yet when
 * this line runs.
 */
const ACTIONS: Record<string, Action> = { start, refine, execute, run, list, save, load };

/** The step to start from; throws for one behind the end. */
function startStep({ current_step }: JsonRecord, { steps }: ExecutionPlan): number {
  // The text "2" counts as 2; other text, 0 and a missing value give 1, -3 is raised to 1, and 2.7
  // is cut to 2.
  const step = Math.max(1, Math.floor(Number(current_step) || 1));
  if (step > steps.length) throw new Error(`计划只有 ${steps.length} 步，没有第 ${step} 步：什么都没有执行`);
  return step;
}

/** Writes, keeps and runs the task's plan. */
export const PlanTool = toolClass({
  name: 'plan',
  brief: '计划模式：用户要先看计划，或者事情有十步以上、风险大时，用 start 写计划，用户确认后再做。',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      action: { type: 'string', enum: Object.keys(ACTIONS), description: 'What to do, default start' },
      task: { type: 'string', description: 'start: the task to plan' },
      plan: { type: 'object', description: 'save: the whole plan to save' },
      feedback: { type: 'string', description: "refine: the user's remarks on the plan" },
      plan_file: { type: 'string', description: 'save, load: file name inside the plans folder' },
      current_step: { type: 'number', description: 'execute, run: the step to start from, default 1' },
    },
  },
  // The plan that has the name now comes back when the task is taken back.
  targets({ action, plan_file }, { workDir }) {
    // Trimmed as in `save`, so both mean the same file. Without a name `save` makes one up from
    // the clock, which can't be known here yet.
    const filename = trimmed(plan_file);
    return action === 'save' && filename ? [{ path: new PlanFiles(workDir).pathOf(filename), operation: 'write' }] : [];
  },
  implementation: (args, context) => ACTIONS[args.action ?? 'start']!(args, context),
});

async function start({ task }: JsonRecord, context: ToolContext): Promise<ToolResult> {
  if (!trimmed(task)) return failure('start 操作需要 task 参数');
  return keepPlan(await new PlanMode(context).generatePlan(String(task), describeFolder(context.workDir)), context);
}

/** Nothing of what can't be read. */
const shownIn = (folder: string) =>
  entriesOf(folder).filter(({ name }) => !name.startsWith('.') && name !== 'node_modules');

/** With what lies in the folder's own folders behind that: steps name the paths of files. */
function describeFolder(workDir: string): string {
  const entries = shownIn(workDir);
  const inner = entries
    .filter((entry) => entry.isDirectory())
    .flatMap(({ name }) => shownIn(join(workDir, name)).map((entry) => `${name}/${entry.name}`));
  // The folder's own entries come first, so the cut at 50 drops nested paths before them. 70 names
  // give the first 50 and ` 等 70 项`.
  const names = [...entries.map(({ name }) => name), ...inner];
  const more = names.length > MAX_ENTRIES ? ` 等 ${names.length} 项` : '';
  const content = names.length > 0 ? `\n目录内容: ${names.slice(0, MAX_ENTRIES).join(', ')}${more}` : '';
  return `工作区: ${workDir}${content}`;
}

function keepPlan(answer: PlannerAnswer, context: ToolContext): ToolResult {
  if (answer.success) context._currentPlan = answer.plan;
  // The plan lies under `plan` in this result, which is where `newestPlan` looks for it when a
  // task goes on from its messages.
  return { ...answer };
}

async function refine({ feedback }: JsonRecord, context: ToolContext): Promise<ToolResult> {
  const plan = context._currentPlan;
  if (!plan) return failure('没有当前计划。请先用 plan_start 生成计划。');
  if (!trimmed(feedback)) return failure('refine 操作需要 feedback 参数（用户对计划的修改意见）');
  const answer = await new PlanMode(context).refinePlan(plan, String(feedback));
  // An answer without a plan must not take the place of one that the user has seen.
  if (answer.success && answer.plan.steps.length === 0)
    return failure('修改后的计划读不出来，原来的计划没有变，请再试一次', { raw: answer.raw });
  return keepPlan(answer, context);
}

function execute(args: JsonRecord, context: ToolContext): ToolResult {
  const plan = context._currentPlan;
  if (!plan) return failure('没有当前计划。请先用 plan_start 生成计划。');
  const total = plan.steps.length;
  // `start` may have kept a plan without steps, since an unreadable reply gives one.
  if (total === 0) return failure('计划中没有步骤');
  const first = startStep(args, plan);
  // The events go out in one go, as nothing is carried out here. Starting at step 3 of 3 sends a
  // single event.
  for (const [i, { title, description }] of plan.steps.entries())
    if (i + 1 >= first)
      context.onProgress({
        type: 'plan_execute_step',
        step: i + 1,
        total,
        title: plainText(title),
        description: plainText(description),
      });
  // Steps before the start stay in the list as `skipped`, so the numbers and the total still fit
  // the plan.
  const steps = plan.steps.map((step, i) => {
    const { id, title, description, tools = [], expected_result, files_involved = [] } = step;
    const status = i + 1 >= first ? 'pending' : 'skipped';
    return { id, title, description, tools, expected_result, files_involved, status };
  });
  return {
    success: true,
    action: 'execute',
    plan: { task_summary: plan.task_summary, total_steps: total, start_from: first, steps },
    message: `计划已准备就绪，共 ${total} 步。请按顺序执行每个步骤，每步完成后标记状态。`,
  };
}

async function run(args: JsonRecord, context: ToolContext): Promise<ToolResult> {
  const plan = context._currentPlan;
  if (!plan) return failure('没有当前计划。请先用 plan 的 start 生成计划。');
  if (plan.steps.length === 0) return failure('计划中没有步骤');
  // `startStep` is evaluated before `runPlan` is called, so a step behind the end throws before a
  // sub-agent starts.
  return { ...(await runPlan(plan, startStep(args, plan), context)) };
}

function list(_args: JsonRecord, { workDir }: ToolContext): ToolResult {
  const plans = new PlanFiles(workDir).list();
  return plans.length > 0
    ? { success: true, plans, count: plans.length }
    : { success: true, plans, message: '暂无已保存的计划' };
}

function save({ plan, plan_file }: JsonRecord, { workDir }: ToolContext): ToolResult {
  if (!plan) return failure('save 操作需要 plan 参数');
  // `planOf` serves as a check alone; what goes to `savePlan` is the value as given. `{ steps:
  // '读、改' }` has no array, counts as zero steps and is refused.
  if (!planOf(plan)?.steps.length) return failure('没有保存：计划中没有步骤，steps 要是一个数组');
  const filename = trimmed(plan_file) || `plan-${Date.now()}.json`;
  const saved_to = new PlanFiles(workDir).savePlan(plan as object, filename);
  return { success: true, saved_to, filename, message: `计划已保存: ${filename}` };
}

function load({ plan_file }: JsonRecord, context: ToolContext): ToolResult {
  const filename = trimmed(plan_file);
  if (!filename) return failure('load 操作需要 plan_file 参数');
  const plan = new PlanFiles(context.workDir).loadPlan(filename);
  // Set after `loadPlan` has returned: a file that can't be loaded throws first, and the current
  // plan stays.
  context._currentPlan = plan;
  return { success: true, plan, message: `已加载计划: ${filename}` };
}
