import { msId } from '../../../../base/data/shared/ids';
import { Listeners } from '../../../../base/data/shared/listeners';
import { cutText } from '../../../../base/data/shared/text';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { keep, keeping } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { AgentSessionRecord, SessionId } from '../../../../shell/store/shared/records';
import { showConfirm } from '../../../../shell/ui/page/dialogs';
import { showToast } from '../../../../shell/ui/page/toast';
import { AUTO_ARCHIVE_DAYS, autoArchived, byLastUse, isOfJob, shouldAutoArchive } from '../../../shared/session-age';
import { composer } from '../composer/input-box';
import { tasks } from '../tasks/running-tasks';
import { conversation } from './conversation';

const NAME_LENGTH = 20;
const ARCHIVE_NOTICE_MS = 3000;

type Sessions = Readonly<Record<SessionId, AgentSessionRecord>>;

/** What takes a conversation out of the archive. */
export const IN_USE: Partial<AgentSessionRecord> = { archived: false, archivedAt: undefined };

/** The tasks of a conversation are gone; none of them can be gone on with. */
export const onForgotten = new Listeners<[]>();

/** By id. "default" has none. */
export const getSessions = (): Sessions => Store.load('agentSessions', {});

const save = (agentSessions: Sessions, then?: () => void): Promise<boolean> => keep({ agentSessions }, then);

/** A field set to undefined is removed. `then` waits for the disk. */
export async function changeSession(
  id: SessionId,
  change: Partial<AgentSessionRecord>,
  then?: () => void,
): Promise<boolean> {
  const sessions = getSessions();
  const session = sessions[id];
  return session !== undefined && save({ ...sessions, [id]: { ...session, ...change } }, then);
}

const sorted = (isWanted: (session: AgentSessionRecord) => boolean): AgentSessionRecord[] =>
  Object.values(getSessions()).filter(isWanted).sort(byLastUse);

/** Those that aren't archived, the one used last first. */
export const listSessions = (): AgentSessionRecord[] => sorted(({ archived }) => !archived);

export const listArchivedSessions = (): AgentSessionRecord[] => sorted(({ archived }) => archived === true);

/** A new record; the conversation that is open stays. */
export function createSession(name?: string): SessionId {
  const sessions = getSessions();
  const now = new Date();
  const id = msId('session_', now.getTime(), (taken) => taken in sessions);
  const record: AgentSessionRecord = {
    id,
    name: cutText(name || `会话 ${Object.keys(sessions).length + 1}`, NAME_LENGTH),
    createdAt: now.toISOString(),
    lastActiveAt: now.toISOString(),
    messageCount: 0,
    permissions: { write: false, exec: false },
  };
  save({ ...sessions, [id]: record });
  return id;
}

/** A running task writes into its conversation. true: the user was told so. */
function isBusy(what: string): boolean {
  if (tasks.isLocked) showToast(`Agent 正在执行中，请等待完成后再${what}`, 'warning');
  return tasks.isLocked;
}

/** false: another one was asked for meanwhile, or it can't be read, which the user is told. */
export async function openSession(id: SessionId): Promise<boolean> {
  try {
    return await conversation.open(id);
  } catch (error) {
    console.warn('[Agent] 读取会话失败:', error);
    showToast('这个会话没能读出来，请再试一次', 'error');
    return false;
  }
}

async function open(id: SessionId, done: string, kept?: Promise<boolean>): Promise<void> {
  if (!(await openSession(id))) return;
  composer.box.focus({ preventScroll: true });
  if ((await kept) !== false) showToast(done);
}

export async function switchSession(id: SessionId): Promise<void> {
  if (id === conversation.wanted) return;
  if (isBusy('切换会话')) return;
  const session = getSessions()[id];
  if (session) await open(id, `已切换到：${session.name}`);
  else showToast('会话不存在', 'warning');
}

/** false: not while a task runs. */
export async function startNewSession(): Promise<boolean> {
  if (isBusy('创建新会话')) return false;
  const { id: last } = conversation;
  const { answer: id, kept } = keeping(() => createSession());
  await open(id, '新会话已创建', kept);
  if (!(await kept) && conversation.id === id) await conversation.open(last);
  return true;
}

