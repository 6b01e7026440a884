import { localDateStr } from '../../../../base/data/shared/dates';
import { msId } from '../../../../base/data/shared/ids';
import { cutText } from '../../../../base/data/shared/text';
import { Store } from '../../../../shell/store/page/store';
import { inKeyOrder } from '../../../../shell/store/shared/order';
import type { DiaryRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import { diariesOfMonth, fewFound, found, isPetDiaryEntry } from '../../shared/targets';
import type { ForecastsOf, HandlersOf } from './handler';

const WHAT = '这篇日记';

function allDiaries(): DiaryRecord[] {
  const diaries: unknown = Store.load('diaries');
  return Array.isArray(diaries) ? diaries : [];
}

function diaryToUpdate({ id, date }: ChatAction): DiaryRecord {
  const matches = id
    ? allDiaries().filter((diary) => diary.id === id)
    : allDiaries().filter((diary) => !isPetDiaryEntry(diary) && diary.date === trimmedText(date));
  const diary = found(matches, WHAT)[0]!;
  if (isPetDiaryEntry(diary)) throw new Refusal('这是 Lorwen 自己的日记，改不了');
  return diary;
}

/** By id, all of a day, or a few of a month. */
function diariesToDelete({ id, date }: ChatAction): DiaryRecord[] {
  const own = allDiaries().filter((diary) => !isPetDiaryEntry(diary));
  const day = trimmedText(date);
  if (id)
    return found(
      own.filter((diary) => diary.id === id),
      WHAT,
    );
  if (!day) throw new Refusal('没说是哪天的日记');
  return day.length > 7
    ? found(
        own.filter((diary) => diary.date === day),
        WHAT,
      )
    : fewFound(diariesOfMonth(own, day), WHAT);
}

export const diaryHandlers: HandlersOf<'add_diary' | 'update_diary' | 'delete_diary'> = {
  add_diary({ date, content }) {
    const now = Date.now();
    const diaries = allDiaries();
    const diary: DiaryRecord = {
      id: msId('aidiary_', now, (id) => diaries.some((entry) => entry.id === id)),
      date: dayOf(date, localDateStr()),
      content: textOf(content),
      timestamp: now,
      ai: true,
    };
    void Store.save('diaries', inKeyOrder('diaries', [diary, ...diaries]));
  },
  update_diary(action) {
    const target = diaryToUpdate(action);
    if (!isPresent(action.new_content)) throw new Refusal('没说要改成什么');
    const changed = { ...target, content: textOf(action.new_content), updatedAt: Date.now() };
    void Store.save(
      'diaries',
      allDiaries().map((diary) => (diary === target ? changed : diary)),
    );
  },
  delete_diary(action) {
    const deleted = diariesToDelete(action);
    void Store.save(
      'diaries',
      allDiaries().filter((diary) => !deleted.includes(diary)),
    );
  },
};

const openingOf = ({ content }: DiaryRecord): string => cutText(textOf(content), 30, '…');

export const diaryForecasts: ForecastsOf<keyof typeof diaryHandlers> = {
  update_diary(action) {
    const target = diaryToUpdate(action);
    return {
      fields: { date: target.date },
      lines: [`原来：${openingOf(target)}`, `改成：${textOf(action.new_content)}`],
    };
  },
  delete_diary(action) {
    const deleted = diariesToDelete(action);
    return {
      fields: action.id ? { date: deleted[0]!.date } : {},
      lines: deleted.map((diary) => `${diary.date} · ${openingOf(diary)}`),
    };
  },
};
