import { createHash } from 'node:crypto';
import { isInRepository } from '../../../../base/files/main/in-repository';
import { readUserText } from '../../../../base/files/main/user-text';
import { runProgram } from '../../../../base/process/main/run-program';
import type { FoundNote } from '../../../../shell/bridge/shared/types';
import type { StoreFiles } from '../../../../shell/store/main/store-files';
import type { HeartbeatRegistry } from '../../../../shell/store/shared/records';
import { NOTE_FILE } from '../../../main/workspace-snapshot';
import { readingGitEnvironment } from '../../../security/main/reading/environment';
import { NO_PROGRAMS } from '../../../security/main/reading/git-environment';
import { notePath } from './note';

const GIT_MS = 5000;

const digest = (text: string): string => createHash('sha256').update(text).digest('hex');

/** Whether the user wants a note carried out: whoever clones a project gets its files, and maybe a note of a stranger's. */
export class NoteConsent {
  /** The note that each folder's question is about. */
  private readonly asked = new Map<string, string>();

  constructor(
    private readonly store: Pick<StoreFiles, 'read' | 'update'>,
    private readonly ask: (note: FoundNote) => void,
  ) {}

  /** Asks where nobody has said yes or no yet. A yes holds for later texts, too, unless they can come from elsewhere. */
  async isGiven(workspace: string, text: string): Promise<boolean> {
    const answer = this.answers()[workspace];
    const id = digest(text);
    if (answer && (answer.note === id || (answer.isYes && !(await isTracked(workspace))))) return answer.isYes;
    this.asked.set(workspace, id);
    this.ask({ workspace, text, id });
    return false;
  }

  /** False when the note has changed since the question: nobody has said yes to what it says now. */
  answer(workspace: string, id: string, isYes: boolean): boolean {
    if (this.asked.get(workspace) !== id) return false;
    if (isYes && digest(readUserText(notePath(workspace)) ?? '') !== id) return false;
    this.asked.delete(workspace);
    this.keep(workspace, { isYes, note: id });
    return true;
  }

  /** What the agent has written into the note needs no new yes. */
  accept(workspace: string, text: string): void {
    this.keep(workspace, { isYes: true, note: digest(text) });
  }

  private answers(): NonNullable<HeartbeatRegistry['noteAnswers']> {
    return ((this.store.read('heartbeatRegistry') ?? {}) as HeartbeatRegistry).noteAnswers ?? {};
  }

  private keep(workspace: string, answer: { isYes: boolean; note: string }): void {
    this.store.update('heartbeatRegistry', (stored) => ({
      ...stored,
      noteAnswers: { ...stored?.noteAnswers, [workspace]: answer },
    }));
  }
}

/** Whether the folder's repository holds the note, so that a pull can change it. What git can't tell counts as yes. */
async function isTracked(workspace: string): Promise<boolean> {
  if (!isInRepository(workspace)) return false;
  const args = ['ls-files', '--error-unmatch', '--', `:(icase)${NOTE_FILE}`];
  const env = readingGitEnvironment(workspace, NO_PROGRAMS);
  const found = await runProgram('git', args, { cwd: workspace, env, timeoutMs: GIT_MS }).catch(() => null);
  return found?.code !== 1;
}
