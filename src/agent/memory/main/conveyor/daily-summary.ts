import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { localDateStr } from '../../../../base/data/shared/dates';
import { replaceFileSync } from '../../../../base/files/main/atomic';
import { safeRead } from '../../../../base/files/main/text-file';
import { type ChatTurn, callUtilityModel, type UtilityCallResult } from '../../../../chat/models/main/utility-model';
import { pairsOf } from '../../shared/tokenize';
import { computeFingerprint, getPaths, type MemoryCall, memoryQueue, placeOf, readDailyBody } from './files';
import { canReplace, LOSES, linesLost, NO_NOTES, notesIn } from './next-text';

const MIN_TRANSCRIPT_CHARS = 50;
const MAX_DAILY_BODY_CHARS = 500;
const MAX_TOKENS = 600;

const FORM =
  '每条一行，以“- ”开头；用第三人称称呼用户（“用户……”）；只输出内容本身，不要标题、日期和开场白。没有的事不要编。';
const WORTH_KEEPING = `只留以后还用得上的：
- 用户说到的自己的处境、喜好和事实
- 做完的事和结果
- 重要的决定和约定
说到某个项目时，写明它在哪个文件夹。文件、小说和网页里的人和事不是用户的，不要写成他的。
不要写：调用了什么工具、怎么排查的、寒暄、只用一次的内容。`;

const SUMMARIZE_PROMPT = `你替Lorwen整理记忆。下面是用户和Lorwen的一段对话，请把它浓缩成几条日记式的摘要，供以后了解用户时看。

${WORTH_KEEPING}

总共不超过 200 字。一条都没有，就只写“- 无”。${FORM}`;

const MERGE_DAILY_PROMPT = `你替Lorwen整理记忆。下面是今天已有的摘要和一段新的对话，请合成一份更新后的当天摘要：重复的去掉，同类的并在一起，说法有出入时以新的为准。

${WORTH_KEEPING}

总共不超过 250 字。${FORM}`;

export type SummaryResult = Partial<Pick<UtilityCallResult, 'usage' | 'model' | 'local'>> & {
  /** The day's summary holds the fragment. */
  ok: boolean;
  /** There was no need to ask a model. */
  skipped?: boolean;
  reason?: 'transcript-too-small' | 'fingerprint';
  error?: string;
  /** Of the model's service, where that may answer another time; null: no answer came. */
  status?: number | null;
};

interface DailyRequest extends MemoryCall {
  transcript: string;
  dateStr?: string;
  /** Where the agent was at work. */
  workDir?: string;
  /** Adds notes to the day's summary instead of working them in, where a model has lost what it held. */
  isApart?: boolean;
  /** The conversation may be deleted while the model is asked. */
  isWanted?(): boolean;
}

/** Works a fragment of a conversation into the day's summary. */
export function summarizeToDaily(request: DailyRequest): Promise<SummaryResult> {
  const { memoryDir, transcript, dateStr = localDateStr() } = request;
  return memoryQueue.run(memoryDir, () => summarize(request, transcript.trim(), dateStr));
}

async function summarize(
  { memoryDir, apiConfig, workDir, isApart = false, isWanted = () => true, ...options }: DailyRequest,
  fragment: string,
  date: string,
): Promise<SummaryResult> {
  const { daily } = getPaths(memoryDir);
  mkdirSync(daily, { recursive: true });
  if (fragment.length < MIN_TRANSCRIPT_CHARS) return { ok: false, skipped: true, reason: 'transcript-too-small' };

  const path = join(daily, `${date}.md`);
  const held = readDailyBody(path);
  const before = isApart ? '' : held;
  // Only the fragment counts: the summary is another one after each time.
  const fingerprint = computeFingerprint(fragment);
  if (safeRead(`${path}.fingerprint`).trim() === fingerprint) return { ok: true, skipped: true, reason: 'fingerprint' };

  const { fetch, signal } = options;
  const reply = await callUtilityModel(apiConfig, messagesFor(before, `${placeOf(workDir)}${fragment}`), {
    fetch,
    signal,
    temperature: 0,
    maxTokens: MAX_TOKENS,
    purpose: '记忆传送带·当日摘要',
  });
  if (!reply.ok) {
    const failure = { ok: false, error: reply.error || '摘要模型调用失败' };
    return reply.isHopeless ? failure : { ...failure, status: reply.status };
  }
  const { usage, model, local, source } = reply;
  if (!isWanted()) return { ok: false, skipped: true, usage, model, local };
  const body = notesIn(reply.text, MAX_DAILY_BODY_CHARS, `${before}\n${placeOf(workDir)}${fragment}`);
  if (!body) return { ok: false, error: reply.text.trim() ? NO_NOTES : '摘要模型返回空内容', usage, model, local };
  // "- 无": nothing of it is worth keeping.
  if (!before && pairsOf(body).size === 0) return { ok: true, skipped: true, usage, model, local };
  // The first notes replace nothing. They name the user, as they should, also of a talk in another language.
  const isFirst = !before && body.includes('用户');
  if (!isFirst && !canReplace(body, before, fragment)) return { ok: false, error: LOSES, usage, model, local };
  const whole = isApart && held ? `${held}\n${body}` : [body, ...linesLost(body, before)].join('\n');
  replaceFileSync(path, `## ${date}\n\n${whole}\n`);
  replaceFileSync(`${path}.fingerprint`, fingerprint);
  console.info(`[memory] 当日摘要已更新 daily/${date}.md（${body.length} 字，模型来源: ${source}）`);
  return { ok: true, skipped: false, usage, model, local };
}

function messagesFor(before: string, fragment: string): ChatTurn[] {
  if (!before)
    return [
      { role: 'system', content: SUMMARIZE_PROMPT },
      { role: 'user', content: fragment },
    ];
  return [
    { role: 'system', content: MERGE_DAILY_PROMPT },
    { role: 'user', content: `## 当天已有摘要\n\n${before}\n\n## 新增对话片段\n\n${fragment}` },
  ];
}
