import { eveningDay } from '../../../base/data/shared/dates';
import { Store } from '../../../shell/store/page/store';
import type { ExplainedCard } from '../../../shell/store/shared/records';

/** How many messages of the chat an explain-back may lie behind. */
const REACH = 20;

/** The explain-back in the chat. It lasts until its score, until its user speaks of something else, or until the night is over. */
export function beginExercise(cardId: string, message: string): void {
  keep({ cardId, message, isSent: false, date: eveningDay() });
}

const keep = (exercise: ExplainedCard): void => void Store.save('explainedCard', exercise);

export const endExercise = (): void => keep({ cardId: '', message: '', isSent: false });

export function activeExercise(): ExplainedCard | null {
  const exercise = Store.load('explainedCard');
  if (!exercise?.cardId) return null;
  if (exercise.date !== eveningDay()) {
    endExercise();
    return null;
  }
  const isThere = Store.load('aiChatHistory', [])
    .slice(-REACH)
    .some(({ content }) => content.includes(exercise.message));
  if (isThere === exercise.isSent) return exercise;
  if (isThere) keep({ ...exercise, isSent: true });
  else endExercise();
  return isThere ? exercise : null;
}

/** The text that began the explain-back under way, "" without one. */
export const activeMessage = (): string => activeExercise()?.message ?? '';
