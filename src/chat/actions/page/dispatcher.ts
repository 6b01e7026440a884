import { errorMessage, isRecord, ownValue } from '../../../base/data/shared/objects';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import type { ChatAction } from '../shared/actions';
import { NotFound, Refusal } from '../shared/fields';
import { ACTION_KINDS } from './kinds';
import type { ActionKind, Plan } from './kinds/kind';
import { unplaced } from './unplaced';

/** The names of fields that aren't written with "_". Models mix both. */
const JOINED_NAMES = ['dueDate', 'bodyFat', 'taskId', 'taskName'];
const withUnderscores = (name: string): string => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
const FIELD_NAMES = new Map(JOINED_NAMES.map((name) => [withUnderscores(name), name]));

function withKnownNames(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withKnownNames);
  if (!isRecord(value)) return value;
  const fields = Object.entries(value).map(([name, content]) => {
    const plain = withUnderscores(name);
    return [FIELD_NAMES.get(plain) ?? plain, withKnownNames(content)];
  });
  return Object.fromEntries(fields);
}

export const kindOf = ({ type }: ChatAction): ActionKind | undefined => ownValue<ActionKind>(ACTION_KINDS, type);

/** What an action means now, or why it can't be done. */
export type Meaning = { plan: Plan; problem?: undefined } | { plan?: undefined; problem: unknown };

export function meaningOf(proposed: ChatAction, now: Date): Meaning {
  try {
    const kind = kindOf(proposed);
    if (!kind) throw new Refusal('还不会做这件事');
    const action = withKnownNames(proposed) as ChatAction;
    const plan = kind.plan(action, now);
    return { plan: { ...plan, leftOut: [...(plan.leftOut ?? []), ...unplaced(action, kind, plan)] } };
  } catch (problem) {
    return { problem };
  }
}

export const reasonOf = (error: unknown): string => (error instanceof Refusal ? error.message : '出了点问题');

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

function run(action: ChatAction, { plan, problem }: Meaning): Outcome {
  try {
    if (!plan) throw problem;
    return { problem: null, kept: keeping(() => plan.act()).kept };
  } catch (error) {
    console.warn('[chat] 操作没有完成:', kindOf(action)?.label, errorMessage(error));
    return { problem: reasonOf(error), kept: Promise.resolve(false) };
  }
}

/**
 * Carries out the actions in their order, each on its own: a failed one undoes and stops nothing. All are read before any
 * is done, so that none means what another has just made, but for those that say so.
 */
function runAll(actions: readonly ChatAction[], now: Date): Outcome[] {
  const meanings = actions.map((action) => meaningOf(action, now));
  const outcomes = actions.map((action, index) => {
    const meaning = meanings[index]!;
    const isLate = isYetToBeMade(action, meaning, actions.slice(0, index));
    return run(action, isLate ? meaningOf(action, now) : meaning);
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
 * done, or why it isn't.
 */
export function carryOut(actions: readonly ChatAction[], now: Date): Promise<(string | null)[]> {
  const problems = runAll(actions, now).map(async ({ problem, kept }) =>
    (await kept) ? null : (problem ?? '没能存下来'),
  );
  return Promise.all(problems);
}
