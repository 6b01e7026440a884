import { existsSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { errorMessage, recordOf } from '../../../../base/data/shared/objects';
import { timerMs } from '../../../../base/data/shared/timers';
import { inPresentEpoch } from '../../../../base/files/main/epoch';
import { readUserText } from '../../../../base/files/main/user-text';
import type { Log } from '../../../../shell/log/main/log';
import type { StoreFiles } from '../../../../shell/store/main/store-files';
import type { HeartbeatRegistry } from '../../../../shell/store/shared/records';
import { diffSnapshots, formatChangeSummary, quickHash, type Snapshot } from '../../../main/workspace-snapshot';
import type { Notify } from '../unwatched-run';
import { goesOn, type NoteTask, notePath, splitNote } from './note';
import type { NoteConsent } from './note-consent';

const FIRST_BEAT_MS = 8000;
const DEFAULT_MINUTES = 30;

export type Files = [path: string, fingerprint: string][];

interface HeartbeatOptions {
  store: Pick<StoreFiles, 'read' | 'update'>;
  log: Log;
  now(): Date;
  notify: Notify;
  snapshot(workspace: string): Promise<Files>;
  /** Whether the agent was at work at that moment: what it changed is no news. */
  wasAtWork(moment: number): boolean;
  /** Only there a note is carried out. */
  isPicked(workspace: string): boolean;
  consent: NoteConsent;
  runNote(task: NoteTask): Promise<void>;
  isQuitting(): boolean;
}

/** Looks at the Agent's workspace now and then: tells what has changed there, and has the user's note carried out. */
export class Heartbeat {
  private timer: NodeJS.Timeout | undefined;
  private isBeating = false;

  constructor(private readonly options: HeartbeatOptions) {}

  /** Later beats come at whole multiples of the interval, such as each half hour. */
  start(): void {
    const { enabled, intervalMinutes } = this.settings();
    const { log, now } = this.options;
    if (!enabled) {
      log.info('[heartbeat] 心跳已关闭（heartbeatConfig.json enabled=false）');
      return;
    }
    const interval = timerMs(intervalMinutes * 60_000);
    const wait = (ms: number): void => {
      this.timer = setTimeout(() => {
        void this.beat();
        wait(interval - (now().getTime() % interval));
      }, ms).unref();
    };
    wait(FIRST_BEAT_MS);
    log.info(`[heartbeat] 心跳已启动，间隔 ${intervalMinutes} 分钟`);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.options.log.info('[heartbeat] 心跳已停止');
  }

  private settings() {
    let stored: Record<string, unknown> = {};
    try {
      stored = recordOf(this.options.store.read('heartbeatConfig'));
    } catch (error) {
      this.options.log.warn('[heartbeat] 读取设置失败:', errorMessage(error));
    }
    const minutes = Number.parseInt(String(stored.intervalMinutes), 10);
    return { enabled: stored.enabled !== false, intervalMinutes: minutes >= 1 ? minutes : DEFAULT_MINUTES };
  }

  /** Looks at the Agent's folder, unless another is meant. Never rejects. One that comes while another is under way is left out. */
  beat(folder?: string): Promise<void> {
    return inPresentEpoch(() => this.beatNow(folder));
  }

  private async beatNow(folder?: string): Promise<void> {
    if (this.isBeating) return;
    this.isBeating = true;
    try {
      const workspace = folder ?? this.options.store.read('agentCurrentWorkspace');
      if (workspace && typeof workspace === 'string' && existsSync(workspace)) await this.lookAt(workspace);
      else this.options.log.info('[heartbeat] 无有效工作区，跳过本轮');
    } catch (error) {
      this.options.log.error('[heartbeat] 本轮心跳失败:', errorMessage(error));
    } finally {
      this.isBeating = false;
    }
  }

  private async lookAt(workspace: string): Promise<void> {
    const { store, snapshot, isQuitting } = this.options;
    const registry = (store.read('heartbeatRegistry') ?? {}) as HeartbeatRegistry;
    const files = await snapshot(workspace);
    // Files of another folder tell nothing of this one.
    const isSame = (registry.deskWorkspace ?? workspace) === workspace;
    const changes = this.tellChanges(workspace, isSame ? filesOf(registry.deskSnapshot) : null, new Map(files));
    const after: HeartbeatRegistry = { deskSnapshot: files, deskWorkspace: workspace };
    const text = readUserText(notePath(workspace));
    const handledHash = registry.jianHashes?.[workspace] ?? registry.jianHash;
    const isNew = text !== null && quickHash(text) !== handledHash;
    if (isNew && !ordersIn(text)) after.jianHashes = { ...registry.jianHashes, [workspace]: quickHash(text) };
    else if (isNew && this.options.isPicked(workspace) && (await this.options.consent.isGiven(workspace, text))) {
      this.options.log.info('[heartbeat] 笺有变化，开始执行');
      await this.options.runNote({ workspace, text, changes, files: files.map(([path]) => path) });
      if (isQuitting()) return;
      // What the agent has written is no news to the user.
      after.deskSnapshot = await snapshot(workspace);
      const hasChangedFiles = !isDeepStrictEqual(files, after.deskSnapshot);
      const handled = handledText(workspace, text);
      const isDone = !goesOn(text, handled, hasChangedFiles);
      after.jianHashes = { ...registry.jianHashes, [workspace]: isDone ? quickHash(handled) : '' };
      this.options.consent.accept(workspace, handled);
    }
    store.update('heartbeatRegistry', (stored) => ({ ...stored, ...after }));
  }

  private tellChanges(workspace: string, before: Snapshot | null, now: Snapshot): string {
    const { added, modified, removed } = diffSnapshots(before, now);
    const isNews = (path: string): boolean => !this.options.wasAtWork(lastChangeAt(join(workspace, path)));
    const diff = { added: added.filter(isNews), modified: modified.filter(isNews), removed: removed.filter(isNews) };
    const summary = formatChangeSummary(diff);
    if (!summary) return '';
    const count = diff.added.length + diff.modified.length + diff.removed.length;
    this.options.log.info(`[heartbeat] 工作区变化 ${count} 项`);
    this.options.notify('工作区有变化', summary);
    return summary;
  }
}

/** Of what is gone, the folder tells it that it lay in. */
function lastChangeAt(path: string): number {
  const stat = statSync(path, { throwIfNoEntry: false });
  return stat?.ctimeMs ?? (dirname(path) === path ? 0 : lastChangeAt(dirname(path)));
}

/** null without a list of pairs: there is nothing to compare with. */
function filesOf(stored: unknown): Map<string, string> | null {
  const isPair = (entry: unknown) => Array.isArray(entry) && entry.length === 2;
  return Array.isArray(stored) && stored.every(isPair) ? new Map(stored) : null;
}

/** Agents like to tick off what they have done, which is no new order. */
const ordersIn = (text: string): string => splitNote(text).instructions.replace(/^(\s*[-*+] \[)[xX](?=\])/gm, '$1 ');

/** What the user has written meanwhile is still to be done: then the note counts as it was read. */
function handledText(workspace: string, read: string): string {
  const now = readUserText(notePath(workspace));
  return now && ordersIn(now) === ordersIn(read) ? now : read;
}
