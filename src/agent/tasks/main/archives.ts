import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage } from '../../../base/data/shared/objects';
import { removeFileSync } from '../../../base/files/main/atomic';
import { runJob } from '../../../base/process/main/jobs';
import { notDone } from '../../../shell/bridge/shared/failures';
import type { ModelMessage, ResumableSession, SessionArchiveMeta, Success } from '../../../shell/bridge/shared/types';
import { forgetInLogs } from '../../../shell/log/main/forget';
import { isDateSure } from '../../../shell/recycle/main/expiry';
import type { MainContext } from '../../../shell/start/main/context';
import { memoryDirOf } from '../../loop/main/memory-work';
import { ARCHIVE_END, getArchiveDir, sanitizeArchiveId, TIMELINE_END } from '../../main/archive';
import { forgetFragments } from '../../memory/main/conveyor/fragments';
import { forgetTaskFacts } from '../../memory/main/facts/deep-memory';
import type { ArchiveHead, ParsedArchive } from './archive-jobs';

const ARCHIVE_MAX_AGE_MS = 604_800_000; // 7 days
const ARCHIVE_MAX_FILES = 30;

const NO_ID = '无效的任务 ID';

interface ArchiveFile {
  name: string;
  path: string;
  size: number; // bytes
  changedAt: number; // ms
}

/** The archives of interrupted tasks, for the page that offers to go on with them. Those of running tasks are left alone. */
export class Archives {
  private readonly folder: string;

  constructor(
    private readonly context: Pick<MainContext, 'userData' | 'now' | 'log' | 'store'>,
    /** By the names of their files. */
    private readonly running: () => ReadonlySet<string>,
  ) {
    this.folder = getArchiveDir(context);
  }

  async list(): Promise<Success<{ sessions: ResumableSession[] }, { sessions: [] }>> {
    try {
      const files = new Map((await this.files()).map((file) => [file.path, file]));
      const heads = (await runJob('archive-heads', [...files.keys()])) as ArchiveHead[];
      const done = new Set(heads.flatMap(({ path, done }) => (done ? path : [])));
      const kept = this.rotate([...files.values()], done);
      const sessions = heads
        .filter(({ path }) => kept.has(path))
        .flatMap((head) => this.sessionOf(head, files.get(head.path)!));
      return { success: true, sessions: sessions.sort((a, b) => b.lastTurnAt - a.lastTurnAt) };
    } catch (error) {
      return { ...notDone(error), sessions: [] };
    }
  }

  /** Nothing for a task that has finished, and for one that never got anywhere: its archive goes. */
  private sessionOf({ meta, lastTurn, done }: ArchiveHead, { path, name, size }: ArchiveFile): ResumableSession[] {
    if (done || !meta || this.isRunning(name)) return [];
    if (!lastTurn) {
      attempt('[Agent] 删除空存档', () => removeFileSync(path));
      return [];
    }
    const { taskId, prompt = '', workDir = null, sessionId = null, model = '', startedAt = 0 } = meta;
    const { turn: turns, ts: lastTurnAt } = lastTurn;
    const sizeKB = Math.round(size / 1024);
    return [{ taskId, prompt, workDir, sessionId, model, startedAt, turns, lastTurnAt, sizeKB }];
  }

  private isRunning = (name: string): boolean => this.running().has(name.slice(0, -ARCHIVE_END.length));

  /**
   * Deletes what is old, and what is too many; gives the paths of the rest. Those of finished tasks wait for the memory, and
   * take no other's place.
   */
  private rotate(files: readonly ArchiveFile[], done: ReadonlySet<string>): ReadonlySet<string> {
    const oldest = isDateSure(this.context) ? this.context.now().getTime() - ARCHIVE_MAX_AGE_MS : 0;
    const young = files.filter(({ changedAt }) => changedAt >= oldest).sort((a, b) => b.changedAt - a.changedAt);
    const unfinished = young.filter(({ path }) => !done.has(path)).slice(0, ARCHIVE_MAX_FILES);
    const kept = new Set([...unfinished, ...young.filter(({ path }) => done.has(path))].map(({ path }) => path));
    for (const { path } of files) if (!kept.has(path)) attempt('[Agent] 存档轮转', () => removeFileSync(path));
    return kept;
  }

  private async files(): Promise<ArchiveFile[]> {
    if (!existsSync(this.folder)) return [];
    const names = (await readdir(this.folder)).filter((name) => name.endsWith(ARCHIVE_END) && !this.isRunning(name));
    const files = names.map(async (name) => {
      const path = join(this.folder, name);
      const stats = await stat(path).catch(() => null);
      return stats ? [{ name, path, size: stats.size, changedAt: stats.mtimeMs }] : [];
    });
    return (await Promise.all(files)).flat();
  }

  async read(taskId: unknown): Promise<Success<{ meta: SessionArchiveMeta; messages: ModelMessage[]; turns: number }>> {
    const refuse = (error: string) => ({ success: false as const, error });
    try {
      const path = this.pathOf(taskId);
      if (!path) return refuse(NO_ID);
      if (!existsSync(path)) return refuse('存档不存在或已清理');
      const { meta, lastTurn, done } = (await runJob('archive', path)) as ParsedArchive;
      if (done) return refuse('任务已完成，无需续跑');
      if (meta && !lastTurn) return refuse('任务尚未产生任何进度，无可恢复内容');
      if (!meta || !lastTurn) return refuse('存档损坏（缺少 meta 或轮次记录）');
      return { success: true, meta, messages: lastTurn.messages, turns: lastTurn.turn };
    } catch (error) {
      return refuse(errorMessage(error));
    }
  }

  discard(taskId: unknown): Success {
    try {
      const path = this.pathOf(taskId);
      if (!path) return { success: false, error: NO_ID };
      if (this.running().has(sanitizeArchiveId(taskId)!)) return { success: false, error: '任务正在运行，存档还要用' };
      removeFileSync(path);
      return { success: true };
    } catch (error) {
      return notDone(error);
    }
  }

  /**
   * Its tasks are those named, and all that can still be gone on with. Their journals go, too, what the log has of them, and
   * what no summary holds yet.
   */
  async forgetConversation(sessionId: string, taskIds: readonly string[]): Promise<Success> {
    try {
      forgetFragments(memoryDirOf(this.context), sessionId);
      const files = await this.files();
      const heads = (await runJob(
        'archive-heads',
        files.map(({ path }) => path),
      )) as ArchiveHead[];
      const own = heads.flatMap(({ meta }) => (meta?.sessionId === sessionId ? meta.taskId : []));
      const ids = [...own, ...taskIds];
      for (const name of new Set(ids.map(sanitizeArchiveId))) {
        if (!name || this.running().has(name)) continue;
        forgetTaskFacts(name);
        for (const ending of [ARCHIVE_END, TIMELINE_END]) removeFileSync(join(this.folder, name + ending));
      }
      const { userData, log } = this.context;
      const failed = (error: unknown): void => log.warn('[Agent] 从日志里删除任务失败:', errorMessage(error));
      await forgetInLogs(userData, ids).catch(failed);
      return { success: true };
    } catch (error) {
      return notDone(error);
    }
  }

  private pathOf(taskId: unknown): string | null {
    const name = sanitizeArchiveId(taskId);
    return name && join(this.folder, name + ARCHIVE_END);
  }
}
