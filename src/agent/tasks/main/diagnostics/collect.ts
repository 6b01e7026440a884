import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { DAY_MS } from '../../../../base/data/shared/dates';
import { errorMessage, isRecord, type JsonRecord, parseJson, recordOf } from '../../../../base/data/shared/objects';
import { hideLogins } from '../../../../shell/log/shared/logins';
import { maskSecrets } from '../../../../shell/log/shared/sanitize';
import { summarizeToolData } from '../../shared/tool-data';
import { sliceLog, type TimeRange } from './log-slice';

const MAX_OLD_LOG_BYTES = 20 * 1024 * 1024;
const UNKNOWN_LENGTH_MS = 1_800_000; // 30 minutes

export interface CollectRequest {
  sessionsDir: string;
  logsDir: string;
  /** null: everything. */
  tasks: { taskId: string; ts: number | null }[] | null;
  now: number; // ms
  /** Contents of files of their own, by name; secrets in them are masked here. */
  values: Record<string, unknown>;
}

export interface Collected {
  /** Contents by file name. */
  files: Record<string, string>;
  timelineCount: number;
  /** What was taken of each log, as the user reads it. */
  packedLogs: string[];
}

/** Gathers what a diagnostics package holds. Runs beside the main process: it may be many megabytes. */
export function collectDiagnostics({ sessionsDir, logsDir, tasks, now, values }: CollectRequest): Collected {
  const files: Record<string, string> = {};
  for (const [name, value] of Object.entries(values)) files[name] = JSON.stringify(maskSecrets(value), null, 2);

  const ends: number[] = [];
  let timelineCount = 0;
  for (const { taskId, ts } of tasks ?? []) {
    const timeline = readTimeline(join(sessionsDir, `${taskId}.jsonl`));
    if (timeline) {
      files[`tasks-${taskId}.jsonl`] = timeline.text;
      timelineCount++;
    }
    ends.push(timeline?.end ?? (ts ?? 0) + UNKNOWN_LENGTH_MS);
  }
  const starts = (tasks ?? []).flatMap(({ ts }) => (ts && ts > 0 ? [ts] : []));
  const from = starts.length > 0 ? Math.min(...starts) : now - DAY_MS;
  const range = tasks && { from, to: Math.max(from, ...ends) };
  const logs = [mainLog(join(logsDir, 'agent.log'), range), ...oldLogs(logsDir, range)];
  // Earlier versions may have written logins into them.
  for (const { name, text } of logs) files[name] = hideLogins(text);
  return { files, timelineCount, packedLogs: logs.flatMap(({ packed }) => packed ?? []) };
}

/** null for a task without a journal. `end`: when its last event came. */
function readTimeline(path: string): { text: string; end: number | null } | null {
  try {
    const lines = readFileSync(path, 'utf8').split('\n').filter(Boolean);
    const events = lines.map((line) => ({ line, event: parseJson(line) }));
    const masked = events.map(({ line, event }) =>
      isRecord(event) ? JSON.stringify(maskSecrets(withoutRecords(event))) : maskSecrets(line),
    );
    const end = events.findLast(({ event }) => recordOf(event)._ts)?.event;
    return { text: `${masked.join('\n')}\n`, end: end ? Number(recordOf(end)._ts) : null };
  } catch {
    return null;
  }
}

/** What the agent has read of the user's diaries, money and the like leaves as a summary only. */
const withoutRecords = (event: JsonRecord): JsonRecord =>
  'data' in event ? { ...event, data: summarizeToolData(String(event.toolName), event.data) } : event;

interface PackedLog {
  name: string;
  text: string;
  packed?: string;
}

function mainLog(path: string, range: TimeRange | null): PackedLog {
  const name = 'main.log';
  if (!existsSync(path))
    return { name, text: '(agent.log 不存在，可能从未触发过 Agent 任务)', packed: 'main.log (空)' };
  try {
    const whole = readFileSync(path, 'utf8');
    if (!range) return { name, text: whole, packed: name };
    const { text, kept, cut } = sliceLog(whole, range);
    return { name, text, packed: `main.log (切片 ${kept} 行 / 省略 ${cut} 行)` };
  } catch (error) {
    return { name, text: `(读取日志失败: ${errorMessage(error)})`, packed: 'main.log (读取失败)' };
  }
}

function oldLogs(folder: string, range: TimeRange | null): PackedLog[] {
  const names = existsSync(folder) ? readdirSync(folder) : [];
  return names
    .filter((name) => name !== 'agent.log' && /^agent.*\.log/i.test(name))
    .flatMap((name): PackedLog[] => {
      try {
        const path = join(folder, name);
        const stats = statSync(path);
        if (!stats.isFile() || stats.size >= MAX_OLD_LOG_BYTES) return [];
        const whole = readFileSync(path, 'utf8');
        if (!range) return [{ name, text: whole, packed: `${name} (${Math.round(stats.size / 1024)}KB)` }];
        const { text, kept } = sliceLog(whole, range);
        return [{ name, text, packed: kept > 0 ? `${name} (切片 ${kept} 行)` : undefined }];
      } catch (error) {
        return [{ name, text: `(日志切片失败: ${errorMessage(error)})` }];
      }
    });
}
