/*
 * Gathers the state of the agent pages into one request and has the main process write it out as a
 * diagnostics log. The recorded tasks are read from the stored histories first, then the user
 * chooses among them, and only then is the request built and sent. The outcome is told in a toast,
 * except when the user backs out.
 */
import { errorMessage } from '../../../../base/data/shared/objects';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { DiagnosticsRequest } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import { showToast } from '../../../../shell/ui/page/toast';
import { autonomyLevel } from '../../../shared/agent-settings';
import { exportedTasks, type RecordedTask, recordedTasks } from '../../shared/recorded-tasks';
import { createAgentStats } from '../../shared/task-stats';
import { activeModel } from '../composer/model-choice';
import { grants } from '../confirm/grants';
import { conversation } from '../conversations/conversation';
import { getSessions } from '../conversations/sessions';
import { tasks } from '../tasks/running-tasks';
import { workspace } from '../workspace/workspace';
import { chooseTasks } from './choose-tasks';

/** What a developer needs to find a fault, without secrets. The user says for which tasks, and where it goes. */
export async function exportDiagnostics(): Promise<void> {
  const recorded = await readTasks();
  // With no recorded task there is nothing to choose, so the dialog is skipped and the export
  // covers all.
  const chosen = recorded.length > 0 ? await chooseTasks(recorded) : 'all';
  // Only null ends here, without a toast.
  if (!chosen) return;
  showToast('正在生成诊断日志...', 'info');
  try {
    // null in the request stands for all tasks; a choice is first converted by exportedTasks.
    const request = requestFor(chosen === 'all' ? null : exportedTasks(chosen));
    const answer = await bridge!.ipc.invoke('agent-export-diagnostics', request);
    // A cancelled answer matches neither branch, so it shows nothing.
    if (answer.success) showToast(`已导出诊断日志${answer.fallback ? '（zip 失败，降级为 txt）' : ''}：${answer.path}`);
    else if (!('cancelled' in answer)) showToast(`导出失败：${answer.error || '未知错误'}`, 'error');
  } catch (error) {
    console.error('[Agent] 导出诊断日志失败:', error);
    showToast(`导出失败：${errorMessage(error)}`, 'error');
  }
}

/** A conversation that can't be read has none. */
async function readTasks(): Promise<RecordedTask[]> {
  // A failed read and a missing history both become an empty list, so one bad conversation can't
  // make Promise.all reject.
  const read = async (id: string) => (await Store.read(`agentChatHistory_${id}`).catch(() => undefined)) ?? [];
  return recordedTasks(await Promise.all(Object.keys(getSessions()).map(read)));
}

/**
 * Taken at the moment of the call, after the dialog. The entries are copied into a new array, and
 * without a latest task fresh stats fill the place.
 */
const requestFor = (exportTasks: DiagnosticsRequest['exportTasks']): DiagnosticsRequest => ({
  sessionHistory: [...conversation.entries],
  agentStats: tasks.latest?.stats ?? createAgentStats(),
  model: activeModel().model || Store.load('aiConfig')?.model || null,
  workDir: workspace.path,
  autonomyLevel: autonomyLevel(Store.load('agentConfig')),
  sessionPermissions: grants.all,
  sessionId: conversation.id,
  exportTasks,
});
