import { localDateStr } from '../../../../base/data/shared/dates';
import { errorMessage } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { removeFileSync, replaceFileSync } from '../../../../base/files/main/atomic';
import { safeRead } from '../../../../base/files/main/text-file';
import { safeUserText } from '../../../../base/files/main/user-text';
import { estimateTokens } from '../../../shared/token-estimate';
import { getPaths, listDailyEntries, readDailyBody } from './files';
import { DAILY_RETENTION_DAYS, isAhead, shiftLocalDate } from './fold';

const MEMORY_TOKEN_BUDGET = 2000;
const PINNED_TOKEN_CAP = 800;
/** What the long-term text gets at least, of what the pinned lines leave. */
const LONGTERM_SHARE = 0.4;
const SHORTEST_DAY = 40; // characters

export const estTokens = (text: string): number => (text ? estimateTokens([{ content: text }]) : 0);

interface AssembleOptions {
  budget?: number; // tokens
  retentionDays?: number;
  /** Today. */
  now?: string;
}

/** All that is remembered of the user, as the prompt tells it. Makes no model call. */
export function assemble(
  memoryDir: string,
  { budget = MEMORY_TOKEN_BUDGET, retentionDays = DAILY_RETENTION_DAYS, now = localDateStr() }: AssembleOptions = {},
): { text: string; tokens: number; written: boolean } {
  const paths = getPaths(memoryDir);
  const pinned = safeUserText(paths.pinned).trim();
  const longterm = safeRead(paths.longterm).trim();
  // Days that are over stay until they are part of the long-term text. So do those that a wrong clock has made.
  const entries = listDailyEntries(memoryDir);
  const days = [
    ...entries.filter(({ date }) => isAhead(date, now)),
    ...entries.filter(({ date }) => !isAhead(date, now)),
  ]
    .map(({ date, filePath }): Day => ({ date, body: readDailyBody(filePath, safeRead) }))
    .filter(({ body }) => body);
  if (!pinned && !longterm && days.length === 0) {
    removeFileSync(paths.memory);
    return { text: '', tokens: 0, written: false };
  }

  const top = pinnedSection(pinned, Math.min(PINNED_TOKEN_CAP, budget)).text;
  let used = estTokens(top);
  const reserve = Math.min(estTokens(longterm), Math.floor((budget - used) * LONGTERM_SHARE));
  const reserved = longtermSection(longterm, reserve);
  const { taken, tokens: dayTokens } = newestDays(days, budget - used - estTokens(reserved));
  used += dayTokens;
  const whole = longtermSection(longterm, budget - used);
  const bottom = whole || (used + estTokens(reserved) <= budget ? reserved : '');

  const first = shiftLocalDate(now, 1 - retentionDays);
  const isRecent = days.slice(days.length - taken.length).every(({ date }) => date >= first && !isAhead(date, now));
  const title = `## 近期日记${isRecent ? `（最近 ${retentionDays} 天）` : ''}`;
  const middle = taken.length > 0 ? `${title}\n${taken.join('\n\n')}` : '';
  const sections = [top, middle, bottom].filter(Boolean);
  const text = `${sections.join('\n\n')}\n`;
  const tokens = estTokens(text);
  const written = text !== safeRead(paths.memory) && isWritten(paths.memory, text);
  if (written) {
    const has = (section: string): string => (section ? '有' : '无');
    console.info(
      `[memory] assemble：${tokens} tokens / ${text.length} 字（置顶 ${has(top)}，日记 ${taken.length} 天，长期 ${has(bottom)}，预算 ${budget}）`,
    );
  }
  return { text, tokens, written };
}

/** The prompt has the text also where the disk is full. */
function isWritten(path: string, text: string): boolean {
  try {
    replaceFileSync(path, text);
    return true;
  } catch (error) {
    console.warn('[memory] memory.md 没有写成:', errorMessage(error));
    return false;
  }
}

interface Day {
  date: string;
  body: string;
}

/** The oldest lines give way, and the section says so. One that is too long alone keeps no others out. */
function pinnedSection(pinned: string, limit: number): { text: string; left: string[] } {
  const all = pinned
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  const note = (count: number): string[] =>
    count > 0 ? [`（还有 ${count} 条更早的没有列出来，同样有效，用 search_memory 能找到）`] : [];
  const isTooLong = (line: string): boolean => estTokens([line, ...note(all.length - 1)].join('\n')) > limit;
  const left = all.filter(isTooLong);
  const lines = all.filter((line) => !isTooLong(line));
  const told = (): string => [...lines, ...note(left.length)].join('\n');
  while (lines.length > 0 && estTokens(told()) > limit) left.push(lines.shift()!);
  const text = estTokens(told()) <= limit ? told() : '';
  return { text: text && `## 置顶记忆（用户明确要求记住，永久有效）\n${text}`, left };
}

/** The pinned facts that the prompt has no room for. */
export const pinsLeftOut = (memoryDir: string): string[] =>
  pinnedSection(safeUserText(getPaths(memoryDir).pinned), PINNED_TOKEN_CAP).left.map((line) =>
    line.replace(/^- +/, ''),
  );

/** Whole lines, as many as fit. */
function longtermSection(longterm: string, limit: number): string {
  const withHeading = (text: string): string => `## 长期印象\n${text}`;
  let text = longterm;
  while (text && estTokens(withHeading(text)) > limit) text = text.slice(0, Math.max(0, text.lastIndexOf('\n'))).trim();
  return text && withHeading(text);
}

const blockOf = ({ date, body }: Day): string => `### ${date}\n${body}`;

/** From the newest back, until one doesn't fit; of the newest at least its beginning. */
function newestDays(days: readonly Day[], limit: number): { taken: string[]; tokens: number } {
  const taken: string[] = [];
  let tokens = 0;
  for (const day of days.toReversed()) {
    let block = blockOf(day);
    const fits = tokens + estTokens(block) <= limit;
    if (!fits && taken.length > 0) break;
    while (block.length > SHORTEST_DAY && estTokens(block) > limit)
      block = cutText(block, Math.floor(block.length * 0.8));
    taken.unshift(block);
    tokens += estTokens(block);
    if (!fits) break;
  }
  return { taken, tokens };
}
