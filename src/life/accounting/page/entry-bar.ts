/*
 * Books new transactions from the bar on the page. A click or Enter leads to book, which checks
 * the required fields and lets the form save through store; that adds the record and makes the
 * view follow it. The same form then serves for the next entry.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { byId, onClick } from '../../../base/dom/page/elements';
import { focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { Store } from '../../../shell/store/page/store';
import { type Edit, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { type Bill, billFields } from './bill-fields';
import { TypeChoice } from './category-options';
import { addTransaction } from './transactions';
import { followBooking } from './view';

let choice: TypeChoice;

const field = (name: string): HTMLInputElement => byId<HTMLInputElement>(`txn-${name}`)!;
const fields = billFields('txn', () => choice);

/** Its date stands at today until the user picks another. */
const entryBar = new RecordForm<never, Bill>({
  id: 'txn-entry',
  keys: [],
  // No stored record stands behind this form; each save adds one.
  find: () => undefined,
  first: () => field('amount'),
  // What is booked next is often of the same kind.
  show: () => ({ ...fields.read(), amount: '', date: localDateStr(), note: '' }),
  ...fields,
});

function store({ values: { type, category, amount, date, note } }: Edit<never, Bill>): boolean {
  const record = addTransaction(type, category, amount, date, note);
  if (record) followBooking(record);
  else showToast('记账失败，请检查输入', 'error');
  // A refused booking comes back as false, which tells the form that nothing was saved.
  return record !== false;
}

async function book(): Promise<void> {
  entryBar.follow();
  if (focusEmpty(...['category', 'amount', 'date'].map(field))) return showToast('请填写完整信息', 'warning');
  await entryBar.save(store, '记账成功');
}

/** For each visit and each day. Whoever is typing goes on with what stands there. */
export function beginWithExpense(): void {
  // A changed date, type or category does not count as typing: without an amount or a note the bar
  // starts over with expense.
  if (field('amount').value || field('note').value) {
    entryBar.follow();
    return;
  }
  choice.choose('expense');
  entryBar.forget();
  entryBar.begin();
}

export function bindEntryBar(): void {
  choice = new TypeChoice('txn-types', 'txn-category');
  // The list of categories is filled by choose, and show reads its first values from these fields,
  // so this comes before begin.
  choice.choose('expense');
  entryBar.begin();
  Store.on('customCategories', () => choice.refill());
  onClick('add-transaction', book);
  for (const name of ['amount', 'note', 'date']) onEnter(field(name), () => void book());
}
