/*
 * Runs the steps of a plan in order through the workflow engine, each by its own sub-agent. A
 * short fixed script receives the steps as `args` and decides only whether to go on, while the
 * `runAgent` callback starts the agents and keeps what they report. `completed` links the two: its
 * length tells which step is at work, so steps must not overlap. Replies are also kept on the
 * context, so a later run can resume with what was found before.
 */
import type { JsonRecord } from '../../../../../base/data/shared/objects';
import { withoutMiddle } from '../../../../../base/data/shared/text';
import type { AgentProgressEvent } from '../../../../../shell/bridge/shared/types';
import type { ToolContext } from '../../../main/context';
import type { SubAgentPool } from '../../../main/sub-agent-pool';
import { FAILED, replyOf, runScriptAgent } from '../workflow/script-agents';
import { executeWorkflow } from '../workflow/workflow-engine';
import { type ExecutionPlan, type PlanStep, plainText, stepPrompt, summaryOf } from './plan';

/**
 * Times the number of remaining steps, this is one limit for the whole run: 3 steps share
 * 1,800,000 ms, so a quick step leaves time for a slow one.
 */
const STEP_MS = 600_000; // on average
const MAX_FOUND = 16_000; // characters of all that earlier steps have found, as the next one reads it

interface PlanRunOptions {
  plan: ExecutionPlan;
  subAgentPool: SubAgentPool | undefined;
  context: ToolContext;
  onProgress?(event: AgentProgressEvent): void;
  /** Counted from 1. */
  startFrom?: number;
}

type StepRecord = { step: string; title: string } & ({ result: string } | { failed: true; error: string });

/**
 * `success` says that the run took place. One that stopped at a failed step has it too, with
 * `aborted` set.
 */
type PlanRunResult =
  | { success: false; error: string }
  | {
      success: true;
      aborted: boolean;
      failed_step: string | null;
      agents: number;
      message: string;
      /** Last, where a long result may be cut. */
      completed: StepRecord[];
    };

const hasFailed = (record: StepRecord): boolean => 'failed' in record;

/** Each step as one sub-agent, until one fails. What a plan says comes in `args`: scripts are short. */
const SCRIPT = `phase(args.title);
for (const step of args.steps) {
  log(step.log);
  if ((await agent(step.prompt, { label: step.label })).startsWith('${FAILED}')) {
    log('步骤失败，中止后续步骤');
    return;
  }
}`;

function scriptArgs(plan: ExecutionPlan, startFrom: number): JsonRecord {
  const total = plan.steps.length;
  const steps = remaining(plan, startFrom).map(({ step, number }) => ({
    log: `步骤 ${number}/${total}：${plainText(step.title)}`,
    prompt: stepPrompt(step, plan, number, total),
    label: plainText(step.title) || `步骤${number}`,
  }));
  return { title: `执行计划：${summaryOf(plan)}`, steps };
}

function remaining({ steps }: ExecutionPlan, startFrom: number): { step: PlanStep; number: number }[] {
  // Numbered before the filter, so steps keep their place in the whole plan: starting from 2 of 3
  // gives 2 and 3.
  return steps.map((step, i) => ({ step, number: i + 1 })).filter(({ number }) => number >= startFrom);
}

/** Runs a plan's steps in their order. What came of each is kept here: the script only says what comes next. */
export async function runPlanViaWorkflow(options: PlanRunOptions): Promise<PlanRunResult> {
  const { plan, subAgentPool, context, onProgress, startFrom = 1 } = options;
  if (plan.steps.length === 0) return { success: false, error: '计划中没有步骤，无法执行' };
  if (!subAgentPool)
    return { success: false, error: '子 Agent 系统未初始化，无法按计划编排执行。请重启Lorwen后重试。' };

  const steps = remaining(plan, startFrom);
  const completed: StepRecord[] = [];
  const record = (outcome: { result: string } | { failed: true; error: string }): void => {
    // The count of records is the index of the step at work. That holds because the script awaits
    // each agent before it asks for the next.
    const { step, number } = steps[completed.length]!;
    completed.push({ step: String(number), title: plainText(step.title), ...outcome });
  };
  // Keyed by the plan object itself: resuming the same plan finds its earlier replies, while a
  // refined plan is a new object and starts with none.
  context._planResults ??= new WeakMap();
  const found = context._planResults.get(plan) ?? new Map<number, string>();
  context._planResults.set(plan, found);
  let isOver = false;
  const runAgent = async (prompt: string, given: JsonRecord): Promise<string> => {
    const { number } = steps[completed.length]!;
    // A repeated step isn't shown its own old reply or those of later steps. The earlier ones
    // share 16,000 characters evenly, so 4 of them get 4,000 each.
    const earlier = [...found].filter(([step]) => step < number);
    const before = earlier.map(
      ([step, text]) => `【第 ${step} 步的结果】\n${withoutMiddle(text, MAX_FOUND / earlier.length)}`,
    );
    const result = await runScriptAgent(subAgentPool, context, 'plan', [prompt, ...before].join('\n\n'), given);
    const reply = replyOf(result);
    if (result.success && reply) found.set(number, reply);
    // A sub-agent may still return after the run is over. Its reply stays in `found`, but a late
    // record would change an outcome that is already settled.
    if (!isOver) record(result.success ? { result: reply } : { failed: true, error: reply });
    // The script gets just a marker. If it got the reply itself, a good one that happens to begin
    // with `FAILED` would stop the run.
    return result.success ? '' : FAILED;
  };
  const end = await executeWorkflow({
    script: SCRIPT,
    args: scriptArgs(plan, startFrom),
    name: 'plan-execute',
    runAgent,
    clock: context.clock,
    scriptTimeout: STEP_MS * Math.max(1, steps.length),
    signal: AbortSignal.any([context.abortSignal, subAgentPool.stopSignal]),
    onProgress: (event) => onProgress?.(event.type === 'workflow_agent' ? { ...event, type: 'plan_run_step' } : event),
    onCancel() {
      // Set before the agents are stopped, so that what they return then isn't recorded in place
      // of the engine's own error.
      isOver = true;
      subAgentPool.stopAll();
    },
  });
  isOver = true;
  // The engine ended early, as when time runs out, and no step has failed yet. The step that was
  // due takes the engine's error; the length check keeps `record` inside the list.
  const isCutOff = !end.success && completed.length < steps.length && !completed.some(hasFailed);
  if (isCutOff) record({ failed: true, error: end.error });
  return outcomeOf(completed, end.agents ?? 0);
}

function outcomeOf(completed: StepRecord[], agents: number): PlanRunResult {
  const failed = completed.find(hasFailed);
  const message = failed
    ? `计划执行中止：完成 ${completed.length - 1} 步，第 ${failed.step} 步（${failed.title}）失败，后续步骤未执行。可修复后用 current_step 从失败步续跑。`
    : `计划执行完成：共 ${completed.length} 步全部执行。`;
  return { success: true, aborted: Boolean(failed), failed_step: failed?.step ?? null, agents, message, completed };
}
