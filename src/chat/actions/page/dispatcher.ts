import { errorMessage, ownValue } from '../../../base/data/shared/objects';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import type { Ms } from '../../../shell/store/shared/records';
import type { ChatAction } from '../shared/actions';
import { NotFound, Refusal, Unclear } from '../shared/fields';
import { wordsOf } from './action-words';
import { ACTION_KINDS } from './kinds';
import type { ActionKind, IdOf, Plan } from './kinds/kind';
import { understood } from './understood';
import { unplaced } from './unplaced';

export const kindOf = ({ type }: ChatAction): ActionKind | undefined => ownValue<ActionKind>(ACTION_KINDS, type);

/** What an action means now, or why it can't be done. */
export type Meaning = { plan: Plan; problem?: undefined } | { plan?: undefined; problem: unknown };

export function meaningOf(action: ChatAction, now: Date): Meaning {
  try {
    const kind = kindOf(action);
    if (!kind) throw new Unclear('还不会做这件事');
    const plan = kind.plan(action, now);
    return { plan: { ...plan, leftOut: [...(plan.leftOut ?? []), ...unplaced(action, kind, plan)] } };
  } catch (problem) {
    return { problem };
  }
}

export const reasonOf = (error: unknown): string => (error instanceof Refusal ? error.message : '出了点问题');

/** What an action is about, in words for people. */
export const lineOf = (action: ChatAction, now: Date): string =>
  meaningOf(action, now).plan?.line ?? `${kindOf(action)?.label ?? '其他'} ${wordsOf(action)}`;

/** What is wrong with the form of an action, whatever the user's records are; "" for nothing. */
export function faultOf(action: ChatAction, now: Date): string {
  const { problem } = meaningOf(action, now);
  return problem instanceof Unclear ? problem.message : '';
}

/** The actions after which there is something, or something by another name. */
const MAKES = /^(?:add|rename|edit)_/;

/** Whether what an action is about is still missing, and an earlier one of the same card makes it. */
export function isYetToBeMade(action: ChatAction, { problem }: Meaning, earlier: readonly ChatAction[]): boolean {
  const isMade = earlier.some(({ type }) => typeof type === 'string' && MAKES.test(type));
  return isMade && problem instanceof NotFound && kindOf(action)?.follows === true;
}

interface Outcome {
  /** Why it wasn't done. */
  problem: string | null;
  /** Whether the disk has it. */
  kept: Promise<boolean>;
}

function run(action: ChatAction, { plan, problem }: Meaning, idOf: IdOf): Outcome {
  try {
    if (!plan) throw problem;
    return { problem: null, kept: keeping(() => plan.act(idOf)).kept };
  } catch (error) {
    console.warn('[chat] 操作没有完成:', kindOf(action)?.label, errorMessage(error));
    return { problem: reasonOf(error), kept: Promise.resolve(false) };
  }
}

/**
 * Carries out the actions in their order, each on its own: a failed one undoes and stops nothing. All are read before any
 * is done, so that none means what another has just made, but for those that say so.
 */
function runAll(proposed: readonly ChatAction[], now: Date, made: readonly Ms[] = []): Outcome[] {
  const actions = proposed.map(understood);
  const meanings = actions.map((action) => meaningOf(action, now));
  const outcomes = actions.map((action, index) => {
    const meaning = meanings[index]!;
    const isLate = isYetToBeMade(action, meaning, actions.slice(0, index));
    const idOf: IdOf = (prefix, place = 0) => (made[index] ? `${prefix}${made[index]}_${place}` : undefined);
    return run(action, isLate ? meaningOf(action, now) : meaning, idOf);
  });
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
 * done, or why it isn't. `made`: for each the time in the ids of what it makes.
 */
export function carryOut(actions: readonly ChatAction[], now: Date, made?: readonly Ms[]): Promise<(string | null)[]> {
  const problems = runAll(actions, now, made).map(async ({ problem, kept }) =>
    (await kept) ? null : (problem ?? '没能存下来'),
  );
  return Promise.all(problems);
}
