/*
 * Adds, changes and deletes the user's diaries, and forecasts which ones a change or deletion will
 * touch. Handlers and forecasts find their diaries through the same two functions, so the card
 * shows what the handler would pick from the same records. The pet's diaries share the list but
 * can be neither changed nor deleted here.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { msId } from '../../../../base/data/shared/ids';
import { cutText } from '../../../../base/data/shared/text';
import { isPetDiary } from '../../../../life/memo/shared/diaries';
import { Store } from '../../../../shell/store/page/store';
import { inKeyOrder } from '../../../../shell/store/shared/order';
import type { DiaryRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import { diariesOfMonth, fewFound, found } from '../../shared/matching';
import type { ForecastsOf, HandlersOf } from './handler';
import { changeRecords, listOf, removeRecords } from './lists';

const WHAT = '这篇日记';

/**
 * By date the pet's diaries are passed over, so one on the same day doesn't get in the way of the
 * user's own. By id they do match, so that the refusal can say why instead of reporting nothing
 * found.
 */
function diaryToUpdate({ id, date }: ChatAction): DiaryRecord {
  const day = trimmedText(date);
  const matches = listOf('diaries').filter((diary) =>
    id ? diary.id === id : diary.date === day && !isPetDiary(diary),
  );
  const diary = found(matches, WHAT)[0]!;
  if (isPetDiary(diary)) throw new Refusal('这是Lorwen自己的日记，改不了');
  return diary;
}

/** By id, all of a day, or a few of a month. */
function diariesToDelete({ id, date }: ChatAction): DiaryRecord[] {
  // Filtering first keeps the pet's diaries out of every branch below, even when an id names one.
  const own = listOf('diaries').filter((diary) => !isPetDiary(diary));
  const day = trimmedText(date);
  if (!id && !day) throw new Refusal('没说是哪天的日记');
  // The length tells a month from a day: "2024-05" has 7 characters and selects within the month,
  // "2024-05-03" has 10 and must equal the diary's date.
  if (!id && day.length <= 7) return fewFound(diariesOfMonth(own, day), WHAT);
  const matches = own.filter((diary) => (id ? diary.id === id : diary.date === day));
  return found(matches, WHAT);
}

export const diaryHandlers: HandlersOf<'add_diary' | 'update_diary' | 'delete_diary'> = {
  add_diary({ date, content }) {
    const now = Date.now();
    const diaries = listOf('diaries');
    const diary: DiaryRecord = {
      id: msId('aidiary_', now, (id) => diaries.some((entry) => entry.id === id)),
      date: dayOf(date, localDateStr()),
      content: textOf(content),
      timestamp: now,
      ai: true,
    };
    // The new diary is put in front, then the whole list is brought into the order kept for this
    // key.
    void Store.save('diaries', inKeyOrder('diaries', [diary, ...diaries]));
  },
  update_diary(action) {
    // Looked up before the new text is checked, so a diary that can't be found is reported first.
    const target = diaryToUpdate(action);
    if (!isPresent(action.new_content)) throw new Refusal('没说要改成什么');
    changeRecords('diaries', [target], { content: textOf(action.new_content) });
  },
  delete_diary: (action) => removeRecords('diaries', diariesToDelete(action)),
};

const openingOf = ({ content }: DiaryRecord): string => cutText(textOf(content), 30, '…');

export const diaryForecasts: ForecastsOf<keyof typeof diaryHandlers> = {
  // A lookup that fails here throws as in the handler; `forecast` turns that into an empty
  // forecast.
  update_diary(action) {
    const target = diaryToUpdate(action);
    return {
      fields: { date: target.date },
      lines: [`原来：${openingOf(target)}`, `改成：${textOf(action.new_content)}`],
    };
  },
  delete_diary(action) {
    const deleted = diariesToDelete(action);
    // With an id the action may lack a date, so the diary's own is shown. Without one the action
    // already carries the day or month it was selected by.
    return {
      fields: action.id ? { date: deleted[0]!.date } : {},
      lines: deleted.map((diary) => `${diary.date} · ${openingOf(diary)}`),
    };
  },
};
