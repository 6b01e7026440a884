/*
 * Edits or deletes one stored body record in a dialog. `RecordForm` fills the fields and hands the
 * user's changes to `store`, which passes them to `editBodyRecord` and shows a toast for a refusal
 * it has words for. Saving waits for the weight check first, deleting for a confirmation.
 * `bindEditDialog` connects the buttons and the Enter key to both.
 */
import { onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import type { BodyRecord } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { fieldOf, measuresIn, textsOf } from './fields';
import { deleteBodyRecord, editBodyRecord, findBodyRecord, loadBodyStats } from './records';
import { isWeightMeant } from './weight-check';

/**
 * The ends of the element ids, as in "bs-edit-body-fat"; `measuresIn` translates them to the names
 * of the measures.
 */
const FIELDS = ['date', 'weight', 'body-fat', 'muscle', 'waist', 'height', 'note'] as const;
type Texts = Record<(typeof FIELDS)[number], string>;

const form = new RecordForm<BodyRecord, Texts>({
  id: 'bs-edit-modal',
  keys: ['bodyStats', 'lifeSimProfile'],
  type: 'bodyStat',
  find: findBodyRecord,
  texts: { note: 'line' },
  // The height belongs to the stats as a whole, not to this record: a change made here holds for
  // all days.
  show: (record) => ({
    ...textsOf(record!),
    date: record!.date,
    height: String(loadBodyStats().heightCm ?? ''),
    note: record!.note,
  }),
  ...plainFields(FIELDS, (name) => fieldOf('bs-edit', name)),
});

export async function openBsEditModal(id: string): Promise<void> {
  if (await form.open(id)) fieldOf('bs-edit', 'weight').select();
}

/**
 * `answer` is false if the record is gone already. The toast waits until the form has dealt with
 * `kept`, the outcome of the write.
 */
export async function confirmDeletion(id: string): Promise<void> {
  if (!(await showConfirm('确定删除这条身体数据记录吗？', '删除确认'))) return;
  const { answer, kept } = keeping(() => deleteBodyRecord(id));
  if (answer && (await form.closeWhenDeleted(kept))) tellDeleted('已删除');
}

const REFUSALS: Readonly<Record<string, string>> = {
  'date-taken': '该日期已有记录，请先删除那条再修改日期',
  empty: '请至少保留一项数据',
};

/**
 * A field without a change arrives as undefined and leaves its stored value alone, while an
 * emptied measure is cleared. An emptied height keeps the stored one.
 */
function store({ id, changes }: Edit<BodyRecord, Texts>): boolean {
  const { date, height, note } = changes;
  const answer = editBodyRecord(id, { date, note, heightCm: height, measures: measuresIn(changes) });
  if (REFUSALS[answer]) showToast(REFUSALS[answer], 'error');
  return answer === 'saved';
}

async function save(): Promise<void> {
  if (!(await isWeightMeant('bs-edit', findBodyRecord(form.id)?.weight))) return;
  await form.save(store, '已保存');
}

export function bindEditDialog(): void {
  for (const name of FIELDS) onEnter(fieldOf('bs-edit', name), () => void save());
  onClick('bs-edit-save', () => void save());
  // The id is read at the click, so binding once serves whichever record is open.
  onClick('bs-edit-delete', () => void confirmDeletion(form.id));
}
