import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import { LIMITS, MAX_TAGS } from '../shared/card';
import { findCardById, upsertCard } from './cards';

type Edited = 'title' | 'tags' | 'sourceUrl' | 'curiosityHook' | 'myLink' | 'points' | 'rawText';

interface EditedField<Name extends Edited = Edited> {
  name: Name;
  id: string;
  /** How a card's value stands in the field, and what is made of the field's text. */
  write: (card: KnowledgeCard) => string;
  read: (text: string) => KnowledgeCard[Name];
}

const trim = (text: string): string => text.trim();
const parts = (text: string, between: RegExp): string[] => text.split(between).map(trim).filter(Boolean);
const field = <Name extends Edited>(
  name: Name,
  id: string,
  write: (card: KnowledgeCard) => string,
  read: (text: string) => KnowledgeCard[Name],
): EditedField => ({ name, id, write, read }) as EditedField;

const FIELDS: readonly EditedField[] = [
  field('title', 'knowledge-title', ({ title }) => title, trim),
  field(
    'tags',
    'knowledge-tags',
    ({ tags }) => tags.join(', '),
    (text) => parts(text, /[,，\s]+/).slice(0, MAX_TAGS),
  ),
  field('sourceUrl', 'knowledge-source-url', ({ sourceUrl }) => sourceUrl, trim),
  field(
    'curiosityHook',
    'knowledge-hook',
    ({ curiosityHook }) => curiosityHook,
    (text) => text.trim().slice(0, LIMITS.hook),
  ),
  field(
    'myLink',
    'knowledge-mylink',
    ({ myLink }) => myLink,
    (text) => text.trim().slice(0, LIMITS.myLink),
  ),
  field(
    'points',
    'knowledge-points',
    ({ points }) => points.join('\n'),
    (text) => parts(text, /\n/),
  ),
  field(
    'rawText',
    'knowledge-raw-text',
    ({ rawText }) => rawText,
    (text) => text.slice(0, LIMITS.source),
  ),
];

const dialog = new Dialog('knowledge-modal');
/** The card in edit, "" for a new one. */
let edited = '';
/** What the fields held at first: only what the user has changed is saved. */
let before = new Map<Edited, string>();

const input = (id: string): HTMLInputElement | HTMLTextAreaElement => byId(id) as HTMLInputElement;

let showSaved: (id: string) => void = () => {};

/** "" for a new card. The saved one is shown by `then`. */
export function openCardEditor(id: string, then: (id: string) => void): void {
  const card = findCardById(id);
  if (id && !card) return;
  edited = id;
  showSaved = then;
  setText('knowledge-modal-title', id ? '编辑知识卡' : '新建知识卡');
  for (const { id: place, write } of FIELDS) input(place).value = card ? write(card) : '';
  // A text area has its own way with line breaks.
  before = new Map(FIELDS.map(({ name, id: place }) => [name, input(place).value]));
  dialog.open(input('knowledge-title'));
}

async function save(): Promise<void> {
  const title = input('knowledge-title');
  if (!title.value.trim()) {
    showToast('请先填写标题', 'warning');
    title.focus();
    return;
  }
  const id = edited;
  const changed = FIELDS.filter(({ name, id: place }) => !id || input(place).value !== before.get(name));
  const changes = Object.fromEntries(changed.map(({ name, id: place, read }) => [name, read(input(place).value)]));
  const write = (): KnowledgeCard | null =>
    id && changed.length === 0 ? findCardById(id) : upsertCard({ id, ...changes });
  const { answer: card, kept } = keeping(write);
  if (!card) return showToast('这张卡已经被删掉了，没能保存。先去回收站恢复它，再回来保存', 'error');
  if (!(await dialog.closeWhen(kept))) return;
  showToast(id ? '已保存' : '已加入知识库');
  showSaved(card.id);
}

export function startCardEditor(): void {
  onClick('knowledge-save', ({ detail }) => detail < 2 && void save());
}
