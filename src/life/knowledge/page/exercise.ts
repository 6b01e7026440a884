import { Store } from '../../../shell/store/page/store';

/** How many messages of the chat an explain-back may lie behind. */
const REACH = 20;

/** An explain-back in the chat. It lasts until its score, and once its message is sent, while that is in reach. */
interface FeynmanExercise {
  cardId: string;
  /** The message that began it. */
  message: string;
  isSent: boolean;
}

let exercise: FeynmanExercise | null = null;

export function beginExercise(cardId: string, message: string): void {
  exercise = { cardId, message, isSent: false };
}

export function endExercise(): void {
  exercise = null;
}

export function activeExercise(): FeynmanExercise | null {
  if (!exercise) return null;
  const { message, isSent } = exercise;
  const isThere = Store.load('aiChatHistory', [])
    .slice(-REACH)
    .some(({ content }) => content.includes(message));
  exercise = isThere || !isSent ? { ...exercise, isSent: isThere } : null;
  return exercise;
}

/** The text that began the explain-back under way, "" without one. */
export const activeMessage = (): string => activeExercise()?.message ?? '';
