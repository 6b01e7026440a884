/*
 * Carries out a scheduled job of the agent and turns what came of it into an Outcome. A missing
 * model or an unusable folder is thrown before the run starts; a run that ends badly is returned
 * as failed. The notify wrapper records each notice while passing it on, and these records later
 * decide whether the run counts as done, whether a notice is still owed and what the detail
 * contains.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { MainContext } from '../../../shell/start/main/context';
import type { CronJob } from '../../../shell/store/shared/records';
import { wordsOf } from '../../../shell/ui/shared/emphasis';
import { mainModel } from '../../main/main-model';
import { folderError, folderOf } from './job-folder';
import { readJobMemory } from './job-memory';
import { JobMemoryAppendTool } from './job-memory-append-tool';
import type { Outcome } from './scheduler';
import { type Notify, runUnwatched } from './unwatched-run';

/**
 * Also read after the run: reaching it with at least one notice sent counts as success.
 */
const MAX_TURNS = 10;
const MAX_SUMMARY = 200; // characters

export type AgentJob = Extract<CronJob, { executor: 'agent_run' }>;

/**
 * Its last paragraph works together with memoryOf, which puts the lines noted by earlier runs
 * right behind these rules.
 */
const RULES = `【后台定时任务】你是Lorwen，正在做用户预先安排好的一件事。
- 做完以后用 notify 告诉用户，一两句话就好。完整的内容（故事、清单、分析）写在最后的回复里，这次不用缩成一两句，用户点开通知就能读到。
- 不能修改文件、运行命令，也不能上网搜索或打开网页。
- 可以读取客户端里的数据来分析；替用户规划的待办可以用 write_app_data 放进任务清单，只能新增和调整，不能删除，也别滥用。清单里已经有的事，改那一条，不要再加一条。

最后调用一次 job_memory_append，用一行话记下这次产出的关键内容（比如推荐的单词、电影名、故事主题、复习要点）。下次执行时你会看到它，就不会重复。`;

/** Lets the agent do what the user has asked it to do at this time. What its notices say stands in the record, too. */
export async function runAgentJob(context: MainContext, job: AgentJob, notify: Notify): Promise<Outcome> {
  const apiConfig = mainModel(context.store);
  if (!apiConfig) throw new Error('AI 配置不完整，无法执行后台任务');
  const noFolder = folderError(job);
  if (noFolder) throw new Error(noFolder);
  const told: { title: string; text: string }[] = [];
  const { success, result, error, summary, turns } = await runUnwatched(context, {
    apiConfig,
    tools: [new JobMemoryAppendTool(job.id)],
    maxTurns: MAX_TURNS,
    workDir: folderOf(job),
    systemPrompt: RULES + memoryOf(context, job.id),
    prompt: job.payload.prompt,
    // The user is shown body, while the record keeps whole, which is the longer text where the two
    // differ. Without a third argument they are the same.
    notify(title, body, whole = body) {
      told.push({ title, text: whole ?? '' });
      notify(title, body);
    },
  });
  // Puts the notices that the answer doesn't repeat in front of it, each as title and text. One
  // without text is looked for by its title, and empty parts leave no blank paragraphs.
  const withTold = (answer: string): string => {
    const missing = told.filter(({ title, text }) => !answer.includes(text || title));
    return [...missing.flatMap(({ title, text }) => [title, text]), answer].filter(Boolean).join('\n\n');
  };
  // Whose last turn was for the notice has done what the user wanted, without a turn left to say so.
  if (success || (turns >= MAX_TURNS && told.length > 0)) {
    // Without success this branch needs a recorded notice, so the last one exists; its title
    // serves if it has no text.
    const answer = success ? (result ?? '') : told.at(-1)!.text || told.at(-1)!.title;
    // Nobody else would say that it is there.
    if (told.length === 0 && answer) notify(job.name, wordsOf(cutText(answer, MAX_SUMMARY, '…')));
    // An empty answer stays empty here, and the result then ends without a colon.
    const short = answer && `：${wordsOf(cutText(answer, MAX_SUMMARY))}`;
    return { status: 'success', result: `后台任务完成${short}`, detail: withTold(answer) };
  }
  // Empty strings are passed over as well, so the first of them that says something is the reason.
  const reason = `任务结束：${result || error || summary || '未知状态'}`;
  return { status: 'failed', result: reason, detail: withTold(reason) };
}

function memoryOf({ userData, log }: MainContext, jobId: string): string {
  try {
    const memory = readJobMemory(userData, jobId);
    if (!memory) return '';
    return `\n\n## 本任务历史执行记录（用于避免重复）\n${memory}\n（以上是这个任务前几次执行的内容摘要，这次不要重复其中任何一项。）`;
  } catch (error) {
    // An unreadable memory doesn't stop the job; the run only lacks the list of what to avoid and
    // may repeat something.
    log.warn('[cron-manager] 读取任务记忆失败（按首次执行处理）:', errorMessage(error));
    return '';
  }
}
