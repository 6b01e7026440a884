import { errorMessage, ownValue } from '../../../base/data/shared/objects';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { ACTION_LABELS, type ActionType, type ChatAction } from '../shared/actions';
import { Refusal } from '../shared/fields';
import { assistantHandlers } from './handlers/assistant';
import { bodyHandlers } from './handlers/body';
import { checkInHandlers } from './handlers/check-ins';
import { diaryHandlers } from './handlers/diaries';
import type { HandlersOf } from './handlers/handler';
import { moneyHandlers } from './handlers/money';
import { profileHandlers } from './handlers/profile';
import { stickyHandlers } from './handlers/sticky-notes';
import { studyHandlers } from './handlers/study';
import { taskHandlers } from './handlers/tasks';

const ACTION_HANDLERS: HandlersOf<ActionType> = {
  ...taskHandlers,
  ...diaryHandlers,
  ...studyHandlers,
  ...stickyHandlers,
  ...moneyHandlers,
  ...checkInHandlers,
  ...profileHandlers,
  ...assistantHandlers,
  ...bodyHandlers,
};

/** Carries out one action; null, or why it wasn't done. */
function run(action: ChatAction): string | null {
  try {
    const handler = ownValue(ACTION_HANDLERS, action.type);
    if (!handler) throw new Refusal('还不会做这件事');
    handler(action);
    return null;
  } catch (error) {
    console.warn('[chat] 操作没有完成:', ownValue(ACTION_LABELS, action.type), errorMessage(error));
    return error instanceof Refusal ? error.message : '出了点问题';
  }
}

/**
 * Carries out the actions in their order, each on its own: a failed one undoes and stops nothing.
 * Gives for each one null, or why it wasn't done.
 */
export function runActions(actions: readonly ChatAction[]): (string | null)[] {
  const problems = actions.map(run);
  if (problems.includes(null)) refreshPages();
  return problems;
}

function refreshPages(): void {
  followUp(() => modules.updateWelcomeData?.());
  followUp(() => modules.renderBoard?.());
  followUp(() => modules.renderTaskList?.('daily'));
  followUp(() => modules.renderSidebar?.());
}

export function executeActions(actions: readonly ChatAction[]): { success: number; fail: number } {
  const fail = runActions(actions).filter((problem) => problem !== null).length;
  return { success: actions.length - fail, fail };
}
