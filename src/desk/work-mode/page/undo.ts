import { restoreRecord } from '../../../shell/recycle/page/restore-latest';
import { getTrash } from '../../../shell/recycle/page/trash';
import { trashType } from '../../../shell/recycle/shared/types';
import { lastDeleted, undoOne } from './projects';

/** Takes back what was done last: a step on the shown canvas, or the deletion of a project. False: there is nothing. */
export function undoLast(): boolean {
  const project = lastDeleted();
  const deletion = project && getTrash().find(({ type, item }) => type === 'workmodeProject' && item.id === project);
  if (!deletion) return undoOne();
  void restoreRecord(deletion.id, trashType(deletion.type).name);
  return true;
}
