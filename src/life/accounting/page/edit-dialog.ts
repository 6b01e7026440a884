/*
 * Runs the modal in which a booked transaction is corrected or deleted. The form finds the record
 * by its id and fills the fields; saving lays the changes over that record and hands the whole to
 * updateTransaction. Deleting asks first, and closes the form through the promise that tells
 * whether the deletion was kept.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import type { TransactionRecord } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { amountOf, categoryOf } from '../shared/transactions';
import { type Bill, billFields } from './bill-fields';
import { TypeChoice } from './category-options';
import { deleteTransaction, findTransaction, updateTransaction } from './transactions';

/**
 * Set in bindEditDialog, after the form below is built. That is why billFields gets a function and
 * not the value, and why binding has to come before the first opening.
 */
let choice: TypeChoice;

const field = (name: string): HTMLInputElement => byId<HTMLInputElement>(`edit-txn-${name}`)!;

const form = new RecordForm<TransactionRecord, Bill>({
  id: 'txn-edit-modal',
  keys: ['transactions'],
  type: 'transaction',
  find: findTransaction,
  texts: { note: 'line' },
  show: (record) => ({
    type: record!.type,
    category: categoryOf(record!),
    amount: String(amountOf(record!)),
    date: record!.date,
    note: record!.note ?? '',
  }),
  ...billFields('edit-txn', () => choice),
});

/** Nothing happens for an unknown id. */
export async function openEditModal(id: string): Promise<void> {
  if (await form.open(id)) field('amount').select();
}

async function save(): Promise<void> {
  if (focusEmpty(...['category', 'amount', 'date'].map(field))) return showToast('请填写完整信息', 'warning');
  await form.save(({ id, record, changes }) => {
    // What was changed wins over what the record holds, and a record without a note passes an
    // empty one.
    const { type, category, amount, date, note = '' } = { ...record!, ...changes };
    const saved = updateTransaction(id, type, category, amount, date, note);
    if (!saved) showToast('更新失败', 'error');
    return saved;
  }, '账单已更新');
}

async function remove(): Promise<void> {
  // Taken before the question, so the deletion goes to the record that was open when the button
  // was pressed, whatever the form holds after the answer.
  const { id } = form;
  if (!(await showConfirm('确定要删除这笔账单吗？', '删除账单'))) return;
  const { answer, kept } = keeping(() => deleteTransaction(id));
  if (!answer) return showToast('删除失败', 'error');
  if (await form.closeWhenDeleted(kept)) tellDeleted('账单已删除');
}

export function bindEditDialog(): void {
  choice = new TypeChoice('edit-txn-types', 'edit-txn-category', true);
  for (const name of ['amount', 'date', 'note']) onEnter(field(name), () => void save());
  onClick('edit-txn-save', () => void save());
  onClick('edit-txn-delete', () => void remove());
}
