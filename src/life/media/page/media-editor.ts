/*
 * Runs the dialog in which a media entry is added, changed or deleted. Type, status, stars and
 * cover are picked with buttons and live in `edited`, while title and review live in their inputs;
 * the form's read and write join the two. A click on a choice goes through choose, which merges it
 * and marks the buttons and the preview anew. initMediaEditor has to run once before the dialog is
 * used, since it makes the star and colour buttons that showChoices marks.
 */
import { byId, el, onClick, setPressed, setText, svg } from '../../../base/dom/page/elements';
import { focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import type { MediaItem } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { type Edit, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import {
  coverHex,
  DEFAULT_COVER,
  MEDIA_COVER_COLORS,
  type MediaFields,
  type MediaStatus,
  type MediaType,
} from '../shared/collection';
import { previewDoodle } from './cover';
import { deleteItem, loadCollection, saveItem } from './media-records';

type Choices = Pick<MediaFields, 'type' | 'status' | 'star' | 'coverColor'>;

const NEW_ITEM: MediaFields = {
  type: 'book',
  status: 'want',
  star: 0,
  coverColor: DEFAULT_COVER,
  title: '',
  review: '',
};
/**
 * Replaced and never written into: it starts as NEW_ITEM itself, whose values are the defaults of
 * later entries.
 */
let edited: Choices = NEW_ITEM;

const title = (): HTMLInputElement => byId('media-title', HTMLInputElement)!;
const review = (): HTMLTextAreaElement => byId('media-review', HTMLTextAreaElement)!;

const form = new RecordForm<MediaItem, MediaFields>({
  id: 'media-modal',
  keys: ['mediaCollection'],
  type: 'mediaItem',
  first: title,
  shown(id) {
    setText('media-modal-title', id ? '编辑收藏' : '收藏书影音');
    byId('media-delete-btn')!.hidden = !id;
  },
  find: (id) => loadCollection().find((item) => item.id === id),
  texts: { title: 'line', review: 'text' },
  // A new entry has no record, so the defaults take its place. A stored hex colour has no swatch
  // that could be marked, so the dialog shows it as DEFAULT_COVER.
  show({ type, status, star, coverColor, title, review } = NEW_ITEM as MediaItem) {
    const cover = MEDIA_COVER_COLORS.has(coverColor) ? coverColor : DEFAULT_COVER;
    return { type, status, star, coverColor: cover, title, review };
  },
  read: () => ({ ...edited, title: title().value, review: review().value }),
  // What is left out stays: the texts default to what the inputs hold, and choose keeps the other
  // choices.
  write({ title: name = title().value, review: text = review().value, ...choices }) {
    title().value = name;
    review().value = text;
    choose(choices);
  },
});

/** Marks the chosen buttons in place: a button replaced by its own click would count as a click outside the dialog. */
function showChoices(): void {
  const mark = (box: string, isOn: (data: DOMStringMap) => boolean): void => {
    for (const button of byId(box)!.querySelectorAll('button')) setPressed(button, isOn(button.dataset));
  };
  mark('media-type-seg', ({ type }) => type === edited.type);
  mark('media-status-seg', ({ status }) => status === edited.status);
  // Stars light up to the rating: 3 presses the buttons 1 to 3, and 0 presses none.
  mark('media-star-input', ({ star }) => Number(star) <= edited.star);
  mark('media-swatches', ({ color }) => color === edited.coverColor);
  byId('media-star-input')!.dataset.star = String(edited.star);
  const preview = byId('media-cover-preview')!;
  preview.style.setProperty('--cover', coverHex(edited.coverColor));
  preview.replaceChildren(previewDoodle(edited.type));
}

function choose(choices: Partial<Choices>): void {
  edited = { ...edited, ...choices };
  showChoices();
}

/** "" for a new one. */
export const openMediaModal = (id: string): Promise<boolean> => form.open(id);

/** Hears of each new item. */
let onAdded: (item: MediaFields) => void = () => {};

async function save(): Promise<void> {
  if (focusEmpty(title())) {
    showToast('请先填写名称', 'warning');
    return;
  }
  // A stored entry gets only its changes, so the repaired values shown for its other fields don't
  // replace the stored ones. Without a record all values go along, since withItem then builds a
  // whole entry.
  const store = ({ id, record, values, changes }: Edit<MediaItem, MediaFields>): void => {
    saveItem(id || null, record ? changes : values);
    if (!id) onAdded(values);
  };
  await form.save(store, form.id ? '已保存' : '已加入收藏');
}

export async function askToDelete(id: string): Promise<void> {
  const item = loadCollection().find((entry) => entry.id === id);
  const name = item?.title ? `《${item.title}》` : '这条收藏';
  if (!(await showConfirm(`确定要删除${name}吗？删除后可在回收站恢复`, '删除确认'))) return;
  // The entry can go while the question is open; deleteItem then answers false and nothing is
  // reported as deleted.
  const { answer, kept } = keeping(() => deleteItem(id));
  if (!answer) showToast('这条收藏已经不在了', 'warning');
  else if (await form.closeWhenDeleted(kept)) tellDeleted('已删除');
}

function starButton(star: number): HTMLElement {
  const icon = svg('svg', { class: 'icon' }, svg('use', { href: '#i-star' }));
  const attributes = { class: 'media-star-btn', type: 'button', title: `${star} 星`, 'data-star': star };
  return el('button', attributes, icon);
}

/**
 * The button carries the palette key, which is what an entry stores; the colour itself serves only
 * its looks.
 */
function swatch([key, { name, color }]: [string, { name: string; color: string }]): HTMLElement {
  const attributes = { class: 'media-swatch', type: 'button', title: name, 'data-color': key };
  return el('button', { ...attributes, style: `--cover: ${color}` });
}

export function initMediaEditor(whenAdded: typeof onAdded): void {
  onAdded = whenAdded;
  byId('media-star-input')!.append(...[1, 2, 3, 4, 5].map(starButton));
  byId('media-swatches')!.append(...[...MEDIA_COVER_COLORS].map(swatch));
  const onPick = (box: string, pick: (data: DOMStringMap) => Partial<Choices>): void =>
    onClick(box, ({ target }) => {
      // The click may hit the icon within a button, and one between the buttons finds none and
      // changes nothing.
      const button = target instanceof Element ? target.closest('button') : null;
      if (button) choose(pick(button.dataset));
    });
  onPick('media-type-seg', ({ type }) => ({ type: type as MediaType }));
  onPick('media-status-seg', ({ status }) => ({ status: status as MediaStatus }));
  // A click on the present rating takes it back: at 3 stars, button 3 gives 0 and button 2 gives
  // 2.
  onPick('media-star-input', ({ star }) => ({ star: Number(star) === edited.star ? 0 : Number(star) }));
  onPick('media-swatches', ({ color }) => ({ coverColor: color! }));
  onEnter(title(), () => void save());
  onClick('media-save-btn', () => void save());
  onClick('media-delete-btn', () => void askToDelete(form.id));
}
