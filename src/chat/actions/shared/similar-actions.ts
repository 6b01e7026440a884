import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { ChatAction } from './actions';
import { dayOf, saidIn, textOf, trimmedText } from './fields';

const fieldsOf = ({ type: _, ...fields }: ChatAction): [string, string][] =>
  Object.entries(fields).map(([name, value]) => [name, trimmedText(value)]);

/** Two things that have nothing to do with each other say the same here. */
const COMMON = ['txn_type', 'category', 'date', 'dueDate', 'time', 'period', 'priority', 'repeat', 'color', 'unit'];

/** How much two actions of one kind say the same; below 1: nothing that tells. */
function likeness(one: ChatAction, other: ChatAction): number {
  const same = fieldsOf(one).filter(([name, text]) => text !== '' && text === trimmedText(other[name]));
  return same.reduce((sum, [name]) => sum + (COMMON.includes(name) ? 0.01 : 1), 0);
}

/**
 * The place of the action that is most like this one, the last of several; -1: none is. `isSurelyOne`: one of its kind is
 * meant, however little they have in common.
 */
export function mostLike(action: ChatAction, others: readonly ChatAction[], isSurelyOne: boolean): number {
  const all = others.map((other) => (other.type === action.type ? likeness(action, other) : -1));
  const most = Math.max(isSurelyOne ? 0 : 1, ...all);
  return all.lastIndexOf(most);
}

/** "" for one that nobody understands. */
function dayIn(date: unknown, now: Date): string {
  try {
    return dayOf(date, now);
  } catch {
    return '';
  }
}

/** The texts by which the user may name what an action is about. */
const namesOf = ({ type: _, ...fields }: ChatAction): string[] =>
  ['note', 'text', 'title', 'name', 'category', 'tasks'].flatMap((field) =>
    [fields[field]].flat().map((value) => (isRecord(value) ? textOf(value.text) : trimmedText(value))),
  );

export const isNamedIn = (text: string, action: ChatAction): boolean =>
  namesOf(action).some((name) => name.length > 1 && text.includes(name));

/**
 * Models change a record that isn't there yet: then the action that makes it, `asked` for on its day, is meant. null: it
 * isn't.
 */
export function amended(made: ChatAction, asked: Date, change: ChatAction): ChatAction | null {
  const [deed, thing] = [/^(?:update|edit)_/, made.type.replace(/^add_/, '')];
  if (!made.type.startsWith('add_') || !deed.test(change.type) || change.type.replace(deed, '') !== thing) return null;
  const word = trimmedText(change.note_keyword ?? change.note_title ?? change.text);
  if (word && !namesOf(made).some((name) => name && (name.includes(word) || word.includes(name)))) return null;
  const day = saidIn(change.date) && dayIn(change.date, new Date());
  if (day && day !== dayIn(made.date, asked)) return null;
  const news: JsonRecord = Object.fromEntries(
    Object.entries(change).flatMap(([name, value]) =>
      name.startsWith('new_') && trimmedText(value) ? [[name.slice(4), value]] : [],
    ),
  );
  return Object.keys(news).length > 0 ? { ...made, ...news } : null;
}