const historyOf = (id: SessionId) => `agentChatHistory_${id}` as const;
const lastTaskOf = (id: SessionId) => `agentLastTaskState_${id}` as const;
const picturesOf = (id: SessionId) => `agentPictures_${id}` as const;

/** Whoever deletes what was said doesn't want to go on with it: nothing is left of its tasks. */
async function forgetTasksOf(id: SessionId): Promise<boolean> {
  try {
    const entries = (await Store.read(historyOf(id))) ?? [];
    const ids = entries.flatMap((entry) => (entry.type === 'process' ? entry.messageId : []));
    const answer = await bridge?.ipc.invoke('agent-forget-conversation', id, ids);
    return answer?.success !== false;
  } catch (error) {
    console.warn('[Agent] 删除任务存档失败:', error);
    return false;
  }
}

const forgetWords = async (id: SessionId): Promise<boolean> =>
  (await Promise.all([historyOf(id), lastTaskOf(id), picturesOf(id)].map((key) => Store.invalidate(key)))).every(
    Boolean,
  );

/** false: not while a task runs, or the disk refused it. */
export async function clearSession(): Promise<boolean> {
  if (isBusy('清空会话')) return false;
  const { id } = conversation;
  const isGone = (await forgetTasksOf(id)) && (await forgetWords(id));
  if (!isGone) showToast('会话没能清空，请再试一次', 'error');
  else {
    onForgotten.emit();
    await open(id, '会话已清空');
  }
  return isGone;
}

export function renameSession(id: SessionId, name: string, then?: () => void): void {
  if (name.trim()) changeSession(id, { name: cutText(name.trim(), NAME_LENGTH), isNamed: true }, then);
}

export function archiveSession(id: SessionId): void {
  if (isCurrent(id, '归档')) return;
  changeSession(id, { archived: true, archivedAt: new Date().toISOString() }, () => showToast('会话已归档'));
}

/** It counts as used: else the next start would archive it again. */
export function unarchiveSession(id: SessionId): void {
  changeSession(id, { ...IN_USE, lastActiveAt: new Date().toISOString() }, () => showToast('会话已恢复'));
}

export async function deleteSession(id: SessionId, done = '会话已删除'): Promise<void> {
  if (isCurrent(id, '删除')) return;
  if (!(await forgetTasksOf(id))) return showToast('会话没能删除，请再试一次', 'error');
  onForgotten.emit();
  const { [id]: _gone, ...others } = getSessions();
  // A conversation that stays in the list keeps what was said in it.
  save(others, async () => {
    if (await forgetWords(id)) showToast(done);
    else showToast('会话已移出列表，但里面的对话没能从硬盘上删掉', 'error');
  });
}

/** Nothing leads back: the user says so first. false: they don't want it gone. */
export async function askToDelete({ id, name }: AgentSessionRecord): Promise<boolean> {
  const question = `确定要删除会话「${name || '未命名'}」吗？此操作不可恢复。`;
  const isMeant = await showConfirm(question, '删除会话');
  if (isMeant) void deleteSession(id);
  return isMeant;
}

function isCurrent(id: SessionId, what: string): boolean {
  if (id === conversation.id) showToast(`不能${what}当前会话`, 'warning');
  return id === conversation.id;
}

/** At the start: what nobody has used for a week makes room. */
export function archiveStaleSessions(): void {
  const now = new Date();
  const sessions = getSessions();
  const stale = Object.values(sessions).filter(
    (session) => session.id !== conversation.id && shouldAutoArchive(session, now),
  );
  if (stale.length === 0) return;
  const own = stale.filter(({ id }) => !isOfJob(id));
  const notice = `已自动归档 ${own.length} 个超过 ${AUTO_ARCHIVE_DAYS} 天未活跃的对话 · 设置 → Agent → 已归档对话 可恢复`;
  save({ ...sessions, ...Object.fromEntries(stale.map((session) => [session.id, autoArchived(session, now)])) }, () =>
    setTimeout(() => own.length > 0 && showToast(notice, 'info'), ARCHIVE_NOTICE_MS),
  );
}
