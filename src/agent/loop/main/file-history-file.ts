import { recordOf } from '../../../base/data/shared/objects';
import { JsonFile } from '../../../base/files/main/json-file';
import { eachWithBreaks } from '../../../base/process/main/breaks';
import type { KeptFiles } from './file-history-restoring';

export interface TaskSnapshot {
  messageId: string;
  sessionId: string | null;
  startedAt: number; // ms
  trackedFileBackups: KeptFiles;
  /** What programs have changed without a copy: it can't come back. "": nobody knows what else. */
  lost?: string[];
  /** What they have made, and nobody had asked for by name: it stays. */
  left?: string[];
}

interface WorkspaceHistory {
  snapshots: TaskSnapshot[];
  trackedFiles: Record<string, never>;
  snapshotSequence: number;
  lastActiveAt: string; // ISO
}

export interface AgentFileHistory {
  version: number;
  workspaces: Record<string, WorkspaceHistory>;
}

/** `history.json`. A task may have changed tens of thousands of files: only what is new is put into words again. */
export class HistoryFile {
  private readonly file: JsonFile;
  private readonly texts = new WeakMap<KeptFiles, string>();
  private readonly stale = new WeakSet<KeptFiles>();
  private writing: Promise<void> = Promise.resolve();

  constructor(path: string) {
    const onDamaged = (aside: string): void => console.warn('[Agent] 文件快照历史已损坏，另存为', aside);
    this.file = new JsonFile(path, { onDamaged });
  }

  /** Throws while the file can't be read. */
  read(now: Date): AgentFileHistory {
    const workspaces = Object.entries(recordOf(recordOf(this.file.read()).workspaces));
    return {
      version: 1,
      workspaces: Object.fromEntries(workspaces.map(([path, workspace]) => [path, readWorkspace(workspace, now)])),
    };
  }

  /** To be called for all that has changed since the last writing. */
  changed(files: KeptFiles): void {
    this.stale.add(files);
  }

  /** Settles when the disk has what the history holds now. */
  write(history: AgentFileHistory): Promise<void> {
    const write = async (): Promise<void> => this.file.replace(await this.textOf(history));
    this.writing = this.writing.then(write, write);
    return this.writing;
  }

  private async textOf({ version, workspaces }: AgentFileHistory): Promise<string> {
    const texts: string[] = [];
    for (const [path, { snapshots, ...workspace }] of Object.entries(workspaces)) {
      const all: string[] = [];
      for (const { trackedFileBackups, ...snapshot } of snapshots)
        all.push(withField(snapshot, 'trackedFileBackups', await this.filesText(trackedFileBackups)));
      texts.push(`${JSON.stringify(path)}: ${withField(workspace, 'snapshots', `[\n${all.join(',\n')}\n]`)}`);
    }
    return withField({ version }, 'workspaces', `{\n${texts.join(',\n')}\n}`);
  }

  private async filesText(files: KeptFiles): Promise<string> {
    const known = this.texts.get(files);
    // What changes while the text is made is stale again.
    if (!this.stale.delete(files) && known !== undefined) return known;
    const texts: string[] = [];
    await eachWithBreaks(Object.keys(files), (path) => {
      texts.push(`${JSON.stringify(path)}: ${JSON.stringify(files[path])}`);
    });
    const text = `{\n${texts.join(',\n')}\n}`;
    this.texts.set(files, text);
    return text;
  }
}

/** The JSON text of an object with one more field, whose text is known. */
const withField = (fields: object, name: string, text: string): string =>
  `${JSON.stringify(fields).slice(0, -1)}, "${name}": ${text}}`;

export function readWorkspace(value: unknown, now: Date): WorkspaceHistory {
  const { snapshots, snapshotSequence, lastActiveAt } = recordOf(value) as Partial<WorkspaceHistory>;
  return {
    snapshots: Array.isArray(snapshots) ? snapshots : [],
    trackedFiles: {},
    snapshotSequence: snapshotSequence ?? 0,
    lastActiveAt: lastActiveAt ?? now.toISOString(),
  };
}
