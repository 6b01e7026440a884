import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../../../base/data/shared/attempt';
import { DAY_MS, localDateStr } from '../../../../base/data/shared/dates';
import { errorMessage, parseJson, recordOf, recordsOf } from '../../../../base/data/shared/objects';
import { removeFileSync } from '../../../../base/files/main/atomic';
import { firstLine, linesFromEnd } from '../../../../base/files/main/text-file';
import { isModelConfigComplete, type UtilityCallResult } from '../../../../chat/models/main/utility-model';
import { notOk } from '../../../../shell/bridge/shared/failures';
import type { DeepMemoryScanResult } from '../../../../shell/bridge/shared/types';
import { ARCHIVE_END } from '../../../main/archive';
import type { ChatMessage } from '../../../shared/messages';
import type { MemoryCall } from '../conveyor/files';
import { transcriptOf } from '../conveyor/transcript';
import { extractFacts } from './extract-facts';
import { type FactStore, getFactStore, type ScanState } from './fact-store';

const MIN_SCAN_INTERVAL_MS = 3_600_000;
const MAX_ARCHIVES_PER_SCAN = 20;

interface DeepMemoryOptions extends MemoryCall {
  /** Where the archives of the agent's tasks are. */
  sessionsDir: string;
  /** Also within an hour of the last scan. */
  force?: boolean;
  now?: () => Date;
}

/** When the last scan began, in ms; 0: none in this run of the application. */
let lastScanAt = 0;
let isRunning = false;

export function _resetThrottle(): void {
  lastScanAt = 0;
}

const NOTHING = { inserted: 0, duplicates: 0, errors: 0, archivesProcessed: 0 };

/**
 * Looks for facts about the user in what the agent's tasks have left. Never rejects. The archives of finished tasks go once
 * they are read. The newest has been read when the call returns: its task may delete it then.
 */
export async function runDeepMemoryScan(options: DeepMemoryOptions): Promise<DeepMemoryScanResult> {
  const { memoryDir, sessionsDir, apiConfig, force = false, now = () => new Date() } = options;
  if (!memoryDir || !sessionsDir) return { ok: false, error: '记忆目录或会话存档目录不可用', ...NOTHING };
  if (!isModelConfigComplete(apiConfig))
    return { ok: false, error: '小工具模型未配置，跳过 deep-memory 扫描', ...NOTHING };
  const start = now().getTime();
  if (!force && Math.abs(start - lastScanAt) < MIN_SCAN_INTERVAL_MS && lastScanAt > 0)
    return { ok: true, skipped: true, reason: 'throttled', ...NOTHING };
  if (isRunning) return { ok: true, skipped: true, reason: 'already-running', ...NOTHING };
  isRunning = true;
  lastScanAt = start;
  const scan = new Scan(options, now);
  try {
    return await scan.run();
  } catch (error) {
    console.warn('[deep-memory] 扫描异常:', errorMessage(error));
    return { ...notOk(error), ...NOTHING, ...scan.cost };
  } finally {
    isRunning = false;
    forgotten.clear();
  }
}

/** Tasks of deleted conversations, by the names of their archives. */
const forgotten = new Set<string>();

/** A scan that has already read the task's archive learns nothing from it. */
export function forgetTaskFacts(name: string): void {
  if (isRunning) forgotten.add(name);
}

interface ArchiveFile {
  taskId: string;
  path: string;
  mtimeMs: number;
}

/** The newest first. */
function listArchiveFiles(sessionsDir: string): ArchiveFile[] {
  let names: string[] = [];
  try {
    names = readdirSync(sessionsDir).filter((name) => name.endsWith(ARCHIVE_END));
  } catch {
    // No task has been archived yet.
  }
  const files = names.flatMap((name): ArchiveFile[] => {
    const path = join(sessionsDir, name);
    const stats = statSync(path, { throwIfNoEntry: false });
    return stats ? [{ taskId: name.slice(0, -ARCHIVE_END.length), path, mtimeMs: stats.mtimeMs }] : [];
  });
  return files.sort((a, b) => b.mtimeMs - a.mtimeMs);
}

/** Up to when archives have been read, in ms. A time that is still to come was that of a wrong clock. */
function lastScan({ lastDeepMemoryScan }: Readonly<ScanState>, now: number): number {
  const last = Date.parse(lastDeepMemoryScan ?? '') || 0;
  return last > now + DAY_MS ? 0 : last;
}

