import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { ChatAction } from './actions';
import { textOf, trimmedText } from './fields';

const fieldsOf = ({ type: _, ...fields }: ChatAction): [string, string][] =>
  Object.entries(fields).map(([name, value]) => [name, trimmedText(value)]);

/** In how many fields two actions of one kind say the same; -1 for actions of different kinds. */
function likeness(one: ChatAction, other: ChatAction): number {
  if (one.type !== other.type) return -1;
  return fieldsOf(one).filter(([name, text]) => text !== '' && text === trimmedText(other[name])).length;
}

/** The place of the action that is most like this one, the last of several; -1: none is of its kind. */
export function mostLike(action: ChatAction, others: readonly ChatAction[]): number {
  const all = others.map((other) => likeness(action, other));
  const most = Math.max(-1, ...all);
  return most < 0 ? -1 : all.lastIndexOf(most);
}

/** The texts by which the user may name what an action is about. */
const namesOf = ({ type: _, ...fields }: ChatAction): string[] =>
  ['note', 'text', 'title', 'name', 'category', 'tasks'].flatMap((field) =>
    [fields[field]].flat().map((value) => (isRecord(value) ? textOf(value.text) : trimmedText(value))),
  );

export const isNamedIn = (text: string, action: ChatAction): boolean =>
  namesOf(action).some((name) => name.length > 1 && text.includes(name));

/** Models change a record that isn't there yet: then the action that makes it is meant. null: it isn't. */
export function amended(made: ChatAction, change: ChatAction): ChatAction | null {
  const [deed, thing] = [/^(?:update|edit)_/, made.type.replace(/^add_/, '')];
  if (!made.type.startsWith('add_') || !deed.test(change.type) || change.type.replace(deed, '') !== thing) return null;
  const word = trimmedText(change.note_keyword ?? change.note_title);
  if (word && !namesOf(made).some((name) => name && (name.includes(word) || word.includes(name)))) return null;
  const news: JsonRecord = Object.fromEntries(
    fieldsOf(change).flatMap(([name, text]) => (name.startsWith('new_') && text ? [[name.slice(4), text]] : [])),
  );
  return Object.keys(news).length > 0 ? { ...made, ...news } : null;
}
