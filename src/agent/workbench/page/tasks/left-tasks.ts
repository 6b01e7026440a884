import type { ResumableSession } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import type { AgentProcessEntry, SentPictures } from '../../../../shell/store/shared/records';
import { leftRecords, recordOfTask } from '../../shared/left-tasks';
import { conversation } from '../conversations/conversation';
import { getSessions } from '../conversations/sessions';
import { changeRecord } from './entries';
import { discardArchive, type Interrupted } from './interrupted';

/** Of the messages that asked for the task. Those that didn't go out themselves were described in the text. */
function picturesOf(taskId: string): SentPictures['pictures'] {
  const { entries } = conversation;
  return entries.flatMap((entry, index) => {
    const asked = entries[index - 1];
    if (entry.type !== 'process' || entry.messageId !== taskId || asked?.type === 'process') return [];
    return asked?.role === 'user' && asked.content === asked.displayContent
      ? conversation.picturesOf(asked.timestamp)
      : [];
  });
}

function taskOfRecord({ messageId: id, prompt, steps, left }: AgentProcessEntry): Interrupted {
  const { at: stoppedAt, typed, workspace } = left!;
  const pictures = picturesOf(id);
  return { id, typed, prompt, workspace, steps, images: pictures, pictures, stoppedAt };
}

export const taskOfArchive = ({ taskId, prompt, workDir }: ResumableSession): Interrupted => {
  return { id: taskId, typed: prompt, prompt, workspace: workDir, steps: [] };
};

/** Whether it goes on in the conversation on the page. */
const isHere = ({ sessionId }: ResumableSession): boolean =>
  !sessionId || sessionId === conversation.id || !getSessions()[sessionId];

/** What can be gone on with. */
class LeftTasks {
  /** Those that were cut off by the end of the application, in all conversations, the newest first. */
  cutOff: readonly ResumableSession[] = [];

  /** Of the conversation on the page. */
  get cutOffHere(): Interrupted[] {
    return this.cutOff.filter(isHere).map(taskOfArchive);
  }

  /** The newest that the user has stopped or seen fail in the conversation on the page. */
  get stopped(): Interrupted | null {
    const [newest] = leftRecords(conversation.entries);
    return newest ? taskOfRecord(newest) : null;
  }

  /** Nobody goes on with it any more. */
  async drop(taskId: string): Promise<void> {
    const record = recordOfTask(conversation.entries, taskId);
    if (record) changeRecord(record, { isOver: true });
    await discardArchive(taskId);
  }
}

export const leftTasks = new LeftTasks();

/** Earlier versions kept the stopped task of a conversation beside it. */
export async function takeOverLastTask(): Promise<void> {
  const { id, entries } = conversation;
  const key = `agentLastTaskState_${id}` as const;
  const state = await Store.read(key).catch(() => null);
  if (!state || id !== conversation.id) return;
  const record = state.completedWork && recordOfTask(entries, state.completedWork.messageId);
  const { timestamp: at, prompt: typed, workspace } = state;
  if (record && !record.left) changeRecord(record, { left: { at, typed, workspace } });
  void Store.invalidate(key);
}