/** Those that no scan has read, or that have changed since. */
function filterDirtyArchives(files: readonly ArchiveFile[], meta: Readonly<ScanState>, now: number): ArchiveFile[] {
  const scanned = new Set(meta.processedTasks);
  const last = lastScan(meta, now);
  return files.filter(({ taskId, mtimeMs }) => !scanned.has(taskId) || mtimeMs > last);
}

interface Left {
  /** The conversation as its last whole turn holds it. */
  messages: ChatMessage[];
  workDir?: string;
  /** Nobody goes on with the task. */
  isDone: boolean;
}

function readArchive(path: string): Left {
  const left: Left = { messages: [], isDone: false };
  try {
    const { workDir } = recordOf(parseJson(firstLine(path)));
    if (typeof workDir === 'string') left.workDir = workDir;
    for (const line of linesFromEnd(path)) {
      const { type, messages } = recordOf(parseJson(line));
      if (type === 'done') left.isDone = true;
      if (type !== 'turn') continue;
      return { ...left, messages: recordsOf<ChatMessage>(messages) };
    }
  } catch {
    // It has gone meanwhile.
  }
  return left;
}

/** One walk through the archives. */
class Scan {
  readonly cost = { usage: { prompt: 0, completion: 0, total: 0 }, model: '', local: false };
  private readonly counts = { inserted: 0, duplicates: 0, errors: 0 };
  private failure: unknown;
  private readonly store: FactStore;
  private readonly start: number;

  constructor(
    private readonly options: DeepMemoryOptions,
    private readonly now: () => Date,
  ) {
    this.start = now().getTime();
    this.store = getFactStore(options.memoryDir);
  }

  async run(): Promise<DeepMemoryScanResult> {
    const meta = this.store.getMeta();
    const dirty = filterDirtyArchives(listArchiveFiles(this.options.sessionsDir), meta, this.start);
    const chosen = dirty.slice(0, MAX_ARCHIVES_PER_SCAN);
    const processed = new Set(meta.processedTasks);
    // What fails or isn't reached comes again, although the time of the last scan moves past it.
    for (const { taskId } of dirty) processed.delete(taskId);
    let read = 0;
    let newest = Math.max(this.start, lastScan(meta, this.start));
    for (const file of chosen) {
      if (this.options.signal?.aborted) break;
      if (!(await this.read(file))) continue;
      read++;
      processed.add(file.taskId);
      newest = Math.max(newest, file.mtimeMs);
    }
    this.finish([...processed], new Date(newest).toISOString(), chosen.length);
    const found = { ...this.counts, archivesProcessed: chosen.length, ...this.cost };
    return read === 0 && this.failure ? { ...notOk(this.failure), ...found } : { ok: true, ...found };
  }

  /** false: it has to be read again. */
  private async read({ path, taskId }: ArchiveFile): Promise<boolean> {
    try {
      const { messages, workDir, isDone } = readArchive(path);
      const { facts, usage, model, local } = await extractFacts(transcriptOf(messages), {
        ...this.options,
        workDir,
        known: this.store.load().map(({ content }) => content),
      });
      this.addCost({ usage, model, local });
      for (const { content, tags } of forgotten.has(taskId) ? [] : facts) {
        const createdAt = localDateStr(this.now());
        const result = this.store.insert(content, { tags, source: `deep-memory:${taskId}`, createdAt });
        this.counts[result.ok ? 'inserted' : result.duplicate ? 'duplicates' : 'errors']++;
      }
      if (isDone) attempt('[deep-memory] 删除读过的存档', () => removeFileSync(path));
      return true;
    } catch (error) {
      console.warn(`[deep-memory] 提取会话 ${taskId} 失败：${errorMessage(error)}`);
      this.counts.errors++;
      this.failure = error;
      return false;
    }
  }

  private addCost({ usage, model, local }: Partial<Pick<UtilityCallResult, 'usage' | 'model' | 'local'>>): void {
    const { cost } = this;
    if (usage) {
      cost.usage.prompt += usage.prompt;
      cost.usage.completion += usage.completion;
      cost.usage.total += usage.total;
    }
    cost.model = model || cost.model;
    cost.local ||= local === true;
  }

  private finish(processedTasks: string[], lastDeepMemoryScan: string, archivesProcessed: number): void {
    const { totalRuns = 0, totalFactsInserted = 0 } = this.store.getMeta().deepMemoryStats;
    const deepMemoryStats = {
      totalRuns: totalRuns + 1,
      totalFactsInserted: totalFactsInserted + this.counts.inserted,
      lastRun: { at: this.now().toISOString(), archivesProcessed, ...this.counts },
    };
    this.store.updateDeepMemoryMeta({ lastDeepMemoryScan, processedTasks, deepMemoryStats });
  }
}
