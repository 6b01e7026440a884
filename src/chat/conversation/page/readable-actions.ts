import { faultOf } from '../../actions/page/dispatcher';
import { understood } from '../../actions/page/understood';
import type { ChatAction } from '../../actions/shared/actions';
import { hasBrokenActions, parseReply, withActionsOf, withEnds } from '../../actions/shared/reply';
import { END_EXPLANATION, faultNote } from '../shared/hidden-notes';

/** Kept without a question: the reply says so, and one press forgets it. */
const isMemory = ({ type }: ChatAction): boolean => type === 'save_memory';

/** What the user is asked about. */
export const offersIn = (actions: readonly ChatAction[] | null): ChatAction[] =>
  (actions ?? []).map(understood).filter((action) => !isMemory(action) && action.type !== END_EXPLANATION);

/** What she keeps of it by herself. */
export const memoriesIn = (actions: readonly ChatAction[] | null): ChatAction[] =>
  (actions ?? []).map(understood).filter(isMemory);

/** What is wrong with the form of a reply's actions, in words for the model. */
function faultsIn(raw: string, asked: Date): string[] {
  const whole = withEnds(raw);
  const faults = offersIn(parseReply(whole).actions).flatMap((action) => {
    const fault = faultOf(action, asked);
    return fault ? `${action.type}：${fault}` : [];
  });
  return hasBrokenActions(whole) ? [...faults, '有一段不是完整的 JSON'] : faults;
}

/**
 * A reply whose actions can be read, if need be after the model was told once what is wrong with their form: `again` asks
 * it. Of that answer nothing but the actions counts.
 */
export async function withReadableActions(
  raw: string,
  asked: Date,
  again: (note: string) => Promise<string>,
): Promise<string> {
  const faults = faultsIn(raw, asked);
  if (faults.length === 0) return raw;
  const other = await again(faultNote(faults)).catch(() => '');
  const isBetter = parseReply(withEnds(other)).actions !== null && faultsIn(other, asked).length === 0;
  return isBetter ? withActionsOf(other, raw) : raw;
}

/** Why nothing of what a reply offers can be written, for the user; "" when some of it can, or nothing is offered. */
export function whyUnwritten(raw: string, asked: Date): string {
  const whole = withEnds(raw);
  const faults = offersIn(parseReply(whole).actions).map((action) => faultOf(action, asked));
  if (faults.includes('')) return '';
  if (faults.length > 0) return [...new Set(faults)].join('，');
  return hasBrokenActions(whole) ? '刚才没写完整，再说一次就好' : '';
}
