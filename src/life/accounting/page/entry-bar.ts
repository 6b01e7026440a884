import { byId, onClick } from '../../../base/dom/page/elements';
import { clearedWhen, focusEmpty, TodayField } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { showToast } from '../../../shell/ui/page/toast';
import { TypeChoice } from './category-options';
import { showNewest } from './transaction-list';
import { addTransaction } from './transactions';

/** Gives what keeps the date at today when the page is entered. */
export function bindEntryBar(): TodayField {
  const amount = byId('txn-amount', HTMLInputElement)!;
  const note = byId('txn-note', HTMLInputElement)!;
  const dateField = byId('txn-date', HTMLInputElement)!;
  const date = new TodayField(dateField);
  const choice = new TypeChoice('txn-types', 'txn-category');

  const book = async (): Promise<void> => {
    date.update();
    const category = byId('txn-category', HTMLSelectElement)!;
    if (focusEmpty(category, amount, dateField)) return showToast('请填写完整信息', 'warning');
    if (holdsUnread(amount, dateField)) return;
    const { answer, kept } = keeping(() =>
      addTransaction(choice.type, category.value, amount.value, dateField.value, note.value),
    );
    if (!answer) return showToast('记账失败，请检查输入', 'error');
    showNewest();
    const clear = (): void => {
      amount.value = '';
      note.value = '';
      date.reset();
      amount.focus();
    };
    if (await clearedWhen(kept, [amount, note, dateField], clear)) showToast('记账成功', 'success');
  };

  choice.choose('expense');
  Store.on('customCategories', () => choice.refill());
  onClick('add-transaction', book);
  for (const field of [amount, note, dateField]) onEnter(field, () => void book());
  return date;
}
