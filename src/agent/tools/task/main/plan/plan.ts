import { isRecord, type JsonRecord, parseJson, recordsOf } from '../../../../../base/data/shared/objects';
import { jsonIn } from '../../../../../chat/models/shared/json-reply';

/** What a planner is asked for. Models leave fields out and fill them with other things: only `steps` can be relied on. */
export interface ExecutionPlan {
  task_summary?: unknown;
  estimated_time?: unknown; // such as "5分钟"
  complexity?: unknown; // low, medium or high
  steps: PlanStep[];
  risks?: unknown;
  prerequisites?: unknown;
  /** The reply was no plan. */
  raw_text?: string;
  parse_error?: true;
}

export interface PlanStep {
  id?: number; // counted from 1
  title?: unknown;
  description?: unknown;
  tools?: unknown;
  expected_result?: unknown;
  /** What to do instead when it fails. */
  fallback?: unknown;
  files_involved?: unknown;
}

/** A value as a plan, null for what is none. Its steps are numbered as `current_step` counts them; some are no more than a title. */
export function planOf(value: unknown): ExecutionPlan | null {
  if (!isRecord(value)) return null;
  if (isRecord(value.plan) && !value.steps) return planOf(value.plan);
  const steps = Array.isArray(value.steps) ? value.steps : [];
  const records = recordsOf<PlanStep>(steps.map((step) => (typeof step === 'string' ? { title: step } : step)));
  return { ...value, steps: records.map((step, i) => ({ ...step, id: i + 1 })) };
}

/** Finds the plan in a planner's reply. */
export function parsePlan(text: string): ExecutionPlan {
  const unreadable = {
    task_summary: '（计划解析失败，请查看 raw 字段）',
    steps: [],
    raw_text: text,
    parse_error: true as const,
  };
  return planOf(jsonIn(text, '{}')) ?? unreadable;
}

export const plainText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

const listOf = (value: unknown): string =>
  Array.isArray(value) ? value.map(plainText).filter(Boolean).join('、') : '';

export const summaryOf = ({ task_summary }: ExecutionPlan): string => plainText(task_summary) || '未命名计划';

/** What the sub-agent of one step is told. `number` counts from 1. */
export function stepPrompt(step: PlanStep, plan: ExecutionPlan, number: number, total: number): string {
  const optional = [
    ['步骤说明', plainText(step.description)],
    ['预期产出', plainText(step.expected_result)],
    ['建议工具', listOf(step.tools)],
    ['涉及文件', listOf(step.files_involved)],
  ];
  return [
    `你在执行计划「${summaryOf(plan)}」的第 ${number}/${total} 步。`,
    `步骤标题：${plainText(step.title) || '（无标题）'}`,
    ...optional.filter(([, text]) => text).map(([name, text]) => `${name}：${text}`),
    '请完成这一步的全部工作，并在最终回复中报告：做了什么、结果如何、有无未决问题。',
  ].join('\n');
}

interface ListedMessage {
  role: string;
  content?: unknown;
  tool_calls?: { id: string; function: { name: string } }[];
  tool_call_id?: string;
}

/** The current plan of a task that goes on: the newest one in its messages. */
export function newestPlan(messages: readonly unknown[]): ExecutionPlan | null {
  const listed = messages as readonly ListedMessage[];
  const calls = listed.flatMap(({ tool_calls = [] }) => tool_calls).filter((call) => call.function.name === 'plan');
  const ids = new Set(calls.map(({ id }) => id));
  const planIn = ({ role, content, tool_call_id = '' }: ListedMessage): ExecutionPlan | null => {
    if (role !== 'tool' || !ids.has(tool_call_id)) return null;
    const result = parseJson(String(content)) as JsonRecord | null;
    // What `execute` gives is a shorter form of the same plan.
    return result?.success && result.action !== 'execute' ? planOf(result.plan) : null;
  };
  return listed.map(planIn).findLast((plan) => plan !== null) ?? null;
}
