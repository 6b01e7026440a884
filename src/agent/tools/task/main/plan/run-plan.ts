/*
 * Runs a plan's steps one after another, each as a sub-agent, and stops at the first that fails.
 * What a step replies goes into `found`, and from there into the prompts of the steps after it.
 * `found` hangs on the context under the plan object, so a later run that begins in the middle
 * still has the results of the steps before. The records of one run are gathered in `completed`,
 * from which the answer is made.
 */
import { errorMessage } from '../../../../../base/data/shared/objects';
import { cutText, withoutMiddle } from '../../../../../base/data/shared/text';
import { orAbort } from '../../../../../base/process/main/or-abort';
import type { ToolContext } from '../../../main/context';
import { replyOf, runScriptAgent } from '../workflow/script-agents';
import { type ExecutionPlan, plainText, stepPrompt, summaryOf } from './plan';

const STEP_MS = 600_000; // on average
const MAX_STEPS = 20; // of one run
const MAX_FOUND = 16_000; // characters of all that earlier steps have found, as the next one reads it

type StepRecord = { step: string; title: string } & ({ result: string } | { failed: true; error: string });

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

/** Runs a plan's steps in their order, each by a sub-agent, until one fails. `first` counts from 1. */
export async function runPlan(plan: ExecutionPlan, first: number, context: ToolContext): Promise<PlanRunResult> {
  const { subAgentPool, onProgress, abortSignal, clock } = context;
  if (!subAgentPool)
    return { success: false, error: '子 Agent 系统未初始化，无法按计划编排执行。请重启Lorwen后重试。' };

  const total = plan.steps.length;
  // One budget for the whole run: steps 3 to 5 of 5 share 3 × 600,000 ms, half an hour.
  const limit = STEP_MS * (total - first + 1);
  const timeUp = new AbortController();
  // The abort comes before `stopAll`, as a combined signal keeps the reason of whichever source
  // aborts first: here the words about the time limit.
  const disarm = clock.after(limit, () => {
    timeUp.abort(new Error(`计划执行超时（${limit / 1000} 秒）`));
    subAgentPool.stopAll();
  });
  const signal = AbortSignal.any([abortSignal, subAgentPool.stopSignal, timeUp.signal]);
  // The key is the plan object itself, so an equal plan in a new object starts without results.
  context._planResults ??= new WeakMap();
  const found = context._planResults.get(plan) ?? new Map<number, string>();
  context._planResults.set(plan, found);

  const completed: StepRecord[] = [];
  const runStep = async (number: number): Promise<{ result: string } | { failed: true; error: string }> => {
    // The loop's catch turns this into a failed record. Of 25 steps from the first, 20 run and
    // step 21 is named as the one to go on from.
    if (completed.length === MAX_STEPS) throw new Error(`一次最多执行 ${MAX_STEPS} 步`);
    const step = plan.steps[number - 1]!;
    const title = plainText(step.title);
    const asked = stepPrompt(step, plan, number, total);
    onProgress({ type: 'workflow_log', message: `步骤 ${number}/${total}：${title}` });
    onProgress({ type: 'plan_run_step', label: title || `步骤${number}`, prompt: cutText(asked, 100) });
    // A repeated run may find results of later steps from the time before; a step must not read
    // those.
    const earlier = [...found].filter(([known]) => known < number);
    // The earlier steps share the space equally: four get 4000 characters each. With none, the
    // callback doesn't run, so nothing is divided by zero.
    const before = earlier.map(
      ([known, text]) => `【第 ${known} 步的结果】\n${withoutMiddle(text, MAX_FOUND / earlier.length)}`,
    );
    const prompt = [asked, ...before].join('\n\n');
    const outcome = await orAbort(runScriptAgent(subAgentPool, context, 'plan', prompt, {}), signal);
    const reply = replyOf(outcome);
    if (!outcome.success) return { failed: true, error: reply };
    if (reply) found.set(number, reply);
    return { result: reply };
  };

  onProgress({ type: 'workflow_phase', title: `执行计划：${summaryOf(plan)}` });
  for (let number = first; number <= total; number++) {
    const outcome = await runStep(number).catch((error) => ({ failed: true as const, error: errorMessage(error) }));
    completed.push({ step: String(number), title: plainText(plan.steps[number - 1]!.title), ...outcome });
    if ('failed' in outcome) break;
  }
  // Reached after a failed step too, since the loop catches it. A timer left armed would later
  // stop whatever the pool runs by then.
  disarm();
  return outcomeOf(completed);
}

/**
 * `success` says only that the run took place; a failed step shows in `aborted` and `failed_step`.
 * The loop ends at a failure, so the failed record is the last and `agents - 1` steps are done.
 */
function outcomeOf(completed: StepRecord[]): PlanRunResult {
  const agents = completed.length;
  const failed = completed.find((record) => 'failed' in record);
  const message = failed
    ? `计划执行中止：完成 ${agents - 1} 步，第 ${failed.step} 步（${failed.title}）失败，后续步骤未执行。可修复后用 current_step 从失败步续跑。`
    : `计划执行完成：共 ${agents} 步全部执行。`;
  return { success: true, aborted: Boolean(failed), failed_step: failed?.step ?? null, agents, message, completed };
}
