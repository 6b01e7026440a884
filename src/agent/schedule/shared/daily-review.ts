import type { CronJob } from '../../../shell/store/shared/records';

/** What the agent is asked for every evening. */
export const DAILY_REVIEW =
  '陪我收个尾，写一份今天的成长简报。第一步，用 read_app_data 读 tasks（今天完成得怎样）、studyGoals（学习进度）和 moodRecords（今天的心情），diaries 只读今天的。第二步，写一段不超过 200 字的复盘：做了什么，哪里值得夸，什么没做完、为什么。第三步，从没做完的事和学习目标里挑出明天最重要的 1 到 3 件。清单里已经有的，不要再加一条：用 write_app_data 的 update_tasks 把那一条的 dueDate 改成明天；它会重复，或者截止日期还没到，就不动它，在简报里提一句。清单里还没有的，才用 add_tasks 加上，dueDate 填明天，优先级按轻重来定。第四步，用 job_memory_append 记一句今天的要点，比如“英语连续第 5 天”或“报告拖到了明天”。最后用 notify 把复盘和明天的安排发给我。语气像平时的Lorwen：温柔，但不许我偷懒。';

/** As it was at first: what was left undone stood in the list once more each evening. */
export const FIRST_REVIEW =
  '陪我收个尾，写一份今天的成长简报。第一步，用 read_app_data 读 tasks（今天完成得怎样）、studyGoals（学习进度）和 moodRecords（今天的心情），diaries 只读今天的。第二步，写一段不超过 200 字的复盘：做了什么，哪里值得夸，什么没做完、为什么。第三步，从没做完的事和学习目标里挑出明天最重要的 1 到 3 件，用 write_app_data 的 add_tasks 写进待办，dueDate 填明天的日期，优先级按轻重来定。第四步，用 job_memory_append 记一句今天的要点，比如“英语连续第 5 天”或“报告拖到了明天”。最后用 notify 把复盘和明天的安排发给我。语气像平时的Lorwen：温柔，但不许我偷懒。';

/** A job keeps the text that it was made with. What the user has changed stays. */
export function withNewReview(job: CronJob): CronJob {
  if (job.executor !== 'agent_run' || job.payload.prompt !== FIRST_REVIEW) return job;
  return { ...job, payload: { ...job.payload, prompt: DAILY_REVIEW } };
}
