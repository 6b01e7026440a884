import { attempt } from '../../../base/data/shared/attempt';
import { cutText } from '../../../base/data/shared/text';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { Day, DiaryRecord } from '../../../shell/store/shared/records';
import { isPetDiary, writeDiary } from '../shared/diaries';

/** Shorter diaries earn no growth. */
const GROWTH_LENGTH = 10;
const LABEL_LENGTH = 30;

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

/** `editingId`: the diary to change. `byChat`: the chat writes it for the user. False: it failed. */
export function saveDiary(date: Day, content: string, editingId?: string | null, byChat = false): boolean {
  const isTaken = attempt('保存日记', () => {
    const { diaries, diary, isNew } = writeDiary(getDiaries(), { date, content, editingId, byChat }, Date.now());
    void keep({ diaries }, () => reportDiary(diary, isNew));
    return true;
  });
  return isTaken ?? false;
}

const trashLabel = ({ date, content }: DiaryRecord): string => `${date} ${cutText(content, LABEL_LENGTH)}`;

/** Moves diaries to the recycle bin, each under its label, and gives their number. Their growth stays earned. */
export function removeDiaries(
  isRemoved: (diary: DiaryRecord) => boolean,
  labelOf: (diary: DiaryRecord) => string = trashLabel,
): number {
  const diaries = getDiaries();
  const removed = diaries.filter(isRemoved);
  if (removed.length === 0) return 0;
  void discard(
    removed.map((item) => ({ type: 'diary', item, label: labelOf(item) })),
    { diaries: diaries.filter((diary) => !isRemoved(diary)) },
  );
  return removed.length;
}
