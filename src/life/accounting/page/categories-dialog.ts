/*
 * Lets the user add and delete categories of their own, for expenses and for income, in one modal.
 * The tags are drawn from getCategories when the dialog opens and again when the store reports a
 * change of customCategories, so adding and removing draw nothing themselves. Both pass their
 * change through keeping and report success after its promise has come out true.
 */
import { html, render } from 'lit-html';
import { byId, onClick } from '../../../base/dom/page/elements';
import { clearedWhen } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { keepFields } from '../../../shell/ui/page/kept-fields';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { showToast } from '../../../shell/ui/page/toast';
import { PRESET_CATEGORIES, type TransactionType } from '../shared/categories';
import { addCustomCategory, getCategories, removeCustomCategory } from './transactions';

const TYPES: readonly TransactionType[] = ['expense', 'income'];

const dialog = new Dialog('categories-modal');

/**
 * A preset gets no delete button, so remove is reached with names the user has added.
 */
function renderTags(type: TransactionType): void {
  const tags = getCategories()[type].map((name) =>
    PRESET_CATEGORIES[type].includes(name)
      ? html`<span class="chip">${name}</span>`
      : html`<span class="chip categories-own"
          >${name}<button
            type="button"
            title="删除分类"
            aria-label=${nameInRow('删除分类', name)}
            @click=${() => remove(type, name)}
          >
            ×
          </button></span
        >`,
  );
  render(tags, byId(`categories-${type}-tags`)!);
}

async function remove(type: TransactionType, name: string): Promise<void> {
  // The answer says at once whether the category was removed; kept tells later whether that was
  // stored, and the toast waits for both.
  const { answer, kept } = keeping(() => removeCustomCategory(type, name));
  if (answer && (await kept)) tellDeleted('分类已删除');
}

async function add(type: TransactionType): Promise<void> {
  const input = byId(`categories-${type}-input`, HTMLInputElement)!;
  const name = input.value.trim();
  // Spaces alone count as empty and end here without a toast, while a refused name gets the error
  // below.
  if (!name) return;
  const { answer, kept } = keeping(() => addCustomCategory(type, name));
  if (!answer) return showToast('分类名已存在或无效', 'error');
  if (await clearedWhen(kept, [input])) showToast('分类已添加', 'success');
}

export function bindCategoriesDialog(): void {
  for (const id of ['manage-categories', 'settings-manage-categories'])
    onClick(id, () => {
      TYPES.forEach(renderTags);
      dialog.open();
    });
  // This also draws changes made elsewhere, such as a category that comes back from the recycle
  // bin.
  Store.on('customCategories', () => TYPES.forEach(renderTags));
  keepFields(
    'categories-modal',
    TYPES.map((type) => byId(`categories-${type}-input`, HTMLInputElement)!),
  );
  for (const type of TYPES) {
    onClick(`categories-${type}-add`, () => void add(type));
    onEnter(byId(`categories-${type}-input`)!, () => void add(type));
  }
}
