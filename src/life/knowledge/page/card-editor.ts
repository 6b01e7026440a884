/*
 * Runs the form in which a knowledge card is written or changed. `FIELDS` says for each input how
 * a card's value becomes text and how the text becomes a value again; showing, reading and the
 * form's setup all derive from it. `openCardEditor` opens the form and remembers what to do
 * afterwards. `save` checks the input, stores through `upsertCard` and then calls that back.
 */
import { trimmed } from '../../../base/data/shared/text';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { type Field, focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import type { TextKind } from '../../../shell/ui/page/edits';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { LIMITS, MAX_TAGS } from '../shared/card';
import { findCardById, upsertCard } from './cards';

interface EditedField {
  id: string;
  /** How a card's value stands in the field, and what is made of the field's text. */
  write: (card: KnowledgeCard) => string;
  /**
   * Gives just the property of its own field, so the results of several fields can be merged.
   */
  read: (text: string) => Partial<KnowledgeCard>;
  /**
   * Fields without a kind, such as the source address, are left out of the form's `texts`.
   */
  kind?: TextKind;
}

const parts = (text: string, between: RegExp): string[] => text.split(between).map(trimmed).filter(Boolean);

/**
 * Splits at spaces and at Western or Chinese commas and semicolons: 'a, b；c d' gives four tags.
 */
const tagsIn = (text: string): string[] => parts(text, /[\s,，、;；]+/);

const FIELDS: readonly EditedField[] = [
  { id: 'knowledge-title', write: ({ title }) => title, read: (text) => ({ title: text.trim() }), kind: 'line' },
  {
    id: 'knowledge-tags',
    write: ({ tags }) => tags.join(', '),
    read: (text) => ({ tags: tagsIn(text) }),
    kind: 'tags',
  },
  { id: 'knowledge-source-url', write: ({ sourceUrl }) => sourceUrl, read: (text) => ({ sourceUrl: text.trim() }) },
  {
    id: 'knowledge-hook',
    write: ({ curiosityHook }) => curiosityHook,
    read: (text) => ({ curiosityHook: text.trim() }),
    kind: 'line',
  },
  { id: 'knowledge-mylink', write: ({ myLink }) => myLink, read: (text) => ({ myLink: text.trim() }), kind: 'line' },
  {
    id: 'knowledge-points',
    write: ({ points }) => points.join('\n'),
    // Each line is a point; blank lines fall out.
    read: (text) => ({ points: parts(text, /\n/) }),
    kind: 'list',
  },
  {
    id: 'knowledge-raw-text',
    write: ({ rawText }) => rawText,
    // Cut to the limit but not trimmed, unlike the other fields.
    read: (text) => ({ rawText: text.slice(0, LIMITS.source) }),
    kind: 'text',
  },
];

const input = (id: string): Field => byId(id) as HTMLInputElement;
const IDS = FIELDS.map(({ id }) => id);

/** By their fields. */
type Texts = Record<string, string>;

const form = new RecordForm<KnowledgeCard, Texts>({
  id: 'knowledge-modal',
  keys: ['knowledgeCards'],
  type: 'knowledgeCard',
  first: () => input('knowledge-title'),
  shown: (id) => setText('knowledge-modal-title', id ? '编辑知识卡' : '新建知识卡'),
  find: findCardById,
  texts: Object.fromEntries(FIELDS.flatMap(({ id, kind }) => (kind ? [[id, kind]] : []))),
  // Without a card, as for a new one, every field is shown empty.
  show: (card) => Object.fromEntries(FIELDS.map(({ id, write }) => [id, card ? write(card) : ''])),
  ...plainFields(IDS, input),
});

/**
 * Belongs to the editor last opened; does nothing until then.
 */
let showSaved: (id: string) => void = () => {};

/** "" for a new card. The saved one is shown by `then`. */
export async function openCardEditor(id: string, then: (id: string) => void): Promise<void> {
  // Set after the form has opened, so an opening that is turned down does not replace the
  // callback.
  if (await form.open(id)) showSaved = then;
}

/**
 * A field that is undefined adds nothing, so the card keeps its value. An empty text does count:
 * that is how a field is cleared.
 */
const cardOf = (texts: Partial<Texts>): Partial<KnowledgeCard> =>
  Object.assign({}, ...FIELDS.map(({ id, read }) => (texts[id] === undefined ? {} : read(texts[id]))));

async function save(): Promise<void> {
  if (focusEmpty(input('knowledge-title'))) {
    showToast('请先填写标题', 'warning');
    return;
  }
  // The assertion keeps TypeScript from narrowing this to null, as it does not see the assignment
  // inside `store`.
  let saved = null as KnowledgeCard | null;
  const store = ({ id, changes, values }: Edit<KnowledgeCard, Texts>): boolean => {
    // A tag that the model has given may hold spaces.
    const tags = changes['knowledge-tags'];
    // Checked when the tags are among the changes. An old card whose tags were left alone can be
    // saved whatever their number.
    if (tags !== undefined && tagsIn(tags).length > MAX_TAGS) {
      showToast(`标签最多 ${MAX_TAGS} 个，去掉几个再保存`, 'warning');
      input('knowledge-tags').focus();
      return false;
    }
    // An existing card gets the changed fields alone, so values changed elsewhere meanwhile are
    // not written over; a new one gets all.
    saved = upsertCard({ ...cardOf(id ? changes : values), id });
    return saved !== null;
  };
  // Read before the wait, as the form may have moved on by the time the save is done.
  const { id } = form;
  // A new card has no id until `upsertCard` gives one back; if `store` kept nothing, the id from
  // before is used.
  if ((await form.save(store, id ? '已保存' : '已加入知识库')) !== false) showSaved(saved?.id ?? id);
}

export function startCardEditor(): void {
  onClick('knowledge-save', save);
  // Single-line inputs save on Enter; in a textarea it has to stay a line break, which parts the
  // points.
  for (const field of FIELDS.map(({ id }) => input(id)))
    if (field instanceof HTMLInputElement) onEnter(field, () => void save());
}
