/*
 * Has a chat model write or rework an execution plan and gives the reply back parsed. Both public
 * methods put the user's words into a question and pass it to `ask`, which masks it, sends it
 * through `request` and turns the reply into a plan. Errors on that way become an answer with
 * `success: false`, so a caller checks the flag instead of catching. Progress events go out
 * through the context as the work moves on.
 */
import { errorMessage } from '../../../../../base/data/shared/objects';
import { cutText } from '../../../../../base/data/shared/text';
import { modelCalled } from '../../../../../chat/models/main/model-called';
import { isLocalBaseUrl } from '../../../../../chat/models/shared/address';
import { ModelClient } from '../../../../../chat/models/shared/model-client';
import { ModelError, ModelSilence } from '../../../../../chat/models/shared/model-error';
import { DEFAULT_MODEL } from '../../../../../chat/models/shared/model-names';
import { withoutAnthropic } from '../../../../../chat/models/shared/model-request';
import type { ToolContext } from '../../../main/context';
import { type ExecutionPlan, parsePlan } from './plan';

/**
 * Limit for one request. The message for `ModelSilence` in `ask` spells out 120 seconds, so the
 * two change together.
 */
const TIMEOUT_MS = 120_000;
const MAX_TOKENS = 8192;

const GENERATE = `你是任务规划专家，把用户的复杂任务拆成一步步可以执行的计划。

严格按下面的格式输出：
\`\`\`json
{
  "task_summary": "一句话说明目标",
  "estimated_time": "预计用时，如 5分钟、30分钟",
  "complexity": "low | medium | high",
  "steps": [
    {
      "id": 1,
      "title": "步骤标题",
      "description": "具体做什么",
      "tools": ["file_read"],
      "expected_result": "怎样算做成了",
      "fallback": "做不成时换什么办法",
      "files_involved": ["路径"]
    }
  ],
  "risks": [{ "risk": "可能出什么问题", "impact": "high | medium | low", "mitigation": "怎样避免" }],
  "prerequisites": ["开始前要具备什么"]
}
\`\`\`

规则：
1. 分成 3 到 10 步：太粗会漏事，太细浪费 token。
2. 每一步都能明确检查它有没有做成。
3. 每一步写清楚涉及哪些文件的路径。
4. 风险和对策要具体。
5. 步骤按先后顺序排，有依赖的不要并行。
6. 只用现有的工具（file_read、file_write、file_edit、bash 等），不要设想不存在的能力。`;

const REFINE = `你是计划修订专家，按用户的反馈修改执行计划。输出和原计划格式相同的 JSON。

规则：
1. 用户认可的步骤保持原样，只改用户要求改的。
2. 重新编号，让步骤的 id 连续。
3. 要求增加的内容拆成新的步骤。
4. 要求删掉的步骤直接去掉，其余重新编号。`;

export type PlannerAnswer = { success: true; plan: ExecutionPlan; raw: string } | { success: false; error: string };

/** Has the task's main model write plans. */
export class PlanMode {
  constructor(
    private readonly context: Pick<ToolContext, 'apiConfig' | 'onProgress' | 'abortSignal' | 'fetch' | 'maskForModel'>,
  ) {}

  async generatePlan(userTask: string, contextInfo = ''): Promise<PlannerAnswer> {
    const { onProgress } = this.context;
    onProgress({ type: 'plan_start', message: '正在分析任务并生成执行计划...' });
    // Empty context stays an empty string, so the question then has no context heading.
    const about = contextInfo && `\n\n## 上下文信息\n${contextInfo}`;
    const answer = await this.ask(GENERATE, `请为以下任务生成执行计划：\n\n## 用户任务\n${userTask}${about}`);
    if (!answer.success) {
      onProgress({ type: 'plan_error', message: answer.error });
      return answer;
    }
    const { steps, complexity, risks } = answer.plan;
    // A model may write anything here, but only the three known words reach the event: `High`
    // finds nothing, and spreading `undefined` below adds no key.
    const level = (['low', 'medium', 'high'] as const).find((known) => known === complexity);
    const counts = { steps: steps.length, risks: Array.isArray(risks) ? risks.length : 0 };
    onProgress({ type: 'plan_generated', plan: { ...counts, ...(level && { complexity: level }) } });
    return answer;
  }

  refinePlan(plan: ExecutionPlan, feedback: string): Promise<PlannerAnswer> {
    this.context.onProgress({ type: 'plan_refine', message: '正在根据反馈优化计划...' });
    const old = JSON.stringify(plan, null, 2);
    return this.ask(REFINE, `## 原计划\n${old}\n\n## 用户反馈\n${feedback}\n\n请根据反馈修改计划。`);
  }

  private async ask(instruction: string, question: string): Promise<PlannerAnswer> {
    const { abortSignal, maskForModel } = this.context;
    try {
      // Masked inside the `try`, so a failure here is reported like one of the request. The fixed
      // instruction goes out as it is.
      const asked = await maskForModel(question);
      const raw = await this.request(instruction, asked, abortSignal);
      // Success means that a reply came, even one without a usable plan: `parsePlan` then gives a
      // plan with no steps. Callers that care must check `steps.length`.
      return { success: true, plan: parsePlan(raw), raw };
    } catch (error) {
      // Checked first, because a cancelled request can surface as different kinds of error, and
      // the answer should still say that the task was cancelled.
      if (abortSignal.aborted) return { success: false, error: '计划生成中止（任务已取消）' };
      if (error instanceof ModelSilence) return { success: false, error: '计划生成中止（120 秒未返回）' };
      // Only a `ModelError` with a status is worded as a failed API call: 500 with the body `busy`
      // gives `API 调用失败 [500]: busy`.
      const isRefusal = error instanceof ModelError && error.status !== null;
      const words = isRefusal ? `API 调用失败 [${error.status}]: ${cutText(error.body, 200)}` : errorMessage(error);
      return { success: false, error: words };
    }
  }

  private async request(system: string, user: string, signal: AbortSignal): Promise<string> {
    const { apiConfig, fetch, onProgress } = this.context;
    const { baseUrl, apiKey, model } = apiConfig;
    const client = new ModelClient({
      fetch,
      book: (endpoint, usage) => {
        // Emitted even without usage; the progress event needs the token counts and is left out
        // then.
        modelCalled.emit(endpoint, usage);
        if (!usage) return;
        const { prompt, completion, total } = usage;
        const local = isLocalBaseUrl(baseUrl);
        onProgress({ type: 'token_usage', utility: true, model: endpoint.model, local, prompt, completion, total });
      },
    });
    const messages = [
      { role: 'system', content: system },
      { role: 'user', content: user },
    ];
    const endpoint = withoutAnthropic({ baseUrl, apiKey, model: model || DEFAULT_MODEL });
    const body = { messages, temperature: 0.3, max_tokens: MAX_TOKENS };
    return (await client.answer({ endpoint, body }, { limitMs: TIMEOUT_MS, signal })).text;
  }
}
