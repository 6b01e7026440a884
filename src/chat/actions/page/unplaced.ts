import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { ChatAction } from '../shared/actions';
import { saidIn } from '../shared/fields';
import type { ActionKind, Plan } from './kinds/kind';
import { fieldsOf } from './understood';

/** What changes or removes a record is told beside it: there, other fields only say more of the old one. */
const WRITES_ANEW = /^(?:add|record|check)_/;
/** What a user may miss: no "pending" and no "t2". */
const MATTERS = /\p{Script=Han}|^[\d\s.:/-]+$/u;

/**
 * What an action would write under names that its kind doesn't have, such as a note for a task. Whoever confirms it would
 * take that for written.
 */
export function unplaced(action: ChatAction, kind: ActionKind, plan: Plan): string[] {
  if (!WRITES_ANEW.test(action.type)) return [];
  const known = new Set(fieldsOf(kind));
  const { line, details = [], text } = plan;
  const shown = [line, ...details, text].join('\n');
  const unread = (record: JsonRecord): string[] =>
    Object.entries(record).flatMap(([name, value]) => {
      if (known.has(name)) return Array.isArray(value) ? value.filter(isRecord).flatMap(unread) : [];
      const said = saidIn(value);
      return MATTERS.test(said) && !shown.includes(said) ? said : [];
    });
  return unread(action).map((said) => `「${said}」这里记不了，先不写`);
}
