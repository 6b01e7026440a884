import { isRecord, type JsonRecord, ownValue } from '../../../base/data/shared/objects';
import { type SameNames, sameNames, underKnownNames } from '../../models/shared/known-names';
import type { ChatAction } from '../shared/actions';
import { ACTION_KINDS } from './kinds';
import type { ActionKind } from './kinds/kind';

/** What models call the things that actions do; each row begins with our word. */
const DEEDS = sameNames(
  'add create new record log save insert write make set',
  'update edit modify change correct revise reschedule postpone',
  'delete remove erase cancel',
  'complete finish done tick',
  'invoke call run use start',
);
const THINGS = sameNames(
  'transaction expense income bill payment spending purchase cost',
  'task todo reminder',
  'diary journal diary_entry journal_entry',
  'goal study_goal learning_goal',
  'study study_progress goal_progress learning_progress progress',
  'sticky note sticky_note',
  'sticky_folder folder note_folder',
  'mood emotion',
  'body_record weight body_data body_stats',
  'check_in checkin sign_in',
  'user_profile profile user_info',
  'custom_persona persona',
  'nickname user_name username',
);

/** What fields mean that stand under the names of other kinds; of those that a kind has, the first is meant. */
const FIELDS: SameNames = sameNames(
  'note_title title new_title',
  'title name subject heading',
  'new_content content text body',
  'new_text new_title new_content new_name',
  'note_keyword note keyword new_note',
  'new_amount amount price',
  'amount price cost money value sum total budget limit',
  'delta amount count increment value',
  'total target amount',
  'new_category category',
  'txn_type transaction_type kind direction',
  'dueDate new_dueDate new_date due deadline due_day',
  'time new_time clock remind_at reminder_time due_time',
  'mood emotion feeling value',
  'folder_name folder target_folder group',
  'old_name name',
  'nickname name value',
  'mbti value',
  'text content title task note instructions prompt description message body instruction name item memory request query',
);

const snake = (name: string): string =>
  name
    .replace(/(?<=[a-z])[A-Z]/g, (letter) => `_${letter}`)
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

const ownWord = (word: string, rows: SameNames): string | undefined => rows.find((row) => row.includes(word))?.[0];

/** "createTask" does what "add_task" does. Whoever names only a thing wants a new one. */
function partsOf(type: string): { deed: string; thing: string } {
  const words = snake(type).split('_');
  const at = words.findIndex((word) => ownWord(word, DEEDS));
  const thing = words.filter((_, index) => index !== at).join('_');
  const single = thing.replace(/s$/, '');
  return {
    deed: at < 0 ? 'add' : ownWord(words[at]!, DEEDS)!,
    thing: ownWord(thing, THINGS) ?? ownWord(single, THINGS) ?? single,
  };
}

const KINDS = Object.entries<ActionKind>(ACTION_KINDS).map(([type, { label }]) => ({ type, label, ...partsOf(type) }));

/** The only type that a name can mean; undefined: it may be several, or none. */
function typeMeant(name: string): string | undefined {
  const { deed, thing } = partsOf(name);
  const alike = KINDS.filter((kind) => kind.thing === thing);
  const same = alike.filter((kind) => kind.deed === deed);
  const meant = same.length > 0 || deed === 'delete' ? same : alike;
  return KINDS.find(({ label }) => label === name)?.type ?? (meant.length === 1 ? meant[0]!.type : undefined);
}

/** Read though the model isn't taught them. */
const ALSO_READ = ['type', 'id', 'date', 'unit'];

/** The fields that a kind reads. */
export function fieldsOf({ fields }: ActionKind): string[] {
  const taught = typeof fields === 'string' ? fields : fields(() => true);
  return [...ALSO_READ, ...(taught.match(/\w+/g) ?? [])];
}

function withKnownNames(fields: JsonRecord, known: readonly string[]): JsonRecord {
  const named = Object.entries(underKnownNames(fields, known, FIELDS)).map(([name, value]) => [
    name,
    Array.isArray(value) ? value.map((item) => (isRecord(item) ? withKnownNames(item, known) : item)) : value,
  ]);
  return Object.fromEntries(named);
}

/** An action under our names, where those that a model gave it can mean only one thing. */
export function understood(proposed: ChatAction): ChatAction {
  const { action: deed, ...others } = proposed;
  const isType = (name: unknown): name is string => ownValue<ActionKind>(ACTION_KINDS, name) !== undefined;
  // Some call the type "action", and the kind of a bill "type".
  if (!isType(proposed.type) && isType(deed)) return understood({ txn_type: proposed.type, ...others, type: deed });
  const name = typeof proposed.type === 'string' ? proposed.type : '';
  const type = isType(name) ? name : typeMeant(name);
  const kind = ownValue<ActionKind>(ACTION_KINDS, type);
  if (!type || !kind) return proposed;
  const { type: _, ...fields } = proposed;
  const isIncome = type === 'add_transaction' && /income|收入/i.test(name);
  return { type, ...(isIncome && { txn_type: 'income' }), ...withKnownNames(fields, fieldsOf(kind)) };
}
