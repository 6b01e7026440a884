import { addDays, localDateStr, parseDay } from '../../../../base/data/shared/dates';
import { removeFileSync, replaceFileSync } from '../../../../base/files/main/atomic';
import { readTextFile, safeRead } from '../../../../base/files/main/text-file';
import { callUtilityModel, type UtilityCallResult } from '../../../../chat/models/main/utility-model';
import {
  computeFingerprint,
  type DailyEntry,
  getPaths,
  listDailyEntries,
  type MemoryCall,
  memoryQueue,
  readDailyBody,
} from './files';
import { canReplace, LOSES, NO_NOTES, notesIn } from './next-text';

/** How long a day keeps a summary of its own. */
export const DAILY_RETENTION_DAYS = 7;
const MAX_LONGTERM_BODY_CHARS = 800;
const MAX_TOKENS = 800;
/** Whoever makes even less of the days has lost them. */
const MOST_SHORTENED = 50; // times

const MERGE_LONGTERM_PROMPT = `你替Lorwen整理记忆。下面是对用户已有的长期印象，和几篇新沉淀下来的日记，请合成一份更新后的长期印象。

- 重复的去掉，同类的并在一起，说法有出入时以新的为准
- 留下一直成立的：用户稳定的处境、喜好和事实，重要事情的结论
- 时间过了就没用的细节不要留

总共不超过 400 字。每条一行，以“- ”开头；只输出内容本身，不要标题和开场白。没有的事不要编。`;

type FoldResult = Partial<Pick<UtilityCallResult, 'usage' | 'model' | 'local'>> & {
  /** Days whose summaries are part of the long-term text now. */
  folded: string[];
  /** Days that stay for the next time. */
  failed: string[];
};

/** The day `count` days after a "YYYY-MM-DD" day; today for any other text. */
export function shiftLocalDate(day: string, count: number): string {
  const date = parseDay(day);
  return localDateStr(date ? addDays(date, count) : undefined);
}

/** Whether a day was written while the clock was wrong. Who travels may be a day ahead. */
export const isAhead = (day: string, today: string): boolean => day > shiftLocalDate(today, 1);

/** Works the days that are over a week old into the long-term text, and those that a wrong clock has made. */
export function rollDailyWindow(
  request: MemoryCall & { referenceDate?: string; retentionDays?: number },
): Promise<FoldResult> {
  const { memoryDir, referenceDate = localDateStr(), retentionDays = DAILY_RETENTION_DAYS } = request;
  const cutoff = shiftLocalDate(referenceDate, -retentionDays);
  const isOver = ({ date }: DailyEntry): boolean => date < cutoff || isAhead(date, referenceDate);
  return memoryQueue.run(memoryDir, () =>
    // More than a week, as after a time without a model, would be too much for one text.
    fold(request, listDailyEntries(memoryDir).filter(isOver).slice(0, DAILY_RETENTION_DAYS)),
  );
}

async function fold({ memoryDir, apiConfig, fetch, signal }: MemoryCall, expired: DailyEntry[]): Promise<FoldResult> {
  const dates = expired.map(({ date }) => date);
  const diaries = expired
    .map(({ date, filePath }) => ({ date, body: readDailyBody(filePath) }))
    .filter(({ body }) => body)
    .map(({ date, body }) => `## ${date}\n\n${body}`)
    .join('\n\n');
  const { longterm } = getPaths(memoryDir);
  const fingerprint = computeFingerprint(diaries);
  // Equal: they were folded in before, and only their files could not be deleted.
  if (!diaries || safeRead(`${longterm}.foldfp`).trim() === fingerprint) {
    removeDays(expired);
    return { folded: dates, failed: [] };
  }

  const held = readTextFile(longterm).trim();
  // Where a model has lost what was held, or may not read it, its notes on the same days are added the next time.
  const isApart = dates[0] === safeRead(`${longterm}.refused`);
  const before = isApart ? '' : held;
  const known = before ? `## 已有长期印象\n\n${before}\n\n` : '';
  const reply = await callUtilityModel(
    apiConfig,
    [
      { role: 'system', content: MERGE_LONGTERM_PROMPT },
      { role: 'user', content: `${known}## 新沉淀的日记\n\n${diaries}` },
    ],
    { fetch, signal, temperature: 0, maxTokens: MAX_TOKENS, purpose: '记忆传送带·长期折叠' },
  );
  const body = notesIn(reply.text, MAX_LONGTERM_BODY_CHARS, `${before}\n${diaries}`);
  const { usage, model, local } = reply;
  const isWhole = body.length * MOST_SHORTENED >= diaries.length && canReplace(body, before, diaries);
  const beside = (notes: string): string => `${held ? `${held}\n` : ''}${notes}\n`;
  // No model may read these days: so that later ones follow, the oldest joins the text as it stands.
  if (reply.isHopeless && isApart) {
    const [oldest] = expired as [DailyEntry];
    replaceFileSync(longterm, beside(readDailyBody(oldest.filePath)));
    removeDays([oldest]);
    return { folded: [oldest.date], failed: dates.slice(1), usage, model, local };
  }
  if (!reply.ok || !body || !isWhole) {
    if (reply.ok || reply.isHopeless) replaceFileSync(`${longterm}.refused`, dates[0]!);
    const reason = reply.error || (body ? LOSES : reply.text.trim() ? NO_NOTES : '模型返回空内容');
    console.warn(`[memory] 长期折叠失败（${dates.length} 份 daily 保留待下轮重试）：${reason}`);
    return { folded: [], failed: dates, usage, model, local };
  }
  replaceFileSync(longterm, isApart ? beside(body) : `${body}\n`);
  replaceFileSync(`${longterm}.foldfp`, fingerprint);
  removeDays(expired);
  console.info(`[memory] 已折叠 ${dates.length} 份超期日记进 longterm.md（${dates.join('、')}）`);
  return { folded: dates, failed: [], usage, model, local };
}

function removeDays(days: readonly DailyEntry[]): void {
  for (const { filePath } of days) {
    removeFileSync(filePath);
    removeFileSync(`${filePath}.fingerprint`);
  }
}
