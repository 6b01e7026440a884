import { html, render } from 'lit-html';
import { byId, onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import { PRESET_CATEGORIES, type TransactionType } from '../shared/categories';
import { addCustomCategory, getCategories, removeCustomCategory } from './transactions';

const TYPES: readonly TransactionType[] = ['expense', 'income'];

const dialog = new Dialog('categories-modal');

function renderTags(type: TransactionType): void {
  const tags = getCategories()[type].map((name) =>
    PRESET_CATEGORIES[type].includes(name)
      ? html`<span class="chip">${name}</span>`
      : html`<span class="chip categories-own"
          >${name}<button type="button" title="删除分类" aria-label="删除分类 ${name}" @click=${() => remove(type, name)}>
            ×
          </button></span
        >`,
  );
  render(tags, byId(`categories-${type}-tags`)!);
}

function remove(type: TransactionType, name: string): void {
  if (!removeCustomCategory(type, name)) return;
  renderTags(type);
  showToast('分类已删除', 'success');
}

function add(type: TransactionType) {
  const input = byId(`categories-${type}-input`, HTMLInputElement)!;
  const name = input.value.trim();
  if (!name) return;
  if (!addCustomCategory(type, name)) return showToast('分类名已存在或无效', 'error');
  input.value = '';
  renderTags(type);
  showToast('分类已添加', 'success');
}

export function bindCategoriesDialog(): void {
  onClick('settings-manage-categories', () => {
    TYPES.forEach(renderTags);
    dialog.open();
  });
  for (const type of TYPES) {
    onClick(`categories-${type}-add`, () => add(type));
    onEnter(byId(`categories-${type}-input`)!, () => add(type));
  }
}
