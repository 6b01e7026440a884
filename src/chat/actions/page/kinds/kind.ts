import { cutText } from '../../../../base/data/shared/text';
import type { ChatAction } from '../../shared/actions';

/** What an action will do, as its fields and the user's records say now. */
export interface Plan {
  /** For the card: one line, and what that doesn't tell. */
  line: string;
  details?: readonly string[];
  /** The whole of a text that the line only begins. */
  text?: string;
  /** A `Refusal`, or any other error, means that it wasn't done. */
  act: () => void;
}

/** All about one kind of action that a reply can propose. */
export interface ActionKind {
  /** What the card calls it. */
  label: string;
  /** How the model is told of its fields. */
  fields: string;
  /**
   * The only reader of the fields, for the card and for the deed. A `Refusal`: it can't be done. `now` is when the action
   * was proposed: a card that is confirmed after midnight still writes the day that it shows.
   */
  plan: (action: ChatAction, now: Date) => Plan;
}

/** The beginning of a text behind `before`, and all of it where that leaves something out. */
export function opening(text: string, max: number, before = ''): Pick<Plan, 'line' | 'text'> {
  return { line: before + cutText(text, max, '…'), ...(text.length > max && { text }) };
}

/** What an action reaches: named in the line where it is one thing, below the word that means them where there are more. */
export function reached(names: readonly string[], word: string, line: (name: string) => string): Omit<Plan, 'act'> {
  return names.length === 1 ? { line: line(names[0]!) } : { line: line(word), details: names };
}
