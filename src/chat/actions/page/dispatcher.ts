import { errorMessage, ownValue } from '../../../base/data/shared/objects';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import type { ChatAction } from '../shared/actions';
import { Refusal } from '../shared/fields';
import { ACTION_KINDS } from './kinds';
import type { ActionKind, Plan } from './kinds/kind';

/** A `Refusal`: it can't be done now. */
export function planOf(action: ChatAction, now: Date): Plan {
  const kind = ownValue<ActionKind>(ACTION_KINDS, action.type);
  if (!kind) throw new Refusal('还不会做这件事');
  return kind.plan(action, now);
}

export const reasonOf = (error: unknown): string => (error instanceof Refusal ? error.message : '出了点问题');

interface Outcome {
  /** Why it wasn't done. */
  problem: string | null;
  /** Whether the disk has it. */
  kept: Promise<boolean>;
}

function run(action: ChatAction, now: Date): Outcome {
  try {
    const { kept } = keeping(() => planOf(action, now).act());
    return { problem: null, kept };
  } catch (error) {
    const { label } = ownValue<ActionKind>(ACTION_KINDS, action.type) ?? {};
    console.warn('[chat] 操作没有完成:', label, errorMessage(error));
    return { problem: reasonOf(error), kept: Promise.resolve(false) };
  }
}

/** Carries out the actions in their order, each on its own: a failed one undoes and stops nothing. */
function runAll(actions: readonly ChatAction[], now: Date): Outcome[] {
  const outcomes = actions.map((action) => run(action, now));
  if (outcomes.some(({ problem }) => problem === null)) refreshPages();
  return outcomes;
}

function refreshPages(): void {
  followUp(() => modules.renderBoard?.());
  followUp(() => modules.renderTaskList?.('daily'));
  followUp(() => modules.renderSidebar?.());
}

export function executeActions(actions: readonly ChatAction[]): { success: number; fail: number } {
  const fail = runAll(actions, new Date()).filter(({ problem }) => problem !== null).length;
  return { success: actions.length - fail, fail };
}

/**
 * Carries out what was proposed at `now`, at once, too; but the answer waits for the disk: null for each action that is
 * done, or why it isn't.
 */
export function carryOut(actions: readonly ChatAction[], now: Date): Promise<(string | null)[]> {
  const problems = runAll(actions, now).map(async ({ problem, kept }) =>
    (await kept) ? null : (problem ?? '没能存下来'),
  );
  return Promise.all(problems);
}
