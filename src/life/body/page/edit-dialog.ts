import { onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showConfirm } from '../../../shell/ui/page/dialogs';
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

/** Asks first; true when the record is gone. */
export async function confirmDeletion(id: string): Promise<boolean> {
  if (!(await showConfirm('确定删除这条身体数据记录吗？', '删除确认')) || !deleteBodyRecord(id)) return false;
  showToast('已删除', 'success');
  return true;
}

export function bindEditDialog(onChanged: () => void): void {
  const save = () => {
    const result = editBodyRecord(editing, {
      date: fieldOf('bs-edit', 'date').value,
      measures: readMeasures('bs-edit'),
      note: fieldOf('bs-edit', 'note').value,
      heightCm: fieldOf('bs-edit', 'height').value,
    });
    if (result === 'date-taken') return showToast('该日期已有记录，请先删除那条再修改日期', 'error');
    if (result === 'empty') return showToast('请至少保留一项数据', 'error');
    dialog.close();
    onChanged();
    if (result === 'saved') showToast('已保存', 'success');
  };
  filterMeasures('bs-edit');
  for (const name of ['date', 'weight', 'body-fat', 'muscle', 'waist', 'height', 'note'])
    onEnter(fieldOf('bs-edit', name), save);
  onClick('bs-edit-save', save);
  onClick('bs-edit-delete', async () => {
    if (!(await confirmDeletion(editing))) return;
    dialog.close();
    onChanged();
  });
}
