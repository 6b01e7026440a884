import { followUp, modules } from '../../../shell/modules/page/modules';
import { moveAllToTrash } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { Day, DiaryRecord } from '../../../shell/store/shared/records';
import { isPetDiary, writeDiary } from '../shared/diaries';

/** Shorter diaries earn no growth. */
const GROWTH_LENGTH = 10;

/** All diaries, the companion's too, newest written first. */
export function getDiaries(): DiaryRecord[] {
  return inKeyOrder('diaries', Store.load('diaries') ?? []);
}

export function getUserDiaries(): DiaryRecord[] {
  return getDiaries().filter((diary) => !isPetDiary(diary));
}

function reportDiary({ id, date, content }: DiaryRecord, isNew: boolean): void {
  if (isNew) followUp(() => modules.PetBus?.emit('diary_added', { id, length: content.length }));
  if (content.length >= GROWTH_LENGTH)
    followUp(() => modules.LifeSim?.addEvent('diary', id, { length: content.length, date }));
}

/**
 * Takes the diary over at once. The promise is true when it has reached the disk, and false when it was rolled back:
 * then it earned nothing, and saving it again earns it once.
 */
export function storeDiary(date: Day, content: string, editingId?: string | null): Promise<boolean> {
  const { diaries, diary, isNew } = writeDiary(getDiaries(), { date, content, editingId }, Date.now());
  return Store.save('diaries', diaries).then((answer) => {
    if (answer) reportDiary(diary, isNew);
    return answer !== undefined;
  });
}

export function saveDiary(date: Day, content: string, editingId?: string | null): boolean {
  try {
    void storeDiary(date, content, editingId);
    return true;
  } catch (error) {
    console.error('保存日记失败:', error);
    return false;
  }
}

/** Moves diaries to the recycle bin, each under its label, and gives their number. Their growth stays earned. */
export function removeDiaries(
  isRemoved: (diary: DiaryRecord) => boolean,
  labelOf: (diary: DiaryRecord) => string,
): number {
  const diaries = getDiaries();
  const removed = diaries.filter(isRemoved);
  if (removed.length === 0) return 0;
  void Store.save(
    'diaries',
    diaries.filter((diary) => !isRemoved(diary)),
  );
  moveAllToTrash(removed.map((item) => ({ type: 'diary', item, label: labelOf(item) })));
  return removed.length;
}
