import { changesSince } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { focusEmpty, numericFilter } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { refuseFarDay } from '../../../shell/ui/page/far-day';
import { showToast } from '../../../shell/ui/page/toast';
import { amountOf } from '../shared/transactions';
import { TypeChoice } from './category-options';
import { deleteTransaction, findTransaction, updateTransaction } from './transactions';

let choice: TypeChoice;
let editing = '';
let filledWith: ReturnType<typeof readForm>;

const dialog = new Dialog('txn-edit-modal');
const field = (name: string): HTMLInputElement => byId<HTMLInputElement>(`edit-txn-${name}`)!;

const readForm = () => ({
  type: choice.type,
  category: field('category').value,
  amount: field('amount').value,
  date: field('date').value,
  note: field('note').value,
});

/** Nothing happens for an unknown id. */
export function openEditModal(id: string): void {
  const record = findTransaction(id);
  if (!record) return;
  editing = id;
  choice.choose(record.type);
  choice.select(record.category);
  field('amount').value = String(amountOf(record));
  field('date').value = record.date;
  field('note').value = record.note ?? '';
  filledWith = readForm();
  dialog.open();
  field('amount').select();
}

async function save(): Promise<void> {
  if (focusEmpty(...['category', 'amount', 'date'].map(field))) return showToast('请填写完整信息', 'warning');
  if (refuseFarDay(field('date'))) return;
  const typed = readForm();
  const { type, category, amount, date, note } = {
    ...typed,
    ...findTransaction(editing),
    ...changesSince(filledWith, typed),
  };
  const { answer, kept } = keeping(() => updateTransaction(editing, type, category, amount, date, note));
  if (!answer) return showToast('更新失败', 'error');
  if (await dialog.closeWhen(kept)) showToast('账单已更新', 'success');
}

async function remove(): Promise<void> {
  const id = editing;
  if (!(await showConfirm('确定要删除这笔账单吗？', '删除账单'))) return;
  const { answer, kept } = keeping(() => deleteTransaction(id));
  if (!answer) return showToast('删除失败', 'error');
  if (await dialog.closeWhen(kept)) showToast('账单已删除', 'info');
}

export function bindEditDialog(): void {
  choice = new TypeChoice('edit-txn-types', 'edit-txn-category');
  numericFilter(field('amount'), true);
  for (const name of ['amount', 'date', 'note']) onEnter(field(name), () => void save());
  onClick('edit-txn-save', () => void save());
  onClick('edit-txn-delete', () => void remove());
}
