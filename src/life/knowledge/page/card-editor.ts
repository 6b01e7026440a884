import { trimmed } from '../../../base/data/shared/text';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import { LIMITS, MAX_TAGS } from '../shared/card';
import { findCardById, upsertCard } from './cards';

interface EditedField {
  id: string;
  /** How a card's value stands in the field, and what is made of the field's text. */
  write: (card: KnowledgeCard) => string;
  read: (text: string) => Partial<KnowledgeCard>;
}

const parts = (text: string, between: RegExp): string[] => text.split(between).map(trimmed).filter(Boolean);

const tagsIn = (text: string): string[] => parts(text, /[,，、\s]+/);

const FIELDS: readonly EditedField[] = [
  { id: 'knowledge-title', write: ({ title }) => title, read: (text) => ({ title: text.trim() }) },
  {
    id: 'knowledge-tags',
    write: ({ tags }) => tags.join(', '),
    read: (text) => ({ tags: tagsIn(text) }),
  },
  { id: 'knowledge-source-url', write: ({ sourceUrl }) => sourceUrl, read: (text) => ({ sourceUrl: text.trim() }) },
  {
    id: 'knowledge-hook',
    write: ({ curiosityHook }) => curiosityHook,
    read: (text) => ({ curiosityHook: text.trim() }),
  },
  { id: 'knowledge-mylink', write: ({ myLink }) => myLink, read: (text) => ({ myLink: text.trim() }) },
  {
    id: 'knowledge-points',
    write: ({ points }) => points.join('\n'),
    read: (text) => ({ points: parts(text, /\n/) }),
  },
  {
    id: 'knowledge-raw-text',
    write: ({ rawText }) => rawText,
    read: (text) => ({ rawText: text.slice(0, LIMITS.source) }),
  },
];

const dialog = new Dialog('knowledge-modal');
/** The card in edit, "" for a new one. */
let edited = '';
/** What the fields held at first: only what the user has changed is saved. */
let before = new Map<string, string>();

const input = (id: string): HTMLInputElement | HTMLTextAreaElement => byId(id) as HTMLInputElement;

let showSaved: (id: string) => void = () => {};

/** "" for a new card. The saved one is shown by `then`. */
export function openCardEditor(id: string, then: (id: string) => void): void {
  const card = findCardById(id);
  if (id && !card) return;
  edited = id;
  showSaved = then;
  setText('knowledge-modal-title', id ? '编辑知识卡' : '新建知识卡');
  for (const field of FIELDS) input(field.id).value = card ? field.write(card) : '';
  // A text area has its own way with line breaks.
  before = new Map(FIELDS.map((field) => [field.id, input(field.id).value]));
  dialog.open(input('knowledge-title'));
}

async function save(): Promise<void> {
  const title = input('knowledge-title');
  if (!title.value.trim()) {
    showToast('请先填写标题', 'warning');
    title.focus();
    return;
  }
  const tags = input('knowledge-tags');
  // A tag that the model has given may hold spaces.
  const hasTyped = tags.value !== before.get(tags.id);
  if (hasTyped && tagsIn(tags.value).length > MAX_TAGS) {
    showToast(`标签最多 ${MAX_TAGS} 个，去掉几个再保存`, 'warning');
    tags.focus();
    return;
  }
  const id = edited;
  const changed = FIELDS.filter((field) => !id || input(field.id).value !== before.get(field.id));
  const changes = changed.map((field) => field.read(input(field.id).value));
  const { answer: card, kept } = keeping(() =>
    id && changed.length === 0 ? findCardById(id) : upsertCard(Object.assign({ id }, ...changes)),
  );
  if (!card) return showToast('这张卡已经被删掉了，没能保存。先去回收站恢复它，再回来保存', 'error');
  if (!(await dialog.closeWhen(kept))) return;
  showToast(id ? '已保存' : '已加入知识库');
  showSaved(card.id);
}

export function startCardEditor(): void {
  onClick('knowledge-save', save);
  for (const field of FIELDS.map(({ id }) => input(id)))
    if (field instanceof HTMLInputElement) onEnter(field, () => void save());
}
