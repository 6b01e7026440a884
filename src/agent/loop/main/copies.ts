import { timeName } from '../../../base/data/shared/day-names';
import { errorMessage, type JsonRecord } from '../../../base/data/shared/objects';
import { resolveRealPath } from '../../../base/files/main/real-path';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import { guardFromContext } from '../../security/main/path-guard';
import type { TargetPath } from '../../security/main/target-path';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { Admitted, ToolContext } from '../../tools/main/context';
import { fileNamer } from '../../tools/main/file-namer';
import type { AgentRuntimeOptions } from '../../tools/main/runtime';
import { fileHistoryOf } from './file-history';
import { foldersElsewhere, namedFiles, wordsOf, worksOn } from './program-changes';
import { watchFolder } from './workspace-changes';

/** Keeping files takes no longer without a word. */
const QUIET_MS = 1000;
const KEEPING = '要改动的内容比较多，先留一份原样的副本，好随时能退回来，稍等一下……';

const COPIES_GONE = '和更早的任务不能再退回文件了：改动前的副本太占地方，最早的已经清掉。';

/** To be called when a call has ended, whatever became of it. */
export type End = () => Promise<void>;

interface ChangingCall extends Pick<Admitted, 'command' | 'reading'> {
  name: string;
  args: JsonRecord;
  targets: readonly TargetPath[];
  /** A program that is under way has asked for it. */
  isWithin?: true;
}

interface CopiesOptions {
  context: MainContext;
  run: Pick<AgentRuntimeOptions, 'startMessageId' | 'workDir' | 'sessionId' | 'onProgramChanges'>;
  /** What the file history knows the run by; null: nothing is kept. */
  taskId: string | null;
  toolContext: ToolContext;
  send(event: AgentProgressEvent): unknown;
}

/** Whether a call hands its work to a program that changes files by itself. */
const startsProgram = ({ name, reading }: ChangingCall): boolean =>
  !reading && (getToolMeta(name)?.category === 'exec' || /^(?:terminal|claude_code|mcp__.*)$/i.test(name));

/** Copies of what the calls of a run change, for the way back. */
export class Copies {
  /** Nobody knows when programs end that work on behind their calls. */
  private readonly lateEnds: End[] = [];

  constructor(private readonly options: CopiesOptions) {}

  /** A task that can't be taken back yet still answers; what changes files will say so. */
  async begin(): Promise<void> {
    const { context, run } = this.options;
    const { startMessageId, workDir, sessionId = null } = run;
    if (!startMessageId) return;
    try {
      await fileHistoryOf(context).begin(workDir, startMessageId, sessionId);
      this.tellForgotten();
    } catch (error) {
      console.error('[Agent] 记录文件快照失败:', error);
    }
  }

  /** Keeps what a call is about to change; rejects where that can't be done. Ends with the signal. */
  async before(call: ChangingCall, signal: AbortSignal): Promise<End> {
    const { taskId } = this.options;
    if (!taskId) return async () => {};
    const ends = [await this.keepTargets(taskId, call.targets, signal)];
    if (startsProgram(call)) ends.push(await this.keepNamed(taskId, call, signal));
    if (startsProgram(call) && !call.isWithin) ends.push(await this.watch(taskId, call));
    return async () => {
      for (const end of ends) await end();
    };
  }

  /** What programs that are still at work change until now is the task's. */
  async end(): Promise<void> {
    for (const end of this.lateEnds.splice(0)) await end();
  }

  private async keepTargets(taskId: string, targets: readonly TargetPath[], signal: AbortSignal): Promise<End> {
    const history = fileHistoryOf(this.options.context);
    // Its file may have been busy when the task began.
    if (history.pathsSince(taskId) === null) await this.begin();
    await this.noticed(history.keep(taskId, targets, signal));
    this.tellForgotten();
    return () => this.tried(history.written(taskId, targets));
  }

  /** The same for a program, as far as it is asked for by name. */
  private async keepNamed(taskId: string, { name, args, command }: ChangingCall, signal: AbortSignal): Promise<End> {
    const { toolContext, context } = this.options;
    const { workDir } = this;
    const { asked, beside, free } = await namedFiles(args, workDir, guardFromContext(toolContext));
    const isAsked = new Set(asked.map(({ path }) => path));
    const isNamed = fileNamer(args, workDir, command?.wholeFolders);
    const isMeant = async (path: string): Promise<boolean> => isAsked.has(path) || isNamed(path);
    const keep = async (targets: readonly TargetPath[], places: readonly string[]): Promise<End> => {
      const found = { free: places, isMeant };
      const end = await this.noticed(fileHistoryOf(context).keepForNow(taskId, targets, found, signal));
      return () => this.tried(end());
    };
    if (!worksOn(name, args)) return keep([...asked, ...beside], free);
    this.lateEnds.push(await keep(asked, free));
    return keep(beside, []);
  }

  /** Notes what a program changes besides. */
  private async watch(taskId: string, { name, args }: ChangingCall): Promise<End> {
    const { context, run } = this.options;
    const { workDir } = this;
    // In a terminal it works on when the call has ended.
    const end = name === 'terminal' ? async () => null : await watchFolder(workDir, foldersElsewhere(args, workDir));
    return async () => {
      const changes = await end();
      await this.tried(fileHistoryOf(context).note(taskId, changes, wordsOf(args)));
      if (changes) await run.onProgramChanges?.(changes);
    };
  }

  private get workDir(): string {
    const { workDir } = this.options.run;
    return resolveRealPath(workDir) ?? workDir;
  }

  private tellForgotten(): void {
    const time = fileHistoryOf(this.options.context).hearForgotten();
    if (time > 0) this.options.send({ type: 'notice', message: `${timeName(time)}${COPIES_GONE}` });
  }

  /** The user hears of copies that take long. */
  private async noticed<T>(keeping: Promise<T>): Promise<T> {
    const timer = setTimeout(() => this.options.send({ type: 'notice', message: KEEPING }), QUIET_MS);
    try {
      return await keeping;
    } finally {
      clearTimeout(timer);
    }
  }

  /** The call has ended, whatever becomes of what is noted about it. */
  private tried(noting: Promise<void>): Promise<void> {
    return noting.catch((error) =>
      this.options.context.log.warn('[Agent] 没能记下命令改了哪些文件:', errorMessage(error)),
    );
  }
}
