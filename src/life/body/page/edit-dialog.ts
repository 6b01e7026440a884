import { onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { refuseFarDay } from '../../../shell/ui/page/far-day';
import { showToast } from '../../../shell/ui/page/toast';
import { fieldOf, fillMeasures, filterMeasures, readMeasures } from './fields';
import { deleteBodyRecord, editBodyRecord, loadBodyStats } from './records';

let editing = '';

const dialog = new Dialog('bs-edit-modal');

export function openBsEditModal(id: string): void {
  const { records, heightCm } = loadBodyStats();
  const record = records.find((entry) => entry.id === id);
  if (!record) return;
  editing = id;
  fillMeasures('bs-edit', record);
  fieldOf('bs-edit', 'date').value = record.date;
  fieldOf('bs-edit', 'height').value = String(heightCm ?? '');
  fieldOf('bs-edit', 'note').value = record.note;
  dialog.open();
  fieldOf('bs-edit', 'weight').select();
}

export async function confirmDeletion(id: string): Promise<void> {
  if (!(await showConfirm('确定删除这条身体数据记录吗？', '删除确认'))) return;
  const { answer, kept } = keeping(() => deleteBodyRecord(id));
  if (answer && (await dialog.closeWhen(kept))) showToast('已删除', 'success');
}

async function save(): Promise<void> {
  if (refuseFarDay(fieldOf('bs-edit', 'date'))) return;
  const { answer, kept } = keeping(() =>
    editBodyRecord(editing, {
      date: fieldOf('bs-edit', 'date').value,
      measures: readMeasures('bs-edit'),
      note: fieldOf('bs-edit', 'note').value,
      heightCm: fieldOf('bs-edit', 'height').value,
    }),
  );
  if (answer === 'date-taken') return showToast('该日期已有记录，请先删除那条再修改日期', 'error');
  if (answer === 'empty') return showToast('请至少保留一项数据', 'error');
  if ((await dialog.closeWhen(kept)) && answer === 'saved') showToast('已保存', 'success');
}

export function bindEditDialog(): void {
  filterMeasures('bs-edit');
  for (const name of ['date', 'weight', 'body-fat', 'muscle', 'waist', 'height', 'note'])
    onEnter(fieldOf('bs-edit', name), () => void save());
  onClick('bs-edit-save', () => void save());
  onClick('bs-edit-delete', () => void confirmDeletion(editing));
}
